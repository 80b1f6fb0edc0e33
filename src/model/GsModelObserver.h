#pragma once

#include "scene/GsViewState.h"

#include <cstdint>
#include <memory>
#include <vector>

class GsModel;
class GsLocaleStrategy;
class GsViewAction;
class GsViewModelEntry;

/// What a model tells the views that show it. GsView implements it; models know no more of a view than this and its
/// state. Main thread, except what says otherwise.
class GsModelObserver : public GsViewState {
public:
    // What must be drawn again.
    virtual void invalidateRenderType(uint32_t renderType, uint32_t request) = 0;
    virtual void setInvalid(bool invalid) = 0;
    virtual void addPendingChange(GsChangeRecord* change) = 0;
    virtual void dropPendingChanges(const GsNode* node, const GsModel* model) = 0;
    virtual bool containsDrawableOfModel(GsModel* model, GsNode* node) = 0;
    /// Device rectangle that the next frame must present; grown by the models' notifications.
    virtual ZxGsDCRect& updateRect() noexcept = 0;
    /// A node of one of the view's models has been regenerated or must be: the next walk shows it.
    virtual void noteRegenerated(const GsNode& node, GsModel& model) = 0;
    /// The tops of the scene under which the view shows a node on its own.
    virtual std::vector<GsViewModelEntry*> topsOf(const GsNode& node, uint32_t renderType) const = 0;
    virtual void flushChangePackets() = 0;

    virtual void keepLocaleStrategy(GsLocaleStrategy* strategy) = 0;
    /// The model is being destroyed.
    virtual void forgetModel(GsModel* model) = 0;

    /// Models post from any thread.
    virtual void postViewAction(std::unique_ptr<GsViewAction> action) = 0;
    virtual void cancelViewActionsFor(const void* object) = 0;

protected:
    GsModelObserver() = default;
    ~GsModelObserver() = default;
};
