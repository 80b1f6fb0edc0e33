/*
 * Takes the attribute calls for a layer record. The getters for layer id, line weight and
 * thickness read this object's own members, so they answer what was last set here and not what the
 * node holds. The node and the view are held by reference and must outlive it.
 */
#pragma once

#include "capture/QorSubEntityTraits.h"

class GsLayerNode;

/// What a layer record says about itself: most of it goes into the layer's node. Lives for one regeneration of the
/// node. Main thread.
class LayerTraits final : public QorSubEntityTraits {
public:
    // The base gets null where an attribute container could go, since the destination here is the
    // layer's node.
    LayerTraits(GsViewState& view, GsLayerNode& node) : QorSubEntityTraits(view, nullptr), m_node(node) {
        describesEntity = true;
    }

    void setColor(uint16_t index) override;
    void setTrueColor(const ZxCmEntityColor& color) override;
    void setLayer(ZxDbObjectId id) override { m_layerId = id; }
    ZxDbObjectId layerId() const override { return m_layerId; }
    void setTransparency(const ZxCmTransparency& transparency) override;
    void setLineWeight(int32_t weight) override;
    int32_t lineWeight() const override { return m_lineWeight; }
    void setThickness(double thickness) override { m_thickness = thickness; }
    double thickness() const override { return m_thickness; }
    void setLineType(ZxDbObjectId id) override;
    void setMaterial(ZxDbObjectId id) override;
    void setVisualStyle(ZxDbObjectId id) override;
    void setPlotStyleName(uint32_t type, ZxDbObjectId id) override;
    void setLayerFlags(uint8_t flags) override;

private:
    GsLayerNode& m_node;
    ZxDbObjectId m_layerId;
    int32_t m_lineWeight = -3;
    double m_thickness = 0.0;
};
