/*
 * Turns boundaries into buffer textures that line programs read, by one of two ways. Described
 * lists a boundary's sides, sorted into rows, for one place; Masked works out a bit for each pixel
 * that several boundaries leave together, which needs a parallel view at a right angle to them.
 * Both end in the private Bind, which looks in a small cache before it makes and uploads the
 * values. RectangleOf and AreFarWithin need no texture: they tell from the geometry alone what is
 * left or whether a boundary is out of reach.
 */
#include "render/opengl/GLBorders.h"

#include "render/opengl/GLShaders.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>

namespace VYR::Devices {

namespace {

using Graphics::PolygonClip;

// Rows of one height, each with the sides that a level line there may pass: their lower and upper end, where they would
// cross the origin's height, and how far they go to the right with each step up. What passes an odd number of them is
// inside.
std::vector<float4> Described(const PolygonClip& boundary, const double2& origin) {
    // The result starts with one entry for the whole (lowest height, rows per unit, last row,
    // inverted or not), then has one per row with the begin and end of its sides as indices into
    // the same list, then the sides.
    constexpr std::size_t kMostRows = 256;
    constexpr float kRounded = 0.01f; // of a row
    std::vector<float4> sides;
    float low = HUGE_VALF, high = -HUGE_VALF;
    for (std::size_t i = 0; i < boundary.Sides().size(); i += 2) {
        double2 a = boundary.Sides()[i] - origin, b = boundary.Sides()[i + 1] - origin;
        if (a.y > b.y)
            std::swap(a, b);
        // A side from (2, 1) to (4, 5) has the slope 0.5 and becomes {1, 5, 1.5, 0.5}; at height 3
        // it is crossed at 1.5 + 3 * 0.5 = 3. For a level side the quotient is useless, but such a
        // side is skipped before anything reads it.
        const double slope = (b.x - a.x) / (b.y - a.y);
        if (a.y == b.y)
            continue;
        sides.emplace_back(static_cast<float>(a.y), static_cast<float>(b.y), static_cast<float>(a.x - a.y * slope),
                           static_cast<float>(slope));
        low = std::min(low, sides.back().x);
        high = std::max(high, sides.back().y);
    }
    // One row for every four sides, so 100 sides give 25 rows; a rectangle has two that aren't
    // level and gets a single row.
    const std::size_t rows = std::clamp<std::size_t>(sides.size() / 4, 1, kMostRows);
    const float perUnit = static_cast<float>(rows) / (high - low);
    std::vector<float4> out(1 + rows);
    out[0] = {low, perUnit, static_cast<float>(rows - 1), boundary.IsInverted() ? 1.0f : 0.0f};
    for (std::size_t row = 0; row < rows; ++row) {
        out[1 + row].x = static_cast<float>(out.size());
        // A side is copied into each row that it touches. The small margin puts one that ends at
        // the edge of a row into both neighbours, so a reader whose rounding picks the other row
        // still finds it.
        std::ranges::copy_if(sides, std::back_inserter(out), [&](const float4& side) {
            return (side.x - low) * perUnit <= static_cast<float>(row + 1) + kRounded &&
                   (side.y - low) * perUnit >= static_cast<float>(row) - kRounded;
        });
        out[1 + row].y = static_cast<float>(out.size());
    }
    return out;
}

// Whether one looks at it at a right angle.
bool IsInPlan(const PolygonClip& boundary, const GLBorders::View& view) {
    // Row 2 of the matrix is where the plane's normal goes. If it moves nothing sideways in clip
    // space, one looks along it; the limit is relative to the scale, so zooming doesn't change the
    // answer.
    const auto& m = (boundary.FromPlane() * view.toClip).m;
    return view.isParallel && std::hypot(m[2][0], m[2][1]) < 1e-9 * (std::abs(m[0][0]) + std::abs(m[1][0]));
}

// Its sides, two points each, in pixels of the window.
std::vector<double2> SeenSides(const PolygonClip& boundary, const GLBorders::View& view) {
    const Matrix4<double> toClip = boundary.FromPlane() * view.toClip;
    const double width = view.window.maxX - view.window.minX, height = view.window.maxY - view.window.minY;
    std::vector<double2> seen;
    for (const double2& at : boundary.Sides()) {
        // There is no division by w, so this holds for parallel views only; callers check IsInPlan
        // first. Clip y points up and window y down: in a window from 0 to 800, x = 0.5 becomes
        // 600 and y = 0.5 becomes 200.
        const double4 place = toClip.Transform(double4(at.x, at.y, 0, 1));
        seen.emplace_back(view.window.minX + (1 + place.x) / 2 * width, view.window.minY + (1 - place.y) / 2 * height);
    }
    return seen;
}

// Cuts the box down to the bounds of the places, of which there must be at least one. If the two
// don't meet, low ends up beyond high.
void NarrowTo(std::span<const double2> places, double2& low, double2& high) {
    const auto [left, right] = std::ranges::minmax(places, {}, &double2::x);
    const auto [bottom, top] = std::ranges::minmax(places, {}, &double2::y);
    low = {std::max(low.x, left.x), std::max(low.y, bottom.y)};
    high = {std::min(high.x, right.x), std::min(high.y, top.y)};
}

// The first pixel whose middle lies beyond a place.
double FirstPixel(double place) { return std::ceil(std::clamp(place, -1e6, 1e6) - 0.5); }

// Rows of pixels, 32 to a word.
struct PixelRows {
    std::size_t columns; // words
    std::vector<std::uint32_t> words;

    // Switching twice cancels out, so two sides that cross a row at the same pixel leave no trace.
    void Switch(std::size_t row, std::size_t pixel) { words[row * columns + pixel / 32] ^= 1u << pixel % 32; }
    // What was switched now stands for all pixels to its right, too.
    void Spread() {
        // Each bit becomes the parity of itself and those below it: with 3 and 6 switched, 3, 4
        // and 5 end up set. Doubling steps do it in five shifts. Words must go from left to right,
        // as each takes over the finished top bit of the one before, except at the start of a row.
        for (std::size_t i = 0; i < words.size(); ++i) {
            for (int step = 1; step < 32; step *= 2)
                words[i] ^= words[i] << step;
            if (i % columns && words[i - 1] >> 31)
                words[i] = ~words[i];
        }
    }
};

} // namespace

std::optional<SBox2> GLBorders::RectangleOf(const std::vector<Graphics::PenBorder>& borders, const View& view) {
    constexpr double kNothing = 0.01; // pixels
    double2 low(-HUGE_VAL, -HUGE_VAL), high(HUGE_VAL, HUGE_VAL);
    for (const Graphics::PenBorder& border : borders) {
        // Eight points are four sides. An inverted boundary keeps what is outside, which is no
        // rectangle.
        if (border.Clip->IsInverted() || border.Clip->Sides().size() != 8 || !IsInPlan(*border.Clip, view))
            return std::nullopt;
        const std::vector<double2> sides = SeenSides(*border.Clip, view);
        // Each side must run level or upright in the window, to within a hundredth of a pixel.
        for (std::size_t i = 0; i < sides.size(); i += 2)
            if (const double2 way = sides[i + 1] - sides[i]; std::min(std::abs(way.x), std::abs(way.y)) > kNothing)
                return std::nullopt;
        NarrowTo(sides, low, high);
    }
    const auto pixel = [](double place) { return static_cast<float>(FirstPixel(place)); };
    // The upper ends are exclusive: sides at 2.3 and 7.6 give 2 and 8, which keeps pixels 2 to 7.
    // Without borders the infinite limits are cut to a million pixels either way.
    return SBox2{pixel(low.x), pixel(low.y), pixel(high.x), pixel(high.y)};
}

std::optional<float4> GLBorders::BindMask(const std::vector<Graphics::PenBorder>& borders, const View& view) {
    Known wanted{{}, view.toClip, view.window};
    for (const Graphics::PenBorder& border : borders) {
        if (!IsInPlan(*border.Clip, view))
            return std::nullopt;
        wanted.boundaries.push_back(border.Clip);
    }
    // The mask takes place 0 and covers all borders at once.
    return Bind(0, std::move(wanted), [&](Known& known) { return Masked(known, view); }).mask;
}

std::vector<std::uint32_t> GLBorders::Masked(Known& known, const View& view) {
    std::vector<std::vector<double2>> all;
    double2 low(view.window.minX, view.window.minY), high(view.window.maxX, view.window.maxY);
    for (const AutoPtr<PolygonClip>& boundary : known.boundaries) {
        const std::vector<double2>& sides = all.emplace_back(SeenSides(*boundary, view));
        if (!boundary->IsInverted())
            NarrowTo(sides, low, high);
    }
    // With a frame of pixels that aren't kept.
    const double2 first(FirstPixel(low.x) - 1, FirstPixel(low.y) - 1);
    // Places in the mask count from the frame, so those kept run from 1 to last - 1. With sides at
    // 2.3 and 7.6, first is 1 and last is 7: places 1 to 6 are pixels 2 to 7. If nothing is left,
    // last is 1 and no place is kept.
    const double2 last(std::max(FirstPixel(high.x) - first.x, 1.0), std::max(FirstPixel(high.y) - first.y, 1.0));
    known.mask = {static_cast<float>(first.x), static_cast<float>(first.y), static_cast<float>(last.x),
                  static_cast<float>(last.y)};
    const auto right = static_cast<std::size_t>(last.x), top = static_cast<std::size_t>(last.y);
    std::vector<std::uint32_t> kept;
    for (std::size_t i = 0; i < all.size(); ++i) {
        PixelRows rows{right / 32 + 1, {}};
        rows.words.resize((top + 1) * rows.columns);
        for (std::size_t side = 0; side < all[i].size(); side += 2) {
            const auto& [from, to] = std::minmax(all[i][side], all[i][side + 1],
                                                 [](const double2& a, const double2& b) { return a.y < b.y; });
            // Rows run from the first middle beyond the lower end up to, but without, the first
            // beyond the upper end. Two sides that meet at a corner thus never both count in one
            // row, and a level side, whose slope is useless, gets no rows.
            const double end = std::min(FirstPixel(to.y) - first.y, last.y), slope = (to.x - from.x) / (to.y - from.y);
            for (double row = std::max(FirstPixel(from.y) - first.y, 1.0); row < end; ++row) {
                const double place = from.x + (row + first.y + 0.5 - from.y) * slope;
                // Crossings left of the mask still count, at place 1, or the parity of the row
                // would be wrong. Those to the right land on the frame.
                rows.Switch(static_cast<std::size_t>(row),
                            static_cast<std::size_t>(std::clamp(FirstPixel(place) - first.x, 1.0, last.x)));
            }
        }
        // One more switch at the start of a row turns it inside out.
        for (std::size_t row = 1; row < top && known.boundaries[i]->IsInverted(); ++row)
            rows.Switch(row, 1);
        rows.Spread();
        if (i == 0)
            kept = std::move(rows.words);
        else
            std::ranges::transform(kept, rows.words, kept.begin(), std::bit_and());
    }
    // Spread runs on to the end of the last word, so what lies from the frame on is cleared. With
    // right = 40, the second word keeps its lowest 8 bits, places 32 to 39.
    for (std::size_t row = 1; row < top; ++row)
        kept[row * (right / 32 + 1) + right / 32] &= (1u << right % 32) - 1;
    return kept;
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
    // Turns the reach from pixels into units of the plane, never too small: the root of the summed
    // squares of the matrix over its determinant bounds how much its inverse stretches. At 10
    // pixels per unit, a reach of 5 gives 5 * 14.1 / 100 = 0.71 instead of 0.5.
    return border.Clip->KeepsBox(lines, reach * std::hypot(Length(right), Length(up)) / area);
}

// Where one sees the plane in the middle of the view, but not far from the boundary.
double2 GLBorders::OriginOf(const PolygonClip& boundary, const Matrix4<double>& toClip) {
    const auto& m = toClip.m;
    // Solves for the point of the plane whose clip x and y are both 0. Seen edge-on, the plane has
    // turn = 0, and the results that aren't finite lead to the corner of the bounds below.
    const double turn = m[0][0] * m[1][1] - m[1][0] * m[0][1];
    const double2 middle((m[1][0] * m[3][1] - m[3][0] * m[1][1]) / turn,
                         (m[3][0] * m[0][1] - m[0][0] * m[3][1]) / turn);
    const auto [left, right] = std::ranges::minmax(boundary.Sides(), {}, &double2::x);
    const auto [low, high] = std::ranges::minmax(boundary.Sides(), {}, &double2::y);
    if (!std::isfinite(middle.x) || !std::isfinite(middle.y))
        return {left.x, low.y};
    return {std::clamp(middle.x, left.x, right.x), std::clamp(middle.y, low.y, high.y)};
}

template <typename Make>
const GLBorders::Known& GLBorders::Bind(GLuint place, Known wanted, const Make& make) {
    constexpr std::size_t kMostKnown = 64;
    // Equal boundaries, matrix and window mean equal values, so nothing is computed or uploaded
    // again.
    auto known = std::ranges::find_if(mKnown, [&](const Known& other) {
        return other.boundaries == wanted.boundaries && other.seen == wanted.seen && other.window == wanted.window;
    });
    if (known == mKnown.end()) {
        if (mKnown.size() < kMostKnown)
            known = mKnown.insert(mKnown.end(), Known());
        else
            known = mKnown.begin() + static_cast<std::ptrdiff_t>(mNext++ % kMostKnown);
        // Names of its own: what is drawn may still read the old ones.
        std::ranges::replace(mBound, known->texture, 0u);
        // For a new entry both names are 0, which OpenGL ignores.
        glDeleteTextures(1, &known->texture);
        glDeleteBuffers(1, &known->buffer);
        *known = std::move(wanted);
        // May also fill in the entry's mask, so the entry must be in place before.
        const auto values = make(*known);
        glCreateBuffers(1, &known->buffer);
        glNamedBufferStorage(known->buffer, static_cast<GLsizeiptr>(values.size() * sizeof values[0]), values.data(),
                             0);
        glCreateTextures(GL_TEXTURE_BUFFER, 1, &known->texture);
        glTextureBuffer(known->texture, sizeof values[0] == sizeof(float4) ? GL_RGBA32F : GL_R32UI, known->buffer);
    }
    if (mBound[place] != known->texture)
        glBindTextureUnit(GLShaders::kBorderValues + place, mBound[place] = known->texture);
    // Good until the next Bind, which may move or replace entries.
    return *known;
}

void GLBorders::Bind(GLuint place, PolygonClip& boundary, const double2& origin) {
    // The origin goes into the matrix just to tell entries apart: another origin needs other
    // values.
    Matrix4<double> from;
    from.m[3][0] = origin.x;
    from.m[3][1] = origin.y;
    Bind(place, {{AutoPtr<PolygonClip>(&boundary)}, from, {}},
         [&](const Known&) { return Described(boundary, origin); });
}

} // namespace VYR::Devices
