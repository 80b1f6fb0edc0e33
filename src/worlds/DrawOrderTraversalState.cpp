/*
 * Turns a node's Z into the depth set on the draw context, each further item lying one world step
 * nearer.
 */
#include "worlds/DrawOrderTraversalState.h"

#include "render/device/ADrawContext.h"
#include "worlds/DrawZDepthSegment.h"

#include <algorithm>

namespace VYR::Tessaro {

float DrawOrderTraversalState::step() const {
    const NodeAttachment* place = parent ? parent->attachment : nullptr;
    return place && place->segment ? place->segment->Owner().ZStep() : 0;
}

void DrawOrderTraversalState::ApplyItem(ADrawContext& context, int itemIndex) {
    // With z 1 and a step of 2^-14, item 2 gets 1 - 2^-13, but nothing goes below the parent's
    // maximumZ.
    context.DrawOrderZ(!parent || itemIndex == 0 ? z : std::max(parent->maximumZ, z - float(itemIndex) * step()));
}

void DrawOrderTraversalState::CopyItemState(const ClientTraversalState& other, int itemIndex) {
    Assign(other);
    z -= float(itemIndex) * step();
}

} // namespace VYR::Tessaro
