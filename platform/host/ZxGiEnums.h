/// Codes that drawables, traits and geometry calls share.
#pragma once
#include <cstdint>

namespace GS {
/// Any value; the low two bits are kept for a highlight root.
/// How highlighted lines look: 0 dashed, 1 thick, 2 dashed in the highlight colour, 3 and 4 in the highlight colour, 5
/// a glow in their own colour, 6 a halo, one for what is selected and a fainter one for what lies under the cursor. The
/// device's highlight settings change 0 to 4. Areas are tinted.
enum HighlightStyle : uint32_t { kStyle0 = 0 };
enum ImageOrientation : int32_t { kAsIs = 0, kFlipped = 1 };
} // namespace GS

/// What a drawable is; other values are ordinary geometry.
enum ZxGiDrawableType : uint32_t {
    kGeometry = 0,
    kDistantLight = 1,
    kPointLight = 2,
    kSpotLight = 3,
    kSolidBackground = 5,
    kGradientBackground = 6,
    kImageBackground = 7,
    kGroundPlaneBackground = 8,
    kWebLight = 10,
    kSkyBackground = 11,
    kImageBasedLightBackground = 12,
};

/// Bits answered by ZxGiDrawable::setAttributes.
enum ZxGiAttributeFlags : uint32_t {
    kEntity = 0x1,
    kUsesNesting = 0x2,
    kFlag4 = 0x4,
    kViewIndependentViewportDraw = 0x8,
    kInvisible = 0x10, // nothing is drawn; with kUsesNesting the content is recorded hidden
    kRegenTypeDependent = 0x40,
    kFlag80 = 0x80,
    kRegenEveryDraw = 0x100, // draws itself anew in each frame
    // Viewport draws are called anew when a view looks another way; with this also when it zooms, pans or turns about
    // its line of sight: for what has a size in pixels or stays upright.
    kViewportDrawPerView = 0x800,
    kViewportDrawPerBlock = 0x1000,
    kExternalReference = 0x2000,
    kNotPlottable = 0x4000,
};

/// A sector closes through the centre, a chord by a line; only these two can be filled.
enum ZxGiArcType : uint32_t { kArcSimple = 0, kArcSector = 1, kArcChord = 2 };

enum ZxGiFillType : uint32_t { kFillAlways = 1, kFillNever = 2 };
