#pragma once

#include "render/Forward.h"

#include <cstdint>

class GsInstance;
class GsLinestrip;
class GsPolyline;
class GsTristrip;
class GsViewState;

// From a drawable to the render node of one of its instances: what GsDrawable::buildRenderNode calls. In a view that
// updates in place an existing node stays and the instance gets a change packet for it; the mask then tells what has
// changed. Main thread.

void buildPolylineRenderNode(GsInstance& instance, GsViewState& view, GsPolyline& polyline, uint32_t staleMask);
void buildLinestripRenderNode(GsInstance& instance, GsViewState& view, GsLinestrip& linestrip, uint32_t staleMask);
void buildTristripRenderNode(GsInstance& instance, GsViewState& view, GsTristrip& shell, uint32_t staleMask);

void buildPointRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Point<double>& point);
void buildPointArrayRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::PointArray<double>& points);

void buildCircleRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Circle<double>& circle,
                           uint32_t staleMask);
void buildCircularArcRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::CircleArc<double>& arc,
                                uint32_t staleMask);
void buildEllipseRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Ellipse<double>& ellipse);
void buildEllipticalArcRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::EllipseArc<double>& arc);
void buildNurbsCurveRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::NurbsCurve<double>& curve);
void buildRayRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Ray<double>& ray);
void buildXLineRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::XLine<double>& line);

/// The picture shows its pixels as they are, whatever the colour and the lights.
void buildImageRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Image<double>& image);

void buildTorusRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Torus<double>& torus);
void buildCylinderRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Cylinder<double>& cylinder);
void buildConeRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Cone<double>& cone);
void buildBoxRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Box<double>& box);
void buildSphereRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Sphere<double>& sphere);

/// Has lines built with dashes that run on over their corners, or not, until the end of a scope.
class GsLinetypeGenerationGuard {
public:
    GsLinetypeGenerationGuard(GsViewState& view, bool on);
    ~GsLinetypeGenerationGuard();
    GsLinetypeGenerationGuard(const GsLinetypeGenerationGuard&) = delete;

private:
    GsViewState& m_view;
    const bool m_saved;
};
