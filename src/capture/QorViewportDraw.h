/*
 * Joins the host's interface for a viewport draw to the state in QorDrawState, so that an entity's
 * questions about regeneration type, deviation and isolines are answered from that state. The
 * traits, geometry and viewport are handed out by reference, so the entity works on objects that
 * outlive the call.
 */
#pragma once

#include "capture/QorDrawState.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGiViewportDraw.h"

/// What an entity's viewport draw gets: the partner of a QorWorldDraw. Owned by the model. Main thread.
class QorViewportDraw final : public ZxGiViewportDraw, public QorDrawState {
public:
    QorViewportDraw(GsSceneModel& model, GsViewState& view);
    ZxRxClass* isA() const override;

    uint32_t regenType() const override { return regenTypeWord; }
    bool regenAbort() const override;
    ZxGiSubEntityTraits& subEntityTraits() const override;
    ZxGiGeometry* rawGeometry() const override;
    bool modelFlag() const override;
    double deviation(uint32_t kind, const ZxGePoint3d& point) const override { return deviationForDraw(kind, point); }
    int32_t numberOfIsolines() const override { return isolines(); }
    ZxGiContext* context() const override;
    ZxGiViewport& viewport() const override;
    ZxGiViewportGeometry& geometry() const override;
    uint32_t sequenceNumber() const override { return 1; }
    // The answer is the same for every id, so none can be relied on here.
    bool isValidId(uint32_t) const override { return false; }
    ZxDbObjectId viewportObjectId() const override;
};
