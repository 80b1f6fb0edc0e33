#pragma once

#include "metafile/WmfLayers.h"
#include "metafile/WmfShapes.h"

#include <array>
#include <cstdint>
#include <vector>

/// The sides of see-through bodies and areas. Each is painted at the height of its highest point, or, where the view is
/// no plan, over all that is level, the nearest one last. What lies over it comes later, and what lies under it before:
/// where sides slope, heights alone don't tell which does. Draw thread.
class WmfVeils {
public:
    using Place = wmfShapes::Place;

    /// Another thing begins, an area or a body, whose far side and near side are painted one after the other.
    void begin(bool isArea) { m_sides.resize(m_sides.size() + 2, {.isArea = isArea}); }
    void add(const std::array<Place, 3>& corners, bool isFar);
    /// After the last one, before the first question.
    void finish(const WmfHeights& heights);
    bool empty() const { return m_faces.empty() && !m_areTooMany; }
    bool areInPlan() const { return m_areInPlan; }
    /// Of a side whose nearest corner has that depth.
    double heightOf(double nearest) const;
    double below(double height) const;

    /// The heights between which something is painted after what it lies over and before what it lies under.
    struct Room {
        double over = -HUGE_VAL, under = HUGE_VAL;
        Room with(const Room& other) const { return {std::max(over, other.over), std::min(under, other.under)}; }
    };
    struct Part {
        double end; ///< of the way from 0 to 1; it starts where the one before ends
        Room room;
    };
    /// Of a line with a pen that reaches so far. A level one needn't know of what its own height tells. None where
    /// there are too many sides to ask each. They hold until the next question.
    const std::vector<Part>& along(const Place& from, const Place& to, bool isLevel, double reach) const;

private:
    /// On the page, and in depth.
    struct Reach {
        float left, top, right, bottom;
        float nearest = 0;  ///< nothing before that has to know
        float farthest = 0; ///< nor does what is level, behind that
    };
    struct Face {
        Reach reach;
        uint32_t side;
        wmfShapes::Sides behind;
    };
    struct Side {
        double nearest = HUGE_VAL, farthest = -HUGE_VAL, height = 0;
        bool isArea = false, isSlope = false;
        mutable uint32_t asked = 0; ///< the last question that it was looked at for
    };
    struct Limit {
        double at, height;
        bool isOver, starts;
    };
    struct Line;
    static constexpr size_t kFew = 8;

    void build(size_t branch, size_t first, size_t count);
    /// Calls f(face) for those near the line, until it answers false.
    template <typename F>
    bool visit(size_t branch, size_t first, size_t count, const Line& line, const F& f) const;

    std::vector<Side> m_sides;
    std::vector<Face> m_faces;                   ///< neighbours stand together
    std::vector<std::array<Place, 3>> m_corners; ///< of each, until the last one is there
    std::vector<Reach> m_branches;               ///< all, both halves, their halves
    bool m_areTooMany = false, m_areInPlan = true;
    WmfHeights m_heights; ///< of a plan
    mutable uint32_t m_question = 0;
    mutable std::vector<Limit> m_limits; ///< of the last question, as are these
    mutable std::vector<Part> m_parts;
};
