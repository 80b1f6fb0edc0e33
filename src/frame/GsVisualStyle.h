#pragma once

#include "frame/GsVisualStyleEx.h"
#include "frame/GsVisualStyleProps.h"

/// A whole visual style: properties and their extension.
class GsVisualStyle : public GsVisualStyleProps {
public:
    GsVisualStyleEx ex;
};
