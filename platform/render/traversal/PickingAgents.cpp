// Agents that pick: filters, culling by region, the nodes' own tests and the exact test of geometry.
#include "render/device/ADrawContext.h"
#include "render/fragments/LibraryClasses.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARegion.h"
#include "render/scene/GroupNode.h"
#include "render/text/SingleTextNode.h"
#include "render/traversal/ItemDrawer.h"
#include "render/traversal/LibraryAgent.h"
#include "render/traversal/Pick.h"

namespace VYR::Graphics {

namespace {

// Keeps the default BeginPass, so it is asked about groups too, and dropping a group takes
// everything below it along.
class SelectionFilterAgent : public LibraryAgent<SelectionFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"SelectionFilterAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return state.RenderNode() && (state.RenderNode()->mFlags & NotSelectable) ? Drop : Continue;
    }
};

// Drops nodes whose box the region test rejects with 0. Nodes without a usable box, on screen or
// not spatial can't be judged this way and go on.
class RegionCullingAgent : public LibraryAgent<RegionCullingAgent> {
public:
    static constexpr const wchar_t* kName = L"RegionCullingAgent";
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        ARenderNode* node = state.RenderNode();
        ARegion* region = context.Region();
        if (!node || !region || (node->mFlags & NonSpatial) || state.OnScreen())
            return Continue;
        const SBox3 box = state.PlacedBox();
        if (box.IsEmpty() || region->TestBox(box) != 0)
            return Continue;
        // Such a group may have children worth visiting although its own box fails the test.
        if (node->HasChildren())
            if (auto* group = InterfaceOf<BaseGroupNode>(node); group && !group->MayBeCulled())
                return Continue;
        // Dropping a node here means the exact test never sees it, so the miss has to be told now.
        // That is done only for a leaf without clipping; the others go on.
        if (auto* pick = static_cast<Pick*>(data); pick && pick->CulledIsMiss()) {
            // What is cut away counts as little as if it weren't there, and only the exact test knows it.
            if (node->HasChildren() || context.ClippingPlanes() || node->ClippingPlanes() ||
                (node->mFlags & HasClippingGraph))
                return Continue;
            pick->Miss(context, node);
        }
        return Drop;
    }
    // Filters what a spatial cell hands out. When culled nodes count as misses, all boxes are
    // wanted, because a node left out by the cell could never be reported.
    bool WantsBox(ADrawContext& context, const SBox3& box, void* data) override {
        const auto* pick = static_cast<const Pick*>(data);
        return !context.Region() || (pick && pick->CulledIsMiss()) || context.Region()->TestBox(box) != 0;
    }
};

// Lets the node test itself. Only UseLibraryTest sends it on to the agents after this one; with
// other results the node has settled the matter and is dropped, along with its children.
class EntityAgent : public LibraryAgent<EntityAgent> {
public:
    static constexpr const wchar_t* kName = L"EntityAgent";
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        ARenderNode* node = state.RenderNode();
        auto* pick = static_cast<Pick*>(data);
        if (!node || !pick)
            return Continue;
        const ENodeSelectionResult result = node->SelectTest(context, pick->Selection, state, pick->Hits);
        // Comes before the result is looked at, since the node may have added hits in either case
        // and Seen has to keep one entry for each.
        pick->Measure(context, state);
        if (result == UseLibraryTest)
            return Continue;
        if (result == NothingInside && pick->CulledIsMiss())
            pick->Miss(context, node);
        return Drop;
    }
};

// Chooses the level of detail to pick: text nodes with levels name their own, other nodes with
// levels take the near one. It never drops a node.
class SelectionLODAgent : public LibraryAgent<SelectionLODAgent> {
public:
    static constexpr const wchar_t* kName = L"SelectionLODAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        const bool levels = node && node->HasLODs();
        const auto* text = levels ? InterfaceOf<Text::ATextNode>(node) : nullptr;
        state.Level() = text ? text->PickLevel() : levels ? kNearLevel : kSingleLevel;
        return Continue;
    }
};

/// The exact test, under both names.
template <const wchar_t* Text>
class PickAgent : public LibraryAgent<PickAgent<Text>> {
public:
    static constexpr const wchar_t* kName = Text;
    // False keeps this agent out of the chain for groups, so it sees leaves only.
    bool BeginPass(ADrawContext&, IWorld*, bool) override { return false; }
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        auto* pick = static_cast<Pick*>(data);
        if (!pick || state.Items().empty())
            return Continue;
        // Used only to place items, nothing is drawn with it. Its destructor takes the item planes
        // out of the context again.
        ItemDrawer place(context);
        place.Begin(state);
        // Hits from before this node must not hide its outline. With 2 hits at the start, an
        // outline is skipped once an earlier item of this node has made it 3, so the order of the
        // items matters.
        const int others = pick->Hits.Count();
        for (const AutoPtr<IRenderItem>& item : state.Items()) {
            if (!item || !item->RenderGeometry())
                continue;
            // Who clicks on an outline means the faces and edges along it, if these are there.
            if (const auto* edges = EdgeTriangles::Behind(item->RenderGeometry());
                edges && (edges->What() == EdgeTriangles::kGap || AreEdgesApart(state) ||
                          (edges->What() == EdgeTriangles::kOutline && pick->Hits.Count() > others)))
                continue;
            // A miss told for the item before may have ended the pick.
            if (context.Abort())
                break;
            place.Place(state, *item);
            context.ActiveItem(item.Get());
            const bool hit = item->RenderGeometry()->SelectTest(context, pick->Selection, state, context.Region(),
                                                                nullptr, nullptr, pick->Hits);
            // Done after each item, while the state of the node that was hit is still at hand to
            // project the new points.
            pick->Measure(context, state);
            if (!hit)
                pick->Miss(context, state.RenderNode());
        }
        // Also reached after a break, so the context keeps no pointer to an item of this node.
        context.ActiveItem(nullptr);
        return Continue;
    }

private:
    static bool AreEdgesApart(const TraversalState& state) {
        return state.RenderNode() && (state.RenderNode()->mFlags & EdgesApart);
    }
};
// Named arrays, because a string literal can't be a template argument.
constexpr wchar_t kSoftware[] = L"SWPickAgent";
constexpr wchar_t kHardware[] = L"HWPickAgent";

} // namespace

// Once registered, the agents can be made by name, as ListOfAgents::AddAgent does through the
// object model's factory.
void AddPickingAgents(ClassFactory& factory) {
    SelectionFilterAgent::Register(factory);
    RegionCullingAgent::Register(factory);
    EntityAgent::Register(factory);
    SelectionLODAgent::Register(factory);
    PickAgent<kSoftware>::Register(factory);
    PickAgent<kHardware>::Register(factory);
}

} // namespace VYR::Graphics
