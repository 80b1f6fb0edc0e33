// What a device can do; owned by it, readable on any thread. The members are the answers, which tests may change.
#pragma once

#include "render/device/DeviceCodes.h"

#include <map>
#include <mutex>
#include <vector>

namespace VYR::Devices {

class ADeviceCaps {
public:
    EFormat GetCompatibleFormat(EFormat format, int usage, int = 1, int = 0) const;
    // For tests: the answer for one format and usage.
    void CompatibleFormat(EFormat format, int usage, EFormat answer);
    EFormat BestFormat(const EFormat* candidates, int count, int usage) const;
    void LargestSize(int kind, int& width, int& height) const {
        width = mLargestWidth;
        height = mLargestHeight;
    }
    int DeviceType() const { return mDeviceType; }
    bool CubeFacesUpright() const { return mCubeFacesUpright; }
    // Index count from which a mesh is to be split.
    std::uint32_t SplitIndexCount() const { return mSplitIndexCount; }
    const std::vector<int>& MultisampleLevels() const { return mMultisampleLevels; }

    int mLargestWidth = 16384, mLargestHeight = 16384;
    int mDeviceType = 1;
    bool mCubeFacesUpright = true;
    std::uint32_t mSplitIndexCount = 0xFFFFFFFF;
    std::vector<int> mMultisampleLevels{1};

private:
    mutable std::mutex mMutex;
    std::map<std::pair<EFormat, int>, EFormat> mAnswers;
};

} // namespace VYR::Devices
