/*
 * Gathers neighbouring entities of a block whose shapes and looks fit together, and draws them
 * merged, in one run for each kind of shape. add decides whether a node joins, and drew must
 * follow for each node: it ends the gathering when the node isn't the one added last or a run is
 * full. drawGathered then merges the runs, draws each in place of its first entity and empties
 * them for the next round.
 */
#include "model/GsNodeConsolidation.h"

#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "model/GsNodeDrawScope.h"
#include "model/GsStdGenericNode.h"
#include "older/KV_Segment_Set.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <utility>

namespace {

/// One entity that changes has them all drawn anew.
constexpr size_t kMostEntities = 256;
// Checked by drew after a node has joined, not by add, so a run can exceed it: 16000 points and an
// entity with 1000 make 17000 before it ends.
constexpr size_t kMostPoints = 16384;

/// What the state of a node says of its looks, without what changes in the course of a walk and what is asked when the
/// host cuts its dashes.
std::pair<uint32_t, uint32_t> looksOf(const GsNode& node) {
    // A flag that isn't listed here keeps two nodes apart as soon as it differs between them.
    constexpr uint32_t passing = GsNodeFlag::kValid | GsNodeFlag::kOpen | GsNodeFlag::kRegenerating;
    constexpr uint32_t passing2 = GsNodeFlag2::kDrawing | GsNodeFlag2::kBoundsStale | GsNodeFlag2::kKeepOpen |
                                  GsNodeFlag2::kRefreshScaleDependent | GsNodeFlag2::kSuppressibleReplay;
    return {node.flags() & ~passing, node.flags2() & ~passing2};
}

// Requires a node whose children are one geometry; add tests this unless its caller vouches for
// it.
const GsGeometry& shapeOf(const GsStdGenericNode& node) { return static_cast<const GsGeometry&>(*node.children()); }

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
    // Null here means that the node may already have its instance. That must then be the current
    // and only one, still without leaves, and its parent counts as the one above.
    const GsNodeInstance* above = view.traits().instanceAboveNew(node);
    if (!above) {
        const GsNodeInstance* instance = view.traits().currentInstance();
        if (!instance || instance->node() != &node || instance->firstLeaf() || !node.hasOneInstance())
            return false;
        above = instance->parent();
    } else if (node.hasInstances()) {
        return false;
    }
    return above && isBlock(above->node());
}

// True if the node has joined a run. With areFit the caller answers for the node and its shape,
// and those tests are skipped.
bool GsNodeConsolidation::add(GsStdGenericNode& node, GsViewState& view, bool areFit) {
    constexpr uint32_t drawsMore =
        GsNodeFlag::kHasViewportDraw | GsNodeFlag::kRegenEveryDraw | GsNodeFlag::kUsesNesting;
    if (m_isDrawing || !node.hasFlag(GsNodeFlag::kSingleChild) || node.hasFlag(drawsMore))
        return false;
    if (!areFit && (!canConsolidate(node, view) || !node.children()->isKindOf(GsDrawableType::Geometry) ||
                    !canMergeShape(shapeOf(node))))
        return false;
    if (waitsForHostsDashes(view))
        return false;
    const GsGeometry& shape = shapeOf(node);
    const GsShapeKind shapeKind = shapeKindOf(shape);
    Run& run = m_runs[size_t(shapeKind)];
    // The same results as the last entity mean the same look, so the lookup below can be spared.
    const bool isFirst = run.entities.empty(),
               isLikeLast = !isFirst && run.entities.back()->worldResults() == node.worldResults();
    if (!isFirst) {
        const GsStdGenericNode& first = *run.entities.front();
        if (!first.isValid() || !first.children() || looksOf(first) != looksOf(node) ||
            isLeftUndimmed(first, view) != isLeftUndimmed(node, view) ||
            !fitTogether(shapeOf(first), shape, node.boundsOfResults()))
            return false;
    }
    // Worked on as copies, so that a node refused further down leaves these values of the run as
    // they were.
    bool isWide = run.isWide;
    double shapePoints = run.shapePoints;
    if (!isLikeLast) {
        const GsShapeLooks::Look& look = lookOf(node, view);
        if (look.kind == GsShapeLooks::kAlone || (!isFirst && look.kind != run.kind))
            return false;
        run.kind = look.kind;
        isWide = isWide || look.look.pen.width > 0;
        const GsLinetypeNode* linetype = look.look.pen.linetype;
        // Points per unit of length: 12 points at a scale of 3 give 4. Without a linetype or a
        // positive scale it is 0.
        shapePoints = linetype && look.look.pen.scale > 0 ? linetype->shapePoints() / look.look.pen.scale : 0;
    }
    const GsBounds box = node.boundsOfResults();
    // Wide lines stand with no other kind, as the looks of what is merged demand, too.
    const auto isKeptApart = [&](const Run& other) {
        return &other != &run && !other.entities.empty() && (isWide || other.isWide);
    };
    if (std::ranges::any_of(m_runs, isKeptApart) || !m_order.canJoin(shapeKind, box))
        return false;
    // Where the faces of two bodies lie on each other the later one shows, which one mesh can't tell apart.
    if (shapeKind == GsShapeKind::kBodies && m_order.doesMeet(shapeKind, box))
        return false;
    run.isWide = isWide;
    m_order.add(shapeKind, box);
    run.entities.emplace_back(&node);
    // Places are counted across all runs: kinds A, B, A give A the places 0 and 2 and B the place
    // 1, from which the drawing order is restored.
    run.places.push_back(m_count++);
    run.points += size_t(pointsOfShape(shape)->point_count());
    run.shapePoints = shapePoints;
    if (shapePoints > 0) {
        // They cost less than those of an entity, but add up where only a few of the lines are seen.
        constexpr double kShare = 1. / 2;
        // The longer side stands for the length: 100 units with 4 points each count as 100 * 4 / 2
        // = 200. The cap also keeps the conversion to size_t in range.
        const double length = std::max(box.max[0] - box.min[0], box.max[1] - box.min[1]);
        run.points += size_t(std::min(length * shapePoints * kShare, double(kMostPoints)));
    }
    m_last = &node;
    m_lastRun = &run;
    if (GsNodeInstance* above = view.traits().instanceAboveNew(node)) {
        if (!isFirst)
            view.traits().leaveNewChildOut(); // the first one's shows it
        static_cast<GsStdGenericNode*>(above->node())->outdateBounds();
    }
    return true;
}

const GsShapeLooks::Look& GsNodeConsolidation::lookOf(const GsStdGenericNode& node, GsViewState& view) {
    GsShapeLooks& looks = looksFor(shapeOf(node));
    const GsShapeLooks::Look* known = looks.find(node.worldResults(), view);
    return known ? *known : looks.add(node.worldResults(), view);
}

void GsNodeConsolidation::drew(GsStdGenericNode& node, GsViewState& view) {
    if (!m_last)
        return;
    // This node didn't join, so what was gathered before it must be finished.
    if (m_last != &node) {
        finish(view);
        return;
    }
    const Run& run = *m_lastRun;
    // From the second entity on, the instance of the first one shows them all.
    if (run.entities.size() > 1 && node.hasInstances())
        node.releaseInstances();
    if (run.entities.size() == kMostEntities || run.points >= kMostPoints)
        finish(view);
}

void GsNodeConsolidation::drawGathered(GsViewState& view) {
    std::vector<std::vector<GsMergedShapes::Part>> kinds;
    for (const Run& run : m_runs) {
        if (run.entities.empty())
            continue;
        std::vector<GsMergedShapes::Part>& parts = kinds.emplace_back();
        parts.reserve(run.entities.size());
        for (size_t i = 0; i < run.entities.size(); ++i) {
            GsStdGenericNode& entity = *run.entities[i];
            if (entity.isValid() && entity.hasFlag(GsNodeFlag::kSingleChild)) // others have changed again
                parts.push_back({static_cast<GsGeometry*>(entity.children()), &entity, 0, 0, 0, run.places[i]});
        }
        // Keeps each entry filled, which the calls of front below rely on.
        if (parts.empty())
            kinds.pop_back();
    }
    m_last = nullptr;
    // Entities join in walking order, so the front part has the lowest place of its kind.
    std::ranges::sort(kinds, {}, [](const auto& parts) { return parts.front().place; });
    // Noted before the parts are moved away into mergeShapes.
    std::vector<GsNode*> first;
    for (const auto& parts : kinds)
        first.push_back(parts.front().entity);
    if (!kinds.empty())
        GsStdGenericNode::mergeShapes(std::move(kinds));
    // Makes add refuse everything while the merged shapes are drawn, so they aren't gathered
    // again.
    m_isDrawing = true;
    for (GsNode* entity : first)
        static_cast<GsStdGenericNode*>(entity)->drawInPlaceOf(view);
    m_isDrawing = false;
    m_count = 0;
    m_order.clear();
    for (Run& run : m_runs) { // with room for the next ones
        run.entities.clear();
        run.places.clear();
        run = {std::move(run.entities), std::move(run.places), 0, 0, 0, false};
    }
}
