/*
 * Counts how high bodies are piled in each cell of a coarse grid over the picture. Add projects
 * the box to a rectangle of cells, answers the highest count found there and raises the whole
 * rectangle to one more, so the answers depend on the order of calls.
 */
#include "render/device/AreaLayers.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

int AreaLayers::Add(const float box[6], const Matrix4<double>& toClip) {
    constexpr double kSameDepth = 1e-7;
    const auto& m = toClip.m;
    if (m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0 && m[3][3] == 1 &&
        std::abs(m[0][2]) * (box[3] - box[0]) + std::abs(m[1][2]) * (box[4] - box[1]) +
                std::abs(m[2][2]) * (box[5] - box[2]) <
            kSameDepth)
        return 0; // most drawings are looked at like this
    // Starts reversed but limited to the picture, so that a box wholly to the right keeps low[0]
    // at 1 and counts as outside.
    double low[3] = {1, 1, 1}, high[3] = {-1, -1, 0};
    for (int corner = 0; corner < 8; ++corner) {
        const double p[4] = {box[corner & 1 ? 3 : 0], box[corner & 2 ? 4 : 1], box[corner & 4 ? 5 : 2], 1};
        double place[4] = {};
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                place[column] += p[row] * m[row][column];
        for (int axis = 0; axis < 3; ++axis) {
            // What reaches behind the eye may show anywhere.
            const bool isBehind = !(place[3] > 0);
            low[axis] = std::min(low[axis], isBehind ? -1 : place[axis] / place[3]);
            high[axis] = std::max(high[axis], isBehind ? 1 : place[axis] / place[3]);
        }
    }
    const bool isOutside = low[0] >= 1 || low[1] >= 1 || high[0] <= -1 || high[1] <= -1; // or nowhere
    if (isOutside || high[2] - low[2] < kSameDepth)
        return 0;
    // 0.999 keeps the far edge in the last cell: 1 gives 127, 0 gives 64, -1 gives 0.
    const auto cell = [](double at) { return static_cast<int>(std::clamp((at + 1) / 2, 0.0, 0.999) * kCells); };
    const int left = cell(low[0]), right = cell(high[0]), bottom = cell(low[1]), top = cell(high[1]);
    int below = 0;
    for (int y = bottom; y <= top; ++y)
        below = std::max<int>(below, *std::max_element(&mTop[y * kCells + left], &mTop[y * kCells + right] + 1));
    // A rectangle over piles of 2 and 5 answers 5 and holds 6 everywhere afterwards; counts stop
    // at 255.
    for (int y = bottom; y <= top; ++y)
        std::fill(&mTop[y * kCells + left], &mTop[y * kCells + right] + 1,
                  static_cast<std::uint8_t>(std::min(below + 1, 255)));
    return below;
}

} // namespace VYR::Devices
