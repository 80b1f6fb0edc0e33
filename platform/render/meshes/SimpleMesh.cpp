/*
 * Holds a mesh of points, lines or triangles over a vertex buffer and an optional index buffer,
 * and does its drawing, its filling in of missing vertex fields and its picking. SelectTest()
 * settles the region and the mode and hands over to the collector for facets, edges or vertices. A
 * collector builds one Picker, feeds it primitives in rising order through Next() or, item by
 * item, through PickItems(), and must end with Judge(), which reports what is still pending. The
 * tests leave what can be seen of a primitive in mShape and whether it lies just beside the
 * region's middle in mIsBeside; the code that counts and reports reads both right after. Planes
 * and outer points are kept until the version of the vertex buffer changes.
 */
#include "render/meshes/SimpleMesh.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/geometry/XPlaneSet.h"
#include "render/lines/WideLines.h"
#include "render/meshes/ItemSides.h"
#include "render/meshes/LinesOnAreas.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/PenBorder.h"
#include "render/meshes/SeenFaces.h"
#include "render/meshes/SeenPlanes.h"
#include "render/objects/SceneFlags.h"
#include "render/opengl/GLDevice.h"
#include "render/scene/ARegion.h"
#include "render/scene/TraversalState.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <limits>
#include <numbers>
#include <optional>
#include <span>

namespace VYR::Devices {

SimpleMesh::SimpleMesh(std::uint32_t primitiveType, AVertexBuffer* vertices, AIndexBuffer* indices, const float box[6])
    : IConsolidateableGeom(vertices, indices), mType(primitiveType) {
    ModelBox(box);
}
SimpleMesh::~SimpleMesh() = default;

// Ids are compared by address and not by their text, so a caller has to pass InterfaceID itself.
void* SimpleMesh::GetInterface(const UString* id) {
    return id == InterfaceID ? static_cast<void*>(this) : IConsolidateableGeom::GetInterface(id);
}
const UString* SimpleMesh::ClassName() const { return InterfaceID; }

// Six numbers: the low corner, then the high one. Null takes the box away by clearing mHasBox; the
// old numbers stay in mBox, so mHasBox has to be asked before they are read.
void SimpleMesh::ModelBox(const float box[6]) {
    mHasBox = box != nullptr;
    if (box)
        std::copy(box, box + 6, mBox);
}

// Stores the numbers as ModelBox() does, then moves the flag from mHasBox to mIsEdge. With mHasBox
// false, Plane() gives null for such a mesh. Null clears both flags.
void SimpleMesh::EdgeBox(const float box[6]) {
    ModelBox(box);
    mIsEdge = std::exchange(mHasBox, false);
}

// The plane in which the whole mesh lies, or null. A mesh whose parts have planes of their own has
// no common one. The pointer leads into mPlane, so it holds until a call after a change of the
// vertices searches again.
const FlatPlace* SimpleMesh::Plane() const {
    if (!mHasBox || !mVertices || mPartPlanes)
        return nullptr;
    // The exchange notes the new version and compares the old one in a single step. That a search
    // found nothing is remembered too: an empty mPlane isn't searched for again until the version
    // changes.
    if (const std::uint32_t version = mVertices->Version(); std::exchange(mPlaneVersion, version) != version)
        mPlane = FindPlane();
    return mPlane ? &*mPlane : nullptr;
}

std::optional<FlatPlace> SimpleMesh::FindPlane() const {
    // Made when the first vertex is asked for, so the buffer isn't opened if no vertex is needed.
    // Where it can't be read, the vertices count as the origin.
    std::optional<MeshReader> reader;
    return FlatPlace::Of(SBox3(mBox), mVertices->VertexCount(), [&](std::uint32_t vertex) {
        if (!reader)
            reader.emplace(mVertices.Get(), nullptr);
        return *reader ? double3(reader->Position(vertex)) : double3();
    });
}

// Kept by version like the plane, but with a version of its own, since the two are asked for
// independently. The mesh must have vertices. If they can't be read the list is made from none.
const std::vector<double3>& SimpleMesh::OuterPoints() const {
    if (const std::uint32_t version = mVertices->Version(); std::exchange(mPointsVersion, version) != version) {
        const MeshReader reader(mVertices.Get(), nullptr);
        mOuterPoints = FlatPlace::OuterPoints(reader ? reader.VertexCount() : 0,
                                              [&](std::uint32_t vertex) { return double3(reader.Position(vertex)); });
    }
    return mOuterPoints;
}

// A mesh of the same type, box, planes and borders over other buffers. The numbers of originals
// and the cut ends don't go along; whoever needs them sets them with PiecesOf().
AutoPtr<SimpleMesh> SimpleMesh::WithBuffers(AVertexBuffer* vertices, AIndexBuffer* indices, std::vector<Item> items) {
    AutoPtr<SimpleMesh> mesh = new SimpleMesh(mType, vertices, indices, ModelBox());
    // Calling Plane() brings this mesh's own plane up to date first. Together with the version set
    // below, the copy takes the answer over without a search, even the answer that there is none.
    // So the new vertices have to lie in the same plane as the old, or as little in one.
    if (const FlatPlace* plane = Plane())
        mesh->mPlane = *plane;
    mesh->mPartPlanes = mPartPlanes;
    mesh->mBorders = mBorders;
    mesh->mPlaneVersion = vertices->Version();
    // Items() takes a function that makes the list, so the list moves into the closure, which
    // hands out a copy when it is called.
    if (!items.empty())
        mesh->Items([items = std::move(items)] { return items; });
    return mesh;
}

int SimpleMesh::ElementCount() const {
    if (mIndices)
        return static_cast<int>(mIndices->IndexCount());
    return static_cast<int>(VertexCount());
}

// Entry i of `originals` is the number of the primitive that piece i was cut from. Pieces of one
// primitive have to follow one another: PrimitiveCount() counts the changes in the list, and
// Picker::Next() gathers neighbours of one index. In the cut ends, bit 1 stands for the start of a
// line and bit 2 for its end, as OutlineOf() reads them.
void SimpleMesh::PiecesOf(std::vector<std::uint32_t> originals, std::vector<std::uint8_t> cutEnds) {
    mCutEnds = std::move(cutEnds);
    mOriginals = std::make_shared<const std::vector<std::uint32_t>>(std::move(originals));
}

// For pieces of a mesh that consists of pieces itself: translates this mesh's numbers through
// those of the other. With {0, 0, 1} here and {4, 7} there the result is {4, 4, 7}. Without a list
// on both sides nothing changes.
void SimpleMesh::PiecesOf(const SimpleMesh& whole) {
    if (!mOriginals || !whole.mOriginals)
        return;
    // Works on a copy, because the list is shared and const; PiecesOf() then puts a new one in its
    // place.
    std::vector<std::uint32_t> originals = *mOriginals;
    for (std::uint32_t& piece : originals)
        piece = whole.Original(piece);
    PiecesOf(std::move(originals));
}

// In picks of the inside, one shape gets the number 0 for all its primitives. Next() then takes
// them for pieces of one, which is reported if those that can be seen lie inside.
std::uint32_t SimpleMesh::PickedNumber(std::uint32_t primitive, const SelectionContext& selection) const {
    return mOneShape && selection.Kind == 1 ? 0 : Original(primitive);
}

std::uint32_t SimpleMesh::PrimitiveCount() const {
    if (mOneShape)
        return 1;
    if (mOriginals) {
        // Counts the runs of equal numbers: {4, 4, 7} is two primitives. A number that came back
        // after another would count twice.
        std::uint32_t count = 0;
        for (std::size_t i = 0; i < mOriginals->size(); ++i)
            count += i == 0 || (*mOriginals)[i] != (*mOriginals)[i - 1];
        return count;
    }
    // What is left over in a list doesn't count: 7 elements make 2 triangles. For strips the
    // maximum is taken before the subtraction, so that an empty one gives 0 and doesn't wrap
    // around below zero.
    const auto elements = static_cast<std::uint32_t>(ElementCount());
    switch (PrimitiveType()) {
    case kLineList:
        return elements / 2;
    case kTriangleList:
        return elements / 3;
    case kLineStrip:
        return std::max(elements, 1u) - 1;
    case kTriangleStrip:
        return std::max(elements, 2u) - 2;
    default:
        return elements;
    }
}

void SimpleMesh::Draw(ADrawContext& context) {
    // Missing fields are made at the first drawing that follows the request. Clearing mRequired
    // keeps later drawings from doing the work again.
    if (mRequired) {
        ComputeMissingVertexData(mRequired);
        mRequired = nullptr;
    }
    // Without a GL device nothing is drawn, though the fields above have been made by then.
    AVirtualDevice* device = context.VirtualDevice();
    if (device && device->GL())
        device->GL()->Draw(context, mCoarser.For(*this, context));
}
void SimpleMesh::DrawAgain(ADrawContext& context) { Draw(context); }

// --- Vertex data --------------------------------------------------------------------------------------------------

namespace {

// One normal a vertex, averaged from the triangles around it.
std::vector<float3> Normals(AVertexBuffer* vertices, AIndexBuffer* indices, int primitiveType) {
    // Sums start at zero. Points and lines have no triangles to add, so their vertices all end up
    // with the default at the bottom.
    std::vector<float3> normals(vertices->VertexCount());
    const MeshReader mesh(vertices, indices);
    if (mesh && primitiveType >= kTriangleList)
        mesh.Triangles(primitiveType, [&](std::uint32_t, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            // The cross product isn't normalized before it is added. Its length is twice the area
            // of the triangle, so large triangles turn the normal more than small ones. For a =
            // (0, 0, 0), b = (0, 1, 0), c = (1, 0, 0), clockwise as seen from +z, it is (0, 0, 1)
            // and points to the viewer.
            const float3 p = mesh.Position(a);
            // Front faces are clockwise.
            const float3 normal = Cross(mesh.Position(c) - p, mesh.Position(b) - p);
            for (std::uint32_t vertex : {a, b, c})
                normals[vertex] = normals[vertex] + normal;
            return true;
        });
    // A zero sum, from a vertex without triangles or from triangles that cancel out or have no
    // area, has no direction to normalize. It becomes +z.
    for (float3& normal : normals)
        normal = normal == float3() ? float3(0, 0, 1) : Normalize(normal);
    return normals;
}

} // namespace

// Adds the fields of the wanted format that no stream of the mesh has yet, in one extra stream
// behind the existing ones. Those stay untouched, so other users of the same buffers notice
// nothing. Calling it again with the same format finds nothing missing.
void SimpleMesh::ComputeMissingVertexData(AVertexFormat* format, int) {
    if (!format || !mVertices)
        return;
    std::vector<VertexField> missing;
    std::uint32_t size = 0;
    for (const VertexField& field : format->Fields()) {
        bool there = false;
        for (int i = 0; i < mVertices->SubBufferCount(); ++i)
            if (const AVertexFormat* own = mVertices->SubBuffer(i)->VertexFormat())
                there = there || own->Field(field.Usage, field.UsageIndex);
        if (there)
            continue;
        // The offset counts words in the new stream and not in the wanted format: the missing
        // fields are packed one behind the other, with `size` growing to the length of a vertex.
        missing.emplace_back(field.Type, field.Usage, size, 0, field.UsageIndex);
        size += field.Words();
    }
    const std::uint32_t count = mVertices->VertexCount();
    if (missing.empty() || count == 0)
        return;
    // Starts as zeros, and a field that neither branch below fills stays that way.
    std::vector<std::uint32_t> words(std::size_t(size) * count);
    for (const VertexField& field : missing) {
        // Normals are written as three floats, 12 bytes, so a normal field of another type isn't
        // filled here.
        if (field.Usage == 1 && field.Type == 2) {
            const std::vector<float3> normals = Normals(mVertices, mIndices, PrimitiveType());
            for (std::size_t i = 0; i < count; ++i)
                std::memcpy(&words[i * size + field.Offset], &normals[i], 12);
        } else if (field.Usage == 7) {
            // Types up to 3 get the bits of 1.0f in each word, the others a word with all bits
            // set.
            const float one = 1;
            std::uint32_t white = 0xFFFFFFFF;
            if (field.Type <= 3)
                std::memcpy(&white, &one, 4);
            for (std::size_t i = 0; i < count; ++i)
                std::fill_n(words.begin() + static_cast<std::ptrdiff_t>(i * size + field.Offset), field.Words(), white);
        }
    }
    const AutoPtr<AVertexFormat> added = FormatCache().Acquire(missing);
    const AutoPtr<AVertexBuffer> stream =
        BufferCache().Acquire(added, count, static_cast<std::uint32_t>(words.size()), words.data());
    // The combined buffer lists the old streams in their old order and the new one last, and
    // replaces mVertices.
    std::vector<AVertexBuffer*> streams;
    for (int i = 0; i < mVertices->SubBufferCount(); ++i)
        streams.push_back(mVertices->SubBuffer(i));
    streams.push_back(stream);
    mVertices = BufferCache().Acquire(streams.data(), static_cast<int>(streams.size()));
}

// Works on the buffer itself, so everyone who shares it sees the normals. The indices are read as
// a triangle list. Buffers of several streams are left alone, because one format then doesn't
// describe the whole vertex.
void ComputeTriangleNormals(AVertexBuffer* vertices, AIndexBuffer* indices) {
    AVertexFormat* format = vertices ? vertices->VertexFormat() : nullptr;
    if (!format || vertices->SubBufferCount() != 1)
        return;
    const std::vector<float3> normals = Normals(vertices, indices, kTriangleList);
    if (!format->Field(1)) {
        // Normals follow the other fields of each vertex.
        std::vector<VertexField> fields = format->Fields();
        // The words of each vertex have to move apart to make room for three more. With 5 words a
        // vertex, the normal gets offset 5, and vertex 2 moves from word 10 to word 16.
        const std::uint32_t size = format->VertexSize();
        fields.emplace_back(2, 1, size, 0);
        const auto* old = static_cast<const std::uint32_t*>(vertices->MapRead());
        // Nothing has been changed up to here, so a buffer that can't be read keeps its format and
        // its data.
        if (!old)
            return;
        std::vector<std::uint32_t> words(normals.size() * (size + 3));
        for (std::size_t i = 0; i < normals.size(); ++i)
            std::copy_n(old + i * size, size, words.begin() + static_cast<std::ptrdiff_t>(i * (size + 3)));
        const AutoPtr<AVertexFormat> wider = FormatCache().Acquire(fields);
        vertices->Replace(wider, std::move(words));
        format = wider;
    }
    // Looked up after the widening, since offset and vertex size must be those of the data as it
    // is now. A buffer that had normals before gets them overwritten in place.
    const VertexField* field = format->Field(1);
    const std::uint32_t size = format->VertexSize();
    if (auto* words = static_cast<std::uint32_t*>(vertices->MapWrite()))
        for (std::size_t i = 0; i < normals.size(); ++i)
            std::memcpy(words + i * size + field->Offset, &normals[i], 12);
}

// --- Picking ------------------------------------------------------------------------------------------------------

namespace {

// A point of the mesh on its way to the window.
struct Corner {
    double3 place; // in the mesh
    // Not yet divided by w. In this form it changes evenly along an edge, just as the place does,
    // so Between() can cut both with the same t.
    double4 clip;
};

// `t` runs from 0 at a to 1 at b.
Corner Between(const Corner& a, const Corner& b, double t) {
    return {a.place + (b.place - a.place) * t, a.clip + (b.clip - a.clip) * t};
}

// A line lights a pixel when it leaves the diamond around the pixel's middle: pieces between the diamonds light none.
bool LightsNothing(const float4& a, const float4& b) {
    // Window coordinates, where the middles of the pixels lie at halves. Longer pieces count as
    // lighting something without a closer look, which also keeps the loops below short.
    const float2 from(a.x, a.y), way(b.x - a.x, b.y - a.y);
    if (std::abs(way.x) + std::abs(way.y) > 2)
        return false;
    const auto distance = [](const float2& p, const float2& middle) {
        return std::abs(p.x - middle.x) + std::abs(p.y - middle.y);
    };
    // Visits the middles around the piece with one to spare on each side. From x = 3.2 to 3.9 they
    // are 2.5, 3.5 and 4.5.
    for (float y = std::floor(std::min(a.y, b.y)) - 0.5f; y < std::max(a.y, b.y) + 1; ++y)
        for (float x = std::floor(std::min(a.x, b.x)) - 0.5f; x < std::max(a.x, b.x) + 1; ++x) {
            const float2 middle(x, y);
            // A piece that ends inside this diamond doesn't leave it, so this pixel isn't lit by
            // it.
            if (distance({b.x, b.y}, middle) < 0.5f)
                continue;
            // Nearest at an end or where the line passes the middle in one direction.
            float nearest = distance(from, middle);
            // From (3, 3.3) to (3.8, 4.1), past the middle (3.5, 3.5), the start is 0.7 away. At t
            // = 0.625 the line passes x = 3.5 at y = 3.8, which is 0.3 away, so the pixel is lit.
            // A direction without movement gets t = -1 and is left out.
            for (const int axis : {0, 1})
                if (const float t = way[axis] == 0 ? -1 : (middle[axis] - from[axis]) / way[axis]; t > 0 && t < 1)
                    nearest = std::min(nearest, distance(from + way * t, middle));
            if (nearest < 0.5f)
                return false;
        }
    return true;
}

// As a depth, farther than whatever has been hit: the first hit is nearer in any case.
constexpr double kNever = std::numeric_limits<double>::infinity();

// Cuts primitives to what can be seen of them and hands them to the region.
class Picker {
public:
    // A world matrix that is passed in takes the place of the context's. `mToClip` leads from the
    // mesh straight to clip space, `mWorld` just to the world, for finding planes.
    Picker(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state, ARegion& region,
           const ADevMatrix* world, IIntersectionList& hits, SimpleMesh& mesh)
        : mContext(context), mSelection(selection), mState(state), mRegion(region), mHits(hits), mMesh(mesh),
          mToClip((world ? Matrix4<double>(*world) : context.ExactWorldMatrix()) * context.ExactViewProjection()),
          mWorld(world ? Matrix4<double>(*world) : context.ExactWorldMatrix()),
          mMiddle((region.Corner(0).x + region.Corner(1).x) / 2, (region.Corner(0).y + region.Corner(1).y) / 2),
          mReach(selection.Pen ? static_cast<float>(selection.Pen->LineWeight() / 2) : 0),
          mSides(SidesOf(region, mToClip, mReach)) {
        // Brings the planes into the space of the mesh, so that Cut() can test Corner::place
        // without transforming it. For a mesh moved by 5 along x, the plane (1, 0, 0, -7) becomes
        // (1, 0, 0, -2): x = 7 in the world is x = 2 in the mesh.
        for (APlaneSetBase* set : {context.ClippingPlanes(), context.ItemClippingPlanes()}) {
            double4 active[8];
            const int count = set ? set->ActivePlanes(active) : 0;
            for (int i = 0; i < count; ++i) {
                double4 own;
                for (int r = 0; r < 4; ++r)
                    own[r] = mWorld.m[r][0] * active[i].x + mWorld.m[r][1] * active[i].y +
                             mWorld.m[r][2] * active[i].z + mWorld.m[r][3] * active[i].w;
                mPlanes.push_back(own);
            }
        }
        if (mesh.Borders()) {
            // Half the window's size. From -1 to 1, x then runs from 0 to the full width, while y
            // is turned over, because the window counts it downwards.
            const double width = region.WindowWidth() / 2.0, height = region.WindowHeight() / 2.0;
            Matrix4<double> toWindow;
            toWindow.m[0][0] = toWindow.m[3][0] = width;
            toWindow.m[1][1] = -height;
            toWindow.m[3][1] = height;
            mWorldToWindow = context.ExactViewProjection() * toWindow;
        }
        // Shortcuts for the mesh as a whole; with items, PickItems() decides box by box. This has
        // to come after the planes are gathered, because Holds() refuses as soon as there is one.
        const float* box = !mesh.HasItems() ? mesh.ModelBox() : nullptr;
        mWantsTop = selection.TopOfMeshes && selection.Kind != 1 && !mesh.HasItems();
        // In the first case one primitive that can be seen answers for all. In the second the
        // whole box lies in one depth, so no later hit could be nearer than the first.
        if (box && selection.Kind == 1)
            mAllInside = (Whole() || mesh.IsOneShape()) && Holds(box);
        else if (box)
            mFirstHitIsTop = selection.TopOfMeshes && IsLevel(box);
    }

    Corner At(const float3& p) const { return {double3(p), mToClip.Transform(double4(p.x, p.y, p.z, 1))}; }
    // Of the lines to come.
    void TakePen(std::uint32_t number) { mReach = mSelection.Pen->Reach(number); }
    // Counts from 1, and 0 means no plane: PlaneOfMesh() looks up number - 1.
    void TakePlane(std::uint32_t number) { mPart = number; }

    // Any part in the region or, for picks of the inside, all that can be seen of it. `place` is a common point.
    bool Face(const Corner& a, const Corner& b, const Corner& c, double3& place) {
        // Cutting a triangle leaves a convex polygon or nothing, which the loop tests as a fan
        // around its first corner.
        mShape = {a, b, c};
        Cut(true);
        // With fewer than three corners left there is no face to lie inside.
        bool any = false, all = mShape.size() >= 3;
        // Starts as true where the region's flags ask for it and turns false once a part of the
        // fan covers the region's middle. That is why the loop goes on after the first hit.
        mIsBeside = mRegion.Flags() == 0x1;
        for (std::size_t i = 2; i < mShape.size(); ++i) {
            const Corner &p = mShape[0], &q = mShape[i - 1], &r = mShape[i];
            const float4 wp = Window(p), wq = Window(q), wr = Window(r);
            if (mSelection.Kind == 1) {
                all = all && mRegion.TestTriangleIn(wp, wq, wr, mSelection, mState);
                place = p.place;
            } else {
                float unused = 0;
                float2 st;
                if (!any && mRegion.TestTriangleIntersect(wp, wq, wr, mSelection, mState, unused, st)) {
                    any = true;
                    place = Along(p, q, r, wp, wq, wr, st);
                    // The corners before the cut: PlaneOfFace() needs the whole face, since a thin
                    // remainder would give a poor normal.
                    mFace = {a.place, b.place, c.place};
                }
                mIsBeside = mIsBeside && !HitTest::PointInTriangle(mMiddle, wp, wq, wr);
            }
        }
        return mSelection.Kind == 1 ? all : any;
    }

    // The face that was tested last.
    void Keep(std::uint32_t index, SeenFaces& faces) const {
        // Reads the mShape that Face() left behind, so it has to be called before the next
        // primitive is tested.
        for (std::size_t i = 2; i < mShape.size(); ++i)
            faces.Add(mState.RenderNode(), mMesh, index, {mShape[0].clip, mShape[i - 1].clip, mShape[i].clip});
    }

    // Tests the seen part of a line as wide as the pen. `place` gets a point of it in the mesh. An
    // empty mShape afterwards tells Next() that the line doesn't count.
    bool Line(const Corner& a, const Corner& b, int cutEnds, double3& place) {
        mShape = {a, b};
        Cut(false);
        if (mShape.size() < 2)
            return false;
        const float4 wa = Window(mShape[0]), wb = Window(mShape[1]);
        // The middle may be off the line by the pen's reach and half a pixel more before the hit
        // counts as beside it.
        mIsBeside = mSelection.Faces && Distance(wa, wb) > mReach + 0.5f;
        place = mShape[0].place;
        if (mMesh.Borders() && mReach > 0)
            return HeavyLine(wa, wb, cutEnds, place);
        if (mSelection.Kind == 1) {
            // A thin line that lights no pixel can't be seen. Clearing mShape keeps it from
            // spoiling an answer that needs all pieces inside.
            const bool inside = mRegion.TestEdgeIn(wa, wb, mSelection, mState);
            if (!inside && mReach <= 0 && LightsNothing(wa, wb))
                mShape.clear();
            return inside;
        }
        float unused = 0, u = 0;
        // The thin line is tried first and what the pen covers around it after that. Whichever
        // succeeds sets `u`, the share of the way from a to b.
        if (!mRegion.TestEdgeIntersect(wa, wb, mSelection, mState, unused, u) && !TouchesBeside(wa, wb, cutEnds, u))
            return false;
        // A line is a triangle whose third corner gets the weight 0, so b simply stands in twice.
        place = Along(mShape[0], mShape[1], mShape[1], wa, wb, wb, {u, 0});
        return true;
    }

    bool Dot(const Corner& a) {
        mShape = {a};
        Cut(false);
        const float4 at = Window(a);
        // Farther than half a pixel's diagonal, about 0.707, the middle is outside the pixel
        // however it lies. Passing the point twice gives a line of no length.
        mIsBeside = mSelection.Faces && Distance(at, at) > std::numbers::sqrt2_v<float> / 2; // of a pixel
        return !mShape.empty() && mRegion.TestVertexIn(at, mSelection, mState);
    }

    // True when the walk goes on.
    bool Report(std::uint32_t type, std::uint32_t index, std::uint32_t facet, const double3& place,
                bool isCutAway = false) {
        // A hit that is farther than those reported is dropped here, and the walk goes on. Misses
        // have no depth and pass.
        if (mWantsTop && type != Graphics::NotHit && !MayComeFirst(place))
            return true;
        // A list that gives no new intersection ends the walk.
        const AutoPtr<IIntersection> hit = mHits.NewIntersection(mState.RenderNode());
        if (!hit)
            return false;
        hit->HitType(type);
        hit->Index(index);
        hit->FacetIndex(facet);
        // In the space of the node, whose item may lie there otherwise than its mesh does.
        const IRenderItem* item = mContext.ActiveItem();
        const SharedMatrix* own = item ? item->WorldMatrix() : nullptr;
        hit->Point(own ? Matrix4<double>(static_cast<const ADevMatrix&>(*own)).TransformPoint(place) : place);
        hit->IsCutAway(isCutAway);
        // A face of a mesh that isn't flat gets the plane of the face itself; everything else gets
        // that of the mesh or of its part.
        const bool isBody = type == Graphics::Facet && !mMesh.Plane() && PlaneOfMesh() < 0;
        hit->Plane(isBody ? PlaneOfFace() : PlaneOfMesh(), isBody);
        hit->IsBeside(mIsBeside);
        hit->Geometry(&mMesh);
        // Misses count as reports, too. ReportRest() and Reported() rely on this flag.
        mReported = true;
        bool stop;
        // Misses go to the callback alone and hits into the list. Either callback can stop the
        // walk.
        if (type == Graphics::NotHit) {
            SelectionCBData data(hit, mSelection.Data);
            stop = mSelection.OnMiss && mSelection.OnMiss(data);
        } else {
            mHits.Add(hit);
            stop = hit->CheckOnHitCB(mSelection);
        }
        // Kept in the context, where Stopped() finds it, so the loops around this call end as
        // well.
        if (stop)
            mContext.Abort(true);
        // A first hit that settles the matter still doesn't end the walk if it is just beside,
        // because one under the middle may follow.
        return !mContext.Abort() && (!mFirstHitIsTop || mIsBeside);
    }

    // Whether no more than one answer is wanted of an item.
    bool WantsOne(const SimpleMesh::Item& item) const {
        return item.isOne && !Whole() && (mSelection.Kind == 1 || mSelection.TopOfItems);
    }
    // It gives that answer. `test(primitive, place)` is asked as seldom as can be, after `read(from, to)`.
    template <class Read, class Test>
    void JudgeOne(const SimpleMesh::Item& item, std::uint32_t end, std::uint32_t type, Read read, Test test) {
        // Pieces of an item before this one may still wait to be reported, and they come first.
        // The range from item.first to `end` must not be empty.
        if (mTested > 0 && !ReportPieces())
            return;
        const std::uint32_t last = end - 1;
        double3 place, lastPlace;
        // Reads and tests the last primitive by itself: in many cases that is enough, and the rest
        // isn't read.
        read(last, end);
        const bool lastHit = test(last, lastPlace);
        const auto report = [&](std::uint32_t i, const double3& at) {
            const std::uint32_t own = mMesh.Original(i);
            return Report(type, own, type == Graphics::Facet ? own : Graphics::MeshEdges::kNone, at);
        };
        if (mSelection.Kind == 1) {
            // `all` stays true for primitives that can't be seen, and `any` makes sure that at
            // least one was seen inside. If the last one passes and the region holds the box, the
            // others needn't be looked at.
            bool any = lastHit, all = lastHit || mShape.empty(); // what can't be seen doesn't count
            if (all && !Holds(item.box)) {
                read(item.first, end);
                for (std::uint32_t i = item.first; i < last && all; ++i) {
                    const bool hit = test(i, place);
                    any = any || hit;
                    all = hit || mShape.empty();
                }
            }
            if (all && any)
                report(last, lastPlace);
            return;
        }
        // In one depth the last comes first, if it isn't just beside; of the others those that are nearer.
        bool isBeside = mIsBeside;
        // The last primitive wins among equals in depth. In a level item nothing can then be
        // nearer, so the walk is over unless the hit was just beside.
        if (lastHit && (!report(last, lastPlace) || (IsLevel(item.box) && !isBeside)))
            return;
        double depth = lastHit ? Depth(lastPlace) : kNever;
        read(item.first, end);
        // Counts down to item.first. The comparison comes before the decrement, so it ends
        // properly at 0, too.
        for (std::uint32_t i = last; i-- > item.first;) {
            // Equal depth loses against the later primitive. The exception is a hit under the
            // cursor after one beside it: with 0.3 beside and 0.6 under it, the second is reported
            // although it is farther.
            if (!test(i, place) || (Depth(place) >= depth && (mIsBeside || !isBeside)))
                continue;
            // A click wants the nearest under the cursor, though what is beside it may be nearer still.
            depth = mSelection.Faces && isBeside ? Depth(place) : std::min(depth, Depth(place));
            isBeside = mIsBeside;
            if (!report(i, place) || (IsLevel(item.box) && !isBeside))
                return;
        }
    }
    // All in the box lies in the region, and nothing of it is cut away.
    bool Holds(const float box[6]) const {
        return mPlanes.empty() && mRegion.HoldsBox({{box[0], box[1], box[2]}, {box[3], box[4], box[5]}}, mToClip);
    }

    // False for items that can't be hit: each is a miss. Picks of the inside that ask for misses count only what can be
    // seen, so that each primitive is looked at.
    bool WantsItem(const SimpleMesh::Item& item) {
        // Each primitive has to be looked at here, because one that can't be seen must not be told
        // as a miss.
        if (Whole() && mSelection.OnMiss && mSelection.Kind == 1)
            return true;
        if (mSides.Find(item.box) != ItemSides::kOutside)
            return true;
        // An item left out here has nothing tested when StepToItemOf() passes it, so Judge()
        // doesn't tell of the same miss again.
        if (Whole() && mSelection.OnMiss)
            Report(Graphics::NotHit, 0, 0, {});
        return false;
    }

    // False for single points that can't be hit, when nobody hears of misses.
    bool Wants(const float3& point) const {
        // Picks of the inside need the points outside as well, since one of them decides against
        // the whole.
        return mSelection.Kind == 1 || (Whole() && mSelection.OnMiss) || mSides.Holds(point);
    }

    bool Whole() const { return mSelection.Mode == 1; }
    bool Stopped() const { return mContext.Abort(); }
    // Picks of the inside tell of what lies outside themselves: when they say nothing of a mesh, nothing of it is seen.
    bool Reported() const { return mReported || (Whole() && mSelection.Kind == 1); }

    // Primitives one after the other, `test(place)` each. Those of one index are pieces of one: a hit of any, or all of
    // them inside. Whole items are reported once, by their first hit.
    template <class Test>
    bool Next(std::uint32_t type, std::uint32_t primitive, std::uint32_t index, std::uint32_t facet, Test test) {
        // The heart of the walk; false ends it. `primitive` is the number in this mesh and finds
        // the item, `index` is the number that is reported and groups the pieces. For originals
        // {4, 4, 7}, a miss and a hit of 4 are held back until 7 comes, and then 4 is reported
        // once.
        if (Stopped() || (Whole() && mMesh.HasItems() && !StepToItemOf(primitive)))
            return false;
        // For the inside a single miss decides, otherwise a single hit. What follows in the same
        // item is passed over without a test.
        const bool decided = mSelection.Kind == 1 ? mHitCount < mTested : mHitCount > 0;
        if (Whole() && mMesh.HasItems() && mTested > 0 && decided)
            return true;
        if (!Whole() && mTested > 0 && mFirst.index != index && !ReportPieces())
            return false;
        // With Faces set the remaining pieces are tested all the same, because the test also
        // collects the faces that were seen. A hit just beside leaves the matter open for a piece
        // under the cursor.
        if (!Whole() && mTested > 0 && !mSelection.Faces &&
            (mSelection.Kind == 1 ? mHitCount < mTested : mHitCount > 0 && !mFirst.isBeside))
            return true; // decided by the pieces before
        double3 place;
        // Has to run before the lines below: it fills `place`, mPart, mIsBeside and mShape.
        const bool hit = test(place);
        const First own{type, index, facet, mPart, place, mIsBeside};
        const bool isKnownCut = !mCutAway.empty() && mCutAway.back().index == index;
        if (mShape.empty()) { // nothing of it can be seen: it doesn't count
            // Noted once an index, for ReportRest(), and not if a piece of the same index has been
            // seen before.
            if (mSelection.Kind == 1 && !Whole() && mTested == 0 && !isKnownCut)
                mCutAway.push_back(own);
            return true;
        }
        if (isKnownCut)
            mCutAway.pop_back(); // but another piece can
        ++mTested;
        // Set even for a miss, since the comparison of indices above needs to know whose pieces
        // are being counted.
        if (!Whole() && mTested == 1)
            mFirst.index = index;
        // The first hit is kept, but one that isn't just beside takes the place of one that is.
        // Without items, picks of the whole then end at the first hit or, for the inside, at the
        // first miss.
        if (hit && (mHitCount++ == 0 || (mFirst.isBeside && !own.isBeside)))
            mFirst = own;
        // Whole items: the others must lie inside, too.
        return !mAllInside && (!Whole() || mMesh.HasItems() || hit == (mSelection.Kind == 1));
    }
    // After all primitives.
    void Judge() {
        // Without this call the last item, or the pieces of the last index, would go unreported.
        // StepToItemOf() calls it between items as well.
        if (!Whole())
            return ReportRest();
        // If nothing could be seen there is neither a hit nor a miss to tell.
        if (Stopped() || mTested == 0)
            return;
        if (IsHit())
            Report(mFirst);
        else if (mSelection.OnMiss)
            Report(Graphics::NotHit, 0, 0, {});
    }

private:
    // Around a wide line: first its start, then as many corners around its end. The ends are round unless it was cut
    // there.
    static constexpr int kSteps = 4; // of half a circle
    using Outline = std::array<float4, 2 * (kSteps + 1)>;
    // Corners 0 to 4 go around a from 90 to 270 degrees, corners 5 to 9 around b from 270 to 450,
    // measured from the direction of the line. Together they make a closed convex outline.
    Outline OutlineOf(const float4& a, const float4& b, int cutEnds) const {
        const float2 way(b.x - a.x, b.y - a.y);
        const float length = std::sqrt(VYR::Objects::Dot(way, way));
        // A line of no length has no direction. It gets one along x, so that a dot as large as the
        // pen is left.
        const float2 along = length > 0 ? way * (mReach / length) : float2(mReach, 0);
        Outline outline;
        for (int i = 0; i < 2 * kSteps + 2; ++i) {
            const bool second = i > kSteps;
            const float angle = std::numbers::pi_v<float> * (0.5f + static_cast<float>(i - second) / kSteps);
            // Without the cosine the corners of an end lie on a straight line across it: a flat
            // end instead of a round one.
            const float c = cutEnds & (second ? 2 : 1) ? 0 : std::cos(angle), s = std::sin(angle);
            float4& corner = outline[static_cast<std::size_t>(i)] = second ? b : a;
            corner.x += along.x * c - along.y * s;
            corner.y += along.y * c + along.x * s;
        }
        return outline;
    }
    // Whether a convex part of what the pen covers is touched, `u` of the way from a to b.
    bool TouchesPart(std::span<const float4> part, const float4& a, const float4& b, float& u) {
        // The part is tested as a fan. The touched point is then projected onto the line and held
        // between its ends, because round ends reach beyond them.
        const float2 from(a.x, a.y), way = float2(b.x, b.y) - from;
        const float size = VYR::Objects::Dot(way, way);
        for (std::size_t i = 2; i < part.size(); ++i) {
            const float4 &p = part[0], &q = part[i - 1], &r = part[i];
            float unused = 0;
            float2 st;
            if (!mRegion.TestTriangleIntersect(p, q, r, mSelection, mState, unused, st))
                continue;
            const float2 touched(p.x + st.x * (q.x - p.x) + st.y * (r.x - p.x),
                                 p.y + st.x * (q.y - p.y) + st.y * (r.y - p.y));
            u = size > 0 ? std::clamp(VYR::Objects::Dot(touched - from, way) / size, 0.0f, 1.0f) : 0;
            return true;
        }
        return false;
    }
    bool TouchesBeside(const float4& a, const float4& b, int cutEnds, float& u) {
        // Without a reach the outline has no area, so the test isn't made.
        return mReach > 0 && TouchesPart(OutlineOf(a, b, cutEnds), a, b, u);
    }

    // Of the line from the region's middle.
    float Distance(const float4& a, const float4& b) const {
        // Distance to the nearest point between the ends. For a line from (0, 0) to (10, 0) and a
        // middle at (13, 4), the share 1.3 is held at 1, which leaves (3, 4) and a distance of 5.
        const float2 way(b.x - a.x, b.y - a.y), middle = mMiddle - float2(a.x, a.y);
        const float size = VYR::Objects::Dot(way, way);
        const float2 beside =
            middle - way * (size > 0 ? std::clamp(VYR::Objects::Dot(middle, way) / size, 0.f, 1.f) : 0);
        return std::sqrt(VYR::Objects::Dot(beside, beside));
    }

    // One that boundaries cut where it is seen.
    bool HeavyLine(const float4& a, const float4& b, int cutEnds, double3& place) {
        // Goes from cheap to costly: first whether the uncut line is touched, then three points on
        // it, and at last the outline cut by the borders. For the inside the first step is left
        // out, as a line outside may turn out to be unseen.
        float unused = 0, u = 0;
        if (mSelection.Kind != 1 && !mRegion.TestEdgeIntersect(a, b, mSelection, mState, unused, u) &&
            !TouchesBeside(a, b, cutEnds, u))
            return false;
        // Most lines have a place in the middle of the pen that is seen, and lies in the region.
        const Corner places[] = {mShape[0], mShape[1], Between(mShape[0], mShape[1], 0.5)};
        if (mSelection.Kind != 1 || mRegion.TestEdgeIn(a, b, mSelection, mState))
            for (const Corner& at : places)
                if (mRegion.TestVertexIn(Window(at), mSelection, mState) &&
                    Graphics::IsWithin(*mMesh.Borders(), at.place)) {
                    place = at.place;
                    return true;
                }
        // What the borders leave of a polygon. The first half of its corners belongs to the start
        // of the line and gets that place, the second half to the end. This holds for the outline
        // and for the two ends alone.
        const auto left = [&](std::span<const float4> corners) {
            std::vector<Graphics::PenCorner> area;
            for (std::size_t i = 0; i < corners.size(); ++i)
                area.push_back({mShape[i < corners.size() / 2 ? 0 : 1].place, double3(corners[i].x, corners[i].y, 0)});
            std::vector<std::vector<float4>> parts;
            for (const std::vector<double3>& part : Graphics::PartsWithin(*mMesh.Borders(), mWorldToWindow, area))
                for (parts.emplace_back(); const double3& corner : part)
                    parts.back().emplace_back(float(corner.x), float(corner.y), a.z, a.w);
            return parts;
        };
        std::vector<std::vector<float4>> parts = left(OutlineOf(a, b, cutEnds));
        if (mSelection.Kind != 1) {
            const auto touched =
                std::ranges::find_if(parts, [&](const auto& part) { return TouchesPart(part, a, b, u); });
            if (touched == parts.end())
                return false;
            place = Along(mShape[0], mShape[1], mShape[1], a, b, b, {u, 0});
            return true;
        }
        // The borders hide the line entirely, so it is marked as unseen and not as outside.
        if (parts.empty()) {
            mShape.clear();
            return false;
        }
        // Its middle counts, if that is seen.
        if (auto middle = left(std::array{a, b}); !middle.empty())
            parts = std::move(middle);
        // Inside means that each stretch between neighbouring corners of what is left lies in the
        // region.
        return std::ranges::all_of(parts, [&](const std::vector<float4>& part) {
            for (std::size_t i = 1; i < part.size(); ++i)
                if (!mRegion.TestEdgeIn(part[i - 1], part[i], mSelection, mState))
                    return false;
            return true;
        });
    }

    // Of the region's box, a pixel wider than lines reach.
    static ItemSides SidesOf(const ARegion& region, const Matrix4<double>& toClip, float reach) {
        // From pixels to clip space. In a window 800 wide, a region starting at 100 with a reach
        // of 1 gives (100 - 2) * 2 / 800 - 1 = -0.755. Low and high change places for y, which the
        // window counts downwards. The maximum keeps an empty window from dividing by zero.
        const float3 &low = region.Corner(0), &high = region.Corner(1);
        const double x = 2 / std::max(1.0, double(region.WindowWidth()));
        const double y = 2 / std::max(1.0, double(region.WindowHeight()));
        const float wider = reach + 1;
        return {toClip, (low.x - wider) * x - 1, (high.x + wider) * x - 1, 1 - (high.y + wider) * y,
                1 - (low.y - wider) * y};
    }
    double Depth(const double3& place) const {
        // Smaller is nearer.
        const double4 seen = mToClip.Transform(double4(place, 1));
        return seen.z / seen.w;
    }
    // Whether all in the box is seen in one depth.
    bool IsLevel(const float box[6]) const {
        constexpr double kSame = 1e-12;
        double depth = 0;
        for (int axis = 0; axis < 3; ++axis) {
            // If w changes along an axis the view has perspective, and equal depth can't be
            // promised.
            if (mToClip.m[axis][3] != 0)
                return false;
            // Adds up how much z can differ from corner to corner of the box; the limit below is
            // relative to w, which is the same everywhere here.
            depth += std::abs(mToClip.m[axis][2] * (box[axis + 3] - box[axis]));
        }
        return depth <= kSame * mToClip.m[3][3];
    }
    // Of what is one thing nobody hears more than the first: that is the nearest part, or the nearest of those that
    // aren't just beside.
    bool MayComeFirst(const double3& place) {
        const double depth = Depth(place);
        bool isNearest = false;
        // A hit under the middle competes in both entries, one beside it just in the second. After
        // one beside at 0.3, a hit under the middle at 0.6 is still reported, as the first of its
        // kind, while another beside at 0.6 isn't.
        for (const bool beside : {mIsBeside, true})
            if (depth < mNearest[beside]) {
                mNearest[beside] = depth;
                isNearest = true;
            }
        return isNearest;
    }
    // With nothing tested, picks of the inside would count as hit here, so callers check mTested
    // first.
    bool IsHit() const { return mSelection.Kind == 1 ? mHitCount == mTested : mHitCount > 0; }
    struct First {
        // What Report() needs to tell of a hit later. The plane and isBeside are part of it,
        // because tests in between overwrite mPart and mIsBeside.
        std::uint32_t type = 0, index = 0, facet = 0, plane = 0;
        double3 place;
        bool isBeside = false;
    };
    bool Report(const First& first, bool isCutAway = false) {
        // Puts back the state of the moment of the hit, which the other Report() reads from the
        // members.
        TakePlane(first.plane);
        mIsBeside = first.isBeside;
        return Report(first.type, first.index, first.facet, first.place, isCutAway);
    }
    // Judges the items before that of the primitive; true when the walk goes on.
    bool StepToItemOf(std::uint32_t primitive) {
        const std::vector<SimpleMesh::Item>& items = mMesh.Items();
        // Goes forward only, so items have to be sorted by `first` and primitives have to come in
        // rising order. Items without tested primitives are passed silently.
        while (mItem + 1 < items.size() && primitive >= items[mItem + 1].first) {
            Judge();
            mTested = mHitCount = 0;
            ++mItem;
        }
        return !Stopped();
    }
    // Those tested so far; true when the walk goes on.
    bool ReportPieces() {
        // Asked before the counters are cleared, as it depends on them.
        const bool hit = IsHit();
        mTested = mHitCount = 0;
        return !hit || Report(mFirst);
    }
    void ReportRest() {
        // Primitives that were cut away are told of only when something else of the mesh was
        // reported.
        if (Stopped() || (mTested > 0 && !ReportPieces()) || !mReported)
            return;
        for (const First& cut : mCutAway)
            if (!Report(cut, true))
                return;
    }
    float4 Window(const Corner& corner) const { return mRegion.ToWindow(corner.clip); }

    // Cuts mShape by one half space after the other. `closed` adds the edge from the last corner
    // back to the first, which faces have and lines and points don't. Nothing is left if all
    // corners lie outside.
    void Cut(bool closed) {
        // Just before the eye, then by the planes.
        const auto keep = [&](auto distance) {
            bool cut = false;
            for (const Corner& corner : mShape)
                cut = cut || distance(corner) < 0;
            // The usual case: the shape lies entirely on the right side and isn't copied.
            if (!cut)
                return;
            mCut.clear();
            const std::size_t count = mShape.size();
            for (std::size_t i = 0; i < count; ++i) {
                const Corner& from = mShape[i];
                const double d0 = distance(from);
                if (d0 >= 0)
                    mCut.push_back(from);
                if (i + 1 == count && !closed)
                    break;
                const Corner& to = mShape[(i + 1) % count];
                const double d1 = distance(to);
                // The edge crosses the limit where the distance is zero. With 3 at the start and
                // -1 at the end that is at t = 0.75.
                if ((d0 < 0) != (d1 < 0))
                    mCut.push_back(Between(from, to, d0 / (d0 - d1)));
            }
            mShape.swap(mCut);
        };
        // Comes first, because the division by w and the comparisons with kFar * w below need a w
        // above zero.
        keep([](const Corner& corner) { return corner.clip.w - 1e-9; });
        // What passes beside the eye would reach farther than single precision counts pixels.
        constexpr double kFar = 100; // half widths of the window
        if (std::ranges::any_of(mShape, [](const Corner& corner) {
                return std::max(std::abs(corner.clip.x), std::abs(corner.clip.y)) > kFar * corner.clip.w;
            })) {
            keep([](const Corner& corner) { return kFar * corner.clip.w - corner.clip.x; });
            keep([](const Corner& corner) { return kFar * corner.clip.w + corner.clip.x; });
            keep([](const Corner& corner) { return kFar * corner.clip.w - corner.clip.y; });
            keep([](const Corner& corner) { return kFar * corner.clip.w + corner.clip.y; });
        }
        for (const double4& plane : mPlanes)
            keep([&](const Corner& corner) { return VYR::Objects::Dot(plane, double4(corner.place, 1)); });
    }

    int PlaneOfMesh() {
        // Parts differ from line to line, so their plane is looked up each time. That of the whole
        // mesh is kept in mPlane, where -1 means that it was looked for and not found.
        if (mMesh.PlanesOfParts())
            return mPart > 0 && mSelection.Planes ? mSelection.Planes->Find((*mMesh.PlanesOfParts())[mPart - 1], mWorld)
                                                  : -1;
        if (!mPlane)
            mPlane = mSelection.Planes ? mSelection.Planes->Find(mMesh, mWorld) : -1;
        return *mPlane;
    }
    int PlaneOfFace() const {
        const double3 first = mWorld.TransformPoint(mFace[0]), way = mWorld.TransformPoint(mFace[1]) - first,
                      other = mWorld.TransformPoint(mFace[2]) - first;
        // The tolerance grows with the face: with sides of up to 2000 it is 0.002.
        const double size = std::max(Length(way), Length(other));
        return mSelection.Planes ? mSelection.Planes->Find(Normalize(Cross(way, other)), first, size, size * 1e-6) : -1;
    }

    // The window's parameters, turned back to those of the mesh.
    static double3 Along(const Corner& a, const Corner& b, const Corner& c, const float4& wa, const float4& wb,
                         const float4& wc, const float2& st) {
        // Shares in the window aren't shares in the mesh under perspective, so each is divided by
        // its corner's w and the sum brought back to 1. Halfway between w = 1 and w = 3 the
        // weights are 0.5 and 0.167, which gives 0.75 of a and 0.25 of b.
        const double s = st.x / wb.w, t = st.y / wc.w, r = (1.0 - st.x - st.y) / wa.w;
        const double sum = r + s + t;
        return sum == 0 ? a.place : (a.place * r + b.place * s + c.place * t) * (1 / sum);
    }

    ADrawContext& mContext;
    SelectionContext& mSelection;
    Graphics::TraversalState& mState;
    ARegion& mRegion;
    IIntersectionList& mHits;
    SimpleMesh& mMesh;
    Matrix4<double> mToClip, mWorld;
    Matrix4<double> mWorldToWindow; // where boundaries cut heavy lines
    float2 mMiddle;                 // of the region
    float mReach;                   // how far lines are seen to both sides, in pixels
    // Built from mToClip and mReach, so it has to stay declared after both.
    ItemSides mSides;
    std::vector<double4> mPlanes;
    // mShape holds what is left of the primitive tested last, and empty means that nothing of it
    // can be seen. mCut is the other buffer that Cut() swaps it with, so that memory is used
    // again.
    std::vector<Corner> mShape, mCut;
    std::array<double3, 3> mFace; // that was hit last
    std::optional<int> mPlane;    // of the mesh
    std::uint32_t mPart = 0;      // the number of the plane in which the line lies that was tested last
    First mFirst;
    std::vector<First> mCutAway;
    // Count for the current item or index and are cleared once that has been judged.
    std::uint32_t mTested = 0, mHitCount = 0;
    std::size_t mItem = 0;
    bool mReported = false;
    bool mAllInside = false;                        // for picks of the inside, when they want one answer for all
    bool mFirstHitIsTop = false;                    // no other is wanted
    bool mIsBeside = false;                         // of what was tested last
    bool mWantsTop = false;                         // of all parts
    std::array<double, 2> mNearest{kNever, kNever}; // of the parts reported that aren't just beside, and of all
};

// Tests the items of a mesh that the region may meet: `all(from, to)` their primitives one after the other,
// `one(primitive, place)` single ones.
template <class All, class One>
void PickItems(const SimpleMesh& mesh, MeshReader& reader, Picker& picker, const SelectionContext& selection,
               std::uint32_t type, All all, One one) {
    // The list has to be sorted by `first`: an item ends where the next begins, and the last one
    // ends with the elements. With 30 elements as triangles that is primitive 10.
    const std::vector<SimpleMesh::Item>& items = mesh.Items();
    const std::uint32_t corners = type == Graphics::Facet ? 3 : type == Graphics::Edge ? 2 : 1;
    const std::uint32_t allPrimitives = reader.ElementCount() / corners;
    const auto read = [&](std::uint32_t from, std::uint32_t to) { reader.Read(from, to); };
    for (std::size_t i = 0; i < items.size() && !picker.Stopped(); ++i) {
        const SimpleMesh::Item& item = items[i];
        std::uint32_t end = i + 1 < items.size() ? items[i + 1].first : allPrimitives;
        // A box whose low x lies above its high x marks an item without extent, which isn't even
        // told as a miss. This check therefore comes before WantsItem(), which may report one.
        if (item.box[0] > item.box[3] || !picker.WantsItem(item) || end <= item.first)
            continue;
        if (picker.WantsOne(item)) {
            picker.JudgeOne(item, end, type, read, one);
            continue;
        }
        if (picker.Whole() && selection.Kind == 1 && picker.Holds(item.box))
            end = item.first + 1; // it speaks for the others
        // The reader was made without reading everything, so the range has to be read before its
        // primitives are walked.
        read(item.first, end);
        all(item.first, end);
    }
}

} // namespace

bool SimpleMesh::SelectTest(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                            ARegion* region, IRegionBuilder* builder, const ADevMatrix* world,
                            IIntersectionList& hits) {
    // Another mesh is picked in place of this one, but with this mesh's pen if it has one.
    if (mPicked) {
        SelectionContext own = selection;
        if (const auto* wide = InterfaceOf<Graphics::WideLines>(this))
            own.Pen = &wide->Pen();
        return mPicked->SelectTest(context, own, state, region, builder, world, hits);
    }
    // The region that was passed in comes first, then that of the context, and the builder is
    // asked if there is neither. Without any, the collectors return false.
    AutoPtr<ARegion> held = region ? region : context.Region();
    if (!held && builder)
        held = builder->Make(context, selection);
    const int type = PrimitiveType();
    std::uint32_t mode = selection.Mode;
    // Mode 16 takes what the mesh consists of: 8 for points, 4 for lines, 2 for triangles.
    if (mode == 16)
        mode = type == kPointList ? 8 : type <= kLineStrip ? 4 : 2;
    // The copy carries the settled mode, because Picker::Whole() asks for it.
    SelectionContext own = selection;
    own.Mode = mode;
    const bool faces = type >= kTriangleList;
    switch (mode) {
    case 1:
        if (type == kPointList)
            return CollectVertices(context, own, state, held, world, hits);
        // Whole meshes of triangles are tested by their faces, unless the sub mode asks for their
        // edges.
        if (faces && own.SubMode != 4)
            return CollectFacets(context, own, state, held, world, hits);
        return CollectEdges(context, own, state, held, world, hits);
    case 2:
        return CollectFacets(context, own, state, held, world, hits);
    case 4:
        return CollectEdges(context, own, state, held, world, hits);
    case 8:
        return CollectVertices(context, own, state, held, world, hits);
    default:
        return false;
    }
}

bool SimpleMesh::CollectFacets(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                               ARegion* region, const ADevMatrix* world, IIntersectionList& hits) {
    const bool byItems = PicksItems(kTriangleList);
    // Reads everything at once, unless items are to be picked: then PickItems() reads just the
    // ranges that it needs.
    MeshReader mesh(mVertices, mIndices, !byItems);
    if (!region || !mesh || PrimitiveType() < kTriangleList)
        return false;
    Picker picker(context, selection, state, *region, world, hits, *this);
    const auto face = [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, std::uint32_t c, double3& place) {
        const bool hit =
            picker.Face(picker.At(mesh.Position(a)), picker.At(mesh.Position(b)), picker.At(mesh.Position(c)), place);
        // Has to follow Face() directly, whose mShape Keep() reads. Flat meshes are left out.
        if (hit && selection.Faces && !Plane())
            picker.Keep(Original(number), *selection.Faces);
        return hit;
    };
    const auto test = [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        // `number` goes along as well, since items count the primitives of this mesh and not the
        // originals.
        const std::uint32_t own = PickedNumber(number, selection);
        return picker.Next(Graphics::Facet, number, own, own,
                           [&](double3& place) { return face(number, a, b, c, place); });
    };
    if (byItems)
        PickItems(
            *this, mesh, picker, selection, Graphics::Facet,
            [&](std::uint32_t from, std::uint32_t to) { mesh.Triangles(PrimitiveType(), test, from, to); },
            [&](std::uint32_t number, double3& place) {
                return face(number, mesh.Vertex(number * 3), mesh.Vertex(number * 3 + 1), mesh.Vertex(number * 3 + 2),
                            place);
            });
    else
        mesh.Triangles(PrimitiveType(), test);
    picker.Judge();
    return picker.Reported();
}

const std::vector<SimpleMesh::Item>& SimpleMesh::NoItems() {
    // One shared empty list, so that a reference to it stays valid after the call.
    static const std::vector<Item> none;
    return none;
}

bool SimpleMesh::CollectEdges(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                              ARegion* region, const ADevMatrix* world, IIntersectionList& hits) {
    if (selection.Planes) {
        const Matrix4<double> place = world ? Matrix4<double>(*world) : context.ExactWorldMatrix();
        if (SimpleMesh& placed = LinesOnAreas(*this, *selection.Planes, place); &placed != this)
            return placed.CollectEdges(context, selection, state, region, world, hits);
    }
    const bool byItems = PicksItems(kLineList);
    MeshReader mesh(mVertices, mIndices, !byItems);
    if (!region || !mesh || PrimitiveType() < kLineList)
        return false;
    Picker picker(context, selection, state, *region, world, hits, *this);
    const AVertexFormat& format = *mVertices->SubBuffer(0)->VertexFormat();
    // Without a table of widths the reach stays at half the line weight, as the constructor set
    // it.
    const VertexField* const pen =
        selection.Pen && !selection.Pen->Widths().empty() ? format.Field(Graphics::kPenUsage) : nullptr;
    const VertexField* const plane = mPartPlanes ? format.Field(kPlaneUsage) : nullptr;
    const auto numberOf = [&](std::uint32_t vertex, const VertexField& field) {
        // Vertex words hold the number as a float: the bits are read as a float first and then
        // turned into an integer, so the word 0x40400000 gives 3.
        return static_cast<std::uint32_t>(std::bit_cast<float>(mesh.Words(vertex)[field.Offset]));
    };
    // Pen and plane are taken from the first vertex and hold for the whole line. Both have to be
    // set before the test, which uses the reach, and before the hit is noted with its plane.
    const auto line = [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, double3& place) {
        if (pen)
            picker.TakePen(numberOf(a, *pen));
        if (plane)
            picker.TakePlane(numberOf(a, *plane));
        return picker.Line(picker.At(mesh.Position(a)), picker.At(mesh.Position(b)), CutEnds(number), place);
    };
    const auto test = [&](std::uint32_t primitive, std::uint32_t number, std::uint32_t facet, std::uint32_t a,
                          std::uint32_t b) {
        return picker.Next(Graphics::Edge, primitive, number, facet,
                           [&](double3& place) { return line(primitive, a, b, place); });
    };
    if (PrimitiveType() <= kLineStrip) {
        // May be null; edges are then reported without a facet.
        const auto* triangles = Graphics::EdgeTriangles::Of(*this);
        const auto segment = [&](std::uint32_t number, std::uint32_t a, std::uint32_t b) {
            const std::uint32_t own = PickedNumber(number, selection);
            return test(number, own, triangles ? triangles->At(own) : Graphics::MeshEdges::kNone, a, b);
        };
        if (byItems)
            PickItems(
                *this, mesh, picker, selection, Graphics::Edge,
                [&](std::uint32_t from, std::uint32_t to) { mesh.Segments(PrimitiveType(), segment, from, to); },
                [&](std::uint32_t number, double3& place) {
                    return line(number, mesh.Vertex(number * 2), mesh.Vertex(number * 2 + 1), place);
                });
        else
            mesh.Segments(PrimitiveType(), segment);
    } else
        mesh.Triangles(PrimitiveType(), [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            // The edges of triangle n are numbered 3n, 3n + 1 and 3n + 2, so triangle 5 has 15, 16
            // and 17. As soon as one test ends the walk, the others aren't made.
            return test(number, number * 3, number, a, b) && test(number, number * 3 + 1, number, b, c) &&
                   test(number, number * 3 + 2, number, c, a);
        });
    picker.Judge();
    return picker.Reported();
}

bool SimpleMesh::CollectVertices(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                                 ARegion* region, const ADevMatrix* world, IIntersectionList& hits) {
    const bool byItems = PicksItems(kPointList);
    MeshReader mesh(mVertices, mIndices, !byItems);
    if (!region || !mesh)
        return false;
    Picker picker(context, selection, state, *region, world, hits, *this);
    const VertexField* const plane =
        mPartPlanes ? mVertices->SubBuffer(0)->VertexFormat()->Field(kPlaneUsage) : nullptr;
    const auto dot = [&](std::uint32_t vertex, double3& place) {
        if (plane)
            picker.TakePlane(static_cast<std::uint32_t>(std::bit_cast<float>(mesh.Words(vertex)[plane->Offset])));
        const Corner corner = picker.At(mesh.Position(vertex));
        // Set before the test, so that the place is known for a miss, too.
        place = corner.place;
        return picker.Dot(corner);
    };
    // Indices may name a vertex several times, but it is tested once in the walk.
    std::vector<bool> seen(mesh.VertexCount());
    const auto test = [&](std::uint32_t from, std::uint32_t to) {
        for (std::uint32_t i = from; i < to; ++i) {
            const std::uint32_t vertex = mesh.Vertex(i);
            // The range is checked first, because the position and the entry in `seen` are looked
            // up with the same number.
            if (vertex >= mesh.VertexCount() || !picker.Wants(mesh.Position(vertex)) || seen[vertex])
                continue;
            seen[vertex] = true;
            if (!picker.Next(Graphics::Vertex, vertex, Original(vertex), Graphics::MeshEdges::kNone,
                             [&](double3& place) { return dot(vertex, place); }))
                return;
        }
    };
    if (byItems)
        PickItems(*this, mesh, picker, selection, Graphics::Vertex, test,
                  [&](std::uint32_t number, double3& place) { return dot(mesh.Vertex(number), place); });
    else
        test(0, mesh.ElementCount());
    picker.Judge();
    return picker.Reported();
}

} // namespace VYR::Devices
