// How a lamp spreads its light, as its maker measured it (IES files). Immutable.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace VYR::Devices {

class PhotometricWeb {
public:
    /// Null when the file can't be read.
    static std::shared_ptr<const PhotometricWeb> Read(const std::wstring& file);
    /// The part of the brightest direction's light; degrees from the lamp's axis, and around it.
    float Share(float vertical, float horizontal) const;

private:
    std::vector<float> mVerticals, mHorizontals, mShares; ///< all verticals of one horizontal together
};

} // namespace VYR::Devices
