/*
 * Puts plain C functions in front of the kernel, its views, devices and models, so that a host can
 * call them by name. Most calls check their pointers, cast the host's interface to the system's
 * own class and pass the work on, either to that object or to the one QorInternalServicesImp.
 * Dimming takes more steps here: a change of its material or of a model's exclusions also has to
 * reach the views that already show the old state. Drawables named as excluded are first turned
 * into ids, and both ways of naming them end in one function.
 */
#include "kernel/GsExports.h"

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxArray.h"
#include "kernel/GsGraphicsKernel.h"
#include "kernel/GsStartup.h"
#include "kernel/QorInternalServicesImp.h"
#include "model/GsModel.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsTraversalRequest.h"
#include "shading/GsDimmingMaterial.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

#include <algorithm>
#include <set>

namespace {
QorInternalServicesImp& services() { return QorInternalServicesImp::get(); }
} // namespace

ZxQorIntGraphicsKernel* AcquireGraphicsKernel(void*) { return GsGraphicsKernel::acquire(); }

bool AddQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    GsAddModelReactor(model, reactor);
    return true;
}

void DBRMInit() { initializeGraphicsSystem(); }
// Nothing is undone here; the system is shut down when the host deletes the kernel.
void DBRMTerm() {}
QorInternalServices* GetQorInternalServicesInstance() { return &services(); }
void GsAddFrameCallback(GsFrameCallback callback) { services().addFrameCallback(callback); }

void GsAddModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    if (model && reactor)
        static_cast<GsModel*>(model)->addModelReactor(reactor);
}

void GsDebuggerCapture(ZxGsDevice* hostDevice) {
    if (!hostDevice)
        return;
    // Comes before the capture, so the device has been updated by the time the draw thread is
    // asked. Without a draw thread, or a draw device of its own, the update is all that happens.
    hostDevice->update(nullptr, false);
    auto* device = static_cast<GsDevice*>(hostDevice);
    if (GsDrawThread* thread = GsGlobals::get().drawThread; thread && device->drawDevice())
        thread->debuggerCapture(device->drawDevice());
}

bool GsDegradeView(ZxGsView*) { return false; }
void GsFastEndInteractivity(ZxGsView* view) { services().fastEndInteractivity(view); }

// The caller's buffer must have room for the whole light colour, as its length isn't passed. The
// two numbers are not used.
void GsTorvGetLightParameters(ZxGsView* view, uint64_t, uint64_t, uint8_t* color) {
    if (view && color)
        std::ranges::copy(static_cast<GsView*>(view)->lightColor(), color);
}

void GsTorvSetDimmingEnable(ZxGsView* view, bool on) {
    if (view)
        static_cast<GsView*>(view)->setDimming(on);
}

// There is one dimming material for all views, so every device's views are gone through and those
// with dimming on are dimmed again. The others need nothing now. Exactly three bytes of the colour
// are read.
void GsTorvSetDimmingMaterial(const uint8_t* color, float transparency) {
    if (!color)
        return;
    setDimmingMaterialValue({color[0], color[1], color[2]}, transparency);
    for (const GsDevice* device : GsGlobals::get().devices)
        for (GsView* view : device->views())
            if (view->isDimming())
                view->dimAnew();
}

void GsTorvSetDimmingMaterialExclusionList(ZxGsModel* model, const ZxArray<ZxGiDrawable*>* drawables) {
    ZxArray<ZxDbObjectId> ids;
    // A drawable gets into the list only through a node that is held by id. One without a node, or
    // with a node held otherwise, is left out without notice and so isn't excluded. Of three
    // drawables with one such node, a single id is passed on.
    if (drawables)
        for (ZxGiDrawable* drawable : *drawables)
            if (const GsNode* node = findNodeForDrawable(drawable); node && node->hasFlag(GsNodeFlag::kHeldById))
                ids.append(node->objectId());
    // A null list is passed on as null, not as an empty one; the function below makes an empty set
    // of either.
    GsTorvSetDimmingMaterialExclusionListByID(model, drawables ? &ids : nullptr);
}

void GsTorvSetDimmingMaterialExclusionListByID(ZxGsModel* hostModel, const ZxArray<ZxDbObjectId>* ids) {
    if (!hostModel)
        return;
    auto* model = static_cast<GsModel*>(hostModel);
    // The new set replaces the former one, it isn't added to it; ids given twice count once.
    model->setDimmingExclusions(ids ? std::set<ZxDbObjectId>(ids->begin(), ids->end()) : std::set<ZxDbObjectId>());
    model->invalidate(ZxGsModel::kHintAll); // materials come and go
    model->invalidateViews();
    // Inactive entries are passed over; the views of the active ones are invalidated for this
    // model's render type.
    for (const auto& entry : model->viewEntries())
        if (entry->active)
            entry->view->invalidateRenderType(model->renderType(), 0);
}

void GsTorvSetLightParameters(ZxGsView* view, uint64_t, uint64_t, const uint8_t* color) {
    if (view && color)
        static_cast<GsView*>(view)->setLightColor({color[0], color[1], color[2]});
}

void GsRemoveFrameCallback(GsFrameCallback callback) { services().removeFrameCallback(callback); }

void GsRemoveModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    if (model && reactor)
        static_cast<GsModel*>(model)->removeModelReactor(reactor);
}

void GsRenderDeleteMaterial(GsMaterial* material) { services().deleteMaterial(material); }
void GsRenderDrawMaterialBegin(ZxGiCommonDraw* draw, GsMaterial* material) {
    services().beginMaterialOverride(draw, material);
}
void GsRenderDrawMaterialEnd(ZxGiCommonDraw* draw) { services().endMaterialOverride(draw); }
const wchar_t* GsRenderFindMapFile(const wchar_t* name) { return services().findTextureMapFile(name); }
// Answers false for any draw, unlike GsRenderTexturesEnabled, which asks the services.
bool GsRenderMaterialsEnabled(ZxGiCommonDraw*) { return false; }
GsMaterial* GsRenderNewMaterial(const wchar_t* first, const wchar_t* second, bool hasTransform,
                                const float transform[3], float angleDegrees) {
    return services().createImageMaterial(first, second, hasTransform, transform, angleDegrees);
}
bool GsRenderTexturesEnabled(ZxGiCommonDraw* draw) { return services().texturesEnabled(draw); }
ZxGsView* GsRenderViewViewport(ZxGiCommonDraw* draw) { return services().viewportDrawContext(draw); }
ZxGsView* GsRenderViewWorld(ZxGiCommonDraw* draw) { return services().worldDrawContext(draw); }
bool GsRenderWriteDepthBuffer(ZxGsView* view, bool on) { return services().setWriteDepthBuffer(view, on); }

// The model and both callbacks are required, and without one of them nothing is visited. The user
// value may be null and is only handed along in the request.
void GsTraverseTraverse(ZxGsView* view, void* user, GsTraverseEnter enter, GsTraverseLeave leave, uint32_t flags,
                        ZxGsModel* model) {
    if (!view || !enter || !leave || !model)
        return;
    // Made before the request, so it is destroyed after it and stays in place for the whole
    // traversal.
    const GsDoor door;
    GsTraversalRequest request;
    request.view = static_cast<GsView*>(view);
    request.userValue = user;
    request.enter = enter;
    request.leave = leave;
    request.flags = flags;
    request.begin(*static_cast<GsModel*>(model));
}

// The answer tells whether there was a view, not whether the region was any good.
bool GsViewCameraChanged(ZxGsView* view, int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points) {
    if (view)
        view->setClipRegion(loops, counts, points);
    return view != nullptr;
}

void QorSet2DFrameBufferRenderer(ZxGsDevice* device, KV_Renderer_Data* renderer) {
    // The device takes the renderer over and lets go of the one it had; null just takes the old
    // one away.
    if (device)
        static_cast<GsDevice*>(device)->frameBufferRenderer.reset(renderer);
}

void QorSetRenderInto2DFrameBuffer(ZxGsDevice* device, bool on) {
    if (device)
        static_cast<GsDevice*>(device)->renderInto2DFrameBuffer = on;
}

bool RemoveQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    GsRemoveModelReactor(model, reactor);
    return true;
}
