/*
 * Tests the older drawing classes, from copy-on-write handles and containers through matrices,
 * cameras and contour sets to palettes, device modules and images. Handles share their data until
 * writable() is called, so several tests keep a second handle or the caller's own array to see
 * that a write leaves it alone. Geometry is mostly judged by summed areas, winding and points
 * inside, which do not depend on how a shape is split into triangles. The large and random
 * contours also check that cutting and triangulating come to an end.
 */
#include "older/KV_Array.h"
#include "older/KV_Camera.h"
#include "older/KV_Contour_Set.h"
#include "older/KV_Light.h"
#include "older/KV_Palette.h"
#include "older/KV_PtrList.h"
#include "older/KV_Rendition.h"
#include "older/KV_Segment_Set.h"
#include "older/KW_Dynamic_Routines.h"
#include "older/KW_Transform_And_Clip.h"
#include "older/szb_render_stack.h"

#include <gmock/gmock.h>

#include <numbers>
#include <random>

namespace {
using ::testing::ElementsAre;
constexpr double pi = std::numbers::pi;

KV_Point_D through(const KV_Matrix& matrix, KV_Point_D point) {
    matrix->transform(1, &point, &point);
    return point;
}
void expectNear(const KV_Point_D& a, const KV_Point_D& b) {
    EXPECT_NEAR(a.x, b.x, 1e-12);
    EXPECT_NEAR(a.y, b.y, 1e-12);
    EXPECT_NEAR(a.z, b.z, 1e-12);
}
} // namespace

// The stamp rises with a call of writable() even if nothing is written afterwards, while the light
// left behind keeps both its colour and its stamp.
TEST(KV_Handle, copiesWhenWrittenWhileShared) {
    const KV_Point_Light light({1, 2, 3});
    KV_Filter filter(light);
    EXPECT_TRUE(filter == light);
    const uint64_t stamp = light->changeStamp;
    filter.writable().color = {1, 0, 0};
    EXPECT_FALSE(filter == light);
    EXPECT_EQ(light->color, (KV_Color{1, 1, 1}));
    EXPECT_EQ(light->changeStamp, stamp);
    EXPECT_GT(filter->changeStamp, stamp);
    const uint64_t own = filter->changeStamp;
    filter.writable();
    EXPECT_GT(filter->changeStamp, own);
}

// Room for 2 grows to 4 at the third push and to 8 at the fifth. last is the index of the top
// element, not a count.
TEST(KV_Stack, doublesWhenFull) {
    KV_Stack<int> stack(2);
    for (int i = 0; i < 5; ++i)
        stack.push(i);
    EXPECT_EQ(stack.capacity, 8);
    EXPECT_EQ(stack.last, 4);
    EXPECT_EQ(stack.data[4], 4);
}

// Removing the tail and then the head leaves items[1] alone. A tail pointer not moved back by then
// would lose the node appended next, which the comparison of head->next with tail would show.
TEST(KV_PtrList, unlinksFirstMiddleAndLast) {
    int items[3];
    KV_PtrList<int> list;
    for (int& item : items)
        list.append(&item);
    EXPECT_TRUE(list.remove(&items[2]));
    EXPECT_TRUE(list.remove(&items[0]));
    EXPECT_FALSE(list.remove(&items[0]));
    list.append(&items[0]);
    EXPECT_EQ(list.head->next, list.tail);
    EXPECT_EQ(list.tail->item, &items[0]);
}

TEST(KV_Matrix, appliesOperationsInOrder) {
    KV_Matrix matrix;
    KV_Matrix_Double_Data& data = matrix.writable_double();
    // Operations reach a point in the order of the calls: the origin moves to (1, 0, 0), turns to
    // (0, 1, 0) and is scaled to (0, 2, 0). The axis has length 2, so rotate() must not depend on
    // a unit axis.
    data.translate(1, 0, 0);
    data.rotate(pi / 2, {0, 0, 2});
    data.scale(3, 2, 1);
    expectNear(through(matrix, {0, 0, 0}), {0, 2, 0});
    KV_Matrix product, inverse;
    ASSERT_TRUE(matrix.inverse(inverse));
    matrix.multiply(inverse, product);
    expectNear(through(product, {5, 6, 7}), {5, 6, 7});
    // Unequal scales make the inverse differ from the transpose, so a shortcut that holds for pure
    // rotations would fail here.
    expectNear(through(matrix->validate_adjoint(), through(matrix, {5, 6, 7})), {5, 6, 7});

    const KV_Matrix single = matrix.single();
    EXPECT_EQ(single->precision(), 0);
    EXPECT_TRUE(single.single() == single);
    single.multiply(KV_Matrix(), product);
    EXPECT_EQ(product->precision(), 0);
    KV_Matrix flat = KV_Matrix::allocate(1, false);
    EXPECT_FALSE(flat.inverse(product));
    EXPECT_NE(flat->flags(), 0u);
    EXPECT_EQ(KV_Matrix::allocate(1)->flags(), 0u);
}

TEST(KV_Matrix, keptAdjointFollowsTheElements) {
    KV_Matrix matrix;
    matrix.writable_double().rotate(0.5, {1, 2, 3});
    const KV_Vector_D direction{1, -1, 2}, turned = matrix->transform_normal(direction);
    expectNear({turned.x, turned.y, turned.z}, through(matrix, {direction.x, direction.y, direction.z}));
    // Turning back by -0.5 below undoes the rotation, so an adjoint that was not recomputed would
    // still turn the direction. This handle is held to show the opposite mistake: recomputing in
    // place would change the old adjoint too, and its flags could drop to 0.
    const KV_Matrix before = matrix->validate_adjoint();
    matrix.writable_double().rotate(-0.5, {1, 2, 3});
    const KV_Vector_D back = matrix->transform_normal(direction);
    expectNear({back.x, back.y, back.z}, {1, -1, 2});
    EXPECT_NE(before->flags(), 0u);
}

TEST(KV_Camera, looksAlongZ) {
    KV_Camera camera;
    camera.allocate();
    // View space has the target at its origin and the camera at z = -10, so depth grows away from
    // the viewer. World (0, 1, 5) becomes (-1, 5, 0): height turns into y, and world y into
    // negative x.
    camera.writable().set_position({10, 0, 0}, {0, 0, 0}, {0, 0, 1});
    const KV_Matrix view = camera->viewing_matrix();
    expectNear(through(view, {10, 0, 0}), {0, 0, -10});
    expectNear(through(view, {0, 1, 5}), {-1, 5, 0});

    KV_Matrix projected = view;
    projected.writable_double().project(4, 2, 10, true);
    EXPECT_DOUBLE_EQ(projected->element(3, 3), 1);
    const KV_Int_Rectangle field{-1, 0, -1, 0};
    // In view space behind has z = -20, further back than the camera at -10, while aside and other
    // have x = -30 and 30.
    const KV_Point_D seen{0, 1, 0.5}, behind{20, 0, 0}, aside{0, 30, 0}, other{0, -30, 0};
    EXPECT_EQ(KW_Transform_And_Clip(projected, 1, &seen, field), 1);
    EXPECT_EQ(KW_Transform_And_Clip(projected, 1, &behind, field), 0);
    EXPECT_EQ(KW_Transform_And_Clip(projected, 1, &aside, field), 0);
    // Each point alone misses the field, but the two lie on opposite sides of it, so the pair
    // cannot be dropped.
    const KV_Point_D around[] = {aside, other};
    EXPECT_EQ(KW_Transform_And_Clip(projected, 2, around, field), 1);
}

TEST(KV_Segment_Set, naturalLists) {
    KV_Segment_Set set(4);
    KV_Segment_Set_Data& data = set.writable();
    data.set_natural_connectivity();
    // The path 0, 1, 0, 2, 1, 3, 2 runs along all five edges of the strip with triangles 0 1 2 and
    // 1 2 3. Some entries are stored complemented, so ~3 appears as -4 and must be turned back
    // before it serves as an index.
    EXPECT_THAT(data.connectivity(), ElementsAre(0, 1, 0, 2, 1, ~3, ~2));
    data.set_natural_connectivity(2);
    EXPECT_THAT(data.connectivity(), ElementsAre(0, 1, 2, 0, ~3, ~1));

    KV_Point_D points[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 1, 0}, {0, 4, 0}};
    KV_Segment_Set borrowed(5, points, false);
    // Each face is a corner count followed by its indices: 3 with 0 1 3, then 4 with 0 1 2 3, nine
    // numbers in all. The second face is concave at point 3.
    const int32_t faces[] = {3, 0, 1, 3, 4, 0, 1, 2, 3};
    borrowed.writable().set_polygons(9, faces);
    borrowed.writable().set_natural_connectivity(2);
    const auto list = borrowed->connectivity();
    ASSERT_EQ(list.size(), 12u);
    EXPECT_THAT(list.first(4), ElementsAre(0, 1, ~3, 0));
    EXPECT_EQ(list.back(), ~1);

    // With a second handle on the data, writable() has to part the two before the write. The
    // connectivity made earlier must come along with the copy.
    const KV_Segment_Set other = borrowed;
    borrowed.writable().double_points()[0].x = 9; // the copy owns its points
    EXPECT_EQ(points[0].x, 0);
    EXPECT_EQ(other->double_points()[0].x, 0);
    EXPECT_EQ(borrowed->connectivity().size(), 12u);
}

TEST(KV_Contour_Set, cutsAreasAndKeepsGivenCorners) {
    const KV_Point square[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
    const KV_Point inner[] = {{0.1f, 0.1f, 0}, {5, 0.1f, 0}, {5, 5, 0}};
    const KV_Point away[] = {{20, 20, 0}, {30, 20, 0}, {30, 30, 0}};
    const KV_Contour_Set a(5, square, false), b(3, inner, false), c(3, away, false);
    const KV_Contour_Set ring = a->process(KV_CONTOUR_DIFFERENCE, *b.get());
    ASSERT_EQ(ring->loop_count(), 2);
    bool kept = false;
    // 0.1f is slightly more than 0.1. Comparing with its exact double value demands that cutting
    // returns given corners unchanged, not rounded to a grid.
    for (int i = 0; i < ring->point_count(); ++i)
        kept |= float(ring->points()[i].x) == 0.1f && ring->points()[i].y == double(0.1f);
    EXPECT_TRUE(kept);
    // (4, 1) lies in the triangle that was cut out. (5, 3) lies on its side x = 5, which still
    // counts as part of the ring.
    EXPECT_FALSE(ring->point_inside(4, 1));
    EXPECT_TRUE(ring->point_inside(5, 3)); // on the edge
    EXPECT_TRUE(ring->point_inside(1, 9));
    EXPECT_FALSE(ring->point_inside(11, 5));
    // An empty result comes back as an empty handle, so it has to be tested before use.
    EXPECT_FALSE(a->process(KV_CONTOUR_INTERSECTION, *c.get()));
    EXPECT_EQ(a->process(KV_CONTOUR_INTERSECTION, *b.get())->point_count(), 3);
}

TEST(KV_Contour_Set, triangulatesAnyPlane) {
    struct Sum {
        double area = 0, least = 1e9;
        int made = 0;
    };
    const auto sum = [](std::vector<uint32_t> counts, std::vector<KV_Point_D> points) {
        Sum result;
        KV_Contour_Set(int(counts.size()), counts.data(), points.data(), false)
            ->triangulate(
                [](const int indices[3], const KV_Point_D p[3], void* context) {
                    auto& sum = *static_cast<Sum*>(context);
                    // The faces stand in the plane x = y; looked at along y they keep their x and z.
                    const double area =
                        ((p[1].x - p[0].x) * (p[2].z - p[0].z) - (p[1].z - p[0].z) * (p[2].x - p[0].x)) / 2;
                    sum.area += area;
                    sum.least = std::min(sum.least, area);
                    // A negative index marks a corner that is none of the given points.
                    sum.made += indices[0] < 0 || indices[1] < 0 || indices[2] < 0;
                },
                &result);
        return result;
    };
    const auto p = [](double x, double z) { return KV_Point_D{x, x, z}; };
    const std::vector<KV_Point_D> concave{p(0, 0), p(4, 0), p(4, 4), p(2, 1), p(0, 4)};
    // The shoelace sum is 16 - 4 + 8 = 20, so the area is 10. Triangles laid across the notch at
    // (2, 1) could still reach that total if others were turned the wrong way, hence the check on
    // least. Reversed corners give -10, as triangles keep the winding of their loop.
    EXPECT_NEAR(sum({5}, concave).area, 10, 1e-9);
    EXPECT_GT(sum({5}, concave).least, 0);
    std::vector<KV_Point_D> turned(concave.rbegin(), concave.rend());
    EXPECT_NEAR(sum({5}, turned).area, -10, 1e-9);
    // The inner loop runs the same way round as the outer one and is still a hole: 81 - 1 = 80.
    EXPECT_NEAR(sum({4, 4}, {p(0, 0), p(9, 0), p(9, 9), p(0, 9), p(1, 1), p(2, 1), p(2, 2), p(1, 2)}).area, 80, 1e-9);
    EXPECT_EQ(sum({4, 4}, {p(0, 0), p(9, 0), p(9, 9), p(0, 9), p(1, 1), p(2, 1), p(2, 2), p(1, 2)}).made, 0);
    // Loops that cross need a new corner.
    EXPECT_GT(sum({4, 4}, {p(0, 0), p(9, 0), p(9, 9), p(0, 9), p(5, 5), p(12, 5), p(12, 6), p(5, 6)}).made, 0);
    EXPECT_EQ(sum({3}, {p(0, 0), p(1, 1), p(2, 2)}).area, 0);
}

TEST(KV_Contour_Set, endsWhateverItIsGiven) {
    const auto triangles = [](const std::vector<uint32_t>& counts, const std::vector<KV_Point_D>& points) {
        int count = 0;
        KV_Contour_Set(int(counts.size()), counts.data(), points.data(), false)
            ->triangulate([](const int*, const KV_Point_D*, void* count) { ++*static_cast<int*>(count); }, &count);
        return count;
    };
    // On one line, but for rounding errors.
    EXPECT_EQ(triangles({5}, {{34.514413718967376, 35.349557708598255, 48.67529677718736},
                              {34.514413718967376, 35.349557708598255, 50},
                              {34.514413718967376, 35.349557708598255 + 1e-14, 51},
                              {34.514413718967376, 35.349557708598255, 47},
                              {34.514413718967376 + 1e-14, 35.349557708598255, 60}}),
              0);
    // The diagonals meet at (0.5, 0.5), which leaves one triangle on the left and one on the
    // right.
    EXPECT_EQ(triangles({4}, {{0, 0, 0}, {1, 1, 0}, {1, 0, 0}, {0, 1, 0}}), 2) << "crossing itself";

    std::mt19937 random(9);
    const auto number = [&] { return double(random()) / 4294967296.0; };
    int sum = 0;
    for (int run = 0; run < 20000; ++run) {
        // Nearly flat, on a coarse grid, or anywhere; corners come back, loops cross and touch.
        const double flat = std::array{0.0, 1e-15, 1e-12, 1e-9, 1.0, 1.0}[size_t(run % 6)];
        const bool coarse = run % 6 == 4;
        const KV_Point_D corner{number() * 100, number() * 100, number() * 100};
        const double along[] = {number(), number(), number()}, across[] = {number(), number(), number()};
        std::vector<uint32_t> counts;
        std::vector<KV_Point_D> points;
        for (size_t loops = 1 + random() % 4; counts.size() < loops;) {
            counts.push_back(uint32_t(3 + random() % 12));
            for (uint32_t i = 0; i < counts.back(); ++i) {
                const double s = coarse ? double(random() % 4) : number(), t = coarse ? double(random() % 4) : number();
                // flat squeezes the shape towards the line through corner: at 0 the points differ
                // from it by rounding alone, at 1 they spread over a plane. On the coarse grid s
                // and t are 0 to 3, so equal corners are common.
                const auto at = [&](double from, int axis) { return from + s * along[axis] + t * flat * across[axis]; };
                // About one corner in eight repeats an earlier one, possibly from another loop.
                // The empty check keeps the modulo from dividing by zero.
                points.push_back(random() % 8 == 0 && !points.empty()
                                     ? points[random() % points.size()]
                                     : KV_Point_D{at(corner.x, 0), at(corner.y, 1), at(corner.z, 2)});
            }
        }
        sum += triangles(counts, points);
    }
    // Guards against passing by making nothing, as it asks for more than one triangle a run on
    // average.
    EXPECT_GT(sum, 20000);
}

/// All sides may lie beside each other in one direction.
TEST(KV_Contour_Set, finestZigzagsKeepTheirArea) {
    constexpr uint32_t kCorners = 100'000;
    std::vector<KV_Point_D> zigzag{{100, 0, 0}, {0, 0, 0}};
    // Neighbours are 0.001 apart in x and 80 in y, so the sides are almost parallel. The height
    // averages 50 over a width of 100, hence the area of 5000.
    for (uint32_t i = 2; i < kCorners; ++i)
        zigzag.push_back({i * 100.0 / kCorners, i % 2 ? 10.0 : 90.0, 0});
    double area = 0;
    KV_Contour_Set(1, &kCorners, zigzag.data(), false)
        ->triangulate(
            [](const int*, const KV_Point_D* p, void* area) {
                *static_cast<double*>(area) +=
                    std::abs((p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[1].y - p[0].y) * (p[2].x - p[0].x)) / 2;
            },
            &area);
    EXPECT_NEAR(area, 5000, 5);
}

TEST(KV_Contour_Set, scribblesThatCrossEverywhereEndInGoodTime) {
    // Of the finest ones some parts become one.
    for (const auto& [corners, tolerance] : {std::pair(3000, 0.03), {20'000, 0.1}}) {
        std::vector<KV_Point_D> star;
        // 3.1 radians is just short of half a turn, so each side passes the centre at a distance
        // of about 1 and crosses a great many others.
        for (int i = 0; i < corners; ++i)
            star.push_back({50 + 50 * std::cos(i * 3.1), 50 + 50 * std::sin(i * 3.1), 7});
        const uint32_t count = uint32_t(star.size()), four = 4;
        const KV_Contour_Set scribble(1, &count, star.data(), false);
        int inside = 0;
        // Each sample stands for one unit square, so the count approximates the area that
        // triangulate() and process() are held against.
        for (int i = 0; i < 100; ++i)
            for (int k = 0; k < 100; ++k)
                inside += scribble->point_inside(float(i) + 0.5f, float(k) + 0.5f);

        struct Sum {
            int triangles = 0;
            double area = 0;
        } sum;
        scribble->triangulate(
            [](const int*, const KV_Point_D* p, void* context) {
                auto& sum = *static_cast<Sum*>(context);
                ++sum.triangles;
                sum.area += std::abs((p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[1].y - p[0].y) * (p[2].x - p[0].x)) / 2;
                EXPECT_NEAR(p[2].z, 7, 1e-9);
            },
            &sum);
        EXPECT_LT(sum.triangles, 300'000);
        EXPECT_NEAR(sum.area, inside, tolerance * inside);

        const KV_Point_D half[] = {{0, 0, 0}, {50, 0, 0}, {50, 100, 0}, {0, 100, 0}};
        const KV_Contour_Set left =
            scribble->process(KV_CONTOUR_INTERSECTION, *KV_Contour_Set(1, &four, half, false).get());
        EXPECT_LT(left->point_count(), 150'000);
        double area = 0;
        const KV_Point_D* loop = left->points();
        // The points of all loops follow each other, so loop moves on by each count, and before
        // starts at the last corner to close the loop. Areas are signed here: holes have to run
        // against their outer loops to be subtracted.
        for (int i = 0; i < left->loop_count(); loop += left->counts()[i++])
            for (uint32_t k = 0, before = left->counts()[i] - 1; k < left->counts()[i]; before = k++)
                area += (loop[before].x * loop[k].y - loop[before].y * loop[k].x) / 2;
        EXPECT_NEAR(area, inside / 2.0, tolerance * inside);
    }
}

TEST(KV_Palette, nearestOfACube) {
    KV_Palette palette;
    KV_Color_Cube cube(6, 6, 6, 1);
    cube.first_index = 10;
    cube.validate();
    EXPECT_EQ(cube.size(), 216);
    cube.install(palette);
    // Bits 16 to 23 weigh 36, bits 8 to 15 weigh 6 and the lowest byte 1, in levels of 0x33.
    // 0xFFFF3300 has levels 5, 1 and 0, which gives 10 + 180 + 6 = 196.
    EXPECT_EQ(palette.closest_match(KV_RGB32::from_word(0xFF0000FF), true), 10 + 5);
    EXPECT_EQ(palette.closest_match(KV_RGB32::from_word(0xFFFF3300), true), 10 + 5 * 36 + 6);
    EXPECT_EQ(palette.closest_match({}, true), 0);
    EXPECT_EQ(palette.entry(15).use_count, 1);
}

TEST(Renderers, optionsRenditionsAndModules) {
    const auto make =
        reinterpret_cast<KW_Device_Routine>(KW_Load_Current_Dynamic_Routine(L"null17.pvd", "KW_Device", L"", nullptr));
    ASSERT_TRUE(make);
    const int loaded = KW_Loaded_Routines();
    const KV_Renderer renderer(make());
    renderer.object()->set_option(L"Window Size", KV_Option_Value(640, 480));
    EXPECT_EQ(renderer->get_option(L"Window Size").second(), 480);
    EXPECT_TRUE(renderer->get_option(L"Palette").palette() == renderer->get_option(L"Palette").palette());
    KV_Rendition rendition(renderer);
    // The first pair is cut to the window's 640 columns: -5 becomes 0 and 1000 becomes 639. The
    // second pair fits within its 480 rows and stays.
    rendition.set_hard_clip({-5, 1000, 10, 20}, true);
    EXPECT_EQ(rendition->hard_clip, (KV_Int_Rectangle{0, 639, 10, 20}));
    EXPECT_FALSE(KV_Rendition(KV_Renderer()));
    KW_Unload_Dynamic_Routine(L"null17.pvd", "KW_Device");
    EXPECT_EQ(KW_Loaded_Routines(), loaded - 1);

    int status = 0;
    EXPECT_FALSE(KW_Load_Current_Dynamic_Routine(L"gdifont17.pvd", "KW_Device", L"", &status));
    EXPECT_NE(status, 0);
    KW_Forget_Module(L"gone.pvd");
    EXPECT_FALSE(KW_Load_Current_Dynamic_Routine(L"gone.pvd", "KW_Device", L""));

    szb_render_stack stack;
    // The first value comes out as the raster's height and the third as its width. Configuring
    // with zeros afterwards has to take the old raster away.
    stack.configure(10, 20, 5, 30);
    EXPECT_EQ(stack.raster()->width(), 5);
    EXPECT_EQ(stack.raster()->height(), 10);
    stack.configure(0, 0, 0, 30);
    EXPECT_FALSE(stack.raster());
}

TEST(KV_Shared_Image, emptyWithoutMemory) {
    // Makes the next allocation fail, which has to yield an empty image. The copy further down
    // allocates again and succeeds.
    KW_Fail_Allocations(1);
    EXPECT_FALSE(KV_Shared_Image(2, 2, 2));
    uint32_t pixels[2] = {1, 2};
    const KV_Shared_Image borrowed(2, 1, 2, 1, pixels, false);
    KV_Shared_Image copy = borrowed;
    copy.writable().row(0)[0] = 9;
    EXPECT_EQ(pixels[0], 1u);
    EXPECT_EQ(copy->pitch(), 8);
}
