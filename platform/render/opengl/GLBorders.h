// Boundaries that cut heavy lines, as their programs read them. Internal to the library; draw thread.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/meshes/PenBorder.h"

#include <epoxy/gl.h>

#include <optional>
#include <vector>

namespace VYR::Devices {

class GLBorders {
public:
    struct View {
        const Matrix4<double>& toClip; ///< from the world
        SBox2 window;
        bool isParallel;
    };
    /// Most boundaries are rectangles in a plan: what is seen of them in whole pixels. Null for others.
    static std::optional<SBox2> RectangleOf(const Graphics::PolygonClip& boundary, const View& view);
    /// Whether pens that reach so many pixels don't reach the boundary from the lines in a box of the mesh.
    static bool AreFarWithin(const Graphics::PenBorder& border, SBox3 lines, double reach, const View& view);

    /// From where places in a boundary's plane count: near the middle of the view, where single precision tells them
    /// apart at any zoom. The matrix leads from the plane to clip space.
    static double2 OriginOf(const Graphics::PolygonClip& boundary, const Matrix4<double>& toClip);
    /// Programs find the boundary at that place.
    void Bind(GLuint place, Graphics::PolygonClip& boundary, const double2& origin);

private:
    struct Known {
        AutoPtr<Graphics::PolygonClip> boundary;
        double2 origin;
        GLuint buffer;
    };
    std::vector<Known> mKnown; ///< the last ones
    std::size_t mNext = 0;
    GLuint mBound[Graphics::PolygonClip::kMostBorders] = {};
};

} // namespace VYR::Devices
