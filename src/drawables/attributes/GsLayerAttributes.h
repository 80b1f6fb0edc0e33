#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxDbObjectId.h"

class GsSceneModel;
class GsNode;

/// The attributes of a layer. Drawn, they become what attributes given by layer resolve to. Filled while the layer's
/// node records the layer, or for a viewport that overrides some of them. Main thread.
class GsLayerAttributes final : public GsAttribute {
public:
    enum OverrideFlag : uint32_t { kForViewport = 0x1, kOtherLinetype = 0x2 };

    GsLayerAttributes();
    ~GsLayerAttributes() override;

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::LayerAttributes; }
    void accept(GsVisitor& visitor) override { visitor.visitLayerAttributes(*this); }

    /// Takes up one attribute of the layer; others than a layer has are ignored.
    void applyAttribute(GsDrawable& attribute);

    /// Becomes like the other.
    void takeValues(const GsLayerAttributes& other);

    GsPtr<GsColorAttribute> colorAttribute;
    GsPtr<GsNode> layerLinetypeNode; ///< found at the first draw
    GsTransparencyValue transparency{GsTransparencyValue::kOpaque};
    int32_t lineWeight = GsLineWeightValue::kDefault;
    ZxDbObjectId linetypeId;
    uint8_t layerFlags = 0;
    uint32_t overrideFlags = 0;

private:
    void findLinetypeNode(GsViewState& view);
};

/// A layer's attributes as one view sees them, to be compared with later ones.
struct GsLayerAttributesSnapShot : GsRefCounted {
    GsColorValue color;
    int32_t lineWeight = -1;
    GsTransparencyValue transparency;
    ZxDbObjectId linetypeId;
    std::array<ZxDbObjectId, 3> furtherIds = {};
    uint8_t layerFlags = 0;
    uint64_t stamp = 0;
};

enum GsLayerChange : uint32_t {
    kLayerFlag0 = 0x1,
    kLayerFlag1 = 0x2,
    kLayerFlag3 = 0x4,
    kLayerColor = 0x8,
    kLayerLineWeight = 0x10,
    kLayerTransparency = 0x20,
    kLayerLinetype = 0x40,
    kLayerId1 = 0x80,
    kLayerId2 = 0x100,
    kLayerId3 = 0x200,
    kLayerLinetypeKind = 0x400, ///< from a simple linetype to a complex one or back
};
/// What differs between two snapshots.
uint32_t compareLayerSnapshots(const GsLayerAttributesSnapShot& current, const GsLayerAttributesSnapShot& previous);
