// The hit record of a node.
#pragma once

#include "render/geometry/Vec.h"
#include "render/scene/SelectionContext.h"

namespace VYR::Graphics {

class GFXItemIntersection : public IIntersection {
    VYR_INTERFACE(GFXItemIntersection, IIntersection, L"GFXItemIntersection")
    explicit GFXItemIntersection(ARenderNode* hitNode);
    /// Pooled lines: index of the item, Edge for a hit, NotHit for a callback only.
    GFXItemIntersection(ARenderNode* hitNode, std::uint32_t index, std::uint32_t hitType);
    /// Owner draws: the marker is the hit's id.
    GFXItemIntersection(ARenderNode* hitNode, std::int64_t marker, const double3& point);
};

} // namespace VYR::Graphics
