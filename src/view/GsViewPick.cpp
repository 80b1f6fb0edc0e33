// Picking in a view.

#include "host/ZxQorSelectionRequest.h"
#include "view/GsView.h"

bool GsView::select(ZxQorSelectionRequest&) { return true; }
