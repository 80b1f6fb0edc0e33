#pragma once

#include "images/RasterImage.h"
#include "images/RasterImageEffect.h"
#include "images/RasterImageTile.h"
#include "render/scene/ImageNode2.h"

namespace VYR::Tessaro {

/// The tiles that one node shows, chosen anew whenever the view has changed. Draw thread.
class RasterImageManager {
public:
    RasterImageManager(RasterImage<double>& image, Devices::IImage& pixels);
    ~RasterImageManager();
    RasterImageManager(const RasterImageManager&) = delete;

    /// False when the same is seen as last time, or nothing.
    bool computeVisibleRasterTiles(Devices::ADrawContext& context, const Objects::Matrix4<double>& toWorld,
                                   RasterResolution resolution);
    void updateRasterTiles(Devices::AVirtualDevice& device);

    Devices::TextureInstanceArray& textures() const { return *m_textures; }
    const std::vector<Objects::float2>& indices() const { return m_indices; }
    double scale() const { return m_scale; }
    bool hasTransparency() const { return m_hasTransparency; }

private:
    /// Reads the pixels of those that have no texture yet, on all cores.
    void loadNewTiles(std::vector<RasterImageTile>& tiles,
                      const std::vector<Objects::AutoPtr<Devices::ASimpleTexture>>& textures,
                      Devices::AVirtualDevice& device);
    /// Null when the tile couldn't be read.
    Objects::AutoPtr<Devices::ASimpleTexture> makeTexture(const RasterImageTile& tile,
                                                          Devices::AVirtualDevice& device) const;

    Objects::AutoPtr<RasterImage<double>> m_image;
    Objects::AutoPtr<Devices::IImage> m_pixels;
    std::wstring m_name;
    bool m_showsClear;
    RasterVisibility m_visible;
    RasterResolution m_resolution = RasterResolution::Full;
    double m_scale = -1;
    size_t m_mostTiles = 0; ///< that a window of its size needs
    Objects::AutoPtr<Devices::TextureInstanceArray> m_textures;
    std::vector<Objects::float2> m_indices;
    bool m_hasTransparency = false;
};

/// A raster image of any size in a view: one mesh, and only those tiles that are seen. Made on the main thread, then
/// the draw thread's.
template <typename T>
class RasterImageNode;
template <>
class RasterImageNode<double> final : public Graphics::ImageNode2<double> {
    VYR_INTERFACE(RasterImageNode, ImageNode2, L"RasterImageNode<double>")
    RasterImageNode(RasterImage<double>& image, Devices::IImage& pixels, RasterResolution resolution);
    ~RasterImageNode() override;

    void RealizeNode(Devices::ADrawContext& context, Graphics::TraversalState& state,
                     Graphics::IteratorPtr& children) override;
    void BuildTileMesh(Devices::ADrawContext& context) override;
    Devices::IImage& pixels() const { return *m_pixels; }

private:
    void showTiles();

    Objects::AutoPtr<Devices::IImage> m_pixels;
    std::unique_ptr<RasterImageManager> m_manager; ///< made at the first draw
    RasterResolution m_resolution;
    Objects::Matrix4<double> m_toWorld; ///< of the draw that runs
};

} // namespace VYR::Tessaro
