/*
 * Derives from one line pattern a row of simpler ones for views from farther away. Each is made
 * from the whole pattern, not from the one before, for a grain that doubles: symbols at least a
 * grain high lose points and strokes, lower ones become dots on the line. Once no gap shows, an
 * empty pattern ends the row and stands for a plain line. Patterns of dashes alone go straight to
 * that empty one.
 */
#include "render/lines/CoarserPatterns.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

namespace VYR::Graphics {

namespace {

using Mark = LineStyle::Mark;
using Symbol = LineStyle::Symbol;
using Pattern = LineStyle::Pattern;

double HeightOf(const Symbol& symbol) {
    double low = 0, high = 0; // the line belongs to it
    for (const Mark& stroke : symbol.Strokes)
        for (const double2& point : stroke.Points) {
            low = std::min(low, point.y);
            high = std::max(high, point.y);
        }
    return high - low;
}

/// Points that lie within a grain are one, strokes between the same points as well.
std::vector<Mark> Thin(const std::vector<Mark>& strokes, double grain) {
    using Cell = std::pair<long long, long long>;
    std::map<Cell, double2> places;
    std::set<std::pair<Cell, Cell>> lines;
    std::vector<Mark> thin;
    for (const Mark& stroke : strokes) {
        Cell last;
        for (std::size_t i = 0; i < stroke.Points.size(); ++i) {
            const double2& point = stroke.Points[i];
            // The first point that falls into a cell stands for all in it. With grain 4, x = 1 and
            // x = -1 share cell 0, while 3 goes to cell 1.
            const Cell cell{std::llround(point.x / grain), std::llround(point.y / grain)};
            const double2 place = places.emplace(cell, point).first->second;
            // The pair is sorted, so a stroke drawn back over another counts as the same and is
            // dropped.
            const bool isNew = i > 0 && cell != last && lines.insert(std::minmax(cell, last)).second;
            if (isNew && !thin.empty() && thin.back().Points.back() == places[last])
                thin.back().Points.push_back(place);
            else if (isNew)
                thin.push_back({{places[last], place}});
            last = cell;
        }
    }
    return thin;
}

/// On the line, as long as the symbol or as anybody sees.
Mark DotFor(const Symbol& symbol, double grain) {
    const double middle = (symbol.From + symbol.To) / 2, half = std::max(symbol.To - symbol.From, grain) / 2;
    return {{{middle - half, 0}, {middle + half, 0}}};
}

/// True when no gap between its marks is wider than a grain.
bool LooksWhole(const std::vector<Mark>& marks, double period, double grain) {
    std::vector<std::pair<double, double>> ends;
    for (const Mark& mark : marks) {
        const auto [from, to] = std::ranges::minmax(mark.Points, {}, [](const double2& point) { return point.x; });
        ends.emplace_back(from.x, to.x);
    }
    if (ends.empty())
        return false;
    std::ranges::sort(ends);
    double reached = ends.front().first;
    for (const auto& [from, to] : ends) {
        if (from - reached > grain)
            return false;
        reached = std::max(reached, to);
    }
    // The gap that leads into the next period: marks 0 to 4 and 5 to 9 in a period of 10 leave 1
    // here.
    return ends.front().first + period - reached <= grain;
}

} // namespace

int AddCoarserPatterns(std::vector<Pattern>& patterns, double period) {
    const Pattern whole = patterns.front();
    if (whole.Symbols.empty()) {
        // Dashes that follow each other within a grain or two would vanish, or look like longer ones.
        const double step = period / static_cast<double>(whole.Marks.size());
        patterns.push_back({});
        // With period 14 and 2 marks the step is 7, and log2(7 / 1.75) = 2 gives 1: the whole
        // pattern stands for grain 2, the empty one for 4.
        return static_cast<int>(std::lround(std::log2(step / 1.75))) - 1;
    }
    double height = 0;
    for (const Symbol& symbol : whole.Symbols)
        height = std::max(height, HeightOf(symbol));
    if (!(height > 0 && std::isfinite(height) && std::isfinite(period)))
        return 0;
    constexpr double kFewestGrains = 8; // high: with more each stroke shows
    // Height 20 gives floor(log2(2.5)) = 1, so grain 2 and 10 grains of height; rounding down
    // keeps it from 8 to below 16.
    const int finest = static_cast<int>(std::floor(std::log2(height / kFewestGrains)));
    constexpr int kMost = 16;
    for (int grade = 1; grade < kMost && !patterns.back().IsEmpty(); ++grade) {
        const double grain = std::ldexp(1, finest + grade);
        Pattern coarse{whole.Marks, {}};
        for (const Symbol& symbol : whole.Symbols)
            if (HeightOf(symbol) < grain)
                coarse.Marks.push_back(DotFor(symbol, grain));
            else
                coarse.Symbols.push_back({Thin(symbol.Strokes, grain), symbol.From, symbol.To, symbol.DashBefore});
        if (coarse.Symbols.empty() && LooksWhole(coarse.Marks, period, grain))
            coarse.Marks.clear();
        patterns.push_back(std::move(coarse));
    }
    return finest;
}

} // namespace VYR::Graphics
