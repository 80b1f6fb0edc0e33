/*
 * Draws small scenes into a window, has the same view traced into an image with renderToImage or
 * into the window itself with beginInteractiveRender, and compares the two pixel by pixel. Tests
 * add entities as lists of drawing steps that are played back when the view is drawn or traced. So
 * draw() comes before frame(), and whatever those steps point to has to live until then. Traced
 * and drawn pictures are not equal to the bit, so most comparisons allow a tolerance per pixel and
 * a number of pixels beyond it. Later tests stop, delete, starve or pause a running render and
 * check that the window and the ray tracer still work afterwards.
 */
#include "RayTraceFixture.h"

#include "drawing/OtherWindow.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiFill.h"
#include "host/ZxGiGdiDrawable.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"
#include "host/ZxGiVertexData.h"
#include "raytracer/RenderDevice.h"
#include "render/device/Sys.h"
#include "windows/DeviceContext.h"

#include <unistd.h>

namespace {

TEST_P(RayTraced, ImageShowsWhatTheWindowShows) {
    const ZxGiFill oneColor;
    ZxGeMatrix3d raised;
    // Entry [2][3] is the z part of the translation, so the outline is lifted to z = 1 and doesn't
    // share a plane with what lies at z = 0.
    raised.entry[2][3] = 1;
    add(
        {}, script::pushTransform(raised), trueColor(kBlue), [&](auto& traits, auto&) { traits.setFill(&oneColor); },
        script::boundary({{5, 5}, {95, 5}, {95, 20}, {5, 20}}), [](auto& traits, auto&) { traits.setFill(nullptr); },
        script::popTransform());
    Entity* const glass = add({}, trueColor(kBlue), face(30, 30, 70, 70, 30)); // on the table
    // The low byte is the opacity: 0x80 is 128 of 255, about half, so the blue face has to let
    // what is below it shine through in both pictures.
    glass->setTransparency(ZxCmTransparency(0x02000080));
    draw();
    const std::vector<uint32_t> drawn = frame();
    settings.values.renderLevel = 5;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    const std::vector<uint32_t> traced = words(image);
    keep("drawn", drawn);
    keep("traced", traced);
    // The last argument is the tolerance for a pixel. Up to 249 pixels may miss it, which leaves
    // room for edges that the two renderers place differently, but not for a missing entity.
    EXPECT_LT(different(drawn, traced, 60), 250);
    draw();
    // Tracing must not disturb the window: drawn again, it has to show exactly the former pixels,
    // hence tolerance 0 and no exceptions.
    EXPECT_EQ(different(drawn, frame(), 0), 0);

    // The viewport begins at negative coordinates, so its left and lower parts lie outside the
    // window. The image has to show the same section as the window, not the whole view squeezed
    // into it.
    view->setViewport({-60, -30, 139, 169}); // the window shows a part
    draw();
    settings.values.renderLevel = 1;
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_LT(different(frame(), words(image), 60), 400);

    const uint32_t corners = 3;
    // A triangle, so that clipping to its bounding box alone would be noticed.
    const ZxGsDCPoint region[] = {{10, 10}, {90, 10}, {50, 90}};
    view->setClipRegion(1, &corners, region);
    draw();
    const std::vector<uint32_t> clipped = frame();
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_LT(different(clipped, words(image), 60), 400);
    // The pixel lies within the box around the region but beside the triangle. Nothing is traced
    // there, so its word stays 0, even without opacity.
    EXPECT_EQ(words(image)[size_t(20 * kSize + 20)], 0u);
}

// Scaling z by 0 gives a matrix that has no inverse. An insert with such a transform must still be
// traced, though its box has no thickness left.
TEST_P(RayTraced, InsertsThatArePressedFlatAreThere) {
    auto* block = db.addBlock(L"Body");
    auto body = std::make_unique<Entity>();
    body->world = {trueColor(kBlue), box({20, 20, 0}, {80, 80, 9})};
    db.addEntity(std::move(body), {}, block->objectId());
    for (const bool isLeaning : {false, true}) {
        // The scaling is applied first, then the translation: the corner (20, 20, 9) becomes (20,
        // 20, 0) and then (20, 20, 40). Top and bottom of the box end up in the same plane.
        ZxGeMatrix3d flat = ZxGeMatrix3d::translation({0, 0, 40}) * ZxGeMatrix3d::scaling(1, 1, 0);
        if (isLeaning) // pressed askew
            flat.entry[0][2] = 0.5;
        // With the leaning entry, x grows by half of the former z: (20, 20, 9) lands at (24.5, 20,
        // 40), while (20, 20, 0) stays at x = 20. The sides are smeared over the plane rather than
        // vanishing, and the matrix still has no inverse.
        Entity* const insert = add({}, script::pushTransform(flat), script::draw(block), script::popTransform());
        draw();
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        EXPECT_LT(different(frame(), words(image), 100), 250) << isLeaning;
        // Without this the second pass would show both inserts at z = 40, and the upright one
        // could hide that the leaning one is missing.
        db.erase(insert->objectId());
    }
}

TEST_P(RayTraced, FacesKeepTheirOwnColors) {
    // Over the table: faces and corners in colours of their own, and a translucent pair.
    const auto shell = [](double x, bool byCorner, double z = 50) {
        return [=](ZxGiSubEntityTraits&, auto& geometry) {
            const ZxGePoint3d points[] = {{x, 0, z},   {x + 20, 0, z},   {x + 40, 0, z},
                                          {x, 100, z}, {x + 20, 100, z}, {x + 40, 100, z}};
            // Every face is its number of corners followed by their indices: 4 corners 0, 1, 4, 3
            // and 4 corners 1, 2, 5, 4. That makes the ten entries passed to shell, and two quads
            // that share the edge from 1 to 4.
            const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
            ZxCmEntityColor colors[6];
            // The colours repeat red, green, blue. By face, the first two are used, so the left
            // quad is red and the right one green. By vertex, all six are used, and points with
            // the same x get the same colour: red at x, green at x + 20, blue at x + 40.
            for (int i = 0; i < 6; ++i)
                colors[i] = ZxCmEntityColor(0xC2000000 | (i % 3 == 0 ? kRed : i % 3 == 1 ? kGreen : kBlue));
            ZxGiFaceData byFace;
            byFace.setTrueColors(colors);
            ZxGiVertexData byVertex;
            byVertex.setTrueColors(colors);
            geometry.shell(6, points, 10, faces, nullptr, byCorner ? nullptr : &byFace, byCorner ? &byVertex : nullptr,
                           nullptr, false);
        };
    };
    // The camera looks straight down in parallel projection with a field of kSize by kSize, so a
    // unit of the model is a pixel of the image.
    view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    // The entities are white, so a shell that loses its own colours stands out. The opaque ones
    // cover x from 5 to 45 and from 55 to 95 at z = 50; the translucent one covers 30 to 70 at z =
    // 60 and so lies over parts of both.
    add({}, trueColor(0xFFFFFF), shell(5, false));
    add({}, trueColor(0xFFFFFF), shell(55, true));
    Entity* const glass = add({}, trueColor(0xFFFFFF), shell(30, false, 60));
    glass->setTransparency(ZxCmTransparency(0x02000080));
    draw();
    const std::vector<uint32_t> drawn = frame();
    settings.values.renderLevel = 3;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    keep("own-colours-drawn", drawn);
    keep("own-colours-traced", words(image));
    EXPECT_LT(different(drawn, words(image), 60), 250);
    draw();
    // The own colours must also survive in the window once the ray tracer has used the same
    // geometry.
    EXPECT_EQ(different(drawn, frame(), 0), 0);
}

// A tube of eight flat sides has to look equally round in both pictures, which needs normals that
// are blended across the edges, the seam included.
TEST_P(RayTraced, RoundThingsOfFewFacesAreSmooth) {
    constexpr int kSides = 8;
    std::vector<ZxGePoint3d> points;
    // Two rings of nine points each, at y = 5 and y = 95. The ninth point, at the full angle,
    // falls on the first, so the mesh closes without being declared closed, and smoothing has to
    // join points that are equal in place but not in index.
    for (const double y : {5.0, 95.0})
        for (int i = 0; i <= kSides; ++i)
            points.push_back(
                {50 + 45 * std::cos(2 * M_PI * i / kSides), y, 100 + 45 * std::sin(2 * M_PI * i / kSides)});
    view->setView({50, 50, 400}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    add({}, trueColor(0xC0C0C0),
        [&](auto&, auto& geometry) { geometry.mesh(2, kSides + 1, points.data(), nullptr, nullptr, nullptr, true); });
    draw();
    const std::vector<uint32_t> drawn = frame();
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    keep("round-drawn", drawn);
    keep("round-traced", words(image));
    // Neighbouring sides are turned by 45 degrees, and facets in place of a smooth surface show as
    // differences in shade, not in colour. So the tolerance is 16 here instead of 60, and more
    // pixels may exceed it.
    EXPECT_LT(different(drawn, words(image), 16), 500);
}

// At equal depth, distance can't decide which area is in front. The order of drawing has to, for
// opaque and translucent areas alike.
TEST_P(RayTraced, AreasInOnePlaneCoverEachOtherAsTheyAreDrawn) {
    view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    const ZxGiFill oneColor;
    // The steps run when the view is drawn, after this lambda has returned. So alpha, a parameter,
    // is captured by value; oneColor may be captured by reference because it belongs to the test
    // body and outlives the draws.
    const auto area = [&](double x0, double y0, double x1, double y1, uint32_t rgb, uint32_t alpha) {
        ZxGeMatrix3d raised;
        raised.entry[2][3] = 50;
        add(
            {}, script::pushTransform(raised), trueColor(rgb),
            [&, alpha](auto& traits, auto&) {
                traits.setTransparency(ZxCmTransparency(0x02000000 | alpha));
                traits.setFill(&oneColor);
            },
            script::boundary({{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}}),
            [](auto& traits, auto&) { traits.setFill(nullptr); }, script::popTransform());
    };
    // At (55, 50) all four overlap: blue hides yellow, then green and red are blended over it in
    // this order. Swapping any two of the last three would give another colour there.
    area(5, 5, 60, 60, 0xF0D020, 255);
    area(30, 30, 90, 90, 0x2040F0, 255);
    area(10, 40, 80, 80, 0x20E060, 128);
    area(50, 10, 70, 95, 0xF02020, 128);
    // One mesh holds these.
    add({}, trueColor(0xE0B020), rectangle(72, 2, 98, 38, 50));
    // Added later and lying within the orange rectangle, from (76, 6) to (94, 34), the blue one
    // has to appear on top. Here the order must hold between triangles of the same mesh.
    add({}, trueColor(0x2040F0), rectangle(76, 6, 94, 34, 50));
    draw();
    const std::vector<uint32_t> drawn = frame();
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    keep("one-plane-drawn", drawn);
    keep("one-plane-traced", words(image));
    EXPECT_LT(different(drawn, words(image), 60), 250);
}

/// Small on the screen, hatches are drawn as areas.
TEST_P(RayTraced, PaintedContentIsThereAndHatchesAreNot) {
    // Static, because the entity keeps the address for as long as it can be drawn. For the same
    // reason addRef and release do nothing: no count may ever delete this object.
    static struct final : ZxGiGdiDrawable {
        bool paint(HDC context, int x, int y, int width, int height) override {
            context->FillRect(x, y, width, height, 0x20E020);
            return true;
        }
        int width() const override { return 30; }
        int height() const override { return 30; }
        void addRef() override {}
        void release() override {}
    } painting;
    view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    // The picture starts at (60, 60, 50) and is spanned by 30 units in x and in y, so it covers 60
    // to 90 and has its middle at (75, 75), which is looked up below.
    add({}, [](auto&, auto& geometry) { geometry.gdiDrawable(&painting, {60, 60, 50}, {30, 0, 0}, {0, 30, 0}); });
    ZxGiHatchPattern pattern;
    ZxArray<ZxGiHatchPatternDefinition> lines;
    // With one pixel to the unit, a distance of 0.3 puts about three lines into a pixel.
    lines.append(ZxGiHatchPatternDefinition(0, 0, 0, 0, 0.3));
    pattern.setPatternLines(lines);
    ZxGeMatrix3d raised;
    raised.entry[2][3] = 50;
    add(
        {}, script::pushTransform(raised), trueColor(kBlue), [&](auto& traits, auto&) { traits.setFill(&pattern); },
        script::boundary({{5, 5}, {25, 5}, {25, 25}, {5, 25}}), [](auto& traits, auto&) { traits.setFill(nullptr); },
        script::popTransform());
    draw();
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    keep("painted-and-hatched", words(image));
    // Words are stored from the top row down while y counts upwards, so y = 0 is found in row
    // kSize - 1. The mask drops the top byte, leaving the colour to compare.
    const auto at = [&](int x, int y) { return words(image)[size_t((kSize - 1 - y) * kSize + x)] & 0xFFFFFF; };
    EXPECT_EQ(at(75, 75), 0x20E020u);
    // (15, 15) is the middle of the hatched square. A strong red part means the floor is seen
    // there, not the blue of the hatch.
    EXPECT_GT(at(15, 15) >> 16, 0x80u) << "the floor";
}

TEST_P(RayTraced, GradientsAreTracedAsTheyAreDrawn) {
    view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    for (uint32_t type = 0; type < 9; ++type) {
        // Shared with the step that sets the fill, which captures it by value: the gradient must
        // still exist when the entity is drawn, long after this pass of the loop.
        auto fill = std::make_shared<ZxGiGradientFill>();
        ZxArray<ZxCmColor> colors;
        colors.append(ZxCmColor(255, 40, 0));
        colors.append(ZxCmColor(0, 60, 255));
        fill->setGradient(type, 0.4, 0.3, colors);
        // Nine types in three rows of three. Type 5 gets column 5 % 3 = 2 and row 5 / 3 = 1, so x
        // = 68 and y = 35. An outline is at most 30 units wide and high, which leaves 3 units
        // between neighbours.
        const double x = 2 + type % 3 * 33, y = 2 + type / 3 * 33;
        ZxGeMatrix3d raised;
        raised.entry[2][3] = 50;
        add(
            {}, script::pushTransform(raised), [fill](auto& traits, auto&) { traits.setFill(fill.get()); },
            script::boundary({{x, y}, {x + 30, y}, {x + 30, y + 25}, {x + 10, y + 30}, {x, y + 25}}),
            [](auto& traits, auto&) { traits.setFill(nullptr); }, script::popTransform());
    }
    draw();
    const std::vector<uint32_t> drawn = frame();
    settings.values.renderLevel = 2;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    keep("gradients-drawn", drawn);
    keep("gradients-traced", words(image));
    EXPECT_LT(different(drawn, words(image), 60), 700); // drawn areas are a pixel wider
}

TEST_P(RayTraced, ImageHasTheBackgroundOfTheWindow) {
    // The process id keeps test runs at the same time from overwriting or removing each other's
    // picture.
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("raytraced-background" + std::to_string(getpid()) + ".png");
    std::vector<uint32_t> colors;
    // The right half has one colour, the left half another in its first ten rows and a third
    // below. No two mirrorings of this look alike, so a flipped or turned background is noticed.
    for (int i = 0; i < 800; ++i)
        colors.push_back(i % 40 >= 20 ? 0xFF0000FF : i < 400 ? 0xFF00FF00 : 0xFFFF0000);
    // 800 words of 4 bytes are 3200 bytes, and a row of 40 pixels takes 160.
    const Imvo::Image picture(colors.data(), 3200, 160, {40, 20}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(PictureFile::write(file, PictureFile::Format::png, picture, false));
    const auto color = [](uint32_t rgb) { return ZxCmEntityColor(0xC2000000 | rgb); };
    // Traits is deduced from the std::function, which a bare lambda wouldn't allow. That is why
    // callers wrap theirs in function(...). The type number and Traits have to belong together,
    // because the dynamic_cast to a reference throws when the host passes traits of another kind.
    const auto made = [&]<typename Traits>(uint32_t type, std::function<void(Traits&)> describe) {
        auto object = std::make_unique<ZxDbDrawn<ZxDbObject>>();
        object->type = type;
        object->onSetAttributes = [=](ZxGiDrawableTraits& traits) {
            describe(dynamic_cast<Traits&>(traits));
            return uint32_t(0);
        };
        return db.add(std::move(object), ZxDbObjectId())->objectId();
    };
    using std::function;
    // Height is the share of the middle colour. The case with height 0 has just two colours and is
    // turned by 30 as well.
    const auto gradient = [&](double height, double rotation) {
        return made(kGradientBackground, function([=](ZxGiGradientBackgroundTraits& traits) {
                        traits.setColorTop(color(0x2040C0));
                        traits.setColorMiddle(color(0xE0E040));
                        traits.setColorBottom(color(0x208030));
                        traits.setHorizon(0.5);
                        traits.setHeight(height);
                        traits.setRotation(rotation);
                    }));
    };
    // The vertical offset is half the horizontal one, 12 and 6 for the moved picture, so that
    // exchanged axes would show.
    const auto image = [&](bool fits, bool keeps, bool tiles, double offset, double scale) {
        return made(kImageBackground, function([=](ZxGiImageBackgroundTraits& traits) {
                        traits.setImageFilename(file.wstring().c_str());
                        traits.setFitToScreen(fits);
                        traits.setFixedAspectRatio(keeps);
                        traits.setUseTiling(tiles);
                        traits.setXOffset(offset);
                        traits.setYOffset(offset / 2);
                        traits.setXScale(scale);
                        traits.setYScale(scale);
                    }));
    };
    const struct {
        const char* name;
        ZxDbObjectId id;
    } cases[] = {
        {"solid", made(kSolidBackground,
                       function([=](ZxGiSolidBackgroundTraits& traits) { traits.setSolidColor(color(0x306090)); }))},
        {"gradient", gradient(0.33, 0)},
        {"twocolors", gradient(0, 30)},
        {"stretched", image(true, false, false, 0, 1)},
        {"cut", image(true, true, false, 0, 1)},
        {"moved", image(false, true, false, 12, 1.5)},
        {"tiled", image(false, true, true, 6, 1)},
        {"ground", made(kGroundPlaneBackground, function([=](ZxGiGroundPlaneBackgroundTraits& traits) {
                            traits.setColor1(color(0x4060E0));
                            traits.setColor2(color(0xC0D0F0));
                            traits.setColor3(color(0x806040));
                            traits.setColor4(color(0x604020));
                            traits.setColor5(color(0x303030));
                            traits.setColor6(color(0x101010));
                        }))},
        {"sky", made(kSkyBackground, function([=](ZxGiSkyBackgroundTraits& traits) {
                         ZxGiSkyParameters sky;
                         sky.sunDirection = {0.3, 0.5, -0.6};
                         sky.groundColor = ZxCmColor(90, 80, 60);
                         traits.setSkyParameters(sky);
                     }))},
    };
    // Far off, so that the horizon is seen.
    const ZxGePoint3d target(50, 50, 30);
    // The eye is at (110, -170, 60): 30 above the target and about 228 away from it in the plane,
    // so it looks down by roughly 7 degrees.
    view->setView(target + ZxGeVector3d(60, -220, 30), target, ZxGeVector3d(0, 0, 1), 200, 200, ZxGsView::kPerspective);
    for (const auto& [name, id] : cases) {
        view->setBackground(id);
        draw();
        const std::vector<uint32_t> drawn = frame();
        Imvo::Image into({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        settings.values.renderLevel = 2;
        ASSERT_TRUE(view->renderToImage(&into, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        keep((std::string("background-") + name + "-drawn").c_str(), drawn);
        keep((std::string("background-") + name + "-traced").c_str(), words(into));
        EXPECT_LT(different(drawn, words(into), 90), 150) << name;
    }
    std::filesystem::remove(file);
}

/// By default the sky is dark once the sun is down, and grey things stay grey below it by day.
TEST_P(RayTraced, SkiesLightTheSceneAsTheHourIs) {
    settings.values.renderLevel = 2;
    std::vector<uint32_t> floors;
    // The sun's direction is that of its light, so its z is -up: 0.8 gives light that falls
    // downwards, -0.4 a sun below the horizon. Day comes first and ends up in floors[0].
    for (const double up : {0.8, -0.4}) {
        auto sky = std::make_unique<ZxDbDrawn<ZxDbObject>>();
        sky->type = kSkyBackground;
        sky->onSetAttributes = [=](ZxGiDrawableTraits& traits) {
            ZxGiSkyParameters parameters;
            parameters.sunDirection = {0.6, 0, -up};
            parameters.illumination = true;
            dynamic_cast<ZxGiSkyBackgroundTraits&>(traits).setSkyParameters(parameters);
            return uint32_t(0);
        };
        view->setBackground(db.add(std::move(sky), ZxDbObjectId())->objectId());
        draw();
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        uint32_t sums[3] = {};
        // Sums each colour part over a block of 20 by 20 pixels, rows 70 to 89 and columns 30 to
        // 49; i = 45 is row 72, column 35. The shift binds tighter than the mask, so part 1 is
        // bits 8 to 15.
        for (int i = 0; i < 400; ++i) // in front of the table
            for (int part = 0; part < 3; ++part)
                sums[part] += words(image)[size_t(70 + i / 20) * kSize + size_t(30 + i % 20)] >> 8 * part & 255;
        // On a grey floor the lowest and the third part are nearly equal on average. A sky that
        // tints it too strongly drives them apart.
        EXPECT_NEAR(sums[0] / 400., sums[2] / 400., 30) << up;
        floors.push_back(sums[1] / 400);
    }
    // By night the floor has to be darker than by day by more than 40 of 255, judged by the middle
    // colour part.
    EXPECT_LT(floors[1] + 40, floors[0]);
}

TEST_P(RayTraced, EmptyViewsShowTheirBackground) {
    // Without a background object the view falls back to the colour of the device.
    view->setBackground({});
    device->setBackgroundColor(0xFF204080);
    // At x = 5000 nothing of the scene is in view. The first pass thus has a model that is merely
    // elsewhere, the second one none at all; both are special cases for a tracer that builds its
    // scene from what it finds.
    view->setView({5000, 0, 100}, {5000, 0, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    for (const bool isElsewhere : {true, false}) {
        if (!isElsewhere) {
            ZxDbBlockTableRecord* space = nullptr;
            ASSERT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
            // The ids are copied and the record is closed before anything is erased, since erasing
            // changes the very list that would be walked.
            const std::vector<ZxDbObjectId> all = space->entityIds();
            space->close();
            for (const ZxDbObjectId entity : all)
                db.erase(entity);
        }
        draw();
        const std::vector<uint32_t> drawn = frame();
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
        EXPECT_EQ(different(drawn, words(image), 4), 0) << isElsewhere;
        EXPECT_EQ(view->beginInteractiveRender(nullptr), 0);
        draw();
        // The comma draws anew before every comparison, so the window gets its chance to take over
        // what was traced meanwhile.
        EXPECT_TRUE(becomes([&] { return draw(), different(drawn, frame(), 4) == 0; })) << isElsewhere;
        view->endInteractiveRender();
    }
}

/// Renders into the window until that is done, and then looks how many pixels differ.
template <typename Draw, typename Different>
void expectRefined(ZxGsView& view, Draw draw, Different different) {
    // The view gets a pointer to this monitor, so endInteractiveRender has to come before the
    // function returns. An assertion that returned early in between would leave the view with a
    // dangling pointer.
    Monitor monitor;
    EXPECT_EQ(view.beginInteractiveRender(&monitor), 0);
    draw();
    EXPECT_TRUE(becomes([&] { return monitor.heard(3); }));
    EXPECT_TRUE(becomes([&] { return different() < 250; })); // the last step shows a moment after it was told
    view.endInteractiveRender();
}

TEST_P(RayTraced, HostFollowsAndStopsAnImage) {
    settings.values.renderTarget = 2; // without an end of its own
    Monitor monitor(true);
    // Since the target has no end, the monitor's wish to stop after three steps is what ends the
    // render.
    monitor.stopAfter = 3;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    draw();
    ASSERT_TRUE(view->renderToImage(&image, &settings, &monitor, {0, 0, kSize - 1, kSize - 1}));
    constexpr int32_t kFinished = 2, kStopped = 3;
    // With a monitor made with true, renderToImage returns while the work goes on, so the image
    // may be read and released only after the finished status has come.
    EXPECT_TRUE(becomes([&] { return monitor.heard(kFinished); }));
    EXPECT_TRUE(monitor.heard(kStopped));
    EXPECT_EQ(monitor.statuses.back(), kFinished);
    // After three steps the picture is still noisy, so far more pixels may differ than after a
    // complete render.
    EXPECT_LT(different(frame(), words(image), 90), 900);
}

TEST_P(RayTraced, HostFollowsAndStopsAnImageThatItWaitsFor) {
    settings.values.renderTarget = 2;
    Monitor monitor;
    monitor.stopAfter = 3;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    draw();
    ASSERT_TRUE(view->renderToImage(&image, &settings, &monitor, {0, 0, kSize - 1, kSize - 1}));
    // Here the call returns once the render is over, so nothing has to be waited for, and the
    // steps and the order of the statuses can be compared exactly.
    EXPECT_EQ(monitor.steps, 3);
    EXPECT_EQ(monitor.statuses, (std::vector<int32_t>{Monitor::kStarted, Monitor::kStopped, Monitor::kFinished}));
    EXPECT_LT(different(frame(), words(image), 90), 900);
}

TEST_P(RayTraced, NothingIsLeftOfAPictureWhoseViewGoes) {
    if (!GetParam())
        return; // without threads nothing goes meanwhile
    draw();
    for (const char* what : {"view erased", "view deleted", "device deleted"}) {
        // Declared before the window and therefore destroyed after it, so that the render can
        // still report to it while the window closes.
        Monitor monitor(true);
        OtherWindow other(kernel, db, model);
        other.draw();
        settings.values.renderTarget = 2; // without an end of its own
        Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
        ASSERT_TRUE(other.view->renderToImage(&image, &settings, &monitor, {0, 0, kSize - 1, kSize - 1})) << what;
        // Waits for a first step, so that the window is taken away from a render that is really
        // running and not from one that has yet to start.
        ASSERT_TRUE(becomes([&] { return monitor.steps > 0; })) << what;
        const std::string_view case_ = what;
        if (case_ == "view erased")
            other.device->erase(other.view);
        if (case_ != "device deleted")
            other.closeView();
        // The three cases run through the same lines: an erased view is taken from its device and
        // then closed, a deleted one is closed while the device still holds it, and in the last
        // case the device goes first.
        other.closeDevice();
        // The image is destroyed at the end of this pass, so the render has to be over by then.
        EXPECT_TRUE(becomes([&] { return monitor.heard(Monitor::kFinished); })) << what;
        EXPECT_EQ(monitor.statuses, (std::vector<int32_t>{Monitor::kStarted, Monitor::kStopped, Monitor::kFinished}))
            << what;
    }
    // The ray tracer is free for others.
    settings.values.renderTarget = 0;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_LT(different(frame(), words(image), 60), 250);
}

TEST_P(RayTraced, InteractiveViewsMayGoAndOthersFollow) {
    draw();
    const std::vector<uint32_t> drawn = frame();
    // Nobody calls endInteractiveRender here. Closing the view or the device has to end the
    // render, and afterwards the fixture's own view must be able to start one.
    for (const bool viewFirst : {true, false}) {
        Monitor monitor;
        OtherWindow other(kernel, db, model);
        EXPECT_EQ(other.view->beginInteractiveRender(&monitor), 0);
        other.draw();
        EXPECT_TRUE(becomes([&] { return monitor.steps > 0; }));
        if (viewFirst)
            other.closeView();
        other.closeDevice();
    }
    expectRefined(
        *view, [&] { draw(); }, [&] { return different(drawn, frame(), 60); });
}

TEST_P(RayTraced, RendersAgainAfterItsMemoryRanOut) {
    draw();
    const std::vector<uint32_t> drawn = frame();
    Monitor monitor;
    EXPECT_EQ(view->beginInteractiveRender(&monitor), 0);
    // Makes the ray tracer's device fail, so that the render has to give up while the window is
    // being drawn.
    VYR::Lumex::LumexToolkit::Device()->FailFrom(2);
    draw();
    constexpr int32_t kNoMemory = 5;
    // The failure is reported in the course of drawing, so the window is drawn again on every try.
    EXPECT_TRUE(becomes([&] {
        draw();
        return monitor.heard(kNoMemory);
    }));
    view->endInteractiveRender();
    draw();
    EXPECT_EQ(different(drawn, frame(), 0), 0);

    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    VYR::Lumex::LumexToolkit::Device()->FailFrom(2);
    settings.values.renderLevel = 5;
    // The first call meets the failure and has to say so. The second one follows without any
    // repair by the caller and must succeed, so nothing half built may be kept.
    EXPECT_FALSE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_LT(different(drawn, words(image), 60), 250);

    expectRefined(
        *view, [&] { draw(); }, [&] { return different(drawn, frame(), 60); });
}

TEST_P(RayTraced, WindowRefinesWhileTheHostGoesOn) {
    draw();
    const std::vector<uint32_t> drawn = frame();
    Monitor monitor;
    EXPECT_EQ(view->beginInteractiveRender(&monitor), 0);
    // Draws, waits for status 3 and then forgets the statuses. Without the clearing, the next call
    // would find the old status and return before the render had started again.
    const auto settle = [&] {
        draw();
        EXPECT_TRUE(becomes([&] { return monitor.heard(3); }));
        monitor.statuses.clear();
    };
    settle();
    keep("refined", frame());
    EXPECT_GT(monitor.steps, 1);
    EXPECT_TRUE(becomes([&] { return different(drawn, frame(), 60) < 250; }));
    // An edit starts it again.
    Entity* cover = add({}, trueColor(0x20C040), face(0, 0, 100, 100, 40));
    settle();
    // The green cover lies above the table, so once it is traced the green part at the centre
    // exceeds the red one.
    EXPECT_TRUE(becomes([&] { return (pixel(50, 50) >> 8 & 255) > (pixel(50, 50) >> 16 & 255); }));
    db.erase(cover->objectId());
    settle();
    EXPECT_TRUE(becomes([&] { return different(drawn, frame(), 60) < 250; }));
    // While paused, an invalidated window must still show the scene, and an image can be traced in
    // between. Resuming then has to lead back to the refined picture.
    device->pauseInteractiveRender();
    view->invalidate();
    draw();
    EXPECT_LT(different(drawn, frame(), 60), 250);
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    EXPECT_TRUE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    device->resumeInteractiveRender();
    draw();
    EXPECT_TRUE(becomes([&] { return different(drawn, frame(), 60) < 250; }));
    view->endInteractiveRender();
    draw();
    EXPECT_EQ(different(drawn, frame(), 0), 0);
}

// Every test runs twice, with false for no threads and true for threads.
INSTANTIATE_TEST_SUITE_P(Threading, RayTraced, testing::Bool());

// Built on the plain drawing fixture, which doesn't set up the ray tracer.
class WithoutRayTracer : public DrawingFixture {};
TEST_P(WithoutRayTracer, NothingCountsAsTraced) {
    draw();
    using VYR::Devices::Sys;
    Sys::ClearLog();
    ZxDbLumexRenderSettings settings;
    Imvo::Image image({kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2));
    EXPECT_FALSE(view->renderToImage(&image, &settings, nullptr, {0, 0, kSize - 1, kSize - 1}));
    EXPECT_EQ(Sys::Log().size(), 1u);
    // Starting returns 0 even though nothing can be traced, so a host has to ask
    // isInteractiveRenderRunning to know. Each of the two attempts adds exactly one entry to the
    // log.
    EXPECT_EQ(view->beginInteractiveRender(nullptr), 0);
    EXPECT_FALSE(view->isInteractiveRenderRunning());
    EXPECT_EQ(Sys::Log().size(), 2u);
}
INSTANTIATE_TEST_SUITE_P(Threading, WithoutRayTracer, testing::Bool());

} // namespace
