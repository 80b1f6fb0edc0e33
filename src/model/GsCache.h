#pragma once

#include "common/GsBounds.h"
#include "host/ZxGsModel.h"
#include "scene/GsNode.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class GsModel;

/// Every scene node of a model, in the order of arrival, with one reference each; owned by the model. Main thread.
class GsCache {
public:
    GsCache() = default;
    ~GsCache();
    GsCache(const GsCache&) = delete;
    GsCache& operator=(const GsCache&) = delete;

    /// False when the node is there already.
    bool add(GsNode& node);
    bool remove(GsNode& node);
    bool contains(const GsNode& node) const { return placeOf(node) != GsNode::kNotCached; }
    int32_t count() const { return int32_t(m_count); }
    /// Calls the function for the nodes in order. It may add nodes, but takes none out.
    template <typename Function>
    void forEach(const Function& function) const {
        for (size_t place = 0; place < m_nodes.size(); ++place)
            if (m_nodes[place])
                function(m_nodes[place]);
    }

    /// Passes a model hint to every node without any of the flags of the mask; answers how many changed.
    uint64_t invalidate(ZxGsModel::InvalidationHint hint, void* argument, uint32_t skippedFlags, bool flag);
    /// Passes a view's hint to every node.
    void invalidate(GsNode::InvalidationHint hint, void* argument, GsModel* model);
    /// Invalidates every node whose results name the drawable; answers how many.
    int32_t invalidateReferents(const GsDrawable& drawable);
    /// A view lets go of the model: what entities drew for it goes.
    void dropResultsFor(const GsViewState& view);
    void getNodeRefs(std::vector<GsNode*>& nodes);
    GsBounds bounds();

private:
    uint32_t placeOf(const GsNode& node) const;
    void setPlace(GsNode& node, uint32_t place);
    void closeGaps();

    std::vector<GsNode*> m_nodes; // null where one was taken out
    size_t m_count = 0;
    /// A node knows its place in one cache. Those that another model had before stand here.
    std::unordered_map<const GsNode*, uint32_t> m_sharedPlaces;
};
