#pragma once

#include "scene/GsAttributeNode.h"
#include "shading/GsBackground.h"

class GsModel;

/// Scene node of a host background; it holds the drawable that fills the view. Main thread.
class GsBackgroundNode final : public GsAttributeNode {
public:
    GsBackgroundNode(ZxDbObjectId id, uint32_t hostType)
        : GsAttributeNode(id), m_background(GsBackground::create(hostType)) {}

    uint32_t drawableType() const noexcept override { return GsDrawableType::BackgroundNode; }
    std::string className() const override { return "GsBackgroundNode"; }
    void accept(GsVisitor& visitor) override;
    void traverse(GsTraversalRequest& request, uint8_t inside) override { reportTo(request, inside); }
    bool regenerate(GsViewState& view) override;
    /// The views draw it again in any case.
    void invalidateSelf(uint32_t) override { clearValid(); }

    /// Null when the object is none.
    GsBackground* background() const noexcept { return m_background.get(); }

protected:
    void applyToView(GsViewState& view) override;

private:
    GsPtr<GsBackground> m_background;
    GsPtr<GsBackgroundNode> m_secondary; ///< shown instead of an image that gives the light
};

/// The node of a background object, made when there is none; null without an object.
GsPtr<GsBackgroundNode> getOrCreateBackgroundNode(GsModel& model, ZxDbObjectId id);
