/*
 * Sets the context up for drawing, binds textures and brings out draws that were put off. State
 * mirrors what GL is set to: a setting is compared with it first, and GL is called where they
 * differ, so whoever changes GL directly must restore it or update the mirror. Opaque bodies wait
 * in a list with their own values until ColourWaiting draws them; half-hidden ones wait as
 * functions for DrawHalfHidden, which may read the depths from a texture once ReadDepth has
 * detached them. Complete has to come before anything that would alter what the waiting bodies
 * use.
 */
#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffect.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/SeenPlanes.h"
#include "render/opengl/GLFormats.h"

#include <algorithm>
#include <utility>

namespace VYR::Devices {

namespace {

GLenum CompareFunction(int compare) {
    // Both sides list the comparisons in the same order, so the distance from kNever carries over:
    // one step on is GL_LESS. Values outside the range count as less or equal.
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
    // The pointer stays valid when the table grows, as the programs are allocated one by one. What
    // Link returns is kept, whatever it is, and a key that is present isn't linked again.
    auto& program = mPrograms[key];
    if (program)
        return program.get();
    program = std::make_unique<Program>();
    program->name = GLShaders::Link(key);
    return program.get();
}

void GLDevice::PlaceSides(bool mirrored, int cull, const float2& offset) {
    State& state = *mState;
    if (state.mirrored != mirrored)
        glFrontFace((state.mirrored = mirrored) ? GL_CCW : GL_CW);
    if (state.cull != cull) {
        // Culling is switched only on the way between none and some. For kCullNone the face set
        // below has no effect, and the next change sets it anew, since state.cull then differs.
        if ((cull == kCullFront || cull == kCullBack) != (state.cull == kCullFront || state.cull == kCullBack))
            Switch(GL_CULL_FACE, cull == kCullFront || cull == kCullBack);
        glCullFace(cull == kCullFront ? GL_FRONT : GL_BACK);
        state.cull = cull;
    }
    if (state.offset.x != offset.x || state.offset.y != offset.y) {
        if ((state.offset.x != 0) != (offset.x != 0))
            Switch(GL_POLYGON_OFFSET_FILL, offset.x != 0);
        state.offset = offset;
        // x multiplies the slope and y caps the result; there is no constant part. With x = 2 and
        // y = 0.001, a face of slope 0.01 moves by 0.001 instead of 0.02.
        glPolygonOffsetClamp(offset.x, 0, offset.y);
    }
}

void GLDevice::Attach(const VertexInput& input, const Attached& wanted) {
    if (mState->input != input.name)
        glBindVertexArray(mState->input = input.name);
    // GL keeps the buffers with the vertex array, so what is attached is remembered for each input
    // and not once for the context.
    Attached& attached = mState->attached[input.name];
    for (int i = 0; i < input.streams; ++i) {
        if (attached.pages[i] == wanted.pages[i] && attached.offsets[i] == wanted.offsets[i])
            continue;
        attached.pages[i] = wanted.pages[i];
        attached.offsets[i] = wanted.offsets[i];
        glVertexArrayVertexBuffer(input.name, static_cast<GLuint>(i), wanted.pages[i], wanted.offsets[i],
                                  static_cast<GLsizei>(input.strides[i]));
    }
    // Only the page counts here: the place within it is given with the draw call. Without indices
    // the old page stays attached.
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
    // ColourWaiting sets the sides, offsets and programs of its bodies, but neither the clamp nor
    // the scissor. A body that needs others can't join those that wait. Edges are cut to whole
    // pixels as in ApplyStates, so 10.7 matches a stored 10.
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
    // Lines in progress are finished before the state they rely on changes.
    mLineThreads.Finish();
    SetMarks({});
    if (!state.colour)
        glColorMask(true, true, true, state.colour = true);
    // No waiting body may contain cut indices: with the restart off, GL would take 0xFFFFFFFF for
    // a vertex.
    if (state.restart)
        Switch(GL_PRIMITIVE_RESTART_FIXED_INDEX, state.restart = false);
    for (const WaitingBody& body : state.waiting) {
        if (state.program != body.program->name)
            glUseProgram(state.program = body.program->name);
        // The values were stored with the body, because the effect and the view may have changed
        // since it was put off.
        body.program->Set(GLShaders::kClip, body.clip);
        body.program->Set(GLShaders::kView, body.view);
        body.program->Set(GLShaders::kColour, body.colour);
        body.program->Set(GLShaders::kDepth, body.depths);
        body.program->Set(GLShaders::kSide, body.side);
        for (int i = 0; i < 4; ++i)
            body.program->Set(GLShaders::kExtra + i, body.extra[i]);
        Attach(*body.input, body.attached);
        PlaceSides(body.mirrored, body.cull, body.offset);
        // The start is a byte offset into the index page, in the form of a pointer as GL expects
        // it.
        for (const auto& [start, count] : body.parts)
            glDrawElementsBaseVertex(body.mode, count, body.indexType, reinterpret_cast<const void*>(start),
                                     body.baseVertex);
    }
    state.waiting.clear();
}

void GLDevice::DrawHalfHidden() {
    // The list is taken out before it is walked, so that a draw that puts off another doesn't
    // change it underway.
    for (const auto& draw : std::exchange(mState->halfHidden, {}))
        draw();
    if (std::exchange(mReadsDepth, false)) {
        // The depths must no longer be bound for reading when they become a target again. The cast
        // selects the overload for names; a plain 0 could as well be a null instance.
        BindTexture(GLShaders::kMaterialMaps, GLuint(0));
        // ReadDepth detached the depth buffer, so the targets have to be prepared again before the
        // next draw.
        mPrepared = false;
        Touched();
    }
}

void GLDevice::ReadDepth() {
    // Later calls do nothing until DrawHalfHidden resets the flag. Needs a depth target that has
    // its GL texture.
    if (std::exchange(mReadsDepth, true))
        return;
    State& state = *mState;
    // Must come while the depth buffer is still attached, since the waiting bodies are tested
    // against it.
    Complete();
    Resolve(*mDepth);
    // Reading a picture that is attached as a target gives undefined results, so it is detached
    // before it is bound.
    Attach(mDrawFramebuffer, GL_DEPTH_STENCIL_ATTACHMENT, nullptr);
    BindTexture(GLShaders::kMaterialMaps, mDepth->mGL->mName);
    SetMarks({});
    // The pairs hold references, so the mirror changes along with GL and ApplyStates knows what to
    // turn on again.
    for (auto& [what, isOn] : {std::pair<GLenum, bool&>(GL_DEPTH_TEST, state.depthTest),
                               {GL_BLEND, state.blend},
                               {GL_LINE_SMOOTH, state.smooth}})
        if (isOn)
            Switch(what, isOn = false);
    if (!state.colour)
        glColorMask(true, true, true, state.colour = true);
    if (state.wire)
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL), state.wire = false;
    PlaceSides(state.mirrored, kCullNone, state.offset);
}

void GLDevice::Complete() {
    ColourWaiting();
    // ColourWaiting returns early when no body waits and then leaves the lines unfinished.
    // Half-hidden draws are not touched here.
    mLineThreads.Finish();
}

void GLDevice::ApplyStates(AVirtualDevice& device, bool mirrored, const float2& offset, bool parallel, int unseen) {
    State& state = *mState;
    const ADepthStencilState& depth = device.CurrentDepthStencil();
    if (state.depthTest != depth.DepthTest)
        Switch(GL_DEPTH_TEST, state.depthTest = depth.DepthTest);
    if (state.depthWrite != depth.DepthWrite)
        glDepthMask(state.depthWrite = depth.DepthWrite);
    if (const GLenum function = CompareFunction(depth.Compare); state.depthFunction != function)
        glDepthFunc(state.depthFunction = function);

    const RasterizerDesc& raster = device.CurrentRasterizer().Desc;
    // The hint about unseen sides is used only where the device culls nothing itself. Wire frames
    // ignore it, as their lines show from both sides.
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
        // The mirror holds edges, GL wants a corner and a size. A negative size would be an error,
        // so edges 10, 20, 5, 40 give a width of 0 and nothing is drawn.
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
    // Factors have no effect while blending is off, so they are left until it is on.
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

int GLDevice::NextOnce(bool keepsLines) {
    // Every use has a number of its own, so that the buffer is cleared but rarely.
    if (mLastOnce < 0 || mLastOnce == GLMarks::kLine - 1) {
        mLineThreads.Finish();
        // The scissor would confine the clear to its box. It is turned on again below, so the
        // mirror stays true.
        if (mState->scissor)
            glDisable(GL_SCISSOR_TEST);
        const GLint nothing = 0;
        // The clear obeys the mask: the bits below kLine become 0 and the marks of lines survive.
        // The full mask has to be back afterwards.
        if (keepsLines)
            glStencilMask(GLMarks::kLine - 1);
        glClearNamedFramebufferiv(mDrawFramebuffer, GL_STENCIL, 0, &nothing);
        if (keepsLines)
            glStencilMask(~0u);
        if (mState->scissor)
            glEnable(GL_SCISSOR_TEST);
        mLastOnce = 0;
    }
    return ++mLastOnce;
}

// The new marks are given the old ones, so that they can tell what has to change.
void GLDevice::SetMarks(const GLMarks& marks) { marks.Apply(std::exchange(mState->marks, marks)); }

void GLDevice::BindTexture(int unit, TextureInstance* instance) {
    ASimpleTexture* texture = instance ? instance->TheTexture() : nullptr;
    if (texture && texture->mShown)
        texture = texture->mShown;
    // Stays bound if there is no texture, if it is a target, or if its upload fails.
    GLuint name = mEmptyTexture;
    // A bound target can't be read at the same time.
    if (texture && texture != mColour.Get() && texture != mDepth.Get()) {
        if (GLTexture* gl = Upload(*texture)) {
            // A multisampled picture can't be sampled through mName until it has been resolved.
            Resolve(*texture);
            name = gl->mName;
            instance->mResource = gl;
        }
    }
    if (mState->textures[unit] != name)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = name);

    const ASamplerState* sampler = instance ? instance->Sampler() : nullptr;
    // Clamped to the modes in the table below, whose entry 0 is no mode. Without a sampler the
    // texture repeats and is filtered.
    const int u = sampler ? std::clamp(sampler->AddressU, 1, 4) : kWrap;
    const int v = sampler ? std::clamp(sampler->AddressV, 1, 4) : kWrap;
    const bool linear = !sampler || sampler->Linear;
    // Made at first use and then shared by textures sampled alike: 4 by 4 modes, with or without
    // filtering, make 32 at most.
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
    // With sampler 0 the parameters of the texture itself apply.
    if (mState->samplers[unit] != 0)
        glBindSampler(static_cast<GLuint>(unit), mState->samplers[unit] = 0);
}

void GLDevice::BindTiles(GLShaders::Values& values, ADrawContext& context) {
    static const UString* const captured = Intern(L"BackgroundAttachment");
    GLImageTiles& tiles = mState->imageTiles;
    const std::vector<float>& places = *values.tilePlaces;
    // Places are pairs of column and row; a tile without a pair is left out, and so is a pair
    // without a tile.
    const int count = values.tiles ? std::min(values.tiles->Size(), static_cast<int>(places.size() / 2)) : 0;
    float2 first{1e9f, 1e9f};
    float last = -1;
    for (int i = 0; i < count; ++i) {
        first = {std::min(first.x, places[2 * i]), std::min(first.y, places[2 * i + 1])};
        last = std::max(last, places[2 * i]);
    }
    // Tiles at (3,5), (4,5) and (3,6) give two columns from (3,5) on, and the places 0, 1 and 2
    // below.
    const float columns = last - first.x + 1;
    float4* const told = values.extra + GLShaders::kFirstTile;
    std::fill_n(told, GLShaders::kMostExtra - GLShaders::kFirstTile, float4());
    told[0] = {first.x, first.y, 1, columns};
    tiles.MakeRoom(count);
    for (int i = 0; i < count; ++i) {
        const int place = static_cast<int>(places[2 * i] - first.x + columns * (places[2 * i + 1] - first.y));
        if (place >= GLShaders::kMostTiles)
            continue;
        ASimpleTexture* tile = (*values.tiles)[i]->TheTexture();
        const int layer = tiles.LayerOf(*this, tile);
        constexpr int kUnread = 255; // 0: no tile
        // Three codes of 8 bits fit a float, which is exact up to 24 bits, and twelve fit a
        // float4. Layer 4 at place 17 adds 5 << 16, or 327680, to told[2].y. Codes are added up,
        // so no place may occur twice, and layers must stay below 254 to differ from kUnread.
        told[1 + place / 12][place / 3 % 4] += static_cast<float>((layer < 0 ? kUnread : layer + 1) << 8 * (place % 3));
        if (!tile)
            continue;
        // With its borders; a texture of half the size covers the same.
        const float size = values.extra[1].z, start = size * places[2 * i];
        const float whole = std::floor(values.extra[1].x * values.extra[0].w + 0.5f);
        // One pixel more for each side that has a neighbour. With tiles of 256 in a picture 600
        // wide, column 0 needs 257, column 1 needs 258 and column 2 needs 89. A narrower texture
        // counts as half size.
        const float width = std::min(size, whole - start) + (start > 0) + (start + size < whole);
        told[0].z = static_cast<float>(tile->Width()) < width ? 0.5f : 1;
        // The sign tells grey, the amount the scale. One value serves the whole set, and the last
        // tile with a texture decides it.
        if (FindFormat(tile->Format()).grey)
            told[0].z = -told[0].z;
    }
    // The name is asked for after the layers are filled, as renewing an array changes it.
    BindTexture(0, tiles.Texture());
    const bool isFaded = values.extra[0].z > 0;
    if (auto* behind = isFaded ? dynamic_cast<ASimpleTexture*>(context.RefCountedAttachment(captured)) : nullptr) {
        // The instance is needed for the call alone; the GL binding outlasts it.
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
    // Makes what the program wrote visible to later texture fetches; without it they might read
    // old contents. Other ways of reading are not covered.
    glMemoryBarrier(GL_TEXTURE_FETCH_BARRIER_BIT);
    BindTexture(0, GLuint(0));
}

BodySteps* GLDevice::Bodies() {
    // Made at first use and owned by the depth target, so each depth buffer has its own.
    if (mDepth && !mDepth->mBodies)
        mDepth->mBodies = std::make_unique<BodySteps>();
    return mDepth ? mDepth->mBodies.get() : nullptr;
}

SeenPlanes& GLDevice::Planes(const ADrawContext& context) {
    std::unique_ptr<SeenPlanes>& planes = mDepth ? mDepth->mPlanes : mPlanes;
    // Replaces the planes when the context shows another view, which ends references returned
    // earlier for the same target.
    if (!planes || !planes->IsFor(context))
        planes = std::make_unique<SeenPlanes>(context);
    return *planes;
}

} // namespace VYR::Devices
