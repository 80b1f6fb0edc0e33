#pragma once

#include "metafile/WmfShapes.h"

#include <cstdint>
#include <deque>
#include <utility>
#include <vector>

/// Faces on a page, found by place. The page is divided into cells until few faces are left in each, but not below some
/// pixels: there faces that can't be told apart on paper count as one. So the work has a limit, whatever the faces are.
/// Draw thread.
class WmfCells {
public:
    using Place = wmfShapes::Place;
    using Sides = wmfShapes::Sides;
    using Box = wmfShapes::Box;
    using Rect = wmfShapes::Rect;

    /// What faces may hide: when it was drawn, and whether it is painted below all else. There it needs no holes for
    /// faces that lie on it: they are painted over it, and where it hides them again, holes would show the paper.
    struct Thing {
        Thing(uint64_t drawn, bool below = false) : order(drawn), isBelow(below) {}
        uint64_t order;
        bool isBelow;
    };
    struct Face {
        Sides sides; ///< what lies within all of them is hidden
        double room; ///< by which the last side keeps clear of what lies on the face, and as much before it
        double nearest, farthest, left, top, right, bottom;
        uint32_t colour;
        uint64_t order;
        /// What it hides of a thing.
        Sides sidesFor(const Thing& thing) const;
        /// Whether it only meets a part of the same thing that was drawn before.
        bool isBeside(const wmfShapes::Polygon& polygon, const Thing& thing) const;
    };
    /// A face in a cell, with what tells mostly that it doesn't matter.
    struct Entry {
        float nearest, left, top, right, bottom;
        uint32_t face;
    };
    static constexpr uint32_t kNone = 0xFFFFFFFF, kUnpainted = 0xFFFFFFFF, kManyColours = 0xFFFFFFFE;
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

    WmfCells(double width, double height) : m_width(width), m_height(height) {}
    void add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint64_t order);
    /// After the last face, before all that follows.
    void sort();
    bool areEmpty() const { return m_faces.empty(); }
    /// So many faces lie across so many cells that comparing each with those around it would take too long.
    bool areCrowded() const { return m_coarse < m_deepest; }

    Rect page() const { return {0, 0, m_width, m_height}; }
    const Face& face(uint32_t number) const { return m_faces[number]; }
    /// A question: calls f(cell, rectangle) for cells in that box, and for their quarters when it answers true.
    template <typename F>
    void visit(const Box& box, const F& f) const {
        ++m_question;
        if (!m_cells.empty())
            visit(0, page(), box, f);
    }
    /// Calls f(face) for those of a cell that may hide something in that box before a depth, once for each question.
    template <typename F>
    void ask(const Cell& cell, const Box& box, double farthest, const F& f) const {
        // Of a stack the one just before it hides all.
        auto entry = std::ranges::lower_bound(cell.faces, farthest, {}, &Entry::nearest);
        while (entry != cell.faces.begin()) {
            --entry;
            if (entry->left <= box.high.x && entry->right >= box.low.x && entry->top <= box.high.y &&
                entry->bottom >= box.low.y && std::exchange(m_asked[entry->face], m_question) != m_question)
                f(m_faces[entry->face]);
        }
    }

    /// The nearest depths at points across a cell, row by row.
    struct Pixels {
        static constexpr int kAcross = 8;
        double farthest;           ///< all behind that is hidden
        std::vector<float> depths; ///< in the smallest cells with many faces
    };
    void findPixels();
    bool havePixels() const { return !m_pixels.empty(); }
    const Pixels& pixelsOf(const Cell& cell) const { return m_pixels[size_t(&cell - m_cells.data())]; }

private:
    struct Depths {
        double nearest, farthest;
    };
    void keepNearest();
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
    double findPixels(uint32_t cell, const Rect& rect);
    template <typename F>
    void visit(uint32_t cell, const Rect& rect, const Box& box, const F& f) const {
        if (!rect.meets(box) || !f(m_cells[cell], rect) || m_cells[cell].quarters == 0)
            return;
        for (uint32_t i = 0; i < 4; ++i)
            visit(m_cells[cell].quarters + i, rect.quarter(i), box, f);
    }

    double m_width, m_height;
    std::deque<Face> m_faces; ///< there may be millions: they aren't moved
    double m_nearest = kNowhere, m_farthest = -kNowhere, m_same = 0;
    int m_deepest = 0; ///< cells have quarters down to there
    /// There faces must show at a point of the cell to go on: they are so many and so large that looking for smaller
    /// parts of each would take too long.
    int m_coarse = 0;
    int64_t m_visits = 0;
    std::vector<Cell> m_cells;
    std::vector<Pixels> m_pixels;          ///< by cells
    mutable std::vector<uint32_t> m_asked; ///< the last question that each face was looked at for
    mutable uint32_t m_question = 0;
};
