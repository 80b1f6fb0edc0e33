#pragma once

#include "drawables/containers/GsStdContainer.h"
#include "host/ZxGeMatrix3d.h"
#include "model/regeneration/GsLODInstanceProducer.h"

#include <list>

class GsTessellationSet;

/// Content that was drawn for a certain deviation from the true shape, and which that was.
/// Main thread.
class GsTessellation : public GsListContainer {
public:
    GsTessellation() = default;
    /// Takes over the source's children.
    explicit GsTessellation(GsStdContainer& source);

    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const override { bounds.add(this->bounds()); }
    GsBounds bounds() const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Tessellation; }
    std::string className() const override { return "GsTessellation"; }
    void accept(GsVisitor& visitor) override;

    GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const override;
    void setFlags(uint32_t bits) override { m_flags |= bits; }
    bool testFlags(uint32_t bits) const override { return (m_flags & bits) != 0; }
    void setParameter(uint32_t kind, double value) override { m_deviation = value; }
    double parameterValue() const override { return m_deviation; }
    void selectTristrips(GsDrawableList& found) const override;
    void selectRenderBuffers(GsDrawableList& found) const override;

    /// Whether its box may change by itself.
    bool hasNodes() const noexcept { return m_hasNodes; }

private:
    bool m_hasNodes = false;
    double m_deviation = 0.0;
    uint32_t m_flags = 0;
};

/// Tessellations of the same content, the coarsest first; the first one is drawn. Main thread.
class GsTessellationSet : public GsContainer {
public:
    GsTessellationSet() = default;
    GsTessellationSet(const GsStdContainer& source, GsNode* sourceNode);

    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const override { bounds.add(this->bounds()); }
    GsBounds bounds() const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::TessellationSet; }
    std::string className() const override { return "GsTessellationSet"; }
    void accept(GsVisitor& visitor) override;

    void drawChildren(GsViewState& view, GsNode* node) override;
    void traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) override;
    void removeAllChildren() override;
    bool isEmpty() const override { return m_tessellations.empty(); }
    size_t childCount() const override { return m_tessellations.size(); }
    GsDrawable* firstChild() const override { return childAt(0); }
    GsDrawable* lastChild() const override { return isEmpty() ? nullptr : m_tessellations.back().get(); }
    GsDrawable* childAt(size_t index) const override;
    bool containsChild(const GsDrawable* child) const override;
    GsDrawable* findChildOfType(uint32_t code) const override;
    void setFlags(uint32_t bits) override { m_flags |= bits; }
    void clearFlags(uint32_t bits) override { m_flags &= ~bits; }
    bool testFlags(uint32_t bits) const override { return (m_flags & bits) != 0; }
    void setParameter(uint32_t kind, double value) override { m_parameterKind = kind; }
    uint32_t parameterKind() const override { return m_parameterKind; }
    void visitChildren(GsVisitor& visitor) override;
    GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const override;
    void selectTristrips(GsDrawableList& found) const override;
    void selectRenderBuffers(GsDrawableList& found) const override;

    /// Puts a tessellation to its place by deviation; the box follows the finest one.
    void addTessellation(GsPtr<GsTessellation> tessellation, const GsBounds& bounds);
    GsNode* sourceNode() const noexcept { return m_sourceNode; }
    /// For a view that wants the levels one by one; made when first asked for. The set itself doesn't draw it.
    GsLODInstanceProducer& levels();

protected:
    void drawTessellation(GsViewState& view, GsNode* node, GsTessellation& tessellation);

    GsPtr<GsTessellation> m_current; ///< added last
    std::vector<GsPtr<GsTessellation>> m_tessellations;
    uint32_t m_parameterKind = 4;
    uint32_t m_flags = 0;
    GsBounds m_bounds;
    GsNode* m_sourceNode = nullptr;
    GsPtr<GsLODInstanceProducer> m_levels;
};

/// The place and the settings for which a view had content made.
struct GsViewRecord {
    explicit GsViewRecord(GsViewState& view);
    /// The same place in the same view, whatever the settings.
    bool isSamePlace(const GsViewRecord& other) const;
    /// The same path: an entity can draw another one several times.
    bool isSamePath(const GsViewRecord& other) const;

    std::vector<GsNode*> path;                ///< from the top of the scene to what is around the drawn node; not held
    const GsNodeInstance* instance = nullptr; ///< of the drawn node; may be gone
    uint64_t ownerId = 0;
    uint64_t linetypeChanges = 0; ///< so far
    float linetypeScale = 1;
    const GsViewState* view = nullptr;
    float deviation = -1.0f; ///< size of a pixel; negative when the view doesn't ask for it
    ZxGeMatrix3d window;     ///< from the place to the window
};

/// Content that depends on the view: each place of each view gets its own, made when it is first drawn and again when
/// the pixels' size has changed noticeably. Main thread.
class GsGeometryModifierSet final : public GsTessellationSet {
public:
    uint32_t drawableType() const noexcept override { return GsDrawableType::GeometryModifierSet; }
    std::string className() const override { return "GsGeometryModifierSet"; }
    void accept(GsVisitor& visitor) override;

    void drawChildren(GsViewState& view, GsNode* node) override;
    void traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) override;
    void removeAllChildren() override;
    bool containsChild(const GsDrawable* child) const override;
    void visitChildren(GsVisitor& visitor) override;
    GsBounds bounds() const override;
    GsPtr<GsContainer> cloneForSubHighlight(const GsMarkerList& markers) const override;

    void addRecord(const GsViewRecord& record, GsPtr<GsContainer> content);
    /// What a view has last drawn, in a place of the node or, without one, anywhere; null for nothing.
    GsContainer* contentFor(const GsViewState& view, const GsNodeInstance* instance) const;

private:
    struct Entry {
        GsViewRecord record;
        GsPtr<GsContainer> content; ///< may be null: nothing to draw there
    };
    GsPtr<GsContainer> regenerate(GsViewState& view, GsNode& node);

    std::vector<Entry> m_entries;
};
