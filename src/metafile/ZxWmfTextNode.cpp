/*
 * Writes a text into a metafile, as a font record where a font can show the same and as areas or
 * lines where it can't. The paint method first sets the colours and the zero pen width that later
 * steps draw with, then leaves out a text that lies beside the page. After that it tries
 * paintTextWithFont, which answers false before it touches the font, and falls back to
 * paintTextOutlines. Styles with a shape font skip both and paint their items directly.
 */
#include "capture/text/itemizeTextScripts.h"
#include "host/GsWmfPainterBuilder.h"
#include "metafile/ZxWmfNodes.h"
#include "render/device/GeometryCodes.h"
#include "render/geometry/Curve.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/TraversalState.h"
#include "render/text/FontFace.h"
#include "render/text/SingleTextNode.h"
#include "render/text/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

using VYR::Objects::double3;
using VYR::Objects::ListOfCurves;
using VYR::Text::ATextNode;
using VYR::Text::TextStyle;

namespace {

// Red goes to the low byte and blue to the third, the order GDI wants. Clamping keeps one part
// from spilling into the bits of the next, and the product is cut rather than rounded: red 1,
// green 0.5 and blue 0 give 0x7FFF, as 127.5 becomes 127.
uint32_t toGdi(const VYR::Objects::float4& color) {
    const auto byte = [](float part) { return uint32_t(std::clamp(part, 0.0f, 1.0f) * 255); };
    return withOpacity(byte(color.z) << 16 | byte(color.y) << 8 | byte(color.x), color.w);
}

// A number that isn't in the list becomes 1, so the cast never cuts a larger one down to a wrong
// set: 300 gives 1, not 44.
uint8_t charSetOf(int style) {
    static constexpr int kKnown[] = {0,   2,   77,  128, 129, 130, 134, 136, 161,
                                     162, 163, 177, 178, 186, 204, 222, 238, 255};
    return std::ranges::find(kKnown, style) != std::end(kKnown) ? uint8_t(style) : 1;
}
// The pitch fills the two low bits and the family the four high ones, so both fit into one byte
// without touching. Pitch 2 with family 32 gives 34; family 40 is no multiple of 16 and counts as
// 0, which leaves the pitch alone.
uint8_t pitchAndFamilyOf(const TextStyle& style) {
    const bool hasFamily = style.Family % 16 == 0 && style.Family >= 16 && style.Family <= 80;
    return uint8_t((style.Pitch == 1 || style.Pitch == 2 ? style.Pitch : 0) | (hasFamily ? style.Family : 0));
}

/// The text's axes on the page, in pixels a unit.
struct PageAxes {
    ZxGePoint2d origin;
    ZxGeVector2d x, y;

    // Each axis is the projected end of a unit vector less the projected origin.
    explicit PageAxes(const WmfProjection& projection)
        : origin(projection.projectPoint({0, 0, 0})), x(projection.projectPoint({1, 0, 0}) - origin),
          y(projection.projectPoint({0, 1, 0}) - origin) {}
    /// Fonts can be turned, but neither mirrored nor stretched; the page's y runs down.
    bool isUpright() const {
        const double size = x.length(), tolerance = 1e-3 * size;
        // The dot product grows with the square of the size, hence the tolerance times size. The
        // last term tells a mirrored text: x (10, 0) with y (0, -10) gives -100 and passes, y (0,
        // 10) gives 100 and fails. Axes of no length fail as well, since 0 isn't below 0.
        return std::abs(y.length() - size) <= tolerance && std::abs(x.x * y.x + x.y * y.y) <= tolerance * size &&
               x.x * y.y - x.y * y.x < 0;
    }
};

} // namespace

static bool isBeside(const ATextNode& text, const WmfProjection& projection, const WmfPage& page) {
    const VYR::Objects::SBox2 ink = text.Layout().Ink();
    // An inverted box means that there is no ink, so the text is left out like one off the page.
    if (ink.minX > ink.maxX)
        return true;
    const auto at = [](float x, float y) { return double3(double(x), double(y), 0); };
    WmfPage::Polygon seen;
    for (const double3& corner : projection.cut(
             {at(ink.minX, ink.minY), at(ink.maxX, ink.minY), at(ink.maxX, ink.maxY), at(ink.minX, ink.maxY)}))
        seen.push_back(projection.projectPoint(corner));
    return page.isBeside(seen);
}

void ZxWmfTextNode::paint(const WmfNode& node, WmfPage& page) {
    const auto& text = static_cast<const ATextNode&>(node.node);
    const TextStyle& style = text.DefaultTextStyle();
    windows::DeviceContext::State& state = page.context().state;
    state.penWidth = 0;
    // Pen, brush and text get one colour, because the text may end up as lines, areas or a font
    // record.
    state.penColor = state.brushColor = state.textColor =
        text.TextFlags() & ATextNode::OutsideColor ? node.colour : node.onPaper(toGdi(style.Color));
    if (isBeside(text, node.projectionOfItems(), page))
        return;
    if (style.ShapeFont)
        paintItems(node, node.items(), page);
    else if (!paintTextWithFont(node, page))
        paintTextOutlines(node, page);
}

/// Programs that read the file order its texts themselves. Nothing when they'd come to another order than the text has.
static std::optional<std::wstring> asWritten(const std::wstring& shown) {
    std::wstring written = shown;
    if (!itemizeTextScripts(written))
        return written;
    // A second pass has to undo the first. If CBA is shown and ABC comes out, ABC must turn into
    // CBA again, or a reader of the file would show another order.
    std::wstring again = written;
    itemizeTextScripts(again);
    return again == shown ? std::optional(written) : std::nullopt;
}

/// False when a font can't show what the window does.
bool ZxWmfTextNode::paintTextWithFont(const WmfNode& node, WmfPage& page) const {
    auto& text = static_cast<ATextNode&>(node.node);
    const TextStyle& style = text.DefaultTextStyle();
    const WmfProjection projection = node.projectionOfItems();
    const auto& m = projection.matrix().m;
    // These entries tie the third axis to the first two. Unless all are close to 0 the text is
    // tilted out of the page's plane, which a font can't follow.
    const double depth = std::max({std::abs(m[0][2]), std::abs(m[1][2]), std::abs(m[2][0]), std::abs(m[2][1])});
    const PageAxes axes(projection);
    const VYR::Text::TextLayout layout = text.Layout();
    const double width = double(layout.Advance()), height = double(layout.Top() - layout.Bottom());
    // The box reaches a full height below the baseline as well as above it: a height of 2 gives y
    // from -2 to 2.
    const std::vector<double3> corners{{0, -height, 0}, {width, -height, 0}, {width, height, 0}, {0, height, 0}};
    // This comes before the checks, so the page has been given the box even when the answer is
    // false and the outlines follow.
    page.layOn(projection, corners);
    const auto face = VYR::Text::FontFace::Find(style);
    const std::optional<std::wstring> written = asWritten(text.TextData());
    // Every reason to refuse must be tested here, before the context's font changes. The lines
    // below also rely on it for a face and a written text that exist. The depth test is negated so
    // that a NaN is refused too.
    if (node.parameters.textAsGeometry || node.node.Style() || !(depth < 1e-6) || !axes.isUpright() ||
        !page.showsAll(projection, corners) || !face || style.WidthFactor != 1 || style.Tracking != 1 ||
        style.Oblique != 0 || style.IsVertical() || (text.TextFlags() & ATextNode::GlyphsPlaced) || !written)
        return false;

    windows::DeviceContext& context = page.context();
    // The style's height is that of the cell, the font's that of the characters.
    const double characters = style.Height * axes.y.length() / std::max(0.01, double(face->Ascent + face->Descent));
    // The page's y runs down, so it is negated to count the angle anticlockwise: an x axis of (0,
    // -1) points up the page and gives 900.
    const long turned = std::lround(std::atan2(-axes.x.y, axes.x.x) * 1800 / std::numbers::pi); // tenths of a degree
    LOGFONTW& font = context.state.font;
    font = {};
    font.faceName = style.FontName;
    // A negative height asks GDI for the height of the characters instead of the cell. A style
    // height of 2 at 100 pixels a unit, with ascent and descent adding up to 1.25, gives -160.
    font.height = -int(std::lround(characters));
    // The arc tangent gives -1800 to 1800; this brings it into 0 to 3599, so -900 becomes 2700.
    font.escapement = font.orientation = int((turned + 3600) % 3600);
    // Cut down to whole hundreds: 450 becomes 400.
    font.weight = style.Weight / 100 * 100;
    font.italic = style.Italic;
    font.underline = style.Underline;
    font.strikeOut = style.StrikeOut;
    font.charSet = charSetOf(style.CharSet);
    font.quality = 3;
    font.pitchAndFamily = pitchAndFamilyOf(style);
    constexpr int kBaselineLeft = 24, kClipped = 4;
    context.state.opaqueText = false;
    context.state.textAlign = kBaselineLeft;
    context.state.textLength = width * axes.x.length(); // as in the window, though the font is a bit larger or smaller
    context.ExtTextOutW(int(axes.origin.x), int(axes.origin.y), kClipped, *written);
    // The last bar of the layout is taken for the overline and filled with the brush colour that
    // paint has set. Underline and strike-out are left to the font.
    if (style.Overline && !layout.Bars().empty()) { // fonts have no such line
        const VYR::Objects::SBox2& bar = layout.Bars().back();
        WmfPage::Polygon line;
        for (const auto& [x, y] :
             {std::pair(bar.minX, bar.minY), {bar.maxX, bar.minY}, {bar.maxX, bar.maxY}, {bar.minX, bar.maxY}})
            line.push_back(projection.projectPoint({double(x), double(y), 0}));
        page.addPolygon(line, true);
        page.fillPolygons();
    }
    return true;
}

/// The letters' areas, or their outlines when everything is to be geometry.
void ZxWmfTextNode::paintTextOutlines(const WmfNode& node, WmfPage& page) const {
    if (!node.parameters.textAsGeometry) {
        paintItems(node, node.items(), page);
        return;
    }
    const auto glyphs = static_cast<ATextNode&>(node.node).Outlines();
    VYR::Graphics::MeshMaker lines;
    // A lambda can't name itself, so it gets itself as an argument to descend into nested lists.
    const auto add = [&](const auto& self, const VYR::Objects::Curve<float>* curve) -> void {
        if (const auto* list = dynamic_cast<const ListOfCurves<float>*>(curve)) {
            for (int i = 0; i < list->Count(); ++i)
                self(self, (*list)[i]);
            return;
        }
        VYR::Objects::ListOfPoints3D<float> points;
        // A line list needs both ends of each segment, so points a, b, c become a, b, b, c. A
        // missing curve, or one that can't be tessellated, adds nothing.
        if (curve && curve->Tessellate(points))
            for (size_t i = 1; i < points.size(); ++i)
                lines.Points.insert(lines.Points.end(), {double3(points[i - 1]), double3(points[i])});
    };
    add(add, glyphs.Get());
    if (lines.Points.empty())
        return;
    const VYR::Objects::AutoPtr<VYR::Devices::RenderItem> item = new VYR::Devices::RenderItem;
    item->RenderGeometry(lines.Make(nullptr, VYR::Devices::kLineList, double3()).Get());
    GsNodeItems items{item};
    if (VYR::Graphics::StyleGraph* style = node.node.Style()) // cuts them at boundaries
        items = styledItems(items, *style, node.drawContext, node.state);
    // The node is const and its items are shared with other painting, so a copy carries the pen
    // colour that paint chose.
    WmfNode outlined = node;
    outlined.colour = page.context().state.penColor;
    paintItems(outlined, items, page);
}
