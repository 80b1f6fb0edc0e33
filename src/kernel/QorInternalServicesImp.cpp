/*
 * Answers the calls that the host makes on the graphics system, through one shared object. A
 * typical method turns the host's interface pointer into the system's own class, then passes the
 * call to the view, device, capture, material or thread that does the work. Many calls on a draw
 * first leave an entity that a job captures to the view; foreign draws fall back on their own
 * interface or on a neutral result. System-wide values live in GsGlobals, which the kernel's start
 * and shutdown change too, so the methods that use the draw thread test for it first.
 */
#include "kernel/QorInternalServicesImp.h"

#include "capture/QorGeometry.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "capture/jobs/GsCommonGeometry.h"
#include "capture/jobs/GsDrawableTraits.h"
#include "capture/text/measureText.h"
#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsMatrixHelpers.h"
#include "diagnostics/GsDebugCommand.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsVirtualDevice.h"
#include "host/Spanlet.h"
#include "host/ZxArray.h"
#include "host/ZxGiExtendedGeometry.h"
#include "host/ZxGiVariant.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsGraphicsObject.h"
#include "host/ZxQorSelectionRequest.h"
#include "images/GsRasterImageRegistry.h"
#include "kernel/GsDrawableReactor.h"
#include "metafile/GsWmfPainterBuilderImp.h"
#include "model/GsModel.h"
#include "model/regeneration/GsMainThread.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "rendernodes/GsAttributeContext.h"
#include "scene/GsNode.h"
#include "scene/GsNodeRegistry.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsMapper.h"
#include "shading/GsMaterial.h"
#include "shading/findMapFile.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

namespace {
// The casts of devices and views are unchecked, so the object must be one of this system's; a
// foreign one would be undefined behaviour. Null stays null.
GsDevice* own(ZxGsDevice* device) { return static_cast<GsDevice*>(device); }
GsView* own(ZxGsView* view) { return static_cast<GsView*>(view); }
QorSubEntityTraitsBase* own(ZxGiSubEntityTraits* traits) { return dynamic_cast<QorSubEntityTraitsBase*>(traits); }

/// Null for an entity that a job lets draw: such a one needs the view, and is drawn there once more.
QorSubEntityTraitsBase* ownInView(ZxGiSubEntityTraits* traits) {
    if (auto* job = dynamic_cast<GsDrawableTraits*>(traits))
        job->leaveToView();
    return own(traits);
}
QorWorldDraw* worldDrawInView(ZxGiCommonDraw* draw) {
    // Called for its effect on a job's traits; the result is dropped, as the draw itself is looked
    // up next.
    if (draw)
        ownInView(&draw->subEntityTraits());
    return qorWorldDraw(draw);
}
QorViewportDraw* viewportDrawInView(ZxGiCommonDraw* draw) {
    if (draw)
        ownInView(&draw->subEntityTraits());
    return qorViewportDraw(draw);
}

/// Null when the traits can't override markers.
ZxGiSubEntityTraits* withMarkers(ZxGiSubEntityTraits* traits) {
    // The condition groups as (own or job) ? traits : null. A job's traits are accepted without
    // leaveToView, so asking about markers does not send the entity to the view.
    return own(traits) || dynamic_cast<GsDrawableTraits*>(traits) ? traits : nullptr;
}

// The world draw is tried first, then the viewport draw; null when neither lookup knows the draw.
QorDrawState* drawState(ZxGiCommonDraw* draw) {
    if (QorWorldDraw* world = worldDrawInView(draw))
        return world;
    return viewportDrawInView(draw);
}

/// The entities around what is being drawn, and itself.
void collectPath(const QorDrawState& state, ZxArray<ZxGsDrawableLink>& path) {
    state.view.traits().collectDrawablePath(path);
    if (path.length() == 0 && state.node) // a job draws it, outside the view's walk
        path.append({state.node->objectId(), state.node->drawable(), state.node});
}

// The visual style setters below all come through here. Traits for which ownInView gives null drop
// the property, and the caller is not told.
void setStyleProperty(ZxGiSubEntityTraits* traits, int32_t property, int32_t operation, const ZxGiVariant& value) {
    if (QorSubEntityTraitsBase* entity = ownInView(traits))
        entity->setVisualStyleProperty(uint32_t(property), uint32_t(operation), value);
}

// Without a device the answer comes from a default-made HighlightSettings. The index is not
// checked; the callers below pass 0 to 3.
uint32_t highlightSetting(ZxGsDevice* device, size_t index) {
    return (device ? own(device)->highlightSettings() : GsDevice::HighlightSettings()).values[index];
}

void setHighlightSetting(ZxGsDevice* device, size_t index, uint32_t value) {
    if (device)
        own(device)->highlightSettings().values[index] = value;
}
} // namespace

// Made on the first call and kept for the process; the language runs that construction just once
// even with several threads.
QorInternalServicesImp& QorInternalServicesImp::get() {
    static QorInternalServicesImp services;
    return services;
}

// Drawables and their nodes

bool QorInternalServicesImp::notifyDrawableModified(ZxGiDrawable* drawable, ZxGiDrawable* parent) {
    return notifyModelsOfDrawable(drawable, parent, true);
}

bool QorInternalServicesImp::notifyDrawableErased(ZxGiDrawable* drawable, ZxGiDrawable* parent) {
    return notifyModelsOfDrawable(drawable, parent, false);
}

bool QorInternalServicesImp::hasNode(ZxGiDrawable* drawable) { return findNodeForDrawable(drawable) != nullptr; }
ZxGsNode* QorInternalServicesImp::nodeOf(ZxGiDrawable* drawable) { return findNodeForDrawable(drawable); }

void QorInternalServicesImp::purgeRasterImage(uint64_t imageId, int64_t databaseKey) {
    GsRasterImageRegistry::get().purge(databaseKey, imageId);
}

bool QorInternalServicesImp::fitDrawableTristrips(ZxGiDrawable* drawable, ZxGeMatrix3d& box) {
    return fitNodeTristrips(findNodeForDrawable(drawable), box);
}

// A null node, also one from a drawable that has none, gives false and leaves box alone.
bool QorInternalServicesImp::fitNodeTristrips(ZxGsNode* node, ZxGeMatrix3d& box) {
    return node && static_cast<GsNode*>(node)->fitTristrips(box);
}

// Captures: the host knows one by the view behind its draw.

ZxGsView* QorInternalServicesImp::worldDrawContext(ZxGiCommonDraw* draw) {
    const QorWorldDraw* world = worldDrawInView(draw);
    return world ? &world->view.host() : nullptr;
}

ZxGsView* QorInternalServicesImp::viewportDrawContext(ZxGiCommonDraw* draw) {
    const QorViewportDraw* viewport = viewportDrawInView(draw);
    return viewport ? &viewport->view.host() : nullptr;
}

// Uses the plain lookups, so a mere question does not make a job leave the entity to the view. The
// system's own draws answer through their collector, which may also fill in the limits; another
// draw answers for itself, and no draw gives 0.
double QorInternalServicesImp::deviation(ZxGiCommonDraw* draw, uint32_t kind, const ZxGePoint3d& point,
                                         double range[2]) {
    const QorDrawState* state = qorWorldDraw(draw);
    if (!state)
        state = qorViewportDraw(draw);
    // Starts as the widest range, 0 to the largest double, which is what the caller gets when no
    // collector changes it.
    std::pair limits(0.0, std::numeric_limits<double>::max());
    const double result = state  ? state->collector().deviation(kind, point, &limits)
                          : draw ? draw->deviation(kind, point)
                                 : 0.0;
    if (range) {
        range[0] = limits.first;
        range[1] = limits.second;
    }
    return result;
}

// Tries four geometry classes in turn, as each has its own collector call. A geometry of another
// class, or null, gives false, and nothing is drawn.
bool QorInternalServicesImp::drawPolylinePoints(ZxGiGeometry* geometry, uint32_t n, const ZxGePoint3d* points) {
    if (auto* world = dynamic_cast<WorldGeometry*>(geometry))
        return world->collector().segmentList(n, points);
    if (auto* viewport = dynamic_cast<ViewportGeometry*>(geometry))
        return viewport->collector().segmentList(n, points);
    if (auto* world = dynamic_cast<GsWorldGeometry*>(geometry))
        return world->collector().lineSegments(n, points);
    if (auto* viewport = dynamic_cast<GsViewportGeometry*>(geometry))
        return viewport->collector().lineSegments(n, points);
    return false;
}

int32_t QorInternalServicesImp::drawImage(ZxGiCommonDraw* draw, ZxDbRasterImage* image) {
    if (QorWorldDraw* own = worldDrawInView(draw))
        return own->collector().rasterImageEntity(image);
    // The plain lookup is enough here: the call above has already left a job's entity to the view.
    if (QorViewportDraw* own = qorViewportDraw(draw))
        return own->collector().rasterImageEntity(image);
    // For a draw that is not the system's own, its raw geometry is asked; without the extended
    // interface the result is 0.
    auto* other = dynamic_cast<ZxGiExtendedGeometry*>(draw ? draw->rawGeometry() : nullptr);
    return other ? other->rasterImage(image) : 0;
}

// True as well when there is no world draw to set the lights on.
bool QorInternalServicesImp::setDefaultLightsOn(ZxGiCommonDraw* draw, bool on) {
    const QorWorldDraw* world = worldDrawInView(draw);
    return !world || world->captureTraits().setLightsOn(on);
}

// Each part is clamped and then cut, not rounded: 0.5 gives 127, 1.7 gives 255 and -0.2 gives 0.
// The result is 0 even when the traits drop the property.
int32_t QorInternalServicesImp::setVisualStyleColor(ZxGiSubEntityTraits* traits, int32_t property, int32_t operation,
                                                    double r, double g, double b) {
    // Not a number counts as none.
    const auto byte = [](double part) { return part > 0 ? uint8_t(std::min(part, 1.0) * 255) : uint8_t(0); };
    setStyleProperty(traits, property, operation, ZxGiVariant(ZxCmColor(byte(r), byte(g), byte(b))));
    return 0;
}
int32_t QorInternalServicesImp::setVisualStyleDouble(ZxGiSubEntityTraits* traits, int32_t property, int32_t operation,
                                                     double value) {
    setStyleProperty(traits, property, operation, ZxGiVariant(value));
    return 0;
}
int32_t QorInternalServicesImp::setVisualStyleInt(ZxGiSubEntityTraits* traits, int32_t property, int32_t operation,
                                                  int32_t value) {
    setStyleProperty(traits, property, operation, ZxGiVariant(value));
    return 0;
}

// Copies only the properties the style really sets; for those marked kNotSet or kSkip the traits
// are not touched. Null traits give 2, anything else 0, even if the traits drop the properties.
int32_t QorInternalServicesImp::copyVisualStyle(ZxGiSubEntityTraits* traits, const ZxGiVisualStyle& style) {
    if (!traits)
        return 2;
    for (int property = 0; property < ZxGiVisualStyle::kPropertyCount; ++property)
        if (const int operation = style.operation(property);
            operation != ZxGiVisualStyle::kNotSet && operation != ZxGiVisualStyle::kSkip)
            setStyleProperty(traits, property, operation, style.trait(property));
    return 0;
}

bool QorInternalServicesImp::supportsMarkerOverride(ZxGiSubEntityTraits* traits) {
    return withMarkers(traits) != nullptr;
}

// Traits that can't override markers give false, and the call never reaches them. The same holds
// for pop and clear.
bool QorInternalServicesImp::pushMarkerOverride(ZxGiSubEntityTraits* traits, bool active, int64_t marker) {
    return withMarkers(traits) && traits->pushMarkerOverride(active, marker);
}

bool QorInternalServicesImp::popMarkerOverride(ZxGiSubEntityTraits* traits) {
    return withMarkers(traits) && traits->popMarkerOverride();
}

bool QorInternalServicesImp::clearMarkerOverride(ZxGiSubEntityTraits* traits) {
    return withMarkers(traits) && traits->clearMarkerOverride();
}

// Acts on the last rendition of the view's walk and returns the earlier setting, so that the
// caller can put it back. False may also mean that there was no view or no rendition.
bool QorInternalServicesImp::setWriteDepthBuffer(ZxGsView* view, bool on) {
    if (!view || own(view)->walk().renditions.empty())
        return false;
    GsRendition& rendition = own(view)->walk().renditions.back();
    const bool before = rendition.misc().writeDepthBuffer;
    rendition.setWriteDepthBuffer(on);
    return before;
}

// The 64-bit value carries a pointer to a contrast region source. What the swap returns goes back
// in the same form; a null view gives 0, and the value is then not used.
uint64_t QorInternalServicesImp::swapContextValue(ZxGsView* view, uint64_t value) {
    if (!view)
        return 0;
    auto* source = reinterpret_cast<ZxGsContrastRegionSource*>(value);
    return reinterpret_cast<uint64_t>(own(view)->swapContrastRegionSource(source));
}

void QorInternalServicesImp::setContextValue(ZxGsView* view, uint64_t value) {
    if (view)
        own(view)->setContextValue(value);
}

void QorInternalServicesImp::markContext(ZxGsView* view) {
    if (view)
        own(view)->hostMarks.mark = true;
}

void QorInternalServicesImp::setContextSwitch(ZxGsView* view, uint8_t value) {
    if (view)
        own(view)->setBackgroundOff(value != 0);
}

bool QorInternalServicesImp::setContextFlagFromZero(ZxGsView* view, int32_t value) {
    // An assignment, not a comparison: the flag becomes true for 0 and false for any other value,
    // and the new flag is returned. Without a view nothing is stored and the result is false.
    return view && (own(view)->hostMarks.flag = value == 0);
}

void QorInternalServicesImp::worldDrawPath(ZxGiCommonDraw* draw, ZxArray<ZxGsDrawableLink>& path) {
    if (const QorWorldDraw* world = worldDrawInView(draw))
        collectPath(*world, path);
}

void QorInternalServicesImp::viewportDrawPath(ZxGiCommonDraw* draw, ZxArray<ZxGsDrawableLink>& path) {
    if (const QorViewportDraw* viewport = viewportDrawInView(draw))
        collectPath(*viewport, path);
}

bool QorInternalServicesImp::extendedGeometryCall(ZxGiGeometry* geometry, const uint64_t args[8]) {
    if (auto* extended = dynamic_cast<ZxGiExtendedGeometry*>(geometry))
        extended->extendedCall(args);
    return false;
}

// Materials for content that is drawn now

bool QorInternalServicesImp::texturesEnabled(ZxGiCommonDraw* draw) {
    const QorWorldDraw* world = worldDrawInView(draw);
    return world && GsAttributeContext::showsTextures(world->view.currentStyleRecord().misc());
}

// Builds a material with one diffuse image for the host, which owns a reference and gives it back
// through deleteMaterial. The second name is looked up before the first. When neither leads to a
// file, the material is still returned, its map set with a null file.
GsMaterial* QorInternalServicesImp::createImageMaterial(const wchar_t* first, const wchar_t* second, bool hasTransform,
                                                        const float transform[3], float angleDegrees) {
    auto* material = new GsMaterial;
    material->addRef(); // the host's
    // One repeat of the picture covers a unit of the drawing, whatever it lies on.
    GsMapper placed;
    placed.projection = GsMapper::kGivenMatrix;
    placed.autoTransform = GsMapper::kFollowsObject;
    placed.uTiling = placed.vTiling = 2;
    if (hasTransform && transform) {
        // The angle is negated before it turns into axes. For 90 degrees c is about 0 and s is -1,
        // so the x axis becomes (0, -1, 0) and the y axis (1, 0, 0); transform gives the origin.
        const double angle = -angleDegrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
        ZxGeMatrix3d matrix;
        matrix.setCoordSystem({transform[0], transform[1], transform[2]}, {c, s, 0}, {-s, c, 0}, ZxGeVector3d::kZAxis);
        placed.working = toKvMatrix(matrix);
    }
    resetMapFileCache();
    const wchar_t* file = findMapFileCached(second);
    if (!file)
        file = findMapFileCached(first);
    material->setImageMap(GsMaterial::kDiffuseMap, file, 1, placed, 0);
    return material;
}

void QorInternalServicesImp::deleteMaterial(GsMaterial* material) {
    if (material)
        material->release();
}

// A null material is ignored here, because null is what endMaterialOverride passes to lift the
// override.
void QorInternalServicesImp::beginMaterialOverride(ZxGiCommonDraw* draw, GsMaterial* material) {
    if (QorDrawState* state = drawState(draw); state && material)
        state->captureTraits().overrideMaterial(material);
}

void QorInternalServicesImp::endMaterialOverride(ZxGiCommonDraw* draw) {
    if (QorDrawState* state = drawState(draw))
        state->captureTraits().overrideMaterial(nullptr);
}

const wchar_t* QorInternalServicesImp::findTextureMapFile(const wchar_t* name) {
    resetMapFileCache();
    return findMapFileCached(name);
}

// Texts

void QorInternalServicesImp::textExtents(const wchar_t* text, const wchar_t* fontName, uint8_t trueType,
                                         const ZxGsTextStyleRecord& style, double widthFactor, int32_t mode,
                                         int32_t count, ZxGePoint3d* boxA, ZxGePoint3d* boxB, double* advances) {
    // The host's numbers become flags here: any trueType but 0 counts as true, while mode counts
    // as true only when it is 0.
    measureText(text, fontName, trueType != 0, style, widthFactor, mode == 0, count, boxA, boxB, advances);
}

int32_t QorInternalServicesImp::fontMetrics(const ZxGsFontRecord& font, ZxGsFontMetrics& metrics) {
    measureFont(font, metrics);
    return 0;
}

int32_t QorInternalServicesImp::characterWidth(const ZxGsFontRecord& font, wchar_t character, double height, double,
                                               double widthFactor, double& width) {
    width = measureCharacter(font, character, height, widthFactor);
    return 0;
}

// Devices

void QorInternalServicesImp::setLineWeightDisplay(ZxGsDevice* device, bool on) {
    if (device)
        own(device)->setLineWeightDisplay(on);
}

void QorInternalServicesImp::setPixelLineWeights(ZxGsDevice* device, bool on) {
    if (device)
        own(device)->setPixelLineWeights(on);
}

void QorInternalServicesImp::setLineWeightScale(ZxGsDevice* device, double scale) {
    if (device)
        own(device)->setLineWeightScale(scale);
}

void QorInternalServicesImp::setLineWeightMode(ZxGsDevice* device, int32_t mode) {
    if (device)
        own(device)->setLineWeightMode(mode);
}

// The letters A to D stand for the indexes 0 to 3, in the getters and the setters alike; a change
// to one side has to be made on the other.
uint32_t QorInternalServicesImp::highlightSettingA(ZxGsDevice* device) { return highlightSetting(device, 0); }
uint32_t QorInternalServicesImp::highlightSettingB(ZxGsDevice* device) { return highlightSetting(device, 1); }
uint32_t QorInternalServicesImp::highlightSettingC(ZxGsDevice* device) { return highlightSetting(device, 2); }
uint32_t QorInternalServicesImp::highlightSettingD(ZxGsDevice* device) { return highlightSetting(device, 3); }
void QorInternalServicesImp::setHighlightSettingA(ZxGsDevice* device, uint32_t value) {
    setHighlightSetting(device, 0, value);
}
void QorInternalServicesImp::setHighlightSettingB(ZxGsDevice* device, uint32_t value) {
    setHighlightSetting(device, 1, value);
}
void QorInternalServicesImp::setHighlightSettingC(ZxGsDevice* device, uint32_t value) {
    setHighlightSetting(device, 2, value);
}
void QorInternalServicesImp::setHighlightSettingD(ZxGsDevice* device, uint32_t value) {
    setHighlightSetting(device, 3, value);
}

// With a rectangle, each view of the device marks that part dirty; without one, each view
// invalidates its kContrast content only.
void QorInternalServicesImp::invalidateDeviceViews(ZxGsDevice* device, const ZxGsDCRect* rect) {
    if (!device)
        return;
    for (GsView* view : own(device)->views())
        if (rect)
            view->addClippedDirtyRect(*rect);
        else
            view->invalidateRenderType(ZxGsModel::kContrast, 0);
}

// Makes another device like the current one: the parameters are copied from the running device,
// and only the window is replaced. Null while there is no draw thread or no device to copy from.
VYR::Devices::AVirtualDevice* QorInternalServicesImp::createVirtualDevice(HWND window) {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!thread || !device)
        return nullptr;
    VYR::Devices::ACreationParameters parameters = device->CreationParameters();
    parameters.Window = window;
    // The leading :: picks the free function; without it the name would mean this method. Detach
    // hands the reference to the caller, who has to release it.
    return ::createVirtualDevice(parameters, parameters.ClassName, true).Detach();
}

void QorInternalServicesImp::drawToMetafile(const ZxArray<ZxWmfPainter*>& painters, HDC context) {
    if (GsDrawThread* thread = GsGlobals::get().drawThread)
        thread->drawToWMF({painters.begin(), painters.end()}, context);
}

/// Null while no kernel runs.
GsWmfPainterBuilder* QorInternalServicesImp::painterBuilder() {
    return GsGlobals::get().kernel ? &metafilePainterBuilder.ensure() : nullptr;
}

// Views and models

bool QorInternalServicesImp::viewExtents(ZxGsView* view, ZxGePoint3d& min, ZxGePoint3d& max) {
    if (!view)
        return false;
    const GsBounds& box = own(view)->parameters().deviceClipBox;
    min = {box.min[0], box.min[1], box.min[2]};
    max = {box.max[0], box.max[1], box.max[2]};
    return true;
}

void QorInternalServicesImp::setViewVisualStyle(ZxGsView* view, ZxDbObjectId id) {
    if (!view)
        return;
    // The style is set first, so that the redraw that follows already uses it.
    view->setVisualStyleId(id);
    own(view)->invalidateAll();
}

/// The view shows another viewport of the drawing from now on.
void QorInternalServicesImp::resetTransformLink(ZxGsView* view, uint64_t viewportObjectId) {
    if (!view)
        return;
    // The node of the old viewport is detached before the id changes, and everything is
    // invalidated last, so that the next drawing is made for the new viewport.
    own(view)->viewport().detachViewportNode();
    view->clientViewInfo()->viewportObjectId = ZxDbObjectId(viewportObjectId);
    own(view)->invalidateAll();
}

void QorInternalServicesImp::setModelSwitch(ZxGsModel* model, uint8_t on) {
    if (model)
        model->setViewSwitch(on);
}

bool QorInternalServicesImp::select(ZxGsView* view, ZxQorSelectionRequest& request) {
    return !view || own(view)->select(request);
}

bool QorInternalServicesImp::visibilityTest(ZxGsView* view, const ZxGePoint3d& point, double symbolScale) {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    // The conditions are tested in turn before the draw thread is asked; a missing view, thread or
    // draw view gives false, the same as a failed test.
    return view && thread && own(view)->drawView() && thread->testVisibility(own(view)->drawView(), point, symbolScale);
}

void QorInternalServicesImp::fastEndInteractivity(ZxGsView* view) {
    if (view)
        view->endInteractivity();
}

// The host's own objects

namespace {
// Calls one method of a host object through GsDoor::callHost, and gives 0 when there is no object.
// The parameter types are deduced both from the method and from the arguments, so they must match
// exactly: a method that takes int32_t can't be given a uint8_t here.
template <class... Parameters>
int32_t forward(ZxGsGraphicsObject* object, int32_t (ZxGsGraphicsObject::*call)(Parameters...),
                Parameters... parameters) {
    return object ? GsDoor::callHost([&] { return (object->*call)(parameters...); }, 0) : 0;
}
// Falls back on the global object, which may itself be null; forward then gives 0.
ZxGsGraphicsObject* orBridge(ZxGsGraphicsObject* object) { return object ? object : Spanlet::global()->graphics; }
} // namespace

int32_t QorInternalServicesImp::forwardInteger(ZxGsGraphicsObject* object, int32_t value) {
    return forward(object, &ZxGsGraphicsObject::forwardInteger, value);
}
int32_t QorInternalServicesImp::forwardDouble(ZxGsGraphicsObject* object, double value) {
    return forward(object, &ZxGsGraphicsObject::forwardDouble, value);
}

void QorInternalServicesImp::setViewKind(ZxGsGraphicsObject* object, int32_t kind) {
    // The exchange stores the new kind and returns the old, so setting the same kind twice
    // refreshes only once. The kind is stored before the refresh, which can thus already read it.
    if (object && std::exchange(object->kind, kind) != kind)
        GsDoor::callHost([=] { object->refresh(ZxGsModel::kHintAll); });
}

int32_t QorInternalServicesImp::bridgeQuery(ZxGsGraphicsObject* object) {
    return forward(orBridge(object), &ZxGsGraphicsObject::query);
}
int32_t QorInternalServicesImp::bridgeSwitch(ZxGsGraphicsObject* object, uint8_t value) {
    return forward(orBridge(object), &ZxGsGraphicsObject::setSwitch, value);
}
int32_t QorInternalServicesImp::bridgeCall(int32_t value) {
    return forward(orBridge(nullptr), &ZxGsGraphicsObject::call, value);
}
int32_t QorInternalServicesImp::bridgeCall2() { return forward(orBridge(nullptr), &ZxGsGraphicsObject::call2); }

// The system

uint32_t QorInternalServicesImp::runDiagnosticCommand(GsDebugContext& context, uint32_t count,
                                                      const wchar_t* const* words) {
    return processGsDebugCommand(context, count, words);
}

uint32_t QorInternalServicesImp::diagnosticCommandTable(const GsDebugCommandInfo*& table) {
    return diagnosticCommands(table);
}

void QorInternalServicesImp::setServicesValue(GsTextureCallback value) { GsGlobals::get().servicesValue = value; }

bool QorInternalServicesImp::servicesValue(GsTextureCallback& value) {
    // Written in either case: value becomes null when none is set, and the result says which.
    value = GsGlobals::get().servicesValue;
    return value != nullptr;
}

// The first initializeGraphicsSystem call sets this flag to 1, so a value given before it is lost.
void QorInternalServicesImp::setServicesFlag(uint8_t flag) { GsGlobals::get().servicesFlag = flag; }
uint8_t QorInternalServicesImp::servicesFlag() { return GsGlobals::get().servicesFlag; }
void QorInternalServicesImp::setServicesValue2(uint8_t value) { GsGlobals::get().servicesValue2 = value; }
uint8_t QorInternalServicesImp::servicesValue2() { return GsGlobals::get().servicesValue2; }

void QorInternalServicesImp::addFrameCallback(GsFrameCallback callback) {
    if (callback)
        GsGlobals::get().frameCallbacks.insert(callback);
}

void QorInternalServicesImp::removeFrameCallback(GsFrameCallback callback) {
    // The callback is found by its own value, so the caller has to pass the same one it added.
    GsGlobals::get().frameCallbacks.erase(callback);
}

void QorInternalServicesImp::setHostCallbacks(ZxGsHostCallbacks* callbacks) {
    // Only the pointer is kept, so the object must live for as long as it is set here.
    GsGlobals::get().hostCallbacks = callbacks;
}

bool QorInternalServicesImp::runMainThreadRequests(uint32_t milliseconds) {
    GsMainThread::runRequests(milliseconds);
    return true;
}

// Reports 2.0; either pointer may be null when the caller doesn't want that part.
void QorInternalServicesImp::versionInfo(uint32_t* major, uint32_t* minor) {
    if (major)
        *major = 2;
    if (minor)
        *minor = 0;
}
