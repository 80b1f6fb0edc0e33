#pragma once

#include "older/KV_Shared_Image.h"
#include "render/Forward.h"

#include <cstdint>

/// Where a picture goes: its upper left corner and size in pixels of the bound target, y down.
struct GsScreenRectangle {
    int32_t x = 0, y = 0, width = 0, height = 0;
};

/// Lays a picture over what is drawn so far; its transparent parts let that through. Of pictures that never change the
/// texture is kept. Draw thread.
void drawRasterAsScreenQuad(VYR::Devices::ADrawContext& context, const KV_Shared_Image& raster,
                            const GsScreenRectangle& place, bool isFixed = false);
/// In its own size.
void drawRasterAsScreenQuad(VYR::Devices::ADrawContext& context, const KV_Shared_Image& raster, int32_t x, int32_t y);
