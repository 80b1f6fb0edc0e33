/// Listens to what happens to drawables. Main thread; null drawables may be passed.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxRxObject.h"

class ZxGiDrawableReactor : public ZxRxObject {
    ZXRX_CLASS(ZxGiDrawableReactor)
    virtual void reserved1() {}
    virtual void reserved2() {}
    virtual void modified(const ZxGiDrawable* drawable, ZxDbObjectId parent) {}
    virtual void reserved4() {}
    virtual void erased(const ZxGiDrawable* drawable, ZxDbObjectId parent) {}
    /// The drawable is being destroyed: only its address may be used.
    virtual void destroyed(const ZxGiDrawable* drawable) {}
    virtual void replaced(const ZxGiDrawable* old, const ZxGiDrawable* now) {}
    virtual void added(const ZxGiDrawable* drawable, ZxDbObjectId parent, ZxDbDatabase* database) {}
};
