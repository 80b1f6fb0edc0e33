/*
 * Makes render effects from material assets and keeps them in the device's effect cache. One
 * translator serves all calls and is replaced when the virtual device changes. Its settings are
 * written anew on each call and also go into the cache key, so an asset has a separate effect for
 * each combination of them. Creating the translator and translating both go through the draw
 * thread if there is one.
 */
#include "rendernodes/styles/translateMaterial.h"

#include "common/GsDiagnosticSwitches.h"
#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "host/IAssetInstance.h"
#include "raytracer/AssetTranslator.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "rendernodes/GsAttributeContext.h"
#include "styles/registeredFeatures.h"
#include "worlds/GsRecordKey.h"

#include <algorithm>
#include <cmath>

using namespace VYR::Devices;
using VYR::MZT::MZTAssetTranslator;

namespace {

/// What the device makes for the main thread is made on the draw thread.
template <typename Work>
auto onDrawThread(const char* name, Work work) {
    // The work may refer to locals of the caller, so send() must have finished it before it
    // returns. Without a draw thread it runs right here.
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    return drawThread ? drawThread->send(name, work) : work();
}

} // namespace

GsMaterialTranslator::GsMaterialTranslator() = default;
GsMaterialTranslator::~GsMaterialTranslator() = default;

GsEffect GsMaterialTranslator::translate(GsAttributeContext& context, veltrane::platform::assets::IAssetInstance& asset,
                                         uint32_t vertexColors) {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!device)
        return nullptr;
    // A translator is bound to the device it was made with, so it can't outlive a change of
    // device.
    if (!m_translator || m_device != device) {
        m_translator.reset(
            onDrawThread("createMZTAssetTranslator", [device] { return new MZTAssetTranslator(device); }));
        m_translator->PremultiplyUV = diagnosticSwitches.premultipliedTextures;
        m_device = device;
    }
    // The translator still has the values of the last call, so these are set before each use.
    m_translator->Scale = 1500;
    m_translator->VertexColor = vertexColors != kNoVertexColors;
    m_translator->VertexAlpha = vertexColors == kVertexColorsAndAlpha;
    m_translator->LengthUnit = lengthUnitCode(context.modelScale());
    m_translator->MaterialSwitch = !isAdvancedMaterialRegistered();

    // What varies between calls and affects the result belongs in here; otherwise an effect made
    // with other settings would be found.
    const std::array<uint32_t, 3> settings{vertexColors, uint32_t(m_translator->LengthUnit),
                                           uint32_t(m_translator->MaterialSwitch)};
    const UString* key = internRecordKey(Intern(asset.identifier()), settings);
    EffectInstanceCache& instances = *device->Caches()->EffectInstances();
    if (EffectInstance* known = instances.Find(key))
        return known;
    const GsEffect made = onDrawThread("MZTTranslateMaterial", [&] {
        // The adapter refers to the asset and lives for this translation only.
        VYR::Fibrel::NativeAssetAdapter adapter(&asset);
        return m_translator->TranslateMaterial(adapter);
    });
    // Failures aren't cached, so the next call tries again.
    if (made) {
        made->Name(key);
        instances.Add(key, made.Get());
    }
    return made;
}

int lengthUnitCode(double metres) {
    static constexpr struct {
        double metres;
        int code;
    } kUnits[] = {{0.0254, 8214},
                  {0.3048, 8215},
                  {1609.344, 8225},
                  {0.001, 8206},
                  {0.01, 8205},
                  {1.0, 8193},
                  {1000.0, 8201},
                  {2.54e-08, 8232},
                  {2.54e-05, 8245},
                  {0.9144, 8221},
                  {1e-10, 8233},
                  {1e-09, 8208},
                  {1e-06, 8231},
                  {0.1, 8204},
                  {10.0, 8203},
                  {100.0, 8202},
                  {1000000000.0, 8199},
                  {149598000000.0, 8234},
                  {9460528400000000.0, 8239},
                  {3.08568025e+16, 8242}};
    // Takes the nearest unit by plain difference, so a scale with rounding errors still finds its
    // code. A length between units goes to the closer one: 0.5 is 0.1952 from 0.3048 and 0.4144
    // from 0.9144, which gives 8215. On a tie the earlier entry wins.
    return std::ranges::min_element(kUnits, {}, [&](const auto& unit) { return std::abs(unit.metres - metres); })->code;
}
