#include "together/Scene.h"

#include "host/ZxDbEntity.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc2d.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiFill.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldGeometry.h"

#include <algorithm>
#include <array>
#include <random>

namespace {

const ZxGeVector3d kX(1, 0, 0), kUp(0, 0, 1);

auto lines(std::vector<ZxGePoint2d> points) {
    return [points](ZxGiWorldDraw& draw, const ZxGePoint3d& corner) {
        std::vector<ZxGePoint3d> placed;
        for (const ZxGePoint2d& p : points)
            placed.push_back(corner + ZxGeVector3d(p.x, p.y, 0));
        draw.geometry().polylineWithNormal(uint32_t(placed.size()), placed.data(), nullptr, -1);
    };
}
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
        line.vertices = vertices;
        for (ZxDbPolyline::Vertex& vertex : line.vertices)
            vertex.point = {vertex.point.x + corner.x, vertex.point.y + corner.y};
        draw.geometry().pline(line);
    };
}

void fillCircle(ZxGiWorldDraw& draw, const ZxGePoint3d& corner, const ZxGiFill& fill) {
    draw.subEntityTraits().setFill(&fill);
    ZxGeCircArc2d circle({corner.x + 16, corner.y + 16}, 12);
    ZxArray<ZxGeCurve2d*> loop;
    loop.append(&circle);
    draw.geometry().edge(loop);
}

template <class Table>
int find(const Table& table, const std::string& name, std::string& unknown) {
    const auto found = std::ranges::find(table, name, [](const auto& entry) { return std::string(entry.name); });
    if (found != table.end())
        return int(found - table.begin());
    unknown = name;
    return 0;
}

constexpr std::array kLayouts{"apart", "in a block", "heaped", "piled", "printed", "traced"};

} // namespace

const std::vector<Thing>& things() {
    using Geometry = ZxGiWorldGeometry;
    using Point = ZxGePoint3d;
    static const std::vector<Thing> all{
        {"line", lines({{1, 8}, {31, 22}})},
        {"corner", lines({{1, 30}, {1, 1}, {30, 1}})},
        {"circle", round([](Geometry& g, const Point& at) { g.circle(at, 12, kUp); })},
        {"arc", round([](Geometry& g, const Point& at) { g.circularArc(at, 14, kUp, kX, 3, kArcSimple); })},
        {"stroke text", text(nullptr)},
        {"text", text(L"DejaVu Sans")},
        {"points", round([](Geometry& g, const Point& at) {
             std::vector<Point> points;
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
        {"box",
         [](ZxGiWorldDraw& draw, const Point& at) {
             draw.geometry().box(at + ZxGeVector3d(4, 4, 0), {22, 0, 0}, {0, 18, 0}, {0, 0, 8});
         },
         false, true},
        {"sphere", round([](Geometry& g, const Point& at) { g.sphere(at, 11); }), false, true},
        {"thick line",
         [](ZxGiWorldDraw& draw, const Point& at) {
             const Point ends[] = {at + ZxGeVector3d(2, 10, 0), at + ZxGeVector3d(28, 16, 0)};
             draw.subEntityTraits().setThickness(6);
             draw.geometry().polylineWithNormal(2, ends, &kUp, -1);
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
        {"plain fill", [](ZxGiWorldDraw& draw, const Point& at) { fillCircle(draw, at, ZxGiFill()); }, true},
    };
    return all;
}

const std::vector<Dress>& dresses() {
    const auto half = [](ZxDbEntity& entity) { entity.setTransparency(ZxCmTransparency(0x02000080)); };
    static const std::vector<Dress> all{
        {"plain", [](ZxDbEntity&, ZxDbObjectId) {}},
        {"bold", [](ZxDbEntity& entity, ZxDbObjectId) { entity.setLineWeight(60); }},
        {"dashed", [](ZxDbEntity& entity, ZxDbObjectId dashes) { entity.setLinetypeId(dashes); }},
        {"bold dashed",
         [](ZxDbEntity& entity, ZxDbObjectId dashes) {
             entity.setLineWeight(60);
             entity.setLinetypeId(dashes);
         }},
        {"half", [=](ZxDbEntity& entity, ZxDbObjectId) { half(entity); }, true},
        {"bold half",
         [=](ZxDbEntity& entity, ZxDbObjectId) {
             half(entity);
             entity.setLineWeight(60);
         },
         true},
    };
    return all;
}

const std::vector<Look>& looks() {
    using Style = ZxGiVisualStyle;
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
    constexpr bool kTilted = true, kMixes = true;
    const ZxCmColor violet(140, 60, 220);
    static const std::vector<Look> all{
        {"flat", of(Style::kFlat)},
        {"flat, tilted", of(Style::kFlat), kTilted},
        {"rendered", faces()},
        {"rendered, tilted", faces(), kTilted},
        {"hidden lines", lines(), false, kMixes},
        {"hidden lines shown", lines(std::pair(+Style::kEdgeDisplay, +Style::kHiddenEdges)), kTilted, kMixes},
        {"edges", faces(std::pair(+Style::kEdges, +Style::kFacetEdges)), kTilted, kMixes},
        {"isolines", faces(std::pair(+Style::kEdges, +Style::kIsolines)), kTilted, kMixes},
        {"silhouettes",
         faces(std::pair(+Style::kEdgeDisplay, +Style::kSilhouettes), std::pair(+Style::kSilhouetteWidth, 4)), kTilted,
         kMixes},
        {"violet edges",
         lines(std::pair(+Style::kEdgeModifiers, +Style::kOwnEdgeColor), std::pair(+Style::kEdgeColor, violet)), false,
         kMixes},
        {"overhanging",
         lines(std::pair(+Style::kEdgeModifiers, +Style::kOverhangs), std::pair(+Style::kEdgeOverhang, 4)), false,
         kMixes},
        {"clear faces",
         faces(std::pair(+Style::kFaceModifiers, +Style::kOwnFaceOpacity), std::pair(+Style::kFaceOpacity, 0.5)), false,
         kMixes},
        {"one color", faces(std::pair(+Style::kFaceColors, +Style::kOneColor), std::pair(+Style::kFaceColor, violet)),
         kTilted, kMixes},
        {"tinted", faces(std::pair(+Style::kFaceColors, +Style::kTinted), std::pair(+Style::kFaceColor, violet)), false,
         kMixes},
        {"pale", faces(std::pair(+Style::kFaceColors, +Style::kPale)), false, kMixes},
        {"faded", faces(std::pair(+Style::kColorStrength, 0.4)), false, kMixes},
        {"overridden", of(Style::kFlat, std::pair(+Style::kOverrideColor, violet)), false, kMixes},
        {"striped", faces(std::pair(+Style::kFaces, +Style::kStripedFaces)), kTilted, kMixes},
    };
    return all;
}

bool Scene::fits(const Thing& thing, const Dress& dress, const Look& look) const {
    if (layout < kPiled)
        return true;
    const bool isLit = look.style.trait(ZxGiVisualStyle::kFaces).asInt() == ZxGiVisualStyle::kMaterialFaces;
    return !thing.isBody && !look.mixes && // of bodies the higher one covers the others
           (layout == kPiled || (!dress.isSeenThrough && isLit == (layout == kTraced))) &&
           (layout != kTraced || thing.isArea);
}

Scene Scene::random(unsigned seed) {
    std::mt19937 random(seed);
    const auto below = [&](size_t n) { return int(random() % n); };
    Scene scene{Layout(seed % kLayouts.size()), 0, {}};
    const size_t area = size_t(std::ranges::find(things(), true, &Thing::isArea) - things().begin());
    do
        scene.look = below(looks().size());
    while (!scene.fits(things()[area], dresses()[0], looks()[size_t(scene.look)]));
    // Only things of a kind are drawn as one: every other scene has but a few.
    const std::array few{area, size_t(below(things().size())), size_t(below(things().size()))};
    const size_t count = scene.isPile() ? 6 : kColumns * kRows;
    while (scene.pieces.size() < count) {
        const size_t thing = seed % 2 ? few[size_t(below(few.size()))] : size_t(below(things().size()));
        const int dress = std::max(0, below(dresses().size() + 3) - 3);
        if (scene.fits(things()[thing], dresses()[size_t(dress)], looks()[size_t(scene.look)]))
            scene.pieces.push_back({int(thing), dress, int(scene.pieces.size())});
    }
    return scene;
}

Scene Scene::parse(const std::vector<std::string>& words, std::string& unknown) {
    Scene scene;
    const auto layout = std::ranges::find(kLayouts, words.at(0));
    if (layout == kLayouts.end())
        unknown = words[0];
    else
        scene.layout = Layout(layout - kLayouts.begin());
    scene.look = find(looks(), words.at(1), unknown);
    for (size_t i = 2; i + 2 < words.size(); i += 3)
        scene.pieces.push_back(
            {find(things(), words[i + 1], unknown), find(dresses(), words[i + 2], unknown), std::stoi(words[i])});
    return scene;
}

std::string Scene::name() const {
    std::string text = std::string("\"") + kLayouts[layout] + "\" \"" + looks()[size_t(look)].name + "\"";
    for (const Piece& piece : pieces)
        text += " " + std::to_string(piece.number) + " \"" + things()[size_t(piece.thing)].name + "\" \"" +
                dresses()[size_t(piece.dress)].name + "\"";
    return text;
}

ZxGePoint3d Scene::cornerOf(const Piece& piece) const {
    constexpr double kRim = (kCell - Thing::kSize) / 2.0;
    const double tall = looks()[size_t(look)].isTilted ? kTall : 1;
    if (isPile()) // some way from each other, so that all are seen
        return {kRim + (piece.number * 5 % 9 - 4) * 1.5, kRim * tall + (piece.number * 7 % 9 - 4) * 1.5, 0};
    return {kRim + piece.number % kColumns * kCell, (kRim + piece.number / kColumns * kCell) * tall, 0};
}

uint32_t Scene::colorOf(const Piece& piece) {
    constexpr std::array<uint32_t, 7> kColors{0xFF3020, 0x20C040, 0x4060FF, 0xF0D020, 0xE040E0, 0x30D0E0, 0xF08020};
    return kColors[size_t(piece.number) % kColors.size()];
}
