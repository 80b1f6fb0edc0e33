#include "capture/GsEntityTraits.h"

#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <bit>
#include <utility>

GsEntityTraits::GsEntityTraits(GsViewState& view, const GsEntityCalls* neighbour)
    : QorSubEntityTraitsBase(view), m_neighbour(neighbour) {
    describesEntity = true;
    putsOffCalls = true;
}

ZxRxClass* GsEntityTraits::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"QorSubEntityTraits");
    return slot.load(std::memory_order_acquire);
}

void GsEntityTraits::setLineTypeScale(double scale) {
    take({GsEntityCalls::kLinetypeScale, std::bit_cast<uint64_t>(scale)});
}

void GsEntityTraits::take(GsEntityCalls::Call call) {
    if (m_calls.isFull() && putsOffCalls)
        endPuttingOff();
    if (!putsOffCalls)
        return carryOut(call);
    if (m_neighbour && (m_calls.count() == m_neighbour->count() || !((*m_neighbour)[m_calls.count()] == call)))
        m_neighbour = nullptr;
    m_calls.add(call);
    if (!m_neighbour)
        carryOutCalls();
}

void GsEntityTraits::carryOut(GsEntityCalls::Call call) {
    using Base = QorSubEntityTraitsBase;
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

void GsEntityTraits::carryOutCalls() {
    const bool former = std::exchange(putsOffCalls, false);
    if (!m_attributes) {
        m_attributes = GsAttributeContainer::acquire();
        view().traits().startEntity(view().traits().nodeStamp());
    }
    while (m_carriedOut < m_calls.count())
        carryOut(m_calls[m_carriedOut++]);
    putsOffCalls = former;
}

void GsEntityTraits::endPuttingOff() {
    m_calls.areAll = false;
    m_neighbour = nullptr;
    putsOffCalls = false;
    carryOutCalls();
}

void GsEntityTraits::finish() {
    putsOffCalls = false;
    carryOutCalls();
    describesEntity = false;
}
