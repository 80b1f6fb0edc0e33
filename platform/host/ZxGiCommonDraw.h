/// What an entity draws into; shared part of world and viewport draws, implemented by the display system.
#pragma once
#include "host/Forward.h"
#include "host/ZxRxObject.h"

class ZxGiCommonDraw : public ZxRxObject {
    ZXRX_CLASS(ZxGiCommonDraw)
    virtual uint32_t regenType() const = 0;
    /// True: the entity should stop.
    virtual bool regenAbort() const = 0;
    virtual ZxGiSubEntityTraits& subEntityTraits() const = 0;
    virtual ZxGiGeometry* rawGeometry() const = 0;
    virtual bool modelFlag() const = 0;
    /// Also asked by the system on foreign draws.
    virtual double deviation(uint32_t kind, const ZxGePoint3d&) const = 0;
    virtual int32_t numberOfIsolines() const = 0;
    virtual ZxGiContext* context() const = 0;
    virtual bool slot15() const { return false; }
};
