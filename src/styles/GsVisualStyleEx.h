#pragma once

#include "common/GsColorValue.h"
#include "common/GsCopyOnWrite.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string>

class ZxGiVariant;
class ZxGiVisualStyle;

/// The screen effects, silhouette and obscured-edge settings of a visual style: a value whose parts are shared until
/// written, stamped like GsVisualStyleProps. Any thread; one value is written by one thread at a time.
class GsVisualStyleEx {
public:
    enum EffectFlags : uint32_t {
        kEffect32 = 0x2,
        kEffect35 = 0x4,
        kEffect36 = 0x10,
        kEffect31 = 0x40,
        kSketch = 0x80,
        kEffect33 = 0x100,
        kContrast = 0x200,
        kTint = 0x400,
        kAnyEffect = 0x800,
        kHaloGap = 0x1000
    };

    struct SceneData {
        uint32_t effectFlags = 0;
        uint8_t option = 0;
        bool operator==(const SceneData&) const = default;
    };
    struct ObjectData {
        uint8_t option = 0;
        bool operator==(const ObjectData&) const = default;
    };
    struct ObscuredEdgeData {
        uint16_t pattern = 0;
        uint8_t on = 0;
        std::array<float, 3> color = {1.0f, 1.0f, 1.0f};
        uint32_t first = 0;
        uint32_t second = 0;
        bool operator==(const ObscuredEdgeData&) const = default;
    };
    struct SilhouetteEdgeData {
        uint8_t on = 0;
        std::array<float, 3> color = {1.0f, 1.0f, 1.0f};
        uint32_t width = 3;
        uint32_t second = 0;
        bool operator==(const SilhouetteEdgeData&) const = default;
    };
    /// The fields are named after the host properties that fill them.
    struct GlobalEffectParaData {
        int32_t prop40Value = 0; ///< sketch pattern kind
        int32_t prop43Value = 0;
        int32_t prop37Value = 0;
        float prop38Value = 0.0f; ///< sketch rotation
        float prop39Value = 0.0f; ///< sketch scale
        int32_t prop42Value = 0;
        int32_t prop50Value = 0;
        GsColorValue prop41Color = {GsColorValue::kTrueColor, 0xFF000000}; ///< fill
        GsColorValue prop44Color = {GsColorValue::kTrueColor, 0xFF000000}; ///< tint
        int32_t prop46Value = 0;                                           ///< contrast
        int32_t prop47Value = 0;                                           ///< brightness
        int32_t prop48Value = 1;                                           ///< power
        float factor = 1.0f;
        /// Null when empty. Two texts are equal only when they are the same shared string.
        std::shared_ptr<const std::wstring> prop54Text;
        bool operator==(const GlobalEffectParaData&) const = default;
    };
    struct NetData {
        GsCopyOnWrite<SceneData> scene;
        GsCopyOnWrite<ObjectData> object;
        GsCopyOnWrite<ObscuredEdgeData> obscuredEdge;
        GsCopyOnWrite<SilhouetteEdgeData> silhouetteEdge;
        GsCopyOnWrite<GlobalEffectParaData> globalEffect;
        static bool isEqual(const NetData& a, const NetData& b) { return a == b; }
        bool operator==(const NetData&) const = default;
    };

    GsVisualStyleEx() = default;
    GsVisualStyleEx(const GsVisualStyleEx& other) { assign(other); }
    GsVisualStyleEx& operator=(const GsVisualStyleEx& other) {
        assign(other);
        return *this;
    }

    /// Takes over the other's data; the stamp changes only when they differ.
    void assign(const GsVisualStyleEx& other);
    bool isEqual(const GsVisualStyleEx& other) const { return m_data == other.m_data; }
    uint64_t stamp() const noexcept { return m_stamp; }

    const SceneData& scene() const noexcept { return *m_data->scene; }
    const ObjectData& object() const noexcept { return *m_data->object; }
    const ObscuredEdgeData& obscuredEdge() const noexcept { return *m_data->obscuredEdge; }
    const SilhouetteEdgeData& silhouetteEdge() const noexcept { return *m_data->silhouetteEdge; }
    const GlobalEffectParaData& globalEffect() const noexcept { return *m_data->globalEffect; }

    /// Writes a field of a part when the value differs: set(&NetData::scene, &SceneData::effectFlags, 0x800).
    template <typename Part, typename V>
    void set(GsCopyOnWrite<Part> NetData::*part, V Part::*field, const std::type_identity_t<V>& value) {
        if ((*((*m_data).*part)).*field == value)
            return;
        m_stamp = GsChangeCounter::next();
        (m_data.editUnstamped().*part).edit().*field = value;
    }
    void setProp41Color(const GsColorValue& c) { set(&NetData::globalEffect, &GlobalEffectParaData::prop41Color, c); }
    void setProp44Color(const GsColorValue& c) { set(&NetData::globalEffect, &GlobalEffectParaData::prop44Color, c); }
    void setText(const std::wstring& text);

    /// Changes one property of the host's visual style, as GsVisualStyleProps does. Those of effects belong to them:
    /// they count while their effect is on.
    void setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value);
    /// Conversion from the host's visual style.
    void setFromVisualStyle(const ZxGiVisualStyle& style);

private:
    uint64_t m_stamp = 0;
    GsCopyOnWrite<NetData> m_data;
};
