#pragma once

#include "common/GsDoor.h"
#include "common/GsViewStampTable.h"
#include "host/ZxQorIntView.h"
#include "model/GsModelObserver.h"
#include "styles/GsVisualStyle.h"
#include "view/GsExcludedLayers.h"
#include "view/GsViewActions.h"
#include "view/GsViewEntry.h"
#include "view/GsViewportBlock.h"

#include <array>
#include <atomic>
#include <bitset>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

class GsBackgroundNode;
class GsChangePacketCollector;
class GsDevice;
class GsColorAttribute;
class GsDrawView;
class GsLocaleStrategy;
class GsModel;
class GsMaterialSet;
class GsRenderer;
class GsTraitsStack;
class GsViewAction;
class GsViewLighting;
class ZxDbLumexRenderSettings;
class GsVisualStyleNode;
class QorWorldDraw;
class QorViewportDraw;
class ZxDbDatabase;
class ZxDbDocument;
class ZxDbDocumentAccess;
struct GsCameraDependentRecord;
struct GsPlotStyleTable;
struct GsTraversalRequest;
struct GsViewportSnapshot;
struct ZxQorSelectionRequest;

/// A view of the host: a camera, a rectangle of a device and the models shown in it. Made by the kernel, by a device or
/// by clone, ended by the kernel's deleteView, not counted. Main thread; what other threads may touch says so.
class GsView final : public ZxQorIntView, public GsModelObserver, public GsHostMade {
public:
    explicit GsView(const ZxGsClientViewInfo* info = nullptr);
    ~GsView() override;
    /// Whether it is a view that hasn't been deleted.
    static bool exists(const ZxGsView* view);
    /// Those in no window, too.
    static const std::set<GsView*, std::less<>>& all();
    GsView(const GsView&) = delete;
    GsView& operator=(const GsView&) = delete;

    GsView& host() override { return *this; }
    const GsView& host() const override { return *this; }
    /// Null while the view isn't attached to a device.
    GsDevice* gsDevice() const noexcept { return m_device; }
    void setWantedDevice(GsDevice* device) noexcept { m_wantedDevice = device; }
    static void leaveDevice(const GsDevice* device);
    GsRenderer* renderer() const noexcept { return m_renderer.get(); }
    GsModel* mainModel() const noexcept;
    GsView* ownerView() const noexcept { return static_cast<GsView*>(m_ownerView); }
    GsViewportBlock& viewport() noexcept { return m_viewport; }
    const GsViewportBlock& viewport() const noexcept override { return m_viewport; }
    /// What regenerations on other threads read; guarded by its own lock.
    GsViewportSnapshot& snapshot() noexcept override { return *m_snapshot; }
    void setRenderer(std::unique_ptr<GsRenderer> renderer);
    void setDrawView(GsDrawView* drawView) noexcept {
        m_drawView = drawView;
        m_colors.foregroundAttribute = {}; // a new one is told the colours in the next frame, also those of a copy
    }
    const std::vector<std::unique_ptr<GsViewEntry>>& entries(uint32_t renderType) const {
        return m_entries[renderType];
    }
    /// The camera follows the view's rectangle.
    void refreshViewport();

    // Attachment, by the device.
    void setDevice(GsDevice* device);
    /// A node of one of the view's models has been regenerated or must be: the next walk shows it.
    void noteRegenerated(const GsNode& node, GsModel& model) override;
    void jobFinished(bool repaint) override;
    bool hasRegenerated() const noexcept { return m_regenerated.any; }
    /// Whether regenerations have ended since the last question that an update must still wait for.
    bool takeProgress() noexcept { return std::exchange(m_regenerated.progress, false); }
    /// Whether anything that the last walk met is still being regenerated.
    bool isWaitingForJobs();
    /// Results have come and more will; the last of them asks for an update.
    bool isHalfRegenerated() { return m_regenerated.any && isWaitingForJobs(); }
    /// Whether nothing but results of regenerations is new.
    bool isUnchanged() const noexcept { return m_invalidation.isClean() && hasOnlyNewContent(); }
    /// Whether the camera, the look and what follows the cursor are as the window shows them.
    bool hasOnlyNewContent() const noexcept;
    /// Whether the last camera that the draw thread got is the view's.
    bool showsItsCamera() const noexcept;
    /// A walk that only collects what the one before had queued.
    void setCollecting(bool on) noexcept { m_walk.collecting = on; }
    void redrawThroughBridge();
    /// The model is being destroyed.
    void forgetModel(GsModel* model) override;
    /// Models post from any thread.
    void postViewAction(std::unique_ptr<GsViewAction> action) override;
    void discardViewActions() { m_actions.discard(); }
    void cancelViewActionsFor(const void* object) override;

    // Invalidation.
    void addClippedDirtyRect(const ZxGsDCRect& rect);
    void invalidateAll() override;
    /// Another camera shows everything anew, and what was drawn for the last one needn't be walked again.
    void invalidateForCamera();
    void invalidateRenderType(uint32_t renderType, uint32_t request) override;
    void setInvalid(bool invalid) override;
    void noteWaiting() { m_waiting.since.touch(); }
    bool isUpdatePending() const noexcept { return m_waiting.mainWalk; }
    void addPendingChange(GsChangeRecord* change) override;
    void dropPendingChanges(const GsNode* node, const GsModel* model) override;
    void invalidateAllModels();
    void markPlotStylesDirty() noexcept { m_plotStylesDirty = true; }
    /// Nodes with one of the skipped flags are left alone.
    void invalidateModelCaches(ZxGsModel::InvalidationHint hint, ZxGsView* source, bool skipFirstTwo = false,
                               uint32_t skippedFlags = 0);
    void dirtyAreaOfView(ZxGsDCRect& rect) const;
    void dirtyAreaOfRenderType(uint32_t renderType, ZxGsDCRect& rect) const;
    /// Device rectangle that the next frame must present; grown by the models' notifications.
    ZxGsDCRect& updateRect() noexcept override { return m_updateRect; }
    bool containsDrawableOfModel(GsModel* model, GsNode* node) override;

    // Settings.
    /// For the diagnostics: 0 as usual, 1 off, 2 the view draws with an explicit order.
    void setDrawOrderMode(int32_t mode);
    /// Values that the host keeps with the view; they mean nothing here.
    struct HostMarks {
        bool mark = false;
        bool flag = false;
        bool isMarked = false;
        bool hostFlag = false;
        std::array<uint8_t, 3> lightColor{};
    } hostMarks;
    /// Whether the view's own background is left out, until it gets another visual style.
    void setBackgroundOff(bool off);
    void setDimming(bool on);
    /// Everything has another material now.
    void dimAnew();
    /// Red, green, blue; kept for the host.
    void setLightColor(const std::array<uint8_t, 3>& color);
    const std::array<uint8_t, 3>& lightColor() const noexcept { return hostMarks.lightColor; }
    void resetVisualStyle();
    /// Set directly on the view; null when the style comes from elsewhere.
    const GsVisualStyle* ownVisualStyle() const noexcept { return m_style.host ? &m_style.value : nullptr; }
    /// The visual style in force at this point of the walk.
    const GsVisualStyleProps& currentStyleRecord() const override;
    bool hasValidBackgroundId() const;
    bool hasTransientBackground() const;
    bool applyBackgroundNode();
    bool backgroundValue(GsViewRectangle::Color& color);
    bool isTransparent() const noexcept { return m_transparent; }
    void reevaluateTransparency();
    bool isLayerExcluded(ZxDbObjectId layer) const override;
    /// When the layer's exclusion last changed; 0 for never.
    uint64_t layerExclusionStamp(ZxDbObjectId layer) const override;
    void flushChangePackets() override;
    GsLocaleStrategy* localeStrategy() const;
    /// The strategy for everything that the view draws; the view keeps it alive.
    VYR::Objects::GridLocaleStrategy* gridLocaleStrategy() const override;
    void keepLocaleStrategy(GsLocaleStrategy* strategy) override;
    void setContextValue(uint64_t value) noexcept { m_contextValue = value; }
    /// Sets the host's source of the contrast region and answers the one before; null for none.
    ZxGsContrastRegionSource* swapContrastRegionSource(ZxGsContrastRegionSource* source) noexcept {
        return std::exchange(m_contrast.source, source);
    }

    /// Null while the view has none.
    GsPlotStyleTable* plotStyles() const noexcept override { return m_plotStyles.get(); }
    GsMaterialSet& materialSet() const noexcept override { return *m_materials; }

    // Frame.
    void updateOnDevice(ZxGsDCRect* updateRect);
    void drawImmediate(const ZxGsDCRect& rect);
    void publishViewportSnapshot(bool force);
    bool isDrawable() const override;
    bool showsOnItsOwn(const GsNode& node) const override;
    std::vector<GsViewModelEntry*> topsOf(const GsNode& node, uint32_t renderType) const override;
    void rebuildLights();
    bool select(ZxQorSelectionRequest& request);

    // Scene walk.
    /// Whether the running walk must stop here.
    bool shouldStopDrawing() override;
    /// Leads the request through a model that the view shows; what isn't drawn yet is left out.
    void traverseForHost(GsTraversalRequest& request, GsSceneModel& model) override;
    void pushDrawState(GsModel* model);
    void popDrawState(GsModel* model);
    /// Pushes a model transform. A drawable whose transform depends on the camera is remembered with it, to be drawn
    /// again when only the camera moves.
    void pushTransform(const KV_Matrix& matrix, GsDrawable* cameraDependent = nullptr) override;
    void pushCameraDependentTransform(GsDrawable* drawable) override;
    void popTransform() override;
    void setCurrentDrawable(GsDrawable* drawable) override;
    bool isInSpecialOrdering() const override;
    double pixelSizeAt(const ZxGePoint3d& point) override;
    void computeViewDependentTransform(const ZxGePoint3d& point, ZxGePoint2d& scale) override;
    GsNodeInstance* makeImmediateRootRecord();
    /// 0: the box is inside the view volume, 1: outside, 2: crosses it or unknown.
    int testBounds(const GsBounds& bounds) override;
    void replayCameraDependentDrawStates();
    void replay(GsCameraDependentRecord& record);
    void freeCameraDependentDrawStates();
    void removeCameraDependentRecord(const GsNodeInstance* instance) override;

    // ZxGsView.
    ZxGsGraphicsKernel* graphicsKernel() const override;
    void setViewport(const ZxGsDCRect& rect) override;
    void setViewportFromPoints(const ZxGePoint2d& lowerLeft, const ZxGePoint2d& upperRight) override;
    void getViewport(ZxGsDCRect& rect) const override;
    void getViewportPoints(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const override;
    void setClipRegion(int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points) override;
    void removeClipRegion() override;
    void slot8() override {}
    void slot9() override {}
    void slot10() override {}
    bool slot11() override { return false; }
    void setView(const ZxGePoint3d& eye, const ZxGePoint3d& target, const ZxGeVector3d& up, double fieldWidth,
                 double fieldHeight, Projection projection) override;
    ZxGePoint3d position() const override;
    ZxGePoint3d target() const override;
    ZxGeVector3d upVector() const override;
    bool isPerspective() const override;
    double fieldWidth() const override;
    double fieldHeight() const override;
    void setFrontClipOn(bool on) override;
    bool isFrontClipOn() const override;
    void setFrontClipDistance(double distance) override;
    double frontClipDistance() const override;
    void setBackClipOn(bool on) override;
    bool isBackClipOn() const override;
    void setBackClipDistance(double distance) override;
    double backClipDistance() const override;
    ZxGeMatrix3d viewingMatrix() const override;
    ZxGeMatrix3d projectionMatrix() const override;
    ZxGeMatrix3d viewportDeviceMatrix() const override;
    ZxGeMatrix3d worldToDeviceMatrix() const override;
    ZxGeMatrix3d modelToDeviceMatrix() const override;
    bool add(ZxGiDrawable* drawable, ZxGsModel* model) override;
    bool erase(ZxGiDrawable* drawable) override;
    void eraseAll() override;
    void invalidateRect(const ZxGsDCRect& rect) override;
    void invalidate() override;
    bool isValid() const override;
    void update(bool asynchronous) override;
    void update() override;
    void beginInteractivity(double frameRate) override;
    void endInteractivity() override;
    bool isInteractive() const override;
    void slot43() override {}
    void slot44() override {}
    int32_t slot45() override { return 0; }
    void slot46() override {}
    int32_t slot47() override { return 0; }
    void hide() override;
    void show() override;
    bool isVisible() const override;
    void excludeLayer(ZxDbObjectId layer) override;
    void includeLayer(ZxDbObjectId layer) override;
    void clearExcludedLayers() override;
    void slot54() override {}
    void invalidateViewportDependentCaches() override;
    void moveCamera(double dx, double dy, double dz) override;
    void moveCamera(const ZxGeVector3d& offset) override;
    void rollCamera(double angle) override;
    void orbitCamera(double angle1, double angle2) override;
    void zoomCamera(double factor) override;
    void zoomToExtents(const ZxGePoint3d& a, const ZxGePoint3d& b) override;
    void zoomToWindow(const ZxGePoint2d& a, const ZxGePoint2d& b) override;
    void turnCamera(double angle1, double angle2) override;
    bool pointInView(const ZxGePoint3d& point) override;
    bool extentsInView(const ZxGePoint3d& a, const ZxGePoint3d& b) override;
    ZxGsView* clone(bool copyState, uint32_t modelMode) override;
    int32_t slot67() override { return 0; }
    bool takeRefusedChange() override;
    void slot69() override {}
    bool slot70() override { return false; }
    void slot71() override {}
    void slot72() override {}
    void slot73() override {}
    bool renderToImage(Imvo::Image* image, ZxGiDrawable* renderSettings, ZxGsRenderProgressMonitor* monitor,
                       const ZxGsDCRect& rect) override;
    ZxGsDevice* device() const override;
    void setVisualStyle(const ZxGiVisualStyle& style) override;
    void setVisualStyleId(ZxDbObjectId id) override;
    bool visualStyle(ZxGiVisualStyle& style) const override;
    ZxDbObjectId visualStyleId() const override;
    void setBackground(ZxDbObjectId id) override;
    ZxDbObjectId background() const override;
    void setLightingFlag(bool on) override;
    void viewDependentTransform(const ZxGePoint3d& point, ZxGePoint2d& scale) override;
    ZxGsModel* modelOf(ZxGiDrawable* drawable) override;
    void getModels(ZxArray<ZxGsModel*>& models) override;
    ZxGsClientViewInfo* clientViewInfo() override;
    bool pointInClipRegion(int32_t x, int32_t y) override;
    std::unique_ptr<Imvo::Image> captureImage(const ZxGsDCPoint& offset, const ZxGsDCRect& rect, bool rowOrder,
                                              GS::ImageOrientation orientation, bool fromRayTracer) override;
    int32_t beginInteractiveRender(ZxGsRenderProgressMonitor* monitor) override;
    void endInteractiveRender() override;
    bool isInteractiveRenderRunning() const override;
    void setMark() override;
    bool clearMark() override;
    bool isMarked() const override;
    int32_t slot95() override { return 0; }

    // ZxQorIntView.
    void setDepthScale(double scale) override;
    bool eraseModel(ZxGsModel* model) override;
    bool eraseFromRenderType(ZxGiDrawable* drawable, ZxGsModel::RenderType renderType) override;
    double viewportSetting() const override;
    void setViewportSettingFallback(double value) override;
    bool isStretchToViewport() const override;
    void setStretchToViewport(bool stretch) override;
    bool bounds(ZxGsModel::RenderType renderType, ZxDbExtents& extents) override;
    bool hostFlag() const override;
    void setHostFlag(bool flag) override;
    bool containsNode(ZxGiDrawable* drawable, ZxGsModel::RenderType renderType) override;
    bool modelChangeNoted() const override;
    void setModelChangeNoted(bool noted) override;
    bool extents(ZxGsModel* model, ZxDbExtents& extents) override;
    void updateIfPending() override;
    void setDrawOrder(ZxGsView* other, DrawOrder order) override;
    void startFade() override;
    void setTransparency(bool transparent) override;
    bool slot114() override { return false; }
    bool isDrawableVisible(ZxGiDrawable* drawable, const void* target) override;
    uint64_t touchVisualStyle() override;
    void invalidateCachesWithReason(ZxGsModel::InvalidationHint hint, ZxGsView* source) override;
    void noteModelChange(ZxGsModel* model) override;
    void updateLumexWorld() override;
    bool isStartingInteractiveRender() const override;

private:
    GsDevice* m_device = nullptr;
    GsDevice* m_wantedDevice = nullptr; ///< where the host has put the view; it follows once nothing draws it
    std::unique_ptr<GsRenderer> m_renderer;

    // Update (GsViewUpdate.cpp).
    /// What a frame draws, by render types.
    struct Frame {
        std::bitset<GsViewInvalidation::kRenderTypes> shown;
        std::bitset<GsViewInvalidation::kRenderTypes> due; ///< in full, not only where they have changed
        ZxGsDCRect drawn;
    };
    void drawFrames(int most, const std::function<bool()>& draw);
    void noticeChanges();
    bool collectDue(Frame& frame);
    bool updateDrawView(ZxGsDCRect* updateRect);
    void drawFrame(Frame& frame);
    bool drawRenderTypes(Frame& frame);
    bool drawScene(uint32_t renderType, bool isDue, ZxGsDCRect& drawn);
    /// Relative to its own corner.
    ZxGsDCRect wholeView() const;
    bool hasOutdatedHighlights(bool sceneIsDrawn) const;
    void updateFrameColors();
    void syncContrastRegion();
    bool beginHostAccess();
    void endHostAccess();
    void invalidateOnViewChange();
    void syncDeviceSettings();
    void showLayerChange();
    void redrawWithStyle();
    GsBackgroundNode* ownBackgroundNode();
    void walkToRegenerated();
    bool isAwaited() const;
    void refreshPlotStyleTable();
    void finishLastPacket();
    void syncVisualStyle();
    void settleVisualStyle();
    void syncDrawCamera();
    std::unique_ptr<GsView> copyView(bool copyState, uint32_t modelMode);

    // Ray-traced pictures (GsViewRender.cpp).
    bool renderImage(Imvo::Image& image, ZxDbLumexRenderSettings& settings, ZxGsRenderProgressMonitor* monitor,
                     const ZxGsDCRect& rect);
    /// Left, top, right, bottom from the view's upper left corner, of a part of the device.
    std::array<int32_t, 4> pixelsOfPart(const ZxGsDCRect& part) const;
    void resetDrawView();
    void invalidateMainModels();

    // Scene walk (GsViewScene.cpp).
    bool traverseMain(uint32_t renderType);
    bool traversePath(uint32_t renderType, ZxGsDCRect& accumulated);
    bool walkEntry(uint32_t renderType, GsViewEntry& entry);
    void setupPass(uint32_t renderType);
    void syncClippingPlanes();
    int testBoundsParallel(const GsBounds& bounds);
    int testBoundsPerspective(const GsBounds& bounds);
    void refreshViewingTolerance();
    void enterModel(GsModel* model);
    void useDatabaseOf(const GsModel* model);
    void openCameraDependentRecord(GsDrawable* drawable);

    void selectOnDrawThread(ZxQorSelectionRequest& request, struct GsSelectionRendererData& data);
    bool findShown(const std::function<bool(GsViewEntry&)>& find) const;
    void updateEntries(bool startAnew);
    void addEntry(std::unique_ptr<GsViewEntry> entry);
    void removeEntry(uint32_t renderType, size_t index);
    void standAlone();
    void detachModels();
    void waitForJobs();
    void resolveTextures();
    /// To be asked by what changes the camera, the place or the look, on which a walk stands: true when the call has to
    /// wait, and comes again by itself once the frame has ended.
    template <class Answer, class... Parameters, class... Arguments>
    bool waitsForFrame(Answer (GsView::*call)(Parameters...), const Arguments&... arguments) {
        return m_stage == kWalking && waits(*this, call, arguments...);
    }

    GsViewportBlock m_viewport;
    GsViewParameters m_drawnParameters;

    std::vector<GsView*> m_copies; ///< those that use this view's parts
    std::unique_ptr<GsMaterialSet> m_materials;
    std::unique_ptr<GsViewportSnapshot> m_snapshot;
    /// Regenerations whose results no picture may have shown yet.
    struct Regenerated {
        bool any = false;
        bool progress = false;
        std::array<bool, GsViewInvalidation::kRenderTypes> types = {}; ///< those that need the whole walk
    };
    Regenerated m_regenerated;

    // Models.
    std::array<std::vector<std::unique_ptr<GsViewEntry>>, GsViewInvalidation::kRenderTypes> m_entries;
    std::vector<std::unique_ptr<GsViewEntry>> m_arriving; ///< added by the host, and not yet in the lists
    std::unique_ptr<GsViewModelEntry> m_immediateRoot;
    struct Containment {
        const GsModel* model = nullptr;
        const GsNode* node = nullptr;
        bool contained = false;
    };
    std::array<Containment, GsViewInvalidation::kRenderTypes> m_containment;

    // Settings.
    bool m_hasPixels = false; ///< the host has given the view's place in pixels, not in parts of the device
    /// The visual style, as the host has set it, or its id.
    struct OwnStyle {
        GsVisualStyle value;
        std::shared_ptr<const ZxGiVisualStyle> host; ///< null for none
        ZxDbObjectId id{};
        GsPtr<GsVisualStyleNode> node;
    };
    OwnStyle m_style;
    GsVisualStyle m_wholeStyle; ///< the last one that was shown, which partial ones change
    struct Background {
        ZxDbObjectId id{};
        GsPtr<GsBackgroundNode> node;
        bool isOff = false;
    };
    Background m_background;
    GsExcludedLayers m_excludedLayers;
    std::vector<GsPtr<GsLocaleStrategy>> m_localeStrategies;
    GsPtr<GsLocaleStrategy> m_drawnLocaleStrategy;
    double m_settingFallback = 1000.0;
    double m_viewingTolerance = 0.0;
    bool m_viewportChanged = false;
    bool m_transparent = false;
    bool m_hidden = false;
    bool m_interactive = false;
    bool m_interactiveRender = false;
    bool m_startingInteractiveRender = false;
    std::optional<ZxGsDCRect> m_tile; ///< the part that is drawn of a large picture
    int32_t m_drawOrderMode = 0;
    bool m_modelChangeNoted = false;

    // Frame.
    ZxGsDCRect m_updateRect;
    /// What the next frames have to do, beside what is invalid.
    struct Waiting {
        GsViewStampTable::Entry since;
        bool mainWalk = true;     ///< through the main model, of which it isn't known where it has changed
        bool rest = false;        ///< of the last frame, which the user has interrupted
        bool lateChanges = false; ///< those of the host during the last frame
        bool cameraTurn = false;  ///< caches for the view are still those of the camera before it was moved
    };
    Waiting m_waiting{.since{this}};
    /// To the document that a frame reads.
    struct HostAccess {
        ZxDbDocumentAccess* host = nullptr;
        ZxDbDocument* locked = nullptr;
        bool hasExtraLock = false;
        ZxDbDatabase* database = nullptr; ///< the host's working one, and which it was before
        ZxDbDatabase* formerDatabase = nullptr;
    };
    HostAccess m_hostAccess;
    std::unique_ptr<GsPlotStyleTable> m_plotStyles;
    bool m_plotStylesDirty = true;

    struct Contrast {
        ZxGsContrastRegionSource* source = nullptr;
        ZxGsDCRect rect;
        std::array<uint8_t, 3> rgb = {};
    };
    Contrast m_contrast;

    // What the draw thread clips at: front and back, as last posted, if it knows; point and normal each.
    struct ClipPlane {
        ZxGePoint3d point;
        ZxGeVector3d normal;
    };
    std::optional<std::vector<ClipPlane>> m_clipPlanes;

    /// What pushDrawState did, for popDrawState.
    struct DrawState {
        bool rendition = false;
        bool transform = false;
        bool forcedWalk = false;
        std::optional<GsStamped<uint32_t>> lighting;
        bool style = false;
        GsStamped<GsVisualStyleProps> overrideStyle;
        bool usedOverrideStyle = false;
    };
    std::vector<DrawState> m_drawStates;

    // What only the camera's movement changes.
    std::unordered_map<const GsNodeInstance*, std::vector<std::unique_ptr<GsCameraDependentRecord>>> m_cameraDependent;
    std::unique_ptr<GsCameraDependentRecord> m_pendingCameraDependent;

    GsViewActions m_actions;
};
