/*
 * Runs picking agents over a world and collects what a region hits in a list that the caller
 * supplies. Run reads its inputs, sets up camera, region and search helpers, then walks the
 * pipeline with a Pick through which the agents reach the selection and the list. If order is
 * wanted, the hits are sorted afterwards. The helpers live on Run's stack and are lent to the
 * shared selection context, so they have to be taken back before it returns.
 */
#include "render/traversal/SelectionStage.h"

#include <algorithm>
#include <optional>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/meshes/SeenFaces.h"
#include "render/meshes/SeenPlanes.h"
#include "render/scene/ARegion.h"
#include "render/traversal/HitOrder.h"
#include "render/traversal/Pick.h"

namespace VYR::Graphics {

static const UString* const theCamera = Intern(L"Camera");
static const UString* const theWorld = Intern(L"World");
static const UString* const theRegion = Intern(L"Selection Region");
static const UString* const theSelection = Intern(L"Selection Context");
static const UString* const theHits = Intern(L"Intersection List");

SelectionStage::SelectionStage(AVirtualDevice* device, bool enabled) : BaseStage(device) {
    for (const UString* name : {theRegion, theSelection, theHits})
        Inputs()->Add(new AParameter(name, kPointer));
    Initialize(enabled);
}
SelectionStage::~SelectionStage() = default;
void SelectionStage::Initialize(bool enabled) { mEnabled = enabled; }
IIntersection* SelectionStage::DefaultCreator(ARenderNode* node) { return new GFXItemIntersection(node); }

// The inputs hold untyped pointers, so each must have been set with exactly the type it is cast to
// here. A missing one ends the run before anything is touched.
bool SelectionStage::InterpretParameters() {
    mRegion = static_cast<ARegion*>(Setting(theRegion)->AsPointer());
    mSelection = static_cast<SelectionContext*>(Setting(theSelection)->AsPointer());
    mHits = static_cast<IIntersectionList*>(Setting(theHits)->AsPointer());
    if (!mCreator)
        mCreator = DefaultCreator;
    return mRegion && mSelection && mHits;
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
    // Planes that the caller has already set are kept and used as they are; mAreas then isn't
    // added to them.
    if (mOrdered && !mSelection->Planes)
        mSelection->Planes = &planes.emplace(context);
    if (planes)
        for (const auto& areas : mAreas)
            planes->AddAreas(areas);
    std::optional<SeenFaces> faces;
    const float3 across = mRegion->Corner(1) - mRegion->Corner(0);
    constexpr float kFewPixels = 32;
    // Faces are kept only beside planes made here, and only for small regions. Corners (10, 10)
    // and (42, 30) are 32 and 20 apart and qualify; with 43 in place of 42 they don't.
    if (planes && mSelection->Kind != 1 && mRegion->Flags() == 0x1 &&
        std::max(std::abs(across.x), std::abs(across.y)) <= kFewPixels)
        mSelection->Faces =
            &faces.emplace(double2(2 / mRegion->WindowWidth(), 2 / mRegion->WindowHeight()), planes->Lift());
    // Hits may be in the list already, so Seen starts with one entry for each of them to keep its
    // indices in step.
    Pick pick{*mSelection, *mHits, std::vector<double3>(static_cast<std::size_t>(mHits->Count()))};
    SelectionRecord record;
    AutoPtr<TraversalState> state = new TraversalState;
    state->SelectionState(&record);
    mPipeline.AgentData(&pick);
    mPipeline.Run(context, world, nullptr, *state);
    // The pick is a local, so the pipeline mustn't keep its address after the walk.
    mPipeline.AgentData(nullptr);
    context.Region(nullptr);

    const int count = mHits->Count();
    if (mOrdered && count > 1) {
        // Sorting needs one entry a hit; hits that got none are given (0, 0, 1).
        pick.Seen.resize(static_cast<std::size_t>(count), {0, 0, 1});
        HitOrder(*mRegion, *mSelection, mLayerOf).Sort(*mHits, pick.Seen);
    }
    // Only now, as HitOrder is given the same selection context. Planes of the caller are left in
    // place.
    if (planes)
        mSelection->Planes = nullptr;
    if (faces)
        mSelection->Faces = nullptr;
    // Hits that were in the list before the run count too.
    return count > 0 ? 1 : 0;
}

} // namespace VYR::Graphics
