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
    /// Most boundaries are rectangles in a plan: what they leave of the window, in whole pixels. Null for others.
    static std::optional<SBox2> RectangleOf(const std::vector<Graphics::PenBorder>& borders, const View& view);
    /// Programs find all pixels that other boundaries leave in a plan: software OpenGL would take long to ask their
    /// sides. Answers their place, as kBorders of the program. Null for other views.
    std::optional<float4> BindMask(const std::vector<Graphics::PenBorder>& borders, const View& view);
    /// Whether pens that reach so many pixels don't reach the boundary from the lines in a box of the mesh.
    static bool AreFarWithin(const Graphics::PenBorder& border, SBox3 lines, double reach, const View& view);

    /// From where places in a boundary's plane count: near the middle of the view, where single precision tells them
    /// apart at any zoom. The matrix leads from the plane to clip space.
    static double2 OriginOf(const Graphics::PolygonClip& boundary, const Matrix4<double>& toClip);
    /// Programs find the boundary at that place.
    void Bind(GLuint place, Graphics::PolygonClip& boundary, const double2& origin);

private:
    // What programs have read.
    struct Known {
        std::vector<AutoPtr<Graphics::PolygonClip>> boundaries;
        Matrix4<double> seen; ///< from where they count, or how they are seen
        SBox2 window;
        float4 mask = {};
        GLuint buffer = 0, texture = 0;
    };
    template <typename Make>
    const Known& Bind(GLuint place, Known wanted, const Make& make);
    static std::vector<std::uint32_t> Masked(Known& known, const View& view);

    std::vector<Known> mKnown; ///< the last ones
    std::size_t mNext = 0;
    GLuint mBound[Graphics::PolygonClip::kMostBorders] = {};
};

} // namespace VYR::Devices
