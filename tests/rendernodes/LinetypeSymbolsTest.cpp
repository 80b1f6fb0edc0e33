/*
 * Checks how linetypes become symbol definitions with a path or text and a repeat length. They
 * arrive in three ways: from the working database by name, from a file of the host when a linetype
 * has no dashes, or as direct calls on CLinVisitor. Those calls go in a fixed order: begin, the
 * dashes, gaps, shapes and texts, end, and then failed() and definitions() are read. Working
 * database and host services are global, so tests that replace them with local objects put the
 * former ones back.
 */
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "rendernodes/ShownDrawing.h"
#include "rendernodes/styles/CLinVisitor.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <limits>
#include <regex>

using namespace LineConverter;

namespace {

// Marks an element without a fixed angle of its own. A NaN can't be mistaken for a real angle such
// as 0, but it is unequal even to itself, so == never finds it.
constexpr double kTurnsWithLine = std::numeric_limits<double>::quiet_NaN();

std::wstring pathOf(const QsdModel::SimpleSymbolDefinition& definition) {
    // The first graphic must exist and be a path; the cast to a reference throws for another kind.
    return dynamic_cast<QsdModel::Path&>(*definition.graphics.front()).geometry;
}

TEST(LinetypeSymbols, linetypesOfADrawingBecomeDefinitions) {
    ZxDbDatabase db;
    ZxDbDatabase* former = ZxDbGlobals::defaults().workingDatabase();
    // The lookup by name below goes through the global working database. db is local, so the
    // former one has to be back before db goes away.
    ZxDbGlobals::defaults().setWorkingDatabase(&db);
    auto* record = db.addLinetype(L"DashDot", {0.5, -0.25, 0, -0.25});
    record->setComments(L"Dash dot");
    db.addLinetype(L"Empty", {});
    const auto made = CLinVisitor::convertLinetype(L"DashDot");
    const auto* definition = dynamic_cast<const QsdModel::SimpleSymbolDefinition*>(made.get());
    ASSERT_TRUE(definition);
    // Lengths are multiplied by 10: the dash of 0.5 reaches 5, the gap of 0.25 ends at 7.5, where
    // the dot is a line without length, and the last gap completes the repeat of 10.
    EXPECT_EQ(pathOf(*definition), L"M 0,0 L 5,0 M 7.5,0 L 7.5,0 ");
    EXPECT_EQ(definition->lineUsage->repeat, L"10");
    EXPECT_EQ(definition->description, L"Dash dot");
    EXPECT_EQ(definition->parameters.size(), 2u);
    std::wstring key;
    formatIdKey(key, db.linetypeTableId(), L"DashDot");
    EXPECT_EQ(definition->name, key);
    // A linetype without dashes and one that isn't in the table both give null.
    EXPECT_FALSE(CLinVisitor::convertLinetype(L"Empty"));
    EXPECT_FALSE(CLinVisitor::convertLinetype(L"Missing"));
    ZxDbGlobals::defaults().setWorkingDatabase(former);
}

TEST(LinetypeSymbols, filesOfTheHostStandInForLinetypesWithoutDashes) {
    // The process number keeps test programs that run side by side out of each other's folders.
    const auto root = std::filesystem::temp_directory_path() / ("host" + std::to_string(getpid()));
    std::filesystem::create_directories(root / "Support" / "Styles");
    // The stream is a temporary, so the file is written and closed at the end of the statement,
    // before anything reads it. The pattern is 10 long, with one upright tick at 4 from -6 to 6.
    std::ofstream(root / "Support" / "Styles" / "Ticks") << "linestyle 10\nM 0,0 L 8,0 M 4,-6 L 4,6 ";
    std::ofstream(root / "Support" / "Styles" / "Damaged") << "linestyle 10\nM 0,0 A 1e-300,1e-300 0 0 0 5,0 ";
    ZxDbHostApplicationServices services, *former = zxdbHostApplicationServices();
    // Appending an empty name ends the path with a separator.
    services.setRootFolder((root / "").wstring());
    zxdbSetHostApplicationServices(&services);
    {
        // Declared in an inner block so that the drawing is gone before the services it uses are
        // replaced and the folder is deleted.
        ShownDrawing drawing;
        services.setWorkingDatabase(&drawing.db);
        const auto addLine = [&](const wchar_t* linetype, uint32_t color, double y) {
            const ZxDbObjectId id = drawing.db.addLinetype(linetype, {})->objectId();
            // Captured by value, since id and y end with addLine() and the function may be called
            // after that.
            drawing.add(ShownDrawing::color(color), [=](ZxGiSubEntityTraits& traits, auto& geometry) {
                traits.setLineType(id);
                const ZxGePoint3d ends[] = {{0, y, 0}, {64, y, 0}};
                geometry.polylineWithNormal(2, ends, nullptr, -1);
            });
        };
        addLine(L"Ticks", 0xFF0000, 32.5);
        // No pixel of this line is checked; its tiny arc radius just mustn't keep the update from
        // finishing or the ticks from showing.
        addLine(L"Damaged", 0x00FF00, 10.5);
        drawing.update();
        int lit = 0;
        // Row 36 is off the line at 32.5, so only ticks cross it: those at 4, 14, 24, 34, 44 and
        // 54.
        for (int x = 0; x < ShownDrawing::kSize; ++x)
            lit += drawing.pixel(x, 36) == 0xFF0000;
        EXPECT_NEAR(lit, 6, 1);
    }
    zxdbSetHostApplicationServices(former);
    std::filesystem::remove_all(root);
}

TEST(LinetypeSymbols, shapesBecomePaths) {
    ShapeTable shapes;
    // The order of the entries matters: an entry gets its position, counted from 1, as its shape
    // number. "itself" is the eleventh and asks for 11; "other shape" asks for 1, the "vector"
    // entry. Inserting a case above them changes what they refer to.
    const struct {
        const char* name;
        std::vector<uint8_t> bytes;
        const wchar_t* path; ///< null: it can't be drawn
    } cases[] = {
        {"vector", {0x20, 0x14, 0}, L"M 0,0 l 2,0 M 2,0 l 0,1 "},
        {"pen up", {2, 0x20, 1, 0x14}, L"M 2,0 l 0,1 "},
        {"displacements", {9, 1, 2, 255, 0, 0, 0}, L"M 0,0 l 1,2 M 1,2 l -1,0 "},
        {"stack", {5, 0x20, 6, 0x10}, L"M 0,0 l 2,0 M 0,0 l 1,0 "},
        {"scaled", {4, 3, 0x10, 3, 3, 0x10}, L"M 0,0 l 3,0 M 3,0 l 1,0 "},
        {"full circle", {10, 1, 0}, L"M 0,0 A 1,1 0 0 0 -2,0 M -2,0 A 1,1 0 0 0 0,0 "},
        {"half circle by bulge", {12, 2, 0, 127}, L"M 0,0 A 1,1 0 0 0 2,0 "},
        {"straight bulge", {12, 2, 0, 0}, L"M 0,0 l 2,0 "},
        {"vertical only", {14, 0x20, 0x10}, L"M 0,0 l 1,0 "},
        {"other shape", {7, 1, 0x14}, L"M 0,0 l 2,0 M 2,0 l 0,1 M 2,1 l 0,1 "},
        {"itself", {7, 11}, nullptr},
        {"missing", {7, 99}, nullptr},
        {"cut off", {8, 1}, nullptr},
        {"no radius", {10, 0, 0}, nullptr},
        {"pop without push", {6}, nullptr},
        {"fifth push", {5, 5, 5, 5, 5}, nullptr},
        {"others without end", {7, 100}, nullptr},
    };
    for (const auto& entry : cases) {
        // Taken before the push, the size is the index of the new shape. After the push it is one
        // more, which serves as the number: "vector" has index 0 and number 1.
        shapes.names[entry.name] = shapes.shapes.size();
        shapes.shapes.push_back(entry.bytes);
        shapes.numbers[uint16_t(shapes.shapes.size())] = shapes.shapes.size() - 1;
    }
    // With each shape drawing the next one twice, number 100 would draw the last one 2^50 times.
    // There is no loop to detect, so the visitor has to give up by some limit on the work.
    for (uint8_t number = 100; number <= 150; ++number) { // each draws the next one twice
        shapes.numbers[number] = shapes.shapes.size();
        const auto next = uint8_t(number + 1);
        shapes.shapes.push_back(number < 150 ? std::vector<uint8_t>{7, next, 7, next} : std::vector<uint8_t>{0x10});
    }
    // A second loop, because a shape may refer to one that comes later in the table.
    for (const auto& entry : cases) {
        CLinVisitor visitor(1);
        visitor.beginLinetypeNarrow(entry.name, "");
        visitor.visitDash(4);
        // The dash ends at 4 and the offset of -4 leads back to the start, which is why the
        // expected paths begin at 0,0.
        visitor.visitShape(entry.name, {kTurnsWithLine, 0, 1, -4, 0}, shapes);
        visitor.endLinetype();
        EXPECT_EQ(visitor.failed(), !entry.path) << entry.name;
        // The front definition is read after a failure too; it just mustn't be a compound one
        // then.
        const auto* compound =
            dynamic_cast<const QsdModel::CompoundSymbolDefinition*>(visitor.definitions().front().get());
        ASSERT_EQ(compound != nullptr, entry.path != nullptr) << entry.name;
        if (!compound)
            continue;
        ASSERT_EQ(compound->symbols.size(), 2u) << entry.name;
        const std::wstring path = pathOf(*compound->symbols[0]->definition);
        // Computed arc ends may miss zero by rounding. Numbers with exponents from -10 to -19
        // count as 0 here, sign included.
        EXPECT_EQ(std::regex_replace(path, std::wregex(L"-?[0-9.]+e-1[0-9]"), L"0"), entry.path) << entry.name;
        EXPECT_EQ(compound->symbols[0]->definition->lineUsage->repeat, L"4") << "that of the dashes";
    }
}

TEST(LinetypeSymbols, textsKeepTheirControlCodes) {
    CLinVisitor visitor(10);
    visitor.beginLinetype(L"GAS", L"");
    visitor.visitDash(1);
    // Of the codes, %%u switches underlining on and leaves no character, %%d gives the degree
    // sign, %%65 the character with that number, A, and %%% a percent sign.
    visitor.visitText("%%uIt's 5%%d%%65%%%", {kTurnsWithLine, 30, 0.2, 0.1, -0.1},
                      {.trueTypeFont = L"Arial", .bold = true, .height = 2}, {});
    // A fixed angle of 90 can't share a definition with parts that turn with the line, so this
    // text becomes a symbol of its own.
    visitor.visitText("up", {90}, {.trueTypeFont = L"Arial"}, {});
    visitor.visitGap(1);
    visitor.endLinetype();
    ASSERT_FALSE(visitor.failed());
    const auto& compound = dynamic_cast<QsdModel::CompoundSymbolDefinition&>(*visitor.definitions().front());
    ASSERT_EQ(compound.symbols.size(), 2u);
    const QsdModel::LineUsage& upright = *compound.symbols[0]->definition->lineUsage;
    EXPECT_EQ(upright.angle, L"90");
    EXPECT_EQ(upright.angleControl, L"'FromAngle'");
    // The text stands where the dash ends, 1 * 10. The repeat of 20 is dash and gap together.
    EXPECT_EQ(upright.startOffset, L"10");
    EXPECT_EQ(upright.repeat, L"20");
    const auto& text = dynamic_cast<QsdModel::Text&>(*compound.symbols[1]->definition->graphics[0]);
    // The content is a quoted expression, so the apostrophe in it is doubled.
    EXPECT_EQ(text.content, L"'It''s 5\u00B0A%'");
    EXPECT_EQ(text.underlined, L"true");
    // The height is 2 * 0.2 * 10 = 4, and the position is the dash's end plus the scaled offset,
    // 10 + 0.1 * 10 = 11.
    EXPECT_EQ(text.height, L"4");
    EXPECT_EQ(text.positionX, L"11");
    EXPECT_EQ(text.angle, L"30");
    EXPECT_EQ(compound.symbols[1]->definition->parameters.size(), 3u);

    // The same visitor takes another linetype after a good one. A shape font that can't be found
    // must make this one fail.
    visitor.beginLinetype(L"", L"");
    visitor.visitText("x", {kTurnsWithLine}, {.shapeFont = L"missing"}, {});
    EXPECT_TRUE(visitor.failed());
}

} // namespace
