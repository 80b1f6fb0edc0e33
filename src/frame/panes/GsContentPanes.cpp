/*
 * Ties several kinds of pane to their fragments. updateFragmentWrapper makes a pane's wrapper from
 * a graph name and returns true only when it made one; prepareDraw hands targets from the pane
 * context to the fragment before a draw, and finishDraw undoes what must not outlast it. Most
 * wrappers are made once, but the sprite pane makes its own again when its style map changes.
 */
#include "frame/panes/GsContentPanes.h"

#include "common/GsNames.h"
#include "frame/GsFrameOptions.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "render/device/ASimpleTexture.h"
#include "render/fragments/AFragment.h"

using VYR::Objects::UString;

void GsOverPane::prepareDraw(GsPaneContext& context) {
    static const UString* const contentDepth = VYR::Objects::Intern(L"contentDepth");
    // Acquired for each draw, even without a fragment, in the likeness of the pane's current
    // depth. Every call needs a finishDraw after it to give the target back.
    m_contentDepth = VYR::Tessaro::acquireLike(*m_device, *context.paneDepth);
    if (Fragment())
        setFragmentParameterTarget(*Fragment(), contentDepth, m_contentDepth.Get());
}
void GsOverPane::finishDraw(GsPaneContext&) { VYR::Tessaro::giveBack(m_contentDepth); }

bool GsDirectPane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                         const GsDrawSceneStyle& scene) {
    // The style arguments count only in the call that makes the wrapper; while it exists, later
    // values are ignored here.
    if (wrapper())
        return false;
    makeWrapper(GsPaneWrapperKind::Direct, GsFragmentsLibrary::directGraphName(m_drawOrder), nullptr, props, ex, scene);
    return true;
}

bool GsSymbolsPane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                          const GsDrawSceneStyle& scene) {
    // Returning false tells the caller that the existing wrapper stays in place.
    if (wrapper())
        return false;
    makeWrapper(GsPaneWrapperKind::Symbols, GsFragmentsLibrary::symbolGraphName(m_drawOrder), nullptr, props, ex,
                scene);
    return true;
}

bool GsContrastPane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                           const GsDrawSceneStyle& scene) {
    if (wrapper())
        return false;
    // The graph name comes ready from m_graph here, not worked out from the draw order.
    makeWrapper(GsPaneWrapperKind::Contrast, m_graph, nullptr, props, ex, scene);
    return true;
}

void GsSpritePane::prepareDraw(GsPaneContext& context) {
    if (Fragment()) {
        // One picture, the pane's color, is bound under all three names and once more as
        // framePicture below.
        for (const UString* name :
             {GsName::QUOR_defGraph_final, GsName::QUOR_StandardGraph_final, GsName::QUOR_StandardGraphDO_final})
            setFragmentParameterTarget(*Fragment(), name, context.paneColor.Get());
        // This one takes the main color, not the pane's.
        setFragmentParameterTarget(*Fragment(), GsName::style0, context.mainColor.Get());
        static const UString* const frameDepth = VYR::Objects::Intern(L"frameDepth");
        static const UString* const framePicture = VYR::Objects::Intern(L"framePicture");
        setFragmentParameterTarget(*Fragment(), frameDepth, context.paneDepth.Get());
        setFragmentParameterTarget(*Fragment(), framePicture, context.paneColor.Get());
    }
    // Stands outside the check so that the context learns of a changed transform even when there
    // is no fragment.
    context.isSpriteTransformChanged = m_transformChanged;
}

// Clears the pane's own flag along with the context's, so one change is reported up to the end of
// one draw and not again.
void GsSpritePane::finishDraw(GsPaneContext& context) { context.isSpriteTransformChanged = m_transformChanged = false; }

bool GsSpritePane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                         const GsDrawSceneStyle& scene) {
    if (wrapper() && !m_styleIdMapChanged)
        return false;
    // Reset before making the wrapper; left set, it would have every later call make a new one.
    m_styleIdMapChanged = false;
    using GsFragmentsLibrary::graphName;
    // An empty map takes the caller's ex and the transparency option as it stands now; a later
    // change of that option has no effect until the wrapper is made again. With entries in the
    // map, the option is passed as false and a default GsVisualStyleEx replaces ex.
    if (m_styleIdMap.empty())
        makeWrapper(GsPaneWrapperKind::Sprite,
                    graphName(L"DynamicStdGraph", m_drawOrder, frameOptions.orderIndependentTransparency), nullptr,
                    props, ex, scene);
    else
        makeWrapper(GsPaneWrapperKind::Sprite, graphName(L"MixedGraph", m_drawOrder, false), nullptr, props,
                    GsVisualStyleEx(), scene);
    return true;
}
