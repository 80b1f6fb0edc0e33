#pragma once

#include <cstddef>
#include <cstdint>

/// Gives pixels without any opacity the colour of what is seen around them: files mostly hold black there, and whatever
/// scales or turns the picture mixes it into its rims. 32 bits each, alpha highest; `pitch` bytes from row to row.
void fillClearPixels(void* pixels, int width, int height, size_t pitch);
