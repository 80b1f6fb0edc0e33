// Clip boundaries of host entities. None are recorded yet.

#include "capture/GsGeometryCollector.h"

bool GsGeometryCollector::pushClipBoundary(const ZxGiClipBoundary*) { return false; }
void GsGeometryCollector::popClipBoundary() {}
