/*
 * Moves, scales and turns what is drawn after an attribute until a pop takes that back. In
 * traverse a push works its matrix out for the view, puts it on the request and then calls draw,
 * which puts it on the view's transform stack, hands it to the attribute bundle and notes in the
 * walk whether it depends on the view. A pop removes one entry from the request, the view and
 * those notes, so pushes and pops must pair up. Position pushes also leave their matrix in
 * lastPosition, where later position and scale pushes may read it, so the order of drawing
 * matters.
 */
#include "drawables/attributes/GsTransforms.h"

#include "common/GsMatrixHelpers.h"
#include "common/MatrixStack.h"
#include "host/ZxGsDCRect.h"
#include "scene/GsSceneModel.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>

namespace {

/// The walk remembers for every pushed transform whether it, or one around it, depends on the view.
void pushDependence(GsViewState& view, bool viewDependent) {
    // An entry already holds the answer for those below it, so back() alone speaks for the whole
    // stack: pushes of false, true, false are kept as false, true, true.
    auto& kinds = view.walk().transformKinds;
    kinds.push_back(viewDependent || (!kinds.empty() && kinds.back()));
}

struct Rectangle {
    double x0, y0, x1, y1;

    explicit Rectangle(GsViewState& view) {
        ZxGsDCRect rect;
        view.host().getViewport(rect);
        x0 = rect.left;
        y0 = rect.bottom;
        x1 = rect.right;
        y1 = rect.top;
    }
    // Both corners count as pixels, so left 0 and right 799 make a width of 800.
    double width() const { return x1 - x0 + 1; }
    double height() const { return y1 - y0 + 1; }
    /// Corners are the middles of pixels. This stretches the rectangle to a quarter of a pixel from the view's edges:
    /// lines along them are seen, and faces between them cover every pixel.
    ZxGeMatrix3d intoOutermostPixels() const {
        // With 800 pixels from 0 to 799 the factor is 799.5 / 799 and the middle moves from 399.5
        // to 400, so the ends land on 0.25 and 799.75. The max keeps a view one pixel wide from
        // dividing by zero.
        const ZxGePoint3d middle((x0 + x1) / 2, (y0 + y1) / 2, 0);
        const auto stretch = [](double pixels) { return (pixels - 0.5) / std::max(pixels - 1, 1.0); };
        return ZxGeMatrix3d::translation({middle.x + 0.5, middle.y + 0.5, 0}) *
               ZxGeMatrix3d::scaling(stretch(width()), stretch(height()), 1) *
               ZxGeMatrix3d::translation({-middle.x, -middle.y, 0});
    }
};

/// Where the latest position push of any view put things: a later one may count from there. Main thread.
ZxGeMatrix3d& lastPosition() {
    static ZxGeMatrix3d matrix;
    return matrix;
}

/// Device coordinates around a place, just in front of it. They are parallel to the screen: what is drawn in them has
/// no perspective of its own, so no more than a place and three axes is needed.
ZxGeMatrix3d deviceFrame(const ZxGeMatrix3d& toWorld, const ZxGePoint3d& place) {
    const ZxGePoint3d front = place + ZxGeVector3d(0, 0, 0.1), origin = toWorld * front;
    // The difference of two mapped points is the world step for one device unit at this place; the
    // origin cancels out.
    const auto axis = [&](const ZxGeVector3d& step) { return toWorld * (front + step) - origin; };
    ZxGeMatrix3d frame;
    frame.setCoordSystem(origin, axis({1, 0, 0}), axis({0, 1, 0}), axis({0, 0, 1}));
    return frame;
}

// A pixel size of almost nothing gives 1 instead of a huge or infinite scale.
double perPixel(double value, double pixel) { return std::abs(pixel) > 1e-50 ? value / pixel : 1.0; }

} // namespace

void setBundleTransform(GsViewState& view, const KV_Matrix& matrix, bool viewDependent) {
    GsAttributeBundle& bundle = view.traits().bundle();
    // A matrix that depends on the view is as recent as the view's parameters, another one as
    // recent as the node. The larger stamp wins: 7 here with 9 already in the bundle stays 9.
    const uint64_t stamp = viewDependent ? view.parameters().stamp() : view.traits().nodeStamp();
    // What stands in something that has moved has moved, too.
    bundle.restoreSavedTransform(matrix, std::max(stamp, bundle.lessCommon().transformStamp));
}

// Adds no bounds itself. The matrix is the one that the last updateForView left, as there is no
// view here to work it out for.
void GsViewRelatedAttribute::addTransformedBounds(GsBounds&, MatrixStack& stack) const { stack.push(m_matrix); }

void GsViewRelatedAttribute::traverse(GsTraversalRequest& request, uint8_t) {
    updateForView(*request.view);
    request.pushTransform(m_matrix);
    draw(*request.view);
}

KV_Matrix GsViewRelatedAttribute::pushedOnto(GsViewState& view) const {
    // The left factor acts first, as in transformBy: points go through this matrix and then
    // through the one in force.
    return multiplyKvMatrix(m_matrix, view.transforms().top());
}

GsPushTransform::GsPushTransform(const ZxGeMatrix3d& matrix) { m_matrix = toKvMatrix(matrix); }

/// What has its size on the screen counts with its place alone.
static void pushPoint(MatrixStack& stack) {
    // A scale of zero sends all that follows to the origin of this transform, so even a large box
    // adds a single point.
    KV_Matrix point = KV_Matrix::allocate(1);
    point.writable_double().scale(0, 0, 0);
    stack.push(point);
}

void GsPushTransform::transformBy(const KV_Matrix& matrix) { m_matrix = multiplyKvMatrix(m_matrix, matrix); }

void GsPushTransform::draw(GsViewState& view) {
    view.pushTransform(m_matrix);
    setBundleTransform(view, m_matrix, false);
    // False speaks for this matrix alone; the entry still becomes true inside a push that depends
    // on the view.
    pushDependence(view, false);
}

void GsPushScaleTransform::draw(GsViewState& view) {
    updateForView(view);
    view.pushTransform(m_matrix, this);
    setBundleTransform(view, m_matrix, true);
    pushDependence(view, true);
}

void GsPushScaleTransform::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    // In modes 1 to 4 the scale comes from the viewport or a pixel, which isn't known here. In the
    // other modes it is the given vector.
    if (m_mode >= 1 && m_mode <= 4)
        pushPoint(stack);
    else
        GsViewRelatedAttribute::addTransformedBounds(bounds, stack);
}

bool GsPushScaleTransform::updateForView(GsViewState& view) {
    ZxGeVector3d scale = m_scale;
    if (m_mode >= 1 && m_mode <= 4) {
        const Rectangle rect(view);
        const bool uniform = scale.x == scale.y;
        if (m_mode == 1 || m_mode == 3) {
            // Equal factors take the shorter side to stay equal: 0.5 in a view of 800 by 600
            // pixels gives 300 both ways, while 0.5 and 0.25 give 400 and 150. The next line
            // copies x, so x has to be worked out first.
            scale.x *= uniform ? std::min(rect.width(), rect.height()) : rect.width();
            scale.y = uniform ? scale.x : scale.y * rect.height();
        }
        if (m_mode != 1) {
            ZxGePoint2d pixels{1.0, 1.0};
            // In perspective the size of a pixel changes with depth, so it is measured where the
            // latest position push put its origin; that push has to be drawn before this one. In a
            // parallel view any place will do.
            const ZxGePoint3d reference = view.host().isPerspective() ? lastPosition() * ZxGePoint3d{0, 0, 0}
                                                                      : view.parameters().camera.target.value;
            view.computeViewDependentTransform(reference, pixels);
            if (uniform) {
                // The larger pixel count gives the smaller scale and keeps x and y equal: 300 with
                // 2 and 1.5 pixels per unit becomes 150.
                scale.x = scale.y = perPixel(scale.x, std::max(pixels.x, pixels.y));
            } else {
                scale.x = perPixel(scale.x, pixels.x);
                scale.y = perPixel(scale.y, pixels.y);
            }
        }
        // Depth follows the width in these modes; the given z is not used.
        scale.z = scale.x;
    }
    m_matrix = KV_Matrix::allocate(1);
    m_matrix.writable_double().scale(scale.x, scale.y, scale.z);
    return true;
}

void GsPushOrientationTransform::draw(GsViewState& view) {
    updateForView(view);
    view.pushTransform(m_matrix, this);
    setBundleTransform(view, m_matrix, true);
    pushDependence(view, true);
}

bool GsPushOrientationTransform::updateForView(GsViewState& view) {
    ZxGeMatrix3d matrix;
    if (m_mode == kFacingEye || m_mode == kScreenAxes) {
        const ZxGeVector3d toEye = (view.host().position() - view.host().target()).normal();
        // The length is tested before normalizing, because an up vector parallel to the line of
        // sight gives a cross product of zero, which has no direction.
        ZxGeVector3d right = view.host().upVector().normal().crossProduct(toEye);
        if (right.length() < 1e-6) // seen along the up vector, the camera takes another one
            right = (std::abs(toEye.y) < 0.9 ? ZxGeVector3d(0, 1, 0) : ZxGeVector3d(1, 0, 0)).crossProduct(toEye);
        right = right.normal();
        // Taken from the two other axes, so it is at right angles to both even when the camera's
        // up vector leans. A camera on the z axis looking down with y up gives right (1, 0, 0) and
        // up (0, 1, 0).
        const ZxGeVector3d up = toEye.crossProduct(right);
        matrix.setCoordSystem({0, 0, 0}, right, up, m_mode == kFacingEye ? toEye : ZxGeVector3d{0, 0, 1});
    }
    m_matrix = toKvMatrix(matrix);
    return true;
}

void GsPlacingTransform::draw(GsViewState& view) {
    const bool isOfView = updateForView(view);
    // This makes the entry that replaceTop then overwrites. Replacing before pushing would destroy
    // the transform around this one, which the pop has to bring back.
    view.pushCameraDependentTransform(isOfView ? this : nullptr);
    view.transforms().replaceTop(pushedOnto(view));
    view.transforms().update(view.parameters());
    setBundleTransform(view, m_matrix, isOfView);
    pushDependence(view, isOfView);
}

void GsPlacingTransform::traverse(GsTraversalRequest& request, uint8_t) {
    updateForView(*request.view);
    request.pushPlace(m_matrix);
    draw(*request.view);
}

// Points are given in the world as the host sees it; the walk's transforms lead into the camera's.
KV_Matrix GsPlacingTransform::pushedOnto(GsViewState& view) const {
    return multiplyKvMatrix(m_matrix, view.parameters().mirrorMatrix());
}

void GsPushPositionTransform::draw(GsViewState& view) {
    GsPlacingTransform::draw(view);
    // Set after the base's draw, since updateForView may have turned kViewport into kWorld. The
    // mode becomes one bit, so kPixelsAtTarget gives 8; modes above 4 count as kWorld and give 1.
    view.traits().bundle().setLessCommon(&GsAttributeBundle::LessCommonAttributes::transformMode,
                                         m_mode <= 4 ? 1u << m_mode : 1u);
}

void GsPushPositionTransform::addTransformedBounds(GsBounds&, MatrixStack& stack) const {
    if (m_mode == kDeviceAtLastPosition)
        pushPoint(stack);
    else if (m_mode == kViewport || m_mode == kDevice || m_mode == kPixelsAtTarget)
        stack.pushScreen();
    else
        stack.pushPlace(m_matrix);
}

bool GsPushPositionTransform::updateForView(GsViewState& view) {
    const Rectangle rect(view);
    // A position such as (1.5, 0.5) can't be a share of the viewport and is taken as a world
    // point. The negated test catches NaN as well. The change stays in the attribute, for later
    // views and for the bounds too.
    if (m_mode == kViewport && !(m_position.x >= 0 && m_position.x <= 1 && m_position.y >= 0 && m_position.y <= 1))
        m_mode = kWorld;

    const auto at = [](const ZxGePoint3d& p) { return ZxGeMatrix3d::translation({p.x, p.y, p.z}); };
    ZxGeMatrix3d matrix;
    if (m_mode == kWorld || m_mode > kDeviceAtLastPosition) {
        matrix = at(m_position);
    } else {
        const ZxGeMatrix3d toDevice = view.transforms().worldToDevice(view.parameters(), true);
        const ZxGeMatrix3d toWorld = toDevice.inverse(view.parameters().tolerance);
        const ZxGeMatrix3d device = deviceFrame(toWorld, {0, 0, 0}) * rect.intoOutermostPixels();
        if (m_mode == kViewport) {
            // The unit square takes the shorter side, measured between pixel middles. In a view
            // from (0, 0) to (799, 599) the size is 599, so position (0.5, 0.5) comes to 299.5
            // both ways before the stretch.
            const double size = std::min(rect.x1 - rect.x0, rect.y1 - rect.y0);
            matrix = device * ZxGeMatrix3d::translation({rect.x0, rect.y0, 0}) *
                     ZxGeMatrix3d::scaling(size, size, 1.0) * at(m_position);
        } else if (m_mode == kDevice) {
            matrix = device;
        } else if (m_mode == kPixelsAtTarget) {
            // The pixel is taken at the depth of the camera's target and led back to the world.
            // Only the origin moves; the axes stay those of the world.
            const double depth = (toDevice * view.host().target()).z;
            matrix = at(toWorld * ZxGePoint3d{rect.x0 + m_position.x, rect.y0 + m_position.y, depth});
        } else {
            matrix = deviceFrame(toWorld, toDevice * (lastPosition() * ZxGePoint3d{0, 0, 0}));
        }
    }
    // Stored last, because kDeviceAtLastPosition has just read the previous one.
    lastPosition() = matrix;
    m_matrix = toKvMatrix(matrix);
    return true;
}

void GsPushModifyEyeTransform::addTransformedBounds(GsBounds&, MatrixStack& stack) const { stack.pushScreen(); }

bool GsPushModifyEyeTransform::updateForView(GsViewState& view) {
    // The viewing matrix leads from the world to the eye, so its inverse places eye coordinates in
    // the world.
    m_matrix = toKvMatrix(view.parameters().viewingMatrix().inverse());
    return true;
}

void GsPushModifyWorldTransform::addTransformedBounds(GsBounds&, MatrixStack& stack) const {
    // The matrix is fixed at construction and updateForView is not overridden, so draw treats this
    // push as independent of the view.
    stack.pushPlace(m_matrix);
}

void GsPopTransform::draw(GsViewState& view) {
    view.popTransform();
    // Has to shrink together with the transform stack, or later pushes would inherit the
    // dependence of one that is gone.
    if (auto& kinds = view.walk().transformKinds; !kinds.empty())
        kinds.pop_back();
}

void GsPopTransform::addTransformedBounds(GsBounds&, MatrixStack& stack) const { stack.pop(); }

void GsPopTransform::traverse(GsTraversalRequest& request, uint8_t) {
    request.popTransform();
    draw(*request.view);
}
