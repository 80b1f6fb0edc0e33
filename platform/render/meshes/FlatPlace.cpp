/*
 * Finds the plane in which a set of points lies, within limits that grow with the size of the set
 * and its distance from the origin, and carries that plane into other spaces. Of tries the planes
 * of the axes first, then a sloped plane through three points picked by Ways, which it checks
 * against the whole set. OfThing first asks whether the points make one straight line and then
 * hands Of just two of them, so that the line gets a way. Holds and In work on the result.
 */
#include "render/meshes/FlatPlace.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

namespace {

constexpr double kFlat = 1e-6; // of the size

// How far a point may leave the plane when its coordinates become less exact.
double Rounded(const double3& normal, const double3& point) {
    // Four times the 2^-24 by which rounding to float can move a number, relative to it: with the
    // normal along z and z = 1000 this gives about 0.00024.
    constexpr double kRounded = 1.0 / (1 << 22);
    return kRounded * (std::abs(normal.x * point.x) + std::abs(normal.y * point.y) + std::abs(normal.z * point.z));
}

// From the first point to the one farthest from it, and to the one farthest from their line: among some of them.
struct Ways {
    Ways(std::uint32_t count, const std::function<double3(std::uint32_t)>& pointAt) {
        // At most 64 points are looked at in each pass: a count of 1000 gives a step of 16 and
        // thus 63 points.
        const std::uint32_t step = count / 64 + 1;
        const double3 first = pointAt(0);
        const auto widen = [&](double3& farthest, const auto& lengthOf) {
            double longest = 0;
            for (std::uint32_t i = 1; i < count; i += step)
                if (const double3 way = pointAt(i) - first; lengthOf(way) > longest)
                    longest = lengthOf(farthest = way);
        };
        widen(along, [](const double3& way) { return Length(way); });
        // Needs the finished along: were that still zero, the cross products would be zero as
        // well.
        widen(aside, [&](const double3& way) { return Length(Cross(along, way)); });
    }
    double3 along, aside;
};

} // namespace

bool FlatPlace::Holds(const double3& point) const {
    return std::abs(Dot(normal, point - middle)) <= 4 * kFlat * size + Rounded(normal, point);
}

// Absolute entries make each side as long as the turned box can reach: sides 4, 2, 0 turned by 45
// degrees about z give (4 + 2) * 0.707 = 4.24 in x and y.
double3 FlatPlace::BoxIn(const Matrix4<double>& space) const {
    double3 sides;
    for (int axis = 0; axis < 3; ++axis)
        for (int own = 0; own < 3; ++own)
            sides[axis] += std::abs(space.m[own][axis]) * box[own];
    return sides;
}

FlatPlace FlatPlace::In(const Matrix4<double>& space) const {
    // Two ways in the plane, at right angles where it is level.
    const double3 along = Normalize(Cross(std::abs(normal.x) < 0.7 ? double3(1, 0, 0) : double3(0, 1, 0), normal));
    // The normal is rebuilt from two transformed ways in the plane, because uneven scaling would
    // tilt a normal that is transformed like a way.
    const double3 across = space.TransformVector(Cross(along, normal)), other = space.TransformVector(along);
    const double3 ahead = space.TransformVector(way);
    const double scale = way == double3() ? Length(other) : Length(ahead);
    return {Normalize(Cross(across, other)),
            space.TransformPoint(middle),
            scale * size,
            scale * rounded,
            Normalize(ahead),
            scale * moved,
            BoxIn(space)};
}

std::optional<FlatPlace> FlatPlace::Of(const SBox3& box, std::uint32_t count,
                                       const std::function<double3(std::uint32_t)>& pointAt) {
    const double3 size = box.mMax - box.mMin;
    const double flat = kFlat * std::max({size.x, size.y, size.z});
    // Refuses a box whose minimum lies above its maximum, as the sides are negative then; written
    // so that NaN is refused too.
    if (!(flat >= 0))
        return std::nullopt;
    const auto found = [&](const double3& normal, double distance, double away) {
        FlatPlace place{normal, (box.mMin + box.mMax) * 0.5, Length(size), 0, {}, 0, size};
        place.middle = place.middle - normal * (Dot(normal, place.middle) - distance);
        double3 farthest;
        for (int axis = 0; axis < 3; ++axis)
            farthest[axis] = std::max(std::abs(box.mMin[axis]), std::abs(box.mMax[axis]));
        place.rounded = std::max(away, Rounded(normal, farthest));
        if (count == 2) {
            place.way = Normalize(pointAt(1) - pointAt(0));
            place.moved = Rounded({1, 1, 1}, farthest);
        }
        return place;
    };
    const auto isStraight = [&](int axis) { return std::min(size[(axis + 1) % 3], size[(axis + 2) % 3]) <= flat; };
    // The z plane is taken even for a point or a level line, the others need two long sides. Sides
    // 0, 0, 3 thus find nothing here, while 5, 0, 3 give the normal y.
    for (const int axis : {2, 1, 0})
        if (size[axis] <= flat && (axis == 2 || !isStraight(axis))) {
            double3 normal;
            normal[axis] = 1;
            return found(normal, box.mMin[axis], size[axis]);
        }
    if (count == 2)
        return found({}, 0, 0);
    if (count < 3)
        return std::nullopt;
    const double3 first = pointAt(0);
    const Ways ways(count, pointAt);
    double3 normal = Cross(ways.along, ways.aside);
    // The cross product is as long as along times the distance of aside from its line, so that
    // distance must exceed a millionth of along.
    if (!(Length(normal) > kFlat * Dot(ways.along, ways.along)))
        return std::nullopt;
    normal = Normalize(normal);
    double away = 0; // where rounded points leave it, other things may lie in a plane that leans over a little
    for (std::uint32_t i = 1; i < count; ++i)
        if (away = std::max(away, std::abs(Dot(normal, pointAt(i) - first))); away > 4 * flat)
            return std::nullopt;
    return found(normal, Dot(normal, first), 2 * away);
}

std::vector<double3> FlatPlace::OuterPoints(std::uint32_t count, const std::function<double3(std::uint32_t)>& pointAt) {
    constexpr double kNearlyFlat = 1.0 / 16; // of the size
    if (count < 3)
        return {};
    const double3 first = pointAt(0);
    const Ways ways(count, pointAt);
    const double3 normal = Normalize(Cross(ways.along, ways.aside));
    double3 above, below;
    for (std::uint32_t i = 1; i < count; ++i) {
        const double3 way = pointAt(i) - first;
        double3& outer = Dot(normal, way) > 0 ? above : below;
        if (std::abs(Dot(normal, way)) > std::abs(Dot(normal, outer)))
            outer = way;
        // Tested while walking, so that thick things end early: with a longest way of 8 the limit
        // is 0.5.
        if (Dot(normal, above - below) > kNearlyFlat * Length(ways.along))
            return {};
    }
    return {first, first + ways.along, first + ways.aside, first + above, first + below};
}

std::optional<FlatPlace> FlatPlace::OfThing(const SBox3& box, std::uint32_t count,
                                            const std::function<double3(std::uint32_t)>& pointAt) {
    if (count < 3)
        return Of(box, count, pointAt);
    const double3 from = pointAt(0);
    double3 to = from;
    for (std::uint32_t i = 1; i < count; ++i)
        if (const double3 point = pointAt(i); Length(point - from) > Length(to - from))
            to = point;
    const double3 way = Normalize(to - from);
    const double flat = 4 * kFlat * Length(to - from) + Rounded({1, 1, 1}, from) + Rounded({1, 1, 1}, to);
    for (std::uint32_t i = 1; i < count; ++i)
        if (Length(Cross(way, pointAt(i) - from)) > flat)
            return Of(box, count, pointAt);
    // A count of two makes Of fill in way and moved, while the box still covers all the points.
    return Of(box, 2, [&](std::uint32_t i) { return i == 0 ? from : to; });
}

} // namespace VYR::Devices
