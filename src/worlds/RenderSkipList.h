#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/AWorld.h"
#include "render/scene/SpatialCells.h"

#include <set>

namespace VYR::Tessaro {

using namespace Graphics;

/// World without an order: its nodes are found by address, and the walk gets those with a place as one spatial cell.
/// The cell is made by the first walk and then follows each change. Draw thread.
class RenderSkipList : public AWorld, public IClone {
    VYR_INTERFACE(RenderSkipList, AWorld, L"RenderSkipList")
    enum Mode : int { kPlain = 0, kBSPCell = 1, kLocaleCell = 2 };

    RenderSkipList(AVirtualDevice* device, int mode) : m_device(device), m_mode(mode) {}
    RenderSkipList(const RenderSkipList& other);
    ~RenderSkipList() override;
    IClone* Clone() override { return new RenderSkipList(*this); }

    /// A node may be added several times and is then walked as often.
    bool AddNode(ARenderNode* node) override;
    bool RemoveNode(ARenderNode* node) override;
    bool IsEmpty() const override { return m_placed.empty() && m_others.empty(); }
    int64_t Count() const override { return int64_t(m_placed.size() + m_others.size()); }
    using AWorld::GetIterator;
    /// The cell, or nodes in the order of their addresses; then those without a place.
    IteratorPtr GetIterator(int sceneFilter) override;
    SBox3 WorldBox(double tolerance, uint32_t filter = 0) override;
    void NodeAboutToChange(ARenderNode* node, uint32_t flags) override;
    void NodeChanged(ARenderNode* node, uint32_t flags) override;
    void Clear() override;

private:
    struct ByAddress {
        using is_transparent = void;
        static const ARenderNode* address(const ARenderNode* node) { return node; }
        static const ARenderNode* address(const AutoPtr<ARenderNode>& node) { return node.Get(); }
        template <typename A, typename B>
        bool operator()(const A& a, const B& b) const {
            return std::less<>()(address(a), address(b));
        }
    };
    using Nodes = std::multiset<AutoPtr<ARenderNode>, ByAddress>;
    class PlainIterator;
    class CellIterator;
    static bool take(Nodes& nodes, ARenderNode* node);
    ASpatialCell* cell();

    AVirtualDevice* m_device; ///< not held: worlds don't keep the device
    int m_mode;
    Nodes m_placed;
    Nodes m_others; ///< never culled: their place is known only while they are drawn
    AutoPtr<ASpatialCell> m_cell;
    bool m_wasOther = false; ///< the changing node, before
};

} // namespace VYR::Tessaro
