/*
 * Works out which tiles of a picture a view needs and gets their pixels. visiblePart cuts the
 * picture to the view and measures how large its pixels appear, chooseRasterScale makes a power of
 * two of that, and collectRasterTiles lists the tiles, still without pixels, for
 * loadRasterTilePixels to fill. The cache keeps loaded tiles by key behind one lock, in order of
 * use, and drops a picture's tiles when the last user of its name is gone.
 */
#include "images/RasterImageTile.h"

#include "images/fillClearPixels.h"
#include "render/device/ADeviceCaps.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/IImage.h"
#include "render/device/Image.h"

#include <algorithm>
#include <cmath>

namespace VYR::Tessaro {

using namespace Devices;

namespace {

/// A corner of what can be seen, on the screen and in the picture.
struct Corner {
    // Not yet divided by w: along an edge u and v run evenly with these four, but not with places
    // on the screen.
    double4 clip;
    double u, v;
};

/// What lies on the positive side of a plane through the eye.
template <typename Height>
std::vector<Corner> cut(const std::vector<Corner>& polygon, Height height) {
    std::vector<Corner> result;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Corner &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double from = height(a.clip), to = height(b.clip);
        if (from >= 0)
            result.push_back(a);
        // Strict on both sides, so a corner right on the plane, kept above, isn't added twice.
        // Heights 3 and -1 give t = 0.75.
        if ((from > 0 && to < 0) || (from < 0 && to > 0)) {
            const double t = from / (from - to);
            Corner crossing{{}, std::lerp(a.u, b.u, t), std::lerp(a.v, b.v, t)};
            for (int k = 0; k < 4; ++k)
                crossing.clip[k] = std::lerp(a.clip[k], b.clip[k], t);
            result.push_back(crossing);
        }
    }
    return result;
}

} // namespace

RasterVisibility visiblePart(const BoundedPlane<double>& plane, int width, int height, const Matrix4<double>& toClip,
                             double viewportWidth, double viewportHeight) {
    // In order round the picture, as cut needs it; the first two make the lower side. v runs
    // downwards here and upwards in the plane, hence 1 - v below.
    constexpr double corners[4][2] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    std::vector<Corner> whole;
    for (const auto& [u, v] : corners) {
        const double3 place = plane.Evaluate(u, 1 - v);
        whole.push_back({toClip.Transform({place.x, place.y, place.z, 1}), u, v});
    }
    // Nothing is projected before what lies behind the eye is gone.
    std::vector<Corner> seen = cut(whole, [](const double4& p) { return p.w - 1e-9; });
    const std::vector<Corner> before = seen;
    // In sight are x and y between -w and w; depth isn't cut.
    seen = cut(seen, [](const double4& p) { return p.w + p.x; });
    seen = cut(seen, [](const double4& p) { return p.w - p.x; });
    seen = cut(seen, [](const double4& p) { return p.w + p.y; });
    seen = cut(seen, [](const double4& p) { return p.w - p.y; });
    RasterVisibility visible;
    if (seen.size() < 3)
        return visible;
    for (const Corner& corner : seen) {
        // Rounding may put a crossing just past the rim, and collectRasterTiles could then count a
        // tile too many.
        visible.u0 = std::min(visible.u0, std::clamp(corner.u, 0.0, 1.0));
        visible.u1 = std::max(visible.u1, std::clamp(corner.u, 0.0, 1.0));
        visible.v0 = std::min(visible.v0, std::clamp(corner.v, 0.0, 1.0));
        visible.v1 = std::max(visible.v1, std::clamp(corner.v, 0.0, 1.0));
    }
    const auto distance = [&](const Corner& a, const Corner& b) {
        return std::hypot((a.clip.x / a.clip.w - b.clip.x / b.clip.w) * viewportWidth / 2,
                          (a.clip.y / a.clip.w - b.clip.y / b.clip.w) * viewportHeight / 2);
    };
    const bool isWhole = std::ranges::all_of(whole, [](const Corner& corner) { return corner.clip.w > 1e-9; });
    if (isWhole) {
        // Whole sides are measured, not the seen parts, so panning under a parallel projection
        // leaves the scale alone. Of opposite sides the shorter counts, of the two directions the
        // larger: 4000 pixels shown 1000 wide give 0.25.
        const double x = std::min(distance(whole[0], whole[1]), distance(whole[2], whole[3])) / width;
        const double y = std::min(distance(whole[1], whole[2]), distance(whole[3], whole[0])) / height;
        visible.pixelsPerPixel = std::max(x, y);
    } else { // the sides run past the eye: what is seen of them tells
        for (size_t i = 0; i < seen.size(); ++i) {
            const Corner &a = seen[i], &b = seen[(i + 1) % seen.size()];
            const double pixels = std::hypot((a.u - b.u) * width, (a.v - b.v) * height);
            if (pixels > 1e-6)
                visible.pixelsPerPixel = std::max(visible.pixelsPerPixel, distance(a, b) / pixels);
        }
    }
    return visible;
}

double chooseRasterScale(const RasterVisibility& visible, int width, int height) {
    const double wanted = visible.pixelsPerPixel;
    if (!(wanted < 1 - 1e-6))
        return 1;
    double upper = 1, lower = 0.5;
    // Moves the range down until it holds wanted or the picture fits one tile; then the nearer end
    // is taken, the lower on a tie. For 0.3 and 4000 pixels the range is 0.25 to 0.5, the result
    // 0.25.
    for (int size = std::max(width, height); size > kTileSize && wanted < lower; size /= 2) {
        upper = lower;
        lower /= 2;
    }
    return upper - wanted < wanted - lower ? upper : lower;
}

std::vector<RasterImageTile> collectRasterTiles(const RasterVisibility& visible, int width, int height, double scale,
                                                RasterResolution resolution, const std::wstring& name) {
    std::vector<RasterImageTile> tiles;
    const int step = int(std::lround(1 / scale)); // pixels of the picture for one of the tile
    const int scaledWidth = int(width * scale + 0.5), scaledHeight = int(height * scale + 0.5);
    const int lastColumn = (scaledWidth + kTileSize - 1) / kTileSize - 1;
    const int lastRow = (scaledHeight + kTileSize - 1) / kTileSize - 1;
    // From the first tile touched to one past the last: of 2000 pixels, 0.3 to 0.6 gives 600 / 512
    // and 1200 / 512, so columns 1 and 2.
    const auto first = [](int size, double from) { return int(size * from / kTileSize); };
    const auto end = [](int size, double to) { return int(std::ceil(size * to / kTileSize)); };
    const bool isHalf = resolution == RasterResolution::Half;
    for (int row = first(scaledHeight, visible.v0); row < end(scaledHeight, visible.v1); ++row)
        for (int column = first(scaledWidth, visible.u0); column < end(scaledWidth, visible.u1); ++column) {
            // Along one axis: where the tile starts in the picture, how much it covers and how large it becomes.
            const auto side = [&](int index, int last, int scaled, int whole, int& start, int& length, int& size) {
                const int pixels = index == last ? scaled - kTileSize * index : kTileSize;
                // One pixel more for each neighbour, none at the picture's rim. 3000 pixels at
                // scale 0.5 become 1500 and last is 2: index 1 gets size 514, start 1022 and
                // length 1028, index 2 gets 477, 2046 and 954.
                size = pixels + (index != 0) + (index != last);
                start = (kTileSize * index - (index != 0)) * step;
                // The scaled size was rounded, so the last tile could reach past the picture: 3001
                // pixels become 1501, which stand for 3002.
                length = std::min(size * step, whole - start);
                size = isHalf ? int(size * 0.5 + 0.5) : size;
            };
            RasterImageTile tile;
            tile.column = column;
            tile.row = row;
            side(column, lastColumn, scaledWidth, width, tile.left, tile.width, tile.textureWidth);
            side(row, lastRow, scaledHeight, height, tile.top, tile.height, tile.textureHeight);
            if (tile.width <= 0 || tile.height <= 0)
                continue;
            // Scale and resolution are in the key because they change the pixels, as in
            // a_1_0_0.500000_1, where the last number is the resolution.
            if (!name.empty())
                tile.key = name + L'_' + std::to_wstring(column) + L'_' + std::to_wstring(row) + L'_' +
                           std::to_wstring(scale) + L'_' + std::to_wstring(int(resolution));
            tiles.push_back(std::move(tile));
        }
    return tiles;
}

bool loadRasterTilePixels(RasterImageTile& tile, IImage& image, AVirtualDevice& device, bool showsClear) {
    const ADeviceCaps* caps = device.Caps();
    const EFormat format = caps ? caps->GetCompatibleFormat(image.Format(), kUseTexture) : image.Format();
    const int offset[2] = {tile.left, tile.top}, size[2] = {tile.width, tile.height};
    const int target[2] = {tile.textureWidth, tile.textureHeight};
    ImageDescription description;
    auto pixels = image.GetData(description, offset, size, target, format);
    if (!pixels || !pixels->Data())
        return false;
    // fillClearPixels takes alpha from the top byte, where both formats have it, and treats the
    // other three alike, so red and blue may be swapped. Done before the pixels are shared as
    // const.
    if (showsClear && description.HasTransparency && (description.Format == kBgra8 || description.Format == kRgba8))
        fillClearPixels(pixels->Data(), description.Width, description.Height, size_t(description.RowPitch));
    tile.pixels = std::move(pixels);
    tile.rowPitch = description.RowPitch;
    tile.format = description.Format;
    tile.hasTransparency = description.HasTransparency;
    return true;
}

RasterTileCache& RasterTileCache::get() {
    static RasterTileCache cache;
    return cache;
}

void RasterTileCache::addUse(const std::wstring& name) {
    const std::lock_guard lock(m_mutex);
    const auto found = std::ranges::find(m_uses, name, &std::pair<std::wstring, int>::first);
    if (found == m_uses.end())
        m_uses.emplace_back(name, 1);
    else
        ++found->second;
}

void RasterTileCache::removeUse(const std::wstring& name) {
    const std::lock_guard lock(m_mutex);
    const auto found = std::ranges::find(m_uses, name, &std::pair<std::wstring, int>::first);
    // The count falls within the test: from 2 to 1 returns, from 1 to 0 goes on to the tiles. An
    // unknown name does nothing.
    if (found == m_uses.end() || --found->second > 0)
        return;
    m_uses.erase(found);
    // The underscore keeps the end of map from taking the tiles of map2 or map~.
    std::erase_if(m_tiles, [&](const RasterImageTile& tile) { return tile.key.starts_with(name + L'_'); });
}

RasterImageTile RasterTileCache::find(const std::wstring& key) {
    const std::lock_guard lock(m_mutex);
    const auto found = std::ranges::find(m_tiles, key, &RasterImageTile::key);
    if (key.empty() || found == m_tiles.end())
        return {};
    // The others keep their order: A B C becomes B C A when A is asked for. A copy is returned,
    // since another thread may move the entry once the lock is gone; the pixels are shared.
    std::rotate(found, found + 1, m_tiles.end());
    return m_tiles.back();
}

size_t RasterTileCache::size() const {
    const std::lock_guard lock(m_mutex);
    return m_tiles.size();
}

void RasterTileCache::add(const RasterImageTile& tile) {
    // What was panned away long ago would only fill the memory: a large picture has thousands of tiles.
    constexpr size_t kMostTiles = 40;
    const std::lock_guard lock(m_mutex);
    if (tile.key.empty())
        return;
    // The front has been unused for longest. Dropping it first holds the count at 40. Equal keys
    // aren't looked for: loadNewTiles asks find before.
    if (m_tiles.size() >= kMostTiles)
        m_tiles.erase(m_tiles.begin());
    m_tiles.push_back(tile);
}

} // namespace VYR::Tessaro
