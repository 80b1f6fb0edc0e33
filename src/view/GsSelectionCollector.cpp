/*
 * Handles a hit in two steps: resolveHitNode() finds the instance, node, model and path behind a
 * render node and leaves them in the members, then reportHit() joins them with the intersection
 * into what the host gets. Where shapes of several entities are merged, chooseEntity() narrows the
 * result to one of them and isAskedFor() compares it with the requested path. The members outlive
 * the call, so reportHit() speaks of whatever was resolved last. m_told and m_pending last across
 * hits and hold back repeats and entities that are still incomplete.
 */
#include "view/GsSelectionCollector.h"

#include "drawables/attributes/findOuterMarker.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsTristrip.h"
#include "frame/GsLayerFilter.h"
#include "host/GsSelectionHit.h"
#include "host/ZxQorSelectionRequest.h"
#include "model/GsModel.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/SelectionContext.h"
#include "scene/GsGeometry.h"
#include "scene/GsInstance.h"
#include "scene/GsInstancePool.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsNodeRegistry.h"
#include "view/GsSelectionData.h"
#include "view/GsView.h"
#include "worlds/GsDrawableRenderNode.h"

using namespace VYR::Devices;
using VYR::Graphics::ARenderNode;

// An early return leaves m_valid false, but m_instance, m_node, m_model and m_segmentCount aren't
// reset and may still describe an earlier node. They may be read only after isValid() has answered
// true, and m_segmentCount only while m_isShared is set.
void GsSelectionCollector::resolveHitNode(ARenderNode* renderNode, uint32_t index) {
    m_renderNode = renderNode;
    m_valid = false;
    m_leaf = nullptr;
    m_geometry = nullptr;
    m_shapes = nullptr;
    m_isShared = false;
    m_firstSegment = 0;
    m_path.clear();
    if (!renderNode || isOnFilteredLayer(renderNode))
        return;
    if (const GsInstancePool* pool = GsInstancePool::of(renderNode)) {
        m_isShared = true;
        const GsInstancePool::Entry* entry = pool->findEntry(index);
        if (!entry)
            return;
        m_firstSegment = entry->firstSegment;
        m_segmentCount = entry->segmentCount;
    }
    if (auto* group = VYR::Objects::InterfaceOf<GsDrawableRenderNode>(renderNode)) {
        if (!hasPickableChild(group))
            return; // nothing of it is shown
        // m_leaf and m_geometry stay null in this branch. Unless the intersection carries an id,
        // reportHit() therefore reports the entity as a whole, without a marker.
        const GsInstance* leaf = GsInstance::instanceOfRenderNode(group, index);
        m_instance = leaf ? leaf->resolvedOwner() : group->owner();
        if (!leaf && m_instance)
            leaf = m_instance->firstLeaf();
        if (leaf && leaf->producer && leaf->producer->drawableType() == GsDrawableType::MergedShapes)
            m_shapes = static_cast<const GsMergedShapes*>(leaf->producer);
    } else {
        m_leaf = GsInstance::instanceOfRenderNode(renderNode, index);
        // Outside a single pick, a leaf counts only if it has sub-entity highlighting; m_valid is
        // still false here, so the others go unreported.
        if (!m_leaf || (!m_leaf->has(GsInstance::kSubEntityHighlight) && !m_request.singleHit) ||
            m_leaf->nodeMode() != GsInstance::kGeometryNode)
            return;
        m_instance = m_leaf->resolvedOwner();
        GsInstanceProducer* producer = m_leaf->producer;
        if (!producer || !producer->isKindOf(GsDrawableType::Geometry))
            return;
        m_geometry = static_cast<GsGeometry*>(producer);
        if (producer->drawableType() == GsDrawableType::MergedShapes)
            m_shapes = static_cast<const GsMergedShapes*>(producer);
    }
    m_node = m_instance ? m_instance->node() : nullptr;
    if (!m_node || !m_node->isKindOf(GsDrawableType::StdGenericNode))
        return;
    m_model = toGsModel(m_instance->model());
    buildDrawableLinkPath(*m_instance, m_path);
    m_valid = true;
    if (m_shapes)
        chooseEntity(*m_shapes, index - m_firstSegment);
    // chooseEntity() may have cleared m_valid or set m_isShared, so the requested path is checked
    // after it.
    if (m_isShared && m_valid)
        m_valid = isAskedFor();
}

/// One entity of merged lines.
void GsSelectionCollector::chooseEntity(const GsMergedShapes& merged, uint32_t segment) {
    m_isShared = true;
    const GsMergedShapes::Part* part = merged.partAt(int32_t(segment));
    m_valid = part && part->entity;
    if (!m_valid)
        return;
    m_node = part->entity;
    // Both offsets add up: if the pool entry starts at segment 40 and index 47 is hit, segment 7
    // is looked up. If the part found starts at 5, m_firstSegment becomes 45 and markerOf(47)
    // later asks the part's shape for segment 2.
    m_firstSegment += uint32_t(part->firstSegment);
    m_segmentCount = size_t(part->segmentCount);
    if (m_geometry)
        m_geometry = part->shape.get();
    // The last link named the merged drawable and now names the entity, so the path must have been
    // built before.
    m_path[m_path.length() - 1] = {m_node->objectId(), m_node->drawable(), m_node};
}

/// Who picks in one entity that shares its render node meets the others as well.
bool GsSelectionCollector::isAskedFor() const {
    if (!m_request.path || m_request.path->isEmpty())
        return true;
    // A last link without a node lets the entity through. Otherwise that node must be the entity
    // itself or belong to one of the instances around it.
    const GsNode* last = findNodeForLink(m_model, (*m_request.path)[m_request.path->length() - 1]);
    const GsNodeInstance* outer = m_instance->parent();
    while (outer && outer->node() != last)
        outer = outer->parent();
    return !last || last == m_node || outer;
}

bool GsSelectionCollector::reportHit(const IIntersection& intersection, GsSelectionData& data, GsSelectionHit& hit) {
    const uint32_t type = intersection.HitType();
    int64_t marker = 0;
    int32_t kind = GsSelectionData::kNoPart;
    int32_t subKind = 1;
    // A marker found further out takes precedence over the markers of the geometry's own segments.
    const std::optional<int64_t> outerMarker = m_geometry ? findOuterMarker(*m_instance) : std::nullopt;
    const auto markerOf = [&](uint32_t part) {
        return outerMarker ? *outerMarker : m_geometry ? m_geometry->gsMarker(int32_t(part - m_firstSegment)) : 0;
    };
    const bool byId = (type & VYR::Graphics::HitById) != 0;
    if (!byId && !m_geometry) {
        // The entity as a whole.
    } else if (type & VYR::Graphics::Facet) {
        marker = byId ? 0 : markerOf(intersection.FacetIndex());
        const bool isEdge = m_geometry && m_geometry->drawableType() == GsDrawableType::Tristrip &&
                            (m_geometry->drawFlags & GsDrawFlagsAttribute::kFacesAsEdge);
        kind = isEdge ? GsSelectionData::kEdge : GsSelectionData::kFace;
        subKind = isEdge ? 1 : 2;
    } else if (type & VYR::Graphics::Edge) {
        // Lines along the faces of a shell belong to a face.
        const bool isOfFace = m_geometry && m_geometry->drawableType() == GsDrawableType::Tristrip;
        if (isOfFace && static_cast<const GsTristrip&>(*m_geometry).tristripFlags & GsTristrip::kNamedEdges)
            return false;
        marker = byId ? 0 : markerOf(isOfFace ? intersection.FacetIndex() : intersection.Index());
        kind = GsSelectionData::kEdge;
    } else if (type & VYR::Graphics::Vertex) {
        marker = byId ? 0 : markerOf(intersection.Index());
        kind = GsSelectionData::kVertex;
    } else if (byId) {
        // An id of 0 falls back to the selection marker of the geometry, if there is one.
        marker = intersection.HitID() != 0 || !m_geometry ? intersection.HitID() : m_geometry->selectionMarker;
        kind = GsSelectionData::kVertex;
    }

    const bool isMissed = (type & VYR::Graphics::NotHit) != 0;
    if (m_request.singleHit && !m_request.flags[0] && !m_told.emplace(m_instance, m_node, marker, isMissed).second)
        return false;

    double3 place = intersection.Point();
    VYR::Objects::Matrix4<double> matrix;
    if (intersection.HitNode() && intersection.HitNode()->WorldMatrix(matrix))
        place = matrix.TransformPoint(place);
    const ZxGsDCRect& rect = m_view.viewport().rect;
    // The point is relative to the lower left corner of the viewport: device point (130, 70) in a
    // viewport with left 100 and bottom 50 becomes (30, 20).
    hit.point =
        m_view.worldToDeviceMatrix() * ZxGePoint3d(place.x, place.y, place.z) - ZxGeVector3d(rect.left, rect.bottom, 0);
    hit.view = &m_view;
    hit.hitKind = kind;
    hit.subKind = subKind;
    hit.flag = isMissed;

    // The path is filled in only while it is empty, whereas the values below are overwritten by
    // later hits on the same object.
    if (data.path.isEmpty())
        data.path = m_path;
    data.state = -1;
    data.hitMarker = marker;
    data.kind = kind;
    data.hitModel = m_model;

    // A window that must hold everything counts the segments that share a marker.
    const bool wholeOnly = m_request.mode == 0 || m_request.mode == 3;
    if (!wholeOnly || m_request.singleHit || !m_geometry)
        return !intersection.IsCutAway();
    const auto key = std::tuple(m_leaf, m_node, marker);
    if (const auto found = m_pending.find(key); found != m_pending.end()) {
        // With three segments the first hit stores {1, 3}, the second raises the count to 2 and is
        // held back, and the third reaches 3, removes the record and is reported.
        if (++found->second.hits < found->second.total)
            return false;
        m_pending.erase(found);
        return true;
    }
    if (intersection.IsCutAway())
        return false;
    const auto* mesh = dynamic_cast<const SimpleMesh*>(intersection.Geometry());
    if (mesh && mesh->HasItems() && m_geometry->hasSingleMarker())
        return true; // found as a whole
    std::vector<int32_t> segments;
    const bool isPart = m_geometry->segmentsForMarkers({marker}, segments);
    // The total comes from the segments with this marker, else from the shared entity's segment
    // count, else from the mesh's primitives, else it is 1. Below two there is nothing to wait
    // for.
    const size_t total = isPart ? segments.size() : m_isShared ? m_segmentCount : mesh ? mesh->PrimitiveCount() : 1;
    if (total < 2)
        return true;
    m_pending[key] = {1, total};
    return false;
}
