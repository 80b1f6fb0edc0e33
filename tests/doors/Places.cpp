/*
 * Builds the table that pairs the name of a host callback with an action meant to lead the system
 * into it. An entry only stirs the system: agrees() first stores the deed and the place name in
 * the Host, then calls provoke, and the deed is to run once the host reaches that name. Many
 * callbacks come up in a plain redraw and share one helper, while others need a set-up of their
 * own.
 */
#include "doors/Table.h"

#include "host/QorInternalServices.h"
#include "host/ZxGiDrawableEvent.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsGraphicsObject.h"
#include "imaging/Image.h"
#include "older/KV_Renderer.h"

// The table is a function-local static, built on the first call and handed out by reference.
// playSession() picks a row by random number modulo the size, so adding, removing or moving rows
// changes what a given seed plays.
const std::vector<Place>& places() {
    static const auto redraw = [](Host& h) { h.redraw(); };
    static const auto pick = [](Host& h) { h.pick(); };
    static const auto traverse = [](Host& h) { h.traverse(); };
    static const auto render = [](Host& h) { h.render(); };
    static const auto renderElsewhere = [](Host& h) { h.renderElsewhere(); };
    static const auto findMap = [](Host& h) { GsRenderFindMapFile((L"none" + std::to_wstring(h.random())).c_str()); };
    static const auto interact = [](Host& h) {
        h.view->beginInteractivity(1);
        // The pointer is tested again because a deed run from within beginInteractivity() may have
        // left the host without a view.
        if (h.view)
            h.view->endInteractivity();
    };
    static const auto highlight = [](Host& h) {
        // The highlight is drawn by the update in between; taking it off is left undrawn here and
        // shows in the updates that agrees() makes afterwards.
        h.highlights->highlightPath(h.path(), 0, GS::HighlightStyle(6), nullptr, 0, 0);
        h.update();
        h.highlights->unhighlightAll(nullptr);
    };
    static const auto texture = [](Host& h) {
        h.view->setVisualStyle(ZxGiVisualStyle(8));
        h.redraw();
    };
    static const std::vector<Place> list = {
        {"worldDraw", redraw},
        {"viewportDraw", redraw},
        {"viewportDrawLogicalFlags", redraw},
        {"setAttributes", redraw},
        {"bounds", redraw},
        {"symbol", redraw},
        {"text style", redraw},
        {"in a block", redraw},
        {"layer", redraw},
        {"light", redraw},
        {"material", texture},
        {"texture", texture},
        {"background",
         [](Host& h) {
             h.view->setBackground(h.background->objectId());
             h.background->changed();
             h.update();
         }},
        {"visual style",
         [](Host& h) {
             h.view->setVisualStyleId(h.style->objectId());
             h.style->changed();
             h.update();
         }},
        {"preview",
         [](Host& h) {
             h.showPreview();
             h.preview->invalidate(ZxGsModel::kHintAll);
             h.update();
         }},
        {"open", redraw},
        {"close", redraw},
        {"viewToBeUpdated", redraw},
        {"viewWasUpdated", redraw},
        {"frame begins", redraw},
        {"frame ends", redraw},
        {"displayState", redraw},
        {"passBegin", redraw},
        {"region", redraw},
        {"setting", redraw},
        {"paint", redraw},
        {"painted width", redraw},
        {"owner draws", redraw, true},
        {"drawsToImage", redraw, true},
        {"owner's image", redraw, true},
        {"hasPixelExtent", redraw, true},
        {"supportsHighlight", highlight, true},
        {"owner highlights", highlight, true},
        {"selector begins", pick, true},
        {"selector", pick, true},
        {"frame buffer",
         [](Host& h) {
             const KV_Renderer overlay(new KV_Renderer_Data);
             overlay.object()->frame_buffer_context = &h;
             // The lambda captures nothing; the host travels as the untyped context, so the cast
             // has to match the Host pointer stored in it.
             overlay.object()->frame_buffer_callback = [](void* context, KV_Rendition&, const KV_Point_D&, uint8_t*) {
                 static_cast<Host*>(context)->reach("frame buffer");
             };
             ZxGsDevice* const device = h.device;
             QorSet2DFrameBufferRenderer(device, overlay.object());
             QorSetRenderInto2DFrameBuffer(device, true);
             device->getSnapShot({0, 0}, {}, 1, 0);
             // overlay dies with this lambda, so the renderer is taken off first. The screens are
             // gone through afresh, with h.device tested, since a deed run during the snapshot may
             // have changed which devices there are.
             h.forEachScreen([&] {
                 if (h.device)
                     QorSet2DFrameBufferRenderer(h.device, nullptr);
             });
         }},
        {"metafile painter", [](Host& h) { h.metafile(); }, true},
        {"environmentLookup", findMap},
        {"findFile", findMap},
        {"multisampleChanged",
         [](Host& h) {
             const wchar_t* words[] = {L"MSAA", L"1"};
             wchar_t reply[100] = {};
             GsDebugContext context{h.view, reply, 100};
             GetQorInternalServicesInstance()->runDiagnosticCommand(context, 2, words);
         }},
        {"host's object",
         [](Host& h) {
             // The object lives on the stack, so it serves for the duration of the bridgeQuery()
             // call; its query() reports to the host and answers 1.
             struct Object : ZxGsGraphicsObject {
                 explicit Object(Host& host) : host(host) {}
                 int32_t query() override {
                     host.reach("host's object");
                     return 1;
                 }
                 Host& host;
             } object(h);
             GetQorInternalServicesInstance()->bridgeQuery(&object);
         }},
        {"modified", redraw},
        {"drawable event", redraw},
        {"wantsDirtyPrimary",
         [](Host& h) {
             constexpr uint32_t kDrawsTwice = 0x40;
             // The flag is set before the redraw and stays through the tolerance hint, update and
             // complete. It is then cleared and the actor marked as changed, so that later steps
             // do not start from the flagged drawing.
             h.actor->logicalFlags = kDrawsTwice;
             h.redraw();
             h.model->invalidate(ZxGsModel::kHintTolerance);
             h.update();
             h.complete();
             h.actor->logicalFlags = 0;
             h.actor->changed();
         }},
        {"drawable added", [](Host& h) { h.addSquare(4); }},
        {"drawable erased", [](Host& h) { h.db.erase(h.actor->objectId()); }},
        {"drawable destroyed", [](Host&) { Host::Entity passing; }},
        {"drawable replaced",
         [](Host&) {
             // Neither entity is added to the database here; the event names them directly, and
             // both are destroyed at the end of the lambda, next before former.
             Host::Entity former, next;
             ZxGiDrawableEvent::instance()->replaced(&former, &next);
         }},
        {"document", redraw},
        {"document state", redraw},
        {"lock", redraw},
        {"wantsExtraLock", redraw},
        {"takeExtraLock", redraw},
        {"releaseExtraLock", redraw},
        {"unlock", redraw},
        {"erased", [](Host& h) { h.db.erase(h.actor->objectId()); }},
        {"added", [](Host& h) { h.addSquare(4); }},
        {"hit", pick},
        {"cancel", pick},
        {"enter", traverse},
        {"leave", traverse},
        {"interactivityChanging", interact},
        {"interactivityChanged", interact},
        {"viewWasCreated", [](Host& h) { h.kernel->deleteView(h.newView()); }},
        {"viewToBeDestroyed", [](Host& h) { h.kernel->deleteView(h.newView()); }},
        {"status", render},
        {"progress", render},
        {"shouldContinue", render},
        {"isAsynchronous", render},
        {"pixelOrientation", render},
        {"pixelsReady", renderElsewhere, true},
        {"statistics", renderElsewhere, true},
        {"status in the window", [](Host& h) { h.renderInWindow(); }},
    };
    return list;
}
