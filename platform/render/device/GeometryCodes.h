// Codes of primitives and of vertex data.
#pragma once

#include <cstdint>

namespace VYR::Objects {

// Low 12 bits of a mesh's type word; above kLineStrip are faces.
enum EPrimitiveType : int { kPointList = 1, kLineList = 2, kLineStrip = 3, kTriangleList = 4, kTriangleStrip = 5 };

// Bits that ask for a vertex format; data stand in this order. Words of 4 bytes: 3, 3, 1, 1, 4, 2, 2, 2.
enum EVertexFormat : std::uint32_t {
    kPosition = 0x1,
    kNormal = 0x2,
    kDrawOrderDepth = 0x20,
    kColorWord = 0x80,
    kColor = 0x100,
    kTexCoord1 = 0x10000,
    kTexCoord2 = 0x20000,
    kTexCoord3 = 0x40000 // carries the colour override of a vertex
};

} // namespace VYR::Objects
