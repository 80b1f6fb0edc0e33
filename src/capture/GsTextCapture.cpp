// Texts of host entities. None are recorded yet.

#include "capture/GsGeometryCollector.h"

// Serves both text calls of the geometry interface; the last argument is null when the entity gave
// no advances.
bool GsGeometryCollector::text(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&, const wchar_t*, int32_t,
                               bool, const ZxGiTextStyle&, const double*) {
    return false;
}
bool GsGeometryCollector::textStandardStyle(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&, double,
                                            double, double, const wchar_t*) {
    return false;
}
