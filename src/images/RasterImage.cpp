#include "images/RasterImage.h"

#include "host/ZxGeClipBoundary2d.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/objects/ObjModel.h"

#include <algorithm>

namespace VYR::Tessaro {

using namespace Devices;

RasterImage<double>::RasterImage(BoundedPlane<double>* plane, ImageAttribute* attribute, std::vector<double2> boundary)
    : Image(plane, attribute), m_width(attribute->Width()), m_height(attribute->Height()),
      m_boundary(std::move(boundary)) {}

namespace {

/// Cuts triangles at the sides of a picture: each by itself, for what a boundary leaves of it may lie in several
/// pieces.
void cutAtPicture(std::vector<double2>& points, std::vector<uint32_t>& corners, int width, int height) {
    const ZxGeClipBoundary2d picture({-0.5, -0.5}, {width - 0.5, height - 0.5}); // pixels count from their middles
    std::vector<uint32_t> rest;
    for (size_t i = 0; i < corners.size(); i += 3) {
        ZxArray<ZxGePoint2d> triangle, part;
        for (size_t k = i; k < i + 3; ++k)
            triangle.append({points[corners[k]].x, points[corners[k]].y});
        const ZxGeClipCondition condition = picture.clipPolygon(triangle, part);
        if (condition == ZxGeClipCondition::inside)
            rest.insert(rest.end(), &corners[i], &corners[i] + 3);
        if (condition != ZxGeClipCondition::cut && condition != ZxGeClipCondition::coversBoundary)
            continue;
        const auto first = uint32_t(points.size());
        for (const ZxGePoint2d& point : part)
            points.emplace_back(point.x, point.y);
        for (uint32_t k = first + 2; k < points.size(); ++k)
            rest.insert(rest.end(), {first, k - 1, k});
    }
    corners = std::move(rest);
}

} // namespace

bool RasterImage<double>::Triangulate(VertexBufferBuilder& vertices, IndexBufferBuilder& indices, uint32_t format,
                                      const PrimitiveContext& context) {
    if (m_boundary.empty())
        return Image::Triangulate(vertices, indices, format, context);
    const BoundedPlane<double>* plane = SurfaceModel();
    std::vector<double2> points = m_boundary;
    std::vector<double3> flat;
    for (const double2& pixel : points)
        flat.emplace_back(pixel.x, -pixel.y, 0);
    std::vector<uint32_t> corners(points.size() < 3 ? 0 : (points.size() - 2) * 3);
    if (!plane || corners.empty() ||
        !MeshSupplement::TriangulatePolygon(flat.data(), int(flat.size()), corners.data())) {
        Sys::Warning(L"Triangulate Failed!");
        return false;
    }
    cutAtPicture(points, corners, m_width, m_height);
    const uint32_t bits = kPosition | (format & kNormal) | kTexCoord1;
    vertices.SetVertexFormat(FormatCache().Acquire(bits).Get()); // the cache keeps it
    const float3 normal(plane->Normal());
    for (const double2& point : points) {
        const double u = (point.x + 0.5) / m_width, v = (point.y + 0.5) / m_height;
        const float3 place(plane->Evaluate(u, 1 - v) - context.basePoint);
        const float pair[2] = {float(u), float(v)};
        vertices.AddFloats(&place.x, 3);
        if (bits & kNormal)
            vertices.AddFloats(&normal.x, 3);
        vertices.AddFloats(pair, 2);
    }
    for (size_t i = 0; i < corners.size(); i += 3)
        indices.AddTriangle(corners[i], corners[i + 1], corners[i + 2]);
    return !corners.empty();
}

} // namespace VYR::Tessaro
