/// What a visual style's setAttributes fills: it changes a copy of style() and sets it back.
#pragma once
#include "host/ZxGiNonEntityTraits.h"
#include "host/ZxGiVisualStyle.h"

class ZxGiVisualStyleTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiVisualStyleTraits)
    virtual void setStyle(const ZxGiVisualStyle&) = 0;
    virtual const ZxGiVisualStyle& style() const = 0;
};
