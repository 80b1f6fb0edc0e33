/// Finds the special blocks and layers of a database.
#pragma once
#include "host/ZxDbObjectId.h"

class ZxDbSymbolUtilities {
public:
    /// What the two space blocks own isn't "in a block".
    static ZxDbObjectId modelSpaceBlock(const ZxDbDatabase* database);
    static ZxDbObjectId paperSpaceBlock(const ZxDbDatabase* database);
    /// Layer that applies nothing inside a block.
    static ZxDbObjectId baseLayer(const ZxDbDatabase* database);
};
