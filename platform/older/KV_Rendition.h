#pragma once

#include "older/KV_Camera.h"
#include "older/KV_Renderer.h"
#include "older/KV_Shader.h"

/// State for 2D content, as set.
class KV_Rendition_Data : public KV_Shared_Data {
public:
    KV_Shared_Data* copy() const override { return new KV_Rendition_Data(*this); }

    KV_Renderer renderer;
    KV_Int_Rectangle viewport, hard_clip;
    KV_RGB32 color, background_color, front_color;
    int background_index = 0;
    int handedness = 0;
    KV_Camera camera;
    KV_Shader material;
    KV_Matrix matrix;
};

/// A new reference a call goes to the owner of the content. The last argument of the setters has no effect.
class KV_Rendition : public KV_Handle<KV_Rendition_Data> {
public:
    KV_Rendition() = default;
    /// Empty when the renderer is.
    explicit KV_Rendition(const KV_Renderer& renderer);
    KV_Renderer renderer() const { return get() ? get()->renderer : KV_Renderer(); }
    void set_viewport(const KV_Int_Rectangle& rectangle, bool immediate);
    /// Cut to the renderer's window.
    void set_hard_clip(const KV_Int_Rectangle& rectangle, bool immediate);
    void set_hard_clip_unrestricted(const KV_Int_Rectangle& rectangle, bool immediate);
    void set_color(KV_RGB32 color, bool immediate);
    void set_background_color(KV_RGB32 color, int index, bool immediate);
    void set_front_color(KV_RGB32 color, bool immediate);
    void set_handedness(int handedness, bool immediate);
    void set_camera(const KV_Camera& camera, bool immediate);
    void set_material(const KV_Basic_Material& material);
    void set_matrix(const KV_Matrix& matrix);
    /// What a fresh 2D draw starts from.
    void reset_for_2d();
};
