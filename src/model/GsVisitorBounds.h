#pragma once

#include "common/GsBounds.h"
#include "scene/GsVisitor.h"

#include <cstdint>

/// Gathers the extents of the scene nodes that accept it, and whether all of them were valid. Main thread, made for one
/// query.
class GsVisitorBounds : public GsVisitorVisitBase {
public:
    bool isValid() const noexcept { return m_valid; }
    const GsBounds& bounds() const noexcept { return m_bounds; }

    void visitNode(GsNode& node) override;
    void visitStdGenericNode(GsNode& node) override;
    void visitViewportDrawContainer(GsContainer& container) override;
    void visitTessellationSet(GsContainer& container) override;
    void visitTessellation(GsContainer& container) override;
    void visitRegenTypesContainer(GsContainer& container) override;
    void visitIndexedGeomContainer(GsContainer& container) override;
    void visitOptimizedGeomContainer(GsContainer& container) override;
    void visitStdContainer(GsContainer& container) override;
    void visitDrawable(GsDrawable&) override {}

private:
    int32_t m_depth = 0; // of generic nodes being descended
    bool m_valid = true;
    GsBounds m_bounds;
};
