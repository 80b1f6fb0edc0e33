#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/AWorld.h"
#include "render/scene/BaseBucketKey.h"
#include "render/traversal/ListOfAgents.h"

#include <atomic>
#include <vector>

namespace VYR::Tessaro {

using namespace Graphics;
class BaseDrawOrderWorld;
class DrawZDepthSegment;

/// A node's place in one draw-order world. The node owns it, under the world's key; draw thread, but traversal workers
/// raise the limit.
class NodeAttachment final : public IDelete {
public:
    DrawZDepthSegment* segment = nullptr; ///< null: the node isn't in the world
    float z = 1;                          ///< 1 is the farthest
    float w = -1;                         ///< above 0: how far in front its content may reach
    std::atomic<float> limit{0};          ///< how far it did reach
};

/// A world whose nodes lie in segments. A later segment covers all earlier ones, whatever their depths: the depth
/// buffer is cleared between two. Only the diagnostic command "DrawOrder" makes such worlds: in drawings
/// GsInstance::sceneOrder and SeenPlanes tell what covers what. Draw thread.
class BaseDrawOrderWorld : public AWorld {
    VYR_INTERFACE(BaseDrawOrderWorld, AWorld, L"VYR::Tessaro::BaseDrawOrderWorld")
    /// Spacing and step are distances in the depth buffer. With levels of detail the segments merge their items, by the
    /// key.
    BaseDrawOrderWorld(AVirtualDevice* device, bool levelOfDetail, BaseBucketKey* key, float spacing, float step);
    ~BaseDrawOrderWorld() override;

    /// A node that is in the world stays in its segment; all others go into the first.
    bool AddNodeWithZ(ARenderNode* node, float z, float w);
    bool RemoveNode(ARenderNode* node) override;
    bool IsEmpty() const override { return m_count == 0; }
    int64_t Count() const override { return m_count; }
    using AWorld::GetIterator;
    /// The segments.
    IteratorPtr GetIterator(int sceneFilter) override;
    SBox3 WorldBox(double tolerance, uint32_t filter = 0) override;
    void NodeAboutToChange(ARenderNode* node, uint32_t flags) override;
    void NodeChanged(ARenderNode* node, uint32_t flags) override;
    void Clear() override { ResetSegments(m_spacing, m_step); }

    /// Leaves one empty segment.
    void ResetSegments(float spacing, float step);
    /// Moves the segments from there on up by one. Beyond the end it leaves gaps; null for a negative index.
    DrawZDepthSegment* InsertSegment(int32_t index);
    /// False when the node isn't in the world. A negative index takes it out.
    bool MoveNode(ARenderNode* node, int32_t segment, float z, float w);
    /// Puts a node to its new place among those of its segment.
    void Reorder(ARenderNode* node, double order);
    /// Null for a node that was never here.
    NodeAttachment* AttachmentOf(const ARenderNode* node) const;
    /// -1 when the node isn't in the world.
    int32_t SegmentOf(const ARenderNode* node) const;
    int32_t SegmentCount() const { return int32_t(m_segments.size()); }

    /// Rounded to what the depth buffer can tell apart.
    void SetZSpacing(float spacing, float step);
    float ZSpacing() const { return m_spacing; }
    float ZStep() const { return m_step; }

    // What merges the items of a segment and makes them ready; empty without levels of detail. Every segment gets
    // copies.
    const ListOfAgents& ConsolidationAgents() const { return m_consolidationAgents; }
    void ConsolidationAgents(ListOfAgents&& agents);
    const ListOfAgents& RealizeAgents() const { return m_realizeAgents; }
    void RealizeAgents(ListOfAgents&& agents);
    /// Memory of the merged items of all segments.
    size_t ConsolidatedItemsSize(int memoryScope) const;

protected:
    virtual AutoPtr<DrawZDepthSegment> NewSegment() = 0;

private:
    friend class DrawZDepthSegment;
    class WorldIterator;
    void ClearSegments();
    void BuildAgentLists();
    ListOfAgents CopyFor(const ListOfAgents& agents);
    AutoPtr<IWorld> NewSubWorld();

    AVirtualDevice* m_device; ///< not held: worlds don't keep the device
    const bool m_levelOfDetail;
    AutoPtr<BaseBucketKey> m_key;
    const size_t m_slot;
    const UString* const m_attachmentKey; ///< of this world alone: a node may be in several
    std::vector<AutoPtr<DrawZDepthSegment>> m_segments;
    ListOfAgents m_consolidationAgents, m_realizeAgents;
    int64_t m_count = 0;
    float m_spacing = 0, m_step = 0;
};

/// The one that draw views use.
class DrawZDepthWorld : public BaseDrawOrderWorld {
    VYR_INTERFACE(DrawZDepthWorld, BaseDrawOrderWorld, L"VYR::Tessaro::DrawZDepthWorld")
    using BaseDrawOrderWorld::BaseDrawOrderWorld;
    bool AddNode(ARenderNode* node) override { return AddNodeWithZ(node, 1, -1); }

protected:
    AutoPtr<DrawZDepthSegment> NewSegment() override;
};

} // namespace VYR::Tessaro
