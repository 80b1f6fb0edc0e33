#pragma once

#include <atomic>
#include <cstdint>

class GsView;

/// Tells since when each view has been waiting for an update. One table for the process, any thread.
namespace GsViewStampTable {
/// A view's place in the table; member of the view.
class Entry {
public:
    explicit Entry(const GsView* view);
    ~Entry();
    Entry(const Entry&) = delete;
    /// Gives the view a new stamp.
    void touch();

private:
    const GsView* m_view;
    std::atomic<uint64_t>& m_stamp;
};
/// 0 for a view that is gone or never was touched.
uint64_t stampOf(const GsView* view);
} // namespace GsViewStampTable
