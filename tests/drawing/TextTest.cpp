/*
 * Draws text in many styles and judges the finished picture by its pixels: where they lie, which
 * tones they have, and what a pick there finds. A test adds entities, calls draw() and then reads
 * pixel() or frame(). Tests that go through several samples erase their entity at the end of a
 * turn, because the box and the colour counts cover the whole picture.
 */
#include "PickFixture.h"
#include "capture/text/GsTextRuns.h"
#include "common/GsBounds.h"
#include "drawables/primitives/GsTextDrawable.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxGiTextStyle.h"

#include <array>
#include <cmath>
#include <set>

namespace {

class Text : public PickFixture {
protected:
    // look is applied to a style that is already set up, so a sample names just what differs from
    // the defaults.
    struct Sample {
        const char* what;
        std::function<void(ZxGiTextStyle&)> look;
        std::wstring text = L"Ngi%%uHe%%u";
        ZxGeVector3d direction{1, 0, 0};
    };
    static std::vector<Sample> samples() {
        return {
            {"plain", [](auto&) {}},
            {"slanted and narrow",
             [](auto& s) {
                 s.setObliquingAngle(0.4);
                 s.setXScale(0.7);
             }},
            {"backward", [](auto& s) { s.setBackward(true); }},
            {"upside down", [](auto& s) { s.setUpsideDown(true); }},
            {"vertical", [](auto& s) { s.setVertical(true); }, L"Hg"},
            {"vertical, mirrored",
             [](auto& s) {
                 s.setVertical(true);
                 s.setUpsideDown(true);
                 s.setBackward(true);
             },
             L"Hg"},
            {"turned, lines over it", [](auto& s) { s.setOverlined(true); }, L"LTg", {1, 1, 0}},
            {"joined and from right to left", [](auto&) {}, L"\u0633\u0644\u05E9"},
        };
    }
    static ZxGiTextStyle styleOf(const Sample& sample, bool strokes) {
        ZxGiTextStyle style;
        if (!strokes)
            style.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
        style.setTextSize(12);
        // Comes last so that a sample can override what is set above: the crossing strokes further
        // down ask for size 40 and get it, not 12.
        sample.look(style);
        return style;
    }
    struct Box {
        // Starts inside out, so the first shown pixel sets all four sides. With an empty picture
        // right stays below left, and loops over the box don't run.
        int left = kSize, low = kSize, right = -1, high = -1;
    };
    Box shownBox() const {
        Box box;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x)
                if (pixel(x, y) != kBackground)
                    box = {std::min(box.left, x), std::min(box.low, y), std::max(box.right, x), std::max(box.high, y)};
        return box;
    }
    static constexpr ZxGePoint3d kPlace{50, 50, 0};
    static constexpr ZxGeVector3d kUp{0, 0, 1};
    // Copies sample and style into the lambda, which outlives the caller's locals, such as
    // mirrored in followsBlocksAndEdits. The false lets %% signs be read as codes.
    static auto write(const Sample& sample, const ZxGiTextStyle& style) {
        return [=](auto&, auto& geometry) {
            geometry.text(kPlace, kUp, sample.direction, sample.text.c_str(), -1, false, style);
        };
    }
};

TEST_P(Text, liesWhereItsExtentsSayAndIsPickedThere) {
    for (const Sample& sample : samples()) {
        SCOPED_TRACE(sample.what);
        const ZxGiTextStyle style = styleOf(sample, false);
        Entity* entity = add({}, trueColor(kRed), write(sample, style));
        draw();
        GsBounds bounds;
        bounds.clear();
        const auto runs =
            GsTextRuns::make(kPlace, kUp, sample.direction, sample.text.c_str(), -1, false, style, nullptr, 0);
        ASSERT_TRUE(runs);
        runs->draw([&](const GsPtr<GsTextDrawable>& run) { bounds.add(run->bounds()); });
        const Box box = shownBox();
        // That of a turned text holds the corners of its own box.
        const double slack = sample.direction.y == 0 ? 2 : 9;
        // The picture may stick out of the bounds by one pixel. The two checks of the size below
        // keep bounds from passing merely because they are far too large.
        EXPECT_GE(box.left, bounds.min[0] - 1);
        EXPECT_GE(box.low, bounds.min[1] - 1);
        EXPECT_LE(box.right, bounds.max[0] + 1);
        EXPECT_LE(box.high, bounds.max[1] + 1);
        EXPECT_NEAR(box.right + 1 - box.left, bounds.max[0] - bounds.min[0], slack);
        EXPECT_NEAR(box.high + 1 - box.low, bounds.max[1] - bounds.min[1], slack);
        // shown counts red pixels with a red right neighbour. Each fifth of them is picked, and a
        // pick that finds exactly one entity adds 5, so both counts are in pixels.
        int shown = 0, found = 0;
        for (int y = box.low; y <= box.high; y += 2)
            for (int x = box.left; x <= box.right; ++x)
                if (pixel(x, y) == kRed && pixel(x + 1, y) == kRed && ++shown % 5 == 0)
                    found += entities(point(x, y, true)).size() == 1 ? 5 : 0;
        // The 5 makes up for a last group that isn't full. 23 shown pixels mean four picks: four
        // hits give 20 + 5, enough, while three give 15 + 5 and fail.
        EXPECT_GE(found + 5, shown);
        EXPECT_GT(shown, 10);
        EXPECT_TRUE(entities(point(box.right + 4, box.high + 4, true)).empty());
        db.erase(entity->objectId());
    }
}

TEST_P(Text, showsItsPlaceWhereItIsTooSmallToRead) {
    for (int i = 0; i < 16; ++i)
        add({}, [=](auto&, auto& geometry) {
            ZxGiTextStyle style = styleOf({"", [](auto&) {}}, i % 2);
            style.setTextSize(0.4 + 0.05 * i);
            // Steps of 20.1 in cells of 20 pixels move the start within its cell from 10.2 to
            // 10.5, so the texts meet the pixel grid at different fractions.
            geometry.text({10.2 + 20.1 * (i % 4), 10.2 + 20.1 * (i / 4), 0}, kUp, {1, 0, 0}, L"8204", -1, false, style);
        });
    draw();
    for (int i = 0; i < 16; ++i) {
        std::set<int> columns;
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 20; ++x)
                if (pixel(20 * (i % 4) + x, 20 * (i / 4) + y) != kBackground)
                    columns.insert(x);
        ASSERT_FALSE(columns.empty()) << i;
        EXPECT_GE(*columns.begin(), 9) << i;
        EXPECT_LE(*columns.rbegin(), 15) << i;
    }
}

TEST_P(Text, keepsItsLinesWhereverTheyLieBetweenThePixels) {
    constexpr double kSizes[] = {6.5, 9, 11};
    for (int i = 0; i < 15; ++i) {
        ZxGiTextStyle style = styleOf({"", [](auto& s) { s.setUnderlined(true), s.setOverlined(true); }}, false);
        style.setTextSize(kSizes[i % 3]);
        add({}, [=](auto&, auto& geometry) {
            // Rows 19.2 apart give heights that end in .0, .2, .4, .6 and .8, so each size is
            // tried at five places between two pixels.
            geometry.text({1.0 + 33 * (i % 3), 4 + 19.2 * (i / 3), 0}, kUp, {1, 0, 0}, L"n   n", -1, false, style);
        });
    }
    draw();
    for (int i = 0; i < 15; ++i) {
        int lines = 0;
        // This column runs through the blanks between the letters, where just the lines show. For
        // size 9 it lies int(14.4) = 14 pixels into the cell.
        const int x = 33 * (i % 3) + int(1.6 * kSizes[i % 3]), low = int(19.2 * (i / 3));
        // Counts shown pixels whose lower neighbour is empty, so a line two pixels thick still
        // counts once.
        for (int y = low; y < low + 19; ++y)
            lines += pixel(x, y) != kBackground && pixel(x, y - 1) == kBackground;
        EXPECT_EQ(lines, 2) << i;
    }
}

/// Text in a block that is turned, mirrored and scaled lies as its letters would if they were drawn there.
TEST_P(Text, followsBlocksAndEdits) {
    // Scales about (50, 50), where the text starts, so the start stays put. The right factor acts
    // first: x = 60 becomes 10, then -15, then 35.
    const ZxGeMatrix3d place = ZxGeMatrix3d::translation({50, 50, 0}) * ZxGeMatrix3d::scaling(-1.5, 1.5, 1) *
                               ZxGeMatrix3d::translation({-50, -50, 0});
    for (const bool strokes : {false, true})
        for (const Sample& sample : samples()) {
            if (strokes && sample.text[0] > 0x500)
                continue;
            SCOPED_TRACE(std::string(sample.what) + (strokes ? ", strokes" : ""));
            ZxGiTextStyle style = styleOf(sample, strokes);
            Entity* entity =
                add({}, trueColor(kRed), script::pushTransform(place), write(sample, style), script::popTransform());
            draw();
            const std::vector<uint32_t> expected = frame();
            // The same by itself: a mirrored text is written the other way round.
            change(entity, [&](Entity& e) {
                // 12 times the block's 1.5 is 18, and the flipped backward flag stands for the
                // block's negative x scale.
                style.setTextSize(18);
                style.setBackward(!style.isBackward());
                Sample mirrored = sample;
                mirrored.direction.x = std::abs(sample.direction.x);
                e.world = {trueColor(kRed), write(mirrored, style)};
            });
            // The block turns the direction (1, 1) into (-1, 1), while the text by itself keeps
            // (1, 1), so the turned sample has nothing to compare with.
            if (sample.direction.y == 0) {
                draw();
                const std::vector<uint32_t> own = frame();
                int differing = 0, shown = 0;
                for (size_t i = 0; i < own.size(); ++i) {
                    differing += own[i] != expected[i];
                    shown += (own[i] & 0xFFFFFF) != 0;
                }
                EXPECT_GT(shown, 20);
                // With 400 shown pixels, fewer than 54 may differ for the set font and fewer than
                // 404 for strokes.
                EXPECT_LT(differing, shown / (strokes ? 1 : 8) + 4);
            }
            // Another colour changes the text where it stands.
            change(entity, [&](Entity& e) { e.world[0] = trueColor(kBlue); });
            draw();
            const std::vector<uint32_t> edited = frame();
            // Words of frame() have 0xFF in their top byte, which those of pixel() lack. Any red
            // left would be a remnant of the text before the edit.
            EXPECT_EQ(std::ranges::count(edited, 0xFF000000 | kRed), 0);
            db.erase(entity->objectId());
        }
}

TEST_P(Text, standsWhereTheHostPutsItsCharacters) {
    ZxGiTextStyle style;
    style.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilySwiss);
    style.setTextSize(10);
    add({}, trueColor(kRed), [style](auto&, auto& geometry) {
        const double starts[] = {0, 30, 60};
        geometry.text2({5, 5, 0}, kUp, {1, 0, 0}, L"II%", 2, true, style, starts);
    });
    draw();
    int columns = 0;
    for (int x = 0; x < kSize; ++x)
        columns += pixel(x, 10) == kRed && pixel(x - 1, 10) != kRed;
    EXPECT_EQ(columns, 2);
    const Box box = shownBox();
    EXPECT_GT(box.right, 35);
    EXPECT_LT(box.right, 40);
}

/// Strokes of less than a pixel don't fall between the pixels: an E has its three bars wherever it lies.
TEST_P(Text, keepsTheStrokesOfSmallLetters) {
    ZxGiTextStyle style;
    for (const auto& [size, font] : {std::pair(6.6, L"DejaVu Sans"),
                                     {7.5, L"DejaVu Sans"},
                                     {8.5, L"DejaVu Sans"},
                                     {9.0, L"DejaVu Sans"},
                                     {12.0, L"DejaVu Serif"}}) { // whose level strokes are thin
        style.setFont(font, false, false, 0, kPitchDefault, kFamilySwiss);
        style.setTextSize(size);
        for (int tenth = 0; tenth < 10; ++tenth) {
            SCOPED_TRACE(size + tenth / 100.0);
            Entity* entity = add({}, trueColor(kRed), [=](auto&, auto& geometry) {
                geometry.text({50, 50 + tenth / 10.0, 0}, kUp, {1, 0, 0}, L"E", -1, false, style);
            });
            draw();
            // A row belongs to a bar when more than two of its pixels are fully red, which the
            // stem alone should not reach. Neighbouring rows of a bar count once, so bars that
            // fade or run together change the sum.
            int bars = 0;
            bool wasBar = false;
            for (int y = 45; y < 65; ++y) {
                int wide = 0;
                for (int x = 45; x < 60; ++x)
                    wide += pixel(x, y) == kRed;
                const bool isBar = wide > 2;
                bars += isBar && !wasBar;
                wasBar = isBar;
            }
            EXPECT_EQ(bars, 3);
            db.erase(entity->objectId());
        }
    }
}

TEST_P(Text, hasOneToneWhereItsStrokesMeet) {
    auto* layer = db.addLayer(L"See-through");
    layer->values.transparency = ZxCmTransparency(0x02000080);
    const Sample sample{"crossing strokes", [](auto& style) { style.setTextSize(40); }, L"XAK"};
    // Counts the colours apart from the background. Strokes blended one by one would give a
    // further tone where they cross, as the second text does over the first.
    const auto tones = [&] {
        draw();
        std::set<uint32_t> found;
        for (int i = 0; i < kSize * kSize; ++i)
            found.insert(pixel(i % kSize, i / kSize));
        return found.size() - found.count(kBackground);
    };
    ZxGiTextStyle style = styleOf(sample, true);
    add(layer->objectId(), write(sample, style));
    EXPECT_EQ(tones(), 1u);
    // Two texts are two things.
    const ZxGePoint3d beside = kPlace + ZxGeVector3d(7, 3, 0);
    add(layer->objectId(), [=](auto&, auto& geometry) {
        geometry.text(beside, kUp, {1, 0, 0}, L"XAK", -1, false, style);
    });
    EXPECT_EQ(tones(), 2u);
}

INSTANTIATE_TEST_SUITE_P(Threading, Text, testing::Bool());

} // namespace
