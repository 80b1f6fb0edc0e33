/*
 * Reads colours out of a picture. Both public ways go through shown, which turns places from 0 to
 * 1 into texels and blends four of them when the picture is smooth; texel then decides what lies
 * beyond the edges. sample adds the step from display colour to linear.
 */
#include "raytracer/ShaderValues.h"

#include <algorithm>
#include <cmath>

namespace lxi {

using VYR::Objects::float4;

Texture::Texture(int width, int height, std::vector<std::uint32_t> pixels, bool smooth, int beyondU, int beyondV)
    : m_width(width), m_height(height), m_pixels(std::move(pixels)), m_smooth(smooth), m_beyondU(beyondU),
      m_beyondV(beyondV) {
    // A picture without size or with too few words becomes a single clear black texel, so texel
    // never has to handle an empty one.
    if (width <= 0 || height <= 0 || m_pixels.size() < std::size_t(width) * std::size_t(height)) {
        m_width = m_height = 1;
        m_pixels = {0};
    }
}

float4 Texture::texel(int x, int y) const {
    const auto inside = [](int at, int size, int beyond) {
        const auto wrapped = [&](int length) { return (at % length + length) % length; };
        if (beyond == kRepeated)
            return wrapped(size);
        // The picture and its mirror image make a period of twice the size. With a size of 4,
        // place 4 gives 3, place 5 gives 2, and -1 wraps to 7 and gives 0.
        if (beyond == kMirrored)
            return std::min(wrapped(2 * size), 2 * size - 1 - wrapped(2 * size));
        return std::clamp(at, 0, size - 1);
    };
    const int column = inside(x, m_width, m_beyondU), row = inside(y, m_height, m_beyondV);
    // The place was clamped above, so a difference shows that it lay outside.
    if ((m_beyondU == kNothing && column != x) || (m_beyondV == kNothing && row != y))
        return {};
    const std::uint32_t word = m_pixels[std::size_t(row) * std::size_t(m_width) + std::size_t(column)];
    return float4(float(word & 255), float(word >> 8 & 255), float(word >> 16 & 255), float(word >> 24)) * (1 / 255.0f);
}

float4 Texture::shown(float u, float v) const {
    if (!std::isfinite(u) || !std::isfinite(v) || std::abs(u) > 1e6f || std::abs(v) > 1e6f)
        return {};
    const float x = u * float(m_width), y = v * float(m_height);
    if (!m_smooth)
        return texel(int(std::floor(x)), int(std::floor(y)));
    // Texel centres lie at halves. With a width of 4, u = 0.5 gives x = 2, left = 1 and across =
    // 0.5: texels 1 and 2 count alike.
    const float left = std::floor(x - 0.5f), top = std::floor(y - 0.5f);
    const float across = x - 0.5f - left, down = y - 0.5f - top;
    const int column = int(left), row = int(top);
    return (texel(column, row) * (1 - across) + texel(column + 1, row) * across) * (1 - down) +
           (texel(column, row + 1) * (1 - across) + texel(column + 1, row + 1) * across) * down;
}

void Texture::sample(float u, float v, Vec3f& color, float& alpha) const {
    const float4 read = shown(u, v);
    // Alpha is a share and not a colour, so it stays as it is.
    color = {std::pow(read.x, 2.2f), std::pow(read.y, 2.2f), std::pow(read.z, 2.2f)};
    alpha = read.w;
}

} // namespace lxi
