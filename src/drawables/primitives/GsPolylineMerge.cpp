// Many small polylines become few linestrips.

#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"

#include <algorithm>
#include <cmath>
#include <deque>

namespace {

constexpr size_t kMostChains = 8;
constexpr int kMostFruitlessFlushes = 4;

const KV_Point_D& pointOf(const GsPolyline& polyline, size_t i) { return polyline.points()->double_points()[i]; }
const KV_Point_D& firstOf(const GsPolyline& polyline) { return pointOf(polyline, 0); }
const KV_Point_D& lastOf(const GsPolyline& polyline) { return polyline.points()->double_points().back(); }

bool meet(const KV_Point_D& a, const KV_Point_D& b) {
    constexpr double near = 1e-8;
    return std::abs(a.x - b.x) < near && std::abs(a.y - b.y) < near && std::abs(a.z - b.z) < near;
}

/// Polylines that meet end to end.
struct Chain {
    // The pointers own nothing: the list given to mergePolylineBatch keeps the polylines alive
    // until the strips are built.
    struct Link {
        GsPolyline* polyline;
        bool reversed;
    };
    std::deque<Link> links;
    KV_Point_D start, end;

    explicit Chain(GsPolyline& polyline) : links{{&polyline, false}}, start(firstOf(polyline)), end(lastOf(polyline)) {}

    // The end is tried before the start, so a polyline that closes the ring is appended. If the
    // chain starts at (0,0) and a polyline that doesn't meet its end runs from (0,0) to (0,5), it
    // goes in front, reversed, and the chain then starts at (0,5).
    bool take(GsPolyline& polyline) {
        const KV_Point_D &first = firstOf(polyline), &last = lastOf(polyline);
        if (meet(end, first)) {
            links.push_back({&polyline, false});
            end = last;
        } else if (meet(end, last)) {
            links.push_back({&polyline, true});
            end = first;
        } else if (meet(start, first)) {
            links.push_front({&polyline, true});
            start = last;
        } else if (meet(start, last)) {
            links.push_front({&polyline, false});
            start = first;
        } else {
            return false;
        }
        return true;
    }
};

/// Writes runs of points into one linestrip.
class LinestripBuilder {
public:
    // The number of words follows from the points, as each run has one point more than segments.
    // One run of 3 points has 2 segments and 1 + 2 * 2 = 5 words, in the end 0, 1, 0, -3, -2.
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
    // Leaves out the point the polyline starts from, which is already written. gsMarker is
    // virtual, so numbered segments and runs of markers both work; reversed, with base marker 100
    // and 3 segments, the markers come as 102, 101, 100.
    void add(const GsPolyline& polyline, bool reversed) {
        const auto points = polyline.points()->double_points();
        const size_t segments = points.size() - 1;
        for (size_t i = 0; i < segments; ++i) {
            const size_t segment = reversed ? segments - 1 - i : i;
            m_points[m_vertex] = points[reversed ? segment : segment + 1];
            *m_word++ = m_vertex++;
            *m_word++ = m_segment++;
            m_markers.push_back(polyline.gsMarker(int32_t(segment)));
        }
    }
    // Must follow at least one segment: the word changed is that of the last vertex, and the
    // segment number after it is left to finish().
    void endRun() { m_word[-2] = ~m_word[-2]; }

    /// Marked like the polyline.
    GsPtr<GsLinestrip> finish(const GsPolyline& source) {
        // Closes the whole set, so it comes after the last endRun(). The markers are moved out
        // below, so a builder is finished once.
        m_word[-1] = ~m_word[-1];
        const GsPtr<GsLinestrip> strip(new GsLinestrip(m_set, source.drawFlags));
        strip->primitiveFlags = source.primitiveFlags;
        strip->selectionFlags = source.selectionFlags;
        strip->selectionWordB = source.selectionWordB;
        strip->selectionWordC = source.selectionWordC;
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

GsPtr<GsLinestrip> buildChainLinestrip(const std::vector<Chain>& chains) {
    size_t points = 0;
    for (const Chain& chain : chains) {
        // A chain has one starting point, and each polyline adds the rest of its points: 3 and 4
        // points joined make 1 + 2 + 3 = 6.
        ++points;
        for (const Chain::Link& link : chain.links)
            points += size_t(link.polyline->pointCount() - 1);
    }
    LinestripBuilder builder(points, chains.size());
    for (const Chain& chain : chains) {
        const Chain::Link& first = chain.links.front();
        builder.startRun(first.reversed ? lastOf(*first.polyline) : firstOf(*first.polyline));
        for (const Chain::Link& link : chain.links)
            builder.add(*link.polyline, link.reversed);
        builder.endRun();
    }
    return builder.finish(*chains.back().links.front().polyline);
}

// No ends are shared here, so each polyline is a run with all of its points. The list must not be
// empty, as the first one gives the flags.
GsPtr<GsLinestrip> buildPendingLinestrip(const std::vector<GsPolyline*>& polylines) {
    size_t points = 0;
    for (const GsPolyline* polyline : polylines)
        points += size_t(polyline->pointCount());
    LinestripBuilder builder(points, polylines.size());
    for (const GsPolyline* polyline : polylines) {
        builder.startRun(firstOf(*polyline));
        builder.add(*polyline, false);
        builder.endRun();
    }
    return builder.finish(*polylines.front());
}

/// Polylines with the same flags.
struct Group {
    uint32_t flags;
    std::vector<Chain> chains;
    std::vector<GsPtr<GsLinestrip>> finished;
    std::vector<GsPolyline*> pending; // that are not to be joined any more
    int fruitlessFlushes = 0;

    void add(GsPolyline& polyline, bool noJoin) {
        if (fruitlessFlushes >= kMostFruitlessFlushes) {
            pending.push_back(&polyline);
            return;
        }
        // noJoin skips the search, so each polyline starts a chain of its own; after four flushes
        // without a join they go straight to pending.
        if (noJoin || std::ranges::none_of(chains, [&](Chain& chain) { return chain.take(polyline); }))
            chains.emplace_back(polyline);
        if (chains.size() > kMostChains)
            flush();
    }
    void flush() {
        // Without a join the polylines wait in pending for one common strip. A single join sends
        // all open chains into a strip at once, the unjoined ones too.
        if (std::ranges::all_of(chains, [](const Chain& chain) { return chain.links.size() == 1; })) {
            for (const Chain& chain : chains)
                pending.push_back(chain.links.front().polyline);
            ++fruitlessFlushes;
        } else {
            finished.push_back(buildChainLinestrip(chains));
        }
        chains.clear();
    }
    // The flush comes first, as it may add to pending. A group is made when it gets its first
    // polyline, so finished has at least one strip by the end; several are left to
    // mergeLinestripBatch.
    void finish(GsDrawableList& linestrips) {
        if (!chains.empty())
            flush();
        if (!pending.empty())
            finished.push_back(buildPendingLinestrip(pending));
        if (finished.size() == 1)
            linestrips.push_back(finished.front());
        else
            mergeLinestripBatch(finished, linestrips);
    }
};

void mergeSinglePoints(const std::vector<GsPolyline*>& singles, GsDrawableList& polypoints) {
    std::vector<ZxGePoint3d> points;
    std::vector<int64_t> markers;
    for (const GsPolyline* single : singles) {
        const KV_Point_D& p = firstOf(*single);
        points.emplace_back(p.x, p.y, p.z);
        markers.push_back(single->gsMarker(0));
    }
    const GsPtr<GsPolypoint> merged(
        new GsPolypoint(uint32_t(points.size()), points.data(), markers.data(), singles.front()->drawFlags));
    merged->primitiveFlags = singles.front()->primitiveFlags;
    polypoints.push_back(merged);
}

} // namespace

void mergePolylineBatch(const std::vector<GsPtr<GsPolyline>>& polylines, GsDrawableList& linestrips,
                        GsDrawableList& polypoints, bool noJoin) {
    std::vector<Group> groups;
    std::vector<GsPolyline*> singles;
    for (const GsPtr<GsPolyline>& polyline : polylines) {
        // Polylines without points leave nothing behind, and single points are gathered across all
        // groups.
        if (polyline->pointCount() < 2) {
            if (polyline->pointCount() == 1)
                singles.push_back(polyline.get());
            continue;
        }
        // The primitive flags alone decide the group. Draw flags and selection words are taken
        // from one polyline of each strip, so polylines handed over together must agree in them.
        auto group = std::ranges::find(groups, polyline->primitiveFlags, &Group::flags);
        if (group == groups.end())
            group = groups.insert(groups.end(), Group{polyline->primitiveFlags, {}, {}, {}});
        group->add(*polyline, noJoin);
    }
    for (Group& group : groups)
        group.finish(linestrips);
    if (!singles.empty())
        mergeSinglePoints(singles, polypoints);
}
