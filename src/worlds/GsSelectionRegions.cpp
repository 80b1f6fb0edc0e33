/*
 * Answers the render library's selection tests for rectangle and polygon regions with the
 * arithmetic of GsRegionGeometry, working on the x and y of the given corners. A hit is reported
 * as a place on the triangle or edge; the unnamed float reference is left unwritten. The polygon
 * tests look for a crossing of the outline first, and only a closed polygon goes on to ask what
 * lies inside.
 */
#include "worlds/GsSelectionRegions.h"

#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"
#include "worlds/GsRegionGeometry.h"

using namespace VYR::Devices;
namespace Region = GsRegionGeometry;

namespace {

Region::Point point(const float4& v) { return {v.x, v.y}; }
Region::Rectangle rectangle(const float (&box)[4]) { return {box[0], box[1], box[2], box[3]}; }

// A miss leaves the caller's coordinates as they were.
bool answer(const std::optional<Region::Coordinates>& found, float2& coordinates) {
    if (found)
        coordinates = {found->s, found->t};
    return found.has_value();
}
bool answer(const std::optional<float>& found, float& parameter) {
    if (found)
        parameter = *found;
    return found.has_value();
}

} // namespace

void GsRectangleRegion::Initialize(ADrawContext& context) {
    // The exchange sets the flag and answers its former value, so once it is set, further calls
    // skip the base's preparation.
    if (!std::exchange(prepared, true))
        RectangleRegion::Initialize(context);
}

bool GsRectangleRegion::TestTriangleIntersect(const float4& a, const float4& b, const float4& c, SelectionContext&,
                                              VYR::Graphics::TraversalState&, float&, float2& coordinates) {
    // The centre is preferred as the place of the hit: an mSecond of 10, 20, 30, 60 gives (20,
    // 40). A triangle that misses it can still meet the rectangle, which the cut against mTest
    // below finds.
    const Region::Point centre{(mSecond[0] + mSecond[2]) / 2, (mSecond[1] + mSecond[3]) / 2};
    if (HitTest::PointInTriangle({centre.x, centre.y}, a, b, c))
        return answer(Region::triangleCoordinates(point(a), point(b), point(c), centre), coordinates);
    return answer(Region::intersectTriangle(rectangle(mTest), point(a), point(b), point(c)), coordinates);
}

bool GsRectangleRegion::TestEdgeIntersect(const float4& a, const float4& b, SelectionContext&,
                                          VYR::Graphics::TraversalState&, float&, float& parameter) {
    return answer(Region::intersectEdge(rectangle(mTest), point(a), point(b)), parameter);
}

void GsPolygonRegion::Initialize(ADrawContext& context) {
    if (!std::exchange(prepared, true))
        PolygonRegion::Initialize(context);
}

bool GsPolygonRegion::TestTriangleIntersect(const float4& a, const float4& b, const float4& c,
                                            SelectionContext& selection, VYR::Graphics::TraversalState& state, float&,
                                            float2& coordinates) {
    // Only borrows the vertices, so it must not outlive this call.
    const Region::Polygon polygon{mVertices, mClosed != 0, rectangle(mBox)};
    if (answer(Region::crossTriangle(polygon, point(a), point(b), point(c)), coordinates))
        return true;
    if (!mClosed)
        return false;
    // With no crossing the triangle is wholly inside or wholly outside, so one corner decides for
    // all. Corner a has the coordinates (0, 0).
    if (TestVertexIn(a, selection, state)) {
        coordinates = {0, 0};
        return true;
    }
    // The polygon may lie in the triangle.
    return HitTest::PointInTriangle(Centre(), a, b, c) &&
           answer(Region::triangleCoordinates(point(a), point(b), point(c), Centre()), coordinates);
}

bool GsPolygonRegion::TestEdgeIntersect(const float4& a, const float4& b, SelectionContext& selection,
                                        VYR::Graphics::TraversalState& state, float&, float& parameter) {
    if (answer(Region::crossEdge({mVertices, mClosed != 0, rectangle(mBox)}, point(a), point(b)), parameter))
        return true;
    // Without a crossing both ends are on the same side, so testing a is enough, and its parameter
    // is 0.
    if (!mClosed || !TestVertexIn(a, selection, state))
        return false;
    parameter = 0;
    return true;
}

float3 GsPolygonRegion::GetIntersectionPoint(IRenderGeom* geometry) { return meshIntersectionPoint(geometry); }

float3 meshIntersectionPoint(IRenderGeom* geometry) {
    // Answered for geometry that is no SimpleMesh or has no usable vertices; callers have to tell
    // it from a real position.
    constexpr float3 kNone{-1, -1, -1};
    const auto* mesh = dynamic_cast<SimpleMesh*>(geometry);
    AVertexBuffer* vertices = mesh ? mesh->VertexBuffer() : nullptr;
    const VertexField* place = vertices && vertices->VertexFormat() ? vertices->VertexFormat()->Field(0) : nullptr;
    if (!place || vertices->VertexCount() == 0)
        return kNone;
    const MeshReader reader(vertices, mesh->IndexBuffer());
    // Takes the first vertex that the mesh draws, or vertex 0 when there are no elements. The
    // index comes from the mesh's data and is checked against the vertex count before it is read.
    const uint32_t index = reader.ElementCount() > 0 ? reader.Vertex(0) : 0;
    return reader && index < reader.VertexCount() ? reader.Position(index) : kNone;
}
