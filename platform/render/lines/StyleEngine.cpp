/*
 * Prepares wrapped lines for drawing and holds what strokes share in a view. SetView records the
 * pixel size and a stamp that tells when dots must be laid again. ColoredEffect hands out solid
 * effects from a cache, and Stylise turns a wrapped line into a render item, with line geometry
 * first and wide strokes over it where the pen is thicker than a pixel.
 */
#include "render/lines/StyleEngine.h"

#include <bit>
#include <map>

#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/WideLines.h"
#include "render/scene/ARenderNode.h"

namespace VYR::Graphics {

/// Effects in the colours of strokes, by effect, where the colour comes from, colour and smoothing, so that lines of
/// one look are drawn together.
struct StyleEngine::Colored {
    std::map<std::tuple<IRenderEffect*, int, std::uint32_t, bool>, AutoPtr<SolidEffectInstance>> Effects;
};

StyleEngine::StyleEngine() : mColored(new Colored) {}
StyleEngine::~StyleEngine() = default;

void StyleEngine::SetView(double pixelSize, const Matrix4<double>& toEye) {
    mPixelSize = pixelSize;
    // The stamp mixes the stepped dot size with the first two columns of the rotation, which tell
    // how directions lie on the screen. Moving the view changes neither. Entries are rounded to
    // eighths: 0.70 and 0.72 both give 6, 0.83 gives 7.
    mDotStamp = std::bit_cast<std::uint64_t>(DotSize());
    constexpr double kSteps = 8; // some degrees
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 2; ++column)
            mDotStamp = mDotStamp * 31 + static_cast<std::uint64_t>(std::llround(toEye.m[row][column] * kSteps));
}

namespace {

AVirtualDevice* DeviceOf(const EffectInstance* effect) {
    auto* made = effect ? dynamic_cast<ARenderEffect*>(effect->Effect()) : nullptr;
    return made ? made->Device() : nullptr;
}

} // namespace

AutoPtr<EffectInstance> StyleEngine::ColoredEffect(EffectInstance* pattern, std::uint32_t color) {
    AVirtualDevice* device = DeviceOf(pattern);
    static const UString* const solidName = Intern(L"Stock_Solid");
    IRenderEffect* solid = device ? device->Caches()->Effects()->Find(solidName) : nullptr;
    if (!solid)
        return pattern;
    const auto* line = dynamic_cast<SolidEffectInstance*>(pattern);
    const bool smooth = line && line->AntialiasEnabled();
    // A colour of its own makes source 0. Without one, source 2 is kept if the pattern has it, and
    // anything else becomes 1.
    const int source = color ? 0 : line && line->ColorSource() == 2 ? 2 : 1;
    // Must come before the reference into the map is taken, which clearing would leave dangling.
    if (mColored->Effects.size() > 1000)
        mColored->Effects.clear();
    AutoPtr<SolidEffectInstance>& made = mColored->Effects[{solid, source, color, smooth}];
    if (!made) {
        AutoPtr<EffectInstance> instance = solid->CreateInstance();
        made = dynamic_cast<SolidEffectInstance*>(instance.Get());
        if (!made)
            return pattern;
        made->ColorSource(source);
        made->Color(float3(static_cast<float>(color >> 16 & 255) / 255, static_cast<float>(color >> 8 & 255) / 255,
                           static_cast<float>(color & 255) / 255));
        made->Opacity(static_cast<float>(color >> 24) / 255);
        made->AntialiasEnabled(smooth);
    }
    return made.Get();
}

AutoPtr<Devices::IRenderItem> StyleEngine::Stylise(LineBufferWrapper* line, SharedMatrix* world) {
    if (!line)
        return nullptr;
    const AutoPtr<Devices::RenderItem> item = new Devices::RenderItem(*line->RenderItem()->Ordinary());
    item->EffectInst(line->EffectInst());
    item->WorldMatrix(world);
    IRenderGeom* const drawn = item->RenderGeometry();
    // Pens up to one pixel count as none, so their lines stay lines.
    LineStroke* const pen = line->Stroke() && line->Stroke()->LineWeight() > 1 ? line->Stroke() : nullptr;
    AutoPtr<SimpleMesh> lines = line->IsPlain() ? dynamic_cast<SimpleMesh*>(drawn) : nullptr;
    if (!lines) {
        const bool havePens = pen && !pen->Widths().empty();
        lines = line->Lines() ? MakeLineMesh(DeviceOf(line->EffectInst()), *line->Lines(), havePens) : nullptr;
        if (!lines)
            return nullptr;
        const auto* source = dynamic_cast<SimpleMesh*>(drawn);
        if (source && !source->ModelBox())
            lines->EdgeBox(source->EdgeBox());
        // Symbols are picked where they show.
        if (source && line->Lines()->HaveSymbols() && line->KnowSegments())
            lines->PiecesOf(*source);
        else
            lines->PickedAs(drawn);
    }
    if (pen) {
        // Taken before `lines` is replaced: picking works on the geometry that the line came from,
        // not on the widened one.
        IRenderGeom* const picked = lines->PickedAs() ? lines->PickedAs() : lines.Get();
        const AutoPtr<SimpleMesh> wide = new WideLines(*lines, *pen);
        wide->PickedAs(picked);
        if (lines->EdgeBox())
            wide->EdgeBox(lines->EdgeBox());
        lines = wide;
    }
    item->RenderGeometry(lines.Get());
    return item.Get();
}

} // namespace VYR::Graphics
