/*
 * Keeps host content that draws itself in the scene, with its corners as bounds, and passes each
 * drawable on to the visitor; the 3D kind has a visit of its own, the 2D kind goes through the one
 * for geometry.
 */
#include "ownerdraw/GsOwnerDraws.h"

#include "scene/GsVisitor.h"

static GsBounds between(const ZxGePoint3d& a, const ZxGePoint3d& b) { return {{a.x, a.y, a.z}, {b.x, b.y, b.z}}; }

GsOwnerDraw::GsOwnerDraw(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2,
                         std::unique_ptr<ZxGiHostOwnerDraw> content, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_content(std::move(content)) {
    if (!corner1.isEqualTo(corner2))
        m_bounds = between(corner1, corner2);
}
// Runs before m_content is destroyed, so the instances go first.
GsOwnerDraw::~GsOwnerDraw() { resetInstances(); }
void GsOwnerDraw::accept(GsVisitor& visitor) { visitor.visitOwnerDraw(*this); }

Gs2dOwnerDraw::Gs2dOwnerDraw(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, std::shared_ptr<OwnerDraw> content,
                             uint32_t drawFlags)
    : GsGeometry(drawFlags), m_bounds(between(corner1, corner2)), m_content(std::move(content)) {}
Gs2dOwnerDraw::~Gs2dOwnerDraw() { resetInstances(); }
void Gs2dOwnerDraw::accept(GsVisitor& visitor) { visitor.visitGeometry(*this); }

bool Gs2dOwnerDraw::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    for (const int64_t marker : markers)
        indices.push_back(int32_t(marker));
    // Markers are appended, narrowed to 32 bits; an empty list gives false.
    return !markers.empty();
}
