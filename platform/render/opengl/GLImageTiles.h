// The tiles of raster images in one texture, so that a pixel reads one tile however many there are. Internal to the
// library; draw thread.
#pragma once

#include "render/device/TextureInstance.h"

#include <epoxy/gl.h>

#include <vector>

namespace VYR::Devices {

class GLDevice;

class GLImageTiles {
public:
    /// Twice as many tiles, asked for in a row, stay in place.
    void MakeRoom(int tiles);
    /// Its layer, with what is new copied there; -1 for none.
    int LayerOf(GLDevice& device, ASimpleTexture* tile);
    /// 0 before the first tile.
    GLuint Texture() const { return mTexture; }
    int Size() const { return mSize; } ///< edge of a layer

private:
    struct Entry {
        AutoPtr<ASimpleTexture> tile;
        int layer;
    };
    void Make(int size);

    std::vector<Entry> mEntries; ///< the last one asked for at the end
    GLuint mTexture = 0;
    int mSize = 0, mLayers = 20;
};

} // namespace VYR::Devices
