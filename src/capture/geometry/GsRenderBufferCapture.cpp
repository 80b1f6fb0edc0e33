// Buffers that host entities hand over ready to draw. None are recorded yet.

#include "capture/GsGeometryCollector.h"

bool GsGeometryCollector::renderBuffer(const ZxGiRenderBufferDescription&) { return false; }
bool GsGeometryCollector::renderBuffer2(const QOR::ZxGiRenderBuffer&, const ZxGiFaceData*, const void*) {
    return false;
}
bool GsGeometryCollector::pointCloud(const ZxGiPointCloud&) { return false; }
