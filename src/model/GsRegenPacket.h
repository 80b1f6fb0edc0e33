#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "drawables/GsBounds.h"
#include "drawables/GsDrawable.h"
#include "host/ZxDbObjectId.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

class GsMarkerOverrideStack;
class GsModel;
class GsNode;
class GsView;
class ZxDbDatabase;
class ZxGiDrawable;

/// What one regeneration job recorded. Filled on the main thread; the regen thread replaces the proxies in it; the node
/// takes the lists over. One thread at a time.
class GsRegenStream : public GsRefCounted {
public:
    enum List { kAttributes, kWorld, kViewport, kPrimary, kSecondary, kListCount };
    struct Drawables {
        std::vector<GsPtr<GsDrawable>> items;
        bool hasProxies = false;
    };

    std::array<Drawables, kListCount> lists;
    uint64_t changeStamp = 0;
    uint32_t attributeFlags = 0; // what the entity's setAttributes answered
    bool isBlockDefinition = false;
    bool boundsValid = false;
    GsBounds bounds;
    std::vector<ZxDbObjectId> lightIds;
    uint32_t selectionFlags = 0;

    void reset();
};

/// One job: draw one host drawable again for one scene node into one stream. Shared by the node, the requests and the
/// threads by count; the state and option bits are atomic, all else is written before the packet is dispatched.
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
        kKindAttributes = 0x1,
        kKindWorldGeometry = 0x2,
        kKindSecondAttributes = 0x4,
        kKindViewport = 0x40,
        kKindRegenTypes = 0x80,
        kKindFull = 0x1000,
    };

    GsRegenPacket(ZxDbDatabase* database, ZxDbObjectId id, ZxGiDrawable* drawable, GsNode& node);
    ~GsRegenPacket() override;

    State state() const noexcept { return State(m_word.load() & 3); }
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
    GsNode* node() const noexcept { return m_node.get(); }
    GsRegenStream& stream() const noexcept { return *m_stream; }
    /// The view whose draw walk asked; it waits for its packets before it goes.
    GsView* view() const noexcept { return m_view; }
    GsModel* model() const noexcept { return m_model.get(); }

    /// Binds the packet to the walk that asks for it and counts it there; a former walk is uncounted.
    void setContext(GsView* view, GsModel* model);
    /// Ready for another stage of the same entity: state, options, requests and results are as new.
    void reuse();

    uint32_t kind = 0;
    uint32_t regenType = 2;
    uint32_t requests = 0; // Request bits
    bool storedFlag = false;
    uint32_t drawFlags = 0;    // the walk's draw flags when the packet was made
    bool countsEntity = false; // the walk's entity counters are up for it
    GsPtr<GsMarkerOverrideStack> markerOverrides;

private:
    std::atomic<uint32_t> m_word;
    ZxDbDatabase* m_database;
    ZxDbObjectId m_id;
    ZxGiDrawable* m_drawable;
    GsPtr<GsNode> m_node;
    GsPtr<GsRegenStream> m_stream;
    GsView* m_view = nullptr;
    GsPtr<GsModel> m_model;
};

/// A packet for the node and the view's current model, made new or out of one that has done its work. Main thread.
GsPtr<GsRegenPacket> makeRegenPacket(GsNode& node, GsView& view, GsRegenPacket* reused);
/// Hands the packet to the regen thread, or straight to the main thread. Main thread.
void dispatchRegenPacket(GsRegenPacket& packet);
