/// Questions that the display system asks the host program. Never owned, may be absent.
#pragma once
#include <cstdint>

class ZxGsHostCallbacks {
public:
    virtual ~ZxGsHostCallbacks() = default;
    /// A view is drawable when plot or preview is set, primary when plot is. Read at the begin of each pass.
    virtual void displayState(uint32_t& plot, uint32_t& quarterTurns, uint8_t& plotPreview, uint8_t& flag4,
                              uint8_t& flag5) = 0;
    /// 5100: found and written.
    virtual int32_t environmentLookup(const wchar_t* name, wchar_t* buffer, int32_t size) = 0;
    virtual int32_t findFile(const wchar_t* name, wchar_t* buffer, int32_t size) = 0;
    virtual void multisampleChanged() = 0;
    virtual bool wantsDirtyPrimary() { return false; }
};
