/*
 * Keeps a picture as an image on a plane, with transparency and filter set once at construction,
 * and takes its bounds from that image's box.
 */
#include "images/GsImageDrawable.h"

#include "images/GsImageModels.h"
#include "scene/GsVisitor.h"

GsImageDrawable::GsImageDrawable(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u,
                                 const ZxGeVector3d& v, uint32_t transparencyMode, uint32_t filter, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_image(newImageOnPlane(position, u, v, image)) {
    constexpr int kNearest = 0, kLinear = 21;
    m_image->Attribute()->mTransparent = transparencyMode != 0;
    m_image->Attribute()->mTextureFilter = filter == kSharp ? kNearest : kLinear;
}

void GsImageDrawable::accept(GsVisitor& visitor) { visitor.visitImageDrawable(*this); }

void GsImageDrawable::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    const VYR::Objects::SBox3 box = m_image->ModelBox();
    // An empty box has no corners worth adding, so the bounds stay cleared.
    if (box.IsEmpty())
        return;
    bounds.add(box.mMin.x, box.mMin.y, box.mMin.z);
    bounds.add(box.mMax.x, box.mMax.y, box.mMax.z);
}
