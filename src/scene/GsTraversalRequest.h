#pragma once

#include "host/QorInternalServices.h"
#include "host/ZxGeMatrix3d.h"
#include "scene/GsExpansion.h"

#include <cstdint>
#include <vector>

class GsSceneModel;
class GsViewState;
class KV_Matrix;

/// A walk over a model's scene for another module, with the transforms on the way to where it is. Lives as long as the
/// walk; main thread.
struct GsTraversalRequest {
    GsViewState* view = nullptr;
    void* userValue = nullptr;
    GsTraverseEnter enter = nullptr;
    GsTraverseLeave leave = nullptr;
    uint32_t flags = 0;
    uint32_t depth = 0;
    GsExpansion expansion;
    std::vector<ZxGeMatrix3d> transforms{ZxGeMatrix3d()};
    bool isIdentity = true; ///< of the last transform

    /// Walks the model as the view shows it.
    void begin(GsSceneModel& model);
    /// Applies the matrix before all others.
    void pushTransform(const KV_Matrix& matrix);
    /// Applies the matrix in place of all others.
    void pushPlace(const KV_Matrix& matrix);
    void popTransform();
    /// Back to the identity.
    void clearTransforms();
};
