/*
 * Fills a linetype node by drawing its object into a local stream and copying the record found
 * there.
 */
#include "drawables/attributes/GsAttributes.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsLinetypeNode.h"

bool GsLinetypeNode::regenerate(GsViewState& view) {
    GsRegenStream stream;
    // On failure the node keeps its former values and isn't marked valid here.
    if (!drawObjectNow(*this, view, GsCaptureJob::kLinetype, stream))
        return false;
    const GsLinetypeRecord& linetype = stream.described<GsLinetype>()->value();
    m_name = linetype.name;
    m_dashesKey = linetype.dashesKey;
    m_shapePoints = linetype.shapePoints;
    m_linetypeFlags = linetype.flags;
    setValid();
    return true;
}
