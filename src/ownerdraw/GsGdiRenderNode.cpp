/*
 * Puts a finished picture on the screen as an upright pixel rectangle. A picture that needs
 * turning is turned once, while the geometry is built, so each draw merely projects the anchor and
 * the two edges and passes the resulting rectangle on. The node contributes a fixed world box.
 */
#include "ownerdraw/GsGdiRenderNode.h"

#include "imaging/Image.h"
#include "ownerdraw/OwnerDrawTargetInfo.h"
#include "ownerdraw/drawRasterAsScreenQuad.h"
#include "render/device/ADrawContext.h"
#include "render/device/GeometryCodes.h"

#include <cmath>

using namespace VYR::Devices;

namespace {

/// Clockwise.
KV_Shared_Image quarterTurned(const KV_Shared_Image& image) {
    if (!image || !image->pixels())
        return {};
    const int width = image->width(), height = image->height();
    // The sides change places: 300 by 200 becomes 200 by 300. The paste below writes through a
    // second view of this image's own pixels.
    const KV_Shared_Image turned(height, width, image->format());
    if (!turned)
        return {};
    const auto colors = std::make_shared<Imvo::RgbModel>(1, 1);
    const Imvo::Image from(image.object()->pixels(), size_t(image->pitch()) * size_t(height), image->pitch(),
                           {width, height}, colors);
    Imvo::Image to(turned.object()->pixels(), size_t(turned->pitch()) * size_t(width), turned->pitch(), {height, width},
                   colors);
    constexpr int kQuarterTurn = 6;
    to.paste(from.rowProvider({width, height}, 0, 0, kQuarterTurn), 0, 0);
    return turned;
}

GsGdiPicture prepared(GsGdiPicture picture) {
    if (picture.isTurned)
        picture.image = quarterTurned(picture.image);
    return picture;
}

} // namespace

GsGdiGeometry::GsGdiGeometry(GsGdiPicture picture, GsDrawView& view)
    : SimpleMesh(kPointList, nullptr), m_picture(prepared(std::move(picture))), m_view(view) {}
GsGdiGeometry::~GsGdiGeometry() = default;

void* GsGdiGeometry::GetInterface(const VYR::Objects::UString* id) {
    return id == InterfaceID ? static_cast<void*>(this) : SimpleMesh::GetInterface(id);
}

void GsGdiGeometry::Draw(ADrawContext& context) {
    const OwnerDrawTargetInfo target(m_view, context);
    const ZxGeMatrix3d toDevice = computeOwnerDrawWorldToDevice(target);
    const ZxGePoint3d place = toDevice * m_picture.anchor;
    const auto reach = [&](const ZxGeVector3d& edge) {
        const ZxGePoint3d end = toDevice * (m_picture.anchor + edge);
        // The cap keeps the length within int32_t however far the view is zoomed in.
        return int32_t(std::lround(std::min(std::hypot(end.x - place.x, end.y - place.y), 1e6)));
    };
    GsScreenRectangle rectangle{0, 0, reach(m_picture.u), reach(m_picture.v)};
    if (m_picture.isTurned)
        std::swap(rectangle.width, rectangle.height);
    // Written as a negation so that NaN is turned away too, before the casts below.
    if (!(std::abs(place.x) < 1e6 && std::abs(place.y) < 1e6))
        return;
    rectangle.x = int32_t(place.x);
    // Device y counts upwards, the rectangle's y downwards from its upper edge: with a target 1000
    // high, a height of 200 and place.y 100, it is 700.
    rectangle.y = int32_t(double(target.targetHeight) - (rectangle.height + place.y));
    drawRasterAsScreenQuad(context, m_picture.image, rectangle, true);
}

GsGdiRenderNode::GsGdiRenderNode(const VYR::Objects::SBox3& box) : m_box(box) {}
GsGdiRenderNode::~GsGdiRenderNode() = default;
