#pragma once

#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxQorSelectionData.h"

/// What the host learns of a hit. One object serves all hits of a pick; picking thread.
class GsSelectionData final : public ZxQorSelectionData {
public:
    enum HitKind : int32_t { kNoPart = 0, kVertex = 1, kEdge = 2, kFace = 3 };

    explicit GsSelectionData(ZxGsModel* model) : hitModel(model), path(0, 4) {}

    ZxArray<ZxGsDrawableLink>& drawablePath() override { return path; }
    int64_t marker() override { return hitMarker; }
    int32_t hitKind() override { return kind; }
    ZxGsModel* model() override { return hitModel; }
    void setState(int32_t value) override { state = value; }

    ZxGsModel* hitModel;
    ZxArray<ZxGsDrawableLink> path; ///< root first
    int64_t hitMarker = 0;
    int32_t kind = kNoPart;
    int32_t state = -1;
};
