/*
 * Gives scene nodes their default behaviour and keeps their placement, box and style. The
 * placement is an origin plus an optional matrix, held in a Place that exists only when needed;
 * without one the node stands untransformed. The single-precision matrix is derived from it on
 * demand and dropped by each change. A new matrix, or a style with another reach, also clears the
 * flag of the world box. One lock guards the making of that matrix and the storing of the box.
 */
#include "render/scene/ARenderNode.h"

#include "render/device/IRenderEffect.h"
#include "render/geometry/ALocale.h"
#include "render/lines/StyleGraph.h"
#include "render/objects/Threads.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/ChangePacket.h"

namespace VYR::Graphics {

namespace {
/// Guards what picking threads may find missing on a node and then make: its box and its single-precision matrix.
SpinMutex theLazyLock;
} // namespace

ARenderNode::ARenderNode() : ARenderNode(new AttributeLODList) {}
ARenderNode::ARenderNode(AttributeLODList* attributes) : mAttributes(attributes) {}
ARenderNode::~ARenderNode() = default;
int ARenderNode::CurObjectCount() const { return NetObjectCountImpl<ARenderNode>::mNetObjectCount; }

bool ARenderNode::IsCell() const { return false; }
IteratorPtr ARenderNode::GetIterator(int) { return nullptr; }
IteratorPtr ARenderNode::GetIterator() { return GetIterator(Traversal); }
bool ARenderNode::HasChildren() const { return false; }
bool ARenderNode::IsOriginal() const { return true; }
ARenderNode* ARenderNode::SpatialCell() { return nullptr; }
int ARenderNode::RealizeWorldBox(ADrawContext& context, TraversalState&) {
    if (!HasWorldBox())
        WorldBox(context);
    return 0;
}
void ARenderNode::RealizeAttributes(ADrawContext&, TraversalState&) {}
void ARenderNode::ApplyAttributes(ADrawContext&, TraversalState&) {}
void ARenderNode::ClippingPlanes(XPlaneSet<double>* planes) { mPlanes = planes; }
XPlaneSet<double>* ARenderNode::ClippingPlanes() const { return mPlanes.Get(); }
ENodeSelectionResult ARenderNode::SelectTest(ADrawContext&, SelectionContext&, TraversalState&, IIntersectionList&) {
    return UseLibraryTest;
}
IChangePacket* ARenderNode::NewChangePacket() { return new ChangePacket(this); }

ARenderNode::Place& ARenderNode::MakePlace() {
    if (!mPlace)
        mPlace = std::make_unique<Place>();
    // Whoever asks for the place is about to change it, so the derived matrix is dropped here.
    mPlace->Single = nullptr;
    return *mPlace;
}

void ARenderNode::SetGeometryOrigin(const double3& origin) {
    if (origin == GeometryOrigin())
        return;
    MakePlace().Origin = origin;
}

void ARenderNode::WorldMatrix(const Matrix4<double>& matrix, ALocaleStrategy*) {
    ClearFlag(WorldBoxValid);
    // The default matrix needs no storage. With an origin of (5, 0, 0) the Place stays and loses
    // only its Turn; with a zero origin it goes as a whole.
    if (matrix == Matrix4<double>()) {
        if (mPlace) {
            MakePlace().Turned.reset();
            if (mPlace->Origin == double3())
                mPlace.reset();
        }
        return;
    }
    Place& place = MakePlace();
    if (!place.Turned)
        place.Turned = std::make_unique<Turn>();
    place.Turned->Matrix = matrix;
}

void ARenderNode::WorldMatrix(SharedMatrix* matrix, bool) {
    WorldMatrix(matrix ? Matrix4<double>(static_cast<const ADevMatrix&>(*matrix)) : Matrix4<double>(), nullptr);
    // The given object can serve as the derived matrix only while no origin has to be included.
    // This must follow the call above, which drops the derived one.
    if (matrix && mPlace && mPlace->Origin == double3())
        mPlace->Single = matrix;
}

SharedMatrix* ARenderNode::WorldMatrix() const {
    if (!mPlace)
        return nullptr;
    std::lock_guard lock(theLazyLock);
    if (!mPlace->Single) {
        Matrix4<double> matrix;
        // This overload takes no lock, so it can be called while the lock is held.
        WorldMatrix(matrix);
        mPlace->Single = new SharedMatrix(ADevMatrix(matrix));
    }
    return mPlace->Single.Get();
}

bool ARenderNode::WorldMatrix(Matrix4<double>& out) const {
    // On false, out is left untouched and the caller has to go on without a matrix.
    if (!mPlace)
        return false;
    const double3& o = mPlace->Origin;
    if (!mPlace->Turned) {
        out = Matrix4<double>();
        out.m[3][0] = o.x, out.m[3][1] = o.y, out.m[3][2] = o.z;
        return true;
    }
    // For a scale by 2 and an origin of (5, 0, 0), the last row gains 5 * 2 = 10. A mesh point at
    // x = 1 then lands at 2 + 10 = 12, the same as 2 * (1 + 5).
    out = mPlace->Turned->Matrix;
    // A translation by the origin before the matrix changes its last row only.
    for (int c = 0; c < 4; ++c)
        out.m[3][c] += o.x * out.m[0][c] + o.y * out.m[1][c] + o.z * out.m[2][c];
    return true;
}

bool ARenderNode::WorldMatrixWithoutOrigin(Matrix4<double>& out) const {
    if (!mPlace || !mPlace->Turned)
        return false;
    out = mPlace->Turned->Matrix;
    return true;
}

double3 ARenderNode::GeometryOrigin() const { return mPlace ? mPlace->Origin : double3(); }

SBox3 ARenderNode::WorldBox() { return HasWorldBox() ? mWorldBox : SBox3(); }
SBox3 ARenderNode::WorldBox(ADrawContext&) { return WorldBox(); }
void ARenderNode::WorldBox(const SBox3& box) {
    std::lock_guard lock(theLazyLock);
    if (HasWorldBox() && mWorldBox == box)
        return;
    // The box is written before the flag is set, because HasWorldBox reads the flag without the
    // lock.
    mWorldBox = box;
    SetFlag(WorldBoxValid);
}
bool ARenderNode::HasWorldBox() const { return (mFlags.load(std::memory_order_acquire) & WorldBoxValid) != 0; }
SBox3 ARenderNode::LODBox() const { return const_cast<ARenderNode*>(this)->WorldBox(); }
int ARenderNode::LODMapSchema() const { return 0; }

void ARenderNode::RealizeNode(ADrawContext&, TraversalState&, IteratorPtr&) {}
bool ARenderNode::HasLODs() const { return false; }
std::uint32_t ARenderNode::VertexCountOfLOD(int) const { return 0; }

void ARenderNode::Style(StyleGraph* style) {
    if (mStyle.Get() == style)
        return;
    // The data made for the old style has to be invalidated while mStyle still names it.
    if (mStyle && mAttributes)
        mAttributes->InvalidateAllStylizedData(mStyle.Get());
    const double reach = Reach();
    mStyle = style;
    // A style with the same reach leaves the box as it was, so the box stays valid.
    if (Reach() != reach)
        ClearFlag(WorldBoxValid);
}
double ARenderNode::Reach() const { return mStyle ? mStyle->Reach() : 0; }
// Widens the box in x and y only. A reach of 2 turns 0 to 10 into -2 to 12 there and leaves z
// alone; an empty box stays empty.
SBox3 ARenderNode::WithReach(SBox3 box) const {
    const double reach = box.IsEmpty() ? 0 : Reach();
    const double3 way(reach, reach, 0);
    return reach > 0 ? SBox3(box.mMin - way, box.mMax + way) : box;
}
EffectInstance* ARenderNode::EffectInst() const { return mEffect.Get(); }
void ARenderNode::EffectInst(EffectInstance* effect) {
    mEffect = effect;
    // Cleared even when the same effect is set again.
    ClearFlag(EffectReady);
}
void ARenderNode::Attributes(AttributeLODList* attributes) { mAttributes = attributes; }
void ARenderNode::Locale(ALocale* locale) { mLocale = locale; }

} // namespace VYR::Graphics
