#pragma once

#include "host/ZxGiDrawable.h"
#include "model/highlight/GsHighlightTree.h"

class ZxGsView;

/// What the host adds to a view to see its highlights there. It draws nothing itself: its scene node draws the tree.
/// Made and destroyed by the highlight model for the host.
class GsHighlightDrawable final : public ZxGiDrawable {
public:
    GsHighlightDrawable(GsHighlightTarget top, ZxGsView* view)
        : tree(new GsHighlightTree(std::move(top))), view(view) {}

    ZxRxClass* isA() const override {
        static ZxRxClass* const own = zxrxFindZxRxClass(L"GsHighlightDrawable");
        return own;
    }

    const GsPtr<GsHighlightTree> tree;
    ZxGsView* const view; ///< null for all views
};
