#include "render/device/BodySteps.h"

#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace VYR::Devices {

namespace {

// So many are asked at most, the latest first: where more lie in each other nobody can tell their faces apart.
constexpr int kMostAsked = 400;
// Another step costs the device time: up to this one a body that can do with less keeps that of the last one.
constexpr int kMostKept = 2;

double LengthOf(const double3& low, const double3& high) {
    return std::max({high.x - low.x, high.y - low.y, high.z - low.z});
}

} // namespace

BodySteps::BodySteps() { mFirst.fill(-1); }

void BodySteps::Clear() {
    if (mBodies.empty())
        return;
    std::vector<double> lengths;
    for (std::size_t i = 0; i < mBodies.size(); i += mBodies.size() / 64 + 1)
        lengths.push_back(LengthOf(mBodies[i].low, mBodies[i].high));
    const auto most = lengths.begin() + static_cast<std::ptrdiff_t>(lengths.size() * 3 / 4);
    std::nth_element(lengths.begin(), most, lengths.end());
    mEdge = *most;
    mBodies.clear();
    mLinks.clear();
    mLarge.clear();
    mFirst.fill(-1);
    mLast = 0;
}

int BodySteps::Find(const SimpleMesh& mesh, const Matrix4<double>& world, bool isOpened) {
    const float* const box = mesh.ModelBox();
    const double3 middle = world.TransformPoint(
        double3((double(box[0]) + box[3]) / 2, (double(box[1]) + box[4]) / 2, (double(box[2]) + box[5]) / 2));
    double3 half;
    for (int axis = 0; axis < 3; ++axis)
        for (int row = 0; row < 3; ++row)
            half[axis] += std::abs(world.m[row][axis]) * (double(box[row + 3]) - box[row]) / 2;
    const double3 low = middle - half, high = middle + half;
    const double length = LengthOf(low, high);
    if (!(length > 0 && length < 1e30))
        return 0;
    if (mEdge == 0)
        mEdge = length;

    // Bodies that only touch have no faces in common that look the same way, but one that is cut open or seen through
    // shows its lower side on the floor. Those that reach into each other may have some when they end in the same place
    // or when one lies in the other.
    const double gap = 1e-5 * length;
    unsigned used = 0;
    int asked = 0, same = -1;
    const auto ask = [&](const Body& other) {
        const double least = isOpened || other.isOpened ? -gap : gap;
        bool doMeet = true, isSideShared = false, isWithin = true, isAround = true;
        for (int axis = 0; axis < 3; ++axis) {
            const double before = low[axis] - other.low[axis], after = other.high[axis] - high[axis];
            const double common = std::min(high[axis], other.high[axis]) - std::max(low[axis], other.low[axis]);
            doMeet = doMeet && common > least;
            isSideShared = isSideShared || common < gap || std::abs(before) < gap || std::abs(after) < gap;
            isWithin = isWithin && before >= 0 && after >= 0;
            isAround = isAround && before <= 0 && after <= 0;
        }
        if (doMeet && (isSideShared || isWithin || isAround)) {
            used |= 1u << other.step;
            if (other.vertices == mesh.VertexBuffer() && other.low == low && other.high == high)
                same = other.step;
        }
        return ++asked < kMostAsked && same < 0;
    };
    const double reach = isOpened ? gap : 0;
    double3 from, to;
    double count = 1;
    for (int axis = 0; axis < 3; ++axis) {
        from[axis] = std::floor((low[axis] - reach) / mEdge);
        to[axis] = std::floor((high[axis] + reach) / mEdge);
        count *= to[axis] - from[axis] + 1;
    }
    std::array<int, 27> cubes;
    std::size_t cubeCount = 0;
    // So far from the origin cubes have no numbers of their own.
    constexpr double kFarthest = 1e15;
    const bool isNear = std::min({from.x, from.y, from.z}) > -kFarthest && std::max({to.x, to.y, to.z}) < kFarthest;
    const bool isLarge = !isNear || !(count <= double(cubes.size()));
    if (isLarge) {
        for (std::size_t i = mBodies.size(); i > 0 && ask(mBodies[i - 1]); --i) {
        }
    } else {
        const auto number = [](double at) { return static_cast<std::uint64_t>(static_cast<std::int64_t>(at)); };
        for (double z = from.z; z <= to.z; ++z)
            for (double y = from.y; y <= to.y; ++y)
                for (double x = from.x; x <= to.x; ++x)
                    cubes[cubeCount++] = static_cast<int>(
                        ((number(x) * 73856093) ^ (number(y) * 19349663) ^ (number(z) * 83492791)) % kCubes);
        for (std::size_t i = 0; i < cubeCount; ++i)
            for (int link = mFirst[static_cast<std::size_t>(cubes[i])]; link >= 0;) {
                const Link& known = mLinks[static_cast<std::size_t>(link)];
                link = ask(mBodies[static_cast<std::size_t>(known.body)]) ? known.next : -1;
            }
        for (std::size_t i = mLarge.size(); i > 0 && ask(mBodies[static_cast<std::size_t>(mLarge[i - 1])]); --i) {
        }
    }
    if (same >= 0)
        return same;
    // Before all others, or where nobody is when there's no room left.
    int step = std::bit_width(used);
    if (step > kMost)
        step = std::min(std::countr_one(used), kMost);
    else if (step < mLast && mLast <= kMostKept)
        step = mLast;
    mLast = step;

    const int body = static_cast<int>(mBodies.size());
    mBodies.push_back({low, high, mesh.VertexBuffer(), isOpened, step});
    if (isLarge)
        mLarge.push_back(body);
    for (std::size_t i = 0; i < cubeCount; ++i) {
        int& first = mFirst[static_cast<std::size_t>(cubes[i])];
        mLinks.push_back({body, first});
        first = static_cast<int>(mLinks.size()) - 1;
    }
    return step;
}

} // namespace VYR::Devices
