#pragma once

#include "capture/GsEntityTraits.h"
#include "scene/state/GsTraitsStack.h"

#include <memory>
#include <unordered_map>

class GsStdGenericNode;
class GsViewState;

/// What an entity of a block has said about itself, and what came of it. Others mostly say the same, and then take that
/// over instead of having their attributes made and applied. Belongs to the block's turn in the walk, main thread.
class GsFormerEntity {
public:
    /// The entity's attributes are in force.
    GsFormerEntity(GsViewState& view, const GsEntityCalls& calls, const GsOwnTraits& values, uint32_t attributeFlags,
                   GsAttributeContainer* attributes);

    /// Whether what came of it serves for the node whose turn begins, should that say the same.
    bool canServe(const GsStdGenericNode& node, GsViewState& view) const;
    /// Whether it still does when the node has spoken.
    bool isUpToDate() const;
    /// Whether both hold and lapse together.
    bool isFromSameTimeAs(const GsFormerEntity& other) const;

    const GsEntityCalls calls;
    const GsOwnTraits values;
    const uint32_t attributeFlags; ///< that the entity answered
    const GsPtr<GsAttributeContainer> attributes;
    const GsAttributeState state; ///< before the entity drew

private:
    const GsAttributeState m_around; // of the block
    const uint64_t m_invalidations;  // of attribute nodes
};

/// Those that have said different things. Member of the block's turn in the walk, main thread.
class GsFormerEntities {
public:
    /// Null without any.
    const GsFormerEntity* latest() const noexcept { return m_latest; }
    /// Null when none has said that.
    const GsFormerEntity* find(const GsEntityCalls& calls);
    const GsFormerEntity& add(std::unique_ptr<const GsFormerEntity> entity);

private:
    struct Hash {
        size_t operator()(const GsEntityCalls& calls) const noexcept { return calls.hash(); }
    };
    std::unordered_map<GsEntityCalls, std::unique_ptr<const GsFormerEntity>, Hash> m_entities;
    const GsFormerEntity* m_latest = nullptr;
};
