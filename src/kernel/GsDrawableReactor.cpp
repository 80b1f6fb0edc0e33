/*
 * Carries the host's drawable events into the scene. A modified, erased or added drawable leads
 * through its database to the model that the kernel has bound to it under kMain, and that one
 * model is told. Destroyed and replaced drawables go by the registry of nodes instead.
 * notifyModelsOfDrawable also starts from the drawable's node, and reaches the models which that
 * node collects.
 */
#include "kernel/GsDrawableReactor.h"

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiDrawableEvent.h"
#include "kernel/GsGraphicsKernel.h"
#include "model/GsModel.h"
#include "scene/GsNode.h"
#include "scene/GsNodeRegistry.h"

namespace {
// Null before the kernel is made and for a database without a bound model; the callers then drop
// the event.
ZxGsModel* modelOf(const ZxDbDatabase* database) {
    const ZxQorIntGraphicsKernel* kernel = GsGlobals::get().kernel;
    return kernel && database ? kernel->modelForKey(database, ZxGsModel::kMain) : nullptr;
}

ZxGsModel* modelOf(const ZxGiDrawable* drawable) { return drawable ? modelOf(drawable->id().database()) : nullptr; }

/// Events only lend the drawable; models keep it as the host gave it to them, for drawing.
ZxGiDrawable* writable(const ZxGiDrawable* drawable) { return const_cast<ZxGiDrawable*>(drawable); }
} // namespace

/// Hosts make and change entities before they start the kernel: it listens as soon as the library is loaded.
static const GsDrawableReactor hostListener;

GsDrawableReactor::GsDrawableReactor() { ZxGiDrawableEvent::instance()->addReactor(this); }
GsDrawableReactor::~GsDrawableReactor() { ZxGiDrawableEvent::instance()->removeReactor(this); }

void GsDrawableReactor::modified(const ZxGiDrawable* drawable, ZxDbObjectId parent) {
    if (ZxGsModel* model = modelOf(drawable))
        model->notifyModifiedByIdAll(writable(drawable), parent);
}

void GsDrawableReactor::erased(const ZxGiDrawable* drawable, ZxDbObjectId parent) {
    if (ZxGsModel* model = modelOf(drawable))
        model->notifyErasedById(writable(drawable), parent);
}

void GsDrawableReactor::destroyed(const ZxGiDrawable* drawable) {
    GsHandle::end(drawable);
    if (GsNode* node = findNodeForDrawable(drawable)) {
        std::vector<GsSceneModel*> models;
        // Gathered before the node is parted from its drawable, because the loop below still needs
        // the models afterwards.
        node->collectModels(models);
        setNodeForDrawable(drawable, nullptr);
        node->detachDrawable();
        // A model whose database the host still counts as effective keeps it: there just one
        // drawable went.
        for (GsSceneModel* model : models)
            if (model->database() && !zxdbIsAnEffectiveDatabase(model->database()))
                toGsModel(model)->forgetDatabase(); // the drawing is being closed
    }
}

void GsDrawableReactor::replaced(const ZxGiDrawable* old, const ZxGiDrawable* now) {
    if (!old || !now)
        return;
    // The node itself lives on and now answers for the new drawable. When the old one had no node,
    // null is entered for the new one.
    setNodeForDrawable(now, findNodeForDrawable(old)); // the old one's entry goes with it
}

// The database comes with the event and isn't read from the drawable's id, as modified() and
// erased() do.
void GsDrawableReactor::added(const ZxGiDrawable* drawable, ZxDbObjectId parent, ZxDbDatabase* database) {
    if (ZxGsModel* model = drawable ? modelOf(database) : nullptr)
        model->notifyAddedById(writable(drawable), parent);
}

bool notifyModelsOfDrawable(ZxGiDrawable* drawable, ZxGiDrawable* parent, bool modified) {
    const GsNode* node = drawable ? findNodeForDrawable(drawable) : nullptr;
    std::vector<GsSceneModel*> listed;
    if (node)
        node->collectModels(listed);
    std::vector<GsPtr<GsModel>> models; // who hears of it may delete some
    for (GsSceneModel* model : listed)
        models.emplace_back(toGsModel(model));
    for (const GsPtr<GsModel>& model : models)
        if (modified)
            model->notifyModifiedAll(drawable, parent);
        else
            model->notifyErased(drawable, parent);
    return !models.empty();
}
