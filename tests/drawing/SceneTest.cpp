/*
 * Draws small scenes through the graphics system and checks the pixels that come out. A test adds
 * scripted entities to the fixture's database, calls draw(), and reads the result through pixel(),
 * count() or frame(); it then edits, erases or restyles something and draws again. Those reads
 * show the picture of the latest draw(), so a change has to be followed by a draw before it can be
 * checked. Many tests compare a picture reached by small changes with one made afresh, or expect
 * the first picture back once a change is undone. The default view maps 100 units to 100 pixels,
 * so world coordinates can mostly be read as pixel positions, with y running upwards.
 */
#include "drawing/DrawingFixture.h"

#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxDbViewport.h"
#include "host/ZxGeCircArc2d.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiLightTraits.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiViewportTraits.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "host/ZxGsClientViewInfo.h"

#include <numbers>
#include <random>
#include <set>

namespace {

// Adds colour and counting helpers to the fixture. Colours are packed as 0xRRGGBB: for 0x804020,
// red() gives 128, green() 64 and blue() 32.
struct Scene : DrawingFixture {
    static int red(uint32_t c) { return int(c >> 16 & 255); }
    static int green(uint32_t c) { return int(c >> 8 & 255); }
    static int blue(uint32_t c) { return int(c & 255); }
    // Makes a script step that sets the transparency. The alpha goes into the low byte, so 0x80
    // becomes 0x02000080 and lets about half of what lies behind show through. It is captured by
    // value because the step runs later, during a draw.
    static auto transparent(uint8_t alpha) {
        return
            [=](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000000 | alpha)); };
    }
    // Counts pixels that have exactly this colour. Both ends of each range belong to it, so 0 to
    // 99 covers a picture of 100 pixels and a single column is given as x, x. Blended or shaded
    // pixels don't match, which is why shaded faces are tested through red(), green() or blue()
    // instead.
    int count(uint32_t color, int x0, int y0, int x1, int y1) const {
        int n = 0;
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x)
                n += pixel(x, y) == color;
        return n;
    }
};

} // namespace

// Three things lie above each other: a magenta line at z -5, a green face at 0 and a red one at
// 10. The red face covers x and y from 40 to 80 and so hides the green face's right edge at x 60
// as well as part of the line. The same places are checked with shaded faces, without edges, with
// edges alone, and with both again.
TEST_P(Scene, facetEdgesShowOnlyWhereNothingHidesThem) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    // Added before the faces, so it is drawn first and has to be hidden afterwards by a face that
    // comes later. At y 70.5 it lies above the green face, which ends at 60, and meets just the
    // red one.
    add({}, trueColor(0xFF00FF), script::line({10, 70.5, -5}, {90, 70.5, -5}));
    add({}, trueColor(kGreen), face(20, 20, 60, 60, 0));
    add({}, trueColor(kRed), face(40, 40, 80, 80, 10));
    draw();
    // Looks at the 3 by 3 pixels around a place, since an edge may fall on either side of a whole
    // coordinate. The threshold of 150 tells the blue edge colour from red and green faces, which
    // have no blue.
    const auto edgeNear = [&](int x, int y) {
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy)
                if (blue(pixel(x + dx, y + dy)) > 150)
                    return true;
        return false;
    };
    EXPECT_TRUE(edgeNear(20, 30));
    EXPECT_TRUE(edgeNear(40, 50));
    EXPECT_TRUE(edgeNear(80, 60));
    // The green face's right edge at x 60 passes under the red face here, so it must not show
    // although it is an edge like the others.
    EXPECT_FALSE(edgeNear(60, 50)) << "hidden edge";
    EXPECT_FALSE(edgeNear(30, 30));
    style.setTrait(Style::kEdges, Style::kNoEdges);
    view->setVisualStyle(style);
    draw();
    EXPECT_FALSE(edgeNear(20, 30)) << "edges off";
    EXPECT_GT(green(pixel(30, 30)), 100);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    // Edges without faces: the faces lose their colour but still have to hide what lies behind
    // them. Pixel (30, 30) therefore shows the background while the edge at (60, 50) stays hidden.
    style.setTrait(Style::kFaces, Style::kNoFaces);
    view->setVisualStyle(style);
    draw();
    EXPECT_TRUE(edgeNear(20, 30)) << "hidden lines";
    EXPECT_EQ(pixel(30, 30), kBackground);
    EXPECT_FALSE(edgeNear(60, 50)) << "hidden by a face that isn't shown";
    // The red face spans x 40 to 80, so nothing of the line may be left between 42 and 78. To the
    // left, 30 columns from 10 to 39 are free, of which more than 20 have to show it.
    EXPECT_EQ(count(0xFF00FF, 42, 65, 78, 75), 0) << "a line that was drawn before the face that hides it";
    EXPECT_GT(count(0xFF00FF, 10, 65, 39, 75), 20);
    style.setTrait(Style::kFaces, Style::kMaterialFaces);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    view->setVisualStyle(style);
    draw();
    EXPECT_TRUE(edgeNear(20, 30)) << "edges again";
    EXPECT_GT(green(pixel(30, 30)), 100);
}

// Gives a colour to hidden edges alone, so blue pixels can come from nothing else. The loops go
// through shaded and invisible faces, each with hidden edges switched on and off.
TEST_P(Scene, hiddenEdgesShowInTheirOwnColor) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 0, 255));
    add({}, trueColor(kGreen), face(20, 20, 60, 60, 0));
    add({}, trueColor(kRed), face(40, 10, 80, 80, 10));
    for (const int faces : {Style::kMaterialFaces, Style::kNoFaces})
        for (const int shown : {int(Style::kHiddenEdges), 0}) {
            style.setTrait(Style::kFaces, faces);
            style.setTrait(Style::kEdgeDisplay, shown);
            view->setVisualStyle(style);
            draw();
            // Under the red face lie the green face's right side, about 40 pixels long, and some
            // 15 pixels each of its top and bottom within the counted area: about 70, so more than
            // 50 must be found. The second area holds the green face's uncovered left side, which
            // must not take the colour of hidden edges.
            const int hidden = count(kBlue, 45, 15, 75, 75), seen = count(kBlue, 0, 0, 35, 99);
            EXPECT_EQ(hidden > 50, shown != 0) << hidden;
            EXPECT_EQ(seen, 0);
        }
}

// A tilted face passes through a level one, and the line where they meet is to be drawn in blue.
// The first part moves and clips the tilted face; the second edits a random scene step by step and
// compares each picture with one made from scratch.
TEST_P(Scene, linesShowWhereSolidsCutThroughEachOther) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeDisplay, Style::kIntersections);
    style.setTrait(Style::kIntersectionColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    // A face from x 20 to 80 that rises from one height to the other. The second list is a shell's
    // face list: the number of corners, then their indices.
    const auto slope = [](double low, double high) {
        return script::shell({{20, 30, low}, {80, 30, high}, {80, 70, high}, {20, 70, low}}, {4, 0, 1, 2, 3});
    };
    add({}, trueColor(kGreen), face(10, 20, 90, 80));
    Entity* moving = add({}, trueColor(kRed), slope(-10, 10));
    draw();
    // From -10 to 10 the face passes z 0 halfway, at x 50. It runs from y 30 to 70, so the line is
    // about 40 pixels long.
    EXPECT_NEAR(count(kBlue, 48, 25, 52, 75), 40, 2);
    EXPECT_EQ(count(kBlue, 0, 0, 45, 99), 0);
    // Step 1 is the shape, as step 0 sets the colour. From -5 to 15 the face reaches z 0 after a
    // quarter of its 60 units, at x 20 + 15 = 35, so the line has to move there and leave nothing
    // at its former place.
    change(moving, [&](Entity& e) { e.world[1] = slope(-5, 15); });
    draw();
    EXPECT_NEAR(count(kBlue, 33, 25, 37, 75), 40, 2);
    EXPECT_EQ(count(kBlue, 45, 0, 99, 99), 0);
    change(moving, [&](Entity& e) { // cut off just below the line
        e.world = {trueColor(kRed),
                   [](auto&, auto& geometry) {
                       // Two points span a rectangle, here the whole picture. With a front
                       // distance of -1 what lies higher than z -1 is cut away: the slope then
                       // ends at x 32, short of the level face that it would meet at 35.
                       ZxGiClipBoundary boundary;
                       boundary.points.append({0, 0});
                       boundary.points.append({100, 100});
                       boundary.clipFront = true;
                       boundary.frontDistance = -1;
                       geometry.pushClipBoundary(&boundary);
                   },
                   slope(-5, 15), [](auto&, auto& geometry) { geometry.popClipBoundary(); }};
    });
    draw();
    EXPECT_EQ(count(kBlue, 0, 0, 99, 99), 0);
    change(moving, [&](Entity& e) { e.world = {trueColor(kRed), slope(-5, 15)}; });
    draw();
    // Counts the columns between 25 and 44 that hold any blue. A straight upright line takes
    // exactly one, a wavy one spreads over several.
    const auto columns = [&] {
        int hit = 0;
        for (int x = 25; x < 45; ++x)
            hit += count(kBlue, x, 25, x, 75) > 0;
        return hit;
    };
    EXPECT_EQ(columns(), 1);
    ZxGiVisualStyle sketched = style;
    sketched.setTrait(Style::kEdgeModifiers, Style::kWiggles);
    view->setVisualStyle(sketched);
    draw();
    EXPECT_GT(columns(), 1) << "drawn by hand like all edges";
    // The same style without intersection lines. It is used again further down to throw away what
    // was found, so that the next draw with the first style has to search anew.
    ZxGiVisualStyle without = style;
    without.setTrait(Style::kEdgeDisplay, 0);
    view->setVisualStyle(without);
    draw();
    EXPECT_EQ(count(kBlue, 0, 0, 99, 99), 0);

    // What is found step by step is what a search of the whole scene finds.
    auto* layer = db.addLayer(L"Layer", ZxCmEntityColor(0xC200FF00));
    // The fixed seed gives the same scene on each run. The numbers are taken by remainder because
    // the sequence of mt19937 is laid down by the standard, while the results of its distributions
    // may differ between libraries.
    std::mt19937 random(1);
    const auto number = [&](int below) { return double(random() % below); };
    const auto leaning = [&] {
        // Heights run from -10 to 9, so these 30 by 30 faces cut through each other and through
        // the level face in many places. The declarators are evaluated from left to right, which
        // keeps the sequence of random numbers fixed.
        const double x = number(70), y = number(70), low = number(20) - 10, high = number(20) - 10;
        return script::shell({{x, y, low}, {x + 30, y, high}, {x + 30, y + 30, high}, {x, y + 30, low}},
                             {4, 0, 1, 2, 3});
    };
    std::vector<Entity*> solids;
    for (int i = 0; i < 8; ++i)
        solids.push_back(add(i % 4 ? ZxDbObjectId() : layer->objectId(), trueColor(kGreen), leaning()));
    int most = 0;
    // Each step changes one solid between two draws, so that the second draw has to update what
    // the first one found. Steps 2, 5, 8 and 11 also switch the layer that holds solids 0 and 4.
    // Solid 1 is erased in step 6, and step 9 edits it while it is gone.
    for (int step = 0; step < 12; ++step) {
        view->setVisualStyle(style);
        draw();
        change(solids[step % solids.size()], [&](Entity& e) { e.world[1] = leaning(); });
        if (step % 3 == 2)
            layer->setOff(!layer->isOff());
        if (step == 6)
            db.erase(solids[1]->objectId());
        draw();
        // Kept before the styles are switched, because frame() then shows later pictures. The
        // detour over the style without intersections makes the comparison picture independent of
        // the steps before it.
        const std::vector<uint32_t> found = frame();
        most = std::max(most, count(kBlue, 0, 0, 99, 99));
        view->setVisualStyle(without);
        draw();
        view->setVisualStyle(style);
        draw();
        EXPECT_EQ(found, frame()) << step;
    }
    // Equal pictures would prove nothing if no line had ever been drawn, so at least one step must
    // show more than 50 pixels of them.
    EXPECT_GT(most, 50);
}

// A viewport from 0 to 99 is 100 pixels wide. Here 100 units fill it, so a world position keeps
// its number on the screen. A matrix that counted 99 pixels would turn 99.25 into about 98.26.
TEST_P(Scene, matricesCountPixelsAsThePictureDoes) {
    const ZxGePoint3d pixel = view->worldToDeviceMatrix() * ZxGePoint3d(99.25, 1, 0);
    EXPECT_NEAR(pixel.x, 99.25, 1e-9);
    EXPECT_NEAR(pixel.y, 1, 1e-9);
}

// Twelve rectangles reach to the same right side, but each starts 8 units further right, so that
// the later ones cover the earlier ones except for a strip. Their colours are 20, 40 and so on up
// to 240, all distinct. If one came back at the wrong place in the order, it would cover strips
// that aren't its own.
TEST_P(Scene, entitiesComeBackToTheirPlaceInTheOrder) {
    std::vector<ZxDbObjectId> ids;
    for (int i = 0; i < 12; ++i)
        ids.push_back(add({}, trueColor(uint32_t(i * 20 + 20)), rectangle(i * 8, 10, 99, 90))->objectId());
    draw();
    const std::vector<uint32_t> before = frame();
    for (const auto& gone : {std::vector{1, 2, 3, 7, 11}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}}) {
        for (const int i : gone)
            db.erase(ids[size_t(i)]);
        draw();
        EXPECT_NE(frame(), before);
        // Goes through the list in steps of three, wrapping at its end: five entries come in the
        // order 0, 3, 1, 4, 2. That reaches each entry just once because 3 shares no factor with 5
        // or 10. With a list whose length is a multiple of three, some entities would stay erased
        // and the last comparison would fail.
        for (size_t i = 0; i < gone.size(); ++i) // every third one first
            db.erase(ids[size_t(gone[i * 3 % gone.size()])], false);
        draw();
        EXPECT_EQ(frame(), before);
    }
}

// Puts one effect after another on the whole picture and compares two places with worked-out
// colours: the middle of a face, and the background just above a white line. After each effect the
// plain style must bring back the first picture exactly.
TEST_P(Scene, screenEffectsComeAndGo) {
    add({}, trueColor(0x804020), face(20, 20, 80, 60));
    add({}, trueColor(0xFFFFFF), script::line({10, 80.5, 0}, {90, 80.5, 0}));
    const ZxGiVisualStyle style; // shows colours as they are
    view->setVisualStyle(style);
    draw();
    const std::vector<uint32_t> before = frame();
    ASSERT_EQ(pixel(50, 40), 0x804020u);
    // Turns a list of numbers into a function that sets them on a style. Properties of boolean
    // type are passed as bool, as the type of the argument selects how setTrait stores the value.
    const auto set = [](std::initializer_list<std::pair<int, int>> numbers) {
        return [values = std::vector(numbers)](ZxGiVisualStyle& to) {
            for (const auto& [property, value] : values)
                if (ZxGiVisualStyle::propertyType(property) == ZxGiVariant::kBoolean)
                    to.setTrait(property, value != 0);
                else
                    to.setTrait(property, value);
        };
    };
    struct Case {
        const char* name;
        std::function<void(ZxGiVisualStyle&)> change;
        // The face is 0x804020 before the effects. The second place is (50, 82), two rows above
        // the line at 80.5, and is black until an effect changes it: brightness lifts it, and
        // bloom spreads the line's light to it.
        uint32_t face, besideLine;
    };
    // The expected numbers can be worked out per channel. Contrast 100 doubles the distance from
    // the middle: 64 is about 0.25, and 0.5 - 2 * 0.25 gives 0. Brightness 60 adds a fifth of 255,
    // which is 0x33, so 0x80 becomes 0xB3. Power 20 squares the value: 128 * 128 / 255 is 64, or
    // 0x40.
    const Case cases[] = {
        {"contrast",
         set({{Style::kChangesContrast, 1},
              {Style::kContrast, 100},
              {Style::kBrightness, 50},
              {Style::kContrastPower, 10}}),
         0x810000, 0x000000},
        {"brightness",
         set({{Style::kChangesContrast, 1},
              {Style::kContrast, 50},
              {Style::kBrightness, 60},
              {Style::kContrastPower, 10}}),
         0xB37353, 0x333333},
        {"power",
         set({{Style::kChangesContrast, 1},
              {Style::kContrast, 50},
              {Style::kBrightness, 50},
              {Style::kContrastPower, 20}}),
         0x401004, 0x000000},
        {"tint",
         [](ZxGiVisualStyle& to) {
             // Tinting with (255, 0, 255) keeps red and blue and takes the green away, so 0x804020
             // becomes 0x800020. The posterized colour in the next case consists of multiples of
             // 42.5: 64 is nearest to 85, or 0x55, and 32 to 42, or 0x2A.
             to.setTrait(Style::kTints, true);
             to.setTrait(Style::kTintColor, ZxCmColor(255, 0, 255));
         },
         0x800020, 0x000000},
        {"posterize", set({{Style::kPosterizes, 1}}), 0x80552A, 0x000000},
        {"bloom",
         set({{Style::kBlooms, 1},
              {Style::kBloomThreshold, 60},
              {Style::kBloomRadius, 5},
              {Style::kBloomStrength, 50}}),
         0x804020, 0x1D1D1D},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        ZxGiVisualStyle changed = style;
        test.change(changed);
        view->setVisualStyle(changed);
        draw();
        // Allows each channel to be off by two, for rounding in the effect's arithmetic.
        const auto isNear = [&](uint32_t a, uint32_t b) {
            return std::abs(red(a) - red(b)) < 3 && std::abs(green(a) - green(b)) < 3 &&
                   std::abs(blue(a) - blue(b)) < 3;
        };
        EXPECT_TRUE(isNear(pixel(50, 40), test.face)) << std::hex << pixel(50, 40);
        EXPECT_TRUE(isNear(pixel(50, 82), test.besideLine)) << std::hex << pixel(50, 82);
        // An effect may leave nothing behind, so the whole picture has to be the same again, not
        // merely similar.
        view->setVisualStyle(style);
        draw();
        EXPECT_EQ(frame(), before);
    }
    ZxGiVisualStyle sketched = style;
    sketched.setTrait(Style::kSketches, true);
    sketched.setTrait(Style::kSketchColor, ZxCmColor(0, 0, 255));
    sketched.setTrait(Style::kSketchPattern, 1); // lines
    view->setVisualStyle(sketched);
    draw();
    // The face has about 60 by 40 pixels. More than 300 of them must show the pattern and more
    // than 300 the face between its strokes, so the pattern neither fails nor fills the face.
    EXPECT_GT(count(kBlue, 20, 20, 79, 59), 300);
    EXPECT_GT(count(0x804020, 20, 20, 79, 59), 300);
    EXPECT_EQ(count(kBlue, 0, 62, 99, 99), 0) << "the background";
}

// Two white rectangles are drawn, of which one refers to a visual style of its own. Only that one
// may be tinted; the other one, the background and the view's style stay as they are.
TEST_P(Scene, entitiesHaveScreenEffectsOfTheirOwn) {
    ZxGiVisualStyle tinted(8);
    tinted.setTrait(Style::kTints, true);
    tinted.setTrait(Style::kTintColor, ZxCmColor(255, 128, 0));
    // The style is itself an object in the database: its attributes callback hands over the tinted
    // style when asked. The callback refers to a local variable, which lives as long as the test
    // draws.
    auto* style = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), ZxDbObjectId());
    style->attributes = {
        [&](ZxGiDrawableTraits& traits) { static_cast<ZxGiVisualStyleTraits&>(traits).setStyle(tinted); }};
    add({}, trueColor(0xFFFFFF), rectangle(10, 10, 50, 50));
    const auto styled = [id = style->objectId()](ZxGiSubEntityTraits& traits, auto&) { traits.setVisualStyle(id); };
    Entity* own = add({}, trueColor(0xFFFFFF), styled, rectangle(40, 10, 90, 50, 5));
    draw();
    EXPECT_EQ(pixel(20, 30), 0xFFFFFFu);
    EXPECT_GT(red(pixel(45, 30)), 200);
    // Tinting white with (255, 128, 0) leaves green at half of red and no blue. Comparing the
    // channels with each other keeps the check independent of how bright the result is.
    EXPECT_NEAR(green(pixel(45, 30)), red(pixel(45, 30)) / 2, 2);
    EXPECT_EQ(blue(pixel(45, 30)), 0);
    EXPECT_EQ(pixel(45, 70), kBackground);
    // Step 1 was the one that chose the style. Setting the colour once more in its place changes
    // nothing else, so the rectangle has to turn plain white again.
    change(own, [&](Entity& e) { e.world[1] = trueColor(0xFFFFFF); });
    draw();
    EXPECT_EQ(pixel(45, 30), 0xFFFFFFu);
}

// The source names a rectangle and a colour; the view keeps its content inside the rectangle and
// shows the colour outside it. The rectangle is in window pixels, so it has to stay where it is
// while the viewport moves, shrinks or reaches beyond the window.
TEST_P(Scene, whatLiesOutsideTheContrastRegionIsFilled) {
    struct : ZxGsContrastRegionSource {
        void region(ZxGsDCRect& rect, uint8_t rgb[3]) override {
            rect = {50, 40, 70, 60};
            std::copy_n(std::array<uint8_t, 3>{255, 0, 0}.begin(), 3, rgb);
        }
    } source;
    QorInternalServices* services = GetQorInternalServicesInstance();
    // The pointer travels as a plain number, so it is first turned into one to the base class.
    // Whoever turns the number back into that type then gets the right address, whatever the
    // layout of the derived struct.
    const auto given = reinterpret_cast<uint64_t>(static_cast<ZxGsContrastRegionSource*>(&source));
    // The exchange returns the value that was there before: 0 at first, and this pointer when it
    // is taken away below.
    EXPECT_EQ(services->swapContextValue(view, given), 0u);
    for (const ZxGsDCRect& part :
         {ZxGsDCRect{0, 0, 99, 99}, ZxGsDCRect{40, 20, 99, 79}, ZxGsDCRect{-20, -20, 79, 79}}) {
        view->setViewport(part);
        draw();
        // The area from 45 to 75 and 30 to 70 lies within all three viewports. Exactly 400
        // background pixels in it, and as many from (50, 40) to (69, 59), mean that nothing else
        // is left unfilled and that the far sides at 70 and 60 are no longer part of the region.
        EXPECT_EQ(count(kBackground, 45, 30, 75, 70), 20 * 20) << part.left;
        EXPECT_EQ(count(kBackground, 50, 40, 69, 59), 20 * 20) << part.left;
    }
    // Takes the source away before it goes out of scope, as the view would otherwise keep a
    // pointer to a dead object. The fill colour has to vanish with it.
    EXPECT_EQ(services->swapContextValue(view, 0), given);
    draw();
    EXPECT_EQ(count(kRed, 0, 0, 99, 99), 0);
}

// An overhang of 30 is far more than the face's own 6 units. The total number of edge pixels must
// equal the number within about 4 pixels around the face, so none may lie further out. The first
// check makes sure that edges were drawn at all.
TEST_P(Scene, sketchedEdgesOfSmallThingsStayNearThem) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | Style::kOverhangs);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    style.setTrait(Style::kEdgeOverhang, 30);
    view->setVisualStyle(style);
    add({}, trueColor(kRed), face(48, 48, 54, 54));
    draw();
    const int drawn = count(kBlue, 0, 0, 99, 99);
    EXPECT_GT(drawn, 10);
    EXPECT_EQ(drawn, count(kBlue, 44, 44, 58, 58));
}

// Switches overhang, jitter and wiggle on one at a time and compares how many edge pixels there
// are, and where. Their amounts stay set in the style all the time, so the modifier flags alone
// decide whether they take effect.
TEST_P(Scene, edgesCanBeSketched) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    add({}, trueColor(kRed), face(30, 30, 70, 70));
    // Draws with the given modifiers and returns the number of edge pixels. The picture stays, so
    // the counts that follow a call look at that call's drawing.
    const auto drawn = [&](int modifiers) {
        style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | modifiers);
        view->setVisualStyle(style);
        draw();
        return count(kBlue, 0, 0, 99, 99);
    };
    style.setTrait(Style::kEdgeOverhang, 20);
    style.setTrait(Style::kEdgeJitter, 3);
    const int plain = drawn(0);
    // This area lies to the left of the lower left corner, at the height of the bottom edge. Blue
    // can get there only when that edge runs on beyond its end.
    EXPECT_EQ(count(kBlue, 0, 28, 26, 32), 0);
    // Four edges have eight ends, and each end must add at least ten pixels on average.
    EXPECT_GE(drawn(Style::kOverhangs), plain + 8 * 10);
    EXPECT_GE(count(kBlue, 0, 28, 26, 32), 5);
    EXPECT_GE(drawn(Style::kJitters), plain * 3 / 2);
    // Looks at the two rows where the straight bottom edge lies, away from its corners. A wavy
    // edge leaves these rows in places, so fewer than two thirds of the pixels may remain.
    const auto straight = [&] { return count(kBlue, 35, 29, 65, 30); };
    // Draws the plain edges again, since the picture at this point still is the one with jitter
    // and whole has to be measured on straight edges.
    drawn(0);
    const int whole = straight();
    style.setTrait(Style::kEdgeWiggle, 3);
    drawn(Style::kWiggles);
    EXPECT_LT(straight(), whole * 2 / 3);
    EXPECT_EQ(drawn(0), plain);
}

// The view shows 0 to 100, and four lines run one unit outside its sides. Their middle is out of
// sight, but their width reaches into the picture, so they may not be dropped for lying beside it.
// Without the display of line weights they would be thin and stay outside.
TEST_P(Scene, wideLinesBesideTheViewReachIntoIt) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const ZxGePoint3d middle(50, 50, 0);
    view->setView(middle + ZxGeVector3d(0, 0, 100), middle, {0, 1, 0}, 100, 100, ZxGsView::kParallel);
    const auto wide = [&](const ZxGePoint3d& from, const ZxGePoint3d& to) {
        add(
            {}, trueColor(kBlue), [](auto& traits, auto&) { traits.setLineWeight(211); }, script::line(from, to));
    };
    wide({10, -1, 0}, {90, -1, 0});
    wide({10, 101, 0}, {90, 101, 0});
    wide({-1, 10, 0}, {-1, 90, 0});
    wide({101, 10, 0}, {101, 90, 0});
    draw();
    for (const auto& [x, y] : {std::pair(50, 0), {50, 99}, {0, 50}, {99, 50}})
        EXPECT_EQ(pixel(x, y), kBlue) << x << " " << y;
}

// Everything lies at z 0, so depth can't tell what is on top and the order of adding has to. The
// blue shapes were added last and must show as many pixels above the other areas as they do alone.
// In tilted views the depth changes from pixel to pixel, and small differences would let the areas
// below break through.
TEST_P(Scene, areasAndWideLinesInOnePlaneKeepTheirOrderInTiltedViews) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    Entity* below[] = {add({}, trueColor(kRed), script::polygon({{5, 12, 0}, {93, 7, 0}, {96, 91, 0}, {2, 88, 0}})),
                       add({}, trueColor(kGreen), script::polygon({{11, 21, 0}, {83, 17, 0}, {87, 80, 0}})),
                       // Only the round end of the wide line lies on it.
                       add(
                           {}, trueColor(kRed),
                           [](auto& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); },
                           script::polygon({{81, 55, 0}, {95, 55, 0}, {95, 75, 0}, {81, 75, 0}}))};
    add({}, trueColor(kBlue), script::polygon({{40, 25, 0}, {75, 22, 0}, {70, 40, 0}}));
    add(
        {}, trueColor(kBlue), [](auto& traits, auto&) { traits.setLineWeight(211); },
        script::line({10, 30, 0}, {80, 65, 0}));
    for (const ZxGeVector3d& way : {ZxGeVector3d(0, 0, 100), ZxGeVector3d(30, -70, 60), ZxGeVector3d(-80, 10, 50)}) {
        const ZxGePoint3d middle(50, 50, 0);
        view->setView(middle + way, middle, {0, 1, 0}, 110, 110, ZxGsView::kParallel);
        // Draws with the areas erased or restored and counts the blue pixels. The flag is handed
        // to erase() as it is: true takes the areas away, false brings them back.
        const auto blue = [&](bool areAlone) {
            for (Entity* area : below)
                db.erase(area->objectId(), areAlone);
            draw();
            return count(kBlue, 0, 0, 99, 99);
        };
        // The picture without the areas is taken first; the second call then restores them, which
        // also leaves the scene complete for the next direction.
        const int alone = blue(true);
        EXPECT_EQ(blue(false), alone) << "from " << way.x;
    }
}

// Two red lines are covered by a green square in the same plane, while a blue line added after the
// square stays visible. Other than in the test above, the lines here are thin and partly come
// before the area.
TEST_P(Scene, areasCoverThinLinesThatWereDrawnBeforeThem) {
    const ZxGePoint3d middle(50, 50, 0);
    const auto line = [&](uint32_t color, const ZxGePoint3d& from, const ZxGePoint3d& to) {
        return add({}, trueColor(color), script::line(from, to));
    };
    const auto square = [&](uint32_t color, double low, double high, double z) {
        return add({}, trueColor(color),
                   script::polygon({{low, low, z}, {high, low, z}, {high, high, z}, {low, high, z}}));
    };
    // The list is filled from left to right, so both red lines are added before the square. The
    // test depends on that order, because it alone decides that they are covered.
    Entity* covered[] = {line(kRed, {30, 33, 0}, {70, 64, 0}), line(kRed, {30, 50, 0}, {70, 50, 0}),
                         square(kGreen, 20, 80, 0)};
    line(kBlue, {25, 60, 0}, {75, 40, 0}); // stays, also where it crosses them
    square(kGreen, 20, 80, -5);            // in another plane, below
    for (const ZxGeVector3d& way : {ZxGeVector3d(0, 0, 100), ZxGeVector3d(0, -70, 60), ZxGeVector3d(-80, 10, 50)}) {
        view->setView(middle + way, middle, {0, 1, 0}, 110, 110, ZxGsView::kParallel);
        const auto blue = [&](bool isAlone) {
            for (Entity* entity : covered)
                db.erase(entity->objectId(), isAlone);
            draw();
            return count(kBlue, 0, 0, 99, 99);
        };
        const int alone = blue(true);
        EXPECT_EQ(blue(false), alone) << "from " << way.x << ' ' << way.y;
        // Counts in the picture of the last call, in which the red lines and the square are back.
        // No red pixel may show through the square from any of these directions.
        EXPECT_EQ(count(kRed, 0, 0, 99, 99), 0) << "from " << way.x << ' ' << way.y;
    }
}

// The two faces of a roof meet in a ridge at y 50 and z 45. The wiggle shifts the drawn edge
// sideways across the steep slopes beside it, and these must not swallow parts of it.
TEST_P(Scene, sketchedEdgesAreNotHiddenByTheirOwnFaces) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | Style::kWiggles);
    style.setTrait(Style::kEdgeWiggle, 3);
    view->setVisualStyle(style);
    add({}, trueColor(kRed), // a roof
        script::shell({{10, 20, 0}, {90, 20, 0}, {90, 50, 45}, {10, 50, 45}, {90, 80, 0}, {10, 80, 0}},
                      {4, 0, 1, 2, 3, 4, 3, 2, 4, 5}));
    draw();
    int gaps = 0;
    // Looks in each column up to 6 pixels above and below the ridge. One column without blue is a
    // gap in the line, and none is allowed.
    for (int x = 15; x < 85; ++x)
        gaps += count(kBlue, x, 44, x, 56) == 0;
    EXPECT_EQ(gaps, 0);
}

// Draws the silhouette of a sphere by hand. The crease angle of 60 keeps the small angles between
// its facets from counting as edges, so the blue comes from the outline.
TEST_P(Scene, sketchedOutlinesOfRoundBodiesAreWhole) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kCreaseAngle, 60.0);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    style.setTrait(Style::kSilhouetteWidth, 2);
    style.setTrait(Style::kSilhouetteColor, ZxCmColor(0, 0, 255));
    style.setTrait(Style::kEdgeModifiers, Style::kWiggles);
    style.setTrait(Style::kEdgeWiggle, 2);
    view->setVisualStyle(style);
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 35); });
    draw();
    int gaps = 0;
    // With a radius of 35 around y 50 the outline lies at 15 and 85 in the middle and near 21 and
    // 79 at x 30. Both strips hold it with room for the wiggle. Each column is checked at the
    // bottom and at the top, and of these 80 checks two may fail.
    for (int x = 30; x < 70; ++x)
        gaps += (count(kBlue, x, 5, x, 30) == 0) + (count(kBlue, x, 70, x, 95) == 0);
    EXPECT_LE(gaps, 2);
}

// The outline of a sphere depends on where the camera stands. If an outline found for the former
// direction were kept, it would cross the middle of the ball, partly behind it, and show there in
// the colour of hidden edges. So the middle has to stay free of blue after each turn.
TEST_P(Scene, obscuredSilhouettesFollowTheCamera) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges | Style::kSilhouettes);
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 0, 255));
    style.setTrait(Style::kCreaseAngle, 60.0);
    view->setVisualStyle(style);
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 40); });
    for (int turn = 0; turn < 3; ++turn) {
        draw();
        EXPECT_EQ(count(kBlue, 30, 30, 70, 70), 0) << turn;
        view->orbitCamera(0.6, 0.2);
    }
}

// The viewport keeps its 100 by 100 pixels while the window becomes three times as wide and narrow
// again. The picture that follows a change of the window must equal the one made after the style
// was set anew, so widths worked out for the former window may not be kept.
TEST_P(Scene, silhouettesAndGapsWidenWithTheWindow) {
    ZxGiVisualStyle silhouettes(8), gaps(8);
    silhouettes.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    silhouettes.setTrait(Style::kSilhouetteWidth, 12);
    gaps.setTrait(Style::kEdges, Style::kFacetEdges);
    gaps.setTrait(Style::kEdgeModifiers, Style::kLeavesGaps);
    gaps.setTrait(Style::kHaloGap, 10);
    add({}, trueColor(kRed), face(10, 10, 90, 90));
    add({}, trueColor(kBlue), face(30, 30, 70, 70, 10));
    for (const ZxGiVisualStyle& style : {silhouettes, gaps}) {
        // The window is resized first, then the device is told, and the viewport is set again for
        // the new window. The returned picture is a copy that later draws don't touch.
        const auto pictureIn = [&](int width) {
            window.resize(width, kSize);
            device->onSize(width, kSize);
            view->setViewport({0, 0, kSize - 1, kSize - 1});
            draw();
            return frame();
        };
        pictureIn(kSize);
        view->setVisualStyle(style);
        // Both are initialised in the order written, so the wide picture is drawn after the narrow
        // one, with the window already known to the style.
        const std::vector<uint32_t> narrow = pictureIn(kSize), wide = pictureIn(3 * kSize);
        // Another style in between makes the next draw build what belongs to the tested style
        // afresh. Its picture is the standard for the wide one taken before.
        view->setVisualStyle(ZxGiVisualStyle(8));
        draw();
        view->setVisualStyle(style);
        draw();
        EXPECT_EQ(frame(), wide);
        EXPECT_EQ(pictureIn(kSize), narrow);
    }
}

// Edges are drawn besides the faces they belong to, so they have to follow whatever changes a
// face: clip boundaries, transparency, and the colour and visibility of the layer.
TEST_P(Scene, edgesFollowClippingLayersAndTransparency) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    // Returns the highest blue value among the 3 by 3 pixels around a place. Other than a plain
    // yes or no this allows a lower limit for edges that are see-through.
    const auto bluest = [&](int x, int y) {
        int most = 0;
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy)
                most = std::max(most, blue(pixel(x + dx, y + dy)));
        return most;
    };
    ZxGiClipBoundary boundary;
    for (const ZxGePoint2d& point : {ZxGePoint2d(0, 0), ZxGePoint2d(50, 0), ZxGePoint2d(50, 100), ZxGePoint2d(0, 100)})
        boundary.points.append(point);
    // The boundary ends at x 50, so the face from 20 to 80 loses its right part. The copy held by
    // the step stays valid for later draws, and the boundary is popped again after the face.
    Entity* cut = add(
        {}, trueColor(kRed), [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); }, face(20, 60, 80, 80),
        [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    add({}, trueColor(kRed), transparent(0x80), face(20, 20, 80, 40));
    draw();
    EXPECT_GT(red(pixel(30, 70)), 60);
    EXPECT_EQ(pixel(70, 70), kBackground);
    EXPECT_GT(bluest(30, 60), 150);
    // Clipping must take the edge as well as the face: at x 70 neither of them may be left.
    EXPECT_EQ(bluest(70, 60), 0);
    EXPECT_GT(red(pixel(50, 30)), 30);
    // The limit is lower than for the solid face, since this edge lets some of the background
    // through like its face.
    EXPECT_GT(bluest(50, 20), 100);
    change(cut, [](Entity& e) { e.world = {trueColor(kRed), face(20, 60, 80, 80)}; });
    draw();
    EXPECT_GT(red(pixel(70, 70)), 60);
    EXPECT_GT(bluest(70, 60), 150);

    // Without a colour of their own, edges and faces have that of the layer.
    style.setTrait(Style::kEdgeModifiers, 0);
    style.setTrait(Style::kFaces, Style::kNoFaces);
    view->setVisualStyle(style);
    auto* layer = db.addLayer(L"Layer", ZxCmEntityColor(0xC20000FF));
    add(layer->objectId(), script::color(256), face(5, 45, 95, 55));
    draw();
    EXPECT_GT(bluest(50, 45), 150);
    layer->setColor(ZxCmEntityColor(0xC2FF0000));
    draw();
    // The layer is now red, and the edges draw their colour from it. Any blue left would be the
    // colour of the earlier draw.
    EXPECT_EQ(bluest(50, 45), 0);
    layer->setOff(true);
    draw();
    EXPECT_EQ(pixel(5, 50), kBackground);
}

// Solids take another path than plain faces: in a style without faces their outlines show in the
// colour of the entity or of its layer. The green line at z 0 runs beneath the solids at z 10 and
// tells whether they hide what lies below.
TEST_P(Scene, solidsWithoutFacesShowEdgesAndSilhouettes) {
    auto* layer = db.addLayer(L"Layer", ZxCmEntityColor(0xC20000FF));
    // Makes a scripted entity of the solid class, since the fixture's add() is for ordinary ones.
    // The steps are copied into its world list, and a null layer id is passed on as it is.
    const auto addSolid = [&](ZxDbObjectId on, auto... steps) {
        auto solid = std::make_unique<ScriptedEntity<ZxDb3dSolid>>();
        solid->world = {steps...};
        db.addEntity(std::move(solid), on);
    };
    addSolid({}, trueColor(kRed), face(10, 10, 40, 40, 10));
    addSolid(layer->objectId(), script::color(256), face(60, 10, 90, 40, 10));
    add({}, trueColor(kGreen), script::line({0, 25.5, 0}, {100, 25.5, 0}));
    const auto near = [&](uint32_t color, int x, int y) { return count(color, x - 1, y - 1, x + 1, y + 1) > 0; };

    // In a wireframe nothing hides the line behind, among hidden lines the face does.
    ZxGiVisualStyle style(2);
    for (int edges : {Style::kNoEdges, Style::kFacetEdges}) {
        style.setTrait(Style::kEdges, edges);
        view->setVisualStyle(style);
        draw();
        EXPECT_TRUE(near(kRed, 10, 30)) << edges;
        EXPECT_TRUE(near(kBlue, 60, 30)) << edges;
        // The green line passes under the first solid at (25, 25). It has to show when edges are
        // off and must be hidden when they are on.
        EXPECT_EQ(near(kGreen, 25, 25), edges == Style::kNoEdges);
        // Rows 30 to 35 lie within the outline and above the green line, so all 21 by 6 pixels
        // have to be empty: the faces may not be filled in either mode.
        EXPECT_EQ(count(kBackground, 15, 30, 35, 35), 21 * 6) << edges;
    }
    layer->setColor(ZxCmEntityColor(0xC2FF00FF));
    draw();
    EXPECT_TRUE(near(0xFF00FF, 60, 30));

    // Silhouettes have a colour and a width of their own, and need no edges.
    style.setTrait(Style::kFaces, Style::kMaterialFaces);
    style.setTrait(Style::kEdges, Style::kNoEdges);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    style.setTrait(Style::kSilhouetteColor, ZxCmColor(255, 255, 0));
    style.setTrait(Style::kSilhouetteWidth, 12);
    view->setVisualStyle(style);
    draw();
    // Row 30 crosses the solid's left side at x 10. At least two yellow pixels there show that the
    // silhouette is wider than a thin line.
    EXPECT_GE(count(0xFFFF00, 0, 30, 25, 30), 2);
    style.setTrait(Style::kEdgeDisplay, 0);
    view->setVisualStyle(style);
    draw();
    EXPECT_EQ(count(0xFFFF00, 0, 0, 99, 99), 0);
}

// Switches twice between shaded faces and a wireframe. In the wireframe the box is reduced to
// lines, while the area that asks for its fill keeps it.
TEST_P(Scene, wireframesShowBodiesAsLinesAndAreasFilled) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kFaces, Style::kNoFaces);
    style.setTrait(Style::kEdges, Style::kIsolines);
    const auto box = [](double x) {
        return [=](auto&, auto& geometry) { geometry.box({x, 20, 0}, {30, 0, 0}, {0, 60, 0}, {0, 0, 10}); };
    };
    add({}, trueColor(kRed), box(10));
    add({}, trueColor(kBlue), script::fill(kFillAlways),
        script::polygon({{60, 20, 0}, {90, 20, 0}, {90, 80, 0}, {60, 80, 0}}));
    for (const bool wires : {false, true, false, true}) {
        view->setVisualStyle(wires ? style : ZxGiVisualStyle(8));
        draw();
        // The centre of the box is empty exactly when the wireframe is on. Repeating both states
        // shows that switching back and forth leaves nothing of the other one.
        EXPECT_EQ(pixel(25, 50) == kBackground, wires);
        EXPECT_NE(pixel(75, 50), kBackground);
    }
    // The last round drew the wireframe. The box's left side at x 10 crosses 41 counted rows, and
    // more than 35 red pixels must be there.
    EXPECT_GT(count(kRed, 9, 30, 11, 70), 35);
}

// Through the top of a translucent box its far sides can be seen. How dark a pixel gets must not
// depend on which triangle was drawn first, so places on both sides of the faces' diagonals have
// to look alike.
TEST_P(Scene, farSidesOfTranslucentSolidsShowThroughEvenly) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kFaceModifiers, Style::kOwnFaceOpacity);
    style.setTrait(Style::kFaceOpacity, 0.5);
    view->setVisualStyle(style);
    std::vector<ZxGePoint3d> corners;
    // The bits of i choose the corner: bit 0 the x, bit 1 the y and bit 2 the height. Corner 5,
    // for instance, is (70, 30, 40). The face lists below use these numbers.
    for (int i = 0; i < 8; ++i)
        corners.push_back({i & 1 ? 70.0 : 30.0, i & 2 ? 70.0 : 30.0, i & 4 ? 40.0 : 0.0});
    add({}, trueColor(kRed), script::shell(corners, {4, 0, 2, 3, 1, 4, 4, 5, 7, 6, 4, 0, 1, 5, 4,
                                                     4, 2, 6, 7, 3, 4, 0, 4, 6, 2, 4, 1, 3, 7, 5}));
    draw();
    // From above only top and bottom are seen: whichever triangle comes first, the top lies over the bottom.
    EXPECT_GT(red(pixel(35, 50)), 30);
    for (const auto& [x, y] : {std::pair(50, 35), {65, 50}, {50, 65}})
        EXPECT_EQ(pixel(x, y), pixel(35, 50)) << x << ", " << y;
    // Looks down at 45 degrees. Row 62 then crosses the top, and behind it lies the back wall at a
    // height of about 17, so here too two layers are blended.
    view->setView({50, -50, 120}, {50, 50, 20}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    draw();
    for (int x = 36; x < 64; x += 4) // along the top's middle, across its diagonal
        EXPECT_NEAR(red(pixel(x, 62)), red(pixel(50, 62)), 1) << x;
}

// Checks three things: boundaries within each other cut to what they share, they move with the
// entity's transform, and the distances cut along the height. An entity that never pops its
// boundary must not affect the next one.
TEST_P(Scene, clipBoundariesNestMoveAndHaveDepth) {
    // Two corners span a rectangle. Depth is cut only when the distances differ, so the default of
    // 0 and 0 leaves it unlimited.
    const auto clip = [](ZxGePoint2d from, ZxGePoint2d to, double front = 0, double back = 0) {
        return [=](auto&, auto& geometry) {
            ZxGiClipBoundary boundary;
            boundary.points.append(from);
            boundary.points.append(to);
            boundary.clipFront = boundary.clipBack = front != back;
            boundary.frontDistance = front;
            boundary.backDistance = back;
            EXPECT_TRUE(geometry.pushClipBoundary(&boundary));
        };
    };
    const auto unclip = [](auto&, auto& geometry) { geometry.popClipBoundary(); };
    const auto shown = [&](int x, int y) { return pixel(x, y) != kBackground; };
    // The outer boundary leaves x up to 60, the inner one y up to 20; both move with the entity.
    add({}, trueColor(kRed), script::pushTransform(ZxGeMatrix3d::translation({10, 0, 0})), clip({0, 0}, {50, 100}),
        clip({0, 0}, {80, 20}), rectangle(0, 10, 80, 30), unclip, script::line({0, 40.5, 0}, {80, 40.5, 0}), unclip,
        rectangle(0, 50, 80, 60), script::popTransform());
    // Open to the end, which must not cut what comes after it.
    add({}, trueColor(kGreen), clip({0, 65}, {50, 100}, 10, -5), face(10, 70, 20, 80, 8), face(22, 70, 30, 80, 12),
        face(32, 70, 40, 80, -8), face(42, 70, 60, 80, 0));
    add({}, trueColor(kBlue), rectangle(70, 70, 90, 80));
    draw();
    // The transform shifts everything by 10, so the first rectangle spans x 10 to 90. (30, 25) is
    // cut by the inner boundary, (70, 15) by the outer one; (70, 40) still by the outer one, as
    // only the inner has been popped; (70, 55) is free. Of the green faces those at 12 and -8 lie
    // outside the range from -5 to 10, and (55, 75) lies beyond x 50. The blue one at (80, 75) has
    // to be whole.
    const struct {
        int x, y;
        bool isShown;
    } places[] = {{30, 15, true}, {30, 25, false}, {70, 15, false}, {30, 40, true}, {70, 40, false}, {70, 55, true},
                  {15, 75, true}, {25, 75, false}, {35, 75, false}, {45, 75, true}, {55, 75, false}, {80, 75, true}};
    for (const auto& place : places)
        EXPECT_EQ(shown(place.x, place.y), place.isShown) << place.x << ", " << place.y;
}

/// Nobody can tell what such a boundary keeps, but it has to end, however much it cuts.
TEST_P(Scene, clipBoundariesThatCrossEverywhereCutWhatTheyCan) {
    // Successive points are 3.1 radians apart, almost half a turn, so nearly each segment runs
    // across the circle and crosses a great many others.
    ZxGiClipBoundary scribble;
    for (int i = 0; i < 5000; ++i)
        scribble.points.append({50 + 40 * std::cos(i * 3.1), 50 + 40 * std::sin(i * 3.1)});
    // The boundary is taken by reference and used at the draw. The faces and lines are appended
    // before that first draw, so the entity needs no notice of the change.
    Entity* entity = add({}, trueColor(kRed), [&](auto&, auto& geometry) { geometry.pushClipBoundary(&scribble); });
    for (int i = 0; i < 10; ++i) {
        entity->world.push_back(face(0, 0, 100, 100));
        entity->world.push_back(script::line({0, i * 10.5, 0}, {100, i * 10.5, 0}));
    }
    entity->world.push_back([](auto&, auto& geometry) { geometry.popClipBoundary(); });
    draw();
    int inside = 0;
    for (int x = 0; x < kSize; ++x)
        for (int y = 0; y < kSize; ++y)
            if (pixel(x, y) != kBackground) {
                ++inside;
                // The boundary's points lie on a circle with radius 40 around the middle. Nothing
                // may show beyond it, with 5 pixels to spare. The count below makes sure that not
                // simply everything was cut away.
                EXPECT_LT(std::hypot(x - 50, y - 50), 45) << x << ", " << y;
            }
    EXPECT_GT(inside, 1000);
}

/// A block may stand upright: then its clip boundary does, too. One that crosses itself cuts lines and faces alike, and
/// what lies before it doesn't depend on the way its corners run.
TEST_P(Scene, clipBoundariesStandWithTheirBlocks) {
    const std::vector<ZxGePoint2d> star{{50, 95}, {20, 10}, {95, 60}, {5, 60}, {80, 10}};
    const auto clip = [](std::vector<ZxGePoint2d> corners, double front, double back) {
        return [=](auto&, auto& geometry) {
            ZxGiClipBoundary boundary;
            for (const ZxGePoint2d& corner : corners)
                boundary.points.append(corner);
            boundary.clipFront = boundary.clipBack = front != back;
            boundary.frontDistance = front;
            boundary.backDistance = back;
            geometry.pushClipBoundary(&boundary);
        };
    };
    const auto unclip = [](auto&, auto& geometry) { geometry.popClipBoundary(); };
    // Puts the block's y axis along the world's z axis, and its own z axis along the world's -y,
    // towards the camera that is set below. Larger front distances therefore mean nearer to the
    // viewer.
    ZxGeMatrix3d upright; // its plane is that of x and z
    upright.setCoordSystem({7, 30, -20}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
    // The block's point (50, 50) becomes (57, 30, 30), and the view is centred on it. Block
    // coordinates can then be read as pixels again, which the expectations below do.
    const ZxGePoint3d middle = upright * ZxGePoint3d(50, 50, 0);
    view->setView(middle + ZxGeVector3d(0, -500, 0), middle, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    const auto expect = [&](const char* what, int x, int y, bool isShown) {
        EXPECT_EQ(pixel(x, y) != kBackground, isShown) << what << " " << x << ", " << y;
    };

    // The face ends at 45 so that the lines at 50 and 62 are seen on their own. Faces and lines
    // are cut in different ways and both have to leave out the star's inner field.
    Entity* entity = add({}, script::pushTransform(upright), trueColor(kRed), clip(star, 0, 0), face(0, 0, 100, 45),
                         script::line({0, 50.5, 0}, {100, 50.5, 0}), script::line({0, 62.5, 0}, {100, 62.5, 0}), unclip,
                         script::popTransform());
    draw();
    // The points at (50, 40) and (50, 50) lie in the middle, which the outline winds around twice
    // and which counts as outside. (50, 20) is the gap between the lower arms, and (50, 62) lies
    // in the upper arm.
    for (const auto& [x, y, isShown] : {std::tuple(27, 20, true),
                                        {72, 20, true},
                                        {50, 20, false},
                                        {50, 40, false},
                                        {50, 50, false},
                                        {22, 50, true},
                                        {5, 50, false},
                                        {50, 62, true},
                                        {5, 62, false}})
        expect("star", x, y, isShown);

    for (const bool isReversed : {false, true}) {
        std::vector<ZxGePoint2d> corners{{10, 10}, {90, 10}, {90, 90}, {10, 90}};
        if (isReversed)
            std::ranges::reverse(corners);
        change(entity, [&](Entity& e) {
            e.world = {script::pushTransform(upright),
                       trueColor(kRed),
                       clip(corners, 10, -5),
                       face(20, 20, 30, 80, 8),
                       face(40, 20, 50, 80, 12),
                       face(60, 20, 70, 80, -8),
                       unclip,
                       script::popTransform()};
        });
        draw();
        expect("between", 25, 50, true);
        expect("before", 45, 50, false);
        expect("behind", 65, 50, false);
    }
}

// Moves the whole model after its content was drawn. The boundaries have to move with the content
// in all three directions: after a shift by 20 in height everything would lie outside the range
// from -5 to 5 if that stayed where it was.
TEST_P(Scene, clipsMoveWithWhatTheyCut) {
    // The content stays as it is: only where it is shown changes, and with it where it is cut.
    const auto clip = [](auto&, auto& geometry) {
        ZxGiClipBoundary boundary;
        for (const ZxGePoint2d& point :
             {ZxGePoint2d(0, 0), ZxGePoint2d(40, 0), ZxGePoint2d(40, 70), ZxGePoint2d(0, 70)})
            boundary.points.append(point);
        boundary.clipFront = boundary.clipBack = true;
        boundary.frontDistance = 5;
        boundary.backDistance = -5;
        geometry.pushClipBoundary(&boundary);
    };
    add({}, trueColor(kGreen), clip, script::line({10, 10.5, 0}, {60, 10.5, 0}),
        script::polyline({{10, 20.5, 0}, {30, 20.5, 0}, {60, 20.5, 0}}), script::fill(kFillNever),
        script::circle({40, 35, 0}, 8), rectangle(10, 50, 60, 55), face(10, 58, 60, 62), face(10, 64, 60, 68, 8),
        [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    add({}, trueColor(kGreen), clip, script::linetype(db.addLinetype(L"Dashes", {4, -2})->objectId()),
        script::line({10, 5.5, 0}, {60, 5.5, 0}), [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    // Checks one position of the model; dx is how far it has moved to the right. Everything runs
    // up to x 60 but is cut at 40, so 35 + dx is shown and 45 + dx is not.
    const auto check = [&](int dx, const char* when) {
        draw();
        // Dashes of 4 with gaps of 2 fill about 7 of these 10 pixels. From 5 to 8 are accepted,
        // which rules out both a missing line and a solid one.
        EXPECT_GT(count(kGreen, 30 + dx, 5, 39 + dx, 5), 4) << when;
        EXPECT_LT(count(kGreen, 30 + dx, 5, 39 + dx, 5), 9) << when;
        EXPECT_EQ(count(kGreen, 41 + dx, 5, 60 + dx, 5), 0) << when << ", dashes";
        for (const int y : {10, 20, 52, 60}) {
            EXPECT_NE(pixel(35 + dx, y), kBackground) << when << ", " << y;
            EXPECT_EQ(pixel(45 + dx, y), kBackground) << when << ", " << y;
        }
        EXPECT_GT(count(kGreen, 30 + dx, 30, 36 + dx, 40), 0) << when;
        EXPECT_EQ(count(kGreen, 42 + dx, 30, 50 + dx, 40), 0) << when;
        // This face lies at a height of 8, in front of the limit at 5. Its distance to the
        // boundary stays the same in each position, so it must never appear.
        EXPECT_EQ(pixel(20 + dx, 66), kBackground) << when << ", in front of the clip";
    };
    check(0, "new");
    model->setTransform(ZxGeMatrix3d::translation({20, 0, 20}));
    check(20, "moved");
    model->setTransform(ZxGeMatrix3d::translation({5, 0, -20}));
    check(5, "moved again");
}

// Checks polylines with arcs, corners and widths that change along a segment, and ellipses,
// against places worked out from their geometry. The colour comes from layers for the polylines.
TEST_P(Scene, lightweightPolylinesAndEllipsesShow) {
    auto polyline = std::make_unique<ZxDbPolyline>();
    // The second number of a vertex is the bulge of the segment that starts there; 1 is a half
    // circle. From (50.5, 10.5) to (50.5, 30.5) it has a radius of 10 and reaches x 60.5, which is
    // where the arc is looked for.
    polyline->vertices = {{{10.5, 10.5}, 0}, {{50.5, 10.5}, 1}, {{50.5, 30.5}, 0}, {{10.5, 30.5}, 0}};
    polyline->setClosed(true);
    db.addEntity(std::move(polyline), db.addLayer(L"Red", ZxCmEntityColor(0xC2FF0000))->objectId());
    auto wide = std::make_unique<ZxDbPolyline>();
    // Behind the bulge stand the widths at the start and at the end of the segment. The last
    // segment narrows from 6 to 0 over 40 units: at x 55 its half width is about 2.6 and still
    // covers row 91, at x 85 it is about 0.4 and doesn't.
    wide->vertices = {{{10, 50}, 0, 6, 6}, {{50, 50}, 0, 6, 6}, {{50, 90}, 0, 6, 0}, {{90, 90}, 0}};
    db.addEntity(std::move(wide), db.addLayer(L"Green", ZxCmEntityColor(0xC200FF00))->objectId());
    add({}, trueColor(kBlue), script::fill(kFillNever), [](auto&, auto& geometry) {
        geometry.ellipticalArc({80.5, 40.5, 0}, {0, 0, 1}, 15, 5, 0, 2 * std::numbers::pi, 0, kArcSimple);
        // Ends at half a turn, so only the upper half from y 65.5 to 70.5 exists and nothing may
        // be drawn near y 60.
        geometry.ellipticalArc({80.5, 65.5, 0}, {0, 0, 1}, 15, 5, 0, std::numbers::pi, 0, kArcSimple);
    });
    draw();
    const auto near = [&](int x, int y, uint32_t color) { return count(color, x - 1, y - 1, x + 1, y + 1) > 0; };
    EXPECT_TRUE(near(30, 10, kRed));
    EXPECT_TRUE(near(60, 20, kRed)) << "arc";
    EXPECT_TRUE(near(10, 20, kRed)) << "closing segment";
    EXPECT_FALSE(near(30, 20, kRed));
    for (const auto& [x, y] : {std::pair(30, 48), {30, 51}, {52, 48}, {48, 60}, {51, 60}})
        EXPECT_EQ(pixel(x, y), kGreen) << x << ", " << y;
    EXPECT_EQ(pixel(55, 91), kGreen);
    EXPECT_NE(pixel(85, 91), kGreen) << "narrower towards the end";
    EXPECT_NE(pixel(54, 46), kGreen);
    EXPECT_TRUE(near(70, 90, kGreen));
    for (const auto& [x, y] : {std::pair(95, 40), {65, 40}, {80, 45}, {80, 35}, {80, 70}})
        EXPECT_TRUE(near(x, y, kBlue)) << x << ", " << y;
    EXPECT_FALSE(near(80, 60, kBlue)) << "half an ellipse";
}

// The drawing lies millions of units from the origin, and the view shows just 10 of them, 10
// pixels each. Single-precision numbers of this size are half a unit apart, or 5 pixels here, so
// positions must be kept more exactly than that. The arc and the straight piece meet in the middle
// of the picture.
TEST_P(Scene, wideArcsHaveNoGapsBeforeCorners) {
    const ZxGePoint3d corner(4500110, 5400066, 0);
    view->setView(corner + ZxGeVector3d(0, 0, 100), corner, {0, 1, 0}, 10, 10, ZxGsView::kParallel);
    auto wide = std::make_unique<ZxDbPolyline>();
    wide->vertices = {
        {{corner.x - 50, corner.y - 20}, 0.3, 8, 8}, {{corner.x, corner.y}, 0, 8, 8}, {{corner.x + 50, corner.y}, 0}};
    db.addEntity(std::move(wide), db.addLayer(L"Green", ZxCmEntityColor(0xC200FF00))->objectId());
    draw();
    // The band is 8 wide, or 80 pixels, and covers the counted square around the corner
    // completely. A single pixel missing where arc and line meet would make the count fall short
    // of 31 * 31.
    EXPECT_EQ(count(kGreen, 25, 25, 55, 55), 31 * 31);
}

// Draws text in an outline font and in strokes, checks its size, direction and underline by
// counting pixels, and makes sure that letters get no edges when the view draws those of faces.
TEST_P(Scene, textsShow) {
    ZxGiTextStyle letters;
    letters.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilySwiss);
    letters.setTextSize(20);
    ZxGiTextStyle strokes;
    strokes.setTextSize(20);
    const auto write = [](ZxGePoint3d at, ZxGeVector3d along, const wchar_t* text, const ZxGiTextStyle& style) {
        // The length -1 means up to the terminating zero, and false for raw lets codes such as %%u
        // take effect. Style and positions are copied into the step, as it runs after write() has
        // returned.
        return [=](auto&, auto& geometry) { geometry.text(at, {0, 0, 1}, along, text, -1, false, style); };
    };
    // The code %%u switches the underline on between the letters, so the first H has none and the
    // second one has. Below the baseline at y 10 the pixels under the first must be empty and
    // those under the second must not.
    add({}, trueColor(kRed), write({10, 10, 0}, {1, 0, 0}, L"H%%uH", letters));
    add({}, trueColor(kGreen), write({10.5, 60.5, 0}, {1, 0, 0}, L"L", strokes));
    // Written upwards, the letter is turned by a quarter to the left: its long stroke then runs
    // from x 90.5 to 70.5 along y 50.5, which is the strip counted below.
    add({}, trueColor(kBlue), write({90.5, 50.5, 0}, {0, 1, 0}, L"L", strokes));
    // In the drawing's standard style, which is one of strokes.
    add({}, trueColor(0xFFFF00), [](auto&, auto& geometry) {
        geometry.textStandardStyle({40, 60, 0}, {0, 0, 1}, {1, 0, 0}, 10, 1, 0, L"H");
    });
    draw();
    EXPECT_GT(count(kRed, 10, 10, 30, 30), 100);
    EXPECT_GT(count(kRed, 32, 10, 55, 30), 100);
    EXPECT_EQ(count(kRed, 0, 32, 99, 99), 0) << "as high as wanted";
    EXPECT_EQ(count(kRed, 10, 0, 25, 8), 0);
    EXPECT_GT(count(kRed, 35, 0, 50, 8), 10) << "underlined";
    EXPECT_GE(count(kGreen, 9, 59, 11, 81), 18);
    EXPECT_GT(count(0xFFFF00, 40, 60, 52, 71), 12);
    EXPECT_GE(count(kBlue, 69, 49, 91, 51), 18) << "upwards";

    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(255, 255, 255));
    view->setVisualStyle(style);
    draw();
    EXPECT_EQ(count(0xFFFFFF, 0, 0, 99, 99), 0) << "letters have no edges";
}

// Draws one of each kind of body, a curve and a set of polygons, and looks at places that tell
// them from simpler shapes, such as the hole of the torus or the darker side of the sphere.
TEST_P(Scene, solidsSplinesAndPolygonSetsShow) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(kRed), [](auto&, ZxGiWorldGeometry& geometry) {
        geometry.sphere({15, 15, 0}, 10);
        geometry.box({30, 5, 0}, {20, 0, 0}, {0, 20, 0}, {0, 0, 5});
        geometry.cylinder({65, 15, 0}, {0, 0, 8}, 10);
        geometry.torus({88, 15, 0}, 8, 2, {0, 0, 1});
        geometry.cone({15, 40, 0}, {0, 0, 9}, 10);
    });
    add({}, trueColor(kGreen), [](auto&, auto& geometry) {
        ZxArray<ZxGePoint3d> control;
        ZxArray<double> knots, weights;
        for (const ZxGePoint3d& point : {ZxGePoint3d(30, 30, 0), ZxGePoint3d(50, 70, 0), ZxGePoint3d(70, 30, 0)})
            control.append(point);
        for (double knot : {0, 0, 0, 1, 1, 1})
            knots.append(knot);
        // Degree 2 with three points and these knots is a single parabola arc without weights. Its
        // middle is a quarter of the first point, half of the second and a quarter of the third:
        // (50, 50), where the green is looked for.
        geometry.spline(2, control, knots, weights, 0);
    });
    add({}, [](auto&, auto& geometry) {
        const uint32_t copies = 2, corners = 4;
        const ZxGePoint3d places[] = {{10, 70, 0}, {40, 70, 0}},
                          square[] = {{0, 0, 0}, {20, 0, 0}, {20, 20, 0}, {0, 20, 0}};
        const ZxCmEntityColor outline(0xC2000000 | kGreen), fill(0xC2000000 | kBlue);
        // Draws one kind of polygon, a square, at two places. The counts are given as arrays with
        // one entry per kind, so here they point to single numbers.
        geometry.polyPolygon(1, &copies, places, &corners, square, &outline, nullptr, &fill, nullptr);
    });
    draw();
    for (const auto& [x, y, isShown] : {std::tuple(15, 15, true),
                                        {7, 7, false},
                                        {40, 15, true},
                                        {65, 15, true},
                                        {88, 15, false},
                                        {88, 23, true},
                                        {15, 40, true}})
        EXPECT_EQ(red(pixel(x, y)) > 60, isShown) << x << ", " << y;
    // (22, 11) is about 8 units from the sphere's centre, close to its rim at 10. The surface
    // turns away there and has to be darker than in the middle; a flat disc would be evenly red.
    EXPECT_GT(red(pixel(15, 15)), red(pixel(22, 11)) + 10) << "round";
    EXPECT_GT(count(kGreen, 49, 48, 51, 51), 0) << "spline";
    for (int x : {20, 50}) {
        EXPECT_GT(blue(pixel(x, 80)), 200);
        EXPECT_GT(count(kGreen, x, 69, x, 71), 0);
    }
}

// Endless lines and rays have no extents that could be compared with a view. They have to appear
// wherever the camera goes along them, and a ray must not appear behind its start.
TEST_P(Scene, endlessLinesReachEveryView) {
    // The two points fix the direction, not the length: although they are one unit apart, the line
    // has to cross the whole picture.
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.xline({20, 30.5, 0}, {21, 30.5, 0}); });
    add({}, trueColor(kGreen), [](auto&, auto& geometry) { geometry.ray({50.5, 50, 0}, {50.5, 51, 0}); });
    draw();
    for (int x : {1, 50, 98})
        EXPECT_GT(count(kRed, x, 29, x, 31), 0) << x;
    EXPECT_GT(count(kGreen, 49, 95, 51, 95), 0);
    // The ray starts at y 50 and goes upwards, so nothing of it may be seen below.
    EXPECT_EQ(count(kGreen, 0, 0, 99, 48), 0);
    lookAt({5000, 0, 0});
    draw();
    EXPECT_GT(count(kRed, 50, 29, 50, 31), 0);
    lookAt({0, 5000, 0});
    draw();
    EXPECT_GT(count(kGreen, 49, 50, 51, 50), 0);
    // Far below, neither line is in sight: the red one is at y 30.5 and the ray starts at 50. The
    // picture must be empty, which also shows that the lines aren't simply drawn in each view.
    lookAt({0, -5000, 0});
    draw();
    EXPECT_EQ(count(kBackground, 0, 0, 99, 99), kSize * kSize);

    // Whatever the elevation, from above and from the side.
    double y = 60.5;
    // One line lies extremely deep, one below and one above the plane of the others. None may be
    // lost through the range of depths that the view covers.
    for (double z : {-1e6, -500.0, 400.0}) {
        add({}, trueColor(kBlue), [=](auto&, auto& geometry) { geometry.xline({0, y, z}, {1, y, z}); });
        y += 10;
    }
    lookAt({0, 0, 0});
    draw();
    for (int row : {60, 70, 80})
        for (int x : {1, 98})
            EXPECT_GT(count(kBlue, x, row - 1, x, row + 1), 0) << row;
    // Looks from the side at height -500. Of the blue lines only the second is there; the others
    // are at -1000000 and 400, far outside the 100 units shown. It has to cross the middle row.
    view->setView({100, -100, -500}, {0, 0, -500}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    draw();
    for (int x : {1, 50, 98})
        EXPECT_GT(count(kBlue, x, 48, x, 52), 0) << x;
}

// The outlines of a region are passed as one list of points, which the counts divide: the first
// four make the outer square and the next four the one inside it. A loop within another cuts a
// hole.
TEST_P(Scene, clipRegionsMayHaveHolesOrLieOutside) {
    add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    const ZxGsDCPoint loops[] = {{10, 10}, {90, 10}, {90, 90}, {10, 90}, {30, 30}, {70, 30}, {70, 70}, {30, 70}};
    const uint32_t counts[] = {4, 4};
    view->setClipRegion(2, counts, loops);
    draw();
    EXPECT_EQ(pixel(5, 5), kBackground);
    EXPECT_EQ(pixel(20, 50), kRed);
    EXPECT_EQ(pixel(50, 50), kBackground);
    // This region lies entirely to the right of the picture. It must hide everything; treating it
    // as no region at all would show the red rectangle.
    const ZxGsDCPoint outside[] = {{200, 10}, {290, 10}, {290, 90}};
    const uint32_t three[] = {3};
    view->setClipRegion(1, three, outside);
    draw();
    EXPECT_EQ(pixel(50, 50), kBackground);
}

// A region's lower left pixels belong to it and the upper right ones don't: from 10 to 60 the last
// pixel shown is 59. The exception is the rim of the view, where a region up to 99 includes pixel
// 99.
TEST_P(Scene, clipRegionsEndWhereTheirPixelsDo) {
    add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    const uint32_t count = 4;
    const ZxGsDCPoint part[] = {{10, 10}, {60, 10}, {60, 60}, {10, 60}};
    view->setClipRegion(1, &count, part);
    draw();
    EXPECT_EQ(pixel(10, 10), kRed);
    EXPECT_EQ(pixel(59, 59), kRed);
    EXPECT_EQ(pixel(30, 9), kBackground);
    EXPECT_EQ(pixel(60, 30), kBackground);
    const ZxGsDCPoint whole[] = {{0, 0}, {99, 0}, {99, 99}, {0, 99}};
    view->setClipRegion(1, &count, whole);
    draw();
    EXPECT_EQ(pixel(0, 0), kRed);
    EXPECT_EQ(pixel(99, 99), kRed);
}

// The background has to fill places without any view as well as views to which no model was added.
// The first view is moved to the upper right, so that (0, 0) belongs to none.
TEST_P(Scene, viewsWithoutAModelShowTheBackgroundOfTheDevice) {
    device->setBackgroundColor(0xFFFF0000); // red lowest
    view->setViewport({50, 50, 99, 99});
    ZxGsView* empty = kernel->createView();
    empty->setViewport({10, 10, 39, 39});
    device->add(empty);
    draw();
    EXPECT_EQ(pixel(0, 0), kBlue);
    EXPECT_EQ(pixel(20, 20), kBlue);
    // The view is taken off the device before it is deleted, so that the device doesn't keep a
    // pointer to it.
    device->erase(empty);
    kernel->deleteView(empty);
}

TEST_P(Scene, imagesShowTheirPixels) {
    add({}, trueColor(kGreen), [](auto&, auto& geometry) {
        const uint32_t pixels[] = {0xFFFF0000, 0xFF0000FF, 0xFF00FF00,
                                   0x00FFFFFF}; // red, blue; above them green, nothing
        // The four values are two rows of two pixels, beginning at the bottom. Spread over 40 by
        // 40 units from (10, 10), each becomes a square of 20 units, so (45, 15) lies in the
        // second one. The fourth has no alpha and lets the background show.
        const ZxGiImageBGRA32 image{2, 2, pixels};
        geometry.image(image, {10, 10, 0}, {40, 0, 0}, {0, 40, 0}, 1);
    });
    draw();
    EXPECT_EQ(pixel(15, 15), kRed);
    EXPECT_EQ(pixel(45, 15), kBlue);
    EXPECT_EQ(pixel(15, 45), kGreen);
    EXPECT_EQ(pixel(45, 45), kBackground);
    EXPECT_EQ(pixel(55, 30), kBackground);
}

// Fills areas given by boundary curves, once with a plain fill and once with a hatch, and checks
// the fill, the hole, the spacing of the lines and that nothing leaves the outline.
TEST_P(Scene, areasShowTheirFillsAndHatches) {
    // A square with a round hole, once plain and once hatched.
    const auto area = [](double x, double y) {
        return [=](auto&, auto& geometry) {
            // The curves meet at their ends but don't all run the same way: the right side goes
            // from top to bottom, although the bottom one ends at its lower end. Joining them to
            // an outline has to turn some of them round.
            ZxGeLineSeg2d bottom({x, y}, {x + 40, y}), right({x + 40, y + 40}, {x + 40, y}),
                top({x + 40, y + 40}, {x, y + 40}), left({x, y + 40}, {x, y});
            ZxGeCircArc2d hole({x + 20, y + 20}, 10);
            ZxArray<ZxGeCurve2d*> outside, inside;
            for (ZxGeCurve2d* curve : std::initializer_list<ZxGeCurve2d*>{&bottom, &right, &top, &left})
                outside.append(curve);
            inside.append(&hole);
            geometry.edge(outside);
            geometry.edge(inside);
        };
    };
    ZxGiHatchPattern pattern;
    ZxArray<ZxGiHatchPatternDefinition> families;
    // One family of level lines: angle 0, starting at y 0.5, with a distance of 10. The lines thus
    // lie at 10.5, 20.5 and so on, and the rows 3 to 7 above each one have to be empty.
    families.append(ZxGiHatchPatternDefinition(0, 0, 0.5, 0, 10));
    pattern.setPatternLines(families);
    // The step keeps just the pointer, so the fill has to outlive the draws; plain and the pattern
    // are locals of the test for that reason. Null ends the fill and has to come after the area's
    // edges.
    const auto fill = [](const ZxGiFill* fill) {
        return [=](ZxGiSubEntityTraits& traits, auto&) { traits.setFill(fill); };
    };
    const ZxGiFill plain;
    add({}, trueColor(kRed), fill(&plain), area(5, 5), fill(nullptr));
    add({}, trueColor(kGreen), fill(&pattern), area(55, 5), fill(nullptr));
    draw();
    EXPECT_EQ(pixel(10, 10), kRed);
    EXPECT_EQ(pixel(40, 40), kRed);
    EXPECT_EQ(pixel(25, 25), kBackground);
    EXPECT_EQ(pixel(50, 25), kBackground);
    for (int y : {10, 20, 30, 40}) {
        EXPECT_GT(count(kGreen, 60, y - 1, 60, y + 1), 0) << y;
        EXPECT_EQ(count(kGreen, 60, y + 3, 60, y + 7), 0) << y;
    }
    // The hole has a radius of 10 around (75, 25). The hatch line at 20.5 would cross it and has
    // to be interrupted.
    EXPECT_EQ(count(kGreen, 75, 17, 75, 33), 0) << "hole";
    EXPECT_EQ(count(kGreen, 97, 0, 99, 99), 0);
}

// An entity may set a fill or hide its geometry and never undo it. Such a state must end with the
// entity, whether another one follows, it is nested in another, or it is itself drawn a second
// time.
TEST_P(Scene, whatAnEntityLeavesOpenEndsWithIt) {
    const ZxGiFill plain;
    auto* filled = add({}, trueColor(kRed), [&](ZxGiSubEntityTraits& traits, auto& geometry) {
        traits.setFill(&plain);
        // The triangle is closed while the fill is still set, and nothing resets the fill
        // afterwards. The line added below has to appear all the same.
        script::boundary({{10, 10}, {40, 10}, {40, 40}})(traits, geometry);
    });
    // Nor what a nested one leaves open, or closes, in the fill of the entity around it.
    ScriptedEntity<> part;
    part.world = {[](ZxGiSubEntityTraits& traits, auto&) { traits.setFill(nullptr); }};
    add({}, trueColor(kGreen), [&](ZxGiSubEntityTraits& traits, auto& geometry) {
        traits.setFill(&plain);
        // The nested entity sets the fill to null. The circle comes after it and is still to be
        // filled with the fill of the entity around it.
        geometry.draw(&part);
        ZxGeCircArc2d circle({75, 30}, 10);
        ZxArray<ZxGeCurve2d*> loop;
        loop.append(&circle);
        geometry.edge(loop);
        traits.setFill(nullptr);
    });
    add({}, trueColor(kGreen), script::line({10, 60.5, 0}, {90, 60.5, 0}));
    draw();
    EXPECT_EQ(pixel(75, 30), kGreen);
    EXPECT_EQ(pixel(35, 20), kRed);
    EXPECT_EQ(pixel(50, 60), kGreen);

    // Hidden at the end of a draw, but not at the start of the next one.
    change(filled, [](Entity& entity) {
        entity.world = {trueColor(kBlue), script::line({10, 20.5, 0}, {90, 20.5, 0}),
                        [](ZxGiSubEntityTraits& traits, auto&) { traits.setSelectionGeom(true); }};
    });
    draw();
    // An edit that alters nothing, made to have the entity drawn once more. The mark it set at its
    // end must not reach the line at its beginning this time.
    change(filled, [](Entity&) {});
    draw();
    EXPECT_EQ(pixel(50, 20), kBlue);
}

// An entity reads the colour and the linetype it starts with, changes both and sets them back. The
// values read must be those of the entity itself, otherwise the second line would come out red,
// dashed or in a default colour.
TEST_P(Scene, entitiesCanPutBackTheTraitsThatTheyFound) {
    const ZxDbObjectId dashes = db.addLinetype(L"DASHED", {10, -10})->objectId();
    auto entity = std::make_unique<Entity>();
    entity->setColor(ZxCmEntityColor(0xC200FF00));
    entity->setLinetypeId(db.continuousLinetype());
    entity->world = {[=](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry& geometry) {
        const ZxCmEntityColor color = traits.trueColor();
        const ZxDbObjectId formerLinetype = traits.lineTypeId();
        const auto line = [&](double y) { script::line({10, y, 0}, {90, y, 0})(traits, geometry); };
        traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
        traits.setLineType(dashes);
        line(20.5);
        traits.setTrueColor(color);
        traits.setLineType(formerLinetype);
        line(40.5);
    }};
    db.addEntity(std::move(entity), {});
    draw();
    // With dashes and gaps of 10, about 40 of the 80 pixels are red; 60 or more would mean a solid
    // line. The second line must be solid again, with all 70 counted pixels green.
    EXPECT_LT(count(kRed, 10, 20, 89, 20), 60);
    EXPECT_EQ(count(kGreen, 15, 40, 84, 40), 70);
}

// Only the colour changes between the draws, while the shape stays the same. Even if just the
// colour is updated, the cut made by the boundary has to be kept.
TEST_P(Scene, recolouredLinesStayClipped) {
    // Shared with the step, which reads it during each draw. The test changes the value and then
    // reports the entity as changed, because a new value behind a pointer can't be noticed
    // otherwise.
    const auto color = std::make_shared<uint32_t>(kRed);
    auto* entity = add(
        {},
        [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            traits.setTrueColor(ZxCmEntityColor(0xC2000000 | *color));
            ZxGiClipBoundary boundary;
            // At y 10.5 this triangle is open from about x 23.5 to 76.5. The line runs from 0 to
            // 99, so 50 shows and both 10 and 90 are cut off.
            for (const ZxGePoint2d& corner : {ZxGePoint2d(20, 0), ZxGePoint2d(80, 0), ZxGePoint2d(50, 90)})
                boundary.points.append(corner);
            geometry.pushClipBoundary(&boundary);
        },
        script::line({0, 10.5, 0}, {99, 10.5, 0}), [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    for (uint32_t next : {kRed, kGreen, kBlue}) {
        *color = next;
        entity->changed();
        draw();
        EXPECT_EQ(pixel(50, 10), next);
        EXPECT_EQ(pixel(10, 10), kBackground);
        EXPECT_EQ(pixel(90, 10), kBackground);
    }
}

// Erases and restores a block, its insert and its content in different orders, with a draw in
// between. Whatever the order, the rectangle must show as soon as all three are there, and not
// before.
TEST_P(Scene, erasedBlocksGoAndComeBackWithAndWithoutTheirInserts) {
    auto* block = db.addBlock(L"Block");
    auto part = std::make_unique<Entity>();
    part->world = {trueColor(kRed), rectangle(10, 10, 20, 20)};
    const ZxDbObjectId partId = db.addEntity(std::move(part), {}, block->objectId())->objectId();
    Entity* insert = add({}, script::draw(block));
    draw();
    for (const bool erased : {true, false}) {
        db.erase(block->objectId(), erased);
        draw();
        EXPECT_EQ(pixel(15, 15), erased ? kBackground : kRed);
    }
    db.erase(insert->objectId());
    db.erase(block->objectId());
    draw();
    EXPECT_EQ(pixel(15, 15), kBackground);
    // The insert returns first, while its block is still erased. It has nothing to show in that
    // draw but must pick up the block when that comes back.
    db.erase(insert->objectId(), false);
    draw();
    db.erase(block->objectId(), false);
    draw();
    EXPECT_EQ(pixel(15, 15), kRed);
    // What comes back into an empty block while that is erased shows with it.
    db.erase(partId);
    draw();
    for (const auto& [id, erased] : {std::pair(block->objectId(), true), {partId, false}, {block->objectId(), false}})
        db.erase(id, erased);
    draw();
    EXPECT_EQ(pixel(15, 15), kRed);
}

// An entity that draws separately for each view is made anew by two different hints in a row, with
// and without jobs. Its own colour has to survive, although no step of its script sets one.
TEST_P(Scene, partsForTheViewKeepTheirColourWhenAllIsMadeAnew) {
    for (const bool jobs : {false, true}) {
        Spanlet::global()->config()->gsPath = jobs;
        auto line = std::make_unique<Entity>();
        line->setColor(ZxCmEntityColor(0xC2000000 | kGreen));
        line->viewport = {script::line({10, 15.5, 0}, {20, 15.5, 0})};
        // Says that the world part isn't all there is, so the steps for the viewport are asked
        // for. Without it the line wouldn't be drawn.
        line->worldComplete = false;
        const ZxDbObjectId id = db.addEntity(std::move(line))->objectId();
        draw();
        model->invalidate(ZxGsModel::kHintPerView);
        model->invalidate(ZxGsModel::kHintWorldResults);
        draw();
        EXPECT_EQ(pixel(15, 15), kGreen) << jobs;
        db.erase(id);
    }
    // The setting belongs to the whole process and the loop ends with it switched on. It is reset
    // so that later tests don't run with it.
    Spanlet::global()->config()->gsPath = false;
}

// One entity holds a small band that depends on a linetype and a large shell that doesn't. A
// change of some other linetype makes the band anew, and the shell must not get lost in that.
TEST_P(Scene, largeShellsStayWhenAnotherLinetypeChanges) {
    auto* dashes = db.addLinetype(L"DASHED", {3, -2});
    add({}, script::linetype(dashes->objectId()), script::line({10, 60, 0}, {90, 60, 0}));
    add({}, trueColor(kGreen), [this](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry& geometry) {
        // A band whose linetype comes from the insert: all that is drawn with it is made anew when linetypes change.
        traits.setLineType(db.byBlockLinetype());
        ZxDbPolyline band;
        band.vertices = {{{80, 80}, 0, 4, 4}, {{90, 80}, 0, 4, 4}};
        geometry.pline(band);
        std::vector<ZxGePoint3d> points;
        std::vector<int32_t> faces;
        // Makes 150 strips of 0.2 units, from x 10 to 40, that share no corners: 600 points, and
        // five numbers per strip in the face list, its corner count and four indices.
        for (int i = 0; i < 150; ++i) {
            const double x = 10 + i * 0.2;
            points.insert(points.end(), {{x, 10, 0}, {x + 0.2, 10, 0}, {x + 0.2, 40, 0}, {x, 40, 0}});
            faces.insert(faces.end(), {4, i * 4, i * 4 + 1, i * 4 + 2, i * 4 + 3});
        }
        // The second length is that of the face list with its counts, 750 numbers, not the number
        // of faces.
        geometry.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr,
                       nullptr, nullptr, false);
    });
    draw();
    EXPECT_EQ(pixel(30, 30), kGreen);
    dashes->changed();
    draw();
    EXPECT_EQ(pixel(30, 30), kGreen);
}

// A see-through band that crosses itself must look as if laid down once. Half-transparent green on
// black gives 0x80; where two layers were blended it would be about 0xC0. So the picture may hold
// just two colours.
TEST_P(Scene, seeThroughBandsThatCrossThemselvesAreEven) {
    const std::vector<ZxDbPolyline::Vertex> shapes[] = {
        {{{10, 10}, 0, 6, 6}, {{90, 90}, 0, 6, 6}, {{90, 10}, 0, 6, 6}, {{10, 90}, 0, 6, 6}},
        // The sharp corners take more from the arcs than one of their pieces has.
        {{{20, 20}, 0, 10, 10},
         {{80, 20}, 0.8, 10, 10},
         {{80, 80}, 0, 10, 10},
         {{30, 10}, -0.8, 10, 10},
         {{20, 70}, 0, 10, 10}}};
    for (const auto& vertices : shapes)
        for (const bool jobs : {false, true}) {
            Spanlet::global()->config()->gsPath = jobs;
            Entity* band = add({}, trueColor(kGreen), [&](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
                ZxDbPolyline polyline;
                polyline.vertices = vertices;
                geometry.pline(polyline);
            });
            band->setTransparency(ZxCmTransparency(0x02000080u));
            band->setLinetypeId(db.continuousLinetype());
            band->changed();
            draw();
            // Collects the different colours of the picture, without the highest byte. A set finds
            // even a single pixel that was blended twice or only partly.
            std::set<uint32_t> colors;
            for (const uint32_t color : frame())
                colors.insert(color & 0xFFFFFF);
            EXPECT_EQ(colors, (std::set<uint32_t>{0, 0x008000})) << vertices.size() << ' ' << jobs;
            // Erased at the end of each round so that the next band doesn't lie over this one,
            // which would darken or lighten the crossing and fail the check.
            db.erase(band->objectId());
        }
    Spanlet::global()->config()->gsPath = false;
}

// Content with an orientation transform turns with the camera without being changed itself. After
// a turn of the view its picture has to equal the one made after everything was thrown away. The
// cases are those whose result depends on the screen or the direction: dashes, wide lines, buffers
// and boundaries.
TEST_P(Scene, contentThatFacesTheCameraTurnsWithItAsAWhole) {
    constexpr uint32_t facingEye = 1;
    const ZxDbObjectId dashed = db.addLinetype(L"DASHED", {6, -4})->objectId();
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {6});
    fence->addDash(-4, fence->objectId());
    const auto line = script::polyline({{0, 5, 0}, {40, 5, 0}, {40, 12, 0}});
    const auto wide = [](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        ZxDbPolyline polyline;
        polyline.vertices = {{{0, 5}, 0, 6, 6}, {{40, 5}, 0, 6, 6}};
        geometry.pline(polyline);
    };
    const auto buffer = [](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        // Nine numbers, three per corner: one triangle around the position that the transform
        // below sets, not around the world's origin.
        const float corners[] = {-30, -10, 0, -10, -10, 0, -30, 10, 0};
        ZxGiRenderBufferDescription d;
        d.kind = d.valuesPerVertex = 3;
        d.values = corners;
        d.valueCount = 9;
        geometry.renderBuffer(d);
    };
    const auto clip = [](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        ZxGiClipBoundary boundary;
        for (const ZxGePoint2d& corner : {ZxGePoint2d(20, 20), ZxGePoint2d(70, 20), ZxGePoint2d(70, 70)})
            boundary.points.append(corner);
        geometry.pushClipBoundary(&boundary);
    };
    using Step = std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>;
    const std::tuple<const char*, Step, Step> cases[] = {
        {"dashes", script::linetype(dashed), line},
        {"dashes cut by the host", script::linetype(fence->objectId()), line},
        {"wide dashes", script::linetype(dashed), wide},
        {"render buffer", trueColor(kRed), buffer},
        {"boundary", clip, line}};
    for (const auto& [name, before, content] : cases) {
        SCOPED_TRACE(name);
        Entity* entity = add(
            {}, before,
            [](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
                // Moves the content's origin to the middle of the picture, then turns it towards
                // the camera. These are two transforms, so two have to be popped at the end. In
                // the last case the boundary is set before them: it stays in the plane of the
                // drawing while the line turns.
                geometry.pushPositionTransform(0, {50, 50, 0});
                geometry.pushOrientationTransform(facingEye);
            },
            content, script::popTransform(), script::popTransform());
        draw();
        // Turns the camera by one radian around its line of sight, by tilting what is up. The sine
        // and cosine keep that vector at length 1.
        view->setView({50, 50, 100}, {50, 50, 0}, {std::sin(1.0), std::cos(1.0), 0}, kSize, kSize, ZxGsView::kParallel);
        draw();
        const std::vector<uint32_t> turned = frame();
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        EXPECT_TRUE(turned == frame());
        // Makes sure that the two equal pictures aren't both empty: at least six pixels have to
        // differ from the background.
        EXPECT_LT(count(kBackground, 0, 0, kSize - 1, kSize - 1), kSize * kSize - 5);
        db.erase(entity->objectId());
        lookAt({0, 0, 0});
    }
}

// A line in device coordinates stays at its pixels while the view zooms. A green rectangle in
// world coordinates is there for comparison.
TEST_P(Scene, deviceCoordinatesStayWhereverTheCameraLooks) {
    auto* entity = add({});
    change(entity, [](Entity& e) {
        e.worldComplete = false;
        e.viewport = {[](ZxGiSubEntityTraits& traits, ZxGiViewportGeometry& geometry) {
            const ZxGePoint3d line[] = {{10, 20.5, 0}, {60, 20.5, 0}};
            traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
            geometry.polylineDc(2, line);
        }};
    });
    add({}, trueColor(kGreen), rectangle(70, 70, 80, 80));
    const auto look = [&](double size) {
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, size, size, ZxGsView::kParallel);
        draw();
        EXPECT_EQ(pixel(15, 20), kRed) << size;
        EXPECT_EQ(pixel(55, 20), kRed) << size;
        EXPECT_EQ(pixel(65, 20), kBackground) << size;
    };
    for (double size : {100.0, 200.0, 70.0})
        look(size);
    // In the last view 70 units fill 100 pixels, so the rectangle from 70 to 80 is shown from
    // about 78.6 to 92.9. Green at 85 proves that the view really did zoom while the line stayed.
    EXPECT_EQ(pixel(85, 85), kGreen);
}

// Draws a frame on the very rim of the viewport, as a line and as a filled area, for a viewport
// that fills the window and one that doesn't. Not one pixel of the rim may be missing, and the
// line may not be wider than one pixel.
TEST_P(Scene, deviceCoordinatesReachTheOutermostPixels) {
    bool filled = false;
    auto* entity = add({});
    change(entity, [&](Entity& e) {
        e.worldComplete = false;
        e.viewport = {[&](ZxGiSubEntityTraits& traits, ZxGiViewportGeometry& geometry) {
            ZxGsDCRect rect;
            // The viewport's right and top are its last pixels, not the ones after them. With 0 to
            // 99 the frame therefore runs from 0 to 99.
            view->getViewport(rect);
            const double x0 = rect.left, y0 = rect.bottom, x1 = rect.right, y1 = rect.top;
            const ZxGePoint3d frame[] = {{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}, {x0, y0, 0}};
            traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
            traits.setFillType(filled ? kFillAlways : kFillNever);
            if (filled)
                geometry.polygonDc(4, frame);
            else
                geometry.polylineDc(5, frame);
            constexpr uint32_t fromPixel = 3;
            // The position is counted from the viewport's lower left corner. Subtracting that
            // corner puts the short green line at pixel (40, 30) of the window for both viewports.
            geometry.pushPositionTransform(fromPixel, {40.5 - x0, 30.5 - y0, 0});
            const ZxGePoint3d line[] = {{-4, 0, 0}, {4, 0, 0}};
            traits.setTrueColor(ZxCmEntityColor(0xC200FF00));
            geometry.polylineWithNormal(2, line, nullptr, -1);
            geometry.popModelTransform();
        }};
    });
    const ZxGsDCRect whole{0, 0, kSize - 1, kSize - 1}, part{20, 10, 69, 79};
    for (const ZxGsDCRect& rect : {whole, part}) {
        view->setViewport(rect);
        for (const auto& [projection, fill] :
             {std::pair(ZxGsView::kParallel, false), {ZxGsView::kPerspective, false}, {ZxGsView::kParallel, true}}) {
            view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, projection);
            // Set before the entity is reported as changed, as the callback reads this variable
            // when it draws.
            filled = fill;
            entity->changed();
            draw();
            const int x0 = rect.left, y0 = rect.bottom, x1 = rect.right, y1 = rect.top;
            // Adds up the pixels of the four sides that aren't red. The corners are looked at
            // twice, which doesn't matter because the sum has to be 0.
            int missing = 0;
            for (int x = x0; x <= x1; ++x)
                missing += (pixel(x, y0) != kRed) + (pixel(x, y1) != kRed);
            for (int y = y0; y <= y1; ++y)
                missing += (pixel(x0, y) != kRed) + (pixel(x1, y) != kRed);
            EXPECT_EQ(missing, 0) << "filled " << fill;
            if (!fill)
                EXPECT_EQ(pixel(40, 30), kGreen);
            // One pixel further inside tells the two kinds apart: within a thin frame there is
            // background, within a filled area there is red.
            EXPECT_EQ(pixel(x0 + 1, y0 + 1), fill ? kRed : kBackground);
            EXPECT_EQ(pixel(x1 - 1, y1 - 1), fill ? kRed : kBackground);
        }
    }
}

// Sets and removes a clip region, then makes the window smaller and larger. What the view had
// before must not limit it afterwards: pixel (80, 80) returns with the region gone, and (90, 90)
// after the window was just 60 wide.
TEST_P(Scene, windowAndClipRegionChange) {
    add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    draw();
    const ZxGsDCPoint region[] = {{10, 10}, {60, 10}, {60, 60}, {10, 60}};
    const uint32_t count = 4;
    view->setClipRegion(1, &count, region);
    draw();
    EXPECT_EQ(pixel(30, 30), kRed);
    EXPECT_EQ(pixel(80, 80), kBackground);
    EXPECT_EQ(pixel(5, 5), kBackground);
    view->removeClipRegion();
    draw();
    EXPECT_EQ(pixel(80, 80), kRed);
    // The window changes first, then the device learns of it, and the viewport is fitted last. The
    // view still covers 100 units, now on 60 pixels, so the red rectangle fills it.
    window.resize(60, 60);
    device->onSize(60, 60);
    view->setViewport({0, 0, 59, 59});
    draw();
    EXPECT_EQ(pixel(50, 50), kRed);
    window.resize(150, 150);
    device->onSize(150, 150);
    view->setViewport({0, 0, 99, 99});
    draw();
    EXPECT_EQ(pixel(90, 90), kRed);
    // The window has 150 pixels but the view ends at 99, so this place belongs to no view.
    EXPECT_EQ(pixel(120, 120), kBackground);
}

// Two lines at heights 0 and 20 run across faces at height 10, one solid and one see-through. The
// lines are added first, so it is the height and not the order that decides.
TEST_P(Scene, linesAndTransparentFacesHideByDepth) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(kBlue), script::line({10, 30.5, 0}, {90, 30.5, 0}));
    add({}, trueColor(kBlue), script::line({10, 50.5, 20}, {90, 50.5, 20}));
    add({}, trueColor(kRed), face(20, 20, 40, 60, 10));
    add({}, trueColor(kRed), transparent(0x80), face(60, 20, 80, 60, 10));
    draw();
    EXPECT_EQ(pixel(15, 30), kBlue);
    EXPECT_EQ(blue(pixel(30, 30)), 0);
    EXPECT_EQ(pixel(30, 50), kBlue);
    // The lower line shines half through the see-through face: 127 of 255 blue, mixed with some
    // red. The upper line at y 50 keeps its full colour over both faces.
    EXPECT_NEAR(blue(pixel(70, 30)), 127, 4);
    EXPECT_GT(red(pixel(70, 30)), 60);
    EXPECT_EQ(pixel(70, 50), kBlue);
}

// Follows colours through two levels of blocks. Colour 0 takes that of the insert and 256 that of
// the layer; content on no layer takes the layer of the insert as well. The outer block shows the
// inner one twice, the second time 30 units higher.
TEST_P(Scene, nestedBlocksResolveColours) {
    auto* blue = db.addLayer(L"Blue", ZxCmEntityColor(0xC20000FF));
    auto* red = db.addLayer(L"Red", ZxCmEntityColor(0xC2FF0000));
    auto* inner = db.addBlock(L"Inner");
    auto* outer = db.addBlock(L"Outer");
    const auto put = [&](auto* block, ZxDbObjectId layer, auto... steps) {
        auto e = std::make_unique<Entity>();
        e->world = {steps...};
        db.addEntity(std::move(e), layer, block->objectId());
    };
    put(inner, {}, script::color(0), rectangle(10, 10, 20, 20));
    put(inner, blue->objectId(), script::color(256), rectangle(30, 10, 40, 20));
    put(inner, {}, script::color(256), rectangle(50, 10, 60, 20)); // layer 0 in a block
    put(outer, red->objectId(), script::color(0), script::draw(inner));
    put(outer, red->objectId(), script::color(256), script::pushTransform(ZxGeMatrix3d::translation({0, 30, 0})),
        script::draw(inner), script::popTransform());
    add(blue->objectId(), trueColor(kGreen), script::draw(outer));
    draw();
    // In the lower row the first rectangle asks its insert, which asks the green one around it.
    // The second has the blue layer of its own. The third takes the layer of the insert in the
    // outer block, which is red. In the upper row that insert has the colour of its layer, so the
    // first one turns red, too.
    EXPECT_EQ(pixel(15, 15), kGreen);
    EXPECT_EQ(pixel(35, 15), kBlue);
    EXPECT_EQ(pixel(55, 15), kRed);
    EXPECT_EQ(pixel(15, 45), kRed);
    EXPECT_EQ(pixel(35, 45), kBlue);
    EXPECT_EQ(pixel(55, 45), kRed);
    // Reaches the rectangles that get their colour from this layer through one or two inserts,
    // although none of them lies on it directly.
    red->setColor(ZxCmEntityColor(0xC2FFFF00));
    draw();
    EXPECT_EQ(pixel(15, 45), 0xFFFF00u);
    EXPECT_EQ(pixel(55, 15), 0xFFFF00u);
}

// A layer has values of its own for one viewport. Three views show the same model: the fixture's
// own, one for that viewport and one for another. Just the second may differ, also after the
// values change and after the view has been off the device.
TEST_P(Scene, viewportsOverrideWhatTheirLayersShow) {
    Spanlet::global()->config()->perViewportLayers = true;
    auto* layer = db.addLayer(L"Plan", ZxCmEntityColor(0xC2FF0000));
    const ZxDbObjectId plan = db.add(std::make_unique<ZxDbViewport>(), ZxDbObjectId())->objectId();
    const ZxDbObjectId other = db.add(std::make_unique<ZxDbViewport>(), ZxDbObjectId())->objectId();
    // Starts from the layer's general values so that just the colour differs for this viewport.
    layer->viewportValues[plan] = layer->values;
    layer->viewportValues[plan].color = ZxCmEntityColor(0xC200FF00);
    add(layer->objectId(), script::color(256), rectangle(0, 0, 100, 100));
    draw(); // the layer is read where there is no viewport
    EXPECT_EQ(pixel(10, 10), kRed);
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    std::vector<ZxGsView*> views;
    for (const ZxDbObjectId id : {plan, other}) {
        ZxGsClientViewInfo info;
        info.viewportObjectId = id;
        ZxGsView* each = views.emplace_back(kernel->createView(&info));
        // The views lie side by side over the first one, from 30 to 50 and from 60 to 80. Each
        // shows 10 units from within the large rectangle, so it is filled with that view's layer
        // colour.
        const int left = id == plan ? 30 : 60;
        each->setViewport({left, 30, left + 20, 60});
        each->setView({50, 50, 10}, {50, 50, 0}, {0, 1, 0}, 10, 10, ZxGsView::kParallel);
        device->add(each);
        each->add(space, model);
    }
    space->close();
    draw();
    EXPECT_EQ(pixel(40, 45), kGreen);
    EXPECT_EQ(pixel(70, 45), kRed);
    EXPECT_EQ(pixel(10, 10), kRed);
    layer->viewportValues[plan].color = ZxCmEntityColor(0xC20000FF);
    layer->changed();
    draw();
    EXPECT_EQ(pixel(40, 45), kBlue);
    EXPECT_EQ(pixel(70, 45), kRed);
    EXPECT_EQ(pixel(10, 10), kRed);
    device->erase(views[0]);
    draw();
    // With the view gone, the one beneath shows through at this place, in the layer's general
    // colour.
    EXPECT_EQ(pixel(40, 45), kRed);
    device->add(views[0]);
    draw();
    EXPECT_EQ(pixel(40, 45), kBlue) << "back on the device";
    for (ZxGsView* each : views) {
        device->erase(each);
        kernel->deleteView(each);
    }
    Spanlet::global()->config()->perViewportLayers = false;
}

// Three faces at heights 20, 0 and -20 are seen in perspective. Clip distances of 10 and -10,
// counted from the target towards the camera, leave just the middle one.
TEST_P(Scene, clipPlanesCutInPerspective) {
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kPerspective);
    add({}, trueColor(kRed), face(30, 30, 40, 40, 20));
    add({}, trueColor(kGreen), face(45, 45, 55, 55, 0));
    add({}, trueColor(kBlue), face(60, 60, 80, 80, -20));
    draw();
    // The camera is 100 above the target, so a face at 20 looks 100 / 80 times as large and one at
    // -20 only 100 / 120 times. Pixel 31 then shows about x 35 of the nearer face, and pixel 66
    // about x 69 of the farther one; both lie well inside.
    EXPECT_GT(red(pixel(31, 31)), 0);
    EXPECT_GT(blue(pixel(66, 66)), 0);
    view->setFrontClipOn(true);
    view->setFrontClipDistance(10);
    view->setBackClipOn(true);
    view->setBackClipDistance(-10);
    draw();
    EXPECT_EQ(pixel(31, 31), kBackground);
    EXPECT_GT(green(pixel(50, 50)), 0);
    EXPECT_EQ(pixel(66, 66), kBackground);
    view->setFrontClipOn(false);
    view->setBackClipOn(false);
    draw();
    EXPECT_GT(red(pixel(31, 31)), 0);
    EXPECT_GT(blue(pixel(66, 66)), 0);
}

// A second view lies over the first one and is hidden, moved, shrunk to one pixel and taken away.
// Wherever it leaves, the first view has to appear again, and a redraw of the first may not paint
// over the second.
TEST_P(Scene, viewsOverlapMoveHideAndShrink) {
    add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    ZxGsView* upper = kernel->createView();
    upper->setViewport({50, 50, 89, 89});
    // Looks at a place around x 200 that the first view never shows. Its 40 units fill 40 pixels,
    // so the green rectangle takes the middle 20 and leaves a border of background.
    upper->setView({200, 0, 10}, {200, 0, 0}, {0, 1, 0}, 40, 40, ZxGsView::kParallel);
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    add({}, trueColor(kGreen), rectangle(190, -10, 210, 10));
    device->add(upper);
    upper->add(space, model);
    space->close();
    // Draws and checks three places: the middle of the upper view, a point near its corner and one
    // outside of it. At (52, 52) the upper view has nothing but its background, which still has to
    // cover the red below.
    const auto expect = [&](const char* what, uint32_t middle, uint32_t edge, uint32_t below) {
        draw();
        EXPECT_EQ(pixel(70, 70), middle) << what;
        EXPECT_EQ(pixel(52, 52), edge) << what;
        EXPECT_EQ(pixel(30, 30), below) << what;
    };
    expect("both", kGreen, kBackground, kRed);
    upper->hide();
    expect("hidden", kRed, kRed, kRed);
    upper->show();
    expect("shown", kGreen, kBackground, kRed);
    upper->setViewport({10, 10, 49, 49});
    expect("moved", kRed, kRed, kGreen);
    // A viewport from 10 to 10 is one pixel large, as both ends belong to it. Such a view has to
    // be accepted and must not disturb the rest.
    upper->setViewport({10, 10, 10, 10});
    expect("one pixel", kRed, kRed, kRed);
    upper->setViewport({50, 50, 89, 89});
    expect("back", kGreen, kBackground, kRed);
    view->invalidate();
    expect("lower redrawn", kGreen, kBackground, kRed);
    add({}, trueColor(kBlue), rectangle(20, 20, 40, 40));
    expect("lower changed", kGreen, kBackground, kBlue);
    device->erase(upper);
    expect("gone", kRed, kRed, kBlue);
    kernel->deleteView(upper);
}

// A lamp lights one place of a grey face and then another, changes its colour, is overruled by the
// default light and is erased. Once a lamp exists, it replaces the default light, so places
// outside its cone become darker than they were before.
TEST_P(Scene, spotLightIsMovedRecolouredAndErased) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(0x808080), face(0, 0, 100, 100));
    draw();
    const uint32_t byDefault = pixel(30, 30);
    EXPECT_GT(green(byDefault), 60);
    constexpr int kUnlit = 38;
    double x = 30;
    ZxCmColor color(255, 255, 255);
    auto made = std::make_unique<ZxDbDrawn<ZxDbLight>>();
    made->type = kSpotLight;
    // Serves two purposes: asked for a light's traits it describes the lamp, asked for anything
    // else it registers the entity as a light. Position and colour are read by reference, so
    // changed() is enough to apply new values. The plain pointer stays valid, since moving the
    // unique_ptr doesn't move the object.
    made->onSetAttributes = [&, entity = made.get()](ZxGiDrawableTraits& traits) {
        if (auto* light = dynamic_cast<ZxGiSpotLightTraits*>(&traits)) {
            light->setPosition({x, 30, 40});
            light->setTargetLocation({x, 30, 0});
            // The lamp hangs 40 above the face. Even if the falloff of 0.5 radians were measured
            // to each side, the lit circle would have a radius of about 22, so the place 40 units
            // away stays unlit.
            light->setHotspotAndFalloff(0.4, 0.5);
            light->setLightColor(color);
        } else {
            traits.setupForEntity(entity);
            traits.addLight(entity->objectId());
        }
        return uint32_t(kEntity);
    };
    auto* lamp = db.addEntity(std::move(made));
    draw();
    EXPECT_GT(green(pixel(30, 30)), kUnlit + 100);
    EXPECT_NEAR(green(pixel(70, 30)), kUnlit, 3);
    x = 70;
    lamp->changed();
    draw();
    EXPECT_NEAR(green(pixel(30, 30)), kUnlit, 3);
    EXPECT_GT(green(pixel(70, 30)), kUnlit + 100);
    color = ZxCmColor(255, 0, 0);
    lamp->changed();
    draw();
    EXPECT_GT(red(pixel(70, 30)), kUnlit + 100);
    // Red light leaves green at its unlit value, while red rises.
    EXPECT_NEAR(green(pixel(70, 30)), kUnlit, 3);
    view->setLightingFlag(true);
    draw();
    // With the flag set the default light is back and the lamp has no effect, so both places look
    // as they did before there was a lamp.
    EXPECT_EQ(pixel(30, 30), byDefault);
    EXPECT_EQ(pixel(70, 30), byDefault);
    view->setLightingFlag(false);
    draw();
    EXPECT_NEAR(green(pixel(30, 30)), kUnlit, 3);
    db.erase(lamp->objectId());
    draw();
    EXPECT_EQ(pixel(30, 30), byDefault);
}

// The settings come from a database object that stands for the viewport. The callback reads local
// variables, so each check changes a variable, reports the object as changed and draws.
TEST_P(Scene, viewportSetsBrightnessContrastAndBackground) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    // Covers x up to 60, which leaves the background open at x 80, where it is checked further
    // down.
    add({}, trueColor(0x808080), face(0, 0, 60, 100));
    double brightness = 0, contrast = 0;
    ZxDbObjectId ground;
    auto made = std::make_unique<ZxDbDrawn<ZxDbViewport>>();
    made->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        auto& settings = dynamic_cast<ZxGiViewportTraits&>(traits);
        settings.setDefaultLightingOn(true);
        settings.setBrightness(brightness);
        settings.setContrast(contrast);
        settings.setBackground(ground);
        return uint32_t(0);
    };
    ZxDbObject* viewport = db.add(std::move(made), ZxDbObjectId());
    view->clientViewInfo()->viewportObjectId = viewport->objectId();
    // Reports the viewport as changed, draws and returns the green of the grey face. Calling it
    // inside an expectation therefore redraws the scene.
    const auto shown = [&] {
        viewport->changed();
        draw();
        return green(pixel(30, 50));
    };
    const int plain = shown();
    EXPECT_GT(plain, 60);
    brightness = -5;
    EXPECT_LT(shown(), plain - 20);
    brightness = 5;
    EXPECT_GT(shown(), plain + 20);
    brightness = 0;
    // The values aren't added to earlier ones: with 0 the grey is exactly what it was at the
    // start. The same is checked for the contrast.
    EXPECT_EQ(shown(), plain);
    contrast = 10;
    EXPECT_LT(shown(), plain - 20);
    contrast = 0;
    EXPECT_EQ(shown(), plain);

    ZxCmEntityColor color(0xC2FF0000);
    auto solid = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    solid->type = kSolidBackground;
    solid->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        dynamic_cast<ZxGiSolidBackgroundTraits&>(traits).setSolidColor(color);
        return uint32_t(0);
    };
    ZxDbObject* background = db.add(std::move(solid), ZxDbObjectId());
    ground = background->objectId();
    shown();
    EXPECT_EQ(pixel(80, 50), kRed);
    color = ZxCmEntityColor(0xC20000FF);
    // Here the background object changes and not the viewport, whose reference to it stays the
    // same. The view has to notice that, too.
    background->changed();
    draw();
    EXPECT_EQ(pixel(80, 50), kBlue);
    // Without a reference the view falls back to the background of the device, which is then
    // changed directly.
    ground = {};
    shown();
    EXPECT_EQ(pixel(80, 50), kBackground) << "removed";
    device->setBackgroundColor(0xFF00FF00);
    draw();
    EXPECT_EQ(pixel(80, 50), kGreen) << "device";
}

// Colour 7 is white on dark and black on light backgrounds. It is used here in the ways it can
// reach a shape: set directly, by layer and by block, on areas, lines and a face. The background
// goes from black to white and back without any change to the entities.
TEST_P(Scene, colourSevenContrastsWithEveryBackground) {
    auto* layer = db.addLayer(L"Seven");
    layer->setColor(ZxCmEntityColor(0xC3000007));
    auto* block = db.addBlock(L"Block");
    auto content = std::make_unique<Entity>();
    content->world = {rectangle(10, 50, 20, 60)}; // by block
    db.addEntity(std::move(content), {}, block->objectId());
    auto seven = [](ZxGiSubEntityTraits& t, auto&) { t.setColor(7); };
    add({}, seven, rectangle(10, 10, 20, 20));
    add(layer->objectId(), rectangle(30, 10, 40, 20));
    add({}, seven, script::line({50, 10.5, 0}, {60, 10.5, 0}));
    add({}, seven, script::draw(block));
    add({}, seven, face(30, 50, 40, 60));
    add(layer->objectId(), script::line({50, 50.5, 0}, {60, 50.5, 0}));
    for (auto [bg, fg] : {std::pair(0xFF000000u, 0xFFFFFFu), {0xFFFFFFFFu, 0u}, {0xFF000000u, 0xFFFFFFu}}) {
        device->setBackgroundColor(bg);
        draw();
        // The device's colour has an alpha byte at the top, which the picture's colours don't
        // have, so it is masked off before they are compared.
        EXPECT_EQ(pixel(90, 90), bg & 0xFFFFFF);
        for (auto [x, y] : {std::pair(15, 15), {35, 15}, {55, 10}, {15, 55}, {35, 55}, {55, 50}})
            EXPECT_EQ(pixel(x, y), fg) << x << " " << y;
    }
}

// Runs each test twice, with the parameter false and then true, under names such as
// Threading/Scene.textsShow/threaded. A test that keeps state outside the fixture has to reset it,
// as the runs share one process.
INSTANTIATE_TEST_SUITE_P(Threading, Scene, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
