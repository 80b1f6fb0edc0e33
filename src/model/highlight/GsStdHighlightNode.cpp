/*
 * Connects a tree of highlights with the views that show it. The copies live in a
 * GsShownHighlights companion on each view entry, while the node holds the tree and the view it is
 * meant for. A draw first synchronizes with the highlight thread, then hands the tree's changes to
 * the existing companions, makes one for its own entry if there is none, and refreshes it.
 */
#include "model/highlight/GsStdHighlightNode.h"

#include "common/GsGlobals.h"
#include "model/GsModel.h"
#include "model/GsModelObserver.h"
#include "model/highlight/GsHighlightDrawable.h"
#include "model/highlight/GsShownHighlights.h"
#include "scene/GsViewModelEntry.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"
#include "threads/GsHighlightThread.h"

GsPtr<GsStdHighlightNode> GsStdHighlightNode::create(GsHighlightDrawable& drawable) {
    return new GsStdHighlightNode(drawable);
}

GsStdHighlightNode::GsStdHighlightNode(GsHighlightDrawable& drawable)
    : GsStdGenericNode(drawable, 0), m_tree(drawable.tree), m_view(drawable.view) {
    setValid();
}

void GsStdHighlightNode::accept(GsVisitor& visitor) { visitor.visitStdHighlightNode(*this); }

void GsStdHighlightNode::distributeChanges(const GsModel& model) {
    const GsHighlightTree::Changes changes = m_tree->takeChanges();
    if (changes.changed.empty() && changes.removed.empty())
        return;
    for (const auto& shown : model.viewEntries())
        for (GsViewModelEntry* top : shown->view->topsOf(*this, ZxGsModel::kHighlight)) {
            auto* highlights = static_cast<GsShownHighlights*>(top->companion.get());
            // An entry without a companion misses nothing: its first draw fills a new one from the
            // whole tree.
            if (!highlights)
                continue;
            for (const auto& step : changes.removed)
                highlights->remove(*step);
            // A step can be in both lists. Without this test, change would make a new copy for a
            // step that was just removed.
            for (GsHighlightStep* step : changes.changed)
                if (!step->isRemoved)
                    highlights->change(*step);
        }
}

void GsStdHighlightNode::draw(GsViewState& view) {
    if (const auto thread = GsGlobals::get().highlightThread.load())
        thread->synchronize();
    const GsModel* model = toGsModel(view.walk().model);
    const GsNodeInstance* place = view.traits().currentInstance();
    // A view that has an owner also shows the highlights meant for that owner.
    const bool isFor = !m_view || m_view == &view.host() || (view.ownerView() && m_view == &view.ownerView()->host());
    if (!model || !place || !isFor)
        return;
    GsViewModelEntry& entry = place->entry();
    if (hasFlag(GsNodeFlag::kDetached)) { // the host has destroyed its root
        entry.companion = nullptr;
        return;
    }
    distributeChanges(*model);
    if (!entry.companion) {
        auto highlights = std::make_unique<GsShownHighlights>(entry);
        m_tree->forEachHighlighted([&](GsHighlightStep& step) { highlights->change(step); });
        entry.companion = std::move(highlights);
    }
    pushTraitsState(view);
    // Set between push and pop, so the mark covers the copies built here and ends with them.
    view.traits().bundle().uncommonAttributesForWrite().highlighted = true;
    static_cast<GsShownHighlights&>(*entry.companion).refresh(view);
    popTraitsState(view);
}
