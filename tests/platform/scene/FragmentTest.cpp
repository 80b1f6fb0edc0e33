/*
 * Checks fragments from their wiring up to the pictures of the finished library. Graphs are wired
 * from small summing parts whose shared log tells what ran and in which order; scripts are built
 * command by command and leave a trace through a callback; library fragments are loaded by name,
 * get their inputs and run into targets whose pixels are read. The log, the object factory and the
 * target cache outlive a single test, so the tests clear the log before a run they check and give
 * back what they register or acquire there.
 */
#include "Scene.h"

#include <atomic>
#include <sstream>

#include "render/fragments/AProcFragment.h"
#include "render/fragments/AScriptCallback.h"
#include "render/fragments/FragmentFile.h"
#include "render/fragments/ScriptFragment.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"

namespace {

/// Adds its number inputs and notes that it ran.
struct Sum : AProcFragment {
    // Makes an int input for each name, in that order, and one output called sum. In this class
    // Name means the fragment's own member and hides the helper of Scene.h, so the texts go
    // through Intern.
    Sum(const wchar_t* name, std::vector<const wchar_t*> inputs) {
        AProcFragment::Name(Intern(name));
        for (const wchar_t* input : inputs)
            Inputs()->Add(new InParameter(this, Intern(input), kInt));
        Outputs()->Add(new OutParameter(this, Intern(L"sum"), kInt));
    }
    Sum(const Sum&) = default;
    Sum* Clone() override { return new Sum(*this); }
    // The graph asks this before it runs what feeds an input; the source of a refused input is
    // left out of the run.
    bool WantsInput(int index) override { return index != unwanted; }
    // Notes its name first, so the log shows the order of the runs, then adds the inputs. The
    // refused one counts as 0, since its source hasn't run and its value may be an old one.
    bool Run(ScriptInterpreter*) override {
        log += Name()->Text();
        int sum = 0;
        for (int i = 0; i < Inputs()->Count(); ++i)
            sum += i == unwanted ? 0 : Input(i)->AsInt();
        Output(0)->AsInt(sum);
        return true;
    }
    // -1 matches no index: every input is wanted.
    int unwanted = -1;
    // Shared by the copies too, so it is cleared before each run whose order is checked.
    inline static KString log;
};

// Joins the names with single blanks in the graph's order, as in "x z"; a graph without inputs
// gives an empty text.
KString InputNames(FragmentGraph& graph) {
    KString names;
    for (int i = 0; i < graph.Inputs()->Count(); ++i)
        names += (i ? L" " : L"") + (*graph.Inputs())[i]->Name()->Text();
    return names;
}

TEST(Graph, MergesInputsByNameAndRunsOnlyWhatIsWanted) {
    AutoPtr<Sum> a = new Sum(L"a", {L"x", L"y"}), b = new Sum(L"b", {L"x", L"own"}),
                 c = new Sum(L"c", {L"l", L"r", L"x"});
    // A parameter marked so isn't merged with others of its name; the graph offers it as b_own,
    // part and input joined by an underscore.
    b->Input(1)->IsNotSharableParam(true);
    b->Input(1)->AsInt(100);
    FragmentGraph::Connect(a->Output(0), c->Input(0));
    FragmentGraph::Connect(b->Output(0), c->Input(1));
    AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->AddGraph(c->Output(0));
    ASSERT_TRUE(graph->Input(Name(L"x")) && graph->Input(Name(L"y")) && graph->Input(Name(L"b_own")));
    // Five inputs have no wire: a's x and y, b's x and own, and c's x. The three called x become
    // one.
    EXPECT_EQ(graph->Inputs()->Count(), 3);
    EXPECT_EQ(graph->Input(Name(L"b_own"))->AsInt(), 100);

    graph->Input(Name(L"x"))->AsInt(1);
    graph->Input(Name(L"y"))->AsInt(10);
    Sum::log.clear();
    graph->Interpret(nullptr);
    // a gives 1 + 10, b gives 1 + 100, and c adds its own x: 11 + 101 + 1 = 113.
    EXPECT_EQ(graph->Output(0)->AsInt(), 1 + 10 + 1 + 100 + 1);
    EXPECT_EQ(Sum::log, L"abc");

    // A copy has parts, wires and values of its own.
    AutoPtr<FragmentGraph> copy = graph->Clone();
    copy->Input(Name(L"x"))->AsInt(2);
    copy->Interpret(nullptr);
    EXPECT_EQ(copy->Output(0)->AsInt(), 2 + 10 + 2 + 100 + 2);
    EXPECT_EQ(graph->Output(0)->AsInt(), 113);

    // What isn't wanted doesn't run; its input keeps its place.
    c->unwanted = 1;
    Sum::log.clear();
    graph->Interpret(nullptr);
    // b feeds input 1 of c. Setting the field on c itself works because the graph runs the very
    // parts it was given; the copy made earlier has its own c and still wants everything.
    EXPECT_EQ(Sum::log, L"ac");

    // Nested: renamed inputs are merged one level up, and the feeding part runs across the border.
    copy->Input(Name(L"y"))->Name(Name(L"x"));
    AutoPtr<Sum> first = new Sum(L"f", {L"z"});
    AutoPtr<FragmentGraph> outer = new FragmentGraph;
    FragmentGraph::Connect(first->Output(0), copy->Input(Name(L"b_own")));
    outer->AddGraph(copy->Output(0));
    EXPECT_EQ(InputNames(*outer), L"x z");
    outer->Input(Name(L"x"))->AsInt(5);
    outer->Input(Name(L"z"))->AsInt(1000);
    outer->Interpret(nullptr);
    // The outer x reaches four places, a's two inputs, b's and c's, which makes 20; f passes 1000
    // on as b's own.
    EXPECT_EQ(outer->Output(0)->AsInt(), 4 * 5 + 1000);
    AutoPtr<AFragment> held = copy.Get();
    held->Detach();
    // Detach cuts both sides: the outer graph loses the output it got from here, and the inner
    // input loses its source.
    EXPECT_EQ(outer->Outputs()->Count(), 0);
    EXPECT_EQ(copy->Input(Name(L"b_own"))->Source(), nullptr);
}

// Writes down how a script called it: the first argument's text, or a dash without one, then a
// plus if a second came along, otherwise a dot. The text is shared by all copies.
struct Note : AScriptCallback {
    bool invoke(ScriptInterpreter*, AParameter* first, AParameter* second) override {
        said += (first ? first->AsString() : L"-") + (second ? L"+" : L".");
        return false;
    }
    Note* Clone() override { return new Note; }
    inline static KString said;
};

// A frame with hundreds of lamps needs the pictures on the way to a shadow map once.
TEST(Script, TemporaryTargetsServeAgainOnceReleased) {
    Scene scene;
    ScriptInterpreter& interpreter = *scene.interpreter;
    interpreter.BeginFrame();
    ATarget* const first = interpreter.TemporaryTarget(30, 20, kRgba32f, 1);
    ATarget* const second = interpreter.TemporaryTarget(30, 20, kRgba32f, 1);
    EXPECT_NE(first, second);
    interpreter.Release(first);
    // After the release an equal request gets the first target back, not a third one.
    EXPECT_EQ(interpreter.TemporaryTarget(30, 20, kRgba32f, 1), first);
    interpreter.EndFrame();
}

TEST(Script, BranchesVariablesCallsAndTargets) {
    Scene scene;
    // Call finds its callback in this factory by name. The factory outlives the test, so the entry
    // is removed at the end.
    ObjModel::Factory().AddObject(Name(L"Note"), new Note);
    AutoPtr<ScriptFragment> script = new ScriptFragment;
    script->AddStdTargetParameters();
    script->Inputs()->Add(new InParameter(script.Get(), Name(L"on"), kBool));
    // local becomes the target in final or, with none there, one made after the pattern of
    // finalDesc.
    script->AddCommand(L"AssignTarget", L"local", L"@final", L"@finalDesc");
    script->AddCommand(L"SetTarget", L"0", L"local");
    // The clear and the inner If belong to the case without a final target; a given target is not
    // cleared.
    script->AddCommand(L"IfNot", L"@final");
    script->AddCommand(L"Clear", L"0.0,0.0,1.0,1.0", L"", L"");
    script->AddCommand(L"If", L"@on");
    script->AddCommand(L"Call", L"Note", L"both", L"local");
    script->AddCommand(L"Else");
    script->AddCommand(L"Call", L"Note", L"empty");
    script->AddCommand(L"EndIf");
    script->AddCommand(L"Else");
    script->AddCommand(L"Call", L"Note", L"given");
    script->AddCommand(L"EndIf");
    script->AddCommand(L"SetParameter", L"@output", L"local");
    script->Input(Name(L"finalDesc"))->AsTarget(scene.color.Get());
    // Renaming later doesn't touch the commands, nor does the copy share the parameters.
    script->Input(Name(L"on"))->Name(Name(L"renamed"));
    AutoPtr<ScriptFragment> copy = script->Clone();
    // Only the copy has it on; the script keeps its own value and takes the Else branch.
    copy->Input(Name(L"renamed"))->AsBool(true);

    scene.interpreter->BeginFrame();
    scene.interpreter->RenderFragment(script.Get());
    scene.interpreter->RenderFragment(copy.Get());
    ATarget* made = copy->Output(0)->AsTarget();
    ASSERT_TRUE(made);
    EXPECT_NE(made, scene.color.Get());
    EXPECT_EQ(Scene::At(*made, 3, 3), kBlue);
    copy->Input(Name(L"final"))->AsTarget(scene.color.Get());
    scene.interpreter->RenderFragment(copy.Get());
    EXPECT_EQ(copy->Output(0)->AsTarget(), scene.color.Get());
    scene.interpreter->EndFrame();
    // The script writes "empty.", the copy "both+" because local comes as a second argument, and
    // the copy with a final target "given."
    EXPECT_EQ(Note::said, L"empty.both+given.");
    ObjModel::Factory().RemoveObject(Name(L"Note"));
}

TEST(Library, GivesEveryFragmentAndSurvivesADamagedFile) {
    Scene scene;
    for (const wchar_t* name : {L"VE_CopyRegion",
                                L"VE_ClearFragment",
                                L"VE_PipelineRenderer",
                                L"VE_Draw3DFragment",
                                L"VE_DepthPeelingFragment",
                                L"VE_DepthStencil",
                                L"VE_EvaluateFragment",
                                L"IntersectionEdgesValidityFragment",
                                L"IntersectionEdgesFragmentGraph",
                                L"VE_PhotographicToneMapping",
                                L"VE_ScreenSpaceAmbientOcclusion",
                                L"VE_BackgroundGradientGraph",
                                L"VE_BackgroundImageGraph",
                                L"VE_PhysicalSkyGraph",
                                L"VE_SkyBackgroundGraph",
                                L"VE_PlanarReflection_Map",
                                L"VE_PlanarReflection_Render",
                                L"NPR_ObjectHalo_Selection_Graph",
                                L"NPR_StyleIDPass",
                                L"NPR_StyleCompositePass",
                                L"NPR_Halo_Graph",
                                L"NPR_BlurPostPass",
                                L"NPR_PencilWigglePostPass",
                                L"VE_SharpShadowMap",
                                L"VE_SoftShadows_Map",
                                L"EdgeSymbolGraph",
                                L"ScreenSymbolizationGraph"}) {
        AutoPtr<AFragment> fragment = Sys::DefaultFragmentManager()->LoadFragment(Name(name));
        ASSERT_TRUE(fragment) << KString(name).size();
        EXPECT_EQ(fragment->Name(), Name(name));
        scene.interpreter->RenderFragment(fragment.Get()); // with nothing set
    }

    std::istringstream text(
        "fragment good script\n std target\n do SetParameter @output @final\nend\n"
        "fragment bad graph\n part a unknown\n give a.b\nend\n"
        "fragment open \"script\nfragment late script\n in n float 2.5 own\nend\nend\nfragment torn script\n");
    std::map<KString, AutoPtr<AFragment>> found;
    int faults = 0;
    // The first callback is asked for other fragments and here knows none, the second takes each
    // finished one, the third is told the faults. Read gives false when there were faults, yet
    // goes on with the rest of the text.
    EXPECT_FALSE(FragmentFile::Read(
        text, [](const UString*) { return nullptr; },
        [&](const UString* name, AFragment* fragment) { found[name->Text()] = fragment; },
        [&](int, const std::wstring&) { ++faults; }));
    EXPECT_EQ(faults, 4);
    // good and late come through: a broken or unfinished neighbour spoils only itself.
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[L"late"]->Input(0)->AsFloat(), 2.5f);

    FragmentManager other;
    Sys::ClearLog();
    EXPECT_FALSE(other.LoadLibrary(L"/nowhere/at all"));
    EXPECT_EQ(other.LoadFragment(Name(L"VE_ClearFragment")), nullptr);
    // The two failures together leave a single entry in the log, which was emptied just before.
    EXPECT_EQ(Sys::Log().size(), 1u);
}

TEST(Library, BackgroundsCopiesAndHighlightsShow) {
    Scene scene;
    const auto load = [](const wchar_t* name) { return Sys::DefaultFragmentManager()->LoadFragment(Name(name)); };
    AutoPtr<AFragment> gradient = load(L"VE_BackgroundGradientGraph");
    gradient->Input(Name(L"final"))->AsTarget(scene.color.Get());
    gradient->Input(Name(L"gradientColorTop"))->AsFloat4({1, 0, 0, 1});
    gradient->Input(Name(L"gradientColorBottom"))->AsFloat4({0, 0, 1, 1});
    gradient->Input(Name(L"gradientMiddleTopPosition"))->AsFloat(0.75f);
    gradient->Input(Name(L"gradientMiddleBottomPosition"))->AsFloat(0.25f);
    gradient->Input(Name(L"gradientUseTwoColors"))->AsBool(true);
    scene.Run(*gradient);
    EXPECT_EQ(scene.At(5, 60), kRed);
    EXPECT_EQ(scene.At(60, 3), kBlue);
    // Pixel 32 has its centre at 32.5 / 64 = 0.508 of the height. Between 0.25 and 0.75 that is
    // 0.516 of the way to red, about 131 of 255.
    EXPECT_NEAR(int(scene.At(30, 32) >> 16), 130, 4);
    gradient->Input(Name(L"gradientRotationDegree"))->AsFloat(90); // the top turns to the left
    scene.Run(*gradient);
    EXPECT_EQ(scene.At(3, 32), kRed);
    EXPECT_EQ(scene.At(60, 32), kBlue);

    // Half faded into the left upper quarter of another target.
    AutoPtr<ATarget> final = Scene::Device()->Caches()->Targets()->AcquireTarget(64, 64, kBgra8, 1);
    Scene::Device()->SetTargets(1, final.Get(), nullptr);
    Scene::Device()->Clear(kClearColor, {0, 1, 0, 1}, 1, 0);
    AutoPtr<AFragment> copy = load(L"VE_CopyRegion");
    copy->Input(Name(L"final"))->AsTarget(final.Get());
    copy->Input(Name(L"srcTarget"))->AsTarget(scene.color.Get());
    copy->Input(Name(L"fadeAmount"))->AsFloat(0.5f);
    // These boxes count from the upper left corner, unlike At: the 32 rows end at y = 32 from
    // below, so 60 lies inside and 20 outside.
    copy->Input(Name(L"srcTargetRegion"))->AsBox2({0, 0, 32, 32});
    copy->Input(Name(L"destTargetRegion"))->AsBox2({0, 0, 32, 32});
    scene.Run(*copy);
    // The turned gradient still stands in the scene's target, red at the left; half of it and half
    // of the green make 128 each.
    EXPECT_NEAR(int(Scene::At(*final, 3, 60) >> 16), 128, 2);
    EXPECT_NEAR(int(Scene::At(*final, 3, 60) >> 8 & 255), 128, 2);
    EXPECT_EQ(Scene::At(*final, 40, 60), kGreen);
    EXPECT_EQ(Scene::At(*final, 3, 20), kGreen);

    scene.Rectangle(10, 10, 50, 50, 0, scene.Solid(kRed).Get());
    AutoPtr<AFragment> highlight = load(L"NPR_ObjectHalo_Selection_Graph");
    highlight->Input(Name(L"final"))->AsTarget(final.Get());
    highlight->Input(Name(L"camera"))->AsCamera(scene.camera.Get());
    highlight->Input(Name(L"world"))->AsWorld(scene.world.Get());
    highlight->Input(Name(L"drawAgents"))->AsString(L"RealizeBoxAgent,SwapAgent,DrawAgent");
    highlight->Input(Name(L"baseColor"))->AsFloat4({0, 0, 1, 1});
    scene.Run(*highlight);
    EXPECT_EQ(Scene::At(*final, 45, 20), kBlue);
    EXPECT_EQ(Scene::At(*final, 55, 20), kGreen);
    // Acquired in this test, so given back here; Scene's destructor returns only its own two
    // targets.
    final->ReleaseToCache();
}

TEST(Library, EachStyleShowsItsOwnPicture) {
    Scene scene;
    const auto load = [](const wchar_t* name) { return Sys::DefaultFragmentManager()->LoadFragment(Name(name)); };
    AutoPtr<GeometryNodeDouble> styled = scene.Rectangle(10, 10, 30, 30, 0, scene.Solid(kRed).Get());
    styled->StyleID(3);
    // Without a style of its own this one counts as style 0, just like the empty part of the
    // picture.
    scene.Rectangle(30, 10, 50, 30, 0, scene.Solid(kRed).Get());
    TargetCache* targets = Scene::Device()->Caches()->Targets();
    AutoPtr<ATarget> plain = targets->AcquireTarget(64, 64, kBgra8, 1),
                     third = targets->AcquireTarget(64, 64, kBgra8, 1);
    for (const auto& [target, color] : {std::pair(plain, float4(0, 1, 0, 1)), std::pair(third, float4(0, 0, 1, 1))}) {
        Scene::Device()->SetTargets(1, target.Get(), nullptr);
        Scene::Device()->Clear(kClearColor, color, 1, 0);
    }
    AutoPtr<AFragment> ids = load(L"NPR_StyleIDPass"), composite = load(L"NPR_StyleCompositePass");
    // The id pass feeds the composite, which takes each pixel from the style target that belongs
    // to its id.
    FragmentGraph::Connect(ids->Output(0), composite->Input(Name(L"idMap")));
    composite->Input(Name(L"style0"))->AsTarget(plain.Get());
    ASSERT_TRUE(composite->Input(Name(L"style3")));
    EXPECT_EQ(composite->Input(Name(L"style256")), nullptr);
    composite->Input(Name(L"style3"))->AsTarget(third.Get());
    AutoPtr<FragmentGraph> graph = new FragmentGraph;
    graph->AddGraph(composite->Output(0));
    graph->Input(Name(L"final"))->AsTarget(scene.color.Get());
    graph->Input(Name(L"finalDesc"))->AsTarget(scene.color.Get());
    graph->Input(Name(L"world"))->AsWorld(scene.world.Get());
    graph->Input(Name(L"camera"))->AsCamera(scene.camera.Get());
    graph->Input(Name(L"drawAgents"))->AsString(L"RealizeBoxAgent,SwapAgent,DrawAgent");
    scene.Run(*graph);
    EXPECT_EQ(scene.At(20, 20), kBlue);
    EXPECT_EQ(scene.At(40, 20), kGreen);
    EXPECT_EQ(scene.At(5, 5), kGreen);
    plain->ReleaseToCache();
    third->ReleaseToCache();
}

// A forest holds one tree in thousands of places: nobody could keep the triangles of each.
TEST(Library, LinesWhereBodiesMeetTakeOneReadingOfAMeshForAllItsInserts) {
    // A triangle that counts how often its points are fetched. Its corners lie at z -1, -1 and 1,
    // so it cuts through the floor at z 0. The primitive methods stay empty because the mesh is
    // made without an index buffer.
    struct Blade : APrimitiveSource {
        void Points(std::uint32_t first, std::uint32_t count, float* words) const override {
            constexpr float corners[] = {0, 0, -1, 1, 3, -1, 0, 2, 1};
            std::copy_n(corners + first * 3, count * 3, words);
            ++readings;
        }
        std::uint32_t Corners() const override { return 3; }
        void Primitives(std::uint32_t, std::uint32_t, std::uint16_t*) const override {}
        void Primitives(std::uint32_t, std::uint32_t, std::uint32_t*) const override {}
        // Mutable as Points is const; atomic so that the count holds even if several threads read.
        mutable std::atomic<int> readings = 0;
    };
    Scene scene;
    const UString* const wanted = Name(L"IntersectionEdgeProperties");
    const AutoPtr<SolidEffectInstance> look = scene.Solid(kRed);
    scene.Rectangle(10, 10, 50, 50, 0, look.Get())->SetRefCountedAttachment(wanted, look.Get());
    const auto blade = std::make_shared<Blade>();
    BufferCache* buffers = Scene::Device()->Caches()->Buffers();
    const AutoPtr<AVertexBuffer> points =
        buffers->Acquire(Scene::Device()->Caches()->Formats()->Acquire(kPosition).Get(), 3, blade);
    // Lower and upper bounds of the three corners, given by hand: a change of the corners needs a
    // change here.
    const float box[] = {0, 0, -1, 1, 3, 1};
    const AutoPtr<SimpleMesh> mesh = new SimpleMesh(kTriangleList, points.Get(), nullptr, box);
    // Blades are 1 wide and 4 apart, so they cut the floor but not each other.
    for (const double x : {12, 16, 20, 24}) {
        const AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->RenderGeometry(mesh.Get(), {x, 20, 0});
        node->EffectInst(look.Get());
        node->SetRefCountedAttachment(wanted, look.Get());
        scene.manager->AddNode(node.Get());
    }
    const AutoPtr<AFragment> search =
        Sys::DefaultFragmentManager()->LoadFragment(Name(L"IntersectionEdgesFragmentGraph"));
    const AutoPtr<ARenderList> edges = new ARenderList;
    search->Input(Name(L"world"))->AsWorld(scene.world.Get());
    search->Input(Name(L"camera"))->AsCamera(scene.camera.Get());
    search->Input(Name(L"intersectionEdgesWorld"))->AsWorld(edges.Get());
    search->Input(Name(L"intersectEdgesAgents"))
        ->AsString(L"RealizeBoxAgent,SwapAgent,FacesOnlyAgent,IntersectionEdges.CreationFragment.GeometryAgent");
    scene.Run(*search);
    EXPECT_EQ(edges->Count(), 1) << "of the floor";
    EXPECT_EQ(blade->readings, 1);
}

} // namespace
