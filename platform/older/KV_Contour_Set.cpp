/*
 * Cuts sets of loops with each other, tests points against them and splits them into polygons or
 * triangles, by the even-odd rule: what lies within an odd number of loops is inside. The points
 * of all loops stand one after another in one array, and the counts tell where each loop ends. The
 * clipper does the cutting on whole numbers, the GLU tessellator the splitting in plane
 * coordinates. Loops that cross too often for these are found by noiseOf and replaced by the
 * rectangles of forEachRectangle.
 */
#include "older/KV_Contour_Set.h"

#include <GL/glu.h>
#include <polyclipping/clipper.hpp>

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <map>
#include <numeric>

namespace {
bool isFinite(const KV_Point_D& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }
bool same(const KV_Point_D& a, const KV_Point_D& b) { return a.x == b.x && a.y == b.y && a.z == b.z; }

KV_Vector_D cross(const KV_Vector_D& a, const KV_Vector_D& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
double dot(const KV_Vector_D& a, const KV_Vector_D& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
KV_Vector_D between(const KV_Point_D& a, const KV_Point_D& b) { return {b.x - a.x, b.y - a.y, b.z - a.z}; }

/// A piece of a loop in plane coordinates, from its lower to its upper end.
struct Side {
    // Ends given from top to bottom are exchanged: (0, 5) to (2, 1) is kept as x {2, 0}, y {1, 5}.
    Side(double xa, double ya, double xb, double yb) : x{xa, xb}, y{ya, yb} {
        if (yb < ya)
            *this = Side(xb, yb, xa, ya);
    }
    // Tells only whether the other's ends lie on different sides of the endless line through this
    // one; a crossing needs the test both ways.
    bool divides(const Side& other) const { return isLeft(other, 0) != isLeft(other, 1); }
    double x[2], y[2];

private:
    bool isLeft(const Side& other, int end) const {
        return (x[1] - x[0]) * (other.y[end] - y[0]) > (y[1] - y[0]) * (other.x[end] - x[0]);
    }
};

/// The sides of loops that cross so often that their exact area has more than `most` parts; of all others, none.
/// `flat` answers a corner's place in the plane.
template <class Flat>
std::vector<Side> noiseOf(const KV_Contour_Set_Data& set, size_t most, Flat&& flat) {
    std::vector<Side> sides;
    // n sides cannot cross more than n * n times, so small sets leave at once: with 2000 parts,
    // those of up to 44 points. Whatever goes on has sides to sample.
    if (size_t(set.point_count()) * size_t(set.point_count()) < most)
        return sides;
    const KV_Point_D* loop = set.points();
    for (int i = 0; i < set.loop_count(); loop += set.counts()[i++])
        for (uint32_t k = 0, before = set.counts()[i] - 1; k < set.counts()[i]; before = k++) {
            const std::pair<double, double> from = flat(loop[before]), to = flat(loop[k]);
            sides.emplace_back(from.first, from.second, to.first, to.second);
        }
    constexpr size_t kSamples = 32;
    size_t crossings = 0, longest = 0;
    for (size_t i = 0; i < kSamples; ++i) {
        const Side& sample = sides[i * sides.size() / kSamples];
        const auto crosses = [&](const Side& side) { return sample.divides(side) && side.divides(sample); };
        const auto count = size_t(std::count_if(sides.begin(), sides.end(), crosses));
        crossings += count;
        longest = std::max(longest, count);
    }
    crossings -= longest;                 // a single long side may cross all others of a sound shape
    constexpr size_t kMostExact = 50'000; // however few they are for each side
    // The samples' crossings scaled up to all sides. With 1000 sides and 2000 parts, 10 crossings
    // for each sample leave 310 without the longest, 9687 in all, and the loops stay exact. With
    // 20 there are 620, more than the 512 allowed, and they count as noise.
    const size_t all = crossings * sides.size() / kSamples;
    if (all < most / 2 || (crossings < 16 * kSamples && all < kMostExact))
        sides.clear();
    return sides;
}

/// How many sides of the loops a line at right angles to the axis meets on the average.
double sidesAcross(const KV_Contour_Set_Data& set, const KV_Vector_D& axis) {
    // Adds up the lengths of all sides along the axis and divides by the whole extent: a unit
    // square along one of its edges gives (1 + 1) / 1 = 2, as does any convex loop. A set without
    // extent gives 0.
    double low = std::numeric_limits<double>::infinity(), high = -low, sum = 0;
    const KV_Point_D* loop = set.points();
    for (int i = 0; i < set.loop_count(); loop += set.counts()[i++])
        for (uint32_t k = 0, before = set.counts()[i] - 1; k < set.counts()[i]; before = k++) {
            const double from = dot(between(set.points()[0], loop[before]), axis);
            const double to = dot(between(set.points()[0], loop[k]), axis);
            low = std::min(low, to);
            high = std::max(high, to);
            sum += std::abs(to - from);
        }
    return high > low ? sum / (high - low) : 0;
}

/// Noise as at most some `count` rectangles in level rows, each of which shows what its middle has.
template <class Give>
void forEachRectangle(const std::vector<Side>& sides, size_t count, Give&& give) {
    double low = sides[0].y[0], high = low, climb = 0;
    for (const Side& side : sides) {
        low = std::min(low, side.y[0]);
        high = std::max(high, side.y[1]);
        climb += side.y[1] - side.y[0];
    }
    if (!(climb > 0) || !std::isfinite(climb))
        return;
    // On the average climb / (high - low) sides meet a row, and each pair makes a rectangle. With
    // 50 of them and a count of 2000 that makes 80 rows of 25 rectangles.
    std::vector<std::vector<double>> rows(size_t(std::clamp(2 * double(count) * (high - low) / climb, 48.0, 4096.0)));
    const double height = (high - low) / double(rows.size());
    // The first row whose middle is at or above y. A side takes the rows from its lower end's up
    // to, but without, its upper end's. So a corner on a middle line counts once where the loop
    // goes on upwards, and level sides, which would divide by zero, get no row.
    const auto rowAbove = [&](double y) { return size_t(std::max(std::ceil((y - low) / height - 0.5), 0.0)); };
    for (const Side& side : sides)
        for (size_t row = rowAbove(side.y[0]), end = std::min(rowAbove(side.y[1]), rows.size()); row < end; ++row) {
            const double share = (low + (double(row) + 0.5) * height - side.y[0]) / (side.y[1] - side.y[0]);
            rows[row].push_back(std::lerp(side.x[0], side.x[1], share));
        }
    for (size_t row = 0; row < rows.size(); ++row) {
        std::sort(rows[row].begin(), rows[row].end());
        // Where there are still too many, an odd number of them makes one, in every other row somewhat further on.
        const size_t step = rows[row].size() * rows.size() / (2 * count) | 1;
        // i stays even and step odd, so each rectangle starts where the line enters the shape and
        // ends where it leaves. With step 3, even rows take crossings 0 to 3 and 6 to 9, odd rows
        // 2 to 5 and 8 to 11.
        for (size_t i = row % 2 * (step - 1); i + step < rows[row].size(); i += 2 * step)
            give(rows[row][i], low + double(row) * height, rows[row][i + step], low + double(row + 1) * height);
    }
}

// The clipper works on whole numbers. Corners that were given come back as they were.
class Grid {
public:
    // Has to see both sets before paths is called, since the scale comes from the largest
    // coordinate and must be the same for both.
    void widen(const KV_Contour_Set_Data& set) {
        for (int i = 0; i < set.point_count(); ++i)
            if (isFinite(set.points()[i]))
                m_size = std::max({m_size, std::abs(set.points()[i].x), std::abs(set.points()[i].y)});
    }
    ClipperLib::Paths paths(const KV_Contour_Set_Data& set) {
        // Scaling by a power of two costs no digits. For a size of 100, ilogb is 6 and the scale
        // 2^44, which keeps all numbers below 2^51.
        const double scale = std::ldexp(1, 50 - std::ilogb(m_size));
        ClipperLib::Paths result;
        const KV_Point_D* point = set.points();
        for (int loop = 0; loop < set.loop_count(); ++loop) {
            ClipperLib::Path path;
            for (uint32_t i = 0; i < set.counts()[loop]; ++i, ++point)
                if (isFinite(*point)) {
                    path.emplace_back(ClipperLib::cInt(std::llround(point->x * scale)),
                                      ClipperLib::cInt(std::llround(point->y * scale)));
                    // The first point to fall on a grid place keeps it; later ones, of the other
                    // set too, come back as that point.
                    m_given.emplace(std::pair(path.back().X, path.back().Y), *point);
                }
            result.push_back(std::move(path));
        }
        return result;
    }
    KV_Point_D point(const ClipperLib::IntPoint& p) const {
        const auto given = m_given.find({p.X, p.Y});
        const double scale = std::ldexp(1, std::ilogb(m_size) - 50);
        return given != m_given.end() ? KV_Point_D{given->second.x, given->second.y, 0}
                                      : KV_Point_D{double(p.X) * scale, double(p.Y) * scale, 0};
    }

private:
    double m_size = 1e-300;
    std::map<std::pair<ClipperLib::cInt, ClipperLib::cInt>, KV_Point_D> m_given;
};

// The index is the place among the set's points, or negative for a corner that the tessellator
// made.
struct Corner {
    int index;
    KV_Point_D point;
};

// What the tessellator's calls need while they run.
struct Tessellation {
    KV_Contour_Set_Data::Triangle_Callback callback;
    void* context;
    // A deque, because the tessellator holds pointers to these corners and adding at the end moves
    // none of them.
    std::deque<Corner> made;
    const Corner* corners[3];
    int filled = 0;
};

void onBegin(GLenum, void*) {}
void onEdge(GLboolean, void*) {} // asking for edges makes the tessellator answer single triangles
void onVertex(void* vertex, void* context) {
    auto& run = *static_cast<Tessellation*>(context);
    run.corners[run.filled++] = static_cast<const Corner*>(vertex);
    if (run.filled < 3)
        return;
    run.filled = 0;
    const int indices[3] = {run.corners[0]->index, run.corners[1]->index, run.corners[2]->index};
    const KV_Point_D points[3] = {run.corners[0]->point, run.corners[1]->point, run.corners[2]->point};
    run.callback(indices, points, run.context);
}
// The new corner is the weighted sum of up to four, without null or weightless ones, and gets the
// index -1, the next -2 and so on. If those that count are all at one place, the first is used
// again and keeps its index.
void onCombine(GLdouble*, void* vertices[4], GLfloat weights[4], void** result, void* context) {
    auto& run = *static_cast<Tessellation*>(context);
    auto* first = static_cast<Corner*>(vertices[0]);
    KV_Point_D sum;
    bool together = true;
    for (int i = 0; i < 4; ++i)
        if (const auto* corner = static_cast<const Corner*>(vertices[i]); corner && weights[i] != 0) {
            const double weight = weights[i];
            sum = {sum.x + weight * corner->point.x, sum.y + weight * corner->point.y,
                   sum.z + weight * corner->point.z};
            together &= same(corner->point, first->point);
        }
    *result = together ? first : &run.made.emplace_back(Corner{-1 - int(run.made.size()), sum});
}
} // namespace

// Answers an empty handle if the set can stay as it is. Looks at x and y alone; the rectangles get
// z 0.
KV_Contour_Set KV_Contour_Set_Data::simplified() const {
    constexpr size_t kParts = 2000;
    std::vector<uint32_t> counts;
    std::vector<KV_Point_D> points;
    if (const auto noise = noiseOf(*this, kParts, [](const KV_Point_D& p) { return std::pair(p.x, p.y); });
        !noise.empty())
        forEachRectangle(noise, kParts, [&](double left, double low, double right, double high) {
            counts.push_back(4);
            points.insert(points.end(), {{left, low, 0}, {right, low, 0}, {right, high, 0}, {left, high, 0}});
        });
    return counts.empty() ? KV_Contour_Set()
                          : KV_Contour_Set(new KV_Contour_Set_Data(std::move(counts), std::move(points)));
}

// Starts anew with the rectangles if either set is noise, in the same order, as a difference
// depends on it. Operations other than KV_CONTOUR_DIFFERENCE are taken as intersection. Corners
// come out with z 0, and an empty handle means that nothing is left.
KV_Contour_Set KV_Contour_Set_Data::process(KV_Contour_Operation operation, const KV_Contour_Set_Data& other) const {
    if (const KV_Contour_Set simple = simplified())
        return simple->process(operation, other);
    if (const KV_Contour_Set simple = other.simplified())
        return process(operation, *simple.get());
    Grid grid;
    grid.widen(*this);
    grid.widen(other);
    ClipperLib::Clipper clipper;
    clipper.AddPaths(grid.paths(*this), ClipperLib::ptSubject, true);
    clipper.AddPaths(grid.paths(other), ClipperLib::ptClip, true);
    ClipperLib::Paths loops;
    clipper.Execute(operation == KV_CONTOUR_DIFFERENCE ? ClipperLib::ctDifference : ClipperLib::ctIntersection, loops,
                    ClipperLib::pftEvenOdd, ClipperLib::pftEvenOdd);
    std::vector<uint32_t> counts;
    std::vector<KV_Point_D> points;
    for (const ClipperLib::Path& loop : loops) {
        if (loop.size() < 3)
            continue;
        counts.push_back(uint32_t(loop.size()));
        for (const ClipperLib::IntPoint& p : loop)
            points.push_back(grid.point(p));
    }
    return counts.empty() ? KV_Contour_Set()
                          : KV_Contour_Set(new KV_Contour_Set_Data(std::move(counts), std::move(points)));
}

// Counts the sides to the right of the point at its height; an odd number means inside. A point on
// a side is inside whatever the other loops say.
bool KV_Contour_Set_Data::point_inside(float x, float y) const {
    bool inside = false;
    const KV_Point_D* loop = m_points.data();
    for (uint32_t count : m_counts) {
        for (uint32_t i = 0; i < count; ++i) {
            const KV_Point_D &a = loop[i], &b = loop[(i + 1) % count];
            const double side = (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x);
            if (side == 0 && x >= std::min(a.x, b.x) && x <= std::max(a.x, b.x) && y >= std::min(a.y, b.y) &&
                y <= std::max(a.y, b.y))
                return true;
            // One end must be above y and the other not, so a corner at this very height is not
            // counted twice where the loop goes on upwards. In an anticlockwise unit square, (0.5,
            // 0.5) has side 0.5 at both upright edges, but only the right one leads up: one
            // change, inside.
            if ((a.y > y) != (b.y > y) && (side > 0) == (b.y > a.y))
                inside = !inside;
        }
        loop += count;
    }
    return inside;
}

void KV_Contour_Set_Data::polygonize(Polygon_Callback callback, void* context) const {
    if (m_counts.size() > 1) { // some loops may be holes
        // triangulate takes a plain function, so callback and context travel together through its
        // context pointer. The pair can live here because all calls come before triangulate
        // returns.
        std::pair run(callback, context);
        triangulate(
            [](const int*, const KV_Point_D* points, void* run) {
                const auto& [give, to] = *static_cast<std::pair<Polygon_Callback, void*>*>(run);
                give(3, points, to);
            },
            &run);
        return;
    }
    const KV_Point_D* loop = m_points.data();
    for (uint32_t count : m_counts) {
        callback(int(count), loop, context);
        loop += count;
    }
}

// Indices count through the points of all loops; negative ones belong to corners made on the way.
// Nothing is given if a point is not finite or the first loop has fewer than three corners.
void KV_Contour_Set_Data::triangulate(Triangle_Callback callback, void* context) const {
    if (m_counts.empty() || !std::all_of(m_points.begin(), m_points.end(), isFinite))
        return;
    // Leaves out a last point that repeats the first: five points that close a square are four
    // corners.
    const auto open = [&](const KV_Point_D* loop, uint32_t count) {
        return count > 1 && same(loop[0], loop[count - 1]) ? count - 1 : count;
    };
    const KV_Point_D* outer = m_points.data();
    const uint32_t corners = open(outer, m_counts[0]);
    if (corners < 3)
        return;
    KV_Vector_D normal, largest;
    // The cross products of a fan about the first corner add up to the normal, even for a loop
    // with dents, since parts outside it count negative.
    for (uint32_t i = 1; i + 1 < corners; ++i) {
        const KV_Vector_D part = cross(between(outer[0], outer[i]), between(outer[0], outer[i + 1]));
        normal = {normal.x + part.x, normal.y + part.y, normal.z + part.z};
        if (dot(part, part) > dot(largest, largest))
            largest = part;
    }
    // Parts of loops that cross themselves may cancel each other out and leave rounding errors.
    if (dot(normal, normal) < 1e-12 * dot(largest, largest))
        normal = largest;

    // Most faces are triangles and convex quadrangles.
    if (m_counts.size() == 1 && corners <= 4) {
        // Each corner must turn the way of the normal; straight or doubled ones go to the
        // tessellator. The test is enough for four corners at most: a five-pointed star turns one
        // way too.
        bool convex = true;
        for (uint32_t i = 0; i < corners; ++i) {
            const KV_Point_D &a = outer[i], &b = outer[(i + 1) % corners], &c = outer[(i + 2) % corners];
            convex &= dot(cross(between(a, b), between(b, c)), normal) > 0;
        }
        if (convex) {
            for (int i = 1; i + 1 < int(corners); ++i) {
                const int indices[3] = {0, i, i + 1};
                const KV_Point_D points[3] = {outer[0], outer[i], outer[i + 1]};
                callback(indices, points, context);
            }
            return;
        }
    }

    // The tessellator gets plane coordinates about the first point, so that it need not guess the plane.
    const double extent = std::sqrt(dot(normal, normal));
    normal.normalize();
    // Starts from an axis that is well away from the normal. For the normal (0, 0, 1), side
    // becomes (0, -1, 0) and up (1, 0, 0).
    KV_Vector_D side = cross(std::abs(normal.x) < 0.5 ? KV_Vector_D{1, 0, 0} : KV_Vector_D{0, 1, 0}, normal);
    side.normalize();
    KV_Vector_D up = cross(normal, side);
    // The tessellator sweeps along the first axis, and searches all corners' sides that lie across.
    if (const double across = sidesAcross(*this, side); across > 500 && across > 2 * sidesAcross(*this, up)) {
        // With the changed sign side, up and normal stay right-handed, so the triangles still turn
        // the same way.
        std::swap(side, up);
        up = {-up.x, -up.y, -up.z};
    }
    double size = 0;
    for (const KV_Point_D& point : m_points) {
        const KV_Vector_D offset = between(outer[0], point);
        size = std::max({size, std::abs(offset.x), std::abs(offset.y), std::abs(offset.z)});
    }
    // Corners too far out have no normal that can be told; the tessellator fails on them.
    const double length = dot(normal, normal);
    if (!(size > 0) || !(length > 0) || !std::isfinite(size + length))
        return;
    // Corners on one line have no normal either, only rounding errors.
    if (extent < 1e-12 * size * size)
        return;
    const auto inPlane = [&](const KV_Point_D& point) {
        const KV_Vector_D offset = between(outer[0], point);
        return std::pair(dot(offset, side) / size, dot(offset, up) / size);
    };
    constexpr size_t kParts = 100'000;
    if (const std::vector<Side> noise = noiseOf(*this, kParts, inPlane); !noise.empty()) {
        int made = 0;
        forEachRectangle(noise, kParts, [&](double left, double low, double right, double high) {
            const auto corner = [&](double s, double t) {
                const KV_Point_D& o = outer[0];
                return KV_Point_D{o.x + (s * side.x + t * up.x) * size, o.y + (s * side.y + t * up.y) * size,
                                  o.z + (s * side.z + t * up.z) * size};
            };
            const KV_Point_D corners[] = {corner(left, low), corner(right, low), corner(right, high),
                                          corner(left, high)};
            for (const auto& [b, c] : {std::pair(1, 2), std::pair(2, 3)}) {
                // Four numbers for each rectangle: the first has the triangles -1, -2, -3 and -1,
                // -3, -4, the next starts at -5.
                const int indices[3] = {-1 - made, -1 - made - b, -1 - made - c};
                const KV_Point_D points[3] = {corners[0], corners[b], corners[c]};
                callback(indices, points, context);
            }
            made += 4;
        });
        return;
    }
    // On a grid of this many cells the tessellator's products are exact. With finer differences it loses its way.
    const double grid = std::ldexp(1, 25);

    GLUtesselator* tessellator = gluNewTess();
    if (!tessellator)
        return;
    Tessellation run{callback, context, {}, {}};
    gluTessCallback(tessellator, GLU_TESS_BEGIN_DATA, reinterpret_cast<_GLUfuncptr>(onBegin));
    gluTessCallback(tessellator, GLU_TESS_EDGE_FLAG_DATA, reinterpret_cast<_GLUfuncptr>(onEdge));
    gluTessCallback(tessellator, GLU_TESS_VERTEX_DATA, reinterpret_cast<_GLUfuncptr>(onVertex));
    gluTessCallback(tessellator, GLU_TESS_COMBINE_DATA, reinterpret_cast<_GLUfuncptr>(onCombine));
    gluTessProperty(tessellator, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD);
    gluTessNormal(tessellator, 0, 0, 1);
    gluTessBeginPolygon(tessellator, &run);
    std::vector<Corner> vertices;
    // The tessellator holds pointers to these until the polygon ends, so the vector must not grow
    // beyond this and move them.
    vertices.reserve(m_points.size());
    const KV_Point_D* loop = outer;
    for (uint32_t count : m_counts) {
        gluTessBeginContour(tessellator);
        for (uint32_t i = 0; i < open(loop, count); ++i) {
            vertices.push_back({int(loop - outer) + int(i), loop[i]});
            const auto [x, y] = inPlane(loop[i]);
            // Only the tessellator sees the rounded place; the callback gets the point kept in
            // Corner.
            GLdouble plane[3] = {std::round(x * grid), std::round(y * grid), 0};
            gluTessVertex(tessellator, plane, &vertices.back());
        }
        gluTessEndContour(tessellator);
        loop += count;
    }
    gluTessEndPolygon(tessellator);
    gluDeleteTess(tessellator);
}

namespace {
// Copies the caller's arrays and turns the points to double. The sum of the counts tells how many
// are read; a negative number of loops is taken as none.
template <class Point>
KV_Contour_Set_Data* contours(int loops, const uint32_t* counts, const Point* points) {
    const std::vector<uint32_t> kept(counts, counts + std::max(loops, 0));
    std::vector<KV_Point_D> all;
    for (const Point *p = points, *end = points + std::accumulate(kept.begin(), kept.end(), size_t(0)); p != end; ++p)
        all.push_back({p->x, p->y, p->z});
    return new KV_Contour_Set_Data(kept, std::move(all));
}
} // namespace

KV_Contour_Set::KV_Contour_Set(int loops, const uint32_t* counts, const KV_Point* points, bool)
    : KV_Handle(contours(loops, counts, points)) {}
KV_Contour_Set::KV_Contour_Set(int loops, const uint32_t* counts, const KV_Point_D* points, bool)
    : KV_Handle(contours(loops, counts, points)) {}
// The temporary vector lasts until contours has copied it. A negative count makes one loop without
// points.
KV_Contour_Set::KV_Contour_Set(int count, const KV_Point* points, bool flag)
    : KV_Contour_Set(1, std::vector<uint32_t>{uint32_t(std::max(count, 0))}.data(), points, flag) {}
