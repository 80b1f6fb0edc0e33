/*
 * Sets up the windows in which a drawing is looked at, takes pictures and picks from them, and
 * lets later windows catch up with earlier ones. A Stage builds the kernel, then the drawing, then
 * the old window. Changes to views go through onViews(), which keeps them, and makeNew() and
 * makeNeighbour() replay them in the same order. A neighbour also borrows the model of another
 * window, so it has to be destroyed before that one.
 */
#include "sameness/Stage.h"

#include "host/GsSelectionHit.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"

#include <set>

Shown::Shown(GsKernelFixture& kernel, Drawing& drawing, bool listens, const Shown* neighbour)
    : width(drawing.width() * kScale), height(drawing.height() * kScale), kernel(kernel), drawing(drawing),
      window(2 * width, height), device(kernel->createDevice(&window, 0)),
      model(neighbour ? neighbour->model
                      : kernel->createModel(ZxGsModel::kMain, &drawing.db, &zxdbOpenDrawable, &zxdbCloseDrawable)),
      m_ownsModel(!neighbour), m_highlights(static_cast<ZxQorIntModel*>(kernel->createModel(
                                   ZxGsModel::kHighlight, &drawing.db, &zxdbOpenDrawable, &zxdbCloseDrawable))) {
    device->setBackgroundColor(neighbour ? 0xFFFFFFFF : 0xFF000000);
    std::array<uint32_t, 256> palette;
    // For a neighbour one bit of each colour byte flips, 0x00FF00 becoming 0x40BF40, so the two
    // windows of one model have to show different colours for the same index.
    for (size_t i = 0; i < palette.size(); ++i)
        palette[i] = 0xFF000000 | (ZxCmEntityColor::palette[i] ^ (neighbour ? 0x404040 : 0));
    device->setLogicalPalette(palette.data(), int32_t(palette.size()));
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    if (listens)
        kernel->setModelForKey(&drawing.db, model, 0);
    for (int i = 0; i < 2; ++i) {
        views[size_t(i)] = kernel->createView();
        views[size_t(i)]->setViewport({i * width, 0, (i + 1) * width - 1, height - 1});
        device->add(views[size_t(i)]);
        ZxDbBlockTableRecord* space = nullptr;
        if (zxdbOpenObject(space, drawing.db.modelSpace(), ZxDbOpenMode::kForRead) == Quor::ErrorStatus::eOk) {
            views[size_t(i)]->add(space, model);
            space->close();
        }
        look(i, drawing.width() / 2.0, drawing.height() / 2.0, 1);
        m_roots[size_t(i)] = m_highlights->createHighlightDrawable(nullptr, 0, 0, views[size_t(i)]);
        views[size_t(i)]->add(m_roots[size_t(i)], m_highlights);
    }
    views[1]->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
}

// Taken down from the inside: roots leave their view before they are destroyed, views leave the
// device before they are deleted, then the models go and the device last. A borrowed model is left
// to its owner.
Shown::~Shown() {
    for (size_t i = 0; i < 2; ++i) {
        views[i]->erase(m_roots[i]);
        m_highlights->destroyHighlightDrawable(m_roots[i]);
        device->erase(views[i]);
        kernel->deleteView(views[i]);
    }
    kernel->deleteModel(m_highlights);
    if (m_ownsModel)
        kernel->deleteModel(model);
    kernel->deleteDevice(device);
}

void Shown::look(int view, double x, double y, double size) const {
    const ZxGePoint3d target(x, y, 0);
    views[size_t(view)]->setView(target + eye, target, {0, 1, 0}, drawing.width() * size, drawing.height() * size,
                                 projection);
}

void Shown::lookAgain() const {
    for (int view = 0; view < 2; ++view)
        look(view, drawing.width() / 2.0, drawing.height() / 2.0, 1);
}

Picture Shown::frame() {
    // Where nobody waits for the picture, entities draw by jobs.
    const bool byJobs = Spanlet::global()->config()->threading;
    // The first pass updates, and so does each later one that finds the window invalidated since.
    // With counts of 3, 4 and 4 the first two passes update and the third ends the loop if the
    // device is valid. The limit of a hundred keeps a picture that doesn't settle from looping
    // forever.
    for (int i = 0; i < 100 && byJobs; ++i) {
        if (const int asked = window.invalidations(); i == 0 || asked != m_invalidations) {
            m_invalidations = asked;
            device->update(nullptr, true);
        } else if (device->isValid()) {
            break;
        }
        GetQorInternalServicesInstance()->runMainThreadRequests(2);
    }
    device->update(nullptr, false);
    Picture picture;
    picture.pixels = window.frame(picture.width, picture.height);
    return picture;
}

std::string Shown::picks(int view, int item, int place) {
    struct Found {
        const Drawing& drawing;
        std::set<std::string> hits;
    } found{drawing, {}};
    const ZxGePoint3d corner = drawing.corner(item, place);
    // Rows count downwards and the drawing upwards: with a height of 200, a corner at (30, 10)
    // gives x 60 and y 180. The rectangle stays two pixels inside the cell, to keep clear of the
    // cells around it.
    const int x = int(corner.x) * kScale, y = height - int(corner.y) * kScale, size = Pen::kCell * kScale;
    ZxQorSelectionRequest request;
    const int32_t rect[] = {x + 2, y - size + 2, x + size - 2, y - 2};
    std::copy(std::begin(rect), std::end(rect), request.rect);
    request.mode = 1;
    request.context = &found;
    request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
        Found& found = *static_cast<Found*>(context);
        std::string text;
        ZxArray<ZxGsDrawableLink>& path = data->drawablePath();
        for (int i = 0; i < int(path.length()); ++i) {
            const auto name = found.drawing.names.find(path[i].id);
            text += (name == found.drawing.names.end() ? "part" : name->second) + "/";
        }
        if (hit->flag == 0)
            found.hits.insert(text + std::to_string(data->marker()) + " kind " + std::to_string(data->hitKind()));
        return false;
    };
    GetQorInternalServicesInstance()->select(views[size_t(view)], request);
    // The set has sorted the hits and dropped repeated ones, so two results compare equal whatever
    // order the hits came in.
    std::string all;
    for (const std::string& hit : found.hits)
        all += hit + "; ";
    return all;
}

void Shown::highlight(int64_t marker) {
    for (int item = 0; item < int(drawing.items.size()); ++item)
        for (int place = 0; place < Drawing::kPlaces; ++place) {
            ZxArray<ZxGsDrawableLink> path;
            for (const ZxDbObjectId id : drawing.path(item, place))
                path.append({id, nullptr, nullptr});
            for (ZxGsView* view : views)
                m_highlights->highlightPath(path, marker, GS::HighlightStyle(1), view, false, 0);
        }
}

void Shown::stopHighlights() {
    for (ZxGsView* view : views)
        m_highlights->unhighlightAll(view);
}

// The comma first sets the global switch, then yields the flag for the kernel. As the kernel is
// the first member, the switch is set before the kernel, the drawing and the old window are made.
Stage::Stage(const Session& session)
    : kernel((Spanlet::global()->config()->gsPath = kRoads[session.road].byJobs, kRoads[session.road].threaded)),
      drawing(session.items), old(kernel, drawing, true) {}

Stage::~Stage() { Spanlet::global()->config()->gsPath = false; }

// The change is called again on windows made later, so it must work on whichever window it is
// given, and what it captures has to live as long as the stage.
void Stage::onViews(std::function<void(Shown&)> change) {
    change(old);
    if (neighbour)
        change(*neighbour);
    m_changes.push_back(std::move(change));
}

std::unique_ptr<Shown> Stage::makeNew() {
    auto made = std::make_unique<Shown>(kernel, drawing, false);
    for (const auto& change : m_changes)
        change(*made);
    return made;
}

std::unique_ptr<Shown> Stage::makeNeighbour(const Shown& of) {
    auto made = std::make_unique<Shown>(kernel, drawing, false, &of);
    for (const auto& change : m_changes)
        change(*made);
    return made;
}

void Stage::update() {
    old.frame();
    if (neighbour)
        neighbour->frame();
}
