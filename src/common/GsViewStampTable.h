#pragma once

#include <cstdint>

class GsView;

/// Tells since when each view has been waiting for an update. One table for the process, any thread.
namespace GsViewStampTable {
/// Gives the view a new stamp.
void touch(const GsView* view);
void remove(const GsView* view);
/// 0 for a view that isn't listed.
uint64_t stampOf(const GsView* view);
} // namespace GsViewStampTable
