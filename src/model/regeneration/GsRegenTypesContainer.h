#pragma once

#include "scene/GsContainer.h"

class GsPushTransform;
class QorWorldDraw;

/// What one entity draws, by regeneration type: the primary part for shaded and the secondary for plain display, each
/// made when it is first needed. Most operations go to both parts. Main thread.
class GsRegenTypesContainer : public GsContainer {
public:
    GsRegenTypesContainer();
    GsRegenTypesContainer(GsPtr<GsContainer> primary, GsPtr<GsContainer> secondary);
    ~GsRegenTypesContainer() override;

    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const override;
    GsBounds bounds() const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::RegenTypesContainer; }
    std::string className() const override { return "GsRegenTypesContainer"; }
    void accept(GsVisitor& visitor) override;

    void drawChildren(GsViewState& view, GsNode* node) override;
    GsPtr<GsContainer> optimized(GsViewState* view, uint32_t options, GsNode* node) override;
    void addChild(GsPtr<GsDrawable> child) override;
    void removeChild(GsDrawable* child) override;
    void removeAllChildren() override;
    bool isEmpty() const override;
    size_t childCount() const override;
    bool containsChild(const GsDrawable* child) const override;
    GsDrawable* findChildOfType(uint32_t code) const override;
    bool testFlags(uint32_t bits) const override;
    void setInheritedFlag(bool on) override;
    bool invalidateRegenType(uint32_t kind, const GsViewState* key) override;
    GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const override;
    void compactAttributes() override;
    void selectTristrips(GsDrawableList& found) const override;
    void selectRenderBuffers(GsDrawableList& found) const override;
    /// Always possible: the matrix is pushed around the content.
    bool transformChildren(const ZxGeMatrix3d& matrix) override;

    /// Lets the node's entity draw into this new, empty container. Answers whether the entity needs no viewport draw.
    bool regenerate(GsViewState& view, GsNode& node, QorWorldDraw& worldDraw);

    GsContainer* primary() const noexcept { return m_primary.get(); }
    GsContainer* secondary() const noexcept { return m_secondary.get(); }

private:
    void drawParts(GsViewState& view, GsNode* node);
    bool regeneratePrimary(GsViewState& view, GsNode& node, QorWorldDraw& worldDraw);

    GsPtr<GsContainer> m_primary;
    GsPtr<GsContainer> m_secondary;
    GsPtr<GsPushTransform> m_transform;
};
