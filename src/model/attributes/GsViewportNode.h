#pragma once

#include "drawables/attributes/GsViewportAttribute.h"
#include "frame/GsDrawSceneStyle.h"
#include "model/attributes/GsBackgroundNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "scene/GsNode.h"

#include <vector>

/// Who holds a viewport node for a view.
class GsViewportNodeHolder {
public:
    virtual void detachViewportNode() = 0;

protected:
    ~GsViewportNodeHolder() = default;
};

/// The node of a host viewport: what the viewport sets for everything shown in it - visual style, background, sun,
/// lighting and render settings. The viewport blocks of the views that show it hold it; drawn at the start of each
/// frame. Main thread.
class GsViewportNode : public GsNode {
public:
    GsViewportNode(ZxDbObjectId id, uint32_t holderValue);

    uint32_t drawableType() const noexcept override { return GsDrawableType::ViewportNode; }
    std::string className() const override { return "GsViewportNode"; }
    void accept(GsVisitor& visitor) override;
    void draw(GsViewState& view) override;
    void drawPath(GsViewState& view, const GsChangeRecord&) override { draw(view); }
    /// Refused off the main thread.
    bool regenerate(GsViewState& view) override;
    void invalidateSelf(uint32_t mode) override;

    /// Not owned; each holds a reference to the node.
    std::vector<GsViewportNodeHolder*> viewHolders;
    void detachViewportBlocks();

    GsBackgroundNode* backgroundNode() const noexcept { return m_background.get(); }
    GsVisualStyleNode* visualStyleNode() const noexcept;
    GsNode* renderEnvironmentNode() const noexcept { return m_renderEnvironment.get(); }
    GsNode* renderSettingsNode() const noexcept { return m_renderSettings.get(); }
    GsNode* sunNode() const noexcept { return m_sun.get(); }
    GsNode* sceneStyleNode() const noexcept { return m_sceneStyle.get(); }
    /// Exposure and shadows of the pictures.
    void applySceneStyle(GsDrawSceneStyle::Data& data) const;

    /// For views without a viewport: nothing of the one that they have left stays.
    static void showNone(GsViewState& view);

    /// The light factor that a contrast setting stands for.
    static double contrastFactor(double contrast);

private:
    static void show(GsViewState& view, const GsViewportRecord& record, GsNode& style);
    void applyToView(GsViewState& view);

    GsViewportRecord m_record;
    GsPtr<GsBackgroundNode> m_background;
    GsPtr<GsNode> m_renderEnvironment, m_renderSettings, m_sun, m_sceneStyle;
    GsPtr<GsNode> m_visualStyleNode = GsVisualStyleNode::defaultNode();
    uint32_t m_holderValue;
};
