#pragma once

#include "common/GsBounds.h"
#include "host/OwnerDrawContext.h"
#include "older/KV_Rendition.h"
#include "older/szb_render_stack.h"
#include "ownerdraw/OwnerDrawTargetInfo.h"

#include <memory>
#include <mutex>
#include <optional>

namespace VYR::Graphics {
class ARenderNode;
}

/// What a host's 2D content draws with. There is one context for each way to draw, and it serves one draw at a time.
/// Draw thread.
class Gs2dOwnerDrawBaseContext : public OwnerDrawContext {
public:
    Gs2dOwnerDrawBaseContext(const Gs2dOwnerDrawBaseContext&) = delete;

    KV_Renderer renderer() override { return m_renderer; }
    KV_Rendition rendition() override { return m_rendition; }
    KV_Handle<KV_Font_Engine> fontEngine() override { return m_fontEngine; }
    /// The identity outside a draw.
    ZxGeMatrix3d worldToDeviceMatrix() override;
    KV_Camera camera() override;
    KV_Int_Rectangle deviceViewport() override;
    uint64_t viewInvalidationStamp() override;
    bool isViewInteractive() override;
    void forcePlainDepthTarget() override;

    /// False when the older library lacks something: then the owner must not draw, and the draw isn't ended.
    bool beginDraw(const OwnerDrawTargetInfo& target, const GsBounds& bounds, VYR::Devices::ADrawContext& context,
                   const VYR::Graphics::ARenderNode* node);
    virtual void endDraw();

protected:
    Gs2dOwnerDrawBaseContext() = default;
    ~Gs2dOwnerDrawBaseContext() = default;

    /// Makes those of renderer, rendition and font engine that are missing.
    virtual void prepare() = 0;
    virtual void startTarget(const OwnerDrawTargetInfo& target) = 0;

    std::optional<OwnerDrawTargetInfo> m_target;
    GsBounds m_bounds;
    VYR::Devices::ADrawContext* m_drawContext = nullptr;
    KV_Renderer m_renderer;
    KV_Rendition m_rendition;
    KV_Handle<KV_Font_Engine> m_fontEngine;

private:
    void setUpRendition(const VYR::Graphics::ARenderNode* node);
};

/// Draws nowhere: for owners that make a picture or a list of hits themselves.
class Gs2dOwnerDrawNullContext final : public Gs2dOwnerDrawBaseContext {
public:
    static Gs2dOwnerDrawNullContext& instance();

private:
    void prepare() override;
    void startTarget(const OwnerDrawTargetInfo& target) override;
};

/// Draws into a picture of the size of the target, which then goes into the frame.
class Gs2dOwnerDrawSzbContext final : public Gs2dOwnerDrawBaseContext {
public:
    static Gs2dOwnerDrawSzbContext& instance();
    void endDraw() override;

private:
    void prepare() override;
    void startTarget(const OwnerDrawTargetInfo& target) override;

    szb_render_stack m_stack;
    std::unique_lock<std::mutex> m_lock; ///< from the beginning of a draw to its end
};

/// Ends a draw that could be begun.
class GsOwnerDrawScope {
public:
    template <typename... Arguments>
    explicit GsOwnerDrawScope(Gs2dOwnerDrawBaseContext& context, Arguments&&... arguments)
        : m_context(context), m_begun(context.beginDraw(arguments...)) {}
    ~GsOwnerDrawScope() {
        if (m_begun)
            m_context.endDraw();
    }
    GsOwnerDrawScope(const GsOwnerDrawScope&) = delete;
    explicit operator bool() const { return m_begun; }

private:
    Gs2dOwnerDrawBaseContext& m_context;
    const bool m_begun;
};
