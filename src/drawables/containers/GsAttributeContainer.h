#pragma once

#include "drawables/containers/GsListContainer.h"

/// Holds attribute drawables and material nodes: the attributes of a scene node. Recycled when the last reference goes.
/// Main thread.
class GsAttributeContainer : public GsListContainer {
public:
    /// A recycled or new container, empty.
    static GsPtr<GsAttributeContainer> acquire();

    GsAttributeContainer();

    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    void release() noexcept override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::AttributeContainer; }
    std::string className() const override { return "GsAttributeContainer"; }
    void accept(GsVisitor& visitor) override;
    void reset() override;

    /// Keeps only the last line weight and the last material.
    GsPtr<GsContainer> optimized(GsViewState* view, uint32_t options, GsNode* node) override;
};

/// Answers a container equal to the given one: one that was handed out here lately, when it has equal children, so that
/// alike entities hold one container. Null forgets them. Main thread.
GsPtr<GsAttributeContainer> shareAttributeContainer(GsPtr<GsAttributeContainer> container);

/// Whether an entity that says this while it draws, before all that it draws, could as well say it about itself.
bool isPlainSetting(const GsDrawable& attribute);
