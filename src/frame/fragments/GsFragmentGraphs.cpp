// The graphs that the panes draw with, as lists of parts and wires.
#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/fragments/GsGraphRecipe.h"
#include "render/device/AliasParameter.h"
#include "render/fragments/ScriptFragment.h"
#include "render/fragments/ScriptFragmentHelper.h"

using namespace VYR::Graphics;

namespace GsFragmentsLibrary {

namespace {
// Writes one "part" step for a part whose name is only known at run time. With the id "standard"
// and the name from standardGraphName(true, false) it gives "part standard QUOR_StandardGraphDO"
// and a line end, so that further steps can follow directly. The name must not be null.
std::wstring partStep(const wchar_t* id, const UString* name) {
    return std::wstring(L"part ") + id + L" " + name->Text() + L"\n";
}

/// Lets a 3D pass show or hide its intersection edges: an input that goes to the pass's renderer.
void addIntersectionEdgesParameter(AFragment& draw) {
    static const UString* const showEdges = Intern(L"intersectionEdgesShowEdges");
    // The owner of the renderer output is the fragment that really draws, which may be a part
    // inside "draw" when that is a graph. A missing output or an owner that is no script leaves
    // the pass as it was, without an error.
    OutParameter* renderer = draw.Output(GsName::rendererOut);
    auto* script = renderer ? dynamic_cast<ScriptFragment*>(renderer->Owner()) : nullptr;
    if (!script)
        return;
    // Goes from the last command to the first. The test comes before the decrement, so three
    // commands are visited as 2, 1, 0, and an empty script not at all.
    for (int i = script->CommandCount(); i-- > 0;) {
        // The wanted command is a SetParameter whose first argument is @rendererOut; its second
        // argument then names the renderer that is handed out. Commands with fewer arguments give
        // null here and are passed over before anything is dereferenced.
        const KString *to = script->CommandArgument(i, 0), *from = script->CommandArgument(i, 1);
        if (script->CommandWord(i) != L"SetParameter" || !to || *to != L"@rendererOut" || !from)
            continue;
        // The new bool input is made on the script itself, then tied to the render parameter of
        // the same name on the renderer found above.
        script->AddRenderParameter(newInParameter(*script, showEdges, kBool), showEdges, Intern(*from));
        // The input was added to a part, behind the graph's back. Without the rescan the graph
        // would not offer it among its own inputs. A script that stands alone needs none.
        if (auto* graph = dynamic_cast<FragmentGraph*>(&draw))
            graph->RescanInputs(false, true);
        // One match is enough; going on would add a second input of the same name.
        return;
    }
}

/// Makes the pass over a 3D world part "draw" of the recipe.
bool provideDraw(GsGraphRecipe& recipe, bool transparency) {
    // Transparency takes the depth peeling pass in place of the plain 3D pass. If it can't be
    // made, the false answer stops the caller's && chain before any recipe text is run.
    const AutoPtr<AFragment> draw =
        createFragment(transparency ? GsName::VE_DepthPeelingFragment : GsName::VE_Draw3DFragment);
    if (!draw)
        return false;
    // Comes before the recipe gets the part, so that the extra input is already there when the
    // graph is put together.
    addIntersectionEdgesParameter(*draw);
    recipe.provide(L"draw", draw.Get());
    return true;
}

// Puts the check of the intersection edges behind a finished graph and enrolls the pair under a
// new name. Standard and dynamic graphs differ only in the base they pass in. Nothing is enrolled
// when the build fails.
bool buildValidated(const UString* base, const UString* name) {
    GsGraphRecipe recipe;
    // The check needs both the picture and the renderer of the base, hence two wires. The picture
    // is given before the validity flag; the halo gap and NPR recipes take it by number, as
    // standard.0.
    return recipe.build(partStep(L"base", base) + L"part validity IntersectionEdgesValidityFragment\n"
                                                  L"wire base.0 validity.final\n"
                                                  L"wire base.rendererOut validity.renderer\n"
                                                  L"give validity.0\n"
                                                  L"give validity.intersectionEdgesValid\n") &&
           recipe.enroll(name);
}
} // namespace

// The short way to a 3D picture: an allocated target is cleared and the pass draws on it, with no
// background choice between. For true the name is QUOR_Draw3DRenderOIT.
bool buildDraw3DRenderGraph(bool transparency) {
    GsGraphRecipe recipe;
    // The text wires draw.final but has no "part draw" step, so the pass must be provided first.
    // The same holds in buildTransparencyRenderGraph.
    return provideDraw(recipe, transparency) &&
           recipe.build(L"part allocate QUOR_AutoAllocateFinal\n"
                        L"part clear VE_ClearFragment\n"
                        L"wire allocate.output clear.final\n"
                        L"wire clear.output draw.final\n"
                        L"give draw.*\n") &&
           recipe.enroll(draw3DRenderGraphName(transparency));
}

// The 3D pass with a choice of backgrounds behind it. All backgrounds start from the same cleared
// target and meet in evaluate; its result goes through capture and regionClear and becomes the
// target of the draw pass. The capture thus sees the background before any of the scene is on it.
bool buildTransparencyRenderGraph(bool transparency) {
// Eight "own" steps for one gradient part, joined by the compiler from adjacent literals, so the
// argument has to be a wide literal and not a variable. OWN_GRADIENT(L"groundSky") begins with
// "own groundSky.gradientColorTop". The gradient parts are made from the same graph and have
// inputs of equal names; the three for the ground get these steps, while the part "gradient" does
// not.
#define OWN_GRADIENT(part)                                                                                             \
    L"own " part L".gradientColorTop\n"                                                                                \
    L"own " part L".gradientColorMiddle\n"                                                                             \
    L"own " part L".gradientColorBottom\n"                                                                             \
    L"own " part L".gradientMiddleTopPosition\n"                                                                       \
    L"own " part L".gradientMiddlePosition\n"                                                                          \
    L"own " part L".gradientMiddleBottomPosition\n"                                                                    \
    L"own " part L".gradientRotationDegree\n"                                                                          \
    L"own " part L".gradientUseTwoColors\n"
    // The number of an evaluate input is the number of its background: 1 clear, 2 gradient, 3
    // image, 4 groundSky, 5 ground, 6 the tone mapped physical sky, 7 sky. A new background must
    // not shift these. Number 5 is a pair, groundSky1 with groundGround drawn over it, gathered in
    // a graph of its own; number 4 is the sky gradient alone. The physical sky has no target,
    // because its picture goes to toneMapping, which writes to the cleared one.
    GsGraphRecipe recipe;
    return provideDraw(recipe, transparency) &&
           recipe.build(L"part allocate QUOR_AutoAllocateFinal\n"
                        L"part clear VE_ClearFragment\n"
                        L"part evaluate VE_EvaluateFragment\n"
                        L"part capture QUOR_CaptureBackgroundFragment\n"
                        L"part regionClear QUOR_RegionClearingFragment\n"
                        L"part gradient VE_BackgroundGradientGraph\n"
                        L"part image VE_BackgroundImageGraph\n"
                        L"part sky VE_SkyBackgroundGraph\n"
                        L"part groundSky VE_BackgroundGradientGraph\n"
                        L"part groundSky1 VE_BackgroundGradientGraph\n"
                        L"part groundGround VE_BackgroundGradientGraph\n"
                        L"part physicalSky VE_PhysicalSkyGraph\n"
                        L"part toneMapping VE_PhotographicToneMapping\n"
                        L"call groundSky GroundPlaneSky\n"
                        L"call groundSky1 GroundPlaneSky1\n"
                        L"call groundGround GroundPlaneGround\n" OWN_GRADIENT(L"groundSky")
                            OWN_GRADIENT(L"groundSky1") L"own groundGround.viewport\n" OWN_GRADIENT(
                                L"groundGround") L"in physicalSky.world backgroundWorld\n"
                                                 L"none physicalSky.final\n"
                                                 L"set evaluate.0 1\n"
                                                 L"wire groundSky1.output groundGround.final\n"
                                                 L"graph ground Temp_GroundPlaneGroundGraph\n"
                                                 L"into ground groundGround.0\n"
                                                 L"wire allocate.output clear.final\n"
                                                 L"wire clear.output gradient.final\n"
                                                 L"wire clear.output image.final\n"
                                                 L"wire clear.output groundSky.final\n"
                                                 L"wire clear.output ground.final\n"
                                                 L"wire clear.output sky.final\n"
                                                 L"wire physicalSky.0 toneMapping.input\n"
                                                 L"wire clear.output toneMapping.final\n"
                                                 L"wire clear.0 evaluate.evaluate1\n"
                                                 L"wire gradient.0 evaluate.evaluate2\n"
                                                 L"wire image.0 evaluate.evaluate3\n"
                                                 L"wire groundSky.0 evaluate.evaluate4\n"
                                                 L"wire ground.0 evaluate.evaluate5\n"
                                                 L"wire toneMapping.0 evaluate.evaluate6\n"
                                                 L"wire sky.0 evaluate.evaluate7\n"
                                                 L"wire evaluate.0 capture.final\n"
                                                 L"wire capture.0 regionClear.final\n"
                                                 L"wire regionClear.0 draw.final\n"
                                                 L"give draw.*\n") &&
           recipe.enroll(transparencyRenderGraphName(transparency));
#undef OWN_GRADIENT
}

// The flag reaches only the name: QUOR_Direct and QUOR_DirectDO are built from the same steps but
// stand as two prototypes, so each can be asked for by its own name.
bool buildDirectGraph(bool drawOrder) {
    GsGraphRecipe recipe;
    return recipe.build(L"part direct QUOR_DrawDirectPaneFragment\n"
                        L"part clear VE_ClearFragment\n"
                        L"wire clear.output direct.final\n"
                        L"give direct.0\n") &&
           recipe.enroll(directGraphName(drawOrder));
}

// As with the direct graph, both flags give the same steps under two names, here QUOR_SymbolGraph
// and QUOR_SymbolGraphDO.
bool buildSymbolGraph(bool drawOrder) {
    GsGraphRecipe recipe;
    return recipe.build(L"part symbols QUOR_SymbolPaneFragment\n"
                        L"part clear VE_ClearFragment\n"
                        L"wire clear.output symbols.final\n"
                        L"give symbols.0\n") &&
           recipe.enroll(symbolGraphName(drawOrder));
}

// The base drops transparency when draw order is on, just as graphName does for the new name. So
// (true, true) puts QUOR_TransparencyRender into QUOR_StandardGraphDO, the same as (true, false),
// while (false, true) puts QUOR_TransparencyRenderOIT into QUOR_StandardGraphOIT. Both sides must
// keep the same rule, or a name would stand for the wrong pass.
bool buildStandardGraph(bool drawOrder, bool transparency) {
    return buildValidated(transparencyRenderGraphName(transparency && !drawOrder),
                          standardGraphName(drawOrder, transparency));
}

// Like the standard graph, but on the base without the choice of backgrounds: its pass draws
// straight on the cleared target.
bool buildDynamicStdGraph(bool drawOrder, bool transparency) {
    return buildValidated(draw3DRenderGraphName(transparency && !drawOrder),
                          dynamicStdGraphName(drawOrder, transparency));
}

// The reflection plane sends its equation to the mirrored camera and its geometry to the planar
// reflection; the shadow plane is then drawn over the reflected picture. The flag changes only the
// name, not the steps.
bool buildGroundEffectsGraph(bool drawOrder) {
    GsGraphRecipe recipe;
    // Both planes have inputs such as GroundPlaneAxis, so the "in" and "out" steps give each its
    // own names, as ReflectionPlaneAxis and ShadowPlaneAxis. The wires below already use the new
    // names, for example draw.ShadowPlaneWorld for what was draw.world, so the renaming has to
    // stay ahead of them. The last three outputs are given by number and depend on the order of
    // the outputs of reflectionPlane.
    return recipe.build(L"part reflectionPlane QUOR_ReflectionPlaneFragment\n"
                        L"part shadowPlane QUOR_ShadowPlaneFragment\n"
                        L"part reflectCamera QUOR_ReflectCameraFragment\n"
                        L"part reflection VE_PlanarReflection_Render\n"
                        L"part draw VE_Draw3DFragment\n"
                        L"in reflectionPlane.GroundPlaneAxis ReflectionPlaneAxis\n"
                        L"in reflectionPlane.GroundPlaneOffset ReflectionPlaneOffset\n"
                        L"in reflectionPlane.GroundPlaneRadius ReflectionPlaneRadius\n"
                        L"in reflectionPlane.FlipGroundPlane FlipReflectionPlane\n"
                        L"in reflectionPlane.IsEnabled ReflectionPlaneIsEnabled\n"
                        L"out reflectionPlane.Plane ReflectionPlaneEquation\n"
                        L"out reflectionPlane.GroundPlane ReflectionPlane\n"
                        L"out reflectionPlane.useClippingPlane useReflectionClippingPlane\n"
                        L"out reflectionPlane.useDoubleClippingPlane useReflectionDoubleClippingPlane\n"
                        L"out reflectionPlane.clippingPlane ReflectionClippingPlane\n"
                        L"in shadowPlane.GroundPlaneAxis ShadowPlaneAxis\n"
                        L"in shadowPlane.GroundPlaneOffset ShadowPlaneOffset\n"
                        L"in shadowPlane.GroundPlaneRadius ShadowPlaneRadius\n"
                        L"in shadowPlane.FlipGroundPlane FlipShadowPlane\n"
                        L"own shadowPlane.IsTransparency 1\n"
                        L"in shadowPlane.IsEnabled ShadowPlaneIsEnabled\n"
                        L"out shadowPlane.Plane ShadowPlaneEquation\n"
                        L"out shadowPlane.GroundPlane ShadowPlane\n"
                        L"in reflection.Color PlanarReflectionColor\n"
                        L"in reflection.Saturation PlanarReflectionSaturation\n"
                        L"in reflection.IntensityType PlanarReflectionIntensityType\n"
                        L"in reflection.Intensity PlanarReflectionIntensity\n"
                        L"in reflection.BlurType PlanarReflectionBlurType\n"
                        L"in reflection.BlurAmount PlanarReflectionBlurAmount\n"
                        L"in draw.world ShadowPlaneWorld\n"
                        L"wire reflectionPlane.ReflectionPlaneEquation reflectCamera.reflectionPlane\n"
                        L"wire reflectionPlane.ReflectionPlane reflection.world\n"
                        L"wire shadowPlane.ShadowPlane draw.ShadowPlaneWorld\n"
                        L"wire reflection.0 draw.final\n"
                        L"give draw.0\n"
                        L"give reflectCamera.0\n"
                        L"give reflectionPlane.3\n"
                        L"give reflectionPlane.4\n"
                        L"give reflectionPlane.5\n") &&
           recipe.enroll(groundEffectsGraphName(drawOrder));
}

// Draws the standard graph and runs the halo pass over its picture. For (false, true) the part is
// QUOR_StandardGraphOIT and the result QUOR_HaloGapOIT.
bool buildHaloGapGraph(bool drawOrder, bool transparency) {
    // Scene and halo both take the depth target from the clear part, not from the depth part,
    // which puts the clearing ahead of them. The "own" steps keep the clear values here apart from
    // those of the clear part that the standard graph has inside.
    GsGraphRecipe recipe;
    // The scene gets a cleared depth target of its own, which the halo pass reads.
    return recipe.build(partStep(L"standard", standardGraphName(drawOrder, transparency)) +
                        L"part halo NPR_Halo_Graph\n"
                        L"wire standard.0 halo.scene\n"
                        L"none standard.final\n"
                        L"part depth VE_DepthStencil\n"
                        L"part clear VE_ClearFragment\n"
                        L"own clear.clearDepth 1.0\n"
                        L"own clear.clearStencil 0\n"
                        L"own clear.clearFlag 6\n"
                        L"own clear.clearRegion 0 0 1 1\n"
                        L"wire depth.0 clear.depthstencil\n"
                        L"wire clear.depthstencil standard.depthstencil\n"
                        L"wire clear.depthstencil halo.depthstencil\n"
                        L"give halo.0\n"
                        L"keyword SceneDraw\n") &&
           recipe.enroll(haloGapGraphName(drawOrder, transparency));
}

// Joins two pictures of the same scene: the standard graph, blurred, as the fill, and the
// rendering graph as the edges. The wiggle pass puts them together.
bool buildNprGraph(bool drawOrder, bool transparency) {
    using VYR::Utilities::GraphBuildState;
    GraphBuildState state;
    // Both scales are neutral; the other members of the state keep their defaults.
    state.NormalScale = state.DepthScale = 1.0f;
    const AutoPtr<FragmentGraph> rendering = VYR::Utilities::ScriptFragmentHelper::MakeRenderingGraph(state);
    if (!rendering)
        return false;
    // The pass that finds the edges has a depth target of its own.
    if (InParameter* depth = rendering->Input(GsName::depthstencil)) {
        // An output that is only an alias of the depth input is renamed along with it, so that the
        // pair still goes by one name. An input without an owner, or an owner without such an
        // output, gives null, which the cast passes on.
        if (OutParameter* handedOn = depth->Owner() ? depth->Owner()->Output(GsName::depthstencil) : nullptr;
            dynamic_cast<AliasParameter*>(handedOn))
            handedOn->Name(GsName::nprNormalDepthIDDepthStencil);
        // The standard graph has an input called depthstencil too. Under the old name the two
        // could be taken for one input and would then get the same target.
        depth->Name(GsName::nprNormalDepthIDDepthStencil);
    }
    GsGraphRecipe recipe;
    // Handed over ready made, after the renaming, since the recipe text refers to "rendering" but
    // has no step that makes it.
    recipe.provide(L"rendering", rendering.Get());
    // Only wiggle writes to the allocated target. The standard, rendering and blur parts have
    // their final input set to none, as their pictures are only read by the next pass.
    return recipe.build(L"part allocate QUOR_AutoAllocateFinal\n" +
                        partStep(L"standard", standardGraphName(drawOrder, transparency)) +
                        L"part blur NPR_BlurPostPass\n"
                        L"part wiggle NPR_PencilWigglePostPass\n"
                        L"none standard.final\n"
                        L"none rendering.scene\n"
                        L"set rendering.EnableTextNPR 1\n"
                        L"set rendering.renderTransparentObjectsID 1\n"
                        L"none rendering.final\n"
                        L"none blur.final\n"
                        L"wire standard.0 blur.input\n"
                        L"wire blur.0 wiggle.fill\n"
                        L"wire rendering.0 wiggle.edge\n"
                        L"wire allocate.0 wiggle.final\n"
                        L"give wiggle.0\n"
                        L"keyword SceneDraw\n") &&
           recipe.enroll(nprGraphName(drawOrder, transparency));
}

// Has no flags and so stands among the fragments with fixed names, not in the flag tables of
// createFragment's search. The halo is drawn on a cleared target of its own.
bool buildSelectionGraph() {
    GsGraphRecipe recipe;
    return recipe.build(L"part halo NPR_ObjectHalo_Selection_Graph\n"
                        L"part clear VE_ClearFragment\n"
                        L"wire clear.0 halo.final\n"
                        L"give halo.0\n"
                        L"keyword SceneDraw\n") &&
           recipe.enroll(selectionGraphName());
}

} // namespace GsFragmentsLibrary
