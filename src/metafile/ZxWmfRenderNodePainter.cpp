/*
 * Paints the render nodes of one drawing node into a device context, as the view's camera sees
 * them, scaled to the page. The entry point finds which render nodes, and which line segments of
 * shared ones, belong to the node. A Painting then walks down each to its leaves and passes those
 * that show to the painter for their kind. Drawing orders, covers and intersection edges sit in
 * the WmfOutput that successive calls share. The first call to pass the early checks gathers them
 * in that order before it paints, since covers carry the orders and painting looks at both.
 */
#include "metafile/ZxWmfRenderNodePainter.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "common/Scoped.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsLayerFilter.h"
#include "frame/agents/GsNodeColor.h"
#include "frame/panes/GsPaneContext.h"
#include "frame/panes/GsPaneSet.h"
#include "host/GsWmfPainterBuilder.h"
#include "metafile/ZxWmfNodes.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StyleEngine.h"
#include "render/meshes/PenBorder.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/GroupNode.h"
#include "render/scene/PixelBasedLODStrategy.h"
#include "render/scene/SpatialCells.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"
#include "scene/GsInstance.h"
#include "scene/GsInstancePool.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "worlds/GsObjectManager.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

using namespace VYR::Graphics;
using VYR::Objects::APlaneSetBase;
using VYR::Objects::double4;
using VYR::Objects::float4;

namespace {

/// One run of a painter over render nodes. They see the surroundings of a frame of their view.
class Painting {
public:
    Painting(windows::DeviceContext& device, WmfOutput& output)
        : m_output(output), m_page(device, output.parameters.width, output.parameters.height, output.covers),
          m_context(new ADrawContext(GsGlobals::get().virtualDevice)), m_camera(output.drawView.wholeCamera()) {
        // The context gets the addresses of m_pane and m_picture, not values, so both must be
        // filled in here and the Painting must stay where it is while nodes are visited.
        m_pane.view = &output.drawView;
        m_pane.device = output.drawView.device();
        m_context->AddVoidAttachment(GsName::PaneContext, &m_pane);
        ARenderCamera& camera = *m_camera.renderCamera();
        camera.Activate(*m_context);
        // From -1 to 1 each way to pixels, y down.
        const double width = output.parameters.width, height = output.parameters.height;
        // Points are row vectors, so the shift is in row 3. On a page 200 wide and 100 high, x
        // from -1 to 1 becomes 0 to 200, while y = 1 becomes 0 and y = -1 becomes 100.
        Matrix4<double> toPixels;
        toPixels.m[0][0] = toPixels.m[3][0] = width / 2;
        toPixels.m[1][1] = -height / 2;
        toPixels.m[3][1] = height / 2;
        const Matrix4<double> seen = camera.ViewMatrix() * camera.ProjectionMatrix();
        m_worldToPage = seen * toPixels;
        m_picture = ViewFrustum(seen, {0, 0, float(width), float(height)});
        m_context->AddVoidAttachment(ViewFrustum::PictureKey(), &m_picture);
        m_context->AddVoidAttachment(PenBorder::ForAllKey(), 1); // paper has its own widths
        // Patterns that are measured on the screen look as they do there.
        const int32_t pixels = std::max(m_camera.viewport().pixelWidth, 1);
        VYR::Devices::Sys::StyleEngine()->SetView(camera.HorizontalExtent() / pixels, camera.ViewMatrix());
        if (const GsDrawDevice* device = output.drawView.device()) {
            m_weights = device->lineWeights;
            // This scales the Painting's own copy of the widths; the device keeps those for the
            // screen.
            for (float& width : m_weights.pixelWidths)
                width *= float(output.parameters.lineWeightScale);
        }
        const double widest = std::max<double>(PenWidth::Widest() * output.parameters.lineWeightScale,
                                               std::ranges::max(m_weights.pixelWidths));
        // A line whose middle is just outside the page can still reach into it by half its pen.
        // With a widest pen of 10 pixels the margin is 10 / 2 + 1 = 6, so such nodes aren't
        // dropped.
        m_shown = ViewFrustum(seen, {0, 0, float(width), float(height)}, widest / 2 + 1);
        if (output.drawView.curves().Count() > 0)
            m_page.context().state.clip = outlinesOf(output.drawView, width / pixels);
    }

    // The walk below the node may yield several leaves or none. Each leaf gets its own saved
    // device state, so pen, brush and whatever a painter changes don't leak into the next one. An
    // empty segment list means that all lines are painted.
    void paint(ARenderNode& node, const std::vector<int32_t>& segments) {
        forEachNode(node, nullptr, segments, [&](const WmfNode& painted, ZxWmfCommonNode& painter) {
            m_page.setOrder(painted.lastOrder());
            const windows::SavedState saved(m_page.context());
            m_page.context().state.penWidth = painted.thinPen();
            m_page.context().state.penColor = m_page.context().state.brushColor = painted.colour;
            if (painted.node.Style() && !painter.knowsStyles())
                paintItems(painted, painted.items(), m_page);
            else
                painter.paint(painted, m_page);
            paintHiddenEdges(painted, m_page);
            // Intersection edges are stored under the node they come from and painted right after
            // it. This happens inside the walk, where m_order still holds that node's order, so an
            // edge without an entry of its own takes it over.
            const auto [first, last] = m_output.meetings.equal_range(&painted.node);
            for (auto meeting = first; meeting != last; ++meeting)
                paint(*meeting->second, {});
        });
    }

    /// Of all that the view shows.
    void findCovers() {
        // The walk is the one used for painting, so covers obey the same layers, page limits,
        // planes and colours as what is painted. Without a main world the loop doesn't run, but
        // the covers are finished all the same.
        const GsObjectManager* manager = m_output.drawView.objectManager(GsWorldType::Main);
        VYR::Objects::IWorld* world = manager ? manager->world() : nullptr;
        const IteratorPtr nodes = world ? world->GetIterator(AllNodes) : nullptr;
        const std::vector<int32_t> all;
        std::vector<WmfCovers::Area> flat;
        while (ARenderNode* node = nodes ? nodes->Next() : nullptr)
            forEachNode(*node, nullptr, all, [&](const WmfNode& found, const ZxWmfCommonNode& painter) {
                if (painter.hasFaces())
                    addFaces(found, m_output.covers, flat);
            });
        // Must follow the whole loop: flat areas are collected over all nodes and are given away
        // here.
        m_output.covers.finish(std::move(flat), m_worldToPage);
    }
    void findMeetings() {
        const GsPaneSet* const panes = m_output.drawView.panes();
        const ARenderList* const edges = panes ? panes->intersectionEdges() : nullptr;
        if (!edges)
            return;
        // Both lists count, because what the frame on screen culled may still show on the page;
        // the walk tests each edge against the page itself.
        for (const ListOfNodes* list : {&edges->CulledItems(), &edges->NonCulledItems()})
            for (int i = 0; i < list->Count(); ++i)
                if (auto* edge = dynamic_cast<IntersectionEdgeNode*>((*list)[i]))
                    m_output.meetings.emplace(edge->SourceNode(), edge);
    }

private:
    static constexpr uint32_t kPaper = 0xFFFFFF;

    /// Calls f(node, painter) for all that show below a node.
    template <typename F>
    void forEachNode(ARenderNode& node, const TraversalState::Inherited* above, const std::vector<int32_t>& segments,
                     const F& f) {
        // Returning here leaves out everything below the node, too.
        if ((node.mFlags & NotDrawn) || isOnFilteredLayer(&node))
            return;
        const auto place = m_output.orders.find(&node);
        // A node without an entry keeps the order of its nearest ancestor that has one, or 0 if
        // there is none. The old value comes back on return, so siblings don't inherit from each
        // other.
        const Scoped order(m_order, place != m_output.orders.end() ? place->second : m_order);
        const AutoPtr<TraversalState> outside = new TraversalState, state = new TraversalState;
        state->Begin(&node, *outside, above);
        state->Context(m_context.Get());
        auto* const cell = node.IsCell() ? InterfaceOf<ASpatialCell>(&node) : nullptr;
        // Cells aren't tested by their own box; shownOf picks from their contents by box instead.
        if (!cell) {
            node.RealizeWorldBox(*m_context, *state);
            if (state->IsBeside(m_shown))
                return;
        }
        TraversalState::Inherited inherited;
        // A node that has an iterator is only a way to its children and is never painted itself.
        // The inherited state must be filled before the loop and outlive it, as each child gets
        // its address.
        if (const IteratorPtr children = cell ? shownOf(*cell, *state) : node.GetIterator(AllNodes)) {
            state->ForChildren(inherited);
            while (ARenderNode* child = children->Next())
                forEachNode(*child, &inherited, segments, f);
            return;
        }
        const std::unique_ptr<ZxWmfCommonNode> painter = makeNodePainter(node);
        if (!painter)
            return;
        if (node.HasLODs()) { // small letters have heavier strokes
            VYR::Objects::SBox3 box = node.LODBox();
            if (const Matrix4<double>* parent = state->ParentMatrix())
                box.TransformAndRebox(*parent);
            // Measured in pixels of the page, not of the screen, so a larger page can choose
            // another level.
            state->Level() = PixelBasedLODStrategy().LevelFor(m_picture.PixelSize(box));
        }
        const std::vector<double4> planes = planesOf(node, *state);
        const float4 color = colorOfNode(node, &m_pane);
        m_context->ExtraColorAndAlpha(color);
        // The state, planes and segments are held by reference, so this is good only during the
        // call of f and must not be kept.
        WmfNode found{node, *m_context, *state, m_worldToPage, planes, m_output.parameters, segments};
        const bool isBackground = hasBackgroundColor(node);
        // What has the view's background colour becomes white paper but keeps its opacity; other
        // colours go through onPaper.
        found.colour = isBackground ? withOpacity(kPaper, color.w) : found.onPaper(toGdi(color));
        // Where the page shows other views they aren't hidden, but covered.
        found.facesAreBackground = isBackground && !m_output.drawView.isTransparent();
        found.hasFaces = painter->hasFaces();
        found.order = m_order;
        found.weights = &m_weights;
        f(found, *painter);
    }
    IteratorPtr shownOf(ASpatialCell& cell, const TraversalState& state) const {
        const Matrix4<double>* const parent = state.ParentMatrix();
        return cell.Find([&](const VYR::Objects::SBox3& box) {
            // Boxes in a cell are relative to its parent's matrix, while m_shown is in the world.
            VYR::Objects::SBox3 placed = box;
            if (parent)
                placed.TransformAndRebox(*parent);
            return state.OnScreen() || m_shown.Meets(placed);
        });
    }
    static std::shared_ptr<const windows::DeviceContext::Outlines> outlinesOf(const GsDrawView& view, double scale) {
        auto outlines = std::make_shared<windows::DeviceContext::Outlines>();
        // The shift comes before the scale: with left = 5 and scale = 2, x = 10 lands on 30.
        const auto [left, top] = view.startOfRegion(); // from where they count
        for (int i = 0; i < view.curves().Count(); ++i) {
            VYR::Objects::ListOfPoints3D<float> points;
            outlines->emplace_back();
            if (view.curves()[i]->Tessellate(points))
                for (const auto& p : points)
                    outlines->back().push_back(
                        {int(std::lround((p.x + float(left)) * scale)), int(std::lround((p.y + float(top)) * scale))});
        }
        return outlines;
    }
    static uint32_t toGdi(const float4& color) {
        const auto byte = [](float part) { return uint32_t(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
        // Red goes into the lowest byte, and the top byte holds transparency, not opacity. For
        // example (1, 0.5, 0, 0.5) gives 0x800080FF, and with full opacity 0x000080FF.
        return withOpacity(byte(color.z) << 16 | byte(color.y) << 8 | byte(color.x), color.w);
    }
    // Joins the planes of the parents, the node and the view into one list, so painters needn't
    // know where a plane comes from. The buffer has room for eight planes of one set; a null set
    // adds none.
    std::vector<double4> planesOf(const ARenderNode& node, const TraversalState& state) const {
        std::vector<double4> all;
        const auto add = [&](const APlaneSetBase* set) {
            double4 planes[8];
            const int count = set ? set->ActivePlanes(planes) : 0;
            all.insert(all.end(), planes, planes + count);
        };
        if (const auto* parents = state.ParentPlanes())
            for (const AutoPtr<APlaneSetBase>& planes : *parents)
                add(planes.Get());
        add(node.ClippingPlanes());
        add(m_output.drawView.clippingPlanes());
        return all;
    }

    WmfOutput& m_output;
    Matrix4<double> m_worldToPage;
    ViewFrustum m_picture; ///< the page
    ViewFrustum m_shown;   ///< and as much around it as pens reach
    GsLineWeights m_weights;
    WmfPage m_page;
    const AutoPtr<ADrawContext> m_context;
    GsDrawCamera m_camera;
    GsPaneContext m_pane;
    uint32_t m_order = 0;
};

} // namespace

namespace {

struct Painted {
    ARenderNode* node;
    std::vector<int32_t> segments; ///< ascending; of its lines, when only these are painted
};

/// Lines of several entities are drawn as one; alone, an entity shows its own. Those that share a node follow one
/// another.
std::vector<Painted> nodesOf(GsNode& node, GsViewState& view) {
    // Another node may show this one, and then its leaves are searched. Nothing is returned if the
    // shown node has no instance in this view.
    const GsNode& shown = node.shownBy();
    const GsNodeInstance* instance = shown.findInstance(view);
    std::vector<Painted> all;
    if (!instance)
        return all;
    instance->forEachLeafOfSubtree([&](const GsInstance* leaf) {
        if (!leaf->has(GsInstance::kAttached) || leaf->nodeMode() != GsInstance::kGeometryNode ||
            leaf->has(GsInstance::kOwnedByParent))
            return;
        const auto* merged = leaf->producer && leaf->producer->drawableType() == GsDrawableType::MergedShapes
                                 ? static_cast<const GsMergedShapes*>(leaf->producer)
                                 : nullptr;
        const GsMergedShapes::Part* part = merged ? merged->partOf(node) : nullptr;
        // Leaves of another node count only where a merged shape holds a part for this one.
        if (!part && &shown != &node)
            return;
        ARenderNode* const drawn = leaf->renderNode.Get();
        // Only neighbours are compared, so leaves that share a render node must follow one another
        // to end up in one entry.
        if (all.empty() || all.back().node != drawn)
            all.push_back({drawn, {}});
        const GsInstancePool* pool = GsInstancePool::of(drawn);
        const GsInstancePool::Entry* own = pool ? &pool->entries()[leaf->poolSlot] : nullptr;
        if (!part && !own)
            return;
        std::vector<int32_t>& segments = all.back().segments;
        // Appends one run of consecutive numbers. A part counts from the start of its leaf, and
        // the leaf from its slot in the pool: part start 4, pool start 100 and 3 segments give
        // 104, 105, 106. Nothing is sorted, so the list ascends only if leaves come in that order.
        const size_t before = segments.size();
        segments.resize(before + (part ? size_t(part->segmentCount) : own->segmentCount));
        std::iota(segments.begin() + ptrdiff_t(before), segments.end(),
                  (part ? part->firstSegment : 0) + int32_t(own ? own->firstSegment : 0));
    });
    return all;
}

} // namespace

void ZxWmfRenderNodePainter::paint(HDC context) {
    GsNode* const node = m_node.get();
    if (!node || m_output.host.isGone() || !context)
        return;
    // The flag belongs to the output, not to this painter, so only one of the painters that share
    // it does the gathering.
    const bool isFirst = !std::exchange(m_output.areCoversFound, true);
    // Numbers start at 1, as 0 means unknown. A render node met again keeps its first number and
    // uses up no new one.
    if (isFirst)
        for (const auto& other : m_output.nodes)
            if (other.get())
                for (const Painted& painted : nodesOf(*other.get(), m_output.view))
                    m_output.orders.emplace(painted.node, uint32_t(m_output.orders.size() + 1));
    Painting painting(*context, m_output);
    if (isFirst) {
        painting.findCovers();
        painting.findMeetings();
    }
    for (const Painted& painted : nodesOf(*node, m_output.view))
        painting.paint(*painted.node, painted.segments);
}
