#pragma once

#include "host/ZxDbObjectId.h"

#include <cstdint>
#include <map>
#include <set>

class GsViewState;

/// The layer ids that each view of a model excludes, and their union, which layer nodes look up. Owned by the model.
/// Main thread.
class GsViewIdSets {
public:
    void add(const GsViewState* view, ZxDbObjectId id);
    void remove(const GsViewState* view, ZxDbObjectId id);
    /// Forgets a view that goes.
    void remove(const GsViewState* view);
    /// Whether any view excludes the id.
    bool contains(ZxDbObjectId id) const { return m_union.contains(id); }
    /// When the union last changed.
    uint64_t stamp() const { return m_stamp; }

private:
    std::map<const GsViewState*, std::set<ZxDbObjectId>> m_views;
    std::set<ZxDbObjectId> m_union;
    uint64_t m_stamp = 0;
};
