// The render passes that the system adds to those of the fragment library file, as scripts.
#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/fragments/GsGraphRecipe.h"
#include "render/device/ADrawContext.h"
#include "render/device/AliasParameter.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/AScriptCallback.h"
#include "render/fragments/FragmentGraph.h"
#include "render/fragments/MarginFragments.h"
#include "render/fragments/ScriptFragment.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/objects/ObjModel.h"

#include <array>
#include <span>
#include <sstream>

using namespace VYR::Graphics;
using VYR::Utilities::BaseByPassMarginFragment;
using VYR::Utilities::EmptyMarginFragment;

namespace GsFragmentsLibrary {

namespace {
// One input or output of a script. kOwn marks an input as not sharable, so that each graph keeps
// its own value. With kAlias, makeScript adds an output that stands for the input itself; the
// depth buffers use it, so that a following pass can be wired to the same buffer.
struct Port {
    const wchar_t* name;
    int type;
    enum Trait { kPlain, kOwn, kAlias } trait = kPlain; ///< kAlias: an input that is handed on as an output too
};

// A whole pass as constant data, which makeScript turns into a fragment. The spans point at the
// Port arrays and don't copy them, so the arrays have to live as long as the Script; here both are
// constants. In the commands, @name refers to a parameter of the fragment, and names made with
// Declare are local to the script.
struct Script {
    const wchar_t* name;
    const wchar_t* description;
    bool standardParameters; ///< those of every pass over a world: target and pipeline
    std::span<const Port> inputs;
    std::span<const Port> outputs;
    const wchar_t* commands; ///< one a line, words parted by blanks, "" for an empty argument
};

// Splits each line at blanks into a command and its arguments. An argument can't contain a blank
// itself, which is why colours and lists of agents are written with commas alone.
void addCommands(ScriptFragment& script, const wchar_t* text) {
    std::wistringstream lines(text);
    for (std::wstring line; std::getline(lines, line);) {
        std::wistringstream words(line);
        std::array<std::wstring, 1 + ScriptFragment::kMaxArguments> word;
        // Null marks an argument that wasn't given, and that differs from an empty one: for the
        // line Clear "" 1.0 0 the entries are Clear, an empty string, 1.0 and 0, followed by
        // nulls. The pointers lead into word, so they hold just for this round of the loop.
        std::array<const wchar_t*, 1 + ScriptFragment::kMaxArguments> given{};
        for (size_t i = 0; i < word.size() && words >> word[i]; ++i)
            given[i] = word[i] == L"\"\"" ? L"" : word[i].c_str();
        // Blank lines give no command. Seven entries are passed on, the command and six arguments,
        // which has to agree with kMaxArguments.
        if (given[0])
            script.AddCommand(given[0], given[1], given[2], given[3], given[4], given[5], given[6]);
    }
}

// Builds a fragment from its description. The order in which parameters are added settles their
// places: the standard ones, then the inputs with the alias outputs among them, then the listed
// outputs. Recipes that wire by number and code that asks for Output(0) depend on that order.
AutoPtr<ScriptFragment> makeScript(const Script& from) {
    AutoPtr<ScriptFragment> script = new ScriptFragment;
    script->Name(Intern(from.name));
    script->NumericProperty(20);
    script->Description(from.description);
    script->FragmentType(16);
    // Names that a script uses without listing them, such as @world, @camera, @viewport or
    // @drawAgents, come from these two calls. Without them such commands would have no parameter
    // to refer to.
    if (from.standardParameters) {
        script->AddStdTargetParameters();
        script->AddStdPipelineParameters();
    }
    for (const Port& port : from.inputs) {
        InParameter* input = newInParameter(*script, Intern(port.name), port.type);
        input->IsNotSharableParam(port.trait == Port::kOwn);
        // The alias wraps the input that was just made, so a value set there is what a reader of
        // the output sees.
        if (port.trait == Port::kAlias)
            script->Outputs()->Add(new AliasParameter(input));
    }
    for (const Port& port : from.outputs)
        newOutParameter(*script, Intern(port.name), port.type);
    addCommands(*script, from.commands);
    return script;
}

bool registerFragment(AFragment* fragment) { return ObjModel::Factory().AddObject(fragment->Name(), fragment); }

constexpr Port kTargetOutput[] = {{L"output", kTarget}};
// For scripts with the standard parameters, which already bring the output that HAND_ON sets; only
// the renderer has to be added.
constexpr Port kRendererOutput[] = {{L"rendererOut", kRenderer}};
// For a script without the standard parameters, which has to list its picture output itself.
constexpr Port kPictureAndRenderer[] = {{L"output", kTarget}, {L"rendererOut", kRenderer}};

// The pieces below are string literals that the compiler joins to those around them, so each must
// end with a line break. This one has to come first, because the others use localRenderer. A
// renderer given by the caller wins over the default, which the registering graph wires to a
// pipeline renderer.
#define CHOOSE_RENDERER                                                                                                \
    L"Declare localRenderer ScriptPipeRenderer\n"                                                                      \
    L"If @renderer\n"                                                                                                  \
    L"SetParameter localRenderer @renderer\n"                                                                          \
    L"Else\n"                                                                                                          \
    L"SetParameter localRenderer @defaultRenderer\n"                                                                   \
    L"EndIf\n"                                                                                                         \
    L"SetRenderer localRenderer\n"
// Sets the two values just when they are given, so that a renderer which already has its own keeps
// them.
#define IMPOSTERS                                                                                                      \
    L"If @imposterEffect\n"                                                                                            \
    L"SetRenderParameter localRenderer ImposterEffect @imposterEffect\n"                                               \
    L"EndIf\n"                                                                                                         \
    L"If @imposterMesh\n"                                                                                              \
    L"SetRenderParameter localRenderer ImposterMesh @imposterMesh\n"                                                   \
    L"EndIf\n"
// Declares localSceneTarg, which HAND_ON later needs: the caller's @final if there is one, else a
// temporary target made after @finalDesc.
#define BIND_TARGETS                                                                                                   \
    L"AssignTarget localSceneTarg @final @finalDesc\n"                                                                 \
    L"SetTarget 0 localSceneTarg\n"                                                                                    \
    L"SetViewport @viewport\n"                                                                                         \
    L"SetDepthStencil @depthstencil\n"
// A target that the caller gave holds the picture so far and mustn't be cleared. A new one becomes
// white. If a depth buffer was given, its content belongs to the scene and stays, which the two
// empty arguments say; otherwise depth goes to 1 and stencil to 0 as well.
#define CLEAR_OWN_TARGET                                                                                               \
    L"IfNot @final\n"                                                                                                  \
    L"If @depthstencil\n"                                                                                              \
    L"Clear 1.0,1.0,1.0,1.0 \"\" \"\"\n"                                                                               \
    L"Else\n"                                                                                                          \
    L"Clear 1.0,1.0,1.0,1.0 1.0 0\n"                                                                                   \
    L"EndIf\n"                                                                                                         \
    L"EndIf\n"
// Over the scene, but bodies hide their own far sides.
#define USE_OWN_DEPTH                                                                                                  \
    L"SetDepthStencil @contentDepth\n"                                                                                 \
    L"Clear \"\" 1.0 0\n"                                                                                              \
    L"Declare contentState stateSetter\n"                                                                              \
    L"SetStateCommand SetStateParameter contentState SetBlendEnable false\n"                                           \
    L"SetStateCommand SetStateParameter contentState DepthEnable true\n"                                               \
    L"SetStateCommand SetStateParameter contentState DepthWriteEnable true\n"                                          \
    L"SetStateCommand SetStateParameter contentState DepthFunction LessEqual\n"                                        \
    L"SetStateCommand CommitNewState contentState\n"
// Ends a pass: hands the picture and the renderer to the next one and unbinds the depth buffer, so
// that it is free for other use. Needs the locals of CHOOSE_RENDERER, or a localRenderer declared
// by hand, and those of BIND_TARGETS.
#define HAND_ON                                                                                                        \
    L"SetParameter @output localSceneTarg\n"                                                                           \
    L"SetParameter @rendererOut localRenderer\n"                                                                       \
    L"SetDepthStencil \"\"\n"

constexpr Port kAllocateInputs[] = {{L"final", kTarget}, {L"finalDesc", kTarget}};
// A target that is passed in goes through untouched. Only one that was allocated here is cleared,
// to transparent black, since a new buffer has no defined content. Depth and stencil aren't
// cleared.
constexpr Script kAutoAllocateFinal = {L"QUOR_AutoAllocateFinal",
                                       L"automatically allocates a temporary buffer if @final is null",
                                       false,
                                       kAllocateInputs,
                                       kTargetOutput,
                                       L"AssignTarget localTarget @final @finalDesc\n"
                                       L"SetTarget 0 localTarget\n"
                                       L"IfNot @final\n"
                                       L"Clear 0.0,0.0,0.0,0.0 \"\" \"\"\n"
                                       L"EndIf\n"
                                       L"SetParameter @output localTarget\n"};

// compwithfinal is kOwn, so that one graph can blend while another overwrites, though both use
// this fragment.
constexpr Port kFinalInputs[] = {{L"scene", kTarget}, {L"final", kTarget}, {L"compwithfinal", kBool, Port::kOwn}};
// Draws @scene over the whole of @final with one quad. With compwithfinal the scene's alpha blends
// it in: at alpha 0.25 the result is a quarter scene and three quarters of what was there. Without
// it the quad replaces the content. The texture is taken off again at the end, because a target
// can't be read as a texture and drawn to at the same time.
constexpr Script kFinalFragment = {
    L"QUOR_FinalFragment",
    L"Swapchain target renderer for off-screen texture",
    false,
    kFinalInputs,
    kTargetOutput,
    L"SetTarget 0 @final\n"
    L"SetEffect FinalEffect_FinalFragment FinalFragment\n"
    L"SetTexture FinalEffect_FinalFragment gScene \"\" @scene\n"
    L"SetEffectParameter FinalEffect_FinalFragment SceneSampler PointClamp\n"
    L"If @compwithfinal\n"
    L"Declare localStateSetter_final stateSetter\n"
    L"SetStateCommand SetStateParameter localStateSetter_final DepthEnable false\n"
    L"SetStateCommand SetStateParameter localStateSetter_final SetBlendEnable true 0\n"
    L"SetStateCommand SetStateParameter localStateSetter_final SourceBlend SourceAlpha 0\n"
    L"SetStateCommand SetStateParameter localStateSetter_final DestinationBlend InvSourceAlpha 0\n"
    L"SetStateCommand SetStateParameter localStateSetter_final AlphaDestinationBlend InvSourceAlpha 0\n"
    L"SetStateCommand SetStateParameter localStateSetter_final CullMode ECullNone\n"
    L"SetStateCommand CommitNewState localStateSetter_final\n"
    L"Render Quad false\n"
    L"SetStateCommand RestorePreviousState localStateSetter_final\n"
    L"Else\n"
    L"Render Quad\n"
    L"EndIf\n"
    L"SetTexture FinalEffect_FinalFragment gScene \"\" \"\"\n"
    L"SetParameter @output @final\n"
    L"RestoreOverrideEffect\n"};

// No description for a new target is needed, as the copy takes its measure from @final itself.
constexpr Port kCaptureInputs[] = {
    {L"final", kTarget}, {L"enableBackgroundCapture", kBool}, {L"backgroundColor", kFloat4}};
// The picture passes through unchanged; what matters is the side effect of the callback.
// localTarget is first set to null, so that a copy from an earlier run isn't handed over again.
// The callback runs in each case, with null when capturing is off or there is no @final, and
// thereby also removes an old background.
constexpr Script kCaptureBackground = {L"QUOR_CaptureBackgroundFragment",
                                       L"Copy a render target to a local target and setup for fade and wipeout",
                                       false,
                                       kCaptureInputs,
                                       kTargetOutput,
                                       L"Declare nullTarget target\n"
                                       L"Declare localTarget target\n"
                                       L"SetParameter localTarget nullTarget\n"
                                       L"If @enableBackgroundCapture\n"
                                       L"If @final\n"
                                       L"AcquireTarget localTarget @final @final\n"
                                       L"CopyTarget @final localTarget\n"
                                       L"EndIf\n"
                                       L"EndIf\n"
                                       L"Call QUOR_SetupBackgroundCallback @backgroundColor localTarget\n"
                                       L"SetParameter @output @final\n"};

// There are two depth buffers: depthstencil is the scene's and is handed on as an output,
// contentDepth is the one that the pane clears and fills for its own bodies.
constexpr Port kDirectInputs[] = {{L"dummy", kTarget},        {L"depthstencil", kTarget, Port::kAlias},
                                  {L"contentDepth", kTarget}, {L"defaultRenderer", kRenderer},
                                  {L"renderer", kRenderer},   {L"overrideStyleGraph", kCountedObject}};
// Draws in two rounds. While the world is rendered, transparent objects are collected in
// transpList, and they are drawn after the opaque ones, tested against their depth but without
// writing any, so that they don't hide one another. BIND_TARGETS binds the scene's depth and
// USE_OWN_DEPTH then replaces it, so they must stay in this order. The two states are restored in
// the reverse order of their setting.
constexpr Script kDrawDirectPane = {
    L"QUOR_DrawDirectPaneFragment_Imp",
    L"Full render pass of all world objects to given target",
    true,
    kDirectInputs,
    kRendererOutput,
    CHOOSE_RENDERER L"SetRenderParameter localRenderer MultiThreaded @multiThreaded\n"
                    L"SetRenderParameter localRenderer StyleGraph @overrideStyleGraph\n"
                    L"Declare transpList TraversalStateList\n"
                    L"SetRenderParameter localRenderer TransparencyList "
                    L"transpList\n" IMPOSTERS BIND_TARGETS CLEAR_OWN_TARGET USE_OWN_DEPTH L"SetCamera @camera\n"
                    L"Render @world\n"
                    L"Declare localStateSetter_transp2 stateSetter\n"
                    L"SetStateCommand SetRenderState localStateSetter_transp2 BlendMultOver\n"
                    L"SetStateCommand SetStateParameter localStateSetter_transp2 DepthWriteEnable false\n"
                    L"SetStateCommand SetStateParameter localStateSetter_transp2 CullMode ECullNone\n"
                    L"SetStateCommand CommitNewState localStateSetter_transp2\n"
                    L"Render transpList\n"
                    L"SetStateCommand RestorePreviousState localStateSetter_transp2\n"
                    L"SetStateCommand RestorePreviousState contentState\n" HAND_ON};

// World, camera and threading are listed here because this pass goes without the standard
// parameters: it draws into toneMappingMaskTarget and has no use for a @final. No command reads
// previousScript; the margin fragment below is made with an input of that name.
constexpr Port kMaskInputs[] = {{L"world", kWorld},
                                {L"camera", kCamera},
                                {L"previousScript", kTarget},
                                {L"toneMappingMaskTarget", kTarget},
                                {L"depthstencil", kTarget},
                                {L"multiThreaded", kBool},
                                {L"defaultRenderer", kRenderer},
                                {L"renderer", kRenderer}};
// Draws the world with one effect for everything into a mask that starts at 0. The depth test uses
// the buffer that is already filled and doesn't write to it, so a hidden surface leaves no mark.
// State, effect and viewport are put back afterwards, the last to the full target, as later passes
// would inherit them otherwise.
constexpr Script kToneMappingMask = {
    L"QUOR_ToneMappingMaskMarginFragment_Imp",
    L"Tone mapping mask",
    false,
    kMaskInputs,
    kPictureAndRenderer,
    CHOOSE_RENDERER L"SetRenderParameter localRenderer MultiThreaded @multiThreaded\n"
                    L"SetTarget 0 @toneMappingMaskTarget\n"
                    L"SetDepthStencil @depthstencil\n"
                    L"Clear 0.0,0.0,0.0,0.0\n"
                    L"Declare localState stateSetter\n"
                    L"SetStateCommand SetStateParameter localState DepthWriteEnable false\n"
                    L"SetStateCommand SetStateParameter localState DepthEnable true\n"
                    L"SetStateCommand SetStateParameter localState DepthFunction LessEqual\n"
                    L"SetStateCommand CommitNewState localState\n"
                    L"SetEffect ToneMappingMaskEffect Tessaro_ToneMappingMask\n"
                    L"SetCamera @camera\n"
                    L"Render @world\n"
                    L"SetStateCommand RestorePreviousState localState\n"
                    L"RestoreOverrideEffect\n"
                    L"SetViewport 0.0,0.0,1.0,1.0\n"
                    L"SetParameter @output @toneMappingMaskTarget\n"
                    L"SetParameter @rendererOut localRenderer\n"
                    L"SetDepthStencil \"\"\n"};

// Each kind of edge has its own switch, style and renderer. A missing renderer falls back on
// defaultRenderer.
constexpr Port kEdgesInputs[] = {{L"showVisibleEdges", kBool},
                                 {L"visibleEdgeStyle", kCountedObject},
                                 {L"showOccludedEdges", kBool},
                                 {L"occludedEdgeStyle", kCountedObject},
                                 {L"occludedExtraBias", kInt},
                                 {L"defaultRenderer", kRenderer},
                                 {L"visibleEdgeRenderer", kRenderer},
                                 {L"occludedEdgeRenderer", kRenderer},
                                 {L"depthstencil", kTarget, Port::kAlias}};
// Draws the world up to twice, first the occluded edges and then the visible ones over them. The
// depth test separates the two: where the buffer holds 0.4, an edge at 0.6 passes Greater and
// counts as occluded, while one at 0.4 passes LessEqual. Without renderers of their own, both
// locals stand for the same default renderer. That is why bias and pass flag are saved and set
// back before the visible round, which would otherwise run with the values for occluded edges.
constexpr Script kStylizedEdges = {L"QUOR_StylizedEdges",
                                   L"Render stylized edges, both visible and occluded.",
                                   true,
                                   kEdgesInputs,
                                   kRendererOutput,
                                   L"Declare localRenderer ScriptPipeRenderer\n"
                                   L"Declare localRenderer2 ScriptPipeRenderer\n"
                                   L"If @visibleEdgeRenderer\n"
                                   L"SetParameter localRenderer @visibleEdgeRenderer\n"
                                   L"Else\n"
                                   L"SetParameter localRenderer @defaultRenderer\n"
                                   L"EndIf\n"
                                   L"If @occludedEdgeRenderer\n"
                                   L"SetParameter localRenderer2 @occludedEdgeRenderer\n"
                                   L"Else\n"
                                   L"SetParameter localRenderer2 @defaultRenderer\n"
                                   L"EndIf\n"
                                   L"SetRenderParameter localRenderer MultiThreaded @multiThreaded\n"
                                   L"SetRenderParameter localRenderer2 MultiThreaded @multiThreaded\n" BIND_TARGETS
                                       CLEAR_OWN_TARGET L"SetCamera @camera\n"
                                   L"Declare occludedStateSetter stateSetter\n"
                                   L"SetStateCommand SetStateParameter occludedStateSetter DepthFunction Greater\n"
                                   L"SetStateCommand SetStateParameter occludedStateSetter DepthWriteEnable false\n"
                                   L"SetStateCommand CommitNewState occludedStateSetter\n"
                                   L"If @showOccludedEdges\n"
                                   L"Declare originalBias int 0\n"
                                   L"GetRenderParameter localRenderer2 occludedLineExtraBias originalBias\n"
                                   L"SetRenderParameter localRenderer2 occludedLineExtraBias @occludedExtraBias\n"
                                   L"Declare originalFlag int 0\n"
                                   L"GetRenderParameter localRenderer2 occludedEdgePassFlag originalFlag\n"
                                   L"SetRenderParameter localRenderer2 occludedEdgePassFlag 100\n"
                                   L"SetRenderParameter localRenderer2 StyleGraph @occludedEdgeStyle\n"
                                   L"SetRenderer localRenderer2\n"
                                   L"Render @world\n"
                                   L"SetRenderParameter localRenderer2 occludedLineExtraBias originalBias\n"
                                   L"SetRenderParameter localRenderer2 occludedEdgePassFlag originalFlag\n"
                                   L"EndIf\n"
                                   L"Declare visibleStateSetter stateSetter\n"
                                   L"SetStateCommand SetStateParameter visibleStateSetter DepthFunction LessEqual\n"
                                   L"SetStateCommand SetStateParameter visibleStateSetter DepthWriteEnable true\n"
                                   L"SetStateCommand CommitNewState visibleStateSetter\n"
                                   L"If @showVisibleEdges\n"
                                   L"SetRenderParameter localRenderer StyleGraph @visibleEdgeStyle\n"
                                   L"SetRenderer localRenderer\n"
                                   L"Render @world\n"
                                   L"EndIf\n"
                                   L"SetStateCommand RestorePreviousState occludedStateSetter\n" HAND_ON};

// cullingObj switches the first round on, which tests boxes against the scene's depthstencil. The
// symbols themselves are drawn with contentDepth, so the scene's depth doesn't cut into them.
constexpr Port kSymbolInputs[] = {{L"cullingObj", kBool}, {L"depthstencil", kTarget}, {L"contentDepth", kTarget}};
// First only the depth of what hides symbols, then the symbols.
constexpr Script kSymbolPane = {
    L"QUOR_SymbolPaneFragment",
    L"Render pass of world objects in symbol pane to given target",
    true,
    kSymbolInputs,
    {},
    L"SetDepthStencil @depthstencil\n"
    L"SetCamera @camera\n"
    L"If @cullingObj\n"
    L"Declare depthEnableState stateSetter\n"
    L"SetStateCommand SetRenderState depthEnableState ZLessEqualNoW\n"
    L"SetStateCommand SetRenderState depthEnableState ColorOff\n"
    L"SetStateCommand CommitNewState depthEnableState\n"
    L"SetRenderer ScriptPipeRenderer RealizeBoxAgent,SwapAgent,GsGroupNodeOcclusionAgent,DrawAgent\n"
    L"Render @world\n"
    L"SetStateCommand RestorePreviousState depthEnableState\n"
    L"EndIf\n" USE_OWN_DEPTH L"SetRenderer ScriptPipeRenderer @drawAgents\n"
    L"Render @world\n"
    L"SetStateCommand RestorePreviousState contentState\n"};

// The depth buffer is the result of this pass, so it has to be an alias: the graph then offers the
// filled buffer as an output.
constexpr Port kDepthInputs[] = {{L"depthstencil", kTarget, Port::kAlias},
                                 {L"defaultRenderer", kRenderer},
                                 {L"renderer", kRenderer},
                                 {L"overrideStyleGraph", kCountedObject},
                                 {L"sceneStyleID", kInt}};
// Colour writing is off, so the target stays as it is and just the depth is filled. The pieces
// include no clearing, because initDepthOnlyFragment wires a clearing fragment in front of @final.
// The state is committed before the targets are bound and restored after the world is drawn.
constexpr Script kDepthOnly = {
    L"QUOR_DepthOnlyFragment_Imp",
    L"Render the depth buffer only for the scene",
    true,
    kDepthInputs,
    kRendererOutput,
    CHOOSE_RENDERER L"SetRenderParameter localRenderer MultiThreaded @multiThreaded\n"
                    L"SetRenderParameter localRenderer OccurrencePath @occurrencePath\n"
                    L"SetRenderParameter localRenderer StyleGraph @overrideStyleGraph\n"
                    L"SetRenderParameter localRenderer SceneStyleID "
                    L"@sceneStyleID\n" IMPOSTERS L"Declare localStateSetter stateSetter\n"
                    L"SetStateCommand SetStateParameter localStateSetter SetBlendEnable false\n"
                    L"SetStateCommand SetStateParameter localStateSetter DepthWriteEnable true\n"
                    L"SetStateCommand SetStateParameter localStateSetter DepthEnable true\n"
                    L"SetStateCommand SetStateParameter localStateSetter DepthFunction LessEqual\n"
                    L"SetStateCommand SetRenderState localStateSetter ColorOff\n"
                    L"SetStateCommand CommitNewState localStateSetter\n" BIND_TARGETS L"SetCamera @camera\n"
                    L"Render @world\n"
                    L"SetStateCommand RestorePreviousState localStateSetter\n" HAND_ON};

/// Keeps background colour and captured background on the draw context, where fading and wiping out find them.
class SetUpBackgroundCallback : public AScriptCallback {
public:
    // There is nothing to copy, as the callback keeps its results on the draw context and has no
    // members.
    SetUpBackgroundCallback* Clone() override { return new SetUpBackgroundCallback; }
    // Called by the script of QUOR_CaptureBackgroundFragment, with the colour first and the
    // captured target second. The interpreter must have a draw context, as it is used without a
    // test.
    bool invoke(ScriptInterpreter* interpreter, AParameter* first, AParameter* second) override {
        static const UString* const attachment = Intern(L"BackgroundAttachment");
        ADrawContext& context = *interpreter->DrawContext();
        if (first)
            context.BackgroundColor(first->AsFloat4());
        // Stays null when there is no second argument, no captured target, or a texture that isn't
        // a target. Setting null below then replaces the background of an earlier frame, so that
        // fading doesn't use an outdated one.
        ATarget* target = nullptr;
        if (second && second->Type() == kTarget)
            target = second->AsTarget();
        else if (second && second->Type() == kTexture && second->AsTexture())
            target = dynamic_cast<ATarget*>(second->AsTexture()->TheTexture());
        context.SetRefCountedAttachment(attachment, target);
        return true;
    }
};

/// Marks in a script where something begins, for whoever debugs it.
class GsPixBeginEvent : public AScriptCallback {
public:
    GsPixBeginEvent* Clone() override { return new GsPixBeginEvent; }
    // Does no work of its own; it fails when the script gives no name for the marked section.
    bool invoke(ScriptInterpreter*, AParameter* name, AParameter*) override { return name != nullptr; }
};
class GsPixEndEvent : public AScriptCallback {
public:
    GsPixEndEvent* Clone() override { return new GsPixEndEvent; }
    bool invoke(ScriptInterpreter*, AParameter*, AParameter*) override { return true; }
};

// Adds nothing but its name to the base class. registerWithMargin puts its output beside those of
// the drawing script.
class QUOR_DrawDirectPaneFragmentMarginFragment : public EmptyMarginFragment {
    VYR_INTERFACE(QUOR_DrawDirectPaneFragmentMarginFragment, EmptyMarginFragment,
                  L"QUOR_DrawDirectPaneFragmentMarginFragment")
    QUOR_DrawDirectPaneFragmentMarginFragment() { Name(GsName::QUOR_DrawDirectPaneFragment_TileMargin); }
    QUOR_DrawDirectPaneFragmentMarginFragment* Clone() override {
        return new QUOR_DrawDirectPaneFragmentMarginFragment(*this);
    }
};

class ToneMappingMaskMarginFragment : public BaseByPassMarginFragment {
    VYR_INTERFACE(ToneMappingMaskMarginFragment, BaseByPassMarginFragment, L"QUOR_ToneMappingMaskFragment")
    ToneMappingMaskMarginFragment() : BaseByPassMarginFragment(GsName::previousScript) {
        Name(GsName::ToneMappingMaskMarginFragment_TileMargin);
    }
    ToneMappingMaskMarginFragment* Clone() override { return new ToneMappingMaskMarginFragment(*this); }
};

/// A graph of the script, with a renderer of its own, and what tells how much margin a tile needs.
bool registerWithMargin(const UString* name, const Script& description, AutoPtr<AFragment> margin) {
    // The script keeps its own name, which ends in _Imp, and isn't registered itself. What the
    // factory gets is the graph around it, under the name without that ending.
    const AutoPtr<ScriptFragment> script = makeScript(description);
    GsGraphRecipe recipe;
    recipe.provide(L"draw", script.Get());
    recipe.provide(L"margin", margin.Get());
    // The pipeline renderer goes to defaultRenderer, which CHOOSE_RENDERER uses when the caller
    // sets none. The script's outputs come first and keep their places; the margin follows as the
    // last output. If a part can't be had, build returns false and nothing is registered.
    return recipe.build(L"part pipeline VE_PipelineRenderer\n"
                        L"wire pipeline.0 draw.defaultRenderer\n"
                        L"give draw.*\n"
                        L"give margin.0\n"
                        L"keyword SceneDraw\n") &&
           recipe.enroll(name, script->NumericProperty());
}
} // namespace

// Callbacks are registered under a name, because scripts refer to them by name, as Call does.
void registerScriptEvents() {
    ObjModel::Factory().AddObject(GsName::GsPixBeginEvent, new GsPixBeginEvent);
    ObjModel::Factory().AddObject(GsName::GsPixEndEvent, new GsPixEndEvent);
}

// The temporary pointer lives until the end of the statement, so the script is still there while
// the factory takes it.
bool initAutoAllocateFinal() { return registerFragment(makeScript(kAutoAllocateFinal).Get()); }

bool initFinalFragment() { return registerFragment(makeScript(kFinalFragment).Get()); }

bool initCaptureBackground() {
    // Two statements rather than one condition, so that the callback is registered even if the
    // script was refused. The script calls it by name and needs both.
    const bool script = registerFragment(makeScript(kCaptureBackground).Get());
    const bool callback =
        ObjModel::Factory().AddObject(GsName::QUOR_SetupBackgroundCallback, new SetUpBackgroundCallback);
    return script && callback;
}

bool initDrawDirectPaneFragment() {
    return registerWithMargin(GsName::QUOR_DrawDirectPaneFragment, kDrawDirectPane,
                              new QUOR_DrawDirectPaneFragmentMarginFragment);
}

bool initToneMappingMaskFragment() {
    return registerWithMargin(Intern(L"QUOR_ToneMappingMaskFragment"), kToneMappingMask,
                              new ToneMappingMaskMarginFragment);
}

bool initStylizedEdges() {
    const AutoPtr<ScriptFragment> script = makeScript(kStylizedEdges);
    // A Port has no default value, so it is set on the finished script, before registering, and
    // graphs made from the prototype start with it.
    setFragmentParameterInt(*script, GsName::occludedExtraBias, 16);
    return registerFragment(script.Get());
}

bool initSymbolPaneFragment() { return registerFragment(makeScript(kSymbolPane).Get()); }

bool initDepthOnlyFragment() {
    const AutoPtr<ScriptFragment> script = makeScript(kDepthOnly);
    // Set for the same reason as the bias above: tables of ports carry no values, and without this
    // the input would start without one.
    setFragmentParameterInt(*script, GsName::sceneStyleID, -1);
    GsGraphRecipe recipe;
    recipe.provide(L"draw", script.Get());
    // The target runs through three parts: allocate supplies one if the caller has none, clear
    // empties it, and draw gets it as its @final. Giving draw's outputs is enough, as the other
    // parts hang on its inputs by wires. QUOR_AutoAllocateFinal is fetched by name, so
    // initAutoAllocateFinal has to run before this. Unlike registerWithMargin, this passes no
    // numeric property to enroll, so the graph gets 0.
    return recipe.build(L"part allocate QUOR_AutoAllocateFinal\n"
                        L"part clear VE_ClearFragment\n"
                        L"part pipeline VE_PipelineRenderer\n"
                        L"wire allocate.output clear.final\n"
                        L"wire pipeline.0 draw.defaultRenderer\n"
                        L"wire clear.output draw.final\n"
                        L"give draw.*\n") &&
           recipe.enroll(GsName::QUOR_DepthOnlyFragment);
}

} // namespace GsFragmentsLibrary
