/*
 * Turns the host's colour for one face or edge into an RGB value, or into a kind that still says
 * whether it follows the layer or the block. The by-block, by-layer and default colours are looked
 * up once from the view's attributes and then reused for each entry. Whoever changes the layer in
 * the view has to call refreshByLayer() before resolving further, or by-layer entries keep the
 * former layer's colour. Where both arrays are given, indices take precedence over entity colours.
 */
#include "capture/shells/ColorSourceResolver.h"

#include "common/GsHostColors.h"
#include "host/ZxCmEntityColor.h"
#include "scene/GsDeviceState.h"
#include "scene/GsViewState.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

namespace {
constexpr KV_RGB32 white = KV_RGB32::from_word(kDeviceWhite);
}

ColorSourceResolver::ColorSourceResolver(GsViewState* view, const int16_t* indices, const ZxCmEntityColor* colors)
    : m_view(view), m_indices(indices), m_colors(colors), m_byBlock(white), m_byLayer(white), m_default(white) {
    // All three inherited colours are already white at this point, so without a view they stay
    // white.
    if (!view)
        return;
    const GsAttributeBundle::CommonAttributes& common = view->traits().bundle().common();
    m_byBlock = KV_RGB32::from_word(resolveColor(*view, common.byBlockColor.value));
    m_default = KV_RGB32::from_word(resolveColor(*view, common.color.value));
    refreshByLayer();
}

// Only the by-layer colour is read again; by-block and default stay as they were at construction.
void ColorSourceResolver::refreshByLayer() {
    if (m_view)
        m_byLayer = KV_RGB32::from_word(resolveColor(*m_view, m_view->traits().bundle().common().byLayerColor.value));
}

// 0 and 256 stand for block and layer; 1 to 255 are looked up in the device's palette. Without a
// device, or for an index such as 300, the result is white.
KV_RGB32 ColorSourceResolver::indexColor(uint32_t index) const {
    if (index == 0)
        return m_byBlock;
    if (index == 256)
        return m_byLayer;
    const GsDeviceState* device = m_view ? m_view->deviceState() : nullptr;
    return index < 256 && device ? KV_RGB32::from_word(device->logicalColor(uint8_t(index))) : white;
}

KV_RGB32 ColorSourceResolver::resolveSourceColor(size_t entry) const {
    // The cast makes negative indices large: -1 becomes 65535 and so ends up white.
    if (m_indices)
        return indexColor(uint16_t(m_indices[entry]));
    if (!m_colors)
        return white;
    const ZxCmEntityColor& given = m_colors[entry];
    switch (given.colorMethod()) {
    case ZxCmEntityColor::Method::byLayer:
        return m_byLayer;
    case ZxCmEntityColor::Method::byBlock:
        return m_byBlock;
    case ZxCmEntityColor::Method::trueColor:
        return {given.blue(), given.green(), given.red(), 255};
    case ZxCmEntityColor::Method::index:
        return indexColor(given.colorIndex());
    case ZxCmEntityColor::Method::current:
        return m_default;
    default:
        return white;
    }
}

GsColorValue ColorSourceResolver::colorKind(size_t entry) const {
    GsColorValue value = {GsColorValue::kNone, 0};
    if (m_indices) {
        const uint16_t index = uint16_t(m_indices[entry]);
        if (index == 0)
            return GsColorValue::byBlock();
        // Indices above 256 are clamped, so 300 is told as 255.
        return index == 256 ? GsColorValue::byLayer() : GsColorValue::indexed(std::min<uint16_t>(index, 255));
    }
    if (m_colors)
        convertEntityColor(value, m_colors[entry]);
    return value;
}

// Empties the list only if no entry follows anything. A single follower keeps the whole list, so
// that positions still match the entries.
void ColorSourceResolver::keepFollowing(std::vector<GsColorValue>& colors) {
    if (std::ranges::none_of(colors, &GsColorValue::follows))
        colors = {};
}

// Needs no view. An index of 256 counts as by layer too, whether it comes from the index array or
// from an entity colour.
bool ColorSourceResolver::isByLayer(size_t entry) const {
    if (m_indices)
        return m_indices[entry] == 256;
    if (!m_colors)
        return false;
    const ZxCmEntityColor& color = m_colors[entry];
    return color.colorMethod() == ZxCmEntityColor::Method::byLayer ||
           (color.colorMethod() == ZxCmEntityColor::Method::index && color.colorIndex() == 256);
}
