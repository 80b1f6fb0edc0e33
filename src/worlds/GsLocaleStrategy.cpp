/*
 * Keeps the render library's grid strategy in a counted wrapper; the shared default is built by
 * the first call of instance(), and other threads calling meanwhile wait until it is complete.
 */
#include "worlds/GsLocaleStrategy.h"

#include "common/GsPtr.h"
#include "render/geometry/ALocale.h"

using VYR::Objects::AutoPtr;
using VYR::Objects::GridLocaleStrategy;

GsLocaleStrategy::GsLocaleStrategy(AutoPtr<GridLocaleStrategy> strategy) : m_strategy(std::move(strategy)) {}

GsLocaleStrategy::~GsLocaleStrategy() = default;

GridLocaleStrategy* GsLocaleStrategy::strategy() const noexcept { return m_strategy.Get(); }

GsLocaleStrategy* GsLocaleStrategy::instance() {
    static const GsPtr<GsLocaleStrategy> strategy(new GsLocaleStrategy(GridLocaleStrategy::MakeStrategy(10000.0)));
    return strategy.get();
}
