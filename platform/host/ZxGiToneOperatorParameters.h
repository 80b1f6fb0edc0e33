/// Tone operator of a viewport; photographic exposure is the kind that viewports store.
#pragma once
#include "host/ZxRxObject.h"

// Stores an on switch, a mode and three numbers independently of each other and without checks.
class ZxGiToneOperatorParameters : public ZxRxObject {
    ZXRX_CLASS(ZxGiToneOperatorParameters)
    bool isActive() const { return m_active; }
    double setting1() const { return m_settings[0]; }
    double setting2() const { return m_settings[1]; }
    double setting3() const { return m_settings[2]; }
    int mode() const { return m_mode; }
    void setActive(bool on) { m_active = on; }
    // Replaces all three; to change one, pass the other two back in from their getters.
    void setSettings(double first, double second, double third) {
        m_settings[0] = first;
        m_settings[1] = second;
        m_settings[2] = third;
    }
    void setMode(int mode) { m_mode = mode; }

private:
    // Off at first, and setting values doesn't switch it on: that takes setActive(true).
    bool m_active = false;
    double m_settings[3] = {0, 0, 0};
    int m_mode = 0;
};

// Exposure and white point have fields of their own, so they neither show in setting1 to setting3
// nor change with setSettings.
class ZxGiPhotographicExposureParameters : public ZxGiToneOperatorParameters {
    ZXRX_CLASS(ZxGiPhotographicExposureParameters)
    double exposure() const { return m_exposure; }
    double whitePoint() const { return m_whitePoint; }
    void setExposure(double exposure) { m_exposure = exposure; }
    void setWhitePoint(double whitePoint) { m_whitePoint = whitePoint; }

private:
    double m_exposure = 4.0, m_whitePoint = 6500.0;
};
