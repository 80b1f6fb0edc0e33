/*
 * Builds the table of named actions that a test can run against a Host, which gathers a kernel, a
 * device, a view, a model and a small drawing. Every entry pairs a name with a function taking the
 * Host, and the functions share nothing but that Host, a few static helpers and the global
 * services. Many entries leave their change behind, so what one does can depend on those run
 * before it. Some delete the view, the model or the device and set the Host's pointer to null,
 * while others use these pointers unchecked, so the caller has to replace missing objects in
 * between. Expectations inside the entries check the answers that must hold in whatever state the
 * Host is in.
 */
#include "doors/Table.h"

#include "common/Scoped.h"
#include "host/QorInternalServices.h"
#include "host/Spanlet.h"
#include "host/ZxDbExtents.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiViewportDraw.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGsGraphicsObject.h"
#include "imaging/Image.h"
#include "render/device/AVirtualDevice.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

// The list is a static local: it is built on the first call, and later calls return the same
// vector, so indexes and references into it stay valid. The helpers are static too, which lets the
// entries call them without capturing anything.
const std::vector<Deed>& deeds() {
    using Hint = ZxGsModel::InvalidationHint;
    // std::exchange empties h.view before deleteView is entered, so a callback that runs during
    // the deletion finds null in the Host and not a view that is half gone. Run a second time, the
    // helper passes null to deleteView. The two helpers below work the same way.
    static const auto endView = [](Host& h) { h.kernel->deleteView(std::exchange(h.view, nullptr)); };
    static const auto endModel = [](Host& h) { h.kernel->deleteModel(std::exchange(h.model, nullptr)); };
    static const auto endDevice = [](Host& h) { h.kernel->deleteDevice(std::exchange(h.device, nullptr)); };
    // Shows the host's drawing in a second window with a device and a view of its own, then takes
    // these down again. With own the view gets a fresh model; without it the host's model is shown
    // by two views on two devices at once.
    static const auto preview = [](Host& h, bool own) {
        windows::Window window(20, 20);
        ZxGsDevice* device = h.kernel->createDevice(&window, 0);
        // The vector's size has to match the count of 256 passed with its data, as a bare pointer
        // carries no length.
        const std::vector<uint32_t> palette(256, 0xFF8000FF);
        device->setLogicalPalette(palette.data(), 256);
        ZxGsModel* model =
            own ? h.kernel->createModel(ZxGsModel::kMain, &h.db, &zxdbOpenDrawable, &zxdbCloseDrawable) : h.model;
        // The window is a local declared before the device, so it is still alive when deleteDevice
        // runs at the end.
        ZxGsView* view = h.newView();
        device->add(view);
        view->add(h.space, model);
        device->update(nullptr, false);
        // The view goes first, while it is still added to the device and its model still exists.
        // The model is deleted just when it was created here, since h.model stays in use by the
        // host, and the device comes last.
        h.kernel->deleteView(view);
        if (own)
            h.kernel->deleteModel(model);
        h.kernel->deleteDevice(device);
    };
    // Some entries undo their change before they return and others leave it in place. When adding
    // one, decide which it is: a state left behind is what the next entries will work on.
    static const std::vector<Deed> list = {
        // The drawing.
        {"change itself", [](Host& h) { h.actor->changed(); }},
        {"erase itself", [](Host& h) { h.db.erase(h.actor->objectId()); }},
        {"erase and bring back",
         [](Host& h) {
             // The second argument of erase defaults to erasing; passing false brings the same
             // object back under its old id, so h.actor stays usable afterwards.
             h.db.erase(h.actor->objectId());
             h.db.erase(h.actor->objectId(), false);
         }},
        {"add", [](Host& h) { h.addSquare(3); }},
        {"erase the layer", [](Host& h) { h.db.erase(h.layer->objectId()); }},
        {"colour the layer", [](Host& h) { h.layer->setColor(ZxCmEntityColor(0xC20000FF)); }},
        {"add a layer and colour it",
         [](Host& h) {
             // The database takes over the record through the unique_ptr and returns a plain
             // pointer for further use. The random number in the name, such as L17 for 17, keeps
             // repeated runs from asking for one fixed name again and again.
             auto* layer = h.db.add(std::make_unique<ZxDbLayerTableRecord>(), h.db.layerTableId(),
                                    (L"L" + std::to_wstring(h.random())).c_str());
             layer->setColor(ZxCmEntityColor(0xC200FF00));
         }},
        {"erase the block", [](Host& h) { h.db.erase(h.block->objectId()); }},
        {"erase all",
         [](Host& h) {
             // The loop runs over a copy of the ids, so it stays valid even if erasing changes the
             // list that the block holds.
             for (ZxDbObjectId id : std::vector(h.space->entityIds()))
                 h.db.erase(id);
         }},
        {"throw", [](Host&) { throw std::runtime_error("host"); }, true},
        {"break", [](Host& h) { h.services.setUserBreak(1); }},
        // A drawable that only the view knows.
        {"add a transient one",
         [](Host& h) {
             // One transient entity exists at a time. Replacing it here would destroy a drawable
             // that the view may still show. Erasing it from the view leaves h.transient set, so
             // this entry does nothing again until "delete the transient one" has reset the
             // pointer.
             if (h.transient)
                 return;
             h.transient = std::make_unique<Host::Entity>();
             h.transient->onWorldDraw = [](ZxGiWorldDraw& draw) {
                 Host::square(draw, 0xFFFFFF, 50, 30);
                 return true;
             };
             // The view receives a plain pointer and the Host keeps the ownership through
             // h.transient.
             h.view->add(h.transient.get(), h.model);
         }},
        {"erase the transient one", [](Host& h) { h.view->erase(h.transient.get()); }},
        {"delete the transient one", [](Host& h) { h.transient = nullptr; }},
        // Views, models and devices.
        {"deleteView", endView},
        {"deleteModel", endModel},
        {"deleteDevice", endDevice},
        {"delete all",
         [](Host& h) {
             // The view is deleted before the model and the device it refers to. Any of the three
             // may already be null from an earlier entry, in which case the kernel is handed null.
             endView(h);
             endModel(h);
             endDevice(h);
         }},
        {"preview", [](Host& h) { preview(h, false); }},
        {"preview with a model", [](Host& h) { preview(h, true); }},
        {"device erase", [](Host& h) { h.device->erase(h.view); }},
        {"device erase, add",
         [](Host& h) {
             // The view is detached and attached again without being deleted, so its drawables and
             // its camera are not set anew here.
             h.device->erase(h.view);
             h.device->add(h.view);
         }},
        {"device eraseAll", [](Host& h) { h.device->eraseAll(); }},
        {"onSize",
         [](Host& h) {
             // A Host can be without a window. Where there is one, it is resized before the device
             // is told, so that both agree on 40 by 40 when onSize runs.
             if (h.window)
                 h.window->resize(40, 40);
             h.device->onSize(40, 40);
         }},
        {"device update", [](Host& h) { h.device->update(nullptr, false); }},
        {"device updateAsynchronously", [](Host& h) { h.device->updateAsynchronously(nullptr); }},
        {"device invalidateAll", [](Host& h) { h.device->invalidateAll(ZxGsModel::kMain); }},
        {"device invalidateCaches", [](Host& h) { own(h.device).invalidateMainCaches(ZxGsModel::kHintAll); }},
        {"getSnapShot",
         [](Host& h) {
             h.device->getSnapShot({0, 0}, {}, 1, 0);
         }},
        {"colours",
         [](Host& h) {
             uint32_t palette[256] = {};
             h.device->setBackgroundColor(0xFF202020);
             h.device->setLogicalPalette(palette, 256);
             h.device->onDisplayDepthChange(8);
         }},
        {"view update", [](Host& h) { h.view->update(); }},
        {"updateIfPending", [](Host& h) { own(h.view).updateIfPending(); }},
        {"view eraseAll", [](Host& h) { h.view->eraseAll(); }},
        {"view eraseAll, add",
         [](Host& h) {
             // Erasing everything also removes a transient entity from the view, and just the
             // block is added back.
             h.view->eraseAll();
             h.view->add(h.space, h.model);
         }},
        {"view eraseModel", [](Host& h) { own(h.view).eraseModel(h.model); }},
        {"view invalidate", [](Host& h) { h.view->invalidate(); }},
        {"invalidateViewportDependentCaches", [](Host& h) { h.view->invalidateViewportDependentCaches(); }},
        {"setViewport",
         [](Host& h) {
             h.view->setViewport({5, 5, 30, 30});
         }},
        {"setViewport outside",
         [](Host& h) {
             h.view->setViewport({200, 200, 300, 300});
         }},
        {"setView",
         [](Host& h) {
             // The camera stands 90 above its target and looks straight down. The direction (0, 0,
             // 90) and the up vector (0, 1, 0) have a dot product of 0, so they are perpendicular
             // and define a proper orientation.
             h.view->setView({9, 9, 90}, {9, 9, 0}, {0, 1, 0}, 20, 20, ZxGsView::kPerspective);
         }},
        {"view setVisualStyle", [](Host& h) { h.view->setVisualStyle(ZxGiVisualStyle(8)); }},
        {"excludeLayer", [](Host& h) { h.view->excludeLayer(h.layer->objectId()); }},
        {"clearExcludedLayers", [](Host& h) { h.view->clearExcludedLayers(); }},
        {"hide and show",
         [](Host& h) {
             h.view->hide();
             h.view->show();
         }},
        {"interactivity",
         [](Host& h) {
             // Begin and end are paired here. The entry "beginInteractivity" that follows makes
             // the first call alone and leaves the view in that state.
             h.view->beginInteractivity(1);
             h.view->endInteractivity();
         }},
        {"beginInteractivity", [](Host& h) { h.view->beginInteractivity(1); }},
        {"clone", [](Host& h) { h.kernel->deleteView(h.view->clone(true, 2)); }},
        {"captureImage",
         [](Host& h) {
             h.view->captureImage({0, 0}, {0, 0, 9, 9}, false, GS::kAsIs, false);
         }},
        {"pick", [](Host& h) { h.pick(); }},
        {"traverse", [](Host& h) { h.traverse(); }},
        {"render", [](Host& h) { h.render(); }},
        {"setDrawOrder", [](Host& h) { own(h.view).setDrawOrder(nullptr, ZxQorIntView::kBefore); }},
        {"ask",
         [](Host& h) {
             // A host looks whether something is shown before it shows or hides it.
             const auto ask = [&](ZxGsModel* model, ZxGsDevice* device) {
                 // Compares three ways of asking for the same state. A null model stands for "not
                 // shown": modelOf must then return null and h.model must occur 0 times in the
                 // list of models, otherwise exactly once, even if several drawables share it.
                 EXPECT_EQ(h.view->modelOf(h.space), model);
                 EXPECT_EQ(h.view->device(), device);
                 ZxArray<ZxGsModel*> models;
                 h.view->getModels(models);
                 EXPECT_EQ(std::ranges::count(models, h.model), model ? 1 : 0);
             };
             // Earlier entries may have left anything in the view, so it is emptied and detached
             // first. That gives the first ask a known start.
             h.view->eraseAll();
             h.device->erase(h.view);
             ask(nullptr, nullptr);
             // Erasing a drawable that the view does not hold returns false, and it returns true
             // further down, once the block has been added.
             EXPECT_FALSE(h.view->erase(h.space));
             h.view->add(h.space, h.model);
             h.device->add(h.view);
             ask(h.model, h.device);
             EXPECT_TRUE(h.view->erase(h.space));
             // The device lets go of the view but does not delete it, so the view can still be
             // asked and now reports no device.
             h.device->eraseAll();
             ask(nullptr, nullptr);
             h.view->add(h.space, h.model);
             // Removing the model takes the block added through it out of the view as well, so
             // modelOf returns null. The device is null at this point because of the eraseAll
             // above, not because of this call.
             own(h.view).eraseModel(h.model);
             ask(nullptr, nullptr);
             // The last steps attach the view and the block again, so the entry ends with the
             // drawing shown on the host's device.
             h.device->add(h.view);
             h.view->add(h.space, h.model);
             ask(h.model, h.device);
         }},
        {"another device",
         [](Host& h) {
             windows::Window window(20, 20);
             ZxGsDevice* device = h.kernel->createDevice(&window, 0);
             // A view belongs to one device at a time: adding it here moves it away from h.device
             // without an erase, as the next line checks.
             device->add(h.view);
             EXPECT_EQ(h.view->device(), device);
             device->update(nullptr, false);
             // The view has to move back before the second device is deleted, so that the deletion
             // no longer concerns it. The final check makes sure that deleting the old device did
             // not cut the new link.
             h.device->add(h.view);
             h.kernel->deleteDevice(device);
             EXPECT_EQ(h.view->device(), h.device);
         }},
        {"show a preview", [](Host& h) { h.showPreview(); }},
        {"move the preview",
         [](Host& h) {
             h.showPreview();
             // showPreview comes first so that there is a preview to move. The remainder by 20
             // keeps the shift in x below 20, for example 47 gives 7, while y is fixed at 3.
             h.preview->setTransform(ZxGeMatrix3d::translation({double(h.random() % 20), 3, 0}));
         }},
        {"end the preview", [](Host& h) { h.endPreview(); }},
        {"camera",
         [](Host& h) {
             h.view->moveCamera(1, 2, 3);
             h.view->zoomCamera(1.5);
             h.view->zoomToExtents({0, 0, 0}, {50, 50, 0});
             h.view->zoomToWindow({5, 5}, {20, 20});
             h.view->setFrontClipDistance(10);
             h.view->setFrontClipOn(true);
             // Clipping is switched off again, but the moved camera, the distance of 10 and the
             // viewport set below stay in effect.
             h.view->setFrontClipOn(false);
             (void)h.view->worldToDeviceMatrix();
             h.view->setViewportFromPoints({0.2, 0.2}, {0.5, 0.5});
         }},
        {"clip region",
         [](Host& h) {
             // The points of the contours lie in one flat array, and the counts tell how many
             // belong to each contour. Here there is one contour of 3 points.
             const uint32_t count = 3;
             const ZxGsDCPoint corners[] = {{5, 5}, {50, 5}, {20, 40}};
             // Takes the same contour arguments as setClipRegion in "leave a clip region" and, as
             // the check below shows, the view clips by them afterwards.
             GsViewCameraChanged(h.view, 1, &count, corners);
             // At y = 20 the triangle spans x from about 11.4 to 37.1, so x = 20 is well inside.
             // Move the corners and this point has to be checked again.
             EXPECT_TRUE(h.view->pointInClipRegion(20, 20));
             h.view->removeClipRegion();
         }},
        {"settings of a view",
         [](Host& h) {
             h.view->setVisualStyleId({});
             h.view->setBackground({});
             h.view->setLightingFlag(false);
             h.view->includeLayer(h.layer->objectId());
             h.view->invalidateRect({1, 1, 9, 9});
             own(h.view).setTransparency(false);
             own(h.view).touchVisualStyle();
             own(h.view).noteModelChange(h.model);
             own(h.view).updateLumexWorld();
             GetQorInternalServicesInstance()->markContext(h.view);
             // The inner call runs first, switches the setting to true and returns a value, which
             // the outer call then writes. This puts back what the inner call reported.
             GsRenderWriteDepthBuffer(h.view, GsRenderWriteDepthBuffer(h.view, true));
             GsDegradeView(h.view);
             GsFastEndInteractivity(h.view);
         }},
        {"invalidateCachesWithReason",
         [](Host& h) {
             for (const Hint hint : {ZxGsModel::kHintAll, ZxGsModel::kHintPerView, ZxGsModel::kHintWorldResults})
                 own(h.view).invalidateCachesWithReason(hint, h.view);
         }},
        {"eraseFromRenderType, add",
         [](Host& h) {
             own(h.view).eraseFromRenderType(h.space, ZxGsModel::kMain);
             h.view->add(h.space, h.model);
         }},
        {"questions",
         [](Host& h) {
             // None of these answers is compared. The entry notices a call that crashes or throws,
             // but not a changed result.
             ZxDbExtents box;
             ZxGePoint3d low, high;
             own(h.view).bounds(ZxGsModel::kMain, box);
             own(h.view).extents(h.model, box);
             own(h.view).containsNode(h.actor, ZxGsModel::kMain);
             own(h.view).isDrawableVisible(h.actor, nullptr);
             h.view->extentsInView({0, 0, 0}, {9, 9, 9});
             h.model->drawableExtents(h.space, low, high);
             GetQorInternalServicesInstance()->visibilityTest(h.view, {9, 9, 0}, 1);
             ZxGeMatrix3d fitted;
             GetQorInternalServicesInstance()->fitDrawableTristrips(h.actor, fitted);
         }},
        {"interactive render",
         [](Host& h) {
             // The view's session is closed before the device starts its own. Pause, resume and
             // the progress query then lie between the device's begin and end.
             h.view->beginInteractiveRender(nullptr);
             h.view->endInteractiveRender();
             h.device->beginInteractiveRender(nullptr);
             h.device->pauseInteractiveRender();
             h.device->resumeInteractiveRender();
             h.device->checkRenderingProgress();
             h.device->endInteractiveRender();
         }},
        {"settings of a device",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             services.setLineWeightDisplay(h.device, true);
             services.setLineWeightScale(h.device, 2);
             services.setLineWeightMode(h.device, 1);
             // Writing back the value just read runs the setter without changing the setting,
             // unlike the line weight calls above, whose values remain.
             services.setHighlightSettingA(h.device, services.highlightSettingA(h.device));
             services.invalidateDeviceViews(h.device, nullptr);
             h.device->setFontKerningDisplay(true);
             h.device->invalidateRect({1, 1, 9, 9}, ZxGsModel::kMain);
             // The suspension is lifted at once, otherwise later entries that update the device
             // would run against a suspended one.
             own(h.device).setUpdateSuspended(true);
             own(h.device).setUpdateSuspended(false);
         }},
        {"metafile", [](Host& h) { h.metafile(); }},
        {"reactors",
         [](Host& h) {
             // Both reactors live on the stack, so each registration below needs its removal
             // before the function returns. Without it the kernel or the model would keep a
             // pointer to a dead object.
             ZxGsKernelReactor kernel;
             ZxGsModelReactor model;
             h.kernel->addReactor(&kernel);
             h.kernel->addModelReactor(h.model, &model);
             h.kernel->removeModelReactor(h.model, &model);
             // The comma operator guarantees that the add is finished before the remove begins.
             // The same reactor is registered by three different routes, one after the other and
             // never twice at once.
             AddQorModelReactor(h.model, &model), RemoveQorModelReactor(h.model, &model);
             GsAddModelReactor(h.model, &model), GsRemoveModelReactor(h.model, &model);
             h.kernel->removeReactor(&kernel);
         }},
        {"turn the camera",
         [](Host& h) {
             h.view->rollCamera(0.3);
             h.view->orbitCamera(0.2, 0.4);
             h.view->turnCamera(0.1, 0.05);
             h.view->setBackClipDistance(-50);
             h.view->setBackClipOn(true);
             // The stretch and the back clipping are both switched off again below, while the
             // turned camera, the depth scale and the clip distance stay.
             own(h.view).setDepthScale(0.1);
             own(h.view).setStretchToViewport(true);
             own(h.view).setStretchToViewport(false);
             h.view->setBackClipOn(false);
         }},
        {"roll the camera", [](Host& h) { h.view->rollCamera(0.5); }},
        {"orbit", [](Host& h) { h.view->orbitCamera(1, 1); }},
        {"leave a clip region",
         [](Host& h) {
             const uint32_t count = 3;
             const ZxGsDCPoint corners[] = {{5, 5}, {50, 5}, {20, 40}};
             // Nothing removes the region here, in contrast to "clip region", so the following
             // entries run with a clipped view.
             h.view->setClipRegion(1, &count, corners);
         }},
        {"hide", [](Host& h) { h.view->hide(); }},
        {"lighting off", [](Host& h) { h.view->setLightingFlag(false); }},
        {"background", [](Host& h) { h.view->setBackground(h.background->objectId()); }},
        {"visual style by id", [](Host& h) { h.view->setVisualStyleId(h.style->objectId()); }},
        {"more settings of a view",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             own(h.view).startFade();
             own(h.view).setViewportSettingFallback(500);
             // This line and the next write back what they read, so the setters run and the two
             // settings keep their values.
             own(h.view).setHostFlag(own(h.view).hostFlag());
             own(h.view).setModelChangeNoted(own(h.view).modelChangeNoted());
             h.view->setMark();
             h.view->clearMark();
             // The switches and values in this block go on and then back to 0, and the style of
             // the view ends with an empty id, whatever it was before.
             services.setContextSwitch(h.view, 1);
             services.setContextSwitch(h.view, 0);
             services.setContextValue(h.view, 1);
             services.setContextValue(h.view, 0);
             services.setContextFlagFromZero(h.view, 1);
             services.setViewVisualStyle(h.view, h.style->objectId());
             services.setViewVisualStyle(h.view, {});
             services.resetTransformLink(h.view, 0);
             const uint8_t color[3] = {200, 100, 50}, white[3] = {255, 255, 255};
             GsTorvSetLightParameters(h.view, 0, 0, color);
             // Ends on white, so that the colour set just above does not tint what later entries
             // draw.
             GsTorvSetLightParameters(h.view, 0, 0, white);
         }},
        {"dimming",
         [](Host& h) {
             // The colour and the factor are set before dimming is enabled. The actor is then
             // exempted while dimming is on, and the last call turns it off, so later entries are
             // drawn undimmed.
             const uint8_t color[3] = {90, 90, 90};
             GsTorvSetDimmingMaterial(color, 0.5F);
             GsTorvSetDimmingEnable(h.view, true);
             ZxArray<ZxDbObjectId> ids;
             ids.append(h.actor->objectId());
             GsTorvSetDimmingMaterialExclusionListByID(h.model, &ids);
             GsTorvSetDimmingEnable(h.view, false);
         }},
        {"more questions",
         [](Host& h) {
             ZxGePoint2d low, high;
             ZxGePoint3d min, max;
             ZxGsDCRect rect;
             ZxGiVisualStyle style;
             h.view->getViewport(rect);
             h.view->getViewportPoints(low, high);
             h.view->viewDependentTransform({1, 1, 0}, low);
             h.view->pointInView({1, 1, 0});
             h.view->visualStyle(style);
             h.view->modelToDeviceMatrix();
             h.view->viewportDeviceMatrix();
             h.view->takeRefusedChange();
             own(h.view).viewportSetting();
             h.model->getVisualStyle(style);
             // The path is asked about twice, once with a marker and once with a null marker,
             // since the second call has to cope without one.
             const int64_t marker = 0;
             h.highlights->isPathHighlighted(h.path(), &marker, h.view);
             h.highlights->isPathHighlightedInView(h.path(), nullptr, h.view);
             ZxArray<ZxGsModel*> models;
             models.append(h.model);
             own(h.model).sharesRenderTypeWith(models);
             QorInternalServices& services = *GetQorInternalServicesInstance();
             services.viewExtents(h.view, min, max);
             ZxGeMatrix3d box;
             services.fitNodeTristrips(services.nodeOf(h.space), box);
             services.findTextureMapFile(L"other");
             ZxGsFontRecord font{L"DejaVu Sans"};
             ZxGsFontMetrics metrics;
             services.fontMetrics(font, metrics);
             // Holds as long as the kernel keeps h.model for the key &h.db with the number 0. That
             // is the pair which "remove reactors" passes together with a null model.
             EXPECT_EQ(h.kernel->modelForKey(&h.db, 0), h.model);
         }},
        {"more settings of a device",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             // The count given below is the number of entries, 2, and not the 8 bytes that they
             // take up.
             const uint8_t physical[2][4] = {{9, 9, 9, 0}, {200, 0, 0, 0}};
             h.device->setPhysicalPalette(physical, 2);
             h.device->setHostValue(h.device->hostValue());
             h.device->setHostData(3);
             h.device->setHostFlag(1);
             h.device->setDesiredFrameRate(10);
             services.setPixelLineWeights(h.device, true);
             services.setPixelLineWeights(h.device, false);
             GsDebuggerCapture(h.device);
             own(h.device).invalidateCaches(ZxGsModel::kHintPerView, ZxGsModel::kMain);
         }},
        {"an image material",
         [](Host&) {
             const float transform[3] = {1, 1, 1};
             // The new material goes straight to the deletion, so no name is needed for it and
             // nothing is left to free.
             GsRenderDeleteMaterial(GsRenderNewMaterial(L"none.png", nullptr, true, transform, 10));
         }},
        {"the host's own objects",
         [](Host&) {
             // Every override throws, which stands for a host object that fails. The services have
             // to keep such exceptions to themselves and answer 0, so the sums below must be 0 and
             // nothing may escape from the void calls either.
             struct Object : ZxGsGraphicsObject {
                 int32_t forwardInteger(int32_t) override { throw std::runtime_error("host"); }
                 int32_t forwardDouble(double) override { throw std::runtime_error("host"); }
                 int32_t setSwitch(uint8_t) override { throw std::runtime_error("host"); }
                 int32_t call(int32_t) override { throw std::runtime_error("host"); }
                 int32_t call2() override { throw std::runtime_error("host"); }
                 void refresh(int32_t) override { throw std::runtime_error("host"); }
             } object;
             QorInternalServices& services = *GetQorInternalServicesInstance();
             // Locals are destroyed in reverse order, so bridge ends while the object it points to
             // is still alive. Keep the object declared first.
             const Scoped bridge(Spanlet::global()->graphics, &object);
             EXPECT_EQ(services.bridgeSwitch(nullptr, 1) + services.bridgeCall(1) + services.bridgeCall2(), 0);
             EXPECT_EQ(services.forwardInteger(&object, 1) + services.forwardDouble(&object, 1), 0);
             services.setViewKind(&object, 5);
             services.bridgeQuery(&object);
         }},
        {"kernel",
         [](Host& h) {
             DBRMInit();
             EXPECT_EQ(AcquireGraphicsKernel(), h.kernel.get());
             h.kernel->setGlobalSwitch(0);
             h.kernel->deleteView(h.kernel->createInternalView());
             // The key is the address of the Host, not that of its database, so the entry that
             // leads to h.model by &h.db is left alone. The null on the next line clears the pair
             // again.
             h.kernel->setModelForKey(&h, h.model, 3);
             h.kernel->setModelForKey(&h, nullptr, 3);
         }},
        {"more settings of a model",
         [](Host& h) {
             // Each run raises the value by one and nothing lowers it, so the order value differs
             // from run to run.
             own(h.model).setOrderValue(own(h.model).orderValue() + 1);
             own(h.model).setStoredFlag(1);
             h.model->setViewFlag(1);
             h.model->setViewFlag(0);
             h.model->setMarksViewsOnChange(h.model->marksViewsOnChange());
             ZxArray<ZxGePoint3d> line;
             line.append({0, 0, 0});
             line.append({9, 9, 0});
             // The section follows the line through the two points, and its direction (9, 9, 0) is
             // perpendicular to the vector (0, 0, 1). Switching the section on and off below
             // leaves the line itself stored in the model.
             h.model->setSection(line, {0, 0, 1});
             h.model->setSectionEnabled(1);
             h.model->setSectionEnabled(0);
             h.model->setSectionVisualStyleId({});
             GetQorInternalServicesInstance()->setModelSwitch(h.model, 1);
             GetQorInternalServicesInstance()->setModelSwitch(h.model, 0);
             h.model->notifyModifiedAll(h.actor, h.space);
             GetQorInternalServicesInstance()->notifyDrawableModified(h.actor, h.space);
         }},
        {"highlight a path and end it",
         [](Host& h) {
             h.highlights->highlightPath(h.path(), 0, GS::HighlightStyle(2), h.view, 0, 0);
             h.highlights->setPathHighlightTarget(0, h.actor, h.view);
             // The path, the 0 and the view repeat the arguments of highlightPath, so that this
             // ends that very highlight.
             h.highlights->unhighlightPath(h.path(), 0, h.view);
         }},
        {"change a material",
         [](Host& h) {
             // Reports a change on the three objects without altering a value, so whatever depends
             // on them has to cope with a notice that brings nothing new.
             h.material->changed();
             h.background->changed();
             h.style->changed();
         }},
        // Models.
        {"addRoot, eraseRoot",
         [](Host& h) {
             h.model->addRoot(h.actor);
             h.model->eraseRoot(h.actor);
         }},
        {"notifications by id",
         [](Host& h) {
             h.model->notifyModifiedById(h.actor, h.space->objectId(), 1);
             h.model->notifyModifiedByIdAll(h.actor, h.space->objectId());
             // The erased notice is followed by an added one, so the model ends with the actor
             // present. The database is not touched and still holds the actor throughout.
             h.model->notifyErasedById(h.actor, h.space->objectId());
             h.model->notifyAddedById(h.actor, h.space->objectId());
         }},
        {"settings of a model",
         [](Host& h) {
             h.model->setVisualStyleId({});
             h.model->setBackgroundId({});
             h.model->setShadowPlaneLocation(1);
             // Inactive first and active last, so the view remains active in the model for later
             // entries.
             own(h.model).setViewActive(h.view, 0);
             own(h.model).setViewActive(h.view, 1);
             own(h.model).setViewMode(0);
             own(h.model).invalidateEx(ZxGsModel::kHintAll, true);
             GsTorvSetDimmingMaterialExclusionList(h.model, nullptr);
             GetQorInternalServicesInstance()->purgeRasterImage(1, 1);
         }},
        {"highlight a node",
         [](Host& h) {
             // A drawable need not have a node, as "drawables by services" allows for, so the
             // highlight calls can receive null here.
             ZxGsNode* node = GetQorInternalServicesInstance()->nodeOf(h.actor);
             h.highlights->highlight(node, 7, GS::HighlightStyle(1), nullptr, 0, 0);
             h.highlights->unhighlight(7, nullptr);
             // The drawable is created and handed on for destruction in one expression, so none is
             // left over.
             h.highlights->destroyHighlightDrawable(h.highlights->createHighlightDrawable(node, 0, 1, h.view));
         }},
        {"invalidate", [](Host& h) { h.model->invalidate(ZxGsModel::kHintAll); }},
        {"invalidate by all hints",
         [](Host& h) {
             // The hints are walked as plain numbers and cast, and the upper bound is included. A
             // hint added with a value above kHintViewUpdate would not be reached.
             for (uint32_t hint = 0; hint <= ZxGsModel::kHintViewUpdate; ++hint)
                 h.model->invalidate(Hint(hint));
         }},
        {"reorderChild", [](Host& h) { h.model->reorderChild(h.actor, nullptr, h.space, 0); }},
        {"setTransform",
         [](Host& h) {
             h.model->setTransform(ZxGeMatrix3d::translation({3, 3, 0}));
         }},
        {"model setVisualStyle", [](Host& h) { h.model->setVisualStyle(ZxGiVisualStyle(8)); }},
        {"style of one object",
         [](Host& h) {
             own(h.model).setObjectVisualStyleOverride(ZxGiVisualStyle(2), ZxGiVisualStyle(8), h.actor);
             own(h.model).removeObjectVisualStyleOverride(h.actor);
         }},
        {"scales",
         [](Host& h) {
             h.model->setRegenScale(2);
             own(h.model).setRefreshScale(2);
             h.model->setRegenSwitch(0);
             h.model->setViewSwitch(1);
             h.model->setHighlightFlag(1);
             h.model->setHighlightFlag(0);
             // The highlight flag and the view switch are back at 0 here, while both scales stay
             // at 2 and the regen switch stays at 0.
             h.model->setViewSwitch(0);
         }},
        {"notifications",
         [](Host& h) {
             h.model->notifyModified(h.actor, h.space, 3);
             // As with the notices by id, erased comes before added, so the model does not go on
             // believing that the actor is gone.
             h.model->notifyErased(h.actor, h.space);
             h.model->notifyAdded(h.actor, h.space);
         }},
        {"highlight",
         [](Host& h) {
             h.highlights->highlightPath(h.path(), 0, GS::HighlightStyle(1), nullptr, 0, 0);
             h.highlights->unhighlightAll(nullptr);
         }},
        {"highlight and leave it",
         [](Host& h) {
             // The remainder by 8 picks a style from 0 to 7. The highlight stays until an entry
             // such as "unhighlight" ends it, and it is bound to the one view or to none.
             h.highlights->highlightPath(h.path(), 0, GS::HighlightStyle(h.random() % 8),
                                         h.random() % 2 ? h.view : nullptr, 0, 0);
         }},
        {"unhighlight", [](Host& h) { h.highlights->unhighlightAll(h.random() % 2 ? h.view : nullptr); }},
        {"the rest of a view's questions",
         [](Host& h) {
             ZxGsView& view = *h.view;
             EXPECT_EQ(view.graphicsKernel(), h.kernel.get());
             EXPECT_TRUE(view.clientViewInfo());
             (void)(view.position() - view.target()).dotProduct(view.upVector());
             // The commas merely string the calls together; the values are dropped.
             view.isPerspective(), view.fieldWidth(), view.fieldHeight();
             view.isFrontClipOn(), view.frontClipDistance(), view.isBackClipOn(), view.backClipDistance();
             (void)view.viewingMatrix(), (void)view.projectionMatrix();
             view.isValid(), view.isVisible(), view.isMarked(), view.isInteractiveRenderRunning();
             (void)view.visualStyleId(), (void)view.background();
             own(h.view).isStretchToViewport(), own(h.view).isStartingInteractiveRender();
             uint8_t color[3];
             GsTorvGetLightParameters(h.view, 0, 0, color);
             GetQorInternalServicesInstance()->fastEndInteractivity(h.view);
         }},
        {"the rest of a device's questions",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             EXPECT_EQ(h.device->graphicsKernel(), h.kernel.get());
             h.device->getBackgroundColor(), h.device->hostData(), h.device->isValid();
             h.device->capabilityWidth(), h.device->capabilityHeight(), h.device->isInteractiveRenderActive();
             own(h.device).defaultView(), own(h.device).isUpdateSuspended();
             // This setter and the two below get back the value just read, so the highlight
             // settings are left as they were.
             services.setHighlightSettingB(h.device, services.highlightSettingB(h.device));
             services.setHighlightSettingC(h.device, services.highlightSettingC(h.device));
             services.setHighlightSettingD(h.device, services.highlightSettingD(h.device));
             services.createVirtualDevice(nullptr)->ReleaseRef(); // it is the host's
         }},
        {"the rest of a model's questions",
         [](Host& h) {
             ZxGsModel& model = *h.model;
             EXPECT_EQ(model.graphicsKernel(), h.kernel.get());
             EXPECT_EQ(model.renderType(), ZxGsModel::kMain);
             (void)model.visualStyleId(), (void)model.backgroundId(), (void)model.transform();
             model.highlightFlag(), model.viewSwitch(), model.regenSwitch(), model.regenScale();
             model.isSectionEnabled(), model.shadowPlaneLocation(), own(h.model).refreshScale();
             ZxArray<ZxGePoint3d> line;
             line.append({0, 0, 0});
             line.append({9, 9, 0});
             model.setSectionWithLimits(line, {0, 0, 1}, 1, 2);
         }},
        {"services of a draw",
         [](Host& h) { // there is none at most callbacks
             QorInternalServices& services = *GetQorInternalServicesInstance();
             // Set during a draw callback and null otherwise. The traits and the geometry derived
             // from it are then null as well, and the calls below are made all the same, so the
             // services have to accept null.
             ZxGiCommonDraw* const draw = h.drawing;
             ZxGiSubEntityTraits* const traits = draw ? &draw->subEntityTraits() : nullptr;
             ZxGiGeometry* const geometry = draw ? draw->rawGeometry() : nullptr;
             // dynamic_cast gives null for a null pointer and for a draw of the other kind. During
             // a world draw the viewport calls therefore get null, and the other way round.
             auto* const world = dynamic_cast<ZxGiWorldDraw*>(draw);
             auto* const viewport = dynamic_cast<ZxGiViewportDraw*>(draw);
             ZxArray<ZxGsDrawableLink> path;
             services.worldDrawPath(draw, path), h.kernel->worldDrawPath(world, path);
             services.viewportDrawPath(draw, path), h.kernel->viewportDrawPath(viewport, path);
             h.kernel->castToQorWorldDraw(world), h.kernel->castToQorViewportDraw(viewport);
             GsRenderViewWorld(draw), GsRenderViewViewport(draw), GsRenderMaterialsEnabled(draw);
             services.worldDrawContext(draw), services.viewportDrawContext(draw), services.texturesEnabled(draw);
             GsRenderTexturesEnabled(draw), services.setWriteDepthBuffer(h.view, true);
             double range[2];
             services.deviation(draw, 0, {}, range);
             // The inner call switches the lights on and returns a value, and the outer call sets
             // that value again, so the draw goes on as before.
             services.setDefaultLightsOn(draw, services.setDefaultLightsOn(draw, true));
             const float place[3] = {1, 1, 1};
             // The same material serves two begin and end pairs, one by the services and one by
             // the free functions. It may be deleted after the second end and not earlier.
             GsMaterial* const material = services.createImageMaterial(L"none.png", nullptr, true, place, 0);
             services.beginMaterialOverride(draw, material), services.endMaterialOverride(draw);
             GsRenderDrawMaterialBegin(draw, material), GsRenderDrawMaterialEnd(draw);
             services.deleteMaterial(material);
             // The override is pushed and popped only where the traits support it, in balance. The
             // clear that follows is called in every case, even with null traits.
             if (services.supportsMarkerOverride(traits))
                 services.pushMarkerOverride(traits, true, 7), services.popMarkerOverride(traits);
             services.clearMarkerOverride(traits);
             services.setVisualStyleColor(traits, 3, 1, 1, 0, 0), services.setVisualStyleInt(traits, 3, 1, 1);
             services.setVisualStyleDouble(traits, 3, 1, 1), services.copyVisualStyle(traits, ZxGiVisualStyle(2));
             const ZxGePoint3d line[] = {{10, 20, 0}, {40, 20, 0}};
             services.drawPolylinePoints(geometry, 2, line);
             // An image of 2 by 2 needs 4 pixels, which is the length of this array. Changing one
             // means changing the other.
             const uint32_t pixels[4] = {};
             const ZxGiImageBGRA32 image{2, 2, pixels};
             h.kernel->worldImage(world, image, {}, {2, 0, 0}, {0, 2, 0}, 0, 0);
             h.kernel->viewportImage(viewport, image, {}, {2, 0, 0}, {0, 2, 0}, 0, 0);
             const uint64_t arguments[8] = {};
             services.drawImage(draw, nullptr), services.extendedGeometryCall(geometry, arguments);
         },
         true},
        {"texts",
         [](Host&) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             ZxGePoint3d box[4];
             services.textExtents(L"Ab", L"DejaVu Sans", 1, {{5, 1, 0, 1, 0}}, 1, 0, 2, box, nullptr, nullptr);
             double width;
             services.characterWidth({L"DejaVu Sans"}, L'A', 5, 0, 1, width);
         }},
        {"settings of the services",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             EXPECT_EQ(h.kernel->GetQorInternalServicesInstance(), &services);
             GsTextureCallback textures;
             // textures is filled in only when the call returns true, so the value is cleared and
             // restored solely in that case.
             if (services.servicesValue(textures))
                 services.setServicesValue(nullptr), services.setServicesValue(textures);
             services.setServicesFlag(services.servicesFlag()), services.setServicesValue2(services.servicesValue2());
             // Named so that the add and the remove get the same callback. Two lambdas written out
             // in place would be two different functions and the removal would not match.
             const GsFrameCallback other = [](ZxGsView*, uint8_t) {};
             GsAddFrameCallback(other), GsRemoveFrameCallback(other);
             uint32_t version;
             services.versionInfo(&version, &version);
             const GsDebugCommandInfo* commands;
             services.diagnosticCommandTable(commands);
             DBRMTerm();
         }},
        {"switches of the bridge",
         [](Host& h) {
             // This is the kernel's live configuration and not a copy, so the changes take effect
             // in the update below and outlast the entry unless they are set back.
             Spanlet::Config& config = *h.kernel->bridgeConfiguration();
             const double fade = config.fadeFactor;
             config.fadeFactor = 0.5;
             config.transparencyDisplay = config.occlusion = false;
             config.currentLineWeight = 50;
             h.device->update(nullptr, false);
             // The fade factor returns to the value read before. The transparency display and the
             // line weight get fixed values instead, and occlusion stays false.
             config.fadeFactor = fade;
             config.transparencyDisplay = true;
             config.currentLineWeight = 25;
         }},
        {"drawables by services",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             // Both services must agree, whether or not the actor has a node at the moment.
             EXPECT_EQ(services.hasNode(h.actor), services.nodeOf(h.actor) != nullptr);
             services.notifyDrawableErased(h.actor, h.space);
             h.model->notifyAdded(h.actor, h.space);
         }},
        {"close the window",
         [](Host& h) {
             if (!h.window)
                 return;
             // The new window is made while the old one still exists, so the two cannot share an
             // address. After the swap, resetting next destroys the old window.
             auto next = std::make_unique<windows::Window>(Host::kSize, Host::kSize);
             h.window.swap(next);
             next = nullptr;
             // The device is updated once after its old window has gone, and then it is deleted.
             // The Host is left with a new window and a null device.
             h.device->update(nullptr, false);
             endDevice(h);
         }},
        {"remove reactors", [](Host& h) { h.kernel->setModelForKey(&h.db, nullptr, 0); }},
        {"runMainThreadRequests", [](Host&) { GetQorInternalServicesInstance()->runMainThreadRequests(5); }},
    };
    return list;
}
