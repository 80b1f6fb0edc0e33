/*
 * Builds the render library's camera from eye, target, field and offsets, and keeps it until one
 * of its inputs really differs. update and setSceneBox compare first and go through changed(),
 * which drops the kept camera and takes a new stamp; renderCamera then builds again on demand. A
 * parallel camera also needs depth limits, which come from the part of the scene box within the
 * field, the world's XY plane and the spare depths for previews. setSceneBox measures that spare
 * with the geometry and viewport stored at that moment, so update has to come before it.
 */
#include "frame/GsDrawCamera.h"

#include "common/GsChangeCounter.h"
#include "host/ZxGeContext.h"

#include <algorithm>
#include <cmath>
#include <vector>

using namespace VYR::Objects;

namespace {

double3 toVec(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
double3 toVec(const ZxGeVector3d& v) { return {v.x, v.y, v.z}; }

// Points and the up vector may differ by the host's tolerance, the rest has to match exactly. As
// update keeps the old values when this holds, tiny movements add up against them until they count
// as a change.
bool isEqual(const GsDrawCameraGeometry& a, const GsDrawCameraGeometry& b) {
    const ZxGeTol& tolerance = ZxGeContext::gTol;
    return a.eye.isEqualTo(b.eye, tolerance) && a.target.isEqualTo(b.target, tolerance) &&
           a.up.isEqualTo(b.up, tolerance) && a.nearFraction == b.nearFraction &&
           a.localeStrategy == b.localeStrategy && a.perspective == b.perspective && a.rightHanded == b.rightHanded;
}

bool isEqual(const GsDrawCameraViewport& a, const GsDrawCameraViewport& b) {
    return a.fieldWidth == b.fieldWidth && a.fieldHeight == b.fieldHeight && a.pixelWidth == b.pixelWidth &&
           a.pixelHeight == b.pixelHeight && a.keepAspect == b.keepAspect;
}

// The limit is for the squared distance, so about 3e-8 units still count as the same place. The
// subtraction happens in double before the rounding to float, otherwise small shifts far from the
// origin would vanish.
bool isSamePlace(const double3& a, const double3& b) {
    const float3 d(float(a.x - b.x), float(a.y - b.y), float(a.z - b.z));
    return d.x * d.x + d.y * d.y + d.z * d.z <= 1e-15f;
}

/// The part of a box within the field, in the space of the view; all of it when it lies beside. Else something far away
/// would take the precision from what is seen. A margin is for what is larger on the screen than in the drawing.
SBox3 seenBox(const SBox3& box, const Matrix4<double>& view, const GsDrawCameraViewport& field, const double2& middle) {
    // A field 8 wide reaches 5 to either side of its middle instead of 4.
    constexpr double kMargin = 1.25;
    const double half[2] = {std::abs(field.fieldWidth) * kMargin / 2, std::abs(field.fieldHeight) * kMargin / 2};
    SBox3 seen;
    for (int side = 0; side < 6; ++side) {
        // Two sides belong to each axis: across is the axis, first the bit that tells its two
        // sides apart. Side 3 gives across 1, first 2, one 4 and other 1, hence the corners 2, 6,
        // 7, 3. They have to go around the face, because the clipping takes neighbours in the list
        // as edges.
        const int across = side / 2, first = side % 2 << across;
        const int one = 1 << (across + 1) % 3, other = 1 << (across + 2) % 3;
        std::vector<double3> face;
        for (const int corner : {first, first | one, first | one | other, first | other})
            face.push_back(view.TransformPoint(box[corner]));
        // Cuts the face at one limit after the other: the upper and lower one of x, then those of
        // y. Depth isn't cut, for it is what the caller wants to know.
        for (int limit = 0; limit < 4 && !face.empty(); ++limit) {
            // How far the point lies within the limit: 0 on it, negative beyond it.
            const auto inside = [&](const double3& p) {
                const double away = p[limit / 2] - middle[limit / 2];
                return half[limit / 2] + (limit % 2 ? away : -away);
            };
            std::vector<double3> left;
            for (size_t i = 0; i < face.size(); ++i) {
                const double3 &from = face[i], &to = face[(i + 1) % face.size()];
                const double a = inside(from), b = inside(to);
                if (a >= 0)
                    left.push_back(from);
                // The edge crosses the limit, so the crossing becomes a corner. With a = 3 and b =
                // -1 it lies 3/4 of the way along. The signs differ here, so a - b can't be 0.
                if ((a < 0) != (b < 0))
                    left.push_back(from + (to - from) * (a / (a - b)));
            }
            face = std::move(left);
        }
        for (const double3& point : face)
            seen.IncludePoint(point);
    }
    // No face reaches into the field, so the depths of the whole box have to do.
    if (seen.IsEmpty()) {
        seen = box;
        seen.TransformAndRebox(view);
    }
    return seen;
}

} // namespace

void GsDrawCameraViewport::fitToPixels() {
    // A field of 4 x 4 on 200 x 100 pixels has the ratios 1 and 0.5, so its width doubles to 8. A
    // field of 8 x 2 has 0.25, so its height doubles to 4. Neither direction ever shrinks.
    if (pixelWidth != 0 && fieldWidth != 0 && !keepAspect) {
        const double field = fieldHeight / fieldWidth, pixels = double(pixelHeight) / pixelWidth;
        if (field > pixels)
            fieldWidth *= field / pixels;
        else
            fieldHeight *= pixels / field;
    }
    keepAspect = true;
}

GsDrawCamera::GsDrawCamera() : m_stamp(GsChangeCounter::next()) {
    m_geometry.localeStrategy = GsPtr<GsLocaleStrategy>(GsLocaleStrategy::instance());
}

// The stamp goes along, since both cameras describe the same view until one of them changes.
GsDrawCamera::GsDrawCamera(const GsDrawCamera& other)
    : m_geometry(other.m_geometry), m_viewport(other.m_viewport), m_offsets(other.m_offsets),
      m_sceneBox(other.m_sceneBox), m_spare(other.m_spare), m_stamp(other.m_stamp) {}

void GsDrawCamera::changed() {
    m_renderCamera = nullptr;
    m_stamp = GsChangeCounter::next();
}

void GsDrawCamera::update(const GsDrawCameraGeometry& geometry, const GsDrawCameraViewport& viewport,
                          std::array<float, 2> offsets) {
    if (isEqual(geometry, m_geometry) && isEqual(viewport, m_viewport) && offsets == m_offsets)
        return;
    // The spare depths stay those of the former view until setSceneBox runs again.
    m_geometry = geometry;
    m_viewport = viewport;
    m_offsets = offsets;
    changed();
}

void GsDrawCamera::setSceneBox(const SBox3& box, const SBox3& previews) {
    // The new box must be stored before the spare is measured, because sceneDepths reads it from
    // the member.
    if (!isSamePlace(box.mMin, m_sceneBox.mMin) || !isSamePlace(box.mMax, m_sceneBox.mMax)) {
        m_sceneBox = box;
        changed();
    }
    // Without usable previews, or with a perspective, the spare falls back to none.
    Depths spare{0, 0};
    if (!m_geometry.perspective && !previews.IsEmpty() && previews.IsBounded()) {
        const Matrix4<double> view = viewMatrix();
        GsDrawCameraViewport field = m_viewport;
        field.fitToPixels();
        // These depths leave out the present spare, so the result doesn't depend on what earlier
        // previews needed.
        const auto [near, far] = sceneDepths(view, field);
        SBox3 seen = previews;
        seen.TransformAndRebox(view);
        // Rounds up to a power of two, and to no less than a sixteenth of the scene's depth. For a
        // depth of 160 the least is 10: a preview 3 beyond gets 16, one 20 beyond gets 32 and
        // keeps that until it is more than 32 beyond.
        const auto step = [least = (far - near) / 16](double beyond) {
            return beyond > 0 ? std::exp2(std::ceil(std::log2(std::max(beyond, least)))) : 0;
        };
        spare = {step(near - seen.mMin.z), step(seen.mMax.z - far)};
    }
    if (spare != m_spare) {
        m_spare = spare;
        changed();
    }
}

Matrix4<double> GsDrawCamera::viewMatrix() const {
    const double3 eye = toVec(m_geometry.eye);
    return Matrix4<double>::ComputeViewMatrix<double>(eye, toVec(m_geometry.target) - eye, toVec(m_geometry.up));
}

VYR::Devices::ARenderCamera* GsDrawCamera::renderCamera() {
    if (m_renderCamera)
        return m_renderCamera.Get();
    const double distance = Length(toVec(m_geometry.target) - toVec(m_geometry.eye));
    const Matrix4<double> view = viewMatrix();

    // Fits a copy, for update compares the stored viewport with what the host passes.
    GsDrawCameraViewport field = m_viewport;
    field.fitToPixels();

    Matrix4<double> projection;
    if (m_geometry.perspective) {
        projection = Matrix4<double>();
        // Row 2 hands the depth on as the divisor, so this scale fits the field exactly at the
        // target. At distance 10 and width 4 it is 5: a point at x = 2 comes to 2 * 5 / 10 = 1,
        // the edge of the picture.
        projection.m[0][0] = 2 * distance * (m_geometry.rightHanded ? 1 : -1) / field.fieldWidth;
        projection.m[1][1] = 2 * distance / field.fieldHeight;
        projection.m[2][3] = 1;
        projection.m[3][2] = -m_geometry.nearFraction * distance;
        projection.m[3][3] = 0;
    } else {
        projection = parallelProjection(view, field);
    }
    // The row that stays the same at every depth once x and y are divided.
    double* const row = projection.m[m_geometry.perspective ? 2 : 3];
    // In a perspective row 2 is multiplied by the depth and later divided by it; in a parallel
    // projection row 3 is added as it is. Either way the shift is the same near and far.
    row[0] += double(m_offsets[0]);
    row[1] += double(m_offsets[1]);

    const GsLocaleStrategy* strategy =
        m_geometry.localeStrategy ? m_geometry.localeStrategy.get() : GsLocaleStrategy::instance();
    m_renderCamera = new VYR::Devices::ARenderCamera(view, strategy->strategy(), projection);
    m_renderCamera->TargetDistance(float(distance));
    return m_renderCamera.Get();
}

Matrix4<double> GsDrawCamera::parallelProjection(const Matrix4<double>& view, const GsDrawCameraViewport& field) const {
    auto [near, far] = sceneDepths(view, field);
    near -= m_spare.near;
    far += m_spare.far;
    // What lies on the very limits must survive the rounding.
    const double spare = 1e-5 * (far - near);
    return Matrix4<double>::ComputeOrthoProjection<double>(field.fieldWidth, field.fieldHeight, near - spare,
                                                           far + spare, m_geometry.rightHanded);
}

GsDrawCamera::Depths GsDrawCamera::sceneDepths(const Matrix4<double>& view, const GsDrawCameraViewport& field) const {
    auto [near, far] = Depths();
    if (m_sceneBox.IsBounded()) {
        // Where only a part of the picture is drawn, it isn't the middle one.
        const double right = m_geometry.rightHanded ? -m_offsets[0] : m_offsets[0];
        const SBox3 seen =
            seenBox(m_sceneBox, view, field, {right * field.fieldWidth / 2, -m_offsets[1] * field.fieldHeight / 2});
        near = seen.mMin.z;
        far = seen.mMax.z;
        // A flat scene seen from the front has no depth, and the projection needs a range above 0.
        if (far - near < 1e-15) {
            near -= 100;
            far += 100;
        }
    }
    extendOrthoDepthRange(view, field, near, far);
    return {near, far};
}

/// The world's XY plane, on which people draw, stays visible over the whole field. All in the space of the view.
void GsDrawCamera::extendOrthoDepthRange(const Matrix4<double>& view, const GsDrawCameraViewport& field, double& near,
                                         double& far) const {
    const double hw = field.fieldWidth / 2, hh = field.fieldHeight / 2;
    const double3 origin = view.TransformPoint({0, 0, 0}), normal = view.TransformVector({0, 0, 1});
    const auto include = [&](double z) {
        near = std::min(near, z);
        far = std::max(far, z);
    };
    // The eye is at depth 0, so the range starts there or before it.
    near = std::min(near, 0.0);
    const double tolerance = ZxGeContext::gTol.equalVector;
    // The depth on the plane is found by dividing by normal.z, which is next to 0 here.
    if (std::abs(normal.z) <= tolerance)
        return; // seen from the edge
    // Seen straight on, the plane has the same depth everywhere.
    if (std::hypot(normal.x, normal.y) <= tolerance) {
        include(origin.z);
        return;
    }
    const double2 corners[4] = {{-hw, hh}, {hw, hh}, {hw, -hh}, {-hw, -hh}};
    double3 onPlane[4];
    for (int i = 0; i < 4; ++i) {
        // Solves the plane's equation for z. With the origin at 0 and the normal (0, 0.6, 0.8) the
        // corners at y = 4 get -3, those at y = -4 get 3.
        const double z =
            origin.z - (normal.x * (corners[i].x - origin.x) + normal.y * (corners[i].y - origin.y)) / normal.z;
        onPlane[i] = {corners[i].x, corners[i].y, z};
        include(z);
    }
    // What stands upright on the plane's corners, as far as the sides of the field let it be seen.
    for (int i = 0; i < 4; ++i)
        for (int side = 0; side < 4; ++side) {
            // Corner i lies on these two sides itself, so they would add nothing new.
            if (side == i || side == (i + 3) % 4)
                continue;
            const bool horizontal = side % 2 == 0; // top, right, bottom, left
            const double along = horizontal ? normal.y : normal.x;
            if (std::abs(along) <= tolerance)
                continue;
            // Follows the normal from the corner to the line of that side. From y = 4, z = -3 in
            // the example above down to y = -4, t is -13.3 and the depth there about -13.7.
            const double t =
                horizontal ? (corners[side].y - onPlane[i].y) / along : (corners[side].x - onPlane[i].x) / along;
            const double other = horizontal ? onPlane[i].x + t * normal.x : onPlane[i].y + t * normal.y;
            if (std::abs(other) <= (horizontal ? hw : hh))
                include(onPlane[i].z + t * normal.z);
        }
}
