/*
 * Turns the wanted look of a render node into a packet of the render library that holds only what
 * differs from the node. Each makeRenderPacket runs the sync steps that suit its kind of node,
 * gathers their flags and ends in withFlags, which answers null when nothing has changed.
 * Attachments are written to the node while they are compared; matrix, style graph, effect and
 * mesh travel in the packet instead. GsItemChangePacket and GsCurveChangePacket add a style id to
 * the library's packets, set it on the node in UpdateNode and keep it when packets are merged or
 * copied.
 */
#include "rendernodes/GsNodeChangePackets.h"

#include "common/GsNames.h"
#include "render/device/IRenderEffect.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleParameters.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/APrimitiveNode.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsRasterizerOverrides.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsHiddenEdgeStyle.h"
#include "worlds/GsIntersectEdgeProps.h"

using namespace VYR::Graphics;

namespace {

// Ids from 0 to 127 are set on a node. kNoStyleId, which is 255, lies above and fails the same
// test without a check of its own.
constexpr uint8_t kStyleIdEnd = 128;

// Answers whether the node had another value. Callers join the answer with |=, which, unlike ||,
// still runs the call when an earlier value has changed; otherwise the later ones wouldn't be
// written.
bool syncPlainValue(AAttachable& node, const AAttachable& wanted, const UString* key) {
    const std::intptr_t value = wanted.VoidAttachment(key);
    if (node.VoidAttachment(key) == value)
        return false;
    node.SetVoidAttachment(key, value);
    return true;
}

/// The same chain as that of a new node: a style with one result is cut after it, so that dashes stay where they are.
AutoPtr<StyleGraph> joinedWithClipping(StyleGraph& clipping, StyleGraph& style) {
    // The clone is what gets connected; the given style may serve other nodes and stays unlinked.
    const AutoPtr<StyleGraph> copy = style.Clone();
    // With two outputs the clipping goes first and feeds the style; with one the style goes first
    // and feeds the clipping.
    const bool cutsFirst = copy->Outputs()->Count() > 1;
    StyleGraph &first = cutsFirst ? clipping : *copy, &last = cutsFirst ? *copy : clipping;
    FragmentGraph::Connect(first.Output(StyleFragment::OutputCacheID), last.Input(StyleFragment::InputCacheID));
    AutoPtr<StyleGraph> all = new StyleGraph;
    // Only the outputs of the last graph are added; the first is reached through the connection.
    for (int i = 0; i < last.Outputs()->Count(); ++i)
        all->AddGraph(last.Output(i));
    all->AddKeyword(StyleGraphs::SuperClassID);
    StyleFragment::BuildCacheDependency(all.Get());
    return all;
}

// The flags replace those of the packet, so whatever a caller has put in must have its flag here,
// too. At 0 the packet is dropped, even a filled one.
AutoPtr<IChangePacket> withFlags(ChangePacket* packet, uint32_t flags) {
    const AutoPtr<ChangePacket> held(packet);
    if (!flags)
        return nullptr;
    held->mFlags = flags;
    return held.Get();
}

} // namespace

// Node and owner are held, so they are still there when the draw thread gets to the packet. The
// strategy is a bare pointer and isn't kept alive from here.
GsNodeChangePacket::GsNodeChangePacket(ARenderNode* node, ARenderNode* owner, bool isMoved, ALocaleStrategy* strategy)
    : m_isMoved(isMoved), m_node(node), m_owner(owner), m_strategy(strategy) {}
GsNodeChangePacket::~GsNodeChangePacket() = default;

// One flag stands for all these attachments, whichever of them differs. Shared objects such as the
// layer colour are compared by address, plain ones by value.
uint32_t GsNodeChangePacket::syncColors() {
    ARenderNode& node = *m_node;
    bool changed = false;
    ARefCounted* layerColor = attachments.RefCountedAttachment(GsName::kLayerColor);
    if (node.RefCountedAttachment(GsName::kLayerColor) != layerColor) {
        node.RemoveAttachment(GsName::kLayerColor);
        if (layerColor)
            node.AddRefCountedAttachment(GsName::kLayerColor, layerColor);
        changed = true;
    }
    changed |= syncPlainValue(node, attachments, GsName::kObjectColor);
    // Having no colour is told apart from having one by HasAttachment; comparing the values alone
    // could miss the step from none to some.
    if (attachments.HasAttachment(GsName::occludedEdgeColor)) {
        changed |=
            !node.HasAttachment(GsName::occludedEdgeColor) ||
            node.VoidAttachment(GsName::occludedEdgeColor) != attachments.VoidAttachment(GsName::occludedEdgeColor);
        node.SetVoidAttachment(GsName::occludedEdgeColor, attachments.VoidAttachment(GsName::occludedEdgeColor));
    } else if (node.HasAttachment(GsName::occludedEdgeColor)) {
        node.RemoveAttachment(GsName::occludedEdgeColor);
        changed = true;
    }
    ARefCounted* hiddenEdges = attachments.RefCountedAttachment(hiddenEdgeStyleName());
    if (node.RefCountedAttachment(hiddenEdgeStyleName()) != hiddenEdges) {
        if (hiddenEdges)
            node.SetRefCountedAttachment(hiddenEdgeStyleName(), hiddenEdges);
        else
            node.RemoveAttachment(hiddenEdgeStyleName());
        changed = true;
    }
    // What only paper shows changes nothing here.
    if (ARefCounted* weight = attachments.RefCountedAttachment(GsName::LineWeightResolver))
        node.SetRefCountedAttachment(GsName::LineWeightResolver, weight);
    else if (node.HasAttachment(GsName::LineWeightResolver))
        node.RemoveAttachment(GsName::LineWeightResolver);
    changed |= syncPlainValue(node, attachments, GsName::kSpecificColor);
    if (attachments.HasAttachment(GsName::kExtraColorAndAlpha)) // what the ray tracer knows of it
        changed |= syncPlainValue(node, attachments, GsName::kExtraColorAndAlpha);
    return changed ? attachmentFlag() : 0;
}

uint32_t GsNodeChangePacket::syncRasterizerState() {
    // Equal states share one object.
    ARefCounted* state = attachments.RefCountedAttachment(GsName::kRasterizerStateOverride);
    if (m_node->RefCountedAttachment(GsName::kRasterizerStateOverride) == state)
        return 0;
    m_node->SetRefCountedAttachment(GsName::kRasterizerStateOverride, state);
    return attachmentFlag();
}

// Answers 0 if neither side has properties or both have the same effect and style, compared by
// address. A difference in just one of the two attaches both anew.
uint32_t GsNodeChangePacket::syncIntersectionEdges() {
    const GsIntersectEdgeProps* wanted = GsIntersectEdgeProps::of(attachments);
    const GsIntersectEdgeProps* present = GsIntersectEdgeProps::of(*m_node);
    if (!wanted && !present)
        return 0;
    if (!wanted)
        m_node->RemoveAttachment(GsName::IntersectionEdgeProperties);
    else if (present && present->effect.Get() == wanted->effect.Get() && present->style.Get() == wanted->style.Get())
        return 0;
    else
        GsIntersectEdgeProps::attach(*m_node, wanted->effect.Get(), wanted->style.Get());
    return attachmentFlag();
}

// On a new layer the answer holds one of the two NotDrawn flags, so that withFlags lets the packet
// through even if nothing else differs.
uint32_t GsNodeChangePacket::syncLayer() {
    const std::intptr_t layer = attachments.VoidAttachment(GsName::kLayerId);
    if (m_node->VoidAttachment(GsName::kLayerId) == layer)
        return 0;
    if (layer) {
        m_node->SetVoidAttachment(GsName::kLayerId, layer);
        // The owner gets the layer only together with its node; while the node's layer is
        // unchanged the owner isn't looked at.
        if (m_owner)
            m_owner->SetVoidAttachment(GsName::kLayerId, layer);
    }
    const uint32_t flags = nodeFlags ? nodeFlags : m_node->mFlags.load();
    return flags & NotDrawn ? SetNotDrawn : ClearNotDrawn;
}

// Without a move the matrix member is ignored, whatever it holds.
uint32_t GsNodeChangePacket::syncMatrix(ChangePacket& packet) const {
    if (!m_isMoved)
        return 0;
    packet.NewDoubleMatrix(matrix, m_strategy);
    return Matrix;
}

// Only the four bits of the table are compared; other bits in nodeFlags cause no change here.
uint32_t GsNodeChangePacket::syncNodeFlags() const {
    struct Rule {
        uint32_t bit, set, clear;
    };
    static constexpr Rule rules[] = {{NotDrawn, SetNotDrawn, ClearNotDrawn},
                                     {NotSelectable, SetNotSelectable, ClearNotSelectable},
                                     {NoShadowCast, SetNoShadowCast, ClearNoShadowCast},
                                     {NoShadowReceived, SetNoShadowReceived, ClearNoShadowReceived}};
    // If the node has NotDrawn and nodeFlags has NoShadowCast instead, both bits differ and the
    // answer is ClearNotDrawn with SetNoShadowCast. A bit that is the same on both sides gives no
    // flag.
    const uint32_t differing = m_node->mFlags.load() ^ nodeFlags;
    uint32_t flags = 0;
    for (const Rule& rule : rules)
        if (differing & rule.bit)
            flags |= nodeFlags & rule.bit ? rule.set : rule.clear;
    return flags;
}

uint32_t GsNodeChangePacket::syncStyle(ChangePacket& packet) const {
    StyleGraph* present = m_node->Style();
    // Two null graphs are equal and leave here, so present isn't null when its name is read. A
    // node with nothing but its clipping graph is already as wanted when there is no style.
    if (present == style.Get() || (!style && present->Name() == StyleGraphs::ClippingGeometryGraph))
        return 0;
    // The clipping of a node must survive the change: it is joined with the new style or, without
    // one, becomes the whole graph.
    if (const AutoPtr<StyleGraph> clipping = clippingOf(present))
        packet.NewStyleGraph(style ? joinedWithClipping(*clipping, *style).Get() : clipping.Get());
    else
        packet.NewStyleGraph(style.Get());
    // No style counts as a reach of 0. From a node with reach 0 to a style with 1.5, Matrix is
    // added to the answer; between two styles of the same reach it isn't.
    const double reach = style ? style->Reach() : 0;
    return reach == m_node->Reach() ? StyleGraphChange : StyleGraphChange | Matrix; // it has another box, too
}

uint32_t GsNodeChangePacket::syncFaces(GsItemChangePacket& packet, GeometryNode& target) {
    uint32_t flags = syncMatrix(packet) | syncStyle(packet);
    if (target.EffectInst() != effect.Get()) {
        packet.NewEffectInstance(effect.Get());
        flags |= EffectOrStyleId;
    }
    flags |= syncNodeFlags() | syncColors() | syncRasterizerState() | syncIntersectionEdges();
    // The -1 for "as it is" must be sorted out before the cast, which would turn it into 255.
    if (styleId >= 0 && styleId != target.StyleID()) {
        packet.styleId = uint8_t(styleId);
        flags |= EffectOrStyleId;
    }
    return flags | syncLayer();
}

GsLineNodeChangePacket::GsLineNodeChangePacket(GeometryNode* node, ARenderNode* owner, bool isMoved,
                                               ALocaleStrategy* strategy)
    : GsNodeChangePacket(node, owner, isMoved, strategy) {}

// Lines compare neither rasterizer state nor intersection edges. The constructor takes only a
// GeometryNode, which is why the cast holds; a null node gives no packet.
AutoPtr<IChangePacket> GsLineNodeChangePacket::makeRenderPacket() {
    auto* target = static_cast<GeometryNode*>(node());
    if (!target)
        return nullptr;
    const AutoPtr<GsItemChangePacket> packet = new GsItemChangePacket(target);
    uint32_t flags = syncMatrix(*packet);
    if (target->EffectInst() != effect.Get()) {
        packet->NewEffectInstance(effect.Get());
        flags |= EffectOrStyleId;
    }
    flags |= syncStyle(*packet) | syncColors() | syncNodeFlags();
    if (styleId >= 0 && styleId != target->StyleID()) {
        packet->styleId = uint8_t(styleId);
        flags |= EffectOrStyleId;
    }
    flags |= syncLayer();
    return withFlags(packet.Get(), flags);
}

GsTristripNodeChangePacket::GsTristripNodeChangePacket(GeometryNode* node, ARenderNode* owner, bool isMoved,
                                                       ALocaleStrategy* strategy)
    : GsNodeChangePacket(node, owner, isMoved, strategy) {}
GsTristripNodeChangePacket::~GsTristripNodeChangePacket() = default;

// The mesh is compared by address, so one that was changed in place isn't noticed; a new shape has
// to come as another object.
AutoPtr<IChangePacket> GsTristripNodeChangePacket::makeRenderPacket() {
    auto* target = static_cast<GeometryNode*>(node());
    if (!target)
        return nullptr;
    const AutoPtr<GsItemChangePacket> packet = new GsItemChangePacket(target);
    uint32_t flags = 0;
    if (target->RenderGeometry() != mesh.Get()) {
        packet->NewMesh(mesh.Get());
        flags = Mesh;
    }
    return withFlags(packet.Get(), flags | syncFaces(*packet, *target));
}

GsHatchNodeChangePacket::GsHatchNodeChangePacket(GeometryNode* node, ARenderNode* owner, bool isMoved,
                                                 ALocaleStrategy* strategy)
    : GsNodeChangePacket(node, owner, isMoved, strategy) {}

// There is no mesh to hand over here, so the geometry of the node stays as it is.
AutoPtr<IChangePacket> GsHatchNodeChangePacket::makeRenderPacket() {
    auto* target = static_cast<GeometryNode*>(node());
    if (!target)
        return nullptr;
    const AutoPtr<GsItemChangePacket> packet = new GsItemChangePacket(target);
    return withFlags(packet.Get(), syncFaces(*packet, *target));
}

GsCurveNodeChangePacket::GsCurveNodeChangePacket(ALineNode<double>* node, ARenderNode* owner, bool isMoved, bool filled,
                                                 ALocaleStrategy* strategy)
    : GsNodeChangePacket(node, owner, isMoved, strategy), m_filled(filled) {}

AutoPtr<IChangePacket> GsCurveNodeChangePacket::makeRenderPacket() {
    auto* target = static_cast<ALineNode<double>*>(node());
    if (!target)
        return nullptr;
    const AutoPtr<GsCurveChangePacket> packet = new GsCurveChangePacket(target);
    uint32_t flags = syncMatrix(*packet);
    if (target->EffectInst() != effect.Get()) {
        packet->NewEffect(effect.Get());
        flags |= EffectOrStyleId;
    }
    flags |= syncNodeFlags() | syncColors() | syncIntersectionEdges();
    // A filled curve never looks at the style member, an unfilled one never at the rasterizer
    // state; what a builder writes there has no effect.
    flags |= m_filled ? syncRasterizerState() : syncStyle(*packet);
    if (styleId >= 0 && styleId != target->StyleID()) {
        packet->styleId = uint8_t(styleId);
        flags |= EffectOrStyleId;
    }
    flags |= syncLayer();
    return withFlags(packet.Get(), flags);
}

GsTextNodeChangePacket::GsTextNodeChangePacket(VYR::Text::SingleTextNode* node, ARenderNode* owner, bool isMoved,
                                               ALocaleStrategy* strategy)
    : GsNodeChangePacket(node, owner, isMoved, strategy) {}

AutoPtr<IChangePacket> GsTextNodeChangePacket::makeRenderPacket() {
    auto* target = static_cast<VYR::Text::SingleTextNode*>(node());
    if (!target)
        return nullptr;
    const AutoPtr<VYR::Text::TextChangePacket> packet = target->NewChangePacket();
    uint32_t flags = syncMatrix(*packet);
    if (!(target->DefaultTextStyle().Color == textColor)) {
        packet->NewTextColor(textColor);
        flags |= ChildrenAdded; // for texts: a new colour
    }
    // Worked out before the id is set, since afterwards both would be equal and the effect would
    // not be sent.
    const bool hasOtherStyle = styleId >= 0 && styleId != target->StyleID();
    if (hasOtherStyle)
        target->StyleID(uint8_t(styleId)); // counts when the effect is put in
    // With another style id the effect is handed over even if it is the same one, because the id
    // takes hold only with it. Without an effect the resolver is null, too, whatever
    // effectResolver holds.
    if (hasOtherStyle || target->RefCountedAttachment(VYR::Text::strTextEffectInstance) != effect.Get()) {
        packet->NewTextEffectInstance(effect.Get());
        packet->NewEffectCallback(effect ? effectResolver : nullptr);
        flags |= EffectOrStyleId;
    }
    flags |= syncNodeFlags() | syncColors() | syncRasterizerState();
    if (target->UseDrawOrderZ() != usesDrawOrderZ) {
        packet->NewDrawOrderZ(usesDrawOrderZ);
        flags |= ChildrenRemoved; // for texts: depth by draw order
    }
    // The masked flag is made a bool first, so that it can be compared with one whatever the value
    // of its bit.
    if (bool(target->TextFlags() & VYR::Text::ATextNode::Kerning) != fontKerning) {
        packet->NewFontKerning(fontKerning);
        flags |= KerningChange;
    }
    flags |= syncLayer();
    return withFlags(packet.Get(), flags);
}

bool GsItemChangePacket::UpdateNode() {
    auto* node = static_cast<GeometryNode*>(Node());
    const bool hasId = node && styleId < kStyleIdEnd;
    if (hasId) {
        node->StyleID(styleId);
        node->mFlags &= ~uint32_t(EffectReady | Realized); // heavy and dashed lines take their look when they are made
    }
    // The library's part stands first in the condition. The other way round, || would skip it
    // whenever there is an id, and the rest of the packet would be lost.
    return ItemChangePacket::UpdateNode() || hasId;
}
// The later id wins, but only if there is one: 3 followed by 5 gives 5, 3 followed by none stays
// 3. The flag is raised because this packet may have been made without it.
IChangePacket* GsItemChangePacket::MergeChanges(IChangePacket* other) {
    if (const auto* later = InterfaceOf<GsItemChangePacket>(other); later && later->styleId < kStyleIdEnd) {
        mFlags |= EffectOrStyleId;
        styleId = later->styleId;
    }
    return ItemChangePacket::MergeChanges(other);
}
ChangePacket* GsItemChangePacket::New() const { return new GsItemChangePacket(static_cast<GeometryNode*>(Node())); }
// Without this a copy would keep kNoStyleId and leave the node with its old style. A packet of
// another type has no id to give, so the one here stays.
void GsItemChangePacket::Copy(const ChangePacket& other) {
    ItemChangePacket::Copy(other);
    if (const auto* same = dynamic_cast<const GsItemChangePacket*>(&other))
        styleId = same->styleId;
}

// Works as for items, except that only Realized is cleared; EffectReady is left alone on a curve.
bool GsCurveChangePacket::UpdateNode() {
    ALineNode<double>* node = LineNode();
    const bool hasId = node && styleId < kStyleIdEnd;
    if (hasId) {
        node->StyleID(styleId);
        node->mFlags &= ~uint32_t(Realized);
    }
    // Here, too, the library's part runs first, so that an id can't keep it from being called.
    return CurveChangePacket::UpdateNode() || hasId;
}
// Null or a packet of another type fails the cast, and then only the library's own merging takes
// place.
IChangePacket* GsCurveChangePacket::MergeChanges(IChangePacket* other) {
    if (const auto* later = dynamic_cast<GsCurveChangePacket*>(other); later && later->styleId < kStyleIdEnd) {
        mFlags |= EffectOrStyleId;
        styleId = later->styleId;
    }
    return CurveChangePacket::MergeChanges(other);
}
ChangePacket* GsCurveChangePacket::New() const { return new GsCurveChangePacket(LineNode()); }
// The id has to be carried over by hand, as the library's Copy knows nothing of it.
void GsCurveChangePacket::Copy(const ChangePacket& other) {
    CurveChangePacket::Copy(other);
    if (const auto* same = dynamic_cast<const GsCurveChangePacket*>(&other))
        styleId = same->styleId;
}
