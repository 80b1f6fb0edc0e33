/*
 * Brings a view's render nodes up to date after a layer was changed or added. A changed layer is
 * recorded again and compared with the snapshot taken before, and the difference decides how much
 * the models of the drawing redo. An added layer gets a node that is attached to its record,
 * cached in the model and recorded at once.
 */
#include "model/attributes/GsLayerActions.h"

#include "host/ZxDbDatabase.h"
#include "host/ZxDbObject.h"
#include "model/GsModel.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewState.h"

void GsLayerModifiedAction::process() {
    m_layer->regenerateNow(m_model, m_view);
    const GsPtr<GsLayerAttributesSnapShot> current = m_layer->makeAttributesSnapshot(m_view);
    // Cleared only now, as regenerateNow reads the flag to decide whether the recording gives the
    // layer a new stamp.
    m_layer->setFlag2(GsNodeFlag2::kKeepStamp, false);
    // With either snapshot missing there is nothing to compare, and no model is refreshed.
    const uint32_t changes = current && m_previous ? compareLayerSnapshots(*current, *m_previous) : 0;
    if (changes == kLayerFlag0)
        m_view.host().updateLumexWorld();
    if (!(changes & kLayerLinetypeKind) && changes)
        m_layer->touch(); // also when it goes on or off: lines of many layers share a mesh
    // Models show what another one was the first to draw, and neither it nor its layer knows of them.
    for (GsModel* model : changes ? m_model.modelsOfDrawing() : std::vector<GsModel*>())
        if (changes & kLayerLinetypeKind)
            model->invalidate(GsModel::kHintAll);
        else if (model == &m_model)
            model->invalidateViews();
        else
            model->refreshViews(true);
}

void GsLayerAddedAction::process() {
    if (!m_layer.isValid())
        return;
    m_layer = m_layer.redirected();
    ZxGiDrawable* record = m_model.openObject(m_layer, 0);
    if (!record)
        return;
    GsPtr<GsNode> node = findNodeForDrawable(record);
    const bool isNew = !node || node->drawableType() != GsDrawableType::LayerNode;
    if (isNew && m_layer.database() == m_model.database()) {
        node = new GsLayerNode(m_layer);
        attachNodeToDrawable(node.get(), record);
        node->addModel(&m_model);
        m_model.addNodeToCache(*node);
    }
    m_model.closeObject(record);
    // For a record of another database no node was made, so node can still be null or of another
    // type.
    if (isNew && node && node->drawableType() == GsDrawableType::LayerNode)
        static_cast<GsLayerNode&>(*node).regenerateNow(m_model, m_view);
}
