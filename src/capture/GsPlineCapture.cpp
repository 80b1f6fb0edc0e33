// Lightweight polylines of host entities. None are recorded yet.

#include "capture/GsGeometryCollector.h"

bool GsGeometryCollector::pline(const ZxDbPolyline&, uint32_t, uint32_t) { return false; }
