/// What a host's own 2D content draws with; implemented by the display system. Its surroundings may only be asked while
/// the owner draws.
#pragma once
#include "host/Forward.h"

class OwnerDrawContext {
public:
    /// Counted handles by value, empty when there is none.
    virtual KV_Renderer renderer() = 0;
    virtual KV_Rendition rendition() = 0;
    virtual KV_Handle<KV_Font_Engine> fontEngine() = 0;
    virtual bool slot3() { return false; }
    virtual ZxGeMatrix3d worldToDeviceMatrix() = 0;
    virtual KV_Camera camera() = 0;
    virtual KV_Int_Rectangle deviceViewport() = 0;
    virtual uint64_t viewInvalidationStamp() = 0;
    virtual bool isViewInteractive() = 0;
    virtual void forcePlainDepthTarget() = 0;

protected:
    ~OwnerDrawContext() = default;
};
