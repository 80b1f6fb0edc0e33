// How pixel formats are stored and exchanged in OpenGL. Internal to the library.
#pragma once

#include "render/device/DeviceCodes.h"

#include <epoxy/gl.h>

namespace VYR::Devices {

struct GLFormat {
    GLenum storage = 0; // 0: unknown format
    GLenum channels = 0, type = 0;
    int bytes = 0;
    bool grey = false;       // sampled as (g, g, g, 1)
    bool renderable = false; // as colour
};

GLFormat FindFormat(EFormat format);
inline bool IsDepth(EFormat format) { return format == kDepth24 || format == kDepth32f; }

} // namespace VYR::Devices
