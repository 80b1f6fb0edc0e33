/*
 * Works out where a text stands and how much room it takes. The extents are measured flat in the
 * text's own plane, widened there by adjustExtents() where characters are set apart, and then
 * carried into space by placement().
 */
#include "drawables/primitives/GsTextDrawable.h"

#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"

#include <algorithm>

using VYR::Text::TextUtilities;

GsTextDrawable::GsTextDrawable(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                               std::wstring text, uint32_t textFlags, const VYR::Text::TextStyle& style,
                               uint32_t drawFlags)
    : GsGeometry(drawFlags), m_position(position), m_normal(normal), m_direction(direction), m_text(std::move(text)),
      m_style(style), m_textFlags(textFlags) {}

ZxGeMatrix3d GsTextDrawable::placement() const {
    // The y axis follows from the other two: normal (0, 0, 1) and direction (1, 0, 0) give (0, 1,
    // 0).
    const ZxGeVector3d x = m_direction.normal(), z = m_normal.normal(), y = z.crossProduct(x).normal();
    ZxGeMatrix3d matrix;
    matrix.setCoordSystem(m_position, m_textFlags & kBackward ? x * -1.0 : x, m_textFlags & kUpsideDown ? y * -1.0 : y,
                          z);
    return matrix;
}

void GsTextDrawable::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    VYR::Objects::SBox2 box;
    // A text that can't be measured leaves the bounds empty.
    if (!TextUtilities::GetTextExtents(m_style, false, false, !(m_textFlags & kVertical), m_text.c_str(), 1, 1,
                                       VYR::Text::TextGlobalSetting::Misc[0] != 0, nullptr, &box))
        return;
    adjustExtents(box);
    const ZxGeMatrix3d place = placement();
    for (const float x : {box.minX, box.maxX})
        for (const float y : {box.minY, box.maxY}) {
            const ZxGePoint3d corner = place * ZxGePoint3d(x, y, 0);
            bounds.add(corner.x, corner.y, corner.z);
        }
}

// Adds only the space beyond the characters' own widths. Starts 0, 10, 25 with widths 8 and 12
// give 2 + 3 = 5; characters that overlap don't make the box smaller.
void GsBoundTextDrawable::adjustExtents(VYR::Objects::SBox2& box) const {
    const size_t count = std::min(m_starts.size(), text().size());
    float extra = count > 0 ? std::max(0.0f, m_starts[0]) : 0;
    for (size_t i = 1; i < count; ++i) {
        const float gap = m_starts[i] - m_starts[i - 1];
        extra += std::max(0.0f, gap - TextUtilities::GetCharWidthW(style(), false, false, text()[i - 1], 1));
    }
    // Vertical texts run downwards.
    if (textFlags() & kVertical)
        box.minY -= extra;
    else
        box.maxX += extra;
}
