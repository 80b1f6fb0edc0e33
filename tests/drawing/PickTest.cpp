#include "drawing/DrawingFixture.h"

#include "host/GsSelectionHit.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

struct Pick : DrawingFixture {
    struct Hit {
        ZxDbObjectId entity;
        int64_t marker;
    };
    enum Mode : uint32_t { kWindow = 0, kCrossing = 1, kFence = 2, kWindowPolygon = 3, kCrossingPolygon = 4 };

    static bool take(void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
        ZxArray<ZxGsDrawableLink>& path = data->drawablePath();
        if (hit->flag == 0 && path.length() > 0)
            static_cast<std::vector<Hit>*>(context)->push_back({path[path.length() - 1].id, data->marker()});
        return false;
    }
    std::vector<Hit> select(ZxQorSelectionRequest& request, Mode mode) {
        std::vector<Hit> hits;
        request.hit = &take;
        request.context = &hits;
        request.mode = mode;
        EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
        return hits;
    }
    /// Requests count rows from the top, as a mouse does; the tests count them from below.
    std::vector<Hit> rectangle(Mode mode, int x0, int y0, int x1, int y1, bool nearestFirst = false) {
        ZxQorSelectionRequest request;
        const int32_t rect[] = {x0, kSize - y1, x1, kSize - y0};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.singleHit = nearestFirst;
        return select(request, mode);
    }
    std::vector<Hit> point(int x, int y, bool nearestFirst = false) {
        return rectangle(kCrossing, x - 1, y - 1, x + 1, y + 1, nearestFirst);
    }
    std::vector<Hit> polygon(Mode mode, std::vector<int32_t> corners) {
        ZxQorSelectionRequest request;
        corners.insert(corners.end(), {corners[0], corners[1]}); // closed
        for (size_t i = 1; i < corners.size(); i += 2)
            corners[i] = kSize - corners[i];
        request.pointCount = int32_t(corners.size() / 2);
        request.devicePoints = corners.data();
        return select(request, mode);
    }
    static std::vector<ZxDbObjectId> entities(const std::vector<Hit>& hits) {
        std::vector<ZxDbObjectId> found;
        for (const Hit& hit : hits)
            if (std::find(found.begin(), found.end(), hit.entity) == found.end())
                found.push_back(hit.entity);
        return found;
    }
};

} // namespace

TEST_P(Pick, regionsFindWhatTheyShould) {
    const ZxDbObjectId left = add({}, script::line({10, 50, 0}, {30, 50, 0}))->objectId();
    const ZxDbObjectId right = add({}, script::line({40, 50, 0}, {90, 50, 0}))->objectId();
    draw();
    EXPECT_THAT(entities(point(20, 50)), ElementsAre(left));
    EXPECT_THAT(entities(point(35, 50)), IsEmpty());
    EXPECT_THAT(entities(rectangle(kWindow, 5, 40, 60, 60)), ElementsAre(left));
    EXPECT_THAT(entities(rectangle(kCrossing, 5, 40, 60, 60)), UnorderedElementsAre(left, right));
    const std::vector<int32_t> triangle = {5, 40, 60, 40, 20, 80};
    EXPECT_THAT(entities(polygon(kWindowPolygon, triangle)), ElementsAre(left));
    EXPECT_THAT(entities(polygon(kCrossingPolygon, triangle)), UnorderedElementsAre(left, right));
}

TEST_P(Pick, partsAnswerTheirMarkers) {
    const ZxDbObjectId entity = add({}, script::marker(7), script::line({10, 20, 0}, {90, 20, 0}), script::marker(9),
                                    script::line({10, 80, 0}, {90, 80, 0}))
                                    ->objectId();
    draw();
    for (const auto& [y, marker] : {std::pair(20, 7), std::pair(80, 9)}) {
        const std::vector<Hit> hits = point(50, y);
        ASSERT_FALSE(hits.empty());
        EXPECT_EQ(hits[0].entity, entity);
        EXPECT_EQ(hits[0].marker, marker);
    }
}

TEST_P(Pick, nearestComesFirstAlsoInPerspective) {
    const ZxDbObjectId low = add({}, face(20, 20, 80, 80, 0))->objectId();
    const ZxDbObjectId high = add({}, face(20, 20, 80, 80, 30))->objectId();
    view->setVisualStyle(ZxGiVisualStyle(8));
    for (auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
        view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, 100, 100, projection);
        draw();
        EXPECT_THAT(entities(point(50, 50, true)), ElementsAre(high, low)) << projection;
    }
}

TEST_P(Pick, hiddenLayersAndErasedEntitiesAreNotFound) {
    auto* layer = db.addLayer(L"Layer");
    add(layer->objectId(), script::line({10, 20, 0}, {90, 20, 0}));
    const ZxDbObjectId erased = add({}, script::line({10, 80, 0}, {90, 80, 0}))->objectId();
    draw();
    EXPECT_EQ(point(50, 20).size(), 1u);
    layer->setOff(true);
    db.erase(erased);
    draw();
    EXPECT_THAT(entities(point(50, 20)), IsEmpty());
    EXPECT_THAT(entities(point(50, 80)), IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(Threading, Pick, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
