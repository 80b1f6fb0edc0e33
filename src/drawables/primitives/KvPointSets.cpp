/*
 * Builds and reworks the older library's point sets: points plus a list in which complemented
 * numbers mark where runs and the list end. Small sets are put in one piece of memory with their
 * points, and polylines of equal length share a list that is never freed. Merging, picking out and
 * filtering all decode a list with kvIndex, renumber or drop pairs, and complement the ends again.
 * Code that changes a set which others may hold goes through writable(), while sets just made here
 * are changed through object().
 */
#include "drawables/primitives/KvPointSets.h"

#include "common/GsSmallMemory.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <memory>
#include <new>

namespace {

// Finds the extremes in plain doubles and adds one box at the end. The early return keeps
// points[0] from being read in an empty span, so no box is added then.
template <typename Point>
void addPoints(GsBounds& box, std::span<const Point> points) {
    if (points.empty())
        return;
    std::array<double, 3> least{points[0].x, points[0].y, points[0].z}, most = least;
    for (const Point& p : points) {
        const double coordinates[] = {p.x, p.y, p.z};
        for (size_t i = 0; i < 3; ++i) {
            least[i] = std::min(least[i], coordinates[i]);
            most[i] = std::max(most[i], coordinates[i]);
        }
    }
    box.add({{least[0], least[1], least[2]}, {most[0], most[1], most[2]}});
}

// Converts each coordinate to the target's number type. An empty source writes nothing, so callers
// may pass double and float points one after the other.
template <typename T, typename Source>
void appendAs(std::span<T> target, size_t at, std::span<const Source> source) {
    std::transform(source.begin(), source.end(), target.begin() + ptrdiff_t(at), [](const Source& p) {
        using Number = decltype(T::x);
        return T{Number(p.x), Number(p.y), Number(p.z)};
    });
}

/// Copies the first entries of a part of each set; what a set lacks stays zero.
template <typename T, typename Count>
void concatenate(std::span<T> target, const std::vector<KV_Segment_Set>& sets,
                 std::span<const T> (KV_Segment_Set_Data::*part)() const, Count countOf) {
    // The position advances by the full count even when a set has fewer entries. With counts 3 and
    // 2 and an empty first part, the second set's entries still land at 3 and 4.
    size_t at = 0;
    for (size_t i = 0; i < sets.size(); ++i) {
        const std::span<const T> source = (sets[i].get()->*part)();
        const size_t count = countOf(i);
        std::copy_n(source.begin(), std::min(count, source.size()), target.begin() + ptrdiff_t(at));
        at += count;
    }
}

// Fills 2 * count - 1 words: 4 points give 0, 1, 0, 2, 1, ~3, ~2. The count must be at least 2, as
// the last pair is complemented afterwards and a single point has none.
void writeRun(uint32_t count, int32_t* word) {
    *word++ = 0;
    for (int32_t vertex = 1; vertex < int32_t(count); ++vertex) {
        *word++ = vertex;
        *word++ = vertex - 1;
    }
    word[-2] = ~word[-2];
    word[-1] = ~word[-1];
}

/// Polylines of so many points have one list for all of them: it says no more than their number.
constexpr uint32_t kSharedRuns = 1024;
// Indexed by the number of points, so a count must be below kSharedRuns. Entries start null and,
// once set, are neither changed nor freed.
constinit std::array<std::atomic<const int32_t*>, kSharedRuns> theRuns;
// Builds the list without a lock. Threads may build the same one at once; the first to store it
// wins, and the others free theirs and use the winner's.
[[gnu::noinline]] const int32_t* makeSharedRun(uint32_t count) {
    auto run = std::make_unique_for_overwrite<int32_t[]>(2 * count - 1);
    writeRun(count, run.get());
    const int32_t* known = nullptr;
    if (!theRuns[count].compare_exchange_strong(known, run.get(), std::memory_order_acq_rel))
        return known; // another thread was quicker
    // The table keeps the list from here on, so the unique_ptr must let go of it.
    return run.release();
}
// The acquire load pairs with the exchange that published the list, so a thread that sees the
// pointer also sees the words behind it.
const int32_t* sharedRun(uint32_t count) {
    const int32_t* known = theRuns[count].load(std::memory_order_acquire);
    return known ? known : makeSharedRun(count);
}

/// A point set with its points right behind it, in one piece of memory: most lines and areas have few. A list that it
/// doesn't share with others stands behind them.
class FewPoints final : public KV_Segment_Set_Data {
public:
    // Has to stay below kSharedRuns, because makePolylinePointSet looks up shared lists for all
    // counts up to this one.
    static constexpr uint32_t kMost = 160;

    // The sizes given to operator new must be those the constructor copies, or it would write past
    // the block.
    static KV_Segment_Set make(uint32_t count, const KV_Point_D* points, std::span<const int32_t> list) {
        return KV_Segment_Set(new (count, list.size()) FewPoints(count, points, list));
    }

    // The points are copied behind the object before the base class is constructed. copy_n returns
    // their end, so subtracting the count gives the start that the base class receives.
    FewPoints(uint32_t count, const KV_Point_D* points, int length, const int32_t* list)
        : KV_Segment_Set_Data(int(count), std::copy_n(points, count, reinterpret_cast<KV_Point_D*>(this + 1)) - count,
                              length, list) {}

    // Leave ownList at 0 for a shared list, which needs no room here.
    static void* operator new(size_t size, uint32_t count, size_t ownList = 0) {
        return GsSmallObject::operator new(size + count * sizeof(KV_Point_D) + ownList * sizeof(int32_t));
    }
    // A destroying delete, because the size of the block depends on the point count and the list,
    // which can be read only before the destructor runs.
    static void operator delete(FewPoints* set, std::destroying_delete_t) {
        const std::span<const int32_t> list = std::as_const(*set).connectivity();
        const KV_Point_D* const end = reinterpret_cast<KV_Point_D*>(set + 1) + set->point_count();
        // A list that starts exactly where the points end belongs to this block and adds its
        // bytes; one at another address, such as a shared run, adds none.
        const size_t size = reinterpret_cast<const char*>(end) - reinterpret_cast<const char*>(set) +
                            (static_cast<const void*>(list.data()) == end ? list.size_bytes() : 0);
        set->~FewPoints();
        GsSmallObject::operator delete(set, size);
    }

private:
    // Copies the list behind the room for the points, then hands its start to the other
    // constructor, which fills in the points. With 5 points of 24 bytes the list begins 120 bytes
    // behind the object.
    FewPoints(uint32_t count, const KV_Point_D* points, std::span<const int32_t> list)
        : FewPoints(count, points, int(list.size()),
                    std::copy_n(list.data(), list.size(),
                                reinterpret_cast<int32_t*>(reinterpret_cast<KV_Point_D*>(this + 1) + count)) -
                        list.size()) {}
};

// Takes what makePolylinePointSet can't put in one block: more than 160 points, fewer than 2, or a
// null pointer. Below 2 points there is no line and so no list.
[[gnu::noinline]] KV_Segment_Set makeLargePointSet(uint32_t count, const ZxGePoint3d* points) {
    KV_Segment_Set set(int(count), toKvPoints(points));
    if (count < 2)
        return set;
    KV_Segment_Set_Data& data = *set.object();
    const int words = int(2 * count - 1);
    // Counts up to 1023 use the shared list; from 1024 on, the set gets a list of its own that is
    // filled in place.
    if (count < kSharedRuns) {
        data.set_connectivity(words, sharedRun(count), false);
    } else {
        data.set_connectivity(words);
        writeRun(count, data.connectivity().data());
    }
    return set;
}

} // namespace

// For 2 to 160 points, set and points take one allocation and the list comes from the shared
// table. Null points go the other way, as there is nothing to copy from.
KV_Segment_Set makePolylinePointSet(uint32_t count, const ZxGePoint3d* points) {
    if (points && count > 1 && count <= FewPoints::kMost)
        return KV_Segment_Set(new (count) FewPoints(count, toKvPoints(points), int(2 * count - 1), sharedRun(count)));
    return makeLargePointSet(count, points);
}

KV_Segment_Set makePointSet(uint32_t count, const ZxGePoint3d* points, std::span<const int32_t> list) {
    // The limit of 640 words leaves ample room for usual lists: one run over 160 points takes 319
    // words, one strip 318. Longer lists, larger sets and sets without a list are built by the
    // library's own constructor.
    if (count > 0 && count <= FewPoints::kMost && !list.empty() && list.size() <= 4 * FewPoints::kMost)
        return FewPoints::make(count, toKvPoints(points), list);
    KV_Segment_Set set(int(count), toKvPoints(points));
    if (!list.empty())
        set.object()->set_connectivity(int(list.size()), list.data());
    return set;
}

bool hasOnlyPoints(const KV_Segment_Set& set) {
    return set && !set->double_points().empty() && !set->connectivity().empty() && set->vertex_colors().empty() &&
           set->segment_colors().empty() && set->vertex_normals().empty() && set->segment_normals().empty() &&
           set->vertex_parameters().empty();
}

// Both kinds of points are tried; the kind that a set lacks adds nothing. A null set gives an
// empty box.
GsBounds boundsOfPointSet(const KV_Segment_Set& set) {
    GsBounds box;
    if (set) {
        addPoints(box, set->double_points());
        addPoints(box, set->float_points());
    }
    return box;
}

bool transformPointSet(KV_Segment_Set& set, const KV_Matrix& matrix) {
    // Checked before writable(), so a matrix without flags doesn't cause a copy of a shared set.
    if (!set || !matrix || matrix->flags() == 0)
        return false;
    KV_Segment_Set_Data& data = set.writable();
    // Taken after writable(), so that the spans point into the copy if one was made. Source and
    // target are the same, so the points change in place.
    if (const auto points = data.double_points(); !points.empty())
        matrix->transform(int(points.size()), points.data(), points.data());
    if (const auto points = data.float_points(); !points.empty())
        matrix->transform(int(points.size()), points.data(), points.data());
    return true;
}

// Expects at least one set, none of them null. Vertices are shifted by the points before them and
// segments by the segment indices used so far. As lines, 0, 1, 0, ~2, ~1 with 3 points and 0, ~1,
// ~0 with 2 points become 0, 1, 0, ~2, 1, 3, ~4, ~2.
ConcatenatedPointSet concatenatePointSetsWithAttributes(const std::vector<KV_Segment_Set>& sets, int startVertices) {
    size_t pointCount = 0, words = 0;
    bool isDouble = false;
    for (const KV_Segment_Set& set : sets) {
        pointCount += size_t(set->point_count());
        words += set->connectivity().size();
        // One set with double points makes the result double, so that no precision is lost; float
        // points are widened.
        isDouble = isDouble || !set->double_points().empty();
    }
    ConcatenatedPointSet result;
    // The typed null pointer picks the constructor for float points.
    result.set = isDouble ? KV_Segment_Set(int(pointCount))
                          : KV_Segment_Set(int(pointCount), static_cast<const KV_Point*>(nullptr));
    KV_Segment_Set_Data& merged = *result.set.object();
    std::vector<int32_t> list;
    list.reserve(words);
    int32_t firstPoint = 0, firstSegment = 0;
    for (const KV_Segment_Set& set : sets) {
        if (isDouble) {
            appendAs(merged.double_points(), size_t(firstPoint), set->double_points());
            appendAs(merged.double_points(), size_t(firstPoint), set->float_points());
        } else {
            appendAs(merged.float_points(), size_t(firstPoint), set->float_points());
        }
        // Declared outside the branch because source points into its list until the end of this
        // round.
        KV_Segment_Set natural;
        std::span<const int32_t> source = set->connectivity();
        if (source.empty()) {
            natural = KV_Segment_Set(set->point_count());
            natural.object()->set_natural_connectivity(startVertices == 2 ? 2 : 0);
            source = natural.get()->connectivity();
        }
        // Stays -1 for a set without segments, which then moves firstSegment by 0.
        int32_t largest = -1;
        for (size_t at = 0; at < source.size();) {
            for (int i = 0; i < startVertices; ++i)
                list.push_back(source[at++] + firstPoint);
            // A negative vertex ends the run, and the outer loop goes on with the next start
            // vertices.
            for (bool ends = false; !ends && at + 1 < source.size(); at += 2) {
                ends = source[at] < 0;
                const int32_t vertex = kvIndex(source[at]) + firstPoint;
                // The last segment index of each source list is complemented, too. It has to be
                // decoded here, since it may now stand in the middle of the merged list.
                const int32_t segment = kvIndex(source[at + 1]);
                list.push_back(ends ? ~vertex : vertex);
                list.push_back(segment + firstSegment);
                largest = std::max(largest, segment);
                ++result.segmentCount;
            }
        }
        result.largestSegments.push_back(largest);
        firstPoint += set->point_count();
        firstSegment += largest + 1;
    }
    if (!list.empty()) {
        // Just the very last segment index is complemented again.
        list.back() = ~list.back();
        merged.set_connectivity(int(list.size()), list.data());
    }

    const KV_Segment_Set_Data& first = *sets.front().get();
    // Counts up to the largest index, not the pairs: several pairs may share one segment. This
    // matches the shift used for the list, so colours and normals stay with their segments.
    const auto segments = [&](size_t i) { return size_t(result.largestSegments[i] + 1); };
    const auto vertices = [&](size_t i) { return size_t(sets[i]->point_count()); };
    if (!first.segment_colors().empty()) {
        merged.set_segment_colors(firstSegment);
        concatenate(merged.segment_colors(), sets, &KV_Segment_Set_Data::segment_colors, segments);
    }
    if (!first.segment_normals().empty()) {
        merged.set_segment_normals(firstSegment);
        concatenate(merged.segment_normals(), sets, &KV_Segment_Set_Data::segment_normals, segments);
    }
    if (!first.vertex_colors().empty()) {
        merged.set_vertex_colors(firstPoint);
        concatenate(merged.vertex_colors(), sets, &KV_Segment_Set_Data::vertex_colors, vertices);
    }
    if (!first.vertex_normals().empty()) {
        merged.set_vertex_normals(firstPoint);
        concatenate(merged.vertex_normals(), sets, &KV_Segment_Set_Data::vertex_normals, vertices);
    }
    return result;
}

// Expects at least one number, each that of a pair in the list. A number given twice gets two
// separate copies.
KV_Segment_Set subsetOfPointSet(const KV_Segment_Set& source, int startVertices, std::span<const int32_t> numbers) {
    const KV_Segment_Set_Data& set = *source.get();
    const size_t corners = size_t(startVertices) + 1;
    struct Part {
        std::array<int32_t, 3> vertices;
        int32_t segment;
    };
    // The list is unrolled first, so that a number leads straight to its corners. As strips, 0, 1,
    // 2, 0, ~3, ~1 becomes corners 0, 1, 2 with segment 0 and 1, 2, 3 with segment 1.
    std::vector<Part> parts;
    const std::span<const int32_t> list = set.connectivity();
    for (size_t at = 0; at + corners < list.size();) {
        std::array<int32_t, 3> vertices = {};
        for (int i = 0; i < startVertices; ++i)
            vertices[size_t(i)] = list[at++];
        for (bool ends = false; !ends && at + 1 < list.size(); at += 2) {
            ends = list[at] < 0;
            vertices[corners - 1] = kvIndex(list[at]);
            parts.push_back({vertices, kvIndex(list[at + 1])});
            // Drops the oldest corner to make room for the next. For lines just the first two
            // places shift, as the third isn't used.
            std::shift_left(vertices.begin(), vertices.end() - (3 - int(corners)), 1);
        }
    }

    const int count = int(numbers.size()), vertexCount = count * int(corners);
    KV_Segment_Set subset = set.double_points().empty()
                                ? KV_Segment_Set(vertexCount, static_cast<const KV_Point*>(nullptr))
                                : KV_Segment_Set(vertexCount);
    KV_Segment_Set_Data& target = *subset.object();
    target.flags = set.flags;
    std::vector<int32_t> connectivity;
    // Copies one entry if the target has this part and the source reaches that far; otherwise the
    // target keeps what it had.
    const auto pick = [](auto to, size_t at, auto from, int32_t index) {
        if (!to.empty() && size_t(index) < from.size())
            to[at] = from[size_t(index)];
    };
    if (!set.vertex_normals().empty())
        target.set_vertex_normals(vertexCount);
    if (!set.vertex_colors().empty())
        target.set_vertex_colors(vertexCount);
    if (!set.segment_normals().empty())
        target.set_segment_normals(count);
    if (!set.segment_colors().empty()) {
        target.set_segment_colors(count);
        // Segments beyond the end of the source's colours keep this value, as pick leaves them
        // alone.
        std::ranges::fill(target.segment_colors(), KV_RGB32{0, 0, 0, 255});
    }
    for (size_t i = 0; i < numbers.size(); ++i) {
        const Part& part = parts[size_t(numbers[i])];
        for (size_t corner = 0; corner < corners; ++corner) {
            const size_t vertex = i * corners + corner;
            const int32_t from = part.vertices[corner];
            pick(target.double_points(), vertex, set.double_points(), from);
            pick(target.float_points(), vertex, set.float_points(), from);
            pick(target.vertex_normals(), vertex, set.vertex_normals(), from);
            pick(target.vertex_colors(), vertex, set.vertex_colors(), from);
            // Each part is a run or strip of its own, so its last corner is complemented. The
            // second triangle picked is written as 3, 4, ~5, 1.
            connectivity.push_back(corner + 1 == corners ? ~int32_t(vertex) : int32_t(vertex));
        }
        pick(target.segment_normals(), i, set.segment_normals(), part.segment);
        pick(target.segment_colors(), i, set.segment_colors(), part.segment);
        // Segments are renumbered in the order of the numbers asked for, matching the normals and
        // colours picked above.
        connectivity.push_back(int32_t(i));
    }
    connectivity.back() = ~connectivity.back();
    target.set_connectivity(int(connectivity.size()), connectivity.data());
    return subset;
}

// A line that isn't wanted splits its run. Without the middle line, 0, 1, 0, 2, 1, ~3, ~2 becomes
// 0, ~1, 0, 2, ~3, ~2. Segment indices stay as they are, so colours and normals by segment still
// fit.
size_t filterSegments(KV_Segment_Set& set, const std::function<bool(int32_t, int32_t, int32_t)>& wants) {
    std::vector<int32_t> kept;
    size_t count = 0, total = 0;
    const std::span<const int32_t> list = set.get()->connectivity();
    for (size_t at = 0; at < list.size();) {
        int32_t from = list[at++];
        bool isOpen = false;
        // Ends the run being written by complementing its last vertex, which stands just before
        // the last segment index. Does nothing when no run is open, as after two unwanted lines in
        // a row.
        const auto close = [&] {
            if (isOpen)
                kept[kept.size() - 2] = ~kept[kept.size() - 2];
            isOpen = false;
        };
        for (bool ends = false; !ends && at + 1 < list.size(); at += 2) {
            ends = list[at] < 0;
            const int32_t to = kvIndex(list[at]), segment = kvIndex(list[at + 1]);
            ++total;
            if (wants(from, to, segment)) {
                // The start vertex is written just once for a run; further lines add their pair
                // alone.
                if (!isOpen)
                    kept.push_back(from);
                kept.insert(kept.end(), {to, segment});
                isOpen = true;
                ++count;
            } else {
                close();
            }
            from = to;
        }
        close();
    }
    // A set without a list has no lines to keep and ends up empty as well. When all lines are
    // wanted, the set is left untouched and a shared one isn't copied.
    if (count == 0) {
        set = {};
    } else if (count < total) {
        kept.back() = ~kept.back();
        set.writable().set_connectivity(int(kept.size()), kept.data());
    }
    return count;
}
