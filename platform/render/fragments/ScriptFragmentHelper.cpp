/*
 * Puts together the graph of effects that follows a rendered scene, and holds the fragment that
 * carries them out. AppendNPRGraph hangs a Finish behind the base fragment when the state asks for
 * at least one effect. Finish has inputs just for the effects asked for, passes the picture from
 * one temporary target to the next, and writes the last step into the final target. The remaining
 * functions stand alone: blend fragments and their values, margins, the box around a world and a
 * projection that fits a box.
 */
#include "render/fragments/ScriptFragmentHelper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/AliasParameter.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/IRenderEffect.h"
#include "render/device/StateSetter.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/ShadeFragmentHelper.h"
#include "render/fragments/FragmentManager.h"
#include "render/fragments/LibraryFragment.h"
#include "render/fragments/MarginFragments.h"
#include "render/fragments/PicturePainter.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/IWorld.h"
#include "render/scene/ViewHelper.h"

namespace VYR::Utilities {

namespace {

// An input that Finish may add.
struct Port {
    const wchar_t* Name;
    int Type;
};

/// Writes the finished picture into the final target and changes it as its inputs say, in the order of the ports.
class Finish : public LibraryFragment<Finish> {
public:
    static constexpr const wchar_t* kName = L"PictureEffects";
    // Serves as index into both kPorts and mPlaces, so the order here must be that of the table.
    // The eight grey tones take up places 9 to 16, which is why kUseContrast is set to kTones + 8.
    enum Value {
        kBloomThreshold,
        kBloomRadius,
        kBloomTaps,
        kBlurTaps,
        kSteps,
        kAnalytic,
        kRotation,
        kScale,
        kFill,
        kTones,
        kUseContrast = kTones + 8,
        kContrast,
        kPower,
        kBrightness,
        kTint,
        kValues
    };

    // An input exists only if its effect was asked for, and Run takes its presence as the switch.
    // The scene and final inputs come from the member initialisers and so are there before these.
    Finish(const GraphBuildState& state = {}) : mRadius(state.EffectRadius), mSmooths(state.Fxaa != 0) {
        static constexpr Port kPorts[kValues] = {
            {L"brightThreshold", kFloat},      {L"gaussBlurRadiusBloom", kFloat},
            {L"gaussArrayBloom", kFloatArray}, {L"gaussArray", kFloatArray},
            {L"posterizeSteps", kFloat},       {L"useAnalyticPosterization", kBool},
            {L"patternRotation", kFloat},      {L"patternScale", kFloat2},
            {L"fillCompMapColor", kFloat4},    {L"Grayscale1", kTexture},
            {L"Grayscale2", kTexture},         {L"Grayscale3", kTexture},
            {L"Grayscale4", kTexture},         {L"Grayscale5", kTexture},
            {L"Grayscale6", kTexture},         {L"Grayscale7", kTexture},
            {L"Grayscale8", kTexture},         {L"useContrast", kBool},
            {L"postContrast", kFloat},         {L"postPower", kFloat},
            {L"postBrightness", kFloat},       {L"tintColor", kFloat3}};
        Out(L"output", kTarget);
        // First and last port of each effect, both included: a sketch adds 6 to 16, which is
        // eleven inputs.
        const std::pair<bool, std::pair<int, int>> kAsked[] = {
            {state.Bloom != 0, {kBloomThreshold, kBloomTaps}},  {state.Blur != 0, {kBlurTaps, kBlurTaps}},
            {state.Posterize != 0, {kSteps, kAnalytic}},        {state.Sketch != 0, {kRotation, kTones + 7}},
            {state.Contrast == 2, {kUseContrast, kBrightness}}, {state.Tint != 0, {kTint, kTint}}};
        // With only blur and tint on, gaussArray gets place 2 and tintColor place 3, after scene
        // and final; all other places stay 0.
        for (const auto& [on, values] : kAsked)
            for (int i = values.first; on && i <= values.second; ++i)
                mPlaces[i] = In(kPorts[i].Name, kPorts[i].Type);
        if (state.Blur == GraphBuildState::kOutOfFocus) {
            mDepth = In(L"depthstencil", kTarget);
            mCamera = In(L"camera", kCamera);
        }
    }

    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *scene = Input(mScene)->AsTarget(), *final = Input(mFinal)->AsTarget();
        AVirtualDevice* device =
            interpreter && interpreter->DrawContext() ? interpreter->DrawContext()->VirtualDevice() : nullptr;
        if (device && scene && !final)
            final = interpreter->TemporaryTarget(scene->Width(), scene->Height(), scene->Format(),
                                                 scene->MultisampleType());
        Output(0)->AsTarget(final ? final : scene);
        // A picture can't be read while it is drawn to, so nothing is done when both inputs are
        // the same target.
        if (!device || !scene || !final || scene == final)
            return true;
        const PicturePainter painter(*interpreter);
        // The weights stand for the whole effect. The constructor adds the threshold together with
        // them, so it is read without a test.
        if (const InParameter* taps = Get(kBloomTaps))
            scene = painter.Spread(scene, taps->AsFloatArray(), Get(kBloomThreshold)->AsFloat(), true);
        // Blurs the whole picture, or, when the depth input was added, mixes sharp and blurred by
        // distance.
        if (const InParameter* taps = Get(kBlurTaps)) {
            ATarget* const blurred = painter.Spread(scene, taps->AsFloatArray(), 0, false);
            scene = mDepth ? InFocus(*interpreter, scene, blurred) : blurred;
        }
        if (mRadius > 0)
            scene = painter.Spread(scene, PicturePainter::Bell(mRadius), 0, false);
        // Without memory for another target this step is left out and the picture goes on as it
        // is.
        if (mSmooths)
            if (ATarget* const smooth = painter.Like(scene)) {
                painter.Draw(L"SmoothEdges", smooth, {PicturePainter::Of(scene)}, {});
                scene = smooth;
            }
        std::vector<float> colors = Colors();
        ATarget* background = nullptr;
        // Only a sketch has kScale, so other pictures don't ask for the background.
        if (static const UString* const key = Intern(L"BackgroundAttachment");
            Get(kScale) && interpreter->DrawContext()->HasAttachment(key)) {
            const float4& color = interpreter->DrawContext()->BackgroundColor();
            background = dynamic_cast<ATarget*>(interpreter->DrawContext()->RefCountedAttachment(key));
            // Slot 15 tells the effect what it gets: 2 for a background picture, 1 for just a
            // colour, 0 when there is no attachment. The colour goes behind the twenty fixed
            // slots, at 20 to 23.
            colors[15] = background ? 2 : 1;
            colors.insert(colors.end(), {color.x, color.y, color.z, color.w});
        }
        // The place in the list counts: 0 is the scene, 1 the background, 2 to 9 the tones.
        // Missing ones are added as null, so that the others don't move up.
        PicturePainter::Pictures pictures{PicturePainter::Of(scene), PicturePainter::Of(background)};
        for (int i = 0; i < 8; ++i) {
            const InParameter* tone = Get(Value(kTones + i));
            pictures.emplace_back(tone ? tone->AsTexture() : nullptr);
        }
        painter.Draw(L"ScreenEffect", final, pictures, colors);
        return true;
    }

private:
    /// Only what lies nearer or farther than the middle of the picture is blurred.
    ATarget* InFocus(ScriptInterpreter& interpreter, ATarget* scene, ATarget* blurred) {
        const PicturePainter painter(interpreter);
        ATarget *const depth = Input(mDepth)->AsTarget(), *const result = painter.Like(scene);
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(mCamera)->AsCamera());
        // Without depths, camera or memory the sharp picture is the answer.
        if (!depth || !camera || !result)
            return scene;
        painter.Draw(L"Focus", result,
                     {PicturePainter::Of(scene), PicturePainter::Of(depth), PicturePainter::Of(blurred)},
                     PicturePainter::DepthValues(*camera, *depth));
        return result;
    }

    // Place 0 can mean "not asked for" because the scene input always has it. Answers null then,
    // and callers use that as their test.
    const InParameter* Get(Value value) const {
        const int place = mPlaces[value];
        return place > 0 ? const_cast<Finish*>(this)->Input(place) : nullptr;
    }
    // Only for values whose effect is known to be on, as the null of Get isn't tested here.
    float Number(Value value) const { return Get(value)->AsFloat(); }

    /// As the effect takes them.
    std::vector<float> Colors() const {
        // Slots left at 0 mean off. Steps go to 1, the sketch to 2, 12 to 14 and 16 to 19,
        // contrast to 3 to 6, tint to 7 to 10; Run fills 15.
        std::vector<float> values(20);
        if (Get(kSteps))
            values[1] = Number(kSteps);
        if (Get(kScale)) {
            const float2 scale = Get(kScale)->AsFloat2();
            const float4 fill = Get(kFill)->AsFloat4();
            values[2] = 1;
            // One missing tone is enough to give up all the textures.
            for (int i = 0; i < 8; ++i)
                if (!Get(Value(kTones + i))->AsTexture())
                    values[2] = 2; // drawn without its textures
            // From degrees to radians: 90 becomes about 1.571.
            values[12] = Number(kRotation) * std::numbers::pi_v<float> / 180;
            // A scale of 0 or less counts as 1, each axis for itself.
            values[13] = scale.x > 0 ? scale.x : 1;
            values[14] = scale.y > 0 ? scale.y : 1;
            for (int i = 0; i < 4; ++i)
                values[16 + i] = fill[i];
        }
        // Contrast needs both: the input must exist, and its value must be true at this run.
        if (Get(kUseContrast) && Get(kUseContrast)->AsBool()) {
            values[3] = 1;
            values[4] = Number(kContrast);
            values[5] = Number(kPower);
            values[6] = Number(kBrightness);
        }
        if (Get(kTint)) {
            const float3 tint = Get(kTint)->AsFloat3();
            values[7] = 1;
            for (int i = 0; i < 3; ++i)
                values[8 + i] = tint[i];
        }
        return values;
    }

    float mRadius;
    bool mSmooths;
    const int mScene = In(L"scene", kTarget), mFinal = In(L"final", kTarget);
    int mDepth = 0, mCamera = 0;        ///< of the scene, when its depths count
    std::array<int, kValues> mPlaces{}; ///< of the inputs that were asked for; 0 for the others
};

} // namespace

AutoPtr<AFragment> ScriptFragmentHelper::AcquireFragment(const UString* name) {
    return Sys::DefaultFragmentManager()->LoadFragment(name);
}

// If the fragment can't be had, the graph still gets its name but stays empty.
AutoPtr<FragmentGraph> ScriptFragmentHelper::MakeRenderingGraph(const GraphBuildState&) {
    const AutoPtr<AFragment> edges = AcquireFragment(Intern(L"NPR_EdgePicture"));
    return FragmentToFragmentGraph(edges.Get(), Intern(L"RenderingGraph"));
}

// Without a base the graph is empty; with nothing to do it is the base's first output itself,
// which saves a pass. The test has to name each effect that Finish knows, or that effect would be
// dropped when it is the only one asked for.
AutoPtr<FragmentGraph> ScriptFragmentHelper::AppendNPRGraph(const GraphBuildState& state, AFragment* base, AFragment*) {
    AutoPtr<FragmentGraph> graph = new FragmentGraph;
    if (!base)
        return graph;
    if (!(state.Bloom || state.Blur || state.Posterize || state.Contrast == 2 || state.Tint || state.Sketch ||
          state.EffectRadius > 0 || state.Fxaa)) {
        graph->AddGraph(base->Output(0));
        return graph;
    }
    // The base mustn't draw into the final target itself, as Finish reads the base's picture and
    // writes to another target.
    SetFinalToNULL(base);
    AutoPtr<Finish> finish = new Finish(state);
    // Input 0 is the scene, because mScene is the first input that Finish adds.
    FragmentGraph::Connect(base->Output(0), finish->Input(0));
    graph->AddGraph(finish->Output(0));
    return graph;
}

AutoPtr<FragmentGraph> ScriptFragmentHelper::FragmentToFragmentGraph(AFragment* fragment, const UString* name) {
    AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->Name(name);
    for (int i = 0; fragment && i < fragment->Outputs()->Count(); ++i)
        graph->AddGraph(fragment->Output(i));
    return graph;
}

// Does nothing for null or for a fragment without an input of that name.
void ScriptFragmentHelper::SetFinalToNULL(AFragment* fragment) {
    static const UString* const final = Intern(L"final");
    if (InParameter* input = fragment ? fragment->Input(final) : nullptr) {
        input->AsTarget(nullptr);
        input->IsNotSharableParam(true);
    }
}

AutoPtr<Devices::ShadeFragment> ShadeFragment::GetBlendFragment(int blendFunction, int source) {
    AutoPtr<Devices::ShadeFragment> fragment = new Devices::ShadeFragment(blendFunction);
    fragment->FragmentType(7);
    fragment->Inputs()->Add(new InParameter(fragment.Get(), Intern(L"color"), kFloat4));
    fragment->Inputs()->Add(new InParameter(fragment.Get(), Intern(L"texture"), kTexture));
    // Source 2 names the output vertexColor; any other source gives it the same name as the input,
    // color.
    fragment->Outputs()->Add(
        new OutParameter(fragment.Get(), Intern(source == 2 ? L"vertexColor" : L"color"), kFloat4));
    return fragment;
}

void ShadeFragment::ApplyBlendFragmentValues(EffectInstance* instance, int, const UString* fragment,
                                             const float4& color, TextureInstance* texture) {
    if (!instance || !fragment)
        return;
    // The parameter is the fragment's name with the input's name behind it: for "Blend" these are
    // "Blend_color" and "Blend_texture". One that the effect doesn't have is passed over.
    if (AParameter* value = instance->Parameter(Intern(fragment->Text() + L"_color")))
        value->AsFloat4(color);
    if (AParameter* value = instance->Parameter(Intern(fragment->Text() + L"_texture")))
        value->AsTexture(texture);
}

EmptyMarginFragment::EmptyMarginFragment() { Outputs()->Add(new OutParameter(this, Intern(L"margin"), kTarget)); }
EmptyMarginFragment* EmptyMarginFragment::Clone() { return new EmptyMarginFragment(*this); }

BaseByPassMarginFragment::BaseByPassMarginFragment(const UString* parameter) {
    Inputs()->Add(new InParameter(this, parameter, kTarget));
    Outputs()->Add(new OutParameter(this, Intern(L"margin"), kTarget));
}
BaseByPassMarginFragment* BaseByPassMarginFragment::Clone() { return new BaseByPassMarginFragment(*this); }
// Hands the input target on as the margin; nothing is drawn.
bool BaseByPassMarginFragment::Run(ScriptInterpreter*) {
    Output(0)->AsTarget(Input(0)->AsTarget());
    return true;
}

namespace {

// Goes down into cells and widens the box by the nodes in them. Nodes with one of the flags in
// left are passed over; cells aren't tested for flags. Unbounded boxes are left out, since a
// single one would make the result useless. A null iterator adds nothing.
void Include(SBox3& box, IWorldIterator* nodes, std::uint32_t left) {
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr) {
        if (node->IsCell()) {
            Include(box, node->GetIterator(Traversal).get(), left);
        } else if (!(node->mFlags & left)) {
            if (const SBox3 own = node->WorldBox(); own.IsBounded())
                box.IncludeBox(own);
        }
    }
}

} // namespace

SBox3 ViewHelper::GetWorldBox(double tolerance, std::uint32_t mask, IWorld* world, bool force) {
    if (!world)
        return {};
    // The box that the world knows is taken when it is empty or bounded. Otherwise, or when
    // forced, the nodes are walked one by one.
    if (!force)
        if (const SBox3 known = world->WorldBox(tolerance, mask); known.IsEmpty() || known.IsBounded())
            return known;
    SBox3 box;
    // The bit 0x10000000 isn't compared with node flags but exchanged for NonSpatial: 0x10000003
    // becomes 3 | NonSpatial.
    const std::uint32_t left = (mask & ~0x10000000u) | (mask & 0x10000000u ? std::uint32_t(NonSpatial) : 0u);
    Include(box, world->GetIterator(AllNodes).get(), left);
    return box;
}

// Changes the projection alone, so the box has to be given in the camera's view space. An empty
// box leaves the camera as it is.
void ViewHelper::FitToBox(ARenderCamera* camera, const SBox3& box) {
    if (!camera || box.IsEmpty())
        return;
    const double3 size = box.mMax - box.mMin, centre = (box.mMin + box.mMax) * 0.5;
    // A flat box still needs some depth, as the projection divides by it. The least value grows
    // with the distance from 0, so that it isn't lost in rounding: at z = 999 it is 0.001.
    const double depth = std::max(size.z, 1e-6 * (1 + std::abs(centre.z)));
    // A side without length counts as 1, again to avoid a division by zero.
    const auto reach = [](double length) { return length > 0 ? length : 1.0; };
    Matrix4<double> projection =
        Matrix4<double>::ComputeOrthoProjection(reach(size.x), reach(size.y), box.mMin.z, box.mMin.z + depth, true);
    // Moves the box to the middle: for x from 2 to 6 the scale is 2 / 4 = 0.5 and the shift -4 *
    // 0.5 = -2, so 2 lands on -1 and 6 on 1.
    projection.m[3][0] = -centre.x * projection.m[0][0];
    projection.m[3][1] = -centre.y * projection.m[1][1];
    camera->ProjectionMatrix(projection);
}

AutoPtr<ARefCounted> SymbolSetHelper::CreateUniformAtlas(AVirtualDevice*, int, const UString*) {
    return new ARefCounted;
}

} // namespace VYR::Utilities
