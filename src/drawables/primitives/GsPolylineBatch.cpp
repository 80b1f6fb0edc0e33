/*
 * Gathers small polylines as bare copies of their points and writes them out as one linestrip,
 * with the single points in a polypoint. The copies stay in place until clear(). For the merge,
 * ChainFinder links the lines that meet by their index in the batch, and LinestripBuilder writes
 * each chain as one run, with a marker for each segment. The marks of the first line count for the
 * whole batch, so lines marked otherwise must not be added to it.
 */
#include "drawables/primitives/GsPolylineBatch.h"

#include "common/GsSmallMemory.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPolypoint.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <utility>

GsGeometryMarks GsGeometryMarks::of(const GsGeometry& geometry) {
    return {geometry.primitiveFlags, geometry.drawFlags, geometry.selectionFlags, geometry.selectionWordB,
            geometry.selectionWordC};
}

void GsGeometryMarks::applyTo(GsGeometry& geometry) const {
    geometry.primitiveFlags = primitiveFlags;
    geometry.drawFlags = drawFlags;
    geometry.selectionFlags = selectionFlags;
    geometry.selectionWordB = selectionWordB;
    geometry.selectionWordC = selectionWordC;
}

GsPolylineBatch::Memory::Memory(size_t count)
    : m_size(count * sizeof(KV_Point_D)), m_points(static_cast<KV_Point_D*>(GsSmallObject::operator new(m_size))) {}
// The vector moves its pieces when it grows; the points themselves stay where they are, so m_free
// and the lines' pointers remain valid. The null keeps the source from freeing them.
GsPolylineBatch::Memory::Memory(Memory&& other) noexcept
    : m_size(other.m_size), m_points(std::exchange(other.m_points, nullptr)) {}
GsPolylineBatch::Memory::~Memory() {
    if (m_points)
        GsSmallObject::operator delete(m_points, m_size);
}

// Returns uninitialized room. More than a quarter of a shared piece gets memory of its own and
// leaves the shared one in use. So little is lost when a rest is too small: if a piece held 40
// points, lines of up to 10 would share it, and at most 9 would be given up.
KV_Point_D* GsPolylineBatch::placeFor(uint32_t count) {
    constexpr size_t kShared = GsSmallMemory::kLargest / sizeof(KV_Point_D);
    if (count > kShared / 4)
        return m_memory.emplace_back(count).points();
    if (m_left < count) {
        m_free = m_memory.emplace_back(kShared).points();
        m_left = kShared;
    }
    m_left -= count;
    return std::exchange(m_free, m_free + count);
}

void GsPolylineBatch::clear() {
    m_memory.clear();
    // With nothing left, the next line with points takes a new piece instead of writing into the
    // freed one.
    m_left = 0;
    // The next entity is likely to have as many lines, but for the longest.
    constexpr size_t kMostKept = 10'000;
    if (m_lines.size() > kMostKept)
        m_lines = {};
    m_lines.clear();
}

void GsPolylineBatch::add(const GsPolyline& polyline) {
    const std::span<const KV_Point_D> points =
        polyline.points() ? polyline.points()->double_points() : std::span<const KV_Point_D>();
    add(GsGeometryMarks::of(polyline), uint32_t(points.size()), points.data(), polyline.selectionMarker,
        polyline.baseMarker);
}

void GsPolylineBatch::add(const GsGeometryMarks& marks, uint32_t count, const KV_Point_D* points,
                          int64_t selectionMarker, int64_t baseMarker) {
    if (m_lines.empty())
        m_marks = marks;
    KV_Point_D* const own = placeFor(count);
    std::uninitialized_copy_n(points, count, own);
    m_lines.push_back({own, count, selectionMarker, baseMarker});
}

int64_t GsPolylineBatch::markerOf(const Line& line, uint32_t segment) const {
    if (line.baseMarker == -1)
        return line.selectionMarker;
    if (m_marks.primitiveFlags & GsGeometry::kSharedBaseMarker)
        return line.baseMarker;
    // Unlike in GsPolyline::gsMarker, a closed line has no marker after its last segment: with
    // base marker 100 and 4 points, segment 2 has 102 and 3 has 0.
    return segment + 1 < line.count ? line.baseMarker + segment : 0;
}

GsPtr<GsPolyline> GsPolylineBatch::first() const {
    const Line& line = m_lines.front();
    const GsPtr<GsPolyline> polyline = acquirePolyline(m_marks.drawFlags);
    polyline->setPoints(line.count, reinterpret_cast<const ZxGePoint3d*>(line.points));
    m_marks.applyTo(*polyline);
    polyline->selectionMarker = line.selectionMarker;
    polyline->baseMarker = line.baseMarker;
    return polyline;
}

namespace {

constexpr size_t kMostChains = 8;
// If no lines meet, the search ends after 36 of them: each flush comes with the ninth chain, and
// the fourth fruitless one is the last.
constexpr int kMostFruitlessFlushes = 4;
constexpr uint32_t kNone = ~0u;

// Compares each axis by itself. Of two points that meet, the one written first is kept, and the
// other is left out of the linestrip.
bool meet(const KV_Point_D& a, const KV_Point_D& b) {
    constexpr double near = 1e-8;
    return std::abs(a.x - b.x) < near && std::abs(a.y - b.y) < near && std::abs(a.z - b.z) < near;
}

/// Finds polylines that meet end to end, among the latest ones: when that leads to nothing, it stops looking.
class ChainFinder {
public:
    explicit ChainFinder(const GsPolylineBatch& polylines)
        : m_polylines(polylines), m_links(polylines.lines().size(), Link{kNone, false}) {}

    void add(uint32_t line) {
        if (m_fruitlessFlushes >= kMostFruitlessFlushes) {
            m_single.push_back(line);
            return;
        }
        const GsPolylineBatch::Line& added = m_polylines.lines()[line];
        const KV_Point_D* points = added.points;
        const KV_Point_D &first = points[0], &last = points[added.count - 1];
        const auto end = m_chains.begin() + ptrdiff_t(m_chainCount);
        // take() changes the chain it succeeds on, and none_of stops there, so a line goes into
        // one chain even if it could link two.
        if (std::none_of(m_chains.begin(), end, [&](Chain& chain) { return take(chain, line, first, last); }))
            m_chains[m_chainCount++] = {line, line, first, last};
        if (m_chainCount > kMostChains)
            flush();
    }
    /// Calls with the first line of each chain.
    template <typename F>
    void finish(F&& begin) {
        if (m_chainCount > 0)
            flush();
        std::ranges::for_each(m_joined, begin);
        std::ranges::for_each(m_single, begin);
    }
    uint32_t next(uint32_t line) const { return m_links[line].next; }
    bool isReversed(uint32_t line) const { return m_links[line].isReversed; }

private:
    struct Link {
        uint32_t next; ///< of the same chain
        bool isReversed;
    };
    struct Chain {
        uint32_t head, tail;
        KV_Point_D start, end;
    };

    // A chain from (0,0) to (1,0) takes a line from (2,0) to (1,0) reversed at its end, which is
    // then (2,0). The next of an appended line stays kNone, as the constructor set it, and so ends
    // the chain.
    bool take(Chain& chain, uint32_t line, const KV_Point_D& first, const KV_Point_D& last) {
        const auto append = [&](bool isReversed, const KV_Point_D& end) {
            m_links[line].isReversed = isReversed;
            m_links[chain.tail].next = line;
            chain.tail = line;
            chain.end = end;
            return true;
        };
        const auto prepend = [&](bool isReversed, const KV_Point_D& start) {
            m_links[line] = {chain.head, isReversed};
            chain.head = line;
            chain.start = start;
            return true;
        };
        return meet(chain.end, first)     ? append(false, last)
               : meet(chain.end, last)    ? append(true, first)
               : meet(chain.start, first) ? prepend(true, last)
               : meet(chain.start, last)  ? prepend(false, first)
                                          : false;
    }
    // If one chain has joined lines, all go to m_joined, else all to m_single. Fruitless flushes
    // are counted over the whole batch, not just in a row.
    void flush() {
        const auto end = m_chains.begin() + ptrdiff_t(m_chainCount);
        const bool isFruitless = std::all_of(m_chains.begin(), end, [](const Chain& c) { return c.head == c.tail; });
        m_fruitlessFlushes += isFruitless;
        std::for_each(m_chains.begin(), end,
                      [&](const Chain& chain) { (isFruitless ? m_single : m_joined).push_back(chain.head); });
        m_chainCount = 0;
    }

    const GsPolylineBatch& m_polylines;
    std::vector<Link> m_links; ///< of each line
    // One more than kMostChains, as the new chain is stored before the flush.
    std::array<Chain, kMostChains + 1> m_chains;
    size_t m_chainCount = 0;
    std::vector<uint32_t> m_joined, m_single; ///< first lines
    int m_fruitlessFlushes = 0;
};

/// Writes runs of points into one linestrip.
class LinestripBuilder {
public:
    // A run takes one word for its first vertex and two for each segment: the vertex it leads to
    // and its number. Runs of 3 and 1 segments have 6 points and 10 words, in the end 0, 1, 0, 2,
    // 1, -4, 2, 4, -6, -4. Both sizes are fixed here, as raw pointers into the set are kept.
    LinestripBuilder(size_t points, size_t runs)
        : m_set(int(points)), m_points(m_set.object()->double_points().data()) {
        const size_t segments = points - runs;
        m_set.object()->set_connectivity(int(runs + 2 * segments));
        m_word = m_set.object()->connectivity().data();
        m_markers.reserve(segments);
    }

    void startRun(const KV_Point_D& point) {
        *m_word++ = m_vertex;
        m_points[m_vertex++] = point;
    }
    void add(const GsPolylineBatch& polylines, const GsPolylineBatch::Line& line, bool reversed) {
        const KV_Point_D* points = line.points;
        const uint32_t segments = line.count - 1;
        for (uint32_t i = 0; i < segments; ++i) {
            // Reversed, the points A, B, C add B with the marker of segment 1, then A with that of
            // segment 0; C is already there from startRun or the line before.
            const uint32_t segment = reversed ? segments - 1 - i : i;
            m_points[m_vertex] = points[reversed ? segment : segment + 1];
            *m_word++ = m_vertex++;
            *m_word++ = m_segment++;
            m_markers.push_back(polylines.markerOf(line, segment));
        }
    }
    // Stores the last vertex of the run as its complement, 3 as -4. The run needs a segment by
    // then, or a word of an earlier one would be changed.
    void endRun() { m_word[-2] = ~m_word[-2]; }

    GsPtr<GsLinestrip> finish(const GsGeometryMarks& marks) {
        // Does the same to the very last segment number, so all runs must be written by now.
        m_word[-1] = ~m_word[-1];
        const GsPtr<GsLinestrip> strip(new GsLinestrip(m_set, marks.drawFlags));
        marks.applyTo(*strip);
        strip->setSegmentMarkers(std::move(m_markers));
        return strip;
    }

private:
    KV_Segment_Set m_set;
    KV_Point_D* m_points;
    int32_t* m_word;
    int32_t m_vertex = 0, m_segment = 0;
    std::vector<int64_t> m_markers;
};

GsPtr<GsPolypoint> mergeSinglePoints(const GsPolylineBatch& polylines) {
    std::vector<ZxGePoint3d> points;
    std::vector<int64_t> markers;
    for (const GsPolylineBatch::Line& line : polylines.lines())
        if (line.count == 1) {
            const KV_Point_D& p = *line.points;
            points.emplace_back(p.x, p.y, p.z);
            markers.push_back(polylines.markerOf(line, 0));
        }
    const GsPtr<GsPolypoint> merged(
        new GsPolypoint(uint32_t(points.size()), points.data(), markers.data(), polylines.marks().drawFlags));
    merged->primitiveFlags = polylines.marks().primitiveFlags;
    return merged;
}

} // namespace

void mergePolylineBatch(const GsPolylineBatch& polylines, GsDrawableList& linestrips, GsDrawableList& polypoints) {
    const std::vector<GsPolylineBatch::Line>& lines = polylines.lines();
    ChainFinder chains(polylines);
    size_t segments = 0;
    bool havePoints = false;
    for (uint32_t line = 0; line < lines.size(); ++line) {
        havePoints = havePoints || lines[line].count == 1;
        if (lines[line].count > 1) {
            segments += lines[line].count - 1;
            chains.add(line);
        }
    }
    if (segments > 0) {
        std::vector<uint32_t> runs;
        runs.reserve(lines.size());
        chains.finish([&](uint32_t line) { runs.push_back(line); });
        // Lines that meet share a point, so each run has one point more than segments: lines of 3
        // and 2 points, joined, make 3 segments and 4 points. The number of runs is known once the
        // chains are finished.
        LinestripBuilder builder(segments + runs.size(), runs.size());
        for (const uint32_t run : runs) {
            const GsPolylineBatch::Line& first = lines[run];
            builder.startRun(first.points[chains.isReversed(run) ? first.count - 1 : 0]);
            for (uint32_t line = run; line != kNone; line = chains.next(line))
                builder.add(polylines, lines[line], chains.isReversed(line));
            builder.endRun();
        }
        linestrips.push_back(builder.finish(polylines.marks()));
    }
    if (havePoints)
        polypoints.push_back(mergeSinglePoints(polylines));
}
