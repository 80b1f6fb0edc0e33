#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/SelectionContext.h"
#include "render/traversal/SelectionStage.h"
#include "worlds/GsSelectionRegions.h"

#include <array>

class GsDrawDevice;
class GsObjectManager;
class GsSelectionRendererData;
class GsTsSelectionDeque;
struct ZxQorSelectionRequest;

/// Searches a world for what lies in a region. Each draw view has one, made by its first pick; draw thread.
class GsDrawSelector {
public:
    explicit GsDrawSelector(VYR::Devices::AVirtualDevice* device);
    GsDrawSelector(const GsDrawSelector&) = delete;

    /// Left, top, right, bottom of the visible region in pixels, and what of the viewport lies left of and above it.
    void setWindow(const std::array<float, 4>& window, const std::array<float, 2>& hidden) {
        m_window = window;
        m_hidden = hidden;
    }
    /// What the planes cut away isn't found; null: all is there.
    void setClippingPlanes(VYR::Objects::APlaneSetBase* planes);
    /// What the picked world's nodes are drawn in, for the next pick; may be null.
    void setDrawnWorld(VYR::Objects::IWorld* world);
    /// Hits go into the deque as they are found, or all together, the nearest first. The end always does.
    void select(const ZxQorSelectionRequest& request, const GsSelectionRendererData& data, GsTsSelectionDeque& results,
                VYR::Devices::ARenderCamera* camera, VYR::Objects::IWorld* world, GsDrawDevice* device);

private:
    VYR::Devices::ARegion* prepareRegion(const GsSelectionRendererData& data,
                                         const VYR::Devices::ARenderCamera& camera);
    bool containsWorld(VYR::Devices::ARegion& region, VYR::Devices::ARenderCamera& camera, VYR::Objects::IWorld& world);

    VYR::Objects::AutoPtr<VYR::Graphics::SelectionStage> m_stage;
    VYR::Devices::SelectionContext m_context;
    VYR::Objects::AutoPtr<GsRectangleRegion> m_rectangle;
    VYR::Objects::AutoPtr<GsPolygonRegion> m_polygon;
    std::array<float, 4> m_window{};
    std::array<float, 2> m_hidden{};
};
