/*
 * Answers whether a point is seen by drawing one symbol there against a copy of the depth that the
 * main pane kept. The symbol goes into a small world of its own, a stage draws that world with the
 * view's camera into temporary targets, and the node's occlusion flag then carries the answer.
 * Whatever prevents the test, from a missing pane to a failed copy, gives true.
 */
#include "frame/isPointVisible.h"

#include "common/GsGlobals.h"
#include "frame/GsDrawView.h"
#include "frame/panes/GsGraphicsPane.h"
#include "frame/panes/GsPaneSet.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/AVirtualDevice.h"
#include "render/effects/StockEffects.h"
#include "render/scene/PersistentObjectManager.h"
#include "render/scene/SymbolNode.h"
#include "render/traversal/BaseStage.h"

using namespace VYR::Graphics;
using VYR::Objects::Intern;

namespace {

/// Targets like those of the main pane, with a copy of its depth.
class CopiedTargets {
public:
    CopiedTargets(VYR::Devices::AVirtualDevice& device, ATarget& color, ATarget& depth)
        : m_color(VYR::Tessaro::acquireLike(device, color)), m_depth(VYR::Tessaro::acquireLike(device, depth)),
          m_isCopied(m_color && m_depth && device.CopyTarget(&depth, m_depth.Get())) {}
    ~CopiedTargets() {
        // Runs even when the copy failed, so a single acquired target still goes back to the
        // cache.
        for (const AutoPtr<ATarget>& target : {m_color, m_depth})
            if (target)
                target->ReleaseToCache();
    }
    // A second owner would release the same targets twice.
    CopiedTargets(const CopiedTargets&) = delete;
    explicit operator bool() const { return m_isCopied; }
    ATarget* color() const { return m_color.Get(); }
    ATarget* depth() const { return m_depth.Get(); }

private:
    const AutoPtr<ATarget> m_color, m_depth;
    const bool m_isCopied;
};

} // namespace

bool isPointVisible(GsDrawView& view, const ZxGePoint3d& point, double size) {
    VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
    const GsGraphicsPane* pane = view.panes() ? view.panes()->pane(GsPaneSet::kMain) : nullptr;
    ATarget* const color = pane ? pane->KeptColor() : nullptr;
    ATarget* const depth = pane ? pane->KeptDepth() : nullptr;
    // Everything that can fail before the frame is checked ahead of BeginFrame, so these early
    // returns need no EndFrame.
    if (!device || !color || !depth || !device->CanBeginFrame())
        return true;
    const AutoPtr<SymbolSetEffect> effect = new SymbolSetEffect(device);
    const AutoPtr<VYR::Devices::EffectInstance> instance = effect->CreateInstance();
    auto* look = dynamic_cast<SymbolSetEffectInstance*>(instance.Get());
    if (!look)
        return true;
    look->Scale(float(size));
    const AutoPtr<ASymbol> symbol = new ASymbol({float(point.x), float(point.y), float(point.z)}, {0, 1, 0, 1});
    const AutoPtr<SymbolNode> node = new SymbolNode(symbol.Get(), look);
    PersistentObjectManager manager(device);
    manager.AddToWorld(node.Get());

    device->BeginFrame();
    // The targets live through both branches and are released before EndFrame; the stage, declared
    // inside, goes before them.
    if (const CopiedTargets targets(*device, *color, *depth); targets) {
        const AutoPtr<BaseStage> stage = new BaseStage(device);
        const auto input = [&](const wchar_t* name) -> VYR::Devices::AParameter& {
            // The entry found is dereferenced unchecked, so each name must be an input of the
            // stage.
            return *(*stage->Inputs())[Intern(name)];
        };
        input(L"Camera").AsCamera(view.camera().renderCamera());
        input(L"World").AsWorld(manager.World());
        input(L"Clear Color Buffer").AsBool(false);
        // Clearing would wipe the copied depth, and nothing would be left to hide the symbol.
        input(L"Clear Depth Buffer").AsBool(false);
        input(L"List of Agent Strings")
            .AsStringList({L"DrawFilterAgent", L"RealizeBoxAgent", L"SymbolOcclusionAgent", L"SwapAgent",
                           L"TextureAgent", L"DrawAgent"});
        // Drawing into the copies leaves the pane's kept picture and depth as they were for later
        // use.
        input(L"Target").AsTarget(targets.color());
        input(L"DepthStencil").AsTarget(targets.depth());
        stage->Run(0, nullptr);
    } else {
        // Without targets nothing was drawn, so the flag is set by hand to keep the answer at
        // true.
        node->OcclusionFlag(true);
    }
    device->EndFrame();
    return node->OcclusionFlag();
}
