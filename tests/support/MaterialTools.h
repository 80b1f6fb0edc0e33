/*
 * Makes the ingredients of materials and raster images for tests. picture() writes pixels to a PNG
 * file and returns its path, which mapOf() ties to a mapper and a blend factor; own() supplies
 * plain colours. addImage() takes pixels in memory instead and puts an image and its definition
 * into a database.
 */
#pragma once

#include "host/QorInternalServices.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbMaterial.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGiMaterialTexture.h"
#include "host/ZxGiMaterialTraits.h"
#include "imaging/Image.h"
#include "imaging/PictureFile.h"
#include "kernel/GsExports.h"
#include "support/ScriptedEntity.h"

#include <filesystem>
#include <functional>
#include <unistd.h>

using Material = ScriptedEntity<ZxDbMaterial>;

/// Of this process alone: others run the same tests meanwhile.
struct PictureFolder {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("materials" + std::to_string(getpid()));
    PictureFolder() { std::filesystem::create_directory(path); }
    ~PictureFolder() { std::filesystem::remove_all(path); }
};

/// Pixels are 0xRRGGBB.
inline std::wstring picture(const char* name, int size, const std::function<uint32_t(int, int)>& at) {
    std::vector<uint32_t> words;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            words.push_back(0xFF000000 | at(x, y));
    // One folder serves all calls; it is made at the first and removed with its files when the
    // process ends normally. A name used again means the same file.
    static const PictureFolder folder;
    const std::filesystem::path file = folder.path / (std::string(name) + ".png");
    const Imvo::Image image(words.data(), words.size() * 4, size * 4, {size, size},
                            std::make_shared<Imvo::RgbModel>(1, 2));
    PictureFile::write(file.string(), PictureFile::Format::png, image, false);
    return file.wstring();
}

inline ZxGiMaterialColor own(uint32_t rgb) {
    ZxGiMaterialColor color;
    color.setMethod(1);
    // rgb must fit into 24 bits, or it would mix with the top byte: 0x336699 gives 0xC2336699.
    color.setColor(ZxCmEntityColor(0xC2000000 | rgb));
    return color;
}

inline ZxGiMapper mapperOf(int projection, double repeats = 1) {
    ZxGiMapper mapper;
    mapper.setProjection(projection);
    mapper.setAutoTransform(2); // fits the object
    // The scale is the inverse of the count: 4 repeats give 0.25. Zero repeats would divide by
    // zero.
    mapper.setTransform(ZxGeMatrix3d::scaling(1 / repeats, 1 / repeats, 1 / repeats));
    return mapper;
}

inline ZxGiMaterialMap mapOf(const std::wstring& file, const ZxGiMapper& mapper = mapperOf(1), double blend = 1) {
    auto texture = std::make_shared<ZxGiImageFileTexture>();
    texture->setSourceFileName(file);
    ZxGiMaterialMap map;
    map.setSource(1);
    map.setTexture(texture);
    map.setMapper(mapper);
    map.setBlendFactor(blend);
    return map;
}

/// Draws itself through the services, as the host's own images do.
class ShownImage : public ZxDbRasterImage {
public:
    bool worldDraw(ZxGiWorldDraw* draw) override {
        GetQorInternalServicesInstance()->drawImage(draw, this);
        return true;
    }
};

inline ShownImage* addImage(ZxDbDatabase& db, std::shared_ptr<const Imvo::Image> pixels, const ZxGePoint3d& corner,
                            const ZxGeVector3d& u, const ZxGeVector3d& v) {
    auto image = std::make_unique<ShownImage>();
    image->setImageSize({double(pixels->width()), double(pixels->height())});
    image->setPlacement(corner, u, v);
    auto definition = std::make_unique<ZxDbImageDefinition>();
    // The pixels are moved away here, so their width and height are read before.
    definition->setImage(std::move(pixels));
    // The definition goes into the database first because the image refers to it by id.
    image->setDefinitionId(db.add(std::move(definition), db.modelSpace())->objectId());
    return db.addEntity(std::move(image));
}
