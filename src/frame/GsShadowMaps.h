#pragma once

#include "render/Forward.h"
#include "render/effects/Lights.h"
#include "render/geometry/SBox.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/ViewFrustum.h"

#include <array>
#include <cstdint>
#include <vector>

/// Shadow maps: the distances at which a light meets the scene, drawn from the light's place. Lights that shine all
/// around have six pictures, the faces of a cube, the others one. Draw thread.
enum class GsShadowKind : uint32_t { Sharp = 0, Soft = 1, SoftExponential = 2 };

/// What all maps of a view are drawn from.
struct GsShadowScene {
    VYR::Objects::IWorld* world = nullptr;
    VYR::Objects::SBox3 box;                       ///< what the map holds: see computeShadowBox
    VYR::Objects::APlaneSetBase* planes = nullptr; ///< cut the scene
    const VYR::Graphics::ViewFrustum* eye = nullptr;
    /// Where it has changed since the maps were drawn; null: anywhere.
    const std::vector<VYR::Objects::SBox3>* changes = nullptr;
};

/// The corners around the part of the world that the camera sees, without what has one of the flags.
std::vector<VYR::Objects::double3> computeSeenCorners(VYR::Objects::IWorld& world,
                                                      const VYR::Devices::ARenderCamera& camera, uint32_t withoutFlags);
/// What a light's map has to hold so that it serves for these corners and for small moves of the camera, of a scene
/// with that box. For distant lights it counts in the light's own directions, and depths don't matter.
VYR::Objects::SBox3 computeShadowBox(const VYR::Devices::BasicLightProperties& light,
                                     const std::vector<VYR::Objects::double3>& seen, VYR::Objects::SBox3 whole);

/// How a photometric light spreads; 3 for other lights.
int lightingModeKind(const VYR::Devices::LightInstance& light);
/// Draws the map of a light that shines all around and shows it. False, and nothing changed, for other lights and for
/// a map that isn't a texture.
bool buildShadowMapDrawContext(VYR::Devices::AVirtualDevice& device, VYR::Objects::ARefCounted* map,
                               const GsShadowScene& scene, VYR::Devices::LightInstance& light, GsShadowKind kind,
                               int lightingMode, uint32_t blurAmount, const VYR::Objects::float2& exponents);
/// Draws the map of a distant light or a spot and shows it. False, and nothing changed, when nothing lies before it.
bool updateShadowMapParameters(VYR::Devices::AVirtualDevice& device, VYR::Devices::ATarget& map,
                               VYR::Graphics::ScriptInterpreter& interpreter, const GsShadowScene& scene,
                               VYR::Devices::LightInstance& light, VYR::Devices::ARenderCamera& camera,
                               GsShadowKind kind, float constantBias, uint32_t softness);

/// What the lighting reads the map with.
VYR::Objects::AutoPtr<VYR::Devices::ShadowMapShadower> makeShadowMapShadower(GsShadowKind kind, int lightKind);
const VYR::Objects::UString* shadowSamplerName(GsShadowKind kind);
/// How far the faces of the cube reach, and which of them see anything: +X, -X, +Y, -Y, +Z, -Z.
float computeOmniShadowRange(const VYR::Devices::BasicLightProperties& light, const VYR::Objects::SBox3& box,
                             std::array<bool, 6>& faces);
VYR::Objects::AutoPtr<VYR::Devices::ARenderCamera>
computeShadowCamera(int face, const VYR::Devices::BasicLightProperties& light, float far, bool upright);
/// False when the light sees nothing of the scene's box.
bool computeLightViewProjection(VYR::Devices::ARenderCamera& camera, const VYR::Devices::BasicLightProperties& light,
                                const GsShadowScene& scene, int lightingMode);
