// Scenes as the host's metafile output paints them, beside what the window shows.

#include "drawing/RayTraceFixture.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/QorInternalServices.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGsClientViewInfo.h"
#include "host/ZxWmfPainter.h"
#include "support/MaterialTools.h"
#include "windows/DeviceContextPart.h"
#include "windows/MemoryDeviceContext.h"
#include "windows/MetafileDeviceContext.h"
#include "windows/OpaqueDrawing.h"
#include "windows/RecordingDeviceContext.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <unistd.h>

using testing::ElementsAre;

// Draws a scene into the fixture's window and also paints it through the host's metafile painter
// into a device context, then compares the two pictures or looks at the recorded calls. Tests add
// entities, set the view and style, and call draw() for the window; page() describes the paper for
// the same view and paint() runs the painter on it. Some tests call paint() without draw(), or
// after a change of view, so painting has to bring the model up to date by itself. missing() looks
// one way only, so the picture tests call it twice with the pictures swapped. Pictures are
// compared by pixel index, so paper and window must have the same size there.
class MetafileTest : public DrawingFixture {
protected:
    // Weights are displayed on the fixture's device before a test body runs. A device that a test
    // creates for itself needs its own call, as the sheet in
    // thingsHaveTheInkThatTheyHaveInTheWindow does.
    MetafileTest() { GetQorInternalServicesInstance()->setLineWeightDisplay(device, true); }

    // Sets only the view and the size in pixels. Scale of line weights and substitution of white
    // keep their defaults until a test changes the returned copy, and a test that paints another
    // view must overwrite the view as well.
    WmfPaintParameters page(int width, int height) {
        WmfPaintParameters parameters;
        parameters.view = view;
        parameters.width = uint32_t(width);
        parameters.height = uint32_t(height);
        return parameters;
    }
    /// The drawing, or one of its entities.
    void paint(const WmfPaintParameters& parameters, HDC context, ZxGiDrawable* entity = nullptr) {
        // A failed ASSERT leaves only this function, not the test that called it, so the test then
        // goes on with paper on which nothing was painted.
        ZxDbBlockTableRecord* space = nullptr;
        ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        QorInternalServices* services = GetQorInternalServicesInstance();
        GsWmfPainterBuilder* builder = services->painterBuilder();
        // The page is handed to the builder before it is asked for painters. Each call of paint()
        // also checks that a missing node yields a null painter instead of a crash.
        builder->prepare(parameters);
        EXPECT_EQ(builder->createPainter(nullptr), nullptr);
        ZxArray<ZxWmfPainter*> painters;
        // Without an entity the node of the model space is painted, which holds the whole drawing;
        // with one, the painter gets that entity's node alone.
        painters.append(builder->createPainter(services->nodeOf(entity ? entity : space)));
        services->drawToMetafile(painters, context);
        // The builder that made the painter takes it back, after the drawing is done. The space is
        // closed last, so it is open for as long as the painter for its node exists.
        builder->destroyPainter(painters[0]);
        space->close();
    }
    /// Pixels of one picture whose colour the other one has nowhere near.
    static int missing(const std::vector<uint32_t>& from, const std::vector<uint32_t>& in, int reach,
                       int tolerance = 100) {
        // Compares the three colour bytes one by one and ignores the top byte, which the window
        // and the paper may fill differently. With a tolerance of 100, 0xFF0000 is like 0x9B0000
        // (255 - 155 = 100) but not like 0x9A0000.
        const auto isLike = [=](uint32_t a, uint32_t b) {
            for (const int shift : {0, 8, 16})
                if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > tolerance)
                    return false;
            return true;
        };
        int count = 0;
        // A margin as wide as the reach is left out, so that the neighbours looked up below stay
        // inside the picture. Both pictures must therefore have kSize by kSize pixels.
        for (int y = reach; y < kSize - reach; ++y)
            for (int x = reach; x < kSize - reach; ++x) {
                // With a reach of 1, nine pixels of the other picture are tried, so an edge that
                // lies one pixel aside or is smoothed differently does not count as missing.
                bool found = false;
                for (int i = -reach; i <= reach; ++i)
                    for (int k = -reach; k <= reach; ++k)
                        found |= isLike(from[size_t(y * kSize + x)], in[size_t((y + i) * kSize + x + k)]);
                count += !found;
            }
        return count;
    }
    void drawEverything();
    // Faces take the background's colour, so they hide what is behind them without showing
    // themselves; facet edges and silhouettes are then what remains to be seen.
    void showHiddenLinesAndOutlines() {
        Style style;
        style.setTrait(Style::kFaces, int(Style::kUnlitFaces));
        style.setTrait(Style::kFaceColors, int(Style::kBackgroundColor));
        style.setTrait(Style::kEdges, int(Style::kFacetEdges));
        style.setTrait(Style::kEdgeDisplay, int(Style::kSilhouettes));
        view->setVisualStyle(style);
    }
};
// Bool() gives false and true, so each TEST_P of this suite runs twice.
INSTANTIATE_TEST_SUITE_P(Threads, MetafileTest, testing::Bool());

// Puts things of many kinds side by side, mostly between 0 and 100 in x and y. They are only added
// here: the caller still has to call draw() and paint().
void MetafileTest::drawEverything() {
    // Positive lengths are dashes and negative ones gaps, so the line at y = 25 has 6 units of ink
    // and then 6 of nothing.
    const ZxDbObjectId dashes = db.addLinetype(L"DASHED", {6, -6})->objectId();
    add({}, trueColor(0x808080), rectangle(2, 2, 30, 20));
    add(
        {}, trueColor(kGreen), [](auto& traits, auto&) { traits.setLineWeight(100); },
        script::line({5, 10, 0}, {45, 10, 0}));
    add({}, trueColor(kRed), script::linetype(dashes), script::line({2, 25, 0}, {60, 25, 0}));
    add({}, trueColor(kBlue), script::circle({75, 20, 0}, 12));
    add({}, [](auto& traits, auto& geometry) {
        ZxGiHatchPattern pattern;
        ZxArray<ZxGiHatchPatternDefinition> families;
        families.append(ZxGiHatchPatternDefinition(0, 0, 0.5, 0, 6));
        pattern.setPatternLines(families);
        traits.setTrueColor(ZxCmEntityColor(0xC200FFFF));
        // The traits get a pointer to a pattern that lives on this lambda's stack. It is used for
        // the boundary and taken off again before the lambda returns, so nothing is left pointing
        // at it.
        traits.setFill(&pattern);
        script::boundary({{2, 32}, {30, 32}, {30, 55}, {2, 55}})(traits, geometry);
        traits.setFill(nullptr);
    });
    add({}, trueColor(0xFFFF00), [](auto&, auto& geometry) {
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilySwiss);
        style.setTextSize(16);
        geometry.text({36, 34, 0}, {0, 0, 1}, {1, 0, 0}, L"Hall", -1, false, style);
    });
    ZxGiClipBoundary triangle, box;
    for (const ZxGePoint2d& p : {ZxGePoint2d(5, 60), ZxGePoint2d(45, 60), ZxGePoint2d(5, 98)})
        triangle.points.append(p);
    for (const ZxGePoint2d& p : {ZxGePoint2d(50, 60), ZxGePoint2d(80, 60), ZxGePoint2d(80, 90), ZxGePoint2d(50, 90)})
        box.points.append(p);
    // The boundary is captured by value, so the script keeps its own copy for later runs, when the
    // locals of drawEverything() are gone. Each such push needs an end further on in the same
    // script.
    const auto within = [](ZxGiClipBoundary boundary) {
        return [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); };
    };
    const auto end = [](auto&, auto& geometry) { geometry.popClipBoundary(); };
    // A picture of two by two pixels stretched over 40 by 40 units, so each pixel is a block of 20
    // units and a wrong turn or mirroring shows at once.
    const auto picture = [](double x, double y) {
        return [=](auto&, auto& geometry) {
            const uint32_t pixels[] = {0xFFFF0000, 0xFF0000FF, 0xFF00FF00, 0xFFFFFFFF};
            geometry.image(ZxGiImageBGRA32{2, 2, pixels}, {x, y, 0}, {40, 0, 0}, {0, 40, 0}, 0);
        };
    };
    // Picture and line are both cut by the triangle. At y = 65 its slanted side is at x = 45 - 40
    // * 5 / 38, about 39.7, so of the line from 0 to 50 the part from 5 to 39.7 stays.
    add({}, within(triangle), picture(4, 58), trueColor(0xFF00FF), script::line({0, 65, 0}, {50, 65, 0}), end);
    // Of the orange area the part from (50, 60) to (70, 80) is inside the box. The heavy line runs
    // along the box's upper side, so its pen is cut lengthwise and half of its width remains.
    add(
        {}, within(box), trueColor(0xFF8000), rectangle(40, 50, 70, 80), trueColor(kGreen),
        [](auto& traits, auto&) { traits.setLineWeight(200); }, script::line({40, 90, 0}, {99, 90, 0}), end);
    auto wide = std::make_unique<ZxDbPolyline>();
    wide->vertices = {{{86, 36}, 0.4, 4, 4}, {{97, 36}, 0, 0, 0}};
    db.addEntity(std::move(wide));
    // Reaches from 84 to 124 and from 70 to 110, beyond the right and upper sides of the page, so
    // the painter has to cut it there.
    add({}, picture(84, 70));
    // The sides (9, 6) and (-6, 9) are equally long and at right angles, as 9 * -6 + 6 * 9 = 0.
    // The picture is turned by about 34 degrees and cannot be copied to an upright rectangle.
    add({}, [](auto&, auto& geometry) {
        const uint32_t pixels[] = {0xFFFF0000, 0xFF0000FF, 0xFF00FF00, 0xFFFFFFFF};
        geometry.image(ZxGiImageBGRA32{2, 2, pixels}, {80, 44, 0}, {9, 6, 0}, {-6, 9, 0}, 0); // turned
    });
}

// The same picture is added twice, with transparency mode 0 at x = 5 and mode 1 at x = 55. Mode 0
// ignores the alpha of its pixels, and mode 1 lets the paper through where alpha is zero.
TEST_P(MetafileTest, clearPartsOfPicturesShowThePaper) {
    for (const uint32_t transparencyMode : {0, 1})
        add({}, [=](auto&, auto& geometry) {
            // The clear pixel has a colour of its own. In mode 0 that blue must appear, and in
            // mode 1 it must not tint the paper.
            const uint32_t pixels[] = {0x000000FF, 0xFFFF0000}; // clear, but blue
            geometry.image(ZxGiImageBGRA32{2, 1, pixels}, {5 + 50.0 * transparencyMode, 30, 0}, {40, 0, 0}, {0, 40, 0},
                           transparencyMode);
        });
    windows::MemoryDeviceContext paper(kSize, kSize);
    // Filled first, since the clear half is expected to show this white.
    paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
    paint(page(kSize, kSize), &paper);
    // Each picture pixel is 20 units wide, so 15 and 35 are the middles of the two halves of the
    // first picture and 65 and 85 those of the second. Row 50 is halfway up, as the pictures reach
    // from 30 to 70.
    const auto at = [&](int x) { return paper.pixels()[size_t(50 * kSize + x)] & 0xFFFFFF; };
    EXPECT_THAT((std::array{at(15), at(35), at(65), at(85)}), ElementsAre(kBlue, kRed, 0xFFFFFF, kRed));
}

// A scan with far more pixels than the page is painted at two zooms. Averaging must keep the ink
// of its thin lines, and the painter must not hand over the scan at its full size.
TEST_P(MetafileTest, scansAreAsFineAsThePageAndKeepTheirThinLines) {
    constexpr int kPixels = 800, kApart = 100, kWide = 4;
    std::vector<uint32_t> pixels;
    // The first remainder is the column and the second the place since the last line began. Index
    // 1703 is in column 103, place 3, and black; index 1704 is at place 4 and white.
    for (int i = 0; i < kPixels * kPixels; ++i)
        pixels.push_back(i % kPixels % kApart < kWide ? 0xFF000000 : 0xFFFFFFFF);
    const Imvo::Image scan(pixels.data(), pixels.size() * 4, kPixels * 4, {kPixels, kPixels},
                           std::make_shared<Imvo::RgbModel>(1, 2));
    // 800 pixels cover 80 units, so a line of 4 pixels is 0.4 units wide and the lines are 10
    // units apart. One of them starts at x = 50, the middle of the view.
    addImage(db, std::make_shared<Imvo::Image>(scan), {10, 10, 0}, {80, 0, 0}, {0, 80, 0});
    for (const int zoom : {1, 5}) {
        // The view shows kSize / zoom units on kSize pixels, so a unit takes zoom pixels: the line
        // should be 0.4 pixels wide at zoom 1 and 2 pixels at zoom 5.
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize / zoom, kSize / zoom, ZxGsView::kParallel);
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paint(page(kSize, kSize), &paper);
        double ink = 0; // across one line, in pixels
        // Five units on either side of the middle make one full interval, which holds exactly one
        // line. A grey pixel counts with its share of black, so a line thinner than a pixel is
        // still measured. The scan covers this whole range, so the unfilled paper around it adds
        // nothing.
        for (int x = 50 - 5 * zoom; x < 50 + 5 * zoom; ++x)
            ink += (255 - double(paper.pixels()[50 * kSize + size_t(x)] & 255)) / 255;
        EXPECT_NEAR(ink, zoom * kWide * kSize / 1000.0, 0.1 * zoom) << zoom;
        windows::RecordingDeviceContext calls;
        paint(page(kSize, kSize), &calls);
        ASSERT_EQ(calls.calls.size(), 1u);
        // At four bytes a pixel, the limit is three times the pixels of the page, far below the
        // 640,000 pixels of the scan itself.
        EXPECT_LT(calls.calls[0].bits.size(), 4u * 3 * kSize * kSize) << zoom;
    }
}

// The line must be painted once before a first update of the window, and still once after a second
// model has drawn the same entities, so the painter has to find the nodes of the right model.
TEST_P(MetafileTest, holdsWhatChangedSinceTheLastUpdate) {
    add({}, script::line({10, 50, 0}, {90, 50, 0}));
    const auto painted = [&] {
        windows::RecordingDeviceContext paper;
        paint(page(kSize, kSize), &paper);
        return paper.calls.size();
    };
    // No draw() has happened yet, so the painting itself has to make the nodes.
    EXPECT_EQ(painted(), 1u) << "before the first update";
    // Another model draws the same entities anew.
    ZxGsModel* other = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsView* second = kernel->createView();
    second->setViewport({0, 0, kSize - 1, kSize - 1});
    device->add(second);
    ZxDbObject* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    // The same space is now shown in two views on one device, but through another model, which
    // makes its own nodes for the same entities.
    second->add(space, other);
    space->close();
    draw();
    EXPECT_EQ(painted(), 1u) << "beside another model";
    // Taken apart from the outside in: the view leaves the device, is deleted, and only then the
    // model that it showed.
    device->erase(second);
    kernel->deleteView(second);
    kernel->deleteModel(other);
}

TEST_P(MetafileTest, showsWhatTheWindowShows) {
    drawEverything();
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    // The first check finds what the paper lacks and the second what it has in excess. A dozen
    // pixels are allowed, for smoothed edges and cut corners.
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 12);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 12);
}

/// Notes and lines of all kinds on a sheet of 36 by 32 mm, each in a field of its own.
TEST_P(MetafileTest, thingsHaveTheInkThatTheyHaveInTheWindow) {
    // Each field is 12 mm wide and 4 mm high. Three across and eight rows make 24 fields.
    constexpr double kWide = 12, kHigh = 4;
    constexpr int kAcross = 3, kRows = 8;
    std::vector<std::string> names;
    // Puts one thing into the next free field. The index is read before the name is added: the
    // fifth thing has i = 4 and so goes to column 1 of row 1, moved by (12, 4). Later, its name
    // and its field are found by the same index.
    const auto next = [&](std::string name, auto... steps) {
        const size_t i = names.size();
        const ZxGeVector3d place(kWide * double(i % kAcross), kHigh * double(i / kAcross), 0);
        names.push_back(std::move(name));
        // The steps are copied into the script and run in the order given, between push and pop of
        // the shift, so each thing is written in coordinates of its own field.
        add({}, trueColor(kRed), [=](auto& traits, auto& geometry) {
            geometry.pushModelTransform(ZxGeMatrix3d::translation(place));
            (steps(traits, geometry), ...);
            geometry.popModelTransform();
        });
    };
    const auto note = [&](std::string name, const std::function<void(ZxGiTextStyle&)>& set, double stretched = 1) {
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilyDoNotCare);
        style.setTextSize(2);
        set(style);
        next(std::move(name), [=](auto&, auto& geometry) {
            // A mirrored text runs to the left, so it starts at 11 instead of 1 and still ends
            // inside its field of 12 mm. The scale acts on x alone, which leaves the height
            // unchanged.
            ZxGeMatrix3d place = ZxGeMatrix3d::translation({stretched < 0 ? 11.0 : 1.0, 1.03, 0});
            place(0, 0) = stretched;
            geometry.pushModelTransform(place);
            geometry.text({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, L"Hall 12", -1, false, style);
            geometry.popModelTransform();
        });
    };
    note("plain", [](auto&) {});
    note("narrow", [](auto& style) { style.setXScale(0.8); });
    note("slanted", [](auto& style) { style.setObliquingAngle(0.25); });
    note("tracked", [](auto& style) { style.setTrackingPercent(1.1); });
    note(
        "mirrored", [](auto&) {}, -1);
    note(
        "stretched", [](auto&) {}, 0.9);
    note("underlined", [](auto& style) { style.setUnderlined(true); });
    note("underlined and narrow", [](auto& style) { style.setXScale(0.8), style.setUnderlined(true); });
    // Starting from a new style drops the font that was set above. The height goes with it and has
    // to be set again.
    note("in strokes", [](auto& style) { style = ZxGiTextStyle(), style.setTextSize(2); });
    const auto corner = script::polyline({{2, 1.5, 0}, {10, 1.5, 0}, {10, 2.5, 0}});
    // Weights are in hundredths of a millimetre, so 211 is a pen 2.11 mm wide; it still fits
    // between the neighbouring fields.
    const auto weight = [](int32_t hundredths) {
        return [=](auto& traits, auto&) { traits.setLineWeight(hundredths); };
    };
    for (const int32_t hundredths : {0, 13, 25, 35, 60, 100, 211})
        next("line of " + std::to_string(hundredths), weight(hundredths), corner);
    const ZxDbObjectId dashes = db.addLinetype(L"DASHED", {1.5, -1.5})->objectId();
    const ZxDbObjectId dots = db.addLinetype(L"DASHDOT", {1.5, -0.7, 0, -0.7})->objectId();
    next("dashes", weight(35), script::linetype(dashes), corner);
    for (const double width : {0.3, 1.0})
        for (const ZxDbObjectId type : {db.continuousLinetype(), dots})
            next("band of " + std::to_string(width), weight(70), script::linetype(type), [=](auto&, auto& geometry) {
                // This polyline is never added to the database: it exists just while the script
                // runs and is passed on as geometry.
                ZxDbPolyline band;
                band.vertices = {{{2, 2}, 0.2, width, width}, {{6, 2}, 0, width, width}, {{10, 2}, 0, width, width}};
                geometry.pline(band);
            });
    ZxArray<double> dotted;
    dotted.append(0), dotted.append(-1);
    ZxArray<ZxGiHatchPatternDefinition> rows;
    rows.append(ZxGiHatchPatternDefinition(0, 0, 0.5, 0, 1, dotted));
    ZxGiHatchPattern dotsInRows;
    dotsInRows.setPatternLines(rows);
    // The pattern is captured by reference, and scripts run later, during the updates below. It
    // must therefore live until the end of the test and cannot move into a narrower scope.
    next(
        "dots of a hatch", weight(70), [&](auto& traits, auto&) { traits.setFill(&dotsInRows); },
        script::boundary({{2.5, 1}, {10.5, 1}, {10.5, 3}, {2.5, 3}}),
        [](auto& traits, auto&) { traits.setFill(nullptr); });
    // The area from x = 4 to 7 has the background's colour and comes after the line, so 5 of the
    // line's 8 mm remain visible. A painter that leaves out the mask would have too much ink.
    next("masked line", weight(100), script::line({2, 2, 0}, {10, 2, 0}), [](auto& traits, auto& geometry) {
        ZxGiVisualStyle mask;
        mask.setTrait(ZxGiVisualStyle::kFaceColors, int(ZxGiVisualStyle::kBackgroundColor));
        GetQorInternalServicesInstance()->copyVisualStyle(&traits, mask);
        rectangle(4, 1, 7, 3)(traits, geometry);
    });
    // 23 things are placed so far. One more fits; beyond that kRows must grow, or the things lie
    // above the sheet.
    ASSERT_LE(names.size(), size_t(kAcross * kRows));

    // At 300 dots an inch ink may differ by a tenth, at 96 by a quarter, as rounding to whole
    // pixels weighs more on coarse paper.
    for (const auto& [perInch, tolerance] : {std::pair(300, 0.1), {96, 0.25}}) {
        const double pixels = perInch / 25.4;
        // At 300 dots an inch a millimetre has 11.81 pixels, and 36 by 32 mm give 425 by 377
        // pixels after truncation.
        const int width = int(kAcross * kWide * pixels), height = int(kRows * kHigh * pixels);
        windows::Window sheet(width, height);
        ZxGsDevice* const printed = kernel->createDevice(&sheet, 0);
        printed->setBackgroundColor(0xFF000000);
        QorInternalServices* services = GetQorInternalServicesInstance();
        // The new device starts without the fixture's settings. Weights are then taken as real
        // widths instead of screen pixels, with the pixels of a millimetre as their scale.
        services->setLineWeightDisplay(printed, true);
        services->setPixelLineWeights(printed, false);
        services->setLineWeightScale(printed, pixels);
        ZxGsView* const whole = kernel->createView();
        whole->setViewport({0, 0, width - 1, height - 1});
        // The middle is derived from the truncated size in pixels, not from 18 by 16 mm. So a
        // millimetre has exactly the same number of pixels in both directions, and the origin
        // falls on the lower left corner.
        const ZxGePoint3d middle(width / pixels / 2, height / pixels / 2, 0);
        whole->setView(middle + ZxGeVector3d(0, 0, 100), middle, {0, 1, 0}, width / pixels, height / pixels,
                       ZxGsView::kParallel);
        printed->add(whole);
        showModelSpace(db, whole, model);
        // The window's picture has to be there before it is read with frame(). Afterwards the page
        // must name this view, as page() always takes the fixture's.
        printed->update(nullptr, false);
        WmfPaintParameters parameters = page(width, height);
        parameters.view = whole;
        windows::MemoryDeviceContext paper(width, height);
        paint(parameters, &paper);
        int columns = 0, rows = 0;
        const std::vector<uint32_t> seen = sheet.frame(columns, rows);
        for (size_t i = 0; i < names.size(); ++i) {
            // Adds up the red of one field, where a smoothed pixel counts in part. Things are red
            // on black in both pictures, so red is the ink.
            const auto inkOf = [&](const std::vector<uint32_t>& picture) {
                // Fields are counted from below, but picture rows from above. At 300 dots an inch
                // the fifth field has columns 141 to 281 and rows 283 to 329, since 377 - 47 = 330
                // is its lower end.
                const int left = int(kWide * double(i % kAcross) * pixels), right = left + int(kWide * pixels);
                const int bottom = height - int(kHigh * double(i / kAcross) * pixels),
                          top = bottom - int(kHigh * pixels);
                double ink = 0;
                // Truncation can put a border slightly outside the sheet, so rows and columns are
                // limited to the picture.
                for (int y = std::max(top, 0); y < bottom; ++y)
                    for (int x = left; x < std::min(right, width); ++x)
                        ink += (picture[size_t(y * width + x)] >> 16 & 255) / 255.0;
                return ink;
            };
            const double ink = inkOf(seen);
            // Shows that the thing is there at all, and keeps the division below away from zero.
            EXPECT_GT(ink, 10) << names[i];
            EXPECT_NEAR(inkOf(paper.pixels()) / ink, 1, tolerance) << names[i] << ", " << perInch << " dots an inch";
        }
        // The view leaves the device before either is deleted. This happens in each round, since
        // the next one makes a window and a device of another size.
        printed->erase(whole);
        kernel->deleteView(whole);
        kernel->deleteDevice(printed);
    }
}

TEST_P(MetafileTest, textsAndShortLinesAreThoseOfTheWindow) {
    const auto text = [](double y, const wchar_t* words, const wchar_t* font) {
        return [=](auto&, auto& geometry) {
            ZxGiTextStyle style;
            style.setFont(font, false, false, 0, kPitchDefault, kFamilyDoNotCare);
            style.setTextSize(16);
            geometry.text({5, y, 0}, {0, 0, 1}, {1, 0, 0}, words, -1, false, style);
        };
    };
    // The codes in the texts must be understood on paper too: %%o switches an overline on and off,
    // and %%c is the diameter sign.
    add({}, trueColor(kRed), text(75, L"%%omoon%%o", L"DejaVu Sans"));
    // Hebrew and Arabic letters run from right to left, and the Arabic ones join, so order and
    // shapes both have to match the window.
    add({}, trueColor(kRed), text(50, L"\u05E9\u05E8\u05D8 \u0631\u0633\u0645", L"DejaVu Sans"));
    add({}, trueColor(kRed), text(25, L"%%c25", L"DejaVu Serif"));
    // This line is about 0.42 units long, less than a pixel, but its pen is heavy. It must leave a
    // dot rather than vanish when its ends round to one point.
    add(
        {}, trueColor(kRed), [](auto& traits, auto&) { traits.setLineWeight(100); },
        script::line({80, 20.3, 0}, {80.3, 20.6, 0}));
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 12);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 12);
}

/// Fonts have a whole number of pixels.
TEST_P(MetafileTest, smallTextsAreAsLongAsInTheWindow) {
    // Heights go from 6 to 7.2 in steps of 0.3, so some lie between whole pixels. Over 18
    // characters a small error in each advance would add up to a visibly different length.
    for (int i = 0; i < 5; ++i)
        add({}, trueColor(kRed), [i](auto&, auto& geometry) {
            ZxGiTextStyle style;
            style.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilyDoNotCare);
            style.setTextSize(6 + 0.3 * i);
            geometry.text({2, 5 + 20.0 * i, 0}, {0, 0, 1}, {1, 0, 0}, L"Workshop 204, east", -1, false, style);
        });
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    // Finds the last column with clear red in the 15 picture rows that begin at the given height
    // above the lower side. For row 2 these are y = 2 to 16, which holds the text with its
    // baseline at 5.
    const auto endOf = [](const std::vector<uint32_t>& picture, int row) {
        int end = 0;
        for (int place = (kSize - row - 15) * kSize; place < (kSize - row) * kSize; ++place)
            if ((picture[size_t(place)] & 0xFF0000) > 0x600000)
                end = std::max(end, place % kSize);
        return end;
    };
    for (int row = 2; row < kSize; row += 20) {
        // A text that was not drawn would end at 0 on both sides and pass the comparison, so its
        // length is checked first.
        EXPECT_GT(endOf(frame(), row), 50);
        EXPECT_NEAR(endOf(frame(), row), endOf(paper.pixels(), row), 1) << row;
    }
}

/// A host shows another part and saves it before the window has been drawn anew.
TEST_P(MetafileTest, partsOfADrawingAreRoundAndHaveNothingAround) {
    // The circle's centre lies 3000 below (50, 50), so its top passes through the middle of the
    // small view and looks nearly straight there.
    constexpr double kRadius = 3000;
    add(
        {}, trueColor(kRed), [](auto& traits, auto&) { traits.setFillType(kFillNever); },
        script::circle({50, 50 - kRadius, 0}, kRadius));
    const auto word = [](auto&, auto& geometry) {
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
        style.setTextSize(9);
        geometry.text({60, 60, 0}, {0, 0, 1}, {1, 0, 0}, L"a", -1, false, style);
    };
    // The copies are 200 units apart, so of the forty only the first lies in the small view that
    // is painted in the end.
    for (int i = 0; i < 40; ++i)
        add({}, trueColor(kGreen), [=](auto& traits, auto& geometry) {
            geometry.pushModelTransform(ZxGeMatrix3d::translation({200.0 * i, 0, 0}));
            script::polyline({{10, 10, 0}, {20, 10, 0}, {30, 20, 0}})(traits, geometry);
            rectangle(60, 10, 70, 20)(traits, geometry);
            word(traits, geometry);
            geometry.popModelTransform();
        });
    // In this view 8000 units share the window, and a coarse circle with few chords is enough for
    // it.
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 8000, 8000, ZxGsView::kParallel);
    draw();
    EXPECT_TRUE(view->isValid());
    // The closer view makes what was drawn invalid, and no draw() follows. The painter must refine
    // the circle itself instead of using the coarse chords.
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 100, 100, ZxGsView::kParallel);
    EXPECT_FALSE(view->isValid());
    windows::RecordingDeviceContext paper;
    paint(page(kSize, kSize), &paper);
    // Each copy outside the page would add calls of its own, so a small number proves that they
    // are left out.
    EXPECT_LT(paper.calls.size(), 8u);
    int chords = 0;
    // Device colours have red in the lowest byte, so 0x0000FF is the red pen of the circle. Other
    // calls are skipped by the loop's condition.
    for (const auto& call : paper.calls)
        for (size_t i = 1; i < call.points.size() && call.state.penColor == 0x0000FF; ++i) {
            // The middle of a chord is where it strays farthest from the circle. At this radius a
            // chord of about 190 units is off by 1.5, so longer ones fail.
            const double x = (call.points[i - 1].x + call.points[i].x) / 2.0;
            const double y = (call.points[i - 1].y + call.points[i].y) / 2.0;
            // The paper's y runs downwards, which puts the centre at y = kRadius + 50.
            EXPECT_NEAR(std::hypot(x - 50, kRadius + 50 - y), kRadius, 1.5);
            ++chords;
        }
    // Without this, the loops could pass with no chord looked at.
    EXPECT_GT(chords, 0);
}

TEST_P(MetafileTest, elevationsHaveWhatIsSeen) {
    // A cube before a line, and colours of faces and corners.
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({10, 10, 10}, {40, 0, 0}, {0, 40, 0}, {0, 0, 40});
    });
    // The cube covers x = 10 to 50 at this height of the page and lies above the line, so the line
    // shows just before 10 and after 50.
    add({}, trueColor(kRed), script::line({0, 30, 0}, {99, 30, 0}));
    add({}, [](auto&, auto& geometry) {
        const ZxGePoint3d corners[] = {{60, 50, 0}, {75, 50, 0}, {90, 50, 0}, {60, 90, 0}, {75, 90, 0}, {90, 90, 0}};
        // Each face is a count followed by that many corner indices: two areas that share the edge
        // between corners 1 and 4, the first green and the second blue.
        const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
        const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC200FF00), ZxCmEntityColor(0xC20000FF)};
        ZxGiFaceData data;
        data.setTrueColors(colors);
        geometry.shell(6, corners, 10, faces, nullptr, &data, nullptr, nullptr, false);
    });
    ZxGiVisualStyle style(ZxGiVisualStyle::kRendered);
    style.setTrait(ZxGiVisualStyle::kFaces, ZxGiVisualStyle::kUnlitFaces);
    // Captures the style by reference, so the second call shows the traits that were changed in
    // between.
    const auto same = [&] {
        view->setVisualStyle(style);
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paint(page(kSize, kSize), &paper);
        EXPECT_LT(missing(frame(), paper.pixels(), 1), 12);
        EXPECT_LT(missing(paper.pixels(), frame(), 1), 12);
    };
    same();
    // Now the faces only hide, and their edges are drawn. The hidden part of the red line has to
    // stay away although no coloured face covers it.
    style.setTrait(ZxGiVisualStyle::kFaceColors, ZxGiVisualStyle::kBackgroundColor);
    style.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    same();
}

TEST_P(MetafileTest, linesHaveTheirWeightOnFinerPaper) {
    const auto weight = [](int32_t hundredths) {
        return [=](auto& traits, auto&) { traits.setLineWeight(hundredths); };
    };
    // The lines lie at y = 5, 25, 53 and 85, far enough apart for their pens not to touch.
    for (const int32_t hundredths : {0, 25, 60, 100})
        add({}, weight(hundredths), script::line({10, 5 + 0.8 * hundredths, 0}, {90, 5 + 0.8 * hundredths, 0}));
    constexpr int kFiner = 6;
    // Returns the pen widths in the order of the calls, on paper with six times the window's
    // pixels and the weights scaled alike.
    const auto widths = [&] {
        draw();
        WmfPaintParameters parameters = page(kSize * kFiner, kSize * kFiner);
        parameters.lineWeightScale = kFiner;
        windows::RecordingDeviceContext paper;
        paint(parameters, &paper);
        std::vector<int> found;
        for (const auto& call : paper.calls)
            found.push_back(call.state.penWidth);
        return found;
    };
    // The window's pens are 1, 1, 6 and 10 pixels wide, and six times as wide on this paper.
    EXPECT_THAT(widths(), ElementsAre(6, 6, 36, 60)) << "weights in pixels of the screen";
    // With real widths and two pixels to a unit of weight, 0.25 becomes 0.25 * 2 * 6 = 3, 0.6
    // becomes 7.2 and so 7, and 1 becomes 12. Weight 0 stays at width 0.
    GetQorInternalServicesInstance()->setPixelLineWeights(device, false);
    GetQorInternalServicesInstance()->setLineWeightScale(device, 2);
    EXPECT_THAT(widths(), ElementsAre(0, 3, 7, 12)) << "thin ones on the screen, too";
}

// The pen reaches from -3 to x = 2 and so onto the page, but from -8 just to -3. One call is
// expected: the first line must not be dropped by its axis, and the second must not be written.
TEST_P(MetafileTest, heavyLinesBesideThePageReachOntoIt) {
    for (const double x : {-3, -8}) // half of the pen is 5 pixels
        add(
            {}, [](auto& traits, auto&) { traits.setLineWeight(100); }, script::line({x, 10, 0}, {x, 90, 0}));
    draw();
    constexpr int kFiner = 6;
    WmfPaintParameters parameters = page(kSize * kFiner, kSize * kFiner);
    parameters.lineWeightScale = kFiner;
    windows::RecordingDeviceContext paper;
    paint(parameters, &paper);
    EXPECT_EQ(paper.calls.size(), 1u);
}

TEST_P(MetafileTest, linetypesAreAsFineAsThePaper) {
    ZxDbLinetypeTableRecord* ticks = db.addLinetype(L"TICKS", {1});
    // The symbol is a single upright stroke from (0, 0) to (0, 1), repeated along the line.
    ticks->addSymbol(-1, ticks->objectId(), {L"", 1, {{{0, 0}, {0, 1}}}});
    // Two units share a window pixel. A dash with its gap is then one pixel long, and 8 pixels on
    // paper that is eight times finer.
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 2 * kSize, 2 * kSize, ZxGsView::kParallel);
    for (const ZxDbObjectId type : {db.addLinetype(L"DASHED", {1, -1})->objectId(), ticks->objectId()}) {
        // Each round paints this line alone, so the line of the round before, which is still in
        // the drawing, adds no calls.
        ZxGiDrawable* line = add({}, script::linetype(type), script::line({0, 50, 0}, {100, 50, 0}));
        draw();
        for (const int finer : {1, 8}) {
            windows::RecordingDeviceContext paper;
            paint(page(kSize * finer, kSize * finer), &paper, line);
            // On 100 units there are 50 dashes, or more ticks. They must be drawn one by one on
            // the finer paper, and must be simplified on the coarse one, where they are too small
            // to tell apart.
            EXPECT_EQ(paper.calls.size() >= 50, finer > 1) << paper.calls.size();
        }
    }
}

/// There faces rise towards the eye on both sides of the pen.
TEST_P(MetafileTest, edgesInInnerCornersAreWholeOnFinerPaper) {
    // Two steps as one body: the same outline of six corners at x = 10 and x = 90, closed by two
    // end faces and six areas. The inner corner is the edge between corners 3 and 9, at y = 40 and
    // z = 20.
    add({}, script::shell({{10, 60, 0},
                           {10, 20, 0},
                           {10, 20, 20},
                           {10, 40, 20},
                           {10, 40, 40},
                           {10, 60, 40},
                           {90, 60, 0},
                           {90, 20, 0},
                           {90, 20, 20},
                           {90, 40, 20},
                           {90, 40, 40},
                           {90, 60, 40}},
                          {6, 5, 4, 3, 2, 1, 0, 6, 6, 7, 8,  9, 10, 11, 4, 0,  1,  7, 6, 4, 1, 2,
                           8, 7, 4, 2, 3, 9, 8, 4, 3, 4, 10, 9, 4,  4,  5, 11, 10, 4, 5, 0, 6, 11}));
    ZxGiVisualStyle lines;
    lines.setTrait(Style::kFaceColors, int(Style::kBackgroundColor));
    lines.setTrait(Style::kFaces, int(Style::kUnlitFaces));
    lines.setTrait(Style::kEdges, int(Style::kFacetEdges));
    view->setVisualStyle(lines);
    constexpr int kFiner = 3;
    // The eye looks once from slightly above and once steeply, so the tread and the riser beside
    // the inner edge take turns in being seen flat.
    for (const double rise : {20, 100}) {
        view->setView({20, -60, 20 + rise}, {50, 40, 20}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
        draw();
        windows::MemoryDeviceContext paper(kSize * kFiner, kSize * kFiner);
        WmfPaintParameters parameters = page(kSize * kFiner, kSize * kFiner);
        parameters.lineWeightScale = kFiner;
        paint(parameters, &paper);
        int missing = 0;
        for (int x = 15; x <= 85; ++x) {
            // Follows the inner edge in 71 places. Device y counts from below, so it is turned
            // over and then scaled to the finer rows. A black pixel there means that a face has
            // covered the edge.
            const ZxGePoint3d at = view->worldToDeviceMatrix() * ZxGePoint3d(x, 40, 20);
            missing +=
                !(paper.pixels()[size_t((kSize - at.y) * kFiner) * kSize * kFiner + size_t(at.x * kFiner)] & 0xFFFFFF);
        }
        EXPECT_EQ(missing, 0) << rise;
    }
}

/// Half of such a pen lies behind the face.
TEST_P(MetafileTest, heavyLinesOnBodiesAreWhole) {
    add({}, trueColor(kBlue), [](auto&, auto& geometry) {
        geometry.box({10, 20, 0}, {80, 0, 0}, {0, 60, 0}, {0, 0, 40});
    });
    // The points lie exactly in the front side of the box, at y = 20, and the polyline climbs
    // across it.
    add(
        {}, trueColor(kGreen), [](auto& traits, auto&) { traits.setLineWeight(200); },
        script::polyline({{20, 20, 10}, {40, 20, 15}, {60, 20, 25}, {80, 20, 30}}));
    view->setView({70, -60, 100}, {50, 50, 20}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 10);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 10);
}

/// Outlines, gaps beside what lies in front, and lines where bodies meet.
TEST_P(MetafileTest, bodiesHaveTheLinesThatTheWindowShows) {
    device->setBackgroundColor(0xFFFFFFFF);
    add({}, [](auto&, auto& geometry) { geometry.box({10, 10, 0}, {50, 0, 0}, {0, 50, 0}, {0, 0, 25}); });
    // Shares the block from (40, 30, 10) to (60, 55, 25) with the first box, so there are lines
    // where the two meet. The cylinder beside them touches neither.
    add({}, [](auto&, auto& geometry) { geometry.box({40, 30, 10}, {50, 0, 0}, {0, 25, 0}, {0, 0, 35}); });
    add({}, [](auto&, auto& geometry) { geometry.cylinder({25, 80, 25}, {60, 0, 0}, 9); });
    ZxGiVisualStyle lines;
    lines.setTrait(Style::kFaceColors, int(Style::kBackgroundColor));
    lines.setTrait(Style::kFaces, int(Style::kUnlitFaces));
    lines.setTrait(Style::kEdges, int(Style::kFacetEdges));
    lines.setTrait(Style::kCreaseAngle, 40.);
    // Three copies of one base style, each with a single feature added, so that a failure names
    // the feature.
    ZxGiVisualStyle gaps = lines, meetings = lines, outlines = lines;
    gaps.setTrait(Style::kEdgeModifiers, int(Style::kLeavesGaps));
    gaps.setTrait(Style::kHaloGap, 6);
    meetings.setTrait(Style::kEdgeDisplay, int(Style::kIntersections));
    meetings.setTrait(Style::kIntersectionColor, ZxCmColor(0, 0, 0));
    outlines.setTrait(Style::kEdgeDisplay, int(Style::kSilhouettes));
    outlines.setTrait(Style::kSilhouetteColor, ZxCmColor(0, 0, 0));
    outlines.setTrait(Style::kSilhouetteWidth, 10);
    for (const double turn : {0.3, 1.1})
        for (const ZxGiVisualStyle* style : {&gaps, &meetings, &outlines}) {
            view->setVisualStyle(*style);
            // The eye circles the bodies at height 90; the two turns put different bodies in
            // front.
            view->setView({50 - 100 * std::sin(turn), 50 - 100 * std::cos(turn), 90}, {50, 50, 15}, {0, 0, 1}, 130, 130,
                          ZxGsView::kParallel);
            draw();
            windows::MemoryDeviceContext paper(kSize, kSize);
            // The window has a white background here, so the paper has to start white for the
            // comparison.
            paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
            WmfPaintParameters parameters = page(kSize, kSize);
            parameters.whiteSubstitution = true;
            paint(parameters, &paper);
            const char* name = style == &gaps ? "gaps" : style == &meetings ? "meetings" : "outlines";
            EXPECT_LT(missing(frame(), paper.pixels(), 1), 10) << name << turn;
            EXPECT_LT(missing(paper.pixels(), frame(), 1), 10) << name << turn;
        }
}

TEST_P(MetafileTest, noPaperShowsBetweenBodies) {
    // Chairs in rows on a floor that fills the page, and houses on a photograph.
    Entity* floor = add({}, trueColor(0x808000), box({-100, -100, -1}, {200, 200, 0}));
    Entity* photograph = add({}, [](auto&, auto& geometry) {
        const uint32_t green = 0xFF00FF00;
        geometry.image(ZxGiImageBGRA32{1, 1, &green}, {-100, -100, 0}, {300, 0, 0}, {0, 300, 0}, 0);
    });
    for (int i = 0; i < 100; ++i) {
        // The chairs are 9.3 by 9.1 units apart and 6.1 by 5.3 units in size, so their sides fall
        // between pixels in ever different ways.
        const double x = i % 10 * 9.3 + 5, y = i / 10 * 9.1 + 5;
        add({}, trueColor(kRed), box({x, y, 0}, {x + 6.1, y + 5.3, 1}));
    }
    constexpr int kFiner = 4, kWidth = kSize * kFiner;
    // A colour that nothing in the scene has, so a pixel that still shows it was never painted.
    constexpr uint32_t kPaper = 0xFF00FF;
    for (Entity* other : {photograph, floor}) {
        // Exactly one of the two calls passes true, so floor and photograph change places between
        // the rounds.
        db.erase(floor->objectId(), other == floor);
        db.erase(photograph->objectId(), other == photograph);
        for (const double turn : {0.0, 0.35, 0.8}) {
            // Turning the up direction makes the sides of the chairs slanted, where pieces that
            // are cut along them are most likely to leave gaps.
            view->setView({50, 50, 100}, {50, 50, 0}, {std::sin(turn), std::cos(turn), 0}, 100, 100,
                          ZxGsView::kParallel);
            windows::MemoryDeviceContext paper(kWidth, kWidth);
            paper.FillRect(0, 0, kWidth, kWidth, kPaper);
            paint(page(kWidth, kWidth), &paper);
            // One uncovered pixel fails the test. The window is not involved, so no draw() is
            // needed.
            EXPECT_EQ(
                std::ranges::count_if(paper.pixels(), [](uint32_t pixel) { return (pixel & 0xFFFFFF) == kPaper; }), 0)
                << turn;
        }
    }
}

TEST_P(MetafileTest, noPaperShowsAroundFlatMarksOnHills) {
    // The height of the hills, between -3 and 3. Marks take their corners from the same function,
    // so their corners lie on the slope.
    const auto at = [](double x, double y) { return ZxGePoint3d(x, y, 3 * std::sin(x / 7) * std::cos(y / 5)); };
    add({}, trueColor(kGreen), [=](auto&, auto& geometry) {
        constexpr int kCount = 64;
        std::vector<ZxGePoint3d> points;
        // 64 by 64 points, 2 units apart, from -13 to 113: the hills cover the page with some room
        // around it.
        for (int i = 0; i < kCount * kCount; ++i)
            points.push_back(at(i % kCount * 2 - 13, i / kCount * 2 - 13));
        geometry.mesh(kCount, kCount, points.data(), nullptr, nullptr, nullptr, false);
    });
    for (int i = 0; i < 100; ++i) {
        const double x = i % 10 * 10 + 3, y = i / 10 * 10 + 2;
        const ZxGePoint3d a = at(x, y), b = at(x + 3, y), top = at(x + 1.5, y + 7);
        add({}, trueColor(kRed), [=](auto& traits, auto& geometry) {
            // The corners touch the ideal surface, but between them the flat mark lies partly
            // above the mesh and partly below it. The extra point halves the base, so that one
            // mark can have two colours.
            const ZxGePoint3d points[] = {a, a + (b - a) * 0.5, b, top};
            const int32_t faces[] = {3, 0, 1, 3, 3, 1, 2, 3};
            const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC2000000 | kRed), ZxCmEntityColor(0xC2000000 | kBlue)};
            ZxGiFaceData data;
            data.setTrueColors(colors);
            // Odd marks are shells with a red and a blue half, even ones plain triangles, as the
            // two are painted from different geometry.
            if (i % 2)
                geometry.shell(4, points, 8, faces, nullptr, &data, nullptr, nullptr, false);
            else
                script::polygon({a, b, top})(traits, geometry);
        });
    }
    constexpr int kFiner = 4, kWidth = kSize * kFiner;
    constexpr uint32_t kPaper = 0xFF00FF;
    windows::MemoryDeviceContext paper(kWidth, kWidth);
    paper.FillRect(0, 0, kWidth, kWidth, kPaper);
    paint(page(kWidth, kWidth), &paper);
    // A few pixels are allowed, out of the many that sixteen paper pixels for each window pixel
    // make.
    EXPECT_LT(std::ranges::count_if(paper.pixels(), [](uint32_t pixel) { return (pixel & 0xFFFFFF) == kPaper; }), 20);
}

TEST_P(MetafileTest, floorsDontShowBesideTheRoofThatHidesThem) {
    add({}, [](auto&, auto& geometry) {
        // A pyramid: corners 0 to 3 are the square floor, corner 4 the tip. The first face is the
        // floor and blue; the four sides are red.
        const ZxGePoint3d points[] = {{20, 20, 0}, {80, 20, 0}, {80, 80, 0}, {20, 80, 0}, {50, 50, 20}};
        const int32_t faces[] = {4, 3, 2, 1, 0, 3, 0, 1, 4, 3, 1, 2, 4, 3, 2, 3, 4, 3, 3, 0, 4};
        std::array<ZxCmEntityColor, 5> colors;
        colors.fill(ZxCmEntityColor(0xC2000000 | kRed));
        colors[0] = ZxCmEntityColor(0xC2000000 | kBlue);
        ZxGiFaceData data;
        data.setTrueColors(colors.data());
        geometry.shell(5, points, int32_t(std::size(faces)), faces, nullptr, &data, nullptr, nullptr, false);
    });
    // Seen from straight above, the roof covers the floor exactly. The turn slants their common
    // border, where a fringe of blue would show if the floor were painted first and smoothed or
    // rounded differently.
    view->setView({50, 50, 100}, {50, 50, 0}, {0.3, 1, 0}, 100, 100, ZxGsView::kParallel);
    constexpr int kFiner = 4, kWidth = kSize * kFiner;
    windows::MemoryDeviceContext paper(kWidth, kWidth);
    paint(page(kWidth, kWidth), &paper);
    // Counts exact colours, so a mixed pixel at the border would be neither red nor blue.
    const auto count = [&](uint32_t color) {
        return double(std::ranges::count_if(paper.pixels(), [=](uint32_t p) { return (p & 0xFFFFFF) == color; }));
    };
    // The square has 60 * 60 units with 16 pixels each, 57,600 in all; 240 may be missing or added
    // along its sides.
    EXPECT_NEAR(count(kRed), 60 * 60 * kFiner * kFiner, 60 * kFiner);
    EXPECT_EQ(count(kBlue), 0);
}

// Three things lie over each other at heights 0 to 10, 12 to 17 and 25. Edges that are covered
// must appear in the magenta of hidden edges, through bodies as well as through the flat area.
TEST_P(MetafileTest, hiddenEdgesShowThroughBodiesAndFloors) {
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({10, 30, 0}, {80, 0, 0}, {0, 20, 0}, {0, 0, 10});
    });
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({60, 15, 12}, {20, 0, 0}, {0, 60, 0}, {0, 0, 5});
    });
    add({}, trueColor(kBlue), script::polygon({{25, 10, 25}, {50, 10, 25}, {50, 90, 25}, {25, 90, 25}}));
    ZxGiVisualStyle style;
    style.setTrait(Style::kFaces, int(Style::kUnlitFaces));
    style.setTrait(Style::kEdges, int(Style::kFacetEdges));
    style.setTrait(Style::kEdgeDisplay, int(Style::kHiddenEdges));
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(255, 0, 255));
    view->setVisualStyle(style);
    // A tilt of 0 is the plan, and 0.6 radians, about 34 degrees, also shows the sides. The eye
    // stays 100 units from the middle.
    for (const double tilt : {0.0, 0.6}) {
        view->setView({50, 50 - 100 * std::sin(tilt), 100 * std::cos(tilt)}, {50, 50, 0}, {0, 1, 0}, 100, 100,
                      ZxGsView::kParallel);
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paint(page(kSize, kSize), &paper);
        EXPECT_LT(missing(frame(), paper.pixels(), 1), 15) << tilt;
        EXPECT_LT(missing(paper.pixels(), frame(), 1), 15) << tilt;
    }
}

TEST_P(MetafileTest, thingsLieOnEachOtherAsInTheWindow) {
    const auto area = [](double x, double y, double height, uint32_t colour) {
        return [=](auto& traits, auto& geometry) {
            trueColor(colour)(traits, geometry);
            script::polygon({{x, y, height}, {x + 25, y, height}, {x + 25, y + 20, height}, {x, y + 20, height}})(
                traits, geometry);
        };
    };
    // The weight is set back at the end, since an entity may go on with areas after the line.
    const auto heavy = [](double x, double y, double height) {
        return [=](auto& traits, auto& geometry) {
            trueColor(kBlue)(traits, geometry);
            traits.setLineWeight(140);
            script::line({x, y, height}, {x + 30, y + 4, height})(traits, geometry);
            traits.setLineWeight(0);
        };
    };
    // One on the other, in both orders of their colours; later ones below, and among the areas of one entity.
    add({}, area(5, 5, 0, kRed));
    // Overlaps the red area before it from (15, 12) to (30, 25) at the same height, where the
    // later one must win.
    add({}, area(15, 12, 0, kGreen));
    add({}, area(55, 5, 0, kGreen));
    add({}, area(65, 12, 0, kRed));
    // Within one entity, red is highest, the line in the middle and green lowest, the reverse of
    // the order in which they are given. So height has to decide, not order.
    add({}, area(10, 40, 8, kRed), heavy(20, 45, 4), area(15, 45, 0, kGreen));
    add({}, heavy(55, 45, 6));
    // Added after the line at height 6 but lying at 3, so the line stays visible on it.
    add({}, area(60, 40, 3, kRed));
    add({}, heavy(5, 80, 0));
    // At the same height as the line before it, and later, so here the area covers the line.
    add({}, area(15, 75, 0, kGreen));
    add({}, heavy(50, 80, 0));
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({60, 75, 2}, {35, 0, 0}, {0, 15, 0}, {0, 0, 6});
    });
    add({}, trueColor(kBlue), script::polygon({{57, 72, 2}, {98, 72, 2}, {98, 98, 2}, {57, 98, 2}})); // its floor
    ZxGiVisualStyle hidden;
    hidden.setTrait(ZxGiVisualStyle::kFaceColors, ZxGiVisualStyle::kBackgroundColor);
    hidden.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    hidden.setTrait(ZxGiVisualStyle::kFaces, ZxGiVisualStyle::kUnlitFaces);
    for (const bool areLinesHidden : {false, true})
        for (const double tilt : {0.0, 0.6}) {
            view->setVisualStyle(areLinesHidden ? hidden : ZxGiVisualStyle());
            view->setView({50, 50 - 100 * std::sin(tilt), 100 * std::cos(tilt)}, {50, 50, 0}, {0, 1, 0}, 100, 100,
                          ZxGsView::kParallel);
            draw();
            windows::MemoryDeviceContext paper(kSize, kSize);
            paint(page(kSize, kSize), &paper);
            constexpr int kFringe = 30; // of what is cut
            EXPECT_LT(missing(frame(), paper.pixels(), 1), kFringe) << areLinesHidden << tilt;
            EXPECT_LT(missing(paper.pixels(), frame(), 1), kFringe) << areLinesHidden << tilt;
        }
}

TEST_P(MetafileTest, whatLiesBelowShinesThroughAsInTheWindow) {
    device->setBackgroundColor(0xFFFFFFFF);
    // Lets about half of what is below show through.
    const auto clear = [](auto& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    add({}, trueColor(kGreen), script::polygon({{5, 5, 0}, {95, 5, 0}, {95, 60, 0}, {5, 60, 0}}));
    const auto heavy = [](auto& traits, auto&) { traits.setLineWeight(60); };
    add({}, trueColor(kBlue), heavy, script::line({48, 30, 0.5}, {99, 35, 1.5})); // below what follows
    add({}, trueColor(0), heavy, script::line({2, 75, 0}, {99, 75, 0}));
    // A closed body, of which several see-through faces lie over each other for the eye.
    add({}, trueColor(kRed), clear, [](auto&, auto& geometry) { geometry.cylinder({30, 30, 2}, {0, 0, 20}, 15); });
    add({}, trueColor(kRed), clear, script::polygon({{55, 15, 5}, {85, 15, 5}, {85, 45, 20}, {55, 45, 20}}));
    // Of one colour, one over the other, and at several heights; what comes later lies on them.
    for (const double x : {10, 25, 40})
        add({}, trueColor(kRed), clear, script::polygon({{x, 50, 2}, {x + 25, 50, 2}, {x + 25, 85, 2}, {x, 85, 2}}));
    add({}, trueColor(kBlue), clear, script::polygon({{55, 65, 1}, {90, 65, 1}, {90, 95, 1}, {55, 95, 1}}));
    add({}, trueColor(0), heavy, script::line({50, 98, 2}, {95, 55, 2}));
    const auto picture = [](const ZxGePoint3d& place, const ZxGeVector3d& u, const ZxGeVector3d& v) {
        return [=](auto&, auto& geometry) {
            // The four pixels are half clear, full, wholly clear and half clear, so one picture
            // tests all three cases in mode 1.
            const uint32_t pixels[] = {0x800000FF, 0xFF0000FF, 0x00FFFFFF, 0x80FF0000};
            geometry.image(ZxGiImageBGRA32{2, 2, pixels}, place, u, v, 1);
        };
    };
    add({}, picture({5, 5, 3}, {30, 0, 0}, {0, 20, 0}));
    add({}, picture({40, 62, 3}, {25, 10, 0}, {-10, 25, 0}));
    for (const double tilt : {0.0, 0.6}) {
        view->setView({50, 50 - 100 * std::sin(tilt), 100 * std::cos(tilt)}, {50, 50, 0}, {0, 1, 0}, 100, 100,
                      ZxGsView::kParallel);
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
        paint(page(kSize, kSize), &paper);
        // A tolerance of 10 instead of 100, since what is compared are mixtures of colours, and a
        // layer too many or too few changes them by less than 100.
        EXPECT_LT(missing(frame(), paper.pixels(), 1, 10), 30) << tilt; // the cylinder's rims
        EXPECT_LT(missing(paper.pixels(), frame(), 1, 10), 20) << tilt;
    }
}

TEST_P(MetafileTest, inPlansSeeThroughBodiesTintOnlyWhatLiesBelowThem) {
    device->setBackgroundColor(0xFFFFFFFF);
    const auto addBody = [&](uint32_t colour, auto body) {
        add(
            {}, trueColor(colour), [](auto& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); },
            body);
    };
    // An airspace is 26 by 36 units and 10 high. The red one spans heights 20 to 30 and the green
    // one 40 to 50; in plan they overlap.
    const auto addAirspace = [&](uint32_t colour, const ZxGePoint3d& corner) {
        addBody(colour, [=](auto&, auto& geometry) { geometry.box(corner, {26, 0, 0}, {0, 36, 0}, {0, 0, 10}); });
    };
    const auto addBodies = [&](double x) {
        addAirspace(kRed, {x + 4, 3, 20});
        addAirspace(kGreen, {x + 18, 8, 40});
        // A glass roof.
        addBody(kRed, script::shell({{x + 5, 55, 10},
                                     {x + 45, 55, 10},
                                     {x + 45, 95, 10},
                                     {x + 5, 95, 10},
                                     {x + 5, 75, 30},
                                     {x + 45, 75, 30}},
                                    {4, 0, 1, 5, 4, 4, 2, 3, 4, 5, 3, 1, 2, 5, 3, 3, 0, 4, 4, 3, 2, 1, 0}));
    };
    // Fourteen lines with heights chosen against the bodies. The roof rises by one for each unit
    // from y = 55, so at y = 65 it is 20 high and the line at 15 lies below it, while at y = 82 it
    // is 23 high and the line at 26 lies above.
    const auto addLines = [&](double x) {
        const ZxGePoint3d lines[][2] = {
            // Below airspaces, within and above, level and sloping; one climbs through all.
            {{1, 30, 5}, {48, 30, 5}},
            {{1, 34, 2}, {48, 35, 9}},
            {{1, 14, 25}, {48, 14, 25}},
            {{1, 18, 23}, {48, 19, 28}},
            {{1, 39, 60}, {48, 39, 60}},
            {{1, 42, 60}, {48, 43, 70}},
            {{1, 1, 0}, {48, 48, 70}},
            // On the roof's edges, under it, and over its lower parts.
            {{5, 75, 30}, {45, 75, 30}},
            {{5, 55, 10}, {45, 55, 10}},
            {{45, 55, 10}, {45, 75, 30}},
            {{1, 65, 15}, {48, 65, 15}},
            {{20, 61, 5}, {20, 73, 17}},
            {{1, 82, 26}, {48, 82, 26}},
            {{30, 93, 15}, {30, 77, 31}},
        };
        int weight = 60;
        for (const auto& [from, to] : lines) {
            // Switches between 0 and 60, starting with 0, so thin and heavy lines take turns.
            weight = 60 - weight;
            add(
                {}, trueColor(kBlue), [=](auto& traits, auto&) { traits.setLineWeight(weight); },
                script::line({from.x + x, from.y, from.z}, {to.x + x, to.y, to.z}));
        }
    };
    // On the left the lines are drawn before the bodies, on the right after them. What is tinted
    // must depend on height and not on this order.
    addLines(0);
    addBodies(0);
    addBodies(50);
    addLines(50);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1, 10), 20);
    EXPECT_LT(missing(paper.pixels(), frame(), 1, 10), 20);
}

/// Glass houses on a floor, and posts and rails before, within and behind them, some drawn earlier and some later.
TEST_P(MetafileTest, seeThroughBodiesTintWhatLiesBehindThem) {
    device->setBackgroundColor(0xFFFFFFFF);
    // Three lines in one upright plane: a level rail, one that rises from the floor to above the
    // roofs, and a post.
    const auto addRails = [&](double y) {
        add({}, trueColor(kBlue), script::line({-45, y, 8}, {45, y, 8}));
        add({}, trueColor(kBlue), script::line({-35, y, 0}, {-5, y, 30}));
        add({}, trueColor(kBlue), script::line({25, y, 0}, {25, y, 30}));
    };
    const auto addHouse = [&](uint32_t colour, const ZxGePoint3d& corner) {
        add(
            {}, trueColor(colour), [](auto& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); },
            [=](auto&, auto& geometry) {
                geometry.box(corner, {40, 0, 0}, {0, 12, 0}, {0, 0, 20});
            });
    };
    add({}, trueColor(0xE0E0D0), DrawingFixture::rectangle(-50, -45, 50, 45));
    // These rails come before the houses and the later ones after them. Those at y = 0 and y = 4
    // run through the house that reaches from -6 to 6.
    addRails(-36), addRails(0), addRails(36);
    addHouse(kRed, {-42, -30, 0}), addHouse(kGreen, {-30, 10, 0}), addHouse(kRed, {2, -6, 0});
    addRails(-40), addRails(4), addRails(40);
    // Directions from the middle towards the eye: from above, from the front, and two slanting
    // ones from front and back.
    for (const ZxGeVector3d& back : {ZxGeVector3d(0, 0, 1), {0, -1, 0}, {0.3, -1, 0.5}, {-0.2, 1, 0.2}})
        for (const ZxGsView::Projection projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
            const ZxGePoint3d middle(0, 0, 10);
            // Seen from above, the line of sight runs along z, so z cannot be the up direction and
            // y takes its place.
            view->setView(middle + back.normal() * 200, middle,
                          back.z == 1 ? ZxGeVector3d(0, 1, 0) : ZxGeVector3d(0, 0, 1), 110, 110, projection);
            draw();
            windows::MemoryDeviceContext paper(kSize, kSize);
            paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
            paint(page(kSize, kSize), &paper);
            EXPECT_LT(missing(frame(), paper.pixels(), 1, 10), 200) << back.y << ' ' << back.z << ' ' << projection;
            EXPECT_LT(missing(paper.pixels(), frame(), 1, 10), 200) << back.y << ' ' << back.z << ' ' << projection;
        }
}

/// Files have no such colours: what shows through an area is drawn again there, but not for each line.
TEST_P(MetafileTest, nothingIsDrawnAgainBelowLines) {
    const auto clear = [](auto& traits, auto&) {
        traits.setTransparency(ZxCmTransparency(0x02000080));
        traits.setLineWeight(100);
    };
    // Ten green lines, which the see-through red line crosses one after the other.
    for (double y = 5; y < 100; y += 10)
        add({}, trueColor(kGreen), script::line({0, y, 0}, {100, y, 0}));
    add({}, trueColor(kGreen), [](auto&, auto& geometry) { geometry.cylinder({30, 30, 0}, {0, 0, 20}, 15); });
    add({}, clear, trueColor(kRed), script::line({15, 5, 1}, {15, 95, 1}));
    view->setView({50, -10, 80}, {50, 50, 0}, {0, 1, 0}, 100, 100, ZxGsView::kParallel);
    draw();
    // The using declaration makes the list of recorded calls accessible here, so that it can be
    // counted and handed on.
    struct Kept : windows::DeviceCalls {
        using DeviceCalls::m_calls;
    } kept;
    windows::RecordingDeviceContext file;
    paint(page(kSize, kSize), &kept);
    // Replays the calls for a context without see-through colours. Equal counts mean that nothing
    // was repeated for the red line.
    windows::drawOpaque(kept.m_calls, file);
    EXPECT_GT(file.calls.size(), 12u);
    EXPECT_EQ(file.calls.size(), kept.m_calls.size());
}

TEST_P(MetafileTest, higherLinesCoverLowerOnesAmongWalls) {
    const auto heavy = [](uint32_t colour, ZxGePoint3d from, ZxGePoint3d to) {
        return [=](auto& traits, auto& geometry) {
            trueColor(colour)(traits, geometry);
            traits.setLineWeight(200);
            script::line(from, to)(traits, geometry);
        };
    };
    // The highest line is added first, and the green ones after it at height 0. Painted in order
    // of addition, they would cut it.
    add({}, heavy(kRed, {50, 10, 10}, {50, 90, 10}));
    add({}, heavy(kGreen, {10, 50, 0}, {90, 50, 0}));
    for (const double y : {20, 80})
        add({}, heavy(kGreen, {10, y, 0}, {90, y, 0}));
    // The walls are upright: edges without an area in plan, and faces that take part in the order
    // by depth in the second view.
    for (const double x : {5, 95})
        add({}, trueColor(kBlue), script::polygon({{x, 5, 0}, {x, 95, 0}, {x, 95, 30}, {x, 5, 30}}));
    for (const bool isPlan : {true, false}) {
        if (!isPlan)
            view->setView({20, -120, 150}, {50, 50, 5}, {0, 0, 1}, 130, 130, ZxGsView::kPerspective);
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paint(page(kSize, kSize), &paper);
        EXPECT_LT(missing(frame(), paper.pixels(), 1), 30) << isPlan;
        EXPECT_LT(missing(paper.pixels(), frame(), 1), 30) << isPlan;
    }
}

TEST_P(MetafileTest, measuredLinesShowOnTheWallOnWhichTheyLie) {
    add({}, trueColor(kBlue), script::polygon({{2, 2, 0}, {98, 2, 0}, {98, 98, 0}, {2, 98, 0}}));
    // Nine squares with a diagonal each, lying 0.05 to 0.2 units behind the wall. By depth alone
    // the wall would hide them, yet the window shows them, and the paper has to be as lenient.
    for (int i = 0; i < 9; ++i) {
        const double x = i % 3 * 30 + 8, y = i / 3 * 30 + 8;
        const ZxGePoint3d a(x, y, -0.2), b(x + 20, y, -0.1), c(x + 20, y + 20, -0.2), d(x, y + 20, -0.05);
        add({}, trueColor(kRed), script::polyline({a, b, c, d, a}));
        add({}, trueColor(kRed), script::line({x + 5, y + 5, -0.1}, {x + 15, y + 15, -0.2}));
    }
    for (const double tilt : {0.0, 0.6}) {
        view->setView({50, 50 - 100 * std::sin(tilt), 100 * std::cos(tilt)}, {50, 50, 0}, {0, 1, 0}, 100, 100,
                      ZxGsView::kParallel);
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paint(page(kSize, kSize), &paper);
        EXPECT_LT(missing(frame(), paper.pixels(), 1), 5) << tilt;
        EXPECT_LT(missing(paper.pixels(), frame(), 1), 5) << tilt;
    }
}

/// The photograph of a front among level lines, seen from a little below.
TEST_P(MetafileTest, uprightPicturesCoverOnlyWhatIsBehindThem) {
    const double turned = 0.35;
    // Axes of the front: right runs along it, up is z, and out stands at a right angle to both and
    // points to the eye. at() takes places on the front and a distance before it.
    const ZxGeVector3d right(std::cos(turned), std::sin(turned), 0), up(0, 0, 1), out(right.y, -right.x, 0);
    const auto at = [=](double x, double y, double before = 0) {
        return ZxGePoint3d() + right * x + up * y + out * before;
    };
    const auto level = [=](double y, double before) {
        std::vector<ZxGePoint3d> points;
        for (double x = 10; x <= 90; x += 10)
            points.push_back(at(x, y, before));
        return script::polyline(points);
    };
    const auto pixels = std::make_shared<Imvo::Image>(Imvo::Size{8, 8}, std::make_shared<Imvo::RgbModel>(1, 2));
    // White and opaque throughout: 64 pixels of four bytes.
    std::memset(pixels->pixelData(), 0xFF, 8 * 8 * 4);
    // The first line is 5 units before the picture and stays visible; the second is 5 units behind
    // and must be hidden, though both are drawn before the picture.
    add({}, trueColor(kGreen), level(20.3, 5), level(30.3, -5));
    addImage(db, pixels, at(5, 5), right * 90, up * 90);
    // This line and the see-through area lie in the plane of the picture itself and come later, so
    // they show on it.
    add({}, trueColor(kRed), level(40.3, 0));
    add(
        {}, trueColor(kBlue), [](auto& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); },
        script::fill(kFillAlways), script::polygon({at(20, 50), at(80, 50), at(80, 80), at(20, 80)}));
    // The eye is 5 units lower than the point it looks at, 100 units before the front.
    view->setView(at(50, 45, 100), at(50, 50), up, 100, 100, ZxGsView::kParallel);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 5);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 5);
}

TEST_P(MetafileTest, slopingLinesLieAmongBodiesAfterALevelArea) {
    const auto heavy = [](uint32_t colour, ZxGePoint3d from, ZxGePoint3d to) {
        return [=](auto& traits, auto& geometry) {
            trueColor(colour)(traits, geometry);
            traits.setLineWeight(140);
            script::line(from, to)(traits, geometry);
        };
    };
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({30, 30, 0}, {40, 0, 0}, {0, 40, 0}, {0, 0, 40});
    });
    add({}, trueColor(kBlue), script::polygon({{5, 5, 0}, {20, 5, 0}, {20, 95, 0}, {5, 95, 0}}));
    // Runs behind the body, which ends at y = 70, so the body hides its middle. The green line at
    // y = 20 is before the body and has to stay whole.
    add({}, heavy(kRed, {25, 80, 5}, {75, 80, 10}));
    add({}, heavy(kGreen, {35, 20, 10}, {75, 20, 20}));
    view->setView({50, -150, 60}, {50, 50, 20}, {0, 0, 1}, 120, 120, ZxGsView::kPerspective);
    ZxGiVisualStyle edges;
    edges.setTrait(ZxGiVisualStyle::kFaces, ZxGiVisualStyle::kUnlitFaces);
    edges.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    edges.setTrait(ZxGiVisualStyle::kEdgeModifiers, ZxGiVisualStyle::kOwnEdgeColor);
    edges.setTrait(ZxGiVisualStyle::kEdgeColor, ZxCmColor(255, 255, 255));
    for (const bool haveEdges : {false, true}) {
        view->setVisualStyle(haveEdges ? edges : ZxGiVisualStyle());
        draw();
        windows::MemoryDeviceContext paper(kSize, kSize);
        paint(page(kSize, kSize), &paper);
        EXPECT_LT(missing(frame(), paper.pixels(), 1), 20) << haveEdges;
        EXPECT_LT(missing(paper.pixels(), frame(), 1), 20) << haveEdges;
    }
}

// Lines that go on for ever must be cut before the eye's plane, where perspective has no finite
// place for them, and still be hidden by the cube.
TEST_P(MetafileTest, linesWithoutEndStayBeforeTheEyeAndBehindBodies) {
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({30, 30, 0}, {40, 0, 0}, {0, 40, 0}, {0, 0, 40});
    });
    add(
        {}, trueColor(kRed),
        [](auto&, auto& geometry) {
            // Passes through the cube between x = 30 and 70, so it is seen on both sides but not
            // within.
            geometry.xline({0, 50, 20}, {99, 50, 20});
        },
        trueColor(kGreen),
        [](auto&, auto& geometry) {
            geometry.ray({80, 80, 0}, {85, 40, 20});
        }); // past the eye
    view->setView({150, -150, 120}, {50, 50, 20}, {0, 0, 1}, 150, 150, ZxGsView::kPerspective);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 5);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 5);
}

// The floor reaches from y = -100 to 200 and the eye stands at y = -40, so part of the floor is
// behind the eye. It has to be cut there and still be ordered correctly below the body.
TEST_P(MetafileTest, bodiesHideWhatIsBehindThemOnAFloorThatRunsPastTheEye) {
    add({}, trueColor(0x404040), [](auto&, auto& geometry) {
        geometry.box({0, -100, -5}, {100, 0, 0}, {0, 300, 0}, {0, 0, 5});
    });
    add({}, trueColor(0x808000), [](auto&, auto& geometry) {
        geometry.box({30, 30, 0}, {40, 0, 0}, {0, 40, 0}, {0, 0, 40});
    });
    // Lies behind the body, which covers its middle part.
    add({}, trueColor(kRed), script::line({10, 90, 10}, {90, 90, 10}));
    view->setView({50, -40, 30}, {50, 50, 15}, {0, 0, 1}, 120, 120, ZxGsView::kPerspective);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 5);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 5);
}

TEST_P(MetafileTest, gradientsRunAsInTheWindow) {
    for (uint32_t type = 0; type < 9; ++type)
        add({}, [type](auto& traits, auto& geometry) {
            ZxGiGradientFill fill;
            ZxArray<ZxCmColor> colors;
            colors.append(ZxCmColor(255, 32, 0));
            colors.append(ZxCmColor(0, 64, 255));
            fill.setGradient(type, type % 2 ? 0.5 : 0, type % 3 ? 0 : 1, colors);
            // As with the hatch, a pointer to a local is set and taken off again before the lambda
            // returns.
            traits.setFill(&fill);
            const double x = 3 + 33 * (type % 3), y = 3 + 33 * (type / 3);
            script::boundary({{x, y}, {x + 28, y}, {x + 28, y + 14}, {x + 14, y + 28}, {x, y + 28}})(traits, geometry);
            traits.setFill(nullptr);
        });
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    int same = 0, different = 0; // edges may lie a pixel beside each other
    for (size_t i = 0; i < paper.pixels().size(); ++i) {
        const uint32_t a = frame()[i] & 0xFFFFFF, b = paper.pixels()[i] & 0xFFFFFF;
        const auto isLike = [&](int shift) { return std::abs(int(a >> shift & 255) - int(b >> shift & 255)) < 20; };
        // Pixels that are black in one of the pictures are left out, so just the insides are
        // compared, each byte to within 20.
        if (a && b)
            ++(isLike(0) && isLike(8) && isLike(16) ? same : different);
    }
    // Each area has 28 * 28 - 14 * 14 / 2 = 686 pixels, and nine of them about 6,170. The limit
    // shows that nearly all were compared and alike.
    EXPECT_GT(same, 5500);
    EXPECT_LT(different, 20);
}

// Painting a single entity must give that entity's own call, even though the window has joined it
// with its neighbours.
TEST_P(MetafileTest, entitiesArePaintedAlone) {
    std::vector<Entity*> lines; // the window draws them as one
    for (int i = 0; i < 5; ++i)
        lines.push_back(
            add({}, trueColor(kRed), script::polyline({{10, 10. + i, 0}, {20, 10. + i, 0}, {20. + i, 50, 0}})));
    draw();
    for (const size_t i : {0, 3}) {
        windows::RecordingDeviceContext context;
        paint(page(kSize, kSize), &context, lines[i]);
        ASSERT_EQ(context.calls.size(), 1u);
        EXPECT_EQ(context.calls[0].points.size(), 3u);
        // The third corner is at x = 20 + i, which tells the five lines apart and proves that the
        // right one was painted.
        EXPECT_EQ(context.calls[0].points[2].x, int(20 + i));
    }
}

TEST_P(MetafileTest, filesSayWhenTheyCannotBeWritten) {
    add({}, script::line({0, 0, 0}, {50, 50, 0}));
    draw();
    windows::MetafileDeviceContext file(200, 100);
    paint(page(200, 100), &file);
    // Text can also be added directly to the same file after the painter has finished.
    file.ExtTextOutW(10, 10, 0, L"Plan");
    // The first path cannot be opened, since its folder does not exist. The second can be opened
    // but takes no data, so save() must also notice failures while writing.
    EXPECT_FALSE(file.save("/nowhere/plan.emf"));
    EXPECT_FALSE(file.save("/dev/full"));
    // The process number keeps test runs at the same time from using one file.
    const auto path = std::filesystem::temp_directory_path() / ("plan" + std::to_string(getpid()) + ".emf");
    EXPECT_TRUE(file.save(path));
    EXPECT_GT(std::filesystem::file_size(path), 100u);
    std::filesystem::remove(path);
}

TEST_P(MetafileTest, whiteBecomesReadableOnPaperAndHiddenThingsStayAway) {
    const ZxDbObjectId hidden = db.addLayer(L"Hidden", ZxCmEntityColor(0xC200FF00))->objectId();
    add({}, trueColor(0xFFFFFF), script::line({10, 10, 0}, {50, 10, 0}));
    add(hidden, trueColor(kRed), script::line({10, 20, 0}, {50, 20, 0}));
    draw();
    // Returns the pen colours in the order of the calls. Device colours have red in the lowest
    // byte, so the red line gives 0x0000FF.
    const auto colours = [&](bool substitute) {
        WmfPaintParameters parameters = page(kSize, kSize);
        parameters.whiteSubstitution = substitute;
        parameters.substituteColour = 7;
        windows::RecordingDeviceContext context;
        paint(parameters, &context);
        std::vector<uint32_t> found;
        for (const auto& call : context.calls)
            found.push_back(call.state.penColor);
        return found;
    };
    EXPECT_THAT(colours(false), ElementsAre(0xFFFFFFu, 0x0000FFu));
    // White alone is replaced, by the colour 7 that was asked for; red stays as it is.
    EXPECT_THAT(colours(true), ElementsAre(7u, 0x0000FFu));
    view->excludeLayer(hidden);
    // The model has to be told that layers changed. Only after this and a new draw() is the second
    // line expected to be gone.
    model->invalidate(ZxGsModel::kHintLayers);
    draw();
    EXPECT_THAT(colours(true), ElementsAre(7u));
}

TEST_P(MetafileTest, pointsBehindOthersAreNotVisible) {
    add({}, trueColor(kRed), face(20, 20, 60, 60, 10));
    view->setVisualStyle(ZxGiVisualStyle(8));
    draw();
    QorInternalServices* services = GetQorInternalServicesInstance();
    // Of three points, the first lies below the area at height 10 and is hidden, the second above
    // it, and the third beside it.
    EXPECT_FALSE(services->visibilityTest(view, {40, 40, 0}, 3));
    EXPECT_TRUE(services->visibilityTest(view, {40, 40, 20}, 3));
    EXPECT_TRUE(services->visibilityTest(view, {80, 80, 0}, 3));
    // Asking for visibility must leave no trace: the frame after another draw() equals the one
    // before it.
    const std::vector<uint32_t> before = frame();
    draw();
    EXPECT_EQ(frame(), before);
}

TEST_P(MetafileTest, outlinesCoverTheThinEdgesThatTheyRunAlong) {
    showHiddenLinesAndOutlines();
    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        geometry.box({20, 20, 0}, {60, 0, 0}, {0, 30, 0}, {0, 0, 30});
    });
    view->setView({50, -100, 50}, {50, 35, 15}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
    paint(page(kSize, kSize), &paper);
    // The lower front edge of the box, at y = 20 and z = 0, where outline and facet edge fall on
    // the same place.
    const ZxGePoint3d lower = view->worldToDeviceMatrix() * ZxGePoint3d(50, 20, 0);
    int black = 0;
    // Tries three rows, as the edge may round up or down. Device y counts from below and picture
    // rows from above, hence the reversal.
    for (int y = -1; y <= 1; ++y)
        black += (paper.pixels()[size_t((kSize - 1 - int(lower.y) + y) * kSize + 50)] & 0xFFFFFF) == 0;
    EXPECT_GE(black, 1);
}

/// Else files grow with all that a row hides.
TEST_P(MetafileTest, bodiesInARowHaveTheOutlinesOfTheFirst) {
    showHiddenLinesAndOutlines();
    // Looks along x in parallel projection, so posts of equal height at y = 50 cover each other
    // exactly, whatever their x.
    view->setView({-100, 50, 50}, {0, 50, 50}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
    const auto painted = [&] {
        draw();
        struct Kept : windows::DeviceCalls {
            using DeviceCalls::m_calls;
        } kept;
        WmfPaintParameters finer = page(3 * kSize, 3 * kSize);
        finer.lineWeightScale = 3;
        paint(finer, &kept);
        return kept.m_calls.size();
    };
    // A post stands on z = 10 and has a radius of 20; height is the length of its axis.
    const auto post = [](double x, double height) {
        return [=](auto&, auto& geometry) { geometry.cylinder({x, 50, 10}, {0, 0, height}, 20); };
    };
    add({}, post(100, 50));
    const size_t one = painted();
    // Two go behind the first and one, at 50, before it. The number of calls must stay the same in
    // both cases.
    for (const double x : {150, 50, 200})
        add({}, post(x, 50));
    EXPECT_EQ(painted(), one);
    // Farthest from the eye but 20 units higher than the others, so its upper end shows and has to
    // add calls. This proves that the equality above is not due to posts being lost.
    add({}, post(250, 70));
    EXPECT_GT(painted(), one);
}

/// Steps, whose treads are seen from their edges: those of the first one hide no edges of the others.
TEST_P(MetafileTest, outlinesCoverTheEdgesOfAreasInARow) {
    device->setBackgroundColor(0xFFFFFFFF);
    showHiddenLinesAndOutlines();
    for (const double x : {0, 40, 80})
        add({}, trueColor(kRed), [=](auto&, auto& geometry) {
            // The line of sight runs along (100, 50), so moving y by half of x puts the steps
            // exactly behind one another.
            const double y = x / 2;
            const ZxGePoint3d corners[] = {{x, y, 50},      {x + 30, y, 50}, {x + 30, y + 30, 50},
                                           {x, y + 30, 50}, {x, y, 40},      {x, y + 30, 40}};
            // The first face is the tread at height 50, level with the eye and so seen as a line;
            // the second is the riser below it, from 50 down to 40.
            const int32_t faces[] = {4, 0, 1, 2, 3, 4, 0, 3, 5, 4};
            geometry.shell(6, corners, 10, faces, nullptr, nullptr, nullptr, nullptr, false);
        });
    view->setView({-100, -20, 50}, {0, 30, 50}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paper.FillRect(0, 0, kSize, kSize, 0xFFFFFF);
    paint(page(kSize, kSize), &paper);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 12);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 12);
}

TEST_P(MetafileTest, viewsKeepTheirOutline) {
    add({}, trueColor(kRed), script::polygon({{0, 0, 0}, {100, 0, 0}, {100, 100, 0}, {0, 100, 0}}));
    const ZxGsDCPoint outline[] = {{20, 20}, {80, 20}, {80, 50}, {20, 90}};
    constexpr uint32_t kCorners = 4;
    // One outline with four corners. It cuts the view to a shape with a slanted side, so a plain
    // rectangle is not enough on paper.
    view->setClipRegion(1, &kCorners, outline);
    draw();
    windows::MemoryDeviceContext paper(kSize, kSize);
    paint(page(kSize, kSize), &paper);
    int different = 0, red = 0;
    const std::vector<uint32_t> shown = frame();
    for (size_t i = 0; i < paper.pixels().size(); ++i) {
        const bool isRed = (shown[i] & 0xFFFFFF) == kRed;
        red += isRed;
        // Alpha is masked in the window's pixels but not in the paper's, which have none here.
        different += isRed != (paper.pixels()[i] == kRed);
    }
    // The outline is 60 wide and 50 high on average, about 3,000 pixels, so the limit shows that
    // the area is there.
    EXPECT_GT(red, 2000);
    EXPECT_LT(different, 250); // along the outline
    // The painter must give the context back without its clip, or later drawing on it would be
    // cut.
    EXPECT_EQ(paper.state.clip, nullptr);

    // Zoomed in until the window shows a part of the view.
    const auto zoomed = [](const ZxGsDCPoint& p) { return ZxGsDCPoint{p.x * 2 - 60, p.y * 2 - 30}; };
    // The view becomes twice as large, from (-60, -30) to (140, 170), and reaches beyond the
    // window on all sides. The outline is moved by the same rule.
    const ZxGsDCPoint corner = zoomed({0, 0}), opposite = zoomed({kSize, kSize});
    view->setViewport({corner.x, corner.y, opposite.x - 1, opposite.y - 1});
    std::vector<ZxGsDCPoint> larger;
    std::ranges::transform(outline, std::back_inserter(larger), zoomed);
    view->setClipRegion(1, &kCorners, larger.data());
    draw();
    windows::MemoryDeviceContext same(kSize, kSize);
    // The page takes the whole view and not just what the window shows of it. So despite the zoom
    // this picture has to match the earlier one.
    paint(page(kSize, kSize), &same);
    different = 0;
    for (size_t i = 0; i < paper.pixels().size(); ++i)
        different += same.pixels()[i] != paper.pixels()[i];
    EXPECT_LT(different, 250);
}

TEST_P(MetafileTest, sheetsLieOverTheirViewports) {
    add({}, trueColor(kRed), rectangle(-50, -50, 150, 150), trueColor(kBlue), script::line({0, 0, 0}, {100, 100, 0}));
    auto note = std::make_unique<Entity>();
    ZxGiVisualStyle mask;
    mask.setTrait(Style::kFaceColors, Style::kBackgroundColor);
    // The order matters: the green things come first and the mask last, so the mask clears the
    // plan and also the note's own things below it.
    note->world = {trueColor(kGreen), rectangle(10, 40, 50, 50), script::line({5, 95, 0}, {95, 15, 0}),
                   [=](auto& traits, auto&) { GetQorInternalServicesInstance()->copyVisualStyle(&traits, mask); },
                   rectangle(20, 22, 40, 36)};
    db.addEntity(std::move(note), {}, db.paperSpace());
    auto zone = std::make_unique<Entity>();
    zone->world = {trueColor(kBlue), rectangle(60, 30, 99, 80)};
    zone->setTransparency(ZxCmTransparency(0x02000080));
    db.addEntity(std::move(zone), {}, db.paperSpace());
    constexpr uint32_t kWhite = 0xFFFFFF;
    device->setBackgroundColor(0xFF000000 | kWhite);
    // Both corners are included, so the viewport has 60 by 50 pixels, the size of the part that is
    // painted below.
    const ZxGsDCRect viewport{30, 20, 89, 69};
    view->setViewport(viewport);
    const ZxGsDCPoint outline[] = {{30, 20}, {89, 20}, {89, 60}, {30, 69}};
    constexpr uint32_t kCorners = 4;
    view->setClipRegion(1, &kCorners, outline);
    // 120 by 100 units on 60 by 50 pixels, so the plan is shown at half size without distortion.
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 120, 100, ZxGsView::kParallel);
    ZxGsClientViewInfo info;
    info.viewKind = 1;
    ZxGsView* sheet = kernel->createView(&info);
    sheet->setViewport({0, 0, kSize - 1, kSize - 1});
    sheet->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    device->add(sheet);
    ZxDbObject* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.paperSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    sheet->add(space, model);
    draw();
    EXPECT_EQ(pixel(15, 45), kGreen);
    EXPECT_EQ(pixel(45, 45), kGreen) << "over the plan";
    EXPECT_EQ(pixel(80, 25), kRed);
    // Half blue over red gives about equal shares of both; green is left out of the check.
    EXPECT_EQ(pixel(80, 40) & 0xFF00FF, 0x7F0080u) << "through the zone";
    EXPECT_EQ(pixel(20, 60), kWhite);
    EXPECT_EQ(pixel(35, 30), kWhite) << "masked";

    windows::MemoryDeviceContext paper(kSize, kSize);
    paper.FillRect(0, 0, kSize, kSize, kWhite);
    constexpr int kWidth = 60, kHeight = 50;
    // The viewport is counted from below and the paper from above: kSize - 1 - 69 is the row where
    // the part begins.
    windows::DeviceContextPart place(paper, viewport.left, kSize - 1 - viewport.top, kWidth, kHeight);
    // The plan goes first and the sheet after it onto the same paper, as the sheet's things lie
    // over the viewport.
    paint(page(kWidth, kHeight), &place);
    WmfPaintParameters whole = page(kSize, kSize);
    whole.view = sheet;
    // The paper space is passed as the entity, since paint() would otherwise take the model space.
    // It is still open from above and closed only after this.
    paint(whole, &paper, space);
    EXPECT_LT(missing(frame(), paper.pixels(), 1), 12);
    EXPECT_LT(missing(paper.pixels(), frame(), 1), 12);
    space->close();
    device->erase(sheet);
    kernel->deleteView(sheet);
}

// RayTracer is the first base, so it is constructed before the fixture and destroyed after it. The
// tests of MetafileTest are not repeated for this suite; it has its own.
class RenderedMetafileTest : private RayTracer, public MetafileTest {};
INSTANTIATE_TEST_SUITE_P(Threads, RenderedMetafileTest, testing::Bool());

/// Pictures are rendered with a look of their own; the sheet that is saved next has that of the window again.
TEST_P(RenderedMetafileTest, HasItsAreasAfterAPictureWasRendered) {
    add({}, trueColor(kRed), script::polygon({{10, 10, 0}, {90, 10, 0}, {90, 90, 0}, {10, 90, 0}}));
    draw();
    // Lists the number of corners of each filled area that is painted, leaving out other calls.
    const auto areas = [&] {
        windows::RecordingDeviceContext paper;
        paint(page(kSize, kSize), &paper);
        std::vector<size_t> corners;
        for (const auto& call : paper.calls)
            if (call.name == "PolyPolygon")
                corners.push_back(call.points.size());
        return corners;
    };
    // The square comes as one area with its four corners, not as two triangles.
    EXPECT_THAT(areas(), ElementsAre(4)); // no lines across
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ZxDbLumexRenderSettings settings;
    // Rendering changes the look of the view for a while. The areas are asked for again without a
    // draw() in between, so the look must already be back when this returns.
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_THAT(areas(), ElementsAre(4));
}
