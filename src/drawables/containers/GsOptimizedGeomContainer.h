#pragma once

#include "drawables/containers/GsStdContainer.h"

/// Finished content: the children, the box and the flags of a standard container, as they were. Main thread.
class GsOptimizedGeomContainer : public GsContainerWithBounds {
public:
    /// Takes over the source's children.
    explicit GsOptimizedGeomContainer(GsStdContainer& source);

    uint32_t drawableType() const noexcept override { return GsDrawableType::OptimizedGeomContainer; }
    std::string className() const override { return "GsOptimizedGeomContainer"; }
    void accept(GsVisitor& visitor) override;
};
