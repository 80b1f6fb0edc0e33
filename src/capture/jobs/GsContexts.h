#pragma once

#include "host/ZxGiContext.h"
#include "host/ZxGiViewport.h"
#include "host/ZxGiViewportDraw.h"
#include "host/ZxGiWorldDraw.h"

struct GsDrawContext;
struct GsViewportSnapshot;

// What entities get when a job lets them draw. These hold no state: every answer comes from the job or from the view's
// snapshot. Parts of a draw context, main thread.

class GsContext : public ZxGiContext {
public:
    ZxDbDatabase* database() const override;
    ZxGiGraphicsKernel* graphicsKernel() const override;
    bool slot23() const override { return false; }
    /// Whether the entity draws within a pass of this kind.
    virtual bool regenerationFlag() const = 0;

protected:
    explicit GsContext(const GsDrawContext& context) : m_context(context) {}
    const GsDrawContext& m_context;
};

class GsWorldContext final : public GsContext {
public:
    explicit GsWorldContext(const GsDrawContext& context) : GsContext(context) {}
    ZxRxClass* isA() const override;
    bool isNested() const override;
    bool regenerationFlag() const override;
};

class GsViewportContext final : public GsContext {
public:
    explicit GsViewportContext(const GsDrawContext& context) : GsContext(context) {}
    ZxRxClass* isA() const override;
    bool isViewDrawable() const override;
    bool isNested() const override;
    bool regenerationFlag() const override;
};

class GsViewportImp final : public ZxGiViewport {
public:
    explicit GsViewportImp(const GsViewportSnapshot& view) : m_view(view) {}
    ZxRxClass* isA() const override;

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
    const GsViewportSnapshot& m_view;
};

class GsWorldDraw final : public ZxGiWorldDraw {
public:
    explicit GsWorldDraw(GsDrawContext& context) : m_context(context) {}
    ZxRxClass* isA() const override;
    uint32_t regenType() const override;
    bool regenAbort() const override { return false; }
    ZxGiSubEntityTraits& subEntityTraits() const override;
    ZxGiGeometry* rawGeometry() const override;
    bool modelFlag() const override;
    double deviation(uint32_t kind, const ZxGePoint3d& point) const override;
    int32_t numberOfIsolines() const override;
    ZxGiContext* context() const override;
    ZxGiWorldGeometry& geometry() const override;

private:
    GsDrawContext& m_context;
};

class GsViewportDraw final : public ZxGiViewportDraw {
public:
    explicit GsViewportDraw(GsDrawContext& context) : m_context(context) {}
    ZxRxClass* isA() const override;
    uint32_t regenType() const override;
    bool regenAbort() const override { return false; }
    ZxGiSubEntityTraits& subEntityTraits() const override;
    ZxGiGeometry* rawGeometry() const override;
    bool modelFlag() const override;
    double deviation(uint32_t kind, const ZxGePoint3d& point) const override;
    int32_t numberOfIsolines() const override;
    ZxGiContext* context() const override;
    ZxGiViewport& viewport() const override;
    ZxGiViewportGeometry& geometry() const override;
    uint32_t sequenceNumber() const override { return 1; }
    bool isValidId(uint32_t) const override { return false; }
    ZxDbObjectId viewportObjectId() const override;

private:
    GsDrawContext& m_context;
};
