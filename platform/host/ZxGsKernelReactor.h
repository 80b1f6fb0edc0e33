/// Listens to the kernel's views. Owned by the host; called on the main thread, in order of registration.
#pragma once
#include "host/Forward.h"

class ZxGsKernelReactor {
public:
    virtual ~ZxGsKernelReactor() = default;
    virtual void viewWasCreated(ZxGsView*) {}
    virtual void viewToBeDestroyed(ZxGsView*) {}
    virtual void viewToBeUpdated(ZxGsView*, bool viewChanged) {}
    virtual void viewWasUpdated(ZxGsView*, bool viewChanged) {}
    virtual void interactivityChanging(ZxGsView*, bool on) {}
    virtual void interactivityChanged(ZxGsView*, bool on) {}
    virtual void kernelToBeDestroyed(ZxGsGraphicsKernel*) {}
};
