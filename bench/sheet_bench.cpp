// A drawing of 10,000 hatched rooms, of 100,000 texts of ten letters, and of both, through the host's interfaces,
// beside a plain OpenGL program that fills and draws one buffer of the same lines and triangles: first frame, moved
// frame and memory, with everything in sight and with a hundredth of it.
//
//     sheet_bench [hatches] [texts]
#include "HostWindow.h"
#include "Measure.h"
#include "PlainPicture.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "render/text/TextLayout.h"
#include "render/text/TextUtilities.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <malloc.h>
#include <numbers>
#include <random>

namespace {

// Sets the host's hatches and texts against hand-filled OpenGL buffers with the same content.
// compare builds one Sheet and passes it, unaltered, to runPlain and runSystem at a zoom of 10 and
// of 1, then prints a row of figures and ratios. runPlain leaves out what the window can't show
// while it fills its buffers; runSystem hands over the whole sheet at either zoom. Both time a
// first frame that includes the filling, then frames moved by a pixel at a time.
constexpr int kWidth = HostWindow::kWidth, kHeight = HostWindow::kHeight;
constexpr float kSize = 5;  // of capitals, in pixels when everything is seen
constexpr int kSpaces = 20; // between the lines of a hatch, along a side of its room

struct Text {
    ZxGePoint3d place;
    std::wstring letters;
};
struct Sheet {
    std::vector<ZxGePoint2d> rooms; ///< lower left corners
    double side = 0;                ///< of each room
    std::vector<Text> texts;

    // Lays the rooms out in a square grid and scatters the texts. The fixed seed keeps the texts
    // the same from run to run.
    Sheet(int roomCount, int textCount) : texts(size_t(textCount)) {
        int across = 1;
        // Finds the smallest square grid that holds the rooms: 10,000 need 100 across, 10,001 need
        // 101. With no rooms it stays 1, so the divisions below hold.
        while (across * across < roomCount)
            ++across;
        // Rooms take 0.85 of a cell's height, which leaves gaps between the rows.
        side = 0.85 * kHeight / across;
        for (int i = 0; i < roomCount; ++i)
            rooms.emplace_back(double(i % across) * kWidth / across, double(i / across) * kHeight / across);
        std::mt19937 random(1);
        std::uniform_real_distribution<double> x(0, kWidth - 40), y(5, kHeight - 10);
        std::uniform_int_distribution<int> letter(0, 25);
        for (Text& text : texts) {
            text.place = {x(random), y(random), 0};
            // The first letter is a capital, the other nine are small.
            for (int i = 0; i < 10; ++i)
                text.letters += wchar_t((i ? L'a' : L'A') + letter(random));
        }
    }
};

struct Result {
    double first, moved, memory;
};

// Compares the lower left corner with the right and upper edges alone, since the window begins at
// 0 and no place on the sheet is negative. What crosses an edge is kept. At a zoom of 10 a tenth
// of each direction remains, hence a hundredth of the sheet.
template <typename Point>
bool isSeen(const Point& place, double zoom) {
    return place.x * zoom <= kWidth && place.y * zoom <= kHeight;
}

/// What a program of a page does: it has each letter ready, and copies all into one buffer.
Result runPlain(const Sheet& sheet, double zoom) {
    using namespace VYR::Text;
    TextStyle style;
    style.FontName = L"DejaVu Sans";
    // Turns the wanted height of capitals into the style's height; the font is set first because
    // the style is passed in.
    style.Height = TextUtilities::CapHeightToHeight(style, kSize);
    struct Letter {
        std::vector<float> points;
        std::vector<uint32_t> corners;
        float advance;
    };
    // Indexed by character code. The loop also fills the six signs between Z and a, which the
    // texts never use. This preparation comes before the clock and the memory baseline, so neither
    // counts it.
    std::vector<Letter> letters(128);
    for (wchar_t c = L'A'; c <= L'z'; ++c) {
        const TextLayout layout(style, &c, 1, true);
        layout.AddFaces(zoom > 1 ? Detail::Fine : Detail::Rough, letters[size_t(c)].points, letters[size_t(c)].corners);
        letters[size_t(c)].advance = layout.Advance();
    }
    Result result{};
    const double before = residentBytes();
    PlainPicture picture(kWidth, kHeight);
    if (!picture.isThere())
        return result;
    // draw captures these by reference; they stay 0 until the first frame has filled the buffers.
    GLsizei lineEnds = 0, corners = 0;
    const auto draw = [&](int shift) {
        // At shift 0 the sheet's corner sits at the window's lower left. One shift moves the
        // picture by one pixel at any zoom, because 2 / kWidth of clip space is a pixel.
        picture.place(float(2 * zoom / kWidth), float(2 * zoom / kHeight), -1 + 2.0f * float(shift) / kWidth, -1);
        picture.draw([&] {
            glDrawArrays(GL_LINES, 0, lineEnds);
            // The null pointer is an offset of 0 into the index buffer, so setIndices has to come
            // before the first draw.
            glDrawElements(GL_TRIANGLES, corners, GL_UNSIGNED_INT, nullptr);
        });
    };
    result.first = milliseconds([&] {
        std::vector<float> vertices;
        std::vector<uint32_t> indices;
        for (const ZxGePoint2d& room : sheet.rooms)
            for (int i = 1; i < 2 * kSpaces && isSeen(room, zoom); ++i) {
                // Lines rise at 45 degrees, and at is where they are on their way from the upper
                // left corner to the lower right. For i = 10 the line runs from (0, side / 2) to
                // (side / 2, side), for i = 20 along the diagonal, for i = 30 from (side / 2, 0)
                // to (side, side / 2). Numbers 0 and 40 would have no length and are left out.
                const double at = i * sheet.side / kSpaces;
                const double low = std::max(0.0, at - sheet.side), high = std::min(at, sheet.side);
                vertices.insert(vertices.end(), {float(room.x + low), float(room.y + sheet.side - high), 0.0f,
                                                 float(room.x + high), float(room.y + sheet.side - low), 0.0f});
            }
        // Must be taken before any letter is added: lines and letters share one vertex buffer, and
        // the lines fill its beginning.
        lineEnds = GLsizei(vertices.size() / 3);
        for (const Text& text : sheet.texts) {
            if (!isSeen(text.place, zoom))
                continue;
            float x = float(text.place.x);
            for (const wchar_t c : text.letters) {
                const Letter& letter = letters[size_t(c)];
                // A letter's corners count from its own first point, so they are moved by the
                // number of vertices already stored.
                const auto base = uint32_t(vertices.size() / 3);
                for (size_t i = 0; i < letter.points.size(); i += 3)
                    vertices.insert(vertices.end(),
                                    {x + letter.points[i], float(text.place.y) + letter.points[i + 1], 0.0f});
                for (const uint32_t corner : letter.corners)
                    indices.push_back(base + corner);
                x += letter.advance;
            }
        }
        picture.setVertices(vertices);
        picture.setIndices(indices);
        corners = GLsizei(indices.size());
        draw(0);
    });
    int shift = 0;
    result.moved = best(7, [&] { draw(++shift); });
    result.memory = (residentBytes() - before) / 1e6;
    return result;
}

// Draws a room as a closed loop of four sides filled with the pattern. The loop holds pointers to
// the local segments, which live until edge has returned. The fill is taken off again so that it
// doesn't stay set in the traits.
bool drawRoom(ZxGiWorldDraw& draw, const ZxGePoint2d& low, double side, const ZxGiHatchPattern& pattern) {
    const ZxGePoint2d high(low.x + side, low.y + side);
    ZxGeLineSeg2d sides[] = {
        {low, {high.x, low.y}}, {{high.x, low.y}, high}, {high, {low.x, high.y}}, {{low.x, high.y}, low}};
    ZxArray<ZxGeCurve2d*> loop;
    for (ZxGeLineSeg2d& one : sides)
        loop.append(&one);
    draw.subEntityTraits().setFill(&pattern);
    draw.geometry().edge(loop);
    draw.subEntityTraits().setFill(nullptr);
    return true;
}

Result runSystem(const Sheet& sheet, double zoom) {
    HostWindow host;
    Result result{};
    const auto lookAt = [&](double shift) {
        // Dividing the shift by the zoom makes it a pixel on the screen, the same distance as in
        // runPlain.
        const ZxGePoint3d middle((kWidth / 2 + shift) / zoom, kHeight / 2 / zoom, 0);
        host.lookAt(middle, kWidth / zoom, kHeight / zoom);
    };
    lookAt(0);
    ZxGiTextStyle style;
    style.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
    style.setTextSize(kSize);
    ZxGiHatchPattern pattern;
    ZxArray<ZxGiHatchPatternDefinition> lines;
    // Moving a 45 degree line by (-step, step) changes y - x by 2 * step, which is side / kSpaces.
    // That gives the spacing along a side that runPlain uses; for a side of 20 the step is 0.5 and
    // the lines cut the side 1 apart.
    const double step = sheet.side / kSpaces / 2;
    lines.append(ZxGiHatchPatternDefinition(std::numbers::pi / 4, 0, 0, -step, step));
    pattern.setPatternLines(lines);

    const double before = residentBytes();
    // The callbacks copy the room but refer to the pattern, the style, the texts and the sheet,
    // which must therefore stay in place while the host draws.
    result.first = milliseconds([&] {
        for (const ZxGePoint2d& room : sheet.rooms)
            host.db.addEntity([&, room](ZxGiWorldDraw& draw) { return drawRoom(draw, room, sheet.side, pattern); });
        for (const Text& text : sheet.texts)
            host.db.addEntity([&text, &style](ZxGiWorldDraw& draw) {
                draw.geometry().text(text.place, {0, 0, 1}, {1, 0, 0}, text.letters.c_str(), -1, false, style);
                return true;
            });
        host.addModelSpace();
        host.draw();
    });
    int shift = 0;
    result.moved = best(7, [&] {
        lookAt(++shift);
        host.draw();
    });
    result.memory = (residentBytes() - before) / 1e6;
    return result;
}

void compare(const char* what, int rooms, int texts) {
    const Sheet sheet(rooms, texts);
    for (const double zoom : {10.0, 1.0}) {
        const Result plain = runPlain(sheet, zoom);
        malloc_trim(0); // so that the next one's memory counts as its own
        const Result system = runSystem(sheet, zoom);
        // Gives freed memory back before the next zoom as well, so that its plain run doesn't
        // start from leftovers.
        malloc_trim(0);
        const auto cell = [](double ours, double theirs) {
            std::printf(" %8.1f %8.1f %5.2f |", ours, theirs, ours / theirs);
        };
        std::printf("%-8s %-12s|", what, zoom > 1 ? "a hundredth" : "all");
        cell(system.first, plain.first);
        cell(system.moved, plain.moved);
        cell(system.memory, plain.memory);
        std::printf("\n");
    }
}

} // namespace

int main(int count, char** arguments) {
    DBRMInit();
    const int rooms = count > 1 ? std::atoi(arguments[1]) : amount(10000),
              texts = count > 2 ? std::atoi(arguments[2]) : amount(100000);
    std::printf("%d hatches and %d texts; system, plain OpenGL, ratio\n%-8s %-12s| %-23s | %-23s | %-23s |\n", rooms,
                texts, "", "seen", "first frame, ms", "moved camera, ms", "memory, MB");
    // A count of zero leaves that kind out, so hatches and texts are first measured apart and then
    // together.
    compare("hatches", rooms, 0);
    compare("texts", 0, texts);
    compare("both", rooms, texts);
}
