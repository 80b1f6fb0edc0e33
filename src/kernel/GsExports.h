#pragma once

#include "host/QorInternalServices.h"

class ZxGsKernelReactor;
class ZxQorIntGraphicsKernel;

/// The functions that a host finds in the library. Main thread.
extern "C" {
/// First call of a host. Further calls do nothing.
void DBRMInit();
void DBRMTerm();
/// The one kernel; made when there is none. The host deletes it, which shuts the system down; views, models and devices
/// go first.
ZxQorIntGraphicsKernel* AcquireGraphicsKernel(void* unused = nullptr);
QorInternalServices* GetQorInternalServicesInstance();

void GsAddModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
void GsRemoveModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
bool AddQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
bool RemoveQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
void GsAddFrameCallback(GsFrameCallback callback);
/// Tells the host about everything that the view shows of the model, with its place.
void GsTraverseTraverse(ZxGsView* view, void* user, GsTraverseEnter enter, GsTraverseLeave leave, uint32_t flags,
                        ZxGsModel* model);
void GsRemoveFrameCallback(GsFrameCallback callback);

void GsDebuggerCapture(ZxGsDevice* device);
bool GsDegradeView(ZxGsView* view);
void GsFastEndInteractivity(ZxGsView* view);
/// The image file of a material on this machine, or null. Good until the next search.
const wchar_t* GsRenderFindMapFile(const wchar_t* name);
bool GsRenderMaterialsEnabled(ZxGiCommonDraw* draw);
ZxGsView* GsRenderViewWorld(ZxGiCommonDraw* draw);
ZxGsView* GsRenderViewViewport(ZxGiCommonDraw* draw);
bool GsRenderWriteDepthBuffer(ZxGsView* view, bool on);
void QorSet2DFrameBufferRenderer(ZxGsDevice* device, KV_Renderer_Data* renderer);
void QorSetRenderInto2DFrameBuffer(ZxGsDevice* device, bool on);
void GsTorvSetDimmingMaterialExclusionListByID(ZxGsModel* model, const ZxArray<ZxDbObjectId>* ids);
}
