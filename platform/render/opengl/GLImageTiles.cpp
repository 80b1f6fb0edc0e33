#include "render/opengl/GLImageTiles.h"

#include "render/opengl/GLDevice.h"

#include <algorithm>

namespace VYR::Devices {

void GLImageTiles::Make(int size) {
    constexpr int kUsualSize = 514; // with borders
    mSize = std::max(size, kUsualSize);
    mEntries.clear();
    // The new name differs from the old one, by which the device knows what is bound.
    const GLuint old = mTexture;
    glCreateTextures(GL_TEXTURE_2D_ARRAY, 1, &mTexture);
    glDeleteTextures(1, &old);
    glTextureStorage3D(mTexture, 1, GL_RGBA8, mSize, mSize, kLayers);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTextureParameteri(mTexture, filter, GL_LINEAR);
}

int GLImageTiles::LayerOf(GLDevice& device, ASimpleTexture* tile) {
    if (!tile)
        return -1;
    if (const int size = std::max(tile->Width(), tile->Height()); size > mSize)
        Make(size);
    const auto known = std::ranges::find(mEntries, tile, [](const Entry& entry) { return entry.tile.Get(); });
    if (known != mEntries.end()) {
        std::rotate(known, known + 1, mEntries.end());
        return mEntries.back().layer;
    }
    int layer = int(mEntries.size());
    if (layer == kLayers) {
        // What nobody else holds any more goes first.
        auto oldest = std::ranges::find_if(mEntries, [](const Entry& entry) { return entry.tile->RefCount() == 1; });
        if (oldest == mEntries.end())
            oldest = mEntries.begin();
        layer = oldest->layer;
        mEntries.erase(oldest);
    }
    if (!device.UploadTo(mTexture, layer, *tile))
        return -1;
    mEntries.push_back({tile, layer});
    return layer;
}

} // namespace VYR::Devices
