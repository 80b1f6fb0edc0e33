// The ray tracer beside a program that does nothing but ask Embree for the same kinds of rays in the same scene: from
// the eye, to the lights, and on from face to face.
#include "Measure.h"
#include "raytracer/Tracer.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/effects/Lights.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/VYRGlobals.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/PersistentObjectManager.h"

#include <embree3/rtcore.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <numbers>

using namespace VYR::Devices;
using namespace VYR::Graphics;
using namespace VYR::Objects;

namespace {

// Compares the ray rate of the tracer with that of a bare loop of Embree calls. Spheres builds the
// nodes, the light and the camera through the render device, and main syncs them into one Lumex
// scene that both traceAlone and trace read. Each returns rays divided by seconds, and main keeps
// the higher rate of several alternating runs. The scene must be synced before either function
// runs and destroyed before the Embree device is released.
constexpr int kSize = 768, kSide = 12;
constexpr double kPi = std::numbers::pi;
// This is the way the light travels, downwards because z is negative. Rays towards the light
// therefore use -kSun.
const float3 kSun = Normalize(float3(1, 0.5f, -2));

using Clock = std::chrono::steady_clock;
double seconds(Clock::time_point since) { return std::chrono::duration<double>(Clock::now() - since).count(); }

/// Spheres in rows on a floor.
struct Spheres {
    // The order matters: the toolkit is started before the device is made, and the default effects
    // are added before Stock_BasicMaterial is looked up among them.
    Spheres() {
        VYR::Tessaro::VYRGlobals::Instance()->InitToolkit();
        device = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
        device->Caches()->AddDefaults();
        context = new ADrawContext(device.Get());
        world = new ARenderList;
        PersistentObjectManager manager(device.Get(), world.Get());
        AutoPtr<EffectInstance> made =
            device->Caches()->Effects()->Find(Intern(L"Stock_BasicMaterial"))->CreateInstance();
        // A cast to a reference throws std::bad_cast if the effect is of another type, so a wrong
        // material can't go unnoticed.
        auto& material = dynamic_cast<BasicMaterialEffectInstance&>(*made);
        material.DiffuseColor({0.8f, 0.8f, 0.8f});
        material.AmbientColor({1, 1, 1});
        material.SpecularColor({});
        // Turns a triangle list into a node of its own. The mesh is made relative to the chosen
        // origin and the node receives that same origin, so the two must stay paired. The nodes
        // share one material instance.
        const auto add = [&](const std::vector<double3>& points) {
            MeshMaker maker;
            maker.Points = points;
            const double3 origin = maker.ChooseOrigin();
            const AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
            node->RenderGeometry(maker.Make(device.Get(), kTriangleList, origin).Get(), origin);
            node->EffectInst(made.Get());
            manager.AddNode(node.Get());
        };
        const double end = kSide * 3;
        // Two triangles make the square floor, 36 units a side.
        add({{0, 0, 0}, {end, 0, 0}, {end, end, 0}, {0, 0, 0}, {end, end, 0}, {0, end, 0}});
        // Centres lie 3 apart: i = 13 gives column 1, row 1 and the centre (4.5, 4.5, 1.2). With a
        // radius of 1.2 the spheres touch the floor and leave gaps of 0.6 between neighbours.
        for (int i = 0; i < kSide * kSide; ++i)
            add(sphere({i % kSide * 3 + 1.5, i / kSide * 3 + 1.5, 1.2}));
        manager.SyncChanges();

        BasicLightValues values;
        values.Color = {1, 1, 1};
        values.Direction = kSun;
        lights->AddInstance(new LightInstance(values));
        const double3 target(end / 2, end / 2, 0), eye(end / 2, -end / 2, end * 0.8);
        camera = new ARenderCamera(Matrix4<double>::ComputeViewMatrix(eye, target - eye, double3(0, 0, 1)), nullptr,
                                   Matrix4<double>::ComputeFOVProjection<double>(0.8, 1, 0.1, 1000));
    }

    // Returns unindexed triangles, three points each: 48 * 96 cells of two triangles, so 27,648
    // points. In the cells at the poles one of the two triangles shrinks to nothing, as two of its
    // corners meet there.
    static std::vector<double3> sphere(const double3& centre) {
        constexpr int kRows = 48, kColumns = 96;
        std::vector<double3> points;
        const auto at = [&](int row, int column) {
            const double a = kPi * row / kRows, b = 2 * kPi * column / kColumns;
            return centre + double3(std::sin(a) * std::cos(b), std::sin(a) * std::sin(b), std::cos(a)) * 1.2;
        };
        for (int r = 0; r < kRows; ++r)
            for (int c = 0; c < kColumns; ++c)
                for (const double3& p :
                     {at(r, c), at(r + 1, c), at(r + 1, c + 1), at(r, c), at(r + 1, c + 1), at(r, c + 1)})
                    points.push_back(p);
        return points;
    }

    // Members are destroyed in reverse order, so this reference to the device is dropped after
    // those to the objects built on it.
    AutoPtr<AVirtualDevice> device;
    AutoPtr<ADrawContext> context;
    AutoPtr<ARenderList> world;
    // Created by its initializer before the constructor's body runs, which adds the sun to it.
    AutoPtr<GraphicScheme> lights = new GraphicScheme;
    AutoPtr<ARenderCamera> camera;
};

/// Rays a second of Embree alone.
double traceAlone(const VYR::Lumex::Scene& scene, const ARenderCamera& camera, int passes) {
    // Tasks count in a local variable and add to this once at their end, so the threads don't
    // contend for it at each ray.
    std::atomic<uint64_t> total{0};
    // Vectors are multiplied from the left, view first and then projection; the inverse leads from
    // clip space back to the world.
    const Matrix4<double> toWorld = (camera.ViewMatrix() * camera.ProjectionMatrix()).Inverse();
    // The base is subtracted in double precision before the narrowing to float, since the rays are
    // traced relative to it.
    const float3 eye(camera.WorldMatrix().TransformPoint({}) - scene.Base());
    const auto start = Clock::now();
    for (int pass = 0; pass < passes; ++pass)
        tbb::parallel_for(0, kSize / 4, [&](int rows) {
            uint64_t rays = 0;
            // The seed depends on the rows and the pass, so a task draws the same numbers
            // whichever thread runs it.
            uint32_t state = uint32_t(rows * 9781 + pass * 6271 + 1);
            const auto dice = [&] {
                state = state * 1664525 + 1013904223;
                // The upper 24 bits fit a float exactly, so the result lies in [0, 1) and can't
                // round up to 1.
                return float(state >> 8) * 0x1p-24f;
            };
            for (int i = 0; i < kSize * 4; ++i) {
                // A task covers four rows of 768 pixels. With rows = 2 and i = 800 this is column
                // 32, row 9; the added 0.5 aims at the pixel's middle, and clip y falls as rows go
                // down.
                const double4 p = toWorld.Transform(
                    double4(2 * (i % kSize + 0.5) / kSize - 1, 1 - 2 * (rows * 4 + i / kSize + 0.5) / kSize, 0.5, 1));
                float3 from = eye, way = Normalize(float3(double3(p.x, p.y, p.z) * (1 / p.w) - scene.Base()) - eye);
                for (int bounce = 0;; ++bounce) {
                    RTCIntersectContext context;
                    rtcInitIntersectContext(&context);
                    RTCRayHit hit{};
                    // The near distance of 1e-3 keeps a bounced ray from hitting the face it
                    // starts on.
                    hit.ray = {from.x, from.y, from.z, 1e-3f, way.x, way.y, way.z, 0, 1e30f, ~0u, 0, 0};
                    // Embree leaves the id untouched on a miss. Zero is a valid id, so without
                    // this a miss would look like a hit on geometry 0.
                    hit.hit.geomID = hit.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
                    rtcIntersect1(scene.Top(), &context, &hit);
                    ++rays;
                    if (hit.hit.geomID == RTC_INVALID_GEOMETRY_ID)
                        break;
                    from = from + way * hit.ray.tfar;
                    // Embree's Ng isn't of unit length, and it may point either way; it is turned
                    // against the incoming ray so that the bounce stays on the side that was hit.
                    float3 normal = Normalize(float3(hit.hit.Ng_x, hit.hit.Ng_y, hit.hit.Ng_z));
                    if (Dot(normal, way) > 0)
                        normal = -normal;
                    // A negative product means that the face looks towards the sun. Faces turned
                    // away are dark anyway and cost no shadow ray.
                    if (Dot(normal, kSun) < 0) {
                        RTCRay shadow{from.x, from.y, from.z, 1e-3f, -kSun.x, -kSun.y, -kSun.z, 0, 1e30f, ~0u, 0, 0};
                        // The answer isn't read: the ray is traced for its cost and has no effect
                        // on the path.
                        rtcOccluded1(scene.Top(), &context, &shadow);
                        ++rays;
                    }
                    // Bounces 0 and 1 go on after a hit; from bounce 2 on, about half of the paths
                    // end here. This and a miss are the two ways out of the loop.
                    if (bounce >= 2 && dice() > 0.5f)
                        break;
                    // Draws from a cube until the point falls inside the unit ball, which makes
                    // the directions even. Points close to zero are refused because they can't be
                    // normalized well.
                    do
                        way = float3(2 * dice() - 1, 2 * dice() - 1, 2 * dice() - 1);
                    while (Dot(way, way) > 1 || Dot(way, way) < 1e-4f);
                    // A unit vector of random direction added to the normal gives directions
                    // weighted by the cosine, as a matt surface scatters.
                    way = Normalize(Normalize(way) + normal);
                }
            }
            total += rays;
        });
    return double(total) / seconds(start);
}

double trace(const VYR::Lumex::Scene& scene, const Spheres& spheres) {
    VYR::Lumex::Shot shot;
    shot.view = spheres.camera->ViewMatrix();
    shot.projection = spheres.camera->ProjectionMatrix();
    shot.width = shot.height = kSize;
    shot.lights = spheres.lights.Get();
    // A new tracer for each call, so Rays() is set against the time of this run alone.
    VYR::Lumex::Tracer tracer;
    const auto start = Clock::now();
    tracer.Step(scene, shot, start + std::chrono::hours(1));
    return double(tracer.Rays()) / seconds(start);
}

} // namespace

int main() {
    Spheres spheres;
    const RTCDevice embree = rtcNewDevice(nullptr);
    {
        // The braces end the scene's life before rtcReleaseDevice below.
        VYR::Lumex::Scene scene;
        scene.Sync(embree, spheres.world.Get(), *spheres.context, spheres.camera.Get());
        // The machine is noisy: side by side, and the best of some runs counts.
        double alone = 0, traced = 0;
        for (int run = 0; run < amount(5); ++run) {
            alone = std::max(alone, traceAlone(scene, *spheres.camera, 4));
            traced = std::max(traced, trace(scene, spheres));
        }
        std::printf("Embree alone: %.1f million rays a second\nray tracer: %.1f million rays a second, %.0f %%\n",
                    alone / 1e6, traced / 1e6, 100 * traced / alone);
    }
    rtcReleaseDevice(embree);
}
