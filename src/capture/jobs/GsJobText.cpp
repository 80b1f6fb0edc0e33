// Texts that entities draw for a job.

#include "capture/jobs/GsDrawContext.h"
#include "capture/jobs/GsTextProxy.h"
#include "capture/text/drawShapeText.h"
#include "drawables/primitives/GsTextDrawable.h"

bool GsCommonGeometry::text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                            const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
                            const double* starts) {
    // One sum tests nine coordinates at once: a NaN or an infinity in any of them leaves the sum
    // non-finite, so bad geometry stops here, before runs are made.
    const double sum =
        position.x + position.y + position.z + normal.x + normal.y + normal.z + direction.x + direction.y + direction.z;
    if (!std::isfinite(sum) || !text || !*text || isSkipped())
        return false;
    if (auto runs =
            GsTextRuns::make(position, normal, direction, text, length, raw, style, starts, traits().drawFlags())) {
        const uint32_t primitiveFlags = traits().selectionGeom() ? uint32_t(GsGeometry::kSelectionOnly) : 0u;
        // The marker and flags are copied into the proxy now, because expand runs later and has no
        // access to these traits.
        m_context.record(GsPtr<GsDrawable>(new GsTextProxy(std::move(*runs), traits().currentSelectionMarker(),
                                                           traits().selectionFlags(), primitiveFlags)));
        return false;
    }
    // Reached when make gives no runs; the text is then drawn at once through this geometry
    // instead of being recorded.
    drawShapeText(*this, position, normal, direction, text, length, raw, style);
    return false;
}

void GsTextProxy::expand(GsDrawableList& drawables) {
    m_runs.draw([&](GsPtr<GsTextDrawable> run) {
        run->selectionMarker = m_marker;
        run->selectionFlags = m_selectionFlags;
        // Or-ed, so flags that the run already carries survive; the marker and selection flags
        // above are replaced.
        run->primitiveFlags |= m_primitiveFlags;
        drawables.emplace_back(run.get());
    });
}
