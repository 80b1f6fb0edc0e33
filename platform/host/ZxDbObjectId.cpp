/*
 * Keeps the table that maps ids to objects and answers the questions an id can be asked by looking
 * its object up there. Ids count upwards, and division by the page size gives page and slot.
 * Redirections live in a separate map and don't affect the lookup.
 */
#include "host/ZxDbObjectId.h"

#include "host/ZxDbObject.h"
#include "host/ZxDbObjectTable.h"

#include <unordered_map>

namespace {

std::unordered_map<ZxDbObjectId, ZxDbObjectId>& redirections() {
    static std::unordered_map<ZxDbObjectId, ZxDbObjectId> table;
    return table;
}

} // namespace

ZxDbObjectId ZxDbObjectTable::add(ZxDbObject* object) {
    // The first id is 256, in page 0 at slot 256; id 1024 opens page 1 at slot 0.
    const uint64_t place = ++m_last / kPageSize;
    if (place >= m_pages.size())
        m_pages.resize(place + 1);
    std::unique_ptr<Page>& page = m_pages[place];
    if (!page)
        page = std::make_unique<Page>();
    page->objects[m_last % kPageSize] = object;
    ++page->count;
    return ZxDbObjectId(m_last);
}

void ZxDbObjectTable::remove(ZxDbObjectId id) {
    // The id must still be in the table, as its page is used without a check.
    std::unique_ptr<Page>& page = m_pages[id.value() / kPageSize];
    page->objects[id.value() % kPageSize] = nullptr;
    if (--page->count == 0)
        page = nullptr;
}

bool ZxDbObjectId::isValid() const { return zxdbFindObject(*this) != nullptr; }

bool ZxDbObjectId::isEffectivelyErased() const {
    // An owner without an object ends the walk, and so does a null owner; an unknown id counts as
    // not erased.
    for (const ZxDbObject* object = zxdbFindObject(*this); object;
         object = object->ownerId().isNull() ? nullptr : zxdbFindObject(object->ownerId()))
        if (object->isErased())
            return true;
    return false;
}

bool ZxDbObjectId::isTransient() const {
    const ZxDbObject* object = zxdbFindObject(*this);
    return object && object->isTransient();
}

ZxDbDatabase* ZxDbObjectId::database() const {
    const ZxDbObject* object = zxdbFindObject(*this);
    return object ? object->database() : nullptr;
}

ZxDbObjectId ZxDbObjectId::redirected() const {
    const auto found = redirections().find(*this);
    // Follows one step only: with A to B and B to C, A gives B.
    return found == redirections().end() ? *this : found->second;
}

void ZxDbObjectId::redirect(ZxDbObjectId from, ZxDbObjectId to) {
    if (from == to)
        redirections().erase(from);
    else
        redirections()[from] = to;
}
