/*
 * Drives a drawing kernel through GoogleTest and judges it by the pixels that end up in a window.
 * Most cases start a frame with updateAsynchronously(), disturb the drawing, its models, views or
 * windows while work may be queued, and then finish with idle() or draw() before they sample
 * colours. The fixture holds a grid of green cells inside blocks, and a count of the green ones
 * tells a whole picture from a partial one. The Lifecycle cases run twice, threaded and in place,
 * and a few expectations depend on which. The last two cases do without that fixture and build a
 * kernel of their own, because they test how one starts and ends.
 */
#include "drawing/OtherWindow.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsFadeSettings.h"
#include "frame/GsVirtualDevice.h"
#include "host/PerfLog.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGsClientViewInfo.h"
#include "host/ZxGsKernelReactor.h"
#include "imaging/Image.h"
#include "kernel/GsExports.h"
#include "view/GsView.h"
#include "view/switchVirtualDevice.h"

#include <chrono>
#include <stdexcept>
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
#include <sanitizer/allocator_interface.h>
// The sanitizers bring their own allocator, so the C library's statistics would not see these
// allocations.
static size_t liveBytes() { return __sanitizer_get_current_allocated_bytes(); }
#else
#include <malloc.h>
// Large blocks are mapped directly and are counted in hblkhd alone, while uordblks has what is in
// use in the arenas. Whole pictures are large enough to be mapped, so both numbers are needed.
static size_t liveBytes() { return mallinfo2().uordblks + mallinfo2().hblkhd; }
#endif

/// Work is under way while the host changes its mind.
class Lifecycle : public DrawingFixture {
protected:
    // Twelve rows of twelve make 144 cells. With a pitch of 8 and a width of 6 the last one ends
    // at 11 * 8 + 6 = 94, which leaves the strip from 96 to 99 free for the extra entities some
    // tests add. A larger grid would cover them.
    static constexpr int kRows = 12;

    /// A field of blocks, each with content of its own, so that a picture takes several rounds of regeneration.
    void fill() {
        // Cells are stored row by row, so cells[y * kRows + x] is the one in column x of row y;
        // cells[3] is the fourth in the bottom row. Each row is a block of its own, drawn by one
        // entity in rows, so erasing rows[5] takes twelve cells away at once.
        for (int y = 0; y < kRows; ++y) {
            auto* block = db.addBlock(L"Row");
            for (int x = 0; x < kRows; ++x) {
                auto cell = std::make_unique<Entity>();
                cell->world = {trueColor(kGreen), rectangle(x * 8, y * 8, x * 8 + 6, y * 8 + 6)};
                cells.push_back(db.addEntity(std::move(cell), {}, block->objectId()));
            }
            rows.push_back(add({}, script::draw(block)));
        }
    }
    // Samples the middle of a cell, 3 units from its edges, so small camera shifts do not matter.
    // Column 2 of row 1 covers 16 to 22 by 8 to 14 and is read at (19, 11).
    bool isShown(int column, int row) const { return pixel(column * 8 + 3, row * 8 + 3) == kGreen; }
    // Counts green cells only: one that is missing, erased or recoloured lowers the number. A
    // complete, untouched grid gives kRows * kRows.
    int shown() const {
        int count = 0;
        for (int y = 0; y < kRows; ++y)
            for (int x = 0; x < kRows; ++x)
                count += isShown(x, y);
        return count;
    }
    /// What a host does all day: it serves the main thread and paints when the window asks for it.
    void idle() {
        // Ends after 50 turns in a row without a new request to paint, each followed by a sleep of
        // 1 ms. A single paint starts the count again, so slow jobs have time to report back.
        // Requests made before the call are not painted for in the loop; the update after it
        // covers them.
        for (int quiet = 0, painted = window.invalidations(); quiet < 50;) {
            GetQorInternalServicesInstance()->runMainThreadRequests(1);
            if (window.invalidations() == painted) {
                ++quiet;
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                continue;
            }
            // Read before painting, so that a request raised by the paint itself differs from this
            // number on the next turn and is not lost.
            painted = window.invalidations();
            device->updateAsynchronously(nullptr);
            quiet = 0;
        }
        device->update(nullptr, false); // only so that the last frame is in the window
    }

    // Plain pointers into the database, which took the entities over from their unique_ptr. They
    // stay usable after an erase, since the tests erase and bring back through the same pointers'
    // ids.
    std::vector<Entity*> cells, rows;
};

// The picture arrives in several rounds, yet each cell may draw itself just once: a round has to
// go on from the results of the earlier ones instead of starting over.
TEST_P(Lifecycle, asynchronousUpdatesEndWithTheWholePicture) {
    fill();
    device->updateAsynchronously(nullptr);
    idle();
    EXPECT_EQ(shown(), kRows * kRows);
    EXPECT_TRUE(view->isValid());
    for (const Entity* cell : cells)
        ASSERT_EQ(cell->worldDraws, 1);
}

// The red square is added when the first frame has started and its jobs have ended, so that frame
// cannot contain it. The turns of idle() have to bring it in without losing the green one.
TEST_P(Lifecycle, newEntitiesShowWhenAFrameWasUnderWay) {
    add({}, trueColor(kGreen), rectangle(0, 0, 10, 10));
    device->updateAsynchronously(nullptr);
    view->captureImage({0, 0}, {0, 0, kSize - 1, kSize - 1}, false, GS::kAsIs, false); // all jobs end meanwhile
    add({}, trueColor(kRed), rectangle(50, 50, 60, 60));
    idle();
    EXPECT_EQ(pixel(5, 5), kGreen);
    EXPECT_EQ(pixel(55, 55), kRed);
}

/// While a job draws the edited entity nobody has to look at all the others.
TEST_P(Lifecycle, editsAreFollowedByNoWalkThroughTheDrawing) {
    fill();
    // Lies in the free strip beyond the grid, so its colour can be read without a cell in the way.
    Entity* const edited = add({}, trueColor(kGreen), rectangle(96, 96, 99, 99));
    draw();
    // Takes away the lines the first draw has logged, because a walk through the drawing is
    // legitimate there. What the loop below sees then belongs to the edit.
    PerfLog_TakeLines();
    change(edited, [](Entity& e) { e.world[0] = trueColor(kRed); });
    device->updateAsynchronously(nullptr);
    idle();
    EXPECT_EQ(pixel(97, 97), kRed);
    for (const std::string& line : PerfLog_TakeLines())
        EXPECT_EQ(line.find("TraverseMain"), std::string::npos) << line;
}

TEST_P(Lifecycle, editedEntitiesDontVanishUntilTheyAreDrawnAnew) {
    fill();
    draw();
    change(cells[0], [](Entity& e) { e.world = {trueColor(kRed), rectangle(0, 0, 6, 6)}; });
    device->updateAsynchronously(nullptr);
    // Waits for the frame to be in the window without serving the main thread, so results that
    // still need a main thread request are not in this picture.
    GsGlobals::get().drawThread.load()->waitForQueueEmpty();
    // With threads the cell's new look is not there yet and the old green has to stand in for it,
    // not the background. In place the edit is drawn within the update, so red shows at once.
    EXPECT_EQ(pixel(3, 3), GetParam() ? kGreen : kRed);
    idle();
    EXPECT_EQ(pixel(3, 3), kRed);
}

/// However long they take to draw themselves anew.
TEST_P(Lifecycle, editedEntitiesStayWhileTheCameraMoves) {
    fill();
    // Sleeps for 5 ms whenever it is drawn, so that with threads its new look is unlikely to be
    // ready for the frame that follows the change.
    Entity* const slow = add(
        {}, trueColor(kGreen), [](auto&, auto&) { std::this_thread::sleep_for(std::chrono::milliseconds(5)); },
        rectangle(96, 96, 99, 99));
    draw();
    // Three sizes of edit, from one cell to the whole model. None of them alters what is to be
    // seen, so any cell missing from a frame was dropped too early.
    const std::pair<const char*, std::function<void()>> edits[]{
        {"one entity", [&] { cells[0]->changed(); }},
        {"all entities", [&] { std::ranges::for_each(cells, &Entity::changed); }},
        {"all anew", [&] { model->invalidate(ZxGsModel::kHintAll); }},
    };
    for (const auto& [what, edit] : edits)
        for (int i = 1; i <= 10; ++i) {
            slow->changed();
            edit();
            // Alternates between 0.1 and 0, so the camera differs from the previous frame each
            // time. The shift is far less than the 3 units between a sampled point and the edge of
            // its cell.
            lookAt({i % 2 * 0.1, 0, 0});
            device->updateAsynchronously(nullptr);
            GsGlobals::get().drawThread.load()->waitForQueueEmpty();
            ASSERT_EQ(shown(), kRows * kRows) << what << ", frame " << i;
            ASSERT_EQ(pixel(97, 97), kGreen) << what << ", frame " << i;
            // Served after the checks, so the picture just examined had to do without these
            // results. They may come in for the next frame.
            GetQorInternalServicesInstance()->runMainThreadRequests(1);
        }
    slow->changed();
    db.erase(slow->objectId()); // what nobody waits for any more is gone at once
    lookAt({0.1, 0, 0});
    device->updateAsynchronously(nullptr);
    GsGlobals::get().drawThread.load()->waitForQueueEmpty();
    EXPECT_EQ(pixel(97, 97), kBackground);
}

/// The user holds the key that breaks off a redraw for some turns of the host's loop.
TEST_P(Lifecycle, whatWasBrokenOffIsDueWhenTheUserLetsGo) {
    fill();
    static ZxDbHostApplicationServices services;
    // The services are global to the process, so the former ones have to be put back at the end.
    // The checks in between are EXPECTs, which go on after a failure and so do not skip that.
    ZxDbHostApplicationServices* const former = zxdbHostApplicationServices();
    zxdbSetHostApplicationServices(&services);
    draw();
    // Gives the next draw the whole grid to do again; with nothing due there would be nothing to
    // break off.
    model->invalidate(ZxGsModel::kHintAll);
    services.setUserBreak(1);
    draw();
    EXPECT_LT(shown(), kRows * kRows);
    // While the key is held the device has to call itself valid although cells are missing. A host
    // that paints whenever a device is invalid would otherwise go round in circles, as each draw
    // is broken off again.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(device->isValid()) << "the host would be kept busy";
        draw();
    }
    services.setUserBreak(0);
    // Letting go must be enough to make the device invalid: no entity changes and no view moves
    // between here and the last draw.
    EXPECT_FALSE(device->isValid());
    draw();
    EXPECT_EQ(shown(), kRows * kRows);
    EXPECT_TRUE(device->isValid());
    zxdbSetHostApplicationServices(former);
}

TEST_P(Lifecycle, resultsShowInEveryWindow) {
    fill();
    // Given the first window's model, so both windows show the same one. Without the third
    // argument an OtherWindow has a model of its own, as other tests use it.
    OtherWindow other(kernel, db, model);
    // The frames are compared pixel by pixel, so the backgrounds have to agree as well.
    other.device->setBackgroundColor(device->getBackgroundColor());
    // What the first window has asked for shows in the second one, which has nothing left to ask for.
    device->updateAsynchronously(nullptr);
    const auto isComplete = [&] { return shown() == kRows * kRows && other.frame() == frame(); };
    // Matches no count of requests, so both windows are painted on the first turn.
    std::array<int, 2> painted{-1, -1};
    // Bounded, so that a picture that never gets complete ends in a failed check after some
    // seconds and not in a hang.
    for (int i = 0; i < 5000 && !isComplete(); ++i) {
        // Both counts are taken before either window is painted. If painting one makes the other
        // ask, the difference shows on the next turn.
        const std::array<int, 2> asked{window.invalidations(), other.window.invalidations()};
        if (asked[0] != painted[0])
            device->updateAsynchronously(nullptr);
        if (asked[1] != painted[1])
            other.device->updateAsynchronously(nullptr);
        painted = asked;
        GetQorInternalServicesInstance()->runMainThreadRequests(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(isComplete());
    other.closeDevice();
}

// Edits and erasures fall in three places: after the first asynchronous update, after a second
// one, and after main thread requests were served. Queued work may thus refer to a cell that has
// changed or to a row that is gone.
TEST_P(Lifecycle, changesMeetWorkThatIsQueued) {
    fill();
    device->updateAsynchronously(nullptr);
    change(cells[0], [](Entity& e) { e.world = {trueColor(kRed), rectangle(0, 0, 6, 6)}; });
    db.erase(rows[5]->objectId());
    device->updateAsynchronously(nullptr);
    GetQorInternalServicesInstance()->runMainThreadRequests(0);
    db.erase(cells[3]->objectId());
    change(cells[1], [](Entity& e) { e.world = {trueColor(kBlue), rectangle(8, 0, 14, 6)}; });
    idle();
    EXPECT_EQ(pixel(3, 3), kRed);
    EXPECT_EQ(pixel(11, 3), kBlue);
    // Of 144 cells, numbers 0 and 1 are no longer green, number 3 is erased and row 5 took 12 with
    // it: 144 - 3 - 12 = 129.
    EXPECT_EQ(shown(), kRows * kRows - 3 - kRows);
}

TEST_P(Lifecycle, viewsAndModelsGoWhileWorkIsQueued) {
    fill();
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    // Each round serves one request more than the last before it takes things down, so the view
    // and its model go at different stages of the work. The remainders by 2 and 3 mix the ways of
    // going: round 0 deletes the model first and never erases the view from the device, round 1
    // erases it and deletes the view first, round 2 deletes the view first without erasing it,
    // round 3 erases it and deletes the model first.
    for (int served = 0; served < 6; ++served) {
        ZxGsModel* otherModel = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        ZxGsView* other = kernel->createView();
        other->setViewport({0, 0, kSize - 1, kSize - 1});
        device->add(other);
        other->add(space, otherModel);
        device->updateAsynchronously(nullptr);
        for (int i = 0; i < served; ++i)
            GetQorInternalServicesInstance()->runMainThreadRequests(0);
        if (served % 2)
            device->erase(other);
        if (served % 3)
            kernel->deleteView(other);
        // The view outlives its model in rounds 0 and 3 and has to bear that until it is deleted
        // below.
        kernel->deleteModel(otherModel);
        if (served % 3 == 0)
            kernel->deleteView(other);
    }
    space->close();
    draw();
    EXPECT_EQ(shown(), kRows * kRows);
}

TEST_P(Lifecycle, windowsThatCloseAreStillLaidOut) {
    struct Layout : ZxGsKernelReactor {
        ZxGsDevice* closing = nullptr;
        int count = 0;
        // Calls back into the device from within its own closing. The width goes from kSize / 2 +
        // 1 to kSize / 2 and back, so each call brings a size that differs from the one before and
        // cannot be passed over as unchanged.
        void viewToBeUpdated(ZxGsView*, bool) override { closing->onSize(kSize / 2 + ++count % 2, kSize); }
    } layout;
    fill();
    // The scripts can be extended without change() because nothing has been drawn yet. With 144
    // cells the sleeps add up to at least 144 ms of work.
    for (Entity* cell : cells) // so that jobs still run when a window closes
        cell->world.emplace_back([](auto&, auto&) { std::this_thread::sleep_for(std::chrono::milliseconds(1)); });
    for (int i = 0; i < 3; ++i) {
        OtherWindow other(kernel, db, model);
        other.draw();
        for (Entity* cell : cells)
            cell->changed();
        other.device->updateAsynchronously(nullptr);
        layout.closing = other.device;
        // Registered only around the closing, after the device to resize is set. Ordinary draws
        // therefore neither resize anything nor add to the count.
        kernel->addReactor(&layout);
        other.closeDevice();
        kernel->removeReactor(&layout);
    }
    draw();
    EXPECT_EQ(shown(), kRows * kRows);
    // Only with threads must the reactor have been called, which shows that closing did meet
    // unfinished work. In place a count of zero is accepted.
    EXPECT_TRUE(!GetParam() || layout.count > 0);
}

TEST_P(Lifecycle, devicesShrinkToOnePixelAndComeBack) {
    fill();
    for (int round = 0; round < 3; ++round) {
        window.resize(1, 1);
        device->onSize(1, 1);
        device->updateAsynchronously(nullptr);
        // Round 1 completes a picture at one pixel. Rounds 0 and 2 go back to full size while the
        // small frame may still be queued.
        if (round % 2)
            draw();
        window.resize(kSize, kSize);
        device->onSize(kSize, kSize);
        view->setViewport({0, 0, kSize - 1, kSize - 1});
        draw();
        EXPECT_EQ(shown(), kRows * kRows) << round;
    }
}

TEST_P(Lifecycle, windowsAreClosedUnderTheirDevices) {
    fill();
    // Held by a pointer so that the window can be destroyed ahead of the device that draws into
    // it.
    auto closing = std::make_unique<windows::Window>(kSize, kSize);
    ZxGsDevice* other = kernel->createDevice(closing.get(), 0);
    ZxGsView* shared = kernel->createView();
    shared->setViewport({0, 0, kSize - 1, kSize - 1});
    showModelSpace(db, shared, model);
    other->add(shared);
    other->updateAsynchronously(nullptr);
    // The window goes while a frame is on its way. The requests, the synchronous update and the
    // deletion that follow all have to manage without it, and the first window, which shares the
    // model, must stay whole.
    closing.reset();
    GetQorInternalServicesInstance()->runMainThreadRequests(0);
    other->update(nullptr, false);
    kernel->deleteDevice(other);
    kernel->deleteView(shared);
    draw();
    EXPECT_EQ(shown(), kRows * kRows);
}

TEST_P(Lifecycle, whatAModelFoundFirstOutlivesIt) {
    fill();
    {
        // This window has its own model of the same database, and it is closed at the end of the
        // block. Whatever the remaining model took over from it must still be usable in the draw
        // that follows.
        OtherWindow other(kernel, db);
        // With threads one model may find the rows, the other one their cells.
        other.device->updateAsynchronously(nullptr);
        device->updateAsynchronously(nullptr);
        other.draw();
        other.closeDevice();
    }
    draw();
    EXPECT_EQ(shown(), kRows * kRows);
}

TEST_P(Lifecycle, whatIsClosedGivesItsMemoryBack) {
    fill();
    // Goes through one complete life of a drawing: database, window, device, model and view, drawn
    // once. The database and the window are locals that go last, after the kernel's objects that
    // refer to them are deleted explicitly.
    const auto openAndClose = [&](int size, int spheres) {
        ZxDbDatabase other;
        for (int i = 0; i < spheres; ++i)
            other.addEntity([=](ZxGiWorldDraw& worldDraw) {
                // Lays the spheres out in rows of a hundred: number 250 is at (50, 2). A thousand
                // of them fill ten rows.
                worldDraw.geometry().sphere({double(i % 100), double(i / 100), 0}, 1);
                return true;
            });
        windows::Window otherWindow(size, size);
        ZxGsDevice* otherDevice = kernel->createDevice(&otherWindow, 0);
        ZxGsModel* otherModel = kernel->createModel(ZxGsModel::kMain, &other, &zxdbOpenDrawable, &zxdbCloseDrawable);
        ZxGsView* otherView = kernel->createView();
        otherView->setViewport({0, 0, size - 1, size - 1});
        otherView->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
        showModelSpace(other, otherView, otherModel);
        otherDevice->add(otherView);
        otherDevice->update(nullptr, false);
        kernel->deleteDevice(otherDevice);
        kernel->deleteView(otherView);
        kernel->deleteModel(otherModel);
    };
    const auto leftAfter = [&](int size, int spheres) {
        openAndClose(size, spheres);
        draw(), draw(); // the first picture lets go of what the next one frees
        return liveBytes();
    };
    // On a busy machine, software OpenGL now and then keeps a picture until the next large one.
    const auto comesBack = [&](int size, int spheres, size_t limit) {
        constexpr int kTries = 4;
        size_t left = 0;
        // Measures again, up to four times, while too much is left, and judges the last figure
        // alone. Memory that is merely held back for a while passes that way, whereas a leak grows
        // with each try and stays above the limit.
        for (int i = 0; i < kTries && (i == 0 || left > limit); ++i)
            left = leftAfter(size, spheres);
        EXPECT_LT(left, limit) << size << ' ' << spheres;
    };
    // The baseline comes after one small drawing has been opened and closed, so what is allocated
    // once and kept for good is already in it. The first limit is half a picture of 2000 * 2000 *
    // 4 bytes: keeping even one would exceed it.
    const size_t before = leftAfter(kSize, 1);
    // A single picture of the window has 16 million bytes.
    comesBack(2000, 1, before + 8'000'000);
    // The spheres take over 100, of which software OpenGL may keep 40 for what comes next.
    comesBack(kSize, 1000, before + 60'000'000);
}

TEST_P(Lifecycle, entitiesThatThrowLeaveTheRestAlone) {
    // Takes any arguments, so the same lambda fits the world, attribute and viewport scripts,
    // whatever their signatures are.
    const auto fail = [](auto&&...) { throw std::runtime_error("broken"); };
    Entity* inWorld = add({}, trueColor(kRed), rectangle(0, 0, 10, 10), fail);
    Entity* inAttributes = add({}, trueColor(kRed), rectangle(20, 0, 30, 10));
    inAttributes->attributes = {fail};
    // Its world part gives the rectangle and its viewport part throws. The rectangle has to show
    // all the same.
    Entity* inViewport = add({}, trueColor(kRed), rectangle(40, 0, 50, 10));
    inViewport->worldComplete = false;
    inViewport->viewport = {fail};
    auto* block = db.addBlock(L"Block");
    auto nested = std::make_unique<Entity>();
    nested->world = {fail};
    db.addEntity(std::move(nested), {}, block->objectId());
    // Draws the block with the failing entity first and its own rectangle afterwards, so blue
    // appears only if the exception ends with the nested entity and does not break off the one
    // around it.
    add({}, trueColor(kBlue), script::draw(block), rectangle(60, 0, 70, 10));
    // The second round has no change before it, so a failure must not spoil the next picture
    // either.
    for (int round = 0; round < 2; ++round) {
        draw();
        EXPECT_EQ(pixel(45, 5), kRed);
        EXPECT_EQ(pixel(65, 5), kBlue);
    }
    // The failing step is the last of the script; without it the colour and the rectangle remain.
    // An entity that once threw must be drawn again after it changes.
    change(inWorld, [](Entity& e) { e.world.pop_back(); });
    change(inAttributes, [](Entity& e) { e.attributes.clear(); });
    draw();
    EXPECT_EQ(pixel(5, 5), kRed);
    EXPECT_EQ(pixel(25, 5), kRed);
}

TEST_P(Lifecycle, entitiesDrawPartsThatLiveOnlyAsLongAsTheDraw) {
    Entity* entity = add({}, trueColor(kRed), [](auto&, auto& geometry) {
        // Both parts die at the end of each turn, and the second turn may well create its own at
        // the same addresses. Nothing may hold on to them after draw() returns, nor take an
        // address as proof of the same object. The squares start at 10 and 30 in the first turn
        // and at 50 and 70 in the second, and are sampled 5 units in.
        for (const double x : {10.0, 50.0}) {
            ScriptedEntity<> inner, part;
            inner.world = {trueColor(kRed), rectangle(x, 10, x + 10, 30)};
            part.world = {script::draw(&inner), trueColor(kRed), rectangle(x + 20, 10, x + 30, 30)};
            geometry.draw(&part);
        }
    });
    // Nothing, the camera, the entity, the hatches and the whole model: each asks for a different
    // share to be made anew, and after each the four squares must be there.
    const std::function<void()> changes[] = {[] {},
                                             [&] {
                                                 lookAt({1, 1, 0});
                                             },
                                             [&] { change(entity, [](Entity&) {}); },
                                             [&] { model->invalidate(ZxGsModel::kHintHatches); },
                                             [&] { model->invalidate(ZxGsModel::kHintAll); }};
    for (const auto& change : changes) {
        change();
        draw();
        for (const int x : {15, 35, 55, 75})
            EXPECT_EQ(pixel(x, 20), kRed) << x << " after change " << &change - changes;
    }
}

TEST_P(Lifecycle, entitiesBroughtBackOneByOneTakeTheirPlaces) {
    std::vector<Entity*> entities;
    // Every rectangle starts one unit further right than the one below it and ends at the same
    // edge, so column 10 + i shows entity i only if it lies over the earlier ones and under none
    // of the later. The greys tell them apart: entity 3 is 103 times 0x010101, that is 0x676767.
    for (int i = 0; i < 20; ++i)
        entities.push_back(add({}, trueColor(0x010101u * uint32_t(i + 100)), rectangle(10 + i, 10, 90, 90)));
    draw();
    for (int i = 1; i < 19; ++i)
        db.erase(entities[size_t(i)]->objectId());
    draw();
    // They return from the top down, so each has to slip beneath those that came back before it
    // and above entity 0. Appending them at the end would turn the order round.
    for (int i = 18; i > 0; --i) {
        db.erase(entities[size_t(i)]->objectId(), false);
        draw();
    }
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(pixel(10 + i, 50), 0x010101u * uint32_t(i + 100)) << i;
}

TEST_P(Lifecycle, laterEntitiesStayOnTopOfEarlierOnes) {
    auto* block = db.addBlock(L"Block");
    auto content = std::make_unique<Entity>();
    content->world = {trueColor(kRed), rectangle(10, 10, 50, 50)};
    Entity* inner = db.addEntity(std::move(content), {}, block->objectId());
    add({}, script::draw(block));
    Entity* middle = add({}, trueColor(kGreen), rectangle(20, 20, 60, 60));
    add({}, trueColor(kBlue), rectangle(30, 30, 70, 70));
    // The squares are staggered by 10: at 15 there is red alone, at 25 green must cover red, and
    // at 35 blue must cover both.
    const auto check = [&](const char* when) {
        draw();
        EXPECT_EQ(pixel(15, 15), kRed) << when;
        EXPECT_EQ(pixel(25, 25), kGreen) << when;
        EXPECT_EQ(pixel(35, 35), kBlue) << when;
    };
    check("new");
    for (int round = 0; round < 3; ++round) {
        // An empty edit has the entity drawn again without altering it, so a change in the picture
        // can come only from a lost place in the order. Here it is the content of a block that
        // changes, not the entity that draws the block.
        change(inner, [](Entity&) {});
        check("the block's content changed");
        change(middle, [](Entity&) {});
        check("the middle one changed");
    }
}

TEST_P(Lifecycle, erasedEntitiesComeBackToTheirPlaces) {
    std::vector<ZxDbObjectId> ids;
    // All twelve cover the same square, so the one on top alone decides the colour. The entity at
    // ids[k] has palette colour k + 1.
    for (uint32_t color = 1; color <= 12; ++color) {
        auto disc = std::make_unique<Entity>();
        disc->setColor(ZxCmEntityColor(0xC3000000 | color));
        disc->world = {rectangle(20, 20, 80, 80)};
        ids.push_back(db.addEntity(std::move(disc), {})->objectId());
    }
    const auto expectOnTop = [&](size_t color) {
        draw();
        EXPECT_EQ(pixel(50, 50), ZxCmEntityColor::palette[color]);
    };
    expectOnTop(12);
    // With numbers 4, 11 and 10 gone and 4 brought back, the highest left is ids[9] with colour
    // 10. Colour 5, the latest to return, must not be on top.
    for (size_t place : {4, 11, 10})
        db.erase(ids[place]);
    db.erase(ids[4], false);
    expectOnTop(10);
    // The topmost returns first and its neighbour after it, so colour 12 has to win over the later
    // arrival of colour 11.
    db.erase(ids[11], false);
    db.erase(ids[10], false);
    expectOnTop(12);
}

TEST_P(Lifecycle, entitiesMoveInTheDrawingOrder) {
    Entity* red = add({}, trueColor(kRed), rectangle(20, 20, 80, 80));
    Entity* green = add({}, trueColor(kGreen), rectangle(20, 20, 80, 60));
    Entity* blue = add({}, trueColor(kBlue), rectangle(20, 20, 60, 80));
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    // Values of the last argument of reorderChild(). Without an anchor, before puts the entity at
    // the very back and after at the very front.
    constexpr uint32_t before = 0, after = 1, swapped = 2;
    // Each case starts from the order the previous one left. From red, green, blue, bottom to top,
    // they lead to green, blue, red; green, red, blue; red, green, blue; green, red, blue; and
    // blue, red, green. Cases can therefore not be removed or swapped without working out the
    // colours again.
    struct {
        const char* what;
        Entity *moved, *anchor;
        uint32_t mode;
        uint32_t bottomLeft, bottomRight, topLeft; // covered by all, by red and green, by red and blue
    } const cases[] = {
        {"to the front", red, nullptr, after, kRed, kRed, kRed},
        {"behind the next", red, blue, before, kBlue, kRed, kBlue},
        {"to the back", red, nullptr, before, kBlue, kGreen, kBlue},
        {"above another", red, green, after, kBlue, kRed, kBlue},
        {"exchanged", green, blue, swapped, kGreen, kGreen, kRed},
    };
    draw();
    for (const auto& c : cases) {
        model->reorderChild(c.moved, c.anchor, space, c.mode);
        // First the move alone, then with the moved entity drawn again, which must not put it back
        // where it was.
        for (const bool changed : {false, true}) {
            if (changed)
                change(c.moved, [](Entity&) {});
            draw();
            EXPECT_EQ(pixel(30, 30), c.bottomLeft) << c.what << changed;
            EXPECT_EQ(pixel(70, 30), c.bottomRight) << c.what << changed;
            EXPECT_EQ(pixel(30, 70), c.topLeft) << c.what << changed;
        }
        for (Entity* gone : {red, green, blue})
            db.erase(gone->objectId());
        draw();
        // They come back in another order than they went, and after a picture without any of them.
        // The order set by reorderChild() has to hold, not the order of return.
        for (Entity* back : {blue, red, green})
            db.erase(back->objectId(), false);
        draw();
        EXPECT_EQ(pixel(30, 30), c.bottomLeft) << c.what << " and back";
        EXPECT_EQ(pixel(70, 30), c.bottomRight) << c.what << " and back";
        EXPECT_EQ(pixel(30, 70), c.topLeft) << c.what << " and back";
    }
    space->close();
}

/// Whichever of them the host tells, and however it goes on; each pair of lines crosses once.
TEST_P(Lifecycle, allModelsOfADrawingShowOneOrder) {
    std::vector<Entity*> lines;
    std::vector<size_t> order;
    const auto addLine = [&] {
        const double at = 10.5 + 10 * double(lines.size());
        order.push_back(lines.size());
        const uint32_t color = 0x202020 + 0x1F1100 * uint32_t(lines.size());
        lines.push_back(add({}, trueColor(color), script::polyline({{0, at, 0}, {at, at, 0}, {at, 99, 0}})));
    };
    for (int i = 0; i < 5; ++i)
        addLine();
    OtherWindow other(kernel, db);
    // Compares each pair in the expected order, bottom to top, at the place where its two lines
    // cross. Erased lines keep their place in order but are left out here, since there is no
    // crossing to look at.
    const auto expectOrder = [&](const std::vector<uint32_t>& frame, const std::string& what) {
        for (size_t low = 0; low < order.size(); ++low)
            for (size_t high = low + 1; high < order.size(); ++high) {
                const auto [left, right] = std::minmax(order[low], order[high]);
                if (lines[left]->isErased() || lines[right]->isErased())
                    continue;
                // The crossing has the column of the line with the smaller number and the height
                // of the other one. Rows of a frame count from the top, hence the subtraction.
                const size_t x = 10 + 10 * left, y = kSize - 1 - (10 + 10 * right);
                EXPECT_EQ(frame[y * kSize + x] & 0xFFFFFF, 0x202020 + 0x1F1100 * order[high])
                    << what << ": " << order[high] << " over " << order[low];
            }
    };

    constexpr uint32_t before = 0, after = 1, swapped = 2;
    constexpr int none = -1;
    // Tells the models of a move and leaves the expected order alone. That suits a move already
    // entered in it, when the second model merely hears of the same thing.
    const auto tell = [&](const std::vector<ZxGsModel*>& told, size_t moved, int anchor, uint32_t mode) {
        ZxDbBlockTableRecord* space = nullptr;
        ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        for (ZxGsModel* model : told)
            model->reorderChild(lines[moved], anchor == none ? nullptr : lines[size_t(anchor)], space, mode);
        space->close();
    };
    // Enters the move in the expected order once, however many models are told. An exchange told
    // to both models must therefore take effect once and not undo itself; repeating it as a new
    // step does swap the two back.
    const auto move = [&](const std::vector<ZxGsModel*>& told, size_t moved, int anchor, uint32_t mode) {
        tell(told, moved, anchor, mode);
        const auto from = std::ranges::find(order, moved);
        if (mode == swapped)
            return std::iter_swap(from, std::ranges::find(order, size_t(anchor)));
        // Removal comes before the search for the anchor, because it shifts what lies behind.
        // Adding the mode then gives the place before the anchor (0) or after it (1): moving 0
        // after 1 in 0 1 2 leaves 1 2 and then gives 1 0 2.
        order.erase(from);
        const auto to = anchor == none ? (mode == after ? order.end() : order.begin())
                                       : std::ranges::find(order, size_t(anchor)) + mode;
        order.insert(to, moved);
    };
    ZxGsModel *const first = model, *const second = other.model;
    const std::vector<ZxGsModel*> both{first, second};
    const struct {
        const char* what;
        std::function<void()> happens;
    } steps[]{
        {"one told before anything is drawn", [&] { move({first}, 0, none, after); }},
        {"the other told", [&] { move({second}, 3, 1, before); }},
        {"both told of an exchange", [&] { move(both, 2, 4, swapped); }},
        {"both told of it once more", [&] { move(both, 2, 4, swapped); }},
        {"exchanged in one window", [&] { move({first}, 1, 3, swapped); }},
        {"and back in the other", [&] { move({second}, 1, 3, swapped); }},
        {"one told of several moves, and then the other",
         [&] {
             // From 3 1 2 4 0 these moves lead over 0 1 2 4 3, 1 0 2 4 3 and 1 2 0 4 3 to 0 1 2 4
             // 3. The second model hears of them only after the first has been through all four,
             // so it is told steps whose outcome is already superseded.
             move({first}, 0, 3, swapped), move({first}, 0, 1, swapped), move({first}, 2, 0, before);
             move({first}, 0, none, before);
             tell({second}, 0, 3, swapped), tell({second}, 0, 1, swapped), tell({second}, 2, 0, before);
             tell({second}, 0, none, before);
         }},
        {"a new one", [&] { addLine(); }},
        {"moved below it", [&] { move({second}, 4, 5, before); }},
        {"erased and exchanged", [&] { db.erase(lines[0]->objectId()), move({first}, 0, 2, swapped); }},
        {"brought back while all is drawn anew",
         [&] { second->invalidate(ZxGsModel::kHintAll), db.erase(lines[0]->objectId(), false); }},
        {"drawn anew", [&] { first->invalidate(ZxGsModel::kHintAll); }},
        {"nothing to exchange with",
         [&] {
             // An exchange without a partner has to leave things as they are, so nothing is
             // entered in the expected order.
             ZxDbBlockTableRecord* space = nullptr;
             ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
             first->reorderChild(lines[3], nullptr, space, swapped);
             space->close();
         }},
    };
    for (const auto& step : steps) {
        step.happens();
        draw();
        other.draw();
        expectOrder(frame(), step.what);
        expectOrder(other.frame(), step.what + std::string(", other window"));
        // This model is made after the moves and was told of none of them, so it can know the
        // order only from what is kept for the drawing as a whole.
        OtherWindow fresh(kernel, db);
        fresh.draw();
        expectOrder(fresh.frame(), step.what + std::string(", new window"));
    }
}

TEST_P(Lifecycle, partsOnLayersThatWereHiddenComeBackInTheirPlace) {
    const std::array layers{db.addLayer(L"A"), db.addLayer(L"B"), db.addLayer(L"C")};
    const std::array colors{kRed, kGreen, kBlue};
    // One layer at a time is frozen before the entity exists, so that part is hidden in the first
    // picture. The parts overlap by 20, with red below green below blue: if red came back on top,
    // the point at 40 would be red instead of green.
    for (size_t hidden = 0; hidden < layers.size(); ++hidden) {
        layers[hidden]->setFrozen(true);
        auto entity = std::make_unique<Entity>();
        for (int i = 0; i < 3; ++i) {
            // The identifier is copied into the script, which runs later, in the draws after this
            // loop has ended.
            entity->world.push_back([id = layers[size_t(i)]->objectId()](auto& traits, auto&) { traits.setLayer(id); });
            entity->world.push_back(trueColor(colors[size_t(i)]));
            entity->world.push_back(rectangle(10 + 20 * i, 10, 50 + 20 * i, 90));
        }
        const ZxDbObjectId id = db.addEntity(std::move(entity))->objectId();
        draw();
        layers[hidden]->setFrozen(false);
        draw();
        EXPECT_EQ(pixel(20, 50), kRed) << hidden;
        EXPECT_EQ(pixel(40, 50), kGreen) << hidden;
        EXPECT_EQ(pixel(60, 50), kBlue) << hidden;
        db.erase(id);
    }
}

TEST_P(Lifecycle, erasedLooksAreGoneAtOnce) {
    ZxDbLayerTableRecord* const layer = db.addLayer(L"Dashed");
    ZxDbLinetypeTableRecord* const own = db.addLinetype(L"Own", {5, -4});
    layer->values.linetype = db.addLinetype(L"Dashes", {5, -4})->objectId();
    // The first line is dashed through its layer and the second through a linetype of its own, so
    // both ways to a linetype are covered. A centre at 20.5 puts the line fully on pixel row 20.
    add(layer->objectId(), trueColor(kRed), script::line({0, 20.5, 0}, {100, 20.5, 0}));
    add({}, trueColor(kRed), script::line({0, 60.5, 0}, {100, 60.5, 0}))->setLinetypeId(own->objectId());
    // A row counts as dashed if at least one background pixel interrupts it. Two pixels at either
    // end are left out, so the ends of the line are not mistaken for gaps.
    const auto lacksSome = [&](int y) {
        int lacking = 0;
        for (int x = 2; x < kSize - 2; ++x)
            lacking += pixel(x, y) == kBackground;
        return lacking > 0;
    };
    for (const auto& [linetype, y] : {std::pair{layer->values.linetype, 20}, std::pair{own->objectId(), 60}}) {
        draw();
        EXPECT_TRUE(lacksSome(y));
        db.erase(linetype);
        draw();
        // With its linetype erased the line has to be solid in the very next picture, and the gaps
        // must return as soon as the erasure is undone.
        EXPECT_FALSE(lacksSome(y)) << y;
        db.erase(linetype, false);
        draw();
        EXPECT_TRUE(lacksSome(y)) << y;
    }
}

TEST_P(Lifecycle, entitiesAreNotDrawnAnewOnTheWayToADetail) {
    int drawn = 0;
    add(
        {}, [&drawn](ZxGiSubEntityTraits&, ZxGiGeometry&) { ++drawn; }, rectangle(20, 20, 80, 80));
    draw();
    const int before = drawn;
    // Zooms in by steps of up to a thousand, and back out to a width of 100. What was drawn once
    // has to serve all of these scales.
    for (const double size : {1.0, 1e-3, 1e-5, 1.0, 100.0}) {
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, size, size, ZxGsView::kParallel);
        draw();
    }
    EXPECT_EQ(drawn, before);
}

TEST_P(Lifecycle, anotherWindowHasNothingDrawnAnew) {
    Entity* const entity = add({}, rectangle(20, 20, 80, 80)); // as a drawing is: what the models themselves hold
    view->eraseAll();
    view->add(entity, model);
    draw();
    {
        OtherWindow other(kernel, db);
        other.view->eraseAll();
        // The entity is given to the view directly, with no model space around it, and under
        // another model. The single world draw counted at the end has to serve both models, also
        // after this window is gone.
        other.view->add(entity, other.model);
        other.draw();
        draw();
    }
    draw();
    EXPECT_EQ(entity->worldDraws, 1);
}

TEST_P(Lifecycle, newEntitiesMoveBeforeTheyAreDrawn) {
    add({}, trueColor(kRed), rectangle(20, 20, 80, 80));
    draw();
    // Larger than the red square and added later, so it would hide it if the move were forgotten
    // for an entity that had never been drawn. The point at 15 lies in green alone and shows that
    // it was drawn at all.
    Entity* green = add({}, trueColor(kGreen), rectangle(10, 10, 90, 90));
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    model->reorderChild(green, nullptr, space, 0); // to the back
    space->close();
    draw();
    EXPECT_EQ(pixel(50, 50), kRed);
    EXPECT_EQ(pixel(15, 15), kGreen);
}

TEST_P(Lifecycle, entitiesMoveToTheBackWhileTheCameraMoves) {
    add({}, trueColor(kRed), rectangle(50, 20, 80, 80));
    Entity* green = add({}, trueColor(kGreen), rectangle(20, 20, 80, 80), script::line({20, 10, 0}, {80, 10, 0}));
    draw();
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    model->reorderChild(green, nullptr, space, 0);
    space->close();
    // The camera moves in the same frame as the order changes. A shift of 2 leaves both sampled
    // points well inside their rectangles.
    lookAt({2, 0, 0});
    draw();
    EXPECT_EQ(pixel(30, 50), kGreen);
    EXPECT_EQ(pixel(70, 50), kRed);
}

TEST_P(Lifecycle, windowsWaitForEachOthersWork) {
    windows::Window otherWindow(kSize, kSize);
    ZxGsDevice* other = kernel->createDevice(&otherWindow, 0);
    ZxGsView* copy = view->clone(true, 2);
    other->add(copy);
    add({}, trueColor(kRed), rectangle(20, 20, 80, 80));
    other->updateAsynchronously(nullptr);
    // The other window has just started on the new square. This synchronous picture may not leave
    // it out on the grounds that somebody else is already at work on it.
    draw();
    EXPECT_EQ(pixel(50, 50), kRed);
    kernel->deleteView(copy);
    kernel->deleteDevice(other);
}

/// Another model of the drawing has all of it made anew. The first window must not stand there half empty meanwhile.
TEST_P(Lifecycle, windowsStayFullWhileAnotherOneOpens) {
    add({}, [](ZxGiSubEntityTraits& traits, auto& geometry) {
        for (int i = 0; i < 8500; ++i) { // too many for one commit
            trueColor(i % 2 ? kRed : kGreen)(traits, geometry);
            rectangle(i % 90, i / 100, i % 90 + 5, i / 100 + 5)(traits, geometry);
        }
    });
    draw();
    const std::vector<uint32_t> whole = frame();
    OtherWindow other(kernel, db);
    other.view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 50, 50, ZxGsView::kParallel);
    other.draw();
    // Nothing draws the first window between the two frames, so this compares what the other
    // window's work has left in it.
    EXPECT_EQ(frame(), whole);
}

TEST_P(Lifecycle, whatIsInBlocksChangesWhereAnotherModelWasTheFirstToDraw) {
    auto* block = db.addBlock(L"Sign");
    auto made = std::make_unique<Entity>();
    made->world = {trueColor(kRed), rectangle(20, 20, 80, 80)};
    Entity* const sign = db.addEntity(std::move(made), {}, block->objectId());
    add({}, script::draw(block));
    OtherWindow other(kernel, db);
    other.draw();
    draw();
    // Both models have shown the block by now, the other one first. The edit must reach the model
    // that did not draw it first, and then the other as well.
    change(sign, [](Entity& e) { e.world = {trueColor(kGreen), rectangle(20, 20, 80, 80)}; });
    draw();
    EXPECT_EQ(pixel(50, 50), kGreen);
    other.draw();
    EXPECT_EQ(other.frame(), frame());
}

/// A thumbnail may be the first to show a drawing.
TEST_P(Lifecycle, layersChangeWhereAnotherModelWasTheFirstToDraw) {
    // The entity on this layer has no colour of its own, so the layer's shows through, and
    // changing the layer alone must change the picture.
    auto* layer = db.addLayer(L"Parcels", ZxCmEntityColor(0xC2000000 | kRed));
    add(layer->objectId(), rectangle(10, 10, 30, 30));
    add(db.addLayer(L"Roads")->objectId(), rectangle(50, 10, 70, 30));
    OtherWindow other(kernel, db);
    other.draw();
    draw();
    // Draws the first window before the other one, the reverse of how they started, and holds both
    // to the same result.
    const auto expectBoth = [&](uint32_t color, const char* what) {
        draw();
        EXPECT_EQ(pixel(20, 20), color) << what;
        other.draw();
        EXPECT_EQ(other.frame(), frame()) << what;
    };
    layer->setColor(ZxCmEntityColor(0xC2000000 | kGreen));
    expectBoth(kGreen, "colour");
    layer->setOff(true);
    expectBoth(kBackground, "off");
    layer->setOff(false);
    expectBoth(kGreen, "on");
}

TEST_P(Lifecycle, layersChangeInTheDrawingsThatShowTheirOwnToo) {
    ZxDbDatabase part;
    auto* layer = part.addLayer(L"Steel", ZxCmEntityColor(0xC2000000 | kRed));
    part.addEntity(
        [](ZxGiWorldDraw& draw) {
            const ZxGePoint3d corners[] = {{10, 10, 0}, {30, 10, 0}, {30, 30, 0}, {10, 30, 0}};
            draw.geometry().polygon(4, corners);
            return true;
        },
        layer->objectId());
    ZxGsModel* own = kernel->createModel(ZxGsModel::kMain, &part, &zxdbOpenDrawable, &zxdbCloseDrawable);
    kernel->setModelForKey(&part, own, 0);
    // Shows the model space of one database inside another, so a layer of the inner one has to
    // reach pictures made by a model of the outer one. The script refers to part, which must
    // outlive each draw of this entity. An ASSERT in a lambda leaves only the lambda, not the
    // test.
    add({}, [&part](auto&, auto& geometry) {
        ZxDbObject* space = nullptr;
        ASSERT_EQ(zxdbOpenObject(space, part.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        geometry.draw(space);
        space->close();
    });
    draw();
    EXPECT_EQ(pixel(20, 20), kRed);
    layer->setColor(ZxCmEntityColor(0xC2000000 | kGreen));
    draw();
    EXPECT_EQ(pixel(20, 20), kGreen);
    layer->setOff(true);
    draw();
    EXPECT_EQ(pixel(20, 20), kBackground);
    kernel->deleteModel(own);
}

TEST_P(Lifecycle, viewportDrawsThatSuitAllViewsReplaceTheWorldDraw) {
    Entity* viewport = add({}, trueColor(kRed), rectangle(30, 10, 40, 20));
    change(viewport, [](Entity& e) {
        // After this edit the rectangle of the world script must be gone and the line of the
        // viewport script must be there instead: the two do not add up.
        e.flags = kEntity | kViewIndependentViewportDraw;
        e.viewport = {trueColor(kGreen), script::line({50, 10.5, 0}, {60, 10.5, 0})};
    });
    draw();
    EXPECT_EQ(pixel(35, 15), kBackground);
    EXPECT_EQ(pixel(55, 10), kGreen);
}

TEST_P(Lifecycle, picturesOutliveTheirVirtualDevice) {
    fill();
    add({}, trueColor(kRed), face(0, 96, 100, 100, 40)); // cut off
    view->setFrontClipOn(true);
    view->setFrontClipDistance(10);
    draw();
    const std::vector<uint32_t> before = frame();
    EXPECT_EQ(shown(), kRows * kRows);
    for (const wchar_t* kind : {L"SW", L"GL"}) {
        // Makes sure that the device was really exchanged; otherwise equal frames would prove
        // nothing. The comparison with the picture from before also covers the clipping, which has
        // to hold on the new device.
        EXPECT_NE(switchVirtualDevice(kind), L"Unchanged");
        draw();
        EXPECT_EQ(frame(), before) << kind;
    }
}

TEST_P(Lifecycle, fadesEndWithTheNewPictureAndLeaveTheRestAlone) {
    gsFadeSettings.enabled = true;
    gsFadeSettings.duration = 0.1f;
    Entity* floor = add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    draw();
    static_cast<GsView*>(view)->startFade();
    change(floor, [](Entity& e) { e.world = {trueColor(kGreen), rectangle(0, 0, 100, 100)}; });
    // A synchronous draw has to end with the new picture, without a mixture of red and green left
    // from the fade.
    draw();
    EXPECT_EQ(pixel(50, 50), kGreen);

    // Another view fades in at the lower edge: the one below it stays as it is beside it.
    ZxGsClientViewInfo info;
    info.viewKind = 2;
    ZxGsView* upper = kernel->createView(&info);
    upper->setViewport({10, 10, 39, 29});
    // The viewport has 30 by 20 pixels, both ends included, and the view looks at 485 to 515 by
    // -10 to 10. The blue rectangle overfills that, so this view is blue up to its corners, while
    // in the lower view it lies far outside the picture.
    upper->setView({500, 0, 10}, {500, 0, 0}, {0, 1, 0}, 30, 20, ZxGsView::kParallel);
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    add({}, trueColor(kBlue), rectangle(480, -20, 520, 20));
    device->add(upper);
    upper->add(space, model);
    space->close();
    draw();
    EXPECT_EQ(pixel(20, 20), kBlue);
    static_cast<GsView*>(upper)->startFade();
    device->updateAsynchronously(nullptr);
    // Twice the fade's 0.1 seconds, so frames are looked at during the fade and after it.
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
    do {
        const std::vector<uint32_t> now = frame();
        // Turns a height counted from the bottom into a row counted from the top and drops the
        // highest byte before colours are compared.
        const auto at = [&](int x, int y) { return now[size_t(kSize - 1 - y) * kSize + x] & 0xFFFFFF; };
        // One point far away and one directly beside each edge of the upper view, whose pixels run
        // from 10 to 39 and from 10 to 29. A fade that spills over by a single pixel is caught
        // here; the next loop holds the two opposite corners to blue.
        for (const auto& [x, y] : {std::pair(20, 80), {9, 20}, {40, 20}, {20, 9}, {20, 30}})
            ASSERT_EQ(at(x, y), kGreen) << x << " " << y;
        for (const auto& [x, y] : {std::pair(10, 10), {39, 29}})
            ASSERT_EQ(at(x, y), kBlue) << x << " " << y;
    } while (std::chrono::steady_clock::now() < end);
    device->erase(upper);
    kernel->deleteView(upper);
    // The settings are global and would otherwise apply to the tests that follow.
    gsFadeSettings.enabled = false;
    gsFadeSettings.duration = 0.5f;
}

INSTANTIATE_TEST_SUITE_P(Threading, Lifecycle, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });

TEST(KernelDeathTest, livesInStaticObjectsOfTheHost) {
    struct Application {
        // Members are destroyed in reverse: the window, then the database, and the kernel last.
        // The window is built from the other two, so they must stay declared before it.
        GsKernelFixture kernel{true};
        ZxDbDatabase db;
        OtherWindow window{kernel, db};
    };
    // In this style the child process runs the test program afresh up to the death test, so it
    // does not inherit a copy of a process in which threads were running.
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // the host has a process of its own
    const auto run = [] {
        // Built inside the lambda, which only the child process runs, so the test process itself
        // never has this static object.
        static Application application;
        application.db.addEntity([](ZxGiWorldDraw& draw) {
            return !draw.geometry().circle({50, 50, 0}, 9, {0, 0, 1});
        });
        application.window.draw();
        // Runs the destructors of static objects, and so takes the kernel down at the very end of
        // the process. A crash there would replace the exit code 0 that is expected.
        std::exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(Kernel, startsAgainAndAgain) {
    std::vector<uint32_t> first;
    for (int round = 0; round < 4; ++round) {
        // Declared first and so destroyed last, after the window and the database of its round.
        // The argument alternates, so a kernel also starts after one that was set up the other
        // way.
        const GsKernelFixture kernel(round % 2 == 0);
        windows::Window window(40, 40);
        ZxDbDatabase db;
        auto entity = std::make_unique<ScriptedEntity<>>();
        entity->world = {[](ZxGiSubEntityTraits& traits, auto&) { traits.setTrueColor(ZxCmEntityColor(0xC2FF0000)); },
                         script::line({-10, -10, 0}, {10, 10, 0})};
        db.addEntity(std::move(entity));
        ZxGsDevice* device = kernel->createDevice(&window, 0);
        ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        ZxGsView* view = kernel->createView();
        view->setViewport({0, 0, 39, 39});
        view->setView({0, 0, 10}, {0, 0, 0}, {0, 1, 0}, 40, 40, ZxGsView::kParallel);
        device->add(view);
        showModelSpace(db, view, model);
        device->update(nullptr, round == 3); // the last one goes with its work undone
        int width = 0, height = 0;
        const std::vector<uint32_t> frame = window.frame(width, height);
        // The first round gives the reference for rounds 1 and 2. The last round's frame is not
        // compared, as its work may be unfinished.
        if (round == 0)
            first = frame;
        else if (round < 3)
            EXPECT_EQ(frame, first) << round;
        device->erase(view);
        kernel->deleteView(view);
        kernel->deleteModel(model);
        kernel->deleteDevice(device);
    }
    // Equal frames could also be equally empty. The diagonal spans 20 units at one pixel each, so
    // more than 10 pixels must differ from the corner, which shows background.
    EXPECT_GT(std::ranges::count_if(first, [&](uint32_t pixel) { return pixel != first[0]; }), 10);
}
