/*
 * Reads, checks and changes the camera of a view with its clip distances, and keeps the mirroring
 * matrices and a change stamp in step with them. In mirror mode the camera stores the eye on the
 * far side of the target; read() and position() turn it back, and apply() turns it over again. An
 * edit goes through apply() as a whole setup, or through editCamera(), which puts the saved camera
 * back when validate() refuses the result. After a change the camera is refreshed first, then the
 * matrices where they depend on it, then the stamp, by which GsViewTransforms tells whether its
 * products are out of date.
 */
#include "scene/state/GsViewParameters.h"

#include "common/GsMatrixHelpers.h"
#include "host/ZxGsDCRect.h"
#include "older/KV_Camera.h"

#include <cmath>

namespace {

// Upper limit for the size of coordinates, field sizes and clip distances.
constexpr double kFarthest = 1e13;
// Lower limit for the field sizes and for the distance from eye to target, which would otherwise
// leave no line of sight.
constexpr double kSmallest = 1e-11;

bool samePoint(const ZxGePoint3d& a, const ZxGePoint3d& b) { return a.isEqualTo(b); }
bool sameVector(const ZxGeVector3d& a, const ZxGeVector3d& b) { return a.isEqualTo(b); }

// Written so that a NaN is out of range.
bool isWithin(double value, double limit) { return std::abs(value) <= limit; }
bool isWithin(const ZxGePoint3d& p, double limit) {
    return isWithin(p.x, limit) && isWithin(p.y, limit) && isWithin(p.z, limit);
}
// The sign doesn't matter here: -2 passes, while 0, NaN and infinity are refused.
bool isSize(double value) { return isWithin(value, kFarthest) && std::abs(value) >= kSmallest; }

/// The point on the other side of the centre, at the same distance.
ZxGePoint3d mirrored(const ZxGePoint3d& point, const ZxGePoint3d& centre, const ZxGeTol& tolerance) {
    // Mirroring twice gives the first point again, so the same function serves reading and
    // writing. With the centre at the origin, (0, 0, 5) has the offset (0, 0, -5) and becomes (0,
    // 0, -5).
    const ZxGeVector3d offset = centre - point;
    return centre + offset.normal(tolerance) * offset.length();
}

} // namespace

GsViewParameters::GsViewParameters() {
    // Forced, as the matrices must be built once even if their stamps already look current.
    updateMatrices(true);
    updateStamp();
}

void GsViewParameters::read(GsViewSetup& setup) const {
    // The eye goes out through position(), not straight from the camera, so that the setup holds
    // the host's eye and can be handed back to apply() unchanged.
    setup.eyePosition = position();
    setup.target = camera.target;
    setup.upVector = camera.upVector;
    setup.fieldWidth = camera.fieldWidth;
    setup.fieldHeight = camera.fieldHeight;
    setup.projection = camera.isPerspective() ? 1 : 0;
    setup.frontClipDistance = frontClipDistance;
    setup.backClipDistance = backClipDistance;
    setup.frontClipOn = frontClipOn;
    setup.backClipOn = backClipOn;
    setup.orthoRange = camera.orthoRange;
    setup.depthScale = camera.depthScale;
    setup.stretchToViewport = camera.stretchToViewport;
}

void GsViewParameters::apply(const GsViewSetup& setup) {
    const ZxGePoint3d up(setup.upVector.x, setup.upVector.y, setup.upVector.z);
    // Checked before the first set(), so that a refused setup leaves the camera and the clip
    // values as they were.
    if (!isFinitePoint(up) || !isFiniteNumber(setup.frontClipDistance) || !isFiniteNumber(setup.backClipDistance)) {
        refusedChange = true;
        return;
    }
    if (!validate(setup))
        return;
    frontClipOn.set(setup.frontClipOn);
    frontClipDistance.set(setup.frontClipDistance);
    backClipOn.set(setup.backClipOn);
    backClipDistance.set(setup.backClipDistance);

    const bool mirror = mirrorMode == 1;
    // The mirror mode in force now decides how the eye is stored; setup.target is used as the
    // centre because camera.target still holds the old one.
    camera.position.set(mirror ? mirrored(setup.eyePosition, setup.target, tolerance) : setup.eyePosition, samePoint);
    camera.target.set(setup.target, samePoint);
    camera.upVector.set(setup.upVector, sameVector);
    camera.fieldWidth.set(setup.fieldWidth);
    camera.fieldHeight.set(setup.fieldHeight);
    camera.orthoRange.set(setup.orthoRange);
    camera.projection.set(setup.projection);
    camera.depthScale.set(setup.depthScale);
    camera.stretchToViewport.set(setup.stretchToViewport);
    // Has to come before updateMatrices(), which reads the camera's worldToView().
    camera.refresh();
    updateMatrices(false);
    updateStamp();
}

bool GsViewParameters::validate(const GsViewSetup& setup) {
    // A NaN in the eye, target or field sizes fails these comparisons, too. Eye and target must
    // also lie apart, even if both are in range.
    const bool valid = isWithin(setup.eyePosition, kFarthest) && isWithin(setup.target, kFarthest) &&
                       (setup.eyePosition - setup.target).length() >= kSmallest && isSize(setup.fieldWidth) &&
                       isSize(setup.fieldHeight) && isWithin(frontClipDistance, kFarthest) &&
                       isWithin(backClipDistance, kFarthest);
    if (!valid)
        refusedChange = true;
    return valid;
}

ZxGePoint3d GsViewParameters::position() const {
    return mirrorMode == 1 ? mirrored(camera.position, camera.target, tolerance) : camera.position.value;
}

void GsViewParameters::zoom(double factor) {
    // Written this way round so that a NaN is refused along with zero and negative factors.
    if (!(factor > 0)) {
        refusedChange = true;
        return;
    }
    const bool done = editCamera([&](GsViewCamera& camera) {
        // A factor of 2 turns a width of 10 into 5, which shows things twice as large. An infinite
        // factor gets past the test above but makes the width 0, and editCamera() then restores
        // the camera.
        camera.fieldWidth.set(camera.fieldWidth / factor);
        camera.fieldHeight.set(camera.fieldHeight / factor);
        camera.refresh();
    });
    // Only the field sizes have changed. The mirroring and viewing matrices are made from
    // worldToView(), so raising the stamp is enough.
    if (done)
        updateStamp();
}

void GsViewParameters::moveCamera(const ZxGeVector3d& offset) {
    if (offset == ZxGeVector3d())
        return;
    // Twice the limit is the longest way between two coordinates in range, from -1e13 to 1e13. The
    // result is checked again by editCamera().
    if (!isWithin({offset.x, offset.y, offset.z}, 2 * kFarthest)) {
        refusedChange = true;
        return;
    }
    // In mirror mode the stored line of sight runs against that of the host's eye, so the step
    // along it changes sign.
    const double along = mirrorMode == 1 ? -offset.z : offset.z;
    const bool done = editCamera([&](GsViewCamera& camera) {
        const ZxGeVector3d step =
            camera.sideDirection() * offset.x + camera.upDirection() * offset.y + camera.sightDirection() * along;
        // Eye and target take the same step, which keeps their distance and direction. The
        // mirrored eye moves by that step as well, so no mirroring is needed here.
        camera.position.set(camera.position.value + step, samePoint);
        camera.target.set(camera.target.value + step, samePoint);
        camera.refresh();
    });
    if (done) {
        updateMatrices(false);
        updateStamp();
    }
}

void GsViewParameters::turnCamera(double angle1, double angle2) {
    if (angle1 == 0 && angle2 == 0)
        return;
    if (!isWithin(angle1, 2 * kFarthest) || !isWithin(angle2, 2 * kFarthest)) {
        refusedChange = true;
        return;
    }
    const auto turn = [&](const ZxGeVector3d& v, double angle, const ZxGeVector3d& axis) {
        return (ZxGeMatrix3d().setToRotation(angle, axis) * v).normal(tolerance);
    };
    // Works on the host's eye: read() undoes the mirroring, and apply() restores it, checks the
    // result and updates matrices and stamp.
    GsViewSetup setup;
    read(setup);
    ZxGeVector3d direction = setup.target - setup.eyePosition;
    const double distance = direction.length();
    // Looking along -z with y up, this is (0, 1, 0) x (0, 0, -1) = (-1, 0, 0), the left of the
    // eye.
    const ZxGeVector3d side = setup.upVector.crossProduct(direction).normal(tolerance);
    direction.normalize(tolerance);
    if (angle2 != 0) {
        direction = turn(direction, angle2, side);
        // Made anew from the turned direction so that it stays at right angles to it: (0, 0, -1) x
        // (-1, 0, 0) = (0, 1, 0). The turn by angle1 comes later and uses this new vector as its
        // axis.
        setup.upVector = direction.crossProduct(side).normal(tolerance);
    }
    if (angle1 != 0)
        direction = turn(direction, angle1, setup.upVector);
    // The old distance is kept, so the target swings about an eye that stays in place.
    setup.target = setup.eyePosition + direction * distance;
    apply(setup);
}

void GsViewParameters::updateMatrices(bool force) {
    const uint64_t stamp = std::max(camera.worldToView().stamp, mirrorMode.stamp);
    updateStamp();
    // Asks only the two mirroring matrices. The viewing matrix may rightly keep an older stamp, as
    // it isn't replaced by an equal one.
    if (!force && m_mirror.stamp >= stamp && m_inverseMirror.stamp >= stamp)
        return;
    const KV_Matrix& worldToView = camera.worldToView().value;
    KV_Matrix flip;
    if (mirrorMode == 1)
        flip.writable_double().scale(1, 1, -1);
    const KV_Matrix viewToWorld = toKvMatrix(copyKvMatrixToGeMatrix(worldToView).inverse());
    // In these products the left factor acts first: world to view, z reversed there, and back to
    // world. Followed by worldToView, the way back cancels out, which leaves the view with z
    // reversed.
    m_mirror = {multiplyKvMatrix(multiplyKvMatrix(worldToView, flip), viewToWorld), stamp};
    m_inverseMirror = {toKvMatrix(copyKvMatrixToGeMatrix(m_mirror.value).inverse()), stamp};
    const ZxGeMatrix3d viewing =
        copyKvMatrixToGeMatrix(mirrorMode == 1 ? multiplyKvMatrix(m_mirror.value, worldToView) : worldToView);
    if (force || !viewing.isEqualTo(m_viewing.value))
        m_viewing = {viewing, stamp};
}

uint64_t GsViewParameters::updateStamp() {
    // The old stamp takes part in the maximum, so the result never falls, even if a camera with
    // older stamps is put back.
    m_stamp = std::max({m_stamp, camera.latestStamp(), mirrorMode.stamp, frontClipDistance.stamp,
                        backClipDistance.stamp, frontClipOn.stamp, backClipOn.stamp, deviceClipBox.stamp});
    return m_stamp;
}

ZxGeMatrix3d GsViewParameters::projectionMatrix() const {
    return copyKvMatrixToGeMatrix(camera.projectionMatrix().value);
}

void GsViewParameters::setDeviceClipBox(const ZxGsDCRect& rect, const KV_Matrix& deviceMatrix, double frontDepth,
                                        double backDepth) {
    const GsBounds depths({0, 0, frontDepth}, {0, 0, backDepth});
    // Only the depths of this box are used; x and y are replaced below by the edges of the
    // rectangle.
    GsBounds box = transformBoxByMatrix(
        depths, copyKvMatrixToGeMatrix(multiplyKvMatrix(camera.projectionMatrix().value, deviceMatrix)));
    box.min[0] = rect.left;
    box.max[0] = rect.right;
    box.min[1] = rect.bottom;
    box.max[1] = rect.top;
    setStampedBounds(deviceClipBox, box);
    updateStamp();
}

bool boundsDiffer(const GsBounds& a, const GsBounds& b) {
    // The corners of an empty box aren't compared: two empty boxes are alike, an empty and a
    // filled one differ.
    if (a.isEmpty() || b.isEmpty())
        return a.isEmpty() != b.isEmpty();
    const auto same = [](const std::array<double, 3>& p, const std::array<double, 3>& q) {
        return ZxGePoint3d(p[0], p[1], p[2]).isEqualTo(ZxGePoint3d(q[0], q[1], q[2]));
    };
    return !same(a.min, b.min) || !same(a.max, b.max);
}

void setStampedBounds(GsStamped<GsBounds>& target, const GsBounds& box) {
    // set() takes a test for sameness, as with samePoint above, hence the negation.
    target.set(box, [](const GsBounds& a, const GsBounds& b) { return !boundsDiffer(a, b); });
}

KV_Camera makeLegacyCamera(const GsViewCamera& camera) {
    const auto point = [](const ZxGePoint3d& p) { return KV_Point_D{p.x, p.y, p.z}; };
    const ZxGeVector3d& up = camera.upVector;
    KV_Camera result;
    result.allocate();
    KV_Camera_Double_Data* data = result.object();
    // Hands over the stored eye, which in mirror mode is the mirrored one.
    data->set_position(point(camera.position), point(camera.target), {up.x, up.y, up.z});
    data->set_field(camera.fieldWidth, camera.fieldHeight);
    data->set_ortho_range(camera.orthoRange);
    // The numbers are the other way round than in GsViewSetup, where 1 stands for perspective.
    data->projection = camera.isPerspective() ? 0 : 1;
    data->stretch = camera.stretchToViewport;
    data->depth_factor = float(camera.depthScale);
    return result;
}
