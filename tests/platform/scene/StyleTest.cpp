/*
 * Draws small scenes through style graphs and reads single pixels back, so that a wrong dash, edge
 * or clip shows as a wrong colour. A drawing test chains fragments by name, sets inputs of the
 * resulting graph, gives the graph to a geometry node through Style() and calls Draw(); pixels
 * tell something only after that call. Where a graph changes between two draws, the test either
 * clones it or has the node's derived data thrown away. The last test draws nothing: it cuts a
 * mesh directly and counts what is left.
 */
#include "Scene.h"

#include "render/geometry/AModel.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleParameters.h"
#include "render/meshes/PolygonClip.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/scene/AttributeLODList.h"
#include "symbols/QsdModel.h"

namespace {

/// A style graph of these fragments in a row.
AutoPtr<StyleGraph> Chain(std::vector<const wchar_t*> names) {
    // Each fragment takes its input cache from the output cache of the one before, so the order of
    // names is the order of processing. Only the output of the last one is handed to the graph.
    // names must hold at least one entry, because last is used after the loop without a test.
    AutoPtr<AFragment> last;
    for (const wchar_t* name : names) {
        AutoPtr<AFragment> next = ObjModel::Factory().Create<AFragment>(Name(name));
        EXPECT_TRUE(next);
        if (last)
            FragmentGraph::Connect(last->Output(StyleFragment::OutputCacheID),
                                   next->Input(StyleFragment::InputCacheID));
        last = next;
    }
    AutoPtr<StyleGraph> graph = new StyleGraph;
    graph->AddGraph(last->Output(StyleFragment::OutputCacheID));
    return graph;
}

// The colour has its opacity in the top byte: 0xFF0000FF is solid blue.
AutoPtr<LineStroke> Stroke(std::uint32_t color, double width, int cap = 0) {
    AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->LineColor(color);
    stroke->LineWeight(width);
    stroke->Cap(cap);
    return stroke;
}

TEST(Style, DashesAndWidthsFollowTheLine) {
    // Floats near 1e6 lie 1/16 apart, so positions rounded to single precision would visibly shift
    // the line and its dashes.
    Scene scene({1e6, 0, 0});
    QsdModel::SimpleSymbolDefinition dashed;
    dashed.name = L"dashed";
    auto path = std::make_unique<QsdModel::Path>();
    path->geometry = L"M 0,0 L 6,0 ";
    dashed.graphics.push_back(std::move(path));
    dashed.lineUsage = std::make_unique<QsdModel::LineUsage>();
    dashed.lineUsage->repeat = L"10";
    LineStyleCache cache;
    AutoPtr<LineStyle> style = cache.Acquire(&dashed, 1, 1, WrapWorld, false);
    ASSERT_TRUE(style);
    // A second request with equal arguments must give the very same object, not an equal one.
    EXPECT_EQ(cache.Acquire(&dashed, 1, 1, WrapWorld, false), style.Get());

    AutoPtr<StyleGraph> graph =
        Chain({L"ToStylizationDataTypeFragment", L"SymbolizationFragment", L"LineWeightFragment"});
    graph->Input(StyleParameters::LineStyle)->AsCountedObject(style.Get());
    AutoPtr<GeometryNodeDouble> line = scene.Add(kLineStrip, {{5, 20.5, 0}, {55, 20.5, 0}}, scene.Solid(kRed).Get());
    line->Style(graph.Get());
    scene.Draw();
    // The pattern starts at the line's own start, x = 5, and repeats after 10: a dash of 6, then a
    // gap of 4. Column 6 has place 1 and is red, column 12 has place 7 and is black. Places 5 and
    // 6 are left out because the dash ends there and rounding may colour them either way.
    for (int x = 6; x < 54; ++x)
        if (const int place = (x - 5) % 10; place != 6 && place != 5)
            EXPECT_EQ(scene.At(x, 20), place < 6 ? kRed : kBlack) << x;

    // A copy with a wide pen of its own colour.
    AutoPtr<StyleGraph> wide = graph->Clone();
    // Six units centred on y = 20.5 reach from 17.5 to 23.5, so rows 18 and 22 are covered and row
    // 25 is not. Column 13 lies 8 units along the line, in the gap, which shows that the clone has
    // kept the dashes.
    wide->Input(StyleParameters::LineStroke)->AsCountedObject(Stroke(0xFF0000FF, 6).Get());
    wide->Input(StyleParameters::GetEffectInstFromStroke)->AsBool(true);
    line->Style(wide.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(7, 18), kBlue);
    EXPECT_EQ(scene.At(7, 22), kBlue);
    EXPECT_EQ(scene.At(7, 25), kBlack);
    EXPECT_EQ(scene.At(13, 20), kBlack);
}

TEST(Style, EdgesOfFaces) {
    Scene scene;
    // Two squares in one plane and one that stands up from them.
    AutoPtr<GeometryNodeDouble> faces = scene.Add(kTriangleList,
                                                  {{10.5, 10.5, 0},
                                                   {30.5, 10.5, 0},
                                                   {30.5, 30.5, 0},
                                                   {10.5, 10.5, 0},
                                                   {30.5, 30.5, 0},
                                                   {10.5, 30.5, 0},
                                                   {30.5, 10.5, 0},
                                                   {50.5, 10.5, 20},
                                                   {50.5, 30.5, 20},
                                                   {30.5, 10.5, 0},
                                                   {50.5, 30.5, 20},
                                                   {30.5, 30.5, 0}},
                                                  scene.Solid(kRed).Get());
    AutoPtr<StyleGraph> graph = Chain({L"GetEdgeFragment", L"LineWeightFragment"});
    // The first six corners form a flat square; the last six climb 20 over a width of 20, so the
    // two squares meet at 45 degrees. That is above this limit of 20 and draws the fold, but below
    // the 80 set later, which hides it.
    graph->Input(Name(L"GetEdgeFragment_creaseAngle"))->AsFloat(20);
    // Hanging edges are those with a triangle on one side only, here the outer border.
    graph->Input(Name(L"GetEdgeFragment_includeHangingEdges"))->AsBool(false);
    faces->Style(graph.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(30, 20), kRed);   // where the planes meet
    EXPECT_EQ(scene.At(20, 20), kBlack); // neither a face nor its diagonal
    EXPECT_EQ(scene.At(20, 10), kBlack); // a border
    graph->Input(Name(L"GetEdgeFragment_includeHangingEdges"))->AsBool(true);
    graph->Input(Name(L"GetEdgeFragment_creaseAngle"))->AsFloat(80);
    // The node may still hold edges found under the old inputs; the second draw has to find them
    // anew.
    faces->Attributes()->InvalidateAllStylizedData(graph.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(30, 20), kBlack);
    EXPECT_EQ(scene.At(20, 10), kRed);
}

TEST(Style, ClippingPolygonCutsInsideAndOutside) {
    Scene scene({1e5, 1e5, 0});
    // The polygon is handed over in world coordinates, so the scene's corner has to be added here.
    const auto at = [&](double x, double y) { return scene.corner + double3(x, y, 0); };
    // An L: its notch lies at the upper right.
    AutoPtr<ClipPolyline<double>> polygon =
        new ClipPolyline<double>({at(10, 10), at(50, 10), at(50, 30), at(30, 30), at(30, 50), at(10, 50), at(10, 10)});
    AutoPtr<GeometryNodeDouble> faces = scene.Rectangle(0, 0, 60, 60, 0, scene.Solid(kRed).Get());
    // The line follows x + y = 62.5, passing through both arms of the L and its notch. The sampled
    // places below keep off it, so they show the face alone.
    AutoPtr<GeometryNodeDouble> line = scene.Add(kLineStrip, {{0, 62.5, 1}, {62, 0.5, 1}}, scene.Solid(kBlue).Get());
    for (const bool invert : {false, true}) {
        AutoPtr<StyleGraph> graph = Chain({L"VYR.Graphics.ClippingGeometryFragmentDouble"});
        graph->Input(Name(L"polyline"))->AsCountedObject(polygon.Get());
        graph->Input(Name(L"invert"))->AsBool(invert);
        faces->Style(graph.Get());
        line->Style(graph.Get());
        scene.Draw();
        const struct {
            int x, y;
            bool inside;
        } places[] = {{12, 12, true}, {45, 20, true}, {20, 45, true}, {45, 45, false}, {5, 5, false}, {55, 20, false}};
        for (const auto& [x, y, inside] : places)
            EXPECT_EQ(scene.At(x, y), inside != invert ? kRed : kBlack) << x << ", " << y << " " << invert;
        int blue = 0;
        for (int i = 0; i < 64 * 64; ++i)
            blue += scene.At(i % 64, i / 64) == kBlue;
        // Going by columns, the line is inside the L for x from 12.5 to 30 and from 32.5 to 50,
        // about 35 of its 62 columns, which leaves 27 outside. Both lie within the tolerance of 6.
        EXPECT_NEAR(blue, invert ? 22 : 40, 6);
    }
}

TEST(Style, ClippingAgainLeavesFacesAsTheyAre) {
    Scene scene;
    const std::vector<double3> corners{{5, 5, 0}, {55, 5, 0}, {55, 55, 0}, {5, 55, 0}};
    AutoPtr<PolygonClip> clip = new PolygonClip(corners, false);
    AutoPtr<IRenderGeom> faces = scene.Rectangle(3, 0, 60, 60, 0, scene.Solid(kRed).Get())->RenderGeometry();
    // Each result is the input of the next cut. If faces already inside were split again, their
    // number would grow with each of the 30 rounds.
    for (int i = 0; i < 30; ++i)
        faces = clip->Cut(faces.Get(), Matrix4<double>(), Scene::Device());
    // Three indices for each of at most six triangles. The cast throws if the cut returns another
    // kind of geometry.
    EXPECT_LE(dynamic_cast<SimpleMesh&>(*faces).ElementCount(), 3 * 6);
}

} // namespace
