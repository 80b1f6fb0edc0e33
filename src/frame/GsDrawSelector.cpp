/*
 * Runs picks in a view: a rectangle, polygon or fence becomes a region of the window, and a
 * selection stage runs a list of agents with it over a world. GsDrawView::select is the entry; it
 * answers at once if nothing can be found, cuts the request to the clip region and sets window,
 * planes and drawn world before it calls the selector. Hits reach the caller's deque one by one
 * through pushHit or together in its intersection list, and a finishing result ends the pick.
 * Stage and regions are reused, so whatever belongs to one pick must be reset or taken out again.
 */
#include "frame/GsDrawSelector.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "frame/GsDrawView.h"
#include "frame/GsLayerFilter.h"
#include "frame/GsSelectionRendererData.h"
#include "frame/GsTsSelectionDeque.h"
#include "frame/panes/GsPaneContext.h"
#include "host/ZxQorSelectionRequest.h"
#include "older/KV_Contour_Set.h"
#include "render/device/ADrawContext.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GFXItemIntersection.h"
#include "render/scene/ListOfNodes.h"
#include "render/scene/SpatialCells.h"
#include "worlds/DrawOrderWorld.h"
#include "worlds/GsDrawableRenderNode.h"
#include "worlds/GsSelectionStagePool.h"
#include "worlds/GsSelectionWorld.h"
#include "worlds/GsWorldTypes.h"

using namespace VYR::Graphics;
using VYR::Objects::Intern;

namespace {

// For requests of worldKind 1, whatever their flags. It does without GsLayerAndClippingAgent,
// which the other two lists have.
const std::vector<std::wstring> kFirstPass{L"SelectionFilterAgent", L"RealizeBoxAgent",   L"RegionCullingAgent",
                                           L"EntityAgent",          L"SelectionLODAgent", L"SwapAgent",
                                           L"SWPickAgent"};
const std::vector<std::wstring> kLayers{
    L"SelectionFilterAgent", L"RealizeBoxAgent",   L"RegionCullingAgent", L"GsLayerAndClippingAgent",
    L"EntityAgent",          L"SelectionLODAgent", L"SwapAgent",          L"SWPickAgent"};
// Taken when flags[0] or flags[1] is set. It differs from kLayers only by the hidden face filter,
// which stands before SWPickAgent.
const std::vector<std::wstring> kFull{
    L"SelectionFilterAgent", L"RealizeBoxAgent",   L"RegionCullingAgent", L"GsLayerAndClippingAgent",
    L"EntityAgent",          L"SelectionLODAgent", L"SwapAgent",          L"GsHiddenFaceFilterAgent",
    L"SWPickAgent"};

/// A drawable can be picked by any of its parts that is there for picks and on a visible layer.
bool canBePicked(ARenderNode* node) {
    // On a group this rules out all its parts, as they aren't looked at any more.
    if (node->mFlags & NotSelectable)
        return false;
    if (!node->IsCell() && !InterfaceOf<BaseGroupNode>(node))
        return !isOnFilteredLayer(node);
    // For a group or cell only its parts count, not its own layer. One without parts can't be
    // picked.
    const IteratorPtr parts = node->GetIterator(AllNodes);
    while (ARenderNode* part = parts ? parts->Next() : nullptr)
        if (canBePicked(part))
            return true;
    return false;
}

/// Whether a clip boundary may leave nothing of the node.
bool isClipped(ARenderNode* node) {
    // One clipped part at any depth is enough to send the whole node to the closer look.
    const IteratorPtr parts = node->HasChildren() ? node->GetIterator(AllNodes) : nullptr;
    while (ARenderNode* part = parts ? parts->Next() : nullptr)
        if (isClipped(part))
            return true;
    return (node->mFlags & HasClippingGraph) != 0;
}

/// Calls with the first segment of each entity that the group shows; mostly there is one.
template <typename Function>
void forEachItem(ARenderNode& node, Function function) {
    auto* group = InterfaceOf<GsDrawableRenderNode>(&node);
    // A node without a shared mesh counts as one item that begins at 0. If a shared mesh shows
    // none of its items, there is no call at all.
    if (const VYR::Devices::SimpleMesh* shared = group ? group->sharedMesh() : nullptr) {
        for (const auto& item : shared->Items())
            if (item.box[0] <= item.box[3]) // else it isn't shown
                function(item.first);
        return;
    }
    function(0);
}

/// What a clip region hides can't be picked: the pick's own region ends with it. The clip counts from the viewport's
/// lower edge, picks from the upper one. False: nothing is left.
bool cutToClip(GsSelectionRendererData& data, const KV_Contour_Set_Data& clip, double height) {
    using Data = GsSelectionRendererData;
    const bool isRectangle = data.regionKind == Data::kRectangleInside || data.regionKind == Data::kRectangleTouching;
    const bool isPolygon = data.regionKind == Data::kPolygonInside || data.regionKind == Data::kPolygonTouching;
    // A fence has no area that could be cut, and world points aren't in pixels, so both stay as
    // they are.
    if (data.worldPoints || !(isRectangle || isPolygon))
        return true;
    std::vector<KV_Point_D> corners;
    if (isRectangle) { // its last column and row belong to it
        const auto [left, right] = std::minmax(data.rect[0], data.rect[1]);
        const auto [top, bottom] = std::minmax(data.rect[2], data.rect[3]);
        // With a height of 100, columns 5 to 9 and rows 10 to 19 give x from 5 to 10 and y from 90
        // down to 80: five columns and ten rows. Without the added 1 a click on a single pixel
        // would have no area.
        corners = {{left, height - top, 0},
                   {right + 1, height - top, 0},
                   {right + 1, height - bottom - 1, 0},
                   {left, height - bottom - 1, 0}};
    } else {
        for (const ZxGePoint3d& point : data.points)
            corners.push_back({point.x, height - point.y, 0});
    }
    const auto count = uint32_t(corners.size());
    const KV_Contour_Set region(1, &count, corners.data(), false);
    // If nothing of the region lies outside the clip, the request stays untouched and a rectangle
    // remains a rectangle.
    if (!region->process(KV_CONTOUR_DIFFERENCE, clip).object())
        return true; // all of it is shown
    const KV_Contour_Set shown = region->process(KV_CONTOUR_INTERSECTION, clip);
    // Having nothing in common is the only case that gives false. Just a single loop can become
    // the request's polygon; with several the request stays as it was.
    if (!shown.object() || shown->loop_count() != 1)
        return shown.object() != nullptr;
    data.points.clear();
    // Goes one past the last corner and so repeats the first: four corners give five points.
    // prepareRegion drops the last point of a closed polygon and would otherwise lose a corner.
    for (int i = 0; i <= shown->point_count(); ++i) {
        const KV_Point_D& corner = shown->points()[i % shown->point_count()];
        data.points.emplace_back(corner.x, height - corner.y, 0);
    }
    // The kind has to change along with the points, because prepareRegion reads data.rect for a
    // rectangle in pixels and would miss the cut. Whether things must lie inside or only be
    // touched is kept.
    const bool inside = data.regionKind == Data::kRectangleInside || data.regionKind == Data::kPolygonInside;
    data.regionKind = inside ? Data::kPolygonInside : Data::kPolygonTouching;
    return true;
}

// Serves as OnMiss in each run, and as OnHit where hits are to stay in the intersection list until
// the end.
bool isStopped(SelectionCBData& data) { return static_cast<GsTsSelectionDeque*>(data.Data)->isStopped(); }

bool pushHit(SelectionCBData& data) {
    auto& results = *static_cast<GsTsSelectionDeque*>(data.Data);
    // Once the deque is stopped, further hits are dropped and the answer is the same as that of
    // isStopped.
    if (results.isStopped())
        return true;
    if (data.Hit && data.Hit->HitNode())
        results.push({data.Hit->HitNode(), data.Hit, GsSelectionResult::kHit});
    results.intersections.Clear(); // told already, and there may be millions
    return false;
}

} // namespace

GsDrawSelector::GsDrawSelector(AVirtualDevice* device)
    : m_stage(new SelectionStage(device, true)), m_rectangle(new GsRectangleRegion), m_polygon(new GsPolygonRegion) {
    m_stage->Creator(&SelectionStage::DefaultCreator);
}

ARegion* GsDrawSelector::prepareRegion(const GsSelectionRendererData& data, const ARenderCamera& camera) {
    using Data = GsSelectionRendererData;
    // Picks count from the viewport's corner, of which only a part may be shown. The last column and row belong to the
    // window.
    const float width = m_window[2] - m_window[0] + 1, height = m_window[3] - m_window[1] + 1;
    const bool inside = data.regionKind == Data::kRectangleInside || data.regionKind == Data::kPolygonInside;
    // 1 stands for inside, 2 for a fence, 3 for touching. select may set it to 1 afterwards.
    m_context.Kind = inside ? 1 : data.regionKind == Data::kFence ? 2 : 3;
    if (data.regionKind == Data::kRectangleInside || data.regionKind == Data::kRectangleTouching) {
        m_rectangle->Clear();
        // The region object is reused, so what was prepared for the last pick must not pass for
        // this one's.
        m_rectangle->prepared = false;
        m_rectangle->WindowSize(width, height);
        if (data.worldPoints && data.points.size() >= 2) {
            const ZxGePoint3d &a = data.points[0], &b = data.points[1];
            m_rectangle->Corners({a.x, a.y, a.z}, {b.x, b.y, b.z}, true);
        } else {
            // Its last column and row belong to it.
            const auto [left, right] = std::minmax(data.rect[0], data.rect[1]);
            const auto [top, bottom] = std::minmax(data.rect[2], data.rect[3]);
            // Takes off the hidden part and turns y upwards. With a height of 100 and 20 columns
            // and 30 rows hidden, columns 25 to 29 and rows 40 to 49 become x from 5 to 10 and y
            // from 90 down to 80.
            m_rectangle->Corners({left - m_hidden[0], double(height) - (top - m_hidden[1]), 0},
                                 {right + 1 - m_hidden[0], double(height) - (bottom + 1 - m_hidden[1]), 0});
        }
        return m_rectangle.Get();
    }
    const bool fence = data.regionKind == Data::kFence;
    m_polygon->Clear();
    m_polygon->prepared = false;
    m_polygon->Closed(!fence);
    m_polygon->WindowSize(width, height);
    // A closed one comes with its first point at the end again.
    const size_t count = data.points.size() - (fence || data.points.empty() ? 0 : 1);
    const Matrix4<double> toClip = camera.ViewMatrix() * camera.ProjectionMatrix();
    for (size_t i = 0; i < count; ++i) {
        const ZxGePoint3d& point = data.points[i];
        // World points go from -1 to 1 into pixels: 0.5 in a width of 200 becomes 150. Their y
        // counts upwards already and isn't turned. Points with w of 0 or less are left out, since
        // the division would fail or mirror them.
        if (!data.worldPoints)
            m_polygon->AddPoint({point.x - m_hidden[0], double(height) - (point.y - m_hidden[1]), 0});
        else if (const double4 clip = toClip.Transform({point.x, point.y, point.z, 1}); clip.w > 0)
            m_polygon->AddPoint({(1 + clip.x / clip.w) / 2 * width, (1 + clip.y / clip.w) / 2 * height, 0});
    }
    return m_polygon.Get();
}

bool GsDrawSelector::containsWorld(ARegion& region, ARenderCamera& camera, IWorld& world) {
    ADrawContext& context = *m_stage->DrawContext();
    // The region is initialised from the context, so the camera must be active before. The world
    // matrix is reset because the box tested below is in world coordinates.
    camera.Activate(context);
    context.WorldMatrix(Matrix4<double>());
    region.Initialize(context);
    const SBox3 box = world.WorldBox(0);
    // A world without a bounded box, or with nodes that have no place, can't be judged by its box
    // and counts as not contained.
    return box.IsBounded() && region.TestBox(box) == 2 && AllHavePlaces(world.GetIterator(Traversal).get());
}

// The planes stay in the stage's context until the next call. select looks there to decide whether
// it may take the short way for whole worlds.
void GsDrawSelector::setClippingPlanes(APlaneSetBase* planes) { m_stage->DrawContext()->ClippingPlanes(planes); }

void GsDrawSelector::setDrawnWorld(IWorld* world) {
    // The function holds a plain pointer to the world, which must therefore outlive the picks that
    // use it. GsDrawView::select sets it anew before each pick.
    if (auto* ordered = InterfaceOf<VYR::Tessaro::BaseDrawOrderWorld>(world))
        m_stage->Layers([ordered](const ARenderNode& node) { return ordered->SegmentOf(&node); });
    else
        m_stage->Layers(nullptr);
    // Handed over even when empty, so that the areas of an earlier world don't remain.
    std::vector<std::shared_ptr<FlatAreas>> areas;
    if (world)
        AppendAreas(*world, areas);
    m_stage->Areas(std::move(areas));
}

void GsDrawSelector::select(const ZxQorSelectionRequest& request, const GsSelectionRendererData& data,
                            GsTsSelectionDeque& results, ARenderCamera* camera, IWorld* world, GsDrawDevice* device) {
    // Comes before prepareRegion, which writes the context's Kind.
    m_context.Reset();
    ARegion* region = prepareRegion(data, *camera);
    if (data.subWorld)
        world = data.subWorld.Get();
    const bool firstPass = request.worldKind == 1, wholeObjects = !firstPass && request.singleHit;

    // Where the region holds everything, only what is clipped needs a closer look.
    ListOfNodes whole;
    const AutoPtr<GsSelectionWorld> clipped = new GsSelectionWorld;
    auto* selection = InterfaceOf<GsSelectionWorld>(world);
    // The short way needs a request for whole objects, a world that can list its nodes, no
    // clipping planes and a region around everything. The test of the region comes last, as it is
    // the costly one and changes the stage's context.
    const bool holdsAll = wholeObjects && selection && !m_stage->DrawContext()->ClippingPlanes() &&
                          containsWorld(*region, *camera, *world);
    if (holdsAll) {
        ListOfNodes nodes;
        // Of 1000 nodes with 3 clipped ones, only those 3 go through the stage. The others are
        // taken straight away if they can be picked, and left out if not.
        selection->appendNodes(nodes);
        for (int i = 0; i < nodes.Count(); ++i)
            if (isClipped(nodes[i]))
                clipped->Add(nodes[i]);
            else if (canBePicked(nodes[i]))
                whole.Append(nodes[i]);
        world = clipped.Get();
        m_context.Kind = 1; // what is seen of them lies inside, and counts as a whole like the rest
    }

    m_context.Mode = wholeObjects ? 1 : 16;
    m_context.SubMode = wholeObjects ? 0 : 2;
    m_context.Hardware = false;
    // A single pick wants the nearest first, which is known only at the end.
    const bool ordered = request.singleHit && !data.flags[0] && !holdsAll;
    // With isStopped the hits gather in results.intersections during the run; with pushHit each is
    // passed on and the list emptied.
    m_context.OnHit = ordered ? isStopped : pushHit;
    m_context.OnMiss = isStopped;
    m_context.Data = &results;

    AParameterSet& inputs = *m_stage->Inputs();
    const auto input = [&](const wchar_t* name) -> AParameter& { return *inputs[Intern(name)]; };
    input(L"Camera").AsCamera(camera);
    input(L"World").AsWorld(world);
    input(L"Selection Region").AsPointer(region);
    input(L"Selection Context").AsPointer(&m_context);
    input(L"Intersection List").AsPointer(&results.intersections);
    input(L"List of Agent Strings")
        .AsStringList(firstPass                        ? kFirstPass
                      : data.flags[0] || data.flags[1] ? kFull
                                                       : kLayers);
    m_stage->Ordered(ordered);
    GsSelectionStagePool::instance().begin(*m_stage, {.noHiddenFaceFilter = !data.flags[0] && !data.flags[1]});
    // What is styled here for the first time stays so when it is drawn, and needs the device's line weights.
    GsPaneContext pane;
    pane.device = device;
    m_stage->DrawContext()->AddVoidAttachment(GsName::PaneContext, &pane);
    m_stage->Run(0, nullptr);
    // The pane is a local of this call, so the context must not keep its address.
    m_stage->DrawContext()->RemoveAttachment(GsName::PaneContext);
    GsSelectionStagePool::instance().end();
    // The stage outlives this pick, but the camera comes from the caller's copy and the world may
    // be the local one with the clipped nodes.
    input(L"World").AsWorld(nullptr);
    input(L"Camera").AsCamera(nullptr);
    // Must wait until the run is over: pushHit clears this list at each hit and would take these
    // along.
    for (int i = 0; i < whole.Count(); ++i)
        forEachItem(*whole[i],
                    [&](uint32_t first) { results.intersections.Add(new GFXItemIntersection(whole[i], first, 0)); });
    // Tells the reader whether hits are still waiting in the intersection list or have all been
    // pushed.
    results.push(
        {nullptr, nullptr, ordered || holdsAll ? GsSelectionResult::kFinishedWithList : GsSelectionResult::kFinished});
}

void GsDrawView::select(ZxQorSelectionRequest& request, GsSelectionRendererData& data, GsTsSelectionDeque& results) {
    const uint32_t type = request.worldKind == 1 ? GsWorldType::TransientSelection : GsWorldType::Selection;
    GsObjectManager* manager = m_objectManagers[type].get();
    IWorld* world = manager ? manager->world() : nullptr;
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    const KV_Contour_Set_Data* clip = m_clipRegion.object();
    // cutToClip comes last because it rewrites the request's points. The bounds of the viewport
    // are inclusive, hence the 1: rows 0 to 599 make a height of 600. A finishing result is pushed
    // here too, so that no pick ends without one.
    if (!device || !world || world->Count() == 0 || results.isStopped() ||
        (clip && !cutToClip(data, *clip, m_viewport[3] - m_viewport[1] + 1))) {
        results.push({nullptr, nullptr, GsSelectionResult::kFinished});
        return;
    }
    // A copy, so that the wider scene box set below is not set on the view's own camera.
    GsDrawCamera camera(m_camera);
    SBox3 box = world->WorldBox(0, 0x10000000);
    // The box grows to hold both the drawn scene and what is in the selection world. One without
    // bounds would be of no use, so the camera then keeps its own.
    if (box.IsBounded()) {
        box.IncludeBox(camera.sceneBox());
        camera.setSceneBox(box);
    }
    if (!m_selector)
        m_selector = std::make_unique<GsDrawSelector>(device);
    // These three must precede select, which reads the window and the planes while it prepares the
    // region. The drawn world is the main one, even though the pick runs over a selection world.
    m_selector->setWindow(m_visibleRegion, {float(startOfRegion()[0]), float(startOfRegion()[1])});
    m_selector->setClippingPlanes(m_clippingPlanes.Get());
    m_selector->setDrawnWorld(m_objectManagers[GsWorldType::Main]->world());
    m_selector->select(request, data, results, camera.renderCamera(), world, m_device);
}
