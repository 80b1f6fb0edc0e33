// Scans of 20,000 pixels by 20,000 under a plan of lines: panned and zoomed frames beside those of the lines alone and
// of lines on a filled area, and the memory that the scan takes.
#include "HostWindow.h"
#include "Measure.h"
#include "host/QorInternalServices.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "imaging/Image.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <vector>

namespace {

// Measures what a large raster adds to the work of drawing a plan while the camera moves. run
// builds a fresh host for each case, lets a callback add what lies beneath, adds the same grid of
// outlines and follows a fixed camera path, returning a Frames. main first runs it with nothing
// beneath, then with one filled square, and then with an image for each pairing of pixel model and
// placement. The pixels of a model are made once by scan and shared by its placements.
const int kSize = amount(20000); // pixels, one a unit

class ShownImage : public ZxDbRasterImage {
public:
    bool worldDraw(ZxGiWorldDraw* draw) override {
        // The image draws nothing itself; it passes itself on to the host's services.
        GetQorInternalServicesInstance()->drawImage(draw, this);
        return true;
    }
};

/// Walls, as a scanner sees them.
std::shared_ptr<const Imvo::Image> scan(std::shared_ptr<const Imvo::DataModel> model) {
    auto image = std::make_shared<Imvo::Image>(Imvo::Size{kSize, kSize}, model);
    const int bytes = image->bytesPerRow();
    // Two finished rows serve the whole image: they are copied row by row below.
    std::vector<uint8_t> blank(size_t(bytes), 0xFF), walls(size_t(bytes), 0xFF);
    // x counts bytes, and x * 8 / bits gives the pixel where a byte begins. At 24 bits byte 1200
    // begins pixel 400, so a new wall starts there. At 1 bit bytes 0 and 1 begin at pixels 0 and
    // 8, both under 12, so the wall is 16 pixels wide.
    for (int x = 0; x < bytes; ++x)
        if (x * 8 / model->bitsPerPixel() % 400 < 12)
            walls[size_t(x)] = uint8_t(x);
    // Bands of 300 rows alternate: rows 0 to 299 are blank, 300 to 599 show walls.
    for (int y = 0; y < kSize; ++y)
        std::memcpy(image->pixelData() + size_t(y) * size_t(bytes), (y / 300 % 2 ? walls : blank).data(),
                    size_t(bytes));
    return image;
}

void addLines(ZxDbDatabase& db) {
    // Squares of 150 units stand 200 apart, a hundred to a row: i = 205 lands at x = 1000, y =
    // 400. The callback keeps its own copy of i because the loop's variable is gone by the time
    // the entity draws.
    for (int i = 0; i < amount(10000); ++i)
        db.addEntity([i](ZxGiWorldDraw& draw) {
            const double x = i % 100 * 200.0, y = i / 100 * 200.0;
            const ZxGePoint3d points[] = {{x, y, 0}, {x + 150, y, 0}, {x + 150, y + 150, 0}, {x, y + 150, 0}};
            draw.geometry().polygon(4, points);
            return true;
        });
}

// panned and zoomed are means over their frames; the worst values show single slow frames that a
// mean would hide.
struct Frames {
    double first = 0, panned = 0, worstPan = 0, zoomed = 0, worstZoom = 0, memory = 0;
};

/// Milliseconds of work, and megabytes.
Frames run(const std::function<void(ZxDbDatabase&)>& add) {
    HostWindow host;
    Frames frames;
    // Taken after the host exists but before any entity is added, so memory covers the lines and
    // what lies beneath, not the host itself.
    const double before = residentBytes();
    add(host.db);
    addLines(host.db);
    host.addModelSpace();
    // zoom is in pixels per unit. Moving the camera happens outside the measured call; the drawing
    // alone counts.
    const auto look = [&](double x, double y, double zoom) {
        host.lookAt({x, y, 0}, HostWindow::kWidth / zoom, HostWindow::kHeight / zoom);
        return spent([&] { host.draw(); }).work;
    };
    // The zoom at which the scan's full height just fits the window.
    const double whole = double(HostWindow::kHeight) / kSize;
    frames.first = look(kSize / 2, kSize / 2, whole);
    const int kPans = amount(100), kZooms = amount(50);
    for (int i = 0; i < kPans; ++i) {
        // At 0.7 pixels per unit a step of 50 by 30 units moves the picture by 35 by 21 pixels, so
        // neighbouring frames share most of their content.
        const double time = look(3000 + i * 50, 5000 + i * 30, 0.7);
        frames.panned += time / kPans;
        frames.worstPan = std::max(frames.worstPan, time);
    }
    for (int i = 0; i < kZooms; ++i) {
        // Zooms in by the same factor from frame to frame, starting at whole; halfway the zoom is
        // the geometric mean of whole and 4, and the last frame stops just short of 4.
        const double time = look(12000, 9000, whole * std::pow(4 / whole, double(i) / kZooms));
        frames.zoomed += time / kZooms;
        frames.worstZoom = std::max(frames.worstZoom, time);
    }
    frames.memory = (residentBytes() - before) / 1e6;
    return frames;
}

} // namespace

int main() {
    DBRMInit();
    const auto show = [](const char* name, const Frames& frames) {
        std::printf("%-24s first %7.0f ms   panned %5.1f ms (worst %5.0f)   zoomed %5.1f ms (worst %5.0f)   %5.0f MB\n",
                    name, frames.first, frames.panned, frames.worstPan, frames.zoomed, frames.worstZoom, frames.memory);
        // Shows a row as soon as it is measured, even when the output goes to a pipe.
        std::fflush(stdout);
    };
    show("lines alone", run([](ZxDbDatabase&) {}));
    // As many pixels as the scans cover.
    show("on a filled area", run([](ZxDbDatabase& db) {
             db.addEntity([](ZxGiWorldDraw& draw) {
                 const double size = kSize;
                 const ZxGePoint3d corners[] = {{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}};
                 draw.subEntityTraits().setFillType(kFillAlways);
                 draw.geometry().polygon(4, corners);
                 return true;
             });
         }));

    std::vector<uint32_t> palette(256);
    // Entry 2 becomes 0xFF020406. Entry 255 carries out of the lower 24 bits, which does no harm
    // as the top byte is already full.
    for (uint32_t i = 0; i < 256; ++i)
        palette[i] = 0xFF000000 | i * 0x010203;
    const std::pair<const char*, std::shared_ptr<const Imvo::DataModel>> models[] = {
        {"bitonal", std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000)},
        {"grey", std::make_shared<Imvo::RgbGrayModel>()},
        {"palette", std::make_shared<Imvo::RgbPaletteModel>(palette)},
        {"colours", std::make_shared<Imvo::RgbModel>(1, 2)}};
    const std::pair<const char*, std::function<void(ShownImage&)>> ways[] = {
        {"", [](ShownImage&) {}},
        {", turned and cut",
         [](ShownImage& image) {
             image.setPlacement({3000, 0, 0}, {17000, 3000, 0}, {-3000, 16000, 0});
             image.setClipBoundary({{4000, 2000, 0}, {18000, 4000, 0}, {11000, 9000, 0}, {15000, 16000, 0}});
             image.setClipInverted(true);
         }},
        {", clear and faded", [](ShownImage& image) {
             image.setDisplayOptions(ZxDbRasterImage::kShow | ZxDbRasterImage::kTransparent);
             image.setFade(40);
         }}};
    for (const auto& [name, model] : models) {
        // These pixels exist before run takes its memory baseline, so the printed megabytes show
        // what drawing adds to them.
        const auto pixels = scan(model);
        for (const auto& [way, change] : ways)
            show((std::string(name) + way).c_str(), run([&, &change = change](ZxDbDatabase& db) {
                     auto definition = std::make_unique<ZxDbImageDefinition>();
                     definition->setImage(pixels);
                     auto image = std::make_unique<ShownImage>();
                     image->setImageSize({double(kSize), double(kSize)});
                     image->setPlacement({0, 0, 0}, {double(kSize), 0, 0}, {0, double(kSize), 0});
                     // The definition goes into the database first, because the image refers to it
                     // by the id it gets there.
                     image->setDefinitionId(db.add(std::move(definition), db.modelSpace())->objectId());
                     // Applied after the defaults, so that a way can replace the placement set
                     // above.
                     change(*image);
                     db.addEntity(std::move(image));
                 }));
    }
}
