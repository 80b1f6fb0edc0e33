// Solid models; each triangulates itself as a closed surface with outward normals, counter-clockwise from outside.
#pragma once

#include "render/geometry/AModel.h"
#include "render/geometry/Matrix4.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Objects {

template <class T>
class ASolid : public AModel<T> {
public:
    /// Corners around what is round, unless it is seen large.
    static constexpr std::uint32_t kPlainCorners = 48;
    /// The corners are a multiple of 4. Triangles may go to each second, third ... of them; the number of corners
    /// around is still a multiple of 4, then. The facets tell which one of the plain solid each triangle is part of, or
    /// that it lies in one plane with others.
    virtual void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                             std::vector<std::uint32_t>& indices, std::uint32_t corners = kPlainCorners,
                             std::uint32_t step = 1, std::vector<std::uint32_t>* facets = nullptr) const = 0;

    /// How it is round: both ways like a sphere, or one way, around its axis.
    enum class Roundness : std::uint8_t { None, Around, BothWays };
    virtual Roundness HowRound() const { return Roundness::None; }
    /// Of what is round, the largest.
    virtual double Diameter() const { return 0; }
    /// The solid of size 1 that becomes this one where the matrix puts it; null: there is none. All solids of a class
    /// that have the same proportion share it.
    virtual AutoPtr<ASolid> Unit() const { return nullptr; }
    virtual Matrix4<double> FromUnit() const { return {}; }
    virtual double Proportion() const { return 0; }
};

template <class T>
class Torus : public ASolid<T> {
public:
    Torus(const Vec3<T>& centre, T majorRadius, T minorRadius, const Vec3<T>& normal)
        : mCentre(centre), mMajorRadius(majorRadius), mMinorRadius(minorRadius), mNormal(normal) {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     std::uint32_t corners = ASolid<T>::kPlainCorners, std::uint32_t step = 1,
                     std::vector<std::uint32_t>* facets = nullptr) const override;

    typename ASolid<T>::Roundness HowRound() const override { return ASolid<T>::Roundness::BothWays; }
    double Diameter() const override { return 2 * std::abs(double(mMajorRadius)) + 2 * std::abs(double(mMinorRadius)); }
    AutoPtr<ASolid<T>> Unit() const override;
    Matrix4<double> FromUnit() const override;
    double Proportion() const override { return double(mMinorRadius) / double(mMajorRadius); }

private:
    Vec3<T> mCentre;
    T mMajorRadius, mMinorRadius;
    Vec3<T> mNormal;
};

// Round about an axis, from the base point on. The radius is the one there.
template <class T>
class TurnedSolid : public ASolid<T> {
public:
    TurnedSolid(const Vec3<T>& basePoint, const Vec3<T>& axis, T axisLength, T radius)
        : mBase(basePoint), mAxis(axis), mLength(double(axisLength)), mRadius(double(radius)) {}

    typename ASolid<T>::Roundness HowRound() const override { return ASolid<T>::Roundness::Around; }
    double Diameter() const override { return 2 * std::abs(mRadius); }
    Matrix4<double> FromUnit() const override;

protected:
    const double3 mBase, mAxis;
    const double mLength, mRadius;
};

template <class T>
class Cylinder : public TurnedSolid<T> {
public:
    using TurnedSolid<T>::TurnedSolid;
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     std::uint32_t corners = ASolid<T>::kPlainCorners, std::uint32_t step = 1,
                     std::vector<std::uint32_t>* facets = nullptr) const override;
    AutoPtr<ASolid<T>> Unit() const override;
};

// Its tip lies at the end of the axis.
template <class T>
class Cone : public TurnedSolid<T> {
public:
    using TurnedSolid<T>::TurnedSolid;
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     std::uint32_t corners = ASolid<T>::kPlainCorners, std::uint32_t step = 1,
                     std::vector<std::uint32_t>* facets = nullptr) const override;
    AutoPtr<ASolid<T>> Unit() const override;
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
                     std::uint32_t corners = ASolid<T>::kPlainCorners, std::uint32_t step = 1,
                     std::vector<std::uint32_t>* facets = nullptr) const override;

private:
    Vec3<T> mCorner, mEdge[3];
};

template <class T>
class Sphere : public ASolid<T> {
public:
    Sphere(const Vec3<T>& centre, T radius) : mCentre(centre), mRadius(radius) {}
    SBox3 ModelBox() const override;
    void Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals, std::vector<std::uint32_t>& indices,
                     std::uint32_t corners = ASolid<T>::kPlainCorners, std::uint32_t step = 1,
                     std::vector<std::uint32_t>* facets = nullptr) const override;

    typename ASolid<T>::Roundness HowRound() const override { return ASolid<T>::Roundness::BothWays; }
    double Diameter() const override { return 2 * std::abs(double(mRadius)); }
    AutoPtr<ASolid<T>> Unit() const override;
    Matrix4<double> FromUnit() const override;

private:
    Vec3<T> mCentre;
    T mRadius;
};

} // namespace VYR::Objects
