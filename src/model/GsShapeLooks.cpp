/*
 * Works out how entities with the same attributes look and sorts those looks into kinds that can
 * share a mesh. A caller asks find first, which also drops everything once the state around the
 * block has changed; on null it puts the attributes in force and calls add. That computes colour,
 * pen or effect for the kind of shapes and gives the look a number through kindOf, unless it has
 * to stay alone. The looks live in two maps, and m_kinds points into both, so the three are
 * emptied together.
 */
#include "model/GsShapeLooks.h"

#include "model/attributes/GsLayerNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsPrimitiveNodes.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/GsViewState.h"

#include <algorithm>

namespace {

/// Layers that are off hide what has their number; a mesh of several entities has none.
bool isShown(const GsAttributeBundle& bundle) {
    const GsNode* layer = bundle.common().layer.value;
    return (bundle.common().layerState & GsAttributeBundle::kShown) &&
           !(layer && layer->hasFlag(GsLayerNode::kFiltered));
}

/// What a mesh can show in many colours and with many pens, and hide in part.
bool mayDiffer(const GsDrawable& attribute) {
    switch (attribute.drawableType()) {
    case GsDrawableType::ColorAttribute:
    case GsDrawableType::Transparency:
    case GsDrawableType::LayerNode:
    case GsDrawableType::LineWeight:
    case GsDrawableType::LinetypeNode:
    case GsDrawableType::LinetypeScale:
    case GsDrawableType::ClosedLoop:
    case GsDrawableType::LinetypeGeneration:
    case GsDrawableType::ElaborateLinetypeWithVYR:
        return true;
    default:
        return false;
    }
}

/// Whether entities say the same about the rest: what they take from elsewhere may differ in the next place.
bool isRestEqual(const GsAttributeContainer* a, const GsAttributeContainer* b) {
    // Steps over the attributes that may differ and moves the caller's index past the child it
    // returns. A null container acts like an empty one.
    const auto next = [](const GsAttributeContainer* attributes, size_t& i) -> const GsDrawable* {
        while (attributes && i < attributes->childCount())
            if (const GsDrawable* child = attributes->childAt(i++); child && !mayDiffer(*child))
                return child;
        return nullptr;
    };
    // Compares what is left in order, so differing attributes may stand anywhere: colour, A, B
    // equals A, line weight, B, while A, B doesn't equal A alone.
    for (size_t i = 0, j = 0;;) {
        const GsDrawable *first = next(a, i), *second = next(b, j);
        // Both null means that both lists ended together. If only one has ended, the pointers
        // differ and the answer is false.
        if (!first || !second)
            return first == second;
        if (!first->isEqual(second))
            return false;
    }
}

template <typename Part>
bool isSame(const Part& a, const Part& b) {
    // Comparing addresses first spares the comparison by value when both states share the part.
    return &a == &b || a == b;
}

bool isRestEqual(const GsAttributeState& a, const GsAttributeState& b) {
    // The copy takes over from the other state all that may differ, so that == tests only the
    // rest. A member added to CommonAttributes keeps entities apart until it is listed here.
    GsAttributeBundle::CommonAttributes common = a.bundle.common();
    const GsAttributeBundle::CommonAttributes& other = b.bundle.common();
    common.color = other.color;
    common.colorByLayer = other.colorByLayer;
    common.colorMethod = other.colorMethod;
    common.transparency = other.transparency;
    common.byLayerColor = other.byLayerColor;
    common.byLayerTransparency = other.byLayerTransparency;
    common.lineWeight = other.lineWeight;
    common.byLayerLineWeight = other.byLayerLineWeight;
    common.linetypeScale = other.linetypeScale;
    common.layer = other.layer;
    common.layerId = other.layerId;
    common.layerState = other.layerState;
    common.layerLocked = other.layerLocked;
    common.entityLocked = other.entityLocked;
    common.elaborateLinetype = other.elaborateLinetype;
    return common == other && isSame(a.bundle.lessCommon(), b.bundle.lessCommon()) &&
           isSame(a.bundle.uncommon(), b.bundle.uncommon());
}

} // namespace

GsShapeLooks::Looks& GsShapeLooks::looksIn(GsViewState& view) {
    return view.traits().bundle().common().dimming & GsAttributeBundle::kDimmed ? m_dimmedLooks : m_looks;
}

const GsShapeLooks::Look* GsShapeLooks::find(const GsAttributeContainer* attributes, GsViewState& view) {
    const GsAttributeState& around = view.traits().records().belowTop();
    // The looks were computed on top of the block's state and are worthless under another.
    // Clearing them ends the life of each Look handed out before, and numbering of kinds starts at
    // 0 again.
    if (!m_around || !around.isUnchangedFrom(*m_around)) {
        m_looks.clear();
        m_dimmedLooks.clear();
        m_kinds.clear();
        m_around = around;
    }
    const auto& looks = looksIn(view);
    const auto found = looks.find(attributes);
    return found == looks.end() ? nullptr : &found->second;
}

const GsShapeLooks::Look& GsShapeLooks::add(GsAttributeContainer* attributes, GsViewState& view) {
    GsAttributeContext context(view);
    // References to elements of an unordered_map survive later insertions, which lets m_kinds and
    // callers keep the address of a look.
    Look& look = looksIn(view)[attributes];
    // Holding the container keeps it alive, so its address, which is the key, can't come to stand
    // for another one.
    look.attributes = attributes;
    const GsAttributeBundle& bundle = view.traits().bundle();
    look.state = view.traits().top();
    if (m_shapes == GsShapeKind::kPoints) {
        context.setAreas(GsAttributeContext::kLines);
        look.look.color = packColor(context.entityColor(), context.opacity());
        // Points that are see-through get no effect, and so end up as kAlone below.
        if (context.opacity() == 1)
            look.effect = acquireVertexColorSolidEffect(context, 0, kVertexColors, context.usesDrawOrderZ());
    } else if (m_shapes != GsShapeKind::kLines) {
        look.look.color = packColor(context.faceColor(), context.shadedOpacity());
        look.effect = acquireSharedFaceEffect(nodeBuilderContext(view), context, m_shapes, kVertexColors);
    } else {
        // Alpha is scaled from 0 to 255 down to 0 to 1: 51 gives 0.2.
        look.look.color = packColor(lineColor(context), float(bundle.common().transparency.value.alpha()) / 255);
        look.look.pen = context.linePen();
        look.isPlain = !context.hasEdgeModifiers() && !context.hasLinePattern();
    }
    look.look.isShown = isShown(bundle);
    // The hidden parts of a line are drawn once more, in a look of their own.
    const bool isAlone =
        m_shapes == GsShapeKind::kLines ? waitsForHostsDashes(view) || context.showsHiddenEdges() : !look.effect;
    // Looks that stay alone don't enter m_kinds, so no later look is matched with them.
    look.kind = isAlone ? kAlone : kindOf(look);
    return look;
}

uint32_t GsShapeLooks::kindOf(const Look& look) {
    // See-through things are drawn after all others.
    const auto covers = [](const Look& look) { return look.look.color >> 24 == 255; };
    // Plain looks may differ in colour as long as both are opaque or both aren't: alpha 255 goes
    // with 255, and 128 with 64, but 255 not with 128. Those that aren't plain must agree in the
    // whole look, colour and pen included.
    const auto known = std::ranges::find_if(m_kinds, [&](const Look* kind) {
        return covers(*kind) == covers(look) && kind->isPlain == look.isPlain &&
               (look.isPlain || kind->look == look.look) && kind->effect == look.effect &&
               isRestEqual(kind->attributes.get(), look.attributes.get()) && isRestEqual(kind->state, look.state);
    });
    // The number is the position in m_kinds. If none matches, it equals the size, which is where
    // the new look is put: with three kinds known, the next gets 3.
    const auto kind = uint32_t(known - m_kinds.begin());
    if (known == m_kinds.end())
        m_kinds.push_back(&look);
    return kind;
}
