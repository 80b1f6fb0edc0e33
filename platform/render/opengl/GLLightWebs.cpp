/*
 * Draws how lighting modes spread their light, each into a layer of one texture, and hands out the
 * layer's number. A known mode keeps its layer; a new one takes the place of a mode that only this
 * list still holds, or goes to the end. An index into mModes is also the layer, so entries must
 * not be moved.
 */
#include "render/opengl/GLLightWebs.h"

#include "render/opengl/GLDevice.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace VYR::Devices {

constexpr int kEdge = 128;

int GLLightWebs::LayerOf(IESLightingMode* mode) {
    auto place = std::ranges::find(mModes, mode, &AutoPtr<IESLightingMode>::Get);
    if (place != mModes.end())
        return static_cast<int>(place - mModes.begin());
    place = std::ranges::find_if(mModes, [](const auto& other) { return other->RefCount() == 1; });
    if (place == mModes.end())
        place = mModes.insert(place, AutoPtr<IESLightingMode>());
    *place = mode;
    const auto layer = static_cast<std::size_t>(place - mModes.begin());
    // A fifth mode, with 4 layers there, makes a texture of 8 and has all five pictures drawn
    // again.
    if (layer < mLayers) {
        Draw(layer);
    } else {
        mLayers = std::bit_ceil(mModes.size());
        GLDevice::RenewArray(mTexture, GL_R16, kEdge, static_cast<int>(mLayers));
        for (std::size_t i = 0; i < mModes.size(); ++i)
            Draw(i);
    }
    return static_cast<int>(layer);
}

/// An octahedron around the lamp, folded open into a square: see the lighting's WebShare.
void GLLightWebs::Draw(std::size_t layer) const {
    std::vector<std::uint16_t> shares;
    shares.reserve(std::size_t(kEdge * kEdge));
    for (int row = 0; row < kEdge; ++row)
        for (int column = 0; column < kEdge; ++column) {
            const float x = 2.0f * float(column) / (kEdge - 1) - 1, y = 2.0f * float(row) / (kEdge - 1) - 1;
            float3 way(x, y, 1 - std::abs(x) - std::abs(y));
            // The lower half folds out into the corners: x = y = 1 gives z = -1 and the direction
            // (0, 0, -1).
            if (way.z < 0)
                way = {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y), way.z};
            shares.push_back(static_cast<std::uint16_t>(std::lround(mModes[layer]->Share(Normalize(way)) * 65535)));
        }
    // A row has 256 bytes, which suits OpenGL's default row alignment of 4.
    glTextureSubImage3D(mTexture, 0, 0, 0, static_cast<GLint>(layer), kEdge, kEdge, 1, GL_RED, GL_UNSIGNED_SHORT,
                        shares.data());
}

} // namespace VYR::Devices
