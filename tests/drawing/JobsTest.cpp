#include "drawing/PickFixture.h"

#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiMapper.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiTextStyle.h"

#include <tuple>

namespace {

using Traits = ZxGiSubEntityTraits;

/// Entities draw for a view or for jobs: what is seen and picked is the same.
struct BothRoads : PickFixture {
    ~BothRoads() override { Spanlet::global()->config()->gsPath = false; }

    /// A place in a field of cells, so that all calls of one entity lie side by side.
    struct Cell {
        double x, y;
        ZxGePoint3d at(double dx, double dy) const { return {x + dx, y + dy, 0}; }
    };
    using Call = std::function<void(Traits&, ZxGiWorldGeometry&, const Cell&)>;

    struct Seen {
        std::vector<uint32_t> picture;
        std::vector<std::vector<int64_t>> markers; // of each cell
    };
    static constexpr int kCell = 20, kRow = kSize / kCell;

    Seen see(const std::vector<Call>& calls, bool byJobs) {
        Spanlet::global()->config()->gsPath = byJobs;
        Entity* entity = add({}, [&](Traits& traits, auto& geometry) {
            if constexpr (std::is_base_of_v<ZxGiWorldGeometry, std::decay_t<decltype(geometry)>>)
                for (size_t i = 0; i < calls.size(); ++i) {
                    traits.setColor(uint16_t(i % 6 + 1));
                    traits.setSelectionMarker(int64_t(i) + 100);
                    traits.setFillType(kFillNever);
                    calls[i](traits, geometry, {double(i % kRow * kCell) + 2.5, double(i / kRow * kCell) + 2.5});
                }
        });
        draw();
        Seen seen{frame(), {}};
        for (size_t i = 0; i < calls.size(); ++i) {
            const int x = int(i) % kRow * kCell, y = int(i) / kRow * kCell;
            std::vector<int64_t>& markers = seen.markers.emplace_back();
            for (const Hit& hit : rectangle(kCrossing, x + 1, y + 1, x + kCell - 1, y + kCell - 1))
                markers.push_back(hit.marker);
            std::ranges::sort(markers);
            markers.erase(std::unique(markers.begin(), markers.end()), markers.end());
        }
        db.erase(entity->objectId());
        draw();
        return seen;
    }

    void compare(const std::vector<Call>& calls, const std::vector<size_t>& withoutMarker = {}) {
        ASSERT_LE(calls.size(), size_t(kRow * kRow));
        const Seen byView = see(calls, false), byJobs = see(calls, true);
        for (size_t i = 0; i < calls.size(); ++i) {
            int different = 0, drawn = 0;
            for (int y = 0; y < kCell; ++y)
                for (int x = 0; x < kCell; ++x) {
                    const size_t at =
                        size_t(kSize - 1 - (int(i) / kRow * kCell + y)) * kSize + size_t(int(i) % kRow * kCell + x);
                    different += (byView.picture[at] & 0xFFFFFF) != (byJobs.picture[at] & 0xFFFFFF);
                    drawn += (byView.picture[at] & 0xFFFFFF) != kBackground;
                }
            EXPECT_EQ(different, 0) << "call " << i;
            EXPECT_GT(drawn, 0) << "call " << i;
            if (std::ranges::find(withoutMarker, i) == withoutMarker.end())
                EXPECT_EQ(byView.markers[i], byJobs.markers[i]) << "call " << i;
            else
                EXPECT_EQ(byJobs.markers[i], std::vector<int64_t>{0}) << "call " << i;
        }
    }
};

} // namespace

TEST_P(BothRoads, drawLinesAlike) {
    const ZxDbObjectId dashed = db.addLinetype(L"DASHED", {2, -2})->objectId();
    compare({
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 9), c.at(3, 14)};
            g.polylineWithNormal(3, line, nullptr, 7);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setLineType(dashed);
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 0), c.at(14, 14)};
            g.polylineWithNormal(3, line, nullptr, -1);
            t.setLineType(db.continuousLinetype());
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d corners[] = {c.at(0, 0), c.at(14, 0), c.at(7, 14)};
            g.polygon(3, corners);
        },
        [](auto& t, auto& g, auto& c) {
            t.setFillType(kFillAlways);
            const ZxGePoint3d corners[] = {c.at(0, 0), c.at(14, 0), c.at(7, 14)};
            g.polygon(3, corners);
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d dots[] = {c.at(1, 1), c.at(5, 5), c.at(9, 9)};
            const int64_t markers[] = {31, 32, 33};
            g.polypoint(3, dots, nullptr, markers);
        },
        [](auto&, auto& g, auto& c) {
            g.rowOfDots(5, c.at(0, 3), {3, 0, 0});
        },
        [](auto& t, auto& g, auto& c) {
            t.setThickness(5);
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 9)};
            g.polylineWithNormal(2, line, nullptr, -1);
            t.setThickness(0);
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 14), c.at(14, 0)};
            g.worldLine(line);
        },
        [](auto&, auto& g, auto& c) {
            g.pushModelTransform(ZxGeMatrix3d::translation({c.x, c.y, 0}));
            g.pushModelTransformFromNormal({0, 0, 1});
            const ZxGePoint3d line[] = {{0, 0, 0}, {9, 9, 0}};
            g.polylineWithNormal(2, line, nullptr, -1);
            g.popModelTransform();
            g.popModelTransform();
        },
        [](auto&, auto& g, auto& c) {
            ZxDbPolyline polyline;
            polyline.vertices = {
                {{c.x, c.y}, 0.5}, {{c.x + 10, c.y}}, {{c.x + 10, c.y + 10}, 0, 3, 3}, {{c.x, c.y + 10}}};
            g.pline(polyline);
        },
    });
}
TEST_P(BothRoads, drawCurvesAlike) {
    compare({
                [](auto&, auto& g, auto& c) {
                    g.circle(c.at(7, 7), 6, {0, 0, 1});
                },
                [](auto& t, auto& g, auto& c) {
                    t.setFillType(kFillAlways);
                    g.circleByThreePoints(c.at(1, 7), c.at(7, 13), c.at(13, 7));
                },
                [](auto&, auto& g, auto& c) {
                    ZxArray<ZxGePoint3d> control;
                    ZxArray<double> knots, weights;
                    for (const ZxGePoint3d& point : {c.at(0, 0), c.at(7, 14), c.at(14, 0)})
                        control.append(point);
                    for (double knot : {0, 0, 0, 1, 1, 1})
                        knots.append(knot);
                    g.spline(2, control, knots, weights, 0);
                },
                [](auto&, auto& g, auto& c) {
                    g.circularArc(c.at(7, 7), 6, {0, 0, 1}, {1, 0, 0}, 4, kArcSimple);
                },
                [](auto& t, auto& g, auto& c) {
                    t.setFillType(kFillAlways);
                    g.circularArcByThreePoints(c.at(1, 7), c.at(7, 13), c.at(13, 7), kArcChord);
                },
                [](auto&, auto& g, auto& c) {
                    g.ellipticalArc(c.at(7, 7), {0, 0, 1}, 6, 3, 0, 6.283185307179586, 0.5, kArcSimple);
                },
                [](auto&, auto& g, auto& c) {
                    g.ellipticalArc(c.at(7, 7), {0, 0, 1}, 6, 3, 1, 4, 0.5, kArcSimple);
                },
            },
            {3, 4, 5, 6});
}

TEST_P(BothRoads, drawFacesTextsAndImagesAlike) {
    ZxGiTextStyle letters;
    letters.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilySwiss);
    letters.setTextSize(8);
    ZxGiTextStyle strokes;
    strokes.setTextSize(8);
    static const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC2FF00FF), ZxCmEntityColor(0xC0000000)};
    static const int16_t indices[] = {3, 0};
    static const int64_t markers[] = {41, 42};
    const auto twoFaces = [](auto& g, auto& c, auto&& describe) {
        const ZxGePoint3d points[] = {c.at(0, 0), c.at(7, 0), c.at(14, 0), c.at(0, 14), c.at(7, 14), c.at(14, 14)};
        const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
        ZxGiFaceData data;
        describe(data);
        g.shell(6, points, 10, faces, nullptr, &data, nullptr, nullptr, true);
    };
    auto* red = db.addLayer(L"Red", ZxCmEntityColor(0xC2000000 | kRed));
    const ZxDbObjectId layers[] = {db.baseLayer(), red->objectId()};
    Entity* part = new Entity;
    part->world = {trueColor(kGreen), script::circle({5, 5, 0}, 4)};
    const std::unique_ptr<Entity> owned(part);
    compare({
        [&](auto&, auto& g, auto& c) { twoFaces(g, c, [](auto& data) { data.setSelectionMarkers(markers); }); },
        [&](auto&, auto& g, auto& c) { twoFaces(g, c, [](auto& data) { data.setTrueColors(colors); }); },
        [&](auto&, auto& g, auto& c) { twoFaces(g, c, [](auto& data) { data.setColors(indices); }); },
        [&](auto&, auto& g, auto& c) {
            static const ZxCmEntityColor byLayer[] = {ZxCmEntityColor(0xC0000000), ZxCmEntityColor(0xC0000000)};
            twoFaces(g, c, [&](auto& data) {
                data.setTrueColors(byLayer);
                data.setLayerIds(layers);
            });
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d grid[] = {c.at(0, 0), c.at(7, 0), c.at(14, 0), c.at(0, 14), c.at(7, 12), c.at(14, 14)};
            ZxGiFaceData data;
            data.setSelectionMarkers(markers);
            g.mesh(2, 3, grid, nullptr, &data, nullptr, true);
        },
        [](auto&, auto& g, auto& c) { g.sphere(c.at(7, 7), 6); },
        [](auto&, auto& g, auto& c) {
            g.box(c.at(2, 2), {9, 0, 0}, {0, 9, 0}, {0, 0, 5});
        },
        [](auto&, auto& g, auto& c) {
            const uint32_t copies = 2, corners = 4;
            const ZxGePoint3d places[] = {c.at(0, 0), c.at(8, 8)},
                              square[] = {{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {0, 6, 0}};
            const ZxCmEntityColor outline(0xC2000000 | kGreen), fill(0xC2000000 | kBlue);
            const ZxCmTransparency half(uint8_t(128));
            g.polyPolygon(1, &copies, places, &corners, square, &outline, nullptr, &fill, &half);
        },
        [&](auto&, auto& g, auto& c) {
            g.text(c.at(0, 2), {0, 0, 1}, {1, 0, 0}, L"A%%uB", -1, false, letters);
        },
        [&](auto&, auto& g, auto& c) {
            g.text(c.at(0, 2), {0, 0, 1}, {1, 0, 0}, L"AB", -1, false, strokes);
        },
        [](auto&, auto& g, auto& c) {
            const uint32_t pixels[] = {0xFFFF0000, 0xFF0000FF, 0xFF00FF00, 0xFFFFFFFF};
            g.image({2, 2, pixels}, c.at(0, 0), {14, 0, 0}, {0, 14, 0}, 0);
        },
        [&](auto&, auto& g, auto& c) {
            g.pushModelTransform(ZxGeMatrix3d::translation({c.x, c.y, 0}));
            g.draw(part);
            g.popModelTransform();
        },
    });
}

/// What a drawing of many large shells costs the user's thread.
TEST_P(BothRoads, leaveLargeShellsToTheRegenThread) {
    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> faces;
    for (int y = 0; y <= 30; ++y)
        for (int x = 0; x <= 30; ++x)
            points.emplace_back(x * 3.0, y * 3.0, 0);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 30; ++x) {
            const int corner = y * 31 + x;
            faces.insert(faces.end(), {4, corner, corner + 1, corner + 32, corner + 31});
        }
    const std::vector<int16_t> colors(900, 3);
    for (bool byJobs : {false, true}) {
        Spanlet::global()->config()->gsPath = byJobs;
        Entity* entity = add({}, [&](auto&, auto& geometry) {
            ZxGiFaceData data;
            data.setColors(colors.data());
            geometry.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, &data,
                           nullptr, nullptr, false);
        });
        draw();
        EXPECT_EQ(pixel(45, 45), kGreen);
        EXPECT_EQ(pixel(95, 95), kBackground);
        db.erase(entity->objectId());
    }
}

INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, BothRoads, testing::Bool());
