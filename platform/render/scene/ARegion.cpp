/*
 * Decides whether boxes, points, segments and triangles lie in, touch or miss the region of a
 * pick, in window pixels with y down. The base class projects what it is given and combines the
 * answers about the region's form, such as Holds, Touches and Crosses, which the rectangle and the
 * polygon give for themselves. Initialize has to run first, because it stores the context and the
 * window size that the projections use, and it brings the form itself into window coordinates.
 * TestPoints gathers points over several calls until TestFinal judges and drops them.
 */
#include "render/scene/ARegion.h"

#include "render/device/ADrawContext.h"
#include "render/lines/LineBuffer.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

namespace {

// The sign tells on which side of the line a-b the point lies; 0 means on it. For a = (0, 0), b =
// (1, 0) and p = (0, 1) the result is 1.
float Side(const float2& a, const float2& b, const float2& p) {
    return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x);
}
float2 Flat(const float4& v) { return {v.x, v.y}; }

// Place of a point in a triangle as a + s(b - a) + t(c - a).
float2 PlaceIn(const float2& a, const float2& b, const float2& c, const float2& p) {
    // Solves d = s u + t v by cross products. For a = (0, 0), b = (4, 0), c = (0, 2) and p = (1,
    // 1) the area is 8, so s = 2 / 8 = 0.25 and t = 4 / 8 = 0.5.
    const float2 u = b - a, v = c - a, d = p - a;
    const float area = u.x * v.y - u.y * v.x;
    if (std::abs(area) < 1e-12f)
        return {};
    return {(d.x * v.y - d.y * v.x) / area, (u.x * d.y - u.y * d.x) / area};
}

// Parameter on a-b of its crossing with c-d.
bool Cross(const float2& a, const float2& b, const float2& c, const float2& d, float& u) {
    // Both parameters come from cross products over the same area. For a = (0, 0), b = (4, 0), c =
    // (1, -1) and d = (1, 1) the area is 8, u = 2 / 8 = 0.25 and v = 4 / 8 = 0.5, so they cross.
    // Callers may use u only after true, since it is also written on some misses.
    const float2 along = b - a, other = d - c, from = c - a;
    const float area = along.x * other.y - along.y * other.x;
    if (std::abs(area) < 1e-12f) {
        // Parallel: they meet only when they lie on one line and overlap.
        const float length = Dot(along, along);
        // The cross product divided by the length of a-b is the distance of c from that line, so c
        // may be off by 1e-4 pixels. A segment a-b without length is refused before anything is
        // divided by it.
        if (length == 0 || std::abs(along.x * from.y - along.y * from.x) > 1e-4f * std::sqrt(length))
            return false;
        // Places c and d as fractions of a-b. For a = (0, 0), b = (10, 0), c = (15, 0) and d = (5,
        // 0) these are 1.5 and 0.5; sorted, the overlap starts at u = 0.5.
        float first = Dot(from, along) / length, last = Dot(d - a, along) / length;
        if (first > last)
            std::swap(first, last);
        u = std::max(first, 0.0f);
        return u <= std::min(last, 1.0f);
    }
    u = (from.x * other.y - from.y * other.x) / area;
    const float v = (from.x * along.y - from.y * along.x) / area;
    return u >= 0 && u <= 1 && v >= 0 && v <= 1;
}

} // namespace

bool HitTest::PointInTriangle(const float2& p, const float4& a, const float4& b, const float4& c) {
    // Without area it holds no more than its edges do.
    const float2 u = Flat(b) - Flat(a), v = Flat(c) - Flat(a);
    // The limit grows with the squared sides, so the same shape gets the same answer at any size.
    if (std::abs(u.x * v.y - u.y * v.x) <= 1e-6f * (Dot(u, u) + Dot(v, v)))
        return false;
    // Equal signs on all three sides mean inside. Both directions of turning are accepted, so
    // front and back faces count alike, and a 0 fits either.
    const float s1 = Side(Flat(a), Flat(b), p), s2 = Side(Flat(b), Flat(c), p), s3 = Side(Flat(c), Flat(a), p);
    return (s1 >= 0 && s2 >= 0 && s3 >= 0) || (s1 <= 0 && s2 <= 0 && s3 <= 0);
}

// --- Region -------------------------------------------------------------------------------------------------------

void ARegion::Initialize(ADrawContext& context) {
    mContext = &context;
    const SBox2 view = context.Viewport();
    // A size set earlier through WindowSize takes precedence over the viewport.
    if (mWidth <= 0 || mHeight <= 0) {
        mWidth = view.maxX - view.minX;
        mHeight = view.maxY - view.minY;
    }
    // Points of a pick that never reached TestFinal must not count in this one.
    mPoints.clear();
}

float4 ARegion::ToWindow(const double4& clip) const {
    // Without this the division would mirror points behind the eye into the window. Callers have
    // to look at w before they use x and y.
    if (clip.w <= 0)
        return {0, 0, 0, static_cast<float>(clip.w)};
    // Clip y points up and window y down, hence the minus. In a window of 800 by 600, clip (0.5,
    // 0.5) with w = 1 lands at (600, 150).
    return {static_cast<float>((0.5 + 0.5 * clip.x / clip.w) * mWidth),
            static_cast<float>((0.5 - 0.5 * clip.y / clip.w) * mHeight), static_cast<float>(clip.z / clip.w),
            static_cast<float>(clip.w)};
}

Matrix4<double> ARegion::MeshToClip() const {
    return mContext ? mContext->ExactWorldMatrix() * mContext->ExactViewProjection() : Matrix4<double>();
}

void ARegion::TouchBox(float minX, float minY, float maxX, float maxY) {
    mCorner[0] = {minX, minY, 0};
    mCorner[1] = {maxX, maxY, 0};
}

// Compares the window outline of the eight projected corners with the region. The outline can be
// larger than the box's true shape, so 1 only means that they may meet, while 0 and 2 are
// definite.
int ARegion::CompareBox(const SBox3& box, const Matrix4<double>& toClip, float reach) const {
    if (box.IsEmpty())
        return 0;
    if (!box.IsBounded())
        return 1;
    float minX = 1e30f, minY = 1e30f, maxX = -1e30f, maxY = -1e30f;
    for (int i = 0; i < 8; ++i) {
        const double3 corner = box[i];
        const float4 p = ToWindow(toClip.Transform({corner, 1}));
        // A corner behind the eye has no window place and would spoil the outline. LiesBeside can
        // still rule the box out in clip space; otherwise the answer stays at partly.
        if (p.w <= 0)
            return LiesBeside(box, toClip, reach) ? 0 : 1;
        minX = std::min(minX, p.x);
        minY = std::min(minY, p.y);
        maxX = std::max(maxX, p.x);
        maxY = std::max(maxY, p.y);
    }
    minX -= reach;
    minY -= reach;
    maxX += reach;
    maxY += reach;
    const float2 corners[4] = {{minX, minY}, {maxX, minY}, {maxX, maxY}, {minX, maxY}};
    bool all = true, any = false, crossed = false;
    for (int i = 0; i < 4; ++i) {
        const bool holds = Holds(corners[i].x, corners[i].y);
        all = all && holds;
        any = any || holds;
        crossed = crossed || Crosses(corners[i], corners[(i + 1) % 4]);
    }
    // Four held corners aren't enough for a polygon with a notch, whose border may run through the
    // outline; hence the test of the sides too.
    if (all && !crossed && !IsFence())
        return 2;
    // Finds a region that lies wholly within the outline, where no corner is held and no side
    // crossed. With an outline from 0 to 100 both ways and a region from 48 to 52, only the centre
    // (50, 50) shows that they meet.
    const float2 centre = Centre();
    const bool around = centre.x >= minX && centre.x <= maxX && centre.y >= minY && centre.y <= maxY;
    return any || crossed || around ? 1 : 0;
}

// Compares without dividing by w, so that corners behind the eye can take part. Each comparison is
// linear in clip space: when it holds at all eight corners it holds throughout the box, and so for
// the part in front of the eye. The corners must agree on one side; some to the left and others
// above prove nothing.
bool ARegion::LiesBeside(const SBox3& box, const Matrix4<double>& toClip, float reach) const {
    bool left = true, right = true, above = true, below = true, behind = true;
    for (int i = 0; i < 8; ++i) {
        const double4 corner = toClip.Transform({box[i], 1});
        // This is the window place times w. With a width of 800, clip x = -2 and w = 1 give -400,
        // which is left of a region that starts at 100.
        const double x = (corner.w + corner.x) * mWidth / 2, y = (corner.w - corner.y) * mHeight / 2;
        left = left && x < (mCorner[0].x - reach) * corner.w;
        right = right && x > (mCorner[1].x + reach) * corner.w;
        above = above && y < (mCorner[0].y - reach) * corner.w;
        below = below && y > (mCorner[1].y + reach) * corner.w;
        behind = behind && corner.w <= 0;
    }
    return left || right || above || below || behind;
}

// The box is already in world space, so the mesh's own matrix stays out. Half the widest pen is
// added because a line spreads that far to either side of its middle. Without a context the answer
// is partly, which excludes nothing.
int ARegion::TestBox(const SBox3& box) {
    // Boxes hold the middles of lines.
    return mContext ? CompareBox(box, mContext->ExactViewProjection(), Graphics::PenWidth::Widest() / 2) : 1;
}

bool ARegion::TestVertexIn(const float4& v, SelectionContext&, Graphics::TraversalState&) {
    // ToWindow puts points behind the eye at (0, 0), which a region in the window's corner would
    // hold.
    return v.w > 0 && Holds(v.x, v.y);
}

// Tries the three edges first, each giving its own form of st. When none is touched, the region
// lies either wholly inside the face or wholly outside, so a single point of it decides.
bool ARegion::TestTriangleIntersect(const float4& a, const float4& b, const float4& c, SelectionContext&,
                                    Graphics::TraversalState&, float&, float2& st) {
    const float2 p = Flat(a), q = Flat(b), r = Flat(c);
    float u = 0;
    if (Touches(p, q, u)) {
        st = {u, 0};
        return true;
    }
    if (Touches(p, r, u)) {
        st = {0, u};
        return true;
    }
    if (Touches(q, r, u)) {
        // The point b + u(c - b) has the weights 1 - u for b and u for c; u = 0.25 gives st =
        // (0.75, 0.25).
        st = {1 - u, u};
        return true;
    }
    if (IsFence() || !HitTest::PointInTriangle(Centre(), a, b, c))
        return false;
    st = PlaceIn(p, q, r, Centre());
    return true;
}

bool ARegion::TestTriangleIn(const float4& a, const float4& b, const float4& c, SelectionContext& selection,
                             Graphics::TraversalState& state) {
    return TestEdgeIn(a, b, selection, state) && TestEdgeIn(b, c, selection, state) &&
           TestEdgeIn(c, a, selection, state);
}

bool ARegion::TestEdgeCrossing(const float4& a, const float4& b, SelectionContext&, Graphics::TraversalState&) {
    return Crosses(Flat(a), Flat(b));
}

bool ARegion::TestEdgeIntersect(const float4& a, const float4& b, SelectionContext&, Graphics::TraversalState&, float&,
                                float& u) {
    return Touches(Flat(a), Flat(b), u);
}

bool ARegion::TestEdgeIn(const float4& a, const float4& b, SelectionContext&, Graphics::TraversalState&) {
    // Both ends can be inside a polygon with a notch while the middle runs outside, so the border
    // is tested as well.
    return Holds(a.x, a.y) && Holds(b.x, b.y) && !Crosses(Flat(a), Flat(b));
}

// The first end that is inside gives the place: 0 for a, 1 for b, and -1 when neither is. The
// overload for triangles does the same with the st of the corners.
float ARegion::GetIntersectionPoint(int a, int b) { return a == 2 ? 0.0f : b == 2 ? 1.0f : -1.0f; }
float2 ARegion::GetIntersectionPoint(int a, int b, int c) {
    return a == 2 ? float2(0, 0) : b == 2 ? float2(1, 0) : c == 2 ? float2(0, 1) : float2(-1, -1);
}
float3 ARegion::GetIntersectionPoint(IRenderGeom* geometry) {
    auto* mesh = InterfaceOf<SimpleMesh>(geometry);
    if (!mesh)
        return {-1, -1, -1};
    const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
    // The first index is compared with the vertex count before a position is read through it.
    if (!reader || reader.ElementCount() == 0 || reader.Vertex(0) >= reader.VertexCount())
        return {-1, -1, -1};
    return reader.Position(reader.Vertex(0));
}

bool ARegion::TestSegment(const float p[3], const float q[3], SelectionContext& selection,
                          Graphics::TraversalState& state) {
    const Matrix4<double> toClip = MeshToClip();
    double4 a = toClip.Transform({p[0], p[1], p[2], 1}), b = toClip.Transform({q[0], q[1], q[2], 1});
    constexpr double front = 1e-9;
    if (a.w < front && b.w < front)
        return false;
    // Cuts off the part behind the eye, so that ToWindow can divide by w. With a.w = -1 and b.w =
    // 3 the new start lies about a quarter of the way to b.
    if (a.w < front)
        a = a + (b - a) * ((front - a.w) / (b.w - a.w));
    else if (b.w < front)
        b = b + (a - b) * ((front - b.w) / (a.w - b.w));
    if (selection.Kind == 1)
        return TestEdgeIn(ToWindow(a), ToWindow(b), selection, state);
    float unused = 0, u = 0;
    return TestEdgeIntersect(ToWindow(a), ToWindow(b), selection, state, unused, u);
}

std::uint32_t ARegion::Classify(const float3& min, const float3& max) {
    return CompareBox({double3(min), double3(max)}, MeshToClip()) ? mFlags : 0;
}

bool ARegion::TestItemBox(const float3& min, const float3& max, SelectionContext& selection) {
    const int answer = CompareBox({double3(min), double3(max)}, MeshToClip());
    return selection.Kind == 1 ? answer == 2 : answer != 0;
}

bool ARegion::TestPoints(const float3* points, int count) {
    const Matrix4<double> toClip = MeshToClip();
    for (int i = 0; i < count; ++i) {
        const float4 p = ToWindow(toClip.Transform({points[i].x, points[i].y, points[i].z, 1}));
        // Points behind the eye are left out, so their neighbours become joined by a side in
        // TestFinal.
        if (p.w > 0)
            mPoints.push_back(Flat(p));
    }
    return !mPoints.empty();
}

bool ARegion::TestFinal() {
    // Taking the list empties it at once, so the next item starts without points whichever way
    // this returns.
    const std::vector<float2> points = std::exchange(mPoints, {});
    float u = 0;
    // The remainder joins the last point to the first. A single point becomes a segment without
    // length, and with no points the answer is false.
    for (std::size_t i = 0; i < points.size(); ++i)
        if ((!IsFence() && Holds(points[i].x, points[i].y)) || Touches(points[i], points[(i + 1) % points.size()], u))
            return true;
    return false;
}

// --- Rectangle and point ------------------------------------------------------------------------------------------

void RectangleRegion::Clear() { Place(0, 0, 0, 0); }
void RectangleRegion::WindowSize(float width, float height) {
    mWidth = width;
    mHeight = height;
}

void RectangleRegion::Corners(const double3& a, const double3& b, bool world) {
    mGiven[0] = a;
    mGiven[1] = b;
    mWorld = world;
}

// Holds and Touches read mTest, Centre reads mSecond and LiesBeside reads the touch box, so all
// three are set together.
void RectangleRegion::Place(float minX, float minY, float maxX, float maxY) {
    const float values[4] = {minX, minY, maxX, maxY};
    std::copy(values, values + 4, mTest);
    std::copy(values, values + 4, mSecond);
    TouchBox(minX, minY, maxX, maxY);
}

void RectangleRegion::Initialize(ADrawContext& context) {
    // The base has to come first: the flip of y needs mHeight, and ToWindow needs both sizes.
    ARegion::Initialize(context);
    float2 corners[2];
    for (int i = 0; i < 2; ++i) {
        corners[i] = {static_cast<float>(mGiven[i].x), mHeight - static_cast<float>(mGiven[i].y)};
        if (mWorld)
            corners[i] = Flat(ToWindow(context.ExactViewProjection().Transform({mGiven[i], 1})));
    }
    // The flip changes the order: at a height of 600, y of 100 and 450 become 500 and 150. Holds
    // and Touches rely on the minimum coming first.
    const auto [left, right] = std::minmax(corners[0].x, corners[1].x);
    const auto [top, bottom] = std::minmax(corners[0].y, corners[1].y);
    Place(left, top, right, bottom);
}

bool RectangleRegion::Holds(float x, float y) const {
    return x >= mTest[0] && y >= mTest[1] && x <= mTest[2] && y <= mTest[3];
}

// Cuts the segment down to the part within the x range, then within the y range. For a rectangle
// from 10 to 20 both ways, a = (0, 15) and b = (40, 15), x leaves 0.25 to 0.5 and y cuts nothing,
// so u = 0.25. When a is inside, u is 0.
bool RectangleRegion::Touches(const float2& a, const float2& b, float& u) const {
    float first = 0, last = 1;
    for (int axis = 0; axis < 2; ++axis) {
        const float from = a[axis], step = b[axis] - from;
        // A segment along the other axis can't be divided by its step; it is either within this
        // range for its whole length or not at all.
        if (step == 0) {
            if (from < mTest[axis] || from > mTest[axis + 2])
                return false;
            continue;
        }
        float enter = (mTest[axis] - from) / step, leave = (mTest[axis + 2] - from) / step;
        if (enter > leave)
            std::swap(enter, leave);
        first = std::max(first, enter);
        last = std::min(last, leave);
    }
    u = first;
    return first <= last;
}

bool RectangleRegion::Crosses(const float2& a, const float2& b) const {
    float u = 0;
    // A rectangle has no notches, so two held ends mean that the border isn't crossed. In other
    // cases a common point lies on the border or beyond it.
    return !(Holds(a.x, a.y) && Holds(b.x, b.y)) && Touches(a, b, u);
}

float2 RectangleRegion::Centre() const { return {(mSecond[0] + mSecond[2]) / 2, (mSecond[1] + mSecond[3]) / 2}; }

void PointRegion::Point(float x, float y) { mPoint = {x, y}; }
void PointRegion::Initialize(ADrawContext& context) {
    // A point (100, 100) with tolerance 3 becomes the square from 97 to 103. It goes through
    // Corners, so the point's y counts up too.
    const double3 size(mTolerance, mTolerance, 0), centre(mPoint.x, mPoint.y, 0);
    Corners(centre - size, centre + size);
    RectangleRegion::Initialize(context);
}

// --- Polygon ------------------------------------------------------------------------------------------------------

void PolygonRegion::Clear() {
    mGiven.clear();
    mVertices.clear();
}
void PolygonRegion::WindowSize(float width, float height) {
    mWidth = width;
    mHeight = height;
    // The flip of y depends on the height, so the points already converted have to be done again.
    Update();
}
void PolygonRegion::Closed(bool closed) {
    mClosed = closed;
    mFlags = closed ? 0x4 : 0x8;
}
void PolygonRegion::AddPoint(const double3& point) {
    mGiven.push_back(point);
    Update();
}
void PolygonRegion::Initialize(ADrawContext& context) {
    ARegion::Initialize(context);
    Update();
}

/// Either the last point is new, or the window has changed for all.
void PolygonRegion::Update() {
    // Equal counts mean that no point was added, so all are converted anew. With 4 points given
    // and 3 converted, only the fourth is done and the box grows by it.
    if (mVertices.empty() || mVertices.size() == mGiven.size()) {
        mVertices.clear();
        mBox[0] = mBox[1] = 1e30f;
        mBox[2] = mBox[3] = -1e30f;
    }
    while (mVertices.size() < mGiven.size()) {
        const double3& point = mGiven[mVertices.size()];
        const float2 v(static_cast<float>(point.x), mHeight - static_cast<float>(point.y));
        mVertices.push_back(v);
        mBox[0] = std::min(mBox[0], v.x);
        mBox[1] = std::min(mBox[1], v.y);
        mBox[2] = std::max(mBox[2], v.x);
        mBox[3] = std::max(mBox[3], v.y);
    }
    TouchBox(mBox[0], mBox[1], mBox[2], mBox[3]);
}

bool PolygonRegion::Holds(float x, float y) const {
    bool inside = false;
    if (!mClosed)
        return false;
    // Counts the edges that a ray towards larger x crosses; an odd number means inside. Without
    // vertices j wraps round, but the loop doesn't run.
    for (std::size_t i = 0, j = mVertices.size() - 1; i < mVertices.size(); j = i++) {
        const float2 &a = mVertices[i], &b = mVertices[j];
        // Taking one end as above and the other as not above counts a vertex on the ray once. It
        // also skips level edges, so the division never meets b.y = a.y.
        if ((a.y > y) != (b.y > y) && x < (b.x - a.x) * (y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

bool PolygonRegion::Touches(const float2& a, const float2& b, float& u) const {
    if (Holds(a.x, a.y)) {
        u = 0;
        return true;
    }
    bool any = false;
    float nearest = 1;
    // A closed polygon starts at 0 to include the edge from the last vertex to the first; a fence
    // leaves that one out. All edges are tried, since the crossing nearest to a is wanted.
    for (std::size_t i = mClosed ? 0 : 1; i < mVertices.size(); ++i) {
        float place = 0;
        if (!Cross(a, b, mVertices[i == 0 ? mVertices.size() - 1 : i - 1], mVertices[i], place))
            continue;
        any = true;
        nearest = std::min(nearest, place);
    }
    u = nearest;
    return any;
}

bool PolygonRegion::Crosses(const float2& a, const float2& b) const {
    float place = 0;
    for (std::size_t i = mClosed ? 0 : 1; i < mVertices.size(); ++i)
        if (Cross(a, b, mVertices[i == 0 ? mVertices.size() - 1 : i - 1], mVertices[i], place))
            return true;
    return false;
}

// This is a corner, not the middle. It suffices because callers use it to find a region that lies
// wholly inside something, where any of its points will do.
float2 PolygonRegion::Centre() const { return mVertices.empty() ? float2() : mVertices[0]; }

} // namespace VYR::Devices
