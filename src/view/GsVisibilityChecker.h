#pragma once

#include "scene/GsVisitor.h"

#include <unordered_set>

class GsNodeInstance;
class GsView;

/// Finds out whether a view shows anything of a scene node, or of one entity within it. Main thread, made for one
/// question.
class GsVisibilityChecker : public GsVisitorVisitBase {
public:
    /// A target restricts the question to what that one drew.
    GsVisibilityChecker(GsView& view, const GsNode* target) : m_view(view), m_target(target) {}
    bool isVisible() const noexcept { return m_visible; }

    void visitStdGenericNode(GsNode& node) override;
    void visitContainer(GsContainer& container) override;
    void visitGeometry(GsDrawable& drawable) override;
    void visitDrawable(GsDrawable&) override {}

private:
    GsView& m_view;
    const GsNode* m_target;
    const GsNode* m_owner = nullptr; ///< who drew what is being looked at
    GsNodeInstance* m_instance = nullptr;
    std::unordered_set<const GsNode*> m_visited; ///< what is inserted many times shows the same each time
    bool m_visible = false;
};
