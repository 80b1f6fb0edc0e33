/*
 * Turns a host visual style into one of two forms and puts it into force when drawn. A style that
 * sets every required property is kept whole in m_style; any other is kept as a list of changes in
 * m_changes, to be laid over the style below. A non-null m_changes is what tells the two apart, so
 * both members must be updated together. The style of the current viewport, if there is one, is
 * drawn in place of the node that was asked for.
 */
#include "model/attributes/GsVisualStyleNode.h"

#include "common/GsDiagnosticSwitches.h"
#include "drawables/attributes/GsZxGiVisualStyleWrapper.h"
#include "model/GsModel.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

using Bundle = GsAttributeBundle;

const GsPtr<GsNode>& GsVisualStyleNode::defaultNode() {
    // Made at the first call and shared from then on. It has a null id and no host object to read,
    // so it is marked valid by hand.
    static const GsPtr<GsNode> node = [] {
        GsPtr<GsNode> made(new GsVisualStyleNode(ZxDbObjectId()));
        made->setValid();
        return made;
    }();
    return node;
}

GsPtr<GsVisualStyleNode> getOrCreateVisualStyleNode(GsModel& model, ZxDbObjectId id) {
    const GsPtr<GsNode> node =
        findOrCreateNodeFor(&model, id, [id](ZxGiDrawable&) { return GsPtr<GsNode>(new GsVisualStyleNode(id)); });
    // The type is tested before the cast, as the id can belong to an object of another kind; the
    // caller then gets null.
    return node && node->drawableType() == GsDrawableType::VisualStyleNode
               ? GsPtr<GsVisualStyleNode>(static_cast<GsVisualStyleNode*>(node.get()))
               : nullptr;
}

void GsVisualStyleNode::accept(GsVisitor& visitor) { visitor.visitVisualStyleNode(*this); }

void GsVisualStyleNode::invalidateSelf(uint32_t) {
    if (drawableWord() == 0)
        return;
    markInvalid();
    // Without changes the node counts as whole again, so m_style must go back to its initial
    // values as well.
    m_changes = nullptr;
    m_style.reset();
    m_style.ex.assign(GsVisualStyleEx());
}

void GsVisualStyleNode::takeStyle(const ZxGiVisualStyle& style) {
    const auto isSet = [&](int property) {
        return property == ZxGiVisualStyle::kOverrideColor || property == ZxGiVisualStyle::kOverrideTransparency ||
               style.operation(property) == ZxGiVisualStyle::kSet; // the first two are always optional
    };
    bool isWhole = true;
    // One property that is unset, or has an operation other than kSet, is enough to make the style
    // partial.
    for (int property = 0; property < ZxGiVisualStyle::kPropertyCount; ++property)
        isWhole = isWhole && isSet(property);
    if (isWhole) {
        m_changes = nullptr;
        m_style.setFromVisualStyle(style);
        m_style.ex.setFromVisualStyle(style);
        return;
    }
    // Clears what an earlier whole style left, since from here on only m_changes describes this
    // one.
    m_style.reset();
    m_style.ex.assign(GsVisualStyleEx());
    m_changes = new GsVisualStyleAttribute;
    // The operation is stored with the value, because applying a change depends on both. Unset
    // properties are left out, so the style below shows through.
    for (int property = 0; property < ZxGiVisualStyle::kPropertyCount; ++property)
        if (const int operation = style.operation(property); operation != ZxGiVisualStyle::kNotSet)
            m_changes->setProperty(uint32_t(property), uint32_t(operation), style.trait(property));
}

GsVisualStyle GsVisualStyleNode::on(const GsVisualStyle& below) const {
    // Works on a copy: neither the style below nor this node changes. A whole style ignores what
    // is below it.
    GsVisualStyle style = isPartial() ? below : m_style;
    if (isPartial())
        m_changes->applyTo(style, style.ex);
    return style;
}

bool GsVisualStyleNode::regenerate(GsViewState& view) {
    GsRegenStream stream;
    if (!drawObjectNow(*this, view, GsCaptureJob::kVisualStyle, stream))
        return false;
    takeStyle(stream.described<GsZxGiVisualStyleWrapper>()->style());
    setValid();
    touch();
    return true;
}

void GsVisualStyleNode::draw(GsViewState& view) {
    // Must be read before drawing, which replaces the current style.
    const bool showedMaterials = view.currentStyleRecord().misc().prop25Mode != 0;
    GsDrawable* viewportStyle = view.traits().bundle().uncommon().viewportVisualStyle.get();
    // The qualified call runs the base class's draw directly. A virtual call would enter this
    // override again for the other node and could draw the material twice.
    if (viewportStyle && viewportStyle != this && viewportStyle->drawableType() == GsDrawableType::VisualStyleNode)
        static_cast<GsVisualStyleNode*>(viewportStyle)->GsAttributeNode::draw(view);
    else
        GsAttributeNode::draw(view);
    if (showedMaterials)
        return;
    // The style before showed no materials and left the one in force unread.
    GsDrawable* material = view.traits().bundle().common().material.value;
    if (material && material->isKindOf(GsDrawableType::MaterialNode))
        material->draw(view);
}

void GsVisualStyleNode::applyToView(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    Bundle& bundle = traits.bundle();
    bundle.setCommon(&Bundle::CommonAttributes::visualStyleNode, this, changeStamp());
    // A partial style draws its changes and is done; the steps below apply to whole styles only.
    if (m_changes) {
        m_changes->draw(view);
        return;
    }
    // Colours by layer or by block mean those of what is being drawn now.
    const auto resolved = [&view](const GsColorValue& color) {
        if (color.kind == GsColorValue::kTrueColor || color.kind == GsColorValue::kNone)
            return color;
        // The packed colour has its highest byte on top: 0xFF102030 is passed on as 0x10, 0x20,
        // 0x30 and then 0xFF.
        const uint32_t rgba = resolveColor(view, color);
        return GsColorValue::trueColor(uint8_t(rgba >> 16), uint8_t(rgba >> 8), uint8_t(rgba), uint8_t(rgba >> 24));
    };
    m_style.setProp6Color(resolved(m_style.misc().prop6Color));
    m_style.ex.setProp41Color(resolved(m_style.ex.globalEffect().prop41Color));
    m_style.ex.setProp44Color(resolved(m_style.ex.globalEffect().prop44Color));
    // A null id marks a node without a host object, such as the default one. It takes both parts
    // of the style from the bundle instead of from m_style.
    const bool isViews = objectId().isNull();
    const GsVisualStyleProps props = isViews ? bundle.uncommon().thirdStyle.value : m_style;
    traits.applyVisualStyle(props, view.visualStyleStamp());
    const GsVisualStyleEx& ex = isViews ? bundle.uncommon().extendedStyles[2].value : m_style.ex;
    // Writes only when the extended style really differs. The larger of the two stamps is kept, so
    // the stamp in the slot doesn't go backwards when this node is older than what it replaces.
    if (!diagnosticSwitches.keepsScreenEffects && !bundle.uncommon().extendedStyles[0].value.isEqual(ex))
        bundle.uncommonAttributesForWrite().extendedStyles[0] = {
            GsVisualStyleEx(ex), std::max(changeStamp(), bundle.uncommon().extendedStyles[0].stamp)};
}
