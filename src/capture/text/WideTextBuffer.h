#pragma once

#include <cstddef>
#include <memory>
#include <new>

/// The text argument of a text call: the caller's characters, or a copy that ends with a zero. Short copies need no
/// heap.
class WideTextBuffer {
public:
    /// A length of -1 measures the text; below -1 the text is borrowed and has -length - 1 characters.
    WideTextBuffer(const wchar_t* text, int length, bool borrow);
    WideTextBuffer(const WideTextBuffer&) = delete;
    WideTextBuffer& operator=(const WideTextBuffer&) = delete;

    /// False without a text, and when there was no memory for the copy.
    bool isValid() const { return m_text != nullptr; }
    const wchar_t* text() const { return m_text; }
    /// The copy, which may be rewritten in place; null for borrowed text.
    wchar_t* copy() const { return m_copy; }
    size_t length() const { return m_length; }

private:
    const wchar_t* m_text = nullptr;
    wchar_t* m_copy = nullptr;
    size_t m_length = 0;
    wchar_t m_inline[512];
    std::unique_ptr<wchar_t[]> m_heap;
};
