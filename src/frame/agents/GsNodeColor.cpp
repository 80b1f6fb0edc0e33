/*
 * Works out one colour for a render node from its attachments, with the bucket key filling in what
 * the node doesn't carry itself. The object's colour comes first and settles the opacity; a colour
 * of the view or the layer then replaces red, green and blue.
 */
#include "frame/agents/GsNodeColor.h"

#include "common/GsNames.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/panes/GsPaneContext.h"
#include "render/scene/ARenderNode.h"
#include "worlds/GsBucketKey.h"
#include "worlds/GsLayerColorContext.h"

using VYR::Objects::ARefCounted;
using VYR::Objects::float4;

// The top byte is alpha: 0x80FF0000 gives (1, 0, 0, 0.502).
float4 unpackColor(uint32_t argb) {
    constexpr float kUnit = 1 / 255.0f;
    return {float(argb >> 16 & 255) * kUnit, float(argb >> 8 & 255) * kUnit, float(argb & 255) * kUnit,
            float(argb >> 24) * kUnit};
}

namespace {

enum Specific : uint32_t { kOfLayer = 0, kBackground = 1, kForeground = 2 };
// A 0 on the node counts as unset, so a node can't turn its key's kind back to kOfLayer.
uint32_t specificKindOf(VYR::Graphics::ARenderNode& node, const GsBucketKey* key) {
    const auto kind = uint32_t(node.VoidAttachment(GsName::kSpecificColor));
    return kind == 0 && key ? key->specificColor : kind;
}

float4 specificColor(uint32_t kind, ARefCounted* layerColor, const GsPaneContext* pane) {
    if (!pane || !pane->view)
        return kind == kOfLayer ? float4(1, 1, 1, 1) : float4(0, 0, 0, 1);
    const GsDrawView& view = *pane->view;
    if (kind == kBackground) {
        const auto background = view.frameColors().background;
        return {background[0], background[1], background[2], 1};
    }
    if (kind == kForeground)
        return unpackColor(view.foregroundColor());
    // A layer colour of another type, or a kind beyond the three, ends in the black below.
    if (const auto* context = kind == kOfLayer ? InterfaceOf<GsLayerColorContext>(layerColor) : nullptr) {
        const auto rgb =
            context->computeColor(&view, view.foregroundColor(), pane->device ? &pane->device->palette() : nullptr);
        return {rgb[0], rgb[1], rgb[2], 1};
    }
    return {0, 0, 0, 1};
}

} // namespace

bool hasBackgroundColor(VYR::Graphics::ARenderNode& node) {
    return specificKindOf(node, InterfaceOf<GsBucketKey>(&node)) == kBackground;
}

float4 colorOfNode(VYR::Graphics::ARenderNode& node, const GsPaneContext* pane) {
    const auto* key = InterfaceOf<GsBucketKey>(&node);
    ARefCounted* layerColor = node.RefCountedAttachment(GsName::kLayerColor);
    if (!layerColor && key)
        layerColor = key->layerColor.Get();
    // Presence is kept apart from the value because 0, fully transparent black, is a colour too.
    GsBucketKey::Color object{uint32_t(node.VoidAttachment(GsName::kObjectColor)),
                              node.HasAttachment(GsName::kObjectColor)};
    if (!object.present && key)
        object = key->objectColor;
    const uint32_t kind = specificKindOf(node, key);
    float4 color(0, 0, 0, 1);
    if (object.present)
        color = unpackColor(object.value);
    if (kind != kOfLayer || layerColor) {
        // The object's opacity outlives the change: 0x80FF0000 on a green layer gives (0, 1, 0,
        // 0.502).
        const float alpha = color.w;
        color = specificColor(kind, layerColor, pane);
        color.w = alpha;
    }
    return color;
}
