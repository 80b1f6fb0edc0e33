/*
 * Numbers the visual styles that differ from the view's own and marks render nodes with these
 * numbers. computeNodeStyleId finds the number a node should change to, setNodeStyleId stores it,
 * and assignStyleId manages the view's table and sends changes for database objects to the draw
 * thread. A map of objects and their last styles, shared by all views, shows which numbers can be
 * given to another style.
 */
#include "rendernodes/styles/GsNodeStyleId.h"

#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxDbObject.h"
#include "render/scene/APrimitiveNode.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

using namespace VYR::Graphics;

namespace {

constexpr uint32_t kDatabaseObjects = ZxGsModel::kMain, kTransients = ZxGsModel::kSprite;
constexpr size_t kMaxStyles = 7;

/// The style that each object with one of its own was last drawn with.
std::map<uint64_t, GsVisualStyleEx>& objectStyles() {
    static std::map<uint64_t, GsVisualStyleEx> styles;
    return styles;
}

// Nodes of other classes count as 0, the view's own style.
uint8_t styleIdOf(ARenderNode& node) {
    if (const auto* geometry = dynamic_cast<const GeometryNode*>(&node))
        return geometry->StyleID();
    const auto* primitive = dynamic_cast<const APrimitiveNode*>(&node);
    return primitive ? primitive->StyleID() : 0;
}

void postStyles(GsViewState& view) {
    if (GsDrawThread* thread = GsGlobals::get().drawThread; thread && view.drawView())
        thread->updateStyleIdMaptoPane(view.drawView(), view.styleIds(kDatabaseObjects), kDatabaseObjects);
}

uint8_t wantedStyleId(GsViewState& view, const GsNode& node) {
    const GsTraitsStack& traits = view.traits();
    const GsVisualStyleEx& style = traits.bundle().uncommon().extendedStyle().value;
    const bool isObject = node.hasFlag(GsNodeFlag::kHeldById);
    const uint32_t kind = view.walk().renderType;
    if (kind == kDatabaseObjects && isObject) {
        // The first record of the traits stack supplies the view's style to compare with.
        const GsVisualStyleEx& viewStyle = traits.records()[0].bundle.uncommon().extendedStyle().value;
        if (style.isEqual(viewStyle) || !node.isInWorkingDatabase())
            return 0;
        // Recorded before a number is sought: this replaces the object's former style, whose
        // number may thereby become free for the new one.
        objectStyles()[node.objectId().value()] = style;
        return assignStyleId(view, style, kind);
    }
    return kind == kTransients && !isObject ? assignStyleId(view, style, kind) : 0;
}

} // namespace

std::optional<uint8_t> computeNodeStyleId(GsAttributeContext& context, ARenderNode* node) {
    // Noted ahead of the early returns, so the read is on record even when no number results.
    context.noteRead(GsTraitsStack::kVisualStyle);
    GsViewState& view = context.drawContext();
    GsDrawable* drawn = view.traits().top().currentDrawable;
    if (!node || !drawn || !drawn->isKindOf(GsDrawableType::Node))
        return std::nullopt;
    const uint8_t wanted = wantedStyleId(view, static_cast<const GsNode&>(*drawn));
    // An empty result means that nothing has to change, whereas 0 is a real answer that puts the
    // node back to the view's style.
    return wanted == styleIdOf(*node) ? std::nullopt : std::optional(wanted);
}

void setNodeStyleId(ARenderNode& node, GsAttributeContext& context) {
    const std::optional<uint8_t> id = computeNodeStyleId(context, &node);
    if (!id)
        return;
    if (auto* geometry = dynamic_cast<GeometryNode*>(&node))
        geometry->StyleID(*id);
    else if (auto* primitive = dynamic_cast<APrimitiveNode*>(&node))
        primitive->StyleID(*id);
}

uint8_t assignStyleId(GsViewState& view, const GsVisualStyleEx& style, uint32_t kind) {
    GsViewState::StyleIds& styles = view.styleIds(kind);
    for (const auto& [id, known] : styles)
        if (known.isEqual(style))
            return id;
    // Styles of other kinds get a number only if they have an effect flag outside kAnyEffect.
    if (kind != kDatabaseObjects && !(style.scene().effectFlags & ~uint32_t(GsVisualStyleEx::kAnyEffect)))
        return 0;
    // Entries are overwritten below but not removed, so the size plus one is free: the first style
    // gets 1, the seventh 7.
    if (styles.size() < kMaxStyles) {
        const uint8_t id = uint8_t(styles.size() + 1);
        styles[id] = style;
        if (kind == kDatabaseObjects)
            postStyles(view);
        return id;
    }
    if (kind == kDatabaseObjects) {
        // Erased objects are dropped first, or their styles would still count as used.
        std::erase_if(objectStyles(), [](const auto& item) {
            const ZxDbObjectId id(item.first);
            return !id.isValid() || id.isEffectivelyErased();
        });
        for (auto& [id, known] : styles) {
            const bool used = std::ranges::any_of(
                objectStyles(), [&known = known](const auto& item) { return item.second.isEqual(known); });
            if (used)
                continue;
            // Takes over the number of a style that no recorded object uses, and posts the table
            // again so that the draw thread learns its new meaning.
            known = style;
            postStyles(view);
            return id;
        }
    }
    // No number is left: the walk is told, and the object falls back to the view's style.
    view.walk().tooManyStyles = true;
    return 0;
}
