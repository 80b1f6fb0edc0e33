/*
 * Nests groups of render nodes in one another's worlds and answers picks on them. Children come
 * and go through GsSelectionWorldChangePacket, which calls addToSelectionWorld and
 * removeFromSelectionWorld. A group enters its parent's world with its first child and leaves with
 * its last; in between it leaves and returns when its box may change. SelectTest searches the
 * group's world with a pooled stage and decides which hits stand for the whole.
 */
#include "worlds/GsDrawableRenderNode.h"

#include "render/device/ADrawContext.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GFXItemIntersection.h"
#include "render/scene/GeometryNode.h"
#include "worlds/GsSelectionStagePool.h"
#include "worlds/GsSelectionWorld.h"

#include <algorithm>

using namespace VYR::Graphics;

// Needs a parent. The parent may enter its own parent's world within this call, so the first child
// of a deeply nested group can register the whole chain above it.
void GsDrawableRenderNode::enterParent() {
    m_marks |= kRegistered;
    m_parent->addToSelectionWorld(this);
}

void GsDrawableRenderNode::leaveParent() {
    m_marks &= ~uint32_t(kRegistered);
    m_parent->removeFromSelectionWorld(this);
}

bool GsDrawableRenderNode::addToSelectionWorld(ARenderNode* child) {
    if (!World())
        World(new GsSelectionWorld);
    if (!World()->Add(child)) {
        childMoved(child);
        return false;
    }
    if (child->mFlags & HasClippingGraph)
        ++m_clippedChildren;
    if (!m_parent)
        return true;
    // The parent's world sorts its nodes by box; it must let go of this one before the box changes.
    const bool getsNonSpatial = (child->mFlags & NonSpatial) && !(mFlags & kHoldsNonSpatial);
    const bool isPlaced = !(mFlags & kHoldsNonSpatial) && (mFlags & WorldBoxValid);
    // A group whose box is the whole space already stays where it is, and so does one without a
    // valid box unless the new child is NonSpatial.
    if (isRegistered() && (getsNonSpatial || isPlaced))
        leaveParent();
    // Set only after the group has left, since WorldBox answers with the whole space from here on.
    if (getsNonSpatial)
        mFlags |= kHoldsNonSpatial;
    ClearFlag(WorldBoxValid);
    if (!isRegistered())
        enterParent();
    return true;
}

bool GsDrawableRenderNode::removeFromSelectionWorld(ARenderNode* child) {
    if (!World())
        return false;
    // The world may hold the last reference, and the child's flags are still read after Remove.
    const AutoPtr<ARenderNode> held = child;
    if (!World()->Remove(child))
        return false;
    if ((child->mFlags & HasClippingGraph) && m_clippedChildren > 0)
        --m_clippedChildren;
    if (!m_parent || !isRegistered())
        return true;
    const auto* selection = VYR::Objects::InterfaceOf<GsSelectionWorld>(World());
    const bool lostNonSpatial = (child->mFlags & NonSpatial) && selection && !selection->hasFlaggedNode();
    const bool isEmpty = ChildCount() == 0;
    // The group stays in place when the removal can't alter the box that the parent's world knows:
    // it is still the whole space, or none was valid.
    if (!isEmpty && !lostNonSpatial && ((mFlags & kHoldsNonSpatial) || !(mFlags & WorldBoxValid)))
        return true;
    // Leaving comes before the flags change, as in addToSelectionWorld. An empty group then stays
    // out until a child comes.
    leaveParent();
    ClearFlag(WorldBoxValid);
    if (lostNonSpatial || isEmpty)
        ClearFlag(kHoldsNonSpatial);
    if (!isEmpty)
        enterParent();
    return true;
}

// Tells one world after the other on the way up: first that the child has moved in this group,
// then that this group has moved in its parent, and so on to the topmost.
void GsDrawableRenderNode::childMoved(ARenderNode* child) {
    for (GsDrawableRenderNode* group = this; group && group->World(); group = group->parent()) {
        group->World()->NodeChanged(child, Matrix);
        child = group;
    }
}

SBox3 GsDrawableRenderNode::WorldBox() { return mFlags & kHoldsNonSpatial ? SBox3::Whole() : GroupNode::WorldBox(); }

const VYR::Devices::SimpleMesh* GsDrawableRenderNode::sharedMesh() {
    // The mark stays once it is set, so the first part's mesh must also show that it has items
    // now.
    const VYR::Graphics::IteratorPtr parts = m_marks & kConsolidated ? GetIterator(VYR::Graphics::AllNodes) : nullptr;
    const auto* part = dynamic_cast<VYR::Graphics::GeometryNode*>(parts ? parts->Next() : nullptr);
    const auto* mesh = part ? dynamic_cast<VYR::Devices::SimpleMesh*>(part->RenderGeometry()) : nullptr;
    return mesh && mesh->HasItems() ? mesh : nullptr;
}

GroupChangePacket* GsDrawableRenderNode::NewChangePacket() { return new GsSelectionWorldChangePacket(this); }

ENodeSelectionResult GsDrawableRenderNode::SelectTest(ADrawContext& context, SelectionContext& selection,
                                                      TraversalState&, IIntersectionList& hits) {
    // Anything but kinds 1 to 3 without Hardware goes to the library's test, and so does a pick
    // for which the pool has no stage.
    if (!(selection.Mode & 1) || selection.Hardware || selection.Kind < 1 || selection.Kind > 3)
        return UseLibraryTest;
    const GsPooledSelectionStage stage = GsSelectionStagePool::instance().acquire();
    if (!stage)
        return UseLibraryTest;
    // Within a block the entities count as one.
    const bool hasSeveral = !selection.Test && sharedMesh();
    stage->search(World(), selection, hasSeveral, m_marks & kManyMarkers);
    if (stage->hits.Count() == 0) {
        // For picks of the inside the walk itself tells of the miss.
        if (selection.Kind != 1 && selection.OnMiss) {
            const AutoPtr<IIntersection> miss = new GFXItemIntersection(this, 0, NotHit);
            SelectionCBData data(miss.Get(), selection.Data);
            if (selection.OnMiss(data))
                context.Abort(true);
        }
        // Without hits, kind 1 still counts as reported unless the stage noted a miss; the other
        // kinds have nothing inside.
        return selection.Kind == 1 && !stage->missed ? Reported : NothingInside;
    }

    // Interned once, so that the class name can be compared by pointer.
    static const UString* const ownerDrawNode = Intern(L"GsOwnerDrawNode");
    // Gives false once the walk is aborted, and the loops below stop then. The hit is added before
    // its callback is asked, so the one that aborts is in the list too.
    const auto report = [&](IIntersection* hit) {
        hits.Add(hit);
        if (hit->CheckOnHitCB(selection))
            context.Abort(true);
        return !context.Abort();
    };
    if (hasSeveral) {
        for (int i = 0; i < stage->hits.Count(); ++i) {
            const AutoPtr<IIntersection> part = stage->hits.Item(i);
            // In kind 1 the group itself is the hit, and the index tells which item of the shared
            // mesh was met.
            const AutoPtr<IIntersection> whole =
                selection.Kind == 1 ? new GFXItemIntersection(this, part->Index(), 0) : nullptr;
            if (!report(whole ? whole.Get() : part.Get()))
                break;
        }
        return Reported;
    }
    IIntersection* first = stage->hits.Item(0);
    const uint32_t partMarks = selection.Kind == 1 ? 0u : kManyMarkers | kOneMarker;
    if ((m_marks & partMarks) || (first->HitNode() && first->HitNode()->ClassName() == ownerDrawNode)) {
        // Where a node has one marker, one of its hits says it all.
        std::vector<const ARenderNode*> told;
        for (int i = 0; i < stage->hits.Count(); ++i) {
            IIntersection* hit = stage->hits.Item(i);
            // Hits on nodes A, A, B are told as A, B; with kManyMarkers all three are.
            if (!(m_marks & kManyMarkers)) {
                if (std::ranges::find(told, hit->HitNode()) != told.end())
                    continue;
                told.push_back(hit->HitNode());
            }
            if (!report(hit))
                break;
        }
    } else if (selection.Kind == 1) {
        report(AutoPtr<IIntersection>(new GFXItemIntersection(this)).Get());
    } else {
        // Without markers the first hit stands for all.
        report(first);
    }
    return Reported;
}

GsSelectionWorldChangePacket::GsSelectionWorldChangePacket(GsDrawableRenderNode* group) : GroupChangePacket(group) {}

// Once UpdateNode has emptied the list there is nothing left to do; otherwise the removals are
// made up for here.
GsSelectionWorldChangePacket::~GsSelectionWorldChangePacket() {
    if (auto* group = static_cast<GsDrawableRenderNode*>(Node()))
        for (const AutoPtr<ARenderNode>& child : Removed())
            group->removeFromSelectionWorld(child.Get());
}

bool GsSelectionWorldChangePacket::UpdateNode() {
    auto* group = static_cast<GsDrawableRenderNode*>(Node());
    if (!group)
        return false;
    bool changed = false;
    if (mFlags & ChildrenAdded) {
        for (const AutoPtr<ARenderNode>& child : Added())
            changed |= group->addToSelectionWorld(child.Get());
        Added().clear();
    }
    if (mFlags & ChildrenRemoved) {
        for (const AutoPtr<ARenderNode>& child : Removed())
            changed |= group->removeFromSelectionWorld(child.Get());
        Removed().clear();
    }
    // The base is called first, as a true value of changed would make || skip it.
    return ChangePacket::UpdateNode() || changed;
}

IChangePacket* GsSelectionWorldChangePacket::MergeChanges(IChangePacket* other) {
    // Without a merged packet the other one keeps its lists and applies them itself.
    IChangePacket* merged = GroupChangePacket::MergeChanges(other);
    // Taken over: the other must not apply them again when it goes.
    if (auto* later = dynamic_cast<GsSelectionWorldChangePacket*>(other); merged && later) {
        later->Added().clear();
        later->Removed().clear();
    }
    return merged;
}

ChangePacket* GsSelectionWorldChangePacket::New() const {
    return new GsSelectionWorldChangePacket(static_cast<GsDrawableRenderNode*>(Node()));
}
