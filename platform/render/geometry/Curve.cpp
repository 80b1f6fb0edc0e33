/*
 * Bounds, counts and samples curves. Circles, ellipses and their arcs are rebuilt as a Conic on
 * each call, so one set of formulas in double precision serves them all. A spline decides once, in
 * its constructor, whether its data can be evaluated or its control polygon stands in, and its
 * other methods rely on that choice. For a single curve the result of SampleCount can be handed to
 * Tessellate, which appends to the list and leaves earlier points alone.
 */
#include "render/geometry/Curve.h"

#include <algorithm>
#include <numbers>

namespace VYR::Objects {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
// Chords of 3.75 degrees, for when no size in pixels is known.
constexpr int kFullTurnSamples = 96;

// centre + cos t * u + sin t * v from `start` over `sweep`.
struct Conic {
    // u and v are directions times radii, so circle and ellipse need no separate code. A negative
    // sweep runs the other way round.
    double3 centre, u, v;
    double start = 0, sweep = kTurn;

    double3 At(double t) const { return centre + u * std::cos(t) + v * std::sin(t); }

    // Bounds the arc by its two ends and by the places between them where a coordinate turns.
    SBox3 Box() const {
        SBox3 box;
        box.IncludePoint(At(start));
        box.IncludePoint(At(start + sweep));
        const double from = std::min(start, start + sweep), to = std::max(start, start + sweep);
        for (int axis = 0; axis < 3; ++axis) {
            // Extremes of one coordinate lie half a turn apart.
            const double extreme = std::atan2(v[axis], u[axis]);
            // Starts at the first extreme not before `from`. For a full turn from 0 with u along x
            // and v along y, x is taken at 0 and pi, y at pi/2 and 3pi/2. Two neighbours hold the
            // maximum and the minimum, so the cap of three loses nothing on a longer sweep.
            for (double t = extreme + std::ceil((from - extreme) / (kTurn / 2)) * (kTurn / 2), n = 0; t < to && n < 3;
                 t += kTurn / 2, ++n)
                box.IncludePoint(At(t));
        }
        return box;
    }

    /// Chords stay within a fifth of a pixel, as far as single precision can tell them apart.
    int Samples(double pixels) const {
        const double turns = std::min(std::abs(sweep) / kTurn, 1.0);
        const double smooth = std::min(1.5 * std::sqrt(pixels * turns * kTurn / 1.6), 4096.0);
        const double least = pixels > 0 ? 8 : kFullTurnSamples;
        // Without a size a full turn takes 96 chords, so 97 points, and a quarter 25. At 100
        // pixels `smooth` is 29.7 for a full turn, which makes 31 points. The floor of 3 keeps a
        // tiny arc from ending up as one point.
        return std::max(3, static_cast<int>(std::ceil(std::max(turns * least, smooth))) + 1);
    }

    // Arc type 1 closes through the centre, 2 back to the start.
    template <class T>
    bool Sample(ListOfPoints3D<T>& out, int count, int arcType = 0) const {
        // Counts of 0 and 1 are replaced, as the step below divides by count - 1. The closing
        // points of an arc type come on top: 25 samples of a sector append 27 points.
        count = count > 1 ? count : Samples(0);
        const double3 first = At(start);
        for (int i = 0; i < count; ++i)
            out.emplace_back(At(start + sweep * i / (count - 1)));
        // Sine and cosine of a rounded full turn miss the start by a little. Copying the first
        // point closes the ring exactly, in either direction.
        if (std::abs(std::abs(sweep) - kTurn) < 1e-9)
            out.back() = Vec3<T>(first);
        // The centre has to come before the start point, so that the outline runs end, centre,
        // start.
        if (arcType == 1)
            out.emplace_back(centre);
        if (arcType != 0)
            out.emplace_back(first);
        return true;
    }
};

// A unit vector square to the normal.
double3 Beside(const double3& normal) {
    // Crosses the normal with an axis well away from it. Where |n.x| is 0.7 or more, |n.y| is at
    // most about 0.71, so the y axis cannot be parallel and the product is long enough to
    // normalize.
    const double3 n = Normalize(normal);
    return Normalize(Cross(std::abs(n.x) < 0.7 ? double3(1, 0, 0) : double3(0, 1, 0), n));
}

// The circle through three points, or radius 0 at the first when they lie on a line.
void ThroughPoints(const double3& p1, const double3& p2, const double3& p3, double3& centre, double3& normal) {
    // With a x b as normal the three points run counter-clockwise about it. The arc constructor
    // relies on this to pass through p2.
    const double3 a = p2 - p1, b = p3 - p1, n = Cross(a, b);
    const double size = Dot(n, n);
    // `size` is |a|^2 |b|^2 times the squared sine between them, so the test is relative: sines up
    // to 1e-12 count as a line. Coincident points give 0 <= 0 and also leave before the division.
    if (size <= 1e-24 * Dot(a, a) * Dot(b, b)) {
        centre = p1;
        normal = {0, 0, 1};
        return;
    }
    // For (1,0,0), (0,1,0), (-1,0,0), n is (0,0,2) and size 4. The products add up to (-8,0,0),
    // and an eighth of that added to p1 gives the centre (0,0,0).
    centre = p1 + (Cross(n, a) * Dot(b, b) + Cross(b, n) * Dot(a, a)) * (1 / (2 * size));
    normal = Normalize(n);
}

// A full circle may start anywhere, so Beside picks the place. With normal (0,0,1) u points to -y
// and v to +x.
template <class T>
Conic Of(const Circle<T>& c) {
    const double3 n = Normalize(double3(c.Norm())), u = Beside(n) * double(c.Radius());
    return {double3(c.Centre()), u, Cross(n, u)};
}
// The radius comes from the start point, not from Radius(), so the samples begin at that point. Of
// the two angles just the difference counts.
template <class T>
Conic Of(const CircleArc<T>& c) {
    const double3 centre(c.Centre()), u = double3(c.StartPoint()) - centre;
    return {centre, u, Cross(Normalize(double3(c.Norm())), u), 0, double(c.EndAngle()) - double(c.StartAngle())};
}
// Start and sweep are values of t, not angles seen from the centre: with radii 2 and 1, t = pi/4
// lies about 27 degrees from the major axis.
template <class E>
Conic OfEllipse(const E& e, double start, double sweep) {
    return {double3(e.Centre()), double3(e.MajorDirection()) * double(e.MajorRadius()),
            double3(e.MinorDirection()) * double(e.MinorRadius()), start, sweep};
}

} // namespace

// --- Polyline, list -----------------------------------------------------------------------------------------------

template <class T>
SBox3 Polyline<T>::ModelBox() const {
    SBox3 box;
    for (const Vec3<T>& point : mPoints)
        box.IncludePoint(double3(point));
    return box;
}
template <class T>
int Polyline<T>::SampleCount(double) const {
    // An upper bound: the closing point is counted here, while Tessellate leaves it out when the
    // last point already equals the first.
    return static_cast<int>(mPoints.size()) + (mClosed ? 1 : 0);
}
template <class T>
bool Polyline<T>::Tessellate(ListOfPoints3D<T>& out, int) const {
    if (mPoints.empty())
        return false;
    out.insert(out.end(), mPoints.begin(), mPoints.end());
    if (mClosed && !(mPoints.front() == mPoints.back()))
        out.push_back(mPoints.front());
    return true;
}

template <class T>
SBox3 ListOfCurves<T>::ModelBox() const {
    SBox3 box;
    // Null entries are skipped, here and in the two methods below.
    for (const auto& curve : mCurves)
        if (curve)
            box.IncludeBox(curve->ModelBox());
    return box;
}
template <class T>
int ListOfCurves<T>::SampleCount(double pixels) const {
    int count = 0;
    for (const auto& curve : mCurves)
        count += curve ? curve->SampleCount(pixels) : 0;
    return count;
}
template <class T>
bool ListOfCurves<T>::Tessellate(ListOfPoints3D<T>& out, int count) const {
    bool any = false;
    // The call stands before `|| any`, so later curves are sampled even after one has succeeded.
    // Each gets the full count, and nothing in `out` marks where one curve ends and the next
    // begins.
    for (const auto& curve : mCurves)
        any = (curve && curve->Tessellate(out, count)) || any;
    return any;
}

// --- Circles, ellipses --------------------------------------------------------------------------------------------

template <class T>
Circle<T>::Circle(const Vec3<T>& p1, const Vec3<T>& p2, const Vec3<T>& p3) {
    double3 centre, normal;
    ThroughPoints(double3(p1), double3(p2), double3(p3), centre, normal);
    mCentre = Vec3<T>(centre);
    mNormal = Vec3<T>(normal);
    mRadius = static_cast<T>(Length(double3(p1) - centre));
}
template <class T>
SBox3 Circle<T>::ModelBox() const {
    return Of(*this).Box();
}
template <class T>
int Circle<T>::SampleCount(double pixels) const {
    return Of(*this).Samples(pixels);
}
template <class T>
bool Circle<T>::Tessellate(ListOfPoints3D<T>& out, int count) const {
    return Of(*this).Sample(out, count);
}

template <class T>
CircleArc<T>::CircleArc(const Vec3<T>& p1, const Vec3<T>& p2, const Vec3<T>& p3) : mStart(p1), mStartAngle(0) {
    double3 centre, normal;
    ThroughPoints(double3(p1), double3(p2), double3(p3), centre, normal);
    mCentre = Vec3<T>(centre);
    mNormal = Vec3<T>(normal);
    // Points on a line have p1 as their centre, which makes u zero and puts all samples on p1.
    const double3 u = double3(p1) - centre, end = double3(p3) - centre;
    mRadius = static_cast<T>(Length(u));
    // The turn from p1 to p3 about the normal, between -pi and pi. A negative one is carried on by
    // a full turn, so that the arc passes p2 on its way. For (1,0,0), (0,1,0), (0,-1,0) it is
    // -pi/2, which becomes 3pi/2.
    const double angle = std::atan2(Dot(Cross(normal, u), end), Dot(u, end));
    mEndAngle = static_cast<T>(angle < 0 ? angle + kTurn : angle);
}
template <class T>
SBox3 CircleArc<T>::ModelBox() const {
    SBox3 box = Of(*this).Box();
    // The box of the arc may miss the centre: a unit arc of 60 degrees from (1,0) spans x from 0.5
    // to 1. A chord needs no such step, as both its ends are in the box.
    if (mArcType == 1)
        box.IncludePoint(double3(mCentre));
    return box;
}
template <class T>
int CircleArc<T>::SampleCount(double pixels) const {
    return Of(*this).Samples(pixels);
}
template <class T>
bool CircleArc<T>::Tessellate(ListOfPoints3D<T>& out, int count) const {
    return Of(*this).Sample(out, count, mArcType);
}

template <class T>
SBox3 EllipseArc<T>::ModelBox() const {
    SBox3 box = OfEllipse(*this, mStartAngle, mEndAngle - mStartAngle).Box();
    if (mArcType == 1)
        box.IncludePoint(double3(mCentre));
    return box;
}
template <class T>
int EllipseArc<T>::SampleCount(double pixels) const {
    return OfEllipse(*this, mStartAngle, mEndAngle - mStartAngle).Samples(pixels);
}
template <class T>
bool EllipseArc<T>::Tessellate(ListOfPoints3D<T>& out, int count) const {
    return OfEllipse(*this, mStartAngle, mEndAngle - mStartAngle).Sample(out, count, mArcType);
}

template <class T>
SBox3 Ellipse<T>::ModelBox() const {
    return OfEllipse(*this, 0, kTurn).Box();
}
template <class T>
int Ellipse<T>::SampleCount(double pixels) const {
    return OfEllipse(*this, 0, kTurn).Samples(pixels);
}
template <class T>
bool Ellipse<T>::Tessellate(ListOfPoints3D<T>& out, int count) const {
    return OfEllipse(*this, 0, kTurn).Sample(out, count);
}

// --- Splines ------------------------------------------------------------------------------------------------------

template <class T>
NurbsCurve<T>::NurbsCurve(int degree, int controlCount, const Vec3<T>* controls, int knotCount, const T* knots,
                          bool weighted, const T* weights, T tolerance)
    : mDegree(degree), mControls(controls, controls + std::max(controlCount, 0)), mTolerance(tolerance) {
    // Brings usable input to one form: as many knots as controls plus degree plus one, with the
    // curve running from mKnots[degree] to mKnots[mControls.size()]. Evaluate and Parameters
    // depend on it.
    const int n = controlCount;
    if (weighted && weights)
        mWeights.assign(weights, weights + n);
    constexpr int kMostDegree = 100; // each point takes the square of it
    if (degree < 1 || degree > kMostDegree || n < 2 || !knots) {
        mPolygon = true;
    } else if (knotCount == n + 1 && n > degree) {
        // One period: knots and controls go on around it.
        const T period = knots[n] - knots[0];
        // Degree 2 with four controls and knots 0 1 2 3 4 gives the nine knots -2 to 6. That n
        // exceeds the degree keeps both shifted indices inside the input.
        for (int i = -degree; i <= n + degree; ++i)
            mKnots.push_back(i < 0 ? knots[i + n] - period : i > n ? knots[i - n] + period : knots[i]);
        // The last `degree` controls go to the front, and the loop below repeats them at the end:
        // P0 P1 P2 P3 becomes P2 P3 P0 P1 P2 P3, six controls for nine knots. Weights take the
        // same moves to stay with their controls.
        std::rotate(mControls.begin(), mControls.end() - degree, mControls.end());
        if (!mWeights.empty())
            std::rotate(mWeights.begin(), mWeights.end() - degree, mWeights.end());
        for (int i = 0; i < degree; ++i) {
            mControls.push_back(mControls[static_cast<std::size_t>(i)]);
            if (!mWeights.empty())
                mWeights.push_back(mWeights[static_cast<std::size_t>(i)]);
        }
    } else if (knotCount >= n + degree + 1) {
        // Knots beyond the number needed are dropped.
        mKnots.assign(knots, knots + n + degree + 1);
    } else {
        mPolygon = true;
    }
    // Evaluate searches the knots by bisection, so they must not decrease, and the curve's range
    // must not be empty. The second test also catches too few controls: with n at most the degree,
    // sorted knots cannot have mKnots[n] above mKnots[degree].
    if (!mPolygon)
        mPolygon = !std::is_sorted(mKnots.begin(), mKnots.end()) ||
                   !(mKnots[mControls.size()] > mKnots[static_cast<std::size_t>(degree)]);
}

template <class T>
Vec3<T> NurbsCurve<T>::Evaluate(T t) const {
    // De Boor's algorithm on weighted points. Call it just when mPolygon is false, as mKnots may
    // be empty otherwise.
    const auto p = static_cast<std::size_t>(mDegree);
    // The span that holds t.
    const auto first = mKnots.begin() + mDegree + 1, last = mKnots.begin() + std::ptrdiff_t(mControls.size());
    // Searching the inner knots alone keeps k between the degree and the last control, so the end
    // parameter falls in the last span and not past it. With degree 2, four controls and knots 0 0
    // 0 1 2 2 2, t = 0.5 gives k = 2 and t = 2 gives k = 3.
    const auto k = static_cast<std::size_t>(std::upper_bound(first, last, t) - mKnots.begin()) - 1;
    // Degrees up to 31 need no heap allocation.
    double4 points[32];
    std::vector<double4> more;
    double4* d = points;
    if (p >= 32) {
        more.resize(p + 1);
        d = more.data();
    }
    for (std::size_t i = 0; i <= p; ++i) {
        // Points are multiplied by their weight, which travels along in w, so weighted and plain
        // curves share the blending. The division at the end undoes it.
        const double w = mWeights.empty() ? 1 : double(mWeights[k - p + i]);
        d[i] = {double3(mControls[k - p + i]) * w, w};
    }
    // Each round blends neighbours until d[p] is the point. i runs downwards because d[i - 1] must
    // still hold the value of the round before.
    for (std::size_t r = 1; r <= p; ++r)
        for (std::size_t i = p; i >= r; --i) {
            const double from = mKnots[k - p + i], to = mKnots[k + 1 + i - r];
            const double a = to > from ? (double(t) - from) / (to - from) : 0;
            d[i] = d[i - 1] * (1 - a) + d[i] * a;
        }
    const double w = d[p].w == 0 ? 1 : d[p].w;
    return Vec3<T>(double3(d[p].x / w, d[p].y / w, d[p].z / w));
}

template <class T>
std::vector<T> NurbsCurve<T>::Parameters(int steps) const {
    // Spans of repeated knots are empty and skipped. The others give their start but not their
    // end, which is the next one's start or the last knot added below. Two spans of 8 steps make
    // 17 places.
    std::vector<T> result;
    const std::size_t last = mControls.size();
    for (auto i = static_cast<std::size_t>(mDegree); i < last; ++i)
        if (mKnots[i + 1] > mKnots[i])
            for (int step = 0; step < steps; ++step)
                result.push_back(mKnots[i] +
                                 (mKnots[i + 1] - mKnots[i]) * static_cast<T>(step) / static_cast<T>(steps));
    result.push_back(mKnots[last]);
    return result;
}

template <class T>
int NurbsCurve<T>::Steps(double tolerance) const {
    // Without weights, degree 1 is straight between knots, so one step is exact.
    int steps = mDegree == 1 && mWeights.empty() ? 1 : 8;
    if (tolerance <= 0 || steps == 1)
        return steps;
    constexpr int kShort = 32, kMost = 4096;
    constexpr double kMostPoints = 1e6;
    // Aims to keep the whole curve within a million points: 1000 controls allow 1000 steps. The
    // first 8 steps stand even where this limit is lower.
    const double most = std::min<double>(kMost, kMostPoints / double(mControls.size()));
    // Tries 8, 16 and at most 32 steps, measuring the error afresh each time.
    for (double error = 0;; steps *= 2, error = 0) {
        const std::vector<T> places = Parameters(steps);
        double3 a(Evaluate(places[0]));
        for (std::size_t i = 1; i < places.size(); ++i) {
            const double3 b(Evaluate(places[i]));
            // Compares the curve at the middle parameter with the middle of the chord. That is no
            // less than its distance to the chord, so the estimate errs towards more steps.
            error = std::max(error, Length(double3(Evaluate((places[i - 1] + places[i]) / 2)) - (a + b) * 0.5));
            a = b;
        }
        if (error <= tolerance || steps * 2 > most)
            return steps;
        // Once chords are short, twice as many are four times as near.
        if (steps >= kShort)
            return static_cast<int>(std::min(std::ceil(steps * std::sqrt(error / tolerance)), most));
    }
}

template <class T>
SBox3 NurbsCurve<T>::ModelBox() const {
    SBox3 box;
    if (mPolygon) {
        for (const Vec3<T>& point : mControls)
            box.IncludePoint(double3(point));
        return box;
    }
    const std::vector<T> places = Parameters(16);
    std::vector<double3> points;
    for (T place : places) {
        points.emplace_back(Evaluate(place));
        box.IncludePoint(points.back());
    }
    // Around each turning point of a coordinate that may lie outside the extreme is searched for.
    const SBox3 sampled = box;
    for (std::size_t i = 1; i + 1 < points.size(); ++i)
        for (int axis = 0; axis < 3; ++axis) {
            const double before = points[i][axis] - points[i - 1][axis], after = points[i + 1][axis] - points[i][axis];
            // Still moving one way, or flat on both sides: no turn here.
            if (before * after > 0 || (before == 0 && after == 0))
                continue;
            // 1 seeks a maximum and -1 a minimum, so one search does for both.
            const double sign = before > 0 || after < 0 ? 1 : -1;
            // Allows the turn to overshoot the sample by both neighbouring steps together. Samples
            // 1, 3, 2 give 6, and a sampled maximum of 10 elsewhere saves the search.
            const double farthest = points[i][axis] + sign * (std::abs(before) + std::abs(after));
            if (farthest <= sampled.mMax[axis] && farthest >= sampled.mMin[axis])
                continue;
            // Ternary search between the neighbouring samples. Each round drops a third, and 60 of
            // them leave about 3e-11 of the interval.
            T from = places[i - 1], to = places[i + 1];
            for (int step = 0; step < 60; ++step) {
                const T a = from + (to - from) / 3, b = to - (to - from) / 3;
                if (sign * double(Evaluate(a)[axis]) < sign * double(Evaluate(b)[axis]))
                    from = a;
                else
                    to = b;
            }
            box.IncludePoint(double3(Evaluate((from + to) / 2)));
        }
    return box;
}

template <class T>
int NurbsCurve<T>::SampleCount(double pixels) const {
    if (mPolygon)
        return static_cast<int>(mControls.size());
    double tolerance = double(mTolerance);
    if (pixels > 0) {
        SBox3 box;
        for (const Vec3<T>& point : mControls)
            box.IncludePoint(double3(point));
        constexpr double kRounded = 1.0 / (1 << 24); // meshes are no more exact
        // A fifth of a pixel in model units: controls 100 across, shown 500 pixels large, give
        // 0.04.
        const double visible = Length(box.mMax - box.mMin) * std::max(0.2 / pixels, kRounded);
        // The stricter tolerance wins; an own one of 0 sets no limit.
        tolerance = tolerance > 0 ? std::min(tolerance, visible) : visible;
    }
    return static_cast<int>(Parameters(Steps(tolerance)).size());
}

template <class T>
bool NurbsCurve<T>::Tessellate(ListOfPoints3D<T>& out, int count) const {
    if (mControls.empty())
        return false;
    if (mPolygon) {
        out.insert(out.end(), mControls.begin(), mControls.end());
        return true;
    }
    // One step per span gives one place more than there are spans. The constructor's range test
    // leaves at least one span to divide by.
    const int spans = static_cast<int>(Parameters(1).size()) - 1;
    // Rounds up, so no fewer than `count` points come out: over two spans, 17 takes 8 steps and
    // gives 17, while 18 takes 9 and gives 19. A count from SampleCount leads back to the same
    // steps.
    const int steps = count > 1 ? (count - 2 + spans) / spans : Steps(double(mTolerance));
    for (T place : Parameters(steps))
        out.push_back(Evaluate(place));
    return true;
}

// The method bodies are in this source file, so other files can link just the types instantiated
// here. A new curve class needs its own line.
#define VYR_CURVES(T)                                                                                                  \
    template class Polyline<T>;                                                                                        \
    template class ListOfCurves<T>;                                                                                    \
    template class Circle<T>;                                                                                          \
    template class CircleArc<T>;                                                                                       \
    template class Ellipse<T>;                                                                                         \
    template class EllipseArc<T>;                                                                                      \
    template class NurbsCurve<T>;
VYR_CURVES(float)
VYR_CURVES(double)

} // namespace VYR::Objects
