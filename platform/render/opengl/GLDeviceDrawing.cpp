#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/TextureInstance.h"
#include "render/effects/Lights.h"
#include "render/effects/StockEffect.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/AFragment.h"
#include "render/meshes/SeenPlanes.h"
#include "render/opengl/GLFormats.h"

#include <algorithm>
#include <bitset>

namespace VYR::Devices {

namespace {

bool IsDistant(LightInstance& light) {
    const int kind = light.LightProperties().Kind();
    return kind == kDistantLight || (kind == kPhotometricLight && !light.LightingMode());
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

GLDevice::Program* GLDevice::FindProgram(const GLShaders::Key& key) {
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

void GLDevice::ApplyStates(AVirtualDevice& device, bool mirrored, float offset, bool parallel, int unseen) {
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
    PlaceSides(mirrored, cull, offset);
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

} // namespace VYR::Devices
