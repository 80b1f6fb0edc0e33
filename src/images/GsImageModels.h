#pragma once

#include "images/RasterImage.h"

#include <span>

class ZxGePoint3d;
class ZxGeVector3d;
struct ZxGiImageBGRA32;
namespace GsImageHelper {
class GsImvoImage;
}
namespace QOR {
class ZxGiImageFill;
}

// Pictures on planes as the render library shows them. Main thread.

/// With a copy of the pixels, whose bottom row comes first.
VYR::Objects::AutoPtr<VYR::Objects::Image<double>> newImageOnPlane(const ZxGePoint3d& origin, const ZxGeVector3d& u,
                                                                   const ZxGeVector3d& v, const ZxGiImageBGRA32& image);
/// The boundary's points lie in the picture's plane. The pixels stay where they are: nodes read them tile by tile.
VYR::Objects::AutoPtr<VYR::Tessaro::RasterImage<double>> newRasterImage(const QOR::ZxGiImageFill& fill,
                                                                        std::span<const ZxGePoint3d> boundary,
                                                                        GsImageHelper::GsImvoImage& pixels);
