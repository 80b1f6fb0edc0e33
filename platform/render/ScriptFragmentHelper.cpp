/*
 * Builds the fragment graphs that bring a rendered picture to its final target, and adds helpers
 * for blend fragments, margins and world boxes. When an effect is asked for, AppendNPRGraph takes
 * the final target away from the base fragment, connects the base's output to a Finish fragment
 * and lets that one paint the target; otherwise the base's output goes into the graph as it is.
 * MakeRenderingGraph wraps a NoEdges fragment with FragmentToFragmentGraph. For boxes, GetWorldBox
 * asks the world first and walks its nodes only when that answer won't do, while FitToBox turns a
 * box into a camera's projection.
 */
#include "render/ScriptFragmentHelper.h"

#include <cmath>

#include "render/ADrawContext.h"
#include "render/ARenderCamera.h"
#include "render/ARenderNode.h"
#include "render/AliasParameter.h"
#include "render/FragmentManager.h"
#include "render/IRenderEffect.h"
#include "render/IWorld.h"
#include "render/LibraryFragment.h"
#include "render/MarginFragments.h"
#include "render/ScreenPainter.h"
#include "render/ScriptInterpreter.h"
#include "render/ShadeFragmentHelper.h"
#include "render/Sys.h"
#include "render/TextureInstance.h"
#include "render/ViewHelper.h"

namespace VYR::Utilities {

namespace {

// Name and type of an input, so that fragments can list theirs in tables.
struct Port {
    const wchar_t* Name;
    int Type;
};

/// Gives no picture of edges: the fill is then shown alone.
class NoEdges : public LibraryFragment<NoEdges> {
public:
    static constexpr const wchar_t* kName = L"EdgePicture";
    NoEdges() {
        static constexpr Port kInputs[] = {{L"depthstencil", kTarget},
                                           {L"scene", kTarget},
                                           {L"final", kTarget},
                                           {L"world", kWorld},
                                           {L"camera", kCamera},
                                           {L"drawAgents", kString},
                                           {L"facesOnlyDrawAgents", kString},
                                           {L"normalEdgeMultiplier", kFloat},
                                           {L"depthEdgeMultiplier", kFloat},
                                           {L"EnableTextNPR", kBool},
                                           {L"renderTransparentObjectsID", kBool}};
        for (const Port& port : kInputs)
            In(port.Name, port.Type);
        Out(L"output", kTarget);
        // The second output is an alias of the first input and hands the depth target through. It
        // goes by position, so depthstencil has to stay first in the table.
        Outputs()->Add(new AliasParameter(Input(0)));
    }
    bool WantsInput(int) override { return false; }
};

/// Writes the finished picture into the final target; effects on the way are left out.
class Finish : public LibraryFragment<Finish> {
public:
    static constexpr const wchar_t* kName = L"PictureEffects";
    Finish() {
        In(L"scene", kTarget);
        In(L"final", kTarget);
        Out(L"output", kTarget);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *scene = Input(0)->AsTarget(), *final = Input(1)->AsTarget();
        // A target can't be read while it is drawn to, so nothing is painted when both inputs are
        // the same; the picture is already in place then.
        if (scene && final && scene != final && interpreter && interpreter->DrawContext()) {
            // The painter is given only the context, so the target has to be bound before it is
            // made.
            interpreter->BindColor(final);
            ScreenPainter painter(*interpreter->DrawContext(), false);
            painter.Picture({0, 0}, {painter.Width(), painter.Height()}, scene, {0, 0, 1, 1}, false, 1, true);
        }
        // Without a final target the scene itself is passed on, so whatever follows still gets a
        // picture.
        Output(0)->AsTarget(final ? final : scene);
        return true;
    }
    // Adds inputs behind the two from the constructor, so the positions that Run() uses don't
    // move. A name that exists already is skipped and keeps its first type.
    void Want(bool on, std::initializer_list<Port> ports) {
        for (const Port& port : ports)
            if (on && !Input(Intern(port.Name)))
                In(port.Name, port.Type);
    }
};

} // namespace

AutoPtr<AFragment> ScriptFragmentHelper::AcquireFragment(const UString* name) {
    return Sys::DefaultFragmentManager()->LoadFragment(name);
}

AutoPtr<FragmentGraph> ScriptFragmentHelper::MakeRenderingGraph(const GraphBuildState&) {
    AutoPtr<NoEdges> edges = new NoEdges;
    return FragmentToFragmentGraph(edges.Get(), Intern(L"RenderingGraph"));
}

AutoPtr<FragmentGraph> ScriptFragmentHelper::AppendNPRGraph(const GraphBuildState& state, AFragment* base, AFragment*) {
    AutoPtr<FragmentGraph> graph = new FragmentGraph;
    if (!base)
        return graph;
    // Only the value 2 counts as an effect here; with any other the contrast inputs are not added.
    const bool contrast = state.Contrast == 2;
    if (!(state.Bloom || state.Blur || state.Posterize || contrast || state.Tint || state.Sketch)) {
        // The base keeps its own final target here and no extra copy is made.
        graph->AddGraph(base->Output(0));
        return graph;
    }
    // Without this the base would still hold the final target that Finish is to fill.
    SetFinalToNULL(base);
    AutoPtr<Finish> finish = new Finish;
    finish->Want(state.Bloom,
                 {{L"brightThreshold", kFloat}, {L"gaussBlurRadiusBloom", kFloat}, {L"gaussArrayBloom", kFloatArray}});
    finish->Want(state.Blur, {{L"gaussArray", kFloatArray}});
    finish->Want(state.Posterize, {{L"posterizeSteps", kFloat}, {L"useAnalyticPosterization", kBool}});
    finish->Want(
        contrast,
        {{L"useContrast", kBool}, {L"postContrast", kFloat}, {L"postPower", kFloat}, {L"postBrightness", kFloat}});
    finish->Want(state.Tint, {{L"tintColor", kFloat3}});
    finish->Want(state.Sketch, {{L"patternRotation", kFloat},
                                {L"patternScale", kFloat2},
                                {L"fillCompMapColor", kFloat4},
                                {L"Grayscale1", kTexture},
                                {L"Grayscale2", kTexture},
                                {L"Grayscale3", kTexture},
                                {L"Grayscale4", kTexture},
                                {L"Grayscale5", kTexture},
                                {L"Grayscale6", kTexture},
                                {L"Grayscale7", kTexture},
                                {L"Grayscale8", kTexture}});
    FragmentGraph::Connect(base->Output(0), finish->Input(0));
    graph->AddGraph(finish->Output(0));
    return graph;
}

// Each output of the fragment becomes an entry of the graph. A null fragment gives an empty graph
// that still has the name.
AutoPtr<FragmentGraph> ScriptFragmentHelper::FragmentToFragmentGraph(AFragment* fragment, const UString* name) {
    AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->Name(name);
    for (int i = 0; fragment && i < fragment->Outputs()->Count(); ++i)
        graph->AddGraph(fragment->Output(i));
    return graph;
}

void ScriptFragmentHelper::SetFinalToNULL(AFragment* fragment) {
    static const UString* const final = Intern(L"final");
    if (InParameter* input = fragment ? fragment->Input(final) : nullptr) {
        input->AsTarget(nullptr);
        // Finish has an input of the same name, so this one is marked as well as cleared.
        input->IsNotSharableParam(true);
    }
}

AutoPtr<Devices::ShadeFragment> ShadeFragment::GetBlendFragment(int blendFunction, int source) {
    AutoPtr<Devices::ShadeFragment> fragment = new Devices::ShadeFragment(blendFunction);
    fragment->FragmentType(7);
    fragment->Inputs()->Add(new InParameter(fragment.Get(), Intern(L"color"), kFloat4));
    fragment->Inputs()->Add(new InParameter(fragment.Get(), Intern(L"texture"), kTexture));
    // Only source 2 names the output vertexColor; all other values give color, the same name as
    // the input.
    fragment->Outputs()->Add(
        new OutParameter(fragment.Get(), Intern(source == 2 ? L"vertexColor" : L"color"), kFloat4));
    return fragment;
}

void ShadeFragment::ApplyBlendFragmentValues(EffectInstance* instance, int, const UString* fragment,
                                             const float4& color, TextureInstance* texture) {
    if (!instance || !fragment)
        return;
    // Parameters are found by the fragment's name and a suffix: a fragment called Base sets
    // Base_color and Base_texture. An effect that lacks one of them still gets the other.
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
// Draws nothing: the input's target itself becomes the margin.
bool BaseByPassMarginFragment::Run(ScriptInterpreter*) {
    Output(0)->AsTarget(Input(0)->AsTarget());
    return true;
}

namespace {

// Cells are opened and their nodes tested one by one; the flags of a cell itself are not looked
// at. A null iterator counts as having no nodes.
void Include(SBox3& box, IWorldIterator* nodes, std::uint32_t left) {
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr) {
        if (node->IsCell()) {
            Include(box, node->GetIterator(Traversal).get(), left);
        } else if (!(node->mFlags & left)) {
            // One node without bounds would make the whole box useless, so such nodes are left
            // out.
            if (const SBox3 own = node->WorldBox(); own.IsBounded())
                box.IncludeBox(own);
        }
    }
}

} // namespace

SBox3 ViewHelper::GetWorldBox(double tolerance, std::uint32_t mask, IWorld* world, bool force) {
    if (!world)
        return {};
    // The world's own answer is taken when it is empty or bounded. An unbounded one leads to the
    // walk below, which leaves out the nodes that cause it.
    if (!force)
        if (const SBox3 known = world->WorldBox(tolerance, mask); known.IsEmpty() || known.IsBounded())
            return known;
    SBox3 box;
    // The bit 0x10000000 is replaced by the NonSpatial flag before nodes are tested: a mask of
    // 0x10000003 becomes 3 with NonSpatial added.
    const std::uint32_t left = (mask & ~0x10000000u) | (mask & 0x10000000u ? std::uint32_t(NonSpatial) : 0u);
    Include(box, world->GetIterator(AllNodes).get(), left);
    return box;
}

void ViewHelper::FitToBox(ARenderCamera* camera, const SBox3& box) {
    if (!camera || box.IsEmpty())
        return;
    const double3 size = box.mMax - box.mMin, centre = (box.mMin + box.mMax) * 0.5;
    // A flat box still needs some depth, or the projection would divide by zero: at z = 5 it gets
    // 0.000006. Width and height of zero become 1 for the same reason.
    const double depth = std::max(size.z, 1e-6 * (1 + std::abs(centre.z)));
    const auto reach = [](double length) { return length > 0 ? length : 1.0; };
    Matrix4<double> projection =
        Matrix4<double>::ComputeOrthoProjection(reach(size.x), reach(size.y), box.mMin.z, box.mMin.z + depth, true);
    // Moves the box's centre to the middle of the view. A width of 4 around x = 10 has a scale of
    // 0.5 and a shift of -5, so x = 8 lands on -1 and x = 12 on 1.
    projection.m[3][0] = -centre.x * projection.m[0][0];
    projection.m[3][1] = -centre.y * projection.m[1][1];
    camera->ProjectionMatrix(projection);
}

AutoPtr<ARefCounted> SymbolSetHelper::CreateUniformAtlas(AVirtualDevice*, int, const UString*) {
    return new ARefCounted;
}

} // namespace VYR::Utilities
