#pragma once

#include "render/device/IRenderItem.h"

#include <vector>

namespace VYR::Tessaro {

/// The first item that an imposter can be made of, or null.
Devices::IRenderItem* imposterSource(const std::vector<Objects::AutoPtr<Devices::IRenderItem>>& items);
/// One point that looks like the item, at its first vertex. Null when the vertices can't be read or are too large.
Objects::AutoPtr<Devices::IRenderItem> makeImposter(Devices::AVirtualDevice* device,
                                                    const Devices::IRenderItem& source);

} // namespace VYR::Tessaro
