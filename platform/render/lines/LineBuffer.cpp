#include "render/lines/LineBuffer.h"

#include <algorithm>
#include <numeric>
#include <tuple>

#include "render/effects/IRenderEffect.h"
#include "render/geometry/Matrix4.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

LineBufferWrapper::LineBufferWrapper(LineBuffer* lines, LineStroke* stroke, EffectInstance* effect, SharedMatrix* world,
                                     Devices::IRenderItem* item)
    : mLines(lines), mStroke(stroke), mEffect(effect), mMatrix(world), mItem(item) {}
LineBufferWrapper::~LineBufferWrapper() = default;

/// Points are dots of lines: as wide as these are.
static bool IsOfLines(int type) { return type == int(kPointList) || type == int(kLineList) || type == int(kLineStrip); }

template <class T>
StylizedLineItem<T>::StylizedLineItem(Devices::RenderItem* item, LineConnectivity*) {
    if (item)
        Copy(*item);
}

template <class T>
AutoPtr<LineBuffer> StylizedLineItem<T>::GenerateLineBuffer() {
    auto* mesh = dynamic_cast<IConsolidateableGeom*>(RenderGeometry());
    const int type = mesh ? mesh->PrimitiveType() : 0;
    if (!IsOfLines(type))
        return nullptr;
    const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
    if (!reader)
        return nullptr;
    AutoPtr<LineBuffer> lines = new LineBuffer;
    if (type == int(kPointList)) {
        for (std::uint32_t i = 0; i < reader.ElementCount(); ++i)
            if (const std::uint32_t vertex = reader.Vertex(i); vertex < reader.VertexCount())
                lines->MoveTo(double3(reader.Position(vertex)));
        return lines->CurrentContour() < 0 ? nullptr : lines;
    }
    float3 end;
    std::uint32_t last = ~0u;
    reader.Segments(type, [&](std::uint32_t, std::uint32_t a, std::uint32_t b) {
        const float3 from = reader.Position(a), to = reader.Position(b);
        if (lines->CurrentContour() < 0 || (a != last && !(from == end)))
            lines->MoveTo(double3(from));
        lines->LineTo(double3(to));
        end = to;
        last = b;
        return true;
    });
    return lines->CurrentContour() < 0 ? nullptr : lines;
}

template class StylizedLineItem<float>;

AutoPtr<LineBuffer> JoinSmoothly(const LineBuffer& lines) {
    constexpr std::uint32_t none = ~0u;
    constexpr double smooth = -0.7; // cosine between the ways from the joint
    // Two ends for each segment, the other one of an end is its number with the last bit turned.
    std::vector<double3> ends;
    for (int c = 0; c <= lines.CurrentContour(); ++c)
        for (std::size_t i = 1; i < lines.Contour(c).size(); ++i)
            if (!(lines.Contour(c)[i - 1] == lines.Contour(c)[i]))
                ends.insert(ends.end(), {lines.Contour(c)[i - 1], lines.Contour(c)[i]});

    const auto place = [&](std::uint32_t end) { return std::tie(ends[end].x, ends[end].y, ends[end].z); };
    std::vector<std::uint32_t> order(ends.size()), partner(ends.size(), none);
    std::iota(order.begin(), order.end(), 0u);
    std::sort(order.begin(), order.end(), [&](std::uint32_t a, std::uint32_t b) { return place(a) < place(b); });
    for (std::size_t i = 0, next; i < order.size(); i = next) {
        for (next = i + 1; next < order.size() && place(order[i]) == place(order[next]); ++next) {
        }
        if (next - i != 2)
            continue;
        const std::uint32_t a = order[i], b = order[i + 1];
        if (Dot(Normalize(ends[a ^ 1] - ends[a]), Normalize(ends[b ^ 1] - ends[b])) < smooth) {
            partner[a] = b;
            partner[b] = a;
        }
    }

    AutoPtr<LineBuffer> joined = new LineBuffer;
    std::vector<bool> taken(ends.size() / 2);
    const auto follow = [&](std::uint32_t end) {
        if (taken[end / 2])
            return;
        joined->MoveTo(ends[end]);
        for (; end != none && !taken[end / 2]; end = partner[end ^ 1]) {
            taken[end / 2] = true;
            joined->LineTo(ends[end ^ 1]);
        }
    };
    for (std::uint32_t end = 0; end < ends.size(); ++end)
        if (partner[end] == none)
            follow(end);
    for (std::uint32_t end = 0; end < ends.size(); ++end) // rings are left
        follow(end);
    return joined;
}

AutoPtr<LineBufferWrapper> WrapLine(Devices::IRenderItem* item) {
    Devices::RenderItem* ordinary = item ? item->Ordinary() : nullptr;
    if (!ordinary || !ordinary->RenderGeometry())
        return nullptr;
    const int type = ordinary->RenderGeometry()->PrimitiveType();
    if (!IsOfLines(type))
        return nullptr;
    AutoPtr<StylizedLineItem<float>> source = new StylizedLineItem<float>(ordinary, nullptr);
    AutoPtr<LineBuffer> lines = source->GenerateLineBuffer();
    if (!lines)
        return nullptr;
    AutoPtr<LineBufferWrapper> wrapper =
        new LineBufferWrapper(lines.Get(), new LineStroke, item->EffectInst(), item->WorldMatrix(), source.Get());
    wrapper->IsPlain(true);
    return wrapper;
}

} // namespace VYR::Graphics
