/// A material; samples describe it through setAttributes and ZxGiMaterialTraits.
#pragma once
#include "host/ZxDbObject.h"

class ZxDbMaterial : public ZxDbObject {
    ZXRX_CLASS(ZxDbMaterial)
};
