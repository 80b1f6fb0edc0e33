// Polygon sets, solids, splines and symbols of host entities. None are recorded yet.

#include "capture/GsGeometryCollector.h"

// No argument is read, so null arrays and a count of zero need no check here. The false tells the
// caller to go on with its next figure.
bool GsGeometryCollector::polyPolygon(uint32_t, const uint32_t*, const ZxGePoint3d*, const uint32_t*,
                                      const ZxGePoint3d*, const ZxCmEntityColor*, const uint32_t*,
                                      const ZxCmEntityColor*, const ZxCmTransparency*) {
    return false;
}
// The solids answer at once: nothing is pushed, flushed or set before the false, so a pending fill
// or line stays as it was.
bool GsGeometryCollector::torus(const ZxGePoint3d&, double, double, const ZxGeVector3d&) { return false; }
bool GsGeometryCollector::cylinder(const ZxGePoint3d&, const ZxGeVector3d&, double) { return false; }
bool GsGeometryCollector::cone(const ZxGePoint3d&, const ZxGeVector3d&, double) { return false; }
bool GsGeometryCollector::box(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&, const ZxGeVector3d&) {
    return false;
}
bool GsGeometryCollector::sphere(const ZxGePoint3d&, double) { return false; }
bool GsGeometryCollector::spline(uint32_t, const ZxArray<ZxGePoint3d>&, const ZxArray<double>&, const ZxArray<double>&,
                                 double) {
    return false;
}
// symbolWithTransforms calls this once per instance and ignores the result, so its transforms,
// colours and markers are still set.
bool GsGeometryCollector::symbol(ZxGiSymbol&) { return false; }
