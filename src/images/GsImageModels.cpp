#include "images/GsImageModels.h"

#include "host/ZxGeClipBoundary2d.h"
#include "host/ZxGiImageBGRA32.h"
#include "images/GsImvoImage.h"
#include "images/ZxGiImageFill.h"

#include <algorithm>

using namespace VYR::Objects;

namespace {

double3 toDouble3(const auto& value) { return {value.x, value.y, value.z}; }

/// Finds out which pixel, counted from the upper left one, lies at a point of the plane.
class PixelGrid {
public:
    PixelGrid(const double3& origin, const double3& u, const double3& v, int width, int height)
        : m_origin(origin), m_width(width), m_height(height) {
        // The axes need not be perpendicular.
        const double uu = Dot(u, u), vv = Dot(v, v), uv = Dot(u, v), det = uu * vv - uv * uv;
        if (det > 0) {
            m_alongU = (u * vv - v * uv) * (1 / det);
            m_alongV = (v * uu - u * uv) * (1 / det);
        }
    }
    ZxGePoint2d at(const ZxGePoint3d& place) const {
        const double3 from = toDouble3(place) - m_origin;
        return {Dot(from, m_alongU) * m_width - 0.5, (1 - Dot(from, m_alongV)) * m_height - 0.5};
    }

private:
    double3 m_origin, m_alongU, m_alongV;
    double m_width, m_height;
};

} // namespace

AutoPtr<Image<double>> newImageOnPlane(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                                       const ZxGiImageBGRA32& image) {
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t(image.width) * image.height);
    for (uint32_t y = image.height; y-- > 0;)
        for (uint32_t x = 0; x < image.width; ++x) { // red comes first there
            const uint32_t pixel = image.pixels[size_t(y) * image.width + x];
            pixels.push_back((pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16);
        }
    const AutoPtr<ImageAttribute> look =
        new ImageAttribute(nullptr, 3, int(image.width), int(image.height), 1, VYR::Devices::kNoFormat, pixels.data(),
                           false, false, false, int(image.width * 4));
    const AutoPtr<BoundedPlane<double>> plane =
        new BoundedPlane<double>(toDouble3(origin), toDouble3(u), toDouble3(v), double3());
    return new Image<double>(plane.Get(), look.Get());
}

AutoPtr<VYR::Tessaro::RasterImage<double>> newRasterImage(const QOR::ZxGiImageFill& fill,
                                                          std::span<const ZxGePoint3d> boundary,
                                                          GsImageHelper::GsImvoImage& pixels) {
    const int width = pixels.Width(), height = pixels.Height();
    if (width <= 0 || height <= 0)
        return nullptr;
    ZxGePoint3d corner;
    ZxGeVector3d x, y, z;
    fill.mapper.transform().getCoordSystem(corner, x, y, z);
    const double3 origin = toDouble3(corner), u = toDouble3(x), v = toDouble3(y);
    const AutoPtr<BoundedPlane<double>> plane = new BoundedPlane<double>(origin, u, v, double3());

    const AutoPtr<ImageAttribute> look = new ImageAttribute(Intern(pixels.contentName()), 3, width, height, 1,
                                                            VYR::Devices::kNoFormat, nullptr, false, false, false, 0);
    if (const KString* file = pixels.FileName())
        look->mFileName = Intern(*file);
    look->Brightness(fill.brightness);
    look->Contrast(fill.contrast);
    look->Fade(fill.fade);
    look->mTransparent = fill.displayMode == QOR::ZxGiImageFill::kTransparent;

    ZxArray<ZxGePoint2d> clip;
    const PixelGrid grid(origin, u, v, width, height);
    for (const ZxGePoint3d& point : boundary)
        clip.append(grid.at(point));
    if (fill.rasterFlag && !clip.isEmpty()) {
        ZxArray<ZxGePoint2d> whole, rest;
        for (const ZxGePoint2d& end :
             {ZxGePoint2d(0, 0), ZxGePoint2d(width, 0), ZxGePoint2d(width, height), ZxGePoint2d(0, height)})
            whole.append(end + ZxGeVector2d(-0.5, -0.5)); // pixels are counted from their middles
        // A boundary that reached the edges of the picture would leave an outline that touches itself, which can't be
        // cut into triangles reliably.
        const double gap = 1e-9 * std::max(width, height);
        ZxArray<ZxGePoint2d> hole;
        ZxGeClipBoundary2d({gap - 0.5, gap - 0.5}, {width - 0.5 - gap, height - 0.5 - gap}).clipPolygon(clip, hole);
        decomposeInvertedClip(hole, whole, rest);
        if (!rest.isEmpty())
            rest.append(ZxGePoint2d(rest[0]));
        clip = rest;
    }
    std::vector<double2> points;
    for (const ZxGePoint2d& point : clip)
        points.emplace_back(point.x, point.y);
    return new VYR::Tessaro::RasterImage<double>(plane.Get(), look.Get(), std::move(points));
}
