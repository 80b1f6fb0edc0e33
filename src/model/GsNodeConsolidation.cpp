#include "model/GsNodeConsolidation.h"

#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "model/GsStdGenericNode.h"
#include "older/KV_Segment_Set.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <utility>

namespace {

/// One entity that changes has them all drawn anew.
constexpr size_t kMostEntities = 256;
constexpr size_t kMostPoints = 16384;

/// What the state of a node says of its looks, without what changes in the course of a walk.
std::pair<uint32_t, uint32_t> looksOf(const GsNode& node) {
    constexpr uint32_t passing = GsNodeFlag::kValid | GsNodeFlag::kOpen | GsNodeFlag::kRegenerating;
    constexpr uint32_t passing2 = GsNodeFlag2::kDrawing | GsNodeFlag2::kBoundsStale | GsNodeFlag2::kKeepOpen;
    return {node.flags() & ~passing, node.flags2() & ~passing2};
}

bool doMeet(const GsBounds& a, const GsBounds& b) {
    constexpr double kRounded = 1e-6;
    for (size_t axis = 0; axis < 3; ++axis) {
        const double near = (a.max[axis] - a.min[axis]) * kRounded;
        if (a.min[axis] > b.max[axis] + near || a.max[axis] < b.min[axis] - near)
            return false;
    }
    return true;
}

const GsGeometry& linesOf(const GsStdGenericNode& node) { return static_cast<const GsGeometry&>(*node.children()); }

} // namespace

bool isBlock(const GsNode* node) {
    return node && node->isKindOf(GsDrawableType::StdGenericNode) && !node->hasFlag(GsNodeFlag::kNotBlockDefinition);
}

bool canConsolidate(const GsStdGenericNode& node, GsViewState& view) {
    const GsViewWalk& walk = view.walk();
    const TraitsStateRecord& traits = view.traits().top();
    if (!walk.siblings || !walk.model || walk.model != view.mainModel() ||
        walk.model->renderType() != GsSceneModel::kMain || traits.instanceMap || !traits.attachAtOnce ||
        !node.hasFlag(GsNodeFlag::kHeldById))
        return false;
    const GsNodeInstance* above = view.traits().instanceAboveNew(node);
    if (!above) {
        const GsNodeInstance* instance = view.traits().currentInstance();
        if (!instance || instance->node() != &node || instance->firstLeaf() || !node.hasOneInstance())
            return false;
        above = instance->parent();
    }
    return above && isBlock(above->node());
}

bool GsNodeConsolidation::add(GsStdGenericNode& node, GsViewState& view, bool areFit) {
    constexpr uint32_t drawsMore =
        GsNodeFlag::kHasViewportDraw | GsNodeFlag::kRegenEveryDraw | GsNodeFlag::kUsesNesting;
    if (m_isDrawing || !node.hasFlag(GsNodeFlag::kSingleChild) || node.hasFlag(drawsMore))
        return false;
    if (!areFit && (!canConsolidate(node, view) || !node.children()->isKindOf(GsDrawableType::Geometry) ||
                    !canMergeLines(linesOf(node))))
        return false;
    if (hasOwnDashes(view))
        return false;
    if (m_entities.empty()) {
        m_kind = kindOf(node, view);
        if (m_kind == GsShapeLooks::kAlone)
            return false;
    } else {
        const GsStdGenericNode& first = *m_entities.front();
        if (!first.isValid() || !first.children() || looksOf(first) != looksOf(node) ||
            !fitTogether(linesOf(first), linesOf(node), node.boundsOfResults()) ||
            (doDashesRunOn(linesOf(first)) != doDashesRunOn(linesOf(node)) && hasDashes(view.traits().top())) ||
            (m_entities.back()->worldResults() != node.worldResults() && kindOf(node, view) != m_kind))
            return false;
    }
    if (shapeKindOf(linesOf(node)) == GsShapeKind::kBodies) {
        // Where the faces of two lie on each other the later one shows, which one mesh can't tell apart.
        const GsBounds box = node.boundsOfResults();
        if (std::ranges::any_of(m_bodies, [&](const GsBounds& other) { return doMeet(box, other); }))
            return false;
        m_bodies.push_back(box);
    }
    m_entities.emplace_back(&node);
    m_points += size_t(pointsOfLines(linesOf(node))->point_count());
    if (GsNodeInstance* above = view.traits().instanceAboveNew(node)) {
        if (m_entities.size() > 1)
            view.traits().leaveNewChildOut(); // the first one's shows it
        static_cast<GsStdGenericNode*>(above->node())->outdateBounds();
    }
    return true;
}

uint32_t GsNodeConsolidation::kindOf(const GsStdGenericNode& node, GsViewState& view) {
    GsShapeLooks& looks = looksFor(linesOf(node));
    const GsShapeLooks::Look* known = looks.find(node.worldResults(), view);
    return known ? known->kind : looks.add(node.worldResults(), view).kind;
}

void GsNodeConsolidation::drew(GsStdGenericNode& node, GsViewState& view) {
    if (m_entities.empty())
        return;
    if (m_entities.back() != &node) {
        finish(view);
        return;
    }
    if (m_entities.size() > 1 && node.hasInstances())
        node.releaseInstances();
    if (m_entities.size() == kMostEntities || m_points >= kMostPoints)
        finish(view);
}

void GsNodeConsolidation::drawGathered(GsViewState& view) {
    std::vector<GsMergedShapes::Part> parts;
    auto entities = std::exchange(m_entities, {});
    m_points = 0;
    m_bodies.clear();
    parts.reserve(entities.size());
    for (const GsPtr<GsStdGenericNode>& entity : entities)
        if (entity->isValid() && entity->hasFlag(GsNodeFlag::kSingleChild)) // others have changed again
            parts.push_back({static_cast<GsGeometry*>(entity->children()), entity.get()});
    if (parts.empty())
        return;
    auto& first = static_cast<GsStdGenericNode&>(*parts.front().entity);
    GsStdGenericNode::mergeLines(std::move(parts));
    m_isDrawing = true;
    first.drawInPlaceOf(view);
    m_isDrawing = false;
    entities.clear();
    if (m_entities.empty())
        m_entities.swap(entities); // with room for the next ones
}
