/*
 * Combines small drawings into test scenes and writes the scenes down as text. Four static tables
 * hold the building blocks, and a Scene and its pieces store only indices into them. random()
 * makes a scene from a seed and keeps the pieces that fits() accepts; name() turns the indices
 * into quoted names, and parse() finds the indices again from the split words. Place and colour
 * follow from a piece's number, the layout and the sight. Supplies creates the records that some
 * dresses refer to, so it has to exist before a dress is put on.
 */
#include "together/Scene.h"

#include "host/ZxDbDrawn.h"
#include "host/ZxDbEntity.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc2d.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiFill.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVertexData.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldGeometry.h"
#include "support/MaterialTools.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

namespace {

const ZxGeVector3d kX(1, 0, 0), kUp(0, 0, 1);

// Makes a drawing function of points relative to the thing's corner: {1, 8} at a corner of (100,
// 40, 0) is drawn at (101, 48, 0). The list is copied into the closure, because the static table
// keeps the function.
auto lines(std::vector<ZxGePoint2d> points) {
    return [points](ZxGiWorldDraw& draw, const ZxGePoint3d& corner) {
        std::vector<ZxGePoint3d> placed;
        for (const ZxGePoint2d& p : points)
            placed.push_back(corner + ZxGeVector3d(p.x, p.y, 0));
        draw.geometry().polylineWithNormal(uint32_t(placed.size()), placed.data(), nullptr, -1);
    };
}
// Takes a plain function pointer, so the lambdas passed in cannot capture. They get the middle of
// the thing, half of kSize from the corner both ways.
auto round(void (*draw)(ZxGiWorldGeometry&, const ZxGePoint3d& middle), bool isFilled = false) {
    return [=](ZxGiWorldDraw& to, const ZxGePoint3d& corner) {
        to.subEntityTraits().setFillType(isFilled ? kFillAlways : kFillNever);
        draw(to.geometry(), corner + ZxGeVector3d(Thing::kSize, Thing::kSize, 0) * 0.5);
    };
}
auto polygon(std::vector<ZxGePoint2d> points) {
    return [points](ZxGiWorldDraw& draw, const ZxGePoint3d& corner) {
        std::vector<ZxGePoint3d> placed;
        for (const ZxGePoint2d& p : points)
            placed.push_back(corner + ZxGeVector3d(p.x, p.y, 0));
        draw.subEntityTraits().setFillType(kFillAlways);
        draw.geometry().polygon(uint32_t(placed.size()), placed.data());
    };
}
// The face is kept as a pointer, so it has to live as long as the table, as a literal does. With a
// null face the style keeps the font it was built with.
auto text(const wchar_t* face) {
    return [=](ZxGiWorldDraw& draw, const ZxGePoint3d& corner) {
        ZxGiTextStyle style;
        style.setTextSize(14);
        if (face)
            style.setFont(face, true, false, 0, kPitchDefault, kFamilyDoNotCare);
        draw.geometry().text(corner + ZxGeVector3d(1, 8, 0), kUp, kX, L"HA", -1, false, style);
    };
}
auto polyline(std::vector<ZxDbPolyline::Vertex> vertices) {
    return [vertices](ZxGiWorldDraw& draw, const ZxGePoint3d& corner) {
        ZxDbPolyline line;
        // The captured list serves every draw, so a copy is moved. Only the points change; the
        // other members of a vertex stay.
        line.vertices = vertices;
        for (ZxDbPolyline::Vertex& vertex : line.vertices)
            vertex.point = {vertex.point.x + corner.x, vertex.point.y + corner.y};
        draw.geometry().pline(line);
    };
}

void fillCircle(ZxGiWorldDraw& draw, const ZxGePoint3d& corner, const ZxGiFill& fill) {
    draw.subEntityTraits().setFill(&fill);
    // With its middle 16 from the corner and a radius of 12 it covers 4 to 28 both ways. The loop
    // holds only its address, so it has to live until edge() returns.
    ZxGeCircArc2d circle({corner.x + 16, corner.y + 16}, 12);
    ZxArray<ZxGeCurve2d*> loop;
    loop.append(&circle);
    draw.geometry().edge(loop);
}

// Gives the position of a name in its table. A name that is not there is put into unknown and 0 is
// returned, which is a valid index too, so callers have to look at unknown. Success does not clear
// it, and of several unknown names the last one stays.
template <class Table>
int find(const Table& table, const std::string& name, std::string& unknown) {
    const auto found = std::ranges::find(table, name, [](const auto& entry) { return std::string(entry.name); });
    if (found != table.end())
        return int(found - table.begin());
    unknown = name;
    return 0;
}

constexpr std::array<uint32_t, 7> kColors{0xFF3020, 0x20C040, 0x4060FF, 0xF0D020, 0xE040E0, 0x30D0E0, 0xF08020};

// In the order of the Layout enumerators, since random() and parse() cast a position to a Layout
// and name() goes the other way.
constexpr std::array kLayouts{"apart", "in a block", "mirrored", "heaped", "piled", "printed", "traced"};
// Stands in the text where a piece's number would be, which is how parse() tells it from a piece.
constexpr const char* kFormerly = "formerly";

} // namespace

// Scenes store positions in this table, but name() writes names: reordering the entries keeps
// written scenes valid, yet changes what random() makes of a seed. At least one entry has to be an
// area, because random() tests looks and sights with the first of them.
const std::vector<Thing>& things() {
    using Geometry = ZxGiWorldGeometry;
    using Point = ZxGePoint3d;
    static const std::vector<Thing> all{
        {"line", lines({{1, 8}, {31, 22}})},
        {"corner", lines({{1, 30}, {1, 1}, {30, 1}})},
        {"coast", // more points than can be seen
         [](ZxGiWorldDraw& draw, const Point& at) {
             std::vector<Point> points;
             // 30 units in steps of 0.05 make about 600 points.
             for (double x = 1; x < 31; x += 0.05)
                 points.push_back(at + ZxGeVector3d(x, 16 + 10 * std::sin(x / 5) + std::sin(3 * x), 0));
             draw.geometry().polylineWithNormal(uint32_t(points.size()), points.data(), nullptr, -1);
         }},
        {"circle", round([](Geometry& g, const Point& at) { g.circle(at, 12, kUp); })},
        {"arc", round([](Geometry& g, const Point& at) { g.circularArc(at, 14, kUp, kX, 3, kArcSimple); })},
        {"stroke text", text(nullptr)},
        {"text", text(L"DejaVu Sans")},
        {"points", round([](Geometry& g, const Point& at) {
             std::vector<Point> points;
             // The remainder keeps the sign of i, so the eleven points lie on both sides of the
             // middle: -5 gives (-12.5, -8) and 5 gives (12.5, 8).
             for (int i = -5; i <= 5; ++i)
                 points.push_back(at + ZxGeVector3d(2.5 * i, i % 3 * 4, 0));
             g.polypoint(uint32_t(points.size()), points.data(), nullptr, nullptr);
         })},
        {"rounded polyline", polyline({{{2, 2}}, {{20, 2}, 0.4142}, {{30, 12}}, {{30, 30}}})},
        {"band", polyline({{{2, 8}, 0, 5, 5}, {{20, 8}, 0, 5, 5}, {{26, 28}, 0, 5, 5}})},
        {"triangle", polygon({{1, 1}, {31, 6}, {12, 31}}), true},
        {"rectangle", polygon({{3, 9}, {29, 9}, {29, 25}, {3, 25}}), true},
        {"disc", round([](Geometry& g, const Point& at) { g.circle(at, 13, kUp); }, true), true},
        {"sector", round([](Geometry& g, const Point& at) { g.circularArc(at, 15, kUp, kX, 4, kArcSector); }, true),
         true},
        {"face",
         [](ZxGiWorldDraw& draw, const Point& at) {
             const auto corner = [&](double x, double y) { return at + ZxGeVector3d(x, y, 0); };
             const Point points[] = {corner(6, 2), corner(30, 10), corner(20, 30), corner(2, 24)};
             const int32_t face[] = {4, 0, 1, 2, 3};
             draw.geometry().shell(4, points, 5, face, nullptr, nullptr, nullptr, nullptr, true);
         },
         true},
        {"pictured face",
         [](ZxGiWorldDraw& draw, const Point& at) {
             const Point points[] = {at + ZxGeVector3d(2, 2, 0), at + ZxGeVector3d(30, 4, 0),
                                     at + ZxGeVector3d(30, 30, 0), at + ZxGeVector3d(4, 28, 0)};
             const Point places[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
             const int32_t face[] = {4, 0, 1, 2, 3};
             ZxGiVertexData data;
             data.setMappingCoords(0, places);
             draw.geometry().shell(4, points, 5, face, nullptr, nullptr, &data, nullptr, true);
         },
         true},
        {"coloured faces",
         [](ZxGiWorldDraw& draw, const Point& at) {
             const auto corner = [&](double x, double y) { return at + ZxGeVector3d(x, y, 0); };
             const Point points[] = {corner(2, 4),  corner(16, 4),  corner(30, 4),
                                     corner(2, 28), corner(16, 28), corner(30, 28)};
             // Two quads that share the edge from point 1 to point 4, each a count and four
             // indices, ten numbers in all. The colours below belong to them in this order.
             const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
             const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC2A0F0A0), ZxCmEntityColor(0xC28040FF)};
             ZxGiFaceData data;
             data.setTrueColors(colors);
             draw.geometry().shell(6, points, 10, faces, nullptr, &data, nullptr, nullptr, true);
         },
         true},
        {"sign", // what lies on what within one entity
         [](ZxGiWorldDraw& draw, const Point& at) {
             draw.subEntityTraits().setFillType(kFillAlways);
             draw.geometry().circle(at + ZxGeVector3d(16, 16, 0), 15, kUp);
             // The circle is drawn in the colour the entity came with, the lines and the text in
             // this one: neither helper sets a colour, so it lasts until the next call.
             draw.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2FFFFFF));
             lines({{2, 5}, {30, 5}, {30, 27}})(draw, at);
             text(L"DejaVu Sans")(draw, at);
             draw.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2600000));
             polygon({{18, 14}, {30, 16}, {20, 26}})(draw, at);
         }},
        {"common part", // of all drawings
         [](ZxGiWorldDraw& draw, const Point& at) {
             // One drawable for the whole run, shared by the pieces that show this thing. It draws
             // itself at the origin, and the transform pushed below moves it to its place; without
             // the pop, whatever comes next would be moved as well.
             static ZxDbDrawn<ZxGiDrawable> part;
             part.onWorldDraw = [](ZxGiWorldDraw& to) { return lines({{2, 4}, {30, 4}, {16, 28}})(to, {}), true; };
             draw.geometry().pushModelTransform(ZxGeMatrix3d::translation({at.x, at.y, at.z}));
             draw.geometry().draw(&part);
             draw.geometry().popModelTransform();
         }},
        {"picture",
         [](ZxGiWorldDraw& draw, const Point& at) {
             // Two by two pixels stretched to 26 by 24 units, so a pixel covers 13 by 12.
             const uint32_t pixels[] = {0xFFFF8000, 0xFF00A0FF, 0xFFE0E0E0, 0xFF40C040};
             draw.geometry().image({2, 2, pixels}, at + ZxGeVector3d(3, 3, 0), {26, 0, 0}, {0, 24, 0}, 0);
         }},
        {"box",
         [](ZxGiWorldDraw& draw, const Point& at) {
             draw.geometry().box(at + ZxGeVector3d(4, 4, 0), {22, 0, 0}, {0, 18, 0}, {0, 0, 8});
         },
         false, true},
        {"sphere", round([](Geometry& g, const Point& at) { g.sphere(at, 11); }), false, true},
        {"thick line",
         [](ZxGiWorldDraw& draw, const Point& at) {
             const Point ends[] = {at + ZxGeVector3d(4, 6, 0), at + ZxGeVector3d(22, 24, 0)};
             // Of unit length, as 0.0784 + 0.9216 = 1, so the thickness of 8 is not scaled by it.
             const ZxGeVector3d leaning(0.28, 0, 0.96); // no view has to tell both its sides from its edge
             draw.subEntityTraits().setThickness(8);
             draw.geometry().polylineWithNormal(2, ends, &leaning, -1);
         },
         false, true},
        {"ellipse", round([](Geometry& g, const Point& at) {
             g.ellipticalArc(at, kUp, 14, 8, 0, 6.2831853071795862, 0.5, kArcSimple);
         })},
        {"hatch",
         [](ZxGiWorldDraw& draw, const Point& at) {
             ZxArray<ZxGiHatchPatternDefinition> lines;
             lines.append(ZxGiHatchPatternDefinition(0.5, 0, 0, 0, 3));
             ZxGiHatchPattern pattern;
             pattern.setPatternLines(lines);
             fillCircle(draw, at, pattern);
         }},
        {"gradient",
         [](ZxGiWorldDraw& draw, const Point& at) {
             ZxArray<ZxCmColor> colors;
             colors.append(ZxCmColor(250, 240, 30));
             colors.append(ZxCmColor(20, 60, 250));
             ZxGiGradientFill fill;
             fill.setGradient(0, 0.5, 0, colors);
             fillCircle(draw, at, fill);
         }},
        {"plain fill", [](ZxGiWorldDraw& draw, const Point& at) { fillCircle(draw, at, ZxGiFill()); }, true},
    };
    return all;
}

// Adds the records to the database and keeps only their ids, so the dresses made with them suit
// entities of the same database.
Supplies::Supplies(ZxDbDatabase& db) : dashes(db.addLinetype(L"Dashes", {4, -3})->objectId()) {
    for (size_t i = 0; i < layers.size(); ++i)
        layers[i] = db.addLayer(std::to_wstring(i).c_str())->objectId();
    auto& record = *db.addLinetype(L"Fence", {4});
    record.addSymbol(-3, db.textStyleTableId(), {L"x", 5, {}, 0, -2});
    record.addDash(-3);
    fence = record.objectId();
    // Puts a material into the database that answers setAttributes() by running describe. Captures
    // are by value, because the material outlives this constructor. The cast to a reference throws
    // if the traits are not those of a material.
    const auto material = [&](std::function<void(ZxGiMaterialTraits&)> describe) {
        auto made = std::make_unique<ZxDbDrawn<ZxDbMaterial>>();
        made->onSetAttributes = [=](ZxGiDrawableTraits& traits) {
            describe(dynamic_cast<ZxGiMaterialTraits&>(traits));
            return 0u;
        };
        return db.add(std::move(made), {})->objectId();
    };
    const auto pictured = [&](int autoTransform, double size) {
        ZxGiMapper mapper;
        mapper.setAutoTransform(autoTransform);
        mapper.setTransform(ZxGeMatrix3d::scaling(size, size, size));
        return material([=](ZxGiMaterialTraits& traits) {
            // Made when traits are first asked for and then shared by both pictured materials, as
            // they come from the same lambda. It has four squares of 8 by 8 pixels: (3, 10) has x
            // < 8 but not y < 8 and becomes 0x40FF40.
            static const std::wstring quarters = picture("quarters", 16, [](int x, int y) {
                return x < 8 ? (y < 8 ? 0xFF4040u : 0x40FF40u) : (y < 8 ? 0x4040FFu : 0xFFFFFFu);
            });
            traits.setDiffuse({}, mapOf(quarters, mapper));
        });
    };
    checkered = pictured(1, 16);
    fitted = pictured(2, 0.5);
    glass = material([](ZxGiMaterialTraits& traits) { traits.setOpacity(0.4, {}); });
}

// Entry 0 has to stay a dress without a special kind: random() picks it more often and tests looks
// and sights with it, and one that is seen through would never pass for a printed or traced scene.
// Clipped and erased do nothing to the entity and differ from plain by their kind only.
const std::vector<Dress>& dresses() {
    // The entries copy these helpers with [=]. A reference would dangle, as the table is static
    // and the helpers end with the first call.
    const auto half = [](ZxDbEntity& entity) { entity.setTransparency(ZxCmTransparency(0x02000080)); };
    const auto bold = [](ZxDbEntity& entity) { entity.setLineWeight(60); };
    static const std::vector<Dress> all{
        {"plain", [](ZxDbEntity&, const Supplies&) {}},
        {"bold", [=](ZxDbEntity& entity, const Supplies&) { bold(entity); }},
        {"dashed", [](ZxDbEntity& entity, const Supplies& with) { entity.setLinetypeId(with.dashes); }},
        {"bold dashed",
         [=](ZxDbEntity& entity, const Supplies& with) {
             bold(entity);
             entity.setLinetypeId(with.dashes);
         }},
        {"heavy", [](ZxDbEntity& entity, const Supplies&) { entity.setLineWeight(80); }},
        {"fenced", [](ZxDbEntity& entity, const Supplies& with) { entity.setLinetypeId(with.fence); }},
        {"as its layer", [](ZxDbEntity& entity, const Supplies&) { entity.setColor(ZxCmEntityColor(0xC0000000)); }},
        {"half", [=](ZxDbEntity& entity, const Supplies&) { half(entity); }, Dress::kSeenThrough},
        {"bold half",
         [=](ZxDbEntity& entity, const Supplies&) {
             half(entity);
             bold(entity);
         },
         Dress::kSeenThrough},
        {"glass", [](ZxDbEntity& entity, const Supplies& with) { entity.setMaterialId(with.glass); },
         Dress::kSeenThrough},
        {"checkered", [](ZxDbEntity& entity, const Supplies& with) { entity.setMaterialId(with.checkered); },
         Dress::kOfMaterial},
        {"fitted", [](ZxDbEntity& entity, const Supplies& with) { entity.setMaterialId(with.fitted); },
         Dress::kOfMaterial},
        {"clipped", [](ZxDbEntity&, const Supplies&) {}, Dress::kClipped},
        {"heavy clipped", [=](ZxDbEntity& entity, const Supplies&) { entity.setLineWeight(100); }, Dress::kClipped},
        {"erased", [](ZxDbEntity&, const Supplies&) {}, Dress::kErased},
    };
    return all;
}

const std::vector<Look>& looks() {
    using Style = ZxGiVisualStyle;
    // Builds a style of the given type and sets the pairs from left to right, so a look's own
    // traits are applied after the common ones that lines() puts first.
    const auto of = [](int type, auto... traits) {
        Style style(type);
        (style.setTrait(traits.first, traits.second), ...);
        return style;
    };
    const auto lines = [&](auto... traits) {
        return of(Style::kFlat, std::pair(+Style::kFaces, +Style::kUnlitFaces),
                  std::pair(+Style::kFaceColors, +Style::kBackgroundColor),
                  std::pair(+Style::kEdges, +Style::kFacetEdges), traits...);
    };
    const auto faces = [&](auto... traits) { return of(Style::kRendered, traits...); };
    // Marks looks that fits() keeps out of piled, printed and traced scenes.
    constexpr bool kMixes = true;
    const ZxCmColor violet(140, 60, 220);
    static const std::vector<Look> all{
        {"flat", of(Style::kFlat)},
        {"rendered", faces()},
        {"hidden lines", lines(), kMixes},
        {"hidden lines shown", lines(std::pair(+Style::kEdgeDisplay, +Style::kHiddenEdges)), kMixes},
        {"edges", faces(std::pair(+Style::kEdges, +Style::kFacetEdges)), kMixes},
        {"isolines", faces(std::pair(+Style::kEdges, +Style::kIsolines)), kMixes},
        {"silhouettes",
         faces(std::pair(+Style::kEdgeDisplay, +Style::kSilhouettes), std::pair(+Style::kSilhouetteWidth, 4)), kMixes},
        {"violet edges",
         lines(std::pair(+Style::kEdgeModifiers, +Style::kOwnEdgeColor), std::pair(+Style::kEdgeColor, violet)),
         kMixes},
        {"overhanging",
         lines(std::pair(+Style::kEdgeModifiers, +Style::kOverhangs), std::pair(+Style::kEdgeOverhang, 4)), kMixes},
        {"gaps", lines(std::pair(+Style::kEdgeModifiers, +Style::kLeavesGaps), std::pair(+Style::kHaloGap, 3)), kMixes},
        {"intersections",
         faces(std::pair(+Style::kEdgeDisplay, +Style::kIntersections), std::pair(+Style::kIntersectionColor, violet)),
         kMixes},
        {"clear faces",
         faces(std::pair(+Style::kFaceModifiers, +Style::kOwnFaceOpacity), std::pair(+Style::kFaceOpacity, 0.5)),
         kMixes},
        {"one color", faces(std::pair(+Style::kFaceColors, +Style::kOneColor), std::pair(+Style::kFaceColor, violet)),
         kMixes},
        {"tinted", faces(std::pair(+Style::kFaceColors, +Style::kTinted), std::pair(+Style::kFaceColor, violet)),
         kMixes},
        {"pale", faces(std::pair(+Style::kFaceColors, +Style::kPale)), kMixes},
        {"faded", faces(std::pair(+Style::kColorStrength, 0.4)), kMixes},
        {"overridden", of(Style::kFlat, std::pair(+Style::kOverrideColor, violet)), kMixes},
        {"striped", faces(std::pair(+Style::kFaces, +Style::kStripedFaces)), kMixes},
    };
    return all;
}

// The flags follow in the order of the constants below, then comes the distance. cornerOf()
// multiplies the cell by it, so from afar the pieces lie three times as far apart.
const std::vector<Sight>& sights() {
    constexpr bool kTilted = true, kNear = true, kCut = true, kLamp = true;
    static const std::vector<Sight> all{
        {"from above"},
        {"tilted", kTilted},
        {"near", false, kNear},
        {"cut", false, false, kCut},
        {"by a lamp", kTilted, false, false, kLamp},
        {"near, tilted", kTilted, kNear},
        {"near, tilted and cut", kTilted, kNear, kCut},
        {"from afar", false, false, false, false, 3},
    };
    return all;
}

// Tells whether a piece can be shown with the layout, look and sight of this scene, whose indices
// have to be valid. A box seen from above fits when laid out apart or heaped, but not when piled,
// printed or traced, because it is a body.
bool Scene::fits(const Piece& piece) const {
    const Thing& thing = things()[size_t(piece.thing)];
    const Dress& dress = dresses()[size_t(piece.dress)];
    const Look& look = looks()[size_t(this->look)];
    const Sight& sight = sights()[size_t(this->sight)];
    const bool isLit = look.style.trait(ZxGiVisualStyle::kFaces).asInt() == ZxGiVisualStyle::kMaterialFaces;
    // Relies on the enumerators before kHeaped being the layouts of separate pieces. A near eye is
    // allowed there only if it is not tilted, and with neither bodies nor lit faces.
    if (layout < kHeaped) // alone, an eye that is near stands elsewhere
        return !sight.isNear || (!sight.isTilted && !thing.isBody && !isLit);
    if (layout == kHeaped)
        return true;
    // Printed scenes need an unlit look and traced ones a lit look, and both refuse what is seen
    // through; traced scenes take areas only. For piled ones the first two conditions are all.
    return !thing.isBody && !look.mixes && // of bodies the higher one covers the others
           (layout == kPiled || (dress.kind != Dress::kSeenThrough && isLit == (layout == kTraced))) &&
           (layout != kTraced || thing.isArea);
}

// The same seed gives the same scene with any standard library: the sequence of mt19937 is fixed,
// and a plain remainder is taken where the results of a library distribution could differ. An
// added or moved call to below() changes whatever is drawn after it.
Scene Scene::random(unsigned seed) {
    std::mt19937 random(seed);
    const auto below = [&](size_t n) { return int(random() % n); };
    Scene scene;
    // Seven seeds in a row, such as 0 to 6, cover each layout once.
    scene.layout = Layout(seed % kLayouts.size());
    const int area = int(std::ranges::find(things(), true, &Thing::isArea) - things().begin());
    // Draws again until the first area in the plain dress fits. This lets the loop over the pieces
    // end, since a piece that fits can then be drawn in every scene; few holds area for the same
    // reason.
    do {
        scene.look = below(looks().size());
        scene.sight = below(sights().size());
    } while (!scene.fits({area, 0, 0}));
    // Only things of a kind are drawn as one: every other scene has but a few.
    const std::array few{area, below(things().size()), below(things().size())};
    const auto any = [&](int number) {
        const int thing = seed % 2 ? few[size_t(below(few.size()))] : below(things().size());
        // With 15 dresses, below(18) - 3 runs from -3 to 14, and the four values up to 0 all mean
        // plain.
        return Piece{thing, std::max(0, below(dresses().size() + 3) - 3), number};
    };
    const size_t count = scene.isPile() ? 6 : kColumns * kRows;
    // A piece that does not fit is dropped and its number tried again, so the numbers run from 0
    // without gaps.
    while (scene.pieces.size() < count)
        if (const Piece piece = any(int(scene.pieces.size())); scene.fits(piece))
            scene.pieces.push_back(piece);
    // About one scene in three gets former pieces, with numbers 1 to 3 apart, such as 0, 2, 3, 6.
    // They share numbers, and so places, with present pieces and are not asked whether they fit.
    if (below(3) == 0)
        for (size_t i = 0; i < count; i += 1 + size_t(below(3)))
            scene.former.push_back(any(int(i)));
    return scene;
}

// Reads the words of name() without their quotes: layout, look, sight, then number, thing and
// dress of each piece. at() throws if one of the first three is absent, and stoi() if a number
// cannot be read. After an unknown name the scene holds a stopgap, entry 0 or the initial layout,
// so callers have to check unknown before they use it.
Scene Scene::parse(const std::vector<std::string>& words, std::string& unknown) {
    Scene scene;
    const auto layout = std::ranges::find(kLayouts, words.at(0));
    if (layout == kLayouts.end())
        unknown = words[0];
    else
        scene.layout = Layout(layout - kLayouts.begin());
    scene.look = find(looks(), words.at(1), unknown);
    scene.sight = find(sights(), words.at(2), unknown);
    std::vector<Piece>* to = &scene.pieces;
    for (size_t i = 3; i + 2 < words.size(); i += 3) {
        // From this word on pieces go to former. It takes up a word of its own, which shifts the
        // groups of three by one: after a single piece it is word 6 and the next number is word 7.
        if (words[i] == kFormerly) {
            to = &scene.former;
            ++i;
        }
        to->push_back(
            {find(things(), words[i + 1], unknown), find(dresses(), words[i + 2], unknown), std::stoi(words[i])});
    }
    return scene;
}

// Gives for example "apart" "flat" "from above" 0 "line" "plain". The quotes keep names with
// blanks together, and the blank before the first part is cut off at the end.
std::string Scene::name() const {
    const auto quoted = [](const std::string& name) { return " \"" + name + "\""; };
    std::string text =
        quoted(kLayouts[layout]) + quoted(looks()[size_t(look)].name) + quoted(sights()[size_t(sight)].name);
    const auto list = [&](const std::vector<Piece>& pieces) {
        for (const Piece& piece : pieces)
            text += " " + std::to_string(piece.number) + quoted(things()[size_t(piece.thing)].name) +
                    quoted(dresses()[size_t(piece.dress)].name);
    };
    list(pieces);
    if (!former.empty())
        text += std::string(" ") + kFormerly;
    list(former);
    return text.substr(1);
}

// Where the drawing function of a piece starts, in units of the drawing. rim centres the thing in
// its cell, and a tilted sight stretches the rows by kTall. The whole-number division gives the
// row: number kColumns begins row 1 at column 0.
ZxGePoint3d Scene::cornerOf(const Piece& piece) const {
    const Sight& from = sights()[size_t(sight)];
    const int cell = kCell * from.distance;
    const double rim = (cell - Thing::kSize) / 2.0, tall = from.isTilted ? kTall : 1;
    // 5 and 7 share no factor with 9, so the first nine numbers get different shifts between -6
    // and 6: 0 gives (-6, -6), 1 gives (1.5, 4.5) and 2 gives (-4.5, 1.5).
    if (isPile()) // some way from each other, so that all are seen
        return {rim + (piece.number * 5 % 9 - 4) * 1.5, rim * tall + (piece.number * 7 % 9 - 4) * 1.5, 0};
    return {rim + piece.number % kColumns * cell, (rim + piece.number / kColumns * cell) * tall, 0};
}

// The corner of a number's cell in the picture. Rows run against those of cornerOf(): number 0 has
// the lowest y there and the highest here. Mirroring swaps column 0 with kColumns - 1. The cell
// stays kCell whatever the distance.
Scene::Place Scene::placeOf(int number) const {
    const int column = number % kColumns;
    return {(layout == kMirrored ? kColumns - 1 - column : column) * kCell, (kRows - 1 - number / kColumns) * kCell};
}

// Repeats after seven numbers: 0 and 7 share a colour, while the six pieces of a random pile all
// differ.
uint32_t Scene::colorOf(int number) { return kColors[size_t(number) % kColors.size()]; }
