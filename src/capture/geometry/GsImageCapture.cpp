// Images and content of host entities that paints or draws itself.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/Viewport.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/GsLinestrip.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGeContext.h"
#include "host/ZxGiImageBGRA32.h"
#include "images/GsImageDrawable.h"
#include "images/GsRasterImage.h"
#include "images/ZxGiImageFill.h"
#include "ownerdraw/GsGdiDrawable.h"
#include "ownerdraw/GsOwnerDrawContext.h"
#include "ownerdraw/GsOwnerDraws.h"
#include "scene/GsViewState.h"

// Wraps images, raster pictures and content that draws itself in drawables and hands them to add.
// Raster pictures, whether from an entity, from pixels or from a fill, meet in addPicture, which
// adds their border too. Owner-drawn content doesn't go through beginPrimitive: it flushes the
// open fill itself and is then recorded if there is a target, or drawn directly if the view allows
// it. What true and false mean differs from method to method, so check each before relying on its
// answer.
bool GsGeometryCollector::image(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u,
                                const ZxGeVector3d& v, uint32_t transparencyMode, uint32_t filter) {
    // An empty image is left out before beginPrimitive, with the answer true. All others answer
    // false, even if beginPrimitive holds them back.
    if (image.width == 0 || image.height == 0 || !image.pixels)
        return true;
    if (beginPrimitive())
        add(GsPtr<GsGeometry>(
                new GsImageDrawable(image, position, u, v, transparencyMode, filter, traits().drawFlags())),
            0);
    return false;
}

void GsGeometryCollector::addPicture(const GsPtr<GsRasterImage>& picture) {
    add(GsPtr<GsGeometry>(picture.get()));
    const GsPtr<GsLinestrip> border = picture->border();
    if (!border)
        return;
    // Nothing of it shows: picks would find the picture as far beside it as the entity's lines are wide.
    const uint32_t flags = traits().drawFlags();
    // The flag is in force just while the border is added; then the earlier flags return, or what
    // the entity draws next would lose its line weight too.
    traits().setDrawFlags(flags | GsDrawFlagsAttribute::kNoLineWeight);
    add(GsPtr<GsGeometry>(border.get()));
    traits().setDrawFlags(flags);
}

bool GsGeometryCollector::rasterImageEntity(const ZxDbRasterImage* entity) {
    if (!entity)
        return false;
    if (beginPrimitive())
        addPicture(GsRasterImage::initFromImageEntity(*entity, traits().drawFlags()));
    return true;
}

bool GsGeometryCollector::rasterImageDc(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                                        const ZxGeMatrix2d& pixelToDevice, ZxDbObjectId entity, uint32_t width,
                                        uint32_t height) {
    if (!beginPrimitive())
        return false;
    QOR::ZxGiImageFill fill;
    ZxGiMapper mapper;
    // The matrix takes (0,0) to the origin, (1,0) to origin + u and (0,1) to origin + v. With
    // origin (10,5), u (4,0) and v (0,2), the point (0.5,0.5) lands on (12,6).
    mapper.setTransform(ZxGeMatrix3d().setCoordSystem(origin, u, v, ZxGeVector3d::kZAxis));
    fill.mapper = mapper;
    fill.imageWidth = width;
    fill.imageHeight = height;
    ZxGeMatrix3d eyeToModel;
    Viewport(view()).getEyeToModelTransform(eyeToModel);
    addPicture(GsRasterImage::initFromPixels(fill, entity, pixelToDevice, eyeToModel, traits().drawFlags()));
    return true;
}

/// An area that shows a picture in place of the entity's colour.
void GsGeometryCollector::drawImageFill(const QOR::ZxGiImageFill& fill, uint32_t count, const ZxGePoint3d* points) {
    addPicture(GsRasterImage::initFromImage(fill, {points, count}, traits().drawFlags()));
}

bool GsGeometryCollector::gdiDrawable(ZxGiGdiDrawable* drawable, const ZxGePoint3d& position, const ZxGeVector3d& u,
                                      const ZxGeVector3d& v) {
    const double least = ZxGeContext::gTol.equalPoint;
    // If either edge is no longer than the tolerance, the two span no area to draw on.
    if (!drawable || u.length() <= least || v.length() <= least)
        return true;
    if (beginPrimitive())
        add(GsPtr<GsGeometry>(new GsGdiDrawable(*drawable, position, u, v, traits().drawFlags())));
    return false;
}

bool GsGeometryCollector::ownerDrawDc(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2,
                                      ZxGiHostOwnerDraw* content) {
    if (!content)
        return false;
    flushOpenFill();
    // With a target the drawable becomes the owner of the content, which must outlive this call.
    // Drawn directly, the content is used during the call and not taken over.
    if (target()) {
        add(GsPtr<GsGeometry>(
            new GsOwnerDraw(corner1, corner2, std::unique_ptr<ZxGiHostOwnerDraw>(content), traits().drawFlags())));
        return true;
    }
    if (!canDrawDirectly(view()))
        return true;
    GsOwnerDrawContext context(view());
    content->draw(context);
    return false;
}

bool GsGeometryCollector::ownerDraw2d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, OwnerDraw* content) {
    if (!content)
        return false;
    flushOpenFill();
    // Asked before add, since the answer tells whether the content was recorded. Both ways lead
    // through the same drawable, which shares ownership of the content.
    const bool isRecorded = target() != nullptr;
    if (!isRecorded && !canDrawDirectly(view()))
        return true;
    add(GsPtr<GsGeometry>(new Gs2dOwnerDraw(p1, p2, std::shared_ptr<OwnerDraw>(content), traits().drawFlags())));
    return isRecorded;
}
