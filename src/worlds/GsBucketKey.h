#pragma once

#include "render/scene/BaseBucketKey.h"

#include <cstdint>

/// What a render item is drawn with besides effect and style graph: items that differ in any of it are never merged,
/// and agents read it back from here. Made from a node's attachments; draw thread.
class GsBucketKey final : public VYR::Graphics::BaseBucketKey {
    VYR_INTERFACE(GsBucketKey, BaseBucketKey, L"GsBucketKey")
    GsBucketKey() = default;
    GsBucketKey(VYR::Graphics::ARenderNode* node, VYR::Devices::IRenderItem* item);

    bool MatchKey(const BaseBucketKey* other) const override;
    BaseBucketKey* CreateKey(VYR::Graphics::ARenderNode* node, VYR::Devices::IRenderItem* item) override;
    BaseBucketKey* NewKey() override;
    uint64_t HashCode() const override;

    /// 0xAARRGGBB, or nothing attached.
    struct Color {
        uint32_t value = 0;
        bool present = false;
        bool operator==(const Color&) const = default;
    };
    VYR::Objects::AutoPtr<VYR::Objects::ARefCounted> rasterizerOverride;
    Color objectColor;
    VYR::Objects::AutoPtr<VYR::Objects::ARefCounted> intersectionEdgeEffect, intersectionEdgeStyle;
    uint64_t layerId = 0;
    VYR::Objects::AutoPtr<VYR::Objects::ARefCounted> layerColor;
    Color occludedEdgeColor;
    /// Takes no part in comparisons: the key kept for a bucket supplies it.
    uint32_t specificColor = 0;
};
