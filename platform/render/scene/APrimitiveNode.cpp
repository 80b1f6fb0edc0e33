/*
 * Turns the models of points, curves, endless lines, solids and bounded planes into meshes, and
 * makes them anew when the view asks for more detail or another stretch. RealizeNode first asks
 * NeedsSample, which also notes what is wanted, such as the smoothness, the ends of a line or the
 * number of corners; Sample then builds the mesh from these notes, so the order matters. Each mesh
 * comes with an origin in double precision, and a render item with mesh, effect and style goes
 * into the cache. The flag Realized tells that the notes belong to a mesh that was made.
 */
#include "render/scene/APrimitiveNode.h"

#include <algorithm>

#include "render/device/ADrawContext.h"
#include "render/device/IRenderEffect.h"
#include "render/device/Image.h"
#include "render/effects/RenderItem.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/ChangePacket.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/SolidMesh.h"
#include "render/scene/SolidNodes.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"

namespace VYR::Graphics {

APrimitiveNode::APrimitiveNode() = default;
APrimitiveNode::~APrimitiveNode() = default;

// The item gets its style when it is made, so another style has the node sampled again.
void APrimitiveNode::StyleID(std::uint8_t id) {
    if (mStyleId == id)
        return;
    mStyleId = id;
    ClearFlag(Realized);
}

SBox3 APrimitiveNode::ModelBox() const { return {}; }
AutoPtr<IRenderGeom> APrimitiveNode::Sample(ADrawContext&, TraversalState&, double3&) { return nullptr; }
bool APrimitiveNode::NeedsSample(ADrawContext&, TraversalState&) { return !(mFlags & Realized); }
// Gives the size in pixels for which a curve is to be sampled. With plain = 100, a curve of 300
// pixels is made for 1200 and kept until it exceeds 1200 or shrinks to 1200 / 64 = 18.75 or less;
// then 100 serves again. Where the size is unknown, 0 or no number, the former value stays if
// there is one. The limit makes infinite sizes give the same value each time, so they don't cause
// endless sampling.
double APrimitiveNode::SmoothFor(double before, double pixels, double plain) {
    constexpr double most = 1e9; // infinite beside the eye
    // Zooming in and out a little changes nothing.
    if (before > 0 && (!(pixels > 0) || (pixels <= before && (before == plain || 64 * pixels > before))))
        return before;
    return pixels > plain ? 4 * std::min(pixels, most) : plain;
}
IChangePacket* APrimitiveNode::NewChangePacket() { return new ChangePacket(this); }

SBox3 APrimitiveNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    // An empty box goes back as it is, neither moved nor handed to ARenderNode.
    SBox3 box = WithReach(ModelBox());
    if (box.IsEmpty())
        return box;
    Matrix4<double> matrix;
    // The box is in the model's own coordinates, not relative to the origin of the mesh, so that
    // origin must stay out of the matrix.
    if (WorldMatrixWithoutOrigin(matrix))
        box.TransformAndRebox(matrix);
    ARenderNode::WorldBox(box);
    return box;
}

void APrimitiveNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr&) {
    if (!NeedsSample(context, state)) {
        // A changed effect reaches the item without sampling the model again.
        CacheContainer* items =
            mAttributes->GetCacheContainer(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel);
        const AutoPtr<IRenderItem> item = items && items->Count() ? items->Item(0) : nullptr; // outlives its place
        if (!item || item->EffectInst() == EffectInst())
            return;
        // The item leaves the cache and enters it again with the new effect, while its mesh stays
        // the same.
        item->EffectInst(EffectInst());
        mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1);
        mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel, item.Get(),
                              false);
        return;
    }
    // What was cached goes before sampling, so that a model that no longer yields a mesh leaves
    // nothing behind.
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1);
    double3 origin;
    AutoPtr<IRenderGeom> geometry = Sample(context, state, origin);
    if (geometry) {
        // Only meshes of triangles take texture coordinates; points and lines are passed by. The
        // function gets the origin to find the way back to the model's coordinates.
        auto* faces = dynamic_cast<IConsolidateableGeom*>(geometry.Get());
        if (mTexturing && faces && faces->PrimitiveType() >= kTriangleList)
            mTexturing(*faces, origin);
        SetGeometryOrigin(origin);
        AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
        item->RenderGeometry(geometry.Get());
        item->WorldMatrix(PlaceOf(*geometry).Get());
        item->EffectInst(EffectInst());
        item->StyleID(mStyleId);
        mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel, item.Get(),
                              false);
    }
    // Set without geometry as well, or a node without a model would be sampled at every visit.
    SetFlag(Realized);
    ClearFlag(EffectReady);
}

template <class T>
IChangePacket* ALineNode<T>::NewChangePacket() {
    return new CurveChangePacket<T>(this);
}

template <class T>
SBox3 ALineNode<T>::ModelBox() const {
    const Curve<T>* curve = CurveModel();
    return curve ? curve->ModelBox() : SBox3();
}

template <class T>
bool ALineNode<T>::NeedsSample(ADrawContext& context, TraversalState& state) {
    // Stays 0 for curves that aren't round or whose box has no bounds: SmoothFor then keeps what
    // there is, or starts with the plain size.
    double pixels = 0;
    if (const SBox3 box = IsRound() && !state.OnScreen() ? state.PlacedBox() : SBox3(); box.IsBounded())
        pixels = ViewFrustum::OfPicture(context, box).PixelSize(box);
    // 0 before the first mesh or after Realized was cleared, which differs from any size that
    // SmoothFor gives and so brings about a new one.
    const double before = this->mFlags & Realized ? mSmoothFor : 0;
    mSmoothFor = this->SmoothFor(before, pixels, kPlainSize);
    return mSmoothFor != before;
}

template <class T>
AutoPtr<IRenderGeom> ALineNode<T>::Sample(ADrawContext& context, TraversalState&, double3& origin) {
    Curve<T>* curve = CurveModel();
    ListOfPoints3D<T> points;
    if (!curve || !curve->Tessellate(points, curve->SampleCount(mSmoothFor)) || points.empty())
        return nullptr;
    MeshMaker maker;
    maker.Points.assign(points.begin(), points.end());
    origin = maker.ChooseOrigin();
    std::uint32_t type = kLineStrip;
    // A filled curve of n points becomes n - 2 triangles, 5 points giving 9 indices. If the
    // polygon can't be divided, the indices go and its outline is drawn as a strip.
    if (curve->Fillable() && points.size() > 2) {
        const auto count = static_cast<int>(points.size());
        maker.Indices.resize((points.size() - 2) * 3);
        if (MeshSupplement::TriangulatePolygon(maker.Points.data(), count, maker.Indices.data()))
            type = kTriangleList;
        else
            maker.Indices.clear();
    }
    AutoPtr<SimpleMesh> mesh = maker.Make(context.VirtualDevice(), type, origin);
    if (mesh)
        mesh->IsOneShape(true);
    return mesh.Get();
}

// The bodies of the templates stand in this file alone, so a further type needs its own line here.
template class ALineNode<double>;

template <class T>
SBox3 PointNode<T>::ModelBox() const {
    return mModel ? mModel->ModelBox() : SBox3();
}
template <class T>
AutoPtr<IRenderGeom> PointNode<T>::Sample(ADrawContext& context, TraversalState&, double3& origin) {
    if (!mModel)
        return nullptr;
    MeshMaker maker;
    maker.Points.emplace_back(mModel->Position());
    // The point itself is the origin, so that its place is handed on in double precision.
    origin = maker.Points[0];
    return maker.Make(context.VirtualDevice(), kPointList, origin);
}

template <class T>
SBox3 PointArrayNode<T>::ModelBox() const {
    return mModel ? mModel->ModelBox() : SBox3();
}
template <class T>
AutoPtr<IRenderGeom> PointArrayNode<T>::Sample(ADrawContext& context, TraversalState&, double3& origin) {
    if (!mModel)
        return nullptr;
    MeshMaker maker;
    for (int i = 0; i < mModel->Count(); ++i)
        maker.Points.emplace_back((*mModel)[i]);
    origin = maker.ChooseOrigin();
    return maker.Make(context.VirtualDevice(), kPointList, origin);
}

namespace {

double3 BaseOf(const Ray<double>& model) { return model.Origin(); }
double3 BaseOf(const XLine<double>& model) { return model.Point(); }
double Begin(const Ray<double>&) { return 0; }
// Stands for a line without beginning; finite, so that lengths and middles can be reckoned with.
double Begin(const XLine<double>&) { return -1e12; }

/// Of the line base + t * direction, whose direction has length 1.
struct VisiblePart {
    // The caller puts the limits in, and Find narrows them to what is seen.
    double From, To;
    double Before, After; ///< how far beyond its ends the line may be drawn and still be exact where the eye is near

    /// False when the view shows none of what lies between the limits.
    bool Find(const double3& base, const double3& direction, const Matrix4<double>& toClip);
};

// Clips the line in clip space, where the point at t is a + t * d. It then shortens what is too
// long to be drawn exactly, and last sets how far a mesh may reach beyond both ends.
bool VisiblePart::Find(const double3& base, const double3& direction, const Matrix4<double>& toClip) {
    const double4 a = toClip.Transform(double4(base, 1)), d = toClip.Transform(double4(direction, 0));
    // Each side of the view is a linear condition on t: value + t * slope >= 0. A little beyond the sides is kept.
    const double wide = 1.1;
    // Left, right, bottom and top with a tenth to spare, then the near and the far side at depths
    // 0 and w, without any.
    const double value[6] = {a.w * wide + a.x, a.w * wide - a.x, a.w * wide + a.y, a.w * wide - a.y, a.z, a.w - a.z};
    const double slope[6] = {d.w * wide + d.x, d.w * wide - d.x, d.w * wide + d.y, d.w * wide - d.y, d.z, d.w - d.z};
    const bool parallel = toClip.m[0][3] == 0 && toClip.m[1][3] == 0 && toClip.m[2][3] == 0; // shows every depth
    for (int i = 0; i < (parallel ? 4 : 6); ++i) {
        // The line runs along this side: it is outside for its whole length, or the side sets no
        // limit.
        if (slope[i] == 0) {
            if (value[i] < 0)
                return false;
            continue;
        }
        // With value 2 and slope -0.5 the line leaves at t = 4, which limits To; with slope 0.5 it
        // enters at t = -4, which limits From.
        const double t = -value[i] / slope[i];
        if (slope[i] > 0)
            From = std::max(From, t);
        else
            To = std::min(To, t);
    }
    if (parallel && From < To) {
        // Seen nearly end on, a line would run out of precision: of that, the part about the scene does.
        const double scale = Length(double3(toClip.m[0][0], toClip.m[1][0], toClip.m[2][0]));
        // At w = 1 and a scale of 0.01 the view is 200 wide, so that 200000 are kept.
        const double longest = 1000 * 2 * a.w / scale; // widths of the view
        if (To - From > longest) {
            // Where the line passes the middle of the depths. The clamp keeps the stretch between
            // the old ends, and its bounds are in order because the line is longer than longest.
            const double scene = d.z != 0 ? (0.5 * a.w - a.z) / d.z : (From + To) / 2;
            From = std::clamp(scene - longest / 2, From, To - longest);
            To = From + longest;
        }
    }
    Before = After = To - From;
    if (!parallel && d.w != 0) {
        // Towards the horizon a line stands nearly still: what goes on there is shorter than a pixel.
        constexpr double rest = 1e-4; // half widths of the view
        // On screen, the line is away / (|d.w| * w) from its vanishing point. At last this has
        // fallen to rest: for a.x = 1, d.w = 1 and the other terms 0, that is t = 10000. At eye, w
        // is 0.
        const double away = std::hypot(a.x * d.w - d.x * a.w, a.y * d.w - d.y * a.w);
        const double last = (away / (std::abs(d.w) * rest) - a.w) / d.w, eye = -a.w / d.w;
        (d.w > 0 ? To : From) = d.w > 0 ? std::min(To, last) : std::max(From, last);
        Before = After = To - From;
        // The margin towards the eye ends where w is 0, as nothing behind the eye can be
        // projected. The other margin is as long as the visible part.
        double& behind = d.w > 0 ? Before : After;
        behind = std::min(behind, d.w > 0 ? From - eye : eye - To);
    }
    return From < To;
}

} // namespace

template <template <class> class M, class T>
bool EndlessLineNode<M, T>::NeedsSample(ADrawContext& context, TraversalState& state) {
    // Without a model, one pass that finds nothing is enough.
    if (!mModel)
        return (this->mFlags & Realized) == 0;
    const double3 base = BaseOf(*mModel), direction = mModel->PointAtDistance(1) - base;
    Matrix4<double> matrix, toClip = context.ExactViewProjection();
    // Vectors stand on the left, so that the node's matrix must come first in the product, then
    // the parent's, then the view's.
    if (const Matrix4<double>* parent = state.ParentMatrix())
        toClip = *parent * toClip;
    if (this->WorldMatrixWithoutOrigin(matrix))
        toClip = matrix * toClip;
    VisiblePart seen{Begin(*mModel), 1e12, 0, 0};
    // A line out of view keeps the mesh it has. One that has none yet is sampled with the ends as
    // they stand, and Sample gives nothing unless mFrom is less than mTo.
    if (!seen.Find(base, direction, toClip))
        return (this->mFlags & Realized) == 0;
    // The old mesh serves as long as it covers the view and isn't so long that single precision tells.
    if ((this->mFlags & Realized) && mFrom <= seen.From && mTo >= seen.To && mTo - mFrom < 20 * (seen.To - seen.From))
        return false;
    // Seen from 10 to 30 with margins of 10 and 20, the mesh goes from 0 to 50. It serves while
    // the view stays within that and shows more than 50 / 20 = 2.5 of it. A ray isn't drawn back
    // beyond its start.
    mFrom = std::max(Begin(*mModel), seen.From - seen.Before);
    mTo = seen.To + seen.After;
    // The shorter margin is on the side of the eye. With the origin there, the coordinates are
    // smallest where errors would show most.
    mNear = seen.Before <= seen.After ? mFrom : mTo;
    return true;
}

template <template <class> class M, class T>
AutoPtr<IRenderGeom> EndlessLineNode<M, T>::Sample(ADrawContext& context, TraversalState&, double3& origin) {
    if (!mModel || mFrom >= mTo)
        return nullptr;
    MeshMaker maker;
    maker.Points = {mModel->PointAtDistance(mFrom), mModel->PointAtDistance(mTo)};
    origin = mModel->PointAtDistance(mNear);
    AutoPtr<SimpleMesh> mesh = maker.Make(context.VirtualDevice(), kLineStrip, origin);
    // The mesh begins elsewhere whenever the view asks for a new one, so it carries the distance
    // of its first point from the base of the line.
    if (mesh)
        mesh->SetRefCountedAttachment(LineStart::Key(), AutoPtr<LineStart>(new LineStart(mFrom)).Get());
    return mesh.Get();
}

const UString* LineStart::Key() {
    static const UString* const key = Intern(L"LineStart");
    return key;
}
// Gives 0 for a missing item, another kind of mesh or one without the attachment, as if the line
// began at its base. The cast relies on nothing but a LineStart being attached under this key.
double LineStart::Of(Devices::IRenderItem* item) {
    auto* mesh = item ? dynamic_cast<SimpleMesh*>(item->RenderGeometry()) : nullptr;
    const auto* start = mesh ? static_cast<LineStart*>(mesh->RefCountedAttachment(Key())) : nullptr;
    return start ? start->Distance : 0;
}

template class PointNode<double>;
template class PointArrayNode<double>;
template class EndlessLineNode<Ray, double>;
template class EndlessLineNode<XLine, double>;

bool ASolidNode::NeedsSample(ADrawContext& context, TraversalState& state) {
    if (!Solid())
        return !(mFlags & Realized);
    double pixels = 0;
    if (const SBox3 box = state.OnScreen() ? SBox3() : state.PlacedBox(); box.IsBounded()) {
        Matrix4<double> place;
        // The diameter is in the model's units and must grow with the matrix before it can be
        // compared with the placed box.
        const double scale = state.FullMatrix(place) ? ScaleOf(place) : 1;
        pixels = ViewFrustum::OfPicture(context, box).MostPixels(box, Solid()->Diameter() * scale);
    }
    // Picks and edges may keep more corners than they need.
    const std::uint32_t corners = SolidMesh::CornersFor(*Solid(), pixels);
    // A mesh of 64 corners serves while 9 to 64 are wanted; 65 or 8 bring a new one. This spares
    // work when the view zooms to and fro.
    if ((mFlags & Realized) && corners <= mCorners && corners * 8 > mCorners)
        return false;
    mCorners = corners;
    return true;
}

// Solids without a picture use a mesh of the unit shape if there is one: its shift becomes the
// origin here, and the rest of its matrix comes from PlaceOf. Others get a mesh of their own,
// whose origin ForOne sets.
AutoPtr<IRenderGeom> ASolidNode::Sample(ADrawContext& context, TraversalState&, double3& origin) {
    if (!Solid())
        return nullptr;
    // Pictures lie on each in its own way.
    if (!IsTextured())
        if (AutoPtr<SolidMesh> mesh = SolidMesh::For(context.VirtualDevice(), *Solid(), mCorners, mIsFaceted)) {
            const Matrix4<double> place = Solid()->FromUnit();
            origin = double3(place.m[3][0], place.m[3][1], place.m[3][2]);
            return mesh.Get();
        }
    return SolidMesh::ForOne(context.VirtualDevice(), *Solid(), mCorners, mIsFaceted, origin).Get();
}

AutoPtr<SharedMatrix> ASolidNode::PlaceOf(const IRenderGeom& mesh) const {
    if (!dynamic_cast<const SolidMesh*>(&mesh))
        return nullptr;
    Matrix4<double> place = Solid()->FromUnit();
    // The shift has already been given as the origin by Sample; left in, it would move the solid
    // twice.
    std::fill_n(place.m[3], 3, 0.0);
    return new SharedMatrix(ADevMatrix(place));
}

template <class T>
SBox3 BoundedPlaneNode<T>::ModelBox() const {
    return mModel ? mModel->ModelBox() : SBox3();
}
template <class T>
AutoPtr<IRenderGeom> BoundedPlaneNode<T>::Sample(ADrawContext& context, TraversalState&, double3& origin) {
    if (!mModel)
        return nullptr;
    const BoundedPlane<T>& plane = *mModel;
    MeshMaker maker;
    // Around the edge, beginning at the low corner: for u to 4 and v to 2, both from 0, these are
    // (0, 0), (4, 0), (4, 2) and (0, 2). Texture pairs and indices below rely on this order.
    for (const auto& [u, v] : {std::pair(plane.mULow, plane.mVLow), std::pair(plane.mUHigh, plane.mVLow),
                               std::pair(plane.mUHigh, plane.mVHigh), std::pair(plane.mULow, plane.mVHigh)})
        maker.Points.emplace_back(plane.Evaluate(u, v));
    maker.Normals.assign(4, float3(plane.Normal()));
    // The second number runs against v, from 1 at its low end to 0 at its high end, and a picture
    // covers the whole plane whatever its size.
    maker.TexturePairs = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    // Two triangles that share the diagonal from the first corner to the third.
    maker.Indices = {0, 1, 2, 0, 2, 3};
    origin = maker.ChooseOrigin();
    return maker.Make(context.VirtualDevice(), kTriangleList, origin);
}

template class BoundedPlaneNode<float>;

} // namespace VYR::Graphics
