#include "capture/text/WideTextBuffer.h"

#include <cwchar>
#include <iterator>

WideTextBuffer::WideTextBuffer(const wchar_t* text, int length, bool borrow) {
    if (!text)
        return;
    if (length < -1) {
        borrow = true;
        length = -(length + 1);
    }
    m_length = length == -1 ? std::wcslen(text) : size_t(length);
    if (borrow) {
        m_text = text;
        return;
    }
    m_copy = m_inline;
    if (m_length + 1 > std::size(m_inline)) {
        m_heap.reset(new (std::nothrow) wchar_t[m_length + 1]);
        m_copy = m_heap.get();
    }
    if (m_copy) {
        std::wmemcpy(m_copy, text, m_length);
        m_copy[m_length] = 0;
    }
    m_text = m_copy;
}
