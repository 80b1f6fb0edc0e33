#pragma once

#include "common/GsPtr.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "render/device/ARenderCamera.h"
#include "render/geometry/SBox.h"
#include "worlds/GsLocaleStrategy.h"

#include <array>
#include <cstdint>

/// Camera of a draw view as the host describes it. Plain values.
struct GsDrawCameraGeometry {
    GsPtr<GsLocaleStrategy> localeStrategy; ///< null: the default
    ZxGePoint3d eye{0, 0, -5};
    ZxGePoint3d target{0, 0, 0};
    ZxGeVector3d up{0, 1, 0};
    double nearFraction = 0.05; ///< near plane of a perspective, as a part of the distance to the target
    bool perspective = true;
    bool rightHanded = false; ///< true: x isn't mirrored
};

/// The visible field at the target, in world units and in pixels.
struct GsDrawCameraViewport {
    double fieldWidth = 1.0;
    double fieldHeight = 1.0;
    int32_t pixelWidth = 0;
    int32_t pixelHeight = 0;
    bool keepAspect = false; ///< the field fills the pixels as it is

    /// The field keeps its form: what the pixels have to spare in one direction shows more of the scene.
    void fitToPixels();
};

/// Turns the host's description of a camera into the render library's and keeps that until something really changes.
/// Each draw view has one, on the draw thread; others make their own where they need it.
class GsDrawCamera {
public:
    GsDrawCamera();
    /// The copy makes a render camera of its own.
    GsDrawCamera(const GsDrawCamera& other);
    GsDrawCamera& operator=(const GsDrawCamera&) = delete;

    /// The offsets move the picture, in parts of half its size.
    void update(const GsDrawCameraGeometry& geometry, const GsDrawCameraViewport& viewport,
                std::array<float, 2> offsets = {});
    /// What a parallel camera has to see between its near and its far plane. Previews that leave the scene widen that
    /// in steps, for each makes everything else draw again.
    void setSceneBox(const VYR::Objects::SBox3& box, const VYR::Objects::SBox3& previews = {});
    const VYR::Objects::SBox3& sceneBox() const { return m_sceneBox; }

    /// Owned by this camera, until its next change.
    VYR::Devices::ARenderCamera* renderCamera();
    /// Of the last change.
    uint64_t stamp() const { return m_stamp; }
    const GsDrawCameraGeometry& geometry() const { return m_geometry; }
    const GsDrawCameraViewport& viewport() const { return m_viewport; }

private:
    struct Depths {
        double near = 0.01, far = 1000;
        bool operator==(const Depths&) const = default;
    };
    void changed();
    VYR::Objects::Matrix4<double> viewMatrix() const;
    Depths sceneDepths(const VYR::Objects::Matrix4<double>& view, const GsDrawCameraViewport& field) const;
    VYR::Objects::Matrix4<double> parallelProjection(const VYR::Objects::Matrix4<double>& view,
                                                     const GsDrawCameraViewport& field) const;
    void extendOrthoDepthRange(const VYR::Objects::Matrix4<double>& view, const GsDrawCameraViewport& field,
                               double& near, double& far) const;

    GsDrawCameraGeometry m_geometry;
    GsDrawCameraViewport m_viewport;
    std::array<float, 2> m_offsets{};
    VYR::Objects::SBox3 m_sceneBox;
    Depths m_spare{0, 0}; ///< before and behind the scene, for previews
    uint64_t m_stamp;
    VYR::Objects::AutoPtr<VYR::Devices::ARenderCamera> m_renderCamera;
};
