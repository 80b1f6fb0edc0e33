/*
 * Draws a raster image by the tiles in sight. The node works out where the picture stands, the
 * manager compares what is seen with the last time and, on a change, gathers the tiles anew. Their
 * textures come from the device's cache, from pixels in RasterTileCache or from the image itself.
 * The order is fixed: computeVisibleRasterTiles sets what updateRasterTiles reads, and that makes
 * the lists which showTiles hands to the effect.
 */
#include "images/RasterImageNode.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/scene/TraversalState.h"

#include <algorithm>
#include <cmath>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

namespace VYR::Tessaro {

using namespace Graphics;

RasterImageManager::RasterImageManager(RasterImage<double>& image, IImage& pixels)
    : m_image(&image), m_pixels(&pixels),
      m_name(image.Attribute()->Name() ? image.Attribute()->Name()->Text() : std::wstring()),
      m_showsClear(image.Attribute()->mTransparent) {
    // loadRasterTilePixels may recolour the clear pixels of such a picture, so under one name two
    // views could get each other's tiles.
    if (!m_name.empty() && m_showsClear)
        m_name += L"~"; // its tiles differ
    if (!m_name.empty())
        RasterTileCache::get().addUse(m_name);
}
RasterImageManager::~RasterImageManager() {
    if (!m_name.empty())
        RasterTileCache::get().removeUse(m_name);
}

bool RasterImageManager::computeVisibleRasterTiles(ADrawContext& context, const Matrix4<double>& toWorld,
                                                   RasterResolution resolution) {
    const BoundedPlane<double>* plane = m_image->SurfaceModel();
    const SBox2 viewport = context.Viewport();
    const double width = viewport.maxX - viewport.minX, height = viewport.maxY - viewport.minY;
    const int columns = m_pixels->Width(), rows = m_pixels->Height();
    if (!plane || columns <= 0 || rows <= 0)
        return false;
    if (width <= 0 || height <= 0) {
        Sys::Error(L"bad target size = 0");
        return false;
    }
    const RasterVisibility visible =
        visiblePart(*plane, columns, rows, toWorld * context.ExactViewProjection(), width, height);
    // Out of sight nothing is forgotten: m_visible stays, so the same view again returns false and
    // the effect's tiles still fit.
    if (visible.isEmpty())
        return false;
    const double scale = chooseRasterScale(visible, columns, rows);
    const auto isSame = [](double a, double b) { return std::abs(a - b) <= 1e-6; };
    // The old scale is worked out again from m_visible, as updateRasterTiles may have halved
    // m_scale; compared with that, an unmoved view would look changed at each draw. The first view
    // differs from an unset m_visible, which starts at 2e30.
    if (isSame(visible.u0, m_visible.u0) && isSame(visible.v0, m_visible.v0) && isSame(visible.u1, m_visible.u1) &&
        isSame(visible.v1, m_visible.v1) && isSame(scale, chooseRasterScale(m_visible, columns, rows)) &&
        resolution == m_resolution)
        return false;
    m_visible = visible;
    m_resolution = resolution;
    m_scale = scale;
    // Enough for upright pictures at any scale and place, and for most that are turned. What is seen aslant reaches
    // far.
    constexpr double kLeast = 20;
    // Three times the tiles that would cover the window: 1920 by 1080 gives 23.7, so 23, while
    // 1024 by 768 gives 9 and is raised to 20. std::clamp needs kLeast to be no more than
    // kMostTiles.
    m_mostTiles =
        size_t(std::clamp(3 * width * height / (kTileSize * kTileSize), kLeast, double(RasterImageEffect::kMostTiles)));
    return true;
}

// Needs a computeVisibleRasterTiles that returned true before it: m_scale starts at -1 and
// m_mostTiles at 0. Entry i of m_textures and entry i of m_indices belong to the same tile.
void RasterImageManager::updateRasterTiles(AVirtualDevice& device) {
    m_textures = new TextureInstanceArray; // the effect holds the last ones
    m_indices.clear();
    const auto collect = [&] {
        return collectRasterTiles(m_visible, m_pixels->Width(), m_pixels->Height(), m_scale, m_resolution, m_name);
    };
    std::vector<RasterImageTile> tiles = collect();
    // Half the scale leaves about a quarter of the tiles. collect reads m_scale afresh, and
    // scale() later tells the effect which one was reached.
    while (tiles.size() > m_mostTiles) {
        m_scale /= 2;
        tiles = collect();
    }
    // Asked with the key alone, before pixels are read; null sends the tile to loadNewTiles.
    const auto textureOf = [&](const RasterImageTile& tile) {
        return tile.key.empty() ? nullptr : device.Caches()->Textures()->Acquire(&tile.key, {}, nullptr);
    };
    std::vector<AutoPtr<ASimpleTexture>> textures(tiles.size());
    std::ranges::transform(tiles, textures.begin(), textureOf);
    loadNewTiles(tiles, textures, device);
    const AutoPtr<ASamplerState> sampler = device.Caches()->SamplerStates()->Acquire(1, kClamp);
    for (size_t i = 0; i < tiles.size(); ++i) {
        if (!textures[i])
            textures[i] = makeTexture(tiles[i], device);
        if (textures[i])
            m_hasTransparency = textures[i]->HasTransparentAlpha();
        // A tile that couldn't be read is added with a null texture, which keeps both lists in
        // step.
        m_textures->Add(AutoPtr<TextureInstance>(new TextureInstance(textures[i].Get(), sampler.Get())).Get());
        m_indices.emplace_back(float(tiles[i].column), float(tiles[i].row));
    }
}

void RasterImageManager::loadNewTiles(std::vector<RasterImageTile>& tiles,
                                      const std::vector<AutoPtr<ASimpleTexture>>& textures, AVirtualDevice& device) {
    RasterTileCache& cache = RasterTileCache::get();
    // Points into tiles, which mustn't grow or shrink until the last loop is done.
    std::vector<RasterImageTile*> added;
    for (size_t i = 0; i < tiles.size(); ++i) {
        if (textures[i])
            continue;
        // The key holds column, row, scale and resolution, so the known tile can replace the whole
        // entry.
        if (RasterImageTile known = cache.find(tiles[i].key); known.isLoaded())
            tiles[i] = std::move(known);
        else
            added.push_back(&tiles[i]);
    }
    // Runs on several threads at once: each call writes to its own tile, but they share m_pixels.
    // A failed read leaves the tile unloaded.
    const auto load = [&](size_t i) { loadRasterTilePixels(*added[i], *m_pixels, device, m_showsClear); };
    if (!added.empty())
        load(0);                        // may make the smaller picture that all others read
    tbb::this_task_arena::isolate([&] { // nobody else's work meanwhile
        tbb::parallel_for(size_t(1), std::max(size_t(1), added.size()), load);
    });
    // Added once the threads are done, in tile order. Should the cache drop some at once, the
    // entries in tiles still share their pixels.
    for (const RasterImageTile* tile : added)
        if (tile->isLoaded())
            cache.add(*tile);
}

AutoPtr<ASimpleTexture> RasterImageManager::makeTexture(const RasterImageTile& tile, AVirtualDevice& device) const {
    if (!tile.isLoaded())
        return nullptr;
    ImageDescription description;
    description.Width = tile.textureWidth;
    description.Height = tile.textureHeight;
    description.Format = tile.format;
    description.RowPitch = tile.rowPitch;
    description.HasTransparency = tile.hasTransparency;
    // Without a key the texture can't be asked for again, so a nameless picture is read anew at
    // each change.
    return device.Caches()->Textures()->Acquire(tile.key.empty() ? nullptr : &tile.key, description,
                                                tile.pixels->Data());
}

RasterImageNode<double>::RasterImageNode(RasterImage<double>& image, IImage& pixels, RasterResolution resolution)
    : ImageNode2(&image), m_pixels(&pixels), m_resolution(resolution) {}
RasterImageNode<double>::~RasterImageNode() = default;

void RasterImageNode<double>::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr& children) {
    // Vertices lie around the node's origin, the plane doesn't.
    const double3 origin = GeometryOrigin();
    Matrix4<double> toOrigin, place;
    toOrigin.m[3][0] = -origin.x, toOrigin.m[3][1] = -origin.y, toOrigin.m[3][2] = -origin.z;
    // The shift stands on the left and so acts first. Stored before the base class goes on, for
    // BuildTileMesh reads it.
    m_toWorld = state.FullMatrix(place) ? toOrigin * place : Matrix4<double>();
    ImageNode2::RealizeNode(context, state, children);
}

void RasterImageNode<double>::BuildTileMesh(ADrawContext& context) {
    ImageNode2::BuildTileMesh(context);
    AVirtualDevice* device = context.VirtualDevice();
    // Picks need the mesh only.
    if (!device || context.Region())
        return;
    if (!m_manager)
        m_manager = std::make_unique<RasterImageManager>(static_cast<RasterImage<double>&>(*Model()), *m_pixels);
    if (!m_manager->computeVisibleRasterTiles(context, m_toWorld, m_resolution))
        return;
    m_manager->updateRasterTiles(*device);
    showTiles();
}

void RasterImageNode<double>::showTiles() {
    using Effect = RasterImageEffect;
    auto* effect = dynamic_cast<RasterImageEffectInstance*>(EffectInst());
    if (!effect)
        return;
    const ImageAttribute& look = *Model()->Attribute();
    const auto set = [&](Effect::Parameter parameter) { return effect->Parameter(parameter); };
    // With a negative part no colour is set and the effect keeps its own, as it does for a fade
    // outside 0 to 100.
    if (const float3& color = look.BaseColor(); color.x >= 0 && color.y >= 0 && color.z >= 0)
        set(Effect::kColor)->AsFloat3(color);
    effect->SetBrightness(look.Brightness());
    effect->SetContrast(look.Contrast());
    if (look.Fade() >= 0 && look.Fade() <= 100)
        set(Effect::kFade)->AsFloat(look.Fade());
    set(Effect::kImageSize)->AsFloat2({float(m_pixels->Width()), float(m_pixels->Height())});
    set(Effect::kTileSize)->AsInt(kTileSize);
    set(Effect::kScale)->AsFloat(float(m_manager->scale()));
    effect->SetTileTextures(m_manager->textures());
    effect->SetTileIndices(m_manager->indices());
    set(Effect::kTextureAlphaFlag)->AsBool(m_manager->hasTransparency() && look.mTransparent);
    if (look.mDecal || look.mSecondBlend)
        set(Effect::kTextureDecalFlag)->AsBool(look.mDecal);
}

} // namespace VYR::Tessaro
