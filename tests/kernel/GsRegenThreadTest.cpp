/*
 * Runs regeneration packets through the regeneration thread object and checks how they end, once
 * inline and once with threads. The fixture supplies a kernel, a model, a view and a scripted
 * entity, and makePacket joins them into a started packet, which a test hands to regenerate or
 * sets to a state by hand.
 */
#include "model/regeneration/GsRegenThread.h"

#include "capture/jobs/GsRegenProxy.h"
#include "common/GsGlobals.h"
#include "drawables/containers/GsStdContainer.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbFunctions.h"
#include "kernel/GsKernelFixture.h"
#include "model/GsModel.h"
#include "model/GsStdGenericNode.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenPacket.h"
#include "support/ScriptedEntity.h"
#include "view/GsView.h"

#include <gtest/gtest.h>

namespace {

/// Stands for two containers and notes whether the main thread had to make them.
class Proxy final : public GsRegenProxy {
public:
    explicit Proxy(bool& onMainThread) : m_onMainThread(onMainThread) {}
    void expand(GsDrawableList& drawables) override {
        m_onMainThread = GsGlobals::get().onMainThread();
        // Both new places share the one container, as resize copies the pointer.
        drawables.resize(drawables.size() + 2, GsPtr<GsDrawable>(GsStdContainer::acquire().get()));
    }

private:
    bool& m_onMainThread;
};

class Regeneration : public testing::TestWithParam<bool> {
protected:
    Regeneration()
        : kernel(GetParam()),
          model(kernel->createModel(ZxGsModel::kMain, &database, zxdbOpenDrawable, zxdbCloseDrawable)),
          view(static_cast<GsView*>(kernel->createView())), node(GsStdGenericNode::create(entity)) {}
    ~Regeneration() override {
        kernel->deleteView(view);
        kernel->deleteModel(model);
    }
    GsPtr<GsRegenPacket> makePacket() {
        GsPtr<GsRegenPacket> packet(new GsRegenPacket(&database, {}, &entity, *node));
        packet->requests = GsRegenPacket::kWorldDraw;
        packet->start(*view, *static_cast<GsModel*>(model));
        return packet;
    }

    // Members are built in this order, so the kernel and the database exist before the model and
    // the view are made.
    GsKernelFixture kernel;
    ZxDbDatabase database;
    ScriptedEntity<> entity;
    ZxGsModel* model;
    GsView* view;
    GsPtr<GsStdGenericNode> node;
};

TEST_P(Regeneration, DrawsOnTheMainThreadAndExpandsProxiesElsewhere) {
    GsRegenThread& thread = *GsGlobals::get().regenThread;
    bool expandedOnMainThread = false;
    const GsPtr<GsRegenPacket> packet = makePacket();
    GsRegenStream::Drawables& list = packet->stream().lists[GsRegenStream::kWorld];
    list.items.emplace_back(new Proxy(expandedOnMainThread));
    list.hasProxies = true;
    thread.regenerate(*packet);
    // States from kAbandoned on end the wait. The main thread has to serve requests meanwhile, as
    // the entity is drawn there even when the packet is worked on elsewhere.
    while (packet->state() < GsRegenPacket::kAbandoned)
        GsMainThread::runRequests(10);
    EXPECT_EQ(packet->state(), GsRegenPacket::kFinished);
    EXPECT_EQ(entity.worldDraws, 1);
    EXPECT_EQ(expandedOnMainThread, !GetParam());
    // The proxy is gone and its two containers stand in its place.
    EXPECT_EQ(list.items.size(), 2u);
    EXPECT_EQ(view->jobsInFlight(), 0);
}

TEST_P(Regeneration, GivesUpWhatCanNotBeDrawn) {
    const GsPtr<GsRegenPacket> packet = makePacket();
    packet->setOption(GsRegenPacket::kSynchronous);
    // Erased only after the packet was started, so regenerate itself has to notice; being
    // synchronous, it has settled the state by the time it returns.
    node->setFlag(GsNodeFlag::kErased);
    GsGlobals::get().regenThread.load()->regenerate(*packet);
    EXPECT_EQ(packet->state(), GsRegenPacket::kAbandoned);
    EXPECT_EQ(entity.worldDraws, 0);
}

TEST_P(Regeneration, HandsFinishedPacketsOutInOrder) {
    const GsPtr<GsRegenPacket> a = makePacket(), b = makePacket(), c = makePacket(), d = makePacket();
    a->setState(GsRegenPacket::kFinished);
    b->setState(GsRegenPacket::kAbandoned);
    c->setState(GsRegenPacket::kRunning);
    d->setState(GsRegenPacket::kFinished);
    std::vector<GsPtr<GsRegenPacket>> packets{a, b, c, d};
    GsPtr<GsRegenPacket> finished;
    // Takes a out, drops the abandoned b and stops at c, which still runs: d has to wait although
    // it is finished. Once c is abandoned as well, d can follow.
    EXPECT_TRUE(pruneFinishedRegenPackets(packets, finished));
    EXPECT_EQ(finished, a);
    EXPECT_EQ(packets, (std::vector{c, d}));
    c->setState(GsRegenPacket::kAbandoned);
    EXPECT_TRUE(pruneFinishedRegenPackets(packets, finished));
    EXPECT_FALSE(pruneFinishedRegenPackets(packets, finished));
}

INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, Regeneration, testing::Bool());

} // namespace
