// Images and owner-drawn content of host entities. Only plain pixels are recorded yet.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "drawables/primitives/GsImageDrawable.h"
#include "host/ZxGiImageBGRA32.h"

bool GsGeometryCollector::image(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u,
                                const ZxGeVector3d& v, uint32_t transparencyMode) {
    if (image.width == 0 || image.height == 0 || !image.pixels)
        return true;
    if (beginPrimitive())
        add(GsPtr<GsGeometry>(new GsImageDrawable(image, position, u, v, transparencyMode != 0, traits().drawFlags())),
            0);
    return false;
}
bool GsGeometryCollector::gdiDrawable(ZxGiGdiDrawable*, const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&) {
    return false;
}
bool GsGeometryCollector::rasterImageDc(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&,
                                        const ZxGeMatrix2d&, ZxDbObjectId, uint32_t, uint32_t) {
    return false;
}
bool GsGeometryCollector::ownerDrawDc(const ZxGePoint3d&, const ZxGePoint3d&, ZxGiHostOwnerDraw*) { return false; }
bool GsGeometryCollector::ownerDraw2d(const ZxGePoint3d&, const ZxGePoint3d&, OwnerDraw*) { return false; }
