#pragma once

#include <cstddef>

/// Blocks that insert others multiply: forty small ones can come to more things than any machine gets through. Whoever
/// walks through a scene counts what lies in one entity of the drawing, each thing once for each that is around it, and
/// leaves out what comes behind the limit. Deep nesting, of which drawings have little, reaches it with fewer things
/// than large arrays. On the walk, main thread.
class GsExpansion {
public:
    /// For one entity.
    static constexpr size_t kMost = 8'000'000;
    /// Entities that come to less show whatever the others take.
    static constexpr size_t kSmall = kMost / 100;

    /// The walk has come to the next entity of the drawing.
    void beginEntity() noexcept { m_count = 0; }
    /// Whether the walk may go into something inside the entity.
    bool goesOn(size_t around) noexcept {
        if (m_count <= kMost)
            m_count += around;
        return m_count <= kMost;
    }
    bool isSmall() const noexcept { return m_count <= kSmall; }

private:
    size_t m_count = 0;
};
