#include "rendernodes/styles/GsEdgeStyleGraph.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleParameters.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/styles/GsEdgeEffects.h"
#include "rendernodes/styles/GsLineStrokes.h"
#include "scene/state/GsTraitsStack.h"

using namespace VYR::Graphics;
using VYR::Objects::ARefCounted;
using VYR::Objects::AutoPtr;
using VYR::Objects::Intern;
using VYR::Objects::UString;

namespace {

/// More graphs than a drawing has looks of edges; the nodes keep those that they use.
constexpr size_t kMostGraphs = 512;
constexpr double kNoCrease = 180.0;

/// What the chain makes as lines, drawn by hand if the style wants that. The inputs are set here and not on the graph,
/// which may hold several of a kind. Without a colour the brush has that of the lines. Outlines of round bodies stay
/// beside them.
void addStrokes(GsStyleChain& chain, const GsSketch& sketch, uint32_t color = 0, bool areRoundOutlines = false) {
    const auto set = [](StyleFragment* fragment, const wchar_t* input, float value) {
        if (fragment)
            fragment->Input(Intern(input))->AsFloat(value);
    };
    StyleFragment* lines = chain.add(L"ToStylizationDataTypeFragment");
    if (!sketch.isPlain())
        set(lines, L"grain", 2); // pencils are coarse
    if (sketch.strokes > 1)
        if (StyleFragment* jitter = chain.add(L"JitterFragment")) {
            jitter->Input(Intern(L"count"))->AsInt(int(sketch.strokes));
            set(jitter, L"delta", 2.0f * float(sketch.strokes));
        }
    if (sketch.overhang > 0) {
        StyleFragment* extension = chain.add(L"LineExtensionFragment");
        set(extension, L"extMin", sketch.overhang);
        set(extension, L"extMax", sketch.overhang);
        set(extension, L"curvatureMin", 135);
    }
    if (sketch.wiggle > 0) {
        StyleFragment* wiggle = chain.add(L"WiggleFragment");
        set(wiggle, L"displacement", 4.0f * float(sketch.wiggle));
        set(wiggle, L"traceFreq", 0.04f * float(sketch.wiggle + 1));
        set(wiggle, L"outwards", areRoundOutlines ? 1.5f : 0);
    }
    if (!sketch.brush)
        return;
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    const AutoPtr<VYR::Devices::ASimpleTexture> picture =
        device ? VYR::Devices::AcquireTexture(device, sketch.brush->Text().c_str()) : nullptr;
    StyleFragment* brush = picture ? chain.add(L"SausageFragment") : nullptr;
    if (!brush)
        return;
    const AutoPtr<VYR::Devices::TextureInstance> instance = new VYR::Devices::TextureInstance(picture.Get());
    brush->Input(Intern(L"texture"))->AsTexture(instance.Get());
    set(brush, L"lineWeight", sketch.brushWidth);
    set(brush, L"strokeOpacity", float(color >> 24) / 255);
    const GsRgb rgb = unpackRgb(color);
    brush->Input(Intern(L"strokeColor"))->AsFloat3({rgb[0], rgb[1], rgb[2]});
}

void setPen(StyleFragment* fragment, LineStroke* pen) {
    if (!fragment || !pen)
        return;
    fragment->Input(StyleParameters::LineStroke)->AsCountedObject(pen);
    fragment->Input(StyleParameters::GetEffectInstFromStroke)->AsBool(pen->LineColor() != 0);
}

/// What the chain makes as strokes with that pattern in pixels. Without a pen lines stay thin.
void addPattern(const GsAttributeContext& context, GsStyleChain& chain, uint32_t pattern, const GsSketch& sketch,
                LineStroke* pen) {
    addStrokes(chain, sketch, pen ? pen->LineColor() : 0);
    StyleFragment* dashes = chain.add(L"SymbolizationFragment");
    if (LineStyle* style = acquireLineStyle(context, kDashesOnScreen, linePatternOf(pattern).name, 1); dashes && style)
        dashes->Input(StyleParameters::LineStyle)->AsCountedObject(style);
    setPen(dashes, pen);
    setPen(chain.add(L"LineWeightFragment"), pen);
}

/// Finds edges sharper than the crease, or outlines: all, or those that such edges run along or don't.
StyleFragment* addEdges(GsStyleChain& chain, float crease, bool areOutlines, int outlineKind) {
    StyleFragment* edges = chain.add(L"GetEdgeFragment");
    if (!edges)
        return nullptr;
    const bool hasCrease = !areOutlines && crease < kNoCrease;
    edges->Input(Intern(L"getFeatureEdges"))->AsBool(hasCrease);
    edges->Input(Intern(L"includeHangingEdges"))->AsBool(hasCrease);
    edges->Input(Intern(L"getContours"))->AsBool(areOutlines);
    edges->Input(Intern(L"creaseAngle"))->AsFloat(hasCrease || outlineKind ? crease : -1);
    edges->Input(Intern(L"contourKind"))->AsInt(outlineKind);
    return edges;
}

bool hasFacetEdges(const GsAttributeContext& context) {
    return context.visualStyleData().misc().flags & GsVisualStyleProps::kFacetEdges;
}
/// Lines in place of faces: bodies must not turn into plain spots.
bool isWireframe(const GsAttributeContext& context) {
    return !context.showsFaces() && (context.visualStyleData().misc().flags & GsVisualStyleProps::kIsolines);
}
bool showsEdges(const GsAttributeContext& context) {
    return hasFacetEdges(context) || isWireframe(context) || context.isWireSolid();
}

} // namespace

GsSketch GsSketch::of(const GsAttributeContext& context) {
    const uint32_t effects = edgeEffectFlags(context, 0);
    const bool hasBrush = (effects & kSausage) && !context.extendedStyleName().empty();
    return {.strokes = effects & kJitter ? context.edgeModifierAmountA() + 1 : 1,
            .overhang = effects & kLineExtension ? context.edgeModifierValue() * 0.65f : 0,
            .wiggle = effects & kWiggle ? context.edgeModifierAmountB() : 0,
            .brush = hasBrush ? Intern(context.extendedStyleName()) : nullptr,
            .brushWidth = hasBrush ? context.texturedStrokeWidth() * kBrushUnit : 0};
}

AutoPtr<StyleGraph> GsEdgeStyleGraphs::graphFor(GsAttributeContext& context) {
    Look look{.edges = showsEdges(context), .silhouettes = context.hasSilhouettes(), .halo = context.haloGap() >= 1};
    if ((!look.edges && !look.silhouettes) || context.isHighlighted())
        return nullptr;
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    // In plain wireframes nothing hides what lies behind.
    look.faces = context.showsFaces()                         ? Look::kShown
                 : hasFacetEdges(context) || look.silhouettes ? Look::kHiding
                                                              : Look::kGone;
    const float opacity = context.opacity() * context.edgeStyleScale();
    if (look.edges) {
        look.crease = float(std::min(style.prop13Angle, kNoCrease));
        look.edge = {packColor(context.edgeColor(), opacity), context.lineWeightPixels()};
    }
    if (look.silhouettes)
        look.silhouette = {packColor(context.silhouetteColor(), opacity), float(context.silhouetteWidth()) * 0.5f};
    look.sketch = GsSketch::of(context);
    if (const auto known = m_graphs.find(look); known != m_graphs.end())
        return known->second;
    if (m_graphs.size() >= kMostGraphs)
        m_graphs.clear();
    return m_graphs[look] = make(look);
}

AutoPtr<StyleGraph> GsEdgeStyleGraphs::intersectionGraphFor(GsAttributeContext& context) {
    const IntersectionLook look{.pattern = context.intersectionEdgeLinePattern(), .sketch = GsSketch::of(context)};
    if (linePatternOf(look.pattern).dashes.empty() && look.sketch.isPlain())
        return nullptr;
    if (m_intersectionGraphs.size() >= kMostGraphs)
        m_intersectionGraphs.clear();
    AutoPtr<StyleGraph>& graph = m_intersectionGraphs[look];
    if (!graph) {
        GsStyleChain chain;
        addPattern(context, chain, look.pattern, look.sketch, nullptr);
        graph = chain.toGraph();
    }
    return graph;
}

AutoPtr<StyleGraph> GsEdgeStyleGraphs::hiddenEdgeGraphFor(GsAttributeContext& context) {
    if (!context.showsHiddenEdges())
        return nullptr;
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    HiddenLook look{
        .color = context.hasHiddenEdgeColor() ? packColor(context.hiddenEdgeColor(), context.edgeStyleScale()) : 0,
        .pattern = style.prop11Pattern,
        .crease = float(style.prop13Angle),
        .outlines = context.hasSilhouettes() && context.haloGap() < 1,
        .sketch = GsSketch::of(context)};
    if (!style.prop14Bit64)
        look.sketch.strokes = 1;
    if (const auto known = m_hiddenGraphs.find(look); known != m_hiddenGraphs.end())
        return known->second;
    GsStyleChain chain;
    if (StyleFragment* edges = addEdges(chain, look.crease, false, 0)) {
        edges->Input(Intern(L"getContours"))->AsBool(look.outlines);
        // On a round body its outline would be hidden by the body itself.
        edges->Input(Intern(L"contourBeside"))->AsFloat(0.5f);
    }
    const AutoPtr<LineStroke> pen = new LineStroke;
    pen->LineColor(look.color);
    pen->DeviceWidth(1);
    addPattern(context, chain, look.pattern, look.sketch, pen.Get());
    const AutoPtr<StyleGraph> graph = chain.toGraph();
    if (!graph)
        return nullptr;
    StyleFragment::BuildCacheDependency(graph.Get());
    if (m_hiddenGraphs.size() >= kMostGraphs)
        m_hiddenGraphs.clear();
    return m_hiddenGraphs[look] = graph;
}

void GsEdgeStyleGraphs::addLines(StyleGraph& graph, const Look& look, Lines lines) {
    const bool contours = lines != kEdges, isGap = contours && look.halo;
    const Pen& pen = contours ? look.silhouette : look.edge;
    GsSketch sketch = look.sketch;
    if (contours)
        sketch.overhang = 0; // silhouettes of round bodies have no corners
    // A gap is cut into what lies behind the body, not into the body. Outlines lie before thin edges anyway, but heavy
    // ones come nearer, and lines drawn by hand swing over the body.
    float behind = 0;
    if (isGap)
        behind = pen.width / 2;
    else if (contours && !sketch.isPlain())
        behind = -std::max(1.0f, look.edge.width / 2);
    else if (contours && look.edge.width > 1)
        behind = -1 - look.edge.width / 2;
    GsStyleChain chain;
    const bool isPart = lines == kRoundContours || lines == kSharpContours;
    if (StyleFragment* edges = addEdges(chain, look.crease, contours, isPart ? lines : 0))
        edges->Input(Intern(L"contourDepthBias"))->AsFloat(behind);
    if (!sketch.isPlain())
        addStrokes(chain, sketch, pen.color, !isGap && (lines == kRoundContours || lines == kContours));
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->LineColor(pen.color);
    stroke->LineWeight(pen.width);
    if (isGap) {
        // It lies around the body, not on it, and not on its edges either.
        stroke->Beside(lines == kSharpContours ? 1 : 0);
    } else if (contours && sketch.isPlain()) {
        // Round bodies hide the part of their outline that lies on them: a pixel is left beside them at least.
        stroke->LineWeight(std::max(pen.width, 2.0f));
        stroke->Beside(-std::max(pen.width, 0.5f) / 2);
    }
    if (!sketch.isPlain())
        setPen(chain.add(L"SymbolizationFragment"), stroke.Get());
    setPen(chain.add(L"LineWeightFragment"), stroke.Get());
    chain.appendTo(graph);
}

AutoPtr<StyleGraph> GsEdgeStyleGraphs::make(const Look& look) {
    AutoPtr<StyleGraph> graph = new StyleGraph;
    // The faces come first, so that edges lie on those that face the viewer squarely.
    if (look.faces != Look::kGone) {
        GsStyleChain rest;
        rest.add(look.faces == Look::kShown ? L"RelayFragment" : L"HiddenFaceFragment");
        rest.appendTo(*graph);
    }
    const auto addContours = [&](bool inParts) {
        if (inParts && look.edges && look.crease < kNoCrease) {
            addLines(*graph, look, kRoundContours);
            addLines(*graph, look, kSharpContours);
        } else {
            addLines(*graph, look, kContours);
        }
    };
    if (look.silhouettes && look.halo) // below the body's own edges
        addContours(true);
    if (look.edges)
        addLines(*graph, look, kEdges);
    if (look.silhouettes && !look.halo)
        addContours(look.sketch.wiggle > 0);
    graph->AddKeyword(StyleGraphs::SuperClassID);
    graph->Name(GsName::ExtractEdgesFragment);
    StyleFragment::BuildCacheDependency(graph.Get());
    return graph;
}
