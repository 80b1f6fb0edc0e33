/// Last layer of the kernel's interface.
#pragma once
#include "host/ZxGsIntGraphicsKernel.h"

// Adds a global switch and the making of internal views; the numbered slots have defaults that do
// nothing or answer false.
class ZxQorIntGraphicsKernel : public ZxGsIntGraphicsKernel {
public:
    virtual void setGlobalSwitch(uint8_t) = 0;
    virtual void slot48() {}
    virtual bool slot49() { return false; }
    virtual ZxQorIntView* createInternalView(const ZxGsClientViewInfo* = nullptr) = 0;
    virtual void slot51() {}
};
