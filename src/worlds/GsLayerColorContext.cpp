/*
 * Shares colour contexts among the render nodes of a layer and works out the final colour from
 * them. acquire finds the context for a layer and mix in one registry or makes it. Changes of a
 * layer's colour run through all its contexts and then move the stamp on. computeColor reads the
 * colour for a view and applies the mix to it.
 */
#include "worlds/GsLayerColorContext.h"

#include "common/GsChangeCounter.h"

#include <algorithm>
#include <unordered_map>

using VYR::Objects::AutoPtr;

namespace {

/// All contexts by layer. A layer has few: one for each way in which styles change its colour.
struct Registry {
    using Contexts = std::vector<AutoPtr<GsLayerColorContext>>;
    // Guards the map, count and limit. Where a context's own mutex is needed too, this one is
    // taken first; colorStamp is atomic and read without it.
    std::mutex mutex;
    std::unordered_map<uint64_t, Contexts> layers;
    std::atomic<uint64_t> colorStamp{0};
    size_t count = 0;
    size_t limit = 10000;

    /// Drops what no render node carries any more. The others must stay: they follow their layers.
    void purge() {
        count = 0;
        for (auto layer = layers.begin(); layer != layers.end();) {
            // A count of 1 is the registry's own reference.
            std::erase_if(layer->second, [](const auto& context) { return context->RefCount() == 1; });
            count += layer->second.size();
            layer = layer->second.empty() ? layers.erase(layer) : std::next(layer);
        }
        // With 9000 left, a limit of 10000 becomes 18000; with 3000 left it stays. Otherwise a
        // registry full of contexts in use would be purged at each new one.
        limit = std::max(limit, 2 * count);
    }
};
Registry& registry() {
    static Registry instance;
    return instance;
}

} // namespace

AutoPtr<GsLayerColorContext> GsLayerColorContext::acquire(uint64_t layer, const GsColorMix& mix,
                                                          const GsColorValue& color, const GsDrawView* view) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    // The same layer and mix share a context, so the colour given here for the view also reaches
    // the nodes that carry it already.
    if (const auto known = all.layers.find(layer); known != all.layers.end())
        for (const AutoPtr<GsLayerColorContext>& candidate : known->second)
            if (candidate->m_mix == mix) {
                candidate->setColor(view, color);
                return candidate;
            }
    if (all.count + 1 >= all.limit)
        all.purge();
    AutoPtr<GsLayerColorContext> made = new GsLayerColorContext(layer, mix, color);
    made->setColor(view, color);
    all.layers[layer].push_back(made);
    ++all.count;
    return made;
}

template <typename Change>
void GsLayerColorContext::change(ZxDbObjectId layer, Change&& change) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    const auto known = all.layers.find(layer.value());
    if (known == all.layers.end())
        return;
    for (const AutoPtr<GsLayerColorContext>& context : known->second)
        change(*context);
    // Moved on last, so that whoever sees the new stamp finds the new colours. A layer without
    // contexts leaves it as it was.
    all.colorStamp = GsChangeCounter::next();
}

void GsLayerColorContext::updateLayerColor(ZxDbObjectId layer, const GsColorValue& color) {
    change(layer, [&](GsLayerColorContext& context) { context.setEveryColor(color); });
}

void GsLayerColorContext::updateLayerColorIn(const GsDrawView* view, ZxDbObjectId layer, const GsColorValue& color) {
    change(layer, [&](GsLayerColorContext& context) { context.setColor(view, color); });
}

uint64_t GsLayerColorContext::colorStamp() { return registry().colorStamp; }

void GsLayerColorContext::removeLayer(ZxDbObjectId layer) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    if (const auto known = all.layers.find(layer.value()); known != all.layers.end()) {
        // Subtracted before erase, which destroys the vector. Contexts that are held elsewhere
        // live on, but changes of the layer no longer reach them.
        all.count -= known->second.size();
        all.layers.erase(known);
    }
}

void GsLayerColorContext::removeView(const GsDrawView* view) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    // Views are told apart by address alone, so an entry left behind would give its colour to a
    // later view at the same address.
    for (auto& [layer, contexts] : all.layers)
        for (const AutoPtr<GsLayerColorContext>& context : contexts)
            context->forgetView(view);
}

size_t GsLayerColorContext::count() {
    const std::lock_guard lock(registry().mutex);
    return registry().count;
}

void GsLayerColorContext::setColor(const GsDrawView* view, const GsColorValue& color) {
    // Without a view nothing is stored; m_color goes on serving the views that have no entry.
    if (!view)
        return;
    const std::lock_guard lock(m_mutex);
    for (auto& [known, present] : m_viewColors)
        if (known == view) {
            present = color;
            return;
        }
    m_viewColors.emplace_back(view, color);
}

void GsLayerColorContext::setEveryColor(const GsColorValue& color) {
    const std::lock_guard lock(m_mutex);
    m_color = color;
    // Replaces what single views had, so a colour for one view has to be set after this to last.
    for (auto& [view, present] : m_viewColors)
        present = color;
}

void GsLayerColorContext::forgetView(const GsDrawView* view) {
    const std::lock_guard lock(m_mutex);
    std::erase_if(m_viewColors, [view](const auto& entry) { return entry.first == view; });
}

GsRgb GsLayerColorContext::computeColor(const GsDrawView* view, uint32_t foreground,
                                        const std::array<uint32_t, 256>* palette) const {
    GsColorValue layerColor;
    {
        // The colour is copied out, so the lock isn't held while the mix is worked out.
        const std::lock_guard lock(m_mutex);
        const auto known = std::ranges::find(m_viewColors, view, &std::pair<const GsDrawView*, GsColorValue>::first);
        layerColor = known != m_viewColors.end() ? known->second : m_color;
    }
    const auto resolve = [&](GsColorValue color) -> GsRgb {
        if (color.kind == GsColorValue::kByLayer)
            color = layerColor;
        // Red 255, green 128 and blue 0 are packed as 0xFF8000.
        if (color.kind != GsColorValue::kIndexed)
            return unpackRgb(uint32_t(color.red()) << 16 | uint32_t(color.green()) << 8 | color.blue());
        // Index 7 is taken before the palette is looked at, so it follows the foreground that the
        // caller passes.
        if (color.index() == 7)
            return unpackRgb(foreground);
        // Without a palette, or with an index beyond its end, the result is {1, 1, 1}.
        return palette && color.index() < palette->size() ? unpackRgb((*palette)[color.index()]) : GsRgb{1, 1, 1};
    };

    // Mono takes the second colour in place of the first, while a tint needs both. The fade comes
    // last, so that it works on the finished mix.
    GsRgb color = m_mix.mode == GsColorMix::kMono ? resolve(m_mix.second) : resolve(m_mix.first);
    if (m_mix.mode == GsColorMix::kTint)
        color = cachedTintedColor(color, resolve(m_mix.second));
    else if (m_mix.mode == GsColorMix::kDesaturate)
        color = cachedDesaturatedColor(color);
    blendColor(m_mix.fade, m_mix.background, color);
    return color;
}
