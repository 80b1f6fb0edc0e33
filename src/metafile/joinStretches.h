/*
 * Merges a list of stretches in place.
 */
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

/// Those that overlap or meet become one; ascending.
template <typename T>
void joinStretches(std::vector<std::pair<T, T>>& stretches) {
    std::ranges::sort(stretches);
    size_t count = 0;
    // Results overwrite the front, never ahead of the pair being read: {5, 7}, {1, 3}, {3, 4} end
    // as {1, 4}, {5, 7}.
    for (const auto& [from, to] : stretches)
        if (count > 0 && from <= stretches[count - 1].second)
            stretches[count - 1].second = std::max(stretches[count - 1].second, to);
        else
            stretches[count++] = {from, to};
    stretches.resize(count);
}
