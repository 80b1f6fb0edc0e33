#include "render/device/BodySteps.h"

#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <utility>

namespace VYR::Devices {

namespace {

// So many of each size are asked at most, the latest first: where more lie in each other nobody can tell their faces
// apart.
constexpr int kMostAsked = 400;
// Smaller bodies in more cubes than these aren't looked up there.
constexpr double kMostCubes = 27;
// Another step costs the device time: up to this one a body that can do with less keeps that of the last one.
constexpr int kMostKept = 2;

} // namespace

BodySteps::BodySteps() : mFirst(4096, -1) {}

void BodySteps::Clear() {
    if (mBodies.empty())
        return;
    std::ranges::fill(mFirst, -1);
    mBodies.clear();
    mLinks.clear();
    mSizes.clear();
    mLast = 0;
}

BodySteps::Size& BodySteps::SizeOf(double length) {
    const int number = std::ilogb(length) >> 1;
    const auto known = std::ranges::find(mSizes, number, &Size::number);
    return known != mSizes.end() ? *known : mSizes.emplace_back(Size{number, std::ldexp(1.0, 2 * number + 2)});
}

BodySteps::Cubes BodySteps::CubesOf(const Size& size, const double3& low, const double3& high) {
    constexpr double kFarthest = 1e15;
    Cubes cubes{.count = 1};
    for (int axis = 0; axis < 3; ++axis) {
        cubes.from[axis] = std::floor(low[axis] / size.cube);
        cubes.to[axis] = std::floor(high[axis] / size.cube);
        const bool isNear = cubes.from[axis] > -kFarthest && cubes.to[axis] < kFarthest;
        cubes.count *= isNear ? cubes.to[axis] - cubes.from[axis] + 1 : std::numeric_limits<double>::infinity();
    }
    return cubes;
}

template <typename F>
void BodySteps::ForEach(const Size& size, const Cubes& cubes, F cube) {
    const auto number = [](double at) { return static_cast<std::uint64_t>(static_cast<std::int64_t>(at)); };
    for (double z = cubes.from.z; z <= cubes.to.z; ++z)
        for (double y = cubes.from.y; y <= cubes.to.y; ++y)
            for (double x = cubes.from.x; x <= cubes.to.x; ++x) {
                std::uint64_t key = number(size.number);
                for (const double at : {x, y, z})
                    key = ((key ^ key >> 32) + number(at)) * 0x9E3779B97F4A7C15;
                cube(key);
            }
}

int BodySteps::Find(const SimpleMesh& mesh, const Matrix4<double>& world, bool isOpened) {
    const float* const box = mesh.ModelBox();
    const double3 middle = world.TransformPoint(
        double3((double(box[0]) + box[3]) / 2, (double(box[1]) + box[4]) / 2, (double(box[2]) + box[5]) / 2));
    double3 half;
    for (int axis = 0; axis < 3; ++axis)
        for (int row = 0; row < 3; ++row)
            half[axis] += std::abs(world.m[row][axis]) * (double(box[row + 3]) - box[row]) / 2;
    const double length = 2 * std::max({half.x, half.y, half.z});
    if (!(length > 0 && length < 1e30))
        return 0;
    const double gap = 1e-5 * length;
    // Level surfaces lie on others with their broad sides. Tiles of the ground have nothing but rims where they touch.
    if (IsLevel(mesh))
        for (int axis = 0; axis < 3; ++axis)
            if (half[axis] > length / 4)
                half[axis] -= 2 * gap;
    const double3 low = middle - half, high = middle + half;

    // Bodies that reach into each other may have faces in common when they end in the same place or when one lies in
    // the other. Those that only touch have none that look the same way, but one whose inner sides show may have them
    // anywhere.
    unsigned used = 0, likely = 0; // steps of all of these, and of those that reach into it
    int asked = 0, same = -1;
    const auto ask = [&](const Body& other) {
        ++asked;
        const bool mayTouch = isOpened || other.isOpened;
        bool reachesIn = true, isSideShared = false, isWithin = true, isAround = true;
        for (int axis = 0; axis < 3; ++axis) {
            const double common = std::min(high[axis], other.high[axis]) - std::max(low[axis], other.low[axis]);
            if (!(common > (mayTouch ? -gap : gap)))
                return asked < kMostAsked;
            const double before = low[axis] - other.low[axis], after = other.high[axis] - high[axis];
            reachesIn = reachesIn && common > gap;
            isSideShared = isSideShared || std::abs(before) < gap || std::abs(after) < gap;
            isWithin = isWithin && before >= 0 && after >= 0;
            isAround = isAround && before <= 0 && after <= 0;
        }
        const bool isLikely = reachesIn && (isSideShared || isWithin || isAround);
        if (isLikely || mayTouch) {
            used |= 1u << other.step;
            likely |= isLikely ? 1u << other.step : 0;
            if (other.vertices == mesh.VertexBuffer() && other.low == low && other.high == high)
                same = other.step;
        }
        return asked < kMostAsked && same < 0;
    };
    const double reach = isOpened ? gap : 0;
    const double3 around(reach, reach, reach);
    std::array<int, 64> others; // the latest bodies of sizes that are much smaller
    std::size_t otherCount = 0;
    for (const Size& size : mSizes) {
        const Cubes cubes = CubesOf(size, low - around, high + around);
        if (!(cubes.count <= kMostCubes)) {
            if (otherCount < others.size())
                others[otherCount++] = size.latest;
            continue;
        }
        asked = 0;
        ForEach(size, cubes, [&](std::uint64_t cube) {
            for (int link = First(cube); link >= 0;) {
                const Link& known = mLinks[static_cast<std::size_t>(link)];
                const bool goesOn = known.cube != cube || ask(mBodies[static_cast<std::size_t>(known.body)]);
                link = goesOn ? known.next : -1;
            }
        });
        if (same >= 0)
            return same;
    }
    asked = 0;
    for (std::size_t i = 0; i < otherCount; ++i)
        for (int body = others[i]; body >= 0 && ask(mBodies[static_cast<std::size_t>(body)]);)
            body = mBodies[static_cast<std::size_t>(body)].before;
    if (same >= 0)
        return same;
    // Before all others, or where nobody is when there's no room left, or at least none that reaches into it.
    int step = std::bit_width(used);
    if (step > kMost)
        step = std::min(std::countr_one(std::countr_one(used) > kMost ? likely : used), kMost);
    else if (step < mLast && mLast <= kMostKept)
        step = mLast;
    mLast = step;

    const int body = static_cast<int>(mBodies.size());
    Size& size = SizeOf(length);
    mBodies.push_back({low, high, mesh.VertexBuffer(), isOpened, step, std::exchange(size.latest, body)});
    if (const Cubes cubes = CubesOf(size, low - around, high + around); cubes.count <= kMostCubes)
        ForEach(size, cubes, [&](std::uint64_t cube) {
            mLinks.push_back({cube, body, -1});
            Enter(mLinks.size() - 1);
        });
    if (mLinks.size() > mFirst.size()) {
        mFirst.assign(mFirst.size() * 4, -1);
        for (std::size_t link = 0; link < mLinks.size(); ++link)
            Enter(link);
    }
    return step;
}

} // namespace VYR::Devices
