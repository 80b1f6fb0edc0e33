// How lamps spread their light, as pictures of all directions around them in one texture. Internal to the library; draw
// thread.
#pragma once

#include "render/effects/Lights.h"

#include <epoxy/gl.h>

#include <vector>

namespace VYR::Devices {

class GLLightWebs {
public:
    /// The layer of its picture; those of lamps that are gone make room.
    int LayerOf(IESLightingMode* mode);
    /// 0 before the first one.
    GLuint Texture() const { return mTexture; }

private:
    void Draw(std::size_t layer) const;

    std::vector<AutoPtr<IESLightingMode>> mModes; ///< by layer
    std::size_t mLayers = 0;                      ///< that the texture has
    GLuint mTexture = 0;
};

} // namespace VYR::Devices
