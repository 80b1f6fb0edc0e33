#include "render/meshes/SeenPlanes.h"

#include "render/device/ADrawContext.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

namespace {

// In pixels: how far flat things lie before bodies. A line at the foot of a wall shows half a pixel of its width beyond
// it, where the wall would cover it.
constexpr double kBeforeBodies = 0.75;
// Of the whole depth, or of the distance from the eye.
constexpr double kSame = 1.0 / (1 << 23);
// What rounding to single precision makes of a coordinate.
constexpr double kRounded = 1.0 / (1 << 22);
// Differences of depth across a view that no depth buffer shows.
constexpr double kLevel = 1.0 / (1 << 26);

bool IsParallel(const ADrawContext& context) { return context.ExactProjectionMatrix().m[2][3] == 0; }

// Few normals have the same key.
double KeyOf(const double3& normal) { return Dot(normal, double3(0.8047, 0.5061, 0.3101)); }

} // namespace

SeenPlanes::SeenPlanes(const ADrawContext& context)
    : mToClip(context.ExactViewProjection()), mView(context.Viewport()) {
    const Matrix4<double>& projection = context.ExactProjectionMatrix();
    const double across = std::abs(projection.m[0][0]) * (double(mView.maxX) - mView.minX) / 2;
    const double depth = std::abs(IsParallel(context) ? projection.m[2][2] : projection.m[3][2]);
    if (across > 0)
        mLift = kBeforeBodies * depth / across;
    mSame = IsParallel(context) && depth > 0 ? kSame / depth : kSame;
    Matrix4<double> lifted = mToClip;
    lifted.m[3][2] -= mLift;
    mBack = lifted.Inverse();
}

bool SeenPlanes::IsFor(const ADrawContext& context) const {
    return mToClip == context.ExactViewProjection() && mView == context.Viewport();
}

int SeenPlanes::Find(const SimpleMesh& mesh, const Matrix4<double>& world) {
    const double4* plane = mesh.Plane();
    if (!plane)
        return -1;
    const float* box = mesh.ModelBox();
    const double3 low(box[0], box[1], box[2]), high(box[3], box[4], box[5]), middle = (low + high) * 0.5;
    const double3 normal(plane->x, plane->y, plane->z), place = middle - normal * (Dot(normal, middle) + plane->w);
    // Two ways in the plane, at right angles where it is level.
    const double3 along = std::abs(normal.x) < 0.7 ? Normalize(Cross(double3(1, 0, 0), normal))
                                                   : Normalize(Cross(double3(0, 1, 0), normal));
    const double3 across = world.TransformVector(Cross(along, normal)), other = world.TransformVector(along);
    double rounded = 0;
    for (int axis = 0; axis < 3; ++axis)
        rounded += std::abs(normal[axis]) * std::max(std::abs(low[axis]), std::abs(high[axis])) * kRounded;
    const double scale = Length(other);
    return Find(Normalize(Cross(across, other)), world.TransformPoint(place), scale * Length(high - low),
                scale * rounded);
}

int SeenPlanes::Find(const double3& normal, const double3& place, double size, double rounded) {
    if (!(Dot(normal, normal) > 0.5))
        return -1;
    const double away = std::abs(mToClip.Transform(double4(place, 1)).w);
    const double same = std::max(rounded, mSame * away);
    const double turn = std::clamp(same / std::max(size, 1e-300), 1e-9, 1e-4);
    Direction* known = nullptr;
    for (const double3& side : {normal, normal * -1.0}) {
        const double key = KeyOf(side);
        for (auto at = mDirections.lower_bound(key - turn); at != mDirections.end() && at->first <= key + turn; ++at) {
            Direction& direction = at->second;
            if (Length(direction.normal - side) > turn)
                continue;
            const double distance = Dot(direction.normal, place);
            const auto plane = direction.planes.lower_bound(distance - same);
            if (plane != direction.planes.end() && plane->first <= distance + same)
                return plane->second;
            known = &direction;
        }
    }
    if (!known)
        known = &mDirections.emplace(KeyOf(normal), Direction{normal, {}})->second;
    const double distance = Dot(known->normal, place);
    const int number = static_cast<int>(mPlanes.size());
    known->planes.emplace(distance, number);
    mPlanes.push_back(Seen(known->normal, distance));
    return number;
}

SeenPlanes::Plane SeenPlanes::Seen(const double3& normal, double distance) const {
    const double plane[4] = {normal.x, normal.y, normal.z, -distance};
    double seen[4] = {};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            seen[row] += mBack.m[row][column] * plane[column];
    const double width = double(mView.maxX) - mView.minX, height = double(mView.maxY) - mView.minY;
    double right = -2 * seen[0] / seen[2] / width, down = 2 * seen[1] / seen[2] / height;
    // Deeper within a pixel than the whole view: seen from its edge.
    if (!(std::abs(right) < 1 && std::abs(down) < 1))
        return {{}, false};
    const bool isLevel = mToClip.m[0][3] == 0 && mToClip.m[1][3] == 0 && mToClip.m[2][3] == 0 &&
                         std::abs(right) * width + std::abs(down) * height < kLevel;
    if (isLevel)
        right = down = 0;
    const double first = (seen[0] - seen[1] - seen[3]) / seen[2] - right * mView.minX - down * mView.minY;
    const double level = -seen[3] / seen[2];
    return {{static_cast<float>(right), static_cast<float>(down), static_cast<float>(isLevel ? level : first),
             isLevel ? 0.0f : 1.0f},
            true};
}

} // namespace VYR::Devices
