#pragma once

#include "capture/text/GsTextRuns.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiTextEngine.h"
#include "host/ZxGiTextStyle.h"

/// Draws a text in a shape font: the lines of the host's text engine, moved to where the text stands, so that those of
/// many texts can share a mesh. Main thread.
template <typename Collector>
void drawShapeText(Collector& collector, const ZxGePoint3d& position, const ZxGeVector3d& normal,
                   const ZxGeVector3d& direction, const wchar_t* text, int32_t length, bool raw,
                   const ZxGiTextStyle& style) {
    if (style.textSize() == 0)
        return;
    struct Place {
        Collector& collector;
        const ZxGeMatrix3d matrix;
        const ZxGeVector3d normal;
        std::vector<ZxGePoint3d> points;
    } place{collector, shapeTextTransform(position, normal, direction, style), normal.normal(), {}};
    collector.curvePieceKind = Collector::kGlyph;
    ZxGiTextEngine::create()->tessellate(
        style, text, length, raw, 0.0, &place,
        [](int32_t contours, const int32_t* counts, const ZxGePoint3d* points, void* context) {
            auto& [collector, matrix, normal, moved] = *static_cast<Place*>(context);
            for (int32_t i = 0; i < contours; points += std::max(counts[i++], 0)) {
                if (counts[i] <= 0)
                    continue;
                moved.assign(points, points + counts[i]);
                for (ZxGePoint3d& point : moved)
                    point.transformBy(matrix);
                collector.polylineWithNormal(uint32_t(counts[i]), moved.data(), &normal, -1);
            }
        });
    collector.curvePieceKind = Collector::kOrdinary;
}
