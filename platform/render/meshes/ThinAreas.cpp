/*
 * Measures how wide the separate areas of a mesh are and builds a second mesh whose vertices also
 * tell how their area's border can be moved outwards. EachArea hands the mesh's items, or the
 * whole mesh if it has none, to several threads; there Area::Read finds border and width before
 * the callback gets the area. LeastWidthOf keeps the smallest width, while GrowingAreas turns the
 * directions from Area::Each into a further vertex stream beside the first one. Callbacks run at
 * the same time on different areas, so what they share must bear that.
 */
#include "render/meshes/ThinAreas.h"

#include "render/device/Caches.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#include <tuple>

namespace VYR::Devices {

namespace {

// In pixels: half the width of a strip that is seen in one piece, and that of a dot which meets a pixel's middle
// wherever it lies.
constexpr double kHalfStrip = 0.5, kHalfDot = 0.71;
// Reached where a corner's angle is about 39 degrees; sharper ones would otherwise shoot out ever
// further.
constexpr double kSharpest = 3; // a corner moves no further than so many times as far as the sides do
constexpr std::size_t kAtOnce = 256;

// One area: its border is made of the sides that no two triangles share.
class Area {
public:
    // Replaces all that the object knew of the area before, so that one object serves many areas
    // and its vectors keep their memory. Width, OwnWidth, Least and Each are about the area read
    // last.
    void Read(const MeshReader& reader, std::uint32_t from, std::uint32_t to) {
        mCorners.clear();
        mSides.clear();
        mSize = 0;
        reader.Triangles(
            kTriangleList,
            [&](std::uint32_t, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
                for (const std::uint32_t vertex : {a, b, c})
                    mCorners.push_back({reader.Position(vertex), vertex, static_cast<std::uint32_t>(mCorners.size())});
                const auto end = mCorners.end();
                mSize +=
                    Length(Cross(double3(end[-2].place - end[-3].place), double3(end[-1].place - end[-3].place))) / 2;
                return true;
            },
            from, to);
        // Vertices at one place are one.
        const auto place = [](const Corner& corner) {
            return std::tie(corner.place.x, corner.place.y, corner.place.z);
        };
        // Sorting brings equal places together, so triangles that have vertices of their own at a
        // common corner still count as neighbours. Only exactly equal coordinates match. From here
        // on a point is an index into the sorted corners, while slot keeps the place in triangle
        // order.
        std::ranges::sort(mCorners, {}, place);
        mPoints.assign(mCorners.size(), 0);
        for (std::uint32_t i = 0, number = 0; i < mCorners.size(); ++i) {
            number = i > 0 && place(mCorners[i]) == place(mCorners[i - 1]) ? number : i;
            mPoints[mCorners[i].slot] = number;
        }
        for (std::uint32_t i = 0; i < mPoints.size(); ++i) {
            // Slots come in threes: for i = 5, first is 3, so the side runs from slot 5 to slot 3
            // and slot 4 is the third corner. Sides without length are left out.
            const std::uint32_t first = i / 3 * 3, a = mPoints[i], b = mPoints[first + (i + 1) % 3];
            if (a != b)
                mSides.push_back({std::min(a, b), std::max(a, b), mPoints[first + (i + 2) % 3]});
        }
        const auto ends = [](const Side& side) { return std::tie(side.a, side.b); };
        std::ranges::sort(mSides, {}, ends);
        std::size_t kept = 0;
        // Only sides that occur once stay; those of two or more triangles lie inside.
        for (std::size_t i = 0, next; i < mSides.size(); i = next) {
            for (next = i + 1; next < mSides.size() && ends(mSides[next]) == ends(mSides[i]);)
                ++next;
            if (next == i + 1)
                mSides[kept++] = mSides[i];
        }
        mSides.resize(kept);
        double half = 0; // of the way around it
        for (const Side& side : mSides)
            half += Length(At(side.b) - At(side.a)) / 2;
        // For a rectangle, half is width plus length and mSize their product: 1 by 2 gives 9 on
        // both sides, just no dot any more. A strip's width then solves w * (half - w) = mSize: 1
        // by 4 has half 5 and size 4, so (5 - 3) / 2 = 1. A square of side s gets 2 * s * s / (2 *
        // s) = s. Without a border the width is 0.
        mIsDot = half * half < 4.5 * mSize; // not twice as long as wide
        mWidth = !(half > 0) ? 0
                 : mIsDot    ? 2 * mSize / half
                             : (half - std::sqrt(std::max(half * half - 4 * mSize, 0.0))) / 2;
    }

    // Of a pixel that it is as wide as.
    double Width() const { return mWidth / (2 * Least()); }

    // Calls f(vertex, outwards): how far each corner of the border moves when the sides move by 1.
    template <class F>
    void Each(F f) {
        mWays.assign(mCorners.size(), {});
        for (const Side& side : mSides) {
            const double3 along = At(side.b) - At(side.a), in = At(side.third) - At(side.a);
            // The part of the third corner's offset that is square to the side, turned round: it
            // points away from the triangle. It is zero if the three corners lie in one line, and
            // such a side says nothing.
            const double3 out = along * (Dot(in, along) / Dot(along, along)) - in;
            const double length = Length(out);
            if (!(length > 0))
                continue;
            for (const std::uint32_t end : {side.a, side.b})
                mWays[end] = mWays[end] + out * (1 / length);
        }
        for (const Corner& corner : mCorners) {
            const double3 way = mWays[mPoints[corner.slot]];
            // The sum of two unit normals gets shorter the sharper the corner is, and 2 / length
            // makes up for it. At a right angle (1, 0) and (0, 1) give (1, 1), of length 1.41, and
            // the result is (1, 1): both sides move by 1. Points inside, or where the normals
            // cancel out, get no call.
            if (const double length = Length(way); length > 1e-6)
                f(corner.vertex, way * (std::min(2 / length, kSharpest) / length));
        }
    }
    double OwnWidth() const { return mWidth; }
    double Least() const { return mIsDot ? kHalfDot : kHalfStrip; }

private:
    struct Corner {
        float3 place;
        std::uint32_t vertex, slot;
    };
    struct Side {
        std::uint32_t a, b, third;
    };
    double3 At(std::uint32_t point) const { return double3(mCorners[point].place); }

    std::vector<Corner> mCorners;       // by their places
    std::vector<std::uint32_t> mPoints; // of each triangle's corners, the first one in that place
    std::vector<Side> mSides;
    std::vector<double3> mWays;
    double mSize = 0, mWidth = 0;
    bool mIsDot = false;
};

// Calls f(area) for each of them, on all cores.
template <class F>
bool EachArea(SimpleMesh& mesh, const F& f) {
    const std::vector<SimpleMesh::Item>& items = mesh.Items();
    const MeshReader whole(mesh.VertexBuffer(), mesh.IndexBuffer());
    if (!whole)
        return false;
    const std::size_t count = std::max<std::size_t>(items.size(), 1);
    // An area ends where the next item begins, so the items have to ascend by their first
    // primitive. The last one is open-ended.
    const auto first = [&](std::size_t area) { return area < items.size() ? items[area].first : area == 0 ? 0 : ~0u; };
    tbb::this_task_arena::isolate([&] { // nobody else's work meanwhile
        tbb::parallel_for(tbb::blocked_range<std::size_t>(0, count, kAtOnce), [&](const auto& range) {
            Area area;
            for (std::size_t i = range.begin(); i < range.end(); ++i) {
                area.Read(whole, first(i), first(i + 1));
                f(area);
            }
        });
    });
    return true;
}

} // namespace

// Zero if the mesh has neither a plane nor a mean normal that is long enough to stand for all its
// faces.
double3 NormalOfAreas(const SimpleMesh& mesh) {
    if (const FlatPlace* const plane = mesh.Plane())
        return plane->normal;
    return mesh.MayBeThin() && IsLevel(mesh) ? Normalize(double3(mesh.Outside())) : double3();
}

// Stays at 1e30 if the mesh can't be read or no area has a width. A failed exchange loads the
// newer value into known, so the loop ends as soon as another thread has found a smaller one.
float LeastWidthOf(SimpleMesh& mesh) {
    std::atomic<float> least = 1e30f;
    EachArea(mesh, [&](const Area& area) {
        const auto width = static_cast<float>(area.Width());
        for (float known = least; width > 0 && width < known && !least.compare_exchange_weak(known, width);) {
        }
    });
    return least;
}

AutoPtr<SimpleMesh> GrowingAreas(SimpleMesh& mesh) {
    // Surfaces that face opposite ways get the same normal, with z not below 0.
    const double3 way = NormalOfAreas(mesh), normal = way * (way.z < 0 ? -1.0 : 1.0);
    struct Vertex {
        float4 band; // see kStrokeUsage
        float4 across;
    };
    std::vector<Vertex> vertices(mesh.VertexCount());
    const bool isRead = EachArea(mesh, [&](Area& area) {
        area.Each([&](std::uint32_t vertex, const double3& outwards) {
            const double far = Length(outwards);
            // The fourth number is in pixels: a strip's right-angled corner has far 1.41 and gets
            // 0.71. The second vector points inwards and grows with the area's own width.
            vertices[vertex] = {float4(float3(Cross(outwards, normal)), static_cast<float>(far * area.Least())),
                                float4(float3(outwards * -area.OwnWidth()), 0)};
        });
    });
    static const AutoPtr<AVertexFormat> format =
        FormatCache().Acquire({{3, Graphics::kStrokeUsage, 0, 0}, {3, Graphics::kStrokeAcrossUsage, 4, 0}});
    if (!isRead || vertices.empty())
        return nullptr;
    const auto count = static_cast<std::uint32_t>(vertices.size());
    const AutoPtr<AVertexBuffer> growth =
        BufferCache().Acquire(format, count, static_cast<std::uint32_t>(count * sizeof(Vertex) / 4), vertices.data());
    // Both streams are read with the same indices, so the new one has an entry for every vertex,
    // also for those that no border touches.
    AVertexBuffer* const streams[] = {mesh.VertexBuffer()->SubBuffer(0), growth.Get()};
    const AutoPtr<AVertexBuffer> together = growth ? BufferCache().Acquire(streams, 2) : nullptr;
    if (!together)
        return nullptr;
    AutoPtr<SimpleMesh> made =
        new SimpleMesh(mesh.TypeWord() | kGrowingAreas, together.Get(), mesh.IndexBuffer(), mesh.ModelBox());
    // The list is copied, so it doesn't depend on the first mesh. Even an empty one would make
    // HasItems true, hence the test.
    if (mesh.HasItems())
        made->Items([items = mesh.Items()] { return items; });
    made->Outside(mesh.Outside());
    return made;
}

} // namespace VYR::Devices
