/*
 * Keeps the children of a container and walks over them to draw, traverse, visit, move, highlight
 * and transform. Entries that are null are skipped, and whoever empties one has to raise the hole
 * flag, or compaction passes it by. Drawing and traversing call into children that may change the
 * list, so these walks go by index and read the size anew at each step.
 */
#include "drawables/containers/GsChildArray.h"

#include "drawables/attributes/GsTransforms.h"
#include "drawables/containers/GsStdContainer.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "scene/GsChangeRecord.h"
#include "scene/GsGeometry.h"
#include "scene/GsNode.h"

#include <algorithm>

// Null answers -1 even when there are holes, which would otherwise match it.
ptrdiff_t GsChildArray::indexOf(const GsDrawable* child) const {
    const auto found = std::find(items.begin(), items.end(), child);
    return child && found != items.end() ? found - items.begin() : -1;
}

void GsChildArray::removeHoles() {
    if (hasHoles)
        std::erase_if(items, [](const auto& child) { return !child; });
    hasHoles = false;
}

void GsChildArray::shrink() {
    // With room for 12, up to 8 children give memory back (8 / 3 = 2 is below 12 / 4 = 3), while 9
    // don't. Smaller lists are left alone, so that they don't allocate again and again.
    if (items.capacity() >= 12 && items.size() / 3 < items.capacity() / 4)
        items.shrink_to_fit();
}

/// Containers that are used again keep room for a few children.
static constexpr size_t kKeptRoom = 8;

GsChildArray GsChildArray::take() {
    // Leaves this array empty, without holes and without memory. Only a list with room for at most
    // 8 is trimmed; a larger one is handed over with the room it has.
    GsChildArray taken = std::exchange(*this, {});
    if (taken.items.capacity() <= kKeptRoom)
        taken.items.shrink_to_fit();
    return taken;
}

void GsChildArray::letGo() {
    GsDrawableList gone;
    gone.swap(items); // what ends may come back here
    gone.clear();
    // The small memory is taken back for the next use, but only if no child that went has put
    // something into the list meanwhile; otherwise the swap would lose it.
    if (items.capacity() == 0 && gone.capacity() <= kKeptRoom)
        items.swap(gone);
}

/// The last of the children that one has drawn with its own: entities whose lines are merged mostly stand together, and
/// to ask each of very many takes longer than the picture.
static size_t lastDrawnWith(const GsDrawableList& items, size_t first) {
    // Answers the index of the last child covered by the drawing of the one at first, or first
    // itself when nothing is merged, the merge is broken or another entity leads it.
    const GsDrawable* child = items[first].get();
    if (first + 1 == items.size() || !child || !child->isKindOf(GsDrawableType::StdGenericNode))
        return first;
    const GsMergedShapes* merged = static_cast<const GsNode*>(child)->mergedShapes();
    if (!merged || merged->isBroken() || merged->parts().front().entity != child)
        return first;
    size_t last = first;
    // Only an unbroken run in the same order counts. With parts A, B, C and children A, B, X, C
    // the answer for A is 1, and the walk goes on at X.
    for (size_t i = 1; i < merged->parts().size() && last + 1 < items.size(); ++i, ++last)
        if (const GsNode* entity = merged->parts()[i].entity; !entity || items[last + 1] != entity)
            break;
    return last;
}

void GsChildArray::draw(GsViewState& view) const {
    for (size_t i = 0; i < items.size(); ++i)
        if (items[i]) {
            items[i]->draw(view);
            // Asked after the child has drawn, so that it sees the merged shapes as they are then.
            // The loop's own step moves on to the next child.
            i = lastDrawnWith(items, i);
        }
}

void GsChildArray::traverse(GsTraversalRequest& request, uint8_t flags) const {
    for (size_t i = 0; i < items.size(); ++i) // what the host does meanwhile may draw and change them
        if (const GsPtr<GsDrawable> child = items[i])
            child->traverse(request, flags);
}

void GsChildArray::accept(GsVisitor& visitor) const {
    for (const auto& child : items)
        if (child)
            child->accept(visitor);
}

void GsChildArray::drawPath(GsViewState& view, const GsChangeRecord& path) const {
    const GsChangeRecord* next = path.next.get();
    const GsDrawable* target = next ? next->node : nullptr;
    for (const auto& child : items) {
        // More than a skip: where the path ends here the target is null too, and a hole would
        // match it and lead to a null next.
        if (!child)
            continue;
        if (child == target)
            next->node->drawPath(view, *next);
        else
            child->draw(view);
    }
}

bool GsChildArray::move(GsNode& node, GsNode* anchor, uint32_t mode) {
    const ptrdiff_t from = indexOf(&node);
    const ptrdiff_t at = anchor ? indexOf(anchor) : -1;
    // Without an anchor there is nothing to swap with, so kSwap is refused. Nothing has been
    // changed yet when this fails.
    if (from < 0 || &node == anchor || (anchor && at < 0) || mode > (anchor ? GsContainer::kSwap : GsContainer::kAfter))
        return false;
    if (mode == GsContainer::kSwap) {
        std::swap(items[from], items[at]);
        return true;
    }
    // The place is counted while the node is still in the list. Without an anchor, kBefore turns
    // -1 into the start and kAfter means the end.
    ptrdiff_t to = mode == GsContainer::kBefore ? std::max<ptrdiff_t>(at, 0)
                   : anchor                     ? at + 1
                                                : ptrdiff_t(items.size());
    const auto begin = items.begin();
    // Only the children between the two places shift. In A, B, C, D, moving A behind C gives from
    // 0 and to 3, and the result is B, C, A, D; moving D before B gives from 3 and to 1, and the
    // result is A, D, B, C. With equal places nothing moves.
    if (to > from)
        std::rotate(begin + from, begin + from + 1, begin + to);
    else
        std::rotate(begin + to, begin + from, begin + from + 1);
    return true;
}

GsPtr<GsStdContainer> GsChildArray::cloneForSubHighlight(const GsMarkerList& markers, bool inheritedFlag) const {
    GsPtr<GsStdContainer> clone = GsStdContainer::acquire();
    clone->setInheritedFlag(inheritedFlag);
    bool found = false;
    for (const auto& child : items) {
        if (!child || child->isKindOf(GsDrawableType::StdGenericNode))
            continue;
        if (!child->isKindOf(GsDrawableType::Geometry)) {
            // What is neither a node nor geometry goes into the clone as the same object, in its
            // place, so that the settings still come before the parts they apply to. Alone it
            // isn't worth a clone: without a marked part the answer is null.
            clone->addChild(child.get());
        } else if (const auto part = static_cast<GsGeometry*>(child.get())->cloneForSubHighlight(markers)) {
            clone->addChild(part.get());
            found = true;
        }
    }
    return found ? clone : nullptr;
}

GsDrawableList GsChildArray::transformable(const KV_Matrix& matrix) const {
    GsDrawableList found;
    // Above 0 the walk is inside a nested transform. Children there are neither collected nor able
    // to refuse, as they are left to what opened it.
    int depth = 0;
    for (const auto& child : items) {
        if (!child)
            continue;
        const uint32_t type = child->drawableType();
        if (depth == 0 && type == GsDrawableType::PushTransform)
            found.push_back(child);
        else if (depth == 0 && GsDrawableType::isKindOf(type, GsDrawableType::Geometry) &&
                 static_cast<GsGeometry*>(child.get())->canTransformBy(matrix))
            found.push_back(child);
        else if (depth == 0 && !GsDrawableType::isKindOf(type, GsDrawableType::Attribute))
            return {};
        // Counted after the child was judged, so what opens a level is still judged by the level
        // outside it.
        if (GsDrawableType::isKindOf(type, GsDrawableType::ViewRelatedAttribute) ||
            GsDrawableType::isKindOf(type, GsDrawableType::ModifyTransform))
            ++depth;
        else if (type == GsDrawableType::PopTransform)
            --depth;
    }
    return found;
}
