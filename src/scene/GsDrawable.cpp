/*
 * Destroys a drawable with its last reference, and searches drawable lists by type code, passing
 * over null entries.
 */
#include "scene/GsDrawable.h"

void GsDrawable::release() noexcept {
    if (dropReference())
        delete this;
}

GsDrawable* findDrawableOfType(const GsDrawableList& drawables, uint32_t code) {
    for (const auto& drawable : drawables)
        if (drawable && GsDrawableType::matches(drawable->drawableType(), code))
            return drawable.get();
    return nullptr;
}

// Keeps what found already holds; it must not be the list being searched, as appending could
// invalidate the loop.
void collectDrawablesOfType(const GsDrawableList& drawables, uint32_t code, GsDrawableList& found) {
    for (const auto& drawable : drawables)
        if (drawable && GsDrawableType::matches(drawable->drawableType(), code))
            found.push_back(drawable);
}
