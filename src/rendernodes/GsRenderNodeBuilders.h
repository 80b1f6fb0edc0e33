#pragma once

class GsViewState;

// The source has the bodies of buildRenderNode for the drawables of lines, curves, solids, shells and points: from a
// drawable to the render node of one of its instances. In a view that updates in place an existing node stays and the
// instance gets a change packet for it; the mask then tells what has changed. Main thread.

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
