/*
 * Deletes a drawable when its last reference is dropped, and searches lists by type code.
 */
#include "drawables/GsDrawable.h"

void GsDrawable::release() noexcept {
    if (dropReference())
        delete this;
}

// The first match is returned without a reference of its own.
GsDrawable* findDrawableOfType(const std::vector<GsDrawable*>& drawables, uint32_t code) {
    for (GsDrawable* drawable : drawables)
        if (GsDrawableType::matches(drawable->drawableType(), code))
            return drawable;
    return nullptr;
}

void collectDrawablesOfType(const std::vector<GsDrawable*>& drawables, uint32_t code, std::vector<GsDrawable*>& found) {
    for (GsDrawable* drawable : drawables)
        if (GsDrawableType::matches(drawable->drawableType(), code)) {
            // The caller owes one release for each drawable appended; earlier entries in found
            // stay.
            drawable->addRef();
            found.push_back(drawable);
        }
}
