/*
 * Builds boxes by including points: an empty one has its least corner beyond its greatest, so the
 * first point replaces both. Transforming works the same way, with the eight corners as points.
 * Empty and whole boxes need care, as their infinities are ordinary numbers that arithmetic would
 * change.
 */
#include "render/geometry/SBox.h"

#include "render/geometry/Matrix4.h"

#include <algorithm>

namespace VYR::Objects {

SBox3::SBox3(const float* v) : mMin(v[0], v[1], v[2]), mMax(v[3], v[4], v[5]) {}

SBox3 SBox3::Whole() { return {{-mInfinity, -mInfinity, -mInfinity}, {mInfinity, mInfinity, mInfinity}}; }

bool SBox3::IsBounded() const {
    if (IsEmpty())
        return false;
    for (int i = 0; i < 3; ++i)
        if (!(mMin[i] > -mInfinity) || !(mMax[i] < mInfinity))
            return false;
    return true;
}

void SBox3::IncludeBox(const SBox3& box) {
    // An empty box's corners are infinities the wrong way round; as points they would stretch this
    // one over all space.
    if (box.IsEmpty())
        return;
    IncludePoint(box.mMin);
    IncludePoint(box.mMax);
}

void SBox3::IncludePoint(const double3& p) {
    mMin = {std::min(mMin.x, p.x), std::min(mMin.y, p.y), std::min(mMin.z, p.z)};
    mMax = {std::max(mMax.x, p.x), std::max(mMax.y, p.y), std::max(mMax.z, p.z)};
}

double3 SBox3::operator[](int corner) const {
    return {corner & 1 ? mMax.x : mMin.x, corner & 2 ? mMax.y : mMin.y, corner & 4 ? mMax.z : mMin.z};
}

template <class T>
void SBox3::TransformAndRebox(const Matrix4<T>& matrix) {
    if (!IsBounded())
        return;
    Matrix4<double> exact(matrix);
    SBox3 result;
    for (int corner = 0; corner < 8; ++corner)
        result.IncludePoint(exact.TransformPoint((*this)[corner]));
    *this = result;
}
template void SBox3::TransformAndRebox(const Matrix4<float>&);
template void SBox3::TransformAndRebox(const Matrix4<double>&);

} // namespace VYR::Objects
