/*
 * Gathers plain lines that share their look, so that one node can draw many instances. Once
 * canPool agrees, an instance joins the last waiting pool or starts one with its own node as the
 * look; flushGeometryPools then sorts the instances into rows that follow each other in the scene
 * and builds a mesh for each row. Pools whose members changed are split or built anew in the same
 * call, before the waiting ones. The lists of both kinds lie in the view.
 */
#include "rendernodes/GsGeometryPools.h"

#include "common/GsDiagnosticSwitches.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "older/KV_Segment_Set.h"
#include "render/meshes/SimpleMesh.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/meshes/GsMeshConstruction.h"
#include "rendernodes/meshes/GsRecordedShapes.h"
#include "scene/GsHighlightInstancePool.h"
#include "scene/GsInstance.h"
#include "scene/GsInstancePool.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

using VYR::Graphics::GeometryNodeDouble;
using VYR::Objects::AutoPtr;

namespace {

/// Merged lines stand for those of several entities. Answers whether the function did so for all.
template <typename Function>
bool forAllLines(const GsGeometry& geometry, Function function) {
    if (geometry.drawableType() != GsDrawableType::MergedShapes)
        return function(geometry);
    // Stops at the first part for which the function answers false, so functions that must see
    // every part return true.
    return std::ranges::all_of(static_cast<const GsMergedShapes&>(geometry).parts(),
                               [&](const GsMergedShapes::Part& part) { return function(*part.shape); });
}

const GsGeometry& linesOf(const GsInstance& instance) { return static_cast<const GsGeometry&>(*instance.producer); }

// Merged shapes must have at least one part here.
const GsGeometry& firstLinesOf(const GsInstance& instance) {
    const GsGeometry& lines = linesOf(instance);
    return lines.drawableType() == GsDrawableType::MergedShapes
               ? *static_cast<const GsMergedShapes&>(lines).parts().front().shape
               : lines;
}

void add(GsGeometryPool& pool, GsInstance& instance, const GsGeometry& lines) {
    // The instance learns its index before it is added, so the current size is the right one.
    // Until the flush, places in the list must not shift; one that is given up becomes null
    // instead.
    instance.waitForPool(uint32_t(pool.instances.size()), pool.reads);
    pool.instances.push_back(&instance);
    forAllLines(lines, [&](const GsGeometry& part) {
        pool.pointCount += size_t(pointsOfShape(part)->point_count());
        return true;
    });
}

AutoPtr<GeometryNodeDouble> nodeLike(const GeometryNodeDouble& look, VYR::Devices::IRenderGeom* mesh,
                                     const VYR::Objects::double3& origin) {
    const AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
    static_cast<VYR::Objects::AAttachable&>(*node) = look;
    // The box and the realized state belong to the other node's mesh and must be worked out anew
    // for this one.
    node->mFlags |= look.mFlags & ~(VYR::Graphics::WorldBoxValid | VYR::Graphics::Realized);
    node->RenderGeometry(mesh, origin);
    node->EffectInst(look.EffectInst());
    VYR::Objects::Matrix4<double> matrix;
    // Without the origin, because the new mesh brings its own.
    if (look.WorldMatrixWithoutOrigin(matrix))
        node->WorldMatrix(matrix, nullptr);
    node->Style(look.Style());
    return node;
}

/// Draws instances that stand one behind the other.
void showTogether(GeometryNodeDouble& look, std::span<GsInstance* const> instances) {
    const auto recorded =
        std::make_shared<GsRecordedShapes>(GsRecordedShapes::kindOf(firstLinesOf(*instances.front())));
    GsBounds bounds;
    std::optional<VYR::Objects::double3> origin;
    std::vector<GsInstancePool::Entry> entries;
    uint32_t segment = 0;
    for (GsInstance* instance : instances) {
        const uint32_t first = segment;
        forAllLines(linesOf(*instance), [&](const GsGeometry& lines) {
            const uint32_t count = segmentCountOf(lines);
            recorded->add(lines, count);
            lines.addBounds(bounds);
            // The first shape's origin serves the whole mesh; rows hold shapes near enough to
            // their first one for that.
            if (!origin)
                origin = meshOrigin(pointsOfShape(lines));
            segment += count;
            return true;
        });
        // Tells which segments of the common mesh are whose: instances of 3 and 5 segments get 0
        // and 3, then 3 and 5.
        entries.push_back({instance, first, segment - first});
    }
    // Needs the bounds of all shapes, so it follows the loop.
    recorded->findPlanes(bounds);
    const AutoPtr<VYR::Devices::IRenderGeom> mesh = buildShapeMesh(recorded, *origin, bounds);
    const AutoPtr<GeometryNodeDouble> node = nodeLike(look, mesh.Get(), *origin);
    // One instance needs no pool and gets the node for itself.
    if (instances.size() == 1)
        instances.front()->standAlone(node.Get());
    else
        AutoPtr<GsInstancePool>(new GsInstancePool(&look, std::move(entries)))->enterAll(node.Get());
}

/// Picks of whole entities want to find all that an entity draws in one place.
bool isAllOfItsEntity(const GsInstance& instance) {
    return !instance.prevLeaf && !instance.nextLeaf && instance.owner == instance.resolvedOwner();
}

using Rows = std::vector<std::span<GsInstance* const>>;

/// Instances that one node can draw. What lies between two lines covers the first and is covered by the second, so they
/// can't be one; and all have to lie near enough to the first.
Rows rowsOf(std::vector<GsInstance*>& instances) {
    // Sorted in place, and the rows are views into this vector: it must outlive them and stay
    // unchanged while they are used.
    std::ranges::sort(instances, {}, &GsInstance::sceneOrder);
    const std::span<GsInstance* const> all = instances;
    Rows rows;
    size_t first = 0;
    const auto continues = [&](const GsInstance& last, GsInstance& next) {
        return last.nextInScene() == &next && isAllOfItsEntity(last) && isAllOfItsEntity(next) &&
               forAllLines(linesOf(next), [&](const GsGeometry& part) {
                   // Measured against the first of the row, not the one before, or a long row
                   // could creep away step by step.
                   return fitTogether(firstLinesOf(*all[first]), part, part.bounds());
               });
    };
    // Goes one past the end to close the last row. With five instances and a gap after the second,
    // the rows are the first two and the other three; an empty list gives none.
    for (size_t i = 1; i <= all.size(); ++i)
        if (i == all.size() || !continues(*all[i - 1], *all[i])) {
            rows.push_back(all.subspan(first, i - first));
            first = i;
        }
    return rows;
}

} // namespace

bool canPool(const GsInstance& instance, GsViewState& view, const GsGeometry& lines) {
    if (!diagnosticSwitches.linePools || (lines.drawableType() == GsDrawableType::MergedShapes &&
                                          static_cast<const GsMergedShapes&>(lines).haveManyLooks()))
        return false;
    constexpr uint32_t kStandsApart = GsInstance::kPassMapped | GsInstance::kInteractionHidden |
                                      GsInstance::kTransientSelectable | GsInstance::kNoBackPointer |
                                      GsInstance::kPoolPending;
    // Joining and starting a pool both follow the resolved owner to its parent without asking, so
    // an instance lacking either has to be refused here.
    GsNodeInstance* owner = instance.resolvedOwner();
    GsNodeInstance* parent = owner ? owner->parent() : nullptr;
    const TraitsStateRecord& traits = view.traits().top();
    return instance.worldType() == GsWorldType::Main && !instance.has(kStandsApart) && parent && parent->renderNode() &&
           traits.attachAtOnce && !traits.instanceMap && traits.bundle.lessCommon().transformMode == 1 &&
           view.walk().clipSignature() == 0 && view.walk().model == view.mainModel() &&
           !view.host().isInteractiveRenderRunning() &&
           forAllLines(lines, [](const GsGeometry& part) { return arePlainLines(part); }) && !waitsForHostsDashes(view);
}

// Call it after canPool. Just the newest pool is tried, and it must have the same parent and
// attributes that are still in force.
bool joinPool(GsInstance& instance, GsViewState& view, const GsGeometry& lines) {
    auto& waiting = view.geometryPools().waiting;
    if (waiting.empty())
        return false;
    GsGeometryPool& pool = waiting.back();
    // Tested before adding, so the last instance may take a pool beyond kFull.
    if (pool.pointCount > GsGeometryPool::kFull || pool.parent != instance.resolvedOwner()->parent() ||
        !pool.attributes.isInForce(view))
        return false;
    add(pool, instance, lines);
    return true;
}

// Call it when joinPool has refused. The node must already have the mesh of this instance, as it
// is shown unchanged if no other joins.
bool startPool(GsInstance& instance, const GsAttributeContext& context, const GsGeometry& lines,
               GeometryNodeDouble* node) {
    if (!node || !node->RenderGeometry() || node->StyleID() != 0)
        return false; // styles of single objects are counted by the object
    GsViewState& view = context.drawContext();
    view.geometryPools().waiting.push_back(
        {GsCachedAttributeContext(view), node, instance.resolvedOwner()->parent(), context.reads(), {}, 0});
    add(view.geometryPools().waiting.back(), instance, lines);
    return true;
}

void flushGeometryPools(GsViewState& view) {
    GsGeometryPools& pools = view.geometryPools();
    // First, while the former neighbours of new lines are still where they were.
    for (const AutoPtr<GsInstancePool>& pool : std::exchange(pools.changed, {})) {
        std::vector<GsInstance*> instances;
        for (const GsInstancePool::Entry& entry : pool->entries())
            if (entry.instance)
                instances.push_back(entry.instance);
        pool->keepAsItIs();
        if (instances.empty())
            continue;
        const Rows rows = rowsOf(instances);
        // Nobody left and nothing came between, so the present node still draws the right thing.
        if (pool->isComplete() && rows.size() == 1)
            continue;
        // The instances must be out of the old pool before they enter new ones.
        pool->leaveAll(view);
        for (const auto& row : rows)
            showTogether(*pool->look(), row);
    }
    for (GsGeometryPool& pool : std::exchange(pools.waiting, {})) {
        // Asked before the nulls go: a pool that had one instance from the start has a look with
        // just its mesh, while one that shrank to a single instance may hold the mesh of another
        // and must be built anew.
        const bool isAlone = pool.instances.size() == 1;
        std::erase(pool.instances, nullptr);
        if (pool.instances.empty())
            continue;
        if (isAlone) {
            pool.instances.front()->standAlone(pool.look.Get());
            continue;
        }
        pool.look->RenderGeometry(nullptr); // that of the first one
        for (const auto& row : rowsOf(pool.instances))
            showTogether(*pool.look, row);
    }
    // Comes last, when both loops have settled which node draws each instance.
    view.highlightPools().rebuild(view);
}
