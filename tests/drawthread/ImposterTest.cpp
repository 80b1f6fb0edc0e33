/*
 * Checks the single point that stands in for a node too small to see. The agent adds it as a
 * second item after the node's own, if its input enableImposters is on, and keeps it from one pass
 * to the next. makeImposter() builds the point from the first vertex of the item's mesh.
 */
#include "DrawFixture.h"

#include "frame/agents/makeImposter.h"
#include "render/device/ADrawContext.h"
#include "render/effects/RenderItem.h"
#include "render/objects/ObjModel.h"
#include "render/scene/TraversalState.h"
#include "render/traversal/AAgent.h"

#include <gtest/gtest.h>

namespace {

using namespace VYR::Graphics;

TEST(Imposter, IsOnePointThatFollowsItsNode) {
    DrawFixture draw;
    // A hundredth of a pixel in each direction.
    const auto node = draw.rectangle({7, 8, 0}, 0.01, 0.01, DrawFixture::kRed);
    const AutoPtr<ADrawContext> context = new ADrawContext(GsGlobals::get().virtualDevice);
    const std::unique_ptr<AAgent> agent(ObjModel::Factory().Create<AAgent>(Intern(L"ImposterSwapAgent")));
    // Runs one whole pass on fresh states, so anything that is the same in two calls was kept
    // outside of them.
    const auto items = [&] {
        const AutoPtr<TraversalState> root = new TraversalState, state = new TraversalState;
        state->Begin(node.Get(), *root, nullptr);
        state->Level() = kSingleLevel;
        agent->BeginPass(*context, nullptr, false);
        EXPECT_EQ(agent->ProcessItems(*context, *state, nullptr), Continue);
        agent->EndPass(*context, nullptr);
        return state->Items();
    };
    EXPECT_EQ(items().size(), 1u); // off unless asked for
    (*agent->Inputs())[Intern(L"enableImposters")]->AsBool(true);
    const auto first = items(), second = items();
    ASSERT_EQ(first.size(), 2u);
    ASSERT_EQ(second.size(), 2u);
    // The second pass finds the imposter of the first one again.
    EXPECT_EQ(first[1].Get(), second[1].Get());
    EXPECT_EQ(first[1]->RenderGeometry()->PrimitiveType(), int(kPointList));
    EXPECT_EQ(first[1]->RenderGeometry()->ElementCount(), 1);

    const auto other = draw.rectangle({20, 8, 0}, 0.01, 0.01, DrawFixture::kGreen);
    // A new effect has to reach the imposter as well, or it would go on in the old colour.
    node->EffectInst(other->EffectInst());
    EXPECT_EQ(items()[1]->EffectInst(), other->EffectInst());
    node->RenderGeometry(other->RenderGeometry());
    // A new mesh needs a new point. The old imposter is still held by first, so its address cannot
    // be given to the new one.
    EXPECT_NE(items()[1].Get(), first[1].Get());
}

TEST(Imposter, JoinsTheStreamsOfAVertex) {
    DrawFixture draw;
    auto* device = GsGlobals::get().virtualDevice.load();
    auto& caches = *device->Caches();
    // Two vertices in two streams: 3 floats of position in one, two pairs of texture coordinates
    // in the other. The nines belong to the second vertex and must not turn up in the point.
    const float places[] = {1, 2, 3, 9, 9, 9}, pairs[] = {4, 5, 6, 7, 9, 9, 9, 9};
    const auto first = caches.Buffers()->Acquire(caches.Formats()->Acquire(kPosition).Get(), 2, 6, places);
    const auto second =
        caches.Buffers()->Acquire(caches.Formats()->Acquire(kTexCoord1 | kTexCoord2).Get(), 2, 8, pairs);
    AVertexBuffer* const streams[] = {first.Get(), second.Get()};
    const AutoPtr<RenderItem> item = new RenderItem;
    item->EffectInst(draw.rectangle({0, 0, 0}, 1, 1, 0)->EffectInst());
    item->RenderGeometry(new SimpleMesh(kLineList, caches.Buffers()->Acquire(streams, 2).Get()));
    const auto made = VYR::Tessaro::makeImposter(device, *item);
    ASSERT_TRUE(made);
    AVertexBuffer* vertex = dynamic_cast<SimpleMesh&>(*made->RenderGeometry()).VertexBuffer();
    const auto* words = static_cast<const float*>(vertex->MapRead());
    EXPECT_EQ(std::vector<float>(words, words + vertex->VertexSize()), (std::vector<float>{1, 2, 3, 4, 5, 6, 7}));
    std::vector<uint32_t> offsets;
    for (const VertexField& field : vertex->VertexFormat()->Fields())
        offsets.push_back(field.Offset);
    // Counted in floats: the position takes 3, the first pair 2, so the second pair starts at 5.
    EXPECT_EQ(offsets, (std::vector<uint32_t>{0, 3, 5}));
    // If one of the streams cannot be read, there is no imposter rather than one with parts
    // missing.
    second->mRefuseMap = true;
    EXPECT_FALSE(VYR::Tessaro::makeImposter(device, *item));
}

} // namespace
