#pragma once

#include "drawables/primitives/GsPolyline.h"

#include <cstdint>
#include <vector>

/// How a primitive is marked, beside its selection marker. What is marked alike may become one.
struct GsGeometryMarks {
    uint32_t primitiveFlags = 0, drawFlags = 0, selectionFlags = 0, selectionWordB = 0, selectionWordC = 0;

    static GsGeometryMarks of(const GsGeometry& geometry);
    void applyTo(GsGeometry& geometry) const;
    bool operator==(const GsGeometryMarks&) const = default;
};

/// Polylines that are marked alike and wait to become one linestrip. Hosts draw very many small ones, such as the
/// strokes of the letters in a linetype: here none is an object, and the memory is used again. Main thread.
class GsPolylineBatch {
public:
    struct Line {
        const KV_Point_D* points;
        uint32_t count;
        int64_t selectionMarker, baseMarker; ///< as those of a GsPolyline
    };

    bool isEmpty() const noexcept { return m_lines.empty(); }
    void clear();
    /// All are marked like the first one.
    const GsGeometryMarks& marks() const noexcept { return m_marks; }
    void add(const GsPolyline& polyline);
    void add(const GsGeometryMarks& marks, uint32_t count, const KV_Point_D* points, int64_t selectionMarker,
             int64_t baseMarker);

    const std::vector<Line>& lines() const noexcept { return m_lines; }
    int64_t markerOf(const Line& line, uint32_t segment) const;
    /// The first one by itself.
    GsPtr<GsPolyline> first() const;

private:
    class Memory {
    public:
        explicit Memory(size_t count);
        Memory(Memory&& other) noexcept;
        ~Memory();
        KV_Point_D* points() const noexcept { return m_points; }

    private:
        const size_t m_size;
        KV_Point_D* m_points;
    };
    KV_Point_D* placeFor(uint32_t count);

    GsGeometryMarks m_marks;
    std::vector<Line> m_lines;
    /// The points of a long line with its symbols are too many to be moved when more come: small lines share a piece of
    /// memory, others have one each.
    std::vector<Memory> m_memory;
    KV_Point_D* m_free = nullptr; ///< in the latest shared piece
    size_t m_left = 0;
};

/// Joins polylines into a linestrip, end to end where they meet, and those of a single point into a polypoint. Both
/// lists may be the same one.
void mergePolylineBatch(const GsPolylineBatch& polylines, GsDrawableList& linestrips, GsDrawableList& polypoints);
