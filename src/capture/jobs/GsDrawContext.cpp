#include "capture/jobs/GsDrawContext.h"

#include "drawables/attributes/GsAttributeCache.h"

GsDrawContext::GsDrawContext(GsCaptureJob& job, GsRegenStream& stream, GsSceneModel& model, GsNode& node,
                             GsViewportSnapshot& view)
    : job(job), stream(stream), model(model), node(node), view(view) {}

GsDrawContext::~GsDrawContext() { recordInto(nullptr); }

void GsDrawContext::recordInto(GsRegenStream::Drawables* list) {
    while (openTransforms > 0)
        worldGeometry.collector().popModelTransform();
    m_output = list;
}

void GsDrawContext::record(GsPtr<GsDrawable> drawable) {
    if (!m_output)
        return;
    m_output->hasProxies |= drawable->isKindOf(GsDrawableType::RegenProxy);
    m_output->items.push_back(std::move(drawable));
}
