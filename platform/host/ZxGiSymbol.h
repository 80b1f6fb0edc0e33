/// Host symbol that draws its geometry into the given draw at once; true keeps what was recorded.
#pragma once
#include "host/Forward.h"

class ZxGiSymbol {
public:
    virtual ~ZxGiSymbol() = default;
    virtual bool draw(ZxGiCommonDraw&) = 0;
};
