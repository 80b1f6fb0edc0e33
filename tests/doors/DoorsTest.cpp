// Every call of a host from within every callback: the system goes on, and the next picture is that of a fresh start.

#include "drawing/PickFixture.h"

#include "host/GsWmfPainterBuilder.h"
#include "host/Spanlet.h"
#include "host/ZxArray.h"
#include "host/ZxDbDocumentAccess.h"
#include "host/ZxDbExtents.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGiDrawableEvent.h"
#include "host/ZxGiDrawableReactor.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiGdiDrawable.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGsClientViewInfo.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsHostCallbacks.h"
#include "host/ZxGsKernelReactor.h"
#include "host/ZxGsModelReactor.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "host/ZxQorIntDevice.h"
#include "host/ZxQorIntModel.h"
#include "host/ZxQorIntView.h"
#include "host/ZxWmfPainter.h"
#include "imaging/Image.h"
#include "raytracer/LumexToolkit.h"
#include "windows/DeviceContext.h"
#include "windows/MemoryDeviceContext.h"

#include <cstdlib>
#include <functional>
#include <random>
#include <stdexcept>

namespace {

constexpr int kSize = 60;

class Host;
Host* host = nullptr; // some callbacks take no context

ZxQorIntView& own(ZxGsView* view) { return static_cast<ZxQorIntView&>(*view); }
ZxQorIntModel& own(ZxGsModel* model) { return static_cast<ZxQorIntModel&>(*model); }
ZxQorIntDevice& own(ZxGsDevice* device) { return static_cast<ZxQorIntDevice&>(*device); }

/// Where a view of the drawing is shown.
struct Screen {
    std::unique_ptr<windows::Window> window; ///< none: off-screen
    ZxGsDevice* device = nullptr;
    ZxGsView* view = nullptr;
};

/// A host with a callback of every kind. Each tells its name to `reach`, which runs the deed that waits for it. Deeds
/// act on the host's own screen; with further ones, each in turn is its own.
class Host : public Screen,
             ZxGsKernelReactor,
             ZxGsModelReactor,
             ZxGsHostCallbacks,
             ZxGsHostViewport,
             ZxGsContrastRegionSource,
             ZxDbDocumentAccess {
public:
    using Entity = ZxDbDrawn<ZxDbEntity>;

    explicit Host(bool threaded, size_t windows = 1, bool offscreen = false) : kernel(threaded) {
        host = this;
        services.setWorkingDatabase(&db);
        services.setDocumentAccess(this);
        zxdbSetHostApplicationServices(&services);
        zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead);
        auto own = std::make_unique<ZxDbDrawn<ZxDbLayerTableRecord>>();
        own->onSetAttributes = [this, record = own.get()](ZxGiDrawableTraits& traits) {
            reach("layer");
            return record->ZxDbLayerTableRecord::setAttributes(&traits);
        };
        layer = db.add(std::move(own), db.layerTableId(), L"L");
        block = db.addBlock(L"B");
        for (int i = 0; i < 3; ++i)
            addSquare(i);
        auto entity = std::make_unique<Entity>();
        actor = entity.get();
        actor->onSetAttributes = [this](ZxGiDrawableTraits& traits) {
            traits.setColor(2);
            reach("setAttributes");
            return uint32_t(kEntity);
        };
        actor->onWorldDraw = [this](ZxGiWorldDraw& draw) {
            square(draw, 0x00FF00, 5, 30);
            reach("worldDraw");
            Symbol symbol;
            draw.geometry().symbol(symbol);
            draw.geometry().draw(block);
            if (place == "paint") // what was painted for another camera looks a little different
                draw.geometry().gdiDrawable(&m_painted, {2, 45, 0}, {6, 0, 0}, {0, 6, 0});
            square(draw, 0x00FF00, 15, 30);
            const ZxGePoint3d corners[] = {{50, 55, 0}, {58, 55, 0}, {58, 59, 0}, {50, 59, 0}};
            const int32_t faces[] = {4, 0, 1, 2, 3};
            const int16_t ofThePalette = 30;
            ZxGiFaceData colors;
            colors.setColors(&ofThePalette);
            draw.geometry().shell(4, corners, 5, faces, nullptr, &colors, nullptr, nullptr, false);
            return false;
        };
        actor->onViewportDraw = [this](ZxGiViewportDraw& draw) {
            reach("viewportDraw");
            const ZxGePoint3d corners[] = {{25, 30, 0}, {33, 30, 0}, {33, 38, 0}};
            draw.geometry().polygon(3, corners);
        };
        db.addEntity(std::move(entity), layer->objectId());
        nested = db.addEntity(
            [this](ZxGiWorldDraw& draw) {
                reach("in a block");
                square(draw, 0xFF00FF, 40, 30);
                return true;
            },
            {}, block->objectId());
        for (int i = 3; i < 5; ++i)
            addSquare(i);
        kernel->addReactor(this);
        GetQorInternalServicesInstance()->setHostCallbacks(this);
        GetQorInternalServicesInstance()->addFrameCallback(&onFrame);
        GetQorInternalServicesInstance()->setServicesValue([](uint64_t, int32_t, ZxString&, uint8_t&) {
            host->reach("texture");
            return false;
        });
        ZxGiDrawableEvent::instance()->addReactor(&drawables);
        window = std::make_unique<windows::Window>(kSize, kSize);
        for (size_t i = 1; i < windows; ++i)
            others.emplace_back().window = std::make_unique<windows::Window>(kSize, kSize);
        if (offscreen)
            others.emplace_back();
        complete();
    }
    ~Host() override {
        deed = nullptr;
        ZxGiDrawableEvent::instance()->removeReactor(&drawables);
        endPreview();
        forEachScreen([this] {
            if (view)
                kernel->deleteView(view);
            if (device)
                kernel->deleteDevice(device);
        });
        if (model)
            kernel->deleteModel(model);
        kernel->removeReactor(this);
        GetQorInternalServicesInstance()->setServicesValue(nullptr);
        GetQorInternalServicesInstance()->setHostCallbacks(nullptr);
        GetQorInternalServicesInstance()->removeFrameCallback(&onFrame);
        transient = nullptr;
        zxdbSetHostApplicationServices(nullptr);
        space->close();
        host = nullptr;
    }

    /// Makes each screen in turn the host's own.
    template <class Act>
    void forEachScreen(Act&& act) {
        act();
        for (Screen& other : others) {
            std::swap<Screen>(*this, other);
            act();
            std::swap<Screen>(*this, other);
        }
    }

    /// Whatever a deed took away is there again.
    void complete() {
        services.setUserBreak(0);
        if (!model) {
            model = kernel->createModel(
                ZxGsModel::kMain, &db,
                [](ZxDbObjectId id, uint8_t mode) {
                    host->reach("open");
                    return zxdbOpenDrawable(id, mode);
                },
                [](ZxGiDrawable* drawable) {
                    zxdbCloseDrawable(drawable);
                    host->reach("close");
                });
            kernel->addModelReactor(model, this);
        }
        kernel->setModelForKey(&db, model, 0);
        for (ZxDbObjectId id : {actor->objectId(), layer->objectId(), block->objectId()})
            if (id.isEffectivelyErased())
                db.erase(id, false);
        forEachScreen([this] { completeScreen(); });
    }
    void completeScreen() {
        if (!device) {
            device = window ? kernel->createDevice(window.get(), 0) : kernel->createOffscreenDevice();
            device->setBackgroundColor(0xFF000000);
        }
        if (window)
            window->resize(kSize, kSize);
        device->onSize(kSize, kSize);
        own(device).setUpdateSuspended(false);
        if (!view)
            view = newView();
        if (!view->device()) {
            device->add(view);
            GetQorInternalServicesInstance()->swapContextValue(
                view, reinterpret_cast<uint64_t>(static_cast<ZxGsContrastRegionSource*>(this)));
        }
        look(*view);
        if (view->modelOf(space) != model) {
            view->eraseAll();
            view->add(space, model);
        }
        if (view->isInteractive())
            view->endInteractivity();
    }
    static void look(ZxGsView& view) {
        view.setViewport({0, 0, kSize - 1, kSize - 1});
        view.setView({30, 30, 100}, {30, 30, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    }
    ZxGsView* newView() {
        ZxGsClientViewInfo info;
        info.hostViewport = this;
        ZxGsView* made = kernel->createView(&info);
        look(*made);
        return made;
    }

    void reach(const char* name) {
        if (!deed || place != name)
            return;
        hasActed = true;
        if (!others.empty())
            std::swap<Screen>(*this, others[random() % others.size()]);
        std::exchange(deed, nullptr)();
    }

    void update() {
        forEachScreen([this] {
            if (device)
                device->update(nullptr, false);
        });
    }
    void redraw() {
        actor->changed();
        nested->changed();
        layer->changed();
        update();
    }
    void pick(const char*) {
        if (!view)
            return;
        ZxQorSelectionRequest request;
        request.rect[2] = request.rect[3] = kSize;
        request.mode = 1;
        request.hit = [](void*, ZxQorSelectionData* data, GsSelectionHit*) {
            host->reach("hit");
            (void)data->drawablePath().length();
            return false;
        };
        request.cancel = [] {
            host->reach("cancel");
            return false;
        };
        GetQorInternalServicesInstance()->select(view, request);
    }
    void traverse() {
        if (view && model)
            GsTraverseTraverse(
                view, nullptr, [](void*, uint64_t, const ZxDbExtents&, uint32_t) { host->reach("enter"); },
                [](void*, uint64_t) { host->reach("leave"); }, 0, model);
    }
    void render() {
        VYR::Lumex::LumexToolkit::Enable(true);
        ZxDbLumexRenderSettings settings;
        settings.values.renderTarget = 0;
        Imvo::Image image({8, 8}, std::make_shared<Imvo::RgbModel>(1, 2));
        if (view)
            view->renderToImage(&image, &settings, &monitor, {0, 0, kSize - 1, kSize - 1});
    }
    ZxArray<ZxGsDrawableLink> path() {
        ZxArray<ZxGsDrawableLink> links;
        links.append({actor->objectId(), actor, GetQorInternalServicesInstance()->nodeOf(actor)});
        return links;
    }
    Entity* addSquare(int i) {
        return db.addEntity(
            [=](ZxGiWorldDraw& draw) {
                square(draw, 0xFF0000, i * 10, 0);
                return true;
            },
            layer->objectId());
    }
    std::vector<std::vector<uint32_t>> frames() {
        std::vector<std::vector<uint32_t>> all;
        forEachScreen([&] {
            int width = 0, height = 0;
            if (window) {
                all.push_back(window->frame(width, height));
            } else if (const auto image = device->getSnapShot({0, 0}, {}, 1, 0)) {
                const auto* pixels = reinterpret_cast<const uint32_t*>(image->pixelData());
                all.emplace_back(pixels, pixels + image->width() * image->height());
            }
        });
        return all;
    }
    /// A model of its own over the drawing.
    void showPreview() {
        if (!preview) {
            preview = kernel->createModel(ZxGsModel::kDirect, nullptr, nullptr, nullptr);
            ghost = std::make_unique<Entity>();
            ghost->onWorldDraw = [this](ZxGiWorldDraw& draw) {
                reach("preview");
                square(draw, 0x00FFFF, 20, 20);
                return true;
            };
        }
        if (!view->modelOf(ghost.get()))
            view->add(ghost.get(), preview);
    }
    void endPreview() {
        if (!preview)
            return;
        forEachScreen([this] {
            if (view)
                own(view).eraseModel(preview);
        });
        kernel->deleteModel(std::exchange(preview, nullptr));
        ghost = nullptr;
    }
    static void square(ZxGiWorldDraw& draw, uint32_t rgb, double x, double y) {
        const ZxGePoint3d corners[] = {{x, y, 0}, {x + 8, y, 0}, {x + 8, y + 20, 0}, {x, y + 20, 0}};
        draw.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2000000 | rgb));
        draw.subEntityTraits().setFillType(kFillAlways);
        draw.geometry().polygon(4, corners);
    }

    GsKernelFixture kernel;
    ZxDbHostApplicationServices services;
    ZxDbDatabase db;
    std::vector<Screen> others;
    std::mt19937 random{1};
    ZxGsModel* model = nullptr;
    ZxGsModel* preview = nullptr;
    std::unique_ptr<Entity> ghost;
    ZxDbBlockTableRecord* space = nullptr;
    ZxDbBlockTableRecord* block = nullptr;
    ZxDbLayerTableRecord* layer = nullptr;
    Entity* actor = nullptr;
    Entity* nested = nullptr;
    std::unique_ptr<Entity> transient;

    std::string place;
    std::function<void()> deed;
    bool hasActed = false;

private:
    struct Symbol : ZxGiSymbol {
        bool draw(ZxGiCommonDraw&) override {
            host->reach("symbol");
            return true;
        }
    };
    struct Painted final : ZxGiGdiDrawable {
        bool paint(HDC context, int x, int y, int width, int height) override {
            host->reach("paint");
            context->FillRect(x, y, width, height, 0x00FFFF);
            return true;
        }
        int width() const override { return 6; }
        int height() const override { return 6; }
        void addRef() override {}
        void release() override {}
    } m_painted;
    struct Drawables : ZxGiDrawableReactor {
        void modified(const ZxGiDrawable*, ZxDbObjectId) override {
            try {
                host->reach("drawable event");
            } catch (const std::runtime_error&) { // the host's own events are its own affair
            }
        }
    } drawables;
    struct Monitor : ZxGsRenderProgressMonitor {
        bool progress(int32_t, float, int32_t, int32_t, float, int32_t) override {
            host->reach("progress");
            return true;
        }
        void status(int32_t) override { host->reach("status"); }
        void statistics(const Statistics&) override { host->reach("statistics"); }
        void pixelsReady(int32_t, int32_t, int32_t, int32_t, const void*) override { host->reach("pixelsReady"); }
    } monitor;

    static void onFrame(ZxGsView*, uint8_t begin) { host->reach(begin ? "frame begins" : "frame ends"); }
    bool tell(const char* name) {
        reach(name);
        return true;
    }
    void viewWasCreated(ZxGsView*) override { reach("viewWasCreated"); }
    void viewToBeDestroyed(ZxGsView*) override { reach("viewToBeDestroyed"); }
    void viewToBeUpdated(ZxGsView*, bool) override { reach("viewToBeUpdated"); }
    void viewWasUpdated(ZxGsView*, bool) override { reach("viewWasUpdated"); }
    void interactivityChanging(ZxGsView*, bool) override { reach("interactivityChanging"); }
    void interactivityChanged(ZxGsView*, bool) override { reach("interactivityChanged"); }
    bool added(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override { return tell("added"); }
    bool erased(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override { return tell("erased"); }
    bool modified(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override { return tell("modified"); }
    void displayState(uint32_t& plot, uint32_t& turns, uint8_t& preview, uint8_t& a, uint8_t& b) override {
        plot = turns = preview = a = b = 0;
        reach("displayState");
    }
    int32_t environmentLookup(const wchar_t*, wchar_t*, int32_t) override {
        reach("environmentLookup");
        return 0;
    }
    int32_t findFile(const wchar_t*, wchar_t*, int32_t) override {
        reach("findFile");
        return 0;
    }
    void multisampleChanged() override { reach("multisampleChanged"); }
    void passBegin(int32_t) override { reach("passBegin"); }
    int16_t setting() const override {
        host->reach("setting");
        return 2;
    }
    struct Document : ZxDbDocument {
        int state(int) override { return 2; }
    } m_document;
    ZxDbDocument* document() override { return &m_document; }
    int lock(ZxDbDocument*, int) override {
        reach("lock");
        return 0;
    }
    bool wantsExtraLock() override { return true; }
    void takeExtraLock() override { reach("takeExtraLock"); }
    void releaseExtraLock() override { reach("releaseExtraLock"); }
    void unlock(ZxDbDocument*) override { reach("unlock"); }
    void region(ZxGsDCRect& rect, uint8_t rgb[3]) override {
        rect = {};
        rgb[0] = rgb[1] = rgb[2] = 0;
        reach("region");
    }
};

struct Place {
    const char* name;
    std::function<void(Host&)> provoke; ///< what leads the system to the callback
};

const std::vector<Place>& places() {
    static const auto redraw = [](Host& h) { h.redraw(); };
    static const auto pick = [](Host& h) { h.pick(""); };
    static const auto traverse = [](Host& h) { h.traverse(); };
    static const auto render = [](Host& h) { h.render(); };
    static const auto interact = [](Host& h) {
        h.view->beginInteractivity(1);
        if (h.view)
            h.view->endInteractivity();
    };
    static const std::vector<Place> list = {
        {"worldDraw", redraw},
        {"viewportDraw", redraw},
        {"setAttributes", redraw},
        {"symbol", redraw},
        {"in a block", redraw},
        {"layer", redraw},
        {"open", redraw},
        {"close", redraw},
        {"viewToBeUpdated", redraw},
        {"viewWasUpdated", redraw},
        {"frame begins", redraw},
        {"frame ends", redraw},
        {"displayState", redraw},
        {"passBegin", redraw},
        {"region", redraw},
        {"paint", redraw},
        {"environmentLookup", [](Host& h) { GsRenderFindMapFile((L"none" + std::to_wstring(h.random())).c_str()); }},
        {"multisampleChanged",
         [](Host& h) {
             const wchar_t* words[] = {L"MSAA", L"1"};
             wchar_t reply[100] = {};
             GsDebugContext context{h.view, reply, 100};
             GetQorInternalServicesInstance()->runDiagnosticCommand(context, 2, words);
         }},
        {"modified", redraw},
        {"drawable event", redraw},
        {"lock", redraw},
        {"takeExtraLock", redraw},
        {"releaseExtraLock", redraw},
        {"unlock", redraw},
        {"setting", redraw},
        {"erased", [](Host& h) { h.db.erase(h.actor->objectId()); }},
        {"added", [](Host& h) { h.addSquare(4); }},
        {"hit", pick},
        {"cancel", pick},
        {"enter", traverse},
        {"leave", traverse},
        {"interactivityChanging", interact},
        {"interactivityChanged", interact},
        {"viewWasCreated", [](Host& h) { h.kernel->deleteView(h.newView()); }},
        {"viewToBeDestroyed", [](Host& h) { h.kernel->deleteView(h.newView()); }},
        {"status", render},
        {"progress", render},
    };
    return list;
}

struct Deed {
    const char* name;
    std::function<void(Host&)> act;
};

const std::vector<Deed>& deeds() {
    using Hint = ZxGsModel::InvalidationHint;
    static const auto endView = [](Host& h) { h.kernel->deleteView(std::exchange(h.view, nullptr)); };
    static const auto endModel = [](Host& h) { h.kernel->deleteModel(std::exchange(h.model, nullptr)); };
    static const auto endDevice = [](Host& h) { h.kernel->deleteDevice(std::exchange(h.device, nullptr)); };
    static const auto preview = [](Host& h, bool own) {
        windows::Window window(20, 20);
        ZxGsDevice* device = h.kernel->createDevice(&window, 0);
        const std::vector<uint32_t> palette(256, 0xFF8000FF);
        device->setLogicalPalette(palette.data(), 256);
        ZxGsModel* model =
            own ? h.kernel->createModel(ZxGsModel::kMain, &h.db, &zxdbOpenDrawable, &zxdbCloseDrawable) : h.model;
        ZxGsView* view = h.newView();
        device->add(view);
        view->add(h.space, model);
        device->update(nullptr, false);
        h.kernel->deleteView(view);
        if (own)
            h.kernel->deleteModel(model);
        h.kernel->deleteDevice(device);
    };
    static const std::vector<Deed> list = {
        // The drawing.
        {"change itself", [](Host& h) { h.actor->changed(); }},
        {"erase itself", [](Host& h) { h.db.erase(h.actor->objectId()); }},
        {"erase and bring back",
         [](Host& h) {
             h.db.erase(h.actor->objectId());
             h.db.erase(h.actor->objectId(), false);
         }},
        {"add", [](Host& h) { h.addSquare(3); }},
        {"erase the layer", [](Host& h) { h.db.erase(h.layer->objectId()); }},
        {"colour the layer", [](Host& h) { h.layer->setColor(ZxCmEntityColor(0xC20000FF)); }},
        {"erase the block", [](Host& h) { h.db.erase(h.block->objectId()); }},
        {"erase all",
         [](Host& h) {
             for (ZxDbObjectId id : std::vector(h.space->entityIds()))
                 h.db.erase(id);
         }},
        {"throw", [](Host&) { throw std::runtime_error("host"); }},
        {"break", [](Host& h) { h.services.setUserBreak(1); }},
        // A drawable that only the view knows.
        {"add a transient one",
         [](Host& h) {
             if (h.transient)
                 return;
             h.transient = std::make_unique<Host::Entity>();
             h.transient->onWorldDraw = [](ZxGiWorldDraw& draw) {
                 Host::square(draw, 0xFFFFFF, 50, 30);
                 return true;
             };
             h.view->add(h.transient.get(), h.model);
         }},
        {"erase the transient one", [](Host& h) { h.view->erase(h.transient.get()); }},
        {"delete the transient one", [](Host& h) { h.transient = nullptr; }},
        // Views, models and devices.
        {"deleteView", endView},
        {"deleteModel", endModel},
        {"deleteDevice", endDevice},
        {"delete all",
         [](Host& h) {
             endView(h);
             endModel(h);
             endDevice(h);
         }},
        {"preview", [](Host& h) { preview(h, false); }},
        {"preview with a model", [](Host& h) { preview(h, true); }},
        {"device erase", [](Host& h) { h.device->erase(h.view); }},
        {"device erase, add",
         [](Host& h) {
             h.device->erase(h.view);
             h.device->add(h.view);
         }},
        {"device eraseAll", [](Host& h) { h.device->eraseAll(); }},
        {"onSize",
         [](Host& h) {
             if (h.window)
                 h.window->resize(40, 40);
             h.device->onSize(40, 40);
         }},
        {"device update", [](Host& h) { h.device->update(nullptr, false); }},
        {"device updateAsynchronously", [](Host& h) { h.device->updateAsynchronously(nullptr); }},
        {"device invalidateAll", [](Host& h) { h.device->invalidateAll(ZxGsModel::kMain); }},
        {"device invalidateCaches", [](Host& h) { own(h.device).invalidateMainCaches(ZxGsModel::kHintAll); }},
        {"getSnapShot",
         [](Host& h) {
             h.device->getSnapShot({0, 0}, {}, 1, 0);
         }},
        {"colours",
         [](Host& h) {
             uint32_t palette[256] = {};
             h.device->setBackgroundColor(0xFF202020);
             h.device->setLogicalPalette(palette, 256);
             h.device->onDisplayDepthChange(8);
         }},
        {"view update", [](Host& h) { h.view->update(); }},
        {"updateIfPending", [](Host& h) { own(h.view).updateIfPending(); }},
        {"view eraseAll", [](Host& h) { h.view->eraseAll(); }},
        {"view eraseAll, add",
         [](Host& h) {
             h.view->eraseAll();
             h.view->add(h.space, h.model);
         }},
        {"view eraseModel", [](Host& h) { own(h.view).eraseModel(h.model); }},
        {"view invalidate", [](Host& h) { h.view->invalidate(); }},
        {"invalidateViewportDependentCaches", [](Host& h) { h.view->invalidateViewportDependentCaches(); }},
        {"setViewport",
         [](Host& h) {
             h.view->setViewport({5, 5, 30, 30});
         }},
        {"setViewport outside",
         [](Host& h) {
             h.view->setViewport({200, 200, 300, 300});
         }},
        {"setView",
         [](Host& h) {
             h.view->setView({9, 9, 90}, {9, 9, 0}, {0, 1, 0}, 20, 20, ZxGsView::kPerspective);
         }},
        {"view setVisualStyle", [](Host& h) { h.view->setVisualStyle(ZxGiVisualStyle(8)); }},
        {"excludeLayer", [](Host& h) { h.view->excludeLayer(h.layer->objectId()); }},
        {"clearExcludedLayers", [](Host& h) { h.view->clearExcludedLayers(); }},
        {"hide and show",
         [](Host& h) {
             h.view->hide();
             h.view->show();
         }},
        {"interactivity",
         [](Host& h) {
             h.view->beginInteractivity(1);
             h.view->endInteractivity();
         }},
        {"beginInteractivity", [](Host& h) { h.view->beginInteractivity(1); }},
        {"clone", [](Host& h) { h.kernel->deleteView(h.view->clone(true, 2)); }},
        {"captureImage",
         [](Host& h) {
             h.view->captureImage({0, 0}, {0, 0, 9, 9}, false, GS::kAsIs, false);
         }},
        {"pick", [](Host& h) { h.pick(""); }},
        {"traverse", [](Host& h) { h.traverse(); }},
        {"render", [](Host& h) { h.render(); }},
        {"setDrawOrder", [](Host& h) { own(h.view).setDrawOrder(nullptr, ZxQorIntView::kBefore); }},
        {"ask",
         [](Host& h) {
             // A host looks whether something is shown before it shows or hides it.
             const auto ask = [&](ZxGsModel* model, ZxGsDevice* device) {
                 EXPECT_EQ(h.view->modelOf(h.space), model);
                 EXPECT_EQ(h.view->device(), device);
                 ZxArray<ZxGsModel*> models;
                 h.view->getModels(models);
                 EXPECT_EQ(std::ranges::count(models, h.model), model ? 1 : 0);
             };
             h.view->eraseAll();
             h.device->erase(h.view);
             ask(nullptr, nullptr);
             EXPECT_FALSE(h.view->erase(h.space));
             h.view->add(h.space, h.model);
             h.device->add(h.view);
             ask(h.model, h.device);
             EXPECT_TRUE(h.view->erase(h.space));
             h.device->eraseAll();
             ask(nullptr, nullptr);
             h.view->add(h.space, h.model);
             own(h.view).eraseModel(h.model);
             ask(nullptr, nullptr);
             h.device->add(h.view);
             h.view->add(h.space, h.model);
             ask(h.model, h.device);
         }},
        {"another device",
         [](Host& h) {
             windows::Window window(20, 20);
             ZxGsDevice* device = h.kernel->createDevice(&window, 0);
             device->add(h.view);
             EXPECT_EQ(h.view->device(), device);
             device->update(nullptr, false);
             h.device->add(h.view);
             h.kernel->deleteDevice(device);
             EXPECT_EQ(h.view->device(), h.device);
         }},
        {"show a preview", [](Host& h) { h.showPreview(); }},
        {"move the preview",
         [](Host& h) {
             h.showPreview();
             h.preview->setTransform(ZxGeMatrix3d::translation({double(h.random() % 20), 3, 0}));
         }},
        {"end the preview", [](Host& h) { h.endPreview(); }},
        {"camera",
         [](Host& h) {
             h.view->moveCamera(1, 2, 3);
             h.view->zoomCamera(1.5);
             h.view->zoomToExtents({0, 0, 0}, {50, 50, 0});
             h.view->zoomToWindow({5, 5}, {20, 20});
             h.view->setFrontClipDistance(10);
             h.view->setFrontClipOn(true);
             h.view->setFrontClipOn(false);
             (void)h.view->worldToDeviceMatrix();
             h.view->setViewportFromPoints({0.2, 0.2}, {0.5, 0.5});
         }},
        {"clip region",
         [](Host& h) {
             const uint32_t count = 3;
             const ZxGsDCPoint corners[] = {{5, 5}, {50, 5}, {20, 40}};
             GsViewCameraChanged(h.view, 1, &count, corners);
             EXPECT_TRUE(h.view->pointInClipRegion(20, 20));
             h.view->removeClipRegion();
         }},
        {"settings of a view",
         [](Host& h) {
             h.view->setVisualStyleId({});
             h.view->setBackground({});
             h.view->setLightingFlag(false);
             h.view->includeLayer(h.layer->objectId());
             h.view->invalidateRect({1, 1, 9, 9});
             own(h.view).setTransparency(false);
             own(h.view).touchVisualStyle();
             own(h.view).noteModelChange(h.model);
             own(h.view).updateLumexWorld();
             GetQorInternalServicesInstance()->markContext(h.view);
             GsRenderWriteDepthBuffer(h.view, GsRenderWriteDepthBuffer(h.view, true));
             GsDegradeView(h.view);
             GsFastEndInteractivity(h.view);
         }},
        {"invalidateCachesWithReason",
         [](Host& h) {
             for (const Hint hint : {ZxGsModel::kHintAll, ZxGsModel::kHintPerView, ZxGsModel::kHintWorldResults})
                 own(h.view).invalidateCachesWithReason(hint, h.view);
         }},
        {"eraseFromRenderType, add",
         [](Host& h) {
             own(h.view).eraseFromRenderType(h.space, ZxGsModel::kMain);
             h.view->add(h.space, h.model);
         }},
        {"questions",
         [](Host& h) {
             ZxDbExtents box;
             ZxGePoint3d low, high;
             own(h.view).bounds(ZxGsModel::kMain, box);
             own(h.view).extents(h.model, box);
             own(h.view).containsNode(h.actor, ZxGsModel::kMain);
             own(h.view).isDrawableVisible(h.actor, nullptr);
             h.view->extentsInView({0, 0, 0}, {9, 9, 9});
             h.model->drawableExtents(h.space, low, high);
             GetQorInternalServicesInstance()->visibilityTest(h.view, {9, 9, 0}, 1);
             ZxGeMatrix3d fitted;
             GetQorInternalServicesInstance()->fitDrawableTristrips(h.actor, fitted);
         }},
        {"interactive render",
         [](Host& h) {
             h.view->beginInteractiveRender(nullptr);
             h.view->endInteractiveRender();
             h.device->beginInteractiveRender(nullptr);
             h.device->pauseInteractiveRender();
             h.device->resumeInteractiveRender();
             h.device->checkRenderingProgress();
             h.device->endInteractiveRender();
         }},
        {"settings of a device",
         [](Host& h) {
             QorInternalServices& services = *GetQorInternalServicesInstance();
             services.setLineWeightDisplay(h.device, true);
             services.setLineWeightScale(h.device, 2);
             services.setLineWeightMode(h.device, 1);
             services.setHighlightSettingA(h.device, services.highlightSettingA(h.device));
             services.invalidateDeviceViews(h.device, nullptr);
             h.device->setFontKerningDisplay(true);
             h.device->invalidateRect({1, 1, 9, 9}, ZxGsModel::kMain);
             own(h.device).setUpdateSuspended(true);
             own(h.device).setUpdateSuspended(false);
         }},
        {"metafile",
         [](Host& h) {
             GsWmfPainterBuilder& builder = *GetQorInternalServicesInstance()->painterBuilder();
             WmfPaintParameters parameters;
             parameters.view = h.view;
             parameters.width = parameters.height = kSize;
             builder.prepare(parameters);
             windows::MemoryDeviceContext page(kSize, kSize);
             ZxArray<ZxWmfPainter*> painters;
             painters.append(builder.createPainter(GetQorInternalServicesInstance()->nodeOf(h.space)));
             GetQorInternalServicesInstance()->drawToMetafile(painters, &page);
             builder.destroyPainter(painters[0]);
         }},
        {"reactors",
         [](Host& h) {
             ZxGsKernelReactor kernel;
             ZxGsModelReactor model;
             h.kernel->addReactor(&kernel);
             h.kernel->addModelReactor(h.model, &model);
             h.kernel->removeModelReactor(h.model, &model);
             h.kernel->removeReactor(&kernel);
         }},
        // Models.
        {"addRoot, eraseRoot",
         [](Host& h) {
             h.model->addRoot(h.actor);
             h.model->eraseRoot(h.actor);
         }},
        {"notifications by id",
         [](Host& h) {
             h.model->notifyModifiedById(h.actor, h.space->objectId(), 1);
             h.model->notifyModifiedByIdAll(h.actor, h.space->objectId());
             h.model->notifyErasedById(h.actor, h.space->objectId());
             h.model->notifyAddedById(h.actor, h.space->objectId());
         }},
        {"settings of a model",
         [](Host& h) {
             h.model->setVisualStyleId({});
             h.model->setBackgroundId({});
             h.model->setShadowPlaneLocation(1);
             own(h.model).setViewActive(h.view, 0);
             own(h.model).setViewActive(h.view, 1);
             own(h.model).setViewMode(0);
             own(h.model).invalidateEx(ZxGsModel::kHintAll, true);
             GsTorvSetDimmingMaterialExclusionList(h.model, nullptr);
             GetQorInternalServicesInstance()->purgeRasterImage(1, 1);
         }},
        {"highlight a node",
         [](Host& h) {
             ZxGsNode* node = GetQorInternalServicesInstance()->nodeOf(h.actor);
             own(h.model).highlight(node, 7, GS::HighlightStyle(1), nullptr, 0, 0);
             own(h.model).unhighlight(7, nullptr);
             own(h.model).destroyHighlightDrawable(own(h.model).createHighlightDrawable(node, 0, 1, h.view));
         }},
        {"invalidate", [](Host& h) { h.model->invalidate(ZxGsModel::kHintAll); }},
        {"invalidate by all hints",
         [](Host& h) {
             for (uint32_t hint = 0; hint <= ZxGsModel::kHintViewUpdate; ++hint)
                 h.model->invalidate(Hint(hint));
         }},
        {"reorderChild", [](Host& h) { h.model->reorderChild(h.actor, nullptr, h.space, 0); }},
        {"setTransform",
         [](Host& h) {
             h.model->setTransform(ZxGeMatrix3d::translation({3, 3, 0}));
         }},
        {"model setVisualStyle", [](Host& h) { h.model->setVisualStyle(ZxGiVisualStyle(8)); }},
        {"style of one object",
         [](Host& h) {
             own(h.model).setObjectVisualStyleOverride(ZxGiVisualStyle(2), ZxGiVisualStyle(8), h.actor);
             own(h.model).removeObjectVisualStyleOverride(h.actor);
         }},
        {"scales",
         [](Host& h) {
             h.model->setRegenScale(2);
             own(h.model).setRefreshScale(2);
             h.model->setRegenSwitch(0);
             h.model->setViewSwitch(1);
             h.model->setHighlightFlag(1);
             h.model->setHighlightFlag(0);
             h.model->setViewSwitch(0);
         }},
        {"notifications",
         [](Host& h) {
             h.model->notifyModified(h.actor, h.space, 3);
             h.model->notifyErased(h.actor, h.space);
             h.model->notifyAdded(h.actor, h.space);
         }},
        {"highlight",
         [](Host& h) {
             own(h.model).highlightPath(h.path(), 0, GS::HighlightStyle(1), nullptr, 0, 0);
             own(h.model).unhighlightAll(nullptr);
         }},
        {"highlight and leave it",
         [](Host& h) {
             own(h.model).highlightPath(h.path(), 0, GS::HighlightStyle(h.random() % 8),
                                        h.random() % 2 ? h.view : nullptr, 0, 0);
         }},
        {"unhighlight", [](Host& h) { own(h.model).unhighlightAll(h.random() % 2 ? h.view : nullptr); }},
        {"remove reactors", [](Host& h) { h.kernel->setModelForKey(&h.db, nullptr, 0); }},
        {"runMainThreadRequests", [](Host&) { GetQorInternalServicesInstance()->runMainThreadRequests(5); }},
    };
    return list;
}

void run(Host& h, const Place& place, const Deed& deed) {
    SCOPED_TRACE(std::string(deed.name) + " from within " + place.name);
    if (std::getenv("DOORS"))
        fprintf(stderr, "%s from within %s\n", deed.name, place.name);
    h.hasActed = false;
    h.place = place.name;
    h.deed = [&] { deed.act(h); };
    place.provoke(h);
    h.deed = nullptr;
    h.complete();
    if (deed.name == std::string("throw")) { // what an entity drew until then is what it shows
        h.actor->changed();
        h.nested->changed();
    }
    h.update();
    h.update();
    const auto now = h.frames();
    h.model->invalidate(ZxGsModel::kHintAll);
    h.update();
    EXPECT_TRUE(now == h.frames());
}

class Doors : public testing::TestWithParam<std::tuple<bool, size_t>> {};

} // namespace

TEST_P(Doors, everyCallFromWithinACallback) {
    const Place& place = places()[std::get<1>(GetParam())];
    Host h(std::get<0>(GetParam()));
    h.update();
    int reached = 0;
    for (const Deed& deed : deeds()) {
        run(h, place, deed);
        reached += h.hasActed;
    }
    EXPECT_EQ(reached, int(deeds().size())) << place.name;
}

TEST_P(Doors, randomSessions) {
    const char* wanted = std::getenv("DOORS_SEED");
    std::mt19937 random(wanted ? unsigned(std::atoi(wanted)) : unsigned(std::get<1>(GetParam())));
    const size_t windows = 1 + random() % 3;
    Host h(std::get<0>(GetParam()), windows, random() % 2);
    h.random = random;
    for (int i = 0; i < 60;) {
        const Place& place = places()[random() % places().size()];
        const Deed& deed = deeds()[random() % deeds().size()];
        if (place.name == std::string("paint"))
            continue; // what was painted for another camera looks a little different
        run(h, place, deed);
        ++i;
    }
}

INSTANTIATE_TEST_SUITE_P(Threads, Doors, testing::Combine(testing::Bool(), testing::Range(size_t(0), places().size())),
                         [](const auto& info) {
                             std::string name = places()[std::get<1>(info.param)].name;
                             std::ranges::replace(name, ' ', '_');
                             return name + (std::get<0>(info.param) ? "_threaded" : "");
                         });
