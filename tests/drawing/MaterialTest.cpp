/*
 * Checks how materials show on faces, meshes, solids and images, and in many tests that the drawn
 * picture and the ray-traced one agree. A test makes materials from callbacks, gives them to
 * entities that are lists of small scripts, calls draw() and reads the result through frame() or
 * pixel(); traced() then renders the same view a second time. Lighting shifts exact colours, so
 * most checks reduce a pixel to the letter that hue() gives it, while others count differing
 * pixels. The callbacks are stored and run later, so whatever they capture by reference must live
 * until the last draw of the test.
 */
#include "RayTraceFixture.h"
#include "support/MaterialTools.h"

#include "common/GsGlobals.h"
#include "host/QorInternalServices.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "render/device/ASimpleTexture.h"

#include <cmath>
#include <filesystem>
#include <numbers>
#include <set>

namespace {

/// A mesh with the normals of the surface that it stands for.
auto rounded(uint32_t rows, uint32_t columns, std::vector<ZxGePoint3d> points) {
    // The points are captured by value because the script runs after the vector of the caller is
    // gone.
    return [=](ZxGiSubEntityTraits&, auto& geometry) {
        geometry.mesh(rows, columns, points.data(), nullptr, nullptr, nullptr, true);
    };
}
auto sphere(const ZxGePoint3d& center, double radius) {
    constexpr uint32_t kRows = 25, kColumns = 41;
    std::vector<ZxGePoint3d> points;
    for (uint32_t r = 0; r < kRows; ++r)
        for (uint32_t c = 0; c < kColumns; ++c) {
            // Runs from pole to pole: row 0 gives minus half pi, row 12 of 25 gives 0, the
            // equator, and row 24 gives half pi. At both poles the cosine is nearly 0, so a whole
            // row of points falls together there.
            const double up = (double(r) / (kRows - 1) - 0.5) * std::numbers::pi;
            // Dividing by one less than the number of columns puts the last column at a full turn,
            // on top of the first. That closes the seam and gives 40 strips from 41 columns.
            const double around = 2 * std::numbers::pi * c / (kColumns - 1);
            points.push_back(center + ZxGeVector3d(radius * std::cos(up) * std::cos(around),
                                                   radius * std::cos(up) * std::sin(around), radius * std::sin(up)));
        }
    return rounded(kRows, kColumns, points);
}
// Two rings of points, one at the base and one at the height, make the wall alone; the ends stay
// open.
auto cylinder(const ZxGePoint3d& base, double radius, double height) {
    constexpr uint32_t kColumns = 41;
    std::vector<ZxGePoint3d> points;
    for (double up : {0.0, height})
        for (uint32_t c = 0; c < kColumns; ++c) {
            const double around = 2 * std::numbers::pi * c / (kColumns - 1);
            points.push_back(base + ZxGeVector3d(radius * std::cos(around), radius * std::sin(around), up));
        }
    return rounded(2, kColumns, points);
}

uint32_t red(uint32_t rgb) { return rgb >> 16 & 255; }
uint32_t green(uint32_t rgb) { return rgb >> 8 & 255; }
uint32_t blue(uint32_t rgb) { return rgb & 255; }

class Materials : private RayTracer, public DrawingFixture {
protected:
    using Say = std::function<void(ZxGiMaterialTraits&)>;

    Materials() { view->setVisualStyle(ZxGiVisualStyle(8)); }

    // The database takes ownership and the returned pointer is borrowed. The callback itself is
    // copied, but not what it refers to, so a lambda that uses a parameter of a function which
    // returns earlier has to capture it by value. The cast to a reference throws if the material
    // is ever asked for traits of another kind.
    Material* material(Say say) {
        auto made = std::make_unique<Material>();
        made->attributes = {[say](ZxGiDrawableTraits& traits) { say(dynamic_cast<ZxGiMaterialTraits&>(traits)); }};
        return db.add(std::move(made), ZxDbObjectId());
    }
    // Holds the id rather than the pointer, so the script stays bound to the database object that
    // has this id. It has to come before the geometry in the list of an entity.
    static auto of(const Material* material) {
        return [id = material->objectId()](ZxGiSubEntityTraits& traits, auto&) { traits.setMaterial(id); };
    }
    // Writes a picture for people to look at, and does nothing unless GS_PICTURES names a folder.
    // The suffix keeps the threaded run from overwriting the file of the other run.
    static void keep(const char* name, const std::vector<uint32_t>& words) {
        const char* folder = std::getenv("GS_PICTURES");
        if (!folder)
            return;
        // The image is given a pointer to writable memory, hence the copy of the constant words.
        std::vector<uint32_t> copy = words;
        const Imvo::Image picture(copy.data(), copy.size() * 4, kSize * 4, {kSize, kSize},
                                  std::make_shared<Imvo::RgbModel>(1, 2));
        PictureFile::write(std::string(folder) + "/" + name + (GetParam() ? "-threaded.png" : ".png"),
                           PictureFile::Format::png, picture, false);
    }
    // Renders the current view into an image of the same size as the frame, so that the two can be
    // compared word by word. The rectangle names its last pixel, not one past it, hence kSize - 1.
    // A failed render is reported but does not stop the test.
    std::vector<uint32_t> traced(uint32_t level) {
        ZxDbLumexRenderSettings settings;
        settings.values.renderLevel = level;
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        EXPECT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        std::vector<uint32_t> words(size_t(kSize) * kSize);
        // One copy for the whole image, which relies on rows of exactly kSize * 4 bytes without
        // padding.
        std::memcpy(words.data(), image.pixelData(), words.size() * 4);
        return words;
    }
    // Counts pixels, not channels: one that is off in red and in blue counts once. A difference
    // equal to the tolerance still passes, so tolerance 0 demands equal colours. The second
    // picture must be at least as long as the first.
    static int different(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int tolerance) {
        int count = 0;
        for (size_t i = 0; i < a.size(); ++i)
            count += std::abs(int(red(a[i])) - int(red(b[i]))) > tolerance ||
                     std::abs(int(green(a[i])) - int(green(b[i]))) > tolerance ||
                     std::abs(int(blue(a[i])) - int(blue(b[i]))) > tolerance;
        return count;
    }

    /// Red above green, so that both directions show.
    const std::wstring flag = picture("flag", 64, [](int x, int y) {
        // The right half is blue above yellow. Yellow has equal red and green, and hue() tests red
        // first, so the lower right quarter reads as 'r' in the expected strings.
        return x < 32 ? (y < 32 ? 0xE02020u : 0x20C020u) : (y < 32 ? 0x2040E0u : 0xE0E020u);
    });
};

TEST_P(Materials, SceneLooksAlikeDrawnAndTraced) {
    const std::wstring tiles =
        picture("tiles", 64, [](int x, int y) { return x % 32 < 2 || y % 32 < 2 ? 0x404040u : 0xD0B080u; });
    const std::wstring bumps = picture("bumps", 64, [](int x, int y) {
        // A dome of radius 24 about the middle of the picture. Pixel (43, 31) is about 11.5 away,
        // or 0.48 of the radius, which gives a height of 0.877 and a grey of 223. The factor
        // 0x010101 copies that level into all three channels, 0xDFDFDF.
        const double away = std::hypot(x - 31.5, y - 31.5) / 24;
        return uint32_t(away < 1 ? 255 * std::sqrt(1 - away * away) : 0) * 0x010101u;
    });
    add({}, of(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(tiles, mapperOf(1, 3))); })),
        face(0, 0, 100, 100, 0));
    add({}, of(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag, mapperOf(2))); })),
        box({5, 5, 1}, {30, 30, 26}));
    add({}, of(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag, mapperOf(3))); })),
        cylinder({50, 20, 1}, 12, 25));
    add({}, of(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag, mapperOf(4))); })),
        sphere({82, 20, 15}, 13));
    add({}, of(material([&](auto& m) {
            m.setDiffuse(own(0xA0A0F0), ZxGiMaterialMap());
            m.setBump(mapOf(bumps, mapperOf(2, 4)));
        })),
        box({5, 55, 1}, {30, 80, 26}));
    add({}, of(material([&](auto& m) {
            m.setDiffuse(own(0xC02020), ZxGiMaterialMap());
            m.setSpecular(own(0xFFFFFF), ZxGiMaterialMap(), 0.7);
        })),
        sphere({50, 68, 15}, 13));
    add({}, of(material([&](auto& m) {
            m.setDiffuse(own(0x40E060), ZxGiMaterialMap());
            m.setOpacity(0.4, ZxGiMaterialMap());
        })),
        box({70, 40, 1}, {95, 60, 20}));
    add({}, of(material([&](auto& m) {
            m.setDiffuse(own(0xF0A000), ZxGiMaterialMap());
            m.setSelfIllumination(1);
        })),
        box({70, 70, 1}, {95, 90, 20}));
    const ZxGePoint3d target(50, 45, 5);
    view->setView(target + ZxGeVector3d(20, -110, 110), target, ZxGeVector3d(0, 0, 1), 115, 115,
                  ZxGsView::kPerspective);
    draw();
    const std::vector<uint32_t> drawn = frame();
    keep("materials-drawn", drawn);
    // From here on this name hides the function that makes picture files, so the maps have to be
    // made above.
    const std::vector<uint32_t> picture = traced(4);
    keep("materials-traced", picture);
    // Lighting and edges may differ between the two ways of rendering, so a pixel counts only when
    // a channel is more than 70 off, and fewer than one pixel in twelve may be so.
    EXPECT_LT(different(drawn, picture, 70), kSize * kSize / 12);
}

/// Of the strongest part of a colour.
char hue(uint32_t rgb) {
    // A colour whose strongest and weakest parts are less than 60 apart is '-', which covers
    // white, black and greys. Ties go to red and then to green. For example 0xA0A0F0 has 240
    // against 160 and is 'b', while 0xFFFFFF is '-'. Adding 60 to the lesser part avoids an
    // unsigned subtraction.
    const uint32_t most = std::max({red(rgb), green(rgb), blue(rgb)});
    const uint32_t least = std::min({red(rgb), green(rgb), blue(rgb)});
    return most < least + 60 ? '-' : red(rgb) == most ? 'r' : green(rgb) == most ? 'g' : 'b';
}

TEST_P(Materials, MapsLieEachByItsOwnMapper) {
    const std::wstring halves = picture("halves", 64, [](int x, int) { return x < 32 ? 0u : 0xFFFFFFu; });
    add({}, of(material([&](auto& m) {
            m.setDiffuse(own(0xFFFFFF), mapOf(flag));
            // The flag lies once over the 80 units of the face while the black and white halves
            // repeat four times, every 20 units. So 0 to 10 is clear, 10 to 20 is opaque, and so
            // on.
            m.setOpacity(1, mapOf(halves, mapperOf(1, 4)));
        })),
        face(0, 0, 80, 80));
    draw();
    const auto row = [](const std::vector<uint32_t>& words) {
        std::string hues;
        // Samples the middle of each stripe of 10 units: 5 is clear and reads '-', 15 is opaque
        // and red, and 55 is opaque in the blue half. Row 60 lies in the upper half of the flag.
        // Rows of the words run from the top down, hence kSize - 1 - 60.
        for (int x = 5; x < 80; x += 10)
            hues += hue(words[size_t(kSize - 1 - 60) * kSize + size_t(x)]);
        return hues;
    };
    EXPECT_EQ(row(frame()), "-r-r-b-b");
    EXPECT_EQ(row(traced(1)), "-r-r-b-b");
}

TEST_P(Materials, PicturesStandUprightHoweverTheyAreLaid) {
    const Material* const paint = material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag)); });
    add({}, of(paint), face(0, 0, 30, 30));
    for (const bool isMesh : {false, true})
        add({}, of(paint), [isMesh](ZxGiSubEntityTraits&, auto& geometry) {
            // Serves both as the unit shape of the square and as its mapping coordinates. The
            // order is row by row, as a mesh of 2 by 2 wants it; the shell has to go round the
            // edge instead and so lists 3 before 2.
            const ZxGePoint3d places[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
            const int32_t faces[] = {4, 0, 1, 3, 2};
            ZxGePoint3d points[4];
            for (int i = 0; i < 4; ++i)
                points[i] = {(isMesh ? 70 : 35) + 30 * places[i].x, 30 * places[i].y, 0};
            ZxGiVertexData data;
            data.setMappingCoords(0, places);
            if (isMesh)
                geometry.mesh(2, 2, points, nullptr, nullptr, &data, false);
            else
                geometry.shell(4, points, 5, faces, nullptr, nullptr, &data, nullptr, false);
        });
    draw();
    const auto quarters = [](const std::vector<uint32_t>& words) {
        std::string hues;
        // Upper quarters of all three squares come first, then the lower ones. Each square must
        // give red and blue above, then green and yellow, which reads 'r', below.
        for (const int y : {22, 7})
            for (int left : {0, 35, 70})
                for (const int x : {7, 22})
                    hues += hue(words[size_t(kSize - 1 - y) * kSize + size_t(left + x)]);
        return hues;
    };
    EXPECT_EQ(quarters(frame()), "rbrbrbgrgrgr");
    EXPECT_EQ(quarters(traced(1)), "rbrbrbgrgrgr");
}

TEST_P(Materials, PicturesEndAsTheMapperSays) {
    Material* const twice = material([&](auto& m) { m.setDiffuse(own(0x808080), mapOf(flag, mapperOf(1, 2))); });
    Entity* const entity = add({}, of(twice), face(0, 0, 80, 80));
    const auto row = [](const std::vector<uint32_t>& words) {
        std::string hues;
        for (int x = 10; x < 80; x += 20)
            hues += hue(words[size_t(kSize - 1 - 30) * kSize + size_t(x)]);
        return hues;
    };
    // Inherited, repeated, once, stretched, mirrored: as the entity has it, if it has a mapper.
    for (const auto& [tiling, expected] : {std::pair(0, "rbrb"), {1, "rbrb"}, {2, "rb--"}, {3, "rbbb"}, {4, "rbbr"}}) {
        change(entity, [&, tiling = tiling](Entity& e) {
            // Order matters here: the mapper has to be set before the face that it applies to.
            // Scaling by 80 fits it to the size of the face.
            e.world = {of(twice),
                       [tiling](ZxGiSubEntityTraits& traits, auto&) {
                           ZxGiMapper mapper;
                           mapper.setUTiling(tiling);
                           mapper.setTransform(ZxGeMatrix3d::scaling(80, 80, 80));
                           traits.setMapper(&mapper);
                       },
                       face(0, 0, 80, 80)};
        });
        draw();
        EXPECT_EQ(row(frame()), expected) << tiling;
        EXPECT_EQ(row(traced(1)), expected) << tiling << ", traced";
    }
}

/// Whichever way round the faces of a body are listed.
TEST_P(Materials, PicturesReadFromLeftToRightOnAllWalls) {
    const auto shell = [](bool isTurned) {
        std::vector<ZxGePoint3d> corners;
        std::vector<int32_t> faces;
        // The bits of the index choose the corner: bit 0 is x, bit 1 is y and bit 2 is z, so
        // corner 5 is (80, 20, 60).
        for (int i = 0; i < 8; ++i)
            corners.push_back({i & 1 ? 80. : 20., i & 2 ? 80. : 20., i & 4 ? 60. : 0.});
        for (int axis = 0; axis < 3; ++axis)
            for (const int side : {0, 1}) {
                // The two other axes, swapped by side so that all faces turn the same way seen
                // from outside. Unturned, axis 0 and side 1 give u = 2 and v = 4, hence corners 1,
                // 3, 7, 5, counterclockwise from outside; side 0 gives 0, 4, 6, 2. With isTurned
                // each list runs the other way.
                const int u = 1 << (axis + 1 + (side == isTurned)) % 3, v = 1 << (axis + 1 + (side != isTurned)) % 3;
                const int first = side << axis;
                faces.insert(faces.end(), {4, first, first | u, first | u | v, first | v});
            }
        return script::shell(corners, faces);
    };
    const Material* const sign = material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag, mapperOf(2))); });
    Entity* const body = add({}, of(sign));
    const ZxGePoint3d middle(50, 50, 30);
    for (const bool isTurned : {false, true}) {
        change(body, [&](Entity& entity) { entity.world = {of(sign), shell(isTurned)}; });
        for (const ZxGeVector3d& outside : {ZxGeVector3d(0, -1, 0), {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}}) {
            // The wall is 60 by 60 and so is the view, so the wall fills the picture and the
            // samples fall into its quarters: upper left, upper right, lower left.
            view->setView(middle + outside * 200, middle, {0, 0, 1}, 60, 60, ZxGsView::kParallel);
            draw();
            const auto hues = [&](const std::vector<uint32_t>& words) {
                return std::string{hue(words[25 * kSize + 25]), hue(words[25 * kSize + 75]),
                                   hue(words[75 * kSize + 25])};
            };
            EXPECT_EQ(hues(frame()), "rbg") << isTurned << ' ' << outside.x << ' ' << outside.y;
            EXPECT_EQ(hues(traced(1)), "rbg") << isTurned << ' ' << outside.x << ' ' << outside.y << ", traced";
        }
    }
}

TEST_P(Materials, FacesThatOnlyHideShowNone) {
    ZxGiVisualStyle style(ZxGiVisualStyle::kRendered);
    style.setTrait(ZxGiVisualStyle::kFaces, ZxGiVisualStyle::kUnlitFaces);
    // Faces are filled with the background colour and merely cover the edges behind them, so
    // giving the body a material may not alter a single pixel.
    style.setTrait(ZxGiVisualStyle::kFaceColors, ZxGiVisualStyle::kBackgroundColor);
    style.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
    view->setVisualStyle(style);
    view->setView({150, -90, 140}, {50, 50, 20}, {0, 0, 1}, 120, 120, ZxGsView::kParallel);
    Entity* const body = add({}, box({20, 20, 0}, {80, 70, 40}));
    draw();
    const std::vector<uint32_t> plain = frame();
    body->setMaterialId(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag, mapperOf(2))); })->objectId());
    draw();
    EXPECT_EQ(different(frame(), plain, 0), 0);
}

/// As in a drawing opened then, also where colours were equal by chance at first.
TEST_P(Materials, LookTheSameWhenTheLayersColorIsChangedLater) {
    ZxGiMaterialColor darkened;
    darkened.setFactor(0.5);
    const struct {
        const char* what;
        uint32_t layer;
        Say say;
    } cases[] = {
        {"own", 0xFFFFFF, [](auto& m) { m.setDiffuse(own(0xFFFFFF), ZxGiMaterialMap()); }},
        {"darkened", 0x000000, [=](auto& m) { m.setDiffuse(darkened, ZxGiMaterialMap()); }},
        {"in the shade", 0xFF0000, [](auto& m) { m.setAmbient(own(0xFF0000)); }},
    };
    constexpr ZxCmEntityColor kLater(0xC200C800);
    ZxDbLayerTableRecord* const expected = db.addLayer(L"Expected", kLater);
    std::vector<ZxDbLayerTableRecord*> layers;
    for (int x = 0; const auto& [what, color, say] : cases) {
        layers.push_back(db.addLayer(std::to_wstring(x).c_str(), ZxCmEntityColor(0xC2000000 | color)));
        const Material* const its = material(say);
        // One face on the layer that changes and, above it, its twin on a layer that has the final
        // colour from the start. The twin shows what the first must look like in the end.
        for (Entity* glass : {add(layers.back()->objectId(), of(its), face(x, 0, x + 10, 10)),
                              add(expected->objectId(), of(its), face(x, 20, x + 10, 30))})
            glass->setTransparency(ZxCmTransparency(0x02000080));
        x += 20;
    }
    // This draw has to come before the change of colour, or the layers would simply be drawn with
    // their final colour for the first time.
    draw();
    for (ZxDbLayerTableRecord* layer : layers)
        layer->setColor(kLater);
    draw();
    for (int x = 5; const auto& each : cases) {
        EXPECT_EQ(pixel(x, 5), pixel(x, 25)) << each.what;
        x += 20;
    }
}

TEST_P(Materials, SolidsShowWhatShellsShow) {
    Material* const textured = material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag, mapperOf(2))); });
    view->setView({150, -90, 140}, {50, 50, 20}, {0, 0, 1}, 120, 120, ZxGsView::kParallel);
    std::vector<uint32_t> frames[2];
    Entity* const entity = add({}, of(textured), box({20, 20, 0}, {80, 70, 40}));
    draw();
    frames[0] = frame();
    change(entity, [&](Entity& e) {
        e.world = {of(textured), [](auto&, auto& geometry) {
                       // The script is compiled for every type of geometry it is called with.
                       // Where a type has no box() this branch is dropped and nothing is drawn.
                       // The corner and the edges of 60, 50 and 40 give the same body as the box
                       // before.
                       if constexpr (requires { geometry.box({}, {}, {}, {}); })
                           geometry.box({20, 20, 0}, {60, 0, 0}, {0, 50, 0}, {0, 0, 40});
                   }};
    });
    draw();
    frames[1] = frame();
    EXPECT_LT(different(frames[0], frames[1], 20), 60); // smoothed edges
    std::set<char> hues;
    for (uint32_t word : frames[1])
        hues.insert(hue(word));
    // There are just four letters, so background, red, green and blue must all occur. Without
    // this, two empty pictures would pass as equal.
    EXPECT_GE(hues.size(), 4u);
}

TEST_P(Materials, FormerPicturesGo) {
    Material* const textured = material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapOf(flag)); });
    add({}, of(textured), face(0, 0, 80, 80));
    std::vector<int> textures;
    for (int i = 0; i < 9; ++i) {
        textured->changed();
        draw();
        // Counts the texture objects alive after each draw. The first draws may still add some;
        // from the fourth on the number may not have grown by the end, although the material was
        // changed each time.
        textures.push_back(VYR::Devices::NetObjectCountImpl<VYR::Devices::ASimpleTexture>::mNetObjectCount);
    }
    EXPECT_LE(textures.back(), textures[3]);
}

TEST_P(Materials, AreCutFromBlocksOfWoodAndMarble) {
    const auto mapWith = [](auto texture, double first, double second) {
        texture->color1 = ZxCmEntityColor(0xC2FF0000);
        texture->color2 = ZxCmEntityColor(0xC20000FF);
        texture->value1 = first;
        texture->value2 = second;
        ZxGiMaterialMap map;
        map.setSource(2);
        map.setTexture(texture);
        return map;
    };
    auto wood = std::make_shared<ZxGiWoodTexture>();
    wood->value3 = 20; // each ring
    const auto marble = std::make_shared<ZxGiMarbleTexture>();
    Entity* const entity =
        add({}, of(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapWith(wood, 0, 0)); })), face(0, 0, 100, 100));
    draw();
    // Even rings about the corner.
    for (const auto& [radius, expected] : {std::pair(22.0, 'r'), {36.0, 'b'}, {62.0, 'r'}, {76.0, 'b'}})
        for (double angle : {0.1, 0.8, 1.4})
            EXPECT_EQ(hue(pixel(int(radius * std::cos(angle)), int(radius * std::sin(angle)))), expected) << radius;
    EXPECT_LT(different(frame(), traced(1), 40), kSize * kSize / 20);

    change(entity, [&](Entity& e) {
        e.world = {of(material([&](auto& m) { m.setDiffuse(own(0xFFFFFF), mapWith(marble, 30, 8)); })),
                   face(0, 0, 100, 100)};
    });
    draw();
    const std::vector<uint32_t> drawn = frame();
    // The veins have no fixed places to sample, so their share is checked instead: blue must cover
    // more than a twentieth and less than half of the picture.
    const auto veins = std::ranges::count_if(drawn, [](uint32_t word) { return hue(word) == 'b'; });
    EXPECT_GT(veins, kSize * kSize / 20);
    EXPECT_LT(veins, kSize * kSize / 2);
    EXPECT_LT(different(drawn, traced(1), 40), kSize * kSize / 20);
}

TEST_P(Materials, HoldByEntityFaceLayerAndBlock) {
    const auto plain = [&](uint32_t rgb) {
        // The colour is captured by value because the callback outlives this call and its
        // parameter.
        return material([=](auto& m) { m.setDiffuse(own(rgb), ZxGiMaterialMap()); });
    };
    Material* const reddish = plain(0xC01010);
    Material* const greenish = plain(0x10C010);
    Material* const bluish = plain(0x1010C0);

    Entity* const byEntity = add({}, trueColor(0xFFFFFF), face(0, 0, 20, 20));
    byEntity->setMaterialId(reddish->objectId());

    add({}, trueColor(0xFFFFFF), [&](auto&, auto& geometry) {
        const ZxGePoint3d points[] = {{30, 0, 0}, {40, 0, 0}, {50, 0, 0}, {30, 20, 0}, {40, 20, 0}, {50, 20, 0}};
        // Two faces that share the edge from point 1 to point 4. The materials below are matched
        // to them by order, green for the left and blue for the right.
        const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
        const ZxDbObjectId materials[] = {greenish->objectId(), bluish->objectId()};
        ZxGiFaceData data;
        data.setMaterials(materials);
        geometry.shell(6, points, 10, faces, nullptr, &data, nullptr, nullptr, false);
    });

    ZxDbLayerTableRecord* const layer = db.addLayer(L"Walls", ZxCmEntityColor(0xC2FFFFFF));
    layer->values.material = bluish->objectId();
    add(layer->objectId(), face(60, 0, 80, 20));

    ZxDbBlockTableRecord* const block = db.addBlock(L"Door");
    auto part = std::make_unique<Entity>();
    part->world = {face(0, 30, 20, 50)};
    // The part has no material of its own to show but takes that of the insert, so green is
    // expected at (10, 40).
    part->setMaterialId(db.byBlockMaterial());
    db.addEntity(std::move(part), {}, block->objectId());
    Entity* const insert = add({}, script::draw(block));
    insert->flags = kEntity | kUsesNesting;
    insert->setMaterialId(greenish->objectId());

    // Draws before reading, so that each check sees the changes made just before it. The letters
    // stand for the entity, the left and right face, the layer and the block.
    const auto hues = [&] {
        draw();
        return std::string{hue(pixel(10, 10)), hue(pixel(35, 10)), hue(pixel(45, 10)), hue(pixel(70, 10)),
                           hue(pixel(10, 40))};
    };
    EXPECT_EQ(hues(), "rgbbg");
    keep("materials-held", frame());

    // Materials that were there before take the place of others.
    change(byEntity, [&](Entity& entity) { entity.setMaterialId(greenish->objectId()); });
    change(insert, [&](Entity& entity) { entity.setMaterialId(reddish->objectId()); });
    db.modify<ZxDbLayerTableRecord>(layer->objectId(),
                                    [&](auto& record) { record.values.material = reddish->objectId(); });
    EXPECT_EQ(hues(), "ggbrr");

    // A changed material shows wherever it is used.
    db.modify<Material>(reddish->objectId(), [](Material& material) {
        material.attributes = {[](ZxGiDrawableTraits& traits) {
            dynamic_cast<ZxGiMaterialTraits&>(traits).setDiffuse(own(0x1010C0), ZxGiMaterialMap());
        }};
    });
    // Only the layer and the insert still use this material, so only the last two letters change.
    EXPECT_EQ(hues(), "ggbbb");
    db.modify<Material>(reddish->objectId(), [](Material& material) { material.attributes.clear(); });
    // Without attributes the material gives no colour, and both places fall back to something
    // without a hue.
    EXPECT_EQ(hues(), "ggb--");
}

TEST_P(Materials, ShowOnShadedBodiesInFlatViews) {
    view->setVisualStyle(ZxGiVisualStyle(2));
    auto made = std::make_unique<ScriptedEntity<ZxDbObject>>();
    made->attributes = {
        [](ZxGiDrawableTraits& traits) { static_cast<ZxGiVisualStyleTraits&>(traits).setStyle(ZxGiVisualStyle(8)); }};
    const ZxDbObjectId shaded = db.add(std::move(made), ZxDbObjectId())->objectId();
    const Material* const bluish = material([](auto& m) { m.setDiffuse(own(0x1010C0), ZxGiMaterialMap()); });
    ZxDbLayerTableRecord* const layer = db.addLayer(L"Walls", ZxCmEntityColor(0xC2FFFFFF));
    // The view has one style and this entity sets another for itself. Its material comes from the
    // layer alone, which has none at the first draw, so the second draw must pick up the change
    // for an entity already drawn.
    add(
        layer->objectId(), [=](auto& traits, auto&) { traits.setVisualStyle(shaded); }, face(0, 0, 20, 20));
    draw();
    EXPECT_EQ(hue(pixel(10, 10)), '-');
    db.modify<ZxDbLayerTableRecord>(layer->objectId(),
                                    [&](auto& record) { record.values.material = bluish->objectId(); });
    draw();
    EXPECT_EQ(hue(pixel(10, 10)), 'b');
}

TEST_P(Materials, PicturesAreTracedToo) {
    ShownImage* const shown =
        addImage(db, std::make_shared<Imvo::Image>(PictureFile::read(flag)), {10, 10, 0}, {80, 0, 0}, {0, 80, 0});
    const auto hues = [](const std::vector<uint32_t>& words) {
        const auto at = [&](int x, int y) { return hue(words[size_t(kSize - 1 - y) * kSize + size_t(x)]); };
        // The image covers 10 to 90 both ways, so its quarters meet at 50. The last sample, at x =
        // 5, lies beside it and must stay background.
        return std::string{at(30, 70), at(70, 70), at(30, 30), at(5, 50)};
    };
    draw();
    EXPECT_EQ(hues(frame()), "rbg-");
    EXPECT_EQ(hues(traced(1)), "rbg-");
    shown->setBrightness(0);
    shown->changed();
    draw();
    EXPECT_EQ(hues(traced(1)), "----");
}

TEST_P(Materials, HostMakesTexturesForObjects) {
    // Static, because the callback below captures nothing and can reach it only this way.
    static std::wstring made;
    // The file is expected to be gone after use, so the host hands out a copy and the flag itself
    // remains.
    made = flag + L"-object";
    std::filesystem::copy_file(flag, made, std::filesystem::copy_options::overwrite_existing);
    GsGlobals::get().servicesValue = [](uint64_t id, int32_t, std::wstring& path, uint8_t&) {
        if (id != 0)
            path = made;
        return true;
    };
    ZxGiMaterialMap map;
    map.setSource(2);
    map.setTexture(std::make_shared<ZxGiGenericTexture>());
    map.setMapper(mapperOf(1));
    add({}, of(material([&](auto& m) { m.setDiffuse(own(0x808080), map); })), face(0, 0, 80, 80));
    // Drawn three times, as the picture must still show in later draws and not just in the first.
    for (int i = 0; i < 3; ++i) {
        draw();
        EXPECT_EQ(hue(pixel(20, 60)), 'r') << i;
        EXPECT_EQ(hue(pixel(20, 20)), 'g');
        EXPECT_EQ(hue(pixel(60, 60)), 'b');
    }
    EXPECT_FALSE(std::filesystem::exists(made));
    // The callback is global and would otherwise still answer in the tests that follow.
    GsGlobals::get().servicesValue = nullptr;
}

// Runs each test twice, with GetParam() false and then true.
INSTANTIATE_TEST_SUITE_P(Threading, Materials, testing::Bool());

} // namespace
