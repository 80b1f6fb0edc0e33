#include "frame/agents/ImposterSwapAgent.h"

#include "render/objects/ObjModel.h"
#include "render/traversal/AAgent.h"

using namespace VYR::Graphics;

namespace VYR::Tessaro {

/// Shares the ports of the agent that does the work, so that values reach that one.
class ImposterSwapAgent final : public AAgent {
public:
    static const UString* StaticClassName() {
        static const UString* const name = Intern(L"ImposterSwapAgent");
        return name;
    }
    explicit ImposterSwapAgent(AAgent* wrapped) : m_wrapped(wrapped) { UpdatePorts(); }
    ~ImposterSwapAgent() override { m_wrapped->Delete(); }

    void* GetInterface(const UString* id) override {
        return id == StaticClassName() ? this : m_wrapped->GetInterface(id);
    }
    const UString* ClassName() const override { return StaticClassName(); }
    ImposterSwapAgent* Clone() override { return new ImposterSwapAgent(m_wrapped->Clone()); }

    bool BeginPass(ADrawContext& context, IWorld* world, bool flag) override {
        return m_wrapped->BeginPass(context, world, flag);
    }
    int ProcessItems(ADrawContext& context, TraversalState& state, void* data) override {
        return m_wrapped->ProcessItems(context, state, data);
    }
    bool WantsBox(ADrawContext& context, const SBox3& box, void* data) override {
        return m_wrapped->WantsBox(context, box, data);
    }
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

    AAgent* const m_wrapped;
};

} // namespace VYR::Tessaro

using VYR::Tessaro::ImposterSwapAgent;

void createImposterSwapAgent() {
    static const UString* const swap = Intern(L"SwapAgent");
    ClassFactory& factory = ObjModel::Factory();
    if (factory.Find(ImposterSwapAgent::StaticClassName()))
        return;
    if (auto* wrapped = factory.Create<AAgent>(swap))
        factory.AddObject(ImposterSwapAgent::StaticClassName(), static_cast<IClone*>(new ImposterSwapAgent(wrapped)));
}

void removeImposterSwapAgent() { ObjModel::Factory().RemoveObject(ImposterSwapAgent::StaticClassName()); }
