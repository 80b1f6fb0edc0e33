// Texts that entities draw for a job.

#include "capture/jobs/GsDrawContext.h"
#include "capture/jobs/GsTextProxy.h"
#include "drawables/primitives/GsTristrip.h"

bool GsCommonGeometry::text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                            const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
                            const double* advances) {
    const double sum =
        position.x + position.y + position.z + normal.x + normal.y + normal.z + direction.x + direction.y + direction.z;
    if (!std::isfinite(sum) || !text || !*text || !(length > 0 || length == -1) || isSkipped())
        return false;
    GsCapturedText captured(position, normal, direction, text, length, raw, style, advances);
    if (captured.typeface) {
        m_context.record(GsPtr<GsDrawable>(new GsTextProxy(std::move(*captured.typeface), faceLook(false))));
        return false;
    }
    curvePieceKind = kGlyph;
    captured.drawStrokes(*this, style, deviation(1, position));
    curvePieceKind = kOrdinary;
    return false;
}

void GsTextProxy::expand(GsDrawableList& drawables) {
    const std::vector<ZxGePoint3d> corners = m_text.triangles();
    if (corners.empty())
        return;
    const std::vector<int32_t> faces = GsTypefaceText::faceList(corners.size());
    const KvShellSource shell{uint32_t(corners.size()), corners.data(), uint32_t(faces.size()), faces.data()};
    if (GsPtr<GsTristrip> strip = makeTristrip(shell, false, m_look, nullptr, nullptr))
        drawables.emplace_back(strip.get());
}
