// Occlusion query; draw thread.
#pragma once

#include "render/objects/ARefCounted.h"

#include <memory>

namespace VYR::Devices {

class GLLink;

class ADeviceQuery : public ARefCounted {
public:
    ADeviceQuery(std::shared_ptr<GLLink> link, std::uint32_t name) : mLink(std::move(link)), mName(name) {}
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
    std::shared_ptr<GLLink> mLink;
    std::uint32_t mName;
    bool mOpen = false, mEnded = false, mFree = false;
};

} // namespace VYR::Devices
