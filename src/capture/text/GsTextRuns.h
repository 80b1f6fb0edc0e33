#pragma once

#include "common/GsPtr.h"
#include "host/ZxGeMatrix3d.h"
#include "render/text/TextStyle.h"
#include "windows/LogFont.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class GsTextDrawable;
class ZxGiTextStyle;

// Texts of host entities, for both ways of capture: those in a typeface become text drawables, those in a shape font
// lines.

/// A text in a typeface as an entity gives it, with all that is needed to make drawables of it later and elsewhere.
struct GsTextRuns {
    /// Empty when the style has no typeface. A length of -1 takes the whole text; the starts of the characters may be
    /// null and count only for raw text. Main thread.
    static std::optional<GsTextRuns> make(const ZxGePoint3d& position, const ZxGeVector3d& normal,
                                          const ZxGeVector3d& direction, const wchar_t* text, int32_t length, bool raw,
                                          const ZxGiTextStyle& style, const double* starts, uint32_t drawFlags);

    /// Makes a drawable for each run, placed behind the one before.
    void draw(const std::function<void(GsPtr<GsTextDrawable>)>& add) const;

private:
    /// What has one look and font.
    struct Run {
        std::wstring text;
        VYR::Text::TextStyle style;
        std::vector<float> starts; ///< of its characters, when the host gave them
    };
    static std::vector<Run> inShownOrder(std::vector<Run> written);

    std::vector<Run> m_runs;
    ZxGePoint3d m_position;
    ZxGeVector3d m_normal, m_direction;
    uint32_t m_textFlags = 0, m_drawFlags = 0;
};

/// Shape fonts: from the frame of the host's text engine, in which a text of height 1 runs along x, into the model.
ZxGeMatrix3d shapeTextTransform(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                                const ZxGiTextStyle& style);
