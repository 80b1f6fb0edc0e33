#pragma once

#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "render/Forward.h"

#include <cstdint>
#include <map>
#include <set>
#include <tuple>

class GsGeometry;
class GsInstance;
class GsMergedShapes;
class GsModel;
class GsNode;
class GsNodeInstance;
class GsSelectionData;
class GsView;
class ZxGeMatrix3d;
struct GsSelectionHit;
struct ZxQorSelectionRequest;

/// Turns the render nodes that a pick hits into entities, markers and hit records. Made for one pick; picking thread.
class GsSelectionCollector {
public:
    GsSelectionCollector(GsView& view, const ZxQorSelectionRequest& request) : m_view(view), m_request(request) {}

    /// Finds out what the node belongs to; afterwards isValid() tells whether it may be reported.
    void resolveHitNode(VYR::Graphics::ARenderNode* node, uint32_t index);
    /// Whether the hit belongs to what was found out last.
    bool isResolved(const VYR::Graphics::ARenderNode* node) const noexcept {
        return node == m_renderNode && !m_isShared;
    }
    bool isValid() const noexcept { return m_valid; }
    /// The host has changed the scene: what the last node belonged to may be gone.
    void forgetHitNode() noexcept { m_renderNode = nullptr; }
    const ZxArray<ZxGsDrawableLink>& path() const noexcept { return m_path; }

    /// Fills in data and hit. False while parts of an entity that must lie in the region as a whole are still missing.
    bool reportHit(const VYR::Devices::IIntersection& intersection, GsSelectionData& data, GsSelectionHit& hit);

private:
    void chooseEntity(const GsMergedShapes& merged, uint32_t segment);
    bool isAskedFor() const;

    struct Count {
        size_t hits = 0;
        size_t total = 0;
    };

    GsView& m_view;
    const ZxQorSelectionRequest& m_request;
    VYR::Graphics::ARenderNode* m_renderNode = nullptr;
    GsInstance* m_leaf = nullptr;
    GsNodeInstance* m_instance = nullptr;
    GsNode* m_node = nullptr;
    GsGeometry* m_geometry = nullptr;
    GsModel* m_model = nullptr;
    /// Of several entities: the segments of the one that was hit.
    const GsMergedShapes* m_shapes = nullptr;
    bool m_isShared = false; ///< the render node shows several entities
    uint32_t m_firstSegment = 0;
    size_t m_segmentCount = 0;
    /// A single pick hears of each entity once in each place, or of each of its parts with a name. What was looked at
    /// and isn't in the region counts for itself.
    std::set<std::tuple<const GsNodeInstance*, const GsNode*, int64_t, bool>> m_told;
    ZxArray<ZxGsDrawableLink> m_path{0, 4};
    bool m_valid = false;
    /// Markers of which only some segments were hit so far.
    std::map<std::tuple<const GsInstance*, const GsNode*, int64_t>, Count> m_pending;
};
