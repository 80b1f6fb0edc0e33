#pragma once

#include "host/ZxGiVisualStyleTraits.h"

/// Takes the style that a visual-style object hands over. Lives for one regeneration of its node. Main thread.
class VisualStyleTraits final : public ZxGiVisualStyleTraits {
public:
    VisualStyleTraits() {
        for (int property = 0; property < ZxGiVisualStyle::kPropertyCount; ++property)
            m_style.setOperation(property, 0);
    }
    void setStyle(const ZxGiVisualStyle& style) override { m_style = style; }
    const ZxGiVisualStyle& style() const override { return m_style; }

private:
    ZxGiVisualStyle m_style;
};
