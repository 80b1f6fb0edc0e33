#pragma once

#include "capture/GsEntityTraits.h"
#include "scene/state/GsTraitsStack.h"

class GsStdGenericNode;
class GsViewState;

/// What the last entity of a block has said about itself, and what came of it. Its neighbours mostly say the same, and
/// then take that over instead of having their attributes made and applied. Belongs to the block's turn in the walk,
/// main thread.
class GsFormerEntity {
public:
    /// The entity's attributes are in force.
    GsFormerEntity(GsViewState& view, const GsEntityCalls& calls, const GsOwnTraits& values, uint32_t attributeFlags,
                   GsAttributeContainer* attributes);

    /// Whether what came of it serves for the node whose turn begins, should that say the same.
    bool canServe(const GsStdGenericNode& node, GsViewState& view) const;
    /// Whether it still does when the node has spoken.
    bool isUpToDate() const;

    const GsEntityCalls calls;
    const GsOwnTraits values;
    const uint32_t attributeFlags; ///< that the entity answered
    const GsPtr<GsAttributeContainer> attributes;
    const GsAttributeState state; ///< before the entity drew

private:
    const GsAttributeState m_around; // of the block
    const uint64_t m_invalidations;  // of attribute nodes
};
