// Texts of host entities: characters of typefaces become faces, those of shape fonts lines.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/text/GsTypefaceText.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbSymbolTable.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiContext.h"
#include "host/ZxGiTextStyle.h"

bool GsGeometryCollector::text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                               const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
                               const double* advances) {
    if (!text || !*text || !beginPrimitive() || !target())
        return false;
    const GsCapturedText captured(position, normal, direction, text, length, raw, style, advances);
    curvePieceKind = kGlyph;
    if (!captured.typeface) {
        captured.drawStrokes(*this, style, deviation(1, position));
        m_pending.tessellateWithLinetype();
        linetypeDecision = kUndecided;
    } else if (const std::vector<ZxGePoint3d> corners = captured.typeface->triangles(); !corners.empty()) {
        const std::vector<int32_t> faces = GsTypefaceText::faceList(corners.size());
        shell(uint32_t(corners.size()), corners.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr, nullptr,
              false);
    }
    curvePieceKind = kOrdinary;
    return false;
}

bool GsGeometryCollector::textStandardStyle(const ZxGePoint3d& position, const ZxGeVector3d& normal,
                                            const ZxGeVector3d& direction, double height, double widthFactor,
                                            double oblique, const wchar_t* string) {
    const ZxGiContext* context = draw().context();
    const ZxDbDatabase* database = context ? context->database() : nullptr;
    ZxDbTextStyleTable* table = nullptr;
    if (!database || database->getSymbolTable(table, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return false;
    ZxDbObjectId id;
    const Quor::ErrorStatus found = table->getIdAt(L"STANDARD", id);
    table->close();
    if (found != Quor::ErrorStatus::eOk)
        return false;
    ZxGiTextStyle style;
    if (fromZxDbTextStyle(style, id) == Quor::ErrorStatus::eOk) {
        style.setBackward(false);
        style.setUpsideDown(false);
    }
    style.setTextSize(height);
    style.setXScale(widthFactor);
    style.setObliquingAngle(oblique);
    return text(position, normal, direction, string, -1, false, style, nullptr);
}
