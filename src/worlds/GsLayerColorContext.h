#pragma once

#include "common/GsColorMath.h"
#include "common/GsColorValue.h"
#include "host/ZxDbObjectId.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <mutex>
#include <utility>
#include <vector>

class GsDrawView;

/// How a colour comes about: a first colour, changed by a second one, faded towards the background.
struct GsColorMix {
    enum Mode : uint32_t { kFirst = 0, kMono = 3, kTint = 4, kDesaturate = 5 };

    GsColorValue first;
    uint32_t mode = kFirst;
    GsColorValue second;
    float fade = 1.0f;
    GsRgb background = {};

    bool operator==(const GsColorMix&) const = default;
};

/// The colours that a layer has in each draw view: render nodes of content drawn by layer carry one, and the draw
/// thread asks it for the colour in every frame, so that a layer's new colour rebuilds nothing. Contexts of equal
/// values are shared; the registry that holds them locks itself. Any thread.
class GsLayerColorContext final : public VYR::Objects::ARefCounted {
    VYR_INTERFACE(GsLayerColorContext, VYR::Objects::ARefCounted, L"GsLayerColorContext")

    GsLayerColorContext(uint64_t layer, const GsColorMix& mix, const GsColorValue& color)
        : m_layer(layer), m_mix(mix), m_color(color) {}

    /// The context of a layer for that mix; the layer's colour in the view is the given one. The view may be null.
    static VYR::Objects::AutoPtr<GsLayerColorContext> acquire(uint64_t layer, const GsColorMix& mix,
                                                              const GsColorValue& color, const GsDrawView* view);

    /// The layer has a new colour, in every view or in one; null for a view without a draw view, which shows none.
    static void updateLayerColor(ZxDbObjectId layer, const GsColorValue& color);
    static void updateLayerColorIn(const GsDrawView* view, ZxDbObjectId layer, const GsColorValue& color);
    static void removeLayer(ZxDbObjectId layer);
    /// The view's draw view may be gone already.
    static void removeView(const GsDrawView* view);
    static size_t count();
    /// When a layer last got another colour: pictures older than that are stale.
    static uint64_t colorStamp();

    uint64_t layer() const { return m_layer; }
    const GsColorMix& mix() const { return m_mix; }
    /// The colour in a draw view, with the view's colour for index 7 and its palette, both 0xAARRGGBB. For the draw
    /// thread.
    GsRgb computeColor(const GsDrawView* view, uint32_t foreground, const std::array<uint32_t, 256>* palette) const;

private:
    template <typename Change>
    static void change(ZxDbObjectId layer, Change&& change);
    void setColor(const GsDrawView* view, const GsColorValue& color);
    void setEveryColor(const GsColorValue& color);
    void forgetView(const GsDrawView* view);

    const uint64_t m_layer;
    const GsColorMix m_mix;
    mutable std::mutex m_mutex;
    /// The layer's own colour, and that in views where it was drawn; those are keys only.
    GsColorValue m_color;
    std::vector<std::pair<const GsDrawView*, GsColorValue>> m_viewColors;
};
