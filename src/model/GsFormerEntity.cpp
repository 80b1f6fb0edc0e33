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

bool GsFormerEntity::canServe(const GsStdGenericNode& node, GsViewState& view) const {
    // The state bears the change stamps of the former entity. They would mislead what is shown already.
    if (!view.traits().instanceAboveNew(node) || view.isDimming() || !isUpToDate() ||
        !view.traits().top().isUnchangedFrom(m_around))
        return false;
    const GsModel* model = toGsModel(view.walk().model);
    return !model || !model->hasVisualStyleOverrides() || !node.hasFlag(GsNodeFlag::kHeldById) ||
           !model->objectVisualStyleOverride(node.objectId());
}
