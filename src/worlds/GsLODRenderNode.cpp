/*
 * Shows geometry at the detail that a walk asks for. RealizeNode turns the walk's level into one
 * of the stored ones, puts that list into the attribute cache and sends off a request when it is
 * missing. storeLevel takes the answer and clears Realized, so that a later walk installs it.
 */
#include "worlds/GsLODRenderNode.h"

#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"

#include <algorithm>
#include <cstdlib>

using namespace VYR::Graphics;

namespace {
/// A walk may ask for anything from 2 on; the levels stand for 4, 8 and 12.
int nearestLevel(int wanted) {
    // A tie goes to the farther level: 10 gives 8, and 6 gives 4. 11 gives 12, and 16 is cut down
    // to 12.
    if (wanted % 4 == 0)
        return std::min(wanted, +kNearLevel);
    const int toFar = std::abs(wanted - kFarLevel), toMiddle = std::abs(wanted - kMiddleLevel);
    if (toMiddle > std::abs(wanted - kNearLevel))
        return kNearLevel;
    return toFar > toMiddle ? kMiddleLevel : kFarLevel;
}
} // namespace

GsLODRenderNode::GsLODRenderNode() {
    Attributes()->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1, true);
    mFlags |= uint32_t(NotSelectable | KeepApart);
}
GsLODRenderNode::~GsLODRenderNode() = default;

void GsLODRenderNode::storeLevel(uint32_t index, List* list) {
    if (index >= kLevels)
        return;
    m_levels[index] = {State::kArrived, list};
    ClearFlag(Realized);
}

void GsLODRenderNode::install(int detail, List* list) {
    Attributes()->InvalidateInputData(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, detail, true);
    Attributes()->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, detail, list, false, 1);
    SetFlag(Realized);
}

void GsLODRenderNode::RealizeNode(ADrawContext&, TraversalState& state, IteratorPtr& children) {
    const AutoPtr<List> base = m_levels[0].list;
    if (!base || state.Level() < 2)
        return;
    const int detail = nearestLevel(state.Level());
    // 4, 8 and 12 become 1, 2 and 3; index 0 is the base.
    m_current = uint32_t(detail) / 4;
    if (m_levels[m_current].state == State::kMissing) {
        // Marked and installed before asking: an answer that comes during the call sets kArrived,
        // which must not be overwritten.
        m_levels[m_current] = {State::kRequested, base};
        install(detail, base.Get());
        // Where no draw thread runs the answer may come at once.
        if (const auto ask = GsLODRequestPacket::toMainThread.load())
            ask(new GsLODRequestPacket(this, m_current));
    } else if (m_levels[m_current].state == State::kArrived) {
        install(detail, m_levels[m_current].list.Get());
        // Later walks at this level skip the install and only take the children.
        m_levels[m_current].state = State::kInstalled;
    }
    if (m_levels[m_current].list)
        children = m_levels[m_current].list->GetIterator(AllNodes);
}

SBox3 GsLODRenderNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    for (const uint32_t level : {m_current, 0u})
        if (List* list = m_levels[level].list.Get(); list && !list->IsEmpty()) {
            const SBox3 box = list->WorldBox(0, 0);
            if (level == m_current)
                ARenderNode::WorldBox(box); // the base may yet be replaced by something larger
            return box;
        }
    // With no list to measure, a fixed box keeps the node from having none at all.
    return {{0, 0, 0}, {10, 10, 10}};
}
