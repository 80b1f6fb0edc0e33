#pragma once

#include "common/GsPtr.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiMapper.h"
#include "scene/GsAttributeNodeCache.h"

#include <optional>

class GsDrawable;
struct GsColorValue;
struct GsDrawContext;

/// The attributes that an entity sets while a job lets it draw: kept for the getters and the geometry, and recorded at
/// once, equal ones again. Part of a draw context, main thread.
class GsDrawableTraits final : public ZxGiDrawableTraits {
public:
    /// What the getters and the geometry ask for.
    struct Values {
        uint16_t colorIndex = 0;
        ZxCmEntityColor trueColor{0xC2000000};
        ZxDbObjectId layer, linetype, material, visualStyle, plotStyle;
        uint32_t fillType = 1;
        int32_t lineWeight = 0;
        double linetypeScale = 1;
        double thickness = 0;
        std::optional<ZxGiMapper> mapper;
        bool sectionable = false;
        uint32_t drawFlags = 0;
        uint32_t shadowFlags = 0;
        bool selectionGeom = false;
        ZxCmTransparency transparency;
        uint8_t layerFlags = 0;
        int64_t selectionMarker = 0;
        uint32_t linePattern = 0;
        uint32_t selectionFlags = 0;
        int32_t variantValue = 0;
    };

    explicit GsDrawableTraits(GsDrawContext& context) : m_context(context) {}
    ZxRxClass* isA() const override;

    void setColor(uint16_t index) override;
    void setTrueColor(const ZxCmEntityColor& color) override;
    void setLayer(ZxDbObjectId id) override { setNode(kLayerNode, m_own.layer, id); }
    void setLineType(ZxDbObjectId id) override { setNode(kLinetypeNode, m_own.linetype, id); }
    void setSelectionMarker(int64_t marker) override;
    void setFillType(uint32_t type) override { m_own.fillType = type; }
    void setLineWeight2(int32_t weight) override { setLineWeight(weight); }
    void setLineWeight(int32_t weight) override;
    void setLineTypeScale(double scale) override;
    void setThickness(double thickness) override;
    /// Null: the view's.
    void setVisualStyle(ZxDbObjectId id) override;
    void setPlotStyleName(uint32_t type, ZxDbObjectId id) override;
    /// Null: the entity's own again.
    void setMaterial(ZxDbObjectId id) override;
    void setMapper(const ZxGiMapper* mapper) override;
    void setSectionable(bool on) override;
    Quor::ErrorStatus setDrawFlags(uint32_t flags) override;
    Quor::ErrorStatus setShadowFlags(uint32_t flags) override;
    void setSelectionGeom(bool on) override { m_own.selectionGeom = on; }
    void setTransparency(const ZxCmTransparency& transparency) override;
    void setFill(const ZxGiFill* fill) override;
    uint16_t color() const override { return m_own.colorIndex; }
    ZxCmEntityColor trueColor() const override { return m_own.trueColor; }
    ZxDbObjectId layerId() const override { return m_own.layer; }
    ZxDbObjectId lineTypeId() const override { return m_own.linetype; }
    uint32_t fillType() const override { return m_own.fillType; }
    int32_t lineWeight() const override { return m_own.lineWeight; }
    double lineTypeScale() const override { return m_own.linetypeScale; }
    double thickness() const override { return m_own.thickness; }
    ZxDbObjectId visualStyle() const override { return m_own.visualStyle; }
    Quor::ErrorStatus plotStyleNameId(ZxDbObjectId& out) const override;
    ZxDbObjectId materialId() const override { return m_own.material; }
    const ZxGiMapper* mapper() const override { return m_own.mapper ? &*m_own.mapper : nullptr; }
    bool sectionable() const override { return m_own.sectionable; }
    uint32_t drawFlags() const override { return m_own.drawFlags; }
    uint32_t shadowFlags() const override { return m_own.shadowFlags; }
    bool selectionGeom() const override { return m_own.selectionGeom; }
    ZxCmTransparency transparency() const override { return m_own.transparency; }
    const ZxGiFill* fill() const override { return nullptr; }
    bool pushMarkerOverride(bool active, int64_t marker) override;
    bool popMarkerOverride() override;
    bool clearMarkerOverride() override;
    void addLight(ZxDbObjectId id) override;
    void setLinePattern(uint32_t code) override;
    uint32_t linePattern() const override { return m_own.linePattern; }
    Quor::ErrorStatus setSelectionFlags(uint32_t flags) override;
    uint32_t selectionFlags() const override { return m_own.selectionFlags; }
    Quor::ErrorStatus setVariantValue(const ZxGiVariant& value) override;
    ZxGiVariant variantValue() const override { return ZxGiVariant(m_own.variantValue); }
    void setLayerFlags(uint8_t flags) override;
    uint8_t layerFlags() const { return m_own.layerFlags; }

    const Values& values() const { return m_own; }
    /// The entity draws once more, as what it has said it is.
    void setValues(const Values& values) { m_own = values; }
    /// The entity says what it is; it draws later.
    bool describesEntity = false;

    /// What was asked for needs a place in a view: the entity is drawn there instead.
    void leaveToView();
    int64_t selectionMarker() const { return m_own.selectionMarker; } ///< as set here
    /// After parts with markers of their own. What a marker switches is switched already.
    void restoreSelectionMarker(int64_t marker) { m_own.selectionMarker = marker; }
    bool isMarkerOverridden() const;
    /// Of what is drawn next: an override's, or the one set here.
    int64_t currentSelectionMarker() const;

private:
    /// Null ids change nothing.
    void setNode(GsAttributeNodeKind kind, ZxDbObjectId& own, ZxDbObjectId id);
    void record(GsDrawable& attribute);
    void setColorValue(const GsColorValue& color);

    GsDrawContext& m_context;
    Values m_own;
};
