#pragma once

#include "scene/GsAttributeNode.h"

class GsModel;
class GsLight;

/// The node of a light, or of the object that a viewport's sun is. Main thread.
class GsLightNode final : public GsAttributeNode {
public:
    explicit GsLightNode(ZxDbObjectId id);
    ~GsLightNode() override;

    uint32_t drawableType() const noexcept override { return GsDrawableType::LightNode; }
    std::string className() const override { return "GsLightNode"; }
    void accept(GsVisitor& visitor) override;
    void traverse(GsTraversalRequest& request, uint8_t inside) override { reportTo(request, inside); }
    bool regenerate(GsViewState& view) override;
    void invalidateSelf(uint32_t mode) override;

    /// Null while nothing is read.
    GsLight* light() const noexcept { return m_light.get(); }

protected:
    void applyToView(GsViewState& view) override;

private:
    GsPtr<GsLight> m_light;
};

/// The node of a light object, made when there is none; null without an object.
GsPtr<GsNode> getOrCreateLightNode(GsModel& model, ZxDbObjectId id);
