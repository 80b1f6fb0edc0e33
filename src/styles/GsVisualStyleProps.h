#pragma once

#include "common/GsColorValue.h"
#include "common/GsCopyOnWrite.h"

#include <cstdint>

class ZxGiVariant;
class ZxGiVisualStyle;

/// How faces and edges of a view, model or object are drawn: a small value whose data is shared until written. Its
/// stamp changes with every effective change, so that holders can tell whether what they derived from it is stale.
/// Any thread; one handle is written by one thread at a time.
class GsVisualStyleProps {
public:
    enum Flags : uint32_t { kFacesShown = 0x1, kFacetEdges = 0x2, kIsolines = 0x4 };
    /// Bits.
    enum FacetEdgeStyle : uint32_t { kPlainEdges = 0, kJitter = 1, kWiggle = 4, kEdgeBit8 = 8 };
    enum JitterAmount : uint32_t { kJitterLow = 1, kJitterMedium = 2, kJitterHigh = 3 };
    enum WiggleAmount : uint32_t { kWiggleLow = 1, kWiggleMedium = 2, kWiggleHigh = 3 };

    /// The fields are named after the numbered properties of the host's visual style that fill them.
    struct MiscData {
        uint32_t flags = 0;                                               ///< Flags
        uint32_t prop2Mode = 1;                                           ///< how faces are coloured, 1 to 5
        GsColorValue prop6Color = {GsColorValue::kTrueColor, 0xFFFFFFFF}; ///< faces: the one colour, or the tint
        uint32_t prop0Model = 1;                     ///< faces: 0 plain, 1 materials, 2 warm to cool, 3 stripes
        uint32_t prop1Level = 0;                     ///< faces: 0 unlit, 1 faceted, 2 smooth, 3 lit by pixels
        FacetEdgeStyle facetEdgeStyle = kPlainEdges; ///< edges: drawn by hand
        double prop13Angle = 0.0;                    ///< edges: degrees from which a fold counts as one
        JitterAmount jitterAmount = kJitterMedium;   ///< edges: strokes
        WiggleAmount wiggleAmount = kWiggleMedium;   ///< edges: waves
        GsColorValue prop15Color = {GsColorValue::kTrueColor, 0xFF000000}; ///< silhouettes: colour
        uint16_t prop21Value = 3;                                          ///< silhouettes: width in pixels
        uint16_t prop18Value = 5;                                          ///< edges: overhang in pixels
        float prop4Factor = 1.0f;                                          ///< faces: opacity
        float prop16Factor = 1.0f;                                         ///< edges: opacity
        float prop5Level = 0.71f;       ///< highlights: how small they are, as the power of ten below
        bool prop3Bit1 = false;         ///< highlights: on
        float prop5Power = 5.1286138f;  ///< highlights: shininess
        uint32_t prop25Mode = 0;        ///< materials: 0 none, 1 without textures, 2 with them
        bool prop25Bit1 = true;         ///< backgrounds are shown
        double prop26Value = 1.0;       ///< strength of all colours before the background
        bool prop8Bit1 = false;         ///< silhouettes: shown
        bool prop14Bit1On = false;      ///< edges: have overhangs
        bool prop14Bit8On = false;      ///< edges: have a colour of their own
        GsColorValue prop15SecondColor; ///< edges: that colour
        bool prop8Bit8On = false;       ///< intersections of solids: shown
        GsColorValue prop9Color = {GsColorValue::kTrueColor, 0xFFFFFFFF}; ///< intersections: colour
        uint32_t prop12Pattern = 0;                                       ///< intersections: line pattern
        bool prop8Bit4On = false;                                         ///< hidden edges: shown
        bool prop14Bit64 = false;                                         ///< hidden edges: jitter, too
        GsColorValue prop10Color;                                         ///< hidden edges: colour
        uint32_t prop11Pattern = 0;                                       ///< hidden edges: line pattern
        uint32_t prop22Value = 0;                                         ///< gap in pixels beside what lies in front
        uint8_t viewSwitch5 = 0;                                          ///< locked: no other style takes its place
        uint32_t prop58Value = 0;                                         ///< stripes: kind
        float prop59Value = 20.0f;                                        ///< stripes: density
        float prop60Value = 0.0f;                                         ///< stripes: direction in radians
        GsColorValue prop61Color;                                         ///< stripes: colour
        GsColorValue prop62Color;                                         ///< stripes: the other colour
        bool prop28On = false;                                            ///< kept for the host
        bool prop29On = true;                                             ///< the view may let what is below it show
        bool prop51Set = false;                                           ///< one colour takes the place of all
        bool prop52Set = false;                                           ///< all is more transparent
        GsColorValue prop51Color;                                         ///< that colour
        double prop52Value = 0.0;                                         ///< by this, 0 to 1

        bool operator==(const MiscData&) const = default;
    };

    GsVisualStyleProps() = default;
    GsVisualStyleProps(const GsVisualStyleProps& other) { assign(other); }
    GsVisualStyleProps& operator=(const GsVisualStyleProps& other) {
        assign(other);
        return *this;
    }
    virtual ~GsVisualStyleProps() = default;
    /// Back to the defaults.
    virtual void reset();

    /// Takes over the other's data; the stamp changes only when the properties differ.
    void assign(const GsVisualStyleProps& other);
    bool isEqual(const GsVisualStyleProps& other) const;
    bool differs(const GsVisualStyleProps& other) const { return !isEqual(other); }

    const MiscData& misc() const noexcept { return m_data->misc; }
    uint64_t stamp() const noexcept { return m_stamp; }
    /// Names a shading state across handles; changes with writableMiscDataNewIncarnation only.
    uint32_t incarnation() const noexcept { return m_data->incarnation; }
    bool sharesWith(const GsVisualStyleProps& other) const noexcept { return m_data.sharesWith(other.m_data); }

    void setFlags(uint32_t bits) { set(&MiscData::flags, misc().flags | bits); }
    void clearFlags(uint32_t bits) { set(&MiscData::flags, misc().flags & ~bits); }

    /// Writes a field when the value differs; every effective write takes a new stamp.
    template <typename V>
    void set(V MiscData::*field, const std::type_identity_t<V>& value) {
        if (!(misc().*field == value))
            writableMiscData().*field = value;
    }
    void setProp6Color(const GsColorValue& color) { set(&MiscData::prop6Color, color); }
    void setFacetEdgeStyle(FacetEdgeStyle style) { set(&MiscData::facetEdgeStyle, style); }
    void setProp18Value(uint16_t value) { set(&MiscData::prop18Value, value); }
    void setProp14Bit1On(bool on) { set(&MiscData::prop14Bit1On, on); }
    void setJitterAmount(JitterAmount amount) { set(&MiscData::jitterAmount, amount); }
    void setWiggleAmount(WiggleAmount amount) { set(&MiscData::wiggleAmount, amount); }
    void setProp16Factor(float factor) { set(&MiscData::prop16Factor, factor); }
    void setProp26Value(double value) { set(&MiscData::prop26Value, value); }
    void setProp14Bit8On(bool on) { set(&MiscData::prop14Bit8On, on); }
    void setProp15SecondColor(const GsColorValue& color) { set(&MiscData::prop15SecondColor, color); }
    void setProp15Color(const GsColorValue& color) { set(&MiscData::prop15Color, color); }
    void setProp2Mode(uint32_t mode) { set(&MiscData::prop2Mode, mode); }
    void setProp0Model(uint32_t model) { set(&MiscData::prop0Model, model); }
    void setProp1Level(uint32_t level) { set(&MiscData::prop1Level, level); }

    /// These change how the style is shaded and always count as a change.
    void setProp4Factor(double factor);
    void setProp13Angle(double degrees);
    void setProp5(double share);

    MiscData& writableMiscData();
    MiscData& writableMiscDataNewIncarnation();

    /// Changes one property of the host's visual style: operation 1 sets it, 2 and 3 switch bits of property 14 off and
    /// on. Properties that the system has no use for change nothing.
    void setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value);
    /// Conversion from and to the host's visual style.
    void setFromVisualStyle(const ZxGiVisualStyle& style);
    ZxGiVisualStyle toZxGiVisualStyle() const;

private:
    struct NetData {
        uint32_t incarnation = defaultIncarnation();
        MiscData misc;
    };
    static uint32_t defaultIncarnation();
    void detach();

    uint64_t m_stamp = 0;
    GsCopyOnWrite<NetData> m_data;
};
