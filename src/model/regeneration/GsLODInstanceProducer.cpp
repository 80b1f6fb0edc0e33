/*
 * Gives instances a render node that asks for levels of detail, and collects the requests that
 * come back for the source node to look at when it draws.
 */
#include "model/regeneration/GsLODInstanceProducer.h"

#include "scene/GsInstance.h"
#include "scene/GsNode.h"

void GsLODInstanceProducer::buildRenderNode(GsViewState&, GsInstance& instance, uint32_t) {
    const VYR::Objects::AutoPtr<GsLODRenderNode> node = new GsLODRenderNode;
    instance.setRenderNode(node.Get(), 0);
    instance.set(GsInstance::kLevelOfDetail);
}

void GsLODInstanceProducer::addRequest(const GsPtr<GsLODRequestPacket>& packet) {
    m_requests.push_back(packet);
    if (m_sourceNode)
        m_sourceNode->invalidateModelViews();
}
