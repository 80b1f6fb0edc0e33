/// Line attributes of a plot style; implemented by the display system.
#pragma once
#include <cstdint>
#include <memory>

// Purely an interface: it stores nothing, so the implementing class keeps the values behind each
// pair of getter and setter.
class ZxGiLineAttributes {
public:
    // Virtual because the copies from clone are deleted through a pointer to this base.
    virtual ~ZxGiLineAttributes() = default;
    virtual int lineWeight() const = 0;
    virtual void setLineWeight(int) = 0;
    virtual uint32_t style1() const = 0;
    virtual void setStyle1(uint32_t) = 0;
    virtual uint32_t style2() const = 0;
    virtual void setStyle2(uint32_t) = 0;
    /// 0 to 63; 31 is the object's own.
    virtual uint32_t linetype() const = 0;
    virtual void setLinetype(uint32_t) = 0;
    virtual uint32_t fillCode() const = 0;
    virtual void setFillCode(uint32_t) = 0;
    virtual bool switch24() const = 0;
    virtual void setSwitch24(bool) = 0;
    virtual bool switch5() const = 0;
    virtual void setSwitch5(bool) = 0;
    virtual bool switch26() const = 0;
    virtual void setSwitch26(bool) = 0;
    virtual bool isDefault() const = 0;
    virtual void reset() = 0;
    // The caller owns the copy, and gets it without having to know the implementing class.
    virtual std::unique_ptr<ZxGiLineAttributes> clone() const = 0;
};
