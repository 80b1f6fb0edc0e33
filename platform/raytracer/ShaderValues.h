// What surfaces are computed from: shaders are plain functions over named values, called at every hit from several
// threads. Values are changed on the draw thread only, between two steps of a picture.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "render/geometry/Matrix4.h"

namespace lxi {

struct Vec3f {
    float x = 0, y = 0, z = 0;
    bool operator==(const Vec3f&) const = default;
};

/// Row vectors: (u, v, 0, 1) * m.
struct Mat4f {
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    bool operator==(const Mat4f&) const = default;
};

/// An immutable picture. Words are 0xAABBGGRR, top row first; v = 0 is the top.
class Texture {
public:
    /// What lies beyond the picture's edges, numbered like the render library's addresses.
    enum Beyond { kRepeated = 1, kMirrored, kStretched, kNothing };
    Texture(int width, int height, std::vector<std::uint32_t> pixels, bool smooth, int beyondU, int beyondV);
    /// Linear colour.
    void sample(float u, float v, Vec3f& color, float& alpha) const;
    /// As it is shown.
    VYR::Objects::float4 shown(float u, float v) const;
    int width() const { return m_width; }
    int height() const { return m_height; }

private:
    VYR::Objects::float4 texel(int x, int y) const;
    int m_width, m_height;
    std::vector<std::uint32_t> m_pixels;
    bool m_smooth;
    int m_beyondU, m_beyondV;
};
using TextureRef = std::shared_ptr<const Texture>;

/// Named values of one shader. A missing one answers false, 0, the identity or nothing.
class Uniforms {
public:
    using Value = std::variant<bool, float, Vec3f, Mat4f, TextureRef>;
    template <class T>
    void set(const std::string& name, const T& value) {
        m_values[name] = value;
    }
    bool getBool(const std::string& name) const { return get<bool>(name); }
    float getFloat(const std::string& name) const { return get<float>(name); }
    Vec3f getVec3f(const std::string& name) const { return get<Vec3f>(name); }
    Mat4f getMat4f(const std::string& name) const { return get<Mat4f>(name); }
    TextureRef getTexture(const std::string& name) const { return get<TextureRef>(name); }

private:
    template <class T>
    T get(const std::string& name) const {
        const auto found = m_values.find(name);
        const T* value = found == m_values.end() ? nullptr : std::get_if<T>(&found->second);
        return value ? *value : T();
    }
    std::map<std::string, Value> m_values;
};

/// Where a shader is asked.
struct ShadePoint {
    Vec3f position; ///< in the world
    float u = 0, v = 0;
    /// (a, b, c, d) each; none: clipping is off.
    const float (*clippingPlanes)[4] = nullptr;
    int clippingPlaneCount = 0;
    bool hasExtraColor = false;
    Vec3f extraColor;
    float extraAlpha = 1;
};

/// Light passes on by `transparency`; the rest is scattered evenly in the linear colour `diffuse`.
struct ShadeResult {
    bool culled = false;
    Vec3f diffuse;
    float transparency = 0;
};

class Shader {
public:
    using ShadeFunction = ShadeResult (*)(const Uniforms& uniforms, const ShadePoint& point);
    explicit Shader(ShadeFunction function) : m_function(function) {}
    ShadeFunction function() const { return m_function; }
    const Uniforms& uniforms() const { return m_uniforms; }

    /// Values are changed while one of these lives.
    struct Edit {
        explicit Edit(Shader& target) : shader(target) {}
        Uniforms* operator->() { return &shader.m_uniforms; }
        Shader& shader;
    };

private:
    ShadeFunction m_function;
    Uniforms m_uniforms;
};

/// What a material wants interpolated over a face.
class VaryingList {
public:
    struct Varying {
        std::string name;
        int components, interpretation;
    };
    void insert(const std::string& name, int components, int interpretation) {
        m_varyings.push_back({name, components, interpretation});
    }
    const std::vector<Varying>& varyings() const { return m_varyings; }

private:
    std::vector<Varying> m_varyings;
};

} // namespace lxi
