// Camera commands of a view and its questions about where things are.

#include "common/GsMatrixHelpers.h"
#include "host/ZxDbExtents.h"
#include "host/ZxGePoint2d.h"
#include "model/GsModel.h"
#include "model/GsVisitorBounds.h"
#include "scene/GsNodeRegistry.h"
#include "view/GsView.h"
#include "view/GsVisibilityChecker.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Sizes and scales up to this count as zero; the checks against it stand in front of divisions and
// keep a view from being zoomed to nothing.
constexpr double kNothing = 1e-50;
constexpr double kFullTurn = 2 * std::numbers::pi;

// Reads the whole setup, lets the edit change some of its fields and applies them in one go, so
// that fields which belong together, such as eye and target, are not applied one at a time.
template <typename Edit>
void editSetup(GsViewParameters& parameters, Edit edit) {
    GsViewSetup setup;
    parameters.read(setup);
    edit(setup);
    parameters.apply(setup);
}

/// A clip distance that would leave the view invalid is put back.
void setClipDistance(GsViewParameters& parameters, GsStamped<double>& value, double distance) {
    if (value == distance)
        return;
    const GsStamped<double> saved = value;
    value.set(distance);
    // The new distance already stands in the parameters, so the setup read back here holds it
    // together with everything else that it has to agree with.
    GsViewSetup setup;
    parameters.read(setup);
    if (!parameters.validate(setup))
        value = saved;
    parameters.updateStamp();
}

/// From where a perspective just shows a whole box: the eye as seen from the box's middle, in the view's axes, and how
/// far the target is from it. The field's rims rise by the slopes for each unit of depth.
struct Standpoint {
    ZxGeVector3d eye;
    double distance;
};
// Each corner limits where the four rims may run; the extremes over all eight corners fix the eye.
// With a viewing matrix of identity, a diagonal of (2, 2, 2) and slopes of 0.5, left is -1.5 and
// right is 1.5, so the eye lies at -3 / 1 = -3. There the front corners, at depth 2, have a half
// width of 2 * 0.5 = 1 and just fit.
Standpoint standpointThatShows(const ZxGeMatrix3d& viewing, const ZxGeVector3d& diagonal, double slopeX, double slopeY,
                               double depthScale) {
    double left = HUGE_VAL, right = -HUGE_VAL, bottom = HUGE_VAL, top = -HUGE_VAL, front = HUGE_VAL;
    for (int i = 0; i < 8; ++i) {
        const ZxGeVector3d corner =
            viewing * ZxGeVector3d(diagonal.x * (i & 1 ? 0.5 : -0.5), diagonal.y * (i & 2 ? 0.5 : -0.5),
                                   diagonal.z * (i & 4 ? 0.5 : -0.5));
        // Where the rims through the corner meet the plane of the middle; depth grows away from the eye.
        left = std::min(left, corner.x + slopeX * corner.z);
        right = std::max(right, corner.x - slopeX * corner.z);
        bottom = std::min(bottom, corner.y + slopeY * corner.z);
        top = std::max(top, corner.y - slopeY * corner.z);
        front = std::min(front, corner.z);
    }
    // Both terms are negative for a box with a size, as the eye lies in front of the middle; the
    // smaller is the one farther back, from where both width and height fit.
    const double eye = std::min((left - right) / (2 * slopeX), (bottom - top) / (2 * slopeY));
    // The target is as far as the middle, unless the near plane, at a part of that, would cut the box.
    return {{(left + right) / 2, (bottom + top) / 2, eye}, std::min(-eye, (front - eye) / (1.01 * depthScale))};
}

} // namespace

ZxGePoint3d GsView::position() const { return m_parameters.position(); }
ZxGePoint3d GsView::target() const { return m_parameters.camera.target; }
ZxGeVector3d GsView::upVector() const { return m_parameters.camera.upVector; }
bool GsView::isPerspective() const { return m_parameters.camera.isPerspective(); }
double GsView::fieldWidth() const { return m_parameters.camera.fieldWidth; }
double GsView::fieldHeight() const { return m_parameters.camera.fieldHeight; }
bool GsView::isFrontClipOn() const { return m_parameters.frontClipOn; }
double GsView::frontClipDistance() const { return m_parameters.frontClipDistance; }
bool GsView::isBackClipOn() const { return m_parameters.backClipOn; }
double GsView::backClipDistance() const { return m_parameters.backClipDistance; }
bool GsView::isStretchToViewport() const { return m_parameters.camera.stretchToViewport; }
ZxGeMatrix3d GsView::viewingMatrix() const { return m_parameters.viewingMatrix(); }
ZxGeMatrix3d GsView::projectionMatrix() const { return m_parameters.projectionMatrix(); }
ZxGeMatrix3d GsView::viewportDeviceMatrix() const { return m_transforms.viewportDeviceMatrix(m_parameters); }
ZxGeMatrix3d GsView::worldToDeviceMatrix() const { return m_transforms.worldToDevice(m_parameters, true); }

ZxGeMatrix3d GsView::modelToDeviceMatrix() const {
    // Outside a frame the stack starts again from the mirror matrix alone; during a frame it is
    // left as it is, so the answer includes the model transforms in force at that moment.
    if (!isDrawing())
        m_transforms.resetStack(m_parameters.mirrorMatrix());
    return m_transforms.modelToDevice(m_parameters);
}

// Each of these waits while the view draws: a frame keeps the camera that it began with.

void GsView::setView(const ZxGePoint3d& eye, const ZxGePoint3d& target, const ZxGeVector3d& up, double fieldWidth,
                     double fieldHeight, Projection projection) {
    // True means that the call has been put off with its arguments, so nothing may be changed now.
    // The other commands below start in the same way.
    if (waitsForFrame(&GsView::setView, eye, target, up, fieldWidth, fieldHeight, projection))
        return;
    editSetup(m_parameters, [&](GsViewSetup& setup) {
        setup.eyePosition = eye;
        setup.target = target;
        setup.upVector = up;
        setup.fieldWidth = fieldWidth;
        setup.fieldHeight = fieldHeight;
        setup.projection = projection;
    });
}

void GsView::setFrontClipOn(bool on) {
    if (waitsForFrame(&GsView::setFrontClipOn, on))
        return;
    m_parameters.frontClipOn.set(on);
    m_parameters.updateStamp();
}
void GsView::setBackClipOn(bool on) {
    if (waitsForFrame(&GsView::setBackClipOn, on))
        return;
    m_parameters.backClipOn.set(on);
    m_parameters.updateStamp();
}
void GsView::setFrontClipDistance(double distance) {
    if (waitsForFrame(&GsView::setFrontClipDistance, distance))
        return;
    setClipDistance(m_parameters, m_parameters.frontClipDistance, distance);
}
void GsView::setBackClipDistance(double distance) {
    if (waitsForFrame(&GsView::setBackClipDistance, distance))
        return;
    setClipDistance(m_parameters, m_parameters.backClipDistance, distance);
}
void GsView::setDepthScale(double scale) {
    if (waitsForFrame(&GsView::setDepthScale, scale))
        return;
    editSetup(m_parameters, [&](GsViewSetup& setup) { setup.depthScale = scale; });
}
void GsView::setStretchToViewport(bool stretch) {
    if (waitsForFrame(&GsView::setStretchToViewport, stretch))
        return;
    editSetup(m_parameters, [&](GsViewSetup& setup) { setup.stretchToViewport = stretch; });
}
// Reading clears the flag, so a refusal is told once, and several refusals between two calls are
// told as one.
bool GsView::takeRefusedChange() { return std::exchange(m_parameters.refusedChange, false); }

void GsView::moveCamera(double dx, double dy, double dz) { moveCamera(ZxGeVector3d(dx, dy, dz)); }
void GsView::moveCamera(const ZxGeVector3d& offset) {
    // The cast picks one of the two overloads of moveCamera; without it the member pointer would
    // be ambiguous.
    if (!waitsForFrame(static_cast<void (GsView::*)(const ZxGeVector3d&)>(&GsView::moveCamera), offset))
        m_parameters.moveCamera(offset);
}
void GsView::zoomCamera(double factor) {
    if (!waitsForFrame(&GsView::zoomCamera, factor))
        m_parameters.zoom(factor);
}
void GsView::turnCamera(double angle1, double angle2) {
    if (!waitsForFrame(&GsView::turnCamera, angle1, angle2))
        m_parameters.turnCamera(angle1, angle2);
}

void GsView::rollCamera(double angle) {
    // The test for zero comes first, so that a turn by nothing is not even put off during a frame.
    if (angle == 0 || waitsForFrame(&GsView::rollCamera, angle))
        return;
    // In mirror mode 1 the roll goes the other way round. Whole turns are dropped and the sign
    // stays: 2.5 pi becomes 0.5 pi and -2.5 pi becomes -0.5 pi. The remainder of an infinite angle
    // is NaN, so the check below catches infinite angles as well as NaN.
    const double turn = std::fmod(m_parameters.mirrorMode == 1 ? -angle : angle, kFullTurn);
    if (!isFiniteNumber(turn)) {
        m_parameters.refusedChange = true;
        return;
    }
    // Matrices and stamp follow only when editCamera reports that the edit took effect.
    if (m_parameters.editCamera([&](GsViewCamera& camera) { camera.roll(turn); })) {
        m_parameters.updateMatrices(false);
        m_parameters.updateStamp();
    }
}

void GsView::orbitCamera(double angle1, double angle2) {
    if ((angle1 == 0 && angle2 == 0) || waitsForFrame(&GsView::orbitCamera, angle1, angle2))
        return;
    // Both angles are reduced and checked before the camera is touched: if one of them is not
    // finite, the whole orbit is refused and not just half of it.
    const double turn1 = std::fmod(angle1, kFullTurn);
    const double turn2 = std::fmod(angle2, kFullTurn);
    if (!isFiniteNumber(turn1) || !isFiniteNumber(turn2)) {
        m_parameters.refusedChange = true;
        return;
    }
    if (m_parameters.editCamera([&](GsViewCamera& camera) { camera.orbit(turn1, turn2); })) {
        m_parameters.updateMatrices(false);
        m_parameters.updateStamp();
    }
}

// Puts the middle of the box into the middle of the picture and makes the box fill it up to a
// small margin. A perspective view moves its eye and keeps its lens, while a parallel one moves
// sideways and changes the size of its field.
void GsView::zoomToExtents(const ZxGePoint3d& a, const ZxGePoint3d& b) {
    if (waitsForFrame(&GsView::zoomToExtents, a, b))
        return;
    const ZxGsDCRect& rect = m_viewport.rect;
    const double height = fieldHeight();
    // The height and the pixel count are divisors below, so a field or viewport without height
    // ends the command with the camera unchanged.
    if (std::abs(height) <= kNothing || isEmpty(rect) || rect.top == rect.bottom)
        return;
    const double aspect = fieldWidth() / height, pixels = double(rect.top) - rect.bottom;
    if (isPerspective()) {
        // The lens and the direction stay, and three pixels are left beside the box.
        const double former = (target() - position()).length();
        // Narrower slopes make the margin: at 600 pixels the divisor is 1 + 6 / 600 = 1.01, so the
        // box fills about 594 pixels and leaves about three on either side.
        const double slopeX = std::abs(fieldWidth()) / former / 2 / (1 + 6 / std::abs(pixels * aspect));
        const double slopeY = std::abs(height) / former / 2 / (1 + 6 / pixels);
        const Standpoint from =
            standpointThatShows(viewingMatrix(), b - a, slopeX, slopeY, m_parameters.camera.depthScale);
        const bool hasSize = from.distance > 1e-9 * (b - a).length(); // else it is in the middle, as large as before
        const double distance = hasSize ? from.distance : former;
        // The eye is given from the middle of the box in the view's axes; going on by the distance
        // along the depth axis leads to the target. The inverse matrix turns this offset into
        // world axes, so that it can be added to the middle.
        const ZxGeVector3d way =
            hasSize ? viewingMatrix().inverse() * (from.eye + ZxGeVector3d(0, 0, distance)) : ZxGeVector3d();
        editSetup(m_parameters, [&](GsViewSetup& setup) {
            // The old sight has to be taken before the target is overwritten. Field and distance
            // change by the same ratio, which keeps the angle of the lens: a field of 40 at
            // distance 100 becomes 20 at distance 50.
            const ZxGeVector3d sight = (setup.target - setup.eyePosition) * (distance / former);
            setup.target = a + (b - a) * 0.5 + way;
            setup.eyePosition = setup.target - sight;
            setup.fieldWidth *= distance / former;
            setup.fieldHeight *= distance / former;
        });
        return;
    }
    ZxDbExtents box(a, b);
    // From here on the box is measured along the view's axes, so its x and y sizes are what the
    // picture has to hold.
    box.transformBy(viewingMatrix());
    const ZxGeVector3d size = box.maxPoint() - box.minPoint();
    // The margin is in drawing units. For a size of 100 by 50, an aspect of 2 and 500 pixels it is
    // 50 * 3 / 500 = 0.3; wanted is then the larger of 50.6 and 100.6 / 2 = 50.3, and the field
    // becomes 101.2 by 50.6.
    const double margin = std::max(size.y, size.x / aspect) * 3 / pixels; // three pixels
    const double wanted = std::max(size.y + 2 * margin, (size.x + 2 * margin) / aspect);
    const ZxGePoint3d centre = box.minPoint() + size * 0.5;
    // Centre and target are both in the view's axes, so their difference is the offset that
    // moveCamera takes.
    moveCamera(centre - viewingMatrix() * target());
    if (wanted <= kNothing)
        return; // of a point: it is in the middle now, as large as before
    editSetup(m_parameters, [&](GsViewSetup& setup) {
        setup.fieldWidth = wanted * aspect;
        setup.fieldHeight = wanted;
    });
}

// Makes the window, given by two opposite corners in device coordinates, fill the viewport. The
// corners may come in either order, but a window without width or height is refused.
void GsView::zoomToWindow(const ZxGePoint2d& a, const ZxGePoint2d& b) {
    if (waitsForFrame(&GsView::zoomToWindow, a, b))
        return;
    const double dx = std::abs(a.x - b.x);
    const double dy = std::abs(a.y - b.y);
    if (dx <= kNothing || dy <= kNothing) {
        m_parameters.refusedChange = true;
        return;
    }
    const ZxGePoint2d centre(std::min(a.x, b.x) + dx / 2, std::min(a.y, b.y) + dy / 2);
    const ZxGeMatrix3d toDevice = worldToDeviceMatrix();
    const ZxGeMatrix3d toWorld = toDevice.inverse();
    const ZxGePoint3d deviceTarget = toDevice * target();
    const ZxGsDCRect& rect = m_viewport.rect;
    // The smaller ratio wins so that the whole window stays visible: in a viewport of 800 by 600,
    // a window of 200 by 100 gives the smaller of 4 and 6, so the picture is enlarged four times.
    const double scale = std::min((double(rect.right) - rect.left) / dx, (double(rect.top) - rect.bottom) / dy);
    if (std::abs(scale) <= kNothing)
        return;
    if (!isPerspective()) {
        // The depth part is zero, so the camera slides across the picture only. Being a vector and
        // not a point, the offset takes just the turn and scale of the matrices on its way from
        // device to view axes.
        const ZxGeVector3d offset(centre.x - deviceTarget.x, centre.y - deviceTarget.y, 0);
        m_parameters.moveCamera((viewingMatrix() * toWorld) * offset);
        m_parameters.zoom(scale);
        return;
    }
    // The eye stays and looks at what was under the window's centre.
    const ZxGePoint3d eye = position();
    const double distance = (target() - eye).length();
    const ZxGeVector3d direction = (toWorld * ZxGePoint3d(centre.x, centre.y, deviceTarget.z) - eye).normal();
    editSetup(m_parameters, [&](GsViewSetup& setup) {
        // The side vector needs the old sight and the old up vector, so it is computed before
        // either changes. Its product with the new direction gives an up vector that stands at
        // right angles to that direction and keeps the camera from rolling.
        const ZxGeVector3d side = setup.upVector.crossProduct((setup.target - setup.eyePosition).normal());
        setup.upVector = direction.crossProduct(side);
        // The distance to the target stays the same here, so a smaller field narrows the lens;
        // that is what enlarges the picture while the eye stands still.
        setup.fieldWidth /= scale;
        setup.fieldHeight /= scale;
        setup.target = eye + direction * distance;
    });
}

// Where things are

/// What lies behind the eye of a perspective view would be mirrored into its picture.
static bool isBeforeEye(const ZxGsView& view, const ZxDbExtents& box) {
    const ZxGeVector3d sight = view.target() - view.position();
    const ZxGePoint3d &min = box.minPoint(), &max = box.maxPoint();
    // Of the eight corners this one lies least far along the sight, so if it is before the eye,
    // the whole box is. With a sight of (1, 0, 0) it has the smallest x, and its y and z do not
    // matter.
    const ZxGePoint3d nearest(sight.x > 0 ? min.x : max.x, sight.y > 0 ? min.y : max.y, sight.z > 0 ? min.z : max.z);
    return !view.isPerspective() || sight.dotProduct(nearest - view.position()) > 0;
}

// Coordinates are cut to whole pixels and the limits are inclusive: with a right edge of 799, a
// point at 799.9 is in view and one at 800 is not.
bool GsView::pointInView(const ZxGePoint3d& point) {
    const ZxGePoint3d pixel = worldToDeviceMatrix() * point;
    const double x = std::trunc(pixel.x);
    const double y = std::trunc(pixel.y);
    const ZxGsDCRect& rect = m_viewport.rect;
    return isBeforeEye(*this, {point, point}) && x >= rect.left && x <= rect.right && y >= rect.bottom && y <= rect.top;
}

// True only when the whole box lies within the viewport; a partial overlap is not enough. The test
// against the eye needs world coordinates, so it comes before the box is transformed.
bool GsView::extentsInView(const ZxGePoint3d& a, const ZxGePoint3d& b) {
    ZxDbExtents box(a, b);
    if (!isBeforeEye(*this, box))
        return false;
    box.transformBy(worldToDeviceMatrix());
    const ZxGePoint3d& min = box.minPoint();
    const ZxGePoint3d& max = box.maxPoint();
    // The comparison is negated so that NaN fails it too. A box that reaches beyond 10000 pixels
    // from the device origin is out of view whatever the size of the viewport.
    for (double value : {min.x, min.y, max.x, max.y})
        if (!(std::abs(value) <= 10000.0))
            return false;
    const ZxGsDCRect& rect = m_viewport.rect;
    return std::trunc(min.x) >= rect.left && std::trunc(min.y) >= rect.bottom && std::trunc(max.x) <= rect.right &&
           std::trunc(max.y) <= rect.top;
}

bool GsView::bounds(ZxGsModel::RenderType renderType, ZxDbExtents& extents) {
    // The cast makes a negative render type a huge number, so one comparison guards the index at
    // both ends.
    if (uint32_t(renderType) >= GsViewInvalidation::kRenderTypes)
        return false;
    GsBounds box;
    for (const auto& entry : m_entries[renderType])
        if (entry->node)
            entry->node->addBounds(box);
    // When the nodes shown here yield no bounds, those in the caches of their models are used
    // instead. If these are empty as well, the caller's extents stay untouched.
    if (box.isEmpty())
        for (const auto& entry : m_entries[renderType])
            box.add(entry->model->cache().bounds());
    if (box.isEmpty())
        return false;
    extents.set({box.min[0], box.min[1], box.min[2]}, {box.max[0], box.max[1], box.max[2]});
    return true;
}

// Unlike bounds(), this looks at one model only and walks its nodes with a visitor. The extents
// are reset first, so a caller never sees old values after false; the result tells whether the
// visitor's bounds are valid, not whether there are any.
bool GsView::extents(ZxGsModel* hostModel, ZxDbExtents& extents) {
    extents.set({}, {});
    const auto* model = static_cast<const GsModel*>(hostModel);
    if (!model || uint32_t(model->renderType()) >= GsViewInvalidation::kRenderTypes)
        return false;
    GsVisitorBounds visitor;
    for (const auto& entry : m_entries[model->renderType()])
        if (entry->model == model && entry->node)
            entry->node->accept(visitor);
    const GsBounds& box = visitor.bounds();
    if (!box.isEmpty())
        extents.set({box.min[0], box.min[1], box.min[2]}, {box.max[0], box.max[1], box.max[2]});
    return visitor.isValid();
}

bool GsView::containsNode(ZxGiDrawable* drawable, ZxGsModel::RenderType renderType) {
    const GsNode* node = findNodeForDrawable(drawable);
    if (!node || uint32_t(renderType) >= GsViewInvalidation::kRenderTypes)
        return false;
    // The caches of the entries' models are asked, not the entries' own nodes, so a node need not
    // have an entry of its own to be found.
    const auto& entries = m_entries[renderType];
    return std::any_of(entries.begin(), entries.end(),
                       [&](const auto& entry) { return entry->model->cache().contains(*node); });
}

bool GsView::containsDrawableOfModel(GsModel* model, GsNode* node) {
    if (!model || !node || uint32_t(model->renderType()) >= GsViewInvalidation::kRenderTypes)
        return false;
    // For each render type the last question is kept with its answer, so asking again about the
    // same model and node needs no search. Only a different question starts a new one here, so
    // whatever adds or removes entries has to reset the stored answer.
    Containment& answer = m_containment[model->renderType()];
    if (answer.model != model || answer.node != node) {
        const auto& entries = m_entries[model->renderType()];
        const bool contained = std::any_of(entries.begin(), entries.end(), [&](const auto& entry) {
            return entry->model == model && entry->node == node;
        });
        answer = {model, node, contained};
    }
    return answer.contained;
}

bool GsView::isDrawableVisible(ZxGiDrawable* drawable, const void* target) {
    GsNode* node = findNodeForDrawable(drawable);
    if (!node || !node->isKindOf(GsDrawableType::StdNode))
        return false;
    // Without a target the owner stays null and the checker gets no owner. A target that has no
    // node can't own anything shown here, so the answer is no.
    const GsNode* owner = findNodeForDrawable(static_cast<const ZxGiDrawable*>(target));
    if (target && !owner)
        return false;
    GsVisibilityChecker checker(*this, owner);
    node->accept(checker);
    return checker.isVisible();
}

void GsView::viewDependentTransform(const ZxGePoint3d& point, ZxGePoint2d& scale) {
    computeViewDependentTransform(point, scale);
}
