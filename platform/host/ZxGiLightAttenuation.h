// How a light weakens with distance.
#pragma once

class ZxGiLightAttenuation {
public:
    // 0 constant, 1 linear, 2 quadratic; anything else is kept as -1.
    int type() const { return type_; }
    bool useLimits() const { return useLimits_; }
    double startLimit() const { return startLimit_; }
    double endLimit() const { return endLimit_; }
    void setType(int type) { type_ = type >= 0 && type <= 2 ? type : -1; }
    void setUseLimits(bool on) { useLimits_ = on; }
    void setLimits(double start, double end) {
        startLimit_ = start;
        endLimit_ = end;
    }

private:
    int type_ = 0;
    bool useLimits_ = false;
    double startLimit_ = 0, endLimit_ = 0;
};
