#pragma once

#include "common/GsBounds.h"
#include "drawables/primitives/GsMergedShapes.h"

#include <vector>

/// Merged shapes are drawn kind by kind, each kind at the place of its first one. This knows where those lie that are
/// to be merged, and tells whether the next one can be drawn with its kind and nobody sees it. Belongs to what gathers
/// them, main thread.
class GsShapeOrder {
public:
    /// Whether something with that box may be drawn with its kind: before all of the kinds that began later, which it
    /// would cover by itself.
    bool canJoin(GsShapeKind kind, const GsBounds& box) const;
    /// Whether the box touches that of one of the kind.
    bool doesMeet(GsShapeKind kind, const GsBounds& box) const;
    void add(GsShapeKind kind, const GsBounds& box);
    void clear();

private:
    struct Kind {
        std::vector<GsBounds> boxes; ///< with a margin for rounding
        GsBounds all;
        size_t begin = 0; ///< the place of the first one among all
    };
    Kind m_kinds[kShapeKinds];
    size_t m_count = 0;
};
