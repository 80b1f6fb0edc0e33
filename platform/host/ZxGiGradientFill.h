/// Fill that runs from its first colour to the second; further ones are kept.
#pragma once
#include "host/ZxArray.h"
#include "host/ZxCmColor.h"
#include "host/ZxGiFill.h"

class ZxGiGradientFill : public ZxGiFill {
    ZXRX_CLASS(ZxGiGradientFill)
    double gradientAngle() const { return m_angle; }
    double gradientShift() const { return m_shift; }
    uint32_t gradientType() const { return m_type; }
    const ZxArray<ZxCmColor>& gradientColors() const { return m_colors; }
    /// Types: 0 straight on, 1 there and back, 3 from the border to the middle, 4 and 5 to the lower side, in small and
    /// large circles. 2 and 6 to 8 are 1 and 3 to 5 with the colours exchanged. The angle (radians) turns all of them.
    void setGradient(uint32_t type, double angle, double shift, const ZxArray<ZxCmColor>& colors) {
        m_type = type;
        m_angle = angle;
        m_shift = shift;
        m_colors = colors;
    }
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiGradientFill>(*this); }

private:
    uint32_t m_type = 0;
    double m_angle = 0, m_shift = 0;
    ZxArray<ZxCmColor> m_colors;
};
