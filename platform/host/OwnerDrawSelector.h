/// Lists what of a host's own content lies in a pick region; made by the owner for one pick.
#pragma once
#include "host/Forward.h"

class OwnerDrawSelector {
public:
    virtual ~OwnerDrawSelector() = default;
    virtual bool needsContext() = 0;
    /// False: nothing to list.
    virtual bool begin(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, const KV_Matrix&, OwnerDrawContext*) = 0;
    virtual uint64_t currentMarker() = 0;
    /// Minimum and maximum, or null.
    virtual const float* currentBox() = 0;
    /// True while an item is current.
    virtual bool next() = 0;
    /// Asked once, after begin.
    virtual bool isDone() = 0;
};
