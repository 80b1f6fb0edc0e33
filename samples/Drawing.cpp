/*
 * Fills two databases, a flat in plan and a group of solids, with entities that are closures: each
 * holds its own data and issues its geometry when it is called with a drawing context. The plan is
 * built from layers, a door block and small drafting helpers, the solids from point and face lists
 * made by two shape builders. The closures keep a pointer to the Drawing for its offset, so it
 * must stay where it is for as long as the databases are drawn.
 */
#include "Drawing.h"

#include "Drafting.h"

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbMaterial.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiLightTraits.h"
#include "host/ZxGiMaterialTraits.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiVertexData.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

#include <array>
#include <cmath>
#include <functional>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;
using namespace Drafting;

ZxCmEntityColor rgb(uint8_t red, uint8_t green, uint8_t blue) {
    ZxCmEntityColor color;
    color.setRGB(red, green, blue);
    return color;
}

/// A shape of points and faces (a count and that many indices each, counter-clockwise seen from outside).
struct Shape {
    Points points;
    std::vector<int32_t> faces;
    std::vector<ZxGeVector3d> normals; ///< of the points, for round shapes

    // Writes the corner count before the indices, the form in which drawShape passes the list on.
    void face(std::initializer_list<int32_t> corners) {
        faces.push_back(int32_t(corners.size()));
        faces.insert(faces.end(), corners);
    }
};

/// A prism over a base given counter-clockwise.
Shape prism(const Points& base, double height) {
    // The points are the base ring, 0 to n - 1, followed by the top ring, n to 2n - 1. The faces
    // come in a fixed order, bottom, top, then sides, and drawSolids relies on it when it cuts the
    // top out of the slab.
    Shape shape;
    const auto n = int32_t(base.size());
    shape.points = base;
    for (const ZxGePoint3d& p : base)
        shape.points.push_back({p.x, p.y, p.z + height});
    shape.faces.push_back(n);
    // The bottom is seen from below, so its corners run backwards: 3, 2, 1, 0 for a base of four.
    for (int32_t i = n; i-- > 0;)
        shape.faces.push_back(i);
    shape.faces.push_back(n);
    for (int32_t i = 0; i < n; ++i)
        shape.faces.push_back(n + i);
    // For a base of four, side 0 is 0, 1, 5, 4 and side 3 wraps around to 3, 0, 4, 7.
    for (int32_t i = 0; i < n; ++i)
        shape.face({i, (i + 1) % n, n + (i + 1) % n, n + i});
    return shape;
}

/// A surface turned around an upright axis; the profile (radius, height) runs upwards.
Shape turned(const ZxGePoint3d& foot, const std::vector<std::array<double, 2>>& profile,
             const std::function<ZxGeVector3d(size_t ring, double angle)>& normal) {
    // 48 sides make steps of 7.5 degrees. Each ring of the profile adds 48 points, so point `side`
    // of a ring has the index ring * 48 + side. The ends are left open; a lid is a turned shape of
    // its own.
    constexpr int32_t kSides = 48;
    Shape shape;
    for (size_t ring = 0; ring < profile.size(); ++ring)
        for (int32_t side = 0; side < kSides; ++side) {
            const double angle = 2 * kPi * side / kSides;
            shape.points.push_back({foot.x + profile[ring][0] * std::cos(angle),
                                    foot.y + profile[ring][0] * std::sin(angle), foot.z + profile[ring][1]});
            shape.normals.push_back(normal(ring, angle));
        }
    for (int32_t ring = 0; ring + 1 < int32_t(profile.size()); ++ring)
        for (int32_t side = 0; side < kSides; ++side) {
            // The last side, 47, joins up with side 0 again, so no points are doubled at the seam.
            const int32_t next = (side + 1) % kSides, low = ring * kSides, high = low + kSides;
            // Each field between two rings becomes two triangles. Where a ring has radius 0, one
            // of them shrinks to nothing and the other still closes the surface.
            shape.face({low + side, low + next, high + next});
            shape.face({low + side, high + next, high + side});
        }
    return shape;
}

void drawShape(ZxGiWorldDraw& draw, const Shape& shape) {
    ZxGiVertexData vertices;
    vertices.setNormals(shape.normals.data());
    // The face count passed here is the length of the list with the corner counts in it, not the
    // number of faces: a prism over four corners has 6 faces and 30 entries. Shapes without
    // normals pass none.
    draw.geometry().shell(uint32_t(shape.points.size()), shape.points.data(), uint32_t(shape.faces.size()),
                          shape.faces.data(), nullptr, nullptr, shape.normals.empty() ? nullptr : &vertices, nullptr,
                          false);
}

} // namespace

Drawing::Drawing(const ZxGeVector3d& offset) : m_offset(offset) {
    drawPlan();
    drawSolids();
}

void Drawing::drawPlan() {
    // Wraps a piece of the plan in what all of them need: the shift by the offset and outlines
    // without filling. The piece is copied into the entity, so it must capture locals of this
    // method by value. Each push needs its pop, or the shift would reach whatever is drawn next.
    const auto add = [this](const ZxDbObject* layer, std::function<void(ZxGiWorldDraw&)> draw) {
        plan.addEntity(
            [this, draw](ZxGiWorldDraw& world) {
                world.geometry().pushModelTransform(ZxGeMatrix3d::translation(m_offset));
                world.subEntityTraits().setFillType(kFillNever);
                draw(world);
                world.geometry().popModelTransform();
                return true;
            },
            layer->objectId());
    };
    auto* sheet = plan.addLayer(L"Sheet", rgb(190, 195, 200));
    auto* grid = plan.addLayer(L"Grid", rgb(110, 125, 145));
    auto* walls = plan.addLayer(L"Walls", rgb(225, 225, 220));
    auto* doors = plan.addLayer(L"Doors", ZxCmEntityColor(0xC3000003));
    auto* windows = plan.addLayer(L"Windows", ZxCmEntityColor(0xC3000004));
    auto* furniture = plan.addLayer(L"Furniture", ZxCmEntityColor(0xC3000002));
    auto* names = plan.addLayer(L"Names", rgb(240, 235, 215));
    auto* measures = plan.addLayer(L"Dimensions", rgb(130, 190, 170));
    // Kept for the host, which leaves the dimensions out of a view by this id.
    dimensions = measures->objectId();
    const ZxDbObjectId axis = plan.addLinetype(L"Axis", {0.55, -0.12, 0.06, -0.12})->objectId();

    // Axes with their bubbles.
    const auto addAxis = [&](const ZxGePoint3d& from, const ZxGePoint3d& to, const ZxGePoint3d& bubble, wchar_t name) {
        add(grid, [=](ZxGiWorldDraw& draw) {
            // The line type holds for everything drawn after it, so it goes back to continuous
            // before the bubble and its letter.
            draw.subEntityTraits().setLineType(axis);
            line(draw, {from, to});
            draw.subEntityTraits().setLineType(plan.continuousLinetype());
            draw.geometry().circle(bubble, 0.4, ZxGeVector3d::kZAxis);
            label(draw, bubble, 0.38, {name});
        });
    };
    // Axes A to D stand at x = 0, 4, 8 and 12. The bubble's centre lies 0.4 beyond the line's end,
    // at 10.4 instead of 10.0, which is its radius, so the line just touches the circle.
    for (int i = 0; i < 4; ++i)
        addAxis({4.0 * i, -1.0, 0}, {4.0 * i, 10.0, 0}, {4.0 * i, 10.4, 0}, wchar_t(L'A' + i));
    // Axes 1 to 3 lie at y = 0, 4.5 and 9.
    for (int i = 0; i < 3; ++i)
        addAxis({-1.0, 4.5 * i, 0}, {13.0, 4.5 * i, 0}, {-1.4, 4.5 * i, 0}, wchar_t(L'1' + i));

    // Pieces of wall between the openings: outer walls 0.3, inner walls 0.15 thick. Their hatches start from the same
    // point and so run on from one to the next.
    const std::array<double, 4> pieces[] = {
        {-0.15, -0.15, 1.0, 0.15}, {3.0, -0.15, 5.0, 0.15},    {6.0, -0.15, 9.0, 0.15},     {11.0, -0.15, 12.15, 0.15},
        {-0.15, 8.85, 1.2, 9.15},  {3.2, 8.85, 5.2, 9.15},     {7.2, 8.85, 9.2, 9.15},      {11.2, 8.85, 12.15, 9.15},
        {-0.15, 0.15, 0.15, 8.85}, {11.85, 0.15, 12.15, 8.85}, {3.925, 4.575, 4.075, 8.85}, {7.925, 4.575, 8.075, 8.85},
        {0.15, 4.425, 2.6, 4.575}, {3.5, 4.425, 4.6, 4.575},   {5.5, 4.425, 9.0, 4.575},    {9.9, 4.425, 11.85, 4.575},
        {7.925, 0.15, 8.075, 2.6}, {7.925, 3.5, 8.075, 4.425}};
    // The gaps between the pieces have to match the doors and windows below. On y = 0, for
    // example, the gap from 1.0 to 3.0 holds a window and the one from 5.0 to 6.0 a door. Whoever
    // moves an opening changes both lists.
    for (const std::array<double, 4>& p : pieces)
        add(walls, [p](ZxGiWorldDraw& draw) {
            const Points corners = rectangle(p[0], p[1], p[2], p[3]);
            draw.subEntityTraits().setTrueColor(rgb(82, 88, 96));
            fill(draw, corners);
            draw.subEntityTraits().setTrueColor(rgb(225, 225, 220));
            hatch(draw, corners, 45, 0.16); // what comes later covers what came before
        });

    // A door is a block: its leaf, one long, and the quarter circle that it swings through.
    auto* door = plan.addBlock(L"Door");
    // This entity belongs to the block and doesn't go through `add`: the offset is already in
    // force where the block is inserted, and a second shift would move the doors away. That is why
    // it sets its fill type itself.
    plan.addEntity(
        [](ZxGiWorldDraw& draw) {
            draw.subEntityTraits().setFillType(kFillNever);
            line(draw, {{0, 0, 0}, {0, 1, 0}});
            // The normal points down, so the quarter turn runs clockwise from the tip of the leaf
            // at (0, 1) to (1, 0), the far side of the opening.
            draw.geometry().circularArc({0, 0, 0}, 1, ZxGeVector3d(0, 0, -1), ZxGeVector3d(0, 1, 0), kPi / 2,
                                        kArcSimple);
            return true;
        },
        doors->objectId(), door->objectId());
    // The point is the hinge. The block's leaf has length 1, so the width serves directly as its
    // scale.
    struct Opening {
        double x, y, width, degrees;
        bool mirrored;
    };
    for (const Opening& o :
         {Opening{5.0, 0.0, 1.0, 0, false}, Opening{2.6, 4.5, 0.9, 0, false}, Opening{4.6, 4.5, 0.9, 0, false},
          Opening{9.9, 4.5, 0.9, 0, true}, Opening{8.0, 2.6, 0.9, 90, false}})
        add(doors, [o, block = door->objectId()](ZxGiWorldDraw& draw) {
            // A negative x scale swings the door to the other side of its hinge: the one at 9.9
            // with width 0.9 closes the gap from 9.0 to 9.9.
            insert(draw, block, {o.x, o.y, 0}, o.degrees, o.mirrored ? -o.width : o.width, o.width);
        });

    // Start and end along x, then the y of the wall's middle line. The 0.15 to either side is half
    // the thickness of an outer wall.
    for (const std::array<double, 3>& w :
         {std::array<double, 3>{1.0, 3.0, 0}, {9.0, 11.0, 0}, {1.2, 3.2, 9}, {5.2, 7.2, 9}, {9.2, 11.2, 9}})
        add(windows, [w](ZxGiWorldDraw& draw) {
            outline(draw, rectangle(w[0], w[2] - 0.15, w[1], w[2] + 0.15));
            line(draw, {{w[0], w[2], 0}, {w[1], w[2], 0}});
        });

    // A table with chairs, beds, a kitchen counter, a sofa. The cushions have colours of their own.
    add(furniture, [](ZxGiWorldDraw& draw) {
        draw.geometry().circle({2.2, 2.2, 0}, 0.7, ZxGeVector3d::kZAxis);
        for (int chair = 0; chair < 4; ++chair) {
            // The chairs stand at 0, 90, 180 and 270 degrees, the first around (3.2, 2.2). Their
            // centres are 1.0 from the table's, which leaves 0.1 between its edge at 0.7 and a
            // chair that reaches 0.2 inwards.
            const double x = 2.2 + 1.0 * std::cos(chair * kPi / 2), y = 2.2 + 1.0 * std::sin(chair * kPi / 2);
            outline(draw, rectangle(x - 0.2, y - 0.2, x + 0.2, y + 0.2));
        }
    });
    for (double x : {0.6, 9.0})
        add(furniture, [x](ZxGiWorldDraw& draw) {
            outline(draw, rectangle(x, 6.4, x + 1.8, 8.5));
            line(draw, {{x, 7.8, 0}, {x + 1.8, 7.8, 0}});
            // Set after the bed's own lines, which therefore keep the colour of the layer.
            draw.subEntityTraits().setTrueColor(rgb(230, 120, 70));
            outline(draw, rectangle(x + 0.15, 7.95, x + 0.8, 8.35));
            outline(draw, rectangle(x + 1.0, 7.95, x + 1.65, 8.35));
        });
    add(furniture, [](ZxGiWorldDraw& draw) {
        outline(draw, rectangle(8.3, 0.4, 11.6, 1.0));
        draw.geometry().circle({10.8, 0.7, 0}, 0.2, ZxGeVector3d::kZAxis);
        // Only the two smaller circles take this colour; the counter and the first circle are
        // already drawn.
        draw.subEntityTraits().setColor(1);
        for (double x : {8.7, 9.2})
            draw.geometry().circle({x, 0.7, 0}, 0.16, ZxGeVector3d::kZAxis);
    });
    add(furniture, [](ZxGiWorldDraw& draw) {
        outline(draw, rectangle(4.6, 7.6, 7.4, 8.5));
        draw.subEntityTraits().setTrueColor(rgb(120, 140, 240));
        for (double x : {4.7, 5.6, 6.5})
            outline(draw, rectangle(x, 7.7, x + 0.8, 8.2));
    });

    struct Room {
        double x, y;
        const wchar_t *name, *area;
    };
    // The areas are plain text that nothing calculates, so they must be changed by hand along with
    // the walls. Bedroom 1 measures 3.775 by 4.275 between its walls, which gives 16.1.
    for (const Room& room :
         {Room{0.45, 3.7, L"LIVING", L"33.4 m\u00B2"}, Room{0.45, 5.8, L"BEDROOM 1", L"16.1 m\u00B2"},
          Room{4.45, 5.8, L"STUDY", L"16.4 m\u00B2"}, Room{8.45, 5.8, L"BEDROOM 2", L"16.1 m\u00B2"},
          Room{8.45, 3.7, L"KITCHEN", L"16.1 m\u00B2"}})
        add(names, [room](ZxGiWorldDraw& draw) {
            text(draw, {room.x, room.y, 0}, 0.26, room.name);
            text(draw, {room.x, room.y - 0.32, 0}, 0.17, room.area);
        });

    add(measures, [](ZxGiWorldDraw& draw) {
        for (double x : {0.0, 4.0, 8.0})
            dimension(draw, {x, 0, 0}, {x + 4, 0, 0}, -1.4);
        // The total of 12 gets a larger offset than the three parts of 4, so that the two rows
        // don't run into each other.
        dimension(draw, {0, 0, 0}, {12, 0, 0}, -2.1);
        for (double y : {0.0, 4.5})
            dimension(draw, {12, y, 0}, {12, y + 4.5, 0}, -1.5);
    });

    add(sheet, [](ZxGiWorldDraw& draw) {
        outline(draw, rectangle(-2.9, -4.3, 14.6, 11.5));
        // The title block fills the lower right corner of the frame. A line at -3.55 divides it,
        // and the lower row has cells that start at 8.2, 10.4 and 12.6; each text begins 0.2
        // further in, at 8.4, 10.6 and 12.8.
        outline(draw, rectangle(8.2, -4.3, 14.6, -2.6));
        line(draw, {{8.2, -3.55, 0}, {14.6, -3.55, 0}});
        for (double x : {10.4, 12.6})
            line(draw, {{x, -4.3, 0}, {x, -3.55, 0}});
        text(draw, {8.4, -3.2, 0}, 0.32, L"GROUND FLOOR PLAN", true);
        text(draw, {8.4, -4.05, 0}, 0.17, L"SCALE 1:100");
        text(draw, {10.6, -4.05, 0}, 0.17, L"SHEET A-101");
        text(draw, {12.8, -4.05, 0}, 0.17, L"REV. B");
    });
}

void Drawing::drawSolids() {
    // Counterpart of the plan's helper: colour and shape are copied into the entity, and a
    // material is set only if one was given.
    const auto add = [this](ZxCmEntityColor color, const Shape& shape, ZxDbObjectId material = {}) {
        solids.addEntity([this, color, shape, material](ZxGiWorldDraw& draw) {
            draw.geometry().pushModelTransform(ZxGeMatrix3d::translation(m_offset));
            draw.subEntityTraits().setTrueColor(color);
            if (!material.isNull())
                draw.subEntityTraits().setMaterial(material);
            drawShape(draw, shape);
            draw.geometry().popModelTransform();
            return true;
        });
    };
    // Makes the normals for a surface of constant slope. `up` is the upward part of a unit vector
    // and the rest goes outwards: 0 suits an upright wall, 1 a flat lid. It must lie between -1
    // and 1, or the root has no real value.
    const auto leaning = [](double up) {
        return [up](size_t, double angle) {
            const double flat = std::sqrt(1 - up * up);
            return ZxGeVector3d(flat * std::cos(angle), flat * std::sin(angle), up);
        };
    };
    const auto marble = [this](ZxCmEntityColor stone, ZxCmEntityColor veins) {
        auto texture = std::make_shared<ZxGiMarbleTexture>();
        texture->color1 = stone;
        texture->color2 = veins;
        texture->value1 = 0.7;
        texture->value2 = 0.15;
        auto material = std::make_unique<ZxDbDrawn<ZxDbMaterial>>();
        // The closure shares ownership of the texture, which therefore lives as long as the
        // material. The traits come in as their general type, and other kinds than material traits
        // are left untouched.
        material->onSetAttributes = [texture](ZxGiDrawableTraits& traits) {
            ZxGiMaterialMap map;
            map.setSource(2);
            map.setTexture(texture);
            if (auto* look = dynamic_cast<ZxGiMaterialTraits*>(&traits))
                look->setDiffuse(ZxGiMaterialColor(), map);
            return uint32_t(0);
        };
        // The pointer has been moved away, so the id is taken from what `add` returns.
        return solids.add(std::move(material), ZxDbObjectId())->objectId();
    };
    // A slab with tiles of two kinds of marble.
    Shape slab = prism(rectangle(-4, -4, 4, 4, -0.2), 0.2);
    // The list starts with the bottom, entries 0 to 4, and the top follows as 5 to 9. If it
    // stayed, it would lie at z = 0 in the same plane as the tiles, and both would compete for the
    // same pixels.
    slab.faces.erase(slab.faces.begin() + 5, slab.faces.begin() + 10); // the tiles are its upper face
    add(rgb(205, 200, 190), slab);
    // One shape for each kind of marble, because a material is set for a whole entity. Each gets
    // 32 of the 64 tiles.
    for (const bool dark : {false, true}) {
        Shape tiles;
        for (int i = 0; i < 64; ++i) {
            const int x = i % 8 - 4, y = i / 8 - 4;
            // The first tile, at (-4, -4), has the even sum -8 and is dark; its neighbour with -7
            // is light. Comparing the remainder with 0 also works for negative sums, where it can
            // be -1.
            if (((x + y) % 2 == 0) != dark)
                continue;
            // Read before the four corners are added, so it is the index of the first of them.
            const auto first = int32_t(tiles.points.size());
            for (const ZxGePoint3d& corner : rectangle(x, y, x + 1, y + 1))
                tiles.points.push_back(corner);
            tiles.face({first, first + 1, first + 2, first + 3});
        }
        add(dark ? rgb(150, 132, 115) : rgb(215, 210, 200), tiles,
            dark ? marble(rgb(150, 132, 115), rgb(110, 92, 80)) : marble(rgb(215, 210, 200), rgb(185, 178, 168)));
    }
    add(rgb(200, 70, 60), prism(rectangle(-3, -2.6, -1.2, -0.8), 1.8));
    add(rgb(90, 150, 90),
        prism({{0.6, 0.6, 0}, {3.0, 0.6, 0}, {3.0, 1.4, 0}, {1.4, 1.4, 0}, {1.4, 3.0, 0}, {0.6, 3.0, 0}}, 1.2));
    // Wall and lid are separate shapes, since points on the rim need two normals, one outwards and
    // one upwards. With shared points the edge would be shaded as if it were round.
    add(rgb(70, 120, 200), turned({-1.9, 1.8, 0}, {{0.9, 0}, {0.9, 2.4}}, leaning(0)));
    add(rgb(70, 120, 200), turned({-1.9, 1.8, 2.4}, {{0.9, 0}, {0, 0}}, leaning(1)));
    // 0.447 is the slope of the cone's normal: 1.1 / sqrt(1.1² + 2.2²), from its radius and its
    // height.
    add(rgb(230, 170, 50), turned({1.8, -1.8, 0}, {{1.1, 0}, {0.001, 2.2}}, leaning(0.447)));
    std::vector<std::array<double, 2>> circle;
    // 25 rings from the lowest point of a ball to the highest: ring 0 has radius 0 at height 0,
    // ring 12 radius 0.6 at height 0.6, ring 24 radius 0 again at height 1.2.
    for (int i = 0; i <= 24; ++i)
        circle.push_back({0.6 * std::sin(kPi * i / 24), 0.6 - 0.6 * std::cos(kPi * i / 24)});
    add(rgb(170, 90, 180), turned({-0.1, -0.4, 0}, circle, [](size_t ring, double angle) {
            // The same 24 steps as in the profile; both must change together. The normal points
            // straight down at ring 0, outwards at ring 12 and up at ring 24.
            const double tilt = kPi * double(ring) / 24;
            return ZxGeVector3d(std::sin(tilt) * std::cos(angle), std::sin(tilt) * std::sin(angle), -std::cos(tilt));
        }));

    auto spot = std::make_unique<ZxDbDrawn<ZxDbLight>>();
    spot->type = kSpotLight;
    // Serves two kinds of call. Light traits receive the light's properties; other traits get the
    // attributes of the base class, and the light is registered with them under its id. The plain
    // pointer is taken because `spot` is moved away below.
    spot->onSetAttributes = [this, entity = spot.get()](ZxGiDrawableTraits& traits) {
        if (auto* light = dynamic_cast<ZxGiSpotLightTraits*>(&traits)) {
            light->setOn(true);
            light->setIntensity(1.0);
            // From (-5, -6, 8) to the origin it is sqrt(125), about 11.2, so weakening with the
            // square of the distance leaves roughly 1160 of the 1200.
            light->setPhysicalIntensity(1200 * 11 * 11); // as bright where it arrives when it weakens on its way
            light->setLightColor(ZxCmColor(255, 240, 210));
            // No transform is pushed here, unlike for the solids, so position and target add the
            // offset themselves. Without it the light would stay behind when the drawing is moved.
            light->setPosition(ZxGePoint3d(-5, -6, 8) + m_offset);
            light->setTargetLocation(ZxGePoint3d(0, 0, 0) + m_offset);
            light->setHotspotAndFalloff(0.8, 1.1);
            ZxGiShadowParameters shadows;
            shadows.shadowsOn = true;
            shadows.shadowType = 1;
            shadows.softness = 3;
            light->setShadowParameters(shadows);
        } else {
            // The class name in the call selects the base's own version, whatever the object's
            // actual type is.
            entity->ZxDbLight::setAttributes(&traits); // its layer
            traits.addLight(entity->objectId());
        }
        return uint32_t(kEntity);
    };
    solids.addEntity(std::move(spot));

    auto gradient = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    gradient->type = kGradientBackground;
    // Acts on gradient traits alone; for other traits it changes nothing.
    gradient->onSetAttributes = [](ZxGiDrawableTraits& traits) {
        if (auto* sky = dynamic_cast<ZxGiGradientBackgroundTraits*>(&traits)) {
            sky->setColorTop(rgb(60, 85, 125));
            sky->setColorMiddle(rgb(150, 175, 205));
            sky->setColorBottom(rgb(235, 235, 230));
            sky->setHorizon(0.5);
            sky->setHeight(0.3);
        }
        return uint32_t(0);
    };
    // Added as a plain object, not as an entity among the solids. The host gives its id to the
    // view as a background.
    background = solids.add(std::move(gradient), ZxDbObjectId())->objectId();
}
