/*
 * Describes solids and splines by their measures and leaves faces and lines to the render library.
 * The template base owns the shape and reads the bounds from it; the classes derived from it say
 * how host values become a shape and how a node is built for it. The shape is set in the
 * constructor and not exchanged afterwards, so a primitive with other measures is a new object.
 */
#pragma once

#include "host/Forward.h"
#include "older/KV_Segment_Set.h"
#include "render/geometry/ASolid.h"
#include "render/geometry/Curve.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

template <typename T>
class ZxArray;

/// A solid or a spline as the host describes it; the render library makes its faces or lines when it is first seen.
/// Main thread.
template <typename Shape>
class GsShapePrimitive : public GsGeometry {
public:
    // Takes two opposite corners of the shape's own box, so no faces have to be made for it. A
    // shape with an empty box leaves the bounds cleared.
    void computeBounds(GsBounds& bounds) const override {
        bounds.clear();
        const VYR::Objects::SBox3 box = m_shape->ModelBox();
        if (!box.IsEmpty()) {
            bounds.add(box.mMin.x, box.mMin.y, box.mMin.z);
            bounds.add(box.mMax.x, box.mMax.y, box.mMax.z);
        }
    }

protected:
    // Expects a shape fresh from new, which belongs to this object from here on.
    GsShapePrimitive(Shape* shape, uint32_t drawFlags) : GsGeometry(drawFlags), m_shape(shape) {}

    // GsBox keeps points that it derived from this shape; changing the shape in place would leave
    // them out of date.
    const VYR::Objects::AutoPtr<Shape> m_shape;
};

// The bodies of buildRenderNode are in rendernodes/GsRenderNodeBuilders.cpp.

class GsTorus final : public GsShapePrimitive<VYR::Objects::Torus<double>> {
public:
    GsTorus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& normal,
            uint32_t drawFlags);
    uint32_t drawableType() const noexcept override { return GsDrawableType::Torus; }
    std::string className() const override { return "GsTorus"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
};

class GsCylinder final : public GsShapePrimitive<VYR::Objects::Cylinder<double>> {
public:
    // There is no parameter for the height: the length of the axis is the height, so the axis must
    // not be normalized beforehand.
    GsCylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius, uint32_t drawFlags);
    uint32_t drawableType() const noexcept override { return GsDrawableType::Cylinder; }
    std::string className() const override { return "GsCylinder"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
};

class GsCone final : public GsShapePrimitive<VYR::Objects::Cone<double>> {
public:
    // As with the cylinder, the axis gives both the direction and the height.
    GsCone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius, uint32_t drawFlags);
    uint32_t drawableType() const noexcept override { return GsDrawableType::Cone; }
    std::string className() const override { return "GsCone"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
};

class GsBox final : public GsShapePrimitive<VYR::Objects::Box<double>> {
public:
    // The three edges start at the same corner, and their lengths are the box's dimensions: an
    // edge (2, 0, 0) makes it 2 long in that direction.
    GsBox(const ZxGePoint3d& corner, const ZxGeVector3d& edge1, const ZxGeVector3d& edge2, const ZxGeVector3d& edge3,
          uint32_t drawFlags);
    uint32_t drawableType() const noexcept override { return GsDrawableType::Box; }
    std::string className() const override { return "GsBox"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;

    /// Its corners with their normals and its triangles, for meshes that hold several boxes.
    const KV_Segment_Set& points() const;

private:
    // Mutable because points() is const. There is no lock, so the first call has to come from the
    // main thread like the others.
    mutable KV_Segment_Set m_points; ///< made when they are first asked for
};

class GsSphere final : public GsShapePrimitive<VYR::Objects::Sphere<double>> {
public:
    GsSphere(const ZxGePoint3d& centre, double radius, uint32_t drawFlags);
    uint32_t drawableType() const noexcept override { return GsDrawableType::Sphere; }
    std::string className() const override { return "GsSphere"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
};

/// A spline curve; weights count only when there are as many as control points.
class GsSpline final : public GsShapePrimitive<VYR::Objects::NurbsCurve<double>> {
public:
    // The weights may be empty. If their number differs from that of the control points, they are
    // passed on but marked as not to be used.
    GsSpline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
             const ZxArray<double>& weights, double tolerance, uint32_t drawFlags);
    // Asks about the linetype first and does nothing in this view when the spline is to be skipped
    // for it.
    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Spline; }
    std::string className() const override { return "GsSpline"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
};
