/*
 * Draws small scripted scenes through views, models and devices, and checks the resulting pixels,
 * boxes, callbacks or draw counts. The usual path is to add entities to the database, draw a
 * frame, change an entity, a setting or the camera, draw again and compare with what the change
 * should have done. Tests built on the fixture share its database, main model, view, device and
 * window, and run once for each value of a Boolean parameter. Those for off-screen devices build a
 * kernel and database of their own and read snapshots instead of a window. Previews often live on
 * the stack, so they are erased from their views, and their models deleted, before they go out of
 * scope.
 */
#include "drawing/OtherWindow.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsSceneFile.h"
#include "host/GsSelectionHit.h"
#include "host/ZxDbDocumentAccess.h"
#include "host/ZxDbDrawn.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbViewport.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiViewportDraw.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiViewportTraits.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "host/ZxQorIntModel.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"
#include "imaging/Image.h"
#include "kernel/GsExports.h"
#include "render/lines/LineBuffer.h"
#include "support/Pictures.h"
#include "view/GsView.h"

#include <filesystem>
#include <fstream>

namespace {

// The fixture of the parameterised tests, with one helper of its own. A band reaches from x 10 to
// 90 and is 10 high, so band(50) covers y 50 to 60 and pixel(50, 55) lies in its middle.
struct View : DrawingFixture {
    Entity* band(double y) { return add({}, trueColor(kRed), rectangle(10, y, 90, y + 10)); }
};

} // namespace

// The view is taken off its device and put back between frames. Both its content and its front
// plane must survive: the band returns, while the face in front of the plane stays hidden in each
// pass.
TEST_P(View, leavesTheWindowAndComesBackWithItsContent) {
    band(50);
    add({}, trueColor(kGreen), face(10, 10, 90, 20, 20)); // before the front plane
    view->setFrontClipOn(true);
    view->setFrontClipDistance(10);
    for (bool isShown : {true, false, true}) {
        // The view is added only when it has no device, so the first pass leaves it where the
        // fixture put it and the third one adds it back after the second has erased it.
        if (!isShown)
            device->erase(view);
        else if (!view->device())
            device->add(view);
        draw();
        // The band covers y 50 to 60 and the clipped face y 10 to 20, so 55 follows the view's
        // presence while 15 must be background either way.
        EXPECT_EQ(pixel(50, 55) != kBackground, isShown);
        EXPECT_EQ(pixel(50, 15), kBackground);
    }
}

// An entity that asks to be drawn anew in each frame stands in a block with two inserts, and a
// second window shows the same scene. The frames must be right in both windows, and the redrawing
// must come to rest.
TEST_P(View, showsWhatIsDrawnAnewInEachFrameInAllItsPlaces) {
    // In a block that stands twice.
    ZxDbBlockTableRecord* block = db.addBlock(L"MARK");
    auto mark = std::make_unique<Entity>();
    mark->flags |= kRegenEveryDraw;
    mark->world = {trueColor(kRed), rectangle(10, 50, 90, 60)};
    const Entity* const entity = db.addEntity(std::move(mark), {}, block->objectId());
    // Moves the second insert up by 20, so the mark's 50 to 60 appears there at 70 to 80. That is
    // why the check below looks at y 55 and 75, with 25 for the grip.
    const auto higher = script::pushTransform(ZxGeMatrix3d::translation({0, 20, 0}));
    Entity* const first = add({}, script::draw(block));
    add({}, higher, script::draw(block), script::popTransform());

    // One preview model serves the views of both windows. The grip shown through it is a local
    // object, so it has to leave both views before the model is deleted.
    ZxGsModel* previews = kernel->createModel(ZxGsModel::kSprite, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    Entity grip;
    grip.flags |= kRegenEveryDraw;
    grip.world = {trueColor(kGreen), rectangle(10, 20, 90, 30)};
    for (const bool sharesModel : {true, false}) {
        // With the fixture's model the two windows work on one set of drawings; with null they
        // don't share it. Both arrangements have to settle in the same way.
        OtherWindow other(kernel, db, sharesModel ? model : nullptr);
        for (ZxGsView* in : {view, other.view})
            in->add(&grip, previews);
        int draws = 0;
        for (int frames = 0; frames < 5; ++frames) {
            // The change comes after a first complete frame, so that it hits drawings which are
            // already in place in both windows.
            if (frames == 1)
                first->changed();
            draw();
            other.draw();
            EXPECT_TRUE(view->isValid());
            // The count is taken after the third frame, once the change made in frame 1 has been
            // drawn. Frames 3 and 4 must then add no world draw, or the windows would go on
            // triggering each other.
            if (frames == 2)
                draws = entity->worldDraws;
            for (const std::vector<uint32_t>& shown : {frame(), other.frame()})
                for (const auto& [y, color] : {std::pair(55, kRed), {75, kRed}, {25, kGreen}})
                    EXPECT_EQ(shown[size_t(kSize - 1 - y) * kSize + 50] & 0xFFFFFF, color) << frames << sharesModel;
        }
        EXPECT_EQ(entity->worldDraws, draws) << "the windows keep each other busy";
        for (ZxGsView* in : {view, other.view})
            in->erase(&grip);
    }
    kernel->deleteModel(previews);
}

// Line weight display is a setting of the device, not of the view. The two devices get opposite
// settings, so a view that moves between them must change the width of its line each time.
TEST_P(View, drawsLinesAsWideAsItsDeviceSays) {
    const auto wide = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(211); };
    add({}, trueColor(kRed), wide, script::polyline({{10, 50, 0}, {90, 50, 0}}));
    windows::Window otherWindow(kSize, kSize);
    ZxGsDevice* other = kernel->createDevice(&otherWindow, 0);
    // The line runs along y 50. The sample at y 54 is red only if the line reaches four pixels up
    // from its middle, which a thin one does not.
    const auto isWide = [](const windows::Window& in) {
        int width = 0, height = 0;
        return (in.frame(width, height)[size_t(kSize - 1 - 54) * kSize + 50] & 0xFFFFFF) == kRed;
    };
    for (const bool on : {true, false}) {
        GetQorInternalServicesInstance()->setLineWeightDisplay(other, !on);
        GetQorInternalServicesInstance()->setLineWeightDisplay(device, on);
        // Switching the setting must by itself make the device ask for a new frame, although no
        // entity has changed.
        EXPECT_FALSE(device->isValid()) << on;
        draw();
        EXPECT_EQ(isWide(window), on);
        // The view leaves one device before it joins the other, and goes back the same way, so
        // each direction of the move is checked with the settings still opposed.
        device->erase(view);
        other->add(view);
        other->update(nullptr, false);
        EXPECT_EQ(isWide(otherWindow), !on) << "moved";
        other->erase(view);
        device->add(view);
        draw();
        EXPECT_EQ(isWide(window), on) << "back";
    }
    // By now the view is back on the fixture's device, so this one is deleted without a view of
    // ours on it.
    kernel->deleteDevice(other);
}

// The first frame is drawn while the view lies beside the window. That frame must not count the
// content as done, or nothing would appear after the viewport has moved in.
TEST_P(View, isDrawnOnceItComesIntoSight) {
    band(50);
    device->erase(view);
    // The viewport starts at x 300 and is kSize wide, which puts it to the right of the window's
    // last column.
    view->setViewport({300, 0, 299 + kSize, kSize - 1});
    device->add(view);
    draw();
    view->setViewport({0, 0, kSize - 1, kSize - 1});
    draw();
    EXPECT_NE(pixel(50, 55), kBackground);
}

// Changes that arrive while the view has no area must wait until it has one again. The frame drawn
// in between must not use them up without showing them.
TEST_P(View, showsWhatChangedWhileItsWindowWasMinimised) {
    std::vector<Entity*> bands;
    // One band for each row, one unit high, so that row i tells whether entity i has been brought
    // up to date.
    for (int i = 0; i < kSize; ++i)
        bands.push_back(add({}, trueColor(kRed), rectangle(0, i, kSize, i + 1)));
    draw();
    // A right edge of -1 with a left edge of 0 makes a width of -1 - 0 + 1 = 0, and the height is
    // 0 likewise.
    view->setViewport({0, 0, -1, -1});
    // The first entry of the script is the colour and the second the shape, so only the colour is
    // exchanged here.
    for (Entity* entity : bands)
        change(entity, [](Entity& it) { it.world[0] = trueColor(kGreen); });
    draw();
    view->setViewport({0, 0, kSize - 1, kSize - 1});
    draw();
    for (int i = 0; i < kSize; ++i)
        EXPECT_EQ(pixel(50, i), kGreen) << i;
}

// The update reports the rectangle that it has changed, in pixels of the window. It must cover the
// old place of an entity as well as the new one, and stay within the view.
TEST_P(View, tellsWhichPartOfTheWindowChanged) {
    view->setViewport({50, 0, kSize - 1, kSize - 1});
    // The view shows x 0 to 50 in the window's columns from 50 on, one unit to a pixel. The entity
    // at x 2 to 6 therefore appears at 52 to 56, and column 54 hits its middle.
    view->setView({25, 50, 100}, {25, 50, 0}, {0, 1, 0}, 50, 100, ZxGsView::kParallel);
    Entity* entity = add({}, trueColor(kRed), rectangle(2, 10, 6, 20));
    add({}, trueColor(kGreen), rectangle(0, 80, 50, 90));
    draw();
    EXPECT_NE(pixel(54, 15), kBackground);
    change(entity, [](Entity& e) { e.world[1] = rectangle(2, 10, 6, 30); });
    ZxGsDCRect changed;
    device->update(&changed, false);
    EXPECT_NE(pixel(54, 25), kBackground);
    // The reported box has a margin of about 11 pixels. From the entity's left edge that gives 52
    // - 11 = 41, which is cut to the view's edge at 50; from its bottom 10 - 11 is below 0 and is
    // cut to 0.
    EXPECT_EQ(changed.left, 50);
    EXPECT_EQ(changed.bottom, 0);
    if (GetParam())
        return; // results from another thread count as a change of the whole view
    // On the open sides the margin shows: 56 + 11 = 67 to the right and 30 + 11 = 41 upwards. The
    // tolerance of 2 leaves room for rounding.
    EXPECT_NEAR(changed.right, 56 + 11, 2);
    EXPECT_NEAR(changed.top, 30 + 11, 2);

    // Nothing is left to draw in its place, yet the area that it covered has to be reported, with
    // the same numbers as before.
    db.erase(entity->objectId());
    // Emptied first, so that the result can't be what the previous update left here.
    changed = {};
    device->update(&changed, false);
    EXPECT_EQ(pixel(54, 25), kBackground);
    EXPECT_NEAR(changed.right, 56 + 11, 2);
    EXPECT_NEAR(changed.top, 30 + 11, 2);
}

// An entity that draws itself per view is shown in two views side by side. Each view has to renew
// its own drawing when its camera moves, without spending the drawing of the other.
TEST_P(View, eachViewHasItsOwnDrawingOfWhatDependsOnIt) {
    ZxGsView* right = kernel->createView();
    view->setViewport({0, 0, kSize / 2 - 1, kSize - 1});
    right->setViewport({kSize / 2, 0, kSize - 1, kSize - 1});
    device->add(right);
    showModelSpace(db, right, model);
    const auto look = [](ZxGsView* at, double x) {
        at->setView({x, 50, 100}, {x, 50, 0}, {0, 1, 0}, 50, 100, ZxGsView::kParallel);
    };
    // Shared with the entity's script, which reads it at the time of drawing. Changing it notifies
    // nobody, so a new colour on the screen proves that the entity was asked again.
    const auto color = std::make_shared<uint32_t>(kRed);
    for (const uint32_t logicalFlags : {0u, 0x40u}) { // 0x40: shaded and plain display differ
        auto made = std::make_unique<Entity>();
        made->flags = kEntity | kViewportDrawPerView;
        // An incomplete world draw sends the view on to the viewport script, which is where this
        // entity has its shape.
        made->worldComplete = false;
        made->logicalFlags = logicalFlags;
        made->viewport = {[=](ZxGiSubEntityTraits& traits, auto& geometry) {
            trueColor (*color)(traits, geometry);
            rectangle(0, 20, 100, 80)(traits, geometry);
        }};
        Entity* entity = db.addEntity(std::move(made));
        double x = 50;
        // The left view shows its centre at pixel 25 and the right one at pixel 75, whatever x the
        // camera stands at, as the rectangle is wider than the view.
        const auto expect = [&](const char* what) {
            draw();
            EXPECT_EQ(pixel(25, 50), *color) << what << " on the left, " << logicalFlags;
            EXPECT_EQ(pixel(75, 50), *color) << what << " on the right, " << logicalFlags;
        };
        look(view, x);
        look(right, x);
        expect("at first");
        // The views take turns in moving first, so that neither order can leave one of them with
        // the other's outdated drawing. Each pass also exchanges red and green, so that an old
        // drawing is noticed.
        for (const bool rightFirst : {false, true, false}) {
            *color = *color == kRed ? kGreen : kRed;
            look(rightFirst ? right : view, ++x);
            look(rightFirst ? view : right, x);
            expect(rightFirst ? "moved right first" : "moved left first");
            const int before = entity->viewportDraws;
            // Only the left view moves now, and two frames follow. One viewport draw is allowed
            // for it, or two when shaded and plain display are drawn apart; a redraw for the right
            // view would go over that.
            look(view, ++x);
            draw();
            draw();
            EXPECT_LE(entity->viewportDraws, before + (logicalFlags ? 2 : 1)) << "the other view's drawing stays";
        }
        // Erased before the next round, since its rectangle would cover the same pixels as the
        // next entity's.
        db.erase(entity->objectId());
    }
    device->erase(right);
    kernel->deleteView(right);
}

// The left view excludes a layer while the right one goes on showing it, although both use the
// same model. A line and a filled rectangle stand on that layer, so both kinds of drawing are
// covered.
TEST_P(View, layersCanBeHiddenInOneViewOnly) {
    ZxGsView* right = kernel->createView();
    view->setViewport({0, 0, kSize / 2 - 1, kSize - 1});
    right->setViewport({kSize / 2, 0, kSize - 1, kSize - 1});
    device->add(right);
    showModelSpace(db, right, model);
    for (ZxGsView* each : {view, right})
        each->setView({25, 50, 100}, {25, 50, 0}, {0, 1, 0}, 50, 100, ZxGsView::kParallel);
    const ZxDbObjectId layer = db.addLayer(L"Layer")->objectId();
    // The half puts the line on the middle of pixel row 20, where the check reads it.
    add(layer, trueColor(kRed), script::line({5, 20.5, 0}, {45, 20.5, 0}));
    add(layer, trueColor(kRed), rectangle(5, 40, 45, 60));
    // Invalidates the layers before drawing, so that the view's changed list of exclusions is
    // looked at again. Only the left colour varies; the right view must be red in each call.
    const auto expect = [&](uint32_t onTheLeft) {
        model->invalidate(ZxGsModel::kHintLayers);
        draw();
        for (int y : {20, 50}) {
            EXPECT_EQ(pixel(25, y), onTheLeft) << y;
            EXPECT_EQ(pixel(75, y), kRed) << y;
        }
    };
    expect(kRed);
    // Twice, so that the second exclusion starts from the state that an earlier one and its
    // removal have left.
    for (int i = 0; i < 2; ++i) {
        view->excludeLayer(layer);
        expect(kBackground);
        view->includeLayer(layer);
        expect(kRed);
    }
    device->erase(right);
    kernel->deleteView(right);
}

// What was drawn for a view must vanish together with it. If a drawing were still found by the
// address of a deleted view, a new view in the same place would show the colour of the last one.
TEST_P(View, takesWhatWasDrawnForItAlong) {
    const auto color = std::make_shared<uint32_t>(kRed);
    auto entity = std::make_unique<Entity>();
    entity->worldComplete = false;
    entity->viewport = {[=](ZxGiSubEntityTraits& traits, auto& geometry) {
        trueColor (*color)(traits, geometry);
        rectangle(0, 0, 100, 100)(traits, geometry);
    }};
    db.addEntity(std::move(entity));
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    for (const uint32_t shown : {kRed, kGreen, kBlue}) { // likely all in the same place of memory
        *color = shown;
        // Each pass makes a view, draws one frame and deletes it again, which gives the next view
        // a good chance of getting the same address.
        ZxGsView* next = kernel->createView();
        next->setViewport({0, 0, kSize - 1, kSize - 1});
        next->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 100, 100, ZxGsView::kParallel);
        device->add(next);
        next->add(space, model);
        draw();
        EXPECT_EQ(pixel(50, 50), shown);
        device->erase(next);
        kernel->deleteView(next);
    }
    // The views were given this open object as their root, so it stays open until the last of them
    // is gone.
    space->close();
}

// A part that draws per block insert keeps one drawing for each insert. The first insert was drawn
// while the colour was red and has to keep that look when a second one is drawn in another colour.
TEST_P(View, partsOfBlocksCanDrawDifferentlyInEachInsert) {
    const auto color = std::make_shared<uint32_t>(kRed);
    auto* block = db.addBlock(L"Block");
    auto part = std::make_unique<Entity>();
    part->flags = kEntity | kViewportDrawPerBlock;
    part->worldComplete = false;
    part->viewport = {[=](ZxGiSubEntityTraits& traits, auto& geometry) {
        trueColor (*color)(traits, geometry);
        rectangle(0, 0, 20, 20)(traits, geometry);
    }};
    db.addEntity(std::move(part), {}, block->objectId());
    // Inserts the block's 20 by 20 square shifted by x: at 10 it covers x 10 to 30, at 50 it
    // covers 50 to 70. The checks at 20 and 60 hit the middles.
    const auto insertAt = [&](double x) {
        return add({}, script::pushTransform(ZxGeMatrix3d::translation({x, 0, 0})), script::draw(block),
                   script::popTransform());
    };
    insertAt(10);
    draw();
    // Two rounds, as the second insert of the second round must not take over the drawing that the
    // erased insert of the first round had.
    for (const uint32_t next : {kGreen, kBlue}) {
        *color = next;
        Entity* second = insertAt(50);
        draw();
        EXPECT_EQ(pixel(20, 10), kRed);
        EXPECT_EQ(pixel(60, 10), next);
        // Makes room for the next round's insert, which stands in the same place.
        db.erase(second->objectId());
    }
}

// The traversal calls the host when it enters a node and when it leaves it, with the node's id and
// box. The test rebuilds the tree from these calls and compares ids, nesting and lower left
// corners.
TEST_P(View, leadsTheHostThroughTheScene) {
    auto* block = db.addBlock(L"Block");
    auto part = std::make_unique<Entity>();
    part->world = {rectangle(0, 0, 10, 10)};
    const ZxDbObjectId partId = db.addEntity(std::move(part), {}, block->objectId())->objectId();
    // Dashes that the host cuts make the whole entity a matter of the view.
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {2});
    fence->addDash(-1, fence->objectId());
    // The line lies within the area of the shifted block, x 50 to 60 and y 40 to 50, so the lower
    // left corner of the reference stays at (50, 40).
    const ZxDbObjectId reference =
        add({}, script::linetype(fence->objectId()), script::line({52, 42, 0}, {58, 42, 0}),
            script::pushTransform(ZxGeMatrix3d::translation({50, 40, 0})), script::draw(block), script::popTransform())
            ->objectId();
    add({}, rectangle(500, 0, 510, 10)); // out of sight
    const ZxDbObjectId plain = band(80)->objectId();
    draw();
    struct Visit {
        uint64_t word;
        size_t depth;
        double x, y;
    };
    // Handed to the callbacks through the user pointer, since lambdas passed as plain functions
    // can't capture. The depth goes up on entering a node and down on leaving it.
    struct Visits {
        std::vector<Visit> all;
        size_t depth = 0;
    } visits;
    // The second walk must give the same as the first, so walking may not change or use up what
    // the view holds.
    for (int walk = 0; walk < 2; ++walk) {
        visits = {};
        GsTraverseTraverse(
            view, &visits,
            [](void* user, uint64_t word, const ZxDbExtents& extents, uint32_t flags) {
                auto& seen = *static_cast<Visits*>(user);
                EXPECT_TRUE(flags & 4) << "by id";
                seen.all.push_back({word, seen.depth++, extents.minPoint().x, extents.minPoint().y});
            },
            [](void* user, uint64_t) { --static_cast<Visits*>(user)->depth; }, 0, model);
        // Zero again means that each entered node has also been left.
        EXPECT_EQ(visits.depth, 0u);
        // The block is found below its reference and the part below the block, each at (50, 40),
        // the place of the insert. The entity at x 500 is missing here because it lies out of
        // sight.
        const std::vector<std::tuple<uint64_t, size_t, double, double>> expected = {
            {reference.value(), 1, 50, 40},
            {block->objectId().value(), 2, 50, 40},
            {partId.value(), 3, 50, 40},
            {plain.value(), 1, 10, 80}};
        std::vector<std::tuple<uint64_t, size_t, double, double>> seen;
        // Nodes at depth 0 are the roots that hold the scene and are left out of the comparison.
        for (const Visit& visit : visits.all)
            if (visit.depth > 0)
                seen.emplace_back(visit.word, visit.depth, visit.x, visit.y);
        EXPECT_EQ(seen, expected);
    }
    // A frame after the walks shows that drawing still works once the host has been led through.
    draw();
    EXPECT_EQ(pixel(50, 85), kRed);
}

// The box has to grow and shrink with the scene: when a part of a block changes, when an entity
// comes or goes, and when things are drawn whose size or place depends on the view.
TEST_P(View, knowsTheBoxAroundWhatItShows) {
    auto* block = db.addBlock(L"Block");
    auto made = std::make_unique<Entity>();
    made->world = {rectangle(0, 0, 10, 10)};
    Entity* part = db.addEntity(std::move(made), {}, block->objectId());
    add({}, script::pushTransform(ZxGeMatrix3d::translation({50, 40, 0})), script::draw(block), script::popTransform());
    // Asks for the box twice, the second time after the views were invalidated and drawn again.
    // Both answers must be exactly the same, however the view came by them.
    const auto expect = [&](const char* what, double x0, double y0, double x1, double y1) {
        SCOPED_TRACE(what);
        draw();
        for (const bool walked : {false, true}) {
            ZxDbExtents box;
            ASSERT_TRUE(static_cast<GsView*>(view)->bounds(ZxGsModel::kMain, box));
            EXPECT_EQ(std::tuple(box.minPoint().x, box.minPoint().y, box.maxPoint().x, box.maxPoint().y),
                      std::tuple(x0, y0, x1, y1))
                << walked;
            model->invalidate(ZxGsModel::kHintViews);
            draw();
        }
    };
    // The part's 0 to 10 square is moved by (50, 40), which gives (50, 40) to (60, 50). The next
    // steps follow the same sum: a part of 20 by 5 ends at (70, 45), a line to (30, 5) at (80,
    // 45).
    expect("a block", 50, 40, 60, 50);
    change(part, [](Entity& e) { e.world = {rectangle(0, 0, 20, 5)}; });
    expect("its part has changed", 50, 40, 70, 45);
    change(part, [](Entity& e) { e.world = {script::line({0, 0, 0}, {30, 5, 0})}; });
    expect("to a line", 50, 40, 80, 45);
    change(part, [](Entity& e) { e.world = {rectangle(0, 0, 20, 5)}; });
    // Lies apart from the insert, so that the box must join the two: from (50, 40) of the one to
    // (90, 90) of the other.
    Entity* far = add({}, rectangle(80, 80, 90, 90));
    expect("an entity was added", 50, 40, 90, 90);
    db.erase(far->objectId());
    expect("and erased", 50, 40, 70, 45);
    // A mark stands in a place, whatever its size on the screen; what is fixed to the view stands nowhere.
    const auto line = script::line({0, 0, 0}, {1, 1, 0});
    // The position (60, 60) counts as it stands; with the outer shift of 100 added, the box would
    // reach to x 160. The three pops match the two pushes made here and the one in the step
    // before.
    add({}, script::pushTransform(ZxGeMatrix3d::translation({100, 0, 0})), [=](auto& traits, auto& geometry) {
        geometry.pushPositionTransform(0, {60, 60, 0});
        geometry.pushScaleTransform(2, {20, 20, 1});
        line(traits, geometry);
        geometry.popModelTransform();
        geometry.popModelTransform();
        geometry.popModelTransform();
    });
    // Drawn at a place in the view rather than in the scene. It must be visible, as the pixel
    // shows, and yet leave the box untouched.
    Entity* legend = add({}, trueColor(kGreen), [=](auto& traits, auto& geometry) {
        geometry.pushPositionTransform(1, {0, 0, 0});
        line(traits, geometry);
        geometry.popModelTransform();
    });
    // Only the mark's place has an effect: its y of 60 raises the top from 45 to 60, while its x
    // of 60 already lies within 50 to 70.
    expect("marks", 50, 40, 70, 60);
    EXPECT_EQ(pixel(20, 20), kGreen);
    db.erase(legend->objectId());
    draw();
    EXPECT_EQ(pixel(20, 20), kBackground);
}

// An entity that stops drawing must no longer count for the extents, whether its text has become
// empty or it was made invisible. The second half asks for the box of previews that have a model
// of their own.
TEST_P(View, tellsTheBoxOfPreviewsAndForgetsWhatDrawsNothingAnyMore) {
    ZxGiTextStyle letters;
    letters.setTextSize(10);
    letters.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilyDoNotCare);
    const auto write = [&](const wchar_t* text) {
        return [=](auto&, auto& geometry) {
            geometry.text({500, 500, 0}, {0, 0, 1}, {1, 0, 0}, text, -1, true, letters);
        };
    };
    Entity* const text = add({}, write(L"far"));
    band(50);
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    ZxGePoint3d low, high;
    // Two ways for an entity to draw nothing. Before each one the text is put back and drawn, so
    // that the extents must first reach beyond 500 and then fall back.
    const std::function<void(Entity&)> ways[] = {[&](Entity& entity) { entity.world = {write(L"")}; },
                                                 [](Entity& entity) { entity.flags |= kInvisible; }};
    for (const auto& way : ways) {
        change(text, [&](Entity& entity) { entity.world = {write(L"far")}; });
        draw();
        ASSERT_TRUE(model->drawableExtents(space, low, high));
        EXPECT_GT(high.x, 500);
        change(text, way);
        draw();
        ASSERT_TRUE(model->drawableExtents(space, low, high));
        // 90 is the right edge of the band, the only thing left to see. On failure the difference
        // of the pointers prints which way it was.
        EXPECT_EQ(high.x, 90) << &way - ways;
    }
    space->close();

    for (const auto type : {ZxGsModel::kSprite, ZxGsModel::kDirect}) {
        ZxGsModel* previews = kernel->createModel(type, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        // Local to the pass, so it leaves the view, and its model is deleted, before the next type
        // is tried.
        Entity preview;
        preview.world = {rectangle(20, 30, 40, 50)};
        view->add(&preview, previews);
        draw();
        ZxDbExtents box;
        EXPECT_TRUE(static_cast<GsView*>(view)->extents(previews, box));
        EXPECT_TRUE(box.minPoint().isEqualTo({20, 30, 0}));
        EXPECT_TRUE(box.maxPoint().isEqualTo({40, 50, 0}));
        view->erase(&preview);
        kernel->deleteModel(previews);
    }
}

// An insert and a part deep in its block change before the same frame. The extents have to take in
// both changes, for a block inserted directly and for one nested in another.
TEST_P(View, measuresInsertsAnewWhosePartsChangeWhileOneMoves) {
    ZxDbBlockTableRecord *inner = db.addBlock(L"Inner"), *outer = db.addBlock(L"Outer");
    const auto insert = [&](ZxDbBlockTableRecord* block, ZxDbObjectId into) {
        auto entity = std::make_unique<Entity>();
        entity->world = {script::draw(block)};
        return db.addEntity(std::move(entity), {}, into);
    };
    Entity* const part = db.addEntity(std::make_unique<Entity>(), {}, inner->objectId());
    insert(inner, outer->objectId());
    // The part is reached on two paths: through the insert of the inner block, and through the
    // outer block, which holds another insert of the inner one. Neither path shifts it, so both
    // end at the same x.
    Entity* const inserts[] = {insert(inner, {}), insert(outer, {})};
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    for (Entity* moved : inserts)
        for (const double end : {90., 30.}) {
            // The change does nothing to the script but is still reported, which makes this insert
            // a moved one in the same frame as the part's change.
            change(moved, [](Entity&) {});
            change(part, [&](Entity& entity) { entity.world = {script::line({10, 10, 0}, {end, 10, 0})}; });
            draw();
            ZxGePoint3d low, high;
            ASSERT_TRUE(model->drawableExtents(space, low, high));
            // The line first ends at 90 and then at 30. The step back matters, as a box that only
            // ever grows would pass the first check and fail the second.
            EXPECT_EQ(high.x, end) << (moved == inserts[0]);
        }
    space->close();
}

// A copy of the view takes along the previews that the original shows. It gets them before it is
// on a device, and must show them once it is.
TEST_P(View, showsPreviewsThatItHadBeforeItsWindow) {
    ZxGsModel* previews = kernel->createModel(ZxGsModel::kSprite, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    Entity preview;
    preview.world = {trueColor(kGreen), rectangle(20, 30, 40, 50)};
    view->add(&preview, previews);
    ZxGsView* const copy = view->clone(true, 2);
    // The copy takes the original's place on the device, so the green pixel can only come from the
    // copy.
    device->erase(view);
    device->add(copy);
    draw();
    EXPECT_EQ(pixel(30, 40), kGreen);
    device->erase(copy);
    kernel->deleteView(copy);
    // The original still refers to the preview, so it too has to let go before the model and the
    // local entity disappear.
    view->erase(&preview);
    kernel->deleteModel(previews);
}

// Erasing an entity must make the device ask for a frame, and drawing that frame must satisfy it
// again. Without the first, the erased entity would stay on the screen.
TEST_P(View, isNotValidWhileItShowsWhatWasErased) {
    Entity* const entity = band(50);
    band(20);
    draw();
    ASSERT_TRUE(device->isValid());
    db.erase(entity->objectId());
    EXPECT_FALSE(device->isValid());
    draw();
    EXPECT_EQ(pixel(50, 55), kBackground);
    EXPECT_TRUE(device->isValid());
    // The same of previews that are a block's.
    ZxDbBlockTableRecord* const block = db.addBlock(L"Ghost");
    auto part = std::make_unique<Entity>();
    part->world = {rectangle(20, 70, 40, 90)};
    Entity* const shown = db.addEntity(std::move(part), {}, block->objectId());
    ZxGsModel* previews = kernel->createModel(ZxGsModel::kDirect, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    view->add(block, previews);
    draw();
    EXPECT_NE(pixel(30, 80), kBackground);
    // Only the preview model is told here; the database is not asked to erase anything. The model
    // has to find the part below the block that was added as its root.
    previews->notifyErased(shown, block);
    EXPECT_FALSE(device->isValid());
    draw();
    EXPECT_EQ(pixel(30, 80), kBackground);
    view->erase(block);
    kernel->deleteModel(previews);
}

// While the host refuses the lock, the window must keep its last picture and stay marked as
// outdated. Once the lock can be had, the change that arrived meanwhile has to appear.
TEST_P(View, keepsItsPictureWhileTheHostHoldsTheDocument) {
    // Plays both the document and the access to it. A lock returns 0 when it is granted and 1
    // while the document is held, straight from the flag.
    struct Document : ZxDbDocumentAccess, ZxDbDocument {
        bool isHeld = false;
        int state(int) override { return 2; } // must be locked
        ZxDbDocument* document() override { return this; }
        int lock(ZxDbDocument*, int) override { return isHeld; }
        bool wantsExtraLock() override { return false; }
        void takeExtraLock() override {}
        void releaseExtraLock() override {}
        void unlock(ZxDbDocument*) override {}
    } document;
    ZxDbHostApplicationServices services;
    services.setDocumentAccess(&document);
    // This setting is global and points to local objects, so it is taken back at the end of the
    // test. The other window is closed before that, by the end of its block.
    zxdbSetHostApplicationServices(&services);
    Entity* const entity = band(50);
    {
        OtherWindow other(kernel, db);
        other.draw();
        const std::vector<uint32_t> before = other.frame();
        document.isHeld = true;
        // Made while the document is held, so the next frame can't read the new content yet.
        change(entity, [](Entity& e) { e.world = {trueColor(kBlue), rectangle(10, 50, 90, 60)}; });
        other.draw();
        EXPECT_EQ(other.frame(), before);
        // The device must not count the unchanged picture as up to date, or nobody would draw
        // again after the release.
        EXPECT_FALSE(other.device->isValid());
        document.isHeld = false;
        other.draw();
        EXPECT_EQ(other.frame()[size_t(kSize - 1 - 55) * kSize + 50] & 0xFFFFFF, kBlue);
    }
    zxdbSetHostApplicationServices(nullptr);
}

// Asks the view about an insert and a part within it. The answer has to be per part, even where
// parts on different layers are drawn together.
TEST_P(View, tellsWhatOfADrawableItShows) {
    const std::array layers{db.addLayer(L"A"), db.addLayer(L"B")};
    ZxDbBlockTableRecord* const block = db.addBlock(L"Block");
    std::array<Entity*, 2> lines;
    for (size_t i = 0; i < 2; ++i) {
        auto line = std::make_unique<Entity>();
        line->world = {script::line({10, 20.5 + 10 * double(i), 0}, {90, 20.5 + 10 * double(i), 0})};
        lines[i] = db.addEntity(std::move(line), layers[i]->objectId(), block->objectId());
    }
    Entity* const insert = add({}, script::draw(block));
    Entity* const other = band(50);
    draw();
    auto* const asked = static_cast<GsView*>(view);
    // Without a part the question is about the entity as a whole. An entity may also be named as
    // its own part, but one that stands elsewhere is no part of it.
    EXPECT_TRUE(asked->isDrawableVisible(insert, nullptr));
    EXPECT_TRUE(asked->isDrawableVisible(insert, lines[0]));
    EXPECT_TRUE(asked->isDrawableVisible(other, other));
    EXPECT_FALSE(asked->isDrawableVisible(other, insert));
    view->excludeLayer(layers[0]->objectId());
    draw();
    EXPECT_FALSE(asked->isDrawableVisible(insert, lines[0])) << "though it shares a mesh with one that shows";
    EXPECT_TRUE(asked->isDrawableVisible(insert, lines[1]));
}

// The widest pen must follow the current line weights and not remain at the largest width ever
// used. Scales of 10, 10000 and 10 again show it rise and fall.
TEST_P(View, forgetsHowWideItsLinesWere) {
    using VYR::Graphics::PenWidth;
    const auto wide = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(20); };
    add({}, wide, script::polyline({{10, 50, 0}, {90, 50, 0}}));
    QorInternalServices* const services = GetQorInternalServicesInstance();
    services->setLineWeightDisplay(device, true);
    services->setPixelLineWeights(device, false);
    for (const double scale : {10., 10000., 10.}) {
        services->setLineWeightScale(device, scale);
        // Two frames are drawn for each scale, and the width is read only after the second.
        draw();
        draw();
        EXPECT_EQ(PenWidth::Widest() > 1000, scale > 10) << PenWidth::Widest();
    }
}

// A view without a model has nothing yet to apply a style to, so it must remember the style's id
// until a model arrives.
TEST_P(View, takesAVisualStyleThatWasSetBeforeItHadAModel) {
    auto* style = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), ZxDbObjectId());
    view->eraseAll();
    view->setVisualStyleId(style->objectId());
    showModelSpace(db, view, model);
    // Neither setting the id nor adding the model may ask the style for its traits; that happens
    // with the next frame.
    EXPECT_EQ(style->attributeCalls, 0);
    draw();
    EXPECT_GT(style->attributeCalls, 0);
}

// A style set on the model goes before that of the view, whether it is given by id or by value. An
// empty id gives the view's style its effect back.
TEST_P(View, modelsHaveStylesOfTheirOwn) {
    const ZxGiVisualStyle shaded(8);
    ZxGiVisualStyle faceless(8);
    // Shows edges but no faces, so the inside of a face stays background.
    faceless.setTrait(Style::kFaces, Style::kNoFaces);
    faceless.setTrait(Style::kEdges, Style::kFacetEdges);
    auto* style = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), ZxDbObjectId());
    style->attributes = {
        [&](ZxGiDrawableTraits& traits) { static_cast<ZxGiVisualStyleTraits&>(traits).setStyle(faceless); }};
    view->setVisualStyle(shaded);
    add({}, trueColor(kRed), face(20, 20, 60, 60));
    // The point (40, 35) lies inside the face but off its border and off both diagonals, which
    // cross at (40, 40). An edge drawn without faces therefore can't be mistaken for a filled
    // face.
    const auto shown = [&] {
        draw();
        return pixel(40, 35) != kBackground;
    };
    EXPECT_TRUE(shown());
    model->setVisualStyleId(style->objectId());
    EXPECT_FALSE(shown());
    model->setVisualStyleId({});
    EXPECT_TRUE(shown());
    model->setVisualStyle(faceless);
    EXPECT_FALSE(shown());
    model->setVisualStyle(shaded);
    EXPECT_TRUE(shown());
}

// The polyline's segments count their markers up from 7, so the first is 7 and the second 8.
// Picking on the second one alone must report 8 and nothing else.
TEST_P(View, picksTellTheSegment) {
    add({}, script::polyline({{10, 20, 0}, {50, 20, 0}, {90, 20, 0}}, 7));
    draw();
    std::vector<int64_t> markers;
    ZxQorSelectionRequest request;
    request.mode = 1;
    // Rows from kSize - 25 to kSize - 15 are y 15 to 25 from below, around the line at 20. Columns
    // 60 to 70 touch only the segment from 50 to 90.
    std::ranges::copy(std::array{60, kSize - 25, 70, kSize - 15}, request.rect); // from above
    request.context = &markers;
    request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit*) {
        static_cast<std::vector<int64_t>*>(context)->push_back(data->marker());
        return true;
    };
    EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
    EXPECT_EQ(markers, std::vector<int64_t>{8});
}

// Writes the view's scene as text and looks for known lines in it. A path that can't be written
// must be reported as false.
TEST_P(View, canBeWrittenToAFile) {
    band(50);
    draw();
    const std::filesystem::path path = testing::TempDir() + "ViewTest.txt";
    GsDrawView& drawView = *static_cast<GsView*>(view)->drawView();
    // The scene belongs to the drawing side, so the writing is sent there as a job, whose result
    // comes back to the caller.
    const auto save = [&](const std::wstring& file) {
        return GsGlobals::get().drawThread.load()->send("save", [&] { return makeDefaultViewManager(drawView, file); });
    };
    EXPECT_TRUE(save(path.wstring()));
    std::ifstream file(path);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    EXPECT_NE(text.find("world MainWorld nodes 1"), text.npos) << text;
    EXPECT_NE(text.find("view DefaultScene"), text.npos);
    EXPECT_FALSE(save(L"/no/such/folder/scene"));
    std::filesystem::remove(path);
}

// Runs one sequence for five kinds of model: show, change, move, move back, add over it, erase.
// The red background rectangle must come out again wherever the shape has left.
TEST_P(View, modelsOfEveryKindShowChangeAndMove) {
    add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    for (auto type :
         {ZxGsModel::kSprite, ZxGsModel::kDirect, ZxGsModel::kType3, ZxGsModel::kTopDirect, ZxGsModel::kContrast}) {
        SCOPED_TRACE(int(type));
        // Without a database nobody reports changes of the shape, so the test tells the model
        // itself further down.
        ZxGsModel* own = kernel->createModel(type, nullptr, &zxdbOpenDrawable, &zxdbCloseDrawable);
        Entity shape;
        shape.world = {trueColor(kGreen), rectangle(20, 20, 40, 40)};
        view->add(&shape, own);
        /// Passing content is tinted like highlights.
        const auto shown = [&](uint32_t color) {
            if (type != ZxGsModel::kType3 || color == kRed)
                return color;
            return color == kGreen ? 0x0CDC3Fu : 0x0C1DFEu;
        };
        // Three points follow the shape. At first it covers x 20 to 40 and hits the left one,
        // after the change x 30 to 50 and hits the right one; moved up by 40 it covers y 60 to 80
        // and hits the one above.
        const auto expect = [&](uint32_t left, uint32_t right, uint32_t above) {
            draw();
            EXPECT_EQ(pixel(25, 30), shown(left));
            EXPECT_EQ(pixel(45, 30), shown(right));
            EXPECT_EQ(pixel(45, 70), shown(above));
        };
        expect(kGreen, kRed, kRed);
        shape.world = {trueColor(kBlue), rectangle(30, 20, 50, 40)};
        own->notifyModified(&shape, nullptr, 3);
        expect(kRed, kBlue, kRed);
        own->setTransform(ZxGeMatrix3d::translation({0, 40, 0}));
        expect(kRed, kRed, kBlue);
        own->setTransform(ZxGeMatrix3d::kIdentity);
        expect(kRed, kBlue, kRed);
        Entity later;
        later.world = {trueColor(kGreen), rectangle(40, 20, 50, 40)};
        // Covers x 40 to 50 of the shape and was added after it, so it must lie on top at the
        // right point.
        view->add(&later, own);
        expect(kRed, kGreen, kRed);
        // Drawing the lower shape anew must not lift it above the later one.
        own->notifyModified(&shape, nullptr, 3);
        expect(kRed, kGreen, kRed);
        // Both are locals of this pass, and the model goes with them, so the view has to drop them
        // first.
        view->erase(&later);
        view->erase(&shape);
        expect(kRed, kRed, kRed);
        kernel->deleteModel(own);
    }
}

// Only a part inside the block changes, never the preview that draws the block. The preview must
// follow all the same, through its own model.
TEST_P(View, previewsFollowTheBlocksInThem) {
    auto* block = db.addBlock(L"Block");
    auto made = std::make_unique<Entity>();
    made->world = {trueColor(kRed), rectangle(0, 0, 10, 10)};
    Entity* const part = db.addEntity(std::move(made), {}, block->objectId());
    for (auto type : {ZxGsModel::kSprite, ZxGsModel::kDirect, ZxGsModel::kTopDirect}) {
        ZxGsModel* previews = kernel->createModel(type, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        Entity preview;
        // The block's 10 by 10 square is shifted to 40 to 50 both ways, so the check at (45, 45)
        // is its middle.
        preview.world = {script::pushTransform(ZxGeMatrix3d::translation({40, 40, 0})), script::draw(block),
                         script::popTransform()};
        view->add(&preview, previews);
        for (const uint32_t color : {kRed, kGreen, kBlue}) {
            change(part, [&](Entity& entity) { entity.world.front() = trueColor(color); });
            draw();
            EXPECT_EQ(pixel(45, 45), color) << type;
        }
        view->erase(&preview);
        kernel->deleteModel(previews);
    }
}

// A symbol behind a face is hidden or not according to a setting. Switching it on and off again
// must bring the symbol back.
TEST_P(View, symbolsBehindTheSceneComeBackWhenTheyNeedNotHide) {
    struct Square : ZxGiSymbol {
        bool draw(ZxGiCommonDraw& draw) override {
            // The square lies at a height of -10 and the face at 0, so seen from above the face is
            // in front.
            const ZxGePoint3d corners[] = {{40, 40, -10}, {60, 40, -10}, {60, 60, -10}, {40, 60, -10}};
            draw.subEntityTraits().setFillType(kFillAlways);
            draw.rawGeometry()->polygon(4, corners);
            return true;
        }
    } square;
    add({}, trueColor(kRed), face(0, 0, 100, 100));
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    auto* symbols = static_cast<ZxQorIntModel*>(kernel->createModel(ZxGsModel::kTopDirect, nullptr, nullptr, nullptr));
    symbols->setOrderValue(0x7FFFFFFD);
    Entity shape;
    // The script is called with more than one kind of geometry. Only some of them know symbols, so
    // the call is made just where it compiles.
    shape.world = {trueColor(kGreen), [&](auto&, auto& geometry) {
                       if constexpr (requires { geometry.symbol(square); })
                           geometry.symbol(square);
                   }};
    view->add(&shape, symbols);
    // The setting is global to the process; the last pass leaves it off for what runs afterwards.
    for (const bool hides : {false, true, false}) {
        Spanlet::global()->config()->occlusion = hides;
        // The switch is only a value in the configuration, so the device is told to draw this kind
        // of model anew.
        device->invalidateAll(ZxGsModel::kTopDirect);
        draw();
        EXPECT_EQ(pixel(50, 50) != kGreen, hides);
    }
    view->erase(&shape);
    kernel->deleteModel(symbols);
}

// An off-screen device gets its size from the test, as there is no window. A snapshot of the whole
// and one of a part must agree pixel by pixel.
TEST(OffscreenDevice, showsItsViewsWithoutAnyWindow) {
    GsKernelFixture kernel;
    ZxDbDatabase db;
    ScriptedEntity<> entity;
    entity.world = {[](ZxGiSubEntityTraits& traits, auto&) { traits.setTrueColor(ZxCmEntityColor(0xC2FF0000)); },
                    script::line({0, 32, 0}, {64, 32, 0})};
    ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsDevice* device = kernel->createOffscreenDevice();
    device->setBackgroundColor(0xFF000000);
    device->onSize(64, 64);
    ZxGsView* view = kernel->createView();
    device->add(view);
    view->setView({32, 32, 10}, {32, 32, 0}, {0, 1, 0}, 64, 64, ZxGsView::kParallel);
    view->add(&entity, model);
    // An empty rectangle asks for the whole picture, 64 by 64 here.
    const auto image = device->getSnapShot({0, 0}, ZxGsDCRect(), 0, 0);
    ASSERT_NE(image, nullptr);
    ASSERT_EQ(image->width(), 64);
    // Counts the lit rows of column 32. Each pixel takes 4 bytes with red at offset 2, and the
    // line has to be one to three rows thick.
    int lit = 0;
    for (int y = 0; y < 64; ++y)
        lit += image->pixelData()[y * image->bytesPerRow() + 32 * 4 + 2] != 0; // red
    EXPECT_GE(lit, 1);
    EXPECT_LE(lit, 3);
    // From further down and to the right on, into a smaller image.
    const auto part = device->getSnapShot({40, 24}, {0, 0, 16, 16}, 0, 0);
    ASSERT_EQ(part->height(), 16);
    for (int y = 0; y < 16; ++y)
        EXPECT_EQ(part->pixelData()[y * part->bytesPerRow() + 8 * 4 + 2],
                  image->pixelData()[(y + 24) * image->bytesPerRow() + 48 * 4 + 2]);
    kernel->deleteView(view);
    kernel->deleteModel(model);
    kernel->deleteDevice(device);
}

// One device takes several pictures in a row, while the line weight setting and the camera change
// between them. Each picture must follow the latest state.
TEST(OffscreenDevice, followsItsSettingsAndTheCameraFromPictureToPicture) {
    GsKernelFixture kernel;
    ZxDbDatabase db;
    ScriptedEntity<> ring;
    ring.world = {[](ZxGiSubEntityTraits& traits, ZxGiGeometry& geometry) {
        traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
        traits.setFillType(kFillNever);
        traits.setLineWeight(211);
        geometry.circle({0, 0, 0}, 30, ZxGeVector3d::kZAxis);
    }};
    ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsDevice* device = kernel->createOffscreenDevice();
    device->setBackgroundColor(0xFF000000);
    device->onSize(64, 64);
    ZxGsView* view = kernel->createView();
    device->add(view);
    view->add(&ring, model);
    // Of the column in the middle, at the ring's highest point and a little beside it.
    const auto thicknessAt = [&](double angle, double size) {
        const ZxGePoint3d place(30 * std::sin(angle), 30 * std::cos(angle), 0);
        view->setView(place + ZxGeVector3d(0, 0, 10), place, {0, 1, 0}, size, size, ZxGsView::kParallel);
        const auto image = device->getSnapShot({0, 0}, ZxGsDCRect(), 0, 0);
        int lit = 0;
        for (int y = 24; y < 40; ++y)
            lit += image->pixelData()[y * image->bytesPerRow() + 32 * 4 + 2] != 0; // red
        return lit;
    };
    EXPECT_EQ(thicknessAt(0, 64), 1);
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    EXPECT_GT(thicknessAt(0, 64), 10);
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, false);
    // At a size of 0.1 one unit is 640 pixels, so 8 rows are 0.0125 units. A ring of 100 straight
    // pieces sinks by about 0.0148 in the middle of each, out of the rows counted, so the circle
    // must be drawn finer after zooming in.
    for (const double angle : {0.01, 0.02, 0.03, 0.04})
        EXPECT_GE(thicknessAt(angle, 0.1), 1) << angle;
    kernel->deleteView(view);
    kernel->deleteModel(model);
    kernel->deleteDevice(device);
}

/// Each is done and taken back, with a frame in between.
TEST_P(View, keepsNothingOfWhatIsTakenBack) {
    auto* dashes = db.addLinetype(L"Dashes", {6, -4});
    Entity* area = add({}, trueColor(0x808080), face(10, 10, 90, 40));
    add({}, trueColor(kGreen), script::linetype(dashes->objectId()), script::line({5, 70.5, 0}, {95, 70.5, 0}));
    // The second style differs from the first only in painting faces in one colour, red, so a
    // leftover of it would be seen at once on the grey face.
    ZxGiVisualStyle rendered(ZxGiVisualStyle::kRendered), red = rendered;
    red.setTrait(ZxGiVisualStyle::kFaceColors, ZxGiVisualStyle::kOneColor);
    red.setTrait(ZxGiVisualStyle::kFaceColor, ZxCmColor(255, 0, 0));
    view->setVisualStyle(rendered);
    auto style = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    style->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        dynamic_cast<ZxGiVisualStyleTraits&>(traits).setStyle(red);
        return 0u;
    };
    const ZxDbObjectId styleId = db.add(std::move(style), ZxDbObjectId())->objectId();
    // The special viewport brings its own brightness and the red style, the plain one neither.
    const auto addViewport = [&](bool isSpecial) {
        auto viewport = std::make_unique<ZxDbDrawn<ZxDbViewport>>();
        viewport->onSetAttributes = [=](ZxGiDrawableTraits& traits) {
            auto& settings = dynamic_cast<ZxGiViewportTraits&>(traits);
            settings.setDefaultLightingOn(true);
            settings.setBrightness(isSpecial ? 3 : 0);
            if (isSpecial)
                settings.setVisualStyle(styleId);
            return 0u;
        };
        return db.add(std::move(viewport), ZxDbObjectId())->objectId();
    };
    const ZxDbObjectId special = addViewport(true), plain = addViewport(false);
    // Ties the view to a viewport's settings by its id; an empty id ties it to none.
    const auto show = [&](ZxDbObjectId viewport) {
        GetQorInternalServicesInstance()->resetTransformLink(view, viewport.value());
    };
    // Sets the device's palette from the standard one divided by the given number. Dividing by 1
    // restores it, by 2 makes the colours differ.
    const auto usePalette = [&](uint32_t part) {
        std::array<uint32_t, 256> colours;
        for (size_t i = 0; i < colours.size(); ++i)
            colours[i] = 0xFF000000 | ZxCmEntityColor::palette[i] / part;
        device->setLogicalPalette(colours.data(), int32_t(colours.size()));
    };
    // Each step is a change together with its reversal, and the name tells which one failed. They
    // run in this order on one view, so a leftover of one would also upset the later ones.
    const struct {
        const char* name;
        // The reversals are complete in themselves: that of the front plane also changes the
        // palette and restores it without a frame in between, and that of the linetype only brings
        // the erased object back.
        std::function<void()> done, takenBack;
    } steps[]{{"viewport", [&] { show(special); }, [&] { show({}); }},
              {"front plane, while the colours change",
               [&] { view->setFrontClipDistance(-1), view->setFrontClipOn(true); },
               [&] { view->setFrontClipOn(false), usePalette(2), usePalette(1); }},
              {"entity shown by itself, too", [&] { view->add(area, model); }, [&] { view->erase(area); }},
              {"linetype erased", [&] { db.erase(dashes->objectId()), model->invalidate(ZxGsModel::kHintAll); },
               [&] { db.erase(dashes->objectId(), false); }},
              {"window emptied",
               [&] {
                   device->eraseAll();
                   // Draws here already, to make sure that the window really is empty before the
                   // view returns.
                   draw();
                   EXPECT_EQ(pixel(50, 25), kBackground);
               },
               [&] { device->add(view); }},
              {"special viewport left for a plain one", [&] { show(special); }, [&] { show(plain); }}};
    draw();
    // The reference for each step is this one picture from before the first, not the result of the
    // step before, so small deviations can't add up unnoticed.
    const std::vector<uint32_t> before = frame();
    for (const auto& step : steps) {
        step.done();
        draw();
        step.takenBack();
        draw();
        EXPECT_EQ(frame(), before) << step.name;
    }
}

// The host puts an entity behind or in front of its neighbours. That order must outlast a complete
// redraw, even when it is given while the redraw is still waiting.
TEST_P(View, keepsTheOrderThatTheHostHasMadeWhenAllIsDrawnAnew) {
    add({}, trueColor(kRed), rectangle(10, 10, 90, 90));
    Entity* last = add({}, trueColor(kGreen), rectangle(10, 10, 90, 90));
    draw();
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    for (const bool isAtBack : {true, false}) { // and back while the drawing waits to be drawn anew
        // Position 0 is at the back, so the red rectangle covers the green one; position 1 puts
        // green on top again.
        model->reorderChild(last, nullptr, space, isAtBack ? 0 : 1);
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        EXPECT_EQ(pixel(50, 50), isAtBack ? kRed : kGreen);
        // No frame follows within this pass, so the next reordering meets a model that has yet to
        // be drawn anew.
        model->invalidate(ZxGsModel::kHintAll);
    }
    space->close();
}

// While the model is inactive for the view, one entity is erased and another added. Once it is
// active again, the view has to show the outcome of both.
TEST_P(View, catchesUpWithWhatItsModelKeptFromIt) {
    Entity* erased = band(10);
    static_cast<ZxQorIntModel*>(model)->setViewActive(view, 0);
    db.erase(erased->objectId());
    band(50);
    // This frame is drawn while the view is cut off from its model, so the changes must still be
    // waiting afterwards.
    draw();
    static_cast<ZxQorIntModel*>(model)->setViewActive(view, 1);
    draw();
    EXPECT_EQ(pixel(50, 15), kBackground);
    EXPECT_EQ(pixel(50, 55), kRed);
}

// The entity gives a different line for each of its two displays. Both must be there after a
// single frame, so it has to be asked twice before that frame is shown.
TEST_P(View, showsBothLooksOfAnEntityFromTheFirstFrame) {
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    auto entity = std::make_unique<ZxDbDrawn<ZxDbEntity>>();
    entity->logicalFlags = 0x40;
    // False says that the world draw was not enough, which leads on to the viewport draw below.
    entity->onWorldDraw = [](ZxGiWorldDraw&) { return false; };
    entity->onViewportDraw = [](ZxGiViewportDraw& draw) {
        // One regeneration type puts the line at y 20, any other at 60, so each row shows that its
        // own look was asked for.
        const double y = draw.regenType() == 2 ? 20 : 60;
        draw.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2000000 | kRed));
        const ZxGePoint3d ends[] = {{10, y + 0.5, 0}, {90, y + 0.5, 0}};
        draw.geometry().polylineWithNormal(2, ends, nullptr, -1);
        return true;
    };
    db.addEntity(std::move(entity));
    draw();
    EXPECT_EQ(pixel(50, 20), kRed);
    EXPECT_EQ(pixel(50, 60), kRed);
}

// Flipping turns the order of the rows but must not choose another part of the view. The scene is
// green below y 50 and red above.
TEST_P(View, capturesTheSamePartUpsideDown) {
    add({}, trueColor(kGreen), rectangle(0, 0, 100, 50));
    add({}, trueColor(kRed), rectangle(0, 50, 100, 100));
    draw();
    for (const auto orientation : {GS::kAsIs, GS::kFlipped}) {
        const auto image = view->captureImage({0, 0}, {0, 0, 99, 69}, true, orientation, false);
        ASSERT_TRUE(image);
        const auto rows = image->createContext(Imvo::Image::Read, 100, 70, 0, 0, 0);
        const bool isTurned = orientation == GS::kFlipped;
        // The part covers y 0 to 69. As it is, row 10 from the top is y 59 and red, and row 60 is
        // y 9 and green; flipped, the rows count from below and the colours change places.
        EXPECT_EQ(rows->get32(50, 10) & 0xFFFFFF, isTurned ? kGreen : kRed);
        EXPECT_EQ(rows->get32(50, 60) & 0xFFFFFF, isTurned ? kRed : kGreen);
    }
}

// Captures must match the window for viewports that lie inside it, stick out over its edges or
// cover it entirely, then once more for parts of the view and with a clip region.
TEST_P(View, capturesWhatTheWindowShowsOfIt) {
    // A hundred tiles of different colours, so that a picture shifted by some pixels disagrees
    // with the window near the tile borders.
    for (int i = 0; i < 100; ++i)
        add({}, trueColor(uint32_t(i % 10 * 25 << 16 | i / 10 * 25 << 8 | 0xFF)),
            rectangle(i % 10 * 10, i / 10 * 10, i % 10 * 10 + 10, i / 10 * 10 + 10));
    for (const auto& [left, bottom, right, top] : {ZxGsDCRect{10, 20, 79, 69},
                                                   {-40, -30, 49, 39},
                                                   {50, 60, 139, 149},
                                                   {-50, -50, 149, 149},
                                                   {20, -60, 69, 89}}) {
        view->setViewport({left, bottom, right, top});
        // Three pixels make one unit. Even the viewport of 200 pixels shows only 66.7 units around
        // the centre, so the tiles fill each view completely.
        view->setView({50, 50, 10}, {50, 50, 0}, {0, 1, 0}, (right - left + 1) / 3.0, (top - bottom + 1) / 3.0,
                      ZxGsView::kParallel);
        draw();
        const auto image = view->captureImage({0, 0}, ZxGsDCRect(), true, GS::kAsIs, false);
        ASSERT_TRUE(image);
        // The edges of what is visible in the window. For the viewport from (-40, -30) to (49, 39)
        // they leave columns 0 to 49 and rows 0 to 39, an image of 50 by 40.
        const int x0 = std::max(left, 0), y1 = std::min(top, kSize - 1);
        ASSERT_EQ(image->width(), std::min(right, kSize - 1) - x0 + 1);
        ASSERT_EQ(image->height(), y1 - std::max(bottom, 0) + 1);
        const auto rows = image->createContext(Imvo::Image::Read, image->width(), image->height(), 0, 0, 0);
        const std::vector<uint32_t> window = frame();
        int wrong = 0;
        for (int y = 0; y < image->height(); ++y)
            for (int x = 0; x < image->width(); ++x) {
                const uint32_t shown = window[size_t((kSize - 1 - y1 + y) * kSize + x0 + x)] & 0xFFFFFF;
                // Background counts as wrong too, as otherwise an empty capture of an empty window
                // would pass.
                wrong += shown == kBackground || (rows->get32(x, y) & 0xFFFFFF) != shown;
            }
        EXPECT_EQ(wrong, 0) << left << ' ' << bottom;

        // Parts count from the view's own corner, wherever the window ends, and hold nothing beyond a clip region.
        const uint32_t corners[] = {4, 3};
        const ZxGsDCPoint region[] = {{30, 30}, {70, 30}, {70, 70}, {30, 70}, {40, 40}, {60, 40}, {50, 65}};
        view->setClipRegion(2, corners, region);
        draw();
        const std::vector<uint32_t> clipped = frame();
        for (const auto orientation : {GS::kAsIs, GS::kFlipped}) {
            // The origin is given from the view's corner, so subtracting left and bottom starts
            // the part at window pixel (25, 28) each time. For a view at (10, 20) that is (15, 8);
            // for one at (50, 60) it is negative.
            const auto part = view->captureImage({25 - left, 28 - bottom}, {0, 0, 49, 39}, true, orientation, false);
            ASSERT_TRUE(part);
            const auto pixels = part->createContext(Imvo::Image::Read, 50, 40, 0, 0, 0);
            // Here y counts from the bottom, which is row 39 - y of an upright part and row y of a
            // flipped one.
            int different = 0;
            for (int y = 0; y < 40; ++y)
                for (int x = 0; x < 50; ++x)
                    different += ((pixels->get32(x, orientation == GS::kAsIs ? 39 - y : y) ^
                                   clipped[size_t((kSize - 1 - 28 - y) * kSize + 25 + x)]) &
                                  0xFFFFFF) != 0;
            EXPECT_EQ(different, 0) << left << ' ' << bottom << ' ' << orientation;
        }
        // The next viewport starts without a clip region again, as its first comparison expects a
        // full picture.
        view->removeClipRegion();
    }
}

// Runs each test of the fixture twice and ends its name in the way of drawing, so a failure tells
// at once whether the drawing thread was in play.
INSTANTIATE_TEST_SUITE_P(Threading, View, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });

namespace {
/// What an off-screen device makes of its views.
Picture snapshotOf(ZxGsDevice& device) {
    const auto image = device.getSnapShot({0, 0}, ZxGsDCRect(), 0, 0);
    Picture picture{image->width(), image->height(), {}};
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            // Rows are found through bytesPerRow, which need not be four times the width.
            const uint8_t* p = image->pixelData() + y * image->bytesPerRow() + 4 * x;
            // The bytes come as blue, green, red; the fourth is replaced by a full one.
            picture.pixels.push_back(0xFF000000u | uint32_t(p[2]) << 16 | uint32_t(p[1]) << 8 | p[0]);
        }
    return picture;
}
} // namespace

/// A picture made off-screen is the window's, without what only accompanies the user's work. Parts of it are drawn by
/// themselves, and leave nothing cut.
TEST_P(View, looksTheSameOffScreen) {
    auto* fence = db.addLinetype(L"Fence", {6});
    fence->addDash(-4, fence->objectId());
    band(50);
    add({}, trueColor(kBlue), face(20, 10, 60, 40, 20));
    // A line without ends, which is cut where the view ends, so it reacts to any difference
    // between the two views' limits.
    add({}, trueColor(kGreen), script::linetype(fence->objectId()), [](auto&, auto& geometry) {
        if constexpr (requires { geometry.xline({}, {}); })
            geometry.xline({0, 5, 0}, {10, 8, 0});
    });
    // Has the window's size and shows the same model, so that the two pictures can be compared
    // pixel by pixel by their index.
    ZxGsDevice* offscreen = kernel->createOffscreenDevice();
    offscreen->setBackgroundColor(0xFF000000);
    offscreen->onSize(kSize, kSize);
    ZxGsView* twin = kernel->createView();
    offscreen->add(twin);
    showModelSpace(db, twin, model);
    for (const bool isPerspective : {false, true})
        for (uint32_t type = ZxGsModel::kMain; type <= ZxGsModel::kContrast; ++type) {
            ZxGsModel* previews =
                kernel->createModel(ZxGsModel::RenderType(type), &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
            Entity preview;
            preview.world = {trueColor(0xFFFF00), rectangle(30, 30, 80, 70, 30)};
            // The twin gets the preview of each type, the window's view only those of the two
            // types that belong in pictures. The results agree only if the off-screen device
            // leaves out the others by itself.
            const bool isPartOfPictures = type == ZxGsModel::kMain || type == ZxGsModel::kDirect;
            for (ZxGsView* each : {view, twin}) {
                each->setViewport({30, 20, 99, 89});
                each->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 100, 100,
                              isPerspective ? ZxGsView::kPerspective : ZxGsView::kParallel);
                if (each == twin || isPartOfPictures)
                    each->add(&preview, previews);
            }
            draw();
            // A part is captured before the whole. If its cut stayed in force, the snapshot that
            // follows would lack the rest.
            EXPECT_NE(twin->captureImage({20, 20}, {0, 0, 29, 29}, true, GS::kAsIs, false), nullptr);
            const Picture picture = snapshotOf(*offscreen);
            const std::vector<uint32_t> seen = frame();
            int different = 0;
            for (size_t i = 0; i < seen.size(); ++i)
                different += ((seen[i] ^ picture.pixels[i]) & 0xFFFFFF) != 0;
            EXPECT_EQ(different, 0) << type << ' ' << isPerspective;
            for (ZxGsView* each : {view, twin})
                each->erase(&preview);
            kernel->deleteModel(previews);
        }
    kernel->deleteView(twin);
    kernel->deleteDevice(offscreen);
}

/// A picture larger than the device can draw at once is made of several, and the next one is whole again.
TEST(OffscreenDevice, drawsLargePicturesInParts) {
    // The picture is 9100 pixels wide and the polygon crosses nearly all of it, so a gap or
    // overlap between the pieces would change the count of red pixels.
    GsKernelFixture kernel;
    ZxDbDatabase db;
    ScriptedEntity<> entity;
    entity.world = {[](ZxGiSubEntityTraits& traits, auto&) { traits.setTrueColor(ZxCmEntityColor(0xC2FF0000)); },
                    script::polygon({{100, 4, 0}, {9000, 4, 0}, {9000, 12, 0}, {100, 12, 0}})};
    ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsDevice* device = kernel->createOffscreenDevice();
    constexpr int kWidth = 9100, kHeight = 16;
    device->setBackgroundColor(0xFF000000);
    device->onSize(kWidth, kHeight);
    ZxGsView* view = kernel->createView();
    device->add(view);
    view->setView({kWidth / 2., 8, 10}, {kWidth / 2., 8, 0}, {0, 1, 0}, kWidth, kHeight, ZxGsView::kParallel);
    view->add(&entity, model);
    // Counts the red pixels of row 8, the middle of the picture. The polygon covers y 4 to 12, so
    // this row runs through it.
    const auto redIn = [](const Imvo::Image& image) {
        int count = 0;
        for (int x = 0; x < image.width(); ++x)
            count += image.pixelData()[8 * image.bytesPerRow() + x * 4 + 2] == 255;
        return count;
    };
    // The second round shows that putting a picture together from parts leaves neither the view
    // nor the device cut for the next one.
    for (int i = 0; i < 2; ++i) {
        const auto inParts = view->captureImage({0, 0}, ZxGsDCRect(), true, GS::kAsIs, false);
        ASSERT_NE(inParts, nullptr);
        // One unit is one pixel here, so the polygon from 100 to 9000 gives 8900 of them, give or
        // take one at each end.
        EXPECT_NEAR(redIn(*inParts), 8900, 2);
        EXPECT_GT(redIn(*device->getSnapShot({0, 0}, ZxGsDCRect(), 0, 0)), 8000) << "as much as it draws at once";
    }
    kernel->deleteView(view);
    kernel->deleteModel(model);
    kernel->deleteDevice(device);
}
