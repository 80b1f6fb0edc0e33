#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/GeometryNode.h"
#include "scene/state/GsCachedAttributeContext.h"

#include <cstdint>
#include <vector>

class GsDrawableRenderNode;
class GsInstance;
class GsNodeInstance;

/// Lines that follow one another in a scene and look alike, drawn by one render node instead of one for each instance.
/// Picks tell them apart by their segments. A pool never takes new ones: once an instance has left, or something has
/// come between two, the rest is pooled anew. Its render nodes hold it; main thread.
class GsInstancePool final : public VYR::Objects::ARefCounted {
public:
    struct Entry {
        GsInstance* instance; ///< null once it has left
        uint32_t firstSegment;
        uint32_t segmentCount;
    };

    /// The look is a node like those that the instances would have; it is in no world.
    GsInstancePool(VYR::Graphics::GeometryNodeDouble* look, std::vector<Entry> entries);
    ~GsInstancePool() override;

    /// Null for the render nodes of others.
    static GsInstancePool* of(const VYR::Graphics::ARenderNode* node);
    /// Null when the segment's instance has left.
    const Entry* findEntry(uint32_t segment) const;
    const std::vector<Entry>& entries() const noexcept { return m_entries; }
    VYR::Graphics::GeometryNodeDouble* look() const noexcept { return m_look.Get(); }
    VYR::Graphics::GroupNode* group() const noexcept;

    /// Shows the node, in place of those of the instances.
    void enterAll(VYR::Graphics::GeometryNodeDouble* node);
    /// Takes it out again; the instances stay where they are.
    void leaveAll(GsViewState& view);
    /// An instance leaves; with the last one the node goes.
    void removeInstance(GsInstance& instance);
    /// The first instance that is left.
    bool isFirst(const GsInstance& instance) const;
    /// Has the pool looked at when the walk is over.
    void changed(GsViewState& view);
    void keepAsItIs() noexcept { m_isChanged = false; }
    bool isComplete() const noexcept { return m_count == m_entries.size(); }

private:
    std::vector<Entry> m_entries;
    VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> m_look;
    VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> m_node;
    VYR::Objects::AutoPtr<GsDrawableRenderNode> m_group; ///< what picks find, among the groups of the scene nodes
    size_t m_count;
    bool m_isChanged = false;
};

/// Lines that wait for the end of the walk to be drawn together.
struct GsGeometryPool {
    static constexpr size_t kFull = 10000; ///< points; what goes beyond is the last to get in

    GsCachedAttributeContext attributes;
    VYR::Objects::AutoPtr<VYR::Graphics::GeometryNodeDouble> look; ///< the first one's node
    GsNodeInstance* parent;
    uint32_t reads;                     ///< for that node
    std::vector<GsInstance*> instances; ///< null when one has left
    size_t pointCount = 0;
};

/// What a view's walks leave to be pooled. Member of GsViewState, main thread.
struct GsGeometryPools {
    std::vector<GsGeometryPool> waiting;
    std::vector<VYR::Objects::AutoPtr<GsInstancePool>> changed;

    void forget(const GsInstance& instance);
};
