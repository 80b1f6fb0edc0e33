/*
 * Makes line styles from symbol definitions or pattern files and keeps them by name or path,
 * scales, wrap mode and unit. Path text and, in definitions, the outlines of characters become
 * marks; these are scaled and handed to a LineStyle, which may add coarser patterns to the whole
 * one. In a compound definition the last symbol gives the marks along the line and the others
 * become rigid symbols. The pointers handed out are borrowed from the cache's entries, so whoever
 * keeps one needs a reference of its own.
 */
#include "render/lines/LineStyle.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <fstream>
#include <limits>
#include <map>
#include <mutex>
#include <numbers>
#include <sstream>

#include "render/geometry/Curve.h"
#include "render/lines/CoarserPatterns.h"
#include "render/text/TextLayout.h"
#include "symbols/QsdModel.h"
#include "windows/PlainText.h"
#include "windows/SystemServices.h"

namespace VYR::Graphics {

using Marks = std::vector<LineStyle::Mark>;

static std::size_t CountPoints(const Marks& marks) {
    std::size_t count = 0;
    for (const LineStyle::Mark& mark : marks)
        count += mark.Points.size();
    return count;
}

std::size_t LineStyle::Pattern::PointCount() const {
    std::size_t count = CountPoints(Marks);
    for (const Symbol& symbol : Symbols)
        count += CountPoints(symbol.Strokes);
    return count;
}

// The whole pattern is in place before the body runs, as Whole reads the first entry. Screen
// styles, empty patterns and unusable periods keep that single entry, so their finest and coarsest
// grain are equal.
LineStyle::LineStyle(Pattern pattern, double period, ESymbolWrapMode mode, bool screen)
    : mSeen{std::move(pattern)}, mPeriod(period), mMode(mode), mScreen(screen) {
    if (screen || Whole().IsEmpty() || !(period > 0) || !std::isfinite(period))
        return;
    // The length of a symbol counts as well as its height: it does not bend, so behind a corner it
    // can stick out sideways by all of its length.
    for (const Symbol& symbol : Whole().Symbols)
        for (const Mark& stroke : symbol.Strokes)
            for (const double2& point : stroke.Points)
                mReach = std::max({mReach, std::abs(point.y), symbol.To - symbol.From});
    mFinest = AddCoarserPatterns(mSeen, period);
}
LineStyle::~LineStyle() = default;

const LineStyle::Pattern& LineStyle::Seen(int grain) const {
    // Grains beyond the range get the nearest pattern: with 4 patterns from grain -2 on, grain 5
    // gives the last one and grain -7 the whole one.
    return mSeen[static_cast<std::size_t>(std::clamp(grain, FinestGrain(), CoarsestGrain()) - FinestGrain())];
}

namespace {

/// 0 for what is none.
double ToNumber(std::wstring_view text) {
    double value = 0;
    return windows::takeNumber(text, value) && std::isfinite(value) ? value : 0;
}

/// Reads path text: M x,y moves, L x,y draws to, l dx,dy draws by, A rx,ry 0 large clockwise x,y draws an arc.
class PathReader {
public:
    // Keeps only a pointer into the text, which must outlive the reader.
    explicit PathReader(const std::wstring& text) : mNext(text.c_str()) {}

    void Read(Marks& marks) {
        double2 place;
        // Each command letter takes one set of numbers. A second pair without a letter is read as
        // an unknown command, which ends the reading; marks read up to there stay.
        while (const wchar_t command = Command()) {
            if (command == L'M') {
                place = Point();
                marks.push_back({{place}});
                continue;
            }
            if (marks.empty())
                marks.push_back({{place}});
            std::vector<double2>& points = marks.back().Points;
            if (command == L'L') {
                place = Point();
            } else if (command == L'l') {
                place = place + Point();
            } else if (command == L'A') {
                const double2 radii = Point();
                const double turn = Number();
                const bool large = Number() != 0, clockwise = Number() != 0;
                const double2 to = Point();
                // The text tells clockwise, but Arc asks whether the angle grows, which is
                // counterclockwise with y upwards.
                Arc(points, place, to, radii, turn, large, !clockwise);
                place = to;
                continue;
            } else {
                return;
            }
            if (!(place == points.back())) // a line to where it starts is a dot
                points.push_back(place);
        }
    }

private:
    wchar_t Command() {
        while (*mNext == L' ' || *mNext == L',' || *mNext == L'\t' || *mNext == L'\n' || *mNext == L'\r')
            ++mNext;
        return *mNext ? *mNext++ : L'\0';
    }
    double Number() {
        // Line breaks are skipped before commands but not here, so the numbers of one command
        // belong on one line.
        while (*mNext == L' ' || *mNext == L',')
            ++mNext;
        const wchar_t* begin = mNext;
        // The end must be tested first, as wcschr also finds the closing zero and the loop would
        // run past the text. Signs are part of the run, so 3-4 is taken as one piece and not as
        // two numbers.
        while (*mNext && std::wcschr(L"+-.0123456789eE", *mNext))
            ++mNext;
        return ToNumber({begin, mNext});
    }
    double2 Point() {
        const double x = Number();
        return {x, Number()};
    }
    static void Arc(std::vector<double2>& points, const double2& from, const double2& to, double2 radii, double turn,
                    bool large, bool sweep) {
        const double2 half = (from - to) * 0.5;
        radii = {std::abs(radii.x), std::abs(radii.y)};
        if (radii.x == 0 || radii.y == 0 || half == double2()) {
            points.push_back(to);
            return;
        }
        // In the arc's own axes, scaled to a circle of radius 1.
        const double angle = turn * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
        // Half the way from end to start, seen from the middle between them: on the unit circle
        // the arc starts at h and ends at -h.
        double2 h{(c * half.x + s * half.y) / radii.x, (-s * half.x + c * half.y) / radii.y};
        const double length = Length(h);
        // The radii are too small to span both ends, so they grow until they just do: ends 10
        // apart with radii of 4 give a length of 1.25 and radii of 5, a half circle.
        if (length > 1) {
            radii = radii * length;
            h = h * (1 / length);
        }
        // The centre lies square to h, so that start and end are both 1 away from it. For h =
        // (-0.6, 0) this is 1.33 and the centre (0, 0.8) or (0, -0.8); the sign picks the one that
        // suits the size and direction of the arc.
        const double away = std::sqrt(std::max(0.0, 1 / Dot(h, h) - 1)) * (large == sweep ? -1 : 1);
        const double2 centre{away * h.y, -away * h.x};
        const double begin = std::atan2(h.y - centre.y, h.x - centre.x);
        double span = std::atan2(-h.y - centre.y, -h.x - centre.x) - begin;
        // The difference of two angles may run the wrong way round; a full turn more or less gives
        // the same end in the direction asked for.
        if (sweep && span < 0)
            span += 2 * std::numbers::pi;
        else if (!sweep && span > 0)
            span -= 2 * std::numbers::pi;
        if (!std::isfinite(span)) { // radii that are nearly nothing
            points.push_back(to);
            return;
        }
        const double2 middle = (from + to) * 0.5;
        // About four steps for each radian: a half circle gets 12.
        const int steps = std::clamp(static_cast<int>(std::abs(span) * 4), 4, 32);
        // The start is already the last point of the mark, and the end is added exactly as given,
        // so that no rounding carries over into the next command.
        for (int i = 1; i < steps; ++i) {
            const double t = begin + span * i / steps;
            const double x = (centre.x + std::cos(t)) * radii.x, y = (centre.y + std::sin(t)) * radii.y;
            points.push_back(middle + double2(c * x - s * y, s * x + c * y));
        }
        points.push_back(to);
    }
    const wchar_t* mNext;
};

/// Texts are drawn by the outlines of their characters.
void ReadText(const QsdModel::Text& text, Marks& marks) {
    std::wstring content = text.content;
    if (content.size() >= 2 && content.front() == L'\'' && content.back() == L'\'')
        content = content.substr(1, content.size() - 2);
    // A doubled quote stands for one. The step past the quote that stays keeps it from pairing
    // with the next: four in a row become two.
    for (std::size_t at = 0; (at = content.find(L"''", at)) != std::wstring::npos; ++at)
        content.erase(at, 1);
    Text::TextStyle style;
    style.FontName = text.fontName;
    if (style.FontName.size() >= 2 && style.FontName.front() == L'\'' && style.FontName.back() == L'\'')
        style.FontName = style.FontName.substr(1, style.FontName.size() - 2);
    style.Height = static_cast<float>(ToNumber(text.height));
    style.Weight = text.bold == L"true" ? 700 : 400;
    style.Italic = text.italic == L"true";
    const double angle = ToNumber(text.angle) * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    const double2 place{ToNumber(text.positionX), ToNumber(text.positionY)};
    const Text::TextLayout layout(style, content.c_str(), static_cast<int>(content.size()), false);
    for (const Text::TextLayout::Contours& contours : layout.Outlines(Text::Detail::Large))
        for (const std::vector<float2>& contour : contours) {
            LineStyle::Mark mark;
            for (const float2& p : contour)
                mark.Points.push_back(place + double2(c * p.x - s * p.y, s * p.x + c * p.y));
            // Marks are drawn as open lines, so a contour needs its first point again at the end.
            if (!mark.Points.empty())
                mark.Points.push_back(mark.Points.front());
            marks.push_back(std::move(mark));
        }
}

void Read(const QsdModel::SimpleSymbolDefinition& definition, Marks& marks, double& period) {
    for (const auto& graphic : definition.graphics) {
        if (const auto* path = dynamic_cast<const QsdModel::Path*>(graphic.get()))
            PathReader(path->geometry).Read(marks);
        else if (const auto* text = dynamic_cast<const QsdModel::Text*>(graphic.get()))
            ReadText(*text, marks);
    }
    // Without a positive repeat the period stays as it was. In a compound definition, the last
    // symbol that has one therefore decides.
    if (definition.lineUsage)
        if (const double repeat = ToNumber(definition.lineUsage->repeat); repeat > 0)
            period = repeat;
}

void Scale(Marks& marks, double x, double y) {
    for (LineStyle::Mark& mark : marks)
        for (double2& point : mark.Points)
            point = {point.x * x, point.y * y};
}

LineStyle::Symbol MakeSymbol(Marks strokes, const Marks& dashes) {
    LineStyle::Symbol symbol{std::move(strokes), std::numeric_limits<double>::max(),
                             std::numeric_limits<double>::lowest(), 0};
    for (const LineStyle::Mark& stroke : symbol.Strokes)
        for (const double2& point : stroke.Points) {
            symbol.From = std::min(symbol.From, point.x);
            symbol.To = std::max(symbol.To, point.x);
        }
    // The furthest dash end that is not beyond the symbol's: with dashes ending at 5 and 14 and a
    // symbol from 6 to 9 it is 5. It stays 0 when there is none.
    for (const LineStyle::Mark& dash : dashes)
        if (const double end = dash.Points.back().x; end <= symbol.To)
            symbol.DashBefore = std::max(symbol.DashBefore, end);
    return symbol;
}

} // namespace

struct LineStyleCache::Data {
    struct Entry {
        std::uint64_t Key;
        double ScaleX, ScaleY;
        int Mode;
        bool Screen;
        AutoPtr<LineStyle> Style;
    };
    std::mutex Mutex;
    std::vector<Entry> Entries;

    // Call it with the mutex held. The result points into the vector and is good only until
    // entries are added or removed.
    AutoPtr<LineStyle>* Find(std::uint64_t key, double x, double y, int mode, bool screen) {
        for (Entry& entry : Entries)
            if (entry.Key == key && entry.ScaleX == x && entry.ScaleY == y && entry.Mode == mode &&
                entry.Screen == screen)
                return &entry.Style;
        return nullptr;
    }
};

LineStyleCache::LineStyleCache() : mData(new Data) {}
// Defined here because unique_ptr needs the complete Data to delete it.
LineStyleCache::~LineStyleCache() = default;

LineStyle* LineStyleCache::Acquire(const QsdModel::SymbolDefinition* definition, double scaleX, double scaleY,
                                   ESymbolWrapMode mode, bool screen) {
    if (!definition)
        return nullptr;
    const auto key = reinterpret_cast<std::uint64_t>(Intern(definition->name));
    LineStyle::Pattern pattern;
    double period = 0;
    // Collected first, since MakeSymbol needs the dashes of the main symbol, which comes last, and
    // both must be scaled alike before their ends are compared.
    std::vector<Marks> symbols;
    if (const auto* simple = dynamic_cast<const QsdModel::SimpleSymbolDefinition*>(definition))
        Read(*simple, pattern.Marks, period);
    if (const auto* compound = dynamic_cast<const QsdModel::CompoundSymbolDefinition*>(definition))
        for (const auto& symbol : compound->symbols) {
            if (!symbol || !symbol->definition)
                continue;
            const bool isMain = symbol == compound->symbols.back();
            Read(*symbol->definition, isMain ? pattern.Marks : symbols.emplace_back(), period);
        }
    Scale(pattern.Marks, scaleX, scaleY);
    for (Marks& strokes : symbols) {
        Scale(strokes, scaleX, scaleY);
        if (!strokes.empty())
            pattern.Symbols.push_back(MakeSymbol(std::move(strokes), pattern.Marks));
    }
    // LineDashes relies on this order, both to find the first symbol without room and to merge
    // symbols with marks.
    std::ranges::stable_sort(pattern.Symbols, {}, &LineStyle::Symbol::From);
    // Reading the definition touches nothing shared, so the lock is held only for the entries.
    std::lock_guard lock(mData->Mutex);
    // A linetype keeps its name when it is edited.
    if (AutoPtr<LineStyle>* known = mData->Find(key, scaleX, scaleY, mode, screen)) {
        // An unchanged style stays the same object. A changed one is replaced in its entry, while
        // those who hold a reference to the old one keep it as it was.
        if ((*known)->Period() != period * scaleX || !((*known)->Whole() == pattern))
            *known = new LineStyle(std::move(pattern), period * scaleX, mode, screen);
        return known->Get();
    }
    AutoPtr<LineStyle> style = new LineStyle(std::move(pattern), period * scaleX, mode, screen);
    mData->Entries.push_back({key, scaleX, scaleY, mode, screen, style});
    return style.Get();
}

LineStyle* LineStyleCache::Acquire(const std::wstring& path, double scaleX, double scaleY, ESymbolWrapMode mode, bool,
                                   bool screen) {
    const auto key = reinterpret_cast<std::uint64_t>(Intern(path));
    std::lock_guard lock(mData->Mutex);
    // A known file is not read again, so changes to it show only after Remove. Failures below are
    // not stored, and the next call tries the file once more.
    if (AutoPtr<LineStyle>* known = mData->Find(key, scaleX, scaleY, mode, screen))
        return known->Get();
    // "linestyle <length>", then lines of path text.
    std::ifstream file(windows::toPath(path));
    // Numbers in the file have a decimal point, whatever the locale of the program.
    file.imbue(std::locale::classic());
    std::string word;
    double period = 0;
    if (!(file >> word >> period) || word != "linestyle" || !(period > 0))
        return nullptr;
    std::ostringstream rest;
    rest << file.rdbuf();
    const std::string text = rest.str();
    Marks marks;
    // The temporary text lives until the end of this statement, just long enough for the reader
    // that points into it. Characters are widened one by one, which suits the plain letters and
    // digits of path text.
    PathReader(std::wstring(text.begin(), text.end())).Read(marks);
    Scale(marks, scaleX, scaleY);
    AutoPtr<LineStyle> style = new LineStyle({std::move(marks), {}}, period * scaleX, mode, screen);
    mData->Entries.push_back({key, scaleX, scaleY, mode, screen, style});
    return style.Get();
}

LineStyle* LineStyleCache::Find(std::uint64_t key) {
    std::lock_guard lock(mData->Mutex);
    // Several scales and modes may share the key; the one that was added first is returned.
    for (const Data::Entry& entry : mData->Entries)
        if (entry.Key == key)
            return entry.Style.Get();
    return nullptr;
}

void LineStyleCache::Remove(std::uint64_t key) {
    std::lock_guard lock(mData->Mutex);
    std::erase_if(mData->Entries, [key](const Data::Entry& entry) { return entry.Key == key; });
}

} // namespace VYR::Graphics
