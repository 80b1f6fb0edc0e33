/*
 * Assembles a shader graph for diffuse light and shadow on transparent material and hands out
 * instances of the effect built from it. A request looks in the device's effect cache first; on a
 * miss the parts are made by name, wired and folded into one graph. Light runs from the selector
 * through irradiance and the Lambert term into a sum, the combiner adds the ambient share, and the
 * alpha test ends the chain. The system's own parts have to be registered before any part is made.
 */
#include "frame/fragments/AdvancedTranspMaterialEffect.h"

#include "frame/fragments/FragmentParameters.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/ShadeFragment.h"
#include "render/fragments/FragmentGraph.h"
#include "render/objects/ObjModel.h"

#include <array>
#include <initializer_list>
#include <mutex>

using namespace VYR::Devices;

namespace VYR::Tessaro {

EffectInstance* AdvancedTranspMaterialEffect::CreateInstance() {
    return new AdvancedTranspMatEffectInstance(this, NextInstanceNumber());
}

} // namespace VYR::Tessaro

namespace {

const UString* const kEffectName = Intern(L"ATME_Diff");

struct Port {
    const wchar_t* name;
    int type;
    // Used for kFloat ports without a semantic; makeFragment passes over it for the others.
    float value = 0;
    const wchar_t* semantic = nullptr; ///< the drawing gives the value
};

// Turns a shadow fraction into the share of light left, with a sharp edge: 0.02 gives 0.98, but
// 0.04 already gives 0.
constexpr const wchar_t* kShadowCheck = LR"(
float ShadowChk(float sf) { return sf > 0.03 ? 0.0 : 1.0 - sf; }
)";
// The summed share of light becomes the opacity: 0.5 with an extra alpha of 0.8 gives 0.4, and a
// pixel whose share is below 0.01 is dropped. The unlit factor scales the ambient term alone.
constexpr const wchar_t* kCombine = LR"(
float4 ATMCombine(float Ka, float3 La, float3 Ea, float Kd, float3 Cd, float sf, float3 Ld, float4 extra, float unlit) {
    float t = lerp(0.0, 1.0, sf);
    clip(t - 0.01);
    return float4(unlit * Ka * Cd * (La + Ea) + Kd * Cd * Ld, t * extra.a);
}
)";

// The result has inputs only; the caller adds the outputs and, where the part has code of its own,
// the sources.
AutoPtr<ShadeFragment> makeFragment(const wchar_t* name, int type, const wchar_t* keyword, const wchar_t* description,
                                    std::initializer_list<Port> inputs) {
    const AutoPtr<ShadeFragment> fragment = new ShadeFragment(0);
    fragment->Name(Intern(name));
    fragment->FragmentType(type);
    fragment->AddKeyword(Intern(keyword));
    fragment->Description(description);
    for (const Port& port : inputs) {
        InParameter* input = newInParameter(*fragment, Intern(port.name), port.type);
        if (port.type == kFloat && !port.semantic)
            input->AsFloat(port.value);
        if (port.semantic)
            input->Category(Intern(port.semantic));
    }
    return fragment;
}

void addSources(ShadeFragment& fragment, const wchar_t* text, const wchar_t* function) {
    // One text serves all three entries, so a change to it has to stay valid in HLSL for both
    // versions and in Cg.
    for (const auto& [language, version] : {std::pair(L"HLSL", 9.0f), {L"HLSL", 10.0f}, {L"Cg", 2.1f}})
        fragment.AddSource(new SourceImplementation(L"VYRRenderer", language, version, 0, text, function));
}

/// The system's own parts, beside those of the render library.
void registerFragments() {
    const auto add = [](const AutoPtr<ShadeFragment>& fragment) {
        ObjModel::Factory().AddObject(fragment->Name(), fragment.Get());
    };
    static std::once_flag once;
    // The factory outlives a single build, and this runs again for each further device or after a
    // failed build. The flag keeps the parts from being added twice.
    std::call_once(once, [&] {
        // The render library sums its inputs up over the lights that the selector names.
        const auto sum =
            makeFragment(L"accumLightShadow", 5, L"plumbing", L"accumulates  diffuse & shadow frac of irradiance",
                         {{L"scaledDiffuse", kFloat3}, {L"shadowFrac", kFloat}, {L"selector", kString}});
        newOutParameter(*sum, Intern(L"scaledDiffuse"), kFloat3);
        newOutParameter(*sum, Intern(L"shadowFrac"), kFloat);
        sum->NumericProperty(20);
        add(sum);
        const auto check =
            makeFragment(L"shadowChecker", 13, L"shadowChecker", L"Shadow checker", {{L"shadowFrac", kFloat, 1}});
        newOutParameter(*check, check->Name(), kFloat);
        addSources(*check, kShadowCheck, L"ShadowChk");
        add(check);
        // The ports stand in the order of ATMCombine's parameters and have their types. Their
        // names differ, so keep the two lists in step.
        const auto combiner = makeFragment(L"ATMCombiner", 13, L"combiner", L"Advanced transparency material combiner.",
                                           {{L"AmbientLevel", kFloat, 1},
                                            {L"ambientIn", kFloat3},
                                            {L"AmbientEnv", kFloat3},
                                            {L"DiffuseLevel", kFloat, 1},
                                            {L"DiffuseColor", kFloat3},
                                            {L"invertedShadowFrac", kFloat},
                                            {L"DiffuseLight", kFloat3},
                                            {L"Extra", kFloat4, 0, L"ExtraColorAndAlpha"},
                                            {L"UnlitScale", kFloat, 0, L"UnlitScale"}});
        newOutParameter(*combiner, combiner->Name(), kFloat4);
        addSources(*combiner, kCombine, L"ATMCombine");
        add(combiner);
    });
}

/// Gives every input of that name in the graph another one.
void renameFragmentInputs(FragmentGraph& graph, const UString* name, const UString* other) {
    for (int i = graph.PartCount() - 1; i >= 0; --i) {
        // A nested graph is entered rather than renamed itself, so the new name reaches the parts
        // that hold the inputs.
        if (auto* nested = dynamic_cast<FragmentGraph*>(graph.Part(i)))
            renameFragmentInputs(*nested, name, other);
        else if (InParameter* input = graph.Part(i)->Input(name))
            input->Name(other);
    }
}

AutoPtr<FragmentGraph> graphOver(OutParameter* output, const wchar_t* name) {
    const AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->Name(Intern(name));
    graph->AddGraph(output);
    return graph;
}

struct Look {
    AutoPtr<FragmentGraph> graph;
    // Also wired into the graph; the effect's Initialize takes it separately as well.
    AutoPtr<AFragment> faceForward;
};

/// Empty when a part is missing.
Look buildLook() {
    // The values index both names and parts, so the names below have to keep this order, and a new
    // part goes before kPartCount.
    enum Part {
        kFaceForward,
        kSelector,
        kIrradiance,
        kHalfVector,
        kGeometry,
        kLambert,
        kAlphaTest,
        kSum,
        kCheck,
        kCombiner,
        kPartCount
    };
    static constexpr const wchar_t* names[kPartCount] = {L"faceForwardIntrinsicConditional",
                                                         L"lightSelector8",
                                                         L"irradiance",
                                                         L"HVector",
                                                         L"shaderGeom",
                                                         L"lambertianDiffuse",
                                                         L"alphaTest",
                                                         L"accumLightShadow",
                                                         L"shadowChecker",
                                                         L"ATMCombiner"};
    /// Without a name the first output.
    static constexpr struct {
        Part from;
        // Null stands for Output(0): the wire from kLambert joins the first output of
        // "lambertianDiffuse" to the sum's "scaledDiffuse".
        const wchar_t* output;
        Part to;
        const wchar_t* input;
    } wires[] = {{kSelector, nullptr, kIrradiance, L"irradiance"},
                 {kIrradiance, L"L", kHalfVector, L"Lw"},
                 {kIrradiance, L"L", kGeometry, L"Lw"},
                 {kHalfVector, nullptr, kGeometry, L"Hw"},
                 {kFaceForward, nullptr, kGeometry, L"Nw"},
                 {kIrradiance, L"shadowFrac", kCheck, L"shadowFrac"},
                 {kIrradiance, L"diffuseI", kLambert, L"diffuseI"},
                 {kGeometry, nullptr, kLambert, L"NL_NV_NH_VH"},
                 {kLambert, nullptr, kSum, L"scaledDiffuse"},
                 {kCheck, nullptr, kSum, L"shadowFrac"},
                 {kSum, L"scaledDiffuse", kCombiner, L"DiffuseLight"},
                 {kSum, L"shadowFrac", kCombiner, L"invertedShadowFrac"},
                 {kCombiner, nullptr, kAlphaTest, L"value"}};

    // Has to precede the loop: the last three names but "alphaTest" are parts that this call adds
    // to the factory.
    registerFragments();
    std::array<AutoPtr<AFragment>, kPartCount> parts;
    for (size_t i = 0; i < parts.size(); ++i)
        if (!(parts[i] = ObjModel::Factory().Create<AFragment>(Intern(names[i]))))
            return {};
    // The sum gets the selector as a name and not over a wire. Taking it from the table keeps it
    // the same as the part wired to the irradiance.
    setFragmentParameterString(*parts[kSum], Intern(L"selector"), names[kSelector]);
    // The same semantic as the combiner's "Extra" port, so one value of the drawing gives both the
    // diffuse colour and the alpha.
    parts[kCombiner]->Input(Intern(L"DiffuseColor"))->Category(Intern(L"ExtraColorAndAlpha"));
    for (const auto& wire : wires) {
        AFragment& from = *parts[wire.from];
        FragmentGraph::Connect(wire.output ? from.Output(Intern(wire.output)) : from.Output(0),
                               parts[wire.to]->Input(Intern(wire.input)));
    }
    AutoPtr<FragmentGraph> graph = graphOver(parts[kAlphaTest]->Output(0), L"ATME_Diff_Main");
    // The viewer's direction is that at each point.
    static const UString* const viewer = Intern(L"Vw");
    // Done only if some part asks for the viewer's direction. After the renaming a second graph is
    // laid over the first one's output.
    if (graph->AFragment::Input(viewer)) {
        renameFragmentInputs(*graph, viewer, Intern(L"VwLocal"));
        graph = graphOver(graph->Output(0), L"ATME_Diff_LocalViewer");
    }
    // Replaces the working name, whichever of the two it was, by the one that the effect is cached
    // under.
    graph->Name(kEffectName);
    return {graph, parts[kFaceForward]};
}

} // namespace

AutoPtr<EffectInstance> acquireAdvancedTranspEffectInstance(AVirtualDevice& device) {
    EffectCache& effects = *device.Caches()->Effects();
    AutoPtr<IRenderEffect> effect = effects.Find(kEffectName);
    if (!effect) {
        const Look look = buildLook();
        const AutoPtr<VYR::Tessaro::AdvancedTranspMaterialEffect> made =
            new VYR::Tessaro::AdvancedTranspMaterialEffect(&device);
        made->Name(kEffectName);
        // A failure returns before the cache is touched, so the next request builds everything
        // anew.
        if (!made->Initialize(look.graph.Get(), look.faceForward.Get()))
            return nullptr;
        made->HashKey(kEffectName);
        // From here on requests for this device find the effect by its name and skip the build.
        effects.Add({kEffectName, 0, 0, 0}, made.Get());
        effect = made.Get();
    }
    // The effect is shared, but each call makes a new instance, so the start values below are set
    // on that one alone.
    const AutoPtr<EffectInstance> instance = effect->CreateInstance();
    // Either parameter may be absent and is then left out. The start values are a middle grey and
    // the full diffuse level.
    if (AParameter* color = instance->Parameter(Intern(L"DiffuseColor")))
        color->AsFloat3({0.5f, 0.5f, 0.5f});
    if (AParameter* level = instance->Parameter(Intern(L"DiffuseLevel")))
        level->AsFloat(1);
    return instance;
}
