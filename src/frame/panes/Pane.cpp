/*
 * Draws the worlds of a pane's object managers through one fragment and, on request, keeps copies
 * of the colour and depth pictures. Draw copies them back while the pane is valid; otherwise it
 * draws each shown world and then renews the copies. Callbacks from the managers and the device
 * clear the valid flag. The targets for the copies are borrowed from the device's cache and go
 * back there when they no longer fit, when caching stops or when the pane goes.
 */
#include "frame/panes/Pane.h"

#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/Lights.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptInterpreter.h"

#include <algorithm>

namespace VYR::Tessaro {

bool sameKind(const ATarget& a, const ATarget& b) {
    return a.Width() == b.Width() && a.Height() == b.Height() && a.MultisampleType() == b.MultisampleType() &&
           a.Format() == b.Format();
}

AutoPtr<ATarget> acquireLike(AVirtualDevice& device, const ATarget& pattern) {
    return device.Caches()->Targets()->AcquireTarget(pattern.Width(), pattern.Height(), pattern.Format(),
                                                     pattern.MultisampleType());
}

void giveBack(AutoPtr<ATarget>& target) {
    if (target)
        target->ReleaseToCache();
    target = nullptr;
}

namespace {
// A target that is held already is used again. Draw has released one of another size, format or
// sample count before this, so the copy fits. False for a null source, for want of a target and
// for a failed copy.
bool keep(AVirtualDevice& device, ATarget* source, AutoPtr<ATarget>& kept) {
    if (!source)
        return false;
    if (!kept)
        kept = acquireLike(device, *source);
    return kept && device.CopyTarget(source, kept.Get());
}
} // namespace

Pane::Pane(const UString* name, AVirtualDevice* device, IObjectManager* manager) : m_device(device), m_name(name) {
    mFlags = kEnabled;
    if (manager)
        AddObjectManager(manager);
    if (m_device)
        m_device->Events().Add(&deviceChanged, this);
}

// Only the device's callback is taken back here; the managers still hold theirs unless
// RemoveObjectManager was called. In a destructor the call of releaseTargets reaches this class's
// version, so a derived class has to give back its own targets itself.
Pane::~Pane() {
    if (m_device)
        m_device->Events().Remove(&deviceChanged, this);
    releaseTargets();
}

void Pane::managerChanged(ARefCounted* pane) {
    if (Pane* changed = InterfaceOf<Pane>(pane))
        changed->WorldChanged();
}
// The cast is right only because the constructor registers this as a Pane pointer.
void Pane::deviceChanged(void* pane) { static_cast<Pane*>(pane)->Invalidate(); }

void Pane::AddObjectManager(IObjectManager* manager) {
    manager->RegisterChangedCallback(&managerChanged, this);
    m_managers.push_back(manager);
}

void Pane::RemoveObjectManager(IObjectManager* manager) {
    if (std::erase(m_managers, manager))
        manager->UnregisterChangedCallback(&managerChanged, this);
}

void Pane::Fragment(AFragment* fragment) { m_fragment = fragment; }

void Pane::Enable(bool on) {
    Set(kEnabled, on);
    Invalidate();
    if (!on && (CachesColor() || CachesDepth()))
        releaseTargets();
}

// The copies have to go, because a valid pane that holds some would have them copied back by Draw.
void Pane::Skip() {
    releaseTargets();
    Set(kValid, true);
}

void Pane::WorldBox(SBox3& box) const {
    box = SBox3();
    for (const IObjectManager* manager : m_managers)
        if (IWorld* world = manager->World(); world && world->Count() > 0)
            box.IncludeBox(world->WorldBox(0.0, 0x10000000));
}

bool Pane::Shows(const IWorld& world) const { return world.Count() > 0; }

// Also true without any manager, as all_of holds for an empty range.
bool Pane::IsEmpty() const {
    return std::all_of(m_managers.begin(), m_managers.end(), [this](const IObjectManager* manager) {
        const IWorld* world = manager->World();
        return !world || !Shows(*world);
    });
}

void Pane::Draw(ScriptInterpreter& interpreter, PaneContext& context) {
    if (!IsEnabled())
        return;
    const auto outdated = [](const ATarget* kept, const ATarget* wanted) {
        return !kept || !wanted || !sameKind(*kept, *wanted);
    };
    // On the first frame with caching there is no copy yet, which counts as outdated as well. Both
    // copies go even if just one is outdated, so that colour and depth come from the same frame.
    if ((CachesColor() && outdated(m_keptColor.Get(), context.paneColor.Get())) ||
        (CachesDepth() && outdated(m_keptDepth.Get(), context.paneDepth.Get())))
        releaseTargets();
    // The valid flag alone isn't enough: a pane that caches nothing, or was skipped, has no copy
    // to restore and is drawn.
    if (IsValid() && (m_keptColor || m_keptDepth)) {
        if (!restoreTargets(context))
            stopCaching();
        return;
    }
    DrawWorlds(interpreter, context);
    // When a copy can't be made, caching is switched off, so that later frames don't try in vain
    // until someone turns it on again.
    if ((CachesColor() || CachesDepth()) && !keepTargets(context))
        stopCaching();
    Set(kValid, true);
}

void Pane::DrawWorlds(ScriptInterpreter& interpreter, PaneContext& context) {
    for (const IObjectManager* manager : m_managers)
        if (IWorld* world = manager->World(); world && Shows(*world))
            DrawWorld(interpreter, context, world);
}

void Pane::DrawWorld(ScriptInterpreter& interpreter, PaneContext& context, IWorld* world) {
    SetupParameters(interpreter, context, world);
    RenderFragment(interpreter);
    ApplyExtraColor(interpreter, context);
}

// Called anew for each world. What the context lacks is not set, so the fragment keeps its earlier
// value for it.
void Pane::SetupParameters(ScriptInterpreter& interpreter, PaneContext& context, IWorld* world) {
    if (m_fragment) {
        if (context.paneColor) {
            setFragmentParameterTarget(*m_fragment, GsName::final, context.paneColor.Get());
            setFragmentParameterTarget(*m_fragment, GsName::finalDesc, context.paneColor.Get());
        }
        if (context.paneDepth)
            setFragmentParameterTarget(*m_fragment, GsName::depthstencil, context.paneDepth.Get());
        if (context.camera)
            setFragmentParameterCamera(*m_fragment, GsName::camera, context.camera.Get());
        if (world)
            setFragmentParameterWorld(*m_fragment, GsName::world, world);
    }
    if (context.scheme)
        interpreter.DrawContext()->Scheme(context.scheme.Get());
    interpreter.DrawContext()->ExtraColorAndAlpha({0, 0, 0, 1});
}

void Pane::RenderFragment(ScriptInterpreter& interpreter) {
    if (m_fragment)
        interpreter.RenderFragment(m_fragment.Get());
}

void Pane::ApplyExtraColor(ScriptInterpreter& interpreter, PaneContext&) {
    interpreter.DrawContext()->ExtraColorAndAlpha({0, 0, 0, 1});
}

// A picture that isn't cached counts as kept. When colour fails, depth isn't tried any more.
bool Pane::keepTargets(const PaneContext& context) {
    return (!CachesColor() || keep(*m_device, context.paneColor.Get(), m_keptColor)) &&
           (!CachesDepth() || keep(*m_device, context.paneDepth.Get(), m_keptDepth));
}

// Goes by the copies that are held and not by the caching flags.
bool Pane::restoreTargets(const PaneContext& context) {
    return (!m_keptColor || m_device->CopyTarget(m_keptColor.Get(), context.paneColor.Get())) &&
           (!m_keptDepth || m_device->CopyTarget(m_keptDepth.Get(), context.paneDepth.Get()));
}

void Pane::releaseTargets() {
    giveBack(m_keptColor);
    giveBack(m_keptDepth);
}

void Pane::stopCaching() {
    releaseTargets();
    Set(kCachesColor, false);
    Set(kCachesDepth, false);
}

} // namespace VYR::Tessaro
