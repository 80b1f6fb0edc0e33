/*
 * Gives lines or points a pen while leaving their buffers as they are, and finds for each line the
 * ones that it joins. The pen goes along when a mesh is copied or gets new buffers. Neighbours are
 * searched for at the first request and kept, in the mesh itself or in a holder attached to it.
 * ShareNeighbours has to come before that request, or the mesh keeps the result to itself.
 */
#include "render/lines/WideLines.h"

#include "render/device/Caches.h"
#include "render/meshes/MeshReader.h"

namespace VYR::Graphics {

AutoPtr<AVertexFormat> WithNumber(const AVertexFormat& format, std::uint32_t usage) {
    std::vector<VertexField> fields = format.Fields();
    fields.emplace_back(0, usage, format.VertexSize(), 0);
    return FormatCache().Acquire(fields);
}

WideLines::WideLines(const SimpleMesh& lines, LineStroke& pen) : SimpleMesh(lines), mPen(&pen) {}
WideLines::WideLines(const SimpleMesh& lines, LineStroke& pen, AIndexBuffer* neighbours) : WideLines(lines, pen) {
    mNeighbours = neighbours;
}

// mNeighbours isn't handed on, as it numbers vertices of the old buffers.
AutoPtr<SimpleMesh> WideLines::WithBuffers(AVertexBuffer* vertices, AIndexBuffer* indices, std::vector<Item> items) {
    const AutoPtr<SimpleMesh> lines = SimpleMesh::WithBuffers(vertices, indices, std::move(items));
    return new WideLines(*lines, *mPen);
}

namespace {

struct SharedNeighbours : ARefCounted {
    AutoPtr<AIndexBuffer> Found;
};
const UString* const theShared = Intern(L"SharedNeighbours");

} // namespace

AIndexBuffer* WideLines::Neighbours() {
    if (mNeighbours)
        return mNeighbours.Get();
    auto* const shared = static_cast<SharedNeighbours*>(RefCountedAttachment(theShared));
    if (!shared)
        mNeighbours = FindNeighbours();
    else if (mNeighbours = shared->Found; !mNeighbours)
        mNeighbours = shared->Found = FindNeighbours();
    return mNeighbours.Get();
}

void WideLines::ShareNeighbours(SimpleMesh& lines) {
    lines.SetRefCountedAttachment(theShared, AutoPtr<SharedNeighbours>(new SharedNeighbours).Get());
}

AutoPtr<AIndexBuffer> WideLines::FindNeighbours() const {
    constexpr std::uint32_t kNone = ~0u;
    const MeshReader mesh(mVertices.Get(), mIndices.Get());
    if (!mesh)
        return nullptr;
    const int type = PrimitiveType();
    const std::uint32_t elements = mesh.ElementCount();
    const std::uint32_t count = type == kPointList ? elements : type == kLineStrip ? elements - 1 : elements / 2;
    std::vector<std::uint32_t> found(std::size_t(count) * 4, kNone);
    const auto link = [&](std::uint32_t before, std::uint32_t after) {
        found[before * 4 + 3] = found[after * 4 + 2];
        found[after * 4] = found[before * 4 + 1];
    };
    const auto areOnePlace = [&](std::uint32_t a, std::uint32_t b) {
        return a == b || mesh.Position(a) == mesh.Position(b);
    };
    // Lines that follow one another make a row. Those of several things may meet, and make none.
    std::uint32_t first = kNone, last = kNone;
    // Joins the two ends of a row that comes back to its start. A single line has nothing to join,
    // and before the first row both numbers are kNone, which is no index.
    const auto closeRow = [&] {
        if (first != last && areOnePlace(found[first * 4 + 1], found[last * 4 + 2]))
            link(last, first);
    };
    if (type == kPointList)
        for (std::uint32_t i = 0; i < count; ++i)
            std::fill_n(&found[std::size_t(i) * 4], 4, mesh.Vertex(i));
    else
        mesh.Segments(type, [&](std::uint32_t number, std::uint32_t a, std::uint32_t b) {
            const std::uint32_t end = last == kNone ? kNone : found[last * 4 + 2];
            // With items, only a shared vertex joins lines; without them an equal position is
            // enough. A line without length inside a row is passed over: its slots stay kNone, and
            // the next line joins the one before it.
            const bool goesOn = end != kNone && (end == a || (!HasItems() && areOnePlace(end, a)));
            if (goesOn && areOnePlace(a, b))
                return true;
            const std::uint32_t own[] = {a, a, b, b};
            std::copy(own, own + 4, &found[std::size_t(number) * 4]);
            if (goesOn) {
                link(last, number);
            } else {
                closeRow();
                first = number;
            }
            last = number;
            return true;
        });
    closeRow();
    // At most 0xFFFF vertices leave 0xFFFF itself unused as a number, so kNone, cut to 16 bits,
    // still differs from every vertex.
    const bool areShort = mesh.VertexCount() <= 0xFFFF;
    const std::vector<std::uint16_t> narrow(found.begin(), areShort ? found.end() : found.begin());
    return new AIndexBuffer(static_cast<std::uint32_t>(found.size()), areShort,
                            areShort ? static_cast<const void*>(narrow.data()) : found.data(), 0, 3, 2);
}

AutoPtr<SimpleMesh> CopyOfLines(const SimpleMesh& lines) {
    const auto* wide = dynamic_cast<const WideLines*>(&lines);
    return wide ? new WideLines(*wide) : new SimpleMesh(lines);
}

float WideLines::WidthOf(IRenderGeom* geometry) {
    const auto* lines = InterfaceOf<WideLines>(geometry);
    return lines ? static_cast<float>(lines->Pen().LineWeight()) : 0;
}

} // namespace VYR::Graphics
