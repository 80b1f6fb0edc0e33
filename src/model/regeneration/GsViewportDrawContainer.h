#pragma once

#include "scene/GsContainer.h"

#include <map>

/// What an entity draws for each viewport; made when a view first draws it there. Main thread.
class GsViewportDrawContainer : public GsContainer {
public:
    /// Names a viewport and, for nodes that draw differently in each place, the way that leads to them: object ids,
    /// since the memory of an erased insert's node may get another one. Nodes without id stand for themselves.
    struct Key {
        const GsViewState* view = nullptr;
        std::vector<uint64_t> path;

        bool operator<(const Key& other) const noexcept;
    };

    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const override;
    GsBounds bounds() const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::ViewportDrawContainer; }
    std::string className() const override { return "GsViewportDrawContainer"; }
    void accept(GsVisitor& visitor) override;

    void drawChildren(GsViewState& view, GsNode* node) override;
    void traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) override;
    GsPtr<GsContainer> optimized(GsViewState* view, uint32_t options, GsNode* node) override;
    void removeChild(GsDrawable* child) override;
    void removeAllChildren() override;
    bool isEmpty() const override;
    size_t childCount() const override;
    bool containsChild(const GsDrawable* child) const override;
    GsDrawable* findChildOfType(uint32_t code) const override;
    bool testFlags(uint32_t bits) const override;
    void visitChildren(GsVisitor& visitor) override;
    bool invalidateRegenType(uint32_t kind, const GsViewState* key) override;
    GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const override;

    /// The result for the view's viewport, or null.
    GsContainer* findViewportResult(const GsViewState& view, const GsNode* node) const;
    /// The same, after results that the view has outdated were dropped.
    GsContainer* regenerateIfStale(GsViewState& view, GsNode* node);
    /// Makes and stores the result for the view's viewport: the entity's drawing or, without drawing, an empty
    /// container to be filled by the caller. Null for highlight models.
    GsContainer* regenerateForViewport(GsViewState& view, GsNode* node, bool draw);
    /// Says for which state of the view the stored result was drawn, when that isn't the present one.
    void setViewStamp(const GsViewState& view, const GsNode* node, uint64_t stamp);
    /// Whether there is a result that the view has outdated.
    bool isStale(const GsViewState& view, const GsNode* node) const;

    /// Set by the owning node: what the entity reports about its drawing (0x40: draw the world part twice).
    uint32_t drawFlags = 0;
    /// Set by the owning node: the entity's world draw belongs to its viewport results too.
    bool worldDrawToo = false;

private:
    struct Result {
        GsPtr<GsContainer> content;
        uint64_t viewStamp = 0; ///< of the view's parameters that it was drawn for
        uint64_t pathStamp = 0; ///< of the inserts that it was drawn for
    };

    GsPtr<GsContainer> regenerate(GsViewState& view, GsNode& node);

    std::map<Key, Result> m_results;
};
