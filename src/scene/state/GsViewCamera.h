#pragma once

#include "common/GsStamped.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "older/KV_Matrix.h"

#include <algorithm>

/// The camera of a view with the directions and matrices that follow from it. Each value carries a stamp, and each
/// derived one is rebuilt only when something that it depends on is newer. Part of GsViewParameters, no locks.
class GsViewCamera {
public:
    GsStamped<ZxGePoint3d> position{{0, 0, -5}}; ///< mirrored through the target in mirror mode
    GsStamped<ZxGePoint3d> target;
    GsStamped<ZxGeVector3d> upVector{{0, 1, 0}};
    GsStamped<double> fieldWidth{1.0};
    GsStamped<double> fieldHeight{1.0};
    GsStamped<int32_t> projection{0}; ///< 0 parallel, 1 perspective
    GsStamped<double> orthoRange{4.0};
    GsStamped<double> depthScale{0.05};
    GsStamped<double> pixelAspect{1.0};
    GsStamped<ZxGePoint2d> viewportCorner0{{0, 0}};
    GsStamped<ZxGePoint2d> viewportCorner1{{1, 1}};
    GsStamped<bool> stretchToViewport{false};
    GsStamped<int32_t> depthBits{16};

    GsViewCamera();
    /// Another camera's values and caches.
    void assign(const GsViewCamera& other) { *this = other; }
    void copyFrom(const GsViewCamera& other) { *this = other; }

    bool isPerspective() const noexcept { return projection == 1; }
    double distance() const { return (target.value - position.value).length(); }

    void setFieldWidth(double width);
    void setProjection(int32_t kind);
    void setViewportCorners(const ZxGePoint2d& corner0, const ZxGePoint2d& corner1);
    /// Turns the eye about the target: first about the up direction, then about the side direction. Radians.
    void orbit(double angle1, double angle2);
    /// Turns the up direction about the line of sight.
    void roll(double angle);

    /// Brings everything derived up to date.
    void refresh(bool force = false);
    void updateDirection(bool force);
    void updateProjection(bool force);
    void updateViewingMatrix(bool force);

    const ZxGeVector3d& sightDirection() const noexcept { return m_sight; }
    const ZxGeVector3d& upDirection() const noexcept { return m_up; }
    const ZxGeVector3d& sideDirection() const noexcept { return m_side; }
    const GsStamped<KV_Matrix>& worldToView() const noexcept { return m_worldToView; }
    const GsStamped<KV_Matrix>& projectionMatrix() const noexcept { return m_projection; }
    const GsStamped<KV_Matrix>& deviceMatrix() const noexcept { return m_device; }
    const GsStamped<KV_Matrix>& worldToClip() const noexcept { return m_worldToClip; }
    const GsStamped<KV_Matrix>& worldToDevice() const noexcept { return m_worldToDevice; }
    /// The newest stamp that any refresh has seen.
    uint64_t latestStamp() const noexcept { return m_latestStamp; }

private:
    GsStamped<ZxGeVector3d> m_sight;
    GsStamped<ZxGeVector3d> m_up;
    GsStamped<ZxGeVector3d> m_side;
    GsStamped<KV_Matrix> m_worldToView;
    GsStamped<KV_Matrix> m_projection;
    GsStamped<KV_Matrix> m_device;
    GsStamped<KV_Matrix> m_worldToClip;
    GsStamped<KV_Matrix> m_worldToDevice;
    uint64_t m_latestStamp = 0;
};
