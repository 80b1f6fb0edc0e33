#pragma once

#include "drawables/attributes/GsAttributes.h"

/// Sets whether what follows is shown: a word of GsAttributeBundle::LayerState.
class GsFlags final : public GsValueAttribute<uint32_t, GsDrawableType::Flags, &GsVisitor::visitFlags> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};
