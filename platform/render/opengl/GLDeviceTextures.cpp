/*
 * Matches OpenGL's textures to the engine's and puts work off until it is needed. Whole clears
 * wait in mCleared, copied targets share one GLTexture, and new attachments wait for Prepare.
 * Upload is the way in: it carries out a waiting clear, then makes or refreshes the GLTexture.
 * Before a target is written to it goes through Own, as others may hold its texture. Clear, Copy
 * and CopyPart reset mPrepared when the textures behind the attachments may change. Where there
 * are samples, drawing goes to mSamples, and mName is a copy that Resolve renews while mResolved
 * is false.
 */
#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/meshes/SeenPlanes.h"
#include "render/opengl/GLFormats.h"

#include <algorithm>

namespace VYR::Devices {

// Null when OpenGL reports an error. The storage has a fixed size and format from here on, and its
// contents are undefined until something is written.
std::shared_ptr<GLTexture> GLDevice::MakeTexture(const ASimpleTexture& texture) {
    const GLFormat format = FindFormat(texture.mFormat);
    const bool cube = texture.mKind == kTextureCube;
    // Older errors are taken out first, so that the check below answers for this texture alone.
    while (glGetError() != GL_NO_ERROR) {
    }
    GLuint name = 0, samples = 0;
    glCreateTextures(cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, 1, &name);
    // Pictures on faces are also seen from afar.
    const bool isPicture = texture.mSamples == 0 && !cube;
    // The full chain down to one pixel: 256 x 100 gives bit_width(256) = 9 levels, from 256 to 1.
    // Targets and cubes get one.
    const int levels = isPicture ? std::bit_width(static_cast<unsigned>(std::max(texture.mWidth, texture.mHeight))) : 1;
    glTextureStorage2D(name, levels, format.storage, texture.mWidth, texture.mHeight);
    glTextureParameteri(name, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    // One stored channel is read as red, green and blue alike, with an alpha of 1.
    if (format.grey) {
        const GLint swizzle[4] = {GL_RED, GL_RED, GL_RED, GL_ONE};
        glTextureParameteriv(name, GL_TEXTURE_SWIZZLE_RGBA, swizzle);
    }
    // A target of one sample needs no second texture: it is drawn straight into mName. GL_TRUE
    // fixes the places of the samples, which has to be the same for textures attached together.
    if (texture.mSamples > 1 && !cube) {
        glCreateTextures(GL_TEXTURE_2D_MULTISAMPLE, 1, &samples);
        glTextureStorage2DMultisample(samples, texture.mSamples, format.storage, texture.mWidth, texture.mHeight,
                                      GL_TRUE);
    }
    const GLenum error = glGetError();
    auto made = std::make_shared<GLTexture>(mLink, name, samples);
    if (error == GL_NO_ERROR)
        return made;
    Sys::Error(L"No memory for a texture");
    return nullptr;
}

// Null if there is no format, size, context or memory. It is cheap to call again: with the same
// link and version it returns at once.
GLTexture* GLDevice::Upload(ASimpleTexture& texture) {
    // Settle comes back here through Own, but has emptied mCleared by then, so this doesn't go
    // round in circles.
    if (texture.mCleared)
        Settle(texture);
    const std::uint32_t version = texture.mVersion;
    if (texture.mGL && texture.mGL->mLink == mLink && texture.mUploaded == version)
        return texture.mGL.get();
    const GLFormat format = FindFormat(texture.mFormat);
    if (!format.storage || texture.mWidth < 1 || texture.mHeight < 1 || !TakeContext())
        return nullptr;
    Complete();
    // A texture of another link is replaced, not reused. Its pixels follow below if mPixels has
    // them; a target starts without a picture.
    if (!texture.mGL || texture.mGL->mLink != mLink)
        texture.mGL = MakeTexture(texture);
    if (!texture.mGL)
        return nullptr;
    // Pixels go only to textures without samples, while CanShare asks for samples. So this doesn't
    // write into a texture that Copy has shared.
    if (!texture.mPixels.empty() && texture.mSamples == 0) {
        glTextureSubImage2D(texture.mGL->mName, 0, 0, 0, texture.mWidth, texture.mHeight, format.channels, format.type,
                            texture.mPixels.data());
        glGenerateTextureMipmap(texture.mGL->mName);
    }
    texture.mUploaded = version;
    return texture.mGL.get();
}

// Order matters: what has samples is taken to be an ATarget, and the cast is reached only then.
// Faces of a cube are left out, because their texture holds the other faces too.
bool GLDevice::CanShare(const ASimpleTexture& target) {
    return target.mKind == kTexture2D && target.mSamples > 0 && static_cast<const ATarget&>(target).mFace < 0;
}

// Copy on write. After Copy two targets hold one texture, use_count() is 2, and the first to be
// written to moves to another. Without keepsPicture the new contents are undefined, and the caller
// has to fill them and set mResolved.
bool GLDevice::Own(ASimpleTexture& target, bool keepsPicture) {
    const GLTexture* shared = Upload(target);
    if (!shared || !CanShare(target) || target.mGL.use_count() == 1)
        return shared != nullptr;
    std::shared_ptr<GLTexture> own;
    const auto spare = std::ranges::find_if(mSpares, [&](const Spare& s) {
        return s.width == target.mWidth && s.height == target.mHeight && s.samples == target.mSamples &&
               s.format == target.mFormat;
    });
    // A spare of the same size, samples and format saves making a texture. It still holds an old
    // picture.
    if (spare != mSpares.end()) {
        own = std::move(spare->texture);
        mSpares.erase(spare);
    } else {
        own = MakeTexture(target);
    }
    if (!own)
        return false;
    // The samples themselves are copied where there are any. The plain copy in mName isn't, so it
    // counts as out of date.
    if (keepsPicture) {
        const bool samples = shared->mSamples != 0;
        const GLenum kind = samples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
        glCopyImageSubData(samples ? shared->mSamples : shared->mName, kind, 0, 0, 0, 0,
                           samples ? own->mSamples : own->mName, kind, 0, 0, 0, 0, target.mWidth, target.mHeight, 1);
        own->mResolved = !samples;
    }
    target.mGL = std::move(own);
    return true;
}

// Carries out a clear that was put off. mCleared must be set: it is read without a check.
void GLDevice::Settle(ASimpleTexture& target) {
    const ASimpleTexture::Cleared to = *std::exchange(target.mCleared, std::nullopt);
    if (!Enter() || !Own(target, false))
        return;
    const bool depth = IsDepth(target.mFormat);
    // The other attachment is emptied, since one left from earlier use might not fit this target.
    Attach(mCopyFramebuffer, GL_COLOR_ATTACHMENT0, depth ? nullptr : static_cast<ATarget*>(&target));
    Attach(mCopyFramebuffer, GL_DEPTH_STENCIL_ATTACHMENT, depth ? static_cast<ATarget*>(&target) : nullptr);
    ClearAttached(mCopyFramebuffer, depth ? kClearDepth | kClearStencil : kClearColor, to, nullptr);
    target.mGL->mResolved = target.mGL->mSamples == 0;
}

void GLDevice::RenewArray(GLuint& array, GLenum storage, int size, int layers) {
    // The new name is made while the old one still exists, so the two can't be equal. An array of
    // 0 is fine, as OpenGL ignores deleting 0. The old layers are lost.
    const GLuint old = array;
    glCreateTextures(GL_TEXTURE_2D_ARRAY, 1, &array);
    glDeleteTextures(1, &old);
    glTextureStorage3D(array, 1, storage, size, size, layers);
    ReadsSmoothly(array, storage);
}

void GLDevice::ReadsSmoothly(GLuint array, GLenum storage) {
    // Textures of whole numbers can't be filtered: with GL_LINEAR they would count as incomplete.
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTextureParameteri(array, filter, storage == GL_RG32UI || storage == GL_R16UI ? GL_NEAREST : GL_LINEAR);
    for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTextureParameteri(array, side, GL_CLAMP_TO_EDGE);
}

// Fills a layer from its corner, so the texture must fit into the array. The context must be
// current already. False: there was nothing to send.
bool GLDevice::UploadTo(GLuint array, int layer, const ASimpleTexture& texture) {
    const GLFormat format = FindFormat(texture.mFormat);
    if (!format.storage || texture.mPixels.empty())
        return false;
    glTextureSubImage3D(array, 0, 0, 0, layer, texture.mWidth, texture.mHeight, 1, format.channels, format.type,
                        texture.mPixels.data());
    return true;
}

// A null target, or one that can't be uploaded, leaves the attachment empty. Upload would also
// carry out a waiting clear, which is why Prepare takes that out beforehand.
void GLDevice::Attach(GLuint framebuffer, GLenum attachment, ATarget* target) {
    const GLTexture* texture = target ? Upload(*target) : nullptr;
    if (!texture)
        glNamedFramebufferTexture(framebuffer, attachment, 0, 0);
    else if (target->mFace >= 0)
        glNamedFramebufferTextureLayer(framebuffer, attachment, texture->mName, 0, target->mFace);
    else
        glNamedFramebufferTexture(framebuffer, attachment, texture->mSamples ? texture->mSamples : texture->mName, 0);
}

// Notes the targets only; Prepare attaches them. The same pair again changes nothing, so its
// attachments and marks stay good.
void GLDevice::Bind(ATarget* colour, ATarget* depth) {
    if (!Enter())
        return;
    Collect();
    if (colour == mColour.Get() && depth == mDepth.Get())
        return;
    mColour = colour;
    mDepth = depth;
    mPrepared = false;
    mLastOnce = -1;
}

void GLDevice::Prepare() {
    if (mPrepared)
        return;
    // Lines given to other threads name the textures attached until now, so they must be done
    // before those change.
    mLineThreads.Finish();
    mPrepared = true;
    std::optional<ASimpleTexture::Cleared> cleared[2];
    const auto attach = [&](ATarget* target, GLenum attachment, std::optional<ASimpleTexture::Cleared>& to) {
        // A waiting clear makes the old picture worthless, so Own copies it only where none waits.
        // The clears follow when both targets are attached.
        if (target)
            to = std::exchange(target->mCleared, std::nullopt);
        // Without pixels of its own it would be drawn into its copies.
        Attach(mDrawFramebuffer, attachment, target && Own(*target, !to) ? target : nullptr);
    };
    attach(mColour.Get(), GL_COLOR_ATTACHMENT0, cleared[0]);
    attach(mDepth.Get(), GL_DEPTH_STENCIL_ATTACHMENT, cleared[1]);
    glNamedFramebufferDrawBuffer(mDrawFramebuffer, mColour ? GL_COLOR_ATTACHMENT0 : GL_NONE);
    if ((mColour || mDepth) &&
        glCheckNamedFramebufferStatus(mDrawFramebuffer, GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        Sys::Error(L"These targets can't be drawn to together");
    if (cleared[0])
        ClearAttached(mDrawFramebuffer, kClearColor, *cleared[0], nullptr);
    if (cleared[1])
        ClearAttached(mDrawFramebuffer, kClearDepth | kClearStencil, *cleared[1], nullptr);
}

// To be called after drawing or clearing: where there are samples, the copy in mName is now out of
// date.
void GLDevice::Touched() {
    if (mColour && mColour->mGL)
        mColour->mGL->mResolved = mColour->mGL->mSamples == 0;
    if (mDepth && mDepth->mGL)
        mDepth->mGL->mResolved = mDepth->mGL->mSamples == 0;
}

void GLDevice::Resolve(ASimpleTexture& texture) {
    GLTexture* gl = texture.mGL.get();
    if (!gl || gl->mResolved || !gl->mSamples)
        return;
    const bool depth = IsDepth(texture.mFormat);
    const GLenum attachment = depth ? GL_DEPTH_STENCIL_ATTACHMENT : GL_COLOR_ATTACHMENT0;
    const GLenum other = depth ? GL_COLOR_ATTACHMENT0 : GL_DEPTH_STENCIL_ATTACHMENT;
    for (GLuint framebuffer : {mReadFramebuffer, mCopyFramebuffer})
        glNamedFramebufferTexture(framebuffer, other, 0, 0);
    glNamedFramebufferTexture(mReadFramebuffer, attachment, gl->mSamples, 0);
    glNamedFramebufferTexture(mCopyFramebuffer, attachment, gl->mName, 0);
    // A blit is cut by the scissor test. It is off just for this call, so mState needn't change.
    if (mState->scissor)
        glDisable(GL_SCISSOR_TEST);
    glBlitNamedFramebuffer(mReadFramebuffer, mCopyFramebuffer, 0, 0, texture.mWidth, texture.mHeight, 0, 0,
                           texture.mWidth, texture.mHeight,
                           depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_COLOR_BUFFER_BIT, GL_NEAREST);
    if (mState->scissor)
        glEnable(GL_SCISSOR_TEST);
    gl->mResolved = true;
}

// The rectangle holds edges, not sizes: {10, 20, 110, 70} becomes glScissor(10, 20, 100, 50). Null
// clears everything. Masks and scissor also apply to clears, so they are set first; they stay so
// afterwards, and mState records it.
void GLDevice::ClearAttached(GLuint framebuffer, std::uint32_t flags, const ASimpleTexture::Cleared& to,
                             const int* rectangle) {
    State& state = *mState;
    const bool scissor = rectangle != nullptr;
    if (scissor) {
        glScissor(rectangle[0], rectangle[1], rectangle[2] - rectangle[0], rectangle[3] - rectangle[1]);
        std::copy(rectangle, rectangle + 4, state.scissorBox);
    }
    if (state.scissor != scissor)
        Switch(GL_SCISSOR_TEST, state.scissor = scissor);
    if (flags & kClearColor) {
        if (!state.colour)
            glColorMask(state.colour = true, GL_TRUE, GL_TRUE, GL_TRUE);
        const float value[4] = {to.colour.x, to.colour.y, to.colour.z, to.colour.w};
        glClearNamedFramebufferfv(framebuffer, GL_COLOR, 0, value);
    }
    if (flags & (kClearDepth | kClearStencil)) {
        if (!state.depthWrite)
            glDepthMask(state.depthWrite = true);
        if ((flags & kClearDepth) && (flags & kClearStencil))
            glClearNamedFramebufferfi(framebuffer, GL_DEPTH_STENCIL, 0, to.depth, to.stencil);
        else if (flags & kClearDepth)
            glClearNamedFramebufferfv(framebuffer, GL_DEPTH, 0, &to.depth);
        else
            glClearNamedFramebufferiv(framebuffer, GL_STENCIL, 0, &to.stencil);
    }
}

void GLDevice::Clear(std::uint32_t flags, const float4& colour, float depth, int stencil, const int* rectangle) {
    if (!Enter())
        return;
    // What is remembered about bodies and areas belongs to the depths that go now.
    if (flags & kClearDepth) {
        if (BodySteps* bodies = Bodies())
            bodies->Clear();
        if (mDepth && mDepth->mPlanes)
            mDepth->mPlanes->ForgetAreas();
    }
    if (flags & (kClearDepth | kClearStencil))
        mLastOnce = -1;
    const ASimpleTexture::Cleared to{colour, depth, stencil};
    const auto clear = [&](ATarget* target, std::uint32_t all) {
        if (!target || !(flags & all))
            return;
        // Only a clear that leaves nothing of the target can wait. Depth without stencil is done
        // at once, because the stencil must survive; Prepare first carries out what waited.
        if (!rectangle && (flags & all) == all && CanShare(*target)) {
            target->mCleared = to;
            mPrepared = false;
            return;
        }
        Prepare();
        ClearAttached(mDrawFramebuffer, flags & all, to, rectangle);
        Touched();
    };
    clear(mColour.Get(), kClearColor);
    clear(mDepth.Get(), kClearDepth | kClearStencil);
}

// Both are taken to have the same size and format. Targets with equal samples just share the
// source's texture, and pixels are copied when one of them is next written to.
bool GLDevice::Copy(ATarget& source, ATarget& destination) {
    if (!Enter() || !Upload(source))
        return false;
    if (&destination == mDepth.Get())
        mLastOnce = -1;
    destination.mCleared.reset();
    // Either one may be attached now, and must get a texture of its own before the next drawing.
    mPrepared = false;
    if (CanShare(source) && CanShare(destination) && source.mSamples == destination.mSamples) {
        constexpr std::size_t kMostSpares = 4;
        // An empty pointer has a count of 0, so mLink is read only where there is a texture. The
        // oldest of four spares makes room.
        if (destination.mGL.use_count() == 1 && destination.mGL->mLink == mLink) {
            if (mSpares.size() == kMostSpares)
                mSpares.erase(mSpares.begin());
            mSpares.push_back({std::move(destination.mGL), destination.mWidth, destination.mHeight,
                               destination.mSamples, destination.mFormat});
        }
        destination.mGL = source.mGL;
        destination.mUploaded = destination.mVersion;
        return true;
    }
    if (!Own(destination, false))
        return false;
    GLTexture &from = *source.mGL, &to = *destination.mGL;
    Resolve(source);
    const GLenum target = source.mKind == kTextureCube && source.mFace < 0 ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D;
    while (glGetError() != GL_NO_ERROR) {
    }
    if (!to.mSamples) {
        // A whole cube is copied as six layers.
        glCopyImageSubData(from.mName, target, 0, 0, 0, 0, to.mName, target, 0, 0, 0, 0, source.mWidth, source.mHeight,
                           target == GL_TEXTURE_2D ? 1 : 6);
    } else {
        // Samples are filled from the resolved picture: a blit gives the value of a pixel to all
        // its samples.
        const bool depth = IsDepth(source.mFormat);
        const GLenum attachment = depth ? GL_DEPTH_STENCIL_ATTACHMENT : GL_COLOR_ATTACHMENT0;
        const GLenum other = depth ? GL_COLOR_ATTACHMENT0 : GL_DEPTH_STENCIL_ATTACHMENT;
        for (GLuint framebuffer : {mReadFramebuffer, mCopyFramebuffer})
            glNamedFramebufferTexture(framebuffer, other, 0, 0);
        glNamedFramebufferTexture(mReadFramebuffer, attachment, from.mName, 0);
        glNamedFramebufferTexture(mCopyFramebuffer, attachment, to.mSamples, 0);
        if (mState->scissor)
            Switch(GL_SCISSOR_TEST, mState->scissor = false);
        glBlitNamedFramebuffer(mReadFramebuffer, mCopyFramebuffer, 0, 0, source.mWidth, source.mHeight, 0, 0,
                               source.mWidth, source.mHeight,
                               depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_COLOR_BUFFER_BIT, GL_NEAREST);
        to.mResolved = false;
    }
    return glGetError() == GL_NO_ERROR;
}

bool GLDevice::CopyPart(ATarget& source, int sourceX, int sourceY, int width, int height, ATarget& destination, int x,
                        int y) {
    if (source.mKind != kTexture2D || destination.mKind != kTexture2D || source.mSamples != destination.mSamples ||
        !Enter() || !Upload(source))
        return false;
    // Whole to whole goes to Copy, which may share.
    const auto isWhole = [&](const ATarget& target) { return width == target.mWidth && height == target.mHeight; };
    if (isWhole(source) && isWhole(destination))
        return Copy(source, destination);
    // The picture around the part must stay. If both shared a texture, they no longer do, so the
    // copy doesn't read what it writes.
    if (!Own(destination, true))
        return false;
    mPrepared = false;
    GLTexture &from = *source.mGL, &to = *destination.mGL;
    if (!from.mSamples != !to.mSamples)
        return false;
    const GLenum target = from.mSamples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    glCopyImageSubData(from.mSamples ? from.mSamples : from.mName, target, 0, sourceX, sourceY, 0,
                       to.mSamples ? to.mSamples : to.mName, target, 0, x, y, 0, width, height, 1);
    if (to.mSamples)
        to.mResolved = false;
    return true;
}

bool GLDevice::Read(ASimpleTexture& texture, void* pixels) {
    const GLFormat format = FindFormat(texture.mFormat);
    if (!Enter() || !Upload(texture))
        return false;
    Resolve(texture);
    // The buffer must hold this much: 64 x 32 pixels of 4 bytes take 8192. OpenGL gets the size
    // too and fails rather than write more.
    const GLsizei size = texture.mWidth * texture.mHeight * format.bytes;
    while (glGetError() != GL_NO_ERROR) {
    }
    // For a target that is one face of a cube, that face is read; anything else starts at layer 0.
    const auto* face = dynamic_cast<ATarget*>(&texture);
    glGetTextureSubImage(texture.mGL->mName, 0, 0, 0, face && face->mFace > 0 ? face->mFace : 0, texture.mWidth,
                         texture.mHeight, 1, format.channels, format.type, size, pixels);
    return glGetError() == GL_NO_ERROR;
}

bool GLDevice::ReadFrame(ASimpleTexture& texture, std::uint32_t* pixels) {
    if (!Enter() || !Upload(texture))
        return false;
    Resolve(texture);
    // Four bytes a pixel, whatever the format: blue, green, red, alpha. On a little-endian machine
    // opaque red is 0xFFFF0000.
    glGetTextureImage(texture.mGL->mName, 0, GL_BGRA, GL_UNSIGNED_BYTE, texture.mWidth * texture.mHeight * 4, pixels);
    return glGetError() == GL_NO_ERROR;
}

} // namespace VYR::Devices
