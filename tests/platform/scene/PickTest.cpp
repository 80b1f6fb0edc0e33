/*
 * Sends a cursor point or a rectangle through the selection stage and compares the nodes hit, by
 * address and in order. Picker wires a stage to a Scene and to its own settings and hit list; its
 * Run syncs the scene, empties the list, runs the stage and copies out the nodes. The tests change
 * the settings between runs, and a setting or callback stays in force until it is changed again.
 */
#include "Scene.h"

#include "render/scene/ARegion.h"
#include "render/scene/GroupNode.h"
#include "render/traversal/SelectionStage.h"

namespace {

// The stage is given the addresses of selection and hits, so a Picker must stay where it was
// built, and the Scene must outlive it.
struct Picker {
    explicit Picker(Scene& scene) : scene(scene), stage(new SelectionStage(Scene::Device())) {
        AParameterSet& inputs = *stage->Inputs();
        inputs[Name(L"Camera")]->AsCamera(scene.camera.Get());
        inputs[Name(L"World")]->AsWorld(scene.world.Get());
        inputs[Name(L"Selection Context")]->AsPointer(&selection);
        inputs[Name(L"Intersection List")]->AsPointer(&hits);
        inputs[Name(L"List of Agent Strings")]->AsStringList({L"SelectionFilterAgent", L"RealizeBoxAgent",
                                                              L"RegionCullingAgent", L"EntityAgent",
                                                              L"SelectionLODAgent", L"SwapAgent", L"SWPickAgent"});
        stage->Ordered(true);
        selection.Kind = 3;
        selection.Mode = 1;
        selection.SubMode = 2;
    }
    // Here too y counts from below. The region lives only for this call, which is enough because
    // Run sets the input anew each time.
    std::vector<ARenderNode*> At(float x, float y) {
        AutoPtr<PointRegion> region = new PointRegion(1);
        region->WindowSize(Scene::kSize, Scene::kSize);
        region->Point(x, y);
        return Run(region.Get());
    }
    std::vector<ARenderNode*> Run(ARegion* region) {
        scene.manager->SyncChanges();
        // The window is that of the bound target.
        Scene::Device()->SetTargets(1, scene.color.Get(), nullptr);
        Scene::Device()->TargetsBound();
        (*stage->Inputs())[Name(L"Selection Region")]->AsPointer(region);
        // Without this, hits of an earlier run could turn up again.
        hits.Clear();
        stage->Run(0, nullptr);
        std::vector<ARenderNode*> nodes;
        for (int i = 0; i < hits.Count(); ++i)
            nodes.push_back(hits.Item(i)->HitNode());
        return nodes;
    }

    Scene& scene;
    AutoPtr<SelectionStage> stage;
    SelectionContext selection;
    IIntersectionList hits;
};

using Nodes = std::vector<ARenderNode*>;

TEST(Pick, GivesTheNodesUnderTheCursorNearestFirst) {
    Scene scene({1e7, 0, 0});
    AutoPtr<GeometryNodeDouble> low = scene.Rectangle(10, 10, 40, 40, 0, scene.Solid(kRed).Get());
    AutoPtr<GeometryNodeDouble> high = scene.Rectangle(20, 20, 50, 50, 30, scene.Solid(kRed).Get());
    AutoPtr<GeometryNodeDouble> line = scene.Add(kLineList, {{5, 30, 10}, {60, 30, 10}}, scene.Solid(kRed).Get());
    AutoPtr<GeometryNodeDouble> locked = scene.Rectangle(0, 0, 64, 64, 50, scene.Solid(kRed).Get());
    // It lies nearest and covers the whole picture, so it would lead each answer if the flag were
    // not heeded.
    locked->mFlags |= NotSelectable;
    Picker picker(scene);
    EXPECT_EQ(picker.At(15, 15), Nodes({low.Get()}));
    EXPECT_EQ(picker.At(30, 25), Nodes({high.Get(), low.Get()}));
    EXPECT_EQ(picker.At(60, 60), Nodes());
    // From here on lines are found: the cursor is right of both rectangles, which end at 50, and
    // on the line at y 30.
    picker.selection.SubMode = 4;
    EXPECT_EQ(picker.At(58, 30), Nodes({line.Get()}));
}

TEST(Pick, AsksNodesThemselvesAndStopsWhenTold) {
    struct Own : GroupNode {
        ENodeSelectionResult SelectTest(ADrawContext&, SelectionContext&, TraversalState&,
                                        IIntersectionList&) override {
            ++asked;
            return answer;
        }
        int asked = 0;
        ENodeSelectionResult answer = NothingInside;
    };
    Scene scene;
    AutoPtr<Own> own = new Own;
    AutoPtr<GeometryNodeDouble> child = scene.Rectangle(10, 10, 40, 40, 0, scene.Solid(kRed).Get());
    scene.manager->SyncChanges();
    scene.world->Remove(child.Get());
    own->AddChild(child.Get());
    scene.manager->AddNode(own.Get());
    AutoPtr<GeometryNodeDouble> second = scene.Rectangle(10, 10, 40, 40, -5, scene.Solid(kRed).Get());

    Picker picker(scene);
    // NothingInside keeps the stage away from the child, though it lies nearer than second.
    EXPECT_EQ(picker.At(20, 20), Nodes({second.Get()}));
    EXPECT_EQ(own->asked, 1);
    own->answer = UseLibraryTest;
    // Now the stage looks into the group, and z 0 comes before z -5.
    EXPECT_EQ(picker.At(20, 20), Nodes({child.Get(), second.Get()}));
    // True ends the search after the nearest hit.
    picker.selection.OnHit = [](SelectionCBData&) { return true; };
    EXPECT_EQ(picker.At(20, 20), Nodes({child.Get()}));

    // All must lie inside: what lies outside is told as a miss.
    static int misses;
    misses = 0;
    picker.selection.OnHit = nullptr;
    picker.selection.OnMiss = [](SelectionCBData& data) {
        EXPECT_EQ(data.Hit->HitType(), std::uint32_t(NotHit));
        ++misses;
        return false;
    };
    picker.selection.Kind = 1;
    AutoPtr<RectangleRegion> region = new RectangleRegion;
    region->WindowSize(Scene::kSize, Scene::kSize);
    region->Corners({5, 5, 0}, {30, 60, 0});
    EXPECT_EQ(picker.Run(region.Get()), Nodes());
    // Both rectangles end at x 40, beyond the region's 30; with 45 they lie inside as a whole.
    EXPECT_EQ(misses, 2);
    region->Corners({5, 5, 0}, {45, 60, 0});
    EXPECT_EQ(picker.Run(region.Get()), Nodes({child.Get(), second.Get()}));
}

} // namespace
