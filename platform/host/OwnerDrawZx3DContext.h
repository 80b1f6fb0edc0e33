/// What a host's own 3D content draws with; lives for one call. Its renderer references are always empty.
#pragma once
#include "host/Forward.h"

class OwnerDrawZx3DContext {
public:
    virtual const KV_Renderer& emptyHandle() = 0;
    virtual KV_Renderer* spareReference() = 0;
    virtual KV_Renderer& emptyReference(KV_Renderer& out) = 0;
    virtual const ZxGiVisualStyle* visualStyle() = 0;
    virtual bool shouldStop() = 0;
    virtual const KV_Camera* legacyCamera() = 0;
    virtual bool viewChanged() = 0;
    virtual ~OwnerDrawZx3DContext() = default;
};
