#pragma once

#include "capture/QorDrawState.h"
#include "host/ZxGiContext.h"

/// The surroundings of a draw adapter, as entities may ask for them. Part of its adapter, main thread.
class QorContext final : public ZxGiContext {
public:
    QorContext(const QorDrawState& draw, bool isViewport) : m_draw(draw), m_isViewport(isViewport) {}

    ZxDbDatabase* database() const override;
    ZxGiGraphicsKernel* graphicsKernel() const override;
    bool isNested() const override { return m_draw.nesting > 1; }
    bool isViewDrawable() const override;

private:
    const QorDrawState& m_draw;
    const bool m_isViewport;
};
