#pragma once

#include "scene/GsDrawable.h"

class GsChangeRecord;
class GsNode;
class ZxGeMatrix3d;

/// Holds drawables in drawing order; scene nodes own containers. Every operation has an answer here, which fits a
/// container without children. Main thread.
class GsContainer : public GsDrawable {
public:
    enum Flags : uint32_t {
        kHasParameter = 0x02,
        kNeedsNoViewportDraw = 0x04, // said by an entity inside
        kFromViewportDraw = 0x08,
        kPartialInvalidation = 0x10,
        kAsTessellation = 0x20,
        kAsModifierSet = 0x40,
        kMadeForOneDraw = 0x80,
    };
    /// Options of the optimised form.
    enum Options : uint32_t { kNoTessellationSet = 0x02 };
    /// Where moveChild puts the child.
    enum Move : uint32_t { kBefore = 0, kAfter = 1, kSwap = 2 };

    /// The children are drawn with drawChildren, the container itself draws nothing.
    void draw(GsViewState&) override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::Container; }
    std::string className() const override { return "GsContainer"; }
    void accept(GsVisitor& visitor) override;
    void reset() override;

    /// Draws every child in order; the node is the scene node that shows the container, if any.
    virtual void drawChildren(GsViewState& view, GsNode* node) {}
    virtual void traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) {}
    /// The form in which the finished content is kept: this container or one that has taken over its children. The
    /// caller keeps the answer in place of this container.
    virtual GsPtr<GsContainer> optimized(GsViewState* view, uint32_t options, GsNode* node) { return this; }
    virtual void addChild(GsPtr<GsDrawable> child) {}
    virtual void removeChild(GsDrawable* child) {}
    virtual void removeAllChildren() {}
    virtual bool isEmpty() const { return true; }
    virtual size_t childCount() const { return 0; }
    virtual GsDrawable* firstChild() const { return nullptr; }
    virtual GsDrawable* lastChild() const { return nullptr; }
    /// Null beyond the last child.
    virtual GsDrawable* childAt(size_t index) const { return nullptr; }
    virtual bool containsChild(const GsDrawable* child) const { return false; }
    virtual GsDrawable* findChildOfType(uint32_t code) const { return nullptr; }
    virtual void setFlags(uint32_t bits) {}
    virtual void clearFlags(uint32_t bits) {}
    /// Whether any of the bits is set.
    virtual bool testFlags(uint32_t bits) const { return false; }
    virtual void setInheritedFlag(bool on) { m_inheritedFlag = on; }
    /// The deviation or the like that the content was made for.
    virtual void setParameter(uint32_t kind, double value) {}
    virtual uint32_t parameterKind() const { return 0; }
    virtual double parameterValue() const { return 0.0; }
    virtual void visitChildren(GsVisitor& visitor) {}
    /// Drops what was made for a regeneration type (1 and 5) or, with kind 2, for a viewport (null: for all). Answers
    /// whether there was anything to drop.
    virtual bool invalidateRegenType(uint32_t kind, const GsViewState* key) { return false; }
    virtual bool moveChild(GsNode& node, GsNode* anchor, uint32_t mode) { return false; }
    /// A container with just the parts that carry one of the markers, and the attributes between them; null without
    /// any.
    virtual GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const { return nullptr; }
    /// Draws the children; the node that the path leads to is drawn along the path.
    virtual void drawPath(GsViewState& view, const GsChangeRecord& path) {}
    virtual bool reservedQuery() const { return false; }
    virtual void markDirty() {}
    /// Drops the colours that change nothing.
    virtual void compactAttributes() {}
    virtual void selectTristrips(GsDrawableList& found) const {}
    virtual void selectRenderBuffers(GsDrawableList& found) const {}
    /// Moves the content in place. False when it can't be done, and nothing has changed.
    virtual bool transformChildren(const ZxGeMatrix3d& matrix) { return false; }

    /// Handed on to every container that is made from this one.
    bool inheritedFlag() const noexcept { return m_inheritedFlag; }

private:
    bool m_inheritedFlag = false;
};
