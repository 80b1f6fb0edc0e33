#include "drawing/DrawingFixture.h"
#include "host/GsWmfPainterBuilder.h"
#include "host/ZxArray.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsGraphicsObject.h"
#include "imaging/Image.h"

#include <cmath>

namespace {
class HostServicesTest : public DrawingFixture {
protected:
    QorInternalServices* services = GetQorInternalServicesInstance();
};
INSTANTIATE_TEST_SUITE_P(, HostServicesTest, testing::Bool());

TEST_P(HostServicesTest, EntitiesAskWhereTheyAreDrawn) {
    ZxArray<ZxGsDrawableLink> path;
    ZxGsView* context = nullptr;
    const auto* entity = db.addEntity([&](ZxGiWorldDraw& draw) {
        path.clear();
        services->worldDrawPath(&draw, path);
        context = GsRenderViewWorld(&draw);
        GsMaterial* material = GsRenderNewMaterial(L"a.png", L"b.png", false, nullptr, 0);
        GsRenderDrawMaterialEnd(&draw); // without a begin
        GsRenderDrawMaterialBegin(&draw, material);
        GsRenderDeleteMaterial(material);
        GsRenderDrawMaterialEnd(&draw);
        return true;
    });
    this->draw();
    ASSERT_GE(path.length(), 1);
    EXPECT_EQ(path[path.length() - 1].id, entity->objectId());
    EXPECT_EQ(context, view);
}

TEST_P(HostServicesTest, TextsAreMeasuredAsTheyAreDrawn) {
    ZxGsTextStyleRecord style;
    style.values[0] = 10;
    const auto width = [&](const wchar_t* text, const wchar_t* font, int count) {
        ZxGePoint3d corners[4];
        std::vector<double> advances(size_t(count) + 1, -1);
        services->textExtents(text, font, 1, style, 1, 1, count, nullptr, corners, advances.data());
        EXPECT_EQ(corners[0].x, corners[3].x);
        EXPECT_GT(advances[std::min(size_t(count), std::wcslen(text))], 0); // the font's own unit
        return corners[1].x - corners[0].x;
    };
    const double one = width(L"nnnn", L"DejaVu Sans", 1);
    EXPECT_GT(one, 0);
    EXPECT_NEAR(width(L"nnnn", L"DejaVu Sans", 4), 4 * one, 0.01);
    EXPECT_NEAR(width(L"nn", L"DejaVu Sans", 100), 2 * one, 0.01); // no further than the text
    EXPECT_GT(width(L"nnnn", L"DejaVu Sans10000034", 4), 4 * one); // coded: bold
    EXPECT_GT(width(L"n", (std::wstring(5000, L'x') + L"10000034").c_str(), 1), 0);

    ZxGsFontRecord font;
    font.face = L"DejaVu Sans";
    ZxGsFontMetrics metrics;
    EXPECT_EQ(services->fontMetrics(font, metrics), 0);
    EXPECT_GT(metrics.lineHeight, metrics.ascent);
    EXPECT_EQ(metrics.diameterSymbol, 0x2205);
    double single = 0;
    services->characterWidth(font, L'n', 10, 0, 1, single);
    EXPECT_NEAR(single, one, 0.01);
}

TEST_P(HostServicesTest, HostObjectsAnswerForThemselves) {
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
    services->setViewKind(&graphics, 2);
    EXPECT_EQ(graphics.refreshed, 3);
    EXPECT_EQ(services->bridgeQuery(nullptr), 0);
    Spanlet::global()->graphics = &graphics;
    EXPECT_EQ(services->bridgeQuery(nullptr), 7);
    EXPECT_EQ(services->bridgeCall(4), 8);
    Spanlet::global()->graphics = nullptr;
}

TEST_P(HostServicesTest, AllButSomeContentIsDimmed) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(kRed), face(10, 10, 40, 40));
    Entity* excluded = add({}, trueColor(kRed), face(60, 10, 90, 40));
    draw();
    const uint32_t plain = pixel(25, 25);
    const uint8_t blue[] = {0, 0, 255};
    GsTorvSetDimmingMaterial(blue, 0);
    ZxArray<ZxGiDrawable*> list;
    list.append(excluded);
    GsTorvSetDimmingMaterialExclusionList(model, &list);
    GsTorvSetDimmingEnable(view, true);
    draw();
    EXPECT_GT(pixel(25, 25) & 0xFF, 0x40u);
    EXPECT_EQ(pixel(25, 25) & 0xFF0000, 0u);
    EXPECT_EQ(pixel(75, 25), plain);
    GsTorvSetDimmingEnable(view, false);
    draw();
    EXPECT_EQ(pixel(25, 25), plain);
}

TEST_P(HostServicesTest, ColoursOfLightsComeBackAndNullObjectsAreNoHarm) {
    const uint8_t color[] = {10, 20, 30};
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

TEST_P(HostServicesTest, SurvivesWhatHostsLeaveOut) {
    const uint32_t counts[] = {3};
    view->setClipRegion(1, nullptr, nullptr);
    view->setClipRegion(1, counts, nullptr);
    db.addEntity([&](ZxGiWorldDraw& draw) {
        services->setVisualStyleColor(&draw.subEntityTraits(), 0, 1, std::nan(""), 0, 2);
        return true;
    });
    draw();
    ZxArray<ZxWmfPainter*> painters;
    painters.append(services->painterBuilder()->createPainter(nullptr));
    services->drawToMetafile(painters, nullptr);
}

TEST_P(HostServicesTest, ViewsAreCapturedWhereverTheyLie) {
    add({}, trueColor(kRed), rectangle(0, 0, 100, 100));
    view->setViewport({20, 30, 59, 69});
    draw();
    const auto image = view->captureImage({0, 0}, {20, 30, 59, 69}, true, GS::kAsIs, false);
    ASSERT_TRUE(image);
    const auto pixels = image->createContext(Imvo::Image::Read, 40, 40, 0, 0, 0);
    for (const int at : {2, 20, 37})
        EXPECT_EQ(pixels->get32(at, at) & 0xFFFFFF, pixels->get32(20, 2) & 0xFFFFFF) << at;
    EXPECT_NE(pixels->get32(37, 37) & 0xFFFFFF, 0U);
}
} // namespace
