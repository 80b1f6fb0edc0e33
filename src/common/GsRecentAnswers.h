#pragma once

#include <array>
#include <cstddef>

/// The last few answers to a question that is asked over and over with the same key, the latest looked at first. No
/// lock: one for each thread.
template <typename Key, typename Answer, size_t Count = 4>
class GsRecentAnswers {
public:
    /// Makes the answer from the key when it isn't known any more.
    template <typename Make>
    const Answer& get(const Key& key, Make make) {
        for (size_t i = 0; i < m_used; ++i) {
            const size_t place = (m_latest + Count - i) % Count;
            if (m_entries[place].key == key) {
                m_latest = place;
                return m_entries[place].answer;
            }
        }
        Answer answer = make(key);
        m_latest = (m_latest + 1) % Count;
        m_used += m_used < Count;
        m_entries[m_latest] = {key, std::move(answer)};
        return m_entries[m_latest].answer;
    }

private:
    struct Entry {
        Key key{};
        Answer answer{};
    };
    std::array<Entry, Count> m_entries{};
    size_t m_latest = Count - 1;
    size_t m_used = 0;
};
