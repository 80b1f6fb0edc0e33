/*
 * Triangulates an area and its outline together on the first request for either and keeps both.
 * makeFor sets another deviation and clears the built flag, so the next request builds anew;
 * isMadeFor tells whether that is needed. The mutex covers deviation, flag and kept meshes in
 * these methods.
 */
#include "fills/GsGradientFillData.h"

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
    // Colours after the second are dropped. Components go from 0..255 to 0..1, so 51 becomes 0.2.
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

AreaMeshes GsGradientFillData::build(VYR::Devices::AVirtualDevice* device, double wantedDeviation,
                                     const VYR::Objects::SBox3* part) const {
    FillBoundary boundary;
    std::vector<ZxGePoint3d> vertices;
    std::vector<int32_t> triangles;
    if (!tessellateFillBoundary(*m_loops, wantedDeviation, boundary, part) ||
        !triangulateFillArea(boundary, vertices, triangles))
        return {};
    return buildAreaMeshes(device, boundary, vertices, triangles, referencePoint());
}

bool GsGradientFillData::isMadeFor(double wantedDeviation) {
    const std::lock_guard lock(m_mutex);
    const bool isWanted = m_isBuilt || m_gradient; // a gradient needs the whole in any case
    // Straight boundaries are exact at any deviation. A curved area of one colour that isn't built
    // yet gets false, however coarse the wish.
    return !m_hasCurves || (isWanted && wantedDeviation >= deviation);
}

void GsGradientFillData::makeFor(double wantedDeviation) {
    const std::lock_guard lock(m_mutex);
    const double least = wantedDeviation / kReserve;
    // With a deviation of 1, a wish for 0.4 sets 0.1, so wishes down to 0.1 need nothing new. A
    // wish for 8 coarsens it to 2, but one for 2 leaves it at 1.
    deviation = wantedDeviation >= deviation ? std::max(deviation, least) : least;
    m_isBuilt = false;
}

AreaMeshes GsGradientFillData::closeUp(const VYR::Objects::SBox3& part, double wantedDeviation,
                                       VYR::Devices::AVirtualDevice* device) {
    // Runs without the lock, because buildFillMesh takes it and a std::mutex can't be locked twice
    // by one thread.
    AreaMeshes meshes = build(device, wantedDeviation, &part);
    // A gradient runs over the whole area.
    const Mesh whole = m_gradient && meshes.area ? buildFillMesh(device) : nullptr;
    if (whole)
        meshes.area->ModelBox(whole->ModelBox());
    return meshes;
}

const AreaMeshes& GsGradientFillData::built(VYR::Devices::AVirtualDevice* device) {
    // Needs the lock held. The flag is set even if the boundary yields nothing, so an empty area
    // isn't tried again at each request.
    if (!std::exchange(m_isBuilt, true))
        m_meshes = build(device, deviation, nullptr);
    return m_meshes;
}
GsFillData::Mesh GsGradientFillData::buildFillMesh(VYR::Devices::AVirtualDevice* device) {
    const std::lock_guard lock(m_mutex);
    return built(device).area;
}
GsFillData::Mesh GsGradientFillData::buildOutlineMesh(VYR::Devices::AVirtualDevice* device) {
    const std::lock_guard lock(m_mutex);
    return built(device).outline;
}
