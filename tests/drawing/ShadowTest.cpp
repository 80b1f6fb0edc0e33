/*
 * Draws lit scenes in a window and judges the shadows and shading by the pixels that come out. A
 * test adds lights, bodies or styles to the fixture's database, draws, and compares the frame with
 * a ray-traced picture of the same view, with another frame, or with a few chosen pixels. Lights
 * and styles describe themselves through callbacks, so a test alters a captured local, calls
 * changed() on the object and draws again. Locals captured by reference must therefore outlive the
 * last draw that may ask for them. Most comparisons have two limits: how far a pixel may stray,
 * and how many pixels may.
 */
#include "OtherWindow.h"
#include "RayTraceFixture.h"

#include "host/Spanlet.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbViewport.h"
#include "host/ZxGiLightTraits.h"
#include "host/ZxGiSceneStyleTraits.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVertexData.h"
#include "host/ZxGiViewportTraits.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsClientViewInfo.h"
#include "support/MaterialTools.h"

#include <filesystem>
#include <fstream>

namespace {

// The configuration is global to the process, so what the constructor switches on is switched off
// again in the destructor; tests of other fixtures that run later would otherwise inherit the
// entry.
class Shadows : public RayTraced {
protected:
    Shadows() { Spanlet::global()->config()->setEntry(L"QUOR_FullShadows", true); }
    ~Shadows() override { Spanlet::global()->config()->setEntry(L"QUOR_FullShadows", false); }

    using Light = ZxDbDrawn<ZxDbLight>;
    // Callers have to name Traits, since it can't be deduced from a lambda that is converted to
    // std::function. The description is kept in the light and runs whenever its attributes are
    // asked for, not only here.
    template <typename Traits>
    Light* light(uint32_t type, std::function<void(Traits&)> describe) {
        auto made = std::make_unique<Light>();
        made->type = type;
        // The raw pointer is taken before the light is moved into the database. Moving a
        // unique_ptr leaves the object where it is, so the pointer stays good, and the callback
        // that holds it belongs to that same object.
        made->onSetAttributes = [entity = made.get(), describe](ZxGiDrawableTraits& traits) {
            // The same callback answers two questions. Asked with the light's own traits, it
            // describes the light; asked with other traits, as when the scene is walked, it
            // registers the light there by its id. Without the second branch the light would never
            // be announced to the scene.
            if (auto* light = dynamic_cast<Traits*>(&traits))
                describe(*light);
            else
                traits.addLight(entity->objectId());
            return uint32_t(kEntity);
        };
        return db.addEntity(std::move(made));
    }
    // The map size is left as the parameters' constructor sets it; tests that care about it set
    // mapSize on the result.
    static ZxGiShadowParameters shadows(int32_t type = 0, uint8_t softness = 1) {
        ZxGiShadowParameters parameters;
        parameters.shadowsOn = true;
        parameters.shadowType = type;
        parameters.softness = softness;
        return parameters;
    }

    /// Pixels that the window shows clearly otherwise than the ray tracer.
    int differencesToTraced(const char* name) {
        // The window is drawn and read first, so both pictures show the same state of the database
        // and the same view. Callers need only set up the scene.
        draw();
        const std::vector<uint32_t> drawn = frame();
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        // This changes the fixture's settings for good, so later traced pictures in the same test
        // use the level too.
        settings.values.renderLevel = 4;
        EXPECT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        keep((std::string(name) + "-drawn").c_str(), drawn);
        keep((std::string(name) + "-traced").c_str(), words(image));
        // With a limit of 60 of 255 the small differences in shading between the two methods don't
        // count, while a shadow that is missing or misplaced does.
        return different(drawn, words(image), 60);
    }
};

// One light at a time is added, compared and erased, so each kind is judged alone. The case's name
// also names the two kept pictures and shows up in a failure.
TEST_P(Shadows, FallWhereTheRayTracerSeesThem) {
    struct Case {
        const char* name;
        std::function<Light*()> add;
    };
    // If intensity is divided by the squared distance, kLamp leaves 1500 at 95 units. Straight
    // below the lamp, at 90, that gives about 1671, and at the target (50, 50, 0), about 103 away,
    // about 1277. So the lamps light the floor at about the strength of a plain 1500.
    const ZxGePoint3d above(10, 20, 90);
    // The ray tracer has lamps weaken on their way.
    constexpr double kLamp = 1500.0 * 95 * 95;
    const Case cases[] = {
        {"distant",
         [&] {
             return light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
                 light.setLightDirection({0.7, 0.4, -1});
                 light.setShadowParameters(shadows());
             });
         }},
        {"soft",
         [&] {
             // Same direction as the first case, but with another shadow type and more softness,
             // so only the way the edges are blurred differs.
             return light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
                 light.setLightDirection({0.7, 0.4, -1});
                 light.setShadowParameters(shadows(1, 4));
             });
         }},
        {"spot",
         [&] {
             return light<ZxGiSpotLightTraits>(kSpotLight, [&](auto& light) {
                 light.setPosition(above);
                 light.setPhysicalIntensity(kLamp);
                 light.setTargetLocation({50, 50, 0});
                 light.setHotspotAndFalloff(1.2, 1.5);
                 light.setShadowParameters(shadows());
             });
         }},
        {"point",
         [&] {
             return light<ZxGiPointLightTraits>(kPointLight, [&](auto& light) {
                 light.setPosition(above);
                 light.setPhysicalIntensity(kLamp);
                 light.setShadowParameters(shadows());
             });
         }},
        {"web",
         [&] {
             return light<ZxGiWebLightTraits>(kWebLight, [&](auto& light) {
                 light.setPosition(above);
                 light.setPhysicalIntensity(kLamp);
                 light.setWebFile(L"lamp.ies");
                 light.setShadowParameters(shadows());
             });
         }},
    };
    for (const Case& c : cases) {
        Light* made = c.add();
        // Where lamps are far, the ray tracer shows them fainter. A missing shadow is larger.
        EXPECT_LT(differencesToTraced(c.name), 450) << c.name;
        // Without this the next case would be lit by two lights and its shadows partly filled in.
        db.erase(made->objectId());
    }
}

// Sixteen spots and four bulbs throw shadows at once. Each roof is checked by itself, so one map
// that is lost or mixed up with another is reported with its index.
TEST_P(Shadows, AnyNumberOfLightsThrowsThem) {
    // A field of small roofs, each with its own spot, among them bulbs that shine on all. No two neighbours have maps
    // of the same size.
    view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    constexpr int kSide = 4;
    // Cells are 25 wide and numbered row by row, and the division is meant to be whole: i = 5
    // gives column 1 and row 1, so the centre (37.5, 37.5).
    const auto place = [](int i) { return ZxGePoint3d(12.5 + i % kSide * 25, 12.5 + i / kSide * 25, 0); };
    for (int i = 0; i < kSide * kSide; ++i) {
        const ZxGePoint3d at = place(i);
        ZxGiShadowParameters parameters = shadows(i % 3 == 0 ? 1 : 0, 1);
        // The remainder binds before the shift, so the sizes go 64, 128, 256, 512 along a row: i =
        // 5 gets 128.
        parameters.mapSize = uint16_t(64 << i % 4);
        // Captured by value, because the description runs while drawing, when the loop's locals
        // are gone.
        light<ZxGiSpotLightTraits>(kSpotLight, [=](auto& light) {
            light.setPosition(at + ZxGeVector3d(-10, 0, 20 + 30));
            light.setTargetLocation(at + ZxGeVector3d(0, 0, 30));
            light.setHotspotAndFalloff(0.8, 0.9);
            light.setShadowParameters(parameters);
            light.setIntensity(0.3);
        });
        // True for i = 0, 4, 8 and 12, the first column. The bulbs hang far above the roofs and
        // are faint, so they add shadow maps without washing out the spots' shadows.
        if (i % 4 == 0)
            light<ZxGiPointLightTraits>(kPointLight, [=](auto& light) {
                light.setPosition(at + ZxGeVector3d(0, 0, 300));
                light.setShadowParameters(parameters);
                light.setIntensity(0.02);
            });
        add({}, trueColor(0x606060), face(at.x - 12, at.y - 12, at.x + 12, at.y + 12, 30));
        // A strip 8 above the roof. The spot stands 20 above the roof and 10 to the left, so the
        // strip from -5 to -3 throws its shadow from about -1.7 to 1.7: onto the middle of the
        // roof, and not hidden under the strip when seen from above.
        add({}, trueColor(0x606060), face(at.x - 5, at.y - 4, at.x - 3, at.y + 4, 38));
    }
    draw();
    keep("many", frame());
    for (int i = 0; i < kSide * kSide; ++i) {
        // The middle lies in the strip's shadow and the point 4 to the right doesn't. Comparing
        // the two on the same roof makes the check independent of how much light the other lamps
        // add.
        const int x = int(place(i).x), y = int(place(i).y);
        EXPECT_LT(int(pixel(x, y) & 255), int(pixel(x + 4, y) & 255) - 12) << i;
    }
}

/// A disc in a picture throws a round shadow, however it comes to stand there.
TEST_P(Shadows, WhatIsClearThrowsNone) {
    constexpr int kPixels = 64;
    // The centre is 31.5 because pixels run from 0 to 63. Pixel (2, 31) is 29.5 from it and seen,
    // (0, 31) is 31.5 from it and clear.
    const auto isSeen = [](int x, int y) { return std::hypot(x - 31.5, y - 31.5) < 30; };
    // The same disc is made twice: here as an opacity map on a plain face, and further down as the
    // alpha of an image's pixels. Both must throw the round shadow, not that of their square.
    const std::wstring mask = picture("disc", kPixels, [&](int x, int y) { return isSeen(x, y) ? 0xFFFFFFu : 0u; });
    auto material = std::make_unique<Material>();
    material->attributes = {
        [&](ZxGiDrawableTraits& traits) { dynamic_cast<ZxGiMaterialTraits&>(traits).setOpacity(1, mapOf(mask)); }};
    add({}, trueColor(0x208020), face(5, 10, 45, 50, 60))
        ->setMaterialId(db.add(std::move(material), ZxDbObjectId())->objectId());
    std::vector<uint32_t> pixels;
    // Red and blue are equal in this colour, so it matches the face's colour whichever of them
    // comes first in a word.
    for (int i = 0; i < kPixels * kPixels; ++i)
        pixels.push_back(isSeen(i % kPixels, i / kPixels) ? 0xFF208020 : 0);
    const auto disc =
        std::make_shared<Imvo::Image>(pixels.data(), pixels.size() * 4, kPixels * 4, Imvo::Size{kPixels, kPixels},
                                      std::make_shared<Imvo::RgbModel>(1, 2));
    addImage(db, disc, {55, 10, 60}, {40, 0, 0}, {0, 40, 0})->setDisplayOptions(15);
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        // From height 60 the shadow moves 36 along y, so discs at 10 to 50 throw theirs to 46 to
        // 86. Seen from above, nearly all of it lies beside the discs.
        light.setLightDirection({0, 0.6, -1});
        light.setShadowParameters(shadows());
    });
    view->setView({50, 50, 300}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    EXPECT_LT(differencesToTraced("discs"), 250);
}

// One scene goes through a chain of changes, and after each the shadows must follow. Every step
// starts from what the last one left, so their order matters.
TEST_P(Shadows, FollowLightsCastersAndSettings) {
    // Straight from above: the table's shadow lies beside it.
    view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    // Read by reference in the light's description. Setting these does nothing until changed() has
    // the light described again.
    double slant = 2;
    bool on = true;
    Light* sun = light<ZxGiDistantLightTraits>(kDistantLight, [&](auto& light) {
        light.setLightDirection({slant, 0, -1});
        ZxGiShadowParameters parameters = shadows();
        parameters.shadowsOn = on;
        light.setShadowParameters(parameters);
    });
    // Compares green with that of a point near the floor's edge that stays lit throughout, so no
    // absolute brightness is assumed.
    const auto isDark = [&](int x, int y) { return int(pixel(x, y) >> 8 & 255) < int(pixel(50, 5) >> 8 & 255) - 20; };
    const auto expectDark = [&](bool left, bool right, const char* when) {
        draw();
        EXPECT_EQ(isDark(20, 50), left) << when;
        EXPECT_EQ(isDark(80, 50), right) << when;
    };
    expectDark(false, true, "first");
    // The table reaches from 30 to 70 and up to 30, so a slant of 2 moves the shadow of its top by
    // 60 to the right. With -2 it falls equally far to the left.
    slant = -2;
    sun->changed();
    expectDark(true, false, "light moved");
    // At height 8 and a slant of -2 the shadow moves by 16, from 95 to 99 down to 79 to 83. That
    // darkens the right-hand point at 80, while the table's own shadow stays on the left.
    Entity* roof = add({}, trueColor(0xC0C0C0), face(95, 40, 99, 60, 8));
    expectDark(true, true, "caster added");
    db.erase(roof->objectId());
    expectDark(true, false, "caster erased");
    on = false;
    sun->changed();
    expectDark(false, false, "switched off");
    on = true;
    sun->changed();
    expectDark(true, false, "switched on");
    Spanlet::global()->config()->setEntry(L"QUOR_FullShadows", false);
    // Nothing in the database has changed, so the view has to be told that its picture is out of
    // date.
    view->invalidate();
    expectDark(false, false, "not registered");
}

// Shadows that were updated step by step must equal, to the last bit, those drawn after the light
// itself has changed. This is done for each of three shadow types.
TEST_P(Shadows, OfEditedThingsAreThoseOfANewMap) {
    for (const int32_t type : {0, 1, 2}) {
        Light* sun = light<ZxGiDistantLightTraits>(kDistantLight, [=](auto& light) {
            light.setLightDirection({0.7, 0.4, -1});
            light.setShadowParameters(shadows(type, 3));
        });
        draw();
        Entity* roof = add({}, trueColor(0x60C060), face(5, 40, 25, 60, 20));
        draw();
        // Adding one thing and erasing another before a single draw makes both edits arrive
        // together; the roof's shadow has to go while the post's appears.
        Entity* post = add({}, trueColor(0x6060C0), box({80, 10, 0}, {84, 14, 15}));
        db.erase(roof->objectId());
        draw();
        const std::vector<uint32_t> edited = frame();
        // Reporting the light as changed, with the same description, is what asks for its shadows
        // anew. The scene stays as it was, so any difference comes from the updates.
        sun->changed();
        draw();
        keep(("edited-" + std::to_string(type)).c_str(), edited);
        EXPECT_EQ(different(edited, frame(), 0), 0) << type;
        // The next type has to start from the scene without these, or its light would be one of
        // two.
        db.erase(post->objectId());
        db.erase(sun->objectId());
    }
}

// The same two lamps are added twice, in opposite order and with other draws between, so their
// maps may end up in other places. The picture mustn't tell which.
TEST_P(Shadows, OfLampsAreTheSameWhereverTheirMapsLie) {
    const auto spot = [&](const ZxGePoint3d& at) {
        return light<ZxGiSpotLightTraits>(kSpotLight, [=](auto& light) {
            light.setPosition(at);
            light.setTargetLocation({50, 50, 0});
            light.setHotspotAndFalloff(1.2, 1.5);
            light.setIntensity(0.4);
            light.setShadowParameters(shadows());
        });
    };
    // Beside its large map those of the lamps share a layer.
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setIntensity(0.1);
        light.setLightDirection({0, 0, -1});
        light.setShadowParameters(shadows());
    });
    add({}, trueColor(0x6060C0), box({80, 10, 0}, {84, 14, 15}));
    // A close view of 20 by 20 units beside the post, where a shift in a lamp's shadow would cover
    // many pixels.
    view->setView({90, 12, 200}, {90, 12, 0}, {0, 1, 0}, 20, 20, ZxGsView::kParallel);
    const ZxGePoint3d left(10, 20, 90), right(90, 30, 80);
    Light* lamps[] = {spot(left), spot(right)};
    draw();
    const std::vector<uint32_t> first = frame();
    for (Light* lamp : lamps)
        db.erase(lamp->objectId());
    // The first draw in here shows the scene with both lamps gone, the second with only the right
    // one. The left one is added last and is drawn after the loop, so the lamps come one by one
    // and in reverse.
    for (const ZxGePoint3d& at : {right, left}) {
        draw();
        spot(at);
    }
    draw();
    keep("lamps", first);
    EXPECT_EQ(different(first, frame(), 1), 0);
}

// First a stray face a million units away is added, then the scene is rebuilt far from the origin
// at three scales. Each picture must match the one taken near the origin.
TEST_P(Shadows, AreTheSameFarAwayAndBesideStrayThings) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    draw();
    const std::vector<uint32_t> here = frame();
    // The map's pixels may lie a little differently along the shadow's edges.
    constexpr int kMost = 20;
    add({}, face(1e6, 1e6, 1e6 + 10, 1e6 + 10));
    draw();
    EXPECT_LT(different(here, frame(), 20), kMost);
    const ZxGeVector3d far(5e6, 4e6, 0);
    for (const double scale : {1.0, 0.001, 1000.0}) {
        // Scaled first, then moved: at 1000 the point (50, 50, 10) comes to (5050000, 4050000,
        // 10000). At 0.001 the whole house is 0.1 wide, while single-precision numbers near 5
        // million are 0.5 apart, so positions rounded to them too early would collapse.
        const ZxGeMatrix3d place = ZxGeMatrix3d::translation(far) * ZxGeMatrix3d::scaling(scale, scale, scale);
        Entity* house = add({}, script::pushTransform(place), trueColor(0xC0C0C0), face(0, 0, 100, 100),
                            trueColor(0xE04020), box({30, 30, 10}, {70, 70, 30}), script::popTransform());
        const ZxGePoint3d target = place * ZxGePoint3d(50, 50, 10);
        // Distance, height and field grow with the house, so the picture ought to be the same at
        // each scale.
        view->setView(target + ZxGeVector3d(60, -120, 110) * scale, target, ZxGeVector3d(0, 0, 1), 110 * scale,
                      110 * scale, ZxGsView::kPerspective);
        draw();
        keep(("far-" + std::to_string(scale)).c_str(), frame());
        EXPECT_LT(different(here, frame(), 20), kMost) << scale;
        db.erase(house->objectId());
    }
}

// The eye is at height 10, and a vast slope reaches up to 9 or to 11, so that the eye lies just
// outside or just within the height of the whole scene. The shadow of the small box must hardly
// care.
TEST_P(Shadows, AreThereWhenTheEyeIsWithinTheScene) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    add({}, trueColor(0x6060C0), box({13, 13, 0}, {15, 15, 1}));
    view->setView({15, 15, 10}, {15, 15, 0}, {0, 1, 0}, 8, 8, ZxGsView::kPerspective);
    // From far below what is seen to beside it, there up to below the eye or above it.
    const auto frameWith = [&](double top) {
        // At y = 15 the slope is still about 21 below the floor for either top, so it is hidden
        // and can only affect the picture through the extent of what is drawn.
        Entity* slope =
            add({}, trueColor(0x60C060), ::script::polygon({{-900, -900, -50}, {1000, -900, -50}, {1000, 1000, top}}));
        draw();
        db.erase(slope->objectId());
        return frame();
    };
    const std::vector<uint32_t> outside = frameWith(9), within = frameWith(11);
    keep("outside", outside);
    keep("within", within);
    EXPECT_LT(different(outside, within, 60), 20);
}

// Two cubes of one colour, the second far out of the picture. Drawn together they span a huge box,
// and the shadow of the near one mustn't become coarser for it.
TEST_P(Shadows, AreAsSharpAmongThingsDrawnTogether) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    view->setView({15, 15, 60}, {15, 15, 0}, {0, 1, 0}, 25, 25, ZxGsView::kPerspective);
    const auto cube = [](const ZxGePoint3d& corner) {
        return [=](auto&, auto& geometry) { geometry.box(corner, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}); };
    };
    add({}, trueColor(0x6060C0), cube({13, 13, 0}));
    Entity* far = add({}, trueColor(0x6060C0), cube({900, 900, -300}));
    draw();
    const std::vector<uint32_t> together = frame();
    keep("together", together);
    far->world.push_back(::script::marker(3)); // now it is drawn by itself
    // The marker was put straight into the entity's content, so the change has to be reported
    // before it shows.
    far->changed();
    draw();
    keep("apart", frame());
    EXPECT_EQ(different(together, frame(), 8), 0);
}

// A site outline 18000 wide and a polygon on a layer that is off both surround a small scene.
// Neither has a shadow to throw, so neither may cost the small box its sharp one.
TEST_P(Shadows, AreAsSharpWithinLinesAroundTheSiteAndBesideWhatIsOff) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    view->setView({15, 15, 60}, {15, 15, 0}, {0, 1, 0}, 25, 25, ZxGsView::kPerspective);
    add({}, trueColor(0xC0C0C0), face(0, 0, 30, 30));
    add({}, trueColor(0x6060C0), box({13, 13, 0}, {15, 15, 4}));
    draw();
    const std::vector<uint32_t> alone = frame();
    keep("alone", alone);
    const auto site = [](double z) {
        return std::vector<ZxGePoint3d>{{-9000, -9000, z}, {9000, -9000, z}, {9000, 9000, z}, {-9000, 9000, z}};
    };
    ZxDbLayerTableRecord* off = db.addLayer(L"Off");
    off->setOff(true);
    add({}, ::script::polygon(site(-2)))->setLayerId(off->objectId());
    // The remainder closes the outline: the line for i = 3 runs from corner 3 back to corner 0.
    for (int i = 0; i < 4; ++i)
        add({}, ::script::line(site(-1)[size_t(i)], site(-1)[size_t(i + 1) % 4]));
    draw();
    keep("on-its-site", frame());
    EXPECT_LT(different(alone, frame(), 60), 10);
}

// The picture of a view reached through interactive movement must equal that of the same view
// drawn at rest, bit for bit, whatever was simplified on the way.
TEST_P(Shadows, AreAsSharpAsEverOnceTheViewRests) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    add({}, trueColor(0x808080), face(-400, -400, 400, 400));
    const auto look = [&](double aside) {
        view->setView({aside, -60, 60}, {50, 50, 0}, {0, 0, 1}, 60, 60, ZxGsView::kPerspective);
    };
    look(110);
    draw();
    const std::vector<uint32_t> rested = frame();
    // Moves away first, so that shadows left from the reference picture can't make the end come
    // out right by themselves.
    look(-10);
    draw();
    view->beginInteractivity(10);
    // Twelve frames, the last at 110, which is just the view that was kept as the reference.
    for (int aside = 0; aside <= 110; aside += 10) {
        look(aside);
        draw();
    }
    view->endInteractivity();
    draw();
    EXPECT_EQ(different(rested, frame(), 0), 0);
}

TEST_P(Shadows, EntitiesSayWhetherTheyCastAndReceiveThem) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({-0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    const auto shadowFlags = [](uint32_t flags) {
        return [flags](ZxGiSubEntityTraits& traits, auto&) { traits.setShadowFlags(flags); };
    };
    // Two plates over the floor's left and right: one throws no shadow, and one on which none falls.
    constexpr uint32_t kCastsNone = 1, kReceivesNone = 2;
    add({}, trueColor(0x40C0E0), shadowFlags(kCastsNone), box({5, 5, 30}, {25, 25, 34}));
    add({}, trueColor(0x40E060), shadowFlags(kReceivesNone), box({5, 40, 1}, {28, 90, 3}));
    EXPECT_LT(differencesToTraced("flags"), 250);
}

// Checks the style's shadow mode and exposure in the window, then the viewport's exposure in
// traced pictures. Both objects read the same struct, and whichever depends on a changed value
// must be reported as changed.
TEST_P(Shadows, SceneStylesChooseShadowsAndExposure) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    struct {
        double exposure = 4;
        uint32_t shadowMode = 2;
        bool traced = false;
    } wanted;
    auto style = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    style->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        auto& scene = dynamic_cast<ZxGiSceneStyleTraits&>(traits);
        ZxGiPhotographicExposureParameters exposure;
        exposure.setExposure(wanted.exposure);
        scene.setExposure(exposure);
        // Exposure 4 counts as the neutral value here, so the style leaves exposure off for it.
        // When the traced flag is set, the style steps back and the viewport's tone operator takes
        // over.
        scene.setExposureEnabled(!wanted.traced && wanted.exposure != 4);
        scene.setFullShadowMode(wanted.shadowMode);
        return uint32_t(0);
    };
    ZxDbObject* styleObject = db.add(std::move(style), ZxDbObjectId());
    auto viewport = std::make_unique<ZxDbDrawn<ZxDbViewport>>();
    viewport->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        // Hides the fixture's settings within this callback; the traced pictures further down use
        // the fixture's.
        auto& settings = dynamic_cast<ZxGiViewportTraits&>(traits);
        settings.setDefaultLightingOn(false);
        settings.setSceneStyle(styleObject->objectId());
        ZxGiPhotographicExposureParameters exposure;
        exposure.setActive(wanted.traced);
        exposure.setExposure(wanted.exposure);
        settings.setToneOperatorParameters(exposure);
        return uint32_t(0);
    };
    ZxDbObject* viewportObject = db.add(std::move(viewport), db.paperSpace());
    // Links the view to the viewport object, through which the scene style is found.
    view->clientViewInfo()->viewportObjectId = viewportObject->objectId();
    const auto brightness = [](const std::vector<uint32_t>& words) {
        double sum = 0;
        // Sums green alone, which is enough to compare pictures of the same scene.
        for (const uint32_t word : words)
            sum += word >> 8 & 255;
        return sum;
    };
    draw();
    const double shadowed = brightness(frame());
    wanted.shadowMode = 0;
    styleObject->changed();
    draw();
    const double plain = brightness(frame());
    EXPECT_GT(plain, shadowed * 1.05);
    wanted.exposure = 5;
    styleObject->changed();
    draw();
    // One step more of exposure halves the light, so going from 4 to 5 must leave half, give or
    // take 2 percent of the whole.
    EXPECT_NEAR(brightness(frame()), plain / 2, plain / 50);

    const auto traced = [&] {
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        EXPECT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        return brightness(words(image));
    };
    // Taken while the tone operator is inactive, though the style already has exposure 5 switched
    // on. The halving below must come from the tone operator alone.
    const double before = traced();
    wanted.traced = true;
    styleObject->changed();
    viewportObject->changed();
    EXPECT_NEAR(traced(), before / 2, before / 20);
}

TEST_P(Shadows, BrightnessReachesLampsInTracedPictures) {
    light<ZxGiPointLightTraits>(kPointLight, [](auto& light) {
        light.setPosition({50, 50, 90});
        // The lamp hangs 90 above the floor, so dividing by the squared distance leaves 1500 right
        // beneath it.
        light.setPhysicalIntensity(1500.0 * 90 * 90);
    });
    double brightness = 0;
    auto viewport = std::make_unique<ZxDbDrawn<ZxDbViewport>>();
    viewport->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        dynamic_cast<ZxGiViewportTraits&>(traits).setDefaultLightingOn(false);
        dynamic_cast<ZxGiViewportTraits&>(traits).setBrightness(brightness);
        return uint32_t(0);
    };
    ZxDbObject* object = db.add(std::move(viewport), db.paperSpace());
    view->clientViewInfo()->viewportObjectId = object->objectId();
    const auto floor = [&] {
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        EXPECT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        // Picks one pixel of floor by row times width plus column, and its green.
        return int(words(image)[size_t(kSize - 20) * kSize + kSize / 2] >> 8 & 255);
    };
    const int before = floor();
    brightness = -5;
    object->changed();
    // A brightness of -5 is expected to halve what the lamp gives, within an eighth of the first
    // value.
    EXPECT_NEAR(floor(), before / 2, before / 8);
}

TEST_P(Shadows, LampsSpreadAsTheirFileSays) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "downlight.ies";
    // The stream is a temporary, so the file is written out and closed at the end of this
    // statement, before the light can read it. Its table gives 1500 at 0 and 15 degrees from the
    // axis and nothing at 30 and 90.
    std::ofstream(file) << "TILT=NONE\n1 -1 1 4 1 1 2 0 0 0\n1 1 100\n0 15 30 90\n0\n1500 1500 0 0\n";
    light<ZxGiWebLightTraits>(kWebLight, [&](auto& light) {
        light.setPosition({50, 50, 90});
        light.setHasTarget(true);
        // Points the axis straight down. From a height of 90, full light then reaches about 24
        // from the middle and ends at about 52, which is why the second pixel must be far darker
        // than the first.
        light.setTargetLocation({50, 50, 0});
        light.setWebFile(file.wstring());
        light.setPhysicalIntensity(1500.0 * 90 * 90);
    });
    draw();
    EXPECT_GT(int(pixel(50, 28) >> 8 & 255), int(pixel(8, 28) >> 8 & 255) + 100);
}

TEST_P(Shadows, FloorsMirrorAndCornersAreDarker) {
    bool mirrors = false, shades = false;
    auto style = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    style->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        auto& scene = dynamic_cast<ZxGiSceneStyleTraits&>(traits);
        scene.setReflectionPlane(mirrors, 0.1);
        scene.setAmbientOcclusion(shades);
        return uint32_t(0);
    };
    ZxDbObject* styleObject = db.add(std::move(style), ZxDbObjectId());
    auto viewport = std::make_unique<ZxDbDrawn<ZxDbViewport>>();
    viewport->onSetAttributes = [&](ZxGiDrawableTraits& traits) {
        dynamic_cast<ZxGiViewportTraits&>(traits).setSceneStyle(styleObject->objectId());
        return uint32_t(0);
    };
    view->clientViewInfo()->viewportObjectId = db.add(std::move(viewport), db.paperSpace())->objectId();
    add({}, trueColor(0xE02020), box({40, 60, 0}, {60, 80, 40}));
    view->setView({50, -100, 25}, {50, 50, 10}, {0, 0, 1}, 90, 90, ZxGsView::kPerspective);
    draw();
    std::vector<uint32_t> plain = frame();
    // Counts against whatever plain holds at the time, since it is captured by reference;
    // assigning a new frame to it moves the baseline.
    const auto changed = [&](bool mirror, bool shade) {
        mirrors = mirror;
        shades = shade;
        styleObject->changed();
        draw();
        keep(("floor" + std::to_string(mirror) + std::to_string(shade)).c_str(), frame());
        return different(plain, frame(), 8);
    };
    EXPECT_GT(changed(true, false), 200);
    EXPECT_GT(changed(false, true), 50);
    // Switching both off must bring back the first picture exactly. It also leaves the style
    // neutral for the new baseline taken below.
    EXPECT_EQ(changed(false, false), 0);
    // A lawn has no corners, however flat it is seen.
    add({}, trueColor(0x60C040), [](auto&, auto& geometry) {
        constexpr int kPoints = 40;
        std::vector<ZxGePoint3d> net;
        for (int i = 0; i < kPoints * kPoints; ++i) {
            // Points are 10 apart, x from -150 to 240 and y from -90 to 300, with heights between
            // -1 and 3. The slopes are gentle, so seen from a height of 8 nothing should be taken
            // for a corner.
            const double x = i % kPoints * 10 - 150, y = i / kPoints * 10 - 90;
            net.push_back({x, y, 1 + 2 * std::sin(x / 30) * std::cos(y / 27)});
        }
        geometry.mesh(kPoints, kPoints, net.data(), nullptr, nullptr, nullptr, true);
    });
    view->setView({50, -100, 8}, {50, 0, 2}, {0, 0, 1}, 60, 60, ZxGsView::kPerspective);
    draw();
    plain = frame();
    EXPECT_LT(changed(false, true), 100);
}

/// Rounding shows pixels of what is turned away behind a crest; from below all is dark.
TEST_P(Shadows, GroundInTheSunIsBrightUpToItsCrests) {
    const ZxGePoint3d place(5000, 0, 0);
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) { light.setLightDirection({0, 0, -1}); });
    Entity* const ground = add({});
    // White, so that pixels showing no ground don't count as dark.
    device->setBackgroundColor(0xFFFFFFFF);
    ZxGeMatrix3d mirror;
    // Turns x into 10000 - x, which leaves the place at 5000 where it is and swaps 4990 with 5010.
    // The ground covers the same area, but its triangles run the other way round.
    mirror(0, 0) = -1;
    mirror(0, 3) = 2 * place.x;
    for (const bool isSmooth : {false, true})
        for (const bool isMirrored : {false, true}) {
            change(ground, [&](Entity& entity) {
                entity.world = {
                    trueColor(0xC0C0C0), script::pushTransform(isMirrored ? mirror : ZxGeMatrix3d()),
                    [=](auto&, auto& geometry) {
                        constexpr int kPoints = 41;
                        std::vector<ZxGePoint3d> net;
                        std::vector<int32_t> faces;
                        for (int i = 0; i < kPoints * kPoints; ++i) {
                            const int column = i % kPoints, row = i / kPoints;
                            const double x = column * 3 - 60, y = row * 3;
                            net.push_back(place + ZxGeVector3d(x, y, 1.5 * std::sin(x / 9) * std::cos(y / 8)));
                            // The last column and row start no cell. Each cell gives two
                            // triangles, each led by its number of corners: i = 0 yields 3, 0, 1,
                            // 42 and 3, 0, 42, 41.
                            if (column + 1 < kPoints && row + 1 < kPoints)
                                faces.insert(faces.end(),
                                             {3, i, i + 1, i + kPoints + 1, 3, i, i + kPoints + 1, i + kPoints});
                        }
                        if (isSmooth)
                            geometry.mesh(kPoints, kPoints, net.data(), nullptr, nullptr, nullptr, true);
                        else
                            geometry.shell(uint32_t(net.size()), net.data(), uint32_t(faces.size()), faces.data(),
                                           nullptr, nullptr, nullptr, nullptr, false);
                    },
                    script::popTransform()};
            });
            // The ground stays within 1.5 of zero, so the eye is clear of it by at least 2, above
            // or below.
            for (const double height : {3.5, -3.5}) {
                view->setView(place + ZxGeVector3d(0, -2, height), place + ZxGeVector3d(0, 18, height * 0.7), {0, 0, 1},
                              15, 15, ZxGsView::kPerspective);
                draw();
                const std::vector<uint32_t> shown = frame();
                const auto dark = std::ranges::count_if(shown, [](uint32_t word) { return (word & 255) < 100; });
                EXPECT_TRUE(height > 0 ? dark == 0 : dark > 2000)
                    << isSmooth << isMirrored << ' ' << height << ' ' << dark;
            }
        }
}

/// Whichever way their triangles run.
TEST_P(Shadows, SurfacesAreLitOnTheSideThatIsSeen) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) { light.setLightDirection({0, 0, -1}); });
    Entity* const surface = add({});
    constexpr double kAway = 5000;
    // Each row is a profile along y with its heights, extruded from -30 to 30 in x. It is bright
    // when the eye is on the upper side of the surface at the place, even if the eye is lower than
    // that place. In "ground from its side" the slope is 0.2, so the eye at (-9, -0.1) gives 0.2 *
    // 9 - 0.1 = 1.7, above the surface; the ceiling's gives 1.8 - 4, below it.
    const struct {
        const char* name;
        std::vector<ZxGePoint2d> heights; ///< from front to back
        ZxGePoint2d eye, place;           ///< likewise
        bool isBright;
    } rows[]{{"ground", {{-40, 0}, {-20, 4}, {0, 0}, {20, 4}, {40, 0}}, {-9, 4}, {-30, 2}, true},
             {"ground from its side", {{-40, 0}, {-20, 4}, {0, 0}, {20, 4}, {40, 0}}, {-9, -0.1}, {-30, 2}, true},
             {"a ceiling", {{-40, 0}, {-20, 4}, {0, 0}, {20, 4}, {40, 0}}, {-9, -4}, {-30, 2}, false},
             {"a hill from the valley", {{-40, 0}, {-20, 5}, {0, 3}, {20, 5}, {40, 0}}, {-9, -1}, {-30, 2.5}, true},
             {"a roof from the street", {{-10, 0}, {0, 4}, {10, 0}}, {-9, -1}, {-5, 2}, true},
             {"a tray", {{-22, 2}, {-20, 0}, {20, 0}, {22, 2}}, {-9, 2}, {-21, 1}, false}};
    for (const auto& row : rows)
        for (const bool isTurned : {false, true})
            for (const double mirror : {1, -1}) {
                change(surface, [&](Entity& entity) {
                    std::vector<ZxGePoint3d> points;
                    std::vector<int32_t> faces;
                    for (const ZxGePoint2d& p : row.heights) {
                        const int i = int(points.size());
                        points.insert(points.end(), {{-30, p.x + kAway, p.y}, {30, p.x + kAway, p.y}});
                        // Each profile point after the first closes a quad with the one before.
                        // For i = 2 it is 4, 0, 1, 3, 2, or turned 4, 0, 2, 3, 1.
                        if (i > 0)
                            faces.insert(faces.end(), {4, i - 2, isTurned ? i : i - 1, i + 1, isTurned ? i - 1 : i});
                    }
                    entity.world = {trueColor(0xC0C0C0), script::pushTransform(ZxGeMatrix3d::scaling(mirror, 1, 1)),
                                    [=](auto&, auto& geometry) {
                                        // The normals all point up, whatever the slope or the
                                        // order of corners, so the lit side can't be told from the
                                        // order of corners alone.
                                        const std::vector<ZxGeVector3d> up(points.size(), ZxGeVector3d::kZAxis);
                                        ZxGiVertexData normals;
                                        normals.setNormals(up.data());
                                        geometry.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()),
                                                       faces.data(), nullptr, nullptr, &normals, nullptr, false);
                                    },
                                    script::popTransform()};
                });
                const ZxGePoint3d place(0, row.place.x + kAway, row.place.y);
                view->setView(place + ZxGeVector3d(0, row.eye.x, row.eye.y) * 10, place, {0, 0, 1}, 2, 2,
                              ZxGsView::kParallel);
                draw();
                EXPECT_EQ((pixel(kSize / 2, kSize / 2) & 255) > 100, row.isBright)
                    << row.name << ' ' << isTurned << ' ' << mirror;
            }
}

// The edges are drawn without the light, then with it and its large shadow map, then with it
// switched off. The last picture must be the first again.
TEST_P(Shadows, LeaveTheEdgesOfRoundThingsAsTheyAre) {
    add({}, trueColor(0xC08040), [](auto&, auto& geometry) { geometry.sphere({50, 50, 20}, 20); });
    ZxGiVisualStyle style(ZxGiVisualStyle::kRendered);
    style.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    view->setVisualStyle(style);
    view->setView({50, -600, 400}, {50, 50, 0}, {0, 0, 1}, 300, 300, ZxGsView::kPerspective);
    draw();
    const std::vector<uint32_t> before = frame();
    bool on = true;
    Light* sun = light<ZxGiDistantLightTraits>(kDistantLight, [&](auto& light) {
        light.setOn(on);
        light.setLightDirection({0.7, 0.4, -1});
        ZxGiShadowParameters parameters = shadows();
        parameters.mapSize = 4096;
        light.setShadowParameters(parameters);
    });
    draw();
    on = false;
    sun->changed();
    draw();
    EXPECT_EQ(different(before, frame(), 8), 0);
}

TEST_P(Shadows, HideBehindWhatThrowsThemFromWhereTheSunIs) {
    // Whatever lies before, behind and within the bodies is seen as without shadows.
    const auto seeThrough = [](ZxGiSubEntityTraits& traits, auto&) {
        traits.setTransparency(ZxCmTransparency(0x02000080));
    };
    add({}, trueColor(0x4060E0), box({60, 20, 5}, {95, 60, 20}));
    add({}, trueColor(0x40C040), seeThrough, box({20, 20, 20}, {50, 50, 45}));
    add({}, trueColor(0x000000), script::line({0, 50, 35}, {100, 50, 15}), script::line({10, 10, 1}, {90, 90, 1}));
    add({}, trueColor(0xE0E040), box({5, 60, -10}, {60, 95, 15}));
    const ZxGeVector3d down(-0.4, 0.7, -0.9);
    // Looks along the light's direction without perspective, so each shadow lies exactly behind
    // what throws it. Switching shadows on may then hardly change the picture, and what does
    // change would be bodies shadowing themselves or the lines and the clear box being darkened.
    view->setView(ZxGePoint3d(50, 50, 10) - down * 100, {50, 50, 10}, {0, 0, 1}, 60, 60, ZxGsView::kParallel);
    bool on = false;
    Light* sun = light<ZxGiDistantLightTraits>(kDistantLight, [&](auto& light) {
        light.setLightDirection(down);
        ZxGiShadowParameters parameters = shadows();
        parameters.shadowsOn = on;
        light.setShadowParameters(parameters);
    });
    draw();
    const std::vector<uint32_t> before = frame();
    on = true;
    sun->changed();
    draw();
    keep("plain", before);
    keep("shadowed", frame());
    EXPECT_LT(different(before, frame(), 30), 100);
}

TEST_P(Shadows, FallIntoPicturesFromBesideThem) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        // From its top at 30 the table's shadow moves by 27 each way, so its corner (30, 70) falls
        // on (3, 97), inside the small view that follows. The table itself is out of that picture.
        light.setLightDirection({-0.9, 0.9, -1}); // the table's shadow ends in a corner of the floor
        light.setShadowParameters(shadows());
    });
    draw();
    // The first window has already drawn another view, and this one starts with the close view.
    // Both must then show the same shadow, so nothing may depend on what a window drew before.
    OtherWindow near(kernel, db, model);
    near.view->setVisualStyle(ZxGiVisualStyle(8));
    for (ZxGsView* in : {view, near.view})
        in->setView({5, 95, 100}, {5, 95, 0}, {0, 1, 0}, 10, 10, ZxGsView::kParallel);
    near.draw();
    draw();
    // Makes sure that there is a shadow at all; two windows that both lack it would also agree.
    EXPECT_LT(pixel(80, 20) & 0xFF, (pixel(10, 90) & 0xFF) / 2) << "no shadow";
    EXPECT_LT(different(frame(), near.frame(), 20), 10);
}

// Letters float above a floor. The look changes to one with edges and back, and the last picture
// must equal the first exactly, so the edged look may leave nothing behind that throws a shadow.
TEST_P(Shadows, TextsThrowNoneInAnyLook) {
    light<ZxGiDistantLightTraits>(kDistantLight, [](auto& light) {
        light.setLightDirection({0.7, 0.4, -1});
        light.setShadowParameters(shadows());
    });
    add({}, face(0, 0, 100, 100), [](auto&, auto& geometry) {
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", false, false, 0, kPitchVariable, kFamilySwiss);
        style.setTextSize(30);
        geometry.text({10, 10, 40}, {0, 0, 1}, {1, 0, 0}, L"Ab7", -1, false, style);
    });
    draw();
    const std::vector<uint32_t> before = frame();
    ZxGiVisualStyle edged(ZxGiVisualStyle::kRendered);
    edged.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    for (const ZxGiVisualStyle& look : {edged, ZxGiVisualStyle(ZxGiVisualStyle::kRendered)}) {
        view->setVisualStyle(look);
        draw();
    }
    EXPECT_EQ(different(before, frame(), 0), 0);
}

// Runs each test twice, with the parameter false and true.
INSTANTIATE_TEST_SUITE_P(Threading, Shadows, testing::Bool());

} // namespace
