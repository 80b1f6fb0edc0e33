/*
 * Gives material parameters their copying, reading and text form, hands out shaders by name, and
 * makes pictures for shaders from files or from textures of the render library. A value source
 * fills parameters through the Read overloads, while ParameterContainer passes assignments on to
 * the parameter it finds by name. Both ways of making a picture end in an lxi::Texture with one
 * 32-bit word a pixel, which is never changed afterwards. Textures already in memory are
 * recognized by their identifier before the name is tried as a file.
 */
#include "raytracer/ShaderInterface.h"

#include <charconv>
#include <cmath>
#include <cstring>

#include "imaging/PictureFile.h"
#include "raytracer/LumexToolkit.h"
#include "render/device/TextureInstance.h"
#include "windows/SystemServices.h"

namespace VYR::LumexShaderInterface {

namespace {

// Fixed notation with six decimals, so 1.5 becomes 1.500000. The longest float needs 47 characters
// this way, which fits the buffer.
std::wstring Text(float value) {
    char text[64];
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::fixed, 6).ptr};
}

bool Read(const std::wstring& name, const IValueSource& source, bool& value) { return source.get(name, value); }
bool Read(const std::wstring& name, const IValueSource& source, float& value) {
    // The number is read into a local first, so that the parameter keeps its old value when the
    // source has none. A unit of 0 means that there is nothing to convert.
    int unit = 0;
    float read = 0;
    if (!source.get(name, read, unit))
        return false;
    value = unit ? AParameter::ConvertUnit(read, unit, 0) : read;
    return true;
}
bool Read(const std::wstring& name, const IValueSource& source, lxi::Vec3f& value) {
    float read[3];
    if (!source.get(name, read))
        return false;
    value = {read[0], read[1], read[2]};
    return true;
}
// Matrices can't be read from a source; the parameter keeps the value it has.
bool Read(const std::wstring&, const IValueSource&, lxi::Mat4f&) { return false; }

std::wstring Shown(bool value) { return value ? L"true" : L"false"; }
std::wstring Shown(float value) { return Text(value); }
std::wstring Shown(const lxi::Vec3f& value) { return Text(value.x) + L", " + Text(value.y) + L", " + Text(value.z); }
std::wstring Shown(const lxi::Mat4f&) { return L"UNSUPPORTED TYPE"; }

} // namespace

template <class T>
void Parameter<T>::assign(const AParameter& other) {
    // Only a parameter of the same T gives its value: a float assigned to a bool changes nothing.
    // The linked texture is taken from the same type or from a texture parameter, and a null link
    // there clears the one held here.
    const auto* same = dynamic_cast<const Parameter*>(&other);
    if (same)
        value = same->value;
    if (same || dynamic_cast<const ParameterTexture*>(&other))
        linkTexture(other.linkedTexture());
}
template <class T>
std::wstring Parameter<T>::valueText() const {
    return Shown(value);
}
template <class T>
bool Parameter<T>::read(const std::wstring& name, const IValueSource& source) {
    return Read(name, source, value);
}
// The header declares these four as extern templates, so another T needs a line here and one
// there, or the program won't link.
template class Parameter<bool>;
template class Parameter<float>;
template class Parameter<lxi::Vec3f>;
template class Parameter<lxi::Mat4f>;

bool ParameterContainer::set(const std::wstring& name, const AParameter& value) {
    AParameter* found = find(name);
    if (found)
        found->assign(value);
    return found != nullptr;
}

AParameter* ParameterContainer::find(const std::wstring& name) const {
    // The first parameter added under a name wins; a later one with the same name is never
    // reached.
    for (const auto& parameter : m_parameters)
        if (parameter->name == name)
            return parameter.get();
    return nullptr;
}

std::shared_ptr<lxi::Shader> ShaderFactory::createShader(const Objects::UString* name) const {
    // The key is the pointer, not the text: a name must be the very object that was registered,
    // and an equal string elsewhere isn't found.
    const auto found = m_sources.find(name);
    // Each call makes a shader with values of its own, so materials that share a function don't
    // share their uniforms.
    return found == m_sources.end() ? nullptr : std::make_shared<lxi::Shader>(found->second);
}

ShaderFactory& AShader::shaderFactory() {
    // Made at the first call, so that code that registers shaders during static initialization
    // finds it ready.
    static ShaderFactory factory;
    return factory;
}

lxi::Vec3f AShader::linearizeColor(const lxi::Vec3f& color) {
    // A negative base with a broken exponent would give NaN, hence the limit at 0.
    const auto linear = [](float value) { return std::pow(std::max(value, 0.0f), 2.2f); };
    return {linear(color.x), linear(color.y), linear(color.z)};
}

void AMaterial::setGlobalClippingPlanes(const float (*planes)[4], int count) {
    // The planes are copied, so the caller's array may go away afterwards. A count of 0 or less
    // removes all of them.
    m_planes.resize(std::size_t(std::max(count, 0)));
    for (std::size_t i = 0; i < m_planes.size(); ++i)
        std::copy(planes[i], planes[i] + 4, m_planes[i].begin());
}

bool InterfaceUtil::createTexture(const std::wstring& fileName, bool invert, int filter, int repeatU, int repeatV, int,
                                  int, lxi::TextureRef& texture) {
    texture = nullptr;
    // An identifier of a texture in memory brings its own sampler; the filter and repeat arguments
    // count for files only.
    if (Devices::TextureInstance* known = Lumex::LumexToolkit::textureOfIdentifier(fileName)) {
        texture = textureOf(*known, invert);
        return texture != nullptr;
    }
    if (fileName.empty())
        return false;
    const Imvo::Image picture = PictureFile::read(windows::toPath(fileName));
    if (!picture.isValid())
        return false;
    std::vector<std::uint32_t> pixels(std::size_t(picture.width()) * std::size_t(picture.height()));
    // This image lies over the memory of pixels, so pasting into it converts the file's own format
    // into the words that the texture takes over below.
    Imvo::Image colors(pixels.data(), pixels.size() * 4, picture.width() * 4, picture.size(),
                       std::make_shared<Imvo::RgbModel>(1, 1));
    colors.paste(picture, 0, 0);
    // Only the three colour bytes are flipped; alpha, in the top byte, stays.
    if (invert)
        for (std::uint32_t& pixel : pixels)
            pixel ^= 0xFFFFFF;
    texture = std::make_shared<lxi::Texture>(picture.width(), picture.height(), std::move(pixels), filter != 0,
                                             repeatU ? lxi::Texture::kRepeated : lxi::Texture::kStretched,
                                             repeatV ? lxi::Texture::kRepeated : lxi::Texture::kStretched);
    return true;
}

lxi::TextureRef InterfaceUtil::textureOf(const Devices::TextureInstance& instance, bool invert) {
    Devices::ASimpleTexture* texture = instance.TheTexture();
    int pitch = 0;
    // Only two-dimensional textures are mapped. Without rows nothing was mapped, so leaving early
    // needs no Unmap.
    const auto* rows = texture && texture->Kind() == Devices::kTexture2D
                           ? static_cast<const std::uint8_t*>(texture->MapRead(pitch))
                           : nullptr;
    if (!rows)
        return nullptr;
    const int width = texture->Width(), height = texture->Height(), format = texture->Format();
    const auto byte = [](float value) { return std::uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    std::vector<std::uint32_t> pixels(std::size_t(width) * std::size_t(height));
    bool known = true;
    for (int y = 0; y < height && known; ++y) {
        // The pitch can be larger than the width times the bytes of a pixel, so rows are found by
        // it and not by counting pixels.
        const std::uint8_t* row = rows + std::ptrdiff_t(y) * pitch;
        for (int x = 0; x < width; ++x) {
            std::uint32_t word = 0;
            if (format == Devices::kRgba8) {
                std::memcpy(&word, row + x * 4, 4);
            } else if (format == Devices::kBgra8) {
                const std::uint8_t* p = row + x * 4;
                word = std::uint32_t(p[2]) | std::uint32_t(p[1]) << 8 | std::uint32_t(p[0]) << 16 |
                       std::uint32_t(p[3]) << 24;
            } else if (format == Devices::kRed8 || format == Devices::kMask8 || format == Devices::kGrey8) {
                // One byte is repeated in red, green and blue, with full alpha: 0x80 becomes
                // 0xFF808080.
                word = row[x] * 0x010101u | 0xFF000000u;
            } else if (format == Devices::kRgba32f) {
                float p[4];
                std::memcpy(p, row + x * 16, 16);
                word = byte(p[0]) | byte(p[1]) << 8 | byte(p[2]) << 16 | byte(p[3]) << 24;
            } else {
                // An unknown format ends both loops, but the way out still leads past Unmap below.
                known = false;
                break;
            }
            pixels[std::size_t(y) * std::size_t(width) + std::size_t(x)] = invert ? word ^ 0xFFFFFFu : word;
        }
    }
    texture->Unmap();
    if (!known)
        return nullptr;
    const Devices::ASamplerState* sampler = instance.Sampler();
    // Without a sampler the picture is smooth and repeats in both directions.
    return std::make_shared<lxi::Texture>(width, height, std::move(pixels), !sampler || sampler->Linear,
                                          sampler ? sampler->AddressU : int(lxi::Texture::kRepeated),
                                          sampler ? sampler->AddressV : int(lxi::Texture::kRepeated));
}

} // namespace VYR::LumexShaderInterface
