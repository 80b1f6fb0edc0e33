/*
 * Searches the inside of single drawables while an outer pick is under way, and recycles the
 * stages that this takes. begin() notes the outer stage and the settings; acquire() then hands out
 * a free stage or builds one that shares the outer stage's camera, region, order and clipping
 * planes. The handle gives its stage back through release() when it is destroyed. end() drops the
 * free stages, since they are tied to the camera and region of that pick. A single mutex guards
 * the pool's state, while the searches themselves run outside it.
 */
#include "worlds/GsSelectionStagePool.h"

#include "common/GsNames.h"
#include "render/device/ADrawContext.h"
#include "render/objects/UString.h"

using namespace VYR::Graphics;

namespace {

const UString* const cameraInput = Intern(L"Camera");
const UString* const worldInput = Intern(L"World");
const UString* const regionInput = Intern(L"Selection Region");
const UString* const selectionInput = Intern(L"Selection Context");
const UString* const hitsInput = Intern(L"Intersection List");
const UString* const agentsInput = Intern(L"List of Agent Strings");

// Eight agents are common to both ways of picking, and the one that picks comes last. A software
// pick with the hidden face filter gets ten names, a hardware pick nine.
std::vector<KString> agentNames(const GsSelectionStagePool::Settings& settings) {
    std::vector<KString> names{
        L"GsLayerFilterAgent",      L"RealizeBoxAgent", L"SelectionFilterAgent", L"RegionCullingAgent",
        L"GsLayerAndClippingAgent", L"EntityAgent",     L"SelectionLODAgent",    L"SwapAgent"};
    if (!settings.hardwarePick && !settings.noHiddenFaceFilter)
        names.push_back(L"GsHiddenFaceFilterAgent");
    names.push_back(settings.hardwarePick ? L"HWPickAgent" : L"SWPickAgent");
    return names;
}

} // namespace

GsSelectionStage::GsSelectionStage(SelectionStage& running) : SelectionStage(running.DrawContext()->VirtualDevice()) {
    AParameterSet &own = *Inputs(), &other = *running.Inputs();
    own[cameraInput]->AsCamera(other[cameraInput]->AsCamera());
    own[regionInput]->AsPointer(other[regionInput]->AsPointer());
    // Selection and hits are the stage's own, so that a search inside a drawable doesn't write
    // into the results of the outer pick.
    own[selectionInput]->AsPointer(&m_selection);
    own[hitsInput]->AsPointer(&hits);
    Ordered(running.Ordered());
    DrawContext()->ClippingPlanes(running.DrawContext()->ClippingPlanes());
    // Lines that are styled here for the first time need the device's line weights.
    DrawContext()->AddVoidAttachment(GsName::PaneContext,
                                     running.DrawContext()->PointerAttachment<void>(GsName::PaneContext));
}

void GsSelectionStage::search(IWorld* world, const SelectionContext& pick, bool hasSeveral, bool hasManyMarkers) {
    missed = false;
    // The copy must come first: the lines below override some of its fields, and the others stay
    // as the pick has them.
    m_selection = pick;
    m_selection.Test = 1;
    m_selection.Data = this;
    // At most one of the two callbacks is set. Kind 1 with one entity stops at a miss, other kinds
    // with one entity stop at a hit unless the order counts. With several entities both are null,
    // as one result doesn't settle the others.
    m_selection.OnHit = hasSeveral || pick.Kind == 1 || Ordered() ? nullptr : stopAtHit;
    m_selection.OnMiss = !hasSeveral && pick.Kind == 1 ? stopAtMiss : nullptr;
    // The nearest part must be looked for, otherwise one of each item will do.
    m_selection.Mode = pick.Kind != 1 && Ordered() ? 16 : 1;
    m_selection.TopOfItems = m_selection.Mode == 16;
    m_selection.TopOfMeshes = m_selection.TopOfItems && !hasSeveral && !hasManyMarkers;
    (*Inputs())[worldInput]->AsWorld(world);
    // The world is set for this run alone, so that a stage waiting in the pool doesn't refer to a
    // drawable's world.
    Run(0, nullptr);
    (*Inputs())[worldInput]->AsWorld(nullptr);
}

// One miss voids the hits found so far, which is why they are cleared here. The assignment also
// yields the true that is returned.
bool GsSelectionStage::stopAtMiss(SelectionCBData& data) {
    auto* stage = static_cast<GsSelectionStage*>(data.Data);
    stage->hits.Clear();
    return stage->missed = true;
}
bool GsSelectionStage::stopAtHit(SelectionCBData&) { return true; }

GsSelectionStagePool& GsSelectionStagePool::instance() {
    static GsSelectionStagePool pool;
    return pool;
}

void GsSelectionStagePool::begin(SelectionStage& running, const Settings& settings) {
    const std::lock_guard lock(m_mutex);
    m_running = &running;
    m_settings = settings;
}

void GsSelectionStagePool::end() {
    const std::lock_guard lock(m_mutex);
    m_running = nullptr;
    m_free.clear();
}

GsPooledSelectionStage GsSelectionStagePool::acquire() {
    const std::lock_guard lock(m_mutex);
    if (!m_running)
        return GsPooledSelectionStage(nullptr);
    if (!m_free.empty()) {
        AutoPtr<GsSelectionStage> stage = std::move(m_free.back());
        m_free.pop_back();
        return GsPooledSelectionStage(std::move(stage));
    }
    // Built under the lock, because the constructor reads the outer stage and end() mustn't close
    // the pool meanwhile.
    const AutoPtr<GsSelectionStage> stage = new GsSelectionStage(*m_running);
    (*stage->Inputs())[agentsInput]->AsStringList(agentNames(m_settings));
    return GsPooledSelectionStage(stage);
}

// The hits are cleared before the stage can be taken again, so each search starts with an empty
// list. After end() the stage isn't kept.
void GsSelectionStagePool::release(AutoPtr<GsSelectionStage> stage) {
    stage->hits.Clear();
    const std::lock_guard lock(m_mutex);
    if (m_running)
        m_free.push_back(std::move(stage));
}
