// 100,000 texts of ten letters through the host's interfaces beside a plain OpenGL program that fills and draws one
// buffer of the same triangles: first frame, moved frame and memory, once with all texts in sight and once with a
// hundredth of them.
#include "HostWindow.h"
#include "Measure.h"
#include "PlainPicture.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "render/text/TextLayout.h"
#include "render/text/TextUtilities.h"

#include <algorithm>
#include <cstdio>
#include <random>

namespace {

constexpr int kWidth = HostWindow::kWidth, kHeight = HostWindow::kHeight, kTexts = 100000;
constexpr float kSize = 5; // capitals, in pixels when all texts are seen

struct Text {
    ZxGePoint3d place;
    std::wstring letters;
};
std::vector<Text> makeTexts() {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> x(0, kWidth - 40), y(5, kHeight - 10);
    std::uniform_int_distribution<int> letter(0, 25);
    std::vector<Text> texts(kTexts);
    for (Text& text : texts) {
        text.place = {x(random), y(random), 0};
        for (int i = 0; i < 10; ++i)
            text.letters += wchar_t((i ? L'a' : L'A') + letter(random));
    }
    return texts;
}

struct Result {
    double first, moved, memory;
};

/// What a program of a page does: it has each letter ready, and copies them all into one buffer.
Result runPlain(const std::vector<Text>& texts, double zoom) {
    using namespace VYR::Text;
    TextStyle style;
    style.FontName = L"DejaVu Sans";
    style.Height = TextUtilities::CapHeightToHeight(style, kSize);
    struct Letter {
        std::vector<float> points;
        std::vector<uint32_t> corners;
        float advance;
    };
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
    GLsizei count = 0;
    const auto draw = [&](int shift) {
        picture.place(float(2 * zoom / kWidth), float(2 * zoom / kHeight), -1 + 2.0f * float(shift) / kWidth, -1);
        picture.draw([&] { glDrawElements(GL_TRIANGLES, count, GL_UNSIGNED_INT, nullptr); });
    };
    result.first = milliseconds([&] {
        std::vector<float> vertices;
        std::vector<uint32_t> indices;
        for (const Text& text : texts) {
            if (text.place.x * zoom > kWidth || text.place.y * zoom > kHeight)
                continue;
            float x = float(text.place.x);
            for (const wchar_t c : text.letters) {
                const Letter& letter = letters[size_t(c)];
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
        count = GLsizei(indices.size());
        draw(0);
    });
    int shift = 0;
    result.moved = best(7, [&] { draw(++shift); });
    result.memory = (residentBytes() - before) / 1e6;
    return result;
}

Result runSystem(const std::vector<Text>& texts, double zoom) {
    HostWindow host;
    Result result{};
    const auto lookAt = [&](double shift) {
        const ZxGePoint3d middle((kWidth / 2 + shift) / zoom, kHeight / 2 / zoom, 0);
        host.lookAt(middle, kWidth / zoom, kHeight / zoom);
    };
    lookAt(0);
    ZxGiTextStyle style;
    style.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
    style.setTextSize(kSize);

    const double before = residentBytes();
    result.first = milliseconds([&] {
        for (const Text& text : texts)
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

} // namespace

int main() {
    DBRMInit();
    const std::vector<Text> texts = makeTexts();
    std::printf("%-10s %-24s %10s %10s %8s\n", "seen", "", "system", "plain", "ratio");
    for (const double zoom : {1.0, 10.0}) {
        const Result plain = runPlain(texts, zoom), system = runSystem(texts, zoom);
        const auto row = [&](const char* name, double ours, double theirs) {
            std::printf("%-10s %-24s %10.2f %10.2f %8.2f\n", zoom > 1 ? "a part" : "all", name, ours, theirs,
                        ours / theirs);
        };
        row("first frame, ms", system.first, plain.first);
        row("frame, moved camera, ms", system.moved, plain.moved);
        row("memory, MB", system.memory, plain.memory);
    }
}
