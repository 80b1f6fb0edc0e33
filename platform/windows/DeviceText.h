#pragma once

#include "render/text/TextLayout.h"
#include "windows/DeviceContext.h"
#include "windows/TextServices.h"

namespace windows {
/// A text in a device context's font, as it is shown: pixels from the start of its baseline, y upwards, before it is
/// turned.
struct DeviceText {
    DeviceText(const DeviceContext::State& state, const std::wstring& text);

    std::vector<ShownRun> runs;
    VYR::Text::TextLayout layout; ///< of them all
    double origin;                ///< how high above the baseline the point lies at which the text is written

    /// On the device, for a text that is written at that point.
    std::pair<double, double> place(int x, int y, double across, double up) const;

private:
    double m_cosine, m_sine;
};
} // namespace windows
