/*
 * Measures how fine a detail of a node's lines can be seen: it finds the highest number of pixels
 * that one unit of length covers within the placed box and returns its reciprocal, so 4 pixels a
 * unit give 0.25.
 */
#include "render/lines/PixelSpace.h"

#include "render/scene/AttributeLODList.h"
#include "render/scene/ViewFrustum.h"

namespace VYR::Graphics {

double GrainSeen(const StyleGraphContext& context) {
    const ARenderNode* node = context.State ? context.State->RenderNode() : nullptr;
    AttributeLODList* attributes = node ? node->Attributes() : nullptr;
    if (!context.Context || !attributes)
        return 0;
    const CacheContainer* raw = attributes->GetClosestCacheContainer(
        context.State->DataID(), AttributeLODList::UnstylizedID, context.State->Level());
    const SharedMatrix* own = raw && raw->Count() > 0 && raw->Item(0) ? raw->Item(0)->WorldMatrix() : nullptr;
    const SBox3 box = context.State->PlacedBox();
    const double pixels = ViewFrustum::OfPicture(*context.Context, box).MostPixels(box, ScaleOf(ToWorld(context, own)));
    return pixels > 0 ? 1 / pixels : 0;
}

} // namespace VYR::Graphics
