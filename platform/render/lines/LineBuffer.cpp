#include "render/lines/LineBuffer.h"

#include "render/effects/IRenderEffect.h"
#include "render/geometry/Matrix4.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

LineBufferWrapper::LineBufferWrapper(LineBuffer* lines, LineStroke* stroke, EffectInstance* effect, SharedMatrix* world,
                                     Devices::IRenderItem* item)
    : mLines(lines), mStroke(stroke), mEffect(effect), mMatrix(world), mItem(item) {}
LineBufferWrapper::~LineBufferWrapper() = default;

template <class T>
StylizedLineItem<T>::StylizedLineItem(Devices::RenderItem* item, LineConnectivity*) {
    if (item)
        Copy(*item);
}

template <class T>
AutoPtr<LineBuffer> StylizedLineItem<T>::GenerateLineBuffer() {
    auto* mesh = dynamic_cast<IConsolidateableGeom*>(RenderGeometry());
    const int type = mesh ? mesh->PrimitiveType() : 0;
    if (type != int(kLineList) && type != int(kLineStrip))
        return nullptr;
    const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
    if (!reader)
        return nullptr;
    AutoPtr<LineBuffer> lines = new LineBuffer;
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

AutoPtr<LineBufferWrapper> WrapLine(Devices::IRenderItem* item) {
    Devices::RenderItem* ordinary = item ? item->Ordinary() : nullptr;
    if (!ordinary || !ordinary->RenderGeometry())
        return nullptr;
    const int type = ordinary->RenderGeometry()->PrimitiveType();
    if (type != int(kLineList) && type != int(kLineStrip))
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
