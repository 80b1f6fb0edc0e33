/*
 * Collects changes to a view's style under a lock; sync hands them to the draw thread in one step.
 */
#include "frame/GsDrawSceneStyle.h"

#include "common/GsChangeCounter.h"

void GsDrawSceneStyle::setBackground(const GsBackgroundLook& background, const std::array<float, 4>& color) {
    edit([&](Data& data) {
        data.background = background;
        data.backgroundColor = color;
    });
}

void GsDrawSceneStyle::setShadowPlaneHeight(double height) {
    edit([&](Data& data) { data.shadowPlaneOffset = float(height); });
}

void GsDrawSceneStyle::sync() {
    const std::lock_guard lock(m_mutex);
    // Edits that cancel each other out end here: the flag is cleared, but the stamp stays.
    if (!std::exchange(m_edited, false) || m_pending == m_current)
        return;
    m_current = m_pending;
    m_stamp = GsChangeCounter::next();
}
