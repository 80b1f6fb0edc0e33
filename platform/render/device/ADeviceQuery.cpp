/*
 * Runs one occlusion query on the device behind a shared link, in the order Begin, draw, End,
 * Read. While the link answers no device, Begin and Read return false and End does nothing.
 */
#include "render/device/ADeviceQuery.h"

#include "render/opengl/GLDevice.h"

#include <cstring>

namespace VYR::Devices {

ADeviceQuery::~ADeviceQuery() { mLink->Discard(GLLink::Kind::Query, mName); }

bool ADeviceQuery::Begin(ADrawContext&) {
    GLDevice* device = mLink->Device();
    if (!device || !device->BeginQuery(mName))
        return false;
    mOpen = true;
    mEnded = false;
    return true;
}

void ADeviceQuery::End() {
    GLDevice* device = mLink->Device();
    if (!mOpen || !device)
        return;
    device->EndQuery();
    mOpen = false;
    mEnded = true;
}

bool ADeviceQuery::Read(void* result, bool) {
    GLDevice* device = mLink->Device();
    if (!device || !result)
        return false;
    // A query that was never begun also keeps this 1.
    std::uint32_t samples = 1;
    if (mOpen)
        End(); // never ended: counts as seen
    else if (mEnded)
        samples = device->QueryResult(mName);
    std::memcpy(result, &samples, sizeof samples);
    return true;
}

} // namespace VYR::Devices
