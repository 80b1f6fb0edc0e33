// What runs on the graphics card: the text of each file in shaders, which the build puts into the library.
#pragma once

namespace VYR::Devices::Glsl {

extern const char *const fragment, *const lights, *const pen, *const rows, *const vertex;

} // namespace VYR::Devices::Glsl
