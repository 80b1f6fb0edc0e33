#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

#include <string>
#include <vector>

/// One record for all lights. Kind: 1 ambient, 2 distant, 3 point, 4 spot; photometric 5 point, 6 spot, 7 web, 8
/// distant and sun. Plain storage: the transformed and unit copies are written by whoever transforms the light.
class KV_Light_Data : public KV_Shared_Data {
public:
    explicit KV_Light_Data(int lightKind) : kind(lightKind) {}
    KV_Shared_Data* copy() const override { return new KV_Light_Data(*this); }

    int kind;
    KV_Color color{1, 1, 1};
    KV_Point position, transformed_position, target, transformed_target, direction, transformed_direction,
        unit_direction, up;
    float half_hotspot = 0, half_falloff = 0, falloff_factor = 0, spot_value = 1;
    int attenuation_type = 0; ///< 0 none, 1 linear, 2 inverse square
    bool use_limits = false;
    float limit_start = 0, limit_end = 0;
    bool shadows_on = false;
    int shadow_kind = 0;
    float map_softness = 0;
    int map_size = 0;
    int samples = 0;
    bool shape_visible = false;
    int shape_kind = 0; ///< 0 none, 1 line, 2 rectangle, 3 disc, 4 cylinder, 5 sphere
    float dimension1 = 0, dimension2 = 0, radius = 0;
    KV_Color lamp_color;
    float intensity = 0;
    std::wstring web_file;
    KV_Point web_rotation;
    float web_flux = 0;
    int32_t web_settings[2] = {0, 0};
    bool web_flag = false;
    float sky_values[2] = {0, 0};
    bool sky_illumination = false;
};

class KV_Light : public KV_Handle<KV_Light_Data> {
public:
    KV_Light() = default;
    explicit KV_Light(KV_Light_Data* data) : KV_Handle(data) {}

protected:
    /// Position and direction go into all their copies, the unit copy normalised.
    KV_Light(int kind, const KV_Point& position, const KV_Point& direction);
};

/// Made from a light it shares the record, and with it the kind, until one of them is written.
class KV_Filter : public KV_Light {
public:
    KV_Filter() = default;
    KV_Filter(const KV_Light& light) : KV_Light(light) {}
};

class KV_Ambient_Light : public KV_Light {
public:
    explicit KV_Ambient_Light(const KV_Color& color) : KV_Light(new KV_Light_Data(1)) { object()->color = color; }
};
class KV_Distant_Light : public KV_Light {
public:
    explicit KV_Distant_Light(const KV_Point& direction) : KV_Light(2, {}, direction) {}
};
class KV_Point_Light : public KV_Light {
public:
    explicit KV_Point_Light(const KV_Point& position) : KV_Light(3, position, {}) {}
};
/// The direction is that of travel; half angles in radians.
class KV_Spot_Light : public KV_Light {
public:
    KV_Spot_Light(const KV_Point& position, const KV_Point& direction, float half_hotspot, float half_falloff)
        : KV_Light(4, position, direction) {
        object()->half_hotspot = half_hotspot;
        object()->half_falloff = half_falloff;
    }
};
class KV_Photometric_Distant_Light : public KV_Light {
public:
    explicit KV_Photometric_Distant_Light(const KV_Point& direction) : KV_Light(8, {}, direction) {}
};
class KV_Photometric_Sun : public KV_Light {
public:
    explicit KV_Photometric_Sun(const KV_Point& direction) : KV_Light(8, {}, direction) {}
};
class KV_Photometric_Point_Light : public KV_Light {
public:
    explicit KV_Photometric_Point_Light(const KV_Point& position) : KV_Light(5, position, {}) {}
};
class KV_Photometric_Spot_Light : public KV_Light {
public:
    KV_Photometric_Spot_Light(const KV_Point& position, const KV_Point& direction, float half_hotspot,
                              float half_falloff)
        : KV_Light(6, position, direction) {
        object()->half_hotspot = half_hotspot;
        object()->half_falloff = half_falloff;
    }
};
/// Rotation in degrees.
class KV_Photometric_Web_Light : public KV_Light {
public:
    KV_Photometric_Web_Light(const KV_Point& position, const std::wstring& file, float x, float y, float z, float flux)
        : KV_Light(7, position, {}) {
        object()->web_file = file;
        object()->web_rotation = {x, y, z};
        object()->web_flux = flux;
    }
};

/// Lights in the order of adding.
class KV_Light_Set {
public:
    void add(const KV_Light& light) { m_lights.emplace_back(light); }
    int count() const { return int(m_lights.size()); }
    KV_Filter entry(int index) const { return index >= 0 && index < count() ? m_lights[size_t(index)] : KV_Filter(); }

private:
    std::vector<KV_Filter> m_lights;
};
