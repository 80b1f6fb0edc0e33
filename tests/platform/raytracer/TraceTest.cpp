/*
 * Renders small scenes with the ray tracer and compares pixels with values worked out by hand or
 * with the ordinary drawn picture. TracedScene joins a progressive fragment to the world, camera
 * and colour target of the drawing tests' Scene, and its Trace() refines the picture up to a given
 * level. Tests fill the scene first, then render, then read pixels through Grey() or At(). One
 * test reads lamp files without a scene, and the last one takes the render device through pause,
 * failure and reset.
 */
#include "platform/scene/Scene.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>
#include <unistd.h>

#include "raytracer/Attributes.h"
#include "raytracer/LumexFragment.h"
#include "raytracer/LumexToolkit.h"
#include "raytracer/RenderDevice.h"
#include "render/effects/Lights.h"

namespace {

using namespace VYR::Lumex;

/// The scene of the drawing tests, traced.
class TracedScene : public ::Scene {
public:
    TracedScene() {
        LumexToolkit::Enable(true);
        EXPECT_TRUE(VYR::Tessaro::VYRGlobals::initializeLumex());
        fragment = new LumexProgressiveFragment(LumexToolkit::Device());
        fragment->DrawContext(context.Get());
        fragment->Input(ALumexFragment::PARAM_WORLD)->AsWorld(world.Get());
        fragment->Input(ALumexFragment::PARAM_CAMERA)->AsCamera(camera.Get());
        fragment->Input(ALumexFragment::PARAM_FINAL)->AsTarget(color.Get());
        scheme = new GraphicScheme;
        context->Scheme(scheme.Get());
    }
    ~TracedScene() {
        // The fragment is let go first, while the tracer it renders with is still up.
        fragment = nullptr;
        VYR::Tessaro::VYRGlobals::Instance()->ShutDownRayTracer();
        LumexToolkit::Enable(false);
    }

    // Apply() here also puts into effect what a test set beforehand. A failed Render() ends the
    // loop through ASSERT_TRUE, but that leaves this method alone and the calling test goes on.
    void Trace(float level) {
        manager->SyncChanges();
        fragment->Settings().desiredFrameRate(0);
        fragment->Settings().Apply();
        do
            ASSERT_TRUE(fragment->Render());
        while (fragment->Settings().CurrentRenderLevel() < level);
    }

    AutoPtr<BasicMaterialEffectInstance> Material(const float3& diffuse, const float3& emissive = {}) {
        AutoPtr<EffectInstance> made =
            Device()->Caches()->Effects()->Find(Name(L"Stock_BasicMaterial"))->CreateInstance();
        AutoPtr<BasicMaterialEffectInstance> material = dynamic_cast<BasicMaterialEffectInstance*>(made.Get());
        material->DiffuseColor(diffuse);
        material->AmbientColor({1, 1, 1});
        material->EmissiveColor(emissive);
        material->SpecularColor({});
        return material;
    }

    /// A distant or, with a place, a point light.
    void Light(const float3& direction, const double3* place = nullptr, float size = 0) {
        BasicLightValues values;
        values.Kind = place ? kPointLight : kDistantLight;
        values.Color = {1, 1, 1};
        values.Direction = direction;
        if (place)
            values.Position(*place, nullptr);
        AutoPtr<LightInstance> light = new LightInstance(values);
        if (size > 0)
            Attributes::SetLightAttributes(light.Get(), {size});
        scheme->AddInstance(light.Get());
    }

    void Sphere(const double3& centre, double radius, EffectInstance* effect) {
        std::vector<double3> points;
        const int rows = 96, columns = 192;
        // Both angles step by 1.875 degrees, so the flat triangles stay close to the true sphere.
        // Each cell gives two triangles, one of which shrinks to nothing at a pole.
        const auto at = [&](int row, int column) {
            const double a = M_PI * row / rows, b = 2 * M_PI * column / columns;
            return centre + double3(std::sin(a) * std::cos(b), std::sin(a) * std::sin(b), std::cos(a)) * radius;
        };
        for (int r = 0; r < rows; ++r)
            for (int c = 0; c < columns; ++c)
                for (const double3& p :
                     {at(r, c), at(r + 1, c), at(r + 1, c + 1), at(r, c), at(r + 1, c + 1), at(r, c + 1)})
                    points.push_back(p);
        Add(kTriangleList, points, effect);
    }

    // Reads the lowest colour byte alone, which speaks for the whole pixel where the picture is
    // grey.
    double Grey(int x, int y) { return (At(x, y) & 255) / 255.0; }

    AutoPtr<LumexProgressiveFragment> fragment;
    AutoPtr<GraphicScheme> scheme;
};

TEST(Trace, SphereUnderOneLightFollowsTheCosine) {
    TracedScene scene;
    scene.Sphere({32, 32, 0}, 24, scene.Material({0.8f, 0.8f, 0.8f}).Get());
    const float3 direction = Normalize(float3(1, 0, -2));
    scene.Light(direction);
    scene.Trace(6);
    for (int x = 14; x <= 50; x += 4)
        for (int y = 14; y <= 50; y += 4) {
            const double dx = (x + 0.5 - 32) / 24, dy = (y + 0.5 - 32) / 24;
            // Rebuilds the normal from the pixel's middle. max() keeps the root real for samples
            // beyond the outline, such as (14, 14), and the limit of 0.4 then skips them together
            // with the steep rim.
            const double3 normal(dx, dy, std::sqrt(std::max(1 - dx * dx - dy * dy, 0.0)));
            if (normal.z > 0.4)
                EXPECT_NEAR(scene.Grey(x, y), 0.8 * std::max(-Dot(normal, double3(direction)), 0.0), 0.016)
                    << x << ", " << y;
        }
    EXPECT_EQ(scene.At(2, 2), kBlack);
}

TEST(Trace, LampsSpreadTheirLightAsTheirFilesSay) {
    const auto path = std::filesystem::temp_directory_path() / ("lamp" + std::to_string(getpid()) + ".ies");
    struct Commas : std::numpunct<char> { // in the user's own numbers
        char do_decimal_point() const override { return ','; }
    };
    // The locale owns the new facet and deletes it. With a decimal comma set globally, a parser
    // that follows the locale would misread 45.0.
    const std::locale former = std::locale::global(std::locale(std::locale::classic(), new Commas));
    const auto read = [&](const char* text) {
        // The temporary stream closes at the end of this statement, so the file is complete before
        // Load() runs.
        std::ofstream(path) << text;
        AutoPtr<IESLightingMode> mode = new IESLightingMode(Intern(path.wstring()));
        return mode->Load(nullptr) ? mode : nullptr;
    };
    // Down, and twice as much to the sides as ahead.
    const AutoPtr<IESLightingMode> mode = read("IESNA:LM-63-1995\n[TEST] 1\nTILT=NONE\n1 -1 1 3 2 1 2 0 0 0\n1 1 100\n"
                                               "0.0 45.0 90.0\n0 90\n100 50 0\n100 100 0\n");
    ASSERT_TRUE(mode);
    // The table holds 100 50 0 for horizontal angle 0 and 100 100 0 for 90, at 0, 45 and 90
    // degrees from straight down. Shares are relative to 100, so 45 degrees ahead gives 0.5 and 45
    // degrees sideways 1. The directions not listed mirror these, and upwards lies beyond the
    // table and gets 0.
    mode->Place({0, 0, -1}, {1, 0, 0}, {});
    const float half = std::sqrt(0.5f);
    EXPECT_NEAR(mode->Share({0, 0, -1}), 1, 1e-3f);
    EXPECT_NEAR(mode->Share({half, 0, -half}), 0.5f, 1e-3f);
    EXPECT_NEAR(mode->Share({-half, 0, -half}), 0.5f, 1e-3f);
    EXPECT_NEAR(mode->Share({0, half, -half}), 1, 1e-3f);
    EXPECT_NEAR(mode->Share({0, -half, -half}), 1, 1e-3f);
    EXPECT_EQ(mode->Share({0, 0, 1}), 0);
    // After a quarter turn about z, the direction along x reads the sideways values and rises from
    // 0.5 to 1.
    mode->Place({0, 0, -1}, {1, 0, 0}, {0, 0, float(M_PI / 2)});
    EXPECT_NEAR(mode->Share({half, 0, -half}), 1, 1e-3f);
    // An empty file, a negative number of angles and a table that breaks off early must all fail
    // to load.
    for (const char* broken :
         {"", "TILT=NONE\n1 1 1 -3 2 1 2 0 0 0\n1 1 1\n", "TILT=NONE\n1 1 1 2 1 1 2 0 0 0\n1 1 1\n0"})
        EXPECT_FALSE(read(broken)) << broken;
    std::locale::global(former);
    std::filesystem::remove(path);
}

TEST(Trace, ClosedBoxFillsWithItsOwnLight) {
    TracedScene scene;
    // Seen from within: each wall gives 0.2 and throws back half of what arrives, which comes to 0.4.
    AutoPtr<BasicMaterialEffectInstance> wall = scene.Material({0.5f, 0.5f, 0.5f}, {0.2f, 0.2f, 0.2f});
    const double low = -10, high = 74, top = 150;
    scene.Rectangle(low, low, high, high, low, wall.Get());
    scene.Rectangle(low, low, high, high, top, wall.Get());
    // The four calls go round the floor, each starting where the last ended, because a gap would
    // let light escape and lower the average.
    const auto side = [&](const double3& a, const double3& b) {
        const double3 up(0, 0, top - low);
        scene.Add(kTriangleList, {a, b, b + up, a, b + up, a + up}, wall.Get());
    };
    side({low, low, low}, {high, low, low});
    side({high, low, low}, {high, high, low});
    side({high, high, low}, {low, high, low});
    side({low, high, low}, {low, low, low});
    // With no lamp, the bounces add up as 0.2, 0.3, 0.35 and so on towards 0.4. Five of them reach
    // 0.394, the first sum within the tolerance of 0.008.
    scene.Trace(7);
    double sum = 0;
    for (int x = 8; x < 56; x += 2)
        for (int y = 8; y < 56; y += 2)
            sum += scene.Grey(x, y) / (24 * 24);
    EXPECT_NEAR(sum, 0.4, 0.008);
}

TEST(Trace, LampsCloseToTheirShadesLeaveNoDots) {
    TracedScene scene;
    AutoPtr<BasicMaterialEffectInstance> white = scene.Material({0.8f, 0.8f, 0.8f});
    scene.Rectangle(0, 0, 64, 64, 0, white.Get());
    scene.Add(kTriangleList, {{-10, 31, 19}, {-10, 33, 19}, {-10, 33, 21}, {-10, 31, 19}, {-10, 33, 21}, {-10, 31, 21}},
              white.Get()); // a shade beside the picture
    BasicLightValues lamp;
    lamp.Kind = kPointLight;
    lamp.Color = {500, 500, 500};
    lamp.Attenuation = {0, 0, 1};
    // The lamp hangs 0.2 in front of the shade but 20 above the floor, so the shade beside it is
    // extremely bright, and single rays that hit it could show up as dots.
    lamp.Position(double3(-9.8, 32, 20), nullptr);
    scene.scheme->AddInstance(AutoPtr<LightInstance>(new LightInstance(lamp)).Get());
    scene.Trace(3);
    int dots = 0;
    // A dot is more than 0.2 brighter than both neighbours in its row, and the range 1 to 62 keeps
    // those neighbours inside the picture.
    for (int x = 1; x < 63; ++x)
        for (int y = 1; y < 63; ++y)
            dots += scene.Grey(x, y) > std::max(scene.Grey(x - 1, y), scene.Grey(x + 1, y)) + 0.2;
    EXPECT_EQ(dots, 0);
}

TEST(Trace, OutlinesAndPlainColoursAreThoseOfTheDrawnPicture) {
    TracedScene scene;
    // The pixel middles 20.5 and 30.5 lie just inside these edges, so pixels 20 to 30 are covered,
    // and a shift of half a pixel would show.
    scene.Rectangle(20.4, 20.4, 30.6, 30.6, 0, scene.Solid(kRed).Get());
    scene.Rectangle(25, 25, 50, 40, 5, scene.Solid(kBlue, 0.5f).Get());
    scene.Draw();
    // Copied now, because the fragment renders into the same colour target.
    std::vector<std::uint32_t> drawn;
    for (int i = 0; i < 64 * 64; ++i)
        drawn.push_back(scene.At(i % 64, i / 64));
    // One ray a pixel, through its middle, as drawing has it.
    scene.manager->SyncChanges();
    scene.fragment->Settings().desiredFrameRate(1e6f);
    scene.fragment->Settings().Apply();
    ASSERT_TRUE(scene.fragment->Render());
    int different = 0;
    for (int i = 0; i < 64 * 64; ++i)
        for (int shift : {0, 8, 16})
            different +=
                std::abs(int(drawn[std::size_t(i)] >> shift & 255) - int(scene.At(i % 64, i / 64) >> shift & 255)) > 2;
    EXPECT_EQ(different, 0);
}

TEST(Trace, WhatLiesOnAFaceCoversIt) {
    TracedScene scene;
    // All squares lie in the plane z = 0.07x + 0.03y, so depth cannot decide between them and the
    // one added later has to win. The third triangle hangs below the first square, and has no area
    // where end is 0.
    const auto slope = [&](double from, double to, EffectInstance* look, double end) {
        const auto at = [](double x, double y) { return double3(x, y, 0.07 * x + 0.03 * y); };
        const double3 a = at(from, from), b = at(to, from), c = at(to, to), d = at(from, to);
        scene.Add(kTriangleList, {a, b, c, a, c, d, a, b, b + double3(0, 0, end)}, look);
    };
    slope(1.3, 62.9, scene.Solid(kGreen).Get(), -2); // a body
    slope(9.7, 40.1, scene.Solid(kRed).Get(), 0);
    slope(20.9, 50.3, scene.Solid(kBlue).Get(), 0);
    scene.Trace(1);
    for (int x = 4; x < 60; ++x) {
        // The limits stay clear of the edges at 9.7, 20.9 and 50.3. From 22 to 40 red lies there
        // as well, and blue must cover it.
        const bool isBlue = x > 21 && x<49, isRed = x> 10 && x < 20;
        if (isBlue || isRed)
            EXPECT_EQ(scene.At(x, x) & 0xFFFFFF, scene.At(isBlue ? 45 : 15, isBlue ? 45 : 15) & 0xFFFFFF) << x;
    }
    EXPECT_NE(scene.At(15, 15), scene.At(45, 45));
    EXPECT_NE(scene.At(15, 15), scene.At(5, 5));
}

TEST(Trace, ShadowsAreSharpOrSoftAsTheLightIsLarge) {
    for (const float size : {0.0f, 12.0f}) {
        TracedScene scene;
        scene.Rectangle(0, 0, 64, 64, 0, scene.Material({1, 1, 1}).Get());
        scene.Rectangle(-200, -200, 32, 200, 20, scene.Material({}).Get());
        // The roof's edge is 40 below the lamp and 20 above the floor, so 68 across to the edge
        // becomes 34 more beyond it: 32 - 34 = -2. From a point 12 further left the shadow would
        // reach x = 4, so a large lamp partly shades pixels in the picture.
        const double3 lamp(100, 32, 60);
        scene.Light({0, 0, -1}, &lamp, size);
        scene.camera->ProjectionMatrix(Matrix4<double>::ComputeOrthoProjection<double>(64, 64, 85, 200, false));
        scene.fragment->Settings().LightAndMaterialAccuracy(0);
        scene.Trace(6);
        // The edge of the roof throws its shadow to x = -2 seen from the lamp, beyond the picture; under it is dark.
        int between = 0;
        for (int x = 0; x < 64; ++x) {
            const double3 towards = lamp - double3(x + 0.5, 32, 0);
            // The cosine at which light meets the floor, as the measure for an unshaded pixel.
            // Pixels between 5 and 90 percent of it count as half shadow.
            const double open = towards.z / Length(towards);
            between += scene.Grey(x, 32) > 0.05 * open && scene.Grey(x, 32) < 0.9 * open;
        }
        if (size == 0)
            EXPECT_LE(between, 1);
        else
            EXPECT_GE(between, 3);
    }
}

TEST(Trace, StepsReportAndFailuresEndTheRender) {
    TracedScene scene;
    // The callbacks capture nothing, so they report through statics, which outlast a run of the
    // test and have to be reset below.
    static std::atomic<int> ready, memory;
    static std::atomic<bool> elsewhere;
    ready = memory = 0;
    elsewhere = false;
    static const std::thread::id own = std::this_thread::get_id();
    RenderDevice& device = *LumexToolkit::Device();
    device.SetProgressiveFrameReadyCallback(
        [](void*) {
            // Written before ready goes up, so once ready has changed this value is there to be
            // read.
            elsewhere = std::this_thread::get_id() != own;
            ++ready;
        },
        nullptr);
    LumexMemoryInterface::SetLumexOutOfMemoryCallback([](std::int32_t status) { memory = status; });
    scene.Rectangle(0, 0, 10, 10, 0, scene.Solid(kRed).Get());
    // The frame report comes from another thread, so this polls for two seconds or a little more.
    // On timeout it returns 0 and the expectation fails.
    const auto wait = [](std::atomic<int>& value) {
        for (int i = 0; i < 2000 && value == 0; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return value.load();
    };
    scene.Trace(1);
    EXPECT_GT(wait(ready), 0);
    EXPECT_TRUE(elsewhere);
    device.Pause();
    const float level = scene.fragment->Settings().CurrentRenderLevel();
    EXPECT_TRUE(scene.fragment->Render());
    EXPECT_EQ(scene.fragment->Settings().CurrentRenderLevel(), level);
    device.Resume();
    // The first render after this succeeds and the second fails, which also calls the memory
    // callback. Reset() is what lets the device render again.
    device.FailFrom(2);
    EXPECT_TRUE(scene.fragment->Render());
    EXPECT_FALSE(scene.fragment->Render());
    EXPECT_EQ(device.Status(), 3);
    EXPECT_EQ(wait(memory), 1);
    device.Reset();
    EXPECT_TRUE(scene.fragment->Render());
    device.SetProgressiveFrameReadyCallback(nullptr, nullptr);
}

} // namespace
