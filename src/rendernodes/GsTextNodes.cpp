// Texts: their render nodes, and the change packets that bring existing ones up to date.

#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/GsTextDrawable.h"
#include "render/device/IRenderEffect.h"
#include "render/text/SingleTextNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeChangePackets.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsPrimitiveNodes.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsNodeStyleId.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "rendernodes/updateInPlace.h"
#include "scene/GsInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

using namespace VYR::Graphics;
using VYR::Text::ATextNode;
using VYR::Text::SingleTextNode;

namespace {

/// Texts lie on paper: they neither throw shadows nor catch any.
constexpr uint32_t kTextFlags = kNodeNoShadow1 | kNodeNoShadow2;

// Node builder and change packet both take the colour from here, so a text updated in place ends
// up coloured like a newly built one. Alpha is fixed at 1.
VYR::Objects::float4 textColor(GsAttributeContext& context) {
    const GsRgb color = context.followed(&GsAttributeContext::faceColor); // what the attachments say goes first
    return {color[0], color[1], color[2], 1};
}

/// Null: the render library's own, in one colour.
GsEffect textEffect(GsNodeBuilderContext& builder, GsAttributeContext& context) {
    return context.materialAsset() ? acquireStockEffect(builder, context, kNoVertexColors, false) : GsEffect();
}

// Collects the text flags while it sets up the parts they speak of, and hands them over in one go
// near the end. An attribute that is used here and can change later has to go into
// makeTextChangePacket as well, or updated nodes keep the old value.
AutoPtr<SingleTextNode> createTextNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                       const GsTextDrawable& drawable) {
    AutoPtr<SingleTextNode> node = new SingleTextNode;
    uint32_t flags = 0x4004C;
    if (context.fontKerningDisplay())
        flags |= ATextNode::Kerning;
    // The flag, the attachment and the callback belong together and are set only when there is an
    // effect. Without one the node keeps the library's.
    if (const GsEffect effect = textEffect(builder, context)) {
        flags |= ATextNode::OwnEffect;
        node->SetRefCountedAttachment(VYR::Text::strTextEffectInstance, effect.Get());
        node->EffectCallback(takeTextEffectInstance);
    }
    node->TextData(drawable.text().c_str());
    VYR::Text::TextStyle style = drawable.style();
    // Written over a local copy of the drawable's style, so the colour from the attributes wins.
    style.Color = textColor(context);
    style.ColorSet = 1;
    node->UseDrawOrderZ(context.usesDrawOrderZ());
    node->DefaultTextStyle(style);
    node->WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    // Null or empty starts leave the flag GlyphsPlaced off, and no positions are set.
    if (const std::vector<float>* starts = drawable.starts(); starts && !starts->empty()) {
        VYR::Objects::_ArrayList<float, VYR::Objects::NoLifetime<float>> positions;
        for (const float start : *starts)
            positions.Append(start);
        flags |= ATextNode::GlyphsPlaced;
        node->SetGlyphPositions(positions);
    }
    node->SetTextFlags(flags, true);
    node->mFlags |= computeRenderFlags(context, true) | kTextFlags | KeepApart;
    applyRasterizerStateOverride(builder, *node, context, false);
    setLayerIdAttachment(*node, context.layerId());
    setNodeStyleId(*node, context);
    applyClippingStyleGraph(*node, context);
    return node;
}

// The counterpart of createTextNode for a node that exists already. It carries what comes from the
// attributes; the string, the text style and the glyph positions are not put in here.
GsPtr<GsTextNodeChangePacket> makeTextChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                   SingleTextNode* node, ARenderNode* owner, bool isMoved) {
    const GsPtr<GsTextNodeChangePacket> packet(
        new GsTextNodeChangePacket(node, owner, isMoved, localeStrategyOf(context)));
    packet->textColor = textColor(context);
    packet->effect = textEffect(builder, context);
    packet->effectResolver = takeTextEffectInstance;
    packet->usesDrawOrderZ = context.usesDrawOrderZ();
    packet->fontKerning = context.fontKerningDisplay();
    applyRasterizerStateOverride(builder, packet->attachments, context, false);
    fillChangePacket(*packet, context, node);
    // Comes after fillChangePacket, so that the text flags are added to whatever flags that has
    // put there.
    packet->nodeFlags |= kTextFlags;
    return packet;
}

} // namespace

// Tries to update the existing node first and builds a new one only if that fails. The transform
// pushed here must be popped on the way out, or it would apply to what is drawn next.
void GsTextDrawable::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsSelectionWordGuard words(view, *this);
    view.pushTransform(toKvMatrix(placement()));
    {
        // The inner block ends the life of the context before the transform is popped.
        GsAttributeContext context(view);
        context.setAreas(GsAttributeContext::kLetters);
        GsNodeBuilderContext& builder = nodeBuilderContext(view);
        const auto makePacket = [&](SingleTextNode* node, ARenderNode* owner, bool isMoved) {
            return makeTextChangePacket(builder, context, node, owner, isMoved);
        };
        if (!updateInPlace<SingleTextNode>(instance, context, staleMask, makePacket)) {
            const auto node = createTextNode(builder, context, *this);
            // The reads are taken after the node is built, when the context has been asked for
            // everything the node needs.
            instance.setRenderNode(node.Get(), context.reads());
        }
    }
    view.popTransform();
}
