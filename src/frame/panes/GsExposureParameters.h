#pragma once

#include "frame/GsDrawSceneStyle.h"

namespace VYR::Devices {
class AFragment;
class ATarget;
} // namespace VYR::Devices

/// Gives a fragment that works like a photographic camera its settings, and the size of its picture.
void setExposureParameters(VYR::Devices::AFragment& fragment, const GsDrawSceneStyle::Data::Exposure& exposure,
                           const VYR::Devices::ATarget* picture);
