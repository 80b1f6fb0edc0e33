/*
 * Combines the redraw requests for a view and does the arithmetic on its device rectangles. A
 * render type stays invalid until clear(), and request() settles how much may be skipped
 * meanwhile. Both ends belong to a rectangle, so equal edges still hold a pixel and only crossed
 * ones make it empty.
 */
#include "scene/GsViewInvalidation.h"

#include <algorithm>

// A pending full redraw isn't weakened: with state 0 and invalid set, asking for 1 or 2 leaves 0.
// 2 replaces 1 even then, but 1 doesn't replace 2.
void GsViewInvalidation::RenderType::request(uint32_t wanted) {
    if (wanted == state) {
    } else if (wanted == 1) {
        if (state == 0 && !invalid)
            state = 1;
    } else if (wanted == 2) {
        if (state == 1 || !invalid)
            state = 2;
    } else {
        state = 0;
    }
    invalid = true;
}

void GsViewInvalidation::RenderType::clear() noexcept {
    rects.clear();
    invalid = hasLostContent = false;
}

// Lost content doesn't count here, so it alone leaves the view clean.
bool GsViewInvalidation::isClean() const noexcept {
    return !whole && rects.empty() &&
           std::all_of(types.begin(), types.end(), [](const RenderType& type) { return type.isClean(); });
}

bool GsViewInvalidation::hasLostContent() const noexcept {
    return std::ranges::any_of(types, &RenderType::hasLostContent);
}

ZxGsDCRect withinReach(const ZxGsDCRect& rect) noexcept {
    static constexpr int32_t kFar = 1 << 28;
    const auto near = [](int32_t value) { return std::clamp(value, -kFar, kFar); };
    return {near(rect.left), near(rect.bottom), near(rect.right), near(rect.top)};
}
bool isEmpty(const ZxGsDCRect& rect) noexcept { return rect.left > rect.right || rect.bottom > rect.top; }

bool isSame(const ZxGsDCRect& a, const ZxGsDCRect& b) noexcept {
    return a.left == b.left && a.bottom == b.bottom && a.right == b.right && a.top == b.top;
}

ZxGsDCRect intersection(const ZxGsDCRect& a, const ZxGsDCRect& b) noexcept {
    const ZxGsDCRect common{std::max(a.left, b.left), std::max(a.bottom, b.bottom), std::min(a.right, b.right),
                            std::min(a.top, b.top)};
    // 0 to 10 and 10 to 20 share column 10; 0 to 9 and 10 to 20 give left 10 and right 9, hence
    // the empty rectangle.
    return isEmpty(common) ? ZxGsDCRect() : common;
}

void widen(ZxGsDCRect& rect, const ZxGsDCRect& by) noexcept {
    // Crossed edges would otherwise stretch rect towards places that the other one doesn't cover.
    if (isEmpty(by))
        return;
    rect = {std::min(rect.left, by.left), std::min(rect.bottom, by.bottom), std::max(rect.right, by.right),
            std::max(rect.top, by.top)};
}

ZxGsDCRect moved(const ZxGsDCRect& rect, int32_t dx, int32_t dy) noexcept {
    return isEmpty(rect) ? ZxGsDCRect() : ZxGsDCRect{rect.left + dx, rect.bottom + dy, rect.right + dx, rect.top + dy};
}
