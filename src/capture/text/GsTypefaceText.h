#pragma once

#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiTextEngine.h"
#include "host/ZxGiTextStyle.h"
#include "render/text/TextStyle.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <vector>

// Texts of host entities, for both ways of capture: characters of typefaces are areas, those of shape fonts lines.

/// Where a text stands: from its own plane, baseline along x, into the model.
struct GsTextPlace {
    GsTextPlace(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                const ZxGiTextStyle& style);
    ZxGePoint3d at(double u, double v) const { return origin + x * u + y * v; }

    ZxGePoint3d origin;
    ZxGeVector3d x, y;
};

/// A text in a typeface with all that its layout needs, so that it can be laid out later and on any thread.
struct GsTypefaceText {
    /// The areas of the characters and lines, three corners for each triangle.
    std::vector<ZxGePoint3d> triangles() const;
    /// So many corners as the faces of a shell.
    static std::vector<int32_t> faceList(size_t corners);

    GsTextPlace place;
    std::wstring string;
    VYR::Text::TextStyle font;
    bool raw = false, vertical = false, underline = false, overline = false;
    std::vector<float> starts; ///< of the characters, where the host gives them
};

/// A text as an entity gives it. Main thread.
struct GsCapturedText {
    /// A length of -1 takes the whole text; the advances may be null.
    GsCapturedText(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                   const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style, const double* advances);

    /// For a style without a typeface: the host's engine gives the lines.
    template <typename Collector>
    void drawStrokes(Collector& collector, const ZxGiTextStyle& style, double deviation) const;

    GsTextPlace place;
    ZxGeVector3d normal;
    std::wstring string;
    bool raw;
    std::optional<GsTypefaceText> typeface; ///< empty when the font can't be used
};

template <typename Collector>
void GsCapturedText::drawStrokes(Collector& collector, const ZxGiTextStyle& style, double deviation) const {
    struct Strokes {
        Collector& collector;
        const GsCapturedText& text;
        double size, width, slant;
    } strokes{collector, *this, style.textSize(), style.xScale(), std::tan(style.obliquingAngle())};
    ZxGiTextEngine::create()->tessellate(
        style, string.c_str(), int32_t(string.size()), raw, deviation / std::max(1e-9, strokes.size), &strokes,
        [](int32_t contours, const int32_t* counts, const ZxGePoint3d* points, void* context) {
            const Strokes& s = *static_cast<Strokes*>(context);
            std::vector<ZxGePoint3d> line;
            for (int32_t c = 0; c < contours; points += counts[c++]) {
                line.clear();
                for (int32_t i = 0; i < counts[c]; ++i)
                    line.push_back(s.text.place.at((points[i].x * s.width + points[i].y * s.slant) * s.size,
                                                   points[i].y * s.size));
                s.collector.polylineWithNormal(uint32_t(line.size()), line.data(), &s.text.normal, -1);
            }
        });
}
