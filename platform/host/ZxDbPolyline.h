/// Lightweight polyline: vertices with bulges and widths on a plane. A status other than eOk means "no widths" or "skip
/// the segment".
#pragma once
#include "host/ZxDbEntity.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGeVector3d.h"
#include <vector>

class ZxDbPolyline : public ZxDbEntity {
    ZXRX_CLASS(ZxDbPolyline)
    struct Vertex {
        ZxGePoint2d point;
        double bulge = 0; // tangent of a quarter of the arc's angle, positive counter-clockwise
        double startWidth = 0, endWidth = 0;
    };
    std::vector<Vertex> vertices;

    unsigned numVerts() const { return unsigned(vertices.size()); }
    Quor::ErrorStatus getWidthsAt(unsigned i, double& start, double& end) const;
    enum SegType { kLine = 0, kArc = 1, kNone = 2 };
    /// kNone: no segment starts there, or it has no length.
    SegType segType(unsigned i) const;
    /// World coordinates.
    Quor::ErrorStatus getLineSegAt(unsigned i, ZxGeLineSeg3d& line) const;
    Quor::ErrorStatus getArcSegAt(unsigned i, ZxGeCircArc3d& arc) const;
    Quor::ErrorStatus getBulgeAt(unsigned i, double& bulge) const;

    bool hasPlinegen() const { return m_plinegen; }
    void setPlinegen(bool on) { m_plinegen = on; }
    ZxGeVector3d normal() const { return m_normal; }
    void setNormal(const ZxGeVector3d& normal) { m_normal = normal; }
    double thickness() const { return m_thickness; }
    void setThickness(double thickness) { m_thickness = thickness; }
    double elevation() const { return m_elevation; }
    void setElevation(double elevation) { m_elevation = elevation; }
    void setClosed(bool on) { m_closed = on; }

    virtual bool isClosed() const { return m_closed; }
    virtual ZxGeMatrix3d planeToWorld() const;
    /// Fails without vertices.
    virtual Quor::ErrorStatus getStartPoint(ZxGePoint3d& point) const;

    bool worldDraw(ZxGiWorldDraw* draw) override;
    bool bounds(ZxDbExtents& extents) const override;

private:
    bool m_plinegen = false, m_closed = false;
    ZxGeVector3d m_normal{0, 0, 1};
    double m_thickness = 0, m_elevation = 0;
};
