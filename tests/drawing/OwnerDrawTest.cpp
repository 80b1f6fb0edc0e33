/*
 * Checks how content that paints itself, either into a GDI context or straight into the renderer's
 * pixels, arrives in the frame and in picking. Each test adds entities whose steps hand a Painted
 * or a Drawn to the geometry, draws, and reads single pixels, which count upwards from the lower
 * left as the world's y does. Entities are then erased and drawn once more, because only that draw
 * lets the reference and instance counts be compared with zero. The stubs keep those counts
 * themselves, so they must outlive the entities.
 */
#include "host/OwnerDraw.h"
#include "drawing/PickFixture.h"
#include "host/OwnerDrawContext.h"
#include "host/OwnerDrawSelector.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiGdiDrawable.h"
#include "older/KV_Rendition.h"
#include "windows/DeviceContext.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// Paints its whole rectangle red, with a blue upper half.
struct Painted final : ZxGiGdiDrawable {
    int across = 40, down = 40;
    int paints = 0, references = 0, left = 0;
    // GDI order, with blue in the high byte and red in the low one, unlike the ARGB values that
    // Drawn writes.
    uint32_t upper = 0x00FF0000;
    bool answer = true;

    bool paint(HDC context, int x, int y, int width, int height) override {
        ++paints;
        // Starts from 0, so only a painting that begins left of the context's origin lowers it.
        left = std::min(left, x);
        context->FillRect(x, y, width, height, 0x000000FF);
        context->FillRect(x, y, width, height / 2, upper);
        return answer;
    }
    int width() const override { return across; }
    int height() const override { return down; }
    // Only counts and never deletes, so that a test can keep the content on its stack.
    void addRef() override { ++references; }
    void release() override { --references; }
};

/// Fills a rectangle of the target, counted from the upper left corner, and can be picked in two parts.
struct Drawn final : OwnerDraw {
    // Kept outside Drawn, since the instances are gone by the time a test looks at the counts.
    struct Log {
        std::vector<uint64_t> highlighted;
        ZxGePoint3d device; ///< where the world's (10, 20, 0) was
        int alive = 0;
    };
    Drawn(Log& log, bool asImage) : log(log), asImage(asImage) { ++log.alive; }
    ~Drawn() override { --log.alive; }

    // The right and lower bounds are exclusive, and x counts whole 32-bit pixels. Nothing is cut
    // off here, so the rectangle has to lie within the image.
    static void fill(KV_Shared_Image& image, int x0, int y0, int x1, int y1, uint32_t argb) {
        for (int y = y0; y < y1; ++y)
            std::fill_n(reinterpret_cast<uint32_t*>(image.object()->row(y)) + x0, x1 - x0, argb);
    }
    void draw(OwnerDrawContext& context) override {
        log.device = context.worldToDeviceMatrix() * ZxGePoint3d(10, 20, 0);
        // Rows count downwards: 10 to 29 of a view 100 high are the world's y from 70 to 90, which
        // is the extent the tests give to ownerDraw2d.
        fill(context.renderer().object()->output, 10, 10, 30, 30, 0xFF00FF00);
    }
    void drawHighlighted(OwnerDrawContext& context, uint8_t, uint64_t marker) override {
        log.highlighted.push_back(marker);
        fill(context.renderer().object()->output, 10, 10, 30, 30, 0xFFFFFF00);
    }
    bool drawsToImage() const override { return asImage; }
    // The image is 20 pixels wide and high and is placed at (10, 10), so it covers the same square
    // as draw() and the same expectations hold for both ways.
    KV_Shared_Image drawToImage(OwnerDrawContext&, int32_t position[2], bool&) override {
        position[0] = position[1] = 10;
        KV_Shared_Image image(20, 20, 2);
        fill(image, 0, 0, 20, 20, 0xFF00FF00);
        return image;
    }
    bool supportsHighlight() const override { return true; }
    struct Parts final : OwnerDrawSelector {
        int current = 0;
        float box[6] = {};
        bool needsContext() override { return true; }
        bool begin(const ZxGePoint3d&, const ZxGePoint3d&, const KV_Matrix&, OwnerDrawContext* context) override {
            return context != nullptr;
        }
        // Advancing comes before the first reading: next() makes current 1 and then 2, which gives
        // the markers 7 and 8. Marker 6 would belong to the state before the first part.
        uint64_t currentMarker() override { return uint64_t(current) + 6; }
        const float* currentBox() override {
            // Part 1 takes x from 10 to 20, part 2 from 20 to 30; together they fill the drawn
            // square.
            const float left = current == 1 ? 10 : 20;
            const float corners[] = {left, 70, 0, left + 10, 90, 0};
            std::copy(std::begin(corners), std::end(corners), box);
            // Points into the selector, so the next call overwrites what an earlier one returned.
            return box;
        }
        bool next() override { return ++current <= 2; }
        bool isDone() override { return false; }
    };
    std::unique_ptr<OwnerDrawSelector> selector() override { return std::make_unique<Parts>(); }
    bool hasPixelExtent() const override { return false; }
    int32_t pixelWidth() const override { return 0; }
    int32_t pixelHeight() const override { return 0; }

    Log& log;
    const bool asImage;
};

// The content is held by reference and the placement by value, as the step runs again on later
// draws.
auto gdi(Painted& content, ZxGePoint3d position, ZxGeVector3d u, ZxGeVector3d v) {
    return [=, &content](auto&, auto& geometry) { EXPECT_FALSE(geometry.gdiDrawable(&content, position, u, v)); };
}

} // namespace

class OwnerDrawTest : public PickFixture {};
INSTANTIATE_TEST_SUITE_P(Threads, OwnerDrawTest, testing::Bool());

TEST_P(OwnerDrawTest, gdiContentLiesInThePlanAndFollowsEditsAndTheCamera) {
    Painted content;
    Entity* entity = add({}, gdi(content, {20, 30, 0}, {40, 0, 0}, {0, 20, 0}));
    draw();
    EXPECT_EQ(pixel(40, 33), kRed);
    EXPECT_EQ(pixel(40, 46), kBlue);
    EXPECT_EQ(pixel(21, 31), kRed);
    EXPECT_EQ(pixel(58, 48), kBlue);
    EXPECT_EQ(pixel(62, 40), kBackground);
    EXPECT_EQ(pixel(40, 52), kBackground);
    // Painted content is visible but yields no hit.
    EXPECT_TRUE(point(40, 45).empty());

    // Twice as near, the upper half is twice as high.
    const ZxGePoint3d middle(25, 35, 0);
    // The view now shows x from 0 to 50 and y from 10 to 60 at two pixels a unit, so the content
    // begins at pixel x 40, and its blue half, y 40 to 50, fills pixels 60 to 80.
    view->setView(middle + ZxGeVector3d(0, 0, 100), middle, ZxGeVector3d(0, 1, 0), kSize / 2, kSize / 2,
                  ZxGsView::kParallel);
    draw();
    EXPECT_EQ(pixel(60, 45), kRed);
    EXPECT_EQ(pixel(60, 72), kBlue);
    EXPECT_EQ(pixel(36, 72), kBackground);

    lookAt({0, 0, 0});
    change(entity, [&](Entity& e) { e.world = {gdi(content, {60, 60, 0}, {20, 0, 0}, {0, 20, 0})}; });
    draw();
    EXPECT_EQ(pixel(40, 46), kBackground);
    EXPECT_EQ(pixel(70, 63), kRed);
    db.erase(entity->objectId());
    draw();
    EXPECT_EQ(pixel(70, 63), kBackground);
}

TEST_P(OwnerDrawTest, ofLargeGdiContentOnlyTheSeenPartIsPainted) {
    Painted content;
    content.across = content.down = 3000;
    // Spans y from -1450 to 1550, so the colours meet at 50, in the middle of the view.
    Entity* entity = add({}, gdi(content, {-1000, -1450, 0}, {3000, 0, 0}, {0, 3000, 0}));
    draw();
    for (const int x : {1, 50, 98}) {
        EXPECT_EQ(pixel(x, 47), kRed);
        EXPECT_EQ(pixel(x, 52), kBlue);
    }
    // With a picture that starts at the view's left edge, the content's own edge lies about 1000
    // pixels further left.
    EXPECT_LT(content.left, -900) << "the picture starts where the view does";
    db.erase(entity->objectId());
    draw();
    EXPECT_EQ(content.references, 0);
}

TEST_P(OwnerDrawTest, contentDrawsItself) {
    Drawn::Log log;
    for (const bool asImage : {false, true}) {
        Entity* entity = add({}, [&](auto&, auto&) {});
        change(entity, [&](Entity& e) {
            e.worldComplete = false;
            // asImage is copied because the step outlives this lambda's call, while log is shared
            // by both rounds.
            e.viewport = {[&, asImage](auto&, auto& geometry) {
                geometry.ownerDraw2d({10, 70, 0}, {30, 90, 0}, new Drawn(log, asImage));
            }};
        });
        draw();
        EXPECT_EQ(pixel(20, 80), kGreen) << asImage;
        EXPECT_EQ(pixel(50, 50), kBackground);
        EXPECT_EQ(pixel(32, 80), kBackground);
        std::vector<int64_t> markers;
        for (const Hit& hit : rectangle(kCrossing, 22, 72, 28, 78))
            markers.push_back(hit.marker);
        // The rectangle from x 22 to 28 touches only the second part.
        EXPECT_THAT(markers, ElementsAre(8));
        db.erase(entity->objectId());
        draw();
        EXPECT_EQ(pixel(20, 80), kBackground);
        EXPECT_EQ(log.alive, 0);
    }
    // Written by draw() but not by drawToImage(). At one pixel a unit the device point equals the
    // world point, with y upwards.
    EXPECT_NEAR(log.device.x, 10, 0.01);
    EXPECT_NEAR(log.device.y, 20, 0.01);
}

TEST_P(OwnerDrawTest, contentFollowsItsBlockAndIsClipped) {
    Painted content;
    Drawn::Log log;
    ZxGeMatrix3d upsideDown; // half a turn about the middle of the view
    upsideDown.entry[0][0] = upsideDown.entry[1][1] = -1;
    // Each coordinate c becomes 100 - c, so the content at x 20 to 60, y 60 to 80 moves to x 40 to
    // 80, y 20 to 40.
    upsideDown.entry[0][3] = upsideDown.entry[1][3] = kSize;
    ZxGiClipBoundary leftHalf;
    for (const ZxGePoint2d& p : {ZxGePoint2d(0, 0), {20, 0}, {20, 100}, {0, 100}})
        leftHalf.points.append(p);
    // Each push needs the matching unclip as the entity's last step.
    const auto clip = [&](auto&, auto& geometry) { geometry.pushClipBoundary(&leftHalf); };
    const auto unclip = [](auto&, auto& geometry) { geometry.popClipBoundary(); };

    Entity* turned = add({}, script::pushTransform(upsideDown), gdi(content, {20, 60, 0}, {40, 0, 0}, {0, 20, 0}),
                         script::popTransform());
    Entity* clipped = add({}, clip, gdi(content, {0, 0, 0}, {40, 0, 0}, {0, 20, 0}), unclip);
    Entity* own = add({}, [](auto&, auto&) {});
    change(own, [&](Entity& e) {
        e.worldComplete = false;
        e.viewport = {clip,
                      [&](auto&, auto& geometry) {
                          geometry.ownerDraw2d({10, 70, 0}, {30, 90, 0}, new Drawn(log, false));
                      },
                      unclip};
    });
    draw();
    EXPECT_EQ(pixel(60, 23), kBlue) << "the upper half lies below";
    EXPECT_EQ(pixel(60, 37), kRed);
    EXPECT_EQ(pixel(38, 30), kBackground);
    EXPECT_EQ(pixel(18, 5), kRed);
    EXPECT_EQ(pixel(18, 15), kBlue);
    EXPECT_EQ(pixel(22, 5), kBackground);
    EXPECT_EQ(pixel(18, 80), kGreen);
    EXPECT_EQ(pixel(22, 80), kBackground);
    // Clipping at x = 20 holds for picking too: 15 lies in the part still seen, 25 in the one cut
    // away.
    EXPECT_FALSE(point(15, 80).empty());
    EXPECT_TRUE(point(25, 80).empty());
    for (Entity* entity : {turned, clipped, own})
        db.erase(entity->objectId());
    draw();
    EXPECT_EQ(content.references + log.alive, 0);
}
