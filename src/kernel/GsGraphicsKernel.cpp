/*
 * Makes and ends the objects that a host draws with, and keeps the lists by which they are known.
 * Models are held by the kernel itself, devices are listed in GsGlobals, and views are looked up
 * through GsView. Each deletion first makes sure that the object is still known, then asks its
 * waits(), and only then takes it apart under a GsDoor. Kernel reactors hear of new and ending
 * views and of the kernel's own end. The rest passes calls on to the services, the collectors or
 * the image registry.
 */
#include "kernel/GsGraphicsKernel.h"

#include "capture/GsGeometryCollector.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "common/GsGlobals.h"
#include "common/assertMainThread.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxGsKernelReactor.h"
#include "images/GsRasterImageRegistry.h"
#include "kernel/GsStartup.h"
#include "kernel/QorInternalServicesImp.h"
#include "model/GsModel.h"
#include "render/device/Sys.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

#include <algorithm>
#include <system_error>

namespace {
/// What the kernel offers; the host compares its own descriptors with these.
const ZxArray<uint64_t>& capabilities() {
    // Built on the first call and kept, so the reference that getDescriptorIds() hands out stays
    // good.
    static const ZxArray<uint64_t> ids = [] {
        ZxArray<uint64_t> ids(0, 8);
        // Zero entries are skipped: from 7, 0, 9 the host would get 7 and 9.
        for (uint64_t id : ZxGiGraphicsKernel::kCapabilityIds)
            if (id != 0)
                ids.append(id);
        return ids;
    }();
    return ids;
}

/// The system's own draw behind a host interface; null for a foreign one.
template <typename Draw, typename HostDraw>
Draw* castDraw(HostDraw* draw, const wchar_t* className) {
    // The host's own class information is asked first, by name, and dynamic_cast then gives the
    // pointer. Both must agree, otherwise the draw counts as foreign and the caller gets null.
    const ZxRxClass* actual = draw ? draw->isA() : nullptr;
    return actual && actual->isDerivedFrom(runtimeClass(className)) ? dynamic_cast<Draw*>(draw) : nullptr;
}
} // namespace

QorWorldDraw* qorWorldDraw(ZxGiCommonDraw* draw) { return castDraw<QorWorldDraw>(draw, L"QorWorldDraw"); }
QorViewportDraw* qorViewportDraw(ZxGiCommonDraw* draw) { return castDraw<QorViewportDraw>(draw, L"QorViewportDraw"); }

GsGraphicsKernel* GsGraphicsKernel::acquire() {
    GsGlobals& globals = GsGlobals::get();
    if (!globals.kernel) {
        globals.kernel = new GsGraphicsKernel; // the host deletes it
        // The kernel is already entered in the globals here, so whatever runs during the start can
        // find it.
        try {
            startGraphicsKernel();
        } catch (const std::system_error&) {
            // std::system_error is what the standard library throws when a thread can't be
            // started. Other exceptions pass through to the caller.
            VYR::Devices::Sys::Error(L"the machine has no thread left for it");
            delete globals.kernel;
        }
    }
    return static_cast<GsGraphicsKernel*>(globals.kernel);
}

GsGraphicsKernel::~GsGraphicsKernel() {
    {
        const GsDoor door; // what its listeners ask for happens at the end, while there is a kernel
        // Set before the listeners are told: from here on addReactor() and removeReactor() leave
        // the list as it is, and deleteView() no longer reports views.
        m_beingDestroyed = true;
        GsDoor::tellAll(GsGlobals::get().kernelReactors,
                        [this](ZxGsKernelReactor& reactor) { reactor.kernelToBeDestroyed(this); });
    }
    const GsDoor door;
    GsHandle::end(this);
    // Has to be done directly, since removeReactor() does nothing any more at this point.
    GsGlobals::get().kernelReactors.clear();
    // m_models is a member and so lets go of its models only after this body, when the system is
    // already down. That is why the host deletes its models before the kernel.
    shutdownGraphicsKernel();
}

const ZxArray<uint64_t>& GsGraphicsKernel::getDescriptorIds() const { return capabilities(); }

bool GsGraphicsKernel::supportsDescriptor(const ZxArray<uint64_t>& descriptor) const {
    // One id in common is enough. If the kernel had 5 and 9, a descriptor of 3 and 9 would be
    // supported and one of 3 alone would not. An empty descriptor never is.
    return std::ranges::any_of(kCapabilityIds, [&](uint64_t id) { return std::ranges::count(descriptor, id) > 0; });
}

// Models

ZxGsModel* GsGraphicsKernel::createModel(ZxGsModel::RenderType renderType, ZxDbDatabase* database,
                                         ZxGsOpenDrawable open, ZxGsCloseDrawable close) {
    assertMainThread();
    // The list holds the model from the start; the host gets a plain pointer and gives it back
    // through deleteModel().
    return m_models.emplace_back(new GsModel(renderType, database, open, close)).get();
}

// Compares addresses and never looks into the model, so a pointer to one that is already gone does
// no harm here.
bool GsGraphicsKernel::isListed(const ZxGsModel* model) const {
    return std::ranges::any_of(m_models, [=](const GsPtr<GsModel>& listed) { return listed.get() == model; });
}

void GsGraphicsKernel::deleteModel(ZxGsModel* model) {
    assertMainThread();
    // A null model, or one deleted before, isn't found and the call ends without effect.
    const auto listed = std::ranges::find_if(m_models, [=](const auto& entry) { return entry.get() == model; });
    if (listed == m_models.end())
        return;
    // One model may be bound under several keys and kinds, so all seven maps are searched. This
    // comes before the wait: a model on its way out can no longer be found by key.
    for (auto& bindings : m_modelsByKey)
        std::erase_if(bindings, [=](const auto& binding) { return binding.second == model; });
    // waits() is given this method and its argument, so that the deletion can be made again. The
    // model is still listed when it answers true, and a second call therefore finds it.
    if ((*listed)->waits(*this, &GsGraphicsKernel::deleteModel, model))
        return;
    const GsDoor door;
    GsPtr<GsModel> last = *listed; // its end may reach back to the kernel
    // Taken off the list while `last` still holds the model, so the vector isn't in the middle of
    // an erase when the model ends.
    m_models.erase(listed);
    // Let go before the next line, so that pictures which only this model used can count as
    // unused.
    last = nullptr;
    dropUnusedMaterialPictures();
}

// A null model removes the binding. A model that the kernel doesn't list is ignored, and the key
// then keeps the model it had. Kinds outside 0 to 6 are ignored too.
void GsGraphicsKernel::setModelForKey(const void* key, ZxGsModel* model, int32_t kind) {
    if (kind < 0 || kind >= int32_t(m_modelsByKey.size()))
        return;
    if (!model)
        m_modelsByKey[kind].erase(key);
    else if (isListed(model))
        m_modelsByKey[kind][key] = static_cast<GsModel*>(model);
}

ZxGsModel* GsGraphicsKernel::modelForKey(const void* key, int32_t kind) const {
    if (kind < 0 || kind >= int32_t(m_modelsByKey.size()))
        return nullptr;
    const auto found = m_modelsByKey[kind].find(key);
    return found == m_modelsByKey[kind].end() ? nullptr : found->second;
}

// Views

ZxQorIntView* GsGraphicsKernel::createInternalView(const ZxGsClientViewInfo* info) {
    const GsDoor door;
    auto* view = new GsView(info);
    // Told only once the view is fully made, as the listeners get the view itself.
    GsDoor::tellAll(GsGlobals::get().kernelReactors, [=](ZxGsKernelReactor& reactor) { reactor.viewWasCreated(view); });
    return view;
}

void GsGraphicsKernel::deleteView(ZxGsView* hostView) {
    assertMainThread();
    // Must come before the cast and before any use of the view: the host may pass one that is gone
    // already.
    if (!GsView::exists(hostView))
        return;
    auto* view = static_cast<GsView*>(hostView);
    if (view->waits(*this, &GsGraphicsKernel::deleteView, hostView))
        return;
    const GsDoor door;
    if (!m_beingDestroyed)
        GsDoor::tellAll(GsGlobals::get().kernelReactors,
                        [=](ZxGsKernelReactor& reactor) { reactor.viewToBeDestroyed(view); });
    // Off its device first, so the device no longer lists a view that is about to be deleted.
    if (view->gsDevice())
        view->gsDevice()->erase(view);
    // Read now, because the view can't be asked any more after its deletion below.
    GsDrawView* drawView = view->drawView();
    GsDrawThread* thread = GsGlobals::get().drawThread;
    // The draw view is cut off from the host's view before that is deleted, and is itself erased
    // only afterwards. In another order the draw thread could be left with a link to a deleted
    // view.
    if (drawView && thread)
        thread->unlinkHostView(drawView);
    delete view;
    if (drawView && thread)
        thread->eraseDrawView(drawView);
}

// Devices

ZxGsDevice* GsGraphicsKernel::createDevice(HWND window, uint32_t kind) {
    assertMainThread();
    if (kind == GsDevice::kRefused)
        return nullptr;
    // Only a screen device is given the window; for other kinds it is dropped.
    auto device = std::make_unique<GsDevice>(kind == GsDevice::kScreen ? window : nullptr, kind);
    // Looked at after the device is made. Without a virtual device the unique_ptr deletes the new
    // one again, and it never gets into the list.
    if (!GsGlobals::get().virtualDevice)
        return nullptr;
    GsGlobals::get().devices.push_back(device.get());
    return device.release();
}

ZxGsDevice* GsGraphicsKernel::createOffscreenDevice() {
    return GsGlobals::get().devices.emplace_back(new GsDevice(nullptr, GsDevice::kOffscreen));
}

void GsGraphicsKernel::deleteDevice(ZxGsDevice* hostDevice) {
    assertMainThread();
    auto* device = static_cast<GsDevice*>(hostDevice);
    std::vector<GsDevice*>& devices = GsGlobals::get().devices;
    if (std::ranges::count(devices, device) == 0)
        return;
    // Done before the wait, so a deletion that has to be repeated comes through here again.
    GsView::leaveDevice(device);
    if (device->waits(*this, &GsGraphicsKernel::deleteDevice, hostDevice))
        return;
    const GsDoor door;
    std::erase(devices, device);
    delete device;
}

Spanlet::Config* GsGraphicsKernel::bridgeConfiguration() { return Spanlet::global()->config(); }

// Reactors

void GsGraphicsKernel::addReactor(ZxGsKernelReactor* reactor) {
    if (!m_beingDestroyed && reactor)
        GsGlobals::get().kernelReactors.push_back(reactor);
}

void GsGraphicsKernel::removeReactor(ZxGsKernelReactor* reactor) {
    // Takes out the first entry only: a reactor added twice has to be removed twice, and until
    // then it is still listed once.
    const auto found = std::ranges::find(GsGlobals::get().kernelReactors, reactor);
    if (!m_beingDestroyed && found != GsGlobals::get().kernelReactors.end())
        GsGlobals::get().kernelReactors.erase(found);
}

void GsGraphicsKernel::addModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    if (m_beingDestroyed || !reactor)
        return;
    // With a model the reactor is entered there; with null it goes into the list that is common to
    // the process. Removal must name the same model, or null again, to find it.
    if (model)
        static_cast<GsModel*>(model)->addModelReactor(reactor);
    else
        GsGlobals::get().modelReactors.push_back(reactor);
}

void GsGraphicsKernel::removeModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) {
    if (m_beingDestroyed || !reactor)
        return;
    if (model) {
        static_cast<GsModel*>(model)->removeModelReactor(reactor);
        return;
    }
    auto& reactors = GsGlobals::get().modelReactors;
    if (const auto found = std::ranges::find(reactors, reactor); found != reactors.end())
        reactors.erase(found);
}

// Draws and images

QorInternalServices* GsGraphicsKernel::GetQorInternalServicesInstance() { return &QorInternalServicesImp::get(); }

void GsGraphicsKernel::setHostCallbacks(ZxGsHostCallbacks* callbacks) {
    QorInternalServicesImp::get().setHostCallbacks(callbacks);
}

void* GsGraphicsKernel::castToQorWorldDraw(ZxGiWorldDraw* draw) { return qorWorldDraw(draw); }
void* GsGraphicsKernel::castToQorViewportDraw(ZxGiViewportDraw* draw) { return qorViewportDraw(draw); }

void GsGraphicsKernel::worldDrawPath(ZxGiWorldDraw* draw, ZxArray<ZxGsDrawableLink>& path) {
    QorInternalServicesImp::get().worldDrawPath(draw, path);
}

void GsGraphicsKernel::viewportDrawPath(ZxGiViewportDraw* draw, ZxArray<ZxGsDrawableLink>& path) {
    QorInternalServicesImp::get().viewportDrawPath(draw, path);
}

bool GsGraphicsKernel::worldImage(ZxGiWorldDraw* draw, const ZxGiImageBGRA32& image, const ZxGePoint3d& position,
                                  const ZxGeVector3d& u, const ZxGeVector3d& v, uint32_t transparencyMode,
                                  uint32_t option) {
    if (QorWorldDraw* own = qorWorldDraw(draw))
        return own->collector().image(image, position, u, v, transparencyMode, option);
    // A foreign draw's geometry has no parameter for `option`, so it has no effect there. A null
    // draw answers false.
    return draw && draw->geometry().image(image, position, u, v, transparencyMode);
}

bool GsGraphicsKernel::viewportImage(ZxGiViewportDraw* draw, const ZxGiImageBGRA32& image, const ZxGePoint3d& position,
                                     const ZxGeVector3d& u, const ZxGeVector3d& v, uint32_t transparencyMode,
                                     uint32_t option) {
    if (QorViewportDraw* own = qorViewportDraw(draw))
        return own->collector().image(image, position, u, v, transparencyMode, option);
    return draw && draw->geometry().image(image, position, u, v, transparencyMode);
}

void GsGraphicsKernel::purgeRasterImage(uint64_t imageId, int64_t databaseKey) {
    GsRasterImageRegistry::get().purge(databaseKey, imageId);
}

void GsGraphicsKernel::setGlobalSwitch(uint8_t value) { GsGlobals::get().clipSwitch = value; }
