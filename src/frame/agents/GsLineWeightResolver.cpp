/*
 * Creates the shared default resolver at the first request and keeps it in a counted holder;
 * callers get a bare pointer.
 */
#include "frame/agents/GsLineWeightResolver.h"

#include "common/GsSlot.h"
#include "render/objects/AutoPtr.h"

namespace {
using Holder = VYR::Objects::AutoPtr<GsDefaultLineWeightResolver>;
constinit GsSlot<Holder> theResolver{GsSlotLife::Process};
} // namespace

GsDefaultLineWeightResolver* GsDefaultLineWeightResolver::instance() {
    if (!theResolver)
        theResolver.ensure(Holder(new GsDefaultLineWeightResolver));
    return theResolver->Get();
}
