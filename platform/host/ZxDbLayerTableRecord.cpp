/*
 * Hands a layer's values to drawing traits: the general ones in setAttributes, then in
 * viewportDraw those of a viewport that has its own. The setters compare first and call changed()
 * just for a real difference, so setting the same value again raises no event.
 */
#include "host/ZxDbLayerTableRecord.h"

#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiViewportDraw.h"

namespace {

void handOver(const ZxDbLayerTableRecord::Values& values, ZxGiDrawableTraits& traits) {
    traits.setTrueColor(values.color);
    traits.setTransparency(values.transparency);
    traits.setLineWeight(values.lineWeight);
    traits.setLineType(values.linetype);
    traits.setMaterial(values.material);
    traits.setVisualStyle(values.visualStyle);
    traits.setPlotStyleName(2, values.plotStyle);
    traits.setLayerFlags(values.flags);
}

} // namespace

uint32_t ZxDbLayerTableRecord::setAttributes(ZxGiDrawableTraits* traits) {
    handOver(values, *traits);
    // Not 0 as soon as one viewport has its own values, which asks for the viewport draw as well.
    return viewportValues.empty() ? 0u : uint32_t(kViewIndependentViewportDraw);
}

void ZxDbLayerTableRecord::viewportDraw(ZxGiViewportDraw* draw) {
    const auto found = viewportValues.find(draw->viewportObjectId());
    // A viewport without its own values keeps the general ones.
    if (found == viewportValues.end())
        return;
    if (auto* traits = dynamic_cast<ZxGiDrawableTraits*>(&draw->subEntityTraits()))
        handOver(found->second, *traits);
}

void ZxDbLayerTableRecord::setFlag(Flags flag, bool on) {
    if (((values.flags & flag) != 0) == on)
        return;
    // The bit is known to differ here, so toggling sets it right and leaves the others: flags 3
    // with kNotShown turned off become 1.
    values.flags ^= flag;
    changed();
}

void ZxDbLayerTableRecord::setLocked(bool on) {
    if (m_locked == on)
        return;
    m_locked = on;
    changed();
}

void ZxDbLayerTableRecord::setColor(ZxCmEntityColor color) {
    if (values.color == color)
        return;
    values.color = color;
    changed();
}
