#pragma once

#include "common/GsColorValue.h"
#include "drawables/attributes/GsLayerAttributes.h"
#include "scene/GsAttributeNode.h"

class GsModel;
class GsSceneModel;
class GsViewportLayerAttributesContainer;

/// The node of a layer record: the layer's attributes, also those that viewports override, and whether it is shown.
/// What is drawn on the layer and by layer takes them from the view's state. Main thread.
class GsLayerNode final : public GsAttributeNode {
public:
    /// Meanings that layers give to node flags.
    enum Flag : uint32_t {
        kByBlock = 0x20,           ///< inside a block the layer of the block stands in
        kHasViewportValues = 0x40, ///< viewports override attributes
        kViewportValuesOnly = 0x80,
        kNotShown = 0x200,
        kFiltered = 0x400,
        kBaseLayer = 0x800 ///< the layer whose content lies on the layer of the block around it
    };
    explicit GsLayerNode(ZxDbObjectId id);
    ~GsLayerNode() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::LayerNode; }
    std::string className() const override { return "GsLayerNode"; }
    void accept(GsVisitor& visitor) override;
    uint32_t attributeKind() const override { return kLayerNode; }
    void draw(GsViewState& view) override;
    void traverse(GsTraversalRequest& request, uint8_t flags) override;
    bool regenerate(GsViewState& view) override;
    void invalidateSelf(uint32_t mode) override;
    bool invalidateForHint(uint32_t hint, void* argument) override;

    /// The layer's own attributes; null before the layer was recorded.
    GsLayerAttributes* layerAttributes() const { return m_attributes.get(); }
    /// Tells who draws by layer what colour the layer has in the view's viewport.
    void setViewportColor(GsViewState& view, const GsColorValue& color);
    /// Records the layer anew for a model of the view, or only what is missing for the view's viewport.
    void regenerateNow(GsModel& model, GsViewState& view);
    /// The layer's attributes as the view shows them now; null before the layer was recorded.
    GsPtr<GsLayerAttributesSnapShot> makeAttributesSnapshot(GsViewState& view);

    ZxDbObjectId layerId() const { return m_layerId; }

protected:
    void applyToView(GsViewState& view) override;

private:
    GsLayerNode* blockLayerInstead(GsViewState& view) const;
    void computeLayerState(GsViewState& view);
    void rememberAsLayer(GsViewState& view);
    void takeAttributes(const GsDrawableList& recorded, GsViewState& view);
    void takeLayerFlags(uint8_t flags, GsViewState& view);
    /// Filtered layers are left out by the draw thread, without anything being built anew.
    void postLayerFilter(bool filtered);

    GsPtr<GsLayerAttributes> m_attributes;
    GsPtr<GsViewportLayerAttributesContainer> m_viewportAttributes;
    GsPtr<GsNode> m_materialNode, m_visualStyleNode;
    ZxDbObjectId m_materialId, m_visualStyleId;
    uint64_t m_plotStyle = 0;         ///< key of the plot style of what is drawn with the layer's; 0 for none
    GsStamped<uint32_t> m_layerState; ///< a new colour alone leaves the stamp
    GsStamped<bool> m_isFaded;
    const ZxDbObjectId m_layerId;
    bool m_excludedSomewhere = false; ///< some view of the main model excludes the layer
    uint64_t m_excludedStamp = 0;
};

/// Takes up the attributes among what a layer has recorded.
void takeLayerAttributes(GsLayerAttributes& attributes, const GsDrawableList& recorded, GsSceneModel& model);
