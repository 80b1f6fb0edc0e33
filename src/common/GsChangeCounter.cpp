/*
 * One atomic count for all threads; current() answers 0 until next() first answers 1.
 */
#include "common/GsChangeCounter.h"

#include <atomic>

namespace {
std::atomic<uint64_t> counter{0};
}

uint64_t GsChangeCounter::current() noexcept { return counter.load(); }
uint64_t GsChangeCounter::next() noexcept { return counter.fetch_add(1) + 1; }
