// Fill that runs through any number of colours.
#pragma once
#include "host/ZxArray.h"
#include "host/ZxCmColor.h"
#include "host/ZxGiFill.h"

class ZxGiGradientFill : public ZxGiFill {
    ZXRX_CLASS(ZxGiGradientFill)
    double gradientAngle() const { return angle_; }
    double gradientShift() const { return shift_; }
    uint32_t gradientType() const { return type_; } // 0 to 8
    const ZxArray<ZxCmColor>& gradientColors() const { return colors_; }
    void setGradient(uint32_t type, double angle, double shift, const ZxArray<ZxCmColor>& colors) {
        type_ = type;
        angle_ = angle;
        shift_ = shift;
        colors_ = colors;
    }
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiGradientFill>(*this); }

private:
    uint32_t type_ = 0;
    double angle_ = 0, shift_ = 0;
    ZxArray<ZxCmColor> colors_;
};
