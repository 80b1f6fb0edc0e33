#pragma once

#include "common/GsColorMath.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>
#include <optional>
#include <string>

class GsAttributeContext;
namespace VYR::Graphics {
class LineStyle;
class StyleGraph;
} // namespace VYR::Graphics

// The dashes, pen and width that style graphs draw lines with. Used on the thread that builds render nodes.

/// What line graphs are asked for, beside kWantsAntialiasing.
enum GsLineStyleRequest : uint32_t { kDashesOnScreen = 0x10, kPixelDashes = 0x20 };

/// The pattern of highlighted lines.
inline constexpr const wchar_t* kPixelDashPattern = L"QUOR_SOLID_6_PIXELS_BLANK_6_PIXELS";

/// Where line styles of this name lie as files; empty for names that could lead elsewhere.
std::wstring lineStylesFolderPath(const std::wstring& name);

/// A linetype of the drawing, a file of the host's, or one of the patterns that come with the system; null when there
/// is none of that name.
VYR::Graphics::LineStyle* acquireLineStyle(const GsAttributeContext& context, uint32_t request,
                                           const std::wstring& name, double scale);

/// How the lines of a graph are drawn.
struct GsLineLook {
    std::wstring linetype;    ///< laid along the line
    std::wstring edgePattern; ///< laid along the line on the screen
    double scale = 1;
    float widthInPixels = 0;
    int32_t weight = 0;
    uint32_t weightInPixels = 0;
    std::optional<GsRgb> color; ///< nothing: each line keeps its own
    uint32_t effects = 0;       ///< GsEdgeEffectFlag
};
void applyLineStroke(const GsAttributeContext& context, uint32_t request, VYR::Graphics::StyleGraph& graph,
                     const GsLineLook& look);
/// Lines that are thin on the screen have no stroke; this says their weight for finer paper.
void applyThinLineWeight(VYR::Objects::AAttachable& target, const GsAttributeContext& context);
/// For lines with a pattern and width in pixels only, such as highlights.
void applyScreenLineStroke(const GsAttributeContext& context, VYR::Graphics::StyleGraph& graph,
                           const std::wstring& pattern, float width);

/// The kind of pattern of lines in force (GsStyleGraphKey::PatternKind).
uint32_t patternKindOf(const GsAttributeContext& context, uint32_t request);
