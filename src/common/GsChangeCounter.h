#pragma once

#include <cstdint>

/// The process-wide change counter: whatever can change takes a stamp from it, and whoever depends on it compares
/// stamps later. Any thread.
namespace GsChangeCounter {
uint64_t current() noexcept;
/// Advances the counter and answers the new value.
uint64_t next() noexcept;
} // namespace GsChangeCounter
