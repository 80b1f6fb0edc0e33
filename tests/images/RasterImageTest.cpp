#include "drawing/PickFixture.h"

#include "host/QorInternalServices.h"
#include "host/ZxDbDrawn.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGiBackgroundTraits.h"
#include "images/ZxGiImageFill.h"
#include "imaging/Image.h"

#include <cstring>

namespace {

/// Draws itself through the services, as the host's own images do.
class ShownImage : public ZxDbRasterImage {
public:
    bool worldDraw(ZxGiWorldDraw* draw) override {
        GetQorInternalServicesInstance()->drawImage(draw, this);
        return true;
    }
};

struct RasterImages : PickFixture {
    /// Quarters of four colours, the first one at the upper left.
    static std::shared_ptr<const Imvo::Image> quarters(int width, int height) {
        auto image = std::make_shared<Imvo::Image>(Imvo::Size{width, height}, std::make_shared<Imvo::RgbModel>(1, 2));
        auto* pixels = reinterpret_cast<uint32_t*>(image->pixelData());
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                *pixels++ = 0xFF000000 |
                            (y < height / 2 ? (x < width / 2 ? kRed : kGreen) : (x < width / 2 ? kBlue : 0xFFFFFF));
        return image;
    }
    ShownImage* addImage(std::shared_ptr<const Imvo::Image> pixels, const ZxGePoint3d& origin, const ZxGeVector3d& u,
                         const ZxGeVector3d& v) {
        auto definition = std::make_unique<ZxDbImageDefinition>();
        definition->setImage(pixels);
        auto image = std::make_unique<ShownImage>();
        image->setImageSize({double(pixels->width()), double(pixels->height())});
        image->setPlacement(origin, u, v);
        image->setDefinitionId(db.add(std::move(definition), db.modelSpace())->objectId());
        return db.addEntity(std::move(image), {});
    }
};

} // namespace

TEST_P(RasterImages, lieInTheirPlane) {
    addImage(quarters(64, 32), {10, 10, 0}, {80, 0, 0}, {0, 40, 0});
    addImage(quarters(5, 5), {50, 55, 0}, {20, 20, 0}, {-20, 20, 0}); // turned
    draw();
    EXPECT_EQ(pixel(20, 40), kRed);
    EXPECT_EQ(pixel(80, 40), kGreen);
    EXPECT_EQ(pixel(20, 20), kBlue);
    EXPECT_EQ(pixel(80, 20), 0xFFFFFFu);
    EXPECT_EQ(pixel(9, 30), kBackground);
    EXPECT_EQ(pixel(38, 75), kRed);
    EXPECT_EQ(pixel(50, 88), kGreen);
    EXPECT_EQ(pixel(50, 60), kBlue);
    EXPECT_EQ(pixel(62, 75), 0xFFFFFFu);
    EXPECT_EQ(pixel(36, 60), kBackground);
}

TEST_P(RasterImages, touchWithoutSeamsSeenAslant) {
    auto white = std::make_shared<Imvo::Image>(Imvo::Size{10, 10}, std::make_shared<Imvo::RgbModel>(1, 2));
    std::memset(white->pixelData(), 0xFF, 10 * 10 * 4);
    for (const double x : {-50, 50})
        for (const double y : {-50, 50})
            addImage(white, {x, y, 0}, {100, 0, 0}, {0, 100, 0});
    view->setView({50, -50, 100}, {50, 50, 0}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
    draw();
    for (int y = 20; y < 80; ++y)
        for (int x = 20; x < 80; ++x)
            ASSERT_EQ(pixel(x, y), 0xFFFFFFu) << x << ' ' << y;
}

TEST_P(RasterImages, showOnlyWhatTheirBoundaryLeaves) {
    ShownImage* image = addImage(quarters(64, 64), {10, 10, 0}, {80, 0, 0}, {0, 80, 0});
    const auto change = [&](auto what) {
        what(*image);
        image->changed();
        draw();
    };
    change([](ShownImage& i) { i.setClipBoundary({{30, 30, 0}, {80, 30, 0}, {50, 50, 0}, {80, 80, 0}, {30, 80, 0}}); });
    EXPECT_EQ(pixel(35, 70), kRed);
    EXPECT_EQ(pixel(35, 35), kBlue);
    EXPECT_EQ(pixel(75, 55), kBackground) << "a notch";
    EXPECT_EQ(pixel(15, 70), kBackground);
    EXPECT_EQ(point(34, 60).size(), 1u);
    EXPECT_TRUE(point(75, 55).empty());
    EXPECT_TRUE(point(15, 70).empty());
    change([](ShownImage& i) { i.setClipInverted(true); });
    EXPECT_EQ(pixel(35, 70), kBackground);
    EXPECT_EQ(pixel(75, 55), kGreen);
    EXPECT_EQ(pixel(15, 70), kRed);
    EXPECT_EQ(pixel(88, 12), 0xFFFFFFu);
    EXPECT_TRUE(point(35, 70).empty());
    EXPECT_EQ(point(75, 55).size(), 1u);
    change([](ShownImage& i) { i.setDisplayOptions(ZxDbRasterImage::kShow); });
    EXPECT_EQ(pixel(35, 70), kRed) << "not cut any more";
    change([](ShownImage& i) {
        i.setDisplayOptions(ZxDbRasterImage::kShow | ZxDbRasterImage::kClip);
        i.setClipInverted(false);
        i.setClipBoundary({{30, 30, 0}, {80, 30, 0}});
    });
    EXPECT_EQ(pixel(35, 70), kBackground) << "no area";
    change([](ShownImage& i) {
        i.setClipBoundary({{-20, -20, 0}, {99, -20, 0}, {30, 50, 0}, {99, 70, 0}, {-20, 70, 0}});
    });
    EXPECT_EQ(pixel(15, 65), kRed) << "reaches beyond the picture";
    EXPECT_EQ(pixel(15, 45), kBlue);
    EXPECT_EQ(pixel(60, 13), 0xFFFFFFu);
    for (const auto& [x, y] : {std::pair(15, 75), {5, 40}, {15, 5}, {70, 45}})
        EXPECT_EQ(pixel(x, y), kBackground) << x << ' ' << y;
    EXPECT_FALSE(point(15, 70).empty());
    EXPECT_TRUE(point(5, 70).empty()) << "on the boundary, beside the picture";
}

/// Users draw boundaries up to the edges of a scan and beyond.
TEST_P(RasterImages, loseWhatAnInvertedBoundaryCoversUpToTheirEdges) {
    ShownImage* image = addImage(quarters(64, 64), {20, 10, 0}, {70, 14, 0}, {-14, 70, 0}); // turned
    image->setClipInverted(true);
    const std::vector<ZxGePoint3d> boundaries[] = {{{30, 20, 0}, {70, 20, 0}, {70, 60, 0}, {30, 60, 0}},
                                                   {{30, -20, 0}, {70, -20, 0}, {70, 60, 0}, {30, 60, 0}},
                                                   {{30, 60, 0}, {70, 60, 0}, {200, -20, 0}, {30, -20, 0}},
                                                   {{-50, 30, 0}, {200, 30, 0}, {200, 60, 0}, {-50, 60, 0}}};
    for (const auto& boundary : boundaries) {
        image->setClipBoundary(boundary);
        image->changed();
        draw();
        for (const auto& [x, y] : {std::pair(33, 33), {67, 33}, {33, 57}, {67, 57}, {50, 45}})
            EXPECT_EQ(pixel(x, y), kBackground) << x << ' ' << y;
        for (const auto& [x, y] : {std::pair(20, 70), {50, 65}, {75, 80}, {24, 64}})
            EXPECT_NE(pixel(x, y), kBackground) << x << ' ' << y;
    }
    // In on one side and out again, twice.
    image->setClipBoundary(
        {{30, -20, 0}, {40, -20, 0}, {40, 50, 0}, {60, 50, 0}, {60, -20, 0}, {70, -20, 0}, {70, 60, 0}, {30, 60, 0}});
    image->changed();
    draw();
    for (const auto& [x, y] : {std::pair(35, 30), {65, 35}, {50, 55}})
        EXPECT_EQ(pixel(x, y), kBackground) << x << ' ' << y;
    for (const auto& [x, y] : {std::pair(50, 40), {25, 30}, {80, 40}, {50, 70}})
        EXPECT_NE(pixel(x, y), kBackground) << x << ' ' << y;
    image->setClipBoundary({{-50, -50, 0}, {200, -50, 0}, {200, 200, 0}, {-50, 200, 0}});
    image->changed();
    draw();
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x)
            ASSERT_EQ(pixel(x, y), kBackground) << x << ' ' << y;
}

TEST_P(RasterImages, coverWhatIsDrawnBeforeAndLieUnderTheRest) {
    auto scan =
        std::make_shared<Imvo::Image>(Imvo::Size{64, 64}, std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000));
    std::fill_n(scan->pixelData(), 64 * 4, uint8_t(0xFF)); // the upper half
    const auto band = [](double y) { return DrawingFixture::rectangle(5, y, 95, y + 4); };
    add({}, trueColor(kGreen), band(20), band(30), band(70), band(80));
    ShownImage* image = addImage(quarters(64, 64), {10, 10, 0}, {80, 0, 0}, {0, 80, 0});
    add({}, trueColor(0xFFFF00), band(30), band(80));
    draw();
    for (int y : {22, 72})
        EXPECT_NE(pixel(30, y), kGreen) << y;
    for (int y : {32, 82})
        EXPECT_EQ(pixel(30, y), 0xFFFF00u) << y;
    db.modify<ZxDbImageDefinition>(image->definitionId(), [&](auto& definition) { definition.setImage(scan); });
    image->setDisplayOptions(ZxDbRasterImage::kShow | ZxDbRasterImage::kTransparent);
    image->setColor(ZxCmEntityColor(0xC2000000 | kRed));
    image->changed();
    draw();
    EXPECT_EQ(pixel(30, 22), kGreen) << "under clear paper";
    EXPECT_EQ(pixel(30, 72), kRed) << "under ink";
    EXPECT_EQ(pixel(30, 32), 0xFFFF00u);
    EXPECT_EQ(pixel(30, 82), 0xFFFF00u);
}

/// Stones on the photograph of a front: their corners are never exactly in its plane.
TEST_P(RasterImages, lieUnderMeasuredAreasThatAreDrawnOnThem) {
    const ZxGeVector3d right(0.8, 0.6, 0), up(0, 0, 1), out(0.6, -0.8, 0);
    const auto stone = [=](double x, double y, bool isShell) {
        return [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            const double away[]{0.02, -0.01, 0.015, -0.02, 0.01};
            const ZxGeVector3d places[]{right * x + up * y, right * (x + 20) + up * (y + 1),
                                        right * (x + 21) + up * (y + 18), right * (x + 9) + up * (y + 20),
                                        right * x + up * (y + 19)};
            std::vector<ZxGePoint3d> corners;
            for (size_t i = 0; i < 5; ++i)
                corners.push_back(ZxGePoint3d() + places[i] + out * away[i]);
            const int32_t face[]{5, 0, 1, 2, 3, 4};
            traits.setFillType(kFillAlways);
            if (isShell)
                geometry.shell(5, corners.data(), 6, face, nullptr, nullptr, nullptr, nullptr, false);
            else
                geometry.polygon(5, corners.data());
        };
    };
    add({}, trueColor(0xFFFF00), stone(10, 10, false), stone(60, 10, true));
    addImage(quarters(8, 8), {}, right * 90, up * 90);
    const Entity* const stones[]{add({}, trueColor(kBlue), stone(10, 60, false)),
                                 add({}, trueColor(kBlue), stone(60, 60, true))};
    const ZxGePoint3d middle = ZxGePoint3d() + right * 45 + up * 45;
    for (const ZxGeVector3d& aside : {ZxGeVector3d(), right * -60 + up * 30})
        for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
            view->setView(middle + out * 200 + aside, middle, up, kSize, kSize, projection);
            draw();
            EXPECT_EQ(std::ranges::count(frame(), 0xFFFFFF00), 0) << "drawn before the photograph";
            for (const double x : {10, 60}) {
                const Entity* const drawn = stones[x > 10];
                for (const double away : {3, 10, 17}) {
                    const ZxGePoint3d at =
                        view->worldToDeviceMatrix() * (ZxGePoint3d() + right * (x + away) + up * (60 + away));
                    EXPECT_EQ(pixel(int(at.x), int(at.y)), kBlue) << x << ' ' << away;
                    const std::vector<Hit> hits = point(int(at.x), int(at.y), true);
                    ASSERT_FALSE(hits.empty());
                    EXPECT_EQ(hits[0].entity, drawn->objectId()) << x << ' ' << away;
                }
            }
        }
}

TEST_P(RasterImages, followTheirAdjustments) {
    auto half = std::make_shared<Imvo::Image>(*quarters(2, 2));
    for (int i = 0; i < 4; ++i)
        reinterpret_cast<uint32_t*>(half->pixelData())[i] = i == 0 ? 0x00FFFFFF : 0xFF808080;
    ShownImage* image = addImage(half, {10, 10, 0}, {80, 0, 0}, {0, 80, 0});
    const auto lower = [&](auto what) {
        what(*image);
        image->changed();
        draw();
        return pixel(85, 15) & 0xFF;
    };
    EXPECT_NEAR(lower([](auto&) {}), 128, 2);
    EXPECT_GT(lower([](auto& i) { i.setBrightness(80); }), 180u);
    EXPECT_LT(lower([](auto& i) { i.setBrightness(20); }), 60u);
    EXPECT_NEAR(lower([](auto& i) { i.setBrightness(50), i.setFade(50); }), 64, 2);
    EXPECT_NEAR(lower([](auto& i) { i.setFade(0), i.setTransparency(ZxCmTransparency(0x02000080)); }), 64, 3);
    EXPECT_NE(pixel(12, 88), kBackground);
    lower([](auto& i) { i.setDisplayOptions(ZxDbRasterImage::kShow | ZxDbRasterImage::kTransparent); });
    EXPECT_EQ(pixel(12, 88), kBackground) << "transparent pixels";
}

TEST_P(RasterImages, fadeIntoTheBackgroundBehindThem) {
    auto gradient = std::make_unique<ZxDbDrawn<ZxDbObject>>();
    gradient->type = kGradientBackground;
    gradient->onSetAttributes = [](ZxGiDrawableTraits& traits) {
        auto& colors = dynamic_cast<ZxGiGradientBackgroundTraits&>(traits);
        colors.setColorTop(ZxCmEntityColor(0xC2000000 | kRed));
        colors.setColorBottom(ZxCmEntityColor(0xC2000000 | kBlue));
        return uint32_t(0);
    };
    view->setBackground(db.add(std::move(gradient), ZxDbObjectId())->objectId());
    addImage(quarters(8, 8), {10, 0, 0}, {80, 0, 0}, {0, 100, 0})->setFade(100);
    draw();
    for (const int y : {5, 50, 95})
        EXPECT_EQ(pixel(50, y), pixel(5, y)) << y;
    EXPECT_NE(pixel(5, 5), pixel(5, 95));
}

TEST_P(RasterImages, bitonalOnesAreDrawnInInkOnTheBackground) {
    auto scan =
        std::make_shared<Imvo::Image>(Imvo::Size{64, 64}, std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000));
    std::fill_n(scan->pixelData(), 64 * 4, uint8_t(0xFF)); // the upper half
    ShownImage* image = addImage(scan, {10, 10, 0}, {80, 0, 0}, {0, 80, 0});
    image->setColor(ZxCmEntityColor(0xC2000000 | kRed));
    add({}, trueColor(kGreen), script::line({5, 20.5, 0}, {95, 20.5, 0}));
    image->changed();
    draw();
    EXPECT_EQ(pixel(50, 70), kRed);
    EXPECT_EQ(pixel(50, 30), kBackground);
    device->setBackgroundColor(0xFFFFFFFF);
    image->setColor(ZxCmEntityColor(0xC3000007));
    image->changed();
    draw();
    EXPECT_EQ(pixel(50, 70), 0u) << "black on white";
    EXPECT_EQ(pixel(50, 30), 0xFFFFFFu);
    device->setBackgroundColor(0xFF000000);
    draw();
    EXPECT_EQ(pixel(50, 70), 0xFFFFFFu);
    EXPECT_EQ(pixel(50, 30), 0u);
}

/// The clear paper of a plan is mostly stored white: on white it looks the same, opaque or transparent.
TEST_P(RasterImages, opaqueOnesShowTheColourOfClearPixelsAtAnySize) {
    constexpr int kWide = 40, kHigh = 20;
    device->setBackgroundColor(0xFFFFFFFF);
    int y = 0;
    for (const int width : {600, 3000}) {
        const Imvo::Size size{width, width / 2};
        auto plan = std::make_shared<Imvo::Image>(size, std::make_shared<Imvo::RgbModel>(1, 2));
        for (int i = 0; i < size.width * size.height; ++i) // lines in its right half
            reinterpret_cast<uint32_t*>(plan->pixelData())[i] =
                i % width > width / 2 && i % 60 < 12 ? 0xFF000000 : 0x00FFFFFF;
        ShownImage* opaque = addImage(plan, {0, double(y), 0}, {kWide, 0, 0}, {0, kHigh, 0});
        ShownImage* clear = addImage(plan, {50, double(y), 0}, {kWide, 0, 0}, {0, kHigh, 0});
        clear->setDefinitionId(opaque->definitionId());
        clear->setDisplayOptions(ZxDbRasterImage::kShow | ZxDbRasterImage::kTransparent);
        y += kHigh;
    }
    draw();
    for (int row = 0; row < y; ++row) {
        uint32_t darkest = 0xFF;
        for (int x = 0; x < kWide; ++x) {
            const uint32_t grey = pixel(x, row) & 0xFF;
            EXPECT_NEAR(grey, pixel(x + 50, row) & 0xFF, 20) << x << ' ' << row;
            EXPECT_TRUE(grey == 0xFF || x >= kWide / 2) << x << ' ' << row;
            darkest = std::min(darkest, grey);
        }
        EXPECT_LT(darkest, 0xE0u) << row;
    }
}

/// Also through pixels that its ink covers by half.
TEST_P(RasterImages, clearScansShowWhatIsDrawnLaterBehindThem) {
    auto scan =
        std::make_shared<Imvo::Image>(Imvo::Size{64, 64}, std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000));
    std::fill_n(scan->pixelData(), 64 * 4, uint8_t(0xFF)); // the upper half
    ShownImage* image = addImage(scan, {10, 10.5, 0}, {80, 0, 0}, {0, 80, 0});
    image->setDisplayOptions(ZxDbRasterImage::kShow | ZxDbRasterImage::kTransparent);
    image->setColor(ZxCmEntityColor(0xC2000000 | kRed));
    add({}, trueColor(kGreen), face(0, 0, 100, 100, -10));
    draw();
    EXPECT_EQ(pixel(50, 70), kRed);
    EXPECT_EQ(pixel(50, 30), kGreen);
    EXPECT_NEAR(pixel(50, 50) >> 16, 128, 30);
    EXPECT_NEAR(pixel(50, 50) >> 8 & 0xFF, 128, 30);
}

TEST_P(RasterImages, fillAreasInTheColoursOfTheFill) {
    QOR::ZxGiImageFill fill;
    fill.image = Imvo::Image(Imvo::Size{64, 64}, std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000));
    std::fill_n(fill.image.pixelData(), 64 * 4, uint8_t(0xFF)); // the upper half
    fill.mapper.setTransform(ZxGeMatrix3d().setCoordSystem({10, 10, 0}, {80, 0, 0}, {0, 80, 0}, ZxGeVector3d::kZAxis));
    fill.firstColour = 0xFF0000FF; // red
    fill.secondColour = 0xFF00FF00;
    add({}, trueColor(kBlue), [&](ZxGiSubEntityTraits& traits, auto& geometry) {
        const ZxGePoint3d corners[] = {{10, 10, 0}, {90, 10, 0}, {90, 90, 0}, {10, 90, 0}};
        traits.setFill(&fill);
        traits.setFillType(kFillAlways);
        geometry.polygon(4, corners);
    });
    draw();
    EXPECT_EQ(pixel(50, 70), kRed);
    EXPECT_EQ(pixel(50, 30), kGreen);
}

TEST_P(RasterImages, inBlocksAndAfterEditsLookAsInAFreshView) {
    auto* block = db.addBlock(L"Plan");
    auto definition = std::make_unique<ZxDbImageDefinition>();
    definition->setImage(quarters(3000, 1500));
    ZxDbImageDefinition* shared = db.add(std::move(definition), db.modelSpace());
    auto image = std::make_unique<ShownImage>();
    image->setPlacement({0, 0, 0}, {40, 0, 0}, {0, 20, 0});
    image->setDefinitionId(shared->objectId());
    ShownImage* inside = db.addEntity(std::move(image), {}, block->objectId());
    for (const auto& [x, y, angle] : {std::tuple(10.0, 5.0, 0.0), std::tuple(80.0, 40.0, 1.5707963)})
        add({},
            script::pushTransform(ZxGeMatrix3d::translation({x, y, 0}) *
                                  ZxGeMatrix3d().setToRotation(angle, ZxGeVector3d::kZAxis)),
            script::draw(block), script::popTransform());
    draw();
    EXPECT_EQ(pixel(15, 22), kRed);
    EXPECT_EQ(pixel(45, 8), 0xFFFFFFu);
    EXPECT_EQ(pixel(63, 45), kRed);
    EXPECT_EQ(pixel(77, 75), 0xFFFFFFu);
    // Near and far again: other tiles, the same picture.
    const std::vector<uint32_t> first = frame();
    view->setView({30, 15, 100}, {30, 15, 0}, {0, 1, 0}, 4, 4, ZxGsView::kParallel);
    draw();
    EXPECT_EQ(pixel(10, 90), kRed);
    EXPECT_EQ(pixel(90, 10), 0xFFFFFFu);
    lookAt({0, 0, 0});
    draw();
    EXPECT_EQ(frame(), first);
    // Another picture of the same name.
    shared->setImage(std::make_shared<Imvo::Image>(Imvo::Size{3000, 1500}, std::make_shared<Imvo::RgbModel>(2, 2)));
    inside->changed();
    draw();
    EXPECT_EQ(pixel(15, 22), 0u);
    shared->setImage(quarters(3000, 1500));
    inside->changed();
    draw();
    EXPECT_EQ(frame(), first);
    kernel->purgeRasterImage(shared->objectId().value(), 0);
}

INSTANTIATE_TEST_SUITE_P(Threading, RasterImages, testing::Bool());
