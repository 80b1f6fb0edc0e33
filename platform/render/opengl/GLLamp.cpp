/*
 * Bounds a lamp's light by a distance and an angle and tests boxes in world space against both.
 * The constructor shortens the light's range to where attenuation makes it too faint and picks the
 * angle by the kind of light. Reaches measures the distance to the box itself but the angle to a
 * sphere around it, so it can say yes to a box that stays dark.
 */
#include "render/opengl/GLLamp.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace VYR::Devices {

GLLamp::GLLamp(int number, LightInstance& light, float brightness) : number(number) {
    constexpr int kPhotometricSpot = 2; // of lighting modes
    const BasicLightProperties& values = light.LightProperties();
    place = values.Position();
    way = Normalize(double3(values.Direction()));
    reach = values.Range() > 0 ? double(values.Range()) : std::numeric_limits<double>::infinity();
    // Where it is too faint to change a picture it doesn't count.
    constexpr double kFaint = 1.0 / 1024;
    const float3 colour = values.Color(), shine = values.SpecularColor(), fall = values.Attenuation();
    const double strongest = double(std::max({colour.x, colour.y, colour.z, shine.x, shine.y, shine.z})) *
                             double(light.mUnitFactor * brightness);
    // With strongest 1 and attenuation (0, 0, 1), lost is -1024 and the reach sqrt(4096) / 2 = 32.
    const double lost = double(fall.x) - strongest / kFaint; // fall.z d d + fall.y d + lost = 0
    if (fall.z > 0)
        reach = std::min(reach, (std::sqrt(std::max(double(fall.y) * fall.y - 4 * fall.z * lost, 0.0)) - fall.y) /
                                    (2 * double(fall.z)));
    else if (fall.y > 0)
        reach = std::min(reach, std::max(-lost / fall.y, 0.0));
    const double cone = values.SpotlightCone().y;
    // A spot light gives the full angle of its cone, a photometric spot the cosine of half of it.
    angle = values.Kind() == kSpotLight ? cone / 2
            : values.Kind() == kPhotometricLight && light.LightingMode()->Kind() == kPhotometricSpot
                ? std::acos(std::clamp(cone, -1.0, 1.0))
                : std::numbers::pi;
}

bool GLLamp::Reaches(const SBox3& box) const {
    const double3 to = (box.mMin + box.mMax) * 0.5 - place;
    const double size = Length(box.mMax - box.mMin) / 2, away = Length(to);
    // Inside the sphere there is no angle to compare: size / away would exceed 1 in asin below, or
    // away be 0.
    if (away <= size)
        return true;
    double3 least; // to the nearest point
    for (int axis = 0; axis < 3; ++axis)
        least[axis] = std::clamp(place[axis], box.mMin[axis], box.mMax[axis]) - place[axis];
    return Length(least) <= reach &&
           std::acos(std::clamp(Dot(to, way) / away, -1.0, 1.0)) <= angle + std::asin(size / away);
}

} // namespace VYR::Devices
