/*
 * These tests pin down state that lives as long as the process: loaded driver modules, kept raster
 * images, the lookup from drawable to node, the break poll counter, frame callbacks and interned
 * names. Other tests may share these singletons, so the module test measures against a count taken
 * first, and the image and globals tests give back their holds, services and callbacks at the end.
 */
#include "common/GsDriverModules.h"
#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiDrawableEvent.h"
#include "images/GsRasterImageRegistry.h"
#include "model/GsStdGenericNode.h"
#include "render/objects/UString.h"
#include "scene/GsNodeRegistry.h"
#include "support/ScriptedEntity.h"

#include <gtest/gtest.h>

namespace {

TEST(DriverModules, LoadOnceAndServeTheirOwnKind) {
    const int before = KW_Loaded_Routines();
    EXPECT_TRUE(createDriverRendererData(L"test17.pvd", L""));
    // Two requests for one module give two renderers that differ, yet the module count rises by
    // one only.
    EXPECT_FALSE(createDriverRendererData(L"test17.pvd", L"") == createDriverRendererData(L"test17.pvd", L""));
    EXPECT_EQ(KW_Loaded_Routines(), before + 1);
    EXPECT_FALSE(acquireFontEngine(nullptr, L"")); // only loads the module
    EXPECT_EQ(KW_Loaded_Routines(), before + 2);
    const KV_Renderer renderer = createDriverRendererData(L"test17.pvd", L"");
    EXPECT_TRUE(acquireFontEngine(&renderer, L""));
    EXPECT_FALSE(createDriverRendererData(L"gdifont17.pvd", L""));
    KW_Forget_Module(L"missing17.pvd");
    EXPECT_FALSE(createDriverRendererData(L"missing17.pvd", L""));
    EXPECT_EQ(KW_Loaded_Routines(), before + 2);
}

TEST(RasterImages, WaitForAWhileUnlessPurged) {
    GsRasterImageRegistry& registry = GsRasterImageRegistry::get();
    const auto* owner = reinterpret_cast<const GsSceneModel*>(&registry); // only an address here
    const Imvo::Image pixels({1, 1}, std::make_shared<Imvo::RgbModel>(1, 2));
    const auto image = [&](uint64_t id) { return registry.deviceImage(7, id, pixels, {}, {}); };
    image(1);
    EXPECT_EQ(registry.keptCount(7), 0u) << "without a model";
    // A null holder cannot come first: it is refused here, and let in once a real owner holds the
    // key.
    registry.release(7, nullptr);
    EXPECT_FALSE(registry.acquire(7, nullptr));
    ASSERT_TRUE(registry.acquire(7, owner));
    ASSERT_TRUE(registry.acquire(7, nullptr));
    registry.purge(7, 2);
    for (uint64_t id : {1, 2, 3})
        image(id);
    EXPECT_EQ(registry.keptCount(7), 2u);
    auto used = image(3);
    EXPECT_EQ(used, image(3));
    // An unused image outlives 16 passes and goes with the 17th. Holding `used` keeps image 3 from
    // that, though not from the purge below.
    for (int pass = 0; pass < 16; ++pass)
        registry.endPass(7);
    EXPECT_EQ(registry.keptCount(7), 2u);
    registry.endPass(7);
    EXPECT_EQ(registry.keptCount(7), 1u) << "the one that is shown";
    registry.purge(7, 3);
    EXPECT_EQ(registry.keptCount(7), 0u);
    registry.release(7, owner);
    registry.release(7, nullptr);
}

TEST(Nodes, GoOverToTheDrawableThatReplacesTheirs) {
    auto old = std::make_unique<ScriptedEntity<>>();
    ScriptedEntity<> successor;
    const GsPtr<GsStdGenericNode> node = GsStdGenericNode::create(*old);
    attachNodeToDrawable(node.get(), old.get());
    ZxGiDrawableEvent::instance()->replaced(old.get(), &successor);
    // Asked before the reset, while the old address still belongs to a live object.
    EXPECT_EQ(findNodeForDrawable(old.get()), nullptr);
    old.reset();
    EXPECT_EQ(findNodeForDrawable(&successor), node.get());
    EXPECT_EQ(node->drawable(), &successor);
}

TEST(Globals, AskForABreakOnEvery64thPoll) {
    ZxDbHostApplicationServices* before = zxdbHostApplicationServices();
    ZxDbHostApplicationServices services;
    services.setUserBreak(1);
    zxdbSetHostApplicationServices(&services);
    int untilBreak = 1;
    // Earlier polls may have left the counter anywhere, so this first runs up to a query. From
    // there 63 polls repeat the last answer and the 64th asks the host again.
    while (!GsGlobals::get().pollUserBreak(false) && untilBreak < 100)
        ++untilBreak;
    EXPECT_LE(untilBreak, 64);
    EXPECT_EQ(services.breakQueries, 1);
    services.setUserBreak(0);
    for (int i = 0; i < 63; ++i)
        EXPECT_TRUE(GsGlobals::get().pollUserBreak(false));
    EXPECT_FALSE(GsGlobals::get().pollUserBreak(false));
    EXPECT_EQ(services.breakQueries, 2);
    // The services are a local of this test, so the global pointer must not outlive them.
    zxdbSetHostApplicationServices(before);
}

TEST(Globals, CallFrameCallbacksInTheOrderOfTheirAddresses) {
    // Static because a lambda that turns into a plain function pointer cannot capture.
    static std::vector<int> calls;
    const GsFrameCallback callbacks[] = {[](ZxGsView*, uint8_t) { calls.push_back(0); },
                                         [](ZxGsView*, uint8_t) { calls.push_back(1); }};
    GsGlobals& globals = GsGlobals::get();
    // The second callback goes in twice but is expected to be called once.
    globals.frameCallbacks.insert({callbacks[1], callbacks[0], callbacks[1]});
    globals.notifyFrameCallbacks(nullptr, 1);
    // std::less gives unrelated pointers a total order, which a bare < does not promise.
    EXPECT_EQ(calls,
              std::less<GsFrameCallback>()(callbacks[0], callbacks[1]) ? (std::vector{0, 1}) : (std::vector{1, 0}));
    globals.frameCallbacks.clear();
}

TEST(Names, AreTheRenderLibrarysOwn) {
    EXPECT_EQ(GsName::DrawAgent, VYR::Objects::Intern(L"DrawAgent"));
    EXPECT_EQ(GsName::ImageNode2Double->Text(), L"ImageNode2_double>");
}

} // namespace
