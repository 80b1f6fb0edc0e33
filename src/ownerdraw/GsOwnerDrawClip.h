#pragma once

#include "host/ZxGePoint2d.h"
#include "host/ZxGePoint3d.h"
#include "older/KV_Shared_Image.h"

#include <functional>
#include <vector>

/// What clip boundaries leave of content that draws itself: its picture is cut, since there is no mesh. Made on the
/// main thread, then the draw thread's.
class GsOwnerDrawClip {
public:
    /// From the world to pixels, y down.
    using Projection = std::function<ZxGePoint2d(const ZxGePoint3d&)>;
    struct Box {
        double left, top, right, bottom;
    };

    /// A closed polygon in the world. Nothing is seen outside; inside when it is inverted.
    void add(const std::vector<ZxGePoint3d>& polygon, bool isInverted) { m_polygons.push_back({polygon, isInverted}); }
    bool isEmpty() const { return m_polygons.empty(); }

    /// The picture has its upper left corner at x, y. What is cut becomes transparent.
    void cut(KV_Shared_Image& picture, int x, int y, const Projection& toPixels) const;
    /// Whether anything is left in the box.
    bool leaves(const Box& box, const Projection& toPixels) const;

private:
    struct Polygon {
        std::vector<ZxGePoint3d> points;
        bool isInverted;
    };
    std::vector<Polygon> m_polygons;
};
