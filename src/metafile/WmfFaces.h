#pragma once

#include "render/geometry/Vec.h"

#include <array>
#include <cstdint>
#include <deque>
#include <utility>
#include <vector>

/// The faces of a view as they lie on the page. They hide what is behind them, but nothing that they share an edge
/// with, and of what lies on them only what was drawn before them. Draw thread.
class WmfFaces {
public:
    /// Pixels of the page, and a depth that grows away from the eye.
    using Place = VYR::Objects::double3;
    using Polygon = std::vector<Place>;

    WmfFaces(double width, double height) : m_width(width), m_height(height) {}
    static constexpr uint32_t kUnpainted = 0xFFFFFFFF;
    /// With the colour that the face has on the page. Things are drawn in ascending order; one of order 0 covers
    /// nothing that lies on it, and isn't covered there.
    void add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint32_t order = 0);
    /// After the last face, before the first question.
    void sortIntoCells();

    /// What is seen of a line: parts of the way from 0 to 1.
    std::vector<std::pair<double, double>> seenOf(const Place& from, const Place& to, uint32_t order = 0) const;
    /// What is seen of a convex polygon, in as many convex ones as it takes.
    struct Seen {
        std::vector<Polygon> polygons;
        bool isCovered = false; ///< in part, by faces of its own colour: it needn't be cut at those
    };
    Seen seenOf(const Polygon& polygon, uint32_t colour, uint32_t order = 0) const;
    bool hides(const Place& place, uint32_t order = 0) const;

private:
    /// Above 0 on one side of a line, or below a plane.
    struct Side {
        double x, y, z, w;
        double operator()(const Place& p) const { return x * p.x + y * p.y + z * p.z + w; }
    };
    static std::vector<Side> sidesOf(const Polygon& polygon);
    using Sides = std::array<Side, 4>; ///< what is above 0 for all of them is hidden
    struct Face {
        Sides sides;
        double room; ///< by which the last side keeps clear of what lies on the face, and as much before it
        double nearest, left, top, right, bottom;
        uint32_t colour, order;
        Sides sidesFor(uint32_t drawn) const;
    };
    Seen seenOfHalves(const Polygon& polygon, uint32_t colour, uint32_t order) const;
    /// Whether anything was hidden.
    static bool cutAway(const Sides& sides, std::vector<Polygon>& polygons);
    struct Cells {
        int left, top, right, bottom; ///< all included; none when right is less than left
    };
    using Depths = std::pair<double, double>; ///< from the nearest to the farthest
    /// A face in a cell, with what tells mostly that it doesn't matter.
    struct Entry {
        float nearest, left, top, right, bottom;
        uint32_t face;
    };
    struct Cell {
        std::vector<Entry> faces;           ///< the nearest first
        double hiddenFrom = 1e300;          ///< something covers the whole cell; faces behind it aren't here
        uint32_t cover = 0, coverCount = 1; ///< that face, or two that stand for many
        uint32_t colour = kUnpainted;       ///< of all its faces, if they have the same
    };
    Cells cellsOf(double left, double top, double right, double bottom) const;
    std::array<Place, 4> cornersOf(int column, int row) const;
    void coverByMany(Cell& cell, const std::array<Place, 4>& corners);
    /// Calls f(cell, corners) until it answers false.
    template <typename F>
    void forEachCellAt(const Place* places, size_t count, const Place& low, const Place& high, F f) const;
    /// Calls f(face) once for each that may hide a part of that, until it answers false. The other function answers how
    /// deep what is asked about lies in a cell; what isn't there is deeper at its nearest than at its farthest. False
    /// without any call when covered cells hide all of it.
    template <typename In, typename F>
    bool forEachBefore(const Place* places, size_t count, In depthsIn, F f) const;

    const double m_width, m_height;
    std::deque<Face> m_faces; ///< there may be millions: they aren't moved
    double m_nearest = 1e300, m_farthest = -1e300;
    int m_across = 0;
    std::vector<Cell> m_cells;
    mutable std::vector<uint32_t> m_asked; ///< the last question that each face was looked at for
    mutable uint32_t m_question = 0;
};
