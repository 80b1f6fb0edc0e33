/*
 * Builds the dashes and dots of a hatch together on the first request for either, and its filled
 * area separately, each behind its own once flag. What was built first stays, so a deviation set
 * later has no effect on a finished area.
 */
#include "fills/GsHatchTesseData.h"

#include "fills/GsGradientFillData.h"
#include "fills/buildFillMeshes.h"
#include "host/ZxGiHatchPattern.h"
#include "render/device/VertexMemory.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>

namespace {

bool isDensePattern(const std::vector<ZxHatchPatLine>& pattern, const VYR::Objects::SBox3& bounds) {
    constexpr double linesAcross = 50;
    if (bounds.IsEmpty())
        return false;
    const VYR::Objects::double3 size = bounds.mMax - bounds.mMin;
    // With a widest spacing of 2, a hatch is dense once its longer side exceeds 100.
    return std::max(size.x, size.y) > linesAcross * widestHatchSpacing(pattern);
}

} // namespace

GsHatchTesseData::GsHatchTesseData(const ZxGiHatchPattern& pattern, GsPtr<GsFillEdgeLoops> loops)
    : GsFillData(std::move(loops)) {
    for (const ZxGiHatchPatternDefinition& line : pattern.patternLines())
        m_patternLines.push_back(
            {line.angle(), line.baseX(), line.baseY(), line.offsetX(), line.offsetY(), line.dashList()});
    m_isDense = isDensePattern(m_patternLines, bounds());
}
GsHatchTesseData::~GsHatchTesseData() = default;

void GsHatchTesseData::buildLines(VYR::Devices::AVirtualDevice* device) {
    constexpr size_t kMost = 1'000'000;
    std::vector<HatchDash> dashes;
    // A dash takes two vertices, hence half the room: space for 600,000 vertices allows 300,000
    // dashes.
    if (tessellateHatch(m_patternLines, *m_loops, std::min(kMost, VYR::Devices::VertexRoom() / 2), dashes) ==
        Quor::ErrorStatus::eLimitReached) {
        // Called inside the once block of the lines, which works because the area has a flag of
        // its own.
        m_lineMesh = getSolidMesh(device);
        return;
    }
    HatchMeshes meshes = buildHatchLineMesh(device, dashes, referencePoint());
    m_lineMesh = std::move(meshes.lines);
    m_pointMesh = std::move(meshes.points);
}

GsFillData::Mesh GsHatchTesseData::getLineMesh(VYR::Devices::AVirtualDevice* device) {
    std::call_once(m_linesBuilt, [&] { buildLines(device); });
    return m_lineMesh;
}
GsFillData::Mesh GsHatchTesseData::getPointMesh(VYR::Devices::AVirtualDevice* device) {
    std::call_once(m_linesBuilt, [&] { buildLines(device); });
    return m_pointMesh;
}
GsFillData::Mesh GsHatchTesseData::getSolidMesh(VYR::Devices::AVirtualDevice* device) {
    std::call_once(m_solidBuilt, [&] {
        GsGradientFillData area(m_loops);
        // Must be set before the mesh is asked for, as building reads it.
        area.deviation = deviation;
        m_solidMesh = area.buildFillMesh(device);
    });
    return m_solidMesh;
}
