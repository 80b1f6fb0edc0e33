/*
 * Keeps one material for dimmed content in a process-wide slot and puts it, with the stamp of its
 * making, into an attribute bundle on request.
 */
#include "shading/GsDimmingMaterial.h"

#include "common/GsSlot.h"
#include "scene/state/GsAttributeBundle.h"
#include "shading/GsMaterial.h"

#include <algorithm>

namespace {
struct Dimming {
    GsPtr<GsMaterial> material;
    uint64_t stamp;
};
constinit GsSlot<Dimming> dimming{GsSlotLife::Process};
} // namespace

void setDimmingMaterialValue(const std::array<uint8_t, 3>& color, float transparency) {
    const GsPtr<GsMaterial> material(new GsMaterial);
    const KV_Color own{color[0] / 255.0f, color[1] / 255.0f, color[2] / 255.0f};
    for (const auto channel : {GsMaterial::kAmbient, GsMaterial::kDiffuse})
        material->setChannelColor(channel, 1, true, own);
    // Opacity is the complement: transparency 0.25 gives 0.75, and values outside 0 to 1 are
    // clamped first.
    material->set(&KV_Shader_Data::opacity, 1 - std::clamp(transparency, 0.0f, 1.0f));
    // A new stamp goes with each new material, so a replacement differs from its predecessor.
    dimming.reset(std::make_unique<Dimming>(Dimming{material, GsChangeCounter::next()}));
}

bool applyDimmingMaterial(GsAttributeBundle& bundle) {
    if (!dimming)
        return false;
    bundle.setCommon(&GsAttributeBundle::CommonAttributes::material, dimming->material.get(), dimming->stamp);
    return true;
}
