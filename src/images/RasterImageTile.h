#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/objects/AutoPtr.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace VYR::Devices {
class AVirtualDevice;
class IImage;
} // namespace VYR::Devices
namespace VYR::Objects {
template <class T>
class BoundedPlane;
template <class T>
class IMemoryWrapper;
} // namespace VYR::Objects

namespace VYR::Tessaro {

inline constexpr int kTileSize = 512;

/// How much of its pictures the host wants to see.
enum class RasterResolution { Full = 1, Half = 2 };

/// What can be seen of a picture: a box from (0, 0), the upper left corner, to (1, 1), and the pixels of the screen
/// that one of the picture covers.
struct RasterVisibility {
    double u0 = 2e30, v0 = 2e30, u1 = -2e30, v1 = -2e30;
    double pixelsPerPixel = 0;
    bool isEmpty() const { return u0 > u1 || v0 > v1; }
};
/// `toClip` takes points of the plane to the view's clip space.
RasterVisibility visiblePart(const Objects::BoundedPlane<double>& plane, int width, int height,
                             const Objects::Matrix4<double>& toClip, double viewportWidth, double viewportHeight);
/// A power of two, at most 1.
double chooseRasterScale(const RasterVisibility& visible, int width, int height);

/// A part of a picture at some scale, with a border of one pixel to each neighbour. Draw thread.
struct RasterImageTile {
    int column = 0, row = 0;
    int left = 0, top = 0, width = 0, height = 0; ///< in the whole picture
    int textureWidth = 0, textureHeight = 0;
    std::wstring key; ///< none for pictures without a name

    std::shared_ptr<const Objects::IMemoryWrapper<void>> pixels;
    int rowPitch = 0;
    VYR::Devices::EFormat format{};
    bool hasTransparency = false;
    bool isLoaded() const { return pixels != nullptr; }
};
std::vector<RasterImageTile> collectRasterTiles(const RasterVisibility& visible, int width, int height, double scale,
                                                RasterResolution resolution, const std::wstring& name);
/// False when the picture can't be read there. Where what is clear shows, its pixels have colours that suit the others.
bool loadRasterTilePixels(RasterImageTile& tile, Devices::IImage& image, Devices::AVirtualDevice& device,
                          bool showsClear);

/// Tiles that were shown lately, for all views that show the same pictures. Any thread: nodes go where they are let go
/// last.
class RasterTileCache {
public:
    static RasterTileCache& get();
    /// A picture's tiles are kept while somebody uses its name.
    void addUse(const std::wstring& name);
    void removeUse(const std::wstring& name);
    /// Loaded when it was there.
    RasterImageTile find(const std::wstring& key);
    void add(const RasterImageTile& tile);
    size_t size() const;

private:
    mutable std::mutex m_mutex;
    std::vector<RasterImageTile> m_tiles; ///< the last one used at the end
    std::vector<std::pair<std::wstring, int>> m_uses;
};

} // namespace VYR::Tessaro
