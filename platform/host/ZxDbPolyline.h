// Lightweight polyline: vertices with bulges and widths on a plane. A status other than eOk means "no widths" or "skip
// the segment".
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
    // kNone: no segment starts there, or it has no length.
    SegType segType(unsigned i) const;
    // World coordinates.
    Quor::ErrorStatus getLineSegAt(unsigned i, ZxGeLineSeg3d& line) const;
    Quor::ErrorStatus getArcSegAt(unsigned i, ZxGeCircArc3d& arc) const;
    Quor::ErrorStatus getBulgeAt(unsigned i, double& bulge) const;

    bool hasPlinegen() const { return plinegen_; }
    void setPlinegen(bool on) { plinegen_ = on; }
    ZxGeVector3d normal() const { return normal_; }
    void setNormal(const ZxGeVector3d& normal) { normal_ = normal; }
    double thickness() const { return thickness_; }
    void setThickness(double thickness) { thickness_ = thickness; }
    double elevation() const { return elevation_; }
    void setElevation(double elevation) { elevation_ = elevation; }
    void setClosed(bool on) { closed_ = on; }

    virtual bool isClosed() const { return closed_; }
    virtual ZxGeMatrix3d planeToWorld() const;
    // Fails without vertices.
    virtual Quor::ErrorStatus getStartPoint(ZxGePoint3d& point) const;

    bool worldDraw(ZxGiWorldDraw* draw) override;
    bool bounds(ZxDbExtents& extents) const override;

private:
    bool plinegen_ = false, closed_ = false;
    ZxGeVector3d normal_{0, 0, 1};
    double thickness_ = 0, elevation_ = 0;
};
