/// An object of the host that the display system's services hand calls on to; what they mean is between the host's own
/// parts. Never owned. Main thread.
#pragma once
#include <cstdint>

class ZxGsGraphicsObject {
public:
    virtual ~ZxGsGraphicsObject() = default;
    virtual int32_t forwardInteger(int32_t) { return 0; }
    virtual int32_t forwardDouble(double) { return 0; }
    virtual int32_t query() { return 0; }
    virtual int32_t setSwitch(uint8_t) { return 0; }
    virtual int32_t call(int32_t) { return 0; }
    virtual int32_t call2() { return 0; }
    /// After a new kind, with the hint 3.
    virtual void refresh(int32_t hint) {}

    int32_t kind = 0;
};
