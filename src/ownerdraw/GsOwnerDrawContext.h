#pragma once

#include "host/OwnerDrawZx3DContext.h"
#include "host/ZxGiVisualStyle.h"
#include "older/KV_Camera.h"
#include "older/KV_Renderer.h"

class GsViewState;

/// What a host's 3D content draws with when it is drawn at once. Lives for that call; main thread.
class GsOwnerDrawContext final : public OwnerDrawZx3DContext {
public:
    explicit GsOwnerDrawContext(GsViewState& view);

    const KV_Renderer& emptyHandle() override;
    KV_Renderer* spareReference() override { return &m_spare; }
    KV_Renderer& emptyReference(KV_Renderer& out) override;
    const ZxGiVisualStyle* visualStyle() override { return &m_style; }
    bool shouldStop() override;
    const KV_Camera* legacyCamera() override;
    bool viewChanged() override;

private:
    GsViewState& m_view;
    const ZxGiVisualStyle m_style;
    KV_Camera m_camera; ///< empty until asked for
    KV_Renderer m_spare;
};
