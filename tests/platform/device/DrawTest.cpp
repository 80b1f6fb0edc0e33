/*
 * Draws small scenes through the device layer and compares single pixels, whole pictures or sample
 * counts with what the geometry predicts. The tests build meshes and effects from a Canvas of
 * their own, pass them to Draw and read the result with At, whose rows count from the bottom up.
 * Targets, clip planes, scissor, depth settings and the active camera are set on the device or
 * context before the draw that needs them, and several are put back so that later draws in the
 * same test are not affected. The last tests turn to the target cache, the sample query and the
 * ways in which creation and drawing may fail.
 */
#include "Canvas.h"

#include "render/geometry/XPlaneSet.h"
#include "render/lines/WideLines.h"

#include "windows/Window.h"

#include <bit>
#include <random>

namespace {

// Pixels read with At are compared as 0xRRGGBB without alpha, so `>> 16` gives red and `& 0xFF`
// gives blue in the tests below.
constexpr std::uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kBlack = 0, kWhite = 0xFFFFFF;

// Two triangles over a rectangle, clockwise as seen.
AutoPtr<SimpleMesh> Square(Canvas& canvas, float x0, float y0, float x1, float y1, float z = 0) {
    // The corners go up the left side, along the top and down the right. Triangles 0-1-2 and 0-2-3
    // therefore turn the same way, and back-face culling keeps or drops both together.
    return canvas.Mesh(kTriangleList, kPosition, {x0, y0, z, x0, y1, z, x1, y1, z, x1, y0, z}, {0, 1, 2, 0, 2, 3});
}

TEST(Draw, LinesPointsAndFacesLandWhereTheyBelong) {
    Canvas canvas;
    // The line runs at y = 10.5, through the middle of pixel row 10, so rows 9 and 11 must stay
    // black.
    canvas.Draw(canvas.Mesh(kLineList, kPosition, {10, 10.5f, 0, 30, 10.5f, 0}), canvas.Solid({1, 0, 0}));
    canvas.Draw(canvas.Mesh(kLineStrip, kPosition, {40.5f, 5, 0, 40.5f, 20, 0, 50, 20, 0}), canvas.Solid({0, 1, 0}));
    canvas.Draw(Square(canvas, 10, 40, 20, 50), canvas.Solid({0, 0, 1}));
    canvas.Draw(canvas.Mesh(kPointList, kPosition, {60.5f, 60.5f, 0}), canvas.Solid({1, 1, 1}));
    // A pixel of a face is lit when its centre lies inside. The square from 10 to 20 covers the
    // centres 10.5 to 19.5, so columns 10 and 19 are blue and columns 9 and 20 are not.
    const struct {
        int x, y;
        std::uint32_t colour;
    } expected[] = {{20, 10, kRed},   {20, 11, kBlack}, {20, 9, kBlack},  {31, 10, kBlack}, {40, 12, kGreen},
                    {41, 12, kBlack}, {15, 45, kBlue},  {10, 40, kBlue},  {19, 49, kBlue},  {20, 45, kBlack},
                    {9, 45, kBlack},  {15, 50, kBlack}, {60, 60, kWhite}, {61, 60, kBlack}};
    for (const auto& [x, y, colour] : expected)
        EXPECT_EQ(canvas.At(x, y), colour) << x << ", " << y;
    EXPECT_TRUE(Sys::Log().empty());
}

TEST(Draw, ManyLinesCoverEachOtherInTheirOrder) { // enough for several threads
    // Draws the same lines with or without a running query and returns the pixels. The counted
    // picture comes from one thread and serves as the reference that the other picture must equal.
    const auto picture = [&](int colours, int lines, float rise, bool counted) {
        Canvas canvas;
        const AutoPtr<ADeviceQuery> query = canvas.device->Caches()->Queries()->Acquire();
        if (counted) // then one thread draws them all
            EXPECT_TRUE(query->Begin(*canvas.context));
        // The fixed seed gives both pictures the same sequence of points; otherwise they could not
        // be compared.
        std::mt19937 random(1);
        for (int i = 1; i <= colours; ++i) {
            VertexBufferBuilder vertices(0, canvas.device->Caches()->Formats()->Acquire(kPosition).Get());
            IndexBufferBuilder indices;
            for (std::uint32_t point = 0; point < 2 * std::uint32_t(lines); ++point) {
                // Each draw fills a band 20 units wide that begins at 4 * (i % 16), so
                // neighbouring bands overlap and a wrong order shows. The initializer of x is
                // evaluated before that of y, which fixes which random number goes to which.
                const float x = float(4 * (i % 16)) + float(random() % 200) / 10, y = float(random() % 640) / 10;
                // The depth follows y, so the points lie in one plane. With a rise of 0.25 the
                // plane climbs from z = 0 to nearly 16.
                const float place[3] = {x, y, rise * y};
                vertices.AddFloats(place, 3);
                indices.Add(point);
            }
            // The bounds must hold the points: x stays below 60 + 20 = 80, y below 64 and z below
            // rise * 64.
            const float box[6] = {0, 0, 0, 80, 64, rise * 64};
            // Red changes by less than one 8-bit step between neighbours when there are 2000
            // colours. Green alternates through i % 2, so two successive draws still differ and
            // swapping them is visible.
            canvas.Draw(new SimpleMesh(kLineList, vertices.ToVertexBuffer(canvas.device).Get(),
                                       indices.ToIndexBuffer(canvas.device, true).Get(), box),
                        canvas.Solid({float(i) / float(colours), float(i % 2), float(i % 3) / 2}));
            if (i == colours / 2) // what else is drawn keeps its turn, too
                canvas.Draw(Square(canvas, 0, 0, 30, 30), canvas.Solid({1, 1, 1}));
        }
        // The query ends before the pixels are read, so that it spans just the drawing.
        if (counted)
            query->End();
        std::vector<std::uint32_t> pixels;
        for (int y = 0; y < Canvas::kSize; ++y)
            for (int x = 0; x < Canvas::kSize; ++x)
                pixels.push_back(canvas.At(x, y));
        return pixels;
    };
    // Four comparisons: 15 draws of 10000 lines and 2000 draws of 30 lines, each on a flat and on
    // a rising plane. The first pair stresses long draws, the second the order among many short
    // ones.
    for (const float rise : {0.0f, 0.25f}) // a plane that is seen at an angle, too
        for (const auto& [colours, lines] : {std::pair(15, 10000), std::pair(2000, 30)})
            EXPECT_EQ(picture(colours, lines, rise, false), picture(colours, lines, rise, true))
                << rise << ' ' << lines;
}

TEST(Draw, NearerFacesHideFartherOnesAndStatesChangeThat) {
    Canvas canvas;
    // A greater z is nearer to the viewer here. Red at z = 5 is drawn first and must survive the
    // green square at z = 0, which shows only beyond x = 30.
    canvas.Draw(Square(canvas, 0, 0, 30, 30, 5), canvas.Solid({1, 0, 0}));
    canvas.Draw(Square(canvas, 0, 0, 60, 30, 0), canvas.Solid({0, 1, 0}));
    EXPECT_EQ(canvas.At(10, 10), kRed);
    EXPECT_EQ(canvas.At(40, 10), kGreen);

    // Draw-order depth stands for the true one.
    auto ordered = canvas.Solid({0, 0, 1});
    // The blue square lies at z = -20, behind both others, and could not appear by its true depth.
    // It becomes visible only because the look takes the context's draw-order depth of 0.001
    // instead.
    ordered->UseDrawOrderZ(true);
    canvas.context->DrawOrderZ(0.001f);
    canvas.Draw(Square(canvas, 0, 0, 5, 5, -20), ordered);
    // The depth goes back to 0 so that the draws below do not inherit the value of this one.
    canvas.context->DrawOrderZ(0);
    EXPECT_EQ(canvas.At(2, 2), kBlue);

    // The states are collected by name and take effect with Commit. ZOff is needed because the
    // blue square at z = 0 lies behind the red one at z = 5. Half of blue over red then leaves
    // 127.5 in both channels, hence 0x80 with a tolerance of 1.
    StateSetter setter(canvas.device);
    setter.RenderState(Intern(L"ZOff"));
    setter.RenderState(Intern(L"BlendMultOver"));
    setter.Commit();
    auto half = canvas.Solid({0, 0, 1});
    half->Opacity(0.5f);
    EXPECT_TRUE(half->IsTransparent(*canvas.context, 0));
    canvas.Draw(Square(canvas, 10, 0, 30, 30, 0), half);
    EXPECT_NEAR(static_cast<int>(canvas.At(20, 10) >> 16), 0x80, 1);
    EXPECT_NEAR(static_cast<int>(canvas.At(20, 10) & 0xFF), 0x80, 1);
    // Restore must come before the next draw: with the depth test still off, the white square at z
    // = 0 would cover the red one.
    setter.Restore();
    canvas.Draw(Square(canvas, 20, 0, 30, 30, 0), canvas.Solid({1, 1, 1}));
    EXPECT_NE(canvas.At(25, 10), kWhite); // the nearer face is back in force
}

TEST(Draw, CullingKeepsClockwiseFronts) {
    Canvas canvas;
    StateSetter setter(canvas.device);
    setter.CullMode(kCullBack);
    setter.Commit();
    canvas.Draw(Square(canvas, 0, 0, 20, 20), canvas.Solid({1, 0, 0}));
    // This triangle goes right and then up, so it is counterclockwise and must be dropped. Pixel
    // (55, 10) lies well inside it, below the edge from (30, 0) to (60, 60), so black there can
    // only come from culling.
    canvas.Draw(canvas.Mesh(kTriangleList, kPosition, {30, 0, 0, 60, 0, 0, 60, 60, 0}), canvas.Solid({1, 0, 0}));
    EXPECT_EQ(canvas.At(10, 10), kRed);
    EXPECT_EQ(canvas.At(55, 10), kBlack);
}

TEST(Draw, ClipPlanesScissorAndBadIndices) {
    Canvas canvas;
    AutoPtr<XPlaneSet<double>> planes = new XPlaneSet<double>;
    // The four numbers are the factors of x, y and z and a constant; a point stays where the sum
    // is not negative. The centre of pixel 19 gives 19.5 - 20 = -0.5 and is cut, that of pixel 20
    // gives 0.5 and stays.
    planes->mPlane[2].Set(1, 0, 0, -20); // x >= 20 stays
    // The mask has one bit for each plane: 4 is 1 << 2 and turns on mPlane[2] alone.
    planes->mMask = 4;
    canvas.context->ClippingPlanes(planes);
    canvas.Draw(Square(canvas, 0, 0, 60, 20), canvas.Solid({1, 0, 0}));
    // The plane has to go before the next draw. It would otherwise cut away everything below x =
    // 20, including the green pixel expected at x = 9.
    canvas.context->ClippingPlanes(nullptr);
    EXPECT_EQ(canvas.At(19, 10), kBlack);
    EXPECT_EQ(canvas.At(20, 10), kRed);

    // The upper bound of the scissor box is exclusive: column 9 is drawn and column 10 is not.
    const SBox2 part{0, 0, 10, Canvas::kSize};
    canvas.device->Scissor(&part);
    canvas.Draw(Square(canvas, 0, 30, 60, 40), canvas.Solid({0, 1, 0}));
    canvas.device->Scissor(nullptr);
    EXPECT_EQ(canvas.At(9, 35), kGreen);
    EXPECT_EQ(canvas.At(10, 35), kBlack);

    // A triangle that reaches beyond the vertices is left out, the next one drawn.
    canvas.Draw(canvas.Mesh(kTriangleList, kPosition, {0, 50, 0, 0, 60, 0, 10, 60, 0}, {0, 1, 900, 0, 1, 2}),
                canvas.Solid({0, 0, 1}));
    // Index 900 points far beyond the three vertices. The second triangle fills the area above the
    // line y = x + 50, and (2, 58) lies inside it.
    EXPECT_EQ(canvas.At(2, 58), kBlue);
}

TEST(Draw, ColoursComeFromContextVerticesAndOverrides) {
    Canvas canvas;
    auto look = canvas.Solid({1, 1, 1});
    // The source number selects where the colour comes from: 1 is the context's extra colour, 2
    // the vertices, and 0 the look itself unless the vertices carry an override. The look stays
    // white throughout, so white at a checked pixel would mean that the choice was ignored.
    look->ColorSource(1);
    canvas.context->ExtraColorAndAlpha({0, 1, 0, 1});
    canvas.Draw(Square(canvas, 0, 0, 10, 10), look);
    EXPECT_EQ(canvas.At(5, 5), kGreen);

    look->ColorSource(2);
    // Drawing with source 2 needs vertex data that holds a colour, and the look says so through
    // the format it requires.
    EXPECT_NE(look->RequiredVertexFormat()->Field(7), nullptr);
    float word;
    const std::uint32_t blue = 0xFF0000FF, red = 0xFFFF0000;
    // Mesh takes its vertices as floats, so the packed 0xAARRGGBB word is carried by its bits. A
    // cast would convert the number and destroy the colour.
    std::memcpy(&word, &blue, 4);
    canvas.Draw(canvas.Mesh(kTriangleList, kPosition | kColorWord, {20, 0, 0, word, 20, 20, 0, word, 40, 20, 0, word}),
                look);
    EXPECT_EQ(canvas.At(22, 15), kBlue);
    // Here the colour takes four floats in the order red, green, blue, alpha, which makes seven
    // floats for each vertex.
    canvas.Draw(canvas.Mesh(kTriangleList, kPosition | kColor,
                            {20, 30, 0, 1, 0, 0, 1, 20, 50, 0, 1, 0, 0, 1, 40, 50, 0, 1, 0, 0, 1}),
                look);
    EXPECT_EQ(canvas.At(22, 45), kRed);

    look->ColorSource(0);
    float own;
    // Seen as a float, 0xFFFF0000 is not a number: its exponent bits are all set. The word must
    // therefore be passed on bit by bit, without arithmetic. In the draw below it stands first in
    // the pair after each position, and it wins over the look's own white.
    std::memcpy(&own, &red, 4);
    canvas.Draw(
        canvas.Mesh(kTriangleList, kPosition | kTexCoord3, {40, 30, 0, own, 0, 40, 50, 0, own, 0, 60, 50, 0, own, 0}),
        look);
    EXPECT_EQ(canvas.At(42, 45), kRed);
}

// The pen is twelve pixels wide. Each point lies so far ahead of a line's end or outside of its corner, and to the
// side.
TEST(Draw, WideLinesHaveEndsAndCorners) {
    // In both strings a 1 means that the point at that place in the list is red. The ends are
    // checked against the cap, the corner against the join.
    struct Case {
        int cap, join;
        std::string ends, corner; // which of the points are lit
    };
    constexpr int kFlat = 0, kRound = 1, kDiamond = 2, kSquare = 3;
    constexpr int kBevel = 1, kRoundJoin = 2, kMiter = 3, kDiamondJoin = 4;
    // Half the pen is 6. The first line starts at (10, 20), so the centres of the three end pixels
    // lie 2.5, 3.5 and 4.5 ahead and 0.5, 3.5 and 4.5 to the side. A round cap holds the second
    // (distance 4.95) but not the third (6.36); a diamond, where both offsets together may reach
    // 6, loses the second (7); a square holds all three. The corner points lie 1.5, 3.5 and 4.5
    // out in both directions and separate the joins in the same way.
    for (const Case& test : {Case{kFlat, kBevel, "000", "100"}, Case{kRound, kRoundJoin, "110", "110"},
                             Case{kSquare, kMiter, "111", "111"}, Case{kDiamond, kDiamondJoin, "100", "100"}}) {
        Canvas canvas;
        // Both lines use index 1, and this shared vertex is what makes a corner at (40, 20) rather
        // than two loose ends.
        const AutoPtr<SimpleMesh> lines =
            canvas.Mesh(kLineList, kPosition, {10, 20, 0, 40, 20, 0, 40, 50, 0}, {0, 1, 1, 2});
        const AutoPtr<VYR::Graphics::LineStroke> pen = new VYR::Graphics::LineStroke;
        pen->DeviceWidth(12);
        pen->Cap(test.cap);
        pen->Join(test.join);
        canvas.Draw(new VYR::Graphics::WideLines(*lines, *pen), canvas.Solid({1, 0, 0}));
        // The edges of the pen lie at y = 14 and y = 26. Rows 14 and 25 have their centres 5.5
        // from the line and are lit; rows 13 and 26 are 6.5 away and stay black.
        EXPECT_EQ(canvas.At(25, 14), kRed);
        EXPECT_EQ(canvas.At(25, 25), kRed);
        EXPECT_EQ(canvas.At(25, 13), kBlack);
        EXPECT_EQ(canvas.At(25, 26), kBlack);
        const auto lit = [&](std::initializer_list<std::array<int, 2>> places) {
            std::string found;
            for (const auto& [x, y] : places)
                found += canvas.At(x, y) == kRed ? '1' : '0';
            return found;
        };
        EXPECT_EQ(lit({{7, 20}, {6, 23}, {5, 24}}), test.ends) << test.cap;
        EXPECT_EQ(lit({{41, 18}, {43, 16}, {44, 15}}), test.corner) << test.join;
    }

    Canvas smooth(4); // samples a pixel
    const AutoPtr<VYR::Graphics::LineStroke> pen = new VYR::Graphics::LineStroke;
    pen->DeviceWidth(12);
    smooth.Draw(new VYR::Graphics::WideLines(*smooth.Mesh(kLineList, kPosition, {20, 32, 0, 40, 32, 0}), *pen),
                smooth.Solid({1, 0, 0}));
    int mixed = 0;
    // This window holds only the left cap, which reaches from x = 20 back to x = 14. Pixels that
    // are neither red nor black there are partly covered samples along the curve.
    for (int x = 10; x < 20; ++x)
        for (int y = 20; y < 44; ++y)
            mixed += smooth.At(x, y) != kRed && smooth.At(x, y) != kBlack;
    EXPECT_GT(mixed, 8) << "round ends have steps";
}

// Thin and wide ones, each over those before it.
TEST(Draw, LinesWithPensOfTheirOwnLookAsIfDrawnOneByOne) {
    constexpr int kLines = 60;
    // Line i takes entry i % 4, so thin and wide lines alternate. Widths 0 and 1 are both drawn as
    // thin lines.
    const std::vector<float> widths = {1, 5, 0, 3};
    std::mt19937 random(7);
    std::vector<float> places;
    // Two points of two coordinates make four numbers for each line. The coordinates are multiples
    // of 1/8, and the offsets of 0.03 for x and 0.07 for y keep the end points off pixel centres
    // and pixel edges.
    for (int i = 0; i < 4 * kLines; ++i)
        places.push_back(float(random() % 512) / 8 + (i % 2 ? 0.07f : 0.03f));
    const auto colourOf = [](int line) { return 0xFF000000 | static_cast<std::uint32_t>(line * 0x030507 + 0x404040); };
    // Draws the lines from `from` up to but not including `to` in one call. Both canvases go
    // through this code, so they differ only in the pen and in how many lines share a draw.
    const auto draw = [&](Canvas& canvas, int from, int to, const AutoPtr<VYR::Graphics::LineStroke>& pen) {
        const AutoPtr<AVertexFormat> plain = canvas.device->Caches()->Formats()->Acquire(kPosition | kColorWord);
        // The format gains one more field, a number that picks an entry from the pen's widths. A
        // vertex is thus five floats: x, y, 0, the colour's bits and line % 4. A pen without a
        // list of widths draws the same vertices with its single width.
        VertexBufferBuilder vertices(0, VYR::Graphics::WithNumber(*plain, VYR::Graphics::kPenUsage).Get());
        for (int point = 2 * from; point < 2 * to; ++point) {
            const auto colour = std::bit_cast<float>(colourOf(point / 2));
            const float vertex[] = {places[size_t(2 * point)], places[size_t(2 * point + 1)], 0, colour,
                                    float(point / 2 % 4)};
            vertices.AddFloats(vertex, 5);
        }
        const AutoPtr<SimpleMesh> lines = new SimpleMesh(kLineList, vertices.ToVertexBuffer(canvas.device).Get());
        auto look = canvas.Solid({1, 1, 1});
        look->ColorSource(2);
        // A weight of up to 1 needs no widening, and the lines are drawn as they are.
        canvas.Draw(pen->LineWeight() > 1 ? new VYR::Graphics::WideLines(*lines, *pen) : lines, look);
    };
    Canvas apart, together;
    for (int line = 0; line < kLines; ++line) {
        const AutoPtr<VYR::Graphics::LineStroke> pen = new VYR::Graphics::LineStroke;
        pen->DeviceWidth(double(widths[size_t(line % 4)]));
        draw(apart, line, line + 1, pen);
    }
    const AutoPtr<VYR::Graphics::LineStroke> pens = new VYR::Graphics::LineStroke;
    // The single width is set to 5, the largest entry of the list, so the shared pen takes the
    // path for wide lines even though some of its lines are thin.
    pens->DeviceWidth(5);
    pens->Widths(widths);
    draw(together, 0, kLines, pens);
    int different = 0;
    for (int y = 0; y < Canvas::kSize; ++y)
        for (int x = 0; x < Canvas::kSize; ++x)
            different += apart.At(x, y) != together.At(x, y);
    EXPECT_EQ(different, 0);
}

// Each kind of light shines straight down on the middle of a face.
TEST(Draw, LightsOfAllKinds) {
    struct Case {
        int kind;
        float range;
        int middle, edge;
    };
    // The light hangs 10 above the middle. At pixel 60 the ground is about 30.2 away and the
    // cosine is 10 / 30.2 = 0.33, so a point light leaves about 84 of 255, within 6 of the
    // expected 90. The spot's cone does not reach that far. A range of 10.5 still includes the
    // middle at distance 10 but not the edge. A distant light is the same everywhere.
    for (const Case& test :
         {Case{kDistantLight, 1e19f, 255, 255}, Case{kPointLight, 1e19f, 255, 90}, Case{kSpotLight, 1e19f, 255, 0},
          Case{kPointLight, 10.5f, 255, 0}, Case{kPhotometricLight, 1e19f, 255, 255}}) {
        Canvas canvas;
        BasicLightValues values;
        values.Kind = test.kind;
        values.Color = values.SpecularColor = {1, 1, 1};
        values.Position({32, 32, 10}, nullptr);
        values.SpotCone = {0.5f, 0.8f};
        values.Range = test.range;
        AutoPtr<GraphicScheme> scheme = new GraphicScheme;
        scheme->AddInstance(AutoPtr<LightInstance>(new LightInstance(values)).Get());
        canvas.context->Scheme(scheme);
        auto material = canvas.Effect<BasicMaterialEffectInstance>(L"Stock_BasicMaterial");
        canvas.Draw(Square(canvas, 0, 0, 64, 64), material);
        EXPECT_NEAR(static_cast<int>(canvas.At(32, 32) & 0xFF), test.middle, 2) << test.kind;
        EXPECT_NEAR(static_cast<int>(canvas.At(60, 32) & 0xFF), test.edge, 6) << test.kind;
    }
}

TEST(Draw, MaterialAddsEmissiveAmbientDiffuseAndSpecular) {
    Canvas canvas;
    BasicLightValues values;
    // Each channel isolates one part of the sum: the light's main colour is pure green, its
    // specular colour blue and its ambient colour red. The light falls straight along the normals,
    // so the diffuse part is not reduced.
    values.Color = {0, 0.5f, 0};
    values.SpecularColor = {0, 0, 1};
    values.AmbientColor = {0.5f, 0, 0};
    values.Direction = {0, 0, -1};
    AutoPtr<GraphicScheme> scheme = new GraphicScheme;
    AutoPtr<LightInstance> light = new LightInstance(values);
    scheme->AddInstance(light);
    canvas.context->Scheme(scheme);
    auto material = canvas.Effect<BasicMaterialEffectInstance>(L"Stock_BasicMaterial");
    material->DiffuseColor({0.5f, 1, 0});
    material->EmissiveColor({0.25f, 0, 0});
    material->SpecularColor({0, 0, 0.2f});
    material->Glossiness(1);
    const auto triangle =
        canvas.Mesh(kTriangleList, kPosition | kNormal, {0, 0, 0, 0, 0, 1, 0, 60, 0, 0, 0, 1, 60, 60, 0, 0, 0, 1});
    canvas.Draw(triangle, material);
    const std::uint32_t lit = canvas.At(31, 33);
    EXPECT_NEAR(static_cast<int>(lit >> 16), 128, 2);       // 0.25 + 0.5 * 0.5
    EXPECT_NEAR(static_cast<int>(lit >> 8 & 0xFF), 128, 2); // 0.5 * 1
    EXPECT_NEAR(static_cast<int>(lit & 0xFF), 51, 2);       // 0.2
    // A change of the light is seen by the next draw.
    light->LightProperties().Color({0, 1, 0});
    canvas.Draw(triangle, material);
    // The light was changed after the scheme had taken it, and the same object serves both draws.
    // Green doubles from 0.5 to 1.
    EXPECT_NEAR(static_cast<int>(canvas.At(31, 33) >> 8 & 0xFF), 255, 2);
}

// A plate between the light and the ground darkens the ground below it.
TEST(Draw, ShadowsFallFromDistantAndPointLights) {
    for (int kind : {kDistantLight, kPointLight}) {
        Canvas canvas;
        // The plate lies half way between the light at z = 20 and the ground. Its half width of 8
        // gives a shadow from 24 to 40 under the distant light, but 16 to 48 under the point
        // light. Pixel (20, 32) tells the two apart, and (60, 32) is lit in both.
        const auto ground = Square(canvas, 0, 0, 64, 64), plate = Square(canvas, 24, 24, 40, 40, 10);
        const AutoPtr<ATarget> map = ShadowHelper::CreateShadowMap(canvas.device, 0, kind, 128, -1);
        ASSERT_TRUE(map);
        // The depth target must have the size of the shadow map, 128 by 128, because both are
        // bound together.
        const AutoPtr<ATarget> depth = canvas.device->Caches()->Targets()->AcquireTarget(128, 128, kDepth32f, 1);
        BasicLightValues values;
        values.Kind = kind;
        values.Color = {1, 1, 1};
        values.Position({32, 32, 20}, nullptr);
        values.ShadowRange = {1, 50};
        AutoPtr<LightInstance> light = new LightInstance(values);

        using Matrix = Matrix4<double>;
        const Matrix view = Matrix::ComputeViewMatrix<double>({32, 32, 20}, {0, 0, -1}, {0, 1, 0});
        // acos(0) is a right angle, the opening needed for one face of a cube map. The distant
        // light uses a box 80 wide, which covers the ground from -8 to 72.
        const Matrix projection = kind == kPointLight ? Matrix::ComputeFOVProjection<double>(std::acos(0.0), 1, 1, 50)
                                                      : Matrix::ComputeOrthoProjection<double>(80, 80, 1, 50, true);
        // Points are row vectors, so the view stands first in the product and is applied before
        // the projection.
        light->LightProperties().ShadowTransform(view * projection);
        light->LightProperties().ShadowViewTransform(view);
        const AutoPtr<ARenderCamera> eye = new ARenderCamera(view, nullptr, projection);
        // For a point light this clears the six faces and ends with face 5 still bound. That is
        // the face looking down, into which the plate is drawn below, so the order matters. For a
        // distant light the loop runs once, with the whole map.
        for (int face = kind == kPointLight ? 0 : 5; face < 6; ++face) {
            canvas.device->SetTargets(1, kind == kPointLight ? map->Surface(face) : map.Get(), depth);
            canvas.device->TargetsBound();
            // The map is cleared to 1, the farthest distance, so that places without a plate cast
            // no shadow.
            canvas.device->Clear(kClearColor | kClearDepth, {1, 1, 1, 1}, 1, 0);
        }
        eye->Activate(*canvas.context);
        const auto distance = canvas.Effect<EffectInstance>(L"Stock_DepthMap");
        distance->Parameter(2)->AsInt(kind == kPointLight ? 2 : 0);
        // The same near and far distances, 1 and 50, appear in ShadowRange and in both
        // projections. They have to agree, as the distances written here are later compared with
        // those of the ground.
        distance->Parameter(3)->AsFloat2({1, 50});
        canvas.Draw(plate, distance);
        light->LightProperties().ShadowMap(AutoPtr<TextureInstance>(new TextureInstance(map)).Get());

        canvas.device->SetTargets(1, canvas.colour, canvas.depth);
        canvas.device->TargetsBound();
        // The camera of the light is still active and must be replaced before the ground is drawn,
        // or the pixels would not match the units.
        LookDown({32, 32, 0}, 64, 64)->Activate(*canvas.context);
        AutoPtr<GraphicScheme> scheme = new GraphicScheme;
        scheme->AddInstance(light);
        canvas.context->Scheme(scheme);
        // Only the ground is drawn here. Black in the middle is therefore shadow and not the plate
        // seen from above.
        canvas.Draw(ground, canvas.Effect<BasicMaterialEffectInstance>(L"Stock_BasicMaterial"));
        EXPECT_EQ(canvas.At(32, 32), kBlack) << kind;
        EXPECT_NE(canvas.At(60, 32), kBlack) << kind;
        // Twice as large below the point light.
        EXPECT_EQ(canvas.At(20, 32) == kBlack, kind == kPointLight);
    }
}

// Two pictures of the same lines, one near the origin and one ten million units away, are alike.
TEST(Draw, FarFromTheOriginNothingMoves) {
    const auto picture = [](const double3& away) {
        Canvas canvas;
        // The camera and the model move by the same amount, so the offsets must cancel. At twelve
        // million a float moves in steps of 1, which is ten pixels here; the two matrices have to
        // be combined in double before anything is rounded to float.
        LookDown(away + double3(3.2, 3.2, 0), 6.4, 6.4)->Activate(*canvas.context); // ten pixels a unit
        Matrix4<double> world;
        world.m[3][0] = away.x;
        world.m[3][1] = away.y;
        canvas.context->WorldMatrix(world);
        // The upright edges fall at 10.4 and the level one at 49.6 pixels, a tenth of a pixel from
        // the nearest centres. A slightly larger shift would already change which pixels are lit.
        canvas.Draw(canvas.Mesh(kTriangleList, kPosition, {1.04f, 1.04f, 0, 1.04f, 4.96f, 0, 4.96f, 4.96f, 0}),
                    canvas.Solid({1, 0, 0}));
        std::vector<std::uint32_t> pixels;
        for (int y = 0; y < Canvas::kSize; ++y)
            for (int x = 0; x < Canvas::kSize; ++x)
                pixels.push_back(canvas.At(x, y));
        return pixels;
    };
    EXPECT_EQ(picture({0, 0, 0}), picture({12345678.4375, -9876543.1875, 0}));
}

TEST(Draw, GradientRunsAcrossTheModelBox) {
    Canvas canvas;
    auto look = canvas.Effect<GradientEffectInstance>(L"Stock_Gradient");
    look->Color1({1, 0, 0, 1});
    look->Color2({0, 0, 1, 1});
    const auto square = Square(canvas, 10, 10, 50, 50);
    const float box[6] = {10, 10, 0, 50, 50, 0};
    // The gradient takes its extent from this box. At the centre of pixel 11 it has gone 1.5 / 40
    // of the way, which leaves red at about 245; at pixel 30 it is just past half, about 124.
    square->ModelBox(box);
    canvas.Draw(square, look);
    EXPECT_GT(canvas.At(11, 30) >> 16, 240u);
    EXPECT_GT(canvas.At(48, 30) & 0xFF, 240u);
    EXPECT_NEAR(static_cast<int>(canvas.At(30, 30) >> 16), 126, 4);
}

TEST(Draw, RasterImageFindsItsTile) {
    Canvas canvas;
    const AutoPtr<IRenderEffect> effect = canvas.device->Caches()->Effects()->Acquire(
        Intern(L"Tessaro_RasterImage"), L"Tessaro_RasterImage.fx", Intern(L"Main"));
    ASSERT_TRUE(effect);
    const AutoPtr<EffectInstance> look = effect->CreateInstance();
    look->Parameter(Intern(L"Color"))->AsFloat3({1, 1, 1});
    for (const wchar_t* one : {L"Opacity", L"Scale", L"Brightness", L"Contrast"})
        look->Parameter(Intern(one))->AsFloat(1);
    look->Parameter(Intern(L"TileSize"))->AsInt(512);
    // An image of 1024 by 512 with tiles of 512 has two tiles side by side, so only the first two
    // indices matter.
    look->Parameter(Intern(L"ImageSize"))->AsFloat2({1024, 512});
    // The order is swapped on purpose of the check: the left tile uses texture 1, which is red,
    // and the right one texture 0, which is green. Ignoring the indices would exchange the two
    // colours.
    const float indices[] = {1, 0, 0, 0};
    look->Parameter(Intern(L"TileIndices"))->AsFloatArray(indices, 4);
    const AutoPtr<TextureInstanceArray> tiles = new TextureInstanceArray;
    // The array is handed over while empty and filled afterwards. The parameter refers to the same
    // object, so the draw finds both textures.
    look->Parameter(Intern(L"TileTextures"))->AsCountedObject(tiles.Get());
    TextureAttribute attribute;
    attribute.Width = attribute.Height = 513;
    for (int i = 0; i < 2; ++i) {
        const std::vector<std::uint32_t> pixels(513 * 513, i ? 0xFFFF0000 : 0xFF00FF00);
        AutoPtr<ASimpleTexture> texture;
        ASSERT_EQ(canvas.device->Caches()->Textures()->Acquire(attribute, pixels.data(), 1, &texture), 0);
        tiles->Add(AutoPtr<TextureInstance>(new TextureInstance(texture)).Get());
    }
    canvas.Draw(canvas.Mesh(kTriangleStrip, kPosition | kTexCoord1,
                            {0, 0, 0, 0, 1, 0, 64, 0, 0, 0, 64, 0, 0, 1, 1, 64, 64, 0, 1, 0}),
                look);
    EXPECT_EQ(canvas.At(10, 30), kRed);
    EXPECT_EQ(canvas.At(50, 30), kGreen);
}

TEST(Quad, ShowsATextureRightWayUpAtItsPixels) {
    Canvas canvas;
    // Two rows of two words, with a gap after each row.
    const std::uint32_t pixels[] = {0xFFFF0000, 0xFF00FF00, 9, 0xFF0000FF, 0xFFFFFFFF, 9};
    TextureAttribute attribute;
    attribute.Width = attribute.Height = 2;
    // The pitch is in bytes: three words of 4 bytes, two of them pixels and one the gap. A pitch
    // of 8 would take the 9 as a pixel of the second row.
    attribute.RowPitch = 12;
    AutoPtr<ASimpleTexture> texture;
    ASSERT_EQ(canvas.device->Caches()->Textures()->Acquire(attribute, pixels, 1, &texture), 0);
    auto look = canvas.Solid({1, 1, 1});
    look->Texture(AutoPtr<TextureInstance>(
                      new TextureInstance(texture, canvas.device->Caches()->SamplerStates()->Acquire(0, 1).Get()))
                      .Get());
    // The quad is placed from the top left: at (4, 8) with 20 by 20 pixels it covers columns 4 to
    // 23 and rows 8 to 27.
    Sys::mDrawManager.DrawQuad(*canvas.context, false, look, 4, 8, 20, 20, 0, false, {0, 0, 1, 1});
    // Turns a row counted from the top into the row that At expects, which counts from the bottom.
    const auto top = [&](int x, int y) { return canvas.At(x, Canvas::kSize - 1 - y); };
    EXPECT_EQ(top(4, 8), kRed);
    EXPECT_EQ(top(23, 8), kGreen);
    EXPECT_EQ(top(4, 27), kBlue);
    EXPECT_EQ(top(23, 27), kWhite);
    EXPECT_EQ(top(24, 8), kBlack);
    EXPECT_EQ(top(3, 8), kBlack);
}

TEST(Target, CopiesClearsAndReachesItsWindow) {
    for (int samples : {1, 4}) {
        Canvas canvas(samples);
        canvas.Draw(Square(canvas, 0, 0, 64, 64), canvas.Solid({1, 0, 0}));
        // The numbers are two corners, the second exclusive: the blue part covers 10 to 19 both
        // ways. Taken as a width and height it would also cover (20, 20), which is expected to be
        // red.
        canvas.device->ClearRect(10, 10, 20, 20, kClearColor, {0, 0, 1, 1}, 1, 0);
        TargetCache& targets = *canvas.device->Caches()->Targets();
        const AutoPtr<ATarget> copy = targets.AcquireTarget(64, 64, kBgra8, samples);
        ASSERT_TRUE(canvas.device->CopyTarget(canvas.colour, copy));
        // Clearing the source after the copy shows that the copy has pixels of its own.
        canvas.device->Clear(kClearColor, {0, 0, 0, 1}, 1, 0);
        EXPECT_EQ(canvas.At(30, 30), kBlack);
        windows::Window window(64, 64);
        const AutoPtr<ASwapChain> chain = targets.AcquirePresentableTarget(&window, 64, 64, kBgra8, 1);
        // The chain has one sample for each pixel, so with a canvas of four samples this copy also
        // has to resolve them.
        ASSERT_TRUE(canvas.device->CopyTarget(copy, chain));
        chain->Present();
        int width = 0, height = 0;
        const std::vector<std::uint32_t> frame = window.frame(width, height);
        ASSERT_EQ(frame.size(), 64u * 64u);
        EXPECT_EQ(frame[10 * 64 + 10], 0xFF0000FFu);
        EXPECT_EQ(frame[9 * 64 + 10], 0xFFFF0000u);
        EXPECT_EQ(frame[20 * 64 + 20], 0xFFFF0000u);
        // While the chain is held, asking again for the same window, size and format returns the
        // same chain.
        EXPECT_EQ(targets.AcquirePresentableTarget(&window, 64, 64, kBgra8, 1).Get(), chain.Get());
    }
}

TEST(Target, IsHandedOutAgainOnlyWhenGivenBack) {
    Canvas canvas;
    TargetCache& targets = *canvas.device->Caches()->Targets();
    AutoPtr<ATarget> first = targets.AcquireTarget(32, 32, kRgba16f, 1);
    // This plain pointer does not hold the target. It is used only to compare addresses.
    ATarget* seen = first;
    // Giving the target back is not enough for reuse: `first` still refers to it. The cache may
    // hand it out again once that last reference is dropped as well.
    first->ReleaseToCache();
    EXPECT_NE(targets.AcquireTarget(32, 32, kRgba16f, 1).Get(), seen); // still held
    first = nullptr;
    EXPECT_EQ(targets.AcquireTarget(32, 32, kRgba16f, 1).Get(), seen);
}

TEST(Target, MemoryIsBoundedWhenSizesAndWindowsChange) {
    Canvas canvas;
    TargetCache& targets = *canvas.device->Caches()->Targets();
    const int before = canvas.colour->CurObjectCount();
    // Each size differs, so no target can serve the next request. One takes 4000 * 4000 * 4 bytes,
    // about 64 MB, and of the twelve given back at most six may remain.
    for (int i = 0; i < 12; ++i)
        targets.AcquireTarget(4000 + i, 4000, kBgra8, 1)->ReleaseToCache();
    EXPECT_LE(canvas.colour->CurObjectCount() - before, 6);
    const int sized = canvas.colour->CurObjectCount();
    for (int i = 0; i < 5; ++i) {
        // Both windows end with each round. Of the ten chains made for them at most one may stay
        // alive afterwards.
        windows::Window window(64, 64), next(64, 64);
        targets.AcquirePresentableTarget(&window, 64, 64, kBgra8, 1);
        targets.AcquirePresentableTarget(&next, 64, 64, kBgra8, 1);
    }
    EXPECT_LE(canvas.colour->CurObjectCount() - sized, 1);
}

TEST(Query, CountsVisibleSamples) {
    Canvas canvas;
    const auto visible = [&](float z) {
        const AutoPtr<ADeviceQuery> query = canvas.device->Caches()->Queries()->Acquire();
        EXPECT_TRUE(query->Begin(*canvas.context));
        canvas.Draw(Square(canvas, 0, 0, 10, 10, z), canvas.Solid({1, 1, 1}));
        query->End();
        // The starting value 77 matches neither expected result, so a Read that succeeds without
        // writing a count is noticed.
        std::uint32_t samples = 77;
        EXPECT_TRUE(query->Read(&samples, true));
        return samples;
    };
    // The order of these two lines matters. The first square covers 10 * 10 pixels and leaves its
    // depth behind; the second lies farther away at z = -1 and is hidden by it.
    EXPECT_EQ(visible(0), 100u);
    EXPECT_EQ(visible(-1), 0u);
}

TEST(Failure, IsStatedAndNeverCrashes) {
    Sys::ClearLog();
    EXPECT_FALSE(Sys::CreateVirtualDevice(ACreationParameters(nullptr, Intern(L"VirtualDeviceDx9"))));
    // While this name is refused, creating a device without naming a kind fails too. The refusal
    // has to be lifted before the Canvas below, which needs a working device.
    Sys::Refuse(Intern(L"VirtualDeviceGL"), 1);
    EXPECT_FALSE(Sys::CreateVirtualDevice(ACreationParameters(nullptr)));
    Sys::Refuse(Intern(L"VirtualDeviceGL"), 1, false);

    Canvas canvas;
    DevCacheManager& caches = *canvas.device->Caches();
    EXPECT_FALSE(caches.Targets()->AcquireTarget(1 << 20, 10, kBgra8, 1));
    EXPECT_FALSE(caches.Targets()->AcquireTarget(0, 10, kBgra8, 1));
    EXPECT_FALSE(caches.Targets()->AcquireTarget(10, 10, EFormat(777), 1));
    // One failure is ordered: the next request fails and the one after it succeeds, so a failed
    // request does not spoil the cache.
    caches.Targets()->mFailure.Fail(1);
    EXPECT_FALSE(caches.Targets()->AcquireTarget(10, 10, kBgra8, 1));
    EXPECT_TRUE(caches.Targets()->AcquireTarget(10, 10, kBgra8, 1));
    caches.Buffers()->mVertexFailure.Fail(1);
    VertexBufferBuilder builder;
    EXPECT_FALSE(builder.ToVertexBuffer(canvas.device));
    AutoPtr<ASimpleTexture> texture;
    // Zero means success for this call. On failure the pointer passed in must stay empty.
    EXPECT_NE(caches.Textures()->Acquire(&texture, Intern(L"nowhere.png"), 1, -1, 0, 1), 0);
    EXPECT_FALSE(texture);
    EXPECT_FALSE(canvas.device->CopyTarget(canvas.colour, canvas.depth));

    // Without targets, buffers or a device nothing is drawn.
    canvas.Draw(new SimpleMesh(kLineList, nullptr), canvas.Solid({1, 1, 1}));
    // The square and later the look are made while the device still works, so that the draw after
    // ShutDown tests drawing alone and not the creation of its parts.
    const auto square = Square(canvas, 0, 0, 10, 10);
    canvas.device->SetTargets(1, nullptr, nullptr);
    canvas.device->TargetsBound();
    canvas.device->Clear(7, {}, 1, 0);
    canvas.Draw(square, canvas.Solid({1, 1, 1}));
    const auto look = canvas.Solid({1, 1, 1});
    canvas.device->ShutDown();
    canvas.Draw(square, look);
    int pitch = 0;
    EXPECT_EQ(canvas.colour->MapRead(pitch), nullptr);
    EXPECT_FALSE(canvas.device->CanBeginFrame());
}

} // namespace
