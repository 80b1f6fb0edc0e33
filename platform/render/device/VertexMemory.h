// What patterns may come to. Any thread.
#pragma once

#include <cstddef>

namespace VYR::Devices {

/// How many more vertices the next line or hatch may have for its pattern; what needs more is drawn plain. Patterns
/// that are far too fine ask for more than any machine has, but small ones always show.
std::size_t VertexRoom();

} // namespace VYR::Devices
