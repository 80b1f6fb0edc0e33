#pragma once

#include "capture/jobs/GsCaptureJob.h"
#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "host/ZxDbObjectId.h"

#include <atomic>
#include <cstdint>
#include <vector>

class GsMarkerOverrideStack;
class GsModel;
class GsNode;
class GsViewState;
class ZxDbDatabase;
class ZxGiDrawable;
class ZxGiViewportDraw;
class ZxGiWorldDraw;

/// Leads to a model as long as it lives. Counted on any thread, followed on the main thread.
struct GsModelHandle : GsRefCounted {
    explicit GsModelHandle(GsModel* model) : model(model) {}
    GsModel* model;
};

/// One job: draw one host drawable again for one scene node into one stream. Shared by the node, the requests and the
/// threads by count; the state and option bits are atomic, all else is written before the packet is dispatched. Dropped
/// on another thread, it leaves what it holds to the main thread.
class GsRegenPacket : public GsRefCounted, public GsCaptureJob {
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
    bool storedFlag = false;       // of the model
    GsPtr<GsNode> byBlockLinetype; ///< of the place where the walk met the node; null: continuous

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

// How drawables draw. They come from anywhere: one that throws ends its own drawing and nobody else's. Main thread.

/// Lets a drawable draw itself; true when it needs no viewport draw.
bool callWorldDraw(ZxGiDrawable& drawable, ZxGiWorldDraw& draw);
/// The same for a node that measures what it gets.
bool callWorldDrawUnmeasured(ZxGiDrawable& drawable, ZxGiWorldDraw& draw);
uint32_t callViewportDrawLogicalFlags(ZxGiDrawable& drawable, ZxGiViewportDraw& draw);
void callViewportDraw(ZxGiDrawable& drawable, ZxGiViewportDraw& draw);
