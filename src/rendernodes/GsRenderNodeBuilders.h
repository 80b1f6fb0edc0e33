#pragma once

#include "render/Forward.h"

#include <cstdint>

class GsInstance;
class GsLinestrip;
class GsPolyline;
class GsTristrip;
class GsView;

// From a drawable to the render node of one of its instances: what GsDrawable::buildRenderNode calls. In a view that
// updates in place an existing node stays and the instance gets a change packet for it; the mask then tells what has
// changed. Main thread.

void buildPolylineRenderNode(GsInstance& instance, GsView& view, GsPolyline& polyline, uint32_t staleMask);
void buildLinestripRenderNode(GsInstance& instance, GsView& view, GsLinestrip& linestrip, uint32_t staleMask);
void buildTristripRenderNode(GsInstance& instance, GsView& view, GsTristrip& shell, uint32_t staleMask);

void buildPointRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Point<double>& point);
void buildPointArrayRenderNode(GsInstance& instance, GsView& view, VYR::Objects::PointArray<double>& points);

void buildCircleRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Circle<double>& circle,
                           uint32_t staleMask);
void buildCircularArcRenderNode(GsInstance& instance, GsView& view, VYR::Objects::CircleArc<double>& arc,
                                uint32_t staleMask);
void buildEllipseRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Ellipse<double>& ellipse);
void buildEllipticalArcRenderNode(GsInstance& instance, GsView& view, VYR::Objects::EllipseArc<double>& arc);
void buildNurbsCurveRenderNode(GsInstance& instance, GsView& view, VYR::Objects::NurbsCurve<double>& curve);
void buildRayRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Ray<double>& ray);
void buildXLineRenderNode(GsInstance& instance, GsView& view, VYR::Objects::XLine<double>& line);

void buildTorusRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Torus<double>& torus);
void buildCylinderRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Cylinder<double>& cylinder);
void buildConeRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Cone<double>& cone);
void buildBoxRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Box<double>& box);
void buildSphereRenderNode(GsInstance& instance, GsView& view, VYR::Objects::Sphere<double>& sphere);

/// Has lines built with dashes that run on over their corners, or not, until the end of a scope.
class GsLinetypeGenerationGuard {
public:
    GsLinetypeGenerationGuard(GsView& view, bool on);
    ~GsLinetypeGenerationGuard();
    GsLinetypeGenerationGuard(const GsLinetypeGenerationGuard&) = delete;

private:
    GsView& m_view;
    const bool m_saved;
};
