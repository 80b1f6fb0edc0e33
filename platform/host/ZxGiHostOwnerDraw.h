/// Host content that draws itself in 3D. Owned by the display system once it was recorded.
#pragma once
#include "host/Forward.h"

class ZxGiHostOwnerDraw {
public:
    virtual ~ZxGiHostOwnerDraw() = default;
    virtual void draw(OwnerDrawZx3DContext&) = 0;
};
