/*
 * Edits a drawing of nested blocks at random and checks that the window which lived through the
 * edits shows the same pixels as a window made afterwards. A sequence number becomes a list of
 * seeds, each seed drives one edit of entities, layers, the view or the window, and after a given
 * number of edits both pictures are compared. The view's settings are kept as fields beside the
 * drawing, so the new window can be given the same ones before it draws. A failing run returns the
 * log of its edits as text, which the tests expect to be empty.
 */
#include "drawing/OtherWindow.h"

#include "common/GsDiagnosticSwitches.h"
#include "host/GsSelectionHit.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxQorIntView.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"

#include <algorithm>
#include <numbers>
#include <random>
#include <sstream>

namespace {

/// A drawing of nested blocks that is edited at random, as a host's user does all day. What a seed does follows from
/// the seed and the drawing alone.
struct EditedDrawing : DrawingFixture {
    // The order counts. Block 0 draws kinds below kInsert, so inserts must come last before
    // kKinds; the zoom edit treats kCircle to kEllipse as one range of curves; and kStrip stands
    // behind kKinds so that below(kKinds) cannot yield it.
    enum Kind {
        kLine,
        kPolyline,
        kCircle,
        kArc,
        kDisc,
        kEllipse,
        kPolygon,
        kFace,
        kBox,
        kText,
        kMark,
        kInsert,
        kKinds,
        kStrip ///< of plain drawings
    };
    static constexpr uint32_t kAdd = 0x80000000; ///< a seed that adds an entity
    static constexpr int kSpace = -1;            ///< instead of a block's number
    // Holds what dress() needs to build an entity from scratch, so an edit changes one value here
    // and dresses the entity again. The numbers color, block and layer are indices into tables,
    // not host values.
    struct Look {
        int kind, x, y, size, color, clip, block;
        size_t layer;
        bool dashed, wide, faint;
    };
    struct Item {
        Entity* entity;
        int block; ///< that it stands in
        Look look;
        bool erased = false;
    };

    using DrawingFixture::frame;
    // testing::Test is abstract without this. The tests create the drawing themselves as a plain
    // object, so the body has nothing to run.
    void TestBody() override {}

    EditedDrawing() {
        for (uint32_t color : {0x4060FF, 0x80FF60, 0xE08020})
            layers.push_back(db.addLayer(L"Layer", ZxCmEntityColor(0xC2000000 | color)));
        // edit() picks places up to 2 and uses them as indices here, so there must be at least
        // three blocks. Plain drawings likewise need a second layer.
        for (int i = 0; i < 3; ++i)
            blocks.push_back(db.addBlock(L"Block"));
        dashes = db.addLinetype(L"Dashes", {4, -3})->objectId();
    }

    /// Blocks hold only blocks before them.
    Look someLook(int place) {
        Look look;
        look.kind = below(place == 0 ? kInsert : kKinds);
        if (place == kSpace && below(3) == 0)
            look.kind = kInsert;
        look.x = 5 + below(80);
        look.y = 5 + below(80);
        look.size = 6 + below(25);
        look.color = below(7);
        // Draws 0 to 5 become 0, no clipping, while 6, 7 and 8 become the clips 1, 2 and 3, so a
        // third of the looks are clipped.
        look.clip = std::max(0, below(9) - 5);
        // For block 2 this gives 0 or 1 and for block 1 only 0, so no block can hold itself, even
        // through others. Block 0 gets a 0 that goes unused, since its kinds exclude inserts;
        // std::max keeps below() from dividing by zero there.
        look.block = below(place == kSpace ? int(blocks.size()) : std::max(place, 1));
        look.layer = size_t(below(int(layers.size())));
        look.dashed = below(4) == 0;
        look.wide = below(5) == 0;
        look.faint = below(6) == 0;
        if (isPlain) { // lines that look alike merge with their neighbours
            static constexpr int kinds[] = {kLine, kPolyline, kLine, kStrip, kInsert};
            // The insert is the last of the five, so block 0, which draws from the first four,
            // stays free of inserts here too.
            look.kind = kinds[below(place == 0 ? 4 : 5)];
            look.color = below(5) == 0 ? look.color : 0;
            look.clip = 0;
            look.layer = size_t(below(8) == 0);
            look.dashed = look.wide = look.faint = false;
        }
        return look;
    }

    // Draws straight in the coordinates it is given, with no transform, clip or traits apart from
    // the strip's draw flags. Kinds other than kLine and kPolyline become a strip of 36 upright
    // lines, one unit apart. The closure copies its values, as it runs long after this call has
    // returned.
    static std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)> plainLines(int kind, double x, double y,
                                                                                    double s) {
        if (kind == kLine)
            return script::line({x, y, 0}, {x + s, y + s / 2, 0});
        if (kind == kPolyline)
            return script::polyline({{x, y, 0}, {x + s, y, 0}, {x + s, y + s, 0}, {x, y + s / 2, 0}});
        return [=](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry& geometry) {
            traits.setDrawFlags(2); // kept small
            for (int i = 0; i < 36; ++i) {
                const ZxGePoint3d ends[] = {{x + i, y, 0}, {x + i, y + s, 0}};
                geometry.polylineWithNormal(2, ends, nullptr, -1);
            }
        };
    }

    // Replaces the properties and all drawing steps, so nothing of an earlier look remains. It
    // does not announce the change: for an entity already in the drawing the caller must call
    // changed() afterwards.
    void dress(Entity& e, const Look& look) {
        // Needs one entry for each value of below(7). The first stands twice, so two in seven
        // ordinary looks get it, and plain looks mostly have index 0.
        static constexpr uint32_t colors[] = {0xC0000000, 0xC0000000, 0xC1000000, 0xC3000001,
                                              0xC3000003, 0xC2FF8000, 0xC200FFFF};
        e.setColor(ZxCmEntityColor(colors[look.color]));
        e.setLayerId(layers[look.layer]->objectId());
        e.setLinetypeId(look.dashed ? dashes : ZxDbObjectId());
        e.setLineWeight(look.wide ? 100 : -1);
        e.setTransparency(look.faint ? ZxCmTransparency(0x02000080) : ZxCmTransparency());

        const double x = look.x + 0.5, y = look.y + 0.5, s = look.size, b = s - 2;
        // With look.x and look.y both 10, the lines start at 10.375 and 10.21875. Plain inserts go
        // on below, as they need the transforms.
        if (isPlain && look.kind != kInsert) {
            e.world = {plainLines(look.kind, x - 0.125, y - 0.28125, s)}; // no end on the edge of a pixel's share
            return;
        }
        // What is pushed must be popped in reverse: this transform first and the clip second here,
        // the clip first and this transform last at the end. The clip's points are therefore
        // relative to the entity's own place.
        e.world = {script::pushTransform(ZxGeMatrix3d::translation({x, y, 0}))};
        if (look.clip)
            e.world.push_back([clip = look.clip, insert = look.kind == kInsert](auto&, auto& geometry) {
                ZxGiClipBoundary boundary;
                // Inserts get a larger boundary, as a block's contents spread much wider than a
                // single shape. An ordinary shape's first two points are (1.875, 1.67) and (15,
                // 7.5).
                const double size = insert ? 60 : 15;
                boundary.points.append(ZxGePoint2d(size / 8, size / 9));
                boundary.points.append(ZxGePoint2d(size, size / 2));
                // Clip 1 stays with two points, clips 2 and 3 have a third, and only clip 3 also
                // cuts at the front and back distances.
                if (clip > 1)
                    boundary.points.append(ZxGePoint2d(size / 2, size));
                boundary.clipFront = boundary.clipBack = clip == 3;
                boundary.frontDistance = 5;
                boundary.backDistance = -3;
                geometry.pushClipBoundary(&boundary);
            });
        // Appends the steps in the order they are written, since a fold over the comma operator
        // runs from left to right.
        const auto draws = [&](auto... steps) { (e.world.push_back(steps), ...); };
        switch (look.kind) {
        case kLine:
            draws(script::line({0, 0, 0}, {s, s / 2, 0}));
            break;
        case kPolyline:
            draws(script::polyline({{0, 0, 0}, {s, 0, 0}, {s, s, 0}, {0, s / 2, 0}}));
            break;
        case kCircle:
            draws(script::circle({0, 0, 0}, s / 2));
            break;
        case kArc:
            draws([s](auto&, auto& geometry) {
                geometry.circularArc({0, 0, 0}, s / 2, {0, 0, 1}, {1, 0, 0}, 4, kArcSimple);
            });
            break;
        case kDisc:
            draws(script::fill(kFillAlways), script::circle({0, 0, 0}, s / 2));
            break;
        case kEllipse:
            draws([s](auto&, auto& geometry) {
                geometry.ellipticalArc({0, 0, 0}, {0, 0, 1}, s, s / 2, 0, 2 * std::numbers::pi, 0, kArcSimple);
            });
            break;
        case kPolygon:
            draws(script::fill(kFillAlways), script::polygon({{0, 0, 0}, {s, 0, 0}, {s / 2, s, 0}}));
            break;
        case kFace:
            draws(face(0, 0, s, s / 2, s / 10));
            break;
        case kBox:
            // A block with sloping sides: the top lies at height 8 and is drawn in by 2 on each
            // side, hence b = s - 2. In the face list each 4 is a count of corners, followed by
            // their indices, which run counterclockwise seen from outside.
            draws(script::shell(
                {{0, 0, 0}, {s, 0, 0}, {s, s, 0}, {0, s, 0}, {2, 2, 8}, {b, 2, 8}, {b, b, 8}, {2, b, 8}},
                {4, 0, 3, 2, 1, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7}));
            break;
        case kText:
            draws([s](auto&, auto& geometry) {
                ZxGiTextStyle style;
                style.setTextSize(s / 2);
                geometry.text({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, L"Ab7", -1, false, style);
            });
            break;
        case kMark: // as large in every view, and turned to the eye
            draws([s, isPlaced = look.size % 2 == 0](auto&, auto& geometry) {
                if (isPlaced)
                    geometry.pushPositionTransform(0, {s + 20, s + 30, 0});
                geometry.pushScaleTransform(2, {s, s, 1});
                geometry.pushOrientationTransform(1);
                const ZxGePoint3d corners[] = {{0, 0, 0}, {1, 0, 0}, {0.5, 0.5, 0}, {0, 0, 0}};
                geometry.polylineWithNormal(4, corners, nullptr, -1);
                // The pops must match the pushes: three when the position transform was pushed,
                // which happens for even sizes, otherwise two.
                for (int i = isPlaced ? 0 : 1; i < 3; ++i)
                    geometry.popModelTransform();
            });
            break;
        default:
            // Contents of a block start at 5 to 84 in x and y, so moving them back by 30 keeps
            // more of them near the insert's place and in view.
            draws(script::pushTransform(ZxGeMatrix3d::translation({-30, -30, 0})),
                  script::draw(blocks[size_t(look.block)]), script::popTransform());
        }
        if (look.clip)
            draws([](auto&, auto& geometry) { geometry.popClipBoundary(); });
        draws(script::popTransform());
    }

    /// Answers what it did.
    std::string edit(uint32_t seed) {
        // Seeding anew cuts an edit off from the numbers drawn by earlier ones. When a seed is
        // taken out of a list, the later ones still draw from the same streams, though what they
        // do with them can change with the count of items.
        random.seed(seed);
        std::ostringstream told;
        const int what = seed & kAdd || items.empty() ? 0 : below(43);
        if (what < 2) {
            // Draws of 0, 1 and 2 all end at kSpace, so half of the new entities go straight to
            // model space and the others to blocks 0 to 2.
            const int place = std::max(below(6) - 3, kSpace);
            const Look look = someLook(place);
            auto entity = std::make_unique<Entity>();
            dress(*entity, look);
            // Read before the call because the order in which arguments are evaluated is
            // unspecified, and the entity may already have been moved from.
            const ZxDbObjectId layer = entity->layerId();
            items.push_back({db.addEntity(std::move(entity), layer,
                                          place == kSpace ? ZxDbObjectId() : blocks[size_t(place)]->objectId()),
                             place, look});
            told << "add " << items.size() - 1 << ", kind " << look.kind << ", to " << place << ", block " << look.block
                 << ", clip " << look.clip << ", color " << look.color << ", layer " << look.layer << ", dashed "
                 << look.dashed << ", wide " << look.wide << ", faint " << look.faint;
            return told.str();
        }
        ZxDbLayerTableRecord& layer = *layers[size_t(below(int(layers.size())))];
        told << "edit " << what << ", layer " << std::ranges::find(layers, &layer) - layers.begin();
        switch (what) {
        case 2:
            layer.setColor(ZxCmEntityColor(0xC2000000 | (random() & 0xFFFFFF)));
            return told.str();
        case 3:
            // Turns a layer off only while no other is off; in all other cases the layer ends up
            // on. So at most one layer is off at a time, and the same holds for freezing below.
            layer.setOff(!layer.isOff() && std::ranges::none_of(layers, [](auto* l) { return l->isOff(); }));
            return told.str();
        case 4:
            layer.setFrozen(!layer.isFrozen() && std::ranges::none_of(layers, [](auto* l) { return l->isFrozen(); }));
            return told.str();
        case 5:
            // The value is written directly into the record, so changed() has to announce it. The
            // linetype and transparency edits work the same way.
            layer.values.lineWeight = layer.values.lineWeight == 100 ? 0 : 100;
            layer.changed();
            return told.str();
        case 6:
            layer.values.linetype = layer.values.linetype.isNull() ? dashes : ZxDbObjectId();
            layer.changed();
            return told.str();
        case 7:
            layer.values.transparency = ZxCmTransparency(below(2) ? 0x02000080 : 0x020000FF);
            layer.changed();
            return told.str();
        case 8:
        case 9:
            style = below(10);
            dressView(*view);
            told << ", visual style " << style;
            return told.str();
        case 10:
        case 11:
            zoom = 1 + below(4);
            tilt = below(3) * 20;
            dressView(*view);
            for (const Item& item : items) // curves stay as fine as a nearer view had them
                if (item.look.kind >= kCircle && item.look.kind <= kEllipse && !item.erased)
                    item.entity->changed();
            told << ", zoom " << zoom << " tilt " << tilt;
            return told.str();
        case 28:
        case 29:
            // Picking the hidden layer again shows it, picking another moves the hiding there.
            // hideLayer() only adds an exclusion, so the old ones must be cleared first.
            hidden = hidden == &layer ? nullptr : &layer;
            view->clearExcludedLayers();
            hideLayer(*view);
            model->invalidate(ZxGsModel::kHintLayers);
            told << ", hidden in the view: " << (hidden != nullptr);
            return told.str();
        case 30:
            shift = below(200);
            setPalette(*device);
            told << ", palette " << shift;
            return told.str();
        }
        if (what > 30)
            return told.str() + useWindow(what);
        // Scales a draw of 0 to 999 to the list: 537 gives entity 10 of 20 and 11 of 21. The pick
        // thus keeps roughly its relative place when the list grows.
        Item& item = items[random() % 1000 * items.size() / 1000];
        told << ", entity " << &item - items.data();
        // Drawn for the place the entity stands in, so that an edit replacing the whole look,
        // insert included, keeps the order of nesting.
        const Look other = someLook(item.block);
        Look& look = item.look;
        if (what < 15) {
            item.erased = !item.erased;
            db.erase(item.entity->objectId(), item.erased);
            return told.str();
        }
        if (what < 18)
            look.color = other.color;
        else if (what < 21)
            look.x = other.x, look.y = other.y;
        else if (what == 21)
            look.clip = look.clip ? 0 : 1 + below(3);
        else if (what == 22)
            look.layer = other.layer;
        else if (what == 23)
            look.dashed = !look.dashed;
        else if (what == 24)
            look.wide = !look.wide;
        else if (what == 25)
            look.faint = !look.faint;
        else
            look = other;
        // The new look is only noted for an erased entity. It is put on by the next edit that
        // dresses the entity after its return.
        if (item.erased)
            return told.str();
        dress(*item.entity, look);
        item.entity->changed();
        return told.str();
    }

    /// What a host does with its windows between two edits.
    std::string useWindow(int what) {
        // Serves 0, 1 or 2 rounds of requests, so the step that follows may meet an update that
        // has not been served at all.
        const auto updateSoon = [this] {
            device->updateAsynchronously(nullptr);
            for (int served = below(3); served > 0; --served)
                GetQorInternalServicesInstance()->runMainThreadRequests(0);
        };
        switch (what) {
        case 31:
            device->onSize(0, 0);
            updateSoon();
            // Each case puts back what it changed, because the next picture is compared with one
            // from a window of the normal size with the same view.
            device->onSize(kSize, kSize);
            return ", minimised";
        case 32:
            view->hide();
            updateSoon();
            view->show();
            return ", hidden";
        case 33:
        case 34:
            view->beginInteractivity(10);
            for (int i = below(3); i > 0; --i) {
                view->moveCamera(ZxGeVector3d(below(20) - 10, below(20) - 10, 0));
                view->update();
            }
            if (below(2))
                dressView(*view);
            view->endInteractivity();
            // Undoes the camera moves whether or not the view was already dressed before the
            // interactivity ended. Without it the view would look from another place than the new
            // window.
            dressView(*view);
            return ", dragged";
        case 35:
            view->eraseAll();
            if (below(2))
                updateSoon();
            showModelSpace(db, view, model);
            return ", another layout and back";
        case 36: {
            ZxGsModel* former = model;
            model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
            kernel->setModelForKey(&db, model, 0);
            // Either both models are in the view for a moment, or neither is. The former one is
            // deleted last, when the view has let go of it.
            const bool addFirst = below(2);
            if (addFirst)
                showModelSpace(db, view, model);
            static_cast<ZxQorIntView*>(view)->eraseModel(former);
            if (!addFirst)
                showModelSpace(db, view, model);
            kernel->deleteModel(former);
            return ", another model";
        }
        case 37: {
            // Declared first so that it outlives the device made for it. The copy is deleted by
            // hand, half the time while still added to its device, and always before the device.
            windows::Window window(kSize, kSize);
            ZxGsDevice* other = kernel->createDevice(&window, 0);
            ZxGsView* copy = view->clone(below(2), 2);
            other->add(copy);
            other->update(nullptr, below(2));
            if (below(2))
                other->erase(copy);
            kernel->deleteView(copy);
            kernel->deleteDevice(other);
            return ", copied";
        }
        case 38:
            device->erase(view);
            updateSoon();
            device->add(view);
            return ", out of its window and back";
        default:
            updateSoon();
            return ", updated soon";
        }
    }

    void hideLayer(ZxGsView& in) const {
        if (hidden)
            in.excludeLayer(hidden->objectId());
    }

    // Turns the palette by shift entries: with a shift of 5, index 0 gets entry 5 and index 255
    // gets entry 4, since 260 wraps at 256.
    void setPalette(ZxGsDevice& of) const {
        std::array<uint32_t, 256> palette;
        for (size_t i = 0; i < palette.size(); ++i)
            palette[i] = 0xFF000000 | ZxCmEntityColor::palette[(i + size_t(shift)) % palette.size()];
        of.setLogicalPalette(palette.data(), int32_t(palette.size()));
    }

    // Sets up the edited view and the new one alike, from style, zoom and tilt only; the palette
    // and the hidden layer have to be set separately. Style 0 has a base of its own, 1 is the
    // other base unchanged, and 2 to 9 add edges and mostly one more trait.
    void dressView(ZxGsView& to) const {
        ZxGiVisualStyle look(style == 0 ? 2 : 8);
        if (style >= 2)
            look.setTrait(Style::kEdges, style == 4 ? Style::kIsolines : Style::kFacetEdges);
        if (style == 3)
            look.setTrait(Style::kFaces, Style::kNoFaces);
        if (style == 5 || style == 6)
            look.setTrait(Style::kEdgeDisplay, Style::kIntersections | (style == 5 ? 0 : Style::kHiddenEdges));
        if (style == 7)
            look.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
        if (style == 8) {
            look.setTrait(Style::kEdgeModifiers, Style::kLeavesGaps | Style::kOwnEdgeColor);
            look.setTrait(Style::kHaloGap, 10);
        }
        if (style == 9) {
            look.setTrait(Style::kTints, true);
            look.setTrait(Style::kTintColor, ZxCmColor(255, 128, 0));
        }
        to.setVisualStyle(look);
        const double field = double(kSize) / zoom;
        // A zoom of 4 shows a quarter of the width and height. A tilt of 20 puts the eye at y 30
        // while it still looks at y 50, so that heights show.
        to.setView({50, 50.0 - tilt, 100}, {50, 50, 0}, {0, 1, 0}, field, field, ZxGsView::kParallel);
    }

    /// What lies nearest along the diagonal: the entity with the inserts around it.
    static std::vector<std::string> hitsIn(ZxGsView& in) {
        std::vector<std::string> hits;
        for (int at = 4; at < kSize; at += 8) {
            ZxQorSelectionRequest request;
            // Squares of 8 by 8 that touch at their corners: 4 gives x from 0 to 8 and y from
            // kSize - 8 to kSize, and 12 gives the next one along the diagonal.
            const int32_t rect[] = {at - 4, kSize - at - 4, at + 4, kSize - at + 4};
            std::copy(std::begin(rect), std::end(rect), request.rect);
            request.mode = 1;
            request.singleHit = true;
            request.context = &hits;
            request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
                std::string path;
                for (int i = 0; i < data->drawablePath().length(); ++i)
                    path += std::to_string(data->drawablePath()[i].id.value()) + " ";
                if (hit->flag == 0)
                    static_cast<std::vector<std::string>*>(context)->push_back(path);
                return false;
            };
            GetQorInternalServicesInstance()->select(&in, request);
            // Closes the hits of one square, even an empty one, so that a hit which slips into the
            // neighbouring square makes the lists differ.
            hits.push_back("at " + std::to_string(at));
        }
        return hits;
    }

    /// What a view shows that knows nothing of the edits.
    std::vector<uint32_t> newPicture() {
        OtherWindow other(kernel, db);
        setPalette(*other.device);
        dressView(*other.view);
        hideLayer(*other.view);
        other.draw();
        newHits = hitsIn(*other.view);
        return other.frame();
    }

    /// Edits and draws by turns. Empty when all pictures were right, else what was done up to the wrong one.
    std::string play(const std::vector<uint32_t>& seeds, size_t editsPerPicture) {
        std::string told;
        dressView(*view);
        for (size_t i = 0; i < seeds.size(); ++i) {
            told += edit(seeds[i]) + "\n";
            // Skips pictures while the next seed adds too, so the first one can come only after
            // the last of the leading adds. After that, every editsPerPicture-th edit is followed
            // by a picture.
            const bool isFilling = seeds[i] & kAdd && i + 1 < seeds.size() && seeds[i + 1] & kAdd;
            if (isFilling || (i + 1) % editsPerPicture != 0)
                continue;
            // The switch is global, so it is put back before newPicture() draws; otherwise both
            // pictures would take the same path and the comparison would say little about pools.
            diagnosticSwitches.linePools = poolsLines;
            draw();
            diagnosticSwitches.linePools = false;
            const std::vector<uint32_t> shown = frame(), expected = newPicture();
            // Relies on both pictures having the same size. Reaching the end of the shown one then
            // means that all pixels agree.
            const auto [a, b] = std::ranges::mismatch(shown, expected);
            if (a == shown.end()) {
                if (isPlain && hitsIn(*view) != newHits)
                    return told + "picks differ";
                if (i % 5 == 0)
                    model->invalidate(ZxGsModel::kHintAll); // all entities draw themselves anew with the next picture
                continue;
            }
            // Gives the two pixel values in hex and the place in decimal, with y counted from the
            // last row upwards: an index of 2 * kSize + 5 is reported as 5, kSize - 3.
            std::ostringstream where;
            where << std::hex << *a << " for " << *b << std::dec << " at " << (a - shown.begin()) % kSize << ", "
                  << kSize - 1 - (a - shown.begin()) / kSize;
            return told + where.str();
        }
        return {};
    }

    // Yields 0 to n - 1. n must be above zero, as the remainder is undefined otherwise.
    int below(int n) { return int(random() % unsigned(n)); }

    std::mt19937 random;
    std::vector<ZxDbLayerTableRecord*> layers;
    std::vector<ZxDbBlockTableRecord*> blocks;
    std::vector<Item> items;
    ZxDbObjectId dashes;
    std::vector<std::string> newHits;             ///< of the last new picture
    const ZxDbLayerTableRecord* hidden = nullptr; ///< in the view only
    int style = 0, zoom = 1, tilt = 0, shift = 0;
    bool poolsLines = false; ///< new pictures never do
    bool isPlain = false;    ///< lines without anything of their own, and inserts
};

std::vector<uint32_t> seedsOf(uint32_t sequence) {
    std::mt19937 random(sequence);
    std::vector<uint32_t> seeds;
    // The first 20 seeds have the top bit set and fill the drawing. The other 30 have it cleared,
    // so below(43) chooses their edit, which can still be an add.
    for (int i = 0; i < 50; ++i)
        seeds.push_back(i < 20 ? uint32_t(random()) | EditedDrawing::kAdd : uint32_t(random()) & ~EditedDrawing::kAdd);
    return seeds;
}

struct Edits : testing::TestWithParam<bool> {};

} // namespace

TEST_P(Edits, leaveThePictureThatANewViewShows) {
    // Each sequence gets a fresh drawing. The remainder varies the pace: sequences 0 and 3 draw
    // after every edit, 1 and 7 after every second, 2 after every third.
    for (uint32_t sequence : {0, 1, 2, 3, 7})
        EXPECT_EQ(EditedDrawing().play(seedsOf(sequence), 1 + sequence % 3), "") << "sequence " << sequence;
}

TEST_P(Edits, meetPoolsOfLines) {
    for (uint32_t sequence : {4, 5, 6}) {
        EditedDrawing drawing;
        drawing.poolsLines = true;
        EXPECT_EQ(drawing.play(seedsOf(sequence), 1), "") << "sequence " << sequence;
    }
}

TEST_P(Edits, meetMergedLines) {
    for (uint32_t sequence : {8, 9, 10}) {
        EditedDrawing drawing;
        drawing.isPlain = true;
        EXPECT_EQ(drawing.play(seedsOf(sequence), 1 + sequence % 3), "") << "sequence " << sequence;
    }
}

INSTANTIATE_TEST_SUITE_P(Threading, Edits, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
