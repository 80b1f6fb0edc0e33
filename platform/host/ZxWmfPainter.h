/// Paints one scene node into a metafile. Draw thread.
#pragma once
#include "host/Forward.h"

class ZxWmfPainter {
public:
    virtual void paint(HDC) = 0;
    virtual ~ZxWmfPainter() = default;
};
