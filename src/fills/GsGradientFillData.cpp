#include "fills/GsGradientFillData.h"

#include "fills/buildFillMeshes.h"
#include "fills/tessellateFillBoundary.h"
#include "host/ZxGiGradientFill.h"
#include "render/meshes/SimpleMesh.h"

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

} // namespace

GsGradientFillData::GsGradientFillData(GsPtr<GsFillEdgeLoops> loops) : GsFillData(std::move(loops)) {}
GsGradientFillData::GsGradientFillData(const ZxGiGradientFill& fill, GsPtr<GsFillEdgeLoops> loops)
    : GsFillData(std::move(loops)), m_gradient(gradientOf(fill)) {}
GsGradientFillData::~GsGradientFillData() = default;

void GsGradientFillData::build(VYR::Devices::AVirtualDevice* device) {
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

GsFillData::Mesh GsGradientFillData::buildFillMesh(VYR::Devices::AVirtualDevice* device) {
    std::call_once(m_built, [&] { build(device); });
    return m_fillMesh;
}
GsFillData::Mesh GsGradientFillData::buildOutlineMesh(VYR::Devices::AVirtualDevice* device) {
    std::call_once(m_built, [&] { build(device); });
    return m_outlineMesh;
}
