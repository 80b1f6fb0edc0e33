/*
 * Swaps the mesh that a node draws for one that suits the view, asking the finer meshes attached
 * to the plain one at each RealizeNode.
 */
#include "rendernodes/GsRoundRenderNode.h"

#include "render/device/IRenderEffect.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"

using namespace VYR::Graphics;
using VYR::Devices::SimpleMesh;

// Interned once, so attach and of use the same key.
static const VYR::Objects::UString* const kFiner = VYR::Objects::Intern(L"GsFinerMeshes");

void GsFinerMeshes::attach(SimpleMesh& mesh, GsFinerMeshes& finer) { mesh.SetRefCountedAttachment(kFiner, &finer); }

GsFinerMeshes* GsFinerMeshes::of(const SimpleMesh& mesh) {
    return static_cast<GsFinerMeshes*>(mesh.RefCountedAttachment(kFiner));
}

void GsRoundRenderNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr& children) {
    // Null for geometry that isn't a SimpleMesh; the base class then realizes the node as usual.
    auto* const plain = InterfaceOf<SimpleMesh>(RenderGeometry());
    GsFinerMeshes* const finer = plain ? GsFinerMeshes::of(*plain) : nullptr;
    if (!finer) {
        GeometryNodeDouble::RealizeNode(context, state, children);
        return;
    }
    // Without Realized the item shown last doesn't count.
    const bool isThere = (mFlags & Realized) && m_shown;
    auto* const last = isThere ? InterfaceOf<SimpleMesh>(m_shown->RenderGeometry()) : nullptr;
    const VYR::Objects::AutoPtr<SimpleMesh> mesh = finer->meshFor(*plain, last, context, state);
    // The same mesh isn't enough: a new effect or style on mItem also calls for a new item.
    if (isThere && last == mesh.Get() && m_shown->EffectInst() == mItem->EffectInst() &&
        m_shown->StyleID() == mItem->StyleID())
        return;
    // A copy, so mItem keeps the plain mesh that the next choice starts from.
    m_shown = new VYR::Devices::RenderItem(*mItem);
    m_shown->RenderGeometry(mesh.Get());
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1);
    mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel, m_shown.Get(),
                          false);
    SetFlag(Realized);
    ClearFlag(EffectReady);
}
