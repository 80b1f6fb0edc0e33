#include "drawing/DrawingFixture.h"

#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiTextStyle.h"

#include <numbers>
#include <random>

namespace {

/// A day's edits of a host: whatever has been changed, the picture is the one that a new view of the drawing shows.
struct Edited : DrawingFixture {
    static constexpr uint32_t kAdd = 0x80000000;
    enum Kind { kLine, kPolyline, kCircle, kArc, kDisc, kEllipse, kPolygon, kFace, kBox, kText, kInsert, kKinds };
    struct Look {
        int kind = 0, x = 0, y = 0, size = 10;
        int color = 0;       ///< by layer, by block, index or true colour
        int clip = 0;        ///< 0: none
        int linetype = 0, weight = 0, transparency = 0;
        int block = 0, layer = 0;
    };
    struct Item {
        Entity* entity;
        Look look;
        int place; ///< the block that it stands in; -1: model space
        bool erased = false;
    };

    using DrawingFixture::draw, DrawingFixture::frame;
    void TestBody() override {}

    Edited() {
        for (int i = 0; i < 3; ++i)
            layers.push_back(db.addLayer((L"Layer" + std::to_wstring(i)).c_str(), ZxCmEntityColor(0xC2000000 | (0x4060FF << i & 0xFFFFFF))));
        for (int i = 0; i < 3; ++i)
            blocks.push_back(db.addBlock((L"Block" + std::to_wstring(i)).c_str()));
        dashes = db.addLinetype(L"Dashes", {4, -3})->objectId();
    }

    static int below(std::mt19937& random, int n) { return int(random() % unsigned(n)); }

    Look someLook(std::mt19937& r, int place) {
        Look look;
        look.kind = below(r, place == 0 ? int(kInsert) : int(kKinds));
        if (place < 0 && below(r, 3) == 0)
            look.kind = kInsert;
        look.x = below(r, 80) + 5;
        look.y = below(r, 80) + 5;
        look.size = below(r, 25) + 6;
        look.color = below(r, 8);
        look.clip = below(r, 4) ? 0 : 1 + below(r, 3);
        look.linetype = below(r, 4) == 0;
        look.weight = below(r, 5) == 0;
        look.transparency = below(r, 6) == 0;
        look.block = place < 0 ? below(r, int(blocks.size())) : below(r, std::max(place, 1));
        look.layer = below(r, int(layers.size()));
        return look;
    }

    void dress(Entity& e, const Look& look) {
        static constexpr uint32_t colors[] = {0xC0000000, 0xC1000000, 0xC3000001, 0xC3000003,
                                              0xC2FF8000, 0xC2FFFF00, 0xC200FFFF, 0xC0000000};
        e.setColor(ZxCmEntityColor(colors[look.color]));
        e.setLayerId(layers[size_t(look.layer)]->objectId());
        e.setLinetypeId(look.linetype ? dashes : ZxDbObjectId());
        e.setLineWeight(look.weight ? 100 : -1);
        e.setTransparency(look.transparency ? ZxCmTransparency(0x02000080) : ZxCmTransparency());
        e.world.clear();
        const double x = look.x + 0.5, y = look.y + 0.5, s = look.size;
        const bool isInsert = look.kind == kInsert;
        if (isInsert)
            e.world.push_back(script::pushTransform(ZxGeMatrix3d::translation({x - 30, y - 30, 0})));
        if (look.clip)
            e.world.push_back([=](auto&, auto& geometry) {
                ZxGiClipBoundary boundary;
                if (look.clip == 1)
                    for (const ZxGePoint2d& p : {ZxGePoint2d(20, 15), ZxGePoint2d(70, 75)})
                        boundary.points.append(p);
                else
                    for (const ZxGePoint2d& p : {ZxGePoint2d(10, 10), ZxGePoint2d(80, 30), ZxGePoint2d(50, 80)})
                        boundary.points.append(p);
                if (look.clip == 3) {
                    boundary.clipFront = boundary.clipBack = true;
                    boundary.frontDistance = 5;
                    boundary.backDistance = -3;
                }
                geometry.pushClipBoundary(&boundary);
            });
        switch (look.kind) {
        case kLine:
            e.world.push_back(script::line({x, y, 0}, {x + s, y + s / 2, 0}));
            break;
        case kPolyline:
            e.world.push_back(script::polyline({{x, y, 0}, {x + s, y, 0}, {x + s, y + s, 0}, {x, y + s / 2, 0}}));
            break;
        case kDisc:
            e.world.push_back(script::fill(kFillAlways));
            [[fallthrough]];
        case kCircle:
            e.world.push_back(script::circle({x, y, 0}, s / 2));
            break;
        case kArc:
            e.world.push_back([=](auto&, auto& geometry) {
                geometry.circularArc({x, y, 0}, s / 2, {0, 0, 1}, {1, 0, 0}, 4.0, kArcSimple);
            });
            break;
        case kEllipse:
            e.world.push_back([=](auto&, auto& geometry) {
                geometry.ellipticalArc({x, y, 0}, {0, 0, 1}, s, s / 2, 0, 2 * std::numbers::pi, 0, kArcSimple);
            });
            break;
        case kPolygon:
            e.world.push_back(script::fill(kFillAlways));
            e.world.push_back(script::polygon({{x, y, 0}, {x + s, y, 0}, {x + s / 2, y + s, 0}}));
            break;
        case kFace:
            e.world.push_back(face(x, y, x + s, y + s / 2, 1 + s / 10));
            break;
        case kBox:
            e.world.push_back(script::shell({{x, y, 0}, {x + s, y, 0}, {x + s, y + s, 0}, {x, y + s, 0},
                                             {x + 2, y + 2, 8}, {x + s - 2, y + 2, 8}, {x + s - 2, y + s - 2, 8}, {x + 2, y + s - 2, 8}},
                                            {4, 0, 3, 2, 1, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7}));
            break;
        case kText: {
            ZxGiTextStyle style;
            style.setTextSize(s / 2);
            e.world.push_back([=](auto&, auto& geometry) {
                geometry.text({x, y, 0}, {0, 0, 1}, {1, 0, 0}, L"Ab7", -1, false, style);
            });
            break;
        }
        case kInsert:
            e.world.push_back(script::draw(blocks[size_t(look.block)]));
            break;
        }
        if (look.clip)
            e.world.push_back([](auto&, auto& geometry) { geometry.popClipBoundary(); });
        if (isInsert)
            e.world.push_back(script::popTransform());
    }

    void insert(const Look& look, int place) {
        auto entity = std::make_unique<Entity>();
        dress(*entity, look);
        const ZxDbObjectId layer = entity->layerId();
        Entity* added = db.addEntity(std::move(entity), layer, place < 0 ? ZxDbObjectId() : blocks[size_t(place)]->objectId());
        items.push_back({added, look, place});
    }

    /// One edit; all that it does follows from the seed and the drawing.
    std::string edit(uint32_t seed) {
        std::mt19937 r(seed);
        std::ostringstream log;
        const int what = seed & kAdd || items.empty() ? 0 : below(r, 20);
        if (what < 2) {
            const int at = std::max(below(r, 6) - 3, -1);
            insert(someLook(r, at), at);
            const Look& l = items.back().look; log << "add color " << l.color << " layer " << l.layer << " lt " << l.linetype << " lw " << l.weight << " tr " << l.transparency << " x " << l.x << " y " << l.y << " s " << l.size << " kind " << items.back().look.kind << " to " << at << " as " << items.size() - 1 << " clip " << items.back().look.clip << " block " << items.back().look.block;
            return log.str();
        }
        const size_t index = size_t(r() % 1000 * items.size() / 1000); // hardly another one when there are fewer
        Item& item = items[index];
        Look next = someLook(r, item.place);
        ZxDbLayerTableRecord* layer = layers[size_t(below(r, int(layers.size())))];
        log << "item " << index << " kind " << item.look.kind << " in " << item.place << ": ";
        switch (what) {
        case 2: case 3: case 4: case 5:
            item.look.color = next.color; log << "color " << next.color;
            break;
        case 6: case 7: case 8:
            item.look.x = next.x, item.look.y = next.y; log << "move";
            break;
        case 9:
            item.look.clip = next.clip ? next.clip : item.look.clip ? 0 : 2; log << "clip " << item.look.clip;
            break;
        case 10:
            item.look.layer = next.layer; log << "layer " << next.layer;
            break;
        case 11:
            item.look.linetype ^= 1; log << "linetype";
            break;
        case 12:
            (below(r, 2) ? item.look.weight : item.look.transparency) ^= 1; log << "weight/transparency";
            break;
        case 13:
            next.kind = item.look.kind == kInsert ? int(kInsert) : next.kind == kInsert ? 0 : next.kind;
            item.look = next; log << "all anew: kind " << next.kind;
            break;
        case 14: case 15:
            if (item.erased && !getenv("UNERASE"))
                return "-";
            item.erased = !item.erased; log << "erase " << item.erased;
            db.erase(item.entity->objectId(), item.erased);
            return log.str();
        case 16:
            layer->setColor(ZxCmEntityColor(0xC2000000 | (r() & 0xFFFFFF))); return "layer color " + std::to_string(std::ranges::find(layers, layer) - layers.begin());
        case 17:
            if (const auto off = std::ranges::find_if(layers, [](auto* l) { return l->isOff(); }); off != layers.end())
                layer = *off;
            layer->setOff(!layer->isOff()); return "layer off " + std::to_string(std::ranges::find(layers, layer) - layers.begin());
        case 18:
            if (const auto off = std::ranges::find_if(layers, [](auto* l) { return l->isFrozen(); }); off != layers.end())
                layer = *off;
            layer->setFrozen(!layer->isFrozen()); return "layer frozen " + std::to_string(std::ranges::find(layers, layer) - layers.begin());
        default:
            style = below(r, 5); setStyle(*view);
            return "visual style " + std::to_string(style);
        }
        if (item.erased)
            return log.str() + " (erased)";
        dress(*item.entity, item.look);
        item.entity->changed();
        return log.str();
    }

    void setStyle(ZxGsView& to) const {
        ZxGiVisualStyle look(style == 0 ? 2 : 8);
        if (style >= 2)
            look.setTrait(7, 2); // edges
        if (style == 3)
            look.setTrait(0, 0); // without faces
        if (style == 4)
            look.setTrait(7, 1);
        to.setVisualStyle(look);
    }

    std::vector<uint32_t> fresh() {
        windows::Window other(kSize, kSize);
        ZxGsDevice* newDevice = kernel->createDevice(&other, 0);
        newDevice->setBackgroundColor(0xFF000000);
        std::array<uint32_t, 256> palette;
        for (size_t i = 0; i < palette.size(); ++i)
            palette[i] = 0xFF000000 | ZxCmEntityColor::palette[i];
        newDevice->setLogicalPalette(palette.data(), int32_t(palette.size()));
        ZxGsModel* newModel = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
        ZxGsView* newView = kernel->createView();
        newView->setViewport({0, 0, kSize - 1, kSize - 1});
        newDevice->add(newView);
        ZxDbBlockTableRecord* space = nullptr;
        EXPECT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        newView->add(space, newModel);
        space->close();
        newView->setView(view->position(), view->target(), view->upVector(), kSize, kSize, ZxGsView::kParallel);
        setStyle(*newView);
        newDevice->update(nullptr, false);
        int width = 0, height = 0;
        std::vector<uint32_t> frame = other.frame(width, height);
        newDevice->erase(newView);
        kernel->deleteView(newView);
        kernel->deleteModel(newModel);
        kernel->deleteDevice(newDevice);
        return frame;
    }

    std::vector<ZxDbLayerTableRecord*> layers;
    std::vector<ZxDbBlockTableRecord*> blocks;
    std::vector<Item> items;
    ZxDbObjectId dashes;
    int style = 0;
};

class Edits : public testing::TestWithParam<bool> {
protected:
    /// The number of edits after which the picture was wrong; 0 when it never was.
    static size_t run(const std::vector<uint32_t>& seeds, size_t every, bool tells = false) {
        Edited drawing;
        for (size_t i = 0; i < seeds.size(); ++i) {
            const std::string log = drawing.edit(seeds[i]);
            if (tells)
                std::cerr << "  " << log << "\n";
            if ((i + 1) % every || (seeds[i] & Edited::kAdd && i + 1 < seeds.size() && seeds[i + 1] & Edited::kAdd))
                continue;
            drawing.draw();
            const auto shown = drawing.frame(), expected = drawing.fresh();
            if (getenv("DUMP") && i + every >= seeds.size()) {
                FILE* f = fopen((std::string(getenv("DUMP")) + std::to_string(seeds[0] % 1000) + ".ppm").c_str(), "w");
                fprintf(f, "P3 100 100 255\n");
                for (uint32_t c : shown) fprintf(f, "%d %d %d\n", int(c >> 16 & 255), int(c >> 8 & 255), int(c & 255));
                fclose(f);
            }
            if (shown == expected)
                continue;
            if (tells) {
                int n = 0, first = -1;
                for (size_t k = 0; k < shown.size(); ++k)
                    if (shown[k] != expected[k]) {
                        if (first < 0)
                            first = int(k);
                        ++n;
                    }
                std::cerr << "  " << n << " pixels differ, first " << first % 100 << ", " << 99 - first / 100 << ": "
                          << std::hex << shown[size_t(first)] << " for " << expected[size_t(first)] << std::dec << "\n";
            }
            return i + 1;
        }
        return 0;
    }
};

} // namespace

TEST_P(Edits, showWhatANewViewShows) {
    if (const char* text = getenv("SEEDS")) {
        std::vector<uint32_t> seeds;
        for (char* end; *text; text = end + 1)
            seeds.push_back(uint32_t(strtoul(text, &end, 10)));
        EXPECT_EQ(run(seeds, 1, true), 0u);
        return;
    }
    const int from = getenv("FROM") ? atoi(getenv("FROM")) : 0, count = getenv("COUNT") ? atoi(getenv("COUNT")) : 6;
    for (int sequence = from; sequence < from + count; ++sequence) {
        std::mt19937 random{unsigned(sequence)};
        std::vector<uint32_t> seeds(50);
        for (uint32_t& seed : seeds)
            seed = uint32_t(random()) & ~Edited::kAdd;
        for (size_t i = 0; i < 20; ++i)
            seeds[i] |= Edited::kAdd;
        const size_t every = 1 + size_t(sequence % 3);
        size_t failed = run(seeds, every);
        if (!failed)
            continue;
        ADD_FAILURE() << "sequence " << sequence;
        seeds.resize(failed);
        for (size_t size = std::max<size_t>(1, seeds.size() / 2); size; size /= 2)
            for (size_t i = 0; i + size <= seeds.size();) {
                auto less = seeds;
                less.erase(less.begin() + ptrdiff_t(i), less.begin() + ptrdiff_t(i + size));
                if (const size_t still = run(less, 1)) {
                    less.resize(still);
                    seeds = less;
                } else {
                    i += size;
                }
            }
        std::cerr << "sequence " << sequence << ": SEEDS=";
        for (uint32_t seed : seeds)
            std::cerr << seed << ",";
        std::cerr << "\n";
        run(seeds, 1, true);
    }
}

INSTANTIATE_TEST_SUITE_P(Threading, Edits, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
