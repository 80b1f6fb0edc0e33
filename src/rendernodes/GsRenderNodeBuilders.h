#pragma once

#include "render/Forward.h"

#include <cstdint>

class GsInstance;
class GsViewState;

// From a drawable to the render node of one of its instances. The source also has the bodies of buildRenderNode for the
// drawables of lines, curves, shells and points. In a view that updates in place an existing node stays and the
// instance gets a change packet for it; the mask then tells what has changed. Main thread.

void buildNurbsCurveRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::NurbsCurve<double>& curve);
void buildTorusRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Torus<double>& torus);
void buildCylinderRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Cylinder<double>& cylinder);
void buildConeRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Cone<double>& cone);
void buildBoxRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Box<double>& box);
void buildSphereRenderNode(GsInstance& instance, GsViewState& view, VYR::Objects::Sphere<double>& sphere);
/// Asks for its levels of detail by itself.
void buildLODRenderNode(GsInstance& instance);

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
