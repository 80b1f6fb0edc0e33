#pragma once

#include "common/GsBounds.h"
#include "host/ZxGePoint3d.h"
#include "older/KV_Matrix.h"
#include "older/KV_Segment_Set.h"

#include <functional>
#include <span>
#include <utility>
#include <vector>

// What the primitives do with the older library's point sets: lines are runs of one start vertex and (vertex, segment)
// pairs, strips have two start vertices. The ends of runs and of the list are complemented. Any thread.

constexpr int32_t kvIndex(int32_t stored) noexcept { return stored < 0 ? ~stored : stored; }

/// Points of the host as points of the library; both are three doubles.
inline const KV_Point_D* toKvPoints(const ZxGePoint3d* points) noexcept {
    static_assert(sizeof(ZxGePoint3d) == sizeof(KV_Point_D));
    return reinterpret_cast<const KV_Point_D*>(points);
}

/// One run over all points.
KV_Segment_Set makePolylinePointSet(uint32_t count, const ZxGePoint3d* points);
/// With a list of lines or strips; without one when that is empty.
KV_Segment_Set makePointSet(uint32_t count, const ZxGePoint3d* points, std::span<const int32_t> list);
/// Whether a set holds nothing but double points and a list for them.
bool hasOnlyPoints(const KV_Segment_Set& set);
/// The box around the points; empty without any.
GsBounds boundsOfPointSet(const KV_Segment_Set& set);
/// Moves the points, in a copy when the set is shared. False when the matrix changes nothing.
bool transformPointSet(KV_Segment_Set& set, const KV_Matrix& matrix);

/// Several sets as one, behind each other.
struct ConcatenatedPointSet {
    KV_Segment_Set set;
    size_t segmentCount = 0;              ///< pairs of the list
    std::vector<int32_t> largestSegments; ///< of each set
};
/// Optional parts that the first set has are taken from all. Sets without a list count as one run or strip.
ConcatenatedPointSet concatenatePointSetsWithAttributes(const std::vector<KV_Segment_Set>& sets, int startVertices);

/// Just some segments or triangles, by their numbers in the list; each gets vertices of its own.
KV_Segment_Set subsetOfPointSet(const KV_Segment_Set& set, int startVertices, std::span<const int32_t> numbers);

/// Leaves the lines that the function wants, called with the two vertices and the segment index of each; an empty set
/// when it wants none. Answers how many are left.
size_t filterSegments(KV_Segment_Set& set, const std::function<bool(int32_t, int32_t, int32_t)>& wants);

/// Calls with the two vertices of each line.
template <typename F>
void forEachLine(std::span<const int32_t> list, F&& line) {
    for (size_t at = 0; at < list.size();) {
        int32_t from = list[at++];
        for (bool ends = false; !ends && at + 1 < list.size(); at += 2) {
            ends = list[at] < 0;
            const int32_t to = kvIndex(list[at]);
            line(from, to);
            from = to;
        }
    }
}

/// Calls with the three vertices of each triangle in strips; every other one of a strip is the other way round.
template <typename F>
void forEachTriangle(std::span<const int32_t> list, F&& triangle) {
    for (size_t at = 0; at + 1 < list.size();) {
        int32_t a = list[at], b = list[at + 1];
        at += 2;
        for (bool ends = false; !ends && at + 1 < list.size(); at += 2) {
            ends = list[at] < 0;
            const int32_t c = kvIndex(list[at]);
            triangle(a, b, c);
            a = std::exchange(b, c);
        }
    }
}

/// Calls with the segment index of each pair.
template <typename F>
void forEachSegment(std::span<const int32_t> list, int startVertices, F&& segment) {
    for (size_t at = 0; at < list.size();) {
        at += size_t(startVertices);
        for (bool ends = false; !ends && at + 1 < list.size(); at += 2) {
            ends = list[at] < 0;
            segment(kvIndex(list[at + 1]));
        }
    }
}
