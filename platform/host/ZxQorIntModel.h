/// Further operations of the system's models: order, overrides, highlights.
#pragma once
#include "host/ZxGiEnums.h"
#include "host/ZxGsModel.h"

class ZxQorIntModel : public ZxGsModel {
public:
    virtual void setViewMode(uint32_t) = 0;
    virtual bool sharesRenderTypeWith(const ZxArray<ZxGsModel*>&) const = 0;
    /// Models with small ones lie below others of their render type. 0xFFFFFFFF at first; with others nothing is lit.
    /// Set it before a view gets something of the model. 0x7fffff8c (render type 2) and 0x7ffffffd (type 5) stand for
    /// special ordering.
    virtual void setOrderValue(uint32_t) = 0;
    virtual uint32_t orderValue() const = 0;
    /// An object takes kColorStrength from b where that differs from a's, and nothing else.
    virtual bool setObjectVisualStyleOverride(const ZxGiVisualStyle& a, const ZxGiVisualStyle& b, ZxGiDrawable*) = 0;
    virtual bool removeObjectVisualStyleOverride(ZxGiDrawable*) = 0;
    virtual void setViewActive(ZxGsView*, uint8_t) = 0;
    /// The host adds it as root and gives it back. Calls below that name a view mean the root that was made with that
    /// view, and null the one that was made with null, which all views may show.
    virtual ZxGiDrawable* createHighlightDrawable(ZxGsNode*, int64_t marker, uint32_t style, ZxGsView*) = 0;
    virtual void destroyHighlightDrawable(ZxGiDrawable*) = 0;
    /// True may mean "queued".
    virtual bool highlight(ZxGsNode*, int64_t key, GS::HighlightStyle, ZxGsView*, uint8_t useDeviceSettings,
                           uint8_t flag) = 0;
    virtual bool unhighlight(int64_t key, ZxGsView*) = 0;
    virtual void unhighlightAll(ZxGsView*) = 0;
    /// As drawablePath() gives it, with the blocks between the inserts. Marker 0 = the whole path.
    virtual bool highlightPath(const ZxArray<ZxGsDrawableLink>&, int64_t marker, GS::HighlightStyle, ZxGsView*,
                               uint8_t useDeviceSettings, uint8_t flag) = 0;
    virtual bool unhighlightPath(const ZxArray<ZxGsDrawableLink>&, int64_t marker, ZxGsView*) = 0;
    /// Marker may be null.
    virtual bool isPathHighlighted(const ZxArray<ZxGsDrawableLink>&, const int64_t* marker, ZxGsView*) = 0;
    virtual bool isPathHighlightedInView(const ZxArray<ZxGsDrawableLink>&, const int64_t* marker, ZxGsView*) = 0;
    virtual bool setPathHighlightTarget(int64_t key, ZxGiDrawable*, ZxGsView*) = 0;
    virtual void setStoredFlag(uint8_t) = 0;
    virtual void setRefreshScale(double) = 0;
    virtual double refreshScale() const = 0;
    virtual void invalidateEx(InvalidationHint, bool flag) = 0;
};
