#pragma once

#include "common/GsBusyScope.h"
#include "host/ZxQorIntView.h"
#include "render/Forward.h"
#include "scene/GsDrawable.h"
#include "scene/GsViewInvalidation.h"
#include "scene/state/GsViewParameters.h"
#include "scene/state/GsViewTransforms.h"
#include "scene/state/GsViewWalk.h"
#include "styles/GsVisualStyle.h"
#include "view/GsViewEntry.h"
#include "view/GsViewportBlock.h"

#include <array>
#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

class GsBackgroundNode;
class GsChangePacketCollector;
class GsDevice;
class GsColorAttribute;
class GsDrawView;
class GsLocaleStrategy;
class GsMaterialSet;
class GsRenderer;
class GsTraitsStack;
class GsViewAction;
class GsViewLighting;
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

/// A view of the host: a camera, a rectangle of a device and the models shown in it; also the draw state that every
/// drawable's draw gets. Made by the kernel, by a device or by clone, ended by the kernel's deleteView, not counted.
/// Main thread; what other threads may touch says so.
class GsView final : public ZxQorIntView {
public:
    explicit GsView(const ZxGsClientViewInfo* info = nullptr);
    ~GsView() override;
    GsView(const GsView&) = delete;
    GsView& operator=(const GsView&) = delete;

    // The parts that others read and write directly.
    GsViewParameters& parameters() noexcept { return m_parameters; }
    const GsViewParameters& parameters() const noexcept { return m_parameters; }
    GsViewTransforms& transforms() noexcept { return m_transforms; }
    GsViewportBlock& viewport() noexcept { return m_viewport; }
    const GsViewportBlock& viewport() const noexcept { return m_viewport; }
    GsViewInvalidation& invalidation() noexcept { return m_invalidation; }
    GsViewWalk& walk() noexcept { return m_walk; }
    /// Attribute records and node instances of the walk; its top record is the current attribute state.
    GsTraitsStack& traits() noexcept { return *m_traits; }
    GsViewLighting& lightManager() noexcept { return *m_lighting; }
    GsChangePacketCollector& packets() noexcept { return *m_packets; }
    /// What regenerations on other threads read; guarded by its own lock.
    GsViewportSnapshot& snapshot() noexcept { return *m_snapshot; }
    /// Null while the view isn't attached to a device.
    GsRenderer* renderer() const noexcept { return m_renderer.get(); }
    void setRenderer(std::unique_ptr<GsRenderer> renderer);
    GsDrawView* drawView() const noexcept { return m_drawView; }
    void setDrawView(GsDrawView* drawView) noexcept { m_drawView = drawView; }
    GsDevice* gsDevice() const noexcept { return m_device; }
    /// The first model of render type 0 that has a database.
    GsModel* mainModel() const noexcept { return m_mainModel; }
    /// The view whose caches, window and draw view this copy uses; null unless the view was cloned. A copy that gets a
    /// device stands on its own from then on.
    GsView* ownerView() const noexcept { return m_ownerView; }
    GsBusyScope::Birth birth;
    const std::vector<std::unique_ptr<GsViewEntry>>& entries(uint32_t renderType) const {
        return m_entries[renderType];
    }
    /// The draw adapters of the model that is being walked; may be null.
    QorWorldDraw* worldDraw() const noexcept;
    QorViewportDraw* viewportDraw() const noexcept;

    /// The camera follows the view's rectangle.
    void refreshViewport();

    // Attachment, by the device.
    void setDevice(GsDevice* device);
    /// Regeneration jobs under way; raised and lowered from any thread.
    std::atomic<int32_t>& jobsInFlight() noexcept { return m_jobsInFlight; }
    /// A node of one of the view's models has been regenerated or must be: the next walk shows it.
    void noteRegenerated(const GsNode& node, const GsModel& model);
    bool hasRegenerated() const noexcept { return m_regenerated.any; }
    /// Whether regenerations have ended since the last question that an update must still wait for.
    bool takeProgress() noexcept { return std::exchange(m_regenerated.progress, false); }
    /// A walk that only collects what the one before had queued.
    void setCollecting(bool on) noexcept { m_walk.collecting = on; }
    void redrawThroughBridge();
    /// Sprite models whose sub-worlds the next walk must refresh.
    void addSpriteModel(GsModel* model) { m_spriteModels.insert(model); }
    void removeSpriteModel(GsModel* model) { m_spriteModels.erase(model); }
    /// The model is being destroyed.
    void forgetModel(GsModel* model);
    /// Models post from any thread.
    void postViewAction(std::unique_ptr<GsViewAction> action);
    void discardViewActions();
    void cancelViewActionsFor(const void* object);
    void runViewActions();
    bool hasNoViewActions() const;

    // Invalidation.
    void addClippedDirtyRect(const ZxGsDCRect& rect);
    void invalidateAll();
    void invalidateRenderType(uint32_t renderType, uint32_t request);
    void setInvalid(bool invalid);
    bool isUpdatePending() const noexcept { return m_pendingUpdate; }
    void addPendingChange(GsChangeRecord* change);
    void dropPendingChanges(const GsNode* node, const GsModel* model);
    void invalidateAllModels();
    /// Nodes with one of the skipped flags are left alone.
    void markPlotStylesDirty() noexcept { m_plotStylesDirty = true; }
    void invalidateModelCaches(ZxGsModel::InvalidationHint hint, ZxGsView* source, bool skipFirstTwo = false,
                               uint32_t skippedFlags = 0);
    void dirtyAreaOfView(ZxGsDCRect& rect) const;
    void dirtyAreaOfRenderType(uint32_t renderType, ZxGsDCRect& rect) const;
    /// Device rectangle that the next frame must present; grown by the models' notifications.
    ZxGsDCRect& updateRect() noexcept { return m_updateRect; }
    /// Global change counter at the last update: nodes without a newer stamp may be skipped.
    uint64_t updateStamp() const noexcept { return m_updateStamp; }
    /// Frame counter at the last pass.
    uint64_t frameStamp() const noexcept { return m_frameStamp; }
    /// The next update invalidates the main model and runs twice.
    void requestSecondUpdate() noexcept { m_updateTwice = true; }
    bool containsDrawableOfModel(GsModel* model, GsNode* node);

    // Settings.
    void resetVisualStyle();
    /// Set directly on the view; null when the style comes from elsewhere.
    const GsVisualStyle* ownVisualStyle() const noexcept { return m_hasOwnStyle ? &m_visualStyle : nullptr; }
    uint64_t visualStyleStamp() const noexcept { return m_visualStyleStamp; }
    /// The visual style in force at this point of the walk.
    const GsVisualStyleProps& currentStyleRecord() const;
    bool hasValidBackgroundId() const;
    bool hasTransientBackground() const;
    bool applyBackgroundNode();
    bool backgroundValue(GsViewportBlock::Color& color);
    bool hasSkyBackground();
    bool isBackgroundOff() const noexcept { return m_backgroundOff; }
    void setBackgroundOff(bool off) noexcept { m_backgroundOff = off; }
    bool isTransparent() const noexcept { return m_transparent; }
    void reevaluateTransparency();
    bool isLayerExcluded(ZxDbObjectId layer) const;
    /// When the layer's exclusion last changed; 0 for never.
    uint64_t layerExclusionStamp(ZxDbObjectId layer) const;
    void flushChangePackets(bool drain);
    GsLocaleStrategy* localeStrategy() const;
    /// The strategy for everything that the view draws; the view keeps it alive.
    VYR::Objects::GridLocaleStrategy* gridLocaleStrategy() const;
    void keepLocaleStrategy(GsLocaleStrategy* strategy);
    /// The id of the shown viewport when the client view information has none.
    uint64_t contextValue() const noexcept { return m_contextValue; }
    void setContextValue(uint64_t value) noexcept { m_contextValue = value; }
    /// Sets the host's source of the contrast region and answers the one before; null for none.
    ZxGsContrastRegionSource* swapContrastRegionSource(ZxGsContrastRegionSource* source) noexcept {
        return std::exchange(m_contrast.source, source);
    }

    /// Null while the view has none.
    GsPlotStyleTable* plotStyles() const noexcept { return m_plotStyles.get(); }

    // Frame.
    void updateOnDevice(ZxGsDCRect* updateRect);
    void drawImmediate(const ZxGsDCRect& rect);
    void publishViewportSnapshot(bool force);
    bool isDrawable() const;
    bool isPrimaryDrawable() const;
    bool isDrawing() const noexcept { return m_drawing; }
    void rebuildLights();
    bool select(ZxQorSelectionRequest& request);

    struct FrameColors {
        GsViewportBlock::Color background{0xFA, 0x7D, 0xFA, 0xFF};
        uint64_t backgroundStamp = 0;
        GsStamped<uint32_t> foreground{0xFF000000}; ///< 0xAARRGGBB: black or white, against the background
        GsPtr<GsDrawable> foregroundAttribute;
    };
    const FrameColors& frameColors() const noexcept { return m_colors; }
    /// The visual styles that the running or last pass of a render type has met, by the number that content carries.
    using StyleIds = std::map<uint8_t, GsVisualStyleEx>;
    StyleIds& styleIds(uint32_t renderType) { return m_styleIds[renderType]; }
    /// The device's settings as last seen by an update.
    struct DeviceSettings {
        GsStamped<bool> lineWeightDisplay;
        GsStamped<double> pixelLineWeightScale{1.0};
        int32_t currentLineWeight = 25;
        bool paperSpaceLinetypeScale = false;
        bool modelSpaceLinetypeScale = false;
    };
    DeviceSettings& deviceSettings() noexcept { return m_deviceSettings; }

    // Scene walk.
    /// Whether the running walk must stop here.
    bool shouldStopDrawing();
    /// Leads the request through a model that the view shows; what isn't drawn yet is left out.
    void traverseForHost(GsTraversalRequest& request, GsModel& model);
    void pushDrawState(GsModel* model);
    void popDrawState(GsModel* model);
    /// Pushes a model transform. A drawable whose transform depends on the camera is remembered with it, to be drawn
    /// again when only the camera moves.
    void pushTransform(const KV_Matrix& matrix, GsDrawable* cameraDependent = nullptr);
    void pushCameraDependentTransform(GsDrawable* drawable);
    void popTransform();
    void setCurrentDrawable(GsDrawable* drawable);
    bool isInSpecialOrdering() const;
    double pixelSizeAt(const ZxGePoint3d& point);
    void computeViewDependentTransform(const ZxGePoint3d& point, ZxGePoint2d& scale);
    /// Polylines are never drawn from shared geometry pools.
    bool polylineQuery() const noexcept { return false; }
    GsNodeInstance* makeImmediateRootRecord();
    /// 0: the box is inside the view volume, 1: outside, 2: crosses it or unknown.
    int testBounds(const GsBounds& bounds);
    void replayCameraDependentDrawStates();
    void freeCameraDependentDrawStates();
    void removeCameraDependentRecord(const GsNodeInstance* instance);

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
    // Update (GsViewUpdate.cpp).
    void updateDrawView(ZxGsDCRect* updateRect);
    bool drawScene(uint32_t renderType, const ZxGsDCRect& rect, ZxGsDCRect& accumulated, bool& aborted);
    bool drawRenderTypes(std::array<ZxGsDCRect, GsViewInvalidation::kRenderTypes> rects, ZxGsDCRect& drawn);
    bool hasOutdatedHighlights(bool sceneIsDrawn) const;
    void updateFrameColors();
    void syncContrastRegion();
    bool beginHostAccess(ZxDbDocument*& document, bool& opened);
    void endHostAccess(ZxDbDocument* document, bool opened);
    void invalidateOnViewChange();
    void syncDeviceSettings();
    void beginFrame();
    void showLayerChange();
    GsBackgroundNode* ownBackgroundNode();
    void showLateChanges();
    void startHostPhotometry();
    void walkToRegenerated();
    void refreshPlotStyleTable();
    void finishLastPacket();
    void commitPackets();
    void syncVisualStyle(const ZxGsDCRect& rect);
    void syncDrawCamera(const ZxGsDCRect& rect);
    std::unique_ptr<GsView> copyView(bool copyState, uint32_t modelMode);

    // Scene walk (GsViewScene.cpp).
    bool traverseMain(uint32_t renderType);
    bool traversePath(uint32_t renderType, ZxGsDCRect& accumulated);
    bool walkEntry(uint32_t renderType, GsViewEntry& entry);
    void setupPass(uint32_t renderType, const ZxGsDCRect& rect);
    void updateSubRectangle();
    void syncClippingPlanes();
    int testBoundsParallel(const GsBounds& bounds);
    int testBoundsPerspective(const GsBounds& bounds);
    void refreshViewingTolerance();
    void enterModel(GsModel* model);
    void useDatabaseOf(const GsModel* model);
    void openCameraDependentRecord(GsDrawable* drawable);

    void selectOnDrawThread(ZxQorSelectionRequest& request, struct GsSelectionRendererData& data);
    void addEntry(ZxGiDrawable* drawable, GsModel& model);
    void removeEntry(uint32_t renderType, size_t index);
    void standAlone();
    void detachModels();
    void waitForJobs();

    GsViewportBlock m_viewport;
    GsViewParameters m_parameters;
    GsViewParameters m_drawnParameters;
    mutable GsViewTransforms m_transforms;
    GsViewInvalidation m_invalidation;
    GsViewWalk m_walk;

    GsDevice* m_device = nullptr;
    GsDrawView* m_drawView = nullptr;
    GsView* m_ownerView = nullptr;
    std::vector<GsView*> m_copies; ///< those that use this view's parts
    std::unique_ptr<GsRenderer> m_renderer;
    std::unique_ptr<GsTraitsStack> m_traits;
    std::unique_ptr<GsViewLighting> m_lighting;
    std::unique_ptr<GsMaterialSet> m_materials;
    std::unique_ptr<GsChangePacketCollector> m_packets;
    std::unique_ptr<GsViewportSnapshot> m_snapshot;
    std::atomic<int32_t> m_jobsInFlight{0};
    /// Regenerations whose results no walk has shown yet.
    struct Regenerated {
        bool any = false;
        bool progress = false;
        std::array<bool, GsViewInvalidation::kRenderTypes> types = {}; ///< those that need the whole walk
    };
    Regenerated m_regenerated;

    // Models.
    std::array<std::vector<std::unique_ptr<GsViewEntry>>, GsViewInvalidation::kRenderTypes> m_entries;
    std::unique_ptr<GsViewModelEntry> m_immediateRoot;
    GsModel* m_mainModel = nullptr;
    std::set<GsModel*> m_spriteModels; ///< whose sub-worlds must be refreshed
    struct Containment {
        const GsModel* model = nullptr;
        const GsNode* node = nullptr;
        bool contained = false;
    };
    std::array<Containment, GsViewInvalidation::kRenderTypes> m_containment;

    // Settings.
    enum class ViewportMode { kNone, kRectangle, kPoints };
    ViewportMode m_viewportMode = ViewportMode::kNone;
    GsVisualStyle m_visualStyle;
    bool m_hasOwnStyle = false;
    std::shared_ptr<const ZxGiVisualStyle> m_hostStyle; ///< as the host has set it
    uint64_t m_visualStyleStamp = 0;
    ZxDbObjectId m_visualStyleId{};
    GsPtr<GsVisualStyleNode> m_visualStyleNode;
    ZxDbObjectId m_backgroundId{};
    GsPtr<GsBackgroundNode> m_backgroundNode;
    std::set<ZxDbObjectId> m_excludedLayers;
    std::map<ZxDbObjectId, uint64_t> m_layerStamps;
    mutable std::pair<ZxDbObjectId, bool> m_lastLayerAsked{};
    std::vector<GsPtr<GsLocaleStrategy>> m_localeStrategies;
    GsPtr<GsLocaleStrategy> m_drawnLocaleStrategy;
    double m_settingFallback = 1000.0;
    double m_viewingTolerance = 0.0;
    uint64_t m_contextValue = 0;
    uint64_t m_interactivityStamp = 0; ///< of the parameters when interactivity began
    bool m_viewportChanged = false;
    bool m_backgroundOff = false;
    bool m_transparent = false;
    bool m_hidden = false;
    bool m_interactive = false;
    bool m_interactiveRender = false;
    bool m_startingInteractiveRender = false;
    bool m_tiledCapture = false;
    bool m_mark = false;
    bool m_hostFlag = false;
    bool m_modelChangeNoted = false;

    // Frame.
    FrameColors m_colors;
    DeviceSettings m_deviceSettings;
    ZxGsDCRect m_updateRect;
    uint64_t m_updateStamp = 0;
    uint64_t m_frameStamp = 0;
    bool m_pendingUpdate = true;
    bool m_updateTwice = false;
    bool m_updateDisabled = false;
    bool m_drawing = false;
    /// The host's code runs in the midst of an update: what it changes shows in the next one.
    bool m_hostMayChange = false;
    bool m_changedMeanwhile = false;
    bool m_viewChanged = false;
    bool m_viewChangePending = false;
    bool m_transientContent = false;
    bool m_extraLockTaken = false;
    ZxDbDocumentAccess* m_documentAccess = nullptr;
    ZxDbDatabase* m_savedDatabase = nullptr;
    ZxDbDatabase* m_frameDatabase = nullptr;
    std::array<StyleIds, GsViewInvalidation::kRenderTypes> m_styleIds;
    std::unique_ptr<GsPlotStyleTable> m_plotStyles;
    bool m_plotStylesDirty = true;

    struct Contrast {
        ZxGsContrastRegionSource* source = nullptr;
        ZxGsDCRect rect;
        std::array<uint8_t, 3> rgb = {};
    };
    Contrast m_contrast;

    // What the draw thread clips at: front and back, as last posted; point and normal each.
    struct ClipPlane {
        ZxGePoint3d point;
        ZxGeVector3d normal;
    };
    std::vector<ClipPlane> m_clipPlanes;

    /// What pushDrawState did, for popDrawState.
    struct DrawState {
        bool rendition = false;
        bool transform = false;
        bool forcedWalk = false;
        bool lighting = false;
        bool style = false;
        GsStamped<GsVisualStyleProps> overrideStyle;
        bool usedOverrideStyle = false;
    };
    std::vector<DrawState> m_drawStates;

    // What only the camera's movement changes.
    std::vector<std::unique_ptr<GsCameraDependentRecord>> m_cameraDependent;
    std::unique_ptr<GsCameraDependentRecord> m_pendingCameraDependent;
    bool m_recordCameraDependent = false;

    mutable std::mutex m_actionsMutex;
    std::deque<std::unique_ptr<GsViewAction>> m_actions;

    bool (*m_cancelCheck)() = nullptr;
};
