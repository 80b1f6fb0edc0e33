// Starts and stops the ray tracer and knows its device, its materials and its textures. Draw thread, but for Enable.
#pragma once

#include <string>

#include "render/Forward.h"

namespace VYR::LumexShaderInterface {
class AMaterial;
}

namespace VYR::Lumex {

class RenderDevice;

class LumexToolkit {
public:
    /// Lets the render library start the tracer. Called by a host that wants ray tracing, before the kernel starts.
    static void Enable(bool on);
    /// Null while the tracer isn't started.
    static RenderDevice* Device();
    /// Takes the material over; it lasts as long as the effect or until the tracer stops.
    static void RegisterFibrelEffect(Objects::ARefCounted* effect, LumexShaderInterface::AMaterial* material);
    /// Same instance, same text.
    static std::wstring generateTextureIdentifier(Devices::TextureInstance* texture);
    static Devices::TextureInstance* textureOfIdentifier(const std::wstring& identifier);
};

class LumexPalette {
public:
    /// The registered material, or null.
    static LumexShaderInterface::AMaterial* MaterialInterface(Objects::ARefCounted* effect);
};

} // namespace VYR::Lumex
