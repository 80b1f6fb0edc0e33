#pragma once

#include "render/scene/IWorld.h"
#include "render/scene/ListOfNodes.h"

#include <memory>
#include <variant>

class GsSelectionCell;

/// World that stays small while it holds few nodes: the nodes that can be picked, and the children of a drawable's
/// render node. Nodes without a place of their own (non-spatial flags) stay out of its spatial cell. Draw thread.
class GsSelectionWorld final : public VYR::Objects::IWorld {
    VYR_INTERFACE(GsSelectionWorld, VYR::Objects::IWorld, L"GsSelectionWorld")
    GsSelectionWorld();
    ~GsSelectionWorld() override;

    bool Add(VYR::Graphics::ARenderNode* node) override;
    bool Remove(VYR::Graphics::ARenderNode* node) override;
    int64_t Count() const override { return m_count; }
    using IWorld::GetIterator;
    VYR::Objects::IteratorPtr GetIterator(int sceneFilter) override;
    uint32_t WorldBoxInvalidateCount() const override { return m_changes; }
    VYR::Objects::SBox3 WorldBox(double key, uint32_t filter = 0) override;
    void NodeChanged(VYR::Graphics::ARenderNode* node, uint32_t flags) override;
    void Clear() override;

    void appendNodes(VYR::Graphics::ListOfNodes& nodes) const;
    /// Whether one has non-spatial flags.
    bool hasFlaggedNode() const;

private:
    using Node = VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode>;
    using List = std::unique_ptr<VYR::Graphics::UnorderedListOfNodes>;
    using Cell = std::unique_ptr<GsSelectionCell>;
    class Iterator;

    static constexpr uint32_t kLongestList = 8;
    std::variant<Node, List, Cell> m_nodes; ///< one, up to eight, more
    uint32_t m_count = 0;
    uint32_t m_changes = 0;
};
