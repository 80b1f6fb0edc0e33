#pragma once

#include "common/GsChangeCounter.h"
#include "render/Forward.h"
#include "render/geometry/Vec.h"
#include "render/objects/AutoPtr.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

class GsDrawView;
class GsLight;
class GsViewState;
class ZxCmColor;

/// What a light gives to one view: its colour with all factors of light and view, and how it weakens with distance.
struct GsLightFilter {
    VYR::Objects::float3 color;
    int attenuationType = 0; ///< 0 constant, 1 linear, 2 inverse square
    bool useLimits = false;
    float limitStart = 0, limitEnd = 0;
};

/// The lights that go with the camera. Directions of travel in the view's space, y down.
struct GsDefaultLights {
    struct Distant {
        VYR::Objects::float3 direction, color;
        bool operator==(const Distant&) const = default;
    };
    VYR::Objects::float3 ambient;
    std::array<Distant, 2> distant;
    bool operator==(const GsDefaultLights&) const = default;
};

/// Default and user lights of a view, with the kind of lighting in force during its walk. Member of GsViewState, main
/// thread.
class GsViewLighting {
public:
    enum Kind : uint32_t { kNoDevice = 0, kSceneLights = 1, kDefaultLights = 2 };
    /// A photometric light of this intensity shines like a plain one.
    static constexpr double kReferenceIntensity = 1500.0;

    explicit GsViewLighting(GsViewState& view) : m_view(view) {}
    GsViewLighting(const GsViewLighting&) = delete;

    void copyFrom(const GsViewLighting& other);
    /// Before each pass: the default lights and the kind of lighting that it starts with.
    void rebuildLightSet();
    /// Hands the settings of a viewport that was read during a pass to the picture of the same pass.
    void showSettings();
    /// Posts the default lights to a draw view when they have changed since.
    void showDefaultLights(GsDrawView& view) const;
    /// Hands the kind in force to what is drawn from here on.
    void applyLightingKind();

    bool isDefaultLightingOn() const noexcept { return m_defaultLightingOn; }
    /// Answers whether that is a change.
    bool setDefaultLightingOn(bool on);
    /// What the host has set on the view holds as long as no viewport says otherwise.
    bool isHostsDefaultLightingOn() const noexcept { return m_hostsDefaultLightingOn; }
    bool setHostsDefaultLightingOn(bool on);
    /// Null: the usual one.
    void setAmbientColor(const ZxCmColor* color);
    /// From -10, dark, through 0 to 10. These answer whether the factor changed.
    bool setBrightness(double brightness);
    bool setContrastFactor(double factor);
    double brightnessScale() const noexcept { return m_brightnessScale; }
    /// The colour of a light as the brightness wants it; photographs are exposed instead.
    VYR::Objects::float3 brightened(const VYR::Objects::float3& color) const {
        return m_exposed || !isScaled() ? color : scaled(color, m_brightnessScale);
    }
    bool isPhotometric() const noexcept { return m_photometric; }
    /// `exposed`: colours of lights without a place are those of a photograph, too.
    void setPhotometric(bool on, bool exposed) noexcept;
    /// A photograph under an open sky is exposed for daylight: photometric lights show fainter.
    void setDaylight(bool on);
    /// Of the last change of what the view does to the colours of lights.
    uint64_t brightnessStamp() const noexcept { return m_brightnessStamp; }
    /// Of the last change of the default lights or their switch.
    uint64_t stamp() const noexcept { return m_stamp; }

    uint32_t kind() const noexcept { return m_kinds.back(); }
    void pushKind(uint32_t kind);
    void popKind() {
        if (m_kinds.size() > 1)
            m_kinds.pop_back();
    }

    /// Body: beside GsLight.
    GsLightFilter lightFilterFor(const GsLight& light) const;
    /// How brightly a photometric light shows in the picture.
    static float photometricScale(double intensity, bool daylight);

    /// None before the first pass on a device.
    const std::optional<GsDefaultLights>& defaultLights() const noexcept { return m_defaultLights; }

private:
    void rebuildDefaultLights();
    bool isScaled() const;
    /// A factor that one step of eight bits can't show changes nothing.
    static VYR::Objects::float3 scaled(const VYR::Objects::float3& color, float factor);
    bool showsSceneLights() const;

    GsViewState& m_view;
    static constexpr float kAmbient = 0.3f;
    VYR::Objects::float3 m_ambient{kAmbient, kAmbient, kAmbient};
    bool m_defaultLightingOn = false, m_hostsDefaultLightingOn = false;
    float m_ambientScale = 1.0f;
    float m_brightnessScale = 1.0f;
    bool m_photometric = false;
    bool m_exposed = false;
    bool m_daylight = false;
    uint64_t m_brightnessStamp = 0;
    uint64_t m_stamp = GsChangeCounter::next();
    std::vector<uint32_t> m_kinds{kDefaultLights};
    std::optional<GsDefaultLights> m_defaultLights;
};

/// The default lights as the render library has them, still relative to the camera.
VYR::Objects::AutoPtr<VYR::Devices::GraphicScheme>
buildDefaultLightScheme(const std::optional<GsDefaultLights>& lights);
