#pragma once

#include "capture/jobs/GsRegenProxy.h"
#include "capture/text/GsTextRuns.h"

/// A text in a typeface whose runs are measured and placed later. Filled on the main thread, expanded on any other.
class GsTextProxy final : public GsRegenProxy {
public:
    GsTextProxy(GsTextRuns runs, int64_t marker, uint32_t selectionFlags, uint32_t primitiveFlags)
        : m_runs(std::move(runs)), m_marker(marker), m_selectionFlags(selectionFlags),
          m_primitiveFlags(primitiveFlags) {}
    void expand(GsDrawableList& drawables) override;

private:
    const GsTextRuns m_runs;
    const int64_t m_marker;
    const uint32_t m_selectionFlags, m_primitiveFlags;
};
