/*
 * Turns a view-projection matrix into six planes that sort out boxes beside the view, and
 * estimates how large boxes come out in pixels. Points are row vectors, so a clip coordinate is
 * the dot product of a matrix column with the point. Narrow and Covered get x and y back as half
 * the difference of opposite sides, in which the reach cancels out; after Narrow it no longer
 * does.
 */
#include "render/scene/ViewFrustum.h"

#include <algorithm>

#include "render/device/ADrawContext.h"

namespace VYR::Graphics {

ViewFrustum::ViewFrustum(const ADrawContext& context, double reach)
    : ViewFrustum(context.ExactViewProjection(), context.Viewport(), reach) {}

ViewFrustum::ViewFrustum(const Matrix4<double>& m, const SBox2& view, double reach) {
    const auto column = [&](int c) { return double4(m.m[0][c], m.m[1][c], m.m[2][c], m.m[3][c]); };
    const double4 x = column(0), y = column(1), z = column(2), w = column(3);
    mHalfWidth = (view.maxX - view.minX) / 2;
    mHalfHeight = (view.maxY - view.minY) / 2;
    // Half the viewport is one w in clip space: 800 pixels wide with a reach of 4 puts the limit
    // at 1.01 w.
    const double4 right = w * (1 + reach / std::max(mHalfWidth, 1.0)),
                  up = w * (1 + reach / std::max(mHalfHeight, 1.0));
    const Side sides[6] = {right + x, right - x, up + y, up - y, z, w - z};
    std::copy(std::begin(sides), std::end(sides), mSides);
    mDepth = w;
    mPixelsPerUnit = std::max(Length(double3(x.x, x.y, x.z)) * (view.maxX - view.minX) / 2,
                              Length(double3(y.x, y.y, y.z)) * (view.maxY - view.minY) / 2);
}

void ViewFrustum::Narrow(const SBox2& part, double reach) {
    const Side x = (mSides[0] - mSides[1]) * 0.5, y = (mSides[2] - mSides[3]) * 0.5;
    // Pixels count from the viewport's left and top: with a half-width of 400 and no reach, pixel
    // 200 is 200 / 400 - 1 = -0.5, so the left side becomes x + 0.5 w.
    mSides[0] = x - mDepth * ((part.minX - reach) / mHalfWidth - 1);
    mSides[1] = mDepth * ((part.maxX + reach) / mHalfWidth - 1) - x;
    mSides[2] = y - mDepth * (1 - (part.maxY + reach) / mHalfHeight);
    mSides[3] = mDepth * (1 - (part.minY - reach) / mHalfHeight) - y;
}

const UString* ViewFrustum::PictureKey() {
    static const UString* const key = Intern(L"ViewFrustum");
    return key;
}

const UString* ViewFrustum::AllAroundKey() {
    static const UString* const key = Intern(L"ViewFrustum.AllAround");
    return key;
}

ViewFrustum ViewFrustum::OfPicture(const ADrawContext& context, const SBox3& box) {
    const auto* of = context.PointerAttachment<const ViewFrustum>(PictureKey());
    return of && of->Meets(box) ? *of : ViewFrustum(context);
}

// With this floor a box at the eye comes to at most 8 times mPixelsPerUnit if w grows by one per
// unit. Parallel views have no slope in w, so it is 0 there.
double ViewFrustum::Nearest(double size) const { return size * Length(double3(mDepth.x, mDepth.y, mDepth.z)) / 8; }

double ViewFrustum::PixelSize(const SBox3& box) const {
    const double3 centre = (box.mMin + box.mMax) * 0.5;
    const double w = Dot(mDepth, double4(centre, 1)), size = Length(box.mMax - box.mMin), least = Nearest(size);
    return w < least && !Meets(box) ? 0 : size * mPixelsPerUnit / std::max(w, least);
}

double ViewFrustum::MostPixels(const SBox3& box, double size) const {
    double nearest = mDepth.w;
    for (int axis = 0; axis < 3; ++axis)
        nearest += std::min(mDepth[axis] * box.mMin[axis], mDepth[axis] * box.mMax[axis]);
    return size * mPixelsPerUnit / std::max(nearest, Nearest(size));
}

SBox2 ViewFrustum::Covered(const SBox3& box, double reach) const {
    const double3 half = (box.mMax - box.mMin) * 0.5;
    const double4 centre((box.mMin + box.mMax) * 0.5, 1);
    struct Range {
        double least, most;
    };
    const auto rangeOf = [&](const double4& row) {
        const double middle = Dot(row, centre);
        const double away = std::abs(row.x) * half.x + std::abs(row.y) * half.y + std::abs(row.z) * half.z;
        return Range{middle - away, middle + away};
    };
    const Range w = rangeOf(mDepth);
    if (!(w.least > 0)) // it reaches behind the eye
        return {-1e30f, -1e30f, 1e30f, 1e30f};
    // A low end below zero and a high end above it are divided by the smallest w, others by the
    // largest: x from -2 to 6 with w from 2 to 4 gives -1 and 3, times size. Zero is the view's
    // middle, and y runs up.
    const auto covered = [&](const Side& low, const Side& high, double size) {
        const Range at = rangeOf((low - high) * 0.5);
        return Range{at.least / (at.least < 0 ? w.least : w.most) * size - reach,
                     at.most / (at.most > 0 ? w.least : w.most) * size + reach};
    };
    const Range x = covered(mSides[0], mSides[1], mHalfWidth), y = covered(mSides[2], mSides[3], mHalfHeight);
    return {static_cast<float>(x.least), static_cast<float>(y.least), static_cast<float>(x.most),
            static_cast<float>(y.most)};
}

} // namespace VYR::Graphics
