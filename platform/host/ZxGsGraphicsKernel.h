/// The kernel: makes and ends models, views and devices. One object at a time, implemented by the display system. Main
/// thread.
#pragma once
#include "host/Forward.h"
#include "host/Spanlet.h"
#include "host/ZxGiGraphicsKernel.h"
#include "host/ZxGsModel.h"

class ZxGsGraphicsKernel : public ZxGiGraphicsKernel {
public:
    virtual ZxGsModel* createModel(ZxGsModel::RenderType, ZxDbDatabase*, ZxGsOpenDrawable, ZxGsCloseDrawable) = 0;
    virtual void deleteModel(ZxGsModel*) = 0;
    virtual ZxGsView* createView(const ZxGsClientViewInfo* = nullptr) = 0;
    virtual void deleteView(ZxGsView*) = 0;
    /// Kind 0 window, 1 off-screen, 2 refused.
    virtual ZxGsDevice* createDevice(HWND, uint32_t kind) = 0;
    virtual ZxGsDevice* createOffscreenDevice() = 0;
    virtual void deleteDevice(ZxGsDevice*) = 0;
    virtual Spanlet::Config* bridgeConfiguration() = 0;
    virtual void addReactor(ZxGsKernelReactor*) = 0;
    virtual void removeReactor(ZxGsKernelReactor*) = 0;
    /// Null model: the list for all models.
    virtual void addModelReactor(ZxGsModel*, ZxGsModelReactor*) = 0;
    virtual void removeModelReactor(ZxGsModel*, ZxGsModelReactor*) = 0;
    /// Kinds 0 to 6; 0 is keyed by database. Only one model for each key hears of changes: all windows of a drawing
    /// show the same one.
    virtual void setModelForKey(const void* key, ZxGsModel*, int32_t kind) = 0;
    virtual ZxGsModel* modelForKey(const void* key, int32_t kind) const = 0;
};
