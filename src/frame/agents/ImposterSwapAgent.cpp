/*
 * Wraps the library's agent and appends a one-point item to what that agent leaves for a node. The
 * calls of a pass go through to the wrapped agent; ProcessItems alone adds to its result, with a
 * point made once and then kept with the node's attributes. BeginPass has to come before
 * ProcessItems, since it reads the switch. The class factory gets one instance, and a clone of it
 * wraps its own clone of the inner agent.
 */
#include "frame/agents/ImposterSwapAgent.h"

#include "common/GsNames.h"
#include "frame/agents/makeImposter.h"
#include "render/device/ADrawContext.h"
#include "render/device/IRenderEffect.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/ObjModel.h"
#include "render/scene/AttributeLODList.h"
#include "render/traversal/AAgent.h"

using namespace VYR::Graphics;

namespace VYR::Tessaro {

/// The library's "SwapAgent" with imposters: on request each small thing also gets a point, so that it never vanishes
/// between two pixels. It shares the ports of the agent that does the work, so that values reach that one.
class ImposterSwapAgent final : public AAgent {
public:
    static const UString* StaticClassName() { return GsName::ImposterSwapAgent; }
    // Takes over the wrapped agent, which the destructor deletes.
    explicit ImposterSwapAgent(AAgent* wrapped) : m_wrapped(wrapped) {
        // Has to come first: from here on Inputs() is the wrapped agent's list, and the new port
        // is added to that one.
        UpdatePorts();
        static const UString* const enableImposters = Intern(L"enableImposters");
        // The list belongs to the wrapped agent and may have the port already; then that one is
        // used with the value it has.
        if (!(*Inputs())[enableImposters])
            Inputs()->Add(new AParameter(enableImposters, true, true, false));
        m_enable = (*Inputs())[enableImposters];
    }
    ~ImposterSwapAgent() override { m_wrapped->Delete(); }

    // Other names are answered by the wrapped agent, so who asks for one of its types gets the
    // inner object and not this one.
    void* GetInterface(const UString* id) override {
        return id == StaticClassName() ? this : m_wrapped->GetInterface(id);
    }
    const UString* ClassName() const override { return StaticClassName(); }
    ImposterSwapAgent* Clone() override { return new ImposterSwapAgent(m_wrapped->Clone()); }

    bool BeginPass(ADrawContext& context, IWorld* world, bool flag) override {
        // Read once a pass: a change of the port takes effect at the next BeginPass.
        m_enabled = m_enable->AsBool();
        return m_wrapped->BeginPass(context, world, flag);
    }
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        const AutoPtr<ARenderNode> node = state.RenderNode();
        // For final items, or without a node, the wrapped agent isn't called either.
        if ((state.Flags() & TraversalState::ItemsFinal) || !node)
            return Continue;
        const int verdict = m_wrapped->ProcessItems(context, state, data);
        // The wrapped agent has run by now, as the point is made from its items. Attributes are
        // needed because they keep the point.
        if (m_enabled && verdict == Continue && node->Attributes() && !state.Items().empty() &&
            !(node->mFlags & NoImposter) && state.Count() <= 1)
            addImposter(context, state, *node);
        return verdict;
    }
    bool WantsBox(ADrawContext& context, const SBox3& box, void* data) override {
        return m_wrapped->WantsBox(context, box, data);
    }
    void FinishItems(ADrawContext& context) override { m_wrapped->FinishItems(context); }
    void EndPass(ADrawContext& context, IWorld* world, DrawContextPool& pool) override {
        m_wrapped->EndPass(context, world, pool);
    }
    void EndPass(ADrawContext& context, IWorld* world) override { m_wrapped->EndPass(context, world); }
    TraversalStateArray GetDeferred(ADrawContext& context, DrawContextPool& pool) override {
        return m_wrapped->GetDeferred(context, pool);
    }
    AutoPtr<TraversalState> GetDeferred(ADrawContext& context) override { return m_wrapped->GetDeferred(context); }

private:
    void UpdatePorts() {
        Inputs(m_wrapped->Inputs());
        Outputs(m_wrapped->Outputs());
    }

    static void addImposter(ADrawContext& context, TraversalState& state, ARenderNode& node) {
        constexpr int kImposterLevel = 1;
        if (node.HasLODs())
            return; // its far level is small enough, and the imposter would pass for one
        // Filed under the data's id at level 1, so that later walks find the point again.
        CacheContainer& kept =
            *node.Attributes()->AddCacheContainer(state.DataID(), AttributeLODList::UnstylizedID, kImposterLevel, 0);
        const IRenderItem* source = imposterSource(state.Items());
        if (!source)
            return;
        // A failed attempt leaves the container empty, so the next walk tries again.
        if (kept.Count() == 0)
            if (const AutoPtr<IRenderItem> made = makeImposter(context.VirtualDevice(), *source))
                kept.Add(made.Get(), true);
        const AutoPtr<IRenderItem> imposter = kept.Count() > 0 ? kept.Item(0) : nullptr;
        if (!imposter)
            return;
        if (imposter->EffectInst() != source->EffectInst())
            imposter->EffectInst(source->EffectInst()); // the node was recoloured
        AVertexFormat* required = nullptr;
        // An override effect settles the format alone; the point's own effect is asked only
        // without one, and only when channels are missing.
        if (context.OverrideEffect()) {
            required = context.OverrideEffect()->RequiredVertexFormat();
        } else if (imposter->NeedsMissingChannels()) {
            required = imposter->EffectInst()->RequiredVertexFormat();
            imposter->ValidateMissingChannels(required);
        }
        if (required)
            imposter->RenderGeometry()->RequireVertexFormat(required, true);
        state.Items().push_back(imposter);
    }

    AAgent* const m_wrapped;
    AParameter* m_enable;
    bool m_enabled = false;
};

} // namespace VYR::Tessaro

using VYR::Tessaro::ImposterSwapAgent;

void createImposterSwapAgent() {
    ClassFactory& factory = ObjModel::Factory();
    if (factory.Find(ImposterSwapAgent::StaticClassName()))
        return;
    // Without a "SwapAgent" in the factory nothing is registered, so the library's agents have to
    // be there first.
    if (auto* wrapped = factory.Create<AAgent>(GsName::SwapAgent))
        factory.AddObject(ImposterSwapAgent::StaticClassName(), static_cast<IClone*>(new ImposterSwapAgent(wrapped)));
}

void removeImposterSwapAgent() { ObjModel::Factory().RemoveObject(ImposterSwapAgent::StaticClassName()); }
