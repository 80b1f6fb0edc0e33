/*
 * Checks that the drawing system survives host code that interferes at awkward times: callbacks
 * inside entities, picks and reactors which erase, delete, resize or re-enter what is being worked
 * on, and settings that change between frames. Entities are scripted as lists of callbacks; a test
 * draws, reads pixels or picks back, and compares them with known colours or with a fully redrawn
 * frame. Many tests share twenty green bars as a witness that nothing else was lost. What a test
 * installs globally or captures by reference is local to it, so it has to be taken out again
 * before the test ends.
 */
#include "drawing/OtherWindow.h"
#include "drawing/PickFixture.h"

#include "host/Spanlet.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsHostCallbacks.h"
#include "host/ZxGsKernelReactor.h"
#include "host/ZxQorIntView.h"
#include "imaging/Image.h"

#include <epoxy/egl.h>

#include <functional>

namespace {

/// Hosts that call at the wrong moment: from within a draw, a pick or a reactor, after the drawing is closed, in the
/// middle of a break.
struct HostCalls : PickFixture {
    // Samples one pixel per bar, in row 50 at x = 1, 6, ... 96. Bars are three units wide with
    // gaps of two, so a sample lies inside its bar. Only green counts: a bar that was recoloured
    // is missing just like an erased one.
    int shown() const {
        int count = 0;
        for (int i = 0; i < 20; ++i)
            count += pixel(i * 5 + 1, 50) == kGreen;
        return count;
    }
    // The bars stand from y = 20 to 80, which leaves the strips below and above free for other
    // entities that must not disturb shown(). The colour comes first in each entity's world list,
    // so tests recolour a bar by replacing world[0].
    void addBars() {
        for (int i = 0; i < 20; ++i)
            bars.push_back(add({}, trueColor(kGreen), DrawingFixture::rectangle(i * 5, 20, i * 5 + 3, 80)));
    }
    // Plain pointers to entities which the database owns. They are used even after an erase, to
    // bring an entity back by its id.
    std::vector<Entity*> bars;
};

} // namespace

// Interrupts a frame halfway and expects the following frames to make up for it, with no entity
// left out because the broken frame had already passed it by.
TEST_P(HostCalls, aUserBreakLosesNothing) {
    ZxDbHostApplicationServices services;
    zxdbSetHostApplicationServices(&services);
    // Twenty columns and twenty rows of small squares: number 45 stands in column 5 and row 2, so
    // it covers x 25 to 28 and y 10 to 13.
    for (int i = 0; i < 400; ++i)
        bars.push_back(add(
            {},
            [&, i](ZxGiSubEntityTraits&, auto&) {
                if (i == 100)
                    services.setUserBreak(1);
                // Happens at 140, 210, 280 and 350. The break is thus withdrawn while the frame is
                // still under way, and a check of the flag at the end alone would not notice that
                // there had been one.
                if (i > 100 && i % 70 == 0)
                    services.setUserBreak(0); // let go again before the frame ends
            },
            trueColor(kGreen), DrawingFixture::rectangle(i % 20 * 5, i / 20 * 5, i % 20 * 5 + 3, i / 20 * 5 + 3)));
    draw();
    services.setUserBreak(0);
    // Takes out the callback that sets the break, or the repairing frames would be broken too. It
    // also holds a reference to the local services, which the entities must not use after this
    // test.
    for (Entity* bar : bars)
        bar->world.erase(bar->world.begin());
    // A broken frame has to leave the view marked as out of date, since that is what makes the
    // next update draw again.
    EXPECT_FALSE(view->isValid());
    draw();
    draw();
    int missing = 0;
    for (int i = 0; i < 400; ++i)
        missing += pixel(i % 20 * 5 + 1, i / 20 * 5 + 1) != kGreen;
    EXPECT_EQ(missing, 0);
    EXPECT_TRUE(view->isValid());
    // The services object lives on this test's stack, so the global pointer has to be cleared
    // before it goes.
    zxdbSetHostApplicationServices(nullptr);
}

// Runs nine ways of removing or changing things from three places each, in a fresh second window
// per combination. The first window shows the same database and must come through all 27 unharmed.
TEST_P(HostCalls, objectsGoWhileTheyAreInUse) {
    addBars();
    Entity* actor = add({}, trueColor(kRed), DrawingFixture::rectangle(0, 0, 10, 10));
    struct Case {
        const char* name;
        std::function<void(OtherWindow&)> act;
    };
    const Case cases[] = {
        {"eraseAll", [](OtherWindow& o) { o.view->eraseAll(); }},
        {"erase", [&](OtherWindow& o) { o.device->erase(o.view); }},
        {"eraseAll of the device", [&](OtherWindow& o) { o.device->eraseAll(); }},
        {"deleteView", [&](OtherWindow& o) { o.closeView(); }},
        {"deleteModel", [&](OtherWindow& o) { o.closeModel(); }},
        {"deleteDevice", [&](OtherWindow& o) { o.closeDevice(); }},
        {"all",
         [&](OtherWindow& o) {
             // Remembered before closeView(), so that the second deletion gets the very address of
             // the view that has just been deleted.
             ZxGsView* const view = o.view;
             o.closeView();
             kernel->deleteView(view); // once more
             o.closeModel();
             o.closeDevice();
         }},
        {"onSize", [&](OtherWindow& o) { o.device->onSize(50, 50); }},
        {"eraseAll and add",
         [&](OtherWindow& o) {
             o.view->eraseAll();
             showModelSpace(db, o.view, o.model);
         }},
    };
    // Runs its action from within the notification that precedes a view's update. The action is
    // exchanged for an empty one before it is called, so a nested or later notification does
    // nothing.
    struct Reactor : ZxGsKernelReactor {
        std::function<void()> act;
        void viewToBeUpdated(ZxGsView*, bool) override {
            std::exchange(act, [] {})();
        }
    };
    for (const Case& test : cases)
        for (const char* from : {"draw", "pick", "reactor"}) {
            SCOPED_TRACE(std::string(test.name) + " from a " + from);
            OtherWindow other(kernel, db);
            bool acted = false;
            // The entity or the pick may call this several times. The flag is set before the
            // action runs, so a call that comes in during the action is ignored as well.
            const auto act = [&] {
                if (!std::exchange(acted, true))
                    test.act(other);
            };
            Reactor reactor;
            reactor.act = [] {};
            if (*from == 'd') {
                // The callback goes behind the actor's colour and rectangle, so the actor has
                // already drawn something when the action strikes. It is popped right after the
                // draw because it refers to variables of this round of the loop.
                change(actor, [&](Entity& e) { e.world.push_back([&](auto&, auto&) { act(); }); });
                other.draw();
                change(actor, [](Entity& e) { e.world.pop_back(); });
            } else if (*from == 'r') {
                reactor.act = act;
                kernel->addReactor(&reactor);
                other.draw();
                kernel->removeReactor(&reactor);
            } else {
                // The window is drawn before the request, so that the action strikes during the
                // pick and not during a first draw.
                other.draw();
                ZxQorSelectionRequest request;
                request.rect[2] = request.rect[3] = kSize;
                request.mode = kCrossing;
                // The context is an untyped, non-const pointer. The callback casts it back to the
                // const type of act, so nothing is written through it; it captures nothing itself
                // and reaches the action this way only.
                request.context = const_cast<void*>(static_cast<const void*>(&act));
                request.hit = [](void* context, ZxQorSelectionData*, GsSelectionHit*) {
                    (*static_cast<decltype(act)*>(context))();
                    return false;
                };
                GetQorInternalServicesInstance()->select(other.view, request);
            }
            EXPECT_TRUE(acted);
            // The cases that delete the device leave a null pointer here. In the others the window
            // has to stand another frame with whatever is left.
            if (other.device)
                other.draw();
            // These also run when the case has already closed one of the three, so the close
            // methods have to bear a second call.
            other.closeView();
            other.closeModel();
            other.closeDevice();
            draw();
            EXPECT_EQ(shown(), 20);
        }
}

// Changes the drawing while a frame is being made and demands that the very next frame shows it.
// No picture is written down: the reference is the same scene drawn again after everything was
// invalidated.
TEST_P(HostCalls, whatADrawChangesShowsInTheNextFrame) {
    addBars();
    Entity* extra = add({}, trueColor(kBlue), DrawingFixture::rectangle(0, 90, 100, 100));
    ZxDbLayerTableRecord* layer = db.addLayer(L"Layer");
    add(layer->objectId(), trueColor(kBlue), DrawingFixture::rectangle(0, 85, 100, 88));
    Entity* actor = add({}, trueColor(kRed), DrawingFixture::rectangle(0, 0, 10, 10));
    draw();
    // The order matters, as the cases build on each other: a bar is erased and then brought back,
    // the model moves and returns, the layer goes off and on. Later cases also keep what earlier
    // ones left behind.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"an earlier one is erased", [&] { db.erase(bars[3]->objectId()); }},
        {"and brought back", [&] { db.erase(bars[3]->objectId(), false); }},
        {"a later one is added", [&] { add({}, trueColor(kRed), DrawingFixture::rectangle(50, 0, 60, 10)); }},
        {"another one changes", [&] { change(extra, [](Entity& e) { e.world[0] = trueColor(kRed); }); }},
        {"the model moves",
         [&] {
             model->setTransform(ZxGeMatrix3d::translation({3, 0, 0}));
         }},
        {"the model moves back", [&] { model->setTransform(ZxGeMatrix3d::kIdentity); }},
        {"the layer goes", [&] { layer->setOff(true); }},
        {"the layer comes", [&] { layer->setOff(false); }},
        {"the view hides the layer", [&] { view->excludeLayer(layer->objectId()); }},
        {"the view's style", [&] { view->setVisualStyle(ZxGiVisualStyle(8)); }},
    };
    // Goes through the ten cases twice, first with gsPath off and then with it on: i = 13 is case
    // 3 in the second pass. The second pass starts from the state in which the first one ended.
    for (size_t i = 0; i < 2 * std::size(cases); ++i) {
        const auto& test = cases[i % std::size(cases)];
        Spanlet::global()->config()->gsPath = i >= std::size(cases);
        bool acted = false;
        change(actor, [&](Entity& e) {
            // Cuts the actor back to its colour and rectangle. This drops the callback of the
            // previous round, whose references to acted and test are no longer valid.
            e.world.resize(2);
            e.world.push_back([&](auto&, auto&) {
                if (!std::exchange(acted, true))
                    test.second();
            });
        });
        // The change happens somewhere within this frame, which may or may not show it yet. Only
        // the second frame is held to it.
        draw();
        EXPECT_TRUE(acted);
        draw();
        const std::vector<uint32_t> after = frame();
        // Discards what the model has kept, so that the third frame is built from scratch. A
        // difference means that the second frame still used something outdated.
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        EXPECT_EQ(after, frame()) << test.first;
    }
    // The configuration is global and would otherwise carry over into the tests that follow. The
    // loop has no fatal assertion of its own that could skip this line.
    Spanlet::global()->config()->gsPath = false;
}

// Adds and erases entities while the model space is being gone through for the first time, when
// nothing has been recorded for any of them yet.
TEST_P(HostCalls, anEntityAddsOrErasesAnotherInTheFirstDraw) {
    addBars();
    bool acted = false;
    add({}, [&](auto&, auto&) {
        if (std::exchange(acted, true))
            return;
        add({}, trueColor(kRed), DrawingFixture::rectangle(0, 0, 10, 10));
        db.erase(bars[2]->objectId());
    });
    draw();
    // The erased bar may already have been drawn when the callback runs, so the first frame may
    // show 19 or 20. From the second frame on it has to be 19, and the added square has to be
    // there.
    EXPECT_GE(shown(), 19);
    draw();
    EXPECT_EQ(shown(), 19);
    EXPECT_EQ(pixel(5, 5), kRed);
}

// Destroys a database while a view and a model still show it, then asks the window for another
// frame.
TEST_P(HostCalls, aDrawingIsClosedBeforeItsView) {
    OtherWindow other(kernel, db);
    {
        ZxDbDatabase closed;
        auto entity = std::make_unique<Entity>();
        entity->world = {trueColor(kRed), DrawingFixture::rectangle(0, 0, 100, 100)};
        closed.addEntity(std::move(entity));
        other.view->eraseAll();
        ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &closed, &zxdbOpenDrawable, &zxdbCloseDrawable);
        showModelSpace(closed, other.view, model);
        other.draw();
        // After the swap the window owns the model of the closed drawing, and its former model is
        // the one deleted here. The model therefore outlives its database, which goes at the end
        // of this block.
        std::swap(model, other.model);
        kernel->deleteModel(model);
    }
    // The field of ten units lies wholly within the red square. Anything still drawn from the
    // closed drawing would fill the picture, so one pixel of the top or bottom row is enough to
    // tell.
    other.view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 10, 10, ZxGsView::kParallel);
    other.draw();
    EXPECT_EQ(other.frame()[50] & 0xFFFFFF, kBackground);
}

// Puts a copy of a copy into a window of its own and ends the three objects in different orders,
// as the views may share what they have recorded.
TEST_P(HostCalls, copiesOfViewsStandInWindows) {
    addBars();
    draw();
    // With 0 the copy leaves its device and is deleted before the original, with 1 the original
    // goes first while the copy is still in the window, and with 2 the original is gone before the
    // copy is even added.
    for (const int order : {0, 1, 2}) {
        SCOPED_TRACE(order);
        ZxGsView* original = view->clone(true, 2);
        ZxGsView* copy = original->clone(true, 2);
        windows::Window window(kSize, kSize);
        ZxGsDevice* other = kernel->createDevice(&window, 0);
        other->setBackgroundColor(0xFF000000);
        if (order == 2)
            kernel->deleteView(original);
        other->add(copy);
        // Twenty units from x = 20 to 40 fill the width. With a kSize of 100, column 57 is near x
        // = 31.5, which is in bar 6 (30 to 33).
        copy->setView({30, 50, 100}, {30, 50, 0}, {0, 1, 0}, 20, 20, ZxGsView::kParallel);
        other->update(nullptr, false);
        int width = 0, height = 0;
        EXPECT_EQ(window.frame(width, height)[kSize * 50 + 57] & 0xFFFFFF, kGreen);
        // The fixture's pick helpers go through its member view, so the copy takes that place for
        // one pick and hands it back afterwards.
        std::swap(view, copy);
        EXPECT_EQ(entities(point(57, 50)), std::vector{bars[6]->objectId()});
        std::swap(view, copy);
        if (order == 0)
            other->erase(copy);
        if (order == 1)
            kernel->deleteView(original);
        kernel->deleteView(copy);
        if (order == 0)
            kernel->deleteView(original);
        // The device has no view left at this point, in orders 1 and 2 because the copy was
        // deleted without being erased from it first.
        other->update(nullptr, false);
        kernel->deleteDevice(other);
    }
}

// Copies a view that refers to two models, one of which shows an entity that is already destroyed,
// and deletes that model before the copy is first drawn.
TEST_P(HostCalls, copiesOfViewsOutliveAModelThatTheyDontShow) {
    auto gone = std::make_unique<Entity>();
    // Lives on the stack and belongs to no database, so it must be out of the view and its model
    // deleted before this test returns. It hides the fixture's method of the same name.
    Entity shown;
    shown.world = {trueColor(kGreen), DrawingFixture::rectangle(20, 20, 80, 80)};
    const auto newModel = [&] {
        return kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    };
    ZxGsModel *first = newModel(), *second = newModel();
    view->eraseAll();
    view->add(gone.get(), first);
    view->add(&shown, second);
    // The entity goes before the view is copied, so neither the copying nor the later deletion of
    // the first model may touch it.
    gone.reset();
    ZxGsView* const copy = view->clone(true, 2);
    kernel->deleteModel(first);
    device->erase(view);
    device->add(copy);
    draw();
    EXPECT_EQ(pixel(50, 50), kGreen);
    device->erase(copy);
    kernel->deleteView(copy);
    view->eraseAll();
    kernel->deleteModel(second);
}

/// The host draws with OpenGL on the same thread: its own context is current whenever its code runs.
TEST_P(HostCalls, hostsKeepTheirOpenGLContext) {
    // The surfaceless platform needs neither a window nor a display server.
    const EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    ASSERT_TRUE(eglInitialize(display, nullptr, nullptr));
    // The bound API is a state of the thread, so it is put back at the end for the tests that
    // follow.
    const EGLenum former = eglQueryAPI();
    // eglGetCurrentContext() answers for the API that is bound. A library that restored the
    // context but left another API bound would still disturb its host, hence both are checked, for
    // each of the two APIs.
    for (const EGLenum api : {EGL_OPENGL_API, EGL_OPENGL_ES_API}) {
        eglBindAPI(api);
        const EGLContext own = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, nullptr);
        ASSERT_TRUE(eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, own));
        // Captures by value, because the entity keeps a copy of it that is called from later
        // draws.
        const auto expectOwn = [=](const char* when) {
            EXPECT_EQ(eglQueryAPI(), api) << when;
            EXPECT_EQ(eglGetCurrentContext(), own) << when;
        };
        bars.push_back(add({}, trueColor(kGreen), DrawingFixture::rectangle(20, 20, 80, 80),
                           [=](auto&, auto&) { expectOwn("while an entity draws"); }));
        // The first frame takes in the new entity, the second one meets it already recorded. The
        // pick comes between them, so it too must hand the context back.
        for (int frame = 0; frame < 2; ++frame) {
            draw();
            expectOwn("after a frame");
            EXPECT_EQ(pixel(50, 50), kGreen);
            EXPECT_EQ(entities(point(50, 50)).size(), 1u);
            expectOwn("after a pick");
        }
        // Erased and drawn once more while the context is still there, so that no later frame
        // calls an expectation about a context that is gone.
        db.erase(bars.back()->objectId());
        draw();
        // A context that is current is not destroyed until it is released, so it is released
        // first.
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglDestroyContext(display, own);
    }
    eglBindAPI(former);
}

// Faces painted in the background's colour hide the edges behind them. A copy of the view has to
// give the same picture without being told the style or the background again.
TEST_P(HostCalls, copiesOfViewsHideLinesBehindFacesInTheBackgroundsColour) {
    // Red is in the lowest byte here but in the third one in a frame: 0xFF604020 is read back as
    // 0x204060.
    device->setBackgroundColor(0xFF604020);
    ZxGiVisualStyle hidden;
    hidden.setTrait(ZxGiVisualStyle::kFaceColors, ZxGiVisualStyle::kBackgroundColor);
    hidden.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    hidden.setTrait(ZxGiVisualStyle::kFaces, ZxGiVisualStyle::kUnlitFaces);
    view->setVisualStyle(hidden);
    add({}, trueColor(kGreen), [](auto&, auto& geometry) {
        geometry.box({20, 20, 0}, {60, 0, 0}, {0, 60, 0}, {0, 0, 10});
    });
    draw();
    const std::vector<uint32_t> shown = frame();
    // The middle of the box is a face. It must have the background's colour, not the entity's
    // green, which is left to the edges.
    EXPECT_EQ(pixel(50, 50), 0x204060u);
    ZxGsView* copy = view->clone(true, 1);
    device->erase(view);
    device->add(copy);
    draw();
    EXPECT_EQ(frame(), shown);
    device->erase(copy);
    kernel->deleteView(copy);
    device->add(view);
}

// Takes snapshots 17000 pixels wide and checks the columns on both sides of each border, so that a
// shift by a single pixel shows.
TEST_P(HostCalls, picturesMayBeLargerThanAnyFrame) {
    constexpr int kWidth = 17000, kHeight = 4;
    add({}, trueColor(kGreen), DrawingFixture::rectangle(-9000, 0, 9000, 100));
    add({}, trueColor(kBlue), DrawingFixture::rectangle(0, 0, 100, 100));
    ZxGsDevice* wide = kernel->createDevice(nullptr, 1);
    wide->setBackgroundColor(0xFF0000FF);
    wide->onSize(kWidth, kHeight);
    ZxGsView* copy = view->clone(true, 1);
    // Corners are inclusive: the view ends at column 15999 and leaves the last 1000 columns to the
    // device's red background.
    copy->setViewport({0, 0, kWidth - 1001, kHeight - 1});
    // Four pixels a unit, whatever the field's own proportions: the square meets two parts of the picture.
    copy->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 100, 1, ZxGsView::kParallel);
    // The view's middle, x = 50, falls at column 8000, so the blue square reaches from 8000 - 200
    // = 7800 to 8199. Columns 8191 and 8192 lie next to each other within it and show whether the
    // picture is continuous there.
    wide->add(copy);
    // A start of 500 shifts the content to the left but leaves the width as it is: column 7800 of
    // the device is then found at 7300 in the picture.
    for (const int start : {0, 500}) {
        const std::unique_ptr<Imvo::Image> picture = wide->getSnapShot({start, 0}, {}, 0, 0);
        ASSERT_TRUE(picture && picture->width() == kWidth);
        const auto* row = reinterpret_cast<const uint32_t*>(picture->pixelData() + 2 * picture->bytesPerRow());
        for (const int x : {600, 7799, 8200, 15999})
            EXPECT_EQ(row[x - start] & 0xFFFFFF, kGreen) << x;
        for (const int x : {7800, 8191, 8192, 8199})
            EXPECT_EQ(row[x - start] & 0xFFFFFF, kBlue) << x;
        EXPECT_EQ(row[16000 - start] & 0xFFFFFF, kRed);
    }
    wide->erase(copy);
    kernel->deleteView(copy);
    kernel->deleteDevice(wide);
}

// Draws at a size of zero, then recolours a bar after the window is back. The count of 19 shows
// that the old picture returns and that changes still arrive.
TEST_P(HostCalls, windowsAreMinimised) {
    addBars();
    draw();
    device->onSize(0, 0);
    draw();
    device->onSize(kSize, kSize);
    change(bars[0], [](Entity& e) { e.world[0] = trueColor(kRed); });
    draw();
    EXPECT_EQ(shown(), 19);
}

// The bars were added without a layer of their own and count as being on the base layer. Hiding it
// must empty a picture already recorded, and both ways of undoing that must bring it back.
TEST_P(HostCalls, layersAreHiddenAfterTheFirstPicture) {
    addBars();
    draw();
    view->excludeLayer(db.baseLayer());
    draw();
    EXPECT_EQ(shown(), 0);
    view->includeLayer(db.baseLayer());
    draw();
    EXPECT_EQ(shown(), 20);
    view->excludeLayer(db.baseLayer());
    draw();
    view->clearExcludedLayers();
    draw();
    EXPECT_EQ(shown(), 20);
}

TEST_P(HostCalls, snapshotsOfPartsEnd) {
    addBars();
    ZxGsDevice* offscreen = kernel->createOffscreenDevice();
    offscreen->onSize(kSize, kSize);
    ZxGsView* views[] = {kernel->createView(), kernel->createView(), kernel->createView()};
    // The first view fills the device, the second lies wholly outside it, and the third is a
    // single row high, since both corners are at y = 50.
    const ZxGsDCRect places[] = {{0, 0, 99, 99}, {200, 200, 299, 299}, {0, 50, 99, 50}};
    for (int i = 0; i < 3; ++i) {
        views[i]->setViewport(places[i]);
        views[i]->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
        offscreen->add(views[i]);
        showModelSpace(db, views[i], model);
    }
    EXPECT_NE(offscreen->getSnapShot({0, 0}, {0, 0, 99, 99}, 0, 0), nullptr);
    // This part begins beyond the device's own size. The request still has to come back with a
    // picture.
    EXPECT_NE(offscreen->getSnapShot({150, 150}, {0, 0, 20, 20}, 0, 0), nullptr);
    for (ZxGsView* each : views)
        kernel->deleteView(each);
    kernel->deleteDevice(offscreen);
}

// Empties the view and fills it again, with changes made both while nothing is shown and after the
// model space has been added back.
TEST_P(HostCalls, aLayoutIsLeftAndShownAgain) {
    addBars();
    draw();
    for (int round = 0; round < 3; ++round) {
        view->eraseAll();
        // Only the middle round draws an empty frame. In the other two the view is emptied and
        // refilled without a frame in between.
        if (round == 1)
            draw();
        change(bars[0], [&](Entity& e) { e.world[0] = trueColor(round % 2 ? kGreen : kRed); });
        // Even rounds erase bar 1 and turn bars 0 and 2 red, which leaves 17 green ones; the odd
        // round undoes all three.
        db.erase(bars[1]->objectId(), round % 2 == 0);
        showModelSpace(db, view, model);
        change(bars[2], [&](Entity& e) { e.world[0] = trueColor(round % 2 ? kGreen : kRed); });
        draw();
        EXPECT_EQ(shown(), round % 2 ? 20 : 17) << round;
    }
}

// The entity may look different from view to view, and two windows show it through a block. It is
// erased and afterwards still reports a change, which must neither fail nor bring it back.
TEST_P(HostCalls, anErasedEntityOfSeveralLooksComesToRest) {
    OtherWindow other(kernel, db);
    auto* block = db.addBlock(L"Block");
    auto content = std::make_unique<Entity>();
    content->flags = kEntity | kRegenTypeDependent;
    content->world = {trueColor(kGreen), DrawingFixture::rectangle(0, 0, 50, 50)};
    Entity* entity = db.addEntity(std::move(content), {}, block->objectId());
    add({}, script::draw(block));
    draw();
    other.draw();
    EXPECT_EQ(pixel(5, 5), kGreen);
    db.erase(entity->objectId());
    draw();
    other.draw();
    entity->changed();
    draw();
    other.draw();
    EXPECT_EQ(pixel(5, 5), kBackground);
}

TEST_P(HostCalls, anEntityOfSeveralLooksDoesntChangeWhatItsNeighboursAreTold) {
    auto made = std::make_unique<Entity>();
    made->flags = kEntity | kRegenTypeDependent;
    made->world = {DrawingFixture::rectangle(0, 0, 50, 50)};
    db.addEntity(std::move(made));
    Entity* neighbour = add({}, DrawingFixture::rectangle(60, 0, 90, 50));
    view->setVisualStyle(ZxGiVisualStyle(8)); // shaded
    for (int frame = 0; frame < 3; ++frame) {
        draw();
        view->invalidate();
        draw(); // all that was recorded
        change(neighbour, [](Entity&) {});
    }
    // One entry per round: the first draw asks the neighbour, at first because it is new and then
    // because it changed. The draw after invalidate() uses what was recorded and adds none, and
    // the last change is not drawn any more.
    EXPECT_EQ(neighbour->regenTypes, std::vector(3, 4u));
}

// Puts the id of a block or an entity where a layer, linetype, light, background or style is
// expected. The id is valid but of the wrong kind, so a check for null would not catch it.
TEST_P(HostCalls, damagedFilesNameContentWhereAttributesBelong) {
    const std::pair<const char*, std::function<void(Entity&, ZxDbObjectId)>> cases[] = {
        {"layer", [](Entity& e, ZxDbObjectId id) { e.setLayerId(id); }},
        {"linetype", [](Entity& e, ZxDbObjectId id) { e.setLinetypeId(id); }},
        {"light", [](Entity& e, ZxDbObjectId id) { e.attributes = {[=](auto& traits) { traits.addLight(id); }}; }},
        {"layer's own",
         [&](Entity& e, ZxDbObjectId id) {
             ZxDbLayerTableRecord* layer = db.addLayer(L"Layer");
             layer->values.linetype = layer->values.material = layer->values.visualStyle = id;
             e.setLayerId(layer->objectId());
         }},
        {"background", [&](Entity&, ZxDbObjectId id) { view->setBackground(id); }},
        {"model's background", [&](Entity&, ZxDbObjectId id) { model->setBackgroundId(id); }},
        {"visual style", [&](Entity&, ZxDbObjectId id) { view->setVisualStyleId(id); }},
    };
    for (const auto& [name, damage] : cases)
        for (const bool asBlock : {true, false}) {
            SCOPED_TRACE(std::string(name) + (asBlock ? " is a block" : " is an entity"));
            ZxDbBlockTableRecord* block = db.addBlock(L"Block");
            auto content = std::make_unique<Entity>();
            content->world = {trueColor(kRed), DrawingFixture::rectangle(0, 0, 20, 20)};
            const ZxDbObjectId inner = db.addEntity(std::move(content), {}, block->objectId())->objectId();
            Entity* entity = add({}, trueColor(kGreen), DrawingFixture::rectangle(60, 60, 90, 90));
            damage(*entity, asBlock ? block->objectId() : inner);
            draw();
            // The block is not inserted yet, so its red square would only appear if the misplaced
            // id were drawn as content. The entity that carries the id must be drawn all the same.
            EXPECT_EQ(pixel(10, 10), kBackground);
            EXPECT_EQ(pixel(75, 75), kGreen);
            Entity* insert = add({}, script::draw(block));
            draw();
            EXPECT_EQ(pixel(10, 10), kRed) << "as content it is none the worse for it";
            // Both go so that the next round finds its pixels empty. The ids given to the view and
            // the model are not reset and stay until another case replaces them.
            db.erase(entity->objectId());
            db.erase(insert->objectId());
        }
}

TEST_P(HostCalls, plotsLeaveOutWhatIsNotPlotted) {
    struct Host final : ZxGsHostCallbacks {
        // Only the first value is answered; the others keep what the caller put there.
        void displayState(uint32_t& plot, uint32_t&, uint8_t&, uint8_t&, uint8_t&) override { plot = plots; }
        int32_t environmentLookup(const wchar_t*, wchar_t*, int32_t) override { return -1; }
        int32_t findFile(const wchar_t*, wchar_t*, int32_t) override { return -1; }
        void multisampleChanged() override {}
        bool plots = true;
    } host;
    GetQorInternalServicesInstance()->setHostCallbacks(&host);
    addBars();
    // Makes one entity that draws for all views alike and one that draws per view, since these are
    // gone through separately. They lie below row 50 and so don't touch the count of the bars.
    for (const bool byView : {false, true}) {
        auto made = std::make_unique<Entity>();
        made->flags |= kNotPlottable;
        made->worldComplete = !byView;
        if (byView)
            made->viewport = {trueColor(kRed), DrawingFixture::rectangle(60, 0, 70, 10)};
        else
            made->world = {trueColor(kRed), DrawingFixture::rectangle(0, 0, 10, 10)};
        bars.push_back(db.addEntity(std::move(made)));
    }
    for (const bool plots : {true, false, true}) { // the first draw is that of a plot
        host.plots = plots;
        // Nothing announces that the host now answers differently, so the view is told to draw
        // anew.
        view->invalidate();
        draw();
        EXPECT_EQ(shown(), 20);
        EXPECT_EQ(pixel(5, 5), plots ? kBackground : kRed);
        EXPECT_EQ(pixel(65, 5), plots ? kBackground : kRed);
    }
    // The callbacks object is a local of this test and must not stay registered.
    GetQorInternalServicesInstance()->setHostCallbacks(nullptr);
}

TEST_P(HostCalls, clicksFindWhatViewsDrawAfterDragsOfTheCamera) {
    auto made = std::make_unique<Entity>();
    made->worldComplete = false;
    made->viewport = {trueColor(kRed), DrawingFixture::rectangle(20, 20, 40, 40)};
    const ZxDbObjectId entity = db.addEntity(std::move(made))->objectId();
    draw();
    // The number of hits is measured, not assumed. What matters is that it doesn't grow or shrink
    // with each drag.
    const size_t hits = point(30, 30).size();
    for (int drag = 0; drag < 3; ++drag) {
        view->beginInteractivity(10);
        lookAt({5, 0, 0});
        draw();
        // The camera returns to where it began before the interaction ends, so the click after it
        // must find the same things at the same place.
        lookAt({0, 0, 0});
        view->endInteractivity();
        draw();
        EXPECT_EQ(entities(point(30, 30)), std::vector{entity});
        EXPECT_EQ(point(30, 30).size(), hits);
    }
}

// Each block draws the one made before it, so the last one is 5000 levels deep. Drawing it must
// come to an end, and the bars added after it must still be drawn.
TEST_P(HostCalls, blocksNestWithoutEnd) {
    ZxDbBlockTableRecord* inner = db.addBlock(L"Block");
    for (int i = 0; i < 5000; ++i) {
        auto* outer = db.addBlock(L"Block");
        auto insert = std::make_unique<Entity>();
        insert->world = {script::draw(inner)};
        db.addEntity(std::move(insert), {}, outer->objectId());
        inner = outer;
    }
    add({}, script::draw(inner));
    addBars();
    draw();
    EXPECT_EQ(shown(), 20);
}

TEST_P(HostCalls, clipBoundariesNestWithoutEnd) {
    constexpr int kCount = 300;
    add({}, [](ZxGiSubEntityTraits& traits, auto& geometry) {
        traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
        traits.setFillType(kFillAlways);
        for (int i = 0; i < kCount; ++i) {
            // Each boundary lies within the one before: the first is 0 to 100, the last 30 to 70.
            // Columns 27 and 73 are just outside the last one, 33 and 66 inside.
            const double low = 30.0 * i / (kCount - 1), high = 100 - low;
            ZxGiClipBoundary boundary;
            for (const ZxGePoint2d& corner : {ZxGePoint2d(low, low), {high, low}, {high, high}, {low, high}})
                boundary.points.append(corner);
            geometry.pushClipBoundary(&boundary);
        }
        const ZxGePoint3d corners[] = {{0, 0, 0}, {100, 0, 0}, {100, 100, 0}, {0, 100, 0}};
        geometry.polygon(4, corners);
        // One pop for each push, so that the stack is as the entity found it.
        for (int i = 0; i < kCount; ++i)
            geometry.popClipBoundary();
    });
    draw();
    for (const auto& [x, isRed] : {std::pair(27, false), {33, true}, {66, true}, {73, false}})
        EXPECT_EQ(pixel(x, 50) == kRed, isRed) << x;
}

TEST_P(HostCalls, clippedThingsAreAsLargeAsWhatIsSeenOfThem) {
    ZxDbBlockTableRecord* block = db.addBlock(L"Site");
    auto site = std::make_unique<Entity>();
    site->world = {script::line({0, 0, 5}, {2000, 2000, 5}), DrawingFixture::rectangle(0, 0, 2000, 2000)};
    db.addEntity(std::move(site), {}, block->objectId());
    const auto clip = [](double x0, double y0, double x1, double y1) {
        return [=](auto&, auto& geometry) {
            ZxGiClipBoundary boundary;
            boundary.points.append({x0, y0});
            boundary.points.append({x1, y1});
            geometry.pushClipBoundary(&boundary);
        };
    };
    const auto pop = [](auto&, auto& geometry) { geometry.popClipBoundary(); };
    // The first drawing is cut by both boundaries to x 10 to 60 and y 30 to 90, the second by the
    // outer one alone to y 20 to 90. Together, moved by 1000, they give 1010 to 1060 and 20 to 90;
    // z from 0 to 5 is not cut.
    Entity* const insert =
        add({}, script::pushTransform(ZxGeMatrix3d::translation({1000, 0, 0})), clip(10, 20, 60, 90),
            clip(0, 30, 100, 100), script::draw(block), pop, script::draw(block), pop, script::popTransform());
    draw();
    ZxGePoint3d min, max;
    ASSERT_TRUE(model->drawableExtents(insert, min, max));
    EXPECT_TRUE(min.isEqualTo({1010, 20, 0}) && max.isEqualTo({1060, 90, 5})) << min.x << ' ' << min.y << ' ' << max.x;
}

TEST_P(HostCalls, marksGrowOnlyWhenTheyShould) {
    addBars();
    draw();
    Entity* mark = add({}, [](ZxGiSubEntityTraits& traits, auto& geometry) { // ten pixels high, in any view
        traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
        traits.setFillType(kFillAlways);
        // Pushed in this order, the unit square is first scaled to ten pixels and then placed at
        // the point. Both are popped again below.
        geometry.pushPositionTransform(0, {50, 50, 0});
        geometry.pushScaleTransform(2, {10, 10, 1});
        const ZxGePoint3d corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
        geometry.polygon(4, corners);
        geometry.popModelTransform();
        geometry.popModelTransform();
    });
    draw();
    // An empty change makes the entity draw again, so that the size is measured after a second
    // recording.
    change(mark, [](Entity&) {});
    draw();
    const auto size = [this] {
        const std::vector<uint32_t> picture = frame();
        return std::ranges::count_if(picture, [](uint32_t c) { return (c & 0xFFFFFF) == kRed; });
    };
    const auto before = size();
    EXPECT_NEAR(double(before), 100, 15);
    // Zooming must not change the number of red pixels, about 10 x 10 = 100. The margin leaves
    // room for edges that fall differently on the pixels.
    for (const double field : {50.0, 20.0, 200.0}) {
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, field, field, ZxGsView::kParallel);
        draw();
        EXPECT_NEAR(double(size()), double(before), 22) << field;
    }
    view->setView({150, 50, 100}, {50, 50, 0}, {0, 0, 1}, 50, 50, ZxGsView::kParallel); // up isn't square to the sight
    draw();
    EXPECT_GT(size(), 30);
}

TEST_P(HostCalls, entitiesTellAboutPicksBeforeTheyDraw) {
    auto made = std::make_unique<Entity>();
    // The marker is set along with the attributes, before the per-view geometry, and a pick has to
    // report it with the line.
    made->attributes = {[](ZxGiDrawableTraits& traits) { traits.setSelectionMarker(5); }};
    made->worldComplete = false;
    made->viewport = {script::line({10, 50, 0}, {90, 50, 0})};
    Entity* entity = db.addEntity(std::move(made));
    draw();
    for (int round = 0; round < 3; ++round) {
        const std::vector<Hit> hits = point(50, 50);
        ASSERT_EQ(hits.size(), 1u) << round;
        EXPECT_EQ(hits[0].marker, 5) << round;
        // The first round moves the camera and brings it back within an interaction, so nothing
        // needs recording again. The later rounds really move it and make the entity draw anew.
        if (round == 0) { // a drag leaves all as it was
            view->beginInteractivity(10);
            view->moveCamera(ZxGeVector3d(3, 0, 0));
            view->update();
            view->moveCamera(ZxGeVector3d(-3, 0, 0));
            view->endInteractivity();
        } else {
            view->moveCamera(ZxGeVector3d(1, 0, 0));
            change(entity, [](Entity&) {});
            draw();
        }
    }
}

// Off hides what is on the layer itself, here the insert's own red square, but not the block's
// content on another layer. Frozen hides both.
TEST_P(HostCalls, layersThatAreOffKeepWhatInsertsOnThemHold) {
    ZxDbLayerTableRecord* layer = db.addLayer(L"Layer");
    auto* block = db.addBlock(L"Block");
    auto content = std::make_unique<Entity>();
    content->world = {trueColor(kGreen), DrawingFixture::rectangle(0, 0, 20, 20)};
    db.addEntity(std::move(content), db.addLayer(L"Another")->objectId(), block->objectId());
    add(layer->objectId(), script::draw(block), trueColor(kRed), DrawingFixture::rectangle(50, 50, 70, 70));
    const auto expect = [&](uint32_t inner, uint32_t own, const char* what) {
        draw();
        EXPECT_EQ(pixel(10, 10), inner) << what;
        EXPECT_EQ(pixel(60, 60), own) << what;
    };
    expect(kGreen, kRed, "shown");
    layer->setOff(true);
    expect(kGreen, kBackground, "off");
    layer->setOff(false);
    layer->setFrozen(true);
    expect(kBackground, kBackground, "frozen");
    layer->setFrozen(false);
    expect(kGreen, kRed, "shown again");
}

// The second window shows two models of the same database. After the first is removed, a new
// camera asks for a new picture, in which the bars can only come from the remaining one.
TEST_P(HostCalls, theFirstOfTwoModelsGoes) {
    OtherWindow other(kernel, db);
    addBars();
    showModelSpace(db, other.view, model);
    other.draw();
    static_cast<ZxQorIntView*>(other.view)->eraseModel(other.model);
    other.view->setView({30, 50, 100}, {30, 50, 0}, {0, 1, 0}, 20, 20, ZxGsView::kParallel);
    other.draw();
    EXPECT_EQ(other.frame()[kSize * 50 + 57] & 0xFFFFFF, kGreen);
}

TEST_P(HostCalls, visualStylesComeBackAsTheyWereSet) {
    addBars();
    add({}, face(0, 0, 100, 15, 5));
    for (const int kind : {0, 2, 4, 6, 8}) {
        view->setVisualStyle(ZxGiVisualStyle(kind));
        draw();
        const std::vector<uint32_t> before = frame();
        // Starts as one particular kind, which the view has to overwrite with its own. Setting the
        // returned copy must then give the same picture as before.
        ZxGiVisualStyle style(2);
        ASSERT_TRUE(view->visualStyle(style));
        view->setVisualStyle(style);
        draw();
        EXPECT_EQ(frame(), before) << kind;
    }
}

// Every test runs twice, as "inPlace" with false and as "threaded" with true.
INSTANTIATE_TEST_SUITE_P(Threading, HostCalls, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
