/*
 * Keeps values by name and hands them to the agents of a pipeline before each walk. Setting a
 * parameter only stores it; the next Render after a new chain or a new name looks up the matching
 * agent inputs, and later ones copy through the pointers found. mResolved tells whether these
 * still fit, so whatever changes the agents or adds a setting must clear it.
 */
#include "render/traversal/ScriptPipeRenderer.h"

#include "render/device/ADrawContext.h"
#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

ScriptPipeRenderer::ScriptPipeRenderer() : mState(new TraversalState) {}
// The copy builds agents of its own from the text and copies the values, but leaves AgentInputs
// empty, as those pointers lead into the other's agents. Its first Render fills them.
ScriptPipeRenderer::ScriptPipeRenderer(const ScriptPipeRenderer& other)
    : ARefCounted(other), IClone(other), mState(new TraversalState) {
    AgentChain(other.mChain);
    for (const Setting& setting : other.mSettings)
        mSettings.push_back({new AParameter(*setting.Value), {}});
}
ScriptPipeRenderer::~ScriptPipeRenderer() = default;
ScriptPipeRenderer* ScriptPipeRenderer::Clone() { return new ScriptPipeRenderer(*this); }

void ScriptPipeRenderer::AgentChain(const KString& names) {
    if (names == mChain)
        return;
    mChain = names;
    mPipeline.Agents() = ListOfAgents::FromText(names);
    mResolved = false;
}

void ScriptPipeRenderer::RenderParameter(const UString* name, const AParameter& value) {
    for (Setting& setting : mSettings)
        if (setting.Value->Name() == name) {
            // The same type is written into the kept object; another type needs a new one. The
            // name stays either way, so the inputs already found remain right and mResolved isn't
            // cleared.
            if (setting.Value->Type() == value.Type()) {
                setting.Value->CopyValue(value);
            } else {
                setting.Value = new AParameter(value);
                setting.Value->Name(name);
            }
            return;
        }
    AutoPtr<AParameter> kept = new AParameter(name, value.Type());
    kept->CopyValue(value);
    mSettings.push_back({kept, {}});
    mResolved = false;
}

AParameter* ScriptPipeRenderer::RenderParameter(const UString* name) {
    for (const Setting& setting : mSettings)
        if (setting.Value->Name() == name)
            return setting.Value.Get();
    for (int i = 0; i < mPipeline.Agents().Count(); ++i)
        if (const AAgent* agent = mPipeline.Agents()[i]; agent && agent->Inputs())
            if (AParameter* input = (*agent->Inputs())[name])
                return input;
    return nullptr;
}

// The pointers found are bare and belong to the agents, so they hold only until the chain is
// replaced. A name that no agent has leaves an empty list, and its value waits for a later chain.
void ScriptPipeRenderer::ResolveTargets() {
    for (Setting& setting : mSettings) {
        setting.AgentInputs.clear();
        for (int i = 0; i < mPipeline.Agents().Count(); ++i)
            if (const AAgent* agent = mPipeline.Agents()[i]; agent && agent->Inputs())
                if (AParameter* input = (*agent->Inputs())[setting.Value->Name()])
                    setting.AgentInputs.push_back(input);
    }
    mResolved = true;
}

void ScriptPipeRenderer::Render(ADrawContext& context, IWorld* world, IRenderCamera* camera) {
    if (mPipeline.Agents().Count() == 0)
        return;
    if (!mResolved)
        ResolveTargets();
    for (const Setting& setting : mSettings)
        for (AParameter* input : setting.AgentInputs)
            input->CopyValue(*setting.Value);
    mPipeline.Run(context, world, camera, *mState);
}

} // namespace VYR::Graphics
