#pragma once

#include "host/ZxGiViewport.h"

class GsViewState;
class GsViewParameters;
struct ZxGsDCRect;

/// What an entity asks about the view that it draws for; all answers come from the view. Part of a QorViewportDraw,
/// main thread.
class Viewport final : public ZxGiViewport {
public:
    explicit Viewport(GsViewState& view) : m_view(view) {}

    void getModelToEyeTransform(ZxGeMatrix3d& matrix) const override;
    void getEyeToModelTransform(ZxGeMatrix3d& matrix) const override;
    void getWorldToEyeTransform(ZxGeMatrix3d& matrix) const override;
    void getEyeToWorldTransform(ZxGeMatrix3d& matrix) const override;
    bool isPerspective() const override;
    bool doPerspective(ZxGePoint3d& point) const override;
    bool doInversePerspective(ZxGePoint3d& point) const override;
    void pixelsPerUnitAt(const ZxGePoint3d& point, ZxGePoint2d& out) const override;
    void getCameraLocation(ZxGePoint3d& point) const override;
    void getCameraTarget(ZxGePoint3d& point) const override;
    void getCameraUpVector(ZxGeVector3d& vector) const override;
    int64_t viewportId() const override;
    int32_t windowId() const override;
    void getViewportDcCorners(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const override;
    bool getFrontAndBackClipValues(bool& frontOn, bool& backOn, double& front, double& back) const override;
    ZxGeVector3d viewDir() const override;

private:
    GsViewState& m_view;
};

/// What a view of that size shows, in coordinates of the eye and without perspective.
void getCornersOfField(const GsViewParameters& parameters, const ZxGsDCRect& rect, ZxGePoint2d& lowerLeft,
                       ZxGePoint2d& upperRight);
