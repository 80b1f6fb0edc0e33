#include "model/GsStdNode.h"

#include "capture/GsTraitsStack.h"
#include "drawables/GsNodeInstance.h"
#include "drawables/GsTraversalRequest.h"
#include "host/ZxDbExtents.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGsModel.h"
#include "model/GsNodeImp.h"
#include "model/GsVisitor.h"
#include "view/GsView.h"

#include <utility>

namespace {

/// What an invalidation leaves of the flags: identity, classification and how the drawable is held.
constexpr uint32_t kLastingFlags = 0x9629855E;

} // namespace

GsStdNode::GsStdNode(std::unique_ptr<GsNodeImp> imp) : GsNode(std::move(imp)) {}

GsStdNode::GsStdNode(ZxDbObjectId id)
    : GsNode(std::make_unique<GsStdNodeImp>(id.value(), GsNodeFlag::kHeldById | GsNodeFlag::kNeedsViewportDraw)) {}

GsStdNode::GsStdNode(ZxGiDrawable* drawable)
    : GsNode(std::make_unique<GsStdNodeImp>(reinterpret_cast<uint64_t>(drawable), GsNodeFlag::kNeedsViewportDraw)) {}

GsStdNode::~GsStdNode() { dropPackets(); }

GsStdNodeImp& GsStdNode::stdImp() const noexcept { return static_cast<GsStdNodeImp&>(imp()); }

std::vector<GsPtr<GsRegenPacket>>& GsStdNode::packets() { return stdImp().packets; }

bool GsStdNode::isAwaitingResults() const { return !stdImp().packets.empty(); }

void GsStdNode::dropPackets() {
    for (const GsPtr<GsRegenPacket>& packet : std::exchange(stdImp().packets, {}))
        packet->cancel();
}

bool GsStdNode::invalidateForModelHint(uint32_t hint, void*, bool) {
    if (hint != ZxGsModel::kHintAll)
        return false;
    invalidateSelf(0);
    return true;
}

void GsStdNode::invalidateSelf(uint32_t mode) {
    if (mode > 1 || (mode == 1 && !hasFlag(GsNodeFlag::kPartialInvalidation)))
        return;
    if (hasFlag2(GsNodeFlag2::kDrawing)) {
        setFlag2(GsNodeFlag2::kInvalidateLater);
        return;
    }
    releaseResults();
    dropPackets();
    releaseInstances();
    imp().flags = (imp().flags & kLastingFlags) | GsNodeFlag::kNeedsViewportDraw;
    setFlag2(GsNodeFlag2::kRefreshScaleDependent, false);
    if (!hasFlag2(GsNodeFlag2::kKeepStamp))
        touch();
    clearValid();
}

void GsStdNode::endDrawing() {
    setFlag2(GsNodeFlag2::kDrawing, false);
    if (!hasFlag2(GsNodeFlag2::kInvalidateLater))
        return;
    setFlag2(GsNodeFlag2::kInvalidateLater, false);
    invalidateSelf(0);
}

void GsStdNode::detach() {
    GsNode::detach();
    invalidateSelf(0);
}

void GsStdNode::accept(GsVisitor& visitor) { visitor.visitStdNode(*this); }

void GsStdNode::traverse(GsTraversalRequest& request, uint8_t inside) {
    GsView& view = *request.view;
    const uint32_t layerState = view.traits().bundle().common().layerState.value;
    if (!isValid() || hasFlag(GsNodeFlag::kInvisible) || (layerState & GsAttributeBundle::kShown2) == 0)
        return;
    const GsBounds box = bounds();
    const int place = view.testBounds(box);
    if (place == 1)
        return;
    if (place == 0)
        inside = 1;
    pushTraitsState(view);
    if (hasFlag(GsNodeFlag::kUsesNesting))
        applyTraitsState(view);

    enum Flag : uint32_t { kNeedsViewportDraw = 2, kWordIsId = 4 };
    const bool isId = hasFlag(GsNodeFlag::kHeldById) && !hasFlag(GsNodeFlag::kOpen);
    const uint32_t flags = (needsViewportDraw() ? kNeedsViewportDraw : 0u) | inside | (isId ? kWordIsId : 0u);
    ZxDbExtents extents;
    if (!box.isEmpty())
        extents.set({box.min[0], box.min[1], box.min[2]}, {box.max[0], box.max[1], box.max[2]});
    if (!request.isIdentity)
        extents.transformBy(request.transforms.back());
    const uint64_t word = drawableWord();
    ++request.depth;
    request.enter(request.userValue, word, extents, flags);
    traverseResults(request, inside);
    if (hasViewportDraw())
        traverseViewportResults(request);
    request.leave(request.userValue, word);
    --request.depth;
    popTraitsState(view);
}
