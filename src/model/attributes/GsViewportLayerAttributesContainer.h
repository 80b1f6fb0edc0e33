#pragma once

#include "drawables/attributes/GsLayerAttributes.h"
#include "scene/GsContainer.h"

#include <map>

/// The attributes of a layer that viewports override, one set a viewport; made by the layer's viewport draw when a view
/// first needs them. Main thread.
class GsViewportLayerAttributesContainer : public GsContainer {
public:
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::ViewportLayerAttributesContainer; }
    std::string className() const override { return "GsViewportLayerAttributesContainer"; }
    void accept(GsVisitor& visitor) override;

    void drawChildren(GsViewState& view, GsNode* layer) override;
    void traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) override;
    void removeAllChildren() override { m_perViewport.clear(); }
    bool isEmpty() const override { return m_perViewport.empty(); }
    size_t childCount() const override { return m_perViewport.size(); }
    bool containsChild(const GsDrawable* child) const override;
    GsDrawable* findChildOfType(uint32_t code) const override;

    /// The attributes for the view's viewport; null when there are none yet or the view shows no viewport.
    GsLayerAttributes* entryForView(GsViewState& view) const;
    /// Stores finished attributes under a viewport's object id.
    void setEntry(uint64_t viewportId, GsPtr<GsLayerAttributes> attributes);

private:
    GsPtr<GsLayerAttributes> build(GsViewState& view, GsNode& layer);

    std::map<uint64_t, GsPtr<GsLayerAttributes>> m_perViewport;
};
