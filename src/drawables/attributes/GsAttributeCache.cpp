/*
 * Turns attribute values into shared drawables. The constructor makes the prebuilt ones, which are
 * only read afterwards, so looking them up takes no lock. Values without a prebuilt object mostly
 * get a new one on each call, while true colours and palettes are remembered in tables that grow
 * or change later, each under its own mutex.
 */
#include "drawables/attributes/GsAttributeCache.h"

#include "drawables/attributes/GsLinePatternMap.h"
#include "host/ZxGiVariant.h"

#include <algorithm>
#include <cmath>

namespace {

// The bool itself is the index: element 0 carries false and element 1 true.
template <typename T>
GsAttributeCache::Switch<T> makeSwitch() {
    return {GsPtr<T>(new T(false)), GsPtr<T>(new T(true))};
}

GsVisualStyleAttribute* makeDefaultVisualStyle() {
    auto* attribute = new GsVisualStyleAttribute();
    attribute->setProperty(0, 1, ZxGiVariant(1));
    return attribute;
}

} // namespace

// The language lets only one thread construct a local static; others that arrive meanwhile wait
// for it.
GsAttributeCache& GsAttributeCache::get() {
    static GsAttributeCache cache;
    return cache;
}

GsAttributeCache::GsAttributeCache()
    : colorNone(new GsColorAttribute(GsColorValue{})), colorByBlock(new GsColorAttribute(GsColorValue::byBlock())),
      colorByLayer(new GsColorAttribute(GsColorValue::byLayer())),
      white(new GsColorAttribute(GsColorValue::trueColor(255, 255, 255))), lightSwitch(makeSwitch<GsLightSwitch>()),
      sectionable(makeSwitch<GsSectionableAttribute>()), rolloverSwitch(makeSwitch<GsRolloverHighlightSwitch>()),
      elaborateLinetype(makeSwitch<GsElaborateLinetypeWithVYR>()),
      linetypeButShapes(new GsElaborateLinetypeWithVYR(GsDashCut(GsAttributeBundle::kByLibraryButShapes))),
      linetypeGeneration(makeSwitch<GsLinetypeGeneration>()),
      closedLoop(makeSwitch<GsClosedLoop>()), selectionFlags{new GsSelectionFlagsAttribute(0),
                                                             new GsSelectionFlagsAttribute(1)},
      defaultVisualStyle(makeDefaultVisualStyle()), nullMapper(new GsNullMapper()),
      entityMaterial(new GsEntityMaterial()), popMarker(new GsPopOverrideGsMarker()),
      clearMarker(new GsClearOverrideGsMarker()), popTransform(new GsPopTransform()),
      plotByLayer(new GsPlotAttribute({GsPlotStyleSource::kByLayer})),
      plotByBlock(new GsPlotAttribute({GsPlotStyleSource::kByBlock})),
      plotByColorIndex(new GsPlotAttribute({GsPlotStyleSource::kByColorIndex})),
      viewportScale(new GsViewportScale(0.0)), m_shadows{new GsShadowAttribute(0), new GsShadowAttribute(1),
                                                         new GsShadowAttribute(2), new GsShadowAttribute(3)},
      m_defaultWeight(new GsLineWeight(GsLineWeightValue::kDefault)),
      m_weightByLayer(new GsLineWeight(GsLineWeightValue::kByLayer)),
      m_weightByBlock(new GsLineWeight(GsLineWeightValue::kByBlock)), m_unitScale(new GsLinetypeScale(1.0)),
      m_transparencyByLayer(new GsTransparency({0})), m_transparencyByBlock(new GsTransparency({0x01000000})),
      m_opaque(new GsTransparency({GsTransparencyValue::kOpaque})), m_noThickness(new GsThickness(0.0)),
      m_unitThickness(new GsThickness(1.0)) {
    // Starts at 1 so that entry 0 stays null, which is what indexColorAttribute returns for index
    // 0.
    for (uint32_t i = 1; i < m_indexColors.size(); ++i)
        m_indexColors[i] = new GsColorAttribute(GsColorValue::indexed(uint16_t(i)));
    // Each pattern's value equals its place, so the result of mapLinePattern serves as index and
    // value alike.
    for (uint32_t i = 0; i < m_linePatterns.size(); ++i)
        m_linePatterns[i] = new GsLinePattern(i);
}

GsPtr<GsColorAttribute> GsAttributeCache::colorAttribute(const GsColorValue& color) {
    switch (color.kind) {
    case GsColorValue::kNone:
        return colorNone;
    case GsColorValue::kByBlock:
        return colorByBlock;
    case GsColorValue::kByLayer:
        return colorByLayer;
    case GsColorValue::kIndexed:
        return indexColorAttribute(color.index());
    case GsColorValue::kTrueColor:
        // The top byte is set to 255 whatever the colour held. Red 255, green 128, blue 0 becomes
        // 0xFFFF8000.
        return trueColorAttribute(0xFF000000u | uint32_t(color.red()) << 16 | uint32_t(color.green()) << 8 |
                                  color.blue());
    default:
        // A kind not listed above is drawn like index 7, in the view's foreground colour.
        return indexColorAttribute(7);
    }
}

GsPtr<GsColorAttribute> GsAttributeCache::indexColorAttribute(uint32_t index) const {
    return index < m_indexColors.size() ? m_indexColors[index] : nullptr;
}

GsPtr<GsColorAttribute> GsAttributeCache::trueColorAttribute(uint32_t color) {
    const uint8_t blue = uint8_t(color), green = uint8_t(color >> 8), red = uint8_t(color >> 16);
    const GsColorValue value = GsColorValue::trueColor(red, green, blue, uint8_t(color >> 24));
    if (value == white->value())
        return white;
    // Held until the result has been copied, since another thread may put a different colour in
    // the same place.
    const std::lock_guard lock(m_trueColorLock);
    // Four bits of blue, five of green and four of red give 16 * 32 * 16 = 8192 places. Red 255,
    // green 128, blue 0 goes to 0 + 16 * 16 + 512 * 15 = 7936, and white's bits to 8191, the last
    // one.
    auto& place = m_trueColors[(blue >> 4) + 16 * (green >> 3) + 512 * (red >> 4)];
    // Similar colours share a place and the latest one takes it. A colour that was displaced gets
    // a new object next time, so different addresses don't prove different colours.
    if (!place || !(place->value() == value))
        place = new GsColorAttribute(value);
    return place;
}

GsPtr<GsLineWeight> GsAttributeCache::lineWeightAttribute(int32_t weight) const {
    switch (weight) {
    case GsLineWeightValue::kDefault:
        return m_defaultWeight;
    case GsLineWeightValue::kByLayer:
        return m_weightByLayer;
    case GsLineWeightValue::kByBlock:
        return m_weightByBlock;
    default:
        // Made anew for each call, so two equal weights from here have to be compared with
        // isEqual, not by address.
        return new GsLineWeight(weight);
    }
}

GsPtr<GsShadowAttribute> GsAttributeCache::shadowAttribute(uint32_t mode) const {
    return mode < m_shadows.size() ? m_shadows[mode] : new GsShadowAttribute(mode);
}

GsPtr<GsTransparency> GsAttributeCache::transparencyAttribute(GsTransparencyValue value) const {
    switch (value.method()) {
    case GsTransparencyValue::kByBlock:
        return m_transparencyByBlock;
    case GsTransparencyValue::kByAlpha:
        return value.alpha() == 255 ? m_opaque : new GsTransparency(value);
    default:
        return m_transparencyByLayer;
    }
}

GsPtr<GsLinetypeScale> GsAttributeCache::linetypeScaleAttribute(double scale) const {
    // A scale of 1.0000005 still gets the shared object and is thereby drawn as exactly 1.
    return std::abs(scale - 1.0) < 1e-6 ? m_unitScale : new GsLinetypeScale(scale);
}

GsPtr<GsThickness> GsAttributeCache::thicknessAttribute(double thickness) const {
    // Compared exactly, unlike the linetype scale: a thickness of 1.0000001 keeps its own value in
    // a new object.
    return thickness == 0.0 ? m_noThickness : thickness == 1.0 ? m_unitThickness : new GsThickness(thickness);
}

GsPtr<GsLinePattern> GsAttributeCache::linePatternAttribute(uint32_t hostCode) const {
    // The index isn't checked here, so mapLinePattern has to stay below the array's 37 entries.
    return m_linePatterns[mapLinePattern(hostCode)];
}

GsPtr<GsColorPalette> GsAttributeCache::colorPalette(const uint32_t* colors, int32_t count) {
    const std::lock_guard lock(m_paletteLock);
    // The mask drops the top byte, so 0xFF102030 and 0x00102030 count as the same colour.
    const auto same = [](uint32_t a, uint32_t b) { return ((a ^ b) & 0xFFFFFF) == 0; };
    // With a count below 1 the colours aren't read at all, and an equal count is enough for a
    // match. Palettes are never removed, so the search gets longer with each distinct one.
    for (const auto& palette : m_palettes)
        if (palette->count == count && (count < 1 || std::equal(colors, colors + count, palette->colors.begin(), same)))
            return palette;
    return m_palettes.emplace_back(new GsColorPalette(colors, count));
}
