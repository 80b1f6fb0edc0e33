#pragma once

#include "host/ZxGiDrawableReactor.h"

class GsNode;
class ZxGsModel;

/// Turns the host's events about its drawables into notifications of the model that shows their database, and keeps the
/// registry of nodes in step. Listens for the whole life of the process. Main thread.
class GsDrawableReactor final : public ZxGiDrawableReactor {
public:
    GsDrawableReactor();
    ~GsDrawableReactor() override;

    void modified(const ZxGiDrawable* drawable, ZxDbObjectId parent) override;
    void erased(const ZxGiDrawable* drawable, ZxDbObjectId parent) override;
    void destroyed(const ZxGiDrawable* drawable) override;
    void replaced(const ZxGiDrawable* old, const ZxGiDrawable* now) override;
    void added(const ZxGiDrawable* drawable, ZxDbObjectId parent, ZxDbDatabase* database) override;
};

/// Tells every model that shows the drawable that it was modified, or erased; false when there is none.
bool notifyModelsOfDrawable(ZxGiDrawable* drawable, ZxGiDrawable* parent, bool modified);
