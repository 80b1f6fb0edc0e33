#pragma once

#include "common/GsRefCounted.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

/// Says around which grid points the render library places coordinates. A model makes one for its extents; the default
/// serves views without a main model. Counted, any thread.
class GsLocaleStrategy final : public GsRefCounted {
public:
    explicit GsLocaleStrategy(VYR::Objects::AutoPtr<VYR::Objects::GridLocaleStrategy> strategy);
    ~GsLocaleStrategy() override;

    VYR::Objects::GridLocaleStrategy* strategy() const noexcept;
    /// The default, with cells of 10000 units. Lives until the process ends.
    static GsLocaleStrategy* instance();

private:
    VYR::Objects::AutoPtr<VYR::Objects::GridLocaleStrategy> m_strategy;
};
