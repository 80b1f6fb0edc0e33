#pragma once

#include "drawables/primitives/GsBandArcs.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>
#include <vector>

class ZxDbPolyline;
class ZxGeCircArc3d;
class ZxGiCommonDraw;
struct GsFigureState;
struct PlineSegment;

/// Makes the bands of a polyline with widths: segments that meet share their corners, arcs are bent. Filled while one
/// polyline is captured, and drawn through the geometry that captures it. Main thread.
class WidePolylineBuilder {
public:
    /// The normal has length 1. A whole closed polyline's last segment meets its first.
    WidePolylineBuilder(ZxGiCommonDraw& draw, const ZxDbPolyline& polyline, const ZxGeVector3d& normal, bool isWhole);

    void add(const PlineSegment& segment, int64_t marker);
    /// Flat bands, or closed bodies as high as the polyline is thick. Where its drawing doesn't fill areas, bands are
    /// outlines.
    void drawWidePolyline(GsFigureState& figure);
    bool isEmpty() const { return m_segments.empty(); }

private:
    /// Corners A lie on the right-hand side of the way, B on the left.
    struct Corners {
        ZxGePoint3d a, b;
        bool isEqualTo(const Corners& other) const { return a.isEqualTo(other.a) && b.isEqualTo(other.b); }
    };
    /// A straight piece with its full widths.
    struct WideSegment {
        ZxGePoint3d start, end;
        double startWidth, endWidth;
        int64_t marker;
        ZxGeVector3d direction, side;
        ZxGeVector3d startTangent, endTangent; ///< of the true course, whose pieces depend on the view
        Corners startCorners, endCorners;
        GsBandArcs::Piece piece;
    };
    struct Faces;

    void addPiece(const ZxGePoint3d& start, const ZxGePoint3d& end, double startWidth, double endWidth, int64_t marker);
    void addArc(const PlineSegment& segment, int64_t marker);
    static GsBandArcs::Arc arcOf(const ZxGeCircArc3d& arc, const WideSegment& first, double count, double startWidth,
                                 double endWidth);
    void computeWideCorners();
    void joinWideSegments(WideSegment& before, WideSegment& after);
    void drawBands(GsFigureState& figure);
    void drawOutlines(size_t first, size_t end) const;
    bool areJoined(size_t before, size_t after) const;

    ZxGiCommonDraw& m_draw;
    const ZxGeVector3d m_normal;
    const bool m_isClosed;
    const double m_thickness;
    const bool m_isFilled;
    std::vector<WideSegment> m_segments;
    std::vector<GsBandArcs::Arc> m_arcs;
    std::vector<WideSegment> m_wedges; ///< outside corners where the width changes
};
