#pragma once

#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/primitives/GsLinePen.h"
#include "drawables/primitives/GsResourceCache.h"
#include "scene/GsGeometry.h"
#include "scene/GsNode.h"

#include <memory>
#include <vector>

class KV_Segment_Set;
struct GsAttributeState;

/// What the shapes of several entities in one mesh are: lines, filled areas in one plane, bodies apart from each other,
/// or points.
enum class GsShapeKind { kLines, kAreas, kBodies, kPoints };
constexpr size_t kShapeKinds = 4;
GsShapeKind shapeKindOf(const GsGeometry& geometry);

/// Whether lines have dashes.
bool hasDashes(const GsAttributeState& attributes);

/// The shapes of several entities that follow one another and look alike but for their colours and pens, drawn as one.
/// Each entity keeps what it drew, so that it can go its own way again at any time; the first one draws the whole. Main
/// thread.
class GsMergedShapes final : public GsGeometry {
public:
    struct Part {
        GsPtr<GsGeometry> shape; ///< a polyline, a linestrip, a circle or an arc, an area, a body, or points
        GsNode* entity;          ///< null once the entity is gone
        int32_t firstSegment = 0;
        int32_t segmentCount = 0;
        uint32_t attributes = 0; ///< what the entity says about itself: a place in the list
        uint32_t place = 0;      ///< of the entity among all whose shapes are drawn together
        uint32_t pen = 0;        ///< of its lines: a place in the list
    };
    /// Of an entity's geometry in the place that is being drawn.
    struct Look {
        uint32_t color = 0; ///< 0xAARRGGBB
        bool isShown = true;
        GsLinePen pen;
        bool operator==(const Look&) const = default;
    };

    /// Every part has lines and an entity; the rest is filled in.
    explicit GsMergedShapes(std::vector<Part> parts);
    ~GsMergedShapes() override;

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::MergedShapes; }
    std::string className() const override { return "GsMergedShapes"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    int64_t gsMarker(int32_t index) const override;
    bool hasSingleMarker() const override { return false; }
    void computeBounds(GsBounds& bounds) const override;

    const std::vector<Part>& parts() const noexcept { return m_parts; }
    GsShapeKind kind() const noexcept { return shapeKindOf(*m_parts.front().shape); }
    /// The part that a segment belongs to; null for a number beyond the last.
    const Part* partAt(int32_t segment) const;
    const Part* partOf(const GsNode& entity) const;
    /// What the entities say about themselves, each once.
    const std::vector<GsPtr<GsAttributeContainer>>& attributes() const noexcept { return m_attributes; }
    bool haveManyLooks() const noexcept { return m_attributes.size() > 1 || m_doDashesDiffer; }
    /// For the next draw: one for each of the attributes. Places that look different have meshes of their own.
    void setLooks(std::vector<Look> looks);
    Look lookOf(const Part& part) const { return m_looks.empty() ? Look() : m_looks[part.attributes]; }
    /// Of what is shown, each once; empty while all have the same.
    const std::vector<GsLinePen>& pens() const noexcept { return m_pens; }
    /// In other colours than that of the first one.
    bool areColored() const noexcept { return m_areColored; }
    bool haveOpacity() const;
    /// Differs for meshes that differ.
    uint64_t meshKey() const noexcept { return m_meshKey; }
    /// Entities of several kinds in turn have shapes of each kind, drawn one after the other. They don't meet, so that
    /// nobody sees it; when one of them changes all break up.
    static void drawTogether(std::vector<GsMergedShapes*> shapes);
    /// This one among them, in no order.
    std::vector<GsPtr<GsMergedShapes>> allTogether() const {
        return {m_together->shapes.begin(), m_together->shapes.end()};
    }
    bool isAmongOthers() const noexcept { return m_together->shapes.size() > 1; }
    /// The places of entities that have left any of them, in no order. What is drawn there now lies between the others.
    const std::vector<uint32_t>& gaps() const noexcept { return m_together->gaps; }
    /// The entity leaves; answers its place among the parts.
    size_t forget(const GsNode& entity);
    /// From when an entity leaves until the others are drawn next, which merges them anew.
    bool isBroken() const noexcept { return m_isBroken; }
    void breakUp(GsNode* parent) {
        m_isBroken = true;
        m_parent = parent;
    }
    /// Of the entities, once the lines are broken; null when no view shows them.
    GsNode* parent() const noexcept { return m_parent.get(); }
    GsResourceCache<VYR::Devices::IRenderGeom>& renderGeometryCache() noexcept { return m_renderGeometry; }

private:
    void findPens();

    std::vector<Part> m_parts;
    std::vector<GsPtr<GsAttributeContainer>> m_attributes;
    std::vector<Look> m_looks; ///< none while all have the same attributes
    std::vector<GsLinePen> m_pens;
    bool m_areColored = false;
    uint64_t m_meshKey = 0;
    uint32_t m_looksKey = 0;  ///< also tells meshes in one colour apart
    size_t m_nextToLeave = 0; ///< the part behind the last one that has left
    GsPtr<GsNode> m_parent;
    bool m_isBroken = false;
    bool m_doDashesDiffer = false; ///< those of some run on, or have no gaps
    struct Together {
        std::vector<GsMergedShapes*> shapes;
        std::vector<uint32_t> gaps;
    };
    std::shared_ptr<Together> m_together;
    GsResourceCache<VYR::Devices::IRenderGeom> m_renderGeometry;
};

/// The points of what can be merged.
const KV_Segment_Set& pointsOfShape(const GsGeometry& shape);
/// What they are taken from; null for what isn't round.
VYR::Objects::Curve<double>* curveOf(const GsGeometry& shape);
/// Lines, triangles or points.
uint32_t segmentCountOf(const GsGeometry& shape);
/// The same of points alone; a triangle strip has two start vertices.
uint32_t segmentCountOf(const KV_Segment_Set& points, int startVertices = 1);
/// Whether lines, a polyline or a linestrip, have nothing but points, so that one mesh can hold them with others.
bool arePlainLines(const GsGeometry& lines);
/// Whether lines are few and plain enough to be merged with those of other entities. So are points, boxes and filled
/// areas: all in one plane take their depth from it, and the later one covers the others.
bool canMergeShape(const GsGeometry& shape);
/// Whether the host has yet to cut the dashes of lines in force: until then they stay by themselves.
bool waitsForHostsDashes(GsViewState& view);
/// Whether the dashes of lines run on from one segment to the next, whatever their entity says.
bool doDashesRunOn(const GsGeometry& lines);
/// Whether what can be merged may stand in one mesh: it is marked alike, and near enough to each other that nothing
/// loses precision; areas lie in one plane. The box is that of the next one.
bool fitTogether(const GsGeometry& first, const GsGeometry& next, const GsBounds& box);
