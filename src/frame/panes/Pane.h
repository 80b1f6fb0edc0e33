#pragma once

#include "render/geometry/Curve.h"
#include "render/geometry/SBox.h"
#include "render/objects/AFlags.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/ArrayList.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/IObjectManager.h"

#include <array>
#include <vector>

namespace VYR::Tessaro {
using namespace VYR::Graphics;

/// What travels with a frame through the panes of a view. Draw thread.
class PaneContext {
public:
    virtual ~PaneContext() = default;

    AutoPtr<ATarget> finalTarget; ///< presentable target of the device
    AutoPtr<ATarget> frameDepth;  ///< depth target of the device
    AutoPtr<ATarget> paneColor;   ///< what every pane draws into
    AutoPtr<ATarget> paneDepth;
    AutoPtr<ARenderCamera> camera;
    AutoPtr<GraphicScheme> scheme; ///< may be null
    /// Outlines within the region that the picture is cut to, of the view; null or empty: the whole region.
    const _ArrayList<AutoPtr<Curve<float>>>* boundaries = nullptr;
    /// minX, minY, maxX, maxY in device pixels, both ends included.
    std::array<float, 4> region = {2e30f, 2e30f, -2e30f, -2e30f};
    bool hasTransparency = false;
    bool standsStill = false; ///< what the pane would draw is as in the last frame, but for the picture below
};

/// Draws the worlds of some object managers through one fragment, and may keep a copy of the picture so far for frames
/// in which nothing up to it changed. Made invalid: the first frame draws it. Owned by its pane set; draw thread.
class Pane : public ARefCounted, public AFlags, public NetObjectCountImpl<Pane> {
    VYR_INTERFACE(Pane, ARefCounted, L"Pane")
    /// The managers aren't owned.
    Pane(const UString* name, AVirtualDevice* device, IObjectManager* manager);
    ~Pane() override;
    int CurObjectCount() const override { return InstanceCount(); }
    virtual int InstanceCount() const { return NetObjectCountImpl<Pane>::mNetObjectCount; }

    virtual void Enable(bool on);
    virtual bool IsEnabled() const { return Has(kEnabled); }
    virtual void CacheColor(bool on) { Set(kCachesColor, on); }
    virtual bool CachesColor() const { return Has(kCachesColor); }
    virtual void CacheDepth(bool on) { Set(kCachesDepth, on); }
    virtual bool CachesDepth() const { return Has(kCachesDepth); }
    virtual bool IsValid() const { return Has(kValid); }
    virtual void Invalidate() { Set(kValid, false); }
    /// The content of one of its worlds is another.
    virtual void WorldChanged() { Invalidate(); }
    virtual void WorldBox(SBox3& box) const;
    virtual void Draw(ScriptInterpreter& interpreter, PaneContext& context);
    /// Whether it draws something for that world.
    virtual bool Shows(const IWorld& world) const;
    /// Of no world anything.
    bool IsEmpty() const;
    virtual void SetupParameters(ScriptInterpreter& interpreter, PaneContext& context, IWorld* world);
    virtual void RenderFragment(ScriptInterpreter& interpreter);
    virtual void ApplyExtraColor(ScriptInterpreter& interpreter, PaneContext& context);
    virtual void DrawWorlds(ScriptInterpreter& interpreter, PaneContext& context);

    /// Whether what it draws hides what the panes above it draw.
    virtual bool Hides() const { return false; }
    /// Valid without being drawn, as there is nothing to draw.
    void Skip();

    /// Changes of its world invalidate the pane from now on.
    void AddObjectManager(IObjectManager* manager);
    /// Forgets a manager that still lives; called before the pane goes.
    void RemoveObjectManager(IObjectManager* manager);
    const std::vector<IObjectManager*>& ObjectManagers() const { return m_managers; }
    const UString* Name() const { return m_name; }
    AFragment* Fragment() const { return m_fragment.Get(); }
    void Fragment(AFragment* fragment);
    ATarget* KeptColor() const { return m_keptColor.Get(); }
    ATarget* KeptDepth() const { return m_keptDepth.Get(); }

protected:
    enum Flag : uint32_t { kEnabled = 0x1, kValid = 0x2, kCachesColor = 0x4, kCachesDepth = 0x8 };
    bool Has(Flag flag) const { return (mFlags & flag) != 0; }
    void Set(Flag flag, bool on) { mFlags = on ? mFlags | flag : mFlags & ~flag; }
    void DrawWorld(ScriptInterpreter& interpreter, PaneContext& context, IWorld* world);

    bool keepTargets(const PaneContext& context);
    bool restoreTargets(const PaneContext& context);
    virtual void releaseTargets();
    void stopCaching();

    AVirtualDevice* const m_device;

private:
    static void managerChanged(ARefCounted* pane);
    static void deviceChanged(void* pane);

    const UString* const m_name;
    AutoPtr<AFragment> m_fragment;
    std::vector<IObjectManager*> m_managers;
    AutoPtr<ATarget> m_keptColor, m_keptDepth;
};

/// Whether a target has the size, samples and format of another.
bool sameKind(const ATarget& a, const ATarget& b);
/// A free target of the same kind, or null.
AutoPtr<ATarget> acquireLike(AVirtualDevice& device, const ATarget& pattern);
/// Others may take the target, which becomes null.
void giveBack(AutoPtr<ATarget>& target);

} // namespace VYR::Tessaro
