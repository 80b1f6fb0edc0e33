// The tracer's copy of a world: its faces, placed around a base point so that single precision is enough, and their
// looks. Made on the draw thread, read by all threads while a step is traced.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "raytracer/ShaderValues.h"
#include "render/effects/SolidPattern.h"
#include "render/effects/StockEffects.h"
#include "render/geometry/SBox.h"
#include "render/meshes/SimpleMesh.h"

struct RTCSceneTy;
struct RTCDeviceTy;

namespace VYR::Graphics {
class TraversalState;
}
namespace VYR::LumexShaderInterface {
class AMaterial;
}

namespace VYR::Lumex {

using Objects::double3;
using Objects::float2;
using Objects::float3;
using Objects::float4;

/// The faces of one mesh in its own space; shared by all that show it.
struct TracedMesh {
    ~TracedMesh();
    Objects::AutoPtr<Devices::IConsolidateableGeom> source;
    std::uint32_t version = 0;
    RTCSceneTy* faces = nullptr;
    bool isFlat = false;
    std::vector<std::uint32_t> corners; ///< three a face
    std::vector<float3> positions, normals;
    /// Where the pictures lie: base, specular, opacity, relief. Where a map has no places of its own, the first ones
    /// hold.
    std::vector<float3> pairs[4];
    std::vector<float4> colors;
};

/// A picture or a pattern on surfaces.
struct TracedMap {
    explicit operator bool() const { return texture || pattern; }
    bool operator==(const TracedMap&) const = default;
    lxi::TextureRef texture;
    Devices::SolidPattern pattern;
};

/// How faces look, as shown on the screen and not in linear light, so that both ways of drawing a scene agree.
struct TracedLook {
    float4 color{1, 1, 1, 1};
    float3 ambient{1, 1, 1}, emissive, specular;
    float gloss = 0;
    bool lit = true, vertexColor = false, vertexAlpha = false, textureAlpha = false, textureBlend = false;
    TracedMap texture, specularMap, opacityMap, reliefMap;
    float reliefDepth = 0, glow = 0;
    bool reliefHasNormals = false;
    Objects::ADevMatrix placement;
    std::shared_ptr<lxi::Shader> shader;
    std::optional<Devices::GradientEffectInstance::Shown> gradient;
    bool hasExtraColor = false;
    bool operator==(const TracedLook&) const = default;
};

struct TracedItem {
    std::shared_ptr<TracedMesh> mesh;
    int look = 0;
    Objects::ADevMatrix place, turn; ///< to the space around the base; of normals
    std::vector<float4> planes;      ///< keep what lies on their positive side, in that space
    int rank = 0;                    ///< of things that touch, those with a higher one cover the others
    bool castsShadow = true, receivesShadow = true;
};

class Scene {
public:
    Scene();
    ~Scene();
    Scene(const Scene&) = delete;

    /// Reads the world anew when it changed; answers whether anything did.
    bool Sync(RTCDeviceTy* embree, Objects::IWorld* world, Devices::ADrawContext& context,
              Devices::IRenderCamera* camera);
    void Clear();
    /// Something that the world doesn't know decides anew what is shown.
    void Invalidate() { m_seen.world = nullptr; }

    RTCSceneTy* Top() const { return m_top; }
    /// The same in two parts: what lets no light through, and the rest. Null when empty.
    RTCSceneTy* Solid() const { return m_solid; }
    RTCSceneTy* Sheer() const { return m_sheer; }
    const std::vector<TracedItem>& Items() const { return m_items; }
    const std::vector<TracedLook>& Looks() const { return m_looks; }
    const double3& Base() const { return m_base; }

private:
    class Collector;
    struct Seen {
        const void* world = nullptr;
        std::uint64_t worldChanges = 0, managerChanges = 0, nodes = 0;
        std::vector<Objects::double4> planes;
        bool operator==(const Seen&) const = default;
    };
    void Take(Devices::ADrawContext&, Graphics::TraversalState&);
    void Release();
    void Place();
    std::shared_ptr<TracedMesh> MeshOf(Devices::IConsolidateableGeom&);
    int LookOf(Devices::EffectInstance*, const float4& extra, const Devices::IConsolidateableGeom& geometry);

    RTCDeviceTy* m_embree = nullptr;
    RTCSceneTy *m_top = nullptr, *m_solid = nullptr, *m_sheer = nullptr;
    Seen m_seen;
    std::map<const void*, std::shared_ptr<TracedMesh>> m_meshes;
    std::map<const void*, lxi::TextureRef> m_textures;
    std::vector<TracedItem> m_items;
    std::vector<TracedLook> m_looks;
    std::unordered_multimap<std::size_t, int> m_looksByColor;
    double3 m_base;
};

} // namespace VYR::Lumex
