// Drawn geometry: the interface that caches and items keep, and the mesh of one vertex and one index buffer. Built on
// any thread, drawn and picked on the draw thread.
#pragma once

#include "render/device/DeviceBuffers.h"
#include "render/geometry/Matrix4.h"
#include "render/meshes/CoarserMeshes.h"
#include "render/meshes/FlatPlace.h"
#include "render/objects/AAttachable.h"

#include <functional>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace VYR::Graphics {
struct PenBorder;
}

namespace VYR::Devices {

class IRenderGeom : public ARefCounted, public NetObjectCountImpl<IRenderGeom> {
public:
    int CurObjectCount() const override { return NetObjectCountImpl<IRenderGeom>::mNetObjectCount; }

    virtual void Draw(ADrawContext& context) = 0;
    // Used for consolidated items.
    virtual void DrawAgain(ADrawContext& context) = 0;
    // True when anything was reported. Region null: the context's, else the builder's; world null: the context's.
    virtual bool SelectTest(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                            ARegion* region, IRegionBuilder* builder, const ADevMatrix* world,
                            IIntersectionList& hits) = 0;
    virtual int PrimitiveType() const = 0;
    virtual AVertexFormat* VertexFormat() const = 0;
    // Missing fields are added at the next draw.
    virtual void RequireVertexFormat(AVertexFormat* format, bool) = 0;
    virtual int ElementCount() const = 0;
    virtual int State() const = 0; // 4: built
};

// Geometry whose buffers can be read.
class IConsolidateableGeom : public IRenderGeom {
    VYR_INTERFACE(IConsolidateableGeom, IRenderGeom, L"IConsolidateableGeom")
    IConsolidateableGeom(AVertexBuffer* vertices, AIndexBuffer* indices) : mVertices(vertices), mIndices(indices) {}

    AVertexBuffer* VertexBuffer() const { return mVertices.Get(); }
    AIndexBuffer* IndexBuffer() const { return mIndices.Get(); }
    virtual void VertexBuffer(AVertexBuffer* vertices) { mVertices = vertices; }
    virtual void IndexBuffer(AIndexBuffer* indices) { mIndices = indices; }
    std::uint32_t StartOffset() const { return 0; }
    std::uint32_t VertexCount() const { return mVertices ? mVertices->VertexCount() : 0; }
    // Words of the stream with the positions.
    std::uint32_t Stride() const { return mVertices ? mVertices->VertexSize() : 0; }
    int ConsolidationKind() const { return 0; }
    int StreamCount() const { return mVertices ? mVertices->SubBufferCount() : 0; }
    AVertexBuffer* Stream(int index) const { return mVertices ? mVertices->SubBuffer(index) : nullptr; }

protected:
    AutoPtr<AVertexBuffer> mVertices;
    AutoPtr<AIndexBuffer> mIndices;
};

// Vertex field of lines that lie in different planes: the number of their own (a float).
inline constexpr std::uint32_t kPlaneUsage = 15;

class SimpleMesh : public IConsolidateableGeom, public AAttachable, public NetObjectCountImpl<SimpleMesh> {
public:
    inline static const UString* const InterfaceID = Intern(L"SimpleMesh");

    // Low 12 bits are the primitive type. No index buffer: vertices in order. The box is minimum, maximum.
    SimpleMesh(std::uint32_t primitiveType, AVertexBuffer* vertices, AIndexBuffer* indices = nullptr,
               const float box[6] = nullptr);
    SimpleMesh(const SimpleMesh& other) = default; // shares the buffers

    ~SimpleMesh() override;
    void* GetInterface(const UString* id) override;
    const UString* ClassName() const override;
    void Draw(ADrawContext& context) override;
    void DrawAgain(ADrawContext& context) override;
    bool SelectTest(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                    ARegion* region, IRegionBuilder* builder, const ADevMatrix* world,
                    IIntersectionList& hits) override;

    int CurObjectCount() const override { return NetObjectCountImpl<SimpleMesh>::mNetObjectCount; }
    int PrimitiveType() const override { return static_cast<int>(mType & 0xFFF); }
    std::uint32_t TypeWord() const { return mType; }
    AVertexFormat* VertexFormat() const override { return mVertices ? mVertices->VertexFormat() : nullptr; }
    void RequireVertexFormat(AVertexFormat* format, bool) override { mRequired = format; }
    int ElementCount() const override;
    int State() const override { return 4; }

    void ModelBox(const float box[6]);
    const float* ModelBox() const { return mHasBox ? mBox : nullptr; }
    // Edges of bodies lie in the planes of several faces and take their depth from none: they have this box in place of
    // the other.
    void EdgeBox(const float box[6]);
    const float* EdgeBox() const { return mIsEdge ? mBox : nullptr; }
    // In which all vertices lie; null for none. Draw thread.
    const FlatPlace* Plane() const;
    // Some of its points if all lie nearly in one plane: see FlatPlace.
    const std::vector<double3>& OuterPoints() const;
    // Its parts lie in planes of their own, or in none: vertices have the number of theirs (kPlaneUsage), from 1 on.
    using PartPlanes = std::shared_ptr<const std::vector<FlatPlace>>;
    void PlanesOfParts(PartPlanes planes) { mPartPlanes = std::move(planes); }
    const PartPlanes& PlanesOfParts() const { return mPartPlanes; }

    // Picks test another geometry in place of this one: the line itself for its dashes or its width.
    void PickedAs(IRenderGeom* geometry) { mPicked = geometry; }
    IRenderGeom* PickedAs() const { return mPicked; }

    // Of heavy lines, which are cut there where they are seen; null for none.
    using PenBorders = std::shared_ptr<const std::vector<Graphics::PenBorder>>;
    void Borders(PenBorders borders) { mBorders = std::move(borders); }
    const PenBorders& Borders() const { return mBorders; }

    // For a mesh that was cut: which primitive of the whole each of its own was part of, ascending. Picks answer
    // with these numbers. Pieces of lines may begin (1) and end (2) at a cut, where wide ones have no round ends.
    void PiecesOf(std::vector<std::uint32_t> originals, std::vector<std::uint8_t> cutEnds = {});
    // The whole was cut before, too.
    void PiecesOf(const SimpleMesh& whole);
    int CutEnds(std::uint32_t primitive) const { return primitive < mCutEnds.size() ? mCutEnds[primitive] : 0; }
    std::uint32_t Original(std::uint32_t primitive) const {
        return mOriginals && primitive < mOriginals->size() ? (*mOriginals)[primitive] : primitive;
    }
    // Several items in one mesh, each from its first primitive on: picks of whole items judge them one by one. What
    // lies outside the view or the region isn't drawn or tested. All segments of one say the same: a pick of the inside
    // answers once, for all of them.
    struct Item {
        std::uint32_t first;
        float box[6]; // minimum, maximum; the wrong way round: none of it is shown
        bool isOne;
        bool coversOnce;         // where the mesh says that some do
        std::uint32_t plane = 0; // its number, where the parts have their own
    };
    // Made when somebody asks for them first; any thread.
    void Items(std::function<std::vector<Item>()> make) { mItems = std::make_shared<ItemList>(std::move(make)); }
    const std::vector<Item>& Items() const { return mItems ? mItems->Get() : NoItems(); }
    bool HasItems() const { return mItems != nullptr; }
    // Draws no other parts than those of one plane.
    void OnlyPlane(std::uint32_t number) { mOnlyPlane = number; }
    const std::optional<std::uint32_t>& OnlyPlane() const { return mOnlyPlane; }
    bool Shows(const Item& item) const {
        return item.box[0] <= item.box[3] && (!mOnlyPlane || item.plane == *mOnlyPlane);
    }
    // The same drawn with other lines or points. Their plane and their box are those of this one.
    virtual AutoPtr<SimpleMesh> WithBuffers(AVertexBuffer* vertices, AIndexBuffer* indices, std::vector<Item> items);
    // What is drawn for it there, see CoarserMeshes.
    SimpleMesh& SeenIn(const Matrix4<double>& toClip, const SBox2& view) { return mCoarser.For(*this, toClip, view); }
    // A curve: picks of the inside tell of it as a whole.
    void IsOneShape(bool one) { mOneShape = one; }
    bool IsOneShape() const { return mOneShape; }
    // The skin of bodies without gaps: from outside nobody sees the inner sides. Told by how its triangles turn there.
    enum class Skin : std::uint8_t { Open, CounterClockwise, Clockwise };
    void ClosedSkin(Skin skin) { mSkin = skin; }
    Skin ClosedSkin() const { return mSkin; }
    // The mean of its faces' normals, by their size: the less they differ, the longer it is. Only of surfaces that
    // aren't closed.
    void Outside(const float3& outside, float bulge = 0) { mOutside = outside, mBulge = bulge; }
    const float3& Outside() const { return mOutside; }
    // How far it stands out from its border on that side, about; below 0: how deep it is.
    float Bulge() const { return mBulge; }
    // Of those: no corner lies within, so that all of it may be thinner than a pixel.
    void MayBeThin(bool thin) { mMayBeThin = thin; }
    bool MayBeThin() const { return mMayBeThin; }
    // What picks of the inside tell of at most: points, lines or triangles. Pieces of one count once.
    std::uint32_t PrimitiveCount() const;

    // Adds absent fields as a further stream: normals from the triangles, depth 0, colour white, texture pairs 0.
    void ComputeMissingVertexData(AVertexFormat* format, int = 0);

    // Project, ask the region, append a hit each and tell the selection's callback; they stop at the abort flag.
    bool CollectFacets(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                       ARegion* region, const ADevMatrix* world, IIntersectionList& hits);
    bool CollectEdges(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                      ARegion* region, const ADevMatrix* world, IIntersectionList& hits);
    bool CollectVertices(ADrawContext& context, SelectionContext& selection, Graphics::TraversalState& state,
                         ARegion* region, const ADevMatrix* world, IIntersectionList& hits);

private:
    std::optional<FlatPlace> FindPlane() const;
    // Whether picks of its lines or triangles go item by item.
    bool PicksItems(int primitiveType) const { return mItems && PrimitiveType() == primitiveType; }
    std::uint32_t PickedNumber(std::uint32_t primitive, const SelectionContext& selection) const;

    std::uint32_t mType;
    bool mHasBox = false, mIsEdge = false, mOneShape = false, mMayBeThin = false;
    Skin mSkin = Skin::Open;
    float3 mOutside;
    float mBulge = 0;
    float mBox[6] = {};
    mutable std::optional<FlatPlace> mPlane;
    mutable std::vector<double3> mOuterPoints;
    mutable std::uint32_t mPlaneVersion = 0, mPointsVersion = 0; // of the vertices that they were found for
    PartPlanes mPartPlanes;
    PenBorders mBorders;
    std::optional<std::uint32_t> mOnlyPlane;
    AutoPtr<AVertexFormat> mRequired;
    AutoPtr<IRenderGeom> mPicked;
    std::shared_ptr<const std::vector<std::uint32_t>> mOriginals;
    std::vector<std::uint8_t> mCutEnds;
    class ItemList {
    public:
        explicit ItemList(std::function<std::vector<Item>()> make) : mMake(std::move(make)) {}
        const std::vector<Item>& Get() {
            std::call_once(mOnce, [this] { mItems = std::exchange(mMake, nullptr)(); });
            return mItems;
        }

    private:
        std::once_flag mOnce;
        std::function<std::vector<Item>()> mMake;
        std::vector<Item> mItems;
    };
    static const std::vector<Item>& NoItems();
    std::shared_ptr<ItemList> mItems;
    CoarserMeshes mCoarser;
};

// Whether it is a surface whose faces all look about the same way, as the ground.
inline bool IsLevel(const SimpleMesh& mesh) {
    constexpr float kLevel = 0.9f;
    return Dot(mesh.Outside(), mesh.Outside()) >= kLevel * kLevel;
}

// Drawn in one go.
class CoherentSplitMesh : public SimpleMesh {
public:
    CoherentSplitMesh(std::uint32_t primitiveType, AVertexBuffer* vertices, AIndexBuffer* indices,
                      std::uint32_t piece = 0x10000)
        : SimpleMesh(primitiveType, vertices, indices) {}
};

// Never made here; asked for by name.
class LODMesh : public IRenderGeom {
    VYR_INTERFACE(LODMesh, IRenderGeom, L"LODMesh")
    virtual IRenderGeom* Mesh(int level) const = 0;
};

} // namespace VYR::Devices
