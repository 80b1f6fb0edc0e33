// Geometry models that nodes share with drawables: each knows its exact box.
#pragma once

#include "render/geometry/SBox.h"
#include "render/objects/ARefCounted.h"

#include <vector>

namespace VYR::Objects {

// Keeps points and lines as counted models that report their box through one virtual call. Point
// models build that box from their coordinates, turned to double whatever T is, while both line
// models return the empty default, since they have no bounds. The clip polygon is a plain counted
// point list without a box.
template <class T>
using ListOfPoints3D = std::vector<Vec3<T>>;

template <class T>
class AModel : public ARefCounted {
public:
    // Empty for unbounded lines.
    virtual SBox3 ModelBox() const = 0;
};

// A closed polygon, whether or not the first point is repeated.
template <class T>
class ClipPolyline : public ARefCounted {
public:
    explicit ClipPolyline(const ListOfPoints3D<T>& points, bool option = false) : mPoints(points) {}
    const ListOfPoints3D<T>& Points() const { return mPoints; }

private:
    ListOfPoints3D<T> mPoints;
};

template <class T>
class Point : public AModel<T> {
public:
    explicit Point(const Vec3<T>& position) : mPosition(position) {}
    const Vec3<T>& Position() const { return mPosition; }
    void Position(const Vec3<T>& position) { mPosition = position; }
    // Both corners are the point itself, so the box has no size but is not empty.
    SBox3 ModelBox() const override { return {double3(mPosition), double3(mPosition)}; }

private:
    Vec3<T> mPosition;
};

template <class T>
class PointArray : public AModel<T> {
public:
    PointArray() = default;
    void AddPoint(T x, T y, T z) { mPoints.emplace_back(x, y, z); }
    int Count() const { return static_cast<int>(mPoints.size()); }
    // No range check: i must be from 0 to Count() - 1. A later AddPoint may move the points and
    // leave the reference dangling.
    Vec3<T>& operator[](int i) { return mPoints[static_cast<std::size_t>(i)]; }
    const Vec3<T>& operator[](int i) const { return mPoints[static_cast<std::size_t>(i)]; }
    SBox3 ModelBox() const override {
        SBox3 box;
        for (const Vec3<T>& point : mPoints)
            box.IncludePoint(double3(point));
        return box;
    }

private:
    ListOfPoints3D<T> mPoints;
};

// Half-infinite line.
template <class T>
class Ray : public AModel<T> {
public:
    // Unit length makes the distance a true length: with direction (0, 0, 5), distance 2 ends 2
    // from the origin, not 10.
    Ray(const Vec3<T>& basePoint, const Vec3<T>& direction) : mOrigin(basePoint), mDirection(Normalize(direction)) {}
    Vec3<T> Origin() const { return mOrigin; }
    Vec3<T> PointAtDistance(T distance) const { return mOrigin + mDirection * distance; }
    SBox3 ModelBox() const override { return {}; }

private:
    Vec3<T> mOrigin, mDirection;
};

// Infinite line.
template <class T>
class XLine : public AModel<T> {
public:
    XLine(const Vec3<T>& basePoint, const Vec3<T>& direction) : mPoint(basePoint), mDirection(Normalize(direction)) {}
    Vec3<T> Point() const { return mPoint; }
    // A negative distance runs the other way.
    Vec3<T> PointAtDistance(T distance) const { return mPoint + mDirection * distance; }
    SBox3 ModelBox() const override { return {}; }

private:
    Vec3<T> mPoint, mDirection;
};

} // namespace VYR::Objects
