#include "render/traversal/HitOrder.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "render/meshes/MeshEdges.h"
#include "render/meshes/SeenFaces.h"
#include "render/meshes/SeenPlanes.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/SpatialCells.h"

namespace VYR::Graphics {

// Edges are part of their body.
static bool IsLine(const IIntersection& hit) {
    return !(hit.HitType() & Facet) && hit.FacetIndex() == MeshEdges::kNone;
}

void HitOrder::Sort(IIntersectionList& hits, const std::vector<double3>& seen) {
    mPlaces.clear();
    if (mSelection.Faces)
        PutEdgesToTheirFaces(hits);
    for (int i = 0; i < hits.Count(); ++i)
        mPlaces.push_back(PlaceOf(*hits.Item(i), seen[static_cast<std::size_t>(i)]));
    ShareDepthsOfPlanes();
    // In one plane what comes later is drawn over what came before, and all of it over bodies. What is clicked comes
    // before its neighbours.
    std::stable_sort(mPlaces.begin(), mPlaces.end(), [](const Place& a, const Place& b) {
        return std::tie(b.Layer, a.Depth, a.Plane, a.IsBelow, a.IsBody, a.IsBeside, b.Order, b.Item) <
               std::tie(a.Layer, b.Depth, b.Plane, b.IsBelow, b.IsBody, b.IsBeside, a.Order, a.Item);
    });
    PutLinesBeforeTheirFaces();
    PutClickedBeforeNeighbours();
    PutThingsAroundBodies();
    if (mSelection.Faces)
        PutClickedFirst();
    hits.Clear();
    for (const Place& place : mPlaces)
        hits.Add(place.Hit.Get());
}

/// Who clicks on a body means its edges within reach, too, and who clicks beside it doesn't.
void HitOrder::PutEdgesToTheirFaces(IIntersectionList& hits) const {
    std::set<const ARenderNode*> clicked;
    for (int i = 0; i < hits.Count(); ++i)
        if (const IIntersection& hit = *hits.Item(i); (hit.HitType() & Facet) && !hit.IsBeside())
            clicked.insert(hit.HitNode());
    for (int i = 0; i < hits.Count(); ++i)
        if (IIntersection& hit = *hits.Item(i); (hit.HitType() & Edge) && clicked.contains(hit.HitNode()))
            hit.IsBeside(false);
}

HitOrder::Place HitOrder::PlaceOf(IIntersection& hit, double3 at) const {
    const ARenderNode* node = hit.HitNode();
    const auto* mesh = dynamic_cast<const SimpleMesh*>(hit.Geometry());
    const double2 pixel(2 / std::max(1.0, double(mRegion.WindowWidth())),
                        2 / std::max(1.0, double(mRegion.WindowHeight())));
    const double3 middle = at;
    // Wide lines are touched beside their middle, and hidden or not where they are touched.
    if (!hit.IsBody()) {
        const float3 &low = mRegion.Corner(0), &high = mRegion.Corner(1);
        at.x = std::clamp(at.x, low.x * pixel.x - 1, high.x * pixel.x - 1);
        at.y = std::clamp(at.y, 1 - high.y * pixel.y, 1 - low.y * pixel.y);
    }
    const int plane = hit.Plane() < 0 ? -1 : mSelection.Planes->Behind(hit.Plane());
    const bool isFlat = plane >= 0 && !hit.IsBody() && mSelection.Planes->HasDepth(plane);
    if (isFlat)
        at.z = mSelection.Planes->DepthAt(plane, at.x, at.y); // before bodies, as it is seen
    double3 before = at;
    if (isFlat && mesh && mesh->PrimitiveType() < int(kTriangleList)) {
        const float4& slope = mSelection.Planes->Depth(plane);
        const bool isAside = std::abs(slope.x) > std::abs(slope.y);
        before.x = middle.x - (isAside ? std::copysign(pixel.x, slope.x) : 0);
        before.y = middle.y + (isAside ? 0 : std::copysign(pixel.y, slope.y));
        before.z = mSelection.Planes->DepthAt(plane, before.x, before.y);
    }
    return {.Layer = mLayerOf && node ? mLayerOf(*node) : 0,
            .Depth = at.z,
            .Plane = plane,
            .IsBelow = plane == hit.Plane(),
            .IsBody = hit.IsBody(),
            .IsBeside = hit.IsBeside() && (hit.HitType() & Facet),
            .Order = node ? ASpatialCell::Order(*node) : 0,
            .Item = mesh && !mesh->Items().empty() ? hit.Index() : 0,
            .Seen = at,
            .Before = before,
            .Hit = &hit};
}

void HitOrder::ShareDepthsOfPlanes() {
    std::map<std::pair<int, int>, double> depths; // by layer and plane
    for (const Place& place : mPlaces)
        if (place.Plane >= 0)
            if (const auto [known, isNew] = depths.emplace(std::pair(place.Layer, place.Plane), place.Depth); !isNew)
                known->second = std::min(known->second, place.Depth);
    for (Place& place : mPlaces)
        if (place.Plane >= 0)
            place.Depth = depths[{place.Layer, place.Plane}];
}

bool HitOrder::LiesOn(const Place& place, const Place& face) const {
    if (place.Layer != face.Layer || face.IsBody != place.IsBelow || !face.IsBelow || face.Plane < 0 ||
        !mSelection.Planes->HasDepth(face.Plane))
        return false;
    const float4& slope = mSelection.Planes->Depth(face.Plane);
    const double right = slope.x * mRegion.WindowWidth() / 2, up = -slope.y * mRegion.WindowHeight() / 2;
    const double3 way = place.Seen - face.Seen;
    return std::abs(way.z - right * way.x - up * way.y) < 1e-7 + 1e-4 * (std::abs(right) + std::abs(up));
}

/// Edges lie in the planes of two faces, and come before both, though these reach nearer within the region. So do lines
/// where two areas meet.
void HitOrder::PutLinesBeforeTheirFaces() {
    for (std::size_t i = 1; i < mPlaces.size(); ++i)
        for (std::size_t at = i;
             at > 0 && (mPlaces[at].Plane < 0 || !mPlaces[at].IsBelow) && LiesOn(mPlaces[at], mPlaces[at - 1]); --at)
            std::swap(mPlaces[at], mPlaces[at - 1]);
}

/// Of one surface what is clicked comes before its neighbours, too, though a curved one comes nearer there.
void HitOrder::PutClickedBeforeNeighbours() {
    const auto isSameSurface = [](const Place& a, const Place& b) {
        return a.IsBody && b.IsBody && a.Hit->HitNode() == b.Hit->HitNode() && a.Hit->Geometry() == b.Hit->Geometry() &&
               PartOf(a.Hit->Geometry(), a.Hit->Index()) == PartOf(b.Hit->Geometry(), b.Hit->Index());
    };
    for (auto from = mPlaces.begin(); from != mPlaces.end();) {
        const auto clicked = std::find_if(from, mPlaces.end(), [](const Place& place) { return !place.IsBeside; });
        if (clicked == mPlaces.end())
            break;
        const auto first =
            std::find_if(from, clicked, [&](const Place& place) { return isSameSurface(place, *clicked); });
        std::rotate(first, clicked, clicked + 1);
        from = clicked + 1;
    }
}

/// What lies on a body or before it, as it is seen there, comes before the body, though that is nearer beside it. What
/// a body hides comes after that. So many are asked at most, the nearest first: where more lie in a few pixels nobody
/// can tell them apart.
void HitOrder::PutThingsAroundBodies() {
    const SeenFaces* faces = mSelection.Faces;
    if (!faces)
        return;
    constexpr std::size_t kMostAsked = 400;
    std::vector<Place> things;
    for (const Place& place : mPlaces)
        if (!place.IsBody && !place.IsBeside && things.size() < kMostAsked)
            things.push_back(place);
    for (const Place& thing : things) {
        const SeenFaces::Covering covering = faces->At(thing.Seen);
        // On a body that stands across its plane one half of a line lies behind it, and yet is seen.
        const bool isHidden = covering.GoBefore(thing.Before);
        const auto place = std::ranges::find(mPlaces, thing.Hit, &Place::Hit);
        const auto isBody = [&](const Place& other) { return other.IsBody && other.Layer == thing.Layer; };
        if (isHidden) {
            place->IsBeside = thing.Hit->IsBeside(); // nobody means a line within reach that isn't seen there
            const auto last =
                std::find_if(mPlaces.rbegin(), std::make_reverse_iterator(place),
                             [&](const Place& other) { return isBody(other) && covering.Hide(other.Hit.Get()); });
            std::rotate(place, place + 1, std::max(last.base(), place + 1));
        } else {
            const auto body = std::find_if(mPlaces.begin(), place, [&](const Place& other) {
                return isBody(other) && (covering.IsBehind(*other.Hit, other.Seen) || covering.Hide(other.Hit.Get()));
            });
            std::rotate(body, place, place + 1);
        }
    }
}

/// Neighbours of what is clicked come last, however near to the eye they are. Lines are clicked within reach, and those
/// under the cursor come before others, if no face lies between.
void HitOrder::PutClickedFirst() {
    std::stable_partition(mPlaces.begin(), mPlaces.end(), [](const Place& place) {
        return !place.IsBeside && (!place.Hit->IsBeside() || IsLine(*place.Hit));
    });
    const auto end = std::ranges::find_if(mPlaces, [](const Place& place) { return !IsLine(*place.Hit); });
    std::stable_partition(mPlaces.begin(), end, [](const Place& place) { return !place.Hit->IsBeside(); });
}

} // namespace VYR::Graphics
