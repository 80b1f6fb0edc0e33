/*
 * Keeps an order of entities for blocks in which something was moved, and draws such blocks in
 * that order. A map holds one GsBlockOrder per block: of makes it, find only looks, and draw
 * leaves blocks without one to the caller. Both draw and apply go through entities first, which
 * appends what the block has gained since.
 */
#include "model/regeneration/GsBlockOrder.h"

#include "common/GsChangeCounter.h"
#include "common/GsHostQueries.h"
#include "common/GsSlot.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbEntity.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "scene/GsContainer.h"

#include <algorithm>
#include <map>

namespace {
using Orders = std::map<ZxDbObjectId, GsBlockOrder>;
constinit GsSlot<Orders> theOrders{GsSlotLife::Kernel};
} // namespace

GsBlockOrder* GsBlockOrder::find(ZxDbObjectId block) {
    if (!theOrders)
        return nullptr;
    const auto found = theOrders->find(block);
    return found == theOrders->end() ? nullptr : &found->second;
}

GsBlockOrder& GsBlockOrder::of(ZxDbObjectId block) {
    Orders& orders = theOrders.ensure();
    // Closed drawings are swept out only when a block is added. Being a map, it keeps references
    // to the remaining orders valid.
    if (!orders.contains(block))
        std::erase_if(orders, [](const auto& order) { return !order.first.isValid(); }); // of closed drawings
    return orders[block];
}

bool GsBlockOrder::draw(ZxGiDrawable& drawable, ZxGiWorldDraw& draw) {
    GsBlockOrder* const order = theOrders && isBlockTableRecord(&drawable) ? find(drawable.id()) : nullptr;
    if (!order)
        return false;
    // A copy: drawing may make the host add entities.
    for (ZxDbObjectId id : std::vector(order->entities(static_cast<ZxDbBlockTableRecord&>(drawable)))) {
        if (draw.regenAbort())
            break;
        ZxDbObject* entity = nullptr;
        // An entity that can't be opened is skipped but keeps its position in the order.
        if (zxdbOpenObject(entity, id, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
            continue;
        draw.geometry().draw(entity);
        entity->close();
    }
    return true;
}

const std::vector<ZxDbObjectId>& GsBlockOrder::entities(const ZxDbBlockTableRecord& block) {
    const std::vector<ZxDbObjectId>& all = block.entityIds();
    auto since = all.end();
    // Walks back from the end while ids are newer than the newest one known. With 7 known and a
    // block of 3, 7, 9, 8, it appends 9 and 8, and the newest becomes 9; the tail needn't be
    // sorted.
    while (since != all.begin() && m_newest < *std::prev(since))
        --since;
    if (since != all.end()) {
        m_entities.insert(m_entities.end(), since, all.end());
        m_newest = *std::max_element(since, all.end());
    }
    return m_entities;
}

bool GsBlockOrder::apply(const Move& move, const ZxDbBlockTableRecord& block, uint64_t& known, uint64_t knownToAll) {
    const bool hasAnchor = !move.anchor.isNull(), isAfter = move.mode == GsContainer::kAfter;
    // Called for its effect: new entities must be in the list before iterators into it are taken.
    entities(block);
    const auto begin = m_entities.begin(), end = m_entities.end(), from = std::find(begin, end, move.entity);
    auto to = hasAnchor ? std::find(begin, end, move.anchor) : isAfter ? end : begin;
    if (from == end || (hasAnchor && to == end) || move.mode > (hasAnchor ? GsContainer::kSwap : GsContainer::kAfter))
        return false;
    std::erase_if(m_told, [=](const Told& told) { return told.stamp <= knownToAll; });
    // Stamps rise along the list, so a binary search finds what this model hasn't heard yet. If
    // the same move is there, it was already done for another model, and this one only catches up
    // to its stamp.
    const auto news = std::ranges::upper_bound(m_told, known, {}, &Told::stamp);
    if (const auto told = std::find(news, m_told.end(), move); told != m_told.end()) {
        known = told->stamp;
        return false;
    }
    known = GsChangeCounter::next();
    // Noted before the position is compared, so a move that changes nothing is also known to have
    // been told.
    m_told.push_back({move, known});
    if (move.mode == GsContainer::kSwap) {
        std::iter_swap(from, to);
        return true;
    }
    if (hasAnchor && isAfter)
        ++to;
    if (to == from || to == from + 1)
        return false;
    // In A, B, C, D, moving A after C rotates the first three into B, C, A, D; moving D before B
    // gives A, D, B, C. The others keep their order.
    to > from ? std::rotate(from, from + 1, to) : std::rotate(to, from, from + 1);
    return true;
}
