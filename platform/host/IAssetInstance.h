/// A material as an asset of the host's material library.
#pragma once
#include <string>

namespace veltrane::platform::assets {

class IAssetInstance {
public:
    virtual ~IAssetInstance() = default;
    /// Changes with the asset's contents.
    virtual std::wstring identifier() const = 0;
};

} // namespace veltrane::platform::assets
