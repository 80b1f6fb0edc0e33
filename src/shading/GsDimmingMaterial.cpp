#include "shading/GsDimmingMaterial.h"

#include <mutex>
#include <utility>

namespace {
std::mutex mutex;
GsPtr<GsMaterial>& slot() {
    static auto& material = *new GsPtr<GsMaterial>;
    return material;
}
} // namespace

GsPtr<GsMaterial> dimmingMaterial() {
    const std::lock_guard lock(mutex);
    return slot();
}

void setDimmingMaterialValue(const std::array<uint8_t, 3>& color, float transparency) {
    GsPtr<GsMaterial> material(new GsMaterial);
    const std::lock_guard lock(mutex);
    slot() = std::move(material);
}
