#pragma once

#include "capture/text/GsTextRuns.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiTextEngine.h"

/// Draws a text in a shape font: the lines of the host's text engine, in a transform of their own. Main thread.
template <typename Collector>
void drawShapeText(Collector& collector, const ZxGePoint3d& position, const ZxGeVector3d& normal,
                   const ZxGeVector3d& direction, const wchar_t* text, int32_t length, bool raw,
                   const ZxGiTextStyle& style) {
    if (!collector.pushModelTransform(shapeTextTransform(position, normal, direction, style)))
        return;
    collector.curvePieceKind = Collector::kGlyph;
    ZxGiTextEngine::create()->tessellate(
        style, text, length, raw, 0.0, &collector,
        [](int32_t contours, const int32_t* counts, const ZxGePoint3d* points, void* context) {
            for (int32_t i = 0; i < contours; points += std::max(counts[i++], 0))
                if (counts[i] > 0)
                    static_cast<Collector*>(context)->polylineWithNormal(uint32_t(counts[i]), points, nullptr, -1);
        });
    collector.curvePieceKind = Collector::kOrdinary;
    collector.popModelTransform();
}
