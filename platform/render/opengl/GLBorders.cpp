#include "render/opengl/GLBorders.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

namespace {

using Graphics::PolygonClip;

// Rows of one height, each with the sides that a level line there may pass: their lower and upper end, where they would
// cross the origin's height, and how far they go to the right with each step up. What passes an odd number of them is
// inside.
std::vector<float4> Described(const PolygonClip& boundary, const double2& origin) {
    constexpr std::size_t kMostRows = 256;
    constexpr float kRounded = 0.01f; // of a row
    std::vector<float4> sides;
    float low = HUGE_VALF, high = -HUGE_VALF;
    for (std::size_t i = 0; i < boundary.Sides().size(); i += 2) {
        double2 a = boundary.Sides()[i] - origin, b = boundary.Sides()[i + 1] - origin;
        if (a.y > b.y)
            std::swap(a, b);
        const double slope = (b.x - a.x) / (b.y - a.y);
        if (a.y == b.y)
            continue;
        sides.emplace_back(static_cast<float>(a.y), static_cast<float>(b.y), static_cast<float>(a.x - a.y * slope),
                           static_cast<float>(slope));
        low = std::min(low, sides.back().x);
        high = std::max(high, sides.back().y);
    }
    const std::size_t rows = std::clamp<std::size_t>(sides.size() / 4, 1, kMostRows);
    const float perUnit = static_cast<float>(rows) / (high - low);
    std::vector<float4> out(1 + rows);
    out[0] = {low, perUnit, static_cast<float>(rows - 1), boundary.IsInverted() ? 1.0f : 0.0f};
    for (std::size_t row = 0; row < rows; ++row) {
        out[1 + row].x = static_cast<float>(out.size());
        std::ranges::copy_if(sides, std::back_inserter(out), [&](const float4& side) {
            return (side.x - low) * perUnit <= static_cast<float>(row + 1) + kRounded &&
                   (side.y - low) * perUnit >= static_cast<float>(row) - kRounded;
        });
        out[1 + row].y = static_cast<float>(out.size());
    }
    return out;
}

} // namespace

std::optional<SBox2> GLBorders::RectangleOf(const PolygonClip& boundary, const View& view) {
    constexpr double kNothing = 0.01; // pixels
    const std::vector<double2>& sides = boundary.Sides();
    const Matrix4<double> toClip = boundary.FromPlane() * view.toClip;
    const auto& m = toClip.m;
    const bool isPlan =
        view.isParallel && std::hypot(m[2][0], m[2][1]) < 1e-9 * (std::abs(m[0][0]) + std::abs(m[1][0]));
    if (!isPlan || boundary.IsInverted() || sides.size() != 8)
        return std::nullopt;
    const double width = view.window.maxX - view.window.minX, height = view.window.maxY - view.window.minY;
    double2 low(HUGE_VAL, HUGE_VAL), high(-HUGE_VAL, -HUGE_VAL), last;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const double4 seen = toClip.Transform(double4(sides[i].x, sides[i].y, 0, 1));
        const double2 at(view.window.minX + (1 + seen.x) / 2 * width, view.window.minY + (1 - seen.y) / 2 * height);
        if (i % 2 && std::abs(at.x - last.x) > kNothing && std::abs(at.y - last.y) > kNothing)
            return std::nullopt;
        last = at;
        low = {std::min(low.x, at.x), std::min(low.y, at.y)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y)};
    }
    // Those whose middle lies within it.
    const auto pixel = [](double place) { return static_cast<float>(std::ceil(std::clamp(place, -1e6, 1e6) - 0.5)); };
    return SBox2{pixel(low.x), pixel(low.y), pixel(high.x), pixel(high.y)};
}

bool GLBorders::AreFarWithin(const Graphics::PenBorder& border, SBox3 lines, double reach, const View& view) {
    const Matrix4<double> toClip = border.Clip->FromPlane() * view.toClip;
    const double width = (view.window.maxX - view.window.minX) / 2, height = (view.window.maxY - view.window.minY) / 2;
    const double2 right(toClip.m[0][0] * width, toClip.m[0][1] * height),
        up(toClip.m[1][0] * width, toClip.m[1][1] * height);
    const double area = std::abs(right.x * up.y - right.y * up.x);
    if (!view.isParallel || area == 0)
        return false;
    lines.TransformAndRebox(border.ToPlane);
    return border.Clip->KeepsBox(lines, reach * std::hypot(Length(right), Length(up)) / area);
}

// Where one sees the plane in the middle of the view, but not far from the boundary.
double2 GLBorders::OriginOf(const PolygonClip& boundary, const Matrix4<double>& toClip) {
    const auto& m = toClip.m;
    const double turn = m[0][0] * m[1][1] - m[1][0] * m[0][1];
    const double2 middle((m[1][0] * m[3][1] - m[3][0] * m[1][1]) / turn,
                         (m[3][0] * m[0][1] - m[0][0] * m[3][1]) / turn);
    const auto [left, right] = std::ranges::minmax(boundary.Sides(), {}, &double2::x);
    const auto [low, high] = std::ranges::minmax(boundary.Sides(), {}, &double2::y);
    if (!std::isfinite(middle.x) || !std::isfinite(middle.y))
        return {left.x, low.y};
    return {std::clamp(middle.x, left.x, right.x), std::clamp(middle.y, low.y, high.y)};
}

void GLBorders::Bind(GLuint place, PolygonClip& boundary, const double2& origin) {
    constexpr std::size_t kMostKnown = 64;
    auto known = std::ranges::find_if(
        mKnown, [&](const Known& other) { return other.boundary.Get() == &boundary && other.origin == origin; });
    if (known == mKnown.end()) {
        if (mKnown.size() < kMostKnown)
            known = mKnown.insert(mKnown.end(), Known());
        else
            known = mKnown.begin() + static_cast<std::ptrdiff_t>(mNext++ % kMostKnown);
        // A new buffer: what is drawn may still read the old one.
        std::ranges::replace(mBound, known->buffer, 0u);
        glDeleteBuffers(1, &known->buffer);
        glCreateBuffers(1, &known->buffer);
        known->boundary = &boundary;
        known->origin = origin;
        const std::vector<float4> values = Described(boundary, origin);
        glNamedBufferStorage(known->buffer, static_cast<GLsizeiptr>(values.size() * sizeof values[0]), values.data(),
                             0);
    }
    if (mBound[place] != known->buffer)
        glBindBufferBase(GL_SHADER_STORAGE_BUFFER, place, mBound[place] = known->buffer);
}

} // namespace VYR::Devices
