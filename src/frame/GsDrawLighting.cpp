/*
 * Gathers a view's lights under a mutex and turns them into the schemes that panes draw with.
 * Adding, removing or replacing a light only stamps the change; updateCamera compares the stamps,
 * turns the default lights into the world and rebuilds the scene's scheme if lights have changed.
 * graphicSchemeForPane and updateShadowMaps read these schemes, so updateCamera has to come before
 * them in a frame. Shadow maps hang on the lights themselves, while m_shadowed remembers the box
 * that each was drawn for, so that a map whose surroundings stay the same can stand.
 */
#include "frame/GsDrawLighting.h"

#include "common/GsChangeCounter.h"
#include "frame/GsDrawCamera.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsLayerFilter.h"
#include "frame/GsShadowMaps.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/geometry/XPlaneSet.h"
#include "render/objects/SceneFlags.h"
#include "render/scene/IObjectManager.h"
#include "render/scene/ViewHelper.h"
#include "worlds/GsLightInstanceAttach.h"

#include <algorithm>
#include <bit>
#include <optional>

using namespace VYR::Devices;
using namespace VYR::Objects;
using namespace VYR::Graphics;

void GsDrawLighting::addLight(uint32_t renderType, const GsInstanceProducer* source, LightInstance* light) {
    const std::lock_guard lock(m_mutex);
    // The type indexes an array of seven, so it must lie between 0 and 6.
    m_lights[renderType][source].emplace_back(light);
    m_stamp = GsChangeCounter::next();
}

void GsDrawLighting::removeLight(uint32_t renderType, const GsInstanceProducer* source, LightInstance* light) {
    const std::lock_guard lock(m_mutex);
    const auto found = m_lights[renderType].find(source);
    // Nothing known from this source: without a new stamp the next update has nothing to rebuild.
    if (found == m_lights[renderType].end())
        return;
    // Compares addresses, so a light that was added twice goes with both entries.
    std::erase_if(found->second, [&](const auto& other) { return other.Get() == light; });
    // An entry without lights would still count: rebuildSceneScheme would take the scene to be lit
    // and ask an empty scheme for its first light, or leave out the lights of a source that is no
    // longer being moved.
    if (found->second.empty())
        m_lights[renderType].erase(found);
    m_stamp = GsChangeCounter::next();
}

void GsDrawLighting::setDefaultLighting(GraphicScheme* lights, bool on) {
    const std::lock_guard lock(m_mutex);
    m_defaultLights = lights;
    // The copies in the world belong to the old default lights and may differ in number.
    // updateCamera makes new ones when it finds null here.
    m_cameraScheme = nullptr;
    m_defaultLightingOn = on;
    m_stamp = GsChangeCounter::next();
}

void GsDrawLighting::setEnvironmentLight(LightInstance* light) {
    const std::lock_guard lock(m_mutex);
    if (m_environment.Get() == light)
        return;
    m_environment = light;
    m_stamp = GsChangeCounter::next();
}

uint64_t GsDrawLighting::stamp() const {
    const std::lock_guard lock(m_mutex);
    return m_stamp;
}

void GsDrawLighting::updateCamera(GsDrawCamera& camera) {
    const std::lock_guard lock(m_mutex);
    // Stamps of lights, camera and updates come from one counter and can be compared. With lights
    // at 7, camera at 9 and the update at 10 nothing is to be done; a light added at 11 gets past
    // this line.
    if (m_stamp <= m_updateStamp && camera.stamp() <= m_updateStamp)
        return;
    if (m_defaultLights) {
        const int count = m_defaultLights->Count();
        // Made once for a set of default lights. When only the camera moves, the instances stay
        // and just get new directions.
        if (!m_cameraScheme) {
            m_cameraScheme = new GraphicScheme;
            for (int i = 0; i < count; ++i) {
                const BasicLightProperties& source = m_defaultLights->Light(i)->LightProperties();
                BasicLightValues values;
                values.Kind = source.Kind();
                values.Color = source.Color();
                values.AmbientColor = source.AmbientColor();
                values.SpecularColor = source.SpecularColor();
                m_cameraScheme->AddInstance(new LightInstance(values));
            }
        }
        const auto& view = camera.renderCamera()->ViewMatrix().m;
        for (int i = 0; i < count; ++i) {
            // Summing along the rows multiplies by the transposed matrix, which undoes the view's
            // rotation as long as it doesn't scale: (0, 0, -1) becomes minus the third column. The
            // translation is left out, since a direction has no place.
            const double3 d(m_defaultLights->Light(i)->LightProperties().Direction());
            double3 world;
            for (int r = 0; r < 3; ++r)
                world[r] = view[r][0] * d.x + view[r][1] * d.y + view[r][2] * d.z;
            m_cameraScheme->Light(i)->LightProperties().Direction(float3(world));
        }
    }
    // Has to follow the camera's scheme, from which the rebuild takes the ambient colour and, with
    // an environment light, the lights as well.
    if (m_stamp > m_updateStamp)
        rebuildSceneScheme();
    // Taken last, so that it is newer than both stamps compared above.
    m_updateStamp = GsChangeCounter::next();
}

// Expects the caller to hold the mutex. Leaves null if the scene has nothing of its own to shine;
// otherwise its own lights come first, then the camera's if there is an environment light, and
// that one last.
void GsDrawLighting::rebuildSceneScheme() {
    m_sceneScheme = nullptr;
    const bool ownLights = !m_defaultLightingOn && !std::ranges::all_of(m_lights, &Lights::empty);
    if (!ownLights && !m_environment)
        return;
    m_sceneScheme = new GraphicScheme;
    std::vector<LightInstance*> sceneLights;
    for (uint32_t type = 0; ownLights && type < m_lights.size(); ++type)
        for (const auto& [source, lights] : m_lights[type])
            // What is being moved shines where it is now.
            if (type == kSpriteType || !m_lights[kSpriteType].contains(source))
                for (const auto& light : lights)
                    sceneLights.push_back(light.Get());
    // Sums depend on their order, which must not depend on where things lie in memory.
    std::ranges::sort(sceneLights, {}, [](LightInstance* light) {
        const BasicLightProperties& values = light->LightProperties();
        const double3 place = values.Position();
        const float3 way = values.Direction(), color = values.Color();
        const double key[] = {
            double(values.Kind()), place.x, place.y, place.z, way.x, way.y, way.z, color.x, color.y, color.z};
        // The bits are compared as whole numbers, which gives a fixed order even for NaN. It isn't
        // the numeric one: -1.0 comes after 1.0 because of its sign bit. Any order will do that
        // depends on values alone.
        return std::bit_cast<std::array<uint64_t, std::size(key)>>(key);
    });
    for (LightInstance* light : sceneLights)
        m_sceneScheme->AddInstance(light);
    // The first light's ambient colour is that of the scene. The lights that go with the camera have the view's.
    const bool hasCameraLights = m_cameraScheme && m_cameraScheme->Count() > 0;
    // There is a first light here: stored entries aren't empty, and where a sprite's entry
    // displaces others of its source, its own lights are in the list.
    if (ownLights)
        m_sceneScheme->Light(0)->LightProperties().AmbientColor(
            hasCameraLights ? m_cameraScheme->Light(0)->LightProperties().AmbientColor() : float3(0.3f, 0.3f, 0.3f));
    // They also stand for what an image gives from all around.
    for (int i = 0; m_environment && hasCameraLights && i < m_cameraScheme->Count(); ++i)
        m_sceneScheme->AddInstance(m_cameraScheme->Light(i));
    if (m_environment) {
        m_sceneScheme->AddInstance(m_environment.Get());
        m_sceneScheme->mBrightness = m_environment->Query1() || m_environment->Query2() ? 0.01f : 0.7f;
    }
}

GraphicScheme* GsDrawLighting::graphicSchemeForPane(uint32_t paneKind) const {
    const std::lock_guard lock(m_mutex);
    if (paneKind == 0)
        return m_noLights.Get();
    // A scene without a scheme is drawn with the camera's lights. Those are null too until
    // updateCamera has seen default lights.
    return paneKind == 1 && m_sceneScheme ? m_sceneScheme.Get() : m_cameraScheme.Get();
}

std::vector<LightInstance*> GsDrawLighting::shadowCastingLights(uint32_t shadowMode) const {
    std::vector<LightInstance*> casting;
    if (shadowMode == GsDrawSceneStyle::kNoShadows || !m_sceneScheme)
        return casting;
    for (int i = 0; i < m_sceneScheme->Count(); ++i) {
        LightInstance* light = m_sceneScheme->Light(i);
        const auto* settings =
            dynamic_cast<const GsLightInstanceAttach*>(light->RefCountedAttachment(GsLightInstanceAttach::key()));
        if (!settings || !settings->enabled || !settings->castsShadows)
            continue;
        // Only what shines down from afar throws the scene's shadow on the ground.
        BasicLightProperties& properties = light->LightProperties();
        // The direction is where the light goes, so z must be negative: (0, 0, -1) passes with 1,
        // while a level light with z 0 would not reach the ground.
        if (shadowMode != GsDrawSceneStyle::kGroundShadow ||
            (properties.Kind() == kDistantLight && -properties.Direction().z > 1e-9f))
            casting.push_back(light);
    }
    return casting;
}

// The lights may go on shining after this, so map and shadower are taken off the light itself
// before the entry goes. An empty list drops all maps.
void GsDrawLighting::dropShadowMaps(const std::vector<LightInstance*>& except) {
    std::erase_if(m_shadowed, [&](const Shadowed& shadowed) {
        if (std::ranges::find(except, shadowed.light.Get()) != except.end())
            return false;
        shadowed.light->Shadower(nullptr);
        shadowed.light->LightProperties().ShadowMap(nullptr);
        return true;
    });
}

// An entry alone proves nothing, as it stays when its map could not be drawn; hence the question
// to the light.
bool GsDrawLighting::hasShadowMaps() const {
    return std::ranges::any_of(
        m_shadowed, [](const Shadowed& shadowed) { return shadowed.light->LightProperties().ShadowMap() != nullptr; });
}

void GsDrawLighting::updateShadowMaps(VYR::Graphics::ScriptInterpreter& interpreter, IObjectManager& scene,
                                      const ARenderCamera& camera, uint32_t shadowMode, bool worldChanged) {
    IWorld* const world = scene.World();
    // The scheme is made on this thread: nobody changes it meanwhile.
    const std::vector<LightInstance*> casting = shadowCastingLights(shadowMode);
    dropShadowMaps(casting);
    if (casting.empty()) {
        // With the source reset, the next call that has casting lights finds a difference and
        // draws whole maps, whatever changed in the meantime.
        m_shadowSource = {};
        return;
    }
    ADrawContext& context = *interpreter.DrawContext();
    AVirtualDevice& device = *context.VirtualDevice();
    // The ground receives what falls on it beside the scene.
    const uint32_t unseen = shadowMode == GsDrawSceneStyle::kGroundShadow ? NoShadowCast : NoShadowReceived;
    ShadowSource source{world, layerFilterStamp(), device.Caches()->Serial(), {}, shadowMode};
    // The planes are kept by value, so that one moved within the same set is noticed too.
    if (const APlaneSetBase* cut = context.ClippingPlanes()) {
        double4 planes[8];
        source.planes.assign(planes, planes + cut->ActivePlanes(planes));
    }
    const std::vector<SBox3> changes = worldChanged ? scene.TakeChanges() : std::vector<SBox3>();
    // If the world has changed but no boxes came, or one without bounds, there is no telling
    // where. Then all maps are drawn anew as a whole.
    const bool isOutdated = source != m_shadowSource ||
                            (worldChanged && (changes.empty() || !std::ranges::all_of(changes, &SBox3::IsBounded)));
    if (isOutdated || worldChanged) {
        constexpr uint32_t kWithPlace = 0x10000000;
        m_shadowSource = source;
        m_shadowScene = VYR::Utilities::ViewHelper::GetWorldBox(0.0, unseen | kWithPlace, world);
    }
    // Computed at each call, since the camera may have moved without any change in the world.
    const std::vector<double3> seen = computeSeenCorners(*world, camera, NonSpatial | unseen);
    if (seen.empty())
        return dropShadowMaps({});
    std::optional<VYR::Graphics::ViewFrustum> frustum; // the camera's, when a map is drawn
    for (LightInstance* light : casting) {
        const SBox3 box = computeShadowBox(light->LightProperties(), seen, m_shadowScene);
        auto known = std::ranges::find(m_shadowed, light, [](const Shadowed& other) { return other.light.Get(); });
        if (known == m_shadowed.end())
            known = m_shadowed.insert(known, {AutoPtr<LightInstance>(light), {}});
        // A map stands if it was drawn from the same source for the same box. If the world has
        // changed, a standing map is updated with the list of changes; the others get null in its
        // place.
        const bool stands = !isOutdated && known->box == box;
        if (stands && !worldChanged)
            continue;
        // Noted before drawing and kept even if that fails, so a light without a map isn't tried
        // again each frame but only after a change.
        known->box = box;
        if (!frustum) {
            const AutoPtr<ADrawContext> eye = new ADrawContext(&device);
            eye->ViewLocaleMatrix(camera.ViewMatrix());
            eye->ProjectionMatrix(camera.ProjectionMatrix());
            frustum.emplace(*eye);
        }
        updateShadowMap(device, interpreter,
                        {world, box, context.ClippingPlanes(), &*frustum, stands ? &changes : nullptr}, *light);
    }
}

// Relies on shadowCastingLights having chosen the light: the settings are cast without a check
// that they exist.
void GsDrawLighting::updateShadowMap(AVirtualDevice& device, VYR::Graphics::ScriptInterpreter& interpreter,
                                     const GsShadowScene& scene, LightInstance& light) {
    const auto& settings =
        static_cast<const GsLightInstanceAttach&>(*light.RefCountedAttachment(GsLightInstanceAttach::key()));
    const auto kind = GsShadowKind(settings.shadowType);
    BasicLightProperties& properties = light.LightProperties();
    const int mode = properties.Kind() == kPhotometricLight ? lightingModeKind(light) : 3;
    AutoPtr<ATarget> map;
    // The light's present map is drawn into again; a new one is made only if there is none or its
    // texture isn't a target.
    if (properties.ShadowMap())
        map = dynamic_cast<ATarget*>(properties.ShadowMap()->TheTexture());
    if (!map)
        map = ShadowHelper::CreateShadowMap(&device, int(kind), properties.Kind(), settings.shadowMapSize, mode);
    const AutoPtr<ARenderCamera> camera = new ARenderCamera;
    // updateShadowMapParameters runs only if buildShadowMapDrawContext returns false. The light
    // loses its map if there is no target or both return false, rather than keep an outdated one.
    if (!map ||
        (!buildShadowMapDrawContext(device, map.Get(), scene, light, kind, mode, settings.softness, {20, 5}) &&
         !updateShadowMapParameters(device, *map, interpreter, scene, light, *camera, kind, 0, settings.softness)))
        properties.ShadowMap(nullptr);
}
