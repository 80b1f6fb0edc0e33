/*
 * Keeps the contents of vertex and index buffers in processor memory and turns what the builders
 * gathered into such buffers. A buffer gets its words when made or asks a source for them; a
 * vertex buffer may also stand for several others. Before a buffer with a source is mapped,
 * resized or written to, Keep copies what the source gives, which isn't asked again. Changes raise
 * a version number. Vertex buffers share a tally of their words, which VertexRoom reads.
 */
#include "render/device/DeviceBuffers.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"

#include "render/device/VertexMemory.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>

namespace VYR::Devices {

namespace {

std::mutex keeping; // of what sources give; seldom enough for one of all buffers
// Of lines and points: patterns are made of them.
std::atomic<std::size_t> heldWords{0};

// Bodies have normals.
std::size_t Counted(const AVertexFormat* format, const std::vector<std::uint32_t>& words) {
    constexpr std::uint32_t kNormal = 1;
    // A null format counts in full. Words must be taken off under the format and size they were
    // added with, or the unsigned total drifts.
    return format && format->Field(kNormal) ? 0 : words.size();
}

} // namespace

std::size_t VertexRoom() {
    // In vertices of three words: 30,000,000 held words are 10,000,000 vertices and leave
    // 54,000,000. The inner minimum keeps the subtraction from wrapping; from 192,000,000 words
    // on, 2000 remain.
    constexpr std::size_t kWords = 3, kMost = 64'000'000, kSmall = 2000;
    return std::max(kMost - std::min(heldWords / kWords, kMost), kSmall);
}

AVertexBuffer::AVertexBuffer(AVertexFormat* format, std::uint32_t vertexCount, std::uint32_t words, const void* data,
                             int, std::uint32_t, int state)
    : mFormat(format), mVertexCount(vertexCount), mState(state) {
    if (const auto* given = static_cast<const std::uint32_t*>(data); given && words)
        mData.assign(given, given + words);
    else
        mData.resize(words);
    heldWords += Counted(format, mData);
}

AVertexBuffer::AVertexBuffer(AVertexBuffer* const* streams, int count) {
    // Null streams are left out and later ones move up: behind one stream and a null, the third is
    // sub-buffer 1.
    for (int i = 0; i < count; ++i)
        if (streams[i])
            mStreams.emplace_back(streams[i]);
}

AVertexBuffer::AVertexBuffer(AVertexFormat* format, std::uint32_t vertexCount,
                             std::shared_ptr<const APrimitiveSource> source)
    : mFormat(format), mVertexCount(vertexCount), mSource(std::move(source)) {}

AVertexBuffer::~AVertexBuffer() { heldWords -= Counted(mFormat.Get(), mData); }

void AVertexBuffer::Keep() {
    if (!Source())
        return;
    std::lock_guard lock(keeping);
    // Asked again under the lock, as another thread may have filled the buffer meanwhile. The flag
    // is set last, so whoever finds no source can read complete words without locking.
    if (mIsKept)
        return;
    mData.resize(std::size_t(mVertexCount) * VertexSize());
    heldWords += Counted(mFormat.Get(), mData);
    mSource->Points(0, mVertexCount, reinterpret_cast<float*>(mData.data()));
    mIsKept = true;
}

std::uint32_t AVertexBuffer::VertexCount() const {
    return mStreams.empty() ? mVertexCount : mStreams[0]->VertexCount();
}
AVertexFormat* AVertexBuffer::VertexFormat() const {
    return mStreams.empty() ? mFormat.Get() : mStreams[0]->VertexFormat();
}
std::uint32_t AVertexBuffer::VertexSize() const {
    const AVertexFormat* format = VertexFormat();
    return format ? format->VertexSize() : 0;
}

AVertexBuffer* AVertexBuffer::SubBuffer(int index) {
    if (mStreams.empty())
        return index == 0 ? this : nullptr;
    return index >= 0 && index < SubBufferCount() ? mStreams[static_cast<std::size_t>(index)].Get() : nullptr;
}

std::uint32_t AVertexBuffer::Version() const {
    // Versions grow, so the sum shows a change in one stream: 1 and two streams at 1 give 3, then
    // 4.
    std::uint32_t version = mVersion;
    for (const AutoPtr<AVertexBuffer>& stream : mStreams)
        version += stream->Version();
    return version;
}

void AVertexBuffer::Resize(std::uint32_t words) {
    if (!mStreams.empty())
        return mStreams[0]->Resize(words);
    // Comes first because it sizes the words by the old vertex count and would undo the new size.
    Keep();
    heldWords -= Counted(mFormat.Get(), mData);
    mData.resize(words);
    heldWords += Counted(mFormat.Get(), mData);
    if (const std::uint32_t size = VertexSize())
        mVertexCount = words / size;
    ++mVersion;
}

void AVertexBuffer::Write(int subBuffer, std::uint32_t firstWord, std::uint32_t wordCount, const std::uint32_t* data) {
    AVertexBuffer* buffer = SubBuffer(subBuffer);
    // Until a source's words are here, the range check below would measure an empty vector.
    if (buffer)
        buffer->Keep();
    // Compared before subtracting, so nothing wraps: of 10 words, 3 from word 8 on exceed the 2
    // left.
    if (!buffer || !data || firstWord > buffer->mData.size() || wordCount > buffer->mData.size() - firstWord)
        return;
    std::copy(data, data + wordCount, buffer->mData.begin() + firstWord);
    ++buffer->mVersion;
}

// The format must not be null. The old words leave the tally under the old format, before either
// changes.
void AVertexBuffer::Replace(AVertexFormat* format, std::vector<std::uint32_t> words) {
    heldWords -= Counted(mFormat.Get(), mData);
    mFormat = format;
    mIsKept = true;
    mData = std::move(words);
    heldWords += Counted(format, mData);
    mVertexCount = static_cast<std::uint32_t>(mData.size()) / std::max(1u, format->VertexSize());
    ++mVersion;
}

const void* AVertexBuffer::MapRead() {
    static const std::uint32_t empty = 0;
    AVertexBuffer* buffer = SubBuffer(0);
    // A combined buffer maps its first stream only. Null means refused; an empty buffer gives the
    // address of a static zero instead.
    if (mRefuseMap || buffer->mRefuseMap)
        return nullptr;
    buffer->Keep();
    return buffer->mData.empty() ? &empty : buffer->mData.data();
}

void* AVertexBuffer::MapWrite() {
    AVertexBuffer* buffer = SubBuffer(0);
    ++buffer->mVersion;
    return const_cast<void*>(MapRead());
}

AIndexBuffer::AIndexBuffer(std::uint32_t indexCount, bool sixteenBit, const void* data, int usage, std::uint32_t access,
                           int state)
    : mCount(indexCount), mSixteenBit(sixteenBit), mUsage(usage), mAccess(access), mState(state) {
    const std::size_t bytes = std::size_t(indexCount) * static_cast<std::size_t>(ElementSize());
    // Rounded up to whole words: five sixteen-bit indices are 10 bytes and take 3 words.
    mData.resize((bytes + 3) / 4);
    if (data && bytes)
        std::memcpy(mData.data(), data, bytes);
}

AIndexBuffer::AIndexBuffer(std::uint32_t indexCount, bool sixteenBit, std::shared_ptr<const APrimitiveSource> source)
    : mCount(indexCount), mSixteenBit(sixteenBit), mSource(std::move(source)) {}

AIndexBuffer::~AIndexBuffer() = default;

void AIndexBuffer::Keep() {
    if (!Source())
        return;
    std::lock_guard lock(keeping);
    if (mIsKept)
        return;
    mData.resize((std::size_t(mCount) * static_cast<std::size_t>(ElementSize()) + 3) / 4);
    Make(mData.data());
    mIsKept = true;
}

void AIndexBuffer::Make(std::uint32_t* words) const {
    // Whole primitives only: 7 indices at 3 corners ask for 2, and the seventh isn't written.
    const std::uint32_t count = mCount / mSource->Corners();
    if (mSixteenBit)
        mSource->Primitives(0, count, reinterpret_cast<std::uint16_t*>(words));
    else
        mSource->Primitives(0, count, words);
}

std::uint32_t AIndexBuffer::At(std::uint32_t place) const {
    // Place 7 of triangles is corner 1 of primitive 2. The place isn't checked and must be below
    // the count.
    if (const APrimitiveSource* source = Source()) {
        std::uint32_t points[3];
        source->Primitives(place / source->Corners(), 1, points);
        return points[place % source->Corners()];
    }
    if (!mSixteenBit)
        return mData[place];
    std::uint16_t index;
    std::memcpy(&index, reinterpret_cast<const unsigned char*>(mData.data()) + std::size_t(place) * 2, 2);
    return index;
}

void AIndexBuffer::Resize(std::uint32_t count) {
    // Fills by the old count, so it precedes the new one.
    Keep();
    mCount = count;
    mData.resize((std::size_t(count) * static_cast<std::size_t>(ElementSize()) + 3) / 4);
    ++mVersion;
}

void AIndexBuffer::Write(std::uint32_t first, std::uint32_t count, const void* data) {
    // Checked before Keep, so a refused or empty write leaves the source in use and the version as
    // it was.
    if (!data || first > mCount || count > mCount - first || count == 0)
        return;
    Keep();
    const auto size = static_cast<std::size_t>(ElementSize());
    std::memcpy(reinterpret_cast<unsigned char*>(mData.data()) + first * size, data, count * size);
    ++mVersion;
}

const void* AIndexBuffer::MapRead() {
    static const std::uint32_t empty = 0;
    if (mRefuseMap)
        return nullptr;
    Keep();
    return mData.empty() ? &empty : mData.data();
}

void* AIndexBuffer::MapWrite() {
    ++mVersion;
    return const_cast<void*>(MapRead());
}

std::uint32_t VertexBufferBuilder::VertexCount() const {
    const std::uint32_t size = mFormat ? mFormat->VertexSize() : 3;
    return size ? static_cast<std::uint32_t>(mWords.size()) / size : 0;
}

AutoPtr<AVertexBuffer> VertexBufferBuilder::ToVertexBuffer(AVirtualDevice* device, int usage, std::uint32_t access,
                                                           int state, bool) {
    AutoPtr<AVertexFormat> format = mFormat ? mFormat : FormatCache().Acquire(kPosition);
    // The local cache keeps no reference to what it makes, so the buffer may outlive it.
    BufferCache local;
    BufferCache& cache = device ? *device->Caches()->Buffers() : local;
    return cache.Acquire(format, VertexCount(), static_cast<std::uint32_t>(mWords.size()), mWords.data(), usage, access,
                         state);
}

AutoPtr<AIndexBuffer> IndexBufferBuilder::ToIndexBuffer(AVirtualDevice* device, bool sixteenBit, int usage,
                                                        std::uint32_t access, int state, bool) {
    BufferCache local;
    BufferCache& cache = device ? *device->Caches()->Buffers() : local;
    if (!sixteenBit)
        return cache.Acquire(Count(), 1, false, mIndices.data(), usage, access, state);
    std::vector<std::uint16_t> narrow(mIndices.size());
    for (std::size_t i = 0; i < mIndices.size(); ++i) {
        // Narrowing would turn 65536 into 0, so one such index refuses the whole buffer with null.
        if (mIndices[i] > 0xFFFF)
            return nullptr;
        narrow[i] = static_cast<std::uint16_t>(mIndices[i]);
    }
    return cache.Acquire(Count(), 0, true, narrow.data(), usage, access, state);
}

} // namespace VYR::Devices
