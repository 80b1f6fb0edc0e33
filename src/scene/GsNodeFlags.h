#pragma once

#include <cstdint>

/// The two state words of a scene node. The first three bits mean the same in every node; attribute nodes give some of
/// the others meanings of their own.
namespace GsNodeFlag {
enum Flag : uint32_t {
    kValid = 0x1,
    kOpen = 0x2,             // the drawable word is a pointer for the time being
    kHeldById = 0x4,         // at rest the drawable word is an object id
    kRegenerating = 0x8,     // a synchronous regeneration is running
    kErased = 0x10,          // the host erased the drawable
    kHasViewportDraw = 0x20, // there are viewport-dependent results
    kEntity = 0x40,
    kInvisible = 0x80,
    kNeedsViewportDraw = 0x100,
    kViewportDrawSuppressed = 0x200,
    kRegenEveryDraw = 0x800,
    kPartialInvalidation = 0x1000, // invalidation of mode 1 applies
    kBeenDrawn = 0x2000,
    kUsesNesting = 0x4000,
    kBlockReference = 0x8000,
    kNotBlockDefinition = 0x10000,
    kViewportDrawPerView = 0x20000,
    kViewportDrawPerBlock = 0x40000,
    kDeferredViewportDraw = 0x80000,
    kHatch = 0x100000,
    kDetached = 0x200000, // the drawable is gone
    kCompound = 0x800000,
    kNotPlottable = 0x1000000,
    kForOtherModel = 0x2000000, // regenerated for a model other than the view's main one
    kRoot = 0x4000000,
    kExternalReference = 0x10000000,
    kSingleChild = 0x80000000, // the children are one drawable instead of a container
};
} // namespace GsNodeFlag

namespace GsNodeFlag2 {
enum Flag : uint32_t {
    kRasterImage = 0x1,
    kSolid2d = 0x8,
    kKeepStamp = 0x10, // invalidation leaves the change stamp alone
    kRefreshScaleDependent = 0x20,
    kUnderlay = 0x40,
    kKeepWorldResults = 0x80,
    kSubDMesh = 0x100,
    kSolid3d = 0x200,
    kNoPartialReuse = 0x400,
    kSuppressibleReplay = 0x800,
    kOleFrame = 0x1000,
    kBoundsStale = 0x2000,
    kLeaderEntity = 0x4000,
    kKeepOpen = 0x10000,         // the drawable is never closed
    kDrawing = 0x100000,         // the node is on the way of a draw walk: its results must stay
    kInvalidateLater = 0x200000, // it was invalidated meanwhile
    kPart = 0x400000,            // another entity draws it, perhaps only for as long as that draw takes
    kColorsParts = 0x800000,     // a layer whose colour edges took when they were drawn
};
} // namespace GsNodeFlag2
