/*
 * Declares the one object through which the host reaches the drawing system, and two functions
 * that lead from a host's draw interface to the system's own. The class holds no data, so a value
 * that one call sets and another returns has to live with the view, device, model or traits passed
 * in, or with the process. Calls that begin or push something go with one that ends or pops it on
 * the same object. The virtual methods override the host's, so a signature can only change on both
 * sides at once.
 */
#pragma once

#include "host/QorInternalServices.h"

// Names are enough here, since only pointers are returned; whoever uses one needs the full class.
class QorViewportDraw;
class QorWorldDraw;

/// The system's own draw behind a host interface; null for a foreign one.
QorWorldDraw* qorWorldDraw(ZxGiCommonDraw* draw);
QorViewportDraw* qorViewportDraw(ZxGiCommonDraw* draw);

/// The host's private entrance: forwards to the rooms that do the work. One object for the process, without state.
/// Main thread.
class QorInternalServicesImp final : public QorInternalServices {
public:
    // A reference, so callers neither test it for null nor delete it.
    static QorInternalServicesImp& get();

    bool notifyDrawableModified(ZxGiDrawable*, ZxGiDrawable* parent) override;
    bool notifyDrawableErased(ZxGiDrawable*, ZxGiDrawable* parent) override;
    bool hasNode(ZxGiDrawable*) override;
    ZxGsNode* nodeOf(ZxGiDrawable*) override;
    void purgeRasterImage(uint64_t imageId, int64_t databaseKey) override;
    bool fitDrawableTristrips(ZxGiDrawable*, ZxGeMatrix3d& box) override;
    ZxGsView* worldDrawContext(ZxGiCommonDraw*) override;
    ZxGsView* viewportDrawContext(ZxGiCommonDraw*) override;
    // Despite the 2 the last parameter is a plain pointer: the caller must have two doubles there,
    // and the compiler doesn't check it.
    double deviation(ZxGiCommonDraw*, uint32_t kind, const ZxGePoint3d&, double range[2]) override;
    // The number of points comes apart from the array, which must have at least that many.
    bool drawPolylinePoints(ZxGiGeometry*, uint32_t n, const ZxGePoint3d*) override;
    bool setDefaultLightsOn(ZxGiCommonDraw*, bool) override;
    int32_t setVisualStyleColor(ZxGiSubEntityTraits*, int32_t property, int32_t operation, double r, double g,
                                double b) override;
    int32_t setVisualStyleDouble(ZxGiSubEntityTraits*, int32_t property, int32_t operation, double value) override;
    int32_t setVisualStyleInt(ZxGiSubEntityTraits*, int32_t property, int32_t operation, int32_t value) override;
    int32_t copyVisualStyle(ZxGiSubEntityTraits*, const ZxGiVisualStyle&) override;
    bool supportsMarkerOverride(ZxGiSubEntityTraits*) override;
    // The pop takes no value, so it has to go to the same traits as the push.
    bool pushMarkerOverride(ZxGiSubEntityTraits*, bool, int64_t) override;
    bool popMarkerOverride(ZxGiSubEntityTraits*) override;
    bool clearMarkerOverride(ZxGiSubEntityTraits*) override;
    bool setWriteDepthBuffer(ZxGsView*, bool) override;
    void setLineWeightDisplay(ZxGsDevice*, bool) override;
    void setPixelLineWeights(ZxGsDevice*, bool) override;
    void setLineWeightScale(ZxGsDevice*, double) override;
    void setLineWeightMode(ZxGsDevice*, int32_t) override;
    uint64_t swapContextValue(ZxGsView*, uint64_t) override;
    void setContextValue(ZxGsView*, uint64_t) override;
    void fastEndInteractivity(ZxGsView*) override;
    // Both corners are references that can be written; look at the result before using them.
    bool viewExtents(ZxGsView*, ZxGePoint3d& min, ZxGePoint3d& max) override;
    uint32_t highlightSettingA(ZxGsDevice*) override;
    uint32_t highlightSettingB(ZxGsDevice*) override;
    uint32_t highlightSettingC(ZxGsDevice*) override;
    uint32_t highlightSettingD(ZxGsDevice*) override;
    void setHighlightSettingA(ZxGsDevice*, uint32_t) override;
    void setHighlightSettingB(ZxGsDevice*, uint32_t) override;
    void setHighlightSettingC(ZxGsDevice*, uint32_t) override;
    void setHighlightSettingD(ZxGsDevice*, uint32_t) override;
    void invalidateDeviceViews(ZxGsDevice*, const ZxGsDCRect*) override;
    void setModelSwitch(ZxGsModel*, uint8_t) override;
    bool select(ZxGsView*, ZxQorSelectionRequest&) override;
    bool fitNodeTristrips(ZxGsNode*, ZxGeMatrix3d& box) override;
    void setServicesValue(GsTextureCallback) override;
    bool servicesValue(GsTextureCallback&) override;
    void setServicesFlag(uint8_t) override;
    uint8_t servicesFlag() override;
    // No token is returned: a callback is known by its own value, which removeFrameCallback needs
    // again.
    void addFrameCallback(GsFrameCallback) override;
    void removeFrameCallback(GsFrameCallback) override;
    void setHostCallbacks(ZxGsHostCallbacks*) override;
    bool runMainThreadRequests(uint32_t milliseconds) override;
    void versionInfo(uint32_t* major, uint32_t* minor) override;
    // The array can't be changed here, but the painters in it can.
    void drawToMetafile(const ZxArray<ZxWmfPainter*>&, HDC) override;
    // The builder wants prepare before createPainter, and its painters go back to destroyPainter.
    GsWmfPainterBuilder* painterBuilder() override;
    bool visibilityTest(ZxGsView*, const ZxGePoint3d&, double symbolScale) override;
    VYR::Devices::AVirtualDevice* createVirtualDevice(HWND) override;
    uint8_t servicesValue2() override;
    void setServicesValue2(uint8_t) override;
    int32_t drawImage(ZxGiCommonDraw* draw, ZxDbRasterImage* image) override;
    bool texturesEnabled(ZxGiCommonDraw*) override;
    // The transform is a plain pointer too: with hasTransform set, three floats must stand behind
    // it.
    GsMaterial* createImageMaterial(const wchar_t* first, const wchar_t* second, bool hasTransform,
                                    const float transform[3], float angleDegrees) override;
    // Takes the bare pointer that createImageMaterial gave; nothing else in this interface gives
    // it back.
    void deleteMaterial(GsMaterial*) override;
    // The end names the draw but no material, so both calls need the same draw.
    void beginMaterialOverride(ZxGiCommonDraw*, GsMaterial*) override;
    void endMaterialOverride(ZxGiCommonDraw*) override;
    const wchar_t* findTextureMapFile(const wchar_t*) override;
    int32_t forwardInteger(ZxGsGraphicsObject*, int32_t) override;
    int32_t forwardDouble(ZxGsGraphicsObject*, double) override;
    void setViewKind(ZxGsGraphicsObject*, int32_t) override;
    int32_t bridgeQuery(ZxGsGraphicsObject*) override;
    int32_t bridgeSwitch(ZxGsGraphicsObject*, uint8_t) override;
    int32_t bridgeCall(int32_t) override;
    int32_t bridgeCall2() override;
    void worldDrawPath(ZxGiCommonDraw*, ZxArray<ZxGsDrawableLink>&) override;
    void viewportDrawPath(ZxGiCommonDraw*, ZxArray<ZxGsDrawableLink>&) override;
    void setViewVisualStyle(ZxGsView*, ZxDbObjectId) override;
    void resetTransformLink(ZxGsView*, uint64_t viewportObjectId) override;
    void markContext(ZxGsView*) override;
    void setContextSwitch(ZxGsView*, uint8_t) override;
    bool setContextFlagFromZero(ZxGsView*, int32_t) override;
    // The words come with their number, so nothing has to mark the end of the array.
    uint32_t runDiagnosticCommand(GsDebugContext&, uint32_t count, const wchar_t* const* words) override;
    uint32_t diagnosticCommandTable(const GsDebugCommandInfo*&) override;
    // The boxes and advances are pointers without a length: the caller provides the room for them.
    void textExtents(const wchar_t* text, const wchar_t* fontName, uint8_t trueType, const ZxGsTextStyleRecord&,
                     double widthFactor, int32_t mode, int32_t count, ZxGePoint3d* boxA, ZxGePoint3d* boxB,
                     double* advances) override;
    int32_t fontMetrics(const ZxGsFontRecord&, ZxGsFontMetrics&) override;
    int32_t characterWidth(const ZxGsFontRecord&, wchar_t, double height, double, double, double& width) override;
    // Eight values must be there, whatever the call uses of them.
    bool extendedGeometryCall(ZxGiGeometry*, const uint64_t args[8]) override;
};
