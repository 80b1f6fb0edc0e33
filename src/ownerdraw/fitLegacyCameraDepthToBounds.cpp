/*
 * Shifts eye and target together along the sight until the target lies in the middle of the box's
 * depth, then sets the depth range around it as a fraction of their distance; cameras with
 * projection 0, empty boxes and boxes already within the range leave the camera untouched.
 */
#include "ownerdraw/fitLegacyCameraDepthToBounds.h"

#include "common/GsBounds.h"
#include "older/KV_Camera.h"

#include <cmath>

void fitLegacyCameraDepthToBounds(const GsBounds& bounds, KV_Camera_Double_Data& camera) {
    if (camera.projection == 0 || bounds.isEmpty())
        return;
    const KV_Matrix viewing = camera.viewing_matrix();
    GsBounds box = bounds;
    box.transformBy(&viewing);
    KV_Point_D eye;
    viewing->transform(1, &camera.position, &eye);
    const double near = box.min[2] - eye.z, far = box.max[2] - eye.z;

    KV_Vector_D sight{camera.target.x - camera.position.x, camera.target.y - camera.position.y,
                      camera.target.z - camera.position.z};
    double distance = std::hypot(sight.x, sight.y, sight.z);
    sight.normalize();
    const double range = camera.ortho_range;
    if ((1 - range) * distance <= near && far <= (1 + range) * distance)
        return;
    constexpr double kLeastDistance = 0.001, kLeastRange = 0.02;
    const auto moved = [&](const KV_Point_D& point, double way) {
        return KV_Point_D{point.x + way * sight.x, point.y + way * sight.y, point.z + way * sight.z};
    };
    // With distance 5 and a box from 10 to 30, way is 15: the target moves to depth 20, the
    // middle.
    const double way = (near + far) / 2 - distance;
    const bool isTooNear = distance < kLeastDistance;
    camera.set_position(moved(camera.position, isTooNear ? way - kLeastDistance : way), moved(camera.target, way));
    if (isTooNear)
        distance = kLeastDistance;
    const double half = (far - near) / 2;
    // Twice the half depth leaves a margin: half 10 at distance 5 gives range 4, where 2 would
    // just do.
    camera.set_ortho_range(kLeastRange * distance > half ? kLeastRange : 2 * half / distance);
}
