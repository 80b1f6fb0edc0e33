// Ways between the space of an item's points and the pixels of the view that it is styled for.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "render/device/ADrawContext.h"
#include "render/device/Sys.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleFragment.h"
#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

/// Pixels of the view, seen from the space in which an item's points lie. Scaled and mirrored inserts have their own.
class PixelSpace {
public:
    PixelSpace(const StyleGraphContext& context, const SharedMatrix* own) {
        Matrix4<double> eye;
        if (context.Context)
            eye = context.Context->ExactViewMatrix();
        if (Matrix4<double> node; context.State && context.State->FullMatrix(node))
            eye = node * eye;
        if (own)
            eye = Matrix4<double>(static_cast<const ADevMatrix&>(*own)) * eye;
        if (context.Context && context.Context->ExactProjectionMatrix().m[2][3] != 0) {
            mEye = eye.Inverse().TransformPoint({});
            const SBox2 view = context.Context->Viewport();
            mAngle = 2 / ((view.maxX - view.minX) * std::abs(context.Context->ExactProjectionMatrix().m[0][0]));
        } else {
            std::fill_n(eye.m[3], 3, 0); // things look alike wherever they stand, also to the last bit
        }
        const double pixel = Sys::StyleEngine()->PixelSize();
        for (int r = 0; r < 3; ++r) {
            for (double& value : eye.m[r])
                value /= pixel;
            eye.m[r][2] = -eye.m[r][2]; // cameras look along their third axis
        }
        mToPixels = eye;
        mBack = eye.Inverse();
    }
    /// A way in pixels to the right, up and towards the eye.
    double3 Step(double right, double up, double near) const { return mBack.TransformVector({right, up, near}); }
    /// Brings things that many pixels nearer to the eye, where they are seen at the same place.
    Matrix4<double> Nearer(double pixels) const {
        Matrix4<double> matrix;
        // Towards the eye, so that nothing passes it: it would be seen on the other side.
        const double part = mEye ? std::clamp(pixels * mAngle, -0.5, 0.5) : 0;
        const double3 way = mEye ? *mEye * part : Step(0, 0, pixels);
        for (int axis = 0; axis < 3; ++axis) {
            matrix.m[axis][axis] = 1 - part;
            matrix.m[3][axis] = way[axis];
        }
        return matrix;
    }
    double3 Pixels(const double3& way) const { return mToPixels.TransformVector(way); }
    double Length(const double3& way) const { return VYR::Objects::Length(Pixels(way)); }
    /// How long a piece of a thin line must be there, in pixels, to light one wherever it lies. Lines light one in each
    /// column or row, the sooner the nearer they pass by its middle.
    double DotLength(const double3& way) const {
        const double3 seen = Pixels(way);
        const double longer = std::max(std::abs(seen.x), std::abs(seen.y));
        if (!(longer > 0))
            return 1;
        const double slope = std::min(std::abs(seen.x), std::abs(seen.y)) / longer;
        return std::hypot(1, slope) * (1 + std::min(slope / (1 - slope), (1 - slope) / (1 + slope)));
    }

private:
    Matrix4<double> mToPixels, mBack;
    std::optional<double3> mEye; ///< of a perspective view
    double mAngle = 0;           ///< of a pixel there
};

/// From the space in which an item's points lie.
inline Matrix4<double> ToWorld(const StyleGraphContext& context, const SharedMatrix* own) {
    Matrix4<double> world;
    if (!context.State || !context.State->FullMatrix(world))
        world = Matrix4<double>();
    return own ? Matrix4<double>(static_cast<const ADevMatrix&>(*own)) * world : world;
}
inline Matrix4<double> ToClip(const StyleGraphContext& context, const SharedMatrix* own) {
    const Matrix4<double> world = ToWorld(context, own);
    return context.Context ? world * context.Context->ExactViewProjection() : world;
}

/// The smallest that anybody sees of the node's lines, in the space of its first item; 0: everything.
double GrainSeen(const StyleGraphContext&);

} // namespace VYR::Graphics
