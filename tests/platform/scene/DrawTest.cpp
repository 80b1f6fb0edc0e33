/*
 * Builds small worlds with Scene, draws them into its picture and compares pixels, boxes and
 * counts with values worked out by hand. Nodes and change packets go to the manager and reach the
 * world at the next sync; Draw syncs, runs the fragment graph into the colour target, and At reads
 * that back. A change made after one Draw therefore shows only after the next. The tests of shadow
 * sizes and of small lines draw nothing and ask the frustum or the mesh directly.
 */
#include "Scene.h"

#include "render/geometry/XPlaneSet.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/Billboard.h"
#include "render/scene/ChangePacket.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/GroupNode.h"
#include "render/scene/ViewFrustum.h"
#include "render/text/SingleTextNode.h"
#include "render/text/TextUtilities.h"

namespace {

// The parameter is how far the scene lies from the world's origin, along x and, negated, along y.
class Placed : public testing::TestWithParam<double> {};

// Edges lie a tenth of a pixel beside pixel centres: a shift by more than that changes a pixel.
TEST_P(Placed, MeshesLandOnTheirPixels) {
    Scene scene({GetParam(), -GetParam(), 0});
    // A pixel is filled when its centre is covered: 20.4 to 30.6 takes the centres 20.5 to 30.5,
    // pixels 20 to 30, while the blue 40.6 to 50.4 takes only 41 to 49.
    scene.Rectangle(20.4, 20.4, 30.6, 30.6, 0, scene.Solid(kRed).Get());
    scene.Rectangle(40.6, 20.6, 50.4, 30.4, 0, scene.Solid(kBlue).Get());
    scene.Add(kLineList, {{5, 10.5, 0}, {60, 10.5, 0}}, scene.Solid(kGreen).Get());
    scene.Draw();
    const struct {
        int x, y;
        std::uint32_t color;
    } expected[] = {{20, 25, kRed},   {19, 25, kBlack}, {30, 25, kRed},   {31, 25, kBlack}, {25, 20, kRed},
                    {25, 30, kRed},   {25, 31, kBlack}, {41, 25, kBlue},  {40, 25, kBlack}, {49, 25, kBlue},
                    {50, 25, kBlack}, {45, 21, kBlue},  {45, 20, kBlack}, {45, 29, kBlue},  {45, 30, kBlack},
                    {30, 10, kGreen}, {30, 9, kBlack},  {30, 11, kBlack}, {4, 10, kBlack},  {62, 10, kBlack}};
    for (const auto& [x, y, color] : expected)
        EXPECT_EQ(scene.At(x, y), color) << x << ", " << y;
}
// At 1e7 neighbouring floats are 1 apart, so the tenths survive only where positions are kept as
// doubles or relative to a near origin.
INSTANTIATE_TEST_SUITE_P(Distance, Placed, testing::Values(0.0, 1e7));

TEST(Draw, TransparentItemsComeLastAndFarthestFirst) {
    Scene scene;
    // Added in the wrong order: near glass, far glass, then the wall behind both.
    scene.Rectangle(10, 10, 40, 40, 20, scene.Solid(kRed, 0.5f).Get());
    scene.Rectangle(10, 10, 40, 40, 10, scene.Solid(kBlue, 0.5f).Get());
    scene.Rectangle(0, 0, 50, 50, 0, scene.Solid(kGreen).Get());
    scene.Draw();
    const std::uint32_t mixed = scene.At(20, 20);
    // Blue over green gives (0, 0.5, 0.5), red over that (0.5, 0.25, 0.25), so about 128, 64, 64.
    // With the two panes blended the other way round it would be 64, 64, 128.
    EXPECT_NEAR(int(mixed >> 16), 128, 2);
    EXPECT_NEAR(int(mixed >> 8 & 255), 64, 2);
    EXPECT_NEAR(int(mixed & 255), 64, 2);
    EXPECT_EQ(scene.At(45, 45), kGreen);
}

TEST(Draw, ChangePacketsReachThePictureInCallOrder) {
    Scene scene;
    AutoPtr<GeometryNodeDouble> node = scene.Rectangle(0, 0, 10, 10, 0, scene.Solid(kRed).Get());
    // Static, so that the lambda reaches it without a capture; set to 0 separately, as a static
    // keeps its value when the test is repeated.
    static int told;
    told = 0;
    scene.manager->RegisterChangedCallback([](ARefCounted*) { ++told; }, nullptr);
    scene.Draw();
    EXPECT_EQ(scene.At(5, 5), kRed);
    scene.Draw();
    EXPECT_EQ(told, 1);

    // Moved by 30, then recoloured, hidden and shown again, all before the next frame.
    AutoPtr<IChangePacket> moved = node->NewChangePacket(), hidden = node->NewChangePacket(),
                           shown = node->NewChangePacket();
    Matrix4<double> matrix;
    matrix.m[3][0] = 30;
    auto* item = dynamic_cast<ItemChangePacket*>(moved.Get());
    ASSERT_TRUE(item);
    item->NewDoubleMatrix(matrix, nullptr);
    item->NewEffectInstance(scene.Solid(kBlue).Get());
    item->mFlags = Matrix | EffectOrStyleId;
    hidden->mFlags = SetNotDrawn;
    shown->mFlags = ClearNotDrawn;
    // The order decides: were hidden applied after shown, the node would stay away and pixel 35
    // would be black.
    for (IChangePacket* packet : {moved.Get(), hidden.Get(), shown.Get()})
        scene.manager->ChangeNode(packet);
    scene.Draw();
    EXPECT_EQ(told, 2);
    EXPECT_EQ(scene.At(5, 5), kBlack);
    EXPECT_EQ(scene.At(35, 5), kBlue);
    // The right edge, 10, moved by 30.
    EXPECT_EQ(scene.world->WorldBox(0).mMax.x, 40);
    scene.manager->RemoveNode(node.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(35, 5), kBlack);
    EXPECT_TRUE(scene.world->WorldBox(0).IsEmpty());
}

TEST(Draw, GroupsPlaceAndCutTheirChildren) {
    Scene scene({5e6, 0, 0});
    AutoPtr<GeometryNodeDouble> child = scene.Rectangle(0, 0, 10, 10, 0, scene.Solid(kRed).Get());
    // The sync brings the child into the world so that Remove can take it out again; otherwise it
    // would be drawn on its own beside the group.
    scene.manager->SyncChanges();
    scene.world->Remove(child.Get());
    AutoPtr<GroupNode> group = new GroupNode;
    AutoPtr<GroupChangePacket> packet = group->NewChangePacket();
    packet->ChildToAdd(child.Get());
    packet->mFlags = ChildrenAdded;
    Matrix4<double> matrix;
    matrix.m[3][0] = 20;
    matrix.m[3][1] = 30;
    group->WorldMatrix(matrix, nullptr);
    AutoPtr<XPlaneSet<double>> planes = new XPlaneSet<double>;
    // The plane counts in world coordinates, untouched by the group's matrix: the child now covers
    // 20 to 30, of which 22 stays and 27 is cut.
    planes->mPlane[0].Set(-1, 0, 0, 5e6 + 25); // x <= 25 stays
    planes->mMask = 1;
    group->ClippingPlanes(planes.Get());
    scene.manager->AddNode(group.Get());
    scene.manager->ChangeNode(packet.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(22, 35), kRed);
    EXPECT_EQ(scene.At(27, 35), kBlack);
    EXPECT_EQ(scene.At(5, 5), kBlack);

    // The same child as a sign on the screen: one unit a pixel from the lower left corner, before everything.
    scene.Rectangle(0, 0, 64, 64, 50, scene.Solid(kGreen).Get());
    AutoPtr<Billboard> billboard = new Billboard;
    billboard->Mode(1);
    billboard->ScreenSpace(true, true);
    group->AddRefCountedAttachment(Billboard::InterfaceID, billboard.Get());
    group->ClippingPlanes(nullptr);
    group->WorldMatrix(Matrix4<double>(), nullptr);
    // A screen sign counts from the picture's corner, so an offset of a few units replaces the one
    // near 5e6 that Add gave the mesh.
    child->GeometryOffset({5, 5, 0});
    scene.Draw();
    EXPECT_EQ(scene.At(5, 5), kRed);
    EXPECT_EQ(scene.At(12, 5), kGreen);
}

TEST(Draw, ShadowsOfWhatThePictureDoesNotShowAreAsFineAsTheirMap) {
    const auto lookAlong = [](const double3& way) {
        AutoPtr<ADrawContext> context = new ADrawContext(Scene::Device());
        context->ViewLocaleMatrix(Matrix4<double>::ComputeViewMatrix(double3(), way, double3(0, 0, 1)));
        context->ProjectionMatrix(Matrix4<double>::ComputeFOVProjection<double>(1.0, 1, 0.1, 100));
        return context;
    };
    const ViewFrustum picture(*lookAlong({0, 1, 0}));
    const AutoPtr<ADrawContext> map = lookAlong({0, -1, 0});
    // Attached as a bare pointer, so picture has to outlive the use of map.
    map->AddVoidAttachment(ViewFrustum::PictureKey(), &picture);
    const SBox3 ahead{{-1, 9, -1}, {1, 11, 1}}, behind{{-1, -51, -1}, {1, -49, 1}};
    const auto sizeOf = [&](const SBox3& box) { return ViewFrustum::OfPicture(*map, box).PixelSize(box); };
    EXPECT_EQ(sizeOf(ahead), picture.PixelSize(ahead));
    // The picture doesn't see this box, so the map's own view measures it: 50 units away instead
    // of 10, with the same projection, gives a fifth.
    EXPECT_NEAR(sizeOf(behind), sizeOf(ahead) / 5, 1e-9);

    // Searches for lines where solids meet also come by what lies behind the eye or around it.
    EXPECT_EQ(picture.PixelSize(behind), 0);
    // The box reaches around the eye, from y -8 to 2; its size has to stay bounded all the same.
    EXPECT_LT(picture.PixelSize({{-5, -8, -5}, {5, 2, 5}}), 2000);
}

// All strokes of a city's texts cost as much as large ones, and light the same few pixels.
TEST(Draw, LinesSeenSmallAreFew) {
    constexpr std::uint32_t kLines = 1000;
    MeshMaker maker;
    for (std::uint32_t line = 0; line < kLines; ++line) {
        maker.Points.push_back(double3(line % 10, line / 10 % 10, line / 100));
        // The last line leads back to point 0, so the 1000 points of a 10 by 10 by 10 grid give
        // 1000 joined lines.
        maker.Indices.insert(maker.Indices.end(), {line, (line + 1) % kLines});
    }
    const AutoPtr<SimpleMesh> mesh = maker.Make(nullptr, kLineList, {});
    const SBox2 view{0, 0, 1000, 1000};
    Matrix4<double> toClip;
    const auto seen = [&](double pixelsOfUnit) -> SimpleMesh& {
        // Clip space is 2 wide for the view's 1000 pixels: 10 pixels a unit make a scale of 0.02.
        for (int axis = 0; axis < 3; ++axis)
            toClip.m[axis][axis] = pixelsOfUnit * 2 / 1000;
        return mesh->SeenIn(toClip, view);
    };
    EXPECT_EQ(&seen(10), mesh.Get());
    SimpleMesh& small = seen(0.1);
    EXPECT_GT(small.ElementCount(), 0);
    EXPECT_LT(small.ElementCount() * 5, mesh->ElementCount());
    // A size this close to the last gets the same mesh object, not a new one.
    EXPECT_EQ(&seen(0.101), &small);
}

TEST(Draw, CurvesAndTextShowTheirModels) {
    Scene scene({1e6, 1e6, 0});
    const double3 centre = scene.corner + double3(20, 20, 0);
    AutoPtr<Circle<double>> model = new Circle<double>(centre, 10, {0, 0, 1});
    AutoPtr<CircleNode<double>> circle = new CircleNode<double>(model.Get());
    circle->EffectInst(scene.Solid(kRed).Get());
    EXPECT_EQ(circle->ClassName()->Text(), L"CircleNode<double>");
    scene.manager->AddNode(circle.Get());
    AutoPtr<XLine<double>> endless = new XLine<double>(scene.corner + double3(0, 50.5, 0), {1, 0, 0});
    AutoPtr<XLineNode<double>> line = new XLineNode<double>(endless.Get());
    line->EffectInst(scene.Solid(kBlue).Get());
    scene.manager->AddNode(line.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(20, 20), kBlack);
    // The circle's rightmost point, x = 30, falls on the border of pixels 29 and 30, so either may
    // light.
    EXPECT_TRUE(scene.At(30, 20) == kRed || scene.At(29, 20) == kRed);
    EXPECT_EQ(scene.At(1, 50), kBlue);
    EXPECT_EQ(scene.At(62, 50), kBlue);

    // Filled by a change packet with a new model.
    AutoPtr<Circle<double>> filled = new Circle<double>(centre, 8, {0, 0, 1});
    filled->Fillable(true);
    AutoPtr<IChangePacket> packet = circle->NewChangePacket();
    dynamic_cast<CurveChangePacket<double>*>(packet.Get())->NewModel(filled.Get());
    // A curve's packet announces its new model with the flag that announces children for a group.
    packet->mFlags = ChildrenAdded;
    scene.manager->ChangeNode(packet.Get());

    using namespace VYR::Text;
    AutoPtr<SingleTextNode> text = new SingleTextNode;
    TextStyle style;
    style.Height = 30;
    style.Color = {0, 1, 0, 1};
    text->DefaultTextStyle(style);
    text->TextData(L"I");
    Matrix4<double> place;
    place.m[3][0] = scene.corner.x + 40;
    place.m[3][1] = scene.corner.y + 10;
    text->WorldMatrix(place, nullptr);
    scene.manager->AddNode(text.Get());
    scene.Draw();
    EXPECT_EQ(scene.At(20, 20), kRed);
    SBox2 ink, cell;
    double advance = 0;
    ASSERT_TRUE(TextUtilities::GetTextExtents(style, false, false, true, L"I", 1, 0, true, &ink, &cell, &advance));
    EXPECT_NEAR(advance, cell.maxX, 1e-4);
    int left = 64, right = 0, top = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 35; x < 64; ++x)
            if (scene.At(x, y) == kGreen) {
                // Only fully green pixels count, so a smoothed edge is left out, which the
                // tolerance of 1 allows for.
                left = std::min(left, x);
                right = std::max(right, x + 1);
                top = std::max(top, y + 1);
            }
    EXPECT_NEAR(left, 40 + ink.minX, 1);
    EXPECT_NEAR(right, 40 + ink.maxX, 1);
    EXPECT_NEAR(top, 10 + ink.maxY, 1);
}

} // namespace
