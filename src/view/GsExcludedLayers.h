#pragma once

#include "common/GsChangeCounter.h"
#include "host/ZxDbObjectId.h"

#include <cstdint>
#include <map>
#include <utility>

/// The layers that a view hides, and when each was last hidden or shown again. Member of GsView, main thread.
class GsExcludedLayers {
public:
    void set(ZxDbObjectId layer, bool isExcluded) {
        m_lastAsked = {};
        m_layers[layer] = {isExcluded, GsChangeCounter::next()};
    }
    bool contains(ZxDbObjectId layer) const {
        if (m_layers.empty())
            return false;
        if (m_lastAsked.first != layer || layer.isNull()) {
            const auto found = m_layers.find(layer);
            m_lastAsked = {layer, found != m_layers.end() && found->second.isExcluded};
        }
        return m_lastAsked.second;
    }
    /// 0 for never.
    uint64_t stampOf(ZxDbObjectId layer) const {
        const auto found = m_layers.find(layer);
        return found == m_layers.end() ? 0 : found->second.stamp;
    }
    template <typename F>
    void forEach(F&& f) const {
        for (const auto& [id, layer] : m_layers)
            if (layer.isExcluded)
                f(id);
    }
    /// Shows all again; `tell` hears of those that were hidden.
    template <typename Tell>
    void clear(Tell&& tell) {
        m_lastAsked = {};
        for (auto& [id, layer] : m_layers) {
            if (std::exchange(layer.isExcluded, false))
                tell(id);
            layer.stamp = GsChangeCounter::next();
        }
    }

private:
    struct Layer {
        bool isExcluded;
        uint64_t stamp;
    };
    std::map<ZxDbObjectId, Layer> m_layers;
    mutable std::pair<ZxDbObjectId, bool> m_lastAsked{}; ///< entities ask in turn, most for the same
};
