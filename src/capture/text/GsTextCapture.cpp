// Texts of host entities: characters of typefaces become faces, those of shape fonts lines.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/text/itemizeTextScripts.h"
#include "capture/text/parseTextControlCodes.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbSymbolTable.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiContext.h"
#include "host/ZxGiTextEngine.h"
#include "host/ZxGiTextStyle.h"
#include "render/text/TextLayout.h"
#include "render/text/TextUtilities.h"
#include "windows/TextServices.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <numbers>

namespace {

/// Where a text stands: from its own plane, baseline along x, into the model.
struct TextPlace {
    ZxGePoint3d origin;
    ZxGeVector3d x, y;

    TextPlace(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
              const ZxGiTextStyle& style)
        : origin(position), x(direction.normal()), y(normal.normal().crossProduct(x).normal()) {
        if (style.isBackward())
            x = x * -1.0;
        if (style.isUpsideDown())
            y = y * -1.0;
    }
    ZxGePoint3d at(double u, double v) const { return origin + x * u + y * v; }
};

VYR::Text::TextStyle renderStyle(const ZxGiTextStyle& style, const std::wstring& typeface, bool bold, bool italic) {
    VYR::Text::TextStyle made;
    made.FontName = typeface;
    made.Weight = bold ? 700 : 400;
    made.Italic = italic;
    made.WidthFactor = float(style.xScale());
    made.Tracking = float(style.trackingPercent());
    made.Oblique = float(style.obliquingAngle() * 180 / std::numbers::pi);
    made.StrikeOut = style.isThirdLineOn();
    made.Height = VYR::Text::TextUtilities::CapHeightToHeight(made, float(style.textSize()));
    return made;
}

} // namespace

bool GsGeometryCollector::text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                               const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
                               const double* advances) {
    if (!text || !*text || !beginPrimitive() || !target())
        return false;
    std::wstring string(text, std::min(size_t(uint32_t(length)), std::wcslen(text)));
    TextPlace place(position, normal, direction, style);
    std::wstring typeface;
    uint8_t bold = 0, italic = 0;
    int32_t charset = 0;
    ZxGiFontPitch pitch = kPitchDefault;
    ZxGiFontFamily family = kFamilyDoNotCare;
    style.font(typeface, bold, italic, charset, pitch, family);
    if (typeface.empty()) {
        struct Strokes {
            GsGeometryCollector& collector;
            const TextPlace& place;
            const ZxGeVector3d& normal;
            double size, width, slant;
        } strokes{*this, place, normal, style.textSize(), style.xScale(), std::tan(style.obliquingAngle())};
        curvePieceKind = kGlyph;
        ZxGiTextEngine::create()->tessellate(
            style, string.c_str(), int32_t(string.size()), raw, deviation(1, position) / std::max(1e-9, strokes.size),
            &strokes, [](int32_t contours, const int32_t* counts, const ZxGePoint3d* points, void* context) {
                const Strokes& s = *static_cast<Strokes*>(context);
                std::vector<ZxGePoint3d> line;
                for (int32_t c = 0; c < contours; points += counts[c++]) {
                    line.clear();
                    for (int32_t i = 0; i < counts[c]; ++i)
                        line.push_back(
                            s.place.at((points[i].x * s.width + points[i].y * s.slant) * s.size, points[i].y * s.size));
                    s.collector.polylineWithNormal(uint32_t(line.size()), line.data(), &s.normal, -1);
                }
            });
        m_pending.tessellateWithLinetype();
        curvePieceKind = kOrdinary;
        linetypeDecision = kUndecided;
        return false;
    }

    if (!(style.loadStyleRec(nullptr) & 1))
        return false;
    // The renderer places characters as they come.
    if (std::ranges::any_of(windows::ScriptItemize(string), &windows::ScriptItem::rightToLeft))
        itemizeTextScripts(string);
    VYR::Text::TextStyle font = renderStyle(style, typeface, bold, italic);
    bool underline = style.isUnderlined(), overline = style.isOverlined();
    std::vector<float> starts;
    if (raw && advances) {
        float at = 0;
        for (size_t i = 0; i < string.size(); ++i) {
            starts.push_back(at);
            at += float(advances[i]);
        }
    }
    std::vector<ZxGePoint3d> corners;
    double along = 0;
    for (bool more = true; more && !string.empty();) {
        font.Underline = underline;
        font.Overline = overline;
        auto count = int32_t(string.size());
        uint32_t resume = 0;
        more = !raw && parseTextControlCodes(string.data(), count, resume, style.isVertical(), underline, overline);
        const VYR::Text::TextLayout layout(font, string.c_str(), more ? int32_t(std::wcslen(string.c_str())) : count,
                                           true, true, 1, starts.empty() ? nullptr : &starts);
        for (const auto& glyph : layout.Glyphs())
            for (const auto& corner : glyph.Triangles)
                corners.push_back(place.at(along + corner.x, corner.y));
        along += layout.Advance();
        if (more)
            string.erase(0, resume);
    }
    if (corners.empty())
        return false;
    std::vector<int32_t> faces;
    for (int32_t i = 0; i + 2 < int32_t(corners.size()); i += 3)
        faces.insert(faces.end(), {3, i, i + 1, i + 2});
    curvePieceKind = kGlyph;
    shell(uint32_t(corners.size()), corners.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr, nullptr,
          false);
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
