#pragma once

#include "render/geometry/Vec.h"

#include <array>
#include <cstdint>
#include <deque>
#include <utility>
#include <vector>

/// The faces of a view as they lie on the page. They hide what is behind them, but nothing that they share an edge
/// with, and of what lies on them only what was drawn before them. Draw thread.
///
/// The page is divided into cells until few faces are left in each, but not below some pixels: there faces that can't
/// be told apart on paper count as one. So the work has a limit, whatever the faces are.
class WmfFaces {
public:
    /// Pixels of the page, and a depth that grows away from the eye.
    using Place = VYR::Objects::double3;
    using Polygon = std::vector<Place>;

    /// After so many cuts of areas further ones are told pixel by pixel.
    static constexpr int64_t kMostCuts = 50'000'000;
    WmfFaces(double width, double height, int64_t mostCuts = kMostCuts)
        : m_width(width), m_height(height), m_mostCuts(mostCuts) {}
    static constexpr uint32_t kUnpainted = 0xFFFFFFFF;
    /// With the colour that the face has on the page. Things are drawn in ascending order; one of order 0 covers
    /// nothing that lies on it, and isn't covered there.
    static constexpr uint64_t orderOf(uint32_t thing, uint32_t part) { return uint64_t(thing) << 32 | part; }
    void add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint64_t order = 0);
    /// After the last face, before the first question.
    void sortIntoCells();

    /// What is seen of a line: parts of the way from 0 to 1.
    std::vector<std::pair<double, double>> seenOf(const Place& from, const Place& to, uint64_t order = 0) const;
    /// What is seen of a convex polygon, in as many convex ones as it takes.
    struct Seen {
        std::vector<Polygon> polygons;
        bool isCovered = false; ///< in part, by faces of its own colour: it needn't be cut at those
    };
    Seen seenOf(const Polygon& polygon, uint32_t colour, uint64_t order = 0) const;
    bool hides(const Place& place, uint64_t order = 0) const;
    bool empty() const { return m_faces.empty(); }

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
        double nearest, farthest, left, top, right, bottom;
        uint32_t colour;
        uint64_t order;
        Sides sidesFor(uint64_t drawn) const;
        bool isBeside(const Polygon& polygon, uint64_t drawn) const;
    };
    struct Box {
        Place low, high;
    };
    static Box boxOf(const Place* places, size_t count);
    struct Rect {
        double left, top, right, bottom;
        std::array<Place, 4> corners() const;
        Rect quarter(uint32_t i) const;
        Sides sides() const;
        bool meets(const Box& box) const {
            return box.low.x <= right && box.high.x >= left && box.low.y <= bottom && box.high.y >= top;
        }
    };
    /// A face in a cell, with what tells mostly that it doesn't matter.
    struct Entry {
        float nearest, left, top, right, bottom;
        uint32_t face;
    };
    static constexpr uint32_t kNone = 0xFFFFFFFF;
    static constexpr double kNowhere = 1e300;
    struct Cell {
        double nearest = kNowhere;    ///< nothing before that is hidden
        double hiddenFrom = kNowhere; ///< all behind that is; faces there aren't in it
        uint32_t cover = kNone;       ///< a face that lies over the whole cell
        uint32_t colour = kUnpainted; ///< of all its faces, if they have the same
        uint32_t quarters = 0;        ///< the first of four cells in its place, which then have the faces
        std::vector<Entry> faces;     ///< the nearest first
        std::vector<float> depths;    ///< of points across it, once only what shows at one of them counts
    };
    struct Depths {
        double nearest, farthest;
    };
    Depths depthsIn(const Face& face, const std::array<Place, 4>& corners) const;
    bool replaces(const Face& face, const Face& other, const std::array<Place, 4>& corners) const;
    void hideBehindQuarters(Cell& cell) const;
    void insert(uint32_t face, uint32_t cell, const Rect& rect, int level);
    void settle(Cell& cell, const Rect& rect) const;
    void settleAll(uint32_t cell, const Rect& rect);
    void coverTogether(Cell& cell, const Rect& rect) const;
    void keepSeen(Cell& cell, const Rect& rect) const;
    void lookAt(Cell& cell, const Rect& rect) const;
    float depthAt(const Place& place) const;
    static bool putBefore(std::vector<float>& depths, const Face& face, const Rect& rect);
    /// Calls f(cell, rectangle) for cells in that box, and for their quarters when it answers true.
    template <typename F>
    void visit(const Box& box, const F& f) const {
        if (!m_cells.empty())
            visit(0, {0, 0, m_width, m_height}, box, f);
    }
    template <typename F>
    void visit(uint32_t cell, const Rect& rect, const Box& box, const F& f) const {
        if (!rect.meets(box) || !f(m_cells[cell], rect) || m_cells[cell].quarters == 0)
            return;
        for (uint32_t i = 0; i < 4; ++i)
            visit(m_cells[cell].quarters + i, rect.quarter(i), box, f);
    }
    /// Calls f(face) for those of a cell that may hide something in that box before a depth, once for each question.
    template <typename F>
    void ask(const Cell& cell, const Box& box, double farthest, const F& f) const;
    Seen seenOfHalves(const Polygon& polygon, uint32_t colour, uint64_t order) const;
    Seen seenOfPixels(const Polygon& polygon, uint64_t order) const;
    double findPixels(uint32_t cell, const Rect& rect) const;
    /// Whether anything was hidden.
    bool cutAway(const Sides& sides, std::vector<Polygon>& polygons) const;

    const double m_width, m_height;
    const int64_t m_mostCuts;
    std::deque<Face> m_faces; ///< there may be millions: they aren't moved
    double m_nearest = kNowhere, m_farthest = -kNowhere, m_same = 0;
    int m_deepest = 0; ///< cells have quarters down to there
    /// There faces must show at a point of the cell to go on: they are so many and so large that looking for smaller
    /// parts of each would take too long.
    int m_coarse = 0;
    int64_t m_visits = 0;
    std::vector<Cell> m_cells;
    mutable std::vector<uint32_t> m_asked; ///< the last question that each face was looked at for
    mutable uint32_t m_question = 0;
    mutable int64_t m_cellsAsked = 0; ///< for areas, beyond what is usual
    mutable int64_t m_cuts = 0;
    struct Pixels {
        double farthest;           ///< all behind that is hidden
        std::vector<float> depths; ///< in the smallest cells with many faces
    };
    mutable std::vector<Pixels> m_pixels; ///< by cells
};
