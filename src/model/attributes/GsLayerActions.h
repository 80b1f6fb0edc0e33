#pragma once

#include "drawables/attributes/GsLayerAttributes.h"
#include "host/ZxDbObjectId.h"
#include "model/attributes/GsLayerNode.h"
#include "scene/GsViewAction.h"

#include <utility>

class GsModel;
class GsViewState;

/// What a model leaves for a view when one of its layers has changed: the view brings its render nodes up to date
/// without asking any entity. Main thread.
class GsLayerAction : public GsViewAction {
public:
    bool matches(const void* object) const override { return object == &m_model; }

protected:
    GsLayerAction(GsViewState& view, GsModel& model) : m_view(view), m_model(model) {}

    GsViewState& m_view;
    GsModel& m_model;
};

class GsLayerAddedAction final : public GsLayerAction {
public:
    GsLayerAddedAction(GsViewState& view, GsModel& model, ZxDbObjectId layer)
        : GsLayerAction(view, model), m_layer(layer) {}
    void process() override;

private:
    ZxDbObjectId m_layer;
};

class GsLayerModifiedAction final : public GsLayerAction {
public:
    GsLayerModifiedAction(GsViewState& view, GsModel& model, GsLayerNode& layer,
                          GsPtr<GsLayerAttributesSnapShot> previous)
        : GsLayerAction(view, model), m_layer(&layer), m_previous(std::move(previous)) {}
    void process() override;

private:
    GsPtr<GsLayerNode> m_layer;
    GsPtr<GsLayerAttributesSnapShot> m_previous; ///< the layer as the view showed it so far
};
