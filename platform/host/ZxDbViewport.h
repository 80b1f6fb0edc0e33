// Viewport entity of paper space; number 1 is the sheet itself.
#pragma once
#include "host/ZxDbEntity.h"

class ZxDbViewport : public ZxDbEntity {
    ZXRX_CLASS(ZxDbViewport)
    int number() const { return number_; }
    void setNumber(int number) { number_ = number; }
    double customScale() const { return customScale_; }
    void setCustomScale(double scale) { customScale_ = scale; }

private:
    int number_ = 2;
    double customScale_ = 1.0;
};
