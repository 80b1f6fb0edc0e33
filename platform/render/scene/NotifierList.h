// Links from a node to worlds that depend on it. None are made here: callers then notify their worlds themselves.
#pragma once

#include "render/scene/GroupNode.h"

namespace VYR::Graphics {

class DependencyNotifier {
public:
    IWorld* World() const { return nullptr; }
    BaseGroupNode* Group() const { return nullptr; }
    std::uint8_t& Flag() { return mFlag; }

private:
    std::uint8_t mFlag = 0;
};

class NotifierList {
public:
    static NotifierList* GetFromNode(ARenderNode*, bool create) { return nullptr; }
    int Count() const { return 0; }
    DependencyNotifier* operator[](int) const { return nullptr; }
    void RemoveNode(ARenderNode*) {}
    void NodeAboutToChange(ARenderNode*, std::uint32_t) {}
    void NodeChanged(ARenderNode*, std::uint32_t) {}
    void GroupAboutToChange(BaseGroupNode*, std::uint32_t) {}
    void GroupChanged(BaseGroupNode*, std::uint32_t, bool) {}
};

} // namespace VYR::Graphics
