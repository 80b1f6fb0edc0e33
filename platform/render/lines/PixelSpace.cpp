#include "render/lines/PixelSpace.h"

#include "render/meshes/CoarserMeshes.h"
#include "render/scene/AttributeLODList.h"

namespace VYR::Graphics {

double GrainSeen(const StyleGraphContext& context) {
    const ARenderNode* node = context.State ? context.State->RenderNode() : nullptr;
    AttributeLODList* attributes = node ? node->Attributes() : nullptr;
    if (!context.Context || !attributes)
        return 0;
    // Nearest to the eye.
    const auto& m = context.Context->ExactViewProjection().m;
    double depth = m[3][3];
    if (m[0][3] != 0 || m[1][3] != 0 || m[2][3] != 0) {
        const SBox3 box = context.State->PlacedBox();
        for (int axis = 0; axis < 3; ++axis)
            depth += std::min(m[axis][3] * box.mMin[axis], m[axis][3] * box.mMax[axis]);
    }
    const CacheContainer* raw = attributes->GetClosestCacheContainer(
        context.State->DataID(), AttributeLODList::UnstylizedID, context.State->Level());
    const SharedMatrix* own = raw && raw->Count() > 0 && raw->Item(0) ? raw->Item(0)->WorldMatrix() : nullptr;
    return Devices::PixelSizeAt(depth, ToClip(context, own), context.Context->Viewport());
}

} // namespace VYR::Graphics
