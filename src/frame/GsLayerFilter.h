#pragma once

#include "common/GsRefCounted.h"
#include "render/Forward.h"

#include <cstdint>

/// Hides the content of a layer in all views, or shows it again. Travels to the draw thread, which alone changes the
/// set of hidden layers.
class GsLayerFilterPacket final : public GsRefCounted {
public:
    enum Kind : uint32_t { kInsert = 0, kRemove = 1 };

    GsLayerFilterPacket(Kind kind, int64_t layerId) : m_kind(kind), m_layerId(layerId) {}
    /// Draw thread.
    void apply() const;
    /// Nothing without a draw thread.
    static void post(Kind kind, int64_t layerId);

private:
    const Kind m_kind;
    const int64_t m_layerId;
};

/// Changes with the set of hidden layers: pictures that were kept from before are stale. Draw thread.
uint64_t layerFilterStamp();
/// Whether the node's layer is filtered out of all views. Any thread.
bool isOnFilteredLayer(VYR::Graphics::ARenderNode* node);
/// Whether a pick can meet a child, or a child of a group below it: one that isn't hidden.
bool hasPickableChild(VYR::Graphics::ARenderNode* node);
