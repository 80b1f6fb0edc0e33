/// Further operations of the system's devices.
#pragma once
#include "host/ZxGsDevice.h"

// Adds a default view, suspension of updates and cache invalidation to the device interface; all
// are pure but slot37, which does nothing unless overridden.
class ZxQorIntDevice : public ZxGsDevice {
public:
    virtual void slot37() {}
    virtual ZxGsView* defaultView() const = 0;
    virtual void setUpdateSuspended(bool) = 0;
    virtual bool isUpdateSuspended() const = 0;
    virtual void invalidateCaches(ZxGsModel::InvalidationHint, ZxGsModel::RenderType) = 0;
    virtual void invalidateMainCaches(ZxGsModel::InvalidationHint) = 0;
};
