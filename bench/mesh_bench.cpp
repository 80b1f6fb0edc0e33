// A million line segments of one mesh, through the render library and through plain OpenGL.
#include "Measure.h"
#include "PlainPicture.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/SimpleMesh.h"

#include <benchmark/benchmark.h>

#include <random>

using namespace VYR::Devices;

namespace {

constexpr int kWidth = 1600, kHeight = 1000, kSegments = 100;
const int kNodes = amount(10000);

// Short lines all over clip space, those of one node close together.
const std::vector<float>& Points() {
    static const std::vector<float> points = [] {
        std::mt19937 random(1);
        std::uniform_real_distribution<float> place(-0.95f, 0.95f), near(-0.02f, 0.02f), step(-0.01f, 0.01f);
        std::vector<float> result;
        for (int node = 0; node < kNodes; ++node) {
            const float cx = place(random), cy = place(random);
            for (int i = 0; i < kSegments; ++i) {
                const float x = cx + near(random), y = cy + near(random);
                result.insert(result.end(), {x, y, 0.5f, x + step(random), y + step(random), 0.5f});
            }
        }
        return result;
    }();
    return points;
}

void Plain(benchmark::State& state) {
    PlainPicture picture(kWidth, kHeight);
    if (!picture.isThere())
        return state.SkipWithError("no OpenGL");
    picture.setVertices(Points());
    for (auto _ : state)
        picture.draw([] { glDrawArrays(GL_LINES, 0, static_cast<GLsizei>(Points().size() / 3)); });
}

// The same lines as so many meshes.
void Library(benchmark::State& state) {
    const AutoPtr<AVirtualDevice> device = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
    if (!device)
        return state.SkipWithError("no OpenGL");
    {
        const AutoPtr<ATarget> colour = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, kBgra8, 1);
        const AutoPtr<ATarget> depth = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, kDepth32f, 1);
        device->SetTargets(1, colour, depth);
        device->TargetsBound();
        const AutoPtr<ADrawContext> context = new ADrawContext(device);
        const AutoPtr<EffectInstance> look =
            device->Caches()->Effects()->Find(VYR::Objects::Intern(L"Stock_Solid"))->CreateInstance();
        std::vector<AutoPtr<SimpleMesh>> meshes;
        const std::vector<float>& points = Points();
        const std::size_t count = static_cast<std::size_t>(state.range(0)), part = points.size() / count;
        for (std::size_t i = 0; i < count; ++i) {
            VertexBufferBuilder vertices(static_cast<std::uint32_t>(part));
            vertices.AddFloats(points.data() + i * part, static_cast<std::uint32_t>(part));
            meshes.emplace_back(new SimpleMesh(kLineList, vertices.ToVertexBuffer(device).Get()));
        }
        for (auto _ : state) {
            device->Clear(kClearColor | kClearDepth, {0, 0, 0, 1}, 1, 0);
            Matrix4<double> world;
            for (const AutoPtr<SimpleMesh>& mesh : meshes) {
                world.m[3][0] += 1e-9; // every node has its own matrix
                context->WorldMatrix(world);
                IRenderEffect* effect = look->Effect();
                effect->Activate(*context, true);
                effect->Update(*context, look);
                effect->ActivatePass(*context, 0);
                mesh->Draw(*context);
                effect->Terminate(*context);
            }
            int pitch = 0;
            benchmark::DoNotOptimize(colour->MapRead(pitch));
        }
    }
    Sys::VirtualDevices().Remove(device);
    device->ShutDown();
}

BENCHMARK(Plain)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Library)->ArgName("meshes")->Arg(1)->Arg(kNodes)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

BENCHMARK_MAIN();
