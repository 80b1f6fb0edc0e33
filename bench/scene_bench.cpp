// Draws many small line nodes through the agents and the same vertices from one plain OpenGL buffer. The scene should
// cost at most half as much again as the buffer, and ten times the nodes ten times the time.
#include "Measure.h"
#include "PlainPicture.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/VYRGlobals.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GeometryNode.h"
#include "render/traversal/ScriptPipeRenderer.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

using namespace VYR::Graphics;

namespace {

// Times frames of many short line walks, once through the scene graph and its agents and once from
// a single vertex buffer. Scene and Plain seed their generators alike and call Walk once per node,
// so for equal node counts they draw the same vertices. Both share the device from Device, which
// has to leave the thread before Plain makes its own picture. Each draws one frame before the
// timed loop, so that one-time preparation isn't counted.
constexpr int kWidth = 1280, kHeight = 960, kSegments = 100;

/// Segments of one node, a short walk about its place.
std::vector<double3> Walk(std::mt19937& random) {
    std::uniform_real_distribution<double> x(0, kWidth), y(0, kHeight), step(-3, 3);
    double3 at(x(random), y(random), 0);
    std::vector<double3> points;
    // Writes both ends of each segment, as a line list needs: 100 segments make 200 points, and
    // the end of one is repeated as the start of the next. A walk may drift out of the picture, by
    // at most 3 units an axis per step.
    for (int i = 0; i < kSegments; ++i) {
        points.push_back(at);
        at = at + double3(step(random), step(random), 0);
        points.push_back(at);
    }
    return points;
}

AVirtualDevice* Device() {
    // Made on the first call and kept until the program ends, so later benchmarks don't pay for
    // the toolkit and the caches again.
    static const AutoPtr<AVirtualDevice> device = [] {
        VYR::Tessaro::VYRGlobals::Instance()->InitToolkit();
        AutoPtr<AVirtualDevice> made = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
        made->Caches()->AddDefaults();
        return made;
    }();
    return device.Get();
}

/// The argument: number of nodes; second: number of colours, each an effect of its own.
void Scene(benchmark::State& state) {
    AVirtualDevice* device = Device();
    std::mt19937 random(1);
    std::vector<AutoPtr<EffectInstance>> effects;
    for (int i = 0; i < state.range(1); ++i) {
        effects.emplace_back(device->Caches()->Effects()->Find(Intern(L"Stock_Solid"))->CreateInstance());
        // Colours run evenly between two ends: number 25 of 100 gives (0.75, 0.25, 0.5).
        const auto part = static_cast<float>(i) / static_cast<float>(state.range(1));
        // The cast isn't checked at run time; it relies on Stock_Solid making a
        // SolidEffectInstance.
        static_cast<SolidEffectInstance*>(effects.back().Get())->Color({1 - part, part, 0.5f});
    }
    AutoPtr<ARenderList> world = new ARenderList;
    for (int i = 0; i < state.range(0); ++i) {
        MeshMaker maker;
        maker.Points = Walk(random);
        // The vertices are stored relative to this origin, so the same value must go to Make and
        // to RenderGeometry.
        const double3 origin = maker.ChooseOrigin();
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->RenderGeometry(maker.Make(device, kLineList, origin).Get(), origin);
        // Effects are dealt out in turn: with 100 of them node 250 takes number 50, and neighbours
        // in the list differ. At least one colour is needed, or the remainder would divide by
        // zero.
        node->EffectInst(effects[static_cast<std::size_t>(i) % effects.size()].Get());
        world->Add(node.Get());
    }
    AutoPtr<ATarget> color = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, kBgra8, 1);
    AutoPtr<ATarget> depth = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, kDepth32f, 1);
    AutoPtr<ADrawContext> context = new ADrawContext(device);
    // The eye stands 100 above the middle of the picture and looks down, so the lines at z = 0 lie
    // well between the near and far distances of 1 and 200. One unit is one pixel.
    const auto view = Matrix4<double>::ComputeViewMatrix(double3(kWidth / 2.0, kHeight / 2.0, 100), double3(0, 0, -1),
                                                         double3(0, 1, 0));
    AutoPtr<ARenderCamera> camera = new ARenderCamera(
        view, nullptr, Matrix4<double>::ComputeOrthoProjection<double>(kWidth, kHeight, 1, 200, false));
    AutoPtr<ScriptPipeRenderer> renderer = new ScriptPipeRenderer;
    renderer->AgentChain(L"DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImageInstanceAgent,SwapAgent,"
                         L"IntersectionEdgesDisplayAgent,TextureAgent,TransparencyAgent,DrawAgent");
    AutoPtr<TraversalStateList> transparent = new TraversalStateList;
    AParameter list(Intern(L"TransparencyList"), kCountedObject);
    list.AsCountedObject(transparent.Get());
    renderer->RenderParameter(list.Name(), list);
    const auto frame = [&] {
        device->SetTargets(1, color.Get(), depth.Get());
        device->TargetsBound();
        device->Clear(kClearColor | kClearDepth, {0, 0, 0, 1}, 1, 0);
        renderer->Render(*context, world.Get(), camera.Get());
        int pitch = 0;
        benchmark::DoNotOptimize(color->MapRead(pitch)); // waits for the picture
        // Ends the mapping before the next frame draws into the same target.
        color->Unmap();
    };
    frame();
    for (auto _ : state)
        frame();
    // The targets are unbound before they go back to the cache, where another user could acquire
    // them.
    device->SetTargets(1, nullptr, nullptr);
    color->ReleaseToCache();
    depth->ReleaseToCache();
    device->LeaveThread();
}

void Plain(benchmark::State& state) {
    // Also creates the device if this benchmark is the first to run; that happens outside the
    // timed loop.
    Device()->LeaveThread();
    PlainPicture picture(kWidth, kHeight);
    if (!picture.isThere()) {
        state.SkipWithError("no OpenGL");
        // SkipWithError only marks the run, so the function has to return by itself.
        return;
    }
    std::mt19937 random(1);
    std::vector<float> vertices;
    for (int i = 0; i < state.range(0); ++i)
        for (const double3& p : Walk(random))
            vertices.insert(vertices.end(), {float(p.x), float(p.y), 0});
    picture.setVertices(vertices);
    // Maps the pixel coordinates of Walk to clip space: x = 0 becomes -1, 640 becomes 0 and 1280
    // becomes 1.
    picture.place(2.0f / kWidth, 2.0f / kHeight, -1, -1);
    const auto frame = [&] {
        // Three floats make a vertex, and GL_LINES takes the vertices in pairs, as Walk wrote
        // them.
        picture.draw([&] { glDrawArrays(GL_LINES, 0, static_cast<GLsizei>(vertices.size() / 3)); });
    };
    frame();
    for (auto _ : state)
        frame();
}

BENCHMARK(Plain)->Arg(amount(10000))->Arg(amount(100000))->Unit(benchmark::kMillisecond);
// The arguments are nodes, then colours. The first two rows differ only in colours and show the
// cost of changing effects; the first and third differ only in nodes and show how the time grows.
BENCHMARK(Scene)
    ->Args({amount(10000), 1})
    ->Args({amount(10000), 100})
    ->Args({amount(100000), 1})
    ->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
