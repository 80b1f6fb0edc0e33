#pragma once

#include "common/GsColorValue.h"
#include "host/ZxGiDrawableTraits.h"
#include "scene/GsAttributeNodeCache.h"
#include "scene/GsDrawable.h"

#include <memory>

class GsContainer;
class GsElaborateLinetypeWithVYR;
class GsGeometryCollector;
class GsSceneModel;
class GsPrimitiveBatcher;
class GsViewState;
class QorDrawState;
class ZxGiMapper;

/// Markers that switch the highlighting under the cursor instead of naming a part.
constexpr int64_t kRolloverOnMarker = -2147483646;
constexpr int64_t kRolloverOffMarker = -2147483647;

/// The node of a host object that entities refer to, known to the model; null when the object can't be opened.
GsPtr<GsNode> findOrCreateAttributeNode(GsSceneModel& model, GsAttributeNodeKind kind, ZxDbObjectId id);

/// The attribute of a plot style as a host names it.
GsPtr<GsDrawable> plotStyleAttribute(uint32_t type, ZxDbObjectId id);
/// Whether that is a style of its own.
bool namesPlotStyle(uint32_t type, ZxDbObjectId id);
/// Entities put back either form of a colour, whichever they were given last. 0: by block or no index.
uint16_t indexOf(const GsColorValue& color);

/// What traits keep besides the view's attribute state. Every entity starts with what it says about itself.
struct GsOwnTraits {
    GsColorValue color; ///< as last given, in whatever form
    uint16_t colorIndex = 0;
    ZxCmEntityColor trueColor;
    int32_t lineWeight = -3;
    ZxDbObjectId layer, linetype, material, visualStyle, plotStyle;
    ZxCmTransparency transparency;
    int64_t selectionMarker = 0;
    int32_t variantValue = 0;
    uint32_t drawFlags = 0;
    bool layerState = false;
    bool layerSign = false;
    bool selectionGeom = false;
    bool hasLight = false;
};

/// The attributes that an entity sets while it draws for a view. They live in the view's attribute state, where the
/// getters find them. A change is recorded as an attribute drawable when there is a container to record into; otherwise
/// it holds at once. Main thread.
class QorSubEntityTraitsBase : public ZxGiDrawableTraits {
public:
    explicit QorSubEntityTraitsBase(GsViewState& view);
    ~QorSubEntityTraitsBase() override;
    ZxRxClass* isA() const override;

    void setColor(uint16_t index) override;
    void setTrueColor(const ZxCmEntityColor& color) override;
    void setLayer(ZxDbObjectId id) override;
    void setLineType(ZxDbObjectId id) override;
    void setSelectionMarker(int64_t marker) override;
    void setFillType(uint32_t type) override;
    void setLineWeight2(int32_t weight) override { setLineWeight(weight); }
    void setLineWeight(int32_t weight) override;
    void setLineTypeScale(double scale) override;
    void setThickness(double thickness) override;
    void setVisualStyle(ZxDbObjectId id) override;
    void setPlotStyleName(uint32_t type, ZxDbObjectId id) override;
    /// Null: the entity's own again.
    void setMaterial(ZxDbObjectId id) override;
    void setMapper(const ZxGiMapper* mapper) override;
    void setSectionable(bool on) override;
    Quor::ErrorStatus setDrawFlags(uint32_t flags) override;
    Quor::ErrorStatus setShadowFlags(uint32_t flags) override;
    void setSelectionGeom(bool on) override { own().selectionGeom = on; }
    void setTransparency(const ZxCmTransparency& transparency) override;
    void setFill(const ZxGiFill* fill) override;
    uint16_t color() const override { return own().colorIndex; }
    ZxCmEntityColor trueColor() const override { return own().trueColor; }
    ZxDbObjectId layerId() const override;
    ZxDbObjectId lineTypeId() const override;
    uint32_t fillType() const override;
    int32_t lineWeight() const override { return own().lineWeight; }
    double lineTypeScale() const override;
    double thickness() const override;
    ZxDbObjectId visualStyle() const override { return own().visualStyle; }
    Quor::ErrorStatus plotStyleNameId(ZxDbObjectId& out) const override;
    ZxDbObjectId materialId() const override;
    const ZxGiMapper* mapper() const override;
    bool sectionable() const override;
    uint32_t drawFlags() const override { return own().drawFlags; }
    uint32_t shadowFlags() const override;
    bool selectionGeom() const override { return own().selectionGeom; }
    ZxCmTransparency transparency() const override { return own().transparency; }
    const ZxGiFill* fill() const override;
    bool pushMarkerOverride(bool active, int64_t marker) override;
    bool popMarkerOverride() override;
    bool clearMarkerOverride() override;
    void addLight(ZxDbObjectId id) override;
    void setLinePattern(uint32_t code) override;
    uint32_t linePattern() const override;
    Quor::ErrorStatus setSelectionFlags(uint32_t flags) override;
    uint32_t selectionFlags() const override;
    Quor::ErrorStatus setVariantValue(const ZxGiVariant& value) override;
    ZxGiVariant variantValue() const override { return ZxGiVariant(own().variantValue); }
    void setLayerFlags(uint8_t flags) override;

    /// What the entity draws with; null when nothing is drawn with these traits.
    virtual GsGeometryCollector* collector() const { return nullptr; }
    /// What changes are recorded into; null to let them hold at once.
    virtual GsContainer* targetContainer() const { return nullptr; }
    /// Ends the polyline that waits for its linetype: it keeps the attributes that it was drawn with.
    virtual void flushLinetype() {}
    /// Of what is drawn next: an override's, or the one set here.
    int64_t currentSelectionMarker() const;
    bool isMarkerOverridden() const;
    /// Changes one property of the visual style in force.
    void setVisualStyleProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value);
    /// Answers whether they were.
    bool setLightsOn(bool on);
    /// Null: the entity's own material again.
    void overrideMaterial(GsDrawable* material);
    virtual void setElaborateLinetype(bool on);
    virtual bool elaborateLinetype() const;
    /// Who cuts the dashes of what follows.
    void setDashCut(GsElaborateLinetypeWithVYR& cut);
    virtual void setLinetypeGeneration(bool on);
    virtual bool linetypeGeneration() const;
    virtual void setClosedLoop(bool on);
    virtual bool closedLoop() const;

    using OwnValues = GsOwnTraits;
    const OwnValues& ownValues() const { return own(); }
    void setOwnValues(const OwnValues& values) { m_own = values; }
    /// After parts with markers of their own. What a marker switches is switched already.
    void restoreSelectionMarker(int64_t marker) { own().selectionMarker = marker; }
    /// Those that an entity gave when it said what it is.
    static OwnValues valuesOf(const GsContainer& attributes);
    void setColorValue(const GsColorValue& color);

    GsViewState& view() const {
        bringUpToDate();
        return m_view;
    }
    /// Of the collector that records what the entity draws; null when none does.
    GsPrimitiveBatcher* batcher = nullptr;
    /// Off: changes hold at once, whatever there is to record into.
    bool recording = true;
    /// The entity says what it is; it draws later. What it leaves open its layer gives.
    bool describesEntity = false;
    /// The current layer gives its attributes to what lies on it.
    bool layerState() const noexcept { return own().layerState; }
    bool layerSign() const noexcept { return own().layerSign; }
    /// After an entity has said what it is: a light of its own begins to shine.
    void buildLightsOfCurrentNode(ZxGiDrawable& drawable);

protected:
    /// Records the attribute, or lets it hold at once.
    void set(GsDrawable& attribute);
    /// The same, for an attribute that the view shows at once in any case.
    void applyAttributeNode(GsDrawable& node);
    void closePendingFill();

    /// Some calls may wait to be carried out: whatever could tell the difference ends that first.
    bool putsOffCalls = false;
    virtual void endPuttingOff() {}

private:
    void bringUpToDate() const {
        if (putsOffCalls)
            const_cast<QorSubEntityTraitsBase*>(this)->endPuttingOff();
    }
    const OwnValues& own() const {
        bringUpToDate();
        return m_own;
    }
    OwnValues& own() {
        bringUpToDate();
        return m_own;
    }
    GsContainer* recordingTarget() const {
        bringUpToDate();
        return recording ? targetContainer() : nullptr;
    }
    void emitAttribute(GsDrawable& attribute, GsContainer& target);
    void setNode(GsAttributeNodeKind kind, ZxDbObjectId id);

    GsViewState& m_view;
    OwnValues m_own;
    mutable std::unique_ptr<ZxGiMapper> m_mapper; // made when it is asked for
};

/// Traits that record into a container of their own, without geometry.
class QorSubEntityTraits : public QorSubEntityTraitsBase {
public:
    QorSubEntityTraits(GsViewState& view, GsContainer* container)
        : QorSubEntityTraitsBase(view), m_container(container) {}
    ZxRxClass* isA() const override;
    GsContainer* targetContainer() const override { return m_container; }

private:
    GsContainer* m_container;
};

/// Traits of a draw adapter.
class QorDrawTraits final : public QorSubEntityTraitsBase {
public:
    explicit QorDrawTraits(QorDrawState& draw);
    GsGeometryCollector* collector() const override;
    GsContainer* targetContainer() const override;
    void flushLinetype() override;

private:
    QorDrawState& m_draw;
};
