/*
 * Draws what is highlighted without the scene's lights and with a depth state that leaves the
 * depth buffer unwritten. Both panes follow one pattern: prepareDraw swaps in the empty scheme, a
 * line bias and the depth state, and finishDraw takes them back in reverse. The halo pane draws
 * into a target of its own that it can keep while the picture stands still; the legacy pane picks
 * its graph by a switch of the host.
 */
#include "frame/panes/GsHighlightPanes.h"

#include "common/GsNames.h"
#include "frame/GsDrawLighting.h"
#include "frame/GsDrawView.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "host/Spanlet.h"
#include "render/device/ADrawContext.h"
#include "render/effects/Lights.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptInterpreter.h"

using namespace VYR::Graphics;

namespace {

// Indexed by HaloKind, so the order must follow the enum: kRollover, which is 1, gives the second
// name.
constexpr const wchar_t* kHaloNames[] = {L"HighlightHalo Pane", L"HighlightHalo Rollover Pane",
                                         L"HighlightHalo Transient Pane"};

/// Lies on the line that it highlights, which may have been drawn nearer to the eye than it is.
const UString* lineBias() { return GsName::occludedLineExtraBias; }

/// Highlights are unlit.
void beginUnlit(GsPaneContext& context) {
    // Without an interpreter there is no draw context to change; the scheme of SetupParameters
    // then stays.
    if (!context.interpreter)
        return;
    ADrawContext& drawContext = *context.interpreter->DrawContext();
    drawContext.AddVoidAttachment(lineBias(), std::intptr_t(1));
    context.scheme = drawContext.EmptyGraphicScheme();
}

// Undoes beginUnlit. The bias must go, or lines drawn later with the same draw context would still
// carry it.
void endUnlit(GsPaneContext& context, uint32_t kind) {
    context.scheme = context.view->lighting().graphicSchemeForPane(kind);
    if (context.interpreter)
        context.interpreter->DrawContext()->RemoveAttachment(lineBias());
}

} // namespace

GsHighlightHaloPane::GsHighlightHaloPane(AVirtualDevice* device, IObjectManager* faces, IObjectManager* lines,
                                         IObjectManager* vertices, HaloKind kind)
    : GsGraphicsPane(kHaloNames[kind], device, faces, 1, false), m_faces(faces), m_lines(lines), m_vertices(vertices),
      m_haloKind(kind) {
    // The faces went to the base class already; these two are optional, so null ones are left out.
    for (IObjectManager* manager : {lines, vertices})
        if (manager)
            AddObjectManager(manager);
}

GsHighlightHaloPane::~GsHighlightHaloPane() { VYR::Tessaro::giveBack(m_drawing); }

void GsHighlightHaloPane::releaseTargets() {
    GsGraphicsPane::releaseTargets();
    VYR::Tessaro::giveBack(m_drawing);
}

bool GsHighlightHaloPane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                                const GsDrawSceneStyle& scene) {
    // The halo kind is fixed for the pane's life, so one wrapper lasts until it is discarded,
    // whatever the styles do.
    if (wrapper())
        return false;
    makeWrapper(m_haloKind == kRollover ? GsPaneWrapperKind::Rollover : GsPaneWrapperKind::Highlight,
                GsFragmentsLibrary::selectionGraphName(), nullptr, props, ex, scene);
    return true;
}

/// The fragment draws all worlds in one go.
void GsHighlightHaloPane::DrawWorlds(ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) {
    // Only the world of the faces is drawn here; those of lines and vertices reach the fragment as
    // parameters in prepareDraw. Drawing them too would run the fragment once for each world.
    if (IWorld* world = m_faces ? m_faces->World() : nullptr)
        DrawWorld(interpreter, context, world);
}

void GsHighlightHaloPane::prepareDraw(GsPaneContext& context) {
    beginUnlit(context);
    if (AFragment* fragment = Fragment()) {
        static const UString *const drawing = Intern(L"drawing"), *const isDrawn = Intern(L"isDrawn");
        // On the first frame m_drawing is null, so a target is acquired and isDrawn is false. If
        // the next frame stands still and the colour target is of the same kind, the drawing is
        // kept and isDrawn is true. A resized or moving view gets a new target, since the old
        // content no longer fits.
        const bool stands = context.standsStill && m_drawing && VYR::Tessaro::sameKind(*m_drawing, *context.paneColor);
        if (!stands) {
            VYR::Tessaro::giveBack(m_drawing);
            m_drawing = VYR::Tessaro::acquireLike(*m_device, *context.paneColor);
        }
        setFragmentParameterTarget(*fragment, drawing, m_drawing.Get());
        setFragmentParameterBool(*fragment, isDrawn, stands);
        if (m_lines)
            setFragmentParameterWorld(*fragment, GsName::linesWorld, m_lines->World());
        if (m_vertices)
            setFragmentParameterWorld(*fragment, GsName::verticesWorld, m_vertices->World());
    }
    m_depthState.apply(*m_device, context.view->isDrawOrder() ? noZTestDepthStencilState(*m_device)
                                                              : noZWriteDepthStencilState(*m_device));
}

void GsHighlightHaloPane::finishDraw(GsPaneContext& context) {
    m_depthState.restore(*m_device);
    endUnlit(context, m_kind);
}

bool GsHighlightLegacyPane::updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                                  const GsDrawSceneStyle& scene) {
    const bool isLegacy = Spanlet::global()->config()->legacyHighlight;
    // The switch is read on each call because it chooses the graph: when it flips, the wrapper is
    // made anew, otherwise the old one stays.
    if (wrapper() && isLegacy == m_isLegacy)
        return false;
    m_isLegacy = isLegacy;
    using namespace GsFragmentsLibrary;
    makeWrapper(GsPaneWrapperKind::LegacyHighlight,
                isLegacy ? graphName(L"DynamicStdGraph", false, false) : graphName(L"Direct", false, false), nullptr,
                props, ex, scene);
    return true;
}

void GsHighlightLegacyPane::prepareDraw(GsPaneContext& context) {
    beginUnlit(context);
    GsOverPane::prepareDraw(context);
    // Depth is tested only when the legacy graph draws in a view without draw order. The direct
    // graph, or a view in draw order, puts the highlight over everything.
    m_depthState.apply(*m_device, !m_isLegacy || context.view->isDrawOrder() ? noZTestDepthStencilState(*m_device)
                                                                             : noZWriteDepthStencilState(*m_device));
}

void GsHighlightLegacyPane::finishDraw(GsPaneContext& context) {
    // Reverse order of prepareDraw, so the base class finishes with the depth state that it left.
    m_depthState.restore(*m_device);
    GsOverPane::finishDraw(context);
    endUnlit(context, m_kind);
}
