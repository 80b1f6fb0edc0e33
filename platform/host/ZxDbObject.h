/// An object of a database: owned by it, reached through its id, opened and closed again. Main thread.
#pragma once
#include "host/ZxDbObjectId.h"
#include "host/ZxDbOpenMode.h"
#include "host/ZxGiDrawable.h"
#include <functional>

class ZxDbObject : public ZxGiDrawable {
    ZXRX_CLASS(ZxDbObject)
    ~ZxDbObject() override;

    /// Null before the object is added to a database.
    ZxDbObjectId objectId() const { return m_id; }
    ZxDbDatabase* database() const { return m_database; }
    ZxDbObjectId ownerId() const { return m_owner; }
    ZxDbObjectId extensionDictionary() const { return m_extensionDictionary; }
    void setExtensionDictionary(ZxDbObjectId id) { m_extensionDictionary = id; }
    bool isErased() const { return m_erased; }
    bool isTransient() const { return m_transient; }
    void setTransient(bool on) { m_transient = on; }

    bool isReadEnabled() const { return m_openCount > 0; }
    int openCount() const { return m_openCount; }
    /// Ends one open.
    Quor::ErrorStatus close();

    /// Call it after a change: tells the drawable reactors.
    void changed();

    bool isPersistent() const override { return !m_id.isNull() && !m_transient; }
    ZxDbObjectId id() const override { return m_id; }

    /// For tests: run inside close, where a host may notify; and a refusal of every open.
    std::function<void(ZxDbObject&)> onClose;
    bool refuseOpen = false;

private:
    friend class ZxDbDatabase;
    friend Quor::ErrorStatus zxdbOpenObject(ZxDbObject*& object, ZxDbObjectId id, ZxDbOpenMode mode, bool openErased);

    /// The object has got its id, database and owner.
    virtual void wasAdded(const wchar_t* name) {}
    virtual void addMember(ZxDbObjectId id, const wchar_t* name) {}

    ZxDbObjectId m_id, m_owner, m_extensionDictionary;
    ZxDbDatabase* m_database = nullptr;
    int m_openCount = 0;
    bool m_erased = false, m_transient = false, m_closing = false;
};

/// Fails, with a null object, for an id without object, an erased object that isn't allowed, or a refusal.
Quor::ErrorStatus zxdbOpenObject(ZxDbObject*& object, ZxDbObjectId id, ZxDbOpenMode mode, bool openErased = false);

/// Also fails, leaving nothing open, when the object is no T.
template <class T>
Quor::ErrorStatus zxdbOpenObject(T*& object, ZxDbObjectId id, ZxDbOpenMode mode, bool openErased = false) {
    object = nullptr;
    ZxDbObject* opened = nullptr;
    if (auto status = zxdbOpenObject(opened, id, mode, openErased); status != Quor::ErrorStatus::eOk)
        return status;
    object = dynamic_cast<T*>(opened);
    if (object)
        return Quor::ErrorStatus::eOk;
    opened->close();
    return Quor::ErrorStatus::eFailed;
}

/// Read access, also to an object that is open for write; the second call ends it in every case.
Quor::ErrorStatus accessZxDbObjectForRead(ZxDbObjectId id, ZxDbObject*& object);
void revertZxDbObjectFromWrite(ZxDbObject* object);

/// Ready callbacks for a model. Mode 1 also opens erased objects.
ZxGiDrawable* zxdbOpenDrawable(ZxDbObjectId id, uint8_t mode);
void zxdbCloseDrawable(ZxGiDrawable* drawable);
