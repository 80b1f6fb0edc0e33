/// A point cloud; only copied and destroyed, never read: ZxGiGeometry::polypoint is what draws points.
#pragma once
#include "host/ZxGiParameter.h"

class ZxGiPointCloud : public ZxGiParameter {
    ZXRX_CLASS(ZxGiPointCloud)
    ZxGiPointCloud() : ZxGiParameter(std::make_shared<ZxGiParameterImpBase>()) {}
};
