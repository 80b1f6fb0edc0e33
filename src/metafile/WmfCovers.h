#pragma once

#include "metafile/WmfFaces.h"
#include "metafile/WmfLayers.h"
#include "metafile/WmfVeils.h"

#include <array>
#include <vector>

/// Outlines of bodies. Where equal bodies stand in a row theirs lie on each other, and only the nearest is seen.
class WmfOutlines {
public:
    using Place = wmfShapes::Place;

    /// Of one that nothing shines through; the body's number.
    void add(const Place& from, const Place& to, int penWidth, uint32_t body) {
        m_outlines.push_back({wayOf(from, to, penWidth), from.z, to.z, body});
    }
    /// After the last one, before the first question.
    void sort();
    /// Whether that of another body lies before all of it. Only those that were added are hidden.
    bool hide(const Place& from, const Place& to, int penWidth) const;

private:
    using Way = std::array<double, 5>; ///< on the page, and how wide it is
    static Way wayOf(const Place& from, const Place& to, int penWidth);
    struct Outline {
        Way way;
        double first, last; ///< depths
        uint32_t body;
        auto operator<=>(const Outline&) const = default;
    };
    std::vector<Outline> m_outlines; ///< the nearest of each way first
};

/// What covers what on a page. Level things, as those of a plan, are painted from the lowest to the highest and in
/// their order, so that areas among them cover what lies below. All that slopes would need another order for each
/// place: it is cut instead. Draw thread.
struct WmfCovers {
    using Place = WmfFaces::Place;

    /// Of things that lie in one plane.
    struct Area {
        VYR::Objects::double3 normal; ///< in the world
        bool isPainted = false;
        struct Triangle {
            std::array<Place, 3> corners;
            uint64_t order;
            uint32_t colour;
            bool covers; ///< else it only tells what level means
        };
        std::vector<Triangle> triangles;
    };

    WmfCovers(double width, double height) : bodies(width, height), areas(width, height) {}
    /// After the last face, before the first question. Most areas are level: that says what level means, unless more
    /// lines run level as in a plan.
    void finish(std::vector<Area> flat, const VYR::Objects::Matrix4<double>& worldToPage);
    /// Directions of lines, of length 1 in the world; as many as it takes to learn how most of them run.
    std::vector<VYR::Objects::double3> ways;
    static constexpr size_t kEnoughWays = 1 << 16;

    WmfHeights heights;
    WmfFaces bodies;                            ///< cut all that is painted
    WmfFaces areas;                             ///< painted, and level: only what slopes is cut there
    WmfVeils veils;                             ///< cover nothing
    WmfOutlines outlines;                       ///< cover each other
    double heightOfHidden = WmfLayers::kHidden; ///< of edges that these hide
};
