/*
 * Builds and changes the state that 2D content draws with. The constructor takes the first
 * viewport and clip from the renderer; after that each setter stores its value in the record
 * obtained from `writable()`. On an empty handle the setters do nothing, so callers need not test
 * for one. Nothing is sent to a device here: the values wait in the record until they are read.
 */
#include "older/KV_Rendition.h"

#include <algorithm>

KV_Rendition::KV_Rendition(const KV_Renderer& renderer) {
    if (!renderer)
        return;
    reset(new KV_Rendition_Data);
    const KV_Renderer_Options& options = renderer->options();
    object()->renderer = renderer;
    // Viewport and clip start equal. They are copies, so a later change of the renderer's window
    // does not move them.
    object()->viewport = object()->hard_clip =
        options.uses_local_coordinates ? options.local_extent : options.window_extent();
}

void KV_Rendition::set_viewport(const KV_Int_Rectangle& rectangle, bool) {
    if (*this)
        writable().viewport = rectangle;
}
void KV_Rendition::set_hard_clip(const KV_Int_Rectangle& rectangle, bool immediate) {
    if (!*this)
        return;
    // The limit is the window extent even when the renderer uses local coordinates. Both ends are
    // inclusive: a window of width 100 at 0 spans 0 to 99, so a clip from -5 to 120 becomes 0 to
    // 99. A clip wholly outside comes out with its ends crossed, for example left 150 and right
    // 99.
    const KV_Int_Rectangle window = get()->renderer->options().window_extent();
    set_hard_clip_unrestricted({std::max(rectangle.left, window.left), std::min(rectangle.right, window.right),
                                std::max(rectangle.bottom, window.bottom), std::min(rectangle.top, window.top)},
                               immediate);
}
void KV_Rendition::set_hard_clip_unrestricted(const KV_Int_Rectangle& rectangle, bool) {
    if (*this)
        writable().hard_clip = rectangle;
}
void KV_Rendition::set_color(KV_RGB32 color, bool) {
    if (*this)
        writable().color = color;
}
void KV_Rendition::set_background_color(KV_RGB32 color, int index, bool) {
    if (!*this)
        return;
    KV_Rendition_Data& data = writable();
    data.background_color = color;
    data.background_index = index;
}
void KV_Rendition::set_front_color(KV_RGB32 color, bool) {
    if (*this)
        writable().front_color = color;
}
void KV_Rendition::set_handedness(int handedness, bool) {
    if (*this)
        writable().handedness = handedness;
}
void KV_Rendition::set_camera(const KV_Camera& camera, bool) {
    if (*this)
        writable().camera = camera;
}
void KV_Rendition::set_material(const KV_Basic_Material& material) {
    if (*this)
        writable().material = material;
}
void KV_Rendition::set_matrix(const KV_Matrix& matrix) {
    if (*this)
        writable().matrix = matrix;
}
// Empties the material and the matrix only; colours, clip, viewport and camera stay as they were
// set.
void KV_Rendition::reset_for_2d() {
    if (!*this)
        return;
    KV_Rendition_Data& data = writable();
    data.material.reset();
    data.matrix.reset();
}
