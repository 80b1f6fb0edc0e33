/*
 * Translates between the host's two colour classes and GsColorValue, choosing by colour method in
 * one direction and by kind in the other. Both host classes go through the one convert() template;
 * convertCmColor() first picks out the two indices that carry a special meaning there. On the way
 * back, a kind without a case gives a colour as its constructor leaves it.
 */
#include "common/GsHostColors.h"

#include "host/ZxCmColor.h"

#include <algorithm>

using Method = ZxCmEntityColor::Method;

namespace {
// By layer and by block set the kind alone, so the rest of the value stays as the caller passed
// it; the other methods replace the whole value.
template <class Color>
void convert(GsColorValue& out, const Color& color) {
    switch (color.colorMethod()) {
    case Method::byLayer:
        out.kind = GsColorValue::kByLayer;
        break;
    case Method::byBlock:
        out.kind = GsColorValue::kByBlock;
        break;
    case Method::trueColor:
        out = GsColorValue::trueColor(color.red(), color.green(), color.blue());
        break;
    case Method::index:
        // Indices above 255 are clamped: 300 becomes 255.
        out = GsColorValue::indexed(std::min<uint16_t>(color.colorIndex(), 255));
        break;
    default:
        out = GsColorValue::none();
    }
}
} // namespace

void convertEntityColor(GsColorValue& out, const ZxCmEntityColor& color) { convert(out, color); }

ZxCmEntityColor entityColor(const GsColorValue& color) {
    ZxCmEntityColor result;
    switch (color.kind) {
    case GsColorValue::kByBlock:
        result.setColorMethod(Method::byBlock);
        break;
    case GsColorValue::kByLayer:
        result.setColorMethod(Method::byLayer);
        break;
    case GsColorValue::kIndexed:
        result.setColorIndex(color.index());
        break;
    case GsColorValue::kTrueColor:
        result.setRGB(color.red(), color.green(), color.blue());
        break;
    }
    return result;
}

void convertCmColor(GsColorValue& out, const ZxCmColor& color) {
    const bool indexed = color.colorMethod() == Method::index;
    if (indexed && color.colorIndex() == 0)
        out.kind = GsColorValue::kByBlock;
    else if (indexed && color.colorIndex() == 256)
        out.kind = GsColorValue::kByLayer;
    else
        convert(out, color);
}

void colorValueToCmColor(const GsColorValue& value, ZxCmColor& out) {
    // Clears what the caller's colour held before, since a kind without a case writes nothing
    // more.
    out = ZxCmColor();
    switch (value.kind) {
    case GsColorValue::kByBlock:
        out.setColorMethod(Method::byBlock);
        break;
    case GsColorValue::kByLayer:
        out.setColorMethod(Method::byLayer);
        break;
    case GsColorValue::kIndexed:
        out.setColorIndex(value.index());
        break;
    case GsColorValue::kTrueColor:
        out.setRGB(value.red(), value.green(), value.blue());
        break;
    }
}
