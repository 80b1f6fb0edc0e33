/*
 * Takes memory from the device by holding textures of a megabyte each, so that the length of the
 * list is the number of megabytes held. The list stays in stolen between calls, and dropping an
 * entry gives up its reference. stealDeviceMemory adds, clears or fills up by the sign of its
 * argument; stealOne takes each step and room sets the upper bound.
 */
#include "diagnostics/GsStolenTextures.h"

#include "common/GsGlobals.h"
#include "common/GsSlot.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/objects/ObjModel.h"

#include <algorithm>
#include <limits>
#include <new>
#include <vector>

using namespace VYR::Devices;

namespace {
using Textures = std::vector<VYR::Objects::AutoPtr<ASimpleTexture>>;
constinit GsSlot<Textures> stolen{GsSlotLife::Kernel};

/// As many textures as the device has room for; a machine that doesn't know its own memory promises none.
size_t room() {
    constexpr uint64_t kMegabyte = 1 << 20;
    const auto* machine = Sys::mMemoryQueryHandler;
    // 2 GB give room for 2048 textures.
    return machine ? size_t(machine->TotalDeviceMemory(0) / kMegabyte) : 0;
}

/// A texture that takes a megabyte.
bool stealOne(Textures& textures) {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!device)
        return false;
    TextureAttribute attribute;
    // 512 by 512 makes 262144 pixels, which at 4 bytes each is exactly one megabyte.
    attribute.Width = attribute.Height = 512;
    attribute.Format = EFormat(GsGlobals::get().compatibleTextureFormat.load());
    VYR::Objects::AutoPtr<ASimpleTexture> texture;
    try {
        if (device->Caches()->Textures()->Acquire(attribute, nullptr, 1, &texture) != 0 || !texture)
            return false;
        // Inside the try block because growing the list can run out of memory as well.
        textures.push_back(texture);
    } catch (const std::bad_alloc&) {
        return false;
    }
    return true;
}

std::wstring megabytesText(const wchar_t* before, int64_t count) { return before + std::to_wstring(count) + L" MB.\n"; }
} // namespace

std::wstring stealDeviceMemory(int32_t megabytes) {
    Textures& textures = stolen.ensure();
    if (megabytes == 0) {
        const size_t count = textures.size();
        textures.clear();
        return megabytesText(count ? L"Successfully freed " : L"Successfully stole ", int64_t(count));
    }
    if (megabytes > 0) {
        int32_t count = 0;
        // The room bounds everything held, not just this call's share. If 50 are asked for and the
        // device refuses after 30, the answer is "Only stole 30 MB."
        while (count < megabytes && textures.size() < room() && stealOne(textures))
            ++count;
        return megabytesText(count == megabytes ? L"Successfully stole " : L"Only stole ", count);
    }
    // Takes all it can get first and gives back afterwards: with -200 and 1000 textures held, 200
    // are dropped and 800 stay.
    while (textures.size() < room() && stealOne(textures)) {
    }
    // Widened before the sign is changed, since the lowest 32-bit number has no positive
    // counterpart.
    const int64_t left = -int64_t(megabytes);
    const size_t freed = std::min(size_t(left), textures.size());
    textures.resize(textures.size() - freed);
    // Falls short when fewer textures were held than should be left free; by then the list is
    // empty.
    if (int64_t(freed) == left)
        return megabytesText(L"Successfully stole all but ", left);
    return freed ? L"Unable to steal memory.\n" : megabytesText(L"Only stole ", 0);
}
