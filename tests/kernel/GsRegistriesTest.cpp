#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiDrawableEvent.h"
#include "model/GsStdGenericNode.h"
#include "render/objects/UString.h"
#include "scene/GsNodeRegistry.h"
#include "shading/GsRasterImageRegistry.h"
#include "support/ScriptedEntity.h"
#include "view/GsDriverModules.h"

#include <gtest/gtest.h>

namespace {

TEST(DriverModules, LoadOnceAndServeTheirOwnKind) {
    const int before = KW_Loaded_Routines();
    EXPECT_TRUE(createDriverRendererData(L"test17.pvd", L""));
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
    struct Image final : GsParkedImage {
        explicit Image(uint64_t id) : id(id) {}
        uint64_t imageId() const override { return id; }
        const uint64_t id;
    };
    GsRasterImageRegistry& registry = GsRasterImageRegistry::get();
    const auto* owner = reinterpret_cast<const GsModel*>(&registry); // only an address here
    registry.park(7, std::make_unique<Image>(1));
    registry.release(7, nullptr);
    EXPECT_FALSE(registry.acquire(7, nullptr));
    ASSERT_TRUE(registry.acquire(7, owner));
    ASSERT_TRUE(registry.acquire(7, nullptr));
    registry.purge(7, 2);
    for (uint64_t id : {1, 2, 3})
        registry.park(7, std::make_unique<Image>(id));
    EXPECT_EQ(registry.parkedCount(7), 2u);
    EXPECT_EQ(registry.take(7, 3)->imageId(), 3u);
    for (int pass = 0; pass < 16; ++pass)
        registry.endPass(7);
    EXPECT_EQ(registry.parkedCount(7), 1u);
    registry.endPass(7);
    EXPECT_EQ(registry.parkedCount(7), 0u);
    registry.release(7, owner);
    registry.park(7, std::make_unique<Image>(4));
    registry.release(7, nullptr);
    EXPECT_EQ(registry.parkedCount(7), 0u);
}

TEST(Nodes, GoOverToTheDrawableThatReplacesTheirs) {
    auto old = std::make_unique<ScriptedEntity<>>();
    ScriptedEntity<> successor;
    const GsPtr<GsStdGenericNode> node = GsStdGenericNode::create(*old);
    attachNodeToDrawable(node.get(), old.get());
    ZxGiDrawableEvent::instance()->replaced(old.get(), &successor);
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
    while (!GsGlobals::get().pollUserBreak(false) && untilBreak < 100)
        ++untilBreak;
    EXPECT_LE(untilBreak, 64);
    EXPECT_EQ(services.breakQueries, 1);
    services.setUserBreak(0);
    for (int i = 0; i < 63; ++i)
        EXPECT_TRUE(GsGlobals::get().pollUserBreak(false));
    EXPECT_FALSE(GsGlobals::get().pollUserBreak(false));
    EXPECT_EQ(services.breakQueries, 2);
    zxdbSetHostApplicationServices(before);
}

TEST(Globals, CallFrameCallbacksInTheOrderOfTheirAddresses) {
    static std::vector<int> calls;
    const GsFrameCallback callbacks[] = {[](ZxGsView*, uint8_t) { calls.push_back(0); },
                                         [](ZxGsView*, uint8_t) { calls.push_back(1); }};
    GsGlobals& globals = GsGlobals::get();
    globals.frameCallbacks.insert({callbacks[1], callbacks[0], callbacks[1]});
    globals.notifyFrameCallbacks(nullptr, 1);
    EXPECT_EQ(calls,
              std::less<GsFrameCallback>()(callbacks[0], callbacks[1]) ? (std::vector{0, 1}) : (std::vector{1, 0}));
    globals.frameCallbacks.clear();
}

TEST(Names, AreTheRenderLibrarysOwn) {
    EXPECT_EQ(GsName::DrawAgent, VYR::Objects::Intern(L"DrawAgent"));
    EXPECT_EQ(GsName::ImageNode2Double->Text(), L"ImageNode2_double>");
}

} // namespace
