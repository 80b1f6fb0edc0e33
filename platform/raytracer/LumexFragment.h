// Fragments that trace a world into a target: each run refines the picture by a step. Draw thread.
#pragma once

#include "raytracer/RenderSettings.h"
#include "raytracer/Scene.h"
#include "raytracer/Tracer.h"
#include "render/fragments/AFragment.h"

namespace VYR::Lumex {

class RenderDevice;

class ALumexFragment : public Devices::AFragment {
public:
    ALumexFragment();

    static const Objects::UString* const PARAM_BACKGROUND;       ///< what surrounds the scene, or none
    static const Objects::UString* const PARAM_BACKGROUND_COLOR; ///< four floats
    static const Objects::UString* const PARAM_2D_BACKGROUND;    ///< what stands behind the scene, or none
    static const Objects::UString* const PARAM_ALPHA_CHANNEL;    ///< not 0: what is empty stays clear
    static const Objects::UString* const PARAM_WORLD;
    static const Objects::UString* const PARAM_CAMERA;
    static const Objects::UString* const PARAM_FINAL; ///< colour target that every step writes
    static const Objects::UString* const PARAM_SCENE_TYPE;
    static const Objects::UString* const PARAM_INITIAL_INTERACTIVE_RAYCOUNT;

    Scene* GetScene() { return &m_scene; }
    RenderSettings& Settings() { return *m_settings; }

protected:
    Scene m_scene;

private:
    Objects::AutoPtr<RenderSettings> m_settings;
};

class LumexProgressiveFragment : public ALumexFragment {
public:
    explicit LumexProgressiveFragment(RenderDevice* device);
    ~LumexProgressiveFragment() override;
    AFragment* Clone() override;

    void Initialize() {}
    /// Carries the lights and the clipping planes.
    void DrawContext(Devices::ADrawContext* context);
    /// Starts the picture again.
    void Reset();
    /// One step into the final target. It starts again by itself when the world has changed. While the device is paused
    /// the last picture stays, if there is one. False when the device has failed.
    bool Render();
    void ClearColorBuffer();

private:
    class Screen;
    void Trace();
    void Show();

    RenderDevice* m_device;
    Objects::AutoPtr<Devices::ADrawContext> m_context;
    Objects::AutoPtr<Screen> m_screen; ///< what was shown last
    Tracer m_tracer;
};

} // namespace VYR::Lumex
