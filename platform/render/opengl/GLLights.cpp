/*
 * Chooses the lights for the next mesh and writes them to uniform buffers in eye space. Find tests
 * the lamps of the scheme against the mesh's box and tells whether anything differs from the last
 * time. When it says true it has already stored the new state, so Send has to follow before the
 * next Find. Send renews the shadow maps if the scheme or a light changed, puts lights with
 * shadows first and uploads all. Meanwhile it gathers in mLighting what the programs depend on.
 */
#include "render/opengl/GLLights.h"

#include "render/device/TextureInstance.h"
#include "render/fragments/AFragment.h"
#include "render/meshes/SimpleMesh.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

namespace {

// A photometric light without a mode counts as distant too. GLLamp's constructor relies on that:
// it reads the mode of a photometric light without asking whether there is one.
bool IsDistant(LightInstance& light) {
    const int kind = light.LightProperties().Kind();
    return kind == kDistantLight || (kind == kPhotometricLight && !light.LightingMode());
}

// A map that has no texture yet counts as none, so callers may use the texture of what they get.
const TextureInstance* MapOf(LightInstance& light) {
    const TextureInstance* map = light.LightProperties().ShadowMap();
    return map && map->TheTexture() ? map : nullptr;
}

// Maps of moments can be blurred, those of depths can't.
std::size_t KindOf(const TextureInstance& map) {
    const EFormat format = map.TheTexture()->Format();
    // The number is the index into mShadowMaps and also the shift of kSharpMaps in AddShadow.
    return format == ShadowHelper::kDepthFormat ? 0 : format == ShadowHelper::kMomentsFormat ? 2 : 1;
}

// Cosines of half the angles where a lamp's light begins to fade and where it ends.
float2 ConeOf(LightInstance& light) {
    constexpr int kSpotMode = 2;
    const BasicLightProperties& values = light.LightProperties();
    const float2 cone = values.SpotlightCone();
    if (values.Kind() == kSpotLight)
        return {std::cos(cone.x / 2), std::cos(cone.y / 2)};
    const bool isSpot =
        values.Kind() == kPhotometricLight && light.LightingMode() && light.LightingMode()->Kind() == kSpotMode;
    return isSpot ? cone : float2(-2, -3); // everything lies within
}

// How a map is read: as depths, as moments, or as those of their curves.
float ReaderOf(LightInstance& light) {
    const AFragment* reader = light.Shadower() ? light.Shadower()->Fragment() : nullptr;
    const KString name = reader && reader->Name() ? reader->Name()->Text() : KString();
    return name.starts_with(L"shadowerExpVar") ? 2.0f : name.starts_with(L"shadowerVar") ? 1.0f : 0.0f;
}

} // namespace

// Fills only the head, as there are no lights yet. The buffer for many lights is made when Send
// first needs it.
void GLLights::Open() { SendBlock<GLShaders::kFewLights>(0); }

bool GLLights::Find(ADrawContext& context, const SimpleMesh& mesh) {
    GraphicScheme* const scheme = context.Scheme();
    const int count = scheme ? scheme->Count() : 0;
    const std::uint64_t change = BasicLightProperties::LastChange();
    // The lamps are read again only for another scheme, another number of lights or a change to
    // some light. Otherwise those of the last call are tested against the new mesh.
    const bool isNew = mScheme != scheme || mCount != count || mChange != change;
    if (isNew) {
        mLamps.clear();
        for (int i = 0; i < count; ++i)
            if (LightInstance& light = *scheme->Light(i); !IsDistant(light))
                mLamps.emplace_back(i, light, scheme->mBrightness);
    }
    // Distant lights keep this true, and so do all lights if the mesh has no box.
    mReached.assign(static_cast<std::size_t>(count), true);
    if (const float* own = mLamps.empty() ? nullptr : mesh.ModelBox()) {
        SBox3 box{{own[0], own[1], own[2]}, {own[3], own[4], own[5]}};
        box.TransformAndRebox(context.ExactWorldMatrix());
        for (const GLLamp& lamp : mLamps)
            mReached[static_cast<std::size_t>(lamp.number)] = lamp.Reaches(box);
    }
    // The view counts as well because lights are sent in eye space: a moved camera makes them all
    // differ.
    if (!isNew && mView == context.ExactViewMatrix() && mLit == mReached)
        return false;
    mScheme = scheme;
    mCount = count;
    mChange = change;
    // Send takes the shadow maps only if this is set, and the next Find that returns true
    // overwrites it.
    mIsNew = isNew;
    mView = context.ExactViewMatrix();
    mLit.swap(mReached);
    return true;
}

void GLLights::TakeMaps(GLDevice& device) {
    std::array<std::vector<TextureInstance*>, 3> maps;
    for (int i = 0; i < mCount; ++i)
        if (MapOf(*mScheme->Light(i))) {
            TextureInstance* map = mScheme->Light(i)->LightProperties().ShadowMap();
            maps[KindOf(*map)].push_back(map);
        }
    // A kind without maps gets its empty list too, so that each one hears what is in use now.
    for (std::size_t kind = 0; kind < maps.size(); ++kind)
        mShadowMaps[kind].Take(device, maps[kind]);
}

const GLShadowMaps::Place* GLLights::PlaceOf(LightInstance& light) const {
    const TextureInstance* map = MapOf(light);
    return map ? mShadowMaps[KindOf(*map)].Find(map) : nullptr;
}

void GLLights::Send(GLDevice& device) {
    if (mIsNew)
        TakeMaps(device);
    std::vector<LightInstance*> lights;
    for (int i = 0; i < mCount; ++i)
        if (mLit[static_cast<std::size_t>(i)])
            lights.push_back(mScheme->Light(i));
    // Lights with shadows come first and in the same order as their shadows, so mShadows[i]
    // belongs to mLights[i]. A light whose map found no place goes with those that have none.
    const auto rest = std::stable_partition(lights.begin(), lights.end(),
                                            [&](LightInstance* light) { return PlaceOf(*light) != nullptr; });
    const auto shadowed = static_cast<std::size_t>(rest - lights.begin());

    mBack = mView.Inverse();
    mHead.world = ADevMatrix(mBack);
    // The ambient colour comes from the scheme's first light alone, whether or not that one
    // reaches the mesh.
    mHead.ambient = mCount > 0 ? float4(mScheme->Light(0)->LightProperties().AmbientColor(), 1) : float4();
    mLighting = 0;
    mLights.clear();
    mShadows.clear();
    // Of too many some are left out everywhere, not all at one side: they are sorted by place.
    const std::size_t count = std::min(lights.size(), static_cast<std::size_t>(GLShaders::kMaxLights));
    for (std::size_t i = 0; i < count; ++i) {
        // Of 12 lights with room for 8 this takes 0, 1, 3, 4, 6, 7, 9 and 10; if all fit, it is i
        // itself. The numbers only rise, which keeps those with shadows in front.
        const std::size_t number = i * lights.size() / count;
        mLights.push_back(Described(*lights[number]));
        if (number < shadowed)
            AddShadow(*lights[number], mLights.back(), mShadows.emplace_back());
    }
    mHead.count = static_cast<int>(mLights.size());
    mHead.shadowed = static_cast<int>(mShadows.size());
    if (mHead.shadowed == 1)
        mLighting |= GLShaders::kOneShadowed;
    if (mHead.count <= GLShaders::kMostCounted)
        mLighting |= static_cast<std::uint32_t>(mHead.count) * GLShaders::kCounted;
    // Few lights go to buffer 0, more to buffer 1, and kMany goes with the latter.
    if (mHead.count <= GLShaders::kFewLights)
        return SendBlock<GLShaders::kFewLights>(0);
    mLighting |= GLShaders::kMany;
    SendBlock<GLShaders::kMaxLights>(1);
}

// Makes the buffer at its first use, with a fixed size and bound for good to the binding point of
// its number. Later calls write just the head and the entries in use. What lies behind them stays
// from earlier calls, so the counts in the head must be right.
template <int Most>
void GLLights::SendBlock(int number) {
    using Block = GLShaders::LightBlock<Most>;
    GLuint& buffer = mBuffers[static_cast<std::size_t>(number)];
    if (!buffer) {
        glCreateBuffers(1, &buffer);
        glNamedBufferStorage(buffer, sizeof(Block), nullptr, GL_DYNAMIC_STORAGE_BIT);
        glBindBufferBase(GL_UNIFORM_BUFFER, static_cast<GLuint>(number), buffer);
    }
    const auto send = [&](std::size_t place, const void* from, std::size_t size) {
        if (size > 0)
            glNamedBufferSubData(buffer, static_cast<GLintptr>(place), static_cast<GLsizeiptr>(size), from);
    };
    send(0, &mHead, sizeof mHead);
    send(offsetof(Block, lights), mLights.data(), mLights.size() * sizeof(GLShaders::Light));
    send(offsetof(Block, shadows), mShadows.data(), mShadows.size() * sizeof(GLShaders::Shadow));
}

GLShaders::Light GLLights::Described(LightInstance& instance) {
    const BasicLightProperties& light = instance.LightProperties();
    const bool isDistant = IsDistant(instance);
    const float2 cone = ConeOf(instance);
    const float factor = instance.mUnitFactor * mScheme->mBrightness;
    // No range means no limit; even the square of this number, 1e38, still fits into a float.
    const float range = light.Range() > 0 ? light.Range() : 1e19f;
    const double3 direction = mView.TransformVector(double3(light.Direction()));
    GLShaders::Light out{};
    // The fourth value is 0 for distant lights and otherwise one more than the nearest distance.
    out.position = float4(float3(mView.TransformPoint(light.Position())), isDistant ? 0.0f : 1 + light.Nearest());
    out.direction = float4(float3(Normalize(direction)), cone.x);
    // Keeps the end of the fade below its beginning even if both angles of the cone are equal.
    out.colour = float4(light.Color() * factor, std::min(cone.y, cone.x - 1e-4f));
    out.specular = float4(light.SpecularColor() * factor, range);
    out.attenuation = float4(light.Attenuation(), 0);
    out.web.x = -1;
    if (!isDistant)
        mLighting |= GLShaders::kLamps;
    if (auto* const web = dynamic_cast<IESLightingMode*>(instance.LightingMode()); web && web->HasFile()) {
        out.web.x = static_cast<float>(mWebs.LayerOf(web));
        mLighting |= GLShaders::kWebs;
    }
    return out;
}

// Only for lights that PlaceOf finds a place for, since map and place are used unchecked. Send
// sees to that by comparing with the number of shadowed lights.
void GLLights::AddShadow(LightInstance& instance, GLShaders::Light& out, GLShaders::Shadow& shadow) {
    const BasicLightProperties& light = instance.LightProperties();
    const TextureInstance& map = *MapOf(instance);
    const GLShadowMaps::Place& place = *PlaceOf(instance);
    const bool isCube = map.TheTexture()->Kind() == kTextureCube;
    mLighting |= (isCube ? GLShaders::kCubeMaps : GLShaders::kFlatMaps) | GLShaders::kSharpMaps << KindOf(map);
    const auto edge = static_cast<float>(map.TheTexture()->Width());
    out.shadow = {isCube ? -1.0f : 1.0f, light.ShadowRange().x, light.ShadowRange().y, ReaderOf(instance)};
    // The width of a pixel where the map reaches from -1 to 1, which for a cube is at distance 1
    // from the lamp. Flat maps divide it by their scale below: an edge of 1024 and a scale of 0.1
    // give about 0.02.
    out.attenuation.w = 2 / edge;
    if (isCube) {
        // Vectors are rows here, so row 3 is the shift. Points in eye space come out relative to
        // the lamp, along the axes of the world.
        Matrix4<double> around = mBack;
        for (int c = 0; c < 3; ++c)
            around.m[3][c] -= light.Position()[c];
        shadow.place = ADevMatrix(around);
        shadow.map = {static_cast<float>(place.layer), static_cast<float>(place.columns),
                      static_cast<float>(place.first), edge};
        return;
    }
    // Straight to the texture's pixels and to the depths in them.
    Matrix4<double> toMap = mBack * light.ShadowTransform();
    const double scale = Length(double3(toMap.m[0][0], toMap.m[1][0], toMap.m[2][0]));
    out.attenuation.w /= static_cast<float>(std::max(scale, 1e-20));
    const Matrix4<double> away = mBack * light.ShadowViewTransform();
    const double near = light.ShadowRange().x, depth = std::max(light.ShadowRange().y - near, 1e-20);
    const auto [x, y, layer] = place.Corner(0);
    // Each column makes one coordinate. After division by w, x = 0 lands in the middle of the
    // map's square and y runs downwards. The corner is multiplied by w so that the division leaves
    // it whole. Depth is linear instead: with a range from 1 to 101, a depth of 51 becomes 0.5.
    for (int r = 0; r < 4; ++r) {
        const double w = toMap.m[r][3], one = r == 3 ? 1 : 0;
        toMap.m[r][0] = (w + toMap.m[r][0]) * edge / 2 + w * x;
        toMap.m[r][1] = (w - toMap.m[r][1]) * edge / 2 + w * y;
        toMap.m[r][2] = (away.m[r][2] - one * near) / depth;
    }
    shadow.place = ADevMatrix(toMap);
    shadow.map = {static_cast<float>(x), static_cast<float>(y), static_cast<float>(layer), edge};
}

} // namespace VYR::Devices
