/*
 * Fills a node's hit record at construction: the base class takes the node, and its inherited
 * setters take the index, hit type, id and point, as far as the chosen constructor has them.
 */
#include "render/scene/GFXItemIntersection.h"

#include "render/objects/SceneFlags.h"

namespace VYR::Graphics {

GFXItemIntersection::GFXItemIntersection(ARenderNode* hitNode) : IIntersection(hitNode) {}
GFXItemIntersection::GFXItemIntersection(ARenderNode* hitNode, std::uint32_t index, std::uint32_t hitType)
    : IIntersection(hitNode) {
    Index(index);
    HitType(hitType);
}
GFXItemIntersection::GFXItemIntersection(ARenderNode* hitNode, std::int64_t marker, const double3& point)
    : IIntersection(hitNode) {
    HitType(HitById);
    HitID(marker);
    Point(point);
}

} // namespace VYR::Graphics
