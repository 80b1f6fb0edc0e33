// Occlusion query; draw thread.
#pragma once

#include "render/ARefCounted.h"

namespace VYR::Devices {

class ADeviceQuery : public ARefCounted {
public:
    explicit ADeviceQuery(AVirtualDevice* device) : mDevice(device) {}
    ~ADeviceQuery() override;

    // False: no query.
    bool Begin(ADrawContext& context);
    void End();
    std::uint32_t ResultSize() const { return sizeof(std::uint32_t); }
    // Number of visible samples; waits for it. A query that was begun and never ended answers 1.
    bool Read(void* result, bool flush);
    void ReleaseToCache() { mFree = true; }

private:
    friend class QueryCache;
    AVirtualDevice* mDevice;
    std::uint32_t mName = 0;
    bool mOpen = false, mEnded = false, mFree = false;
};

} // namespace VYR::Devices
