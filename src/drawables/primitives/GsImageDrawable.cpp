/*
 * Turns a host image into a render library image that lies on a plane in space, and takes its
 * bounds from that. The constructor does all the conversion; afterwards only m_image is needed.
 */
#include "drawables/primitives/GsImageDrawable.h"

#include "host/ZxGiImageBGRA32.h"

#include <vector>

using namespace VYR::Objects;

GsImageDrawable::GsImageDrawable(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u,
                                 const ZxGeVector3d& v, bool transparent, uint32_t drawFlags)
    : GsGeometry(drawFlags) {
    // Blue and red change places: the render library wants red first.
    std::vector<uint32_t> pixels(image.pixels, image.pixels + size_t(image.width) * image.height);
    // Green and alpha stay in place: 0x80112233 becomes 0x80332211 when transparent, and
    // 0xFF332211 otherwise, as alpha is then forced to full.
    for (uint32_t& pixel : pixels)
        pixel = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16 | (transparent ? 0 : 0xFF000000);
    const AutoPtr<ImageAttribute> look =
        new ImageAttribute(nullptr, 0, int(image.width), int(image.height), 1, 0, pixels.data(), false, false, false,
                           int(image.width * sizeof(uint32_t)));
    look->mTransparent = transparent;
    // u and v span the picture from its position, so they set its size in space, whatever its
    // pixel count.
    const AutoPtr<BoundedPlane<double>> plane =
        new BoundedPlane<double>({position.x, position.y, position.z}, {u.x, u.y, u.z}, {v.x, v.y, v.z}, double3());
    m_image = new Image<double>(plane.Get(), look.Get());
}

void GsImageDrawable::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    const SBox3 box = m_image->ModelBox();
    if (box.IsEmpty())
        return;
    bounds.add(box.mMin.x, box.mMin.y, box.mMin.z);
    bounds.add(box.mMax.x, box.mMax.y, box.mMax.z);
}
