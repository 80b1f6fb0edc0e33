#pragma once

#include "host/ZxGsDCRect.h"
#include "scene/GsChangeRecord.h"

#include <array>
#include <cstdint>
#include <vector>

/// What of a view must be drawn again: all of it, a render type, rectangles or single nodes. Written by the view, its
/// models and its device, read and cleared by the view's update. Member of GsViewState, main thread.
struct GsViewInvalidation {
    static constexpr uint32_t kRenderTypes = 7;

    struct RenderType {
        bool invalid = true;
        std::vector<ZxGsDCRect> rects;
        std::vector<GsPtr<GsChangeRecord>> changes;
        /// 0: draw everything. 1, 2: nodes older than the last update may be skipped.
        uint32_t state = 0;
        /// Something has drawn itself anew that nobody had changed, maybe for another view: the next frame passes over
        /// nothing. Nobody is asked for that frame, or two windows would ask each other for ever.
        bool hasLostContent = false;

        bool isClean() const noexcept { return !invalid && rects.empty() && changes.empty(); }
        void request(uint32_t state);
        void clear() noexcept;
    };

    bool whole = false;
    std::vector<ZxGsDCRect> rects;
    std::array<RenderType, kRenderTypes> types;

    bool isClean() const noexcept;
    bool hasLostContent() const noexcept;
};

bool isEmpty(const ZxGsDCRect& rect) noexcept;
/// What hosts name may reach as far as numbers do. Nearer, sums with it hold, and it still covers any window.
ZxGsDCRect withinReach(const ZxGsDCRect& rect) noexcept;
bool isSame(const ZxGsDCRect& a, const ZxGsDCRect& b) noexcept;
/// The common part; the empty rectangle when there is none.
ZxGsDCRect intersection(const ZxGsDCRect& a, const ZxGsDCRect& b) noexcept;
void widen(ZxGsDCRect& rect, const ZxGsDCRect& by) noexcept;
ZxGsDCRect moved(const ZxGsDCRect& rect, int32_t dx, int32_t dy) noexcept;
