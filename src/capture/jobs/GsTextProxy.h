#pragma once

#include "capture/jobs/GsRegenProxy.h"
#include "capture/shells/makeTristrip.h"
#include "capture/text/GsTypefaceText.h"

/// A text in a typeface whose characters are laid out later. Filled on the main thread, expanded on any other.
class GsTextProxy final : public GsRegenProxy {
public:
    GsTextProxy(GsTypefaceText text, GsFaceLook look) : m_text(std::move(text)), m_look(std::move(look)) {
        m_look.figure.curvePieceKind = GsFigureState::kGlyph;
    }
    void expand(GsDrawableList& drawables) override;

private:
    const GsTypefaceText m_text;
    GsFaceLook m_look;
};
