// The plane in which all of something lies, in the space of its points.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

namespace VYR::Devices {

struct FlatPlace {
    double3 normal, middle; // the normal of a straight line that isn't level: none
    double size = 0;        // of what lies there
    double rounded = 0;     // how far its points may lie out of the plane, if only by single precision
    double3 way;            // of a single straight line, which lies in other planes as well
    double moved = 0;       // how far single precision moves the ends of that line
    double3 box{};          // the sides of the box around it

    // A point or a straight line lies in many planes; that of the plan is the one that counts until FlatAreas know
    // more.
    static std::optional<FlatPlace> Of(const SBox3& box, std::uint32_t count,
                                       const std::function<double3(std::uint32_t)>& pointAt);
    // The same of a single thing, whose points may make one straight line.
    static std::optional<FlatPlace> OfThing(const SBox3& box, std::uint32_t count,
                                            const std::function<double3(std::uint32_t)>& pointAt);
    // Of points that lie nearly in one plane, as measured ones do: three far from each other, and the outermost on both
    // sides of their plane. Of others none.
    static std::vector<double3> OuterPoints(std::uint32_t count, const std::function<double3(std::uint32_t)>& pointAt);
    // The same in the space that the matrix leads to.
    FlatPlace In(const Matrix4<double>& space) const;
    double3 BoxIn(const Matrix4<double>& space) const;
    // The point is in single precision.
    bool Holds(const double3& point) const;
};

} // namespace VYR::Devices
