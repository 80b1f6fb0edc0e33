#pragma once

#include <cstdint>
#include <functional>

/// Open while an update, a pick or a regeneration is under way, in which the host's code is called back. What would
/// take away the ground that they stand on waits until the outermost scope ends, and then happens in the order of the
/// calls. Main thread; other threads open nothing.
class GsBusyScope {
public:
    GsBusyScope();
    ~GsBusyScope();
    GsBusyScope(const GsBusyScope&) = delete;

    static bool isOpen();
    /// Runs at once, or when the outermost scope ends.
    static void afterwards(std::function<void()> action);

    /// Member of what the host makes and deletes: what was made by a callback that is still running can go at once.
    class Birth {
    public:
        Birth();
        /// Whether anything under way may be using the object.
        bool isInUse() const;

    private:
        uint64_t m_outermost;
        int32_t m_depth;
    };
};
