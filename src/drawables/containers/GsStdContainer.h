#pragma once

#include "drawables/containers/GsListContainer.h"

#include <memory>

/// The working container: recording fills it, and it then turns into the form in which the content is kept. Plain ones
/// are recycled when the last reference goes. Main thread.
class GsStdContainer : public GsContainerWithBounds {
public:
    /// A recycled or new container, empty.
    static GsPtr<GsStdContainer> acquire();

    GsStdContainer();
    ~GsStdContainer() override;

    void release() noexcept override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::StdContainer; }
    std::string className() const override { return "GsStdContainer"; }
    void accept(GsVisitor& visitor) override;
    void reset() override;

    // The forms are chosen where they are made: beside GsTessellation.
    GsPtr<GsContainer> optimized(GsViewState* view, uint32_t options, GsNode* node) override;
    void addChild(GsPtr<GsDrawable> child) override;
    void removeChild(GsDrawable* child) override;
    void removeAllChildren() override;
    void clearFlags(uint32_t bits) override { m_flags &= ~bits; }
    void setParameter(uint32_t kind, double value) override;
    uint32_t parameterKind() const override { return m_parameterKind; }
    double parameterValue() const override { return m_parameterValue; }
    void markDirty() override { m_flags |= kHasParameter | kAsModifierSet; }
    void compactAttributes() override;

    uint32_t flags() const noexcept { return m_flags; }
    bool hasNodes() const noexcept { return m_hasNodes; }
    /// Hands the children over to the container's optimised form.
    GsChildArray takeChildren();

private:
    /// Made by the first transform among the children; from then on each child is measured through it.
    std::unique_ptr<MatrixStack> m_matrixStack;
    double m_parameterValue = 0.0;
    uint32_t m_parameterKind = 0;
};
