/*
 * Answers what an entity asks while it draws: its database, flags, camera, clip distances,
 * tolerances and the geometry to draw into. The contexts and draws take their answers mostly from
 * one shared draw context, where the world and viewport sides have their own geometry and pass
 * flags. The viewport object answers from a snapshot of the view, read under the snapshot's mutex.
 * Matrices combine the snapshot's viewing and projection with the stack of model transforms that
 * the geometry collector pushes and pops.
 */
#include "capture/jobs/GsContexts.h"

#include "capture/Viewport.h"
#include "capture/jobs/GsDrawContext.h"
#include "common/GsGlobals.h"
#include "common/GsMatrixHelpers.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "scene/state/GsViewportSnapshot.h"

namespace {

/// Looks a class up once.
#define RUN_TIME_CLASS(name)                                                                                           \
    ZxRxClass* name::isA() const {                                                                                     \
        static const ZxRxClassSlot& slot = zxrxClassSlot(L## #name);                                                   \
        return slot.load(std::memory_order_acquire);                                                                   \
    }

// For answers that need several fields or a calculation under one lock. The result is returned by
// value, so it stays valid after the lock is gone. The function passed in mustn't call a getter of
// the viewport, which would lock the mutex again.
template <typename Read>
auto read(const GsViewportSnapshot& view, Read&& read) {
    const std::lock_guard lock(view.mutex);
    return read(view);
}

// For a single field, which is copied out while the lock is held.
template <typename T>
T read(const GsViewportSnapshot& view, T GsViewportSnapshot::*field) {
    const std::lock_guard lock(view.mutex);
    return view.*field;
}

// Without a database there is no setting to read, so 8 is used.
int32_t isolinesOf(const ZxGiContext& context) {
    constexpr int32_t usual = 8;
    const ZxDbDatabase* database = context.database();
    return database ? database->isolines() : usual;
}

} // namespace

RUN_TIME_CLASS(GsWorldContext)
RUN_TIME_CLASS(GsViewportContext)
RUN_TIME_CLASS(GsViewportImp)
RUN_TIME_CLASS(GsWorldDraw)
RUN_TIME_CLASS(GsViewportDraw)

ZxDbDatabase* GsContext::database() const { return m_context.database; }
ZxGiGraphicsKernel* GsContext::graphicsKernel() const { return GsGlobals::get().kernel; }

bool GsWorldContext::isNested() const { return m_context.nested; }
bool GsWorldContext::regenerationFlag() const { return m_context.worldPass; }

bool GsViewportContext::isViewDrawable() const { return read(m_context.view, &GsViewportSnapshot::drawable); }
// World and viewport drawing share one context, so each has a nested flag and a pass flag of its
// own there.
bool GsViewportContext::isNested() const { return m_context.viewportNested; }
bool GsViewportContext::regenerationFlag() const { return m_context.viewportPass; }

// The view

void GsViewportImp::getModelToEyeTransform(ZxGeMatrix3d& matrix) const {
    // Model transforms act first, then the viewing matrix: a point at (2,0,0) under a push that
    // moves by (1,0,0) is viewed at world (3,0,0). Both matrices are read under one lock, so they
    // belong together.
    matrix = read(m_view, [](const auto& view) { return view.viewing * view.modelTransforms.back(); });
}
void GsViewportImp::getEyeToModelTransform(ZxGeMatrix3d& matrix) const {
    // Starts from the forward matrix and inverts it in place, so the two directions can't drift
    // apart.
    getModelToEyeTransform(matrix);
    matrix.invert();
}
void GsViewportImp::getWorldToEyeTransform(ZxGeMatrix3d& matrix) const {
    matrix = read(m_view, &GsViewportSnapshot::viewing);
}
void GsViewportImp::getEyeToWorldTransform(ZxGeMatrix3d& matrix) const {
    getWorldToEyeTransform(matrix);
    matrix.invert();
}

bool GsViewportImp::isPerspective() const {
    return read(m_view, [](const auto& view) { return view.parameters.camera.isPerspective(); });
}

bool GsViewportImp::doPerspective(ZxGePoint3d& point) const {
    // A point in the plane of the eye has no image.
    constexpr double nearest = 0.999999999999999;
    ZxGePoint3d eye, target;
    getCameraLocation(eye);
    getCameraTarget(target);
    // The point is in eye coordinates, with z growing from the target towards the eye. With the
    // eye 10 away from the target, a z above about 9.99999999999999 is refused, which covers
    // points in the eye's plane and behind it. On false the point is unchanged.
    if (!isPerspective() || point.z > nearest * (target - eye).length())
        return false;
    point.transformBy(read(m_view, &GsViewportSnapshot::projection));
    return true;
}
// Undoes doPerspective with the inverse projection. In a parallel view there is nothing to undo,
// so the point stays as it is and the result is false.
bool GsViewportImp::doInversePerspective(ZxGePoint3d& point) const {
    if (!isPerspective())
        return false;
    point.transformBy(read(m_view, &GsViewportSnapshot::projection).inverse());
    return true;
}

void GsViewportImp::pixelsPerUnitAt(const ZxGePoint3d& point, ZxGePoint2d& out) const {
    GsLineOfSight sight;
    getCameraLocation(sight.eye);
    getCameraTarget(sight.target);
    getCameraUpVector(sight.up);
    sight.tolerance = read(m_view, &GsViewportSnapshot::tolerance);
    // The viewing matrix stands on the right and acts first, so this takes a world point through
    // the eye's coordinates into the projected field.
    const ZxGeMatrix3d toField = read(m_view, [](const auto& view) { return view.projection * view.viewing; });
    out = pixelsPerUnit(point, sight, toField, read(m_view, &GsViewportSnapshot::viewportDevice));
}

void GsViewportImp::getCameraLocation(ZxGePoint3d& point) const {
    point = read(m_view, [](const auto& view) { return view.parameters.position(); });
}
void GsViewportImp::getCameraTarget(ZxGePoint3d& point) const {
    point = read(m_view, [](const auto& view) { return ZxGePoint3d(view.parameters.camera.target); });
}
void GsViewportImp::getCameraUpVector(ZxGeVector3d& vector) const {
    vector = read(m_view, [](const auto& view) { return ZxGeVector3d(view.parameters.camera.upVector); });
}

int64_t GsViewportImp::viewportId() const { return read(m_view, &GsViewportSnapshot::viewportId); }
int32_t GsViewportImp::windowId() const { return read(m_view, &GsViewportSnapshot::windowId); }

void GsViewportImp::getViewportDcCorners(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const {
    // Locks by hand because the corners go out through two references; parameters and rectangle
    // are read under the same lock and so match.
    const std::lock_guard lock(m_view.mutex);
    getCornersOfField(m_view.parameters, m_view.rect, lowerLeft, upperRight);
}

// Returns true whether or not a clip is on, and fills in both distances in any case, so a caller
// has to look at frontOn and backOn before using them.
bool GsViewportImp::getFrontAndBackClipValues(bool& frontOn, bool& backOn, double& front, double& back) const {
    const std::lock_guard lock(m_view.mutex);
    frontOn = m_view.frontClipOn;
    backOn = m_view.backClipOn;
    front = m_view.frontClipDistance;
    back = m_view.backClipDistance;
    return true;
}

ZxGeVector3d GsViewportImp::viewDir() const {
    ZxGePoint3d eye, target;
    getCameraLocation(eye);
    getCameraTarget(target);
    // Points from the target to the eye, against the direction of looking: an eye at (0,0,10) and
    // a target at the origin give (0,0,1).
    return (eye - target).normal();
}

// The draws

uint32_t GsWorldDraw::regenType() const { return m_context.stream.regenType(m_context.node); }
ZxGiSubEntityTraits& GsWorldDraw::subEntityTraits() const { return m_context.traits; }
ZxGiGeometry* GsWorldDraw::rawGeometry() const { return &m_context.worldGeometry; }
bool GsWorldDraw::modelFlag() const { return m_context.modelFlag; }
double GsWorldDraw::deviation(uint32_t kind, const ZxGePoint3d& point) const {
    // The collector inside the geometry keeps a deviation for each kind once it is asked for.
    // World and viewport have separate collectors, so neither sees the other's values.
    return m_context.worldGeometry.collector().deviation(kind, point);
}
// The context supplies the database here, so both draws of an entity get the same number.
int32_t GsWorldDraw::numberOfIsolines() const { return isolinesOf(m_context.worldContext); }
ZxGiContext* GsWorldDraw::context() const { return &m_context.worldContext; }
ZxGiWorldGeometry& GsWorldDraw::geometry() const { return m_context.worldGeometry; }

// Fixed for viewport drawing, while the world draw asks the stream about its node.
uint32_t GsViewportDraw::regenType() const { return 2; }
ZxGiSubEntityTraits& GsViewportDraw::subEntityTraits() const { return m_context.traits; }
ZxGiGeometry* GsViewportDraw::rawGeometry() const { return &m_context.viewportGeometry; }
bool GsViewportDraw::modelFlag() const { return m_context.modelFlag; }
double GsViewportDraw::deviation(uint32_t kind, const ZxGePoint3d& point) const {
    return m_context.viewportGeometry.collector().deviation(kind, point);
}
int32_t GsViewportDraw::numberOfIsolines() const { return isolinesOf(m_context.viewportContext); }
ZxGiContext* GsViewportDraw::context() const { return &m_context.viewportContext; }
ZxGiViewport& GsViewportDraw::viewport() const { return m_context.viewport; }
ZxGiViewportGeometry& GsViewportDraw::geometry() const { return m_context.viewportGeometry; }
ZxDbObjectId GsViewportDraw::viewportObjectId() const {
    return read(m_context.view, &GsViewportSnapshot::viewportObjectId);
}
