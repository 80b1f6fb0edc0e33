#include "capture/jobs/GsDrawableTraits.h"

#include "capture/QorSubEntityTraits.h"
#include "capture/jobs/GsDrawContext.h"
#include "common/GsHostColors.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "shading/GsMapper.h"

ZxRxClass* GsDrawableTraits::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"GsDrawableTraits");
    return slot.load(std::memory_order_acquire);
}

void GsDrawableTraits::record(GsDrawable& attribute) { m_context.record(GsPtr<GsDrawable>(&attribute)); }

void GsDrawableTraits::setColor(uint16_t index) {
    m_own.colorIndex = index;
    if (index <= 256)
        setColorValue(index == 0     ? GsColorValue::byBlock()
                      : index == 256 ? GsColorValue::byLayer()
                                     : GsColorValue::indexed(index));
}

void GsDrawableTraits::setTrueColor(const ZxCmEntityColor& color) {
    GsColorValue value;
    convertEntityColor(value, color);
    const bool isByBlock = value.kind == GsColorValue::kIndexed && value.index() == 0;
    setColorValue(isByBlock ? GsColorValue::byBlock() : value);
}

void GsDrawableTraits::setColorValue(const GsColorValue& color) {
    m_own.colorIndex = indexOf(color);
    m_own.trueColor = entityColor(color);
    record(*GsAttributeCache::get().colorAttribute(color));
}

void GsDrawableTraits::setNode(GsAttributeNodeKind kind, ZxDbObjectId& own, ZxDbObjectId id) {
    if (id.isNull())
        return;
    own = id;
    if (const GsPtr<GsNode> node = findOrCreateAttributeNode(m_context.model, kind, id))
        record(*node);
}

void GsDrawableTraits::setMaterial(ZxDbObjectId id) {
    m_own.material = id;
    if (id.isNull() && !describesEntity)
        record(*GsAttributeCache::get().entityMaterial);
    else
        setNode(kMaterialNode, m_own.material, id);
}

void GsDrawableTraits::setSelectionMarker(int64_t marker) {
    m_own.selectionMarker = marker;
    if (marker == kRolloverOnMarker || marker == kRolloverOffMarker)
        record(*GsAttributeCache::get().rolloverSwitch[marker == kRolloverOnMarker]);
}

void GsDrawableTraits::setLineWeight(int32_t weight) {
    m_own.lineWeight = weight;
    record(*GsAttributeCache::get().lineWeightAttribute(weight));
}

void GsDrawableTraits::setLineTypeScale(double scale) {
    m_own.linetypeScale = scale;
    record(*GsAttributeCache::get().linetypeScaleAttribute(scale));
}

void GsDrawableTraits::setThickness(double thickness) {
    m_own.thickness = thickness;
    record(*GsAttributeCache::get().thicknessAttribute(thickness));
}

void GsDrawableTraits::setMapper(const ZxGiMapper* mapper) {
    m_own.mapper.reset();
    if (!mapper) {
        record(*GsAttributeCache::get().nullMapper);
        return;
    }
    m_own.mapper = *mapper;
    m_context.record(GsPtr<GsDrawable>(new GsMapper(*mapper)));
}

void GsDrawableTraits::setSectionable(bool on) {
    m_own.sectionable = on;
    record(*GsAttributeCache::get().sectionable[on]);
}

Quor::ErrorStatus GsDrawableTraits::setDrawFlags(uint32_t flags) {
    m_own.drawFlags = flags;
    m_context.record(GsPtr<GsDrawable>(new GsDrawFlagsAttribute(flags)));
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus GsDrawableTraits::setShadowFlags(uint32_t flags) {
    m_own.shadowFlags = flags;
    record(*GsAttributeCache::get().shadowAttribute(flags));
    return Quor::ErrorStatus::eOk;
}

void GsDrawableTraits::setPlotStyleName(uint32_t type, ZxDbObjectId id) {
    if (namesPlotStyle(type, id))
        m_own.plotStyle = id;
    record(*plotStyleAttribute(type, id));
}
Quor::ErrorStatus GsDrawableTraits::plotStyleNameId(ZxDbObjectId& out) const {
    out = m_own.plotStyle;
    return Quor::ErrorStatus::eOk;
}

void GsDrawableTraits::setVisualStyle(ZxDbObjectId id) {
    m_own.visualStyle = id;
    if (id.isNull())
        record(*createAttributeNode(kVisualStyleNode, id));
    else
        setNode(kVisualStyleNode, m_own.visualStyle, id);
}

void GsDrawableTraits::leaveToView() { m_context.stream.drawsInPlace = true; }

void GsDrawableTraits::setFill(const ZxGiFill* fill) {
    if (fill)
        leaveToView();
}

void GsDrawableTraits::setTransparency(const ZxCmTransparency& transparency) {
    m_own.transparency = transparency;
    record(*GsAttributeCache::get().transparencyAttribute(GsTransparencyValue{transparency.word}));
}

bool GsDrawableTraits::isMarkerOverridden() const { return m_context.markers && m_context.markers->isActive(); }

int64_t GsDrawableTraits::currentSelectionMarker() const {
    return isMarkerOverridden() ? m_context.markers->currentMarker() : m_own.selectionMarker;
}

bool GsDrawableTraits::pushMarkerOverride(bool active, int64_t marker) {
    if (!m_context.markers)
        m_context.markers = new GsMarkerOverrideStack;
    m_context.markers->push(marker, active);
    m_context.record(GsPtr<GsDrawable>(new GsPushOverrideGsMarker(GsMarkerOverride{active, marker})));
    return true;
}

bool GsDrawableTraits::popMarkerOverride() {
    if (!m_context.markers)
        m_context.markers = new GsMarkerOverrideStack;
    m_context.markers->pop();
    record(*GsAttributeCache::get().popMarker);
    return true;
}

bool GsDrawableTraits::clearMarkerOverride() {
    if (m_context.markers)
        m_context.markers->clear();
    record(*GsAttributeCache::get().clearMarker);
    return true;
}

void GsDrawableTraits::addLight(ZxDbObjectId id) {
    if (!id.isNull())
        m_context.stream.lightIds.push_back(id);
}

void GsDrawableTraits::setLinePattern(uint32_t code) {
    m_own.linePattern = code;
    record(*GsAttributeCache::get().linePatternAttribute(code));
}

Quor::ErrorStatus GsDrawableTraits::setSelectionFlags(uint32_t flags) {
    m_own.selectionFlags = flags;
    if (flags < 2)
        record(*GsAttributeCache::get().selectionFlags[flags]);
    else
        m_context.record(GsPtr<GsDrawable>(new GsSelectionFlagsAttribute(flags)));
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus GsDrawableTraits::setVariantValue(const ZxGiVariant& value) {
    m_own.variantValue = value.asInt();
    return Quor::ErrorStatus::eOk;
}

void GsDrawableTraits::setLayerFlags(uint8_t flags) {
    m_own.layerFlags = flags;
    m_context.record(GsPtr<GsDrawable>(new GsLayerFlagsAttribute(flags)));
}
