/*
 * Draws small scenes through Picture and compares single pixels with the colours expected from the
 * view's background. A background is a database object whose callback fills in its traits; several
 * callbacks refer to local variables, so a test changes a variable, gives notice of a change in
 * the object and draws again to see the new value. Pixels are counted from the middle of the view,
 * x to the right and y up, and are read as 0xRRGGBB. They show the last draw, so a draw must come
 * between a change and its check.
 */
#include "Picture.h"

#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiLightTraits.h"
#include "imaging/PictureFile.h"

#include <filesystem>
#include <unistd.h>

namespace {
// The lower three bytes are red, green and blue, so kRed is read back as 0xFF0000. The device's
// colour has them the other way round.
constexpr ZxCmEntityColor kRed(0xC2FF0000), kGreen(0xC200FF00), kBlue(0xC20000FF);
} // namespace

// One picture goes from the device's colour to a solid one, a gradient and back, so a step also
// shows that nothing of the step before it is left.
TEST(Backgrounds, solidAndGradientFillTheViewAndFollowChanges) {
    Picture picture;
    // Red is in the lowest byte here: red 1E, green 14 and blue 0A come back as the pixel
    // 0x1E140A. Three different bytes would show a swapped order, which a grey could not.
    picture.device->setBackgroundColor(0xFF0A141E);
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0x1E140Au);

    auto* solid = picture.background<ZxGiSolidBackgroundTraits>(
        kSolidBackground, [](ZxGiSolidBackgroundTraits& traits) { traits.setSolidColor(kRed); });
    picture.view->setBackground(solid->objectId());
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0xFF0000u);

    // The gradient's callback keeps a reference to this, so it must live as long as the gradient
    // can be drawn.
    ZxCmEntityColor top = kRed;
    auto* gradient = picture.background<ZxGiGradientBackgroundTraits>(kGradientBackground,
                                                                      [&](ZxGiGradientBackgroundTraits& traits) {
                                                                          traits.setColorTop(top);
                                                                          traits.setColorMiddle(kGreen);
                                                                          traits.setColorBottom(kBlue);
                                                                          traits.setHeight(0.3);
                                                                      });
    picture.view->setBackground(gradient->objectId());
    picture.draw();
    // Near the edges the end colours must be exact. In the middle the blend may be a little off
    // pure green, hence the looser bound there.
    EXPECT_EQ(picture.at(0, 49), 0xFF0000u);
    EXPECT_GT(picture.green(0, 0), 240);
    EXPECT_EQ(picture.at(0, -49), 0x0000FFu);

    top = kBlue;
    // Setting the variable tells the drawing nothing; this notice makes the next draw ask for the
    // traits again.
    gradient->changed();
    picture.draw();
    EXPECT_EQ(picture.at(0, 49), 0x0000FFu);

    // An empty id takes the background away, and the device's colour must return instead of the
    // last gradient.
    picture.view->setBackground({});
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0x1E140Au);
}

// Two views share one background and one of them lets go of it. The change that follows must still
// reach the view that keeps it.
TEST(Backgrounds, followChangesAfterAnotherViewTookAnotherOne) {
    Picture picture;
    ZxCmEntityColor color = kRed;
    const ZxDbObjectId shared =
        picture
            .background<ZxGiSolidBackgroundTraits>(
                kSolidBackground, [&](ZxGiSolidBackgroundTraits& traits) { traits.setSolidColor(color); })
            ->objectId();
    ZxGsView* corner = picture.view->clone(true, 0);
    // A few pixels in a corner, well away from the centre pixel that the checks read.
    corner->setViewport({0, 0, 9, 9});
    picture.device->add(corner);
    picture.view->setBackground(shared);
    corner->setBackground(shared);
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0xFF0000u);

    corner->setBackground({});
    color = kGreen;
    // Nothing is written to the object: modifying it is enough to give notice, and the new colour
    // comes through the callback's reference.
    picture.db.modify<ZxDbObject>(shared, [](ZxDbObject&) {});
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0x00FF00u);
    // The view leaves the device before it is deleted, so the device is not left holding a deleted
    // view.
    picture.device->erase(corner);
    picture.device->graphicsKernel()->deleteView(corner);
}

// The colour changes from blue to green while the object is erased, so a background kept from
// before the erasing would show as the wrong colour when the object returns.
TEST(Backgrounds, comeBackWithTheirObjects) {
    Picture picture;
    const struct {
        // Hides whether the view or the model takes the id, so one loop serves the three cases. An
        // empty owner adds the object without one.
        std::function<void(ZxDbObjectId)> set;
        ZxDbObjectId owner;
    } cases[] = {
        {[&](ZxDbObjectId id) { picture.view->setBackground(id); }, {}},
        {[&](ZxDbObjectId id) { picture.view->setBackground(id); }, picture.db.plotStyleNameDictionaryId()},
        {[&](ZxDbObjectId id) { picture.model->setBackgroundId(id); }, picture.db.plotStyleNameDictionaryId()},
    };
    for (const auto& each : cases) {
        uint32_t color = 0x0000FF;
        auto made = std::make_unique<ZxDbDrawn<ZxDbObject>>();
        made->type = kSolidBackground;
        made->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
            // A cast to a reference throws when the traits are of another kind, so a mismatch
            // cannot pass unnoticed.
            dynamic_cast<ZxGiSolidBackgroundTraits&>(traits).setSolidColor(ZxCmEntityColor(0xC2000000 | color));
            return uint32_t(0);
        };
        // The database takes the object over and made is empty afterwards; from here on the object
        // is reached by its id.
        const ZxDbObjectId id = picture.db.add(std::move(made), each.owner)->objectId();
        each.set(id);
        picture.draw();
        EXPECT_EQ(picture.at(0, 0), 0x0000FFu);
        picture.db.erase(id);
        picture.draw();
        EXPECT_EQ(picture.at(0, 0), 0u);
        color = 0x00FF00;
        // With false the erasing is taken back. The id stays the same, so the view or model is not
        // given it again.
        picture.db.erase(id, false);
        picture.draw();
        EXPECT_EQ(picture.at(0, 0), 0x00FF00u);
        // The callback refers to color, which ends with this pass. Taking the background away
        // keeps the draws of the next pass from asking the old object.
        each.set({});
    }
}

TEST(Backgrounds, imagesLieWhereTheirSettingsPutThem) {
    // The process id keeps runs at the same time from overwriting each other's file.
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("background" + std::to_string(getpid()) + ".png");
    std::vector<uint32_t> colors; // left half red, right half blue, the upper left quarter green
    // Pixels go row by row from the top, 40 to a row: i = 410 is row 10, column 10, thus lower
    // left and red; i = 30 is in the right half and blue.
    for (int i = 0; i < 800; ++i)
        colors.push_back(i % 40 >= 20 ? 0xFF0000FF : i < 400 ? 0xFF00FF00 : 0xFFFF0000);
    // 3200 bytes are 800 pixels of four bytes, and 160 bytes are one row of 40.
    const Imvo::Image image(colors.data(), 3200, 160, {40, 20}, std::make_shared<Imvo::RgbModel>(1, 2));
    // Ends the test on failure, as the cases below need the file.
    ASSERT_TRUE(PictureFile::write(file, PictureFile::Format::png, image, false));
    constexpr uint32_t kR = 0xFF0000, kG = 0x00FF00, kB = 0x0000FF, kD = 0x101010;
    // The view reaches from about -50 to 50 both ways. The 40 by 20 image, centred, covers x from
    // -20 to 20 and y from -10 to 10, so (25, 5) lies beside it. Moved by 20 and 10 it covers 0 to
    // 40 and 0 to 20; at twice the size, -40 to 40 and -20 to 20.
    struct Case {
        const char* name;
        // Fitting without the aspect stretches the image to the view. With it the image grows five
        // times to 200 by 100 and loses its sides. Its middle is the view's middle both times,
        // hence the same pixels, and the offsets of 30 in "cut" must have no effect.
        bool fits, keepsAspect, tiles;
        double offsetX, offsetY, scale;
        // Tiled, the next copy starts at x = 20, so (25, 5) is in its left half and green. The
        // copy above covers y from 10 to 30, so (-15, 15) is in its lower half and red.
        struct {
            int x, y;
            uint32_t color;
        } pixels[5];
    } cases[] = {
        {"stretched",
         true,
         false,
         false,
         0,
         0,
         1,
         {{-45, 45, kG}, {-45, -45, kR}, {-5, 5, kG}, {5, 5, kB}, {45, 0, kB}}},
        {"cut", true, true, false, 30, 30, 1, {{-45, 45, kG}, {-45, -45, kR}, {-5, 5, kG}, {5, 5, kB}, {45, 0, kB}}},
        {"centred", false, true, false, 0, 0, 1, {{-15, 5, kG}, {-15, -5, kR}, {15, 5, kB}, {25, 5, kD}, {0, 15, kD}}},
        {"moved", false, true, false, 20, 10, 1, {{5, 15, kG}, {5, 5, kR}, {35, 15, kB}, {-5, 5, kD}, {5, -5, kD}}},
        {"scaled", false, true, false, 0, 0, 2, {{-35, 15, kG}, {-35, -15, kR}, {35, 5, kB}, {45, 5, kD}, {0, 25, kD}}},
        {"tiled", false, true, true, 0, 0, 1, {{-15, 5, kG}, {25, 5, kG}, {-25, 5, kB}, {-15, 25, kG}, {-15, 15, kR}}},
    };
    Picture picture;
    // Around the image is the device's colour, whatever was there before.
    auto* solid = picture.background<ZxGiSolidBackgroundTraits>(
        kSolidBackground, [](ZxGiSolidBackgroundTraits& traits) { traits.setSolidColor(kRed); });
    picture.view->setBackground(solid->objectId());
    picture.draw();
    // A grey reads the same in either byte order, so it matches kD directly.
    picture.device->setBackgroundColor(0xFF101010);
    // The callback reads its settings through this pointer, so one object serves the whole table.
    // It must point to the new case before the notice and the draw.
    Case* now = cases;
    auto* object =
        picture.background<ZxGiImageBackgroundTraits>(kImageBackground, [&](ZxGiImageBackgroundTraits& traits) {
            traits.setImageFilename(file.wstring().c_str());
            traits.setFitToScreen(now->fits);
            traits.setFixedAspectRatio(now->keepsAspect);
            traits.setUseTiling(now->tiles);
            traits.setXOffset(now->offsetX);
            traits.setYOffset(now->offsetY);
            traits.setXScale(now->scale);
            traits.setYScale(now->scale);
        });
    picture.view->setBackground(object->objectId());
    for (Case& each : cases) {
        now = &each;
        object->changed();
        picture.draw();
        for (const auto& [x, y, color] : each.pixels)
            EXPECT_EQ(picture.at(x, y), color) << each.name << ' ' << x << ' ' << y;
    }
    std::filesystem::remove(file);
}

// Colour 7 is drawn white over dark and black over light. It must go by the background that shows,
// which need not be the device's colour.
TEST(Backgrounds, blackAndWhiteChangeWithWhatShows) {
    const auto image = [](ZxGiImageBackgroundTraits& traits) { traits.setImageFilename(L"/missing.png"); };
    const auto gradient = [](ZxGiGradientBackgroundTraits& traits) {
        traits.setColorTop(ZxCmEntityColor(0xC2FFFFFF));
        traits.setColorBottom(ZxCmEntityColor(0xC2C0C0C0));
    };
    for (const uint32_t device : {0xFF000000u, 0xFFFFFFFFu}) {
        Picture picture;
        picture.device->setBackgroundColor(device);
        picture.db.addEntity([](ZxGiWorldDraw& draw) {
            draw.subEntityTraits().setColor(7);
            const ZxGePoint3d line[] = {{-40, 0, 0}, {40, 0, 0}};
            draw.geometry().polylineWithNormal(2, line, nullptr, -1);
            return true;
        });
        // A file that is missing leaves the device's colour.
        picture.view->setBackground(picture.background<ZxGiImageBackgroundTraits>(kImageBackground, image)->objectId());
        picture.draw();
        EXPECT_EQ(picture.at(0, 20), device & 0xFFFFFF);
        // Inverting swaps black and white: over the device colour 0xFF000000 the line must be
        // 0xFFFFFF.
        EXPECT_EQ(picture.at(0, 0), ~device & 0xFFFFFF);
        picture.view->setBackground(
            picture.background<ZxGiGradientBackgroundTraits>(kGradientBackground, gradient)->objectId());
        picture.draw();
        // The gradient is light in both rounds, so the line must be black even on the black
        // device, where it was white one draw earlier.
        EXPECT_EQ(picture.at(0, 0), 0u);
    }
}

TEST(Backgrounds, groundMeetsTheSkyAtTheHorizon) {
    for (const int mirrorMode : {0, 1}) {
        // Set before the picture is made. The setting is global and outlives the picture.
        Spanlet::global()->config()->mirrorMode = mirrorMode;
        Picture picture;
        auto* plane = picture.background<ZxGiGroundPlaneBackgroundTraits>(kGroundPlaneBackground,
                                                                          [](ZxGiGroundPlaneBackgroundTraits& traits) {
                                                                              // Blue stands for the sky and green for the ground,
                                                                              // with no shades between, so a pixel tells its side
                                                                              // of the horizon at whatever distance from it.
                                                                              traits.setColor1(kBlue);
                                                                              traits.setColor2(kBlue);
                                                                              traits.setColor3(kBlue);
                                                                              traits.setColor5(kGreen);
                                                                              traits.setColor6(kGreen);
                                                                          });
        picture.view->setBackground(plane->objectId());
        // The ground stays where it is when the eye passes the origin.
        for (const double along : {-100, 50}) {
            // The line of sight sinks by 5 over 100, and the view is 100 high at that distance, so
            // the horizon is about 5 above the middle: y = 10 is sky and y = 0 is ground.
            picture.view->setView({0, along, 30}, {0, along + 100, 25}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
            picture.draw();
            EXPECT_EQ(picture.at(0, 10), 0x0000FFu) << mirrorMode << ' ' << along;
            EXPECT_EQ(picture.at(0, 0), 0x00FF00u) << mirrorMode << ' ' << along;
        }
        // The horizon is a quarter below the upper edge when the view goes down by a quarter of its height.
        struct {
            // From 5 the view is level and the horizon is in the middle. From 30 it sinks by 25
            // over 100, so y = 10 is already ground. From -95 it rises by 100 over 100, which puts
            // the horizon below the lower edge and leaves just sky.
            double eye;
            uint32_t upper, middle, lower;
        } cases[] = {{5, 0x0000FF, 0x0000FF, 0x00FF00}, {30, 0x0000FF, 0x00FF00, 0x00FF00}, {-95, 0xFF, 0xFF, 0xFF}};
        for (const auto& each : cases) {
            picture.view->setView({0, -100, each.eye}, {0, 0, 5}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
            picture.draw();
            EXPECT_EQ(picture.at(0, 45), each.upper) << mirrorMode << ' ' << each.eye;
            EXPECT_EQ(picture.at(0, 10), each.middle) << mirrorMode << ' ' << each.eye;
            EXPECT_EQ(picture.at(0, -40), each.lower) << mirrorMode << ' ' << each.eye;
        }
    }
    // Leaves the global setting at 1 for the tests that run after this one.
    Spanlet::global()->config()->mirrorMode = 1;
}

TEST(Backgrounds, imagesThatGiveLightLeaveNothingDark) {
    Picture picture;
    picture.face({{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {-20, 20, 0}});
    auto* behind = picture.background<ZxGiSolidBackgroundTraits>(
        kSolidBackground, [](ZxGiSolidBackgroundTraits& traits) { traits.setSolidColor(kGreen); });
    auto* image =
        picture.background<ZxGiIBLBackgroundTraits>(kImageBasedLightBackground, [&](ZxGiIBLBackgroundTraits& traits) {
            traits.setEnable(true);
            traits.setSecondaryBackground(behind->objectId());
        });
    picture.view->setBackground(image->objectId());
    picture.draw();
    EXPECT_EQ(picture.at(40, 0), 0x00FF00u);
    // Measured before a lamp is added, as the level that the two later checks compare with.
    const int alone = picture.green(0, 0);
    EXPECT_GT(alone, 100);
    picture.light<ZxGiDistantLightTraits>(kDistantLight, [](ZxGiDistantLightTraits& light) {
        light.setLightDirection({0, 0, -1});
        light.setIntensity(0.5);
    });
    picture.draw();
    EXPECT_GT(picture.green(0, 0), alone + 30);
    picture.view->setLightingFlag(true);
    picture.draw();
    // The view's own lighting puts the distant light out, so the face must return to exactly its
    // level before that light.
    EXPECT_EQ(picture.green(0, 0), alone);
}

// The eye is 30 high and the target 5, so the horizon is about 25 above the middle: y = 45 is sky,
// while y = 10 and y = -45 are ground.
TEST(Backgrounds, skyIsAboveAndItsGroundBelowTheHorizon) {
    Picture picture;
    ZxGiSkyParameters parameters;
    parameters.groundColor = ZxCmColor(255, 0, 0);
    // Refers to parameters, so the second background made with it gets the haze and saturation set
    // in between.
    const auto parametersOf = [&](ZxGiSkyBackgroundTraits& traits) { traits.setSkyParameters(parameters); };
    auto* sky = picture.background<ZxGiSkyBackgroundTraits>(kSkyBackground, parametersOf);
    picture.view->setBackground(sky->objectId());
    picture.view->setView({0, -100, 30}, {0, 0, 5}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
    picture.draw();
    EXPECT_GT(picture.at(0, 45) & 0xFF, 150u);
    EXPECT_GT(picture.green(0, 45), 100);
    EXPECT_EQ(picture.at(0, 10), 0xFF0000u);
    EXPECT_EQ(picture.at(0, -45), 0xFF0000u);

    const int clear = picture.green(0, 45);
    parameters.haze = 10;
    parameters.saturation = 0;
    picture.view->setBackground(picture.background<ZxGiSkyBackgroundTraits>(kSkyBackground, parametersOf)->objectId());
    picture.draw();
    EXPECT_GT(picture.green(0, 45), clear);
    // Without saturation the sky is grey, so blue and green may differ by one step at most. The
    // ground below stays pure red: haze and saturation must not reach it.
    EXPECT_NEAR(picture.at(0, 45) & 0xFF, picture.green(0, 45), 1);
    EXPECT_EQ(picture.at(0, -45), 0xFF0000u);
}

TEST(Backgrounds, skyShowsItsSunAndGetsDarkWithoutIt) {
    Picture picture;
    ZxGiSkyParameters parameters;
    parameters.nightColor = ZxCmColor(0, 0, 60);
    picture.view->setView({0, -100, 0}, {0, 0, 30}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
    // The way is the one the light travels. The eye looks along (0, 100, 30), so light along (0,
    // -100, -30) comes straight at it and the sun stands in the middle of the view.
    const auto show = [&](ZxGeVector3d way, double disk) {
        parameters.sunDirection = way;
        parameters.sunDiskScale = disk;
        // A call makes a new background and draws it before returning, so the callback reads the
        // parameters just set.
        picture.view->setBackground(picture
                                        .background<ZxGiSkyBackgroundTraits>(
                                            kSkyBackground, [&](auto& sky) { sky.setSkyParameters(parameters); })
                                        ->objectId());
        picture.draw();
    };
    show({0, -100, -30}, 10);
    EXPECT_EQ(picture.at(3, 0) >> 16, 255u);
    EXPECT_LT(picture.at(40, 0) >> 16, 220u);
    // With a tenth of the disk scale, three pixels off the middle is outside the sun, and red
    // falls below 240.
    show({0, -100, -30}, 1);
    EXPECT_LT(picture.at(3, 0) >> 16, 240u);
    // Light that travels upwards means a sun below the horizon. What remains is the night colour
    // alone, whose blue of 60 is the whole pixel value.
    show({0, -100, 60}, 5);
    EXPECT_EQ(picture.at(0, 0), 60u);
}
