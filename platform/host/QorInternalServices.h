/// Services of the display system for the host program, reached through the kernel. A "view" that stands for a capture
/// is the one behind a draw; a null one answers 0, false or null. Main thread.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGsModel.h"
#include <string>

class ZxGsGraphicsObject;

using GsFrameCallback = void (*)(ZxGsView*, uint8_t begin);
/// Fills the path with a temporary file written for that object, which the system deletes. Id 0, flag 0 only polls.
using GsTextureCallback = bool (*)(uint64_t objectId, int32_t flag, ZxString& path, uint8_t& unused);
/// Flags: 1 wholly inside the view, 2 needs a viewport draw, 4 the word is an object id, else a pointer.
using GsTraverseEnter = void (*)(void* user, uint64_t drawableWord, const ZxDbExtents&, uint32_t flags);
using GsTraverseLeave = void (*)(void* user, uint64_t drawableWord);

struct ZxGsFontRecord {
    std::wstring face;
    int32_t weight = 400;
    uint8_t italic = 0;
    int32_t charset = 0;
    uint8_t pitchAndFamily = 0;
    uint16_t values[4] = {0, 0, 0, 0};
};

struct ZxGsFontMetrics {
    double ascent = 0, lineHeight = 0, ratio = 0, value4 = 0, value5 = 0;
    uint16_t values[4] = {0, 0, 0, 0};
    wchar_t diameterSymbol = 0;
};

struct ZxGsTextStyleRecord {
    double values[5] = {0, 0, 0, 0, 0}; ///< height, tracking (stroke fonts alone), two unused, slant
    uint32_t flags = 0;                 ///< 8 a line under the text, 16 one over it
};

struct GsDebugContext {
    ZxGsView* view = nullptr;
    wchar_t* reply = nullptr;
    uint32_t capacity = 0; // in characters
};

/// Kinds: 1 number, 2 file, 3 text, 4 choice; 5 sub-table ended by a zero record, 13 reflection parameters.
struct GsDebugCommandInfo {
    const wchar_t* keyword;
    uint32_t flags, kind;
    const wchar_t* prompt;
    const GsDebugCommandInfo* table;
};

class GsInternalServices {
protected:
    ~GsInternalServices() = default;
};

class QorInternalServices : public GsInternalServices {
public:
    virtual bool notifyDrawableModified(ZxGiDrawable*, ZxGiDrawable* parent) = 0;
    virtual bool notifyDrawableErased(ZxGiDrawable*, ZxGiDrawable* parent) = 0;
    virtual bool hasNode(ZxGiDrawable*) = 0;
    virtual ZxGsNode* nodeOf(ZxGiDrawable*) = 0;
    virtual void purgeRasterImage(uint64_t imageId, int64_t databaseKey) = 0;
    virtual bool fitDrawableTristrips(ZxGiDrawable*, ZxGeMatrix3d& box) = 0;
    virtual void slot6() {}
    virtual ZxGsView* worldDrawContext(ZxGiCommonDraw*) = 0;
    virtual ZxGsView* viewportDrawContext(ZxGiCommonDraw*) = 0;
    virtual bool texturesEnabled(ZxGiCommonDraw*) = 0;
    virtual bool setWriteDepthBuffer(ZxGsView*, bool) = 0;
    virtual void slot11() {}
    virtual void slot12() {}
    /// The material means nothing to the host. Its picture is one unit of the thing large, before the thing's
    /// transforms.
    virtual GsMaterial* createImageMaterial(const wchar_t* first, const wchar_t* second, bool hasTransform,
                                            const float transform[3], float angleDegrees) = 0;
    virtual void deleteMaterial(GsMaterial*) = 0;
    virtual void beginMaterialOverride(ZxGiCommonDraw*, GsMaterial*) = 0;
    virtual void endMaterialOverride(ZxGiCommonDraw*) = 0;
    virtual bool slot17() { return false; }
    virtual const wchar_t* findTextureMapFile(const wchar_t*) = 0;
    /// These go to the object, those of the bridge also to its own when there is none.
    virtual int32_t forwardInteger(ZxGsGraphicsObject*, int32_t) = 0;
    virtual int32_t forwardDouble(ZxGsGraphicsObject*, double) = 0;
    /// Off at first: all lines are then one pixel wide, whatever their weight.
    virtual void setLineWeightDisplay(ZxGsDevice*, bool) = 0;
    /// On, as at first: weights have fixed widths in pixels. Off: their millimetres times the scale, as plots need.
    virtual void setPixelLineWeights(ZxGsDevice*, bool) = 0;
    /// Pixels for a millimetre.
    virtual void setLineWeightScale(ZxGsDevice*, double) = 0;
    virtual void setLineWeightMode(ZxGsDevice*, int32_t) = 0;
    /// Draws a raster-image entity; its world draw calls this, for such an entity draws nothing by itself.
    virtual int32_t drawImage(ZxGiCommonDraw*, ZxDbRasterImage*) = 0;
    virtual uint64_t swapContextValue(ZxGsView*, uint64_t) = 0;
    virtual void setContextValue(ZxGsView*, uint64_t) = 0;
    virtual bool slot28() { return false; }
    virtual bool slot29() { return false; }
    virtual void fastEndInteractivity(ZxGsView*) = 0;
    virtual bool setDefaultLightsOn(ZxGiCommonDraw*, bool) = 0;
    virtual void setViewKind(ZxGsGraphicsObject*, int32_t) = 0;
    virtual int32_t bridgeQuery(ZxGsGraphicsObject*) = 0;
    virtual int32_t bridgeSwitch(ZxGsGraphicsObject*, uint8_t) = 0;
    virtual void worldDrawPath(ZxGiCommonDraw*, ZxArray<ZxGsDrawableLink>&) = 0;
    virtual void viewportDrawPath(ZxGiCommonDraw*, ZxArray<ZxGsDrawableLink>&) = 0;
    virtual void setViewVisualStyle(ZxGsView*, ZxDbObjectId) = 0;
    virtual void resetTransformLink(ZxGsView*, uint64_t viewportObjectId) = 0;
    /// The view's size in pixels, from 0, 0.
    virtual bool viewExtents(ZxGsView*, ZxGePoint3d& min, ZxGePoint3d& max) = 0;
    /// For highlights that ask for device settings. A: number of a colour, 0 for black or white. B: pattern of styles 0
    /// and 4, 1 dashes, 2 dots. C: width in pixels of these. D changes nothing.
    virtual uint32_t highlightSettingA(ZxGsDevice*) = 0;
    virtual uint32_t highlightSettingB(ZxGsDevice*) = 0;
    virtual uint32_t highlightSettingC(ZxGsDevice*) = 0;
    virtual uint32_t highlightSettingD(ZxGsDevice*) = 0;
    virtual void setHighlightSettingA(ZxGsDevice*, uint32_t) = 0;
    virtual void setHighlightSettingB(ZxGsDevice*, uint32_t) = 0;
    virtual void setHighlightSettingC(ZxGsDevice*, uint32_t) = 0;
    virtual void setHighlightSettingD(ZxGsDevice*, uint32_t) = 0;
    virtual void invalidateDeviceViews(ZxGsDevice*, const ZxGsDCRect*) = 0;
    virtual bool slot49() { return false; }
    virtual void markContext(ZxGsView*) = 0;
    virtual bool slot51() { return true; }
    virtual int32_t bridgeCall(int32_t) = 0;
    virtual int32_t bridgeCall2() = 0;
    virtual void setModelSwitch(ZxGsModel*, uint8_t) = 0;
    /// Other than 0: the view leaves its own background out until it gets another visual style.
    virtual void setContextSwitch(ZxGsView*, uint8_t) = 0;
    /// Lines between the first and the second point, the third and the fourth, and so on.
    virtual bool drawPolylinePoints(ZxGiGeometry*, uint32_t n, const ZxGePoint3d*) = 0;
    /// Answers the length of the reply.
    virtual uint32_t runDiagnosticCommand(GsDebugContext&, uint32_t count, const wchar_t* const* words) = 0;
    virtual uint32_t diagnosticCommandTable(const GsDebugCommandInfo*&) = 0;
    /// Null view: true. The camera is that of the last update.
    virtual bool select(ZxGsView*, ZxQorSelectionRequest&) = 0;
    virtual bool fitNodeTristrips(ZxGsNode*, ZxGeMatrix3d& box) = 0;
    virtual void setServicesValue(GsTextureCallback) = 0;
    virtual bool servicesValue(GsTextureCallback&) = 0;
    virtual void setServicesFlag(uint8_t) = 0;
    virtual uint8_t servicesFlag() = 0;
    virtual void addFrameCallback(GsFrameCallback) = 0;
    virtual void removeFrameCallback(GsFrameCallback) = 0;
    /// False for foreign traits.
    virtual bool supportsMarkerOverride(ZxGiSubEntityTraits*) = 0;
    virtual bool pushMarkerOverride(ZxGiSubEntityTraits*, bool, int64_t) = 0;
    virtual bool popMarkerOverride(ZxGiSubEntityTraits*) = 0;
    virtual bool clearMarkerOverride(ZxGiSubEntityTraits*) = 0;
    virtual void slot71() {}
    virtual void slot72() {}
    virtual void slot73() {}
    virtual int32_t setVisualStyleColor(ZxGiSubEntityTraits*, int32_t property, int32_t operation, double r, double g,
                                        double b) = 0;
    virtual int32_t setVisualStyleDouble(ZxGiSubEntityTraits*, int32_t property, int32_t operation, double) = 0;
    virtual int32_t setVisualStyleInt(ZxGiSubEntityTraits*, int32_t property, int32_t operation, int32_t) = 0;
    virtual int32_t copyVisualStyle(ZxGiSubEntityTraits*, const ZxGiVisualStyle&) = 0;
    /// Null removes.
    virtual void setHostCallbacks(ZxGsHostCallbacks*) = 0;
    virtual bool slot79() { return false; }
    virtual void slot80() {}
    virtual double deviation(ZxGiCommonDraw*, uint32_t kind, const ZxGePoint3d&, double range[2]) = 0;
    virtual bool runMainThreadRequests(uint32_t milliseconds) = 0;
    virtual void versionInfo(uint32_t* major, uint32_t* minor) = 0;
    /// The record begins with the height: of capitals for shape fonts, as in a text style, but of a whole line for
    /// TrueType fonts. Their capitals are lower: measure an "H" to learn by how much. Mode 0: the boxes hold the ink.
    /// Boxes of four points, may be null. So may the advances; they need one place more than there are characters, into
    /// which TrueType fonts write the size of their em square.
    /// A TrueType font with 10000000 behind its name is bold, with 01000000 italic. Control codes count as letters.
    virtual void textExtents(const wchar_t* text, const wchar_t* fontName, uint8_t trueType, const ZxGsTextStyleRecord&,
                             double widthFactor, int32_t mode, int32_t count, ZxGePoint3d* boxA, ZxGePoint3d* boxB,
                             double* advances) = 0;
    virtual int32_t fontMetrics(const ZxGsFontRecord&, ZxGsFontMetrics&) = 0;
    /// In a TrueType font, whose height is that of a line.
    virtual int32_t characterWidth(const ZxGsFontRecord&, wchar_t, double height, double unused, double widthFactor,
                                   double& width) = 0;
    virtual bool extendedGeometryCall(ZxGiGeometry*, const uint64_t args[8]) = 0;
    virtual void drawToMetafile(const ZxArray<ZxWmfPainter*>&, HDC) = 0;
    virtual GsWmfPainterBuilder* painterBuilder() = 0;
    virtual bool visibilityTest(ZxGsView*, const ZxGePoint3d&, double symbolScale) = 0;
    virtual bool setContextFlagFromZero(ZxGsView*, int32_t) = 0;
    virtual VYR::Devices::AVirtualDevice* createVirtualDevice(HWND) = 0;
    virtual uint8_t servicesValue2() = 0;
    virtual void setServicesValue2(uint8_t) = 0;

protected:
    ~QorInternalServices() = default;
};
