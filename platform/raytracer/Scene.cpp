/*
 * Turns a world into Embree scenes. Sync compares what it saw last with the world, its change
 * counts and the clipping planes, and rebuilds when they differ. A rebuild walks the world with
 * the manager's agents; the Collector at their end passes what is left to Take, which gives each
 * usable item a mesh, a look and a placement. Place then makes one instance per item, whose number
 * in the Embree scenes is its index in m_items. Items, looks and textures are made anew each time,
 * while meshes are kept as long as their vertices stay the same and an item uses them.
 */
#include "raytracer/Scene.h"

#include <embree3/rtcore.h>

#include <algorithm>
#include <cstring>
#include <new>

#include "raytracer/Attributes.h"
#include "raytracer/LumexObjectManager.h"
#include "raytracer/LumexToolkit.h"
#include "raytracer/ShaderInterface.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/TextureInstance.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/MeshReader.h"
#include "render/scene/ViewFrustum.h"
#include "render/traversal/ItemDrawer.h"
#include "render/traversal/LibraryAgent.h"
#include "render/traversal/Pipeline.h"

namespace VYR::Lumex {

using Objects::ADevMatrix;
using Objects::double4;
using Objects::Matrix4;

// A mesh without usable triangles never got an Embree scene, hence the test.
TracedMesh::~TracedMesh() {
    if (faces)
        rtcReleaseScene(faces);
}

/// Last agent of the walk: hands the items that are left to the scene.
class Scene::Collector : public Graphics::AAgent {
public:
    explicit Collector(Scene& scene) : m_scene(scene) {}
    AAgent* Clone() override { return new Collector(m_scene); }
    int ProcessItems(Devices::ADrawContext& context, Graphics::TraversalState& state, void*) override {
        m_scene.Take(context, state);
        return Graphics::Continue;
    }

private:
    Scene& m_scene;
};

Scene::Scene() = default;
Scene::~Scene() { Clear(); }

// Embree counts references, so the instances still hold the mesh scenes when m_meshes is emptied
// before Release. With m_top null, the next Sync rebuilds in any case.
void Scene::Clear() {
    m_items.clear();
    m_looks.clear();
    m_looksByColor.clear();
    m_meshes.clear();
    m_textures.clear();
    Release();
    m_seen = {};
}

void Scene::Release() {
    // Each pointer is nulled as it is taken, so a second call does nothing. m_solid and m_sheer
    // may be null from the start.
    for (RTCSceneTy** scene : {&m_top, &m_solid, &m_sheer})
        if (RTCSceneTy* old = std::exchange(*scene, nullptr))
            rtcReleaseScene(old);
}

namespace {

/// Whether all of it lies in one plane.
bool IsFlat(const TracedMesh& mesh) {
    const std::vector<float3>& p = mesh.positions;
    // Needs at least one triangle; MeshOf calls this only when there are corners.
    const float3 first = p[mesh.corners[0]];
    float3 across; // the greatest face tells best
    float size = 0;
    for (std::size_t i = 0; i < mesh.corners.size(); i += 3) {
        // The cross product of two edges is twice as long as the face is large, so comparing its
        // squared length finds the greatest face without a root.
        const float3 a = p[mesh.corners[i]], b = p[mesh.corners[i + 1]], c = p[mesh.corners[i + 2]];
        if (const float3 own = Objects::Cross(b - a, c - a); Objects::Dot(own, own) > Objects::Dot(across, across))
            across = own;
        size = std::max({size, Objects::Length(a - first), Objects::Length(b - first), Objects::Length(c - first)});
    }
    const float3 normal = Objects::Normalize(across);
    // The tolerance grows with the extent of the mesh and with its distance from the origin, as
    // floats get coarser there. An extent of 10 at a distance of 1000 allows 1e-4 + 1e-3 = 0.0011.
    const float most = 1e-5f * size + 1e-6f * Objects::Length(first);
    return std::ranges::all_of(
        mesh.corners, [&](std::uint32_t corner) { return std::abs(Objects::Dot(p[corner] - first, normal)) <= most; });
}

/// What is pressed flat keeps a trace of its height: rays are followed in its own space, and need a way there. False:
/// it hasn't even an area.
bool KeepHeight(Matrix4<double>& place) {
    const auto row = [&](int r) { return double3(place.m[r][0], place.m[r][1], place.m[r][2]); };
    const double3 rows[]{row(0), row(1), row(2)};
    // Each is the normal of the area, as long as its axis is pressed.
    const double3 across[]{Cross(rows[1], rows[2]), Cross(rows[2], rows[0]), Cross(rows[0], rows[1])};
    const double size = std::max({Length(rows[0]), Length(rows[1]), Length(rows[2])});
    const double most = std::max({Length(across[0]), Length(across[1]), Length(across[2])});
    constexpr double kTrace = 1e-5, kNone = 1e-12; // of the size
    // Compares an area with the square of the longest axis. Scales of 1, 0, 0 leave all three
    // products at 0 and end here. Written as a negation so that NaN ends here too.
    if (!(most > kNone * size * size))
        return false;
    // The dot product is the determinant, the volume that the three axes span. With scales 1, 1, 0
    // it is 0, the only product left is (0, 0, 1), and the third row becomes (0, 0, 1e-5): thin,
    // but the matrix can be inverted.
    if (std::abs(Dot(rows[0], across[0])) < kTrace * size * most)
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 3; ++c)
                place.m[r][c] += across[r][c] * (kTrace * size / most);
    return true;
}

/// Rays want to hear of all that lies in one place.
const RTCSceneFlags kSceneFlags = RTC_SCENE_FLAG_ROBUST | RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION;

} // namespace

std::shared_ptr<TracedMesh> Scene::MeshOf(Devices::IConsolidateableGeom& geometry) {
    // A reference into the map, filled only at the end: when building fails with an exception, the
    // slot keeps what it had. Items that hold an older mesh aren't touched by a new one.
    std::shared_ptr<TracedMesh>& place = m_meshes[&geometry];
    const std::uint32_t version = geometry.VertexBuffer() ? geometry.VertexBuffer()->Version() : 0;
    if (place && place->version == version)
        return place;
    auto mesh = std::make_shared<TracedMesh>();
    mesh->source = &geometry;
    mesh->version = version;
    const Devices::MeshReader reader(geometry.VertexBuffer(), geometry.IndexBuffer());
    if (reader) {
        mesh->positions.resize(reader.VertexCount());
        for (std::uint32_t v = 0; v < reader.VertexCount(); ++v)
            mesh->positions[v] = reader.Position(v);
        reader.Triangles(geometry.PrimitiveType(),
                         [&](std::uint32_t, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
                             // A triangle that names a vertex twice has no area; strips often
                             // contain such triangles as joints.
                             if (a != b && b != c && a != c)
                                 mesh->corners.insert(mesh->corners.end(), {a, b, c});
                             return true;
                         });
    }
    // When no triangle is left, the mesh is still stored, with faces null. The same version isn't
    // read again then, and Take passes over it.
    if (!mesh->corners.empty()) {
        const std::vector<float4> normals = Devices::ReadVertexField(geometry.VertexBuffer(), 1);
        mesh->colors = Devices::ReadVertexField(geometry.VertexBuffer(), 7);
        // Normals, pairs and colours are either empty or exactly one per vertex; a field of
        // another length is left out, so a vertex index fits each list that isn't empty.
        if (normals.size() == mesh->positions.size())
            for (const float4& n : normals)
                mesh->normals.emplace_back(n.x, n.y, n.z);
        for (std::uint32_t map = 0; map < std::size(mesh->pairs); ++map) {
            // Map 0 reads field 2, map 1 reads 0x302, and each further map lies 0x100 higher.
            const std::vector<float4> pairs =
                Devices::ReadVertexField(geometry.VertexBuffer(), map ? 0x202 + 0x100 * map : 2);
            if (pairs.size() == mesh->positions.size())
                for (const float4& pair : pairs)
                    mesh->pairs[map].emplace_back(pair.x, pair.y, pair.z);
        }
        if (mesh->colors.size() != mesh->positions.size())
            mesh->colors.clear();

        RTCGeometry faces = rtcNewGeometry(m_embree, RTC_GEOMETRY_TYPE_TRIANGLE);
        // Embree allocates both buffers itself and answers null when it can't. Nothing else owns
        // the geometry at that point, so it is released before the throw.
        void* points = rtcSetNewGeometryBuffer(faces, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, sizeof(float3),
                                               mesh->positions.size());
        // Six corners make 6 / 3 = 2 triangles of 12 bytes, the same 24 bytes that are copied
        // below as 6 * 4.
        void* corners =
            rtcSetNewGeometryBuffer(faces, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, mesh->corners.size() / 3);
        if (!points || !corners) {
            rtcReleaseGeometry(faces);
            throw std::bad_alloc();
        }
        std::memcpy(points, mesh->positions.data(), mesh->positions.size() * sizeof(float3));
        std::memcpy(corners, mesh->corners.data(), mesh->corners.size() * 4);
        rtcCommitGeometry(faces);
        mesh->isFlat = IsFlat(*mesh);
        mesh->faces = rtcNewScene(m_embree);
        rtcSetSceneFlags(mesh->faces, kSceneFlags);
        rtcAttachGeometry(mesh->faces, faces);
        // The scene took its own reference when the geometry was attached. The scene is committed
        // after that, as Embree builds what is attached at the commit.
        rtcReleaseGeometry(faces);
        rtcCommitScene(mesh->faces);
    }
    place = std::move(mesh);
    return place;
}

// Answers an index into m_looks, or -1 when a registered material refuses its parameters.
// Registered materials come before the built-in effects and are looked up by the effect first,
// then by the instance. An effect of no known kind, or none, gives a plain look in the extra
// colour.
int Scene::LookOf(Devices::EffectInstance* effect, const float4& extra, const Devices::IConsolidateableGeom& geometry) {
    TracedLook look;
    look.color = extra;
    // Kind 0 takes the effect's own colour and opacity, any other kind the extra colour; kind 2
    // also turns the vertex colours on.
    const auto source = [&](int kind, const float3& own, float opacity, bool vertexAlpha) {
        look.color = kind != 0 ? extra : float4(own, opacity);
        look.vertexColor = kind == 2;
        look.vertexAlpha = vertexAlpha;
    };
    const auto pictureOf = [&](Devices::TextureInstance* texture) -> lxi::TextureRef {
        if (!texture)
            return nullptr;
        if (texture->Matrix())
            look.placement = *texture->Matrix();
        // Each texture is converted once per rebuild. A null result is remembered as well, so it
        // isn't tried again.
        auto [found, isNew] = m_textures.try_emplace(texture);
        if (isNew)
            found->second = LumexShaderInterface::InterfaceUtil::textureOf(*texture);
        return found->second;
    };
    const auto picture = [&](Devices::TextureInstance* texture, bool alpha, bool blend) {
        look.texture.texture = pictureOf(texture);
        look.textureAlpha = alpha;
        look.textureBlend = blend;
    };
    LumexShaderInterface::AMaterial* material = effect ? LumexPalette::MaterialInterface(effect->Effect()) : nullptr;
    if (!material && effect)
        material = LumexPalette::MaterialInterface(effect);
    if (material) {
        if (!material->ApplyParameters())
            return -1;
        look.shader = material->shader;
        look.color = {1, 1, 1, material->isTransparent() ? 0.5f : 1};
    } else if (auto* basic = dynamic_cast<Devices::BasicMaterialEffectInstance*>(effect)) {
        source(basic->DiffuseColorSource(), basic->DiffuseColor(), basic->Opacity(), basic->VertexColorAlphaFlag());
        picture(basic->BaseTexture(), basic->BaseTextureAlphaFlag(), basic->BaseTextureBlendMode() == 1);
        look.ambient = basic->AmbientColor();
        look.emissive = basic->EmissiveColor();
        look.specular = basic->SpecularColor();
        look.gloss = basic->Glossiness();
        look.glow = basic->SelfIllumination();
        const Devices::BasicMaterialEffectInstance::Patterns patterns = basic->SolidPatterns();
        look.texture.pattern = patterns[0];
        // A pattern turns blending on whatever the texture's mode says. This has to follow
        // picture(), which overwrites the flag.
        look.textureBlend |= bool(patterns[0]);
        look.specularMap = {pictureOf(basic->SpecularTexture()), patterns[1]};
        look.opacityMap = {pictureOf(basic->OpacityTexture()), patterns[2]};
        look.reliefMap = {pictureOf(basic->ReliefTexture()), patterns[3]};
        look.reliefDepth = basic->ReliefDepth();
        look.reliefHasNormals = basic->ReliefHasNormals();
    } else if (auto* solid = dynamic_cast<Devices::SolidEffectInstance*>(effect)) {
        source(solid->ColorSource(), solid->Color(), solid->Opacity(), solid->VertexColorAlphaFlag());
        picture(solid->Texture(), solid->TextureAlphaFlag(), solid->TextureBlendMode());
        look.texture.pattern = solid->Pattern();
        look.textureBlend |= bool(look.texture.pattern);
        look.lit = false;
    } else if (const auto* gradient = dynamic_cast<Devices::GradientEffectInstance*>(effect)) {
        const auto* mesh = dynamic_cast<const Devices::SimpleMesh*>(&geometry);
        look.gradient = gradient->On(mesh ? mesh->ModelBox() : nullptr);
        // The fainter end decides: from alpha 1 to 0.4 gives 0.4, so Place doesn't take the item
        // for opaque when only one end is.
        look.color = {1, 1, 1, std::min(look.gradient->From.w, look.gradient->To.w)};
        look.lit = false;
    }
    // Most looks differ by their colours.
    std::size_t hash = 0;
    for (const float part : {look.color.x, look.color.y, look.color.z, look.color.w, look.specular.x, look.gloss})
        hash = hash * 31 + std::hash<float>()(part);
    // The hash only narrows the search and the full comparison decides. Two looks of the same
    // colours with different textures share a hash and still get two numbers.
    const auto [first, last] = m_looksByColor.equal_range(hash);
    for (auto known = first; known != last; ++known)
        if (m_looks[std::size_t(known->second)] == look)
            return known->second;
    const int number = int(m_looks.size());
    m_looksByColor.emplace(hash, number);
    m_looks.push_back(std::move(look));
    return number;
}

void Scene::Take(Devices::ADrawContext& context, Graphics::TraversalState& state) {
    float4 extra = state.ExtraColorAndAlpha();
    const Graphics::ARenderNode* node = state.RenderNode();
    if (node && node->HasAttachment(EXTRA_COLOR_AND_ALPHA)) {
        // The node's own value replaces that of the state. The lowest byte goes to x and the
        // highest to w: 0x80FF0000 gives x 0, y 0, z 1 and w 128 / 255, about 0.5.
        const auto word = std::uint32_t(node->VoidAttachment(EXTRA_COLOR_AND_ALPHA));
        extra = float4(float(word & 255), float(word >> 8 & 255), float(word >> 16 & 255), float(word >> 24)) *
                (1 / 255.0f);
    }
    Graphics::ItemDrawer placer(context);
    placer.Begin(state);
    for (const auto& item : state.Items()) {
        auto* geometry = item ? dynamic_cast<Devices::IConsolidateableGeom*>(item->RenderGeometry()) : nullptr;
        if (!geometry || geometry->PrimitiveType() < 4 || (item->Ordinary() && item->Ordinary()->RenderHidden()))
            continue;
        std::shared_ptr<TracedMesh> mesh = MeshOf(*geometry);
        // A mesh without faces skips LookOf, so no look is stored that no item uses.
        const int look = mesh->faces ? LookOf(item->EffectInst(), extra, *geometry) : -1;
        if (look < 0)
            continue;
        placer.Place(state, *item);
        Matrix4<double> place = context.ExactWorldMatrix();
        if (!KeepHeight(place))
            continue;
        // The inverse transpose keeps normals upright on their faces under uneven scaling:
        // doubling x gives 0.5 for x here. The shift is removed first, as directions don't have
        // one. KeepHeight must have run before, or a flat item would have no inverse.
        Matrix4<double> turn = place;
        turn.m[3][0] = turn.m[3][1] = turn.m[3][2] = 0;
        turn = turn.Inverse();
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < r; ++c)
                std::swap(turn.m[r][c], turn.m[c][r]);
        // Done in doubles before the matrix is stored as floats. Near a million, floats are 0.0625
        // apart; with a base of 1000000, the place 1000000.25 becomes 0.25 and stays exact.
        for (int c = 0; c < 3; ++c)
            place.m[3][c] -= m_base[c];
        TracedItem traced{std::move(mesh), look, ADevMatrix(place), ADevMatrix(turn), {}};
        for (const Objects::APlaneSetBase* set : {context.ClippingPlanes(), context.ItemClippingPlanes()}) {
            double4 planes[8];
            const int count = set ? set->ActivePlanes(planes) : 0;
            for (int i = 0; i < count; ++i) {
                const double4& p = planes[i];
                // Moves the plane into the space around m_base by adding the normal times the base
                // to w. The plane x = 10 is (1, 0, 0, -10); with a base of 8 its w becomes -2,
                // which is x = 2 there.
                traced.planes.emplace_back(
                    double4(p.x, p.y, p.z, p.w + p.x * m_base.x + p.y * m_base.y + p.z * m_base.z));
            }
        }
        // An item without a node both casts and receives shadows.
        traced.castsShadow = !node || !(node->mFlags & Graphics::NoShadowCast);
        traced.receivesShadow = !node || !(node->mFlags & Graphics::NoShadowReceived);
        m_items.push_back(std::move(traced));
    }
    placer.End();
}

void Scene::Place() {
    const auto add = [&](RTCSceneTy*& scene, RTCGeometry instance, std::size_t number) {
        // m_solid and m_sheer are made with their first instance and stay null without one. m_top
        // is made even for an empty world, so that Sync can tell a finished build.
        if (!scene) {
            scene = rtcNewScene(m_embree);
            rtcSetSceneFlags(scene, kSceneFlags);
        }
        rtcAttachGeometryByID(scene, instance, unsigned(number));
    };
    m_top = rtcNewScene(m_embree);
    rtcSetSceneFlags(m_top, kSceneFlags);
    for (std::size_t i = 0; i < m_items.size(); ++i) {
        TracedItem& item = m_items[i];
        RTCGeometry instance = rtcNewGeometry(m_embree, RTC_GEOMETRY_TYPE_INSTANCE);
        rtcSetGeometryInstancedScene(instance, item.mesh->faces);
        const auto& m = item.place.m;
        // The matrix keeps its axes and its shift in rows, and these are the columns Embree
        // expects, the shift last.
        const float columns[12] = {m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2],
                                   m[2][0], m[2][1], m[2][2], m[3][0], m[3][1], m[3][2]};
        rtcSetGeometryTransform(instance, 0, RTC_FORMAT_FLOAT3X4_COLUMN_MAJOR, columns);
        rtcCommitGeometry(instance);
        add(m_top, instance, i);
        const TracedLook& look = m_looks[std::size_t(item.look)];
        // Vertex alpha counts only when the mesh has vertex colours, and texture alpha only when
        // there is a texture.
        const bool isOpaque = look.color.w >= 1 && !look.shader && !(look.vertexAlpha && !item.mesh->colors.empty()) &&
                              !(look.textureAlpha && look.texture) && !look.opacityMap;
        // An opaque item that is cut by planes keeps the rank of an opaque one but goes to
        // m_sheer. A solid one that casts no shadow is in m_top alone.
        const bool isSolid = isOpaque && item.planes.empty();
        // Flatness goes before opacity: a flat sheet gets 2 even when opaque, other opaque items
        // get 0 and the rest 1.
        item.rank = item.mesh->isFlat ? 2 : isOpaque ? 0 : 1;
        // What is sheer casts no shadow when drawn, but holds back its part of the rays.
        if (item.castsShadow || !isSolid)
            add(isSolid ? m_solid : m_sheer, instance, i);
        // One instance may be attached to two scenes, each with a reference of its own, so ours
        // can go.
        rtcReleaseGeometry(instance);
    }
    // Commits wait until all instances are attached; the mesh scenes inside them were committed in
    // MeshOf.
    for (RTCSceneTy* scene : {m_top, m_solid, m_sheer})
        if (scene)
            rtcCommitScene(scene);
}

bool Scene::Sync(RTCDeviceTy* embree, Objects::IWorld* world, Devices::ADrawContext& context,
                 Devices::IRenderCamera* camera) {
    const LumexObjectManager* manager = LumexObjectManager::Of(world);
    Seen seen{world,
              world ? world->WorldBoxInvalidateCount() : 0,
              manager ? manager->ChangeCount() : 0,
              world ? std::uint64_t(world->Count()) : 0,
              {}};
    if (context.ClippingPlanes()) {
        double4 planes[8];
        seen.planes.assign(planes, planes + context.ClippingPlanes()->ActivePlanes(planes));
    }
    // The camera isn't compared: moving it alone keeps the scenes and m_base as they are.
    if (m_top && seen == m_seen)
        return false;

    m_embree = embree;
    // Dropping the items leaves each mesh held by m_meshes alone. The walk takes up again those
    // still in use, and only after it can the rest be told apart and erased.
    m_items.clear();
    m_looks.clear();
    m_looksByColor.clear();
    m_textures.clear();
    Release();
    const Objects::SBox3 box = world ? world->WorldBox(0) : Objects::SBox3();
    // Near what the camera looks at, numbers are small: one thing far away makes nothing coarse.
    m_base = double3();
    if (const auto* eye = dynamic_cast<const Devices::ARenderCamera*>(camera); eye && !box.IsEmpty()) {
        const Matrix4<double> place = eye->WorldMatrix();
        const double distance = double(eye->TargetDistance());
        // Clamped into the world's box: an eye at 0 that looks 50 ahead in a box from 0 to 20
        // gives 20. An empty box has no valid range for the clamp, so the base stays 0 then, as it
        // does for other kinds of camera.
        for (int i = 0; i < 3; ++i)
            m_base[i] = std::clamp(place.m[3][i] + double(eye->Direction()[i]) * distance, box.mMin[i], box.mMax[i]);
    }

    Graphics::Pipeline pipeline;
    if (manager) {
        for (const Objects::UString* name : manager->Agents())
            pipeline.Agents().AddAgent(name);
    } else {
        // The same three agents a manager starts with, so a world without a manager is walked
        // alike.
        for (const wchar_t* name : {L"DrawFilterAgent", L"LODAgent", L"SwapAgent"})
            pipeline.Agents().AddAgent(Objects::Intern(name));
    }
    pipeline.Agents().Append(std::make_unique<Collector>(*this));
    Graphics::TraversalState root;
    // Set for this walk only and removed after it, so that later users of the context don't find
    // it.
    context.AddVoidAttachment(Graphics::ViewFrustum::AllAroundKey(), 1);
    pipeline.Run(context, world, camera, root);
    context.RemoveAttachment(Graphics::ViewFrustum::AllAroundKey());
    // What nobody shows any more.
    std::erase_if(m_meshes, [](const auto& entry) { return entry.second.use_count() == 1; });

    Place();
    // Stored last: if the walk throws, m_top is still null and the next call builds again.
    m_seen = std::move(seen);
    return true;
}

} // namespace VYR::Lumex
