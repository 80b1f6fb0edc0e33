// Drawings as people make them: one kind of thing many times over, neighbours in other colours and on other layers.
// First picture, a moved camera, one edit, a pick and the memory, in place and with threads, beside a plain OpenGL
// program that draws the same lines and triangles from one buffer each, and beside the same drawing in one colour, line
// weight and linetype. Machine parts are drawn as in a workshop: edges, outlines, hidden edges dashed. Their first
// picture comes after a shaded one, and the camera goes around them. Times are those of work on all cores together:
// other programs hardly change them.
//
//     kinds_bench [kind or "all"] [count] [things to leave out: "threads", "one" (look)]
#include "HostWindow.h"
#include "Measure.h"
#include "PlainPicture.h"
#include "host/Spanlet.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiLightTraits.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxQorSelectionRequest.h"
#include "render/text/TextLayout.h"
#include "render/text/TextUtilities.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <malloc.h>
#include <map>
#include <numbers>
#include <string_view>

namespace {

using Point = ZxGePoint3d;
// Draws each kind of thing through one interface, Pen, with two makers behind it: PlainPen gathers
// vertices for a single OpenGL picture, HostPen calls the host's geometry. Drawing settles place,
// colour, line look and camera of thing number i, and runPlain() and runSystem() both ask it, so
// they show the same. main() picks the kinds, runs each with few and with many things, and print()
// sets every result beside the one it is measured against.
constexpr double kCell = 10;     ///< each thing has a square of its own
constexpr double kText = 1;      ///< height of capitals
constexpr double kHatchStep = 1; ///< between the lines of a hatch

/// What a kind draws with: a host's calls, or a plain program's buffers.
struct Pen {
    // One connected line through the points.
    virtual void lines(std::initializer_list<Point> points) = 0;
    // Sweep in radians, from the x axis on; 2 pi closes the circle.
    virtual void circle(const Point& middle, double radius, double sweep) = 0;
    virtual void area(const Point& low, double size) = 0;
    virtual void hatch(const Point& low, double size) = 0;
    virtual void box(const Point& low, double size) = 0;
    virtual void text(const Point& place) = 0;
    /// Each in another size: `number` tells which.
    virtual void turned(const Point& foot, int number) = 0;

protected:
    // Not virtual, and protected: nobody can delete a pen through this type. The pens live on the
    // stack.
    ~Pen() = default;
};

struct Kind {
    const char* name;
    int depth;     ///< of blocks around what is drawn; a block in a block is there twice
    int parts = 1; ///< entities, in the innermost block
    // A bare function pointer, so lambdas in the table may catch nothing. `part` runs from 0 to
    // parts - 1.
    void (*draw)(Pen& pen, const Point& at, int part);
    enum Look { kPlain, kDashed, kWide, kMixed, kMixedWide, kSolid, kWorkshop } look = kPlain;
    int weight = 1; ///< for how many things of other kinds each one stands

    bool isSolid() const { return look == kSolid || look == kWorkshop; }
    // kMixed gives its entities different weights too, but they are not displayed.
    bool showsWeights() const { return look == kWide || look == kMixedWide; }
};

/// How an entity draws its lines.
struct LineLook {
    // 0 leaves the entity's line weight unset.
    int weight;
    // A stroke above 0, a gap below 0, a dot at 0. Empty is a solid line.
    std::vector<double> dashes;
};
/// The first one has as many strokes as all have on average.
const LineLook lineLooks[] = {{50, {1, -0.5}}, {18, {}}, {35, {1.5, -0.5, 0, -0.5}}, {25, {0.5, -0.5}}, {70, {}}};
// These and the table above are never copied: addEntities() tells looks apart by their address.
const LineLook plainLook{50, {}}, dashedLook{0, {1, -0.5}};

// 20 parts reach 5.7 units to the right. With a height of 4 they stay clear of the second insert,
// which is 5 above.
void drawStroke(Pen& pen, const Point& at, int part) {
    pen.lines({{at.x + part * 0.3, at.y, 0}, {at.x + part * 0.3, at.y + 4, 0}});
}
void drawZigzag(Pen& pen, const Point& at, int) {
    pen.lines({at, {at.x + 2, at.y + 3, 0}, {at.x + 4, at.y, 0}, {at.x + 6, at.y + 3, 0}, {at.x + 8, at.y, 0}});
}
// At depth 1 this is the content of a block, so lines, arc and text of it are drawn by one entity.
void drawRoom(Pen& pen, const Point& at, int) {
    pen.lines({at, {at.x + 6, at.y, 0}, {at.x + 6, at.y + 5, 0}, {at.x, at.y + 5, 0}, at});
    pen.circle({at.x + 2, at.y, 0}, 1, std::numbers::pi / 2);
    pen.text({at.x + 1, at.y + 2, 0});
}

/// Rings of a turned part, from its foot up.
struct Ring {
    double radius, height;
};
constexpr int kRingCorners = 24;
// 97 and 89 have no common divisor, so a pair of height and width comes back after 8633 numbers.
// Number 100 gives top = 3.12 and wide = 1.022. Numbers must not be negative.
std::array<Ring, 8> ringsOf(int number) {
    const double top = 3 + number % 97 * 0.04, wide = 1 + number % 89 * 0.002;
    // Two rings of the same radius bound an upright wall, two at the same height a flat shoulder.
    return {{{2 * wide, 0},
             {2 * wide, 1},
             {wide, 1},
             {wide, top},
             {1.5 * wide, top},
             {1.5 * wide, top + 0.6},
             {0.8 * wide, top + 0.6},
             {0.5 * wide, top + 1.5}}};
}
// Both pens take their corners from here, so both draw the same body. Corner 6 of 24 is at 90
// degrees.
Point cornerOf(const Point& foot, const Ring& ring, int i) {
    const double angle = 2 * std::numbers::pi * i / kRingCorners;
    return foot + ZxGeVector3d(std::cos(angle) * ring.radius, std::sin(angle) * ring.radius, ring.height);
}

/// Neighbours are different things, as most often in drawings.
void drawOneOfMany(Pen& pen, const Point& at, int part) {
    // Goes by the column, which is found from the place, as the number of the thing is not known
    // here. Rounding guards against a quotient just below a whole number.
    switch (int(std::lround(at.x / kCell)) % 3) {
    case 0:
        return drawZigzag(pen, at, part);
    case 1:
        return pen.circle({at.x + 4, at.y + 4, 0}, 4, 2 * std::numbers::pi);
    default:
        return pen.area(at, 6);
    }
}

// Name, depth, parts, drawing, look and weight, in the order of the fields. The name is what the
// command line asks for. A kind of depth 0 must have one part, because addEntities() draws just
// part 0 of it. With a weight of 40, the 10,000 things asked for become 250 inserts.
const Kind kinds[] = {
    {"polylines", 0, 1, drawZigzag},
    {"dashed", 0, 1, drawZigzag, Kind::kDashed},
    {"wide", 0, 1, drawZigzag, Kind::kWide},
    {"pens", 0, 1, drawZigzag, Kind::kMixed},
    {"widepens", 0, 1, drawZigzag, Kind::kMixedWide},
    {"circles", 0, 1,
     [](Pen& pen, const Point& at, int) {
         pen.circle({at.x + 4, at.y + 4, 0}, 4, 2 * std::numbers::pi);
     }},
    {"areas", 0, 1, [](Pen& pen, const Point& at, int) { pen.area(at, 6); }},
    {"hatches", 0, 1, [](Pen& pen, const Point& at, int) { pen.hatch(at, 6); }},
    {"texts", 0, 1, [](Pen& pen, const Point& at, int) { pen.text(at); }},
    {"mixture", 0, 1, drawOneOfMany},
    {"inserts", 1, 20, drawStroke},
    {"nested", 2, 20, drawStroke},
    {"rooms", 1, 1, drawRoom},
    {"boxes", 0, 1, [](Pen& pen, const Point& at, int) { pen.box(at, 6); }, Kind::kSolid},
    {"bodies", 0, 1, [](Pen& pen, const Point& at, int) { pen.turned(at, int(at.x * 7 + at.y * 31)); }, Kind::kWorkshop,
     10},
    {"parts", 1, 4,
     [](Pen& pen, const Point& at, int part) {
         // Four bodies, two by two and 5 apart, numbered 0, 11, 22 and 33 so that their sizes
         // differ.
         pen.turned({at.x + part % 2 * 5, at.y + part / 2 * 5, 0}, part * 11);
     },
     Kind::kWorkshop, 40},
};
constexpr double kNestedAbove = 5; ///< the second insert in a block

// The one source of what is where and how it looks. It refers to its kind, which lies in the table
// and so outlives it.
struct Drawing {
    const Kind& kind;
    int count, across;
    bool inOneColor, haveLetters = false; ///< in the gaps between dashes

    // `this->count` is the count already divided by the weight, not the parameter; it has to be
    // declared before `across`. 10,000 things of weight 40 become 250 in rows of 16. There is at
    // least one.
    Drawing(const Kind& kind, int count, bool inOneColor)
        : kind(kind), count(std::max(1, count / kind.weight)), across(int(std::ceil(std::sqrt(this->count)))),
          inOneColor(inOneColor) {}
    // Row by row: with 16 across, number 17 stands at (10, 10).
    Point place(int i) const { return {i % across * kCell, i / across * kCell, 0}; }
    // An index into the palette, from 1 to 200, so neighbours in a row differ.
    int colorOf(int i) const { return inOneColor ? 3 : 1 + i % 200; }
    // Gives out references to the constants above, never to a copy. In one colour, the mixed kinds
    // keep to the first look.
    const LineLook& linesOf(int i) const {
        const bool areMixed = kind.look == Kind::kMixed || kind.look == Kind::kMixedWide;
        return areMixed                     ? lineLooks[inOneColor ? 0 : size_t(i) % std::size(lineLooks)]
               : kind.look == Kind::kDashed ? dashedLook
                                            : plainLook;
    }

    // The margin is needed for the height: 100 across are 1000 units, the view is 1400 wide and
    // thus 1050 high.
    double width() const { return across * kCell * 1.4; }
    bool isInPerspective() const { return kind.look == Kind::kSolid; }
    /// The camera moves that far: around machine parts, along all else.
    Point target(double way) const {
        // For machine parts the target stays in the middle, since toEye() turns the camera
        // instead.
        return {across * kCell / 2 + (kind.look == Kind::kWorkshop ? 0 : way), across * kCell / 2, 0};
    }
    /// Solids are seen from aside, all else from above.
    ZxGeVector3d toEye(double way) const {
        if (!kind.isSolid())
            return {0, 0, 10};
        // A way as long as the view is wide is one radian, so the usual step of a 500th turns by
        // 0.002. Height and distance of the eye stay the same.
        const double turn = kind.look == Kind::kWorkshop ? way / width() : 0;
        return ZxGeVector3d(-0.4 * std::cos(turn) + 0.7 * std::sin(turn), -0.7 * std::cos(turn) - 0.4 * std::sin(turn),
                            0.55) *
               (across * kCell);
    }
};

struct Result {
    // Edit and pick stay zero for the plain program, and print() then leaves out the ratio.
    Spent first, moved, edit, pick;
    double bytes = 0;
    bool hasMissed = false; ///< the picks found nothing
};

// Plain OpenGL

const std::string& roomName() {
    static const std::string name = "ROOM 12";
    return name;
}

// Turns the calls into one list of vertices and two lists of indices. Whoever uses it sets `color`
// and `look` before each thing; add() puts the colour into every vertex, and segment() reads the
// look.
struct PlainPen final : Pen {
    struct Vertex {
        // 16 bytes without gaps, as PlainPicture::setColoredVertices() reads them.
        float x, y, z;
        uint32_t color;
    };
    std::vector<Vertex> vertices;
    // Pairs for lines and triples for triangles, both numbers into `vertices`.
    std::vector<uint32_t> lineEnds, corners;
    uint32_t color = 0;
    const LineLook* look = &plainLook;
    bool areWide;
    // Units of the drawing for one pixel: a view of 1400 units gives about 1.09.
    double pixel = 1;

    explicit PlainPen(const Drawing& drawing)
        : areWide(drawing.kind.showsWeights()), pixel(drawing.width() / HostWindow::kWidth) {
        VYR::Text::TextStyle style;
        style.FontName = L"DejaVu Sans";
        // kText is the height of capitals, while the style wants that of the whole font.
        style.Height = VYR::Text::TextUtilities::CapHeightToHeight(style, float(kText));
        const std::wstring name(roomName().begin(), roomName().end());
        // The word is laid out and cut into triangles once; text() just copies it to each place.
        VYR::Text::TextLayout(style, name.c_str(), int(name.size()), true)
            .AddFaces(VYR::Text::Detail::Rough, m_textPoints, m_textCorners);
    }
    uint32_t add(const Point& p) {
        vertices.push_back({float(p.x), float(p.y), float(p.z), color});
        return uint32_t(vertices.size() - 1);
    }
    void segment(const Point& from, const Point& to) {
        const double length = (to - from).length();
        const ZxGeVector3d along = (to - from) * (1 / length);
        if (look->dashes.empty())
            return stroke(from, to);
        // The dashes begin anew at each segment. With 1 and -0.5, a length of 4 gives strokes from
        // 0 to 1, 1.5 to 2.5 and 3 to 4. At least one dash must not be 0, or `at` would never get
        // on.
        for (double at = 0; at < length;)
            for (const double dash : look->dashes) {
                // A dot becomes one pixel long, and the last stroke ends with the segment.
                if (dash >= 0 && at < length)
                    stroke(from + along * at, from + along * std::min(at + std::max(dash, pixel), length));
                at += std::abs(dash);
            }
    }
    void stroke(const Point& from, const Point& to) {
        // Of the mixed looks, those with 50, 35 and 70 become two triangles each; 18 and 25 stay
        // plain lines.
        if (areWide && look->weight > 25) {
            // At right angles to the stroke and one pixel long, so the band is two pixels wide.
            const ZxGeVector3d aside = ZxGeVector3d(from.y - to.y, to.x - from.x, 0) * (pixel / (to - from).length());
            const uint32_t first = add(from + aside);
            add(from - aside), add(to - aside), add(to + aside);
            for (const uint32_t corner : {0, 1, 2, 0, 2, 3})
                corners.push_back(first + corner);
        } else {
            lineEnds.push_back(add(from));
            lineEnds.push_back(add(to));
        }
    }
    void lines(std::initializer_list<Point> points) override {
        // Needs at least one point, as the loop ends one before the last.
        for (const Point* p = points.begin(); p + 1 != points.end(); ++p)
            segment(p[0], p[1]);
    }
    void circle(const Point& middle, double radius, double sweep) override {
        // 24 segments for a full circle, 6 for a quarter.
        const int count = int(std::ceil(24 * sweep / (2 * std::numbers::pi)));
        uint32_t last = add(middle + ZxGeVector3d(radius, 0, 0));
        for (int i = 1; i <= count; ++i) {
            const double angle = sweep * i / count;
            // Each vertex is shared by the two segments that meet there.
            const uint32_t next = add(middle + ZxGeVector3d(std::cos(angle), std::sin(angle), 0) * radius);
            lineEnds.insert(lineEnds.end(), {last, next});
            last = next;
        }
    }
    void face(const Point& corner, const ZxGeVector3d& u, const ZxGeVector3d& v) {
        const uint32_t first = add(corner);
        add(corner + u), add(corner + u + v), add(corner + v);
        for (const uint32_t i : {0, 1, 2, 0, 2, 3})
            corners.push_back(first + i);
    }
    void area(const Point& low, double size) override { face(low, {size, 0, 0}, {0, size, 0}); }
    void hatch(const Point& low, double size) override {
        // Lines falling to the right, clipped to the square: a size of 6 gives 11. at = 3 goes
        // from (0, 3) to (3, 0), at = 8 from (2, 6) to (6, 2).
        for (double at = kHatchStep; at < 2 * size; at += kHatchStep)
            segment({low.x + std::max(0.0, at - size), low.y + std::min(at, size), 0},
                    {low.x + std::min(at, size), low.y + std::max(0.0, at - size), 0});
    }
    void box(const Point& low, double size) override {
        const ZxGeVector3d x(size, 0, 0), y(0, size, 0), z(0, 0, size);
        const uint32_t own = color;
        const auto shade = [&](uint32_t part) {
            // Dims each channel by itself: 0xFF with part 3 becomes 191. It stands in for light,
            // so that the sides of the box can be told apart.
            color = 0xFF000000 | ((own >> 8 & 0xFF) * part / 4) << 8 | ((own & 0xFF) * part / 4) |
                    ((own >> 16 & 0xFF) * part / 4) << 16;
        };
        shade(4), face(low, x, y), face(low + z, x, y);
        shade(3), face(low, x, z), face(low + y, x, z);
        shade(2), face(low, y, z), face(low + x, y, z);
        // The caller's colour comes back, for whatever else the same thing draws.
        color = own;
    }
    void turned(const Point& foot, int number) override {
        const auto rings = ringsOf(number);
        // 8 rings of 24 corners, one ring after another, so the corner above is always 24 further
        // on.
        const uint32_t first = uint32_t(vertices.size()), end = first + kRingCorners * uint32_t(rings.size());
        for (const Ring& ring : rings)
            for (int i = 0; i < kRingCorners; ++i)
                add(cornerOf(foot, ring, i));
        for (uint32_t corner = first; corner < end; ++corner) {
            // The last corner of a ring goes back to its first: 23 is followed by 0.
            const uint32_t next =
                (corner - first) % kRingCorners + 1 < kRingCorners ? corner + 1 : corner + 1 - kRingCorners;
            lineEnds.insert(lineEnds.end(), {corner, next});
            // The top ring has nothing above it to be joined to.
            if (corner + kRingCorners < end)
                corners.insert(corners.end(),
                               {corner, next, next + kRingCorners, corner, next + kRingCorners, corner + kRingCorners});
        }
    }
    void text(const Point& place) override {
        const uint32_t first = uint32_t(vertices.size());
        for (size_t i = 0; i < m_textPoints.size(); i += 3)
            add({place.x + m_textPoints[i], place.y + m_textPoints[i + 1], 0});
        // The triangles count from the word's first vertex and are moved on to where this copy
        // begins.
        for (const uint32_t corner : m_textCorners)
            corners.push_back(first + corner);
    }

private:
    std::vector<float> m_textPoints;
    std::vector<uint32_t> m_textCorners;
};

// Writes out what the system shows by blocks: at depth 2 the content comes again 5 units above.
// Depths 0 and 1 both draw it once. For the depths in the table, up to 2, this matches
// addBlocks().
void drawContent(Pen& pen, const Kind& kind, const Point& at, int depth) {
    for (int part = 0; part < kind.parts; ++part)
        kind.draw(pen, at, part);
    if (depth > 1)
        drawContent(pen, kind, {at.x, at.y + kNestedAbove, 0}, depth - 1);
}

/// A matrix in OpenGL's order.
std::array<float, 16> cameraOf(const Drawing& drawing, double way) {
    const double w = drawing.width(), h = w * HostWindow::kHeight / HostWindow::kWidth;
    // Three axes at right angles, as the view has them. Seen from straight above, the z axis can't
    // tell which way is right, so the x axis is taken and y points up.
    const ZxGeVector3d back = drawing.toEye(way).normal(),
                       right = ZxGeVector3d(0, 1, 0).crossProduct(back).length() > 0.999
                                   ? ZxGeVector3d(1, 0, 0)
                                   : ZxGeVector3d(0, 0, 1).crossProduct(back).normal();
    const ZxGeVector3d up = back.crossProduct(right);
    const double distance = drawing.toEye(way).length();
    std::array<float, 16> m{};
    const Point target = drawing.target(way);
    const auto row = [&](size_t i, const ZxGeVector3d& axis, double scale, double add) {
        // Fills row i of the matrix, whose columns lie one after another in memory.
        m[i] = float(axis.x * scale), m[4 + i] = float(axis.y * scale), m[8 + i] = float(axis.z * scale);
        // Moves the target to `add`: to 0 for x, y and depth.
        m[12 + i] = float(add - (axis.x * target.x + axis.y * target.y + axis.z * target.z) * scale);
    };
    row(0, right, 2 / w, 0), row(1, up, 2 / h, 0);
    // What is nearer gets the smaller depth. Up to four widths of the view before and behind the
    // target fit into -1 to 1.
    row(2, back, -1 / (4 * drawing.width()), 0);
    if (drawing.isInPerspective())
        row(3, back, -1 / distance, 1);
    else
        m[15] = 1;
    return m;
}

Result runPlain(const Drawing& drawing) {
    Result result;
    // Read before the context is made, so its memory counts as well.
    const double before = residentBytes();
    PlainPicture picture(HostWindow::kWidth, HostWindow::kHeight);
    if (!picture.isThere())
        return result;
    // Must come before the first draw(), which places by a matrix.
    picture.useColors();
    GLsizei lineEnds = 0, corners = 0;
    const auto draw = [&](double shift) {
        picture.place(cameraOf(drawing, shift).data());
        picture.draw([&] {
            glDrawElements(GL_TRIANGLES, corners, GL_UNSIGNED_INT, nullptr);
            // Lines lie behind the triangles in the same buffer; the offset is in bytes, four for
            // each index. They are drawn second, so edges show on their faces.
            glDrawElements(GL_LINES, lineEnds, GL_UNSIGNED_INT, reinterpret_cast<const void*>(size_t(corners) * 4));
        });
    };
    result.first = spent([&] {
        PlainPen pen(drawing);
        for (int i = 0; i < drawing.count; ++i) {
            // The palette gives the colour, the top byte makes it opaque.
            pen.color = 0xFF000000 | ZxCmEntityColor::palette[drawing.colorOf(i)];
            pen.look = &drawing.linesOf(i);
            drawContent(pen, drawing.kind, drawing.place(i), drawing.kind.depth);
        }
        // Counted before the line ends are appended to the corners below, or the lines would be
        // drawn as triangles too.
        lineEnds = GLsizei(pen.lineEnds.size()), corners = GLsizei(pen.corners.size());
        picture.setColoredVertices(pen.vertices.data(), pen.vertices.size());
        pen.corners.insert(pen.corners.end(), pen.lineEnds.begin(), pen.lineEnds.end());
        picture.setIndices(pen.corners);
        draw(0);
    });
    double shift = 0;
    // A 500th of the width is 2.56 pixels; runSystem() takes the same steps.
    result.moved = leastSpent(7, [&] { draw(shift += drawing.width() / 500); });
    result.bytes = residentBytes() - before;
    return result;
}

// The system

struct HostPen final : Pen {
    // Keeps references to what the host handed over, so a pen is good for one call of onWorldDraw.
    explicit HostPen(ZxGiWorldDraw& draw) : m_geometry(draw.geometry()), m_traits(draw.subEntityTraits()) {}
    void lines(std::initializer_list<Point> points) override {
        m_geometry.polylineWithNormal(uint32_t(points.size()), points.begin(), nullptr, -1);
    }
    void circle(const Point& middle, double radius, double sweep) override {
        const ZxGeVector3d up(0, 0, 1);
        // Circles are outlines here, areas are filled; each sets the fill type itself and relies
        // on no call before it.
        m_traits.setFillType(kFillNever);
        // Tells the full circle, 6.28, from the quarter of 1.57 without comparing for equality.
        if (sweep > 6)
            m_geometry.circle(middle, radius, up);
        else
            m_geometry.circularArc(middle, radius, up, {1, 0, 0}, sweep, kArcSimple);
    }
    void area(const Point& low, double size) override {
        const Point corners[] = {
            low, {low.x + size, low.y, 0}, {low.x + size, low.y + size, 0}, {low.x, low.y + size, 0}};
        m_traits.setFillType(kFillAlways);
        m_geometry.polygon(4, corners);
    }
    void hatch(const Point& low, double size) override {
        ZxGiHatchPattern pattern;
        ZxArray<ZxGiHatchPatternDefinition> definitions;
        // The offset of (0.5, 0.5) is about 0.707 long, as far apart as the lines of
        // PlainPen::hatch(), which are 1 apart along y at 45 degrees.
        definitions.append(ZxGiHatchPatternDefinition(-std::numbers::pi / 4, 0, 0, kHatchStep / 2, kHatchStep / 2));
        pattern.setPatternLines(definitions);
        const ZxGePoint2d a(low.x, low.y), b(low.x + size, low.y), c(low.x + size, low.y + size),
            d(low.x, low.y + size);
        // `loop` points to these sides, so they have to last until edge() returns.
        ZxGeLineSeg2d sides[] = {{a, b}, {b, c}, {c, d}, {d, a}};
        ZxArray<ZxGeCurve2d*> loop;
        for (ZxGeLineSeg2d& side : sides)
            loop.append(&side);
        m_traits.setFill(&pattern);
        m_geometry.edge(loop);
        // What the entity draws next is without the pattern.
        m_traits.setFill(nullptr);
    }
    void box(const Point& low, double size) override { m_geometry.box(low, {size, 0, 0}, {0, size, 0}, {0, 0, size}); }
    void turned(const Point& foot, int number) override {
        std::vector<Point> points;
        std::vector<int32_t> faces;
        const auto rings = ringsOf(number);
        for (const Ring& ring : rings)
            for (int i = 0; i < kRingCorners; ++i)
                points.push_back(cornerOf(foot, ring, i));
        // Stops one ring below the top: 192 points give 168 faces with four corners.
        for (int32_t corner = 0; corner + kRingCorners < int32_t(points.size()); ++corner) {
            const int32_t next = (corner + 1) % kRingCorners ? corner + 1 : corner + 1 - kRingCorners;
            // A face is its number of corners, then the corners.
            faces.insert(faces.end(), {4, corner, next, next + kRingCorners, corner + kRingCorners});
        }
        // The foot is listed backwards and the top below forwards, from 168 to 191, so both turn
        // the same side outwards as the walls do.
        faces.push_back(kRingCorners);
        for (int32_t i = kRingCorners; i-- > 0;)
            faces.push_back(i);
        faces.push_back(kRingCorners);
        for (int32_t i = kRingCorners; i > 0; --i)
            faces.push_back(int32_t(points.size()) - i);
        m_geometry.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr,
                         nullptr, nullptr, false);
    }
    void text(const Point& place) override {
        // Made at the first text and shared by all later ones.
        static const ZxGiTextStyle style = [] {
            ZxGiTextStyle made;
            made.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
            made.setTextSize(kText);
            return made;
        }();
        const std::wstring name(roomName().begin(), roomName().end());
        m_geometry.text(place, {0, 0, 1}, {1, 0, 0}, name.c_str(), -1, false, style);
    }

private:
    ZxGiWorldGeometry& m_geometry;
    ZxGiSubEntityTraits& m_traits;
};

// Copies the pointer and the place, so the function can outlive the arguments, but the block must
// stay in its database. Each push has its pop, or what is drawn next would be moved as well.
auto insertOf(ZxDbBlockTableRecord* block, const Point& place) {
    return [=](ZxGiWorldDraw& draw) {
        draw.geometry().pushModelTransform(ZxGeMatrix3d::translation({place.x, place.y, 0}));
        draw.geometry().draw(block);
        draw.geometry().popModelTransform();
        return true;
    };
}

/// The block that the drawing's inserts show; null when its entities draw themselves.
ZxDbBlockTableRecord* addBlocks(ZxDbDatabase& db, const Kind& kind) {
    if (kind.depth == 0)
        return nullptr;
    ZxDbBlockTableRecord* block = db.addBlock(L"Content");
    for (int part = 0; part < kind.parts; ++part)
        db.addEntity(
            [&kind, part](ZxGiWorldDraw& draw) {
                HostPen pen(draw);
                // At the origin: the place comes from the transform of the insert that draws the
                // block.
                kind.draw(pen, {}, part);
                return true;
            },
            {}, block->objectId());
    // Each further level holds the one before it twice, 5 units apart. At depth 2 the 20 strokes
    // are there 40 times. The outermost block goes back to the caller.
    for (int depth = 1; depth < kind.depth; ++depth) {
        ZxDbBlockTableRecord* around = db.addBlock(L"Around");
        for (const double y : {0.0, kNestedAbove}) {
            auto insert = std::make_unique<ZxDbDrawn<ZxDbBlockReference>>();
            insert->onWorldDraw = insertOf(block, {0, y, 0});
            db.addEntity(std::move(insert), {}, around->objectId());
        }
        block = around;
    }
    return block;
}

// Gives back the entities' ids in the order of their numbers, for the edits. Colours go round by
// 200, layers by 20.
std::vector<ZxDbObjectId> addEntities(ZxDbDatabase& db, const Drawing& drawing) {
    std::array<ZxDbObjectId, 20> layers;
    for (size_t i = 0; i < layers.size(); ++i)
        layers[i] = db.addLayer((L"Layer " + std::to_wstring(i)).c_str(), ZxCmEntityColor(0xC3000001 + uint32_t(i)))
                        ->objectId();
    std::map<const LineLook*, ZxDbObjectId> linetypes;
    const auto linetypeOf = [&](const LineLook& look) {
        // A look that was not asked for before gets a null id here, and then its linetype. So each
        // is made once and only where it is used.
        ZxDbObjectId& id = linetypes[&look];
        if (id.isNull()) {
            ZxDbLinetypeTableRecord* linetype = db.addLinetype((L"Dashes " + std::to_wstring(look.weight)).c_str(), {});
            for (const double dash : look.dashes)
                if (drawing.haveLetters && dash < 0)
                    linetype->addSymbol(dash, linetype->objectId(), {L"GAS", 0.15, {}, -0.45, -0.075});
                else
                    linetype->addDash(dash);
            id = linetype->objectId();
        }
        return id;
    };
    ZxDbBlockTableRecord* block = addBlocks(db, drawing.kind);
    std::vector<ZxDbObjectId> ids;
    ids.reserve(size_t(drawing.count));
    for (int i = 0; i < drawing.count; ++i) {
        const Point place = drawing.place(i);
        // Shared by inserts and plain entities, which are of different types; what is set here
        // must fit both.
        const auto add = [&](auto entity) {
            entity->setColor(ZxCmEntityColor(0xC3000000 | uint32_t(drawing.colorOf(i))));
            const LineLook& look = drawing.linesOf(i);
            // A solid look keeps the linetype that an entity has from the start.
            if (!look.dashes.empty())
                entity->setLinetypeId(linetypeOf(look));
            if (look.weight > 0)
                entity->setLineWeight(look.weight);
            const ZxDbObjectId layer = layers[drawing.inOneColor ? 0 : size_t(i) % layers.size()];
            ids.push_back(db.addEntity(std::move(entity), layer)->objectId());
        };
        if (block) {
            auto insert = std::make_unique<ZxDbDrawn<ZxDbBlockReference>>();
            insert->onWorldDraw = insertOf(block, place);
            add(std::move(insert));
        } else {
            auto entity = std::make_unique<ZxDbDrawn<ZxDbEntity>>();
            // Copies the function and the place rather than refer to `drawing`, which the entity
            // need not know later.
            entity->onWorldDraw = [draw = drawing.kind.draw, place](ZxGiWorldDraw& worldDraw) {
                HostPen pen(worldDraw);
                draw(pen, place, 0);
                return true;
            };
            add(std::move(entity));
        }
    }
    return ids;
}

enum class Sun { kNone, kShines, kCastsShadows };

void addSun(ZxDbDatabase& db, bool castsShadows) {
    auto sun = std::make_unique<ZxDbDrawn<ZxDbLight>>();
    sun->type = kDistantLight;
    // The raw pointer stays right after std::move(sun), since the object itself doesn't move.
    // Asked with the traits of a distant light, the entity describes the light; asked with others,
    // it puts itself among the lights.
    sun->onSetAttributes = [entity = sun.get(), castsShadows](ZxGiDrawableTraits& traits) {
        if (auto* light = dynamic_cast<ZxGiDistantLightTraits*>(&traits)) {
            light->setLightDirection({0.5, 0.7, -0.8});
            ZxGiShadowParameters shadows;
            shadows.shadowsOn = castsShadows;
            light->setShadowParameters(shadows);
        } else {
            traits.addLight(entity->objectId());
        }
        return uint32_t(kEntity);
    };
    db.addEntity(std::move(sun));
}

ZxGiVisualStyle workshopDrawing() {
    using Style = ZxGiVisualStyle;
    Style style(Style::kFlat);
    style.setTrait(Style::kFaces, int(Style::kUnlitFaces));
    style.setTrait(Style::kFaceColors, int(Style::kBackgroundColor));
    style.setTrait(Style::kEdges, int(Style::kFacetEdges));
    // Neighbouring walls of a body with 24 corners meet at 15 degrees, below this angle, so the
    // lines between them aren't drawn as edges. The outline comes from the silhouettes.
    style.setTrait(Style::kCreaseAngle, 30.0);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes | Style::kHiddenEdges);
    style.setTrait(Style::kHiddenEdgePattern, int(Style::kDashed));
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(160, 160, 160));
    return style;
}

Result runSystem(const Drawing& drawing, bool isThreaded, Sun sun = Sun::kNone) {
    // Set before the window and its kernel are made.
    Spanlet::global()->setThreaded(isThreaded);
    Result result;
    HostWindow host;
    int seen = host.window.invalidations();
    /// As a host serves it: until the whole drawing shows.
    const auto draw = [&] {
        host.draw();
        // With threads, a frame may come before all is ready. Requests are served and the window
        // drawn again whenever it was invalidated; the loop ends when nothing new came and the
        // device is valid. In place, one draw is enough. The limit keeps a device that never
        // becomes valid from hanging the benchmark.
        for (int i = 0; isThreaded && i < 10000; ++i) {
            GetQorInternalServicesInstance()->runMainThreadRequests(2);
            if (host.window.invalidations() != seen) {
                seen = host.window.invalidations();
                host.draw();
            } else if (host.device->isValid()) {
                break;
            }
        }
    };
    const bool isSolid = drawing.kind.isSolid();
    const auto lookAt = [&](double way) {
        // The same eye, target and size as in cameraOf(), so both pictures show the same.
        const Point target = drawing.target(way);
        host.view->setView(target + drawing.toEye(way), target, isSolid ? ZxGeVector3d(0, 0, 1) : ZxGeVector3d(0, 1, 0),
                           drawing.width(), drawing.width() * HostWindow::kHeight / HostWindow::kWidth,
                           drawing.isInPerspective() ? ZxGsView::kPerspective : ZxGsView::kParallel);
    };
    if (isSolid)
        host.view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    GetQorInternalServicesInstance()->setLineWeightDisplay(host.device, drawing.kind.showsWeights());
    lookAt(0);
    const std::vector<ZxDbObjectId> ids = addEntities(host.db, drawing);
    if (sun != Sun::kNone)
        addSun(host.db, sun == Sun::kCastsShadows);
    if (drawing.kind.look == Kind::kWorkshop) {
        // The shaded picture comes first and is not timed: `first` below is then the change to
        // another style alone.
        host.addModelSpace();
        draw();
    }
    // Read after the entities are made, so their memory is not counted.
    const double before = residentBytes();
    result.first = spent([&] {
        if (drawing.kind.look == Kind::kWorkshop)
            host.view->setVisualStyle(workshopDrawing());
        else
            host.addModelSpace();
        draw();
    });
    result.bytes = residentBytes() - before;
    double shift = 0;
    result.moved = leastSpent(5, [&] {
        // Grows before it is used, so even the first run has a camera other than the frame before.
        lookAt(shift += drawing.width() / 500);
        draw();
    });
    size_t next = 0;
    result.edit = leastSpent(5, [&] {
        host.db.modify<ZxDbEntity>(ids[next += 7],
                                   [](ZxDbEntity& entity) { entity.setColor(ZxCmEntityColor(0xC3000002)); });
        draw();
    });
    ZxQorSelectionRequest request;
    int hits = 0;
    request.context = &hits;
    request.hit = [](void* context, ZxQorSelectionData*, GsSelectionHit*) {
        ++*static_cast<int*>(context);
        return false;
    };
    request.mode = 1;
    result.pick = leastSpent(5, [&] {
        // Five runs, five places: x from 300 to 700 in steps of 100.
        const int x = 300 + int(next++ % 5) * 100, y = 450;
        request.rect[0] = x, request.rect[1] = y, request.rect[2] = x + 12, request.rect[3] = y + 12;
        GetQorInternalServicesInstance()->select(host.view, request);
    });
    // Over all five runs together; a single empty place is not reported.
    result.hasMissed = hits == 0;
    return result;
}

void print(const char* name, const Result& result, const Result& beside) {
    const auto cell = [](double own, double other) {
        std::printf(" %9.2f", own);
        // Without a number to divide by, as for edits of the plain program, the column stays blank
        // but keeps its width.
        other > 0 ? std::printf(" %6.1f |", own / other) : std::printf("        |");
    };
    std::printf("  %-22s|", name);
    // Work on all cores is printed, not the time by the clock.
    for (const Spent Result::*what : {&Result::first, &Result::moved, &Result::edit, &Result::pick})
        cell((result.*what).work, (beside.*what).work);
    cell(result.bytes / 1e6, beside.bytes / 1e6);
    std::printf(result.hasMissed ? " the picks found nothing\n" : "\n");
    std::fflush(stdout);
    malloc_trim(0); // so that the next one's memory counts as its own
}

} // namespace

int main(int argc, char** argv) {
    // Comes before DBRMInit() and before any window is made.
    Spanlet::global()->config()->setEntry(L"QUOR_FullShadows", true);
    DBRMInit();
    const std::string_view wanted = argc > 1 ? argv[1] : "all";
    const auto isLeftOut = [&](std::string_view what) {
        // Looks from the third argument on. With fewer there is nothing to search, and nothing is
        // left out.
        return std::find(argv + std::min(argc, 3), argv + argc, what) != argv + argc;
    };
    std::printf("each beside the one in brackets\n%-24s| %-16s | %-16s | %-16s | %-16s | %-16s |\n", "",
                "first picture, ms", "moved camera, ms", "one edit, ms", "pick, ms", "memory, MB");
    for (const int count : argc > 2 ? std::vector{std::atoi(argv[2])} : std::vector{amount(10000), amount(100000)})
        for (const Kind& kind : kinds) {
            if (wanted != "all" && wanted != kind.name)
                continue;
            // Without what a few things take: mostly the making of shaders.
            const auto run = [&](auto&& show, bool inOneColor) {
                const Result few = show(Drawing(kind, 9, inOneColor));
                Result all = show(Drawing(kind, count, inOneColor));
                // If 9 things take 30 ms and all take 120, 90 are printed. Noise could make the
                // difference negative, hence the 0. The other results stay as measured.
                all.first.work = std::max(0.0, all.first.work - few.first.work);
                return all;
            };
            const auto inPlace = [](const Drawing& drawing) { return runSystem(drawing, false); };
            std::printf("%d %s\n", count, kind.name);
            const Result plain = run(runPlain, false);
            print("plain OpenGL", plain, {});
            // The yardstick for most rows that follow, so it is kept.
            const Result mixed = run(inPlace, false);
            print("system (plain)", mixed, plain);
            if (kind.look == Kind::kDashed)
                print("with letters (system)",
                      run(
                          [](Drawing drawing) {
                              // The drawing comes by value here, so the letters are in this copy
                              // alone.
                              drawing.haveLetters = true;
                              return runSystem(drawing, false);
                          },
                          false),
                      mixed);
            if (kind.look == Kind::kSolid) {
                const auto in = [&](Sun sun) {
                    return run([sun](const Drawing& drawing) { return runSystem(drawing, false, sun); }, false);
                };
                // Kept, because the row with shadows is set beside this one and shows what the
                // shadows add.
                const Result lit = in(Sun::kShines);
                print("in the sun (system)", lit, mixed);
                print("with shadows (sun)", in(Sun::kCastsShadows), lit);
            }
            if (!isLeftOut("threads"))
                print("threaded (system)", run([](const Drawing& drawing) { return runSystem(drawing, true); }, false),
                      mixed);
            if (!isLeftOut("one"))
                print("one look (system)", run(inPlace, true), mixed);
        }
}
