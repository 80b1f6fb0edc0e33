/// Viewport of model space.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"

class ZxDbViewportTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbViewportTableRecord)
};
