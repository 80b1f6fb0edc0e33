/*
 * Exercises the internal services and exported functions from the side of a host: entities are put
 * into a test database, call the services from within their draw callbacks, and the tests then
 * read back pixels, pick results, measurements or log lines. Content reaches the screen only
 * through draw(), so a change is followed by a new frame before anything is checked. What a test
 * sets on process-wide objects, such as the configuration, the graphics object or the frame
 * callbacks, it takes back before it ends.
 */
#include "drawing/PickFixture.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/ZxArray.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsGraphicsObject.h"
#include "imaging/Image.h"
#include "imaging/PictureFile.h"
#include "older/KV_Plot_Config.h"
#include "render/device/Sys.h"

#include <cmath>
#include <filesystem>
#include <numbers>
#include <stdexcept>
#include <unistd.h>

namespace {
// Every TEST_P here runs twice, with false and with true. Only in the run with false may a test
// count on a single draw() making exactly one frame.
class HostServicesTest : public PickFixture {
protected:
    /// An entity that does the same in its world draw or in its viewport draw.
    struct Drawing : Entity {
        // Returning false passes the work on to viewportDraw, so `act` is called from just one of
        // the two.
        bool worldDraw(ZxGiWorldDraw* draw) override {
            if (!inViewport)
                act(draw, draw->subEntityTraits(), draw->geometry());
            return !inViewport;
        }
        void viewportDraw(ZxGiViewportDraw* draw) override { act(draw, draw->subEntityTraits(), draw->geometry()); }
        // Must be set before the first frame, since calling an empty std::function throws.
        std::function<void(ZxGiCommonDraw*, ZxGiSubEntityTraits&, ZxGiGeometry&)> act;
        bool inViewport = false;
    };
    // Fills in the drawing before the database takes it over. The pointer handed back does not own
    // it; callers erase it by its id.
    Drawing* addDrawing(bool inViewport, decltype(Drawing::act) act) {
        auto made = std::make_unique<Drawing>();
        made->act = std::move(act);
        made->inViewport = inViewport;
        return db.addEntity(std::move(made));
    }
    /// Rises to the right.
    static void slope(ZxGiGeometry& geometry, double x0, double x1) {
        // The height climbs from 0 to 20 between x0 and x1, so the face is tilted and lighting
        // changes its colour. That is how the tests tell a lit slope from an unlit one.
        const ZxGePoint3d corners[] = {{x0, 10, 0}, {x1, 10, 20}, {x1, 60, 20}, {x0, 60, 0}};
        const int32_t faces[] = {4, 0, 1, 2, 3};
        geometry.shell(4, corners, 5, faces, nullptr, nullptr, nullptr, nullptr, false);
    }

    QorInternalServices* services = GetQorInternalServicesInstance();
};
INSTANTIATE_TEST_SUITE_P(, HostServicesTest, testing::Bool());

TEST_P(HostServicesTest, EntitiesAskWhereTheyAreDrawn) {
    ZxArray<ZxGsDrawableLink> path;
    ZxGsView* context = nullptr;
    const auto* entity = db.addEntity([&](ZxGiWorldDraw& draw) {
        // The callback may run more than once, and the path has to describe the last run only.
        path.clear();
        services->worldDrawPath(&draw, path);
        context = GsRenderViewWorld(&draw);
        GsMaterial* material = GsRenderNewMaterial(L"a.png", L"b.png", false, nullptr, 0);
        GsRenderDrawMaterialEnd(&draw); // without a begin
        GsRenderDrawMaterialBegin(&draw, material);
        // The material is deleted while it is still in effect; the end that follows has to cope
        // with that.
        GsRenderDeleteMaterial(material);
        GsRenderDrawMaterialEnd(&draw);
        return true;
    });
    this->draw();
    ASSERT_GE(path.length(), 1);
    // The path leads down to the entity that is drawing, so its own link is the last one.
    EXPECT_EQ(path[path.length() - 1].id, entity->objectId());
    EXPECT_EQ(context, view);
}

TEST_P(HostServicesTest, ContentIsDrawnAsTheHostWantsItInBetween) {
    // The process id keeps test programs that run side by side from writing to the same file.
    const auto path = std::filesystem::temp_directory_path() / ("half" + std::to_string(::getpid()) + ".png");
    std::vector<uint32_t> pixels(64 * 64, 0xFF000000 | kBlue);
    const Imvo::Image picture(pixels.data(), pixels.size() * 4, 64 * 4, {64, 64},
                              std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(PictureFile::write(path, PictureFile::Format::png, picture, false));
    // Only the second name belongs to a file written here, so blue on the first slope shows that
    // this picture was found and used.
    GsMaterial* material = GsRenderNewMaterial(L"none.png", path.wstring().c_str(), false, nullptr, 0);
    view->setVisualStyle(ZxGiVisualStyle(8));
    for (const bool inViewport : {false, true}) {
        SCOPED_TRACE(inViewport);
        bool wereOn = false;
        // Three slopes lie side by side: x 0 to 30 with the material, 35 to 60 without it, 65 to
        // 95 without default lights. They are sampled at x 15, 50 and 80, all at y 30.
        Drawing* drawing =
            addDrawing(inViewport, [&](ZxGiCommonDraw* draw, ZxGiSubEntityTraits& traits, ZxGiGeometry& geometry) {
                traits.setTrueColor(ZxCmEntityColor(0xC2FF0000));
                GsRenderDrawMaterialBegin(draw, material);
                slope(geometry, 0, 30);
                GsRenderDrawMaterialEnd(draw);
                slope(geometry, 35, 60);
                // The call returns the former state, which is put back after the slope so that
                // later content is lit as before.
                wereOn = services->setDefaultLightsOn(draw, false);
                slope(geometry, 65, 95);
                services->setDefaultLightsOn(draw, wereOn);
            });
        draw();
        EXPECT_GT(pixel(15, 30) & 0xFF, 0x60u);
        // The shift keeps the top byte as well as red, so this also relies on pixel() leaving that
        // byte small.
        EXPECT_LT(pixel(15, 30) >> 16, 0x60u);
        // No blue is left, so the material ended with its end call and the red trait colour counts
        // again.
        EXPECT_EQ(pixel(50, 30) & 0xFFFF, 0u);
        EXPECT_NE(pixel(50, 30), kRed) << "shaded";
        EXPECT_TRUE(wereOn);
        if (!inViewport) // the services switch lights for world draws only
            EXPECT_EQ(pixel(80, 30), kRed);
        // The callback refers to `wereOn`, which ends with this pass, so the drawing must be gone
        // before the next frame. It would also cover the same pixels as its successor.
        db.erase(drawing->objectId());
    }
    // Deleted only after the last drawing that refers to it has been erased.
    GsRenderDeleteMaterial(material);
    std::filesystem::remove(path);
}

TEST_P(HostServicesTest, MarkersAreOverriddenWhereverEntitiesDraw) {
    for (const bool inJobs : {false, true})
        for (const bool inViewport : {false, true}) {
            SCOPED_TRACE(testing::Message() << "jobs " << inJobs << " viewport " << inViewport);
            Spanlet::global()->config()->gsPath = inJobs;
            Drawing* drawing =
                addDrawing(inViewport, [&](ZxGiCommonDraw*, ZxGiSubEntityTraits& traits, ZxGiGeometry& geometry) {
                    EXPECT_TRUE(services->supportsMarkerOverride(&traits));
                    // Set before the override is pushed: the first line must report 42 in spite of
                    // it, and the second must report 7 again after the pop.
                    traits.setSelectionMarker(7);
                    services->pushMarkerOverride(&traits, true, 42);
                    // Two lines in one array: the first pair of points is drawn under the
                    // override, and `lines + 2` after it.
                    const ZxGePoint3d lines[] = {{10, 20, 0}, {90, 20, 0}, {10, 40, 0}, {90, 40, 0}};
                    services->drawPolylinePoints(&geometry, 2, lines);
                    services->popMarkerOverride(&traits);
                    services->drawPolylinePoints(&geometry, 2, lines + 2);
                });
            draw();
            // Stops the test if nothing was picked, as the next line reads the first hit.
            ASSERT_EQ(point(50, 20).size(), 1u);
            EXPECT_EQ(point(50, 20)[0].marker, 42);
            EXPECT_EQ(point(50, 40)[0].marker, 7);
            db.erase(drawing->objectId());
        }
    // The configuration is global, so it must not stay switched on for the tests that follow.
    Spanlet::global()->config()->gsPath = false;
    EXPECT_FALSE(services->supportsMarkerOverride(nullptr));
}

TEST_P(HostServicesTest, DrawablesAreFoundAndReportedWithoutTheirDatabase) {
    Entity* entity = add({}, trueColor(kRed), face(10, 20, 50, 40, 5));
    // Before the first frame the entity has no node, so there is nothing that a notification could
    // reach.
    EXPECT_FALSE(services->hasNode(entity));
    EXPECT_FALSE(services->notifyDrawableModified(entity, nullptr));
    draw();
    EXPECT_TRUE(services->hasNode(entity));
    // The script is exchanged behind the database's back; the notification below is what reports
    // it to the scene.
    entity->world[0] = trueColor(kGreen);
    EXPECT_TRUE(services->notifyDrawableModified(entity, nullptr));
    draw();
    EXPECT_EQ(pixel(20, 30), kGreen);
    ZxGeMatrix3d box;
    ASSERT_TRUE(services->fitDrawableTristrips(entity, box));
    EXPECT_TRUE(services->fitNodeTristrips(services->nodeOf(entity), box));
    // The box carries the unit square onto the face. Its sides are 50 - 10 = 40 and 40 - 20 = 20,
    // and the third axis has length one, so the determinant is 800; the sign depends on the
    // direction of the axes.
    EXPECT_NEAR(std::abs(box.det()), 40 * 20, 1e-6);
    // The middle of the unit square lands in the middle of the face: (10 + 50) / 2 = 30, (20 + 40)
    // / 2 = 30, at height 5.
    EXPECT_TRUE((box * ZxGePoint3d(0.5, 0.5, 0)).isEqualTo({30, 30, 5}));
    Entity* moved = add({}, script::pushTransform(ZxGeMatrix3d::translation({20, 0, 0})), face(10, 20, 50, 40, 5));
    draw();
    ASSERT_TRUE(services->fitDrawableTristrips(moved, box));
    // The entity's own transform is included: the middle moves from x 30 to 50.
    EXPECT_TRUE((box * ZxGePoint3d(0.5, 0.5, 0)).isEqualTo({50, 30, 5}));
    db.erase(moved->objectId());
    ZxDbBlockTableRecord* space = nullptr;
    ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
    // The entity is not erased from the database here; the report alone takes it out of the next
    // frame.
    EXPECT_TRUE(services->notifyDrawableErased(entity, space));
    space->close();
    draw();
    EXPECT_EQ(pixel(20, 30), kBackground);
}

TEST_P(HostServicesTest, DevicesDrawLinesAsWideAsTheHostSays) {
    add(
        {}, trueColor(kGreen), [](auto& traits, auto&) { traits.setLineWeight(100); },
        script::line({0, 50, 0}, {100, 50, 0}));
    // Draws a frame and counts the green pixels in column 50. The line runs across it, so the
    // count is its thickness.
    const auto width = [&] {
        draw();
        int count = 0;
        for (int y = 0; y < kSize; ++y)
            count += pixel(50, y) == kGreen;
        return count;
    };
    // The settings below build on each other, so their order matters. While the display of line
    // weights is off, a weight of 100 still gives one pixel.
    EXPECT_EQ(width(), 1);
    services->setLineWeightDisplay(device, true);
    EXPECT_EQ(width(), 10);
    services->setPixelLineWeights(device, false);
    services->setLineWeightScale(device, 6);
    EXPECT_EQ(width(), 6);
    services->setLineWeightMode(device, 2 * kSize * kSize);
    EXPECT_EQ(width(), 3);
    // Switching the display off wins over the scale and mode that are still set.
    services->setLineWeightDisplay(device, false);
    EXPECT_EQ(width(), 1);
}

TEST_P(HostServicesTest, FramesAreAnnouncedOnce) {
    static int begins, ends;
    // Statics keep their values between the two runs of this test, so they are reset by hand.
    begins = ends = 0;
    const GsFrameCallback count = [](ZxGsView*, uint8_t begin) { ++(begin ? begins : ends); };
    // A null callback is accepted and must not be called when a frame is announced.
    GsAddFrameCallback(nullptr);
    GsAddFrameCallback(count);
    // The same function is added by both routes, yet a single frame may raise `begins` by one
    // only.
    services->addFrameCallback(count);
    services->invalidateDeviceViews(device, nullptr);
    EXPECT_FALSE(view->isValid());
    draw();
    EXPECT_EQ(begins, ends);
    const int before = begins;
    if (!GetParam()) // threads may need a second frame
        EXPECT_EQ(begins, 1);
    GsRemoveFrameCallback(count);
    services->removeFrameCallback(count);
    // Without this the frame might be skipped as up to date, and an unchanged count would prove
    // nothing.
    view->invalidate();
    draw();
    EXPECT_EQ(begins, before);
}

TEST_P(HostServicesTest, TextsAreMeasuredAsTheyAreDrawn) {
    ZxGsTextStyleRecord style;
    // The same 10 is handed to characterWidth at the end, which makes the two widths comparable.
    style.values[0] = 10;
    const auto width = [&](const wchar_t* text, const wchar_t* font, int count) {
        ZxGePoint3d corners[4];
        // There is one entry more than letters asked for, preset to -1 so that an unwritten one
        // fails the check. The entry looked at is that of the shorter length: for "nn" with count
        // 100 it is number 2.
        std::vector<double> advances(size_t(count) + 1, -1);
        services->textExtents(text, font, 1, style, 1, 1, count, nullptr, corners, advances.data());
        EXPECT_EQ(corners[0].x, corners[3].x);
        EXPECT_GT(advances[std::min(size_t(count), std::wcslen(text))], 0); // the font's own unit
        return corners[1].x - corners[0].x;
    };
    const double one = width(L"nnnn", L"DejaVu Sans", 1);
    EXPECT_GT(one, 0);
    EXPECT_NEAR(width(L"nnnn", L"DejaVu Sans", 4), 4 * one, 0.01);
    EXPECT_NEAR(width(L"nn", L"DejaVu Sans", 100), 2 * one, 0.01);                   // no further than the text
    EXPECT_GT(width(L"nnnn", L"DejaVu Sans10000034", 4), 4 * one);                   // coded: bold
    EXPECT_NEAR(width(L"nnnn", L"DejaVu Sans Condensed", 4), 3.6 * one, 0.02 * one); // a narrow face of that family
    // A font name of 5008 characters, far longer than any real one, must still lead to some font.
    EXPECT_GT(width(L"n", (std::wstring(5000, L'x') + L"10000034").c_str(), 1), 0);

    // The ink reaches as far as it is drawn, though the last letter comes from another font behind a blank.
    const auto inkEnd = [&](const wchar_t* text, const wchar_t* font, double slant) {
        ZxGePoint3d corners[4];
        style.values[4] = slant;
        services->textExtents(text, font, !std::wcsstr(font, L".shx"), style, 1, 0, 100, corners, nullptr, nullptr);
        return corners[2];
    };
    const wchar_t* const narrow = L"DejaVu Sans Mono"; // lacks Hebrew
    // The Hebrew letter must begin behind the blank, so the ink has to pass the width of "n " by
    // at least half the letter's own reach.
    EXPECT_GT(inkEnd(L"n \x05D7", narrow, 0).x, width(L"n ", narrow, 2) + 0.5 * inkEnd(L"\x05D7", narrow, 0).x);
    for (const wchar_t* slanted : {L"DejaVu Sans", L"txt.shx"}) { // by degrees
        const ZxGePoint3d upright = inkEnd(L"H", slanted, 0);
        // Slanting moves the top of the letter sideways by its height times the tangent. At a
        // height of 10 and 20 degrees that is about 3.64.
        EXPECT_NEAR(inkEnd(L"H", slanted, 20).x, upright.x + upright.y * std::tan(20 * std::numbers::pi / 180), 0.1);
    }

    ZxGsFontRecord font;
    font.face = L"DejaVu Sans";
    ZxGsFontMetrics metrics;
    EXPECT_EQ(services->fontMetrics(font, metrics), 0);
    EXPECT_GT(metrics.lineHeight, metrics.ascent);
    EXPECT_EQ(metrics.diameterSymbol, 0x2205);
    double single = 0;
    services->characterWidth(font, L'n', 10, 0, 1, single);
    // Measuring one character and measuring a text of one letter must agree.
    EXPECT_NEAR(single, one, 0.01);
}

TEST_P(HostServicesTest, HostObjectsAnswerForThemselves) {
    // Each override gives a different result, so an answer also shows which method was reached: 4
    // becomes 5 in one and 8 in another, and the query gives 7.
    struct Graphics : ZxGsGraphicsObject {
        int32_t forwardInteger(int32_t value) override { return value + 1; }
        int32_t query() override { return 7; }
        int32_t call(int32_t value) override { return value * 2; }
        void refresh(int32_t hint) override { refreshed += hint; }
        int refreshed = 0;
    } graphics;
    EXPECT_EQ(services->forwardInteger(&graphics, 4), 5);
    EXPECT_EQ(services->forwardInteger(nullptr, 4), 0);
    services->setViewKind(&graphics, 2);
    // The hints add up to 3, which two equal refreshes by whole numbers cannot give, so the
    // repeated kind is not treated like the first.
    services->setViewKind(&graphics, 2);
    EXPECT_EQ(graphics.refreshed, 3);
    EXPECT_EQ(services->bridgeQuery(nullptr), 0);
    // With no object passed, the query falls back on this global one. It is a local of the test
    // and is therefore taken out again below.
    Spanlet::global()->graphics = &graphics;
    EXPECT_EQ(services->bridgeQuery(nullptr), 7);
    EXPECT_EQ(services->bridgeCall(4), 8);
    Spanlet::global()->graphics = nullptr;
}

TEST_P(HostServicesTest, AllButSomeContentIsDimmed) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(kRed), face(10, 10, 40, 40));
    Entity* excluded = add({}, trueColor(kRed), face(60, 10, 90, 40));
    // What a block holds is as its insert.
    ZxDbBlockTableRecord* block = db.addBlock(L"Block");
    db.addEntity(
        [](ZxGiWorldDraw& world) {
            world.subEntityTraits().setTrueColor(ZxCmEntityColor(0xC2000000 | kRed));
            face(10, 60, 40, 90)(world.subEntityTraits(), world.geometry());
            return true;
        },
        {}, block->objectId());
    ZxDbEntity* inserts[2];
    // The block's rectangle lies at x 10 to 40; the second insert shifts it by 50 to 60 to 90. So
    // at y 25 and at y 75 alike, x 25 is to be dimmed and x 75 excluded.
    for (const int i : {0, 1})
        inserts[i] = db.addEntity([=](ZxGiWorldDraw& world) {
            world.geometry().pushModelTransform(ZxGeMatrix3d::translation({50.0 * i, 0, 0}));
            world.geometry().draw(block);
            world.geometry().popModelTransform();
            return true;
        });
    Entity* alike[3]; // and next to each other
    // They cover x 10 to 30, 40 to 60 and 70 to 90, and are sampled at 20, 50 and 80. Just the
    // first is excluded, so equal neighbours must not share its treatment.
    for (const int i : {0, 1, 2})
        alike[i] = add({}, trueColor(kRed), DrawingFixture::rectangle(10 + 30 * i, 45, 30 + 30 * i, 55));
    draw();
    // The shaded colour is taken before any dimming, as it need not be the pure red that was set.
    const uint32_t plain = pixel(25, 25);
    const uint8_t blue[] = {0, 0, 255};
    GsTorvSetDimmingMaterial(blue, 0);
    ZxArray<ZxGiDrawable*> list;
    list.append(excluded);
    list.append(alike[0]);
    // The insert is listed, not the block, so the same block content stays plain here and is
    // dimmed under the other insert.
    list.append(inserts[1]);
    GsTorvSetDimmingMaterialExclusionList(model, &list);
    GsTorvSetDimmingEnable(view, true);
    draw();
    for (const int y : {25, 75}) {
        EXPECT_GT(pixel(25, y) & 0xFF, 0x40u) << y;
        EXPECT_EQ(pixel(25, y) & 0xFF0000, 0u) << y;
        EXPECT_EQ(pixel(75, y), plain) << y;
    }
    for (const int i : {0, 1, 2})
        EXPECT_EQ((pixel(20 + 30 * i, 50) & 0xFF0000) != 0, i == 0) << i;
    const uint8_t green[] = {0, 255, 0};
    // Nothing in the scene changes here; the new colour alone must show in the next frame.
    GsTorvSetDimmingMaterial(green, 0);
    draw();
    EXPECT_GT(pixel(25, 25) & 0xFF00, 0x4000u);
    GsTorvSetDimmingEnable(view, false);
    draw();
    EXPECT_EQ(pixel(25, 25), plain);
}

TEST_P(HostServicesTest, ColoursOfLightsComeBackAndNullObjectsAreNoHarm) {
    const uint8_t color[] = {10, 20, 30};
    // Starts out different from the colour, so a getter that does nothing would be noticed.
    uint8_t back[3] = {};
    GsTorvSetLightParameters(view, 0, 0, color);
    GsTorvGetLightParameters(view, 0, 0, back);
    EXPECT_TRUE(std::ranges::equal(color, back));
    GsTorvSetLightParameters(nullptr, 0, 0, color);
    GsTorvGetLightParameters(nullptr, 0, 0, back);
    GsTorvSetDimmingEnable(nullptr, true);
    GsTorvSetDimmingMaterialExclusionList(nullptr, nullptr);
    GsTorvSetDimmingMaterialExclusionList(model, nullptr);
    GsRenderDeleteMaterial(nullptr);
    GsRenderDrawMaterialBegin(nullptr, nullptr);
    GsRenderDrawMaterialEnd(nullptr);
    GsDebuggerCapture(nullptr);
    GsFastEndInteractivity(nullptr);
    EXPECT_EQ(GsRenderFindMapFile(nullptr), nullptr);
    EXPECT_FALSE(GsRenderTexturesEnabled(nullptr));
    EXPECT_FALSE(GsViewCameraChanged(nullptr, 0, nullptr, nullptr));
    EXPECT_FALSE(services->setContextFlagFromZero(nullptr, 0));
    EXPECT_TRUE(services->setContextFlagFromZero(view, 0));
}

TEST(PlotConfiguration, KeepsItsSearchPaths) {
    KV_Plot_Config_Manager manager;
    manager.set_driver_search_path(L"drivers");
    manager.set_udm_search_path(L"media");
    manager.set_style_sheet_search_path(L"styles");
    // Appending to what the getter returns must leave the manager's own path as it was.
    manager.get_driver_search_path() += L" of a copy";
    EXPECT_EQ(manager.get_driver_search_path(), L"drivers");
    EXPECT_EQ(manager.get_udm_search_path(), L"media");
    EXPECT_EQ(manager.get_style_sheet_search_path(), L"styles");
    manager.set_udm_search_path({});
    EXPECT_EQ(manager.get_udm_search_path(), L"");
}

TEST_P(HostServicesTest, SurvivesWhatHostsLeaveOut) {
    const uint32_t counts[] = {3};
    // A polygon is announced first without any counts, then with its count of three but without
    // points.
    view->setClipRegion(1, nullptr, nullptr);
    view->setClipRegion(1, counts, nullptr);
    db.addEntity([&](ZxGiWorldDraw& draw) {
        services->setVisualStyleColor(&draw.subEntityTraits(), 0, 1, std::nan(""), 0, 2);
        return true;
    });
    draw();
    ZxArray<ZxWmfPainter*> painters;
    // A painter made for no node at all still goes through the metafile call.
    painters.append(services->painterBuilder()->createPainter(nullptr));
    services->drawToMetafile(painters, nullptr);
}

TEST_P(HostServicesTest, TellsWhatFailedInTheHostsEntities) {
    using testing::Contains, testing::HasSubstr;
    // A file that is not there, a name of 300 characters, and one made of values that are no
    // characters. Each must be found unaltered in the log.
    const std::vector<std::wstring> names{L"/nowhere/photo.jpg", std::wstring(300, L'x'), std::wstring(3, wchar_t(-1))};
    size_t drawn = 0;
    for (const std::wstring& name : names) {
        auto* definition = db.add(std::make_unique<ZxDbImageDefinition>(), {});
        definition->setFileName(name);
        auto picture = std::make_unique<ZxDbDrawn<ZxDbRasterImage>>();
        picture->setDefinitionId(definition->objectId());
        // The raw pointer is copied into the callback because `picture` itself is moved into the
        // database below.
        picture->onWorldDraw = [&, entity = picture.get()](ZxGiWorldDraw& draw) {
            services->drawImage(&draw, entity);
            // Reached only if drawImage returns normally, so the final count shows that no failing
            // image broke off its entity's draw.
            ++drawn;
            return true;
        };
        db.addEntity(std::move(picture));
    }
    db.addEntity([](ZxGiWorldDraw&) -> bool { throw std::runtime_error("no such wall"); });
    // Emptied right before the frame, so that what is found stems from this frame.
    VYR::Devices::Sys::ClearLog();
    draw();
    EXPECT_THAT(VYR::Devices::Sys::Log(), Contains(HasSubstr(L"no such wall")));
    for (const std::wstring& name : names)
        EXPECT_THAT(VYR::Devices::Sys::Log(), Contains(HasSubstr(name)));
    EXPECT_EQ(drawn, names.size());
}

TEST_P(HostServicesTest, ViewsAreCapturedWhereverTheyLie) {
    add({}, trueColor(kRed), DrawingFixture::rectangle(0, 0, 100, 100));
    // Both corners belong to the view: 59 - 20 + 1 gives 40 pixels each way, the size used for
    // reading below.
    view->setViewport({20, 30, 59, 69});
    draw();
    const auto image = view->captureImage({0, 0}, {20, 30, 59, 69}, true, GS::kAsIs, false);
    ASSERT_TRUE(image);
    const auto pixels = image->createContext(Imvo::Image::Read, 40, 40, 0, 0, 0);
    for (const int at : {2, 20, 37})
        EXPECT_EQ(pixels->get32(at, at) & 0xFFFFFF, pixels->get32(20, 2) & 0xFFFFFF) << at;
    EXPECT_NE(pixels->get32(37, 37) & 0xFFFFFF, 0U);
    // One that reaches out of the view has what lies in it.
    const auto larger = view->captureImage({0, 0}, {0, 0, 49, 49}, true, GS::kAsIs, false);
    // This image has 50 by 50 pixels from the origin, while the view begins at 20, 30. The pixel
    // read is the one where the two begin to overlap.
    ASSERT_TRUE(larger);
    EXPECT_NE(larger->createContext(Imvo::Image::Read, 50, 50, 0, 0, 0)->get32(20, 30) & 0xFFFFFF, 0U);
}
} // namespace
