#pragma once

#include "model/GsStdGenericNode.h"
#include "model/highlight/GsHighlightTree.h"

class GsHighlightDrawable;
class GsViewModelEntry;
class ZxGsView;

/// The scene node of a tree of highlights. It records nothing: in each view it has those instances drawn a second time
/// that show what the tree names, and again when they change. Main thread.
class GsStdHighlightNode final : public GsStdGenericNode {
public:
    static GsPtr<GsStdHighlightNode> create(GsHighlightDrawable& drawable);

    bool canHaveChildren() const override { return false; }
    void invalidateSelf(uint32_t) override {}
    void draw(GsViewState& view) override;
    void drawPath(GsViewState& view, const GsChangeRecord&) override { draw(view); }
    bool regenerate(GsViewState&) override { return true; }
    void regenerateNow(GsViewState& view) override { draw(view); }
    uint32_t drawableType() const noexcept override { return GsDrawableType::StdHighlightNode; }
    std::string className() const override { return "GsStdHighlightNode"; }
    void accept(GsVisitor& visitor) override;

private:
    explicit GsStdHighlightNode(GsHighlightDrawable& drawable);

    /// Hands what has changed in the tree on to every view that shows it.
    void distributeChanges(const GsModel& model);

    const GsPtr<GsHighlightTree> m_tree;
    ZxGsView* const m_view; ///< null for all views
};
