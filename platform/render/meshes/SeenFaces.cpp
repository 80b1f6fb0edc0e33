/*
 * Keeps triangles as the view shows them and finds, for one point of the view, those that cover
 * it, parted into nearer ones and the rest. Add stores a face as a corner, two sides and the slope
 * of its depth; At fills both lists of a Covering, from which its questions are answered. These
 * lists point into mFaces, so a Covering must not be used after another Add.
 */
#include "render/meshes/SeenFaces.h"

#include "render/meshes/SimpleMesh.h"
#include "render/scene/SelectionContext.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

// Counts the items that start at or before the index: with starts 0, 10 and 25, index 12 gives 2.
// Geometry without items gives 0, so all its faces count as one part.
std::ptrdiff_t PartOf(const IRenderGeom* geometry, std::uint32_t index) {
    const auto* mesh = dynamic_cast<const SimpleMesh*>(geometry);
    return !mesh || mesh->Items().empty()
               ? 0
               : std::ranges::upper_bound(mesh->Items(), index, {}, &SimpleMesh::Item::first) - mesh->Items().begin();
}

void SeenFaces::Add(const Graphics::ARenderNode* node, const IRenderGeom& mesh, std::uint32_t index,
                    const std::array<double4, 3>& corners) {
    double3 seen[3];
    double nearest = 0;
    for (std::size_t i = 0; i < 3; ++i) {
        const double4& p = corners[i];
        if (!(p.w > 0))
            return;
        seen[i] = {p.x / p.w, p.y / p.w, p.z / p.w};
        nearest = std::max(nearest, 1 / p.w);
    }
    const double3 a = seen[1] - seen[0], b = seen[2] - seen[0];
    const double area = a.x * b.y - a.y * b.x;
    if (area == 0)
        return; // seen from its edge
    // Solves right * x + up * y = z for both sides: (1, 0, 2) and (0, 1, 3) give right 2 and up 3.
    const double right = (a.z * b.y - b.z * a.y) / area, up = (b.z * a.x - a.z * b.x) / area;
    // Bodies give way to what is drawn on them by about half a pixel's slope.
    const double slack = std::max(std::abs(right) * mPixel.x, std::abs(up) * mPixel.y) / 2 + mLift * nearest;
    mFaces.push_back({node, &mesh, PartOf(&mesh, index), seen[0], {right, up, slack}, {{a.x, a.y}, {b.x, b.y}}});
}

SeenFaces::Covering SeenFaces::At(const double3& point) const {
    constexpr double kRounded = 1e-3; // lines along the sides of faces are on one of them
    Covering found;
    found.mPoint = point;
    for (const Face& face : mFaces) {
        const double x = point.x - face.first.x, y = point.y - face.first.y;
        const auto& [a, b] = face.sides;
        // The point is s times one side plus t times the other. Dividing by the signed area makes
        // either winding work.
        const double area = a.x * b.y - a.y * b.x, s = (x * b.y - y * b.x) / area, t = (a.x * y - a.y * x) / area;
        if (s < -kRounded || t < -kRounded || s + t > 1 + kRounded)
            continue;
        const double depth = face.first.z + face.depths.x * x + face.depths.y * y + face.depths.z;
        (depth < point.z ? found.mBefore : found.mAfter).push_back(&face);
    }
    return found;
}

bool SeenFaces::IsOf(const Face& face, const IIntersection& body) {
    return face.node == body.HitNode() && face.mesh == body.Geometry() &&
           face.part == PartOf(body.Geometry(), body.Index());
}

bool SeenFaces::Covering::IsBehind(const IIntersection& body, const double3& seen) const {
    if (mAfter.empty())
        return false;
    // Only the face added last gives the slope by which depth may change between both places, not
    // the nearest one.
    const double3 &depths = mAfter.back()->depths, way = mPoint - seen;
    return way.z <= std::abs(depths.x * way.x) + std::abs(depths.y * way.y) + depths.z ||
           std::ranges::any_of(mAfter, [&](const Face* face) { return IsOf(*face, body); });
}

bool SeenFaces::Covering::Hide(const IIntersection* body) const {
    return body ? std::ranges::any_of(mBefore, [&](const Face* face) { return IsOf(*face, *body); }) : !mBefore.empty();
}

bool SeenFaces::Covering::GoBefore(const double3& other) const {
    return std::ranges::any_of(mBefore, [&](const Face* face) {
        // The face's plane is followed past its sides; nothing tests whether the face reaches that
        // far.
        const double3 way = other - face->first;
        return face->depths.x * way.x + face->depths.y * way.y + face->depths.z < way.z;
    });
}

} // namespace VYR::Devices
