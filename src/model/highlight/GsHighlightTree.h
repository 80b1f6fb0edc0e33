#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "scene/GsNode.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

/// How something is highlighted.
struct GsHighlightLook {
    /// The device's highlight settings when the host asked, and whether this is for what lies under the cursor.
    struct Settings {
        std::array<uint32_t, 3> values = {0, 2, 1};
        bool rollover = false;
        bool operator==(const Settings&) const = default;
    };

    uint32_t style = 0;
    std::optional<Settings> settings;
    std::vector<int64_t> markers; ///< of the parts; empty for the whole

    bool isLike(const GsHighlightLook& other) const { return style == other.style && settings == other.settings; }
};

/// A step of a path through the scene, as the host names it.
struct GsHighlightTarget {
    int64_t key = 0;
    GsPtr<GsNode> node; ///< null while the entity is erased
    ZxDbObjectId id{};
};

/// A node of the tree: a place that leads to highlighted ones, or is highlighted itself.
class GsHighlightStep {
public:
    explicit GsHighlightStep(GsHighlightStep* parent, GsHighlightTarget target)
        : parent(parent), target(std::move(target)) {}

    bool isHighlighted() const { return !looks.empty(); }
    GsHighlightStep* findChild(int64_t key) const;
    /// Answers whether that changes anything.
    bool addLook(GsHighlightLook look, int64_t marker);
    bool removeMarker(int64_t marker);

    GsHighlightStep* const parent;
    GsHighlightTarget target;
    std::vector<GsHighlightLook> looks; ///< drawn on top of each other
    std::map<int64_t, std::unique_ptr<GsHighlightStep>> children;
    bool isRemoved = false;
};

/// What a host has highlighted in one view, or in all of them: a tree along the paths that lead there. Held by the
/// host's drawable for it and its scene node. Changed on the main or the highlight thread, never on both at once; read
/// on the main thread, which synchronises with the other one first.
class GsHighlightTree : public GsRefCounted {
public:
    explicit GsHighlightTree(GsHighlightTarget top) : m_root(nullptr, std::move(top)) {}

    using Path = std::vector<GsHighlightTarget>;

    /// Directly below the root; what is highlighted there already stays as it is.
    bool highlight(const GsHighlightTarget& target, const GsHighlightLook& look);
    bool unhighlight(int64_t key);
    void unhighlightAll();
    /// Marker 0 stands for the whole.
    bool highlightPath(const Path& path, const GsHighlightLook& look, int64_t marker);
    bool unhighlightPath(const Path& path, int64_t marker);
    /// Whether the path leads into something highlighted or, unless that isn't enough, towards it. With a marker:
    /// whether that one of its parts is highlighted by itself.
    bool isPathHighlighted(const Path& path, const int64_t* marker, bool towardsIsEnough) const;
    bool isHighlighted(int64_t key) const { return m_root.findChild(key) != nullptr; }
    /// The entry goes on with another scene node.
    bool retarget(int64_t key, GsNode* node);
    bool isEmpty() const { return m_root.children.empty() && m_root.looks.empty(); }
    /// The root itself is highlighted.
    void highlightTop(const GsHighlightLook& look);

    /// Since the last time. What was removed is kept until then, so that no new step has an address that is known.
    struct Changes {
        std::vector<GsHighlightStep*> changed;
        std::vector<std::unique_ptr<GsHighlightStep>> removed;
        std::vector<GsPtr<GsNode>> released; ///< nodes end on the main thread
    };
    Changes takeChanges() { return std::exchange(m_changes, {}); }

    template <typename Function>
    void forEachHighlighted(const Function& function) {
        forEachHighlighted(m_root, function);
    }

private:
    template <typename Function>
    static void forEachHighlighted(GsHighlightStep& step, const Function& function) {
        if (step.isHighlighted())
            function(step);
        for (const auto& [key, child] : step.children)
            forEachHighlighted(*child, function);
    }
    GsHighlightStep* find(const Path& path);
    GsHighlightStep& add(GsHighlightStep& parent, const GsHighlightTarget& target);
    void remove(GsHighlightStep& step);
    void removeChildren(GsHighlightStep& step);

    GsHighlightStep m_root;
    Changes m_changes;
};
