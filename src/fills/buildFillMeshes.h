#pragma once

#include "fills/GsFillData.h"
#include "fills/hatchPatternLines.h"
#include "fills/triangulateFillArea.h"

#include <span>
#include <vector>

// Meshes of fills for the render library, relative to an origin. Null when there is nothing to show. Any thread.

struct AreaMeshes {
    GsFillData::Mesh area, outline;
};
/// The triangles as triangulateFillArea lists them. Neighbours share their vertices all along, so that no pixel is left
/// out or drawn twice between them, however the area is turned.
AreaMeshes buildAreaMeshes(VYR::Devices::AVirtualDevice* device, const FillBoundary& boundary,
                           const std::vector<ZxGePoint3d>& vertices, const std::vector<int32_t>& triangles,
                           const VYR::Objects::double3& origin);

struct HatchMeshes {
    GsFillData::Mesh lines, points;
};
/// Dashes without length become points.
HatchMeshes buildHatchLineMesh(VYR::Devices::AVirtualDevice* device, std::span<const HatchDash> dashes,
                               const VYR::Objects::double3& origin);
