/*
 * Keeps a stack of model transforms beside a stack of pixel sizes, and derives the matrices to
 * view and device from the topmost transform. The cached products form a chain:
 * refreshStackProduct() feeds cachedMatrix(), which feeds deviceFromModel(), and a step that
 * rebuilds marks the next one stale. worldToDevice() doesn't depend on the stack and has keys of
 * its own. enter() and leave() move both stacks together and have to be paired.
 */
#include "scene/state/GsViewTransforms.h"

#include "common/GsMatrixHelpers.h"
#include "scene/state/GsViewParameters.h"

#include <cmath>

namespace {

// A null matrix counts as 0, so that it can be compared like the others.
uint64_t changeCount(const KV_Matrix& matrix) { return matrix ? matrix->changeStamp : 0; }

} // namespace

GsViewTransforms::GsViewTransforms() {
    // Both stacks start with one entry and the pops leave the last one alone, so top() and
    // pixelSize() have something to return.
    m_origin = KV_Matrix::allocate(1);
    m_pixelSizes.reserve(16);
    m_pixelSizes.push_back(1.0);
    m_matrices.push_back(KV_Matrix::allocate(1));
}

void GsViewTransforms::setViewportOrigin(int32_t x, int32_t y) { m_origin = translationKvMatrix(x, y, 0); }

ZxGeMatrix3d GsViewTransforms::viewportDeviceMatrix(const GsViewParameters& parameters) const {
    return copyKvMatrixToGeMatrix(multiplyKvMatrix(parameters.camera.deviceMatrix().value, m_origin));
}

KV_Matrix GsViewTransforms::viewingTransform(const GsViewParameters& parameters) const {
    const KV_Matrix& worldToView = parameters.camera.worldToView().value;
    return parameters.mirrorMode == 1 ? multiplyKvMatrix(parameters.mirrorMatrix(), worldToView) : worldToView;
}

const KV_Matrix& GsViewTransforms::refreshStackProduct(const GsViewParameters& parameters) {
    const KV_Matrix& mirror = parameters.inverseMirrorMatrix();
    // Compared for difference, not for newer: after a pop the top may be a matrix with an older
    // stamp.
    if (changeCount(top()) != m_seenTop || changeCount(mirror) != m_seenMirror) {
        m_topTimesInverseMirror = multiplyKvMatrix(top(), mirror);
        m_topTimesInverseMirrorHost = copyKvMatrixToGeMatrix(m_topTimesInverseMirror);
        m_seenTop = changeCount(top());
        m_seenMirror = changeCount(mirror);
        m_modelToViewStale = true;
    }
    return m_topTimesInverseMirror;
}

const ZxGeMatrix3d& GsViewTransforms::refreshedStackProduct(const GsViewParameters& parameters) {
    refreshStackProduct(parameters);
    return m_topTimesInverseMirrorHost;
}

const ZxGeMatrix3d& GsViewTransforms::cachedMatrix(const GsViewParameters& parameters) {
    refreshStackProduct(parameters);
    if (m_modelToViewStale || m_seenParametersStamp < parameters.stamp()) {
        // The inverse mirroring that ends the first factor meets the mirroring that begins the
        // second, and both cancel out. What remains is the top followed by the camera's
        // worldToView.
        m_modelToView = copyKvMatrixToGeMatrix(multiplyKvMatrix(m_topTimesInverseMirror, viewingTransform(parameters)));
        m_seenParametersStamp = std::max(m_seenParametersStamp, parameters.stamp());
        m_modelToViewStale = false;
        m_deviceFromModelStale = true;
    }
    return m_modelToView;
}

const ZxGeMatrix3d& GsViewTransforms::deviceFromModel(const GsViewParameters& parameters) {
    // Must run before the flags are tested, as it sets m_deviceFromModelStale when the model or
    // the view has changed.
    const ZxGeMatrix3d& modelToView = cachedMatrix(parameters);
    if (!m_projectionDirty && !m_deviceFromModelStale)
        return m_deviceFromModel;
    rebuildNormalisedProjection(parameters);
    m_projectionDirty = false;
    m_deviceFromModelStale = false;
    // Host matrices act from the right, against the order of multiplyKvMatrix(): modelToView comes
    // first here, then the projection.
    m_deviceFromModel = m_normalisedProjection * modelToView;
    // modelFromDevice() returns this without any check of its own, so it is only as current as the
    // last call of this method.
    m_modelFromDevice = m_deviceFromModel.inverse(parameters.tolerance);
    return m_deviceFromModel;
}

const ZxGeMatrix3d& GsViewTransforms::worldToDevice(const GsViewParameters& parameters, bool withOrigin) {
    const GsViewCamera& camera = parameters.camera;
    // The mirror mode is a key by itself because it is kept beside the camera, not in it.
    const DeviceKeys keys{parameters.mirrorMode, camera.latestStamp(), changeCount(m_origin),
                          changeCount(camera.deviceMatrix().value)};
    if (!(keys == m_deviceKeys)) {
        const KV_Matrix viewing = viewingTransform(parameters);
        const KV_Matrix device = multiplyKvMatrix(camera.projectionMatrix().value, camera.deviceMatrix().value);
        m_worldToDevice = copyKvMatrixToGeMatrix(multiplyKvMatrix(viewing, device));
        // Both variants are built together, so switching withOrigin between calls costs no
        // rebuild.
        m_worldToWindow = copyKvMatrixToGeMatrix(multiplyKvMatrix(viewing, multiplyKvMatrix(device, m_origin)));
        m_deviceKeys = keys;
    }
    return withOrigin ? m_worldToWindow : m_worldToDevice;
}

KV_Matrix GsViewTransforms::topToDevice(const GsViewParameters& parameters) const {
    return multiplyKvMatrix(top(), parameters.camera.worldToDevice().value);
}

ZxGeMatrix3d GsViewTransforms::modelToDevice(const GsViewParameters& parameters) const {
    return copyKvMatrixToGeMatrix(multiplyKvMatrix(topToDevice(parameters), m_origin));
}

void GsViewTransforms::update(const GsViewParameters& parameters) {
    const KV_Matrix toClip = multiplyKvMatrix(top(), parameters.camera.worldToClip().value);
    // Overwrites only the last entry. The sizes of the outer transforms stay and are valid again
    // after a pop.
    m_pixelSizes.back() = unitsPerDeviceUnit(copyKvMatrixToGeMatrix(toClip), viewportDeviceMatrix(parameters));
}

void GsViewTransforms::pushTop() {
    m_pixelSizes.push_back(double(m_pixelSizes.back()));
    m_projectionDirty = true;
}

void GsViewTransforms::popPixelSize() {
    if (m_pixelSizes.size() > 1)
        m_pixelSizes.pop_back();
    m_projectionDirty = true;
}

void GsViewTransforms::pop() {
    if (m_matrices.size() > 1)
        m_matrices.pop_back();
}

void GsViewTransforms::enter(const KV_Matrix& matrix, const GsViewParameters& parameters) {
    // The order matters: update() reads the new top and writes to the last pixel size, which
    // without pushTop() would still be that of the outer transform.
    push(matrix);
    pushTop();
    update(parameters);
}

void GsViewTransforms::leave() {
    popPixelSize();
    pop();
}

void GsViewTransforms::resetStack(const KV_Matrix& base) {
    m_matrices.assign(1, base);
    // Keeps the size of the lowest entry as it was; it fits the new base only after update().
    m_pixelSizes.resize(1);
    m_projectionDirty = true;
}

void GsViewTransforms::rebuildNormalisedProjection(const GsViewParameters& parameters) {
    const GsViewCamera& camera = parameters.camera;
    const double width = camera.fieldWidth;
    const double height = camera.fieldHeight;
    // Both sizes are divisors below. Without a usable field the previous matrix stays.
    if (std::abs(width) <= 1e-50 || std::abs(height) <= 1e-50)
        return;
    const double distance = camera.distance();
    // Clip distances count from the target towards the eye, and near and far from the eye. At a
    // distance of 5, a front clip of 2 gives near = 3 and a back clip of -4 gives far = 9. The -1
    // of a clip that is off is replaced below.
    double near = parameters.frontClipOn ? distance - parameters.frontClipDistance : -1;
    double far = parameters.backClipOn ? distance - parameters.backClipDistance : -1;
    if (near <= 0)
        near = 1e-6;
    // Also catches a back clip that is off: -1 becomes near + 1e6.
    if (near >= far)
        far = near + 1e6;

    ZxGeMatrix3d result;
    if (camera.isPerspective()) {
        const double ratio = near / far < 1e-6 ? near : near / far;
        ZxGeMatrix3d perspective;
        // Maps the depth to 0 at near and 1 at far. With near 3 and far 9 the ratio is 1/3 and the
        // entries are 1.5 and -0.5: near arrives as 1/3 and gives 0, far arrives as 1 and gives 1.
        perspective(2, 2) = 1 / (1 - ratio);
        perspective(2, 3) = -ratio / (1 - ratio);
        perspective(3, 2) = 1;
        perspective(3, 3) = 0;
        // Read from the right: depth is first counted from the eye, then scaled. At the target's
        // depth the later division by depth / far leaves 2 * x / width, so the edge of the field
        // lands on 1.
        result = perspective *
                 ZxGeMatrix3d::scaling(2 * distance / (far * width), 2 * distance / (far * height), 1 / far) *
                 ZxGeMatrix3d::translation({0, 0, distance});
    } else {
        // With the distance 5, near 3 and far 9, the target gets the depth (5 - 3) / 6 = 1/3.
        result = ZxGeMatrix3d::scaling(2 / width, 2 / height, 1 / (far - near)) *
                 ZxGeMatrix3d::translation({0, 0, distance - near});
    }
    m_normalisedProjection = result;
}
