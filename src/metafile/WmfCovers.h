#pragma once

#include "metafile/WmfFaces.h"
#include "metafile/WmfLayers.h"
#include "metafile/WmfVeils.h"

#include <array>
#include <vector>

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
    double heightOfHidden = WmfLayers::kHidden; ///< of edges that these hide
};
