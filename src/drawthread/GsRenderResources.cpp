// Bodies of GsDrawThread: what other threads do with textures, effects and other objects of the render library.
#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffects.h"

using namespace VYR::Devices;

namespace {
/// An OpenGL context belongs to the draw thread. All else may be used where one is.
GsDrawThread* ownerOfContext() {
    const GsGlobals& globals = GsGlobals::get();
    return globals.openGl && globals.onMainThread() ? globals.drawThread.load() : nullptr;
}
} // namespace

ETextureResult GsDrawThread::cacheAcquireTexture(TextureCache& cache, const TextureAttribute& attribute,
                                                 const void* data, AutoPtr<ASimpleTexture>& texture) {
    constexpr int kResize = 1;
    const auto acquire = [&] { return cache.Acquire(attribute, data, kResize, &texture); };
    GsDrawThread* thread = ownerOfContext();
    if (!thread)
        return acquire();
    ETextureResult result = 10; // the thread may end first
    thread->send("cacheAcquireTexture", [&] { result = acquire(); });
    return result;
}

void GsDrawThread::solidEffectSetTexture(SolidEffectInstance& effect, TextureInstance* texture) {
    GsDrawThread* thread = effect.Effect() ? ownerOfContext() : nullptr;
    if (!thread)
        effect.Texture(texture);
    else
        // The mesh that is made next asks whether there is one.
        thread->send("solidEffectSetTexture", [&] { effect.Texture(texture); });
}

const AVertexFormat* GsDrawThread::getRequiredVertexFormat(EffectInstance& effect) {
    // Asked for each mesh. Effects know it without their context, so nobody has to wait for the running frame.
    return effect.RequiredVertexFormat();
}

void GsDrawThread::releaseRef(ARefCounted* object) {
    if (!object)
        return;
    // The request holds it, so that it also goes when the thread ends before.
    const AutoPtr<ARefCounted> held = object;
    object->ReleaseRef();
    if (GsDrawThread* thread = ownerOfContext())
        thread->post("releaseRef", [held] {});
}
