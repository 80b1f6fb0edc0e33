#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class ZxGeEntity3d;

/// Geometry that content is cut at: owned copies. Part of a view's state; the draw thread gets copies of its own.
class GsClipSet {
public:
    GsClipSet();
    GsClipSet(const GsClipSet& other);
    GsClipSet(GsClipSet&& other) noexcept;
    GsClipSet& operator=(GsClipSet other) noexcept;
    ~GsClipSet();

    bool enabled = false;
    /// Tells sets that cut differently apart, also when the same boundary has moved; 0 for one that cuts nothing.
    uint64_t signature = 0;
    std::vector<std::unique_ptr<ZxGeEntity3d>> entities;

};
