/*
 * Collects the render items a node draws, first as cached before styling, then as a style graph
 * turns them out. The plain items go into a temporary attribute list, the graph's passes run over
 * that list, and their outputs are read back from it, so styling does not write to the node's own
 * list.
 */
#include "rendernodes/GsNodeItems.h"

#include "render/scene/ARenderNode.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"

using namespace VYR::Graphics;

GsNodeItems plainItemsOf(const ARenderNode& node, TraversalState& state) {
    GsNodeItems items;
    // A node without attributes gives a null container, and the loop below then leaves the result
    // empty.
    const CacheContainer* raw =
        node.Attributes()
            ? node.Attributes()->GetClosestCacheContainer(state.DataID(), AttributeLODList::UnstylizedID, state.Level())
            : nullptr;
    for (int i = 0; raw && i < raw->Count(); ++i)
        if (VYR::Devices::RenderItem* item = raw->Item(i) ? raw->Item(i)->Ordinary() : nullptr;
            item && item->RenderGeometry())
            items.emplace_back(item);
    return items;
}

GsNodeItems styledItems(const GsNodeItems& items, StyleGraph& graph, ADrawContext& context, TraversalState& state) {
    const AutoPtr<AttributeLODList> list = new AttributeLODList;
    for (const auto& item : items)
        list->AddCache(state.DataID(), AttributeLODList::UnstylizedID, state.Level(), item.Get(), false);
    // Outputs are gathered after each pass, so the result follows the order of the graph's passes.
    GsNodeItems result;
    for (const StyleGraph::Pass& pass : graph.Passes()) {
        graph.Interpret(pass, {&context, &state, list.Get(), state.Level(), 0});
        for (const VYR::Objects::UString* id : pass.OutputIDs) {
            const CacheContainer* made = list->GraphOutput(state.DataID(), id, state.Level(), graph.ResultsIn(state));
            for (int i = 0; made && i < made->Count(); ++i)
                if (IRenderItem* item = made->Item(i); item && item->Ordinary())
                    result.emplace_back(item->Ordinary());
        }
    }
    return result;
}
