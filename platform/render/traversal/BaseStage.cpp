/*
 * Runs one pipeline pass over a world, driven by settings that are looked up by name. The
 * constructor registers the settings that Run later reads. Run first brings the agent chain up to
 * date, then binds and clears the requested targets, walks the world with a fresh traversal state
 * and puts the previous targets back.
 */
#include "render/traversal/BaseStage.h"

#include "render/device/ADrawContext.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/AVirtualDevice.h"

namespace VYR::Graphics {

// The names are wanted here only.
static const UString* const theCamera = Intern(L"Camera");
static const UString* const theWorld = Intern(L"World");
static const UString* const theAgents = Intern(L"List of Agent Strings");
static const UString* const theTarget = Intern(L"Target");
static const UString* const theDepthStencil = Intern(L"DepthStencil");
static const UString* const theClearColor = Intern(L"Clear Color Buffer");
static const UString* const theClearDepth = Intern(L"Clear Depth Buffer");

BaseStage::BaseStage(AVirtualDevice* device) : mInputs(new AParameterSet), mContext(new ADrawContext(device)) {
    const std::pair<const UString*, int> settings[] = {
        {theCamera, kCamera},     {theWorld, kWorld},   {theClearColor, kBool},    {theClearDepth, kBool},
        {theAgents, kStringList}, {theTarget, kTarget}, {theDepthStencil, kTarget}};
    // Run uses its settings without a null check, so a name it reads must be in this table. Both
    // clear switches start as true.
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
    // An unchanged list keeps the existing agents. That includes an empty list on the first run,
    // which leaves the pipeline as it was constructed.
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
    // One target is enough to bind. With neither, the pass draws into what the device has bound
    // already, and nothing is cleared.
    const bool bound = color || depth;
    if (bound) {
        device->SetTargets(1, color, depth);
        device->TargetsBound();
    }
    const std::uint32_t clear = (Setting(theClearColor)->AsBool() && color ? std::uint32_t(kClearColor) : 0u) |
                                (Setting(theClearDepth)->AsBool() ? std::uint32_t(kClearDepth | kClearStencil) : 0u);
    if (clear && bound)
        device->Clear(clear, float4(0, 0, 0, 0), 1, 0);
    // The context outlives the run, so an abort left from an earlier one would otherwise still
    // stand.
    mContext->Abort(false);
    AutoPtr<TraversalState> state = new TraversalState;
    mPipeline.Run(*mContext, world, Setting(theCamera)->AsCamera(), *state);
    if (bound) {
        device->SetTargets(1, oldColor.Get(), oldDepth.Get());
        device->TargetsBound();
    }
    return 1;
}

} // namespace VYR::Graphics
