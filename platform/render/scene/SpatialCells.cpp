/*
 * Indexes render nodes in a binary tree of boxes, so that a query skips whole branches whose box
 * fails its test. Added and updated nodes first wait in a list; the next query settles them, which
 * places them one by one or builds the tree anew. A second list keeps the entries by their scene
 * order with holes where nodes have left, and results are read from it, so that the order doesn't
 * depend on the tree. Entries are known by their index in one vector that tree, waiting list and
 * sorted list share, so an index is reused only after the waiting list has let go of it.
 */
#include "render/scene/SpatialCells.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "render/meshes/FlatAreas.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/GroupNode.h"
#include "render/scene/ImageNode2.h"
#include "render/scene/SolidNodes.h"

namespace VYR::Graphics {

// Walks a list that was fixed when the query ran. After the end Next keeps answering null until
// Reset starts it again.
class ASpatialCell::FoundNodes : public IWorldIterator {
public:
    explicit FoundNodes(std::size_t count) { mNodes.reserve(count); }
    void Append(ARenderNode* node) { mNodes.push_back(node); }
    void Reset() override { mNext = 0; }
    ARenderNode* Next() override { return mNext < mNodes.size() ? mNodes[mNext++] : nullptr; }

private:
    std::vector<ARenderNode*> mNodes; ///< held by the cell, which doesn't change during a walk
    std::size_t mNext = 0;
};

namespace {

/// What can't be judged by its box.
bool IsLoose(ARenderNode& node, const SBox3& box) {
    // An empty box has no position to sort by, and an unbounded one would make the box of each
    // branch above it unbounded, so that hardly a test could skip anything.
    if (box.IsEmpty() || !box.IsBounded())
        return true;
    auto* group = InterfaceOf<BaseGroupNode>(&node);
    return group && !group->MayBeCulled();
}

// The sum of the edges, not the volume: a flat box of 4 by 3 by 0 counts 7, where its volume would
// be 0 and growth in its plane would go unnoticed.
double Size(const SBox3& box) {
    return box.IsEmpty() ? 0 : (box.mMax.x - box.mMin.x) + (box.mMax.y - box.mMin.y) + (box.mMax.z - box.mMin.z);
}
double Growth(const SBox3& box, const SBox3& more) {
    SBox3 both = box;
    both.IncludeBox(more);
    return Size(both) - Size(box);
}

} // namespace

/// The plane of a flat area, in the space of the node's world.
static std::optional<FlatPlace> AreaOf(ARenderNode& node) {
    Matrix4<double> world;
    if (auto* drawn = InterfaceOf<GeometryNode>(&node)) {
        const auto* mesh = InterfaceOf<SimpleMesh>(drawn->RenderGeometry());
        // Only an open skin of triangles with a known plane counts as an area. A closed one is
        // turned down even when it is flat.
        const bool isArea = mesh && mesh->PrimitiveType() >= int(kTriangleList) &&
                            mesh->ClosedSkin() == SimpleMesh::Skin::Open && mesh->Plane();
        if (!isArea)
            return std::nullopt;
        drawn->WorldMatrix(world);
        return mesh->Plane()->In(world);
    }
    // Lines and pictures have no mesh to ask for a plane, so theirs is found from points: the
    // tessellated curve, or the four corners of the picture's surface. Other nodes leave the list
    // empty and get no area.
    ListOfPoints3D<double> points;
    if (const auto* drawn = dynamic_cast<ALineNode<double>*>(&node)) {
        const Curve<double>* curve = drawn->CurveModel();
        if (!curve || !curve->Fillable() || !curve->Tessellate(points, 8))
            return std::nullopt;
    } else if (const auto* picture = dynamic_cast<ImageNode2<double>*>(&node)) {
        const BoundedPlane<double>& plane = *picture->Model()->SurfaceModel();
        for (const double u : {plane.mULow, plane.mUHigh})
            for (const double v : {plane.mVLow, plane.mVHigh})
                points.push_back(plane.Evaluate(u, v));
    }
    if (points.empty())
        return std::nullopt;
    // The plane is sought relative to the first point, which keeps the numbers small and the
    // rounding low far from zero. The middle has to be moved back before the matrix is applied.
    const double3 origin(points[0]);
    SBox3 box;
    for (const double3& point : points)
        box.IncludePoint(point - origin);
    auto place = FlatPlace::Of(box, static_cast<std::uint32_t>(points.size()),
                               [&](std::uint32_t i) { return double3(points[i]) - origin; });
    if (!place)
        return std::nullopt;
    place->middle = place->middle + origin;
    node.WorldMatrixWithoutOrigin(world);
    return place->In(world);
}

/// Whether it may show faces that don't lie in one plane.
static bool MayBeBody(ARenderNode& node) {
    // A drawn node without a mesh, or with points or lines only, is no body. Nor is a closed flat
    // mesh, which AreaOf turns down too.
    if (auto* drawn = InterfaceOf<GeometryNode>(&node)) {
        const auto* mesh = InterfaceOf<SimpleMesh>(drawn->RenderGeometry());
        return mesh && mesh->PrimitiveType() >= int(kTriangleList) && !mesh->Plane();
    }
    // What isn't a primitive, a group for example, may hold anything and therefore counts as a
    // body.
    return !InterfaceOf<APrimitiveNode>(&node) || dynamic_cast<ASolidNode*>(&node);
}

static const UString* const orderKey = Intern(L"SceneOrder");

void ASpatialCell::SetOrder(ARenderNode& node, double order) {
    // The bits of the number are kept in the attachment itself, so nothing has to be allocated or
    // freed. A node without the attachment reads as zero bits, which is 0.0. The cast compiles
    // only where a pointer-sized integer is as wide as a double.
    node.SetVoidAttachment(orderKey, std::bit_cast<std::intptr_t>(order));
}

double ASpatialCell::Order(const ARenderNode& node) { return std::bit_cast<double>(node.VoidAttachment(orderKey)); }

ASpatialCell::ASpatialCell() = default;
ASpatialCell::~ASpatialCell() = default;

// Starts from nothing. The areas are dropped rather than emptied: whoever still shares the old
// ones keeps them, and the next call of Areas makes new ones. mLastOrder may stay as it is, since
// Add doesn't compare with it while mSorted is empty.
void ASpatialCell::Build(const ListOfNodes& nodes) {
    mEntries.clear();
    mSorted.clear();
    mBranches.clear();
    mWaiting.clear();
    mLeft.clear();
    mFree.clear();
    mPlaces.clear();
    mCount = mLateCount = 0;
    mAreas = nullptr;
    mEntries.reserve(static_cast<std::size_t>(nodes.Count()));
    mSorted.reserve(static_cast<std::size_t>(nodes.Count()));
    mPlaces.reserve(static_cast<std::size_t>(nodes.Count()));
    for (int i = 0; i < nodes.Count(); ++i)
        Add(nodes[i]);
}

void ASpatialCell::Add(ARenderNode* node) {
    if (!node)
        return;
    int entry = static_cast<int>(mEntries.size());
    if (mFree.empty()) {
        mEntries.emplace_back();
    } else {
        // A reused entry needs no clearing: Remove has left its leaf, area and next entry at
        // kNone.
        entry = mFree.back();
        mFree.pop_back();
    }
    Entry& added = mEntries[entry];
    added.Node = node;
    added.Order = Order(*node);
    // With orders 1, 5, 3 the third is late: it stands behind the 5 in mSorted, and mLastOrder
    // stays 5. Sort puts it right when nodes are answered, so adding costs no search or shift.
    added.Late = !mSorted.empty() && added.Order < mLastOrder;
    added.Rank = static_cast<int>(mSorted.size());
    mSorted.push_back(entry);
    if (added.Late)
        ++mLateCount;
    else
        mLastOrder = added.Order;
    // The map knows the newest entry of a node, which leads on to the older ones. Added as entry 3
    // and then as 7, the node is found at 7, whose Next is 3.
    const auto [place, first] = mPlaces.try_emplace(node, entry);
    if (!first)
        added.Next = std::exchange(place->second, entry);
    mWaiting.push_back(entry);
    ++mCount;
}

bool ASpatialCell::Remove(ARenderNode* node) {
    // Without a query nothing settles, and pure adding and removing would let the holes and the
    // left entries grow without end. So they are cleared here once they outnumber the nodes by
    // more than 64.
    if (mLeft.size() > static_cast<std::size_t>(mCount) + 64) { // nobody may ever ask for what is here
        Reorder();
        FreeLeft();
    }
    const auto place = mPlaces.find(node);
    if (place == mPlaces.end())
        return false;
    // Takes the newest entry of the node. The map moves on to the next one, or forgets the node
    // with its last.
    const int entry = place->second, next = mEntries[entry].Next;
    if (next == kNone)
        mPlaces.erase(place);
    else
        place->second = next;
    TakeOut(entry);
    Entry& removed = mEntries[entry];
    removed.Next = kNone;
    // A hole, not an erasure: the ranks of the entries behind it stay right.
    mSorted[removed.Rank] = kNone;
    if (removed.Late)
        --mLateCount;
    --mCount;
    // Not into mFree yet. The entry may still stand in mWaiting, and if it were reused now, it
    // would stand there twice and be placed twice.
    mLeft.push_back(entry);
    removed.Node = nullptr; // last: it may be the node's end
    return true;
}

void ASpatialCell::Update(ARenderNode* node) {
    const auto place = mPlaces.find(node);
    // Goes through all entries of a node that was added more than once. Those without a leaf wait
    // already, and their box is read when they are placed.
    for (int entry = place == mPlaces.end() ? kNone : place->second; entry != kNone; entry = mEntries[entry].Next)
        if (mEntries[entry].Leaf >= 0) {
            TakeOut(entry);
            mWaiting.push_back(entry);
        }
}

/// Gives every node its place that can have one.
void ASpatialCell::Settle() {
    // Sorting anew pays once late entries are more than a sixteenth, 126 among 2000 for example,
    // or once holes outnumber the nodes by more than 64. Below that Sort merges the few late ones
    // with each answer.
    if ((mLateCount > 64 && mLateCount * 16 > mCount) || mSorted.size() > 2 * static_cast<std::size_t>(mCount) + 64)
        Reorder();
    // Taken out as a whole, because Place puts loose entries back into mWaiting while this list is
    // walked.
    const std::vector<int> waiting = std::exchange(mWaiting, {});
    // Loose entries wait for good and don't count as new, otherwise many of them would cause a
    // rebuild with each query.
    const auto isNew = [&](int entry) { return mEntries[entry].Node && mEntries[entry].Leaf == kNone; };
    const auto fresh = std::count_if(waiting.begin(), waiting.end(), isNew);
    // Many at once are placed better and faster together. So is all when branches have become empty.
    if ((fresh > 32 && fresh * 4 > mCount) || mBranches.size() > static_cast<std::size_t>(mCount) / 2 + 64) {
        Rebuild();
    } else {
        // After a false, Rebuild has already placed the rest of this list too. Going on would put
        // those entries into the tree a second time.
        for (int entry : waiting)
            if (mEntries[entry].Node && !Place(entry))
                break;
    }
    FreeLeft();
}

void ASpatialCell::FreeLeft() {
    // First the waiting list forgets the entries without a node, then their places may be reused.
    std::erase_if(mWaiting, [&](int entry) { return !mEntries[entry].Node; });
    mFree.insert(mFree.end(), mLeft.begin(), mLeft.end());
    mLeft.clear();
}

// Expects no holes, since each number is used as an index. The entries that aren't late are in
// order already, so only the late ones are sorted and then merged in: 1, 5, 3, 5, 2 becomes 1, 5,
// 5 and 2, 3, then 1, 2, 3, 5, 5. Among equal orders the merge puts the late one behind, which is
// the order of adding: the other came before the highest order rose past it.
void ASpatialCell::Sort(std::vector<int>& entries) const {
    if (mLateCount == 0)
        return;
    const auto before = [&](int a, int b) { return mEntries[a].Order < mEntries[b].Order; };
    const auto late =
        std::stable_partition(entries.begin(), entries.end(), [&](int entry) { return !mEntries[entry].Late; });
    std::stable_sort(late, entries.end(), before);
    std::inplace_merge(entries.begin(), late, entries.end(), before);
}

void ASpatialCell::Reorder() {
    // The holes go first, because Sort would use them as indices. Ranks are given last, when the
    // places are final.
    std::erase(mSorted, kNone);
    Sort(mSorted);
    mLateCount = 0;
    for (std::size_t rank = 0; rank < mSorted.size(); ++rank) {
        Entry& entry = mEntries[mSorted[rank]];
        entry.Rank = static_cast<int>(rank);
        entry.Late = false;
    }
    mLastOrder = mSorted.empty() ? 0 : mEntries[mSorted.back()].Order;
}

void ASpatialCell::Rebuild() {
    mBranches.clear();
    mWaiting.clear();
    std::vector<int> placed;
    placed.reserve(static_cast<std::size_t>(mCount));
    for (int i = 0; i < static_cast<int>(mEntries.size()); ++i) {
        Entry& entry = mEntries[i];
        if (!entry.Node)
            continue;
        // Boxes are read anew for all nodes, so this also takes in entries that were still
        // waiting.
        entry.Box = entry.Node->WorldBox();
        if (IsLoose(*entry.Node, entry.Box)) {
            entry.Leaf = kLoose;
            mWaiting.push_back(i);
        } else {
            if (entry.Leaf < 0) // else it stands where it stood
                FindArea(entry);
            placed.push_back(i);
        }
    }
    if (!placed.empty())
        MakeBranch(placed.data(), static_cast<int>(placed.size()), kNone);
}

// Splits at the median of the longest axis until at most kLeafSize are left: 40 entries become 20
// and 20, then four leaves of 10. The entries are rearranged in place. Branches are addressed by
// index throughout, as the recursion makes mBranches grow and would invalidate a reference.
int ASpatialCell::MakeBranch(int* entries, int count, int parent) {
    const int branch = static_cast<int>(mBranches.size());
    mBranches.emplace_back().Parent = parent;
    SBox3 box;
    for (int i = 0; i < count; ++i)
        box.IncludeBox(mEntries[entries[i]].Box);
    mBranches[branch].Box = box;
    if (count <= kLeafSize) {
        mBranches[branch].Entries.assign(entries, entries + count);
        for (int i = 0; i < count; ++i)
            mEntries[entries[i]].Leaf = branch;
        return branch;
    }
    const double3 size = box.mMax - box.mMin;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    // Twice the centre, which compares just as well.
    const auto centre = [&](int entry) { return mEntries[entry].Box.mMin[axis] + mEntries[entry].Box.mMax[axis]; };
    std::nth_element(entries, entries + count / 2, entries + count,
                     [&](int a, int b) { return centre(a) < centre(b); });
    const int first = MakeBranch(entries, count / 2, branch);
    const int second = MakeBranch(entries + count / 2, count - count / 2, branch);
    mBranches[branch].First = first;
    mBranches[branch].Second = second;
    return branch;
}

/// False: all was built anew, with all that waited.
bool ASpatialCell::Place(int at) {
    Entry& entry = mEntries[at];
    entry.Box = entry.Node->WorldBox();
    if (IsLoose(*entry.Node, entry.Box)) {
        entry.Leaf = kLoose;
        mWaiting.push_back(at);
        return true;
    }
    FindArea(entry);
    if (mBranches.empty())
        mBranches.emplace_back();
    int branch = 0, depth = 0;
    for (;; ++depth) {
        Branch& here = mBranches[branch];
        // The boxes grow on the way down, so each branch still encloses what is below it without a
        // pass back up.
        here.Box.IncludeBox(entry.Box);
        if (here.First == kNone)
            break;
        // Goes where the box grows less, which keeps the branches apart and lets tests skip more.
        // A tie goes to the first.
        branch = Growth(mBranches[here.First].Box, entry.Box) <= Growth(mBranches[here.Second].Box, entry.Box)
                     ? here.First
                     : here.Second;
    }
    mBranches[branch].Entries.push_back(at);
    // Set before a possible rebuild: Rebuild takes an entry with a leaf as one whose area is
    // already known and doesn't add it again.
    entry.Leaf = branch;
    if (mBranches[branch].Entries.size() <= 2 * kLeafSize)
        return true;
    // Nodes that come in the order of their places make a long one-sided branch.
    if (depth > 2 * static_cast<int>(std::bit_width(static_cast<unsigned>(mCount))) + 8) {
        Rebuild();
        return false;
    }
    // A leaf is split at 33 entries, into 16 and 17, and MakeBranch divides the 17 again. The
    // branch keeps its number and becomes an inner one, so its parent needs no change.
    std::vector<int> entries = std::exchange(mBranches[branch].Entries, {});
    const int half = static_cast<int>(entries.size()) / 2;
    const SBox3 box = mBranches[branch].Box;
    const double3 size = box.mMax - box.mMin;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    std::nth_element(entries.begin(), entries.begin() + half, entries.end(), [&](int a, int b) {
        return mEntries[a].Box.mMin[axis] + mEntries[a].Box.mMax[axis] <
               mEntries[b].Box.mMin[axis] + mEntries[b].Box.mMax[axis];
    });
    const int first = MakeBranch(entries.data(), half, branch);
    const int second = MakeBranch(entries.data() + half, static_cast<int>(entries.size()) - half, branch);
    mBranches[branch].First = first;
    mBranches[branch].Second = second;
    return true;
}

// Does nothing until somebody has asked for the areas. The entry must not have one yet, since its
// number would be overwritten and could no longer be removed.
void ASpatialCell::FindArea(Entry& entry) {
    if (const std::optional<FlatPlace> place = mAreas ? AreaOf(*entry.Node) : std::nullopt)
        entry.Area = mAreas->Add(*place, entry.Box, *entry.Node, entry.Order,
                                 dynamic_cast<ImageNode2<double>*>(entry.Node.Get()) != nullptr);
    else if (mAreas && MayBeBody(*entry.Node))
        entry.Area = mAreas->AddBody(entry.Box, *entry.Node);
}

std::shared_ptr<FlatAreas> ASpatialCell::Areas() {
    // Has to come before mAreas is made. Otherwise settling would add the areas of the new
    // entries, and the loop below would add them again.
    Settle();
    if (!mAreas) {
        mAreas = std::make_shared<FlatAreas>();
        for (Entry& entry : mEntries)
            if (entry.Leaf >= 0)
                FindArea(entry);
    }
    return mAreas;
}

static void AppendAreas(IWorldIterator* nodes, std::vector<std::shared_ptr<FlatAreas>>& areas) {
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr)
        if (auto* cell = node->IsCell() ? InterfaceOf<ASpatialCell>(node) : nullptr) {
            areas.push_back(cell->Areas());
        } else if (!node->IsOriginal() && node->HasNoTransform()) { // a part of the world
            // Other nodes are searched only if they add no transform, since the areas are in the
            // space of the world. The temporary iterator lives until the call returns.
            AppendAreas(node->GetIterator(Traversal).get(), areas);
        }
}
void AppendAreas(IWorld& world, std::vector<std::shared_ptr<FlatAreas>>& areas) {
    AppendAreas(world.GetIterator(Traversal).get(), areas);
}

void ASpatialCell::TakeOut(int entry) {
    if (const int area = std::exchange(mEntries[entry].Area, kNone); area != kNone)
        mAreas->Remove(area);
    const int leaf = std::exchange(mEntries[entry].Leaf, kNone);
    if (leaf < 0)
        return; // it waits; the next walk drops it

    // Out of the leaf first, so that Refit no longer counts its box. A leaf that becomes empty
    // stays in the tree until a rebuild.
    std::erase(mBranches[leaf].Entries, entry);
    Refit(leaf);
}

void ASpatialCell::Refit(int branch) {
    for (; branch != kNone; branch = mBranches[branch].Parent) {
        Branch& here = mBranches[branch];
        SBox3 box;
        if (here.First == kNone) {
            for (int entry : here.Entries)
                box.IncludeBox(mEntries[entry].Box);
        } else {
            box = mBranches[here.First].Box;
            box.IncludeBox(mBranches[here.Second].Box);
        }
        // The boxes above depend on this one alone, so when it stays the same, they do too.
        if (box == here.Box)
            return;
        here.Box = box;
    }
}

template <class Function>
void ASpatialCell::ForEachEntry(const Test& test, const Function& function) {
    Settle();
    // After settling only loose entries are left here. They skip the test, as their boxes can't
    // rule them out.
    for (int entry : mWaiting)
        function(entry);
    std::vector<int> open;
    if (!mBranches.empty())
        open.push_back(0);
    while (!open.empty()) {
        // The test is asked just before a branch is opened, not when it is put on the stack, so it
        // can use what the function found in earlier branches. The function must not change the
        // cell: the reference and the loop over the entries would break.
        const Branch& branch = mBranches[open.back()];
        open.pop_back();
        if (branch.Box.IsEmpty() || !test(branch.Box))
            continue;
        for (int entry : branch.Entries)
            function(entry);
        if (branch.First != kNone) {
            open.push_back(branch.First);
            open.push_back(branch.Second);
        }
    }
}

void ASpatialCell::Visit(const Test& test, const std::function<void(ARenderNode&)>& function) {
    ForEachEntry(test, [&](int entry) { function(*mEntries[entry].Node); });
}

IteratorPtr ASpatialCell::Find(const Test& test) {
    // One bit for each rank. Settling happens only afterwards, but it can just shorten mSorted, so
    // the ranks still fit.
    std::vector<std::uint64_t> found((mSorted.size() + 63) / 64);
    std::size_t count = 0;
    ForEachEntry(test, [&](int entry) {
        const int rank = mEntries[entry].Rank;
        found[static_cast<std::size_t>(rank) / 64] |= std::uint64_t(1) << (rank % 64);
        ++count;
    });
    std::vector<int> entries;
    entries.reserve(count);
    // Reading the bits from low to high gives the entries in sorted order without sorting them.
    // Rank 130 is bit 2 of word 2, and bits & (bits - 1) clears the lowest bit that is set.
    for (std::size_t word = 0; word < found.size(); ++word)
        for (std::uint64_t bits = found[word]; bits; bits &= bits - 1)
            entries.push_back(mSorted[word * 64 + std::countr_zero(bits)]);
    return InOrder(std::move(entries));
}

IteratorPtr ASpatialCell::InOrder(std::vector<int> entries) const {
    Sort(entries);
    auto nodes = std::make_unique<FoundNodes>(entries.size());
    for (int entry : entries)
        nodes->Append(mEntries[entry].Node.Get());
    return IteratorPtr(nodes.release());
}

bool ASpatialCell::IsCell() const { return true; }
bool ASpatialCell::IsOriginal() const { return false; }
ARenderNode* ASpatialCell::SpatialCell() { return this; }
bool ASpatialCell::HasChildren() const { return mCount > 0; }
IteratorPtr ASpatialCell::GetIterator(int sceneFilter) {
    if (sceneFilter == LightsOnly)
        return nullptr;
    std::vector<int> entries;
    entries.reserve(static_cast<std::size_t>(mCount));
    // Needs no tree and doesn't settle: waiting entries are in mSorted as well.
    for (int entry : mSorted)
        if (entry != kNone)
            entries.push_back(entry);
    return InOrder(std::move(entries));
}
IteratorPtr ASpatialCell::GetIterator() { return GetIterator(Traversal); }

SBox3 ASpatialCell::WorldBox() {
    Settle();
    SBox3 box = mBranches.empty() ? SBox3() : mBranches[0].Box;
    // Loose nodes are asked for their box again, since it may have changed without notice.
    for (int entry : mWaiting)
        box.IncludeBox(mEntries[entry].Node->WorldBox());
    return box;
}

} // namespace VYR::Graphics
