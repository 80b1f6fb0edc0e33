/*
 * Checks on which side of the drawing thread's queue work on graphics resources is done. An object
 * that counts itself shows when its last reference goes: at once without OpenGL, but from the
 * queue with it. A texture and an effect then go through the thread's other helpers.
 */
#include "DrawFixture.h"

#include "render/device/TextureInstance.h"

#include <gtest/gtest.h>

namespace {

using namespace VYR::Devices;

struct Counted : VYR::Objects::ARefCounted {
    explicit Counted(std::atomic<int>& alive) : alive(alive) { ++alive; }
    ~Counted() override { --alive; }
    std::atomic<int>& alive;
};

TEST(RenderResources, GoToTheThreadThatOwnsTheContext) {
    DrawFixture draw(true);
    std::atomic<int> alive{0};
    const auto release = [&] {
        auto* object = new Counted(alive);
        // This is the object's one reference; releaseRef gives it up and so destroys the object.
        object->AddRef();
        GsDrawThread::releaseRef(object);
    };
    GsGlobals::get().openGl = false;
    release();
    EXPECT_EQ(alive, 0);
    GsDrawThread::releaseRef(nullptr);

    GsGlobals::get().openGl = true;
    std::atomic<bool> go{false};
    // Holds the queue up, so that the release behind it stays pending and alive can still be seen
    // at 1.
    draw.thread().post("wait", [&] { go.wait(false); });
    release();
    EXPECT_EQ(alive, 1);
    go = true;
    go.notify_all();
    draw.thread().waitForQueueEmpty();
    EXPECT_EQ(alive, 0);
    const auto node = draw.rectangle({0, 0, 0}, 1, 1, 0);
    AutoPtr<ASimpleTexture> texture;
    TextureAttribute attribute;
    attribute.Width = attribute.Height = 1;
    attribute.BitsPerPixel = 32;
    attribute.RowPitch = 4;
    attribute.Format = VYR::Devices::kBgra8;
    const uint32_t white = ~0u;
    TextureCache& cache = *GsGlobals::get().virtualDevice.load()->Caches()->Textures();
    EXPECT_EQ(GsDrawThread::cacheAcquireTexture(cache, attribute, &white, texture), 0);
    EXPECT_TRUE(texture);
    const AutoPtr<TextureInstance> instance = new TextureInstance;
    auto& solid = dynamic_cast<SolidEffectInstance&>(*node->EffectInst());
    GsDrawThread::solidEffectSetTexture(solid, instance.Get());
    // The effect may be changed from the queue, so it is looked at after the queue has run empty.
    draw.thread().waitForQueueEmpty();
    EXPECT_EQ(solid.Texture(), instance.Get());
}

} // namespace
