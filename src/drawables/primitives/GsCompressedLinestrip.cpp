/*
 * Keeps the points of long linestrips packed and brings them back when a method needs them.
 * compressLinestrips puts packed strips in the place of those that qualify; compress turns a point
 * set into packed coordinates and, where it must, a connectivity list, and expand undoes that. The
 * set unpacked last stays in latest, which all strips share. The base's m_points is empty except
 * while Expanded or transformBy fills it for base code that reads it.
 */
#include "drawables/primitives/GsCompressedLinestrip.h"

#include "drawables/primitives/GsKvUtilities.h"
#include "drawables/primitives/KvPointSets.h"
#include "host/ZxDbFunctions.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

/// The points that were asked for last.
struct {
    // Only compared, not followed. The destructor clears it, so that a later strip at the same
    // address isn't given these points.
    const GsCompressedLinestrip* owner = nullptr;
    KV_Segment_Set points;
} latest;

/// Every segment with two points of its own: what the splitting of segments leaves.
int32_t plainEntry(size_t place, size_t length) {
    // A list has a run's first point, then pairs of point and segment; ~ on a point ends the run,
    // on the last segment the list. Length 6 gives 0, ~1, 0, 2, ~3, ~1.
    const auto segment = int32_t(place / 3);
    const int32_t entry = place % 3 == 0 ? 2 * segment : place % 3 == 1 ? ~(2 * segment + 1) : segment;
    return place + 1 == length ? ~entry : entry;
}

/// Coordinates are kept as the way from the last but one point. With pairs of points these ways repeat, and they pack
/// well. They are counted in the bits of the numbers, so that nothing is rounded.
constexpr size_t kWordsBack = 6;

template <typename Word, typename Point>
std::vector<std::byte> pack(std::span<const Point> points) {
    static_assert(sizeof(Point) == 3 * sizeof(Word));
    std::vector<Word> words(points.size() * 3);
    std::memcpy(words.data(), points.data(), points.size_bytes());
    // From the back, so that the word six places before still has its first value: 10, 13, 17 at
    // places 0, 6 and 12 become 10, 3, 4. Unsigned words wrap, so the sums in unpack are exact.
    for (size_t i = words.size(); i-- > kWordsBack;)
        words[i] -= words[i - kWordsBack];
    size_t size = 0;
    // The call without a target yields the size to allocate, the second one the size to keep. An
    // empty result tells the caller that packing failed.
    if (ZxDbMemoryCompress(words.data(), points.size_bytes(), nullptr, size) != Quor::ErrorStatus::eOk)
        return {};
    std::vector<std::byte> packed(size);
    if (ZxDbMemoryCompress(words.data(), points.size_bytes(), packed.data(), size) != Quor::ErrorStatus::eOk)
        return {};
    packed.resize(size);
    packed.shrink_to_fit();
    return packed;
}

template <typename Word, typename Point>
bool unpack(const std::vector<std::byte>& packed, std::span<Point> points) {
    std::vector<Word> words(points.size() * 3);
    size_t size = points.size_bytes();
    if (ZxDbMemoryDecompress(packed.data(), words.data(), size) != Quor::ErrorStatus::eOk ||
        size != points.size_bytes())
        return false;
    // Forwards, as each sum needs the word six places before already restored.
    for (size_t i = kWordsBack; i < words.size(); ++i)
        words[i] += words[i - kWordsBack];
    std::memcpy(points.data(), words.data(), size);
    return true;
}

bool canCompress(const GsLinestrip& strip) {
    // Only coordinates and connectivity are packed, so a strip with colours, normals or parameters
    // would lose them. The count comes last because it needs points and walks their list.
    const KV_Segment_Set_Data* points = strip.points().get();
    constexpr size_t kFewestSegments = 33;
    return (strip.primitiveFlags & GsGeometry::kCompressible) && points && points->vertex_colors().empty() &&
           points->segment_colors().empty() && points->vertex_normals().empty() && points->segment_normals().empty() &&
           points->vertex_parameters().empty() && strip.segmentCount() >= kFewestSegments;
}

} // namespace

/// Has the points in place for the length of a scope.
class GsCompressedLinestrip::Expanded {
public:
    // m_points has to be empty again afterwards, or the strip would go on holding its points
    // unpacked; the destructor sees to that on an exception, too.
    explicit Expanded(GsCompressedLinestrip& strip) : m_strip(strip) { strip.m_points = strip.expand(); }
    ~Expanded() { m_strip.m_points = {}; }
    Expanded(const Expanded&) = delete;

private:
    GsCompressedLinestrip& m_strip;
};

GsCompressedLinestrip::GsCompressedLinestrip(const GsLinestrip& source) : GsLinestrip({}, source.drawFlags) {
    CombinedLinestrips::copyFlags(*this, source);
    const std::vector<int64_t>& markers = source.segmentMarkers();
    // Without unequal neighbours one marker does for all: 7, 7, 7 becomes selectionMarker 7 and
    // leaves the list empty, which makes hasSingleMarker true.
    const bool areEqual = std::ranges::adjacent_find(markers, std::ranges::not_equal_to()) == markers.end();
    if (areEqual)
        selectionMarker = markers.empty() ? source.selectionMarker : markers.front();
    else
        setSegmentMarkers(markers);
    compress(source.points());
}

GsCompressedLinestrip::~GsCompressedLinestrip() {
    if (latest.owner == this)
        latest = {};
}

void GsCompressedLinestrip::compress(const KV_Segment_Set& points) {
    const std::span<const int32_t> list = points->connectivity();
    m_doublePrecision = !points->double_points().empty();
    m_rawSize = m_doublePrecision ? points->double_points().size_bytes() : points->float_points().size_bytes();
    m_packed = m_doublePrecision ? pack<uint64_t>(points->double_points()) : pack<uint32_t>(points->float_points());
    m_connectivityLength = list.size();
    m_connectivity.clear();
    for (size_t i = 0; i < list.size(); ++i)
        if (list[i] != plainEntry(i, list.size())) {
            m_connectivity.assign(list.begin(), list.end());
            break;
        }
}

KV_Segment_Set GsCompressedLinestrip::expand() const {
    if (latest.owner == this)
        return latest.points;
    KV_Segment_Set points;
    bool isThere;
    if (m_doublePrecision) {
        points = KV_Segment_Set(int(m_rawSize / sizeof(KV_Point_D)));
        isThere = unpack<uint64_t>(m_packed, points.object()->double_points());
    } else {
        points = KV_Segment_Set(int(m_rawSize / sizeof(KV_Point)), static_cast<const KV_Point*>(nullptr));
        isThere = unpack<uint32_t>(m_packed, points.object()->float_points());
    }
    // A failed unpacking gives a set without points, which is not kept in latest.
    if (!isThere)
        return KV_Segment_Set(0);
    KV_Segment_Set_Data& data = *points.object();
    data.set_connectivity(int(m_connectivityLength), m_connectivity.empty() ? nullptr : m_connectivity.data());
    if (m_connectivity.empty())
        for (size_t i = 0; i < m_connectivityLength; ++i)
            data.connectivity()[i] = plainEntry(i, m_connectivityLength);
    latest = {this, points};
    return points;
}

void GsCompressedLinestrip::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const Expanded points(*this);
    GsLinestrip::buildRenderNode(view, instance, staleMask);
}

GsPtr<GsDrawable> GsCompressedLinestrip::cloneForSubHighlight(const GsMarkerList& markers) {
    const Expanded points(*this);
    return GsLinestrip::cloneForSubHighlight(markers);
}

void GsCompressedLinestrip::computeBounds(GsBounds& bounds) const {
    if (!m_bounds)
        m_bounds = boundsOfPointSet(expand());
    bounds = *m_bounds;
}

void GsCompressedLinestrip::transformBy(const KV_Matrix& matrix) {
    // expand may still use latest; then it is emptied, or later calls would get the points from
    // before the change. The exchange below hands over the moved points and leaves m_points empty.
    m_points = expand();
    latest = {};
    GsLinestrip::transformBy(matrix);
    m_bounds.reset();
    compress(std::exchange(m_points, {}));
}

size_t GsCompressedLinestrip::segmentCount() const {
    size_t count = 0;
    forEachSegment(expand()->connectivity(), 1, [&](int32_t) { ++count; });
    return count;
}

int32_t GsCompressedLinestrip::maxSegmentIndex() const { return connectivityMaxSegmentIndex(expand()); }

void compressLinestrips(GsDrawableList& drawables) {
    for (GsPtr<GsDrawable>& drawable : drawables)
        if (drawable->drawableType() == GsDrawableType::Linestrip)
            if (const auto& strip = static_cast<const GsLinestrip&>(*drawable); canCompress(strip)) {
                // A strip that packs to nothing stays as it is. Packed strips report a type of
                // their own, so a second pass over the list leaves them alone.
                GsPtr<GsCompressedLinestrip> compressed(new GsCompressedLinestrip(strip));
                if (compressed->packedSize() > 0)
                    drawable = compressed;
            }
}
