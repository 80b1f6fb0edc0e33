// Collect vertices and indices and turn them into buffers. Value objects; any thread.
#pragma once

#include "render/device/DeviceBuffers.h"

namespace VYR::Devices {

// The words of all vertices lie one after another in mWords. Nothing is checked against the format
// while they are added, so the caller has to add them in its order.
class VertexBufferBuilder {
public:
    // The reserve counts floats, not vertices: 100 vertices of 3 words need 300.
    explicit VertexBufferBuilder(std::uint32_t reserve = 0, AVertexFormat* format = nullptr) : mFormat(format) {
        mWords.reserve(reserve);
    }
    void SetVertexFormat(AVertexFormat* format) { mFormat = format; }
    AVertexFormat* VertexFormat() const { return mFormat.Get(); }

    void AddPositions(std::uint32_t count, const float* xyz) { AddFloats(xyz, count * 3); }
    // The words must not come from Data() of the same builder, and a pointer from Data() must be
    // fetched anew afterwards, since growing may move them all.
    void AddFloats(const float* words, std::uint32_t count) { mWords.insert(mWords.end(), words, words + count); }
    std::uint32_t VertexCount() const;
    // Vertices already added can be changed.
    float* Data() { return mWords.data(); }

    // Null on failure.
    AutoPtr<AVertexBuffer> ToVertexBuffer(AVirtualDevice* device, int usage = 0, std::uint32_t access = 3,
                                          int state = 2, bool = true);

private:
    AutoPtr<AVertexFormat> mFormat;
    std::vector<float> mWords;
};

// Indices are kept with 32 bits whatever the buffer will have; the width is chosen only in
// ToIndexBuffer.
class IndexBufferBuilder {
public:
    explicit IndexBufferBuilder(std::uint32_t reserve = 64, bool = false) { mIndices.reserve(reserve); }

    void Add(std::uint32_t index) { mIndices.push_back(index); }
    void AddLine(std::uint32_t a, std::uint32_t b) {
        mIndices.push_back(a);
        mIndices.push_back(b);
    }
    void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) { mIndices.insert(mIndices.end(), {a, b, c}); }
    std::uint32_t Count() const { return static_cast<std::uint32_t>(mIndices.size()); }

    // Null on failure, also when an index does not fit.
    AutoPtr<AIndexBuffer> ToIndexBuffer(AVirtualDevice* device, bool sixteenBit, int usage = 0,
                                        std::uint32_t access = 3, int state = 2, bool = true);

private:
    std::vector<std::uint32_t> mIndices;
};

} // namespace VYR::Devices
