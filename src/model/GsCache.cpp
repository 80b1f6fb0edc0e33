/*
 * Keeps a model's nodes in a pointer set and passes hints, searches and bounds over them. The
 * store alone handles references: it takes one when a node enters and gives it back when the node
 * is removed or the store is cleared. The walks in GsCache have visitors that answer true
 * throughout, so they reach every node.
 */
#include "model/GsCache.h"

#include "common/GsPointerSet.h"
#include "model/GsStdGenericNode.h"

namespace {

/// Keeps the nodes in a pointer set: cheap membership for many nodes, iteration in the order of arrival.
class GsCacheSetImp final : public GsCacheImp {
public:
    void forEach(const Visitor& visitor) override {
        for (GsNode* node : m_nodes)
            if (!visitor(node))
                return;
    }
    bool add(GsNode& node) override {
        // A node that is already there gets no second reference, since remove would give back only
        // one. The answer is true either way.
        if (m_nodes.insert(&node))
            node.addRef();
        return true;
    }
    void append(GsNode& node) override {
        m_nodes.append(&node);
        // The reference is taken without asking whether the node was there, so only a node new to
        // the cache may come here.
        node.addEarlyRef();
    }
    bool remove(GsNode& node) override {
        if (!m_nodes.erase(&node))
            return false;
        // This may be the last reference, so the node isn't touched afterwards.
        node.release();
        return true;
    }
    bool contains(const GsNode& node) const override { return m_nodes.contains(&node); }
    int32_t count() const override { return int32_t(m_nodes.size()); }
    void clear() override {
        GsPointerSetOf<GsNode> nodes;
        // The set is emptied before the releases, so whatever a dying node sets off finds no
        // half-released entries and can't disturb the loop.
        std::swap(nodes, m_nodes);
        for (GsNode* node : nodes)
            node->release();
    }

private:
    GsPointerSetOf<GsNode> m_nodes;
};

} // namespace

GsCache::GsCache() : m_imp(std::make_unique<GsCacheSetImp>()) {}

// The set holds plain pointers and wouldn't release the nodes by itself.
GsCache::~GsCache() { m_imp->clear(); }

uint64_t GsCache::invalidate(ZxGsModel::InvalidationHint hint, void* argument, uint32_t skippedFlags, bool flag) {
    uint64_t changed = 0;
    m_imp->forEach([&](GsNode* node) {
        // The mask is tested first: a skipped node isn't told at all, nor counted.
        if (!node->hasFlag(skippedFlags) && node->invalidateForModelHint(hint, argument, flag))
            ++changed;
        return true;
    });
    return changed;
}

void GsCache::invalidate(GsNode::InvalidationHint hint, void* argument, GsModel* model) {
    if (hint == GsNode::kHintViewChanged && !GsStdGenericNode::doSomeFollowViews())
        return; // with many nodes, asking them all takes longer than an empty frame
    m_imp->forEach([&](GsNode* node) {
        // The kind decides the cast; only these nodes get the model too.
        if (node->isKindOf(GsDrawableType::StdGenericNode))
            static_cast<GsStdGenericNode*>(node)->invalidateForViewHint(hint, argument, model);
        else
            node->invalidateForNodeHint(hint, argument);
        return true;
    });
}

void GsCache::dropResultsFor(const GsViewState& view) {
    m_imp->forEach([&](GsNode* node) {
        if (node->isKindOf(GsDrawableType::StdGenericNode))
            static_cast<GsStdGenericNode*>(node)->dropResultsFor(view);
        return true;
    });
}

std::vector<GsNode*> GsCache::invalidateReferents(const GsDrawable& drawable) {
    std::vector<GsNode*> referents;
    m_imp->forEach([&](GsNode* node) {
        if (node->referencesDrawable(drawable)) {
            node->invalidateSelf(0);
            // The pointers carry no reference of their own, so they last only as long as the nodes
            // do.
            referents.push_back(node);
        }
        return true;
    });
    return referents;
}

void GsCache::getNodeRefs(std::vector<GsNode*>& nodes) {
    // Whatever the caller's list held before is dropped.
    nodes.clear();
    nodes.reserve(size_t(count()));
    m_imp->forEach([&](GsNode* node) {
        nodes.push_back(node);
        return true;
    });
}

GsBounds GsCache::bounds() {
    GsBounds bounds;
    m_imp->forEach([&](GsNode* node) {
        node->addBounds(bounds);
        return true;
    });
    return bounds;
}
