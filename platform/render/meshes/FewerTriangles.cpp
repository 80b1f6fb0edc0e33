/*
 * Simplifies a triangle mesh with meshoptimizer to within a deviation and answers corners that
 * index the caller's own vertices. Surface first joins vertices that lie together into places, so
 * that seams between faces don't hold the simplifier back, and finds which places hang together as
 * pieces. Simplify works on places, puts shrunken pieces back when too much area went with them,
 * and then turns each corner into the vertex whose normal suits its triangle best. FewerTriangles
 * builds the Surface once and tries smaller deviations while the answer is empty.
 */
#include "render/meshes/FewerTriangles.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

namespace VYR::Devices {

namespace {

using Indices = std::vector<std::uint32_t>;

// Compared with lengths of cross products: a deviation of 0.5 allows 16 * 0.25 = 4, which is an
// area of 2. Half the deviation allows a quarter of that.
constexpr float kUnseen = 16; // squares of the deviation: twice the area that nobody misses

class Surface {
public:
    Surface(const Indices& corners, std::span<const float3> places, std::span<const float4> normals, float deviation)
        : mNormals(normals), mCorners(corners), mOne(places.size()), mVertices(places.size()) {
        // Corners of faces that meet may differ by rounding.
        const float step = deviation / 64;
        std::vector<std::array<float, 3>> rounded(places.size());
        // Adding 0.0f makes +0 of -0: the remap compares bytes, and the two zeros would split one
        // place in two.
        for (std::size_t i = 0; i < places.size(); ++i)
            for (int axis = 0; axis < 3; ++axis)
                rounded[i][static_cast<std::size_t>(axis)] = std::round(places[i][axis] / step) + 0.0f;
        mPlaces.resize(meshopt_generateVertexRemap(mOne.data(), nullptr, places.size(), rounded.data(), places.size(),
                                                   sizeof rounded[0]));
        // Sorts the vertices by place through counting. If mOne is {0, 1, 0}, the counts {0, 2, 1}
        // add up to {0, 2, 3} and mVertices becomes {0, 2, 1}: those of place p stand from
        // mFirst[p] up to mFirst[p + 1].
        mFirst.resize(mPlaces.size() + 1);
        for (const std::uint32_t place : mOne)
            ++mFirst[place + 1];
        std::partial_sum(mFirst.begin(), mFirst.end(), mFirst.begin());
        Indices next = mFirst;
        for (std::uint32_t vertex = 0; vertex < places.size(); ++vertex) {
            mVertices[next[mOne[vertex]]++] = vertex;
            // The last vertex of a place gives its position, not rounded.
            mPlaces[mOne[vertex]] = places[vertex];
        }
        for (std::uint32_t& corner : mCorners)
            corner = mOne[corner];
        mPieces.resize(mPlaces.size());
        std::iota(mPieces.begin(), mPieces.end(), 0u);
        // Joins the piece of each corner with that of its triangle's first corner: corner 5 goes
        // with corner 3.
        for (std::size_t i = 0; i < mCorners.size(); ++i)
            mPieces[PieceOf(mCorners[i])] = PieceOf(mCorners[i - i % 3]);
        // From here on one look gives the piece, which the const methods need, as PieceOf writes
        // while it searches.
        for (std::uint32_t& piece : mPieces)
            piece = PieceOf(piece);
        // Normals belong to vertices, so they are looked up through the argument: mCorners holds
        // places by now. Large triangles weigh more, so a few odd normals don't change the sign.
        if (!normals.empty())
            for (std::size_t i = 0; i < corners.size(); i += 3)
                mTurn += Dot(Across(&mCorners[i]), NormalOf(corners[i]));
    }

    // Empty when some faces would be lit like others: those of a thin plate lie close to each other.
    Indices Simplify(float deviation) const {
        Indices left(mCorners.size());
        const float scale = meshopt_simplifyScale(&mPlaces[0].x, mPlaces.size(), sizeof(float3));
        // With a target of 0 corners it is the error that stops it. That error is relative to the
        // size of the mesh: a deviation of 0.5 at a scale of 50 is passed as 0.01.
        left.resize(meshopt_simplify(left.data(), mCorners.data(), mCorners.size(), &mPlaces[0].x, mPlaces.size(),
                                     sizeof(float3), 0, deviation / scale, 0, nullptr));
        // Has to run before the loop below, since pieces are found by place and the loop replaces
        // places by vertices.
        KeepSmallPieces(left, deviation);
        constexpr float kLeastFacing = 0.35f; // cosine between a triangle and its corners' normals
        float wrong = 0;
        for (std::size_t i = 0; i < left.size(); i += 3) {
            const float3 way = Across(&left[i]) * (mTurn < 0 ? -1.0f : 1.0f);
            const float area = Length(way);
            for (std::size_t corner = i; corner < i + 3; ++corner) {
                const auto begin = mVertices.begin() + mFirst[left[corner]],
                           end = mVertices.begin() + mFirst[left[corner] + 1];
                left[corner] = *begin;
                if (mNormals.empty())
                    continue;
                // Of the vertices that share the place, the one that faces most the way of the new
                // triangle.
                left[corner] = *std::max_element(begin, end, [&](std::uint32_t a, std::uint32_t b) {
                    return Dot(way, NormalOf(a)) < Dot(way, NormalOf(b));
                });
                // The length of way is the area, so this compares cosines without dividing. A
                // triangle counts once for each bad corner, up to three times.
                if (Dot(way, NormalOf(left[corner])) < kLeastFacing * area)
                    wrong += area;
            }
        }
        return wrong > kUnseen * deviation * deviation ? Indices() : left;
    }

private:
    // Lets each place it passes point two steps on, which keeps later searches short.
    std::uint32_t PieceOf(std::uint32_t place) {
        while (mPieces[place] != place)
            place = mPieces[place] = mPieces[mPieces[place]];
        return place;
    }
    // Leaves and thin bars shrink to points and lines, each of them close to where it was, but a crown or a grating is
    // made of nothing else.
    void KeepSmallPieces(Indices& left, float deviation) const {
        std::vector<float> before(mPlaces.size()), after(mPlaces.size());
        for (std::size_t i = 0; i < mCorners.size(); i += 3)
            before[mPieces[mCorners[i]]] += Length(Across(&mCorners[i]));
        for (std::size_t i = 0; i < left.size(); i += 3)
            after[mPieces[left[i]]] += Length(Across(&left[i]));
        // A piece that had 10 shrinks when 4 are left, but not when 5 are.
        const auto shrinks = [&](std::uint32_t place) { return after[mPieces[place]] < before[mPieces[place]] / 2; };
        float lost = 0;
        for (std::uint32_t place = 0; place < mPlaces.size(); ++place)
            if (mPieces[place] == place && shrinks(place))
                lost += before[place] - after[place];
        if (lost <= kUnseen * deviation * deviation)
            return;
        Indices kept;
        // Pieces that shrank are taken whole from the original corners, the others as simplified,
        // so no piece is there twice.
        for (const Indices* corners : {&std::as_const(left), &mCorners})
            for (std::size_t i = 0; i < corners->size(); i += 3)
                if (shrinks((*corners)[i]) == (corners == &mCorners))
                    kept.insert(kept.end(), corners->begin() + std::ptrdiff_t(i),
                                corners->begin() + std::ptrdiff_t(i) + 3);
        left = std::move(kept);
    }
    float3 Across(const std::uint32_t* corners) const {
        const float3& a = mPlaces[corners[0]];
        return Cross(mPlaces[corners[1]] - a, mPlaces[corners[2]] - a);
    }
    float3 NormalOf(std::uint32_t vertex) const {
        const float4& normal = mNormals[vertex];
        return {normal.x, normal.y, normal.z};
    }

    // Not a copy: the caller's normals must outlive the surface.
    const std::span<const float4> mNormals;
    Indices mCorners; // as places
    Indices mOne;     // place of each vertex
    std::vector<float3> mPlaces;
    Indices mFirst, mVertices; // of each place
    Indices mPieces;           // of each place: one of those that hang together with it
    float mTurn = 0;           // less than 0: triangles turn their backs to where they are seen from
};

} // namespace

// Tries the deviation, then a half, a quarter and an eighth of it. The places stay joined as for
// the first. Still empty after that, the answer is empty, and the caller has to expect it.
Indices FewerTriangles(const Indices& corners, std::span<const float3> places, std::span<const float4> normals,
                       float deviation) {
    const Surface surface(corners, places, normals, deviation);
    Indices left;
    for (int attempt = 0; attempt < 4 && left.empty(); ++attempt, deviation /= 2)
        left = surface.Simplify(deviation);
    return left;
}

} // namespace VYR::Devices
