/*
 * Places pictures on planes for the render library, either with their pixels handed over at once
 * or as a bare description whose pixels are fetched later. Both kinds of model pair a bounded
 * plane, spanned by an origin and two edge vectors, with an image attribute that holds size and
 * look. For a fill, the visible outline is worked out in the picture's own coordinates and goes
 * into the raster model beside them.
 */
#include "images/GsImageModels.h"

#include "host/ZxGiImageBGRA32.h"
#include "images/GsImvoImage.h"
#include "images/ZxGiImageFill.h"

#include <algorithm>

using namespace VYR::Objects;

namespace {

double3 toDouble3(const auto& value) { return {value.x, value.y, value.z}; }

/// Finds out where on a picture a point of its plane lies: from (0, 0), the lower left corner, to (1, 1).
class PictureGrid {
public:
    // Builds two vectors whose dot products with an offset from the origin give its shares of u
    // and v. With u = (2, 0, 0) and v = (1, 1, 0), det is 4 and the vectors are (0.5, -0.5, 0) and
    // (0, 1, 0); the point (3, 1, 0) then lands on (1, 1).
    PictureGrid(const double3& origin, const double3& u, const double3& v) : m_origin(origin) {
        // The axes need not be perpendicular.
        const double uu = Dot(u, u), vv = Dot(v, v), uv = Dot(u, v), det = uu * vv - uv * uv;
        // det is 0 when u and v are parallel or one of them has no length; the shares have no
        // unique solution then, and the division must not happen.
        if (det > 0) {
            m_alongU = (u * vv - v * uv) * (1 / det);
            m_alongV = (v * uu - u * uv) * (1 / det);
        }
    }
    KV_Point_D at(const ZxGePoint3d& place) const {
        const double3 from = toDouble3(place) - m_origin;
        return {Dot(from, m_alongU), Dot(from, m_alongV), 0};
    }

private:
    double3 m_origin, m_alongU, m_alongV;
};

} // namespace

AutoPtr<Image<double>> newImageOnPlane(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                                       const ZxGiImageBGRA32& image) {
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t(image.width) * image.height);
    // The decrement sits in the test, so the unsigned counter ends after row 0 and a height of 0
    // runs no round.
    for (uint32_t y = image.height; y-- > 0;)
        for (uint32_t x = 0; x < image.width; ++x) { // red comes first there
            // Alpha and green keep their places while red and blue change over: 0xFF112233 becomes
            // 0xFF332211.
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

KV_Contour_Set seenOfPicture(const QOR::ZxGiImageFill& fill, std::span<const ZxGePoint3d> boundary) {
    constexpr KV_Point_D corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const KV_Contour_Set whole(new KV_Contour_Set_Data({4}, {std::begin(corners), std::end(corners)}));
    if (boundary.empty())
        return whole;
    ZxGePoint3d origin;
    ZxGeVector3d u, v, normal;
    fill.mapper.transform().getCoordSystem(origin, u, v, normal);
    const PictureGrid grid(toDouble3(origin), toDouble3(u), toDouble3(v));
    std::vector<KV_Point_D> loop;
    for (const ZxGePoint3d& point : boundary)
        loop.push_back(grid.at(point));
    // With rasterFlag set the boundary cuts a hole, otherwise it is the frame. A boundary around
    // the left half leaves the right half in the first case and the left half in the second.
    return whole->process(fill.rasterFlag ? KV_CONTOUR_DIFFERENCE : KV_CONTOUR_INTERSECTION,
                          KV_Contour_Set_Data({uint32_t(loop.size())}, loop));
}

AutoPtr<VYR::Tessaro::RasterImage<double>> newRasterImage(const QOR::ZxGiImageFill& fill, const KV_Contour_Set& seen,
                                                          GsImageHelper::GsImvoImage& pixels) {
    const int width = pixels.Width(), height = pixels.Height();
    if (width <= 0 || height <= 0)
        return nullptr;
    ZxGePoint3d corner;
    ZxGeVector3d x, y, z;
    fill.mapper.transform().getCoordSystem(corner, x, y, z);
    const double3 origin = toDouble3(corner), u = toDouble3(x), v = toDouble3(y);
    const AutoPtr<BoundedPlane<double>> plane = new BoundedPlane<double>(origin, u, v, double3());

    // Null pixels and a pitch of 0 go in here; the content name, unique in the process, tells this
    // picture from another one of the same file.
    const AutoPtr<ImageAttribute> look = new ImageAttribute(Intern(pixels.contentName()), 3, width, height, 1,
                                                            VYR::Devices::kNoFormat, nullptr, false, false, false, 0);
    if (const KString* file = pixels.FileName())
        look->mFileName = Intern(*file);
    look->Brightness(fill.brightness);
    look->Contrast(fill.contrast);
    look->Fade(fill.fade);
    look->mTransparent = fill.displayMode == QOR::ZxGiImageFill::kTransparent;

    return new VYR::Tessaro::RasterImage<double>(plane.Get(), look.Get(), seen);
}
