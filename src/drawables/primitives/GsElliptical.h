/*
 * Wraps the render library's double-precision curves for whole ellipses and for arcs as geometry
 * of the scene. The constructors take the shape in the host's terms, and each drawable holds its
 * one curve from then on. Drawing, bounds and render nodes are declared alike for both classes,
 * which differ in the curve's type and in the arc's angles and type.
 */
#pragma once

#include "host/ZxGePoint3d.h"
#include "render/geometry/Curve.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// An ellipse, as a line or filled, kept as a curve. Main thread.
class GsElliptical final : public GsGeometry {
public:
    GsElliptical(const ZxGePoint3d& centre, const ZxGeVector3d& majorAxis, const ZxGeVector3d& minorAxis,
                 double majorRadius, double minorRadius, bool filled, uint32_t drawFlags);

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Elliptical; }
    std::string className() const override { return "GsElliptical"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

    // The drawable holds the curve, so the reference must not outlive it. Although the method is
    // const, the curve can be changed through it.
    VYR::Objects::Ellipse<double>& curve() const noexcept { return *m_curve; }

private:
    VYR::Objects::AutoPtr<VYR::Objects::Ellipse<double>> m_curve;
};

/// A part of an ellipse. Main thread.
class GsEllipticalArc final : public GsGeometry {
public:
    /// The type is the host's.
    GsEllipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& majorAxis, const ZxGeVector3d& minorAxis,
                    uint32_t arcType, double majorRadius, double minorRadius, double startAngle, double endAngle,
                    bool filled, uint32_t drawFlags);

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::EllipticalArc; }
    std::string className() const override { return "GsEllipticalArc"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

    // As with the whole ellipse, a const arc gives out a curve that can be changed.
    VYR::Objects::EllipseArc<double>& curve() const noexcept { return *m_curve; }

private:
    VYR::Objects::AutoPtr<VYR::Objects::EllipseArc<double>> m_curve;
};
