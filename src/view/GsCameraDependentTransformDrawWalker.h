#pragma once

#include "scene/GsVisitor.h"

#include <cstddef>

class GsView;
struct GsCameraDependentRecord;

/// Draws a node again from the drawable whose transform depends on the camera to the end of that transform. Made by the
/// view for one record; main thread.
class GsCameraDependentTransformDrawWalker : public GsVisitorVisitBase {
public:
    GsCameraDependentTransformDrawWalker(GsView& view, const GsCameraDependentRecord& record)
        : m_view(view), m_record(record) {}

    void visitStdGenericNode(GsNode& node) override;
    void visitGeometryModifierSet(GsContainer& container) override;
    void visitTessellationSet(GsContainer& container) override;
    void visitContainer(GsContainer& container) override;
    void visitDrawable(GsDrawable& drawable) override;
    void visitDefault(GsDrawable& drawable) override { visitDrawable(drawable); } // render buffers

private:
    GsView& m_view;
    const GsCameraDependentRecord& m_record;
    size_t m_depth = 0; ///< of the transform stack within the recorded transform; 0 before and after it
};
