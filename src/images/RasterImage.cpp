#include "images/RasterImage.h"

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

bool RasterImage<double>::Triangulate(VertexBufferBuilder& vertices, IndexBufferBuilder& indices, uint32_t format,
                                      const PrimitiveContext& context) {
    if (m_boundary.empty())
        return Image::Triangulate(vertices, indices, format, context);
    const BoundedPlane<double>* plane = SurfaceModel();
    const auto count = uint32_t(m_boundary.size());
    std::vector<double3> places;
    std::vector<uint32_t> corners(count < 3 ? 0 : size_t(count - 2) * 3);
    if (plane)
        for (const double2& pixel : m_boundary)
            places.push_back(plane->Evaluate((pixel.x + 0.5) / m_width, (m_height - (pixel.y + 0.5)) / m_height));
    if (!plane || corners.empty() || !MeshSupplement::TriangulatePolygon(places.data(), int(count), corners.data())) {
        Sys::Warning(L"Triangulate Failed!");
        return false;
    }
    const uint32_t bits = kPosition | (format & kNormal) | kTexCoord1;
    vertices.SetVertexFormat(FormatCache().Acquire(bits).Get()); // the cache keeps it
    const float3 normal(plane->Normal());
    for (uint32_t i = 0; i < count; ++i) {
        const float3 place(places[i] - context.basePoint);
        const float pair[2] = {float(std::clamp((m_boundary[i].x + 0.5) / m_width, 0.0, 1.0)),
                               float(std::clamp((m_boundary[i].y + 0.5) / m_height, 0.0, 1.0))};
        vertices.AddFloats(&place.x, 3);
        if (bits & kNormal)
            vertices.AddFloats(&normal.x, 3);
        vertices.AddFloats(pair, 2);
    }
    for (size_t i = 0; i < corners.size(); i += 3)
        indices.AddTriangle(corners[i], corners[i + 1], corners[i + 2]);
    return true;
}

} // namespace VYR::Tessaro
