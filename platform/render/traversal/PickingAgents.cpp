// The picking stage and its agents: filters, culling by region, the nodes' own tests and the exact test of geometry.
#include <algorithm>
#include <map>
#include <optional>
#include <tuple>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/AVirtualDevice.h"
#include "render/fragments/LibraryClasses.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/SeenFaces.h"
#include "render/meshes/SeenPlanes.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARegion.h"
#include "render/scene/GFXItemIntersection.h"
#include "render/scene/GroupNode.h"
#include "render/scene/SpatialCells.h"
#include "render/text/SingleTextNode.h"
#include "render/traversal/ItemDrawer.h"
#include "render/traversal/LibraryAgent.h"
#include "render/traversal/SelectionStage.h"

namespace VYR::Graphics {

GFXItemIntersection::GFXItemIntersection(ARenderNode* hitNode) : IIntersection(hitNode) {}
GFXItemIntersection::GFXItemIntersection(ARenderNode* hitNode, std::uint32_t index, std::uint32_t hitType)
    : IIntersection(hitNode) {
    Index(index);
    HitType(hitType);
}
GFXItemIntersection::GFXItemIntersection(ARenderNode* hitNode, std::int64_t marker, const double3& point)
    : IIntersection(hitNode) {
    HitType(HitById);
    HitID(marker);
    Point(point);
}

namespace {

/// What a pick hands to its agents with each node.
struct Pick {
    SelectionContext& Selection;
    IIntersectionList& Hits;
    /// Where each hit is seen, in the order of the list: x, y and depth.
    std::vector<double3> Seen;

    /// Tells that the node isn't in the region. The answer true ends the walk.
    void Miss(ADrawContext& context, ARenderNode* node) {
        if (!Selection.OnMiss)
            return;
        AutoPtr<IIntersection> record = new GFXItemIntersection(node, 0, NotHit);
        SelectionCBData data(record.Get(), Selection.Data);
        if (Selection.OnMiss(data))
            context.Abort(true);
    }
    /// The inside of a drawable is searched for something that lies outside.
    bool CulledIsMiss() const { return Selection.Kind == 1 && !Selection.OnHit; }

    void Measure(const ADrawContext& context, const TraversalState& state) {
        const int count = Hits.Count();
        if (static_cast<int>(Seen.size()) >= count)
            return;
        Matrix4<double> toClip = context.ExactViewProjection(), node;
        if (state.FullMatrix(node))
            toClip = node * toClip;
        for (int i = static_cast<int>(Seen.size()); i < count; ++i) {
            // A group may report what it found further below: points lie in the space of the hit node.
            const ARenderNode* hitNode = Hits.Item(i)->HitNode();
            const bool below = hitNode && hitNode != state.RenderNode() && hitNode->WorldMatrix(node);
            const double4 place(Hits.Item(i)->Point(), 1);
            const double4 p =
                below ? context.ExactViewProjection().Transform(node.Transform(place)) : toClip.Transform(place);
            Seen.push_back(p.w != 0 ? double3(p.x / p.w, p.y / p.w, p.z / p.w) : double3());
        }
    }
};

class SelectionFilterAgent : public LibraryAgent<SelectionFilterAgent> {
public:
    static constexpr const wchar_t* kName = L"SelectionFilterAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        return state.RenderNode() && (state.RenderNode()->mFlags & NotSelectable) ? Drop : Continue;
    }
};

class RegionCullingAgent : public LibraryAgent<RegionCullingAgent> {
public:
    static constexpr const wchar_t* kName = L"RegionCullingAgent";
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        ARenderNode* node = state.RenderNode();
        ARegion* region = context.Region();
        if (!node || !region || (node->mFlags & NonSpatial) || state.OnScreen())
            return Continue;
        const SBox3 box = state.PlacedBox();
        if (box.IsEmpty() || region->TestBox(box) != 0)
            return Continue;
        if (node->HasChildren())
            if (auto* group = InterfaceOf<BaseGroupNode>(node); group && !group->MayBeCulled())
                return Continue;
        if (auto* pick = static_cast<Pick*>(data); pick && pick->CulledIsMiss()) {
            // What is cut away counts as little as if it weren't there, and only the exact test knows it.
            if (node->HasChildren() || context.ClippingPlanes() || node->ClippingPlanes() ||
                (node->mFlags & HasClippingGraph))
                return Continue;
            pick->Miss(context, node);
        }
        return Drop;
    }
    bool WantsBox(ADrawContext& context, const SBox3& box, void* data) override {
        const auto* pick = static_cast<const Pick*>(data);
        return !context.Region() || (pick && pick->CulledIsMiss()) || context.Region()->TestBox(box) != 0;
    }
};

class EntityAgent : public LibraryAgent<EntityAgent> {
public:
    static constexpr const wchar_t* kName = L"EntityAgent";
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        ARenderNode* node = state.RenderNode();
        auto* pick = static_cast<Pick*>(data);
        if (!node || !pick)
            return Continue;
        const ENodeSelectionResult result = node->SelectTest(context, pick->Selection, state, pick->Hits);
        pick->Measure(context, state);
        if (result == UseLibraryTest)
            return Continue;
        if (result == NothingInside && pick->CulledIsMiss())
            pick->Miss(context, node);
        return Drop;
    }
};

class SelectionLODAgent : public LibraryAgent<SelectionLODAgent> {
public:
    static constexpr const wchar_t* kName = L"SelectionLODAgent";
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        ARenderNode* node = state.RenderNode();
        const bool levels = node && node->HasLODs();
        const auto* text = levels ? InterfaceOf<Text::ATextNode>(node) : nullptr;
        state.Level() = text ? text->PickLevel() : levels ? kNearLevel : kSingleLevel;
        return Continue;
    }
};

/// The exact test, under both names.
template <const wchar_t* Text>
class PickAgent : public LibraryAgent<PickAgent<Text>> {
public:
    static constexpr const wchar_t* kName = Text;
    bool BeginPass(ADrawContext&, IWorld*, bool) override { return false; }
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        auto* pick = static_cast<Pick*>(data);
        if (!pick || state.Items().empty())
            return Continue;
        ItemDrawer place(context);
        place.Begin(state);
        const int others = pick->Hits.Count();
        for (const AutoPtr<IRenderItem>& item : state.Items()) {
            if (!item || !item->RenderGeometry())
                continue;
            // Who clicks on an outline means the faces and edges along it, if these are there.
            if (const auto* edges = EdgeTriangles::Behind(item->RenderGeometry());
                edges && (edges->What() == EdgeTriangles::kGap ||
                          (edges->What() == EdgeTriangles::kOutline && pick->Hits.Count() > others)))
                continue;
            if (context.Abort())
                break;
            place.Place(state, *item);
            context.ActiveItem(item.Get());
            const bool hit = item->RenderGeometry()->SelectTest(context, pick->Selection, state, context.Region(),
                                                                nullptr, nullptr, pick->Hits);
            pick->Measure(context, state);
            if (!hit)
                pick->Miss(context, state.RenderNode());
        }
        context.ActiveItem(nullptr);
        return Continue;
    }
};
constexpr wchar_t kSoftware[] = L"SWPickAgent";
constexpr wchar_t kHardware[] = L"HWPickAgent";

} // namespace

void AddPickingAgents(ClassFactory& factory) {
    SelectionFilterAgent::Register(factory);
    RegionCullingAgent::Register(factory);
    EntityAgent::Register(factory);
    SelectionLODAgent::Register(factory);
    PickAgent<kSoftware>::Register(factory);
    PickAgent<kHardware>::Register(factory);
}

// The names are wanted here only.
static const UString* const theCamera = Intern(L"Camera");
static const UString* const theWorld = Intern(L"World");
static const UString* const theAgents = Intern(L"List of Agent Strings");
static const UString* const theTarget = Intern(L"Target");
static const UString* const theDepthStencil = Intern(L"DepthStencil");
static const UString* const theClearColor = Intern(L"Clear Color Buffer");
static const UString* const theClearDepth = Intern(L"Clear Depth Buffer");
static const UString* const theRegion = Intern(L"Selection Region");
static const UString* const theSelection = Intern(L"Selection Context");
static const UString* const theHits = Intern(L"Intersection List");

BaseStage::BaseStage(AVirtualDevice* device) : mInputs(new AParameterSet), mContext(new ADrawContext(device)) {
    const std::pair<const UString*, int> settings[] = {
        {theCamera, kCamera},     {theWorld, kWorld},   {theClearColor, kBool},    {theClearDepth, kBool},
        {theAgents, kStringList}, {theTarget, kTarget}, {theDepthStencil, kTarget}};
    for (const auto& [name, type] : settings) {
        AutoPtr<AParameter> setting = new AParameter(name, type);
        if (type == kBool)
            setting->AsBool(true);
        mInputs->Add(setting.Get());
    }
}
BaseStage::~BaseStage() = default;

AParameter* BaseStage::Setting(const UString* name) const { return (*mInputs.Get())[name]; }

void BaseStage::PrepareAgents() {
    const std::vector<KString>& names = Setting(theAgents)->AsStringList();
    if (names == mAgentNames)
        return;
    mAgentNames = names;
    mPipeline.Agents().Clear();
    for (const KString& name : names) {
        // An entry may itself be a comma-separated chain.
        ListOfAgents made = ListOfAgents::FromText(name);
        while (made.Count())
            mPipeline.Agents().Append(made.Take(0));
    }
}

int BaseStage::Run(double, void*) {
    PrepareAgents();
    IWorld* world = Setting(theWorld)->AsWorld();
    AVirtualDevice* device = mContext->VirtualDevice();
    if (!world || !device)
        return 0;
    AutoPtr<ATarget> oldColor = device->ColorTarget(), oldDepth = device->DepthTarget();
    ATarget *color = Setting(theTarget)->AsTarget(), *depth = Setting(theDepthStencil)->AsTarget();
    const bool bound = color || depth;
    if (bound) {
        device->SetTargets(1, color, depth);
        device->TargetsBound();
    }
    const std::uint32_t clear = (Setting(theClearColor)->AsBool() && color ? std::uint32_t(kClearColor) : 0u) |
                                (Setting(theClearDepth)->AsBool() ? std::uint32_t(kClearDepth | kClearStencil) : 0u);
    if (clear && bound)
        device->Clear(clear, float4(0, 0, 0, 0), 1, 0);
    mContext->Abort(false);
    AutoPtr<TraversalState> state = new TraversalState;
    mPipeline.Run(*mContext, world, Setting(theCamera)->AsCamera(), *state);
    if (bound) {
        device->SetTargets(1, oldColor.Get(), oldDepth.Get());
        device->TargetsBound();
    }
    return 1;
}

SelectionStage::SelectionStage(AVirtualDevice* device, bool enabled) : BaseStage(device) {
    for (const UString* name : {theRegion, theSelection, theHits})
        Inputs()->Add(new AParameter(name, kPointer));
    Initialize(enabled);
}
SelectionStage::~SelectionStage() = default;
void SelectionStage::Initialize(bool enabled) { mEnabled = enabled; }
IIntersection* SelectionStage::DefaultCreator(ARenderNode* node) { return new GFXItemIntersection(node); }

bool SelectionStage::InterpretParameters() {
    mRegion = static_cast<ARegion*>(Setting(theRegion)->AsPointer());
    mSelection = static_cast<SelectionContext*>(Setting(theSelection)->AsPointer());
    mHits = static_cast<IIntersectionList*>(Setting(theHits)->AsPointer());
    if (!mCreator)
        mCreator = DefaultCreator;
    return mRegion && mSelection && mHits;
}

void SelectionStage::SortHits(const std::vector<double3>& seen) {
    struct Place {
        int Layer;
        double Depth; ///< of all that lies in one plane: that of the nearest
        int Plane;
        bool IsBelow; ///< false: a line on several planes, before all that lie there
        bool IsBody;
        bool IsBeside;
        double Order;
        std::uint32_t Item; ///< of a mesh that holds several
        double3 Seen;       ///< x, y and depth
        AutoPtr<IIntersection> Hit;
    };
    std::vector<Place> places;
    const double2 pixel(2 / std::max(1.0, double(mRegion->WindowWidth())),
                        2 / std::max(1.0, double(mRegion->WindowHeight())));
    const float3 &low = mRegion->Corner(0), &high = mRegion->Corner(1);
    std::map<std::pair<int, int>, double> depths; // by layer and plane
    for (int i = 0; i < mHits->Count(); ++i) {
        IIntersection* hit = mHits->Item(i);
        const ARenderNode* node = hit->HitNode();
        const auto* mesh = dynamic_cast<const SimpleMesh*>(hit->Geometry());
        double3 at = seen[static_cast<std::size_t>(i)];
        // Wide lines are touched beside their middle, and hidden or not where they are touched.
        if (!hit->IsBody()) {
            at.x = std::clamp(at.x, low.x * pixel.x - 1, high.x * pixel.x - 1);
            at.y = std::clamp(at.y, 1 - high.y * pixel.y, 1 - low.y * pixel.y);
        }
        const int plane = hit->Plane() < 0 ? -1 : mSelection->Planes->Behind(hit->Plane());
        if (plane >= 0 && !hit->IsBody() && mSelection->Planes->HasDepth(plane))
            at.z = mSelection->Planes->DepthAt(plane, at.x, at.y); // before bodies, as it is seen
        places.push_back({mLayerOf && node ? mLayerOf(*node) : 0, at.z, plane, plane == hit->Plane(), hit->IsBody(),
                          hit->IsBeside(), node ? ASpatialCell::Order(*node) : 0,
                          mesh && !mesh->Items().empty() ? hit->Index() : 0, at, hit});
        const Place& place = places.back();
        if (place.Plane >= 0)
            if (const auto [known, isNew] = depths.emplace(std::pair(place.Layer, place.Plane), at.z); !isNew)
                known->second = std::min(known->second, at.z);
    }
    for (Place& place : places)
        if (place.Plane >= 0)
            place.Depth = depths[{place.Layer, place.Plane}];
    // In one plane what comes later is drawn over what came before, and all of it over bodies. What is clicked comes
    // before its neighbours.
    std::stable_sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return std::tie(b.Layer, a.Depth, a.Plane, a.IsBelow, a.IsBody, a.IsBeside, b.Order, b.Item) <
               std::tie(a.Layer, b.Depth, b.Plane, b.IsBelow, b.IsBody, b.IsBeside, a.Order, a.Item);
    });
    // Edges lie in the planes of two faces, and come before both, though these reach nearer within the region. So do
    // lines where two areas meet.
    const auto liesOn = [&](const Place& place, const Place& face) {
        if (place.Layer != face.Layer || face.IsBody != place.IsBelow || !face.IsBelow || face.Plane < 0 ||
            !mSelection->Planes->HasDepth(face.Plane))
            return false;
        const float4& slope = mSelection->Planes->Depth(face.Plane);
        const double right = slope.x * mRegion->WindowWidth() / 2, up = -slope.y * mRegion->WindowHeight() / 2;
        const double3 way = place.Seen - face.Seen;
        return std::abs(way.z - right * way.x - up * way.y) < 1e-7 + 1e-4 * (std::abs(right) + std::abs(up));
    };
    for (std::size_t i = 1; i < places.size(); ++i)
        for (std::size_t at = i;
             at > 0 && (places[at].Plane < 0 || !places[at].IsBelow) && liesOn(places[at], places[at - 1]); --at)
            std::swap(places[at], places[at - 1]);
    // Of one surface what is clicked comes before its neighbours, too, though a curved one comes nearer there.
    const auto isSameSurface = [&](const Place& a, const Place& b) {
        return a.IsBody && b.IsBody && a.Hit->HitNode() == b.Hit->HitNode() && a.Hit->Geometry() == b.Hit->Geometry() &&
               PartOf(a.Hit->Geometry(), a.Hit->Index()) == PartOf(b.Hit->Geometry(), b.Hit->Index());
    };
    for (auto from = places.begin(); from != places.end();) {
        const auto clicked = std::find_if(from, places.end(), [](const Place& place) { return !place.IsBeside; });
        if (clicked == places.end())
            break;
        const auto first =
            std::find_if(from, clicked, [&](const Place& place) { return isSameSurface(place, *clicked); });
        std::rotate(first, clicked, clicked + 1);
        from = clicked + 1;
    }
    // What lies on a body or before it, as it is seen there, comes before the body, though that is nearer beside it.
    // What a body hides comes after that. So many are asked at most, the nearest first: where more lie in a few pixels
    // nobody can tell them apart.
    if (const SeenFaces* faces = mSelection->Faces) {
        constexpr std::size_t kMostAsked = 400;
        std::vector<Place> things;
        for (const Place& place : places)
            if (!place.IsBody && !place.IsBeside && things.size() < kMostAsked)
                things.push_back(place);
        for (const Place& thing : things) {
            const SeenFaces::Covering covering = faces->At(thing.Seen);
            const auto place = std::ranges::find(places, thing.Hit, &Place::Hit);
            const auto isBody = [&](const Place& other) { return other.IsBody && other.Layer == thing.Layer; };
            if (covering.Hide()) {
                const auto last =
                    std::find_if(places.rbegin(), std::make_reverse_iterator(place),
                                 [&](const Place& other) { return isBody(other) && covering.Hide(other.Hit.Get()); });
                std::rotate(place, place + 1, std::max(last.base(), place + 1));
            } else {
                const auto body = std::find_if(places.begin(), place, [&](const Place& other) {
                    return isBody(other) && covering.IsBehind(*other.Hit, other.Seen);
                });
                std::rotate(body, place, place + 1);
            }
        }
    }
    mHits->Clear();
    for (const Place& place : places)
        mHits->Add(place.Hit.Get());
}

int SelectionStage::Run(double, void*) {
    if (!mEnabled || !InterpretParameters())
        return 0;
    PrepareAgents();
    IWorld* world = Setting(theWorld)->AsWorld();
    ADrawContext& context = *DrawContext();
    if (auto* camera = dynamic_cast<ARenderCamera*>(Setting(theCamera)->AsCamera()))
        camera->Activate(context);
    context.Abort(false);
    context.WorldMatrix(Matrix4<double>());
    mRegion->Initialize(context);
    context.Region(mRegion);
    mHits->Creator(mCreator);

    // Those that search a drawable for the pick use its planes.
    std::optional<SeenPlanes> planes;
    if (mOrdered && !mSelection->Planes)
        mSelection->Planes = &planes.emplace(context);
    if (planes)
        for (const auto& areas : mAreas)
            planes->AddAreas(areas);
    std::optional<SeenFaces> faces;
    const float3 across = mRegion->Corner(1) - mRegion->Corner(0);
    constexpr float kFewPixels = 32;
    if (planes && mSelection->Kind != 1 && mRegion->Flags() == 0x1 &&
        std::max(std::abs(across.x), std::abs(across.y)) <= kFewPixels)
        mSelection->Faces =
            &faces.emplace(double2(2 / mRegion->WindowWidth(), 2 / mRegion->WindowHeight()), planes->Lift());
    Pick pick{*mSelection, *mHits, std::vector<double3>(static_cast<std::size_t>(mHits->Count()))};
    SelectionRecord record;
    AutoPtr<TraversalState> state = new TraversalState;
    state->SelectionState(&record);
    mPipeline.AgentData(&pick);
    mPipeline.Run(context, world, nullptr, *state);
    mPipeline.AgentData(nullptr);
    context.Region(nullptr);

    const int count = mHits->Count();
    if (mOrdered && count > 1) {
        pick.Seen.resize(static_cast<std::size_t>(count), {0, 0, 1});
        SortHits(pick.Seen);
    }
    if (planes)
        mSelection->Planes = nullptr;
    if (faces)
        mSelection->Faces = nullptr;
    return count > 0 ? 1 : 0;
}

} // namespace VYR::Graphics
