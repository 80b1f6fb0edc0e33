#include "drawables/primitives/GsEndlessLine.h"

namespace {

VYR::Objects::double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }

} // namespace

GsXLine::GsXLine(const ZxGePoint3d& point, const ZxGePoint3d& through, uint32_t drawFlags)
    : GsGeometry(drawFlags),
      m_line(new VYR::Objects::XLine<double>(toDouble3(point), toDouble3(through) - toDouble3(point))) {}

GsRay::GsRay(const ZxGePoint3d& start, const ZxGePoint3d& through, uint32_t drawFlags)
    : GsGeometry(drawFlags),
      m_line(new VYR::Objects::Ray<double>(toDouble3(start), toDouble3(through) - toDouble3(start))) {}
