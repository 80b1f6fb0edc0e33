/*
 * Reads and writes the font of a text style as one group of six values, so callers never get or
 * change just one of them.
 */
#include "host/ZxGiTextStyle.h"

// Overwrites all six outputs; both flags arrive as 0 or 1.
void ZxGiTextStyle::font(std::wstring& typeface, uint8_t& bold, uint8_t& italic, int32_t& charset, ZxGiFontPitch& pitch,
                         ZxGiFontFamily& family) const {
    typeface = m_typeface;
    bold = m_bold;
    italic = m_italic;
    charset = m_charset;
    pitch = m_pitch;
    family = m_family;
}

void ZxGiTextStyle::setFont(const std::wstring& typeface, bool bold, bool italic, int32_t charset, ZxGiFontPitch pitch,
                            ZxGiFontFamily family) {
    m_typeface = typeface;
    m_bold = bold;
    m_italic = italic;
    m_charset = charset;
    m_pitch = pitch;
    m_family = family;
}
