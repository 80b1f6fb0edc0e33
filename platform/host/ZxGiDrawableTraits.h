/// Attributes of a whole drawable: what ZxGiDrawable::setAttributes writes into.
#pragma once
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiVariant.h"

class ZxGiDrawableTraits : public ZxGiSubEntityTraits {
    ZXRX_CLASS(ZxGiDrawableTraits)
    /// Calls the setters with the entity's layer, colour, linetype and so on.
    virtual void setupForEntity(ZxDbEntity* entity);
    /// Null ignored.
    virtual void addLight(ZxDbObjectId) = 0;
    virtual void setLinePattern(uint32_t) = 0;
    virtual uint32_t linePattern() const = 0;
    virtual Quor::ErrorStatus setSelectionFlags(uint32_t) = 0;
    virtual uint32_t selectionFlags() const = 0;
    /// Only the integer is kept.
    virtual Quor::ErrorStatus setVariantValue(const ZxGiVariant&) = 0;
    virtual ZxGiVariant variantValue() const = 0;
    virtual int32_t slot56() const { return 0; }
    virtual void setLayerFlags(uint8_t) = 0;
};
