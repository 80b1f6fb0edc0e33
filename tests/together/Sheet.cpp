/*
 * Builds drawings, views and models from a scene on one device and takes pictures and click
 * answers from them. The constructor makes one part for the whole scene or one for each piece, and
 * add() fills a part's drawing before it sets up the view, the main model and a second one for
 * highlights. Entities draw through lambdas that refer to their piece in the part, so dress() can
 * later turn one into another thing. Pictures of the window go through frame(), which updates
 * first, while paper() and traced() render the first part without an update.
 */
#include "together/Sheet.h"

#include "host/GsSelectionHit.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/QorInternalServices.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiLightTraits.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxGsDevice.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsView.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"
#include "host/ZxWmfPainter.h"
#include "imaging/Image.h"
#include "windows/MemoryDeviceContext.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <set>

namespace {

// Keeps the model space open just while `use` runs. If it can't be opened, `use` isn't called and
// the caller isn't told.
template <typename F>
void withSpace(ZxDbDatabase& db, F&& use) {
    ZxDbBlockTableRecord* space = nullptr;
    if (zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return;
    use(*space);
    space->close();
}

} // namespace

Sheet::Sheet(GsKernelFixture& kernel, const Scene& scene, bool together, bool standForThemselves)
    : m_kernel(kernel), m_scene(scene), m_together(together), m_standForThemselves(standForThemselves),
      m_device(kernel->createDevice(&m_window, 0)) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(m_device, true);
    if (together)
        add(scene.pieces, -1);
    else
        for (const Scene::Piece& piece : scene.pieces)
            add({piece}, piece.number);

    // Layers have their colours from the beginning, unless there is something to change.
    const bool changes = together && !standForThemselves && !scene.former.empty();
    // Layer i gets the colour of number i + shift. The flag passed below counts as 0 or 1, so with
    // changes layer 3 first has the colour of 4 and gets its own at the end.
    const auto paintLayers = [&](int shift) {
        for (const auto& part : m_parts)
            for (size_t i = 0; i < part->with.layers.size(); ++i)
                part->db.modify<ZxDbLayerTableRecord>(part->with.layers[i], [&](auto& layer) {
                    layer.setColor(ZxCmEntityColor(0xC2000000 | Scene::colorOf(int(i) + shift)));
                });
    };
    paintLayers(changes);
    if (!changes)
        return;
    Part& part = *m_parts.front();
    const auto dressAs = [&](const std::vector<Scene::Piece>& pieces, int shift) {
        for (const auto& [id, number] : part.numbers)
            for (const Scene::Piece& piece : pieces)
                if (piece.number == number)
                    dress(part, id, piece, number + shift);
    };
    dressAs(scene.former, 1);
    // The former look lies as many places further in the table as there are former pieces,
    // wrapping round: if there were 5 looks, look 3 with 4 former pieces would give (3 + 4) % 5 =
    // 2. The update must come between the two states, or the former one would be overwritten
    // before it was shown.
    part.view->setVisualStyle(looks()[(size_t(scene.look) + scene.former.size()) % looks().size()].style);
    update();
    part.view->setVisualStyle(looks()[size_t(scene.look)].style);
    dressAs(scene.pieces, 0);
    paintLayers(0);
}

Sheet::~Sheet() {
    // Highlights leave the view before their drawable goes, and the view leaves the device before
    // it is deleted, then its models. The drawings are members of the parts, which are destroyed
    // after this body, so they outlast the models made on them.
    for (const auto& part : m_parts) {
        part->view->erase(part->root);
        part->lights->destroyHighlightDrawable(part->root);
        m_device->erase(part->view);
        m_kernel->deleteView(part->view);
        m_kernel->deleteModel(part->lights);
        m_kernel->deleteModel(part->model);
    }
    m_kernel->deleteDevice(m_device);
}

// Must work from whatever state the entity is in, since the constructor may dress it in add(), as
// its former piece and back again. So the traits are reset first, or a former linetype or material
// would stay, and the dress comes last to win over the defaults. The colour also picks the layer:
// 9 gives 9 % 7 = 2.
void Sheet::dress(Part& part, ZxDbObjectId id, const Scene::Piece& piece, int color) {
    const Dress& dress = dresses()[size_t(piece.dress)];
    part.db.erase(id, dress.kind == Dress::kErased);
    part.db.modify<ZxDbEntity>(id, [&](ZxDbEntity& entity) {
        part.shown[piece.number] = piece;
        entity.setLineWeight(-1);
        entity.setLinetypeId(part.db.byLayerLinetype());
        entity.setMaterialId({});
        entity.setTransparency({});
        entity.setLayerId(part.with.layers[size_t(color) % part.with.layers.size()]);
        entity.setColor(ZxCmEntityColor(0xC2000000 | Scene::colorOf(color)));
        dress.dress(entity, part.with);
    });
}

void Sheet::add(const std::vector<Scene::Piece>& pieces, int cell) {
    Part& part = *m_parts.emplace_back(std::make_unique<Part>());
    ZxDbDatabase& db = part.db;
    const Sight& sight = sights()[size_t(m_scene.sight)];
    const bool isBlock = m_scene.layout == Scene::kInBlock || m_scene.layout == Scene::kMirrored;
    if (isBlock)
        part.block = db.addBlock(L"Block")->objectId();
    for (const Scene::Piece& piece : pieces) {
        // The corner is copied, but the piece is a reference into part.shown, whose entries keep
        // their address while the map grows. Parts are held by pointer for the same reason: these
        // references must survive the growth of m_parts.
        auto* entity = db.addEntity(
            [corner = m_scene.cornerOf(piece), &piece = part.shown[piece.number]](ZxGiWorldDraw& draw) {
                const bool isClipped = dresses()[size_t(piece.dress)].kind == Dress::kClipped;
                ZxGiClipBoundary boundary;
                boundary.points.append({corner.x + 6, corner.y + 4});
                boundary.points.append({corner.x + 22, corner.y + 24});
                if (isClipped)
                    draw.geometry().pushClipBoundary(&boundary);
                things()[size_t(piece.thing)].draw(draw, corner);
                if (isClipped)
                    draw.geometry().popClipBoundary();
                return true;
            },
            {}, part.block);
        if (m_standForThemselves)
            entity->onSetAttributes = [entity](ZxGiDrawableTraits& traits) {
                return entity->ZxDbEntity::setAttributes(&traits) | kUsesNesting;
            };
        part.numbers[entity->objectId()] = piece.number;
        dress(part, entity->objectId(), piece, piece.number);
    }
    if (isBlock) {
        // Scaling comes first and would alone put the block left of the window. The shift brings
        // it back: at distance 1, x becomes 192 - x, so 10 lands on 182.
        ZxGeMatrix3d place;
        if (m_scene.layout == Scene::kMirrored)
            place =
                ZxGeMatrix3d::translation({double(kWidth * sight.distance), 0, 0}) * ZxGeMatrix3d::scaling(-1, 1, 1);
        auto* insert = db.addEntity([block = part.block, place](ZxGiWorldDraw& draw) {
            ZxDbBlockTableRecord* record = nullptr;
            if (zxdbOpenObject(record, block, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
                return false;
            draw.geometry().pushModelTransform(place);
            draw.geometry().draw(record);
            draw.geometry().popModelTransform();
            record->close();
            return true;
        });
        part.insert = insert->objectId();
    }

    // Places in the window, from its lower left corner on.
    const bool isPile = m_scene.isPile();
    // Viewports count from the lower left, places from the upper left: a cell with top 0 starts at
    // y = 144 - 0 - 48 = 96. Cell -1 means the whole window, but for a pile the first cell.
    const auto [left, top] = m_scene.placeOf(std::max(cell, 0));
    const bool isCell = cell >= 0 || isPile;
    const int x = isCell ? left : 0, y = isCell ? kHeight - top - Scene::kCell : 0;
    const int width = isCell ? Scene::kCell : kWidth, height = isCell ? Scene::kCell : kHeight;
    part.view = m_kernel->createView();
    part.view->setViewport({x, y, x + width - 1, y + height - 1});
    m_device->add(part.view);
    part.view->setVisualStyle(looks()[size_t(m_scene.look)].style);
    // Tilted, heights shrink to 1 / 1.25 = 0.8, and aside is sqrt(1 - 0.64) = 0.6. The eye then
    // lies along (0, -0.6, 0.8) with (0, 0.8, 0.6) as up, at right angles to it, and 60 units of
    // height show as 48 pixels.
    const double tall = sight.isTilted ? Scene::kTall : 1, aside = std::sqrt(1 - 1 / (tall * tall));
    // A lone view looks at the same part of the drawing as the joint view shows in that cell: one
    // at x 48 has its middle at 72. A pile is seen from the origin on, wherever its view lies in
    // the window.
    const ZxGePoint3d middle(((isPile ? 0 : x) + width / 2.0) * sight.distance,
                             ((isPile ? 0 : y) + height / 2.0) * tall * sight.distance, 0);
    part.view->setView(middle + ZxGeVector3d(0, -aside, 1 / tall) * 100, middle, {0, 1 / tall, aside},
                       width * sight.distance, height * sight.distance,
                       sight.isNear ? ZxGsView::kPerspective : ZxGsView::kParallel);
    part.view->setFrontClipOn(sight.isCut);
    part.view->setFrontClipDistance(5);
    part.view->setBackClipOn(sight.isCut);
    part.view->setBackClipDistance(-5);
    if (sight.hasLamp) {
        auto lamp = std::make_unique<ZxDbDrawn<ZxDbLight>>();
        lamp->type = kDistantLight;
        // Answers two kinds of traits: those of a distant light get the direction, others the
        // light's id. The pointer stays good after the move below, which hands over ownership and
        // leaves the lamp where it is.
        lamp->onSetAttributes = [entity = lamp.get()](ZxGiDrawableTraits& traits) {
            if (auto* light = dynamic_cast<ZxGiDistantLightTraits*>(&traits))
                light->setLightDirection({0.5, 0.4, -1});
            else
                traits.addLight(entity->objectId());
            return uint32_t(kEntity);
        };
        db.addEntity(std::move(lamp));
    }
    part.model = m_kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    m_kernel->setModelForKey(&db, part.model, 0);
    withSpace(db, [&](auto& space) { part.view->add(&space, part.model); });
    part.lights = static_cast<ZxQorIntModel*>(
        m_kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    part.root = part.lights->createHighlightDrawable(nullptr, 0, 0, part.view);
    part.view->add(part.root, part.lights);
}

Sheet::Part& Sheet::partOf(const Scene::Piece& piece) {
    // The piece must be one of the scene's, as the result is dereferenced without a check for the
    // end.
    return **std::ranges::find_if(m_parts, [&](const auto& part) {
        return std::ranges::any_of(part->numbers, [&](const auto& known) { return known.second == piece.number; });
    });
}

void Sheet::update() {
    m_device->update(nullptr, false);
    // With threads, more may be left to draw after the first update. If 3 invalidations are
    // counted then, that is noted and the device updated again; the loop ends once the device is
    // valid and the count is still 3. Without threads it isn't entered.
    for (int seen = 0; Spanlet::global()->config()->threading;) {
        GetQorInternalServicesInstance()->runMainThreadRequests(2);
        if (m_device->isValid() && m_window.invalidations() == seen)
            break;
        seen = m_window.invalidations();
        m_device->update(nullptr, false);
    }
}

Picture Sheet::frame(uint32_t background) {
    m_device->setBackgroundColor(background);
    update();
    Picture picture;
    picture.pixels = m_window.frame(picture.width, picture.height);
    return picture;
}

Picture Sheet::highlighted(int style) {
    for (const auto& part : m_parts) {
        const auto light = [&](ZxDbObjectId id) {
            ZxArray<ZxGsDrawableLink> path;
            path.append({part->db.modelSpace(), nullptr, nullptr});
            path.append({id, nullptr, nullptr});
            part->lights->highlightPath(path, 0, GS::HighlightStyle(style % kStyles), part->view, style >= kStyles, 0);
        };
        if (part->block.isNull())
            for (const auto& [id, number] : part->numbers) {
                // Goes by number and not by position, so both sheets light the same things: 0, 2
                // and 3, but not 1 or 4.
                if (number % 3 != 1)
                    light(id);
            }
        else
            light(part->insert);
    }
    const Picture picture = frame();
    for (const auto& part : m_parts)
        part->lights->unhighlightAll(part->view);
    return picture;
}

// Hits are kept as text in a set, so neither their order nor repeats make two sheets differ. No
// hit gives an empty string, and an entity without a number shows as "?".
std::string Sheet::picked(const Scene::Piece& piece) {
    struct Found {
        const std::map<ZxDbObjectId, int>& numbers;
        std::set<std::string> hits;
    } found{partOf(piece).numbers, {}};
    auto [left, top] = m_scene.placeOf(piece.number);
    if (!m_together || m_scene.isPile()) // the view is as large as the cell
        left = top = 0;
    ZxQorSelectionRequest request;
    const int32_t rect[] = {left + 2, top + 2, left + Scene::kCell - 2, top + Scene::kCell - 2};
    std::ranges::copy(rect, request.rect);
    request.mode = 1;
    request.context = &found;
    request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
        Found& found = *static_cast<Found*>(context);
        ZxArray<ZxGsDrawableLink>& path = data->drawablePath();
        const auto known = path.length() > 0 ? found.numbers.find(path[path.length() - 1].id) : found.numbers.end();
        if (hit->flag == 0)
            found.hits.insert((known == found.numbers.end() ? "?" : std::to_string(known->second)) + " marker " +
                              std::to_string(data->marker()) + " kind " + std::to_string(data->hitKind()) + "; ");
        return false;
    };
    GetQorInternalServicesInstance()->select(partOf(piece).view, request);
    std::string all;
    for (const std::string& hit : found.hits)
        all += hit;
    return all;
}

Picture Sheet::paper() {
    Part& part = *m_parts.front();
    ZxGsDCRect rect;
    part.view->getViewport(rect);
    const int width = rect.right - rect.left + 1, height = rect.top - rect.bottom + 1;
    windows::MemoryDeviceContext paper(width, height);
    WmfPaintParameters wanted;
    wanted.view = part.view, wanted.width = uint32_t(width), wanted.height = uint32_t(height);
    auto* services = GetQorInternalServicesInstance();
    GsWmfPainterBuilder* builder = services->painterBuilder();
    builder->prepare(wanted);
    withSpace(part.db, [&](auto& space) {
        ZxArray<ZxWmfPainter*> painters;
        painters.append(builder->createPainter(services->nodeOf(&space)));
        services->drawToMetafile(painters, &paper);
        builder->destroyPainter(painters[0]);
    });
    return {width, height, paper.pixels()};
}

Picture Sheet::traced() {
    ZxGsView& view = *m_parts.front()->view;
    ZxGsDCRect rect;
    view.getViewport(rect);
    const int width = rect.right - rect.left + 1, height = rect.top - rect.bottom + 1;
    ZxDbLumexRenderSettings settings;
    settings.values.renderLevel = 1;
    Imvo::Image image({width, height}, std::make_shared<Imvo::RgbModel>(1, 2));
    // The pixels start as 0 and stay so when rendering fails, so the caller gets a blank picture
    // and no error. The copy relies on 4 bytes for each pixel in the image, without gaps between
    // rows.
    Picture picture{width, height, std::vector<uint32_t>(size_t(width) * size_t(height))};
    if (view.renderToImage(&image, &settings, nullptr, rect))
        std::memcpy(picture.pixels.data(), image.pixelData(), picture.pixels.size() * 4);
    return picture;
}
