/*
 * Sends diagnostic commands to the internal services the way a host would and checks their
 * replies, the files they write and the picture that follows. The fixture draws a red square and
 * works in a temporary folder, so relative file names in commands end up there. run() does the
 * sending and also checks the reply buffer, so even calls whose reply is dropped test something.
 * Tests that change the device or an option draw again and compare pixels with those from before.
 */
#include "diagnostics/GsScriptFragmentPlugIns.h"
#include "drawing/DrawingFixture.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "host/ZxGsClientViewInfo.h"
#include "imaging/Image.h"
#include "imaging/ImageServices.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace {
/// A host that types diagnostic commands for a view with a red square, in a folder of its own.
class DebugCommandTest : public DrawingFixture {
protected:
    // The folder must exist before it can become the current one.
    DebugCommandTest() {
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);
        square = add({}, trueColor(kRed), face(20, 20, 60, 60));
        draw();
    }
    ~DebugCommandTest() override {
        run({L"VPort", L"Next"});
        // Leaves the folder before deleting it, so that the process isn't left in a directory that
        // no longer exists.
        std::filesystem::current_path(before);
        std::filesystem::remove_all(folder);
    }

    std::wstring run(std::vector<const wchar_t*> words, uint32_t capacity = 1000) {
        // One character more than the command is told about. It must still be # afterwards, or the
        // reply ran past its capacity.
        std::vector<wchar_t> reply(capacity + 1, L'#');
        GsDebugContext context{view, reply.data(), capacity};
        const uint32_t length = services->runDiagnosticCommand(context, uint32_t(words.size()), words.data());
        EXPECT_EQ(reply[capacity], L'#');
        // The returned length doesn't count the terminator, which must be present even if the
        // reply was cut.
        EXPECT_EQ(length, std::wcslen(reply.data()));
        return reply.data();
    }
    // A file that can't be opened reads as an empty string.
    static std::string read(const char* file) {
        std::ostringstream text;
        text << std::ifstream(file).rdbuf();
        return text.str();
    }
    // Returns the rest of the line from the first place where start occurs, without the line
    // break, or nothing if it doesn't occur.
    static std::string line(const std::string& text, const std::string& start) {
        const size_t at = text.find(start);
        return at == text.npos ? "" : text.substr(at, text.find('\n', at) - at);
    }

    // Initialized before the constructor body changes the current folder.
    const std::filesystem::path before = std::filesystem::current_path();
    // The test parameter and process number keep runs that happen at the same time out of each
    // other's folder.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("debug" + std::to_string(GetParam()) + std::to_string(::getpid()));
    QorInternalServices* services = GetQorInternalServicesInstance();
    Entity* square;
};
INSTANTIATE_TEST_SUITE_P(, DebugCommandTest, testing::Bool());

TEST_P(DebugCommandTest, UnknownCommandsAnswerAnError) {
    EXPECT_EQ(run({}), L"Illegal GsDebug command.");
    EXPECT_EQ(run({L"Nonsense", L"a", L"b"}), L"Unknown command Nonsense a b");
    // Keywords depend on case: AA is a command, aa isn't.
    EXPECT_EQ(run({L"aa", L"All"}), L"Unknown command aa All");
    EXPECT_EQ(run({nullptr}), L"Unknown command ");
    const std::wstring endless(100000, L'x');
    // The reply is cut to fit: 16 characters of text and 983 of the word make 999, and the
    // terminator fills the 1000.
    EXPECT_EQ(run({endless.c_str()}), L"Unknown command " + std::wstring(983, L'x'));
    // A capacity of 1 has room for the terminator alone.
    EXPECT_EQ(run({L"Nonsense"}, 1), L"");
    EXPECT_EQ(run({L"Vyr", endless.c_str()}), L"");
    EXPECT_EQ(run({L"Vyr", L"dance"}), L"Unrecognized command DANCE\n");
    EXPECT_EQ(run({L"Vyr", L"enable"}), L"Missing enable/disable option\n");
    // Vyr splits a single argument at blanks, however many there are, and answers in capitals.
    EXPECT_EQ(run({L"Vyr", L" enable  magic  now"}), L"Unrecognized enable/disable option MAGIC\n");
    EXPECT_EQ(run({L"Vyr", L"1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18"}), L"Unrecognized command 1\n");
    EXPECT_EQ(run({L"Device", L"nonsense"}), L"Virtual device change to nonsense failed.\n");
    // A context left at its defaults has nowhere to put a reply, so the length is 0.
    GsDebugContext nowhere;
    const wchar_t* words[] = {L"Mem"};
    EXPECT_EQ(services->runDiagnosticCommand(nowhere, 1, words), 0u);
}

TEST_P(DebugCommandTest, TheCommandsAreDescribedInAlphabeticalOrder) {
    const GsDebugCommandInfo* table = nullptr;
    // Has to stop the test on another count, because the loop below reads ten entries.
    ASSERT_EQ(services->diagnosticCommandTable(table), 10u);
    std::wstring names;
    for (int i = 0; i < 10; ++i)
        names += std::wstring(table[i].keyword) + L" ";
    // Commands such as Counters, Mem and STeal are answered in other tests but aren't described
    // here.
    EXPECT_EQ(names, L"AA Device GrabImage HUD MSAA Reflections Scenegraph TextHint VPort Vyr ");
    EXPECT_STREQ(table[0].table[1].prompt, L"State [Enable/Disable]");
    EXPECT_EQ(table[0].table[2].kind, 0u);
    EXPECT_STREQ(table[5].table[7].keyword, L"SHow");
}

TEST_P(DebugCommandTest, PicturesScenesAndReportsGoIntoTheFilesThatAreNamed) {
    EXPECT_EQ(run({L"GrabImage", L"frame.png"}), L"Successfully wrote frame.png.");
    int width = 0, height = 0;
    auto* images = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
    const auto image = images->read(L"frame.png", 0, width, height);
    ASSERT_TRUE(image);
    const auto pixels = image->createContext(Imvo::Image::Read, width, height, 0, 0, 4);
    // The image counts its rows from the other side than the drawing, so row 40 is read as kSize -
    // 1 - 40. The mask drops the alpha byte.
    EXPECT_EQ(pixels->get32(40, kSize - 1 - 40) & 0xFFFFFF, kRed);
    EXPECT_EQ(pixels->get32(10, 10) & 0xFFFFFF, kBackground);
    EXPECT_EQ(run({L"GrabImage", L"frame.xyz"}), L"Unable to write frame.xyz: Unknown image file format.");
    // The reason after the colon is left open; that the file is named is enough.
    EXPECT_NE(run({L"GrabImage", L"no/where.png"}).find(L"Unable to write no/where.png: "), std::wstring::npos);
    EXPECT_EQ(run({L"eXportVYR", L"scene.txt"}), L"");
    EXPECT_NE(read("scene.txt").find("DefaultScene"), std::string::npos);
    EXPECT_EQ(run({L"eXportVYR", L"no/where.txt"}), L"Unable to write no/where.txt.\n");
    EXPECT_EQ(run({L"Mem"}), L"Filename is missing\n");
    EXPECT_EQ(run({L"Mem", L"no/where.txt"}), L"Cannot open file: no/where.txt\n");
    EXPECT_EQ(run({L"Mem", L"memory.txt"}), L"");
    EXPECT_TRUE(std::filesystem::exists("memory.txt"));
}

TEST_P(DebugCommandTest, CountersAreReportedWhileFramesAreDrawn) {
    run({L"Counters", L"Reset"});
    run({L"counters", L"sTop"});
    run({L"HUD", L"oN"});
    run({L"counters", L"start"});
    for (int i = 0; i < 3; ++i) {
        // The change does nothing, but gives the entity to be drawn anew in each frame, so there
        // is work to count.
        change(square, [](Entity&) {});
        draw();
    }
    run({L"Counters", L"sTop"});
    run({L"Counters", L"T"});
    run({L"Counters", L"dumptoFile"});
    const std::string report = read("gscounters.txt");
    EXPECT_TRUE(report.starts_with("GS Counters         "));
    EXPECT_TRUE(line(report, "  Total").find("100.0%") != std::string::npos) << report;
    // A timer that was never used still has its line in the text report.
    EXPECT_EQ(line(report, "  Scratch Timer 4"), "  Scratch Timer 4                    0.0%        0.000        0");
    // Column 34 lies before the percentage, and the conversion stops at its decimal point. The
    // share therefore has to be at least 1 percent, as 0.9 would read as 0.
    EXPECT_GT(std::stoi(line(report, "  ARenderNode").substr(34)), 0);

    // Two saves give two columns, which is why the rows of the table below end in two equal
    // values.
    run({L"Counters", L"saVe"});
    run({L"Counters", L"saVe"});
    run({L"Counters", L"Csv"});
    const std::string table = read("gscounters.csv");
    EXPECT_TRUE(line(table, "Total - percent").ends_with(",100.000000,100.000000"));
    EXPECT_TRUE(line(table, "Total - count").ends_with(",1.000000,1.000000")) << line(table, "Total - count");
    EXPECT_EQ(table.find("Scratch timers"), table.npos);
    run({L"HUD", L"Off"});
}

TEST_P(DebugCommandTest, StatisticsLieOverThePicture) {
    // Switching the statistics off must bring back the same picture, pixel for pixel.
    const auto plain = frame();
    run({L"HUD", L"oN"});
    draw();
    EXPECT_NE(frame(), plain);
    run({L"HUD", L"Off"});
    draw();
    EXPECT_EQ(frame(), plain);
}

TEST_P(DebugCommandTest, SomeLinesAreSmoothedOnRequest) {
    const auto inBuffer = [](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        // Two points of three values each, with the same ends as the polyline below, so both ways
        // of drawing can be held to the same checks.
        const float ends[] = {5, 70, 0, 95, 93, 0};
        ZxGiRenderBufferDescription lines;
        lines.kind = 2;
        lines.valuesPerVertex = 3;
        lines.values = ends;
        lines.valueCount = 6;
        geometry.renderBuffer(lines);
    };
    const std::pair<std::wstring, std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>> kinds[] = {
        {L"Polyline", script::polyline({{5, 70, 0}, {95, 93, 0}})}, {L"RenderBuffer", inBuffer}};
    for (const auto& [kind, line] : kinds) {
        SCOPED_TRACE(kind == L"Polyline");
        Entity* entity = add({}, trueColor(kGreen), line);
        draw();
        // Counts the different shades of green. A hard line has few, while a smoothed one blends
        // into the background and adds more.
        const auto greens = [&] {
            std::set<uint32_t> colors;
            for (const uint32_t color : frame())
                colors.insert(color & 0xFF00);
            return colors.size();
        };
        const size_t hard = greens();
        // A plus tells that the flag was just set and a minus that it was just cleared. No sign
        // means that it was set already and stays so.
        EXPECT_EQ(run({L"AA", kind.c_str(), L"Enable"}), L"AA flags: +" + kind + L"\n");
        draw();
        EXPECT_GT(greens(), hard);
        EXPECT_EQ(run({L"AA", kind.c_str(), L"Enable"}), L"AA flags: " + kind + L"\n");
        // The word all in small letters changes nothing: the flag is still listed without a sign.
        EXPECT_EQ(run({L"AA", L"all", L"Disable"}), L"AA flags: " + kind + L"\n");
        EXPECT_EQ(run({L"AA", kind.c_str(), L"Disable"}), L"AA flags: -" + kind + L"\n");
        draw();
        EXPECT_EQ(greens(), hard);
        // Removes the line so that the next kind is counted by itself.
        db.erase(entity->objectId());
    }
}

TEST_P(DebugCommandTest, TheDeviceChangesAndShowsTheDrawingAgain) {
    const std::wstring refused = run({L"MSAA", L"3"});
    // Just the start is compared, because the levels after 1 depend on the hardware.
    EXPECT_TRUE(refused.starts_with(L"Hardware does not support level 3. Pick one of 1")) << refused.size();
    EXPECT_EQ(run({L"MSAA", L"1"}), L"");
    EXPECT_TRUE(run({L"Device", L"SW"}).starts_with(L"Virtual device change successful - "));
    for (const wchar_t* mode : {L"oN", L"Off", L"Default"}) {
        EXPECT_EQ(run({L"DRawOrder", mode}), L"");
        // No draw() is called here between the command and the reading of the pixel.
        EXPECT_EQ(pixel(40, 40), kRed);
    }
    EXPECT_TRUE(run({L"Device", L"GL"}).starts_with(L"Virtual device change successful - "));
    draw();
    EXPECT_EQ(pixel(40, 40), kRed);
}

TEST_P(DebugCommandTest, DeviceMemoryIsHeldAndGivenBack) {
    EXPECT_EQ(run({L"STeal", L"0"}), L"Successfully stole 0 MB.\n");
    // The number is the total to hold, so asking for 0 afterwards frees all 5.
    EXPECT_EQ(run({L"STeal", L"5"}), L"Successfully stole 5 MB.\n");
    EXPECT_EQ(run({L"STeal", L"0"}), L"Successfully freed 5 MB.\n");
    run({L"STeal", L"2"}); // left to the end of the kernel
}

TEST_P(DebugCommandTest, OptionsHoldUntilTheyAreTakenBack) {
    for (const wchar_t* option : {L"DOF",
                                  L"FXAA",
                                  L"HIGHLIGHTEDIT",
                                  L"VYRLT",
                                  L"HYBRIDLT",
                                  L"OIT",
                                  L"PREMULTIPLYUV",
                                  L"TOTALENVDIFFUSE",
                                  L"WARPSIMPLEHIGHLIGHT",
                                  L"DPR",
                                  L"FILTERMAIN",
                                  L"LOG",
                                  L"PERFLOG",
                                  L"GRADIENTBG",
                                  L"WIGGLE",
                                  L"SYNCREDRAW",
                                  L"SYNCREGEN",
                                  L"SCRIPTEVENT",
                                  L"FADE",
                                  L"DEVICEPLMX",
                                  L"PLMX"}) {
        // Options that end in LT or begin with W are on at first. They are disabled and then
        // enabled, the others the other way round, so each one ends as it began: DOF goes on and
        // off, VYRLT off and on.
        const bool isOnAtFirst = std::wstring(option).ends_with(L"LT") || option[0] == L'W';
        for (const wchar_t* word : {isOnAtFirst ? L"DISABLE" : L"ENABLE", isOnAtFirst ? L"ENABLE" : L"DISABLE"}) {
            EXPECT_EQ(run({L"Vyr", word, option}), L"");
            // Draws in both states, so that each option takes part in a frame.
            draw();
        }
    }
    EXPECT_EQ(pixel(40, 40), kRed);
    EXPECT_EQ(scriptFragmentPlugIns->plugIns().size(), 1u); // however often it was asked for
    EXPECT_EQ(VYR::Devices::IScriptDebugHook::mDebugHook, scriptFragmentPlugIns.get());
    const auto plain = frame();
    run({L"Vyr", L"npr"});
    EXPECT_EQ(run({L"Vyr", L"PIXCAPTURE"}), L"");
    run({L"Vyr", L"std"});
    run({L"Vyr", L"reset"});
    draw();
    // After the change to npr and back, std and reset must leave the same picture as before.
    EXPECT_EQ(frame(), plain);
    // Word and option may also come as one argument with a blank between them.
    EXPECT_EQ(run({L"Vyr", L"disable regen"}), L"");
    EXPECT_EQ(run({L"Vyr", L"enable regen"}), L"");
    draw();
    EXPECT_EQ(frame(), plain);
}

TEST_P(DebugCommandTest, ViewsAreChosenAndListed) {
    ZxGsClientViewInfo info;
    // The reply shows this number behind the slash.
    info.viewKind = 7;
    ZxGsView* second = kernel->createView(&info);
    second->setViewport({50, 0, 99, 49});
    device->add(second);
    EXPECT_EQ(run({L"VPort"}), L"Viewports: 2/7\n");
    // A star marks the view once it is chosen. The number before the slash goes to 1 with DO^ and
    // back to 2 with DO+2, and stands in brackets while the view is hidden.
    EXPECT_EQ(run({L"VPort", L"fi"}), L"Viewports: 2/7*\n");
    EXPECT_EQ(run({L"VPort", L"DO^"}), L"Viewports: 1/7*\n");
    EXPECT_EQ(run({L"VPort", L"DO+2"}), L"Viewports: 2/7*\n");
    second->hide();
    EXPECT_EQ(run({L"VPort"}), L"Viewports: (2)/7\n");
    second->show();
    run({L"VPort", L"2"});
    // The view leaves the device before the kernel deletes it. It was named in the command just
    // before, so the next command must no longer turn to it.
    device->erase(second);
    kernel->deleteView(second);
    EXPECT_EQ(run({L"Mem"}), L"Filename is missing\n"); // the view of the context again
}

TEST_P(DebugCommandTest, ReflectionsAreSetByName) {
    EXPECT_EQ(run({L"Reflections", L"Color"}), L"Color=1 1 1\n");
    EXPECT_EQ(run({L"Reflections", L"Color", L"1 0 0"}), L"");
    EXPECT_EQ(run({L"Reflections", L"Color", L"Show"}), L"Color=1 0 0\n");
    // With a small c the name isn't found, and the reply stays empty.
    EXPECT_EQ(run({L"Reflections", L"color", L"Show"}), L"");
    // Puts back the color that was found at the start.
    EXPECT_EQ(run({L"Reflections", L"Color", L"1 1 1"}), L"");
    EXPECT_TRUE(run({L"Reflections", L"SHow"}).ends_with(L"Range=0 1\n\n"));
}
TEST_P(DebugCommandTest, AnyWordsInAnyNumberAreAnswered) {
    // Far more digits than a number can hold and far longer than the reply.
    const std::wstring endless(100000, L'9');
    const wchar_t* const odd[] = {L"",      L" ",         L"-1",        L"1e999",        L"%s%n%ls",
                                  L"\n\t;", L"../x/../y", L"999999999", endless.c_str(), nullptr};
    // All but the one that takes as much of the device's memory as it is told to.
    for (const wchar_t* command :
         {L"AA", L"Counters", L"Device", L"DRawOrder", L"GrabImage", L"HUD", L"MSAA", L"Reflections", L"Scenegraph",
          L"TextHint", L"Trace", L"VPort", L"Vyr", L"eXportVYR", L"Mem"}) {
        SCOPED_TRACE(command);
        run({command});
        for (const wchar_t* word : odd) {
            // First with the smallest reply, then with the word repeated and a null at the end,
            // then behind words that some commands know, to get past their first check.
            run({command, word}, 1);
            run({command, word, word, nullptr});
            run({command, L"All", word});
            run({command, L"Color", word});
            run({command, L"ENABLE", word});
        }
        draw();
        // These two take a file name, so odd words may well create files. The other commands must
        // leave the folder empty.
        const bool namesFiles = command[0] == L'e' || command == std::wstring(L"Mem");
        EXPECT_EQ(std::filesystem::is_empty(folder), !namesFiles);
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        // The process was still in the folder that has just been removed; the new one has the same
        // name but must be entered again.
        std::filesystem::current_path(folder);
    }
    // After all of this the device still has to show the square.
    EXPECT_EQ(pixel(40, 40), kRed);
}
} // namespace
