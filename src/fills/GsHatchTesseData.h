#pragma once

#include "fills/GsFillData.h"
#include "host/ZxHatchPatLine.h"

#include <mutex>
#include <vector>

class ZxGiHatchPattern;

/// An area with a hatch pattern: its dashes as lines and points, or the whole area where they would run into each
/// other.
class GsHatchTesseData final : public GsFillData {
public:
    GsHatchTesseData(const ZxGiHatchPattern& pattern, GsPtr<GsFillEdgeLoops> loops);
    ~GsHatchTesseData() override;

    bool isSingleMesh() const override { return false; }

    /// The dashes; the area when there are too many of them. Null when there are none, or when the pattern is damaged.
    Mesh getLineMesh(VYR::Devices::AVirtualDevice* device);
    /// The dots; null for most patterns.
    Mesh getPointMesh(VYR::Devices::AVirtualDevice* device);
    /// The area, for a hatch that is seen from afar.
    Mesh getSolidMesh(VYR::Devices::AVirtualDevice* device);
    /// Whether the lines run into each other from afar.
    bool isDense() const noexcept { return m_isDense; }

private:
    void buildLines(VYR::Devices::AVirtualDevice* device);

    std::vector<ZxHatchPatLine> m_patternLines;
    bool m_isDense;
    std::once_flag m_linesBuilt, m_solidBuilt;
    Mesh m_lineMesh, m_pointMesh, m_solidMesh;
};
