/*
 * Builds a GsLight from what a host light object says about itself. makeLight has create choose
 * the traits for the drawable type, lets the object call their setters through callSetAttributes,
 * and returns the light that they filled. The traits are layered: a base owns the light and takes
 * the settings shared by all types, a middle layer adds position, target and attenuation, and the
 * last classes add what is special to spot, point and web lights. Distant lights sit directly on
 * the base.
 */
#include "capture/objects/GsLightTraits.h"

#include "common/GsHostColors.h"
#include "common/GsHostQueries.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiEnums.h"
#include "host/ZxGiLightTraits.h"
#include "shading/GsLight.h"

#include <algorithm>

namespace {

/// In a record of shadow parameters: the dimensions are a direction.
constexpr int32_t kDirectionCode = 255;
// In radians, 160 × π / 180. setHotspotAndFalloff refuses a falloff above it.
constexpr double kWidestCone = 2.79252680319; // 160 degrees

// The overload is picked at compile time from the light's type: a distant light ignores a
// direction that comes inside a shadow record, while a placed light stores it at unit length.
void setDirection(GsDistantLight&, const ZxGeVector3d&) {}
void setDirection(GsPlacedLight& light, const ZxGeVector3d& direction) { light.direction = direction.normal(); }

/// What all lights have.
template <typename Host, typename Light>
class LightTraits : public GsLightTraits, public Host {
public:
    // The slot is looked up once, but isA loads its content at each call, so a class put in the
    // slot after construction is still found.
    explicit LightTraits(const wchar_t* name) : m_class(zxrxClassSlot(name)) {}
    ZxRxClass* isA() const override { return m_class.load(std::memory_order_acquire); }
    ZxGiDrawableTraits& traits() override { return *this; }
    GsLight& light() const override { return *m_light; }

    void setOn(bool on) override { m_light->isOn = on; }
    bool isOn() const override { return m_light->isOn; }
    // Negative values are raised to 0, so -2 is stored as 0.
    void setIntensity(double value) override { m_light->intensity = std::max(value, 0.0); }
    double intensity() const override { return m_light->intensity; }
    void setLightColor(const ZxCmColor& color) override { convertCmColor(m_light->color, color); }
    // Answers white whatever was set, as the light holds the color in a converted form.
    ZxCmColor lightColor() const override { return ZxCmColor(255, 255, 255); }
    void setShadowParameters(const ZxGiShadowParameters& shadows) override {
        // With code 255 the three dimensions are the x, y and z of a direction. Such a record
        // isn't stored as shadows, so shadow parameters set earlier survive it.
        if (shadows.extendedShape == kDirectionCode)
            setDirection(*m_light, {shadows.extendedLength, shadows.extendedWidth, shadows.extendedRadius});
        else
            m_light->shadows = shadows;
    }
    void shadowParameters(ZxGiShadowParameters& shadows) const override { shadows = m_light->shadows; }

    void setPhysicalIntensity(double value) override { m_light->physicalIntensity = value; }
    double physicalIntensity() const override { return m_light->physicalIntensity; }
    void setLampColor(double r, double g, double b) override { m_light->lampColor = {r, g, b}; }
    void lampColor(double& r, double& g, double& b) const override {
        r = m_light->lampColor[0];
        g = m_light->lampColor[1];
        b = m_light->lampColor[2];
    }

protected:
    // Made together with the traits, so setters can write without a null check. The pointer is
    // const but the light isn't, which lets const methods hand it out for writing.
    const GsPtr<Light> m_light{new Light};

private:
    const ZxRxClassSlot& m_class;
};

class DistantTraits final : public LightTraits<ZxGiDistantLightTraits, GsDistantLight> {
public:
    DistantTraits() : LightTraits(L"QorDistantLightTraits") {}
    // Stored as given, not brought to unit length, unlike the direction of a placed light.
    void setLightDirection(const ZxGeVector3d& direction) override { m_light->direction = direction; }
    ZxGeVector3d lightDirection() const override { return m_light->direction; }
    void setIsSunlight(bool on) override { m_light->isSun = on; }
    bool isSunlight() const override { return m_light->isSun; }
    void setSkyParameters(const ZxGiSkyParameters& sky) override { m_light->sky = sky; }
    void skyParameters(ZxGiSkyParameters& sky) const override { sky = m_light->sky; }
};

/// What lights with a place have.
template <typename Host, typename Light>
class PlacedTraits : public LightTraits<Host, Light> {
public:
    using LightTraits<Host, Light>::LightTraits;
    void setPosition(const ZxGePoint3d& position) override { this->m_light->position = position; }
    ZxGePoint3d position() const override { return this->m_light->position; }
    void setTargetLocation(const ZxGePoint3d& target) override {
        this->m_light->target = target;
        // A new target drops the stored direction, so order matters: a direction from a shadow
        // record lasts only if it comes after the target.
        this->m_light->direction.reset();
    }
    ZxGePoint3d targetLocation() const override { return this->m_light->target; }
    void setAttenuation(const ZxGiLightAttenuation& value) override { this->m_light->attenuation = value; }
    void lightAttenuation(ZxGiLightAttenuation& value) const override { value = this->m_light->attenuation; }
};

template <typename Host>
class PointTraits : public PlacedTraits<Host, GsPointLight> {
public:
    using PlacedTraits<Host, GsPointLight>::PlacedTraits;
    // The flag is independent of the target point: setTargetLocation doesn't turn it on.
    void setHasTarget(bool on) override { this->m_light->hasTarget = on; }
    bool hasTarget() const override { return this->m_light->hasTarget; }
};

class SpotTraits final : public PlacedTraits<ZxGiSpotLightTraits, GsSpotLight> {
public:
    SpotTraits() : PlacedTraits(L"QorSpotLightTraits") {}
    bool setHotspotAndFalloff(double hotspot, double falloff) override {
        // Both angles are in radians. The test is a negated conjunction so that NaN fails it too.
        // Hotspot 0.5 with falloff 1.0 is stored; 1.0 with 0.5 is refused, and both former values
        // stay.
        if (!(hotspot >= 0 && hotspot <= falloff && falloff <= kWidestCone))
            return false;
        m_light->hotspot = hotspot;
        m_light->falloff = falloff;
        return true;
    }
    double hotspot() const override { return m_light->hotspot; }
    double falloff() const override { return m_light->falloff; }
};

class WebTraits final : public PointTraits<ZxGiWebLightTraits> {
public:
    WebTraits() : PointTraits(L"QorWebLightTraits") {}
    void setWebFile(const std::wstring& file) override { web().file = file; }
    void webFile(std::wstring& file) const override { file = web().file; }
    void setWebRotation(const ZxGeVector3d& rotation) override { web().rotation = rotation; }
    void webRotation(ZxGeVector3d& rotation) const override { rotation = web().rotation; }
    void setWebFlux(double flux) override { web().flux = flux; }
    double webFlux() const override { return web().flux; }
    void setWebCodeA(uint32_t code) override { web().codeA = code; }
    uint32_t webCodeA() const override { return web().codeA; }
    void setWebCodeB(uint32_t code) override { web().codeB = code; }
    uint32_t webCodeB() const override { return web().codeB; }
    void setWebFlag(bool on) override { web().flag = on; }
    bool webFlag() const override { return web().flag; }

private:
    // Const yet writable, since it goes through the pointer to the light; this way getters and
    // setters share it.
    GsPointLight::Web& web() const { return m_light->web; }
};

} // namespace

std::unique_ptr<GsLightTraits> GsLightTraits::create(uint32_t drawableType) {
    switch (drawableType) {
    case kDistantLight:
        return std::make_unique<DistantTraits>();
    case kPointLight:
        // A plain point light needs nothing beyond PointTraits, so the template is used directly
        // and gets its class name here, where the other traits pass their own.
        return std::make_unique<PointTraits<ZxGiPointLightTraits>>(L"QorPointLightTraits");
    case kSpotLight:
        return std::make_unique<SpotTraits>();
    case kWebLight:
        return std::make_unique<WebTraits>();
    default:
        return nullptr;
    }
}

GsPtr<GsLight> makeLight(ZxGiDrawable& object, uint32_t drawableType) {
    const std::unique_ptr<GsLightTraits> traits = GsLightTraits::create(drawableType);
    if (!traits)
        return nullptr;
    // The setters run inside this call, so the light is complete only after it.
    callSetAttributes(object, traits->traits());
    // The returned pointer takes its own reference before the local traits are destroyed and drop
    // theirs; that keeps the light alive.
    return &traits->light();
}
