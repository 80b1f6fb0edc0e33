/*
 * Resolves colours in steps: by block, by layer, then no kind at all are replaced from the walk's
 * current attributes, and an index is looked up last.
 */
#include "scene/state/GsColorResolution.h"

#include "common/GsHostColors.h"
#include "host/ZxCmColor.h"
#include "scene/GsDeviceState.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

uint32_t colorIndexToRgba(const GsViewState& view, uint32_t index) {
    if (!view.walk().model)
        return kDeviceWhite;
    // Index 7 follows the frame's foreground and needs no device state, unlike the other indices.
    if (index == 7)
        return view.frameColors().foreground.value;
    return index < 256 && view.deviceState() ? view.deviceState()->logicalColor(uint8_t(index)) : kDeviceWhite;
}

uint32_t resolveColor(GsViewState& view, const GsColorValue& color) {
    const GsAttributeBundle::CommonAttributes& common = view.traits().bundle().common();
    GsColorValue value = color;
    // By block comes first because it may yield by layer, which the next step resolves. The
    // reverse, by layer yielding by block, ends as white.
    if (value.kind == GsColorValue::kByBlock)
        value = common.byBlockColor.value;
    if (value.kind == GsColorValue::kByLayer)
        value = common.byLayerColor.value;
    bool isOwn = value.kind == GsColorValue::kTrueColor;
    if (value.kind == GsColorValue::kNone) {
        value = common.color.value;
        // A current colour of no kind is used with the components it has.
        isOwn = value.kind == GsColorValue::kTrueColor || value.kind == GsColorValue::kNone;
    }
    if (value.kind == GsColorValue::kIndexed)
        return colorIndexToRgba(view, value.index());
    if (!isOwn)
        return kDeviceWhite;
    // Alpha 255, red 16, green 32 and blue 48 give 0xFF102030.
    return uint32_t(value.alpha()) << 24 | uint32_t(value.red()) << 16 | uint32_t(value.green()) << 8 | value.blue();
}

void cmColorToFloats(GsViewState& view, const ZxCmColor& color, std::array<float, 3>& rgb) {
    GsColorValue value;
    convertCmColor(value, color);
    if (value.kind == GsColorValue::kNone)
        return;
    const uint32_t word = resolveColor(view, value);
    for (int i = 0; i < 3; ++i)
        rgb[i] = float(uint8_t(word >> (16 - 8 * i))) * 0.003921569f;
}
