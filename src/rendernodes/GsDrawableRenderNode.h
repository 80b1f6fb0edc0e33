#pragma once

#include "render/GroupNode.h"

class GsDrawView;
class GsNodeInstance;

/// The group of all that a view shows of a scene node in one place. Made and marked on the main thread; its children
/// change on the draw thread.
class GsDrawableRenderNode : public VYR::Graphics::GroupNode {
    VYR_INTERFACE(GsDrawableRenderNode, VYR::Graphics::GroupNode, L"GsDrawableRenderNode")
    enum Mark : uint32_t {
        kSelectable = 0x2,
        kExamined = 0x4,
        kManyMarkers = 0x8, ///< some geometry has markers for its parts
        kOneMarker = 0x10,
    };

    GsDrawableRenderNode(GsNodeInstance* owner, GsDrawableRenderNode* parent) : m_owner(owner), m_parent(parent) {}

    /// Null once the node instance is gone.
    GsNodeInstance* owner() const noexcept { return m_owner; }
    void clearOwner() noexcept { m_owner = nullptr; }
    GsDrawableRenderNode* parent() const noexcept { return m_parent.Get(); }
    void mark(uint32_t marks) noexcept { m_marks |= marks; }
    uint32_t marks() const noexcept { return m_marks; }

private:
    std::atomic<GsNodeInstance*> m_owner;
    VYR::Objects::AutoPtr<GsDrawableRenderNode> m_parent;
    std::atomic<uint32_t> m_marks{0};
};
