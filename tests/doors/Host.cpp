/*
 * Builds a small drawing, shows it on one or more screens and answers the callbacks of the
 * graphics system, so that an action can run from inside a chosen one. Callbacks give their name
 * to Host::reach, which compares it with `place` and, on a match, runs the waiting `deed` once.
 * Callbacks without a context find the living Host through a file-scope pointer. The constructor
 * makes the drawing before the screens, complete() puts back what a deed removed, and the
 * destructor ends the kernel before it lets go of the rest.
 */
#include "doors/Host.h"

#include "common/Scoped.h"
#include "host/OwnerDrawContext.h"
#include "host/OwnerDrawSelector.h"
#include "host/Spanlet.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbExtents.h"
#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiDrawableEvent.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiLightTraits.h"
#include "host/ZxGiMaterialTexture.h"
#include "host/ZxGiMaterialTraits.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"
#include "host/ZxWmfPainter.h"
#include "imaging/Image.h"
#include "older/KV_Renderer.h"
#include "older/KV_Rendition.h"
#include "raytracer/LumexToolkit.h"
#include "support/ScriptedEntity.h"
#include "windows/DeviceContext.h"
#include "windows/MemoryDeviceContext.h"

#include <cstring>
#include <stdexcept>

namespace {

// Set first in the constructor and cleared last in the destructor, so callbacks in between find
// it. Only one Host can live at a time: a second would take over the pointer and leave null behind
// for the first.
Host* host = nullptr; // some callbacks take no context

void onFrame(ZxGsView*, uint8_t begin) { host->reach(begin ? "frame begins" : "frame ends"); }

struct Symbol : ZxGiSymbol {
    bool draw(ZxGiCommonDraw&) override {
        host->reach("symbol");
        return true;
    }
};

struct TextStyle : ZxGiTextStyle {
    double textSize() const override {
        host->reach("text style");
        return 5;
    }
};

/// A square of six pixels of the window.
struct Drawn : OwnerDraw {
    // The flag picks the path: false leaves the work to draw(), which writes into the renderer's
    // output, true offers the picture made by drawToImage().
    explicit Drawn(bool asImage) : asImage(asImage) {}
    bool isFaceOrTextKind() const override { return true; }

    // Writes a block of 6 by 6, or nothing if the image is null or too small for the whole block:
    // with x0 = 2 it must be at least 8 wide. Rows are taken as 32-bit pixels, so x0 counts
    // pixels, not bytes.
    static void fill(KV_Shared_Image& image, int x0, int y0, uint32_t argb) {
        if (image && image->width() >= x0 + 6 && image->height() >= y0 + 6)
            for (int y = y0; y < y0 + 6; ++y)
                std::fill_n(reinterpret_cast<uint32_t*>(image.object()->row(y)) + x0, 6, argb);
    }
    void draw(OwnerDrawContext& context) override {
        host->reach("owner draws");
        context.forcePlainDepthTarget();
        (void)context.rendition(), (void)context.fontEngine(), (void)context.deviceViewport();
        context.viewInvalidationStamp(), context.isViewInteractive();
        // Image rows count downwards, the drawing's y upwards: the box from (2, 52) to (8, 58)
        // lies at rows 2 to 7 of a picture 60 high, hence the offset 2, 2.
        if (const KV_Renderer renderer = context.renderer())
            fill(const_cast<KV_Shared_Image&>(renderer->output), 2, 2, 0xFF00C0C0);
    }
    void drawHighlighted(OwnerDrawContext&, uint8_t, uint64_t) override { host->reach("owner highlights"); }
    bool drawsToImage() const override {
        host->reach("drawsToImage");
        return asImage;
    }
    KV_Shared_Image drawToImage(OwnerDrawContext&, int32_t position[2], bool&) override {
        // Column 10 leaves a gap of two pixels after the block that draw() puts at columns 2 to 7,
        // so both variants show side by side in one frame.
        position[0] = 10;
        position[1] = 2;
        KV_Shared_Image image(6, 6, 2);
        fill(image, 0, 0, 0xFFC000C0);
        // The image is finished but still a local here, so the deed runs before the caller has
        // received it.
        host->reach("owner's image");
        return image;
    }
    bool supportsHighlight() const override {
        host->reach("supportsHighlight");
        return true;
    }
    struct Parts : OwnerDrawSelector {
        int current = 0;
        const float box[6] = {2, 52, 0, 8, 58, 0};
        bool needsContext() override { return true; }
        bool begin(const ZxGePoint3d&, const ZxGePoint3d&, const KV_Matrix&, OwnerDrawContext*) override {
            host->reach("selector begins");
            return true;
        }
        uint64_t currentMarker() override { return 1; }
        const float* currentBox() override { return box; }
        bool next() override {
            host->reach("selector");
            // Counts 1, 2, 3 and so answers true twice, then false. isDone() stays false
            // throughout, so the end of the walk shows only here.
            return ++current <= 2;
        }
        bool isDone() override { return false; }
    };
    std::unique_ptr<OwnerDrawSelector> selector() override { return std::make_unique<Parts>(); }
    bool hasPixelExtent() const override {
        host->reach("hasPixelExtent");
        return false;
    }
    int32_t pixelWidth() const override { return 0; }
    int32_t pixelHeight() const override { return 0; }

    const bool asImage;
};

/// An object of the host that answers for its kind of attributes.
template <class Traits, class Base = ZxDbObject>
std::unique_ptr<ZxDbDrawn<Base>> describing(const char* name, uint32_t type, std::function<void(Traits&)> say) {
    auto made = std::make_unique<ZxDbDrawn<Base>>();
    made->type = type;
    // The raw pointer stays good because the lambda is stored in the very object it points to.
    // `name` is kept as a pointer too, so its text must outlive the object, as a literal does.
    made->onSetAttributes = [object = made.get(), name, say](ZxGiDrawableTraits& traits) {
        // Traits of another kind are left alone, except that a light then adds itself to them.
        // reach comes last, when the attributes are already handed over.
        if (auto* own = dynamic_cast<Traits*>(&traits))
            say(*own);
        else if constexpr (std::is_same_v<Base, ZxDbLight>)
            traits.addLight(object->objectId());
        host->reach(name);
        return uint32_t(kEntity);
    };
    return made;
}

} // namespace

uint32_t Host::Entity::viewportDrawLogicalFlags(ZxGiViewportDraw* draw) {
    // Told before the base class answers, so the answer already reflects what the deed changed.
    // bounds() does the same.
    host->reach("viewportDrawLogicalFlags");
    return ZxDbDrawn<ZxDbEntity>::viewportDrawLogicalFlags(draw);
}

bool Host::Entity::bounds(ZxDbExtents& box) const {
    host->reach("bounds");
    return ZxDbDrawn<ZxDbEntity>::bounds(box);
}

Host::Host(bool threaded, size_t windows, bool offscreen) : kernel(threaded) {
    // Has to precede whatever can call back, since onFrame and the texture lambda below go through
    // this pointer.
    host = this;
    services.setWorkingDatabase(&db);
    services.setDocumentAccess(this);
    zxdbSetHostApplicationServices(&services);
    // Must come before complete(), which uses the space, actor, layer, block and light made here.
    makeDrawing();
    kernel->addReactor(this);
    QorInternalServices& system = *GetQorInternalServicesInstance();
    system.setHostCallbacks(this);
    system.addFrameCallback(&onFrame);
    system.setServicesValue([](uint64_t, int32_t, ZxString&, uint8_t&) {
        host->reach("texture");
        return true;
    });
    ZxGiDrawableEvent::instance()->addReactor(&m_drawables);
    window = std::make_unique<windows::Window>(kSize, kSize);
    // Starts at 1 because the host's own window is made above. With windows = 3 and offscreen set,
    // `others` gets three screens: two with a window and one without.
    for (size_t i = 1; i < windows; ++i)
        others.emplace_back().window = std::make_unique<windows::Window>(kSize, kSize);
    if (offscreen)
        others.emplace_back();
    complete();
}

Host::~Host() {
    // The kernel goes first, while the pointer, the services and the drawing are still there for
    // its last callbacks. The space is closed below to match the open in makeDrawing().
    kernel.end();
    GetQorInternalServicesInstance()->setServicesValue(nullptr);
    GetQorInternalServicesInstance()->setHostCallbacks(nullptr);
    GetQorInternalServicesInstance()->removeFrameCallback(&onFrame);
    transient = nullptr;
    zxdbSetHostApplicationServices(nullptr);
    space->close();
    host = nullptr;
}

void Host::kernelToBeDestroyed(ZxGsGraphicsKernel*) {
    try {
        // Views and models still exist when the deed runs here. If a runtime_error comes out,
        // clearUp() is done before the error goes on to the caller.
        reach("kernelToBeDestroyed");
    } catch (const std::runtime_error&) {
        clearUp();
        throw;
    }
    clearUp();
}

void Host::clearUp() {
    // With no deed waiting, callbacks that the deletions below set off on this thread do nothing.
    deed = nullptr;
    place = "";
    ZxGiDrawableEvent::instance()->removeReactor(&m_drawables);
    // From here on users go before what they use: the preview leaves its views, each view goes
    // before its device, and the highlight root before the model that made it.
    endPreview();
    forEachScreen([this] {
        if (view)
            kernel->deleteView(view);
        if (device)
            kernel->deleteDevice(device);
    });
    highlights->destroyHighlightDrawable(highlightRoot);
    kernel->deleteModel(highlights);
    if (model)
        kernel->deleteModel(model);
}

void Host::makeDrawing() {
    zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead);
    auto own = std::make_unique<ZxDbDrawn<ZxDbLayerTableRecord>>();
    // `record` stays valid after the move below: only the ownership passes on, the object keeps
    // its address.
    own->onSetAttributes = [this, record = own.get()](ZxGiDrawableTraits& traits) {
        reach("layer");
        // The qualified name calls this class's own version without virtual dispatch, so no
        // override can lead back into the hook.
        return record->ZxDbLayerTableRecord::setAttributes(&traits);
    };
    layer = db.add(std::move(own), db.layerTableId(), L"L");
    block = db.addBlock(L"B");
    material = db.add(describing<ZxGiMaterialTraits>("material", kGeometry,
                                                     [](auto& traits) {
                                                         ZxGiMaterialMap map;
                                                         map.setSource(2);
                                                         map.setTexture(std::make_shared<ZxGiGenericTexture>());
                                                         ZxGiMaterialColor color;
                                                         color.setMethod(1);
                                                         color.setColor(ZxCmEntityColor(0xC2808080));
                                                         traits.setDiffuse(color, map);
                                                     }),
                      ZxDbObjectId());
    background = db.add(
        describing<ZxGiSolidBackgroundTraits>("background", kSolidBackground,
                                              [](auto& traits) { traits.setSolidColor(ZxCmEntityColor(0xC2102030)); }),
        ZxDbObjectId());
    style = db.add(describing<ZxGiVisualStyleTraits>("visual style", kGeometry,
                                                     [](auto& traits) { traits.setStyle(ZxGiVisualStyle(8)); }),
                   ZxDbObjectId());
    light = db.addEntity(describing<ZxGiDistantLightTraits, ZxDbLight>(
        "light", kDistantLight, [](auto& traits) { traits.setLightDirection(ZxGeVector3d(1, 1, -3)); }));
    // Three squares go in before the actor and two after it, at x = 0, 10, 20 and then 30, 40, so
    // the actor has neighbours on both sides in the space.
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
        // Offers the current draw to deeds through `drawing` while this call lasts. The nested
        // entity sets the same field when the block is drawn below, so the earlier value has to
        // come back afterwards.
        const Scoped inside(drawing, &draw);
        ZxGiWorldGeometry& geometry = draw.geometry();
        square(draw, 0x00FF00, 5, 30);
        // The deed runs in the middle of the entity's output: the square at x 5 to 13 is already
        // given, the one at 15 to 23 and the other shapes are still to come.
        reach("worldDraw");
        Symbol symbol;
        // The calls from here on can lead to callbacks inside this one: the symbol, the nested
        // entity of the block, the painted drawable and the text style.
        geometry.symbol(symbol);
        geometry.draw(block);
        geometry.gdiDrawable(&m_painted, {2, 42, 0}, {6, 0, 0}, {0, 6, 0});
        square(draw, 0x00FF00, 15, 30);
        geometry.text({20, 52, 0}, {0, 0, 1}, {1, 0, 0}, L"Ab", 2, true, TextStyle());
        const ZxGePoint3d corners[] = {{50, 55, 0}, {58, 55, 0}, {58, 59, 0}, {50, 59, 0}};
        // The leading 4 is the number of corners, followed by their indexes, hence five entries
        // for one face.
        const int32_t faces[] = {4, 0, 1, 2, 3};
        const int16_t ofThePalette = 30;
        ZxGiFaceData colors;
        // One colour for the one face, handed over by pointer, so `ofThePalette` has to live until
        // shell() returns.
        colors.setColors(&ofThePalette);
        geometry.shell(4, corners, 5, faces, nullptr, &colors, nullptr, nullptr, false);
        // Set after the first shell, so of the two only the second, at x 40 to 48, gets the
        // material.
        draw.subEntityTraits().setMaterial(material->objectId());
        const ZxGePoint3d made[] = {{40, 52, 0}, {48, 52, 0}, {48, 59, 0}, {40, 59, 0}};
        geometry.shell(4, made, 5, faces, nullptr, nullptr, nullptr, nullptr, false);
        // False, where the squares and the nested entity answer true: this entity also has an
        // onViewportDraw.
        return false;
    };
    actor->onViewportDraw = [this](ZxGiViewportDraw& draw) {
        const Scoped inside(drawing, &draw);
        reach("viewportDraw");
        const ZxGePoint3d corners[] = {{25, 30, 0}, {33, 30, 0}, {33, 38, 0}};
        draw.geometry().polygon(3, corners);
        // One object for each path of Drawn. Nothing here keeps the pointers, so they are the
        // receiver's to look after.
        for (const bool asImage : {false, true})
            draw.geometry().ownerDraw2d({2, 52, 0}, {8, 58, 0}, new Drawn(asImage));
    };
    db.addEntity(std::move(entity), layer->objectId());
    auto part = std::make_unique<Entity>();
    nested = part.get();
    nested->onWorldDraw = [this](ZxGiWorldDraw& draw) {
        const Scoped inside(drawing, &draw);
        reach("in a block");
        square(draw, 0xFF00FF, 40, 30);
        return true;
    };
    // Goes into the block, not the model space, and is drawn through the actor's call of
    // geometry.draw(block).
    db.addEntity(std::move(part), {}, block->objectId());
    for (int i = 3; i < 5; ++i)
        addSquare(i);
}

void Host::complete() {
    // Each step below either looks first for what is missing or sets a value that may be set
    // twice, so calling this again does no harm to a whole host. Models come before the screens,
    // as completeScreen() adds drawables with them.
    services.setUserBreak(0);
    if (!model) {
        model = kernel->createModel(
            ZxGsModel::kMain, &db,
            [](ZxDbObjectId id, uint8_t mode) {
                // Opening tells before it opens, closing after it has closed, so the deed never
                // runs while this pair of callbacks itself holds the drawable open.
                host->reach("open");
                return zxdbOpenDrawable(id, mode);
            },
            [](ZxGiDrawable* drawable) {
                zxdbCloseDrawable(drawable);
                host->reach("close");
            });
        // Done only for a new model, so repeated calls of complete() do not register the reactor
        // again.
        kernel->addModelReactor(model, this);
    }
    kernel->setModelForKey(&db, model, 0);
    if (!highlights) {
        highlights = &own(kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
        highlightRoot = highlights->createHighlightDrawable(nullptr, 0, 1, nullptr);
    }
    // Passing false takes an erasure back; objects that are still there are left alone.
    for (ZxDbObjectId id : {actor->objectId(), layer->objectId(), block->objectId(), light->objectId()})
        if (id.isEffectivelyErased())
            db.erase(id, false);
    forEachScreen([this] { completeScreen(); });
}

void Host::completeScreen() {
    if (!device) {
        device = window ? kernel->createDevice(window.get(), 0) : kernel->createOffscreenDevice();
        device->setBackgroundColor(0xFF000000);
    }
    // A deed may have resized the window or suspended updates. Unless both are put back, the next
    // frame cannot match that of a fresh host.
    if (window)
        window->resize(kSize, kSize);
    device->onSize(kSize, kSize);
    own(device).setUpdateSuspended(false);
    if (!view)
        view = newView();
    // Covers a new view as well as an old one that a deed took off its device.
    if (!view->device()) {
        device->add(view);
        // The cast to the base has to come before the reinterpret_cast: Host has several bases, so
        // this one's address may differ from `this`, and the receiver gets only a number.
        GetQorInternalServicesInstance()->swapContextValue(
            view, reinterpret_cast<uint64_t>(static_cast<ZxGsContrastRegionSource*>(this)));
    }
    look(*view);
    view->show();
    view->removeClipRegion();
    view->setLightingFlag(true);
    view->setBackground({});
    view->setVisualStyleId({});
    // If the space is missing or shown with another model, the view is emptied first. That removes
    // the highlight root too, so the check for it must follow.
    if (view->modelOf(space) != model) {
        view->eraseAll();
        view->add(space, model);
    }
    if (!view->modelOf(highlightRoot))
        view->add(highlightRoot, highlights);
    if (view->isInteractive())
        view->endInteractivity();
}

void Host::look(ZxGsView& view) {
    // The viewport from 0 to 59 spans 60 pixels and the field is 60 units wide around (30, 30).
    // One unit is thus one pixel, and x and y from 0 to 60 are in view.
    view.setViewport({0, 0, kSize - 1, kSize - 1});
    view.setView({30, 30, 100}, {30, 30, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
}

ZxGsView* Host::newView() {
    ZxGsClientViewInfo info;
    info.hostViewport = this;
    // The view is on no device yet. clearUp() deletes only views held by a screen, so a caller
    // that keeps it elsewhere has to delete it.
    ZxGsView* made = kernel->createView(&info);
    look(*made);
    return made;
}

void Host::reach(const char* name) {
    // Names are compared by text, not by pointer. On another thread a match throws even when no
    // deed waits, and `deed`, which is not atomic, is not touched there.
    if (std::strcmp(place, name) != 0)
        return;
    if (std::this_thread::get_id() != m_thread) {
        hasActed = true;
        throw std::runtime_error("host");
    }
    if (!deed)
        return;
    hasActed = true;
    // Makes another screen the current one, so the deed acts on a screen other than the one in
    // use. The swap is not undone here: after a callback `view` and `device` may be different
    // ones.
    if (!others.empty())
        std::swap<Screen>(*this, others[random() % others.size()]);
    // Emptied before it runs, so callbacks set off by the deed find none waiting and it cannot
    // enter itself. The function taken out lives until the call is over, even if the deed sets a
    // new one.
    std::exchange(deed, nullptr)();
}

void Host::update() {
    forEachScreen([this] {
        if (device)
            device->update(nullptr, false);
    });
}

void Host::redraw() {
    // Without these marks an update could reuse what was drawn before, and the drawing callbacks
    // would not come.
    actor->changed();
    nested->changed();
    layer->changed();
    material->changed();
    light->changed();
    update();
}

void Host::pick() {
    if (!view)
        return;
    ZxQorSelectionRequest request;
    request.rect[2] = request.rect[3] = kSize;
    request.mode = 1;
    request.hit = [](void*, ZxQorSelectionData* data, GsSelectionHit*) {
        host->reach("hit");
        (void)data->drawablePath().length(), data->hitKind(), data->setState(1);
        return false;
    };
    request.cancel = [] {
        host->reach("cancel");
        return false;
    };
    GetQorInternalServicesInstance()->select(view, request);
}

void Host::traverse() {
    if (view && model)
        GsTraverseTraverse(
            view, nullptr, [](void*, uint64_t, const ZxDbExtents&, uint32_t) { host->reach("enter"); },
            [](void*, uint64_t) { host->reach("leave"); }, 0, model);
}

void Host::render() {
    // Must be false here, or progress() would answer false and isAsynchronous() true, as they do
    // for renderElsewhere().
    m_monitor.isElsewhere = false;
    VYR::Lumex::LumexToolkit::Enable(true);
    ZxDbLumexRenderSettings settings;
    settings.values.renderTarget = 0;
    Imvo::Image image({8, 8}, std::make_shared<Imvo::RgbModel>(1, 2));
    if (view)
        view->renderToImage(&image, &settings, &m_monitor, {0, 0, kSize - 1, kSize - 1});
}

void Host::renderElsewhere() {
    VYR::Lumex::LumexToolkit::Enable(true);
    ZxDbLumexRenderSettings settings;
    settings.values.renderTarget = 0;
    Imvo::Image image({8, 8}, std::make_shared<Imvo::RgbModel>(1, 2));
    // Both flags are set before the start, as the monitor may be called from another thread at
    // once. A hasFinished left true from an earlier run would end the wait too soon.
    m_monitor.isElsewhere = true;
    m_monitor.hasFinished = false;
    // Needs a view. The image and the settings live on this stack, so the wait must last until the
    // render is over; main-thread requests are served meanwhile. A render that did not start is
    // not waited for.
    if (view->renderToImage(&image, &settings, &m_monitor, {0, 0, kSize - 1, kSize - 1}))
        while (!m_monitor.hasFinished)
            GetQorInternalServicesInstance()->runMainThreadRequests(1);
}

void Host::renderInWindow() {
    VYR::Lumex::LumexToolkit::Enable(true);
    if (!view)
        return;
    m_monitor.isInWindow = true;
    view->beginInteractiveRender(&m_monitor);
    // At most 200 rounds, fewer once reach has acted. If hasActed is still true from an earlier
    // deed, there is no round at all.
    for (int i = 0; i < 200 && !hasActed; ++i) {
        update();
        GetQorInternalServicesInstance()->runMainThreadRequests(5);
    }
    // reach may have swapped the screens, so the view begun above need not be the current one.
    // Ending the render on each screen's view finds it wherever it is.
    forEachScreen([this] {
        if (view)
            view->endInteractiveRender();
    });
    m_monitor.isInWindow = false;
}

void Host::metafile() {
    struct Painter : ZxWmfPainter {
        void paint(HDC) override { host->reach("metafile painter"); }
    } ownPainter;
    GsWmfPainterBuilder& builder = *GetQorInternalServicesInstance()->painterBuilder();
    WmfPaintParameters parameters;
    parameters.view = view;
    parameters.width = parameters.height = kSize;
    builder.prepare(parameters);
    windows::MemoryDeviceContext page(kSize, kSize);
    ZxArray<ZxWmfPainter*> painters;
    // The builder's painter has to stay at index 0, where destroyPainter() picks it up. The second
    // painter is on the stack and must not go to the builder.
    painters.append(builder.createPainter(GetQorInternalServicesInstance()->nodeOf(space)));
    painters.append(&ownPainter);
    GetQorInternalServicesInstance()->drawToMetafile(painters, &page);
    builder.destroyPainter(painters[0]);
}

ZxArray<ZxGsDrawableLink> Host::path() {
    ZxArray<ZxGsDrawableLink> links;
    // From the outside in: first the space, then the actor it contains.
    for (ZxDbObject* object : {static_cast<ZxDbObject*>(space), static_cast<ZxDbObject*>(actor)})
        links.append({object->objectId(), object, GetQorInternalServicesInstance()->nodeOf(object)});
    return links;
}

Host::Entity* Host::addSquare(int i) {
    auto made = std::make_unique<Entity>();
    // Copies i, as the lambda outlives this call. For i = 3 the square spans x 30 to 38, two units
    // short of the next one at 40.
    made->onWorldDraw = [=](ZxGiWorldDraw& draw) {
        square(draw, 0xFF0000, i * 10, 0);
        return true;
    };
    return db.addEntity(std::move(made), layer->objectId());
}

std::vector<std::vector<uint32_t>> Host::frames() {
    std::vector<std::vector<uint32_t>> all;
    // The current screen comes first, then `others` in their order. An off-screen device without a
    // snapshot adds no entry, so the result can be shorter than the number of screens.
    forEachScreen([&] {
        int width = 0, height = 0;
        if (window) {
            all.push_back(window->frame(width, height));
        } else if (const auto image = device->getSnapShot({0, 0}, {}, 1, 0)) {
            const auto* pixels = reinterpret_cast<const uint32_t*>(image->pixelData());
            // Taken as 32-bit pixels without padding between rows: 60 by 60 makes 3600 values.
            all.emplace_back(pixels, pixels + image->width() * image->height());
        }
    });
    return all;
}

void Host::showPreview() {
    if (!preview) {
        // Gets no database and no functions to open or close, as the ghost is held by the host
        // itself and not added to the database.
        preview = kernel->createModel(ZxGsModel::kDirect, nullptr, nullptr, nullptr);
        ghost = std::make_unique<Entity>();
        ghost->onWorldDraw = [this](ZxGiWorldDraw& draw) {
            reach("preview");
            square(draw, 0x00FFFF, 20, 20);
            return true;
        };
    }
    // Only the current view gets the ghost, and a repeated call does not add it twice.
    if (!view->modelOf(ghost.get()))
        view->add(ghost.get(), preview);
}

void Host::endPreview() {
    if (!preview)
        return;
    // The model leaves every screen's view before it is deleted. Its pointer is nulled before
    // deleteModel() runs, so a callback that comes back here finds no preview; the ghost is freed
    // last, when its model is gone.
    forEachScreen([this] {
        if (view)
            own(view).eraseModel(preview);
    });
    kernel->deleteModel(std::exchange(preview, nullptr));
    ghost = nullptr;
}

void Host::square(ZxGiWorldDraw& draw, uint32_t rgb, double x, double y) {
    const ZxGePoint3d corners[] = {{x, y, 0}, {x + 8, y, 0}, {x + 8, y + 20, 0}, {x, y + 20, 0}};
    // Colour and fill come before the polygon, which is drawn with the traits in force. `rgb`
    // fills the lower three bytes: 0x00FF00 becomes 0xC200FF00.
    draw.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2000000 | rgb));
    draw.subEntityTraits().setFillType(kFillAlways);
    draw.geometry().polygon(4, corners);
}

bool Host::Painted::paint(HDC context, int x, int y, int width, int height) {
    host->reach("paint");
    context->FillRect(x, y, width, height, 0x00FFFF);
    return true;
}
int Host::Painted::width() const {
    host->reach("painted width");
    return 6;
}

void Host::Drawables::tell(const char* name) {
    // On other threads reach throws, and the error ends here with hasActed already set. A
    // runtime_error from a deed on the host's own thread is swallowed too.
    try {
        host->reach(name);
    } catch (const std::runtime_error&) { // the host's own events are its own affair
    }
}

bool Host::Monitor::progress(int32_t, float, int32_t, int32_t, float, int32_t) {
    host->reach("progress");
    return !isElsewhere;
}
void Host::Monitor::status(int32_t status) {
    // The end of a render elsewhere is only noted, without reach: a throw at this point would
    // leave renderElsewhere() waiting for a flag that is not set.
    if (isElsewhere && status == kFinished)
        hasFinished = true;
    else
        host->reach(isInWindow ? "status in the window" : "status");
}
void Host::Monitor::statistics(const Statistics&) { host->reach("statistics"); }
void Host::Monitor::pixelsReady(int32_t, int32_t, int32_t, int32_t, const void*) { host->reach("pixelsReady"); }
bool Host::Monitor::shouldContinue() { return host->tell("shouldContinue"); }
bool Host::Monitor::isAsynchronous() const {
    host->reach("isAsynchronous");
    return isElsewhere;
}
GS::ImageOrientation Host::Monitor::pixelOrientation() const {
    host->reach("pixelOrientation");
    return GS::kAsIs;
}

int Host::Document::state(int) {
    host->reach("document state");
    return 2;
}

int16_t Host::setting() const {
    host->reach("setting");
    return 2;
}

int32_t Host::environmentLookup(const wchar_t*, wchar_t* buffer, int32_t) {
    // Comes first, so a throw on another thread leaves the buffer as it was.
    reach("environmentLookup");
    constexpr int32_t kFound = 5100;
    std::wcscpy(buffer, L"nowhere");
    return kFound;
}
