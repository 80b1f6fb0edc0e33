/*
 * Checks the replacements for Windows services that the platform layer offers: clock, text
 * conversion, library folder, number reading, drawing and the ordering of mixed-direction text.
 * Drawing goes through a device context whose public state (pen, brush, clip, position) applies to
 * the calls that follow. One kind of context paints into pixels, another keeps its calls with the
 * state they were made in, so that they can be replayed or inspected later. The clock is shared by
 * the whole process, so the test that stops it must start it again.
 */
#include "windows/MemoryDeviceContext.h"
#include "windows/OpaqueDrawing.h"
#include "windows/PlainText.h"
#include "windows/RecordingDeviceContext.h"
#include "windows/SystemServices.h"
#include "windows/TextServices.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <numeric>
#include <random>

using namespace windows;
using ::testing::ElementsAre;

TEST(SystemServices, clockStandsStillOnceSet) {
    setMilliseconds(1234);
    EXPECT_EQ(milliseconds(), 1234);
    // Multiplying first keeps the part below a second; in whole numbers, dividing first would turn
    // 1234 into 1000.
    EXPECT_EQ(ticks() * 1000 / ticksPerSecond(), 1234);
    // Without this, later tests in the same process would run with a clock that stands still.
    useRealClock();
    EXPECT_NE(milliseconds(), 1234);
}

TEST(SystemServices, textIsChecked) {
    std::wstring out = L"old";
    // The characters take one, two, three and four bytes in UTF-8, so each length is decoded once.
    EXPECT_TRUE(toWide("a\xC3\xA4\xE2\x82\xAC\xF0\x9F\x98\x80", out));
    EXPECT_EQ(out, L"a\u00e4\u20ac\U0001F600");
    // In order: a lead byte with nothing after it, a continuation byte alone, an overlong zero, a
    // surrogate, a value above U+10FFFF, a lead byte followed by a plain character, and a byte
    // that UTF-8 never uses.
    for (const char* bad : {"\xC3", "\x80", "\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xC3(", "\xFF"})
        EXPECT_FALSE(toWide(bad, out)) << bad;
    EXPECT_EQ(toPath(L"a/\u00e4\u20ac\U0001F600").native(), "a/\xC3\xA4\xE2\x82\xAC\xF0\x9F\x98\x80");
    EXPECT_EQ(toText(toPath(L"\u00e4\U0001F600")), L"\u00e4\U0001F600");
    // Empty text is valid, and it must replace what out held before.
    EXPECT_TRUE(toWide("", out));
    EXPECT_TRUE(out.empty());
}

TEST(SystemServices, theLibraryIsFoundAfterTheHostHasChangedItsFolder) {
    // The test starts its own program again, and this variable tells the second run to do the
    // checking instead of starting a third.
    constexpr const char* kAgain = "STARTED_AGAIN";
    const std::filesystem::path folder = libraryFolder();
    if (std::getenv(kAgain)) {
        // The second run was given its library path relative to the folder it started in. From the
        // root that path leads nowhere, so libraryFolder() must return one that doesn't depend on
        // the current folder.
        std::filesystem::current_path("/");
        EXPECT_TRUE(exists(libraryFolder() / "libplatform.so")) << libraryFolder();
        return;
    }
    const std::filesystem::path self = std::filesystem::read_symlink("/proc/self/exe");
    // Changing to the parent lets the library path be the bare folder name. The filter limits the
    // second run to this test, whose failure comes back as an exit code other than 0.
    const std::string command = "cd '" + folder.parent_path().string() + "' && " + kAgain + "=1 LD_LIBRARY_PATH='" +
                                folder.filename().string() + "' '" + self.string() + "' --gtest_filter='" +
                                "SystemServices.theLibraryIsFound*'";
    EXPECT_EQ(std::system(command.c_str()), 0);
}

TEST(PlainText, numbersHaveAPoint) {
    const struct {
        std::wstring_view text;
        double number;
        std::wstring_view rest;
    } cases[] = {{L"2.5,7", 2.5, L",7"}, {L" +3 4", 3, L" 4"}, {L"-1e-3mm", -1e-3, L"mm"}};
    // The parts are copies because takeNumber() cuts what it has read off the front of text:
    // "2.5,7" gives 2.5 and leaves ",7", for a comma ends a number.
    for (auto [text, expected, rest] : cases) {
        double number = 0;
        EXPECT_TRUE(takeNumber(text, number));
        EXPECT_EQ(number, expected);
        EXPECT_EQ(text, rest);
    }
    double number = 1;
    for (std::wstring_view text : {L"", L" ", L"none", L",5", L"\u0665"}) // an Arabic digit
        EXPECT_FALSE(takeNumber(text, number));
}

TEST(DeviceContext, memoryPaintsInsideItsBitmap) {
    MemoryDeviceContext context(8, 8);
    const auto count = [&](uint32_t color) {
        return std::count(context.pixels().begin(), context.pixels().end(), color);
    };
    context.FillRect(-5, -5, 100, 100, 0x00FF0000); // blue, whose byte is the lowest in pixels
    EXPECT_EQ(count(0x000000FF), 64);
    {
        SavedState saved(context);
        context.state.penColor = 0x00FFFFFF;
        // The ends lie two billion apart, which just fits an int, while products of such lengths
        // don't. Only the 8 pixels of row 3 may be painted.
        const Point line[] = {{-1'000'000'000, 3}, {1'000'000'000, 3}};
        context.Polyline(line, 2);
    }
    EXPECT_EQ(count(0x00FFFFFF), 8);
    // The end of the block has brought back the pen colour from before SavedState.
    EXPECT_EQ(context.state.penColor, 0u);

    context.FillRect(0, 0, 8, 8, 0);
    // Green is the middle byte, so it reads the same in a colour and in a pixel.
    context.state.penColor = context.state.brushColor = 0x0000FF00;
    const Point frame[] = {{0, 0}, {7, 0}, {7, 7}, {0, 7}, {2, 2}, {5, 2}, {5, 5}, {2, 5}};
    const int counts[] = {4, 4};
    context.PolyPolygon(frame, counts, 2);
    // The inner square is a hole, but its outline from 2 to 5 is drawn with the pen. Only the 2 by
    // 2 pixels at 3 and 4 stay unpainted.
    EXPECT_EQ(count(0x0000FF00), 64 - 4);

    const uint8_t bits[] = {1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12, 0, 0}; // the lower row comes first
    // Two pixels of three bytes are padded to a row of 8. The upper row starts with 7, 8, 9 as
    // blue, green, red, hence 0x090807.
    context.StretchDIBits(0, 0, 2, 2, 0, 0, 2, 2, Bitmap{2, 2, 24, 8, false, bits});
    EXPECT_EQ(context.pixels()[0], 0x090807u);
    // A negative width mirrors the picture: it runs leftwards from column 1, so the first source
    // column lands there.
    context.StretchDIBits(1, 0, -2, 2, 0, 0, 2, 2, Bitmap{2, 2, 24, 8, false, bits});
    EXPECT_EQ(context.pixels()[1], 0x090807u);
}

TEST(DeviceContext, recordingKeepsTheState) {
    RecordingDeviceContext context;
    context.state.penWidth = 3;
    context.MoveToEx(1, 2);
    context.state.penWidth = 4;
    context.LineTo(5, 6);
    ASSERT_EQ(context.calls.size(), 2u);
    EXPECT_EQ(context.calls[0].state.penWidth, 3);
    EXPECT_EQ(context.calls[1].name, "LineTo");
    EXPECT_THAT(context.calls[1].numbers, ElementsAre(5, 6));
    // The state is kept as it was before the call: the position is still where MoveToEx left it,
    // not the end of the line.
    EXPECT_EQ(context.calls[1].state.position.x, 1);
}

/// Media that know no such colours show the same, whatever lies on what.
TEST(DeviceContext, coloursAreSeenThroughOnAnyPaper) {
    constexpr int kSize = 64, kPictures = 40;
    struct Kept : DeviceCalls {
        using DeviceCalls::m_calls;
    };
    // A fixed seed repeats the same pictures, so a failing picture number can be looked at again.
    std::mt19937 random(5);
    const auto any = [&](int low, int high) { return std::uniform_int_distribution(low, high)(random); };
    // Points may lie up to 5 outside the paper, which brings clipping at its edges into play.
    const auto place = [&] { return Point{any(-5, kSize + 5), any(-5, kSize + 5)}; };
    const auto outline = std::make_shared<DeviceContext::Outlines>();
    outline->push_back({{10, 5}, {55, 12}, {40, 60}, {5, 50}});
    for (int picture = 0; picture < kPictures; ++picture) {
        Kept kept;
        for (int i = 0; i < 14; ++i) {
            kept.state.clip = any(0, 2) ? nullptr : outline;
            kept.state.penWidth = any(0, 6);
            kept.state.penColor = kept.state.textColor = uint32_t(any(0, 0xFFFFFF));
            kept.state.opaqueText = false;
            const Point corners[] = {place(), place(), place(), place()};
            const int counts[] = {4};
            // The vector dies with this pass while the calls are replayed later, so a recorded
            // call has to keep the pixels itself. The colour bytes share one value; each pixel
            // then gets its own alpha.
            std::vector<uint8_t> bits(16 * 4, uint8_t(any(0, 255)));
            for (size_t alpha = 3; alpha < bits.size(); alpha += 4)
                bits[alpha] = uint8_t(any(0, 255));
            const bool isClear = any(0, 1);
            switch (any(0, 4)) {
            case 0:
                kept.Polyline(corners, 4);
                break;
            case 1:
                kept.ExtTextOutW(corners[0].x, corners[0].y, 4, L"Hall");
                break;
            case 2:
                kept.StretchDIBits(corners[0].x, corners[0].y, 20, -16, 1, 0, 2, 4,
                                   {4, 4, 32, 16, false, bits.data(), isClear});
                break;
            // Two of the five numbers end here, so fills come up twice as often as lines, texts or
            // pictures.
            default:
                kept.state.penWidth = DeviceContext::State::kNoPen;
                kept.state.fillsOverlaps = any(0, 1);
                kept.state.brushColor = uint32_t(any(0, 0xFFFFFF)) | (any(0, 2) ? uint32_t(any(0, 255)) << 24 : 0);
                kept.PolyPolygon(corners, counts, 1);
            }
        }
        MemoryDeviceContext blended(kSize, kSize), opaque(kSize, kSize);
        for (MemoryDeviceContext* paper : {&blended, &opaque})
            paper->FillRect(0, 0, kSize, kSize, 0xFFFFFF);
        for (const DeviceCalls::Call& call : kept.m_calls)
            call.draw(blended);
        // The whole list goes in at once, because what shows through a colour depends on the calls
        // beneath it.
        drawOpaque(kept.m_calls, opaque);
        // Counts single channels, 3 * 64 * 64 = 12288 in a picture, that are more than 6 apart.
        int different = 0;
        for (size_t i = 0; i < blended.pixels().size(); ++i)
            for (const int shift : {0, 8, 16})
                different +=
                    std::abs(int(blended.pixels()[i] >> shift & 255) - int(opaque.pixels()[i] >> shift & 255)) > 6;
        EXPECT_LE(different, 100) << picture; // at edges
    }
}

TEST(TextServices, directionsOfRuns) {
    const auto items = ScriptItemize(L"ab \u05d0\u05d1 12");
    ASSERT_EQ(items.size(), 3u);
    EXPECT_EQ(items[1].start, 3);
    EXPECT_TRUE(items[1].rightToLeft);
    EXPECT_FALSE(items[2].rightToLeft);
    // Digits after Hebrew get level 2: they belong to the right-to-left stretch but read left to
    // right themselves.
    EXPECT_EQ(items[2].level, 2);
    EXPECT_TRUE(ScriptItemize(L"").empty());
    std::wstring shown;
    std::vector<int> places;
    for (const ShownRun& run : shownRuns(L"a (\u05d0\u05b8\u05d1) 12 \u05d2")) {
        shown += run.text;
        places.insert(places.end(), run.places.begin(), run.places.end());
    }
    EXPECT_EQ(shown, L"a (\u05d1\u05d0\u05b8) \u05d2 12");
    // Places give, for each shown character, its index in the source. The vowel mark at 4 stays
    // behind its letter at 3 although the letters are reversed, and the digits at 8 and 9 keep
    // their order.
    EXPECT_THAT(places, ElementsAre(0, 1, 2, 5, 3, 4, 6, 7, 11, 10, 8, 9));
}
