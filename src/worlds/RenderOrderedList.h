#pragma once

#include "render/scene/AWorld.h"
#include "worlds/DrawOrderPackets.h"

#include <list>
#include <unordered_map>

namespace VYR::Tessaro {

/// World whose nodes are drawn in an explicit order. Draw thread.
class RenderOrderedList final : public AWorld, public IRenderOrder, public IClone {
public:
    inline static const UString* const InterfaceID = IRenderOrder::InterfaceID;
    void* GetInterface(const UString* id) override {
        return id == InterfaceID ? static_cast<IRenderOrder*>(this) : AWorld::GetInterface(id);
    }
    const UString* ClassName() const override { return InterfaceID; }

    explicit RenderOrderedList(AVirtualDevice* device) : m_device(device) {}
    RenderOrderedList(const RenderOrderedList& other);
    ~RenderOrderedList() override;
    IClone* Clone() override { return new RenderOrderedList(*this); }

    /// At the end; false when it is listed.
    bool AddNode(ARenderNode* node) override;
    bool RemoveNode(ARenderNode* node) override;
    bool IsEmpty() const override { return m_nodes.empty(); }
    int64_t Count() const override { return int64_t(m_nodes.size()); }
    using AWorld::GetIterator;
    IteratorPtr GetIterator(int sceneFilter) override;
    void Clear() override;
    void PlaceNode(ARenderNode* node, ARenderNode* reference, bool after) override;

private:
    using Nodes = std::list<AutoPtr<ARenderNode>>;
    class Iterator;

    AVirtualDevice* m_device;
    Nodes m_nodes;
    std::unordered_map<const ARenderNode*, Nodes::iterator> m_places;
};

} // namespace VYR::Tessaro
