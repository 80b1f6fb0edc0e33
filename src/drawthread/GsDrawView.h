#pragma once

#include <atomic>
#include <cstdint>

class GsView;

/// What the draw thread keeps for one host view. Made by the view and handed to its draw device; from then on the draw
/// thread's, which deletes it (GsDrawThread::eraseDrawView).
class GsDrawView {
public:
    explicit GsDrawView(GsView* hostView) : m_hostView(hostView) {}
    GsDrawView(const GsDrawView&) = delete;

    /// Null once the host view is gone.
    GsView* hostView() const { return m_hostView; }
    void unlinkHostView() { m_hostView = nullptr; }

    std::atomic<uint64_t> cameraStamp{0}; ///< of the last camera that the view posted

private:
    std::atomic<GsView*> m_hostView;
};
