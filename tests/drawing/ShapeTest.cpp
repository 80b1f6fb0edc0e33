/*
 * Draws entities into a small frame and checks single pixels of it, and in many tests also the
 * marker that a pick at the same place returns. An entity holds a list of steps, small functions
 * that set traits or draw geometry, and these run when the device draws. Tables of cases go
 * through check(), which adds one entity per case, draws, compares and erases it again. Tests that
 * need blocks, layers, other views or a change between two frames do these steps by hand. What one
 * case leaves in the database would show in the next, so entities are erased between cases, and
 * settings global to the process are put back.
 */
#include "drawing/PickFixture.h"

#include "host/Spanlet.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGiVertexData.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiWorldDraw.h"
#include "render/meshes/SimpleMesh.h"

#include <epoxy/gl.h>
#include <gmock/gmock.h>

#include <array>
#include <limits>
#include <numbers>
#include <set>
#include <utility>

namespace {

using Traits = ZxGiSubEntityTraits;
using Geometry = ZxGiWorldGeometry;
using Step = std::function<void(Traits&, Geometry&)>;

constexpr double pi = std::numbers::pi;
const ZxGeVector3d up = ZxGeVector3d::kZAxis;
// Marker 0 is a real answer, expected for a line drawn without a marker, and -1 is handed to some
// geometry calls. Neither can therefore stand for a miss or for a pick that is left out.
constexpr int64_t kNothing = -99, kNotAsked = -98;

/// What is to be seen, and which marker is to be picked, at a place.
struct Place {
    // Pixels, while the geometry is given in units that are one pixel wide in the view the tests
    // start with. A line at y = 10.5 runs through the middle of row 10, which is why so many
    // coordinates end in a half: on a whole number it would lie between two rows.
    int x, y;
    // Without alpha. 0 means that nothing is drawn there.
    uint32_t color;
    // The marker of the first hit, kNothing where the pick must find nothing, or kNotAsked where
    // only the colour counts.
    int64_t marker;
};

// Adds two ways of reading a picture to the fixture: dashes() for the ends of a dash pattern along
// a row, and check() for a table of colours and markers.
struct Shapes : PickFixture {
    /// Where the dashes of a row begin and end.
    std::vector<int> dashes(int y) const {
        // An entry is the first pixel that differs from its left neighbour in being drawn or
        // empty, so a dash that covers pixels 5 to 22 gives 5 and 23. Colours don't matter, and
        // two colours side by side count as one dash.
        std::vector<int> ends;
        // Starts at 1 to have a left neighbour, so a dash that touches the left border gives an
        // end but no beginning.
        for (int x = 1; x < kSize; ++x)
            if ((pixel(x, y) == 0) != (pixel(x - 1, y) == 0))
                ends.push_back(x);
        return ends;
    }

    struct Case {
        const char* name;
        // Run in this order, after the two steps that check() puts before them. A trait set by one
        // step holds for the steps after it.
        std::vector<Step> steps;
        std::vector<Place> places;
    };

    // The expectations don't stop the test on failure, so the entity is erased even when a place
    // is wrong, and the cases after it are still judged by themselves.
    void check(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            SCOPED_TRACE(c.name);
            auto entity = std::make_unique<Entity>();
            // Red and unfilled is what a case gets unless its steps say otherwise. Polygons and
            // circles are then mere outlines, while the faces of shells and meshes show filled all
            // the same.
            entity->world = {trueColor(kRed), script::fill(kFillNever)};
            entity->world.insert(entity->world.end(), c.steps.begin(), c.steps.end());
            // The database takes the entity over, so the id is what remains to erase it by.
            const ZxDbObjectId id = db.addEntity(std::move(entity), {})->objectId();
            draw();
            for (const Place& place : c.places) {
                EXPECT_EQ(pixel(place.x, place.y), place.color)
                    << std::hex << pixel(place.x, place.y) << std::dec << " at " << place.x << ", " << place.y;
                if (place.marker == kNotAsked)
                    continue;
                // Only the first hit is compared. An empty list becomes kNothing, so that a miss
                // and a wrong marker are reported by the same line.
                const std::vector<Hit> hits = point(place.x, place.y);
                EXPECT_EQ(hits.empty() ? kNothing : hits[0].marker, place.marker)
                    << "picked at " << place.x << ", " << place.y;
            }
            // Without this the pixels and markers of this case would still be there for the next
            // one.
            db.erase(id);
        }
    }
};

// Four corners, counterclockwise from (x0, y0) if x0 < x1 and y0 < y1, without repeating the
// first. Shells that use it rely on this order for the indices 0 to 3.
std::vector<ZxGePoint3d> square(double x0, double y0, double x1, double y1) {
    return {{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}};
}

/// Two squares side by side, each a face, drawn with the data that the function sets.
Step twoFaces(std::function<void(ZxGiEdgeData&, ZxGiFaceData&, ZxGiVertexData&)> describe) {
    // The function is copied into the step and runs while the entity draws, after the test has set
    // it up. Arrays it hands to the setters have to live until then.
    return [=](Traits&, Geometry& geometry) {
        // Two rows of three: 0 to 2 at y = 10 and 3 to 5 at y = 50. The middles of the two faces
        // are at 30, 30 and 70, 30, where the cases look.
        const ZxGePoint3d points[] = {{10, 10, 0}, {50, 10, 0}, {90, 10, 0}, {10, 50, 0}, {50, 50, 0}, {90, 50, 0}};
        // A face is its number of corners followed by their indices. The first is 0, 1, 4, 3 and
        // the second 1, 2, 5, 4, so they share the edge from 1 to 4 and the list has 2 * (1 + 4) =
        // 10 entries.
        const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
        ZxGiEdgeData edgeData;
        ZxGiFaceData faceData;
        ZxGiVertexData vertexData;
        // Data that the function leaves alone is passed to the shell as it was made, empty, and
        // the face then takes its look from the traits.
        describe(edgeData, faceData, vertexData);
        geometry.shell(6, points, 10, faces, &edgeData, &faceData, &vertexData, nullptr, true);
    };
}

} // namespace

// A polyline with a base marker counts on by one for each segment: from 5, the sides of the first
// case are 5, 6 and 7. Lines drawn one after another with the same traits may be merged, yet each
// has to answer with the marker that was set before it.
TEST_P(Shapes, linesAndPoints) {
    check({
        {"segments count on",
         {script::polyline({{10, 10.5, 0}, {50.5, 10.5, 0}, {50.5, 50.5, 0}, {10, 50.5, 0}}, 5)},
         {{30, 10, kRed, 5}, {50, 30, kRed, 6}, {30, 50, kRed, 7}, {30, 30, 0, kNothing}}},
        {"merged lines keep their markers, whichever way they run",
         {script::marker(1), script::line({10, 10.5, 0}, {40, 10.5, 0}), script::marker(2),
          script::line({80, 10.5, 0}, {40, 10.5, 0}), script::marker(3), script::line({10, 10.5, 0}, {10.5, 60, 0}),
          script::marker(4), script::line({60, 60.5, 0}, {90, 60.5, 0})},
         {{20, 10, kRed, 1}, {60, 10, kRed, 2}, {10, 40, kRed, 3}, {75, 60, kRed, 4}}},
        {"any markers",
         {[](Traits&, Geometry& g) {
             const std::vector<ZxGePoint3d> p = {{10, 10.5, 0}, {50, 10.5, 0}, {50.5, 50, 0}, {10, 50.5, 0}};
             // One marker for each segment, in any order and with repeats. Four points make three
             // segments, so the last entry is not used.
             const int64_t markers[] = {8, 8, 3, 0};
             ZxGiPolyline line(4, p.data());
             line.setPerVertexMarkers(markers);
             g.polyline(line);
         }},
         {{30, 10, kRed, 8}, {50, 30, kRed, 8}, {30, 50, kRed, 3}}},
        {"arc in a polyline",
         {[](Traits&, Geometry& g) {
             const ZxGePoint3d p[] = {{10, 20.5, 0}, {30, 20.5, 0}, {50, 40.5, 0}, {70, 20.5, 0}, {90, 20.5, 0}};
             // The flag stands at the middle point of an arc, here 50, 40.5. The arc runs from the
             // point before it to the point after it, a half circle of radius 20 that counts as
             // one segment: the markers are 10 for the first line, 11 for the arc and 12 for the
             // last line.
             const uint8_t arcs[] = {0, 0, 1, 0, 0};
             ZxGiPolyline line(5, p, nullptr, 10);
             line.setPerVertexArcFlags(arcs);
             g.polyline(line);
         }},
         {{20, 20, kRed, 10}, {50, 40, kRed, 11}, {80, 20, kRed, 12}, {50, 20, 0, kNothing}}},
        {"repeated corners keep the markers in step",
         {[](Traits&, Geometry& g) {
             // The first two points are the same. The segment between them has no length but still
             // uses up marker 10, so the visible parts are 11, 12 and 13. Dropping the repeated
             // point without counting it would shift the rest by one.
             const ZxGePoint3d p[] = {{10, 20.5, 0}, {10, 20.5, 0}, {30, 20.5, 0},
                                      {50, 40.5, 0}, {70, 20.5, 0}, {90, 20.5, 0}};
             const uint8_t arcs[] = {0, 0, 0, 1, 0, 0};
             ZxGiPolyline line(6, p, nullptr, 10);
             line.setPerVertexArcFlags(arcs);
             line.setLinetypeGeneration(1);
             g.polyline(line);
         }},
         {{20, 20, kRed, 11}, {50, 40, kRed, 12}, {80, 20, kRed, 13}}},
        {"outline",
         {script::marker(4), script::polygon(square(10.5, 10.5, 50.5, 50.5))},
         {{10, 30, kRed, 4}, {30, 10, kRed, 4}, {50, 30, kRed, 4}, {30, 50, kRed, 4}, {30, 30, 0, kNothing}}},
        {"pairs of points",
         {script::marker(4),
          [](Traits&, Geometry& g) {
              // The points are taken two by two, so nothing joins 40 and 60. The fifth has no
              // partner: a line from the fourth to it would show at 90, 50, which must be empty.
              const ZxGePoint3d p[] = {{10, 10.5, 0}, {40, 10.5, 0}, {60, 10.5, 0}, {90, 10.5, 0}, {90, 90, 0}};
              GetQorInternalServicesInstance()->drawPolylinePoints(&g, 5, p);
          }},
         {{20, 10, kRed, 4}, {50, 10, 0, kNothing}, {80, 10, kRed, 4}, {90, 50, 0, kNothing}}},
        {"points",
         {[](Traits&, Geometry& g) {
              // The same case then draws two lines without length, which must leave a dot that can
              // be seen and picked, just as these points do.
              const ZxGePoint3d p[] = {{10.5, 10.5, 0}, {20.5, 10.5, 0}};
              const int64_t markers[] = {3, 4};
              g.polypoint(2, p, nullptr, markers);
          },
          script::marker(7), script::line({40.5, 10.5, 0}, {40.5, 10.5, 0}), script::marker(8),
          script::line({60.5, 10.5, 0}, {60.5, 10.5, 0})},
         {{10, 10, kRed, 3}, {20, 10, kRed, 4}, {40, 10, kRed, 7}, {60, 10, kRed, 8}, {30, 10, 0, kNothing}}},
    });
}

TEST_P(Shapes, circlesAndArcs) {
    // Starts at the right end of the circle, at 80.5, 50.5, and turns counterclockwise as seen
    // from above. The default half turn goes over the top at 50, 80, and a negative sweep goes
    // through the bottom at 50, 20.
    const auto arc = [](ZxGiArcType type, double sweep = pi) {
        return [=](Traits&, Geometry& g) { g.circularArc({50.5, 50.5, 0}, 30, up, {1, 0, 0}, sweep, type); };
    };
    // Fills discs, sectors and chords. A simple arc stays a line even so, which the arc case
    // checks at 50, 60.
    const auto filled = script::fill(kFillAlways);
    // The tilted circle has a normal with z = 0.5, so from above its height shrinks to 30 * 0.5 =
    // 15: its top is at 65 and row 80 is empty. The chord of a quarter runs from 80.5, 50.5 to
    // 50.5, 80.5, where x + y = 131. The place 55, 55 lies short of it and is empty, and 70, 70
    // lies beyond it and is filled.
    check({
        {"circle",
         {script::marker(2), script::circle({50.5, 50.5, 0}, 30)},
         {{80, 50, kRed, 2}, {50, 80, kRed, 2}, {50, 50, 0, kNothing}}},
        {"disc",
         {script::marker(2), filled, script::circle({50.5, 50.5, 0}, 30)},
         {{75, 50, kRed, 2}, {50, 50, kRed, 2}, {75, 75, 0, kNothing}}},
        {"tilted circle",
         {script::marker(2), script::circle({50.5, 50.5, 0}, 30, ZxGeVector3d(0, std::sqrt(0.75), 0.5))},
         {{80, 50, kRed, 2}, {50, 65, kRed, 2}, {50, 80, 0, kNothing}}},
        {"arc",
         {script::marker(2), filled, arc(kArcSimple)},
         {{80, 52, kRed, 2}, {50, 80, kRed, 2}, {50, 60, 0, kNothing}, {50, 20, 0, kNothing}}},
        {"the other way", {script::marker(2), arc(kArcSimple, -pi)}, {{50, 20, kRed, 2}, {50, 80, 0, kNothing}}},
        {"sector",
         {script::marker(2), filled, arc(kArcSector, pi / 2)},
         {{55, 55, kRed, 2}, {70, 65, kRed, 2}, {45, 55, 0, kNothing}}},
        {"chord", {script::marker(2), filled, arc(kArcChord, pi / 2)}, {{55, 55, 0, kNothing}, {70, 70, kRed, 2}}},
        {"outline of a sector",
         {script::marker(2), arc(kArcSector, pi / 2)},
         {{65, 50, kRed, 2}, {50, 65, kRed, 2}, {60, 60, 0, kNothing}}},
        {"outline of a chord", {script::marker(2), arc(kArcChord, pi / 2)}, {{65, 65, kRed, 2}, {65, 50, 0, kNothing}}},
    });
}

// Sets one kind of data at a time on faces, then some together, to show which wins. Places are in
// the middle of a face, away from the edge that both share.
TEST_P(Shapes, facesWithTheirData) {
    auto* blueLayer = db.addLayer(L"Blue", ZxCmEntityColor(0xC2000000 | kBlue));
    auto* greenLayer = db.addLayer(L"Green", ZxCmEntityColor(0xC2000000 | kGreen));
    // The first face is on the blue layer and the second on the green one. The array is not
    // static, so the step that uses it captures by reference, which holds because the entity is
    // drawn before this test returns.
    const ZxDbObjectId layers[] = {blueLayer->objectId(), greenLayer->objectId()};
    // These name no colour of their own. Next to colour indices the indices must decide, and next
    // to layer ids the layer of each face. Like the arrays below, this one is static so that the
    // lambdas can use it without a capture.
    static const ZxCmEntityColor byLayer[] = {ZxCmEntityColor(0xC0000000), ZxCmEntityColor(0xC0000000)};
    static const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC2000000 | kGreen), ZxCmEntityColor(0xC2000000 | kBlue)};
    // Index 3 shows as green and 5 as blue, the same pair as the true colours, so the cases can
    // expect the same pixels.
    static const int16_t indices[] = {3, 5};
    static const int64_t markers[] = {11, 12};
    // One entry for each face, where 0 hides it. A hidden face must neither show nor be picked.
    static const uint8_t visible[] = {0, 1}, noneVisible[] = {0, 0};
    // Six times the same, since the faces share two corners. With different colours the middle of
    // a face would depend on how they are blended.
    static const ZxCmEntityColor vertexColors[] = {colors[0], colors[0], colors[0], colors[0], colors[0], colors[0]};
    // A negative count in the list of a shell is a hole in the face before it. In the first case
    // 4, 0, 1, 2, 3 is the outer square from 10 to 90, and -4, 4, 5, 6, 7 cuts the one from 30 to
    // 70 out of it, so the middle is empty for the pick as well.
    check({
        {"hole",
         {script::marker(6),
          script::shell(
              {{10, 10, 0}, {90, 10, 0}, {90, 90, 0}, {10, 90, 0}, {30, 30, 0}, {70, 30, 0}, {70, 70, 0}, {30, 70, 0}},
              {4, 0, 1, 2, 3, -4, 4, 5, 6, 7})},
         {{20, 20, kRed, 6}, {80, 50, kRed, 6}, {50, 50, 0, kNothing}}},
        {"a hole too many",
         {[](Traits&, Geometry& g) {
             const ZxGePoint3d points[] = {{10, 10, 0}, {90, 10, 0}, {90, 90, 0}, {10, 90, 0}};
             // Begins with a hole that has no face to belong to. It must be skipped, and the
             // square after it drawn.
             const int32_t faces[] = {-3, 0, 1, 2, 4, 0, 1, 2, 3};
             // One marker for the one real face. If the hole before it counted as a face, the
             // square would look for its marker behind the end of this vector.
             const std::vector<int64_t> marker = {11};
             ZxGiFaceData data;
             data.setSelectionMarkers(marker.data());
             g.shell(4, points, 9, faces, nullptr, &data, nullptr, nullptr, true);
         }},
         {{50, 50, kRed, 11}}},
        {"concave",
         {script::marker(6), script::fill(kFillAlways),
          script::polygon({{10, 10, 0}, {90, 10, 0}, {90, 90, 0}, {50, 30, 0}, {10, 90, 0}})},
         {{50, 20, kRed, 6}, {14, 70, kRed, 6}, {50, 60, 0, kNothing}}},
        {"colours of faces",
         {script::marker(6), twoFaces([](auto&, auto& f, auto&) { f.setTrueColors(colors); })},
         {{30, 30, kGreen, 6}, {70, 30, kBlue, 6}}},
        {"indices of faces",
         {script::marker(6), twoFaces([](auto&, auto& f, auto&) { f.setColors(indices); })},
         {{30, 30, kGreen, 6}, {70, 30, kBlue, 6}}},
        {"both colours and indices of faces",
         {script::marker(6), twoFaces([](auto&, auto& f, auto&) {
              f.setColors(indices);
              // Comes after the indices but must not override them, as these colours refer to the
              // layer.
              f.setTrueColors(byLayer);
          })},
         {{30, 30, kGreen, 6}, {70, 30, kBlue, 6}}},
        {"markers of faces",
         {twoFaces([](auto&, auto& f, auto&) { f.setSelectionMarkers(markers); })},
         {{30, 30, kRed, 11}, {70, 30, kRed, 12}}},
        {"hidden face",
         {script::marker(6), twoFaces([](auto&, auto& f, auto&) { f.setVisibility(visible); })},
         {{30, 30, 0, kNothing}, {70, 30, kRed, 6}}},
        {"nothing but hidden faces",
         {script::marker(6), twoFaces([](auto&, auto& f, auto&) { f.setVisibility(noneVisible); })},
         {{30, 30, 0, kNothing}, {70, 30, 0, kNothing}}},
        {"closed by its first corner",
         {script::marker(6), script::fill(kFillAlways),
          script::polygon({{10, 10, 0}, {90, 10, 0}, {90, 90, 0}, {10, 90, 0}, {10, 10, 0}})},
         {{20, 20, kRed, 6}, {80, 80, kRed, 6}, {20, 80, kRed, 6}}},
        {"colours of vertices",
         {script::marker(6), twoFaces([](auto&, auto&, auto& v) { v.setTrueColors(vertexColors); })},
         {{30, 30, kGreen, 6}, {70, 30, kGreen, 6}}},
        {"by the layers of faces, and of the entity behind them",
         {script::marker(6), script::layer(greenLayer->objectId()), twoFaces([&](auto&, auto& f, auto&) {
              // The first face asks for blue while the entity itself is on the green layer. The
              // line drawn after the faces must be green again: the layers of faces hold for the
              // faces alone.
              f.setLayerIds(layers);
              f.setTrueColors(byLayer);
          }),
          script::color(256), script::line({10, 70.5, 0}, {90, 70.5, 0})},
         {{30, 30, kBlue, 6}, {70, 30, kGreen, 6}, {50, 70, kGreen, 6}}},
        {"faces of both windings",
         {script::marker(6), script::shell(square(10, 10, 90, 90), {3, 0, 1, 2, 3, 0, 3, 2})},
         {{80, 20, kRed, 6}, {20, 80, kRed, 6}}},
        {"mesh",
         {[](Traits&, Geometry& g) {
             // Two rows of three points, row by row. They make two cells side by side, and the
             // face data has one entry for each cell.
             const ZxGePoint3d points[] = {{10, 10, 0}, {50, 10, 0}, {90, 10, 0},
                                           {10, 50, 0}, {50, 50, 0}, {90, 50, 0}};
             ZxGiFaceData faces;
             faces.setSelectionMarkers(markers);
             faces.setTrueColors(colors);
             g.mesh(2, 3, points, nullptr, &faces, nullptr, true);
         }},
         {{30, 30, kGreen, 11}, {70, 30, kBlue, 12}}},
        {"hidden cells of a mesh",
         {script::line({10, 30.5, 0}, {50, 30.5, 0}),
          [](Traits&, Geometry& g) {
              // At z = 1, above the line at z = 0. Where the first cell is hidden the line must
              // show through at 30, 30 and be picked with marker 0, as no marker was set for it.
              const ZxGePoint3d points[] = {{10, 10, 1}, {50, 10, 1}, {90, 10, 1},
                                            {10, 50, 1}, {50, 50, 1}, {90, 50, 1}};
              ZxGiFaceData faces;
              faces.setSelectionMarkers(markers);
              faces.setVisibility(visible);
              g.mesh(2, 3, points, nullptr, &faces, nullptr, true);
              // The second mesh has no visible cell at all and lies in the same place. It must add
              // nothing and leave the first one as it is.
              faces.setVisibility(noneVisible);
              g.mesh(2, 3, points, nullptr, &faces, nullptr, true);
          }},
         {{30, 20, 0, kNothing}, {30, 30, kRed, 0}, {70, 30, kRed, 12}}},
        {"merged shells with and without colours",
         {script::marker(1), script::shell(square(10, 60, 30, 80), {4, 0, 1, 2, 3}), script::marker(6),
          twoFaces([](auto&, auto& f, auto&) { f.setTrueColors(colors); }), script::marker(2),
          script::shell(square(60, 60, 80, 80), {4, 0, 1, 2, 3})},
         {{20, 70, kRed, 1}, {30, 30, kGreen, 6}, {70, 30, kBlue, 6}, {70, 70, kRed, 2}}},
    });
}

TEST_P(Shapes, transformsNest) {
    ZxGeMatrix3d rotation;
    // A quarter turn to the left: the x axis goes to y, and y to minus x. The point 20, 0 becomes
    // 0, 20.
    rotation.setCoordSystem({0, 0, 0}, {0, 1, 0}, {-1, 0, 0}, up);
    ScriptedEntity<> part;
    // Drawn by another entity below. If its open transform outlived it, the line with marker 5
    // would move up from row 10 to row 20.
    part.world = {trueColor(kRed), script::marker(3), script::line({0, 0, 0}, {20, 0, 0}),
                  script::pushTransform(ZxGeMatrix3d::translation({0, 10, 0}))}; // left open
    const auto line = script::line({0, 0, 0}, {20, 0, 0});
    // The transform pushed last is applied first. In the first case the end 20, 0 turns to 0, 20
    // and then moves to 50.5, 70.5, so the line passes 50, 60. That case pops three times after
    // two pushes: the third finds nothing to pop, and the line at row 20 must come out
    // untransformed. In the last case x becomes 50 - x, which reverses the winding of the face but
    // must not hide it.
    check({
        {"turned and moved",
         {script::marker(1), script::pushTransform(ZxGeMatrix3d::translation({50.5, 50.5, 0})),
          script::pushTransform(rotation), line, script::popTransform(), script::marker(2), line,
          script::popTransform(), script::popTransform(), script::marker(4), script::line({0, 20.5, 0}, {20, 20.5, 0})},
         {{50, 60, kRed, 1}, {60, 50, kRed, 2}, {10, 20, kRed, 4}}},
        {"nested entity that leaves one open",
         {script::marker(1), script::pushTransform(ZxGeMatrix3d::translation({10, 10.5, 0})), script::draw(&part),
          script::marker(5), script::line({40, 0, 0}, {60, 0, 0}), script::popTransform()},
         {{20, 10, kRed, 3}, {60, 10, kRed, 5}, {60, 20, 0, kNothing}}},
        {"mirrored face",
         {script::marker(1), script::pushTransform(ZxGeMatrix3d::translation({50, 0, 0})),
          script::pushTransform(ZxGeMatrix3d::scaling(-1, 1, 1)),
          script::shell(square(10, 10, 40, 50), {4, 0, 1, 2, 3}), script::popTransform(), script::popTransform()},
         {{20, 30, kRed, 1}, {70, 30, 0, kNothing}}},
    });
}

TEST_P(Shapes, traits) {
    // Without this, weights have no effect and the wide line would be as thin as the others.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    auto* layer = db.addLayer(L"Green", ZxCmEntityColor(0xC2000000 | kGreen));
    // 10 units drawn, then 10 left out. Used with scale 2 this becomes 20 and 20.
    const ZxDbObjectId dashes = db.addLinetype(L"DASHED", {10, -10})->objectId();
    const auto line = script::line({10, 10.5, 0}, {90, 10.5, 0});
    const auto lineAt = [](double y) { return script::line({10, y + 0.5, 0}, {90, y + 0.5, 0}); };
    // Half opaque. Red over the empty background then shows as 0x800000, and the face can still be
    // picked.
    const auto half = [](Traits& t, Geometry&) { t.setTransparency(ZxCmTransparency(0x02000080)); };
    // The dashed line begins at x = 10, so it is drawn to 20, empty to 30 and drawn to 40. At 25
    // nothing shows, yet the pick finds marker 1, since a line is picked in its gaps too. With
    // scale 2 the first dash reaches 30, so 25 is red and 40 lies in the gap. Geometry meant only
    // for picking behaves in the same way: no colour, but a marker.
    check({
        {"colours change between merged lines",
         {script::marker(1), script::color(3), line, script::color(5), lineAt(20), script::color(3), lineAt(30)},
         {{50, 10, kGreen, 1}, {50, 20, kBlue, 1}, {50, 30, kGreen, 1}}},
        {"by layer",
         {script::marker(1), script::layer(layer->objectId()), script::color(256), line},
         {{50, 10, kGreen, 1}}},
        {"index 0 is by block",
         {script::marker(1), [](Traits& t, Geometry&) { t.setTrueColor(ZxCmEntityColor(0xC3000000)); }, line},
         {{50, 10, 0xFFFFFF, 1}}},
        {"dashes",
         {script::marker(1), script::linetype(dashes, 1), line, script::linetype(dashes, 2), lineAt(30)},
         {{15, 10, kRed, 1}, {25, 10, 0, 1}, {35, 10, kRed, 1}, {25, 30, kRed, 1}, {40, 30, 0, kNotAsked}}},
        {"segments of dashed lines",
         {script::linetype(dashes),
          script::polyline({{10, 10.5, 0}, {50.5, 10.5, 0}, {50.5, 50.5, 0}, {10, 50.5, 0}}, 5)},
         {{15, 10, kRed, 5}, {50, 15, kRed, 6}, {50, 35, kRed, 6}, {45, 50, kRed, 7}}},
        {"only to be picked",
         {script::marker(1), [](Traits& t, Geometry&) { t.setSelectionGeom(true); }, line,
          script::shell(square(10, 40, 90, 80), {4, 0, 1, 2, 3}),
          [](Traits& t, Geometry&) { t.setSelectionGeom(false); }, lineAt(20)},
         {{50, 10, 0, 1}, {50, 60, 0, 1}, {50, 20, kRed, 1}}},
        {"wide",
         {script::marker(1), [](Traits& t, Geometry&) { t.setLineWeight(211); }, line,
          [](Traits& t, Geometry&) { t.setLineWeight(0); }, lineAt(40)},
         {{50, 12, kRed, kNotAsked}, {50, 10, kRed, 1}, {50, 40, kRed, 1}, {50, 43, 0, kNothing}}},
        {"thickness",
         {script::marker(1), [](Traits& t, Geometry&) { t.setThickness(20); },
          [](Traits&, Geometry& g) {
              // With the normal along y and a thickness of 20 the line becomes a band from y = 10
              // to y = 30, which covers row 20 but not row 35.
              const ZxGePoint3d p[] = {{10, 10, 0}, {90, 10, 0}};
              const ZxGeVector3d y(0, 1, 0);
              // The marker -1 gives way to the one set through the traits, so the pick returns 1.
              g.polylineWithNormal(2, p, &y, -1);
          }},
         {{50, 20, kRed, 1}, {50, 35, 0, kNothing}}},
        {"thickness of curves",
         {script::marker(1), [](Traits& t, Geometry&) { t.setThickness(20); },
          [](Traits&, Geometry& g) {
              const ZxGeVector3d y(0, 1, 0);
              // Its normal lies in the plane of the view, so the circle is seen from the edge, as
              // a line from x = 30 to 70. The thickness makes it a band from y = 70 to 90.
              g.circle({50, 70, 0}, 20, y);
              // The arc through these points has its centre at 50, 20 and radius 30. At x = 32 it
              // is at y = 20 + 24 = 44, and with the thickness the band there reaches from 44 to
              // 64: row 55 is red and row 38, below the arc, is empty.
              const ZxGePoint3d p[] = {{20, 20, 0}, {50, 50, 0}, {80, 20, 0}, {90, 20, 0}};
              const uint8_t arcs[] = {0, 1, 0, 0};
              ZxGiPolyline line(4, p, &y, -1);
              line.setPerVertexArcFlags(arcs);
              g.polyline(line);
          }},
         {{35, 80, kRed, 1}, {32, 55, kRed, 1}, {32, 38, 0, kNothing}}},
        {"transparent",
         {script::marker(1), half, script::shell(square(10, 10, 90, 90), {4, 0, 1, 2, 3})},
         {{50, 50, 0x800000, 1}}},
    });
}

// A step with input that can't be drawn stands between a marker and a good line. The line must
// come out in its place with its marker, and the bad step must leave no pixel where its shape
// would have been.
TEST_P(Shapes, badInputLeavesTheRestAlone) {
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    // Covers 50, 70, so a face of it that is drawn in spite of a bad list shows at the place that
    // must stay empty.
    const auto points = square(10, 40, 90, 90);
    // The line is good and the matrix is not. The push must count even then, or the pop would take
    // away something else.
    const auto within = [](ZxGeMatrix3d matrix) {
        return [=](Traits&, Geometry& g) {
            g.pushModelTransform(matrix);
            const ZxGePoint3d line[] = {{0, 0, 0}, {20, 0, 0}};
            g.polylineWithNormal(2, line, nullptr, -1);
            g.popModelTransform();
        };
    };
    // Has no positive counterpart in 32 bits, so the size of a hole can't be found by simply
    // changing the sign.
    constexpr int32_t least = std::numeric_limits<int32_t>::min();
    const std::vector<std::pair<const char*, Step>> bad = {
        {"pop", script::popTransform()},
        {"no points", script::polyline({})},
        {"one point", script::polyline({{50, 70, 0}})},
        {"undefined end", script::line({0, 0, 0}, {nan, 0, 0})},
        {"undefined corner", script::polygon({{nan, 0, 0}, {1, 0, 0}, {1, 1, 0}})},
        {"corners too far out",
         script::polygon({{1e300, 0, 0}, {0, 1e300, 1}, {1, 1, 0}, {-1e300, 5, 7}, {3, 9, 1e300}})},
        {"undefined radius", script::circle({50, 50, 0}, nan)},
        {"undefined centre", script::circle({nan, 50, 0}, 3)},
        {"no normal", script::circle({50, 50, 0}, 3, {0, 0, 0})},
        {"face beyond the list", script::shell(points, {5, 0, 1, 2, 3})},
        {"huge face", script::shell(points, {1 << 30, 0, 1})},
        {"huge hole", script::shell(points, {least, 0, 1, 2})},
        {"no such point", script::shell(points, {4, 0, 1, 2, 9})},
        {"hole without a face", script::shell(points, {-4, 0, 1, 2, 3})},
        {"face of two points", script::shell(points, {2, 0, 1})},
        {"mesh of one row", script::mesh(1, 2, points)},
        {"flat transform", within(ZxGeMatrix3d::scaling(0, 0, 0))},
        {"undefined transform", within(ZxGeMatrix3d::translation({nan, 0, 0}))},
    };
    std::vector<Case> cases;
    // The good line is the same in each case, so a failure can only come from the step before it.
    for (const auto& [name, step] : bad)
        cases.push_back({name,
                         {script::marker(1), step, script::line({10, 10.5, 0}, {90, 10.5, 0})},
                         {{50, 10, kRed, 1}, {50, 70, 0, kNothing}}});
    check(cases);
}

// The world drawing says that it is not complete, so the entity is asked again for the view, where
// other coordinate systems are at hand. Four of the five ways are given numbers that put the line
// in the same place, row 20 from 10 to 40, and the fifth fills a square from there.
TEST_P(Shapes, whatEachViewDraws) {
    using ViewStep = std::function<void(Traits&, ZxGiViewportGeometry&)>;
    // Serves both as model and as device coordinates, since a unit is a pixel and the origins
    // agree in the view the test starts with.
    const ZxGePoint3d line[] = {{10, 20.5, 0}, {40, 20.5, 0}};
    const std::vector<ZxGePoint3d> corners = square(10, 20, 40, 50);
    const struct {
        const char* name;
        ViewStep step;
        Place seen, empty;
    } cases[] = {
        {"model",
         [&](Traits&, auto& g) { g.polylineWithNormal(2, line, nullptr, -1); },
         {20, 20, kRed, 4},
         {60, 20, 0, kNothing}},
        {"eye",
         [&](Traits&, auto& g) {
             // The origin of eye space is in the middle of the view, at 50, 50, so -40 becomes 10,
             // -10 becomes 40 and -29.5 becomes 20.5.
             const ZxGePoint3d eye[] = {{-40, -29.5, 0}, {-10, -29.5, 0}};
             g.polylineEye(2, eye);
         },
         {20, 20, kRed, 4},
         {60, 20, 0, kNothing}},
        {"device", [&](Traits&, auto& g) { g.polylineDc(2, line); }, {20, 20, kRed, 4}, {60, 20, 0, kNothing}},
        {"device face",
         [&](Traits& t, auto& g) {
             t.setFillType(kFillAlways);
             g.polygonDc(4, corners.data());
         },
         {20, 30, kRed, 4},
         {60, 20, 0, kNothing}},
        {"pixels",
         [&](Traits&, auto& g) {
             g.pushPositionTransform(0, {30, 20.5, 0});
             // The line from -1 to 1 becomes 10 times as long and is put at 30, 20.5, so it
             // reaches from 20 to 40. The place 25 is on it and 45 is past its end.
             g.pushScaleTransform(2, {10, 10, 1});
             const ZxGePoint3d unit[] = {{-1, 0, 0}, {1, 0, 0}};
             g.polylineWithNormal(2, unit, nullptr, -1);
             // Position and scale are taken back like model transforms, one pop for each push.
             g.popModelTransform();
             g.popModelTransform();
         },
         {25, 20, kRed, 4},
         {45, 20, 0, kNothing}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto entity = std::make_unique<Entity>();
        // Otherwise the steps for the view would not be run at all.
        entity->worldComplete = false;
        entity->viewport = {trueColor(kRed), script::marker(4), c.step};
        const ZxDbObjectId id = db.addEntity(std::move(entity), {})->objectId();
        draw();
        for (const Place& place : {c.seen, c.empty}) {
            EXPECT_EQ(pixel(place.x, place.y), place.color) << place.x << ", " << place.y;
            const std::vector<Hit> hits = point(place.x, place.y);
            EXPECT_EQ(hits.empty() ? kNothing : hits[0].marker, place.marker) << "picked at " << place.x;
        }
        db.erase(id);
    }
}

// Geometry given in world or eye coordinates stays where those say, whatever transforms are in
// force, while the transforms themselves must be reported rightly to an entity inside a block.
TEST_P(Shapes, entitiesKnowWhereTheyAre) {
    const ZxGeMatrix3d own = ZxGeMatrix3d::translation({0, 20, 0});
    auto made = std::make_unique<Entity>();
    made->worldComplete = false;
    // Filled in while the entity draws, so they hold something only after a draw() in which it
    // took part.
    ZxGeMatrix3d inside, behind;
    const auto inWorld = [&](Traits&, auto& g) {
        // With the insert at 30, 5 and this transform of 0, 20 on top, the model origin lies at
        // 30, 25. After the pop it must be back at 30, 5.
        g.pushModelTransform(own);
        g.getModelToWorldTransform(inside);
        const ZxGePoint3d line[] = {{10, 70.5, 0}, {40, 70.5, 0}};
        // In world coordinates, so neither the insert nor the pushed transform moves it from row
        // 70.
        g.worldLine(line);
        g.popModelTransform();
        g.getModelToWorldTransform(behind);
    };
    const auto inEye = [&](Traits&, auto& g) {
        g.pushModelTransform(own);
        // 50 - 19.5 = 30.5, hence row 30, again without regard to the pushed transform.
        const ZxGePoint3d line[] = {{-40, -19.5, 0}, {-10, -19.5, 0}};
        g.polylineEye(2, line);
        g.popModelTransform();
    };
    made->world = {trueColor(kRed), script::marker(3), inWorld};
    made->viewport = {trueColor(kGreen), script::marker(4), inEye};
    auto* block = db.addBlock(L"Block");
    auto* layer = db.addLayer(L"Layer");
    // The part inside the block is on this layer, not the insert. With the layer off it must not
    // show through the insert either.
    layer->setOff(true);
    Entity* part = db.addEntity(std::move(made), layer->objectId(), block->objectId());
    add({}, script::pushTransform(ZxGeMatrix3d::translation({30, 5, 0})), script::draw(block));
    draw();
    EXPECT_EQ(pixel(20, 30), kBackground);
    layer->setOff(false);
    // The second round follows changed(), so the part is drawn anew and has to find the same
    // transforms as at first.
    for (int i = 0; i < 2; ++i) {
        draw();
        EXPECT_EQ(pixel(20, 70), kRed);
        EXPECT_EQ(pixel(20, 30), kGreen);
        EXPECT_TRUE((inside * ZxGePoint3d()).isEqualTo({30, 25, 0}));
        EXPECT_TRUE((behind * ZxGePoint3d()).isEqualTo({30, 5, 0}));
        part->changed();
    }
    // Wherever it is inserted, and whatever the view shows.
    add({}, script::pushTransform(ZxGeMatrix3d::translation({90, 5, 0})), script::draw(block));
    // Looks at a point 10 lower than before, so what is fixed in the world moves up by 10, from
    // row 70 to row 80. What is given in eye coordinates stays in row 30. The second insert, 60
    // further to the right, must not put either of them at x = 80.
    view->setView({50, 40, 100}, {50, 40, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    draw();
    EXPECT_EQ(pixel(20, 80), kRed);
    EXPECT_EQ(pixel(80, 80), kBackground);
    EXPECT_EQ(pixel(20, 30), kGreen);
    EXPECT_EQ(pixel(80, 30), kBackground);
}

// Colour 0 takes the colour of the insert and 256 that of the layer, also through two levels of
// blocks. What a block sets while it draws must end with it.
TEST_P(Shapes, blocksPassOnTheirTraits) {
    auto* layer = db.addLayer(L"Green", ZxCmEntityColor(0xC2000000 | kGreen));
    const ZxDbObjectId dashes = db.addLinetype(L"DASHED", {10, -10})->objectId();
    const auto line = [](double y) { return script::line({10, y + 0.5, 0}, {90, y + 0.5, 0}); };
    const auto addTo = [&](ZxDbBlockTableRecord* block, std::vector<Step> steps) {
        auto entity = std::make_unique<Entity>();
        entity->world = std::move(steps);
        db.addEntity(std::move(entity), {}, block->objectId());
    };
    auto* part = db.addBlock(L"Part");
    // Three lines, three sources of colour: row 10 from the insert, row 20 green from the layer,
    // row 30 blue by its own index.
    addTo(part, {script::marker(3), script::color(0), line(10), script::layer(layer->objectId()), script::color(256),
                 line(20), script::color(5), line(30)});
    auto* row = db.addBlock(L"Row"); // of the part, twice
    // Sets colour 0 so that the part inherits what this block was given itself, the red of the
    // entity. The second part is 30 higher, which gives rows 40, 50 and 60.
    addTo(row, {script::color(0), script::draw(part), script::pushTransform(ZxGeMatrix3d::translation({0, 30, 0})),
                script::draw(part), script::popTransform()});
    // After the nested blocks, row 80 must be red with marker 2, not blue with the 3 that the part
    // set last. In the second case the pattern starts again with each new line: the one from 40 is
    // drawn at 45 and empty at 55. Within a polyline it runs on through the corner, so from 10 on
    // the gap lies from 40 to 50, with 45 empty and 55 drawn.
    check(
        {{"nested",
          {script::marker(1), script::draw(row), script::marker(2), line(80)},
          {{50, 10, kRed, 3},
           {50, 20, kGreen, 3},
           {50, 30, kBlue, 3},
           {50, 40, kRed, 3},
           {50, 50, kGreen, 3},
           {50, 80, kRed, 2}}},
         {"dashes of lines that meet begin anew",
          {script::linetype(dashes), script::line({10, 10.5, 0}, {40, 10.5, 0}),
           script::line({40, 10.5, 0}, {70, 10.5, 0}), script::polyline({{10, 20.5, 0}, {40, 20.5, 0}, {70, 20.5, 0}}),
           script::polyline({{70, 20.5, 0}, {75, 20.5, 0}, {85, 20.5, 0}})},
          {{35, 10, kRed, kNotAsked},
           {45, 10, kRed, kNotAsked},
           {55, 10, 0, kNotAsked},
           {45, 20, 0, kNotAsked},
           {55, 20, kRed, kNotAsked},
           {73, 20, kRed, kNotAsked},
           {83, 20, 0, kNotAsked}}},
         {"dashes of curves",
          {script::marker(1), script::linetype(dashes), script::circle({50.5, 50.5, 0}, 40)},
          {{90, 53, kRed, kNotAsked}, {89, 65, 0, kNotAsked}, {50, 50, 0, kNothing}}}});
}

// A band narrower than a pixel could fall between the pixel centres and vanish in places. It has
// to fill one row in each column, wherever it lies within the pixel.
TEST_P(Shapes, widePolylinesNeverGetTooNarrowToSee) {
    // Counts the red pixels of a column, which is how thick the band looks there.
    const auto rows = [&](int x) {
        int seen = 0;
        for (int y = 0; y < kSize; ++y)
            seen += pixel(x, y) == kRed;
        return seen;
    };
    auto* layer = db.addLayer(L"Roads", ZxCmEntityColor(0xC2000000 | kRed));
    for (const double width : {0.001, 0.3, 3.0})
        for (const double y : {10.0, 10.02, 10.7}) {
            SCOPED_TRACE(testing::Message() << width << " wide at " << y);
            auto road = std::make_unique<ZxDbPolyline>();
            // Level from 5 to 50, then rising by 30 over the last 45. The widths belong to the
            // segment that begins at a vertex, so the last vertex needs none.
            road->vertices = {{{5, y}, 0, width, width}, {{50, y}, 0, width, width}, {{95, y + 30}, 0}};
            const ZxDbObjectId id = db.addEntity(std::move(road), layer->objectId())->objectId();
            draw();
            // A width of 3 fills three rows at each of the heights tried, and the two smaller
            // widths are raised to one.
            const int level = width > 1 ? 3 : 1;
            for (int x = 10; x < 90; ++x) {
                EXPECT_GE(rows(x), level) << x;
                // Up to 45 the count must be exact. From there on the corner and the slope may add
                // one row.
                EXPECT_LE(rows(x), x < 45 ? level : level + 1) << x;
            }
            // At x = 80 the slope has risen by 30 * 30 / 45 = 20. Segments of a polyline entity
            // count from 1, so these are 1 and 2.
            const std::vector<Hit> first = point(30, 10), second = point(80, int(y) + 20);
            EXPECT_EQ(first.empty() ? kNothing : first[0].marker, 1);
            EXPECT_EQ(second.empty() ? kNothing : second[0].marker, 2);

            // From the front the band is seen from its edge.
            view->setView({50, -100, 0}, {50, 0, 0}, up, kSize, kSize, ZxGsView::kParallel);
            draw();
            for (int x = 10; x < 90; ++x)
                EXPECT_EQ(rows(x), 1) << x << " from the front";
            // Back to the view from above, in which the next round counts its rows.
            lookAt({0, 0, 0});
            db.erase(id);
        }
}

TEST_P(Shapes, wideArcsMeetLinesAlikeAtEveryZoom) {
    // The line goes back at 33 degrees to where the arc arrives: little less, and the corner would have no tip.
    auto bend = std::make_unique<ZxDbPolyline>();
    const double back = 147 * pi / 180;
    // The bulge is the tangent of a quarter of the angle, so tan(pi / 8) is a quarter circle. It
    // turns about 50, 80 and reaches 50, 50 heading straight to the right. The line leaves at 147
    // degrees, which is 33 away from going straight back, so both bands, 10 wide, meet in a long
    // tip on the far side.
    bend->vertices = {{{20, 80}, std::tan(pi / 8), 10, 10},
                      {{50, 50}, 0, 10, 10},
                      {{50 + 40 * std::cos(back), 50 + 40 * std::sin(back)}, 0}};
    db.addEntity(std::move(bend), ZxDbObjectId());
    for (const double zoom : {0.25, 0.5, 1.0, 4.0}) {
        // The place 57.5, 47.8 is about 7.8 away from the corner. Half the width is 5, so only the
        // tip covers it, not the ends of the bands. The middle of the view lies on the border
        // between pixels, so the view is moved by half a pixel, which is 2 units at zoom 0.25 and
        // 0.125 at zoom 4, to get the place into the centre of pixel 50, 50.
        const ZxGePoint3d tip(57.5 - 0.5 / zoom, 47.8 - 0.5 / zoom, 0); // in the middle of a pixel
        view->setView(tip + up * 100, tip, {0, 1, 0}, kSize / zoom, kSize / zoom, ZxGsView::kParallel);
        draw();
        EXPECT_NE(pixel(50, 50), kBackground) << zoom;
    }
}

/// Entities don't draw again for a small zoom. Those that do, edited ones for instance, fit the others.
TEST_P(Shapes, curvesOfPolylinesStayTheSameThroughSmallZooms) {
    const ZxDbObjectId layer = db.addLayer(L"White", ZxCmEntityColor(0xC2FFFFFF))->objectId();
    for (const double width : {0.0, 4.0})
        for (const ZxDbObjectId linetype : {db.continuousLinetype(), db.addLinetype(L"D", {9, -3})->objectId()}) {
            auto arcs = std::make_unique<ZxDbPolyline>();
            arcs->setLinetypeId(linetype);
            // The vertices lie left and right of the middle in turn, further out each time: 30,
            // 73, 21, 81 and so on to 7. With a bulge of 1 each segment is a half circle, so the
            // whole is a spiral with curves of many sizes.
            for (const double radius : {20, 23, 29, 31, 37, 41, 43})
                arcs->vertices.push_back({{50 + (arcs->vertices.size() % 2 ? radius : -radius), 50}, 1, width, width});
            const ZxDbObjectId id = db.addEntity(std::move(arcs), layer)->objectId();
            // The round before ended with a zoom of 1.3. The first frame has to be drawn without
            // zoom, as the curves made for it are those that the small zooms keep.
            lookAt({0, 0, 0});
            draw();
            for (const double zoom : {0.99, 1.01, 0.8, 1.3}) {
                const ZxGePoint3d middle(50, 50, 0);
                view->setView(middle + up * 100, middle, {0, 1, 0}, kSize / zoom, kSize / zoom, ZxGsView::kParallel);
                draw();
                // The frame made with the curves that were there already. After invalidate() they
                // are made again at this zoom, and not one pixel may differ, or an edited entity
                // would no longer fit its neighbours.
                const std::vector<uint32_t> kept = frame();
                view->invalidate();
                draw();
                EXPECT_TRUE(kept == frame()) << width << " wide, zoom " << zoom;
            }
            db.erase(id);
        }
}

// Dashes with shapes in them have to appear by each road a linetype can take to a line: set by the
// entity, by its layer, by an edit of the linetype, or by the insert of a block.
TEST_P(Shapes, linetypesWithShapesShow) {
    auto* fence = db.addLinetype(L"FENCE", {10, -10});
    auto* dots = db.addLinetype(L"DOTS", {10, -10});
    fence->addDash(10, db.modelSpace()); // any style
    fence->addDash(-10);
    auto* layer = db.addLayer(L"Fences", ZxCmEntityColor(0xC2000000 | kGreen));
    // Set directly on the layer, before anything has been drawn with it.
    layer->values.linetype = fence->objectId();
    const auto line = [](double y) { return script::line({10, y + 0.5, 0}, {90, y + 0.5, 0}); };
    // The linetype is for lines: a hatch has its own dashes.
    const auto hatch = [](Traits& traits, Geometry& geometry) {
        ZxGiHatchPattern pattern;
        ZxArray<ZxGiHatchPatternDefinition> families;
        families.append(ZxGiHatchPatternDefinition(0, 0, 0.5, 0, 10));
        pattern.setPatternLines(families);
        traits.setFill(&pattern);
        script::boundary({{10, 65}, {90, 65}, {90, 75}, {10, 75}})(traits, geometry);
        // The pattern is a local variable, so the fill is taken back before it goes out of scope.
        traits.setFill(nullptr);
    };
    const auto seen = [&](int y) {
        int n = 0;
        for (int x = 0; x < kSize; ++x)
            n += pixel(x, y) != 0;
        return n;
    };
    // The lines are 80 long with dashes and gaps of equal length, so about 40 pixels are drawn.
    // The limits of 30 and 60 leave room for the shapes but rule out an empty row as well as a
    // solid one. The second frame must pass like the first.
    const auto expectDashes = [&](const char* what, std::initializer_list<int> rows) {
        SCOPED_TRACE(what);
        for (int frame = 0; frame < 2; ++frame) {
            draw();
            for (int y : rows) {
                EXPECT_GT(seen(y), 30) << y << " frame " << frame;
                EXPECT_LT(seen(y), 60) << y << " frame " << frame;
            }
        }
    };
    check({{"markers of segments",
            {script::linetype(fence->objectId()),
             script::polyline({{10, 10.5, 0}, {50.5, 10.5, 0}, {50.5, 35, 0}, {10, 35.5, 0}}, 5)},
            {{15, 10, kRed, 5}, {50, 33, kRed, 6}, {30, 35, kRed, 7}}}});
    auto* own = add({}, script::linetype(fence->objectId()), line(10), hatch);
    auto* byLayer = add(layer->objectId(), script::linetype(db.byLayerLinetype()), line(20), line(30));
    expectDashes("from the start", {10, 20, 30});
    db.erase(own->objectId());
    db.erase(byLayer->objectId());

    // Starts as a plain linetype. The shapes are added while it is in use, so the entity that has
    // been drawn with it has to follow.
    add({}, script::linetype(dots->objectId()), line(10), hatch);
    expectDashes("plain", {10});
    dots->addDash(10, db.modelSpace());
    dots->addDash(-10);
    // Tells those that use the linetype of the edit, after both dashes are in.
    dots->changed();
    expectDashes("edited", {10});
    // The hatch is still solid: 80 pixels, from 10 to 90.
    EXPECT_EQ(seen(70), 80);

    auto* block = db.addBlock(L"Line");
    auto content = std::make_unique<Entity>();
    // The line leaves its linetype to the insert. One block thus has to show solid in row 40 and
    // dashed in row 50 within the same frame.
    content->world = {script::linetype(db.byBlockLinetype()), line(0)};
    db.addEntity(std::move(content), {}, block->objectId());
    const auto insert = [&](ZxDbObjectId linetype, double y) {
        add({}, script::linetype(linetype), script::pushTransform(ZxGeMatrix3d::translation({0, y, 0})),
            script::draw(block), script::popTransform());
    };
    insert(db.continuousLinetype(), 40);
    insert(fence->objectId(), 50);
    expectDashes("by block", {50});
    EXPECT_GT(seen(40), 75);
}

// The first entity goes from a dashed line to a filled disc, so it needs a different amount and
// kind of geometry than before. The second one must still be drawn from its own.
TEST_P(Shapes, changingTheFirstEntityLeavesTheNextOneThere) {
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {12});
    // The shapes want the id of a style, and here the linetype gives its own.
    fence->addDash(-8, fence->objectId());
    Entity* first = add({}, script::linetype(fence->objectId()), script::line({10, 20.5, 0}, {90, 20.5, 0}));
    add({}, trueColor(kRed), DrawingFixture::rectangle(10, 60, 90, 80));
    draw();
    change(first, [&](Entity& e) {
        e.world = {script::linetype(fence->objectId()), script::fill(kFillAlways), script::circle({50, 20, 0}, 10)};
    });
    draw();
    EXPECT_EQ(pixel(50, 70), kRed);
    EXPECT_NE(pixel(50, 20), kBackground);
}

// One line in one block is drawn through two inserts with different linetypes. Dashes cut for one
// insert must not be reused for the other.
TEST_P(Shapes, dashesByBlockFollowEachInsertOnBothRoads) {
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {12});
    fence->addDash(-8, fence->objectId()); // with shapes: the host cuts it
    // The same lengths as the linetype above but without shapes, so both rows must show the same
    // pattern.
    const ZxDbObjectId dashed = db.addLinetype(L"DASHED", {12, -8})->objectId();
    for (const bool jobs : {false, true}) {
        // Chooses between two ways of drawing. The setting is global, hence the reset after the
        // loop. A new block for each way keeps what was made for one from serving the other.
        Spanlet::global()->config()->gsPath = jobs;
        auto* block = db.addBlock(jobs ? L"Jobs" : L"Views");
        auto line = std::make_unique<Entity>();
        line->world = {script::line({0, 0.25, 0}, {40, 0.25, 0})};
        line->setLinetypeId(db.byBlockLinetype());
        db.addEntity(std::move(line), {}, block->objectId());
        std::vector<Entity*> inserts;
        for (const auto& [y, linetype] : {std::pair(30.0, dashed), {70.0, fence->objectId()}}) {
            inserts.push_back(add(
                {}, script::pushTransform(ZxGeMatrix3d::translation({5, y, 0}) * ZxGeMatrix3d::scaling(1.5, 1.5, 1)),
                script::draw(block), script::popTransform()));
            inserts.back()->setLinetypeId(linetype);
        }
        draw();
        // The inserts enlarge by 1.5 and start at 5, so a dash of 12 becomes 18 and a gap of 8
        // becomes 12: drawn from 5 to 23 and from 35 to 53. The next dash would begin at 65, where
        // the line ends.
        EXPECT_EQ(dashes(30), (std::vector{5, 23, 35, 53})) << jobs;
        EXPECT_EQ(dashes(70), dashes(30)) << jobs;
        for (Entity* insert : inserts)
            db.erase(insert->objectId());
    }
    Spanlet::global()->config()->gsPath = false;
}

// The inner block is reached in two ways: through the outer block, and directly from an entity on
// a layer with a dashed linetype. An entity that is erased and restored has to vanish and return
// in both places.
TEST_P(Shapes, whatComesBackToABlockShowsInAllInsertsOfIt) {
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {12});
    fence->addDash(-8, fence->objectId()); // with shapes: the host cuts it, and the entity draws once more
    auto* fences = db.addLayer(L"Fences");
    fences->values.linetype = fence->objectId();
    fences->changed();
    auto *inner = db.addBlock(L"Inner"), *outer = db.addBlock(L"Outer");
    const auto addDisc = [&](double x, ZxDbBlockTableRecord* block) {
        auto disc = std::make_unique<Entity>();
        disc->world = {script::fill(kFillAlways), script::circle({x, 0, 0}, 8)};
        return db.addEntity(std::move(disc), {}, block->objectId())->objectId();
    };
    const auto insert = [&](ZxDbBlockTableRecord* block, double y, ZxDbObjectId layer, ZxDbObjectId into) {
        auto entity = std::make_unique<Entity>();
        entity->world = {script::pushTransform(ZxGeMatrix3d::translation({0, y, 0})), script::draw(block),
                         script::popTransform()};
        db.addEntity(std::move(entity), layer, into);
    };
    // The disc that goes and comes back. The outer block has another one at x = 20, so it still
    // has something to draw while the inner block is empty.
    const ZxDbObjectId disc = addDisc(60, inner);
    addDisc(20, outer);
    insert(inner, 0, db.addLayer(L"Plain")->objectId(), outer->objectId());
    insert(outer, 30, {}, {});
    insert(inner, 70, fences->objectId(), {});
    // The first round finds the disc where it is, the second erases it and the third brings it
    // back. Each is followed by a draw, so the return has to work on top of a frame that was made
    // without the disc.
    for (const bool isErased : {false, true, false}) {
        db.erase(disc, isErased);
        draw();
        EXPECT_EQ(pixel(60, 30) == kBackground, isErased);
        EXPECT_EQ(pixel(60, 70) == kBackground, isErased);
    }
}

// The line is drawn for the view only, by one entity in a block with two inserts of different
// size. Its dashes have to fit the scale of each insert, also when the drawing for the view is
// made again.
TEST_P(Shapes, dashesOfViewportDrawsFitEachInsertWhenDrawnAnew) {
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {12});
    fence->addDash(-8, fence->objectId());
    for (const bool jobs : {false, true}) {
        Spanlet::global()->config()->gsPath = jobs;
        auto* block = db.addBlock(jobs ? L"Jobs" : L"Views");
        auto line = std::make_unique<Entity>();
        line->viewport = {script::line({0, 0.25, 0}, {40, 0.25, 0})};
        line->worldComplete = false;
        line->setLinetypeId(fence->objectId());
        db.addEntity(std::move(line), {}, block->objectId());
        std::vector<Entity*> inserts;
        for (const auto& [y, scale] : {std::pair(30.0, 1.0), {70.0, 2.0}})
            inserts.push_back(add(
                {},
                script::pushTransform(ZxGeMatrix3d::translation({5, y, 0}) * ZxGeMatrix3d::scaling(scale, scale, 1)),
                script::draw(block), script::popTransform()));
        for (const bool again : {false, true}) {
            draw();
            // At scale 1 from x = 5: 12 drawn, 8 empty, 12 drawn, with the next dash due at 45,
            // where the line ends. At scale 2 the same steps are 24, 16 and 24, which gives 5, 29,
            // 45 and 69.
            EXPECT_EQ(dashes(30), (std::vector{5, 17, 25, 37})) << jobs << again;
            EXPECT_EQ(dashes(70), (std::vector{5, 29, 45, 69})) << jobs << again;
            // Throws away what was drawn for the views, so that the second round has to make it
            // anew for both inserts.
            model->invalidate(ZxGsModel::kHintPerView);
        }
        for (Entity* insert : inserts)
            db.erase(insert->objectId());
    }
    Spanlet::global()->config()->gsPath = false;
}

TEST_P(Shapes, entitiesOfAllKindsShowInTheirFirstFrame) {
    // Each flag is tried with a complete and an incomplete world drawing. The red line of the
    // world must show in both, and the green one for the view only if the world drawing was not
    // complete.
    for (const uint32_t kind :
         {kRegenTypeDependent, kRegenEveryDraw, kViewportDrawPerView, kViewportDrawPerBlock, kUsesNesting})
        for (const bool complete : {true, false}) {
            auto made = std::make_unique<Entity>();
            made->flags = kEntity | kind;
            made->worldComplete = complete;
            const auto steps = [](double y) { return script::line({10, y + 0.5, 0}, {90, y + 0.5, 0}); };
            made->world = {trueColor(kRed), steps(20)};
            made->viewport = {trueColor(kGreen), steps(40)};
            Entity* entity = db.addEntity(std::move(made));
            for (int frame = 0; frame < 2; ++frame) {
                draw();
                EXPECT_EQ(pixel(50, 20), kRed) << std::hex << kind << " complete " << complete << ", frame " << frame;
                EXPECT_EQ(pixel(50, 40), complete ? kBackground : kGreen) << std::hex << kind << ", frame " << frame;
                // Makes the second frame draw the entity again, which must give the same picture
                // as the first.
                view->invalidate();
            }
            db.erase(entity->objectId());
        }
}

TEST_P(Shapes, facesAreShadedAndPickedInEveryStyle) {
    // Wound either way, with normals or without, flat or as a mesh, mirrored or not: lit from the eye all are bright.
    const auto points = square(20, 20, 80, 80);
    // One normal per corner. The shell has a single face, so as face normals only the first is
    // needed.
    const ZxGeVector3d ups[] = {up, up, up, up};
    const auto shell = [&](std::vector<int32_t> faces, bool faceNormals, bool vertexNormals) {
        return [=](Traits&, Geometry& g) {
            ZxGiFaceData faceData;
            ZxGiVertexData vertexData;
            if (faceNormals)
                faceData.setNormals(ups);
            if (vertexNormals)
                vertexData.setNormals(ups);
            g.shell(4, points.data(), uint32_t(faces.size()), faces.data(), nullptr, &faceData, &vertexData, nullptr,
                    true);
        };
    };
    // x becomes 100 - x, which maps the square from 20 to 80 onto itself. The same place can be
    // checked, while the winding is reversed.
    ZxGeMatrix3d mirror = ZxGeMatrix3d::translation({100, 0, 0}) * ZxGeMatrix3d::scaling(-1, 1, 1);
    const std::vector<int32_t> quad = {4, 0, 1, 2, 3}, back = {4, 3, 2, 1, 0};
    const std::pair<const char*, std::vector<Step>> cases[] = {
        {"shell", {shell(quad, false, false)}},
        {"from behind", {shell(back, false, false)}},
        {"face normals", {shell(quad, true, false)}},
        {"vertex normals", {shell(quad, false, true)}},
        {"mirrored", {script::pushTransform(mirror), shell(quad, false, false), script::popTransform()}},
        {"mirrored normals", {script::pushTransform(mirror), shell(quad, true, true), script::popTransform()}},
        {"mesh", {script::mesh(2, 2, {points[0], points[1], points[3], points[2]})}},
        {"disc", {script::fill(kFillAlways), script::circle({50, 50, 0}, 30)}},
        {"polygon", {script::fill(kFillAlways), script::polygon(points)}},
    };
    for (int style : {0, 8}) {
        view->setVisualStyle(ZxGiVisualStyle(style));
        for (const auto& [name, steps] : cases) {
            auto made = std::make_unique<Entity>();
            made->world = {trueColor(kRed), script::marker(5)};
            made->world.insert(made->world.end(), steps.begin(), steps.end());
            const ZxDbObjectId id = db.addEntity(std::move(made))->objectId();
            draw();
            // The red byte comes first, so this asks for a red of at least 0xF0 and lets the other
            // two be what they are. A face lit from the wrong side would be darker.
            EXPECT_GE(pixel(45, 40), 0xF00000u) << name << ", style " << style;
            const std::vector<Hit> hits = point(45, 40);
            EXPECT_EQ(hits.empty() ? kNothing : hits[0].marker, 5) << name << ", style " << style;
            db.erase(id);
        }
    }
}

TEST_P(Shapes, theInnerSidesOfBodiesDontShineThroughAtTheirEdges) {
    // Two flat boxes side by side, one at x = 75 and one mirrored at x = 25. They also differ in
    // how their corners are given, as both kinds have to hide their red lower side.
    for (const double mirror : {1.0, -1.0})
        add({}, [mirror](Traits&, Geometry& geometry) {
            geometry.pushModelTransform(ZxGeMatrix3d::translation({50 + 25 * mirror, 50, 0}) *
                                        ZxGeMatrix3d::scaling(mirror, 1, 1));
            const ZxGePoint3d corners[] = {{-20, -30, 0},  {20, -30, 0},  {20, 30, 0},  {-20, 30, 0},
                                           {-20, -30, 10}, {20, -30, 10}, {20, 30, 10}, {-20, 30, 10}};
            // The lower side comes first, so colour 0 belongs to it. The others are the upper side
            // and the four around.
            const int32_t faces[] = {4, 3, 2, 1, 0, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4,
                                     4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7};
            std::array<ZxCmEntityColor, 6> colors;
            colors.fill(ZxCmEntityColor(0xC200FF00));
            colors[0] = ZxCmEntityColor(0xC2FF0000); // its lower side
            ZxGiFaceData data;
            data.setTrueColors(colors.data());
            if (mirror > 0) {
                geometry.shell(8, corners, 30, faces, nullptr, &data, nullptr, nullptr, false);
            } else { // each face has corners of its own
                std::vector<ZxGePoint3d> own;
                std::vector<int32_t> ownFaces;
                for (int i = 0; i < 30; ++i) {
                    // The size before the corner is added is the index that corner will get. After
                    // six faces there are 24 corners and again 30 entries, with no corner shared
                    // between faces.
                    ownFaces.push_back(i % 5 == 0 ? 4 : int32_t(own.size()));
                    if (i % 5 != 0)
                        own.push_back(corners[faces[i]]);
                }
                geometry.shell(24, own.data(), 30, ownFaces.data(), nullptr, &data, nullptr, nullptr, false);
            }
            geometry.popModelTransform();
        });
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kFlat));
    int red = 0, green = 0;
    // 40 steps of 0.157 make one full turn. The eye stays at height 70, above the boxes, so the
    // lower side faces away from it in each view and a single red pixel comes from an edge that
    // lets it through.
    for (int i = 0; i < 40; ++i) {
        view->setView({50 + 100 * std::cos(i * 0.157), 50 + 100 * std::sin(i * 0.157), 70}, {50, 50, 5}, {0, 0, 1}, 100,
                      100, ZxGsView::kPerspective);
        draw();
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) {
                red += (pixel(x, y) >> 16 & 255) > 128;
                green += (pixel(x, y) >> 8 & 255) > 128;
            }
    }
    EXPECT_EQ(red, 0);
    // An empty frame has no red either, so the green sides must fill more than 500 pixels per view
    // on average.
    EXPECT_GT(green, 40 * 500);
}

/// Also where many small things were drawn between them.
TEST_P(Shapes, ofWallsThatCrossTheLaterOneShows) {
    // Two directions at right angles, turned by about 17 degrees so that the edges don't follow
    // the pixels. This up is the height of a wall and hides the unit vector of the same name.
    const ZxGeVector3d along(0.955, 0.296, 0), across(-0.296, 0.955, 0), up(0, 0, 5);
    const auto wall = [&](const ZxGePoint3d& middle, const ZxGeVector3d& length, const ZxGeVector3d& width) {
        return
            [=](Traits&, Geometry& geometry) { geometry.box(middle - length * 0.5 - width * 0.5, length, width, up); };
    };
    auto* block = db.addBlock(L"Bolt");
    // A small cube from z = -3 to -2.5. It lies below the walls, which start at 0, and so can't
    // cover them.
    db.addEntity(
        [](ZxGiWorldDraw& draw) {
            return draw.geometry().box({0, 0, -3}, {0.5, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5});
        },
        {}, block->objectId());
    const auto bolt = [block](int i) {
        return [=](Traits&, Geometry& geometry) {
            // 25 in a row, 4 apart, and rows 5 apart: number 30 stands at 20, 5.
            geometry.pushModelTransform(ZxGeMatrix3d::translation({i % 25 * 4.0, i / 25 * 5.0, 0}));
            geometry.draw(block);
            geometry.popModelTransform();
        };
    };
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    // Many views without bolts, then a few with 450 of them drawn between the blue and the red
    // walls. The order of the walls has to survive that distance.
    for (const auto& [bolts, views] : {std::pair(0, 20), std::pair(450, 3)}) {
        std::vector<ZxGePoint3d> tops;
        for (double x = 10; x < 100; x += 20)
            for (double y = 10; y < 100; y += 20)
                tops.push_back(ZxGePoint3d(x, y, 0) + up);
        std::vector<Entity*> all;
        // The blue walls come first and the red ones last, in the same 25 places and of the same
        // height. Their tops lie in one plane and overlap in a square of 6 by 6, where the later
        // red must win.
        for (const ZxGePoint3d& top : tops)
            all.push_back(add({}, trueColor(kBlue), wall(top - up, along * 17, across * 6)));
        for (int i = 0; i < bolts; ++i)
            all.push_back(add({}, bolt(i)));
        for (const ZxGePoint3d& top : tops)
            all.push_back(add({}, trueColor(kRed), wall(top - up, across * 17, along * 6)));
        for (int i = 0; i < views; ++i) {
            const ZxGeVector3d way(60 * std::cos(i * 0.37), 60 * std::sin(i * 0.37), 90);
            view->setView({50 + way.x, 50 + way.y, way.z}, {50, 50, 5}, {0, 0, 1}, 110, 110,
                          i % 2 ? ZxGsView::kPerspective : ZxGsView::kParallel);
            draw();
            int blue = 0;
            for (const ZxGePoint3d& top : tops)
                for (const ZxGeVector3d& beside : {along * 0, along, across, along * -1, across * -1}) {
                    // The middle of the overlap and four places one unit away from it. The square
                    // reaches 3 to each side, so all five are inside it.
                    const ZxGePoint3d at = view->worldToDeviceMatrix() * (top + beside);
                    // In the slanted views some tops may fall outside the frame, where there is no
                    // pixel to read.
                    if (at.x >= 0 && at.y >= 0 && at.x < kSize && at.y < kSize)
                        blue += (pixel(int(at.x), int(at.y)) & 255) > 0;
                }
            EXPECT_EQ(blue, 0) << bolts << " bolts, from " << way.x << ' ' << way.y;
        }
        for (const Entity* entity : all)
            db.erase(entity->objectId());
    }
}

/// Both sides of folded sheets are seen, also of those that lie on others.
TEST_P(Shapes, ofSheetsThatTouchOneShows) {
    // Neighbouring sheets share a plane: the right side of one stands where the left side of the
    // next stands.
    constexpr int kSheets = 18;
    const auto at = [&](const ZxGePoint3d& place) {
        const ZxGePoint3d seen = view->worldToDeviceMatrix() * place;
        return pixel(int(seen.x), int(seen.y));
    };
    for (int i = 0; i < kSheets; ++i)
        add({}, trueColor(i % 2 ? kRed : kBlue), [i](Traits&, Geometry& geometry) {
            const double left = 5 + 5 * i, right = left + 5;
            // Open at the top: a left side, a floor at z = 0 and a right side, 5 wide and 10 high.
            const ZxGePoint3d corners[] = {{left, 20, 10}, {left, 20, 0}, {right, 20, 0}, {right, 20, 10},
                                           {left, 95, 10}, {left, 95, 0}, {right, 95, 0}, {right, 95, 10}};
            const int32_t faces[] = {4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6};
            geometry.shell(8, corners, 15, faces, nullptr, nullptr, nullptr, nullptr, false);
        });
    // Plates below all of them, as high as each other.
    for (const uint32_t color : {kRed, kBlue})
        add({}, trueColor(color), [thick = color == kRed ? 4.3 : 2.1](Traits&, Geometry& geometry) {
            // The plates differ in thickness, but both end at z = 0, where the floors of the
            // sheets lie too. Red is added first and blue second, so blue is to be seen where they
            // overlap.
            geometry.box({thick, thick, -thick}, {92, 0, 0}, {0, 92, 0}, {0, 0, thick});
        });
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kFlat));
    for (const double side : {-1, 1}) {
        view->setView({50 + side * 80, 30, 100}, {50, 50, 0}, {0, 0, 1}, 110, 110, ZxGsView::kParallel);
        draw();
        for (int i = 1; i < kSheets; ++i) {
            // Looks at 13 places along the side that two sheets share. Red at none or at all of
            // them means that one sheet shows throughout, and any other number that the two
            // flicker through each other.
            int reds = 0;
            for (int y = 25; y < 90; y += 5)
                reds += at({5.0 + 5 * i, double(y), 8}) > 0xFFFF;
            EXPECT_EQ(reds % 13, 0) << i << ", from " << side;
        }
        // From y = 8 to 16, in front of the sheets, which begin at 20, so the tops of the plates
        // lie open here.
        int reds = 0;
        for (int x = 8; x < 90; x += 4)
            for (int y = 8; y < 18; y += 2)
                reds += at({double(x), double(y), 0}) > 0xFFFF;
        EXPECT_EQ(reds, 0) << "the later plate, from " << side;
    }
}

/// Software OpenGL compiles code for each polygon offset, and keeps too little of it for many.
TEST_P(Shapes, howeverManyBodiesMeetTheyTakeFewPolygonOffsets) {
    // Static, as is the pointer below, because a lambda that serves as a plain function pointer
    // can't capture. The set therefore keeps its values when the test runs again with the other
    // parameter.
    static std::set<float> offsets;
    static PFNGLPOLYGONOFFSETCLAMPPROC setOffset;
    // Each box is 10 wide and starts 5 after the one before, so neighbours overlap and share the
    // planes of their front, back, top and bottom.
    for (int i = 0; i < 18; ++i)
        add({}, trueColor(i % 2 ? kRed : kBlue), [i](Traits&, Geometry& geometry) {
            geometry.box({i * 5.0, 40, 0}, {10, 0, 0}, {0, 20, 0}, {0, 0, 30});
        });
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    for (const double side : {-1, 1}) {
        view->setView({50 + side * 80, -30, 100}, {50, 50, 0}, {0, 0, 1}, 110, 110, ZxGsView::kPerspective);
        draw();
        // Puts a function of its own between the renderer and OpenGL, but only after the first
        // view. libepoxy looks a function up when it is first called and keeps the result in this
        // same pointer, which would clash with a replacement made earlier. The offsets counted are
        // those of the second view.
        if (side < 0)
            setOffset = std::exchange(glPolygonOffsetClamp, [](GLfloat slopes, GLfloat units, GLfloat most) {
                offsets.insert(slopes);
                setOffset(slopes, units, most);
            });
    }
    // The pointer belongs to the whole process, so tests that follow would go on through the
    // lambda.
    glPolygonOffsetClamp = setOffset;
    EXPECT_LT(offsets.size(), 4u);
}

TEST_P(Shapes, roofsLieBeforeTheWallsBelowThem) {
    const auto box = [](double x, double y, double z, double width, double depth, double height) {
        return [=](Traits&, Geometry& geometry) {
            geometry.box({x, y, z}, {width, 0, 0}, {0, depth, 0}, {0, 0, height});
        };
    };
    add({}, trueColor(kRed), box(20, 20, 0, 60, 2, 20)); // the wall in front
    add({}, trueColor(kRed), box(20, 78, 0, 60, 2, 20));
    // Its lower side is at z = 20, exactly where the walls end, so the two planes coincide. It is
    // added last and is half transparent.
    add({}, trueColor(kBlue), box(10, 10, 20, 80, 80, 2));
    ZxGiVisualStyle style(ZxGiVisualStyle::kRendered);
    style.setTrait(Style::kFaceModifiers, Style::kOwnFaceOpacity);
    style.setTrait(Style::kFaceOpacity, 0.5);
    view->setVisualStyle(style);
    view->setView({50, -100, 150}, {50, 50, 10}, {0, 0, 1}, 120, 120, ZxGsView::kPerspective);
    draw();
    int below = 0, before = 0; // the roof
    for (int y = 0; y < 100; ++y) {
        // Walks up the middle column. A pixel with both red and blue shows wall and roof mixed. If
        // blue is stronger the roof lies in front, as it should from above, and if red is stronger
        // the wall was drawn over it.
        const uint32_t color = pixel(50, y), red = color >> 16, blue = color & 255;
        if (red > 15 && blue > 15)
            ++(blue > red ? below : before);
    }
    // Makes sure that there are mixed pixels to judge, as no pixel at all would also give a count
    // of 0 for the wrong order.
    EXPECT_GT(below, 5);
    EXPECT_EQ(before, 0);
}

TEST_P(Shapes, facesFollowTheirLayerAndBlock) {
    auto* layer = db.addLayer(L"Faces", ZxCmEntityColor(0xC2000000 | kGreen));
    auto* block = db.addBlock(L"Faces");
    auto made = std::make_unique<Entity>();
    made->world = {[](Traits&, Geometry& geometry) {
        // By layer, by block, red.
        static const int16_t colors[] = {256, 0, 1};
        std::vector<ZxGePoint3d> points;
        std::vector<int32_t> faces;
        // Three squares in a row, from 10, 40 and 70, each 20 wide. Their middles are at x = 20,
        // 50 and 80.
        for (int face = 0; face < 3; ++face) {
            faces.push_back(4);
            for (const ZxGePoint3d& corner : square(10 + 30 * face, 10, 30 + 30 * face, 30)) {
                // Taken before the corner is added, so it is the index the corner gets. Three
                // faces give 12 points and 15 entries.
                faces.push_back(int32_t(points.size()));
                points.push_back(corner);
            }
        }
        ZxGiFaceData data;
        data.setColors(colors);
        geometry.shell(12, points.data(), 15, faces.data(), nullptr, &data, nullptr, nullptr, true);
    }};
    db.addEntity(std::move(made), layer->objectId(), block->objectId());
    // The same block inserted in blue at the bottom and in yellow 50 higher. The face that is
    // coloured by block differs between the two, while the others look alike.
    for (const auto& [color, y] : {std::pair(kBlue, 0), {0xFFFF00u, 50}})
        add({}, trueColor(color), script::pushTransform(ZxGeMatrix3d::translation({0, double(y), 0})),
            script::draw(block), script::popTransform());
    const auto expect = [&](uint32_t ofLayer) {
        draw();
        EXPECT_EQ(pixel(20, 20), ofLayer);
        EXPECT_EQ(pixel(20, 70), ofLayer);
        EXPECT_EQ(pixel(50, 20), kBlue);
        EXPECT_EQ(pixel(50, 70), 0xFFFF00u);
        EXPECT_EQ(pixel(80, 20), kRed);
    };
    expect(kGreen);
    // Only the layer changes, and no entity is touched. The first face must turn in both inserts,
    // and the other two keep their colours.
    layer->setColor(ZxCmEntityColor(0xC2FF00FF));
    expect(0xFF00FF);
}

// So many parts that they can't be handled one at a time without notice. Markers must still belong
// to the right part at the beginning, at the end of a row, in the middle and at the very end.
TEST_P(Shapes, manyPartsKeepTheirMarkersAndPlaces) {
    std::vector<Step> lines, faces;
    for (int i = 0; i < 900; ++i) {
        // 30 in a row, 3 apart both ways. Part 430 is number 10 in row 14, at x = 35 and y = 47.5,
        // so the pick at 36, 47 has to return 431.
        const double x = 5 + i % 30 * 3, y = 5.5 + i / 30 * 3;
        for (std::vector<Step>* steps : {&lines, &faces})
            steps->push_back(script::marker(i + 1));
        // Two long, which leaves one pixel free before the next part.
        lines.push_back(script::line({x, y, 0}, {x + 2, y, 0}));
        faces.push_back(script::shell(square(x, y - 0.5, x + 2, y + 1.5), {4, 0, 1, 2, 3}));
    }
    std::vector<ZxGePoint3d> wave;
    // 30001 points on one straight row from 10 to 90, hundreds to a pixel. The short line drawn
    // between two such polylines must keep marker 3, though the second counts on from 7.
    for (int i = 0; i <= 30000; ++i)
        wave.push_back({10 + i * 80 / 30000.0, 50.5, 0});
    check({{"lines",
            lines,
            {{5, 5, kRed, 1}, {93, 5, kRed, 30}, {36, 47, kRed, 431}, {93, 92, kRed, 900}, {7, 7, 0, kNotAsked}}},
           {"faces", faces, {{6, 5, kRed, 1}, {93, 5, kRed, 30}, {93, 93, kRed, 900}}},
           {"long",
            {script::marker(3), script::polyline(wave), script::line({10, 20.5, 0}, {90, 20.5, 0}),
             script::polyline(wave, 7)},
            {{50, 50, kRed, kNotAsked}, {50, 20, kRed, 3}}}});
}

TEST_P(Shapes, changesOfTraitsShow) {
    // From x = 10 the line is drawn to 40 and empty to 70. Column 55 is thus in the gap and column
    // 15 in a dash.
    const ZxDbObjectId dashes = db.addLinetype(L"DASHED", {30, -30})->objectId();
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto line = script::line({10, 50.5, 0}, {90, 50.5, 0});
    Entity* entity = add({}, trueColor(kRed), line);
    // Replaces the steps of the one entity and looks at two pixels: one in the gap of the dashes,
    // and one three rows above the line, which only a wide line reaches.
    const auto expect = [&](const char* what, std::vector<Step> steps, uint32_t gap, uint32_t beside) {
        change(entity, [&](Entity& e) { e.world = std::move(steps); });
        draw();
        EXPECT_EQ(pixel(55, 50), gap) << what;
        EXPECT_EQ(pixel(15, 53), beside) << what;
    };
    const Step wide = [](Traits& t, Geometry&) { t.setLineWeight(211); };
    expect("thin", {trueColor(kRed), line}, kRed, 0);
    expect("dashed", {trueColor(kRed), script::linetype(dashes), line}, 0, 0);
    expect("wide", {trueColor(kGreen), script::linetype(dashes), wide, line}, 0, kGreen);
    expect("wide without gaps", {trueColor(kGreen), wide, line}, kGreen, kGreen);
    // Draws first, so that a setting changed just before is taken in, and then counts the green
    // rows in a column that lies within a dash.
    const auto width = [&] {
        draw();
        int rows = 0;
        for (int y = 0; y < kSize; ++y)
            rows += pixel(15, y) == kGreen;
        return rows;
    };
    const int inPixels = width();
    // From here the weight is drawn to scale and no longer in pixels. A scale of 4 must make it
    // narrower than before and 10 wider. Nothing about the entity changes, so the device has to
    // notice by itself.
    GetQorInternalServicesInstance()->setPixelLineWeights(device, false);
    GetQorInternalServicesInstance()->setLineWeightScale(device, 4);
    const int scaled = width();
    GetQorInternalServicesInstance()->setLineWeightScale(device, 10);
    EXPECT_LT(scaled, inPixels);
    EXPECT_GT(width(), inPixels);
    GetQorInternalServicesInstance()->setPixelLineWeights(device, true);
    EXPECT_EQ(width(), inPixels);
    GetQorInternalServicesInstance()->setLineWeightMode(device, 2 * kSize * kSize);
    // Half the width, rounded up: 5 rows would become 3.
    EXPECT_EQ(width(), (inPixels + 1) / 2);
    GetQorInternalServicesInstance()->setLineWeightMode(device, 0);
    // A weight of -3 stands for the one in the configuration, so the line is thin at first and as
    // wide as the explicit 211 once the configuration says 211.
    expect("default weight", {trueColor(kGreen), [](Traits& t, Geometry&) { t.setLineWeight(-3); }, line}, kGreen, 0);
    Spanlet::global()->config()->currentLineWeight = 211;
    EXPECT_EQ(width(), inPixels);
    Spanlet::global()->config()->currentLineWeight = 25;
    expect("wide again", {trueColor(kGreen), wide, line}, kGreen, kGreen);
    // Turns weights off while the entity still asks for 211. The line must shrink to its middle
    // row.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, false);
    draw();
    EXPECT_EQ(pixel(15, 53), 0u);
    EXPECT_EQ(pixel(15, 50), kGreen);
    expect("thin again", {trueColor(kRed), line}, kRed, 0);
}

TEST_P(Shapes, anglesOfEllipsesMayHaveEitherSign) {
    // Erases the entity again before it returns, so that frames of different angles can be
    // compared as a whole.
    const auto shown = [&](double start, double end, double tilt) {
        Entity* entity = add({}, trueColor(kRed), [=](auto&, Geometry& geometry) {
            geometry.ellipticalArc({50, 50, 0}, up, 40, 20, start, end, tilt, kArcSimple);
        });
        draw();
        const std::vector<uint32_t> picture = frame();
        db.erase(entity->objectId());
        return picture;
    };
    // The same arc as the one from -1 to 0 with a tilt of -0.5, with a full turn added to each
    // angle.
    const std::vector<uint32_t> expected = shown(2 * pi - 1, 2 * pi, 2 * pi - 0.5);
    // Two empty frames would be equal as well, so the arc has to be there.
    EXPECT_GT(std::ranges::count(expected, 0xFF000000 | kRed), 10);
    EXPECT_EQ(shown(-1, 0, -0.5), expected);
    EXPECT_EQ(shown(pi, 3 * pi, 0), shown(0, 2 * pi, 0));
    // Beyond the turn's end it goes on, not back.
    const std::vector<uint32_t> right = shown(5, 7, 0);
    const auto lit = [&](int x) { return (right[size_t(kSize) * (kSize / 2) + size_t(x)] & 0xFFFFFF) != 0; };
    EXPECT_TRUE(lit(89) || lit(90));
    EXPECT_FALSE(lit(9) || lit(10));
}

/// However near one looks, corners don't show.
TEST_P(Shapes, staySmoothFromNear) {
    constexpr double radius = 1000;
    // The normal of the shapes and the direction of the view. It hides the function of the same
    // name.
    const ZxGeVector3d square(0, 0, 1);
    const struct {
        const char* name;
        std::function<void(ZxGiSubEntityTraits&, Geometry&)> draw;
    } shapes[] = {
        {"circle",
         [&](auto& traits, auto& geometry) {
             traits.setFillType(kFillNever);
             geometry.circle({0, 0, 0}, radius, square);
         }},
        {"disc",
         [&](auto& traits, auto& geometry) {
             traits.setFillType(kFillAlways);
             geometry.circle({0, 0, 0}, radius, square);
         }},
        {"elliptical arc",
         [&](auto& traits, auto& geometry) {
             traits.setFillType(kFillNever);
             geometry.ellipticalArc({0, 0, 0}, square, radius, radius, 0, 3, 0, kArcSimple);
         }},
        {"spline", // a quarter of the circle
         [&](auto&, auto& geometry) {
             // A curve of degree 2 with the weights 1, the root of a half and 1 over these three
             // points is an exact quarter circle, so it can be held to the same radius as the
             // others. The angles looked at, up to 1.23, are within its 1.57.
             ZxArray<ZxGePoint3d> points;
             ZxArray<double> knots, weights;
             for (const ZxGePoint3d& point : {ZxGePoint3d(radius, 0, 0), {radius, radius, 0}, {0, radius, 0}})
                 points.append(point);
             for (const double weight : {1.0, std::sqrt(0.5), 1.0})
                 weights.append(weight);
             // Six knots, for three points and degree 2: 3 + 2 + 1. The threefold ends make the
             // curve begin and end at the outer points.
             for (const double knot : {0, 0, 0, 1, 1, 1})
                 knots.append(knot);
             geometry.spline(2, points, knots, weights, 0);
         }},
        {"cylinder",
         [&](auto&, auto& geometry) {
             geometry.cylinder({0, 0, 0}, {0, 0, 10}, radius);
         }},
        {"sphere",
         [&](auto&, auto& geometry) {
             geometry.sphere({0, 0, 0}, radius);
         }},
    };
    for (const auto& shape : shapes) {
        Entity* entity = add({}, trueColor(kRed), shape.draw);
        // Units per pixel. With 0.02 the view is 2 units wide on a circle of radius 1000, and two
        // pixels are 0.04 units. The middle of a side lies that close to the circle only with some
        // 350 sides or more, so a number of corners chosen for the far view would fail here.
        for (const double unit : {20.0, 0.5, 0.02}) {
            SCOPED_TRACE(std::string(shape.name) + ", pixels of " + std::to_string(unit));
            for (const double angle : {0.41, 0.777, 1.23}) {
                // The edge runs through the middle of the view, which looks along the radius to the right.
                const ZxGeVector3d out(std::cos(angle), std::sin(angle), 0);
                const ZxGePoint3d edge = ZxGePoint3d(0, 0, 0) + out * radius;
                view->setView(edge + square * 5000, edge, {-out.y, out.x, 0}, kSize * unit, kSize * unit,
                              ZxGsView::kParallel);
                draw();
                // Stays at -1 if the row is empty, which fails the comparison below as well.
                int outermost = -1;
                for (int x = 0; x < kSize; ++x)
                    if (pixel(x, kSize / 2) != kBackground)
                        outermost = x;
                EXPECT_NEAR(outermost, kSize / 2, 2);
            }
        }
        db.erase(entity->objectId());
    }
}

/// However small they are, round solids cover the pixels that perfect ones would, and those of a kind share a mesh.
TEST_P(Shapes, roundSolidsSeenSmallHaveTrueOutlines) {
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    // Slightly off the middle, so that the outline doesn't fall symmetrically on the pixels.
    const ZxGePoint3d middle(50.2, 50.1, 0);
    for (const double radius : {1.3, 2.4, 3.9, 6.7, 11.6, 19.8, 33.1, 47.2})
        for (const bool isSphere : {true, false}) {
            SCOPED_TRACE(std::to_string(radius) + (isSphere ? " sphere" : " cylinder"));
            Entity* entity = add({}, trueColor(kRed), [=](auto&, Geometry& geometry) {
                isSphere ? geometry.sphere(middle, radius) : geometry.cylinder(middle, {0, 0, 3}, radius);
            });
            draw();
            const std::vector<uint32_t> picture = frame();
            // A pixel is judged by the distance of its centre from the axis. Those from 0.26
            // inside the true outline to 0.01 outside are left out, as flat sides may cut them
            // off. Rows of the frame are stored from the top, hence the index from kSize - 1 - y.
            // The first wrong pixel ends the test.
            for (int y = 0; y < kSize; ++y)
                for (int x = 0; x < kSize; ++x)
                    if (const double away = std::hypot(x + 0.5 - middle.x, y + 0.5 - middle.y);
                        away < radius - 0.26 || away > radius + 0.01)
                        ASSERT_EQ((picture[size_t(kSize - 1 - y) * kSize + size_t(x)] & 0xFFFFFF) != 0, away < radius)
                            << x << ", " << y;
            db.erase(entity->objectId());
        }
    // A reference to the live count, so the comparison at the end reads it afresh, while the copy
    // below keeps the number from before.
    const std::atomic<int>& meshes = VYR::Objects::NetObjectCountImpl<VYR::Devices::SimpleMesh>::mNetObjectCount;
    const int before = meshes;
    // 400 spheres with radii from 1 to about 1.8. Less than 50 new meshes for them means that
    // spheres of nearly the same size share one.
    for (int i = 0; i < 400; ++i)
        add({}, trueColor(kRed), [i](auto&, Geometry& geometry) {
            geometry.sphere({5.0 * (i % 20), 5.0 * (i / 20), 0}, 1 + i * 0.002);
        });
    draw();
    EXPECT_LT(meshes, before + 50);
}

/// The pattern of a line without end stays where it is while the view moves.
TEST_P(Shapes, endlessDashesStayInPlace) {
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {7, -4})->objectId();
    add({}, trueColor(kRed), script::linetype(dashes), [](auto&, Geometry& geometry) {
        // The pattern starts at the first point, x = 3: drawn to 10, empty to 14. So 4 is red and
        // 11 is not, and as the line has no ends the pattern goes on to both sides from there.
        geometry.xline({3, 20.5, 0}, {5, 20.5, 0});
        geometry.ray({-900, 50.5, 0}, {5, 50.5, 0});
    });
    draw();
    const std::vector<uint32_t> expected = frame();
    EXPECT_EQ(pixel(4, 20), kRed);
    EXPECT_EQ(pixel(11, 20), kBackground);
    // Each distance is drawn and then left again. What was made for the far view must not shift
    // the pattern by even one pixel in the first one.
    for (const double away : {170.0, -1234.5, 1e5}) {
        lookAt({away, 0, 0});
        draw();
        lookAt({0, 0, 0});
        draw();
        EXPECT_EQ(frame(), expected) << away;
    }
}

/// A symbol that can't draw itself leaves nothing behind, and others what they have drawn.
TEST_P(Shapes, symbolsAreDrawnWholeOrNotAtAll) {
    struct Square : ZxGiSymbol {
        // What draw() returns. The polygon has been handed over by then in both cases, so a failed
        // symbol has to be taken back after the fact.
        bool isWhole;
        double left;
        Square(bool isWhole, double left) : isWhole(isWhole), left(left) {}
        bool draw(ZxGiCommonDraw& draw) override {
            const ZxGePoint3d corners[] = {{left, 10, 0}, {left + 20, 10, 0}, {left + 20, 30, 0}, {left, 30, 0}};
            static_cast<ZxGiWorldDraw&>(draw).geometry().polygon(4, corners);
            return isWhole;
        }
    };
    add({}, trueColor(kRed), script::fill(kFillAlways), [](auto&, Geometry& geometry) {
        Square whole(true, 10), failed(false, 60);
        geometry.symbol(whole);
        // Stands between a good symbol and a plain polygon, which must both remain when its own
        // square at x = 60 is removed.
        geometry.symbol(failed);
        const ZxGePoint3d corners[] = {{10, 60, 0}, {30, 60, 0}, {30, 80, 0}, {10, 80, 0}};
        geometry.polygon(4, corners);
    });
    draw();
    EXPECT_EQ(pixel(20, 20), kRed);
    EXPECT_EQ(pixel(70, 20), kBackground);
    EXPECT_EQ(pixel(20, 70), kRed);
}

// Runs each test twice, with false as inPlace and with true as threaded. The tests here don't read
// the parameter themselves, so both ways must give the same pixels and markers.
INSTANTIATE_TEST_SUITE_P(Threading, Shapes, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
