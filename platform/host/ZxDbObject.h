// An object of a database: owned by it, reached through its id, opened and closed again. Main thread.
#pragma once
#include "host/ZxDbObjectId.h"
#include "host/ZxDbOpenMode.h"
#include "host/ZxGiDrawable.h"
#include <functional>

class ZxDbObject : public ZxGiDrawable {
    ZXRX_CLASS(ZxDbObject)
    ~ZxDbObject() override;

    // Null before the object is added to a database.
    ZxDbObjectId objectId() const { return id_; }
    ZxDbDatabase* database() const { return database_; }
    ZxDbObjectId ownerId() const { return owner_; }
    ZxDbObjectId extensionDictionary() const { return extensionDictionary_; }
    void setExtensionDictionary(ZxDbObjectId id) { extensionDictionary_ = id; }
    bool isErased() const { return erased_; }
    bool isTransient() const { return transient_; }
    void setTransient(bool on) { transient_ = on; }

    bool isReadEnabled() const { return openCount_ > 0; }
    int openCount() const { return openCount_; }
    // Ends one open.
    Quor::ErrorStatus close();

    // Call it after a change: tells the drawable reactors.
    void changed();

    bool isPersistent() const override { return !id_.isNull() && !transient_; }
    ZxDbObjectId id() const override { return id_; }

    // For tests: run inside close, where a host may notify; and a refusal of every open.
    std::function<void(ZxDbObject&)> onClose;
    bool refuseOpen = false;

private:
    friend class ZxDbDatabase;
    friend Quor::ErrorStatus zxdbOpenObject(ZxDbObject*& object, ZxDbObjectId id, ZxDbOpenMode mode, bool openErased);

    ZxDbObjectId id_, owner_, extensionDictionary_;
    ZxDbDatabase* database_ = nullptr;
    int openCount_ = 0;
    bool erased_ = false, transient_ = false, closing_ = false;
};

// Fails, with a null object, for an id without object, an erased object that isn't allowed, or a refusal.
Quor::ErrorStatus zxdbOpenObject(ZxDbObject*& object, ZxDbObjectId id, ZxDbOpenMode mode, bool openErased = false);

// Also fails, leaving nothing open, when the object is no T.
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

// Read access, also to an object that is open for write; the second call ends it in every case.
Quor::ErrorStatus accessZxDbObjectForRead(ZxDbObjectId id, ZxDbObject*& object);
void revertZxDbObjectFromWrite(ZxDbObject* object);

// Ready callbacks for a model. Mode 1 also opens erased objects.
ZxGiDrawable* zxdbOpenDrawable(ZxDbObjectId id, uint8_t mode);
void zxdbCloseDrawable(ZxGiDrawable* drawable);
