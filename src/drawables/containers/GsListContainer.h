#pragma once

#include "drawables/containers/GsChildArray.h"
#include "scene/GsContainer.h"

#include <memory>

/// Base of the containers that hold their children in one list. Main thread.
class GsListContainer : public GsContainer {
public:
    void drawChildren(GsViewState& view, GsNode* node) override { m_children.draw(view); }
    void traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) override {
        m_children.traverse(request, flags);
    }
    void addChild(GsPtr<GsDrawable> child) override { m_children.append(std::move(child)); }
    void removeChild(GsDrawable* child) override;
    void removeAllChildren() override { m_children.clear(); }
    bool isEmpty() const override { return m_children.items.empty(); }
    size_t childCount() const override { return m_children.items.size(); }
    GsDrawable* firstChild() const override { return childAt(0); }
    GsDrawable* lastChild() const override { return isEmpty() ? nullptr : m_children.items.back().get(); }
    GsDrawable* childAt(size_t index) const override {
        return index < m_children.items.size() ? m_children.items[index].get() : nullptr;
    }
    bool containsChild(const GsDrawable* child) const override { return m_children.indexOf(child) >= 0; }
    GsDrawable* findChildOfType(uint32_t code) const override { return findDrawableOfType(m_children.items, code); }
    void visitChildren(GsVisitor& visitor) override { m_children.accept(visitor); }

protected:
    GsChildArray m_children;
};

/// Base of the containers that know the box around their children. Main thread.
class GsContainerWithBounds : public GsListContainer {
public:
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const override { bounds.add(this->bounds()); }
    GsBounds bounds() const override { return m_hasNodes ? boundsOfChildren() : m_bounds; }
    /// The box as the children were when they were recorded. Saves the way through all of them while none has changed.
    const GsBounds& recordedBounds() const noexcept { return m_bounds; }
    uint32_t drawableType() const noexcept override { return GsDrawableType::ContainerWithBounds; }
    std::string className() const override { return "GsContainerWithBounds"; }
    void accept(GsVisitor& visitor) override;

    bool moveChild(GsNode& node, GsNode* anchor, uint32_t mode) override { return m_children.move(node, anchor, mode); }
    GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const override;
    void drawPath(GsViewState& view, const GsChangeRecord& path) override { m_children.drawPath(view, path); }
    void selectTristrips(GsDrawableList& found) const override;
    void selectRenderBuffers(GsDrawableList& found) const override;
    void setFlags(uint32_t bits) override { m_flags |= bits; }
    bool testFlags(uint32_t bits) const override { return (m_flags & bits) != 0; }

protected:
    /// Adds the child's box through the transforms and clips before it; the first one of these makes the stack.
    static void measure(const GsDrawable& child, GsBounds& bounds, std::unique_ptr<MatrixStack>& stack);
    void noteNode(const GsDrawable& child) { m_hasNodes = m_hasNodes || child.isKindOf(GsDrawableType::StdNode); }

    GsBounds m_bounds; ///< holds as long as the children can't change by themselves
    uint32_t m_flags = 0;
    bool m_hasNodes = false;

private:
    GsBounds boundsOfChildren() const;
};
