#pragma once

#include "drawables/containers/GsStdContainer.h"

/// Finished content of a main model: generic scene nodes among the children know their place, so that one of very many
/// is found, taken out or moved at once. What is taken out leaves a hole; additions remove the holes when there are
/// enough of them to be worth the way through all children. Main thread.
class GsIndexedGeomContainer : public GsContainerWithBounds {
public:
    /// Takes over the source's children.
    explicit GsIndexedGeomContainer(GsStdContainer& source);
    ~GsIndexedGeomContainer() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::IndexedGeomContainer; }
    std::string className() const override { return "GsIndexedGeomContainer"; }
    void accept(GsVisitor& visitor) override;

    void addChild(GsPtr<GsDrawable> child) override;
    void removeChild(GsDrawable* child) override;
    bool containsChild(const GsDrawable* child) const override { return indexOf(child) >= 0; }
    bool moveChild(GsNode& node, GsNode* anchor, uint32_t mode) override;
    /// All or nothing: when one child refuses the matrix, nothing moves. The box stays as it is.
    bool transformChildren(const ZxGeMatrix3d& matrix) override;

private:
    ptrdiff_t indexOf(const GsDrawable* child) const;
    void removeHoles();
    void renumber(size_t from);
    void moveTo(size_t from, size_t to);

    size_t m_holes = 0;
};
