#pragma once

#include "capture/QorDrawState.h"
#include "host/ZxGiWorldDraw.h"

/// What an entity's world draw gets: one object for each view of a model, used for every entity in turn. Owned by the
/// model. Main thread.
class QorWorldDraw final : public ZxGiWorldDraw, public QorDrawState {
public:
    QorWorldDraw(GsModel& model, GsView& view) : QorDrawState(model, view, 4) {}

    uint32_t regenType() const override { return regenTypeWord; }
    void setRegenType(uint32_t type) { regenTypeWord = type; }
    bool regenAbort() const override { return false; }
    ZxGiSubEntityTraits& subEntityTraits() const override;
    ZxGiGeometry* rawGeometry() const override;
    bool modelFlag() const override;
    double deviation(uint32_t, const ZxGePoint3d&) const override { return 0.0; }
    int32_t numberOfIsolines() const override { return 0; }
    ZxGiContext* context() const override;
    ZxGiWorldGeometry& geometry() const override;
};
