/*
 * Draws small scripted entities and checks by pixels and picks that colours, layers, linetypes,
 * markers, styles and the like reach the right parts and end where they should. The database is
 * filled first, then draw() makes the picture that pixel(), point() and frame() read. Many tests
 * draw again after an edit, an invalidation or a move of the view, because content kept from an
 * earlier drawing must neither go stale nor pass its traits on. Blocks are inserted with differing
 * surroundings to show what their parts inherit and what they don't.
 */
#include "drawing/PickFixture.h"

#include "drawables/attributes/GsPlotStyles.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "older/KV_Plot_Style_Record.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"

namespace {

using Traits = ZxGiSubEntityTraits;

// Extends the fixture by a shell whose two faces can be given different data.
struct TraitsOfEntities : PickFixture {
    /// Two squares side by side, left and right of x = 50, as one shell.
    static auto twoFaces(double y, std::function<void(ZxGiFaceData&)> describe) {
        return [=](Traits&, auto& geometry) {
            const ZxGePoint3d points[] = {{10, y, 0},      {50, y, 0},      {90, y, 0},
                                          {10, y + 20, 0}, {50, y + 20, 0}, {90, y + 20, 0}};
            // A face is its number of corners and then their indices: 4 with 0, 1, 4, 3 is the
            // left square, 4 with 1, 2, 5, 4 the right one. That makes the ten entries named in
            // the call of shell().
            const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
            ZxGiFaceData data;
            describe(data);
            geometry.shell(6, points, 10, faces, nullptr, &data, nullptr, nullptr, true);
        };
    }
};

} // namespace

TEST_P(TraitsOfEntities, facesFollowTheirLayerAndBlock) {
    // Both arrays say the same in two ways: the left face takes the colour of the layer, the right
    // one that of the insert. They are static, so the lambdas below can use them without a capture
    // and they still exist when draw() runs these.
    static const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC0000000), ZxCmEntityColor(0xC1000000)};
    static const int16_t indices[] = {256, 0};
    auto* layer = db.addLayer(L"Parts", ZxCmEntityColor(0xC2000000 | kGreen));
    auto* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    part->world = {twoFaces(10, [](auto& data) { data.setTrueColors(colors); }),
                   twoFaces(40, [](auto& data) { data.setColors(indices); }),
                   DrawingFixture::rectangle(10, 70, 90, 75)};
    // The rectangle comes after the shells in the same entity, so it shows whether the colours of
    // faces end with their shell.
    part->setColor(ZxCmEntityColor(0xC2FFFF00));
    db.addEntity(std::move(part), layer->objectId(), block->objectId());
    Entity* reference = add({}, trueColor(kRed), script::draw(block));
    // The shells span 10 to 30 and 40 to 60 in y, so rows 20 and 50 cross their middles, with x =
    // 30 in the left face and x = 70 in the right one.
    const auto check = [&](uint32_t ofLayer, uint32_t ofBlock) {
        draw();
        for (int y : {20, 50}) {
            EXPECT_EQ(pixel(30, y), ofLayer) << y;
            EXPECT_EQ(pixel(70, y), ofBlock) << y;
        }
        EXPECT_EQ(pixel(50, 72), 0xFFFF00u) << "the entity's own again";
    };
    check(kGreen, kRed);
    // Neither the part nor its insert is edited here, yet the left faces must follow the layer.
    layer->setColor(ZxCmEntityColor(0xC2000000 | kBlue));
    check(kBlue, kRed);
    change(reference, [&](Entity& entity) { entity.world = {trueColor(0xFF00FF), script::draw(block)}; });
    check(kBlue, 0xFF00FF);
}

TEST_P(TraitsOfEntities, partsDontDependOnWhatIsAroundThem) {
    auto* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    const auto thick = [](Traits& traits, auto&) { traits.setThickness(5); };
    part->world = {trueColor(kGreen), script::polygon({{10.5, 10.5, 0}, {40.5, 10.5, 0}, {40.5, 40.5, 0}}), thick,
                   script::linetype(db.byBlockLinetype()), script::line({10, 60.5, 0}, {90, 60.5, 0})};
    db.addEntity(std::move(part), {}, block->objectId());
    // The insert sets a fill type, a thickness and a linetype before it draws the block. Just the
    // linetype may reach the part, whose line asks for it by block; the triangle must still be
    // filled.
    add({}, script::fill(kFillNever), thick, script::linetype(db.addLinetype(L"DASHED", {5, -5})->objectId()),
        script::draw(block));
    draw();
    const std::vector<uint32_t> first = frame();
    EXPECT_EQ(pixel(35, 20), kGreen) << "filled";
    int gaps = 0;
    // Dashes and gaps of 5 share the line equally, so about 35 of the 70 columns are empty. The
    // tolerance of 10 allows for where the pattern starts and for edges.
    for (int x = 15; x < 85; ++x)
        gaps += pixel(x, 60) == kBackground;
    EXPECT_NEAR(gaps, 35, 10) << "dashes of the block";
    // Moving the view away and back must give the same picture to the pixel, whether content was
    // kept or made anew in between.
    lookAt({3, 2, 0});
    draw();
    lookAt({0, 0, 0});
    draw();
    EXPECT_EQ(frame(), first);
}

TEST_P(TraitsOfEntities, neighboursThatSayTheSameAreAlike) {
    auto* layer = db.addLayer(L"Lines", ZxCmEntityColor(0xC2000000 | kGreen));
    ZxDbObjectId foundLayer;
    int32_t foundWeight = 0;
    uint32_t foundColor = 0;
    // Wraps one callable in a vector, the form that Entity::attributes takes.
    const auto says = [](auto call) { return std::vector<std::function<void(ZxGiDrawableTraits&)>>{call}; };
    // The lines stand side by side at x = 10, 20 and so on to 90. Plain ones come between those
    // that set something, so a trait that leaks to the next entity shows in its colour or marker.
    const struct {
        decltype(Entity::attributes) more; ///< besides what all say
        uint32_t drawnIn;                  ///< a colour that it draws with; 0 for its own
        uint32_t expected;
    } cases[] = {
        {{}, 0, kGreen},
        {{}, 0, kGreen},
        {{}, kRed, kRed},
        {{}, 0, kGreen},
        {says([](auto& traits) { traits.setTrueColor(ZxCmEntityColor(0xC2000000 | kBlue)); }), 0, kBlue},
        {{}, 0, kGreen},
        {says([&](auto& traits) {
             foundLayer = traits.layerId();
             foundWeight = traits.lineWeight();
             foundColor = traits.trueColor().word;
         }),
         0, kGreen},
        {says([](auto& traits) { traits.setSelectionMarker(7); }), 0, kGreen},
        {{}, 0, kGreen},
    };
    int at = 0;
    for (const auto& example : cases) {
        at += 10;
        const auto line = script::line({at + 0.5, 10, 0}, {at + 0.5, 90, 0});
        Entity* entity =
            example.drawnIn ? add(layer->objectId(), trueColor(example.drawnIn), line) : add(layer->objectId(), line);
        // Set after add() but before the first draw(), which is when the attributes are first
        // asked for.
        entity->attributes = example.more;
    }
    // An expected kGreen means that the line follows its layer, so ofLayer replaces it. When the
    // layer turns yellow, the red line and the blue one must stay as they are.
    const auto check = [&](uint32_t ofLayer) {
        draw();
        at = 0;
        for (const auto& example : cases) {
            at += 10;
            EXPECT_EQ(pixel(at, 50), example.expected == kGreen ? ofLayer : example.expected) << at;
            const std::vector<Hit> hits = point(at, 50);
            ASSERT_FALSE(hits.empty()) << at;
            // The eighth case, at x = 80, is the one that sets marker 7; its neighbours at 70 and
            // 90 must keep 0.
            EXPECT_EQ(hits[0].marker, at == 80 ? 7 : 0) << at;
        }
        // What the seventh case read while it was asked for its attributes. The colour is still
        // the word for "by layer", not the green or yellow that the layer gives.
        EXPECT_EQ(foundLayer, layer->objectId());
        EXPECT_EQ(foundWeight, -1);
        EXPECT_EQ(foundColor, 0xC0000000);
    };
    check(kGreen);
    layer->setColor(ZxCmEntityColor(0xC2FFFF00));
    check(0xFFFF00);
}

TEST_P(TraitsOfEntities, partsMayLieOnOtherLayers) {
    ZxDbLayerTableRecord* const own = db.addLayer(L"Own");
    const ZxDbObjectId green = db.addLayer(L"Green", ZxCmEntityColor(0xC2000000 | kGreen))->objectId(),
                       blue = db.addLayer(L"Blue", ZxCmEntityColor(0xC2000000 | kBlue))->objectId();
    add(own->objectId(), script::layer(green), script::line({10, 20.5, 0}, {90, 20.5, 0}), script::layer(blue),
        script::line({10, 40.5, 0}, {90, 40.5, 0}));
    // Layers of faces that have no colours leave the entity its own, also when that is layer 0.
    add({}, [=, base = db.baseLayer()](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        const ZxGePoint3d points[] = {{10, 60, 0}, {50, 60, 0}, {10, 90, 0}, {50, 90, 0}};
        // Two triangles, 0, 1, 2 and 1, 3, 2, each led by its 3. The point (15, 65) checked below
        // lies in the first, whose layer is the base layer.
        const int32_t faces[] = {3, 0, 1, 2, 3, 1, 3, 2};
        const ZxDbObjectId layers[] = {base, green};
        ZxGiFaceData data;
        data.setLayerIds(layers);
        geometry.shell(4, points, 8, faces, nullptr, &data, nullptr, nullptr, false);
    });
    // The white face is expected in each call: neither its entity nor the checked face lies on a
    // layer that is hidden below.
    const auto expect = [&](uint32_t first, uint32_t second) {
        draw();
        EXPECT_EQ(pixel(50, 20), first);
        EXPECT_EQ(pixel(50, 40), second);
        EXPECT_EQ(pixel(15, 65), 0xFFFFFF);
    };
    expect(kGreen, kBlue);
    // Excluding a part's layer hides that part alone.
    view->excludeLayer(green);
    expect(kBackground, kBlue);
    // Without the entity's own layer all of its parts go, also the blue line, whose layer is still
    // shown. Freezing that layer does the same below.
    view->excludeLayer(own->objectId());
    expect(kBackground, kBackground);
    view->clearExcludedLayers();
    expect(kGreen, kBlue);
    own->setFrozen(true);
    expect(kBackground, kBackground);
}

TEST_P(TraitsOfEntities, overriddenMarkersEndWithTheirEntity) {
    // The override is pushed and not popped, so its end must come with the end of the entity.
    // While it lasts, 8 takes the place of the entity's own marker 3.
    const auto override = [](Traits& traits, auto&) { traits.pushMarkerOverride(true, 8); };
    Entity* first = add({}, trueColor(kRed), script::marker(3), override, DrawingFixture::rectangle(10, 10, 40, 90));
    Entity* second = add({}, trueColor(kGreen), script::marker(5), DrawingFixture::rectangle(60, 10, 90, 90));
    const auto markerAt = [&](int x) {
        const std::vector<Hit> hits = point(x, 50);
        // -1 tells a pick that finds nothing from a hit whose marker is 0.
        return hits.empty() ? -1 : hits[0].marker;
    };
    // The edits alter nothing but have the entities drawn again in different orders: after the
    // first draw just the one with the override, then just its neighbour.
    for (Entity* changed : {first, second, first}) {
        draw();
        EXPECT_EQ(markerAt(25), 8);
        EXPECT_EQ(markerAt(75), 5);
        change(changed, [](Entity&) {});
    }
}

/// A block serves for all its inserts: what one of them says about picks is its own.
TEST_P(TraitsOfEntities, insertsDontMarkEachOthersContent) {
    ZxDbBlockTableRecord* block = db.addBlock(L"B");
    db.addEntity(
        [](ZxGiWorldDraw& draw) {
            DrawingFixture::rectangle(10, 10, 40, 40)(draw.subEntityTraits(), draw.geometry());
            return true;
        },
        {}, block->objectId());
    // say runs before the block is drawn, so what it sets surrounds the content. A shift of 50
    // takes the rectangle from 10 to 40 over to 60 to 90, clear of the insert at 0.
    const auto insert = [&](double x, auto say) {
        return add({}, say, script::pushTransform(ZxGeMatrix3d::translation({x, 0, 0})), script::draw(block),
                   script::popTransform());
    };
    insert(0, [](Traits& traits, auto&) { traits.pushMarkerOverride(true, 8); });
    insert(50, [](Traits&, auto&) {});
    draw();
    EXPECT_EQ(point(25, 25).at(0).marker, 8);
    EXPECT_EQ(point(75, 25).at(0).marker, 0);
    // Taken before the third insert goes exactly over the first. With its selection flags that
    // insert must add no hit there, and the insert at 50 must still be found.
    const size_t hits = point(25, 25).size();
    insert(0, [](Traits& traits, auto&) { static_cast<ZxGiDrawableTraits&>(traits).setSelectionFlags(1); });
    draw();
    EXPECT_EQ(point(25, 25).size(), hits);
    EXPECT_FALSE(point(75, 25).empty());
}

TEST_P(TraitsOfEntities, viewDependentPartsKeepWhatTheEntityIs) {
    ZxCmEntityColor found;
    auto entity = std::make_unique<Entity>();
    entity->flags = kEntity | kViewportDrawPerView;
    // The entity has no world content and says that this isn't complete, so its whole picture
    // comes from the viewport functions below.
    entity->worldComplete = false;
    entity->setColor(ZxCmEntityColor(0xC2000000 | kGreen));
    entity->attributes = {[](ZxGiDrawableTraits& traits) { traits.setFillType(kFillNever); }};
    entity->viewport = {[&](Traits& traits, auto& geometry) {
        // Read before anything is set. If the red from the previous drawing were still there,
        // found would be red in the second turn, and so would the outline that is drawn with it.
        found = traits.trueColor();
        traits.setTrueColor(ZxCmEntityColor(0xC2000000 | kRed));
        script::line({10, 10.5, 0}, {90, 10.5, 0})(traits, geometry);
        traits.setTrueColor(found);
        script::polygon({{20.5, 20.5, 0}, {80.5, 20.5, 0}, {80.5, 80.5, 0}, {20.5, 80.5, 0}})(traits, geometry);
    }};
    db.addEntity(std::move(entity), {});
    for (double shift : {0, 5, 0}) {
        SCOPED_TRACE(shift);
        lookAt({shift, 0, 0});
        draw();
        EXPECT_EQ(pixel(50, 10), kRed);
        EXPECT_EQ(pixel(50, 20), kGreen);
        // The fill type comes from the attributes, not from the viewport function, and must still
        // hold there: the square has its outline at y = 20 but nothing in its middle.
        EXPECT_EQ(pixel(50, 50), kBackground);
        EXPECT_EQ(found, ZxCmEntityColor(0xC2000000 | kGreen));
    }
}

TEST_P(TraitsOfEntities, stylesAndMaterialsCanBePutBack) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    ZxGiVisualStyle faceless(8);
    faceless.setTrait(Style::kFaces, Style::kNoFaces);
    faceless.setTrait(Style::kEdges, Style::kFacetEdges);
    // A database object that fills in a style when asked for its attributes, so that traits can
    // name the style by id. It refers to faceless, which must therefore last until the final draw.
    auto* style = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), ZxDbObjectId());
    style->attributes = {
        [&](ZxGiDrawableTraits& traits) { static_cast<ZxGiVisualStyleTraits&>(traits).setStyle(faceless); }};
    const ZxDbObjectId other = style->objectId();
    add({}, trueColor(kRed), [=](Traits& traits, auto& geometry) {
        // The order matters: the first face is drawn with the other style, the second after the
        // former one is back, and the third once single properties have made the same change
        // again. So the first and third have no filling and the second has one.
        const ZxDbObjectId former = traits.visualStyle();
        traits.setVisualStyle(other);
        face(10, 10, 40, 90)(traits, geometry);
        traits.setVisualStyle(former);
        face(60, 10, 90, 50)(traits, geometry);
        // Single properties change, too.
        for (const auto& [property, value] :
             {std::pair<int, int>(Style::kFaces, Style::kNoFaces), {Style::kEdges, Style::kFacetEdges}})
            GetQorInternalServicesInstance()->setVisualStyleInt(&traits, property, Style::kSet, value);
        face(60, 60, 90, 90)(traits, geometry);
    });
    // The function ends with faces switched off. The second turn shows whether the next drawing
    // starts from the view's style again, since former is read anew there.
    for (int turn = 0; turn < 2; ++turn) {
        draw();
        EXPECT_EQ(pixel(25, 35), kBackground);
        EXPECT_NE(pixel(75, 35), kBackground);
        EXPECT_EQ(pixel(75, 70), kBackground);
        view->invalidate();
    }
}

TEST_P(TraitsOfEntities, textsOfBothDirectionsAreShownInReadingOrder) {
    ZxGiTextStyle letters;
    letters.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
    letters.setTextSize(20);
    // Draws one text by itself and erases it before returning, so pictures can be compared whole.
    // The lambda may hold letters by reference because the entity is gone before letters is.
    const auto shown = [&](const wchar_t* text) {
        Entity* entity = add({}, trueColor(kRed), [&, text](auto&, auto& geometry) {
            geometry.text({5, 40, 0}, {0, 0, 1}, {1, 0, 0}, text, -1, false, letters);
        });
        draw();
        const std::vector<uint32_t> picture = frame();
        db.erase(entity->objectId());
        return picture;
    };
    // A forced direction shows the characters as they stand.
    const std::vector<uint32_t> expected = shown(L"I\u202D\u05D5\u05D1\u05E9\u202C");
    EXPECT_EQ(shown(L"I\u05E9\u05D1\u05D5"), expected);
    // Makes sure that the Hebrew letters show at all; otherwise the comparison above would hold
    // for two pictures of a lone I.
    EXPECT_NE(shown(L"I"), expected);
    EXPECT_EQ(shown(L"\u05E9\u05D1\u05D5"), shown(L"\u202D\u05D5\u05D1\u05E9\u202C"));
    EXPECT_EQ(shown(L"\u05D5(\u05E9\u05D1) I"), shown(L"\u202D(\u05D1\u05E9)\u05D5 I\u202C"));
    EXPECT_EQ(shown(L"\u05E9 45%%d"), shown(L"\u05E9 45\u00B0")) << "signs are one character";
    // Reversing character by character would give bet, accent, shin and put the accent on the
    // wrong letter.
    EXPECT_EQ(shown(L"\u05E9\u05B8\u05D1"), shown(L"\u202D\u05D1\u05E9\u05B8\u202C"))
        << "accents stay with their letters";
}

TEST_P(TraitsOfEntities, plotStylesReplaceColoursAndWeights) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    // The open parameter list lets the same lambda serve as a drawing step, which also gets the
    // geometry, and as an attribute, which gets the traits alone.
    const auto styled = [](auto& traits, auto&...) { traits.setPlotStyleName(0, {}); };
    add({}, script::color(1), styled, script::line({10, 50.5, 0}, {90, 50.5, 0}));
    auto entity = std::make_unique<Entity>();
    // The same palette colour as that of the other line, but set on the entity instead of by a
    // trait while drawing. Both ways must lead to the plot style.
    entity->setColor(ZxCmEntityColor(0xC3000001));
    entity->attributes = {styled};
    entity->world = {script::line({10, 20.5, 0}, {90, 20.5, 0})};
    db.addEntity(std::move(entity), {});
    auto* shown = static_cast<GsView*>(view);
    draw();
    EXPECT_EQ(pixel(50, 50), ZxCmEntityColor::palette[1]);
    shown->renderer()->plotStyles = true;
    view->invalidate();
    draw();
    // Looked up after a draw with plotStyles switched on; the records can be replaced from here
    // on.
    ASSERT_TRUE(shown->plotStyles());
    auto style = std::make_shared<KV_Plot_Style_Record>();
    style->color = KV_RGB32::from_word(0xFF0000FF);
    style->own_line_weight = true;
    style->line_attributes = std::make_shared<GsLineAttributes>(27 | 31 << 10);
    // All 255 records share the style, so the test doesn't depend on which one a colour leads to.
    // The table is changed directly, not through an entity, hence the invalidation of both model
    // and view.
    shown->plotStyles()->records.assign(255, style);
    model->invalidate(ZxGsModel::kHintAll);
    view->invalidate();
    draw();
    for (int y : {20, 50}) {
        EXPECT_EQ(pixel(50, y), kBlue);
        // Three pixels above the middle of the line, a place that just a wide line covers.
        EXPECT_EQ(pixel(50, y + 3), kBlue) << "2.11 mm";
    }
}

TEST_P(TraitsOfEntities, plotStylesShapeEndsCornersAndDashes) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    auto* shown = static_cast<GsView*>(view);
    shown->renderer()->plotStyles = true;
    add(
        {}, script::color(1), [](auto& traits, auto&...) { traits.setPlotStyleName(0, {}); },
        script::polyline({{20.5, 70.5, 0}, {20.5, 20.5, 0}, {70.5, 20.5, 0}}));
    draw();
    ASSERT_TRUE(shown->plotStyles());
    const uint32_t color = kBlue;
    // Puts one style with the given ends, corners and dashes into all records and draws anew.
    // Clearing resolved and invalidating come before the draw, so the pixels read afterwards show
    // this style.
    const auto drawn = [&](uint32_t cap, uint32_t join, uint32_t linetype) {
        auto lines = std::make_shared<GsLineAttributes>(27);
        lines->setStyle1(cap);
        lines->setStyle2(join);
        lines->setLinetype(linetype);
        auto style = std::make_shared<KV_Plot_Style_Record>();
        style->color = KV_RGB32::from_word(0xFF0000FF);
        style->own_line_weight = true;
        style->line_attributes = lines;
        shown->plotStyles()->records.assign(255, style);
        shown->plotStyles()->resolved.clear();
        model->invalidate(ZxGsModel::kHintAll);
        view->invalidate();
        draw();
    };
    // Measures the width upwards from the middle row: with rows 21 to 23 blue and 24 not, half is
    // 3. The corner pixel is then (18, 18), just inside a miter and cut off by a bevel.
    int half = 0;
    drawn(0, 0, 31);
    while (pixel(50, 20 + half + 1) == color)
        ++half;
    ASSERT_GE(half, 3);
    EXPECT_EQ(pixel(21 - half, 21 - half), color) << "miter";
    // The line ends at 70.5. A square end goes on by half the width, at least 3 pixels here, and
    // so covers x = 73, while a flat one doesn't.
    EXPECT_EQ(pixel(73, 20), kBackground) << "flat end";
    drawn(1, 1, 31);
    EXPECT_EQ(pixel(21 - half, 21 - half), kBackground) << "bevel";
    EXPECT_EQ(pixel(73, 20), color) << "square end";
    drawn(0, 0, 7); // short dashes with long gaps
    int gaps = 0;
    for (int x = 30; x < 70; ++x)
        gaps += pixel(x, 20) == kBackground;
    EXPECT_GT(gaps, 10);
}

TEST_P(TraitsOfEntities, whatTheyPutBackStaysByBlock) {
    auto* dashes = db.addLinetype(L"DASHED", {5, -5});
    auto* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    part->world = {[](Traits& traits, auto& geometry) {
        // The part sets just what it has read. If reading gave the linetype of the insert instead
        // of "by block", the block would be fixed to the dashes of its first insert.
        const auto linetype = traits.lineTypeId();
        const auto transparency = traits.transparency();
        traits.setLineType(linetype);
        traits.setTransparency(transparency);
        script::line({10, 20.5, 0}, {90, 20.5, 0})(traits, geometry);
    }};
    part->setLinetypeId(db.byBlockLinetype());
    db.addEntity(std::move(part), {}, block->objectId());
    add({}, script::linetype(dashes->objectId()), script::draw(block));
    // The same block 30 higher in a continuous linetype, so its line at y = 50 must have no gaps
    // while the one at y = 20 keeps them.
    add({}, script::linetype(db.continuousLinetype()), script::pushTransform(ZxGeMatrix3d::translation({0, 30, 0})),
        script::draw(block), script::popTransform());
    draw();
    const auto gaps = [&](int y) {
        int count = 0;
        for (int x = 12; x < 88; ++x)
            count += pixel(x, y) == kBackground;
        return count;
    };
    EXPECT_GT(gaps(20), 20);
    EXPECT_EQ(gaps(50), 0);
}

TEST_P(TraitsOfEntities, extrudedLinesOfBlocksTakeTheLinetypeOfEachInsert) {
    auto* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    part->world = {[](Traits& traits, auto&) { traits.setThickness(5); }, script::line({10, 20.5, 0}, {90, 20.5, 0})};
    part->setLinetypeId(db.byBlockLinetype());
    db.addEntity(std::move(part), {}, block->objectId());
    const ZxDbObjectId dashed = db.addLinetype(L"DASHED", {5, -5})->objectId(), continuous = db.continuousLinetype();
    // The dashed insert stands between two continuous ones, so a linetype kept from the insert
    // before would show in either direction.
    for (const auto& [y, linetype] : {std::pair(0, continuous), {30, dashed}, {60, continuous}})
        add({}, script::linetype(linetype), script::pushTransform(ZxGeMatrix3d::translation({0, double(y), 0})),
            script::draw(block), script::popTransform());
    draw();
    for (int y : {20, 50, 80}) {
        EXPECT_NE(pixel(12, y), kBackground) << y;
        // The pattern starts at x = 10: the first dash reaches to 15 and the gap to 20. So 12 is
        // covered in all three lines, and 17 is empty in the dashed one alone.
        EXPECT_EQ(pixel(17, y) == kBackground, y == 50) << y;
    }
}

/// Dashes of extruded lines are cut for the view that shows them.
TEST_P(TraitsOfEntities, extrudedDashesStayAsTheyAreWhenTheViewMoves) {
    auto* dashes = db.addLinetype(L"DASHED", {5, -5});
    const auto extruded = [](Traits& traits, auto&) { traits.setThickness(5); };
    const auto faint = [](Traits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    auto* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    // Being see-through, this line would look different if dashes from an earlier view were drawn
    // along with the new ones, which the comparison of whole frames would notice.
    part->world = {faint, extruded, script::line({10, 20.5, 0}, {90, 20.5, 0})};
    part->setLinetypeId(dashes->objectId());
    db.addEntity(std::move(part), {}, block->objectId());
    auto flat = std::make_unique<Entity>();
    flat->world = {script::line({10, 60.5, 0}, {90, 60.5, 0})};
    flat->setLinetypeId(dashes->objectId());
    db.addEntity(std::move(flat), {}, block->objectId());
    // The thickness is still set when the block is drawn, yet the flat line in it must not take it
    // on. The picture thus has extruded dashes inside and outside the block and plain ones beside
    // them.
    add({}, extruded, script::linetype(dashes->objectId()), script::line({10, 40.5, 0}, {90, 40.5, 0}),
        script::draw(block));
    draw();
    const std::vector<uint32_t> first = frame();
    EXPECT_NE(pixel(12, 60), kBackground);
    EXPECT_EQ(pixel(17, 60), kBackground) << "not extruded, whatever is around it";
    lookAt({3, 2, 0});
    draw();
    lookAt({0, 0, 0});
    draw();
    EXPECT_EQ(frame(), first);
}

TEST_P(TraitsOfEntities, theOrderStaysWhenContentForTheViewIsDrawnAnew) {
    auto* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    part->world = {trueColor(kRed), DrawingFixture::rectangle(10, 10, 60, 60)};
    db.addEntity(std::move(part), {}, block->objectId());
    auto entity = std::make_unique<Entity>();
    // The rectangles overlap between 40 and 60, where the later, green one must lie on top of the
    // block's red.
    entity->world = {script::draw(block), trueColor(kGreen), DrawingFixture::rectangle(40, 40, 90, 90)};
    entity->viewport = {trueColor(kBlue), script::line({5, 5.5, 0}, {95, 5.5, 0})};
    entity->worldComplete = false;
    entity->flags |= kViewportDrawPerView;
    db.addEntity(std::move(entity), {});
    // Moving the view has the blue viewport line drawn anew. If the world content were put in
    // order again wrongly, (50, 50) would turn red.
    for (double x : {0, 3, 0}) {
        lookAt({x, 0, 0});
        draw();
        EXPECT_EQ(pixel(20, 20), kRed);
        EXPECT_EQ(pixel(50, 50), kGreen);
        EXPECT_EQ(pixel(50, 5), kBlue);
    }
}

// The names end the test names, so a failure tells which of the two runs it came from.
INSTANTIATE_TEST_SUITE_P(Threading, TraitsOfEntities, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
