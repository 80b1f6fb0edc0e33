/*
 * Tests that segments of the main world decide what covers what, ahead of depth, both in the
 * picture and in picks. The renderer is reset with ordering on or off, entities are drawn through
 * the host interface, and their render nodes are then moved to a segment by packets. Without such
 * moves ordering must not alter the picture, which the second test checks for several visual
 * styles.
 */
#include "drawing/PickFixture.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "render/scene/ARenderNode.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsInstance.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "view/GsView.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// A view whose main world has segments. No host can ask for that, so the
/// view's own members do.
struct DrawOrder : PickFixture {
    GsView& own() { return static_cast<GsView&>(*view); }
    GsDrawThread& thread() { return *GsGlobals::get().drawThread; }

    // Marks the models stale and sends off waiting packets before the renderer is reset, so the
    // old changes are through and the draw that follows can fill the new world from a full walk.
    void switchOrder(bool on) {
        own().invalidateAllModels();
        own().flushChangePackets();
        thread().resetRenderer(own().drawView(), on);
        own().setInvalid(true);
        draw();
    }

    using Nodes = std::vector<VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode>>;
    // Gathers the render nodes that belong to one entity. Nodes that are not original are searched
    // through their own iterator; for the others the owner of the instance decides. A null
    // iterator ends the loop at once, and the temporary one passed to each call lives until that
    // call returns.
    static void collect(VYR::Objects::IWorldIterator* nodes, const Entity& entity, Nodes& found) {
        while (VYR::Graphics::ARenderNode* node = nodes ? nodes->Next() : nullptr) {
            if (!node->IsOriginal())
                collect(node->GetIterator(0).get(), entity, found);
            else if (const GsInstance* instance = GsInstance::instanceOfRenderNode(node);
                     instance && instance->resolvedOwner()->node()->objectId() == entity.objectId())
                found.push_back(node);
        }
    }
    void move(const Entity& entity, uint32_t segment) {
        Nodes nodes;
        // The world is read on the draw thread, which works on it. The list is filled by reference
        // and used right after, so the job must be done when send returns; its counted pointers
        // then hold the nodes.
        thread().send("collect", [&] {
            collect(own().drawView()->objectManager(0)->world()->GetIterator(0).get(), entity, nodes);
        });
        ASSERT_FALSE(nodes.empty());
        for (const auto& node : nodes)
            own().packets().pushZDepthChange(0, 0, node.Get(), segment, 1, -1);
        // Nothing in the scene itself has changed. The depth packets have to be flushed, and both
        // the draw view and the view marked invalid, before a draw shows the new order.
        own().flushChangePackets();
        thread().invalidate(own().drawView(), 0);
        own().setInvalid(true);
        draw();
    }
};

TEST_P(DrawOrder, segmentsCoverEachOtherInPictureAndPick) {
    Entity* const blue = add({}, trueColor(kBlue), script::line({10, 50.5, 20}, {90, 50.5, 20}));
    Entity* const red = add({}, trueColor(kRed), DrawingFixture::rectangle(20, 20, 80, 80));
    // In another plane: a render node for each.
    Entity* const green = add({}, trueColor(kGreen), DrawingFixture::rectangle(30, 30, 90, 90, 1));
    draw();
    const std::vector<uint32_t> plain = frame();
    // Seen from above, blue at height 20 lies over green at 1 and red at 0; a pick lists them in
    // that order.
    const auto onTop = [&] { return entities(point(70, 50, true)); };
    const auto first = onTop();
    EXPECT_THAT(first, ElementsAre(blue->objectId(), green->objectId(), red->objectId()));

    switchOrder(true);
    EXPECT_EQ(frame(), plain);
    EXPECT_EQ(onTop(), first);

    // Red is the lowest of the three, but its higher segment now puts it on top. Blue in segment 3
    // covers it again.
    move(*red, 2);
    EXPECT_EQ(pixel(70, 50), kRed);
    EXPECT_THAT(onTop(), ElementsAre(red->objectId(), blue->objectId(), green->objectId()));
    move(*blue, 3);
    EXPECT_EQ(pixel(70, 50), kBlue);
    EXPECT_THAT(onTop(), ElementsAre(blue->objectId(), red->objectId(), green->objectId()));

    // What changes elsewhere leaves the segments alone.
    change(green, [](Entity& entity) { entity.world.push_back(DrawingFixture::rectangle(0, 0, 90, 90, 10)); });
    add({}, trueColor(kGreen), DrawingFixture::rectangle(0, 0, 100, 100, 5));
    draw();
    EXPECT_EQ(pixel(70, 50), kBlue);
    // Red still lies below both green shapes in depth, at heights 10 and 5, and is seen only
    // because of its segment. Once it is erased, green shows there.
    EXPECT_EQ(pixel(70, 60), kRed);
    EXPECT_EQ(pixel(95, 95), kGreen);
    db.erase(red->objectId(), true);
    draw();
    EXPECT_EQ(pixel(70, 60), kGreen);
}

TEST_P(DrawOrder, oneSegmentLooksLikeAPlainScene) {
    // The low byte is the alpha: 0x80 is 128 of 255, about half.
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    add({}, trueColor(kRed), face(10, 10, 60, 60, 10));
    add({}, trueColor(kGreen), half, face(30, 30, 80, 80, 20));
    add({}, trueColor(kBlue), half, face(50, 20, 90, 90, 30));
    add({}, trueColor(kBlue), script::line({5, 5, 0}, {95, 95, 15}));
    view->setView({50, -50, 100}, {50, 50, 0}, {0, 1, 0}, 120, 120, ZxGsView::kPerspective);
    ZxGiVisualStyle shaded(8), edged(8), hiddenLine(8), sketch(8);
    for (ZxGiVisualStyle* style : {&edged, &hiddenLine, &sketch})
        style->setTrait(Style::kEdges, Style::kFacetEdges);
    hiddenLine.setTrait(Style::kFaces, Style::kNoFaces);
    sketch.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | Style::kLeavesGaps);
    int number = 0;
    for (const ZxGiVisualStyle& style : {ZxGiVisualStyle(0), shaded, edged, hiddenLine, sketch}) {
        view->setVisualStyle(style);
        // Both pictures come from a freshly reset renderer, so ordering is the sole difference
        // between them.
        switchOrder(false);
        const std::vector<uint32_t> plain = frame();
        switchOrder(true);
        const std::vector<uint32_t> ordered = frame();
        int different = 0;
        for (size_t i = 0; i < plain.size(); ++i)
            different += plain[i] != ordered[i];
        EXPECT_EQ(different, 0) << "style " << number;
        ++number;
    }
}

// The parameter reaches the kernel through the fixture, so every test runs once with threading and
// once without.
INSTANTIATE_TEST_SUITE_P(Threading, DrawOrder, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });

} // namespace
