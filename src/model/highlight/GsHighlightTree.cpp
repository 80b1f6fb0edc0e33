/*
 * Edits and searches the tree of highlighted places and notes in m_changes what each edit did,
 * until takeChanges() hands that over. Detached steps are marked and moved there, not destroyed,
 * since the list of changed steps may still point to them. Below the root a highlighted step has
 * no children: highlighting it removes them, and longer paths through it count as part of it. The
 * root is exempt and can have both.
 */
#include "model/highlight/GsHighlightTree.h"

#include <algorithm>
#include <utility>

GsHighlightStep* GsHighlightStep::findChild(int64_t key) const {
    const auto found = children.find(key);
    return found == children.end() ? nullptr : found->second.get();
}

bool GsHighlightStep::addLook(GsHighlightLook look, int64_t marker) {
    // Looks with the same style and settings share one entry. Marker 5 and then 7 give the markers
    // 5 and 7; marker 0 after that empties the list, which means the whole.
    const auto same = std::ranges::find_if(looks, [&](const GsHighlightLook& other) { return other.isLike(look); });
    if (same == looks.end()) {
        if (marker != 0)
            look.markers = {marker};
        looks.push_back(std::move(look));
        return true;
    }
    // The whole includes every part.
    if (same->markers.empty() || std::ranges::find(same->markers, marker) != same->markers.end())
        return false;
    if (marker == 0)
        same->markers.clear();
    else
        same->markers.push_back(marker);
    return true;
}

bool GsHighlightStep::removeMarker(int64_t marker) {
    for (auto look = looks.begin(); look != looks.end(); ++look) {
        if (std::erase(look->markers, marker) == 0)
            continue;
        // An empty list would stand for the whole, so the look has to go along with its last
        // marker.
        if (look->markers.empty())
            looks.erase(look);
        return true;
    }
    return false;
}

GsHighlightStep& GsHighlightTree::add(GsHighlightStep& parent, const GsHighlightTarget& target) {
    auto& place = parent.children[target.key];
    // An existing child would be destroyed here without passing through m_changes, so callers
    // first make sure that the key is free.
    place = std::make_unique<GsHighlightStep>(&parent, target);
    return *place;
}

namespace {
void markRemoved(GsHighlightStep& step) {
    step.isRemoved = true;
    for (const auto& [key, child] : step.children)
        markRemoved(*child);
}
} // namespace

/// Takes the steps that led nowhere else along.
void GsHighlightTree::remove(GsHighlightStep& step) {
    GsHighlightStep* last = &step;
    // With only A/B/C in the tree, removing C detaches A. If A has another child, the climb ends
    // at B. The step must not be the root, which has no parent.
    while (last->parent != &m_root && last->parent->children.size() == 1)
        last = last->parent;
    markRemoved(*last);
    const auto place = last->parent->children.find(last->target.key);
    // Ownership moves out before the entry is erased, so the step survives the erasure.
    m_changes.removed.push_back(std::move(place->second));
    last->parent->children.erase(place);
}

void GsHighlightTree::removeChildren(GsHighlightStep& step) {
    for (auto& [key, child] : std::exchange(step.children, {})) {
        markRemoved(*child);
        m_changes.removed.push_back(std::move(child));
    }
}

GsHighlightStep* GsHighlightTree::find(const Path& path) {
    GsHighlightStep* step = &m_root;
    for (auto target = path.begin(); step && target != path.end(); ++target)
        step = step->findChild(target->key);
    // An empty path ends at the root, which counts as not found; this keeps the root away from
    // remove().
    return step == &m_root ? nullptr : step;
}

bool GsHighlightTree::highlight(const GsHighlightTarget& target, const GsHighlightLook& look) {
    GsHighlightStep* step = m_root.findChild(target.key);
    if (step && step->isHighlighted())
        return true;
    if (step)
        removeChildren(*step);
    else
        step = &add(m_root, target);
    step->looks = {look};
    m_changes.changed.push_back(step);
    return true;
}

bool GsHighlightTree::unhighlight(int64_t key) {
    GsHighlightStep* step = m_root.findChild(key);
    if (step)
        remove(*step);
    return step;
}

void GsHighlightTree::unhighlightAll() { removeChildren(m_root); }

void GsHighlightTree::highlightTop(const GsHighlightLook& look) {
    m_root.looks = {look};
    m_changes.changed.push_back(&m_root);
}

bool GsHighlightTree::highlightPath(const Path& path, const GsHighlightLook& look, int64_t marker) {
    if (path.empty())
        return false;
    GsHighlightStep* step = &m_root;
    for (const GsHighlightTarget& target : path) {
        // A highlighted root doesn't end the walk, so single paths can still get their own look
        // below it.
        if (step->isHighlighted() && step != &m_root)
            return true; // as a part of that
        GsHighlightStep* next = step->findChild(target.key);
        step = next ? next : &add(*step, target);
    }
    // The step may have been made while the entity had another node or none. The old node goes to
    // the released list, so that its last reference isn't dropped on the highlight thread.
    if (const GsPtr<GsNode>& node = path.back().node; node && !(node == step->target.node))
        m_changes.released.push_back(std::exchange(step->target.node, node));
    removeChildren(*step);
    if (step->addLook(look, marker))
        m_changes.changed.push_back(step);
    return true;
}

bool GsHighlightTree::unhighlightPath(const Path& path, int64_t marker) {
    GsHighlightStep* step = find(path);
    // A part can't be taken out of a highlighted whole: its look lists no markers, so
    // removeMarker() answers false.
    if (!step || (marker != 0 && !step->removeMarker(marker)))
        return false;
    // Other markers or looks keep the step alive. Marker 0 removes it with everything below, even
    // if it only leads to highlighted steps.
    if (marker != 0 && step->isHighlighted())
        m_changes.changed.push_back(step);
    else
        remove(*step);
    return true;
}

bool GsHighlightTree::isPathHighlighted(const Path& path, const int64_t* marker, bool towardsIsEnough) const {
    const GsHighlightStep* step = &m_root;
    // Stops at the first highlighted step, so with A/B highlighted the path A/B/C counts as well.
    // Path A alone ends on a step that merely leads there, and towardsIsEnough decides.
    for (auto target = path.begin(); target != path.end() && !step->isHighlighted(); ++target) {
        step = step->findChild(target->key);
        if (!step)
            return false;
    }
    if (!step->isHighlighted() || !marker)
        return step->isHighlighted() || towardsIsEnough;
    return std::ranges::any_of(step->looks, [&](const GsHighlightLook& look) {
        return std::ranges::find(look.markers, *marker) != look.markers.end();
    });
}

bool GsHighlightTree::retarget(int64_t key, GsNode* node) {
    GsHighlightStep* step = m_root.findChild(key);
    if (!step || !step->isHighlighted())
        return false;
    // The former node is let go right here and not put on the released list.
    step->target.node = node;
    m_changes.changed.push_back(step);
    return true;
}
