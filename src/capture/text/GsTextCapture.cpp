// Texts of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/text/drawShapeText.h"
#include "drawables/primitives/GsTextDrawable.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbSymbolTable.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiContext.h"
#include "host/ZxGiTextStyle.h"
#include "scene/GsContainer.h"

#include <cmath>

// Tries runs of a typeface first and falls back to shapes. The result is false on every path, so
// it doesn't tell whether something was drawn.
bool GsGeometryCollector::text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                               const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
                               const double* starts) {
    // One NaN or infinity among the nine numbers makes the sum not finite, so one test covers them
    // all.
    const double sum =
        position.x + position.y + position.z + normal.x + normal.y + normal.z + direction.x + direction.y + direction.z;
    if (!text || !*text || !std::isfinite(sum) || !beginPrimitive() || !target())
        return false;
    // Only a style without a typeface yields nothing here. Runs that are empty still count, so
    // such a text isn't drawn as shapes instead.
    if (const auto runs =
            GsTextRuns::make(position, normal, direction, text, length, raw, style, starts, traits().drawFlags())) {
        runs->draw([this](GsPtr<GsTextDrawable> run) { add(std::move(run)); });
        return false;
    }
    drawShapeText(*this, position, normal, direction, text, length, raw, style);
    // Must follow drawShapeText, whose output is pending until then; after that the linetype is
    // open again for the next primitive.
    m_pending.tessellateWithLinetype();
    linetypeDecision = kUndecided;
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
    // Closed before the result is tested, so that both paths leave the table closed.
    table->close();
    if (found != Quor::ErrorStatus::eOk)
        return false;
    ZxGiTextStyle style;
    if (fromZxDbTextStyle(style, id) == Quor::ErrorStatus::eOk) {
        // The caller has no arguments for mirroring, so that of the record is dropped, while size,
        // width and slant are overwritten below.
        style.setBackward(false);
        style.setUpsideDown(false);
    }
    style.setTextSize(height);
    style.setXScale(widthFactor);
    style.setObliquingAngle(oblique);
    // A length of -1 takes the string up to its null, and control codes are obeyed because it
    // isn't raw.
    return text(position, normal, direction, string, -1, false, style, nullptr);
}
