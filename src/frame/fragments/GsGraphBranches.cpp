// Graphs around a graph, and the effect inputs that a visual style sets.
#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "frame/agents/GsAgentChains.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/fragments/GsSketchTones.h"
#include "frame/panes/GsPaneContext.h"
#include "host/ZxCmEntityColor.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/FragmentGraph.h"
#include "render/lines/StyleOfNodes.h"
#include "render/traversal/ScriptPipeRenderer.h"
#include "worlds/GsHiddenEdgeStyle.h"

#include <array>
#include <numbers>

using namespace VYR::Graphics;

namespace GsFragmentsLibrary {

namespace {
// An unnamed base counts as having an empty name, so the graph then gets the ending alone, such as
// _GroundPlane.
const UString* nameWith(const AFragment& base, const wchar_t* ending) {
    return Intern((base.Name() ? base.Name()->Text() : KString()) + ending);
}

// Appends the part's outputs to the graph in their own order. The part that is added first
// therefore supplies the graph's Output(0), which is the one a further branch wires to its final
// input.
void addOutputs(FragmentGraph& graph, AFragment& part) {
    for (int i = 0; i < part.Outputs()->Count(); ++i)
        graph.AddGraph(part.Output(i), false);
}

void connect(AFragment& from, const UString* output, AFragment& to, const UString* input) {
    FragmentGraph::Connect(from.Output(output), to.Input(input));
}

// Gives the named input a new renderer that runs the given agent chain. A graph without that input
// is left as it is.
void setRenderer(AFragment& graph, const UString* name, const wchar_t* agents) {
    if (InParameter* input = graph.Input(name)) {
        const AutoPtr<ScriptPipeRenderer> renderer = new ScriptPipeRenderer;
        renderer->AgentChain(agents);
        input->AsRenderer(renderer.Get());
    }
}

/// The input, marked as the graph's own when asked; null when there is none.
InParameter* effectInput(AFragment& graph, const UString* name, bool notSharable) {
    InParameter* input = graph.Input(name);
    if (input)
        input->IsNotSharableParam(notSharable);
    return input;
}

/// Of 0xRRGGBB.
float3 rgbOf(uint32_t color) {
    // 0xFF8000 gives 255, 128 and 0, so about (1, 0.5, 0).
    const auto part = [&](int shift) { return float(color >> shift & 0xFF) / 255.0f; };
    return {part(16), part(8), part(0)};
}

/// Red, green, blue as the value's bytes lie; a colour without a value of its own is black.
float3 rgb(const GsColorValue& color) {
    constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
    // A true colour has red in its lowest byte, the reverse of the palette entries: 0x0000FF is
    // red here but blue in rgbOf. Kinds up to kByLayer become black, an index is masked to 0 to
    // 255 and looked up in the palette, and a kind that fits none of these stays white. The top
    // byte isn't read.
    uint32_t bytes = color.kind == GsColorValue::kTrueColor ? color.value : kWhite;
    if (color.kind <= GsColorValue::kByLayer)
        bytes = kBlack;
    else if (color.kind == GsColorValue::kIndexed)
        return rgbOf(ZxCmEntityColor::palette[color.index() & 0xFF]);
    const auto part = [&](int shift) { return float(bytes >> shift & 0xFF) / 255.0f; };
    return {part(0), part(8), part(16)};
}

// The scale is a factor on the style's own scale. The place of a file in the array is its tone, 0
// to 7.
struct SketchPattern {
    float scale;
    std::array<const wchar_t*, 8> textures;
};
// A style's prop40Value is the place in this table, and textureOfTone passes the same number to
// GsSketchTone::of, so the rows can't be reordered here alone.
constexpr SketchPattern kSketchPatterns[] = {
    {1.0f,
     {L"Graphite1.png", L"Graphite2.png", L"Graphite3.png", L"Graphite4.png", L"Graphite5.png", L"Graphite6.png",
      L"Graphite7.png", L"Graphite8.png"}},
    {3.0f,
     {L"hatchwhite.png", L"hatch0.png", L"hatch1.png", L"hatch2.png", L"hatch3.png", L"hatch4.png", L"hatch5.png",
      L"hatchblack.png"}},
    {256.0f / 3.0f,
     {L"halftonewhite.gif", L"halftone0.gif", L"halftone1.gif", L"halftone2.gif", L"halftone3.gif", L"halftone4.gif",
      L"halftone5.gif", L"halftoneblack.gif"}},
    {64.0f,
     {L"woodcut0.png", L"woodcut1.png", L"woodcut2.png", L"woodcut3.png", L"woodcut4.png", L"woodcut5.png",
      L"woodcut6.png", L"woodcut7.png"}}};

/// The host's picture of a tone, else our own.
AutoPtr<ASimpleTexture> textureOfTone(AVirtualDevice& device, int pattern, int tone) {
    const std::wstring file = kSketchPatterns[pattern].textures[size_t(tone)];
    if (AutoPtr<ASimpleTexture> texture = AcquireTexture(&device, file.c_str()))
        return texture;
    // A picture of our own is kept in the texture cache under the file name that the host had
    // nothing for. Asking first without pixels finds one that was made earlier and saves computing
    // it again.
    TextureCache& textures = *device.Caches()->Textures();
    VYR::Devices::ImageDescription description;
    if (AutoPtr<ASimpleTexture> made = textures.Acquire(&file, description, nullptr))
        return made;
    const GsSketchTone picture = GsSketchTone::of(pattern, tone);
    description.Width = description.Height = picture.size;
    description.Format = VYR::Devices::kBgra8;
    // Four bytes a pixel in this format, and no padding at the end of a row.
    description.RowPitch = picture.size * 4;
    return textures.Acquire(&file, description, picture.pixels.data());
}

void loadTone(AFragment& graph, int pattern, int tone, bool notSharable) {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    // Inputs count from 1 and tones from 0: tone 0 goes to Grayscale1, tone 7 to Grayscale8. The
    // input is marked before device and texture are checked, so the mark stays even when no
    // picture can be had.
    InParameter* input = effectInput(graph, Intern(L"Grayscale" + std::to_wstring(tone + 1)), notSharable);
    if (!device || !input)
        return;
    const AutoPtr<ASimpleTexture> texture = textureOfTone(*device, pattern, tone);
    ASamplerState* sampler = AcquireSamplerState(device, GsName::PointClamp);
    if (!texture || !sampler)
        return;
    const AutoPtr<TextureInstance> instance = new TextureInstance(texture.Get());
    instance->Sampler(sampler);
    input->AsTexture(instance.Get());
}
} // namespace

AutoPtr<AFragment> makeReflectionMap() {
    AutoPtr<AFragment> map = createFragment(GsName::VE_PlanarReflection_Map);
    if (!map)
        return map;
    // The map's inputs get names of their own, so that they can be told from inputs with the
    // common names elsewhere in the same graph. Whoever sets them afterwards has to use the new
    // names, as buildGroundEffectsBranch does with reflectionDrawAgents.
    const std::pair<const UString*, const UString*> kNames[] = {
        {GsName::simpleDrawAgents, GsName::reflectionDrawAgents},
        {GsName::DistanceEnabled, GsName::PlanarReflectionDistanceEnabled},
        {GsName::DistanceRange, GsName::PlanarReflectionDistanceRange},
        {GsName::Plane, GsName::PlanarReflectionPlane}};
    for (const auto& [from, to] : kNames)
        if (InParameter* input = map->Input(from))
            input->Name(to);
    return map;
}

AutoPtr<AFragment> buildGroundEffectsBranch(AFragment* base, bool drawOrder, AFragment* reflectionMap) {
    const AutoPtr<AFragment> effects = createFragment(groundEffectsGraphName(drawOrder));
    const AutoPtr<AFragment> map = reflectionMap ? AutoPtr<AFragment>(reflectionMap) : makeReflectionMap();
    // If a part can't be had, the caller gets its base back without the branch, which is null if
    // the base was.
    if (!base || !effects || !map)
        return base;
    // A map that the caller passed in isn't renamed here, so it must come with the input names
    // that makeReflectionMap gives.
    setFragmentParameterString(*map, GsName::reflectionDrawAgents, agentChain(GsAgentChain::kGroundEffects, drawOrder));
    // The two parts feed each other: effects supplies the clipping planes and the mirrored camera,
    // and the map returns its outputs 0 and 1 as reflection and distance.
    connect(*effects, GsName::useReflectionClippingPlane, *map, GsName::useClippingPlane);
    connect(*effects, GsName::useReflectionDoubleClippingPlane, *map, GsName::useDoubleClippingPlane);
    connect(*effects, GsName::ReflectionClippingPlane, *map, GsName::clippingPlane);
    connect(*effects, GsName::ReflectedCamera, *map, GsName::cameraReflected);
    FragmentGraph::Connect(map->Output(0), effects->Input(GsName::ReflectionMap));
    FragmentGraph::Connect(map->Output(1), effects->Input(GsName::DistanceMap));
    FragmentGraph::Connect(base->Output(0), effects->Input(GsName::final));
    const AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->Name(nameWith(*base, L"_GroundPlane"));
    // The effects come first so that Output(0) of the new graph is their result, drawn on from the
    // base. The base's outputs follow and stay reachable through the graph.
    addOutputs(*graph, *effects);
    addOutputs(*graph, *base);
    return graph;
}

AutoPtr<AFragment> buildStylizedEdgesBranch(AFragment* base) {
    const AutoPtr<AFragment> edges = createFragment(GsName::QUOR_StylizedEdges);
    if (!base || !edges)
        return base;
    FragmentGraph::Connect(base->Output(0), edges->Input(GsName::final));
    const AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->Name(nameWith(*base, L"_StylizedEdges"));
    addOutputs(*graph, *edges);
    addOutputs(*graph, *base);
    // The renderers are looked up on the new graph, not on the edges part, so this has to follow
    // addOutputs.
    setRenderer(*graph, GsName::visibleEdgeRenderer, agentChain(GsAgentChain::kVisibleEdges, false));
    setRenderer(*graph, GsName::occludedEdgeRenderer, agentChain(GsAgentChain::kOccludedEdges, false));
    return graph;
}

bool applyContrastEffect(AFragment& graph, const GsVisualStyleEx& style, bool notSharable) {
    const GsVisualStyleEx::GlobalEffectParaData& effect = style.globalEffect();
    if (InParameter* input = effectInput(graph, GsName::useContrast, notSharable))
        input->AsBool(true);
    // The style's values for contrast and brightness have their neutral point at 50: 0 becomes -1,
    // 50 becomes 0 and 100 becomes 1. The power is in tenths, so 10 becomes 1.
    const auto set = [&](const UString* name, float value) {
        if (InParameter* input = effectInput(graph, name, notSharable))
            input->AsFloat(value);
    };
    set(GsName::postContrast, float(effect.prop46Value) / 50.0f - 1.0f);
    set(GsName::postPower, float(effect.prop48Value) / 10.0f);
    set(GsName::postBrightness, float(effect.prop47Value) / 50.0f - 1.0f);
    return true;
}

bool applyTintEffect(AFragment& graph, const GsVisualStyleEx& style, bool notSharable) {
    if (InParameter* input = effectInput(graph, GsName::tintColor, notSharable))
        input->AsFloat3(rgb(style.globalEffect().prop44Color));
    return true;
}

bool applySketchTextures(AFragment& graph, const GsVisualStyleEx& style, bool notSharable) {
    const GsVisualStyleEx::GlobalEffectParaData& effect = style.globalEffect();
    // An unknown pattern number still gets rotation, scale and colour, with a factor of 1, but no
    // textures. For pattern 1 and a prop39Value of 2 the scale is 3 * 2 = 6.
    const bool known = effect.prop40Value >= 0 && effect.prop40Value < int(std::size(kSketchPatterns));
    const float scale = (known ? kSketchPatterns[effect.prop40Value].scale : 1.0f) * effect.prop39Value;
    // The style holds radians and the input takes degrees: pi / 2 becomes 90.
    if (InParameter* input = effectInput(graph, GsName::patternRotation, notSharable))
        input->AsFloat(effect.prop38Value * 180.0f / std::numbers::pi_v<float>);
    if (InParameter* input = effectInput(graph, GsName::patternScale, notSharable))
        input->AsFloat2({scale, scale});
    if (InParameter* input = effectInput(graph, GsName::fillCompMapColor, notSharable))
        input->AsFloat4(float4(rgb(effect.prop41Color), 1.0f));
    // With kEffect32 set, the tone textures stay whatever the graph already has.
    if (!known || (style.scene().effectFlags & GsVisualStyleEx::kEffect32))
        return true;
    for (int tone = 0; tone < 8; ++tone)
        loadTone(graph, effect.prop40Value, tone, notSharable);
    return true;
}

bool applyOccludedEdgeStyle(AFragment& graph, const GsPaneContext& context) {
    if (!context.view)
        return false;
    const GsVisualStyleProps::MiscData& style = context.view->visualStyle().misc();
    // Any one of the three switches turns the edges on. If none does, the graph keeps the value it
    // had.
    if (style.prop8Bit4On || style.prop14Bit64 || context.view->sceneStyle().current().ownHiddenEdges)
        setFragmentParameterBool(graph, GsName::showOccludedEdges, true);
    // Made at the first call and then shared by the graphs that come through here, so a change to
    // this object would show in all of them.
    static const AutoPtr<VYR::Graphics::StyleOfNodes> edges = new VYR::Graphics::StyleOfNodes(hiddenEdgeStyleName());
    if (InParameter* input = graph.Input(GsName::occludedEdgeStyle))
        input->AsCountedObject(edges.Get());
    return true;
}

void setToneOpRenderer(AFragment& graph, bool drawOrder) {
    setRenderer(graph, GsName::SSAORenderer, agentChain(GsAgentChain::kToneOperator, drawOrder));
}

} // namespace GsFragmentsLibrary
