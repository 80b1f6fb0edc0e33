#pragma once

#include "host/ZxGeMatrix3d.h"

#include <cstdint>
#include <vector>

class GsModel;
class GsView;
class KV_Matrix;
class ZxDbExtents;

/// A walk over a model's scene for another module, with the transforms on the way to where it is. Lives as long as the
/// walk; main thread.
struct GsTraversalRequest {
    using Enter = bool (*)(void* userValue, uint64_t node, const ZxDbExtents& extents, uint32_t flags);
    using Leave = void (*)(void* userValue, uint64_t node);

    GsView* view = nullptr;
    void* userValue = nullptr;
    Enter enter = nullptr;
    Leave leave = nullptr;
    uint32_t flags = 0;
    uint32_t depth = 0;
    std::vector<ZxGeMatrix3d> transforms{ZxGeMatrix3d()};
    bool isIdentity = true; ///< of the last transform

    /// Applies the matrix before all others.
    void pushTransform(const KV_Matrix& matrix);
    void popTransform();
};
