/*
 * Answers an entity's questions about its view, mostly by asking the host's view anew on each
 * call, so that nothing here can go stale. The model transform and the field corners come from the
 * view's own parameters instead.
 */
#include "capture/Viewport.h"

#include "common/GsMatrixHelpers.h"
#include "host/ZxGePoint2d.h"
#include "scene/GsViewState.h"

void Viewport::getModelToEyeTransform(ZxGeMatrix3d& matrix) const {
    matrix = m_view.transforms().cachedMatrix(m_view.parameters());
}
// Inverts the other answer in place, so the two stay each other's inverse.
void Viewport::getEyeToModelTransform(ZxGeMatrix3d& matrix) const {
    getModelToEyeTransform(matrix);
    matrix.invert();
}
void Viewport::getWorldToEyeTransform(ZxGeMatrix3d& matrix) const { matrix = m_view.host().viewingMatrix(); }
void Viewport::getEyeToWorldTransform(ZxGeMatrix3d& matrix) const { matrix = m_view.host().viewingMatrix().inverse(); }

bool Viewport::isPerspective() const { return m_view.host().isPerspective(); }

bool Viewport::doPerspective(ZxGePoint3d& point) const {
    // A point in the plane of the eye has no image.
    constexpr double nearest = 0.999999999999999;
    // The eye's z is its distance from the target. With 10 between them, a point at z 9 is
    // projected, while one at z 10 or beyond is refused and left unchanged.
    if (!isPerspective() || point.z > nearest * (m_view.host().target() - m_view.host().position()).length())
        return false;
    point.transformBy(m_view.host().projectionMatrix());
    return true;
}
bool Viewport::doInversePerspective(ZxGePoint3d& point) const {
    if (!isPerspective())
        return false;
    point.transformBy(m_view.host().projectionMatrix().inverse());
    return true;
}

void Viewport::pixelsPerUnitAt(const ZxGePoint3d& point, ZxGePoint2d& out) const {
    m_view.host().viewDependentTransform(point, out);
}
void Viewport::getCameraLocation(ZxGePoint3d& point) const { point = m_view.host().position(); }
void Viewport::getCameraTarget(ZxGePoint3d& point) const { point = m_view.host().target(); }
void Viewport::getCameraUpVector(ZxGeVector3d& vector) const { vector = m_view.host().upVector(); }

int64_t Viewport::viewportId() const { return reinterpret_cast<intptr_t>(m_view.viewport().clientInfo.hostViewport); }
// Keeps the low 16 bits, unsigned: -1 would come out as 65535.
int32_t Viewport::windowId() const { return uint16_t(m_view.viewport().clientInfo.viewKind); }

void Viewport::getViewportDcCorners(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const {
    ZxGsDCRect rect;
    m_view.host().getViewport(rect);
    getCornersOfField(m_view.parameters(), rect, lowerLeft, upperRight);
}

void getCornersOfField(const GsViewParameters& parameters, const ZxGsDCRect& rect, ZxGePoint2d& lowerLeft,
                       ZxGePoint2d& upperRight) {
    // A copy, because the view's own camera must keep its projection. The refresh has to come
    // before the matrices are read.
    GsViewCamera camera = parameters.camera;
    camera.setProjection(0);
    camera.refresh();
    const KV_Matrix toDevice = multiplyKvMatrix(camera.projectionMatrix().value, camera.deviceMatrix().value);
    const ZxGeMatrix3d toEye = copyKvMatrixToGeMatrix(toDevice).inverse();
    // The camera knows the viewport's size, not its place in the device.
    const ZxGePoint3d low = toEye * ZxGePoint3d(0, 0, 0);
    // Both edges belong to the rectangle, hence the 1: left 100 and right 899 make a width of 800.
    // Converting to double first keeps the subtraction from overflowing.
    const ZxGePoint3d high =
        toEye * ZxGePoint3d(double(rect.right) - rect.left + 1, double(rect.top) - rect.bottom + 1, 0);
    lowerLeft = {low.x, low.y};
    upperRight = {high.x, high.y};
}

// The distances are filled in even when clipping is off, and the result is always true, so a
// caller must look at the two flags.
bool Viewport::getFrontAndBackClipValues(bool& frontOn, bool& backOn, double& front, double& back) const {
    frontOn = m_view.host().isFrontClipOn();
    backOn = m_view.host().isBackClipOn();
    front = m_view.host().frontClipDistance();
    back = m_view.host().backClipDistance();
    return true;
}

// Points from the target towards the eye, against the direction of sight: an eye at (0, 0, 10)
// that looks at the origin gives (0, 0, 1).
ZxGeVector3d Viewport::viewDir() const { return (m_view.host().position() - m_view.host().target()).normal(); }
