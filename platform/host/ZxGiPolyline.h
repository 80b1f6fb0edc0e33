// Describes one polyline to the geometry calls; its arrays are borrowed.
#pragma once
#include "host/Forward.h"

class ZxGiPolyline {
public:
    ZxGiPolyline(uint32_t n, const ZxGePoint3d* points, const ZxGeVector3d* normal = nullptr, int64_t baseMarker = -1)
        : count_(n), points_(points), normal_(normal), baseMarker_(baseMarker) {}
    uint32_t pointCount() const { return count_; }
    const ZxGePoint3d* points() const { return points_; }
    const ZxGeVector3d* normal() const { return normal_; }
    int64_t baseMarker() const { return baseMarker_; }
    // 1: the linetype runs end to end.
    uint32_t linetypeGeneration() const { return linetypeGeneration_; }
    // Both may be null. A non-zero flag at i: vertices i-1, i, i+1 lie on an arc.
    const int64_t* perVertexMarkers() const { return markers_; }
    const uint8_t* perVertexArcFlags() const { return arcFlags_; }
    void setLinetypeGeneration(uint32_t value) { linetypeGeneration_ = value; }
    void setPerVertexMarkers(const int64_t* markers) { markers_ = markers; }
    void setPerVertexArcFlags(const uint8_t* flags) { arcFlags_ = flags; }

private:
    uint32_t count_;
    const ZxGePoint3d* points_;
    const ZxGeVector3d* normal_;
    int64_t baseMarker_;
    uint32_t linetypeGeneration_ = 0;
    const int64_t* markers_ = nullptr;
    const uint8_t* arcFlags_ = nullptr;
};
