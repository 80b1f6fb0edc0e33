/// A layer: attributes of the entities on it, with overrides by viewport.
#pragma once
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxDbSymbolTableRecord.h"
#include <map>

class ZxDbLayerTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbLayerTableRecord)
    enum Flags : uint8_t { kFiltered = 1, kNotShown = 2, kByBlock = 4, kFaded = 8 };
    struct Values {
        ZxCmEntityColor color{0xC3000007};
        ZxCmTransparency transparency{0x020000FF};
        int lineWeight = -3;
        ZxDbObjectId linetype, material, visualStyle, plotStyle;
        uint8_t flags = 0;
    };
    /// Call changed() after writing to them.
    Values values;
    /// They count with Spanlet::global()->config()->perViewportLayers only. To hide a layer in one view:
    /// ZxGsView::excludeLayer.
    std::map<ZxDbObjectId, Values> viewportValues;

    /// Each raises the layer's event when it changes something. A layer that is off hides the entities on it, a frozen
    /// one also all that inserts on it hold. Lamps on a layer that is off still shine, frozen ones don't. Locking
    /// keeps entities from being changed by the program's user; it doesn't show.
    bool isOff() const { return (values.flags & kFiltered) != 0; }
    void setOff(bool on) { setFlag(kFiltered, on); }
    bool isFrozen() const { return (values.flags & kNotShown) != 0; }
    void setFrozen(bool on) { setFlag(kNotShown, on); }
    bool isLocked() const { return m_locked; }
    void setLocked(bool on);
    void setColor(ZxCmEntityColor color);

    uint32_t setAttributes(ZxGiDrawableTraits* traits) override;
    /// False with overrides: the viewport draw hands over those of its viewport.
    bool worldDraw(ZxGiWorldDraw* draw) override { return viewportValues.empty(); }
    void viewportDraw(ZxGiViewportDraw* draw) override;

private:
    void setFlag(Flags flag, bool on);
    bool m_locked = false;
};
