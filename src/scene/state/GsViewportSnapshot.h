#pragma once

#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGeTol.h"
#include "host/ZxGsDCRect.h"
#include "scene/state/GsViewParameters.h"

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

/// What regenerations on other threads may know of a view. The view fills it at the start of a pass; every access holds
/// the mutex.
struct GsViewportSnapshot {
    mutable std::mutex mutex;

    /// Model transforms of the regeneration that runs; the last one is current.
    std::vector<ZxGeMatrix3d> modelTransforms{ZxGeMatrix3d()};
    ZxGeMatrix3d mirror;
    ZxGeMatrix3d viewing;
    ZxGeMatrix3d projection;
    ZxGeMatrix3d viewportDevice;
    GsViewParameters parameters;

    int64_t viewportId = 0;
    uint16_t windowId = 0;
    ZxDbObjectId viewportObjectId;
    ZxGsDCRect rect;
    ZxGsDCRect clippedRect;
    bool frontClipOn = false;
    bool backClipOn = false;
    double frontClipDistance = 0.0;
    double backClipDistance = 0.0;
    ZxGeTol tolerance;
    std::array<double, 6> pixelSizes{1, 1, 1, 1, 1, 1}; ///< by deviation kind
    double viewportSetting = 0.0;
    double curveResolution = 0.0;
    bool drawable = false;
};
