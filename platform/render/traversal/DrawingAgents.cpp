// Agents of the draw chains, in the order in which they usually stand.
#include <algorithm>
#include <limits>
#include <optional>
#include <vector>

#include "render/device/ADeviceQuery.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/LibraryClasses.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleOfNodes.h"
#include "render/lines/WideLines.h"
#include "render/meshes/LinesOnAreas.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/SeenPlanes.h"
#include "render/meshes/SimpleMesh.h"
#include "render/opengl/GLDevice.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/GroupNode.h"
#include "render/scene/PixelBasedLODStrategy.h"
#include "render/scene/SpatialCells.h"
#include "render/scene/SymbolNode.h"
#include "render/scene/ViewFrustum.h"
#include "render/text/SingleTextNode.h"
#include "render/traversal/ItemDrawer.h"
#include "render/traversal/LibraryAgent.h"

namespace VYR::Graphics {

// Decides for one traversal state after another what of it is drawn, in which form and when.
// Agents read their inputs in BeginPass and keep the values in members, so ProcessItems works with
// the same settings throughout a pass. SwapAgent fills the items of a state from the caches of its
// node; agents after it blank some of them, replace their geometry or move them to a list for
// later. Blanked items become null and are not erased, so the index of an item keeps its meaning
// down to DrawAgent. DrawAgent draws what is left and holds back some edges until FinishItems.
PixelBasedLODStrategy::PixelBasedLODStrategy() = default;
// The first bound that is greater than the size decides, so a size equal to a bound belongs to the
// next level: 63.9 pixels give kFarLevel, 64 give kSmallLevel. From 256 on it is kNearLevel.
int PixelBasedLODStrategy::LevelFor(double pixels) const {
    return pixels < 15    ? kTinyLevel
           : pixels < 64  ? kFarLevel
           : pixels < 101 ? kSmallLevel
           : pixels < 161 ? kMediumLevel
           : pixels < 256 ? kLargeLevel
                          : kNearLevel;
}

namespace {

class DrawFilterAgent : public LibraryAgent<DrawFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"DrawFilterAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        // A state without a render node has no flags to ask and goes on.
        return state.RenderNode() && (state.RenderNode()->mFlags & NotDrawn) ? Drop : Continue;
    }
};

class ShadowCastingFilterAgent : public LibraryAgent<ShadowCastingFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"ShadowCastingFilterAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return state.RenderNode() && (state.RenderNode()->mFlags & NoShadowCast) ? Drop : Continue;
    }
};

// Brings the world box of a node up to date. Agents that compare boxes with the view depend on
// that, so it has to stand before them in a chain.
class RealizeBoxAgent : public LibraryAgent<RealizeBoxAgent> {
public:
    static constexpr const wchar_t* kName = L"RealizeBoxAgent";
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node)
            return Continue;
        // The callback comes first, so that a box which it sets for a non-spatial node is there
        // when the world box is realized.
        if ((node->mFlags & NonSpatial) && ARenderNode::mRealizeBoxCB)
            ARenderNode::mRealizeBoxCB(context, state, node);
        node->RealizeWorldBox(context, state);
        return Continue;
    }
};

class FrustumAgent : public LibraryAgent<FrustumAgent> {
public:
    static constexpr const wchar_t* kName = L"FrustumAgent";
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        // A line is drawn half its width to either side of its axis. The view is widened by half
        // the widest pen, or a thick line whose axis runs just outside would vanish while its rim
        // should still show.
        const double reach = PenWidth::Widest() / 2;
        mView = ViewFrustum(context, reach);
        // With a scissor only a part of the picture is drawn, so the view shrinks to it, again
        // with the reach of the pens around it.
        if (SBox2 part; context.VirtualDevice() && context.VirtualDevice()->Scissor(part))
            mView.Narrow(part, reach);
        return true;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return state.IsBeside(mView) ? Drop : Continue;
    }
    // Asks the same view as ProcessItems, but for a bare box, so it needs no traversal state.
    bool WantsBox(ADrawContext&, const SBox3& box, void*) override { return mView.Meets(box); }

private:
    ViewFrustum mView;
};

// Measures how large a node appears in pixels. From that it drops what is too small and sets the
// level that SwapAgent later uses to look up the caches.
class LODAgent : public LibraryAgent<LODAgent> {
public:
    static constexpr const wchar_t* kName = L"LODAgent";
    LODAgent() : mStrategy(AddInput(L"LOD Strategy", kCountedObject)) {}
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        mView = ViewFrustum(context);
        // The strategy is fetched anew for each pass. It is null if the input is empty or holds an
        // object of another class; then nothing is too small and mDefault chooses the levels.
        mChosen = dynamic_cast<PixelBasedLODStrategy*>(mStrategy->AsCountedObject());
        return true;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        // This comes before all the early returns, so a state never keeps a level that was set for
        // an earlier node or view.
        state.Level() = kSingleLevel;
        if (!node)
            return Continue;
        const bool levels = node->HasLODs();
        const double invisible = mChosen ? mChosen->InvisibleThreshold() : 0;
        // The size matters only to choose a level or to drop small things. If a node has no levels
        // and there is no threshold, the work on the box is saved.
        if ((!levels && invisible <= 0) || state.OnScreen())
            return Continue;
        SBox3 box = node->LODBox();
        if (!box.IsBounded())
            return Continue;
        // The box of the node does not contain the placement by its parents, and the view measures
        // in world coordinates.
        if (const Matrix4<double>* parent = state.ParentMatrix())
            box.TransformAndRebox(*parent);
        const double pixels = mView.PixelSize(box);
        // A point has no size and yet shows.
        if (pixels < invisible && !(box.mMin == box.mMax) && !(node->mFlags & NonSpatial))
            return Drop;
        if (levels)
            state.Level() = (mChosen ? mChosen : mDefault.Get())->LevelFor(pixels);
        return Continue;
    }

private:
    AParameter* mStrategy;
    PixelBasedLODStrategy* mChosen = nullptr;
    AutoPtr<PixelBasedLODStrategy> mDefault = new PixelBasedLODStrategy;
    ViewFrustum mView;
};

/// Agents that have nothing to do here but stand in the chains.
template <const wchar_t* Text>
class PassingAgent : public LibraryAgent<PassingAgent<Text>> {
public:
    static constexpr const wchar_t* kName = Text;
    bool BeginPass(ADrawContext&, IWorld*, bool) override { return false; }
};
// A string literal can't be a template argument, but an array with static storage can. So each
// name that PassingAgent takes has an array of its own.
constexpr wchar_t kImageInstance[] = L"ImageInstanceAgent";
constexpr wchar_t kTexture_[] = L"TextureAgent";
constexpr wchar_t kEdgeBoxes[] = L"IntersectionEdges.BoundingBoxFragment.Agent";
constexpr wchar_t kEdgeCulling[] = L"IntersectionEdges.CreationFragment.CullingAgent";

// Realizes a node and puts what it shows into the state: either its plain items or the outputs of
// a style graph. Outputs stay in the attributes of the node with a stamp of the view, so a pass of
// the graph runs again only when they no longer fit. Within one pass of drawing, nodes that look
// alike share the results.
class SwapAgent : public LibraryAgent<SwapAgent> {
public:
    static constexpr const wchar_t* kName = L"SwapAgent";
    SwapAgent() : mUseStyle(AddInput(L"UseStyleGraph", kBool)), mStyle(AddInput(L"StyleGraph", kCountedObject)) {
        mUseStyle->AsBool(true);
    }
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        mStyled = mUseStyle->AsBool();
        // One input serves two classes, and the casts tell which it holds: a single graph for all
        // nodes, or a StyleOfNodes by whose name each node is asked for its own graph.
        mForAll = dynamic_cast<StyleGraph*>(mStyle->AsCountedObject());
        mOfNodes = dynamic_cast<StyleOfNodes*>(mStyle->AsCountedObject());
        mView = StyleGraph::ViewStamp(context);
        // The number goes into LastUse together with this agent, so outputs used in this pass can
        // be told from those left over from earlier ones.
        ++mPass;
        return true;
    }

    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node)
            return Continue;
        // The attributes are realized before the node, and applied after it. The caches are read
        // below, when all three steps are done.
        node->RealizeAttributes(context, state);
        node->RealizeNode(context, state, state.Children());
        node->ApplyAttributes(context, state);
        // The state may still carry items from before. From here on, each early return leaves it
        // without any.
        state.Items().clear();
        AttributeLODList* attributes = node->Attributes();
        if (!attributes)
            return Continue;
        CacheContainer* raw =
            attributes->GetClosestCacheContainer(state.DataID(), AttributeLODList::UnstylizedID, state.Level());
        // The missing vertex channels are filled in before a style graph gets to see the items.
        // The flag saves this work on later visits.
        if (!(node->mFlags & EffectReady)) {
            CompleteVertices(raw);
            node->mFlags |= EffectReady;
        }
        StyleGraph* style = !mStyled ? nullptr : mForAll ? mForAll : node->Style();
        if (mOfNodes) {
            // The style found above is replaced, even by null. A node without a graph under that
            // name leaves with no items, in contrast to a node that has no style at all, which
            // shows its plain items.
            style = dynamic_cast<StyleGraph*>(node->RefCountedAttachment(mOfNodes->Name));
            if (!style)
                return Continue;
        }
        if (!style || !raw || raw->Count() == 0)
            Take(state, raw);
        else
            Stylise(context, state, *attributes, *style);
        return Continue;
    }

    // The stored items and attributes are let go here. Otherwise things already removed from the
    // scene would be held until the next pass.
    void EndPass(ADrawContext&, IWorld*) override { mAlike.clear(); }

private:
    // Appends to what the state has, so several containers can be taken one after the other. A
    // null container adds nothing, and null items are left out.
    static void Take(TraversalState& state, const CacheContainer* container) {
        for (int i = 0; container && i < container->Count(); ++i)
            if (IRenderItem* item = container->Item(i))
                state.Items().emplace_back(item);
    }

    static void CompleteVertices(const CacheContainer* container) {
        for (int i = 0; container && i < container->Count(); ++i)
            if (IRenderItem* item = container->Item(i); item && item->NeedsMissingChannels())
                item->ValidateMissingChannels(item->EffectInst()->RequiredVertexFormat());
    }

    // Goes through the passes of the graph in order and appends their outputs to the state, so
    // items of an earlier pass stand before those of a later one. The caller makes sure that there
    // is at least one raw item.
    void Stylise(ADrawContext& context, TraversalState& state, AttributeLODList& attributes, StyleGraph& style) {
        const std::uint64_t results = style.ResultsIn(state);
        const auto output = [&](const UString* id) {
            return attributes.GraphOutput(state.DataID(), id, state.Level(), results);
        };
        state.StyleWord() = 1;
        for (const StyleGraph::Pass& pass : style.Passes()) {
            const std::uint64_t view = style.OutputStamp(mView, state, &pass);
            // One output that is missing or has another stamp is enough to run the whole pass
            // again. A pass without outputs counts as current and is never run.
            const bool current = std::ranges::all_of(pass.OutputIDs, [&](const UString* id) {
                const CacheContainer* made = output(id);
                return made && made->ViewStamp() == view;
            });
            if (!current)
                Make(pass, style, {&context, &state, &attributes, state.Level(), 0}, results, view);
            for (const UString* id : pass.OutputIDs) {
                // The outputs are looked up again, because Make may just have created them. The
                // stamp set here is what the test above compares next time, and what Make asks for
                // when another node wants to share.
                if (CacheContainer* made = output(id)) {
                    made->ViewStamp(view);
                    made->LastUse({this, mPass});
                }
                Take(state, output(id));
            }
        }
        state.StyleWord() = 0;
        // This has to follow the loop: by now all outputs that were used carry the number of this
        // pass.
        attributes.DropLeft(style, {this, mPass});
    }

    /// Inserts of one thing that look alike get what the first of them has got.
    void Make(const StyleGraph::Pass& pass, StyleGraph& style, const StyleGraph::InterpretRecord& record,
              std::uint64_t results, std::uint64_t view) {
        const UString* const dataId = record.State->DataID();
        const CacheContainer* raw =
            record.Attributes->GetClosestCacheContainer(dataId, AttributeLODList::UnstylizedID, record.Level);
        // Sharing is tried just for nodes with one ordinary item, since a single item can be
        // compared. All others are interpreted directly.
        Devices::RenderItem* const item = raw->Count() == 1 && raw->Item(0) ? raw->Item(0)->Ordinary() : nullptr;
        if (!item)
            return style.Interpret(pass, record);
        // The output ID belongs to the key because each pass of a graph has results of its own.
        // front() is valid here: Stylise gets to this method only if some output failed its test,
        // so there is at least one.
        const std::uint64_t key =
            item->Look() ^ results ^ view ^ reinterpret_cast<std::uintptr_t>(pass.OutputIDs.front());
        mAlike.resize(kMostAlike);
        // Different keys may meet in one place: 5 and 4098 both give 5, as 4098 - 4093 = 5. So the
        // place is just a hint, and the item and its outputs are compared before anything is
        // shared.
        Styled& alike = mAlike[key % kMostAlike];
        const auto made = [&](const UString* id) {
            // The outputs must exist for this data ID, level and results and have the stamp of
            // this view. Stylise sets that stamp after the first node was made, so they can be
            // found from the second one on.
            const CacheContainer* found = alike.Made->GraphOutput(dataId, id, record.Level, results);
            // What a node shows as it is stays its own.
            return found && found->ViewStamp() == view && !found->Has(alike.Item.Get()) ? found : nullptr;
        };
        // Item is tested first, for an unused place has null in both members, and the lambda goes
        // through Made.
        if (alike.Item && alike.Item->IsLike(*item) && std::ranges::all_of(pass.OutputIDs, made)) {
            for (const UString* id : pass.OutputIDs)
                *record.Attributes->NewGraphOutput(dataId, id, record.Level, results) = *made(id);
            return;
        }
        style.Interpret(pass, record);
        // Replaces whatever was in this place. The worst that can come of it is that a look is
        // interpreted again.
        alike = {item, record.Attributes};
    }

    struct Styled {
        AutoPtr<Devices::RenderItem> Item;
        AutoPtr<AttributeLODList> Made;
    };
    /// Of this pass, each in the place that its look gives it. A later one takes that of an earlier one.
    std::vector<Styled> mAlike;
    static constexpr std::size_t kMostAlike = 4093;
    AParameter *mUseStyle, *mStyle;
    StyleGraph* mForAll = nullptr;
    const StyleOfNodes* mOfNodes = nullptr;
    std::uint64_t mView = 0, mPass = 0;
    bool mStyled = true;
};

/// Verdict for a node whose items may have been emptied.
int LeftOver(const TraversalState& state) {
    for (const AutoPtr<IRenderItem>& item : state.Items())
        if (item)
            return Continue;
    return NothingToDraw;
}

class FacesOnlyAgent : public LibraryAgent<FacesOnlyAgent> {
public:
    static constexpr const wchar_t* kName = L"FacesOnlyAgent";
    bool BeginPass(ADrawContext&, IWorld*, bool) override { return false; }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        // Primitive types are compared as numbers: those below kTriangleList are points and lines.
        // Items without geometry go as well.
        for (AutoPtr<IRenderItem>& item : state.Items())
            if (item && (!item->RenderGeometry() || item->RenderGeometry()->PrimitiveType() < int(kTriangleList)))
                item = nullptr;
        return LeftOver(state);
    }
};

class IntersectionEdgesDisplayAgent : public LibraryAgent<IntersectionEdgesDisplayAgent> {
public:
    static constexpr const wchar_t* kName = L"IntersectionEdgesDisplayAgent";
    // The edges are hidden until someone turns the input on.
    IntersectionEdgesDisplayAgent() : mShow(AddInput(L"intersectionEdgesShowEdges", kBool)) { mShow->AsBool(false); }
    bool BeginPass(ADrawContext&, IWorld*, bool) override {
        mShown = mShow->AsBool();
        return false;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return !mShown && state.RenderNode() && state.RenderNode()->GetInterface(IntersectionEdgeNode::InterfaceID)
                   ? Drop
                   : Continue;
    }

private:
    AParameter* mShow;
    bool mShown = false;
};

class TextAgent : public LibraryAgent<TextAgent> {
public:
    static constexpr const wchar_t* kName = L"TextAgent";
    // Text is shown until someone turns the input off.
    TextAgent() : mEnable(AddInput(L"EnableTextNPR", kBool)) { mEnable->AsBool(true); }
    bool BeginPass(ADrawContext&, IWorld*, bool) override {
        mEnabled = mEnable->AsBool();
        return false;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return !mEnabled && state.RenderNode() && state.RenderNode()->GetInterface(Text::ATextNode::InterfaceID)
                   ? Drop
                   : Continue;
    }

private:
    AParameter* mEnable;
    bool mEnabled = true;
};

// Takes out of the normal order what has to be drawn later and puts it into a TraversalStateList:
// transparent items, things that lie in the plane of something transparent, and edges of faces
// that only hide. Lines are first fitted to the areas of the cells. Without a list that fitting is
// all it does.
class TransparencyAgent : public LibraryAgent<TransparencyAgent> {
public:
    static constexpr const wchar_t* kName = L"TransparencyAgent";
    TransparencyAgent() : mInput(AddInput(L"TransparencyList", kCountedObject)) {}
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        mView = ViewFrustum(context);
        mList = dynamic_cast<TraversalStateList*>(mInput->AsCountedObject());
        // Areas count from the first cell of this pass that brings some; EnterCell turns this on.
        mAreThereAreas = false;
        return false;
    }
    void EnterCell(ADrawContext& context, ASpatialCell& cell) override {
        GLDevice* device = context.VirtualDevice() ? context.VirtualDevice()->GL() : nullptr;
        if (const auto areas = device ? cell.Areas() : nullptr) {
            device->Planes(context).AddAreas(areas);
            mAreThereAreas = device->Planes(context).HaveAreas();
        }
    }
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        // This happens before the planes are looked for, because it may give the items other
        // geometry.
        if (mAreThereAreas)
            PutLinesOnAreas(context, state);
        if (!mList)
            return Continue;
        auto& items = state.Items();
        const bool transparent =
            std::ranges::any_of(items, [&](const auto& item) { return IsTransparent(context, state, item.Get()); });
        // What lies on something transparent, in its plane, comes after it. Edges of faces that only hide come last.
        const bool hides = std::ranges::any_of(items, [](const auto& item) { return item && OnlyHides(*item); });
        // An opaque item needs a closer look only if it could lie on something already in a plane
        // of the list. Without such planes it is drawn at once, which keeps plain scenes fast.
        if (!transparent && !hides && !mList->HasPlanes())
            return Continue;
        if (const auto* mesh =
                items.size() == 1 && items[0] ? dynamic_cast<SimpleMesh*>(items[0]->RenderGeometry()) : nullptr;
            mesh && mesh->PlanesOfParts() && mesh->HasItems() && items[0]->Ordinary() && !hides)
            return AddParts(context, state, *mesh, transparent);
        const SBox3 box = BoxOf(state);
        const SBox2 covered = box.IsBounded() ? mView.Covered(box, ReachOf(state)) : SBox2();
        // Finding the plane is the costly step. An opaque state whose pixels meet nothing in the
        // list is spared it.
        const bool mayLieOnOthers = box.IsBounded() && (transparent || hides || mList->Meets(covered));
        const int lies = mayLieOnOthers ? PlaneOf(context, state) : -1;
        const int plane = mList->AddToPlane(context, lies, box, covered, transparent);
        // These edges lie in a known plane on which nothing has been put so far. They are drawn
        // now, and a second state is kept so that FinishItems can ask again.
        if (hides && plane < 0 && !transparent && lies >= 0)
            mEdges.push_back({lies, box, covered, EdgesOf(state)});
        if (!transparent && plane < 0)
            return Continue;
        const std::uint32_t flags = (transparent ? 0u : TraversalState::Opaque) | (hides ? TraversalState::OnTop : 0u);
        AutoPtr<TraversalState> later;
        for (std::size_t i = 0; i < items.size(); ++i) {
            // With a plane, all items move except those that only hide, which must do so now.
            // Without one, just the transparent items move: of an opaque face and a transparent
            // edge, the edge goes to the list and the face is drawn at once.
            if (!items[i] || OnlyHides(*items[i]) || (plane < 0 && !IsTransparent(context, state, items[i].Get())))
                continue;
            if (!later) {
                later = state.NewTraversalState();
                // The new state has as many places as the old one, so each item keeps its index.
                // The swap leaves null behind.
                later->Items().resize(items.size());
                later->Plane() = plane;
                later->Flags() |= flags;
            }
            std::swap(later->Items()[i], items[i]);
        }
        if (!later)
            return Continue;
        mList->Add(later.Get());
        return LeftOver(state);
    }
    void FinishItems(ADrawContext& context) override {
        // Something that is drawn later may cover edges that were met before.
        for (const auto& [plane, box, covered, edges] : mEdges)
            if (edges->Plane() = mList->AddToPlane(context, plane, box, covered, false); edges->Plane() >= 0)
                mList->Add(edges.Get());
        mEdges.clear();
    }

private:
    /// What only hides does so whatever its opacity.
    static bool OnlyHides(IRenderItem& item) { return item.Ordinary() && item.Ordinary()->RenderHidden(); }
    static bool IsTransparent(ADrawContext& context, TraversalState& state, IRenderItem* item) {
        if (!item || OnlyHides(*item))
            return false;
        // An override effect replaces that of the item when drawing, so it also decides here.
        EffectInstance* effect = context.OverrideEffect() ? context.OverrideEffect() : item->EffectInst();
        if (!effect)
            return false;
        // An outside colour may bring the transparency.
        context.ExtraColorAndAlpha(state.ExtraColorAndAlpha());
        return effect->IsTransparent(context, state.Level());
    }
    // Needs a GL device. That is given, since the flag that leads here is set only by EnterCell
    // when it has one.
    static void PutLinesOnAreas(ADrawContext& context, TraversalState& state) {
        std::optional<ItemDrawer> drawer;
        for (AutoPtr<IRenderItem>& item : state.Items()) {
            auto* mesh = item && item->Ordinary() ? dynamic_cast<SimpleMesh*>(item->RenderGeometry()) : nullptr;
            if (!mesh || mesh->PrimitiveType() != int(kLineList))
                continue;
            // The drawer is set up at the first line list, so states without lines don't pay for
            // it.
            if (!drawer)
                drawer.emplace(context).Begin(state);
            // Place comes before ExactWorldMatrix is read, as each item may have a matrix of its
            // own.
            drawer->Place(state, *item);
            SimpleMesh& placed = Devices::LinesOnAreas(*mesh, context.VirtualDevice()->GL()->Planes(context),
                                                       context.ExactWorldMatrix());
            if (&placed == mesh)
                continue;
            // The item may also stand in the cache of the node. So a copy gets the new geometry,
            // and the cached one keeps its own.
            const AutoPtr<Devices::RenderItem> own = new Devices::RenderItem(*item->Ordinary());
            own->RenderGeometry(&placed);
            item = own.Get();
        }
    }
    /// Lines that lie in several planes: each plane has its own of them. Those that cover what lies below them are
    /// drawn now as well, for others may lie on these.
    int AddParts(ADrawContext& context, TraversalState& state, const SimpleMesh& mesh, bool transparent) {
        const std::vector<Devices::FlatPlace>& planes = *mesh.PlanesOfParts();
        // Number 0 stands for parts without a plane, and number n for planes[n - 1]. With 3 planes
        // there are 4 boxes, and a part with number 2 lies in planes[1].
        std::vector<SBox3> boxes(planes.size() + 1);
        for (const SimpleMesh::Item& item : mesh.Items())
            if (mesh.Shows(item))
                boxes[item.plane].IncludeBox(SBox3(item.box));
        ItemDrawer drawer(context);
        drawer.Begin(state);
        drawer.Place(state, *state.Items()[0]);
        const Matrix4<double> world = context.ExactWorldMatrix();
        GLDevice* device = context.VirtualDevice() ? context.VirtualDevice()->GL() : nullptr;
        for (std::uint32_t number = 0; device && number < boxes.size(); ++number) {
            SBox3& box = boxes[number];
            // A box stays empty if none of its parts is shown. Opaque parts without a plane can't
            // lie on anything, so drawing them now is enough.
            if (box.IsEmpty() || (number == 0 && !transparent))
                continue;
            box.TransformAndRebox(world);
            const SBox2 covered = mView.Covered(box, ReachOf(state));
            const bool mayLieOnOthers = number > 0 && (transparent || mList->Meets(covered));
            const int lies = mayLieOnOthers ? device->Planes(context).Find(planes[number - 1], world) : -1;
            const int plane = mList->AddToPlane(context, lies, box, covered, transparent);
            if (!transparent && plane < 0)
                continue;
            // OnlyPlane changes the mesh, so each plane gets a copy. The original still serves the
            // other planes and the drawing that follows.
            const AutoPtr<SimpleMesh> part = CopyOfLines(mesh);
            part->OnlyPlane(number);
            const AutoPtr<Devices::RenderItem> item = new Devices::RenderItem(*state.Items()[0]->Ordinary());
            item->RenderGeometry(part.Get());
            const AutoPtr<TraversalState> later = state.NewTraversalState();
            later->Items().push_back(item.Get());
            later->Plane() = plane;
            later->Flags() |= transparent ? 0u : TraversalState::Opaque;
            mList->Add(later.Get());
        }
        // Transparent parts are all in the list by now, so the original must not be drawn too.
        // Opaque ones go on to be drawn with it.
        return transparent ? NothingToDraw : Continue;
    }
    /// In which all items lie; -1: none. Faces take their edges and outlines with them, also those that are drawn a
    /// little before or behind.
    static int PlaneOf(ADrawContext& context, const TraversalState& state) {
        GLDevice* device = context.VirtualDevice() ? context.VirtualDevice()->GL() : nullptr;
        if (!device)
            return -1;
        SeenPlanes& planes = device->Planes(context);
        ItemDrawer drawer(context);
        drawer.Begin(state);
        const auto isFace = [](const SimpleMesh& mesh) { return mesh.PrimitiveType() >= int(kTriangleList); };
        const bool haveFaces = std::ranges::any_of(state.Items(), [&](const AutoPtr<IRenderItem>& item) {
            const auto* mesh = item ? dynamic_cast<const SimpleMesh*>(item->RenderGeometry()) : nullptr;
            return mesh && isFace(*mesh);
        });
        int found = -1;
        for (const AutoPtr<IRenderItem>& item : state.Items()) {
            const auto* mesh = item ? dynamic_cast<const SimpleMesh*>(item->RenderGeometry()) : nullptr;
            // If there are faces, they alone decide and the lines are passed over. Lines are asked
            // only when there is no face.
            if (!mesh || isFace(*mesh) != haveFaces)
                continue;
            drawer.Place(state, *item);
            const int plane = planes.Find(*mesh, context.ExactWorldMatrix());
            // One item without a plane, or with another than those before, settles it: planes 3
            // and 3 give 3, but 3 and 5 give -1.
            if (plane < 0 || (found >= 0 && plane != found))
                return -1;
            found = plane;
        }
        return found;
    }
    // The items are shared and not moved, because the given state is still drawn. Null stands in
    // for those that only hide, so the indices stay the same.
    static AutoPtr<TraversalState> EdgesOf(const TraversalState& state) {
        AutoPtr<TraversalState> edges = state.NewTraversalState();
        for (const AutoPtr<IRenderItem>& item : state.Items())
            edges->Items().push_back(item && !OnlyHides(*item) ? item : AutoPtr<IRenderItem>());
        edges->Flags() |= TraversalState::Opaque | TraversalState::OnTop;
        return edges;
    }
    static SBox3 BoxOf(const TraversalState& state) {
        SBox3 box = state.OnScreen() ? SBox3() : state.PlacedBox();
        if (!box.IsEmpty() || state.OnScreen())
            return box;
        // An endless line: the part that is drawn.
        Matrix4<double> matrix;
        // Each box passes through the matrix of its item first and that of the state second. The
        // other order would put items that have their own matrix in the wrong place.
        const bool moves = state.FullMatrix(matrix);
        for (const AutoPtr<IRenderItem>& item : state.Items()) {
            const auto* mesh = item ? dynamic_cast<const SimpleMesh*>(item->RenderGeometry()) : nullptr;
            if (!mesh || !mesh->ModelBox())
                continue;
            SBox3 part(mesh->ModelBox());
            if (const SharedMatrix* own = item->WorldMatrix())
                part.TransformAndRebox(Matrix4<double>(static_cast<const ADevMatrix&>(*own)));
            if (moves)
                part.TransformAndRebox(matrix);
            box.IncludeBox(part);
        }
        return box;
    }

    /// How many pixels of the state are drawn out of its box, at most.
    static double ReachOf(const TraversalState& state) {
        float width = 2;
        for (const AutoPtr<IRenderItem>& item : state.Items())
            if (item)
                width = std::max(width, WideLines::WidthOf(item->RenderGeometry()));
        return width / 2;
    }

    AParameter* mInput;
    ViewFrustum mView;
    TraversalStateList* mList = nullptr;
    bool mAreThereAreas = false;
    struct Edges {
        int Plane;
        SBox3 Box;
        SBox2 Covered;
        AutoPtr<TraversalState> State;
    };
    std::vector<Edges> mEdges; ///< of faces that only hide
};

// Finds out whether a symbol can be seen: it draws the point of the symbol within an occlusion
// query and stores in the node whether any sample passed. The depth of what may cover the symbol
// must have been drawn before.
class SymbolOcclusionAgent : public LibraryAgent<SymbolOcclusionAgent> {
public:
    static constexpr const wchar_t* kName = L"SymbolOcclusionAgent";
    bool BeginPass(ADrawContext&, IWorld*, bool) override { return false; }
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        // Nodes of other kinds go on untouched, and so does a symbol if there is no device to ask.
        auto* symbol = InterfaceOf<SymbolNode>(state.RenderNode());
        if (!symbol || !context.VirtualDevice())
            return Continue;
        if (state.Items().empty()) { // those agents come later
            symbol->RealizeNode(context, state, state.Children());
            const CacheContainer* made = symbol->Attributes()->GetClosestCacheContainer(
                state.DataID(), AttributeLODList::UnstylizedID, state.Level());
            for (int i = 0; made && i < made->Count(); ++i)
                state.Items().emplace_back(made->Item(i));
        }
        AutoPtr<ADeviceQuery> query = context.VirtualDevice()->Caches()->Queries()->Acquire();
        const bool begun = query && query->Begin(context);
        ItemDrawer drawer(context);
        drawer.Draw(state);
        // Draw calls may still be waiting in the manager. They have to reach the device before the
        // query ends, or it would count nothing and the symbol would be taken for hidden.
        DrawManager::Flush(context);
        // Without an answer the point counts as visible.
        std::uint32_t samples = 1;
        if (begun) {
            query->End();
            query->Read(&samples, true);
        }
        // The query goes back to the cache even if it could not begin.
        if (query)
            query->ReleaseToCache();
        symbol->OcclusionFlag(samples != 0);
        // The point has been drawn above and must not be drawn a second time.
        return NothingToDraw;
    }
};

// Draws the items at once, except edges that have to wait for the faces of all nodes. These
// collect in mEdges, and FinishItems draws them. The drawer lives from BeginPass to EndPass, so
// both methods must be called between those two.
class DrawAgent : public LibraryAgent<DrawAgent> {
public:
    static constexpr const wchar_t* kName = L"DrawAgent";
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        mDrawer.emplace(context);
        return false;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        // Faces that only hide must do so before any edge beside them is drawn, whichever node comes first. Bodies
        // don't need it, but to draw all that is alike one after the other takes half the time.
        auto& items = state.Items();
        const bool hides = std::ranges::any_of(items, OnlyHides);
        if (hides || std::ranges::any_of(items, IsBody)) {
            AutoPtr<TraversalState> edges;
            for (std::size_t i = 0; i < items.size(); ++i) {
                // If some faces only hide, everything else waits. Otherwise just the edges of
                // bodies do, and flat faces with their lines stay in their order.
                if (!items[i] || (hides ? OnlyHides(items[i]) : !IsEdgeOfBody(items[i])))
                    continue;
                if (!edges) {
                    edges = state.NewTraversalState();
                    edges->Items().resize(items.size());
                }
                std::swap(edges->Items()[i], items[i]);
                mEdges.resize(std::max(mEdges.size(), i + 1));
                // One state may be entered at several indices. Of a face and two edges, the edges
                // wait at 1 and 2, and both entries point to the same state.
                mEdges[i].push_back(edges);
            }
        }
        mDrawer->Draw(state);
        return Continue;
    }
    void FinishItems(ADrawContext&) override {
        for (std::size_t i = 0; i < mEdges.size(); ++i)
            for (const AutoPtr<TraversalState>& edges : mEdges[i])
                mDrawer->Draw(*edges, int(i));
        mEdges.clear();
    }
    void EndPass(ADrawContext&, IWorld*) override { mDrawer.reset(); }

private:
    static bool OnlyHides(const AutoPtr<IRenderItem>& item) {
        return item && item->Ordinary() && item->Ordinary()->RenderHidden();
    }
    static const SimpleMesh* MeshOf(const AutoPtr<IRenderItem>& item) {
        return item ? dynamic_cast<const SimpleMesh*>(item->RenderGeometry()) : nullptr;
    }
    // A mesh of triangles that has neither one plane nor planes for its parts.
    static bool IsBody(const AutoPtr<IRenderItem>& item) {
        const SimpleMesh* mesh = MeshOf(item);
        return mesh && mesh->PrimitiveType() >= int(kTriangleList) && !mesh->Plane() && !mesh->PlanesOfParts();
    }
    /// It lies in the planes of two faces, and has no box that would give it one of its own.
    static bool IsEdgeOfBody(const AutoPtr<IRenderItem>& item) {
        const SimpleMesh* mesh = MeshOf(item);
        return mesh && mesh->PrimitiveType() < int(kTriangleList) && !mesh->ModelBox();
    }

    std::vector<std::vector<AutoPtr<TraversalState>>> mEdges; ///< by their place among the items
    std::optional<ItemDrawer> mDrawer;
};

} // namespace

SymbolNode::SymbolNode(ASymbol* symbol, SymbolSetEffectInstance* effect) : mSymbol(symbol) {
    EffectInst(effect);
    if (symbol) {
        const double3 place(symbol->Position());
        // The box is a single point. LODAgent lets such boxes pass whatever its threshold. Without
        // a symbol no box is set.
        WorldBox(SBox3(place, place));
    }
}
SymbolNode::~SymbolNode() = default;

void SymbolNode::RealizeNode(ADrawContext& context, TraversalState&, IteratorPtr&) {
    // SymbolOcclusionAgent and SwapAgent may both call this for one node, so the flag keeps it
    // from adding a second item. Without a symbol nothing is made and the flag stays unset.
    if ((mFlags & Realized) || !mSymbol)
        return;
    MeshMaker maker;
    maker.Points.emplace_back(mSymbol->Position());
    // The node and the mesh get the same origin, and it is the point itself. If the two differed,
    // the symbol would be drawn out of place.
    SetGeometryOrigin(maker.Points[0]);
    AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
    item->RenderGeometry(maker.Make(context.VirtualDevice(), kPointList, maker.Points[0]).Get());
    item->EffectInst(EffectInst());
    // The item is stored once, for a single level. The agents ask for the closest container, so
    // they find it at other levels too.
    Attributes()->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel, item.Get(),
                           false);
    SetFlag(Realized);
}

// The agent classes stand in an unnamed namespace, so other sources can't name them. A new agent
// here needs its own line in this function before the factory can make it.
void AddDrawingAgents(ClassFactory& factory) {
    DrawFilterAgent::Register(factory);
    ShadowCastingFilterAgent::Register(factory);
    RealizeBoxAgent::Register(factory);
    FrustumAgent::Register(factory);
    LODAgent::Register(factory);
    PassingAgent<kImageInstance>::Register(factory);
    SwapAgent::Register(factory);
    FacesOnlyAgent::Register(factory);
    IntersectionEdgesDisplayAgent::Register(factory);
    PassingAgent<kTexture_>::Register(factory);
    TextAgent::Register(factory);
    TransparencyAgent::Register(factory);
    SymbolOcclusionAgent::Register(factory);
    DrawAgent::Register(factory);
    PassingAgent<kEdgeBoxes>::Register(factory);
    PassingAgent<kEdgeCulling>::Register(factory);
}

} // namespace VYR::Graphics
