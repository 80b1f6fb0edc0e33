/// A colour of a material: its own, or inherited from the entity.
#pragma once
#include "host/ZxCmEntityColor.h"

class ZxGiMaterialColor {
public:
    /// 1: the colour overrides the entity's, else it is inherited.
    int method() const { return m_method; }
    double factor() const { return m_factor; }
    const ZxCmEntityColor& color() const { return m_color; }
    void setMethod(int method) { m_method = method; }
    void setFactor(double factor) { m_factor = factor; }
    void setColor(const ZxCmEntityColor& color) { m_color = color; }

private:
    int m_method = 0;
    double m_factor = 1.0;
    ZxCmEntityColor m_color{0xC2FFFFFF};
};
