#pragma once

#include "host/QorInternalServices.h"

class KV_Renderer_Data;
class ZxGsKernelReactor;
class ZxGsModelReactor;
class ZxQorIntGraphicsKernel;
struct ZxGsDCPoint;

/// The functions that a host finds in the library, beside those of the plot-configuration library's classes. Null
/// objects change nothing and answer false or null. Main thread.
extern "C" {
/// The one kernel; made when there is none, null when the machine has no thread left. The host deletes it, which shuts
/// the system down: views, models and devices go first, and no callback may be under way.
ZxQorIntGraphicsKernel* AcquireGraphicsKernel(void* unused = nullptr);
bool AddQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
/// First call of a host. Further calls do nothing.
void DBRMInit();
void DBRMTerm();
QorInternalServices* GetQorInternalServicesInstance();
void GsAddFrameCallback(GsFrameCallback callback);
void GsAddModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
void GsDebuggerCapture(ZxGsDevice* device);
bool GsDegradeView(ZxGsView* view);
void GsFastEndInteractivity(ZxGsView* view);

/// Colours are three bytes: red, green, blue.
void GsTorvGetLightParameters(ZxGsView* view, uint64_t, uint64_t, uint8_t* color);
/// Faces are dimmed where the visual style shows materials, as in kRendered; lines and pictures stay as they are.
void GsTorvSetDimmingEnable(ZxGsView* view, bool on);
void GsTorvSetDimmingMaterial(const uint8_t* color, float transparency);
/// Drawables that aren't dimmed; null: none is left out. Until a model is given a list nothing of it is dimmed.
void GsTorvSetDimmingMaterialExclusionList(ZxGsModel* model, const ZxArray<ZxGiDrawable*>* drawables);
void GsTorvSetDimmingMaterialExclusionListByID(ZxGsModel* model, const ZxArray<ZxDbObjectId>* ids);
void GsTorvSetLightParameters(ZxGsView* view, uint64_t, uint64_t, const uint8_t* color);

void GsRemoveFrameCallback(GsFrameCallback callback);
void GsRemoveModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);

void GsRenderDeleteMaterial(GsMaterial* material);
/// For entities while they draw.
void GsRenderDrawMaterialBegin(ZxGiCommonDraw* draw, GsMaterial* material);
void GsRenderDrawMaterialEnd(ZxGiCommonDraw* draw);
/// The image file of a texture on this machine; null when there is none. Good until the next call.
const wchar_t* GsRenderFindMapFile(const wchar_t* name);
bool GsRenderMaterialsEnabled(ZxGiCommonDraw* draw);
/// A material with the image of one of the files, for GsRenderDeleteMaterial.
GsMaterial* GsRenderNewMaterial(const wchar_t* first, const wchar_t* second, bool hasTransform,
                                const float transform[3], float angleDegrees);
bool GsRenderTexturesEnabled(ZxGiCommonDraw* draw);
ZxGsView* GsRenderViewViewport(ZxGiCommonDraw* draw);
ZxGsView* GsRenderViewWorld(ZxGiCommonDraw* draw);
/// Answers the former setting.
bool GsRenderWriteDepthBuffer(ZxGsView* view, bool on);

/// Tells the host about everything that the view shows of the model, with its place, and about what its layer hides.
void GsTraverseTraverse(ZxGsView* view, void* user, GsTraverseEnter enter, GsTraverseLeave leave, uint32_t flags,
                        ZxGsModel* model);
/// The view's new clip region, as in ZxGsView::setClipRegion.
bool GsViewCameraChanged(ZxGsView* view, int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points);
void QorSet2DFrameBufferRenderer(ZxGsDevice* device, KV_Renderer_Data* renderer);
void QorSetRenderInto2DFrameBuffer(ZxGsDevice* device, bool on);
bool RemoveQorModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor);
}
