// Lines without end and ellipses of host entities. None are recorded yet.

#include "capture/GsGeometryCollector.h"

bool GsGeometryCollector::xline(const ZxGePoint3d&, const ZxGePoint3d&) { return false; }
bool GsGeometryCollector::ray(const ZxGePoint3d&, const ZxGePoint3d&) { return false; }
bool GsGeometryCollector::ellipticalArc(const ZxGePoint3d&, const ZxGeVector3d&, double, double, double, double, double,
                                        uint32_t) {
    return false;
}
