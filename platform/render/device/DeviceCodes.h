// Plain codes of the device layer. They travel as int.
#pragma once

#include "render/objects/UString.h"

#include <atomic>

namespace VYR::Devices {

// Pixel formats: channels as they lie in memory, with the bits of each; f: floats.
enum EFormat : int {
    kNoFormat = 0,
    kDepth24 = 1, // both with 8 bits of stencil
    kDepth32f = 3,
    kFirstPlainRgba8 = 6, // up to the last they are all the same here
    kLastPlainRgba8 = 17,
    kRed8 = 20, // these three, too
    kMask8 = 21,
    kGrey8 = 25,
    kGrey16f = 26,
    kGrey16 = 27,
    kBgr5a1 = 36,
    kBgr565 = 37,
    kGrey32f = 38,
    kRg16 = 42,
    kRgba8 = 46,
    kRgb10a2 = 50,
    kBgra8 = 52,
    kBgr8 = 53,
    kRgb8 = 54,
    kRgba16f = 58,
    kRgba16 = 59,
    kRgb32f = 63,
    kRg32f = 65,
    kRgba32f = 66
};

enum ERasterUsage { kUseColor = 1, kUseDepth = 2, kUseTexture = 8 };
enum EClearFlags { kClearColor = 1, kClearDepth = 2, kClearStencil = 4 };
enum ECompare {
    kNever = 1,
    kLess = 2,
    kEqual = 3,
    kLessEqual = 4,
    kGreater = 5,
    kNotEqual = 6,
    kGreaterEqual = 7,
    kAlways = 8
};
enum EBlend { kZero = 1, kOne = 2, kSourceAlpha = 5, kInvSourceAlpha = 6 };
enum EAddress { kWrap = 1, kMirror = 2, kClamp = 3, kBorder = 4 };
enum ECull { kCullNone = 1, kCullFront = 2, kCullBack = 3 };
enum ETextureKind { kTexture1D = 1, kTexture2D = 3, kTextureCube = 5, kTextureVolume = 6 };
using ETextureResult = int; // 0 done, anything else a failure

struct ShaderMacro {
    const UString* Name = nullptr;
    std::wstring Value;
    bool operator==(const ShaderMacro&) const = default;
};

// Makes requests fail on purpose, for tests. Any thread.
class FailureSwitch {
public:
    // After `served` further successes the next `count` requests fail; -1: all of them.
    void Fail(int count = -1, int served = 0) {
        mServed = served;
        mFailures = count;
    }
    void Clear() { Fail(0); }
    // Asked by every request.
    bool Fails() {
        if (mFailures == 0)
            return false;
        if (mServed > 0) {
            --mServed;
            return false;
        }
        if (mFailures > 0)
            --mFailures;
        return true;
    }

private:
    std::atomic<int> mServed{0}, mFailures{0};
};

} // namespace VYR::Devices
