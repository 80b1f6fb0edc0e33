/*
 * Keeps a node's effect, style id and mesh in step with one render item, which is either handed in
 * or made when geometry first needs it. Setters store the value in the node and pass it on to an
 * item that exists. A new item or mesh clears Realized, and RealizeNode then replaces what the
 * attribute list holds. The world box is kept until WorldBoxValid is cleared.
 */
#include "render/scene/GeometryNode.h"

#include "render/device/IRenderEffect.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/BaseBucketKey.h"
#include "render/scene/ChangePacket.h"
#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

GeometryNode::GeometryNode() = default;
GeometryNode::~GeometryNode() = default;

// Copies the effect and style id that were set while there was no item, which would otherwise
// never reach it. Clearing Realized makes RealizeNode put the new item into the cache.
Devices::RenderItem* GeometryNode::MakeItem() {
    if (!mItem) {
        mItem = new Devices::RenderItem;
        mItem->EffectInst(mEffect.Get());
        mItem->StyleID(mStyleId);
        ClearFlag(Realized);
    }
    return mItem.Get();
}

void GeometryNode::RenderItem(Devices::RenderItem* item) {
    mItem = item;
    // Whichever side lacks an effect takes the other's. When both have one, each keeps its own.
    if (item && !item->EffectInst())
        item->EffectInst(mEffect.Get());
    else if (item && !mEffect)
        mEffect = item->EffectInst();
    // A node id of 0 counts as not set: an item that arrives with style 3 keeps it, while a node
    // id of 2 replaces it.
    if (item && mStyleId)
        item->StyleID(mStyleId);
    ClearFlag(WorldBoxValid | Realized | EffectReady);
}

IRenderGeom* GeometryNode::RenderGeometry() const { return mItem ? mItem->RenderGeometry() : nullptr; }

void GeometryNode::RenderGeometry(IRenderGeom* geometry) {
    // Without this, taking the mesh from a node that has none would create an item just to hold
    // null.
    if (!geometry && !mItem)
        return;
    MakeItem()->RenderGeometry(geometry);
    ClearFlag(WorldBoxValid | Realized | EffectReady);
}

void GeometryNode::StyleID(std::uint8_t id) {
    mStyleId = id;
    if (mItem)
        mItem->StyleID(id);
}

void GeometryNode::EffectInst(EffectInstance* effect) {
    ARenderNode::EffectInst(effect);
    if (mItem)
        mItem->EffectInst(effect);
}

SBox3 GeometryNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    auto* mesh = InterfaceOf<SimpleMesh>(RenderGeometry());
    // The empty answer isn't stored, so the next call looks again and finds a mesh that has come
    // since.
    if (!mesh || !mesh->ModelBox())
        return {};
    SBox3 box = WithReach(SBox3(mesh->ModelBox()));
    Matrix4<double> matrix;
    if (WorldMatrix(matrix))
        box.TransformAndRebox(matrix);
    ARenderNode::WorldBox(box);
    return box;
}

IChangePacket* GeometryNode::NewChangePacket() { return new ItemChangePacket(this); }

void GeometryNode::RealizeNode(ADrawContext&, TraversalState&, IteratorPtr&) {
    if (mFlags & Realized)
        return;
    // Done even without an item, so that the entry of a former item is dropped and not just left
    // unreplaced.
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1);
    if (mItem)
        mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel, mItem.Get(),
                              false);
    SetFlag(Realized);
}

GeometryNodeDouble::GeometryNodeDouble() = default;
GeometryNodeDouble::~GeometryNodeDouble() = default;

void GeometryNodeDouble::RenderGeometry(IRenderGeom* geometry, const double3& origin) {
    GeometryNode::RenderGeometry(geometry);
    GeometryOffset(origin);
}

void GeometryNodeDouble::GeometryOffset(const double3& origin) {
    SetGeometryOrigin(origin);
    // Realized stays set: moving the origin changes where the mesh lies, but the cached item is
    // still the same one.
    ClearFlag(WorldBoxValid);
}

ConsolidatedNode::ConsolidatedNode() = default;
ConsolidatedNode::~ConsolidatedNode() = default;
void* ConsolidatedNode::GetInterface(const UString* id) {
    if (id == InterfaceID)
        return this;
    // The key is asked before the base class, so its answer wins for an id that both know. The
    // pointer returned may therefore belong to the key and not to this node. Ids are compared as
    // pointers, which works because the names are interned.
    if (void* key = mKey ? mKey->GetInterface(id) : nullptr)
        return key;
    return GeometryNodeDouble::GetInterface(id);
}
const UString* ConsolidatedNode::ClassName() const { return InterfaceID; }
bool ConsolidatedNode::IsOriginal() const { return false; }
void ConsolidatedNode::BucketKey(BaseBucketKey* key) { mKey = key; }

IntersectionEdgeNode::IntersectionEdgeNode(ARenderNode* source) : mSource(source) {}
IntersectionEdgeNode::~IntersectionEdgeNode() = default;
void* IntersectionEdgeNode::GetInterface(const UString* id) {
    if (id == InterfaceID)
        return this;
    if (void* key = mKey ? mKey->GetInterface(id) : nullptr)
        return key;
    return GeometryNodeDouble::GetInterface(id);
}
const UString* IntersectionEdgeNode::ClassName() const { return InterfaceID; }
void IntersectionEdgeNode::BucketKey(BaseBucketKey* key) { mKey = key; }

} // namespace VYR::Graphics
