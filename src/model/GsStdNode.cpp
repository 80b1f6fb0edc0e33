/*
 * Implements how a drawing node throws away what it has drawn. A full model hint and detaching
 * both end in invalidateSelf, which releases results, packets and instances, resets the flags and
 * clears validity. While the node is being drawn the request is only kept in a flag, and
 * endDrawing hands the work to GsDoor, so a draw walk that sets the drawing flag has to finish
 * with endDrawing for the request to take effect.
 */
#include "model/GsStdNode.h"

#include "common/GsDoor.h"
#include "host/ZxDbExtents.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGsModel.h"
#include "model/GsModel.h"
#include "model/regeneration/GsRegenPacket.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <optional>
#include <utility>

namespace {

/// What an invalidation leaves of the flags: identity, classification and how the drawable is held.
constexpr uint32_t kLastingFlags = 0x9629855E;

} // namespace

GsStdNodeImp::GsStdNodeImp(uint64_t word, uint32_t flags) : GsNodeImp(word, flags) {}
GsStdNodeImp::~GsStdNodeImp() = default;

GsStdNode::GsStdNode(std::unique_ptr<GsStdNodeImp> imp) : GsNode(std::move(imp)) {}

GsStdNode::GsStdNode(ZxDbObjectId id)
    : GsStdNode(std::make_unique<GsStdNodeImp>(id.value(), GsNodeFlag::kHeldById | GsNodeFlag::kNeedsViewportDraw)) {}

GsStdNode::GsStdNode(ZxGiDrawable* drawable)
    : GsStdNode(std::make_unique<GsStdNodeImp>(reinterpret_cast<uint64_t>(drawable),
                                               uint32_t(GsNodeFlag::kNeedsViewportDraw))) {}

GsStdNode::~GsStdNode() { dropPackets(); }

void GsStdNode::dropPackets() {
    // The list is emptied before the first cancel, so code reached from a cancel finds no packets
    // waiting, while the exchanged copy keeps them alive through the loop.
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
    // Comes after the mode test, so a request that would do nothing isn't postponed either.
    if (hasFlag2(GsNodeFlag2::kDrawing)) {
        setFlag2(GsNodeFlag2::kInvalidateLater);
        return;
    }
    {
        std::optional<GsChangePacketCollector::ReplacedScope> replaced;
        if (!hasFlag(GsNodeFlag::kErased) && !hasFlag(GsNodeFlag::kDetached))
            replaced.emplace(*this);
        releaseResults();
        dropPackets();
        releaseInstances();
    }
    setFlag(~kLastingFlags, false);
    // Has to follow the mask, which clears whatever isn't lasting: an invalidated node starts with
    // this flag on, as a new one does.
    setFlag(GsNodeFlag::kNeedsViewportDraw);
    setFlag2(GsNodeFlag2::kRefreshScaleDependent, false);
    if (!hasFlag2(GsNodeFlag2::kKeepStamp))
        touch();
    clearValid();
}

void GsStdNode::endDrawing() {
    setFlag2(GsNodeFlag2::kDrawing, false);
    if (!hasFlag2(GsNodeFlag2::kInvalidateLater))
        return;
    // What has been drawn stays for the running frame.
    GsDoor::afterwards([node = GsPtr<GsStdNode>(this)] {
        // A node drawn again before this runs queues a second call; the first clears the flag and
        // the second ends here. The captured pointer keeps the node alive until then.
        if (!node->hasFlag2(GsNodeFlag2::kInvalidateLater))
            return;
        node->setFlag2(GsNodeFlag2::kInvalidateLater, false);
        node->invalidateSelf(0);
        std::vector<GsSceneModel*> models;
        node->collectModels(models);
        for (GsSceneModel* model : models)
            toGsModel(model)->refreshViews(true);
    });
}

void GsStdNode::detach() {
    GsNode::detach();
    invalidateSelf(0);
}

void GsStdNode::accept(GsVisitor& visitor) { visitor.visitStdNode(*this); }

void GsStdNode::traverseContent(GsTraversalRequest& request, uint8_t inside) {
    traverseResults(request, inside);
    if (hasViewportDraw())
        traverseViewportResults(request);
}
