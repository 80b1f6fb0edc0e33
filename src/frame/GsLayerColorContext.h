#pragma once

#include "common/GsColorValue.h"
#include "host/ZxDbObjectId.h"

class GsModel;
class GsView;

/// The colours that layers have in each view: content drawn by layer follows them without being built anew.
class GsLayerColorContext {
public:
    /// Null view: in every view.
    static void updateLayerColor(ZxDbObjectId layer, const GsView* view, const GsColorValue& color) {}
    static void removeLayer(ZxDbObjectId layer) {}
    static void removeView(const GsView* view) {}
    static void refreshModelLayers(const GsView* view, const GsModel& model) {}
};
