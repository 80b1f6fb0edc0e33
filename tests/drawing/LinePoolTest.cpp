// Lines that look alike are drawn by pools when that is switched on. Hosts don't notice.

#include "drawing/PickFixture.h"

#include "common/GsDiagnosticSwitches.h"
#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "render/scene/ARenderNode.h"
#include "view/GsView.h"
#include "worlds/GsObjectManager.h"

#include <cmath>
#include <optional>

namespace {

// Gives the view a second root, that of the highlight model, so highlighted entities have a place
// in the picture. The members at the end are built in their order, root out of highlights, before
// the constructor's body adds both. The destructor goes backwards: root leaves the view, its model
// destroys it, and the model goes last.
struct LinePools : PickFixture {
    LinePools() { view->add(root, highlights); }
    ~LinePools() override {
        // The switch is global and the test leaves it on, so it must go off here, or later tests
        // would draw with pools.
        diagnosticSwitches.linePools = false;
        view->erase(root);
        highlights->destroyHighlightDrawable(root);
        kernel->deleteModel(highlights);
    }

    /// A curve of many points, which merged lines leave alone.
    static auto wave(double y, double from = 5, double to = 95) {
        // The 561 points run over 21 radians, a bit more than three waves, 3 units up and down.
        // Waves that are 7 apart keep clear of each other: one about y = 10 ends at 13, the next
        // begins at 14.
        std::vector<ZxGePoint3d> points;
        for (int i = 0; i <= 560; ++i)
            points.emplace_back(from + (to - from) * i / 560, y + 3 * std::sin(i * 0.0375), 0);
        return script::polyline(points);
    }
    /// Render nodes of the scene.
    int64_t shownNodes() {
        // The lambda goes to the draw thread and counts there; the call has to wait for its
        // result.
        return GsGlobals::get().drawThread.load()->send(
            "count", [&] { return static_cast<GsView*>(view)->drawView()->objectManager(0)->world()->Count(); });
    }

    /// All that a host sees of the drawing: the picture, and the places in it that picks find, by the order of adding.
    struct Seen {
        std::vector<uint32_t> frame;
        std::vector<std::vector<int64_t>> picks;
        bool operator==(const Seen&) const = default;
    };
    Seen look() {
        draw();
        Seen seen{frame(), {}};
        // A list is added even for no hits, so the lists of two runs line up. A hit becomes its
        // entity's index times 100 plus the marker, as ids differ between runs: entity 15 with
        // marker 0 gives 1500. Sorting takes the order of hits out of the comparison.
        const auto note = [&](const std::vector<Hit>& hits) {
            std::vector<int64_t>& found = seen.picks.emplace_back();
            for (const Hit& hit : hits)
                found.push_back(
                    (std::ranges::find(entities, hit.entity, [](Entity* entity) { return entity->objectId(); }) -
                     entities.begin()) *
                        100 +
                    hit.marker);
            std::ranges::sort(found);
        };
        for (int y = 9; y < kSize; y += 21)
            for (int x = 12; x < kSize; x += 25) {
                note(rectangle(kCrossing, x - 3, y - 3, x + 3, y + 3));
                if (const auto nearest = rectangle(kCrossing, x - 3, y - 3, x + 3, y + 3, true); !nearest.empty())
                    note({nearest.front()});
            }
        note(rectangle(kWindow, 2, 20, 98, 62));
        note(rectangle(kWindow, 2, 20, 98, 62, true));
        note(polygon(kCrossingPolygon, {10, 10, 60, 20, 30, 70}));
        return seen;
    }
    /// Everything that the entity shows, for picks inside of it.
    std::vector<Hit> inside(Entity* entity) {
        ZxDbBlockTableRecord* space = nullptr;
        EXPECT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        ZxArray<ZxGsDrawableLink> path;
        // The path leads from model space to the entity and confines the pick to it, while the
        // rectangle spans the whole view.
        path.append({space->objectId(), space});
        path.append({entity->objectId(), entity});
        space->close();
        ZxQorSelectionRequest request;
        const int32_t all[] = {0, 0, kSize, kSize};
        std::copy(std::begin(all), std::end(all), request.rect);
        request.path = &path;
        return select(request, kCrossing);
    }
    void highlight(Entity* entity, bool on) {
        ZxArray<ZxGsDrawableLink> path;
        path.append({db.modelSpace(), nullptr});
        path.append({entity->objectId(), entity});
        if (on)
            EXPECT_TRUE(highlights->highlightPath(path, 0, GS::HighlightStyle(6), view, false, false));
        else
            highlights->unhighlightPath(path, 0, view);
    }

    std::vector<Entity*> entities;
    ZxQorIntModel* highlights = static_cast<ZxQorIntModel*>(
        kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 1, view);
};
INSTANTIATE_TEST_SUITE_P(Threading, LinePools, testing::Bool());

// Plays the same changes twice, without pools and with them, and compares what look() saw at each
// step. Within run, entities 0 to 11 are waves, 12 and 13 inserts and 14 to 21 straight lines; the
// indexes used in the steps rest on this order.
TEST_P(LinePools, lookLikeSingleLines) {
    // A block of lines, shown in two places.
    ZxDbBlockTableRecord* block = db.addBlock(L"Block");
    for (int i = 0; i < 6; ++i)
        db.addEntity(
            [i](ZxGiWorldDraw& draw) {
                const ZxGePoint3d ends[] = {{3.0 * i, 0, 0}, {3.0 * i + 2, 12, 0}};
                draw.geometry().polylineWithNormal(2, ends, nullptr, -1);
                return true;
            },
            {}, block->objectId());
    const auto insert = [&](double x, double y, double scale) {
        // The scale applies first, then the shift. With -1.5 the block's 17 units are mirrored and
        // stretched, from x = 90 down to 64.5.
        return add({}, script::pushTransform(ZxGeMatrix3d::translation({x, y, 0}) * ZxGeMatrix3d::scaling(scale, 1, 1)),
                   script::draw(block), script::popTransform());
    };
    const auto run = [&](bool pools, int64_t& nodesThere) {
        diagnosticSwitches.linePools = pools;
        entities.clear();
        for (int i = 0; i < 12; ++i)
            entities.push_back(add({}, wave(10 + 7 * i)));
        entities.push_back(insert(20, 30, 1));
        entities.push_back(insert(90, 60, -1.5));
        for (int i = 0; i < 8; ++i) // across the waves, and merged before they are pooled
            entities.push_back(add({}, script::line({10.5 + 10 * i, 5, 0}, {12.5 + 10 * i, 95, 0})));
        std::vector<Seen> seen{look()};
        nodesThere = shownNodes();
        const auto step = [&](Entity* entity, const std::function<void(Entity&)>& what) {
            change(entity, what);
            seen.push_back(look());
        };
        // The colour goes in front of the geometry, since it holds for what the entity draws after
        // it.
        const auto colored = [](uint32_t color) {
            return [color](Entity& entity) { entity.world.insert(entity.world.begin(), trueColor(color)); };
        };
        step(entities[4], colored(kRed));
        step(entities[15], colored(kGreen));
        step(entities[0], [](Entity& entity) { entity.world = {wave(50)}; });
        for (Entity* entity : {entities[2], entities[4], entities[7], entities[14], entities[18]}) {
            highlight(entity, true);
            seen.push_back(look());
        }
        step(entities[8], [](Entity& entity) { entity.world = {wave(70, 20, 60)}; });
        // Wave 7 goes while it is highlighted. The vector keeps the erased ones, so the indexes of
        // the others, and with them the noted hits, stay as they were.
        for (const int gone : {1, 7, 11, 16})
            db.erase(entities[size_t(gone)]->objectId());
        seen.push_back(look());
        const auto hits = inside(entities[5]);
        EXPECT_EQ(PickFixture::entities(hits), std::vector{entities[5]->objectId()}) << pools;
        for (Entity* entity : {entities[2], entities[4], entities[7], entities[14], entities[18]})
            highlight(entity, false);
        lookAt({13, 7, 0});
        seen.push_back(look());
        lookAt({0, 0, 0});
        // The rest goes too, and the draw lets the scene drop its nodes, so the next run starts
        // from an empty view.
        for (size_t i = 0; i < entities.size(); ++i)
            if (i != 1 && i != 7 && i != 11 && i != 16)
                db.erase(entities[i]->objectId());
        draw();
        return seen;
    };
    int64_t single = 0, pooled = 0;
    const std::vector<Seen> expected = run(false, single);
    const auto nodes = [] {
        return VYR::Objects::NetObjectCountImpl<VYR::Graphics::ARenderNode>::mNetObjectCount.load();
    };
    // Taken after the first run, so what the drawing keeps for good is already in it; a render
    // node that the pools failed to free would raise the later count.
    const int left = nodes();
    const std::vector<Seen> seen = run(true, pooled);
    ASSERT_EQ(seen.size(), expected.size());
    for (size_t i = 0; i < seen.size(); ++i) {
        EXPECT_EQ(seen[i].picks, expected[i].picks) << "step " << i;
        EXPECT_TRUE(seen[i].frame == expected[i].frame) << "step " << i;
    }
    EXPECT_GE(single, 12 + 2 + 1);
    EXPECT_EQ(pooled, 4);
    EXPECT_EQ(shownNodes(), 0);
    EXPECT_EQ(nodes(), left) << "something stays behind";
}

} // namespace
