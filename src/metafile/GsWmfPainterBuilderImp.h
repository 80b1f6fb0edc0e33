#pragma once

#include "common/GsSlot.h"
#include "host/GsWmfPainterBuilder.h"
#include "metafile/ZxWmfRenderNodePainter.h"

#include <optional>

/// Makes painters for one output after the other. Main thread.
class GsWmfPainterBuilderImp final : public GsWmfPainterBuilder {
public:
    GsWmfPainterBuilderImp() = default;
    GsWmfPainterBuilderImp(const GsWmfPainterBuilderImp&) = delete;

    void prepare(const WmfPaintParameters& parameters) override;
    /// Null without a node, or for a view that isn't shown.
    ZxWmfPainter* createPainter(ZxGsNode* node) override;
    void destroyPainter(ZxWmfPainter* painter) override { delete painter; }

private:
    WmfPaintParameters m_parameters;
    std::optional<WmfOutput> m_output;
};

inline constinit GsSlot<GsWmfPainterBuilderImp> metafilePainterBuilder{GsSlotLife::Kernel};
