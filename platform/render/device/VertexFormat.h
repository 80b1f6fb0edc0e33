// Descriptions of vertices. Any thread.
#pragma once

#include "render/device/GeometryCodes.h"
#include "render/objects/ARefCounted.h"

#include <vector>

namespace VYR::Devices {

struct VertexField {
    VertexField(std::uint32_t type, std::uint32_t usage, std::uint32_t offset, std::uint32_t stream,
                std::uint32_t usageIndex = 0)
        : Type(type), Usage(usage), Offset(offset), Stream(stream), UsageIndex(usageIndex) {}
    bool operator==(const VertexField&) const = default;
    // Size in 32-bit words.
    std::uint32_t Words() const;

    // 0-3 one to four floats; 4 four bytes b, g, r, a, normalised; 5 four bytes; 6, 7 two and four 16-bit; 20-23 one to
    // four 32-bit integers.
    std::uint32_t Type;
    // 0 position, 1 normal, 2 texture pair 1, 5 draw-order depth, 7 colour; 0x100 * (n - 1) + 2 texture pair n, where
    // 0x202 carries the colour override and 0x302 to 0x502 the places of a material's further maps; 12 the stroke of a
    // wide line: its direction and the signed half width in pixels; 13 the number of a line's pen; 14 the way to the
    // other side of a band, which the stroke then only fills up; 15 the number of the plane in which a line lies.
    std::uint32_t Usage;
    std::uint32_t Offset, Stream, UsageIndex; // offset in 32-bit words
};

class AVertexFormat : public ARefCounted {
public:
    const std::vector<VertexField>& Fields() const { return mFields; }
    const VertexField* Field(std::uint32_t usage, std::uint32_t usageIndex = 0) const;
    int StreamCount() const;
    std::uint32_t VertexSize() const { return mSize; } // words
    // Equal fields, equal word: the EVertexFormat bits when they describe it, else a hash with the top bit set.
    std::uint32_t Identity() const { return mIdentity; }
    // EVertexFormat bits of one stream.
    std::uint32_t Code(int stream) const;

protected:
    void Append(const VertexField& field);

private:
    std::vector<VertexField> mFields;
    std::uint32_t mSize = 0, mIdentity = 0;
};

class VertexFormat : public AVertexFormat {
public:
    VertexFormat() = default;
    void AddField(const VertexField& field) { Append(field); }
};

} // namespace VYR::Devices
