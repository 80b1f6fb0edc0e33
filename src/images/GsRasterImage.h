#pragma once

#include "host/ZxDbObjectId.h"
#include "host/ZxGePoint3d.h"
#include "images/GsImvoImage.h"
#include "images/RasterImage.h"
#include "images/ZxGiImageFill.h"
#include "scene/GsGeometry.h"

#include <span>

class GsLinestrip;
class GsPolyline;
class ZxDbRasterImage;
struct ZxGeMatrix2d;
struct ZxGeMatrix3d;

/// A picture of any size that the host has attached, in its plane and cut at its boundary. What can't be opened or
/// loaded draws nothing. Main thread.
class GsRasterImage final : public GsGeometry {
public:
    using Points = std::vector<ZxGePoint3d>;

    /// A raster-image entity with the picture of its definition.
    static GsPtr<GsRasterImage> initFromImageEntity(const ZxDbRasterImage& entity, uint32_t drawFlags);
    /// An image entity that hands its pixels over; the fill says where they lie before the matrix.
    static GsPtr<GsRasterImage> initFromPixels(const QOR::ZxGiImageFill& fill, ZxDbObjectId entity,
                                               const ZxGeMatrix2d& pixelMatrix, const ZxGeMatrix3d& modelMatrix,
                                               uint32_t drawFlags);
    /// An area that is filled with a picture.
    static GsPtr<GsRasterImage> initFromImage(const QOR::ZxGiImageFill& fill, std::span<const ZxGePoint3d> boundary,
                                              uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::RasterImage; }
    std::string className() const override { return "GsRasterImage"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsImageNodes.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

    /// What the device reads, and how the render library places it. Both null without a picture.
    struct Picture {
        VYR::Objects::AutoPtr<GsImageHelper::GsImvoImage> pixels;
        VYR::Objects::AutoPtr<VYR::Tessaro::RasterImage<double>> image;
    };
    /// Bitonal pictures are made for each pair of colours.
    const Picture& pictureIn(GsImageHelper::GsImvoImage::Rgb ink, GsImageHelper::GsImvoImage::Rgb paper);
    bool isBitonal() const { return m_fill.image.isValid() && m_fill.image.dataModel()->type() == 4; }

    /// Plots leave images out that are switched off, or that lie askew unless told otherwise.
    bool isPlotted(bool isAligned) const { return m_isShown && (isAligned || m_isShownUnaligned); }
    /// Around what is seen, as plots show it; null when the picture isn't cut.
    GsPolyline* outline() const { return m_outline.get(); }
    /// Lines around all that is seen of the picture, for picks and highlights only: a lit picture would be hard to see.
    /// Null when nothing is.
    GsPtr<GsLinestrip> border() const;

private:
    explicit GsRasterImage(uint32_t drawFlags);
    ~GsRasterImage() override;
    void takeFrom(const ZxDbRasterImage& entity);
    void cutAt(std::span<const ZxGePoint3d> boundary);
    /// For each loop around what is seen.
    template <typename Visit>
    void forEachLoop(Visit visit) const;

    QOR::ZxGiImageFill m_fill;
    KV_Contour_Set m_seen;
    GsPtr<GsPolyline> m_outline;
    uint64_t m_definitionId = 0;
    int64_t m_registryKey = 0;
    bool m_isShown = true, m_isShownUnaligned = true;
    std::vector<Picture> m_pictures;
};
