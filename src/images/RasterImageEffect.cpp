/*
 * Draws raster images through a shader from a file of the render library, and repeats the colour
 * arithmetic on the CPU for use without a device. The effect declares its own parameters; Update
 * carries the changed ones over to an instance of the nested effect, which does the drawing.
 * Brightness and contrast from 0 to 100 become exponents before they are stored, and the CPU
 * arithmetic expects the same exponents. Values that depend on the background attachment are
 * registered separately and read from the draw context.
 */
#include "images/RasterImageEffect.h"

#include "common/GsNames.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"

#include <algorithm>
#include <cmath>

namespace VYR::Tessaro {

using namespace Devices;

namespace {

constexpr const wchar_t* kShaderFile = L"Tessaro_RasterImage.fx";

struct Declared {
    const UString* name;
    int type;
};
// The order is that of RasterImageEffect::Parameter. The constructor declares the parameters in
// this order and the enum values then serve as indices, so a new one has to go into the same place
// in both.
const std::array<Declared, RasterImageEffect::kParameterCount>& declaredParameters() {
    static const std::array<Declared, RasterImageEffect::kParameterCount> parameters{
        {{GsName::Color, kColor3},
         {Intern(L"Opacity"), kFloat},
         {Intern(L"TileTextures"), kCountedObject},
         {Intern(L"TileSize"), kInt},
         {Intern(L"Scale"), kFloat},
         {Intern(L"TileIndices"), kFloatArray},
         {Intern(L"ImageSize"), kFloat2},
         {Intern(L"TextureAlphaFlag"), kBool},
         {Intern(L"TextureDecalFlag"), kBool},
         {Intern(L"Brightness"), kFloat},
         {Intern(L"Contrast"), kFloat},
         {Intern(L"Fade"), kFloat}}};
    return parameters;
}

/// Compiled shader files exist for some devices only; the first one decides for the process.
bool triesCompiledFiles(AVirtualDevice& device) {
    static const bool tries =
        device.ClassName() == Intern(L"VirtualDeviceDx9") || device.ClassName() == Intern(L"VirtualDeviceDx11");
    return tries;
}

const UString* const kBackground = Intern(L"BackgroundAttachment");

// Raises a channel to the exponent. The two ends of the host's scale are cases of their own: 0
// gives full brightness and a negative exponent gives black.
float bright(float value, float exponent) {
    if (exponent == 1)
        return value;
    return exponent == 0 ? 1 : exponent < 0 ? 0 : std::clamp(std::pow(std::abs(value), exponent), 0.0f, 1.0f);
}
float contrasted(float value, float exponent) {
    if (exponent == 1)
        return value;
    if (exponent <= 0)
        return exponent < 0 ? 0.5f : value < 0.5f ? 0 : 1;
    const float away = 0.5f * std::pow(2 * std::abs(value - 0.5f), exponent);
    return std::clamp(value < 0.5f ? 0.5f - away : 0.5f + away, 0.0f, 1.0f);
}

} // namespace

const UString* const RasterImageEffect::kEffectName = Intern(L"Tessaro_RasterImage");

AEffectBase::AEffectBase(AVirtualDevice* device, const UString* technique) : ARenderEffect(device) {
    Name(RasterImageEffect::kEffectName);
    if (!device)
        return;
    EffectCache& effects = *device->Caches()->Effects();
    // The compiled file has the source's name with an o added. If it isn't tried or doesn't load,
    // the source file is used; if that fails too, m_nested stays null and each method here copes
    // with it.
    if (triesCompiledFiles(*device))
        m_nested = effects.Acquire(Name(), (std::wstring(kShaderFile) + L'o').c_str(), technique);
    if (!m_nested)
        m_nested = effects.Acquire(Name(), kShaderFile, technique);
}

AVertexFormat* AEffectBase::RequiredVertexFormat(EffectInstance* instance) {
    return m_nested ? m_nested->RequiredVertexFormat(nullptr) : ARenderEffect::RequiredVertexFormat(instance);
}
// The nested effect starts after this one and is terminated before it. The test keeps an effect
// that is already active from starting the nested one again.
void AEffectBase::Activate(ADrawContext& context, bool on) {
    if (IsActive())
        return;
    ARenderEffect::Activate(context, on);
    if (m_nested)
        m_nested->Activate(context, true);
}
void AEffectBase::Terminate(ADrawContext& context) {
    if (m_nested)
        m_nested->Terminate(context);
    ARenderEffect::Terminate(context);
}
// The nested effect decides the number of passes. Without one it is 0, so no pass is drawn.
int AEffectBase::GetPassCount(ADrawContext& context) {
    ARenderEffect::GetPassCount(context);
    return m_nested ? m_nested->GetPassCount(context) : 0;
}
void AEffectBase::ActivatePass(ADrawContext& context, int pass) {
    ARenderEffect::ActivatePass(context, pass);
    if (m_nested)
        m_nested->ActivatePass(context, pass);
}

void AEffectBase::Update(ADrawContext& context, EffectInstance* instance) {
    ARenderEffect::Update(context, instance);
    if (!m_nested || !instance)
        return;
    // A nested instance that is absent or made by another effect is replaced. UpdateParameters
    // copies only dirty values, so without the flags a colour that was set and cleared earlier
    // would not reach the new instance.
    if (!instance->Nested() || instance->Nested()->Effect() != m_nested.Get()) {
        instance->Nested(m_nested->CreateInstance());
        for (int i = 0; i < instance->Parameters().Count(); ++i) // it has seen none of the values
            if (AParameter* value = instance->Parameter(i); value->IsSet())
                value->AddFlags(AParameter::kSetAndChanged);
    }
    // The values have to go over before the dirty marks are cleared and before the nested effect
    // updates from them.
    UpdateParameters(*instance, *instance->Nested());
    instance->ClearDirty();
    m_nested->Update(context, instance->Nested());
}

RasterImageEffect::RasterImageEffect(AVirtualDevice* device, bool drawOrder)
    : AEffectBase(device, Intern(drawOrder ? L"MainDO" : L"Main")), m_drawOrder(drawOrder) {
    for (const Declared& parameter : declaredParameters())
        DeclareParameter(parameter.name, parameter.type);
    // The nested effect numbers its parameters in its own way, so the indices are looked up by
    // name, once. Without such an effect they are all -1.
    const auto* shader = dynamic_cast<const ARenderEffect*>(nested());
    for (size_t i = 0; i < m_nestedIndices.size(); ++i)
        m_nestedIndices[i] = shader ? shader->ParameterIndex(declaredParameters()[i].name) : -1;
}

EffectInstance* RasterImageEffect::CreateInstance() {
    return new RasterImageEffectInstance(this, NextInstanceNumber());
}
// The copy acquires its shader anew from the caches of the given device, with the same technique.
IRenderEffect* RasterImageEffect::CloneEffect(AVirtualDevice* device) {
    return new RasterImageEffect(device, m_drawOrder);
}

void RasterImageEffect::UpdateParameters(EffectInstance& instance, EffectInstance& nested) {
    for (int index = 0; index < kParameterCount; ++index)
        if (AParameter* to = nested.Parameter(m_nestedIndices[size_t(index)]); to && instance.IsDirty(index))
            to->CopyValue(*instance.Parameter(index));
}

bool RasterImageEffectInstance::IsTransparent(ADrawContext&, int) {
    return Parameter(RasterImageEffect::kOpacity)->AsFloat() < 1 ||
           Parameter(RasterImageEffect::kTextureAlphaFlag)->AsBool();
}

// What is stored is the exponent, not the host's value. NaN fails the test as well and leaves the
// parameter alone.
void RasterImageEffectInstance::setAdjustment(int parameter, float value) {
    if (value >= 0 && value <= 100)
        Parameter(parameter)->AsFloat(imageAdjustExponent(value));
}
void RasterImageEffectInstance::SetBrightness(float value) { setAdjustment(RasterImageEffect::kBrightness, value); }
void RasterImageEffectInstance::SetContrast(float value) { setAdjustment(RasterImageEffect::kContrast, value); }

// Pairs are laid out flat: (0, 0), (1, 0) becomes 0, 0, 1, 0.
void RasterImageEffectInstance::SetTileIndices(const std::vector<float2>& indices) {
    std::vector<float> values;
    for (const float2& index : indices)
        values.insert(values.end(), {index.x, index.y});
    Parameter(RasterImageEffect::kTileIndices)->AsFloatArray(values.data(), int(values.size()));
}

void RasterImageEffectInstance::SetTileTextures(TextureInstanceArray& textures) {
    Parameter(RasterImageEffect::kTileTextures)->AsCountedObject(&textures);
}

// The exponent is the one that lifts (100 - value) / 100 to 0.5: for 75 it is log 0.5 / log 0.25 =
// 0.5, and 0.25 to the power of 0.5 is 0.5. The logarithm is of no use at the ends of the scale,
// so 0 gives -1 and 100 gives 0, which bright and contrasted treat separately.
float imageAdjustExponent(float value) {
    if (std::abs(value - 50) <= 1e-6f)
        return 1;
    if (value < 1e-6f)
        return -1;
    return value >= 100 ? 0 : std::log(0.5f) / std::log((100 - value) / 100);
}

// Brightness comes first, then contrast, then the fade towards the background; another order gives
// other colours. With fade 0.25 and background 1 a channel of 0.2 ends at 0.2 + 0.8 * 0.25 = 0.4.
float3 RasterImageAdjustment::of(const float3& color) const {
    float3 changed;
    for (int i = 0; i < 3; ++i) {
        changed[i] = contrasted(bright(color[i], brightness), contrast);
        changed[i] += (background[i] - changed[i]) * std::clamp(fade, 0.0f, 1.0f);
    }
    return changed;
}

void registerBackgroundShaderParameters() {
    SystemShaderParameters& parameters = Sys::ShaderParameters();
    parameters.Register(L"backgroundTexture", [](ADrawContext& context, AParameter& value) {
        auto* picture = dynamic_cast<ASimpleTexture*>(context.RefCountedAttachment(kBackground));
        // An attachment that is absent or of another class gives a null texture. The temporary
        // AutoPtr lives to the end of the statement, so the raw pointer is valid during the call.
        value.AsTexture(picture ? AutoPtr<TextureInstance>(new TextureInstance(picture)).Get() : nullptr);
    });
    parameters.Register(L"backgroundSampler", [](ADrawContext& context, AParameter& value) {
        static const UString* const name = Intern(L"pointClamp");
        if (AVirtualDevice* device = context.VirtualDevice())
            value.AsSampler(device->Caches()->SamplerStates()->Acquire(name).Get());
    });
    parameters.Register(L"useBackgroundTexture", [](ADrawContext& context, AParameter& value) {
        value.AsBool(context.HasAttachment(kBackground));
    });
}

} // namespace VYR::Tessaro
