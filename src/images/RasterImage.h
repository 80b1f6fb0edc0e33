#pragma once

#include "older/KV_Contour_Set.h"
#include "render/device/Image.h"

namespace VYR::Tessaro {

/// What is seen of a picture on a plane. Made on the main thread, triangulated on the draw thread.
template <typename T>
class RasterImage;
template <>
class RasterImage<double> final : public Objects::Image<double> {
    VYR_INTERFACE(RasterImage, Image, L"RasterImage<double>")
    /// The loops around it lie between (0, 0), the lower left corner of the picture, and (1, 1).
    RasterImage(Objects::BoundedPlane<double>* plane, Objects::ImageAttribute* attribute, KV_Contour_Set seen);

    bool Triangulate(Devices::VertexBufferBuilder& vertices, Devices::IndexBufferBuilder& indices, uint32_t format,
                     const Objects::PrimitiveContext& context) override;

private:
    KV_Contour_Set m_seen;
};

} // namespace VYR::Tessaro
