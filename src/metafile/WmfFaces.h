#pragma once

#include "metafile/WmfCells.h"

/// The faces of a view as they lie on the page. They hide what is behind them, but nothing that they share an edge
/// with, and of what lies on them only what was drawn before them. Draw thread.
///
/// What is seen of a thing depends on the faces alone. Things are cut at them; where they are too many and too large
/// for that, pixels tell.
class WmfFaces {
public:
    using Place = wmfShapes::Place;
    using Polygon = wmfShapes::Polygon;

    WmfFaces(double width, double height) : m_cells(width, height) {}
    static constexpr uint32_t kUnpainted = WmfCells::kUnpainted, kManyColours = WmfCells::kManyColours;
    /// Things are drawn in ascending order, and the parts of each.
    static constexpr uint64_t orderOf(uint32_t thing, uint32_t part) { return uint64_t(thing) << 32 | part; }
    /// With the colour that the face has on the page. One of order 0 covers nothing that lies on it, and isn't covered
    /// there.
    void add(const Place& a, const Place& b, const Place& c, uint32_t colour, uint64_t order = 0) {
        m_cells.add(a, b, c, colour, order);
    }
    /// After the last face, before the first question.
    void sortIntoCells() { m_cells.sort(); }
    bool empty() const { return m_cells.areEmpty(); }
    /// Whether areas have to be told by pixels: one by one, such faces would take too long.
    bool areCrowded() const { return m_cells.areCrowded(); }
    void tellByPixels() { m_cells.findPixels(); }

    /// What is seen of a line: parts of the way from 0 to 1. It shows on faces that were drawn before it, too, where it
    /// lies no farther behind them than that.
    std::vector<std::pair<double, double>> seenOf(const Place& from, const Place& to, uint64_t order = 0,
                                                  double behind = 0) const;
    /// What is seen of a convex polygon, in as many convex ones as it takes.
    struct Seen {
        std::vector<Polygon> polygons;
        bool isCovered = false; ///< in part, by faces of its own colour: it needn't be cut at those
    };
    using Thing = WmfCells::Thing;
    Seen seenOf(const Polygon& polygon, uint32_t colour, const Thing& thing = 0) const;
    bool hides(const Place& place, const Thing& thing = 0) const;

private:
    Seen cut(const Polygon& polygon, uint32_t colour, const Thing& thing) const;
    Seen cutHalves(const Polygon& polygon, uint32_t colour, const Thing& thing) const;
    Seen seenPixels(const Polygon& polygon, const Thing& thing) const;

    WmfCells m_cells;
};
