#pragma once

#include <cstdint>
#include <optional>

class GsNodeInstance;

/// The marker that an entity around a place gives to all that it draws there; none when there is none. What a block
/// holds serves for every insert of it, and keeps its own markers. Main thread.
std::optional<int64_t> findOuterMarker(const GsNodeInstance& place);
