#pragma once

#include "common/GsPtr.h"
#include "common/GsSmallMemory.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsDrawable.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

class GsDrawableRenderNode;
class GsInstance;
class GsInstanceFollower;
class GsSceneModel;
class GsNode;
class GsViewState;
class GsViewModelEntry;
struct ZxGsDrawableLink;
template <typename T>
class ZxArray;

/// A scene node in one place of one view. It has the group render node for that place, and as children either the
/// instances of its drawables or further node instances; where both are wanted, the drawables' instances sit in group
/// items between the children, so that the order of the walk is kept. Owned by its parent, the root by its
/// GsViewModelEntry. Main thread.
class GsNodeInstance : public GsSmallObject {
public:
    enum Flag : uint32_t {
        kHighlight = 0x10, ///< holds leaves without producers, which draw what others show a second time
        kGrouped = 0x40,
        kGroupItem = 0x80,
        kHasLeaves = 0x100,
        kHasChildren = 0x200,
        kDetached = 0x400,
        kRenderNodeDue = 0x20,
        kInViewList = 0x800, ///< a camera-dependent record of the view names the instance
    };

    /// The root of an entry.
    explicit GsNodeInstance(GsViewModelEntry& entry);
    GsNodeInstance(GsNode* node, GsNodeInstance* parent, uint32_t flags);
    ~GsNodeInstance();
    GsNodeInstance(const GsNodeInstance&) = delete;

    GsNode* node() const noexcept { return m_node; }
    GsNodeInstance* parent() const noexcept { return m_parent; }
    /// How many are above it.
    uint32_t depth() const noexcept { return m_flags >> kDepthShift; }
    GsViewModelEntry& entry() const noexcept { return m_entry; }
    GsViewState* view() const noexcept;
    GsSceneModel* model() const noexcept;
    /// Made when somebody asks for it.
    GsDrawableRenderNode* renderNode();
    /// Tells those who follow this instance or one above it that they have to look again.
    void tellFollowers() const;
    bool has(uint32_t flag) const noexcept { return (m_flags & flag) != 0; }
    void set(uint32_t flag, bool on = true) noexcept { m_flags = on ? m_flags | flag : m_flags & ~flag; }

    // Children
    /// The child for the index-th child node of a walk: the present one when it still fits, else a new one. The child
    /// found last makes the search short.
    GsNodeInstance* childAt(GsNode* node, size_t index, GsNodeInstance* after);
    /// Drops the children that the walk didn't come to.
    void truncateChildren(size_t count, GsNodeInstance* after);
    /// Drops leaves and children.
    void removeChildren();
    GsNodeInstance& appendChild(std::unique_ptr<GsNodeInstance> child);
    GsNodeInstance& insertChildAfter(GsNodeInstance* after, std::unique_ptr<GsNodeInstance> child);
    /// The child behind which that of the given node stands, in the order of the scene node's own children; null when
    /// it comes first. There it also makes the instance when it has to.
    GsNodeInstance* childBefore(GsNode& node);
    GsNodeInstance* lastChildItem() const;
    /// Takes the child out of the list and hands it over.
    std::unique_ptr<GsNodeInstance> unlinkChild(GsNodeInstance& child);
    size_t childCount() const;
    GsNodeInstance* firstChildItem() const;
    /// The next and the previous sibling that stands for a scene node.
    GsNodeInstance* nextChildItem() const;
    GsNodeInstance* prevChildItem() const;

    // Leaves
    /// Takes the leaf over.
    void appendLeaf(GsInstance* leaf) { insertLeaf(leaf, m_lastChild); }
    /// The same, where a walk has come to: behind that many children, the last of which it may know.
    void insertLeafBehind(GsInstance* leaf, size_t visited, GsNodeInstance* lastVisited);
    void unlinkLeaf(GsInstance* leaf);
    /// Releases the own leaves or those of the whole subtree.
    void removeLeaves();
    void removeLeavesOfSubtree();
    /// The view forgets what it would draw again for the instance after a move of the camera.
    void leaveViewList();
    GsInstance* firstLeaf() const;
    /// The leaf drawn before or after all of this subtree, also in the neighbouring trees of the view.
    GsInstance* leafBefore() const { return adjacentLeaf(true); }
    GsInstance* leafAfter() const { return adjacentLeaf(false); }
    /// Calls the function for every own leaf, through the group items; the function may unlink the leaf.
    template <typename Function>
    void forEachLeaf(Function function) const {
        if (has(kGrouped)) {
            for (GsNodeInstance* item = m_firstChild; item;) {
                GsNodeInstance* next = item->m_nextSibling;
                if (item->has(kGroupItem))
                    item->forEachLeaf(function);
                item = next;
            }
            return;
        }
        for (GsInstance* leaf = m_firstLeaf; leaf;) {
            GsInstance* next = nextLeafOf(leaf);
            function(leaf);
            leaf = next;
        }
    }

    /// Enters the leaves that waited for the end of the node's walk. A collector gets their nodes and keeps them out of
    /// the worlds.
    void attachDeferredLeaves(VYR::Graphics::ARenderList* collector);
    /// Puts the nodes that were hidden during interactivity back, over the whole subtree.
    void readdInteractionHidden();
    void markLeavesStale();

    /// Calls the function for every leaf of the whole subtree, in the order of the walk.
    template <typename Function>
    void forEachLeafOfSubtree(const Function& function) const {
        for (GsInstance* leaf = m_firstLeaf; leaf; leaf = nextLeafOf(leaf))
            function(leaf);
        for (const GsNodeInstance* item = m_firstChild; item; item = item->m_nextSibling)
            item->forEachLeafOfSubtree(function);
    }

    /// Cuts the instance loose from everything before it is destroyed.
    void detach();

private:
    friend class GsInstanceFollower;

    static constexpr uint32_t kDepthShift = 16; ///< in the flags

    void makeRenderNode();
    void ensureChildList();
    void link(GsNodeInstance* after, GsNodeInstance* child);
    void insertLeaf(GsInstance* leaf, GsNodeInstance* after);
    void dropChild(GsNodeInstance& child, bool leavesStale);
    static GsInstance* nextLeafOf(const GsInstance* leaf);
    GsInstance* outermostLeaf(bool last) const;
    GsInstance* adjacentLeaf(bool before) const;

    GsViewModelEntry& m_entry;
    GsNode* m_node;
    GsNodeInstance* m_parent;
    VYR::Objects::AutoPtr<GsDrawableRenderNode> m_renderNode;
    GsInstanceFollower* m_followers = nullptr;
    GsInstance* m_firstLeaf = nullptr;
    GsInstance* m_lastLeaf = nullptr;
    GsNodeInstance* m_firstChild = nullptr;
    GsNodeInstance* m_lastChild = nullptr;
    size_t m_count = 0; ///< of leaves or children
    GsNodeInstance* m_prevSibling = nullptr;
    GsNodeInstance* m_nextSibling = nullptr;
    uint32_t m_flags;
};

/// The host's path from the top of the scene to the instance: one link for each node on the way that has a place in it.
void buildDrawableLinkPath(const GsNodeInstance& instance, ZxArray<ZxGsDrawableLink>& path);
/// The links of a chain of nodes, topmost first. The last node is always there.
void appendDrawableLinks(const std::vector<GsNode*>& nodes, ZxArray<ZxGsDrawableLink>& path);
