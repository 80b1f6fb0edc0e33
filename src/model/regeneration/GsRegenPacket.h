#pragma once

#include "common/GsBounds.h"
#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix3d.h"
#include "model/GsEntityClass.h"
#include "scene/GsDrawable.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

class GsMarkerOverrideStack;
class GsModel;
class GsNode;
class GsViewState;
class QorViewportDraw;
class QorWorldDraw;
class ZxDbDatabase;
class ZxGiDrawable;
class ZxGiDrawableTraits;

/// Leads to a model as long as it lives. Counted on any thread, followed on the main thread.
struct GsModelHandle : GsRefCounted {
    explicit GsModelHandle(GsModel* model) : model(model) {}
    GsModel* model;
};

/// What one regeneration job recorded. Filled on the main thread; the regen thread replaces the proxies in it; the node
/// takes the lists over. One thread at a time.
class GsRegenStream : public GsRefCounted {
public:
    enum List { kAttributes, kWorld, kViewport, kPrimary, kSecondary, kListCount };
    struct Drawables {
        GsDrawableList items;
        bool hasProxies = false;
    };

    std::array<Drawables, kListCount> lists;
    uint64_t changeStamp = 0;
    uint64_t viewStamp = 0;      // of the view's parameters when the viewport draw ran
    uint32_t attributeFlags = 0; // what the entity's setAttributes answered
    GsEntityClass entityClass;
    bool drawsInPlace =
        false; // the entity has several looks, which only a walk can ask for; what was recorded is dropped
    bool boundsValid = false;
    bool hasViewportDraw = false; // the entity draws for each viewport, perhaps nothing for this one
    GsBounds bounds;
    std::vector<ZxDbObjectId> lightIds;
    uint32_t selectionFlags = 0;
    int64_t selectionMarker = 0; // as the entity's setAttributes has left it, like the next
    bool selectionGeom = false;
};

/// One job: draw one host drawable again for one scene node into one stream. Shared by the node, the requests and the
/// threads by count; the state and option bits are atomic, all else is written before the packet is dispatched. Dropped
/// on another thread, it leaves what it holds to the main thread.
class GsRegenPacket : public GsRefCounted {
public:
    enum State : uint32_t { kNew = 0, kRunning = 1, kAbandoned = 2, kFinished = 3 };
    enum Option : uint32_t {
        kSynchronous = 0x1000, // requests about it are sent and waited for, and the window isn't repainted
        kCaptureWantsPostProcess = 0x2000,
        kHasProxies = 0x4000,
        kById = 0x10000,
        kWorldPass = 0x20000,
        kViewportPass = 0x40000,
        kNested = 0x80000,
        kViewportNested = 0x100000,
        kPostProcess = 0x800000,
        kRepaint = 0x1000000,
        kAppend = 0x2000000, // the results are added to the node's present children
        kSkipMaterialAttributes = 0x4000000,
    };
    /// Which steps the capture runs.
    enum Request : uint32_t {
        kBounds = 0x1,
        kSetAttributes = 0x2,
        kWorldDraw = 0x4,
        kViewportDraw = 0x8,
        kLinetype = 0x10,
        kMaterial = 0x20,
        kLight = 0x40,
        kBackground = 0x80,
        kPrimaryDraw = 0x100,
        kSecondaryDraw = 0x200,
        kVisualStyle = 0x400,
        kSun = 0x800,
        kViewport = 0x1000,
    };
    /// What the node does with the result.
    enum Kind : uint32_t {
        kViewportResults = 0x40, // those of the view's viewport only
        kAllResults = 0x1000,
    };

    GsRegenPacket(ZxDbDatabase* database, ZxDbObjectId id, ZxGiDrawable* drawable, GsNode& node);
    ~GsRegenPacket() override;

    State state() const noexcept { return State(m_word.load() & 3); }
    /// With the job's end the view no longer waits for it.
    void setState(State state) noexcept;
    /// Priority and order key of every thread request about the packet.
    uint32_t priority() const noexcept { return m_word.load() >> 2 & 3; }
    void setPriority(uint32_t priority) noexcept;
    uint8_t orderKey() const noexcept { return uint8_t(m_word.load() >> 4); }
    bool hasOption(uint32_t option) const noexcept { return (m_word.load() & option) != 0; }
    void setOption(uint32_t option, bool on = true) noexcept;
    bool isSynchronous() const noexcept { return hasOption(kSynchronous); }

    ZxDbDatabase* database() const noexcept { return m_database; }
    /// The entity: an id, or the drawable itself.
    ZxDbObjectId entityId() const noexcept { return m_id; }
    ZxGiDrawable* drawable() const noexcept { return m_drawable; }
    /// Null once the node has lost interest: then the entity needn't be drawn.
    GsNode* node() const noexcept { return m_node.get(); }
    GsRegenStream& stream() const noexcept { return *m_stream; }
    /// The view whose draw walk asked. Good until the job has ended and its window is repainted.
    GsViewState* view() const noexcept { return m_view; }
    /// Null once the model is gone.
    GsModel* model() const noexcept { return m_model ? m_model->model : nullptr; }

    /// Binds the packet to the walk that asks for it, as a new job.
    void start(GsViewState& view, GsModel& model);
    /// Nobody waits for the result any more. Main thread.
    void cancel();

    uint32_t kind = kAllResults;
    uint32_t regenType = 2;
    uint32_t requests = 0;   // Request bits
    bool storedFlag = false; // of the model
    uint32_t drawFlags = 0;  // the walk's draw flags when the packet was made
    GsPtr<GsMarkerOverrideStack> markerOverrides;
    GsPtr<GsNode> byBlockLinetype; ///< of the place where the walk met the node; null: continuous
    ZxGeMatrix3d modelToWorld;     // where the walk met the node

private:
    std::atomic<uint32_t> m_word;
    ZxDbDatabase* m_database;
    ZxDbObjectId m_id;
    ZxGiDrawable* m_drawable;
    GsPtr<GsNode> m_node;
    GsPtr<GsRegenStream> m_stream;
    GsViewState* m_view = nullptr;
    GsPtr<GsModelHandle> m_model;
    std::atomic<bool> m_awaited{false}; // the view counts it among its jobs
};

/// A packet for the node and the view's current model. Null when there is nothing to draw. Main thread.
GsPtr<GsRegenPacket> makeRegenPacket(GsNode& node, GsViewState& view);
/// Hands the packet to the regen thread, or straight to the main thread. Main thread.
void dispatchRegenPacket(GsRegenPacket& packet);

// What a drawable is asked. Drawables come from anywhere: one that throws ends its own drawing and nobody else's. Main
// thread.

/// The drawable's flags; none when it throws.
uint32_t callSetAttributes(ZxGiDrawable& drawable, ZxGiDrawableTraits& traits);
/// Lets a drawable draw itself; true when it needs no viewport draw.
bool callWorldDraw(ZxGiDrawable& drawable, QorWorldDraw& draw);
uint32_t callViewportDrawLogicalFlags(ZxGiDrawable& drawable, QorViewportDraw& draw);
void callViewportDraw(ZxGiDrawable& drawable, QorViewportDraw& draw);
