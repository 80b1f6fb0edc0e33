/// Base of everything that can be shown: it describes itself through traits and draws itself through callbacks. Owned
/// by the host, called on the main thread only. All virtual functions have bodies that draw nothing.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGiEnums.h"
#include "host/ZxRxObject.h"

class ZxGiDrawable : public ZxRxObject {
    ZXRX_CLASS(ZxGiDrawable)
    ZxGiDrawable() = default;
    /// Tells the drawable reactors: the display system keeps raw pointers.
    ~ZxGiDrawable() override;

    /// Calls the setters and answers ZxGiAttributeFlags. Lights, materials, viewports and the like get the traits
    /// interface of their kind.
    virtual uint32_t setAttributes(ZxGiDrawableTraits* traits) { return 0; }
    /// True: complete. False: viewportDraw is called too.
    virtual bool worldDraw(ZxGiWorldDraw* draw) { return true; }
    virtual void viewportDraw(ZxGiViewportDraw* draw) {}
    /// Asked right before viewportDraw; 0x40 asks for a second viewport pass.
    virtual uint32_t viewportDrawLogicalFlags(ZxGiViewportDraw* draw) { return 0; }
    /// Persistent drawables with an id are remembered by it, all others by their address.
    virtual bool isPersistent() const { return false; }
    virtual ZxDbObjectId id() const { return {}; }
    virtual uint32_t drawableType() const { return kGeometry; }
    /// World extents; false: none.
    virtual bool bounds(ZxDbExtents& extents) const { return false; }
    virtual bool slot15() { return false; }
    virtual void setDrawStream(void* stream) { m_drawStream = stream; }
    virtual void* drawStream() const { return m_drawStream; }
    virtual int32_t slot18() { return 0; }
    virtual bool slot19() { return true; }
    virtual void slot20() {}
    virtual int32_t slot21() { return 0; }

private:
    void* m_drawStream = nullptr;
};
