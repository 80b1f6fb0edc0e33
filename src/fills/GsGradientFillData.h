#pragma once

#include "common/GsColorMath.h"
#include "fills/GsFillData.h"
#include "fills/buildFillMeshes.h"

#include <array>
#include <mutex>
#include <optional>

class ZxGiGradientFill;

/// How the colours of a filled area run from its first to its second.
struct GsGradient {
    uint32_t kind = 0; ///< as the host counts them, 0 to 8
    uint32_t colorCount = 0;
    std::array<GsRgb, 2> colors = {};
    float shift = 0;
    double angle = 0;
};

/// An area of one colour or of a gradient.
class GsGradientFillData final : public GsFillData {
public:
    GsGradientFillData(GsPtr<GsFillEdgeLoops> loops);
    GsGradientFillData(const ZxGiGradientFill& fill, GsPtr<GsFillEdgeLoops> loops);
    ~GsGradientFillData() override;

    bool isSingleMesh() const override { return true; }
    /// None for an area of one colour.
    const std::optional<GsGradient>& gradient() const noexcept { return m_gradient; }

    static constexpr double kReserve = 4; ///< coming a little nearer still needs nothing new
    /// Whether the meshes end that near to their curves and are there, or will be.
    bool isMadeFor(double wantedDeviation);
    /// They are made anew when they are asked for next.
    void makeFor(double wantedDeviation);
    /// What they would have in a part of the plane alone.
    AreaMeshes closeUp(const VYR::Objects::SBox3& part, double wantedDeviation, VYR::Devices::AVirtualDevice* device);
    /// Null when the boundary encloses nothing.
    Mesh buildFillMesh(VYR::Devices::AVirtualDevice* device);
    Mesh buildOutlineMesh(VYR::Devices::AVirtualDevice* device);

private:
    const AreaMeshes& built(VYR::Devices::AVirtualDevice* device);
    AreaMeshes build(VYR::Devices::AVirtualDevice* device, double wantedDeviation,
                     const VYR::Objects::SBox3* part) const;

    const std::optional<GsGradient> m_gradient;
    const bool m_hasCurves;
    std::mutex m_mutex;
    bool m_isBuilt = false;
    AreaMeshes m_meshes;
};
