#pragma once

#include "imaging/DataModel.h"

/// Rows as colour words: of all models, and back to those that the library writes (8-bit RGB, palette, grey, bitonal).
namespace Imvo::PixelCodec {
bool knows(const DataModel& model);
/// Also the deeper ones.
bool reads(const DataModel& model);
/// The bytes of a pixel mean the same in both.
bool sameLayout(const DataModel& a, const DataModel& b);
void decode(const DataModel& model, const uint8_t* row, int width, uint32_t* colors);
/// The nearest colour where the model has a table.
void encode(const DataModel& model, const uint32_t* colors, int width, uint8_t* row);
/// Copies pixels as they are, whole bytes or bits.
void copy(const uint8_t* from, int fromX, uint8_t* to, int toX, int count, int bitsPerPixel);
} // namespace Imvo::PixelCodec
