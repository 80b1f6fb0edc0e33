/// Fill of parallel line families.
#pragma once
#include "host/ZxArray.h"
#include "host/ZxGiFill.h"

/// One family: a point on its first line, the step to the next line, and the dashes (positive dash, negative gap, 0
/// dot, none: continuous).
class ZxGiHatchPatternDefinition {
public:
    ZxGiHatchPatternDefinition(double angle = 0, double baseX = 0, double baseY = 0, double offsetX = 0,
                               double offsetY = 0, const ZxArray<double>& dashes = {})
        : m_angle(angle), m_baseX(baseX), m_baseY(baseY), m_offsetX(offsetX), m_offsetY(offsetY), m_dashes(dashes) {}
    double angle() const { return m_angle; } // radians
    double baseX() const { return m_baseX; }
    double baseY() const { return m_baseY; }
    double offsetX() const { return m_offsetX; }
    double offsetY() const { return m_offsetY; }
    const ZxArray<double>& dashList() const { return m_dashes; }

private:
    double m_angle, m_baseX, m_baseY, m_offsetX, m_offsetY;
    ZxArray<double> m_dashes;
};

class ZxGiHatchPattern : public ZxGiFill {
    ZXRX_CLASS(ZxGiHatchPattern)
    const ZxArray<ZxGiHatchPatternDefinition>& patternLines() const { return m_lines; }
    void setPatternLines(const ZxArray<ZxGiHatchPatternDefinition>& lines) { m_lines = lines; }
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiHatchPattern>(*this); }

private:
    ZxArray<ZxGiHatchPatternDefinition> m_lines;
};
