/*
 * Draws plain faces under lamps, suns and default lights and compares the brightness of single
 * pixels, mostly the green part, with known levels. Lights are database objects whose callbacks
 * fill in their traits when the scene is drawn, so a test changes what a callback reads, gives
 * notice and draws again. A grey face that no light reaches reads 38, and a distant light straight
 * onto it adds 128 for an intensity of 1. The last tests draw little or nothing and check the
 * values that the light classes compute.
 */
#include "Picture.h"
#include "capture/objects/GsLightTraits.h"

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiLightTraits.h"
#include "older/KV_Light.h"
#include "render/effects/Lights.h"
#include "scene/state/GsViewLighting.h"
#include "shading/GsLight.h"

#include <algorithm>

namespace {

/// Above the floor, straight down.
auto spotOver(double x, double y) {
    // Copies x and y, as the callback runs after this function has returned. The angles are full
    // ones: from a height of 40 a falloff of 0.5 gives a circle of radius 40 * tan(0.25), about
    // 10, so a spot at x = -25 does not reach x = 0.
    return [=](ZxGiSpotLightTraits& light) {
        light.setPosition({x, y, 40});
        light.setTargetLocation({x, y, 0});
        light.setHotspotAndFalloff(0.4, 0.5);
    };
}

// The grey face from above: what no light of the scene reaches, and in the lights that go with the camera.
constexpr int kUnlit = 38, kByDefault = 125;

} // namespace

TEST(Lights, defaultLightsShadeWhatHasNoOthers) {
    Picture picture;
    // The main light comes over the viewer's left shoulder.
    picture.face({{-40, -10, 0}, {-20, -10, 0}, {-20, 10, 0}, {-40, 10, 0}});
    // Falls from 20 to 0 towards the right and so faces right. The next face rises the same way
    // and faces left, so the two differ just in the side they turn to the light.
    picture.face({{0, -10, 20}, {10, -10, 0}, {10, 10, 0}, {0, 10, 20}});
    picture.face({{20, -10, 0}, {30, -10, 20}, {30, 10, 20}, {20, 10, 0}});
    picture.draw();
    const int flat = picture.green(-30, 0), right = picture.green(5, 0), left = picture.green(25, 0);
    EXPECT_GT(flat, right);
    EXPECT_GT(left, right + 10);
    // The side turned away must still get some light: 38 is what an unlit face reads.
    EXPECT_GT(right, 38);
    // A viewport that sets nothing changes nothing.
    picture.viewport([](ZxGiViewportTraits&) {});
    picture.draw();
    EXPECT_EQ(picture.green(-30, 0), flat);
}

// The parameter goes to the constructor of Picture, so the test below runs once with false and
// once with true.
class SceneLights : public testing::TestWithParam<bool> {};

TEST_P(SceneLights, spotLightMakesItsConeAndFollowsChanges) {
    Picture picture(GetParam());
    picture.floor();
    auto* lamps = picture.db.addLayer(L"Lamps");
    picture.light<ZxGiSpotLightTraits>(kSpotLight, spotOver(-25, 0));
    // Stands outside the callback, which builds its spot anew from it, so a new place counts from
    // the next notice and draw.
    std::array<double, 2> place{25, 20};
    auto* moved = picture.light<ZxGiSpotLightTraits>(
        kSpotLight, [&](ZxGiSpotLightTraits& light) { spotOver(place[0], place[1])(light); }, lamps->objectId());
    // 150 lies well above both the unlit 38 and the 125 of the default lights. It reads the last
    // draw, so draw before asking.
    const auto isLit = [&](int x, int y) { return picture.green(x, y) > 150; };

    picture.draw();
    EXPECT_TRUE(isLit(-25, 0));
    EXPECT_TRUE(isLit(25, 20));
    EXPECT_NEAR(picture.green(0, 0), kUnlit, 3);
    // Dark before the lamp moves here, so that light at this place later on proves the move.
    EXPECT_FALSE(isLit(25, -20));

    place = {25, -20};
    moved->changed();
    picture.draw();
    EXPECT_FALSE(isLit(25, 20));
    EXPECT_TRUE(isLit(25, -20));

    // Just the moved lamp is on this layer. Freezing must put it out without an erase and leave
    // the other spot burning.
    lamps->setFrozen(true);
    picture.draw();
    EXPECT_FALSE(isLit(25, -20));
    EXPECT_TRUE(isLit(-25, 0));

    lamps->setFrozen(false);
    picture.draw();
    EXPECT_TRUE(isLit(25, -20));

    picture.db.erase(moved->objectId());
    picture.draw();
    EXPECT_FALSE(isLit(25, -20));

    // Default lights replace those of the scene.
    picture.view->setLightingFlag(true);
    picture.draw();
    // The pixel below the spot now equals one outside it: not even a trace of the spot may remain.
    EXPECT_EQ(picture.at(-25, 0), picture.at(0, 0));
    EXPECT_NEAR(picture.green(0, 0), kByDefault, 3);
}

INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, SceneLights, testing::Bool());

TEST(Lights, distantAndPointLightsShineWithTheirColours) {
    Picture picture;
    picture.floor();
    picture.light<ZxGiDistantLightTraits>(kDistantLight, [](ZxGiDistantLightTraits& light) {
        light.setLightDirection({0, 0, -1});
        // Falling straight down, half the intensity adds 64 to the red and nothing to the green,
        // so the two colours can be checked apart.
        light.setIntensity(0.5);
        light.setLightColor(ZxCmColor(255, 0, 0));
    });
    auto* lamp = picture.light<ZxGiPointLightTraits>(kPointLight, [](ZxGiPointLightTraits& light) {
        light.setPosition({20, 0, 5});
        light.setLightColor(ZxCmColor(0, 255, 0));
        ZxGiLightAttenuation fall;
        fall.setUseLimits(true);
        // Nothing is lit beyond 15 from the lamp. The pixel at x = 40 is 20 to the side and 5
        // below, about 20.6 away, and must stay unlit.
        fall.setLimits(0, 15);
        light.setAttenuation(fall);
    });
    picture.draw();
    EXPECT_NEAR(int(picture.at(-30, 0) >> 16), kUnlit + 64, 3);
    EXPECT_NEAR(picture.green(-30, 0), kUnlit, 3);
    EXPECT_GT(picture.green(20, 0), 150);
    EXPECT_NEAR(picture.green(40, 0), kUnlit, 3);
    picture.db.erase(lamp->objectId());
}

TEST(Lights, lightThePartsOfAFloorLikeTheWhole) {
    // Each part gets only the lamps that reach it.
    const auto pixelsOf = [](bool hasParts) {
        Picture picture;
        constexpr int kPart = 10;
        // Without parts the condition fails at once and no small face is made; with them the floor
        // is 100 squares of 10 by 10.
        for (int x = -50; hasParts && x < 50; x += kPart)
            for (int y = -50; y < 50; y += kPart)
                picture.face({{x + 0., y + 0., 0}, {x + 10., y + 0., 0}, {x + 10., y + 10., 0}, {x + 0., y + 10., 0}});
        if (!hasParts)
            picture.floor();
        picture.light<ZxGiSpotLightTraits>(kSpotLight, [](auto& light) {
            // Aimed at a slant from a corner, so its light is stretched across several parts.
            light.setPosition({-45, -45, 15});
            light.setTargetLocation({0, -15, 0});
            light.setHotspotAndFalloff(0.3, 0.9);
        });
        for (const int type : {0, 1, 2})
            picture.light<ZxGiPointLightTraits>(kPointLight, [type](auto& light) {
                // The lamps stand at x = -25, 5 and 35. Within limits of 17 and at a height of 8
                // the light reaches sqrt(17 * 17 - 8 * 8) = 15 along the floor, so its edge
                // crosses several parts.
                light.setPosition({type * 30. - 25, 21, 8});
                ZxGiLightAttenuation attenuation;
                attenuation.setType(type);
                attenuation.setUseLimits(type != 2);
                attenuation.setLimits(0, 17);
                light.setAttenuation(attenuation);
                light.setIntensity(type == 2 ? 20 : 0.7);
            });
        picture.draw();
        std::vector<int> pixels;
        // Both floors are read in the same order, so equal indices mean the same pixel.
        for (int y = -49; y <= 50; ++y)
            for (int x = -50; x < 50; ++x)
                pixels.push_back(picture.green(x, y));
        return pixels;
    };
    const std::vector<int> whole = pixelsOf(false), parts = pixelsOf(true);
    // Guards the comparison: two floors without light would be alike as well.
    EXPECT_GT(std::ranges::max(whole), std::ranges::min(whole) + 60);
    int most = 0;
    for (size_t i = 0; i < whole.size(); ++i)
        most = std::max(most, std::abs(whole[i] - parts[i]));
    // Two steps of 255 are allowed for rounding; a lamp missing from a part would make a far
    // larger difference.
    EXPECT_LE(most, 2);
}

TEST(Lights, shineInRigsOfHundreds) {
    // On a floor in one piece, and on one in four.
    for (const int rows : {15, 20}) {
        // 15 rows make 300 lamps above one face, 20 rows make 400 above four faces of 50 by 50.
        // The loops below add nothing for 15.
        Picture picture;
        if (rows == 15)
            picture.floor();
        for (const double x : {-50, 0})
            for (const double y : {-50, 0})
                if (rows == 20)
                    picture.face({{x, y, 0}, {x + 50, y, 0}, {x + 50, y + 50, 0}, {x, y + 50, 0}});
        // Twenty lamps to a row, 5 apart; i / 20 is a whole-number division and gives the row.
        // Lamp 21 is at (-42.5, -42.5).
        const auto place = [](int i) { return ZxGePoint3d(i % 20 * 5 - 47.5, i / 20 * 5 - 47.5, 8); };
        for (int i = 0; i < rows * 20; ++i)
            picture.light<ZxGiSpotLightTraits>(kSpotLight, [at = place(i)](auto& light) {
                light.setPosition(at);
                light.setTargetLocation({at.x, at.y, 0});
                // From a height of 8 the light circle has a radius of 8 * tan(0.2), about 1.6, so
                // lamps 5 apart leave dark floor between them.
                light.setHotspotAndFalloff(0.35, 0.4);
            });
        picture.draw();
        int dark = 0;
        for (int i = 0; i < rows * 20; ++i)
            dark += picture.green(int(std::floor(place(i).x)), int(std::floor(place(i).y))) < 150;
        EXPECT_EQ(dark, 0) << rows;
        EXPECT_NEAR(picture.green(0, 0), kUnlit, 3); // between them
    }
}

TEST(Lights, viewportBringsItsSunItsLightingAndItsBackground) {
    Picture picture;
    picture.face({{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {-20, 20, 0}});
    ZxGeVector3d direction(0, 0, -1);
    // Added without an owner and not drawn by the model, so its light can come just through the
    // viewport that names it.
    auto sun = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    sun->type = kDistantLight;
    sun->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        auto& light = dynamic_cast<ZxGiDistantLightTraits&>(traits);
        light.setIsSunlight(true);
        light.setLightDirection(direction);
        light.setIntensity(0.5);
        return uint32_t(0);
    };
    ZxDbObject* sunObject = picture.db.add(std::move(sun), ZxDbObjectId());
    const ZxDbObject* background = picture.background<ZxGiSolidBackgroundTraits>(
        kSolidBackground, [](auto& traits) { traits.setSolidColor(ZxCmEntityColor(0xC2102030)); });
    // The viewport's callback reads these by reference; a change counts after a notice from
    // viewportObject.
    bool defaultLights = false;
    double brightness = 0, contrast = 0;
    ZxDbObject* viewportObject = picture.viewport([&](ZxGiViewportTraits& settings) {
        settings.setBackground(background->objectId());
        settings.addLight(sunObject->objectId());
        settings.setDefaultLightingOn(defaultLights);
        settings.setBrightness(brightness);
        settings.setContrast(contrast);
    });

    picture.draw();
    EXPECT_EQ(picture.at(40, 40), 0x102030u);
    EXPECT_NEAR(picture.green(0, 0), kUnlit + 64, 3);
    // Reading the view's settings afresh must neither lose the sun nor add it a second time.
    picture.view->invalidate();
    picture.draw();
    EXPECT_NEAR(picture.green(0, 0), kUnlit + 64, 3);

    // Now the sun shines from below, and the upper side of the face must be as dark as without it.
    direction = {0, 0, 1};
    sunObject->changed();
    picture.draw();
    EXPECT_NEAR(picture.green(0, 0), kUnlit, 3);

    // Brightness changes all lights, contrast what there is without them.
    picture.light<ZxGiDistantLightTraits>(kDistantLight, [](ZxGiDistantLightTraits& light) {
        light.setLightDirection({0, 0, -1});
        light.setIntensity(0.25);
    });
    picture.draw();
    EXPECT_NEAR(picture.green(0, 0), kUnlit + 32, 3);
    // Brightness -5 halves the light: the 32 of the lamp become 16, while the 38 of the unlit face
    // stay, 54 together.
    brightness = -5;
    viewportObject->changed();
    picture.draw();
    EXPECT_NEAR(picture.green(0, 0), 16 + kUnlit, 3);
    // Contrast 10 takes the 38 away and leaves the 16 of the lamp.
    contrast = 10;
    viewportObject->changed();
    picture.draw();
    EXPECT_NEAR(picture.green(0, 0), 16, 3);
    // Both go back to zero, since kByDefault is the level without them. The notice further down
    // covers this change too.
    brightness = contrast = 0;

    defaultLights = true;
    viewportObject->changed();
    picture.draw();
    EXPECT_NEAR(picture.green(0, 0), kByDefault, 3);
}

TEST(Lights, blocksBringTheirLightsUnlessTheModelLeavesThemOut) {
    Picture picture;
    picture.floor();
    auto* block = picture.db.addBlock(L"Lamp");
    picture.light<ZxGiSpotLightTraits>(kSpotLight, spotOver(0, 0), {}, block->objectId());
    picture.db.addEntity([block](ZxGiWorldDraw& draw) {
        // The block's spot is above its own origin, so the shift must carry its light to x = 25.
        // Push and pop must pair up, or the shift would stay for what is drawn later.
        draw.geometry().pushModelTransform(ZxGeMatrix3d::translation({25, 0, 0}));
        draw.geometry().draw(block);
        draw.geometry().popModelTransform();
        return true;
    });
    picture.light<ZxGiSpotLightTraits>(kSpotLight, spotOver(-25, 0));
    picture.draw();
    EXPECT_GT(picture.green(25, 0), 150);
    EXPECT_GT(picture.green(-25, 0), 150);
    // The block itself is not part of the model, just its insert is, so nothing may shine at the
    // unshifted place.
    EXPECT_LT(picture.green(0, 0), 50);
    // Leaves out the lights inside blocks; the spot that lies directly in the model must go on
    // shining.
    picture.model->setRegenSwitch(0);
    picture.draw();
    EXPECT_LT(picture.green(25, 0), 50);
    EXPECT_GT(picture.green(-25, 0), 150);
}

TEST(Lights, photometricLightsWeakenWithTheSquareOfTheDistance) {
    Picture picture;
    picture.floor();
    double height = 10;
    auto* lamp = picture.light<ZxGiPointLightTraits>(kPointLight, [&](ZxGiPointLightTraits& light) {
        light.setPosition({0, 0, height});
        light.setPhysicalIntensity(30000);
        light.setLampColor(1, 0, 0);
    });
    picture.model->setViewSwitch(1);
    for (const bool advanced : {false, true}) {
        Spanlet::global()->config()->setEntry(L"quor_advancedmaterial", advanced);
        const auto lightFrom = [&](double z) {
            height = z;
            lamp->changed();
            picture.draw();
            // The lamp is pure red and the face grey, so red less green is the lamp's share
            // without the unlit level.
            return int(picture.at(0, 0) >> 16) - picture.green(0, 0);
        };
        const int near = lightFrom(10), far = lightFrom(20);
        // Without this a lamp that gives no light would pass the next check, as 0 is 4 times 0.
        EXPECT_GT(far, 5) << advanced;
        // From 10 to 20 the distance doubles, so a quarter of the light must remain. The tolerance
        // makes up for far being rounded to a whole step before it is multiplied by 4.
        EXPECT_NEAR(near, 4 * far, 6) << advanced;
    }
    // The entry is global, so it is put back for the rest of this test and for later ones.
    Spanlet::global()->config()->setEntry(L"quor_advancedmaterial", false);

    // By day lamps are fainter.
    height = 10;
    lamp->changed();
    const auto light = [&] {
        picture.draw();
        return int(picture.at(0, 0) >> 16) - picture.green(0, 0);
    };
    bool day = true;
    auto sun = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    sun->type = kDistantLight;
    sun->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        auto& light = dynamic_cast<ZxGiDistantLightTraits&>(traits);
        ZxGiSkyParameters sky;
        sky.skyIlluminationOn = day;
        light.setSkyParameters(sky);
        // The sun shines upwards and adds nothing to the floor itself, so what changes is the
        // lamp's effect alone.
        light.setLightDirection({0, 0, 1});
        return uint32_t(0);
    };
    ZxDbObject* sunObject = picture.db.add(std::move(sun), ZxDbObjectId());
    // Taken before the viewport brings the sun, as the level for both checks below.
    const int night = light();
    picture.viewport([&](ZxGiViewportTraits& settings) { settings.addLight(sunObject->objectId()); });
    picture.view->invalidate();
    EXPECT_NEAR(light(), night * 0.62, 2);
    day = false;
    sunObject->changed();
    // The sun is still there but its sky gives no light, so the lamp must have exactly its old
    // level.
    EXPECT_EQ(light(), night);
}

// The form depends on more than the lamp's own fields: a web file and the type of shadow change
// its kind, direction and shape.
TEST(Lights, olderLibraryGetsThePhotometricForm) {
    Picture picture;
    GsPointLight lamp;
    lamp.position = {1, 2, 3};
    lamp.target = {1, 2, 0};
    lamp.intensity = 0.5;
    lamp.shadows.shadowType = 2;
    lamp.shadows.extendedShape = 3;
    lamp.shadows.extendedLength = 4;
    lamp.shadows.extendedRadius = 5;
    KV_Filter form = lamp.photometricLight(*picture.view, false);
    EXPECT_EQ(form->kind, 5);
    EXPECT_EQ(form->position.z, 3);
    // Without a web file the direction is straight up although the target lies below. With one,
    // further down, it points from the position to the target, and z becomes -1.
    EXPECT_EQ(form->unit_direction.z, 1);
    // 1500 for an intensity of 1, so 0.5 gives 750.
    EXPECT_EQ(form->intensity, 750);
    EXPECT_EQ(form->shape_kind, 4);
    EXPECT_EQ(form->dimension1, 4);
    EXPECT_EQ(form->radius, 5);
    lamp.web.file = L"lamp.ies";
    lamp.web.rotation = {90, 0, 0};
    lamp.shadows.shadowType = 7;
    form = lamp.photometricLight(*picture.view, false);
    EXPECT_EQ(form->kind, 7);
    EXPECT_EQ(form->unit_direction.z, -1);
    EXPECT_EQ(form->web_rotation.x, 90);
    EXPECT_EQ(form->shadow_kind, 1);
    // The extended shape is still set in the lamp, but with this type of shadow it must not reach
    // the form.
    EXPECT_EQ(form->shape_kind, 0);

    GsSpotLight spot;
    spot.falloff = 1;
    // The light keeps the full angle and the form half of it.
    EXPECT_EQ(spot.photometricLight(*picture.view, false)->half_falloff, 0.5f);

    GsDistantLight sun;
    sun.direction = {0, 0, -2};
    sun.isSun = sun.sky.skyIlluminationOn = true;
    // A direction of length 2 must come out with length 1.
    EXPECT_EQ(sun.photometricLight(*picture.view, true)->unit_direction.z, -1);
    EXPECT_TRUE(sun.photometricLight(*picture.view, true)->sky_illumination);
    // The light asks for sky illumination in both calls; the second argument decides whether it is
    // passed on.
    EXPECT_FALSE(sun.photometricLight(*picture.view, false)->sky_illumination);
}

TEST(Lights, coneMustBeInOrderAndBelowTheWidest) {
    Picture picture;
    std::vector<bool> answers;
    double hotspot = 0;
    picture.light<ZxGiSpotLightTraits>(kSpotLight, [&](ZxGiSpotLightTraits& light) {
        // A braced list is evaluated from left to right, so the valid pair is set first. The
        // others are refused for a hotspot wider than the falloff, a negative hotspot and too wide
        // a falloff.
        answers = {light.setHotspotAndFalloff(0.4, 0.5), light.setHotspotAndFalloff(0.5, 0.4),
                   light.setHotspotAndFalloff(-0.1, 0.4), light.setHotspotAndFalloff(0.4, 2.8)};
        hotspot = light.hotspot();
    });
    // The callback runs during the draw; until then answers is empty.
    picture.draw();
    EXPECT_EQ(answers, (std::vector<bool>{true, false, false, false}));
    // A refused pair must leave the earlier angles as they were.
    EXPECT_DOUBLE_EQ(hotspot, 0.4);
}

TEST(Lights, aDirectionHoldsWhereverTheLightIsPut) {
    const auto traits = GsLightTraits::create(kSpotLight);
    auto& spot = dynamic_cast<ZxGiSpotLightTraits&>(traits->traits());
    // The cast is unchecked and relies on the traits having been created for a spot light.
    const auto aim = [&] { return static_cast<GsSpotLight&>(traits->light()).aim(); };
    spot.setTargetLocation({5, 0, 0});
    ZxGiShadowParameters direction;
    direction.extendedShape = 255;
    direction.extendedRadius = -2;
    spot.setShadowParameters(direction);
    spot.setPosition({50, 50, 9});
    // The aim is normally the target less the position, which would be (-45, -50, -9) here. These
    // shadow parameters hold a direction instead, and moving the light must not turn it.
    EXPECT_EQ(aim(), ZxGeVector3d(0, 0, -1));
    EXPECT_TRUE(spot.targetLocation().isEqualTo({5, 0, 0}));
    spot.setTargetLocation({50, 50, 4});
    // A new target takes over from the held direction: 4 less 9 gives -5.
    EXPECT_EQ(aim(), ZxGeVector3d(0, 0, -5));
}

TEST(ViewLighting, brightnessScalesAndStaysWithinItsEnds) {
    GsView view;
    GsViewLighting& lighting = view.lightManager();
    // Up to zero the scale is 1 + b / 10, so -5 gives 0.5; above it is 1 + b, so 2 gives 3. It
    // must not go below 0, hence the same result for -20 as for -10.
    const double cases[][2] = {{-20, 0}, {-10, 0}, {-5, 0.5}, {2, 3}, {0, 1}, {10, 11}};
    for (const auto& [brightness, scale] : cases) {
        lighting.setBrightness(brightness);
        EXPECT_NEAR(lighting.brightnessScale(), scale, 1e-6) << brightness;
    }
    EXPECT_FALSE(lighting.setBrightness(11));
    EXPECT_NEAR(GsViewLighting::photometricScale(1500, false), 0.8460444f, 1e-6);
    // The same intensity counts about twelve times less with true.
    EXPECT_NEAR(GsViewLighting::photometricScale(1500, true), 0.0688489f, 1e-6);
    EXPECT_EQ(GsViewLighting::photometricScale(0, false), 0);
}

TEST(ViewLighting, defaultLightsAreQuantisedWithoutWrappingRound) {
    EXPECT_EQ(buildDefaultLightScheme({})->Count(), 0);
    // The ambient colour comes first, then two lights with a direction and a colour. The second
    // has no colour but must still be counted.
    const GsDefaultLights lights{{0.3f, 0.3f, 0.3f}, {{{{0, 1, 0}, {0.5f, 1, 1.2f}}, {{0, 0, 1}, {}}}}};
    const auto scheme = buildDefaultLightScheme(lights);
    ASSERT_EQ(scheme->Count(), 2);
    const auto& first = scheme->Light(0)->LightProperties();
    // Colours become whole steps of 255, rounded down: 0.5 * 255 = 127.5 gives 127. The 1.2 of the
    // blue part must stop at 1 instead of wrapping round to a dark value.
    EXPECT_FLOAT_EQ(first.Color().x, 127 / 255.0f);
    EXPECT_FLOAT_EQ(first.Color().y, 1);
    EXPECT_FLOAT_EQ(first.Color().z, 1);
    EXPECT_FLOAT_EQ(first.AmbientColor().x, 76 / 255.0f);
    // The direction is turned round on the way into the scheme.
    EXPECT_FLOAT_EQ(first.Direction().y, -1);
    // Just the first light carries the ambient colour, so it is not added twice.
    EXPECT_EQ(scheme->Light(1)->LightProperties().AmbientColor().x, 0);
}
