/*
 * Gathers from a node's attachments what decides whether its items may be merged with others.
 * MatchKey and HashCode work on the same fields, and a field added to the hash must also be
 * compared, or equal keys would get different hashes. Attached objects count by address, so two
 * with the same content still keep items apart.
 */
#include "worlds/GsBucketKey.h"

#include "common/GsNames.h"
#include "worlds/GsIntersectEdgeProps.h"

#include "render/scene/ARenderNode.h"

using namespace VYR::Graphics;

GsBucketKey::GsBucketKey(ARenderNode* node, VYR::Devices::IRenderItem* item) : BaseBucketKey(node, item) {
    if (!node)
        return;
    // Presence is kept beside the value, so an attached color of 0 differs from none at all.
    const auto color = [node](const VYR::Objects::UString* name) {
        return Color{uint32_t(node->VoidAttachment(name)), node->HasAttachment(name)};
    };
    rasterizerOverride = node->RefCountedAttachment(GsName::kRasterizerStateOverride);
    objectColor = color(GsName::kObjectColor);
    occludedEdgeColor = color(GsName::occludedEdgeColor);
    specificColor = color(GsName::kSpecificColor).value;
    if (const GsIntersectEdgeProps* edges = GsIntersectEdgeProps::of(*node)) {
        intersectionEdgeEffect = edges->effect.Get();
        intersectionEdgeStyle = edges->style.Get();
    }
    layerId = uint64_t(node->VoidAttachment(GsName::kLayerId));
    layerColor = node->RefCountedAttachment(GsName::kLayerColor);
}

BaseBucketKey* GsBucketKey::CreateKey(ARenderNode* node, VYR::Devices::IRenderItem* item) {
    return new GsBucketKey(node, item);
}
BaseBucketKey* GsBucketKey::NewKey() { return new GsBucketKey; }

bool GsBucketKey::MatchKey(const BaseBucketKey* base) const {
    // The class is compared first because the cast below is unchecked.
    if (!base || base->ClassName() != ClassName())
        return false;
    const auto& other = static_cast<const GsBucketKey&>(*base);
    return rasterizerOverride.Get() == other.rasterizerOverride.Get() && objectColor == other.objectColor &&
           occludedEdgeColor == other.occludedEdgeColor &&
           intersectionEdgeEffect.Get() == other.intersectionEdgeEffect.Get() &&
           intersectionEdgeStyle.Get() == other.intersectionEdgeStyle.Get() && layerId == other.layerId &&
           layerColor.Get() == other.layerColor.Get() && BaseBucketKey::MatchKey(base);
}

uint64_t GsBucketKey::HashCode() const {
    uint64_t hash = BaseBucketKey::HashCode();
    // Widens with the sign: 0xFF000000 becomes 0xFFFFFFFFFF000000, while 0x00FF0000 keeps its
    // value.
    const auto extended = [](uint32_t value) { return uint64_t(int64_t(int32_t(value))); };
    const auto address = [](const auto& pointer) { return uint64_t(reinterpret_cast<uintptr_t>(pointer.Get())); };
    // specificColor is left out as in MatchKey, since keys that differ only there are equal and
    // must hash alike.
    for (uint64_t value : {extended(objectColor.value) ^ address(rasterizerOverride), uint64_t(objectColor.present),
                           address(intersectionEdgeEffect), address(intersectionEdgeStyle), layerId,
                           address(layerColor), uint64_t(occludedEdgeColor.present), extended(occludedEdgeColor.value)})
        hash = hash * 37 + value;
    return hash;
}
