/*
 * Keeps the node and geometry of a hit, tells the selection's callback of it, and makes new hits
 * for the list.
 */
#include "render/scene/SelectionContext.h"

#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/GFXItemIntersection.h"

namespace VYR::Devices {

IIntersection::IIntersection(Graphics::ARenderNode* hitNode) : mNode(hitNode) {}
IIntersection::~IIntersection() = default;

Graphics::ARenderNode* IIntersection::HitNode() const { return mNode.Get(); }
IRenderGeom* IIntersection::Geometry() const { return mGeometry.Get(); }
void IIntersection::Geometry(IRenderGeom* geometry) { mGeometry = geometry; }

bool IIntersection::CheckOnHitCB(SelectionContext& selection) {
    if (!selection.OnHit)
        return false;
    // Lives on the stack for this one call: a callback must not keep a pointer to it.
    SelectionCBData data(this, selection.Data);
    return selection.OnHit(data);
}

AutoPtr<IIntersection> IIntersectionList::NewIntersection(Graphics::ARenderNode* node) {
    // A maker that was set decides alone: even a null from it doesn't lead to the default class.
    if (mMaker)
        return mMaker(node);
    return new Graphics::GFXItemIntersection(node);
}

} // namespace VYR::Devices
