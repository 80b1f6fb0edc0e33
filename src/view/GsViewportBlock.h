#pragma once

#include "model/attributes/GsViewportNode.h"
#include "older/KV_Contour_Set.h"
#include "scene/GsViewRectangle.h"

#include <cstdint>

class GsView;
struct ZxGsDCPoint;

/// What a view does with its place in the device, its clip region and the node of the host viewport that it shows.
/// Member of GsView, main thread.
class GsViewportBlock : public GsViewRectangle, public GsViewportNodeHolder {
public:
    explicit GsViewportBlock(const ZxGsClientViewInfo* info);
    GsViewportBlock(const GsViewportBlock&) = delete;
    GsViewportBlock& operator=(const GsViewportBlock&) = delete;
    ~GsViewportBlock();
    /// Takes over everything but the viewport node.
    void assign(const GsViewportBlock& other);

    bool appliedToDevice = false;

    bool setCorners(const ZxGePoint2d& lowerLeft, const ZxGePoint2d& upperRight);

    /// False when the region is the one already set.
    bool setClipRegion(int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points);
    bool removeClipRegion();
    /// Follows a change of the view's rectangle or clip region.
    void updateDrawViewClip();
    bool scaleClipRegion(float sx, float sy);
    /// In device pixels, as the host gave it.
    const KV_Contour_Set& deviceClip() const noexcept { return m_deviceClip; }
    /// Relative to the view and cut to it, for the draw view.
    const KV_Contour_Set& drawViewClip() const noexcept { return m_drawViewClip; }

    void drawViewportNode(GsView& view);
    void drawViewportBackground(GsView& view);
    Color backgroundColor(GsView& view);
    void detachViewportNode() override;

private:
    KV_Contour_Set m_drawViewClip;
    KV_Contour_Set m_deviceClip;
    bool m_bridgeSetting = false;
};

/// Recomputes the view's rectangle from its corners for a device of this size, then clips it.
void updateViewDeviceRect(GsView& view, int32_t width, int32_t height);
/// Clips the view's rectangle to the device and tells the view's renderer; false when the renderer has nothing to do.
bool clipViewRectToDevice(GsView& view, int32_t width, int32_t height);
