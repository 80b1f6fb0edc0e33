#pragma once

#include "render/device/Image.h"

#include <vector>

namespace VYR::Tessaro {

/// A picture on a plane, cut at a boundary. Made on the main thread, triangulated on the draw thread.
template <typename T>
class RasterImage;
template <>
class RasterImage<double> final : public Objects::Image<double> {
    VYR_INTERFACE(RasterImage, Image, L"RasterImage<double>")
    /// The boundary is in pixels from the upper left corner, y downwards; empty: the whole picture.
    RasterImage(Objects::BoundedPlane<double>* plane, Objects::ImageAttribute* attribute,
                std::vector<Objects::double2> boundary);

    int width() const { return m_width; }
    int height() const { return m_height; }
    const std::vector<Objects::double2>& boundary() const { return m_boundary; }

    bool Triangulate(Devices::VertexBufferBuilder& vertices, Devices::IndexBufferBuilder& indices, uint32_t format,
                     const Objects::PrimitiveContext& context) override;

private:
    int m_width, m_height;
    std::vector<Objects::double2> m_boundary;
};

} // namespace VYR::Tessaro
