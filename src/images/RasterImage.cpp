/*
 * Cuts what is seen of a picture into triangles and writes them as vertices on the picture's
 * plane, with texture coordinates taken from the same loops.
 */
#include "images/RasterImage.h"

#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"

namespace VYR::Tessaro {

using namespace Devices;

RasterImage<double>::RasterImage(BoundedPlane<double>* plane, ImageAttribute* attribute, KV_Contour_Set seen)
    : Image(plane, attribute), m_seen(std::move(seen)) {}

bool RasterImage<double>::Triangulate(VertexBufferBuilder& vertices, IndexBufferBuilder& indices, uint32_t format,
                                      const PrimitiveContext& context) {
    const BoundedPlane<double>* plane = SurfaceModel();
    std::vector<KV_Point_D> corners;
    if (m_seen)
        m_seen->triangulate(
            [](const int*, const KV_Point_D* points, void* to) {
                static_cast<std::vector<KV_Point_D>*>(to)->insert(static_cast<std::vector<KV_Point_D>*>(to)->end(),
                                                                  points, points + 3);
            },
            &corners);
    // Tested before anything is written, so a failure leaves both buffers as they were.
    if (!plane || corners.empty()) {
        Sys::Warning(L"Triangulate Failed!");
        return false;
    }
    const uint32_t bits = kPosition | (format & kNormal) | kTexCoord1;
    vertices.SetVertexFormat(FormatCache().Acquire(bits).Get()); // the cache keeps it
    const float3 normal(plane->Normal());
    for (const KV_Point_D& corner : corners) {
        // Subtracted before narrowing to float: 5000000.25 less 5000000 keeps the 0.25, which a
        // float of that size can't hold.
        const float3 place(plane->Evaluate(corner.x, corner.y) - context.basePoint);
        // Texture rows count from the top, so the lower left corner (0, 0) gets the pair (0, 1).
        const float pair[2] = {float(corner.x), float(1 - corner.y)};
        // The order of the floats has to follow the format: position, normal if asked for, pair.
        vertices.AddFloats(&place.x, 3);
        if (bits & kNormal)
            vertices.AddFloats(&normal.x, 3);
        vertices.AddFloats(pair, 2);
    }
    // Triangles share no vertices: a square of two has six, with indices 0 to 5.
    for (uint32_t i = 0; i < corners.size(); i += 3)
        indices.AddTriangle(i, i + 1, i + 2);
    return true;
}

} // namespace VYR::Tessaro
