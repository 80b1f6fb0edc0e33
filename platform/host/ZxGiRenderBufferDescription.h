/// Plain vertex data handed over as it is. The position comes first; layout 0x2 adds a normal, 0x1 a final colour:
/// one word 0xAARRGGBB in a float's place. Clouds of coloured points are drawn so.
#pragma once
#include <cstdint>

struct ZxGiRenderBufferDescription {
    uint32_t kind = 0; // of what the vertices make: 1 points, 2 lines, 3 triangles
    uint32_t layout = 0;
    int32_t valuesPerVertex = 0;
    const float* values = nullptr;
    int32_t valueCount = 0;
    const void* indices = nullptr; // may be null
    int32_t indexCount = 0;
    bool indices16 = false;
};
