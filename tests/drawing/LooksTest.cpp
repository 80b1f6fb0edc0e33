#include "drawing/DrawingFixture.h"

#include "host/ZxDbPolyline.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVisualStyleTraits.h"

#include <numbers>
#include <set>

namespace {

struct Looks : DrawingFixture {
    static int red(uint32_t c) { return int(c >> 16 & 255); }
    static int blue(uint32_t c) { return int(c & 255); }
    int count(uint32_t color) const {
        const std::vector<uint32_t> picture = frame();
        return int(std::ranges::count_if(picture, [=](uint32_t c) { return (c & 0xFFFFFF) == color; }));
    }
};

} // namespace

TEST_P(Looks, stylesWithStripesShowThem) {
    ZxGiVisualStyle style(8);
    style.setTrait(0, 4);
    style.setTrait(59, 7.0);
    style.setTrait(61, ZxCmColor(255, 0, 0));
    style.setTrait(62, ZxCmColor(0, 0, 255));
    const auto shown = [&] { return std::pair(count(kRed), count(kBlue)); };
    add({}, trueColor(kGreen), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 40); });
    for (const int level : {2, 0}) {
        style.setTrait(1, level);
        view->setVisualStyle(style);
        draw();
        EXPECT_GT(shown().first, 300) << level;
        EXPECT_GT(shown().second, 300) << level;
    }
}

TEST_P(Looks, plainWireframesAreStylesToo) {
    auto* style = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), ZxDbObjectId());
    style->attributes = {
        [](ZxGiDrawableTraits& traits) { static_cast<ZxGiVisualStyleTraits&>(traits).setStyle(ZxGiVisualStyle(2)); }};
    const auto plain = [id = style->objectId()](ZxGiSubEntityTraits& traits, auto&) { traits.setVisualStyle(id); };
    add({}, trueColor(kGreen), face(10, 10, 40, 40));
    add({}, trueColor(kGreen), plain, face(60, 10, 90, 40));
    ZxGiVisualStyle red(8);
    red.setTrait(2, 3);
    red.setTrait(6, ZxCmColor(255, 0, 0));
    view->setVisualStyle(red);
    draw();
    EXPECT_GT(Looks::red(pixel(25, 25)), 200);
    EXPECT_EQ(pixel(75, 25), kGreen) << "the entity's own style";
    view->setVisualStyleId(style->objectId());
    draw();
    EXPECT_EQ(pixel(25, 25), kGreen) << "the view's new style";
}

TEST_P(Looks, facesThatStandForFillsAndLinesKeepTheirColors) {
    ZxGiVisualStyle red(8);
    red.setTrait(2, 3);
    red.setTrait(6, ZxCmColor(255, 0, 0));
    view->setVisualStyle(red);
    const auto flags = [](uint32_t value) {
        return [value](ZxGiSubEntityTraits& traits, auto&) { traits.setDrawFlags(value); };
    };
    add({}, trueColor(kBlue), flags(0), face(0, 10, 30, 40), flags(0x8), face(35, 10, 65, 40), flags(0x10),
        face(70, 10, 100, 40));
    draw();
    EXPECT_GT(Looks::red(pixel(15, 25)), 200);
    for (int x : {50, 85}) {
        EXPECT_EQ(Looks::red(pixel(x, 25)), 0) << x;
        EXPECT_GT(blue(pixel(x, 25)), 200) << x;
    }
}

TEST_P(Looks, halosLeaveGapsAroundTheEdgesOfBodies) {
    ZxGiVisualStyle style(8);
    style.setTrait(7, 2);
    style.setTrait(14, 0x18);
    style.setTrait(15, ZxCmColor(0, 0, 255));
    style.setTrait(22, 20);
    view->setVisualStyle(style);
    add({}, trueColor(kGreen), script::line({0, 50.5, -5}, {99, 50.5, -5}));
    add({}, trueColor(kRed), // falls to the right
        script::shell({{40, 20, 0}, {80, 20, -15}, {80, 80, -15}, {40, 80, 0}}, {4, 0, 1, 2, 3}));
    draw();
    EXPECT_EQ(pixel(30, 50), kGreen);
    EXPECT_EQ(pixel(37, 50), kBackground);
    EXPECT_TRUE(pixel(39, 50) == kBlue || pixel(40, 50) == kBlue);
    for (int x = 42; x < 78; ++x)
        EXPECT_GT(red(pixel(x, 30)), 100) << x;
}

TEST_P(Looks, edgesTakeTheWeightOfLines) {
    ZxGiVisualStyle style(8);
    style.setTrait(7, 2);
    style.setTrait(14, 8);
    style.setTrait(15, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    const auto heavy = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(100); };
    Entity* entity = add({}, trueColor(kRed), heavy, face(30, 30, 70, 70));
    draw();
    const int thin = count(kBlue);
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    draw();
    EXPECT_GT(count(kBlue), 2 * thin);
    change(entity, [](Entity& e) { e.world.erase(e.world.begin() + 1); });
    draw();
    EXPECT_EQ(count(kBlue), thin);
}

TEST_P(Looks, whatHasNoEdgesShowsInEveryStyle) {
    ZxGiTextStyle letters;
    letters.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
    letters.setTextSize(40);
    add({}, trueColor(kGreen), [&](auto&, auto& geometry) {
        geometry.text({10, 60, 0}, {0, 0, 1}, {1, 0, 0}, L"II", -1, false, letters);
    });
    add({}, trueColor(kRed), script::fill(kFillAlways), script::circle({20, 20, 0}, 10));
    auto band = std::make_unique<ZxDbPolyline>();
    band->vertices = {{{40, 20}, 0, 10, 10}, {{90, 20}, 0, 10, 10}};
    db.addEntity(std::move(band), db.addLayer(L"Blue", ZxCmEntityColor(0xC20000FF))->objectId());
    const ZxGePoint3d middle(50, 50, 0);
    for (const int tilt : {0, 60}) {
        view->setView(middle + ZxGeVector3d(tilt, 0, 100), middle, ZxGeVector3d(0, 1, 0), kSize, kSize,
                      ZxGsView::kParallel);
        for (const auto& [property, value] : {std::pair(2, 1), {2, 2}, {0, 0}, {0, 1}}) {
            SCOPED_TRACE(std::to_string(tilt) + " " + std::to_string(property) + " " + std::to_string(value));
            ZxGiVisualStyle style(8);
            style.setTrait(7, 2);
            style.setTrait(property, value);
            view->setVisualStyle(style);
            draw();
            EXPECT_GT(count(kGreen), 100) << "letters are not shaded";
            const std::vector<uint32_t> picture = frame();
            const auto seen = [&](int shift) {
                return std::ranges::count_if(picture, [=](uint32_t c) { return (c >> shift & 255) > 100; });
            };
            EXPECT_GT(seen(16), 100) << "disc";
            EXPECT_GT(seen(0), 100) << "band";
            style.setTrait(3, 1);
            style.setTrait(4, 0.5);
            view->setVisualStyle(style);
            draw();
            EXPECT_GT(count(kGreen), 100) << "letters are not seen through";
        }
    }
}

TEST_P(Looks, gradientsRunThroughTheirColors) {
    const auto area = [](uint32_t kind, double angle, uint8_t alpha) {
        return [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            ZxGiGradientFill fill;
            ZxArray<ZxCmColor> colors;
            colors.append(ZxCmColor(255, 0, 0));
            colors.append(ZxCmColor(0, 0, 255));
            fill.setGradient(kind, angle, 0, colors);
            traits.setTransparency(ZxCmTransparency(0x02000000 | alpha));
            traits.setFill(&fill);
            script::boundary({{20, 20}, {80, 20}, {80, 80}, {20, 80}})(traits, geometry);
            traits.setFill(nullptr);
        };
    };
    Entity* entity = add({}, trueColor(kGreen), area(0, 0, 255));
    draw();
    EXPECT_GT(red(pixel(22, 50)), 230);
    EXPECT_NEAR(red(pixel(50, 50)), 127, 8);
    EXPECT_GT(blue(pixel(77, 50)), 230);
    change(entity, [&](Entity& e) { e.world = {area(0, std::numbers::pi / 2, 255)}; });
    draw();
    EXPECT_NEAR(red(pixel(22, 50)), 127, 8);
    EXPECT_GT(red(pixel(50, 22)) + blue(pixel(50, 22)), 230);
    EXPECT_GT(std::abs(red(pixel(50, 22)) - red(pixel(50, 77))), 200);
    change(entity, [&](Entity& e) { e.world = {area(0, 0, 128)}; });
    draw();
    EXPECT_NEAR(red(pixel(22, 50)), 123, 8);
}

TEST_P(Looks, sketchedEdgesKeepTheirSizeOnScaledInserts) {
    ZxGiVisualStyle style(8);
    style.setTrait(7, 2);
    style.setTrait(15, ZxCmColor(0, 0, 255));
    const auto scaled = [](double factor) {
        ZxGeMatrix3d matrix;
        for (int axis = 0; axis < 3; ++axis)
            matrix(axis, axis) = factor;
        return script::pushTransform(matrix);
    };
    for (const int sketch : {0x2, 0x4, 0x100}) {
        style.setTrait(14, 8 | sketch);
        view->setVisualStyle(style);
        Entity* entity = add({}, trueColor(kRed), scaled(1), face(30, 30, 70, 70), script::popTransform());
        draw();
        const int plain = count(kBlue);
        EXPECT_GT(plain, 100);
        change(entity, [&](Entity& e) { e.world = {trueColor(kRed), scaled(50), face(.6, .6, 1.4, 1.4)}; });
        draw();
        EXPECT_NEAR(count(kBlue), plain, plain / 4) << sketch;
        db.erase(entity->objectId());
    }
}

TEST_P(Looks, wideLinesThatOneSeesThroughAreOfOneTone) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) {
        traits.setLineWeight(200);
        traits.setTransparency(ZxCmTransparency(0x02000080));
    };
    add({}, trueColor(kRed), half, script::polyline({{20, 20, 0}, {50, 80, 0}, {80, 20, 0}, {20, 50, 0}}));
    draw();
    std::set<uint32_t> tones;
    for (const uint32_t color : frame())
        tones.insert(color & 0xFFFFFF);
    EXPECT_EQ(tones.size(), 2u);
}

INSTANTIATE_TEST_SUITE_P(Threading, Looks, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
