// Picking in a view: the draw thread searches, the calling thread turns the hits into entities and tells the host.

#include "common/GsChangeCounter.h"
#include "common/GsGlobals.h"
#include "common/assertMainThread.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsSelectionRendererData.h"
#include "frame/GsTsSelectionDeque.h"
#include "host/GsSelectionHit.h"
#include "host/ZxQorSelectionRequest.h"
#include "model/GsModel.h"
#include "scene/GsInstance.h"
#include "scene/GsInstancePool.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsNodeRegistry.h"
#include "view/GsSelectionCollector.h"
#include "view/GsSelectionData.h"
#include "view/GsView.h"
#include "worlds/GsDrawableRenderNode.h"

#include <algorithm>
#include <utility>

namespace {

using VYR::Graphics::IWorld;

/// The world below the last step of a path; null when the path leads nowhere in this view.
IWorld* worldOfPath(const GsView& view, const ZxArray<ZxGsDrawableLink>& path) {
    GsNodeInstance* instance = nullptr;
    // The first node is looked up among the instances of this view, and each later one among the
    // children of the instance found before it. A step without a node or instance ends the search.
    for (const ZxGsDrawableLink& step : path) {
        GsNode* node = findNodeForLink(view.mainModel(), step);
        if (!node)
            return nullptr;
        if (&step == path.begin()) {
            instance = node->shownBy().findInstance(view);
        } else {
            GsNodeInstance* child = instance->firstChildItem();
            while (child && child->node() != &node->shownBy())
                child = child->nextChildItem();
            instance = child;
        }
        if (!instance)
            return nullptr;
    }
    // A pooled leaf takes its world from the group of its pool; otherwise the instance's own
    // render node is asked. An empty path leaves the instance null and so gives null.
    const GsInstance* leaf = instance ? instance->firstLeaf() : nullptr;
    if (leaf && leaf->has(GsInstance::kPooled))
        return GsInstancePool::of(leaf->renderNode.Get())->group()->World();
    return instance && instance->renderNode() ? instance->renderNode()->World() : nullptr;
}

/// Whether the host has enough; one that throws gets no more.
bool callHost(const ZxQorSelectionRequest& request, GsSelectionData& selection, GsSelectionHit& hit) {
    return GsDoor::callHost([&] { return request.hit(request.context, &selection, &hit); }, true);
}

} // namespace

// True means that the request was valid and has been handled, not that something was hit; hits
// reach the host through its callback only.
bool GsView::select(ZxQorSelectionRequest& request) {
    assertMainThread();
    if (isDrawing() || m_interactive)
        return false;
    const GsDoor door;

    GsSelectionRendererData data;
    data.view = this;
    // The two middle values change places: 10, 20, 30, 40 in the request become 10, 30, 20, 40
    // here.
    data.rect = {double(request.rect[0]), double(request.rect[2]), double(request.rect[1]), double(request.rect[3])};
    // A negative count becomes zero before the cast, which would otherwise make it a huge size.
    const size_t count = size_t(std::max(request.pointCount, 0));
    if (request.worldPoints && request.worldPointArray && count >= 1) {
        data.points.assign(request.worldPointArray, request.worldPointArray + count);
    } else if (request.worldPoints) {
        // World points without a usable array come as two points in six consecutive numbers.
        const double* p = request.twoPoints;
        data.points = {{p[0], p[1], p[2]}, {p[3], p[4], p[5]}};
    } else if (request.devicePoints) {
        for (size_t i = 0; i < count; ++i)
            data.points.emplace_back(request.devicePoints[2 * i], request.devicePoints[2 * i + 1], 0);
    }
    // The request's mode is an index into this table, so the order matters. A mode beyond its end
    // leaves the default region kind.
    constexpr GsSelectionRendererData::RegionKind kKinds[] = {
        GsSelectionRendererData::kRectangleInside, GsSelectionRendererData::kRectangleTouching,
        GsSelectionRendererData::kFence, GsSelectionRendererData::kPolygonInside,
        GsSelectionRendererData::kPolygonTouching};
    if (request.mode < std::size(kKinds))
        data.regionKind = kKinds[request.mode];
    for (size_t i = 0; i < data.flags.size(); ++i)
        data.flags[i] = request.flags[i] != 0;
    data.worldPoints = request.worldPoints != 0;
    data.worldFlag = request.worldFlag != 0;
    if (request.path && !request.path->isEmpty()) {
        data.subWorld = worldOfPath(*this, *request.path);
        if (!data.subWorld)
            return false;
    }
    selectOnDrawThread(request, data);
    return true;
}

// The draw thread puts its hits into a queue on this stack while this thread takes them out and
// reports them. Request, data and results must therefore outlive the search, which decides when
// the loop may be left.
void GsView::selectOnDrawThread(ZxQorSelectionRequest& request, GsSelectionRendererData& data) {
    // A view without a draw view of its own searches in that of its owner, if it has one.
    GsDrawView* drawView = m_drawView || !m_ownerView ? m_drawView : m_ownerView->drawView();
    GsDrawThread* thread = GsGlobals::get().drawThread;
    if (!drawView || !thread)
        return;
    // Outstanding changes are walked and sent off first, so that the search works on what the
    // models hold now.
    if (m_waiting.mainWalk)
        update();
    flushChangePackets();

    GsTsSelectionDeque results;
    GsSelectionCollector collector(*this, request);
    uint64_t resolvedAt = 0; // count of changes
    const auto isCancelled = [&] { return request.cancel && GsDoor::callHost(request.cancel, true); };
    bool done = false;
    const auto report = [&](const GsSelectionResult& result) {
        const VYR::Devices::IIntersection* hit = result.intersection.Get();
        if (done || !hit)
            return;
        // Stores the current count and compares the former one in a single step. A resolved node
        // may no longer fit once something has changed, so it is resolved anew.
        if (const uint64_t now = GsChangeCounter::current(); std::exchange(resolvedAt, now) != now)
            collector.forgetHitNode(); // the host has changed things meanwhile
        if (!collector.isResolved(result.node.Get()))
            collector.resolveHitNode(result.node.Get(), hit->Index());
        if (!collector.isValid())
            return;
        GsSelectionData selection(mainModel());
        GsSelectionHit record;
        if (!collector.reportHit(*hit, selection, record))
            return;
        // Without a hit callback there is never enough, and the search runs to its end or until it
        // is cancelled.
        const bool enough = request.hit && callHost(request, selection, record);
        if (enough) {
            done = true;
            results.stop();
        } else if (isCancelled()) {
            results.stop(); // hits on their way are still reported
        }
    };

    const GsPtr<GsThreadRequest> posted = thread->select(drawView, request, data, results);
    // Until something arrives the host may cancel; the draw thread uses what stands here, so it must have ended.
    std::optional<std::chrono::milliseconds> timeout;
    if (!posted)
        timeout = std::chrono::milliseconds(0); // nothing is under way
    else if (request.cancel)
        timeout = std::chrono::milliseconds(150);
    // With no timeout set, pop waits until something arrives; otherwise it comes back with
    // kNothing, which gives a chance to ask the host about cancelling.
    for (;;) {
        const GsSelectionResult result = results.pop(timeout);
        switch (result.state) {
        case GsSelectionResult::kNothing:
            // Leaving early is right only if the request could still be taken out of the queue.
            // Once the draw thread has begun, removal fails and the loop goes on until the search
            // reports its end.
            if (!posted || (isCancelled() && thread->queue().remove(posted.get())))
                return;
            break;
        case GsSelectionResult::kHit:
            // A hit proves that the search has begun, so the request can't be withdrawn any more
            // and waking up for that is pointless; report() asks about cancelling from now on.
            if (posted)
                timeout.reset();
            report(result);
            break;
        case GsSelectionResult::kFinishedWithList:
            // Here the hits come together in one list and go through the same report(), until the
            // host has enough.
            for (int i = 0; i < results.intersections.Count() && !done; ++i) {
                VYR::Devices::IIntersection* hit = results.intersections.Item(i);
                report({hit->HitNode(), hit, GsSelectionResult::kHit});
            }
            return;
        default:
            return;
        }
    }
}
