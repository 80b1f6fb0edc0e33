#pragma once

#include "common/GsPtr.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiMapper.h"
#include "scene/GsAttributeNodeCache.h"

#include <optional>

class GsDrawable;
struct GsDrawContext;

/// The attributes that an entity sets while a job lets it draw: kept for the getters and the geometry, and recorded at
/// once, equal ones again. Part of a draw context, main thread.
class GsDrawableTraits final : public ZxGiDrawableTraits {
public:
    explicit GsDrawableTraits(GsDrawContext& context) : m_context(context) {}
    ZxRxClass* isA() const override;

    void setColor(uint16_t index) override;
    void setTrueColor(const ZxCmEntityColor& color) override;
    void setLayer(ZxDbObjectId id) override { setNode(kLayerNode, m_layer, id); }
    void setLineType(ZxDbObjectId id) override { setNode(kLinetypeNode, m_linetype, id); }
    void setSelectionMarker(int64_t marker) override;
    void setFillType(uint32_t type) override { m_fillType = type; }
    void setLineWeight2(int32_t weight) override { setLineWeight(weight); }
    void setLineWeight(int32_t weight) override;
    void setLineTypeScale(double scale) override;
    void setThickness(double thickness) override;
    void setVisualStyle(ZxDbObjectId id) override { setNode(kVisualStyleNode, m_visualStyle, id); }
    void setPlotStyleName(uint32_t type, ZxDbObjectId id) override;
    void setMaterial(ZxDbObjectId id) override { setNode(kMaterialNode, m_material, id); }
    void setMapper(const ZxGiMapper* mapper) override;
    void setSectionable(bool on) override;
    Quor::ErrorStatus setDrawFlags(uint32_t flags) override;
    Quor::ErrorStatus setShadowFlags(uint32_t flags) override;
    void setSelectionGeom(bool on) override { m_selectionGeom = on; }
    void setTransparency(const ZxCmTransparency& transparency) override;
    void setFill(const ZxGiFill* fill) override;
    uint16_t color() const override { return m_colorIndex; }
    ZxCmEntityColor trueColor() const override { return m_trueColor; }
    ZxDbObjectId layerId() const override { return m_layer; }
    ZxDbObjectId lineTypeId() const override { return m_linetype; }
    uint32_t fillType() const override { return m_fillType; }
    int32_t lineWeight() const override { return m_lineWeight; }
    double lineTypeScale() const override { return m_linetypeScale; }
    double thickness() const override { return m_thickness; }
    ZxDbObjectId visualStyle() const override { return {}; }
    Quor::ErrorStatus plotStyleNameId(ZxDbObjectId&) const override { return Quor::ErrorStatus::eOk; }
    ZxDbObjectId materialId() const override { return m_material; }
    const ZxGiMapper* mapper() const override { return m_mapper ? &*m_mapper : nullptr; }
    bool sectionable() const override { return m_sectionable; }
    uint32_t drawFlags() const override { return m_drawFlags; }
    uint32_t shadowFlags() const override { return m_shadowFlags; }
    bool selectionGeom() const override { return m_selectionGeom; }
    ZxCmTransparency transparency() const override { return m_transparency; }
    const ZxGiFill* fill() const override { return nullptr; }
    bool pushMarkerOverride(bool active, int64_t marker) override;
    bool popMarkerOverride() override;
    bool clearMarkerOverride() override;
    void addLight(ZxDbObjectId id) override;
    void setLinePattern(uint32_t code) override;
    uint32_t linePattern() const override { return m_linePattern; }
    Quor::ErrorStatus setSelectionFlags(uint32_t flags) override;
    uint32_t selectionFlags() const override { return m_selectionFlags; }
    Quor::ErrorStatus setVariantValue(const ZxGiVariant& value) override;
    ZxGiVariant variantValue() const override { return ZxGiVariant(m_variantValue); }
    void setLayerFlags(uint8_t flags) override;
    uint8_t layerFlags() const { return m_layerFlags; }

    /// What was asked for needs a place in a view: the entity is drawn there instead.
    void leaveToView();
    int64_t selectionMarker() const { return m_selectionMarker; } ///< as set here
    bool isMarkerOverridden() const;
    /// Of what is drawn next: an override's, or the one set here.
    int64_t currentSelectionMarker() const;

private:
    /// Null ids change nothing.
    void setNode(GsAttributeNodeKind kind, ZxDbObjectId& own, ZxDbObjectId id);
    void record(GsDrawable& attribute);

    GsDrawContext& m_context;
    uint16_t m_colorIndex = 0;
    ZxCmEntityColor m_trueColor{0xC2000000};
    ZxDbObjectId m_layer, m_linetype, m_material, m_visualStyle;
    uint32_t m_fillType = 1;
    int32_t m_lineWeight = 0;
    double m_linetypeScale = 1;
    double m_thickness = 0;
    std::optional<ZxGiMapper> m_mapper;
    bool m_sectionable = false;
    uint32_t m_drawFlags = 0;
    uint32_t m_shadowFlags = 0;
    bool m_selectionGeom = false;
    ZxCmTransparency m_transparency;
    uint8_t m_layerFlags = 0;
    int64_t m_selectionMarker = 0;
    uint32_t m_linePattern = 0;
    uint32_t m_selectionFlags = 0;
    int32_t m_variantValue = 0;
};
