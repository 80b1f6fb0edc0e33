/*
 * Brings vertex and index data into large GL buffers and describes vertex layouts to GL. An upload
 * compares the buffer's version and link with those of its last one, draws what still waits before
 * old contents are replaced, takes a slice from Allocate and copies the data in. Free space is
 * listed twice, by offset within a page and by size across the pages, and both lists have to
 * change together. Vertex arrays are made once for a combination of formats; they get their data
 * buffers later, from Attach.
 */
#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"

#include <algorithm>

namespace VYR::Devices {

namespace {

struct Attribute {
    std::uint32_t usage;
    // Also the number of its bit in VertexInput::fields.
    GLuint location;
    bool integer;
};
// Usages of vertex fields in the order of GLShaders::Field.
constexpr Attribute kAttributes[] = {{0, 0, false},           {1, 1, false},     {2, 2, false},      {7, 3, false},
                                     {5, 4, false},           {0x202, 5, true},  {12, 6, false},     {13, 7, false},
                                     {14, 8, false},          {0x302, 9, false}, {0x402, 10, false}, {0x502, 11, false},
                                     {kPlaneUsage, 12, false}};

} // namespace

// Doesn't join the space to free neighbours. Both lists take it, since RemoveFree expects to find
// it in each.
void GLDevice::AddFree(GLuint name, Page& page, std::uint32_t offset, std::uint32_t size) {
    page.free.emplace(offset, size);
    mFreeBySize.insert({size, name, offset});
}
void GLDevice::RemoveFree(GLuint name, Page& page, std::map<std::uint32_t, std::uint32_t>::iterator space) {
    // The set goes first: its key is read from the map's entry, which the next line destroys.
    mFreeBySize.erase({space->second, name, space->first});
    page.free.erase(space);
}

std::shared_ptr<GLSlice> GLDevice::Allocate(std::uint32_t size, std::uint32_t alignment) {
    if (size <= kPageSize / 4) {
        // The smallest space that holds it wherever the space starts.
        const auto found = mFreeBySize.lower_bound({size + alignment - 1, 0, 0});
        // For 24 bytes aligned to 12 the search asks for 35, as up to 11 may be lost in front. A
        // space of just 24 is passed over even if it starts at the right place.
        if (found != mFreeBySize.end()) {
            const auto [available, name, offset] = *found;
            Page& page = mPages[name];
            // Divides instead of masking, because the alignment is a vertex size and need not be a
            // power of two. With 40 bytes free at 100 and 24 wanted at 12, the slice starts at
            // 108; 8 bytes before it and 8 from 132 on are free again.
            const std::uint32_t start = (offset + alignment - 1) / alignment * alignment;
            RemoveFree(name, page, page.free.find(offset));
            if (start > offset)
                AddFree(name, page, offset, start - offset);
            if (start + size < offset + available)
                AddFree(name, page, start + size, offset + available - start - size);
            return std::make_shared<GLSlice>(mLink, name, start, size);
        }
    }
    // A large request gets a page bigger than kPageSize, even when it needs less. What it leaves
    // over is listed as free and may serve small requests.
    const std::uint32_t pageSize = size <= kPageSize / 4 ? kPageSize : std::max(size, kPageSize + 4);
    // Drops errors of earlier calls, or the check below would take them for a lack of memory.
    while (glGetError() != GL_NO_ERROR) {
    }
    GLuint name = 0;
    glCreateBuffers(1, &name);
    // The size is fixed from here on. Without the flag, glNamedBufferSubData could not fill the
    // slices later.
    glNamedBufferStorage(name, pageSize, nullptr, GL_DYNAMIC_STORAGE_BIT);
    if (glGetError() != GL_NO_ERROR) {
        glDeleteBuffers(1, &name);
        Sys::Error(L"No memory for a buffer");
        return nullptr;
    }
    Page& page = mPages[name];
    page.size = pageSize;
    if (pageSize > size)
        AddFree(name, page, size, pageSize - size);
    return std::make_shared<GLSlice>(mLink, name, 0, size);
}

std::uint32_t* GLDevice::Made(std::size_t words) {
    constexpr std::size_t kKept = 1 << 18;
    // Up to 2^18 words, 1 MiB, stay for the next upload. A larger block is let go at the first
    // request that fits the limit. The pointer holds until the next call, which may move or
    // overwrite the contents.
    if (mMade.size() > kKept && words <= kKept)
        mMade = {};
    if (mMade.size() < words)
        mMade.resize(words);
    return mMade.data();
}

bool GLDevice::Upload(AVertexBuffer& buffer) {
    const std::uint32_t version = buffer.mVersion;
    if (buffer.mSlice && buffer.mUploaded == version && buffer.mSlice->mLink == mLink)
        return true;
    const APrimitiveSource* const source = buffer.Source();
    const std::size_t words = source ? std::size_t(buffer.mVertexCount) * buffer.VertexSize() : buffer.mData.size();
    // The greatest count allowed makes 0xFFFFFFFC bytes, which still fits 32 bits. The product
    // above is made in size_t so that it can't wrap before this test.
    if (words == 0 || words > 0x3FFFFFFF)
        return false;
    const auto bytes = static_cast<std::uint32_t>(words * 4);
    if (buffer.mSlice)
        Complete(); // what it held may still be drawn
    // A slice of the same size is written over in place. A new one starts a whole number of
    // vertices into its page; max keeps the alignment from being zero, by which Allocate divides.
    if (!buffer.mSlice || buffer.mSlice->mLink != mLink || buffer.mSlice->mSize != bytes)
        buffer.mSlice = Allocate(bytes, std::max(1u, buffer.VertexSize()) * 4);
    if (!buffer.mSlice)
        return false;
    const std::uint32_t* data = buffer.mData.data();
    if (source) {
        std::uint32_t* const made = Made(words);
        source->Points(0, buffer.mVertexCount, reinterpret_cast<float*>(made));
        data = made;
    }
    glNamedBufferSubData(buffer.mSlice->mPage, buffer.mSlice->mOffset, bytes, data);
    // Set after the copy, so that an upload that failed is tried again.
    buffer.mUploaded = version;
    return true;
}

bool GLDevice::Upload(AIndexBuffer& buffer, std::uint32_t vertexCount, std::uint32_t group) {
    const std::uint32_t version = buffer.mVersion;
    const bool current = buffer.mSlice && buffer.mUploaded == version && buffer.mSlice->mLink == mLink;
    // The stored indices serve if they are the original ones and all within the vertices, or were
    // cut for this very count. With a greatest index of 99, a draw with 80 vertices stores a cut
    // copy; a later one with 100 finds mCleanFor at 80 and stores the originals again.
    if (current && buffer.mMaxIndex < vertexCount && buffer.mCleanFor == 0)
        return true;
    if (current && buffer.mCleanFor == vertexCount)
        return true;
    std::uint32_t greatest = 0;
    const std::uint32_t* wide = buffer.mData.data();
    if (buffer.Source()) {
        // Two short indices share a word: 5 of them take 3 words.
        std::uint32_t* const made = Made(buffer.mSixteenBit ? (buffer.mCount + 1) / 2 : buffer.mCount);
        buffer.Make(made);
        wide = made;
    }
    const void* data = wide;
    const auto* const narrow = static_cast<const std::uint16_t*>(data);
    if (buffer.mSixteenBit)
        for (std::uint32_t i = 0; i < buffer.mCount; ++i)
            greatest = std::max<std::uint32_t>(greatest, narrow[i]);
    else
        for (std::uint32_t i = 0; i < buffer.mCount; ++i)
            greatest = std::max(greatest, wide[i]);
    buffer.mMaxIndex = greatest;
    buffer.mCleanFor = 0;
    // The cut copy is made of 32-bit indices, so the short form is kept only while nothing has to
    // be cut.
    buffer.mShort = buffer.mSixteenBit && greatest < vertexCount;
    std::vector<std::uint32_t> indices;
    if (greatest >= vertexCount) {
        indices.resize(buffer.mCount);
        for (std::uint32_t i = 0; i < buffer.mCount; ++i)
            indices[i] = buffer.mSixteenBit ? narrow[i] : wide[i];
        data = indices.data();
        // Primitives that reach beyond the vertices are cut out by the restart index.
        for (std::size_t i = 0; i < indices.size(); i += group) {
            // The last group may be incomplete. With groups of 3 and 4 vertices, 0 1 2 2 3 4 keeps
            // its first triangle, and the second becomes three restart indices.
            const auto first = indices.begin() + static_cast<std::ptrdiff_t>(i);
            const auto last = indices.begin() + static_cast<std::ptrdiff_t>(std::min(i + group, indices.size()));
            if (std::any_of(first, last, [&](std::uint32_t index) { return index >= vertexCount; }))
                std::fill(first, last, 0xFFFFFFFFu);
        }
        buffer.mCleanFor = vertexCount;
    }
    if (buffer.mCount == 0 || buffer.mCount > 0x3FFFFFFF)
        return false;
    const std::uint32_t bytes = buffer.mCount * (buffer.mShort ? 2 : 4);
    if (buffer.mSlice)
        Complete();
    if (!buffer.mSlice || buffer.mSlice->mLink != mLink || buffer.mSlice->mSize != bytes)
        buffer.mSlice = Allocate(bytes, 4);
    if (!buffer.mSlice)
        return false;
    glNamedBufferSubData(buffer.mSlice->mPage, buffer.mSlice->mOffset, bytes, data);
    buffer.mUploaded = version;
    return true;
}

const GLDevice::VertexInput* GLDevice::Input(AVertexBuffer& buffer) {
    std::array<std::uint32_t, 8> key{};
    const int streams = std::min(buffer.SubBufferCount(), 8);
    for (int i = 0; i < streams; ++i) {
        const AVertexFormat* format = buffer.SubBuffer(i)->VertexFormat();
        key[static_cast<std::size_t>(i)] = format ? format->Identity() : 0;
    }
    if (mLastInput && key == mLastInputKey)
        return mLastInput;
    // Entries of a map stay where they are when others are added, so mLastInput and the inputs
    // that waiting bodies point to remain valid.
    auto [found, isNew] = mInputs.try_emplace(key);
    VertexInput& input = found->second;
    if (isNew) {
        input = {};
        input.streams = streams;
        glCreateVertexArrays(1, &input.name);
        for (int i = 0; i < streams; ++i) {
            const AVertexFormat* format = buffer.SubBuffer(i)->VertexFormat();
            if (!format)
                continue;
            input.strides[i] = format->VertexSize() * 4;
            for (const Attribute& attribute : kAttributes) {
                const VertexField* field = format->Field(attribute.usage);
                // The first stream that has a usage provides it; later ones are ignored.
                if (!field || (input.fields >> attribute.location & 1))
                    continue;
                input.fields |= 1u << attribute.location;
                const std::uint32_t offset = field->Offset * 4;
                if (attribute.integer) {
                    // Keeps whole numbers as they are; the other call would turn them into floats.
                    glVertexArrayAttribIFormat(input.name, attribute.location, 2, GL_UNSIGNED_INT, offset);
                } else {
                    // Types 0 to 3 are one to four floats. Type 4 is a colour in BGRA order,
                    // scaled to 0..1, type 5 four bytes that keep their values as floats, and 20
                    // stands for a single int, 21 for two. Offsets and sizes in the format count
                    // words, GL's count bytes.
                    GLint size = static_cast<GLint>(field->Type) + 1;
                    GLenum type = GL_FLOAT;
                    bool normalised = false;
                    if (field->Type == 4) {
                        size = GL_BGRA;
                        type = GL_UNSIGNED_BYTE;
                        normalised = true;
                    } else if (field->Type == 5) {
                        size = 4;
                        type = GL_UNSIGNED_BYTE;
                    } else if (field->Type == 6 || field->Type == 7) {
                        size = field->Type == 6 ? 2 : 4;
                        type = GL_SHORT;
                    } else if (field->Type >= 20) {
                        size = static_cast<GLint>(field->Type) - 19;
                        type = GL_INT;
                    }
                    glVertexArrayAttribFormat(input.name, attribute.location, size, type, normalised, offset);
                }
                // The binding has the stream's number, so Attach can exchange buffers without
                // describing the fields again.
                glVertexArrayAttribBinding(input.name, attribute.location, static_cast<GLuint>(i));
                glEnableVertexArrayAttrib(input.name, attribute.location);
            }
        }
    }
    mLastInputKey = key;
    return mLastInput = &input;
}

} // namespace VYR::Devices
