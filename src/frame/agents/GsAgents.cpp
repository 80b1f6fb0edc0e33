/*
 * Filters nodes and their render items during a scene traversal and sets colours, biases, shadows
 * and other state for what remains. For a node, an agent's ProcessItems answers Continue, Drop or
 * NothingToDraw, and some agents also empty item slots or write to the traversal state first.
 * Agents that need data for a whole pass fetch it in BeginPass and give it up or evaluate it in
 * EndPass. Settings arrive as named inputs or as attachments of the context and of nodes. The two
 * functions at the end enter the agents and the traversal states in the class factory and take
 * them out again.
 */
#include "frame/agents/GsAgents.h"

#include "common/GsNames.h"
#include "frame/GsDrawView.h"
#include "frame/GsFrameOptions.h"
#include "frame/GsLayerFilter.h"
#include "frame/agents/GsHiddenEdges.h"
#include "frame/agents/GsNodeColor.h"
#include "frame/agents/GsTraversalState.h"
#include "frame/panes/GsPaneContext.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/VertexFormat.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/GroupNode.h"
#include "render/traversal/LibraryAgent.h"
#include "worlds/GsBucketKey.h"
#include "worlds/GsDrawableRenderNode.h"

#include <algorithm>
#include <mutex>

using namespace VYR::Graphics;

namespace {

using Items = std::vector<AutoPtr<IRenderItem>>;

// Item slots can be empty, because several agents here set unwanted items to null instead of
// erasing them. Callers therefore test the result rather than the item.
IRenderGeom* geometryOf(const AutoPtr<IRenderItem>& item) { return item ? item->RenderGeometry() : nullptr; }
// Rests on the order of the primitive type values: whatever sorts above kLineStrip counts as
// faces, the rest as lines or points.
bool hasFaces(const IRenderGeom& geometry) { return geometry.PrimitiveType() > kLineStrip; }
// Zero stands for geometry without a vertex format.
uint32_t formatCode(const IRenderGeom& geometry) {
    return geometry.VertexFormat() ? geometry.VertexFormat()->Code(0) : 0;
}
// Null if the context carries no such attachment. The pointer is borrowed, so GsRenderStateAgent
// holds it for one pass only.
const GsPaneContext* paneContext(const ADrawContext& context) {
    return context.PointerAttachment<GsPaneContext>(GsName::PaneContext);
}

/// An agent that asks about geometry only and leaves groups alone.
template <typename Agent>
class NodeAgent : public LibraryAgent<Agent> {
public:
    // The false result is what keeps groups away. A derived agent that overrides BeginPass has to
    // return false itself, as GsOccludedLineBiasAgent and GsRenderStateAgent do.
    bool BeginPass(ADrawContext&, IWorld*, bool) override { return false; }
};

// Filters by layer

class GsLayerFilterAgent : public LibraryAgent<GsLayerFilterAgent> {
public:
    // Agent chains list their agents by class name, so this text has to agree with the one in the
    // chain. The same holds for the other agents.
    static constexpr const wchar_t* kName = L"GsLayerFilterAgent";
    // The layer decides alone as long as the context has no region. With a region, a drawable
    // without any pickable child is dropped as well.
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        // A window that must hold all of a block doesn't ask for what nobody sees of it.
        const bool isHidden = isOnFilteredLayer(node) ||
                              (context.Region() && InterfaceOf<GsDrawableRenderNode>(node) && !hasPickableChild(node));
        return isHidden ? Drop : Continue;
    }
};

/// What lies wholly in the region of a pick needs no closer look, unless hidden or cut content is in it.
class GsLayerAndClippingAgent : public LibraryAgent<GsLayerAndClippingAgent> {
public:
    static constexpr const wchar_t* kName = L"GsLayerAndClippingAgent";
    // Only nodes already known to lie inside the region are of interest; all others pass with
    // their flags untouched. A drawable is judged by its children, any other node by its own
    // clipping flag.
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node || !(state.Flags() & TraversalState::InsideRegion))
            return Continue;
        if (InterfaceOf<GsDrawableRenderNode>(node)) {
            if (!hasPickableChild(node))
                return Drop;
            if (!hasClippedChild(*node))
                return Continue;
        } else if (!(node->mFlags & HasClippingGraph)) {
            return Continue;
        }
        // Reached by a drawable with clipped content or by another node that has a clipping graph
        // itself. The flags are replaced as a whole, not combined with the old ones, so the
        // earlier finding about the region doesn't carry over by itself.
        state.Flags() = 0x7F;
        return Continue;
    }

private:
    /// Drawables within drawables come here themselves.
    static bool isPlainGroup(ARenderNode& node) {
        // A cell counts in any case, even if it offers the drawable interface; other nodes need
        // children and must not be drawables.
        return node.IsCell() || (node.HasChildren() && !InterfaceOf<GsDrawableRenderNode>(&node));
    }
    // Goes down depth first through plain groups and stops at the first clipping graph. The flag
    // of the node passed in is not looked at, only those below it.
    static bool hasClippedChild(ARenderNode& node) {
        const IteratorPtr children = node.GetIterator(AllNodes);
        // A missing iterator gives a null child at once, which ends the loop as if there were no
        // children.
        while (ARenderNode* child = children ? children->Next() : nullptr)
            if ((child->mFlags & HasClippingGraph) || (isPlainGroup(*child) && hasClippedChild(*child)))
                return true;
        return false;
    }
};

// Filters by geometry

/// Keeps nodes all of whose geometry has one vertex format.
template <typename Agent, uint32_t Code>
class DataFormatFilterAgent : public NodeAgent<Agent> {
public:
    // One item of another format drops the whole node. Items without geometry or without a vertex
    // format have no say, so a node with nothing else stays. The codes must be equal, not just
    // overlap: geometry with position, normal and texture coordinates fails the filter for
    // position and normal.
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        for (const AutoPtr<IRenderItem>& item : state.Items())
            if (IRenderGeom* geometry = geometryOf(item);
                geometry && geometry->VertexFormat() && formatCode(*geometry) != Code)
                return Drop;
        return Continue;
    }
};
class GS_P_CDW_FilterAgent : public DataFormatFilterAgent<GS_P_CDW_FilterAgent, kPosition | kColorWord> {
public:
    static constexpr const wchar_t* kName = L"GS_P_CDW_FilterAgent";
};
class GS_P_U1_FilterAgent : public DataFormatFilterAgent<GS_P_U1_FilterAgent, kPosition | kTexCoord1> {
public:
    static constexpr const wchar_t* kName = L"GS_P_U1_FilterAgent";
};
class GS_P_N_FilterAgent : public DataFormatFilterAgent<GS_P_N_FilterAgent, kPosition | kNormal> {
public:
    static constexpr const wchar_t* kName = L"GS_P_N_FilterAgent";
};

/// Keeps nodes that have some item with geometry of the wanted sort, and those without geometry.
template <typename Agent>
class AnyItemAgent : public NodeAgent<Agent> {
public:
    // The derived class supplies a static wants(), and the first item it accepts settles the
    // matter. The flag tells two failures apart: a node with nothing but unwanted geometry is
    // dropped, while one whose items have no geometry at all goes on.
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        bool any = false;
        for (const AutoPtr<IRenderItem>& item : state.Items())
            if (IRenderGeom* geometry = geometryOf(item)) {
                if (Agent::wants(*item, *geometry))
                    return Continue;
                any = true;
            }
        return any ? Drop : Continue;
    }
};
// Judges nodes, not single items: lines that share a node with faces stay in its list.
class GsWireFrameFilterAgent : public AnyItemAgent<GsWireFrameFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"GsWireFrameFilterAgent";
    static bool wants(IRenderItem&, IRenderGeom& geometry) { return hasFaces(geometry); }
};
class GsToneOpFilterAgent : public AnyItemAgent<GsToneOpFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"GsToneOpFilterAgent";
    // Both conditions must hold for the same item. Faces with another effect next to lines with an
    // advanced material don't keep the node.
    static bool wants(IRenderItem& item, IRenderGeom& geometry) {
        return hasFaces(geometry) && InterfaceOf<AdvancedMaterialEffectInstance>(item.EffectInst());
    }
};

// Takes points and lines out of the item list and leaves the faces.
class GsLMXSkip2DAgent : public NodeAgent<GsLMXSkip2DAgent> {
public:
    static constexpr const wchar_t* kName = L"GsLMXSkip2DAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        Items& items = state.Items();
        // An empty list counts as something left, so that a node without items goes on. Otherwise
        // at least one item with faces is needed: lines and faces become an empty slot and faces,
        // and continue; lines alone end in NothingToDraw. Items without geometry stay in the list
        // but don't count.
        bool left = items.empty();
        for (AutoPtr<IRenderItem>& item : items) {
            IRenderGeom* geometry = geometryOf(item);
            if (geometry && !hasFaces(*geometry))
                item = nullptr;
            else
                left = left || geometry;
        }
        return left ? Continue : NothingToDraw;
    }
};

// The counterpart of GsLMXSkip2DAgent: faces go, lines and points stay.
class GsLinesAndPointsOnlyAgent : public NodeAgent<GsLinesAndPointsOnlyAgent> {
public:
    static constexpr const wchar_t* kName = L"GsLinesAndPointsOnlyAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        // Items marked as final must not be changed any more, so such a node passes with its
        // faces.
        if (!state.RenderNode() || (state.Flags() & TraversalState::ItemsFinal))
            return Continue;
        // Looks through the list before changing it, so that a node without lines or points is
        // turned away with its items intact. That includes a node with an empty list, which
        // GsLMXSkip2DAgent would let pass.
        bool lines = false, others = false;
        for (const AutoPtr<IRenderItem>& item : state.Items())
            if (IRenderGeom* geometry = geometryOf(item))
                (hasFaces(*geometry) ? others : lines) = true;
        if (!lines)
            return NothingToDraw;
        if (others)
            for (AutoPtr<IRenderItem>& item : state.Items())
                if (IRenderGeom* geometry = geometryOf(item); geometry && hasFaces(*geometry))
                    item = nullptr;
        return Continue;
    }
};

// Edges

template <typename Agent>
class EdgeFilterAgent : public NodeAgent<Agent> {
public:
    // The numbers are part of the interface: they are compared with the integer in the
    // EdgeFilterMethod input.
    enum Method { kOnlyThese = 0, kAllButThese = 1 };
    // The arguments are only the starting values of the inputs. ProcessItems reads the inputs anew
    // for each node, so a later change of a parameter takes effect from the next node on.
    EdgeFilterAgent(int type, int method, bool all)
        : m_enable(this->AddInput(L"EdgeFilterEnable", VYR::Devices::kBool)),
          m_type(this->AddInput(L"EdgeFilterType", VYR::Devices::kInt)),
          m_method(this->AddInput(L"EdgeFilterMethod", VYR::Devices::kInt)),
          m_all(this->AddInput(L"FilterAllEdges", VYR::Devices::kBool)) {
        m_enable->AsBool(true);
        m_type->AsInt(type);
        m_method->AsInt(method);
        m_all->AsBool(all);
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        // Groups and filter nodes pass unjudged. Under kOnlyThese they would otherwise be dropped
        // unless they carried a matching edge kind themselves.
        if (!node || !m_enable->AsBool() || InterfaceOf<GroupNode>(node) || InterfaceOf<FilterNode>(node))
            return Continue;
        // The attachment holds a small number in place of a pointer; a node without it yields 0.
        const int kind = int(node->VoidAttachment(GsName::kEdgePrimitive));
        // Kind 0 is no edge, whatever the type input says. With FilterAllEdges set, kinds 1 and 2
        // both count and the type is ignored.
        const bool edge = kind != 0 && (m_all->AsBool() ? kind == 1 || kind == 2 : kind == m_type->AsInt());
        // With type 2 and kOnlyThese, a node of kind 2 is an edge, 0 equals 0, and it continues. A
        // node of kind 1 is not, so 0 is compared with 1 and it is dropped.
        return m_method->AsInt() == (edge ? kOnlyThese : kAllButThese) ? Continue : Drop;
    }

private:
    AParameter *m_enable, *m_type, *m_method, *m_all;
};
class GsEdgeFilterAgent : public EdgeFilterAgent<GsEdgeFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"GsEdgeFilterAgent";
    GsEdgeFilterAgent() : EdgeFilterAgent(2, kOnlyThese, false) {}
};
class GsDisableEdgeAgent : public EdgeFilterAgent<GsDisableEdgeAgent> {
public:
    static constexpr const wchar_t* kName = L"GsDisableEdgeAgent";
    // Drops kinds 1 and 2 and keeps the rest. The type of 0 has no effect while FilterAllEdges is
    // on.
    GsDisableEdgeAgent() : EdgeFilterAgent(0, kAllButThese, true) {}
    // Answers to the name of GsEdgeFilterAgent too, so code that looks for that agent in a chain
    // finds this one, which has the same four inputs. Names are compared by address, which works
    // only for interned strings.
    void* GetInterface(const UString* id) override {
        return id == GsEdgeFilterAgent::Name() ? this : EdgeFilterAgent::GetInterface(id);
    }
};

/// For the pass of hidden edges. The library never merges nodes, so that each stands for itself here.
class GsOccludedEdgeAgent : public NodeAgent<GsOccludedEdgeAgent> {
public:
    static constexpr const wchar_t* kName = L"GsOccludedEdgeAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return !state.RenderNode() || mayHaveHiddenEdges(*state.RenderNode()) ? Continue : Drop;
    }
};

/// The other pass: everything but lists of lines.
class GsVisibleEdgeAgent : public NodeAgent<GsVisibleEdgeAgent> {
public:
    static constexpr const wchar_t* kName = L"GsVisibleEdgeAgent";
    // Asks the node's own geometry, not the items. Line strips pass, and so does anything that
    // isn't a geometry node or has no geometry yet.
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        auto* node = InterfaceOf<GeometryNode>(state.RenderNode());
        IRenderGeom* geometry = node ? node->RenderGeometry() : nullptr;
        return geometry && geometry->PrimitiveType() == kLineList ? Drop : Continue;
    }
};

/// Picks find the edges of faces that aren't shown, but not their insides. Follows the agent that makes the items.
class GsHiddenFaceFilterAgent : public NodeAgent<GsHiddenFaceFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"GsHiddenFaceFilterAgent";
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node)
            return Continue;
        node->RealizeAttributes(context, state);
        if (!node->VoidAttachment(GsName::kHiddenFace))
            return Continue;
        // Starts at false, so a node with the attachment but an empty item list is dropped as
        // well. Items without an ordinary part can't say that they render hidden content and stay.
        bool isAnythingLeft = false;
        for (auto& item : state.Items()) {
            if (item && item->Ordinary() && item->Ordinary()->RenderHidden())
                item = nullptr;
            isAnythingLeft = isAnythingLeft || item;
        }
        return isAnythingLeft ? Continue : Drop;
    }
};

// How nodes are drawn

class GsDepthPriorityAgent : public LibraryAgent<GsDepthPriorityAgent> {
public:
    static constexpr const wchar_t* kName = L"GsDepthPriorityAgent";
    GsDepthPriorityAgent() : m_priority(AddInput(L"GlobalDepthPriority", VYR::Devices::kInt)) { m_priority->AsInt(0); }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        // Nodes flagged with a depth priority of their own keep it; the input applies to the
        // others.
        if (state.RenderNode() && !(state.RenderNode()->mFlags & OwnDepthPriority))
            state.DepthPriority() = m_priority->AsInt();
        return Continue;
    }

private:
    AParameter* m_priority;
};

class GsDisableShadowAgent : public NodeAgent<GsDisableShadowAgent> {
public:
    static constexpr const wchar_t* kName = L"GsDisableShadowAgent";
    // Only ever switches shadows off. Nodes marked as always receiving them are exempt, and those
    // that receive none anyway are left as they are.
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (node && frameOptions.sceneShadowsSuppressed && !(node->mFlags & NoShadowReceived) &&
            !node->HasAttachment(GsName::kAlwaysReceivingShadow))
            state.ReceivesShadow() = 0;
        return Continue;
    }
};

// Attaches the state by the ID under which registerGsAgents enters its type. Both callers test the
// result for null.
GsTraversalState* ownState(TraversalState& state) {
    return static_cast<GsTraversalState*>(state.Attach(GsTraversalState::InterfaceID));
}

class GsOccludedLineBiasAgent : public NodeAgent<GsOccludedLineBiasAgent> {
public:
    static constexpr const wchar_t* kName = L"GsOccludedLineBiasAgent";
    // Zero means that no bias has been found yet, so the context is asked again at the next pass.
    // Once a nonzero value has been read, the agent keeps it for its later passes.
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        GsTraversalState::beginPass();
        if (m_bias == 0)
            m_bias = int32_t(context.VoidAttachment(GsName::occludedLineExtraBias));
        return false;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        if (GsTraversalState* own = state.RenderNode() ? ownState(state) : nullptr)
            own->bias = m_bias;
        return Continue;
    }
    // Pairs with the call in BeginPass; GsRenderStateAgent brackets its pass in the same way.
    void EndPass(ADrawContext&, IWorld*) override { GsTraversalState::endPass(); }

private:
    int32_t m_bias = 0;
};

class GsSpriteSubWorldTransformAgent : public LibraryAgent<GsSpriteSubWorldTransformAgent> {
public:
    static constexpr const wchar_t* kName = L"GsSpriteSubWorldTransformAgent";
    // When the pane reports a changed sprite transform, data stylized for the node's style is
    // invalidated, so that what was made under the old transform isn't used again. Nodes lacking a
    // style or attributes have nothing to invalidate.
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node || !(node->mFlags & SpriteContent) || !node->Style() || !node->Attributes())
            return Continue;
        if (const GsPaneContext* pane = paneContext(context); pane && pane->isSpriteTransformChanged)
            node->Attributes()->InvalidateAllStylizedData(node->Style());
        return Continue;
    }
};

/// Colours that come from outside the geometry, rasterizer overrides and biases.
class GsRenderStateAgent : public NodeAgent<GsRenderStateAgent> {
public:
    static constexpr const wchar_t* kName = L"GsRenderStateAgent";
    // With both inputs left at 0 there is no extra bias and the pass doesn't count as the one for
    // occluded edges.
    GsRenderStateAgent()
        : m_biasInput(AddInput(L"occludedLineExtraBias", VYR::Devices::kInt)),
          m_passInput(AddInput(L"occludedEdgePassFlag", VYR::Devices::kInt)) {
        m_biasInput->AsInt(0);
        m_passInput->AsInt(0);
    }

    // The inputs are read once here, so changing them during a pass has no effect until the next.
    // The rasterizer state and the bias of the context are remembered for EndPass.
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        m_rasterizer = context.VirtualDevice() ? context.VirtualDevice()->RasterizerState() : nullptr;
        GsTraversalState::beginPass();
        m_bias = m_biasInput->AsInt();
        m_occludedPass = m_passInput->AsInt() == 100;
        m_contextBias = context.Bias();
        m_pane = paneContext(context);
        return false;
    }

    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node)
            return Continue;
        const auto* key = InterfaceOf<GsBucketKey>(node);
        // An override attached to the node itself wins over the one in its bucket key.
        ARefCounted* rasterizer = node->RefCountedAttachment(GsName::kRasterizerStateOverride);
        if (!rasterizer && key)
            rasterizer = key->rasterizerOverride.Get();
        // The node's colour is the default. In the pass for occluded edges a colour given in the
        // bucket key replaces it, provided one is present.
        float4 color = colorOfNode(*node, m_pane);
        if (m_occludedPass && key && key->occludedEdgeColor.present)
            color = unpackColor(key->occludedEdgeColor.value);
        state.ExtraColorAndAlpha(color);

        // Most nodes need none of the rest.
        if (rasterizer || m_bias != 0 || state.ClientState(GsTraversalState::InterfaceID) || m_hadOverride) {
            // Once a node in this pass had an override, every later node gets its state written
            // too. If node A has one and node B has none, B enters through m_hadOverride and sets
            // the rasterizer back to null; without that, A's override could carry over to B.
            if (GsTraversalState* own = ownState(state)) {
                own->rasterizer = static_cast<GsTraversalState::Override*>(rasterizer);
                own->bias = m_bias;
            }
            m_hadOverride = m_hadOverride || rasterizer;
        }
        return Continue;
    }

    // Puts back the rasterizer state found at the start and then lets go of it. The context's bias
    // is restored only after a pass for occluded edges. Clearing the pane and the override flag
    // keeps one pass from influencing the next.
    void EndPass(ADrawContext& context, IWorld*) override {
        if (m_rasterizer && context.VirtualDevice())
            context.VirtualDevice()->SetRasterizerState(m_rasterizer.Get());
        m_rasterizer = nullptr;
        if (m_occludedPass)
            context.Bias(m_contextBias);
        m_pane = nullptr;
        m_hadOverride = false;
        GsTraversalState::endPass();
    }

private:
    AParameter *m_biasInput, *m_passInput;
    AutoPtr<ARasterizerState> m_rasterizer;
    const GsPaneContext* m_pane = nullptr;
    int m_bias = 0, m_contextBias = 0;
    bool m_occludedPass = false;
    bool m_hadOverride = false; ///< the state set for it has to be taken back
};

// Visibility

/// Asks the device whether any sample of a group's children was visible; a group without any is not drawn until a later
/// answer.
class GsGroupNodeOcclusionAgent : public LibraryAgent<GsGroupNodeOcclusionAgent> {
public:
    static constexpr const wchar_t* kName = L"GsGroupNodeOcclusionAgent";

    // Ties a group to its device query. The two brackets and the agent's list share it by
    // reference count.
    struct OcclusionQuery : ARefCounted {
        explicit OcclusionQuery(ARenderNode* group) : group(group) {}
        // The query goes back to the device's cache only when the last holder lets go, so it
        // outlives the brackets until EndPass has read it.
        ~OcclusionQuery() override {
            if (query)
                query->ReleaseToCache();
        }
        AutoPtr<ARenderNode> group;
        AutoPtr<ADeviceQuery> query;
    };
    /// Brackets the items of the group's children.
    class Bracket : public RenderItem {
    public:
        Bracket(OcclusionQuery* query, bool begins) : m_query(query), m_begins(begins) {}
        // The query is acquired while drawing, not during the traversal, and the closing bracket
        // ends it only if the opening one got it started.
        void Draw(ADrawContext& context) override {
            AVirtualDevice* device = context.VirtualDevice();
            if (!m_query || !device)
                return;
            if (m_begins) {
                m_query->query = device->Caches()->Queries()->Acquire();
                if (m_query->query && !m_query->query->Begin(context)) {
                    // Released and cleared at once, so that the closing bracket doesn't end a
                    // query that never began and the destructor doesn't release it a second time.
                    m_query->query->ReleaseToCache();
                    m_query->query = nullptr;
                }
            } else if (m_query->query) {
                m_query->query->End();
            }
            // A bracket works once: drawn again, it finds no query and returns.
            m_query = nullptr;
        }
        // The opening bracket goes to the front and the closing one to the back. For an only child
        // with items a and b the list becomes opening, a, b, closing.
        void addTo(Items& items) { items.insert(m_begins ? items.begin() : items.end(), this); }

    private:
        AutoPtr<OcclusionQuery> m_query;
        bool m_begins;
    };

    // Returns true, unlike the agents above that leave groups alone, because groups are what this
    // one watches.
    bool BeginPass(ADrawContext&, IWorld*, bool) override {
        m_queries.clear();
        return true;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        if (!node)
            return Continue;
        // A watched group draws nothing itself, but its children still have to be visited, since
        // the brackets wait there as attachments.
        if (InterfaceOf<GroupNode>(node))
            return watch(*node) ? NothingToDraw : Drop;
        for (const UString* name : {beginName(), endName()})
            if (auto* bracket = static_cast<Bracket*>(node->RefCountedAttachment(name))) {
                // The list takes its reference before the attachment is removed; the other way
                // round the bracket could be destroyed in between. Removing it also keeps a later
                // pass from inserting the old bracket again.
                bracket->addTo(state.Items());
                node->RemoveAttachment(name);
            }
        return Continue;
    }
    // Flushes first and then reads each answer. A group is drawn again only if its query exists,
    // could be read and counted at least one sample; otherwise the mark set by watch() stays.
    void EndPass(ADrawContext& context, IWorld*) override {
        if (context.VirtualDevice())
            context.VirtualDevice()->Flush(2);
        // The list is moved into a temporary that lives until the loop ends, which then drops this
        // agent's references to the queries.
        for (const AutoPtr<OcclusionQuery>& watched : std::exchange(m_queries, {})) {
            uint32_t samples = 0;
            // Reading waits for the answer.
            if (watched->query && watched->query->Read(&samples, true) && samples != 0)
                watched->group->mFlags &= ~uint32_t(NotDrawn);
        }
    }

private:
    static const UString* beginName() {
        static const UString* const name = Intern(L"OcclusionQueryBegin");
        return name;
    }
    static const UString* endName() {
        static const UString* const name = Intern(L"OcclusionQueryEnd");
        return name;
    }
    // Marks the group as not drawn in advance, to be taken back in EndPass, and attaches the
    // brackets to its first and last child. An only child gets both. The result is false only if
    // the group gives no iterator.
    bool watch(ARenderNode& group) {
        group.mFlags |= uint32_t(NotDrawn);
        const IteratorPtr children = group.GetIterator(Traversal);
        if (!children)
            return false;
        ARenderNode *first = children->Next(), *last = first;
        // Without a first child the iterator isn't asked again.
        while (ARenderNode* child = last ? children->Next() : nullptr)
            last = child;
        const AutoPtr<OcclusionQuery> query = new OcclusionQuery(&group);
        if (first) {
            first->SetRefCountedAttachment(beginName(), new Bracket(query.Get(), true));
            last->SetRefCountedAttachment(endName(), new Bracket(query.Get(), false));
        }
        // Guards the list alone; the flag and the attachments are set outside the lock.
        const std::lock_guard lock(m_lock);
        m_queries.push_back(query);
        return true;
    }

    std::mutex m_lock;
    std::vector<AutoPtr<OcclusionQuery>> m_queries;
};

/// Drops what lies outside the part of the window that is drawn.
class GsScissorsFilterAgent : public NodeAgent<GsScissorsFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"GsScissorsFilterAgent";
    // Projects the eight corners of the node's box and compares the rectangle around them with the
    // scissor. Whatever can't be judged is kept: other nodes than geometry, no device or scissor,
    // an unbounded box.
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        SBox2 scissor;
        AVirtualDevice* device = context.VirtualDevice();
        if (!InterfaceOf<GeometryNode>(state.RenderNode()) || !device || !device->Scissor(scissor))
            return Continue;
        const SBox2 viewport = device->Viewport();
        const SBox3 box = state.PlacedBox();
        // A scissor equal to the viewport cuts nothing off, so the projection can be spared.
        if (scissor == viewport || !box.IsBounded())
            return Continue;
        SBox2 seen;
        for (int corner = 0; corner < 8; ++corner) {
            const double4 p = context.ExactViewProjection().Transform(double4(box[corner], 1));
            if (p.w <= 0)
                return Continue; // beside or behind the eye: no place on the screen
            // Maps -1 to 1 onto the size of the viewport, with y turned over because it grows
            // downwards on the screen. In a viewport of 800 by 600, a corner at 0.5, 0.5 after
            // division by w comes to x = 0.75 * 800 = 600 and y = 0.25 * 600 = 150.
            const float x = float(p.x * 0.5 / p.w + 0.5) * (viewport.maxX - viewport.minX);
            const float y = float(0.5 - p.y * 0.5 / p.w) * (viewport.maxY - viewport.minY);
            seen = {std::min(seen.minX, x), std::min(seen.minY, y), std::max(seen.maxX, x), std::max(seen.maxY, y)};
        }
        // The comparisons are strict, so rectangles that just touch count as overlapping and the
        // node stays.
        return scissor.minX > seen.maxX || scissor.minY > seen.maxY || seen.minX > scissor.maxX ||
                       seen.minY > scissor.maxY
                   ? Drop
                   : Continue;
    }
};

// Adding and removing run over the same list of types, so what is entered is also taken out. A new
// agent has to be named in GsAgents to be known to the factory.
template <typename... Agents>
struct List {
    static void add(ClassFactory& factory) { (Agents::Register(factory), ...); }
    static void remove(ClassFactory& factory) { (factory.RemoveObject(Agents::Name()), ...); }
};
using GsAgents =
    List<GsRenderStateAgent, GsLayerFilterAgent, GsLayerAndClippingAgent, GS_P_CDW_FilterAgent, GS_P_U1_FilterAgent,
         GS_P_N_FilterAgent, GsEdgeFilterAgent, GsDisableEdgeAgent, GsDepthPriorityAgent, GsHiddenFaceFilterAgent,
         GsLinesAndPointsOnlyAgent, GsOccludedEdgeAgent, GsVisibleEdgeAgent, GsDisableShadowAgent,
         GsOccludedLineBiasAgent, GsGroupNodeOcclusionAgent, GsWireFrameFilterAgent, GsToneOpFilterAgent,
         GsSpriteSubWorldTransformAgent, GsScissorsFilterAgent, GsLMXSkip2DAgent>;

} // namespace

// The traversal states are entered under their interface IDs, the agents under their names.
void registerGsAgents(ClassFactory& factory) {
    factory.AddObject(GsTraversalState::InterfaceID, new GsTraversalState);
    factory.AddObject(GsDiagTraverseState::InterfaceID, new GsDiagTraverseState);
    GsAgents::add(factory);
}

// Has to mirror registerGsAgents: a state added there needs its own removal here, whereas agents
// follow from the shared list.
void unregisterGsAgents(ClassFactory& factory) {
    factory.RemoveObject(GsTraversalState::InterfaceID);
    factory.RemoveObject(GsDiagTraverseState::InterfaceID);
    GsAgents::remove(factory);
}
