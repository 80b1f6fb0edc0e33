// Highlighting as a host uses it: a model for it in the view, and paths from picks.

#include "drawing/PickFixture.h"

#include "host/OwnerDraw.h"
#include "host/OwnerDrawSelector.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "older/KV_Shared_Image.h"

#include <gmock/gmock.h>

namespace {

using Path = ZxArray<ZxGsDrawableLink>;

struct HighlightTest : PickFixture {
    HighlightTest() { view->add(root, highlights); }
    ~HighlightTest() override {
        view->erase(root);
        highlights->destroyHighlightDrawable(root);
        kernel->deleteModel(highlights);
    }

    struct Part {
        Path path;
        int64_t marker = 0;
    };
    /// What lies at a place.
    Part at(int x, int y) {
        Part found;
        ZxQorSelectionRequest request;
        const int32_t rect[] = {x - 2, kSize - y - 2, x + 2, kSize - y + 2};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.singleHit = true;
        request.mode = kCrossing;
        request.context = &found;
        request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
            auto& part = *static_cast<Part*>(context);
            if (hit->flag == 0 && part.path.isEmpty())
                part = {data->drawablePath(), data->marker()};
            return false;
        };
        EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
        EXPECT_FALSE(found.path.isEmpty());
        return found;
    }
    void highlight(const Part& part, uint32_t style = 6, bool wholeEntity = true) {
        EXPECT_TRUE(highlights->highlightPath(part.path, wholeEntity ? 0 : part.marker, GS::HighlightStyle(style), view,
                                              false, false));
    }
    ZxQorIntModel* highlights = static_cast<ZxQorIntModel*>(
        kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 1, view);
};
INSTANTIATE_TEST_SUITE_P(Threading, HighlightTest, testing::Bool());

TEST_P(HighlightTest, showsAndGoesWithoutATrace) {
    add({}, script::polyline({{10, 20, 0}, {90, 20, 0}}));
    add({}, DrawingFixture::rectangle(10, 40, 50, 80));
    draw();
    const std::vector<uint32_t> plain = frame();
    const Part line = at(50, 20), face = at(30, 60);
    highlight(line);
    draw();
    EXPECT_NE(frame(), plain);
    highlight(face);
    draw();
    highlights->unhighlightPath(line.path, 0, view);
    highlights->unhighlightPath(face.path, 0, view);
    draw();
    EXPECT_EQ(frame(), plain);
}

/// Tells which of its parts it has drawn highlighted.
struct SelfDrawn final : OwnerDraw {
    explicit SelfDrawn(std::vector<uint64_t>& highlighted) : highlighted(highlighted) {}
    void draw(OwnerDrawContext&) override {}
    void drawHighlighted(OwnerDrawContext&, uint8_t, uint64_t marker) override { highlighted.push_back(marker); }
    bool drawsToImage() const override { return false; }
    KV_Shared_Image drawToImage(OwnerDrawContext&, int32_t*, bool&) override { return {}; }
    bool supportsHighlight() const override { return true; }
    std::unique_ptr<OwnerDrawSelector> selector() override {
        struct Part final : OwnerDrawSelector {
            bool given = false;
            const float box[6] = {10, 10, 0, 30, 30, 0};
            bool needsContext() override { return false; }
            bool begin(const ZxGePoint3d&, const ZxGePoint3d&, const KV_Matrix&, OwnerDrawContext*) override {
                return true;
            }
            uint64_t currentMarker() override { return 7; }
            const float* currentBox() override { return box; }
            bool next() override { return !std::exchange(given, true); }
            bool isDone() override { return false; }
        };
        return std::make_unique<Part>();
    }
    bool hasPixelExtent() const override { return true; }
    int32_t pixelWidth() const override { return 10; }
    int32_t pixelHeight() const override { return 10; }
    std::vector<uint64_t>& highlighted;
};

TEST_P(HighlightTest, whatDrawsItselfIsToldItsParts) {
    std::vector<uint64_t> highlighted;
    Entity* entity = add({});
    change(entity, [&](Entity& e) {
        e.worldComplete = false;
        e.viewport = {[&](auto&, auto& geometry) {
            geometry.ownerDraw2d({10, 10, 0}, {30, 30, 0}, new SelfDrawn(highlighted));
        }};
    });
    draw();
    EXPECT_TRUE(highlighted.empty());
    const Part part = at(20, 20);
    EXPECT_EQ(part.marker, 7);
    highlight(part, 6, true);
    draw();
    EXPECT_THAT(highlighted, testing::Each(0));
    EXPECT_FALSE(highlighted.empty());
}

} // namespace
