/*
 * Decides which neighbouring shapes can share one mesh, and keeps account of those that do.
 * canMergeShape judges a shape by itself, fitTogether a pair; the constructor then numbers the
 * segments of all parts consecutively and points each part to a list of distinct attributes.
 * setLooks takes one look for each entry of that list, has findPens sort out the pens and derives
 * a key for the mesh and one for the looks, which draw compares with that of its instance. Picking
 * goes the other way, from a segment number back to a part. Shapes joined by drawTogether share
 * one record of members and gaps.
 */
#include "drawables/primitives/GsMergedShapes.h"

#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "drawables/primitives/GsSolidPrimitive.h"
#include "drawables/primitives/GsTristrip.h"
#include "drawables/primitives/KvPointSets.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsInstance.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>
#include <tuple>
#include <unordered_map>

using VYR::Objects::double3;

// The base class is initialised before m_parts takes the vector over, so parts.front() can still
// be read there. The list must not be empty.
GsMergedShapes::GsMergedShapes(std::vector<Part> parts)
    : GsGeometry(parts.front().shape->drawFlags), m_parts(std::move(parts)) {
    const GsGeometry& first = *m_parts.front().shape;
    // curveOf finds no curve in a merged shape. That the dashes of an arc run on is therefore
    // written into the flags, where doDashesRunOn can still see it.
    primitiveFlags = first.primitiveFlags | (doDashesRunOn(first) ? +kContinuousLinetype : 0u);
    const auto dashesOf = [](const GsGeometry& lines) {
        return std::pair(doDashesRunOn(lines), lines.primitiveFlags & kOutline);
    };
    selectionFlags = first.selectionFlags;
    selectionWordB = first.selectionWordB;
    selectionWordC = first.selectionWordC;
    int32_t segment = 0;
    std::unordered_map<const GsAttributeContainer*, uint32_t> known;
    const GsAttributeContainer* last = nullptr;
    for (Part& part : m_parts) {
        m_doDashesDiffer = m_doDashesDiffer || dashesOf(*part.shape) != dashesOf(first);
        if (!(part.shape->primitiveFlags & kOutline))
            primitiveFlags &= ~uint32_t(kOutline); // it has dashes
        // Neighbours mostly say the same.
        GsAttributeContainer* const attributes = part.entity->worldResults();
        // The check for an empty list sends the first part through the map even if its attributes
        // are null, which is what last starts with. Attributes A, A, B, A give the parts the
        // places 0, 0, 1, 0, while the list holds A and B once.
        if (m_attributes.empty() || attributes != last) {
            const auto [place, isNew] = known.try_emplace(attributes, uint32_t(m_attributes.size()));
            if (isNew)
                m_attributes.emplace_back(attributes);
            part.attributes = place->second;
        } else {
            part.attributes = (&part)[-1].attributes;
        }
        last = attributes;
        // Segments are numbered through all parts: counts of 3, 2 and 4 give first segments of 0,
        // 3 and 5. partAt relies on this ascending order.
        part.firstSegment = segment;
        part.segmentCount = int32_t(segmentCountOf(*part.shape));
        segment += part.segmentCount;
    }
}

// The shared record holds plain pointers, so a shape takes itself out before it is gone; otherwise
// allTogether would hand out a dangling one.
GsMergedShapes::~GsMergedShapes() {
    if (m_together)
        std::erase(m_together->shapes, this);
}

// All members hold the same record, which lives until the last of them goes. forget uses it
// without a check, so this has to run before an entity leaves, even for a shape that is drawn
// alone.
void GsMergedShapes::drawTogether(std::vector<GsMergedShapes*> shapes) {
    const auto together = std::make_shared<Together>(Together{std::move(shapes), {}});
    for (GsMergedShapes* one : together->shapes)
        one->m_together = together;
}

// The key is compared for each instance, since another place may have been built with other looks.
// A mismatch marks the instance stale before it is drawn; without looks there is nothing to
// compare.
void GsMergedShapes::draw(GsViewState& view) {
    const GsNodeInstance* owner = m_looks.empty() ? nullptr : view.traits().currentInstance();
    if (GsInstance* instance = owner ? findInstance(owner) : nullptr; instance && instance->looks != m_looksKey)
        instance->markStale(false);
    drawInPlace(view);
}

// Parts use their attributes number as an index into the looks, so there must be one for each
// entry of attributes(), in the same order.
void GsMergedShapes::setLooks(std::vector<Look> looks) {
    if (looks == m_looks)
        return;
    m_looks = std::move(looks);
    // When nothing is shown this is the end, but it is not dereferenced then: the test of isShown
    // in the lambda fails first.
    const auto shown = std::ranges::find(m_looks, true, &Look::isShown);
    m_areColored =
        std::ranges::any_of(m_looks, [&](const Look& look) { return look.isShown && look.color != shown->color; });
    // Reads the new m_looks and fills m_pens and the pen of each part, so it has to stand between
    // the assignment above and the keys below.
    findPens();
    const bool isWhole = !m_areColored && m_pens.empty() && std::ranges::all_of(m_looks, &Look::isShown);
    uint64_t key = m_looks.size();
    const auto mix = [&](uint64_t word) {
        key = (key ^ word) * 0x9FB21C651E98DF25u;
        key ^= key >> 32;
    };
    // Colour and visibility share one word: 0xFF000000 becomes 0x1FE000001 when shown and
    // 0x1FE000000 when hidden.
    for (const Look& look : m_looks)
        mix(uint64_t(look.color) << 1 | uint64_t(look.isShown));
    if (!m_pens.empty())
        for (const Part& part : m_parts)
            mix(part.pen);
    // Taken before the properties of the pens go in: the mesh key depends on which part uses which
    // pen, while another width alone changes only the looks key.
    m_meshKey = isWhole ? 0 : key;
    for (const GsLinePen& pen : m_pens) {
        mix(pen.dashes);
        mix(uint64_t(std::bit_cast<uint32_t>(pen.scale)) << 32 | std::bit_cast<uint32_t>(pen.width));
        mix(uint64_t(uint32_t(pen.weight)) << 2 | uint64_t(pen.runsOn) << 1 | uint64_t(pen.isLoop));
    }
    // The lowest bit is set so that the key can't be zero, not even by chance.
    m_looksKey = uint32_t(key) | 1;
}

// Lists the different pens of shown lines in the order they first appear: pens A, B, A give the
// parts the numbers 0, 1, 0. Hidden parts and other kinds of shapes keep 0.
void GsMergedShapes::findPens() {
    m_pens.clear();
    for (Part& part : m_parts) {
        part.pen = 0;
        const Look& look = m_looks[part.attributes];
        if (!look.isShown || kind() != GsShapeKind::kLines)
            continue;
        GsLinePen pen = look.pen;
        // All but width and weight goes back to its default, so that outlines whose looks differ
        // only in their dashes share one pen.
        if (part.shape->primitiveFlags & kOutline) // such lines have no gaps
            pen = {.width = pen.width, .weight = pen.weight};
        else if (pen.linetype && doDashesRunOn(*part.shape))
            pen.runsOn = true;
        const auto known = std::ranges::find(m_pens, pen);
        // For a new pen the search ends at the end of the list, and that distance is just the
        // index that push_back fills next. It is taken first, because push_back may move the list.
        part.pen = uint32_t(known - m_pens.begin());
        if (known == m_pens.end())
            m_pens.push_back(pen);
    }
    // What is said of the first one's lines may not be true of these.
    const auto isDashed = [](const Look& look) { return look.pen.linetype != nullptr; };
    // An empty list says that one pen serves all parts, and lets setLooks treat the mesh as whole
    // if the colours agree too.
    if (m_pens.size() == 1 && !(m_doDashesDiffer && std::ranges::any_of(m_looks, isDashed)))
        m_pens.clear();
}

// The top byte is the opacity: 0x80FFFFFF gives 128 and counts, 0xFFFFFFFF gives 255 and doesn't.
bool GsMergedShapes::haveOpacity() const {
    return std::ranges::any_of(m_looks, [](const Look& look) { return look.isShown && look.color >> 24 != 255; });
}

// Finds the first part that starts behind the segment and steps back by one. With parts that start
// at 0, 3 and 5, the last with 4 segments, segment 4 stops at the third and yields the second.
// Segment 9 yields the third, which ends before 5 + 4, hence null. A negative number stops at the
// first part and is null as well.
const GsMergedShapes::Part* GsMergedShapes::partAt(int32_t segment) const {
    const auto next = std::ranges::upper_bound(m_parts, segment, {}, &Part::firstSegment);
    if (next == m_parts.begin())
        return nullptr;
    const Part& part = *std::prev(next);
    return segment < part.firstSegment + part.segmentCount ? &part : nullptr;
}

const GsMergedShapes::Part* GsMergedShapes::partOf(const GsNode& entity) const {
    const auto found = std::ranges::find(m_parts, &entity, &Part::entity);
    return found == m_parts.end() ? nullptr : &*found;
}

// Looks behind the last one that left first, so that entities leaving in order are each found at
// once, and only then through the whole list. The part stays with its shape, so places and segment
// numbers remain valid. An unknown entity changes nothing and yields the number of parts.
size_t GsMergedShapes::forget(const GsNode& entity) {
    // When a drawing is closed they all leave, one after the other.
    const auto next = m_parts.begin() + ptrdiff_t(m_nextToLeave);
    auto found = std::find_if(next, m_parts.end(), [&](const Part& part) { return part.entity == &entity; });
    if (found == m_parts.end())
        found = std::ranges::find(m_parts, &entity, &Part::entity);
    if (found != m_parts.end()) {
        found->entity = nullptr;
        m_together->gaps.push_back(found->place);
        m_nextToLeave = size_t(found - m_parts.begin()) + 1;
    }
    return size_t(found - m_parts.begin());
}

// A shape knows only its own segments: segment 4 in a part that starts at 3 is its number 1.
int64_t GsMergedShapes::gsMarker(int32_t index) const {
    const Part* part = partAt(index);
    return part ? part->shape->gsMarker(index - part->firstSegment) : 0;
}

void GsMergedShapes::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    for (const Part& part : m_parts)
        part.shape->addBounds(bounds);
}

// A closed curve that can be filled counts as an area, though it is no triangle strip. Whatever no
// case names counts as lines.
GsShapeKind shapeKindOf(const GsGeometry& geometry) {
    const uint32_t type = geometry.drawableType();
    if (type == GsDrawableType::MergedShapes)
        return static_cast<const GsMergedShapes&>(geometry).kind();
    const auto* curve = curveOf(geometry);
    return type == GsDrawableType::Tristrip || (curve && curve->Fillable()) ? GsShapeKind::kAreas
           : type == GsDrawableType::Box                                    ? GsShapeKind::kBodies
           : type == GsDrawableType::Polypoint                              ? GsShapeKind::kPoints
                                                                            : GsShapeKind::kLines;
}

// The last case casts without a check, so only the types named here and linestrips may come in. A
// merged shape has to be asked for its parts instead.
const KV_Segment_Set& pointsOfShape(const GsGeometry& shape) {
    const uint32_t type = shape.drawableType();
    return shape.isKindOf(GsDrawableType::Polyline) ? static_cast<const GsPolyline&>(shape).points()
           : type == GsDrawableType::Tristrip       ? static_cast<const GsTristrip&>(shape).segmentSet()
           : type == GsDrawableType::Box            ? static_cast<const GsBox&>(shape).points()
           : type == GsDrawableType::Polypoint      ? static_cast<const GsPolypoint&>(shape).pointSet()
           : type == GsDrawableType::Circle         ? static_cast<const GsCircle&>(shape).points()
           : type == GsDrawableType::CircularArc    ? static_cast<const GsCircularArc&>(shape).points()
                                                    : static_cast<const GsLinestrip&>(shape).points();
}

VYR::Objects::Curve<double>* curveOf(const GsGeometry& shape) {
    switch (shape.drawableType()) {
    case GsDrawableType::Circle:
        return &static_cast<const GsCircle&>(shape).curve();
    case GsDrawableType::CircularArc:
        return &static_cast<const GsCircularArc&>(shape).curve();
    case GsDrawableType::PolylineWithMarkers:
        return static_cast<const GsPolylineWithMarkers&>(shape).curve();
    default:
        return nullptr;
    }
}

uint32_t segmentCountOf(const GsGeometry& shape) {
    const KV_Segment_Set& points = pointsOfShape(shape);
    const GsShapeKind kind = shapeKindOf(shape);
    // A strip of 5 vertices makes 5 - 1 = 4 lines, but 5 - 2 = 3 triangles; areas and bodies are
    // both counted in triangles.
    return kind == GsShapeKind::kPoints ? uint32_t(points->point_count())
                                        : segmentCountOf(points, kind == GsShapeKind::kLines ? 1 : 2);
}

uint32_t segmentCountOf(const KV_Segment_Set& points, int startVertices) {
    uint32_t count = 0;
    forEachSegment(points->connectivity(), startVertices, [&](int32_t) { ++count; });
    return count;
}

/// Null for lines that have more than points.
static const KV_Segment_Set* pointsOfPlainLines(const GsGeometry& lines) {
    const bool isPolyline = lines.isKindOf(GsDrawableType::Polyline);
    if ((!isPolyline && lines.drawableType() != GsDrawableType::Linestrip) ||
        (lines.primitiveFlags & GsGeometry::kNeverMerged))
        return nullptr;
    const KV_Segment_Set& points =
        isPolyline ? static_cast<const GsPolyline&>(lines).points() : static_cast<const GsLinestrip&>(lines).points();
    return hasOnlyPoints(points) ? &points : nullptr;
}

bool arePlainLines(const GsGeometry& lines) { return !curveOf(lines) && pointsOfPlainLines(lines); }

/// The axis to which all of the box is square; 3: none.
static size_t levelAxisOf(const GsBounds& box) {
    size_t axis = 3;
    // Goes from z down to x and compares exactly: a box from (0, 0, 2) to (10, 5, 2) stops at once
    // and gives 2.
    while (axis > 0 && box.min[axis - 1] != box.max[axis - 1])
        --axis;
    return axis > 0 ? axis - 1 : 3;
}

namespace {
/// In which a tilted area lies.
struct Plane {
    double3 place, normal;
    double size;

    static double3 toVector(const KV_Point_D& p) { return {p.x, p.y, p.z}; }
    /// None when there is no area.
    static std::optional<Plane> of(const KV_Segment_Set& points) {
        // There must be at least one point. The one farthest from the first gives a direction, and
        // the longest cross product with it the normal: (0, 0, 0), (4, 0, 3) and (0, 2, 0) give
        // the size 5 and the product (-6, 0, 8), so the normal is (-0.6, 0, 0.8).
        const std::span<const KV_Point_D> all = points->double_points();
        Plane plane{toVector(all.front()), {}, 0};
        double3 way;
        const auto widen = [&](const auto& vectorTo, double3& longest) {
            for (const KV_Point_D& point : all)
                if (const double3 vector = vectorTo(toVector(point) - plane.place); Length(vector) > Length(longest))
                    longest = vector;
        };
        widen([](const double3& away) { return away; }, way);
        widen([&](const double3& away) { return Cross(way, away); }, plane.normal);
        plane.size = Length(way);
        // The product's length is the size times a point's distance from the line, so that
        // distance must exceed a millionth of the size. Points all in one place fail with 0 > 0,
        // and the negation turns away NaN too.
        if (!(Length(plane.normal) > 1e-6 * plane.size * plane.size))
            return std::nullopt;
        plane.normal = Normalize(plane.normal);
        return plane;
    }
    bool holds(const KV_Segment_Set& points) const {
        constexpr double kFlat = 1e-7;
        return std::ranges::all_of(points->double_points(), [&](const KV_Point_D& point) {
            const double3 away = toVector(point) - place;
            // The tolerance grows with the distance, as rounding errors do: a size of 5 and a
            // point 5 away allow 1e-7 * 10 = 1e-6.
            return std::abs(Dot(normal, away)) <= kFlat * (size + Length(away));
        });
    }
};
} // namespace

/// Null for other faces than those of a flat area in one colour.
static const KV_Segment_Set* pointsOfArea(const GsGeometry& geometry) {
    if (geometry.drawableType() != GsDrawableType::Tristrip || (geometry.primitiveFlags & GsGeometry::kNeverMerged))
        return nullptr;
    constexpr uint32_t kPlainColors = GsDrawFlagsAttribute::kFacesAsEdge | GsDrawFlagsAttribute::kFacesAsFill;
    const auto& faces = static_cast<const GsTristrip&>(geometry);
    const KV_Segment_Set& points = faces.segmentSet();
    if (faces.tristripFlags != GsTristrip::kAlwaysFilled || (faces.drawFlags & kPlainColors) ||
        !faces.hasSingleMarker() || points->double_points().empty() || points->connectivity().empty() ||
        points->segment_normals().empty() || !points->segment_colors().empty() || !points->vertex_colors().empty())
        return nullptr;
    const size_t axis = levelAxisOf(geometry.bounds());
    if (axis == 3) {
        const std::optional<Plane> plane = Plane::of(points);
        return plane && plane->holds(points) ? &points : nullptr;
    }
    // In a level plane the normals must lie exactly along the axis, to either side. Tilted areas
    // are judged by their points alone.
    const auto isSquare = [&](const KV_Point& normal) {
        return std::abs(axis == 0 ? normal.x : axis == 1 ? normal.y : normal.z) == 1;
    };
    return std::ranges::all_of(points->segment_normals(), isSquare) &&
                   std::ranges::all_of(points->vertex_normals(), isSquare)
               ? &points
               : nullptr;
}

static bool hasVolume(const GsBounds& box) {
    return box.min[0] < box.max[0] && box.min[1] < box.max[1] && box.min[2] < box.max[2];
}

bool canMergeShape(const GsGeometry& shape) {
    if (shape.drawableType() == GsDrawableType::Box)
        return !(shape.primitiveFlags & GsGeometry::kNeverMerged) && hasVolume(shape.bounds());
    // Circles and arcs are decided here and don't come to the limit on points; polylines with a
    // curve go on to it.
    if (curveOf(shape) && !shape.isKindOf(GsDrawableType::Polyline))
        return !(shape.primitiveFlags & GsGeometry::kNeverMerged) && pointsOfShape(shape);
    constexpr int kMostPoints = 512; // more are worth a mesh of their own
    if (shape.drawableType() == GsDrawableType::Polypoint)
        return !(shape.primitiveFlags & (GsGeometry::kNeverMerged | GsGeometry::kSelectionOnly)) &&
               static_cast<const GsPolypoint&>(shape).points().Count() <= kMostPoints;
    const KV_Segment_Set* points = pointsOfPlainLines(shape);
    if (!points)
        points = pointsOfArea(shape);
    return points && (*points)->point_count() <= kMostPoints;
}

bool doDashesRunOn(const GsGeometry& lines) {
    return (lines.primitiveFlags & GsGeometry::kContinuousLinetype) ||
           (curveOf(lines) && shapeKindOf(lines) == GsShapeKind::kLines);
}

bool hasDashes(const GsAttributeState& attributes) {
    const GsNode* node = attributes.linetypeNode.value;
    return node && node->isKindOf(GsDrawableType::LinetypeNode) &&
           !(static_cast<const GsLinetypeNode&>(*node).linetypeFlags() & GsLinetypeNode::kContinuous);
}

bool waitsForHostsDashes(GsViewState& view) { return view.walk().metElaborateLinetype || wantsDashesOfHost(view); }

bool fitTogether(const GsGeometry& first, const GsGeometry& next, const GsBounds& box) {
    constexpr uint32_t kOfDashes = GsGeometry::kContinuousLinetype | GsGeometry::kEndToEnd | GsGeometry::kOutline;
    // The flags about dashes are masked out, since parts may differ in them: findPens gives each
    // part a pen of its own.
    const auto marks = [](const GsGeometry& g) {
        return std::tuple(g.selectionFlags, g.selectionWordB, g.selectionWordC, g.primitiveFlags & ~kOfDashes,
                          g.drawFlags);
    };
    if (marks(first) != marks(next) || shapeKindOf(first) != shapeKindOf(next))
        return false;
    if (shapeKindOf(first) == GsShapeKind::kAreas) {
        const GsBounds plane = first.bounds();
        const size_t axis = levelAxisOf(plane);
        // Level areas need the same axis and exactly the same coordinate on it. The test for axis
        // < 3 also keeps a tilted area from reading past the three coordinates.
        if (axis != levelAxisOf(box) || (axis < 3 && plane.min[axis] != box.min[axis]))
            return false;
        if (const auto tilted = axis == 3 ? Plane::of(pointsOfShape(first)) : std::nullopt;
            axis == 3 && !(tilted && tilted->holds(pointsOfShape(next))))
            return false;
    }
    // Meshes are in single precision around the first point. With a distance of that many sizes the next lines are
    // still exact to a fraction of a pixel when they fill the window. Points fill none: they are exact to a thousandth.
    constexpr double kMostSizes = 4096, kFarthestPoint = 16384;
    const KV_Point_D& origin = pointsOfShape(first)->double_points().front();
    const double from[] = {origin.x, origin.y, origin.z};
    double size = 0, distance = 0;
    for (int axis = 0; axis < 3; ++axis) {
        size = std::max(size, box.max[axis] - box.min[axis]);
        distance = std::max({distance, std::abs(box.max[axis] - from[axis]), std::abs(box.min[axis] - from[axis])});
    }
    // A box 2 wide may reach 2 * 4096 = 8192 from the first point, one 1 wide only 4096. Points go
    // by distance alone: below 16384 neighbouring floats are at most 1/1024 apart. Other shapes
    // without any extent are refused.
    return shapeKindOf(first) == GsShapeKind::kPoints ? distance < kFarthestPoint
                                                      : size > 0 && distance <= size * kMostSizes;
}
