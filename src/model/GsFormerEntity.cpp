/*
 * Keeps what entities of a block have said, with the resulting attributes, for later ones that say
 * the same. Each record notes the block's state and the count of attribute invalidations at its
 * making, and lapses when either changes.
 */
#include "model/GsFormerEntity.h"

#include "model/GsModel.h"
#include "model/GsStdGenericNode.h"
#include "scene/GsAttributeNode.h"
#include "scene/GsViewState.h"

GsFormerEntity::GsFormerEntity(GsViewState& view, const GsEntityCalls& calls, const GsOwnTraits& values,
                               uint32_t attributeFlags, GsAttributeContainer* attributes)
    : calls(calls), values(values), attributeFlags(attributeFlags), attributes(attributes), state(view.traits().top()),
      m_around(view.traits().records().belowTop()), m_invalidations(GsAttributeNode::invalidations()) {}

bool GsFormerEntity::isUpToDate() const { return m_invalidations == GsAttributeNode::invalidations(); }

bool GsFormerEntity::isFromSameTimeAs(const GsFormerEntity& other) const {
    return m_invalidations == other.m_invalidations && m_around.isUnchangedFrom(other.m_around);
}

const GsFormerEntity* GsFormerEntities::find(const GsEntityCalls& calls) {
    const auto found = m_entities.find(calls);
    // A hit also becomes the latest; a miss leaves that as it was.
    return found == m_entities.end() ? nullptr : m_latest = found->second.get();
}

const GsFormerEntity& GsFormerEntities::add(std::unique_ptr<const GsFormerEntity> entity) {
    constexpr size_t kMost = 4096;
    // Records of another time have lapsed together, so all go at once, as they do when 4096 are
    // held. The latest is compared before clearing destroys it.
    if (m_latest && (m_entities.size() == kMost || !entity->isFromSameTimeAs(*m_latest)))
        m_entities.clear();
    m_latest = entity.get();
    // The key is read through m_latest, because the map takes over the entity in this same call.
    m_entities.insert_or_assign(m_latest->calls, std::move(entity));
    return *m_latest;
}

bool GsFormerEntity::canServe(const GsStdGenericNode& node, GsViewState& view) const {
    // The state bears the change stamps of the former entity. They would mislead what is shown already.
    if (!view.traits().instanceAboveNew(node) || view.isDimming() || !isUpToDate() ||
        !view.traits().top().isUnchangedFrom(m_around))
        return false;
    // Only a node held by its id can have an override of its own, so others skip the lookup.
    const GsModel* model = toGsModel(view.walk().model);
    return !model || !model->hasVisualStyleOverrides() || !node.hasFlag(GsNodeFlag::kHeldById) ||
           !model->objectVisualStyleOverride(node.objectId());
}
