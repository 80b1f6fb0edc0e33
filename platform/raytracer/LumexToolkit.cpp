/*
 * Holds one Toolkit between the start and stop hooks that Enable sets in the render library's
 * globals. While there is none, lookups answer null or an empty text and registering does nothing.
 * Materials and textures sit in plain lists searched from the front. Entries that nobody else
 * holds are dropped when the next effect is registered or the next texture named, not at the
 * moment they fall out of use.
 */
#include "raytracer/LumexToolkit.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "raytracer/RenderDevice.h"
#include "raytracer/ShaderInterface.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/VYRGlobals.h"

namespace VYR::Lumex {

namespace {

// The entry's reference keeps the effect alive, so its address can't come to mean another effect
// while it is compared here.
struct Registered {
    Objects::AutoPtr<Objects::ARefCounted> effect;
    std::unique_ptr<LumexShaderInterface::AMaterial> material;
};
struct Named {
    Objects::AutoPtr<Devices::TextureInstance> texture;
    std::wstring name;
};

/// All that lasts while the tracer runs.
struct Toolkit {
    // Declared first, so it is destroyed last, after the materials and textures.
    RenderDevice device;
    std::vector<Registered> materials;
    std::vector<Named> textures;
    std::uint64_t lastName = 0;

    // What only this list still holds is gone for everybody else.
    void DropUnused() {
        std::erase_if(materials, [](const Registered& entry) { return entry.effect->RefCount() == 1; });
        std::erase_if(textures, [](const Named& entry) { return entry.texture->RefCount() == 1; });
    }
};

std::unique_ptr<Toolkit>& Running() {
    static std::unique_ptr<Toolkit> toolkit;
    return toolkit;
}

} // namespace

void LumexToolkit::Enable(bool on) {
    using Tessaro::VYRGlobals;
    // The plus turns the lambda into a plain function pointer, which the conditional needs beside
    // nullptr.
    VYRGlobals::mStartLumex = !on ? nullptr : +[] {
        if (!Running())
            Running() = std::make_unique<Toolkit>();
        // Without an Embree device the start reports false, yet the Toolkit stays and Device()
        // isn't null.
        return Running()->device.Embree() != nullptr;
    };
    VYRGlobals::mStopLumex = !on ? nullptr : +[] { Running() = nullptr; };
}

RenderDevice* LumexToolkit::Device() { return Running() ? &Running()->device : nullptr; }

void LumexToolkit::RegisterFibrelEffect(Objects::ARefCounted* effect, LumexShaderInterface::AMaterial* material) {
    // Owned from the first line on, so the material is freed on the early return too.
    std::unique_ptr<LumexShaderInterface::AMaterial> owned(material);
    if (!Running() || !effect)
        return;
    Running()->DropUnused();
    for (Registered& entry : Running()->materials)
        if (entry.effect.Get() == effect) {
            entry.material = std::move(owned);
            return;
        }
    Running()->materials.push_back({effect, std::move(owned)});
}

LumexShaderInterface::AMaterial* LumexPalette::MaterialInterface(Objects::ARefCounted* effect) {
    if (Running())
        for (const Registered& entry : Running()->materials)
            if (entry.effect.Get() == effect)
                return entry.material.get();
    return nullptr;
}

std::wstring LumexToolkit::generateTextureIdentifier(Devices::TextureInstance* texture) {
    if (!Running() || !texture)
        return {};
    for (const Named& entry : Running()->textures)
        if (entry.texture.Get() == texture)
            return entry.name;
    Running()->DropUnused();
    // Numbers only go up while the tracer runs, so the text of a dropped texture never comes to
    // name another one.
    Running()->textures.push_back({texture, L"texture:" + std::to_wstring(++Running()->lastName)});
    return Running()->textures.back().name;
}

Devices::TextureInstance* LumexToolkit::textureOfIdentifier(const std::wstring& identifier) {
    if (Running())
        for (const Named& entry : Running()->textures)
            if (entry.name == identifier)
                return entry.texture.Get();
    return nullptr;
}

} // namespace VYR::Lumex
