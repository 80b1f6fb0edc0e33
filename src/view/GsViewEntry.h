#pragma once

#include "common/GsDoor.h"
#include "common/GsPtr.h"
#include "host/ZxDbObjectId.h"

#include <memory>

class GsModel;
class GsNode;
class GsView;
class GsViewModelEntry;
class ZxGiDrawable;

/// One drawable that a view shows, with the model that it belongs to. Owned by the view's list of the model's render
/// type; main thread.
struct GsViewEntry {
    GsViewEntry();
    ~GsViewEntry();

    GsHandleTo<ZxGiDrawable> drawable;
    ZxDbObjectId drawableId{}; ///< null unless the drawable is persistent
    GsPtr<GsModel> model;
    GsPtr<GsNode> node;                     ///< stays when the host takes the drawable out of the model first
    std::unique_ptr<GsViewModelEntry> root; ///< root of the view's node instances; none until it is in the list
    uint64_t walkedStamp = 0;               ///< when the last walk through it began
    bool isLeaving = false;                 ///< taken out by the host while a walk may stand on it
};
