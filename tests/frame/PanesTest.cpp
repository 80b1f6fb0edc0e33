/*
 * Draws small scenes through a Frame and compares pixels, passes over worlds and the graphs
 * chosen. A test puts rectangles into worlds, draws, and reads the composed picture with at(),
 * where y counts from below, or the window with window(), whose first row is the top one. Within
 * the scene, greater z is nearer. Tests that count passes draw once before they make the counter,
 * so that pictures kept from that draw can be reused. Where a test changes the shared factory or
 * the global counters, it puts them back before it ends.
 */
#include "Frame.h"

#include "common/GsPerfCounters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "frame/panes/GsGraphicsPane.h"
#include "older/KV_Contour_Set.h"
#include "render/objects/ObjModel.h"
#include "worlds/GsWorldTypes.h"

using namespace GsWorldType;

TEST(Panes, showTheirWorldsInOrder) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 40, 50, kRed);
    frame.rectangle(Main, 0, 0, 20, 20, 10, kGreen);       // behind
    frame.rectangle(MainOnTop, 0, 30, 64, 64, 60, kGreen); // in front
    // This one overlaps the red from y = 30 to 40, and z = 60 beats 50 there. The worlds that
    // follow ignore the scene's depth.
    frame.rectangle(Direct, 30, 10, 50, 20, -500, kBlue);  // over it, however deep
    frame.rectangle(DirectTopMostSymbols, 40, 10, 60, 20, 0, kGreen);
    frame.draw();
    EXPECT_EQ(frame.at(5, 5), kRed);
    EXPECT_EQ(frame.at(5, 35), kGreen);
    EXPECT_EQ(frame.at(5, 60), kGreen);
    EXPECT_EQ(frame.at(35, 15), kBlue);
    EXPECT_EQ(frame.at(45, 15), kGreen);
}

TEST(Panes, drawOnlyWhatChanged) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 64, 0, kRed);
    // Kept, because the node is needed again to take it out of its world.
    const AutoPtr<GeometryNodeDouble> direct = frame.rectangle(Direct, 10, 10, 20, 20, 0, kBlue);
    frame.draw();
    EXPECT_EQ(frame.at(15, 15), kBlue);
    {
        RunCounter unchanged;
        frame.draw();
        EXPECT_EQ(unchanged.fragments, 1); // the copy to the window
        EXPECT_EQ(frame.at(15, 15), kBlue);
    }
    // One rectangle goes and one comes, so the pane must both uncover the red at (15, 15) and show
    // the new content.
    frame.view.objectManager(Direct)->renderManager()->RemoveNode(direct.Get());
    frame.rectangle(Direct, 30, 30, 40, 40, 0, kGreen);
    {
        RunCounter changed;
        frame.draw();
        EXPECT_EQ(changed.worlds, 2); // opaque and transparent content of the direct pane; the scene is kept
    }
    EXPECT_EQ(frame.at(15, 15), kRed);
    EXPECT_EQ(frame.at(35, 35), kGreen);
    // Content that goes takes its place in the pictures kept above it along.
    const AutoPtr<GeometryNodeDouble> symbol = frame.rectangle(DirectTopMostSymbols, 50, 0, 60, 10, 0, kGreen);
    frame.rectangle(DirectTopMostAboveSymbols, 0, 0, 5, 5, 0, kBlue);
    frame.draw();
    EXPECT_EQ(frame.at(55, 5), kGreen);
    frame.view.objectManager(DirectTopMostSymbols)->renderManager()->RemoveNode(symbol.Get());
    frame.draw();
    EXPECT_EQ(frame.at(55, 5), kRed);
    EXPECT_EQ(frame.at(2, 2), kBlue);
    // At z = 1 it hides the red at 0. The direct pane has nothing at (15, 15) any more, so the
    // scene's new colour shows there.
    frame.rectangle(Main, 0, 0, 64, 64, 1, kGreen);
    frame.draw();
    EXPECT_EQ(frame.at(15, 15), kGreen);
    // The viewport must follow the window; the picture is then made anew in the new size. Its
    // width is checked without at(), which expects 64 by 64.
    frame.device.setSize(32, 32);
    frame.view.setViewport({0, 1, 31, 32});
    frame.draw();
    EXPECT_EQ(frame.view.panes()->colorTarget()->Width(), 32);
}

TEST(Panes, blendTransparentContentOverAllElse) {
    Frame frame;
    // Blending needs the far one first, so adding the near one first shows whether the content is
    // sorted.
    frame.rectangle(Main, 0, 0, 32, 64, 20, kBlue, 0.5f); // the nearest one comes first
    frame.rectangle(Main, 0, 0, 64, 32, 10, kGreen, 0.5f);
    frame.rectangle(Main, 0, 0, 64, 64, 0, kRed);
    frame.draw();
    EXPECT_EQ(frame.at(50, 50), kRed);
    const auto isNear = [](uint32_t pixel, int red, int green, int blue) {
        return std::abs(int(pixel >> 16 & 255) - red) < 4 && std::abs(int(pixel >> 8 & 255) - green) < 4 &&
               std::abs(int(pixel & 255) - blue) < 4;
    };
    // Half green over red gives (128, 128, 0), and half blue over that gives (64, 64, 128). In the
    // wrong order the second pixel would be (64, 128, 64).
    EXPECT_TRUE(isNear(frame.at(50, 10), 128, 128, 0)) << std::hex << frame.at(50, 10);
    EXPECT_TRUE(isNear(frame.at(10, 10), 64, 64, 128)) << std::hex << frame.at(10, 10);
}

TEST(Panes, chooseTheirGraphByTheVisualStyle) {
    using Ex = GsVisualStyleEx;
    struct Case {
        uint32_t effects;
        const wchar_t* graph;
    };
    // Each set of effects goes with the name of the graph that the main pane must use for it. The
    // same frame takes them in turn, so switching between graphs is tested too.
    constexpr Case kCases[] = {{0, L"QUOR_StandardGraph"},
                               {0x1001, L"QUOR_NPR"},
                               {Ex::kAnyEffect | Ex::kContrast, L"QUOR_UberGraph"},
                               {Ex::kAnyEffect | Ex::kEffect35 | 0x20, L"QUOR_UberGraph"},
                               {Ex::kHaloGap, L"QUOR_HaloGap"},
                               {Ex::kTint, L"QUOR_UberGraph"}};
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 40, 0, kRed);
    frame.rectangle(Main, 0, 0, 20, 20, -10, kGreen);
    for (const Case& test : kCases) {
        Ex ex;
        ex.set(&Ex::NetData::scene, &Ex::SceneData::effectFlags, test.effects);
        ex.set(&Ex::NetData::globalEffect, &Ex::GlobalEffectParaData::prop46Value, 50);
        ex.set(&Ex::NetData::globalEffect, &Ex::GlobalEffectParaData::prop47Value, 50);
        ex.set(&Ex::NetData::globalEffect, &Ex::GlobalEffectParaData::prop48Value, 10);
        // White leaves colours as they are when they are tinted, so the picture can be expected to
        // be the same for each case.
        ex.setProp44Color(GsColorValue::trueColor(255, 255, 255));
        frame.view.setVisualStyle(GsVisualStyleProps(), ex);
        frame.draw();
        const AFragment* graph = frame.view.panes()->pane(GsPaneSet::kMain)->wrapper()->fragment();
        EXPECT_EQ(graph->Name()->Text(), test.graph);
        // Red is in front of the green at z = -10, and nothing lies above y = 40. Both must hold
        // whichever graph draws the scene.
        EXPECT_EQ(frame.at(10, 10), kRed) << std::hex << test.effects;
        EXPECT_EQ(frame.at(10, 60), kBlack) << std::hex << test.effects;
    }
}

TEST(Panes, mixSeveralStylesInOneView) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 40, 64, 0, kRed);
    // The style number ties this node to the entry for 2 in the map below. The other nodes keep
    // their default.
    frame.rectangle(Main, 20, 0, 64, 64, 10, kGreen)->StyleID(2);
    frame.rectangle(MainOnTop, 0, 50, 64, 64, 20, kBlue);
    GsVisualStyleEx tinted;
    tinted.set(&GsVisualStyleEx::NetData::scene, &GsVisualStyleEx::SceneData::effectFlags,
               GsVisualStyleEx::kAnyEffect | GsVisualStyleEx::kTint);
    // The tint multiplies: 255 * 128 / 255 = 128, so green comes out as 0x008000. Red and blue
    // pass unchanged.
    tinted.setProp44Color(GsColorValue::trueColor(255, 128, 255));
    frame.view.panes()->setStyleIdMap(0, {{2, tinted}});
    frame.draw();
    EXPECT_EQ(frame.view.panes()->pane(GsPaneSet::kMain)->wrapper()->fragment()->Name()->Text(), L"QUOR_MixedGraph");
    EXPECT_EQ(frame.at(10, 10), kRed);
    // Here the green covers the red, at (50, 10) it stands alone. The tint must be the same in
    // both places.
    EXPECT_EQ(frame.at(30, 10), 0x008000u);
    EXPECT_EQ(frame.at(50, 10), 0x008000u);
    EXPECT_EQ(frame.at(50, 60), kBlue);
}

TEST(Panes, spritesStandWithinTheScene) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 32, 64, 20, kRed);
    // Makes the scene's picture, which the next draw keeps and the sprites are added to.
    frame.draw();
    frame.rectangle(Sprite, 10, 0, 50, 30, 10, kBlue);   // behind the scene's content
    frame.rectangle(Sprite, 10, 30, 50, 64, 30, kGreen); // before it
    RunCounter counter;
    frame.draw();
    EXPECT_EQ(counter.worlds, 2); // the scene isn't drawn again
    // The red at z = 20 hides the blue sprite at 10 where they overlap, so the depth of the kept
    // scene must still be at hand when the sprites are drawn.
    EXPECT_EQ(frame.at(20, 10), kRed);
    EXPECT_EQ(frame.at(40, 10), kBlue);
    EXPECT_EQ(frame.at(20, 40), kGreen);
}

TEST(Panes, showTheSceneWithoutTheEffectsOfItsStyle) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 64, 0, kRed);
    // A library that lacks a part of the halo graph.
    const std::wstring library = Sys::Files().Folder() + L"VYRFragmentsLibrary.vyrf";
    const UString* const name = Intern(L"NPR_Halo_Graph");
    // Holds the part while it is out of the factory, so that it can go back at the end.
    const AutoPtr<AFragment> part = ObjModel::Factory().Create<AFragment>(name);
    // The graphs have to leave the factory first, or those already built could still be found.
    GsFragmentsLibrary::unregisterFragments();
    ObjModel::Factory().RemoveObject(name);
    EXPECT_FALSE(Sys::Files().LoadFragmentLibrary(library.c_str()));

    GsVisualStyleEx ex;
    ex.set(&GsVisualStyleEx::NetData::scene, &GsVisualStyleEx::SceneData::effectFlags, GsVisualStyleEx::kHaloGap);
    frame.view.setVisualStyle(GsVisualStyleProps(), ex);
    // The graph for this style can't be built now, and the scene must appear without it.
    frame.draw();
    EXPECT_EQ(frame.at(10, 10), kRed);
    EXPECT_FALSE(GsFragmentsLibrary::createFragment(GsFragmentsLibrary::haloGapGraphName(false, false)));

    // The factory is shared with the other tests, so the part and the whole library have to be
    // there again.
    ObjModel::Factory().AddObject(name, part.Get());
    EXPECT_TRUE(Sys::Files().LoadFragmentLibrary(library.c_str()));
}

TEST(Panes, fillTheirPartOfTheWindow) {
    Frame frame;
    // Larger than the view can show, so a gap can come only from the viewport or the clip region.
    // The border at x = 32 lies where the camera looks and so marks the middle of the view.
    frame.rectangle(Main, -100, -100, 200, 200, 0, kRed);
    frame.rectangle(Main, 32, -100, 200, 200, 1, kGreen);
    // Columns 16 to 47, rows 8 to 39.
    frame.view.setViewport({16, 9, 47, 40});
    constexpr uint32_t kClear = 0xF4F1D4;
    const auto at = [](const std::vector<uint32_t>& shot, int x, int y) {
        return shot[y * Frame::kSize + x] & 0xFFFFFF;
    };
    std::vector<uint32_t> shot = frame.window();
    EXPECT_EQ(at(shot, 16, 8), kRed);
    EXPECT_EQ(at(shot, 31, 39), kRed);
    EXPECT_EQ(at(shot, 32, 8), kGreen);
    EXPECT_EQ(at(shot, 47, 39), kGreen);
    // The four places lie one pixel outside each edge, where no view draws.
    for (const auto& [x, y] : {std::pair(15, 20), {48, 20}, {30, 7}, {30, 40}})
        EXPECT_EQ(at(shot, x, y), kClear) << x << " " << y;

    // An outline counts from the view's lower left corner.
    const KV_Point outline[] = {{0, 0, 0}, {10, 0, 0}, {10, 31, 0}, {0, 31, 0}};
    // Ten units from the view's left edge at column 16 reach column 26, so 20 lies inside and 30
    // outside.
    frame.view.setClipRegion(KV_Contour_Set(4, outline, false));
    shot = frame.window();
    EXPECT_EQ(at(shot, 20, 20), kRed);
    EXPECT_EQ(at(shot, 30, 20), kClear);
    // An empty set lifts the clipping again.
    frame.view.setClipRegion(KV_Contour_Set());

    // What lies beyond the window is left out, the rest keeps its place.
    frame.view.setViewport({-16, 1, 15, 32});
    shot = frame.window();
    // The view spans columns -16 to 15, so its middle, and with it the start of the green, falls
    // on column 0. Were the scene fitted to the 16 visible columns, the border would be at 8 and
    // column 0 would be red.
    EXPECT_EQ(at(shot, 0, 10), kGreen);
    EXPECT_EQ(at(shot, 15, 10), kGreen);
    EXPECT_EQ(at(shot, 16, 10), kClear);
}

TEST(Panes, drawTheBackgroundOfTheirView) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 20, 20, 0, kRed);
    frame.view.sceneStyle().setBackground(GsBackgroundLooks::Solid(), {0, 1, 0, 1});
    frame.draw();
    EXPECT_EQ(frame.at(40, 40), kGreen);
    GsBackgroundLooks::Gradient gradient;
    gradient.top = kBlue;
    gradient.bottom = kGreen;
    frame.view.sceneStyle().setBackground(gradient, {0, 1, 0, 1});
    frame.draw();
    // The first and last rows are looked at because the colours mix in between; y = 63 is the top.
    EXPECT_EQ(frame.at(40, 63), kBlue);
    EXPECT_EQ(frame.at(40, 1), kGreen);
    EXPECT_EQ(frame.at(5, 5), kRed);
    // The ground's planes come and go with the graph around the scene.
    frame.view.sceneStyle().edit([](GsDrawSceneStyle::Data& data) {
        data.background = GsBackgroundLooks::Solid();
        data.shadowMode = GsDrawSceneStyle::kGroundShadow;
        data.reflection = true;
    });
    // The solid background has the green given before the gradient. Shadow and reflection are on,
    // but must not disturb these pixels.
    frame.draw();
    EXPECT_EQ(frame.at(5, 5), kRed);
    EXPECT_EQ(frame.at(40, 40), kGreen);
}

TEST(Panes, whatOnlyHidesShowsTheBackground) {
    enum Look { kGradient, kDarkGradient, kTransparent };
    // Nine rounds, each with a new Frame, so that no picture is carried over from one look to the
    // next.
    for (const uint32_t world : {Main, Sprite, Direct})
        for (const Look look : {kGradient, kDarkGradient, kTransparent}) {
            Frame frame;
            GsBackgroundLooks::Gradient gradient;
            gradient.top = kBlue;
            gradient.bottom = kGreen;
            if (look != kTransparent)
                frame.view.sceneStyle().setBackground(gradient, {0, 0, 0, 1});
            frame.view.setTransparency(look == kTransparent);
            frame.view.sceneStyle().edit([&](GsDrawSceneStyle::Data& data) {
                // Tone mapping is on in one look only; there the background has to come out the
                // same whether it is seen alone or through the hidden content.
                data.toneMapping = look == kDarkGradient;
                data.exposure.cameraShutter = 32;
            });
            // The reference for the hidden half: the background with nothing in front of it.
            const std::vector<uint32_t> empty = frame.window();
            frame.rectangle(Main, 0, 0, 64, 64, 0, kRed);
            const std::vector<uint32_t> red = frame.window(); // from now on only panes above the scene are drawn
            // Half opacity takes the node through the transparent content of the main world, the
            // one case where it differs.
            const AutoPtr<GeometryNodeDouble> hiding =
                frame.rectangle(world, 0, 0, 32, 64, 10, kGreen, look == kTransparent && world == Main ? 0.5f : 1);
            // The item hides what is behind it without showing a colour of its own, so the red on
            // the left half must give way to the background.
            static_cast<VYR::Devices::RenderItem*>(static_cast<GeometryNode&>(*hiding).RenderItem())
                ->RenderHidden(true);
            const std::vector<uint32_t> shot = frame.window();
            // Several heights, as a gradient differs from row to row. Whole pixels are compared,
            // so alpha has to agree too.
            for (const int y : {3, 30, 60}) {
                EXPECT_EQ(shot[y * Frame::kSize + 10], empty[y * Frame::kSize + 10]) << world << look << y;
                EXPECT_EQ(shot[y * Frame::kSize + 50], red[y * Frame::kSize + 50]) << world << look << y;
                EXPECT_NE(shot[y * Frame::kSize + 10], shot[y * Frame::kSize + 50]) << world << look << y;
            }
        }
}

TEST(Panes, showFrameRatesOnDemand) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 64, 0, kRed);
    frame.draw();
    frame.view.panes()->setStatisticsLevel(1);
    frame.draw();
    // The scene is pure red, so blue above 0x40 in the top 20 rows can come only from the plate.
    // Text is told by strong red and green with hardly any blue.
    int plate = 0, text = 0;
    for (int x = 0; x < 64; ++x)
        for (int y = 44; y < 64; ++y) {
            plate += (frame.at(x, y) & 0xFF) > 0x40;
            text += (frame.at(x, y) & 0xF0F0F0) == 0xC0C000;
        }
    EXPECT_GT(plate, 500);
    EXPECT_GT(text, 30);
    // Below the plate the scene is untouched.
    EXPECT_EQ(frame.at(10, 20), kRed);
    // The counters are global, so timing is switched off again further down.
    performanceCounters.timing = true;
    frame.view.panes()->setStatisticsLevel(4);
    frame.draw();
    frame.draw();
    // One call after two draws: the total isn't summed over the frames.
    EXPECT_EQ(performanceCounters.total().calls, 1u);
    EXPECT_TRUE(performanceCounters.text().starts_with(L"GS Counters\n\n             total: "));
    performanceCounters.timing = false;
    frame.view.panes()->setStatisticsLevel(0);
    frame.draw();
    EXPECT_EQ(frame.at(10, 55), kRed);

    GsFrameStatistics statistics;
    using std::chrono::milliseconds;
    statistics.add(milliseconds(0)); // never infinite
    for (int i = 0; i < 25; ++i)
        statistics.add(milliseconds(i < 20 ? 10 : 20));
    // The last frame took 20 ms, which is 50 a second. The 25 frames took 20 * 10 + 5 * 20 = 300
    // ms, and 25 / 0.3 = 83.333; counting the frame of 0 ms as well would give 86.667.
    EXPECT_EQ(statistics.text(1), L"FPS:  50.000 -  50.000 -  83.333");
}

TEST(FragmentsLibrary, buildsNamedGraphsOnce) {
    // Not used by name, but its constructor loads the library that the graphs are built from.
    const Frame frame;
    using namespace GsFragmentsLibrary;
    EXPECT_TRUE(createFragment(Intern(L"QUOR_ShadowPlaneFragment")));
    // This one is found although the test hasn't asked for it by name.
    EXPECT_TRUE(ObjModel::Factory().Find(Intern(L"QUOR_ReflectionPlaneFragment")));
    for (const UString* name : {standardGraphName(true, false), nprGraphName(true, false), nprGraphName(false, true),
                                selectionGraphName(), groundEffectsGraphName(true), symbolGraphName(true)}) {
        EXPECT_TRUE(createFragment(name)) << name->Text();
        // Once built, a graph stays in the factory under its name.
        EXPECT_TRUE(ObjModel::Factory().Find(name));
    }
    // Names that can't be built give null, even when they start like known ones, and so does a
    // null name.
    for (const wchar_t* name : {L"QUOR_NoSuchGraph", L"QUOR_DirectOIT", L"QUOR_NPRDOOIT", L"NoSuchFragment"})
        EXPECT_FALSE(createFragment(Intern(name))) << name;
    EXPECT_FALSE(createFragment(nullptr));
}
