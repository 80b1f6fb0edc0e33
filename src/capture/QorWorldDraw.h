#pragma once

#include "capture/QorDrawState.h"
#include "host/ZxGiWorldDraw.h"

/// What an entity's world draw gets: one object for each view of a model, used for every entity in turn. Owned by the
/// model. Main thread.
class QorWorldDraw final : public ZxGiWorldDraw, public QorDrawState {
public:
    QorWorldDraw(GsSceneModel& model, GsViewState& view) : QorDrawState(model, view, 4, *this, false) {}
    ZxRxClass* isA() const override;

    uint32_t regenType() const override { return regenTypeWord; }
    bool regenAbort() const override;
    ZxGiSubEntityTraits& subEntityTraits() const override;
    ZxGiGeometry* rawGeometry() const override;
    bool modelFlag() const override;
    double deviation(uint32_t kind, const ZxGePoint3d& point) const override { return deviationForDraw(kind, point); }
    int32_t numberOfIsolines() const override { return isolines(); }
    ZxGiContext* context() const override;
    ZxGiWorldGeometry& geometry() const override;
};
