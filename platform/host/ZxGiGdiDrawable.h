/// Host content that paints itself into a device context; the display system holds one reference while it keeps it.
#pragma once
#include "host/Forward.h"

class ZxGiGdiDrawable {
public:
    virtual bool paint(HDC, int x, int y, int width, int height) = 0;
    virtual int width() const = 0;
    virtual int height() const = 0;
    virtual void addRef() = 0;
    virtual void release() = 0;

protected:
    ~ZxGiGdiDrawable() = default;
};
