/*
 * Prints the vertex and index buffers held by a mesh builder to standard output as text. The
 * vertex path goes from buffer to sub-buffer to vertex to field, and the vertex format decides how
 * the words of each field are read. Both paths map a buffer for reading, print it and unmap it; a
 * failed map prints an error and ends that buffer's dump.
 */
#include "rendernodes/meshes/GsMeshDump.h"

#include "rendernodes/meshes/GsMeshBuilder.h"

#include <cstdio>
#include <cstring>
#include <string>

using namespace VYR::Devices;

namespace {

std::string usageName(uint32_t usage) {
    static constexpr const char* names[] = {"P", "N", "UV", "TA", "BT", "Z", "ID", "C", "", "PS", "BI", "BW"};
    if (usage < std::size(names) && *names[usage])
        return names[usage];
    // The low byte 2 marks a texture coordinate set and the bits above hold its index, printed
    // from one: 0x102 gives U2, 0xF02 gives U16.
    if ((usage & 0xFF) == 2 && usage >= 0x102 && usage <= 0xF02)
        return "U" + std::to_string((usage >> 8) + 1);
    return "unknown";
}

template <typename T>
void printValues(const uint32_t* data, int count) {
    for (int i = 0; i < count; ++i) {
        T value;
        // Steps by the size of T, so bytes and 16-bit values packed into one word come out one by
        // one.
        std::memcpy(&value, reinterpret_cast<const char*>(data) + sizeof(T) * i, sizeof(T));
        const char* separator = i ? " " : "(";
        if constexpr (std::is_same_v<T, float>)
            std::printf("%s%g", separator, double(value));
        else
            std::printf("%s%d", separator, int(value));
    }
    std::printf(")");
}

void printField(const VertexField& field, const uint32_t* vertex) {
    // The offset counts 32-bit words, not bytes, because it is added to a word pointer.
    const uint32_t* data = vertex + field.Offset;
    // Types 0 to 3 hold one to four floats, as 20 to 23 hold one to four integers: type 22 prints
    // three.
    if (field.Type <= 3)
        printValues<float>(data, int(field.Type) + 1);
    else if (field.Type <= 5)
        printValues<uint8_t>(data, 4);
    else if (field.Type <= 7)
        printValues<uint16_t>(data, field.Type == 6 ? 2 : 4);
    else if (field.Type >= 20 && field.Type <= 23)
        printValues<int32_t>(data, int(field.Type) - 19);
    else
        std::printf("unknown type at offset %d", int(field.Offset));
}

} // namespace

void GsMeshDump::dumpVertexBuffers(const GsMeshBuilder& builder) {
    if (AVertexBuffer* buffer = builder.vertexBuffer())
        for (int i = 0; i < buffer->SubBufferCount(); ++i)
            dumpVertexBuffer(*buffer->SubBuffer(i), i);
}

void GsMeshDump::dumpVertexBuffer(AVertexBuffer& buffer, int number) {
    std::printf("Vertex Buffer %d (%d vertices):\n", number, int(buffer.VertexCount()));
    const auto* vertex = static_cast<const uint32_t*>(buffer.MapRead());
    if (!vertex) {
        std::printf("\tERROR: cannot map.\n");
        return;
    }
    // The vertex size is a stride in words too.
    for (uint32_t v = 0; v < buffer.VertexCount(); ++v, vertex += buffer.VertexSize()) {
        const char* separator = "";
        for (const VertexField& field : buffer.VertexFormat()->Fields()) {
            std::printf("%s%s", separator, usageName(field.Usage).c_str());
            printField(field, vertex);
            separator = " / ";
        }
        std::printf("\n");
    }
    buffer.Unmap();
}

void GsMeshDump::dumpIndexBuffer(const GsMeshBuilder& builder) {
    AIndexBuffer* buffer = builder.indexBuffer();
    if (!buffer) {
        std::printf("No index Buffer.\n");
        return;
    }
    std::printf("%d-bit Index Buffer (%d indices):", buffer->Is32Bit() ? 32 : 16, int(buffer->IndexCount()));
    // The mapping must last until the loop is done with At.
    if (!buffer->MapRead()) {
        std::printf("\tERROR: cannot map.\n");
        return;
    }
    for (uint32_t i = 0; i < buffer->IndexCount(); ++i)
        std::printf(" %d", int(buffer->At(i)));
    buffer->Unmap();
    std::printf("\n");
}
