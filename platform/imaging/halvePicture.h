#pragma once

#include "imaging/Image.h"

namespace Imvo {
/// The model of pictures that are made by averaging pixels of this one: bits become levels of grey, their share of
/// ones; entries of a palette colours.
std::shared_ptr<const DataModel> averagedModel(const std::shared_ptr<const DataModel>& model);
/// The picture at half its size, rounded up; each pixel is the average of four. Ink counts for more, or thin lines
/// would be gone after a few halvings.
Image halvePicture(const Image& image, bool isInk);
} // namespace Imvo
