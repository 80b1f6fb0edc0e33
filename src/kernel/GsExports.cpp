#include "kernel/GsExports.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxArray.h"
#include "kernel/GsGraphicsKernel.h"
#include "kernel/GsStartup.h"
#include "kernel/QorInternalServicesImp.h"
#include "model/GsModel.h"
#include "scene/GsTraversalRequest.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

namespace {
QorInternalServicesImp& services() { return QorInternalServicesImp::get(); }
} // namespace

void DBRMInit() { initializeGraphicsSystem(); }
void DBRMTerm() {}
ZxQorIntGraphicsKernel* AcquireGraphicsKernel(void*) { return &GsGraphicsKernel::acquire(); }
QorInternalServices* GetQorInternalServicesInstance() { return &services(); }

void GsAddModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    if (model && reactor)
        static_cast<GsModel*>(model)->addModelReactor(reactor);
}

void GsRemoveModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    if (model && reactor)
        static_cast<GsModel*>(model)->removeModelReactor(reactor);
}

bool AddQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    GsAddModelReactor(model, reactor);
    return true;
}

bool RemoveQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    GsRemoveModelReactor(model, reactor);
    return true;
}

void GsAddFrameCallback(GsFrameCallback callback) { services().addFrameCallback(callback); }
void GsTraverseTraverse(ZxGsView* view, void* user, GsTraverseEnter enter, GsTraverseLeave leave, uint32_t flags,
                        ZxGsModel* model) {
    if (!view || !enter || !leave || !model)
        return;
    GsTraversalRequest request;
    request.view = static_cast<GsView*>(view);
    request.userValue = user;
    request.enter = enter;
    request.leave = leave;
    request.flags = flags;
    request.begin(*static_cast<GsModel*>(model));
}
void GsRemoveFrameCallback(GsFrameCallback callback) { services().removeFrameCallback(callback); }

void GsDebuggerCapture(ZxGsDevice* hostDevice) {
    if (!hostDevice)
        return;
    hostDevice->update(nullptr, false);
    auto* device = static_cast<GsDevice*>(hostDevice);
    if (GsDrawThread* thread = GsGlobals::get().drawThread; thread && device->drawDevice())
        thread->debuggerCapture(device->drawDevice());
}

bool GsDegradeView(ZxGsView*) { return false; }
void GsFastEndInteractivity(ZxGsView* view) { services().fastEndInteractivity(view); }
const wchar_t* GsRenderFindMapFile(const wchar_t* name) { return services().findTextureMapFile(name); }
bool GsRenderMaterialsEnabled(ZxGiCommonDraw*) { return false; }
ZxGsView* GsRenderViewWorld(ZxGiCommonDraw* draw) { return services().worldDrawContext(draw); }
ZxGsView* GsRenderViewViewport(ZxGiCommonDraw* draw) { return services().viewportDrawContext(draw); }
bool GsRenderWriteDepthBuffer(ZxGsView* view, bool on) { return services().setWriteDepthBuffer(view, on); }

void QorSet2DFrameBufferRenderer(ZxGsDevice* device, KV_Renderer_Data* renderer) {
    if (device)
        static_cast<GsDevice*>(device)->frameBufferRenderer.reset(renderer);
}

void QorSetRenderInto2DFrameBuffer(ZxGsDevice* device, bool on) {
    if (device)
        static_cast<GsDevice*>(device)->renderInto2DFrameBuffer = on;
}

void GsTorvSetDimmingMaterialExclusionListByID(ZxGsModel* hostModel, const ZxArray<ZxDbObjectId>* ids) {
    if (!hostModel)
        return;
    auto* model = static_cast<GsModel*>(hostModel);
    model->setDimmingExclusions(ids ? std::set<ZxDbObjectId>(ids->begin(), ids->end()) : std::set<ZxDbObjectId>());
    model->invalidateViews();
    for (const auto& entry : model->viewEntries())
        if (entry->active)
            entry->view->invalidateRenderType(model->renderType(), 0);
}
