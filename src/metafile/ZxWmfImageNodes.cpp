/*
 * Paints pictures on the page. Each paint method works out the four corners, tells the page of the
 * area, asks it which polygons remain seen, and gets the pixels as rows of red, green, blue and
 * alpha. paintPicture then chooses: an upright picture that is seen whole goes out as one
 * stretched bitmap, and anything else is sampled from the page's side, block by block, within the
 * seen polygons. The page has to be told of the area before it is asked what is seen.
 */
#include "metafile/ZxWmfNodes.h"

#include "images/RasterImageEffect.h"
#include "images/RasterImageNode.h"
#include "metafile/joinStretches.h"
#include "ownerdraw/GsGdiRenderNode.h"
#include "render/device/IImage.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ImageNode2.h"
#include "render/scene/TraversalState.h"

#include <algorithm>
#include <array>
#include <cmath>

using VYR::Graphics::ImageNode2;
using VYR::Objects::double3;

namespace {

/// Lower left, lower right, upper right, upper left.
using Corners = std::array<double3, 4>;

/// Where an upright picture lies on the page.
struct ImageDeviceRect {
    double left = 0, top = 0, right = 0, bottom = 0; ///< of the picture: left may lie right of right
    bool rotated = false;                            ///< by a quarter: its rows run down the page
    bool isUpright = false;

    ImageDeviceRect(const Corners& corners, const WmfProjection& projection) {
        const ZxGePoint2d a = projection.projectPoint(corners[0]), b = projection.projectPoint(corners[3]);
        const ZxGePoint2d c = projection.projectPoint(corners[1]), d = projection.projectPoint(corners[2]);
        const auto isNear = [](double p, double q) { return std::abs(p - q) < 0.5; };
        // Corners 0 and 3 are the ends of the picture's left side. If their x differ by half a
        // pixel or more, the side doesn't run down the page, and the picture can be upright only
        // as a quarter turn.
        rotated = !isNear(a.x, b.x);
        isUpright = rotated ? isNear(a.y, b.y) && isNear(a.x, c.x) && isNear(d.y, c.y) && isNear(d.x, b.x)
                            : isNear(a.y, c.y) && isNear(d.x, c.x) && isNear(d.y, b.y);
        // Left and bottom come from the lower left corner, right and top from the one opposite, so
        // a mirrored picture keeps its order: x of 100.6 and 20.2 give left 101 and right 20.
        // Floor of x + 0.5 rounds halves the same way on both sides of 0.
        left = std::floor(a.x + 0.5);
        right = std::floor(d.x + 0.5);
        top = std::floor(d.y + 0.5);
        bottom = std::floor(a.y + 0.5);
    }
};

/// Bytes blue, green, red, and alpha when it is seen through; rows padded, the top row first.
struct ImageDib {
    std::vector<uint8_t> bits;
    windows::Bitmap bitmap;

    ImageDib(int width, int height, bool isClear) {
        const int bytes = isClear ? 4 : 3;
        // Rows are filled up to a multiple of 4 bytes: 5 pixels of 3 bytes take 16, not 15.
        bitmap = {width, height, bytes * 8, (width * bytes + 3) & ~3, true, nullptr, isClear};
        bits.resize(size_t(height) * size_t(bitmap.rowBytes));
        // The bitmap points into bits, so bits must not be resized after this, and a copy of the
        // struct would still point at the first one's bytes.
        bitmap.bits = bits.data();
    }
    /// Red first.
    void put(int x, int y, const uint8_t* pixel) {
        // x and y aren't checked and have to lie within the bitmap. The first three bytes are
        // turned round, from red first to blue first.
        const int bytes = bitmap.bitsPerPixel / 8;
        uint8_t* to = &bits[size_t(y) * size_t(bitmap.rowBytes) + size_t(x) * size_t(bytes)];
        std::reverse_copy(pixel, pixel + 3, to);
        if (bytes == 4)
            to[3] = pixel[3];
    }
};

/// Of a row of the page: from there to there a part of the picture is seen.
using Run = std::pair<int, int>;

/// The runs of each row that triangles leave of the picture. Faces that hide it have rounded corners: it reaches a
/// little below them, or the paper would show between both.
std::vector<std::vector<Run>> visibleRuns(const std::vector<WmfPage::Polygon>& polygons, int top, int bottom,
                                          double width) {
    constexpr double kRounded = 1.0 / 16;
    // Row y of the page is found at index y - top; a bottom above the top gives no rows.
    std::vector<std::vector<Run>> rows(size_t(std::max(bottom - top, 0)));
    for (int y = top; y < bottom; ++y) {
        std::vector<Run>& runs = rows[size_t(y - top)];
        for (const auto& polygon : polygons) {
            // If no edge meets the row these stay infinite, the clamps below turn them into width
            // and 0, and no run is added. Everything between the outermost crossings counts as
            // covered, which fits convex polygons.
            double left = INFINITY, right = -INFINITY;
            for (size_t i = 0; i < polygon.size(); ++i) {
                const ZxGePoint2d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
                const auto [low, high] = std::minmax(a.y, b.y);
                // Level edges are left out, as the slope would divide by 0; their ends belong to
                // the neighbouring edges as well.
                if (low == high || high < y + 0.5 - kRounded || low > y + 0.5 + kRounded)
                    continue;
                // The edge is looked at a little above and a little below the middle of the row,
                // and the wider result counts. The clamp keeps both places on the edge, so a flat
                // one can't shoot far past its end.
                for (const double side : {-kRounded, kRounded}) {
                    const double x = a.x + (std::clamp(y + 0.5 + side, low, high) - a.y) * (b.x - a.x) / (b.y - a.y);
                    left = std::min(left, x);
                    right = std::max(right, x);
                }
            }
            // A pixel belongs to the run when its middle lies between both crossings, widened by
            // 1/16. Crossings at 3.5 and 7.5 give ceil(2.9375) = 3 and ceil(7.0625) = 8, thus
            // pixels 3 to 7.
            const int from = int(std::clamp(std::ceil(left - 0.5 - kRounded), 0.0, width));
            const int to = int(std::clamp(std::ceil(right - 0.5 + kRounded), 0.0, width));
            if (from < to)
                runs.push_back({from, to});
        }
        joinStretches(runs); // those of neighbouring triangles are one
    }
    return rows;
}

} // namespace

static void paintWhole(const ImageDib& dib, const ImageDeviceRect& place, WmfPage& page) {
    // Only the pixels that the page shows, each still in its place.
    struct Span {
        // The first two count pixels of the picture, the last two those of the page; size is
        // negative when mirrored.
        int from, count, place, size;
    };
    // For 200 pixels from -100 to 300 on a page of 250 the scale is 2: pixels 50 to 175 are shown,
    // at 0 with size 250. Mirrored, from 300 to -100, it is pixels 25 to 150, at 250 with size
    // -250. Place and size follow from whole pixels of the picture, so cutting doesn't shift the
    // rest.
    const auto shown = [](double start, double end, int pixels, double limit) -> Span {
        const double scale = (end - start) / pixels; // negative when mirrored
        double first = -start / scale, last = (limit - start) / scale;
        if (first > last)
            std::swap(first, last);
        const int from = int(std::clamp(std::floor(first), 0.0, double(pixels)));
        const int to = int(std::clamp(std::ceil(last), 0.0, double(pixels)));
        const int at = int(std::lround(start + from * scale));
        return {from, to - from, at, int(std::lround(start + to * scale)) - at};
    };
    // Without an extent the scale would be 0, and shown divides by it.
    if (place.left == place.right || place.top == place.bottom)
        return;
    const Span x = shown(place.left, place.right, dib.bitmap.width, page.width());
    const Span y = shown(place.top, place.bottom, dib.bitmap.height, page.height());
    // A count is 0 when the picture lies beside the page, and a size can round to 0 when little of
    // it is left.
    if (x.count > 0 && y.count > 0 && x.size != 0 && y.size != 0)
        page.context().StretchDIBits(x.place, y.place, x.size, y.size, x.from, y.from, x.count, y.count, dib.bitmap);
}

// Goes back from a place on the page to the share of the picture across and upwards. Three corners
// are enough, since the picture is a parallelogram before it is projected.
class WmfPictureFinder {
public:
    WmfPictureFinder(const Corners& corners, const WmfProjection& projection) {
        // The w is kept and not divided out here, so that the way back also holds in perspective.
        const auto onPage = [&](const double3& p) { return projection.matrix().Transform({p.x, p.y, p.z, 1}); };
        m_start = onPage(corners[0]);
        m_across = onPage(corners[1]) - m_start;
        m_upwards = onPage(corners[3]) - m_start;
    }
    /// From 0 to 1 each way.
    ZxGePoint2d operator()(double x, double y) const {
        // With shares s and t, x = (start.x + s * across.x + t * upwards.x) / (start.w + s *
        // across.w + t * upwards.w), and likewise for y. Multiplied out, these are two linear
        // equations, a * s + b * t = c and d * s + e * t = f, which the determinants solve. Beside
        // the picture the shares fall below 0 or rise above 1; callers have to clamp them.
        const double a = m_across.x - x * m_across.w, b = m_upwards.x - x * m_upwards.w, c = x * m_start.w - m_start.x;
        const double d = m_across.y - y * m_across.w, e = m_upwards.y - y * m_upwards.w, f = y * m_start.w - m_start.y;
        const double determinant = a * e - b * d;
        return determinant == 0 ? ZxGePoint2d()
                                : ZxGePoint2d((c * e - b * f) / determinant, (a * f - c * d) / determinant);
    }

private:
    VYR::Objects::double4 m_start, m_across, m_upwards;
};

// Samples the picture once per block of grain by grain page pixels and paints it where the
// polygons are. pixelAt gets page pixels, not blocks, and has to answer for any block in a run,
// even if its middle lies slightly outside the picture.
void paintPixels(const std::function<const uint8_t*(int, int)>& pixelAt, std::vector<WmfPage::Polygon> polygons,
                 WmfPage& page, bool isClear) {
    const int grain = page.grain();
    const double pageWidth = page.width() / grain, pageHeight = page.height() / grain;
    double low = pageHeight, high = 0;
    for (auto& polygon : polygons)
        for (ZxGePoint2d& p : polygon) {
            // From here on polygons, rows and runs count in blocks; they are multiplied by the
            // grain again where pixels are asked for or painted. With a grain of 4, block 3 is
            // sampled at 3 * 4 + 2 = 14.
            p = {p.x / grain, p.y / grain};
            low = std::min(low, p.y);
            high = std::max(high, p.y);
        }
    // Without polygons low stays at the page's height and high at 0, which gives no rows and
    // paints nothing.
    const int top = int(std::max(low, 0.0)), bottom = int(std::min(std::ceil(high), pageHeight));
    const auto rows = visibleRuns(polygons, top, bottom, pageWidth);
    if (isClear) { // bands would be laid on what is below one by one
        // One bitmap spans all runs. This takes the first run of a row as its leftmost and the
        // last as its rightmost.
        int left = int(pageWidth), right = 0;
        for (const std::vector<Run>& runs : rows)
            if (!runs.empty()) {
                left = std::min(left, runs.front().first);
                right = std::max(right, runs.back().second);
            }
        if (left >= right)
            return;
        // All bytes start at 0, so what no run covers keeps an alpha of 0.
        ImageDib whole(right - left, bottom - top, true);
        for (int y = top; y < bottom; ++y)
            for (const auto& [from, to] : rows[size_t(y - top)])
                for (int x = from; x < to; ++x)
                    whole.put(x - left, y - top, pixelAt(x * grain + grain / 2, y * grain + grain / 2));
        const int width = right - left, height = bottom - top;
        page.context().StretchDIBits(left * grain, top * grain, width * grain, height * grain, 0, 0, width, height,
                                     whole.bitmap);
        return;
    }
    // left and right are blocks of the page, first and last are rows counted from top. Overlaps of
    // runs that don't meet arrive here with a width of 0 or less and are left out.
    const auto paintPart = [&](int left, int right, size_t first, size_t last) {
        const int width = right - left, height = int(last - first), y0 = top + int(first);
        if (width <= 0)
            return;
        ImageDib part(width, height, false);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                part.put(x, y, pixelAt((left + x) * grain + grain / 2, (y0 + y) * grain + grain / 2));
        page.context().StretchDIBits(left * grain, y0 * grain, width * grain, height * grain, 0, 0, width, height,
                                     part.bitmap);
    };
    // Neighbouring rows with equal runs form a band, painted as one bitmap per run. If rows 0 to 9
    // show 5 to 20 and rows 10 to 14 show 8 to 30, the seam is painted first, rows 9 and 10 from 8
    // to 20, and then the second band.
    for (size_t first = 0; first < rows.size();) {
        size_t last = first;
        while (last < rows.size() && rows[last] == rows[first])
            ++last;
        // What lies below a band's edge would show through in programs that smooth it: there the picture lies twice.
        if (first > 0)
            for (const auto& [left, right] : rows[first - 1])
                for (const auto& [from, to] : rows[first])
                    paintPart(std::max(left, from), std::min(right, to), first - 1, first + 1);
        for (const auto& [from, to] : rows[first])
            paintPart(from, to, first, last);
        first = last;
    }
}

/// Whether the polygons leave nothing of it out.
static bool isWhole(const Corners& corners, const std::vector<WmfPage::Polygon>& seen,
                    const WmfProjection& projection) {
    // Adds up the areas of the polygons and compares them with that of the whole picture. This
    // tells the truth as long as the polygons don't overlap.
    double area = 0;
    for (const WmfPage::Polygon& polygon : seen) {
        double part = 0;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const ZxGePoint2d &p = polygon[i], &q = polygon[(i + 1) % polygon.size()];
            part += (p.x * q.y - q.x * p.y) / 2;
        }
        // Taken for each polygon alone, so that those which turn the other way don't cancel the
        // rest.
        area += std::abs(part);
    }
    const ZxGeVector2d across = projection.projectPoint(corners[1]) - projection.projectPoint(corners[0]);
    const ZxGeVector2d upwards = projection.projectPoint(corners[3]) - projection.projectPoint(corners[0]);
    // Rounding may cost one part in 10000: a picture of 200 by 100 pixels still counts as whole
    // with 19998.
    return area >= std::abs(across.x * upwards.y - across.y * upwards.x) * 0.9999;
}

/// As far as the polygons reach. The corners are those of the whole picture.
static void paintPicture(const WmfPicture& pixels, const Corners& whole, const std::vector<WmfPage::Polygon>& seen,
                         const WmfProjection& projection, WmfPage& page) {
    // y counts from the top row, whichever row is stored first. Rows have to follow each other
    // without padding.
    const auto pixel = [&](int x, int y) {
        const int row = pixels.topDown ? y : pixels.height - 1 - y;
        return &pixels.bytes[(size_t(row) * size_t(pixels.width) + size_t(x)) * 4];
    };
    // Shares of the whole picture become places in space. The pixels may hold just a section, from
    // low to high, so the corners used for painting are those of the section.
    const auto at = [&](double across, double upwards) {
        return whole[0] + (whole[1] - whole[0]) * across + (whole[3] - whole[0]) * upwards;
    };
    const ZxGePoint2d low = pixels.low, high = pixels.high;
    const Corners corners{at(low.x, low.y), at(high.x, low.y), at(high.x, high.y), at(low.x, high.y)};
    const ImageDeviceRect place(corners, projection);
    // Seen is compared with the whole picture and not with the section: the polygons reach as far
    // as the picture does, even beyond the page.
    if (!place.isUpright || !isWhole(whole, seen, projection)) {
        const WmfPictureFinder find(corners, projection);
        // A share of 1 with 100 pixels would give 100, one too many; the clamp makes it 99. Blocks
        // at the rim whose middle lies outside get the nearest border pixel in the same way.
        const auto step = [](double share, int count) { return std::clamp(int(share * count), 0, count - 1); };
        paintPixels(
            [&](int x, int y) {
                // The half leads to the middle of the page pixel. Upwards is turned into downwards
                // below, as row 0 is the top one.
                const ZxGePoint2d at = find(x + 0.5, y + 0.5);
                return pixel(step(at.x, pixels.width), step(1 - at.y, pixels.height));
            },
            seen, page, pixels.isClear);
        return;
    }
    // Turned, width and height change places. Of a picture 3 wide and 2 high, the upper left pixel
    // goes to column 1, row 2 of a bitmap 2 wide and 3 high, which is its lower right. The other
    // quarter turn needs no case of its own, as place then has its sides swapped and the bitmap is
    // mirrored.
    ImageDib dib(place.rotated ? pixels.height : pixels.width, place.rotated ? pixels.width : pixels.height,
                 pixels.isClear);
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            // Turned, the picture's left side lies at the corner that it starts from, below.
            if (place.rotated)
                dib.put(pixels.height - 1 - y, pixels.width - 1 - x, pixel(x, y));
            else
                dib.put(x, y, pixel(x, y));
    paintWhole(dib, place, page);
}

/// Its alpha counts when it is a transparent picture, and all of it covers as much as the colour says.
static void setOpacity(WmfPicture& picture, bool isTransparent, uint32_t colour) {
    // The top byte of the colour says how much shines through: 0x40 leaves an opacity of 191. An
    // alpha of 128 then becomes 128 * 191 / 255 = 95, while a picture whose alpha doesn't count
    // gets 191 throughout.
    const uint32_t opacity = 255 - (colour >> 24);
    // Here the alpha bytes stay as they came, whatever they hold, and isClear isn't changed.
    if (!isTransparent && opacity == 255)
        return;
    for (size_t i = 3; i < picture.bytes.size(); i += 4) {
        picture.bytes[i] = uint8_t((isTransparent ? picture.bytes[i] : 255) * opacity / 255);
        picture.isClear |= picture.bytes[i] < 255;
    }
}

static bool hasClearPixels(const WmfNode& node) {
    const auto* model = static_cast<ImageNode2<double>&>(node.node).Model();
    return model && model->Attribute() && model->Attribute()->mTransparent;
}
bool isClearPicture(const WmfNode& node) { return hasClearPixels(node) || isClear(node.colour); }

void ZxWmfImage2Node::paint(const WmfNode& node, WmfPage& page) {
    const auto* model = static_cast<ImageNode2<double>&>(node.node).Model();
    const auto* plane = model ? model->SurfaceModel() : nullptr;
    if (!plane)
        return;
    // The limits of the plane's parameters give the corners in the order that Corners asks for;
    // the others rely on it.
    const Corners corners{plane->Evaluate(plane->mULow, plane->mVLow), plane->Evaluate(plane->mUHigh, plane->mVLow),
                          plane->Evaluate(plane->mUHigh, plane->mVHigh), plane->Evaluate(plane->mULow, plane->mVHigh)};
    // Like areas: what slopes lies below all else, which is cut where the picture covers it.
    if (isClearPicture(node))
        page.layOn(node.projectionOfModel(), corners);
    else if (page.layArea(node.projectionOfModel(), corners); !page.isLevel())
        page.layBelow();
    // Its items know a boundary that the picture itself has.
    std::vector<WmfPage::Polygon> seen;
    // Triangles come from the items' meshes and go through the items' own projection, while the
    // corners go through that of the model. Items without such a mesh add nothing.
    for (const auto& item : node.items()) {
        auto* mesh = VYR::Objects::InterfaceOf<VYR::Devices::SimpleMesh>(item->RenderGeometry());
        if (!mesh)
            continue;
        const WmfProjection ofItem = node.projectionOfItems(item.Get());
        const VYR::Devices::MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
        reader.Triangles(mesh->PrimitiveType(), [&](uint32_t, uint32_t a, uint32_t b, uint32_t c) {
            std::ranges::move(page.seenOf(ofItem, {double3(reader.Position(a)), double3(reader.Position(b)),
                                                   double3(reader.Position(c))})
                                  .polygons,
                              std::back_inserter(seen));
            return true;
        });
    }
    // This also holds when nothing is seen at all, so in both cases the pixels are never fetched.
    if (std::ranges::all_of(seen, [&](const WmfPage::Polygon& polygon) { return page.isBeside(polygon); }))
        return;
    const WmfProjection projection = node.projectionOfModel();
    std::vector<WmfPage::Polygon> onPage;
    // The polygons are cut to the page, widened by kReach, so that imagePixels needn't fetch what
    // lies beyond. One that lies wholly outside stays in the list without corners.
    for (const WmfPage::Polygon& polygon : seen) {
        wmfShapes::Polygon part;
        for (const ZxGePoint2d& p : polygon)
            part.emplace_back(p.x, p.y, 0);
        for (const wmfShapes::Side& side : wmfShapes::Rect{0, 0, page.width(), page.height()}.sides())
            part = wmfShapes::split(part, side).first;
        onPage.emplace_back();
        for (const wmfShapes::Place& p : part)
            onPage.back().emplace_back(p.x, p.y);
    }
    WmfPicture pixels = imagePixels(node.node, WmfPictureFinder(corners, projection), onPage);
    if (pixels.bytes.empty())
        return;
    // Has to come before painting: isClear decides whether the bitmaps carry alpha and whether
    // bands are used.
    setOpacity(pixels, hasClearPixels(node), node.colour);
    // Gets the uncut polygons. With those cut to the page, a picture that sticks out over its edge
    // would no longer count as whole.
    paintPicture(pixels, corners, seen, projection, page);
}

void ZxWmfGdiNode::paint(const WmfNode& node, WmfPage& page) {
    const auto* geometry =
        VYR::Objects::InterfaceOf<GsGdiGeometry>(static_cast<GsGdiRenderNode&>(node.node).RenderGeometry());
    if (!geometry || !geometry->picture().image)
        return;
    const GsGdiPicture& picture = geometry->picture();
    // Corners are the anchor plus a way from it, in the same space as the anchor.
    const auto at = [&](const ZxGeVector3d& way) {
        const ZxGePoint3d place = picture.anchor + way;
        return double3(place.x, place.y, place.z);
    };
    const ZxGeVector3d &u = picture.u, &v = picture.v;
    // Turned, v leads across and -u upwards, so the lower right corner is at v and the upper left
    // one at -u. Both orders keep corner 2 opposite to corner 0, as paintPicture needs.
    const Corners corners =
        picture.isTurned ? Corners{at({}), at(v), at(v - u), at(-u)} : Corners{at({}), at(u), at(u + v), at(v)};
    WmfPicture pixels{{}, picture.image->width(), picture.image->height()};
    // The first and third byte change places, since ImageDib::put expects red first.
    for (int y = 0; y < pixels.height; ++y)
        for (const uint8_t *from = picture.image->row(y), *end = from + pixels.width * 4; from < end; from += 4)
            pixels.bytes.insert(pixels.bytes.end(), {from[2], from[1], from[0], from[3]});
    const WmfProjection projection({}, node.worldToPage, node.planes);
    const std::vector<double3> outline(corners.begin(), corners.end());
    page.layOn(projection, outline);
    paintPicture(pixels, corners, page.seenOf(projection, outline).polygons, projection, page);
}

// Copies the picture as a whole, without regard to what is seen. The model isn't checked here:
// paint has returned before if there is none.
WmfPicture ZxWmfImage2Node::imagePixels(VYR::Graphics::ARenderNode& node, const WmfPictureFinder&,
                                        const std::vector<WmfPage::Polygon>&) const {
    const auto* look = static_cast<ImageNode2<double>&>(node).Model()->Attribute();
    // Pixels without a stated format are read as four bytes each, like kRgba8. Any other format
    // gives an empty result, and paint then leaves the picture out.
    if (!look || !look->Pixels() ||
        (look->Format() != VYR::Devices::kNoFormat && look->Format() != VYR::Devices::kRgba8))
        return {};
    WmfPicture pixels{{}, look->Width(), look->Height()};
    const auto* from = static_cast<const uint8_t*>(look->Pixels());
    // The source moves on by its own row length, but just the pixels are copied, so padding is
    // dropped and paintPicture can index the rows tightly.
    for (int y = 0; y < pixels.height; ++y, from += look->RowBytes())
        pixels.bytes.insert(pixels.bytes.end(), from, from + size_t(pixels.width) * 4);
    return pixels;
}

// Fetches just the section of the image that the polygons show, with a margin, and lets the source
// shrink it when the page is coarser. low and high then tell paintPicture which part of the
// picture the pixels stand for.
WmfPicture ZxWmfRasterImageNode::imagePixels(VYR::Graphics::ARenderNode& node, const WmfPictureFinder& find,
                                             const std::vector<WmfPage::Polygon>& seen) const {
    VYR::Devices::IImage& source = static_cast<VYR::Tessaro::RasterImageNode<double>&>(node).pixels();
    const int width = source.Width(), height = source.Height();
    // From the page to pixels of the source, with y turned to count from the top.
    const auto at = [&](double x, double y) {
        const ZxGePoint2d place = find(x, y);
        return ZxGePoint2d(place.x * width, (1 - place.y) * height);
    };
    // Where the page has fewer pixels, one takes the place of so many each way: else thin lines would get lost.
    double left = width, top = height, right = 0, bottom = 0, fewest = std::max(width, height);
    for (const WmfPage::Polygon& polygon : seen)
        for (const ZxGePoint2d& corner : polygon) {
            const ZxGePoint2d p = at(corner.x, corner.y);
            // One page pixel to the right and one down, measured in source pixels. The smallest
            // way at any corner counts, so that in perspective the nearest part keeps its detail.
            for (const ZxGePoint2d& next : {at(corner.x + 1, corner.y), at(corner.x, corner.y + 1)})
                fewest = std::min(fewest, std::hypot(next.x - p.x, next.y - p.y));
            left = std::min(left, p.x);
            right = std::max(right, p.x);
            top = std::min(top, p.y);
            bottom = std::max(bottom, p.y);
        }
    // The hundredth lets a way of 2.995 count as 3 despite rounding. Where the page is finer than
    // the image the step stays 1.
    const int step = std::max(int(fewest + 0.01), 1);
    // Both ends lie on multiples of the step, with one block to spare, but within the image. With
    // a step of 3, a seen part from 10 to 20 is fetched from 6 to 24.
    const auto start = [&](double from) { return std::max(int(std::floor(from / step)) - 1, 0) * step; };
    const auto end = [&](double to, int limit) { return std::min((int(std::ceil(to / step)) + 1) * step, limit); };
    const int offset[] = {start(left), start(top)};
    const int size[] = {end(right, width) - offset[0], end(bottom, height) - offset[1]};
    if (size[0] <= 0 || size[1] <= 0)
        return {};
    // Rounded up, as the limit of the image can cut the last block short.
    WmfPicture pixels{{}, (size[0] + step - 1) / step, (size[1] + step - 1) / step};
    // Rows count downwards but shares upwards, so low.y comes from the lower end: of 400 rows, 200
    // from row 100 on give 0.25 to 0.75.
    pixels.low = {double(offset[0]) / width, 1 - double(offset[1] + size[1]) / height};
    pixels.high = {double(offset[0] + size[0]) / width, 1 - double(offset[1]) / height};
    const int target[] = {pixels.width, pixels.height};
    VYR::Devices::ImageDescription description;
    const auto memory = source.GetData(description, offset, size, target, VYR::Devices::kRgba8);
    const auto* from = memory ? static_cast<const uint8_t*>(memory->Data()) : nullptr;
    // The source may return nothing or another format than was asked for; both count as no
    // picture.
    if (!from || description.Format != VYR::Devices::kRgba8)
        return {};
    // A pitch of 0 is taken as rows without padding.
    const int rowBytes = description.RowPitch ? description.RowPitch : pixels.width * 4;
    pixels.bytes.reserve(size_t(pixels.width) * size_t(pixels.height) * 4);
    for (int y = 0; y < pixels.height; ++y, from += rowBytes)
        pixels.bytes.insert(pixels.bytes.end(), from, from + size_t(pixels.width) * 4);

    const auto& look = *static_cast<ImageNode2<double>&>(node).Model()->Attribute();
    const VYR::Tessaro::RasterImageAdjustment adjustment{VYR::Tessaro::imageAdjustExponent(look.Brightness()),
                                                         VYR::Tessaro::imageAdjustExponent(look.Contrast()),
                                                         look.Fade() / 100,
                                                         {1, 1, 1}}; // paper
    // With both exponents at 1 and no fade the colours would stay as they are, so the loop is
    // skipped.
    if (adjustment.brightness != 1 || adjustment.contrast != 1 || adjustment.fade != 0)
        for (size_t i = 0; i < pixels.bytes.size(); i += 4) {
            uint8_t* pixel = &pixels.bytes[i];
            const VYR::Objects::float3 shown =
                adjustment.of(VYR::Objects::float3(pixel[0], pixel[1], pixel[2]) * (1 / 255.0f));
            // Alpha keeps its value. The clamp stops bright values from wrapping round in a byte,
            // and the half rounds: 0.5 becomes 128.
            for (int part = 0; part < 3; ++part)
                pixel[part] = uint8_t(std::clamp(shown[part], 0.0f, 1.0f) * 255 + 0.5f);
        }
    return pixels;
}
