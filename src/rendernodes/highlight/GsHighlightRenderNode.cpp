#include "rendernodes/highlight/GsHighlightRenderNode.h"

#include "common/GsNames.h"
#include "frame/GsDrawView.h"
#include "frame/GsLayerFilter.h"
#include "frame/agents/GsNodeColor.h"
#include "frame/panes/GsPaneContext.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/GeometryCodes.h"
#include "render/device/Sys.h"
#include "render/lines/StyleEngine.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"

#include <algorithm>

using namespace VYR::Graphics;
using VYR::Objects::AutoPtr;
using VYR::Objects::float4;

namespace {

/// Runs the items through a style graph.
template <typename Items>
Items styled(const Items& items, StyleGraph& graph, ADrawContext& context, TraversalState& state) {
    const AutoPtr<AttributeLODList> list = new AttributeLODList;
    for (const auto& item : items)
        list->AddCache(state.DataID(), AttributeLODList::UnstylizedID, state.Level(), item.Get(), false);
    Items result;
    for (const StyleGraph::Pass& pass : graph.Passes()) {
        graph.Interpret(pass, {&context, &state, list.Get(), state.Level(), 0});
        for (const VYR::Objects::UString* id : pass.OutputIDs) {
            const CacheContainer* made = list->GraphOutput(state.DataID(), id, state.Level(), graph.Serial());
            for (int i = 0; made && i < made->Count(); ++i)
                if (IRenderItem* item = made->Item(i); item && item->Ordinary())
                    result.emplace_back(item->Ordinary());
        }
    }
    return result;
}

} // namespace

AutoPtr<SimpleMesh> cutMesh(AVirtualDevice& device, SimpleMesh& mesh, const std::vector<int32_t>& primitives) {
    const AIndexBuffer* indices = mesh.IndexBuffer();
    const auto count = uint32_t(mesh.ElementCount());
    const int type = mesh.PrimitiveType();
    const bool isStrip = type == kLineStrip || type == kTriangleStrip;
    const uint32_t corners = type >= kTriangleList ? 3 : type >= kLineList ? 2 : 1;
    const uint32_t step = isStrip ? 1 : corners;
    std::vector<uint32_t> part;
    for (uint32_t first = 0, number = 0; first + corners <= count; first += step, ++number) {
        if (!std::ranges::binary_search(primitives, int32_t(mesh.Original(number))))
            continue;
        uint32_t places[3] = {first, first + 1, first + 2};
        if (type == kTriangleStrip && number % 2 != 0)
            std::swap(places[1], places[2]);
        for (uint32_t corner = 0; corner < corners; ++corner)
            part.push_back(indices ? indices->At(places[corner]) : places[corner]);
    }
    if (part.empty())
        return nullptr;
    const AutoPtr<AIndexBuffer> made =
        device.Caches()->Buffers()->Acquire(uint32_t(part.size()), 1, false, part.data());
    const int listType = corners == 3 ? kTriangleList : corners == 2 ? kLineList : kPointList;
    return made ? new SimpleMesh(uint32_t(listType), mesh.VertexBuffer(), made.Get(), mesh.ModelBox()) : nullptr;
}

GsHighlightRenderNode::GsHighlightRenderNode(ARenderNode* source, std::vector<Pass> passes,
                                             std::vector<int32_t> primitives, bool showsHidden)
    : m_source(source), m_passes(std::move(passes)), m_primitives(std::move(primitives)), m_showsHidden(showsHidden) {
    Locale(source->Locale());
}

GsHighlightRenderNode::~GsHighlightRenderNode() = default;

bool GsHighlightRenderNode::isUpToDate() const {
    const auto changes = [](const StyleGraph* graph) { return graph && graph->IsViewDependent(); };
    return (mFlags & Realized) && !m_source->HasLODs() && !changes(m_source->Style()) &&
           std::ranges::none_of(m_passes, [&](const Pass& pass) { return !pass.effect || changes(pass.style.Get()); });
}

/// The source's items before any style, cut down to the chosen primitives.
GsHighlightRenderNode::Items GsHighlightRenderNode::plainItems(ADrawContext& context, TraversalState& state) const {
    Items items;
    const AttributeLODList* attributes = m_source->Attributes();
    const CacheContainer* raw =
        attributes ? const_cast<AttributeLODList*>(attributes)
                         ->GetClosestCacheContainer(state.DataID(), AttributeLODList::UnstylizedID, state.Level())
                   : nullptr;
    for (int i = 0; raw && i < raw->Count(); ++i) {
        VYR::Devices::RenderItem* item = raw->Item(i) ? raw->Item(i)->Ordinary() : nullptr;
        if (!item || !item->RenderGeometry())
            continue;
        const AutoPtr<VYR::Devices::RenderItem> own = new VYR::Devices::RenderItem(*item);
        if (!m_primitives.empty()) {
            auto* mesh = InterfaceOf<SimpleMesh>(item->RenderGeometry());
            const AutoPtr<SimpleMesh> part =
                mesh && context.VirtualDevice() ? cutMesh(*context.VirtualDevice(), *mesh, m_primitives) : nullptr;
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
    const auto* pane = context.PointerAttachment<GsPaneContext>(GsName::PaneContext);
    const float4 own = colorOfNode(*m_source, pane);
    uint32_t color = 0xFF;
    for (int i = 0; i < 3; ++i) {
        const float background = pane && pane->view ? pane->view->frameColors().background[size_t(i)] : 0.0f;
        const float mixed = background + (own[i] - background) * share;
        color = color << 8 | uint32_t(std::clamp(mixed, 0.0f, 1.0f) * 255 + 0.5f);
    }
    return color;
}

void GsHighlightRenderNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr& children) {
    const bool isShown = (m_showsHidden || !(m_source->mFlags & NotDrawn)) && !isOnFilteredLayer(m_source.Get());
    if (isShown && isUpToDate())
        return;
    mAttributes->ClearAll();
    ClearFlag(Realized);
    if (!isShown)
        return;
    m_source->RealizeNode(context, state, children);
    const Items plain = plainItems(context, state);
    const Items drawn = m_source->Style() ? styled(plain, *m_source->Style(), context, state) : plain;
    for (const Pass& pass : m_passes) {
        for (const auto& item : pass.style ? styled(plain, *pass.style, context, state) : drawn) {
            const AutoPtr<EffectInstance> effect =
                pass.effect ? pass.effect
                            : Sys::StyleEngine()->ColoredEffect(item->EffectInst(), ownColor(context, pass.ownColor));
            const AutoPtr<VYR::Devices::RenderItem> own = new VYR::Devices::RenderItem(*item);
            own->RenderHidden(false);
            own->EffectInst(effect.Get());
            mAttributes->AddCache(state.DataID(), AttributeLODList::UnstylizedID, state.Level(), own.Get(), false);
        }
    }
    SetFlag(Realized);
}
