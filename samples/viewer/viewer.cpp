// A viewer to start from: copy this folder, and say in GS where the graphics system is. It serves the library's
// threads, finds what lies under the cursor, lights it up, and edits it. Instead of a user it has a list of events, and
// writes what the window shows after them.
#include "host/GsSelectionHit.h"
#include "host/QorInternalServices.h"
#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxGsDevice.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsView.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"
#include "imaging/DataModel.h"
#include "imaging/PictureFile.h"
#include "kernel/GsExports.h"
#include "windows/Window.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>

// --- The drawing --------------------------------------------------------------------------------------------------

using Points = std::vector<ZxGePoint3d>;

static void fillWithRooms(ZxDbDatabase& drawing) {
    const ZxDbObjectId pictures = drawing.addLayer(L"Pictures")->objectId();
    const ZxDbObjectId walls = drawing.addLayer(L"Walls", ZxCmEntityColor(0xC3000007))->objectId(); // index colour 7

    // A picture. `setFileName` takes one from a file instead.
    Imvo::Image pixels({64, 64}, std::make_shared<Imvo::RgbModel>(1, 2));
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            uint8_t* bgra = pixels.pixelData() + y * pixels.bytesPerRow() + x * 4;
            bgra[0] = uint8_t(60 + y), bgra[1] = uint8_t((x / 8 + y / 8) % 2 ? 110 : 90), bgra[2] = 70, bgra[3] = 255;
        }
    auto* picture = drawing.add(std::make_unique<ZxDbImageDefinition>(), ZxDbObjectId());
    picture->setImage(std::make_shared<Imvo::Image>(pixels));
    auto ground = std::make_unique<ZxDbDrawn<ZxDbRasterImage>>();
    ground->setDefinitionId(picture->objectId());
    ground->setImageSize({64, 64});
    ground->setPlacement({-1, -1, 0}, {14, 0, 0}, {0, 8, 0});
    ground->onWorldDraw = [entity = ground.get()](ZxGiWorldDraw& draw) {
        GetQorInternalServicesInstance()->drawImage(&draw, entity);
        return true;
    };
    drawing.addEntity(std::move(ground), pictures);

    for (int i = 0; i < 3; ++i) {
        auto* room = drawing.addEntity(
            [i](ZxGiWorldDraw& draw) {
                const double x = 4.0 * i;
                const Points outline = {{x, 0, 0}, {x + 3.6, 0, 0}, {x + 3.6, 6, 0}, {x, 6, 0}, {x, 0, 0}};
                draw.geometry().polylineWithNormal(uint32_t(outline.size()), outline.data(), nullptr, -1);
                ZxGiTextStyle style;
                style.setFont(L"DejaVu Sans", false, false, 0, kPitchVariable, kFamilySwiss);
                style.setTextSize(0.5);
                const std::wstring name = L"Room " + std::to_wstring(i + 1);
                draw.geometry().text({x + 0.4, 2.8, 0}, ZxGeVector3d::kZAxis, {1, 0, 0}, name.c_str(), -1, false,
                                     style);
                return true;
            },
            walls);
        room->setLineWeight(50); // half a millimetre
    }
}

// --- The viewer ---------------------------------------------------------------------------------------------------

class Viewer {
public:
    Viewer(ZxDbDatabase& drawing, int width, int height) : m_drawing(drawing), m_window(width, height) {
        Spanlet::global()->setThreaded(true); // before the kernel starts
        DBRMInit();
        m_kernel = AcquireGraphicsKernel();
        m_device = m_kernel ? m_kernel->createDevice(&m_window, 0) : nullptr;
        if (!m_device)
            return;
        m_services = GetQorInternalServicesInstance();
        m_device->setBackgroundColor(0xFF302821);
        std::array<uint32_t, 256> palette;
        for (size_t i = 0; i < palette.size(); ++i)
            palette[i] = 0xFF000000 | ZxCmEntityColor::palette[i];
        m_device->setLogicalPalette(palette.data(), int32_t(palette.size()));
        m_services->setLineWeightDisplay(m_device, true); // else all lines are one pixel wide

        m_model = m_kernel->createModel(ZxGsModel::kMain, &drawing, zxdbOpenDrawable, zxdbCloseDrawable);
        m_kernel->setModelForKey(&drawing, m_model, 0); // it hears of the drawing's changes
        m_view = m_kernel->createView();
        m_view->setViewport({0, 0, width - 1, height - 1});
        m_device->add(m_view);
        ZxDbObject* space = nullptr;
        if (zxdbOpenObject(space, drawing.modelSpace(), ZxDbOpenMode::kForRead) == Quor::ErrorStatus::eOk) {
            m_view->add(space, m_model);
            space->close();
        }
        // What is lit up is a model of its own in the same view.
        m_lights = static_cast<ZxQorIntModel*>(
            m_kernel->createModel(ZxGsModel::kHighlight, &drawing, zxdbOpenDrawable, zxdbCloseDrawable));
        m_lit = m_lights->createHighlightDrawable(nullptr, 0, 0, m_view);
        m_view->add(m_lit, m_lights);
    }
    ~Viewer() {
        if (m_device) {
            m_view->erase(m_lit);
            m_lights->destroyHighlightDrawable(m_lit);
            m_device->erase(m_view);
            m_kernel->deleteView(m_view);
            m_kernel->deleteModel(m_lights);
            m_kernel->deleteModel(m_model);
            m_kernel->deleteDevice(m_device);
        }
        delete m_kernel; // last: this ends the threads
    }
    Viewer(const Viewer&) = delete;

    bool works() const { return m_device != nullptr; }

    void look(ZxGePoint3d middle, double width) {
        const double height = width * m_window.clientHeight() / m_window.clientWidth();
        m_view->setView(middle + ZxGeVector3d(0, 0, 100), middle, {0, 1, 0}, width, height, ZxGsView::kParallel);
        m_isStale = true;
    }

    /// What a program does whenever it has no events: the library's threads need the main one, and ask for a repaint
    /// when there is more to show. Answers whether there was.
    bool idle() {
        m_services->runMainThreadRequests(10); // milliseconds
        const int asked = m_window.invalidations();
        if (asked == m_painted && m_device->isValid() && !m_isStale)
            return false;
        m_painted = asked;
        m_isStale = false;
        m_device->update(nullptr, false);
        return true;
    }

    /// The way to the entity under the cursor: the drawing's space, the entity, and what it may hold. Empty: none.
    ZxArray<ZxGsDrawableLink> under(int x, int y) const {
        ZxArray<ZxGsDrawableLink> path;
        ZxQorSelectionRequest request;
        constexpr int kReach = 3; // pixels
        const int32_t box[] = {x - kReach, y - kReach, x + kReach, y + kReach};
        std::copy(std::begin(box), std::end(box), request.rect);
        request.mode = 1;      // touching
        request.singleHit = 1; // one hit for each thing, the one under the cursor first
        request.context = &path;
        request.hit = [](void* found, ZxQorSelectionData* data, GsSelectionHit* hit) {
            if (hit->flag) // was looked at, and isn't there
                return false;
            *static_cast<ZxArray<ZxGsDrawableLink>*>(found) = data->drawablePath();
            return true; // enough
        };
        m_services->select(m_view, request);
        return path;
    }

    void pointAt(int x, int y) {
        m_lights->unhighlightAll(m_view);
        const ZxArray<ZxGsDrawableLink> path = under(x, y);
        constexpr auto kGlow = GS::HighlightStyle(6);
        if (path.length() > 1)
            m_lights->highlightPath(path, 0, kGlow, m_view, false, 1 /* under the cursor; 0: selected */);
        m_isStale = true;
    }

    /// Edits go through the drawing, and the next update shows them.
    void paint(int x, int y, ZxCmEntityColor color) {
        const ZxArray<ZxGsDrawableLink> path = under(x, y);
        if (path.length() > 1)
            m_drawing.modify<ZxDbEntity>(path[1].id, [&](ZxDbEntity& entity) { entity.setColor(color); });
        m_isStale = true;
    }

    bool write(const char* file) const {
        Imvo::Size size;
        std::vector<uint32_t> frame = m_window.frame(size.width, size.height);
        const Imvo::Image picture(frame.data(), frame.size() * 4, size.width * 4, size,
                                  std::make_shared<Imvo::RgbModel>(1, 2));
        return PictureFile::write(file, PictureFile::Format::png, picture, false);
    }

private:
    ZxDbDatabase& m_drawing;
    windows::Window m_window;
    ZxQorIntGraphicsKernel* m_kernel = nullptr;
    QorInternalServices* m_services = nullptr;
    ZxGsDevice* m_device = nullptr;
    ZxGsModel* m_model = nullptr;
    ZxGsView* m_view = nullptr;
    ZxQorIntModel* m_lights = nullptr;
    ZxGiDrawable* m_lit = nullptr;
    int m_painted = -1;
    bool m_isStale = true;
};

/// A program with a user goes on until the window closes.
static void loop(Viewer& viewer) {
    for (int quiet = 0; quiet < 5; ++quiet)
        if (viewer.idle())
            quiet = 0;
}

int main(int argc, char** argv) {
    const char* file = argc > 1 ? argv[1] : "viewer.png";
    ZxDbDatabase drawing;
    fillWithRooms(drawing);
    Viewer viewer(drawing, 840, 480);
    if (!viewer.works()) {
        std::fprintf(stderr, "This machine can't show drawings\n");
        return 1;
    }
    viewer.look({6, 3, 0}, 14);
    loop(viewer);
    viewer.paint(60, 240, ZxCmEntityColor(0xC2FF9030)); // a click on the first room's wall: true colour
    viewer.pointAt(300, 240);                           // the cursor over the second one's
    loop(viewer);
    if (!viewer.write(file)) {
        std::fprintf(stderr, "%s could not be written\n", file);
        return 1;
    }
    std::printf("%s\n", file);
}
