#pragma once

#include "common/GsPtr.h"
#include "scene/GsViewInvalidation.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <vector>

struct GsClipSet;
class GsMaterial;
class GsSceneModel;
class GsNode;
class GsNodeConsolidation;
class GsNodeInstance;
class GsRegenPacket;
class GsRendition;
struct GsBounds;
struct GsViewEntry;
struct ViewWorldDrawPair;

/// The state of a view's running scene walk: what is being walked and how, and what the drawables on the way report.
/// Nodes, drawables and node builders read and write it while they draw. Member of GsViewState, main thread.
struct GsViewWalk {
    // Bodies: model/regeneration/GsRegenPacket.cpp
    GsViewWalk();
    ~GsViewWalk();
    GsViewWalk(const GsViewWalk&) = delete;
    GsViewWalk& operator=(const GsViewWalk&) = delete;

    // Where the walk is.
    GsSceneModel* model = nullptr;
    GsViewEntry* entry = nullptr;
    const ViewWorldDrawPair* adapters = nullptr; ///< the view's draw adapters in the model; may be null
    uint32_t renderType = 0;                     ///< of the running pass

    enum Mode : uint32_t {
        kGeometry = 0x8, ///< a geometry drawable draws
        kMainRoot = 0x20,
        kUpdateInPlace = 0x40,
        kPooled = 0x80
    };
    uint32_t mode = 0;
    enum DrawFlags : uint32_t { kLayerExcluded = 0x2 };
    uint32_t drawFlags = 0;

    /// Gathers small entities among the children of the node that draws, and among its siblings; null for none.
    GsNodeConsolidation* children = nullptr;
    GsNodeConsolidation* siblings = nullptr;

    bool walkingMainRoot = false; ///< on the main model's persistent root, in either walk
    bool mainWalkRunning = false; ///< while the root's own draw runs
    bool forcedWalk = false;      ///< the model asks for a full walk: depth clipping is ignored

    // Why the walk stops. 0 and 4 go on, 5 stops only where the walk still holds the resume point.
    int32_t abortReason = 0;
    size_t resumeDepth = 0;
    const void* resumeKey = nullptr;

    // Nesting of draws.
    uint32_t nestedDraws = 0;
    int32_t rolloverOff = 0;
    bool rolloverPass = false;
    /// What is drawn now takes no part in rollover highlighting.
    bool isRolloverOff() const noexcept { return rolloverPass && rolloverOff > 0; }
    int32_t highlightStyle = 0;
    bool deviceHighlight = false; ///< highlights look as the device's settings say
    std::vector<uint32_t> transformKinds;
    std::vector<bool> forcedWalks;

    /// Shading states of the older library; the last one is in force.
    std::vector<GsRendition> renditions;
    uint32_t renditionDepth = 0;
    /// Clip sets in force, innermost last.
    std::vector<GsClipSet> clipSets;
    /// Says when content has to be cut anew; 0 while nothing is cut. Body: GsViewState.cpp.
    uint64_t clipSignature() const;

    /// What regenerations report to the walk that waits for them; guarded by the mutex, beside
    /// the number, which changes with every entity.
    struct Regeneration {
        std::mutex mutex;
        bool worldPass = false;
        bool viewportPass = false;
        std::atomic<int32_t> nested{0};
    };
    Regeneration regeneration;
    /// Queued last in this draw.
    GsPtr<GsRegenPacket> lastPacket;
    /// Queued by other views: this one waits for them, too.
    std::vector<GsPtr<GsRegenPacket>> packetsOfOthers;
    uint64_t frameStamp = 0; ///< younger nodes have drawn themselves for this frame
    /// Later walk of one update: what is drawn anew with each update has had its turn.
    bool collecting = false;
    /// Entities draw when they are met, also with threads: the caller waits for the whole picture, and none of them has
    /// had large faces yet, which all cores work out together when entities draw later.
    bool drawsAtOnce = false;
    /// Where instances have lately entered the order of the scene, and what follows there: latest first. Several, as
    /// one entity's instances don't enter in their order, and what follows may lie far behind entities not drawn yet.
    struct SceneGap {
        double order = 0;
        double next = 0;
    };
    std::array<SceneGap, 4> sceneGaps;
    /// The latest instance directly below the main model's root.
    GsNodeInstance* lastTopInstance = nullptr;

    uint64_t texturesStamp = 0; ///< when the host last made textures for materials
    bool tooManyStyles = false;
    bool metElaborateLinetype = false; ///< lines were left out that the node being drawn must have cut
    bool mustRepeat = false;           ///< what was drawn earlier has been made anew meanwhile
};
