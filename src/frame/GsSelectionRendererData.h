#pragma once

#include "host/ZxGePoint3d.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/IWorld.h"

#include <array>
#include <cstdint>
#include <vector>

class GsView;

/// What to pick: written by the picking thread, read by the draw thread until the pick is over.
class GsSelectionRendererData {
public:
    enum RegionKind : uint32_t {
        kUnknown = 0,
        kRectangleTouching = 1,
        kRectangleInside = 2,
        kPolygonTouching = 3,
        kPolygonInside = 4,
        kFence = 5,
    };

    std::array<double, 4> rect = {}; ///< the request's first, third, second and fourth number
    GsView* view = nullptr;
    std::vector<ZxGePoint3d> points; ///< in device pixels, or in the world
    uint32_t regionKind = kUnknown;
    std::array<bool, 3> flags = {}; ///< the request's own
    bool worldPoints = false;
    bool worldFlag = false;
    /// Only this world is searched; null for all.
    VYR::Objects::AutoPtr<VYR::Graphics::IWorld> subWorld;
};
