#pragma once

#include "scene/GsDrawable.h"

class GsChangeRecord;
class GsNode;
class GsStdContainer;
class KV_Matrix;

/// The children of a container in drawing order, and the walks over them that all containers share. Children that were
/// taken out may leave a hole, a null entry, until the next compaction; the walks skip holes. Main thread.
class GsChildArray {
public:
    GsDrawableList items;
    bool hasHoles = false;

    void append(GsPtr<GsDrawable> child) { items.push_back(std::move(child)); }
    /// The place of the child's first occurrence, -1 when there is none.
    ptrdiff_t indexOf(const GsDrawable* child) const;
    void removeHoles();
    /// Gives memory back when most of the room is unused.
    void shrink();
    /// Empties the array before it lets go of the children, so that what they do while they go sees no half-done state.
    void clear() {
        hasHoles = false;
        if (!items.empty())
            letGo();
    }
    /// Hands everything over to another array, which takes no more room than it needs.
    GsChildArray take();

    void draw(GsViewState& view) const;
    void traverse(GsTraversalRequest& request, uint8_t flags) const;
    void accept(GsVisitor& visitor) const;
    void drawPath(GsViewState& view, const GsChangeRecord& path) const;
    /// As GsContainer::moveChild.
    bool move(GsNode& node, GsNode* anchor, uint32_t mode);
    GsPtr<GsStdContainer> cloneForSubHighlight(const GsMarkerList& markers, bool inheritedFlag) const;
    /// The children to which a transform of the whole content has to be applied; empty when one refuses the matrix.
    GsDrawableList transformable(const KV_Matrix& matrix) const;

private:
    void letGo();
};
