#pragma once

#include "common/GsLastingStack.h"
#include "common/GsPtr.h"
#include "host/ZxDbObjectId.h"
#include "scene/state/GsAttributeBundle.h"
#include "scene/state/GsRendition.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <vector>

class GsFillEdgeLoops;
class GsInstance;
class GsInstanceProducer;
class GsMarkerOverrideStack;
class GsNodeInstance;
class GsViewState;
class ZxGiFill;
struct ZxGsDrawableLink;
template <typename T>
class ZxArray;

/// A place on the walk's way through the scene: an instance and how far its children have been visited.
struct GsInstanceStackEntry {
    GsNodeInstance* instance = nullptr;
    GsDrawable* key = nullptr;
    size_t visited = 0;
    size_t lastIndex = size_t(-1);
    GsNodeInstance* lastChild = nullptr; ///< shortens the search for the next one
    bool hasNewLeaf = false;             ///< all later ones belong behind it

    void checkHint() noexcept {
        if (visited != lastIndex + 1)
            lastChild = nullptr;
    }
};

/// What a record remembers of the things drawn under it when they are drawn more than once in a pass.
struct GsInstanceMap {
    std::map<const GsDrawable*, GsInstanceStackEntry> entries;
    std::map<const GsInstanceProducer*, GsInstance*> producers; ///< null: nothing to be drawn in this pass
};

/// The attributes in force.
struct GsAttributeState {
    GsAttributeBundle bundle;
    GsStamped<GsNode*> linetypeNode;
    GsStamped<GsNode*> byBlockLinetypeNode;
    GsStamped<GsNode*> byLayerLinetypeNode;
    GsDrawable* entityMaterial = nullptr;
    /// What a material of the host stands in for while some content is drawn.
    struct Covered {
        GsStamped<GsDrawable*> material;
        GsDrawable* mapper = nullptr;
    };
    std::optional<Covered> covered;
    ZxDbObjectId objectId{};
    GsStamped<bool> linetypeGeneration;
    GsStamped<bool> closedLoop;
    GsNode* byBlockNodeSource = nullptr;
    GsNode* layerAround = nullptr; ///< on which the node being drawn stands: what it puts on layer 0 lies there

    /// Whether nothing was written in one of them since the other was copied from it, or both from a third.
    bool isUnchangedFrom(const GsAttributeState& other) const;
};

/// The state of one nesting level of a view's drawing.
struct TraitsStateRecord : GsAttributeState {
    /// The rendition at the push, for the pop to bring back.
    struct Saved {
        GsRendition::ValuePair pairA = {};
        GsRendition::ValuePair pairB = {};
        KV_Shader shader;
        uint32_t version = 0;
        bool ownsRendition = false; ///< the pop takes the view's rendition off as well
    };

    GsDrawable* currentDrawable = nullptr;
    uint32_t currentDrawableMode = 2;
    bool attachAtOnce = true; ///< off while the parts of a drawable are gathered in its own group
    GsInstanceMap* instanceMap = nullptr;
    Saved rendition;
};

/// The open fill of a walk: boundaries are collected until it is closed.
struct GsOpenFill {
    GsOpenFill();
    ~GsOpenFill();

    std::unique_ptr<ZxGiFill> fill;
    GsPtr<GsFillEdgeLoops> loops;
};

/// The attribute state of a view's scene walk, one record a nesting level; attribute drawables write the top one and
/// node builders read it. Beside it the stack follows the walk through the view's node instances. Member of
/// GsViewState, main thread.
class GsTraitsStack {
public:
    explicit GsTraitsStack(GsViewState& view);
    ~GsTraitsStack();
    GsTraitsStack(const GsTraitsStack&) = delete;

    // Records
    TraitsStateRecord& top() noexcept { return m_records.top(); }
    const TraitsStateRecord& top() const noexcept { return m_records.top(); }
    GsAttributeBundle& bundle() noexcept { return top().bundle; }
    const GsAttributeBundle& bundle() const noexcept { return top().bundle; }
    const GsLastingStack<TraitsStateRecord>& records() const noexcept { return m_records; }
    /// Pushes a copy of the top record, which shares all its attributes. Others can be given instead.
    void push(const GsRendition& rendition, const GsAttributeState* attributes = nullptr);
    /// Takes the top record off and brings the rendition back to what it was at the push. Answers whether the record
    /// owned the rendition; false also for the bottom record, which stays.
    bool pop(GsRendition& rendition);
    /// Brings the rendition back without taking the record off.
    static void flush(const TraitsStateRecord& record, GsRendition& rendition);
    /// Content that is drawn by block from here on takes what is set now.
    void applyTraitsState();

    /// When the node being drawn last changed its attributes; 0 when no node is being drawn.
    uint64_t nodeStamp() const;

    // Instances
    /// The walk begins below the root, behind one of its children (null: at the first).
    void beginInstanceStack(GsNodeInstance* root, GsDrawable* key, GsNodeInstance* after = nullptr);
    /// Steps down to the instance of a child that is about to be drawn. Null when the walk has no instances.
    GsNodeInstance* pushChildInstance(GsDrawable* key);
    /// The same for a node that is about to be drawn. When it has no instance yet, it gets one as soon as somebody asks
    /// for it, at the latest when the walk steps up: most entities deep in a drawing are drawn by others and need none.
    void pushNode(GsNode& node);
    /// The instance above, as long as the child that was stepped down to has none. Null otherwise.
    GsNodeInstance* instanceAboveNew(const GsNode& node) const noexcept {
        return m_newChild == &node ? m_instances.back().instance : nullptr;
    }
    /// The new child is drawn by another one.
    void leaveNewChildOut() { m_isNewChildLeftOut = true; }
    /// Steps up again; instances of children that weren't visited go.
    void popChildInstance();
    /// Passes a child that can't be drawn yet: what it showed so far stays, in its place.
    void keepChildInstance(GsDrawable* key);
    GsNodeInstance* currentInstance() { return instances().empty() ? nullptr : m_instances.back().instance; }
    std::vector<GsInstanceStackEntry>& instances() {
        if (m_newChild)
            placeNewChild();
        return m_instances;
    }

    // Transforms
    /// The view's current model transform becomes the attribute state's; what was there is kept for restoreTransform.
    void saveTransform();
    void restoreTransform();

    // Fill and markers
    /// Closes the fill that is open and opens a copy of the given one.
    void setOpenFill(const ZxGiFill* fill);
    GsOpenFill* openFill() noexcept { return m_fill.get(); }
    std::unique_ptr<GsOpenFill> exchangeOpenFill(std::unique_ptr<GsOpenFill> fill) {
        return std::exchange(m_fill, std::move(fill));
    }
    /// Null: none.
    GsMarkerOverrideStack* markerOverrides() const noexcept { return m_markers.get(); }
    GsMarkerOverrideStack& ensureMarkerOverrides();
    /// What a drawable overrides ends with it: takes the overrides in force (null: none) and brings them back.
    GsPtr<GsMarkerOverrideStack> saveMarkerOverrides() const;
    void restoreMarkerOverrides(GsPtr<GsMarkerOverrideStack> saved);

    // Attributes
    void copyVisualStyleToByBlock();
    /// An entity begins. What it records serves wherever it is drawn: it must not depend on the one around it.
    void startEntity(uint64_t stamp);
    /// An entity begins. When nothing shows where it stands, none of its parts does.
    void lockEntity() {
        top().layerAround = bundle().common().layer.value;
        bundle().setCommon(&GsAttributeBundle::CommonAttributes::entityLocked, bundle().common().layerLocked);
    }
    /// An entity isn't like the one whose attributes were given to it: it begins with those around it after all.
    void beginUnlikeOthers() {
        static_cast<GsAttributeState&>(top()) = m_records.belowTop();
        lockEntity();
    }
    /// The entity has said what it is: its material is the one that single parts of it can fall back to.
    void keepEntityMaterial() { top().entityMaterial = bundle().common().material.value; }
    /// Sets the style unless the present one is locked.
    void applyVisualStyle(const GsVisualStyleProps& style, uint64_t stamp);
    void setCurrentLayer(ZxDbObjectId layer);

    /// What render nodes are made from, in groups that are told apart when something changes. Whoever builds a node
    /// notes the groups that it reads (GsAttributeContext).
    enum AttributeGroup : uint32_t {
        kColor = 0x1, ///< the colour and transparency given; a colour by layer is the same whatever the layer's is
        kLayerState = 0x2,
        kVisualStyle = 0x4,
        kView = 0x8,
        kMaterial = 0x10,
        kLights = 0x20,
        kLineWeight = 0x40,
        kLinetype = 0x80,
        kSurface = 0x100, ///< shadows, and which sides of faces show
        kTransform = 0x200,
        kLinetypeScale = 0x400,
        kFading = 0x800, ///< of layers and external references
        kModel = 0x1000,
        kDeviceSettings = 0x2000,
        kResolvedColor = 0x4000, ///< what colours by layer and by block come to
        kBrightness = 0x8000,    ///< what the view does to the colours of lights
        kViewColors = 0x10000,   ///< the background and what stands out against it
    };
    /// Those groups of the mask that have changed since the stamp.
    uint32_t changedAttributeGroups(uint32_t mask, uint64_t stamp) const;

    /// The way through the scene as the host knows it.
    void collectDrawablePath(ZxArray<ZxGsDrawableLink>& path) const;

private:
    void placeNewChild();

    struct SavedTransform {
        KV_Matrix matrix;
        uint64_t stamp;
        uint32_t mode;
    };

    GsViewState& m_view;
    GsLastingStack<TraitsStateRecord> m_records;
    std::vector<GsInstanceStackEntry> m_instances;
    GsNode* m_newChild = nullptr; ///< will stand on top of the instances
    bool m_isNewChildLeftOut = false;
    std::vector<SavedTransform> m_savedTransforms;
    std::unique_ptr<GsOpenFill> m_fill;
    GsPtr<GsMarkerOverrideStack> m_markers;
};

/// The same for a view: the record on top of its stack and the rendition in force.
void pushTraitsState(GsViewState& view, const GsAttributeState* attributes = nullptr);
void popTraitsState(GsViewState& view);
void applyTraitsState(GsViewState& view);

/// What is drawn within the scope changes nothing for what follows: an entity's parts for the world and those for the
/// view both begin with what the entity says about itself, also when only one of them is drawn anew.
class TraitsRecordScope {
public:
    explicit TraitsRecordScope(GsTraitsStack& stack, bool isNeeded = true) : m_stack(stack) {
        if (isNeeded)
            m_former.emplace(stack.top());
    }
    /// The attributes in force are known, and known for as long as the scope lasts.
    TraitsRecordScope(GsTraitsStack& stack, const GsAttributeState& known) : m_stack(stack), m_known(&known) {}
    ~TraitsRecordScope() {
        if (!m_known || !m_stack.top().isUnchangedFrom(*m_known))
            restore();
    }
    TraitsRecordScope(const TraitsRecordScope&) = delete;

private:
    void restore();

    GsTraitsStack& m_stack;
    std::optional<TraitsStateRecord> m_former;
    const GsAttributeState* m_known = nullptr;
};

/// Steps up from a child instance at the end of a scope.
class InstanceStackGuard {
public:
    explicit InstanceStackGuard(GsTraitsStack& stack, bool skip = false) : m_stack(stack), m_skip(skip) {}
    ~InstanceStackGuard() {
        if (!m_skip)
            m_stack.popChildInstance();
    }
    InstanceStackGuard(const InstanceStackGuard&) = delete;

private:
    GsTraitsStack& m_stack;
    bool m_skip;
};

/// The material that a drawable stands for: a material, or a material node's one. Null for others.
GsDrawable* materialOf(GsDrawable* drawable);
