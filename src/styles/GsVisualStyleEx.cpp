/*
 * Replaces a whole value or its text, moving the stamp on only when the contents differ.
 */
#include "styles/GsVisualStyleEx.h"

void GsVisualStyleEx::assign(const GsVisualStyleEx& other) {
    if (m_data.sharesWith(other.m_data))
        return;
    // Has to be compared before the data is overwritten below.
    if (!isEqual(other))
        m_stamp = GsChangeCounter::next();
    m_data = other.m_data;
}

void GsVisualStyleEx::setText(const std::wstring& text) {
    // Compared by content, because set() would take a newly made string with the same text for a
    // change.
    const auto& current = globalEffect().prop54Text;
    if (current ? *current == text : text.empty())
        return;
    set(&NetData::globalEffect, &GlobalEffectParaData::prop54Text,
        text.empty() ? nullptr : std::make_shared<const std::wstring>(text));
}
