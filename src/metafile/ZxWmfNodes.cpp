// Painters of points, lines and areas; text and pictures have files of their own.

#include "metafile/ZxWmfNodes.h"

#include "common/GsColorMath.h"
#include "common/GsNames.h"
#include "frame/agents/GsHiddenEdges.h"
#include "frame/agents/GsLineWeightResolver.h"
#include "host/GsWmfPainterBuilder.h"
#include "render/device/ADrawContext.h"
#include "render/device/GeometryCodes.h"
#include "render/effects/StockEffects.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StyleParameters.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshReader.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/ImageNode2.h"
#include "render/scene/TraversalState.h"
#include "render/text/SingleTextNode.h"
#include "rendernodes/GsHatchRenderNode.h"
#include "rendernodes/highlight/GsHighlightRenderNode.h"
#include "worlds/GsHiddenEdgeStyle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>

using namespace VYR::Graphics;
using VYR::Devices::MeshReader;
using VYR::Objects::double3;
using VYR::Objects::double4;
using VYR::Objects::Intern;

// The node

Matrix4<double> WmfNode::placeOfItems(const VYR::Devices::RenderItem* item) const {
    // The place is built from the inside out: an item's own world matrix stands on the left and so
    // acts before that of the state. A state that can't give its full matrix, or an item that
    // ignores its parents, leaves the default matrix, on which the own one still works. The item
    // may be null; then the state's matrix alone counts.
    Matrix4<double> place;
    if (!state.FullMatrix(place) || (item && item->IgnoreParentTransform()))
        place = Matrix4<double>();
    if (const SharedMatrix* own = item ? item->WorldMatrix() : nullptr)
        place = Matrix4<double>(static_cast<const ADevMatrix&>(*own)) * place;
    return place;
}
// The planes of the node go along with every projection made here; paintItem adds those of a coat
// by within().
WmfProjection WmfNode::projectionOfItems(const VYR::Devices::RenderItem* item) const {
    return {placeOfItems(item), worldToPage, planes};
}

// For painters that read the points of the model itself instead of render items. The node's own
// matrix is applied first and then its parent's, so points run through the same order of spaces as
// in placeOfItems.
WmfProjection WmfNode::projectionOfModel() const {
    Matrix4<double> place;
    if (!node.WorldMatrixWithoutOrigin(place))
        place = Matrix4<double>();
    if (const Matrix4<double>* parent = state.ParentMatrix())
        place = place * *parent;
    return {place, worldToPage, planes};
}

GsNodeItems WmfNode::plainItems() const {
    IteratorPtr children;
    // The node is realized before its items are asked for; the children that it hands out are not
    // used here.
    node.RealizeNode(drawContext, state, children);
    GsNodeItems plain = plainItemsOf(node, state);
    // With segments set, only what cutMesh leaves of simple meshes remains. Items of other
    // geometry, and meshes of which no part is left, drop out. Without segments the items pass
    // unchanged.
    if (!segments.empty()) {
        GsNodeItems parts;
        for (const auto& item : plain) {
            auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
            const auto part = mesh ? cutMesh(*drawContext.VirtualDevice(), *mesh, segments) : nullptr;
            if (!part)
                continue;
            // The cut part goes into a copy, so that the node's own item keeps its whole geometry.
            parts.emplace_back(new VYR::Devices::RenderItem(*item));
            parts.back()->RenderGeometry(part.Get());
        }
        plain = std::move(parts);
    }
    return plain;
}
GsNodeItems WmfNode::items() const {
    const GsNodeItems plain = plainItems();
    return node.Style() ? styledItems(plain, *node.Style(), drawContext, state) : plain;
}

// Only full white is replaced, whatever its top byte, and that byte is kept: with a substitute of
// 0x000000, 0x80FFFFFF becomes 0x80000000, while 0x00FFFFFE stays as it is.
uint32_t WmfNode::onPaper(uint32_t wanted) const {
    return parameters.whiteSubstitution && (wanted & 0xFFFFFF) == 0xFFFFFF
               ? parameters.substituteColour | (wanted & 0xFF000000)
               : wanted;
}

// Items

namespace {

uint32_t toGdi(const float4& color) {
    // Red and blue change places, as 0x112233 becomes 0x332211. The last shift has no mask, so it
    // needs a top byte of zero here; the opacity is put in afterwards.
    const uint32_t argb = packColor({color.x, color.y, color.z}, 0);
    return withOpacity((argb & 0xFF) << 16 | (argb & 0xFF00) | argb >> 16, color.w);
}

/// One colour over another. Device contexts have no gradients that all programs know.
struct Coat {
    // The top byte counts what shines through, 0 for opaque; vertexColorsOf turns it back into an
    // opacity.
    uint32_t colour = 0;
    std::vector<double4> planes;    ///< in the item's own space; it is painted above them
    bool takesVertexColors = false; ///< where there are any
    bool takesVertexAlpha = false;
};
// A gradient gives a coat for each band, to be painted one after the other; other effects give a
// single one. Callers that need one colour for the whole item take the first.
std::vector<Coat> coatsOf(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh) {
    if (const auto* gradient = dynamic_cast<const GradientEffectInstance*>(item.EffectInst())) {
        std::vector<Coat> coats;
        // Summed before white is substituted, so that onPaper judges the mean colour and not its
        // parts. Two bands with opacities 1 and 0.5 end as one coat of 0.75 without planes.
        float4 sum;
        for (auto& [color, planes] : gradient->Bands(mesh.ModelBox())) {
            coats.push_back({node.onPaper(toGdi(color)), std::move(planes)});
            sum = sum + color;
        }
        // Seen through each other, bands would be as many shades.
        if (std::ranges::any_of(coats, [](const Coat& coat) { return isClear(coat.colour); }))
            return {{node.onPaper(toGdi(sum * (1 / float(coats.size())))), {}}};
        return coats;
    }
    // That of the node, unless the item has one of its own.
    const auto coat = [&](int source, const float3& own, float opacity, bool vertexAlpha) {
        // Source 0 takes the effect's own colour, others that of the node. With source 2 the
        // colours of the vertices come on top, and the node's colour still supplies the opacity
        // where theirs isn't to be used.
        return Coat{source == 0 ? node.onPaper(toGdi({own, opacity})) : node.colour, {}, source == 2, vertexAlpha};
    };
    if (const auto* effect = dynamic_cast<const SolidEffectInstance*>(item.EffectInst()))
        return {coat(effect->ColorSource(), effect->Color(), effect->Opacity(), effect->VertexColorAlphaFlag())};
    if (const auto* effect = dynamic_cast<const VYR::Devices::BasicMaterialEffectInstance*>(item.EffectInst()))
        return {coat(effect->DiffuseColorSource(), effect->DiffuseColor(), effect->Opacity(),
                     effect->VertexColorAlphaFlag())};
    return {{node.colour, {}}};
}

int toPaper(double pixels, const WmfNode& node) {
    // Clamped while still a double, for a conversion of a value beyond the range of int is
    // undefined. Fractions are cut off: 3 pixels at a scale of 4.5 are 13, and anything below 1 is
    // 0, which is why callers compare with thinPen().
    return int(std::clamp(pixels * node.parameters.lineWeightScale, 0.0, 2147483647.0));
}

/// Of the node's lines; null where it doesn't say so. Lines that are thin on the screen have no style for it.
const GsLineWeightResolver* weightOf(const WmfNode& node) {
    // An input of the style goes before an attachment of the node. Where neither exists, or it is
    // of another type, the cast gives null.
    auto* style = node.node.Style();
    VYR::Devices::InParameter* input = style ? style->Input(GsName::LineWeightResolver) : nullptr;
    VYR::Objects::ARefCounted* weight = input ? input->AsCountedObject() : nullptr;
    if (!weight)
        weight = node.node.RefCountedAttachment(GsName::LineWeightResolver);
    return dynamic_cast<GsLineWeightResolver*>(weight);
}

/// Weights say how wide lines are on any paper; other pens grow with its pixels.
int penWidth(const GsLineWeightResolver* weight, const WideLines* lines, const WmfNode& node) {
    // The sources are asked in order: a resolved weight, the pen of wide lines, the stroke of the
    // style, and at last the thin pen. The weight is never less than a thin pen, but the width of
    // wide lines is returned as it is.
    if (weight)
        return std::max(int(weight->resolve(node.weights)), node.thinPen());
    if (lines)
        return toPaper(lines->Pen().WholeWidth(), node);
    auto* style = node.node.Style();
    VYR::Devices::InParameter* input = style ? style->Input(StyleParameters::LineStroke) : nullptr;
    const auto* stroke = input ? dynamic_cast<LineStroke*>(input->AsCountedObject()) : nullptr;
    // A stroke that comes without wide lines counts as one pixel at most: 2.5 is taken as 1, which
    // at a scale of 6 makes a pen of 6.
    return stroke && stroke->WholeWidth() > 0 ? toPaper(std::min(stroke->WholeWidth(), 1.0), node) : node.thinPen();
}

/// The colour and the pen whose number a vertex has.
void takeLooks(uint32_t vertex, std::span<const float4> colors, std::span<const float4> pens,
               std::span<const float> widths, const WmfNode& node, WmfPage& page) {
    // Segments are gathered and drawn with one pen, so those waiting must be flushed before the
    // width or colour changes, or they would take the new look. Without numbers of pens or
    // colours, what the caller has set stays.
    windows::DeviceContext::State& state = page.context().state;
    // The x of a vertex's pen is an index into the widths, not a width.
    if (!pens.empty())
        if (const int own = std::max(int(widths[size_t(pens[vertex].x)]), node.thinPen()); own != state.penWidth) {
            page.flushBatch();
            state.penWidth = own;
        }
    if (!colors.empty())
        if (const uint32_t own = node.onPaper(toGdi(colors[vertex])); own != state.penColor) {
            page.flushBatch();
            state.penColor = own;
        }
}

// The result holds the borders by value; callers keep it in a local variable for the whole loop,
// since the page gets a pointer to it.
std::optional<WmfPage::Borders> bordersOf(const SimpleMesh& lines, const WmfNode& node) {
    if (!lines.Borders())
        return std::nullopt;
    return WmfPage::Borders{*lines.Borders(), node.worldToPage};
}

/// Lines of a mesh that lie in no plane of their own, or, as straight ones do, in many.
class LooseLines {
public:
    // Pointers into the mesh are kept, so it has to outlive this object. The vertices are read
    // only when parts have planes of their own.
    explicit LooseLines(const SimpleMesh& lines) : m_plane(lines.Plane()), m_parts(lines.PlanesOfParts().get()) {
        if (m_parts)
            m_numbers = VYR::Devices::ReadVertexField(lines.VertexBuffer(), VYR::Devices::kPlaneUsage);
    }
    bool contains(uint32_t vertex) const {
        // Number 0 means that the vertex names no part, and the plane of the whole mesh is taken,
        // if there is one. Number 3 is the third part, at index 2.
        const size_t number = m_numbers.empty() ? 0 : size_t(m_numbers[vertex].x);
        const VYR::Devices::FlatPlace* const plane = number > 0 ? &(*m_parts)[number - 1] : m_plane;
        // A plane whose way isn't zero is that of a straight line, which could be turned about it;
        // such lines are as loose as those without a plane.
        return !plane || !(plane->way == double3());
    }

private:
    const VYR::Devices::FlatPlace* m_plane;
    const std::vector<VYR::Devices::FlatPlace>* m_parts;
    std::vector<float4> m_numbers; ///< of the parts' planes, from 1 on
};

/// In the order of their segments.
void paintMeshLines(const SimpleMesh& lines, const MeshReader& mesh, const WmfProjection& projection,
                    std::span<const float4> colors, std::span<const float4> pens, std::span<const float> widths,
                    const WmfNode& node, WmfPage& page, bool areOutlines) {
    const std::optional<WmfPage::Borders> borders = bordersOf(lines, node);
    const LooseLines loose(lines);
    // A segment takes its colour, pen and looseness from its first vertex; the second gives only
    // its place.
    mesh.Segments(lines.PrimitiveType(), [&](uint32_t number, uint32_t first, uint32_t second) {
        takeLooks(first, colors, pens, widths, node, page);
        page.setLoose(loose.contains(first));
        page.addSegment(projection, double3(mesh.Position(first)), double3(mesh.Position(second)),
                        lines.CutEnds(number), areOutlines, borders ? &*borders : nullptr);
        return true;
    });
    // The page is shared with the next items, so looseness is taken back, and the last segments
    // are drawn while their pen is still set.
    page.setLoose(false);
    page.flushBatch();
}

/// Dots of lines are as wide as these; those of one pixel aren't rounded.
void paintMeshPoints(const SimpleMesh& points, const MeshReader& mesh, const WmfProjection& projection,
                     std::span<const float4> colors, std::span<const float4> pens, std::span<const float> widths,
                     const WmfNode& node, WmfPage& page) {
    const std::optional<WmfPage::Borders> borders = bordersOf(points, node);
    for (uint32_t i = 0; i < mesh.ElementCount(); ++i) {
        const uint32_t vertex = mesh.Vertex(i);
        // An index may point past the vertices; such an element is passed over before anything is
        // read with it.
        if (vertex >= mesh.VertexCount())
            continue;
        takeLooks(vertex, colors, pens, widths, node, page);
        const double3 place(mesh.Position(vertex));
        if (page.context().state.penWidth > 1) {
            // A segment without length leaves a dot as wide as the pen. It waits in the batch,
            // unlike pixels, which are set at once.
            page.addSegment(projection, place, place, 0, false, borders ? &*borders : nullptr);
            continue;
        }
        // No parts are left when the borders cut the point away.
        if (PartsOfThin(points.Borders().get(), place, place).empty())
            continue;
        page.layOn(projection, {&place, 1});
        if (!page.shows(projection, place))
            continue;
        const ZxGePoint2d p = projection.projectPoint(place);
        page.context().SetPixel(int(p.x), int(p.y), page.context().state.penColor);
    }
    page.flushBatch();
}

/// Areas whose colour runs from corner to corner, as pixels.
class Blends {
public:
    // One more cell than the division gives holds the remainder at the right and lower edge: 1000
    // pixels at a grain of 3 make 334 columns, numbered 0 to 333.
    explicit Blends(const WmfPage& page)
        : m_grain(page.grain()), m_width(int(page.width()) / m_grain + 1), m_height(int(page.height()) / m_grain + 1) {}
    // The polygons are what is seen of the triangle and bound the cells to visit; the corners are
    // those of the whole triangle, so that cutting doesn't shift its colours.
    void add(std::vector<WmfPage::Polygon> seen, const WmfFaces::Place corners[3], const float4 colors[3]) {
        const auto coarse = [&](const WmfFaces::Place& p) { return ZxGePoint2d(p.x / m_grain, p.y / m_grain); };
        const ZxGePoint2d a = coarse(corners[0]), b = coarse(corners[1]), c = coarse(corners[2]);
        // Twice the area, with a sign for the way round. The weights below are divided by it, so
        // the sign cancels out and both ways work; zero would leave nothing to divide by.
        const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        if (area == 0)
            return;
        // The cells are made for the first triangle that blends, so a mesh of plain colours costs
        // no memory here.
        if (m_pixels.empty())
            m_pixels.resize(size_t(m_width) * size_t(m_height) * 3);
        for (WmfPage::Polygon& polygon : seen) {
            const auto [left, right] = std::ranges::minmax(polygon, {}, &ZxGePoint2d::x);
            const auto [top, bottom] = std::ranges::minmax(polygon, {}, &ZxGePoint2d::y);
            // Clamping comes before the conversion, so polygons that reach far off the page can't
            // give an index outside the cells.
            const auto within = [&](double at, int size) { return int(std::clamp(at / m_grain, 0.0, double(size))); };
            // The end is one grain further on, so that the last cell touched is visited too: at a
            // grain of 4, heights from 10 to 21 give rows 2 to 5.
            for (int y = within(top.y, m_height); y < within(bottom.y + m_grain, m_height); ++y)
                for (int x = within(left.x, m_width); x < within(right.x + m_grain, m_width); ++x) {
                    // Taken at the middle of the cell. With corners (0,0), (4,0) and (0,4), cell
                    // (1,0) has px 1.5 and py 0.5; the second corner then weighs 0.375, the third
                    // 0.125 and the first the remaining 0.5.
                    const double px = x + 0.5 - a.x, py = y + 0.5 - a.y;
                    const double second = (px * (c.y - a.y) - (c.x - a.x) * py) / area;
                    const double third = ((b.x - a.x) * py - px * (b.y - a.y)) / area;
                    // Where the middle lies outside, the cell keeps what a neighbouring triangle
                    // may have put there.
                    if (second < 0 || third < 0 || second + third > 1)
                        continue;
                    const float4 color =
                        colors[0] * float(1 - second - third) + colors[1] * float(second) + colors[2] * float(third);
                    // Three channels without opacity: what is see-through is painted in one mean
                    // colour and doesn't come here. Half is added to round, so 0.5 becomes 128.
                    for (int i = 0; i < 3; ++i)
                        pixel(x, y)[i] = uint8_t(std::clamp(color[i], 0.0f, 1.0f) * 255 + 0.5f);
                }
            // Moved only after the loop, which reads its bounds from the same polygon.
            m_polygons.push_back(std::move(polygon));
        }
    }
    void paint(WmfPage& page) {
        // The polygons are the shape that is painted, and each of its pixels reads the cell it
        // falls in: at a grain of 4, pixels 8 to 11 share cell 2.
        if (!m_polygons.empty())
            paintPixels([&](int x, int y) { return pixel(x / m_grain, y / m_grain); }, std::move(m_polygons), page);
    }

private:
    uint8_t* pixel(int x, int y) { return &m_pixels[(size_t(y) * size_t(m_width) + size_t(x)) * 3]; }
    // Has to stand before the width and height, for members are initialised in the order of their
    // declaration and both are divided by it.
    const int m_grain; ///< pixels of the page that one of these covers, each way
    const int m_width, m_height;
    std::vector<uint8_t> m_pixels;
    std::vector<WmfPage::Polygon> m_polygons;
};

/// Triangles of one colour are filled together. Those in one plane may lie on each other, what is seen of others
/// doesn't overlap.
class Areas {
public:
    Areas(WmfPage& page, bool areFlat, double shortestLine)
        : m_page(page), m_areFlat(areFlat), m_shortestLine(shortestLine) {}
    void add(uint32_t colour, WmfPage::Seen seen) {
        // In a plane later triangles may cover earlier ones, so a new colour first fills what
        // waits, and no more than one colour waits at a time. Red, red, blue, red gives three
        // fills. Elsewhere colours gather until fill() is called.
        if (m_areFlat && !m_areas.contains(colour))
            fill();
        // Not all programs fill what two areas of one outline cover.
        for (WmfPage::Polygon& polygon : seen.polygons) {
            // A piece is one of several polygons that one triangle was split into; all of them
            // carry the mark that something was cut off.
            Area area{std::move(polygon), seen.polygons.size() > 1, !seen.isWhole};
            // What is covered doesn't wait for others of its colour but is filled alone, with a
            // shortest line that no length reaches.
            if (seen.isCovered)
                fill(colour, {std::move(area)}, HUGE_VAL);
            else
                m_areas[colour].push_back(std::move(area));
        }
    }
    void fill() {
        // The map goes by the number of the colour, not by the order of adding. That is harmless
        // only because colours that wait together don't overlap.
        for (const auto& [colour, areas] : m_areas)
            fill(colour, areas, m_shortestLine);
        m_areas.clear();
    }

private:
    struct Area {
        WmfPage::Polygon polygon;
        bool isPiece, isCut;
    };
    void fill(uint32_t colour, const std::vector<Area>& areas, double shortestLine) {
        // Both are set, so that a fill and any line drawn for a thin area have the same colour.
        // This overwrites what the caller had set.
        m_page.context().state.penColor = m_page.context().state.brushColor = colour;
        for (const Area& area : areas)
            m_page.addPolygon(area.polygon, area.isPiece);
        // All polygons of the call are filled at once, and a single cut one marks the whole fill
        // as cut.
        m_page.fillPolygons(shortestLine, std::ranges::any_of(areas, &Area::isCut));
    }

    WmfPage& m_page;
    const bool m_areFlat;
    const double m_shortestLine;
    std::map<uint32_t, std::vector<Area>> m_areas; ///< by colour
};

// One plane for the whole mesh or one for each part; the parts need not share a plane.
bool isFlat(const SimpleMesh& mesh) { return mesh.Plane() || mesh.PlanesOfParts(); }

/// The far sides of a closed body lie behind its near ones, unless something cuts it open.
class HiddenSides {
public:
    // Keeps a reference to the projection, which has to live as long as this object.
    HiddenSides(const SimpleMesh& mesh, const WmfProjection& projection)
        : m_projection(projection), m_areThere(isWhole(mesh, projection)),
          m_areClockwise(mesh.ClosedSkin() == SimpleMesh::Skin::Clockwise) {}
    bool contains(const WmfFaces::Place& a, const WmfFaces::Place& b, const WmfFaces::Place& c) const {
        // The way round of the skin decides which side is turned away: seen from the front and
        // clockwise must agree for a triangle to be hidden. For an open or cut body nothing is.
        return m_areThere && m_projection.isSeenFromFront(a, b, c) == m_areClockwise;
    }

private:
    static bool isWhole(const SimpleMesh& mesh, const WmfProjection& projection) {
        const float* const box = mesh.ModelBox();
        // Without a box nobody can tell whether the body is cut, so it counts as open and its far
        // sides are painted too.
        if (mesh.ClosedSkin() == SimpleMesh::Skin::Open || !box)
            return false;
        std::array<double3, 8> corners;
        // The three bits of the number choose the lower or upper bound of each axis: corner 5
        // takes the upper x, the lower y and the upper z, that is box[3], box[1] and box[5].
        for (size_t i = 0; i < corners.size(); ++i)
            corners[i] = double3(double(box[i & 1 ? 3 : 0]), double(box[i & 2 ? 4 : 1]), double(box[i & 4 ? 5 : 2]));
        return projection.showsAll(corners);
    }

    const WmfProjection& m_projection;
    const bool m_areThere, m_areClockwise;
};

/// Of the triangle among all that the node draws, whether all or some of them are painted.
uint64_t orderOf(const WmfNode& node, const SimpleMesh& mesh, uint32_t triangle) {
    // Painting and addFaces both ask here, so that a triangle has the same order on the page as
    // among the areas that may cover it. A node without an order gives 0 for all its triangles.
    return node.order > 0 ? WmfFaces::orderOf(node.order, mesh.Original(triangle)) : 0;
}

/// On the page; none where all lies behind the eye.
WmfFaces::Polygon shownOf(const WmfProjection& projection, const std::vector<double3>& corners) {
    // Cutting can change the number of corners: a triangle that loses one corner to a plane comes
    // back with four. Callers therefore have to check the size and not count on three.
    WmfFaces::Polygon places;
    std::ranges::transform(projection.showsAll(corners) ? corners : projection.cut(corners), std::back_inserter(places),
                           [&](const double3& corner) { return projection.place(corner); });
    return places;
}

/// Where things of one colour overlap less shines through. So of what is seen through each item of a mesh is filled by
/// itself, and so is a body's far side.
class ClearSides {
public:
    explicit ClearSides(const SimpleMesh& mesh)
        : m_items(mesh.Items()), m_next(m_items.begin()), m_isFlat(isFlat(mesh)) {}
    /// Whether the triangle is the first one of an item. To be asked for each in turn.
    bool begin(uint32_t triangle) {
        // The first question is answered with yes even if the mesh lists no items, so there is at
        // least one group as soon as there is a triangle.
        const bool isFirst = std::exchange(m_isFirst, false),
                   isNext = m_next != m_items.end() && triangle >= m_next->first;
        // Skips the items that have begun by now, also empty ones. With items starting at 0, 4, 4
        // and 10, triangles 0, 4 and 10 begin one. This needs the items sorted by their first
        // triangle.
        if (isNext)
            m_next = std::ranges::upper_bound(m_next, m_items.end(), triangle, {}, &SimpleMesh::Item::first);
        return isFirst || isNext;
    }
    bool isFar(const WmfFaces::Polygon& corners) const {
        // Judged by how the first three corners turn on the page. A flat mesh has no far side, and
        // fewer than three corners have no turn.
        return !m_isFlat && corners.size() > 2 && wmfShapes::turnOf(corners[0], corners[1], corners[2]) > 0;
    }

private:
    const std::vector<SimpleMesh::Item>& m_items;
    std::vector<SimpleMesh::Item>::const_iterator m_next;
    const bool m_isFlat;
    bool m_isFirst = true;
};

bool areClear(std::span<const float4> colors, uint32_t usual) {
    // Colours of vertices replace the usual one completely, and a single vertex below full opacity
    // makes the mesh see-through.
    return colors.empty() ? isClear(usual)
                          : std::ranges::any_of(colors, [](const float4& color) { return color.w < 1; });
}

/// Level areas lie among all that is level; what slopes lies below, and is cut where others cover it. But what is seen
/// through lies above, for it covers nothing.
void layAreas(const SimpleMesh& mesh, const MeshReader& reader, const WmfProjection& projection, bool areClear,
              const WmfNode& node, WmfPage& page) {
    // The corners of the whole mesh are laid together, so its level is found once and not for each
    // triangle.
    if (isFlat(mesh) || !node.hasFaces) {
        std::vector<double3> corners;
        for (uint32_t i = 0; i < reader.ElementCount(); ++i)
            if (reader.Vertex(i) < reader.VertexCount())
                corners.emplace_back(reader.Position(reader.Vertex(i)));
        node.hasFaces ? page.layArea(projection, corners) : page.layOn(projection, corners);
    }
    // isLevel() is asked only after layArea() has had the corners. A flat mesh that proves to
    // slope is then treated like a body.
    if (node.hasFaces && (!isFlat(mesh) || !page.isLevel()))
        areClear ? page.layAbove() : page.layBelow();
}

/// Of texts only the lines under and over them are that long.
double shortestLineOf(ARenderNode& node, const WmfProjection& projection) {
    const auto* text = InterfaceOf<VYR::Text::ATextNode>(&node);
    const double3 start, top(0, text ? double(text->DefaultTextStyle().Height) : 0, 0);
    // Without a text, or where its height can't be projected because a part isn't shown, the least
    // length of 1 is used.
    if (const double3 ends[] = {start, top}; !text || !projection.showsAll(ends))
        return 1;
    // One and a half times the height of the text on the page: at a height of 20 a line has to be
    // 30 long, so short strokes of letters don't count. Tiny texts still get 1.
    return std::max(1.5 * (projection.projectPoint(top) - projection.projectPoint(start)).length(), 1.0);
}

void paintMeshTriangles(const SimpleMesh& mesh, const MeshReader& reader, const WmfProjection& projection,
                        std::span<const float4> colors, const WmfNode& node, WmfPage& page) {
    // Read before anything is filled, for every fill overwrites the brush.
    const uint32_t usual = page.context().state.brushColor;
    // Exists only for see-through meshes, and so also serves as the switch between the two ways of
    // painting below.
    std::optional<ClearSides> clear;
    if (areClear(colors, usual))
        clear.emplace(mesh);
    layAreas(mesh, reader, projection, clear.has_value(), node, page);
    // Parts of a round body may be thin, but it isn't.
    const double shortest = isFlat(mesh) || !node.hasFaces ? shortestLineOf(node.node, projection) : HUGE_VAL;
    // Collects one side of a see-through body along with the smallest depth seen in it; opaque
    // meshes use only the near side.
    struct Side {
        Areas areas;
        double nearest = HUGE_VAL;
    };
    Side nearSide{{page, isFlat(mesh), shortest}}, farSide{{page, isFlat(mesh), shortest}};
    Blends blends(page);
    const HiddenSides hidden(mesh, projection);
    // The far side is filled first, so that the near one shines over it. Each side is laid as a
    // veil at its nearest depth, which is then reset for the next item; where nothing was seen the
    // depth is still HUGE_VAL and no veil is laid.
    const auto fillSides = [&] {
        for (Side* side : {&farSide, &nearSide}) {
            const double nearest = std::exchange(side->nearest, HUGE_VAL);
            if (nearest < HUGE_VAL && node.hasFaces && !page.isLevel())
                page.layVeil(nearest);
            side->areas.fill();
        }
    };
    reader.Triangles(mesh.PrimitiveType(), [&](uint32_t number, uint32_t a, uint32_t b, uint32_t c) {
        const std::vector<double3> corners{double3(reader.Position(a)), double3(reader.Position(b)),
                                           double3(reader.Position(c))};
        // Projected without cutting. That is enough for the test of hidden sides, which answers no
        // unless the whole box is shown.
        const std::array places{projection.place(corners[0]), projection.place(corners[1]),
                                projection.place(corners[2])};
        // Rounding would leave some of them beside the body's outline.
        if (!clear && hidden.contains(places[0], places[1], places[2]))
            return true;
        // A new item begins: what was gathered of the last one is filled now, since a common fill
        // would lose the overlap between them.
        if (clear && clear->begin(number)) {
            fillSides();
            if (isFlat(mesh))
                node.hasFaces ? page.layArea(projection, corners) : page.layOn(projection, corners);
        }
        // Where a see-through body stands on something, that is seen, whichever was drawn first.
        if (node.hasFaces)
            page.setOrder(clear && !isFlat(mesh) ? 1 : orderOf(node, mesh, number));
        uint32_t colour = usual;
        if (!colors.empty()) {
            const float4 own[] = {colors[a], colors[b], colors[c]};
            // A see-through triangle gets the mean of its corners, since blends have no opacity;
            // an opaque one gets the colour of its first corner, which is right when all three
            // agree.
            colour = node.onPaper(toGdi(clear ? (own[0] + own[1] + own[2]) * (1 / 3.0f) : own[0]));
            // Compared after packing, so differences too small for the 8 bits of a channel don't
            // turn a plain triangle into a blend.
            if (!clear && (toGdi(own[0]) != toGdi(own[1]) || toGdi(own[0]) != toGdi(own[2]))) {
                // In a plane the order of drawing counts: plain areas that wait are filled before
                // a blend, and blends that wait are painted below before the next plain area. For
                // a body the blends come at the very end.
                if (isFlat(mesh))
                    nearSide.areas.fill();
                blends.add(page.seenOf(projection, corners).polygons, places.data(), own);
                return true;
            }
        }
        if (isFlat(mesh))
            blends.paint(page);
        // The cut corners are needed only to tell the sides of see-through meshes and their depth;
        // for others the polygon stays empty, and the near side is used.
        const WmfFaces::Polygon shown = clear ? shownOf(projection, corners) : WmfFaces::Polygon();
        Side& side = clear && clear->isFar(shown) ? farSide : nearSide;
        // Triangles that show nothing on the page are left out of the nearest depth, which would
        // otherwise pull the veil forward.
        if (shown.size() > 2 && wmfShapes::isSeen(shown[0], shown[1], shown[2]))
            for (const WmfFaces::Place& place : shown)
                side.nearest = std::min(side.nearest, place.z);
        side.areas.add(colour, page.seenOf(projection, corners, colour));
        return true;
    });
    // The last item has no follower to fill it, so this is done here, before the blends and before
    // the order is put back for what the node draws next.
    fillSides();
    blends.paint(page);
    page.setOrder(node.lastOrder());
}

void addVeils(const SimpleMesh& mesh, const MeshReader& reader, const WmfProjection& projection, WmfVeils& veils) {
    // Has its own count but the same rule as in paintMeshTriangles, so the veils gathered here
    // divide the mesh at the same triangles as its painting does.
    ClearSides sides(mesh);
    reader.Triangles(mesh.PrimitiveType(), [&](uint32_t number, uint32_t a, uint32_t b, uint32_t c) {
        if (sides.begin(number))
            veils.begin(isFlat(mesh));
        const WmfFaces::Polygon shown = shownOf(
            projection, {double3(reader.Position(a)), double3(reader.Position(b)), double3(reader.Position(c))});
        // A fan from the first corner: four corners give the triangles 0, 1, 2 and 0, 2, 3. The
        // side is judged for the whole polygon, so its pieces stay together.
        for (size_t i = 2; i < shown.size(); ++i)
            veils.add({shown[0], shown[i - 1], shown[i]}, sides.isFar(shown));
        return true;
    });
}

/// Those of every vertex, when the item shows them.
std::vector<float4> vertexColorsOf(const Coat& coat, const SimpleMesh& mesh) {
    constexpr uint32_t kColor = 7;
    if (!coat.takesVertexColors)
        return {};
    std::vector<float4> colors = VYR::Devices::ReadVertexField(mesh.VertexBuffer(), kColor);
    // Where the opacity of the vertices isn't to be used, that of the coat takes its place: a top
    // byte of 0x80 gives 1 - 128/255, about 0.5.
    if (!coat.takesVertexAlpha)
        for (float4& color : colors)
            color.w = 1 - float(coat.colour >> 24) / 255;
    return colors;
}

/// Whether all of it lies in one plane with the page.
bool isOnPage(const MeshReader& mesh, int type, const WmfProjection& projection) {
    // The bounds start the wrong way round, so the first corner sets both. A mesh without
    // triangles keeps them and counts as on the page.
    double nearest = 1e300, farthest = -1e300;
    mesh.Triangles(type, [&](uint32_t, uint32_t a, uint32_t b, uint32_t c) {
        for (const uint32_t corner : {a, b, c}) {
            const double depth = projection.place(double3(mesh.Position(corner))).z;
            nearest = std::min(nearest, depth);
            farthest = std::max(farthest, depth);
        }
        // Returning false ends the walk at the first triangle that leaves the plane; the same test
        // after it gives the answer in either case.
        return farthest - nearest < 1e-9;
    });
    return farthest - nearest < 1e-9;
}

/// Lit surfaces would be flat patches: only those of a plan are painted.
bool isPainted(const WmfNode& node, const VYR::Devices::RenderItem& item, const MeshReader& mesh, int type,
               const WmfProjection& projection) {
    // Hatches are painted in any case. The depths are compared last, since that means walking
    // through the triangles.
    return InterfaceOf<GsHatchRenderNode>(&node.node) ||
           (!node.facesAreBackground &&
            (dynamic_cast<const SolidEffectInstance*>(item.EffectInst()) || isOnPage(mesh, type, projection)));
}

/// Of a flat mesh, in the world.
double3 normalOf(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh) {
    // Must be called only for flat meshes, for without a plane of its own the mesh is asked for
    // those of its parts. The first part then speaks for all.
    const VYR::Devices::FlatPlace& place = mesh.Plane() ? *mesh.Plane() : mesh.PlanesOfParts()->front();
    return place.In(node.placeOfItems(&item)).normal;
}

} // namespace

static void paintItem(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh,
                      const Coat& coat, WmfPage& page) {
    windows::DeviceContext::State& state = page.context().state;
    // The planes of the coat are added to those of the node, which is how the bands of a gradient
    // share one mesh.
    const WmfProjection projection = node.projectionOfItems(&item).within(coat.planes);
    const int type = mesh.PrimitiveType();
    const MeshReader reader(mesh.VertexBuffer(), mesh.IndexBuffer());
    if (!reader)
        return;
    // The kinds are ordered: points and lines come up to kLineStrip, triangles after it.
    if (type > kLineStrip) {
        if (!isPainted(node, item, reader, type, projection))
            return;
        state.penWidth = 0;
        paintMeshTriangles(mesh, reader, projection, vertexColorsOf(coat, mesh), node, page);
    } else {
        const auto* wide = InterfaceOf<WideLines>(item.RenderGeometry());
        const GsLineWeightResolver* weight = weightOf(node);
        // One width for each number of a pen. If the list is empty, the numbers aren't read and
        // the whole mesh keeps the single width set below.
        const std::vector<float> widths = weight ? weight->resolveEach(node.weights) : std::vector<float>();
        std::vector<float4> pens;
        if (!widths.empty())
            pens = VYR::Devices::ReadVertexField(mesh.VertexBuffer(), kPenUsage);
        // Set before painting starts, since takeLooks changes the pen only where vertices name
        // their own.
        state.penWidth = penWidth(weight, wide, node);
        if (type == kPointList) {
            paintMeshPoints(mesh, reader, projection, vertexColorsOf(coat, mesh), pens, widths, node, page);
            return;
        }
        // Edges of bodies have no box and lie in no plane: the floor on which one stands doesn't cover them.
        if (!mesh.ModelBox())
            page.setOrder(0);
        // Only wide lines can be marked as an outline; plain ones count as ordinary edges.
        const bool areOutlines = wide && wide->Pen().IsOutline();
        paintMeshLines(mesh, reader, projection, vertexColorsOf(coat, mesh), pens, widths, node, page, areOutlines);
        page.setOrder(node.lastOrder());
    }
}

/// That of a gap around a body: it has the colour of the background, and on paper hides what lies behind; else null.
static const LineStroke* gapOf(const VYR::Devices::RenderItem& item) {
    const auto* wide = InterfaceOf<WideLines>(item.RenderGeometry());
    // A pen that names no side gives -1 and so is no gap. paintItems passes gaps over, and
    // addFaces makes covers of them.
    return wide && wide->Pen().Beside().value_or(-1) >= 0 ? &wide->Pen() : nullptr;
}

static void addGap(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh,
                   const LineStroke& pen, WmfCovers& covers) {
    const MeshReader reader(mesh.VertexBuffer(), mesh.IndexBuffer());
    const WmfProjection projection = node.projectionOfItems(&item);
    // The weight is that of the whole line and the strip is half as wide: a weight of 4 at a scale
    // of 3 gives 12, and so a strip of 6.
    const double width = toPaper(pen.LineWeight(), node) / 2.0, start = 0.1; // beside the own edge
    const auto add = [&](double3 from, double3 to) {
        // Shortens both ends to what is shown, or says that nothing is left.
        if (!projection.cut(from, to))
            return;
        const WmfFaces::Place a = projection.place(from), b = projection.place(to);
        const double length = std::hypot(b.x - a.x, b.y - a.y);
        // So short an edge has no reliable direction, and the next step divides by its length.
        if (length < 1e-6)
            return;
        // One step across the edge and one along it. For an edge from (0,0) to (10,0) with a width
        // of 2, the strip goes from (0,-0.1) and (10,-0.1) out to (12,-2) and (-2,-2). It widens
        // outwards so that strips of edges that meet at a bend close up. Swapping the ends would
        // put it on the other side.
        const WmfFaces::Place left((b.y - a.y) / length, (a.x - b.x) / length, 0), on(-left.y, left.x, 0);
        const WmfFaces::Place corners[] = {a + left * start, b + left * start, b + left * width + on * width,
                                           a + left * width - on * width};
        // The two halves of the strip hide what is behind them without having a colour of their
        // own.
        covers.bodies.add(corners[0], corners[1], corners[2], WmfFaces::kUnpainted);
        covers.bodies.add(corners[0], corners[2], corners[3], WmfFaces::kUnpainted);
    };
    reader.Segments(mesh.PrimitiveType(), [&](uint32_t, uint32_t first, uint32_t second) {
        for (const auto& [from, to, ends] :
             PartsOfThin(mesh.Borders().get(), double3(reader.Position(first)), double3(reader.Position(second))))
            add(from, to);
        return true;
    });
}

void paintItems(const WmfNode& node, const GsNodeItems& items, WmfPage& page) {
    for (const auto& item : items) {
        const auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
        // Hidden items aren't drawn, yet addFaces still lets them cover others.
        if (!mesh || item->RenderHidden() || gapOf(*item))
            continue;
        // Restores pen and brush after each item, for its coats and the vertices' own looks change
        // them.
        const windows::SavedState saved(page.context());
        for (const Coat& coat : coatsOf(node, *item, *mesh)) {
            // Lines use the pen and areas the brush, and the kind of the mesh isn't known here.
            page.context().state.penColor = page.context().state.brushColor = coat.colour;
            paintItem(node, *item, *mesh, coat, page);
        }
    }
}

void paintHiddenEdges(const WmfNode& node, WmfPage& page) {
    auto* const style = dynamic_cast<StyleGraph*>(node.node.RefCountedAttachment(hiddenEdgeStyleName()));
    if (!style || !mayHaveHiddenEdges(node.node))
        return;
    // Starts from the plain items, so that the style for hidden edges takes the place of the
    // node's own and isn't laid over it.
    for (const auto& item : styledItems(node.plainItems(), *style, node.drawContext, node.state)) {
        const auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
        if (!mesh || mesh->PrimitiveType() < kLineList || mesh->PrimitiveType() > kLineStrip)
            continue;
        const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
        const WmfProjection projection = node.projectionOfItems(item.Get());
        const auto* wide = InterfaceOf<WideLines>(item->RenderGeometry());
        const windows::SavedState saved(page.context());
        // Wide lines may come out thinner than the thinnest pen, or as 0; both are raised to it.
        page.context().state.penWidth = std::max(wide ? toPaper(wide->Pen().WholeWidth(), node) : 0, node.thinPen());
        page.context().state.penColor = coatsOf(node, *item, *mesh)[0].colour;
        // As in paintItem, edges without a box get order 0, so that the area on which their body
        // stands doesn't cover them.
        page.setOrder(mesh->ModelBox() ? node.lastOrder() : 0);
        reader.Segments(mesh->PrimitiveType(), [&](uint32_t, uint32_t first, uint32_t second) {
            for (const auto& [from, to, ends] :
                 PartsOfThin(mesh->Borders().get(), double3(reader.Position(first)), double3(reader.Position(second))))
                page.addHiddenSegment(projection, from, to);
            return true;
        });
        // Must come before the saved state is restored at the end of the loop, while the pen of
        // these edges is still set.
        page.flushBatch();
    }
    page.setOrder(node.lastOrder());
}

/// Those that are painted whole, and through which nothing shines. Heavy edges, which come before them, reach over the
/// outlines of bodies in front: then those of their own body must cover them.
static void addOutlines(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh,
                        int& widestEdge, WmfOutlines& outlines) {
    const auto* wide = InterfaceOf<WideLines>(item.RenderGeometry());
    const int width = penWidth(weightOf(node), wide, node);
    if (!wide || !wide->Pen().IsOutline()) {
        // The widest edge so far is remembered across the items of the node, so the order of the
        // items matters: an outline is compared only with the edges before it.
        widestEdge = std::max(widestEdge, width);
        return;
    }
    // After edges of 7 an outline of 5 isn't added, but one of 7 is. Outlines with borders,
    // without an order, hidden or see-through are left out as well.
    if (std::max(width, node.thinPen()) < widestEdge || node.order == 0 || item.RenderHidden() || mesh.Borders() ||
        isClear(coatsOf(node, item, mesh)[0].colour))
        return;
    const WmfProjection projection = node.projectionOfItems(&item);
    const MeshReader reader(mesh.VertexBuffer(), mesh.IndexBuffer());
    reader.Segments(mesh.PrimitiveType(), [&](uint32_t, uint32_t a, uint32_t b) {
        double3 from(reader.Position(a)), to(reader.Position(b));
        if (projection.cut(from, to))
            outlines.add(projection.place(from), projection.place(to), width, node.order);
        return true;
    });
}

static void addWays(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh,
                    std::vector<double3>& ways) {
    const MeshReader reader(mesh.VertexBuffer(), mesh.IndexBuffer());
    if (!reader || mesh.PrimitiveType() < kLineList)
        return;
    const auto place = node.placeOfItems(&item);
    reader.Segments(mesh.PrimitiveType(), [&](uint32_t, uint32_t a, uint32_t b) {
        // Both ends are transformed and then subtracted, so a shift of the place drops out and
        // only the direction in the world remains.
        const double3 way =
            place.TransformPoint(double3(reader.Position(b))) - place.TransformPoint(double3(reader.Position(a)));
        // Brought to length 1; a segment without length has no direction and is passed over.
        if (const double length = Length(way); length > 0)
            ways.push_back(way * (1 / length));
        // The list is shared by all items that fill the same covers, and a full one ends the walk
        // early.
        return ways.size() < WmfCovers::kEnoughWays;
    });
}

void addFaces(const WmfNode& node, WmfCovers& covers, std::vector<WmfCovers::Area>& flat) {
    const bool isPicture = dynamic_cast<const ImageNode2<double>*>(&node.node);
    if (isPicture && isClearPicture(node))
        return;
    // Counted anew for each node, since heavy edges matter only for outlines of the same node.
    int widestEdge = 0;
    for (const auto& item : node.items()) {
        const auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
        if (!mesh)
            continue;
        // Asked before the kind of the mesh, for a gap is made of lines too and would otherwise be
        // taken for an edge.
        if (const LineStroke* gap = gapOf(*item)) {
            addGap(node, *item, *mesh, *gap, covers);
            continue;
        }
        if (mesh->PrimitiveType() <= kLineStrip) {
            addWays(node, *item, *mesh, covers.ways);
            addOutlines(node, *item, *mesh, widestEdge, covers.outlines);
            continue;
        }
        const WmfProjection projection = node.projectionOfItems(item.Get());
        const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
        WmfCovers::Area area;
        area.isPainted =
            !item->RenderHidden() && (isPicture || isPainted(node, *item, reader, mesh->PrimitiveType(), projection));
        // What only hides does so whatever its opacity.
        const bool mayBeClear = !isPicture && !item->RenderHidden() && item->EffectInst() &&
                                item->EffectInst()->IsTransparent(node.drawContext, node.state.Level());
        // Neither seen itself nor sure to hide anything.
        if (!area.isPainted && mayBeClear)
            continue;
        const std::vector<Coat> coats = coatsOf(node, *item, *mesh);
        // Colours of vertices are read only where opacity is in question; the empty list then
        // makes the first coat decide.
        const std::vector<float4> colors = mayBeClear ? vertexColorsOf(coats[0], *mesh) : std::vector<float4>();
        const bool isOneColour = !isPicture && coats.size() == 1 && !coats[0].takesVertexColors;
        // The colour goes along with each triangle; several coats, vertex colours and pictures
        // have no single one to give.
        const uint32_t colour = !area.isPainted ? WmfFaces::kUnpainted
                                : isOneColour   ? coats[0].colour
                                                : WmfFaces::kManyColours;
        if (area.isPainted && areClear(colors, coats[0].colour))
            addVeils(*mesh, reader, projection, covers.veils);
        const HiddenSides hidden(*mesh, projection);
        reader.Triangles(mesh->PrimitiveType(), [&](uint32_t number, uint32_t a, uint32_t b, uint32_t c) {
            // Decided for each triangle by its first corner: one that is see-through doesn't
            // cover. In a body it is dropped, while in a flat mesh it is kept with that mark.
            const bool isCover = !mayBeClear || !isClear(colors.empty() ? coats[0].colour : toGdi(colors[a]));
            if (!isCover && !isFlat(*mesh))
                return true;
            const std::vector<double3> corners =
                projection.cut({double3(reader.Position(a)), double3(reader.Position(b)), double3(reader.Position(c))});
            for (size_t i = 2; i < corners.size(); ++i) {
                const WmfFaces::Place first = projection.place(corners[0]), second = projection.place(corners[i - 1]),
                                      third = projection.place(corners[i]);
                // The far sides are left out by the same test as in painting, but here after
                // cutting.
                if (hidden.contains(first, second, third))
                    continue;
                // Flat triangles wait in the area with their order, whereas those of bodies go
                // straight to the covers and need none.
                if (isFlat(*mesh))
                    area.triangles.push_back({{first, second, third}, orderOf(node, *mesh, number), colour, isCover});
                else
                    covers.bodies.add(first, second, third, colour);
            }
            return true;
        });
        if (area.triangles.empty())
            continue;
        // Only flat meshes put triangles into the area, so there is a plane to ask for.
        area.normal = normalOf(node, *item, *mesh);
        flat.push_back(std::move(area));
    }
}

void ZxWmfGeometryNode::paint(const WmfNode& node, WmfPage& page) { paintItems(node, node.items(), page); }
void ZxWmfHatchNode::paint(const WmfNode& node, WmfPage& page) { paintItems(node, node.items(), page); }

// Models

void ZxWmfPolyLinNode::paint(const WmfNode& node, WmfPage& page) {
    // The cast relies on the table below, which gives this painter to polyline nodes only. Without
    // a model nothing is painted.
    if (const auto* model = static_cast<PolylineNode<double>&>(node.node).Model())
        page.paintClippedPolyline(node.projectionOfModel(), model->Points());
}

void ZxWmfEllipseBaseNode::paint(const WmfNode& node, WmfPage& page) { paintItems(node, node.items(), page); }

static void paintPoint(const WmfProjection& projection, const double3& point, WmfPage& page) {
    // A wide pen draws the dot as a line from the point to itself; a thin one sets a single pixel.
    if (page.context().state.penWidth > 1) {
        page.paintClippedPolyline(projection, std::array{point, point});
        return;
    }
    page.layOn(projection, {&point, 1});
    if (!page.shows(projection, point))
        return;
    const ZxGePoint2d p = projection.projectPoint(point);
    // Half is added so that the nearest pixel is set: 12.6 becomes 13.
    page.context().SetPixel(int(p.x + 0.5), int(p.y + 0.5), page.context().state.penColor);
}

void ZxWmfPointNode::paint(const WmfNode& node, WmfPage& page) {
    if (const auto* model = static_cast<PointNode<double>&>(node.node).Model())
        paintPoint(node.projectionOfModel(), model->Position(), page);
}

void ZxWmfPointArrayNode::paint(const WmfNode& node, WmfPage& page) {
    const WmfProjection projection = node.projectionOfModel();
    const auto* model = static_cast<PointArrayNode<double>&>(node.node).Model();
    // A missing model ends the loop before its count is asked.
    for (int i = 0; model && i < model->Count(); ++i)
        paintPoint(projection, (*model)[i], page);
}

// The choice

namespace {

// Gives every painter a plain function of one signature, whose address the table can hold.
template <typename Painter>
std::unique_ptr<ZxWmfCommonNode> make() {
    return std::make_unique<Painter>();
}

// Names are compared whole, so a derived class isn't found by the name of its base and needs a
// line of its own. The painters cast their node on the strength of this match: a wrong pair would
// make the cast invalid.
const struct {
    const wchar_t* className;
    std::unique_ptr<ZxWmfCommonNode> (*make)();
} kPainters[] = {
    {L"PolylineNode<double>", make<ZxWmfPolyLinNode>},
    {L"CircleNode<double>", make<ZxWmfEllipseBaseNode>},
    {L"CircleArcNode<double>", make<ZxWmfEllipseBaseNode>},
    {L"EllipseNode<double>", make<ZxWmfEllipseBaseNode>},
    {L"EllipseArcNode<double>", make<ZxWmfEllipseBaseNode>},
    {L"NurbsCurveNode<double>", make<ZxWmfEllipseBaseNode>},
    {L"PointNode<double>", make<ZxWmfPointNode>},
    {L"PointArrayNode<double>", make<ZxWmfPointArrayNode>},
    {L"RayNode<double>", make<ZxWmfGeometryNode>},
    {L"XLineNode<double>", make<ZxWmfGeometryNode>},
    {L"SingleTextNode", make<ZxWmfTextNode>},
    {L"ImageNode2_double>", make<ZxWmfImage2Node>},
    {L"RasterImageNode<double>", make<ZxWmfRasterImageNode>},
    {L"GsRenderNode", make<ZxWmfGeometryNode>},
    {L"GeometryNodeDouble", make<ZxWmfGeometryNode>},
    {L"IntersectionEdgeNode", make<ZxWmfGeometryNode>},
    {L"GsRoundRenderNode", make<ZxWmfGeometryNode>},
    {L"GsHatchRenderNode", make<ZxWmfHatchNode>},
    {L"GsGdiRenderNode", make<ZxWmfGdiNode>},
    {L"BoxNode<double>", make<ZxWmfGeometryNode>},
    {L"SphereNode<double>", make<ZxWmfGeometryNode>},
    {L"CylinderNode<double>", make<ZxWmfGeometryNode>},
    {L"ConeNode<double>", make<ZxWmfGeometryNode>},
    {L"TorusNode<double>", make<ZxWmfGeometryNode>},
};

} // namespace

std::unique_ptr<ZxWmfCommonNode> makeNodePainter(const ARenderNode& node) {
    const std::wstring& name = node.ClassName()->Text();
    const auto* found = std::ranges::find_if(kPainters, [&](const auto& entry) { return name == entry.className; });
    // Null for a class that isn't in the table; the caller has to expect it and owns what it gets
    // otherwise.
    return found != std::end(kPainters) ? found->make() : nullptr;
}
