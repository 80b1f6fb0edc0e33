/*
 * Keeps tiles as layers of one array texture, listed by last use. LayerOf finds a tile's layer or
 * copies the tile into one. A longer edge or more layers means a new texture and an empty list, so
 * layer numbers handed out before no longer count.
 */
#include "render/opengl/GLImageTiles.h"

#include "render/opengl/GLDevice.h"

#include <algorithm>

namespace VYR::Devices {

void GLImageTiles::Make(int size) {
    constexpr int kUsualSize = 514; // with borders
    mSize = std::max(size, kUsualSize);
    mEntries.clear();
    GLDevice::RenewArray(mTexture, GL_RGBA8, mSize, mLayers);
}

void GLImageTiles::MakeRoom(int tiles) {
    // 20 layers do for 10 tiles; 11 tiles raise them to 22.
    if (2 * tiles <= mLayers)
        return;
    mLayers = 2 * tiles;
    Make(mSize);
}

int GLImageTiles::LayerOf(GLDevice& device, ASimpleTexture* tile) {
    if (!tile)
        return -1;
    if (const int size = std::max(tile->Width(), tile->Height()); size > mSize)
        Make(size);
    const auto known = std::ranges::find(mEntries, tile, [](const Entry& entry) { return entry.tile.Get(); });
    if (known != mEntries.end()) {
        // The others keep their order, so the one unused longest stays in front.
        std::rotate(known, known + 1, mEntries.end());
        return mEntries.back().layer;
    }
    int layer = int(mEntries.size());
    if (layer == mLayers) {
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
