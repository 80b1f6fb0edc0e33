#pragma once

#include <atomic>
#include <cstdint>

class GsView;

/// Tells since when each view has been waiting for an update. One table for the process, any thread.
namespace GsViewStampTable {
struct Stamp {
    uint64_t value = 0;
    std::atomic<bool> isDue = false; ///< the view has been touched since
};
/// A view's place in the table; member of the view.
class Entry {
public:
    explicit Entry(const GsView* view);
    ~Entry();
    Entry(const Entry&) = delete;
    /// Gives the view a new stamp, which is made when somebody asks for it: each new entity comes here.
    void touch() noexcept { m_stamp.isDue.store(true, std::memory_order_release); }

private:
    const GsView* m_view;
    Stamp& m_stamp;
};
/// 0 for a view that is gone or never was touched.
uint64_t stampOf(const GsView* view);
} // namespace GsViewStampTable
