/// Base of all fills; a plain one is solid. Whoever keeps a fill takes a copy, made by class.
#pragma once
#include "host/ZxRxObject.h"

class ZxGiFill : public ZxRxObject {
    ZXRX_CLASS(ZxGiFill)
    ZxGiFill() = default;
    ZxGiFill(const ZxGiFill&) = default;
    ZxGiFill& operator=(const ZxGiFill&) = default;
    ~ZxGiFill() override = default;
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiFill>(*this); }
};
