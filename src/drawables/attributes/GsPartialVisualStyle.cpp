/*
 * Overrides single properties of the visual style in force. setProperty keeps one node for a kind
 * in a sorted list; draw copies the current style, lets applyTo run the nodes over the copy and
 * puts the result back into the traits. Values travel as variants, and the alternative a variant
 * holds serves as its type check.
 */
#include "drawables/attributes/GsPartialVisualStyle.h"

#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "styles/GsVisualStyleProps.h"

#include <algorithm>
#include <cmath>

namespace {

using Props = GsVisualStyleProps;
using Value = GsPartialVisualStyle::Value;

// Gives a property's present value in the alternative that apply expects for it. The enums are
// turned into uint32_t for that reason, and setting them uses the same alternative.
Value currentValue(const Props::MiscData& misc, GsPartialVisualStyle::Kind kind) {
    switch (kind) {
    case GsPartialVisualStyle::kFacetEdgeStyle:
        return uint32_t(misc.facetEdgeStyle);
    case GsPartialVisualStyle::kJitterAmount:
        return uint32_t(misc.jitterAmount);
    case GsPartialVisualStyle::kProp14Bit1:
        return misc.prop14Bit1On;
    case GsPartialVisualStyle::kProp18Value:
        return misc.prop18Value;
    case GsPartialVisualStyle::kProp14Bit8:
        return misc.prop14Bit8On;
    case GsPartialVisualStyle::kProp15SecondColor:
        return misc.prop15SecondColor;
    case GsPartialVisualStyle::kProp26Value:
        return misc.prop26Value;
    case GsPartialVisualStyle::kWiggleAmount:
        return uint32_t(misc.wiggleAmount);
    }
    // For a kind not listed this is uint32_t 0, the first alternative; apply then finds no case
    // and changes nothing.
    return {};
}

void apply(Props& style, GsPartialVisualStyle::Kind kind, const Value& value) {
    // The style stays as it is when a value isn't of the property's type.
    if (value.index() != currentValue(style.misc(), kind).index())
        return;
    // get_if gives null for another alternative, so the dereferences below rely on the type check
    // above.
    switch (kind) {
    case GsPartialVisualStyle::kFacetEdgeStyle:
        return style.setFacetEdgeStyle(Props::FacetEdgeStyle(*std::get_if<uint32_t>(&value)));
    case GsPartialVisualStyle::kJitterAmount:
        return style.setJitterAmount(Props::JitterAmount(*std::get_if<uint32_t>(&value)));
    case GsPartialVisualStyle::kProp14Bit1:
        return style.setProp14Bit1On(*std::get_if<bool>(&value));
    case GsPartialVisualStyle::kProp18Value:
        return style.setProp18Value(*std::get_if<uint16_t>(&value));
    case GsPartialVisualStyle::kProp14Bit8:
        return style.setProp14Bit8On(*std::get_if<bool>(&value));
    case GsPartialVisualStyle::kProp15SecondColor:
        return style.setProp15SecondColor(*std::get_if<GsColorValue>(&value));
    case GsPartialVisualStyle::kProp26Value:
        return style.setProp26Value(*std::get_if<double>(&value));
    case GsPartialVisualStyle::kWiggleAmount:
        return style.setWiggleAmount(Props::WiggleAmount(*std::get_if<uint32_t>(&value)));
    }
}

} // namespace

bool GsPartialVisualStyle::Node::operator==(const Node& other) const {
    if (kind != other.kind || combine != other.combine)
        return false;
    const double *own = std::get_if<double>(&value), *others = std::get_if<double>(&other.value);
    // Doubles count as equal up to 1e-9 apart, so 0.5 and 0.5000000001 match; other values must be
    // exactly equal.
    return own && others ? std::abs(*own - *others) <= 1e-9 : value == other.value;
}

void GsPartialVisualStyle::setProperty(Kind kind, const Value& value, Combine combine) {
    // Finds the node of this kind or the place that keeps the order. With kinds 6, 3, 1, setting 4
    // stops at 3 and inserts before it, giving 6, 4, 3, 1; setting 3 replaces that node.
    const auto place =
        std::find_if(m_nodes.begin(), m_nodes.end(), [&](const Node& node) { return node.kind <= kind; });
    if (place != m_nodes.end() && place->kind == kind)
        *place = {kind, value, combine};
    else
        m_nodes.insert(place, {kind, value, combine});
}

// A combine function sees the value the style has at that moment. If it returns another type than
// the property's, apply drops the result.
void GsPartialVisualStyle::applyTo(GsVisualStyleProps& style) const {
    for (const Node& node : m_nodes)
        apply(style, node.kind,
              node.combine ? node.combine(node.value, currentValue(style.misc(), node.kind)) : node.value);
}

void GsPartialVisualStyle::draw(GsViewState& view) {
    GsVisualStyleProps style = view.traits().bundle().uncommon().attributeStyle.value;
    applyTo(style);
    GsAttributeBundle::UncommonAttributes& uncommon = view.traits().bundle().uncommonAttributesForWrite();
    // The result depends on the style found in the slot as well as on this node, so it takes the
    // newer stamp: 12 in the slot and 8 here give 12.
    updateVisualStyleSlot(uncommon.attributeStyle, style,
                          std::max(uncommon.attributeStyle.stamp, view.traits().nodeStamp()));
}

bool GsPartialVisualStyle::isEqual(const GsDrawable* other) const {
    if (this == other)
        return true;
    if (!other || other->drawableType() != drawableType() || m_nodes.empty())
        return false;
    // Comparing in sequence is enough, since the fixed order by kind makes the order of the
    // setProperty calls irrelevant.
    return m_nodes == static_cast<const GsPartialVisualStyle*>(other)->m_nodes;
}
