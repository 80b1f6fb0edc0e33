/// Shadow settings of a light.
#pragma once
#include <cstdint>

struct ZxGiShadowParameters {
    bool shadowsOn = false;
    int32_t shadowType = 0; // 2 is area-sampled
    // Pixels each way for all that is seen: a room on a wide ground wants 4096. Without a graphics card that takes
    // seconds for each light, also after edits.
    uint16_t mapSize = 256;
    uint8_t softness = 1;
    uint16_t samples = 16;
    bool shapeVisible = false;
    int32_t extendedShape = 0; // 0 line, 1 rectangle, 2 disc, 3 cylinder, 4 sphere; 255: the dimensions are a direction
    double extendedLength = 0, extendedWidth = 0, extendedRadius = 0;
};
