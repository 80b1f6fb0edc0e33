#pragma once

#include "host/Spanlet.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "kernel/GsExports.h"

#include <memory>

/// A running system for the length of a test.
class GsKernelFixture {
public:
    explicit GsKernelFixture(bool threaded = false) {
        Spanlet::global()->setThreaded(threaded);
        DBRMInit();
        m_kernel.reset(AcquireGraphicsKernel());
    }
    ~GsKernelFixture() {
        end();
        Spanlet::global()->setThreaded(false);
    }
    GsKernelFixture(const GsKernelFixture&) = delete;
    void end() {
        delete m_kernel.get(); // those who hear of its end still ask it
        (void)m_kernel.release();
    }
    ZxQorIntGraphicsKernel* operator->() const { return m_kernel.get(); }
    ZxQorIntGraphicsKernel* get() const { return m_kernel.get(); }

private:
    std::unique_ptr<ZxQorIntGraphicsKernel> m_kernel;
};
