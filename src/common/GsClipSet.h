#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class ZxGeEntity3d;

/// Geometry that content is cut at. Part of a view's state; sets inside each other and the draw thread share what never
/// changes.
struct GsClipSet {
    bool enabled = false;
    /// Tells sets that cut differently apart, also when the same boundary has moved; 0 for one that cuts nothing.
    uint64_t signature = 0;
    std::vector<std::shared_ptr<const ZxGeEntity3d>> entities;
};
