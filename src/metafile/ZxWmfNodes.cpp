// Painters of points, lines and areas; text and pictures have files of their own.

#include "metafile/ZxWmfNodes.h"

#include "common/GsColorMath.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/ZxGeLine2d.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGeRay2d.h"
#include "render/device/ADrawContext.h"
#include "render/device/GeometryCodes.h"
#include "render/effects/StockEffects.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StrokeMesh.h"
#include "render/lines/StyleParameters.h"
#include "render/meshes/MeshReader.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/TraversalState.h"
#include "rendernodes/GsHatchRenderNode.h"
#include "rendernodes/highlight/GsHighlightRenderNode.h"

#include <algorithm>
#include <cmath>

using namespace VYR::Graphics;
using VYR::Devices::MeshReader;
using VYR::Objects::double3;
using VYR::Objects::double4;
using VYR::Objects::Intern;

// The node

WmfProjection WmfNode::projectionOfItems(const VYR::Devices::RenderItem* item) const {
    Matrix4<double> place;
    if (!state.FullMatrix(place) || (item && item->IgnoreParentTransform()))
        place = Matrix4<double>();
    if (const SharedMatrix* own = item ? item->WorldMatrix() : nullptr)
        place = Matrix4<double>(static_cast<const ADevMatrix&>(*own)) * place;
    return {place, worldToPage, planes};
}

WmfProjection WmfNode::projectionOfModel() const {
    Matrix4<double> place;
    if (!node.WorldMatrixWithoutOrigin(place))
        place = Matrix4<double>();
    if (const Matrix4<double>* parent = state.ParentMatrix())
        place = place * *parent;
    return {place, worldToPage, planes};
}

GsNodeItems WmfNode::items() const {
    IteratorPtr children;
    node.RealizeNode(drawContext, state, children);
    GsNodeItems plain = plainItemsOf(node, state);
    if (!segments.empty()) {
        GsNodeItems parts;
        for (const auto& item : plain) {
            auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
            const auto part = mesh ? cutMesh(*drawContext.VirtualDevice(), *mesh, segments) : nullptr;
            if (!part)
                continue;
            parts.emplace_back(new VYR::Devices::RenderItem(*item));
            parts.back()->RenderGeometry(part.Get());
        }
        plain = std::move(parts);
    }
    return node.Style() ? styledItems(plain, *node.Style(), drawContext, state) : plain;
}

uint32_t WmfNode::onPaper(uint32_t wanted) const {
    return parameters.whiteSubstitution && wanted == 0xFFFFFF ? parameters.substituteColour : wanted;
}

// Items

namespace {

uint32_t toGdi(const float3& color) {
    const uint32_t argb = packColor({color.x, color.y, color.z}, 0);
    return (argb & 0xFF) << 16 | (argb & 0xFF00) | argb >> 16;
}

/// One colour over another. Device contexts have no gradients that all programs know.
struct Coat {
    uint32_t colour = 0;
    std::vector<double4> planes; ///< in the item's own space; it is painted above them
};
std::vector<Coat> coatsOf(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh) {
    if (const auto* gradient = dynamic_cast<const GradientEffectInstance*>(item.EffectInst())) {
        std::vector<Coat> coats;
        for (auto& [color, planes] : gradient->Bands(mesh.ModelBox()))
            coats.push_back({node.onPaper(toGdi({color.x, color.y, color.z})), std::move(planes)});
        return coats;
    }
    const auto* effect = dynamic_cast<const SolidEffectInstance*>(item.EffectInst());
    // That of the node, unless the item has one of its own.
    return {{effect && effect->ColorSource() == 0 ? node.onPaper(toGdi(effect->Color())) : node.colour, {}}};
}

int penWidth(double pixels, const WmfNode& node) {
    return int(std::clamp(pixels * node.parameters.lineWeightScale, 0.0, 2147483647.0));
}

/// Lines without a width of their own have at most one pixel; finer ones exist.
int thinPenWidth(const WmfNode& node) {
    auto* style = node.node.Style();
    VYR::Devices::InParameter* input = style ? style->Input(StyleParameters::LineStroke) : nullptr;
    const auto* stroke = input ? dynamic_cast<LineStroke*>(input->AsCountedObject()) : nullptr;
    return stroke ? penWidth(std::min(stroke->LineWeight(), 1.0), node) : 0;
}

void paintMeshLines(const MeshReader& mesh, int type, const WmfProjection& projection, WmfPage& page) {
    mesh.Segments(type, [&](uint32_t, uint32_t first, uint32_t second) {
        double3 a(mesh.Position(first)), b(mesh.Position(second));
        if (projection.cut(a, b))
            page.addSegmentToBatch(projection.projectPoint(a), projection.projectPoint(b));
        return true;
    });
    page.flushBatch();
}

/// Nothing is rounded.
void paintMeshPoints(const MeshReader& mesh, const WmfProjection& projection, WmfPage& page) {
    for (uint32_t i = 0; i < mesh.ElementCount(); ++i) {
        const uint32_t vertex = mesh.Vertex(i);
        if (vertex >= mesh.VertexCount())
            continue;
        const double3 place(mesh.Position(vertex));
        if (!projection.shows(place))
            continue;
        const ZxGePoint2d p = projection.projectPoint(place);
        page.context().SetPixel(int(p.x), int(p.y), page.context().state.penColor);
    }
}

void paintMeshTriangles(const MeshReader& mesh, int type, const WmfProjection& projection, WmfPage& page) {
    mesh.Triangles(type, [&](uint32_t, uint32_t a, uint32_t b, uint32_t c) {
        page.addPolygon(projection, {double3(mesh.Position(a)), double3(mesh.Position(b)), double3(mesh.Position(c))});
        return true;
    });
    page.fillPolygons();
}

/// Lit surfaces would be flat patches over each other: only what a plan has counts as an area.
bool isFlatArea(const WmfNode& node, const VYR::Devices::RenderItem& item) {
    return InterfaceOf<GsHatchRenderNode>(&node.node) || dynamic_cast<const SolidEffectInstance*>(item.EffectInst());
}

} // namespace

static void paintItem(const WmfNode& node, const VYR::Devices::RenderItem& item, const SimpleMesh& mesh,
                      const WmfProjection& projection, WmfPage& page) {
    windows::DeviceContext::State& state = page.context().state;
    double width = 0;
    if (const AutoPtr<SimpleMesh> lines = LinesOfStrokes(mesh, width)) {
        state.penWidth = penWidth(width, node);
        paintMeshLines({lines->VertexBuffer(), nullptr}, kLineList, projection, page);
        return;
    }
    const MeshReader reader(mesh.VertexBuffer(), mesh.IndexBuffer());
    const int type = mesh.PrimitiveType();
    if (!reader)
        return;
    if (type == kPointList) {
        paintMeshPoints(reader, projection, page);
    } else if (type == kLineList || type == kLineStrip) {
        state.penWidth = thinPenWidth(node);
        paintMeshLines(reader, type, projection, page);
    } else if (isFlatArea(node, item)) {
        state.penWidth = 0;
        paintMeshTriangles(reader, type, projection, page);
    }
}

void paintItems(const WmfNode& node, const GsNodeItems& items, WmfPage& page) {
    for (const auto& item : items) {
        const auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
        if (!mesh || item->RenderHidden())
            continue;
        const windows::SavedState saved(page.context());
        const WmfProjection projection = node.projectionOfItems(item.Get());
        for (const Coat& coat : coatsOf(node, *item, *mesh)) {
            page.context().state.penColor = page.context().state.brushColor = coat.colour;
            paintItem(node, *item, *mesh, projection.within(coat.planes), page);
        }
    }
}

void ZxWmfGeometryNode::paint(const WmfNode& node, WmfPage& page) { paintItems(node, node.items(), page); }
void ZxWmfHatchNode::paint(const WmfNode& node, WmfPage& page) { paintItems(node, node.items(), page); }

// Models

void ZxWmfPolyLinNode::paint(const WmfNode& node, WmfPage& page) {
    if (const auto* model = static_cast<PolylineNode<double>&>(node.node).Model())
        page.paintClippedPolyline(node.projectionOfModel(), model->Points());
}

void ZxWmfEllipseBaseNode::paint(const WmfNode& node, WmfPage& page) {
    const auto* curve = static_cast<ALineNode<double>&>(node.node).CurveModel();
    if (curve && curve->Fillable()) {
        paintItems(node, node.items(), page);
        return;
    }
    VYR::Objects::ListOfPoints3D<double> points;
    if (curve && curve->Tessellate(points))
        page.paintClippedPolyline(node.projectionOfModel(), points);
}

static void paintPoint(const WmfProjection& projection, const double3& point, WmfPage& page) {
    if (!projection.shows(point))
        return;
    const ZxGePoint2d p = projection.projectPoint(point);
    page.context().SetPixel(int(p.x + 0.5), int(p.y + 0.5), page.context().state.penColor);
}

void ZxWmfPointNode::paint(const WmfNode& node, WmfPage& page) {
    if (const auto* model = static_cast<PointNode<double>&>(node.node).Model())
        paintPoint(node.projectionOfModel(), model->Position(), page);
}

void ZxWmfPointArrayNode::paint(const WmfNode& node, WmfPage& page) {
    const WmfProjection projection = node.projectionOfModel();
    const auto* model = static_cast<PointArrayNode<double>&>(node.node).Model();
    for (int i = 0; model && i < model->Count(); ++i)
        paintPoint(projection, (*model)[i], page);
}

namespace {

/// Where a line meets the page's border; a corner counts once.
std::vector<ZxGePoint2d> borderPoints(const ZxGeLinearEnt2d& line, const WmfPage& page) {
    const double w = page.width(), h = page.height();
    const ZxGeLineSeg2d sides[] = {{{0, 0}, {w, 0}}, {{0, h}, {w, h}}, {{0, 0}, {0, h}}, {{w, 0}, {w, h}}};
    std::vector<ZxGePoint2d> found;
    for (const ZxGeLineSeg2d& side : sides)
        if (ZxGePoint2d at; line.intersectWith(side, at) &&
                            std::ranges::none_of(found, [&](const ZxGePoint2d& p) { return p.isEqualTo(at); }))
            found.push_back(at);
    return found;
}

void paintLine(const ZxGePoint2d& from, const ZxGePoint2d& to, WmfPage& page) {
    page.context().MoveToEx(int(from.x), int(from.y));
    page.context().LineTo(int(to.x), int(to.y));
}

} // namespace

void ZxWmfRayNode::paint(const WmfNode& node, WmfPage& page) {
    const auto* model = static_cast<RayNode<double>&>(node.node).Model();
    if (!model)
        return;
    const WmfProjection projection = node.projectionOfModel();
    const ZxGePoint2d origin = projection.projectPoint(model->Origin());
    const ZxGeRay2d ray(origin, projection.projectPoint(model->PointAtDistance(10)));
    const std::vector<ZxGePoint2d> border = borderPoints(ray, page);
    if (border.empty())
        return;
    const bool isInside = origin.x >= 0 && origin.x <= page.width() && origin.y >= 0 && origin.y <= page.height();
    const auto distance = [&](const ZxGePoint2d& p) { return (p - origin).length(); };
    // A ray from outside ends where it leaves the page, not where it enters.
    const ZxGePoint2d end = isInside ? border.front() : *std::ranges::max_element(border, {}, distance);
    const ZxGePoint2d start = isInside ? origin : *std::ranges::min_element(border, {}, distance);
    paintLine({start.x + 0.5, start.y + 0.5}, end, page);
}

void ZxWmfXLineNode::paint(const WmfNode& node, WmfPage& page) {
    const auto* model = static_cast<XLineNode<double>&>(node.node).Model();
    if (!model)
        return;
    const WmfProjection projection = node.projectionOfModel();
    const ZxGeLine2d line(projection.projectPoint(model->Point()), projection.projectPoint(model->PointAtDistance(10)));
    if (const std::vector<ZxGePoint2d> border = borderPoints(line, page); border.size() >= 2)
        paintLine(border[0], border[1], page);
}

// The choice

namespace {

template <typename Painter>
std::unique_ptr<ZxWmfCommonNode> make() {
    return std::make_unique<Painter>();
}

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
    {L"RayNode<double>", make<ZxWmfRayNode>},
    {L"XLineNode<double>", make<ZxWmfXLineNode>},
    {L"SingleTextNode", make<ZxWmfTextNode>},
    {L"ImageNode2_double>", make<ZxWmfImage2Node>},
    {L"RasterImageNode<double>", make<ZxWmfRasterImageNode>},
    {L"GsRenderNode", make<ZxWmfGeometryNode>},
    {L"GeometryNodeDouble", make<ZxWmfGeometryNode>},
    {L"GsHatchRenderNode", make<ZxWmfHatchNode>},
};

} // namespace

std::unique_ptr<ZxWmfCommonNode> makeNodePainter(const ARenderNode& node) {
    const std::wstring& name = node.ClassName()->Text();
    const auto* found = std::ranges::find_if(kPainters, [&](const auto& entry) { return name == entry.className; });
    return found != std::end(kPainters) ? found->make() : nullptr;
}
