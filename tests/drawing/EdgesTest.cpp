// Edges of bodies as visual styles draw them and picks find them, beside a plan that is reckoned.

#include "drawing/PickFixture.h"
#include "drawing/PlanOfEdges.h"
#include "support/MaterialTools.h"

#include "host/GsWmfPainterBuilder.h"
#include "host/QorInternalServices.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxWmfPainter.h"
#include "windows/MemoryDeviceContext.h"

#include <numeric>

namespace {

// Gives the tests below a line drawing style, a way to look at the origin, a plot of the same
// view, and clicks that report hits. Colours tell the kinds of lines apart, so pixels can be
// judged without knowing which stroke made them.
struct Edges : PickFixture {
    /// Hidden lines: edges are green, outlines red, hidden edges blue.
    static Style lineDrawing(int shown, int modifiers = 0) {
        // Faces take the background colour: they can't be seen, yet they hide what lies behind
        // them. Edges are shown from a crease angle of 30 degrees on. Own edge colour is always
        // added to the modifiers, so that lines are green and do not take the colour of their
        // entity.
        Style style(Style::kFlat);
        style.setTrait(Style::kFaces, int(Style::kUnlitFaces));
        style.setTrait(Style::kFaceColors, int(Style::kBackgroundColor));
        style.setTrait(Style::kEdges, int(Style::kFacetEdges));
        style.setTrait(Style::kCreaseAngle, 30.);
        style.setTrait(Style::kEdgeModifiers, modifiers | Style::kOwnEdgeColor);
        style.setTrait(Style::kEdgeColor, ZxCmColor(0, 255, 0));
        style.setTrait(Style::kEdgeDisplay, shown);
        style.setTrait(Style::kSilhouetteColor, ZxCmColor(255, 0, 0));
        style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 0, 255));
        return style;
    }
    void lookFrom(const ZxGePoint3d& eye, double shown = kSize) {
        const ZxGeVector3d aside(0.3, 0.3, 0.3); // else lines run between two pixels
        // The eye and its target are shifted alike, so the direction stays as asked. Both sides of
        // the field measure shown units: with 50 of them on 100 pixels, a unit is two pixels wide.
        view->setView(eye + aside, ZxGePoint3d(0, 0, 15) + aside, {0, 0, 1}, shown, shown, ZxGsView::kParallel);
    }
    /// On paper of the window's size and colour.
    std::vector<uint32_t> plot() {
        windows::MemoryDeviceContext paper(kSize, kSize);
        // The tests compare untouched pixels with the background, so the paper needs that colour
        // first.
        paper.FillRect(0, 0, kSize, kSize, kBackground);
        WmfPaintParameters page;
        page.view = view, page.width = page.height = kSize;
        QorInternalServices* services = GetQorInternalServicesInstance();
        ZxDbBlockTableRecord* space = nullptr;
        EXPECT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        services->painterBuilder()->prepare(page);
        ZxArray<ZxWmfPainter*> painters;
        painters.append(services->painterBuilder()->createPainter(services->nodeOf(space)));
        services->drawToMetafile(painters, &paper);
        // The painter was made for the block, so it goes before the block is closed.
        services->painterBuilder()->destroyPainter(painters[0]);
        space->close();
        return paper.pixels();
    }
    static int unlike(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
        // Adds up the places where the pictures differ: {1, 2, 3} against {1, 5, 3} gives 1. The
        // second picture must be at least as long as the first.
        return std::inner_product(a.begin(), a.end(), b.begin(), 0, std::plus(), std::not_equal_to());
    }
    // Picks with a crossing box around the pixel; a reach of 0 shrinks it to a point.
    std::vector<Hit> click(int x, int y, int reach) {
        return rectangle(kCrossing, x - reach, y - reach, x + reach, y + reach, true);
    }
};
INSTANTIATE_TEST_SUITE_P(Threaded, Edges, testing::Values(true));

} // namespace

// Compares pictures with the reckoned plan in both directions: where the plan has a line, its
// colour must be near, and far from planned lines the picture must be empty. This is done for two
// eyes, five kinds of strokes, with and without outlines, and for the thin strokes also on paper.
TEST_P(Edges, areDrawnAsTheyAreSeen) {
    // A body is given by the middle of its foot, then width, depth and height. A depth of 0 makes
    // it round.
    const std::vector<Body> bodies{{{0, 0, 0}, 80, 50, 10, 12}, {{-24, 40, 0}, 20, 0, 35}, {{22, 40, 0}, 30, 15, 25}};
    std::vector<Entity*> entities;
    for (const Body& body : bodies)
        entities.push_back(add({}, body.draw()));
    // The "heavy" mixture depends on this: its weight of 50 is to show in the window as well.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    struct Mixture {
        const char* name;
        int modifiers, reach; ///< how far strokes lie beside their line
        int weight = 0;
    };
    const Mixture mixtures[]{{"thin", 0, 1},
                             {"heavy", 0, 2, 50},
                             {"by hand", Style::kJitters, 4},
                             {"with a brush", Style::kTexturedStrokes, 9},
                             {"with gaps", Style::kLeavesGaps, 1}};
    const std::wstring brush = picture("white", 16, [](int, int) { return 0xFFFFFF; });
    for (const ZxGePoint3d& eye : {ZxGePoint3d(0, -200, 15), ZxGePoint3d(-100, -200, 150)}) {
        lookFrom(eye);
        // The plan holds places in the picture, so it is made anew after each change of the view.
        const std::vector<EdgePlace> plan = planOfEdges(bodies, *view);
        for (const Mixture& mixture : mixtures) {
            for (Entity* entity : entities)
                entity->setLineWeight(mixture.weight);
            // The plus turns the single flag into an int, since both entries of the list must have
            // one type.
            for (const int shown : {+Style::kHiddenEdges, Style::kSilhouettes | Style::kHiddenEdges}) {
                Style style = lineDrawing(shown, mixture.modifiers);
                style.setTrait(Style::kStrokeTexture, brush);
                style.setTrait(Style::kHaloGap, mixture.modifiers & Style::kLeavesGaps ? 3 : 0);
                view->setVisualStyle(style);
                draw();
                for (const bool isPlot : {false, true}) {
                    if (isPlot && mixture.reach > 2)
                        continue; // such strokes take their time
                    const std::vector<uint32_t> picture = isPlot ? plot() : frame();
                    // Rows are stored from the top while y counts from the bottom: y 0 is row 99.
                    // Places outside the picture count as background, so searches near the border
                    // need no check of their own.
                    const auto at = [&](int x, int y) {
                        return x < 0 || y < 0 || x >= kSize || y >= kSize
                                   ? kBackground
                                   : picture[size_t(kSize - 1 - y) * kSize + size_t(x)] & 0xFFFFFF;
                    };
                    // Looks through a square around the place, 3 by 3 pixels for a reach of 1, and
                    // stops at the first pixel that the given test accepts.
                    const auto isNear = [&](const EdgePlace& place, auto color) {
                        for (int y = int(place.y) - mixture.reach; y <= int(place.y) + mixture.reach; ++y)
                            for (int x = int(place.x) - mixture.reach; x <= int(place.x) + mixture.reach; ++x)
                                if (color(at(x, y)))
                                    return true;
                        return false;
                    };
                    // Gaps take the place of outlines.
                    const bool haveOutlines = shown & Style::kSilhouettes && !(mixture.modifiers & Style::kLeavesGaps);
                    std::vector<EdgePlace> drawn;
                    // Places on straight edges stay. Those on round faces have a line only where
                    // they form the outline, and only while outlines are drawn.
                    std::ranges::copy_if(plan, std::back_inserter(drawn), [&](const EdgePlace& place) {
                        return !place.isRound || (haveOutlines && place.isOutline);
                    });
                    // Two maps of the picture: one clears the surroundings of every planned line,
                    // the other those of visible lines alone. The second is a copy of the first,
                    // which therefore has to be declared before it.
                    std::vector<bool> isFree(kSize * kSize, true), isFreeOfSeen = isFree;
                    // Two pixels more than the strokes may reach, so their rims are not taken for
                    // strays. For thin lines this clears 7 by 7 pixels around a place.
                    const int far = mixture.reach + 2;
                    for (const EdgePlace& place : drawn)
                        for (int y = std::max(0, int(place.y) - far); y <= std::min(kSize - 1, int(place.y) + far); ++y)
                            for (int x = std::max(0, int(place.x) - far); x <= std::min(kSize - 1, int(place.x) + far);
                                 ++x) {
                                isFree[size_t(y * kSize + x)] = false;
                                if (!place.isHidden)
                                    isFreeOfSeen[size_t(y * kSize + x)] = false;
                            }
                    int seen = 0, missing = 0, looksHidden = 0, hidden = 0, hiddenMissing = 0, strays = 0;
                    for (const EdgePlace& place : drawn) {
                        const int x = int(place.x), y = int(place.y);
                        if (!place.isHidden) {
                            ++seen;
                            // Either colour will do, since an edge may at the same time be part of
                            // an outline.
                            missing += !isNear(place, [](uint32_t c) { return c == kGreen || c == kRed; });
                            // Blue on a visible line means that it was taken for hidden. With the
                            // brush the strokes are too wide to judge a single pixel, so that case
                            // is left out.
                            looksHidden += mixture.reach < 5 && at(x, y) == kBlue;
                        } else if (isFreeOfSeen[size_t(y * kSize + x)]) {
                            // Hidden lines are judged just where no visible one runs close by, for
                            // it would cover the blue.
                            ++hidden;
                            hiddenMissing += !isNear(place, [](uint32_t c) { return c == kBlue; });
                        }
                    }
                    for (int y = 0; y < kSize; ++y)
                        for (int x = 0; x < kSize; ++x)
                            strays += isFree[size_t(y * kSize + x)] && at(x, y) != kBackground;
                    const std::string what = std::string(mixture.name) + ", shown " + std::to_string(shown) +
                                             (eye.x == 0 ? ", from the front" : ", from above") +
                                             (isPlot ? ", on paper" : "");
                    // Where lines cross, one of them is missing.
                    EXPECT_LE(missing, seen / 20) << what;
                    // Integer division: up to one in twenty may fail, and none at all when fewer
                    // than twenty places were seen.
                    EXPECT_LE(looksHidden, seen / 20) << what;
                    // Gaps also cut into hidden lines near the bodies, so twice as many places may
                    // be missing there.
                    EXPECT_LE(hiddenMissing, hidden / (mixture.modifiers & Style::kLeavesGaps ? 5 : 10)) << what;
                    EXPECT_LE(strays, 5) << what;
                }
            }
        }
    }
}

TEST_P(Edges, behindFacesShowAtAnyHeightAndDistance) {
    view->setVisualStyle(lineDrawing(Style::kHiddenEdges));
    std::vector<uint32_t> expected;
    // The eye moves with the body, so the four pictures should agree although the numbers behind
    // them differ greatly. Far coordinates and a distant eye leave less precision for deciding
    // what lies behind a face.
    for (const double height : {0, 20000})
        for (const double away : {300, 30000}) {
            const ZxGePoint3d foot(0, 0, height);
            const Entity* const body = add({}, Body{foot, 60, 40, 30}.draw());
            // From 30000 units away perspective hardly differs from a parallel view: a point 30
            // units nearer grows by 0.1 percent, about 0.05 pixels at the border of the field.
            // That is why one expected picture serves both.
            view->setView(foot + ZxGeVector3d(-0.2, -0.7, 0.5) * away, foot, {0, 0, 1}, kSize, kSize,
                          away > 300 ? ZxGsView::kPerspective : ZxGsView::kParallel);
            draw();
            if (expected.empty())
                expected = frame();
            // Makes sure that hidden edges are there at all; two pictures without them would agree
            // as well.
            EXPECT_GT(std::ranges::count(frame(), 0xFF000000 | kBlue), 80) << height << ' ' << away;
            EXPECT_LT(unlike(expected, frame()), 10) << height << ' ' << away;
            // Leaves one body in the drawing for the next round.
            db.erase(body->objectId());
        }
}

/// The floor isn't drawn again for them.
TEST_P(Edges, atTheFootOfPreviewsShow) {
    // The same steps serve the preview and the later entity, so the two pictures can be compared.
    const auto body = Body{{0, 0, 0}, 50, 20, 20}.draw();
    ZxGsModel* const previews = kernel->createModel(ZxGsModel::kSprite, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    view->setVisualStyle(lineDrawing(0));
    lookFrom({20, -200, 60});
    add({}, DrawingFixture::rectangle(-60, -60, 60, 60));
    // The floor is on the screen before the preview comes, so the next draw has to fit the
    // preview's edges into a depth that is already there.
    draw();
    Entity preview;
    preview.world = {body};
    // The preview is a local object outside the database. It is shown by the view directly and
    // must be erased from it before the test ends.
    view->add(&preview, previews);
    draw();
    const std::vector<uint32_t> dragged = frame();
    view->erase(&preview);
    // The same body as part of the drawing gives the picture that the preview should have had.
    add({}, body);
    draw();
    EXPECT_LT(unlike(dragged, frame()), 5);
    kernel->deleteModel(previews);
}

/// A thin line leaves out the pixel where it ends.
TEST_P(Edges, ofRoundBodiesHaveNoGaps) {
    add({}, Body{{0, 0, 0}, 60, 0, 20}.draw());
    view->setVisualStyle(lineDrawing(0));
    lookFrom({-70, -100, 100});
    draw();
    const std::vector<uint32_t> picture = frame();
    const ZxGePoint3d middle = view->worldToDeviceMatrix() * ZxGePoint3d(0, 0, 20);
    // Starts a flood from the middle of the lid, at height 20. Device y counts from the bottom, so
    // the row is turned round.
    std::vector<size_t> way{size_t(kSize - 1 - int(middle.y)) * kSize + size_t(middle.x)};
    std::vector<bool> isMet(picture.size());
    while (!way.empty()) {
        const size_t at = way.back(), x = at % kSize, y = at / kSize;
        way.pop_back();
        // Pixels that were met before or carry a line stop the flood. A pixel may be waiting more
        // than once, so this is checked when it is taken out.
        if (isMet[at] || (picture[at] & 0xFFFFFF) != kBackground)
            continue;
        // Reaching the border means that the flood has left through a gap in the rim. The check
        // also comes before the neighbours are added, which keeps their indices inside the
        // picture.
        ASSERT_TRUE(x > 0 && y > 0 && x < kSize - 1 && y < kSize - 1) << "the lid is open";
        isMet[at] = true;
        // Four neighbours without the diagonals: a line whose pixels touch just at their corners
        // still holds the flood back.
        way.insert(way.end(), {at - 1, at + 1, at - kSize, at + kSize});
    }
}

/// What is fixed to the back of a plate stays behind it, though that is no thicker than a pixel. What stands on a plain
/// area has an edge at its foot, however flat the view.
TEST_P(Edges, neitherShowThroughPlatesNorSinkIntoFloors) {
    // Calls f for 101 points between the two ends. On the plate these are 0.76 units apart, less
    // than a pixel, so no pixel column is skipped.
    const auto places = [&](const ZxGePoint3d& from, const ZxGePoint3d& to, auto f) {
        for (int i = 0; i <= 100; ++i) {
            const ZxGePoint3d seen = view->worldToDeviceMatrix() * (from + (to - from) * (i / 100.0));
            f(int(seen.x), int(seen.y));
        }
    };
    Entity* const plate = add({}, Body{{0, 0, 0}, 80, 1.2, 40}.draw());
    // Its middle is at y 10.6 and its depth is 20, so its front is at 0.6, exactly where the back
    // of the 1.2 thick plate is.
    Entity* const fixed = add({}, Body{{0, 10.6, 10}, 50, 20, 20}.draw());
    for (const int shown : {0, +Style::kSilhouettes}) {
        view->setVisualStyle(lineDrawing(shown));
        for (const ZxGePoint3d& eye : {ZxGePoint3d(0, -200, 15), ZxGePoint3d(60, -200, 60)}) {
            lookFrom(eye);
            draw();
            for (const double up : {5, 15, 25, 35})
                places({-38, -0.6, up}, {38, -0.6, up},
                       [&](int x, int y) { EXPECT_EQ(pixel(x, y), kBackground) << shown << ": " << x << ' ' << y; });
        }
    }
    db.erase(plate->objectId()), db.erase(fixed->objectId());
    add({}, DrawingFixture::rectangle(-60, -60, 60, 60));
    add({}, Body{{0, 0, 0}, 50, 20, 20}.draw());
    for (const int shown : {0, +Style::kSilhouettes}) {
        view->setVisualStyle(lineDrawing(shown));
        // The foot is an outline as well, so it turns from green to red once outlines are shown.
        const auto isLine = [&](int x, int y) { return (pixel(x, y) & 0xFFFFFF) == (shown ? kRed : kGreen); };
        // With the eye some 201 units away on the ground, these heights are view angles from about
        // 6 to 56 degrees above the floor.
        for (const double height : {20, 45, 100, 300}) {
            lookFrom({20, -200, 15 + height});
            draw();
            // The front of the body is at y -10, and its corners at x 25 and -25 are left out. A
            // line may lie one pixel above or below the reckoned place.
            places({-24, -10, 0}, {24, -10, 0}, [&](int x, int y) {
                EXPECT_TRUE(isLine(x, y - 1) || isLine(x, y) || isLine(x, y + 1))
                    << shown << ", " << height << ": " << x << ' ' << y;
            });
        }
    }
    // Hidden edges are blue too but are not asked for here, so blue pixels can come from
    // intersections alone. The view is still the last one of the loop.
    Style meetings = lineDrawing(Style::kSilhouettes | Style::kIntersections);
    meetings.setTrait(Style::kIntersectionColor, ZxCmColor(0, 0, 255));
    meetings.setTrait(Style::kSilhouetteWidth, 6);
    view->setVisualStyle(meetings);
    draw();
    EXPECT_LE(std::ranges::count(frame(), 0xFF000000 | kBlue), 3)
        << "the outline covers where the body meets the floor";
}

/// What is made of a body serves all inserts that look like it.
TEST_P(Edges, ofInsertsLookAsThoseOfEachAlone) {
    ZxDbBlockTableRecord* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    part->world = {Body{{0, 0, 0}, 20, 0, 12}.draw(), Body{{0, 0, 12}, 12, 8, 6}.draw()};
    db.addEntity(std::move(part), {}, block->objectId());
    std::vector<ZxDbObjectId> inserts;
    // Each row is x, y, turn in radians and scale along x. The negative scale also mirrors the
    // insert.
    for (const auto& [x, y, turn, scale] : std::vector<std::array<double, 4>>{
             {-25, -25, 0, 1}, {25, -25, 0, 1}, {-25, 25, 0.7, 1}, {25, 25, 0, -0.6}, {0, 0, 0.7, 1}}) {
        // The rightmost matrix acts first: stretch, then turn, then move. In the fourth row a
        // point at x 10 goes to -6 and then to 19.
        const ZxGeMatrix3d place = ZxGeMatrix3d::translation({x, y, 0}) *
                                   ZxGeMatrix3d().setToRotation(turn, ZxGeVector3d::kZAxis) *
                                   ZxGeMatrix3d::scaling(scale, 1, 1);
        inserts.push_back(
            add({}, script::pushTransform(place), script::draw(block), script::popTransform())->objectId());
    }
    // Jitter makes strokes uneven, so equal pictures require that an insert gets the same strokes
    // alone as in company.
    view->setVisualStyle(
        lineDrawing(Style::kSilhouettes | Style::kHiddenEdges, Style::kJitters | Style::kJittersHidden));
    for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
        view->setView({-30, -110, 160}, {0, 0, 5}, {0, 0, 1}, kSize, kSize, projection);
        draw();
        const std::vector<uint32_t> together = frame();
        // The corner pixel stands for the background and must be free of lines.
        std::vector<uint32_t> alone(together.size(), together[0]);
        for (const ZxDbObjectId& shown : inserts) {
            for (const ZxDbObjectId& each : inserts)
                db.erase(each, each != shown);
            draw();
            // Lays the single pictures over each other: what an insert drew replaces the pixel,
            // the rest stays. This equals the common picture as long as the inserts do not cover
            // one another there.
            std::ranges::transform(frame(), alone, alone.begin(),
                                   [&](uint32_t own, uint32_t others) { return own != together[0] ? own : others; });
        }
        // More than 1000 pixels have to be drawn, or two empty pictures would pass as equal.
        EXPECT_LT(std::ranges::count(together, together[0]), kSize * kSize - 1000) << projection;
        EXPECT_EQ(together, alone) << projection;
        // Brings all inserts back for the next projection.
        for (const ZxDbObjectId& each : inserts)
            db.erase(each, false);
    }
}

/// Profiles are blocks of unit length, which inserts stretch, and may mirror.
TEST_P(Edges, ofStretchedInsertsAreThoseOfTheirSize) {
    constexpr double kHeight = 30, kStretch = 3000;
    const Entity* const whole = add({}, Body{{0, 0, 0}, 50, 30, kHeight, 9}.draw());
    ZxDbBlockTableRecord* block = db.addBlock(L"Profile");
    auto unit = std::make_unique<Entity>();
    // The block is 30 / 3000 = 0.01 units high, and the insert stretches it to 30 again. Strokes
    // or creases worked out in the block's own size would come out wrong.
    unit->world = {Body{{0, 0, 0}, 50, 30, kHeight / kStretch, 9}.draw()};
    db.addEntity(std::move(unit), {}, block->objectId());
    const Entity* const insert = add({}, script::pushTransform(ZxGeMatrix3d::scaling(-1, 1, kStretch)),
                                     script::draw(block), script::popTransform());
    view->setVisualStyle(lineDrawing(Style::kSilhouettes));
    // Half the field makes a unit two pixels wide, so smaller differences show.
    lookFrom({-100, -160, 135}, kSize / 2);
    std::vector<uint32_t> seen[2], plotted[2];
    for (const int isInsert : {0, 1}) {
        // Both are in the database, but one of them is erased in each round: the insert first,
        // then the whole body.
        db.erase(whole->objectId(), isInsert), db.erase(insert->objectId(), !isInsert);
        draw();
        seen[isInsert] = frame(), plotted[isInsert] = plot();
    }
    // The outline must really be there before equality says anything.
    EXPECT_GT(std::ranges::count(seen[0], 0xFFFF0000), 100);
    EXPECT_EQ(seen[0], seen[1]);
    EXPECT_EQ(plotted[0], plotted[1]);
}

TEST_P(Edges, withNamesAreFoundByThem) {
    const std::vector<ZxGePoint3d> corners{{-30, -20, 0},  {30, -20, 0},  {30, 20, 0},  {-30, 20, 0},
                                           {-30, -20, 25}, {30, -20, 25}, {30, 20, 25}, {-30, 20, 25}};
    // Six faces, each a count of 4 followed by its corners: the 30 numbers that the shell is
    // given.
    const std::vector<int32_t> faces{4, 0, 3, 2, 1, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4,
                                     4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7};
    std::map<std::pair<int, int>, int64_t> names;
    std::vector<int64_t> markers;
    for (size_t face = 0; face < faces.size(); face += 5)
        for (size_t i = 0; i < 4; ++i) {
            // Two faces share an edge but run along it in opposite directions, so the ends are
            // sorted. The braces matter: this form of minmax returns values, not references to
            // temporaries.
            const auto ends = std::minmax({faces[face + 1 + i], faces[face + 1 + (i + 1) % 4]});
            // The first face to come by an edge names it and the second finds that name, as
            // emplace keeps what is there. Twelve edges get 1000 to 1011, while markers holds 24
            // entries, one for each side of a face.
            markers.push_back(names.emplace(ends, 1000 + int64_t(names.size())).first->second);
        }
    // The entity draws later and perhaps repeatedly, so the lambda keeps its own copies of the
    // lists. The edge data points into them and is made anew for each call.
    add({}, [=](auto&, auto& geometry) {
        ZxGiEdgeData data;
        data.setSelectionMarkers(markers.data());
        geometry.shell(8, corners.data(), 30, faces.data(), &data, nullptr, nullptr, nullptr, false);
    });
    lookFrom({-100, -160, 135});
    for (const int shown : {0, +Style::kSilhouettes}) {
        view->setVisualStyle(lineDrawing(shown));
        draw();
        for (const auto& [ends, name] : names) {
            // Corner 2 is the low one farthest from the eye, and its three edges lie behind the
            // faces. The other nine can be seen.
            if (ends.first == 2 || ends.second == 2)
                continue; // behind the others
            // Stays clear of the ends, where several edges meet and another name could come first.
            for (const double share : {0.3, 0.5, 0.7}) {
                const ZxGePoint3d &from = corners[size_t(ends.first)], &to = corners[size_t(ends.second)];
                const ZxGePoint3d seen = view->worldToDeviceMatrix() * (from + (to - from) * share);
                const std::vector<Hit> hits = click(int(seen.x), int(seen.y), 2);
                ASSERT_FALSE(hits.empty());
                EXPECT_EQ(hits[0].marker, name) << ends.first << " to " << ends.second << ", shown " << shown;
            }
        }
    }
}

/// Nor are edges and outlines that a body hides found before it.
TEST_P(Edges, gapsAroundBodiesAreEmpty) {
    const ZxDbObjectId tube = add({}, Body{{0, 0, 0}, 40, 0, 30}.draw())->objectId();
    add({}, Body{{0, 0, 5}, 20, 0, 20}.draw());
    Style gaps = lineDrawing(0, Style::kLeavesGaps);
    gaps.setTrait(Style::kHaloGap, 8);
    view->setVisualStyle(gaps);
    lookFrom({0, -200, 15});
    draw();
    // At one pixel a unit the tube's left side, 20 units from the middle, is near x 30. The gap of
    // 8 covers the pixels from 22 to 28 beside it, and 31 is on the tube.
    for (int x = 22; x < 29; ++x)
        EXPECT_TRUE(click(x, 50, 0).empty()) << x;
    EXPECT_FALSE(click(31, 50, 0).empty());
    view->setVisualStyle(lineDrawing(Style::kSilhouettes));
    int through = 0;
    for (int turn = 0; turn < 6; ++turn) {
        // Six directions, 0.25 radians apart, seen from 100 units above the target. A field of 50
        // units doubles the scale, so the clicks stay within about 12 units of the middle and thus
        // on the tube.
        lookFrom({200 * std::cos(turn * 0.25), 200 * std::sin(turn * 0.25), 115}, 50);
        draw();
        for (int x = 25; x < 75; x += 4) {
            const std::vector<Hit> hits = click(x, 50, 0);
            // A click that finds nothing counts as well, for the tube must be hit at every one of
            // the 78 places, ahead of the body inside it.
            through += hits.empty() || hits[0].entity != tube;
        }
    }
    EXPECT_EQ(through, 0);
}
