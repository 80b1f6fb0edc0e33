/*
 * Runs individual render agents, looked up by name, against small hand-built nodes and items, and
 * checks the verdict or the state they leave behind. Most tests go through one helper that builds
 * a context and traversal state, runs a single agent through a begin, process and end cycle, and
 * keeps the state in the fixture for later checks. The last test skips the agents and drives the
 * rasterizer override directly on the device that GsGlobals supplies.
 */
#include "DrawFixture.h"

#include "common/GsNames.h"
#include "frame/agents/GsTraversalState.h"
#include "render/device/ADrawContext.h"
#include "render/effects/RenderItem.h"
#include "render/objects/ObjModel.h"
#include "render/scene/GroupNode.h"
#include "render/scene/TraversalState.h"
#include "render/traversal/AAgent.h"

#include <gtest/gtest.h>

namespace {

using namespace VYR::Graphics;
using namespace VYR::Objects;

class Agents : public testing::Test {
protected:
    std::unique_ptr<AAgent> make(const wchar_t* name) {
        return std::unique_ptr<AAgent>(ObjModel::Factory().Create<AAgent>(Intern(name)));
    }
    // Builds an item around zero-filled vertex data, so verdicts in these tests can hinge on the
    // primitive type and vertex format but not on meaningful positions.
    AutoPtr<RenderItem> item(int primitive, uint32_t code) {
        auto& caches = *device()->Caches();
        const float data[16] = {};
        auto vertices = caches.Buffers()->Acquire(caches.Formats()->Acquire(code).Get(), 1, 16, data);
        AutoPtr<RenderItem> made = new RenderItem;
        made->RenderGeometry(new SimpleMesh(uint32_t(primitive), vertices.Get()));
        return made;
    }
    static VYR::Devices::AVirtualDevice* device() { return GsGlobals::get().virtualDevice; }
    // Each call uses a new agent, context and state, so nothing carries over between verdicts
    // through them. The verdict is stored before EndPass so that the pass is closed before
    // returning. An omitted item list means the agent sees a node with no geometry.
    int judge(const wchar_t* agent, ARenderNode* node, const std::vector<AutoPtr<RenderItem>>& items = {}) {
        AutoPtr<ADrawContext> context = new ADrawContext(device());
        AutoPtr<TraversalState> root = new TraversalState;
        state = new TraversalState;
        state->Begin(node, *root.Get(), nullptr);
        // The state gets its own list, so an agent that clears a slot leaves the caller's items
        // usable for the next call.
        for (const auto& each : items)
            state->Items().emplace_back(each.Get());
        const auto made = make(agent);
        made->BeginPass(*context.Get(), nullptr, false);
        const int verdict = made->ProcessItems(*context.Get(), *state.Get(), nullptr);
        made->EndPass(*context.Get(), nullptr);
        return verdict;
    }

    DrawFixture draw;
    // Null until the first judge call, then replaced by each one; it shows only the latest run.
    AutoPtr<TraversalState> state;
};

TEST_F(Agents, JudgeNodesByTheirGeometry) {
    const auto node = draw.rectangle({0, 0, 0}, 1, 1, 0);
    const auto lines = item(kLineList, kPosition | kColorWord), faces = item(kTriangleList, kPosition | kNormal);
    struct Case {
        const wchar_t* agent;
        int nothing, onlyLines, onlyFaces, both;
    };
    // Each row gives the verdicts for no items, lines alone, faces alone, and both. For example,
    // GS_P_CDW_FilterAgent accepts lines alone, but adding faces turns Continue into Drop, whereas
    // GsWireFrameFilterAgent continues as soon as faces are present.
    for (const Case& expected : {
             Case{L"GS_P_CDW_FilterAgent", Continue, Continue, Drop, Drop},
             Case{L"GS_P_N_FilterAgent", Continue, Drop, Continue, Drop},
             Case{L"GS_P_U1_FilterAgent", Continue, Drop, Drop, Drop},
             Case{L"GsWireFrameFilterAgent", Continue, Drop, Continue, Continue},
             Case{L"GsToneOpFilterAgent", Continue, Drop, Drop, Drop},
             Case{L"GsLMXSkip2DAgent", Continue, NothingToDraw, Continue, Continue},
             Case{L"GsLinesAndPointsOnlyAgent", NothingToDraw, Continue, NothingToDraw, Continue},
         }) {
        // Narrows the name one character at a time, which is enough for these ASCII names, so a
        // failure reports which agent it belongs to.
        SCOPED_TRACE(std::string(expected.agent, expected.agent + std::wcslen(expected.agent)));
        EXPECT_EQ(judge(expected.agent, node.Get()), expected.nothing);
        EXPECT_EQ(judge(expected.agent, node.Get(), {lines}), expected.onlyLines);
        EXPECT_EQ(judge(expected.agent, node.Get(), {faces}), expected.onlyFaces);
        EXPECT_EQ(judge(expected.agent, node.Get(), {lines, faces}), expected.both);
    }
    // Run again because the loop ended with a different agent, whose state is the one now held.
    judge(L"GsLMXSkip2DAgent", node.Get(), {lines, faces});
    // The line item's slot is emptied, not erased, so the faces keep index 1.
    EXPECT_FALSE(state->Items()[0]);
    EXPECT_TRUE(state->Items()[1]);
}

TEST_F(Agents, JudgeNodesByWhatIsAttached) {
    const auto plain = draw.rectangle({0, 0, 0}, 1, 1, 0), edge = draw.rectangle({0, 0, 0}, 1, 1, 0),
               silhouette = draw.rectangle({0, 0, 0}, 1, 1, 0), hidden = draw.rectangle({0, 0, 0}, 1, 1, 0);
    // The attached value matters, not just its presence: GsEdgeFilterAgent drops 1 but continues
    // on 2, while GsDisableEdgeAgent drops both.
    edge->AddVoidAttachment(GsName::kEdgePrimitive, 1);
    silhouette->AddVoidAttachment(GsName::kEdgePrimitive, 2);
    hidden->AddVoidAttachment(GsName::kHiddenFace, 1);
    // A group without attachments continues under GsEdgeFilterAgent, although an equally bare
    // rectangle is dropped.
    const AutoPtr<GroupNode> group = new GroupNode;
    struct Case {
        const wchar_t* agent;
        ARenderNode* node;
        int verdict;
    };
    for (const Case& expected : {
             Case{L"GsEdgeFilterAgent", plain.Get(), Drop},
             Case{L"GsEdgeFilterAgent", edge.Get(), Drop},
             Case{L"GsEdgeFilterAgent", silhouette.Get(), Continue},
             Case{L"GsEdgeFilterAgent", group.Get(), Continue},
             Case{L"GsDisableEdgeAgent", plain.Get(), Continue},
             Case{L"GsDisableEdgeAgent", edge.Get(), Drop},
             Case{L"GsDisableEdgeAgent", silhouette.Get(), Drop},
             Case{L"GsDisableEdgeAgent", group.Get(), Continue},
             Case{L"GsHiddenFaceFilterAgent", plain.Get(), Continue},
             Case{L"GsHiddenFaceFilterAgent", hidden.Get(), Drop},
         })
        EXPECT_EQ(judge(expected.agent, expected.node), expected.verdict)
            << std::string(expected.agent, expected.agent + std::wcslen(expected.agent));
}

TEST_F(Agents, TakeColoursFromTheNode) {
    const auto node = draw.rectangle({0, 0, 0}, 1, 1, 0);
    judge(L"GsRenderStateAgent", node.Get());
    EXPECT_EQ(state->ExtraColorAndAlpha(), float4(0, 0, 0, 1));
    // The top byte is alpha and the next is red: 0x80 gives 128 / 255, about 0.502, and 0xFF gives
    // exactly 1. Without this attachment the colour is opaque black.
    node->AddVoidAttachment(GsName::kObjectColor, 0x80FF0000);
    judge(L"GsRenderStateAgent", node.Get());
    EXPECT_EQ(state->ExtraColorAndAlpha().x, 1);
    EXPECT_NEAR(state->ExtraColorAndAlpha().w, 128 / 255.0f, 1e-6);
}

TEST_F(Agents, PutTheRasterizerBackAfterAnOverride) {
    AutoPtr<ADrawContext> context = new ADrawContext(device());
    const AutoPtr<VYR::Devices::ARasterizerState> base = new VYR::Devices::ARasterizerState(device()),
                                                  wire = new VYR::Devices::ARasterizerState(device());
    wire->Desc.Fill = 2;
    wire->Desc.Mask = 1;
    // Gives the device a known state before the pass begins, which the final Apply must bring
    // back.
    device()->SetRasterizerState(base.Get());
    GsTraversalState::beginPass();
    GsTraversalState own, none;
    own.rasterizer = new GsTraversalState::Override(wire.Get());
    own.bias = 3;
    own.Apply(*context.Get());
    // Read back from the device because the applied state need not be the wire object itself; the
    // second Apply must yield this same pointer.
    VYR::Devices::ARasterizerState* const resolved = device()->RasterizerState();
    EXPECT_EQ(resolved->Desc.Fill, 2u);
    EXPECT_EQ(context->Bias(), 3);
    own.Apply(*context.Get());
    EXPECT_EQ(device()->RasterizerState(), resolved); // made once
    // This state carries no override, so applying it has to undo the previous one within the same
    // pass.
    none.Apply(*context.Get());
    EXPECT_EQ(device()->RasterizerState(), base.Get());
    GsTraversalState::endPass();
    // The device is not owned by this test, so the binding is cleared before base goes out of
    // scope.
    device()->SetRasterizerState(nullptr);
}

} // namespace
