/*
 * Draws scripted entities into a ShownDrawing and checks the result from outside, by pixels and
 * picks, and from inside, by the render nodes. The tests change an entity or a layer through the
 * database, update, and compare again. Node and mesh pointers taken before a change show whether
 * the scene was adapted or rebuilt. nodesOf gathers those nodes from the instance tree, so the
 * drawing has to be updated before it is called.
 */
#include "host/ZxDbLayerTableRecord.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/ShownDrawing.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewModelEntry.h"

#include <gmock/gmock.h>

#include <functional>

using testing::ElementsAre;
using testing::UnorderedElementsAre;
using VYR::Graphics::GeometryNode;
using VYR::Objects::AutoPtr;

namespace {

// In the form that ShownDrawing::pixel returns, without alpha.
constexpr uint32_t kOrange = 0xFF6432, kGreen = 0x20C040, kBlue = 0x4060FF;
const auto noFill = script::fill(kFillNever);

/// The geometry nodes of everything that the view shows.
std::vector<GeometryNode*> nodesOf(GsView& view) {
    std::vector<GeometryNode*> nodes;
    // A std::function, because a lambda cannot call itself by name.
    const std::function<void(GsNodeInstance&)> visit = [&](GsNodeInstance& instance) {
        instance.forEachLeaf([&](GsInstance* leaf) {
            // Leaves with another kind of render node, or with none, are passed over.
            if (auto* node = dynamic_cast<GeometryNode*>(leaf->renderNode.Get()))
                nodes.push_back(node);
        });
        for (GsNodeInstance* child = instance.firstChildItem(); child; child = child->nextChildItem())
            visit(*child);
    };
    // Looks at the first entry of the main model, which suffices as ShownDrawing adds a single
    // one. The pointers returned are not owned and last as long as the instances keep their nodes.
    visit(*view.entries(ZxGsModel::kMain).front()->root->root());
    return nodes;
}

} // namespace

TEST(PrimitiveNodes, areDrawnWhereTheyLieAndPickedWithTheMarkersOfTheirParts) {
    // Far from the origin single precision would be off by units.
    for (const double far : {0.0, 1e8}) {
        ShownDrawing drawing;
        const ZxGeVector3d offset(far, far, 0);
        const auto at = [&](double x, double y) { return ZxGePoint3d(x + far, y + far, 0); };
        const ZxGePoint3d middle = at(32, 32);
        // The camera moves along with the drawing, so the same pixels are expected near the origin
        // and at 1e8.
        drawing.view->setView(middle + ZxGeVector3d(0, 0, 10), middle, {0, 1, 0}, 64, 64, ZxGsView::kParallel);

        // Half units put the line through the middle of a pixel row: y = 10.5 is row 10. Markers
        // count up from 100, so the two segments are 100 and 101.
        drawing.add(ShownDrawing::color(kOrange), script::polyline({at(5, 10.5), at(20.5, 10.5), at(20.5, 25)}, 100));
        drawing.add(ShownDrawing::color(kGreen), noFill, script::marker(9), script::circle(at(45.5, 15.5), 8));
        drawing.add(ShownDrawing::color(kBlue), script::marker(7),
                    script::shell({at(5, 40), at(25, 40), at(25, 60), at(5, 60)}, {4, 0, 1, 2, 3}));
        drawing.update();

        EXPECT_EQ(drawing.pixel(12, 10), kOrange);
        EXPECT_EQ(drawing.pixel(20, 18), kOrange);
        EXPECT_EQ(drawing.pixel(12, 12), 0u);
        // The centre at 45.5 less the radius of 8 is 37.5, hence pixel 37. The centre itself stays
        // empty because of noFill.
        EXPECT_EQ(drawing.pixel(37, 15), kGreen);
        EXPECT_EQ(drawing.pixel(45, 15), 0u);
        // The exact colour of a face is left open; opposite corners just have to agree, so both
        // triangles of the square are shaded alike.
        EXPECT_NE(drawing.pixel(6, 41), 0u);
        EXPECT_EQ(drawing.pixel(24, 59), drawing.pixel(6, 41));
        EXPECT_EQ(drawing.pixel(26, 59), 0u);

        using Hit = ShownDrawing::Hit;
        constexpr int32_t edge = GsSelectionData::kEdge, face = GsSelectionData::kFace;
        EXPECT_THAT(drawing.pick(3, 5, 30, 30), UnorderedElementsAre(Hit{100, edge}, Hit{101, edge}));
        // This rectangle touches just the upright segment at x = 20.5.
        EXPECT_THAT(drawing.pick(18, 15, 23, 20, true), ElementsAre(Hit{101, edge}));
        EXPECT_THAT(drawing.pick(10, 42, 11, 43, true), ElementsAre(Hit{7, face}));
        EXPECT_THAT(drawing.pick(40, 40, 60, 60), ElementsAre());
        EXPECT_THAT(drawing.pick(36, 14, 39, 16, true), ElementsAre(Hit{9, edge}));
    }
}

TEST(PrimitiveNodes, keepTheirMeshWhenOnlyPlaceOrColorChange) {
    ShownDrawing drawing;
    ScriptedEntity<> part;
    // Drawn at y = 0.5 and then moved by 5 and 10, the line runs from x = 5 to 20 in pixel row 10.
    part.world = {script::polyline({{0, 0.5, 0}, {15, 0.5, 0}})};
    const auto placed = [&part](double y, uint32_t rgb) {
        return std::vector<std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>>{
            ShownDrawing::color(rgb), script::pushTransform(ZxGeMatrix3d::translation({5, y, 0})), script::draw(&part),
            script::popTransform()};
    };
    ScriptedEntity<>& whole = drawing.add();
    whole.world = placed(10, kOrange);
    drawing.update();
    EXPECT_NE(drawing.pixel(12, 10), 0u);
    const std::vector<GeometryNode*> before = nodesOf(*drawing.view);
    ASSERT_EQ(before.size(), 1u);
    // Holding the mesh keeps its address from being reused, so equal pointers at the end prove
    // that it is the same mesh.
    const AutoPtr<VYR::Devices::IRenderGeom> mesh = before[0]->RenderGeometry();
    ASSERT_TRUE(mesh);

    drawing.db.modify<ScriptedEntity<>>(whole.objectId(), [&](auto&) { whole.world = placed(30, kGreen); });
    drawing.update();
    EXPECT_EQ(drawing.pixel(12, 10), 0u);
    EXPECT_NE(drawing.pixel(12, 30), 0u);
    const std::vector<GeometryNode*> after = nodesOf(*drawing.view);
    ASSERT_EQ(after.size(), 1u);
    EXPECT_EQ(after[0]->RenderGeometry(), mesh.Get());
}

TEST(PrimitiveNodes, stayInTheirWorldWhenTheirLookChanges) {
    ShownDrawing drawing;
    auto* layer = drawing.db.addLayer(L"Lines", ZxCmEntityColor(0xC2000000 | kOrange));
    drawing.add(script::layer(layer->objectId()), script::polyline({{5, 10.5, 0}, {20, 10.5, 0}}));
    drawing.add(script::layer(layer->objectId()), noFill, script::circle({45.5, 15.5, 0}, 8));
    drawing.update();
    const std::vector<GeometryNode*> nodes = nodesOf(*drawing.view);
    // Line and circle come from two entities but share one node.
    ASSERT_EQ(nodes.size(), 1u);
    EXPECT_EQ(drawing.pixel(12, 10), kOrange);
    EXPECT_EQ(drawing.pixel(37, 15), kOrange);

    drawing.db.modify<ZxDbLayerTableRecord>(layer->objectId(), [](auto& record) { record.setOff(true); });
    drawing.update();
    EXPECT_EQ(drawing.pixel(12, 10), 0u);
    EXPECT_EQ(drawing.pixel(37, 15), 0u);

    drawing.db.modify<ZxDbLayerTableRecord>(layer->objectId(), [](auto& record) {
        record.setOff(false);
        record.setColor(ZxCmEntityColor(0xC2000000 | kGreen));
    });
    drawing.update();
    EXPECT_EQ(drawing.pixel(12, 10), kGreen);
    EXPECT_EQ(drawing.pixel(37, 15), kGreen);
    // The same pointers as before: switching the layer off and on and recolouring it went through
    // the existing node.
    EXPECT_EQ(nodesOf(*drawing.view), nodes);
}
