#pragma once

#include "render/Forward.h"
#include "render/effects/Lights.h"
#include "render/geometry/SBox.h"
#include "render/objects/AutoPtr.h"

#include <array>
#include <cstdint>
#include <map>
#include <mutex>
#include <vector>

class GsDrawCamera;
class GsInstanceProducer;
struct GsShadowScene;

/// The lights of a draw view: those of its scene and those that go with the camera. The main thread adds the scene's,
/// the draw thread lights its panes with them.
class GsDrawLighting {
public:
    /// Lights of the scene, by render type and by the drawable that they come from. Any thread.
    void addLight(uint32_t renderType, const GsInstanceProducer* source, VYR::Devices::LightInstance* light);
    void removeLight(uint32_t renderType, const GsInstanceProducer* source, VYR::Devices::LightInstance* light);

    /// What shines from all around, as an image does that lights the scene; null without. Other lights give way a
    /// little. Any thread.
    void setEnvironmentLight(VYR::Devices::LightInstance* light);

    /// Draw thread, before each frame.
    void updateCamera(GsDrawCamera& camera);
    /// The default lights, placed relative to the camera, and whether they replace those of the scene.
    void setDefaultLighting(VYR::Devices::GraphicScheme* lights, bool on);
    /// Of the last change of lights.
    uint64_t stamp() const;

    /// What a pane of that kind draws with: 0 without light, 1 the scene, others with the default lights. Until the
    /// next update.
    VYR::Devices::GraphicScheme* graphicSchemeForPane(uint32_t paneKind) const;
    /// Whether a light has a shadow map.
    bool hasShadowMaps() const;
    /// Before the scene is drawn. Maps are drawn anew only when their light, the scene or what is seen of it has
    /// changed, and where.
    void updateShadowMaps(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Graphics::IObjectManager& scene,
                          const VYR::Devices::ARenderCamera& camera, uint32_t shadowMode, bool worldChanged);

private:
    using Scheme = VYR::Objects::AutoPtr<VYR::Devices::GraphicScheme>;
    using Lights = std::map<const GsInstanceProducer*, std::vector<VYR::Objects::AutoPtr<VYR::Devices::LightInstance>>>;
    static constexpr uint32_t kSpriteType = 1;

    void rebuildSceneScheme();
    std::vector<VYR::Devices::LightInstance*> shadowCastingLights(uint32_t shadowMode) const;
    static void updateShadowMap(VYR::Devices::AVirtualDevice& device, VYR::Graphics::ScriptInterpreter& interpreter,
                                const GsShadowScene& scene, VYR::Devices::LightInstance& light);
    void dropShadowMaps(const std::vector<VYR::Devices::LightInstance*>& except);

    mutable std::mutex m_mutex;
    std::array<Lights, 7> m_lights;
    uint64_t m_stamp = 0;
    uint64_t m_updateStamp = 0;
    bool m_defaultLightingOn = true;
    VYR::Objects::AutoPtr<VYR::Devices::LightInstance> m_environment;
    Scheme m_defaultLights; ///< relative to the camera
    Scheme m_cameraScheme;  ///< the same in the world
    Scheme m_sceneScheme;   ///< null: the scene has no lights of its own, or they are off
    Scheme m_noLights = new VYR::Devices::GraphicScheme;

    // Draw thread.
    struct Shadowed {
        VYR::Objects::AutoPtr<VYR::Devices::LightInstance> light;
        VYR::Objects::SBox3 box; ///< what its map holds
    };
    std::vector<Shadowed> m_shadowed; ///< those whose maps are up to date, or that see nothing
    /// What all maps were drawn from.
    struct ShadowSource {
        const VYR::Objects::IWorld* world = nullptr;
        uint64_t layers = 0, deviceContent = 0;
        std::vector<VYR::Objects::double4> planes;
        uint32_t shadowMode = 0;
        bool operator==(const ShadowSource&) const = default;
    } m_shadowSource;
    VYR::Objects::SBox3 m_shadowScene; ///< all that may be in the shadow
};
