#pragma once

#include "rendernodes/styles/GsStockEffects.h"

#include <memory>

namespace VYR::MZT {
class MZTAssetTranslator;
}
namespace veltrane::platform::assets {
class IAssetInstance;
}

/// The render library's translator for the host's material assets. Made with the first one, on the draw thread while
/// there is one; used there as well. Member of GsNodeBuilderContext.
class GsMaterialTranslator {
public:
    GsMaterialTranslator();
    ~GsMaterialTranslator();

    /// The asset as an effect; equal assets with equal settings share one. Null when the library can't show it.
    GsEffect translate(GsAttributeContext& context, veltrane::platform::assets::IAssetInstance& asset,
                       uint32_t vertexColors);

private:
    std::unique_ptr<VYR::MZT::MZTAssetTranslator> m_translator;
    const VYR::Devices::AVirtualDevice* m_device = nullptr; ///< that of the translator
};

/// The render library's number for a unit of so many metres, or for the nearest one.
int lengthUnitCode(double metres);
