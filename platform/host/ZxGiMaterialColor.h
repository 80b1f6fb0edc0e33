// A colour of a material: its own, or inherited from the entity.
#pragma once
#include "host/ZxCmEntityColor.h"

class ZxGiMaterialColor {
public:
    // 1: the colour overrides the entity's, else it is inherited.
    int method() const { return method_; }
    double factor() const { return factor_; }
    const ZxCmEntityColor& color() const { return color_; }
    void setMethod(int method) { method_ = method; }
    void setFactor(double factor) { factor_ = factor; }
    void setColor(const ZxCmEntityColor& color) { color_ = color; }

private:
    int method_ = 0;
    double factor_ = 1.0;
    ZxCmEntityColor color_{0xC2FFFFFF};
};
