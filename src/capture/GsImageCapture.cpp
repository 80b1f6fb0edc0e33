// Images and owner-drawn content of host entities. None are recorded yet.

#include "capture/GsGeometryCollector.h"

// The parameters have no names because nothing reads them: a call changes neither the collector
// nor its batcher, so a run of primitives that is open there stays open across it.
bool GsGeometryCollector::image(const ZxGiImageBGRA32&, const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&,
                                uint32_t) {
    return false;
}
bool GsGeometryCollector::gdiDrawable(ZxGiGdiDrawable*, const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&) {
    return false;
}
bool GsGeometryCollector::rasterImageDc(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&,
                                        const ZxGeMatrix2d&, ZxDbObjectId, uint32_t, uint32_t) {
    return false;
}
// Neither rectangle nor owner-draw object is looked at, so null is as good as any pointer here.
bool GsGeometryCollector::ownerDrawDc(const ZxGePoint3d&, const ZxGePoint3d&, ZxGiHostOwnerDraw*) { return false; }
bool GsGeometryCollector::ownerDraw2d(const ZxGePoint3d&, const ZxGePoint3d&, OwnerDraw*) { return false; }
