#pragma once

#include "styles/GsVisualStyleEx.h"
#include "styles/GsVisualStyleProps.h"

/// A whole visual style: properties and their extension.
class GsVisualStyle : public GsVisualStyleProps {
public:
    GsVisualStyleEx ex;
};
