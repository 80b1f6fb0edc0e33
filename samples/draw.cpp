// A host program in small: it shows the sample drawing in a window and writes the window's picture, then a second one
// in which a room is selected and a door lies under the cursor, and a ray-traced one of the solids.
#include "Drawing.h"

#include "kernel/GsExports.h"

#include "host/GsSelectionHit.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/QorInternalServices.h"
#include "host/Spanlet.h"
#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsDevice.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsView.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"
#include "imaging/PictureFile.h"
#include "raytracer/LumexToolkit.h"
#include "windows/MetafileDeviceContext.h"
#include "windows/Window.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

namespace {

bool write(const windows::Window& window, const char* path) {
    Imvo::Size size;
    // Fills in the size as well, so it has to come before the picture is described. The rows are
    // packed, four bytes to a pixel.
    std::vector<uint32_t> frame = window.frame(size.width, size.height);
    const Imvo::Image picture(frame.data(), frame.size() * 4, size.width * 4, size,
                              std::make_shared<Imvo::RgbModel>(1, 2));
    return PictureFile::write(path, PictureFile::Format::png, picture, false);
}

/// What a view shows, on paper: a metafile that other programs open.
bool writeMetafile(ZxGsView& view, ZxDbDatabase& database, const std::filesystem::path& path) {
    ZxGsDCRect viewport;
    view.getViewport(viewport);
    constexpr int kFiner = 2;
    WmfPaintParameters parameters;
    parameters.view = &view;
    // The edges of a viewport belong to it, hence the + 1: columns 0 to 699 are 700 pixels and
    // become 1400 on paper. Line weights grow by the same factor, or lines would look half as
    // wide.
    parameters.width = uint32_t(viewport.right - viewport.left + 1) * kFiner;
    parameters.height = uint32_t(viewport.top - viewport.bottom + 1) * kFiner;
    parameters.whiteSubstitution = true;
    parameters.lineWeightScale = kFiner;

    QorInternalServices* services = GetQorInternalServicesInstance();
    ZxDbObject* space = nullptr;
    if (zxdbOpenObject(space, database.modelSpace(), ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return false;
    GsWmfPainterBuilder* builder = services->painterBuilder();
    builder->prepare(parameters);
    ZxArray<ZxWmfPainter*> painters;
    painters.append(builder->createPainter(services->nodeOf(space)));
    windows::MetafileDeviceContext paper(int(parameters.width), int(parameters.height));
    services->drawToMetafile(painters, &paper);
    // The painter goes first and the object it was made for is closed after it; both happen before
    // saving, whose result is then the only one left to report.
    builder->destroyPainter(painters[0]);
    space->close();
    return paper.save(path);
}

/// What the user has selected or points at, lit up in a view.
class Highlights {
public:
    // The initialisers depend on the order in which the members are declared: the root is made by
    // the model, so `m_model` must stay before `m_root`.
    Highlights(ZxQorIntGraphicsKernel& kernel, ZxGsView& view, ZxDbDatabase& database)
        : m_kernel(kernel), m_view(view), m_model(static_cast<ZxQorIntModel*>(kernel.createModel(
                                              ZxGsModel::kHighlight, &database, zxdbOpenDrawable, zxdbCloseDrawable))),
          m_root(m_model->createHighlightDrawable(nullptr, 0, 0, &view)) {
        view.add(m_root, m_model);
    }
    // Takes things down in the reverse order: the view lets go of the root, the model destroys it,
    // and then the model itself goes. View and kernel must still exist.
    ~Highlights() {
        m_view.erase(m_root);
        m_model->destroyHighlightDrawable(m_root);
        m_kernel.deleteModel(m_model);
    }
    // A copy would destroy the same root and model a second time.
    Highlights(const Highlights&) = delete;

    enum Reason : uint8_t { kSelected = 0, kUnderCursor = 1 };
    /// Everything that touches the rectangle between two corners of the drawing.
    void add(const ZxGePoint3d& lowerLeft, const ZxGePoint3d& upperRight, Reason reason) {
        ZxGsDCRect viewport;
        m_view.getViewport(viewport);
        const ZxGePoint3d from = m_view.worldToDeviceMatrix() * lowerLeft,
                          to = m_view.worldToDeviceMatrix() * upperRight;
        ZxQorSelectionRequest request;
        // Device y grows upwards, while the request counts from the viewport's upper left corner
        // downwards, so the corners swap their y. With top 639, an upper corner at y 600 becomes
        // 39 and a lower one at 500 becomes 139.
        const int32_t rect[] = {int32_t(from.x) - viewport.left, viewport.top - int32_t(to.y),
                                int32_t(to.x) - viewport.left, viewport.top - int32_t(from.y)};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.mode = 1;
        request.context = &m_found;
        // Captures nothing and reaches the list through the context pointer. Hits with another
        // flag than 0 are passed over.
        request.hit = [](void* found, ZxQorSelectionData* data, GsSelectionHit* hit) {
            if (hit->flag == 0)
                static_cast<Paths*>(found)->push_back(data->drawablePath());
            return false;
        };
        GetQorInternalServicesInstance()->select(&m_view, request);
        // Takes the paths out and leaves the list empty, so that the next call doesn't light the
        // old ones again with its own reason.
        for (const auto& path : std::exchange(m_found, {}))
            m_model->highlightPath(path, 0, GS::HighlightStyle(kHalo), &m_view, false, reason);
    }

private:
    using Paths = std::vector<ZxArray<ZxGsDrawableLink>>;
    static constexpr uint32_t kHalo = 6;

    ZxQorIntGraphicsKernel& m_kernel;
    ZxGsView& m_view;
    ZxQorIntModel* const m_model;
    ZxGiDrawable* const m_root;
    Paths m_found;
};

} // namespace

int main(int argc, char** argv) {
    const char* path = argc > 1 ? argv[1] : "drawing.png";
    // Drawn far away or threaded, the picture is the same.
    const double far = std::getenv("DRAW_FAR") ? 1e7 : 0.0;
    Spanlet::global()->setThreaded(std::getenv("DRAW_THREADED") != nullptr);
    // What this host wants of the system beyond plain drawing.
    Spanlet::global()->config()->setEntry(L"QUOR_FullShadows", true);
    VYR::Lumex::LumexToolkit::Enable(true);

    std::printf("Making the drawing\n");
    const ZxGeVector3d offset(far, far, 0);
    // Declared before everything that shows it, because the models work on its databases until
    // they are deleted at the end.
    Drawing drawing(offset);

    DBRMInit();
    ZxQorIntGraphicsKernel* kernel = AcquireGraphicsKernel();
    if (!kernel) {
        std::fprintf(stderr, "The graphics system did not start\n");
        return 1;
    }
    constexpr int kWidth = 1280, kHeight = 640, kPlanWidth = 700;
    windows::Window window(kWidth, kHeight);
    ZxGsDevice* device = kernel->createDevice(&window, 0);
    if (!device) {
        std::fprintf(stderr, "This machine can't show drawings: no usable OpenGL\n");
        return 1;
    }
    device->setBackgroundColor(0xFF302821);
    std::array<uint32_t, 256> palette;
    // The highest byte is filled in for every entry.
    for (size_t i = 0; i < palette.size(); ++i)
        palette[i] = 0xFF000000 | ZxCmEntityColor::palette[i];
    device->setLogicalPalette(palette.data(), int32_t(palette.size()));

    // Gives a database a model and a view between two pixel columns, both included. The caller has
    // to delete both. If the model space can't be opened, the view is still returned, but empty.
    const auto show = [&](ZxDbDatabase& database, int left, int right) {
        ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &database, zxdbOpenDrawable, zxdbCloseDrawable);
        kernel->setModelForKey(&database, model, 0);
        ZxGsView* view = kernel->createView();
        view->setViewport({left, 0, right, kHeight - 1});
        device->add(view);
        ZxDbObject* space = nullptr;
        if (zxdbOpenObject(space, database.modelSpace(), ZxDbOpenMode::kForRead) == Quor::ErrorStatus::eOk) {
            view->add(space, model);
            space->close();
        }
        return std::pair(view, model);
    };

    const auto [plan, planModel] = show(drawing.plan, 0, kPlanWidth - 1);
    // The middle of the sheet's frame: halfway from -2.9 to 14.6 is 5.85, and from -4.3 to 11.5 it
    // is 3.6.
    const ZxGePoint3d middle = ZxGePoint3d(5.85, 3.6, 0) + offset;
    // The field has the proportions of the viewport, 700 by 640, so 18.1 across gives about 16.5
    // upwards. That leaves a margin around the frame of 17.5 by 15.8.
    plan->setView(middle + ZxGeVector3d(0, 0, 10), middle, ZxGeVector3d(0, 1, 0), 18.1, 18.1 * kHeight / kPlanWidth,
                  ZxGsView::kParallel);

    const auto [solids, solidsModel] = show(drawing.solids, kPlanWidth, kWidth - 1);
    const ZxGePoint3d target = ZxGePoint3d(0, 0, 0.6) + offset;
    solids->setView(target + ZxGeVector3d(7, -11, 7.5), target, ZxGeVector3d::kZAxis, 10.5, 10.5,
                    ZxGsView::kPerspective);
    solids->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    solids->setBackground(drawing.background);

    std::printf("Drawing\n");
    device->update(nullptr, false);
    bool written = write(window, path);
    // `written` stands last, so that this file is attempted even if the one before failed.
    written = writeMetafile(*plan, drawing.plan, std::filesystem::path(path).replace_extension("emf")) && written;

    // "drawing.png" leads to "drawing-highlighted.png" in the same folder.
    const std::string litPath = std::filesystem::path(path).replace_extension().string() + "-highlighted.png";
    {
        plan->excludeLayer(drawing.dimensions); // from this view alone
        // The block ends the highlights' life here, while the view and the kernel that their
        // destructor needs still exist.
        Highlights highlights(*kernel, *plan, drawing.plan);
        // Bedroom 1, whose walls have their inner faces at 0.15 and 3.925. The rectangle reaches
        // slightly beyond them and so touches the walls as well.
        highlights.add(ZxGePoint3d(0.1, 4.55, 0) + offset, ZxGePoint3d(3.95, 8.9, 0) + offset, Highlights::kSelected);
        // A small square around (7.5, 2.6). It lies on the leaf of the door hinged at (8.0, 2.6),
        // which is turned by 90 degrees and reaches to 7.1.
        highlights.add(ZxGePoint3d(7.45, 2.55, 0) + offset, ZxGePoint3d(7.55, 2.65, 0) + offset,
                       Highlights::kUnderCursor);
        device->update(nullptr, false);
        written = write(window, litPath.c_str()) && written;
    }

    // The solids alone, as large as the window.
    const std::string tracedPath = std::filesystem::path(path).replace_extension().string() + "-raytraced.png";
    std::printf("Following rays of light\n");
    device->erase(plan);
    solids->setViewport({0, 0, kWidth - 1, kHeight - 1});
    // The same eye and target as before; the field is now 2 to 1, like the viewport of 1280 by
    // 640.
    solids->setView(target + ZxGeVector3d(7, -11, 7.5), target, ZxGeVector3d::kZAxis, 20.5, 10.25,
                    ZxGsView::kPerspective);
    ZxDbLumexRenderSettings settings;
    settings.values.renderLevel = 5;
    Imvo::Image traced({kWidth, kHeight}, std::make_shared<Imvo::RgbModel>(1, 2));
    // The file is written only if the rendering succeeded; an earlier failure doesn't prevent
    // either of them.
    written = solids->renderToImage(&traced, &settings, nullptr, {0, 0, kWidth - 1, kHeight - 1}) &&
              PictureFile::write(tracedPath, PictureFile::Format::png, traced, false) && written;

    for (ZxGsView* view : {plan, solids}) {
        device->erase(view);
        kernel->deleteView(view);
    }
    // The models go after the views that show them, and the kernel last, since it deletes all the
    // others.
    kernel->deleteModel(planModel);
    kernel->deleteModel(solidsModel);
    kernel->deleteDevice(device);
    delete kernel;
    // One failure among the four files is enough for exit code 1; those that succeeded stay on
    // disk.
    if (!written) {
        std::fprintf(stderr, "No pictures could be written to %s\n", path);
        return 1;
    }
    std::printf("%s\n%s\n%s\n", path, litPath.c_str(), tracedPath.c_str());
}
