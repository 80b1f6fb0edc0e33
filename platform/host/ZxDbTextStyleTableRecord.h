/// A text style of the drawing.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"
#include "host/ZxGiTextStyle.h"

class ZxDbTextStyleTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbTextStyleTableRecord)
    ZxGiTextStyle style;
};
