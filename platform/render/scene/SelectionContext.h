// A pick: what is asked for, whom to tell, and the list of what was found. Hits are made on the draw thread and read on
// the picking thread.
#pragma once

#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <vector>

namespace VYR::Devices {

class SeenFaces;
class SeenPlanes;

// Plain copyable record.
class SelectionContext {
public:
    using Callback = bool (*)(SelectionCBData& data); // true ends the walk

    void Reset() { *this = SelectionContext(); }

    int Kind = 0;              // 1 all must lie inside, 2 fence, 3 touching is enough
    std::uint32_t Mode = 0;    // reported: 1 whole items, 2 facets, 4 edges, 8 vertices, 16 by primitive type
    std::uint32_t SubMode = 0; // for mode 1: test facets (2) or edges (4)
    bool Hardware = false;     // same tests here
    std::uint8_t Test = 0;     // set while the inside of a drawable is searched
    const Graphics::LineStroke* Pen = nullptr; // of lines that are wider than they lie: meshes set it for those
    // What all says the same needs no more than the hit that an ordered pick puts first: items that are one, or whole
    // meshes as well.
    bool TopOfItems = false, TopOfMeshes = false;
    Callback OnHit = nullptr;  // for each hit
    Callback OnMiss = nullptr; // for each tested object that is not (for kind 1: not wholly) in the region
    void* Data = nullptr;
    SeenPlanes* Planes = nullptr; // of the view, for an ordered pick
    SeenFaces* Faces = nullptr;   // takes those that the region meets, for an ordered pick of a few pixels
};

class SelectionCBData {
public:
    SelectionCBData(IIntersection* hit, void* data) : Hit(hit), Data(data) {}
    IIntersection* Hit;
    void* Data;
};

class IIntersection : public ARefCounted {
public:
    explicit IIntersection(Graphics::ARenderNode* hitNode); // holds the node
    ~IIntersection() override;

    Graphics::ARenderNode* HitNode() const;
    std::uint32_t Index() const { return mIndex; }           // segment or vertex
    std::uint32_t FacetIndex() const { return mFacetIndex; } // triangle; ~0: none
    std::uint32_t HitType() const { return mHitType; }
    std::int64_t HitID() const { return mHitID; }
    double3 Point() const { return mPoint; } // before the node's matrix
    IRenderGeom* Geometry() const;           // may be null
    // In which the hit thing lies, of the selection's; -1: in none. Bodies lie below flat things in the planes of their
    // faces.
    int Plane() const { return mPlane; }
    bool IsBody() const { return mBody; }
    // Told by picks of the inside after the parts of the same mesh that can be seen: for who counts whether all are in.
    bool IsCutAway() const { return mCutAway; }
    // The region only touches it: its middle lies on something else. Lines tell it in clicks alone.
    bool IsBeside() const { return mBeside; }

    void Index(std::uint32_t index) { mIndex = index; }
    void FacetIndex(std::uint32_t index) { mFacetIndex = index; }
    void HitType(std::uint32_t type) { mHitType = type; }
    void HitID(std::int64_t id) { mHitID = id; }
    void Point(const double3& point) { mPoint = point; }
    void Geometry(IRenderGeom* geometry);
    void IsCutAway(bool cut) { mCutAway = cut; }
    void IsBeside(bool beside) { mBeside = beside; }
    void Plane(int plane, bool isBody) {
        mPlane = plane;
        mBody = isBody;
    }

    // Calls OnHit and answers what it answers; false without one.
    bool CheckOnHitCB(SelectionContext& selection);

private:
    AutoPtr<Graphics::ARenderNode> mNode;
    std::uint32_t mIndex = 0, mFacetIndex = 0, mHitType = 0;
    std::int64_t mHitID = 0;
    double3 mPoint;
    int mPlane = -1;
    bool mBody = false, mCutAway = false, mBeside = false;
    AutoPtr<IRenderGeom> mGeometry;
};

class IIntersectionList {
public:
    using Maker = IIntersection* (*)(Graphics::ARenderNode*);

    IIntersectionList() = default;
    virtual ~IIntersectionList() = default;
    void Clear() { mHits.clear(); }
    void Resize(int count) { mHits.resize(static_cast<std::size_t>(count)); }
    int Count() const { return static_cast<int>(mHits.size()); }
    IIntersection* Item(int index) const { return mHits[static_cast<std::size_t>(index)].Get(); }
    void Add(IIntersection* hit) { mHits.emplace_back(hit); }

    // How meshes make hits without knowing the concrete class; the stage sets its creator.
    AutoPtr<IIntersection> NewIntersection(Graphics::ARenderNode* node);
    void Creator(Maker maker) { mMaker = maker; }

private:
    std::vector<AutoPtr<IIntersection>> mHits;
    Maker mMaker = nullptr;
};

} // namespace VYR::Devices
