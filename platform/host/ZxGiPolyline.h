/// Describes one polyline to the geometry calls; its arrays are borrowed.
#pragma once
#include "host/Forward.h"

class ZxGiPolyline {
public:
    ZxGiPolyline(uint32_t n, const ZxGePoint3d* points, const ZxGeVector3d* normal = nullptr, int64_t baseMarker = -1)
        : m_count(n), m_points(points), m_normal(normal), m_baseMarker(baseMarker) {}
    uint32_t pointCount() const { return m_count; }
    const ZxGePoint3d* points() const { return m_points; }
    const ZxGeVector3d* normal() const { return m_normal; }
    int64_t baseMarker() const { return m_baseMarker; }
    /// 1: the linetype runs end to end.
    uint32_t linetypeGeneration() const { return m_linetypeGeneration; }
    /// Both may be null. A non-zero flag at i: vertices i-1, i, i+1 lie on an arc.
    const int64_t* perVertexMarkers() const { return m_markers; }
    const uint8_t* perVertexArcFlags() const { return m_arcFlags; }
    void setLinetypeGeneration(uint32_t value) { m_linetypeGeneration = value; }
    void setPerVertexMarkers(const int64_t* markers) { m_markers = markers; }
    void setPerVertexArcFlags(const uint8_t* flags) { m_arcFlags = flags; }

private:
    uint32_t m_count;
    const ZxGePoint3d* m_points;
    const ZxGeVector3d* m_normal;
    int64_t m_baseMarker;
    uint32_t m_linetypeGeneration = 0;
    const int64_t* m_markers = nullptr;
    const uint8_t* m_arcFlags = nullptr;
};
