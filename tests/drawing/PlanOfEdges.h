/*
 * Works out where the edges of simple upright bodies fall in a parallel view, and which of them
 * are hidden. The rings from loops() serve twice: draw() builds a shell from them, and planOfEdges
 * samples their bottom, top and upright edges. For each sample it asks holds() of the bodies, step
 * by step towards the eye, whether something lies in the way. The outer ring must come first and
 * run counterclockwise, as the facing of the shell and the outward directions are both derived
 * from that.
 */
#pragma once

#include "host/ZxGsView.h"
#include "support/ScriptedEntity.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

/// An upright body: a cylinder, or a block that may have a round hole. Its edges can be reckoned.
struct Body {
    // More exactly the middle of the bottom face: the body reaches from here up by height.
    ZxGePoint3d foot;     ///< its middle
    double length, width; ///< a cylinder has no width, and its diameter as length
    // The hole is given by its radius, unlike the cylinder, whose length is a diameter; 0 means no
    // hole.
    double height, hole = 0;

    auto draw() const {
        std::vector<ZxGePoint3d> points;
        std::vector<int32_t> sides, lids[2];
        for (const auto& loop : loops()) {
            const int first = int(points.size()), count = int(loop.size());
            const bool isHole = first > 0;
            for (const double z : {0.0, height})
                for (const ZxGePoint3d& p : loop)
                    points.push_back(p + ZxGeVector3d(0, 0, z));
            // The bottom lid runs backwards to face down, the top lid forwards; a hole's ring
            // turns the other way and has a negative count. A plain block gets 4, 3, 2, 1, 0 and
            // 4, 4, 5, 6, 7.
            for (const int lid : {0, 1}) {
                lids[lid].push_back(isHole ? -count : count);
                for (int i = 0; i < count; ++i)
                    lids[lid].push_back(first + lid * count + (bool(lid) != isHole ? i : count - 1 - i));
            }
            for (int i = 0; i < count; ++i) {
                const int here = first + i, next = first + (i + 1) % count;
                const int from = isHole ? next : here, to = isHole ? here : next;
                sides.insert(sides.end(), {4, from, to, to + count, from + count});
            }
        }
        for (const auto& lid : lids)
            sides.insert(sides.end(), lid.begin(), lid.end());
        return script::shell(points, sides);
    }
    /// More than a little below the surface.
    bool holds(const ZxGePoint3d& place) const {
        // Keeps a body from hiding the edges on its own surface: a block of length 10 holds only
        // what is less than 4.8 from its middle in x.
        constexpr double kDeep = 0.2;
        const ZxGeVector3d p = place - foot;
        const double out = std::hypot(p.x, p.y);
        const bool isWithin = width == 0 ? out < length / 2 - kDeep
                                         : std::abs(p.x) < length / 2 - kDeep && std::abs(p.y) < width / 2 - kDeep;
        return isWithin && (hole == 0 || out > hole + kDeep) && p.z > kDeep && p.z < height - kDeep;
    }
    /// The border of its foot, and that of the hole.
    std::vector<std::vector<ZxGePoint3d>> loops() const {
        const auto circle = [&](double radius) {
            constexpr int kSides = 48;
            std::vector<ZxGePoint3d> points;
            for (int i = 0; i < kSides; ++i) {
                const double angle = 2 * std::numbers::pi * i / kSides;
                points.push_back(foot + ZxGeVector3d(radius * std::cos(angle), radius * std::sin(angle), 0));
            }
            return points;
        };
        const double x = length / 2, y = width / 2;
        std::vector<std::vector<ZxGePoint3d>> all{circle(x)};
        if (width > 0)
            all[0] = {foot + ZxGeVector3d(-x, -y, 0), foot + ZxGeVector3d(x, -y, 0), foot + ZxGeVector3d(x, y, 0),
                      foot + ZxGeVector3d(-x, y, 0)};
        if (hole > 0)
            all.push_back(circle(hole));
        return all;
    }
};

/// A place on an edge, in pixels from the lower left corner. Round sides have no edge, but may have an outline.
struct EdgePlace {
    double x, y;
    bool isHidden, isOutline, isRound;
};

/// Less than a pixel apart, for parallel views.
inline std::vector<EdgePlace> planOfEdges(const std::vector<Body>& bodies, const ZxGsView& view) {
    const ZxGeVector3d toEye = (view.position() - view.target()).normal();
    const ZxGeMatrix3d toWindow = view.worldToDeviceMatrix();
    // A side seen exactly edge-on counts as turned away, so rounding cannot tip it either way.
    const auto isTurnedToEye = [&](const ZxGeVector3d& out) { return out.dotProduct(toEye) > 1e-6; };
    std::vector<EdgePlace> plan;
    const auto add = [&](const ZxGePoint3d& from, const ZxGePoint3d& to, bool isOutline, bool isRound) {
        // One step more than fits keeps the spacing below 0.7: a length of 10 gives 15 steps and
        // 16 places.
        const int count = int(from.distanceTo(to) / 0.7) + 1;
        for (int i = 0; i <= count; ++i) {
            const ZxGePoint3d p = from + (to - from) * (double(i) / count), seen = toWindow * p;
            bool isHidden = false;
            // Looks in steps of one unit, up to 149.5 away; whatever hides an edge has to be
            // nearer than that.
            for (double way = 0.5; way < 150 && !isHidden; ++way)
                isHidden = std::ranges::any_of(bodies, [&](const Body& b) { return b.holds(p + toEye * way); });
            plan.push_back({seen.x, seen.y, isHidden, isOutline, isRound});
        }
    };
    for (const Body& body : bodies) {
        double side = 1; // on which the body's outside is
        for (const auto& loop : body.loops()) {
            const ZxGeVector3d up(0, 0, body.height);
            const size_t count = loop.size();
            // The ring's direction crossed with up points away from a counterclockwise ring. For a
            // hole, side is -1, which turns it towards the axis, again out of the material.
            const auto outOf = [&](size_t i) {
                return (loop[(i + 1) % count] - loop[i]).crossProduct({0, 0, side}).normal();
            };
            for (size_t i = 0; i < count; ++i) {
                const ZxGePoint3d &here = loop[i], &next = loop[(i + 1) % count];
                const bool isTurned = isTurnedToEye(outOf(i)), isRound = count > 4;
                const bool isOutline = isTurned != isTurnedToEye(outOf((i + count - 1) % count));
                add(here, next, isTurned != isTurnedToEye({0, 0, -1}), false);
                add(here + up, next + up, isTurned != isTurnedToEye({0, 0, 1}), false);
                // A round side has an upright line only where it turns from the eye; a block has
                // all four.
                if (!isRound || isOutline)
                    add(here, here + up, isOutline, isRound);
            }
            side = -1; // holes
        }
    }
    return plan;
}
