#include "fills/GsGradientFillData.h"

#include "fills/buildFillMeshes.h"
#include "fills/tessellateFillBoundary.h"
#include "host/ZxGeCurve2d.h"
#include "host/ZxGeEntityType.h"
#include "host/ZxGiGradientFill.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <utility>

namespace {

GsGradient gradientOf(const ZxGiGradientFill& fill) {
    GsGradient gradient{
        .kind = fill.gradientType(), .shift = float(fill.gradientShift()), .angle = fill.gradientAngle()};
    for (const ZxCmColor& color : fill.gradientColors())
        if (gradient.colorCount < gradient.colors.size())
            gradient.colors[gradient.colorCount++] = {color.red() / 255.0f, color.green() / 255.0f,
                                                      color.blue() / 255.0f};
    return gradient;
}

bool hasCurvesIn(const GsFillEdgeLoops& loops) {
    return std::ranges::any_of(loops.loops(), [](const GsFillEdgeLoops::Loop& loop) {
        return std::ranges::any_of(loop.pieces, [](const GsFillEdgeLoops::Piece& piece) {
            return piece.curve->type() != kLine2d && piece.curve->type() != kLineSeg2d;
        });
    });
}

} // namespace

GsGradientFillData::GsGradientFillData(GsPtr<GsFillEdgeLoops> loops)
    : GsFillData(std::move(loops)), m_hasCurves(hasCurvesIn(*m_loops)) {}
GsGradientFillData::GsGradientFillData(const ZxGiGradientFill& fill, GsPtr<GsFillEdgeLoops> loops)
    : GsFillData(std::move(loops)), m_gradient(gradientOf(fill)), m_hasCurves(hasCurvesIn(*m_loops)) {}
GsGradientFillData::~GsGradientFillData() = default;

void GsGradientFillData::build(VYR::Devices::AVirtualDevice* device) {
    m_fillMesh = m_outlineMesh = nullptr;
    FillBoundary boundary;
    if (!tessellateFillBoundary(*m_loops, deviation, boundary))
        return;
    std::vector<ZxGePoint3d> vertices;
    std::vector<int32_t> triangles;
    if (!triangulateFillArea(boundary, vertices, triangles))
        return;
    AreaMeshes meshes = buildAreaMeshes(device, boundary, vertices, triangles, referencePoint());
    m_fillMesh = std::move(meshes.area);
    m_outlineMesh = std::move(meshes.outline);
}

void GsGradientFillData::refine(double wantedDeviation) {
    constexpr double reserve = 4; // coming a little nearer still needs nothing new
    const std::lock_guard lock(m_mutex);
    if (!m_hasCurves || wantedDeviation >= deviation)
        return;
    deviation = wantedDeviation / reserve;
    m_isBuilt = false;
}

GsFillData::Mesh GsGradientFillData::builtMesh(Mesh GsGradientFillData::*mesh, VYR::Devices::AVirtualDevice* device) {
    const std::lock_guard lock(m_mutex);
    if (!std::exchange(m_isBuilt, true))
        build(device);
    return this->*mesh;
}
GsFillData::Mesh GsGradientFillData::buildFillMesh(VYR::Devices::AVirtualDevice* device) {
    return builtMesh(&GsGradientFillData::m_fillMesh, device);
}
GsFillData::Mesh GsGradientFillData::buildOutlineMesh(VYR::Devices::AVirtualDevice* device) {
    return builtMesh(&GsGradientFillData::m_outlineMesh, device);
}
