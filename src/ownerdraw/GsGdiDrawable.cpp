/*
 * Shows GDI content of the host by painting it into raster images, a few of which are kept.
 * rasterize has choose work out which part is needed and at how many pixels, then takes a stored
 * image that serves accepts, or paints a new one and keeps it. Each image has its own position and
 * edge vectors, so that a part lies in the right place within the whole. A picture of the whole
 * content is made along with the first image; it stands in while the view is interactive and when
 * painting fails.
 */
#include "ownerdraw/GsGdiDrawable.h"

#include "common/GsDoor.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGeTol.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "windows/MemoryDeviceContext.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using Part = GsGdiDrawable::Part;
using Size = GsGdiDrawable::Size;

// Limits in pixels for the sides of a picture. One that lies square to the screen may be larger.
constexpr double kLeastSide = 16, kMostSide = 1024, kMostSideAligned = 2048;
constexpr double kTiny = 1e-6;

int32_t rounded(double value) { return int32_t(value + 0.5); }

/// Size of a picture for so many device pixels: never too small to be read, never larger than it may be.
Size imageSize(double dx, double dy, double most) {
    // Grows only if both sides are small, until the shorter one has 16 pixels: 8 by 4 becomes 32
    // by 16, while 100 by 4 stays.
    if (dx + 0.5 < kLeastSide && dy + 0.5 < kLeastSide) {
        const double scale = kLeastSide / std::min(dx, dy);
        dx *= scale;
        dy *= scale;
    }
    // Has to follow the growing, which can make a thin strip very long: 8 by 0.01 grows to 12800
    // by 16 and is cut here to 1024 by 1.
    if (const double larger = std::max(dx, dy); larger + 0.5 > most) {
        dx *= most / larger;
        dy *= most / larger;
    }
    return {rounded(dx), rounded(dy)};
}

/// The content as the device shows it.
class DevicePlace {
public:
    // The v vector points up in the content, so position + v is the upper left corner, from which
    // columns and rows are counted.
    DevicePlace(const ZxGeMatrix3d& toDevice, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
                const Size& size)
        : m_corners{toDevice * (position + v), toDevice * (position + u + v), toDevice * (position + u),
                    toDevice * position},
          m_size(size) {}

    /// Device pixels that a part covers each way; nothing when the content lies edge on.
    std::pair<double, double> extent(const Part& part) const {
        const double along = length(across()), down = length(downwards());
        // Written as a negated test so that NaN lengths end here too.
        if (!(along >= kTiny && down >= kTiny))
            return {0, 0};
        // A part takes its share of the whole: if content 200 wide covers 600 pixels, a part 50
        // wide covers 150.
        return {part.width() * along / m_size.width, part.height() * down / m_size.height};
    }
    Part visible(const ZxGsDCRect& viewport) const {
        const auto isInside = [&](const ZxGePoint3d& p) {
            return p.x >= viewport.left && p.x <= viewport.right && p.y >= viewport.bottom && p.y <= viewport.top;
        };
        const Part whole{0, 0, m_size.width, m_size.height};
        // The device steps for one column and one row of the content; area is their determinant
        // and is 0 when the content is seen edge on.
        const ZxGeVector3d x = across() * (1.0 / m_size.width), y = downwards() * (1.0 / m_size.height);
        const double area = x.x * y.y - x.y * y.x;
        if (std::ranges::all_of(m_corners, isInside) || area == 0)
            return whole;
        double left = INFINITY, right = -INFINITY, top = INFINITY, bottom = -INFINITY;
        for (const int32_t cornerX : {viewport.left, viewport.right})
            for (const int32_t cornerY : {viewport.bottom, viewport.top}) {
                // Solves for the column and row under a viewport corner. With steps (2, 0) and (0,
                // -2) the area is -4, and a corner 100 right of and 40 below the upper left one
                // gives column 50 and row 20.
                const double dx = cornerX - m_corners[0].x, dy = cornerY - m_corners[0].y;
                const double column = (dx * y.y - dy * y.x) / area, row = (dy * x.x - dx * x.y) / area;
                left = std::min(left, column);
                right = std::max(right, column);
                top = std::min(top, row);
                bottom = std::max(bottom, row);
            }
        left = std::max(left, 0.0);
        top = std::max(top, 0.0);
        right = std::min(right, double(m_size.width));
        bottom = std::min(bottom, double(m_size.height));
        if (!(left < right && top < bottom))
            return {};
        // One column or row more on each side covers what rounding may cut off: 10.3 to 20.6
        // becomes 9 to 22.
        return {std::max(0, rounded(left) - 1), std::max(0, rounded(top) - 1),
                std::min(m_size.width, rounded(right) + 1), std::min(m_size.height, rounded(bottom) + 1)};
    }

private:
    static double length(const ZxGeVector3d& way) { return std::hypot(way.x, way.y); }
    ZxGeVector3d across() const { return m_corners[1] - m_corners[0]; }
    ZxGeVector3d downwards() const { return m_corners[3] - m_corners[0]; }

    const std::array<ZxGePoint3d, 4> m_corners; ///< upper left, upper right, lower right, lower left
    const Size m_size;
};

// True if the content faces the view squarely and u runs along the x or y axis in either
// direction, so quarter turns count too.
bool isScreenAligned(const ZxGeMatrix3d& toView, const ZxGeVector3d& u, const ZxGeVector3d& v) {
    const ZxGeVector3d x = toView * u, normal = x.crossProduct(toView * v);
    const auto isAlong = [](const ZxGeVector3d& way, const ZxGeVector3d& axis) {
        // The cross product with a unit axis has the length of the vector times the sine of the
        // angle, so the test doesn't depend on scale or sign.
        return way.length() > 0 && way.crossProduct(axis).length() <= kTiny * way.length();
    };
    return isAlong(normal, ZxGeVector3d::kZAxis) &&
           (isAlong(x, ZxGeVector3d(1, 0, 0)) || isAlong(x, ZxGeVector3d(0, 1, 0)));
}

/// Whether a picture can stand in for one of that part and size.
bool serves(const GsGdiDrawable::Entry& entry, const Part& part, const Size& size, bool exactly) {
    if (!entry.image)
        return false;
    const Part& own = entry.part;
    if (own == part && size == Size{entry.image->width(), entry.image->height()})
        return true;
    if (own.left > part.left || own.top > part.top || own.right < part.right || own.bottom < part.bottom)
        return false;
    // Compares the pixels wanted per content unit with those the picture has: 150 pixels for 100
    // columns against 400 for 200 gives 1.5 / 2 = 0.75.
    const double across = double(size.width) / part.width() / (double(entry.image->width()) / own.width());
    const double down = double(size.height) / part.height() / (double(entry.image->height()) / own.height());
    return std::ranges::all_of(std::array{across, down}, [&](double ratio) {
        // Otherwise a picture may be up to twice as fine as wanted, or be stretched up to 1.2
        // times.
        return exactly ? std::abs(ratio - 1) < kTiny : ratio >= 0.5 && ratio <= 1.2;
    });
}

} // namespace

GsGdiDrawable::GsGdiDrawable(ZxGiGdiDrawable& content, const ZxGePoint3d& position, const ZxGeVector3d& u,
                             const ZxGeVector3d& v, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_content(content), m_position(position), m_u(u), m_v(v) {
    GsDoor::callHost([&] { m_content.addRef(); });
}
GsGdiDrawable::~GsGdiDrawable() {
    // The instances go while the content is still held; the release must stay last.
    resetInstances();
    GsDoor::callHost([&] { m_content.release(); });
}

void GsGdiDrawable::draw(GsViewState& view) {
    // Another camera wants another picture.
    view.pushCameraDependentTransform(this);
    findOrCreateInstance(view, true);
    view.popTransform();
}

void GsGdiDrawable::accept(GsVisitor& visitor) { visitor.visitGdiDrawable(*this); }

void GsGdiDrawable::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    for (const ZxGePoint3d& p : {m_position, m_position + m_u, m_position + m_v, m_position + m_u + m_v})
        bounds.add(p.x, p.y, p.z);
}

/// Which part has to be painted at which size.
bool GsGdiDrawable::choose(GsViewState& view, Wanted& wanted) const {
    const Size whole = wanted.whole = GsDoor::callHost([&] { return Size{m_content.width(), m_content.height()}; }, {});
    // Width and height are divisors from here on, so empty content has to stop here.
    if (whole.width < 1 || whole.height < 1)
        return false;
    const GsViewParameters& parameters = view.parameters();
    const DevicePlace place(view.transforms().modelToDevice(parameters), m_position, m_u, m_v, whole);
    wanted.part = {0, 0, whole.width, whole.height};
    auto [dx, dy] = place.extent(wanted.part);
    // Up to 1024 pixels each way the whole is painted, so moving the view needs no new picture.
    // Beyond that only the part within the viewport is, and the extent is measured again for it.
    if (dx > kMostSide || dy > kMostSide) {
        wanted.part = place.visible(view.viewport().rect);
        if (wanted.part.width() < 1 || wanted.part.height() < 1)
            return false;
        std::tie(dx, dy) = place.extent(wanted.part);
    }
    if (!(dx >= kTiny && dy >= kTiny && std::isfinite(dx) && std::isfinite(dy)))
        return false;
    wanted.exactly = isScreenAligned(view.transforms().cachedMatrix(parameters), m_u, m_v);
    Size& size = wanted.size = imageSize(dx, dy, wanted.exactly ? kMostSideAligned : kMostSide);
    if (!wanted.exactly && size.width >= 1) {
        // Seen at an angle, the content keeps its own form.
        const double content = double(wanted.part.height()) / wanted.part.width();
        const double image = double(size.height) / size.width;
        // Beyond a difference of 2 percent, the side that the tilt has shortened is lengthened.
        // For content of 200 by 100 that covers 300 by 75 pixels, the ratios are 0.5 and 0.25, and
        // the height becomes 150.
        if (std::abs(content - image) >= 0.02 * std::max(content, image)) {
            int32_t& shorter = content > image ? size.height : size.width;
            shorter = int32_t(content > image ? size.width * content : size.height / content);
            if (shorter < 1)
                shorter = 2;
            size = imageSize(size.width, size.height, kMostSide);
        }
    }
    return size.width >= 1 && size.height >= 1;
}

// The result points into m_entries, as m_whole does, so that container must keep its elements in
// place while others come and go. Null means that there is nothing to show.
const GsGdiDrawable::Entry* GsGdiDrawable::rasterize(GsViewState& view) {
    Wanted wanted;
    if (!choose(view, wanted))
        return nullptr;
    const auto known = std::ranges::find_if(
        m_entries, [&](const Entry& entry) { return serves(entry, wanted.part, wanted.size, wanted.exactly); });
    if (known != m_entries.end())
        return &*known;
    // Painting calls the host, so an interactive view makes do with the whole picture, even a
    // coarse one.
    if (m_whole && view.host().isInteractive())
        return m_whole;

    // Rows count downwards but v points up, so the place is reckoned from the bottom row: of 100
    // rows, the part from 20 to 60 begins at 0.4 of v and spans 0.4 of it.
    const double width = wanted.whole.width, height = wanted.whole.height;
    const Part& part = wanted.part;
    Entry made{paint(wanted.whole, part, wanted.size), part,
               m_position + m_u * (part.left / width) + m_v * ((height - part.bottom) / height),
               m_u * (part.width() / width), m_v * (part.height() / height)};
    if (!made.image)
        return m_whole;
    const Entry* kept = keep(std::move(made));
    if (!m_whole) {
        const Part all{0, 0, wanted.whole.width, wanted.whole.height};
        const Size size = imageSize(width, height, kMostSide);
        // The first picture serves as the whole one if it shows everything at this scale;
        // otherwise a second is painted, at one pixel per content unit up to the limit: 4000 by
        // 3000 gives 1024 by 768.
        m_whole =
            serves(*kept, all, size, true) ? kept : keep({paint(wanted.whole, all, size), all, m_position, m_u, m_v});
    }
    return kept;
}

bool GsGdiDrawable::isUpright(GsViewState& view) const {
    // The component along the axis must be almost the full length of the vector, which allows for
    // a turn of about 0.08 degrees.
    const ZxGeMatrix3d& toView = view.transforms().cachedMatrix(view.parameters());
    const ZxGeVector3d right = toView * m_u, up = toView * m_v;
    return right.x >= (1 - kTiny) * right.length() && up.y >= (1 - kTiny) * up.length();
}

const GsGdiDrawable::Entry* GsGdiDrawable::keep(Entry entry) {
    constexpr size_t kMost = 5;
    // New entries go to the front, so the last is the one made longest ago, however recently it
    // was used. The whole picture is never dropped; the entry before it goes instead.
    if (m_entries.size() >= kMost) {
        auto oldest = std::prev(m_entries.end());
        if (&*oldest == m_whole)
            --oldest;
        m_entries.erase(oldest);
    }
    m_entries.push_front(std::move(entry));
    return &m_entries.front();
}

KV_Shared_Image GsGdiDrawable::paint(const Size& whole, const Part& part, const Size& size) const {
    windows::MemoryDeviceContext context(size.width, size.height);
    context.FillRect(0, 0, size.width, size.height, windows::windowColor());
    const float sx = float(size.width) / float(part.width()), sy = float(size.height) / float(part.height());
    const auto scaled = [](int32_t value, float scale) { return rounded(double(float(value) * scale)); };
    const bool isPainted = GsDoor::callHost(
        [&] {
            // The host always paints the whole content, shifted so that the part falls into the
            // bitmap. For content of 200 by 100 and the part from (50, 0) to (100, 50) at 100 by
            // 100 pixels, the scale is 2, the offset -100, 0 and the painted size 400 by 200.
            return m_content.paint(&context, -scaled(part.left, sx), -scaled(part.top, sy), scaled(whole.width, sx),
                                   scaled(whole.height, sy));
        },
        false);
    if (!isPainted || !context.readable())
        return {};
    std::vector<uint32_t> pixels = context.pixels();
    // GDI drawing doesn't maintain the alpha byte, so it is set to opaque for each pixel.
    for (uint32_t& pixel : pixels)
        pixel |= 0xFF000000;
    constexpr int kWords = 2;
    return {size.width, size.height, kWords, 1, pixels.data()};
}
