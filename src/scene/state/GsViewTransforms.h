#pragma once

#include "host/ZxGeMatrix3d.h"
#include "older/KV_Matrix.h"

#include <cstdint>
#include <vector>

class GsViewParameters;

/// The model transforms of a view's scene walk, with the matrices from model to view and device that follow from the
/// topmost one. Products are rebuilt only when the top or the view parameters changed. Member of GsViewState, main
/// thread.
class GsViewTransforms {
public:
    GsViewTransforms();

    /// The lower-left device pixel of the view.
    void setViewportOrigin(int32_t x, int32_t y);

    ZxGeMatrix3d viewportDeviceMatrix(const GsViewParameters& parameters) const;
    /// World to view, mirroring included.
    KV_Matrix viewingTransform(const GsViewParameters& parameters) const;
    /// Topmost model transform times the inverse of the mirroring.
    const KV_Matrix& refreshStackProduct(const GsViewParameters& parameters);
    const ZxGeMatrix3d& refreshedStackProduct(const GsViewParameters& parameters);
    /// Model to view.
    const ZxGeMatrix3d& cachedMatrix(const GsViewParameters& parameters);
    /// Topmost model transform as a host matrix, mirroring taken out.
    const ZxGeMatrix3d& currentMatrix(const GsViewParameters& parameters) { return refreshedStackProduct(parameters); }
    /// Model to the view volume, in which x and y run from -1 to 1.
    const ZxGeMatrix3d& deviceFromModel(const GsViewParameters& parameters);
    const ZxGeMatrix3d& modelFromDevice() const noexcept { return m_modelFromDevice; }
    const ZxGeMatrix3d& worldToDevice(const GsViewParameters& parameters, bool withOrigin);
    KV_Matrix topToDevice(const GsViewParameters& parameters) const;
    ZxGeMatrix3d modelToDevice(const GsViewParameters& parameters) const;

    /// Recomputes the pixel size at the top of the stack.
    void update(const GsViewParameters& parameters);
    /// Size of one device pixel in units of the current model.
    double pixelSize() const noexcept { return m_pixelSizes.back(); }
    /// Duplicates the pixel size for a pushed transform.
    void pushTop();
    void popPixelSize();

    const KV_Matrix& top() const noexcept { return m_matrices.back(); }
    size_t depth() const noexcept { return m_matrices.size(); }
    void push(const KV_Matrix& matrix) { m_matrices.push_back(matrix); }
    void pop();
    /// Pushes the matrix as the transform in force, with its pixel size.
    void enter(const KV_Matrix& matrix, const GsViewParameters& parameters);
    void leave();
    void replaceTop(const KV_Matrix& matrix) { m_matrices.back() = matrix; }
    void resetStack(const KV_Matrix& base);

    void markProjectionDirty() noexcept { m_projectionDirty = true; }

private:
    void rebuildNormalisedProjection(const GsViewParameters& parameters);

    KV_Matrix m_origin;
    uint64_t m_seenParametersStamp = 0;
    uint64_t m_seenMirror = 0;
    uint64_t m_seenTop = 0;
    bool m_modelToViewStale = true;
    bool m_deviceFromModelStale = true;
    ZxGeMatrix3d m_modelToView;
    KV_Matrix m_topTimesInverseMirror;
    ZxGeMatrix3d m_topTimesInverseMirrorHost;
    ZxGeMatrix3d m_deviceFromModel;
    ZxGeMatrix3d m_modelFromDevice;
    ZxGeMatrix3d m_normalisedProjection;
    bool m_projectionDirty = true;

    struct DeviceKeys {
        int32_t mirrorMode = 0;
        uint64_t camera = 0, origin = 0, device = 0;
        bool operator==(const DeviceKeys&) const = default;
    };
    DeviceKeys m_deviceKeys;
    ZxGeMatrix3d m_worldToDevice;
    ZxGeMatrix3d m_worldToWindow;

    std::vector<double> m_pixelSizes;
    std::vector<KV_Matrix> m_matrices;
};
