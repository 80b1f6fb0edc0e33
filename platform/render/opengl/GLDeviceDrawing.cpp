#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/Lights.h"
#include "render/effects/StockEffect.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/AFragment.h"
#include "render/geometry/XPlaneSet.h"
#include "render/lines/WideLines.h"
#include "render/meshes/ItemSides.h"
#include "render/meshes/SeenPlanes.h"
#include "render/opengl/GLFormats.h"

#include <algorithm>
#include <bitset>

namespace VYR::Devices {

namespace {

// Depth that one step of an item's bias moves it towards the eye.
constexpr float kBiasStep = 1.0f / 65536;
// Of a pixel's slope. Edges are drawn up to half a pixel beside their place, and the faces on which they lie give way
// by so much. Of bodies whose faces coincide the later one comes before the others.
constexpr float kEdgeOffset = 0.55f, kBodyStep = 1.0f / 128;
constexpr std::uint32_t kMostUnseen = 64; // indices
constexpr double kPixelsToWait = 64;      // for each index: fewer are coloured at once

// Whether a matrix turns what is clockwise the other way round.
bool IsMirrored(const Matrix4<double>& matrix) {
    const auto row = [&](int r) { return double3(matrix.m[r][0], matrix.m[r][1], matrix.m[r][2]); };
    return Dot(Cross(row(0), row(1)), row(2)) < 0;
}

bool IsDistant(LightInstance& light) {
    const int kind = light.LightProperties().Kind();
    return kind == kDistantLight || (kind == kPhotometricLight && !light.LightingMode());
}

// Whether the nearest corner of a box, minimum and maximum, is so far from the eye that nothing of it is cut off.
bool IsBeforeEye(const float* box, const Matrix4<double>& toClip) {
    double least = toClip.m[3][2];
    for (int axis = 0; axis < 3; ++axis)
        least += std::min(toClip.m[axis][2] * box[axis], toClip.m[axis][2] * box[axis + 3]);
    return least >= 0;
}

// Of the view, at most, that a box covers: minimum and maximum.
double PixelsAround(const float* box, const Matrix4<double>& toClip, const SBox2& view) {
    double2 low(1, 1), high(-1, -1);
    for (int corner = 0; corner < 8; ++corner) {
        const double4 at =
            toClip.Transform(double4(box[corner & 1 ? 3 : 0], box[corner & 2 ? 4 : 1], box[corner & 4 ? 5 : 2], 1));
        if (!(at.w > 0))
            return (view.maxX - view.minX) * (view.maxY - view.minY);
        for (int axis = 0; axis < 2; ++axis) {
            low[axis] = std::clamp(at[axis] / at.w, -1.0, low[axis]);
            high[axis] = std::clamp(at[axis] / at.w, high[axis], 1.0);
        }
    }
    return std::max(high.x - low.x, 0.0) * std::max(high.y - low.y, 0.0) / 4 * (view.maxX - view.minX) *
           (view.maxY - view.minY);
}

// Of closed bodies, for a view that may be seen in a mirror, as those of lights are.
int InnerSide(SimpleMesh::Skin skin, const ADrawContext& context, bool parallel) {
    const auto& m = context.ExactViewProjection().m;
    const auto column = [&](int c) { return double3(m[0][c], m[1][c], m[2][c]); };
    const bool isMirrored = Dot(Cross(column(0), column(1)), column(parallel ? 2 : 3)) > 0;
    return isMirrored == (skin == SimpleMesh::Skin::Clockwise) ? kCullFront : kCullBack;
}

GLenum CompareFunction(int compare) {
    return compare >= kNever && compare <= kAlways ? GL_NEVER + static_cast<GLenum>(compare - kNever) : GL_LEQUAL;
}

GLenum BlendFactor(int factor) {
    switch (factor) {
    case kZero:
        return GL_ZERO;
    case 3:
        return GL_SRC_COLOR;
    case 4:
        return GL_ONE_MINUS_SRC_COLOR;
    case kSourceAlpha:
        return GL_SRC_ALPHA;
    case kInvSourceAlpha:
        return GL_ONE_MINUS_SRC_ALPHA;
    default:
        return GL_ONE;
    }
}

} // namespace

GLDevice::Program* GLDevice::FindProgram(std::uint64_t key) {
    auto& program = mPrograms[key];
    if (program)
        return program.get();
    program = std::make_unique<Program>();
    program->name = GLShaders::Link(key);
    return program.get();
}

void GLDevice::PlaceSides(bool mirrored, int cull, float offset) {
    State& state = *mState;
    if (state.mirrored != mirrored)
        glFrontFace((state.mirrored = mirrored) ? GL_CCW : GL_CW);
    if (state.cull != cull) {
        if ((cull == kCullFront || cull == kCullBack) != (state.cull == kCullFront || state.cull == kCullBack))
            Switch(GL_CULL_FACE, cull == kCullFront || cull == kCullBack);
        glCullFace(cull == kCullFront ? GL_FRONT : GL_BACK);
        state.cull = cull;
    }
    if (state.offset != offset) {
        if ((state.offset != 0) != (offset != 0))
            Switch(GL_POLYGON_OFFSET_FILL, offset != 0);
        glPolygonOffset(state.offset = offset, 0);
    }
}

void GLDevice::Attach(const VertexInput& input, const Attached& wanted) {
    if (mState->input != input.name)
        glBindVertexArray(mState->input = input.name);
    Attached& attached = mState->attached[input.name];
    for (int i = 0; i < input.streams; ++i) {
        if (attached.pages[i] == wanted.pages[i] && attached.offsets[i] == wanted.offsets[i])
            continue;
        attached.pages[i] = wanted.pages[i];
        attached.offsets[i] = wanted.offsets[i];
        glVertexArrayVertexBuffer(input.name, static_cast<GLuint>(i), wanted.pages[i], wanted.offsets[i],
                                  static_cast<GLsizei>(input.strides[i]));
    }
    if (wanted.indices && attached.indices != wanted.indices)
        glVertexArrayElementBuffer(input.name, attached.indices = wanted.indices);
}

bool GLDevice::IsOpaque(const AVirtualDevice& device, bool parallel) const {
    const ADepthStencilState& depth = device.CurrentDepthStencil();
    const RasterizerDesc& raster = device.CurrentRasterizer().Desc;
    const ABlendState& blend = device.CurrentBlend();
    if (!mColour || mCounts || mFarSidesFirst || !depth.DepthWrite || CompareFunction(depth.Compare) != GL_LEQUAL ||
        raster.Fill == 2 || blend.Enable || !blend.WriteColor)
        return false;
    // Those that wait are coloured with what is set now.
    const State& state = *mState;
    SBox2 box;
    const bool scissor = device.Scissor(box);
    return state.waiting.empty() ||
           (state.clamp == (parallel || !raster.DepthClip) && state.scissor == scissor &&
            (!scissor || std::equal(state.scissorBox, state.scissorBox + 4,
                                    std::array{box.minX, box.minY, box.maxX, box.maxY}.begin(),
                                    [](int edge, float other) { return edge == static_cast<int>(other); })));
}

void GLDevice::ColourWaiting() {
    State& state = *mState;
    if (state.waiting.empty())
        return;
    mLineThreads.Finish();
    if (!state.colour)
        glColorMask(true, true, true, state.colour = true);
    if (state.restart)
        Switch(GL_PRIMITIVE_RESTART_FIXED_INDEX, state.restart = false);
    for (const WaitingBody& body : state.waiting) {
        if (state.program != body.program->name)
            glUseProgram(state.program = body.program->name);
        body.program->Set(GLShaders::kClip, body.clip);
        body.program->Set(GLShaders::kView, body.view);
        body.program->Set(GLShaders::kColour, body.colour);
        body.program->Set(GLShaders::kDepth, body.depths);
        for (int i = 0; i < 4; ++i)
            body.program->Set(GLShaders::kExtra + i, body.extra[i]);
        Attach(*body.input, body.attached);
        PlaceSides(body.mirrored, body.cull, body.offset);
        for (const auto& [start, count] : body.parts)
            glDrawElementsBaseVertex(body.mode, count, body.indexType, reinterpret_cast<const void*>(start),
                                     body.baseVertex);
    }
    state.waiting.clear();
}

void GLDevice::Complete() {
    ColourWaiting();
    mLineThreads.Finish();
}

void GLDevice::ApplyStates(AVirtualDevice& device, float offset, bool parallel, int unseen) {
    State& state = *mState;
    const ADepthStencilState& depth = device.CurrentDepthStencil();
    if (state.depthTest != depth.DepthTest)
        Switch(GL_DEPTH_TEST, state.depthTest = depth.DepthTest);
    if (state.depthWrite != depth.DepthWrite)
        glDepthMask(state.depthWrite = depth.DepthWrite);
    if (const GLenum function = CompareFunction(depth.Compare); state.depthFunction != function)
        glDepthFunc(state.depthFunction = function);

    const RasterizerDesc& raster = device.CurrentRasterizer().Desc;
    const int cull = raster.Cull == kCullNone && raster.Fill != 2 ? unseen : static_cast<int>(raster.Cull);
    PlaceSides(state.mirrored, cull, offset);
    if (state.wire != (raster.Fill == 2))
        glPolygonMode(GL_FRONT_AND_BACK, (state.wire = raster.Fill == 2) ? GL_LINE : GL_FILL);
    // A parallel view has no front and no back: the range of its depths only serves what has a box.
    if (const bool clamp = parallel || !raster.DepthClip; state.clamp != clamp)
        Switch(GL_DEPTH_CLAMP, state.clamp = clamp);

    SBox2 box;
    const bool scissor = device.Scissor(box);
    if (state.scissor != scissor)
        Switch(GL_SCISSOR_TEST, state.scissor = scissor);
    if (scissor) {
        const int edges[4] = {static_cast<int>(box.minX), static_cast<int>(box.minY), static_cast<int>(box.maxX),
                              static_cast<int>(box.maxY)};
        if (!std::equal(edges, edges + 4, state.scissorBox)) {
            std::copy(edges, edges + 4, state.scissorBox);
            glScissor(edges[0], edges[1], std::max(0, edges[2] - edges[0]), std::max(0, edges[3] - edges[1]));
        }
    }

    const ABlendState& blend = device.CurrentBlend();
    if (state.blend != blend.Enable)
        Switch(GL_BLEND, state.blend = blend.Enable);
    if (blend.Enable) {
        const GLenum factors[4] = {BlendFactor(blend.Source), BlendFactor(blend.Destination),
                                   BlendFactor(blend.AlphaSource), BlendFactor(blend.AlphaDestination)};
        if (!std::equal(factors, factors + 4, state.blendFactors)) {
            std::copy(factors, factors + 4, state.blendFactors);
            glBlendFuncSeparate(factors[0], factors[1], factors[2], factors[3]);
        }
    }
    if (state.colour != blend.WriteColor) {
        state.colour = blend.WriteColor;
        glColorMask(state.colour, state.colour, state.colour, state.colour);
    }
}

int GLDevice::NextOnce() {
    // Every use has a mark of its own, so that the buffer is cleared but rarely.
    if (mLastOnce < 0 || mLastOnce == 255) {
        mLineThreads.Finish();
        if (mState->scissor)
            glDisable(GL_SCISSOR_TEST);
        const GLint nothing = 0;
        glClearNamedFramebufferiv(mDrawFramebuffer, GL_STENCIL, 0, &nothing);
        if (mState->scissor)
            glEnable(GL_SCISSOR_TEST);
        mLastOnce = 0;
    }
    return ++mLastOnce;
}

void GLDevice::DrawOnce(bool on) {
    State& state = *mState;
    if (state.once != on)
        Switch(GL_STENCIL_TEST, state.once = on);
    if (!on)
        return;
    glStencilFunc(GL_NOTEQUAL, NextOnce(), 255);
    glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
}

void GLDevice::BindTexture(int unit, TextureInstance* instance) {
    ASimpleTexture* texture = instance ? instance->TheTexture() : nullptr;
    if (texture && texture->mShown)
        texture = texture->mShown;
    GLuint name = mEmptyTexture;
    // A bound target can't be read at the same time.
    if (texture && texture != mColour.Get() && texture != mDepth.Get()) {
        if (GLTexture* gl = Upload(*texture)) {
            Resolve(*texture);
            name = gl->mName;
            instance->mResource = gl;
        }
    }
    if (mState->textures[unit] != name)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = name);

    const ASamplerState* sampler = instance ? instance->Sampler() : nullptr;
    const int u = sampler ? std::clamp(sampler->AddressU, 1, 4) : kWrap;
    const int v = sampler ? std::clamp(sampler->AddressV, 1, 4) : kWrap;
    const bool linear = !sampler || sampler->Linear;
    GLuint& object = mSamplers[u][v][linear];
    if (!object) {
        static constexpr GLint modes[5] = {0, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER};
        glCreateSamplers(1, &object);
        glSamplerParameteri(object, GL_TEXTURE_WRAP_S, modes[u]);
        glSamplerParameteri(object, GL_TEXTURE_WRAP_T, modes[v]);
        glSamplerParameteri(object, GL_TEXTURE_MIN_FILTER, linear ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST);
        glSamplerParameteri(object, GL_TEXTURE_MAG_FILTER, linear ? GL_LINEAR : GL_NEAREST);
    }
    if (mState->samplers[unit] != object)
        glBindSampler(static_cast<GLuint>(unit), mState->samplers[unit] = object);
}

void GLDevice::BindTexture(int unit, GLuint name) {
    if (mState->textures[unit] != name)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = name);
    if (mState->samplers[unit] != 0)
        glBindSampler(static_cast<GLuint>(unit), mState->samplers[unit] = 0);
}

void GLDevice::BindTiles(GLShaders::Values& values, ADrawContext& context) {
    static const UString* const captured = Intern(L"BackgroundAttachment");
    GLImageTiles& tiles = mState->imageTiles;
    for (int i = 0; i < values.textureCount; ++i) {
        ASimpleTexture* tile = values.textures[i] ? values.textures[i]->TheTexture() : nullptr;
        float4& told = values.extra[GLShaders::kFirstTile + i];
        told.z = static_cast<float>(tiles.LayerOf(*this, tile));
        // Both sides in one number.
        told.w = tile ? static_cast<float>(tile->Width() * 4096 + tile->Height()) : 0;
        if (tile && FindFormat(tile->Format()).grey)
            told.w = -told.w;
    }
    BindTexture(0, tiles.Texture());
    const bool isFaded = values.extra[0].z > 0;
    if (auto* behind = isFaded ? dynamic_cast<ASimpleTexture*>(context.RefCountedAttachment(captured)) : nullptr) {
        const AutoPtr<TextureInstance> instance = new TextureInstance(behind);
        BindTexture(1, instance.Get());
        values.extra[2].x = -1; // no colour
    }
}

void GLDevice::Compute(GLuint program, GLuint texture, int columns, int rows) {
    BindTexture(0, texture);
    if (mState->program != program)
        glUseProgram(mState->program = program);
    glDispatchCompute(static_cast<GLuint>(columns), static_cast<GLuint>(rows), 1);
    glMemoryBarrier(GL_TEXTURE_FETCH_BARRIER_BIT);
    BindTexture(0, GLuint(0));
}

std::uint32_t GLDevice::BindLights(ADrawContext& context, const SimpleMesh& mesh) {
    State& state = *mState;
    GraphicScheme* scheme = context.Scheme();
    const int count = scheme ? std::min(scheme->Count(), GLShaders::kMaxLights) : 0;
    const std::uint64_t change = BasicLightProperties::LastChange();
    const Matrix4<double>& view = context.ExactViewMatrix();
    const bool isSame = state.scheme == scheme && state.lightCount == count && state.lightChange == change;
    if (!isSame) {
        state.lamps.clear();
        for (int i = 0; i < count; ++i)
            if (LightInstance& light = *scheme->Light(i); !IsDistant(light))
                state.lamps.emplace_back(i, light, scheme->mBrightness);
    }
    std::bitset<GLShaders::kMaxLights> lit;
    for (int i = 0; i < count; ++i)
        lit.set(static_cast<std::size_t>(i));
    if (const float* own = state.lamps.empty() ? nullptr : mesh.ModelBox()) {
        SBox3 box{{own[0], own[1], own[2]}, {own[3], own[4], own[5]}};
        box.TransformAndRebox(context.ExactWorldMatrix());
        for (const GLLamp& lamp : state.lamps)
            lit.set(static_cast<std::size_t>(lamp.number), lamp.Reaches(box));
    }
    if (isSame && state.lightView == view && state.lit == lit)
        return state.lighting;
    ColourWaiting();
    state.scheme = scheme;
    state.lightCount = count;
    state.lightChange = change;
    state.lightView = view;
    state.lit = lit;

    GLShaders::LightBlock block{};
    const Matrix4<double> back = view.Inverse();
    block.world = ADevMatrix(back);
    // Maps of moments can be blurred, those of depths can't.
    const auto kindOf = [](const TextureInstance* map) -> std::size_t {
        const EFormat format = map->TheTexture()->Format();
        return format == ShadowHelper::kDepthFormat ? 0 : format == ShadowHelper::kMomentsFormat ? 2 : 1;
    };
    std::array<std::vector<TextureInstance*>, 3> maps;
    for (int i = 0; i < count; ++i)
        if (TextureInstance* map = scheme->Light(i)->LightProperties().ShadowMap(); map && map->TheTexture())
            maps[kindOf(map)].push_back(map);
    if (!isSame)
        for (std::size_t kind = 0; kind < maps.size(); ++kind)
            state.shadowMaps[kind].Take(*this, maps[kind]);
    const auto placeOf = [&](const BasicLightProperties& light) {
        const TextureInstance* map = light.ShadowMap();
        return map && map->TheTexture() ? state.shadowMaps[kindOf(map)].Find(map) : nullptr;
    };
    std::vector<LightInstance*> lights;
    for (int i = 0; i < count; ++i)
        if (lit[static_cast<std::size_t>(i)])
            lights.push_back(scheme->Light(i));
    if (count > 0)
        block.ambient = float4(scheme->Light(0)->LightProperties().AmbientColor(), 1);
    block.count = static_cast<int>(lights.size());
    const auto rest = std::stable_partition(lights.begin(), lights.end(), [&](LightInstance* light) {
        return placeOf(light->LightProperties()) != nullptr;
    });
    block.shadowed = static_cast<int>(rest - lights.begin());
    state.lighting = 0;
    for (int i = 0; i < block.count; ++i) {
        LightInstance& instance = *lights[static_cast<std::size_t>(i)];
        BasicLightProperties& light = instance.LightProperties();
        int kind = light.Kind();
        float2 cone(-2, -3); // cosines: everything lies within
        if (kind == kPhotometricLight) {
            const int mode = instance.LightingMode() ? instance.LightingMode()->Kind() : -1;
            if (mode == 2)
                cone = light.SpotlightCone();
            kind = mode < 0 ? kDistantLight : kPointLight;
        } else if (kind == kSpotLight) {
            const float2 angles = light.SpotlightCone();
            cone = {std::cos(angles.x / 2), std::cos(angles.y / 2)};
        }
        const float factor = instance.mUnitFactor * scheme->mBrightness;
        const float range = light.Range() > 0 ? light.Range() : 1e19f;
        const double3 direction = view.TransformVector(double3(light.Direction()));
        GLShaders::Light& out = block.lights[i];
        out.position =
            float4(float3(view.TransformPoint(light.Position())), kind == kDistantLight ? 0.0f : 1 + light.Nearest());
        out.direction = float4(float3(Normalize(direction)), cone.x);
        out.colour = float4(light.Color() * factor, std::min(cone.y, cone.x - 1e-4f));
        out.specular = float4(light.SpecularColor() * factor, range);
        out.attenuation = float4(light.Attenuation(), 0);

        if (kind != kDistantLight)
            state.lighting |= GLShaders::kLamps;
        auto* const web = dynamic_cast<IESLightingMode*>(instance.LightingMode());
        out.web.x = -1;
        if (web && web->HasFile()) {
            out.web.x = static_cast<float>(state.lightWebs.LayerOf(web));
            state.lighting |= GLShaders::kWebs;
        }

        TextureInstance* map = light.ShadowMap();
        const GLShadowMaps::Place* place = placeOf(light);
        if (!place)
            continue;
        const bool cube = map->TheTexture()->Kind() == kTextureCube;
        state.lighting |= (cube ? GLShaders::kCubeMaps : GLShaders::kFlatMaps) | GLShaders::kSharpMaps << kindOf(map);
        const auto edge = static_cast<float>(map->TheTexture()->Width());
        GLShaders::Shadow& shadow = block.shadows[i];
        shadow.map = {static_cast<float>(place->layer), static_cast<float>(place->columns),
                      static_cast<float>(place->first), edge};
        const AFragment* reader = instance.Shadower() ? instance.Shadower()->Fragment() : nullptr;
        const KString name = reader && reader->Name() ? reader->Name()->Text() : KString();
        out.shadow = {cube ? -1.0f : 1.0f, light.ShadowRange().x, light.ShadowRange().y,
                      name.starts_with(L"shadowerExpVar") ? 2.0f
                      : name.starts_with(L"shadowerVar")  ? 1.0f
                                                          : 0.0f};
        out.attenuation.w = 2 / edge;
        if (cube) {
            Matrix4<double> around = back;
            for (int c = 0; c < 3; ++c)
                around.m[3][c] -= light.Position()[c];
            shadow.place = ADevMatrix(around);
        } else {
            // Straight to the texture's pixels and to the depths in them.
            Matrix4<double> toMap = back * light.ShadowTransform();
            const double scale = Length(double3(toMap.m[0][0], toMap.m[1][0], toMap.m[2][0]));
            out.attenuation.w /= static_cast<float>(std::max(scale, 1e-20));
            const Matrix4<double> away = back * light.ShadowViewTransform();
            const double near = light.ShadowRange().x, depth = std::max(light.ShadowRange().y - near, 1e-20);
            const auto [x, y, layer] = place->Corner(0);
            for (int r = 0; r < 4; ++r) {
                const double w = toMap.m[r][3], one = r == 3 ? 1 : 0;
                toMap.m[r][0] = (w + toMap.m[r][0]) * edge / 2 + w * x;
                toMap.m[r][1] = (w - toMap.m[r][1]) * edge / 2 + w * y;
                toMap.m[r][2] = (away.m[r][2] - one * near) / depth;
            }
            shadow.place = ADevMatrix(toMap);
            shadow.map = {static_cast<float>(x), static_cast<float>(y), static_cast<float>(layer), edge};
        }
    }
    if (block.shadowed == 1)
        state.lighting |= GLShaders::kOneShadowed;
    if (block.count <= GLShaders::kMostCounted)
        state.lighting |= static_cast<std::uint32_t>(block.count) * GLShaders::kCounted;
    const auto send = [&](const void* from, std::size_t size) {
        const auto offset = static_cast<const char*>(from) - reinterpret_cast<const char*>(&block);
        if (size > 0)
            glNamedBufferSubData(mLights, offset, static_cast<GLsizeiptr>(size), from);
    };
    send(&block, offsetof(GLShaders::LightBlock, lights) + lights.size() * sizeof(GLShaders::Light));
    send(block.shadows, static_cast<std::size_t>(block.shadowed) * sizeof(GLShaders::Shadow));
    return state.lighting;
}

BodySteps& GLDevice::StepsIn(const ATarget* depth) {
    // What is drawn over a picture that is there already finds its bodies as they were.
    constexpr std::size_t kMost = 8;
    auto known = std::ranges::find(mBodySteps, depth, &DepthSteps::first);
    if (known == mBodySteps.end()) {
        if (mBodySteps.size() == kMost)
            mBodySteps.pop_back();
        known = mBodySteps.insert(mBodySteps.end(), {depth, std::make_unique<BodySteps>()});
    }
    std::rotate(mBodySteps.begin(), known, known + 1);
    return *mBodySteps.front().second;
}

SeenPlanes& GLDevice::Planes(const ADrawContext& context) {
    // As many as a window has panes. A view that is drawn again in parts finds its planes as they were.
    constexpr std::size_t kMost = 8;
    const auto known = std::ranges::find_if(mPlanes, [&](const auto& planes) { return planes->IsFor(context); });
    if (known != mPlanes.end()) {
        std::rotate(mPlanes.begin(), known, known + 1);
        return *mPlanes.front();
    }
    if (mPlanes.size() == kMost)
        mPlanes.pop_back();
    return **mPlanes.insert(mPlanes.begin(), std::make_unique<SeenPlanes>(context));
}

bool GLDevice::SeenItems(SimpleMesh& mesh, const Matrix4<double>& toClip, const AVirtualDevice& device) {
    const std::uint32_t corners = mesh.PrimitiveType() == kTriangleList ? 3 : 2;
    if (!mesh.HasItems() || (corners == 2 && mesh.PrimitiveType() != kLineList) || !mesh.ModelBox())
        return false;
    // A line's width farther out than the view.
    const SBox2 view = device.Viewport();
    const double width = std::max(8.0f, Graphics::WideLines::WidthOf(&mesh));
    const double x = 1 + width / std::max(1.0, double(view.maxX) - view.minX);
    const double y = 1 + width / std::max(1.0, double(view.maxY) - view.minY);
    const ItemSides sides(toClip, -x, x, -y, y);
    const bool isWhole = !mesh.OnlyPlane();
    if (isWhole && sides.Find(mesh.ModelBox()) == ItemSides::kInside)
        return false;
    const std::vector<SimpleMesh::Item>& items = mesh.Items();
    if (isWhole && items.size() < 2)
        return false;
    mSeen.clear();
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (!mesh.Shows(items[i]) || sides.Find(items[i].box) == ItemSides::kOutside)
            continue;
        const std::uint32_t first = items[i].first * corners;
        const std::uint32_t end =
            i + 1 < items.size() ? items[i + 1].first * corners : static_cast<std::uint32_t>(mesh.ElementCount());
        // A little that nobody sees costs less than a further call.
        if (!mSeen.empty() && first - (mSeen.back().first + mSeen.back().second) <= (isWhole ? kMostUnseen : 0))
            mSeen.back().second = end - mSeen.back().first;
        else
            mSeen.emplace_back(first, end - first);
    }
    return true;
}

bool GLDevice::SeeParts(const SimpleMesh& mesh, const Matrix4<double>& world, SeenPlanes& planes, float bias) {
    bool haveSlopes = false;
    mPartPlanes.assign(1, float4());
    for (const FlatPlace& part : *mesh.PlanesOfParts()) {
        const bool isShown = mesh.OnlyPlane().value_or(mPartPlanes.size()) == mPartPlanes.size();
        const int plane = isShown ? planes.Find(part, world) : -1;
        float4& seen = mPartPlanes.emplace_back();
        if (plane < 0 || !planes.HasDepth(plane))
            continue;
        seen = planes.Depth(plane);
        seen.z -= bias;
        haveSlopes = haveSlopes || seen.w > 0;
    }
    return haveSlopes;
}

GLLineThreads::Look GLDevice::LineLook(std::uint64_t program, const SBox2& view) const {
    const State& state = *mState;
    GLLineThreads::Look look;
    look.program = program;
    const auto name = [](const ATarget* target) {
        return !target ? 0 : target->mGL->mSamples ? target->mGL->mSamples : target->mGL->mName;
    };
    look.colour = name(mColour.Get());
    look.depth = name(mDepth.Get());
    look.viewport = {view.minX, view.minY, view.maxX - view.minX, view.maxY - view.minY};
    look.isCut = state.scissor;
    std::copy(state.scissorBox, state.scissorBox + 4, look.scissor.begin());
    look.depthTest = state.depthTest;
    look.depthWrite = state.depthWrite;
    look.depthClamp = state.clamp;
    look.depthFunction = state.depthFunction;
    return look;
}

void GLDevice::Draw(ADrawContext& context, SimpleMesh& mesh) {
    auto* const wide = InterfaceOf<Graphics::WideLines>(&mesh);
    AVertexBuffer* vertices = mesh.VertexBuffer();
    AIndexBuffer* indices = wide ? wide->Neighbours() : mesh.IndexBuffer();
    AVirtualDevice* device = context.VirtualDevice();
    if (!mEffect || !mInstance || !vertices || (!mColour && !mDepth) || !TakeContext())
        return;
    Prepare();
    GLenum mode;
    switch (mesh.PrimitiveType()) {
    case kPointList:
        mode = GL_POINTS;
        break;
    case kLineList:
        mode = GL_LINES;
        break;
    case kLineStrip:
        mode = GL_LINE_STRIP;
        break;
    case kTriangleList:
        mode = GL_TRIANGLES;
        break;
    case kTriangleStrip:
        mode = GL_TRIANGLE_STRIP;
        break;
    default:
        Sys::Error(L"Invalid primitive type");
        return;
    }

    std::uint32_t group = mode == GL_LINES ? 2 : mode == GL_TRIANGLES ? 3 : 1; // of indices
    if (wide) {
        if (!indices)
            return;
        mode = GL_LINES_ADJACENCY;
        group = 4;
    }

    // Buffers.
    std::uint32_t vertexCount = vertices->VertexCount();
    const int streams = std::min(vertices->SubBufferCount(), 8);
    for (int i = 0; i < streams; ++i) {
        AVertexBuffer& stream = *vertices->SubBuffer(i);
        vertexCount = std::min(vertexCount, stream.VertexCount());
        if (!Upload(stream))
            return;
    }
    if (vertexCount == 0 || (indices && !Upload(*indices, vertexCount, group)))
        return;
    const VertexInput& input = *Input(*vertices);
    if (!(input.fields & 1))
        return;
    State& state = *mState;

    // Look.
    double4 planes[8];
    int planeCount = 0;
    for (APlaneSetBase* set : {context.ClippingPlanes(), context.ItemClippingPlanes()}) {
        double4 active[8];
        const int count = set ? set->ActivePlanes(active) : 0;
        for (int i = 0; i < count && planeCount < 8; ++i)
            planes[planeCount++] = active[i];
    }
    GLShaders::Values values;
    GLShaders::Collect(values, context, *mEffect, *mInstance, mesh, input.fields);
    std::uint32_t lighting = values.flags & GLShaders::kLit ? BindLights(context, mesh) : 0;
    if (!context.ReceivesShadow())
        lighting &= ~(GLShaders::kAnyMaps | GLShaders::kOneShadowed);
    if (lighting & GLShaders::kAnyMaps) {
        for (std::size_t kind = 0; kind < state.shadowMaps.size(); ++kind)
            BindTexture(GLShaders::kShadowMaps + static_cast<int>(kind), state.shadowMaps[kind].Texture());
    }
    if (lighting & GLShaders::kWebs)
        BindTexture(GLShaders::kLightWebs, state.lightWebs.Texture());
    const bool parallel = context.ExactProjectionMatrix().m[2][3] == 0;
    const Matrix4<double> world = context.ExactWorldMatrix(), toClip = world * context.ExactViewProjection();
    const SBox2 view = device->Viewport();

    // Place. What is flat takes its depth from its plane, a little before bodies, which stay where they are. Edges lie
    // in the planes of two faces and other lines in none: they come before both. Pictures of depths take everything as
    // it lies.
    const ADepthStencilState& depthState = device->CurrentDepthStencil();
    const bool isBand = input.fields >> 6 & 1;
    const bool faces = (mode == GL_TRIANGLES || mode == GL_TRIANGLE_STRIP) && !isBand;
    const bool hidesOthers = mDepth && depthState.DepthTest && !values.ordered;
    const bool isPlaced = hidesOthers && mEffect->LookKind() != StockEffect::Kind::DepthMap;
    SeenPlanes* const planesSeen = isPlaced ? &Planes(context) : nullptr;
    const int plane = planesSeen ? planesSeen->Find(mesh, world) : -1;
    const bool isFlat = plane >= 0 && planesSeen->HasDepth(plane), isBody = faces && plane < 0 && isPlaced;
    const float bias = static_cast<float>(context.Bias()) * kBiasStep;
    float4 pixels = isFlat ? planesSeen->Depth(plane) : float4();
    pixels.z -= bias;
    const bool areByParts = planesSeen && mesh.PlanesOfParts() && (input.fields >> kPlaneAttribute & 1);
    const bool isInPlane = areByParts ? SeeParts(mesh, world, *planesSeen, bias) : pixels.w > 0;
    Matrix4<double> placed = toClip;
    if (isFlat && !isInPlane)
        for (int row = 0; row < 4; ++row)
            placed.m[row][2] = row == 3 ? pixels.z : 0;
    else if (isPlaced && !isFlat && !isBody)
        placed.m[3][2] -= 2 * planesSeen->Lift();
    // The pieces of a wide line overlap at its corners and ends, the strokes of a text where they meet.
    const bool isOnce = (wide || isBand || (mesh.TypeWord() & Graphics::kCoversOnce)) && mDepth &&
                        device->CurrentBlend().Enable &&
                        (values.colour.w < 1 || (values.flags & GLShaders::kVertexOpacity));
    const std::uint64_t programKey =
        GLShaders::Key(*mEffect, values.flags, input.fields, planeCount, isInPlane, lighting) |
        (wide ? GLShaders::PenKey(wide->Pen()) : 0) | (areByParts ? GLShaders::kByParts : 0);
    const bool isSmooth = values.smooth && !faces;
    const bool isOpaque = !isOnce && !isSmooth && hidesOthers && !context.IsCoat() && IsOpaque(*device, parallel) &&
                          !(values.flags & GLShaders::kAnyPicture) && !planeCount;
    if (!isOpaque)
        ColourWaiting();
    const bool waits = isOpaque && isBody && !mesh.HasItems() && indices && mIsSoftware &&
                       (lighting & GLShaders::kAnyMaps) && !indices->mCleanFor && mesh.ModelBox() &&
                       PixelsAround(mesh.ModelBox(), toClip, view) > kPixelsToWait * indices->IndexCount();
    Program* const look = FindProgram(programKey);
    Program& program = waits ? *FindProgram(GLShaders::DepthKey()) : *look;
    if (!look->name || !program.name)
        return;
    if (state.program != program.name)
        glUseProgram(state.program = program.name);
    // Buffers of one page need no new binding.
    const bool isOnePage = streams == 1;
    Attached attached;
    for (int i = 0; i < streams; ++i) {
        const GLSlice& slice = *vertices->SubBuffer(i)->mSlice;
        attached.pages[i] = slice.mPage;
        attached.offsets[i] = isOnePage ? 0 : slice.mOffset;
    }
    if (indices)
        attached.indices = indices->mSlice->mPage;
    const GLint baseVertex =
        isOnePage ? static_cast<GLint>(vertices->SubBuffer(0)->mSlice->mOffset / input.strides[0]) : 0;
    Attach(input, attached);
    if (areByParts)
        glUniform4fv(GLShaders::kPartPlanes, static_cast<GLsizei>(mPartPlanes.size()), &mPartPlanes[0].x);
    else if (isInPlane)
        program.Set(GLShaders::kPlane, pixels);
    if (const bool mirrored = IsMirrored(world); state.mirrored != mirrored)
        glFrontFace((state.mirrored = mirrored) ? GL_CCW : GL_CW);
    const ADevMatrix clip(placed);
    const float4 depths(values.ordered ? context.DrawOrderZ() : 0, isFlat ? 0 : bias,
                        std::max(values.pointSize, context.PointSize()), parallel ? 1.0f : 0.0f);
    program.Set(GLShaders::kClip, clip);
    program.Set(GLShaders::kColour, values.colour);
    program.Set(GLShaders::kDepth, depths);
    if (wide || isBand) {
        const auto half = wide ? static_cast<float>(wide->Pen().LineWeight() / 2) : 0;
        program.Set(GLShaders::kWindow, {view.maxX - view.minX, view.maxY - view.minY, half,
                                         wide ? wide->Pen().Beside().value_or(-half) : 0});
        if (wide)
            program.Set(GLShaders::kWidths, std::span(wide->Pen().Widths()));
    }
    if (values.flags & GLShaders::kNeedsView)
        program.Set(GLShaders::kView, ADevMatrix(world * context.ExactViewMatrix()));
    for (int i = 0; i < planeCount; ++i) {
        // The plane in the mesh's own space, where coordinates are small.
        const auto& m = world.m;
        const double4& p = planes[i];
        float4 own;
        for (int r = 0; r < 4; ++r)
            own[r] = static_cast<float>(m[r][0] * p.x + m[r][1] * p.y + m[r][2] * p.z + m[r][3] * p.w);
        program.Set(GLShaders::kPlanes + i, own);
    }
    for (; state.planes < planeCount; ++state.planes)
        glEnable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(state.planes));
    for (; state.planes > planeCount; --state.planes)
        glDisable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(state.planes - 1));
    if (mEffect->LookKind() == StockEffect::Kind::RasterImage)
        BindTiles(values, context);
    else
        for (int i = 0; i < values.textureCount; ++i)
            BindTexture(i, values.textures[i]);
    for (int i = 0; i < GLShaders::kMaxMaterialMaps; ++i)
        if (values.maps[i])
            BindTexture(GLShaders::kMaterialMaps + i, values.maps[i]);
    if (values.textureCount > 0 && values.textures[0] && values.textures[0]->Matrix())
        program.Set(GLShaders::kPlacement, *values.textures[0]->Matrix());
    else
        program.Set(GLShaders::kPlacement, values.placement);
    for (int i = 0; i < values.extraCount; ++i)
        program.Set(GLShaders::kExtra + i, values.extra[i]);
    for (int i = 0; i <= GLShaders::kMaxMaterialMaps; ++i)
        if (const SolidPattern& pattern = values.patterns[static_cast<std::size_t>(i)]) {
            program.Set(GLShaders::kPatterns + 3 * i, pattern.Values);
            program.Set(GLShaders::kPatterns + 3 * i + 1, pattern.First);
            program.Set(GLShaders::kPatterns + 3 * i + 2, pattern.Second);
        }

    // Cut open or seen through: its inner sides show.
    const bool isOpened = device->CurrentBlend().Enable || planeCount ||
                          (faces && !parallel && mesh.ModelBox() && !IsBeforeEye(mesh.ModelBox(), toClip));
    float offset = 0;
    if (isBody)
        offset =
            (context.IsEdged() ? kEdgeOffset + BodySteps::kMost * kBodyStep : 0) -
            kBodyStep * static_cast<float>(mesh.ModelBox() ? StepsIn(mDepth.Get()).Find(mesh, world, isOpened) : 0);
    const bool hidesInside = faces && plane < 0 && hidesOthers && mColour && mColour->mFace < 0 && !isOpened &&
                             mesh.ClosedSkin() != SimpleMesh::Skin::Open &&
                             !(values.flags & (GLShaders::kTexelAlpha | GLShaders::kOpacityMap));
    DrawOnce(isOnce);
    ApplyStates(*device, offset, parallel, hidesInside ? InnerSide(mesh.ClosedSkin(), context, parallel) : +kCullNone);
    if (state.smooth != isSmooth)
        Switch(GL_LINE_SMOOTH, state.smooth = isSmooth);
    if (isSmooth && !state.blend) { // their edges need it
        constexpr GLenum factors[4] = {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA};
        Switch(GL_BLEND, state.blend = true);
        std::copy(factors, factors + 4, state.blendFactors);
        glBlendFuncSeparate(factors[0], factors[1], factors[2], factors[3]);
    }

    // Plain thin lines may be drawn by other threads.
    const auto isPicture = [](const ATarget* target) { return !target || target->mFace < 0; };
    const int lineKind = mode == GL_LINES && streams == 1 && !(values.flags & ~GLShaders::kVertexColour)
                             ? GLLineThreads::KindOf(*vertices->SubBuffer(0)->VertexFormat())
                             : -1;
    const bool areColoured = lineKind > 0 && (lineKind & GLLineThreads::kColoured);
    const bool isPlainLine = lineKind >= 0 && areColoured == (values.flags == GLShaders::kVertexColour) && indices &&
                             !indices->mCleanFor && !values.extraCount && !planeCount && !state.blend &&
                             !state.smooth && state.colour && !mCounts && isPicture(mColour.Get()) &&
                             isPicture(mDepth.Get());
    const auto partPlanes =
        isPlainLine && areByParts ? std::make_shared<const std::vector<float4>>(mPartPlanes) : nullptr;
    if (waits) {
        glColorMask(false, false, false, state.colour = false);
        state.waiting.push_back({look,
                                 clip,
                                 ADevMatrix(world * context.ExactViewMatrix()),
                                 values.colour,
                                 depths,
                                 {},
                                 state.mirrored,
                                 state.cull,
                                 offset,
                                 &input,
                                 attached,
                                 {indices->mSlice},
                                 mode,
                                 GL_UNSIGNED_INT,
                                 baseVertex,
                                 {}});
        WaitingBody& body = state.waiting.back();
        std::copy(values.extra, values.extra + 4, body.extra);
        for (int i = 0; i < streams; ++i)
            body.held.push_back(vertices->SubBuffer(i)->mSlice);
    }
    const auto drawPart = [&](std::uint32_t first, std::uint32_t count) {
        if (!indices)
            return glDrawArrays(mode, baseVertex + static_cast<GLint>(first), static_cast<GLsizei>(count));
        const GLenum type = indices->mShort ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
        if (wide) // twice as many indices as the list of the same lines
            first *= 2, count *= 2;
        const std::size_t start = indices->mSlice->mOffset + std::size_t(first) * (indices->mShort ? 2 : 4);
        if (isPlainLine) {
            GLLineThreads::Lines lines{LineLook(programKey, view), clip, values.colour, depths, pixels, partPlanes};
            lines.vertices = attached.pages[0];
            lines.kind = lineKind;
            lines.indices = attached.indices;
            lines.indexType = type;
            lines.firstIndex = start;
            lines.count = static_cast<GLsizei>(count & ~1u);
            lines.baseVertex = baseVertex;
            if (mLineThreads.Take(lines))
                return;
        }
        if (waits) {
            state.waiting.back().indexType = type;
            state.waiting.back().parts.emplace_back(start, static_cast<GLsizei>(count));
        }
        glDrawElementsBaseVertex(mode, static_cast<GLsizei>(count), type, reinterpret_cast<const void*>(start),
                                 baseVertex);
    };
    if (!isPlainLine)
        mLineThreads.Finish();
    const auto draw = [&] {
        if (const bool restart = indices && indices->mCleanFor != 0; state.restart != restart)
            Switch(GL_PRIMITIVE_RESTART_FIXED_INDEX, state.restart = restart);
        const std::uint32_t end = !indices ? vertexCount : wide ? indices->IndexCount() / 2 : indices->IndexCount();
        if (isOnce && mesh.Items().size() > 1) {
            // Where two things cross both are seen.
            const std::vector<SimpleMesh::Item>& items = mesh.Items();
            for (std::size_t i = 0; i < items.size(); ++i) {
                const std::uint32_t first = items[i].first * 2;
                if (!mesh.Shows(items[i]))
                    continue;
                DrawOnce(wide || isBand || items[i].coversOnce);
                drawPart(first, (i + 1 < items.size() ? items[i + 1].first * 2 : end) - first);
            }
        } else if (!SeenItems(mesh, toClip, *device)) {
            drawPart(0, end);
        } else {
            for (const auto& [first, count] : mSeen)
                drawPart(first, count);
        }
    };
    // What is flat has no far side.
    if (mFarSidesFirst && faces && plane < 0 && state.cull != kCullFront && state.cull != kCullBack) {
        Switch(GL_CULL_FACE, true);
        for (const GLenum hidden : {GL_FRONT, GL_BACK}) {
            glCullFace(hidden);
            draw();
        }
        Switch(GL_CULL_FACE, false);
    } else {
        draw();
    }
    Touched();
}

} // namespace VYR::Devices
