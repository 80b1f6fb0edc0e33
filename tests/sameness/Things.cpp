/*
 * Holds the catalogue of what an entity can draw: names, each with a function that draws through
 * the pen it is given. Traits act on the geometry that comes after them, so a function sets them
 * first. Fills, clip boundaries, transforms and the flag for picks are undone before it returns,
 * while colour, layer, weight, fill type and the like stay as set. Layers, materials and line
 * types come from the pen, and the helpers above the catalogue hold the shapes that several
 * entries share.
 */
#include "sameness/Drawing.h"

#include "host/QorInternalServices.h"
#include "host/ZxArray.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc2d.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVertexData.h"
#include "host/ZxGiWorldDraw.h"
#include "kernel/GsExports.h"

#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;
const ZxGeVector3d kX(1, 0, 0), kUp(0, 0, 1);
// The top byte tells the kind of colour and the rest its value: violet carries its RGB of 8000FF,
// magenta the index 6, which coloredFaces() also passes as a plain index.
const ZxCmEntityColor kByLayer(0xC0000000), kByBlock(0xC1000000), kViolet(0xC28000FF), kMagenta(0xC3000006);

// Without a face no font is set at all, which is how the stroke texts differ from the TrueType
// ones.
ZxGiTextStyle textStyle(double size, const wchar_t* face = nullptr) {
    ZxGiTextStyle style;
    style.setTextSize(size);
    if (face)
        style.setFont(face, true, false, 0, kPitchDefault, kFamilyDoNotCare);
    return style;
}

/// Three faces in a row, with what is said of faces, edges and vertices.
void faces(const Pen& pen, const ZxGiFaceData* face, const ZxGiEdgeData* edge = nullptr,
           const ZxGiVertexData* vertex = nullptr) {
    // Points 0 to 3 are the lower row and 4 to 7 the upper one, so the point above number n is n +
    // 4.
    const ZxGePoint3d points[] = {{2, 4, 0},  {7, 4, 0},  {12, 4, 0},  {17, 4, 0},
                                  {2, 16, 0}, {7, 16, 0}, {12, 16, 0}, {17, 16, 0}};
    // Each face is a count and its points, so three faces of four take 3 * (1 + 4) = 15 numbers.
    // Data for faces needs 3 entries, for vertices 8 and for edges 12, because a side between two
    // faces counts once for each of them.
    const int32_t list[] = {4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6};
    pen.geometry.shell(8, points, 15, list, edge, face, vertex, nullptr, true);
}

/// Faces coloured by block, by layer and on their own, on the given layers.
void coloredFaces(const Pen& pen, std::vector<ZxDbObjectId> layers, bool byIndex = false) {
    // Both arrays say the same in the same order, by block, by layer, magenta, so the two ways of
    // colouring can be compared face by face.
    const ZxCmEntityColor colors[] = {kByBlock, kByLayer, kMagenta};
    const int16_t indices[] = {0, 256, 6};
    ZxGiFaceData data;
    // The data gets bare pointers without a length. Layers must therefore be empty or have three
    // entries, one for each face.
    byIndex ? data.setColors(indices) : data.setTrueColors(colors);
    if (!layers.empty())
        data.setLayerIds(layers.data());
    faces(pen, &data);
}

/// The same for the twelve edges.
void coloredEdges(const Pen& pen, std::vector<ZxDbObjectId> layers) {
    std::vector<ZxCmEntityColor> colors;
    std::vector<int64_t> markers;
    std::vector<ZxDbObjectId> ids;
    // Three colours go round over four edges a face, so each face starts with another one: edge 4,
    // the first of the second face, gets 4 % 3 = 1, by layer. Layers go round in the same way,
    // whatever their number, and an empty list is skipped before the remainder would divide by
    // zero.
    for (int i = 0; i < 12; ++i) {
        colors.push_back(std::array{kByBlock, kByLayer, kMagenta}[size_t(i % 3)]);
        markers.push_back(i + 1);
        if (!layers.empty())
            ids.push_back(layers[size_t(i) % layers.size()]);
    }
    ZxGiEdgeData data;
    data.setTrueColors(colors.data());
    data.setSelectionMarkers(markers.data());
    if (!ids.empty())
        data.setLayerIds(ids.data());
    faces(pen, nullptr, &data);
}

// The fill belongs to the caller and is often a local there, so the traits must let go of it
// before this returns. The circle has to live only until edge() is done.
void fillCircle(const Pen& pen, const ZxGiFill& fill) {
    pen.traits.setFill(&fill);
    ZxGeCircArc2d circle({10, 10}, 8);
    ZxArray<ZxGeCurve2d*> loop;
    loop.append(&circle);
    pen.geometry.edge(loop);
    pen.traits.setFill(nullptr);
}

// Neither line ends by itself, so the box from (2, 2) to (18, 18) keeps it within the cell. Inside
// it both show the same stretch, from (2, 2) to (18, 12); what the construction line adds before
// its first point is cut away.
void endless(const Pen& pen, bool bothWays) {
    ZxGiClipBoundary boundary;
    boundary.points.append({2, 2});
    boundary.points.append({18, 18});
    pen.geometry.pushClipBoundary(&boundary);
    bothWays ? pen.geometry.xline({2, 2, 0}, {18, 12, 0}) : pen.geometry.ray({2, 2, 0}, {18, 12, 0});
    pen.geometry.popClipBoundary();
}

// Draws just one diagonal, without a marker of its own, so that markers and colours can come from
// the call that places it.
struct Cross : ZxGiSymbol {
    bool draw(ZxGiCommonDraw& draw) override {
        const ZxGePoint3d points[] = {{2, 2, 0}, {18, 18, 0}};
        draw.rawGeometry()->polylineWithNormal(2, points, nullptr, -1);
        return true;
    }
};

/// Drawn within an entity: of no database, with attributes of its own.
ZxGiDrawable& part() {
    // One object serves all entities and lives until the program ends, so its address stays good
    // after the draw call. Being by block, its colour depends on the entity that nests it.
    static ZxDbDrawn<ZxGiDrawable> drawable;
    drawable.onSetAttributes = [](ZxGiDrawableTraits& traits) {
        traits.setTrueColor(kByBlock);
        return kEntity;
    };
    drawable.onWorldDraw = [](ZxGiWorldDraw& draw) {
        const ZxGePoint3d points[] = {{2, 10, 0}, {18, 10, 0}};
        draw.geometry().polylineWithNormal(2, points, nullptr, -1);
        return true;
    };
    return drawable;
}

void straight(const Pen& pen) { pen.line({{2, 10, 0}, {18, 10, 0}}); }
// Only an outline unless the caller has set the fill type; that is the whole difference between
// "circle" and "disc".
void disc(const Pen& pen) { pen.geometry.circle({10, 10, 0}, 8, kUp); }

} // namespace

// Built at the first call and kept, so references to entries stay valid. Sessions pick entries by
// name, also the written ones in SamenessTest.cpp, so a name changed here has to be changed there
// too.
const std::vector<Thing>& things() {
    static const std::vector<Thing> all{
        {"line",
         [](const Pen& p) {
             p.line({{2, 2, 0}, {18, 18, 0}});
         }},
        {"marked polyline",
         [](const Pen& p) {
             p.line({{2, 2, 0}, {18, 2, 0}, {18, 18, 0}}, 1);
         }},
        {"segments",
         [](const Pen& p) {
             const ZxGePoint3d points[] = {{2, 2, 0}, {18, 2, 0}, {2, 10, 0}, {18, 10, 0}};
             GetQorInternalServicesInstance()->drawPolylinePoints(&p.geometry, 4, points);
         }},
        {"circle", disc},
        {"disc",
         [](const Pen& p) {
             p.traits.setFillType(kFillAlways);
             disc(p);
         }},
        {"arc",
         [](const Pen& p) {
             // A sweep of 3 radians is a little less than half a circle: it runs from (18, 5) over
             // the top at y 13 to about (2.1, 6.1).
             p.geometry.circularArc({10, 5, 0}, 8, kUp, kX, 3, kArcSimple);
         }},
        {"sector",
         [](const Pen& p) {
             p.traits.setFillType(kFillAlways);
             p.geometry.circularArc({10, 10, 0}, 8, kUp, kX, 2, kArcSector);
         }},
        {"ellipse",
         [](const Pen& p) {
             p.geometry.ellipticalArc({10, 10, 0}, kUp, 8, 5, 0, 2 * kPi, 0, kArcSimple);
         }},
        {"filled ellipse",
         [](const Pen& p) {
             p.traits.setFillType(kFillAlways);
             p.geometry.ellipticalArc({10, 10, 0}, kUp, 8, 5, 0, 2 * kPi, 0, kArcSimple);
         }},
        {"elliptical arc",
         [](const Pen& p) {
             // Ends at 4 radians instead of the full turn of the ellipses above, which leaves the
             // curve open.
             p.geometry.ellipticalArc({10, 10, 0}, kUp, 8, 5, 0, 4, 0, kArcSimple);
         }},
        {"points",
         [](const Pen& p) {
             const ZxGePoint3d points[] = {{10, 10, 0}, {5, 5, 0}};
             const int64_t markers[] = {1, 2};
             p.geometry.polypoint(2, points, nullptr, markers);
         }},
        {"row of dots",
         [](const Pen& p) {
             p.geometry.rowOfDots(5, {3, 10, 0}, {3, 0, 0});
         }},
        {"polygon",
         [](const Pen& p) {
             p.traits.setFillType(kFillAlways);
             const ZxGePoint3d points[] = {{2, 2, 0}, {18, 2, 0}, {18, 18, 0}};
             p.geometry.polygon(3, points);
         }},
        {"colored polygons",
         [](const Pen& p) {
             const uint32_t one = 1, four = 4, noOutline = 31;
             const ZxGePoint3d at(0, 0, 0), points[] = {{2, 2, 0}, {18, 2, 0}, {18, 18, 0}, {2, 18, 0}};
             p.traits.setFillType(kFillAlways);
             // One polygon at one position, with its four points counted by the third number
             // passed by address. The fill has its own violet, apart from the colour of the
             // traits.
             p.geometry.polyPolygon(1, &one, &at, &four, points, nullptr, &noOutline, &kViolet, nullptr);
         }},
        {"shell", [](const Pen& p) { faces(p, nullptr); }},
        {"colored faces", [](const Pen& p) { coloredFaces(p, {}); }},
        {"indexed faces", [](const Pen& p) { coloredFaces(p, {}, true); }},
        {"colored faces on one layer",
         [](const Pen& p) {
             // All faces share a layer that need not be the entity's, while their colours still
             // differ.
             const ZxDbObjectId layer = p.with.otherLayer;
             coloredFaces(p, {layer, layer, layer});
         }},
        {"colored faces on layers",
         [](const Pen& p) {
             // The face that is by layer is the second one, so its colour should be that of the
             // other layer. In the indexed entry below, the second face lies on the first layer
             // instead.
             coloredFaces(p, {p.with.otherLayer, p.with.otherLayer, p.with.layer});
         }},
        {"indexed faces on layers",
         [](const Pen& p) {
             coloredFaces(p, {p.with.otherLayer, p.with.layer, p.with.layer}, true);
         }},
        {"faces on layers",
         [](const Pen& p) {
             const ZxDbObjectId layers[] = {p.with.layer, p.with.otherLayer, p.with.insertLayer};
             ZxGiFaceData data;
             data.setLayerIds(layers);
             faces(p, &data);
         }},
        {"marked faces",
         [](const Pen& p) {
             const int64_t markers[] = {1, 2, 3};
             ZxGiFaceData data;
             data.setSelectionMarkers(markers);
             faces(p, &data);
         }},
        {"faces of materials",
         [](const Pen& p) {
             // The middle face has a null id, so faces with and without a material of their own
             // meet in one shell.
             const ZxDbObjectId materials[] = {p.with.material, {}, p.with.material};
             ZxGiFaceData data;
             data.setMaterials(materials);
             faces(p, &data);
         }},
        {"a hidden face",
         [](const Pen& p) {
             // Edges are counted for the hidden face as well: it owns markers 5 to 8. Its side
             // towards the first face has marker 2 from that face and 8 from its own, so hiding it
             // must not take marker 2 away.
             const uint8_t visible[] = {1, 0, 1};
             const int64_t markers[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
             ZxGiFaceData data;
             data.setVisibility(visible);
             ZxGiEdgeData edges;
             edges.setSelectionMarkers(markers);
             faces(p, &data, &edges);
         }},
        {"colored edges", [](const Pen& p) { coloredEdges(p, {}); }},
        {"colored edges on layers",
         [](const Pen& p) {
             // The layers alternate, and each face lists its lower, right, upper and left side. So
             // all horizontal edges are on the first layer and all upright ones on the other.
             coloredEdges(p, {p.with.layer, p.with.otherLayer});
         }},
        {"colored vertices",
         [](const Pen& p) {
             const std::vector<ZxCmEntityColor> colors(8, kViolet);
             ZxGiVertexData data;
             data.setTrueColors(colors.data());
             faces(p, nullptr, nullptr, &data);
         }},
        {"vertices by block",
         [](const Pen& p) {
             const std::vector<ZxCmEntityColor> colors(8, kByBlock);
             ZxGiVertexData data;
             data.setTrueColors(colors.data());
             faces(p, nullptr, nullptr, &data);
         }},
        {"mesh",
         [](const Pen& p) {
             // Mesh points go row by row, not around the outline as for a polygon.
             const ZxGePoint3d points[] = {{2, 2, 0}, {18, 2, 0}, {2, 18, 0}, {18, 18, 0}};
             p.geometry.mesh(2, 2, points, nullptr, nullptr, nullptr, true);
         }},
        {"mesh of colored cells",
         [](const Pen& p) {
             const ZxGePoint3d points[] = {{2, 2, 0}, {10, 2, 0}, {18, 2, 0}, {2, 18, 0}, {10, 18, 0}, {18, 18, 0}};
             // Two rows of three points make (2 - 1) * (3 - 1) = 2 cells, so two colours are
             // enough.
             const ZxCmEntityColor colors[] = {kByLayer, kByBlock};
             ZxGiFaceData data;
             data.setTrueColors(colors);
             p.geometry.mesh(2, 3, points, nullptr, &data, nullptr, true);
         }},
        {"stroke text",
         [](const Pen& p) {
             p.geometry.text({2, 4, 0}, kUp, kX, L"E", -1, false, textStyle(10));
         }},
        {"TrueType text",
         [](const Pen& p) {
             p.geometry.text({2, 4, 0}, kUp, kX, L"E", -1, false, textStyle(14, L"DejaVu Sans"));
         }},
        {"bold strokes",
         [](const Pen& p) {
             p.traits.setLineWeight(100);
             p.geometry.text({4, 4, 0}, kUp, kX, L"A", -1, false, textStyle(10));
         }},
        {"wide polyline",
         [](const Pen& p) {
             ZxDbPolyline line;
             line.vertices = {{{2, 5}, 0, 3, 3}, {{18, 15}, 0, 3, 3}};
             p.geometry.pline(line);
         }},
        {"thin polyline",
         [](const Pen& p) {
             ZxDbPolyline line;
             line.vertices = {{{2, 5}, 0.5, 0, 0}, {{18, 15}, 0, 0, 0}, {{18, 2}, 0, 0, 0}};
             p.geometry.pline(line);
         }},
        {"hatch",
         [](const Pen& p) {
             ZxArray<ZxGiHatchPatternDefinition> lines;
             lines.append(ZxGiHatchPatternDefinition(0, 0, 0, 0, 2));
             ZxGiHatchPattern pattern;
             pattern.setPatternLines(lines);
             fillCircle(p, pattern);
         }},
        {"plain fill", [](const Pen& p) { fillCircle(p, ZxGiFill()); }},
        {"gradient",
         [](const Pen& p) {
             ZxArray<ZxCmColor> colors;
             colors.append(ZxCmColor(255, 128, 0));
             colors.append(ZxCmColor(0, 128, 255));
             ZxGiGradientFill gradient;
             gradient.setGradient(0, 0, 0, colors);
             fillCircle(p, gradient);
         }},
        {"image",
         [](const Pen& p) {
             // An image of 8 by 8 needs exactly these 64 pixels. They are static because only
             // their address is handed on, and so it stays good after the call.
             static const std::vector<uint32_t> pixels(64, 0xFFFF8000);
             p.geometry.image({8, 8, pixels.data()}, {2, 2, 0}, {16, 0, 0}, {0, 16, 0}, 0);
         }},
        {"render buffer",
         [](const Pen& p) {
             const float values[] = {2, 2, 0, 18, 2, 0, 2, 18, 0};
             // The pen may come without a world, and then nothing is drawn. The same holds for the
             // solids, the spline and the symbols below.
             if (p.world)
                 p.world->renderBuffer({.kind = 3, .valuesPerVertex = 3, .values = values, .valueCount = 9});
         }},
        {"box",
         [](const Pen& p) {
             if (p.world)
                 p.world->box({2, 2, 0}, {16, 0, 0}, {0, 16, 0}, {0, 0, 3});
         }},
        {"sphere",
         [](const Pen& p) {
             if (p.world)
                 p.world->sphere({10, 10, 0}, 8);
         }},
        {"cone",
         [](const Pen& p) {
             if (p.world)
                 p.world->cone({10, 10, 0}, {0, 0, 5}, 8);
         }},
        {"spline",
         [](const Pen& p) {
             ZxArray<ZxGePoint3d> points;
             for (const ZxGePoint3d& point : {ZxGePoint3d(2, 2, 0), ZxGePoint3d(10, 18, 0), ZxGePoint3d(18, 2, 0)})
                 points.append(point);
             ZxArray<double> knots;
             // A spline of degree 2 with 3 points needs 3 + 2 + 1 = 6 knots. Repeating each end
             // three times makes the curve start and end on the outer points; halfway it passes
             // (10, 10), below the middle point at y 18.
             for (const double knot : {0, 0, 0, 1, 1, 1})
                 knots.append(knot);
             if (p.world)
                 p.world->spline(2, points, knots, {}, 0);
         }},
        {"symbol",
         [](const Pen& p) {
             Cross cross;
             if (p.world)
                 p.world->symbol(cross);
         }},
        {"marked symbols",
         [](const Pen& p) {
             Cross cross;
             const int64_t markers[] = {1, 2};
             ZxGeMatrix3d places[2];
             // Only the scale and one shift are written; the other cells stay as a new matrix has
             // them. The diagonal from (2, 2) to (18, 18) becomes one from (1, 1) to (9, 9), and
             // the second place moves it by 9, to begin at (10, 1).
             for (ZxGeMatrix3d& place : places)
                 place(0, 0) = place(1, 1) = 0.5;
             places[1](0, 3) = 9;
             const ZxCmEntityColor colors[] = {kByLayer, kMagenta};
             if (p.world)
                 p.world->symbolWithTransforms(cross, 2, markers, places, colors);
         }},
        {"construction line", [](const Pen& p) { endless(p, true); }},
        {"ray", [](const Pen& p) { endless(p, false); }},
        {"bold line",
         [](const Pen& p) {
             p.traits.setLineWeight(200);
             straight(p);
         }},
        {"thick line",
         [](const Pen& p) {
             p.traits.setThickness(6);
             const ZxGePoint3d points[] = {{2, 8, 0}, {18, 8, 0}};
             const ZxGeVector3d aside(0, 1, 0);
             // Thickness goes along the normal. Pointing it up the y axis turns the line into a
             // strip from y 8 to 14, which shows from above; along z the strip would be seen
             // edge-on.
             p.geometry.polylineWithNormal(2, points, &aside, -1);
         }},
        {"dashed line",
         [](const Pen& p) {
             p.traits.setLineType(p.with.dashes);
             straight(p);
         }},
        {"line by block",
         [](const Pen& p) {
             p.traits.setTrueColor(kByBlock);
             p.traits.setLineWeight(-2);
             straight(p);
         }},
        {"line on another layer",
         [](const Pen& p) {
             p.traits.setLayer(p.with.otherLayer);
             straight(p);
         }},
        {"disc on another layer",
         [](const Pen& p) {
             p.traits.setLayer(p.with.otherLayer);
             // By layer is asked for after the layer was changed, so the colour has to follow the
             // other layer and not that of the entity.
             p.traits.setTrueColor(kByLayer);
             p.traits.setFillType(kFillAlways);
             disc(p);
         }},
        {"shell of a material",
         [](const Pen& p) {
             p.traits.setMaterial(p.with.material);
             faces(p, nullptr);
         }},
        {"half a disc",
         [](const Pen& p) {
             // The low byte is the opacity, 0x80 of 0xFF, about a half.
             p.traits.setTransparency(ZxCmTransparency(0x02000080));
             p.traits.setFillType(kFillAlways);
             disc(p);
         }},
        {"for picks only",
         [](const Pen& p) {
             p.traits.setSelectionGeom(true);
             straight(p);
             // Switched off again, so that the flag covers this line and nothing after it.
             p.traits.setSelectionGeom(false);
         }},
        {"text for picks only",
         [](const Pen& p) {
             p.traits.setSelectionGeom(true);
             p.geometry.text({2, 4, 0}, kUp, kX, L"E", -1, false, textStyle(14, L"DejaVu Sans"));
             p.traits.setSelectionGeom(false);
         }},
        {"clipped disc",
         [](const Pen& p) {
             ZxGiClipBoundary boundary;
             boundary.points.append({2, 2});
             // The disc reaches from x 2 to 18 and the box ends at 12, so only its right part is
             // cut off.
             boundary.points.append({12, 18});
             p.geometry.pushClipBoundary(&boundary);
             p.traits.setFillType(kFillAlways);
             disc(p);
             p.geometry.popClipBoundary();
         }},
        {"lines of colors",
         [](const Pen& p) {
             for (int i = 0; i < 4; ++i) {
                 p.traits.setTrueColor(std::array{kByLayer, kViolet, kByBlock, kMagenta}[size_t(i)]);
                 // The lines lie at y 4, 8, 12 and 16 with markers 1 to 4, so a pick can tell
                 // which of them was hit although one entity draws them all.
                 p.line({{2, 4.0 + 4 * i, 0}, {18, 4.0 + 4 * i, 0}}, i + 1);
             }
         }},
        {"bold dashes",
         [](const Pen& p) {
             p.traits.setLineWeight(40);
             p.traits.setLineType(p.with.dashes);
             p.line({{2, 2, 0}, {18, 2, 0}, {18, 18, 0}});
         }},
        {"half a bold line",
         [](const Pen& p) {
             p.traits.setTransparency(ZxCmTransparency(0x02000080));
             p.traits.setLineWeight(40);
             // The two pieces overlap at the sharp corner at (18, 2). If they were blended one
             // after the other, the corner would come out denser than the rest.
             p.line({{2, 2, 0}, {18, 2, 0}, {4, 18, 0}});
         }},
        {"dashed circle",
         [](const Pen& p) {
             p.traits.setLineType(p.with.dashes);
             disc(p);
         }},
        {"thick circle",
         [](const Pen& p) {
             // The wall rises towards the eye, so a view from straight above still shows a mere
             // circle and only a tilted one shows the wall.
             p.traits.setThickness(4);
             disc(p);
         }},
        {"half a shell",
         [](const Pen& p) {
             p.traits.setTransparency(ZxCmTransparency(0x02000080));
             faces(p, nullptr);
         }},
        {"dash-dot hatch",
         [](const Pen& p) {
             ZxArray<double> dashes;
             // A dash of 2, a gap of 1, a dot and a gap of 1: the pattern repeats after 4 units.
             for (const double dash : {2, -1, 0, -1})
                 dashes.append(dash);
             ZxArray<ZxGiHatchPatternDefinition> lines;
             lines.append(ZxGiHatchPatternDefinition(0.5, 0, 0, 0, 2, dashes));
             ZxGiHatchPattern pattern;
             pattern.setPatternLines(lines);
             fillCircle(p, pattern);
         }},
        {"line of everything by block",
         [](const Pen& p) {
             p.traits.setTrueColor(kByBlock);
             p.traits.setLineWeight(-2);
             // Transparency and line type join the colour and weight that "line by block" sets, so
             // the entity itself decides none of the four.
             p.traits.setTransparency(ZxCmTransparency(0x01000000));
             p.traits.setLineType(p.with.byBlock);
             straight(p);
         }},
        {"small nested part",
         [](const Pen& p) {
             // Scaling comes first, then the shift. The line of the part, from (2, 10) to (18,
             // 10), is halved and mirrored to (1, -5) and (9, -5), then moved to (6, 0) and (14,
             // 0).
             p.geometry.pushModelTransform(ZxGeMatrix3d::translation({5, 5, 0}) * ZxGeMatrix3d::scaling(0.5, -0.5, 1));
             p.geometry.draw(&part());
             p.geometry.popModelTransform();
         }},
        {"nested part", [](const Pen& p) { p.geometry.draw(&part()); }},
        {"mark facing the eye",
         [](const Pen& p) {
             p.geometry.pushOrientationTransform(1);
             p.line({{2, 2, 0}, {14, 2, 0}, {14, 8, 0}});
             p.geometry.text({2, 4, 0}, kUp, kX, L"E", -1, false, textStyle(10, L"DejaVu Sans"));
             // The orientation was pushed on the same stack as model transforms, so this is its
             // counterpart. Without it, whatever is drawn next would turn to the eye as well.
             p.geometry.popModelTransform();
         }},
        {"mark of one size",
         [](const Pen& p) {
             constexpr uint32_t inPixels = 2;
             const ZxGePoint3d corners[] = {{2, 4, 0}, {18, 4, 0}, {10, 18, 0}};
             // Must come before both shapes, as the polygon and the line are to keep their size
             // together when the view zooms.
             p.geometry.pushScaleTransform(inPixels, {2, 2, 1});
             p.traits.setFillType(kFillAlways);
             p.geometry.polygon(3, corners);
             p.line({{2, 2, 0}, {18, 2, 0}});
             p.geometry.popModelTransform();
         }},
    };
    return all;
}
