/*
 * Gives access to the pixels of textures and targets, and carries a finished picture to a window.
 * Whether pixels are at hand on the processor or must be read back depends on mSamples, which is 0
 * only for plain textures. Device content sits in the shared mGL, through which an object also
 * finds its device.
 */
#include "render/device/ASimpleTexture.h"

#include "render/device/BodySteps.h"
#include "render/device/IImage.h"
#include "render/device/TextureInstance.h"
#include "render/meshes/SeenPlanes.h"
#include "render/opengl/GLDevice.h"
#include "render/opengl/GLFormats.h"

#include "windows/Window.h"

#include <algorithm>

namespace VYR::Devices {

ASimpleTexture::ASimpleTexture(int kind, int width, int height, EFormat format)
    : mKind(kind), mWidth(width), mHeight(height), mFormat(format) {}
ASimpleTexture::~ASimpleTexture() = default;

GLDevice* ASimpleTexture::Owner() const { return mGL ? mGL->mLink->Device() : nullptr; }

ATarget* ASimpleTexture::Surface(int face) {
    GLDevice* device = Owner();
    if (!device || mKind != kTextureCube || face < 0 || face > 5)
        return nullptr;
    mFaces.resize(6);
    AutoPtr<ATarget>& surface = mFaces[static_cast<std::size_t>(face)];
    if (!surface) {
        // Made once per face and kept. It shares the cube's mGL, so drawing to the face lands in
        // the cube, and equal version counts mark it as already uploaded.
        surface = new ATarget(mWidth, mHeight, mFormat, 1);
        surface->mFace = face;
        surface->mGL = mGL;
        surface->mUploaded = surface->mVersion;
    }
    return surface;
}

const void* ASimpleTexture::MapRead(int& rowPitch) {
    rowPitch = mWidth * AFormatConvertor::BytesPerPixel(mFormat);
    if (mSamples == 0)
        return mPixels.empty() ? nullptr : mPixels.data();
    GLDevice* device = Owner();
    mPixels.resize(static_cast<std::size_t>(rowPitch) * static_cast<std::size_t>(mHeight));
    return device && device->Read(*this, mPixels.data()) ? mPixels.data() : nullptr;
}

void ASimpleTexture::Unmap() {
    // A plain texture's mPixels are its content, not a copy, and must stay.
    if (mSamples > 0)
        mPixels = {};
}

void ARenderTexture::Atlas(ARefCounted* atlas) {
    mAtlas = atlas;
    // mShown is a bare pointer; the reference in mAtlas keeps a texture alive. Null clears both.
    mShown = dynamic_cast<ASimpleTexture*>(atlas);
    if (auto* instance = dynamic_cast<TextureInstance*>(atlas))
        mShown = instance->TheTexture();
}

ATarget::ATarget(int width, int height, EFormat format, int samples, int kind)
    : ASimpleTexture(kind, width, height, format), mAskedSamples(samples) {
    // At least 1, since 0 would make it a plain texture.
    mSamples = samples > 1 ? samples : 1;
}
ATarget::~ATarget() = default;

// Cube faces share the GLTexture, which goes with its last holder.
void ATarget::ShutDown() { mGL.reset(); }

void* ASwapChain::GetInterface(const UString* id) {
    // Ids are compared by address; a swap chain doesn't answer as a texture.
    return id == ASimpleTexture::InterfaceID ? nullptr : ATarget::GetInterface(id);
}

void ASwapChain::Present() {
    GLDevice* device = Owner();
    if (!device)
        return;
    if (mWindow) {
        mFrame.resize(static_cast<std::size_t>(Width()) * static_cast<std::size_t>(Height()));
        if (device->ReadFrame(*this, mFrame.data()))
            windows::Window::present(mWindow, mFrame, Width(), Height());
    }
    // Also without a window or after a failed read.
    device->Leave();
}

void TextureInstance::TheTexture(ASimpleTexture* texture) {
    mTexture = texture;
    mChanged = true;
}
void TextureInstance::Sampler(ASamplerState* sampler) {
    mSampler = sampler;
    mChanged = true;
}
void TextureInstance::Redrawn(const SBox2& part) {
    SBox2& all = mRedrawn ? *mRedrawn : mRedrawn.emplace();
    // Grows to hold both: {0, 0, 10, 10} and {5, 5, 20, 8} give {0, 0, 20, 10}.
    all = {std::min(all.minX, part.minX), std::min(all.minY, part.minY), std::max(all.maxX, part.maxX),
           std::max(all.maxY, part.maxY)};
}

void TextureInstance::Matrix(const ADevMatrix& matrix) {
    mMatrix = matrix;
    mChanged = true;
}

} // namespace VYR::Devices
