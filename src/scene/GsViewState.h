#pragma once

#include "common/GsPtr.h"
#include "common/GsStamped.h"
#include "host/ZxQorIntView.h"
#include "render/Forward.h"
#include "scene/GsDrawable.h"
#include "scene/GsViewInvalidation.h"
#include "scene/GsViewRectangle.h"
#include "scene/state/GsViewParameters.h"
#include "scene/state/GsViewTransforms.h"
#include "scene/state/GsViewWalk.h"
#include "styles/GsVisualStyle.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>

class GsChangePacketCollector;
class GsDeviceState;
class GsDrawView;
class GsHighlightInstancePools;
class GsMaterialSet;
class GsSceneModel;
class GsTraitsStack;
class GsViewLighting;
class KV_Matrix;
class QorViewportDraw;
class QorWorldDraw;
class ZxGePoint2d;
class ZxGePoint3d;
struct GsGeometryPools;
struct GsViewportSnapshot;
struct GsBounds;
struct GsPlotStyleTable;
struct GsRenderPass;
struct GsTraversalRequest;

/// A view as everything sees it that draws for it: its camera, the state of the running walk, and what else a drawing
/// may depend on. GsView, the host's view, derives from it. Main thread, except what says otherwise.
class GsViewState {
public:
    GsViewState(const GsViewState&) = delete;
    GsViewState& operator=(const GsViewState&) = delete;

    // The parts that others read and write directly.
    GsViewParameters& parameters() noexcept { return m_parameters; }
    const GsViewParameters& parameters() const noexcept { return m_parameters; }
    GsViewTransforms& transforms() noexcept { return m_transforms; }
    GsViewInvalidation& invalidation() noexcept { return m_invalidation; }
    GsViewWalk& walk() noexcept { return m_walk; }
    const GsViewWalk& walk() const noexcept { return m_walk; }
    /// Attribute records and node instances of the walk; its top record is the current attribute state.
    GsTraitsStack& traits() noexcept { return *m_traits; }
    const GsTraitsStack& traits() const noexcept { return *m_traits; }
    GsViewLighting& lightManager() noexcept { return *m_lighting; }
    GsChangePacketCollector& packets() noexcept { return *m_packets; }
    GsGeometryPools& geometryPools() noexcept { return *m_geometryPools; }
    GsHighlightInstancePools& highlightPools() noexcept { return *m_highlightPools; }
    virtual const GsViewRectangle& viewport() const = 0;
    /// What regeneration jobs may know of the view.
    virtual GsViewportSnapshot& snapshot() noexcept = 0;

    /// For all that the host's own interface answers.
    virtual ZxQorIntView& host() = 0;
    virtual const ZxQorIntView& host() const = 0;

    /// Null while the view isn't attached to a device.
    GsDeviceState* deviceState() const noexcept { return m_deviceState; }
    const GsRenderPass& renderPass() const noexcept { return *m_renderPass; }
    GsDrawView* drawView() const noexcept { return m_drawView; }
    /// The first model of render type 0 that has a database.
    GsSceneModel* mainModel() const noexcept { return m_mainModel; }
    /// The view whose caches, window and draw view this copy uses; null unless the view was cloned.
    GsViewState* ownerView() const noexcept { return m_ownerView; }

    // What a drawing may depend on.
    struct FrameColors {
        GsViewRectangle::Color background{0xFA, 0x7D, 0xFA, 0xFF};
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
        double silhouetteScale = 0;        ///< that silhouettes and halo gaps were drawn in; 0 while there are none
        GsStamped<double> sheetScale{1.0}; ///< of what dashes are drawn on; they look the same at every scale
    };
    DeviceSettings& deviceSettings() noexcept { return m_deviceSettings; }
    /// Null while the view has none.
    virtual GsPlotStyleTable* plotStyles() const = 0;
    /// Textures that the host makes for single objects.
    virtual GsMaterialSet& materialSet() const = 0;
    /// The visual style in force at this point of the walk.
    virtual const GsVisualStyleProps& currentStyleRecord() const = 0;
    virtual bool isLayerExcluded(ZxDbObjectId layer) const = 0;
    /// When the layer's exclusion last changed; 0 for never.
    virtual uint64_t layerExclusionStamp(ZxDbObjectId layer) const = 0;
    /// The strategy for everything that the view draws; the view keeps it alive.
    virtual VYR::Objects::GridLocaleStrategy* gridLocaleStrategy() const = 0;
    /// Of the shown viewport.
    ZxDbObjectId viewportObjectId() const;
    /// Global change counter at the last update: nodes without a newer stamp may be skipped.
    uint64_t updateStamp() const noexcept { return m_updateStamp; }
    uint64_t visualStyleStamp() const noexcept { return m_visualStyleStamp; }
    virtual bool isDrawable() const = 0;
    /// Whether the node is among the drawables that the view shows on their own.
    virtual bool showsOnItsOwn(const GsNode& node) const = 0;
    /// The draw adapters of the model that is being walked; may be null. The model room has their bodies.
    QorWorldDraw* worldDraw() const noexcept;
    QorViewportDraw* viewportDraw() const noexcept;

    /// Regeneration jobs under way; raised and lowered from any thread.
    std::atomic<int32_t>& jobsInFlight() noexcept { return m_jobsInFlight; }
    /// A job for the view has ended; when it asks for that, the window is repainted at once.
    virtual void jobFinished(bool repaint) = 0;
    virtual void invalidateAll() = 0;
    bool isDrawing() const noexcept { return m_stage != kIdle; }
    /// Whether the camera has changed since the last frame.
    bool isCameraChanged() const noexcept { return m_viewChanged; }
    /// What the host doesn't exclude is drawn in the dimming material.
    bool isDimming() const noexcept { return m_dimming; }

    // Scene walk.
    /// Whether the running walk must stop here.
    virtual bool shouldStopDrawing() = 0;
    /// Pushes a model transform. A drawable whose transform depends on the camera is remembered with it, to be drawn
    /// again when only the camera moves.
    virtual void pushTransform(const KV_Matrix& matrix, GsDrawable* cameraDependent = nullptr) = 0;
    virtual void pushCameraDependentTransform(GsDrawable* drawable) = 0;
    virtual void popTransform() = 0;
    virtual void setCurrentDrawable(GsDrawable* drawable) = 0;
    virtual bool isInSpecialOrdering() const = 0;
    virtual double pixelSizeAt(const ZxGePoint3d& point) = 0;
    virtual void computeViewDependentTransform(const ZxGePoint3d& point, ZxGePoint2d& scale) = 0;
    /// 0: the box is inside the view volume, 1: outside, 2: crosses it or unknown.
    virtual int testBounds(const GsBounds& bounds) = 0;
    /// Leads the request through a model that the view shows; what isn't drawn yet is left out.
    virtual void traverseForHost(GsTraversalRequest& request, GsSceneModel& model) = 0;
    virtual void removeCameraDependentRecord(const GsNodeInstance* instance) = 0;

protected:
    GsViewState();
    ~GsViewState();

    GsViewParameters m_parameters;
    mutable GsViewTransforms m_transforms;
    GsViewInvalidation m_invalidation;
    GsViewWalk m_walk;
    std::unique_ptr<GsTraitsStack> m_traits;
    std::unique_ptr<GsViewLighting> m_lighting;
    std::unique_ptr<GsChangePacketCollector> m_packets;
    std::unique_ptr<GsGeometryPools> m_geometryPools;
    std::unique_ptr<GsHighlightInstancePools> m_highlightPools;
    GsDeviceState* m_deviceState = nullptr;
    const GsRenderPass* m_renderPass; ///< never null
    GsDrawView* m_drawView = nullptr;
    GsSceneModel* m_mainModel = nullptr;
    GsViewState* m_ownerView = nullptr;
    std::atomic<int32_t> m_jobsInFlight{0};

    FrameColors m_colors;
    DeviceSettings m_deviceSettings;
    std::array<StyleIds, GsViewInvalidation::kRenderTypes> m_styleIds;
    uint64_t m_contextValue = 0;
    uint64_t m_updateStamp = 0;
    uint64_t m_interactivityStamp = 0;
    uint64_t m_visualStyleStamp = 0;
    /// How far the running frame is.
    enum Stage : uint8_t {
        kIdle,
        kPreparing,
        kTelling, ///< the host's code runs: what it changes shows in the next frame
        kWalking  ///< a walk stands on the camera, the place and the look
    };
    Stage m_stage = kIdle;
    bool m_viewChanged = false;
    bool m_dimming = false;
};
