/// Votes on notifications of a model: any false ends the notification. Owned by the host, main thread.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"

class ZxGsModelReactor {
public:
    virtual ~ZxGsModelReactor() = default;
    virtual void slot1() {}
    virtual void slot2() {}
    /// The drawable may be null for added and erased.
    virtual bool added(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId parent) { return true; }
    virtual bool added(ZxGsModel*, ZxGiDrawable*, ZxGiDrawable* parent) { return true; }
    virtual bool erased(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId parent) { return true; }
    virtual bool erased(ZxGsModel*, ZxGiDrawable*, ZxGiDrawable* parent) { return true; }
    virtual bool modified(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId parent) { return true; }
    virtual bool modified(ZxGsModel*, ZxGiDrawable*, ZxGiDrawable* parent) { return true; }
};
