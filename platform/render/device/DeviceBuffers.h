// Vertex and index buffers. Their contents live on the processor, readable at any time; the draw thread uploads them
// when next drawn. Any thread, one writer.
#pragma once

#include "render/device/VertexFormat.h"
#include "render/objects/AutoPtr.h"

#include <atomic>
#include <memory>
#include <vector>

namespace VYR::Devices {

// Place of a buffer's copy on the device; whoever holds it last queues the space for reuse.
class GLSlice;

// Lines or triangles whose points are kept elsewhere: their buffers ask for them whenever they are read, instead of
// keeping a copy beside that of the device. Never changes; any thread.
class APrimitiveSource {
public:
    virtual ~APrimitiveSource() = default;
    // Whole vertices: x, y and z, then a normal and a colour word where the buffer's format has them.
    virtual void Points(std::uint32_t first, std::uint32_t count, float* words) const = 0;
    // Of each primitive: 2 or 3.
    virtual std::uint32_t Corners() const = 0;
    // The corners of primitives; beyond all points where one isn't shown.
    virtual void Primitives(std::uint32_t first, std::uint32_t count, std::uint16_t* points) const = 0;
    virtual void Primitives(std::uint32_t first, std::uint32_t count, std::uint32_t* points) const = 0;
};

class AVertexBuffer : public ARefCounted, public NetObjectCountImpl<AVertexBuffer> {
public:
    AVertexBuffer(AVertexFormat* format, std::uint32_t vertexCount, std::uint32_t words, const void* data, int usage,
                  std::uint32_t access, int state);
    // Combined: one sub-buffer a stream.
    AVertexBuffer(AVertexBuffer* const* streams, int count);
    // Positions, and what the format has beside them.
    AVertexBuffer(AVertexFormat* format, std::uint32_t vertexCount, std::shared_ptr<const APrimitiveSource> source);
    ~AVertexBuffer() override;
    int CurObjectCount() const override { return mNetObjectCount; }

    std::uint32_t VertexCount() const;
    AVertexFormat* VertexFormat() const;
    std::uint32_t VertexSize() const; // words of one vertex
    int BufferState() const { return mState; }
    // A single buffer answers 1 and itself.
    int SubBufferCount() const { return mStreams.empty() ? 1 : static_cast<int>(mStreams.size()); }
    AVertexBuffer* SubBuffer(int index);
    // Differs after each change of what it holds.
    std::uint32_t Version() const;

    void Resize(std::uint32_t words);
    // Refused when it would reach beyond the end.
    void Write(int subBuffer, std::uint32_t firstWord, std::uint32_t wordCount, const std::uint32_t* data);

    // Other vertices in another format; single buffers only.
    void Replace(AVertexFormat* format, std::vector<std::uint32_t> words);

    // What lines give on demand is kept from then on: MeshReader does without.
    const void* MapRead();
    void* MapWrite();
    void Unmap() {}

    // Null when the buffer has all of its contents itself.
    const APrimitiveSource* Source() const { return mIsKept ? nullptr : mSource.get(); }

    // For tests: can't be mapped.
    bool mRefuseMap = false;

private:
    friend class GLDevice;
    void Keep();

    AutoPtr<AVertexFormat> mFormat;
    std::uint32_t mVertexCount = 0;
    int mState = 2;
    std::vector<std::uint32_t> mData;
    std::shared_ptr<const APrimitiveSource> mSource;
    std::atomic<bool> mIsKept{false}; // what the source gives
    std::vector<AutoPtr<AVertexBuffer>> mStreams;
    std::atomic<std::uint32_t> mVersion{1}; // grows with each change
    std::uint32_t mUploaded = 0;            // version on the device
    std::shared_ptr<GLSlice> mSlice;
};

class AIndexBuffer : public ARefCounted, public NetObjectCountImpl<AIndexBuffer> {
public:
    AIndexBuffer(std::uint32_t indexCount, bool sixteenBit, const void* data, int usage, std::uint32_t access,
                 int state);
    AIndexBuffer(std::uint32_t indexCount, bool sixteenBit, std::shared_ptr<const APrimitiveSource> source);
    ~AIndexBuffer() override;
    int CurObjectCount() const override { return mNetObjectCount; }

    bool Is32Bit() const { return !mSixteenBit; }
    int ElementSize() const { return mSixteenBit ? 2 : 4; }
    int IndexFormat() const { return mSixteenBit ? 2 : 1; }
    std::uint32_t IndexCount() const { return mCount; }
    std::uint32_t StartIndex() const { return 0; }
    // The index at a place, whatever the element size.
    std::uint32_t At(std::uint32_t place) const;

    int Usage() const { return mUsage; }
    std::uint32_t Access() const { return mAccess; }
    int BufferState() const { return mState; }
    void Resize(std::uint32_t count);
    // Data in the buffer's element size.
    void Write(std::uint32_t first, std::uint32_t count, const void* data);

    const void* MapRead();
    void* MapWrite();
    void Unmap() {}
    const APrimitiveSource* Source() const { return mIsKept ? nullptr : mSource.get(); }

    bool mRefuseMap = false;

private:
    friend class GLDevice;
    void Keep();
    // What the source gives, in the buffer's element size.
    void Make(std::uint32_t* words) const;

    std::uint32_t mCount = 0;
    bool mSixteenBit = false;
    int mUsage = 0;
    std::uint32_t mAccess = 3;
    int mState = 2;
    std::vector<std::uint32_t> mData; // packed elements
    std::shared_ptr<const APrimitiveSource> mSource;
    std::atomic<bool> mIsKept{false};
    std::atomic<std::uint32_t> mVersion{1};
    std::uint32_t mUploaded = 0;
    std::uint32_t mMaxIndex = 0; // greatest index of the uploaded version
    std::uint32_t mCleanFor = 0; // vertex count beyond which that version was cut
    bool mShort = false;         // whether that version has sixteen bits there, too
    std::shared_ptr<GLSlice> mSlice;
};

} // namespace VYR::Devices
