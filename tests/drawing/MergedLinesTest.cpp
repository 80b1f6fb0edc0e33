// Small entities that follow one another are drawn as one, and are still themselves for the host.

#include "drawing/OtherWindow.h"
#include "drawing/PickFixture.h"

#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "scene/GsNode.h"
#include "scene/GsNodeRegistry.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

// Checks that neighbouring entities shown by one shared scene node still look, pick, highlight and
// follow edits as if each were drawn alone. The tests fill the database, draw, edit, draw again,
// and then compare pixels, picks or whole frames with fixed values or with a picture built anew.
// What they share is the list of entities: merging is measured against its first entry, and
// colours are expected by index, so entities must be appended in the order of their places. An
// edit has to be followed by a draw before anything is read back.
struct MergedLines : PickFixture {
    static constexpr int kLines = 9;
    static constexpr uint32_t kWhite = 0xFFFFFF;

    // The half puts the line on the centres of a pixel column. From 10.3 to 90.3 it passes the
    // centres 10.5 to 89.5, so it covers exactly 80 rows.
    static auto upright(double x) { return script::line({x + 0.5, 10.3, 0}, {x + 0.5, 90.3, 0}); }
    // Columns 10, 20 and so on up to 90 for index 8. The step of ten leaves room between
    // neighbours for picks and for shifted copies.
    static int place(int i) { return 10 + 10 * i; }
    // Appends to the list and draws once, so a test that counts draws of an entity starts from
    // one. Tests that need another window to draw first add their lines by hand.
    void addLines() {
        for (int i = 0; i < kLines; ++i)
            lines.push_back(add({}, upright(place(i))));
        draw();
    }
    // A line counts as merged when the node that shows it is the node of the first entry. A line
    // that is shared with others but in a different group therefore gives false, and so does one
    // without a node.
    bool isMerged(int i) const {
        GsNode* node = findNodeForDrawable(lines[size_t(i)]);
        return node && &node->shownBy() == findNodeForDrawable(lines[0]);
    }
    // Expects one colour for each place, with the background standing for a line that is gone or
    // hidden. Such a place must also give no hit, so a line that vanished from the picture but can
    // still be picked fails here.
    void expectLines(std::vector<uint32_t> colors) {
        for (int i = 0; i < kLines; ++i) {
            EXPECT_EQ(pixel(place(i), 50), colors[size_t(i)]) << i;
            const auto hits = entities(point(place(i), 50));
            const auto nearest = entities(point(place(i), 50, true));
            if (colors[size_t(i)] == kBackground) {
                EXPECT_TRUE(hits.empty()) << i;
                continue;
            }
            EXPECT_EQ(hits, std::vector{lines[size_t(i)]->objectId()}) << i;
            // The nearest hit and the list of all hits must agree, as no two lines come near each
            // other.
            EXPECT_EQ(nearest, hits) << i;
        }
    }
    // Selects at a point and hands back the path of drawables that leads to what was hit, in the
    // form that highlighting takes. It stays empty if nothing is hit.
    ZxArray<ZxGsDrawableLink> pathAt(int x, int y) {
        ZxArray<ZxGsDrawableLink> path;
        ZxQorSelectionRequest request;
        // The request counts rows from the top while the tests count them from the bottom. The row
        // in the middle is kSize - 1 - y, and the box reaches two pixels to each side of it.
        const int32_t rect[] = {x - 2, kSize - 3 - y, x + 2, kSize + 1 - y};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.singleHit = true;
        request.mode = kCrossing;
        request.context = &path;
        // The callback captures nothing and gets the path through the context pointer. Only hits
        // with a flag of zero are taken, and a later one would replace an earlier one.
        request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
            if (hit->flag == 0)
                *static_cast<ZxArray<ZxGsDrawableLink>*>(context) = data->drawablePath();
            return false;
        };
        EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
        return path;
    }
    // In the order of adding, which is also the order of drawing. Some tests put areas, circles or
    // texts here too.
    std::vector<Entity*> lines;
};
// Each test runs twice, with the parameter false and then true.
INSTANTIATE_TEST_SUITE_P(Threading, MergedLines, testing::Bool());

TEST_P(MergedLines, changeAndGoOneByOne) {
    addLines();
    for (int i = 0; i < kLines; ++i)
        EXPECT_TRUE(isMerged(i)) << i;
    std::vector<uint32_t> colors(kLines, kWhite);
    expectLines(colors);

    // The colour has to go in front, since it holds for what is drawn after it. From here on the
    // fifth line differs from its neighbours in the middle of the run.
    change(lines[4], [](Entity& line) { line.world.insert(line.world.begin(), trueColor(kRed)); });
    draw();
    colors[4] = kRed;
    expectLines(colors);
    // What stands before the changed line stays with the first one.
    EXPECT_TRUE(isMerged(3));

    // The first line is the one whose node shows the others, so those that remain must not vanish
    // with it. The seventh is an ordinary member of the run.
    db.erase(lines[0]->objectId());
    db.erase(lines[6]->objectId());
    draw();
    colors[0] = colors[6] = kBackground;
    expectLines(colors);

    // Moves the last line from column 90 to 95, so both the old and the new place have to be
    // looked at.
    change(lines[8], [](Entity& line) { line.world = {upright(95)}; });
    draw();
    EXPECT_EQ(pixel(place(8), 50), kBackground);
    EXPECT_EQ(pixel(95, 50), kWhite);
    EXPECT_EQ(entities(point(95, 50)), std::vector{lines[8]->objectId()});
    // These five were never edited themselves. A count of one means that their neighbours' edits
    // did not make the host draw them again.
    for (int i : {1, 2, 3, 5, 7})
        EXPECT_EQ(lines[size_t(i)]->worldDraws, 1) << i << " stays as it was";
}

/// In the ghost of what is dragged and in the picture of a single thing.
TEST_P(MergedLines, areByThemselvesOutsideOfTheirBlock) {
    addLines();
    // One is the line whose node shows the run, the other lies in the middle of it.
    for (const int i : {0, 4}) {
        ZxGsModel* ghosts = kernel->createModel(ZxGsModel::kDirect, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        Entity ghost;
        // Shifted by 5, the copy falls halfway between two columns: the line at 50 appears at 55.
        // If the whole run came along with it, the other halfway columns would be white too.
        ghost.world = {script::pushTransform(ZxGeMatrix3d::translation({5, 0, 0})), script::draw(lines[size_t(i)]),
                       script::popTransform()};
        view->add(&ghost, ghosts);
        draw();
        for (int j = 0; j < kLines; ++j)
            EXPECT_EQ(pixel(place(j) + 5, 50), i == j ? kWhite : kBackground) << j << " beside " << i;
        // The ghost lives on the stack and its model is deleted next, so the view has to let go of
        // it first.
        view->erase(&ghost);
        kernel->deleteModel(ghosts);

        OtherWindow alone(kernel, db);
        alone.view->eraseAll();
        alone.view->add(lines[size_t(i)], alone.model);
        alone.draw();
        // One upright line covers 80 pixels, so a larger count means that neighbours were drawn
        // with it. The mask drops the top byte, which is no part of the colour.
        EXPECT_EQ(std::ranges::count_if(alone.frame(), [](uint32_t p) { return (p & 0xFFFFFF) != 0; }), 80) << i;
    }
    // Drawing single lines elsewhere must not have taken the run apart in the main window.
    draw();
    expectLines(std::vector<uint32_t>(kLines, kWhite));
}

// The lines are not drawn here by the fixture's window until the end. Its picture then comes from
// the database after the erasing and serves as the measure for the other window, which had to
// follow the edit.
TEST_P(MergedLines, goInAWindowWithAModelOfItsOwn) {
    for (int i = 0; i < kLines; ++i)
        lines.push_back(add({}, upright(place(i))));
    OtherWindow other(kernel, db);
    other.draw();
    for (const int i : {3, 4})
        db.erase(lines[size_t(i)]->objectId());
    // The other window may need several draws until it is up to date. The limit turns a device
    // that never gets there into a failed check instead of an endless loop.
    for (int i = 0; i < 20 && !other.device->isValid(); ++i)
        other.draw();
    EXPECT_TRUE(other.device->isValid());
    draw();
    EXPECT_EQ(other.frame(), frame());
}

// Takes out one line and puts it back, at the start of the run, at two neighbouring places in its
// middle and at its end. Each round begins with all lines shown, since the one before restored its
// line.
TEST_P(MergedLines, makeRoomForOneThatComesBack) {
    addLines();
    for (const int i : {0, 4, 5, kLines - 1}) {
        std::vector<uint32_t> colors(kLines, kWhite);
        for (const bool isErased : {true, false}) {
            db.erase(lines[size_t(i)]->objectId(), isErased);
            draw();
            colors[size_t(i)] = isErased ? kBackground : kWhite;
            expectLines(colors);
        }
    }
}

// Two windows show one model in different looks. Edges and faces in the background colour need the
// areas one by one, while the first window must keep its picture and its picks.
TEST_P(MergedLines, stayInOneWindowWhenAnotherDrawsThemSingly) {
    // Areas of 8 units with gaps of 2 between them: 11 to 19, 21 to 29 and 31 to 39. Column 25 is
    // thus inside the second one only.
    for (int i = 0; i < 3; ++i)
        add({}, DrawingFixture::rectangle(place(i) + 1, 10, place(i) + 9, 90));
    draw();
    const std::vector<uint32_t> before = frame();
    EXPECT_EQ(pixel(place(1) + 5, 50), kWhite);

    OtherWindow other(kernel, db, model);
    Style hidden;
    hidden.setTrait(Style::kFaces, Style::kUnlitFaces);
    hidden.setTrait(Style::kFaceColors, Style::kBackgroundColor);
    hidden.setTrait(Style::kEdges, Style::kFacetEdges);
    other.view->setVisualStyle(hidden);
    other.draw();
    EXPECT_EQ(entities(point(place(1) + 5, 50)).size(), 1u);
    draw();
    EXPECT_EQ(frame(), before);
}

/// The other window is the first to follow an edit, and no longer draws the rest as one.
TEST_P(MergedLines, stayInAWindowThatFollowsAnEditLater) {
    std::vector<uint32_t> colors;
    for (int i = 0; i < kLines; ++i) {
        // Neighbours differ in colour, so a line that took over the part of another in the shared
        // mesh would show up as red in place of green.
        colors.push_back(i % 2 ? kRed : kGreen);
        lines.push_back(add({}, trueColor(colors.back()), upright(place(i))));
    }
    draw();
    OtherWindow other(kernel, db, model);
    Style hidden(Style::kRendered);
    hidden.setTrait(Style::kEdges, Style::kFacetEdges);
    hidden.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges);
    other.view->setVisualStyle(hidden);
    db.erase(lines[4]->objectId());
    colors[4] = kBackground;
    other.draw();
    draw();
    expectLines(colors);
}

// White lines and areas alternate here. When the first line goes, the line at 50 has to be shown
// without it but must still lie below the red area that was added later.
TEST_P(MergedLines, stayUnderAreasWhenTheFirstOneGoes) {
    Entity* first = add({}, upright(10));
    add({}, trueColor(kGreen), DrawingFixture::rectangle(20, 10, 30, 90));
    add({}, upright(50));
    add({}, trueColor(kRed), DrawingFixture::rectangle(40, 10, 60, 90));
    draw();
    db.erase(first->objectId());
    draw();
    EXPECT_EQ(pixel(50, 50), kRed);
}

TEST_P(MergedLines, stayInAllWindowsWhenTheOneBetweenThemGoes) {
    // The lines stand at 50.5, 3050.5 and -2949.5, so the first is the one in the middle. It can
    // share a mesh with either of the others, but those two are 6000 apart.
    for (const int x : {0, 3000, -3000}) // the last two are too far from each other for one mesh
        lines.push_back(add({}, script::line({x + 50.5, 50, 0}, {x + 50.5, 51, 0})));
    // Brings the line at -2949.5 to column 50. It is one unit long and covers row 50.
    lookAt({-3000, 0, 0});
    draw();
    OtherWindow other(kernel, db, model);
    other.draw();
    // Without the line in the middle the remaining two can no longer be held together. The other
    // window follows this first, and the fixture's window must still find its line afterwards.
    db.erase(lines[0]->objectId());
    other.draw();
    draw();
    EXPECT_EQ(pixel(50, 50), kWhite);
}

/// Upright lines on a layer, some of them in a block: dashes of 10 units, and beside each gap a mark, as only the host
/// draws it.
TEST_P(MergedLines, showTheirHiddenPartsWhereTheLookDoes) {
    // This line only gives the red one something to be merged with. It is erased later to see
    // whether the red one looks the same alone.
    Entity* first = add({}, trueColor(kGreen), upright(20));
    add({}, trueColor(kRed), upright(40));
    // The face covers the middle of the line at column 40, so that part appears only as a hidden
    // edge, in blue.
    add({}, trueColor(kRed), face(5, 40, 95, 70, 10));
    ZxGiVisualStyle style(ZxGiVisualStyle::kRendered);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges);
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    const auto hidden = [&] {
        draw();
        int count = 0;
        // Adds one for each blue row from 45 to 64. All 20 rows lie behind the face, so any gap or
        // any part drawn as visible lowers the count.
        for (int y = 45; y < 65; ++y)
            count += pixel(40, y) == kBlue;
        return count;
    };
    const int together = hidden();
    db.erase(first->objectId());
    EXPECT_EQ(together, hidden());
    // Equal counts would also come from two pictures without any hidden part, so the number itself
    // is checked as well.
    EXPECT_EQ(together, 20);
}

TEST_P(MergedLines, haveTheDashesThatTheHostCutsForTheirLayer) {
    // A dash of 10 is followed by a gap of 10, and in each gap a mark runs 3 units to the left of
    // the line. On a line from 10.3 the first gap is 20.3 to 30.3 and its mark 23.3 to 27.3, so
    // row 25 meets both.
    auto* fence = db.addLinetype(L"FENCE", {10});
    fence->addSymbol(-10, fence->objectId(), {L"", 1, {{{-7, 3}, {-3, 3}}}});
    auto* layer = db.addLayer(L"Fences");
    auto* block = db.addBlock(L"Block");
    for (int i = 0; i < 3; ++i) {
        lines.push_back(add(layer->objectId(), upright(place(i))));
        auto entity = std::make_unique<Entity>();
        // Added without a layer of its own, so inside the block it follows the layer of the
        // insert.
        entity->world = {upright(place(i) + 40)};
        db.addEntity(std::move(entity), {}, block->objectId());
    }
    add(layer->objectId(), script::draw(block));
    // The last round goes back to dashes, so the change is tested in both directions.
    for (const bool isDashed : {true, false, true}) {
        SCOPED_TRACE(isDashed);
        layer->values.linetype = isDashed ? fence->objectId() : db.continuousLinetype();
        layer->changed();
        draw();
        for (int i = 0; i < 6; ++i)
            for (const int y : {15, 25, 35, 45}) {
                // The first three lines stand at 10, 20 and 30, those of the block at 50, 60 and
                // 70. The whole division adds the missing 10 from index 3 on: 40 + 1 * 10 = 50.
                const int x = place(i) + i / 3 * 10;
                // Rows 15 and 35 lie in dashes, 25 and 45 in gaps. For 25, 25 / 10 is 2, which is
                // even.
                const bool isGap = isDashed && y / 10 % 2 == 0;
                EXPECT_EQ(pixel(x, y) != kBackground, !isGap) << i << ' ' << y;
                EXPECT_EQ(pixel(x - 3, y) != kBackground, isGap) << i << ' ' << y;
            }
        // Merging is expected only as long as the host has drawn the first line a single time.
        // After that only the picture counts.
        if (lines[0]->worldDraws == 1)
            EXPECT_TRUE(isMerged(2));
    }
}

TEST_P(MergedLines, areFoundByWindows) {
    addLines();
    const auto ids = [&](int from, int to) {
        std::vector<ZxDbObjectId> result;
        for (int i = from; i <= to; ++i)
            result.push_back(lines[size_t(i)]->objectId());
        return result;
    };
    // The order in which a window reports its finds is not under test.
    const auto sorted = [](std::vector<ZxDbObjectId> found) {
        std::ranges::sort(found);
        return found;
    };
    for (const bool whole : {false, true}) {
        // Columns 25 to 55 hold the lines at 30.5, 40.5 and 50.5. A crossing box needs only to
        // touch them, so rows 30 to 40 are enough.
        EXPECT_EQ(sorted(entities(rectangle(kCrossing, 25, 30, 55, 40, whole))), ids(2, 4)) << whole;
        EXPECT_EQ(sorted(entities(rectangle(kWindow, 25, 5, 55, 95, whole))), ids(2, 4)) << whole;
        // The box starts at row 20 but the lines at 10.3, so none is wholly inside. Testing only
        // the box of the part that is cut out would wrongly find them.
        EXPECT_TRUE(rectangle(kWindow, 25, 20, 55, 95, whole).empty()) << whole;
        EXPECT_EQ(sorted(entities(rectangle(kWindow, 1, 1, 99, 99, whole))), ids(0, kLines - 1)) << whole;
    }
}

TEST_P(MergedLines, keepTheirWidthWhenPickedWhileTheirLayerIsOff) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    auto* layer = db.addLayer(L"Thick");
    layer->values.lineWeight = 100;
    // The layer is off for the first draw and the pick, so the line gets its first picture only
    // after the layer comes on. Neither step may leave it with a width of one pixel.
    layer->setOff(true);
    add(layer->objectId(), upright(50));
    draw();
    EXPECT_TRUE(entities(point(50, 50)).empty());
    layer->setOff(false);
    draw();
    // Two columns to each side of the centre at 50 must be covered, which a thin line would not
    // do.
    EXPECT_EQ(pixel(48, 50), kWhite);
    EXPECT_EQ(pixel(52, 50), kWhite);
}

TEST_P(MergedLines, areFoundInEveryInsertOfTheirBlock) {
    auto* block = db.addBlock(L"Fence");
    for (int i = 0; i < kLines; ++i) {
        auto line = std::make_unique<Entity>();
        line->world = {script::line({place(i) + 0.5, 10.3, 0}, {place(i) + 0.5, 30.3, 0})};
        db.addEntity(std::move(line), {}, block->objectId());
    }
    // The inserts reach from 10.3 to 30.3, 40.3 to 60.3 and 70.3 to 90.3. A box from row 20
    // crosses all three but holds only the upper two, and each insert counts once, not once for
    // each of its nine lines.
    for (const double y : {0, 30, 60})
        add({}, script::pushTransform(ZxGeMatrix3d::translation({0, y, 0})), script::draw(block),
            script::popTransform());
    draw();
    // One insert reaches out of the window.
    EXPECT_EQ(rectangle(kCrossing, 1, 20, 99, 99, true).size(), 3u);
    EXPECT_EQ(rectangle(kWindow, 1, 20, 99, 99, true).size(), 2u);
}

TEST_P(MergedLines, keepTheirPlaceInTheOrder) {
    // Three that cross: what comes later covers what was there.
    add({}, script::line({10, 50.5, 0}, {90, 50.5, 0}));
    Entity* middle = add({}, script::line({50.5, 10, 0}, {50.5, 90, 0}));
    Entity* last = add({}, script::line({10, 30.5, 0}, {90, 30.5, 0}));
    draw();
    // Where two cross, the nearest is the one added later, although they lie at the same height.
    EXPECT_EQ(entities(point(50, 30, true)).front(), last->objectId());
    EXPECT_EQ(entities(point(50, 50, true)).front(), middle->objectId());
    // A changed line must keep its place between the others: over the first at row 50, and under
    // the last at row 30.
    change(middle, [](Entity& line) { line.world.insert(line.world.begin(), trueColor(kRed)); });
    draw();
    EXPECT_EQ(pixel(50, 50), kRed);
    EXPECT_EQ(pixel(50, 30), kWhite);
    // With the upper line gone, the red one below it has to appear at their crossing.
    db.erase(last->objectId());
    draw();
    EXPECT_EQ(pixel(50, 30), kRed);
}

// A line is hidden and shown again, by its layer in the first round and by erasing in the second.
// It lies between two others, so it must come back above the one at row 30 and below the one at
// row 70.
TEST_P(MergedLines, letHiddenOnesComeBackToTheirPlace) {
    auto* layer = db.addLayer(L"Hidden", ZxCmEntityColor(0xC2000000 | kRed));
    for (const bool erases : {false, true}) {
        add({}, script::line({10, 30.5, 0}, {90, 30.5, 0}));
        Entity* hidden = add(layer->objectId(), trueColor(kRed), script::line({50.5, 10, 0}, {50.5, 90, 0}));
        add({}, script::line({10, 70.5, 0}, {90, 70.5, 0}));
        const auto hide = [&](bool on) {
            if (erases)
                db.erase(hidden->objectId(), on);
            else
                db.modify<ZxDbLayerTableRecord>(layer->objectId(), [&](auto& record) { record.setOff(on); });
            draw();
        };
        // Twice, because what is remembered about the place must survive the first return.
        for (int i = 0; i < 2; ++i) {
            hide(true);
            EXPECT_EQ(pixel(50, 50), kBackground);
            hide(false);
            EXPECT_EQ(pixel(50, 50), kRed);
            EXPECT_EQ(pixel(50, 30), kRed) << erases;
            EXPECT_EQ(pixel(50, 70), kWhite) << erases;
        }
        // Takes the red line away before the next round, which expects the background at the
        // centre.
        db.erase(hidden->objectId());
    }
}

TEST_P(MergedLines, comeBackWithTheirLayerThoughAnotherViewWasThere) {
    auto* layer = db.addLayer(L"Frozen");
    add(layer->objectId(), upright(50));
    add({}, DrawingFixture::rectangle(10, 10, 20, 20));
    draw();
    const auto freeze = [&](bool on) {
        // Replaces all flags of the layer: on becomes 1, which is frozen, and off becomes 0.
        db.modify<ZxDbLayerTableRecord>(layer->objectId(), [&](auto& record) { record.values.flags = on; });
        draw();
    };
    freeze(true);
    EXPECT_EQ(pixel(50, 50), kBackground);
    // A view with a model of its own comes and goes while the layer is frozen. It must not use up
    // or clear what the first model needs to show the line again.
    ZxGsModel* other = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsView* second = kernel->createView();
    second->setViewport({0, 0, 9, 9});
    device->add(second);
    showModelSpace(db, second, other);
    draw();
    // The view leaves the device before it is deleted, and its model goes last, since the view
    // shows it.
    device->erase(second);
    kernel->deleteView(second);
    kernel->deleteModel(other);
    draw();
    freeze(false);
    EXPECT_EQ(pixel(50, 50), kWhite);
}

// Two windows share one model and three lines lie on three layers. Changing the third layer must
// refresh its own line without bringing back the first, whose layer is off.
TEST_P(MergedLines, stayHiddenInAllWindowsWhenAnotherLayerChanges) {
    ZxDbObjectId layers[3];
    for (int i = 0; i < 3; ++i) {
        layers[i] = db.addLayer(L"Layer")->objectId();
        add(layers[i], upright(place(i)));
    }
    OtherWindow other(kernel, db, model);
    const auto expectShown = [&](const std::array<bool, 3>& shown) {
        draw();
        other.draw();
        // Frames hold their rows one after another, and row 50 crosses all three lines. The top
        // byte is masked since the background is given as a plain colour.
        for (const std::vector<uint32_t>& picture : {frame(), other.frame()})
            for (int i = 0; i < 3; ++i)
                EXPECT_EQ((picture[size_t(50 * kSize + place(i))] & 0xFFFFFF) != kBackground, shown[size_t(i)]) << i;
    };
    expectShown({true, true, true});
    db.modify<ZxDbLayerTableRecord>(layers[0], [](auto& layer) { layer.setOff(true); });
    expectShown({false, true, true});
    // A half transparent line still differs from the background, so it counts as shown.
    db.modify<ZxDbLayerTableRecord>(layers[2],
                                    [](auto& layer) { layer.values.transparency = ZxCmTransparency(0x02000080); });
    expectShown({false, true, true});
}

TEST_P(MergedLines, inManyColorsLookAfterAnyEditAsInAFreshView) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    std::vector<ZxDbLayerTableRecord*> layers;
    for (const uint32_t color : {kRed, kGreen, kBlue})
        layers.push_back(
            db.addLayer((L"Layer " + std::to_wstring(color)).c_str(), ZxCmEntityColor(0xC2000000 | color)));
    // The top byte tells how to read the rest: C0 takes the colour from the layer, C1 from the
    // insert, C2 is followed by red, green and blue, and C3 by an index, here 7 for white and 2
    // for yellow.
    const ZxCmEntityColor byLayer(0xC0000000), byBlock(0xC1000000), white(0xC3000007), yellow(0xC3000002);
    auto* block = db.addBlock(L"Fence");
    // The number picks the layer by its remainder of 3, and its parity decides whether the colour
    // is a property of the entity or is set while it draws. Both ways have to follow later edits.
    const auto addLine = [&](auto step, int number, ZxCmEntityColor color, ZxDbObjectId owner) {
        auto line = std::make_unique<Entity>();
        if (number % 2) // others say it while they draw
            line->setColor(color);
        else
            line->world = {[color](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry&) { traits.setTrueColor(color); }};
        line->world.push_back(step);
        return db.addEntity(std::move(line), layers[size_t(number) % 3]->objectId(), owner);
    };
    // Upright ones that lie by turns above and below those across.
    for (int i = 0; i < kLines; ++i) {
        lines.push_back(addLine(upright(place(i)), i, i % 2 ? byLayer : i % 4 ? white : yellow, {}));
        // Each line across comes after the upright one of the same index. It covers that one and
        // those before it, and the later ones cover it.
        addLine(script::line({10.3, 20.5 + 5 * i, 0}, {89.7, 20.5 + 5 * i, 0}), i + 1, byLayer, {});
        const double x = 3 + i;
        addLine(script::line({x + 0.5, 0.5, 0}, {x + 0.5, 7.5, 0}), i, i % 2 ? byLayer : byBlock, block->objectId());
    }
    std::vector<Entity*> inserts;
    for (const double x : {0, 20, 40}) {
        inserts.push_back(add({}, script::pushTransform(ZxGeMatrix3d::translation({x, 0, 0})), script::draw(block),
                              script::popTransform()));
        inserts.back()->setColor(x == 20 ? white : yellow);
    }
    draw();
    constexpr uint32_t expected[] = {0xFFFF00, kGreen, kWhite, kRed, 0xFFFF00, kBlue, kWhite, kGreen, 0xFFFF00};
    for (int i = 0; i < kLines; ++i) {
        // Row 12 lies below the lines across and above the inserts, so only upright lines are met.
        // Index 5, for example, is odd and takes the colour of layer 5 % 3 = 2, which is blue.
        EXPECT_EQ(pixel(place(i), 12), expected[i]) << i;
        EXPECT_TRUE(isMerged(i)) << i;
    }

    // Collects the nearest entity where the upright line and the line across of one index meet,
    // such as column 10 and row 20, and then all that lies inside a window. The window is sorted
    // because only its content matters.
    const auto picked = [&] {
        std::vector<std::vector<ZxDbObjectId>> found;
        for (int i = 0; i < kLines; ++i)
            found.push_back(entities(point(place(i), 20 + 5 * i, true)));
        found.push_back(entities(rectangle(kWindow, 1, 1, 99, 99)));
        std::ranges::sort(found.back());
        return found;
    };
    const auto modify = [&](size_t layer, auto what) {
        // The edit runs long after this function has returned, so the layer number and the action
        // have to be captured by value.
        return [=, this] { db.modify<ZxDbLayerTableRecord>(layers[layer]->objectId(), what); };
    };
    // The cases build on each other and must stay in this order. For instance, the one that ends
    // with all layers off switches off only the third, since the first two are off by then.
    const struct {
        const char* name;
        std::function<void()> edit;
    } cases[] = {
        {"nothing", [] {}},
        {"colour of one", [&] { db.modify<Entity>(lines[4]->objectId(), [&](auto& e) { e.setColor(white); }); }},
        {"colour of a layer", modify(1, [](auto& e) { e.values.color = ZxCmEntityColor(0xC2FF00FF); })},
        {"layer off", modify(0, [](auto& e) { e.setOff(true); })},
        {"second layer off", modify(1, [](auto& e) { e.setOff(true); })},
        {"colour of a layer beside them", modify(2, [](auto& e) { e.values.color = ZxCmEntityColor(0xC200FFFF); })},
        {"all layers off", modify(2, [](auto& e) { e.setOff(true); })},
        {"second layer on", modify(1, [](auto& e) { e.setOff(false); })},
        {"layers on",
         [&] { modify(0, [](auto& e) { e.setOff(false); })(), modify(2, [](auto& e) { e.setOff(false); })(); }},
        {"layer excluded", [&] { view->excludeLayer(layers[0]->objectId()); }},
        {"layer included", [&] { view->includeLayer(layers[0]->objectId()); }},
        {"insert in another colour",
         [&] { db.modify<Entity>(inserts[2]->objectId(), [&](auto& e) { e.setColor(white); }); }},
        {"erased", [&] { db.erase(lines[2]->objectId()); }},
        {"back", [&] { db.erase(lines[2]->objectId(), false); }},
        {"background", [&] { device->setBackgroundColor(0xFF404040); }},
        {"layer with a weight", modify(1, [](auto& e) { e.values.lineWeight = 100; })},
        {"without it", modify(1, [](auto& e) { e.values.lineWeight = 0; })},
        {"see-through layer", modify(2, [](auto& e) { e.values.transparency = ZxCmTransparency(0x02000080); })},
    };
    // Counts over all cases, so that one broken edit does not flood the log. After ten differences
    // pixels are no longer compared, but picks still are.
    int differences = 0;
    for (const auto& [name, edit] : cases) {
        edit();
        draw();
        const auto edited = frame();
        const auto found = picked();
        // Throws away what was built, so the next draw starts from the database. That picture is
        // the measure for the one reached by edits.
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        const std::vector<uint32_t> fresh = frame();
        for (size_t i = 0; i < fresh.size() && differences < 10; ++i)
            if (fresh[i] != edited[i]) {
                ++differences;
                // Frames start with the top row, so the row is turned round to print the position
                // as the tests count it.
                ADD_FAILURE() << name << ": " << std::hex << edited[i] << " in place of " << fresh[i] << std::dec
                              << " at " << i % kSize << ", " << kSize - 1 - i / kSize;
            }
        EXPECT_EQ(picked(), found) << name;
    }
}

TEST_P(MergedLines, andOtherShapesInTurnKeepTheirOrder) {
    // Three kinds in one square: an open polyline, a circle without filling, and an area. Each
    // fits a box of the given size with its lower left corner at x and y.
    const auto shape = [](int kind, double x, double y, double size) -> decltype(Entity::world) {
        switch (kind) {
        case 0:
            return {script::polyline({{x, y, 0}, {x + size, y + size / 2, 0}, {x, y + size, 0}})};
        case 1:
            return {script::fill(kFillNever), script::circle({x + size / 2, y + size / 2, 0}, size / 2)};
        default:
            return {DrawingFixture::rectangle(x, y, x + size, y + size)};
        }
    };
    constexpr uint32_t colors[] = {kRed, kGreen, kBlue, kWhite};
    for (int i = 0; i < 36; ++i) {
        lines.push_back(add({}));
        // Six in a row at steps of 16 with a size of 10, so at first none touch. Index 14, for
        // example, is an area in column 2 and row 2, at 35.3 each way.
        lines.back()->world = shape(i % 3, i % 6 * 16 + 3.3, i / 6 * 16 + 3.3, 10);
        lines.back()->setColor(ZxCmEntityColor(0xC2000000 | colors[i % 4]));
    }
    draw();
    const auto shownBy = [&](int i) { return &findNodeForDrawable(lines[size_t(i)])->shownBy(); };
    // Index 34 is a circle and 0 a polyline: strokes are shown together whatever their form. Areas
    // make up a group of their own, though shapes of the other group lie between them in the
    // order.
    EXPECT_EQ(shownBy(34), shownBy(0)) << "a circle with the lines";
    EXPECT_EQ(shownBy(35), shownBy(2)) << "an area with its like";

    // Compares the picture after an edit with one built from nothing. The order between the two
    // groups is easy to lose here, as each is drawn from its own node.
    const auto expectOrder = [&](const char* what) {
        draw();
        const std::vector<uint32_t> edited = frame();
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        EXPECT_EQ(edited, frame()) << what;
    };
    // Each now lies on some that come before it and below others that come after it.
    for (const int i : {14, 6, 19, 35}) {
        // An area, a polyline, a circle and the very last area grow in turn to the square from
        // 20.3 to 80.3. They stay that large, so later ones also overlap earlier ones.
        change(lines[size_t(i)], [&](Entity& entity) { entity.world = shape(i % 3, 20.3, 20.3, 60); });
        expectOrder("larger");
    }
    for (const bool isErased : {true, false}) {
        db.erase(lines[14]->objectId(), isErased);
        expectOrder(isErased ? "erased" : "back");
    }
    // The last entity leaves the middle for the corner of the first. What it covered must show
    // again.
    change(lines[35], [&](Entity& entity) { entity.world = shape(2, 3.3, 3.3, 5); });
    expectOrder("smaller");
}

/// Nothing else of its kind remembers where it stood.
TEST_P(MergedLines, leaveTheOnlyAreaAmongThemInItsPlace) {
    for (const double y : {20., 40., 60., 80.}) { // the area is the third of five
        if (y == 60)
            lines.push_back(add({}, trueColor(kGreen), DrawingFixture::rectangle(70, 10, 90, 90)));
        lines.push_back(add({}, script::line({10, y + 0.5, 0}, {60, y + 0.5, 0})));
    }
    draw();
    // The last line is shown with the first although the area lies between them in the order.
    EXPECT_TRUE(isMerged(4));
    // Only the shape is replaced; the colour stands in front of it and stays. The area now crosses
    // all four lines and must cover the two before it, at rows 20 and 40, but not those at 60 and
    // 80.
    change(lines[2], [](Entity& area) { area.world.back() = DrawingFixture::rectangle(20, 10, 40, 90); });
    draw();
    for (const int y : {20, 40, 60, 80})
        EXPECT_EQ(pixel(30, y), y < 60 ? kGreen : kWhite) << y;
}

/// What is merged with other shapes can't be wide: from then on each entity is by itself.
TEST_P(MergedLines, areAllFoundByAWindowAfterTheirWeightsCount) {
    for (int i = 0; i < kLines; ++i) {
        const double x = place(i);
        lines.push_back(add({}, upright(x)));
        // Indices 1, 4 and 7 become areas, while 0, 4 and 8 get a weight. There are thus wide and
        // thin lines, and areas both with and without a weight.
        if (i % 3 == 1)
            lines.back()->world = {DrawingFixture::rectangle(x - 3, 10, x + 3, 90)};
        lines.back()->setLineWeight(i % 4 ? 0 : 100);
    }
    draw();
    // Switching the display of weights takes the groups apart. A window over everything must find
    // each of the nine exactly once before and after.
    for (const bool isOn : {false, true}) {
        GetQorInternalServicesInstance()->setLineWeightDisplay(device, isOn);
        draw();
        EXPECT_EQ(entities(PickFixture::rectangle(kWindow, 1, 1, kSize - 2, kSize - 2, true)).size(), size_t(kLines));
    }
    // Of one that has changed since then, all must lie within.
    change(lines[0], [](Entity& line) { line.world.push_back(script::line({10, 95, 0}, {20, 95, 0})); });
    draw();
    // The first entity now has a second stroke at row 95, above the window's edge at 93. Its old
    // stroke still lies inside, but that must not be enough, so eight remain.
    EXPECT_EQ(entities(PickFixture::rectangle(kWindow, 1, 1, kSize - 2, 93, true)).size(), size_t(kLines) - 1);
}

TEST_P(MergedLines, andOtherShapesShowAtOnceAmongWideLines) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    for (int i = 0; i < 5; ++i) { // two areas, a thin line, an area, and a wide line
        const double x = place(i);
        lines.push_back(add({}, upright(x)));
        if (i != 2 && i != 4)
            lines.back()->world = {DrawingFixture::rectangle(x - 3, 10, x + 3, 90)};
        lines.back()->setLineWeight(i == 4 ? 100 : 0);
    }
    // A single draw has to show everything, since regrouping around the wide line must not leave a
    // shape for the next frame.
    draw();
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(pixel(place(i), 50), kWhite) << i;
}

TEST_P(MergedLines, inSlopesLeaveTheOthersInTheirPlane) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    // The same scene at two heights of the screen, first with thin lines and then with wide ones.
    for (const int y : {20, 70}) {
        add({}, trueColor(kBlue), half, DrawingFixture::rectangle(65, y - 5, 85, y + 5));
        // The first line is flat, the second rises from 0 to 1 and so leaves the plane. Merged
        // with it, the flat one must still be ordered by its place in the drawing, not by depth.
        for (const double height : {0, 1})
            add({}, script::line({10, y + 15 * height + 0.5, 0}, {90, y + 15 * height + 0.5, height}))
                ->setLineWeight(y == 20 ? 0 : 100);
        // Added after the lines, so it covers the flat one between columns 40 and 60, while at 20
        // and 75 that line stays free.
        const Entity* area = add({}, trueColor(kRed), DrawingFixture::rectangle(40, y - 10, 60, y + 10));
        draw();
        EXPECT_EQ(pixel(20, y), kWhite) << y;
        EXPECT_EQ(pixel(50, y), kRed) << y;
        EXPECT_EQ(pixel(75, y), kWhite) << y << ": over what is seen through";
        EXPECT_EQ(entities(point(50, y, true)).front(), area->objectId()) << y;
    }
}

TEST_P(MergedLines, lieInThePlaneOfTheWallAroundThem) {
    // Lies in the plane of the wall, at a height between its lower edge at 20 and its upper edge
    // at 80. Depth alone can't tell which of them is in front.
    const auto line = [&](double y) { return add({}, script::line({10, y, 50.2}, {90, y, 50.2})); };
    const auto wall = [&](double y) {
        return add({}, trueColor(kRed), script::fill(kFillAlways),
                   script::polygon({{10, y, 20}, {90, y, 20}, {90, y, 80}, {10, y, 80}}));
    };
    for (const bool isCovered : {false, true}) {
        const double y = isCovered ? 0 : 100;
        // Whichever is added first lies below: in the first round the wall, in the second the
        // line.
        isCovered ? line(y) : wall(y);
        const Entity* last = isCovered ? wall(y) : line(y);
        for (const ZxGeVector3d& way : {ZxGeVector3d(0, -300, 0), {-200, -200, 150}, {100, -100, 300}}) {
            view->setView(ZxGePoint3d(50, y, 50) + way, {50, y, 50}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
            draw();
            int seen = 0; // of the columns
            // Seen at an angle, the line does not stay in one row. Each of the 20 columns
            // therefore counts as soon as one of its rows from 35 to 64 is white: all must count
            // when the line lies on top, and none when it is covered.
            for (int x = 40; x < 60; ++x) {
                bool isSeen = false;
                for (int row = 35; row < 65; ++row)
                    isSeen = isSeen || pixel(x, row) == kWhite;
                seen += isSeen;
            }
            EXPECT_EQ(seen, isCovered ? 0 : 20) << way.x;
            EXPECT_EQ(entities(point(50, 50, true)).at(0), last->objectId()) << way.x;
        }
    }
}

TEST_P(MergedLines, alongTheFootOfAWallLookAsEachAlone) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    // A floor lies before one of the walls.
    add({}, trueColor(kGreen), script::fill(kFillAlways), DrawingFixture::rectangle(0, 0, 100, 30));
    for (const double y : {30, 80})
        add({}, trueColor(kRed), script::fill(kFillAlways),
            script::polygon({{0, y, 0}, {100, y, 0}, {100, y, 30}, {0, y, 30}}));
    add({}, script::line({0, -5, 0}, {5, -5, 0}))->setLineWeight(100); // nothing wide is merged with areas
    for (const double y : {30, 80})
        for (const double x : {5, 30, 55, 80}) {
            lines.push_back(add({}, script::line({x, y, 0}, {x + 15, y, 0})));
            // In each row the lines at 5 and 30 are thin, those at 55 and 80 wide.
            lines.back()->setLineWeight(x > 50 ? 100 : 0);
        }
    view->setView({30, -250, 200}, {50, 50, 0}, {0, 0, 1}, 110, 110, ZxGsView::kParallel);
    draw();
    // The comparison says something only if the lines are merged now and separate afterwards, so
    // the test stops if either does not hold.
    ASSERT_TRUE(isMerged(7));
    const std::vector<uint32_t> merged = frame();
    const auto whites = std::ranges::count_if(merged, [](uint32_t word) { return (word & 0xFFFFFF) == kWhite; });
    for (Entity* line : lines)
        change(line, [](Entity& entity) { entity.world.push_back(script::marker(3)); });
    draw();
    ASSERT_FALSE(isMerged(7));
    EXPECT_EQ(frame(), merged);
    // Makes sure that the two equal pictures do show lines and not just walls.
    EXPECT_GT(whites, 200);
}

TEST_P(MergedLines, nearASlopeKeepTheirOrderOverWhatIsSeenThrough) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    // This area rises from 0 to 5 and is there only to bring a slope into the scene, away from the
    // rows that are checked.
    add({}, script::fill(kFillAlways), script::polygon({{0, 0, 0}, {100, 0, 0}, {100, 10, 5}, {0, 10, 5}}));
    add({}, trueColor(kGreen), half, DrawingFixture::rectangle(0, 40, 100, 60));
    for (int i = 0; i < kLines; ++i) {
        const double x = place(i) + 0.5;
        // Circles of radius 15 at even places and long lines at odd ones, all through row 50. They
        // overlap, so each pixel tells which came last.
        lines.push_back(i % 2 == 0 ? add({}, trueColor(kBlue), script::fill(kFillNever), script::circle({x, 50, 0}, 15))
                                   : add({}, trueColor(kRed), script::line({x - 40, 50, 0}, {x + 40, 50, 0})));
        lines.back()->setLineWeight(50);
    }
    draw();
    EXPECT_TRUE(isMerged(kLines - 1));
    for (const int x : {25, 45, 65, 85}) // where circles cross later lines, and the last one earlier ones
        EXPECT_EQ(pixel(x, 50), kRed) << x;
    // The last circle has its centre at 90.5 and meets the row at 75.5. Nothing follows it, so it
    // shows over all lines. The first one meets the row at 25.5, where later lines cover it.
    EXPECT_EQ(pixel(75, 50), kBlue);
}

// A wide line runs along the foot of a wall that is on a layer of its own. However the wall is
// hidden, the line must look as it does once the wall is erased.
TEST_P(MergedLines, dontLieOnAWallThatIsHidden) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    ZxDbLayerTableRecord* const layer = db.addLayer(L"Walls");
    Entity* const wall = add({}, trueColor(kRed), script::fill(kFillAlways),
                             script::polygon({{0, 50, 0}, {100, 50, 0}, {100, 50, 30}, {0, 50, 30}}));
    change(wall, [&](Entity& entity) { entity.setLayerId(layer->objectId()); });
    add({}, trueColor(kGreen), script::fill(kFillAlways), DrawingFixture::rectangle(0, 0, 100, 100, -1));
    add({}, script::line({10, 50, 0}, {90, 50, 0}))->setLineWeight(200);
    view->setView({30, -250, 200}, {50, 50, 0}, {0, 0, 1}, 110, 110, ZxGsView::kParallel);
    const auto shown = [&] {
        draw();
        return frame();
    };
    // Draws once with the wall visible, so that the line has been fitted to it before the wall is
    // hidden.
    shown();
    layer->setOff(true);
    const std::vector<uint32_t> off = shown();
    // Undoes one way of hiding before the next is tried, so that each has to work by itself.
    layer->setOff(false);
    layer->setFrozen(true);
    const std::vector<uint32_t> frozen = shown();
    layer->setFrozen(false);
    view->excludeLayer(layer->objectId());
    const std::vector<uint32_t> excluded = shown();
    db.erase(wall->objectId());
    const std::vector<uint32_t> without = shown();
    EXPECT_EQ(off, without);
    EXPECT_EQ(frozen, without);
    EXPECT_EQ(excluded, without);
}

TEST_P(MergedLines, andAreasOfOneSlopeCoverEachOther) {
    constexpr uint32_t colors[] = {kRed, kGreen, kBlue};
    // The height is x * rise + (y - 10) / 4, so slabs with the same rise lie in one plane wherever
    // they start. They are 30 wide at steps of 15, so neighbours overlap by half.
    const auto slab = [](double x, double rise) {
        return script::polygon({{x, 10, x * rise},
                                {x + 30, 10, (x + 30) * rise},
                                {x + 30, 90, (x + 30) * rise + 20},
                                {x, 90, x * rise + 20}});
    };
    for (int i = 0; i < 4; ++i)
        lines.push_back(
            add({}, trueColor(colors[i % 3]), script::fill(kFillAlways), slab(10 + 15 * i, i < 3 ? 0.3 : 0.4)));
    draw();
    EXPECT_TRUE(isMerged(2));
    EXPECT_FALSE(isMerged(3)) << "in another plane";
    // Looks straight down and then from the side, where rounding of depths in the common plane
    // would let a lower slab through.
    for (const double aside : {0.0, 60.0}) {
        view->setView({50 + aside, 50 - aside, 120}, {50, 50, 20}, {0, 1, 0}, 100, 100, ZxGsView::kPerspective);
        draw();
        const std::vector<uint32_t> merged = frame();
        // Drawing the middle slab anew must keep it over the first and under the third.
        change(lines[1], [](Entity& entity) { entity.world.push_back(script::marker(3)); });
        draw();
        EXPECT_EQ(frame(), merged) << aside;
    }
}

TEST_P(MergedLines, stayRoundFromNear) {
    for (int i = 0; i < 3; ++i)
        add({}, script::fill(kFillNever), script::circle({30.0 + 20 * i, 50, 0}, 20));
    draw();
    for (const double size : {1.0, 0.01}) {
        // A point on the middle circle at an angle of 1.1, which is no likely corner if the circle
        // is drawn with straight pieces. The name hides the fixture's function of the same name.
        const ZxGePoint3d place(50 + 20 * std::cos(1.1), 50 + 20 * std::sin(1.1), 0);
        // The radius points up on the screen, so the circle crosses the view level through its
        // middle. In a view 1 wide it falls by 0.5 * 0.5 / 40, about 0.006, towards the edges,
        // which is why one row to each side is allowed.
        view->setView(place + ZxGeVector3d(0, 0, 100), place, {std::cos(1.1), std::sin(1.1), 0}, size, size,
                      ZxGsView::kParallel);
        draw();
        for (const int x : {5, 50, 95})
            EXPECT_TRUE(pixel(x, 49) != kBackground || pixel(x, 50) != kBackground || pixel(x, 51) != kBackground)
                << size << ", " << x;
        // The other circles pass close by, but even in the larger view they are outside the reach
        // of the pick.
        EXPECT_EQ(entities(point(50, 50)).size(), 1u);
    }
}

TEST_P(MergedLines, withDashesAndWidthsKeepTheirColors) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {20, -20})->objectId();
    auto* layer = db.addLayer(L"See-through");
    layer->values.transparency = ZxCmTransparency(0x02000080);
    const auto addLine = [&](uint32_t color, ZxGePoint3d from, ZxGePoint3d to) {
        Entity* line = add(layer->objectId(), script::line(from, to));
        line->setColor(ZxCmEntityColor(0xC2000000 | color));
        line->setLinetypeId(dashes);
        line->setLineWeight(50);
        lines.push_back(line);
    };
    // Each dash and each gap is 20 long. An upright line from 10 is drawn up to 30 and is empty up
    // to 50, so row 40 shows the background.
    addLine(kRed, {10, 10, 0}, {10, 90, 0});
    addLine(kGreen, {30, 10, 0}, {30, 90, 0});
    addLine(kGreen, {20, 20, 0}, {40, 20, 0});
    draw();
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(isMerged(i)) << i;
    const uint32_t red = pixel(11, 15), green = pixel(31, 12), twice = pixel(30, 20);
    // Half of 255 is about 128. A higher value would mean that the wide line covers some pixels
    // twice.
    EXPECT_NEAR(red >> 16, 128, 3);
    EXPECT_EQ(red & 0xFFFF, 0u);
    // Moved down by one byte, the red value becomes the same amount of green, so both colours have
    // the same strength.
    EXPECT_EQ(green, red >> 8);
    EXPECT_EQ(pixel(10, 40), kBackground);
    // Two half transparent greens lie on each other here: 255 * (1 - 0.5 * 0.5) is about 191.
    EXPECT_NEAR(twice >> 8, 192, 3) << "another line on top";
}

TEST_P(MergedLines, holdTheStrokesOfTextsWhole) {
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {6, -6})->objectId();
    auto* layer = db.addLayer(L"See-through", ZxCmEntityColor(0xC2000000 | kRed));
    layer->values.transparency = ZxCmTransparency(0x02000080);
    layer->values.linetype = dashes;
    const auto write = [](auto&, auto& geometry) {
        ZxGiTextStyle style;
        style.setTextSize(60);
        geometry.text({20.3, 20.3, 0}, ZxGeVector3d::kZAxis, {1, 0, 0}, L"H", -1, false, style);
    };
    // The text lies between two dashed lines on the same layer. It is merged with them but must
    // not take over their dashes.
    lines = {add(layer->objectId(), upright(5)), add(layer->objectId(), write), add(layer->objectId(), upright(90))};
    draw();
    EXPECT_TRUE(isMerged(1));
    EXPECT_TRUE(isMerged(2));
    // The line starts at 10.3 with a dash of 6, so its first gap runs from 16.3 to 22.3.
    EXPECT_EQ(pixel(5, 19), kBackground) << "a gap";
    std::set<uint32_t> seen; // neither gaps nor doubled pixels where strokes meet
    for (int y = 24; y < 76; ++y)
        seen.insert(pixel(20, y));
    // The column follows the left stem of the letter, past the place where the crossbar joins it.
    // One single value means no gap and no spot that was blended twice.
    EXPECT_EQ(seen.size(), 1u);
    EXPECT_NEAR(*seen.begin() >> 16, 128, 3);
    EXPECT_EQ(entities(point(20, 60)), std::vector{lines[1]->objectId()});
}

TEST_P(MergedLines, ofOneEntityCanBePacked) {
    // The host asks for it with a flag for drawing.
    Entity* entity = add({}, [](ZxGiSubEntityTraits& traits, auto& geometry) {
        traits.setDrawFlags(2);
        for (int i = 0; i < 40; ++i) {
            // Strokes at every second row, from 10.5 to 10.5 + 2 * 39 = 88.5. The checks take the
            // first, the last and one in the middle, which must all belong to the one entity.
            const ZxGePoint3d ends[] = {{10, 10.5 + 2 * i, 0}, {90, 10.5 + 2 * i, 0}};
            geometry.polylineWithNormal(2, ends, nullptr, -1);
        }
    });
    draw();
    EXPECT_EQ(pixel(50, 10), kWhite);
    EXPECT_EQ(pixel(50, 88), kWhite);
    EXPECT_EQ(entities(point(50, 50)), std::vector{entity->objectId()});
}

TEST_P(MergedLines, arePointsAsWell) {
    constexpr uint32_t colors[] = {kRed, kGreen, kBlue};
    ZxDbLayerTableRecord* layers[] = {db.addLayer(L"Surveyed"), db.addLayer(L"Checked")};
    const auto dots = [](int i) {
        // The column is kept by value, because the closure stays in the entity and runs at each
        // later draw.
        return [x = place(i) + 0.5](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
            const ZxGePoint3d points[] = {{x, 50.5, x / 7}, {x, 60.5, 3}}; // each at a height of its own
            const int64_t markers[] = {5, 6};
            geometry.polypoint(2, points, nullptr, markers);
        };
    };
    for (int i = 0; i < kLines; ++i) {
        lines.push_back(add(layers[i % 2]->objectId(), dots(i)));
        lines.back()->setColor(ZxCmEntityColor(0xC2000000 | colors[i % 3]));
    }
    draw();
    std::vector<uint32_t> expected;
    for (int i = 0; i < kLines; ++i) {
        EXPECT_TRUE(isMerged(i)) << i;
        expected.push_back(colors[i % 3]);
    }
    // The lower point of each entity is in row 50, where lines are expected as well.
    expectLines(expected);
    const std::vector<ZxDbObjectId> third{lines[2]->objectId()};
    for (const bool whole : {false, true}) {
        // The window holds both points of the third entity, at rows 50.5 and 60.5. The crossing
        // box below starts at 55 and touches only the upper one, which is enough for it.
        EXPECT_EQ(entities(rectangle(kWindow, 25, 45, 35, 65, whole)), third) << whole;
        EXPECT_EQ(entities(rectangle(kCrossing, 25, 55, 35, 65, whole)), third) << whole;
    }
    EXPECT_TRUE(rectangle(kWindow, 25, 55, 35, 65, true).empty()) << "the other point lies outside";

    // Checks the places against the expected colours, and then the whole picture against one built
    // anew. The expected colours must be updated before the call.
    const auto expect = [&](const char* what) {
        draw();
        expectLines(expected);
        const std::vector<uint32_t> edited = frame();
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        EXPECT_EQ(edited, frame()) << what;
    };
    db.modify<ZxDbLayerTableRecord>(layers[1]->objectId(), [](auto& layer) { layer.setOff(true); });
    // Odd places lie on the second layer.
    for (int i = 1; i < kLines; i += 2)
        expected[size_t(i)] = kBackground;
    expect("a layer off");
    db.erase(lines[0]->objectId());
    expected[0] = kBackground;
    expect("erased");
    change(lines[4], [&](Entity& entity) { entity.setColor(ZxCmEntityColor(0xC2000000 | kWhite)); });
    expected[4] = kWhite;
    expect("in another colour");
}

TEST_P(MergedLines, areHighlightedOneByOne) {
    auto* highlights = static_cast<ZxQorIntModel*>(
        kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 1, view);
    view->add(root, highlights);
    addLines();
    const std::vector<uint32_t> plain = frame();
    // Gives the indices of the lines whose surroundings differ from the plain picture. Four
    // columns to each side allow for a broad highlight without reaching the range of the next
    // line, as 14 is followed by 16.
    const auto changedColumns = [&] {
        const std::vector<uint32_t> now = frame();
        std::vector<int> changed;
        for (int i = 0; i < kLines; ++i)
            for (int x = place(i) - 4; x <= place(i) + 4; ++x)
                if (now[size_t(50 * kSize + x)] != plain[size_t(50 * kSize + x)]) {
                    changed.push_back(i);
                    break;
                }
        return changed;
    };
    // The first line is the one whose node shows the run, and the fourth is a part of it.
    // Highlighting either must not light up the rest.
    const auto first = pathAt(place(0), 50), fourth = pathAt(place(3), 50);
    for (const auto& path : {first, fourth})
        highlights->highlightPath(path, 0, GS::HighlightStyle(6), view, false, false);
    draw();
    EXPECT_EQ(changedColumns(), (std::vector{0, 3}));
    // The one before goes its own way; the highlight finds its line again.
    change(lines[2], [](Entity&) {});
    draw();
    EXPECT_EQ(changedColumns(), (std::vector{0, 3}));
    highlights->unhighlightPath(first, 0, view);
    highlights->unhighlightPath(fourth, 0, view);
    draw();
    EXPECT_EQ(frame(), plain);
    // The drawable leaves the view before it is destroyed, and the model that made it goes last.
    view->erase(root);
    highlights->destroyHighlightDrawable(root);
    kernel->deleteModel(highlights);
}

TEST_P(MergedLines, areHighlightedInOneInsertOnly) {
    auto* block = db.addBlock(L"Fence");
    for (int i = 0; i < kLines; ++i) {
        auto line = std::make_unique<Entity>();
        line->world = {script::line({place(i) + 0.5, 10.3, 0}, {place(i) + 0.5, 40.3, 0})};
        lines.push_back(db.addEntity(std::move(line), {}, block->objectId()));
    }
    add({}, script::draw(block));
    // The other one is mirrored, so that the lines stand in reverse.
    add({}, script::pushTransform(ZxGeMatrix3d::translation({101, 50, 0}) * ZxGeMatrix3d::scaling(-1, 1, 1)),
        script::draw(block), script::popTransform());
    auto* highlights = static_cast<ZxQorIntModel*>(
        kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 1, view);
    view->add(root, highlights);
    draw();
    const std::vector<uint32_t> plain = frame();
    const auto changed = [&] {
        const std::vector<uint32_t> now = frame();
        std::set<std::pair<int, bool>> places; // column, upper insert
        for (int i = 0; i < kLines; ++i)
            for (const int y : {25, 75})
                for (int x = place(i) - 4; x <= place(i) + 4; ++x) {
                    // Frames begin with the top row, so the row counted from below is turned
                    // round.
                    const size_t at = size_t((kSize - 1 - y) * kSize + x);
                    if (now[at] != plain[at])
                        places.emplace(i, y > 50);
                }
        return places;
    };
    using Places = std::set<std::pair<int, bool>>;
    const auto upper = pathAt(place(2), 75), lower = pathAt(place(4), 25);
    highlights->highlightPath(upper, 0, GS::HighlightStyle(6), view, false, false);
    draw();
    // Only this insert may change. The same line in the lower one, at column 70, stays plain.
    EXPECT_EQ(changed(), (Places{{2, true}}));
    highlights->highlightPath(lower, 0, GS::HighlightStyle(6), view, false, false);
    draw();
    EXPECT_EQ(changed(), (Places{{2, true}, {4, false}}));
    change(lines[5], [](Entity&) {});
    draw();
    EXPECT_EQ(changed(), (Places{{2, true}, {4, false}}));
    highlights->unhighlightPath(upper, 0, view);
    highlights->unhighlightPath(lower, 0, view);
    draw();
    EXPECT_EQ(frame(), plain);
    view->erase(root);
    highlights->destroyHighlightDrawable(root);
    kernel->deleteModel(highlights);
}

} // namespace
