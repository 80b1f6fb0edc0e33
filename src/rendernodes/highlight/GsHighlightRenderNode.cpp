/*
 * Draws a highlight from the items of another render node. RealizeNode compares a snapshot of what
 * the source looks like now with the one kept from last time, and returns early when they are
 * equal. Otherwise it empties its cache, has the source realize itself, copies and cuts the
 * source's items, gives areas their single effect and sends the rest through the passes. The order
 * counts: the source has to be realized before its items are read, and the snapshot is taken after
 * that. The helpers mix faded colours, swap wide lines for thin ones and work out the pens.
 */
#include "rendernodes/highlight/GsHighlightRenderNode.h"

#include "common/GsNames.h"
#include "frame/GsDrawView.h"
#include "frame/GsLayerFilter.h"
#include "frame/agents/GsNodeColor.h"
#include "frame/panes/GsPaneContext.h"
#include "ownerdraw/GsOwnerDrawGeometry.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/GeometryCodes.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleParameters.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/SpatialCells.h"
#include "render/scene/TraversalState.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"

#include <algorithm>
#include <cmath>
#include <limits>

using namespace VYR::Graphics;
using VYR::Objects::AutoPtr;
using VYR::Objects::float4;

// Walks the mesh primitive by primitive and writes the corners of the chosen ones into a new index
// buffer. Strips come out as lists, because the chosen primitives need not be neighbours. Null is
// also the result when no index buffer can be had.
AutoPtr<SimpleMesh> cutMesh(AVirtualDevice& device, SimpleMesh& mesh, const std::vector<int32_t>& primitives) {
    const AIndexBuffer* indices = mesh.IndexBuffer();
    const auto count = uint32_t(mesh.ElementCount());
    const int type = mesh.PrimitiveType();
    const bool isStrip = type == kLineStrip || type == kTriangleStrip;
    // Relies on the order of the type codes: points come before lines, and lines before triangles.
    const uint32_t corners = type >= kTriangleList ? 3 : type >= kLineList ? 2 : 1;
    // In a strip each element starts a new primitive: five elements of a triangle strip give
    // triangles at 0, 1 and 2. In a list of six they start at 0 and 3.
    const uint32_t step = isStrip ? 1 : corners;
    std::vector<uint32_t> part;
    // An incomplete primitive at the end is left out: a triangle list of 7 elements gives those at
    // 0 and 3, as 6 + 3 is more than 7.
    for (uint32_t first = 0, number = 0; first + corners <= count; first += step, ++number) {
        // The search needs the list in ascending order. What is looked up is the primitive's
        // original number, not its place in this mesh.
        if (!std::ranges::binary_search(primitives, int32_t(mesh.Original(number))))
            continue;
        uint32_t places[3] = {first, first + 1, first + 2};
        // Every second triangle of a strip winds the other way round. Number 1 has the places 1,
        // 2, 3 and is written as 1, 3, 2, so in the list it faces the same way as its neighbours.
        if (type == kTriangleStrip && number % 2 != 0)
            std::swap(places[1], places[2]);
        // Without an index buffer the place is itself the number of the vertex.
        for (uint32_t corner = 0; corner < corners; ++corner)
            part.push_back(indices ? indices->At(places[corner]) : places[corner]);
    }
    if (part.empty())
        return nullptr;
    const AutoPtr<AIndexBuffer> made =
        device.Caches()->Buffers()->Acquire(uint32_t(part.size()), 1, false, part.data());
    const int listType = corners == 3 ? kTriangleList : corners == 2 ? kLineList : kPointList;
    if (!made)
        return nullptr;
    // Takes over the box of the whole mesh, which may be larger than the part needs.
    AutoPtr<SimpleMesh> cut = new SimpleMesh(uint32_t(listType) | (mesh.TypeWord() & kNeverCoarser),
                                             mesh.VertexBuffer(), made.Get(), mesh.ModelBox());
    cut->PlanesOfParts(mesh.PlanesOfParts());
    return cut;
}

namespace {
// Geometry that is no SimpleMesh counts as no area and so goes through the passes.
bool isArea(const VYR::Devices::RenderItem& item) {
    const auto* mesh = InterfaceOf<SimpleMesh>(item.RenderGeometry());
    return mesh && mesh->PrimitiveType() >= kTriangleList;
}

float4 backgroundOf(const ADrawContext& context) {
    const auto* pane = context.PointerAttachment<GsPaneContext>(GsName::PaneContext);
    if (!pane || !pane->view)
        return {};
    const auto color = pane->view->frameColors().background;
    return {color[0], color[1], color[2], 1};
}

/// 0xAARRGGBB, with so much of the own colour.
uint32_t faded(const float4& own, float share, const float4& background) {
    // Opaque alpha comes first, and three shifts by 8 bits bring it to the top byte. An own value
    // of 1 on a background of 0 with a share of 0.5 gives 127.5 + 0.5 = 128, that is 0x80.
    uint32_t color = 0xFF;
    for (int i = 0; i < 3; ++i) {
        const float mixed = background[i] + (own[i] - background[i]) * share;
        color = color << 8 | uint32_t(std::clamp(mixed, 0.0f, 1.0f) * 255 + 0.5f);
    }
    return color;
}

/// Things that share a mesh have their colours there.
bool hasVertexColors(const VYR::Devices::RenderItem& item) {
    const auto* effect = dynamic_cast<const SolidEffectInstance*>(item.EffectInst());
    return effect && effect->ColorSource() == 2;
}

/// The same lines or points, each in its own colour with so much of it.
AutoPtr<IRenderGeom> fadedMesh(const VYR::Devices::RenderItem& item, float share, const float4& background) {
    constexpr uint32_t kColorUsage = 7, kColorWord = 4;
    IRenderGeom* const drawn = item.RenderGeometry();
    auto* mesh = InterfaceOf<SimpleMesh>(drawn);
    const MeshReader reader(mesh ? mesh->VertexBuffer() : nullptr, nullptr);
    AVertexFormat* format = reader ? mesh->VertexFormat() : nullptr;
    const VertexField* field = format && mesh->StreamCount() == 1 ? format->Field(kColorUsage) : nullptr;
    // Only a mesh with a single stream and a colour of the expected type can be recoloured.
    // Anything else is given back unchanged, in its full colours.
    if (!field || field->Type != kColorWord)
        return drawn;
    const uint32_t size = format->VertexSize(), count = reader.VertexCount();
    // Works on a copy of the vertex words, since the source goes on drawing from the original
    // buffer. With 7 words to a vertex and the colour at offset 6, the words 6, 13, 20 and so on
    // are replaced.
    std::vector<uint32_t> words(reader.Words(0), reader.Words(0) + size_t(size) * count);
    for (size_t at = field->Offset; at < words.size(); at += size)
        words[at] = faded(unpackColor(words[at]), share, background);
    const AutoPtr<AVertexBuffer> vertices = BufferCache().Acquire(format, count, uint32_t(words.size()), words.data());
    return vertices ? mesh->WithBuffers(vertices.Get(), mesh->IndexBuffer(), mesh->Items()).Get() : drawn;
}

/// In pixels.
float widthOf(const GsNodeItems& lines) {
    // The widest line counts, but never less than one pixel, which is also the result for an empty
    // list.
    float width = 1;
    for (const auto& item : lines)
        width = std::max(width, WideLines::WidthOf(item->RenderGeometry()));
    return width;
}

/// The lines without the widths of their pens.
GsNodeItems thinLines(const GsNodeItems& drawn) {
    // Swaps the geometry on copies of the items, so the list passed in keeps its wide lines for
    // the passes without a style.
    GsNodeItems thin;
    for (const auto& item : drawn) {
        thin.emplace_back(new VYR::Devices::RenderItem(*item));
        if (const auto* wide = InterfaceOf<WideLines>(item->RenderGeometry()); wide && wide->PickedAs())
            thin.back()->RenderGeometry(wide->PickedAs());
    }
    return thin;
}

/// A pen that is wider than those of the lines.
AutoPtr<LineStroke> penAround(const GsNodeItems& lines, const GsHighlightRenderNode::Pass& pass) {
    // The pass's pixels plus a multiple of the widest line: a width of 2 and an ownWidth of 1
    // around a line of 3 pixels give 5. With an ownWidth of 0 the lines don't matter.
    const AutoPtr<LineStroke> stroke = new LineStroke;
    stroke->DeviceWidth(pass.width + (pass.ownWidth > 0 ? pass.ownWidth * widthOf(lines) : 0));
    const auto* wide = lines.empty() ? nullptr : InterfaceOf<WideLines>(lines.front()->RenderGeometry());
    // A pen may have several widths, and each is widened by itself. With 1.5 and 1.5 a width of 4
    // becomes 7.5, and one of 0.5 counts as 1 and becomes 3. Only the first item's pen is asked.
    if (wide && pass.ownWidth > 0) {
        std::vector<float> widths = wide->Pen().Widths();
        for (float& width : widths)
            width = pass.width + pass.ownWidth * std::max(1.0f, width);
        stroke->Widths(std::move(widths));
    }
    return stroke;
}
} // namespace

GsHighlightRenderNode::GsHighlightRenderNode(ARenderNode* source, std::vector<Pass> passes,
                                             AutoPtr<EffectInstance> areas, std::vector<int32_t> primitives,
                                             uint8_t style, uint32_t hidingFlags, uint32_t looksBelow)
    : m_source(source), m_passes(std::move(passes)), m_areas(std::move(areas)), m_primitives(std::move(primitives)),
      m_style(style), m_hidingFlags(hidingFlags) {
    Locale(source->Locale());
    // Counts the source as one pixel wide, so a pass of 1.5 and 1.5 enters with 3.
    for (const Pass& pass : m_passes)
        m_widest = std::max<double>(m_widest, pass.width + pass.ownWidth);
    // What covers what stays as it is; of several looks the later one lies on top.
    double order = ASpatialCell::Order(*source);
    // Each look below moves the order up to the next double, the smallest step there is, so no
    // other value fits in between. With 0 the order equals the source's.
    for (; looksBelow > 0; --looksBelow)
        order = std::nextafter(order, std::numeric_limits<double>::infinity());
    ASpatialCell::SetOrder(*this, order);
}

GsHighlightRenderNode::~GsHighlightRenderNode() = default;

// Whatever the cached items depend on has to go in here, or a change of it leaves an outdated
// highlight on the screen. Of the geometry only the first item is compared.
GsHighlightRenderNode::Shown GsHighlightRenderNode::shownNow(const ADrawContext& context, TraversalState& state) const {
    Shown shown;
    shown.level = state.Level();
    if (const GsNodeItems items = plainItemsOf(*m_source, state); !items.empty())
        shown.geometry = items.front()->RenderGeometry();
    const uint64_t view = StyleGraph::ViewStamp(context);
    // A missing style adds a 0, so the stamps keep their places and their number from one call to
    // the next.
    const auto add = [&](const StyleGraph* style) {
        shown.stamps.push_back(style ? style->OutputStamp(view, state) : 0);
    };
    add(m_source->Style());
    for (const Pass& pass : m_passes) {
        add(pass.style.Get());
        if (!pass.effect)
            shown.color = ownColor(context, pass.ownColor);
    }
    return shown;
}

/// The source's items before any style, cut down to the chosen primitives.
GsHighlightRenderNode::Items GsHighlightRenderNode::plainItems(ADrawContext& context, TraversalState& state) const {
    // The items are copied before their geometry is changed, as the originals belong to the
    // source.
    Items items;
    for (const auto& item : plainItemsOf(*m_source, state)) {
        const AutoPtr<VYR::Devices::RenderItem> own = new VYR::Devices::RenderItem(*item);
        if (const auto* content = InterfaceOf<GsOwnerDrawGeometry>(item->RenderGeometry())) {
            own->RenderGeometry(content->highlighted(m_style, m_primitives).Get());
        } else if (!m_primitives.empty()) {
            auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
            const AutoPtr<SimpleMesh> part =
                mesh && context.VirtualDevice() ? cutMesh(*context.VirtualDevice(), *mesh, m_primitives) : nullptr;
            // An item in which none of the chosen primitives lies is dropped, and so is one whose
            // geometry can't be cut.
            if (!part)
                continue;
            own->RenderGeometry(part.Get());
        }
        items.push_back(own);
    }
    return items;
}

/// 0xAARRGGBB
uint32_t GsHighlightRenderNode::ownColor(const ADrawContext& context, float share) const {
    return faded(colorOfNode(*m_source, context.PointerAttachment<GsPaneContext>(GsName::PaneContext)), share,
                 backgroundOf(context));
}

// A hidden or filtered source leaves the cache empty and the node unrealized, so the highlight is
// made anew once the source shows again.
void GsHighlightRenderNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr& children) {
    const bool isShown = !(m_source->mFlags & m_hidingFlags) && !isOnFilteredLayer(m_source.Get());
    if (isShown && m_source->HasLODs())
        m_source->RealizeNode(context, state, children); // it may be another one at this size
    // Compares only when the node was realized before; until then m_shown says nothing about the
    // cache.
    if (isShown && (mFlags & Realized) && m_shown == shownNow(context, state))
        return;
    mAttributes->ClearAll();
    ClearFlag(Realized);
    if (!isShown)
        return;
    m_source->RealizeNode(context, state, children);
    // Taken once the source is realized, since that may have changed its geometry; an earlier
    // snapshot would differ next time and force another rebuild.
    m_shown = shownNow(context, state);
    Items plain = plainItems(context, state);
    if (!plain.empty() && InterfaceOf<GsOwnerDrawGeometry>(plain[0]->RenderGeometry())) {
        // It draws its highlight itself, in one go.
        mAttributes->AddCache(state.DataID(), AttributeLODList::UnstylizedID, state.Level(), plain[0].Get(), false);
        SetFlag(Realized);
        return;
    }
    const auto add = [&](const VYR::Devices::RenderItem& item, EffectInstance* effect) {
        const AutoPtr<VYR::Devices::RenderItem> own = new VYR::Devices::RenderItem(item);
        // A source item marked as hidden still gets a visible highlight.
        own->RenderHidden(false);
        own->EffectInst(effect);
        mAttributes->AddCache(state.DataID(), AttributeLODList::UnstylizedID, state.Level(), own.Get(), false);
    };
    // Another style takes the place of the source's, which cuts it.
    const AutoPtr<StyleGraph> clipping = clippingOf(m_source->Style());
    // For items that don't go through the source's own style; without clipping they pass
    // unchanged.
    const auto cut = [&](const Items& items) {
        return clipping ? styledItems(items, *clipping, context, state) : items;
    };
    if (m_areas) {
        // Moves the areas to the end and keeps the order within both groups. They get their one
        // effect and are then removed, so that the passes see only the rest.
        const auto areas =
            std::stable_partition(plain.begin(), plain.end(), [](const auto& item) { return !isArea(*item); });
        for (const auto& item : cut(Items(areas, plain.end())))
            add(*item, m_areas.Get());
        plain.erase(areas, plain.end());
    }
    Items drawn = m_source->Style() ? styledItems(plain, *m_source->Style(), context, state) : plain;
    // Triangles that stand for gaps are not to be highlighted, so they are taken out before the
    // pens are measured and the passes run.
    std::erase_if(drawn, [](const auto& item) {
        const auto* edges = EdgeTriangles::Behind(item->RenderGeometry());
        return edges && edges->What() == EdgeTriangles::kGap;
    });
    if (m_source->Reach() > 0)
        plain = thinLines(drawn); // with the symbols beside them
    for (const Pass& pass : m_passes) {
        // Graphs are shared by highlights with the same pattern, so the pen has to be set right
        // before the items are styled; the last user may have left another one.
        if (pass.style)
            pass.style->Input(StyleParameters::LineStroke)->AsCountedObject(penAround(drawn, pass).Get());
        for (const auto& item : pass.style ? cut(styledItems(plain, *pass.style, context, state)) : drawn) {
            if (pass.effect) {
                add(*item, pass.effect.Get());
                continue;
            }
            // Vertex colours are used as they are for a share of 1 and mixed into a new mesh for a
            // smaller one. For a share of 0 they are ignored, and the item gets the plain
            // background colour.
            const bool areColored = pass.ownColor > 0 && hasVertexColors(*item);
            if (areColored && pass.ownColor < 1)
                item->RenderGeometry(fadedMesh(*item, pass.ownColor, backgroundOf(context)).Get());
            // A 0 means that the vertices bring the colours. It can't be mistaken for a real
            // colour, because ownColor always sets the alpha byte to 0xFF.
            add(*item, Sys::StyleEngine()
                           ->ColoredEffect(item->EffectInst(), areColored ? 0 : ownColor(context, pass.ownColor))
                           .Get());
        }
    }
    // Set last, as the early return above relies on a complete cache.
    SetFlag(Realized);
}
