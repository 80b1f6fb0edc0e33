#pragma once

#include "frame/RenderSettingData.h"
#include "frame/panes/GsMainPane.h"
#include "frame/raytracing/GsLumexDevice.h"

namespace VYR::Lumex {
class LumexProgressiveFragment;
}

/// The ray-traced picture of the scene, over the depth that the main pane draws meanwhile. Each frame refines it.
/// Enabled only while the view is rendered interactively. Owned by the pane set; draw thread.
class GsLumexPane final : public GsToneMappingPane {
public:
    GsLumexPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager);
    ~GsLumexPane() override;

    void Enable(bool on) override;
    /// The background, if nothing else.
    bool Shows(const VYR::Objects::IWorld&) const override { return IsEnabled(); }
    void WorldChanged() override;
    void restart();
    /// The next frame shows a finer picture of the same scene.
    void refine();
    void Draw(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override;
    void SetupParameters(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context,
                         VYR::Objects::IWorld* world) override;
    void RenderFragment(VYR::Graphics::ScriptInterpreter& interpreter) override;
    void ApplyExtraColor(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override;
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

    /// A goal alone lets a complete picture go on; other values start it again.
    void setRenderSettings(const RenderSettingData& settings);
    void setFrameRate(float rate);
    void pause();
    void resume();
    /// Null before the first frame.
    VYR::Devices::ATarget* picture() const { return KeptColor(); }

private:
    VYR::Lumex::LumexProgressiveFragment* tracer() const;
    void stop();

    VYR::Objects::AutoPtr<VYR::Devices::ADrawContext> m_context;
    GsLumexDevice::RenderingTimer m_timer;
    RenderSettingData m_settings;
    float m_frameRate = 20.0f;
    float m_lastLevel = 100.0f;
    uint64_t m_tracedStamp = 0; ///< of the pane when the picture was begun
    uint64_t m_sceneStamp = 0;  ///< of the background that was handed over
    uint64_t m_layerStamp = 0;  ///< of the layers hidden then
    bool m_settingsChanged = true;
    bool m_restartNeeded = true; ///< the scene changed under the ray tracer
};
