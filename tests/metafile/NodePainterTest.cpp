/*
 * Paints nodes and shapes onto recorded pages and checks the calls that come out, or asks face
 * lists directly which lines, areas and points stay seen. Most painting tests pass a new node to
 * Page, whose paint method builds the surroundings of a painter and returns the calls of a
 * recording context. Faces that hide something are added first, then sorted, and only then asked
 * or painted against. Among these faces a smaller z is nearer.
 */
#include "host/GsWmfPainterBuilder.h"
#include "metafile/ZxWmfNodes.h"
#include "render/device/ADrawContext.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/ImageNode2.h"
#include "render/scene/TraversalState.h"
#include "render/text/SingleTextNode.h"
#include "windows/RecordingDeviceContext.h"

#include <gmock/gmock.h>

using namespace VYR::Graphics;
using testing::ElementsAre;
using VYR::Objects::double3;
using VYR::Objects::double4;
using VYR::Objects::Matrix4;

namespace {

// Sums signed cross products of neighbouring corners, the modulo pairing the last with the first.
// The absolute value makes the direction of the corners irrelevant; z plays no part, and an empty
// polygon gives 0.
double areaOf(const WmfFaces::Polygon& polygon) {
    double area = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const WmfFaces::Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        area += (a.x * b.y - b.x * a.y) / 2;
    }
    return std::abs(area);
}

using Calls = std::vector<windows::RecordingDeviceContext::Call>;

/// A page of 1000 x 600 pixels on which the world lies as it is, y down.
struct Page {
    WmfPaintParameters parameters;
    Matrix4<double> worldToPage;
    std::vector<double4> planes;
    WmfCovers covers{1000, 600};
    static constexpr uint32_t kColour = 0x00112233;

    Page() {
        parameters.width = 1000;
        parameters.height = 600;
    }
    // Callers pass a node fresh from new and do not release it themselves; held looks after it
    // until the calls are returned.
    Calls paint(ARenderNode* node) const {
        const AutoPtr<ARenderNode> held = node;
        windows::RecordingDeviceContext context;
        context.state.penColor = context.state.brushColor = kColour;
        {
            // The page's life ends before the calls are read, so anything it wrote while being
            // destroyed would be among them.
            WmfPage page(context, parameters.width, parameters.height, covers);
            const AutoPtr<ADrawContext> drawContext = new ADrawContext(nullptr);
            const AutoPtr<TraversalState> state = new TraversalState(node, {});
            const std::vector<int32_t> all;
            const WmfNode painted{*node, *drawContext, *state, worldToPage, planes, parameters, all, kColour};
            const auto painter = makeNodePainter(*node);
            // An ASSERT macro returns without a value and would not compile here, so a missing
            // painter is reported and then skipped.
            EXPECT_TRUE(painter);
            if (painter)
                painter->paint(painted, page);
        }
        return context.calls;
    }
};

std::vector<std::pair<int, int>> pointsOf(const windows::RecordingDeviceContext::Call& call) {
    std::vector<std::pair<int, int>> points;
    for (const windows::Point& p : call.points)
        points.emplace_back(p.x, p.y);
    return points;
}

auto polyline(std::vector<double3> points) {
    return new PolylineNode<double>(new VYR::Objects::Polyline<double>(points));
}

} // namespace

TEST(NodePainter, longLinesBecomePolylinesOfLimitedLengthAndStayOnThePage) {
    std::vector<double3> points;
    for (int i = 0; i < 300; ++i)
        points.emplace_back(i, i % 2, 0);
    // 300 points make 299 segments. Each further call repeats the last point of the one before, so
    // the calls hold 128 + 128 + 43 segments, and 129 + 129 + 44 = 302 points with two counted
    // twice.
    const Calls calls = Page().paint(polyline(points));
    ASSERT_EQ(calls.size(), 3u);
    EXPECT_EQ(calls[0].points.size(), 129u);
    EXPECT_EQ(calls[1].points.size(), 129u);
    EXPECT_EQ(calls[2].points.size(), 44u);
    EXPECT_EQ(pointsOf(calls[0]).back(), pointsOf(calls[1]).front());

    const Calls far = Page().paint(polyline({{10, 10, 0}, {40000, 10, 0}}));
    ASSERT_EQ(far.size(), 1u);
    EXPECT_THAT(pointsOf(far[0]), ElementsAre(std::pair(10, 10), std::pair(1000, 10)));
    // On a page 50000 wide the same line keeps its end, though the covers are still 1000 wide.
    // 40000 would not fit into a signed 16-bit coordinate either.
    Page large;
    large.parameters.width = 50000;
    const Calls whole = large.paint(polyline({{10, 10, 0}, {40000, 10, 0}}));
    ASSERT_EQ(whole.size(), 1u);
    EXPECT_THAT(pointsOf(whole[0]), ElementsAre(std::pair(10, 10), std::pair(40000, 10)));
}

TEST(NodePainter, planesCut) {
    Page page;
    // The plane yields x - 100, and the side where that is not negative stays. It is -100 at x = 0
    // and 100 at x = 200, so the first segment is cut halfway.
    page.planes = {{1, 0, 0, -100}}; // x from 100 on
    const Calls calls = page.paint(polyline({{0, 50, 0}, {200, 50, 0}, {200, 80, 0}}));
    ASSERT_EQ(calls.size(), 1u);
    EXPECT_THAT(pointsOf(calls[0]), ElementsAre(std::pair(100, 50), std::pair(200, 50), std::pair(200, 80)));
}

TEST(NodePainter, facesHideWhatIsBehindThem) {
    Page page; // two triangles that make a square, 5 away, rising towards the right
    // Depth on the square is 5 - (x - 100) / 100, so 4.5 at x = 150. There a line at y = 50
    // crosses the diagonal that the triangles share, and what they hide must join without a gap.
    page.covers.bodies.add({100, 0, 5}, {200, 0, 4}, {200, 100, 4}, WmfFaces::kUnpainted);
    page.covers.bodies.add({100, 0, 5}, {200, 100, 4}, {100, 100, 5}, WmfFaces::kUnpainted);
    page.covers.bodies.sortIntoCells();
    const auto line = [&](double3 from, double3 to) {
        std::vector<std::pair<int, int>> ends;
        for (const auto& call : page.paint(polyline({from, to})))
            for (const auto& end : pointsOf(call))
                ends.push_back(end);
        return ends;
    };
    using Ends = std::vector<std::pair<int, int>>;
    // At depth 9 the stretch from x = 100 to 200 is hidden; the first piece stops at 99, one pixel
    // short of the square's side.
    EXPECT_EQ(line({0, 50, 9}, {300, 50, 9}), (Ends{{0, 50}, {99, 50}, {200, 50}, {300, 50}})) << "behind";
    EXPECT_EQ(line({0, 50, 1}, {300, 50, 1}), (Ends{{0, 50}, {300, 50}})) << "before";
    // Equal depth must not hide a line, or the edges of a body would vanish behind its own faces.
    EXPECT_EQ(line({100, 50, 5}, {200, 50, 4}), (Ends{{100, 50}, {200, 50}})) << "on it";
    EXPECT_EQ(line({100, 0, 5}, {200, 0, 4}), (Ends{{100, 0}, {200, 0}})) << "its edge";
    EXPECT_EQ(line({110, 20, 9}, {190, 80, 9}), Ends{});
    EXPECT_EQ(page.paint(new PointNode<double>(new VYR::Objects::Point<double>({150, 50, 9}))).size(), 0u);

    const WmfFaces::Polygon area{{0, 40, 9}, {300, 40, 9}, {300, 60, 9}, {0, 60, 9}};
    double left = 0;
    for (const WmfFaces::Polygon& part : page.covers.bodies.seenOf(area, WmfFaces::kUnpainted).polygons)
        left += areaOf(part);
    // The strip measures 300 x 20 = 6000, and the square hides 100 x 20 = 2000 of it, which leaves
    // 4000.
    EXPECT_NEAR(left, 4000, 5);
}

TEST(NodePainter, areasCoverWhatWasDrawnOnTheirPlaceBefore) {
    WmfFaces faces{1000, 600};
    constexpr uint32_t kOrder = 5;
    faces.add({100, 0, 5}, {200, 0, 4}, {200, 100, 4}, 0, kOrder);
    faces.add({100, 0, 5}, {200, 100, 4}, {100, 100, 5}, 0, kOrder);
    faces.sortIntoCells();
    // The line runs in the plane of the square, at depth 5 for x = 100 and 4 for x = 200, so the
    // order decides. Drawn before the faces, it keeps only 50 to 100 and 200 to 250; drawn after
    // them, it stays whole.
    const WmfFaces::Place from{50, 50, 5.5}, to{250, 50, 3.5};
    EXPECT_EQ(faces.seenOf(from, to, kOrder - 1).size(), 2u);
    EXPECT_EQ(faces.seenOf(from, to, kOrder + 1).size(), 1u);
    EXPECT_EQ(faces.seenOf({100, 0, 5}, {200, 0, 4}, kOrder - 1).size(), 1u) << "its outline";
    EXPECT_TRUE(faces.hides({150, 50, 4.5}, kOrder - 1));
    EXPECT_FALSE(faces.hides({150, 50, 4.5}, kOrder + 1));
}

TEST(NodePainter, areasNeedNoHolesForWhatIsPaintedOverThem) {
    constexpr uint32_t kOrder = 5;
    // Lies in the plane of the square too: 5 - 20 / 100 = 4.8 at x = 120, and 5 - 80 / 100 = 4.2
    // at x = 180.
    const WmfFaces::Polygon area{{120, 20, 4.8}, {180, 20, 4.2}, {180, 80, 4.2}, {120, 80, 4.8}};
    for (const bool isPainted : {true, false}) { // else it only hides
        WmfFaces faces{1000, 600};
        const uint32_t colour = isPainted ? WmfFaces::kManyColours : WmfFaces::kUnpainted;
        faces.add({100, 0, 5}, {200, 0, 4}, {200, 100, 4}, colour, kOrder);
        faces.add({100, 0, 5}, {200, 100, 4}, {100, 100, 5}, colour, kOrder);
        faces.sortIntoCells();
        const auto isSeen = [&](const WmfFaces::Thing& thing) {
            return !faces.seenOf(area, WmfFaces::kUnpainted, thing).polygons.empty();
        };
        // An earlier area may stay whole where the later face is itself painted over it. An
        // unpainted face puts no colour there, so the area has to be cut away. With false as
        // second member it is cut in both cases.
        EXPECT_EQ(isSeen({kOrder - 1, true}), isPainted);
        EXPECT_FALSE(isSeen({kOrder - 1, false}));
    }
}

TEST(NodePainter, areasAreCutWhereOthersLieBeforeTheirLikes) {
    WmfFaces faces{1000, 600};
    constexpr uint32_t kWall = 1, kBall = 2;
    const auto addSquare = [&](double left, double right, double depth, uint32_t colour) {
        faces.add({left, 0, depth}, {right, 0, depth}, {right, 600, depth}, colour);
        faces.add({left, 0, depth}, {right, 600, depth}, {left, 600, depth}, colour);
    };
    for (int i = 0; i < 20; ++i) // narrow ones, so that there are cells
        addSquare(10 * i, 10 * i + 10, 1, kBall);
    addSquare(0, 400, 5, kWall);
    faces.sortIntoCells();
    // The area spans x = 0 to 600, the wall of its own colour 0 to 400, and the nearer strips 0 to
    // 200. Only the part behind the strips must be gone; whether the wall cuts as well is left
    // open. The bound of 199 tolerates one pixel of overlap.
    const auto seen = faces.seenOf({{0, 100, 9}, {600, 100, 9}, {600, 500, 9}, {0, 500, 9}}, kWall);
    EXPECT_FALSE(seen.polygons.empty());
    for (const WmfFaces::Polygon& polygon : seen.polygons)
        for (const WmfFaces::Place& corner : polygon)
            EXPECT_GT(corner.x, 199);
}

TEST(NodePainter, amongVeryManySeeThroughFacesHeightsTellWhatTheyTint) {
    Page page;
    page.covers.veils.begin(false);
    // The long side runs from (900, 100) to (100, 500), so at y = 300 each triangle covers x = 100
    // to 500, where both lines cross it.
    for (int i = 0; i < 150'000; ++i)
        page.covers.veils.add({double3(100, 100, 0.5), double3(900, 100, 0.5), double3(100, 500, 0.5)}, false);
    page.covers.finish({}, page.worldToPage);
    windows::RecordingDeviceContext context;
    {
        WmfPage paper(context, 1000, 600, page.covers);
        paper.layVeil(0.5);
        paper.context().FillRect(100, 100, 800, 400, 0);
        // Both lines are painted after the rectangle, one on each side of the veil's depth of 0.5.
        // Still, one must come out before it, so the page has to arrange them by depth rather than
        // by the order of painting.
        for (const double depth : {0.2, 0.8})
            paper.paintClippedPolyline({page.worldToPage, page.worldToPage, {}},
                                       std::array{double3(50, 300, depth), double3(800, 300, depth)});
    }
    std::vector<std::string> names;
    for (const auto& call : context.calls)
        names.push_back(call.name);
    EXPECT_THAT(names, ElementsAre("Polyline", "PolyPolygon", "Polyline"));
}

TEST(NodePainter, ofFacesAsLargeAsThePageTheNearestAreSeen) {
    WmfFaces faces{1000, 600}, pixels{1000, 600};
    std::vector<WmfFaces::Polygon> all;
    uint32_t random = 1;
    // The product wraps at 2^32, and the division brings it to a value from 0 to below size. The
    // fixed seed gives the same faces in every run.
    const auto next = [&](double size) { return (random = random * 1664525 + 1013904223) / 4294967296.0 * size; };
    for (uint32_t i = 0; i < 1000; ++i) {
        WmfFaces::Polygon& corners = all.emplace_back();
        for (int k = 0; k < 3; ++k)
            corners.push_back({next(1000), next(600), next(600)});
        // Both lists get the same faces, each with its own number as colour, so that no two count
        // as alike.
        for (WmfFaces* page : {&faces, &pixels})
            page->add(corners[0], corners[1], corners[2], i);
    }
    faces.sortIntoCells();
    pixels.sortIntoCells();
    pixels.tellByPixels();
    // Tells whether the face lies over the place and is more than 10 nearer. second and third are
    // the weights of corners 1 and 2; the place is inside if both are positive and sum to less
    // than 1. The signs of area and numerators cancel, so the direction of the corners does not
    // matter. A face without area yields infinities or NaN, which fail the comparisons.
    const auto isBefore = [](const WmfFaces::Polygon& face, const WmfFaces::Place& place) {
        const WmfFaces::Place u = face[1] - face[0], v = face[2] - face[0], way = place - face[0];
        const double area = u.x * v.y - u.y * v.x;
        const double second = (way.x * v.y - way.y * v.x) / area, third = (u.x * way.y - u.y * way.x) / area;
        return second > 0 && third > 0 && second + third < 1 && u.z * second + v.z * third < way.z - 10;
    };
    size_t pieces = 0, wrong = 0;
    for (uint32_t i = 0; i < all.size(); ++i) {
        double area = 0, areaOfPixels = 0;
        for (const WmfFaces::Polygon& piece : faces.seenOf(all[i], i).polygons) {
            const WmfFaces::Place middle = (piece[0] + piece[1] + piece[2]) * (1 / 3.0);
            wrong += std::ranges::any_of(all, [&](const auto& other) { return isBefore(other, middle); });
            area += areaOf(piece);
            ++pieces;
        }
        for (const WmfFaces::Polygon& piece : pixels.seenOf(all[i], i).polygons)
            areaOfPixels += areaOf(piece);
        // The allowance grows with the area: at 5000 the two methods may differ by 100 + 100 =
        // 200.
        EXPECT_NEAR(area, areaOfPixels, 100 + area / 50) << i;
    }
    // Also keeps the next check meaningful: its integer division allows 1 wrong piece from 1000
    // on, and 2 for 2500.
    EXPECT_GT(pieces, 1000u);
    EXPECT_LE(wrong, pieces / 1000) << "only beside the steepest, which keep clear of others";
}

TEST(NodePainter, piecesOfAnAreaLeaveNoSlits) {
    windows::RecordingDeviceContext context;
    {
        const WmfCovers none(1000, 600);
        WmfPage page(context, 1000, 600, none);
        // One side meets two, whose common corner lies between pixels.
        page.addPolygon({{0, 0}, {100, 33}, {0, 100}}, true);
        page.addPolygon({{0, 0}, {100, 0}, {50, 16.5}}, true);
        page.addPolygon({{100, 0}, {100, 33}, {50, 16.5}}, true);
        page.fillPolygons();
    }
    // Rounded to whole pixels, the corner (50, 16.5) would leave the line from (0, 0) to (100, 33)
    // and open a gap. The three polygons must therefore merge into one outline without that
    // corner; where the outline starts is left open.
    ASSERT_EQ(context.calls.size(), 1u);
    EXPECT_THAT(pointsOf(context.calls[0]), testing::UnorderedElementsAre(std::pair(0, 0), std::pair(100, 0),
                                                                          std::pair(100, 33), std::pair(0, 100)));
}

TEST(NodePainter, pointsAreRounded) {
    const Calls calls = Page().paint(new PointNode<double>(new VYR::Objects::Point<double>({10.6, 20.4, 0})));
    ASSERT_EQ(calls.size(), 1u);
    EXPECT_THAT(calls[0].numbers, ElementsAre(11, 20, int(Page::kColour)));
}

TEST(NodePainter, flatTextHasAFont) {
    // The page's y runs down, that of texts up.
    const auto text = [](double degrees, const auto&... change) {
        auto* node = new VYR::Text::SingleTextNode;
        VYR::Text::TextStyle style;
        style.FontName = L"DejaVu Sans";
        style.Color = {1, 0.5f, 0, 1};
        style.Weight = 550;
        style.CharSet = 300;
        (change(style), ...);
        node->DefaultTextStyle(style);
        node->TextData(L"Hall");
        const double c = std::cos(degrees * M_PI / 180), s = std::sin(degrees * M_PI / 180);
        Matrix4<double> place;
        // The baseline runs along (c, -s) and the text's upward direction is (-s, -c). At 90
        // degrees these are (0, -1), up the page, and (-1, 0), to the left.
        place.m[0][0] = c;
        place.m[0][1] = -s;
        place.m[1][0] = -s;
        place.m[1][1] = -c;
        place.m[3][0] = place.m[3][1] = 200;
        node->WorldMatrix(place, nullptr);
        return node;
    };
    const Calls level = Page().paint(text(0)), turned = Page().paint(text(90));
    ASSERT_EQ(level.size(), 1u);
    ASSERT_EQ(turned.size(), 1u);
    EXPECT_EQ(level[0].name, "ExtTextOutW");
    EXPECT_EQ(level[0].text, L"Hall");
    EXPECT_THAT(level[0].numbers, ElementsAre(200, 200, 4));
    const windows::DeviceContext::State& state = level[0].state;
    // Red sits in the lowest byte: 1 becomes FF, 0.5 gives 127.5 and is cut to 7F, and blue adds
    // nothing.
    EXPECT_EQ(state.textColor, 0x00007FFFu);
    // 550 comes out as 500. A Windows font description keeps the character set in one byte, which
    // cannot hold 300, so the default set, 1, is expected.
    EXPECT_EQ(state.font.weight, 500);
    EXPECT_EQ(state.font.charSet, 1);
    EXPECT_EQ(state.font.escapement, 0);
    EXPECT_LT(state.font.height, -10);
    EXPECT_EQ(turned[0].state.font.escapement, 900);
    // Escapement counts tenths of a degree and stays from 0 to below 3600: -12.9 becomes 360 -
    // 12.9 = 347.1, thus 3471, while -0.01 must end at 0 and not at 3600.
    for (const auto& [degrees, tenths] : {std::pair(30.0, 300), {21.94, 219}, {-12.9, 3471}, {-0.01, 0}})
        EXPECT_EQ(Page().paint(text(degrees)).at(0).state.font.escapement, tenths);

    for (const auto& call : Page().paint(text(0, [](VYR::Text::TextStyle& style) { style.Oblique = 15; })))
        EXPECT_EQ(call.name, "PolyPolygon") << "no font leans that way";
    Page outlines;
    outlines.parameters.textAsGeometry = true;
    for (const auto& call : outlines.paint(text(0)))
        EXPECT_EQ(call.name, "Polyline");

    Page white;
    white.parameters.whiteSubstitution = true;
    white.parameters.substituteColour = 0x00000005;
    const Calls substituted = white.paint(text(0, [](VYR::Text::TextStyle& s) { s.Color = {1, 1, 1, 1}; }));
    ASSERT_EQ(substituted.size(), 1u);
    EXPECT_EQ(substituted[0].state.textColor, 5u);
}

TEST(NodePainter, picturesTurnByQuartersOrByAnyAngle) {
    const auto picture = [](double3 u, double3 v) {
        // Two rows of three pixels with four bytes each, hence the row length of 12. All are grey,
        // so any one colour byte identifies a pixel.
        const uint8_t pixels[] = {1, 1, 1, 255, 2, 2, 2, 255, 3, 3, 3, 255, 4, 4, 4, 255, 5, 5, 5, 255, 6, 6, 6, 255};
        const AutoPtr<VYR::Objects::ImageAttribute> look = new VYR::Objects::ImageAttribute(
            nullptr, 3, 3, 2, 1, VYR::Devices::kNoFormat, pixels, false, false, false, 12);
        const AutoPtr<VYR::Objects::BoundedPlane<double>> plane =
            new VYR::Objects::BoundedPlane<double>({100, 400, 0}, u, v, {});
        return new ImageNode2<double>(new VYR::Objects::Image<double>(plane.Get(), look.Get()));
    };
    const auto columns = [](const windows::RecordingDeviceContext::Call& call) { // of the stored rows
        std::vector<int> values;
        // Stored rows have three bytes per pixel, padded to a multiple of 4: width 3 takes 12
        // bytes, width 2 takes 8.
        const int width = call.numbers[8], height = call.numbers[9], row = (width * 3 + 3) & ~3;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                values.push_back(call.bits[size_t(y * row + x * 3)]);
        return values;
    };
    const Calls level = Page().paint(picture({300, 0, 0}, {0, -200, 0}));
    ASSERT_EQ(level.size(), 1u);
    EXPECT_THAT(columns(level[0]), ElementsAre(1, 2, 3, 4, 5, 6));
    // The plane starts at (100, 400) and v goes 200 up the page, so the upper left corner is (100,
    // 200).
    EXPECT_THAT(std::vector(level[0].numbers.begin(), level[0].numbers.begin() + 4), ElementsAre(100, 200, 300, 200));
    // Its lower edge runs up the page, its left edge to the left: turned against the clock.
    const Calls turned = Page().paint(picture({0, -300, 0}, {-50, 0, 0}));
    ASSERT_EQ(turned.size(), 1u);
    EXPECT_EQ(turned[0].numbers[8], 2);
    EXPECT_EQ(turned[0].numbers[9], 3);
    EXPECT_GT(Page().paint(picture({100, 3, 0}, {3, -100, 0})).size(), 1u) << "turned a little";
    // Stands on its corner: one band for each row of the page, and one across each border between two.
    const Calls tilted = Page().paint(picture({200, 200, 0}, {200, -200, 0}));
    // The corners fall on (100, 400), (300, 600), (500, 400) and (300, 200). 399 bands have 398
    // borders between them, which makes 796 the index of the last call.
    ASSERT_EQ(tilted.size(), 399u + 398u);
    EXPECT_THAT(columns(tilted[400]), testing::Contains(4).Times(testing::Gt(60)));
    EXPECT_THAT(columns(tilted[796]), testing::Each(6));
}
