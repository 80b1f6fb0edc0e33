/*
 * Renders small scripted scenes through the shared fixture and checks single pixels of the result,
 * covering colours, line patterns, transparency, depth, clipping and incremental updates. Each
 * test puts entities into the database, calls draw(), and only then reads pixel() or frame(), so a
 * change to an entity, layer, view or device needs another draw() before it can be checked. Sample
 * points lie well inside or outside the shapes, so edge pixels don't decide a result. Entities
 * stay reachable by pointer after add(), which lets a test alter or erase them between frames.
 */
#include "drawing/OtherWindow.h"

#include <cmath>

using Picture = DrawingFixture;

// Four rectangles get their colour by different routes: a true colour, a palette index, index 256
// that takes the layer's colour, and index 0 inside a block that takes the colour of the entity
// drawing it. The last two checks sample just beside and above the first rectangle, so a shape
// that spills over its bounds fails too.
TEST_P(Picture, colorsComeFromEntityLayerAndBlock) {
    auto* layer = db.addLayer(L"Blue", ZxCmEntityColor(0xC20000FF));
    add({}, trueColor(kRed), rectangle(10, 10, 20, 20));
    add({}, script::color(3), rectangle(30, 10, 40, 20));
    add(layer->objectId(), script::color(256), rectangle(50, 10, 60, 20));
    // A block whose content is by block takes the colour of the entity that draws it.
    auto* block = db.addBlock(L"Block");
    auto content = std::make_unique<Entity>();
    content->world = {script::color(0), rectangle(70, 10, 80, 20)};
    db.addEntity(std::move(content), {}, block->objectId());
    add({}, trueColor(kGreen), script::draw(block));
    draw();
    EXPECT_EQ(pixel(15, 15), kRed);
    EXPECT_EQ(pixel(35, 15), kGreen);
    EXPECT_EQ(pixel(55, 15), kBlue);
    EXPECT_EQ(pixel(75, 15), kGreen);
    EXPECT_EQ(pixel(25, 15), kBackground);
    EXPECT_EQ(pixel(15, 25), kBackground);
}

TEST_P(Picture, contrastingAndFadedColorsFollowTheBackground) {
    Spanlet::global()->config()->fadeFactor = 0.5;
    auto* faded = db.addLayer(L"Faded", ZxCmEntityColor(0xC20000FF));
    faded->values.flags |= ZxDbLayerTableRecord::kFaded;
    add({}, script::color(7), rectangle(10, 10, 20, 20));
    add(faded->objectId(), script::color(7), rectangle(30, 10, 40, 20));
    add(faded->objectId(), trueColor(kRed), rectangle(50, 10, 60, 20));
    add(faded->objectId(), script::color(256), rectangle(70, 10, 80, 20));
    // Faces all in colour 7 as the style wants it.
    ZxGiVisualStyle style(2);
    // The unstyled pass has to come first, because the style object is altered in place and keeps
    // its traits afterwards.
    for (bool styled : {false, true}) {
        if (styled) {
            style.setTrait(Style::kFaces, Style::kUnlitFaces);
            style.setTrait(Style::kFaceColors, Style::kOneColor);
            ZxCmColor seven;
            seven.setColorIndex(7);
            style.setTrait(Style::kFaceColor, seven);
        }
        view->setVisualStyle(style);
        for (uint32_t background : {0x000000u, 0xFFFFFFu}) {
            device->setBackgroundColor(0xFF000000 | background);
            draw();
            // Only the rectangle at x 15 is off the faded layer, so it keeps its full colour; the
            // others are averaged with the background. Red on white gives (255 + 255) / 2 = 255 in
            // the red channel and (0 + 255) / 2 = 127.5 in the other two, and the tolerance of 2
            // absorbs the rounding.
            const auto expect = [&](int x, uint32_t color) {
                for (int shift : {0, 8, 16})
                    EXPECT_NEAR(double(pixel(x, 15) >> shift & 255),
                                x == 15 ? color >> shift & 255 : ((color >> shift & 255) + (background & 255)) / 2.0, 2)
                        << x << " on " << background << ", styled " << styled;
            };
            // Colour 7 is drawn as the inverse of the background: white on black, black on white.
            const uint32_t contrast = background ^ 0xFFFFFF;
            expect(15, contrast);
            expect(35, contrast);
            expect(55, styled ? contrast : kRed);
            expect(75, styled ? contrast : kBlue);
        }
    }
    // The configuration is global and outlasts this test, so the factor is set back for the tests
    // that follow. A failed EXPECT doesn't return, so this line is still reached.
    Spanlet::global()->config()->fadeFactor = 1.0;
}

// Index 5 arrives by four routes: on a filled shape, inside a block, through a layer and on a
// line. All of them must follow a palette that is replaced after the first frame.
TEST_P(Picture, indexedColorsFollowThePaletteOfTheirDevice) {
    auto* layer = db.addLayer(L"Indexed", ZxCmEntityColor(0xC3000005));
    auto* block = db.addBlock(L"Block");
    auto content = std::make_unique<Entity>();
    content->world = {script::color(5), rectangle(30, 10, 40, 20)};
    db.addEntity(std::move(content), {}, block->objectId());
    add({}, script::color(5), rectangle(10, 10, 20, 20));
    add({}, script::draw(block));
    add(layer->objectId(), script::color(256), rectangle(50, 10, 60, 20));
    add({}, script::color(5), script::line({70, 15.5, 0}, {80, 15.5, 0}));
    const auto expect = [&](uint32_t color, const char* when) {
        draw();
        for (int x : {15, 35, 55, 75})
            EXPECT_EQ(pixel(x, 15), color) << x << " " << when;
    };
    expect(kBlue, "at first");
    std::array<uint32_t, 256> palette;
    palette.fill(0xFF000000 | kGreen);
    device->setLogicalPalette(palette.data(), int32_t(palette.size()));
    expect(kGreen, "with another palette");

    // The same model in a window of its own colours.
    OtherWindow other(kernel, db, model);
    // The array is refilled for the second device, so the final green check also fails if the
    // first device still takes its colours from this array.
    palette.fill(0xFF000000 | kRed);
    other.device->setLogicalPalette(palette.data(), int32_t(palette.size()));
    other.draw();
    // Frame rows run from top to bottom while y counts upwards, hence row kSize - 1 - 15 for y 15.
    // The mask drops the top byte before comparing.
    for (int x : {15, 35, 55, 75})
        EXPECT_EQ(other.frame()[size_t(kSize - 1 - 15) * kSize + x] & 0xFFFFFF, kRed) << x;
    expect(kGreen, "beside another window");
}

TEST_P(Picture, patternsStandInForLinetypes) {
    Entity* entity = add({}, trueColor(kRed), script::line({10, 50.5, 0}, {90, 50.5, 0}));
    for (uint32_t code : {0, 6}) { // continuous, long dashes
        // The inner lambda is stored in the entity and outlives this iteration, so it holds its
        // own copy of the code.
        change(entity,
               [=](Entity& e) { e.attributes = {[=](ZxGiDrawableTraits& traits) { traits.setLinePattern(code); }}; });
        draw();
        int shown = 0;
        for (int x = 12; x < 88; ++x)
            shown += pixel(x, 50) == kRed;
        // x from 12 to 87 makes 76 pixels, clear of the line's ends. A continuous line must fill
        // all of them, a dashed one must leave gaps yet still cover more than 50.
        EXPECT_EQ(shown == 76, code == 0) << shown;
        EXPECT_GT(shown, 50);
    }
}

// A coordinate of 50.5 is the middle of pixel row 50, so the line must fill that row alone and
// leave rows 49 and 51 untouched.
TEST_P(Picture, linesLieOnTheirPixels) {
    add({}, trueColor(kRed), script::line({10, 50.5, 0}, {90, 50.5, 0}));
    add({}, trueColor(kGreen), script::line({20.5, 10, 0}, {20.5, 90, 0}));
    draw();
    for (int x : {12, 40, 88})
        EXPECT_EQ(pixel(x, 50), kRed) << x;
    EXPECT_EQ(pixel(20, 30), kGreen);
    for (int y : {49, 51})
        EXPECT_EQ(pixel(60, y), kBackground) << y;
    EXPECT_EQ(pixel(5, 50), kBackground);
}

TEST_P(Picture, transparencyLetsThroughWhatLiesBelow) {
    add({}, trueColor(kRed), rectangle(10, 10, 50, 50));
    add(
        {}, trueColor(kGreen),
        [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); },
        rectangle(30, 30, 70, 70, 1));
    draw();
    EXPECT_EQ(pixel(20, 20), kRed);
    const uint32_t mixed = pixel(40, 40);
    // Green at 128 of 255 leaves 127 of the red below. Over the bare background the green channel
    // is again about 128.
    EXPECT_NEAR(double(mixed >> 16 & 0xFF), 127, 3);
    EXPECT_NEAR(double(mixed >> 8 & 0xFF), 128, 3);
    EXPECT_NEAR(double(pixel(60, 60) >> 8 & 0xFF), 128, 3);
}

TEST_P(Picture, changesShowInTheNextFrameAndCostNothingElse) {
    auto* layer = db.addLayer(L"Layer", ZxCmEntityColor(0xC2FF0000));
    Entity* still = add({}, trueColor(kBlue), rectangle(10, 10, 20, 20));
    Entity* other = add({}, trueColor(kGreen), rectangle(30, 10, 40, 20));
    Entity* byLayer = add(layer->objectId(), script::color(256), rectangle(50, 10, 60, 20));
    draw();
    EXPECT_EQ(pixel(55, 15), kRed);
    // Taken after the first frame, so any later increase means the untouched entity was drawn
    // anew.
    const int before = still->worldDraws;

    change(other, [](Entity& e) { e.world = {trueColor(kGreen), rectangle(30, 50, 40, 60)}; });
    draw();
    EXPECT_EQ(pixel(35, 15), kBackground);
    EXPECT_EQ(pixel(35, 55), kGreen);
    change(other, [](Entity& e) { e.world = {trueColor(kRed), rectangle(30, 50, 40, 60)}; });
    draw();
    EXPECT_EQ(pixel(35, 55), kRed);
    db.erase(other->objectId());
    draw();
    EXPECT_EQ(pixel(35, 55), kBackground);

    // Recolouring the layer or switching it off and on must alter the picture without calling the
    // entity's own drawing code again.
    const int drawn = byLayer->worldDraws;
    layer->setColor(ZxCmEntityColor(0xC200FF00));
    draw();
    EXPECT_EQ(pixel(55, 15), kGreen);
    layer->setOff(true);
    draw();
    EXPECT_EQ(pixel(55, 15), kBackground);
    layer->setOff(false);
    draw();
    EXPECT_EQ(pixel(55, 15), kGreen);
    EXPECT_EQ(byLayer->worldDraws, drawn);

    // The blue pixel shows that the count stayed the same while the entity was still visible.
    EXPECT_EQ(pixel(15, 15), kBlue);
    EXPECT_EQ(still->worldDraws, before);
}

TEST_P(Picture, nearerFacesHideFartherOnes) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    // The nearer red face is added first, so mere painting order would put green on top at (45,
    // 45), where the two overlap.
    add({}, trueColor(kRed), face(10, 10, 60, 60, 5));
    add({}, trueColor(kGreen), face(30, 30, 90, 90, 1));
    draw();
    // Compares channels instead of exact colours, so shading may change the brightness without
    // failing the test.
    const auto strongest = [this](int x, int y) {
        const uint32_t c = pixel(x, y);
        return (c >> 16 & 0xFF) > (c >> 8 & 0xFF) ? 'r' : (c >> 8 & 0xFF) > 0 ? 'g' : '-';
    };
    EXPECT_EQ(strongest(20, 20), 'r');
    EXPECT_EQ(strongest(45, 45), 'r');
    EXPECT_EQ(strongest(75, 75), 'g');
    EXPECT_EQ(strongest(95, 95), '-');
}

TEST_P(Picture, frontAndBackClippingCut) {
    add({}, trueColor(kRed), face(10, 10, 20, 20, 20));
    add({}, trueColor(kGreen), face(30, 10, 40, 20, 0));
    add({}, trueColor(kBlue), face(50, 10, 60, 20, -20));
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto wide = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(200); };
    // Height along the line is x - 50, so the planes at 10 and -10 cut it at x 60 and 40. x 30
    // lies at -20, behind the back plane, and x 70 at 20, beyond the front one. Sampling at y 52
    // also proves that the line has width.
    add({}, trueColor(kGreen), wide,
        script::polyline({{10, 50, -40}, {90, 50, 40}})); // from 40 to 60 between the planes
    view->setFrontClipOn(true);
    view->setFrontClipDistance(10);
    view->setBackClipOn(true);
    view->setBackClipDistance(-10);
    draw();
    EXPECT_EQ(pixel(15, 15), kBackground);
    EXPECT_NE(pixel(35, 15), kBackground);
    EXPECT_EQ(pixel(55, 15), kBackground);
    EXPECT_EQ(pixel(30, 50), kBackground);
    EXPECT_EQ(pixel(50, 52), kGreen);
    EXPECT_EQ(pixel(70, 50), kBackground);
    // With the front plane off, whatever lay beyond it returns, while the back plane keeps
    // cutting.
    view->setFrontClipOn(false);
    draw();
    EXPECT_NE(pixel(15, 15), kBackground);
    EXPECT_EQ(pixel(55, 15), kBackground);
    EXPECT_EQ(pixel(30, 50), kBackground);
    EXPECT_EQ(pixel(70, 52), kGreen);
}

TEST_P(Picture, isTheSameFarFromTheOrigin) {
    std::vector<uint32_t> pictures[2];
    for (int far = 0; far < 2; ++far) {
        // Near 1e7 a 32-bit float moves in steps of 1, so fractions such as 50.3 would be lost if
        // coordinates were narrowed before the offset is taken out.
        const double x = far ? 1e7 : 0;
        std::vector<ZxGePoint3d> wave;
        for (int i = 0; i <= 80; ++i)
            wave.push_back({x + 10 + i, x + 50.3 + 20 * std::sin(i * 0.1), 0});
        Entity* entities[] = {add({}, trueColor(kRed), script::polyline(wave)),
                              add({}, trueColor(kGreen), rectangle(x + 10, x + 10, x + 30, x + 20))};
        lookAt({x, x, 0});
        draw();
        pictures[far] = frame();
        for (Entity* entity : entities)
            db.erase(entity->objectId());
    }
    EXPECT_EQ(pictures[0], pictures[1]);
    // Two empty frames would be equal as well, so the wave, 80 units wide, must show more than 60
    // pure red pixels.
    EXPECT_GT(std::count(pictures[0].begin(), pictures[0].end(), 0xFFFF0000u), 60);
}

// Runs each test above twice, with false named inPlace and true named threaded, and expects the
// same pixels from both.
INSTANTIATE_TEST_SUITE_P(Threading, Picture, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
