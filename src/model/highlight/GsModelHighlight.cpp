// What a model does for the host's highlights. The trees are changed by the highlight thread when there is much to do;
// only the main thread finds out what the host means and tells the views.

#include "common/GsGlobals.h"
#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "model/GsModel.h"
#include "model/GsModelObserver.h"
#include "model/highlight/GsHighlightDrawable.h"
#include "scene/GsDeviceState.h"
#include "scene/GsNodeRegistry.h"
#include "threads/GsHighlightThread.h"

#include <algorithm>

namespace {

using Path = GsHighlightTree::Path;
using Trees = std::vector<GsPtr<GsHighlightTree>>;

// With a thread the work runs after the caller has returned, so it must own what it uses: trees
// are captured as GsPtr, paths and looks by value. Without one it is done on return.
void run(GsHighlightThread::Work work) {
    if (GsHighlightThread* thread = GsGlobals::get().highlightThread)
        thread->enqueue(std::move(work));
    else
        work();
}

void synchronize() {
    if (GsHighlightThread* thread = GsGlobals::get().highlightThread)
        thread->synchronize();
}

} // namespace

// Links that have neither an id nor a node are left out, so the path can be shorter than the list:
// three links with such a one in the middle give two steps.
GsHighlightTree::Path GsModel::highlightPathOf(const ZxArray<ZxGsDrawableLink>& links) {
    Path path;
    path.reserve(size_t(links.length()));
    for (const ZxGsDrawableLink& link : links) {
        GsNode* node = findNodeForLink(this, link);
        // The id comes first as the key, since it still names an entity that has no node at the
        // moment.
        if (!link.id.isNull())
            path.push_back({int64_t(link.id.value()), node, link.id});
        else if (node)
            path.push_back({int64_t(node->drawableWord()), node});
    }
    return path;
}

GsHighlightDrawable* GsModel::highlightDrawableForView(const ZxGsView* view) const {
    // A null view finds only the drawable made for all views, not just any drawable.
    const auto found = std::ranges::find(m_highlightDrawables, view, &GsHighlightDrawable::view);
    return found == m_highlightDrawables.end() ? nullptr : *found;
}

GsHighlightTree* GsModel::highlightTree(const ZxGsView* view) const {
    const GsHighlightDrawable* drawable = highlightDrawableForView(view);
    return drawable ? drawable->tree.get() : nullptr;
}

GsHighlightLook GsModel::highlightLook(GS::HighlightStyle style, ZxGsView* view, bool useDeviceSettings,
                                       bool rollover) const {
    GsHighlightLook look{.style = style};
    // Settings stay absent here, which differs from present ones with default values; addLook()
    // keeps two such looks apart.
    if (!useDeviceSettings && !rollover)
        return look;
    look.settings = {.rollover = rollover};
    // For a null view the first view in the list lends its device settings.
    const auto isAsked = [&](const auto& entry) { return !view || &entry->view->host() == view; };
    const auto shown = std::ranges::find_if(m_views, isAsked);
    // Without a device the values keep their defaults, and only the rollover flag is set.
    if (const GsDeviceState* device =
            useDeviceSettings && shown != m_views.end() ? (*shown)->view->deviceState() : nullptr)
        std::copy_n(device->highlightSettings().values.begin(), 3, look.settings->values.begin());
    return look;
}

void GsModel::redrawHighlights(const ZxGsView* view) {
    for (const auto& entry : m_views)
        if (entry->active && (!view || &entry->view->host() == view))
            entry->view->invalidateRenderType(kHighlight, 0);
}

ZxGiDrawable* GsModel::createHighlightDrawable(ZxGsNode* node, int64_t marker, uint32_t style, ZxGsView* view) {
    if (m_renderType != kHighlight)
        return nullptr;
    auto* drawable = new GsHighlightDrawable({marker, static_cast<GsNode*>(node), {}}, view);
    constexpr uint32_t kKind = 3, kHighlighted = 2;
    // Only the two lowest bits count: style 6 highlights the root, style 3 doesn't.
    if ((style & kKind) == kHighlighted)
        drawable->tree->highlightTop({});
    m_highlightDrawables.push_back(drawable);
    return drawable;
}

void GsModel::destroyHighlightDrawable(ZxGiDrawable* drawable) {
    const auto listed = std::ranges::find(m_highlightDrawables, drawable);
    if (listed != m_highlightDrawables.end()) {
        // Has to come before the erasure, while the entry can still say which view it belongs to.
        redrawHighlights((*listed)->view); // which may still show them
        m_highlightDrawables.erase(listed);
    }
    // Queued work may still hold the tree, which is counted by references and so outlives the
    // drawable.
    delete drawable;
}

bool GsModel::highlight(ZxGsNode* node, int64_t key, GS::HighlightStyle style, ZxGsView* view,
                        uint8_t useDeviceSettings, uint8_t flag) {
    GsHighlightTree* own = highlightTree(view);
    if (!node || key == 0 || !own || !static_cast<GsNode*>(node)->isKindOf(GsDrawableType::StdNode))
        return false;
    Trees others; // all views against single ones
    // With trees for all views, V1 and V2, a highlight for all collects those of V1 and V2. One
    // for V1 collects only the tree for all views.
    for (const GsHighlightDrawable* drawable : m_highlightDrawables)
        if (drawable->tree.get() != own && (!view || !drawable->view))
            others.push_back(drawable->tree);
    // The look and the target are worked out here on the calling thread; the queued work touches
    // only the trees.
    run([own = GsPtr(own), others = std::move(others), isForAll = !view,
         target = GsHighlightTarget{key, static_cast<GsNode*>(node), static_cast<GsNode*>(node)->objectId()},
         look = highlightLook(style, view, useDeviceSettings, flag)] {
        // Keeps an entry from being drawn twice in a view. A highlight for all takes the key out
        // of the single trees first. One for a single view is dropped if the common tree has the
        // key, even as a mere step towards something deeper.
        for (const GsPtr<GsHighlightTree>& other : others) {
            if (isForAll)
                other->unhighlight(target.key);
            else if (other->isHighlighted(target.key))
                return;
        }
        own->highlight(target, look);
    });
    redrawHighlights(view);
    // True says that the work was handed over, not that a tree has changed.
    return true;
}

bool GsModel::unhighlight(int64_t key, ZxGsView* view) {
    // What was highlighted for all views may be meant for the only one, and the other way round.
    Trees trees;
    if (GsHighlightTree* own = highlightTree(view))
        trees.emplace_back(own);
    // A given view also tries the common tree. A null view tries the tree of a single view only if
    // there is exactly one, which also guards the access to the first entry.
    if (m_views.size() == 1 || view)
        if (GsHighlightTree* other = highlightTree(view ? nullptr : &m_views.front()->view->host()))
            trees.emplace_back(other);
    if (trees.empty() || key == 0)
        return false;
    // The tree that was asked for comes first, and the search ends at the first one that had the
    // key.
    run([trees = std::move(trees), key] {
        for (const GsPtr<GsHighlightTree>& tree : trees)
            if (tree->unhighlight(key))
                return;
    });
    // Which tree had the key may not be known yet, so all active views are redrawn.
    redrawHighlights(nullptr);
    return true;
}

void GsModel::unhighlightAll(ZxGsView* view) {
    GsHighlightTree* tree = highlightTree(view);
    if (!tree)
        return;
    run([tree = GsPtr(tree)] { tree->unhighlightAll(); });
    redrawHighlights(view);
}

bool GsModel::highlightPath(const ZxArray<ZxGsDrawableLink>& links, int64_t marker, GS::HighlightStyle style,
                            ZxGsView* view, uint8_t useDeviceSettings, uint8_t flag) {
    GsHighlightTree* tree = highlightTree(view);
    if (!tree || links.isEmpty())
        return false;
    // The path is built before the work is queued, because finding nodes belongs to the main
    // thread.
    run([tree = GsPtr(tree), path = highlightPathOf(links), marker,
         look = highlightLook(style, view, useDeviceSettings, flag)] { tree->highlightPath(path, look, marker); });
    redrawHighlights(view);
    return true;
}

bool GsModel::unhighlightPath(const ZxArray<ZxGsDrawableLink>& links, int64_t marker, ZxGsView* view) {
    GsHighlightTree* tree = highlightTree(view);
    if (!tree || links.isEmpty())
        return false;
    run([tree = GsPtr(tree), path = highlightPathOf(links), marker] { tree->unhighlightPath(path, marker); });
    redrawHighlights(view);
    // True even if nothing was highlighted along the path.
    return true;
}

bool GsModel::isPathHighlighted(const ZxArray<ZxGsDrawableLink>& links, const int64_t* marker, ZxGsView* view) {
    // Waits for queued changes first: they would be missing from the answer, and the tree must not
    // be read while the other thread changes it.
    synchronize();
    const Path path = highlightPathOf(links);
    // A null view asks all the trees here, and a path that merely leads towards a highlight
    // counts.
    return std::ranges::any_of(m_highlightDrawables, [&](const GsHighlightDrawable* drawable) {
        return (!view || drawable->view == view) && drawable->tree->isPathHighlighted(path, marker, true);
    });
}

bool GsModel::isPathHighlightedInView(const ZxArray<ZxGsDrawableLink>& links, const int64_t* marker, ZxGsView* view) {
    synchronize();
    const GsHighlightTree* tree = highlightTree(view);
    // A null view means the common tree alone, and the path must lead into a highlight.
    return tree && tree->isPathHighlighted(highlightPathOf(links), marker, false);
}

bool GsModel::setPathHighlightTarget(int64_t key, ZxGiDrawable* drawable, ZxGsView* view) {
    // The tree is changed directly below and not through run(), so the highlight thread has to be
    // finished with it.
    synchronize();
    GsHighlightTree* tree = highlightTree(view);
    if (!tree || !tree->retarget(key, findNodeForDrawable(drawable)))
        return false;
    redrawHighlights(view);
    return true;
}
