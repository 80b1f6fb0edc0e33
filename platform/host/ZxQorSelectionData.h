/// What was hit; lives only during the pick. Implemented by the display system.
#pragma once
#include "host/Forward.h"

class ZxQorSelectionData {
public:
    virtual ~ZxQorSelectionData() = default;
    virtual ZxArray<ZxGsDrawableLink>& drawablePath() = 0;
    virtual int64_t marker() = 0;
    virtual int32_t hitKind() = 0; // 0 none, 1 vertex or image, 2 edge, 3 face
    virtual ZxGsModel* model() = 0;
    virtual void setState(int32_t) = 0;
};
