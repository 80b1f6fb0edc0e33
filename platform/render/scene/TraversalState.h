// One node on its way through the agents: its items, matrices and what agents found out. Draw thread and workers.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "render/device/ADrawContext.h"
#include "render/device/IRenderItem.h"
#include "render/geometry/Matrix4.h"
#include "render/geometry/XPlaneSet.h"
#include "render/objects/ARefCounted.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/ClientTraversalState.h"
#include "render/scene/IWorldIterator.h"

namespace VYR::Graphics {

class ViewFrustum;

/// Pick state of a node; flag 0x10: a line was processed, its edge hits count for the source line.
struct SelectionRecord {
    std::uint8_t flags = 0;
};

class TraversalState : public ARefCounted {
    VYR_INTERFACE(TraversalState, ARefCounted, L"TraversalState")
    enum EStateFlag : std::uint32_t { InsideRegion = 0x80, ItemsFinal = 0x200, Opaque = 0x400, OnTop = 0x800 };

    TraversalState();
    /// To realise a node outside a frame: level 15, raw data.
    TraversalState(ARenderNode*, const ADevMatrix& world);
    ~TraversalState() override;

    ARenderNode* RenderNode() const { return mNode.Get(); }
    /// Entries may be null; an item keeps its index when others are emptied.
    std::vector<AutoPtr<IRenderItem>>& Items() { return mItems; }
    const std::vector<AutoPtr<IRenderItem>>& Items() const { return mItems; }
    int& Level() { return mLevel; }
    const UString*& DataID() { return mDataId; }
    std::uint32_t& StyleWord() { return mStyleWord; }
    std::uint32_t& Flags() { return mFlags; }
    std::uint32_t Flags() const { return mFlags; }
    int& DepthPriority() { return mDepthPriority; }
    std::uint8_t& ReceivesShadow() { return mReceivesShadow; }
    int& Count() { return mCount; }
    /// Of the list that keeps the state, or -1.
    int& Plane() { return mPlane; }
    int Plane() const { return mPlane; }
    void ExtraColorAndAlpha(const float4& color) { mExtraColor = color; }
    const float4& ExtraColorAndAlpha() const { return mExtraColor; }

    /// The client state there, or a clone of the class factory's prototype; null when there is none.
    ClientTraversalState* Attach(const UString* key);
    ClientTraversalState* ClientState(const UString* key) const;
    /// The draw context's attachment of that key.
    void* VoidAttachment(const UString* key) const;
    /// Copy with node, matrices, colour and cloned client states, without items.
    AutoPtr<TraversalState> NewTraversalState() const;
    void SyncObject(void*) {}
    SelectionRecord* SelectionState() const { return mSelection; }

    // For the walk and the library's agents.

    /// What a group hands to its children.
    struct Inherited {
        Matrix4<double> Matrix;
        bool HasMatrix = false;
        bool OnScreen = false; ///< below a billboard: boxes say nothing about what can be seen
        std::vector<AutoPtr<APlaneSetBase>> Planes;
    };
    /// Makes this the state of a node below the parent; keeps the storage of the last node. `inherited` must stay.
    void Begin(ARenderNode* node, const TraversalState& parent, const Inherited* inherited);
    /// What this group's children get.
    void ForChildren(Inherited& out) const;
    void Context(ADrawContext* context) { mContext = context; }
    ADrawContext* Context() const { return mContext; }
    void SelectionState(SelectionRecord* record) { mSelection = record; }
    /// Matrix of the groups above the node; null when they have none.
    const Matrix4<double>* ParentMatrix() const {
        return mInherited && mInherited->HasMatrix ? &mInherited->Matrix : nullptr;
    }
    /// Node's matrix times that of the groups above; false when the node is drawn as it stands.
    bool FullMatrix(Matrix4<double>& out) const;
    bool OnScreen() const { return mInherited && mInherited->OnScreen; }
    /// Planes of the groups above the node.
    const std::vector<AutoPtr<APlaneSetBase>>* ParentPlanes() const {
        return mInherited && !mInherited->Planes.empty() ? &mInherited->Planes : nullptr;
    }
    /// Nodes to walk below a node that is no group, as named by its realization.
    IteratorPtr& Children() { return mChildren; }
    /// The node's box in the space of the world that is drawn.
    SBox3 PlacedBox() const;
    /// Whether nothing of the node shows in that view, as far as its box tells.
    bool IsBeside(const ViewFrustum&) const;
    int ClientStateCount() const { return static_cast<int>(mClients.size()); }
    ClientTraversalState* ClientStateAt(int index) const { return mClients[index].State.get(); }

private:
    struct Client {
        const UString* Key;
        std::unique_ptr<ClientTraversalState> State;
    };
    AutoPtr<ARenderNode> mNode;
    std::vector<AutoPtr<IRenderItem>> mItems;
    std::vector<Client> mClients, mSpare;
    const Inherited* mInherited = nullptr;
    std::unique_ptr<Inherited> mOwnInherited; ///< of a copy that outlives its walk
    IteratorPtr mChildren;
    ADrawContext* mContext = nullptr;
    SelectionRecord* mSelection = nullptr;
    const UString* mDataId;
    int mLevel = 15;
    std::uint32_t mStyleWord = 0;
    std::uint32_t mFlags = 0;
    int mDepthPriority = 0;
    int mCount = 1, mPlane = -1;
    std::uint8_t mReceivesShadow = 1;
    float4 mExtraColor{0, 0, 0, 1};
};

using TraversalStateArray = std::vector<AutoPtr<TraversalState>>;

/// Hands out draw contexts for deferred drawing; one context is enough.
class DrawContextPool {
public:
    explicit DrawContextPool(ADrawContext* context) : mContext(context) {}
    static ADrawContext* Release(DrawContextPool& pool, int) { return pool.mContext; }

private:
    ADrawContext* mContext;
};

/// Copied states that are drawn later, such as those of transparent items.
class TraversalStateList : public ARefCounted {
    VYR_INTERFACE(TraversalStateList, ARefCounted, L"TraversalStateList")
    TraversalStateList();
    ~TraversalStateList() override;

    void Add(TraversalState*);
    int Count() const { return static_cast<int>(mStates.size()); }
    TraversalState* operator[](int index) const { return mStates[index].Get(); }
    void Clear();
    bool HasPlanes() const { return !mPlanes.empty(); }
    /// Whether something that covers this much of the view may lie on what is kept.
    bool Meets(const SBox2& covered) const;
    /// What lies in a plane of the view is drawn with that plane, each thing over those before it. Transparent things
    /// make it; others join where they meet something in it. -1: they don't.
    int AddToPlane(const ADrawContext&, int plane, const SBox3& box, const SBox2& covered, bool transparent);
    /// Stable, larger key (farther back) first.
    void Sort(float (*key)(const TraversalStateList&, const TraversalState&));
    /// As the context's camera sees them: what may hide another thing comes after it, all else by the far ends of their
    /// boxes, farthest first; what is level has its place by its height. Things in one plane stay together and in their
    /// order.
    void SortByDistance(const ADrawContext&);
    void Draw(ADrawContext&);
    void ParallelDraw(DrawContextPool&);

private:
    struct Plane { ///< or a part of it
        SBox3 Box;
        SBox2 Covered; ///< wide lines reach out of their boxes
        double3 Normal;
        double Distance; ///< of the plane from the origin
        int Whole;       ///< the number of the part to which it belongs by now: its own or an earlier one

        void Include(const SBox3& box, const SBox2& covered);
        bool HasBeside(const SBox3& box, const double3& eye, bool before) const;
    };

    struct Body;
    /// Bodies that are drawn one after the other, up to a state.
    void OrderBodies(const std::vector<Body>& bodies, std::size_t end, const double3& eye);

    TraversalStateArray mStates;
    std::vector<Plane> mPlanes;
    std::unordered_map<int, std::vector<int>> mParts; ///< of the view's planes
    SBox2 mCovered;
};

} // namespace VYR::Graphics
