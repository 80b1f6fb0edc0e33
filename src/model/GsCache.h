#pragma once

#include "common/GsBounds.h"
#include "host/ZxGsModel.h"
#include "scene/GsNode.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

class GsModel;

/// The store behind a node cache. The base keeps nothing. Main thread.
class GsCacheImp {
public:
    using Visitor = std::function<bool(GsNode*)>;

    virtual ~GsCacheImp() = default;
    /// Calls the visitor for the nodes in order until it answers false. The visitor takes no nodes out.
    virtual void forEach(const Visitor&) {}
    virtual bool add(GsNode&) { return false; }
    /// For a node that the caller has just made: no other thread knows it.
    virtual void append(GsNode&) {}
    virtual bool remove(GsNode&) { return false; }
    virtual bool contains(const GsNode&) const { return false; }
    virtual int32_t count() const { return 0; }
    virtual void clear() {}
};

/// Every scene node of a model, in the order of arrival, with one reference each; owned by the model. Main thread.
class GsCache {
public:
    GsCache();
    ~GsCache();
    GsCache(const GsCache&) = delete;
    GsCache& operator=(const GsCache&) = delete;

    bool add(GsNode& node) { return m_imp->add(node); }
    void append(GsNode& node) { m_imp->append(node); }
    bool remove(GsNode& node) { return m_imp->remove(node); }
    bool contains(const GsNode& node) const { return m_imp->contains(node); }
    int32_t count() const { return m_imp->count(); }
    void forEach(const GsCacheImp::Visitor& visitor) { m_imp->forEach(visitor); }

    /// Passes a model hint to every node without any of the flags of the mask; answers how many changed.
    uint64_t invalidate(ZxGsModel::InvalidationHint hint, void* argument, uint32_t skippedFlags, bool flag);
    /// Passes a view's hint to every node.
    void invalidate(GsNode::InvalidationHint hint, void* argument, GsModel* model);
    /// Invalidates every node whose results name the drawable, and answers them.
    std::vector<GsNode*> invalidateReferents(const GsDrawable& drawable);
    /// A view lets go of the model: what entities drew for it goes.
    void dropResultsFor(const GsViewState& view);
    void getNodeRefs(std::vector<GsNode*>& nodes);
    GsBounds bounds();

private:
    std::unique_ptr<GsCacheImp> m_imp;
};
