/*
 * Gives flat things the numbers of shared planes and works out for each plane how its depth runs
 * over the window's pixels, unless it is seen from its edge. A search for a mesh or a place looks
 * for an area on which the thing lies, then ends in the search by normal and place, which takes a
 * known plane within a tolerance or appends a new one. Areas must be added before the things on
 * them are looked up. Numbers are indexes into mPlanes, which only grows, so they stay good, while
 * references to its elements don't outlast an append.
 */
#include "render/meshes/SeenPlanes.h"

#include "render/device/ADrawContext.h"
#include "render/meshes/FlatAreas.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace VYR::Devices {

namespace {

// In pixels: how far flat things lie before bodies. A line at the foot of a wall shows half a pixel of its width beyond
// it, where the wall would cover it.
constexpr double kBeforeBodies = 0.75;
// Of the whole depth, or of the distance from the eye.
constexpr double kSame = 1.0 / (1 << 23);
// Differences of depth across a view that no depth buffer shows.
constexpr double kLevel = 1.0 / (1 << 26);
// How far behind what is drawn in a plane something may lie that counts as before the plane, in lifts of flat things.
constexpr double kOnPlane = 1.5;

// Points are multiplied as rows, so the fourth column makes w; with 0 here w doesn't change along
// the view.
bool IsParallel(const ADrawContext& context) { return context.ExactProjectionMatrix().m[2][3] == 0; }

// Few normals have the same key.
double KeyOf(const double3& normal) { return Dot(normal, double3(0.8047, 0.5061, 0.3101)); }

} // namespace

SeenPlanes::SeenPlanes(const ADrawContext& context)
    : mToClip(context.ExactViewProjection()), mView(context.Viewport()) {
    const Matrix4<double>& projection = context.ExactProjectionMatrix();
    // Pixels to a unit of length, in perspective where w is 1. With 0.01 in the matrix and a
    // window 1000 wide that is 5; if depth changes by 0.001 a unit, mLift becomes 0.75 * 0.001 / 5
    // = 0.00015.
    const double across = std::abs(projection.m[0][0]) * (double(mView.maxX) - mView.minX) / 2;
    // In perspective a fixed shift of clip z, once divided by w, stands for about the same number
    // of pixels at any distance, so one lift serves the whole view.
    const double depth = std::abs(IsParallel(context) ? projection.m[2][2] : projection.m[3][2]);
    if (across > 0)
        mLift = kBeforeBodies * depth / across;
    mSame = IsParallel(context) && depth > 0 ? kSame / depth : kSame;
    // Must follow the choice of mLift, which goes into this matrix.
    mBack = Back(mLift);
}

Matrix4<double> SeenPlanes::Back(double lift) const {
    Matrix4<double> lifted = mToClip;
    // Takes the lift from the clip z of points whose w is 1 in the world. The inverse then leads
    // from a place as drawn back to the point that was lifted there.
    lifted.m[3][2] -= lift;
    return lifted.Inverse();
}

bool SeenPlanes::IsFor(const ADrawContext& context) const {
    // Compared exactly, since the kept depths were worked out from these very numbers.
    return mToClip == context.ExactViewProjection() && mView == context.Viewport();
}

int SeenPlanes::Find(const SimpleMesh& mesh, const Matrix4<double>& world, bool isHeavy) {
    if (const FlatPlace* place = mesh.Plane())
        return Find(*place, world, isHeavy);
    // Surfaces with corners within are ground and the like, on which flat things show whatever the order.
    return mesh.MayBeThin() ? FindBefore(mesh, world) : -1;
}

int SeenPlanes::FindBefore(const SimpleMesh& mesh, const Matrix4<double>& world) {
    if (mAllAreas.empty() || mesh.OuterPoints().empty())
        return -1;
    const std::vector<double3> points = Placed(mesh.OuterPoints(), world);
    const auto isHiddenBy = [&](int plane) {
        return std::ranges::all_of(points, [&](const double3& point) {
            // 0 is the depth at which the plane is drawn and 1 its true place. All outer points
            // must lie between 0 and half a lift behind the true place; a single one outside rules
            // the plane out.
            const double behind = Behind(point, plane);
            return behind >= 0 && behind <= kOnPlane;
        });
    };
    int found = -1; // the nearest one
    for (const auto& areas : mAllAreas)
        areas->In(Around(points), [&](const FlatPlace& area) {
            const int plane = Find(area.normal, area.middle, area.size, area.rounded);
            // Both planes are measured from the same point, so the one that it lies farther behind
            // is nearer to the eye.
            if (plane != found && HasDepth(plane) && isHiddenBy(plane) &&
                (found < 0 || Behind(points[0], plane) > Behind(points[0], found)))
                found = plane;
            return false;
        });
    return found;
}

std::vector<double3> SeenPlanes::Placed(std::vector<double3> points, const Matrix4<double>& world) {
    for (double3& point : points)
        point = world.TransformPoint(point);
    return points;
}

double3 SeenPlanes::LiftAt(const double3& point) const {
    // Reading the point's own clip place as one already lifted gives a place one lift deeper. The
    // way from there to the point is the lift in the world's lengths.
    const double4 back = mBack.Transform(mToClip.Transform(double4(point, 1)));
    return point - double3(back.x, back.y, back.z) * (1 / back.w);
}

SBox3 SeenPlanes::Around(const std::vector<double3>& points) const {
    SBox3 box;
    for (const double3& point : points) {
        const double3 lift = LiftAt(point);
        box.IncludePoint(point - lift);
        box.IncludePoint(point + lift);
    }
    return box;
}

void SeenPlanes::AddAreas(const std::shared_ptr<FlatAreas>& areas) {
    // Areas with slopes go into both lists, so mAreas holds nothing that mAllAreas lacks, and
    // adding the same areas twice changes nothing.
    const auto add = [&](auto& list) {
        if (std::ranges::find(list, areas) == list.end())
            list.push_back(areas);
    };
    if (areas)
        add(mAllAreas);
    if (areas && areas->HaveSlopes())
        add(mAreas);
}

bool SeenPlanes::MayBeBodyAt(const SBox3& box, double near) const {
    // Before any areas are known a body may be anywhere, so the answer is yes; if there are areas
    // but none has bodies, it is no.
    if (mAllAreas.empty() || std::ranges::none_of(mAllAreas, [](const auto& areas) { return areas->HaveBodies(); }))
        return mAllAreas.empty();
    const double3 around(near, near, near);
    const SBox3 wider(box.mMin - around, box.mMax + around);
    return std::ranges::any_of(mAllAreas, [&](const auto& areas) { return areas->HaveBodyIn(wider); });
}

SeenPlanes::Ground SeenPlanes::GroundOf(const SimpleMesh& edges, const Matrix4<double>& world) {
    SBox3 body(edges.EdgeBox());
    body.TransformAndRebox(world);
    std::vector<double3> corners = Placed(edges.OuterPoints(), world);
    // The outer points fit closer than the box, and Around adds the room of a lift. Without them
    // the eight corners of the turned box stand for the body.
    if (!corners.empty())
        body = Around(corners);
    else
        for (int i = 0; i < 8; ++i)
            corners.push_back(body[i]);
    const auto isBefore = [&](int plane) {
        return std::ranges::all_of(corners, [&](const double3& at) { return Behind(at, plane) <= kOnPlane; });
    };
    constexpr double kBeforeFaces = 0.05;
    int ground = -1, latest = -1;
    bool isOnOne = true;
    for (const auto& areas : mAllAreas)
        areas->In(body, [&](const FlatPlace& area) {
            const int plane = Find(area.normal, area.middle, area.size, area.rounded);
            // Areas often follow each other in one plane; those are passed over before all corners
            // are tested again.
            if (std::exchange(latest, plane) == plane || plane == ground || !HasDepth(plane) || !isBefore(plane))
                return false;
            // Just one plane with a slope in the view can lend its depth. A second one, or one of
            // even depth (`w` -1), settles for the larger lift without a depth.
            isOnOne = ground < 0 && Depth(plane).w > 0;
            ground = plane;
            return !isOnOne;
        });
    if (!isOnOne)
        return {kBeforeFlat, {}};
    if (ground < 0)
        return {kBeforeFaces, {}};
    // Twice the lift before the area's true place, so that the edges also come before flat things
    // drawn in the plane itself.
    float4 depth = Depth(Before(ground));
    depth.w = 2;
    return {kBeforeFaces, depth};
}

double SeenPlanes::Behind(const double3& point, int plane) const {
    const double4 p = mToClip.Transform(double4(point, 1));
    // A point in the plane has a clip z one lift greater than what is drawn there, which gives 1.
    // A point that isn't before the eye gets a huge value, so it fails the limits in FindBefore
    // and GroundOf.
    return p.w > 0 ? (p.z - p.w * DepthAt(plane, p.x / p.w, p.y / p.w)) / mLift : 1e300;
}

bool SeenPlanes::HaveAreas(const SimpleMesh& mesh, const Matrix4<double>& world) const {
    const FlatPlace* place = mesh.Plane();
    SBox3 box(mesh.ModelBox());
    box.TransformAndRebox(world);
    const bool isLevel = place && !FlatAreas::IsSlope(place->In(world).normal);
    return std::ranges::any_of(mAreas, [&](const auto& areas) { return areas->Meet(box, isLevel); });
}

bool SeenPlanes::IsPlan() const {
    const auto& m = mToClip.m;
    // w is the same everywhere and depth follows the world's z alone. As the comparison is strict,
    // a view whose depth doesn't change with z is no plan.
    return m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0 &&
           std::abs(m[0][2]) + std::abs(m[1][2]) < 1e-9 * std::abs(m[2][2]);
}

float4 SeenPlanes::WithRim(float4 depth) const {
    // Planes of even depth keep their -1, and an empty depth its 0.
    if (depth.w > 0)
        depth.w = 1 + static_cast<float>(mLift);
    return depth;
}

bool SeenPlanes::HaveAreasIn(int plane, const FlatPlace& thing, const Matrix4<double>& world) const {
    const FlatPlace placed = thing.In(world);
    const double3 half = double3(1, 1, 1) * (placed.size / 2 + placed.rounded);
    return HaveAreasIn(plane, SBox3(placed.middle - half, placed.middle + half), std::numeric_limits<double>::lowest());
}

bool SeenPlanes::HaveAreasIn(int plane, const SBox3& box, double after) const {
    constexpr double kRounded = 1e-6;
    const Plane& seen = mPlanes[static_cast<std::size_t>(Behind(plane))];
    // The margin grows with the distance from the origin, as rounding does: corners 1000 away from
    // it widen the box by 0.002.
    const double3 around = double3(1, 1, 1) * (kRounded * (Length(box.mMin) + Length(box.mMax)));
    const SBox3 wider(box.mMin - around, box.mMax + around);
    return std::ranges::any_of(
        mAllAreas, [&](const auto& areas) { return areas->HaveIn(seen.normal, seen.distance, wider, after); });
}

int SeenPlanes::Before(int plane) {
    // A copy, since push_back may move the planes; the last line looks the plane up again for the
    // same reason.
    const Plane behind = mPlanes[static_cast<std::size_t>(plane)];
    if (behind.before >= 0)
        return behind.before;
    const int number = static_cast<int>(mPlanes.size());
    // Same normal and distance, but two lifts forward instead of one. It isn't entered in
    // mDirections, so no search by normal and place returns it; it is made once and then kept in
    // `before`.
    mPlanes.push_back(Seen(behind.normal, behind.distance, Back(2 * mLift)));
    mPlanes.back().behind = plane;
    return mPlanes[static_cast<std::size_t>(plane)].before = number;
}

int SeenPlanes::FindBelow(const FlatPlace& line, bool isHeavy) {
    int found = -1;
    const double sign = isHeavy && IsPlan() ? -1 : 1;
    bool areSeveral = false, isExact = false;
    // The smallest value wins below. The sign turns that round for heavy lines in a plan, where
    // slopes of 0.1 and 0.3 become -0.1 and -0.3 and the steeper one is taken.
    const auto steepness = [&](int plane) { return sign * (std::abs(Depth(plane).x) + std::abs(Depth(plane).y)); };
    for (const auto& areas : mAreas)
        areas->Below(line, [&](const FlatPlace& area, bool isIn) {
            // Once the line lies exactly in one area, those it only lies near are ignored, and
            // what they had given is dropped.
            if (isExact && !isIn)
                return;
            if (isIn && !std::exchange(isExact, true))
                found = -1; // the others don't count
            const int plane = FindOn(area);
            if (plane == found || !HasDepth(plane))
                return;
            areSeveral = found >= 0;
            if (!areSeveral || steepness(plane) < steepness(found))
                found = plane;
        });
    // On several planes the line moves one lift before the chosen one, so that it doesn't share
    // its depth with the areas there.
    return areSeveral ? Before(found) : found;
}

int SeenPlanes::Find(const FlatPlace& place, const Matrix4<double>& world, bool isHeavy) {
    // Only straight lines have a way. One that lies on no area and has no normal belongs to no
    // plane; one with a normal goes on like an area.
    if (!(place.way == double3())) {
        const int plane = mAreas.empty() ? -1 : FindBelow(place.In(world), isHeavy);
        if (plane >= 0 || place.normal == double3())
            return plane;
    }
    // Things that follow each other often share normal and matrix, so the turned normal and the
    // scale are kept from the last call.
    if (!mTurned.IsFor(place.normal, world))
        mTurned = Turned(place.normal, world);
    const double3 middle = world.TransformPoint(place.middle);
    const double size = mTurned.scale * place.size, rounded = mTurned.scale * place.rounded;
    // Only slopes are compared with the areas around them; level things go straight to the search
    // by normal and place.
    return FlatAreas::IsSlope(mTurned.normal)
               ? FindOn({mTurned.normal, middle, size, rounded, {}, 0, place.BoxIn(world)})
               : Find(mTurned.normal, middle, size, rounded);
}

int SeenPlanes::FindOn(const FlatPlace& thing) {
    const FlatPlace* ground = nullptr; // that which hides most of it, or one in whose plane it lies exactly
    double hidden = 0;                 // what lies wholly before all stays there
    bool isTurned = false;
    for (const auto& areas : mAllAreas)
        areas->Under(thing, [&](const FlatPlace& area, bool isIn) {
            isTurned = isTurned || isIn || FlatAreas::IsTurned(area, thing);
            const double away = Dot(area.normal, area.middle - thing.middle);
            // The lift points towards the eye. If the area's normal points away from it, the sign
            // is changed, so that a positive value means the thing's middle lies behind the area.
            const double behind = Dot(area.normal, LiftAt(thing.middle)) < 0 ? -away : away;
            // Counts the deepest end, not the middle: 0.01 behind and a lean of 0.02 make 0.03.
            // Ends at 0 or less are left alone, and an area in whose plane the thing lies exactly
            // outdoes all others.
            if (const double end = behind + FlatAreas::Lean(area, thing); isIn || end > hidden) {
                ground = &area;
                hidden = isIn ? std::numeric_limits<double>::max() : end;
            }
            return isIn;
        });
    // The area may lie on a larger one.
    return ground && isTurned ? FindOn(*ground) : Find(thing.normal, thing.middle, thing.size, thing.rounded);
}

SeenPlanes::Turned::Turned(const double3& own, const Matrix4<double>& world) : own(own) {
    for (int row = 0; row < 3; ++row)
        rows[row] = double3(world.m[row][0], world.m[row][1], world.m[row][2]);
    // A piece of size 1 is sent through the matrix, so the size that comes out is the scale for
    // all sizes and precisions.
    const FlatPlace turned = FlatPlace{own, {}, 1, 0, {}}.In(world);
    normal = turned.normal;
    scale = turned.size;
}

bool SeenPlanes::Turned::IsFor(const double3& normal, const Matrix4<double>& world) const {
    const auto isRow = [&](int row) {
        const double* other = world.m[row];
        // The matrix's last row is left out, as moving a thing changes neither its normal nor its
        // scale.
        return rows[row].x == other[0] && rows[row].y == other[1] && rows[row].z == other[2];
    };
    return own == normal && isRow(0) && isRow(1) && isRow(2);
}

int SeenPlanes::Find(const double3& normal, const double3& place, double size, double rounded) {
    // Refuses an empty normal, and NaN too, because the comparison is negated.
    if (!(Dot(normal, normal) > 0.5))
        return -1;
    const double away =
        std::abs(Dot(double3(mToClip.m[0][3], mToClip.m[1][3], mToClip.m[2][3]), place) + mToClip.m[3][3]);
    // The w of the place turns mSame into a length there, so in perspective the tolerance grows
    // with the distance. Coarser points of the thing itself raise it further.
    const double same = std::max(rounded, mSame * away);
    // Nearly all of a plan lies in few planes, one thing after the other.
    const bool isLatest = mLatest && mLatestNormal == normal;
    // Tries the direction used last without searching the map. The pointer stays good while others
    // are added, as a multimap doesn't move its elements.
    if (isLatest)
        if (const int plane = mLatest->Find(place, same); plane >= 0)
            return plane;
    // What is long and low leans over by more.
    const double turn = std::clamp(16 * same / std::max(size, 1e-300), 1e-9, 1e-4);
    Direction* known = nullptr;
    const double3 up = KeyOf(normal) < 0 ? normal * -1.0 : normal; // as all are kept: few need two searches
    for (const double3& side : {up, up * -1.0}) {
        const double key = KeyOf(side);
        // Kept normals have keys of 0 or more, so the opposite side is searched only if its key is
        // within the turn of 0.
        if (key < -turn)
            break;
        for (auto at = mDirections.lower_bound(key - turn); at != mDirections.end() && at->first <= key + turn; ++at) {
            Direction& direction = at->second;
            // Different normals can share a key, so the key only narrows the search and the
            // normals themselves decide.
            if (Length(direction.normal - side) > turn)
                continue;
            // Remembered even if it has no plane at this distance: the new plane is then added to
            // this direction and takes its normal, not the one asked for.
            known = &direction;
            if (isLatest && known == mLatest)
                continue;
            if (const int plane = direction.Find(place, same); plane >= 0) {
                mLatest = known;
                mLatestNormal = normal;
                return plane;
            }
        }
    }
    if (!known)
        known = &mDirections.emplace(KeyOf(up), Direction{up, {}})->second;
    mLatest = known;
    mLatestNormal = normal;
    const double distance = Dot(known->normal, place);
    const int number = static_cast<int>(mPlanes.size());
    known->planes.emplace(distance, number);
    mPlanes.push_back(Seen(known->normal, distance, mBack));
    return number;
}

int SeenPlanes::Direction::Find(const double3& place, double same) const {
    const double distance = Dot(normal, place);
    // Takes the first plane in the range, not the nearest: with planes at 4.9995 and 5, a distance
    // of 5 and a tolerance of 0.001, it is the one at 4.9995.
    const auto plane = planes.lower_bound(distance - same);
    return plane != planes.end() && plane->first <= distance + same ? plane->second : -1;
}

double SeenPlanes::DepthAt(int plane, double x, double y) const {
    const float4& depth = Depth(plane);
    // From -1 to 1 into pixels, with y turned round as rows count downwards: in a window of 800 by
    // 600 the middle gives 400 and 300.
    const double right = mView.minX + (x + 1) / 2 * (double(mView.maxX) - mView.minX);
    const double down = mView.minY + (1 - y) / 2 * (double(mView.maxY) - mView.minY);
    return depth.z + depth.x * right + depth.y * down;
}

SeenPlanes::Plane SeenPlanes::Seen(const double3& normal, double distance, const Matrix4<double>& back) const {
    Plane found;
    found.normal = normal;
    found.distance = distance;
    // The plane as four numbers whose product with a point on it is 0. Multiplied by the way back
    // from clip space, they give the same equation for clip places, lift included.
    const double plane[4] = {normal.x, normal.y, normal.z, -distance};
    double seen[4] = {};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            seen[row] += back.m[row][column] * plane[column];
    const double width = double(mView.maxX) - mView.minX, height = double(mView.maxY) - mView.minY;
    // Solves that equation for depth and takes its change over one pixel. With seen = (0.2, 0, 1,
    // -0.5) and a width of 1000, depth falls by 0.0004 a pixel, from 0.7 at the left to 0.3 at the
    // right.
    double right = -2 * seen[0] / seen[2] / width, down = 2 * seen[1] / seen[2] / height;
    // Deeper within a pixel than the whole view: seen from its edge.
    if (!(std::abs(right) < 1 && std::abs(down) < 1))
        return found;
    // With parallel rays and hardly any change over the window, the slope is set to exactly 0, so
    // that rounding can't make the depth differ between pixels.
    const bool isLevel = mToClip.m[0][3] == 0 && mToClip.m[1][3] == 0 && mToClip.m[2][3] == 0 &&
                         std::abs(right) * width + std::abs(down) * height < kLevel;
    if (isLevel)
        right = down = 0;
    // Depth at the window's upper left corner, carried on to pixel 0, 0, since DepthAt multiplies
    // by whole pixel places that include the window's offset.
    const double first = (seen[0] - seen[1] - seen[3]) / seen[2] - right * mView.minX - down * mView.minY;
    const double level = -seen[3] / seen[2];
    found.depth = {static_cast<float>(right), static_cast<float>(down), static_cast<float>(isLevel ? level : first),
                   isLevel ? -1.0f : 1.0f};
    found.hasDepth = true;
    return found;
}

} // namespace VYR::Devices
