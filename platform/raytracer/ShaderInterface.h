// Materials of the ray tracer: named parameters that become the values of a shader. Draw thread.
#pragma once

#include "raytracer/ShaderValues.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/objects/UString.h"

namespace VYR::Devices {
class TextureInstance;
}

namespace VYR::LumexShaderInterface {

/// What a parameter links to.
class TextureInfo : public Objects::ARefCounted {};

class TextureInfo_UnifiedBitmap : public TextureInfo {
public:
    /// A file, or an identifier that the toolkit gave for a texture in memory.
    std::wstring fileName;
    bool invert = false;
    int filter = 0; ///< 0 nearest texel, else smooth
    int repeatU = 0, repeatV = 0;
};

/// What parameters are read from; false: not there.
class IValueSource {
public:
    virtual ~IValueSource() = default;
    virtual bool get(const std::wstring& name, bool& value) const = 0;
    virtual bool get(const std::wstring& name, float& value, int& unit) const = 0;
    virtual bool get(const std::wstring& name, float (&values)[3]) const = 0;
};

class AParameter {
public:
    explicit AParameter(const std::wstring& parameterName) : name(parameterName) {}
    virtual ~AParameter() = default;
    /// Another of the same kind gives its value and its linked texture, a texture parameter its texture.
    virtual void assign(const AParameter& other) = 0;
    virtual std::wstring valueText() const = 0;
    virtual bool read(const std::wstring& name, const IValueSource& source) = 0;

    std::wstring name;
    TextureInfo* linkedTexture() const { return m_texture.Get(); }
    void linkTexture(TextureInfo* texture) { m_texture = texture; }
    /// Nothing reports units, so the value stays.
    static float ConvertUnit(float value, int from, int to) { return value; }

private:
    Objects::AutoPtr<TextureInfo> m_texture;
};

class ParameterTexture : public AParameter {
public:
    using AParameter::AParameter;
    void assign(const AParameter& other) override { linkTexture(other.linkedTexture()); }
    std::wstring valueText() const override { return {}; }
    bool read(const std::wstring&, const IValueSource&) override { return false; }
};

/// Of a bool, a float, a vector or a matrix.
template <class T>
class Parameter : public AParameter {
public:
    Parameter(const std::wstring& parameterName, const T& initial) : AParameter(parameterName), value(initial) {}
    T value;
    void assign(const AParameter& other) override;
    std::wstring valueText() const override;
    bool read(const std::wstring& name, const IValueSource& source) override;
};
extern template class Parameter<bool>;
extern template class Parameter<float>;
extern template class Parameter<lxi::Vec3f>;
extern template class Parameter<lxi::Mat4f>;

class ParameterContainer {
public:
    /// False when there is no parameter of that name.
    virtual bool set(const std::wstring& name, const AParameter& value);
    virtual ~ParameterContainer() = default;
    /// Keeps the order.
    void add(std::unique_ptr<AParameter> parameter) { m_parameters.push_back(std::move(parameter)); }
    AParameter* find(const std::wstring& name) const;

private:
    std::vector<std::unique_ptr<AParameter>> m_parameters;
};

class ShaderFactory {
public:
    void RegisterShader(const Objects::UString* name, lxi::Shader::ShadeFunction source) { m_sources[name] = source; }
    /// Empty for an unknown name.
    std::shared_ptr<lxi::Shader> createShader(const Objects::UString* name) const;

private:
    std::map<const Objects::UString*, lxi::Shader::ShadeFunction> m_sources;
};

class AShader : public ParameterContainer {
public:
    /// Makes the shader when there is none.
    virtual bool instantiate() { return shader != nullptr; }
    /// Called while the tracer prepares the material; false: its surfaces are left out.
    virtual bool ApplyParameters() { return instantiate(); }
    virtual const wchar_t* shaderNameFilter() const { return L""; }

    std::shared_ptr<lxi::Shader> shader;
    static ShaderFactory& shaderFactory();
    /// Display colour to linear.
    static lxi::Vec3f linearizeColor(const lxi::Vec3f& color);
};

class AMaterial : public AShader {
public:
    virtual void copyNonParameterData(const AMaterial&) {}
    virtual void postUpdate() {}
    virtual bool instancedFlag() const { return false; }
    virtual AParameter* getProceduralParameterByName(const std::wstring&) { return nullptr; }
    virtual void setGlobalClippingPlanes(const float (*planes)[4], int count);
    virtual bool isTransparent() const { return false; }
    virtual void declareVaryings(lxi::VaryingList&) const {}

    const std::vector<std::array<float, 4>>& globalClippingPlanes() const { return m_planes; }

private:
    std::vector<std::array<float, 4>> m_planes;
};

class InterfaceUtil {
public:
    /// From a file or the identifier of a texture in memory. A failure clears the reference.
    static bool createTexture(const std::wstring& fileName, bool invert, int filter, int repeatU, int repeatV,
                              int setting1, int setting2, lxi::TextureRef& texture);
    /// The pixels of a texture of the render library; null when they can't be read.
    static lxi::TextureRef textureOf(const Devices::TextureInstance& texture, bool invert = false);
};

} // namespace VYR::LumexShaderInterface
