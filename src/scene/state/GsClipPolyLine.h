#pragma once

#include "common/GsBounds.h"
#include "host/ZxGeEntity3d.h"
#include "host/ZxGeImpEntity3d.h"
#include "host/ZxGePoint3d.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <vector>

struct GsClipSet;
class GsSectioning;
class GsViewState;

/// A closed polygon that cuts what is drawn, as a geometry entity of the host. Copies are independent.
class GsImpClipPolyLine final : public ZxGeImpEntity3d {
public:
    GsImpClipPolyLine(std::vector<ZxGePoint3d> points, uint8_t clipSwitch);
    GsImpClipPolyLine(const GsImpClipPolyLine&);
    ~GsImpClipPolyLine() override;

    bool isKindOf(int type, bool flag) const override;
    int type(bool flag) const override;
    std::unique_ptr<ZxGeImpEntity3d> copy() const override { return std::make_unique<GsImpClipPolyLine>(*this); }
    bool isEqualTo(const ZxGeImpEntity3d& other) const override;
    void transformBy(const ZxGeMatrix3d& matrix) override;
    /// Whether the point lies in the box around the polygon.
    bool isOn(const ZxGePoint3d& point) const override;

    const std::vector<ZxGePoint3d>& points() const noexcept { return m_points; }
    uint8_t clipSwitch() const noexcept { return m_clipSwitch; }
    /// The same for all render nodes that the polygon cuts.
    VYR::Objects::ClipPolyline<double>* outline() const;

    GsBounds box; ///< of what the boundary's owner says it cuts; transforming the polygon leaves it alone

private:
    std::vector<ZxGePoint3d> m_points;
    mutable VYR::Objects::AutoPtr<VYR::Objects::ClipPolyline<double>> m_outline; ///< made when somebody asks for it
    uint8_t m_clipSwitch;
};

/// Adds a boundary to a clip set: its polygon where the walk is now, and its front and back planes. False, and nothing
/// added, without points.
bool appendBoundaryEntities(const GsSectioning& boundary, GsViewState& view, GsClipSet& clipSet);
