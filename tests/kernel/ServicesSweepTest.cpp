// Every service and exported function, called at any time with anything a host may hand over, while frames are drawn.

#include "drawing/DrawingFixture.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/QorInternalServices.h"
#include "host/ZxArray.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsGraphicsObject.h"
#include "host/ZxGsModelReactor.h"
#include "host/ZxQorSelectionRequest.h"
#include "render/device/AVirtualDevice.h"

#include <limits>

namespace {

/// What a host has at hand; all of it may be missing.
struct Given {
    // The defaults describe a host that has nothing: a Given made from {} passes null for each of
    // these pointers.
    ZxGsView* view = nullptr;
    ZxGsDevice* device = nullptr;
    ZxGsModel* model = nullptr;
    ZxGiDrawable* entity = nullptr;
    ZxDbRasterImage* image = nullptr;
    ZxDbObjectId id;
    ZxGsGraphicsObject* object = nullptr;
    const wchar_t* text = nullptr;
    // Only while something is drawn.
    ZxGiCommonDraw* draw = nullptr;
    // Set together with `draw` and `geometry` from one running draw callback, and not valid after
    // it returns.
    ZxGiSubEntityTraits* traits = nullptr;
    ZxGiGeometry* geometry = nullptr;

    // This, `integer` and `text` are overwritten by callWithAnything for each round, so values set
    // by a caller have no effect.
    double number = 0;
    int32_t integer = 0;
};

using S = QorInternalServices;
// A named function has one address, so removing it names the same callback as adding it did.
void onFrame(ZxGsView*, uint8_t) {}
// Always declines and leaves both output arguments untouched.
bool noTexture(uint64_t, int32_t, ZxString&, uint8_t&) { return false; }
const ZxGePoint3d kLine[] = {{10, 20, 0}, {40, 20, 0}};

// One entry per service or group of services. The lambdas capture nothing, so they fit a plain
// function pointer and get all their input from Given. The sweep runs the table from top to
// bottom, and what one entry leaves behind is met by the next, so an entry that changes what is
// drawn should put it back.
const struct {
    const char* name;
    void (*call)(S&, const Given&);
} kCalls[] = {
    {"notifyDrawableModified", [](S& s, const Given& g) { s.notifyDrawableModified(g.entity, nullptr); }},
    {"notifyDrawableErased", [](S& s, const Given& g) { s.notifyDrawableErased(g.image, g.entity); }},
    {"hasNode", [](S& s, const Given& g) { s.hasNode(g.entity); }},
    {"nodeOf", [](S& s, const Given& g) { s.nodeOf(g.entity); }},
    {"purgeRasterImage", [](S& s, const Given& g) { s.purgeRasterImage(uint64_t(g.integer), g.integer); }},
    {"fitDrawableTristrips",
     [](S& s, const Given& g) {
         ZxGeMatrix3d box;
         s.fitDrawableTristrips(g.entity, box);
     }},
    {"fitNodeTristrips",
     [](S& s, const Given& g) {
         // The node is looked up anew, so this also covers an entity that is missing or has not
         // been drawn yet.
         ZxGeMatrix3d box;
         s.fitNodeTristrips(s.nodeOf(g.entity), box);
     }},
    {"slots",
     [](S& s, const Given&) {
         s.slot6(), s.slot11(), s.slot12(), s.slot17(), s.slot28(), s.slot29(), s.slot49(), s.slot51();
         s.slot71(), s.slot72(), s.slot73(), s.slot79(), s.slot80();
     }},
    {"worldDrawContext", [](S& s, const Given& g) { s.worldDrawContext(g.draw); }},
    {"viewportDrawContext", [](S& s, const Given& g) { s.viewportDrawContext(g.draw); }},
    {"texturesEnabled", [](S& s, const Given& g) { s.texturesEnabled(g.draw); }},
    {"setWriteDepthBuffer",
     [](S& s, const Given& g) { s.setWriteDepthBuffer(g.view, s.setWriteDepthBuffer(g.view, false)); }},
    {"materials",
     [](S& s, const Given& g) {
         const float nowhere[] = {float(g.number), 0, float(g.number)};
         GsMaterial* material =
             s.createImageMaterial(g.text, g.text, true, g.integer ? nowhere : nullptr, float(g.number));
         // The order is wrong on purpose: an end without a begin, a begin with null, the same
         // material begun twice but ended once, and then deleted while a begin is still open.
         s.endMaterialOverride(g.draw);
         s.beginMaterialOverride(g.draw, nullptr);
         s.beginMaterialOverride(g.draw, material);
         s.beginMaterialOverride(g.draw, material);
         s.endMaterialOverride(g.draw);
         s.deleteMaterial(material);
         s.deleteMaterial(nullptr);
     }},
    {"findTextureMapFile", [](S& s, const Given& g) { s.findTextureMapFile(g.text); }},
    {"forwardInteger", [](S& s, const Given& g) { s.forwardInteger(g.object, g.integer); }},
    {"forwardDouble", [](S& s, const Given& g) { s.forwardDouble(g.object, g.number); }},
    {"line weights",
     [](S& s, const Given& g) {
         // The sign picks the combination: 1 gives display off and pixel weights on, -1 the
         // reverse. The scale also gets values that are not a number, huge or negative.
         s.setLineWeightDisplay(g.device, g.integer < 0);
         s.setPixelLineWeights(g.device, g.integer > 0);
         s.setLineWeightScale(g.device, g.number);
         s.setLineWeightMode(g.device, g.integer);
     }},
    {"drawImage", [](S& s, const Given& g) { s.drawImage(g.draw, g.draw ? g.image : nullptr); }},
    {"swapContextValue", [](S& s, const Given& g) { s.swapContextValue(g.view, s.swapContextValue(g.view, 0)); }},
    {"setContextValue",
     [](S& s, const Given& g) {
         // The cast turns -1 into the largest 64 bit value. The zero after it keeps that from
         // staying on the view.
         s.setContextValue(g.view, uint64_t(g.integer));
         s.setContextValue(g.view, 0);
     }},
    {"fastEndInteractivity", [](S& s, const Given& g) { s.fastEndInteractivity(g.view); }},
    {"setDefaultLightsOn",
     [](S& s, const Given& g) { s.setDefaultLightsOn(g.draw, s.setDefaultLightsOn(g.draw, false)); }},
    {"setViewKind", [](S& s, const Given& g) { s.setViewKind(g.object, g.integer); }},
    {"bridge",
     [](S& s, const Given& g) {
         s.bridgeQuery(g.object), s.bridgeSwitch(g.object, uint8_t(g.integer)), s.bridgeCall(g.integer),
             s.bridgeCall2();
     }},
    {"worldDrawPath",
     [](S& s, const Given& g) {
         ZxArray<ZxGsDrawableLink> path;
         s.worldDrawPath(g.draw, path);
     }},
    {"viewportDrawPath",
     [](S& s, const Given& g) {
         ZxArray<ZxGsDrawableLink> path;
         s.viewportDrawPath(g.draw, path);
     }},
    {"setViewVisualStyle",
     [](S& s, const Given& g) {
         // The id passed in the sweep is that of an ordinary entity, not of a visual style. The
         // empty id follows so that the view does not keep it.
         s.setViewVisualStyle(g.view, g.id);
         s.setViewVisualStyle(g.view, {});
     }},
    {"resetTransformLink", [](S& s, const Given& g) { s.resetTransformLink(g.view, 0); }},
    {"viewExtents",
     [](S& s, const Given& g) {
         ZxGePoint3d a, b;
         s.viewExtents(g.view, a, b);
     }},
    {"highlight settings",
     [](S& s, const Given& g) {
         // Each setting is written back with the value just read, so the device keeps its settings
         // while both directions are called.
         s.setHighlightSettingA(g.device, s.highlightSettingA(g.device)),
             s.setHighlightSettingB(g.device, s.highlightSettingB(g.device));
         s.setHighlightSettingC(g.device, s.highlightSettingC(g.device)),
             s.setHighlightSettingD(g.device, s.highlightSettingD(g.device));
     }},
    {"invalidateDeviceViews",
     [](S& s, const Given& g) {
         // The first and third values are equal, so the two corners share a coordinate and the
         // rectangle has no extent in that direction.
         const ZxGsDCRect rect{g.integer, 5, g.integer, 50};
         s.invalidateDeviceViews(g.device, nullptr), s.invalidateDeviceViews(g.device, &rect);
     }},
    {"context marks",
     [](S& s, const Given& g) {
         s.markContext(g.view), s.setContextSwitch(g.view, uint8_t(g.integer)),
             s.setContextFlagFromZero(g.view, g.integer);
     }},
    {"setModelSwitch", [](S& s, const Given& g) { s.setModelSwitch(g.model, 1), s.setModelSwitch(g.model, 0); }},
    {"drawPolylinePoints",
     [](S& s, const Given& g) {
         // Covers no points at all, two points announced but missing, and a single point, which
         // makes no line.
         s.drawPolylinePoints(g.geometry, 0, nullptr), s.drawPolylinePoints(g.geometry, 2, nullptr),
             s.drawPolylinePoints(g.geometry, 1, kLine);
         // With the sweep's values these coordinates are also not a number, or 1e300.
         const ZxGePoint3d far[] = {{g.number, 0, 0}, {0, g.number, g.number}};
         s.drawPolylinePoints(g.geometry, 2, far);
     }},
    {"diagnosticCommandTable",
     [](S& s, const Given&) {
         const GsDebugCommandInfo* table;
         s.diagnosticCommandTable(table);
     }},
    {"select",
     [](S& s, const Given& g) {
         ZxQorSelectionRequest request;
         request.rect[2] = request.rect[3] = g.integer;
         // The loop leaves the mode at 7, so the call after it tries one mode more, together with
         // a point count such as INT32_MAX and no points set here.
         for (request.mode = 0; request.mode < 7; ++request.mode)
             s.select(g.view, request);
         request.pointCount = g.integer;
         s.select(g.view, request);
     }},
    {"servicesValue",
     [](S& s, const Given& g) {
         // Reads the callback in use, replaces it and puts it back. The comma operator works from
         // left to right, so the order is fixed.
         GsTextureCallback former;
         s.servicesValue(former), s.setServicesValue(noTexture), s.setServicesValue(former);
         s.setServicesFlag(s.servicesFlag()), s.setServicesValue2(s.servicesValue2());
     }},
    {"frame callbacks",
     [](S& s, const Given&) {
         // Starts with a removal before anything was added, then adds the same function twice but
         // removes it once, and passes null both ways.
         s.removeFrameCallback(onFrame), s.addFrameCallback(onFrame), s.addFrameCallback(onFrame),
             s.addFrameCallback(nullptr);
         s.removeFrameCallback(onFrame), s.removeFrameCallback(nullptr);
     }},
    {"marker overrides",
     [](S& s, const Given& g) {
         // A pop comes before the first push, and another after everything was cleared, so the
         // pops find nothing to take back. The traits are null outside a draw.
         s.supportsMarkerOverride(g.traits), s.popMarkerOverride(g.traits),
             s.pushMarkerOverride(g.traits, true, g.integer);
         s.pushMarkerOverride(g.traits, false, 0), s.clearMarkerOverride(g.traits), s.popMarkerOverride(g.traits);
     }},
    {"visual styles",
     [](S& s, const Given& g) {
         // Five properties times six operations make 30 pairs, each tried with three setters: 90
         // calls for one set of values. Both lists go below and above the small numbers in their
         // middle.
         for (const int32_t property : {-1, 0, 3, 1000, g.integer})
             for (const int32_t operation : {-1, 0, 1, 2, 3, 99}) {
                 s.setVisualStyleColor(g.traits, property, operation, g.number, g.number, -1);
                 s.setVisualStyleDouble(g.traits, property, operation, g.number);
                 s.setVisualStyleInt(g.traits, property, operation, g.integer);
             }
         // Ends with a default style, so the odd values set above are not the last word on these
         // traits.
         s.copyVisualStyle(g.traits, ZxGiVisualStyle(5)), s.copyVisualStyle(g.traits, ZxGiVisualStyle());
     }},
    {"setHostCallbacks", [](S& s, const Given&) { s.setHostCallbacks(nullptr); }},
    {"deviation",
     [](S& s, const Given& g) {
         // Gives room for two results in the first call and none at all in the second.
         double range[2];
         s.deviation(g.draw, uint32_t(g.integer), {g.number, 0, 0}, range), s.deviation(g.draw, 0, {}, nullptr);
     }},
    {"runMainThreadRequests",
     [](S& s, const Given& g) {
         // Left out while something is drawn; requests are run between frames only.
         if (!g.draw)
             s.runMainThreadRequests(0);
     }},
    {"versionInfo",
     [](S& s, const Given&) {
         uint32_t major;
         // The second output is left out to show that a caller may ask for one part alone.
         s.versionInfo(&major, nullptr);
     }},
    {"textExtents",
     [](S& s, const Given& g) {
         ZxGsTextStyleRecord style;
         // Two style values, two kinds of font and four counts make 16 rounds, each with two
         // calls. The ordinary 1.0 comes first, so that odd arguments are also tried with a plain
         // style.
         for (const double value : {1.0, g.number}) {
             std::ranges::fill(style.values, value);
             ZxGePoint3d box[4];
             // Three entries suffice for the largest count: two letters and one more entry for the
             // end.
             double advances[3];
             for (const uint8_t trueType : {0, 1})
                 for (const int32_t count : {-1, 0, 1, 2}) {
                     // The text doubles as the font's name, so the very long text is tried as a
                     // name too. The call below uses a real font name instead and asks for the
                     // other set of corners.
                     s.textExtents(g.text, g.text, trueType, style, g.number, g.integer, count, box, nullptr, nullptr);
                     s.textExtents(g.text ? L"ab" : nullptr, L"DejaVu Sans", trueType, style, 1, 0, count, nullptr, box,
                                   advances);
                 }
         }
     }},
    {"fonts",
     [](S& s, const Given& g) {
         // A missing text becomes an empty face name, and the one integer is cut down to a byte
         // for two of the fields.
         ZxGsFontRecord font{g.text ? g.text : L"", g.integer, uint8_t(g.integer), g.integer, uint8_t(g.integer)};
         ZxGsFontMetrics metrics;
         double width;
         s.fontMetrics(font, metrics), s.characterWidth(font, wchar_t(g.integer), g.number, g.number, g.number, width);
     }},
    {"extendedGeometryCall",
     [](S& s, const Given& g) {
         const uint64_t args[8] = {};
         s.extendedGeometryCall(g.geometry, args);
     }},
    {"metafiles",
     [](S& s, const Given& g) {
         // Metafiles are made between frames only, not from inside an entity's draw.
         if (g.draw)
             return;
         GsWmfPainterBuilder* builder = s.painterBuilder();
         WmfPaintParameters page;
         page.view = g.view;
         // As an unsigned width, -1 becomes 4294967295.
         page.width = uint32_t(g.integer);
         page.lineWeightScale = g.number;
         builder->prepare(page);
         ZxArray<ZxWmfPainter*> painters;
         painters.append(builder->createPainter(s.nodeOf(g.entity)));
         s.drawToMetafile(painters, nullptr);
         // The painter is given back to its builder only after drawToMetafile has used it through
         // the list.
         builder->destroyPainter(painters[0]);
     }},
    {"visibilityTest",
     [](S& s, const Given& g) {
         s.visibilityTest(g.view, {g.number, 0, 0}, g.number);
     }},
    {"createVirtualDevice",
     [](S& s, const Given& g) {
         // Called between frames only. Each call hands out a reference that is released at once.
         if (!g.draw)
             s.createVirtualDevice(nullptr)->ReleaseRef(); // it is the host's
     }},
    // Exported functions that are more than a service
    {"reactors",
     [](S&, const Given& g) {
         // A local, so it has to be removed from the model before the lambda returns. It is added
         // by two routes and removed by both.
         ZxGsModelReactor reactor;
         AddQorModelReactor(g.model, &reactor), GsAddModelReactor(g.model, &reactor),
             GsAddModelReactor(g.model, nullptr);
         RemoveQorModelReactor(g.model, &reactor), GsRemoveModelReactor(g.model, &reactor),
             GsRemoveModelReactor(g.model, nullptr);
     }},
    {"DBRMInit", [](S&, const Given&) { DBRMInit(), DBRMTerm(), AcquireGraphicsKernel(); }},
    {"GsDebuggerCapture", [](S&, const Given& g) { GsDebuggerCapture(g.device); }},
    {"dimming",
     [](S&, const Given& g) {
         const uint8_t color[] = {1, 2, 3};
         ZxArray<ZxGiDrawable*> entities;
         // Without an entity the list holds a null pointer rather than being empty.
         entities.append(g.entity);
         ZxArray<ZxDbObjectId> ids;
         ids.append(g.id);
         GsTorvSetDimmingEnable(g.view, true), GsTorvSetDimmingMaterial(color, float(g.number)),
             GsTorvSetDimmingMaterial(nullptr, 0);
         GsTorvSetDimmingMaterialExclusionList(g.model, &entities),
             GsTorvSetDimmingMaterialExclusionListByID(g.model, &ids);
         // The list is dropped and dimming switched off again, since the sweep expects pure red
         // after each entry.
         GsTorvSetDimmingMaterialExclusionList(g.model, nullptr), GsTorvSetDimmingEnable(g.view, false);
     }},
    {"light colours",
     [](S&, const Given& g) {
         uint8_t color[3] = {255, 255, 255};
         GsTorvGetLightParameters(g.view, 0, 0, color), GsTorvSetLightParameters(g.view, 0, 0, color);
         // Reads and sets once more without any colour to write to or read from.
         GsTorvGetLightParameters(g.view, 0, 0, nullptr), GsTorvSetLightParameters(g.view, 0, 0, nullptr);
     }},
    {"while drawing",
     [](S&, const Given& g) {
         GsDegradeView(g.view), GsRenderMaterialsEnabled(g.draw), GsRenderTexturesEnabled(g.draw),
             GsRenderViewViewport(g.draw), GsRenderViewWorld(g.draw);
         // The inner call runs first and returns the former setting, which the outer call puts
         // back.
         GsRenderWriteDepthBuffer(g.view, GsRenderWriteDepthBuffer(g.view, true)), GsRenderFindMapFile(g.text);
     }},
    {"GsTraverseTraverse",
     [](S&, const Given& g) {
         // Both callbacks ignore what they are told; the second traversal has none at all.
         const auto enter = [](void*, uint64_t, const ZxDbExtents&, uint32_t) {};
         const auto leave = [](void*, uint64_t) {};
         GsTraverseTraverse(g.view, nullptr, enter, leave, uint32_t(g.integer), g.model),
             GsTraverseTraverse(g.view, nullptr, nullptr, nullptr, 0, g.model);
     }},
    {"GsViewCameraChanged",
     [](S&, const Given& g) {
         const uint32_t count = 3;
         // A triangle with two corners at the ends of the integer range in some rounds, and shrunk
         // to nearly nothing in others.
         const ZxGsDCPoint corners[] = {{0, 0}, {g.integer, 0}, {0, g.integer}};
         GsViewCameraChanged(g.view, 1, &count, corners),
             GsViewCameraChanged(g.view, g.integer < 0 ? g.integer : 0, nullptr, nullptr);
         GsViewCameraChanged(g.view, 0, nullptr, nullptr);
         // A clip region left on the view could hide the rectangle that the sweep checks after
         // this entry.
         if (g.view)
             g.view->removeClipRegion();
     }},
    {"2D frame buffer",
     [](S&, const Given& g) {
         // Switched on and off again, so that the frame that is checked goes the usual way.
         QorSetRenderInto2DFrameBuffer(g.device, true), QorSetRenderInto2DFrameBuffer(g.device, false),
             QorSet2DFrameBufferRenderer(g.device, nullptr);
     }},
};

class ServicesSweep : public DrawingFixture {
protected:
    // Runs `act` in one of the two draw callbacks. It hands over references, as there is always a
    // context while something is drawn.
    struct Drawing : Entity {
        bool worldDraw(ZxGiWorldDraw* draw) override {
            if (!inViewport)
                act(*draw, draw->geometry());
            return !inViewport;
        }
        void viewportDraw(ZxGiViewportDraw* draw) override { act(*draw, draw->geometry()); }
        std::function<void(ZxGiCommonDraw&, ZxGiGeometry&)> act;
        bool inViewport = false;
    };

    // Calls one service with four sets of values. `given` is taken by value, so the changes made
    // here do not reach the caller's copy.
    static void callWithAnything(decltype(kCalls[0])& service, Given given) {
        // Built once and kept, as this function runs many times and the text has 100000
        // characters.
        static const std::wstring endless(100000, L'x');
        constexpr double kNoNumber = std::numeric_limits<double>::quiet_NaN();
        // In turn: ordinary values; no number, the smallest integer and an empty text; a huge
        // number, the largest integer and the endless text; negative values with no text.
        const std::tuple<double, int32_t, const wchar_t*> values[] = {
            {1, 1, L"a"}, {kNoNumber, INT32_MIN, L""}, {1e300, INT32_MAX, endless.c_str()}, {-1, -1, nullptr}};
        for (const auto& [number, integer, text] : values) {
            given.number = number;
            given.integer = integer;
            given.text = text;
            service.call(*GetQorInternalServicesInstance(), given);
        }
    }
};
INSTANTIATE_TEST_SUITE_P(Threads, ServicesSweep, testing::Bool());

} // namespace

TEST_P(ServicesSweep, everyCallIsSafeAtAnyTime) {
    // This entity shows whether drawing still works: it covers 20 to 60 both ways, so the pixel at
    // 50, 50 must be red after each service.
    Entity* const entity = add({}, trueColor(kRed), rectangle(20, 20, 60, 60));
    ZxGsGraphicsObject object;
    // Belongs to no database, unlike the entity.
    ZxDbRasterImage image;
    const Given given{.view = view,
                      .device = device,
                      .model = model,
                      .entity = entity,
                      .image = &image,
                      .id = entity->objectId(),
                      .object = &object};
    Drawing* drawings[2];
    // The flag doubles as the index: 0 draws in the world draw, 1 in the viewport draw.
    for (const bool inViewport : {false, true}) {
        auto made = std::make_unique<Drawing>();
        made->inViewport = inViewport;
        // A callback that does nothing, as an empty std::function would throw in the first frame.
        made->act = [](auto&, auto&) {};
        drawings[inViewport] = db.addEntity(std::move(made));
    }
    // Adds the context of the running draw to a copy, so `given` itself never holds pointers that
    // end with a callback.
    const auto whileDrawing = [&given](ZxGiCommonDraw& draw, ZxGiGeometry& geometry) {
        Given inside = given;
        inside.draw = &draw;
        inside.traits = &draw.subEntityTraits();
        inside.geometry = &geometry;
        return inside;
    };
    for (const auto& service : kCalls) {
        SCOPED_TRACE(service.name);
        // First with nothing at hand, then with all objects but outside a draw, and below from
        // inside one.
        callWithAnything(service, {});
        callWithAnything(service, given); // at first nothing was drawn yet
        for (Drawing* drawing : drawings) {
            drawing->act = [&](ZxGiCommonDraw& draw, ZxGiGeometry& geometry) {
                callWithAnything(service, whileDrawing(draw, geometry));
            };
            // Both are marked as changed, so that the next frame asks them again and the entity is
            // renewed while the calls are made.
            drawing->changed();
            entity->changed();
            draw();
            // The callback refers to this round's `service` and would otherwise run again when the
            // other drawing's frame or a later entry is drawn.
            drawing->act = [](auto&, auto&) {};
        }
        // A frame without any service calls, to see whether the entry left something behind that
        // spoils the picture.
        draw();
        EXPECT_EQ(pixel(50, 50), kRed);
    }
    // All of it in one go.
    for (Drawing* drawing : drawings) {
        drawing->act = [&](ZxGiCommonDraw& draw, ZxGiGeometry& geometry) {
            // One context serves the whole table here, so what an entry leaves on the traits or
            // the geometry is met by those after it. No pixel is checked; the point is to get
            // through the frame.
            const Given inside = whileDrawing(draw, geometry);
            for (const auto& service : kCalls)
                callWithAnything(service, inside);
        };
        drawing->changed();
        draw();
    }
}
