#pragma once

#include "common/GsChangeCounter.h"
#include "render/AutoPtr.h"
#include "render/Forward.h"

#include <cstdint>
#include <vector>

class GsView;
class ZxCmColor;

/// Default and user lights of a view, with the kind of lighting in force during its walk. Member of GsView, main
/// thread.
class GsViewLighting {
public:
    enum Kind : uint32_t { kNoDevice = 0, kSceneLights = 1, kDefaultLights = 2 };

    explicit GsViewLighting(GsView& view) : m_view(view) {}
    GsViewLighting(const GsViewLighting&) = delete;

    void copyFrom(const GsViewLighting& other) {
        m_defaultLightingOn = other.m_defaultLightingOn;
        m_photometric = other.m_photometric;
        m_kinds = other.m_kinds;
    }
    void rebuildLightSet() {}
    /// Hands the kind in force to what is drawn from here on.
    void applyLightingKind() {}

    bool isDefaultLightingOn() const noexcept { return m_defaultLightingOn; }
    /// Answers whether that is a change.
    bool setDefaultLightingOn(bool on) {
        if (m_defaultLightingOn == on)
            return false;
        m_defaultLightingOn = on;
        touch();
        return true;
    }
    void setAmbientColor(const ZxCmColor&) {}
    /// These answer whether the factor changed.
    bool setBrightness(double) { return false; }
    bool setContrastFactor(double) { return false; }
    bool isPhotometric() const noexcept { return m_photometric; }
    void setPhotometric(bool on) noexcept { m_photometric = on; }
    uint64_t stamp() const noexcept { return m_stamp; }
    void touch() { m_stamp = GsChangeCounter::next(); }

    uint32_t kind() const noexcept { return m_kinds.back(); }
    void pushKind(uint32_t kind) { m_kinds.push_back(kind); }
    void popKind() {
        if (m_kinds.size() > 1)
            m_kinds.pop_back();
    }

    /// The default lights for the draw thread; null until there are any.
    VYR::Devices::GraphicScheme* scheme() const noexcept { return nullptr; }

private:
    [[maybe_unused]] GsView& m_view;
    bool m_defaultLightingOn = false;
    bool m_photometric = false;
    uint64_t m_stamp = GsChangeCounter::next();
    std::vector<uint32_t> m_kinds{kDefaultLights};
};
