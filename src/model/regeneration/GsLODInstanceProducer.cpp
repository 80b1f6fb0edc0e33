#include "model/regeneration/GsLODInstanceProducer.h"

#include "rendernodes/GsRenderNodeBuilders.h"
#include "scene/GsNode.h"

void GsLODInstanceProducer::buildRenderNode(GsViewState&, GsInstance& instance, uint32_t) {
    buildLODRenderNode(instance);
}

void GsLODInstanceProducer::addRequest(const GsPtr<GsLODRequestPacket>& packet) {
    m_requests.push_back(packet);
    if (m_sourceNode)
        m_sourceNode->invalidateModelViews();
}
