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
/// Loops around what a boundary in its plane leaves of a picture, from (0, 0), the lower left corner, to (1, 1).
/// Without a boundary that is all, and null when nothing is left.
KV_Contour_Set seenOfPicture(const QOR::ZxGiImageFill& fill, std::span<const ZxGePoint3d> boundary);
/// The pixels stay where they are: nodes read them tile by tile.
VYR::Objects::AutoPtr<VYR::Tessaro::RasterImage<double>>
newRasterImage(const QOR::ZxGiImageFill& fill, const KV_Contour_Set& seen, GsImageHelper::GsImvoImage& pixels);
