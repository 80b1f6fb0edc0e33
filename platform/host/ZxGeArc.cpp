#include "host/ZxGeArc.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

bool ZxGeArc::isWholeTurn(double from, double to) { return std::abs(std::abs(to - from) - 2 * pi) <= 1e-9; }

double ZxGeArc::steadyDeviation(double deviation) {
    // A power of two, shifted so that round sizes of pixels lie in the middle of a step.
    return deviation > 0 ? std::exp2(std::floor(std::log2(deviation) + 0.5) - 0.5) : deviation;
}

void ZxGeArc::sampleParams(double from, double to, double radius, double deviation, ZxArray<double>& params) {
    constexpr double most = 10000;
    const double sweep = std::abs(to - from);
    double chords = most;
    if (deviation > 0) {
        // The arc rises by radius (1 - cos(step / 2)) above its chord, written so that small steps keep their digits.
        const double height = steadyDeviation(deviation) / (2 * std::abs(radius));
        const double step = 4 * std::asin(std::sqrt(std::min(height, 0.5)));
        chords = std::ceil(std::max(sweep / step, 8 * sweep / (2 * pi)) - 1e-9);
    }
    const int count = std::isfinite(sweep) && !std::isnan(chords) ? int(std::clamp(chords, 1.0, most)) : 1;
    params.clear();
    params.reserve(count + 1);
    for (int i = 0; i < count; ++i)
        params.append(from + (to - from) * i / count);
    params.append(to);
}

std::vector<double> ZxGeArc::monotonePieces(double alongMajor, double alongMinor, double from, double to) {
    std::vector<double> params{from};
    const double low = std::min(from, to), high = std::max(from, to);
    constexpr double turns = 1000; // more than any arc has
    if (high - low < turns * 2 * pi && (alongMajor != 0 || alongMinor != 0)) {
        const double top = std::atan2(alongMinor, alongMajor);
        for (double k = std::ceil((low - top) / pi); top + k * pi < high; ++k)
            if (top + k * pi > low)
                params.push_back(top + k * pi);
    }
    if (to < from)
        std::reverse(params.begin() + 1, params.end());
    params.push_back(to);
    return params;
}
