#pragma once

#include "common/GsColorPalette.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/attributes/GsTransforms.h"

#include <array>
#include <mutex>

/// The attribute drawables that entities use over and over, one of each for the whole system, so that recording needs
/// no new objects and equal neighbours can be told by their address. Made on first use, lives until the process ends.
/// Any thread. Rare values get a new attribute.
class GsAttributeCache {
public:
    static GsAttributeCache& get();
    GsAttributeCache(const GsAttributeCache&) = delete;

    GsPtr<GsColorAttribute> colorAttribute(const GsColorValue& color);
    /// Null for 0 and above 255.
    GsPtr<GsColorAttribute> indexColorAttribute(uint32_t index) const;
    /// Blue in the lowest byte.
    GsPtr<GsColorAttribute> trueColorAttribute(uint32_t color);
    GsPtr<GsLineWeight> lineWeightAttribute(int32_t weight) const;
    GsPtr<GsShadowAttribute> shadowAttribute(uint32_t mode) const;
    GsPtr<GsTransparency> transparencyAttribute(GsTransparencyValue value) const;
    GsPtr<GsLinetypeScale> linetypeScaleAttribute(double scale) const;
    GsPtr<GsThickness> thicknessAttribute(double thickness) const;
    /// For a line pattern of the host.
    GsPtr<GsLinePattern> linePatternAttribute(uint32_t hostCode) const;
    /// The one palette with these colours; their fourth bytes don't count.
    GsPtr<GsColorPalette> colorPalette(const uint32_t* colors, int32_t count);

    /// Off and on.
    template <typename T>
    using Switch = std::array<GsPtr<T>, 2>;

    const GsPtr<GsColorAttribute> colorNone, colorByBlock, colorByLayer, white;
    const Switch<GsLightSwitch> lightSwitch;
    const Switch<GsSectionableAttribute> sectionable;
    const Switch<GsRolloverHighlightSwitch> rolloverSwitch;
    const Switch<GsElaborateLinetypeWithVYR> elaborateLinetype;
    const GsPtr<GsElaborateLinetypeWithVYR> linetypeButShapes;
    const Switch<GsLinetypeGeneration> linetypeGeneration;
    const Switch<GsClosedLoop> closedLoop;
    const std::array<GsPtr<GsSelectionFlagsAttribute>, 2> selectionFlags;
    const GsPtr<GsVisualStyleAttribute> defaultVisualStyle;
    const GsPtr<GsNullMapper> nullMapper;
    const GsPtr<GsEntityMaterial> entityMaterial;
    const GsPtr<GsPopOverrideGsMarker> popMarker;
    const GsPtr<GsClearOverrideGsMarker> clearMarker;
    const GsPtr<GsPopTransform> popTransform;
    const GsPtr<GsPlotAttribute> plotByLayer, plotByBlock, plotByColorIndex;
    const GsPtr<GsViewportScale> viewportScale;

private:
    GsAttributeCache();

    const std::array<GsPtr<GsShadowAttribute>, 4> m_shadows;
    const GsPtr<GsLineWeight> m_defaultWeight, m_weightByLayer, m_weightByBlock;
    const GsPtr<GsLinetypeScale> m_unitScale;
    const GsPtr<GsTransparency> m_transparencyByLayer, m_transparencyByBlock, m_opaque;
    const GsPtr<GsThickness> m_noThickness, m_unitThickness;
    std::array<GsPtr<GsColorAttribute>, 256> m_indexColors;
    std::array<GsPtr<GsLinePattern>, 37> m_linePatterns;

    std::mutex m_trueColorLock;
    std::array<GsPtr<GsColorAttribute>, 8192> m_trueColors; ///< each colour has one place, which it may have to leave
    std::mutex m_paletteLock;
    std::vector<GsPtr<GsColorPalette>> m_palettes;
};
