#pragma once

#include <cstdint>
#include <vector>

/// The drawings of tones that sketch patterns are made of, for hosts that bring none: pencil, crossed lines, dots and
/// woodcut. Values; any thread.
struct GsSketchTone {
    int size = 0;                 ///< the picture is square and repeats
    std::vector<uint32_t> pixels; ///< 0xFFVVVVVV: black ink on white paper

    /// Of the four patterns, in their order; the tones go from 0, the lightest, to 7.
    static GsSketchTone of(int pattern, int tone);
};
