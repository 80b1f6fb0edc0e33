/*
 * Opening looks up an id in the object table and raises the object's open count, and close lowers
 * it again. The read and drawable variants go through the same pair, so each successful open needs
 * one close. The open mode has no influence here.
 */
#include "host/ZxDbObject.h"

#include "host/ZxDbObjectTable.h"
#include "host/ZxGiDrawableEvent.h"

ZxDbObject::~ZxDbObject() {
    // An object that never got an id has no place in the table to clear.
    if (!m_id.isNull())
        zxdbObjectTable().remove(m_id);
}

Quor::ErrorStatus ZxDbObject::close() {
    if (m_openCount == 0)
        return Quor::ErrorStatus::eFailed;
    // What the host does here may open and close the object once more.
    if (onClose && !m_closing) {
        // The flag keeps a nested close from running the callback again. The count drops only
        // afterwards: from 1, a nested open and close go to 2 and back to 1.
        m_closing = true;
        onClose(*this);
        m_closing = false;
    }
    --m_openCount;
    return Quor::ErrorStatus::eOk;
}

void ZxDbObject::changed() { ZxGiDrawableEvent::instance()->modified(this, m_owner); }

Quor::ErrorStatus zxdbOpenObject(ZxDbObject*& object, ZxDbObjectId id, ZxDbOpenMode, bool openErased) {
    object = nullptr;
    ZxDbObject* found = zxdbFindObject(id);
    if (!found || found->refuseOpen || (found->isErased() && !openErased))
        return Quor::ErrorStatus::eFailed;
    ++found->m_openCount;
    object = found;
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus accessZxDbObjectForRead(ZxDbObjectId id, ZxDbObject*& object) {
    return zxdbOpenObject(object, id, ZxDbOpenMode::kForRead);
}

void revertZxDbObjectFromWrite(ZxDbObject* object) {
    if (object)
        object->close();
}

ZxGiDrawable* zxdbOpenDrawable(ZxDbObjectId id, uint8_t mode) {
    ZxDbObject* object = nullptr;
    zxdbOpenObject(object, id, ZxDbOpenMode::kForRead, mode == 1);
    return object;
}

void zxdbCloseDrawable(ZxGiDrawable* drawable) {
    if (drawable && drawable->isKindOf(ZxDbObject::desc()))
        static_cast<ZxDbObject*>(drawable)->close();
}
