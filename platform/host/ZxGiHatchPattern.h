// Fill of parallel line families.
#pragma once
#include "host/ZxArray.h"
#include "host/ZxGiFill.h"

// One family: a point on its first line, the step to the next line, and the dashes (positive dash, negative gap, 0 dot,
// none: continuous).
class ZxGiHatchPatternDefinition {
public:
    ZxGiHatchPatternDefinition(double angle = 0, double baseX = 0, double baseY = 0, double offsetX = 0,
                               double offsetY = 0, const ZxArray<double>& dashes = {})
        : angle_(angle), baseX_(baseX), baseY_(baseY), offsetX_(offsetX), offsetY_(offsetY), dashes_(dashes) {}
    double angle() const { return angle_; } // radians
    double baseX() const { return baseX_; }
    double baseY() const { return baseY_; }
    double offsetX() const { return offsetX_; }
    double offsetY() const { return offsetY_; }
    const ZxArray<double>& dashList() const { return dashes_; }

private:
    double angle_, baseX_, baseY_, offsetX_, offsetY_;
    ZxArray<double> dashes_;
};

class ZxGiHatchPattern : public ZxGiFill {
    ZXRX_CLASS(ZxGiHatchPattern)
    const ZxArray<ZxGiHatchPatternDefinition>& patternLines() const { return lines_; }
    void setPatternLines(const ZxArray<ZxGiHatchPatternDefinition>& lines) { lines_ = lines; }
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiHatchPattern>(*this); }

private:
    ZxArray<ZxGiHatchPatternDefinition> lines_;
};
