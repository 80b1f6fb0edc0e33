/*
 * Holds back the calls by which an entity describes itself, so that an entity that repeats its
 * neighbour costs only comparisons. The first call that differs turns the repeated part into a
 * list of its own. That list is replayed into a new attribute container when it overflows, when
 * the base class ends the waiting, or in finish(). From then on calls are carried out as they
 * come.
 */
#include "capture/GsEntityTraits.h"

#include "common/Scoped.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <bit>
#include <utility>

GsEntityTraits::GsEntityTraits(GsViewState& view, const GsEntityCalls* neighbour)
    : QorSubEntityTraitsBase(view), m_neighbour(neighbour), m_beganLikeNeighbour(neighbour) {
    if (neighbour) {
        m_next = neighbour->begin();
        m_end = neighbour->end();
    }
    describesEntity = true;
    putsOffCalls = true;
}

ZxRxClass* GsEntityTraits::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"QorSubEntityTraits");
    return slot.load(std::memory_order_acquire);
}

void GsEntityTraits::setLineTypeScale(double scale) {
    // The bits are kept, so equality is bitwise: 0.0 and -0.0 count as different calls.
    take({GsEntityCalls::kLinetypeScale, std::bit_cast<uint64_t>(scale)});
}

void GsEntityTraits::takeOther(GsEntityCalls::Call call) {
    // Must come before the test for a full list, as it may add up to eight repeated calls. A ninth
    // call then has the eight carried out first and follows them directly, which keeps the order.
    stopRepeating();
    if (!m_attributes && m_calls.isFull())
        endPuttingOff();
    if (m_attributes)
        carryOut(call);
    else
        m_calls.add(call);
}

void GsEntityTraits::carryOut(GsEntityCalls::Call call) {
    using Base = QorSubEntityTraitsBase;
    const Scoped own(putsOffCalls, false);
    // The setters are named with Base because the overrides here would lead back to take() and
    // recurse without end.
    switch (call.kind) {
    case GsEntityCalls::kLayer:
        return Base::setLayer(ZxDbObjectId(call.value));
    case GsEntityCalls::kTrueColor:
        return Base::setTrueColor(ZxCmEntityColor(uint32_t(call.value)));
    case GsEntityCalls::kLinetype:
        return Base::setLineType(ZxDbObjectId(call.value));
    case GsEntityCalls::kLinetypeScale:
        return Base::setLineTypeScale(std::bit_cast<double>(call.value));
    case GsEntityCalls::kLineWeight:
        return Base::setLineWeight(int32_t(call.value));
    case GsEntityCalls::kTransparency:
        return Base::setTransparency(ZxCmTransparency(uint32_t(call.value)));
    case GsEntityCalls::kMaterial:
        return Base::setMaterial(ZxDbObjectId(call.value));
    }
}

void GsEntityTraits::stopRepeating() noexcept {
    const GsEntityCalls::Call* const repeated = std::exchange(m_next, nullptr);
    m_end = nullptr;
    // If the neighbour gave layer, colour and linetype and this entity differs at the third, the
    // first two are copied. The caller then deals with the differing call.
    if (const GsEntityCalls* neighbour = std::exchange(m_neighbour, nullptr))
        for (const GsEntityCalls::Call* call = neighbour->begin(); call != repeated; ++call)
            m_calls.add(*call);
}

void GsEntityTraits::carryOutAll() {
    stopRepeating();
    if (m_attributes)
        return;
    m_attributes = GsAttributeContainer::acquire();
    const Scoped own(putsOffCalls, false);
    GsTraitsStack& traits = view().traits();
    if (m_beganLikeNeighbour)
        traits.beginUnlikeOthers();
    traits.startEntity(traits.nodeStamp());
    for (const GsEntityCalls::Call& call : m_calls)
        carryOut(call);
}

void GsEntityTraits::endPuttingOff() {
    m_calls.areAll = false;
    putsOffCalls = false;
    carryOutAll();
}

void GsEntityTraits::finish() {
    // Ask repeatsNeighbour() before this: carryOutAll() drops the neighbour, and even calls that
    // all matched are then carried out.
    putsOffCalls = false;
    carryOutAll();
    describesEntity = false;
}
