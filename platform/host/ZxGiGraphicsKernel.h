/// Innermost base of the kernel: what it can do, as descriptor ids. A plain one can do nothing.
#pragma once
#include "host/ZxArray.h"
#include <cstdint>

class ZxGiGraphicsKernel {
public:
    static constexpr uint64_t kCapabilityIds[4] = {1, 2, 3, 4};

    virtual ~ZxGiGraphicsKernel() = default;
    virtual const ZxArray<uint64_t>& getDescriptorIds() const { return m_descriptorIds; }
    virtual bool supportsDescriptor(const ZxArray<uint64_t>&) const { return false; }

protected:
    ZxArray<uint64_t> m_descriptorIds{0, 8};
    uint64_t m_reserved = 0;
};
