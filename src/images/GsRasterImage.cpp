/*
 * Turns a host image entity, its pixels or a filled area into a drawable picture that lies in a
 * plane and is cut at a boundary. The init functions fill m_fill first; cutAt then works out from
 * it the loops around what is seen, and bounds, border lines and the built picture all rest on
 * those loops. Loops are stored in the picture's own coordinates, with the mapper's u and v as its
 * full width and height. pictureIn builds the drawable form on demand from device pixels that
 * GsRasterImageRegistry hands out, and keeps a few results.
 */
#include "images/GsRasterImage.h"

#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPolyline.h"
#include "host/ZxDbImage.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxGeMatrix3d.h"
#include "images/GsImageFiles.h"
#include "images/GsImageModels.h"
#include "images/GsRasterImageRegistry.h"
#include "imaging/ImageServices.h"
#include "scene/GsVisitor.h"

namespace {

// Keeps a database object open for reading for its own lifetime and closes it on every way out of
// the scope. A failed open leaves the pointer null, so it has to be tested before it is used.
// Copies are ruled out because each would close the object again.
template <typename Object>
class Opened {
public:
    explicit Opened(ZxDbObjectId id) {
        if (zxdbOpenObject(m_object, id, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
            m_object = nullptr;
    }
    ~Opened() {
        if (m_object)
            m_object->close();
    }
    Opened(const Opened&) = delete;
    explicit operator bool() const { return m_object; }
    Object* operator->() const { return m_object; }
    Object& operator*() const { return *m_object; }

private:
    Object* m_object = nullptr;
};

ZxGiMapper mapperAt(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v) {
    ZxGiMapper mapper;
    mapper.setTransform(ZxGeMatrix3d().setCoordSystem(origin, u, v, ZxGeVector3d::kZAxis));
    return mapper;
}

/// The pixels of an image entity as they are now; they are handed back at once.
Imvo::Image pixelsOf(ZxDbImage& entity, const ZxGiMapper& mapper, const ZxGeMatrix2d& pixelMatrix) {
    const int width = int(entity.imageSize().x), height = int(entity.imageSize().y);
    YqIntImgServices* services = getYqIntImgServices();
    // Also keeps width - 1 and height - 1 below from becoming negative.
    if (!services || width <= 0 || height <= 0)
        return {};
    ZxGePoint3d origin;
    ZxGeVector3d u, v, normal;
    mapper.transform().getCoordSystem(origin, u, v, normal);
    // Asks for the whole picture with both ends included: 640 by 480 pixels run from 0, 0 to 639,
    // 479, in rows of 640 * 4 = 2560 bytes. The two points are opposite corners in the plane.
    const ZxDbImage::PixelRequest request{
        0, 0,           width - 1,           height - 1,      origin, origin + u + v, entity.objectId(),
        3, pixelMatrix, uint32_t(width) * 4, uint32_t(height)};
    ZxDbImage::PixelAnswer answer;
    Imvo::Image image;
    if (entity.requestPixels(request, answer) && answer.pixels && answer.size != 0 && answer.rest == 0) {
        const Imvo::Image borrowed(const_cast<uint8_t*>(answer.pixels), answer.size, width * 4, {width, height},
                                   std::make_shared<Imvo::RgbModel>(1, 1));
        // The borrowed image only wraps the entity's memory, so makeImage has to run before
        // releasePixels.
        if (const auto made = borrowed.isValid() ? services->makeImage(borrowed) : nullptr)
            image = *made;
    }
    // Reached after a refused or incomplete answer too, so that each request has its release.
    entity.releasePixels(answer);
    return image;
}

} // namespace

GsRasterImage::GsRasterImage(uint32_t drawFlags) : GsGeometry(drawFlags) {}
GsRasterImage::~GsRasterImage() = default;

/// What the entity's switches and its boundary say.
void GsRasterImage::takeFrom(const ZxDbRasterImage& entity) {
    m_isShown = entity.isSet(ZxDbRasterImage::kShow);
    m_isShownUnaligned = entity.isSet(ZxDbRasterImage::kShowUnaligned);
    m_fill.displayMode =
        entity.isSet(ZxDbRasterImage::kTransparent) ? QOR::ZxGiImageFill::kTransparent : QOR::ZxGiImageFill::kOpaque;
    const bool isCut = entity.isSet(ZxDbRasterImage::kClip);
    // Inversion counts only while clipping is on. The flag has to be set before cutAt, which hands
    // the whole fill to seenOfPicture.
    m_fill.rasterFlag = isCut && entity.isClipInverted();
    cutAt(isCut ? entity.clipBoundary() : Points());
}

void GsRasterImage::cutAt(std::span<const ZxGePoint3d> boundary) {
    // Set without a boundary too, since bounds, border and picture need it; only the outline is
    // left out then.
    m_seen = seenOfPicture(m_fill, boundary);
    if (boundary.empty())
        return;
    Points closed(boundary.begin(), boundary.end());
    // The first corner is repeated to close the line: four corners give five points.
    closed.push_back(ZxGePoint3d(closed.front()));
    m_outline = acquirePolyline(drawFlags);
    m_outline->setPoints(uint32_t(closed.size()), closed.data());
}

GsPtr<GsRasterImage> GsRasterImage::initFromImageEntity(const ZxDbRasterImage& entity, uint32_t drawFlags) {
    const GsPtr<GsRasterImage> made(new GsRasterImage(drawFlags));
    QOR::ZxGiImageFill& fill = made->m_fill;
    ZxGePoint3d origin;
    ZxGeVector3d u, v;
    entity.getPlacement(origin, u, v);
    fill.mapper = mapperAt(origin, u, v);
    fill.brightness = uint8_t(entity.brightness());
    fill.contrast = uint8_t(entity.contrast());
    fill.fade = uint8_t(entity.fade());
    fill.imageWidth = int(entity.imageSize().x);
    fill.imageHeight = int(entity.imageSize().y);
    // Comes after placement and size, because the loops are worked out from the fill as it is at
    // this moment.
    made->takeFrom(entity);
    made->m_definitionId = entity.definitionId().value();
    made->m_registryKey = GsRasterImageRegistry::keyOf(entity.definitionId().database());
    // If the definition doesn't open or has no picture, the drawable still comes back with its
    // placement and loops, and pictureIn answers with an empty Picture.
    if (const Opened<ZxDbImageDefinition> definition(entity.definitionId()); definition) {
        if (const Imvo::Image* image = definition->loadImage()) {
            fill.image = *image;
            fill.fileName = definition->fileName();
        } else {
            tellMissingPicture(definition->fileName().c_str());
        }
    }
    return made;
}

GsPtr<GsRasterImage> GsRasterImage::initFromPixels(const QOR::ZxGiImageFill& fill, ZxDbObjectId entity,
                                                   const ZxGeMatrix2d& pixelMatrix, const ZxGeMatrix3d& modelMatrix,
                                                   uint32_t drawFlags) {
    const GsPtr<GsRasterImage> made(new GsRasterImage(drawFlags));
    made->m_fill = fill;
    // The drawable lies where the model matrix puts it, while the entity is asked further down
    // with the fill's own mapper, its place before that matrix.
    made->m_fill.mapper.setTransform(modelMatrix * fill.mapper.transform());
    const Opened<ZxDbRasterImage> source(entity);
    // The copied fill is all there is then: cutAt has not run, so there are no loops, no bounds
    // and no border.
    if (!source)
        return made;
    made->takeFrom(*source);
    // Other entities keep the image that came with the fill. The definition id stays 0 on this
    // path, so the registry doesn't share these pixels.
    if (auto* image = dynamic_cast<ZxDbImage*>(&*source))
        made->m_fill.image = pixelsOf(*image, fill.mapper, pixelMatrix);
    return made;
}

GsPtr<GsRasterImage> GsRasterImage::initFromImage(const QOR::ZxGiImageFill& fill, std::span<const ZxGePoint3d> boundary,
                                                  uint32_t drawFlags) {
    const GsPtr<GsRasterImage> made(new GsRasterImage(drawFlags));
    made->m_fill = fill;
    made->cutAt(boundary);
    return made;
}

// Hands each loop over in the coordinates of the mapper's target. The points of all loops lie one
// after another and counts() says how many belong to each, so point runs on from loop to loop.
// With u = (4, 0, 0) and v = (0, 3, 0) the stored point (0.5, 1) becomes origin + (2, 3, 0).
template <typename Visit>
void GsRasterImage::forEachLoop(Visit visit) const {
    if (!m_seen)
        return;
    ZxGePoint3d origin;
    ZxGeVector3d u, v, normal;
    m_fill.mapper.transform().getCoordSystem(origin, u, v, normal);
    const KV_Point_D* point = m_seen->points();
    for (int i = 0; i < m_seen->loop_count(); ++i) {
        Points loop;
        for (const KV_Point_D* const end = point + m_seen->counts()[i]; point < end; ++point)
            loop.push_back(origin + u * point->x + v * point->y);
        visit(loop);
    }
}

// A loop of n corners gives n separate segments, so 2n points. The remainder closes it: with four
// corners the last pair is corner 3 and corner 0.
GsPtr<GsLinestrip> GsRasterImage::border() const {
    Points ends;
    forEachLoop([&](const Points& loop) {
        for (size_t i = 0; i < loop.size(); ++i)
            ends.insert(ends.end(), {loop[i], loop[(i + 1) % loop.size()]});
    });
    if (ends.empty())
        return {};
    GsPtr<GsLinestrip> lines = makeLineSegments(uint32_t(ends.size()), ends.data(), drawFlags);
    lines->primitiveFlags = kSelectionOnly | kOutline;
    return lines;
}

void GsRasterImage::accept(GsVisitor& visitor) { visitor.visitRasterImage(*this); }

void GsRasterImage::computeBounds(GsBounds& bounds) const {
    bounds.clear();
    forEachLoop([&](const Points& loop) {
        for (const ZxGePoint3d& point : loop)
            bounds.add(point.x, point.y, point.z);
    });
}

// The device pixels are fetched first and their identity is the key to m_pictures, so a new device
// image also leads to a new Picture. The reference points into that vector and holds only until a
// later call adds an entry.
const GsRasterImage::Picture& GsRasterImage::pictureIn(GsImageHelper::GsImvoImage::Rgb ink,
                                                       GsImageHelper::GsImvoImage::Rgb paper) {
    static const Picture none;
    if (!m_fill.image.isValid())
        return none;
    if (m_fill.firstColour != m_fill.secondColour) { // the fill has its own
        // The lowest byte is the first channel: 0x332211 gives 0x11, 0x22, 0x33.
        const auto bytesOf = [](uint32_t color) {
            return GsImageHelper::GsImvoImage::Rgb{uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16)};
        };
        ink = bytesOf(m_fill.firstColour);
        paper = bytesOf(m_fill.secondColour);
    }
    // Clear pixels that show their colour also count when the picture is reduced.
    const bool isOpaque = m_fill.displayMode != QOR::ZxGiImageFill::kTransparent && !isBitonal();
    // Only the data model is replaced here. The registry compares hasAlpha, which keeps the opaque
    // form apart from the one with alpha.
    const Imvo::Image image =
        isOpaque ? m_fill.image.withModel(std::make_shared<Imvo::OpaqueModel>(m_fill.image.dataModel())) : m_fill.image;
    const auto pixels = GsRasterImageRegistry::get().deviceImage(m_registryKey, m_definitionId, image, ink, paper);
    for (const Picture& picture : m_pictures)
        if (picture.pixels == pixels)
            return picture;
    // The colours of earlier builds are rarely asked for again.
    if (m_pictures.size() >= 4)
        m_pictures.clear();
    m_pictures.push_back({pixels, newRasterImage(m_fill, m_seen, *pixels)});
    return m_pictures.back();
}
