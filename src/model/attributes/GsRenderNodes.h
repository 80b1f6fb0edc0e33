#pragma once

#include "scene/GsAttributeNode.h"
#include "shading/GsRenderObjects.h"

class GsModel;

/// The node of a host's render environment. It shows only in ray-traced pictures. Main thread.
class GsRenderEnvironmentNode final : public GsAttributeNode {
public:
    using GsAttributeNode::GsAttributeNode;
    uint32_t drawableType() const noexcept override { return GsDrawableType::RenderEnvironmentNode; }
    std::string className() const override { return "GsRenderEnvironmentNode"; }
    void accept(GsVisitor& visitor) override;
    void draw(GsViewState& view) override;
    bool regenerate(GsViewState& view) override;

    const GsRenderEnvironment& environment() const { return *m_environment; }

private:
    const GsPtr<GsRenderEnvironment> m_environment{new GsRenderEnvironment};
};

/// The node of the settings for ray-traced pictures; read only while one is being made. Main thread.
class GsRenderSettingsNode final : public GsAttributeNode {
public:
    using GsAttributeNode::GsAttributeNode;
    uint32_t drawableType() const noexcept override { return GsDrawableType::RenderSettingsNode; }
    std::string className() const override { return "GsRenderSettingsNode"; }
    void accept(GsVisitor& visitor) override;
    void draw(GsViewState& view) override;
    bool regenerate(GsViewState& view) override;

    const GsLumexRenderSettings& settings() const { return *m_settings; }

private:
    const GsPtr<GsLumexRenderSettings> m_settings{new GsLumexRenderSettings};
};

/// The node of a viewport's scene style: how bright tones are mapped and which shadows fall. Main thread.
class GsSceneStyleNode final : public GsAttributeNode {
public:
    using GsAttributeNode::GsAttributeNode;
    uint32_t drawableType() const noexcept override { return GsDrawableType::SceneStyleNode; }
    std::string className() const override { return "GsSceneStyleNode"; }
    void draw(GsViewState& view) override;
    bool regenerate(GsViewState& view) override;

    const GsSceneStyleRecord& record() const { return m_record; }

private:
    GsSceneStyleRecord m_record;
};

/// The nodes of these objects, made when there are none; null without an object.
GsPtr<GsNode> getOrCreateRenderEnvironmentNode(GsModel& model, ZxDbObjectId id);
GsPtr<GsNode> getOrCreateRenderSettingsNode(GsModel& model, ZxDbObjectId id);
GsPtr<GsNode> getOrCreateSceneStyleNode(GsModel& model, ZxDbObjectId id);
