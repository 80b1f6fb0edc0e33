// Solid models; each triangulates itself as a closed surface with outward normals, counter-clockwise from outside.
#pragma once

#include "render/geometry/AModel.h"

namespace VYR::Objects {

template <class T>
class ASolid : public AModel<T> {
public:
    /// Smooth when the solid is seen so many pixels large.
    virtual void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                             std::vector<std::uint32_t>& indices, double pixels = 0) const = 0;
};

template <class T>
class Torus : public ASolid<T> {
public:
    Torus(const Vec3<T>& centre, T majorRadius, T minorRadius, const Vec3<T>& normal)
        : mCentre(centre), mMajorRadius(majorRadius), mMinorRadius(minorRadius), mNormal(normal) {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     double pixels = 0) const override;

private:
    Vec3<T> mCentre;
    T mMajorRadius, mMinorRadius;
    Vec3<T> mNormal;
};

template <class T>
class Cylinder : public ASolid<T> {
public:
    Cylinder(const Vec3<T>& basePoint, const Vec3<T>& axis, T axisLength, T radius)
        : mBase(basePoint), mAxis(axis), mLength(axisLength), mRadius(radius) {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     double pixels = 0) const override;

private:
    Vec3<T> mBase, mAxis;
    T mLength, mRadius;
};

// The radius is that at the base point, the tip lies at the end of the axis.
template <class T>
class Cone : public ASolid<T> {
public:
    Cone(const Vec3<T>& basePoint, const Vec3<T>& axis, T axisLength, T radius)
        : mBase(basePoint), mAxis(axis), mLength(axisLength), mRadius(radius) {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     double pixels = 0) const override;

private:
    Vec3<T> mBase, mAxis;
    T mLength, mRadius;
};

// Spanned by three edges; the lengths are those of the edges.
template <class T>
class Box : public ASolid<T> {
public:
    Box(const Vec3<T>& corner, const Vec3<T>& edge1, const Vec3<T>& edge2, const Vec3<T>& edge3, T length1, T length2,
        T length3)
        : mCorner(corner), mEdge{edge1, edge2, edge3} {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     double pixels = 0) const override;

private:
    Vec3<T> mCorner, mEdge[3];
};

template <class T>
class Sphere : public ASolid<T> {
public:
    Sphere(const Vec3<T>& centre, T radius) : mCentre(centre), mRadius(radius) {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     double pixels = 0) const override;

private:
    Vec3<T> mCentre;
    T mRadius;
};

} // namespace VYR::Objects
