/// Locks the document around a frame; a host or a test implements it. Main thread, except document and state.
#pragma once

class ZxDbDocument {
public:
    virtual ~ZxDbDocument() = default;
    /// 2: must be locked first (main thread) or can't be drawn (other threads).
    virtual int state(int which) = 0;
};

class ZxDbDocumentAccess {
public:
    virtual ~ZxDbDocumentAccess() = default;
    /// Null: nothing is drawn.
    virtual ZxDbDocument* document() = 0;
    /// 0: locked.
    virtual int lock(ZxDbDocument*, int mode) = 0;
    /// Taken after the document lock, released before it.
    virtual bool wantsExtraLock() = 0;
    virtual void takeExtraLock() = 0;
    virtual void releaseExtraLock() = 0;
    virtual void unlock(ZxDbDocument*) = 0;
};
