/// Further operations of the system's views.
#pragma once
#include "host/ZxGsModel.h"
#include "host/ZxGsView.h"

class ZxQorIntView : public ZxGsView {
public:
    /// Place beside another view, or with kAfterFirst below all others; anything else, or an unlisted other view: at
    /// the end, which is on top.
    enum DrawOrder : int32_t { kAfterFirst = 0, kBefore = 1, kAfter = 2 };

    virtual void setDepthScale(double) = 0;
    virtual bool eraseModel(ZxGsModel*) = 0;
    virtual bool eraseFromRenderType(ZxGiDrawable*, ZxGsModel::RenderType) = 0;
    virtual double viewportSetting() const = 0;
    virtual void setViewportSettingFallback(double) = 0;
    virtual bool isStretchToViewport() const = 0;
    virtual void setStretchToViewport(bool) = 0;
    virtual bool bounds(ZxGsModel::RenderType, ZxDbExtents&) = 0;
    virtual bool hostFlag() const = 0;
    virtual void setHostFlag(bool) = 0;
    virtual bool containsNode(ZxGiDrawable*, ZxGsModel::RenderType) = 0;
    virtual bool modelChangeNoted() const = 0;
    virtual void setModelChangeNoted(bool) = 0;
    virtual bool extents(ZxGsModel*, ZxDbExtents&) = 0;
    virtual void updateIfPending() = 0;
    /// Other may be null.
    virtual void setDrawOrder(ZxGsView* other, DrawOrder) = 0;
    virtual void startFade() = 0;
    virtual void setTransparency(bool) = 0;
    virtual bool slot114() { return false; }
    /// With a target: whether it shows anything that this one has drawn there.
    virtual bool isDrawableVisible(ZxGiDrawable*, const void* target) = 0;
    virtual uint64_t touchVisualStyle() = 0;
    virtual void invalidateCachesWithReason(ZxGsModel::InvalidationHint, ZxGsView* source) = 0;
    /// Null model allowed.
    virtual void noteModelChange(ZxGsModel*) = 0;
    virtual void updateLumexWorld() = 0;
    virtual bool isStartingInteractiveRender() const = 0;
};
