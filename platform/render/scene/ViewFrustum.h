// The view of a pass as planes, and the size of boxes on the screen. Made once a pass.
#pragma once

#include <algorithm>

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"

namespace VYR::Graphics {

class ViewFrustum {
public:
    ViewFrustum() = default;
    /// Its sides lie so many pixels farther out than those of the view.
    explicit ViewFrustum(const ADrawContext&, double reach = 0);
    /// Of a picture that isn't drawn by the context's device.
    ViewFrustum(const Matrix4<double>& viewProjection, const SBox2& viewport, double reach = 0);
    /// The one that the box's size counts in. Maps of shadows are drawn as finely as the picture that they are for, and
    /// metafiles as their page is; what that doesn't show is as fine as the map.
    static ViewFrustum OfPicture(const ADrawContext&, const SBox3& box);
    static const UString* PictureKey();
    /// Of a walk for which what lies beside the view counts, too: rays come from everywhere.
    static const UString* AllAroundKey();

    /// Leaves out what lies so many pixels beside a part of the viewport. Only good for Meets from then on.
    void Narrow(const SBox2& part, double reach);

    /// False when the box lies wholly outside one of the view's sides.
    bool Meets(const SBox3& box) const {
        for (const Side& side : mSides) {
            // Only the corner farthest along the side's normal counts.
            const double reach = side.x * (side.x > 0 ? box.mMax.x : box.mMin.x) +
                                 side.y * (side.y > 0 ? box.mMax.y : box.mMin.y) +
                                 side.z * (side.z > 0 ? box.mMax.z : box.mMin.z) + side.w;
            if (reach < 0)
                return false;
        }
        return true;
    }
    /// Greatest extent of the box in pixels, about.
    double PixelSize(const SBox3& box) const;
    /// What something of that size has at most, wherever in the box it is.
    double MostPixels(const SBox3& box, double size) const;
    /// What the box covers at most, and as many pixels around it as a pen reaches. Without an origin of its own: good
    /// for comparing things in one view.
    SBox2 Covered(const SBox3& box, double reach) const;

private:
    /// One may stand within something, or it lies behind the eye: as if it were so far away, then.
    double Nearest(double size) const;

    using Side = double4;
    Side mSides[6];
    double4 mDepth;            ///< w of a point
    double mPixelsPerUnit = 0; ///< at w = 1
    double mHalfWidth = 0, mHalfHeight = 0;
};

/// How much longer a matrix makes what lies along its first axes, at most.
inline double ScaleOf(const Matrix4<double>& matrix, int axes = 3) {
    double scale = 0;
    for (int row = 0; row < axes; ++row)
        scale = std::max(scale, Length(double3(matrix.m[row][0], matrix.m[row][1], matrix.m[row][2])));
    return scale;
}

} // namespace VYR::Graphics
