/// Middle layer of the copy-on-write parameters.
#pragma once
#include "host/ZxRxObject.h"

class ZxRxCopyOnWriteObject : public ZxRxObject {
    ZXRX_CLASS(ZxRxCopyOnWriteObject)
    ~ZxRxCopyOnWriteObject() override = default;
};
