/*
 * Builds the panes of one draw view from a table, connects them to the view's object managers, and
 * draws them frame by frame through one pane list. Each frame first brings the statistics overlay
 * up to date, then refreshes styles and fragment wrappers, gives the camera the scene's box, hands
 * change stamps to the panes, fills the shared context and lets the list draw. The pane array has
 * a slot for each id, while the list holds what takes part in drawing; the overlay's pane enters
 * and leaves it as blocks of text appear and vanish. Invalidations, styles and render modes from
 * outside are passed on to the pane concerned.
 */
#include "frame/panes/GsPaneSet.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "common/GsPerfCounters.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawLighting.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "frame/GsLayerFilter.h"
#include "frame/GsVirtualDevice.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/panes/GsContentPanes.h"
#include "frame/panes/GsHighlightPanes.h"
#include "frame/panes/GsLumexPane.h"
#include "frame/panes/GsMainPane.h"
#include "frame/panes/HudNode.h"
#include "frame/panes/PaneList.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/AVirtualDevice.h"
#include "render/effects/Lights.h"
#include "render/fragments/AFragment.h"
#include "render/geometry/XPlaneSet.h"
#include "worlds/GsLayerColorContext.h"
#include "worlds/GsObjectManager.h"
#include "worlds/GsWorldTypes.h"

using namespace VYR::Graphics;

namespace {
/// Which object managers feed which pane, by their world types.
struct PaneWorlds {
    GsPaneSet::PaneId pane;
    // A negative world type means no further manager; the constructor's lookup turns it into null.
    int32_t first, second = -1, third = -1;
};
// The constructor walks this table from top to bottom and adds the panes to the list in the same
// sequence, so moving a row changes the order in the list. A pane id without a row would leave its
// slot null, and several methods use their slots without a check.
constexpr PaneWorlds kPaneWorlds[] = {
    {GsPaneSet::kMain, GsWorldType::Main, GsWorldType::MainOnTop},
    {GsPaneSet::kRayTrace, GsWorldType::Main},
    {GsPaneSet::kSprite, GsWorldType::Sprite},
    {GsPaneSet::kDirect, GsWorldType::Direct},
    {GsPaneSet::kTransient, GsWorldType::HighlightFace, GsWorldType::HighlightEdge},
    {GsPaneSet::kTransientHalo, GsWorldType::HighlightFace, GsWorldType::HighlightEdge},
    {GsPaneSet::kHalo, GsWorldType::SelectionHighlightFace, GsWorldType::SelectionHighlightEdge},
    {GsPaneSet::kRolloverHalo, GsWorldType::RolloverHighlightFace, GsWorldType::RolloverHighlightEdge,
     GsWorldType::RolloverHighlightVertex},
    {GsPaneSet::kLegacyHighlight, GsWorldType::HighlightLegacy},
    {GsPaneSet::kTopMostBelow, GsWorldType::DirectTopMostBelowSymbols},
    {GsPaneSet::kSymbols, GsWorldType::DirectTopMostSymbols},
    {GsPaneSet::kTopMostAbove, GsWorldType::DirectTopMostAboveSymbols},
    {GsPaneSet::kContrast, GsWorldType::Contrast},
    {GsPaneSet::kHud, GsWorldType::Hud},
};

/// By the render types of models.
constexpr GsPaneSet::PaneId kPaneOfRenderType[] = {GsPaneSet::kMain,      GsPaneSet::kSprite,    GsPaneSet::kDirect,
                                                   GsPaneSet::kTransient, GsPaneSet::kTransient, GsPaneSet::kSymbols,
                                                   GsPaneSet::kContrast};
} // namespace

GsPaneSet::GsPaneSet(AVirtualDevice* device, GsDrawView& view, bool drawOrder, bool keepRayTrace) : m_view(view) {
    m_list =
        std::make_unique<VYR::Tessaro::PaneList>(device, GsFragmentsLibrary::createFragment(GsName::VE_CopyRegion));
    // Gives null for an unused entry (-1) and for a world type without an object manager in the
    // view, so a pane can be built with fewer sources than its row names.
    const auto manager = [&](int32_t worldType) -> IObjectManager* {
        GsObjectManager* owner = worldType < 0 ? nullptr : view.objectManager(uint32_t(worldType));
        return owner ? owner->renderManager() : nullptr;
    };
    const UString* const contrastGraph = GsFragmentsLibrary::directGraphName(drawOrder);
    const auto makeHalo = [&](const PaneWorlds& worlds, GsHighlightHaloPane::HaloKind kind) {
        return new GsHighlightHaloPane(device, manager(worlds.first), manager(worlds.second), manager(worlds.third),
                                       kind);
    };
    // Most panes get only the first manager here. The halo panes take all three of their row at
    // once, with null for those that are absent; the second one of the main and transient panes is
    // added in the loop below.
    const auto make = [&](const PaneWorlds& worlds) -> GsGraphicsPane* {
        IObjectManager* first = manager(worlds.first);
        switch (worlds.pane) {
        case kMain:
            return new GsMainPane(device, first, drawOrder);
        case kRayTrace:
            return new GsLumexPane(device, first);
        case kSprite:
            return new GsSpritePane(device, first, drawOrder);
        case kDirect:
        case kHud:
            return new GsDirectPane(device, first, drawOrder);
        case kTransient:
            return new GsDirectPane(device, first, drawOrder, L"Highlight Transient Pane");
        case kTopMostBelow:
            return new GsContrastPane(L"Direct Top Most Below Symbols Pane", contrastGraph, device, first, 2);
        case kSymbols:
            return new GsSymbolsPane(device, first, drawOrder);
        case kTopMostAbove:
            return new GsContrastPane(L"Direct Top Most Above Symbols Pane", contrastGraph, device, first, 2);
        case kContrast:
            return new GsContrastPane(L"Contrast Pane", contrastGraph, device, first, 0);
        case kTransientHalo:
            return makeHalo(worlds, GsHighlightHaloPane::kTransient);
        case kHalo:
            return makeHalo(worlds, GsHighlightHaloPane::kSelection);
        case kRolloverHalo:
            return makeHalo(worlds, GsHighlightHaloPane::kRollover);
        case kLegacyHighlight:
            return new GsHighlightLegacyPane(device, first);
        default:
            return nullptr;
        }
    };
    for (const PaneWorlds& worlds : kPaneWorlds) {
        AutoPtr<GsGraphicsPane>& pane = m_panes[worlds.pane];
        pane = make(worlds);
        // The constructors of these two panes accept a single manager, so the second world is
        // attached afterwards: what lies on top for the main pane, the edges for the transient
        // one. The halo panes already have theirs from makeHalo.
        if (worlds.pane == kMain || worlds.pane == kTransient)
            if (IObjectManager* second = manager(worlds.second))
                pane->AddObjectManager(second);
        if (worlds.pane != kHud) // joins the others while it has something to show
            m_list->Add(pane.Get());
    }
    for (const PaneId id : {kMain, kRayTrace, kTopMostAbove})
        m_panes[id]->CacheColor(true);
    m_panes[kMain]->CacheDepth(true);
    // Only the starting state: setInteractiveRender switches this pane later.
    m_panes[kRayTrace]->Enable(keepRayTrace);
}

// Asks the view for its present managers instead of remembering those of the constructor, and
// removes each from all panes, whether or not the pane was fed by it. This has to happen while the
// panes still exist.
GsPaneSet::~GsPaneSet() {
    // Managers that were replaced since are gone, and their callbacks with them.
    for (uint32_t worldType = 0; worldType < GsDrawView::kWorldTypes; ++worldType)
        if (GsObjectManager* owner = m_view.objectManager(worldType); owner && owner->renderManager())
            for (const AutoPtr<GsGraphicsPane>& pane : m_panes)
                if (pane)
                    pane->RemoveObjectManager(owner->renderManager());
    // The list was given the panes, so it goes before them. The panes then follow from the last id
    // to the first.
    m_list.reset();
    for (int i = kPaneCount; i-- > 0;)
        m_panes[i] = nullptr;
}

GsMainPane* GsPaneSet::mainPane() const { return static_cast<GsMainPane*>(m_panes[kMain].Get()); }
const VYR::Graphics::ARenderList* GsPaneSet::intersectionEdges() const {
    return mainPane() ? mainPane()->intersectionEdges() : nullptr;
}

// The render type is an index into the table above: 0 reaches the main pane, 3 and 4 both reach
// the transient one, and 7 or more does nothing.
void GsPaneSet::invalidatePane(uint32_t renderType) {
    if (renderType < std::size(kPaneOfRenderType))
        m_panes[kPaneOfRenderType[renderType]]->invalidateWithStamp();
}
void GsPaneSet::invalidateMainPane() { mainPane()->invalidateWithStamp(); }

ATarget* GsPaneSet::colorTarget() const { return m_list->ColorTarget(); }
void GsPaneSet::setClippingPlanes(const AutoPtr<APlaneSetBase>& planes) { m_list->ClippingPlanes(planes.Get()); }

// An empty map is not passed to the main pane, which then keeps the styles it has; the sprite pane
// takes an empty one too. Other render types are ignored.
void GsPaneSet::setStyleIdMap(uint32_t renderType, const std::map<uint8_t, GsVisualStyleEx>& styles) {
    if (renderType == 0 && !styles.empty())
        m_panes[kMain]->setStyleIdMap(styles);
    else if (renderType == 1)
        m_panes[kSprite]->setStyleIdMap(styles);
}

bool GsPaneSet::isRayTraceEnabled() const { return m_panes[kRayTrace]->IsEnabled(); }

// The ray trace pane is enabled and disabled together with the main pane's interactive mode, so
// isRayTraceEnabled also reflects the last call of this method.
void GsPaneSet::setInteractiveRender(bool on) {
    m_panes[kRayTrace]->Enable(on);
    mainPane()->setInteractiveRender(on);
}

GsLumexPane* GsPaneSet::rayTracePane() const { return static_cast<GsLumexPane*>(m_panes[kRayTrace].Get()); }
void GsPaneSet::refineRayTrace() { rayTracePane()->refine(); }

void GsPaneSet::spriteTransformChanged() { static_cast<GsSpritePane*>(m_panes[kSprite].Get())->transformChanged(); }

std::wstring GsPaneSet::versionText() const {
    const GsDrawDevice* device = m_view.device();
    AVirtualDevice* virtualDevice = GsGlobals::get().virtualDevice;
    if (!device || !virtualDevice)
        return {};
    std::wstring text =
        L"Tessaro WQS 2.0; VYR v16.0.2.0 " + virtualDeviceDisplayName(*virtualDevice, device->multisample());
    // Mode 0 adds no suffix, 1 adds /ST and any other value /MT.
    if (const int mode = virtualDevice->ThreadingMode())
        text += mode == 1 ? L"/ST" : L"/MT";
    return text;
}

void GsPaneSet::drawStatistics() {
    constexpr uint32_t kVersionLevel = 4;
    // At level 0 the method still runs while a block is left, so that the calls below can remove
    // it; the next frame then returns here. Levels 1 to 3 show the rates alone, 4 and above all
    // three blocks.
    if (m_statisticsLevel == 0 && !hasHud())
        return;
    const bool showsRates = m_statisticsLevel > 0, showsVersion = m_statisticsLevel >= kVersionLevel;
    updateHudSlot(kVersion, showsVersion, VYR::Tessaro::HudNode::kBottom,
                  showsVersion ? versionText() : std::wstring());
    updateHudSlot(kRates, showsRates, 0, showsRates ? m_statistics.text(m_statisticsLevel) : std::wstring());

    using VYR::Tessaro::HudNode;
    GsPerfTimer& total = performanceCounters.total();
    // The total is brought up to date before the counters are turned into text, and its start is
    // set anew at the end of this method. With timing on, it thus spans from one overlay update to
    // the next.
    if (showsVersion)
        accumulatePerfTimer(total);
    // Must be read before updateHudSlot, which creates the node.
    const bool isNew = !m_hud[kCounters];
    updateHudSlot(kCounters, showsVersion, HudNode::kMiddle | HudNode::kRight,
                  showsVersion ? performanceCounters.text() : std::wstring());
    if (!showsVersion)
        return;
    // The node can still be null here, as updateHudSlot creates nothing without a manager for the
    // overlay's world. The style is set once per node and takes effect at its next updateLayout.
    if (isNew && m_hud[kCounters]) {
        VYR::Text::TextStyle style;
        style.FontName = L"Courier New";
        style.Height = 10;
        style.Weight = 400;
        style.Color = {1, 1, 0.75f, 1};
        m_hud[kCounters]->Style(style);
    }
    if (performanceCounters.timing)
        total.start = perfTicks();
}

bool GsPaneSet::hasHud() const {
    return std::ranges::any_of(m_hud, [](const auto& node) { return node.Get() != nullptr; });
}

// Creates, updates or removes the node of one slot, depending on whether it exists and should be
// shown. The node lives in the overlay world's manager, and syncChanges follows each addition or
// removal. Hiding a slot that has no node does nothing.
void GsPaneSet::updateHudSlot(HudSlot slot, bool shown, uint32_t placement, const std::wstring& text) {
    GsObjectManager* manager = m_view.objectManager(GsWorldType::Hud);
    AutoPtr<VYR::Tessaro::HudNode>& node = m_hud[slot];
    if (!manager || !manager->renderManager() || (!shown && !node))
        return;
    GsGraphicsPane* pane = m_panes[kHud].Get();
    if (!shown) {
        manager->renderManager()->RemoveNode(node.Get());
        manager->syncChanges();
        node = nullptr;
        // The pane leaves the list only with the last block; the others may still need it.
        if (!hasHud())
            m_list->Remove(pane);
        return;
    }
    // Runs for each shown slot in every frame, so it relies on Add accepting a pane that is
    // already in the list.
    m_list->Add(pane);
    const bool isNew = !node;
    if (isNew)
        node = new VYR::Tessaro::HudNode(GsGlobals::get().virtualDevice, text.c_str(), placement);
    else
        node->SetText(text);
    // The region includes both ends, hence the +1: 0 to 1919 is 1920 pixels wide. The pane is
    // invalidated only if the text, style or view size made the node lay itself out again.
    if (node->updateLayout(int(m_region[2] - m_region[0] + 1), int(m_region[3] - m_region[1] + 1)))
        pane->Invalidate();
    // Added after the layout, so the node enters the world with its content built and its position
    // set.
    if (isNew) {
        manager->renderManager()->AddNode(node.Get());
        manager->syncChanges();
    }
}

void GsPaneSet::draw(GsDrawView& view, float fade) {
    GsDrawDevice* device = view.device();
    if (!device)
        return;
    // Has to come before the loop over the list's panes, since it can add or remove the overlay's
    // pane. The rates it shows are those of earlier frames, as this one is timed further down.
    drawStatistics();
    m_style.GsVisualStyleProps::assign(view.visualStyle());
    m_style.ex.assign(view.extendedStyle());
    const GsDrawSceneStyle& scene = view.sceneStyle();
    const GsDrawSceneStyle::Data& sceneData = scene.current();
    mainPane()->setGroundEffects(sceneData.reflection || sceneData.shadowMode == GsDrawSceneStyle::kGroundShadow);
    for (VYR::Tessaro::Pane* pane : m_list->Panes()) {
        auto* graphicsPane = static_cast<GsGraphicsPane*>(pane);
        // The main pane is kept even when empty. A skipped pane gets its wrapper updated in the
        // first frame in which it has content.
        if (pane != mainPane() && pane->IsEmpty())
            continue; // most views need few of them
        if (graphicsPane->updateFragmentWrapper(m_style, m_style.ex, scene))
            graphicsPane->invalidateWithStamp();
    }

    SBox3 box, previews;
    mainPane()->WorldBox(box);
    m_panes[kSprite]->WorldBox(previews); // drawn within the scene's depth, unlike the others
    view.camera().setSceneBox(box, previews);
    ARenderCamera* camera = view.camera().renderCamera();
    // These two get the stamps of camera, lighting, scene style, frame colours and layer colours,
    // and only while enabled. The layer filter's stamp goes to all panes below, including the
    // overlay's pane when it is not in the list.
    for (const PaneId id : {kMain, kRayTrace})
        if (m_panes[id]->IsEnabled())
            for (const uint64_t stamp : {view.camera().stamp(), view.lighting().stamp(), scene.stamp(),
                                         view.frameColors().stamp, GsLayerColorContext::colorStamp()})
                m_panes[id]->follow(stamp);

    for (const AutoPtr<GsGraphicsPane>& pane : m_panes)
        if (pane)
            pane->follow(layerFilterStamp());

    if (!m_list->context)
        m_list->context = std::make_unique<GsPaneContext>();
    // The cast holds only as long as nobody puts another kind of context into the list. The object
    // is kept between frames, so values that vary by frame are assigned again here.
    auto& context = static_cast<GsPaneContext&>(*m_list->context);
    context.finalTarget = device->presentableTarget();
    context.frameDepth = device->depthTarget();
    context.camera = camera;
    context.boundaries = &view.curves();
    context.view = &view;
    context.device = device;
    context.extendedStyle.assign(m_style.ex);
    context.interactiveRender = mainPane()->isInteractiveRender();
    context.region = m_region;
    context.hasTransparency = view.isTransparent();
    // Measures just the list's drawing, without the preparation above; the overlay shows it from
    // the next frame on.
    const auto start = GsFrameStatistics::Clock::now();
    m_list->Draw(fade);
    m_statistics.add(GsFrameStatistics::Clock::now() - start);
    // The targets are the device's, which may change or drop them before the next frame.
    context.finalTarget = nullptr;
    context.frameDepth = nullptr;
}
