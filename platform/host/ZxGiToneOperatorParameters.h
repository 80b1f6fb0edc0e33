// Tone operator of a viewport; photographic exposure is the kind that viewports store.
#pragma once
#include "host/ZxRxObject.h"

class ZxGiToneOperatorParameters : public ZxRxObject {
    ZXRX_CLASS(ZxGiToneOperatorParameters)
    bool isActive() const { return active_; }
    double setting1() const { return settings_[0]; }
    double setting2() const { return settings_[1]; }
    double setting3() const { return settings_[2]; }
    int mode() const { return mode_; }
    void setActive(bool on) { active_ = on; }
    void setSettings(double first, double second, double third) {
        settings_[0] = first;
        settings_[1] = second;
        settings_[2] = third;
    }
    void setMode(int mode) { mode_ = mode; }

private:
    bool active_ = false;
    double settings_[3] = {0, 0, 0};
    int mode_ = 0;
};

class ZxGiPhotographicExposureParameters : public ZxGiToneOperatorParameters {
    ZXRX_CLASS(ZxGiPhotographicExposureParameters)
    double exposure() const { return exposure_; }
    double whitePoint() const { return whitePoint_; }
    void setExposure(double exposure) { exposure_ = exposure; }
    void setWhitePoint(double whitePoint) { whitePoint_ = whitePoint; }

private:
    double exposure_ = 4.0, whitePoint_ = 6500.0;
};
