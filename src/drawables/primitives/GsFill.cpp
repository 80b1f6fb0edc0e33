/*
 * Takes a fill's bounds from two opposite corners of its box; an empty box leaves them cleared.
 */
#include "drawables/primitives/GsFill.h"

void GsFill::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    const VYR::Objects::SBox3& box = m_fill->bounds();
    if (box.IsEmpty())
        return;
    bounds.add(box.mMin.x, box.mMin.y, box.mMin.z);
    bounds.add(box.mMax.x, box.mMax.y, box.mMax.z);
}
