#pragma once

#include "render/scene/AWorld.h"

#include <map>
#include <unordered_map>

namespace VYR::Tessaro {

using namespace Graphics;

/// World whose nodes are drawn in their order (ASpatialCell::SetOrder), those with the same in the order of adding.
/// Draw thread.
class RenderOrderedList final : public AWorld, public IClone {
    VYR_INTERFACE(RenderOrderedList, AWorld, L"RenderOrderedList")

    explicit RenderOrderedList(AVirtualDevice* device) : m_device(device) {}
    RenderOrderedList(const RenderOrderedList& other);
    ~RenderOrderedList() override;
    IClone* Clone() override { return new RenderOrderedList(*this); }

    /// False when it is listed.
    bool AddNode(ARenderNode* node) override;
    bool RemoveNode(ARenderNode* node) override;
    bool IsEmpty() const override { return m_nodes.empty(); }
    int64_t Count() const override { return int64_t(m_nodes.size()); }
    using AWorld::GetIterator;
    IteratorPtr GetIterator(int sceneFilter) override;
    void Clear() override;

private:
    using Nodes = std::multimap<double, AutoPtr<ARenderNode>>;
    class Iterator;

    AVirtualDevice* m_device;
    Nodes m_nodes;
    std::unordered_map<const ARenderNode*, Nodes::iterator> m_places;
};

} // namespace VYR::Tessaro
