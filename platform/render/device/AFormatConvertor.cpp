/*
 * Maps pixel formats to their OpenGL formats, component type and byte size, and packs a float
 * colour into the bytes of one pixel. FloatToFormat chooses the order of components, Scaled and
 * Half turn each float into an integer or a 16-bit float, and Store copies the result out. The
 * packed layout has to match what FindFormat tells OpenGL for the same format, so the two switches
 * must be changed together.
 */
#include "render/device/IImage.h"
#include "render/opengl/GLFormats.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace VYR::Devices {

GLFormat FindFormat(EFormat format) {
    switch (format) {
    case kDepth24:
        // Pixels carry depth alone as one float, so 4 is the size of that float and not of the
        // stored texel with its stencil.
        return {GL_DEPTH24_STENCIL8, GL_DEPTH_COMPONENT, GL_FLOAT, 4, false, false};
    case kDepth32f:
        return {GL_DEPTH32F_STENCIL8, GL_DEPTH_COMPONENT, GL_FLOAT, 4, false, false};
    case kRed8:
    case kMask8:
    case kGrey8:
        return {GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1, true, true};
    case kGrey16f:
        return {GL_R16F, GL_RED, GL_HALF_FLOAT, 2, true, true};
    case kGrey16:
        return {GL_R16, GL_RED, GL_UNSIGNED_SHORT, 2, true, true};
    case kBgr5a1:
        return {GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, 2, false, false};
    case kBgr565:
        return {GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, 2, false, false};
    case kGrey32f:
        return {GL_R32F, GL_RED, GL_FLOAT, 4, true, true};
    case kRg16:
        return {GL_RG16, GL_RG, GL_UNSIGNED_SHORT, 4, false, true};
    case kRgba8:
        return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 4, false, true};
    case kRgb10a2:
        return {GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV, 4, false, true};
    case kBgra8:
        // Stored like kRgba8; only the byte order of the pixels handed over differs.
        return {GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE, 4, false, true};
    case kBgr8:
        return {GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE, 3, false, false};
    case kRgb8:
        return {GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE, 3, false, false};
    case kRgba16f:
        return {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 8, false, true};
    case kRgba16:
        return {GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT, 8, false, true};
    case kRgb32f:
        return {GL_RGB32F, GL_RGB, GL_FLOAT, 12, false, false};
    case kRg32f:
        return {GL_RG32F, GL_RG, GL_FLOAT, 8, false, true};
    case kRgba32f:
        return {GL_RGBA32F, GL_RGBA, GL_FLOAT, 16, false, true};
    default:
        if (format >= kFirstPlainRgba8 && format <= kLastPlainRgba8)
            return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, 4, false, true};
        return {};
    }
}

int AFormatConvertor::BytesPerPixel(EFormat format) { return FindFormat(format).bytes; }

namespace {

std::uint32_t Scaled(float value, std::uint32_t top) {
    // The negated test also sends NaN to 0. Values above 1 are cut: with top 31, 0.5 gives 16 and
    // 2.0 gives 31.
    if (!(value > 0))
        return 0;
    return static_cast<std::uint32_t>(std::lround(std::min(value, 1.0f) * static_cast<float>(top)));
}

// Rebiases the exponent from 127 to 15 and rounds the mantissa from 23 bits to 10, so 1.0 becomes
// 0x3C00.
std::uint16_t Half(float value) {
    const auto bits = std::bit_cast<std::uint32_t>(value);
    const std::uint32_t sign = bits >> 16 & 0x8000;
    const int exponent = static_cast<int>(bits >> 23 & 0xFF) - 127 + 15;
    std::uint32_t mantissa = bits & 0x7FFFFF;
    // Infinity keeps its sign; a NaN stays a NaN through bit 0x200 but loses its payload.
    if ((bits & 0x7F800000) == 0x7F800000)
        return static_cast<std::uint16_t>(sign | 0x7C00 | (mantissa ? 0x200 : 0));
    if (exponent >= 31)
        return static_cast<std::uint16_t>(sign | 0x7C00);
    // Too small for a normal half: the hidden leading 1 is made explicit and shifted down with
    // rounding. For 2^-24 the exponent is -9 and the shift 23, which leaves 1. Below 2^-25 only
    // the sign remains.
    if (exponent <= 0) {
        if (exponent < -10)
            return static_cast<std::uint16_t>(sign);
        mantissa |= 0x800000;
        const int shift = 14 - exponent;
        return static_cast<std::uint16_t>(sign | ((mantissa + (1u << (shift - 1))) >> shift));
    }
    // A carry out of the mantissa rightly raises the exponent.
    return static_cast<std::uint16_t>(sign +
                                      ((static_cast<std::uint32_t>(exponent) << 10) + ((mantissa + 0x1000) >> 13)));
}

// Copies bytes because the pixel need not be aligned for T. Callers name T, since it decides how
// many bytes are written.
template <class T>
void Store(void* pixel, std::initializer_list<T> values) {
    std::memcpy(pixel, values.begin(), values.size() * sizeof(T));
}

} // namespace

void AFormatConvertor::FloatToFormat(const float c[4], EFormat format, void* pixel) {
    const auto byte = [&](int i) { return static_cast<std::uint8_t>(Scaled(c[i], 255)); };
    const auto word = [&](int i) { return static_cast<std::uint16_t>(Scaled(c[i], 65535)); };
    switch (format) {
    case kRed8:
    case kMask8:
    case kGrey8:
        return Store<std::uint8_t>(pixel, {byte(0)});
    case kGrey16f:
        return Store<std::uint16_t>(pixel, {Half(c[0])});
    case kGrey16:
        return Store<std::uint16_t>(pixel, {word(0)});
    case kDepth24:
    case kDepth32f:
    case kGrey32f:
        // Unlike the integer formats, floats are stored without a clamp to 0..1.
        return Store<float>(pixel, {c[0]});
    case kBgr5a1:
        // Alpha has a single bit, which is set from 0.5 upwards.
        return Store<std::uint16_t>(pixel, {static_cast<std::uint16_t>(Scaled(c[3], 1) << 15 | Scaled(c[0], 31) << 10 |
                                                                       Scaled(c[1], 31) << 5 | Scaled(c[2], 31))});
    case kBgr565:
        // Green has 6 bits, so pure green gives 63 << 5 = 0x07E0.
        return Store<std::uint16_t>(
            pixel, {static_cast<std::uint16_t>(Scaled(c[0], 31) << 11 | Scaled(c[1], 63) << 5 | Scaled(c[2], 31))});
    case kRg16:
        return Store<std::uint16_t>(pixel, {word(0), word(1)});
    case kRgb10a2:
        return Store<std::uint32_t>(
            pixel, {Scaled(c[0], 1023) | Scaled(c[1], 1023) << 10 | Scaled(c[2], 1023) << 20 | Scaled(c[3], 3) << 30});
    case kBgra8:
        return Store<std::uint8_t>(pixel, {byte(2), byte(1), byte(0), byte(3)});
    case kBgr8:
        return Store<std::uint8_t>(pixel, {byte(2), byte(1), byte(0)});
    case kRgb8:
        return Store<std::uint8_t>(pixel, {byte(0), byte(1), byte(2)});
    case kRgba16f:
        return Store<std::uint16_t>(pixel, {Half(c[0]), Half(c[1]), Half(c[2]), Half(c[3])});
    case kRgba16:
        return Store<std::uint16_t>(pixel, {word(0), word(1), word(2), word(3)});
    case kRgb32f:
        return Store<float>(pixel, {c[0], c[1], c[2]});
    case kRgba32f:
        return Store<float>(pixel, {c[0], c[1], c[2], c[3]});
    default:
        // kRgba8 and the plain RGBA formats end here; a format of another size leaves the pixel
        // untouched.
        if (BytesPerPixel(format) == 4)
            Store<std::uint8_t>(pixel, {byte(0), byte(1), byte(2), byte(3)});
    }
}

} // namespace VYR::Devices
